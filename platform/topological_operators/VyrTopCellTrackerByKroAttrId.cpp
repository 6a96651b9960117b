/*
 * Creator and query both throw through VyrThrowNotImplemented, so no tracker is handed out and
 * none has to be deleted.
 */
#include "VyrTopCellTrackerByKroAttrId.h"

#include "VyrErrors.h"

VyrTopCellTrackerByKroAttrId* VyrTopCellTrackerByKroAttrId::CreateVyrTopCellTrackerByKroAttrId(
    VyrSoftwareConfiguration*, const VyrListPtrVyrBody&, const VyrListPtrVyrBody&, const VyrListPtrVyrKroJournal&,
    const VyrKroAttrId&) {
  VyrThrowNotImplemented();
}

bool VyrTopCellTrackerByKroAttrId::IsCellDescendantFromCellWithKroAttrId(VyrCell*) {
  VyrThrowNotImplemented();
}
