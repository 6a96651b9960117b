/*
 * Carries the input p-curves of an edge over to the new surfaces at unchanged parameters and ties
 * them into one healed curve. The p-curves are moved side by side, their ends compared in space,
 * the pair tied, and the end parameters handed to the vertices. The results sit in healed_, which
 * has to be emptied before the same geometry can run again. A second entry looks at the end
 * vertices and at flexibleMode to choose between dropping the healed curve, recomputing it and
 * building one from the ends.
 */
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
  if (!given_.isIsoparametric || !IsInitialized() || IsNonManifold() || !HasSpecialFace()) ThrowInvalidInput();
  ComputeIsoparamCurveGeometry();
}

void VyrTopHealEdge::ComputeIsoparamCurveGeometry() {
  // Unless isExcluded_ is set, the slots in healed_ must be empty, because they are overwritten
  // below without a release. With cornerFlag_ it is the other way round: the p-curves must be
  // there, since MovePCurve takes them as the moved ones.
  if (!isExcluded_ && (healed_.curve || healed_.pcurves[0] || healed_.pcurves[1])) ThrowInvalidInput();
  if (cornerFlag_ && (!isExcluded_ || !healed_.pcurves[0] || !healed_.pcurves[1])) ThrowInvalidInput();
  const bool hasTwoFaces = sides_[1].face && !IsFreeBorder();
  if (!sides_[0].face->IsFlexible() && !(hasTwoFaces && sides_[1].face->IsFlexible())) ThrowInvalidInput();
  ReadInputPCurves();
  if (VyrIsMissing({sides_[0].pcurve, edgeCurve_})) return;
  if (cornerFlag_ && (sides_[0].surface == sides_[1].surface || sides_[0].pcurve == sides_[1].pcurve))
    ThrowInvalidInput();
  SetHealedOrientation(edgeCurve_->GetOrientation(sides_[0].pcurve) * edgeCurveOrientation_);

  MovedPCurve sides[2] = {MovePCurve(1), {}};
  // One p-curve serves both sides when there is no second face, or when the sides share a surface
  // and either share the p-curve too or have a first face that is not IsNotOfKind1. A shared
  // surface can therefore still lead to two p-curves.
  const bool isOnePCurve = !hasTwoFaces || (sides_[0].surface == sides_[1].surface &&
                                            (sides_[0].pcurve == sides_[1].pcurve || !sides_[0].face->IsNotOfKind1()));
  if (isOnePCurve) {
    TakeSinglePCurve(sides[0].moved);
    sides[1] = sides[0];
  } else {
    healed_.pcurves[0] = sides[0].moved;
    sides[1] = MovePCurve(2);
    healed_.pcurves[1] = sides[1].moved;
    CheckMovedEnds(sides);
    TieMovedPCurves(sides);
  }
  GiveIsoparamEndsToVertices(sides);
}

// A flexible face has taken the p-curve along with its surface.
VyrTopHealEdge::MovedPCurve VyrTopHealEdge::MovePCurve(int side) {
  VyrTopOpFace* const face = sides_[side - 1].face;
  VyrPCurve* const given = healed_.pcurves[side - 1];
  MovedPCurve result;
  result.input = GetPCurveAtSide(side, nullptr, &result.start, &result.end);
  if (VyrIsMissing({result.input})) ThrowBadTopology();
  if (isExcluded_) {
    // The range is here that of the whole edge curve, converted to the p-curve, and replaces what
    // GetPCurveAtSide gave.
    const VyrCrvLimits limits = edgeCurve_->GetLimits();
    result.start = edgeCurve_->ConvertParam(limits.GetLow(), result.input);
    result.end = edgeCurve_->ConvertParam(limits.GetHigh(), result.input);
  }
  // Beside a face that is not flexible the moved p-curve is the input itself, so such a side adds
  // nothing to a change of the gap in CheckMovedEnds.
  result.moved = result.input;
  if (!face->IsFlexible()) return result;
  if (cornerFlag_) {
    result.moved = given;
  } else {
    const std::unique_ptr<VyrCloneAndMovePCurve> cloneAndMove(VyrCreateCloneAndMovePCurve(
        GetContainer()->GetFactory(), GetSoftwareConfiguration(), result.input, VyrCrvLimits(result.start, result.end),
        sides_[side - 1].surface, run_.resolution / 10));
    cloneAndMove->Run();
    result.moved = cloneAndMove->GetPCurve();
    if (VyrIsMissing({result.moved})) ThrowBadTopology();
  }
  // The numbers stay and just the curve they refer to changes: 0.3 on the input becomes 0.3 on the
  // moved p-curve. CheckMovedEnds relies on this when it evaluates one parameter on both.
  result.start = VyrCrvParam(result.start.GetParam(), result.moved);
  result.end = VyrCrvParam(result.end.GetParam(), result.moved);
  return result;
}

// A gap may stay as it was, but not come into being.
void VyrTopHealEdge::CheckMovedEnds(const MovedPCurve (&sides)[2]) {
  // A negative tolerance means that none was set. With a resolution of 0.001, -1 gives 0.1, while
  // 0.02 stays 0.02.
  const double allowed = run_.gapCreationTolerance < 0 ? 100 * run_.resolution : run_.gapCreationTolerance;
  for (const auto end : {&MovedPCurve::start, &MovedPCurve::end}) {
    const auto getPoint = [&](const MovedPCurve& side, const VyrPCurve* pcurve) {
      return pcurve->EvalPoint(VyrCrvParam((side.*end).GetParam(), pcurve));
    };
    const double gap = getPoint(sides[0], sides[0].moved).DistanceTo(getPoint(sides[1], sides[1].moved));
    // Ten resolutions pass even under a smaller tolerance. A wider gap is measured against the
    // input: 0.3 passes where the input had 0.4, and throws where it had 0.2.
    if (gap <= 10 * run_.resolution || gap <= allowed) continue;
    const double before = getPoint(sides[0], sides[0].input).DistanceTo(getPoint(sides[1], sides[1].input));
    if (before < gap) ThrowBadTopology();
  }
}

void VyrTopHealEdge::TieMovedPCurves(const MovedPCurve (&sides)[2]) {
  const std::unique_ptr<VyrEdgeCurveComputation> computation(VyrCreateEdgeCurveComputation(
      GetContainer()->GetFactory(), GetSoftwareConfiguration(), sides[0].moved, sides[1].moved));
  computation->SetLimits(sides[0].start, sides[0].end, sides[1].start, sides[1].end);
  computation->Run();
  healed_.curve = computation->GetEdgeCurve();
  if (!healed_.curve && run_.gapCreationTolerance > run_.resolution) {
    // The second try is wider than the tolerance itself: resolution 0.001 and tolerance 0.02 give
    // 0.03.
    computation->SetTolerance(10 * run_.resolution + run_.gapCreationTolerance);
    computation->Run();
    healed_.curve = computation->GetEdgeCurve();
  }
  // Another curve would not lead to the ends that the vertices are about to get.
  if (!healed_.curve) ThrowBadTopology();
}

void VyrTopHealEdge::GiveIsoparamEndsToVertices(const MovedPCurve (&sides)[2]) {
  VyrTopHealVertex* const start = VyrCastToHealObject(ends_[0].vertex);
  VyrTopHealVertex* const end = VyrCastToHealObject(ends_[1].vertex);
  if (VyrIsMissing({start, end})) return;
  if (isExcluded_) {
    start->ClearSurParams();
    end->ClearSurParams();
    return;
  }
  // With one p-curve for both sides, the vertices get a parameter on the first face alone.
  const int count = sides[0].moved == sides[1].moved ? 1 : 2;
  for (int i = 0; i < count; ++i) {
    VyrTopOpFace* const face = sides_[i].face;
    start->AddSurParamOnFace(face, sides[i].moved->EvalSurParam(sides[i].start));
    end->AddSurParamOnFace(face, sides[i].moved->EvalSurParam(sides[i].end));
  }
}

// ---- Curves made anew

void VyrTopHealEdge::ComputeRlncCrv() {
  VyrTopHealVertex* const start = VyrCastToHealObject(ends_[0].vertex);
  VyrTopHealVertex* const end = VyrCastToHealObject(ends_[1].vertex);
  if (VyrIsMissing({start, end})) return;
  const bool isDropped = start->NeedsRelimitation() || end->NeedsRelimitation();
  // The two flags must differ. Dropping thus happens outside flexible mode, and recomputing or
  // building from the ends happens inside it.
  if (run_.flexibleMode == isDropped) ThrowInvalidInput();
  if (isDropped) return DropHealedCurve();
  if (sharpIntersection_ || inits_[0] || inits_[1] || given_.curve || given_.isTangent) ThrowBadTopology();
  if (!healed_.curve) return ComputeRlncCrvFromEnds();
  if (!given_.isIsoparametric) ThrowBadTopology();
  RecomputeIsoparamCurve();
}

// The edge is healed again later.
void VyrTopHealEdge::DropHealedCurve() {
  if (!healed_.curve || healed_.isShared) ThrowBadTopology();
  RemoveHealedCurve();
  ++trials_.nbFailed;
  healed_.isDone = healed_.isSharp = false;
  healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  healed_.poecs[0] = healed_.poecs[1] = nullptr;
  healed_.relativeOrientation = 0;
  healed_.orientation = 1;
}

// The input's curve and a given one were not made here.
void VyrTopHealEdge::RemoveHealedCurve(int mode) {
  VyrEdgeCurve* const curve = std::exchange(healed_.curve, nullptr);
  if (curve != edgeCurve_ && curve != given_.curve) GetContainer()->GetFactory()->Remove(curve, mode);
}

void VyrTopHealEdge::RecomputeIsoparamCurve() {
  if (!given_.isIsoparametric) ThrowInvalidInput();
  if (canonicalX_ || !healed_.curve || healed_.isShared) ThrowBadTopology();
  RemoveHealedCurve(cornerFlag_ ? 0 : 1);
  // The geometry step refuses p-curves that are left over, but demands them when cornerFlag_ is
  // set, so they are cleared in just one of the two cases.
  if (!cornerFlag_) healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  ComputeIsoparamCurveGeometry();
}

void VyrTopHealEdge::ComputeRlncCrvFromEnds() {
  if (healed_.pcurves[0] || healed_.pcurves[1]) return VyrKronull();
  if (IsLocallySmoothAt(ends_[0].vertex) || IsLocallySmoothAt(ends_[1].vertex)) ThrowBadTopology();
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    if (HasEndInfoAtVertex(vertex)) continue;
    // The parameters are taken from where the vertex stands now, which holds just for a vertex
    // that will not move.
    if (!VyrCastToHealObject(vertex)->IsInvariant()) ThrowBadTopology();
    ComputeVertexSurParams_Flex(vertex);
  }
  if (canonicalX_) ThrowBadTopology();
  RunComputeHealedCurve();
}

// From the vertex as it is.
void VyrTopHealEdge::ComputeVertexSurParams_Flex(VyrTopOpVertex* vertex) {
  VyrSurParam on1, on2;
  GetParamOnFaceAt(vertex, sides_[0].face, on1);
  GetParamOnFaceAt(vertex, sides_[1].face, on2);
  SetEndSurParamsOnSurfaces(vertex, sides_[0].surface, sides_[1].surface, on1, on2);
}
