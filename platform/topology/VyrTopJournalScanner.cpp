/*
 * Reads journals entry by entry, without composing their steps first. One function gathers the
 * named objects in a table that the caller supplies, the other copies the entries that are not
 * deletions into a second journal.
 */
#include "VyrTopJournalScanner.h"

#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrTopJournalTools.h"

void VyrTopJournalScanner::GetAllGeometriesInJournal(const VyrKroJournalList* journal) {
  if (VyrIsMissing({journal, all_})) return;
  VyrListPtrVyrKroJournal items;
  // The const_cast serves the signature: the walk through the entries and nested lists changes
  // nothing.
  VyrTopJournalTools::GetAllItemsWithoutTass(const_cast<VyrKroJournalList*>(journal), items);
  for (VyrKroJournal* const item : items) {
    VyrListPtrVyrGeometry objects;
    item->GetItem()->GetFirstObjs(objects);
    item->GetItem()->GetLastObjs(objects);
    objects.RemoveNulls();
    for (VyrGeometry* const object : objects) all_->Insert(object);
  }
}

VyrTopJournalScanner* CreateTopJournalScanner(int, int, int, int, int, VyrAdaptiveHashTable*, VyrAdaptiveHashTable*,
                                              VyrAdaptiveHashTable*, VyrAdaptiveHashTable*, VyrAdaptiveHashTable*,
                                              VyrAdaptiveHashTable* all) {
  return new VyrTopJournalScanner(all);
}

void SuppressDeleteInJournal(VyrKroJournalList* from, VyrKroJournalList* to) {
  if (VyrIsMissing({from, to})) return;
  // The walk goes over a duplicate, which the reference releases at the end. Entries already in
  // the target stay.
  const auto copy = VyrRef<VyrKroJournalList>::Adopt(from->Duplicate());
  for (VyrKroJournal* entry = nullptr; (entry = copy->Next(entry));) {
    if (entry->GetType() != VyrKroJournal::Deletion) entry->GetItem()->DuplicateItem(to);
  }
}
