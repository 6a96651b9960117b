#pragma once
#include <memory>

#include "VyrGeoSolutions.h"
#include "VyrPieceTree.h"
#include "VyrSurSurBranch.h"

class VyrExactDouble;

// Intersection curves of two surfaces, every branch once: closed loops too, cut only where branches cross. Isolated
// contacts are its places. Each curve comes as an edge curve with one p-curve on each surface; lines and circles are
// exact. Surfaces that coincide over an area have no intersection curve, and the diagnostic is then 1.
class VyrIntersectionSurSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrIntersectionSurSur, VyrGeoSolutions)
  ~VyrIntersectionSurSur() override;

  // Keeps the curves inside both rectangles. Without it the surfaces' own limits hold.
  void HoldDomain(const VyrSurLimits& on1, const VyrSurLimits& on2);
  // The present curve, made in the factory when first asked for; the caller removes what it does not use.
  VyrEdgeCurve* GetEdgeCurve();
  VyrPCurve* GetPCurve(int which = 1) override;
  // The present curve comes back to its start.
  bool IsClosedCurve();
  // Moves start and end of the present curve, a closed one, to a place on it. False when the curve does not pass there
  // or was handed out already.
  bool BeginClosedCurveAt(const VyrMathPoint& place);
  // A place in the middle of the present curve.
  VyrSurParam GetMiddleParam(int which);
  int GetDiagnostic() const override { return sameArea_ ? 1 : 0; }

protected:
  struct Branch : VyrSurSurBranch {
    VyrEdgeCurve* edgeCurve = nullptr;
  };

  VyrIntersectionSurSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                        VyrSurface* s2);
  void Solve() override;
  void LimitsChanged() override;
  // Takes over branches that were found, with enough nodes for their curves.
  void AddBranches(std::vector<VyrSurSurBranch> branches);
  void AddContact(const VyrTraceNode& at);
  VyrPieceTree& GetTree(int i) const;
  // For equations between the two surfaces, inside the limits.
  VyrTracer MakeTracer(const VyrTracedEquations& equations) const;
  Branch& GetBranch() { return branches_[GetStretch().number]; }

  std::vector<Branch> branches_;
  bool sameArea_ = false;

private:
  // What two surfaces have in common inside the ranges of their trees.
  struct Section {
    std::vector<VyrSurSurBranch> branches;  // with enough nodes
    std::vector<VyrTraceNode> contacts;
    bool isSameArea = false;
  };

  Section FindSection(VyrSurface* first, VyrPieceTree& inFirst, VyrSurface* second, VyrPieceTree& inSecond) const;
  Section FindSectionOfDoubles(const std::unique_ptr<VyrExactDouble> (&doubles)[2]) const;
  bool FindRulings(VyrSurface* first, const VyrPieceTree& inFirst, VyrSurface* second, const VyrPieceTree& inSecond,
                   std::vector<VyrSurSurBranch>& branches) const;
  bool PutOnCurve(const VyrGeoView& first, const VyrGeoView& second, const VyrMathPoint& point,
                  const VyrMathVector& way, VyrTraceNode& at) const;

  mutable std::unique_ptr<VyrPieceTree> trees_[2];  // made when first asked for
};
