/*
 * Disconnects one body along another by cutting a duplicate of it and making that duplicate the
 * result. A run takes the cutting body it was given, or makes one by laying the disconnecting body
 * down on the body to cut, then duplicates both, cuts domain by domain and completes the journal.
 * Questions about packs, sides and matching cells are answered after the run, from maps filled
 * during the cut or from the journal. The query mode has to be chosen before the run, because it
 * decides what the cut notes.
 */
#include "VyrExtHybDisconnect.h"

#include "HybridFactories.h"
#include "HybridFactoryFrame.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCutErrors.h"
#include "VyrErrors.h"
#include "VyrHashTable.h"
#include "VyrHybDisconnect.h"
#include "VyrHybErrors.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMeetingWires.h"
#include "VyrShell.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrWire.h"

namespace {

// What the run notes of each cell.
enum QueryMode : int { kNothing, kPacksAndSides, kPacks };

}  // namespace

// bodyToCut_ starts as the body to disconnect but is tracked apart from it. inputCuttingBody_
// remembers what the caller gave, while cuttingBody_ may be filled later by GenerateCuttingBody.
VyrExtHybDisconnect::VyrExtHybDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToDisconnect,
                                         VyrBody* disconnectingBody, VyrBody* cuttingBody, VyrHybDisconnect* front)
    : VyrExtHybBoolean(factory, topData, front),
      bodyToDisconnect_(bodyToDisconnect),
      disconnectingBody_(disconnectingBody),
      bodyToCut_(bodyToDisconnect),
      inputCuttingBody_(cuttingBody) {
  cuttingBody_ = cuttingBody;
}

void VyrExtHybDisconnect::BodyWillBeDeleted(VyrBody* body) {
  // There is no early exit, because bodyToDisconnect_ and bodyToCut_ start out as the same body
  // and one deletion must then clear both.
  for (VyrBody** const known : {&bodyToDisconnect_, &disconnectingBody_, &bodyToCut_}) {
    if (*known == body) *known = nullptr;
  }
  VyrExtHybBoolean::BodyWillBeDeleted(body);
}

// ---- Options

void VyrExtHybDisconnect::ReportInternalEdges() {
  throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
}
// The argument is not looked at, so a call with 0 is refused as well.
void VyrExtHybDisconnect::SetImprintFollowUpMode(unsigned char) {
  throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
}

void VyrExtHybDisconnect::SetQueryMode(int mode) {
  RefuseAfterRun();
  options_.queryMode = mode;
}

void VyrExtHybDisconnect::SetTrackDisconnectingCells(unsigned char on) {
  // A cutting body that was given says nothing about the disconnecting one.
  if (on && !options_.trackDisconnectingCells && inputCuttingBody_) VyrKronull();
  options_.trackDisconnectingCells = on != 0;
}

// The answer depends on the moment: once GenerateCuttingBody has filled cuttingBody_, it turns to
// false for the same inputs.
unsigned char VyrExtHybDisconnect::Is_PolyInputs_Allowed() {
  return bodyToDisconnect_ && disconnectingBody_ && !cuttingBody_;
}

// ---- Run

void VyrExtHybDisconnect::GenerateCuttingBody() {
  if (!bodyToDisconnect_ || !disconnectingBody_) throw VyrUnexpectedHybInput("a body is missing");
  if (!CanBeCut(VyrGetFirstDimension(bodyToDisconnect_), VyrGetFirstDimension(disconnectingBody_))) {
    throw VyrUnexpectedHybInput("bodies of these dimensions are not disconnected by one another");
  }

  // The lay-down writes to a journal of its own. It is kept in a member because CompleteJournal
  // inserts it into the report of the run much later.
  cuttingJournal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), cuttingJournal_.get());
  // Cells that both bodies use would lie on themselves.
  if (VyrTopBooleanOperator(GetFactory(), &data).ActivateBodies(bodyToCut_, disconnectingBody_)) {
    SetRemoveBody(bodyToCut_);
  }
  // The lay-down works on bodyToCut_, whereas the dump and the declared inputs name
  // bodyToDisconnect_, the body that the caller gave.
  const std::unique_ptr<VyrHybProject> layDown(
      VyrCreateTopPoseSur(GetFactory(), &data, disconnectingBody_, bodyToCut_));
  layDown->SetFreezeMode(0);
  layDown->SetCheckReport(0);
  PrepareLayDown(*layDown);
  layDown->Run();
  cuttingBody_ = layDown->GetResult();
  // An empty lay-down is not an error here. RunOperator finds cuttingBody_ still null and throws.
  if (!cuttingBody_) return;
  // A cutting body made here belongs to the operator, unlike one that the caller gave, so it is
  // registered for removal.
  SetErrorBody(cuttingBody_);
  SetRemoveBody(cuttingBody_);
  CheckLayDown(*cuttingJournal_);
}

// The try block spans the whole function, so a position error from the lay-down is handled like
// one from the cut. The handler has no return value, so VyrThrowCutError must not come back.
int VyrExtHybDisconnect::RunOperator() try {
  RefuseAfterRun();
  if (!cuttingBody_) GenerateCuttingBody();
  if (!bodyToCut_ || !cuttingBody_) throw VyrUnexpectedHybInput("there is nothing to cut with");
  RunLocated([&] {
    if (IsDumpInputActive()) {
      DumpInputBodies({{"_BodyToDisconnect", bodyToDisconnect_},
                       {"_DisconnecttingBody", disconnectingBody_},
                       {"_CuttingBody", cuttingBody_}});
    }
    // The duplicate of the cutting body comes first, because the meeting of the wires, the cut and
    // DestroyCutting all work with it.
    SmartDuplicateCutting(cuttingBody_);
    ActivateCuttings(bodyToCut_);
    VyrTopData data(GetSoftwareConfiguration(), GetReport());
    VyrLetWiresMeet(duplicatedCuttingBody_, bodyToCut_, &data);
    SmartDuplicateOperandes(bodyToCut_, nullptr);
    // The cut runs as a callback, so that all domains are cut while the journal that
    // DisconnectWithOwnJournal provides is in place.
    DisconnectWithOwnJournal(bodyToCut_, [&] {
      for (VyrDomain* const domain : GetDomainsToCut()) Cut(domain);
    });
    VyrTopCutting::DestroyCutting(duplicatedCuttingBody_, bodyToCut_);
    Select();
    // This step needs the target body that Select has just set and the cuttingBody_ that the next
    // step releases, so it must stay between the two.
    CompleteJournal();
    ReleaseCuttingBody();
    RemoveWorkingCopies();
    RemoveErrorBodies();
  });
  SetRunDone(1);
  RefineResult();
  // Tracking comes after RefineResult, so it sees the cells that the result ends with. It also
  // reads the journal, so the internal edges are reported as deleted only after it.
  if (options_.trackDisconnectingCells) TrackDisconnectingCells();
  if (GetInternalReport()) GetInternalReport()->ReportDeletion(VyrListPtrVyrGeometry(internalCells_));
  // These two are kept for FindCorrespondingCells, which builds its map on the first question
  // instead of during the run.
  resultBody_ = GetTargetBody();
  journalOfRun_ = GetInternalReport();
  FinishRun(VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybDisconnectShell_CuttingJournal));
  return 0;
} catch (const VyrSubdPropagatePositionIntError& error) {
  VyrThrowCutError(error);
}

// Takes the original domain and its copy. The cells are placed in packs and on sides only when a
// query mode asks for it, but the clean-up at the end runs in each mode.
template <class Domain>
void VyrExtHybDisconnect::Separate(Domain* domain, Domain* copy) {
  if (!copy) throw VyrUnexpectedHybInput("a domain has no copy to cut");
  if (options_.queryMode != kNothing) {
    VyrListPtrVyrCell cells;
    VyrRawCollint senses;
    // Names the body that the placing leaves out. The call with nullptr below takes this back, so
    // the setting does not reach the next domain.
    PlaceAgainstAllBut(bodyToCut_);
    // Wires below that version level keep the plain separation. All else passes the query mode on
    // as a number: kPacksAndSides is 1 and kPacks is 2, so the order of the enumerators matters.
    if (domain->GetDimension() == 1 &&
        !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Split_ClosingPointManagement)) {
      SeparateDomains(copy, VyrSideUnknown, 1, duplicatedCuttingBody_, cells, senses);
    } else {
      SeparateDomainsWithDisconnect(copy, static_cast<short>(options_.queryMode), duplicatedCuttingBody_, cells,
                                    senses);
    }
    PlaceAgainstAllBut(nullptr);
  }
  GetTopoOperator()->CleanDisconnectInfo(copy, 0, 0);
  GetTopoOperator()->RecalculateTouched(domain);
}
// The template is defined in a source file, so other files can link only to the instances named
// here. A new kind of domain needs its own line.
template void VyrExtHybDisconnect::Separate(VyrShell*, VyrShell*);
template void VyrExtHybDisconnect::Separate(VyrWire*, VyrWire*);

// The disconnected copy becomes the result.
void VyrExtHybDisconnect::Select() {
  // The exchange empties disconnectBody_ as the body is handed over, so that it is not held both
  // as working copy and as target.
  SetTargetBody(std::exchange(disconnectBody_, nullptr), 1);
  VyrListPtrVyrDomain domains;
  GetTargetBody()->GetAllDomains(domains, 1, 2);
  for (VyrDomain* const domain : domains) GetTopoOperator()->RecalculateTouched(domain);
  if (IsDumpLongActive()) DumpSeparateLists();
}

// ---- Journal

// Edges that the cut has made are told on the border of the result: inside, they separate nothing there. The vertices
// that part a wire are what its caller has asked for.
void VyrExtHybDisconnect::CompleteJournal() {
  VyrKroJournalList* const journal = GetInternalReport();
  if (!journal) return;
  if (cuttingJournal_) {
    // The entries of the lay-down lead from the disconnecting body to the cutting body. With them
    // inserted, the result can be traced back to the disconnecting body, and the intermediate body
    // itself is forgotten.
    journal->InsertJournal(cuttingJournal_.get());
    journal->ForgetObjects({cuttingBody_});
  }
  journal->Tass();

  // Cells are gathered first and reported after the loop, since reporting adds to the journal that
  // the loop is walking through. The tables also keep a cell that several entries made from being
  // reported twice.
  VyrCellHashTable gone, internal;
  for (VyrKroJournal* entry = nullptr; (entry = journal->Next(entry));) {
    VyrListPtrVyrGeometry made;
    entry->GetItem()->GetLastObjs(made);
    for (VyrGeometry* const object : made) {
      auto* const cell = VyrAs<VyrCell>(object);
      if (!cell) continue;
      if (!cell->IsIn(GetTargetBody())) {
        gone.Insert(cell);
      } else if (cell->GetDimension() == 1 && GetTargetBody()->GetDimension() != 1 &&
                 !IsCellToReport(cell, GetTargetBody())) {
        internal.Insert(cell);
      }
    }
  }
  for (VyrCell* const cell : gone) ReportDeletionOnElem(cell, nullptr);
  if (!GetReportInternalEdges()) {
    // These edges are still in the result, so they only wait in internalCells_. RunOperator
    // reports them once the trackers are filled.
    for (VyrCell* const cell : internal) internalCells_.Append(cell);
  }
}

// ---- Questions

void VyrExtHybDisconnect::Track(VyrCell* disconnecting, VyrCell* made) {
  // Both directions are stored, so that GetResultCells and GetDisconnectingCells each need a
  // single lookup.
  forwardDisconnectingCellsTracker_.Associate(disconnecting, made);
  backwardDisconnectingCellsTracker_.Associate(made, disconnecting);
}

void VyrExtHybDisconnect::TrackDisconnectingCells() {
  if (!GetInternalReport()) return;
  for (const int dimension : {0, 1}) {
    VyrListPtrVyrCell cells;
    GetTargetBody()->GetAllCells(cells, dimension);
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrGeometry origins;
      GetInternalReport()->FindFirsts(cell, origins, 1);
      for (VyrGeometry* const object : origins) {
        auto* const origin = VyrAs<VyrCell>(object);
        // Dimensions must agree: a vertex of the result that comes from an edge of the
        // disconnecting body is not tracked.
        if (origin && origin->GetDimension() == dimension && origin->IsIn(disconnectingBody_)) Track(origin, cell);
      }
    }
  }
}

void VyrExtHybDisconnect::StoreMadeCells(const VyrMapOfPtrToPtr& disconnectingCells) {
  for (const auto [key, value] : disconnectingCells) {
    // The map that comes in has the made cell as key and the disconnecting cell as value, the
    // reverse of correspondingCells_.
    auto *const made = static_cast<VyrCell*>(key), *const disconnecting = static_cast<VyrCell*>(value);
    if (!made || !disconnecting) continue;
    if (options_.queryMode != kNothing) correspondingCells_.Insert(disconnecting, made);
    if (options_.trackDisconnectingCells) Track(disconnecting, made);
  }
}

void VyrExtHybDisconnect::GetResultCells(VyrCell* cell, VyrListPtrVyrCell& cells) {
  if (!options_.trackDisconnectingCells) return VyrKronull();
  // Cells are appended to what the list holds already, and a cell that is not tracked leaves the
  // list as it was.
  if (const auto* const found = forwardDisconnectingCellsTracker_.GetAssociated(cell)) cells.Append(*found);
}

void VyrExtHybDisconnect::GetDisconnectingCells(VyrCell* cell, VyrListPtrVyrCell& cells) {
  if (!options_.trackDisconnectingCells) return VyrKronull();
  if (const auto* const found = backwardDisconnectingCellsTracker_.GetAssociated(cell)) cells.Append(*found);
}

VyrCell* VyrExtHybDisconnect::GetCorrespondingCell(VyrCell* cell) {
  if (VyrIsMissing({cell})) return nullptr;
  FindCorrespondingCells();
  void* const* const found = correspondingCells_.Find(cell);
  return found ? static_cast<VyrCell*>(*found) : nullptr;
}

// Fills the map once. The first match wins: if an edge was cut in two, it maps to the half that
// GetAllCells lists first, and pairs that StoreMadeCells entered during the run stay. Clearing
// both pointers at the end makes later calls return at once.
void VyrExtHybDisconnect::FindCorrespondingCells() {
  if (!resultBody_ || !journalOfRun_) return;
  VyrListPtrVyrCell cells;
  resultBody_->GetAllCells(cells);
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrGeometry origins;
    journalOfRun_->FindFirsts(cell, origins);
    for (VyrGeometry* const origin : origins) {
      const bool isFirst = origin->GetDimension() == cell->GetDimension() && !correspondingCells_.Find(origin);
      if (isFirst) correspondingCells_.Insert(origin, cell);
    }
  }
  resultBody_ = nullptr;
  journalOfRun_ = nullptr;
}

int VyrExtHybDisconnect::GetCorrespondingPackNumber(VyrCell* cell) {
  if (options_.queryMode == kNothing) throw VyrTopOpIntError("TopOpIntHybOpInvalidGetResultManagement_ERR_7552");
  return FindCorrespondingPackNumber(cell);
}

int VyrExtHybDisconnect::GetCorrespondingSide(VyrCell* cell) {
  // Packs alone are not enough here: mode kPacks answers GetCorrespondingPackNumber but is refused
  // for sides.
  if (options_.queryMode == kNothing || options_.queryMode == kPacks) {
    throw VyrTopOpIntError("TopOpIntHybOpInvalidGetResultManagement_ERR_7552");
  }
  return FindCorrespondingSide(cell);
}
