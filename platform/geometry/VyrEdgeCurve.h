#pragma once
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "VyrCurve.h"
#include "VyrFewList.h"
#include "VyrParamMap.h"
#include "VyrRef.h"

struct VyrCurveStretch;

// The shared curve of an edge: its curve in space and its p-curves on all faces that meet there, tied by one parameter,
// that of the reference curve. It holds elementary curves only: made from edge curves it takes over theirs. The maps
// between its curves are fixed when it is made or updated, and conversions read them: nothing is projected.
class VyrEdgeCurve : public VyrCurve {
public:
  VYR_META_CLASS(VyrEdgeCurve, VyrCurve)
  static constexpr int kTypeId = 0x3400003;
  int GetTypeId() const override { return kTypeId; }

  // From 1, the reference curve first, always in the same order.
  int GetNbCurves() const { return static_cast<int>(members_.size()); }
  VyrCurve* GetCurve(int index) const;
  // First p-curve on the surface, or the next one after `previous`; all p-curves for a null surface. Two on one surface
  // are the sides of a seam.
  VyrPCurve* GetPCurve(const VyrSurface* surface, VyrPCurve* previous = nullptr) const;
  VyrCurve* GetReferenceCurve() const { return GetCurve(1); }
  // True for itself, its curves and the edge curves that it was made from.
  bool IsContaining(const VyrCurve* curve, short* orientation = nullptr) const override;
  // 1 or -1 against the edge curve, 0 for a foreign curve.
  short GetOrientation(const VyrCurve* curve) const;
  // The merged curve made from this one, or null.
  VyrEdgeCurve* GetContainingCurve() const;

  // The same place on another contained curve. Ends give ends exactly. Unset when a curve is foreign.
  VyrCrvParam ConvertParam(const VyrCrvParam& param, const VyrCurve* to) const;
  VyrCrvLimits ConvertLimits(const VyrCrvLimits& limits, const VyrCurve* to) const;
  // 0 none, 1 same numbers, 2 linear, 3 table.
  int GetMappingKind(const VyrCurve* a, const VyrCurve* b) const;

  // Largest distance between its curves; 0 for a single one.
  double GetGap() const { return gap_; }
  double GetGapAt(const VyrCrvParam& at) const;
  // Reads the curves again after one of them changed: maps, limits and gap.
  void Update();
  // All curves alive, maps monotone, points within the stored gap.
  bool CheckValidity() const;

  double ReadParam(const VyrCrvParam& at) const override;
  void EvalAt(double t, int order, VyrCrvEvalLocal& result) const override;
  bool IsStraight() const override { return GetCurve(1)->IsStraight(); }
  void GetBreaks(double low, double high, std::vector<double>& breaks) const override;
  void GetKnots(double low, double high, std::vector<double>& knots) const override;
  const VyrCurve* GetParamOwner() const override;
  VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const override;
  VyrCurve* GetUnderlyingCurve(VyrCrvLimits& limits, short* orientation = nullptr) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

private:
  // One curve, with the map from the reference curve's parameters to its own.
  struct Member {
    VyrCurve* curve;
    VyrParamMap map;
  };
  using Members = VyrFewList<Member, 2>;

protected:
  // What an edge curve over plain curves consists of, when each takes part from end to end.
  struct Tie {
    Members members;
    double low = 0, high = 0, gap = 0;
  };
  // Without a search, which a single curve needs as little as straight ones that begin and end together. None for
  // others.
  static std::optional<Tie> TieEnds(const VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves);
  VyrEdgeCurve(VyrGeoFactory* factory, Tie tie);

  // A curve or edge curve that this one was made from. `end` answers to the end of the first part's stretch, so it lies
  // below `start` when the two run opposite ways.
  struct Part {
    VyrCurve* curve;
    VyrCrvParam start, end;
    bool followsLow, followsHigh;  // what was given reached this end of the curve, also when it grows
  };

  explicit VyrEdgeCurve(VyrGeoFactory* factory) : VyrCurve(factory) {}
  // Opposite ways for sense -1. Throws for a curve that this one cannot rest on, and for limits that are not on it.
  Part MakePart(VyrCurve* curve, const VyrCrvLimits& limits, int sense = 1) const;
  // Makes the curves and maps anew from the parts; the first one gives the parameter. Pairs are known places of the
  // first and the second. Throws when a part gives no such stretch, and nothing has changed then.
  void Assemble(std::vector<Part> parts, const VyrMathSetOfPointsND* pairs = nullptr);
  void AddPart(const Part& part);
  // Of the parts the first one that does not contain the curve, when another one does.
  VyrCurve* GetOtherPart(const VyrCurve* curve) const;
  // The same from two curves, turned along each other and cut to what they have in common. Throws when there is
  // nothing.
  void AssembleCommonPart(VyrCurve* first, const VyrCrvLimits& firstLimits, VyrCurve* second,
                          const VyrCrvLimits& secondLimits, const VyrMathSetOfPointsND* pairs = nullptr);
  // Of the same class and without curves, for an image.
  virtual VyrEdgeCurve* CreateEmpty(VyrGeoFactory* factory) const = 0;
  // For a gap that its maker knows better than the samples do.
  void RaiseGap(double gap);

  void GetMaxRange(double& low, double& high) const override;
  void Grow(double& low, double& high) override;
  void SetRange(double low, double high) override;
  void AddPieceTo(VyrMathBox& box, double low, double high) const override;

private:
  // A curve that was replaced. Parameters on it keep their places.
  struct Former {
    VyrRef<VyrCurve> curve;
    VyrParamMap map;
  };
  // Range and gap when its curves were last tied: a range that has been wider comes back to this gap.
  struct Made {
    double low, high, gap;
  };
  // What a plain edge curve can do without.
  struct History {
    std::vector<Part> parts;  // none when each of its curves is a part and is followed at both ends
    std::vector<Former> formers;
    std::optional<Made> made;  // none while it is the present one
  };

  static const Member* Find(const Members& members, const VyrCurve* curve);
  static void AppendPart(Members& members, double low, double high, const Part& part,
                         const VyrMathSetOfPointsND* pairs);
  const VyrParamMap* FindMap(const VyrCurve* owner) const;
  std::vector<Former> FindFormers(const Members& members, double low, double high) const;
  void Adopt(std::vector<Part> parts, Members members);
  static VyrCurveStretch GetStretch(const Part& part);
  static void SetStretch(Part& part, const VyrCurveStretch& stretch);
  double MeasureGapAt(double t) const;
  double MeasureGap() const;

  History& NeedHistory();
  std::vector<Part> GetParts() const;
  // Holds all edge curves among the parts.
  std::span<const Part> GetNotedParts() const;
  std::span<const Former> GetFormers() const;
  Made GetMade() const;
  // The parts follow from the curves.
  bool ArePlain(const std::vector<Part>& parts) const;

  Members members_;
  std::unique_ptr<History> history_;
  unsigned int containingTag_ = 0;
  double gap_ = 0;
};
