#pragma once
#include "VyrGeoOperator.h"
#include "VyrSkillValue.h"

// The smallest affine space that holds a curve within the resolution.
class VyrCurveAffineSupport : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrCurveAffineSupport, VyrGeoOperator)
  VyrCurveAffineSupport(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve);
  int Run() override;
  // 1 line, 2 plane, 3 space.
  int GetDimension();
  // Whether that is 1. Of most curves three places tell that it is not.
  bool IsStraight();

private:
  VyrCurve* curve_;
  int dimension_ = -1;
};

VyrCurveAffineSupport* VyrCreateCurveAffineSupport(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrCurve* curve, VyrSkillValue skill = VyrSkillBasic);
