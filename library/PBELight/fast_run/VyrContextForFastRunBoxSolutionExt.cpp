/*
 * Decides whether the result of an earlier run can be reused after its input has changed. The
 * decision clears the status, checks that the old journal and result exist, and then tries
 * scenarios from the cheapest on: no change at all, a change away from the operation, a change
 * handled by connected components, and a rerun for the invalid components. The comparisons of old
 * input with new input and with old result are built on first use and shared by the scenarios. The
 * last scenario needs the components built by the one before it. What stays undecided in the end
 * counts as impossible.
 */
#include "VyrContextForFastRunBoxSolutionExt.h"

#include "TopoDebugTools.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeManagerForFastRun.h"
#include "VyrEnvironment.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrPAD.h"
#include "VyrPartitionTableForFastRun.h"
#include "VyrSuperJournalForFastRun.h"
#include "VyrVertex.h"

VyrContextForFastRunBoxSolutionExt::VyrContextForFastRunBoxSolutionExt() = default;
VyrContextForFastRunBoxSolutionExt::~VyrContextForFastRunBoxSolutionExt() = default;

// The environment is read on the first call only; setting the variable later in the process has no
// effect.
int IsFastRunAllowedForVariableFilletWithSpine() {
  static const int isAllowed = TopoDebugTools::IntegerGetEnv("QMV_AllowFastRunForVariableFilletWithSpine");
  return isAllowed;
}

// Unless the environment allows it, the level must reach the later of the two version levels.
bool IsVarFilletFastRunAllowed(int level) {
  return IsFastRunAllowedForVariableFilletWithSpine() ||
         level >= std::max(VyrKroVersionLevel_VarFillet_ExtrapolFactorForCleanCurve,
                           VyrKroVersionLevel_FilletFastRun_VarFillet);
}

bool VyrContextForFastRunBoxSolutionExt::CheckVolumicCase() {
  const VyrListPtrVyrBody* const inputs = GetNewInputList();
  if (VyrIsMissing({inputs})) return true;
  // A missing or empty list passes, while a null entry in the list fails.
  return std::all_of(inputs->begin(), inputs->end(), [](const VyrBody* input) {
    return input && input->GetDimension() == 3 && input->IsHomogeneous();
  });
}

bool VyrContextForFastRunBoxSolutionExt::ContextOK() {
  return GetOldJournal(1) && GetOldResult(1) && FindInputsError() == 0;
}

// ---- Comparisons

int VyrContextForFastRunBoxSolutionExt::FindChangedInput() {
  // The result is the 1-based index of the one input that changed, or 0 when the lists can't be
  // compared or more than one differs. From A, B, C to A, D, C it is 2; if C changes as well it is
  // 0.
  const VyrListPtrVyrBody *const before = GetOldInputList(), *const now = GetNewInputList();
  if (!GetSoftwareConfiguration() || !before || !now || before->Size() != now->Size() || now->Size() == 0) {
    VyrKronull();
    return 0;
  }
  int changed = 0;
  for (int i = 1; i <= now->Size(); ++i) {
    if (!(*before)[i] || !(*now)[i]) return 0;
    // Inputs are compared by identity, so a copy with the same shape counts as changed.
    if ((*before)[i] == (*now)[i]) continue;
    if (changed) {
      VyrKronull();
      return 0;
    }
    changed = i;
  }
  // A single input may change at any level; with several, the rule for variable fillets decides.
  const bool isAllowed = now->Size() == 1 || IsVarFilletFastRunAllowed(GetKroLevel(GetSoftwareConfiguration(), ""));
  // When nothing changed the answer is 1 and not 0, so that the first input can still be compared
  // with itself and found equal.
  return changed == 0 ? 1 : isAllowed ? changed : 0;
}

bool VyrContextForFastRunBoxSolutionExt::CompareInputs() {
  // The comparison is kept once made, so inputs exchanged afterwards would not be noticed.
  if (oldToNewInputPAD_) return true;
  const int changed = FindChangedInput();
  if (!changed) return false;
  // The old input comes first: what appeared is in the new input alone, and what disappeared was
  // in the old one alone.
  oldToNewInputPAD_ = std::make_unique<VyrPAD>((*GetOldInputList())[changed], (*GetNewInputList())[changed]);
  oldToNewInputPAD_->Run();
  return true;
}

bool VyrContextForFastRunBoxSolutionExt::CompareInputWithResult() {
  if (inputToResultPAD_) return true;
  const int changed = FindChangedInput();
  if (!changed || !GetOldResult(1)) return false;
  // Compares the old input with the old result, so here what disappeared was removed or replaced
  // by the operation.
  inputToResultPAD_ = std::make_unique<VyrPAD>((*GetOldInputList())[changed], GetOldResult(1));
  inputToResultPAD_->Run();
  return true;
}

// ---- Decision

VyrFastRunStatus VyrContextForFastRunBoxSolutionExt::CheckContextForFastRun() {
  if (const VyrBody* const oldResult = GetOldResult(1)) factory_ = oldResult->GetFactory();
  // An earlier refusal is final and is not examined again.
  if (GetStatus() == VyrFastRunImpossible) return VyrFastRunImpossible;
  SetStatus(VyrFastRunUndecided);
  ShowRuns();
  if (!ContextOK()) return VyrFastRunImpossible;
  const VyrFastRunStatus found = FindScenario();
  // Callers get a clear answer: a scenario search that ends undecided is stored as impossible.
  SetStatus(found == VyrFastRunUndecided ? VyrFastRunImpossible : found);
  isDecided_ = true;
  return GetStatus();
}

// For debugging.
void VyrContextForFastRunBoxSolutionExt::ShowRuns() {
  const bool isTraced = VyrDebugUtilitiesForFastUpdate::Is_Kro_Topo_FastRun_Traces();
  VyrCX_NKro* const saver = VyrCX_NKro::GetDebug("FastRunBefore");
  // Leaves early unless traces or saving are switched on, so an ordinary run collects nothing.
  if (!isTraced && !saver) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  VyrListPtrVyrGeometry all;
  const auto show = [&](const VyrListPtrVyrBody* bodies, const char* name) {
    for (int i = 1; bodies && i <= bodies->Size(); ++i) {
      VyrBody* const body = (*bodies)[i];
      if (body) all.Append(body);
      if (isTraced) out << name << i << " de tag : " << (body ? body->GetTag() : 0) << "\n";
    }
  };
  if (isTraced && GetOldJournal(1)) GetOldJournal(1)->Dump(out);
  show(GetNewInputList(), "New InputBody ");
  show(GetOldInputList(), "Old InputBody ");
  if (VyrBody* const result = GetOldResult(1)) {
    all.Append(result);
    if (isTraced) out << "Old OutputBody  de tag : " << result->GetTag() << "\n";
  }
  if (saver) saver->SaveObjects(all, "FastRunBefore");
}

VyrFastRunStatus VyrContextForFastRunBoxSolutionExt::FindScenario() {
  if (scenarioMax_ > 1 && SlowConfiguration()) return VyrFastRunImpossible;
  // Tried before the range of scenarioMax_ is tested, so an unchanged input is accepted even with
  // a maximum of 0.
  VyrFastRunStatus status = CheckScenario0();
  if (status == VyrFastRunPossible) return status;
  if (scenarioMax_ < 1 || scenarioMax_ > 3) return VyrFastRunImpossible;

  status = CheckScenario1();
  // With a maximum of 1 this answer is final, undecided included. A refusal here also ends the
  // search for higher maximums.
  if (scenarioMax_ == 1 || status == VyrFastRunImpossible) return status;
  // A maximum of 3 goes on to the next scenario even after a success, because it needs the
  // components. A maximum of 2 does so only when the first answer was undecided.
  if (scenarioMax_ == 3 || status == VyrFastRunUndecided) status = CheckScenario2();
  // With a maximum of 3 the operator is also asked about an undecided case; with 2 it has to
  // confirm a possible one.
  if (scenarioMax_ == 3 ? status != VyrFastRunImpossible : status == VyrFastRunPossible) {
    status = CheckOfOperatorForFastRun();
  }
  if (scenarioMax_ == 3 && status != VyrFastRunImpossible && !invalidComponents_.IsEmpty()) status = CheckScenario3();
  // If each component is invalid, or none is left to check, there is nothing to reuse. The test is
  // limited to the scenarios that build components, since otherwise both counts could be 0 and
  // look equal.
  const bool isNothingLeft = invalidComponents_.GetCount() == components_.GetCount() || componentsToCheck_.IsEmpty();
  return scenarioType_ > 1 && isNothingLeft ? VyrFastRunImpossible : status;
}

VyrFastRunStatus VyrContextForFastRunBoxSolutionExt::CheckScenario0() {
  if (!CompareInputs()) return VyrFastRunImpossible;
  // Three kinds of cells on two sides make six counts, and one of them above 0 is enough to leave
  // this scenario.
  for (const int kind : {VyrPAD::kFaces, VyrPAD::kEdges, VyrPAD::kVertices}) {
    for (const int side : {VyrPAD::kAppeared, VyrPAD::kDisappeared}) {
      if (oldToNewInputPAD_->GetCount(side, kind) > 0) return VyrFastRunUndecided;
    }
  }
  scenarioType_ = 0;
  return VyrFastRunPossible;
}

VyrFastRunStatus VyrContextForFastRunBoxSolutionExt::CheckScenario1() {
  VyrFaceHashTable* const origins = GetOrigineFacesFromJournal();
  VyrFaceHashTable* const modified = GetModifiedFacesFromJournal();
  if (!CompareInputs() || !CompareInputWithResult() || !origins || !modified) {
    VyrKronull();
    return VyrFastRunImpossible;
  }
  // An input that only served as a tool has left faces behind of which the journal says nothing.
  for (VyrCell* face : inputToResultPAD_->GetElements(VyrPAD::kDisappeared, VyrPAD::kFaces)) {
    if (!origins->Contains(face)) return VyrFastRunImpossible;
  }
  const bool isTraced = VyrDebugUtilitiesForFastUpdate::Is_Kro_Topo_FastRun_Traces();
  if (isTraced) VyrKroOutput::GetOut() << " Faces rejected by CheckScenario1 :\n";
  for (VyrCell* face : *origins) {
    // A face the operation started from that is gone from the new input can't keep its old result
    // as it stands.
    if (!oldToNewInputPAD_->Is(face, VyrPAD::kDisappeared)) continue;
    rejectedOldFaces_.Insert(face);
    if (isTraced) VyrKroOutput::GetOut() << face->GetTag() << "\n";
  }
  // Once a face is rejected this scenario can't succeed. What remains is whether the next one is
  // worth trying.
  if (rejectedOldFaces_.Size() > 0) return CheckRedundantVertices();

  scenarioType_ = 1;
  // The journal's faces tell nothing of what happens to wires.
  VyrBody* const input = oldToNewInputPAD_->GetBody(2);
  for (VyrDomain* const domain : VyrDomainsOf(input)) {
    if (domain->GetDimension() < 2) return VyrFastRunImpossible;
  }
  // Comparing the faces before and after the operation shows which edges it used up.
  VyrPAD operation(origins, modified, 1);
  operation.Run();
  for (VyrCell* consumed : operation.GetElements(VyrPAD::kDisappeared, VyrPAD::kEdges)) {
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(static_cast<VyrEdge*>(consumed), input, faces);
    const auto isNew = [&](const VyrFace* face) { return oldToNewInputPAD_->Is(face, VyrPAD::kAppeared); };
    // If such an edge now borders a new face, the change reaches into the operation's area and the
    // old result can't be kept.
    if (std::any_of(faces.begin(), faces.end(), isNew)) return VyrFastRunImpossible;
  }
  return VyrFastRunPossible;
}

// A new vertex that parts an edge changes faces without need.
VyrFastRunStatus VyrContextForFastRunBoxSolutionExt::CheckRedundantVertices() {
  const VyrPAD& change = *oldToNewInputPAD_;
  const auto count = [&](int kind) {
    // Net growth is what matters: a vertex that splits one edge removes 1 edge and adds 2, a
    // growth of 1 edge for 1 vertex, with no growth in faces.
    return change.GetCount(VyrPAD::kAppeared, kind) - change.GetCount(VyrPAD::kDisappeared, kind);
  };
  const VyrListPtrVyrCell& vertices = change.GetElements(VyrPAD::kAppeared, VyrPAD::kVertices);
  if (count(VyrPAD::kFaces) != 0 || change.GetCount(VyrPAD::kDisappeared, VyrPAD::kVertices) != 0 ||
      count(VyrPAD::kEdges) != vertices.Size()) {
    return VyrFastRunUndecided;
  }
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "it is possible that a redundant vertex exists\n";
  const auto isRedundant = [&](VyrCell* vertex) {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(change.GetBody(2), edges);
    // Exactly two edges that share one curve meet at a vertex that merely divides that curve.
    return edges.Size() == 2 &&
           static_cast<VyrEdge*>(edges[1])->GetCurve() == static_cast<VyrEdge*>(edges[2])->GetCurve();
  };
  if (std::none_of(vertices.begin(), vertices.end(), isRedundant)) return VyrFastRunUndecided;
  out << "QMV - New body after modification g does contain a vertex that could be merged out!!\n";
  // The pattern alone is not enough to refuse; CheckMergableVertices has the last word.
  return CheckMergableVertices() ? VyrFastRunImpossible : VyrFastRunUndecided;
}

VyrFastRunStatus VyrContextForFastRunBoxSolutionExt::CheckScenario2() {
  if (!factory_ || !CompareInputs() || !CompareInputWithResult()) {
    VyrKronull();
    return VyrFastRunImpossible;
  }
  const bool isTraced = VyrDebugUtilitiesForFastUpdate::Is_Kro_Topo_FastRun_Traces();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  edgeManager_ = VyrRef<VyrEdgeManagerForFastRun>::Adopt(new VyrEdgeManagerForFastRun(factory_));
  ComputeCriticalVerticesHT();
  // The components are separated at the critical vertices, so without a table of them there is
  // nothing to work on.
  if (!criticalVertices_) {
    if (isTraced) out << "Critical Vertices HashTable is emty.\n";
    return VyrFastRunImpossible;
  }
  if (isTraced) {
    out << "Critical Vertices before connex components decomposition : \n";
    for (const auto [vertex, edges] : *criticalVertices_) out << static_cast<VyrVertex*>(vertex)->GetTag() << "\n";
  }
  ComputeConnexeComponents();
  if (isTraced) {
    out << "Number of connex components : " << components_.GetCount() << "\n";
    components_.Dump(out);
  }
  // Up to a maximum of 2 each component is checked. Above that a selection is computed, and a
  // nonzero return means it failed.
  if (scenarioMax_ <= 2) {
    for (int i = 1; i <= components_.GetCount(); ++i) componentsToCheck_.Add(components_.Get(i));
  } else if (ComputeConnexComponentsToCheck() != 0) {
    return VyrFastRunImpossible;
  }
  if (isTraced) out << "Number of connex components to check : " << componentsToCheck_.GetCount() << "\n";

  VyrKroHashTable unrelated;
  FindRelatedFaces(&unrelated);
  if (isTraced) {
    out << "old Input Faces with no related Face : \n";
    for (void* face : unrelated) out << static_cast<VyrFace*>(face)->GetTag() << "\n";
  }
  // These faces are counted from 0, unlike the components above, which are counted from 1.
  for (int i = 0; i < GetNbFacesNotInNewInput(); ++i) {
    if (NonSmartUpdate(GetFaceNotInNewInput(i), nullptr)) return VyrFastRunImpossible;
  }
  if (NonSmartUpdate()) return VyrFastRunImpossible;
  // Set before the last test, so an undecided answer also carries the type, and FindScenario then
  // applies its test for remaining components.
  scenarioType_ = 2;
  // Old faces without a related new one leave the case open instead of refusing it.
  return unrelated.Size() == 0 ? VyrFastRunPossible : VyrFastRunUndecided;
}

VyrFastRunStatus VyrContextForFastRunBoxSolutionExt::CheckScenario3() {
  // Needs the invalid components marked by the earlier checks; without them there is nothing to
  // run again.
  if (scenarioMax_ < 3 || invalidComponents_.IsEmpty()) return VyrFastRunImpossible;
  const int answer = PrepareFastRunComplementaryRun();
  scenarioType_ = 3;
  // Only a positive answer means failure. The type is set to 3 in either case.
  return answer > 0 ? VyrFastRunImpossible : VyrFastRunPossible;
}
