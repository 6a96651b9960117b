/*
 * Answers nearest-place questions about a fixed set of edges by keeping their bounding boxes in a
 * tree, so that an exact foot is computed only on edges whose box may still beat the best found.
 */
#include "WirePlaces.h"

#include <algorithm>

#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"

WirePlaces::WirePlaces(const VyrTopology* wire) : edges_(VyrCellsOf<VyrEdge>(wire)) {
  std::vector<VyrMathBox> boxes(edges_.Size());
  // The tree counts from 0 and the edge list from 1, so box i belongs to edge i + 1 here and in
  // the searches.
  for (int i = 0; i < edges_.Size(); ++i) edges_[i + 1]->GetBoundingBox(boxes[i]);
  tree_ = VyrBoxTree(boxes);
}

WirePlaces::Way WirePlaces::FindWay(const VyrMathPoint& place, double within) const {
  Way way{place, {}, within};
  tree_.VisitNearest(place, [&](int i, double squaredDistance) {
    // A box as far away as the best foot cannot hold a nearer one, so false ends the visit.
    if (squaredDistance >= way.length * way.length) return false;
    VyrEdge* const edge = edges_[i + 1];
    const VyrMathPoint foot = VyrGetFootOn(*edge, place);
    const double distance = place.DistanceTo(foot);
    if (distance < way.length) way = {place, foot, distance, edge};
    return true;
  });
  return way;
}

VyrListPtrVyrEdge WirePlaces::FindEdges(const VyrMathPoint& place, double within) const {
  VyrListPtrVyrEdge found;
  for (const int i : tree_.Find(VyrMathBox(place, place), within)) found.Append(edges_[i + 1]);
  return found;
}

bool WirePlaces::HasNearer(const VyrTopology* others, double distance, int steps) const {
  const WirePlaces lines(others);
  // Samples of a long edge can step over a short one, but the short one's own samples still meet
  // it.
  return HasNearerPlace(lines.edges_, distance, steps) || lines.HasNearerPlace(edges_, distance, steps);
}

bool WirePlaces::HasNearerPlace(const VyrListPtrVyrEdge& others, double distance, int steps) const {
  return std::ranges::any_of(others, [&](const VyrEdge* edge) {
    for (int i = 0; i <= steps; ++i) {
      VyrCrvParam at;
      at.SetParam(static_cast<double>(i) / steps, edge->GetLimits());
      if (FindWay(edge->GetCurve()->EvalPoint(at), distance).edge) return true;
    }
    return false;
  });
}
