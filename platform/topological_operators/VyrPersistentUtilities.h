#pragma once
#include "VyrHashTable.h"

class VyrPersistentUtilities {
public:
  // Journal from the inputs to an extracted body: kept cells stay, the rest is deleted.
  static VyrKroJournalList* CreateKroJournalFromExtract(const VyrListPtrVyrPersistentBody& inputs,
                                                        VyrCellHashTable& kept, VyrBody* body,
                                                        VyrPersistentCellInfra* infra);
  // A body that shares the given cells; the caller removes it.
  static VyrBody* CreateBodyFromCellPack(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         const VyrListPtrVyrCell& cells);
};
