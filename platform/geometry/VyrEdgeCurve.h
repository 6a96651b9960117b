#pragma once
#include <vector>

#include "VyrCurve.h"
#include "VyrParamMap.h"
#include "VyrRef.h"

// The shared curve of an edge: its curve in space and its p-curves on all faces that meet there, tied by one parameter,
// that of the reference curve. It holds elementary curves only: made from edge curves it takes over theirs. The maps
// between its curves are fixed when it is made or updated, and conversions read them: nothing is projected.
class VyrEdgeCurve : public VyrCurve {
public:
  VYR_META_CLASS(VyrEdgeCurve, VyrCurve)
  int GetTypeId() const override { return 0x3400003; }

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
  virtual void Update();
  // All curves alive, maps monotone, points within the stored gap.
  bool CheckValidity() const;

  void EvalAt(double t, int order, VyrCrvEvalLocal& result) const override;
  void GetBreaks(double low, double high, std::vector<double>& breaks) const override;
  const VyrCurve* GetParamOwner() const override;
  VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const override;
  VyrCurve* GetUnderlyingCurve(VyrCrvLimits& limits, short* orientation = nullptr) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;

protected:
  // One curve, with the map from the reference curve's parameters to its own.
  struct Member {
    VyrCurve* curve;
    VyrParamMap map;
  };

  explicit VyrEdgeCurve(VyrGeoFactory* factory) : VyrCurve(factory) {}
  void GetMaxRange(double& low, double& high) const override;
  void Grow(double& low, double& high) override;
  void AddPieceTo(VyrMathBox& box, double low, double high) const override;
  double ReadParam(const VyrCrvParam& at) const override;

  std::vector<Member> members_;
  double gap_ = 0;
};
