/*
 * Relimits wires taken from several bodies against each other and sorts what remains into one
 * result body on the support. SetWire and SetConnection gather the inputs, with bodies numbered
 * from 0 in the order they were accepted. RunOperator splits them into pieces of one wire each and
 * starts Relimit, which cuts, drops unwanted parts, solves and lays the outcome down. The run's
 * journal is kept here and handed over by GetResult. CleanResults forgets a run but keeps the
 * inputs, so the operator can run again, while Reset forgets both.
 */
#include "VyrParallelRelimitOpe.h"

#include <memory>
#include <unordered_set>

#include "ParallelCrossings.h"
#include "ParallelPieces.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLayDownOperator.h"
#include "VyrLyingOn.h"
#include "VyrParallelSolver.h"
#include "VyrScratch.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrParallelRelimitOpe* VyrCreateParallelRelimitOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support,
                                                   short orientation) {
  // The operator writes a journal of its own, which GetResult hands out, so top data that already
  // carries a journal is refused just as missing top data is.
  if (!topData || topData->GetJournal()) throw VyrTopOpInError("TopOpInNull");
  return new VyrParallelRelimitOpe(factory, topData, support, orientation);
}

VyrParallelRelimitOpe::VyrParallelRelimitOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* support,
                                             short orientation)
    : VyrTopOperator(factory, topData), support_(support), orientation_(orientation) {}

VyrParallelRelimitOpe::~VyrParallelRelimitOpe() {
  Reset();
}

// ---- Inputs

int VyrParallelRelimitOpe::SetWire(VyrBody* wires, const std::vector<int>& startCodes,
                                   const std::vector<int>& endCodes) {
  // A stored result means that the earlier inputs have been used, so a new wire starts a new set.
  // Without a result the bodies add up.
  if (GetStoredResult()) Reset();
  if (!wires) return 0;
  // Below this level an empty body takes no number, so the bodies after it move down by one for
  // SetConnection. From this level on it is stored like the others. The return value is 0 in both
  // cases.
  if (!wires->GetNbDomains() &&
      !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_ExtrapWithMacroPoint)) {
    return 0;
  }
  bodies_.push_back({wires, startCodes, endCodes});
  return 0;
}

void VyrParallelRelimitOpe::SetConnection(int body, int ownDomain, int otherBody, int otherDomain, double reach) {
  const int count = static_cast<int>(bodies_.size());
  if (body < 0 || body >= count || otherBody < 0 || otherBody >= count) return VyrKronull();
  // There is one entry per body, so a second call for the same body replaces the first. Both
  // bodies must have been given before, but the domain numbers are tested only when Connect looks
  // for the pieces.
  connections_.resize(count);
  connections_[body] = {ownDomain, otherBody, otherDomain, reach};
}

int VyrParallelRelimitOpe::ExtractPieces(int body) {
  if (!GetFactory()) return kHasNoFactory;
  const VyrRelimitBody& from = bodies_[body];
  for (int i = 1; i <= from.body->GetNbDomains(); ++i) {
    VyrDomain* const domain = from.body->GetDomain(i);
    if (domain->GetDimension() != 1) continue;
    const auto getCode = [i](const std::vector<int>& codes) {
      // Codes may be fewer than domains. With two codes, domain 2 gets codes[1] and domain 3
      // counts as a free end.
      return i <= static_cast<int>(codes.size()) ? codes[i - 1] : static_cast<int>(VyrExtremityFree);
    };
    // The scratch body is kept only once pieces_ has it, so an exception before that does not
    // leave it behind. From then on CleanResults has to remove it.
    VyrScratch<VyrBody> alone(GetFactory(), GetFactory()->CreateBody());
    alone.Get()->AddDomain(domain, 3);
    // The number i is the domain's place in its source body, counted from 1 with skipped domains
    // included, as FindPiece needs it.
    pieces_.push_back(
        {static_cast<VyrWire*>(domain), alone.Get(), body, i, getCode(from.startCodes), getCode(from.endCodes)});
    alone.Keep();
  }
  return kExtracted;
}

int VyrParallelRelimitOpe::FindPiece(int body, int domain) const {
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    if (pieces_[i].bodyIndex == body && pieces_[i].domainIndex == domain) return static_cast<int>(i);
  }
  return -1;
}

// ---- Run

namespace {

// The lay-down says that its cells come from the wire's and from the faces. Without the faces they are the wire's own
// cells, changed.
void ForgetSupport(VyrKroJournalList* journal) {
  for (VyrKroJournal* entry = journal->Next(nullptr); entry; entry = journal->Next(entry)) {
    if (entry->GetJournalList()) ForgetSupport(entry->GetJournalList());
    VyrKroJournalItem* const item = entry->GetItem();
    if (!item || item->GetType() != VyrKroJournal::Creation) continue;
    VyrListPtrVyrGeometry parents, own;
    item->GetConstructionObjects(parents);
    // For an edge made from an edge and a face, only the parent edge has the same dimension and
    // stays, and this single parent turns the item into a modification. A vertex made from an edge
    // and a face is left with no parent and remains a creation.
    for (VyrGeometry* const parent : parents) {
      if (parent && parent->GetDimension() == item->GetConstructedObject()->GetDimension()) own.Append(parent);
    }
    item->SetFirstObjs(own);
    item->SetAssociatedInfo(nullptr);
    if (own.Size() == 1) item->ChangeType(VyrKroJournal::Modification);
  }
}

}  // namespace

int VyrParallelRelimitOpe::RunOperator() {
  if (!GetFactory()) throw VyrTopOpInError("TopOpInNull");
  CleanResults();
  journal_ =
      VyrRef<VyrKroJournalList>::Adopt(isReporting_ ? new VyrKroJournalList(GetSoftwareConfiguration()) : nullptr);
  for (int i = 0; i < static_cast<int>(bodies_.size()); ++i) ExtractPieces(i);
  Relimit();
  return 0;
}

void VyrParallelRelimitOpe::Relimit() {
  VyrTopData data(GetSoftwareConfiguration(), journal_.get());
  // Older models know neither connections nor thick wires.
  const bool isOld = !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_Boolean);
  const bool isThick = thickWire_ && !isOld;
  VyrListPtrVyrGeometry given, alone;
  for (const VyrRelimitBody& body : bodies_) given.Append(body.body);
  for (const VyrRelimitPiece& piece : pieces_) alone.Append(piece.body);
  given.Append(support_);
  SaveForDebug("ParallelRelimit_WireReseau", given);
  SaveForDebug("ParallelRelimit_ListOfWiresToIntersect", alone);
  ParallelCrossings crossings(GetFactory(), data);
  crossings.Copy(pieces_);
  crossings.CutAtContacts();
  if (!isOld) Connect(crossings);
  crossings.RemoveStrayLoops();

  ParallelPieces parts(GetFactory(), data, crossings);
  parts.CutWires();
  SaveForDebug("ParallelRelimit_AllDisconnectBody", {parts.GetBody(), support_});
  parts.FindExtremities(pieces_);
  parts.DropOverlaps(isThick);
  parts.DropReturns();
  parts.DropConfusedEdges();
  parts.DropKnotsInGaps(support_);
  parts.DropInBands(bands_);

  VyrUnfinishedBody solved(GetFactory());
  SaveForDebug("AvantParallelSort", {parts.GetBody(), support_});
  VyrParallelSolver(GetFactory(), &data, parts.GetBody(), support_, orientation_, &parts.GetExtremities(), solved.Get(),
                    nullptr, isThick);
  SaveForDebug("ApresParallelSort", {solved.Get(), support_});
  if (solved.Get()->GetNbDomains()) SetResult(LayDown(solved.Get()));
  // When LayDown made another body, solved is not kept and goes with its holder. If nothing was
  // solved, there is no result and GetResult returns null.
  if (GetStoredResult() == solved.Get()) solved.Keep();
  if (journal_) CompleteJournal();
}

void VyrParallelRelimitOpe::Connect(ParallelCrossings& crossings) const {
  for (std::size_t i = 0; i < connections_.size(); ++i) {
    const VyrRelimitConnection& connection = connections_[i];
    const int from = FindPiece(static_cast<int>(i), connection.ownDomain);
    const int to = FindPiece(connection.otherBody, connection.otherDomain);
    if (from < 0 || to < 0) continue;
    VyrKroOutput::GetOut() << "Connexion du wire " << connection.ownDomain << " du body " << static_cast<int>(i)
                           << "\n au wire " << connection.otherDomain << " du body " << connection.otherBody << "\n";
    // Both numbers are positions in pieces_, the same list that crossings copied, so its order
    // must not change in between.
    crossings.Connect(from, to, connection.reach);
  }
}

VyrBody* VyrParallelRelimitOpe::LayDown(VyrBody* solved) {
  if (solved->IsLyingOn(support_) == VyrLiesWholly) return solved;
  // The lay-down gets its own journal so that ForgetSupport changes only these entries, before
  // they join the main journal.
  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(journal_ ? new VyrKroJournalList(GetSoftwareConfiguration()) : nullptr);
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(GetFactory(), &data, solved, support_));
  layDown->SetJournalType(VyrKroJournal::Modification);
  layDown->Run();
  VyrBody* const laid = layDown->GetResult();
  if (!laid) throw VyrTopOpInError("TopOpInNull");
  // The number of domains must survive the lay-down. Otherwise the laid body is removed here,
  // unless it is solved itself, which is left to its holder in Relimit.
  if (laid->GetNbDomains() != solved->GetNbDomains()) {
    if (laid != solved) GetFactory()->Remove(laid);
    throw VyrTopOpInError("TopOpInNull");
  }
  if (journal) {
    ForgetSupport(journal.get());
    journal_->InsertJournal(journal.get());
  }
  return laid;
}

// The journal tells what became of the cells that the caller knows, and of no others.
void VyrParallelRelimitOpe::CompleteJournal() {
  const VyrBody* const result = GetStoredResult();
  VyrListPtrVyrGeometry known, lost, unknown;
  for (const VyrRelimitPiece& piece : pieces_) {
    known.Append(VyrCellsOf<VyrEdge>(piece.domain));
    known.Append(piece.domain->GetVertex(0));
    known.Append(piece.domain->GetVertex(piece.domain->GetNbCells()));
  }
  for (VyrGeometry* const cell : known) {
    VyrListPtrVyrGeometry lasts;
    journal_->FindLasts(cell, lasts);
    for (VyrGeometry* const last : lasts) {
      // A cell that is its own last state was not changed and is not reported. Other last states
      // count as lost when they are not in the result, or when there is no result.
      if (last != cell && !(result && static_cast<VyrCell*>(last)->IsIn(result))) lost.Append(last);
    }
  }
  lost.RemoveDuplicates();
  journal_->ReportDeletion(lost);
  const std::unordered_set<const VyrGeometry*> isKnown(known.begin(), known.end());
  VyrListPtrVyrCell cells;
  if (result) result->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrGeometry firsts;
    journal_->FindFirsts(cell, firsts, 1);
    for (VyrGeometry* const first : firsts) {
      if (!isKnown.contains(first)) unknown.Append(first);
    }
  }
  journal_->ForgetObjects(unknown);
  journal_->Tass();
}

// ---- Result

VyrBody* VyrParallelRelimitOpe::GetResult(VyrKroJournalList* journal) {
  if (journal && journal_) {
    // The run's own journal is inserted into a caller's journal once, and further calls get a
    // duplicate of it.
    if (journalTaken_) {
      journal_->Duplicate(journal, 1);
    } else {
      journal->InsertJournal(journal_.get());
    }
    journalTaken_ = true;
  }
  VyrBody* const result = GetStoredResult();
  NoteTaken(result);
  if (!result) return nullptr;
  VyrTopData data(GetSoftwareConfiguration());
  result->Completed(1, "VyrParallelRelimitOpe", &data);
  return result;
}

void VyrParallelRelimitOpe::CleanResults() {
  if (!GetFactory()) return;
  SetResult(nullptr);
  journal_ = nullptr;
  journalTaken_ = false;
  for (const VyrRelimitPiece& piece : pieces_) GetFactory()->Remove(piece.body);
  pieces_.clear();
}

void VyrParallelRelimitOpe::Reset() {
  CleanResults();
  bodies_.clear();
  connections_.clear();
}
