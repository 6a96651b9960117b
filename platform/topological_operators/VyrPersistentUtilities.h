#pragma once
#include "VyrForward.h"

class VyrPersistentUtilities {
public:
  // Journal of a body that was made of cells of the inputs; the caller releases it. What a complete journal of an input
  // names and one of the body does not is deleted. A border that appears comes from the deleted cells that it bounded,
  // a new volume from its faces.
  static VyrKroJournalList* CreateKroJournalFromExtract(const VyrListPtrVyrPersistentBody& inputs, const VyrBody* body,
                                                        const VyrPersistentCellInfra& infrastructure);
};
