/*
 * Both overloads of VyrGetConfusion pass straight to VyrThrowNotImplemented; they read none of
 * their arguments and have no return of their own.
 */
#include "VyrGeoTools.h"

#include "VyrErrors.h"

bool VyrGeoTools::VyrGetConfusion(VyrGeoFactory*, VyrSoftwareConfiguration*, const VyrCrvParam&, const VyrCrvParam&,
                                  VyrCurve*, double, int) {
  VyrThrowNotImplemented();
}

bool VyrGeoTools::VyrGetConfusion(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*,
                                  VyrCurve*, double) {
  VyrThrowNotImplemented();
}
