#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

// The global minimum of the distance of two curves inside both limits, ends included: one place.
class VyrDistanceMinCrvCrv : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrDistanceMinCrvCrv, VyrGeoSolutions)
  VyrDistanceMinCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* c1, VyrCurve* c2);

private:
  void Solve() override;
};

VyrDistanceMinCrvCrv* VyrCreateDistanceMin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrCurve* c1, VyrCurve* c2, VyrSkillValue skill = VyrSkillAdvanced);
