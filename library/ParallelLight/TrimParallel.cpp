/*
 * Trims two parallel wires where they meet and removes bodies that are no longer needed while
 * keeping the journal consistent. A trim first intersects the wires and traces the common vertices
 * back to their origins; the ends that are no such contacts then tell the trim operator which
 * parts lie beyond the meeting. A single wire passed as both arguments is split into two halves
 * and treated the same way. An unexpected number of contacts or result domains raises the loop
 * error. Erasing works on a journal of its own and passes on only deletions that concern the
 * caller.
 */
#include "TrimParallel.h"

#include <memory>

#include "HybridFactories.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrHybTrim.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrScratch.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

[[noreturn]] void ThrowLoop() {
  throw VyrTopOpInError(48, "TopOpInParallelLoop");
}

// Both bounds are included and count from 1. Each edge keeps its sense, so the new wire runs the
// same way as the old one.
void CopyEdges(const VyrDomain* from, int first, int last, VyrBody* into) {
  VyrWire* const wire = into->CreateWire();
  for (int i = first; i <= last; ++i) {
    short sense = 1;
    VyrCell* const edge = from->GetCell(i, &sense);
    wire->AddCell(edge, sense);
  }
  into->AddDomain(wire, 3);
}

// The cells in which the wires meet. Those that do not meet at all are no error here.
VyrListPtrVyrGeometry FindContacts(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* first,
                                   VyrBody* second, int count) {
  // This journal links the vertices of the intersection to the cells they come from; without it
  // they could not be compared with the ends of the wires.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  VyrTopData data(configuration, journal.get());
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory, &data, first, second));
  intersect->Run();
  const VyrScratch<VyrBody> common(factory, intersect->GetResult());
  VyrListPtrVyrGeometry contacts;
  if (!common.Get()) return contacts;
  // A wrong number of meetings would leave it open which parts to keep.
  if (common.Get()->GetNbDomains() != count) ThrowLoop();
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(common.Get())) journal->FindFirsts(vertex, contacts, 1);
  return contacts;
}

// The first wire goes on in the second one: what lies beyond their meeting ends in these vertices. Beyond one in which
// they meet lies nothing.
VyrListPtrVyrCell GetLooseEnds(const VyrBody* first, const VyrBody* second, bool isLoop, bool meetsTwice,
                               const VyrListPtrVyrGeometry& contacts) {
  VyrVertex *ends[2], *otherEnds[2];
  first->GetDomain(1)->GetExtremities(ends[0], ends[1]);
  second->GetDomain(1)->GetExtremities(otherEnds[0], otherEnds[1]);
  VyrListPtrVyrCell loose;
  const auto append = [&](VyrVertex* end) {
    if (!contacts.Locate(end)) loose.Append(end);
  };
  // Wires that meet twice also have loose parts at the start of the first and the end of the
  // second. For a loop these are its outer ends, and the point where it was halved is left out.
  if (isLoop || meetsTwice) append(ends[0]), append(otherEnds[1]);
  if (!isLoop) append(ends[1]), append(otherEnds[0]);
  return loose;
}

}  // namespace

void TrimParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody*, VyrBody*, VyrBody*, VyrLaw*, short,
                  int meetsTwice, VyrBody* first, VyrBody* second, VyrBody*& result, int) {
  result = nullptr;
  if (VyrIsMissing({factory, topData})) return;
  VyrTopData data(*topData);
  // The same body given twice stands for one wire that has to be trimmed against itself.
  const bool isLoop = first == second;
  // The halves of a loop meet where it begins, too.
  VyrScratch<VyrBody> halves[2] = {{factory, nullptr}, {factory, nullptr}};
  if (isLoop) {
    const VyrDomain* const wire = first && first->GetNbDomains() == 1 ? first->GetDomain(1) : nullptr;
    const int count = wire ? wire->GetNbCells() : 0;
    // A single edge cannot be split into two halves.
    if (count < 2) ThrowLoop();
    for (VyrScratch<VyrBody>& half : halves) half.Replace(factory->CreateBody());
    // Five edges give a first half of edges 1 to 2 and a second half of 3 to 5.
    CopyEdges(wire, 1, count / 2, halves[0].Get());
    CopyEdges(wire, count / 2 + 1, count, halves[1].Get());
    for (VyrScratch<VyrBody>& half : halves) half.Get()->Completed(1, "TrimParallel", topData);
    first = halves[0].Get();
    second = halves[1].Get();
  }
  const VyrListPtrVyrGeometry contacts =
      FindContacts(factory, topData->GetSoftwareConfiguration(), first, second, isLoop || meetsTwice ? 2 : 1);
  // Comes after the halving, since for a loop first and second now point to the halves, which live
  // until the method returns.
  const std::unique_ptr<VyrHybTrim> trim(VyrCreateTopTrimWireWithKeepRemove(factory, &data, first, second));
  const VyrListPtrVyrCell loose = GetLooseEnds(first, second, isLoop, meetsTwice != 0, contacts);
  // When every end is itself a contact there is nothing beyond the meeting, and the operator gets
  // no selection.
  if (loose.Size()) trim->SetSelectedCells(loose, {});
  trim->Run();
  result = trim->GetResult();
  if (result && result->GetNbDomains() != 1) ThrowLoop();
}

void VyrTopParallelErase(VyrGeoFactory* factory, VyrTopData* topData, int count, VyrBody* const* bodies, int keptCount,
                         VyrBody* const* kept) {
  if (!factory || !topData || !bodies) return;
  VyrKroJournalList* const journal = topData->GetJournal();
  // Deletions are gathered apart, because not all of them may reach the caller's journal. Without
  // a journal there the bodies are still removed, and nothing is reported.
  const auto erased =
      VyrRef<VyrKroJournalList>::Adopt(journal ? new VyrKroJournalList(topData->GetSoftwareConfiguration()) : nullptr);
  VyrTopData data(topData->GetSoftwareConfiguration(), erased.get());
  VyrTopologicalOperator remover(factory, &data);
  remover.SetReporting(true, true);
  for (int i = 0; i < count; ++i) {
    if (bodies[i]) remover.RemoveBody(bodies[i]);
  }
  if (!journal) return;

  VyrListPtrVyrGeometry known;
  for (VyrKroJournal* entry = erased->Next(nullptr); entry; entry = erased->Next(entry)) {
    if (!entry->GetItem() || entry->GetType() != VyrKroJournal::Deletion) continue;
    VyrListPtrVyrGeometry objects;
    entry->GetItem()->GetFirstObjs(objects);
    for (VyrGeometry* const object : objects) {
      VyrListPtrVyrKroJournal reports;
      const auto holds = [object](const VyrBody* body) {
        return body && static_cast<VyrTopology*>(object)->IsIn(body);
      };
      // A deleted object matters if the caller's journal already mentions it or if one of the kept
      // bodies contains it. Others came and went unseen, and a deletion would refer to something
      // unknown.
      if (journal->SearchReportsAbout(object, reports) || std::any_of(kept, kept + keptCount, holds)) {
        known.Append(object);
      }
    }
  }
  if (VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_Journal_UnknownCells)) {
    // From this level on each object is introduced before its deletion, so the order of the two
    // reports matters.
    for (VyrGeometry* const object : known) journal->ReportCreation({}, object);
  }
  journal->ReportDeletion(known);
}
