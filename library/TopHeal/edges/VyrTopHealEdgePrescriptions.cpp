#include <algorithm>

#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

// What a caller prescribes for an edge, what excludes what, and the changes from one kind of prescription to another.

void VyrTopHealEdge::Require(bool isAllowed) {
  if (!isAllowed) ThrowInvalidInput();
}

void VyrTopHealEdge::SetInputStartPoec(VyrPointOnEdgeCurve* point) {
  if (!VyrIsMissing({point})) inputStartPoec_ = point;
}

void VyrTopHealEdge::SetInputEndPoec(VyrPointOnEdgeCurve* point) {
  if (!VyrIsMissing({point})) inputEndPoec_ = point;
}

void VyrTopHealEdge::SetCanonicalTangent() {
  Require(isFlexible_ && !isIsoparametric_ && !resCurve_ && !isToVanish_);
  isCanonicalTangent_ = true;
}

void VyrTopHealEdge::SetIsoparametric() {
  Require(isFlexible_ && !isCanonicalTangent_ && !resCurve_ && !isToVanish_);
  isIsoparametric_ = true;
}

void VyrTopHealEdge::SetComputeModeFree() {
  Require(isFlexible_ && !isComputeModeFree_ && !isComputeModeFixed_ && resCurve_ && !isToVanish_);
  isComputeModeFree_ = true;
}

void VyrTopHealEdge::SetComputeModeFixed() {
  Require(isFlexible_ && !isComputeModeFree_ && !isComputeModeFixed_ && resCurve_ && !isToVanish_);
  isComputeModeFixed_ = true;
}

void VyrTopHealEdge::SetToVanish() {
  Require(isFlexible_ && !isComputeModeFree_ && !isComputeModeFixed_ && !resCurve_ && !isToVanish_);
  isToVanish_ = true;
}

void VyrTopHealEdge::SetLaydownCurve(VyrCurve* curve, const VyrCrvLimits& limits) {
  if (VyrIsMissing({curve})) return;
  Require(!laydownCurve_ && !isToVanish_ && HasSpecialFace());
  laydownCurve_ = curve;
  laydownLimits_ = limits;
}

void VyrTopHealEdge::SetMergeEdge(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return;
  Require(!mergeEdge_ && IsVanished() != edge->IsVanished());
  mergeEdge_ = edge;
}

void VyrTopHealEdge::SetInflateInfo(VyrTopHealFace* face) {
  if (VyrIsMissing({face})) return;
  Require(isFlexible_ && !inflateInfo_);
  inflateInfo_ = face;
}

void VyrTopHealEdge::SetStatusCode(int code) {
  Require(isFlexible_ && (statusCode_ == -1 || statusCode_ == code));
  statusCode_ = code;
}

void VyrTopHealEdge::SetEndCount(VyrTopOpVertex* vertex, int count) {
  Require(vertex && IsBoundedBy(vertex));
  (IsStartVertex(vertex) ? startCount_ : endCount_) = count;
}

void VyrTopHealEdge::SetEndForced(VyrTopOpVertex* vertex) {
  Require(isFlexible_);
  SetEndCount(vertex, 1);
  isForced_ = true;
}

void VyrTopHealEdge::SetEndObject(VyrTopOpVertex* vertex, VyrTopOpVertex* newVertex) {
  if (VyrIsMissing({vertex, newVertex})) return;
  Require(IsBoundedBy(vertex));
  if (IsStartVertex(vertex)) {
    SetStartVertex(newVertex, false);
    startIsSet_ = true;
  } else {
    SetEndVertex(newVertex, false);
    endIsSet_ = true;
  }
}

// ---- Given end points

VyrPointOnEdgeCurve* VyrTopHealEdge::UpdateInputPoec(VyrTopOpVertex* vertex) {
  const bool isEnd = IsAtEnd(vertex);
  VyrPointOnEdgeCurve* const given = isEnd ? inputEndPoec_ : inputStartPoec_;
  VyrPointOnEdgeCurve*& healed = isEnd ? healedEndPoec_ : healedStartPoec_;
  if (!given || healed) ThrowBadTopology();
  return healed = given;
}

void VyrTopHealEdge::UpdateEndPoec(VyrTopOpVertex* vertex) {
  Require(vertex && IsBoundedBy(vertex));
  const bool isStart = IsStartVertex(vertex);
  VyrPointOnEdgeCurve*& given = isStart ? inputStartPoec_ : inputEndPoec_;
  VyrPointOnEdgeCurve*& healed = isStart ? healedStartPoec_ : healedEndPoec_;
  Require(given && (!healed || healed == given));
  GetContainer()->GetFactory()->Remove(given);
  given = healed = nullptr;
}

void VyrTopHealEdge::UpdateInputPoecs_CRT(VyrPointOnEdgeCurve*& start, VyrPointOnEdgeCurve*& end) {
  Require(crtLevel_ != 0);
  start = end = nullptr;
  if (!resCurve_) return;
  for (int i = 1; i <= GetNbFaces(); ++i) {
    if (GetFaceAt(i)->IsTransfoOfKind(0)) return;
  }
  const auto take = [](VyrPointOnEdgeCurve* given, VyrPointOnEdgeCurve*& healed, VyrTopOpVertex* vertex,
                       VyrPointOnEdgeCurve*& result) {
    if (!given || healed) return;
    healed = given;
    const VyrTopHealVertex* const healVertex = VyrCastToHealObject(vertex);
    if (healVertex && !healVertex->HasInputTargetPoint()) result = given;
  };
  take(inputStartPoec_, healedStartPoec_, startVertex_, start);
  take(inputEndPoec_, healedEndPoec_, endVertex_, end);
}

void VyrTopHealEdge::ReportPoec() {
  Require(!IsNonManifold() && resCurve_ && edgeCurve_ && healedCurve_ && !healedStartPoec_ && !healedEndPoec_);
  const bool keepsFirst = healedPCurve1_ && healedPCurve1_ == pcurve1_;
  const bool keepsSecond = healedPCurve2_ && healedPCurve2_ == pcurve2_;
  if (!keepsFirst && !keepsSecond) return VyrKronull();
  const int side = keepsFirst && (!keepsSecond || healedCurve_->GetReferenceCurve() == pcurve1_) ? 1 : 2;
  VyrCrvParam start, end;
  VyrPCurve* const pcurve = GetPCurveAtSide(side, nullptr, &start, &end);
  if (VyrIsMissing({pcurve})) return;
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  healedStartPoec_ = factory->CreatePointOnEdgeCurve(healedCurve_, pcurve, start);
  healedEndPoec_ = factory->CreatePointOnEdgeCurve(healedCurve_, pcurve, end);
}

// ---- From one prescription to another

void VyrTopHealEdge::ForgetIsoparametricEnds() {
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    if (VyrTopHealVertex* const end = VyrCastToHealObject(vertex)) end->ResetIsoparamCache();
  }
}

void VyrTopHealEdge::SwitchResCurveToIsopar() {
  Require(!isIsoparametric_);
  DropResCurve();
  isIsoparametric_ = true;
  ForgetIsoparametricEnds();
}

void VyrTopHealEdge::DropResCurve() {
  Require(isHealed_ && resCurve_);
  resCurve_ = nullptr;
  isHealed_ = false;
}

void VyrTopHealEdge::SwitchIsoparToResCurve() {
  Require(healedCurve_ && isIsoparametric_ && !resCurve_);
  resCurve_ = healedCurve_;
  isHealed_ = true;
  isIsoparametric_ = false;
  ForgetIsoparametricEnds();
}

void VyrTopHealEdge::SwitchLaydownToResCurve() {
  Require(healedCurve_ && laydownCurve_ && !resCurve_);
  resCurve_ = healedCurve_;
  isHealed_ = true;
}

void VyrTopHealEdge::PreproTangentCurveRes() {
  Require(resCurve_ && isComputeModeFree_ && !isCanonicalTangent_);
  InhibitLitigiousT3D();
  healedPCurve1_ = healedPCurve2_ = nullptr;
  healedPCurveLimits1_.reset();
  healedPCurveLimits2_.reset();
  resCurveOrientation_ = healedOrientation_ = 0;
  isComputeModeFree_ = false;
  isCanonicalTangent_ = true;
}

void VyrTopHealEdge::InhibitLitigiousT3D() {
  if (VyrIsMissing({resCurve_})) return;
  ReleaseLater(resCurve_);
  resCurve_ = healedCurve_ = nullptr;
}

// ---- Edges whose faces stay where they are

void VyrTopHealEdge::InitForInvarMode() {
  Require(isFlexible_ && (IsScar() || IsFree()));
  bool isTransformed = false;
  for (int i = 1; i <= GetNbFaces(); ++i) {
    if (GetFaceAt(i)->IsFlexible()) return;
    isTransformed = isTransformed || GetFaceAt(i)->IsTransformed();
  }
  VyrTopHealVertex* const start = VyrCastToHealObject(startVertex_);
  VyrTopHealVertex* const end = VyrCastToHealObject(endVertex_);
  if (VyrIsMissing({start, end})) return;
  const auto isMoved = [](VyrTopHealVertex* vertex) {
    return vertex->HasTransfoPoint() || vertex->HasInputTargetPoint() || vertex->IsBorderPointAway();
  };
  if (isMoved(start) || isMoved(end)) return;

  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  const bool startIsImposed = start->TouchesGivenGeometry();
  if (!startIsImposed && !end->TouchesGivenGeometry()) {
    container->SetEdgeState5(this);
    return ReleaseSpecsToFree();
  }
  if (!resCurve_) {
    if (!IsFree()) container->MakeEdgeFree(this);
    return;
  }
  const auto isKnown = [](VyrTopHealVertex* vertex, const VyrPointOnEdgeCurve* healed) {
    return healed || (vertex->IsOrdered() && vertex->AllEdgesHaveInputPoec());
  };
  const bool startIsKnown = isKnown(start, healedStartPoec_), endIsKnown = isKnown(end, healedEndPoec_);
  if (startIsKnown && endIsKnown) return;
  if (startIsKnown != endIsKnown) {
    PutEndOnResCurve(!startIsImposed);
  } else if (isTransformed) {
    ReleaseSpecsToFree();
  }
}

// The end keeps its place. A given curve that does not pass there is given up.
void VyrTopHealEdge::PutEndOnResCurve(bool isStart) {
  VyrCrvParam ends[2];
  GetEdge()->GetEndParams(ends[0], ends[1]);
  invariantInclusion_.reset(VyrCreateInclusion(GetContainer()->GetFactory(), GetSoftwareConfiguration(),
                                               edgeCurve_->EvalPoint(ends[isStart ? 0 : 1]), resCurve_, resolution_,
                                               resCurve_->GetLimits()));
  invariantInclusion_->Run();
  if (invariantInclusion_->GetNumberOfPoints() != 1) return ReleaseSpecsToFree();
  VyrPointOnEdgeCurve* const point =
      GetContainer()->GetFactory()->CreatePointOnEdgeCurve(resCurve_, resCurve_, invariantInclusion_->GetCurveParam());
  if (!point) ThrowBadTopology();
  (isStart ? healedStartPoec_ : healedEndPoec_) = point;
  pointsToRelease_.Append(point);
}

void VyrTopHealEdge::ReleaseSpecsToFree() {
  Require(!savedHealedCurve_ && !savedStartPoec_ && !savedEndPoec_ && (!healedCurve_ || healedCurve_ == resCurve_));
  invariantIsSaved_ = true;
  savedHealedCurve_ = std::exchange(healedCurve_, nullptr);
  savedStartPoec_ = std::exchange(healedStartPoec_, nullptr);
  savedEndPoec_ = std::exchange(healedEndPoec_, nullptr);
  healedPCurve1_ = healedPCurve2_ = nullptr;
  resCurve_ = nullptr;
  inputStartPoec_ = inputEndPoec_ = nullptr;
  if (!IsFree()) VyrGetHealContainer(this)->MakeEdgeFree(this);
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    if (VyrTopHealVertex* const end = VyrCastToHealObject(vertex)) end->ResetInputPoecCache();
  }
}

void VyrTopHealEdge::CheckReplaceFrontierInput() {
  Require(!IsNonManifold() && resCurve_ && healedCurve_ == resCurve_ && healedPCurve1_ && healedPCurve2_ && edgeCurve_);
  ReadInputPCurves();
  Require(healedPCurve1_ == pcurve1_ || healedPCurve2_ == pcurve2_);
}

void VyrTopHealEdge::ReadInputPCurves() {
  if (pcurve1_ && (pcurve2_ || !face2_)) return;
  ResetPCurveIterator();
  while (NextPCurve()) {
  }
}
