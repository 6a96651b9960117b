/*
 * Walks a journal with its nested journals and takes out the items that a test picks, and supplies
 * two such tests. The tests look at an item's objects without nulls, since they call into each
 * one.
 */
#include "VyrJournalScan.h"

#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"

void VyrScanItems(VyrKroJournalList* journal, int mode, int (*test)(VyrKroJournalItem*)) {
  if (!journal) return;
  for (VyrKroJournal* entry = journal->Next(nullptr); entry;) {
    // The successor is fetched first, because the entry may be taken out of the journal below.
    VyrKroJournal* const next = journal->Next(entry);
    VyrKroJournalItem* const item = entry->GetItem();
    if (!item) {
      VyrScanItems(entry->GetJournalList(), mode, test);
    } else if (test(item)) {
      journal->RemoveReport(item);
      item->Release();
    }
    entry = next;
  }
}

namespace {
VyrListPtrVyrGeometry GetAllObjects(const VyrKroJournalItem* item) {
  VyrListPtrVyrGeometry objects;
  item->GetFirstObjs(objects);
  item->GetLastObjs(objects);
  objects.RemoveNulls();
  return objects;
}
}  // namespace

int VyrTestVertex(VyrKroJournalItem* item) {
  constexpr int kVertex = 0x8010005;
  const VyrListPtrVyrGeometry objects = GetAllObjects(item);
  // The size is checked because all_of is true for an empty list; without it an item that names no
  // object would be picked.
  return objects.Size() > 0 && std::all_of(objects.begin(), objects.end(),
                                           [](const VyrGeometry* object) { return object->IsATypeOf(kVertex); });
}

int VyrTestTildaResult(VyrKroJournalItem* item) {
  VyrListPtrVyrGeometry lasts;
  item->GetLastObjs(lasts);
  lasts.RemoveNulls();
  // An item without last objects answers 0, not 1.
  return lasts.Size() > 0 &&
         std::all_of(lasts.begin(), lasts.end(), [](const VyrGeometry* object) { return object->IsDeleted(); });
}
