/*
 * Construction hands the factory and the configuration to the VyrGeoOperator base and drops the
 * rest; Run and GetCurve end in VyrThrowNotImplemented.
 */
#include "VyrExtrapolCurve.h"

#include "VyrErrors.h"

VyrExtrapolCurve::VyrExtrapolCurve(VyrGeoFactory* factory, VyrCurve*, const VyrCrvParam&, double, int,
                                   VyrSoftwareConfiguration* configuration)
    : VyrGeoOperator(factory, configuration) {}

int VyrExtrapolCurve::Run() {
  VyrThrowNotImplemented();
}

VyrCurve* VyrExtrapolCurve::GetCurve() const {
  VyrThrowNotImplemented();
}
