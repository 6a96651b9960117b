/*
 * Declares a tracker that a static creator sets up from bodies, results, journals and an
 * attribute, and that is then asked about one cell at a time. The query takes nothing but the
 * cell, so the rest has to come in through the creator.
 */
#pragma once
#include "VyrForward.h"

// Follows marked cells through journals.
class VyrTopCellTrackerByKroAttrId {
public:
  // The caller deletes it.
  static VyrTopCellTrackerByKroAttrId* CreateVyrTopCellTrackerByKroAttrId(VyrSoftwareConfiguration* configuration,
                                                                          const VyrListPtrVyrBody& bodies,
                                                                          const VyrListPtrVyrBody& results,
                                                                          const VyrListPtrVyrKroJournal& journals,
                                                                          const VyrKroAttrId& attribute);
  bool IsCellDescendantFromCellWithKroAttrId(VyrCell* cell);
};
