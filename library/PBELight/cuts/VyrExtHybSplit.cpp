/*
 * Holds the choices of a split: which cells a caller may name, which side a piece lies on and
 * which pieces make the result. Options are set before the run and refused after it. During the
 * run the chosen cells travel with their senses in a Choice, which BuildResult narrows to a half
 * space if asked and then turns into the target domains. What falls away in that narrowing is
 * reported as deleted, so the journal agrees with the result.
 */
#include "VyrExtHybSplit.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrClosedTrim.h"
#include "VyrCutErrors.h"
#include "VyrDomain.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybSplit.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrPlane.h"
#include "VyrPolyCutOper.h"
#include "VyrShell.h"
#include "VyrTopBodyTools.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopJournalTools.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

// The tolerance starts at the resolution of the factory, or at 0 without one. The cutting body is
// stored twice: inputCuttingBody_ keeps what the caller gave, whatever becomes of cuttingBody_.
VyrExtHybSplit::VyrExtHybSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                               VyrBody* splittingBody, VyrBody* cuttingBody, VyrBody* bodySupport, short sideToKeep,
                               VyrHybSplit* front)
    : VyrExtHybBoolean(factory, topData, front),
      bodyToSplit_(bodyToSplit),
      splittingBody_(splittingBody),
      inputCuttingBody_(cuttingBody),
      bodySupport_(bodySupport),
      sideToKeep_(sideToKeep),
      tolSplit_(factory ? factory->GetResolution() : 0) {
  cuttingBody_ = cuttingBody;
}

VyrExtHybSplit::~VyrExtHybSplit() {
  // The extrapolated body is owned by the operator. If it was deleted earlier, BodyWillBeDeleted
  // has cleared the pointer, which prevents a second removal.
  if (extrapolResultBody_) GetFactory()->Remove(extrapolResultBody_, 1);
}

// ---- Options

void VyrExtHybSplit::SetKeepHalfSpaceMode(unsigned char on) {
  // Refused after the run here and in the setters below, since the record and the dump read the
  // options and would otherwise describe a run that did not take place.
  RefuseAfterRun();
  options_.keepsHalfSpace = on != 0;
}

void VyrExtHybSplit::SetSingleExtrapolMode(unsigned char on) {
  RefuseAfterRun();
  options_.extrapolatesEachWire = on != 0;
}

void VyrExtHybSplit::SetLyingOnLinksKept(int on) {
  RefuseAfterRun();
  // The number is stored as given, unlike the neighbouring options, which are reduced to true or
  // false.
  options_.lyingOnLinksKept = on;
}

void VyrExtHybSplit::SetSimplifyMode(int on) {
  RefuseAfterRun();
  options_.simplifies = on != 0;
}

void VyrExtHybSplit::SetThrowErrorForClosedWireWithSingleVertex(int on) {
  RefuseAfterRun();
  options_.refusesSingleVertex = on != 0;
}

// ---- Chosen cells

void VyrExtHybSplit::BodyWillBeDeleted(VyrBody* body) {
  for (VyrBody** const known :
       {&bodyToSplit_, &splittingBody_, &bodySupport_, &extrapolResultBody_, &cuttingBodyToSimplify_}) {
    if (*known == body) *known = nullptr;
  }
  VyrExtHybBoolean::BodyWillBeDeleted(body);
}

int VyrExtHybSplit::CheckCellVsKeepRemove(VyrCell* cell) {
  return cell && cell->IsIn(bodyToSplit_);
}

// Null comes back as null and a cell of the body to split as itself. A cell from elsewhere is
// looked up through the lay-down, but only if that mode is on; otherwise the answer is nullptr.
VyrCell* VyrExtHybSplit::GetCellVsKeepRemoveAndLayDown(VyrCell* cell, VyrBody* body) {
  if (!cell || cell->IsIn(bodyToSplit_)) return cell;
  return GetSelectedCellsByLayDownMode() ? GetCellThruLaydown(cell, body) : nullptr;
}

// ---- Journal

void VyrExtHybSplit::SetInputsToReportChecker() {
  DeclareInputs({bodyToSplit_}, {splittingBody_, inputCuttingBody_});
}

void VyrExtHybSplit::RattrapJournal(VyrKroJournalList* journal, VyrBody* result, VyrListPtrVyrBody& inputs) {
  VyrExtHybBoolean::RattrapJournal(journal, result, inputs);
  // The level test keeps the journals of older levels as they were, so their replays still compare
  // equal.
  if (journal && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_LayDown_EqualDuplicated)) journal->Tass();
}

// ---- Steps

void VyrExtHybSplit::RefuseSecondRun() const {
  if (!IsRunDone()) return;
  throw VyrWithReason(VyrTopOpInError("TopOpIntHybOpInvalidRunManagement_ERR_7551"),
                      "the operator has run: make a new one");
}

void VyrExtHybSplit::DumpInputs() {
  if (!IsDumpInputActive()) return;
  DumpInputBodies({{"_BodyToSplit", bodyToSplit_},
                   {"_SplittingBody", splittingBody_},
                   {"_BodySupport", bodySupport_},
                   {"_CuttingBody", cuttingBody_}});
  VyrKroOutput::GetOut() << "       --> Side = " << sideToKeep_ << "\n";
}

// Finds the side of a domain that the cut did not part. The list of cells must not be empty, and a
// shell must have its cuts attached, since both are used without a test.
short VyrExtHybSplit::FindSideOfUnparted(const VyrDomain& domain, const VyrListPtrVyrCell& cells) const {
  VyrListPtrVyrCell idleEdges;
  if (const auto* const shell = VyrAs<VyrShell>(&domain)) {
    idleEdges = VyrDomainCuts::GetIdleEdges(*shell);
    // Lists count from 1, so this is the first cell. The edges among the barriers of its pack join
    // the idle edges handed to the side search.
    for (VyrCell* const barrier : VyrDomainCuts::Get(shell)->FindPack(cells[1])->barriers) {
      if (barrier->GetDimension() == 1) idleEdges.Append(barrier);
    }
  }
  // Built at the first call and used again for later domains, so the two bodies must not change in
  // between.
  if (!sides_) sides_ = std::make_unique<VyrClosedTrim>(bodyToSplit_, splittingBody_, 0, 0, false);
  return sides_->FindSideOfSplit(cells, idleEdges);
}

void VyrExtHybSplit::BuildResult(const Choice& choice) {
  const Choice kept = KeepsHalfSpace() ? TakeHalfSpace(choice) : choice;
  if (IsDumpActive()) {
    for (int i = 1; i <= kept.cells.Size(); ++i) {
      VyrKroOutput::GetOut() << " --- Select : Cells issues du 1er operande = " << kept.cells[i]->GetPersistentTag()
                             << " orientation = " << kept.senses[i] << "\n";
    }
  }
  BuildTargetDomains(kept);
}

// Applies to closed wires that were cut, and only if the option is on. One edge with a known side
// is enough to pass; if all are unknown, the wire is refused.
void VyrExtHybSplit::RequireSide(const VyrWire* copy) const {
  if (!copy->IsClosed() || !VyrDomainCuts::Get(copy) || !options_.refusesSingleVertex) return;
  const auto hasSide = [&](VyrEdge* edge) { return FindCorrespondingSide(edge) != VyrSideUnknown; };
  if (std::ranges::none_of(VyrCellsOf<VyrEdge>(copy), hasSide)) throw VyrInvalidPropagate(kVyrClosedWireCutOnce);
}

// ---- Half space

namespace {

// Border of each connected group of cells that does not touch the cutting body.
VyrListPtrVyrCell FindIsolatedBorders(const VyrBody* working, const VyrBody* cuttingBody,
                                      const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell ordered, borders;
  VyrRawCollint sizes;
  working->GroupConnectedCells(cells, ordered, sizes);
  // The groups lie one after another in a single list. With sizes 3 and 2, cells 1 to 3 form the
  // first group and 4 to 5 the second, so the position runs on across groups and is raised before
  // each read.
  int at = 0;
  for (const int size : sizes) {
    VyrListPtrVyrCell group, border;
    for (int i = 0; i < size; ++i) group.Append(ordered[++at]);
    working->GetBorderOfCells(group, border);
    // Without a cutting body no group counts as touching, and all borders are returned. A single
    // border cell on the cutting body leaves out the border of its whole group.
    const bool touches = cuttingBody && std::any_of(border.begin(), border.end(),
                                                    [&](const VyrCell* cell) { return cell->IsIn(cuttingBody); });
    if (!touches) borders.Append(border);
  }
  return borders;
}

}  // namespace

// Side -1 is where the normal points to. What lies in the plane is on neither side.
VyrExtHybSplit::Choice VyrExtHybSplit::TakeHalfSpace(const Choice& choice) {
  Choice kept;
  short sense = 1;
  const VyrPlane* const plane = VyrTopBodyTools::GetInfinitePlanarBodySurface(splittingBody_, &sense);
  // Without an infinite plane there is no half space, and the choice comes back empty.
  if (!plane) return kept;
  const VyrMathVector normal = plane->GetNormal() * sense;
  VyrListPtrVyrCell others;
  for (int i = 1; i <= choice.cells.Size(); ++i) {
    // With sideToKeep_ 1 a cell stays if its side is -1, and with -1 if its side is 1. Cells are
    // tested one by one, and one that matches neither goes to the others.
    if (VyrTopBodyTools::FindSideOfPlane({choice.cells[i]}, plane->GetOrigin(), normal) == -sideToKeep_) {
      kept.cells.Append(choice.cells[i]);
      kept.senses.Append(choice.senses[i]);
    } else {
      others.Append(choice.cells[i]);
    }
  }
  // The others are needed only for the report, so the search for their borders is spared when
  // there is none.
  if (!others.Size() || !GetReport()) return kept;
  // A border away from the cutting body vanishes with its cells and has to be reported too.
  others.Append(FindIsolatedBorders(disconnectBody_, duplicatedCuttingBody_, others));
  GetReport()->ReportDeletion(others);
  return kept;
}

// ---- Polyhedral bodies

void VyrExtHybSplit::SetPolyOptions(VyrPolyCutOper& poly) const {
  // Removed cells come before kept ones in this call, as they do in GetSelectedCells. Both lists
  // have the same type, so the compiler would not notice a swap.
  if (IsKeepRemoveActive()) poly.SetSelectedCells(removeCells_, keepCells_);
  poly.SetKeepHalfSpaceMode(KeepsHalfSpace());
  poly.SetContactThreshold(tolSplit_);
}
