/*
 * Puts the curve that healing found or was given on the result edge, together with its direction
 * and p-curves, and turns around free edges that would now run backwards. TakesHealedCurve decides
 * for both switching methods, so curve and p-curves change under the same condition. The curve
 * step settles healed_.orientation before handing it over. InvertOriIfNecessary works apart from
 * them: it compares directions before and after healing, then resets the p-curves on the result
 * faces. All of them share healed_, given_, sides_ and resultEdge_.
 */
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

// The chord stands for the direction of the whole edge, which holds for straight edges with two
// distinct ends.
VyrMathVector GetDirection(const VyrPoint& from, const VyrPoint& to) {
  VyrMathVector chord = to.GetMathPoint() - from.GetMathPoint();
  chord.Normalize();
  return chord;
}
}  // namespace

// The edge keeps its input curve unless another one was found or given.
bool VyrTopHealEdge::TakesHealedCurve() {
  // With a given curve the answer is true even if the healed curve is the input curve itself;
  // without one the two pointers must differ.
  if (IsVanished() || IsUnsolved() || !healed_.curve || !edgeCurve_) return false;
  return given_.curve || healed_.curve != edgeCurve_;
}

void VyrTopHealEdge::SwitchToHealedEdgeCurve() {
  if (!TakesHealedCurve()) return;
  if (given_.isIsoparametric) {
    // Signs multiply: a healed curve that runs against the input curve (-1), on an edge that also
    // runs against it (-1), runs with the edge (1).
    healed_.orientation = static_cast<short>(healed_.relativeOrientation * edgeCurveOrientation_);
  } else {
    SettleHealedOrientation();
  }
  if (VyrIsMissing({resultEdge_})) return;
  resultEdge_->SetCurve(healed_.curve, healed_.orientation);
  // Set after the early return above, so the mark is there only once the result edge has received
  // the curve.
  healed_.isShared = true;
}

// The edge runs from its healed start to its healed end, whatever was found before.
void VyrTopHealEdge::SettleHealedOrientation() {
  if (VyrIsMissing({healed_.poecs[0], healed_.poecs[1]})) return;
  VyrCrvParam start, end;
  healed_.poecs[0]->GetCrvParamOn(healed_.curve, start);
  healed_.poecs[1]->GetCrvParamOn(healed_.curve, end);
  // Start 0.2 and end 0.8 on the healed curve give 1, start 0.8 and end 0.2 give -1. Equal
  // parameters also give -1, which says nothing about the direction; the first branch below
  // therefore keeps the old orientation for them.
  const short found = start < end ? 1 : -1;
  // First case: the run found the curve itself, or the orientation was set beforehand. An
  // orientation exists already and is corrected if the ends contradict it.
  if ((!given_.curve && !given_.isTangent && !given_.laydownCurve) || crtOrientationIsSet_) {
    if (healed_.relativeOrientation != 1 && healed_.relativeOrientation != -1) {
      VyrKroOutput::GetOut() << "\n\n _HOriRel non defini!!\n\n";
      ThrowBadTopology();
    }
    // A closed curve may begin and end in one place.
    if (found == healed_.orientation || !(start < end || end < start)) return;
    if (run_.isDebug) VyrKroOutput::GetOut() << "\n\n _HOriRel retoque pour Edge << " << GetEdge()->GetTag() << "\n\n";
  } else if (given_.curve) {
    // A given orientation of 0 leaves the direction open. Any other value is a demand: 1 given and
    // -1 found is an error, not something to correct.
    if (given_.orientation != 0 && given_.orientation != found) ThrowBadTopology();
  } else if (given_.isTangent && healed_.relativeOrientation != 0 && healed_.orientation != found) {
    ThrowBadTopology();
  }
  healed_.orientation = found;
}

void VyrTopHealEdge::SwitchToHealedPCurves() {
  if (!TakesHealedCurve() || VyrIsMissing({resultEdge_})) return;
  VyrTopHealFace *first = nullptr, *second = nullptr;
  // A free border healed as such carries the same face on both sides, so the second side is left
  // out and the face gets its p-curve once.
  const bool isMirrored = IsFreeBorder() && run_.healFreeBorders;
  if (isMirrored && sides_[1].face != sides_[0].face) ThrowBadTopology();
  if (sides_[0].face) first = VyrCastToHealFace(sides_[0].face);
  if (sides_[1].face && !isMirrored) second = VyrCastToHealFace(sides_[1].face);
  if (first) SwitchToHealedPCurve(first, 1);
  if (second) SwitchToHealedPCurve(second, 2);
  // The stored value is handed on just where the edge is smooth and two healed faces meet at it.
  if (sharpness_ && GetEdge()->IsSmooth() && !IsFreeBorder() && first && second) {
    resultEdge_->SetStoredSharpness(*sharpness_);
  }
}

void VyrTopHealEdge::SwitchToHealedPCurve(VyrTopHealFace* healed, int side) {
  VyrFace* const face = healed->GetNewFace();
  if (!face) return;
  VyrSurface* const surface = face->GetSurface();
  const short sideInFace = sides_[side - 1].sideInFace;
  VyrPCurve* pcurve = healed_.curve->GetPCurve(surface);
  // The second call asks for a further p-curve after the first one. If there is none, the first
  // serves this side as it is.
  if (pcurve && healed_.curve->GetPCurve(surface, pcurve)) {
    // Two p-curves on one surface: the edge lies on a seam.
    if (!HasSoundSeamPCurves()) ThrowBadTopology();
    // Below that level and outside flexible mode, the check above has made sure that both sides
    // have one p-curve, so the one found first is kept. Otherwise each side takes its own.
    const bool isOldStandard = !run_.IsAtLevel(VyrKroVersionLevel_Fillet_R17SP5) && !run_.flexibleMode;
    if (!isOldStandard) pcurve = healed_.pcurves[side - 1];
  }
  resultEdge_->SetPCurve(face, pcurve, sideInFace);
}

bool VyrTopHealEdge::HasSoundSeamPCurves() {
  const bool isOnePCurve = healed_.pcurves[0] == healed_.pcurves[1];
  if (!run_.IsAtLevel(VyrKroVersionLevel_Fillet_R17SP5) && !run_.flexibleMode)
    return sides_[0].surface == sides_[1].surface && isOnePCurve;
  // With two different surfaces, a second p-curve on one of them is accepted only from a given
  // curve.
  if (sides_[0].surface != sides_[1].surface) return given_.curve != nullptr;
  if (!healed_.isOnSeam && !given_.isTangent && !given_.isIsoparametric) return false;
  // Two different p-curves are the normal case on a seam. One p-curve for both sides needs a
  // further reason, and which reasons count depends on the level.
  if (!isOnePCurve || IsFreeBorder()) return true;
  if (!run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R24SP3)) {
    return run_.IsAtLevel(VyrKroVersionLevel_Fillet_R19SP4) && given_.curve && !HasSpecialFace();
  }
  // A surface closed in neither direction has no seam of its own, so one p-curve can serve both
  // sides.
  return given_.curve || HasSpecialFace() ||
         (sides_[0].surface && !sides_[0].surface->IsClosedU() && !sides_[0].surface->IsClosedV());
}

// ---- Edges beside healed ones that come to run against themselves

bool VyrTopHealEdge::InvertOriIfNecessary() {
  if (!IsFree()) ThrowInvalidInput();
  // An edge that has a result but was not healed still lies on its input curve, and is tested
  // against that one.
  const bool keepsInputCurve = resultEdge_ && !healed_.isDone;
  if (!(keepsInputCurve ? RunsAgainstInputCurve() : RunsAgainstHealedCurve())) return false;
  if (VyrIsMissing({resultEdge_})) return false;
  if (run_.isDebug)
    VyrKroOutput::GetOut() << "\nVyrTopHealEdge::InvertOriIfNecessary : inversion orientation de la courbe\n";
  // A missing result edge has returned by now, so isDone is false exactly where the input curve
  // was tested. Negating the input orientation makes the edge run the other way on the same curve.
  if (!healed_.isDone) resultEdge_->SetCurve(edgeCurve_, static_cast<short>(-edgeCurveOrientation_));
  for (int i = 1; i <= GetNbFaces(); ++i) {
    VyrTopHealFace* const healed = GetFaceAt(i);
    VyrFace* const face = healed ? healed->GetNewFace() : nullptr;
    if (!face) return false;
    resultEdge_->SetPCurve(face, resultEdge_->GetPCurve(face, 2), -2);
  }
  return true;
}

bool VyrTopHealEdge::RunsAgainstHealedCurve() {
  if (!isExcluded_ || !healed_.curve || VyrIsMissing({ends_[0].vertex, ends_[1].vertex})) return false;
  VyrTopHealVertex* const start = VyrCastToHealVertex(ends_[0].vertex);
  VyrTopHealVertex* const end = VyrCastToHealVertex(ends_[1].vertex);
  // If one end is free and the other is a scar, the tangent at the free end decides. Otherwise the
  // whole edge is compared by its chords.
  const bool isFromStart = start->IsFree() && end->IsScar();
  const bool isFromEnd = end->IsFree() && start->IsScar();
  VyrPointOnEdgeCurve* const point = isFromStart ? healed_.poecs[0] : isFromEnd ? healed_.poecs[1] : nullptr;
  if (point) return RunsAgainstHealedTangent(*point, isFromStart);

  // Chords tell the direction only of straight edges, hence two planes and a straight p-curve on
  // each.
  if (!sides_[0].face || !sides_[1].face || !sides_[0].face->IsPlane() || !sides_[1].face->IsPlane()) return false;
  if (!VyrAs<VyrPLine>(sides_[0].pcurve) || !VyrAs<VyrPLine>(sides_[1].pcurve)) return false;
  const VyrPointOnEdgeCurve* const inputStart = GetPoecAtVertex(ends_[0].vertex);
  const VyrPointOnEdgeCurve* const inputEnd = GetPoecAtVertex(ends_[1].vertex);
  if (VyrIsMissing({inputStart, inputEnd, healed_.poecs[0], healed_.poecs[1]})) return false;
  return AreOpposite(GetDirection(*inputStart, *inputEnd), GetDirection(*healed_.poecs[0], *healed_.poecs[1]),
                     run_.resolution);
}

bool VyrTopHealEdge::RunsAgainstHealedTangent(const VyrPointOnEdgeCurve& point, bool isStart) {
  VyrCrvParam at;
  if (!point.GetCrvParamOn(healed_.curve, at)) ThrowBadTopology();
  // Any value but 1 or -1 would scale the tangent below, and 0 would wipe it out.
  if (healed_.orientation != 1 && healed_.orientation != -1) ThrowBadTopology();
  // Tangents at an end lead out of the edge; both are to run with it, whichever way its curves do.
  const VyrMathVector input = isStart ? GetStartTangent() * -1 : GetEndTangent();
  // A derivative of (2,0,0) with orientation -1 becomes (-1,0,0) once normalized. Against an input
  // tangent of (1,0,0) the product is -1, so the edge runs backwards.
  VyrMathVector healed = healed_.curve->EvalFirstDerivative(at) * healed_.orientation;
  healed.Normalize();
  return AreOpposite(healed, input, run_.resolution);
}

bool VyrTopHealEdge::RunsAgainstInputCurve() {
  // The checks below read the p-curves from sides_, so the iterator has to be run first when they
  // are not there yet.
  if (!sides_[0].pcurve) {
    ResetPCurveIterator();
    NextPCurve();
    NextPCurve();
  }
  if (VyrIsMissing({ends_[0].vertex, ends_[1].vertex})) return false;
  // An end that healing moved counts at its new place, the other at its input place.
  const VyrPointOnEdgeCurve* const start = healed_.poecs[0] ? healed_.poecs[0] : GetPoecAtVertex(ends_[0].vertex);
  const VyrPointOnEdgeCurve* const end = healed_.poecs[1] ? healed_.poecs[1] : GetPoecAtVertex(ends_[1].vertex);
  if (VyrIsMissing({start, end, edgeCurve_, sides_[0].pcurve})) return false;
  VyrCrvParam from, to;
  if (!start->GetCrvParamOn(edgeCurve_, from) || !end->GetCrvParamOn(edgeCurve_, to)) ThrowBadTopology();
  const auto isShrunkOn = [&](const VyrPCurve* pcurve) {
    const VyrSurParam a = pcurve->EvalSurParam(edgeCurve_->ConvertParam(from, pcurve));
    const VyrSurParam b = pcurve->EvalSurParam(edgeCurve_->ConvertParam(to, pcurve));
    return pcurve->GetSurface()->GetDistance(a, b) < run_.resolution;
  };
  // An edge whose ends meet within the resolution on both of its surfaces has no direction left to
  // compare.
  if (sides_[1].pcurve && !IsFreeBorder() && isShrunkOn(sides_[0].pcurve) && isShrunkOn(sides_[1].pcurve))
    ThrowBadTopology();
  // From 0.7 to 0.3 with orientation 1 the edge runs backwards; from 0.3 to 0.7 it does so with
  // orientation -1. Equal parameters leave it alone.
  if (!(from < to ? edgeCurveOrientation_ == -1 : to < from && edgeCurveOrientation_ == 1)) return false;
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    if (VyrCastToHealVertex(vertex)->HasEdgeOfMode9()) ThrowBadTopology();
  }
  return true;
}
