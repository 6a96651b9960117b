#pragma once
#include <optional>

#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

#include "VyrMathDirection.h"

// Feet of a point on a curve, square to it, or where the line through the point along a direction meets it. Every foot
// inside the limits once; an end that is no foot counts only when the point lies on it. A circle's centre gives no
// place and one stretch.
class VyrProjectionPtCrv : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrProjectionPtCrv, VyrGeoSolutions)
  VyrProjectionPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& point,
                     VyrCurve* curve, const VyrMathDirection* direction = nullptr);

private:
  void Solve() override;

  const VyrMathPoint point_;
  const std::optional<VyrMathDirection> direction_;
};

VyrProjectionPtCrv* VyrCreateProjection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                        VyrPoint* point, VyrCurve* curve, const VyrMathDirection* direction = nullptr,
                                        VyrSkillValue skill = VyrSkillAdvanced);
VyrProjectionPtCrv* CreateProjection(VyrGeoFactory* factory, VyrPoint* point, VyrCurve* curve,
                                     const VyrMathDirection* direction = nullptr,
                                     VyrSkillValue skill = VyrSkillAdvanced);
