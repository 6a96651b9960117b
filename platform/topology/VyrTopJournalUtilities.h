#pragma once
#include "VyrForward.h"

class VyrTopJournalUtilities {
public:
  // The cell bounds exactly one cell of the body.
  static bool IsABordingTopology(const VyrCell* cell, const VyrBody* body);
  // Drops the items all of whose objects are in the table.
  static void RemoveJournalsWhollyAboutCells(VyrKroJournalList* journal, const VyrCellHashTable* cells);
};
