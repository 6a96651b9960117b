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
  for (int i = 1; VyrLoop* const loop = face->GetDomain(i); ++i) {
    if (loop->GetPosition(edge)) return loop;
  }
  return nullptr;
}
}  // namespace

void VyrTopHealEdge::SetReplacingFace(VyrTopOpFace* face, VyrTopOpFace* replacing) {
  if (VyrIsMissing({face, replacing})) return;
  Require(IsFaceOf(face) && !HasReplacingFace());
  (face == face1_ ? replacingFace1_ : replacingFace2_) = replacing;
}

bool VyrTopHealEdge::HasReplacingFace() const {
  return replacingFace1_ || replacingFace2_;
}

VyrTopOpFace* VyrTopHealEdge::GetReplacingFace() {
  Require(!replacingFace1_ != !replacingFace2_);
  return replacingFace1_ ? replacingFace1_ : replacingFace2_;
}

VyrTopOpFace* VyrTopHealEdge::GetReplacedFace() {
  Require(!replacedFace1_ != !replacedFace2_);
  return replacedFace1_ ? replacedFace1_ : replacedFace2_;
}

VyrTopOpFace* VyrTopHealEdge::GetChangedFace(int* loopIndex) {
  Require(!replacedFace1_ != !replacedFace2_);
  if (loopIndex) *loopIndex = replacedFace1_ ? face1Index_ : face2Index_;
  return replacedFace1_ ? face1_ : face2_;
}

void VyrTopHealEdge::ApplyReplacingFace() {
  VyrTopOpFace* const replacing = GetReplacingFace();
  Require(!IsFaceOf(replacing));
  ReplaceFace(replacingFace1_ ? face1_ : face2_, replacing);
}

bool VyrTopHealEdge::HasHealingResult() const {
  return healedPCurve1_ || healedPCurve2_ || healedPCurveLimits1_ || healedPCurveLimits2_ || isHealed_;
}

void VyrTopHealEdge::ReplaceFace(VyrTopOpFace* former, VyrTopOpFace* face) {
  if (VyrIsMissing({former, face})) return;
  Require(!HasHealingResult() && IsFaceOf(former) && !replacedFace1_ && !replacedFace2_);
  const bool isFirst = former == face1_;
  (isFirst ? replacedFace1_ : replacedFace2_) = former;
  (isFirst ? face1_ : face2_) = face;
  (isFirst ? sideInFace1_ : sideInFace2_) = 2;
  (isFirst ? surface1_ : surface2_) = face->GetSurface();
  (isFirst ? pcurve1_ : pcurve2_) = nullptr;
  // The points where the p-curves end are read again.
  nbStartPoints_ = nbEndPoints_ = 0;
  for (int i : {0, 1}) {
    startPoints_[i].reset();
    endPoints_[i].reset();
  }
  if (!resCurveIsCrt_ || !resCurve_) return;
  resCurveLimits_.reset();
  SetResCurve(std::exchange(resCurve_, nullptr), nullptr, 0);
}

void VyrTopHealEdge::SwapFaces() {
  Require(GetNbFaces() == 2 && !HasHealingResult());
  std::swap(face1_, face2_);
  std::swap(sideInFace1_, sideInFace2_);
  std::swap(surface1_, surface2_);
  std::swap(pcurve1_, pcurve2_);
  if (nbStartPoints_ == 2) std::swap(startPoints_[0], startPoints_[1]);
  if (nbEndPoints_ == 2) std::swap(endPoints_[0], endPoints_[1]);
  ResetPCurveIterator();
}

// ---- Beside a vanishing face

// The kept edge takes the place of the one across the vanishing face.
void VyrTopHealEdge::TransferToMergeEdge() {
  Require(mergeEdge_ && !IsVanished());
  VyrTopHealFace* const own[2] = {GetFaceAt(1), GetFaceAt(2)};
  VyrTopHealFace* const beyond[2] = {mergeEdge_->GetFaceAt(1), mergeEdge_->GetFaceAt(2)};
  if (VyrIsMissing({own[0], own[1], beyond[0], beyond[1]})) return;
  Require(own[0]->IsVanished() != own[1]->IsVanished() && beyond[0]->IsVanished() != beyond[1]->IsVanished());
  const int vanished = own[0]->IsVanished() ? 0 : 1;
  VyrTopHealFace* const next = beyond[beyond[0]->IsVanished() ? 1 : 0];
  const int indexBeyond = next->GetLoopIndexOfEdge(mergeEdge_), indexHere = own[1 - vanished]->GetLoopIndexOfEdge(this);
  face1Index_ = vanished == 0 ? indexBeyond : indexHere;
  face2Index_ = vanished == 0 ? indexHere : indexBeyond;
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
  if (IsVanished()) {
    leave(face1_);
    leave(face2_);
  } else {
    leave(GetReplacedFace());
  }
}

void VyrTopHealEdge::JoinNewLoop() {
  if (IsVanished()) return;
  VyrTopHealFace* const changed = VyrCastToHealObject(GetChangedFace());
  VyrFace* const face = changed->GetNewFace();
  VyrLoop* loop = FindLoopWith(face, GetResultEdge());
  if (loop) return;
  // Neighbours that are new there come along.
  VyrListPtrVyrEdge run{GetResultEdge()};
  const auto findBound = [&](VyrTopOpVertex* vertex, bool isBefore) {
    for (VyrTopOpEdge* next = this;;) {
      next = vertex->GetAdjacentEdgeOnFace(next, changed);
      if (next == this) ThrowBadTopology();
      VyrEdge* const edge = VyrCastToHealObject(next)->GetResultEdge();
      if ((loop = FindLoopWith(face, edge))) return edge;
      run.Insert(isBefore ? 1 : run.Size() + 1, edge);
      vertex = next->GetOtherVertex(vertex);
    }
  };
  VyrEdge *const before = findBound(startVertex_, true), *const after = findBound(endVertex_, false);
  VyrTopHealInsertEdgesInLoop(GetSoftwareConfiguration(), face, loop, before, after, run);
  VyrGetHealContainer(this)->AddDomain(loop);
}
