#pragma once
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrRef.h"

// Calls `visit` with the type, the first and the last objects of each entry that is left when the steps of a journal
// are put together. The journal stays as it is; null has no entries.
template <class Visit>
void VyrVisitComposed(const VyrKroJournalList* journal, Visit visit) {
  if (!journal) return;
  const auto composed = VyrRef<VyrKroJournalList>::Adopt(journal->Duplicate());
  composed->Tass();
  for (VyrKroJournal* entry = nullptr; (entry = composed->Next(entry));) {
    VyrListPtrVyrGeometry firsts, lasts;
    entry->GetItem()->GetFirstObjs(firsts);
    entry->GetItem()->GetLastObjs(lasts);
    visit(entry->GetType(), firsts, lasts);
  }
}
