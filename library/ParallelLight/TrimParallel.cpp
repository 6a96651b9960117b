#include "TrimParallel.h"

#include <memory>

#include "HybridFactories.h"
#include "TrimFactories.h"
#include "VyrBody.h"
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

void CopyEdges(const VyrDomain* from, int first, int last, VyrBody* into) {
  VyrWire* const wire = into->CreateWire();
  for (int i = first; i <= last; ++i) {
    short sense = 1;
    VyrCell* const edge = from->GetCell(i, &sense);
    wire->AddCell(edge, sense);
  }
  into->AddDomain(wire, 3);
}

// Wires that do not meet at all are no error here.
void RequireContacts(VyrGeoFactory* factory, VyrTopData& silent, VyrBody* first, VyrBody* second, int count) {
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory, &silent, first, second));
  intersect->Run();
  const VyrScratch<VyrBody> common(factory, intersect->GetResult());
  if (common.Get() && common.Get()->GetNbDomains() != count) ThrowLoop();
}

// The first wire goes on in the second one: what lies beyond their meeting ends in these vertices.
VyrListPtrVyrCell GetLooseEnds(const VyrBody* first, const VyrBody* second, bool isLoop, bool meetsTwice) {
  VyrVertex *ends[2], *otherEnds[2];
  first->GetDomain(1)->GetExtremities(ends[0], ends[1]);
  second->GetDomain(1)->GetExtremities(otherEnds[0], otherEnds[1]);
  VyrListPtrVyrCell loose;
  if (isLoop || meetsTwice) loose.Append(ends[0]), loose.Append(otherEnds[1]);
  if (!isLoop) loose.Append(ends[1]), loose.Append(otherEnds[0]);
  return loose;
}

}  // namespace

void TrimParallel(VyrGeoFactory* factory, VyrTopData* topData, VyrBody*, VyrBody*, VyrBody*, VyrLaw*, short,
                  int meetsTwice, VyrBody* first, VyrBody* second, VyrBody*& result, int) {
  result = nullptr;
  if (VyrIsMissing({factory, topData})) return;
  VyrTopData data(*topData), silent(topData->GetSoftwareConfiguration());
  const bool isLoop = first == second;
  // The halves of a loop meet where it begins, too.
  VyrScratch<VyrBody> halves[2] = {{factory, nullptr}, {factory, nullptr}};
  if (isLoop) {
    const VyrDomain* const wire = first && first->GetNbDomains() == 1 ? first->GetDomain(1) : nullptr;
    const int count = wire ? wire->GetNbCells() : 0;
    if (count < 2) ThrowLoop();
    for (VyrScratch<VyrBody>& half : halves) half.Replace(factory->CreateBody());
    CopyEdges(wire, 1, count / 2, halves[0].Get());
    CopyEdges(wire, count / 2 + 1, count, halves[1].Get());
    for (VyrScratch<VyrBody>& half : halves) half.Get()->Completed(1, "TrimParallel", topData);
    first = halves[0].Get();
    second = halves[1].Get();
  }
  RequireContacts(factory, silent, first, second, isLoop || meetsTwice ? 2 : 1);
  const std::unique_ptr<VyrHybTrim> trim(VyrCreateTopTrimWireWithKeepRemove(factory, &data, first, second));
  trim->SetSelectedCells(GetLooseEnds(first, second, isLoop, meetsTwice != 0), {});
  trim->Run();
  result = trim->GetResult();
  if (result && result->GetNbDomains() != 1) ThrowLoop();
}

void VyrTopParallelErase(VyrGeoFactory* factory, VyrTopData* topData, int count, VyrBody* const* bodies, int keptCount,
                         VyrBody* const* kept) {
  if (!factory || !topData || !bodies) return;
  VyrKroJournalList* const journal = topData->GetJournal();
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
      if (journal->SearchReportsAbout(object, reports) || std::any_of(kept, kept + keptCount, holds)) {
        known.Append(object);
      }
    }
  }
  if (VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_Journal_UnknownCells)) {
    for (VyrGeometry* const object : known) journal->ReportCreation({}, object);
  }
  journal->ReportDeletion(known);
}
