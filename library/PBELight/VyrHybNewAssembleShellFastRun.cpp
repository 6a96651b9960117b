/*
 * Tries to build the result of a join from the context of an earlier one, and otherwise answers a
 * status that sends the caller to a full run. PrepareOrExecuteFastRun passes a row of gates: a
 * context, equal input lists, plain options, a usable old run. Then the context yields faces and a
 * journal, from which a body is made, oriented and added to targetBodies_. The status lives in the
 * context, so failures are written there before returning.
 */
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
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
  // The first six options forbid the fast run with a non-zero value, the last three just with the
  // value 1, so a 0 or a 2 there still allows it.
  return !GetSimplifyModeForNoChange() && !GetSuppressMode() && !GetAngleMode() && !GetIsCVMFullReportingRequired() &&
         !GetCellsToMergeMode() && !GetCellsToMatchMode() && GetDoRegularization() != 1 &&
         GetKeepElemTillDelete() != 1 && GetMergeInternalEdges() != 1;
}

VyrFastRunStatus VyrHybNewAssembleShell::PrepareOrExecuteFastRun() {
  VyrContextForFastRun* const front = GetContextForFastRun();
  if (!front) return VyrFastRunImpossible;
  auto* const context = static_cast<VyrTopJoinContextForFastRunExt*>(front->GetExtensible());
  const VyrListPtrVyrBody* const inputs = context ? context->GetNewInputList() : nullptr;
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

  // Declared outside the try so that the handler can take a half-built body out of the factory.
  // Appending to targetBodies_ comes last, so a body removed there is not yet a target.
  VyrBody* body = nullptr;
  try {
    VyrListPtrVyrCell faces;
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(context->RunFastUpdate(faces));
    if (!journal || !GetReport()) {
      front->SetFastRunStatusImpossible("Null pointer");
      return VyrFastRunImpossible;
    }
    journal->Tass();
    body = GetFactory()->CreateBody();
    AddFacesToBody(faces, body);
    for (int i = 1; i <= body->GetNbDomains(); ++i) {
      KeepOrientation(static_cast<VyrShell*>(body->GetDomain(i)), journal.get());
    }
    GetReport()->InsertJournal(journal.get());
    GetReport()->Tass();
    ListMergedEdgesOf(body);
    targetBodies_.Append(body);
  } catch (const VyrError&) {
    if (body) GetFactory()->Remove(body);
    VyrKroOutput::GetOut() << "KPW- Throw from PrepareOrExecuteFastRun\n";
    context->SetStatusImpossible("Catched error in FastRun");
  }
  return context->GetStatus();
}

// Inner edges of the result that are new, or that were a border of an input.
void VyrHybNewAssembleShell::ListMergedEdgesOf(const VyrBody* body) {
  VyrListPtrVyrCell edges;
  body->GetAllCells(edges, 1);
  for (VyrCell* cell : edges) {
    if (cell->GetNbBoundedCells(body) < 2) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    const VyrHybNewEdge* const copy = GetHEdge(edge);
    // An edge without a working copy counts as made by the join. One with a copy is listed just
    // when it was a border, so inner edges of an input go into neither set.
    if (!copy) {
      mergedEdges_.Insert(edge);
    } else if (copy->IsInitialBorder()) {
      keptCurveEdges_.Insert(edge);
    }
  }
}
