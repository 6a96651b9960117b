/*
 * Construction gives VyrGeoOperator the factory and the configuration, which stand far apart in
 * the argument list, and drops the rest; Run and the free functions end in VyrThrowNotImplemented.
 */
#include "VyrExtrapolSurface.h"

#include "VyrErrors.h"

VyrExtrapolSurface::VyrExtrapolSurface(VyrGeoFactory* factory, VyrSurface*, const VyrSurParam&, int, const VyrSurParam&,
                                       int, VyrSoftwareConfiguration* configuration, int)
    : VyrGeoOperator(factory, configuration) {}

int VyrExtrapolSurface::Run() {
  VyrThrowNotImplemented();
}

VyrExtrapolSurface* CreateExtrapolation(VyrGeoFactory*, VyrSurface*, const VyrSurParam&, int, const VyrMathVector2D&,
                                        int, VyrSkillValue, VyrSoftwareConfiguration*, int) {
  VyrThrowNotImplemented();
}

// Neither the reached parameter nor the ratio is written before the throw, so both keep the
// caller's values.
bool GetExtrapolSurfaceHeuristicRatio(VyrSurface*, VyrSurLimits&, VyrCurve*, VyrCrvLimits&, const VyrSurParam&,
                                      VyrSurParam&, double&, VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}

bool VyrExtrapolationFixedLevel1() {
  VyrThrowNotImplemented();
}
