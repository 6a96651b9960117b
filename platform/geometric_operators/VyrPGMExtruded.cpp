/*
 * All four queries throw through VyrThrowNotImplemented, so a caller receives no geometry or
 * orientation, and the output arguments of GetCuttingParams stay unchanged.
 */
#include "VyrPGMExtruded.h"

#include "VyrErrors.h"

VyrGeometry* VyrPGMExtruded::GetResult() const {
  VyrThrowNotImplemented();
}

VyrGeometry* VyrPGMExtruded::GetResult(VyrGeometry*, VyrGeometry*, VyrPGMExtruded*, VyrGeometry*) const {
  VyrThrowNotImplemented();
}

bool VyrPGMExtruded::IsOrientationChanged() const {
  VyrThrowNotImplemented();
}

void VyrPGMExtruded::GetCuttingParams(VyrSetOfCrvParams*&, VyrRawCollint**) const {
  VyrThrowNotImplemented();
}
