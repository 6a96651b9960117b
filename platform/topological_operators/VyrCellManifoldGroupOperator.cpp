/*
 * Defines the group operator so that callers link, while every operation ends in the same
 * exception. Only the constructor does its work, handing factory and data to the base. No group,
 * list or journal is read or changed on the way, so a caller that catches the exception finds its
 * arguments as they were.
 */
#include "VyrCellManifoldGroupOperator.h"

#include "VyrErrors.h"

// Creating a derived operator directly succeeds, since nothing is thrown before the first
// operation.
VyrCellManifoldGroupOperator::VyrCellManifoldGroupOperator(VyrGeoFactory* factory, VyrTopData* data)
    : VyrTopOperator(factory, data) {}

void VyrCellManifoldGroupOperator::AddGroup(VyrListPtrVyrCellManifoldGroup&) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::AddGroup(VyrListPtrVyrCellManifold&, VyrListPtrVyrCellManifoldGroup&) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::AddGroup(VyrListPtrVyrCellManifold&, VyrListValShort*, VyrListPtrVyrCellManifold*,
                                            VyrListValShort*, VyrManifoldAttribute*) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::AddGroup(VyrListPtrVyrCellManifold&, VyrManifoldAttribute*) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::RemoveGroup(VyrListPtrVyrCellManifoldGroup&) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::RemoveGroup(VyrCellManifoldGroup*) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::RemoveGroupWithAllChildren(VyrCellManifoldGroup*) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::AddElementToGroup(VyrCellManifoldGroup*, VyrListPtrVyrCellManifoldGroup&) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::AddElementToGroup(VyrCellManifoldGroup*, VyrCellManifoldGroup*) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::AddElementToGroup(VyrCellManifoldGroup*, VyrListPtrVyrCellManifold&) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::AddElementToGroup(VyrCellManifoldGroup*, VyrCellManifold*) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::RemoveElementFromGroup(VyrCellManifoldGroup*, VyrListPtrVyrCellManifoldGroup&) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::RemoveElementFromGroup(VyrCellManifoldGroup*, VyrCellManifoldGroup*) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::RemoveElementFromGroup(VyrCellManifoldGroup*, VyrListPtrVyrCellManifold&) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::RemoveElementFromGroup(VyrCellManifoldGroup*, VyrCellManifold*) {
  VyrThrowNotImplemented();
}

void VyrCellManifoldGroupOperator::FillCellManifoldGroupJournal(VyrKroJournalList&) {
  VyrThrowNotImplemented();
}

// There is no null answer for a missing group: the call leaves by the exception.
VyrCellManifoldGroup* VyrCellManifoldGroupOperator::GetAddedGroup() {
  VyrThrowNotImplemented();
}

// No status comes back either, so callers can't tell this case by comparing the result with a
// number.
int VyrCellManifoldGroupOperator::RunOperator() {
  VyrThrowNotImplemented();
}

// Throws before anything is allocated, so the caller gets no operator to delete and needn't test
// for null.
VyrCellManifoldGroupOperator* VyrCreateCellManifoldGroupOperator(VyrGeoFactory*, VyrTopData*, VyrBody*,
                                                                 VyrCellManifoldGroupLayer*) {
  VyrThrowNotImplemented();
}
