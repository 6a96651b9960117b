#pragma once
#include "VyrForward.h"

// Collects what journals name.
class VyrTopJournalScanner {
public:
  explicit VyrTopJournalScanner(VyrAdaptiveHashTable* all) : all_(all) {}
  // Every distinct object that the journal names, old and new, in journal order, goes into the table. Removed objects
  // are only held by address.
  void GetAllGeometriesInJournal(const VyrKroJournalList* journal);

private:
  VyrAdaptiveHashTable* all_;
};

// Called with (0, 1, 0, 0, 0, T, T, T, T, null, T); T receives the objects. The caller deletes the scanner.
VyrTopJournalScanner* CreateTopJournalScanner(int, int, int, int, int, VyrAdaptiveHashTable*, VyrAdaptiveHashTable*,
                                              VyrAdaptiveHashTable*, VyrAdaptiveHashTable*, VyrAdaptiveHashTable*,
                                              VyrAdaptiveHashTable* all);
// Copy without deletion items, so that origins of deleted objects can be followed.
void SuppressDeleteInJournal(VyrKroJournalList* from, VyrKroJournalList* to);
