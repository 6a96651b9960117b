/*
 * Construction hands factory and data to the base; both queries throw instead of answering.
 */
#include "VyrChecker.h"

#include "VyrErrors.h"

VyrChecker::VyrChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody*) : VyrTopOperator(factory, data) {}

VyrCheckDiagnosis* VyrChecker::GetDiagnosis(int) {
  VyrThrowNotImplemented();
}

void VyrChecker::GetInvalidIntersections(VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}
