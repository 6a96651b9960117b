#pragma once
#include "VyrGeoSolutions.h"
#include "VyrPointForms.h"
#include "VyrSkillValue.h"

// The global minimum of the distance of a point from a curve inside the limits, an end of them when there is no nearer
// foot. With a starting parameter the local minimum near it instead.
class VyrDistanceMinPtCrv : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrDistanceMinPtCrv, VyrGeoSolutions)
  VyrDistanceMinPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& point,
                      VyrCurve* curve);
  // Forgets a starting parameter.
  void SetPoint(const VyrMathPoint& point);
  void SetStartingParam(const VyrCrvParam& start);

private:
  void Solve() override;

  VyrMathPoint point_;
  VyrCrvParam start_;  // unset: everywhere
};

VyrDistanceMinPtCrv* VyrCreateDistanceMin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                          const VyrMathPoint& point, VyrCurve* curve,
                                          VyrSkillValue skill = VyrSkillAdvanced);
VyrDistanceMinPtCrv* CreateDistanceMin(VyrGeoFactory* factory, const VyrMathPoint& point, VyrCurve* curve,
                                       VyrSkillValue skill = VyrSkillAdvanced);
VyrDistanceMinPtCrv* VyrCreateDistanceMinLim(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             const VyrMathPoint& point, VyrCurve* curve, const VyrCrvLimits& limits,
                                             VyrSkillValue skill = VyrSkillBasic);
