// Where an element starts and ends.
#include "VyrExtrapolWireOnShellAtVtxOpr.h"

#include <algorithm>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrExtrapolWireOnShellContext.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeodesic.h"
#include "VyrMathBox.h"
#include "VyrMathVector2D.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Only the start vertex is known here. The face, the place on it and the direction are filled in
// later by one of the methods that compute start conditions, depending on whether the wire starts
// from an edge or follows a previous operator.
VyrExtrapolWireOnShellAtVtxOpr::VyrExtrapolWireOnShellAtVtxOpr(VyrVertex* vertex, VyrShell* shell,
                                                               VyrGeoFactory* factory, VyrBody* workingBody,
                                                               VyrBody* shellBody, VyrKroJournalList* journal,
                                                               VyrExtrapolWireOnShellContext* context)
    : VyrAlgoElt(context, context->GetChainMaster()),
      factory_(factory),
      workingBody_(workingBody),
      shellBody_(shellBody),
      shell_(shell),
      journal_(journal),
      context_(context) {
  start_.vertex = vertex;
}

VyrSoftwareConfiguration* VyrExtrapolWireOnShellAtVtxOpr::GetConfiguration() const {
  return context_->GetTopologicalOperator()->GetSoftwareConfiguration();
}

// ---- What lies under the wire

namespace {

// The last one that the body holds.
template <class Cell>
Cell* FindSupport(const VyrCell* cell, const VyrBody* body) {
  // Callers rely on this: GoOnAsBeforeEdges asks for the support of an edge that may be null and
  // takes the null answer as "no face".
  if (!cell) return nullptr;
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(cell, supports, 0);
  Cell* found = nullptr;
  for (VyrCell* const support : supports) {
    if (auto* const fitting = VyrAs<Cell>(support); fitting && fitting->IsIn(body)) found = fitting;
  }
  return found;
}

}  // namespace

VyrEdge* VyrExtrapolWireOnShellAtVtxOpr::RetrieveEdgeUnderVertex(VyrVertex* vertex) const {
  return FindSupport<VyrEdge>(vertex, shellBody_);
}

VyrVertex* VyrExtrapolWireOnShellAtVtxOpr::RetrieveVertexUnderVertex(VyrVertex* vertex) const {
  return FindSupport<VyrVertex>(vertex, shellBody_);
}

// Walks one edge towards the beginning of the wire. The vertex is moved to the other end of the
// edge, and the answer is the neighbour found there. At a free end or a branch there is no single
// neighbour, so the answer is null, but the vertex has still been moved.
VyrEdge* VyrExtrapolWireOnShellAtVtxOpr::StepBack(const VyrEdge* edge, VyrVertex*& vertex) const {
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  // The comparison serves as index: if the vertex is ends[0] it gives 1 and so the other end,
  // otherwise it gives 0.
  vertex = ends[ends[0] == vertex];
  VyrListPtrVyrCell edges;
  if (vertex) vertex->GetBoundedCells(workingBody_, edges);
  // The edge itself is among the cells around the vertex and must go before counting. The list
  // counts from 1, so edges[1] is its first entry.
  edges.RemoveValue(edge);
  return edges.Size() == 1 ? static_cast<VyrEdge*>(edges[1]) : nullptr;
}

// That of the wire's edge, since the vertex may lie between several. A short edge right behind a fold may lie on both
// sides of it, and the wire comes from the other one. A wire that runs along an edge of the shell may go on in either
// face beside it; where that edge has a gap, the wire knows only one of them.
VyrFace* VyrExtrapolWireOnShellAtVtxOpr::GetSupportFace(VyrEdge* wireEdge) const {
  if (auto* const face = FindSupport<VyrFace>(wireEdge, shellBody_)) {
    // A copy, because StepBack moves the vertex that it is given, and start_ has to stay at the
    // end of the wire.
    VyrVertex* vertex = start_.vertex;
    VyrListPtrVyrCell supports, left;
    VyrTopologicalOperator::GetAllCellSupports(wireEdge, supports, 0);
    if (const VyrEdge* const before = supports.Size() > 1 ? StepBack(wireEdge, vertex) : nullptr) {
      VyrTopologicalOperator::GetAllCellSupports(before, left, 0);
    }
    // With the wire edge on faces A and B and the edge before it on A, this finds B. If there is
    // no edge before, the list stays empty and the face found first is kept.
    const auto entered = std::ranges::find_if(supports, [&](VyrCell* support) {
      return VyrAs<VyrFace>(support) && support->IsIn(shellBody_) && !left.Locate(support);
    });
    return left.Size() && entered != supports.end() ? static_cast<VyrFace*>(*entered) : face;
  }
  // No face lies under the wire edge, so it runs along an edge of the shell, or at least its end
  // vertex lies on one. The faces beside that edge are the candidates.
  const VyrEdge* along = FindSupport<VyrEdge>(wireEdge, shellBody_);
  if (!along) along = RetrieveEdgeUnderVertex(start_.vertex);
  if (!along) return nullptr;
  VyrListPtrVyrCell faces;
  along->GetBoundedCells(shellBody_, faces);
  const VyrEdgeCurve* const curve = wireEdge->GetCurve();
  for (VyrCell* const cell : faces) {
    auto* const face = static_cast<VyrFace*>(cell);
    // A curve on the surface of the face is what ComputeGeometriesAtVertex needs later; it throws
    // for a face without one.
    if (curve->GetPCurve(face->GetSurface())) return face;
  }
  return nullptr;
}

// ---- Conditions at the ends

// The direction is that of the edge, whether it starts or ends here.
void VyrExtrapolWireOnShellAtVtxOpr::ComputeGeometriesAtVertex(const VyrFace* face, VyrEdge* edge, Place& place) const {
  short orientation = 1;
  VyrEdgeCurve* const curve = edge ? edge->GetCurve(&orientation) : nullptr;
  VyrPCurve* const pcurve = curve && face ? curve->GetPCurve(face->GetSurface()) : nullptr;
  VyrCrvParam at;
  // The last test also fills the parameter that the lines below use. A null edge or a null face
  // ends here too, since then there is no curve on the surface.
  if (!pcurve || !place.vertex || !place.vertex->GetParamOnEdge(edge, at)) {
    throw VyrTopOpIntError("TopOpIntExtrapolWireOnShellInternalError_ERR_6052");
  }
  // The curve of the edge and the curve on the surface may run at different parameters, so the
  // value must be converted before anything is evaluated with it.
  const VyrCrvParam there = curve->ConvertParam(at, pcurve);
  place.param = pcurve->EvalSurParam(there);
  place.direction = pcurve->EvalFirstDerivative(there);
  // The edge may run against its curve, and the curve on the surface may do so as well. One
  // reversal turns the direction (-1 * 1 < 0), while two cancel out (-1 * -1 > 0).
  if (orientation * curve->GetOrientation(pcurve) < 0) place.direction = -place.direction;
}

// The order matters: the face must be known before the way out can be computed on it, and
// GoOnAsBeforeEdges comes last because it may replace face, place and direction. Without a
// supporting face, ComputeWayOut throws.
void VyrExtrapolWireOnShellAtVtxOpr::ComputeStartConditions(VyrEdge* wireEdge) {
  previousEdge_ = wireEdge;
  face_ = GetSupportFace(wireEdge);
  ComputeWayOut(face_, wireEdge, start_);
  GoOnAsBeforeEdges(wireEdge);
}

void VyrExtrapolWireOnShellAtVtxOpr::ComputeWayOut(const VyrFace* face, VyrEdge* edge, Place& place) const {
  ComputeGeometriesAtVertex(face, edge, place);
  // At side 1 the direction of the edge leads back into the wire, so it is turned to point out of
  // it.
  if (place.vertex->GetSide(edge) == 1) place.direction = -place.direction;
}

// A wire that ends within the resolution behind an edge of the shell lies along that edge from where it came there, and
// maybe along the next one. It goes on as it came.
void VyrExtrapolWireOnShellAtVtxOpr::GoOnAsBeforeEdges(VyrEdge* wireEdge) {
  std::vector<VyrEdge*> along;  // from the end back
  // along[i] lies between passed[i], nearer the end, and passed[i + 1], nearer the beginning. The
  // vertices are therefore always one more than the edges.
  std::vector<VyrVertex*> passed{start_.vertex};
  VyrEdge* edge = wireEdge;
  // Goes back until an edge no longer lies on an edge of the shell. That one shows how the wire
  // came; at a free end or a branch it is null instead.
  while (edge && FindSupport<VyrEdge>(edge, shellBody_)) {
    along.push_back(edge);
    VyrVertex* vertex = passed.back();
    edge = StepBack(edge, vertex);
    passed.push_back(vertex);
  }
  Place came;
  came.vertex = passed.back();
  VyrUnfoldedWay way{FindSupport<VyrFace>(edge, shellBody_), {}, {}};
  // Every early return from here on leaves the start conditions as ComputeWayOut has set them,
  // because face_ and start_ are written only at the very end.
  if (along.empty() || !way.face) return;
  ComputeWayOut(way.face, edge, came);
  way.direction = came.direction;
  VyrTopData data(GetConfiguration());
  constexpr double kReach = 1.5;  // in resolutions, with a reserve for curves that sway
  double aside = 0;
  // Runs forward again, from where the wire came to the shell edge up to its end. For three edges
  // the index takes the values 2, 1 and 0.
  for (std::size_t i = along.size(); i-- > 0;) {
    const auto* const below = FindSupport<VyrEdge>(along[i], shellBody_);
    // The next shell edge may not touch the face of the way. Then the way is unfolded around the
    // shell vertex between them, into a face that this edge does bound. Without such a vertex or
    // face the attempt is given up.
    if (!below->IsBounding(way.face)) {
      VyrVertex* const corner = RetrieveVertexUnderVertex(passed[i + 1]);
      if (!corner) return;
      const std::vector<VyrUnfoldedWay> ways = VyrUnfoldAround(corner, shell_, way, &data);
      const auto next = std::ranges::find_if(ways, [&](const auto& one) { return below->IsBounding(one.face); });
      if (next == ways.end()) return;
      way = *next;
    }
    const VyrMathVector covered = passed[i]->GetMathPoint() - passed[i + 1]->GetMathPoint();
    // The norm of the cross product over that of the direction is the distance from the straight
    // way. With (3, 0.001, 0) covered and the direction (2, 0, 0) it is 0.002 / 2 = 0.001. The
    // distances of all edges are summed, so small deviations cannot pile up unseen.
    aside += (covered ^ way.direction).Norm() / way.direction.Norm();
    // A product of zero or less means that the wire has turned away from the direction in which it
    // came.
    if (covered * way.direction <= 0 || aside > kReach * factory_->GetTolerance().GetResolution()) return;
    const VyrPCurve* const border = below->GetPCurve(way.face);
    // The vertex lies only near the shell edge. Its foot on that edge gives a place on the border
    // of the face, from which the next unfolding or the new edges can start.
    const VyrCrvParam foot = VyrFindFootOn(*below, passed[i]->GetMathPoint());
    way.place = border->EvalSurParam(below->GetCurve()->ConvertParam(foot, border));
  }
  face_ = way.face;
  start_.param = way.place;
  start_.direction = way.direction;
}

// Needs the end vertex and at least one result edge, since the last edge laid is read by its
// position, which equals the size of the list. A vertex of the shell is looked up only if no shell
// edge was found. Where line_ is set, its way at the end replaces the direction read from that
// edge.
void VyrExtrapolWireOnShellAtVtxOpr::ComputeEndConditions() {
  end_.shellEdge = RetrieveEdgeUnderVertex(end_.vertex);
  if (!end_.shellEdge) end_.shellVertex = RetrieveVertexUnderVertex(end_.vertex);
  ComputeGeometriesAtVertex(face_, resultEdges_[resultEdges_.Size()], end_);
  if (line_) end_.direction = line_->EvalWayAt(end_.vertex->GetMathPoint());
}

// ---- From face to face

void VyrExtrapolWireOnShellAtVtxOpr::Follow(VyrExtrapolWireOnShellAtVtxOpr* previous) {
  prevOperator_ = previous;
  followsBorder_ = previous->followsBorder_;
  initCellForJournal_ = previous->initCellForJournal_;
  const VyrListPtrVyrEdge& laid = previous->resultEdges_;
  previousEdge_ = laid.Size() ? laid[laid.Size()] : previous->previousEdge_;
  firstVertex_ = previous->firstVertex_ || !laid.Size() ? previous->firstVertex_ : previous->start_.vertex;
}

void VyrExtrapolWireOnShellAtVtxOpr::ComputeStartConditionsInFace(VyrExtrapolWireOnShellAtVtxOpr* previous) {
  Follow(previous);
  StartOn(previous->GetWayOut());
}

void VyrExtrapolWireOnShellAtVtxOpr::ComputeStartConditionsFromPrev(VyrExtrapolWireOnShellAtVtxOpr* previous,
                                                                    VyrEdge* over) {
  Follow(previous);
  start_.shellEdge = over;
  VyrListPtrVyrCell candidates;
  over->GetBoundedCells(shellBody_, candidates);
  // Over a seam the way leads back into the same face.
  if (over->GetSideInFace(previous->face_) != 2) candidates.RemoveValue(previous->face_);
  // The first face that accepts the way wins, and the others are not tried.
  for (VyrCell* const candidate : candidates) {
    if (CandidateForExtrapolation(static_cast<VyrFace*>(candidate), *previous, over)) return;
  }
}

void VyrExtrapolWireOnShellAtVtxOpr::ComputeStartConditionsAround(VyrExtrapolWireOnShellAtVtxOpr* previous,
                                                                  VyrVertex* corner) {
  Follow(previous);
  // Along the border the way is not unfolded; the next border edge is looked for instead.
  if (followsBorder_) return StartOnBorder(previous->end_.direction);
  VyrTopData data(GetConfiguration());
  const std::vector<VyrUnfoldedWay> ways = VyrUnfoldAround(corner, shell_, previous->GetWayOut(), &data);
  // On a fold both lead to one place. At a pointed corner they lead apart, and the wire ends.
  constexpr double kApart = 0.1;
  // Directions 0.05 apart are both tried below, whereas 0.3 apart leaves the operator without new
  // start conditions.
  if (ways.size() == 2 && ways[0].direction.GetAngleTo(ways[1].direction) > kApart) return;
  ComputeStartConditions(ways);
}

// Starts in the first face beside the border edge that FindBorderWay picks. The point where the
// way begins is a parameter of the edge's curve and is converted to the curve on that face before
// its place is read. Without an edge or a face nothing is set.
void VyrExtrapolWireOnShellAtVtxOpr::StartOnBorder(const VyrMathVector& direction) {
  const BorderWay way = FindBorderWay(direction);
  VyrListPtrVyrCell faces;
  if (way.edge) way.edge->GetBoundedCells(shellBody_, faces);
  if (!faces.Size()) return;
  auto* const face = static_cast<VyrFace*>(faces[1]);
  const VyrPCurve* const border = way.edge->GetPCurve(face);
  StartOn({face, border->EvalSurParam(way.edge->GetCurve()->ConvertParam(way.from, border)), direction});
}

// Along an edge there may be room on one side of it only.
void VyrExtrapolWireOnShellAtVtxOpr::ComputeStartConditions(const std::vector<VyrUnfoldedWay>& ways) {
  for (const VyrUnfoldedWay& way : ways) {
    if (!StartOn(way)) continue;
    // Laid only as a trial: the edges are removed again in either case, and just their number
    // decides whether this way is kept. On success face_ and start_ remain set for the real run;
    // otherwise face_ is cleared before the next way.
    const VyrListPtrVyrEdge trial = LayEdges();
    for (VyrEdge* const edge : trial) factory_->Remove(edge);
    if (trial.Size()) return;
    face_ = nullptr;
  }
}

bool VyrExtrapolWireOnShellAtVtxOpr::CandidateForExtrapolation(VyrFace* candidate,
                                                               const VyrExtrapolWireOnShellAtVtxOpr& previous,
                                                               VyrEdge* over) {
  // The candidates come from the whole body, which may hold faces outside this shell. Position 0
  // means that the face is not in it.
  if (!shell_->GetPosition(candidate)) return false;
  // The shell's own vertex is preferred as the point of crossing, but only if it bounds the edge
  // that is crossed. Otherwise the end vertex of the wire serves.
  VyrVertex* const below = RetrieveVertexUnderVertex(previous.end_.vertex);
  try {
    return StartOn(VyrUnfoldOverEdge(previous.GetWayOut(), candidate, over,
                                     below && below->IsBounding(over) ? below : previous.end_.vertex));
  } catch (const VyrError&) {
    return false;  // there is no way over this edge
  }
}

VyrUnfoldedWay VyrExtrapolWireOnShellAtVtxOpr::GetWayOut() const {
  return {face_, end_.param, end_.direction};
}

// The face must be set first, since EnterOverSeam reads its surface. That call may also move the
// start to the opposite side of a seam. If it refuses, the face is cleared, and a null face stands
// for "no start".
bool VyrExtrapolWireOnShellAtVtxOpr::StartOn(const VyrUnfoldedWay& way) {
  face_ = way.face;
  start_.param = way.place;
  start_.direction = way.direction;
  if (!EnterOverSeam(start_)) face_ = nullptr;
  return face_;
}

// Expresses the direction in steps along u and v by solving two linear equations for its
// projection onto the tangent plane. With du = (2, 0, 0), dv = (0, 4, 0) and the direction (2, 4,
// 0), a = 4, b = 0, c = 16, p = 4 and q = 16, so the determinant is 64 and the step is (1, 1).
bool VyrExtrapolWireOnShellAtVtxOpr::FindStep(const Place& from, VyrMathVector2D& step) const {
  VyrMathVector du, dv;
  face_->GetSurface()->EvalFirstDerivatives(from.param, du, dv);
  const double a = du * du, b = du * dv, c = dv * dv, p = from.direction * du, q = from.direction * dv;
  const double determinant = a * c - b * b;
  // Refuses places where one derivative vanishes or both are nearly parallel, as the division
  // would then be meaningless. Comparing with a * c makes the test independent of the scale, and
  // the negated form also catches a determinant that is not a number.
  if (std::min(du.Norm(), dv.Norm()) <= factory_->GetTolerance().GetSmallLength() ||
      !(determinant > factory_->GetTolerance().GetRelativePrecision() * a * c)) {
    return false;
  }
  step.SetCoord((p * c - q * b) / determinant, (q * a - p * b) / determinant);
  return true;
}

// At a corner of the surface a slanted direction that leaves over one of the two borders is refused.
bool VyrExtrapolWireOnShellAtVtxOpr::EnterOverSeam(Place& from) const {
  VyrMathVector2D direction;
  // Where no step can be found there is nothing to judge the crossing by, so the place is accepted
  // unchanged.
  if (!FindStep(from, direction)) return true;
  const VyrSurface& surface = *face_->GetSurface();
  const double tolerance = factory_->GetTolerance().GetParametricTolerance();
  double low[2], high[2], at[2] = {from.param.GetU(), from.param.GetV()};
  surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double step[2] = {direction.GetX(), direction.GetY()};
  bool isAtCorner = true, isSlanted = true, leaves[2];
  for (const int k : {0, 1}) {
    const bool grows = step[k] > tolerance * direction.Norm(), shrinks = step[k] < -tolerance * direction.Norm();
    // Directions count from 1 in the surface. For limits 0 to 6 and period 6, a parameter of 7 is
    // brought back to 1, and -1 becomes 5.
    const double period = surface.GetPeriod(k + 1);
    // An edge may run on over a seam.
    if (period > 0 && (at[k] < low[k] || at[k] > high[k])) at[k] -= period * std::floor((at[k] - low[k]) / period);
    bool isLow = std::abs(at[k] - low[k]) < tolerance, isHigh = std::abs(at[k] - high[k]) < tolerance;
    if (period > 0 && ((isLow && shrinks) || (isHigh && grows))) {
      // On a seam, the way continues from the opposite limit: at 6 and growing, the place becomes
      // 0. The flags are swapped with it, so that the way now counts as entering at the low limit
      // and not as leaving at the high one.
      at[k] = isLow ? high[k] : low[k];
      std::swap(isLow, isHigh);
    }
    isAtCorner = isAtCorner && (isLow || isHigh);
    isSlanted = isSlanted && (grows || shrinks);
    leaves[k] = (isLow && shrinks) || (isHigh && grows);
  }
  from.param.SetParams(at[0], at[1]);
  // Refuses only if all three hold: the place is a corner, the step moves in both u and v, and
  // exactly one of them leaves the surface.
  return !isAtCorner || !isSlanted || leaves[0] == leaves[1];
}

bool VyrExtrapolWireOnShellAtVtxOpr::PassesFirstVertex(const VyrEdge* edge) const {
  if (!firstVertex_) return false;
  const VyrMathPoint start = firstVertex_->GetMathPoint();
  const double resolution = factory_->GetTolerance().GetResolution();
  // Beside a corner of the shell the first edges may be hardly longer than that.
  constexpr double kNotGone = 5;
  // With a resolution of 0.001, an edge that starts less than 0.005 from the first vertex is not
  // tested, because the wire has not yet got away from it.
  if (start_.vertex && start_.vertex->GetMathPoint().DistanceTo(start) < kNotGone * resolution) return false;
  VyrMathBox box;
  // The box is a cheap test that spares most edges the distance computation. An edge without a box
  // counts as not passing.
  if (!edge->GetBoundingBox(box) || !box.IsContaining(start, resolution)) return false;
  const std::unique_ptr<VyrDistanceMinPtCrv> distance(
      VyrCreateDistanceMinLim(factory_, GetConfiguration(), start, edge->GetCurve(), edge->GetLimits()));
  return distance->GetDistance() < resolution;
}
