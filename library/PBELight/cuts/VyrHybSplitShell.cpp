/*
 * Splits the shells of a body by another body and builds the result from the pieces chosen, either
 * by side or by keep and remove criteria. RunOperator draws the cutting wire if none was given;
 * then Cut disconnects the shells and has Select choose, and report and simplification follow.
 * These steps hand bodies on to each other through members, some of which are replaced on the way,
 * so their order is fixed. Polyhedral bodies go to a separate cut operator that gets the
 * corresponding options.
 */
#include "VyrHybSplitShell.h"

#include <optional>

#include "CuttingWires.h"
#include "NewTopoProtectedUtilities.h"
#include "VyrAlignedTool.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCutErrors.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrOperatorIds.h"
#include "VyrOperatorRecord.h"
#include "VyrPolyCutOper.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBodyTools.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopTools.h"

VyrHybSplitShell::VyrHybSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                                   VyrBody* splittingBody, VyrBody* cuttingBody)
    : VyrHybSplitShell(factory, topData, bodyToSplit, 0, splittingBody, cuttingBody) {
  // No side is given, so the delegated constructor gets 0, and Select goes by the keep and remove
  // criteria instead of sideToKeep_.
  SetKeepRemoveActive(1);
}

VyrHybSplitShell::VyrHybSplitShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit, short sideToKeep,
                                   VyrBody* splittingBody, VyrBody* cuttingBody)
    : VyrExtHybSplit(factory, topData, bodyToSplit, splittingBody, cuttingBody, nullptr, sideToKeep, nullptr) {
  SetOperatorId(VyrOperatorId_SplitShell.c_str());
}

const VyrString* VyrHybSplitShell::GetOperatorId() {
  return &VyrOperatorId_SplitShell;
}

// ---- Run

int VyrHybSplitShell::RunOperator() {
  RefuseSecondRun();
  // A missing body is answered with a code, whereas the wrong kinds of input below throw.
  if (VyrIsMissing({bodyToSplit_, splittingBody_})) return kMissingBody;
  // Remembered now, because DrawCuttingWire may put another body into bodyToSplit_, while RunCut
  // is to get the one the caller passed.
  VyrBody* const input = bodyToSplit_;
  // Keeping a half space asks for an infinite plane as splitting body. Configurations below this
  // level are let through without one.
  if (KeepsHalfSpace() && !VyrTopBodyTools::GetInfinitePlanarBodySurface(splittingBody_) &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Split_SemiSpaceError)) {
    throw VyrTopOpInError("TopOpInHybOpSplitHalfSpace_ERR_7565");
  }
  // Declared outside the block so that it lasts until RunCut has returned; the steps still work
  // with the splitting body.
  std::optional<VyrAlignedTool> aligned;
  if (!cuttingBody_) {
    // What the caller has chosen lies on the bodies as they are.
    if (!IsKeepRemoveActive()) aligned.emplace(splittingBody_, *bodyToSplit_, GetReport());
    DrawCuttingWire();
  } else if (!VyrTopCutting::IsCuttingOrLyingOn(cuttingBody_, bodyToSplit_)) {
    throw VyrUnexpectedHybInput<VyrTopOpInError>("the cutting wire does not lie on the body to cut");
  }
  // The result must exist before it is reported and simplified. The journal of the cutting wire
  // exists only if the wire was drawn here; it joins the internal report after MakeReport has read
  // it by itself.
  const auto steps = [this] {
    CollectTangentDesignFaces(cuttingBody_, bodyToSplit_, splittingBody_);
    BuildResult(Cut());
    MakeReport();
    SimplifyResult();
    if (journalOfCutting_) GetInternalReport()->InsertJournal(journalOfCutting_.get());
    if (SharesUntouchedCells()) CopySharedCells();
  };
  return RunCut({.inputs = {input}, .steps = steps, .warnsOfSides = !KeepsHalfSpace()});
}

// Errors are those of the step that finds the wire; the run can then be tried again with other options.
void VyrHybSplitShell::DrawCuttingWire() {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  VyrBody* shell = bodyToSplit_;
  // Cells that both bodies use would lie on themselves.
  if (splittingBody_->GetDimension() == 2) ActivateBodies(&data, shell, splittingBody_);

  unsigned char eachByItself = 0;
  GetSingleExtrapolMode(eachByItself);
  Doubts doubts(*this);
  VyrBody* const wire =
      VyrHybSplitShellInitial(GetFactory(), &data, shell, splittingBody_, sideToKeep_, GetExtrapolHybMode(),
                              GetTolSplit(), doubts.found, KeepsHalfSpace(), eachByItself);
  // No wire means no cut. That is an error unless a half space is kept, where the shell may lie
  // wholly on one side; later steps therefore test for a missing cutting body.
  if (!wire && !KeepsHalfSpace()) {
    throw VyrUnexpectedHybInput<VyrTopOpInError>(
        "the splitting body does not cut the shell: they are apart or only touch");
  }
  // Members are set only after everything above has succeeded. A throw leaves bodyToSplit_ and
  // cuttingBody_ as they were, so a later try starts from the same input.
  bodyToSplit_ = shell;
  cuttingBody_ = wire;
  ownsCuttingBody_ = true;
  SetCuttingBodyToSimplify(wire);
  journalOfCutting_ = journal;
}

// The try spans the whole function, so a propagation error from any step, Select included, is
// passed on as a cut error.
VyrHybSplitShell::Choice VyrHybSplitShell::Cut() try {
  if (cuttingBody_) SmartDuplicateCutting(cuttingBody_);
  ActivateCuttings(bodyToSplit_);
  // The pieces are placed by what they have in common with the splitting shells.
  const bool cutsBoth = duplicatedCuttingBody_ && splittingBody_->GetDimension() == 2 &&
                        VyrTopCutting::IsCuttingOrLyingOn(duplicatedCuttingBody_, splittingBody_);
  if (cutsBoth) VyrTopCutting::ActivateCutting(duplicatedCuttingBody_, splittingBody_, 0);
  // Far faces are set aside before the copy is made, so that just the near part is duplicated and
  // disconnected. JoinFarFaces brings them back into the choice afterwards.
  LeaveOutFarFaces({bodyToSplit_});
  SmartDuplicateOperandes(GetNearPart(bodyToSplit_), nullptr);
  Choice choice;
  DisconnectWithOwnJournal(bodyToSplit_, [&] {
    GetTopoOperator()->ForceActivate(splittingBody_);
    // All shells are disconnected before Select sorts the first piece.
    for (VyrShell* const shell : GetShells(GetNearPart(bodyToSplit_))) MakeDisconnection(bodyToSplit_, shell);
    choice = Select();
  });
  JoinFarFaces(bodyToSplit_, choice);
  // Must wait until the choice is made, since Select may use the duplicated wire as reference.
  if (duplicatedCuttingBody_) VyrTopCutting::DesactivateCutting(duplicatedCuttingBody_);
  for (VyrBody* const body : {bodyToSplit_, splittingBody_}) GetTopoOperator()->RecalculateTouched(body);
  return choice;
} catch (const VyrSubdPropagatePositionIntError& error) {
  VyrThrowCutError(error);
}

VyrHybSplitShell::Choice VyrHybSplitShell::Select() {
  Choice choice;
  const bool isByWire = splittingBody_->GetDimension() == 1;
  // Only a splitting wire needs the duplicated cutting wire as reference; for a splitting shell it
  // stays null.
  VyrBody* const reference = isByWire ? duplicatedCuttingBody_ : nullptr;
  // The section with another shell may end inside this one unless it was carried on.
  const bool mustPart = !KeepsHalfSpace() && (isByWire || GetExtrapolHybMode() == TANGENT_DIRECTION);
  PlaceAgainstAllBut(bodyToSplit_);
  for (VyrShell* const shell : GetShells(GetNearPart(bodyToSplit_))) {
    // The pieces are taken from the copy, while the shell itself only has its touched state
    // recalculated.
    auto* const copy = static_cast<VyrShell*>(operandesDuplicator_->GetImage(static_cast<VyrDomain*>(shell)));
    if (IsKeepRemoveActive()) {
      SeparateDomainsWithKeepRemove(copy, 1, choice.cells, choice.senses);
    } else {
      SeparateDomains(copy, sideToKeep_, 1, reference, choice.cells, choice.senses);
      if (mustPart) RequireSides(copy);
    }
    GetTopoOperator()->CleanDisconnectInfo(copy, 0, 0);
    GetTopoOperator()->RecalculateTouched(shell);
  }
  // Ends the setting made before the loop, so that the excluded body does not carry over to later
  // placing.
  PlaceAgainstAllBut(nullptr);
  // The criteria are applied once, to the pieces of all shells together, and not shell by shell.
  if (IsKeepRemoveActive()) SelectWithKeepRemoveCriteria(1, choice.cells, choice.senses);
  return choice;
}

void VyrHybSplitShell::MakeReport() {
  // Without a cutting wire, as may happen with a half space, there is nothing to report.
  if (!duplicatedCuttingBody_) return;
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(bodyToSplit_, border, 1);
  VyrCellHashTable inputBorder;
  inputBorder.Insert(border);
  // A wire drawn here is explained by its own journal, one given by the caller by the external
  // report.
  const VyrKroJournalList* const journal = journalOfCutting_ ? journalOfCutting_.get() : GetExternalReport();
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(duplicatedCuttingBody_)) {
    ReportCuttingCell(edge, journal, &inputBorder);
  }
}

void VyrHybSplitShell::SimplifyResult() {
  if (!VyrFatEdgeFixed(GetSoftwareConfiguration()) || AreLyingOnLinksKept()) return;
  // This runs whatever the simplify mode is. Only the merging along the cutting edges below
  // depends on the mode and on there being a wire.
  MakeSimplifEcrvs();
  if (!GetSimplifyMode() || !duplicatedCuttingBody_) return;
  VyrListPtrVyrCell edges;
  duplicatedCuttingBody_->GetAllCells(edges, 1);
  VyrCellHashTable cuttingEdges;
  cuttingEdges.Insert(edges);
  if (edges.Size()) SimplifyTargetBody(cuttingEdges);
}

// Of a smart copy alone the result would keep them.
bool VyrHybSplitShell::SharesUntouchedCells() {
  return VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_SplitTrim_FullSmartDuplicate) &&
         VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybBoo_CorrectJournals);
}

int VyrHybSplitShell::CheckOutputExt(VyrKroOutput& out) {
  return UpgradeCheckDiagnostic(VyrExtTopMultiResult::CheckOutput(out),
                                NewTopoProtectedUtilities::CheckResidualTouchedInFactory(GetFactory()));
}

// ---- Polyhedral bodies

unsigned char VyrHybSplitShell::Is_MixedPolyExactInputs_Allowed() {
  const auto isPlane = [](VyrBody* body) { return VyrTopBodyTools::GetInfinitePlanarBodySurface(body) != nullptr; };
  // The two mixed cases differ: a polyhedral body may be split by a plane or by a body that passes
  // the linear test, whereas an exact body must itself be a plane to be split by a polyhedral one.
  // Two bodies of the same kind give false, as they are no mix.
  if (VyrTopTools::IsAKroPolyhedralTopology(bodyToSplit_) && VyrTopTools::IsAKroExactTopology(splittingBody_)) {
    return isPlane(splittingBody_) ||
           VyrTopBodyTools::IsBodyPolyLinearCompliant(GetSoftwareConfiguration(), splittingBody_);
  }
  return VyrTopTools::IsAKroExactTopology(bodyToSplit_) && VyrTopTools::IsAKroPolyhedralTopology(splittingBody_) &&
         isPlane(bodyToSplit_);
}

int VyrHybSplitShell::RunPolyOperator() {
  RefuseSecondRun();
  const int side = GetPolySide(sideToKeep_);
  // A side of zero from GetPolySide is refused like a missing body, before an operator is made.
  if (!bodyToSplit_ || !splittingBody_ || !side) return 1;
  std::optional<VyrAlignedTool> aligned;
  return RunPolyCut([&](VyrTopData& data) {
    // Filled inside the lambda because it needs the journal of the run, but declared outside so
    // that it outlasts the lambda and the run of the operator.
    if (!IsKeepRemoveActive()) aligned.emplace(splittingBody_, *bodyToSplit_, data.GetJournal());
    std::unique_ptr<VyrPolyCutOper> poly(
        VyrCreatePolySplitShellTopOper(GetFactory(), &data, bodyToSplit_, splittingBody_, side));
    if (!poly) return poly;
    SetPolyOptions(*poly);
    poly->SetExtrapolationMode(GetExtrapolHybMode());
    poly->SetLyingOnMode(AreLyingOnLinksKept());
    // Kept links rule out simplification, just as in SimplifyResult.
    poly->SetSimplifyMode(CountsForPolyhedral(GetSimplifyMode()) && !AreLyingOnLinksKept());
    poly->SetKeepConfusion(GetKeepConfusion());
    return poly;
  });
}
