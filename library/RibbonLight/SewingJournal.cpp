// What a sewing reports to its caller.
#include "VyrDomain.h"
#include "VyrFace.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrSewing.h"

void VyrSewing::Journal(VyrKroJournal::Type type, const VyrListPtrVyrFace& oldFaces,
                        const VyrListPtrVyrFace& newFaces) {
  // Without a journal nothing is reported.
  if (!journal_) return;
  if (type != VyrKroJournal::Deletion) {
    // A face that was not parted stays what it is.
    if (!newFaces.Size() || oldFaces == newFaces) return;
    // Only the counts decide: one face for one is a modification, one face for three a
    // subdivision.
    const bool isOneToOne = oldFaces.Size() == newFaces.Size();
    return journal_->Report(isOneToOne ? VyrKroJournal::Modification : VyrKroJournal::Subdivision, oldFaces, newFaces);
  }
  VyrListPtrVyrGeometry covered;
  if (modes_.hidesCoveredFaces) GetCoveredFaces(covered);
  for (VyrFace* const face : oldFaces) {
    if (covered.Locate(face)) continue;
    VyrListPtrVyrGeometry lasts;
    journal_->FindLasts(face, lasts);
    // A removed face counts as replaced when the journal leads from it to another face that lies
    // in the sewn domain. Only a face without such a successor is reported as deleted.
    const bool isReplaced = std::any_of(lasts.begin(), lasts.end(), [&](VyrGeometry* last) {
      VyrFace* const image = ConvertToFace(last);
      return image && image != face && domainToSew_->GetPosition(image);
    });
    if (!isReplaced) journal_->ReportDeletion({face});
  }
}

// Walks the whole journal and gathers the old objects of those modifications that carry associated
// info. Journal then reports no deletion for them.
void VyrSewing::GetCoveredFaces(VyrListPtrVyrGeometry& covered) {
  for (VyrKroJournal* entry = journal_->Next(nullptr); entry; entry = journal_->Next(entry)) {
    const VyrKroJournalItem* const item = entry->GetItem();
    if (item && item->GetType() == VyrKroJournal::Modification && item->GetAssociatedInfo()) {
      item->GetOldObjects(covered);
    }
  }
}
