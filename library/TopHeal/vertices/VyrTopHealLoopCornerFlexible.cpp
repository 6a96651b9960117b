// Where faces have new geometry: the corner goes to the ends that were given, and edges that do not meet there are made
// anew.
#include <cmath>

#include "VyrEdgeCurve.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

void VyrTopHealLoopCorner::FinishFlexible() {
  if (!isComputed_) ThrowBadTopology();
  for (Side& side : sides_) SnapParamToGivenEnd(side);
  if (healFace_->IsNotOfKind1()) {
    SnapParamsToSameSide();
    CheckZones();
  } else if (run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R29SP2_CloSur) &&
             (sides_[0].edge->IsFreeBorder() || sides_[1].edge->IsFreeBorder())) {
    for (Side& side : sides_) SnapParamToCurveEnd(side);
  }
  for (Side& side : sides_) SnapParamByTurn(side);
  for (const Side& side : sides_) {
    if (!PassesCurveEnd(side)) continue;
    VyrGetHealContainer(this)->AddEdgeIndexToFirstList(side.edge);
    return;
  }
  double pcurveGap = 0;
  const double gap = GetCornerGap(true, &pcurveGap);
  // The way to a given place is no gap of the input.
  const double gapBefore = healVertex_->HasInputTargetPoint() ? 0 : GetVertexGap();
  if (gap > std::max({100 * run_.resolution, run_.gapCreationTolerance, gapBefore})) {
    FixFlexibleCorner(gap, pcurveGap);
  }
}

// A given curve may have grown until it closes. Its given end, or else the input edge, tells which of the two
// parameters in one place is meant.
void VyrTopHealLoopCorner::SnapParamToGivenEnd(Side& side) {
  if (!side.edge->HasResCurve() || (!isComputed_ && !isTakenFromNeighbours_)) return;
  VyrPointOnEdgeCurve* given = nullptr;
  side.edge->GetInputPoecAtVertex(healVertex_, given);
  VyrCrvParam param;
  if (given) {
    if (!given->GetCrvParamOn(side.pcurve, param)) return;
    if (side.pcurve->EvalPoint(param).DistanceTo(GetPoint(side)) <= run_.resolution) side.param = param;
    return;
  }
  int end = 0;
  if (!side.inputPCurve || !side.pcurve->IsClosed()) return;
  if (!VyrTopHealDistanceToCurveLimits(side.param, side.pcurve, run_.resolution, end)) return;
  VyrTopHealGetCurveExtremityParam(side.pcurve, end == 1 ? 2 : 1, param);
  const double before = GetInputEnd(side).GetParam();
  if (std::abs(param.GetParam() - before) < std::abs(side.param.GetParam() - before)) side.param = param;
}

// The ends of a closed p-curve are one place in space, on both sides of a seam: the corner takes the side of the other
// edge, unless the end was given.
void VyrTopHealLoopCorner::SnapParamsToSameSide() {
  for (int i : {0, 1}) {
    Side& side = sides_[i];
    VyrPointOnEdgeCurve* given = nullptr;
    if (side.edge->HasResCurve()) side.edge->GetInputPoecAtVertex(healVertex_, given);
    if (given) continue;
    int end = 0;
    if (!side.pcurve->IsClosed() || !VyrTopHealDistanceToCurveLimits(side.param, side.pcurve, run_.resolution, end)) {
      continue;
    }
    VyrCrvParam other;
    VyrTopHealGetCurveExtremityParam(side.pcurve, end == 1 ? 2 : 1, other);
    const VyrSurParam place = sides_[1 - i].pcurve->EvalSurParam(sides_[1 - i].param);
    const auto getDistance = [&](const VyrCrvParam& at) { return side.pcurve->EvalSurParam(at).DistanceTo(place); };
    if (getDistance(other) < getDistance(side.param)) side.param = other;
  }
}

// A circle along which faces touch may start and end in the vertex: the edge still turns the way it did.
void VyrTopHealLoopCorner::SnapParamByTurn(Side& side) {
  int end = 0;
  const bool isOpen = side.edge->GetStartVertex() != side.edge->GetEndVertex();
  if (!side.edge->IsCanonicalTangent() || !isOpen || !side.inputPCurve || !side.pcurve->IsClosed()) return;
  if (!VyrTopHealDistanceToCurveLimits(side.param, side.pcurve, run_.resolution, end)) return;
  const VyrMathVector before =
      side.edge->GetTangentAtVertex(healVertex_) ^ side.inputPCurve->EvalSecondDerivative(GetInputEnd(side));
  const VyrMathVector now =
      side.pcurve->EvalFirstDerivative(side.param) ^ side.pcurve->EvalSecondDerivative(side.param);
  VyrTopHealGetCurveExtremityParam(side.pcurve, before * now > 0 ? 2 : 1, side.param);
}

bool VyrTopHealLoopCorner::PassesCurveEnd(const Side& side) {
  if (!side.inputPCurve || side.inputPCurve != side.pcurve || !side.pcurve->IsClosed()) return false;
  const VyrCrvLimits limits = side.pcurve->GetLimits();
  const double turn = limits.GetHigh().GetParam() - limits.GetLow().GetParam();
  return std::abs(side.param.GetParam() - GetInputEnd(side).GetParam()) > turn / 2;
}

void VyrTopHealLoopCorner::CheckZones() {
  if (!isComputed_) ThrowBadTopology();
  VyrSurParam places[2];
  for (int i : {0, 1}) places[i] = sides_[i].pcurve->EvalSurParam(sides_[i].param);
  // P-curves may run on over a seam: whole turns make no difference.
  const VyrSurface& surface = *healFace_->GetSurface();
  const auto getTurns = [&](int direction, double from, double to) {
    const double period = surface.GetPeriod(direction);
    return period > 0 ? period * std::round((to - from) / period) : 0.0;
  };
  places[1].SetParams(places[1].GetU() + getTurns(1, places[1].GetU(), places[0].GetU()),
                      places[1].GetV() + getTurns(2, places[1].GetV(), places[0].GetV()));
  int zones[2] = {};
  for (int i : {0, 1}) VyrTopHealLocateParamOnFaceBorders(places[i], healFace_, zones[i]);
  // A gap beside a seam may have one side on it.
  isSameZone_ = zones[0] == zones[1] || surface.GetDistance(places[0], places[1]) <= GetVertexGap();
  if (!isSameZone_ && !(zones[0] & zones[1] & VyrTopHealSpherePole)) ThrowBadTopology();
}

// On a closed p-curve both ends are one place: the corner takes the end that the input edge has there.
void VyrTopHealLoopCorner::SnapParamToCurveEnd(Side& side) {
  if (!isComputed_) ThrowInvalidInput();
  int corner = 0, input = 0;
  if (!side.pcurve->IsClosed() || !VyrTopHealDistanceToCurveLimits(side.param, side.pcurve, run_.resolution, corner))
    return;
  VyrCrvParam inputEnd;
  VyrPCurve* const inputPCurve = side.edge->GetPCurveAndParamAt(1, healVertex_, inputEnd);
  if (inputPCurve != side.pcurve) return;
  if (!VyrTopHealDistanceToCurveLimits(inputEnd, inputPCurve, run_.resolution, input) || corner == input) return;
  VyrTopHealGetCurveExtremityParam(side.pcurve, input, side.param);
}

// The edge that can still change is made anew.
void VyrTopHealLoopCorner::FixFlexibleCorner(double gap, double pcurveGap) {
  if (!run_.flexibleMode || relimitationWasDone_) ThrowInvalidInput();
  struct Kind {
    bool isHealed, isTangent, isIsoparametric, isFixed;
  };
  const auto getKind = [](const VyrTopHealEdge& edge) -> Kind {
    const bool hasSpec = edge.HasExternalCurveSpec(), isFree = hasSpec && !edge.HasResCurve();
    return {!hasSpec && edge.IsHealed(), isFree && edge.IsCanonicalTangent(), isFree && edge.IsIsoparametric(),
            hasSpec || edge.IsHealed()};
  };
  const Kind kinds[2] = {getKind(*sides_[0].edge), getKind(*sides_[1].edge)};
  const auto exclude = [this](int i) { VyrGetHealContainer(this)->AddEdgeIndexToFirstList(sides_[i].edge); };
  for (int i : {0, 1}) {
    if ((kinds[i].isHealed || kinds[i].isTangent) && !kinds[1 - i].isFixed) return exclude(1 - i);
  }
  for (int i : {0, 1}) {
    if (!kinds[i].isHealed || !kinds[1 - i].isIsoparametric) continue;
    exclude(1 - i);
    if (gap > run_.resolution + pcurveGap && pcurveGap < run_.resolution) FlagIsoparametricEdge(gap);
    return;
  }
  ThrowBadTopology();
}

// The edges meet on this face. When each is also right between its own faces, the isoparametric one keeps its p-curves.
void VyrTopHealLoopCorner::FlagIsoparametricEdge(double gap) {
  double distances[2];
  for (int i : {0, 1}) {
    const Side& side = sides_[i];
    const VyrPCurve* const other = side.edge->GetHealedPCurve(side.edge->GetOtherFace(healFace_));
    if (VyrIsMissing({other})) return;
    distances[i] = GetPoint(side).DistanceTo(other->EvalPoint(side.edgeCurve->ConvertParam(side.param, other)));
  }
  const double largest = std::max(distances[0], distances[1]);
  const double allowed = run_.gapCreationTolerance;
  if (largest >= run_.resolution && !(gap > 10 * largest && allowed > 0 && allowed > largest)) return;
  for (Side& side : sides_) {
    if (side.edge->IsIsoparametric()) side.edge->SetCornerFlag();
  }
}
