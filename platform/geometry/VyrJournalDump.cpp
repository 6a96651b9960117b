#include "VyrErrors.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"

void VyrKroJournalItem::Dump(VyrKroOutput&, int) {
  VyrThrowNotImplemented();
}
void VyrKroJournalList::Dump(VyrKroOutput&, int) {
  VyrThrowNotImplemented();
}

VyrKroOutput& operator<<(VyrKroOutput& out, VyrKroJournal& journal) {
  journal.Dump(out);
  return out;
}
