/*
 * Constructs the clash operator on top of VyrTopOperator; its setters, its query and its run throw
 * through VyrThrowNotImplemented.
 */
#include "VyrTopClashOperator.h"

#include "VyrErrors.h"

VyrTopClashOperator::VyrTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody*, VyrBody*)
    : VyrTopOperator(factory, data) {}

void VyrTopClashOperator::SetQuickAnswer(bool) {
  VyrThrowNotImplemented();
}

void VyrTopClashOperator::SetOption(bool) {
  VyrThrowNotImplemented();
}

bool VyrTopClashOperator::IsClashing() {
  VyrThrowNotImplemented();
}

int VyrTopClashOperator::RunOperator() {
  VyrThrowNotImplemented();
}

// The operator is made with new and no pointer to it is kept here.
VyrTopClashOperator* VyrCreateTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b) {
  return new VyrTopClashOperator(factory, data, a, b);
}
