/*
 * Makes one plain body of a pack of cells by way of NewTopoProtectedUtilities, while the journal
 * of an extract ends in VyrThrowNotImplemented.
 */
#include "VyrPersistentUtilities.h"

#include "NewTopoProtectedUtilities.h"
#include "VyrErrors.h"
#include "VyrTopData.h"

VyrKroJournalList* VyrPersistentUtilities::CreateKroJournalFromExtract(const VyrListPtrVyrPersistentBody&,
                                                                       VyrCellHashTable&, VyrBody*,
                                                                       VyrPersistentCellInfra*) {
  VyrThrowNotImplemented();
}

VyrBody* VyrPersistentUtilities::CreateBodyFromCellPack(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                        const VyrListPtrVyrCell& cells) {
  // Lives on the stack for this one call, so nothing may keep its address. It is built from the
  // configuration alone, and no journal is passed in.
  VyrTopData data(configuration);
  return NewTopoProtectedUtilities::CallCreateTopDomains(factory, &data, cells);
}
