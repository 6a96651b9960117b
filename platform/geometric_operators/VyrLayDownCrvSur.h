#pragma once
#include "VyrProjectionCrvSur.h"

// P-curve of a curve that lies on a surface: one stretch over the whole curve. A curve that is farther from the surface
// than the tolerance anywhere gives none.
class VyrLayDownCrvSur : public VyrProjectionCrvSur {
public:
  VYR_META_CLASS(VyrLayDownCrvSur, VyrProjectionCrvSur)
  VyrLayDownCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                   const VyrCrvLimits& curveLimits, VyrSurface* surface, const VyrSurLimits& surfaceLimits);

private:
  void Solve() override;
};

VyrLayDownCrvSur* VyrCreateLayDownCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrCurve* curve, const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                         const VyrSurLimits& surfaceLimits, VyrSkillValue skill = VyrSkillBasic);
