#include "VyrFlatTips.h"

#include <algorithm>
#include <array>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {

// Whether an edge leads from one of its ends into the face, as seen from another border edge there.
bool LeavesInwards(const VyrFace& face, const VyrEdge& edge, const VyrVertex& from, const VyrEdge& border,
                   double tolerance) {
  constexpr std::array kRatios{0.001, 0.004, 0.016, 0.0625, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875};
  const VyrEdgeCurve *const curve = edge.GetCurve(), *const beside = border.GetCurve();
  const bool isStart = edge.GetStartVertex() == &from;
  VyrCrvParam start, end;
  edge.GetEndParams(start, end);
  for (const double ratio : kRatios) {
    VyrCrvParam at;
    at.SetParam(isStart ? ratio : 1 - ratio, start, end);
    const VyrMathPoint place = curve->EvalPoint(at);
    const VyrCrvParam foot = VyrFindFootOn(border, place);
    const VyrMathVector way = place - beside->EvalPoint(foot);
    if (way.Norm() <= tolerance) continue;
    VyrSurParam there;
    VyrMathVector normal, along;
    return face.GetSurface()->GetParam(place, there) && face.EvalNormal(there, normal) &&
           border.GetTangent(foot, along) && (normal ^ along) * way * border.GetSideInFace(&face) > 0;
  }
  return false;
}

VyrEdge* FindNext(const VyrFace& face, const VyrVertex* at, const VyrEdge* last) {
  VyrListPtrVyrCell around;
  if (at) at->GetBoundedCells(nullptr, around);
  const auto next = std::ranges::find_if(around, [&](const VyrCell* cell) {
    return cell != last && cell->GetDimension() == 1 && cell->IsBounding(&face);
  });
  return next == around.end() ? nullptr : static_cast<VyrEdge*>(*next);
}

}  // namespace

VyrFlatTips::VyrFlatTips(const VyrFace& face, VyrEdge& border, double tolerance) {
  for (VyrVertex* const corner : {border.GetStartVertex(), border.GetEndVertex()}) {
    VyrListPtrVyrCell along, vertices;
    VyrVertex* at = corner;
    VyrEdge* next = FindNext(face, at, &border);
    while (next && next != &border && !along.Locate(next) && VyrRunsAlong(*next, border, tolerance)) {
      at = next->GetStartVertex() == at ? next->GetEndVertex() : next->GetStartVertex();
      along.Append(next);
      vertices.Append(at);
      next = FindNext(face, at, next);
    }
    if (!next || next == &border || !LeavesInwards(face, *next, *at, border, tolerance / 2)) continue;
    edges_.Append(along);
    ends_.Append(vertices);
  }
}

VyrListPtrVyrCell VyrFlatTips::FindEndsOn(const VyrCell* edge) const {
  VyrListPtrVyrCell found;
  for (VyrCell* const end : ends_) {
    if (end->IsBounding(edge)) found.AppendIfAbsent(end);
  }
  return found;
}

VyrListPtrVyrCell VyrFindCommonCorners(VyrEdge& a, VyrEdge& b, double tolerance) {
  constexpr double kLeastSine = 0.1;  // of an edge across the tip
  VyrListPtrVyrCell common;
  a.GetCommonCells(&b, common, 0);
  for (VyrVertex* const vertex : {a.GetStartVertex(), a.GetEndVertex()}) {
    VyrListPtrVyrCell edges;
    if (vertex) vertex->GetBoundedCells(nullptr, edges);
    for (const VyrCell* const cell : edges) {
      if (cell == &a || cell == &b || cell->GetDimension() != 1) continue;
      const auto* const between = static_cast<const VyrEdge*>(cell);
      VyrVertex* const other =
          between->GetStartVertex() == vertex ? between->GetEndVertex() : between->GetStartVertex();
      const double room = std::max(tolerance, 2 * between->GetCurve()->GetGap());
      if (!other || !other->IsBounding(&b) || between->GetLength() >= room / kLeastSine) continue;
      const double width =
          std::min(VyrGetDistanceFrom(b, vertex->GetMathPoint()), VyrGetDistanceFrom(a, other->GetMathPoint()));
      if (width >= room) continue;
      for (VyrVertex* const end : {vertex, other}) common.AppendIfAbsent(end);
    }
  }
  return common;
}
