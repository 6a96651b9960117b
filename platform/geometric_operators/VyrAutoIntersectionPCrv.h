#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"

// Self-crossings of a p-curve within limits. The common end point of a closed curve is none.
class VyrAutoIntersectionPCrv : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrAutoIntersectionPCrv, VyrGeoOperator)
  VyrAutoIntersectionPCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPCurve* curve,
                          const VyrCrvLimits& limits);
  int Run() override;
  int GetNumberOfSelfIntersection();

private:
  VyrPCurve* curve_;
  VyrCrvLimits limits_;
  int count_ = -1;
};

VyrAutoIntersectionPCrv* VyrCreateAutoIntersectionPCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                       VyrPCurve* curve, const VyrCrvLimits& limits);
