/*
 * Construction passes the factory and the configuration on to VyrGeoOperator; the run, the option,
 * both queries and the creation function end in VyrThrowNotImplemented.
 */
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"

#include "VyrErrors.h"

// Surface, start parameter, line and length are not stored, so later calls have nothing of them to
// work from.
VyrExtrapolAndReconvergeSharpCrvSur::VyrExtrapolAndReconvergeSharpCrvSur(VyrGeoFactory* factory,
                                                                         VyrSoftwareConfiguration* configuration,
                                                                         VyrSurface*, const VyrSurParam&,
                                                                         const VyrMathLine&, double)
    : VyrGeoOperator(factory, configuration) {}

void VyrExtrapolAndReconvergeSharpCrvSur::AvoidExtrapolatationOnSingularity() {
  VyrThrowNotImplemented();
}

int VyrExtrapolAndReconvergeSharpCrvSur::Run() {
  VyrThrowNotImplemented();
}

// The parameter is not written before the throw: a caller that catches it still holds its own
// value.
bool VyrExtrapolAndReconvergeSharpCrvSur::GetReconvergedSurParam(VyrSurParam&) {
  VyrThrowNotImplemented();
}

bool VyrExtrapolAndReconvergeSharpCrvSur::SurfaceHasBeenExtrapolated() {
  VyrThrowNotImplemented();
}

// Throws before an object is allocated, which leaves the caller nothing to release.
VyrExtrapolAndReconvergeSharpCrvSur* VyrCreateExtrapolAndReconvergeSharpCrvSur(VyrGeoFactory*,
                                                                               VyrSoftwareConfiguration*, VyrSurface*,
                                                                               const VyrSurParam&, const VyrMathLine&,
                                                                               double) {
  VyrThrowNotImplemented();
}
