#include "VyrCutSlivers.h"

#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeChain.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgeOnSurface.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrMathSegment.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSubstitution.h"
#include "VyrTolerance.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// Where all points of two vertices are one place: short edges in a row must not draw in more than that.
bool AreOnePlace(const VyrVertex& a, const VyrVertex& b, double reach) {
  for (const VyrVertex* const one : {&a, &b}) {
    for (const VyrVertex* const other : {&a, &b}) {
      for (int i = 1; i <= one->GetPoint()->GetNbPoints(); ++i) {
        for (int k = 1; k <= other->GetPoint()->GetNbPoints(); ++k) {
          const VyrMathPoint place = other->GetPoint()->GetPoint(k)->GetMathPoint();
          if (one->GetPoint()->GetPoint(i)->GetMathPoint().DistanceTo(place) >= reach) return false;
        }
      }
    }
  }
  return true;
}

// The corner across from an edge of a triangle; null for other faces.
const VyrVertex* GetTip(const VyrFace& face, const VyrEdge& base) {
  VyrListPtrVyrCell edges, corners;
  face.GetAllCells(edges, 1);
  face.GetAllCells(corners, 0);
  if (edges.Size() != 3 || corners.Size() != 3 || face.GetNbDomains() != 1) return nullptr;
  const auto* const tip = std::ranges::find_if(corners, [&](VyrCell* corner) { return !corner->IsBounding(&base); });
  return tip == corners.end() ? nullptr : static_cast<const VyrVertex*>(*tip);
}

// A triangle whose long sides run together: places that are each within the resolution of where they should be may lie
// twice as far apart. Close to its corners they do so anyhow.
bool IsNeedle(const VyrFace& face, const VyrEdge& base) {
  constexpr double kAroundCorners = 4, kTogether = 2;
  const double resolution = face.GetTolerance().GetResolution();
  const VyrVertex* const corner = GetTip(face, base);
  if (!corner) return false;
  const VyrMathPoint tip = corner->GetMathPoint(), start = base.GetStartVertex()->GetMathPoint(),
                     end = base.GetEndVertex()->GetMathPoint();
  if (std::min(tip.DistanceTo(start), tip.DistanceTo(end)) < kAroundCorners * resolution) return false;
  VyrMathPoint foot;
  double ratio = 0;
  return std::min(DistanceMinToSegment(start, end, tip, foot, ratio),
                  DistanceMinToSegment(end, start, tip, foot, ratio)) < kTogether * resolution;
}

bool IsToGo(const VyrEdge& edge, const VyrListPtrVyrCell& faces) {
  const VyrVertex *const start = edge.GetStartVertex(), *const end = edge.GetEndVertex();
  const double resolution = edge.GetTolerance().GetResolution(), reach = VyrContactNodes::kReach * resolution;
  if (start == end || start->IsFrozen() || end->IsFrozen() || !AreOnePlace(*start, *end, reach)) return false;
  return edge.GetLength() < resolution || std::ranges::any_of(faces, [&](const VyrCell* face) {
           return IsNeedle(static_cast<const VyrFace&>(*face), edge);
         });
}

VyrListPtrVyrCell GetFacesAround(const VyrVertex& corner, const VyrVertex& without, const VyrBody& body) {
  VyrListPtrVyrCell edges, around, faces;
  corner.GetBoundedCells(&body, edges);
  for (const VyrCell* const edge : edges) edge->GetBoundedCells(&body, around);
  for (VyrCell* const face : around) {
    if (!without.IsBounding(face)) faces.AppendIfAbsent(face);
  }
  return faces;
}

// Three sides are the fewest that a pointed tip can have: with one place for both ends of an edge across it two of them
// would have the same corners, and lie on each other.
bool HoldsFacesApart(const VyrEdge& edge, const VyrBody& body) {
  const VyrVertex *const start = edge.GetStartVertex(), *const end = edge.GetEndVertex();
  const VyrListPtrVyrCell others = GetFacesAround(*end, *start, body);
  return std::ranges::any_of(GetFacesAround(*start, *end, body), [&](const VyrCell* face) {
    VyrListPtrVyrCell corners;
    face->GetAllCells(corners, 0);
    return std::ranges::any_of(others, [&](const VyrCell* other) {
      VyrListPtrVyrCell beyond;
      other->GetAllCells(beyond, 0);
      return beyond.Size() == corners.Size() &&
             std::ranges::all_of(corners, [&](VyrCell* corner) { return corner == start || beyond.Locate(corner); });
    });
  });
}

// A triangle of which one side has gone is a line.
void Close(VyrFace* face, VyrBody* body, VyrTopologicalOperator& op) {
  VyrListPtrVyrCell sides;
  face->GetAllCells(sides, 1);
  if (sides.Size() != 2 || face->GetNbDomains() != 1) return;
  auto *const kept = static_cast<VyrEdge*>(sides[1]), *const other = static_cast<VyrEdge*>(sides[2]);
  const int isReversed = kept->GetStartVertex() != other->GetStartVertex();
  // First they get one curve, then they become one.
  if (kept->GetCurve() != other->GetCurve()) op.MergeEdges(kept, other, isReversed);
  op.MergeEdges(kept, other, isReversed);
  while (VyrDomain* const shell = face->GetBoundedDomain(body)) shell->RemoveCell(face);
  op.RemoveCell(face);
}

// The side of a triangle on which its other corner lies; null for other faces.
VyrEdge* FindFlatSide(const VyrFace& face) {
  VyrListPtrVyrCell sides;
  face.GetAllCells(sides, 1);
  if (sides.Size() != 3) return nullptr;
  const auto getLength = [](const VyrCell* side) { return static_cast<const VyrEdge*>(side)->GetLength(); };
  auto* const longest = static_cast<VyrEdge*>(*std::ranges::max_element(sides, {}, getLength));
  const VyrVertex* const tip = GetTip(face, *longest);
  if (!tip) return nullptr;
  const double distance = DistanceMinToSegment(tip->GetMathPoint(), longest->GetStartVertex()->GetMathPoint(),
                                               longest->GetEndVertex()->GetMathPoint());
  return distance < face.GetTolerance().GetResolution() ? longest : nullptr;
}

// The faces beyond the long side must not have the other corner already.
void DropIfFlat(VyrFace* face, VyrBody* body, VyrTopData& data) {
  VyrEdge* const side = FindFlatSide(*face);
  if (!side || side->IsFrozen()) return;
  VyrListPtrVyrCell beyond, sides;
  side->GetBoundedCells(body, beyond);
  beyond.Remove(face);
  const VyrVertex* const tip = GetTip(*face, *side);
  if (!beyond.Size() || std::ranges::any_of(beyond, [&](const VyrCell* other) { return tip->IsBounding(other); }))
    return;

  face->GetAllCells(sides, 1);
  sides.Remove(side);
  if (!side->GetStartVertex()->IsBounding(sides[1])) std::swap(sides[1], sides[2]);
  VyrEdgeChain chain;
  for (VyrCell* const next : sides) chain.edges.Append(static_cast<VyrEdge*>(next));
  chain.senses = {chain.edges[1]->GetEndVertex() == tip ? 1 : -1, chain.edges[2]->GetStartVertex() == tip ? 1 : -1};
  VyrLayOnFaces(chain.edges, beyond);
  while (VyrDomain* const shell = face->GetBoundedDomain(body)) shell->RemoveCell(face);
  VyrTopologicalOperator(body->GetFactory(), &data, body).RemoveCell(face);
  VyrSubstitution(body, data.GetJournal()).ReplaceEdge(side, chain);
}

// The ends of the curve may lie some way from the vertices.
bool HaveBothPartsALength(const VyrEdge& edge, const VyrCrvParam& stop) {
  VyrCrvParam start, end;
  edge.GetEndParams(start, end);
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const VyrMathPoint place = curve.EvalPoint(stop);
  return std::min(place.DistanceTo(curve.EvalPoint(start)), place.DistanceTo(curve.EvalPoint(end))) >=
         edge.GetTolerance().GetResolution();
}

// Where the next side of a face runs along a cut edge, the face ends in a tip without width. The edge goes by the
// corner at the end of that from then on, and the tip is gone.
bool CutTip(VyrEdge* edge, VyrFace* face, VyrVertex* tip, VyrBody* body, VyrTopData& data) {
  VyrListPtrVyrCell sides, around, beyond, corners;
  tip->GetBoundedCells(face, around);
  around.Remove(edge);
  if (around.Size() != 1) return false;
  auto* const next = static_cast<VyrEdge*>(around[1]);
  const bool isForwards = next->GetStartVertex() == tip, isAtStart = edge->GetStartVertex() == tip;
  VyrVertex* const corner = isForwards ? next->GetEndVertex() : next->GetStartVertex();
  const VyrMathPoint place = corner->GetMathPoint();
  const VyrVertex* const end = isAtStart ? edge->GetEndVertex() : edge->GetStartVertex();
  const double resolution = face->GetTolerance().GetResolution(),
               fromEnds = std::min(place.DistanceTo(tip->GetMathPoint()), place.DistanceTo(end->GetMathPoint()));
  VyrPCurve* const line = edge->GetPCurve(face);
  if (fromEnds < resolution || !line) return false;
  // Each face has the edge where its own cut lies.
  const VyrEdgeOnSurface there(edge, line);
  VyrMathPoint foot;
  double ratio = 0;
  if (DistanceMinToSegment(place, there.EvalPoint(0), there.EvalPoint(1), foot, ratio) >= resolution) return false;
  if (ratio <= 0 || ratio >= 1) return false;  // the next side goes on beyond the tip
  const VyrCrvParam at = VyrFindFootOn(*edge, place);
  if (!HaveBothPartsALength(*edge, at)) return false;
  face->GetAllCells(sides, 1);
  edge->GetBoundedCells(body, beyond);
  beyond.Remove(face);
  if (sides.Size() <= 3 || beyond.Size() != 1) return false;
  beyond[1]->GetAllCells(corners, 0);
  if (corners.Locate(corner)) return false;

  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrSubstitution substitution(body, data.GetJournal());
  VyrPointOnEdgeCurve* const stop = body->GetFactory()->CreatePointOnEdgeCurve(curve, curve, at);
  const VyrEdgeChain parts = substitution.SplitEdge(edge, {{corner, stop}});
  VyrEdgeChain along;
  along.edges.Append(next);
  along.senses.Append(isForwards == isAtStart ? 1 : -1);
  VyrLayOnFaces(along.edges, beyond);
  substitution.ReplaceEdge(parts.edges[isAtStart ? 1 : 2], along);
  for (int i = 1; i <= face->GetNbDomains(); ++i) face->GetDomain(i)->RemoveCell(next);
  return true;
}

void CutTips(VyrEdge* edge, VyrBody* body, VyrTopData& data) {
  VyrListPtrVyrCell faces;
  if (!edge->IsFrozen()) edge->GetBoundedCells(body, faces);
  for (VyrCell* const face : faces) {
    for (VyrVertex* const tip : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (CutTip(edge, static_cast<VyrFace*>(face), tip, body, data)) return;
    }
  }
}

// The journal tells of the vertex that goes only if it knows where that comes from.
bool HasOrigins(VyrVertex* vertex, const VyrTopData& data) {
  VyrListPtrVyrGeometry origins;
  if (data.GetJournal()) data.GetJournal()->FindFirsts(vertex, origins, 1);
  return origins.Size() > 0;
}

}  // namespace

void VyrDropCutSlivers(VyrBody* body, const VyrBody& cutting, VyrTopData& data) {
  const double reach = VyrContactNodes::kReach * body->GetTolerance().GetResolution();
  VyrTopData silent(data.GetSoftwareConfiguration());
  VyrTopologicalOperator op(body->GetFactory(), &data, body), silentOp(body->GetFactory(), &silent, body);
  VyrListPtrVyrCell edges;
  cutting.GetAllCells(edges, 1);
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (edge->IsDeleted() || edge->GetLength() >= reach || !edge->IsIn(body)) continue;
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(body, faces);
    if (!IsToGo(*edge, faces) || HoldsFacesApart(*edge, *body)) continue;
    const bool isKnown = HasOrigins(edge->GetEndVertex(), data);
    (isKnown ? op : silentOp).MergeVertices(edge->GetStartVertex(), edge->GetEndVertex());
    op.DestroyEdge(edge);
    for (VyrCell* const face : faces) Close(static_cast<VyrFace*>(face), body, op);
  }
  VyrCellHashTable beside;
  for (VyrCell* const edge : edges) {
    if (edge->IsDeleted() || !edge->IsIn(body)) continue;
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(body, faces);
    for (VyrCell* const face : faces) beside.Insert(face);
  }
  for (VyrCell* const face : beside) DropIfFlat(static_cast<VyrFace*>(face), body, data);
  for (VyrCell* const edge : edges) {
    if (!edge->IsDeleted() && edge->IsIn(body)) CutTips(static_cast<VyrEdge*>(edge), body, data);
  }
}
