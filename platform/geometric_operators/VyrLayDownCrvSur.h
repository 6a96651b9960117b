#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"
#include "VyrSurLimits.h"

// P-curve of a curve that lies on a surface. A curve off the surface gives no stretch.
class VyrLayDownCrvSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrLayDownCrvSur, VyrGeoSolutions)
  VyrLayDownCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                   const VyrCrvLimits& curveLimits, VyrSurface* surface, const VyrSurLimits& surfaceLimits);
  int Run() override;
};

VyrLayDownCrvSur* VyrCreateLayDownCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrCurve* curve, const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                         const VyrSurLimits& surfaceLimits, VyrSkillValue skill = VyrSkillBasic);
