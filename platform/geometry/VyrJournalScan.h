#pragma once
#include "VyrForward.h"

// Visits every item, nested ones included, and removes those for which the test answers other than 0. The test may
// report into other journals.
void VyrScanItems(VyrKroJournalList* journal, int mode, int (*test)(VyrKroJournalItem*));

// Ready-made tests: 1 for an item that speaks only of vertices; 1 for one all of whose last objects are removed.
int VyrTestVertex(VyrKroJournalItem* item);
int VyrTestTildaResult(VyrKroJournalItem* item);
