/*
 * Constructs the operator on its factory and configuration; the other entry points, the creating
 * function included, go straight to VyrThrowNotImplemented.
 */
#include "VyrGeodesic.h"

#include "VyrErrors.h"

// Only the factory and the configuration are used, for the base class. The surface, start,
// direction, length and tolerance are unnamed and not stored.
VyrGeodesic::VyrGeodesic(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface*,
                         const VyrSurParam&, const VyrMathVector&, double, double)
    : VyrGeoOperator(factory, configuration) {}

void VyrGeodesic::SetLimits(const VyrSurLimits&) {
  VyrThrowNotImplemented();
}

void VyrGeodesic::SetSafeLastStep(int) {
  VyrThrowNotImplemented();
}

int VyrGeodesic::Run() {
  VyrThrowNotImplemented();
}

void VyrGeodesic::GetPCurves(VyrListPtr<VyrPCurve>&) {
  VyrThrowNotImplemented();
}

const VyrRawCollint& VyrGeodesic::GetResultCodes() {
  VyrThrowNotImplemented();
}

VyrGeodesic* CreateGeodesicPointDir(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*, const VyrSurParam&,
                                    const VyrMathVector&, double, double, VyrSkillValue) {
  VyrThrowNotImplemented();
}
