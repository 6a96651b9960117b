#pragma once
#include "VyrConfusion.h"
#include "VyrCrvParam.h"

// Whether two limited curves of any kind run together, in either sense: 2 from end to end, 1 on a part longer than the
// resolution, 0 otherwise.
class VyrConfusionCrvCrv : public VyrConfusion {
public:
  VYR_META_CLASS(VyrConfusionCrvCrv, VyrConfusion)
  VyrConfusionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* c1, VyrCurve* c2,
                     double tolerance, const VyrCrvParam& start1, const VyrCrvParam& end1, const VyrCrvParam& start2,
                     const VyrCrvParam& end2);
  // Receives pairs of parameters along the common part, rising along the first curve; the caller's.
  void SetPointSet(VyrMathSetOfPointsND* pairs);
  // A common part counts only from end to end, which is quick to tell.
  void SetOnlyWhole() { onlyWhole_ = true; }
  int Run() override;
  // The common stretch is shorter than the tolerance.
  bool IsConfusedDegenerate();
  // Largest distance on the common part.
  double GetGap();

private:
  VyrCurve *c1_, *c2_;
  VyrCrvParam start1_, end1_, start2_, end2_;
  VyrMathSetOfPointsND* pairs_ = nullptr;
  double gap_ = 0;
  bool degenerate_ = false, onlyWhole_ = false;
};

// Start pairs with start; start2 may lie above end2. Run by the caller. The edge curves that hold the two curves change
// nothing.
VyrConfusionCrvCrv* VyrCreateConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* c1,
                                       VyrCurve* c2, double tolerance, const VyrCrvParam& start1,
                                       const VyrCrvParam& end1, const VyrCrvParam& start2, const VyrCrvParam& end2,
                                       VyrEdgeCurve* of1 = nullptr, VyrEdgeCurve* of2 = nullptr);
VyrConfusionCrvCrv* VyrCreateConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                       VyrPointOnCurve* start1, VyrPointOnCurve* end1, VyrPointOnCurve* start2,
                                       VyrPointOnCurve* end2, double tolerance, VyrSkillValue skill = VyrSkillBasic);
