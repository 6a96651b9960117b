#pragma once
#include <optional>

#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

#include "VyrMathDirection.h"

// All feet of a point on a surface inside its limits, square to it, or all places where the line through the point
// along a direction meets it. None is doubled at a seam.
class VyrProjectionPtSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrProjectionPtSur, VyrGeoSolutions)
  VyrProjectionPtSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& point,
                     VyrSurface* surface, const VyrMathDirection* direction = nullptr);

private:
  void Solve() override;

  const VyrMathPoint point_;
  const std::optional<VyrMathDirection> direction_;
};

VyrProjectionPtSur* VyrCreateProjection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                        VyrPoint* point, VyrSurface* surface,
                                        const VyrMathDirection* direction = nullptr,
                                        VyrSkillValue skill = VyrSkillAdvanced);
VyrProjectionPtSur* CreateProjection(VyrGeoFactory* factory, VyrPoint* point, VyrSurface* surface,
                                     const VyrMathDirection* direction = nullptr,
                                     VyrSkillValue skill = VyrSkillAdvanced);
