/*
 * Each method here only calls VyrThrowNotImplemented and gives out no cells or table.
 */
#include "VyrPersistentBody.h"

#include "VyrErrors.h"

void VyrPersistentBody::GetAllCells(VyrListPtrVyrPersistentCell&, int, void*) {
  VyrThrowNotImplemented();
}

VyrCellHashTable* VyrPersistentBody::GetExpectedCellsForReporting_NoDeleteHashTable(void*) {
  VyrThrowNotImplemented();
}
