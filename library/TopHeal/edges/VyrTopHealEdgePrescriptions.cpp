/*
 * Records what a caller wants done with an edge, refuses wishes that exclude one another, and
 * later turns one kind of wish into another. Wishes are kept in given_ and results in healed_, and
 * the methods test the state of one or both before they change it. The switches pass a curve
 * between the two, so that a curve computed in one pass is a given one in the next. For edges
 * beside unmoved faces, a separate path decides whether the given curve can stay, needs an end
 * point, or is given up.
 */
#include "HealReasons.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

// What a caller prescribes for an edge, what excludes what, and the changes from one kind of prescription to another.

void VyrTopHealEdge::SetInputStartPoec(VyrPointOnEdgeCurve* point) {
  if (!VyrIsMissing({point})) given_.poecs[0] = point;
}

void VyrTopHealEdge::SetInputEndPoec(VyrPointOnEdgeCurve* point) {
  if (!VyrIsMissing({point})) given_.poecs[1] = point;
}

void VyrTopHealEdge::SetCanonicalTangent() {
  Require(run_.flexibleMode && !given_.isIsoparametric && !given_.curve && !given_.vanishes);
  given_.isTangent = true;
}

void VyrTopHealEdge::SetIsoparametric() {
  Require(run_.flexibleMode && !given_.isTangent && !given_.curve && !given_.vanishes);
  given_.isIsoparametric = true;
}

void VyrTopHealEdge::SetComputeModeFree() {
  // Free and fixed qualify a given curve, so that curve has to be set first, and the two exclude
  // each other.
  Require(run_.flexibleMode && !given_.isFree && !given_.isFixed && given_.curve && !given_.vanishes);
  given_.isFree = true;
}

void VyrTopHealEdge::SetComputeModeFixed() {
  Require(run_.flexibleMode && !given_.isFree && !given_.isFixed && given_.curve && !given_.vanishes);
  given_.isFixed = true;
}

void VyrTopHealEdge::SetToVanish() {
  Require(run_.flexibleMode && !given_.isFree && !given_.isFixed && !given_.curve && !given_.vanishes);
  given_.vanishes = true;
}

void VyrTopHealEdge::SetLaydownCurve(VyrCurve* curve, const VyrCrvLimits& limits) {
  if (VyrIsMissing({curve})) return;
  Require(!given_.laydownCurve && !given_.vanishes && HasSpecialFace());
  given_.laydownCurve = curve;
  given_.laydownLimits = limits;
}

void VyrTopHealEdge::SetMergeEdge(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return;
  // Exactly one of the two edges must have vanished; a pair of vanished or of remaining edges is
  // refused.
  Require(!given_.mergeEdge && IsVanished() != edge->IsVanished());
  given_.mergeEdge = edge;
}

void VyrTopHealEdge::SetInflateInfo(VyrTopHealFace* face) {
  if (VyrIsMissing({face})) return;
  Require(run_.flexibleMode && !given_.inflatedFace);
  given_.inflatedFace = face;
}

void VyrTopHealEdge::SetStatusCode(int code) {
  // -1 stands for no code yet. The same code may come again: 4 after 4 passes, 5 after 4 does not.
  Require(run_.flexibleMode && (given_.statusCode == -1 || given_.statusCode == code));
  given_.statusCode = code;
}

void VyrTopHealEdge::SetEndCount(VyrTopOpVertex* vertex, int count) {
  Require(vertex && IsBoundedBy(vertex));
  // The negation gives 0 for the start and 1 for the end. A vertex that is both counts as the
  // start.
  given_.endCounts[!IsStartVertex(vertex)] = count;
}

void VyrTopHealEdge::SetEndForced(VyrTopOpVertex* vertex) {
  Require(run_.flexibleMode);
  // Comes first because it checks that the vertex bounds the edge.
  SetEndCount(vertex, 1);
  given_.isForced = true;
}

void VyrTopHealEdge::SetEndObject(VyrTopOpVertex* vertex, VyrTopOpVertex* newVertex) {
  if (VyrIsMissing({vertex, newVertex})) return;
  Require(IsBoundedBy(vertex));
  if (IsStartVertex(vertex)) {
    SetStartVertex(newVertex, false);
    given_.hasNewVertex[0] = true;
  } else {
    SetEndVertex(newVertex, false);
    given_.hasNewVertex[1] = true;
  }
}

// ---- Given end points

VyrPointOnEdgeCurve* VyrTopHealEdge::UpdateInputPoec(VyrTopOpVertex* vertex) {
  const bool isEnd = IsAtEnd(vertex);
  VyrPointOnEdgeCurve* const given = given_.poecs[isEnd];
  VyrPointOnEdgeCurve*& healed = healed_.poecs[isEnd];
  // A given point is taken over once. A healed point that is already there would be lost without
  // notice.
  if (!given || healed) ThrowBadTopology();
  return healed = given;
}

void VyrTopHealEdge::UpdateEndPoec(VyrTopOpVertex* vertex) {
  Require(vertex && IsBoundedBy(vertex));
  const bool isStart = IsStartVertex(vertex);
  VyrPointOnEdgeCurve*& given = given_.poecs[!isStart];
  VyrPointOnEdgeCurve*& healed = healed_.poecs[!isStart];
  Require(given && (!healed || healed == given));
  GetContainer()->GetFactory()->Remove(given);
  // Both places may hold the same point, which has just been removed, so both have to be emptied.
  given = healed = nullptr;
}

void VyrTopHealEdge::UpdateInputPoecs_CRT(VyrPointOnEdgeCurve*& start, VyrPointOnEdgeCurve*& end) {
  Require(run_.crt != 0);
  start = end = nullptr;
  if (!given_.curve) return;
  for (int i = 1; i <= GetNbFaces(); ++i) {
    // A single face with such a motion is enough to leave both results null and the healed points
    // as they are.
    if (GetFaceAt(i)->IsTransfoOfKind(0)) return;
  }
  const auto take = [](VyrPointOnEdgeCurve* given, VyrPointOnEdgeCurve*& healed, VyrTopOpVertex* vertex,
                       VyrPointOnEdgeCurve*& result) {
    if (!given || healed) return;
    healed = given;
    const VyrTopHealVertex* const healVertex = VyrCastToHealObject(vertex);
    // The point becomes the healed one in any case, but the caller hears of it just where the
    // vertex has no target point of its own.
    if (healVertex && !healVertex->HasInputTargetPoint()) result = given;
  };
  take(given_.poecs[0], healed_.poecs[0], ends_[0].vertex, start);
  take(given_.poecs[1], healed_.poecs[1], ends_[1].vertex, end);
}

void VyrTopHealEdge::ReportPoec() {
  Require(!IsNonManifold() && given_.curve && edgeCurve_ && healed_.curve && !healed_.poecs[0] && !healed_.poecs[1]);
  const bool keepsFirst = healed_.pcurves[0] && healed_.pcurves[0] == sides_[0].pcurve;
  const bool keepsSecond = healed_.pcurves[1] && healed_.pcurves[1] == sides_[1].pcurve;
  if (!keepsFirst && !keepsSecond) return VyrKronull();
  // With both p-curves kept, the reference curve decides: side 1 if it is the first p-curve, else
  // side 2. With one kept, its side is taken.
  const int side = keepsFirst && (!keepsSecond || healed_.curve->GetReferenceCurve() == sides_[0].pcurve) ? 1 : 2;
  VyrCrvParam start, end;
  VyrPCurve* const pcurve = GetPCurveAtSide(side, nullptr, &start, &end);
  if (VyrIsMissing({pcurve})) return;
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  // The input's end parameters still hold, because this p-curve went unchanged into the healed
  // curve.
  healed_.poecs[0] = factory->CreatePointOnEdgeCurve(healed_.curve, pcurve, start);
  healed_.poecs[1] = factory->CreatePointOnEdgeCurve(healed_.curve, pcurve, end);
}

// ---- From one prescription to another

void VyrTopHealEdge::ForgetIsoparametricEnds() {
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    if (VyrTopHealVertex* const end = VyrCastToHealObject(vertex)) end->ResetIsoparamCache();
  }
}

void VyrTopHealEdge::SwitchResCurveToIsopar() {
  Require(!given_.isIsoparametric);
  // Drops the given curve and the done mark but leaves healed_.curve in place. The vertex caches
  // are reset after the flag has changed, so that they are not filled again from the old state.
  DropResCurve();
  given_.isIsoparametric = true;
  ForgetIsoparametricEnds();
}

void VyrTopHealEdge::DropResCurve() {
  Require(healed_.isDone && given_.curve);
  given_.curve = nullptr;
  healed_.isDone = false;
}

void VyrTopHealEdge::SwitchIsoparToResCurve() {
  Require(healed_.curve && given_.isIsoparametric && !given_.curve);
  // Given and healed curve are now the same object, the state that ReleaseSpecsToFree and
  // CheckReplaceFrontierInput accept.
  given_.curve = healed_.curve;
  healed_.isDone = true;
  given_.isIsoparametric = false;
  ForgetIsoparametricEnds();
}

void VyrTopHealEdge::SwitchLaydownToResCurve() {
  Require(healed_.curve && given_.laydownCurve && !given_.curve);
  given_.curve = healed_.curve;
  healed_.isDone = true;
}

void VyrTopHealEdge::PreproTangentCurveRes() {
  Require(given_.curve && given_.isFree && !given_.isTangent);
  // Takes the curve out of given_ and healed_ and hands it to ReleaseLater. A tangent edge must
  // not have a given curve, as SetCanonicalTangent also demands.
  InhibitLitigiousT3D();
  healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  healed_.limits[0].reset();
  healed_.limits[1].reset();
  given_.orientation = healed_.orientation = 0;
  given_.isFree = false;
  given_.isTangent = true;
}

void VyrTopHealEdge::InhibitLitigiousT3D() {
  if (VyrIsMissing({given_.curve})) return;
  ReleaseLater(given_.curve);
  given_.curve = healed_.curve = nullptr;
}

// ---- Edges whose faces stay where they are

void VyrTopHealEdge::InitForInvarMode() {
  Require(run_.flexibleMode && (IsScar() || IsFree()));
  bool isTransformed = false;
  for (int i = 1; i <= GetNbFaces(); ++i) {
    // One flexible face is enough to leave the edge alone.
    if (GetFaceAt(i)->IsFlexible()) return;
    isTransformed = isTransformed || GetFaceAt(i)->IsTransformed();
  }
  VyrTopHealVertex* const start = VyrCastToHealObject(ends_[0].vertex);
  VyrTopHealVertex* const end = VyrCastToHealObject(ends_[1].vertex);
  if (VyrIsMissing({start, end})) return;
  const auto isMoved = [](VyrTopHealVertex* vertex) {
    return vertex->HasTransfoPoint() || vertex->HasInputTargetPoint() || vertex->IsBorderPointAway();
  };
  if (isMoved(start) || isMoved(end)) return;

  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  const bool startIsImposed = start->TouchesGivenGeometry();
  if (!startIsImposed && !end->TouchesGivenGeometry()) {
    container->Change(this, VyrTopHealInvariant);
    return ReleaseSpecsToFree();
  }
  if (!given_.curve) {
    if (!IsFree()) container->Change(this, VyrTopHealFree);
    return;
  }
  const auto isKnown = [](VyrTopHealVertex* vertex, const VyrPointOnEdgeCurve* healed) {
    // An end is known if it has a healed point, or if its vertex is ordered and all edges there
    // bring points with them.
    return healed || (vertex->IsOrdered() && vertex->AllEdgesHaveInputPoec());
  };
  const bool startIsKnown = isKnown(start, healed_.poecs[0]), endIsKnown = isKnown(end, healed_.poecs[1]);
  if (startIsKnown && endIsKnown) return;
  if (startIsKnown != endIsKnown) {
    // The end that is placed follows from what touches given geometry, not from which one is
    // known: an imposed start means that the end is placed, otherwise the start.
    PutEndOnResCurve(!startIsImposed);
  } else if (isTransformed) {
    ReleaseSpecsToFree();
  }
}

// The end keeps its place. A given curve that does not pass there is given up.
void VyrTopHealEdge::PutEndOnResCurve(bool isStart) {
  VyrCrvParam ends[2];
  GetEdge()->GetEndParams(ends[0], ends[1]);
  const std::unique_ptr<VyrInclusionPtCrv> inclusion(VyrCreateInclusion(
      GetContainer()->GetFactory(), GetSoftwareConfiguration(), edgeCurve_->EvalPoint(ends[isStart ? 0 : 1]),
      given_.curve, run_.resolution, given_.curve->GetLimits()));
  inclusion->Run();
  // No point means that the curve passes elsewhere, and several would leave the place open. In
  // both cases the given curve is released.
  if (inclusion->GetNumberOfPoints() != 1) return ReleaseSpecsToFree();
  VyrPointOnEdgeCurve* const point =
      GetContainer()->GetFactory()->CreatePointOnEdgeCurve(given_.curve, given_.curve, inclusion->GetCurveParam());
  if (!point) ThrowBadTopology();
  healed_.poecs[!isStart] = point;
  pointsToRelease_.Append(point);
}

void VyrTopHealEdge::ReleaseSpecsToFree() {
  const bool isMovedByCaller = given_.isFree && IsFreeBorder();
  if (isMovedByCaller && run_.IsAtLevel(VyrKroVersionLevel_TopHeal_MovesAreDone)) ThrowBadTopology(kBorderStays);
  // A healed curve other than the given one would be lost when the pointers are cleared, so it is
  // refused.
  Require(!healed_.curve || healed_.curve == given_.curve);
  healed_.curve = nullptr;
  healed_.poecs[0] = healed_.poecs[1] = nullptr;
  healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  given_.curve = nullptr;
  given_.poecs[0] = given_.poecs[1] = nullptr;
  if (!IsFree()) VyrGetHealContainer(this)->Change(this, VyrTopHealFree);
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    if (VyrTopHealVertex* const end = VyrCastToHealObject(vertex)) end->ResetInputPoecCache();
  }
}

void VyrTopHealEdge::CheckReplaceFrontierInput() {
  Require(!IsNonManifold() && given_.curve && healed_.curve == given_.curve && healed_.pcurves[0] &&
          healed_.pcurves[1] && edgeCurve_);
  // The comparison below needs the input p-curves, which may not have been read yet.
  ReadInputPCurves();
  Require(healed_.pcurves[0] == sides_[0].pcurve || healed_.pcurves[1] == sides_[1].pcurve);
}

void VyrTopHealEdge::ReadInputPCurves() {
  if (sides_[0].pcurve && (sides_[1].pcurve || !sides_[1].face)) return;
  ResetPCurveIterator();
  // The body is empty because the walk itself fills in the p-curves of the sides. An edge with one
  // face is complete with the first alone.
  while (NextPCurve()) {
  }
}
