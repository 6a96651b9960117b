#include "VyrSubdContextForFastRunExt.h"

#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"

void VyrSubdContextForFastRunExt::CheckNoOrphanCreationInOldJournal() {
  VyrKroJournalList* const journal = GetOldJournal(1);
  if (!journal) return;
  const auto items = VyrRef<VyrKroJournalList>::Adopt(journal->Duplicate());
  for (VyrKroJournal* entry = nullptr; (entry = items->Next(entry));) {
    VyrListPtrVyrGeometry parents;
    entry->GetItem()->GetFirstObjs(parents);
    if (entry->GetType() == VyrKroJournal::Creation && parents.RemoveNulls() >= 0 && parents.Size() == 0) {
      SetFastRunStatusImpossible("Creation without origin in the old journal");
    }
  }
}
