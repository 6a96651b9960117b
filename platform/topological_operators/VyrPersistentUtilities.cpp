#include "VyrPersistentUtilities.h"

#include "VyrErrors.h"

VyrKroJournalList* VyrPersistentUtilities::CreateKroJournalFromExtract(const VyrListPtrVyrPersistentBody&,
                                                                       VyrCellHashTable&, VyrBody*,
                                                                       VyrPersistentCellInfra*) {
  VyrThrowNotImplemented();
}

VyrBody* VyrPersistentUtilities::CreateBodyFromCellPack(VyrGeoFactory*, VyrSoftwareConfiguration*,
                                                        const VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}
