#pragma once
#include "VyrForward.h"

// Optional marks on imprinted cells. They are off, so callers skip the steps.
class VyrTopImprintCellServices {
public:
  static int IsImprint_DecorateSeamEdges() { return 0; }
  static void SetImprint(VyrCell*) {}
  static void DecorateForDebug(const VyrListPtrVyrCell&, VyrKroJournalList*) {}
  static bool IsImprint_ForceImprintSimplification() { return false; }
  // False: nothing was switched off.
  static bool EventuallyDeactiveGenericPropag(VyrTopOperator*, const VyrListPtrVyrBody&) { return false; }
};

class VyrTopImprintAttributeServices {
public:
  static int IsActive(VyrGeoFactory*) { return 0; }
};
