/*
 * Each of the three functions here throws through VyrThrowNotImplemented at once and reads none of
 * its arguments, so whatever is passed in stays unchanged.
 */
#include "VyrSubdBooleanCleaner.h"

#include "VyrErrors.h"

void VyrSubdBooleanCleaner(const VyrListPtrVyrBody&, VyrTopOperator*, VyrTopData*) {
  VyrThrowNotImplemented();
}

[[noreturn]] void VyrComputeAndThrowErrorForCoveredFaces(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrFace*) {
  VyrThrowNotImplemented();
}

void CreateVoBForBooleanOperator(VyrExtTopOperator*, VyrTopBooleanOperator*, int) {
  VyrThrowNotImplemented();
}
