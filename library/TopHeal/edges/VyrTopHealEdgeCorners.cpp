// The ends of a heal edge: the guide points from which its curve is computed, and the end points that the loop corners
// around its vertices give it afterwards.
#include <cmath>

#include "EdgeHealingTools.h"
#include "VyrAs.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealVertex.h"

namespace {
int GetVertexTag(const VyrTopOpVertex& vertex) {
  return static_cast<int>(vertex.GetVertex()->GetTag());
}

// An edge shorter than the way of its ends may turn aside or back: its neighbours would then overlap.
bool IsTurned(const VyrMathVector& before, const VyrMathVector& after) {
  constexpr double kLeastCosine = 0.5;
  // The cosine bound of 0.5 lets the direction swing by up to 60 degrees. It is multiplied out
  // rather than divided, so a null vector gives 0 < 0 and does not count as turned; the length
  // test in SpreadCloseTargetPoints catches that case. With before (10,0,0), after (1,1,0) gives
  // 10 against 7.07 and passes, while (1,2,0) gives 10 against 11.18 and is turned.
  return before * after < kLeastCosine * before.Norm() * after.Norm();
}

}  // namespace

// ---- Loop corners

VyrTopHealEdge::PresentCurves VyrTopHealEdge::GetPresentCurves() {
  PresentCurves present;
  // The fallback is decided separately for the curve and for either pcurve, so the result may mix
  // healed and former geometry.
  present.curve = healed_.curve ? healed_.curve : edgeCurve_;
  for (int i = 0; i < 2; ++i) {
    present.pcurves[i] = healed_.pcurves[i] ? healed_.pcurves[i] : sides_[i].pcurve;
    // A pcurve is asked for at the side just while the edge is not healed. After that a missing
    // one stays null, which is why the callers test the result before they use it. Sides count
    // from 1 in GetPCurveAtSide but from 0 in sides_.
    if (!present.pcurves[i] && !healed_.isDone && sides_[i].face) present.pcurves[i] = GetPCurveAtSide(i + 1);
  }
  return present;
}

VyrTopHealLoopCorner* VyrTopHealEdge::FindCorner(VyrTopOpVertex* vertex, VyrTopOpFace* face) {
  // Null means that the vertex has no corner between this edge and its neighbour on that face;
  // callers must expect it.
  VyrTopOpLoopCorner* const corner = vertex->FindLoopCornerOnFace(this, face);
  return corner ? VyrCastToHealLoopCorner(corner) : nullptr;
}

void VyrTopHealEdge::CheckInterLoopCorners() {
  if (isExcluded_) return;
  CheckInterLoopCornerAtVertex(ends_[0].vertex);
  CheckInterLoopCornerAtVertex(ends_[1].vertex);
}

// The faces' corners must not lie farther apart than the vertex's gap: else the edge and its neighbours get new curves.
void VyrTopHealEdge::CheckInterLoopCornerAtVertex(VyrTopOpVertex* vertex) {
  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  if (!end || !end->NeedsRelimitation() || isExcluded_) return;
  if (!IsInitialized() || !IsBoundedBy(vertex)) ThrowBadTopology();
  if (run_.flexibleMode) ThrowInvalidInput();
  // A free border takes its end from the corner on side 0 alone, so there are no two corners to
  // compare.
  if (IsVanished() || IsUnsolved() || IsFreeBorder()) return;
  const PresentCurves present = GetPresentCurves();
  if (VyrIsMissing({present.curve, present.pcurves[0], present.pcurves[1]})) return;
  VyrTopHealLoopCorner* const corners[2] = {FindCorner(vertex, sides_[0].face), FindCorner(vertex, sides_[1].face)};
  if (!corners[0] || !corners[1]) return;

  VyrMathPoint points[2], images[2];
  for (int i = 0; i < 2; ++i) {
    // Either corner knows its place on its own face's pcurve. Going through the edge curve gives
    // the same place on the other face, so points and images differ by as much as the two pcurves
    // lie apart.
    VyrPCurve* const other = present.pcurves[1 - i];
    VyrCrvParam at;
    corners[i]->GetCornerPoint(present.pcurves[i], at);
    points[i] = present.pcurves[i]->EvalPoint(at);
    images[i] = other->EvalPoint(present.curve->ConvertParam(at, other));
  }
  double distance = points[0].DistanceTo(points[1]);
  // Corners that agree within the resolution end the check here, before the images are compared.
  if (distance < run_.resolution) return;
  const double ofImages = images[0].DistanceTo(images[1]);
  if (ofImages > distance + run_.resolution) {
    VyrKroOutput::GetOut() << "\nCheckInterLoopCorners: HVtx_" << GetVertexTag(*vertex) << " distRep = " << ofImages
                           << " et dist = " << distance;
  }
  // The worse of the two measures decides, so a spread that shows on just one pairing of the faces
  // still counts.
  distance = std::max(distance, ofImages);
  // The gap is computed on demand and must exist before the comparison below reads it.
  if (!end->HasGap()) end->ComputeGap(true, false);
  // With a resolution of 0.001 and a gap of 0.02, corners up to 0.03 apart are accepted; at 0.031
  // the edges are listed for new curves.
  if (distance <= 10 * run_.resolution + end->GetGap()) return;
  VyrKroOutput::GetOut() << "\nCheckInterLoopCorners: HVtx_" << GetVertexTag(*vertex) << "Rlnc pour dist = " << distance
                         << " et preciseOrigGap = " << end->GetGap();
  // Moving this edge's end also concerns the neighbour in either corner. Edges that are excluded
  // or not healed have no new curve to replace and are passed over.
  for (VyrTopHealEdge* const edge : {this, corners[0]->GetOtherEdge(this), corners[1]->GetOtherEdge(this)}) {
    if (edge && !edge->IsExcluded() && edge->IsHealed()) VyrGetHealContainer(this)->AddEdgeIndexToFirstList(edge);
  }
}

void VyrTopHealEdge::ComputeHealedPoecs_wir() {
  if (!IsInitialized() || !healed_.isDone) ThrowBadTopology();
  ComputeHealedPoec(ends_[0].vertex);
  ComputeHealedPoec(ends_[1].vertex);
}

void VyrTopHealEdge::MakeUnsolved() {
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  // An edge already recorded as unsolved is left alone, so that a failure at its second end does
  // not record it and change its state again.
  if (container->IsUnsolvedCell(GetEdge())) return;
  container->AddUnsolvedCell(GetEdge());
  container->Change(this, VyrTopHealUnsolved);
}

void VyrTopHealEdge::ComputeHealedPoec(VyrTopOpVertex* vertex) {
  if (!IsInitialized() || IsVanished() || IsUnsolved() || !vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  if (IsFreeBorder()) {
    ComputeHealedPoecOnFreeBorder(vertex);
    return;
  }
  const bool isStart = IsStartVertex(vertex);
  // Index 0 holds the start and 1 the end. This is a reference, so the assignment at the bottom
  // writes straight into the healed geometry.
  VyrPointOnEdgeCurve*& healed = healed_.poecs[!isStart];
  // An end that is already set is kept, which makes a second call harmless; the free border
  // variant may replace it instead.
  if (healed) return;
  VyrTopHealLoopCorner* const corners[2] = {FindCorner(vertex, sides_[0].face), FindCorner(vertex, sides_[1].face)};
  if (!corners[0] && !corners[1]) ThrowBadTopology();
  for (const VyrTopHealLoopCorner* const corner : corners) {
    // One corner computed by relimitation is enough to leave this end unset here.
    if (corner && corner->IsComputedByRelimitation()) return;
  }
  // A corner may be missing on one side just where the vertex touches no given geometry; the
  // called method checks that the edge and its neighbour there are both unhealed. A vertex that
  // does touch given geometry goes on with the one corner it has.
  if ((!corners[0] || !corners[1]) && !vertex->TouchesGivenGeometry()) {
    TraceCornerOfUnhealedEdge(vertex, corners[0], corners[1]);
    return;
  }
  const auto hasFailed = [](const VyrTopHealLoopCorner* corner) { return !corner || corner->HasFailed(); };
  // A missing corner counts as failed. One usable corner is enough to go on; the edge becomes
  // unsolved when neither side has one.
  if (hasFailed(corners[0]) && hasFailed(corners[1])) {
    MakeUnsolved();
    return;
  }

  // Of two corners the one that leaves the edge shorter counts.
  const PresentCurves present = GetPresentCurves();
  if (VyrIsMissing({present.curve})) return;
  // The orientation must come from the same curve that GetPresentCurves chose, since a healed
  // curve may run the other way than the former one.
  const short orientation = healed_.curve ? healed_.orientation : edgeCurveOrientation_;
  // On a curve that runs with the edge, a greater parameter shortens it at the start and a smaller
  // one at the end; orientation -1 swaps this. For corners at 2.0 and 3.5 with orientation 1, the
  // start takes 3.5 and the end takes 2.0.
  const bool wantsGreater = isStart == (orientation != -1);
  VyrPCurve* on = nullptr;
  VyrCrvParam chosen, onCurve;
  for (int i = 0; i < 2; ++i) {
    // Corners taken from the neighbours do not compete. If no corner is left, nothing is chosen
    // and the end stays unset.
    if (hasFailed(corners[i]) || corners[i]->IsTakenFromNeighbours() || VyrIsMissing({present.pcurves[i]})) continue;
    VyrCrvParam at;
    corners[i]->GetCornerPoint(present.pcurves[i], at);
    // Parameters of two different pcurves cannot be compared, so both are brought onto the edge
    // curve first.
    const VyrCrvParam place = present.curve->ConvertParam(at, present.curve);
    // On a tie the corner of the first side stays.
    if (on && (wantsGreater ? place <= onCurve : place >= onCurve)) continue;
    on = present.pcurves[i];
    chosen = at;
    onCurve = place;
  }
  if (on) healed = GetContainer()->GetFactory()->CreatePointOnEdgeCurve(present.curve, on, chosen);
}

// Gives a healed curve an end where none has been set: the point of the curve nearest to the
// vertex's average point. It does nothing if the end exists or the curve or first pcurve is
// missing.
void VyrTopHealEdge::EndBesideFormerPlace(VyrTopHealVertex* vertex) {
  VyrPointOnEdgeCurve*& healed = healed_.poecs[!IsStartVertex(vertex)];
  if (healed || !healed_.curve || VyrIsMissing({healed_.pcurves[0]})) return;
  VyrMathPoint former;
  vertex->GetAveragePoint(former);
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  VyrDistanceMinPtCrv foot(factory, nullptr, former, healed_.curve);
  foot.Run();
  VyrPCurve* const on = healed_.pcurves[0];
  // The foot is found on the edge curve, but the new point is defined on a pcurve, so its
  // parameter has to be converted first.
  healed = factory->CreatePointOnEdgeCurve(healed_.curve, on, healed_.curve->ConvertParam(foot.GetCurveParam(), on));
}

void VyrTopHealEdge::ComputeHealedPoecOnFreeBorder(VyrTopOpVertex* vertex) {
  if (!IsInitialized() || !vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  VyrTopHealLoopCorner* const corner = FindCorner(vertex, sides_[0].face);
  if (VyrIsMissing({corner})) return;
  if (corner->HasFailed()) {
    MakeUnsolved();
    return;
  }
  VyrPointOnEdgeCurve*& healed = healed_.poecs[!IsStartVertex(vertex)];
  const VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  // An end already set survives only from this level on and at a vertex with a border point. In
  // the other cases it is computed again from the corner and replaced.
  if (healed && run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R29SP1_Extrapol) && end && end->HasBorderPoint()) return;
  const PresentCurves present = GetPresentCurves();
  if (VyrIsMissing({present.curve, present.pcurves[0]})) return;
  VyrCrvParam at;
  corner->GetCornerPoint(present.pcurves[0], at);
  healed = GetContainer()->GetFactory()->CreatePointOnEdgeCurve(present.curve, present.pcurves[0], at);
}

void VyrTopHealEdge::TraceCornerOfUnhealedEdge(VyrTopOpVertex* vertex, VyrTopHealLoopCorner* first,
                                               VyrTopHealLoopCorner* second) {
  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  // The checks up to the debug test run in normal operation too and throw on a bad state; what
  // follows them merely writes a trace.
  if (!end || end->TouchesGivenGeometry()) ThrowInvalidInput();
  if (healed_.isDone) ThrowBadTopology();
  // Where a corner is missing, the neighbour on that face keeps its curve too.
  for (VyrTopOpFace* const face : {first ? nullptr : sides_[0].face, second ? nullptr : sides_[1].face}) {
    // A null stands for a side that has its corner, or that has no face, and needs no check.
    if (!face) continue;
    const VyrTopHealEdge* const neighbour = VyrCastToHealEdge(end->GetAdjacentEdgeOnFace(this, face));
    if (!neighbour || neighbour->IsHealed()) ThrowBadTopology();
  }
  if (!run_.isDebug || end->WasCreatedInState4()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (!end->HasGap()) {
    out << "\n  Pb corner sur edge non soignee pour un vertex a priori sans trou!";
  } else if (end->GetGap() > run_.resolution) {
    out << "\n  Pb corner sur edge non soignee pour un vertex a trou! gap = " << end->GetGap();
  } else {
    return;
  }
  out << "\n  tag VyrEdge   : " << static_cast<int>(GetEdge()->GetTag())
      << "\n  tag VyrVertex : " << GetVertexTag(*vertex);
}

// ---- Guide points

void VyrTopHealEdge::SetEndSurParamsFromFace(VyrTopOpVertex* vertex, VyrTopHealEdge* other) {
  if (!IsFreeBorder() || !vertex || !IsBoundedBy(vertex) || !other) ThrowInvalidInput();
  // A free border gets its guide point from the neighbour's record at the same vertex. The
  // neighbour must have one already, or nothing is set.
  VyrTopHealEndRecord* beside = nullptr;
  other->GetEndSurParams(vertex, beside);
  if (VyrIsMissing({beside})) return;
  const VyrTopOpFace* const face = GetCommonFace(other);
  if (face != other->GetFace1() && face != other->GetFace2()) ThrowInvalidInput();
  // The record keeps the values of the neighbour's first face at index 0 and of its second at
  // index 1; the comparison picks the face shared with this edge.
  const VyrSurParam& at = beside->params[face != other->GetFace1()];
  // A border has one face to follow, so both halves of its record get the same surface and the
  // same place.
  SetEndSurParams(
      vertex, std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{sides_[0].surface, sides_[0].surface, at, at}));
}

void VyrTopHealEdge::SetEndSurParamsFromTopology(VyrTopOpVertex* vertex) {
  const bool isBorder = IsFreeBorder();
  if ((isBorder && !run_.healFreeBorders) || !sides_[0].face || !sides_[1].face) ThrowBadTopology();
  // An edge between two sides of one face is accepted only as a free border, and then both sides
  // must share one surface.
  if (sides_[0].face == sides_[1].face && (!isBorder || sides_[0].surface != sides_[1].surface)) ThrowBadTopology();
  auto record = std::make_unique<VyrTopHealEndRecord>();
  record->surfaces[0] = sides_[0].surface;
  record->surfaces[1] = sides_[1].surface;
  GetParamAtSide(1, vertex, record->params[0]);
  if (isBorder) {
    // The border's second half copies the first, so that code reading either side finds the same
    // place.
    record->params[1] = record->params[0];
  } else {
    GetParamAtSide(2, vertex, record->params[1]);
  }
  SetEndSurParams(vertex, std::move(record));
}

// On a seam either side names the same place: the neighbour in the face's loop tells which one is meant.
void VyrTopHealEdge::AlignEndSurParamOnSeam(VyrTopOpVertex* vertex, VyrTopHealEndRecord* record, VyrTopOpFace* face) {
  // The vertex must be exactly one of the two ends. On an edge closed in a single vertex, start
  // and end could not be told apart.
  if (!vertex || !record || !face || IsStartVertex(vertex) == IsEndVertex(vertex)) ThrowInvalidInput();
  // Once a curve is healed, moving its guide point would no longer agree with it.
  if (healed_.curve) return;
  if (record != guides_[!IsStartVertex(vertex)].get()) ThrowInvalidInput();
  if (face != sides_[0].face && face != sides_[1].face) ThrowInvalidInput();
  VyrSurParam& param = record->params[face != sides_[0].face];
  const VyrSurface* const surface = sides_[face != sides_[0].face].surface;

  VyrTopHealEdge* const next = VyrCastToHealEdge(vertex->GetAdjacentEdgeOnFace(this, face));
  if (!next) return;
  VyrPCurve* pcurve = next->GetHealedPCurve(face);
  if (!pcurve && !next->IsScar()) pcurve = next->GetPCurveOfFace(face);
  // The seam can be read just from a straight pcurve; with another kind, or none, the parameter
  // stays as it is.
  const auto* const line = VyrAs<VyrPLine>(pcurve);
  if (!line) return;
  const VyrIsoParameter direction = line->GetIsoParameter();
  const bool isClosed =
      (direction == VyrIsoU && face->IsOfKind2Or4()) || (direction == VyrIsoV && face->IsOfKind3Or4());
  if (!isClosed) return;

  const double tolerance = std::max(run_.gapCreationTolerance, 10 * run_.resolution);
  const VyrSurLimits limits = surface->GetLimits();
  const double low = GetCoordinate(limits.GetLow(), direction), high = GetCoordinate(limits.GetHigh(), direction);
  const double present = GetCoordinate(param, direction), wanted = GetCoordinate(line->GetStart(), direction);
  // The parameter is changed when it lies at one limit and the neighbour's line at the opposite
  // one. With limits 0 and 6.28, a value of 0 beside a line at 6.28 becomes 6.28; beside a line at
  // 0 it stays.
  const bool isLow = std::abs(present - low) < tolerance;
  if (!isLow && std::abs(present - high) >= tolerance) return;
  if (std::abs(wanted - (isLow ? high : low)) >= tolerance) return;
  // Only the coordinate across the seam is written. It goes directly into the guide record, so no
  // later store is needed.
  if (direction == VyrIsoU) {
    param.SetU(wanted);
  } else {
    param.SetV(wanted);
  }
}

// ---- Short edges

void VyrTopHealEdge::SpreadCloseTargetPoints() {
  // The stored distance also marks the edge as treated. It is set before CanMoveTarget visits the
  // neighbours, so a walk that leads back to this edge stops here instead of recursing without
  // end.
  if (targetPointsDistance_ || !run_.IsAtLevel(VyrKroVersionLevel_TopHeal_AvoidInvalidElt)) return;
  if (healed_.isDone || !IsInitialized()) ThrowBadTopology();
  VyrTopHealVertex* const ends[2] = {VyrCastToHealVertex(ends_[0].vertex), VyrCastToHealVertex(ends_[1].vertex)};
  if (VyrIsMissing({ends[0], ends[1]})) return;
  VyrMathPoint places[2], targets[2];
  for (int i = 0; i < 2; ++i) {
    GetEndPointAt(ends[i], places[i]);
    // An end without target point counts with its present place.
    targets[i] = places[i];
    if (ends[i]->HasTargetPoint()) ends[i]->GetTargetPoint(targets[i]);
  }
  const VyrMathVector before = places[1] - places[0], after = targets[1] - targets[0];
  targetPointsDistance_ = after.Norm();
  // With a resolution of 0.001 the targets must lie at least 0.002 apart from the later level on,
  // and 0.0011 before it.
  const double least = run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP2_SmallEdges) ? 2 : 1.1;
  const bool isTurned = IsTurned(before, after);
  if (!isTurned && *targetPointsDistance_ >= least * run_.resolution) return;

  // The ends that can move share what the way from one to the other lacks.
  VyrMathVector missing = before - after;
  if (!isTurned) {
    // An edge that is merely too short keeps its direction and grows by four resolutions: at
    // 0.001, a length of 0.0005 becomes 0.0045.
    missing = after;
    // Points that are one leave no direction but that of the edge.
    if (missing.Normalize() == 0) missing = GetMiddleTangent();
    missing *= 4 * run_.resolution;
  }
  const bool canMove[2] = {CanMoveTarget(*ends[0]), CanMoveTarget(*ends[1])};
  if (!canMove[0] && !canMove[1]) return FreezeEnds(ends);
  // An end that moves alone has to cover the whole missing way; the signs below drive the two ends
  // apart.
  const double share = canMove[0] && canMove[1] ? 0.5 : 1.0;
  for (int i = 0; i < 2; ++i) {
    if (canMove[i]) ends[i]->SetTargetPointFromEdge(targets[i] + missing * (i == 0 ? -share : share));
  }
}

bool VyrTopHealEdge::CanMoveTarget(VyrTopHealVertex& vertex) {
  if (!vertex.IsScar() || !vertex.HasTargetPoint() || !vertex.IsLocallyFullSmooth()) return false;
  // Walks round the vertex from edge to edge until it returns here or finds no next one. The
  // neighbours are treated first, because their target distance exists only after that. One
  // neighbour with targets closer than ten resolutions holds the vertex in place.
  for (VyrTopHealEdge* edge = vertex.GetNextHealEdge(this); edge && edge != this; edge = vertex.GetNextHealEdge(edge)) {
    edge->SpreadCloseTargetPoints();
    if (edge->GetTargetPointsDistance() < 10 * run_.resolution) return false;
  }
  return true;
}

void VyrTopHealEdge::FreezeEnds(VyrTopHealVertex* const (&ends)[2]) {
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  for (VyrTopHealVertex* const end : ends) {
    // From this level on the vertex freezes by its own method; before it, the vertex and the edges
    // listed at it are changed one by one through the container.
    if (run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP3_SmallFreeze)) {
      end->Freeze();
      continue;
    }
    container->Change(end, VyrTopHealFrozen);
    VyrListPtrVyrTopHealEdge edges;
    end->GetEdges(edges);
    for (VyrTopHealEdge* const edge : edges) container->Change(edge, VyrTopHealFrozen);
  }
}

void VyrTopHealEdge::EnsureEndNewVertices() {
  if (!IsInitialized()) ThrowBadTopology();
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    // Ends that are not heal vertices give null in the cast and are skipped.
    if (VyrTopHealVertex* const end = VyrCastToHealVertex(vertex)) end->EnsureRadialOrder();
  }
}
