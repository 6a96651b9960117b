/*
 * An operator that can be constructed, while its methods and both free makers defined here end in
 * VyrThrowNotImplemented(). That call must not return, since the non-void functions have no return
 * statement after it.
 */
#include "VyrProjectionCrvSur.h"

#include "VyrErrors.h"

// Only the factory and the configuration are passed on, to the base. The curve, surface, limits
// and direction are not kept, so direction_ stays null and images_ empty.
VyrProjectionCrvSur::VyrProjectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve*,
                                         const VyrCrvLimits&, VyrSurface*, const VyrSurLimits&, const VyrMathDirection*)
    : VyrGeoSolutions(factory, configuration) {}

void VyrProjectionCrvSur::SetLayDownMode(int) {
  VyrThrowNotImplemented();
}

int VyrProjectionCrvSur::Run() {
  VyrThrowNotImplemented();
}

VyrMathSetOfPointsND* VyrProjectionCrvSur::GetCurveMap() {
  VyrThrowNotImplemented();
}

double VyrProjectionCrvSur::GetDistanceOf(VyrPCurve*, const VyrCrvLimits&) {
  VyrThrowNotImplemented();
}

int VyrProjectionCrvSur::GetPointFlag() {
  VyrThrowNotImplemented();
}

VyrProjectionCrvSur* VyrCreateProjection(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCurve*, const VyrCrvLimits&,
                                         VyrSurface*, const VyrSurLimits&, const VyrMathDirection*, VyrSkillValue) {
  VyrThrowNotImplemented();
}

VyrProjectionCrvSur* CreateProjection(VyrGeoFactory*, VyrCurve*, const VyrCrvLimits&, VyrSurface*, const VyrSurLimits&,
                                      const VyrMathDirection*, VyrSkillValue) {
  VyrThrowNotImplemented();
}
