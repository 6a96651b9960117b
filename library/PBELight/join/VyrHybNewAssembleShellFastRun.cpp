/*
 * Tries to update the result of an earlier join instead of running a full one.
 * PrepareOrExecuteFastRun passes through a series of conditions on the context, the inputs, the
 * options and the old run, and gives up at the first that fails. It then tests the changed inputs
 * for folded faces, runs the update into a new body and hands over the journal. Success is told by
 * the status returned, and only then does the body join the targets.
 */
#include "JoinCells.h"
#include "JoinInputs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrTopJoinContextForFastRunImpl.h"

// Takes the result from that of an earlier join on nearly the same inputs.

VyrTopJoinContextForFastRun* VyrHybNewAssembleShell::GetNoCreateTopJoinContextForFastRun() {
  return static_cast<VyrTopJoinContextForFastRun*>(GetContextForFastRun());
}

VyrTopJoinContextForFastRun* VyrHybNewAssembleShell::GetOrCreateTopJoinContextForFastRun() {
  if (!GetContextForFastRun()) {
    const auto context = VyrRef<VyrTopJoinContextForFastRunImpl>::Adopt(
        new VyrTopJoinContextForFastRunImpl(new VyrTopJoinContextForFastRunExt, GetTopOperator()));
    SetContextForFastRun(context.get());
  }
  return GetNoCreateTopJoinContextForFastRun();
}

// Other options ask for more than the old result can tell.
bool VyrHybNewAssembleShell::IsFastRunAllowedByOptions() {
  return !GetSimplifyModeForNoChange() && !GetSuppressMode() && !GetAngleMode() && !GetIsCVMFullReportingRequired() &&
         !GetCellsToMergeMode() && !GetCellsToMatchMode() && GetDoRegularization() != 1 &&
         GetKeepElemTillDelete() != 1 && GetMergeInternalEdges() != 1 && !cells_->GetFindings().IsWarningWanted();
}

VyrFastRunStatus VyrHybNewAssembleShell::PrepareOrExecuteFastRun() {
  VyrContextForFastRun* const front = GetContextForFastRun();
  if (!front) return VyrFastRunImpossible;
  auto* const context = static_cast<VyrTopJoinContextForFastRunExt*>(front->GetExtensible());
  const VyrListPtrVyrBody* const inputs = context ? context->GetNewInputList() : nullptr;
  // The context was prepared for a certain list of inputs. If that list differs from the bodies of
  // this run, the old result says nothing about them.
  if (!inputs || !GetSoftwareConfiguration() || !(*inputs == GetInputBodies())) {
    front->SetFastRunStatusImpossible("Vital data missing!");
    return VyrFastRunImpossible;
  }
  if (!IsFastRunAllowedByOptions()) {
    front->SetFastRunStatusImpossible("The options need a full run.");
    return VyrFastRunImpossible;
  }
  context->SetTolerance(GetTolerance());
  if (!context->CheckOldRun()) return VyrFastRunImpossible;
  if (context->CheckOfOperatorForFastRun() != VyrFastRunPossible) return context->GetStatus();

  VyrBody* const body = GetFactory()->CreateBody();
  try {
    // Control goes on after this call. The status, read again in the next statement, decides
    // whether RunFastUpdate is called at all.
    if (FoldsBack(context->GetChangedInputs())) front->SetFastRunStatusImpossible("A new face lies on itself.");
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(
        context->GetStatus() == VyrFastRunPossible ? context->RunFastUpdate(*body, GetVolumeCreationMode() == 1)
                                                   : nullptr);
    if (!journal || !GetReport()) front->SetFastRunStatusImpossible("Null pointer");
    if (context->GetStatus() == VyrFastRunPossible) {
      // The entries go to the report only after the status has been read once more, so an update
      // that turned out impossible leaves none there.
      GetReport()->TakeEntries(*journal);
      GetReport()->Tass();
      if (IsAtLevel(VyrKroVersionLevel_QuickerJoin)) SetNoRattrapJournalInGetResult();
      targetBodies_.Append(body);
      return VyrFastRunPossible;
    }
  } catch (const VyrError&) {
    VyrKroOutput::GetOut() << "KPW- Throw from PrepareOrExecuteFastRun\n";
    context->SetStatusImpossible("Catched error in FastRun");
    // An error thrown within FoldsBack skips the CleanUp at its end, so it is called here too.
    CleanUp();
  }
  // Reached after a refused update and after a caught error alike. The body was created before the
  // attempt and must not stay behind in the factory.
  GetFactory()->Remove(body);
  return VyrFastRunImpossible;
}

// The full run takes such faces apart before all else.
bool VyrHybNewAssembleShell::FoldsBack(const VyrListPtrVyrBody& inputs) {
  // Builds working faces of the changed inputs only, as a trial. They are cleaned up before the
  // answer is returned, so that they do not mix with the cells of a later run.
  JoinInputs(*cells_).CreateHybFaces(inputs, inputs);
  VyrHashTable<VyrHybNewEdge> folds;
  const bool isFolded = std::ranges::any_of(cells_->GetFaces(), [&](const auto& face) {
    // A fold takes two borders, so faces with fewer are not tested. The search ends at the first
    // folded face, and `folds` is dropped.
    return face->GetNbBorders() > 1 && face->CheckAutoIntersection(folds);
  });
  CleanUp();
  return isFolded;
}
