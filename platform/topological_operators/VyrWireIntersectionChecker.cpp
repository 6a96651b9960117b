/*
 * Each function here ends in VyrThrowNotImplemented, so setting wires, running and creating give
 * callers an exception, not a result.
 */
#include "VyrWireIntersectionChecker.h"

#include "VyrErrors.h"

void VyrWireIntersectionChecker::SetWiresToCheck(VyrDomain*, VyrDomain*) {
  VyrThrowNotImplemented();
}

int VyrWireIntersectionChecker::RunOperator() {
  VyrThrowNotImplemented();
}

VyrWireIntersectionChecker* VyrCreateWireIntersectionChecker(VyrGeoFactory*, VyrTopData*, VyrBody*) {
  VyrThrowNotImplemented();
}
