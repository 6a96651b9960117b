#include "VyrTopJournalSpy.h"

#include "VyrCell.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"

namespace {

bool IsCellOf(const VyrGeometry* object, int dimension) {
  return object && object->IsATypeOf(VyrCell::kTypeId) && object->GetDimension() == dimension;
}

template <class Visit>
void VisitComposed(VyrKroJournalList* journal, Visit visit) {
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

}  // namespace

void VyrTopJournalSpy::GetCreatedCells(VyrKroJournalList* journal, int dimension, VyrListPtrVyrCell& cells) {
  VisitComposed(journal, [&](int type, const VyrListPtrVyrGeometry&, const VyrListPtrVyrGeometry& lasts) {
    if (type != VyrKroJournal::Creation) return;
    for (VyrGeometry* last : lasts) {
      if (IsCellOf(last, dimension)) cells.Append(static_cast<VyrCell*>(last));
    }
  });
}

void VyrTopJournalSpy::GetModifiedCells(VyrKroJournalList* journal, int dimension, VyrListPtrVyrCell& before,
                                        VyrListPtrVyrCell& after) {
  VisitComposed(journal, [&](int type, const VyrListPtrVyrGeometry& firsts, const VyrListPtrVyrGeometry& lasts) {
    if (type < VyrKroJournal::Modification || type > VyrKroJournal::Absorption) return;
    for (VyrGeometry* first : firsts) {
      for (VyrGeometry* last : lasts) {
        if (!IsCellOf(first, dimension) || !IsCellOf(last, dimension)) continue;
        before.Append(static_cast<VyrCell*>(first));
        after.Append(static_cast<VyrCell*>(last));
      }
    }
  });
}
