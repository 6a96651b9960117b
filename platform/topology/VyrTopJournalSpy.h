#pragma once
#include "VyrForward.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// Reads the final cells of one dimension out of a journal. An object of it watches a run on persistent bodies at old
// levels, and is destroyed after it.
class VyrTopJournalSpy {
public:
  explicit VyrTopJournalSpy(VyrSoftwareConfiguration* configuration) : configuration_(configuration) {}

  static void GetCreatedCells(VyrKroJournalList* journal, int dimension, VyrListPtrVyrCell& cells);
  // Cell i of the first list became cell i of the second.
  static void GetModifiedCells(VyrKroJournalList* journal, int dimension, VyrListPtrVyrCell& before,
                               VyrListPtrVyrCell& after);

private:
  VyrRef<VyrSoftwareConfiguration> configuration_;
};
