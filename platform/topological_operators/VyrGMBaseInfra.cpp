/*
 * Construction takes the factory and the configuration without keeping either, and destruction is
 * the default; each other member ends in VyrThrowNotImplemented.
 */
#include "VyrGMBaseInfra.h"

#include "VyrErrors.h"

VyrGMBaseInfra::VyrGMBaseInfra(VyrGeoFactory*, VyrSoftwareConfiguration*) {}

VyrGMBaseInfra::~VyrGMBaseInfra() = default;

VyrGeoFactory& VyrGMBaseInfra::GetFactory(int) {
  VyrThrowNotImplemented();
}

VyrSoftwareConfiguration* VyrGMBaseInfra::GetSoftwareConfiguration() {
  VyrThrowNotImplemented();
}

// The body reference is not assigned before the throw, so a caller that catches the exception
// finds in it what it held before.
void VyrGMBaseInfra::RunTopOperator(VyrTopOperator*, VyrBody*&, VyrqmoContext*, bool, bool) {
  VyrThrowNotImplemented();
}

void VyrGMBaseInfra::RunTopOperatorWithoutResult(VyrTopOperator*, VyrqmoContext*, bool) {
  VyrThrowNotImplemented();
}

void VyrGMBaseInfra::SetLastError(const VyrError&, const VyrListPtrVyrCell&, int) {
  VyrThrowNotImplemented();
}

int VyrGMBaseInfra::SetLocationToError(VyrSoftwareConfiguration*, VyrGeoFactory*, VyrKroDiagnosis*,
                                       const VyrListPtrVyrCell&, void*, void*) {
  VyrThrowNotImplemented();
}
