/*
 * Asking an identity for its plain cell ends in VyrThrowNotImplemented.
 */
#include "VyrPersistentCell.h"

#include "VyrErrors.h"

VyrCell* VyrPersistentCell::GetCellRepresentation(void*, VyrPersistentBody*) {
  VyrThrowNotImplemented();
}
