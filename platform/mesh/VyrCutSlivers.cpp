#include "VyrCutSlivers.h"

#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathSegment.h"
#include "VyrPoint.h"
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

// A triangle whose long sides run together within the resolution. Close to its corners they do so anyhow.
bool IsNeedle(const VyrFace& face, const VyrEdge& base) {
  constexpr double kAroundCorners = 4;
  const double resolution = face.GetTolerance().GetResolution();
  const VyrVertex* const corner = GetTip(face, base);
  if (!corner) return false;
  const VyrMathPoint tip = corner->GetMathPoint(), start = base.GetStartVertex()->GetMathPoint(),
                     end = base.GetEndVertex()->GetMathPoint();
  if (std::min(tip.DistanceTo(start), tip.DistanceTo(end)) < kAroundCorners * resolution) return false;
  VyrMathPoint foot;
  double ratio = 0;
  return std::min(DistanceMinToSegment(start, end, tip, foot, ratio),
                  DistanceMinToSegment(end, start, tip, foot, ratio)) < resolution;
}

bool IsToGo(const VyrEdge& edge, const VyrListPtrVyrCell& faces) {
  const VyrVertex *const start = edge.GetStartVertex(), *const end = edge.GetEndVertex();
  const double resolution = edge.GetTolerance().GetResolution(), reach = VyrContactNodes::kReach * resolution;
  if (start == end || start->IsFrozen() || end->IsFrozen() || !AreOnePlace(*start, *end, reach)) return false;
  return edge.GetLength() < resolution || std::ranges::any_of(faces, [&](const VyrCell* face) {
           return IsNeedle(static_cast<const VyrFace&>(*face), edge);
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

}  // namespace

void VyrDropCutSlivers(VyrBody* body, const VyrBody& cutting, VyrTopData& data) {
  const double reach = VyrContactNodes::kReach * body->GetTolerance().GetResolution();
  VyrTopologicalOperator op(body->GetFactory(), &data, body);
  VyrListPtrVyrCell edges;
  cutting.GetAllCells(edges, 1);
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (edge->IsDeleted() || edge->GetLength() >= reach || !edge->IsIn(body)) continue;
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(body, faces);
    if (!IsToGo(*edge, faces)) continue;
    op.MergeVertices(edge->GetStartVertex(), edge->GetEndVertex());
    op.DestroyEdge(edge);
    for (VyrCell* const face : faces) Close(static_cast<VyrFace*>(face), body, op);
  }
}
