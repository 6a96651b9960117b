/*
 * The body checker can be created, but its settings and its run throw, so a caller meets the
 * exception at the first of these calls and not at creation.
 */
#include "VyrCheckerBody.h"

#include "VyrErrors.h"

VyrCheckerBody::VyrCheckerBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrListPtrVyrCell*)
    : VyrChecker(factory, data, body) {}

void VyrCheckerBody::SetCellsToCheck(VyrListPtrVyrCell*) {
  VyrThrowNotImplemented();
}

void VyrCheckerBody::SetExhaustiveCheck(unsigned char) {
  VyrThrowNotImplemented();
}

void VyrCheckerBody::SetPreviousValidBody(VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrCheckerBody::AddCorrespondenceOldCellsNewCells(VyrListPtrVyrCell*, VyrListPtrVyrCell*) {
  VyrThrowNotImplemented();
}

void VyrCheckerBody::AddInvariantSolidBlock(VyrListPtrVyrCell*) {
  VyrThrowNotImplemented();
}

int VyrCheckerBody::RunOperator() {
  VyrThrowNotImplemented();
}

bool VyrCheckerBody::GetLogicalResult() {
  VyrThrowNotImplemented();
}

// The operator comes from new and is kept nowhere here, so its lifetime is up to the caller.
VyrCheckerBody* VyrCreateBodyChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                     VyrListPtrVyrCell* cells) {
  return new VyrCheckerBody(factory, data, body, cells);
}
