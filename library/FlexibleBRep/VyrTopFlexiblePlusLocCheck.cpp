/*
 * Decides whether the flexed body is accepted, and passes the operator's journal on only in that
 * case. CollectBorderFaces runs before the flexing and stores faces whose borders will change.
 * Afterwards CheckResult chooses by checkResultMode between the test for turned faces alone, a
 * check of the new faces one by one and a check of the body; CheckWireResult knows only modes 0
 * and 2. Old faces are translated into new ones through flexOperator_, which therefore has to be
 * alive still. A result of false makes FlexAndCheck throw.
 */
#include <cstring>
#include <memory>

#include "FlexiblePlusSupport.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrIsMissing.h"
#include "VyrKroProgressBar.h"
#include "VyrKroVersionLevels.h"
#include "VyrLoop.h"
#include "VyrLoopOrientation.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireIntersectionChecker.h"

// Is the result fit to be handed out? Only an accepted one brings its history into the caller's journal.

// Their new borders are checked, too.
void VyrTopFlexiblePlusLoc::CollectBorderFaces() {
  if (!pass_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R28SP1_BrdEdgCheck)) return;
  // Besides the moved edges, those around a vertex with a new point change their shape, too.
  VyrListPtrVyrEdge edges = pass_.GetMovedEdges();
  for (const VyrFlexibleVertexPoint& given : pass_.newPoints) {
    VyrListPtrVyrCell around;
    TopologicalBasic::GetBnddCells(given.vertex, pass_.body, around);
    for (VyrCell* const cell : around) {
      if (auto* const edge = VyrAs<VyrEdge>(cell)) edges.AppendIfAbsent(edge);
    }
  }
  for (VyrEdge* const edge : edges) {
    VyrShell* const shell = VyrTopTools::GetShell(pass_.body, edge);
    VyrFace* faces[2] = {nullptr, nullptr};
    if (!shell) continue;
    VyrTopTools::GetBnddFacesOnShell(edge, shell, pass_.body, faces, 2);
    // An edge with a moved face on either side is left out; CheckResult reaches the surroundings
    // of the face sets through adjacentFaces.
    if ((faces[0] && pass_.FindFaceSet(faces[0])) || (faces[1] && pass_.FindFaceSet(faces[1]))) continue;
    for (VyrFace* const face : faces) {
      if (face) borderFaces_.AppendIfAbsent(face);
    }
  }
}

bool VyrTopFlexiblePlusLoc::HandOverJournal() {
  // If either journal is missing this gives false, which the callers pass on as a rejected result.
  // It works once for each operator, because flexJournal_ is dropped after the copy.
  if (VyrIsMissing({journal_, flexJournal_.get()})) return false;
  flexJournal_->Duplicate(journal_);
  flexJournal_ = nullptr;
  return true;
}

// A face that goes past its neighbours is cut by them on its other side, and looks into the matter there.
bool VyrTopFlexiblePlusLoc::HasTurnedFace() {
  for (const VyrFlexiblePass::FaceSet& set : pass_.faceSets) {
    VyrListPtrVyrFace bordering = set.faces, newFaces;
    bordering.Remove(set.invariantBlock);
    flexOperator_->GetImplementation()->GetNewFaces(bordering, newFaces);
    for (VyrFace* const face : newFaces) {
      // A face is judged by the orientation of its one loop, where -1 means turned. Faces with
      // several domains, such as those with holes, are passed over.
      if (!face || face->GetNbDomains() != 1) continue;
      const std::unique_ptr<VyrLoopOrientation> border(
          CreateLoopOrientationOperator(pass_.factory, pass_.configuration, face, face->GetDomain(1)));
      border->Run();
      if (border->GetResult() == -1) return true;
    }
  }
  return false;
}

bool VyrTopFlexiblePlusLoc::CheckResult() {
  // The check of the whole body finds these among others.
  if (pass_.options.checkResultMode != 2 && HasTurnedFace()) return false;
  // In mode 0 the test for turned faces is the only check.
  if (pass_.options.checkResultMode == 0) return HandOverJournal();
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  if (!flexible.GetAutoLightResult()) ThrowInvalidInput();
  // Faces that slide along with a set have a new border, too.
  VyrListPtrVyrFace newFaces;
  flexible.GetNewFaces(pass_.addedFaces, newFaces);
  for (const VyrFlexiblePass::FaceSet& set : pass_.faceSets) {
    VyrListPtrVyrFace faces;
    flexible.GetNewFaces(set.adjacentFaces, faces);
    newFaces.Append(faces);
  }
  // In mode 2 CheckBody adds the border faces itself.
  if (pass_.options.checkResultMode == 1 && borderFaces_.Size()) {
    VyrListPtrVyrFace bordered = borderFaces_, faces;
    flexible.GetNewFaces_wp(bordered, faces);
    newFaces.Append(faces);
  }
  newFaces.RemoveNulls();
  newFaces.RemoveDuplicates();
  const bool isSound = pass_.options.checkResultMode == 1 ? CheckNewFaces(newFaces) : CheckBody(newFaces);
  if (isSound) return HandOverJournal();
  outcome_.isRejected = true;
  // The history is dropped under the same two conditions under which FlexAndCheck removes the
  // body, so a body that is kept keeps its journal.
  if (!pass_.options.keepsRejectedResult && !outcome_.isInterrupted) flexJournal_ = nullptr;
  return false;
}

bool VyrTopFlexiblePlusLoc::CheckNewFaces(const VyrListPtrVyrFace& newFaces) {
  const VyrFlexibleTimer timer(times_.crossings, dbgMode_);
  VyrTopData data(pass_.configuration);
  for (VyrFace* const face : newFaces) {
    const std::unique_ptr<VyrFaceBoundaryIntersectionChecker> checker(
        VyrCreateFaceBoundaryIntersectionChecker(pass_.factory, &data, resultBody_));
    checker->SetFaceToCheck(face);
    checker->SetCheckOnlySelfIntersection();
    // A checker that fails is reported as an error of the input, not as a verdict on the face.
    try {
      checker->Run();
    } catch (const VyrError&) {
      ThrowInvalidInput();
    }
    // True means here that a crossing was found. The body checker works the other way round: its
    // true means that the body is accepted.
    if (checker->GetLogicalResult()) return false;
  }
  return true;
}

bool VyrTopFlexiblePlusLoc::CheckBody(const VyrListPtrVyrFace& newFaces) {
  const VyrFlexibleTimer timer(times_.bodies, dbgMode_);
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  VyrListPtrVyrFace flexibleFaces, oldFaces, facesNow;
  flexible.GetFlexibleFaces(flexibleFaces, oldFaces);
  for (const VyrFlexiblePass::FaceSet& set : pass_.faceSets) oldFaces.Append(set.adjacentFaces);
  // From here on oldFaces and facesNow have to stay parallel, because the loop below pairs
  // oldFaces[i] with facesNow[i]. Duplicates are therefore removed before the lookup, and nulls
  // only from the separate list of cells.
  oldFaces.Append(borderFaces_);
  oldFaces.RemoveDuplicates();
  borderFaces_.Size() ? flexible.GetNewFaces_wp(oldFaces, facesNow) : flexible.GetNewFaces(oldFaces, facesNow);
  VyrListPtrVyrCell cells = newFaces;
  cells.Append(flexibleFaces);
  cells.Append(facesNow);
  cells.RemoveNulls();
  cells.RemoveDuplicates();

  VyrTopData data(pass_.configuration);
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(pass_.factory, &data, resultBody_, &cells));
  try {
    VyrKroProgressBar::SetProgress(progressBar_, 0);
    checker->RequireExtensible()->SetParentProgressBar(progressBar_, 0, 100);
    checker->SetPreviousValidBody(pass_.body);
    for (int i = 1; i <= oldFaces.Size(); ++i) {
      VyrListPtrVyrCell before{oldFaces[i]}, now{facesNow[i]};
      checker->AddCorrespondenceOldCellsNewCells(&before, &now);
    }
    for (const VyrFlexiblePass::FaceSet& set : pass_.faceSets) {
      VyrListPtrVyrFace faces;
      flexible.GetNewFaces(set.invariantBlock, faces);
      VyrListPtrVyrCell block = faces;
      if (block.Size()) checker->AddInvariantSolidBlock(&block);
    }
    checker->Run();
    return checker->GetLogicalResult();
  } catch (const VyrError& error) {
    // Every VyrError counts as a rejection, but an interruption is recognised by its message and
    // remembered. FlexAndCheck then keeps the body and throws the interruption instead of a
    // topology error.
    outcome_.isInterrupted = std::strcmp(error.GetMsgId(), "MathInteruptedOperator_ERR_110") == 0;
    return false;
  }
}

bool VyrTopFlexiblePlusLoc::CheckWireResult() {
  if (pass_.options.checkResultMode == 0) return HandOverJournal();
  // Mode 1 looks at faces one by one, which does not apply to a wire, so it is refused.
  if (pass_.options.checkResultMode != 2) ThrowInvalidInput();
  const VyrFlexibleTimer timer(times_.bodies, dbgMode_);
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  VyrWire* const healed = flexible.GetHealedWire();
  if (VyrIsMissing({healed}) || !flexible.GetAutoLightResult()) return false;
  // Other than in CheckNewFaces, a check that throws rejects the result here and raises no error
  // of its own.
  try {
    if (VyrHasCrossing(resultBody_, pass_.configuration, healed)) return false;
  } catch (const VyrError&) {
    return false;
  }
  return HandOverJournal();
}
