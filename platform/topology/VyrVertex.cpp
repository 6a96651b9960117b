/*
 * Places a vertex by its geometry, mostly a macro point that gathers the ends of the edges there.
 * JoinPoint and WithdrawPoint change that macro point by way of NeedOwnPoint, which puts a new one
 * in place of one that is shared, so copies keep theirs. While the vertex awaits its shape, its
 * place comes from the flat shapes, and TakeShape later builds the point from the edges it has
 * then. The methods on edges find the vertex's side first and then the point, parameter or
 * direction there.
 */
#include "VyrVertex.h"

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFlatShapes.h"
#include "VyrGeoFactory.h"
#include "VyrIsATypeOf.h"
#include "VyrIsMissing.h"
#include "VyrKroSpecialAccess.h"
#include "VyrMacroPoint.h"
#include "VyrMathBox.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTolerance.h"
#include "VyrVertexIterator.h"

namespace {
// A vertex and its copies have their macro point in common until one of them changes.
bool IsShared(const VyrMacroPoint& point) {
  return VyrKroSpecialAccess::GetUseCount(&point) > 1;
}

// The point of a vertex if that may be changed, else a macro point to take its place.
VyrMacroPoint* NeedOwnPoint(VyrPoint* point, VyrGeoFactory* factory) {
  VyrMacroPoint* const macroPoint = VyrAs<VyrMacroPoint>(point);
  if (macroPoint && !IsShared(*macroPoint)) return macroPoint;
  // A plain point or a shared macro point goes into a new one, which the caller still has to put
  // into the vertex.
  return point ? new VyrMacroPoint(*point) : factory->CreateMacroPoint();
}
}  // namespace

VyrVertex::VyrVertex(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}

void VyrVertex::LieAs(const VyrCell& original) {
  VyrCell::LieAs(original);
  // A plain point could not be added to, so it is wrapped; a vertex that awaits its shape has
  // nothing to wrap yet.
  if (!AwaitsShape() && GetPoint() && !VyrAs<VyrMacroPoint>(GetPoint())) PutGeometry(new VyrMacroPoint(*GetPoint()));
}

VyrPoint* VyrVertex::GetPoint() const {
  return static_cast<VyrPoint*>(GetGeometry());
}

void VyrVertex::SetPoint(VyrPoint* point) {
  VyrPoint* const former = GetPoint();
  // Setting the present point again must not reach the line below, which would give up a point
  // still in use.
  if (former == point || !SetGeometry(point)) return;
  if (VyrAs<VyrMacroPoint>(former) && GetFactory()) GetFactory()->GiveUp(former);
}

// The ends of the edges there, as if each had joined when it was made.
void VyrVertex::TakeShape(VyrGeoFactory& factory, VyrFlatShapes& shapes) {
  VyrListPtrVyrPoint points;
  for (const VyrUse& use : GetHolders()) {
    // Loops and other domains may hold the vertex too; only a holder that is a cell is an edge,
    // and the cast relies on that.
    if (use.holder->GetRole() != kCell) continue;
    VyrPointOnEdgeCurve *start, *end;
    static_cast<const VyrEdge*>(use.holder)->GetEndPoints(start, end);
    if (VyrPoint* const point = use.sense == 1 ? start : end) points.Append(point);
  }
  PutGeometry(shapes.NeedPoint(factory, *this, points));
}

VyrMathPoint VyrVertex::GetMathPoint() const {
  // Answered without making the shape.
  if (const VyrFlatShapes* const shapes = GetAwaitedShapes()) return shapes->GetPlace(*this);
  const VyrPoint* const point = GetPoint();
  if (!point) throw VyrTopOpIntError(15, "TopOpIntVertexWithoutPoint");
  return point->GetMathPoint();
}

// The points of a polyhedral vertex are all in one place.
bool VyrVertex::GetBoundingBox(VyrMathBox& box) const {
  if (!AwaitsShape()) {
    const VyrPoint* const point = GetPoint();
    // Without a point the answer is false and the box stays as it was.
    if (!point || !IsPolyhedral()) return point && point->GetBoundingBox(box);
  }
  const VyrMathPoint at = GetMathPoint();
  box = VyrMathBox(at, at);
  return true;
}

bool VyrVertex::HasPoint(const VyrPoint* point) const {
  const VyrMacroPoint* const macroPoint = VyrAs<VyrMacroPoint>(GetPoint());
  // Null counts as had by a vertex without a point.
  return point == GetPoint() || (macroPoint && macroPoint->IsContaining(point));
}

void VyrVertex::JoinPoint(VyrPoint* point) {
  if (!point || HasPoint(point) || !IsUsable(point)) return;
  VyrMacroPoint* const own = NeedOwnPoint(GetPoint(), GetFactory());
  // The new macro point takes its place before it grows, so the copies that share the former one
  // do not see the added point.
  if (own != GetPoint()) PutGeometry(own);
  own->AddPoint(point);
}

void VyrVertex::WithdrawPoint(VyrPoint* point, const VyrEdge* edge) {
  if (AwaitsShape()) return;  // it will ask the edges that it has then
  const VyrMacroPoint* const macroPoint = VyrAs<VyrMacroPoint>(GetPoint());
  // A frozen vertex may not part from a macro point that it shares; one that is not frozen gets
  // its own below.
  if (!macroPoint || (IsFrozen() && IsShared(*macroPoint))) return;  // the others may need it
  if (macroPoint->GetNbPoints() < 2 || !macroPoint->IsContaining(point)) return;
  for (const VyrUse& use : GetHolders()) {
    if (use.holder->GetRole() != kCell || use.holder == edge) continue;
    VyrPointOnEdgeCurve* ends[2];
    static_cast<const VyrEdge*>(use.holder)->GetEndPoints(ends[0], ends[1]);
    // Another edge still ends in this point, so it has to stay.
    if (ends[0] == point || ends[1] == point) return;
  }
  VyrMacroPoint* const own = NeedOwnPoint(GetPoint(), GetFactory());
  PutGeometry(own);
  own->RemovePoint(point);
}

// ---- On edges

short VyrVertex::GetSide(const VyrEdge* edge) const {
  if (!edge) return 2;
  const bool starts = edge->GetStartVertex() == this, ends = edge->GetEndVertex() == this;
  // Equal answers mean that the edge is closed here or does not touch the vertex; both give 2.
  return starts == ends ? 2 : starts ? 1 : -1;
}

VyrPointOnEdgeCurve* VyrVertex::GetPointOnEdge(const VyrEdge* edge, short side) const {
  if (!edge) return nullptr;
  VyrPointOnEdgeCurve *start, *end;
  edge->GetEndPoints(start, end);
  const bool starts = edge->GetStartVertex() == this, ends = edge->GetEndVertex() == this;
  // The side only matters on an edge closed here: -1 takes the end, 1 and 2 fall through to the
  // start. Otherwise the end that is here is taken, whatever side was asked for.
  if (ends && end && (side == -1 || !starts)) return end;
  if (starts && start) return start;
  // It may only lie on the edge. Other edges on the same curve have points of their own there.
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrMacroPoint* const macroPoint = VyrAs<VyrMacroPoint>(GetPoint());
  if (!curve || !macroPoint) return nullptr;
  const VyrCrvLimits limits = edge->GetLimits();
  for (VyrPoint* point = macroPoint->GetPointOn(curve); point; point = macroPoint->GetPointOn(curve, point)) {
    VyrCrvParam param;
    // A point on the same curve but outside the edge's limits belongs to another edge, so the
    // search goes on.
    if (VyrAs<VyrPointOnEdgeCurve>(point) && point->GetCrvParamOn(curve, param) &&
        limits.IsContaining(param, GetTolerance().GetResolution())) {
      return static_cast<VyrPointOnEdgeCurve*>(point);
    }
  }
  return nullptr;
}

void VyrVertex::SetPointOnEdge(VyrEdge* edge, VyrPointOnEdgeCurve* point, short side) {
  if (VyrIsMissing({edge, point})) return;
  if (side != 1 && side != -1) side = GetSide(edge);
  // The edge takes the point only if this vertex is at that end; the point joins the vertex in
  // either case.
  if ((side == -1 ? edge->GetEndVertex() : edge->GetStartVertex()) == this) edge->SetEndPoint(side, point);
  JoinPoint(point);
}

bool VyrVertex::GetParamOnEdge(const VyrEdge* edge, VyrCrvParam& param, short side) const {
  const VyrPointOnEdgeCurve* const point = GetPointOnEdge(edge, side);
  return point && point->GetCrvParamOn(edge->GetCurve(), param);
}

int VyrVertex::GetContinuity(VyrEdge* a, VyrEdge* b, double angle, double* measured, int* side) const {
  if (!a || !b) return 0;
  // An edge closed on the vertex ends here as the first one and starts as the second.
  const short sideA = GetSide(a) == 2 ? -1 : GetSide(a), sideB = GetSide(b) == 2 ? 1 : GetSide(b);
  // Set before the checks that return 0. If a ends here (-1) and b starts here (1), this gives 1;
  // if both start here, -1.
  if (side) *side = -sideA * sideB;
  if (!IsBounding(a) || !IsBounding(b) || !a->GetCurve() || !b->GetCurve()) return 0;
  const auto getWayOut = [](const VyrEdge& edge, short end, VyrMathVector& way) {
    VyrCrvParam start, stop;
    edge.GetEndParams(start, stop);
    if (!edge.GetTangent(end == 1 ? start : stop, way)) return false;
    // The tangent at an edge's end leads out of the edge, so it is turned round to leave the
    // vertex.
    way = way * end;
    return true;
  };
  VyrMathVector wayA, wayB;
  if (!getWayOut(*a, sideA, wayA) || !getWayOut(*b, sideB, wayB)) return 0;
  const double between = wayA.GetAngleTo(wayB);
  if (measured) *measured = between;
  // Two edges that go on smoothly leave in opposite directions, so the angle between them is near
  // pi. With the default limit 3.140 gives 2, as only 0.0016 is missing; a right angle gives 1.
  return VyrPI - between <= std::max(angle, GetTolerance().GetThreshold()) ? 2 : 1;
}

VyrVertexIterator* VyrVertex::CreateRadialIterator(VyrTopology* within, VyrTopData* data) {
  return IsIn(within) ? new VyrVertexIterator(this, within, data) : nullptr;
}
