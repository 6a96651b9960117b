#include <cmath>

#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

// The healed curve on the result edge.

namespace {
bool AreOpposite(const VyrMathVector& a, const VyrMathVector& b, double tolerance) {
  return std::abs(a * b + 1) < tolerance;
}

VyrMathVector GetDirection(const VyrPoint& from, const VyrPoint& to) {
  VyrMathVector chord = to.GetMathPoint() - from.GetMathPoint();
  chord.Normalize();
  return chord;
}
}  // namespace

// The edge keeps its input curve unless another one was found or given.
bool VyrTopHealEdge::TakesHealedCurve() {
  if (IsVanished() || IsUnsolved() || !healedCurve_ || !edgeCurve_) return false;
  return resCurve_ || healedCurve_ != edgeCurve_;
}

void VyrTopHealEdge::SwitchToHealedEdgeCurve() {
  if (!TakesHealedCurve()) return;
  if (isIsoparametric_) {
    healedOrientation_ = static_cast<short>(relativeOrientation_ * edgeCurveOrientation_);
  } else {
    SettleHealedOrientation();
  }
  if (VyrIsMissing({resultEdge_})) return;
  resultEdge_->SetCurve(healedCurve_, healedOrientation_);
  curveIsShared_ = true;
}

// The edge runs from its healed start to its healed end, whatever was found before.
void VyrTopHealEdge::SettleHealedOrientation() {
  if (VyrIsMissing({healedStartPoec_, healedEndPoec_})) return;
  VyrCrvParam start, end;
  healedStartPoec_->GetCrvParamOn(healedCurve_, start);
  healedEndPoec_->GetCrvParamOn(healedCurve_, end);
  const short found = start < end ? 1 : -1;
  if ((!resCurve_ && !isCanonicalTangent_ && !laydownCurve_) || crtOrientationIsSet_) {
    if (relativeOrientation_ != 1 && relativeOrientation_ != -1) {
      VyrKroOutput::GetOut() << "\n\n _HOriRel non defini!!\n\n";
      ThrowBadTopology();
    }
    // A closed curve may begin and end in one place.
    if (found == healedOrientation_ || !(start < end || end < start)) return;
    if (isDebug_) VyrKroOutput::GetOut() << "\n\n _HOriRel retoque pour Edge << " << GetEdge()->GetTag() << "\n\n";
  } else if (resCurve_) {
    if (resCurveOrientation_ != 0 && resCurveOrientation_ != found) ThrowBadTopology();
  } else if (isCanonicalTangent_ && relativeOrientation_ != 0 && healedOrientation_ != found) {
    ThrowBadTopology();
  }
  healedOrientation_ = found;
}

void VyrTopHealEdge::SwitchToHealedPCurves() {
  if (!TakesHealedCurve() || VyrIsMissing({resultEdge_})) return;
  VyrTopHealFace *first = nullptr, *second = nullptr;
  const bool isMirrored = IsFreeBorder() && healsFreeBorders_;
  if (isMirrored && face2_ != face1_) ThrowBadTopology();
  if (face1_) first = VyrCastToHealFace(face1_);
  if (face2_ && !isMirrored) second = VyrCastToHealFace(face2_);
  if (first) SwitchToHealedPCurve(first, 1);
  if (second) SwitchToHealedPCurve(second, 2);
  if (sharpness_ && GetEdge()->IsSmooth() && !IsFreeBorder() && first && second) {
    resultEdge_->SetStoredSharpness(*sharpness_);
  }
}

void VyrTopHealEdge::SwitchToHealedPCurve(VyrTopHealFace* healed, int side) {
  VyrFace* const face = healed->GetNewFace();
  if (!face) return;
  VyrSurface* const surface = face->GetSurface();
  const short sideInFace = side == 1 ? sideInFace1_ : sideInFace2_;
  VyrPCurve* pcurve = healedCurve_->GetPCurve(surface);
  if (pcurve && healedCurve_->GetPCurve(surface, pcurve)) {
    // Two p-curves on one surface: the edge lies on a seam.
    if (!HasSoundSeamPCurves()) ThrowBadTopology();
    const bool isOldStandard = level_ < VyrKroVersionLevel_Fillet_R17SP5 && !isFlexible_;
    if (!isOldStandard) pcurve = side == 1 ? healedPCurve1_ : healedPCurve2_;
  }
  resultEdge_->SetPCurve(face, pcurve, sideInFace);
}

bool VyrTopHealEdge::HasSoundSeamPCurves() {
  const bool isOnePCurve = healedPCurve1_ == healedPCurve2_;
  if (level_ < VyrKroVersionLevel_Fillet_R17SP5 && !isFlexible_) return surface1_ == surface2_ && isOnePCurve;
  if (surface1_ != surface2_) return resCurve_ != nullptr;
  if (!isSeamLaydown_ && !isCanonicalTangent_ && !isIsoparametric_) return false;
  if (!isOnePCurve || IsFreeBorder()) return true;
  if (level_ < VyrKroVersionLevel_TopHeal_R24SP3) {
    return level_ >= VyrKroVersionLevel_Fillet_R19SP4 && resCurve_ && !HasSpecialFace();
  }
  return resCurve_ || HasSpecialFace() || (surface1_ && !surface1_->IsClosedU() && !surface1_->IsClosedV());
}

// ---- Edges beside healed ones that come to run against themselves

bool VyrTopHealEdge::InvertOriIfNecessary() {
  if (!IsFree()) ThrowInvalidInput();
  const bool keepsInputCurve = resultEdge_ && !isHealed_;
  if (!(keepsInputCurve ? RunsAgainstInputCurve() : RunsAgainstHealedCurve())) return false;
  if (VyrIsMissing({resultEdge_})) return false;
  if (isDebug_)
    VyrKroOutput::GetOut() << "\nVyrTopHealEdge::InvertOriIfNecessary : inversion orientation de la courbe\n";
  if (!isHealed_) resultEdge_->SetCurve(edgeCurve_, static_cast<short>(-edgeCurveOrientation_));
  for (int i = 1; i <= GetNbFaces(); ++i) {
    VyrTopHealFace* const healed = GetFaceAt(i);
    VyrFace* const face = healed ? healed->GetNewFace() : nullptr;
    if (!face) return false;
    resultEdge_->SetPCurve(face, resultEdge_->GetPCurve(face, 2), -2);
  }
  return true;
}

bool VyrTopHealEdge::RunsAgainstHealedCurve() {
  if (!isExcluded_ || !healedCurve_ || VyrIsMissing({startVertex_, endVertex_})) return false;
  VyrTopHealVertex* const start = VyrCastToHealVertex(startVertex_);
  VyrTopHealVertex* const end = VyrCastToHealVertex(endVertex_);
  const bool isFromStart = start->IsFree() && end->IsScar();
  const bool isFromEnd = end->IsFree() && start->IsScar();
  VyrPointOnEdgeCurve* const point = isFromStart ? healedStartPoec_ : isFromEnd ? healedEndPoec_ : nullptr;
  if (point) return RunsAgainstHealedTangent(*point, isFromStart);

  if (!face1_ || !face2_ || !face1_->IsPlane() || !face2_->IsPlane()) return false;
  if (!VyrAs<VyrPLine>(pcurve1_) || !VyrAs<VyrPLine>(pcurve2_)) return false;
  const VyrPointOnEdgeCurve* const inputStart = GetPoecAtVertex(startVertex_);
  const VyrPointOnEdgeCurve* const inputEnd = GetPoecAtVertex(endVertex_);
  if (VyrIsMissing({inputStart, inputEnd, healedStartPoec_, healedEndPoec_})) return false;
  return AreOpposite(GetDirection(*inputStart, *inputEnd), GetDirection(*healedStartPoec_, *healedEndPoec_),
                     resolution_);
}

bool VyrTopHealEdge::RunsAgainstHealedTangent(const VyrPointOnEdgeCurve& point, bool isStart) {
  VyrCrvParam at;
  if (!point.GetCrvParamOn(healedCurve_, at)) ThrowBadTopology();
  if (healedOrientation_ != 1 && healedOrientation_ != -1) ThrowBadTopology();
  // Tangents at an end lead out of the edge; this one is to run with the input curve.
  VyrMathVector input = isStart ? GetStartTangent() : GetEndTangent();
  if (edgeCurveOrientation_ == (isStart ? 1 : -1)) input = input * -1;
  VyrMathVector healed = healedCurve_->EvalFirstDerivative(at);
  healed.Normalize();
  return AreOpposite(healed, input, resolution_);
}

bool VyrTopHealEdge::RunsAgainstInputCurve() {
  if (!pcurve1_) {
    ResetPCurveIterator();
    NextPCurve();
    NextPCurve();
  }
  if (VyrIsMissing({startVertex_, endVertex_})) return false;
  const VyrPointOnEdgeCurve* const start = healedStartPoec_ ? healedStartPoec_ : GetPoecAtVertex(startVertex_);
  const VyrPointOnEdgeCurve* const end = healedEndPoec_ ? healedEndPoec_ : GetPoecAtVertex(endVertex_);
  if (VyrIsMissing({start, end, edgeCurve_, pcurve1_})) return false;
  VyrCrvParam from, to;
  if (!start->GetCrvParamOn(edgeCurve_, from) || !end->GetCrvParamOn(edgeCurve_, to)) ThrowBadTopology();
  const auto isShrunkOn = [&](const VyrPCurve* pcurve) {
    const VyrSurParam a = pcurve->EvalSurParam(edgeCurve_->ConvertParam(from, pcurve));
    const VyrSurParam b = pcurve->EvalSurParam(edgeCurve_->ConvertParam(to, pcurve));
    return pcurve->GetSurface()->GetDistance(a, b) < resolution_;
  };
  if (pcurve2_ && !IsFreeBorder() && isShrunkOn(pcurve1_) && isShrunkOn(pcurve2_)) ThrowBadTopology();
  if (!(from < to ? edgeCurveOrientation_ == -1 : to < from && edgeCurveOrientation_ == 1)) return false;
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    if (VyrCastToHealVertex(vertex)->HasEdgeOfMode9()) ThrowBadTopology();
  }
  return true;
}
