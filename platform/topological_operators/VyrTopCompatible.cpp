/*
 * Sets up the base class VyrTopMultiResult for one operator type; its numbered operations, its run
 * and the free creator functions all throw through VyrThrowNotImplemented. The creators throw
 * before they construct anything, so a caller gets no object that it would have to delete.
 */
#include "VyrTopCompatible.h"

#include "VyrErrors.h"

VyrTopCompatible::VyrTopCompatible(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody&, bool)
    : VyrTopMultiResult(1, factory, data, 1, nullptr) {}

int VyrTopCompatible::Operation1(int) {
  VyrThrowNotImplemented();
}

int VyrTopCompatible::Operation2() {
  VyrThrowNotImplemented();
}

int VyrTopCompatible::Operation3(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopCompatible::Operation4() {
  VyrThrowNotImplemented();
}

int VyrTopCompatible::Operation5(unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopCompatible::Operation6() {
  VyrThrowNotImplemented();
}

int VyrTopCompatible::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopCompatible* VyrCreateCompatibleFull(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}

VyrTopCompatible* VyrCreateCompatibleForKro(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}

// Differs from the overload above in the number of arguments: one pointer to a list of bodies
// stands in place of two single bodies.
VyrTopCompatible* VyrCreateCompatibleForKro(VyrGeoFactory*, VyrTopData*, VyrListPtrVyrBody*) {
  VyrThrowNotImplemented();
}

VyrTopCompatible* VyrCreateCompatibleForCVM(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}

VyrTopCompatible* VyrCreateCompatibleForCVM(VyrGeoFactory*, VyrTopData*, VyrListPtrVyrBody*) {
  VyrThrowNotImplemented();
}

VyrTopCompatible* VyrCreateCompatible_Kernel(VyrGeoFactory*, VyrTopData*, VyrListPtrVyrBody*, unsigned char,
                                             unsigned char) {
  VyrThrowNotImplemented();
}
