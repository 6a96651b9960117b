/*
 * Moves an edge from one of its two faces to another and then brings the loops of the new faces
 * into line. A replacement is either noted first and applied later, or derived from the merge edge
 * across a vanishing face; both ways end in ReplaceFace, which records the former face in changes_
 * and clears what was read for that side. For an edge that stays, the loop steps rely on this
 * record and so must come after it: one takes the result edge out of its former loop, the other
 * puts it into a loop of the changed face.
 */
#include <utility>

#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

// Edges that leave one face for another, and their places in the loops of the result.

namespace {
VyrLoop* FindLoopWith(const VyrFace* face, const VyrEdge* edge) {
  // Domains count from 1, and a null domain ends the search.
  for (int i = 1; VyrLoop* const loop = face->GetDomain(i); ++i) {
    if (loop->GetPosition(edge)) return loop;
  }
  return nullptr;
}
}  // namespace

void VyrTopHealEdge::SetReplacingFace(VyrTopOpFace* face, VyrTopOpFace* replacing) {
  if (VyrIsMissing({face, replacing})) return;
  Require(IsFaceOf(face) && !HasReplacingFace());
  // The comparison serves as the index: 0 when the face is on the first side, 1 otherwise. Slots
  // of changes_ thus match those of sides_.
  changes_[face != sides_[0].face].replacing = replacing;
}

bool VyrTopHealEdge::HasReplacingFace() const {
  return changes_[0].replacing || changes_[1].replacing;
}

VyrTopOpFace* VyrTopHealEdge::GetReplacingFace() {
  // Exactly one side may have an entry; none or two both fail. With slot 0 empty, the negation
  // below yields index 1.
  Require(!changes_[0].replacing != !changes_[1].replacing);
  return changes_[!changes_[0].replacing].replacing;
}

VyrTopOpFace* VyrTopHealEdge::GetReplacedFace() {
  Require(!changes_[0].replaced != !changes_[1].replaced);
  return changes_[!changes_[0].replaced].replaced;
}

// Gives the face that now stands on the changed side, not the former one. The loop index is the
// one TransferToMergeEdge stored for that side.
VyrTopOpFace* VyrTopHealEdge::GetChangedFace(int* loopIndex) {
  Require(!changes_[0].replaced != !changes_[1].replaced);
  const int side = changes_[0].replaced ? 0 : 1;
  if (loopIndex) *loopIndex = changes_[side].loop;
  return sides_[side].face;
}

void VyrTopHealEdge::ApplyReplacingFace() {
  VyrTopOpFace* const replacing = GetReplacingFace();
  // An edge that already borders the replacing face would end up with the same face on both sides.
  Require(!IsFaceOf(replacing));
  ReplaceFace(sides_[!changes_[0].replacing].face, replacing);
}

bool VyrTopHealEdge::HasHealingResult() const {
  return healed_.pcurves[0] || healed_.pcurves[1] || healed_.limits[0] || healed_.limits[1] || healed_.isDone;
}

void VyrTopHealEdge::ReplaceFace(VyrTopOpFace* former, VyrTopOpFace* face) {
  if (VyrIsMissing({former, face})) return;
  // A face can be replaced once per edge, and before healing, since p-curves and limits already
  // found would belong to the former surface.
  Require(!HasHealingResult() && IsFaceOf(former) && !changes_[0].replaced && !changes_[1].replaced);
  const bool isFirst = former == sides_[0].face;
  changes_[!isFirst].replaced = former;
  sides_[!isFirst].face = face;
  sides_[!isFirst].sideInFace = 2;
  sides_[!isFirst].surface = face->GetSurface();
  sides_[!isFirst].pcurve = nullptr;
  // The points where the p-curves end are read again.
  ends_[0].nbPoints = ends_[1].nbPoints = 0;
  for (int i : {0, 1}) {
    ends_[0].points[i].reset();
    ends_[1].points[i].reset();
  }
  // A curve taken by SetResCurveCrt waits for this moment, because its p-curves can be chosen only
  // when the new surface is in place.
  if (!given_.isBesideChange || !given_.curve) return;
  given_.limits.reset();
  // The member is emptied in the same step because TakeResCurve refuses a second curve. Earlier
  // limits and orientation are dropped: the curve comes back with none and 0.
  SetResCurve(std::exchange(given_.curve, nullptr), nullptr, 0);
}

void VyrTopHealEdge::SwapFaces() {
  Require(GetNbFaces() == 2 && !HasHealingResult());
  std::swap(sides_[0].face, sides_[1].face);
  std::swap(sides_[0].sideInFace, sides_[1].sideInFace);
  std::swap(sides_[0].surface, sides_[1].surface);
  std::swap(sides_[0].pcurve, sides_[1].pcurve);
  // Two points belong to the two sides in order, so they trade places too; a single point stays in
  // slot 0.
  if (ends_[0].nbPoints == 2) std::swap(ends_[0].points[0], ends_[0].points[1]);
  if (ends_[1].nbPoints == 2) std::swap(ends_[1].points[0], ends_[1].points[1]);
  ResetPCurveIterator();
}

// ---- Beside a vanishing face

// The kept edge takes the place of the one across the vanishing face.
void VyrTopHealEdge::TransferToMergeEdge() {
  Require(given_.mergeEdge && !IsVanished());
  VyrTopHealFace* const own[2] = {GetFaceAt(1), GetFaceAt(2)};
  VyrTopHealFace* const beyond[2] = {given_.mergeEdge->GetFaceAt(1), given_.mergeEdge->GetFaceAt(2)};
  if (VyrIsMissing({own[0], own[1], beyond[0], beyond[1]})) return;
  // On each of the two edges exactly one face vanishes, so the surviving face beyond is well
  // defined.
  Require(own[0]->IsVanished() != own[1]->IsVanished() && beyond[0]->IsVanished() != beyond[1]->IsVanished());
  const int vanished = own[0]->IsVanished() ? 0 : 1;
  VyrTopHealFace* const next = beyond[beyond[0]->IsVanished() ? 1 : 0];
  const int indexBeyond = next->GetLoopIndexOfEdge(given_.mergeEdge),
            indexHere = own[1 - vanished]->GetLoopIndexOfEdge(this);
  // Each index goes to the slot of its side. If the first face vanishes, slot 0 gets the merge
  // edge's loop in the next face and slot 1 this edge's loop in its own kept face.
  changes_[0].loop = vanished == 0 ? indexBeyond : indexHere;
  changes_[1].loop = vanished == 0 ? indexHere : indexBeyond;
  ReplaceFace(own[vanished], next);
}

void VyrTopHealEdge::LeaveFormerLoops() {
  const auto leave = [this](VyrTopOpFace* former) {
    const VyrTopHealFace* const face = VyrCastToHealObject(former);
    if (face->IsVanished()) return;  // goes with all its loops
    VyrLoop* const loop = FindLoopWith(face->GetNewFace(), GetResultEdge());
    if (!loop) ThrowBadTopology();
    loop->RemoveCell(GetResultEdge());
    VyrGetHealContainer(this)->AddDomain(loop);
  };
  // A vanished edge leaves the loops on both sides, a kept one just the loop of the face it was
  // moved from.
  if (IsVanished()) {
    leave(sides_[0].face);
    leave(sides_[1].face);
  } else {
    leave(GetReplacedFace());
  }
}

void VyrTopHealEdge::JoinNewLoop() {
  if (IsVanished()) return;
  VyrTopHealFace* const changed = VyrCastToHealObject(GetChangedFace());
  VyrFace* const face = changed->GetNewFace();
  VyrLoop* loop = FindLoopWith(face, GetResultEdge());
  // An earlier call for a neighbour may have brought this edge in with its run.
  if (loop) return;
  // Neighbours that are new there come along.
  VyrListPtrVyrEdge run{GetResultEdge()};
  // Walks along the changed face from one end until an edge is found that already lies in a loop,
  // and collects the edges passed on the way. Those before go to the front and those after to the
  // back: with A new and B in the loop on the start side, the run becomes A, this edge, and B is
  // the bound.
  const auto findBound = [&](VyrTopOpVertex* vertex, bool isBefore) {
    for (VyrTopOpEdge* next = this;;) {
      next = vertex->GetAdjacentEdgeOnFace(next, changed);
      // Back at the start without meeting a loop, there is nothing to insert the run into.
      if (next == this) ThrowBadTopology();
      VyrEdge* const edge = VyrCastToHealObject(next)->GetResultEdge();
      if ((loop = FindLoopWith(face, edge))) return edge;
      run.Insert(isBefore ? 1 : run.Size() + 1, edge);
      vertex = next->GetOtherVertex(vertex);
    }
  };
  VyrEdge *const before = findBound(ends_[0].vertex, true), *const after = findBound(ends_[1].vertex, false);
  VyrTopHealInsertEdgesInLoop(GetSoftwareConfiguration(), face, loop, before, after, run);
  VyrGetHealContainer(this)->AddDomain(loop);
}
