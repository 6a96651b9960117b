/*
 * Running the check and creating a checker both throw the not-implemented error.
 */
#include "VyrFaceBoundaryIntersectionChecker.h"

#include "VyrErrors.h"

int VyrFaceBoundaryIntersectionChecker::RunOperator() {
  VyrThrowNotImplemented();
}

VyrFaceBoundaryIntersectionChecker* VyrCreateFaceBoundaryIntersectionChecker(VyrGeoFactory*, VyrTopData*, VyrBody*) {
  VyrThrowNotImplemented();
}
