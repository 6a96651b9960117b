/*
 * Visits the composed items of a journal and appends the cells of one dimension that were created
 * or changed. The lists of the caller are added to, not cleared.
 */
#include "VyrTopJournalSpy.h"

#include "VyrCell.h"
#include "VyrVisitComposed.h"

namespace {

bool IsCellOf(const VyrGeometry* object, int dimension) {
  return object && object->IsATypeOf(VyrCell::kTypeId) && object->GetDimension() == dimension;
}

}  // namespace

void VyrTopJournalSpy::GetCreatedCells(VyrKroJournalList* journal, int dimension, VyrListPtrVyrCell& cells) {
  VyrVisitComposed(journal, [&](int type, const VyrListPtrVyrGeometry&, const VyrListPtrVyrGeometry& lasts) {
    if (type != VyrKroJournal::Creation) return;
    for (VyrGeometry* last : lasts) {
      if (IsCellOf(last, dimension)) cells.Append(static_cast<VyrCell*>(last));
    }
  });
}

void VyrTopJournalSpy::GetModifiedCells(VyrKroJournalList* journal, int dimension, VyrListPtrVyrCell& before,
                                        VyrListPtrVyrCell& after) {
  VyrVisitComposed(journal, [&](int type, const VyrListPtrVyrGeometry& firsts, const VyrListPtrVyrGeometry& lasts) {
    // The comparison relies on the order of the enumeration, where Subdivision must stay between
    // Modification and Absorption.
    if (type < VyrKroJournal::Modification || type > VyrKroJournal::Absorption) return;
    for (VyrGeometry* first : firsts) {
      // Each first is paired with each last: a face split in three stands three times in before,
      // beside its three parts in after.
      for (VyrGeometry* last : lasts) {
        if (!IsCellOf(first, dimension) || !IsCellOf(last, dimension)) continue;
        before.Append(static_cast<VyrCell*>(first));
        after.Append(static_cast<VyrCell*>(last));
      }
    }
  });
}
