/*
 * Moves reports between journals and uses them to follow faces and edges through an operation.
 * Items are copied by object type, or from a private journal into the official one, where nested
 * journals are flattened by recursion. The other functions compare bodies with a journal or a
 * result, or replace edges by their last images. Nothing is done when a required journal is null.
 */
#include "JournalUtilities.h"

#include <memory>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"

namespace {

bool IsEdge(const VyrGeometry* object) {
  return object && object->IsATypeOf(VyrEdge::kTypeId);
}

bool IsWanted(const VyrGeometry* object, int withEdges) {
  return object && (object->IsATypeOf(VyrFace::kTypeId) || (withEdges && IsEdge(object)));
}

void CopyItem(const VyrKroJournalItem& item, VyrKroJournalList& official, int withEdges) {
  VyrListPtrVyrGeometry firsts, lasts;
  item.GetFirstObjs(firsts);
  item.GetLastObjs(lasts);
  if (item.GetType() == VyrKroJournal::Creation) {
    if (!IsWanted(item.GetConstructedObject(), withEdges)) return;
    // A creation is judged by the object it constructs, which then stands as the only last.
    lasts = {item.GetConstructedObject()};
  } else {
    if (firsts.Locate(nullptr)) VyrKronull();
    // One wanted first is enough, and the whole list is then copied. An item with a face and a
    // vertex keeps both.
    const bool isWanted =
        std::any_of(firsts.begin(), firsts.end(), [&](VyrGeometry* first) { return IsWanted(first, withEdges); });
    if (!isWanted) return;
    if (item.GetType() == VyrKroJournal::Deletion) {
      official.ReportDeletion(firsts);
      return;
    }
  }
  // The official journal gets its own copy of the info, not a pointer into the private item.
  const VyrKroJournalInfo* info = item.GetAssociatedInfo();
  official.Report(item.GetType(), firsts, lasts, info ? new VyrKroJournalInfo(*info) : nullptr);
}

}  // namespace

void FilterAndInsertJournal(VyrKroJournalList* source, VyrKroJournalList* target, VyrRawCollint* types) {
  if (!source || !target) return;
  if (!types) {
    target->InsertJournal(source);
    return;
  }
  // The target receives the items grouped by type in the order of the list, not in the order of
  // the source.
  for (const int type : *types) {
    VyrListPtrVyrKroJournal reports;
    source->SearchReportsAbout(type, reports);
    for (VyrKroJournal* report : reports) {
      if (const VyrKroJournalItem* item = report->GetItem()) item->DuplicateItem(target);
    }
  }
}

void AddKeepOrderForFacesFromNoCopyBodies(VyrListPtrVyrBody& bodies, VyrKroJournalList* journal, VyrBody* result) {
  if (!journal || !result) return;
  // Dimension 2 means faces here, as in the query on each body below.
  const std::unique_ptr<VyrCellHashTable> inResult(result->CreateCellTable(2));
  for (const VyrBody* body : bodies) {
    if (!body) continue;
    VyrListPtrVyrCell faces;
    body->GetAllCells(faces, 2);
    for (VyrCell* face : faces) {
      if (inResult->Locate(face)) journal->ReportKeeping(face);
    }
  }
}

void GetBodiesWithoutImage(VyrListPtrVyrBody& bodies, VyrKroJournalList& journal, VyrListPtrVyrBody& result) {
  for (VyrBody* body : bodies) {
    if (!body) continue;
    VyrListPtrVyrCell faces;
    body->GetAllCells(faces, 2);
    // The search stops at the first face with a report. A body without faces has none, so it
    // counts as having no image and is appended.
    const bool isTold = std::any_of(faces.begin(), faces.end(), [&](VyrCell* face) {
      VyrListPtrVyrKroJournal reports;
      return journal.SearchReportsAbout(face, reports) > 0;
    });
    if (!isTold) result.Append(body);
  }
}

void UpdateEdgesListWithJournal(VyrListPtrVyrEdge* edges, VyrKroJournalList* journal, unsigned char counted) {
  if (!edges || !journal) return;
  // The count is fixed before the loop, so images appended at the end are not looked up again.
  // Both lists count from 1.
  const int count = edges->Size();
  for (int i = 1; i <= count; ++i) {
    VyrEdge* const edge = (*edges)[i];
    if (!edge) continue;
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(edge, lasts, 0);
    for (int k = 1; k <= lasts.Size(); ++k) {
      if (!lasts[k]) VyrKronull();
      if (lasts[k] == edge || !IsEdge(lasts[k])) continue;
      auto* image = static_cast<VyrEdge*>(lasts[k]);
      // The image's reference is taken before the old edge's is given up.
      if (counted) image->AddRef();
      // Only the first last may take the edge's place. With lasts a and b for e1, the list e1, e2
      // becomes a, e2, b. If the first is no edge or is e1 itself, e1 stays and later images are
      // still appended.
      if (k == 1) {
        (*edges)[i] = image;
        if (counted) edge->Release();
      } else {
        edges->Append(image);
      }
    }
  }
}

void UpdateOfficialJournalWithPrivate(VyrKroJournalList* official, VyrKroJournalList* privateJournal,
                                      VyrListPtrVyrGeometry* objects, int withEdges) {
  if (!official || !privateJournal) return;
  if (objects) {
    for (VyrGeometry* object : *objects) {
      VyrListPtrVyrGeometry lasts;
      privateJournal->FindLasts(object, lasts, 0);
      // An object without lasts, or whose only last is itself, has not changed and gets no report.
      // The edge flag plays no part for a given list.
      if (lasts.Size() == 0 || (lasts.Size() == 1 && lasts[1] == object)) continue;
      official->ReportModification({object}, lasts);
    }
    return;
  }
  VyrKroJournal* entry = nullptr;
  // Passing null to Next starts the walk at the first entry.
  while ((entry = privateJournal->Next(entry))) {
    if (VyrKroJournalList* nested = entry->GetJournalList()) {
      UpdateOfficialJournalWithPrivate(official, nested, nullptr, withEdges);
    } else if (const VyrKroJournalItem* item = entry->GetItem()) {
      CopyItem(*item, *official, withEdges);
    } else {
      // An entry must be a nested journal or an item; what was copied before the throw stays in
      // the official journal.
      throw QuillonInternalError(QuillonFault::BadStructure);
    }
  }
}
