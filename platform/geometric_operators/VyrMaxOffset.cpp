/*
 * Run and CheckOffset both throw through VyrThrowNotImplemented; the constructor passes only the
 * factory and the configuration on.
 */
#include "VyrMaxOffset.h"

#include "VyrErrors.h"

VyrMaxOffset::VyrMaxOffset(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface*,
                           const VyrSurLimits&)
    : VyrGeoOperator(factory, configuration) {}

int VyrMaxOffset::Run() {
  VyrThrowNotImplemented();
}

bool VyrMaxOffset::CheckOffset(double) {
  VyrThrowNotImplemented();
}
