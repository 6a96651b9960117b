#include <algorithm>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCloneAndMovePCurve.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsMissing.h"
#include "VyrPCurve.h"
#include "VyrSetOfSurParams.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTransfoManager.h"
#include "VyrTryConfusionCrvCrv.h"

// Healed curves whose p-curves keep their place in the parameters of the new surfaces, and curves that are made anew
// once the ends are known.

void VyrTopHealEdge::RunComputeIsoparamCurve() {
  RunGuarded(&VyrTopHealEdge::ComputeIsoparamCurve);
}

void VyrTopHealEdge::RunComputeRlncCrv() {
  RunGuarded(&VyrTopHealEdge::ComputeRlncCrv);
}

void VyrTopHealEdge::ComputeIsoparamCurve() {
  if (!isIsoparametric_ || !IsInitialized() || IsNonManifold() || !HasSpecialFace()) ThrowInvalidInput();
  ComputeIsoparamCurveGeometry();
}

void VyrTopHealEdge::ComputeIsoparamCurveGeometry() {
  if (!isExcluded_ && (healedCurve_ || healedPCurve1_ || healedPCurve2_)) ThrowInvalidInput();
  if (cornerFlag_ && (!isExcluded_ || !healedPCurve1_ || !healedPCurve2_)) ThrowInvalidInput();
  const bool hasTwoFaces = face2_ && !IsFreeBorder();
  if (!face1_->IsFlexible() && !(hasTwoFaces && face2_->IsFlexible())) ThrowInvalidInput();
  ReadInputPCurves();
  if (VyrIsMissing({pcurve1_, edgeCurve_})) return;
  if (cornerFlag_ && (surface1_ == surface2_ || pcurve1_ == pcurve2_)) ThrowInvalidInput();
  SetHealedOrientation(edgeCurve_->GetOrientation(pcurve1_) * edgeCurveOrientation_);

  MovedPCurve sides[2] = {MovePCurve(1), {}};
  const bool isOnePCurve =
      !hasTwoFaces || (surface1_ == surface2_ && (pcurve1_ == pcurve2_ || !face1_->IsNotOfKind1()));
  if (isOnePCurve) {
    TakeSinglePCurve(sides[0].moved);
    sides[1] = sides[0];
  } else {
    healedPCurve1_ = sides[0].moved;
    sides[1] = MovePCurve(2);
    healedPCurve2_ = sides[1].moved;
    CheckMovedEnds(sides);
    TieMovedPCurves(sides);
  }
  GiveIsoparamEndsToVertices(sides);
}

// A flexible face has taken the p-curve along with its surface.
VyrTopHealEdge::MovedPCurve VyrTopHealEdge::MovePCurve(int side) {
  VyrTopOpFace* const face = side == 1 ? face1_ : face2_;
  VyrPCurve* const given = side == 1 ? healedPCurve1_ : healedPCurve2_;
  MovedPCurve result;
  result.input = GetPCurveAtSide(side, nullptr, &result.start, &result.end);
  if (VyrIsMissing({result.input})) ThrowBadTopology();
  if (isExcluded_) {
    const VyrCrvLimits limits = edgeCurve_->GetLimits();
    result.start = edgeCurve_->ConvertParam(limits.GetLow(), result.input);
    result.end = edgeCurve_->ConvertParam(limits.GetHigh(), result.input);
  }
  result.moved = result.input;
  if (!face->IsFlexible()) return result;
  if (cornerFlag_) {
    result.moved = given;
  } else {
    cloneAndMove_.reset(VyrCreateCloneAndMovePCurve(GetContainer()->GetFactory(), GetSoftwareConfiguration(),
                                                    result.input, VyrCrvLimits(result.start, result.end),
                                                    side == 1 ? surface1_ : surface2_, resolution_ / 10));
    cloneAndMove_->Run();
    result.moved = cloneAndMove_->GetPCurve();
    cloneAndMove_.reset();
    if (VyrIsMissing({result.moved})) ThrowBadTopology();
  }
  result.start = VyrCrvParam(result.start.GetParam(), result.moved);
  result.end = VyrCrvParam(result.end.GetParam(), result.moved);
  return result;
}

// A gap may stay as it was, but not come into being.
void VyrTopHealEdge::CheckMovedEnds(const MovedPCurve (&sides)[2]) {
  const double allowed = gapCreationTolerance_ < 0 ? 100 * resolution_ : gapCreationTolerance_;
  for (const auto end : {&MovedPCurve::start, &MovedPCurve::end}) {
    const auto getPoint = [&](const MovedPCurve& side, const VyrPCurve* pcurve) {
      return pcurve->EvalPoint(VyrCrvParam((side.*end).GetParam(), pcurve));
    };
    const double gap = getPoint(sides[0], sides[0].moved).DistanceTo(getPoint(sides[1], sides[1].moved));
    if (gap <= 10 * resolution_ || gap <= allowed) continue;
    const double before = getPoint(sides[0], sides[0].input).DistanceTo(getPoint(sides[1], sides[1].input));
    if (before < gap) ThrowBadTopology();
  }
}

void VyrTopHealEdge::TieMovedPCurves(const MovedPCurve (&sides)[2]) {
  if (edgeCurveComputation_) ThrowBadTopology();
  edgeCurveComputation_.reset(VyrCreateEdgeCurveComputation(GetContainer()->GetFactory(), GetSoftwareConfiguration(),
                                                            sides[0].moved, sides[1].moved));
  edgeCurveComputation_->SetLimits(sides[0].start, sides[0].end, sides[1].start, sides[1].end);
  edgeCurveComputation_->Run();
  healedCurve_ = edgeCurveComputation_->GetEdgeCurve();
  if (!healedCurve_ && gapCreationTolerance_ > resolution_) {
    edgeCurveComputation_->SetTolerance(10 * resolution_ + gapCreationTolerance_);
    edgeCurveComputation_->Run();
    healedCurve_ = edgeCurveComputation_->GetEdgeCurve();
  }
  // Another curve would not lead to the ends that the vertices are about to get.
  if (!healedCurve_) ThrowBadTopology();
}

void VyrTopHealEdge::GiveIsoparamEndsToVertices(const MovedPCurve (&sides)[2]) {
  VyrTopHealVertex* const start = VyrCastToHealObject(startVertex_);
  VyrTopHealVertex* const end = VyrCastToHealObject(endVertex_);
  if (VyrIsMissing({start, end})) return;
  if (isExcluded_) {
    start->ClearSurParams();
    end->ClearSurParams();
    return;
  }
  const int count = sides[0].moved == sides[1].moved ? 1 : 2;
  for (int i = 0; i < count; ++i) {
    VyrTopOpFace* const face = i == 0 ? face1_ : face2_;
    start->AddSurParamOnFace(face, sides[i].moved->EvalSurParam(sides[i].start));
    end->AddSurParamOnFace(face, sides[i].moved->EvalSurParam(sides[i].end));
  }
}

// ---- Curves made anew

void VyrTopHealEdge::ComputeRlncCrv() {
  VyrTopHealVertex* const start = VyrCastToHealObject(startVertex_);
  VyrTopHealVertex* const end = VyrCastToHealObject(endVertex_);
  if (VyrIsMissing({start, end})) return;
  const bool isDropped = start->NeedsRelimitation() || end->NeedsRelimitation();
  if (isFlexible_ == isDropped) ThrowInvalidInput();
  if (isDropped) return DropHealedCurve();
  if (sharpIntersection_ || surParamSet1_ || surParamSet2_ || resCurve_ || isCanonicalTangent_) ThrowBadTopology();
  if (!healedCurve_) return ComputeRlncCrvFromEnds();
  if (!isIsoparametric_) ThrowBadTopology();
  RecomputeIsoparamCurve();
}

// The edge is healed again later.
void VyrTopHealEdge::DropHealedCurve() {
  if (!healedCurve_ || curveIsShared_) ThrowBadTopology();
  RemoveHealedCurve();
  ++nbKO_;
  isHealed_ = isHealedSharp_ = false;
  healedPCurve1_ = healedPCurve2_ = nullptr;
  healedStartPoec_ = healedEndPoec_ = nullptr;
  relativeOrientation_ = 0;
  healedOrientation_ = 1;
}

// The input's curve and a given one were not made here.
void VyrTopHealEdge::RemoveHealedCurve(int mode) {
  VyrEdgeCurve* const curve = std::exchange(healedCurve_, nullptr);
  if (curve != edgeCurve_ && curve != resCurve_) GetContainer()->GetFactory()->Remove(curve, mode);
}

void VyrTopHealEdge::RecomputeIsoparamCurve() {
  if (!isIsoparametric_) ThrowInvalidInput();
  if (confusion_ || inclusion_ || canonicalX_ || !healedCurve_ || curveIsShared_) ThrowBadTopology();
  transfoManager_.reset();
  edgeCurveComputation_.reset();
  RemoveHealedCurve(cornerFlag_ ? 0 : 1);
  if (!cornerFlag_) healedPCurve1_ = healedPCurve2_ = nullptr;
  ComputeIsoparamCurveGeometry();
}

void VyrTopHealEdge::ComputeRlncCrvFromEnds() {
  if (healedPCurve1_ || healedPCurve2_) return VyrKronull();
  if (IsLocallySmoothAt(startVertex_) || IsLocallySmoothAt(endVertex_)) ThrowBadTopology();
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    if (HasEndInfoAtVertex(vertex)) continue;
    if (!VyrCastToHealObject(vertex)->IsState5()) ThrowBadTopology();
    ComputeVertexSurParams_Flex(vertex);
  }
  if (confusion_ || inclusion_ || canonicalX_) ThrowBadTopology();
  transfoManager_.reset();
  edgeCurveComputation_.reset();
  RunComputeHealedCurve();
}

// From the vertex as it is.
void VyrTopHealEdge::ComputeVertexSurParams_Flex(VyrTopOpVertex* vertex) {
  VyrSurParam on1, on2;
  GetParamOnFaceAt(vertex, face1_, on1);
  GetParamOnFaceAt(vertex, face2_, on2);
  SetEndSurParamsOnSurfaces(vertex, surface1_, surface2_, on1, on2);
}
