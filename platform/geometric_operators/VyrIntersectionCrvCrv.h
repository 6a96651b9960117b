#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

// Common points and common stretches of two curves in space, inside both limits, each once; a touch at an end counts.
class VyrIntersectionCrvCrv : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrIntersectionCrvCrv, VyrGeoSolutions)
  VyrIntersectionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* c1, VyrCurve* c2);
  // 1 accepts curves that only come close, which they may do within the tolerance in any case.
  void SetReconvergence(int mode);
  // Another second curve: what was found out about the first one is kept.
  void SetOther(VyrCurve* curve, const VyrCrvLimits& limits);

protected:
  void Solve() override;

private:
  VyrCrvLimits GetLimits(int input) const;
  // Of straight lines that clearly cross, or clearly pass each other; false for all others.
  bool SolveForLines();
  // Of lines and arcs that lead away from a common end; false for all others.
  bool SolveAtCommonEnd();
  // Of arcs of one circle that do not run together; false for all others.
  bool SolveOnOneCircle();
};

VyrIntersectionCrvCrv* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* c1, VyrCurve* c2, VyrSkillValue skill = VyrSkillAdvanced);
