/*
 * Decides whether a healed result may be handed over, and finds a reason and the faces concerned
 * when it may not. CheckResult picks its tests by the check mode and leaves the verdict in
 * checkOK_; the tests translate bad cells of the result back to input faces in rejectedFaces_, by
 * lists of input faces and images that agree in their indexes. On request a rejected result moves
 * to checkedResult_, from where GetCheckedResult hands it out once.
 */
#include <algorithm>

#include "HealReasons.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCanonicalSurface.h"
#include "VyrCheckerBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrLoopOrientation.h"
#include "VyrShell.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopSmallBodies.h"
#include "VyrTopTools.h"

// Whether the result may be handed over, and what becomes of one that may not.

namespace {
// A check mode of runs that need no more checks: the healing has turned a face over, or found the shell to be.
constexpr unsigned short kRejectedBefore = 4;
constexpr char kTurnedOver[] =
    "faces of the result cross or turn over: go a shorter way; where edges would come or go, make the cut anew";
constexpr char kLeftHalf[] =
    "what goes round a wall would leave the half in which it lies: give the wall its surface after the turn, too, or "
    "go a shorter way";

// With the faces across their borders, each once.
VyrListPtrVyrFace AddNeighbours(const VyrListPtrVyrFace& faces, VyrBody* body) {
  // Starts as a copy, so the given faces keep their places at the front, and the loop runs over
  // faces, so just one ring is added: F1 with neighbours F2 and F3 gives F1, F2, F3, and what lies
  // beyond F2 stays out.
  VyrListPtrVyrFace all = faces;
  for (VyrFace* const face : faces) {
    if (!face) continue;
    VyrListPtrVyrEdge edges;
    GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
    for (VyrEdge* const edge : edges) {
      VyrListPtrVyrFace neighbours;
      TopologicalBasic::GetBnddFaces(edge, body, neighbours);
      for (VyrFace* const neighbour : neighbours) all.AppendIfAbsent(neighbour);
    }
  }
  return all;
}

bool HasRoundNeighbour(const VyrListPtrVyrFace& faces, VyrBody* body) {
  return std::ranges::any_of(AddNeighbours(faces, body), [&](VyrFace* face) {
    return !faces.Locate(face) && VyrAs<VyrCanonicalSurface>(face->GetBasicSurface());
  });
}
}  // namespace

void VyrTopFlexibleBRepImp::CheckResult() {
  constexpr unsigned short kFaceBorders = 1, kBody = 2;
  if (options_.checkResultMode == kRejectedBefore) return;
  // GetAutoLightResult throws in mode 0, so the mode is tested first. Further tests run while
  // checkOK_ holds: mode 1 adds the borders of faces, mode 2 the whole body, mode 3 nothing, and
  // mode 0 the crossed faces, with the body before them if a wall's half may have been left.
  checkOK_ = options_.checkResultMode == 0 || GetAutoLightResult();
  if (checkOK_ && options_.checkResultMode == kFaceBorders) checkOK_ = !HasSelfIntersectingFace();
  const bool checksBody = options_.checkResultMode == kBody || (options_.checkResultMode == 0 && MayHaveLeftItsHalf());
  if (checkOK_ && checksBody) checkOK_ = IsBodySound();
  if (checkOK_ && options_.checkResultMode == 0) {
    checkOK_ = !healOperator_->GetImplementation()->HasCrossedFace();
  }
  if (!checkOK_ && options_.accessCheckedRes) KeepRejectedResult();
}

// What goes round a wall that stays may pass the edge between its halves.
bool VyrTopFlexibleBRepImp::MayHaveLeftItsHalf() {
  if (!healOperator_->GetImplementation()->HasTurned()) return false;
  VyrListPtrVyrFace changed;
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) changed.Append(given.face);
  // A round neighbour that takes a new surface itself is in changed and does not count.
  return HasRoundNeighbour(changed, inputBody_);
}

// A checker that fails rejects the result, too.
bool VyrTopFlexibleBRepImp::HasSelfIntersectingFace() {
  VyrListPtrVyrFace newFaces, faces, images;
  GetFlexibleFaces(newFaces, faces);
  VyrTopData data(configuration_);
  for (VyrFace* const face : AddNeighbours(newFaces, result_)) {
    try {
      const std::unique_ptr<VyrFaceBoundaryIntersectionChecker> checker(
          VyrCreateFaceBoundaryIntersectionChecker(factory_, &data, result_));
      checker->SetFaceToCheck(face);
      checker->SetCheckOnlySelfIntersection();
      checker->SetDiagnosisMode(1);
      checker->Run();
      // Passing faces go on to the next; a positive answer and an error both fall through to the
      // rejection below, which names the input faces and ends the search.
      if (!checker->GetLogicalResult()) continue;
    } catch (const VyrError&) {
    }
    faces = AddNeighbours(faces, inputBody_);
    GetNewFaces(faces, images);
    NameRejectedCell(face, faces, images);
    return true;
  }
  return false;
}

void VyrTopFlexibleBRepImp::NameRejectedCell(const VyrCell* cell, const VyrListPtrVyrFace& faces,
                                             const VyrListPtrVyrFace& images) {
  for (int i = 1; i <= faces.Size(); ++i) {
    // The cell may be a face or lie within one: an edge shared by the images of F1 and F2 names
    // both.
    if (cell && images[i] && (cell == images[i] || cell->IsIn(images[i]))) rejectedFaces_.AppendIfAbsent(faces[i]);
  }
}

bool VyrTopFlexibleBRepImp::IsBodySound() {
  VyrListPtrVyrFace newFaces, faces, images;
  GetFlexibleFaces(newFaces, faces);
  // The faces are extended before GetNewFaces, so images[i] belongs to faces[i] for the
  // neighbours, too.
  faces = AddNeighbours(faces, inputBody_);
  GetNewFaces(faces, images);
  VyrTopData data(configuration_);
  try {
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data, result_, nullptr));
    checker->SetPreviousValidBody(inputBody_);
    for (int i = 1; i <= faces.Size(); ++i) {
      if (!images[i]) continue;
      VyrListPtrVyrCell old, now;
      old.Append(faces[i]);
      now.Append(images[i]);
      checker->AddCorrespondenceOldCellsNewCells(&old, &now);
    }
    checker->Run();
    // Diagnoses count from 0, the lists from 1. The cells are named before the return so that
    // GetUncomputedCells can report them.
    for (int i = 0; !checker->GetLogicalResult() && i < checker->GetNbDiagnoses(); ++i) {
      VyrCell *first = nullptr, *second = nullptr;
      checker->GetDiagnosis(i)->GetCells(first, second);
      NameRejectedCell(first, faces, images);
      NameRejectedCell(second, faces, images);
    }
    if (!checker->GetLogicalResult()) return false;
  } catch (const VyrError&) {
    return false;
  }
  if (!newFaces.Size() || !healOperator_->GetImplementation()->CheckShellOriToDo()) return true;
  return VyrTopOriShellVsVolume(factory_, VyrTopTools::GetShell(result_, newFaces[1]), configuration_) == 1;
}

// Curves and orientations that do not fit are seen from the loops around the new surfaces.
const char* VyrTopFlexibleBRepImp::FindReasonOfRejection() try {
  if (MayHaveLeftItsHalf()) return kLeftHalf;
  // With the shell ruled out, kRejectedBefore leaves a face that the healing has turned over, so
  // the flag starts as true.
  bool runsWrongWay =
      options_.checkResultMode == kRejectedBefore && !healOperator_->GetImplementation()->CheckShellOriToDo();
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) {
    VyrListPtrVyrFace images;
    // The given face comes first in the list, so images[1] below is its own image and the rest are
    // neighbours.
    GetNewFaces(AddNeighbours({given.face}, inputBody_), images);
    for (VyrFace* const face : images) {
      for (int i = 1; face && i <= face->GetNbDomains(); ++i) {
        const std::unique_ptr<VyrLoopOrientation> orientation(
            CreateLoopOrientationOperator(factory_, configuration_, face, face->GetDomain(i)));
        orientation->Run();
        if (orientation->GetResult() == 0) {
          return "edges of a face would lie on each other: give each of them its own part of the new curve";
        }
        // One or two edges change the side of their loop only by their curves.
        const bool tells = given.orientation != 0 && (face == images[1] || face->GetDomain(i)->GetNbCells() <= 2);
        const bool isHole = face->GetDomain(i)->GetLocation() == -1;
        // A hole should give a negative result and an outer loop a positive one: -1 gives true !=
        // false for an outer loop, which is wrong, and true != true for a hole, which is right. A
        // loop that does not tell leaves the flag alone.
        runsWrongWay |= tells && (orientation->GetResult() < 0) != isHole;
      }
    }
  }
  if (runsWrongWay) {
    return "a border would run the wrong way round its new surface: give that the other orientation, or its edges "
           "their own parts of the new curves; else go a shorter way";
  }
  return healOperator_->GetImplementation()->HasCrossedBorder() ? kCrossedBorder : kTurnedOver;
} catch (const VyrError&) {
  return kTurnedOver;
}

void VyrTopFlexibleBRepImp::KeepRejectedResult() {
  // result_ becomes null, so the body is held in one place until it is fetched or the destructor
  // removes it.
  checkedResult_ = std::exchange(result_, nullptr);
}

VyrBody* VyrTopFlexibleBRepImp::GetCheckedResult(VyrKroJournalList*& journal) {
  if (options_.checkResultMode == 0 || !options_.accessCheckedRes) throw VyrTopOpIntError("TopOpIntInvalidInput");
  journal = nullptr;
  if (checkOK_) VyrKronull();
  if (!checkedResult_) return nullptr;
  const bool takesConfiguration = VyrIsAtLevel(configuration_, VyrKroVersionLevel_AllKro_DeploySoftwareConfigurationV4);
  journal = new VyrKroJournalList(takesConfiguration ? configuration_ : nullptr);
  // The entries move to the new journal before the operator lets go of its own. The caller gets
  // both journal and body, and a second call finds checkedResult_ null.
  if (VyrKroJournalList* const own = GetTopData()->GetJournal()) journal->TakeEntries(*own);
  GetTopData()->SetJournal(nullptr);
  return std::exchange(checkedResult_, nullptr);
}
