/*
 * Running the checker and creating one both go straight to VyrThrowNotImplemented, whatever the
 * arguments.
 */
#include "VyrShellIntersectionChecker.h"

#include "VyrErrors.h"

int VyrShellIntersectionChecker::RunOperator() {
  VyrThrowNotImplemented();
}

VyrShellIntersectionChecker* VyrCreateShellIntersectionChecker(VyrGeoFactory*, VyrTopData*, VyrBody*) {
  VyrThrowNotImplemented();
}
