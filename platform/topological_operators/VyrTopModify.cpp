/*
 * Gives the base operator a null factory and the caller's data. The setters, the run and the
 * creating function end in VyrThrowNotImplemented.
 */
#include "VyrTopModify.h"

#include "VyrErrors.h"

VyrTopModify::VyrTopModify(VyrBody*, VyrTopData* data) : VyrTopOperator(static_cast<VyrGeoFactory*>(nullptr), data) {}

void VyrTopModify::SetMovingVertex(VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrTopModify::AddBody(VyrBody*) {
  VyrThrowNotImplemented();
}

int VyrTopModify::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopModify* VyrCreateModify(VyrBody*, VyrTopData*, int) {
  VyrThrowNotImplemented();
}
