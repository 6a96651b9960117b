/*
 * Finds the nearest point of a wire to a place, with a tree of edge boxes to spare most
 * projections. Box i belongs to edge i + 1, since the edge list counts from 1.
 */
#include "WirePlaces.h"

#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"

WirePlaces::WirePlaces(const VyrTopology* wire) : edges_(VyrCellsOf<VyrEdge>(wire)) {
  std::vector<VyrMathBox> boxes(edges_.Size());
  for (int i = 0; i < edges_.Size(); ++i) edges_[i + 1]->GetBoundingBox(boxes[i]);
  tree_ = VyrBoxTree(boxes);
}

WirePlaces::Way WirePlaces::FindWay(const VyrMathPoint& place) const {
  Way way{place, {}};
  // No point of an edge is nearer than its box: with a best way of 2, a box at squared distance 4
  // cannot improve it.
  tree_.VisitNearestPairs(VyrBoxTree({{place, place}}), [&](int i, int, double squaredDistance) {
    if (squaredDistance >= way.length * way.length) return false;
    VyrEdge* const edge = edges_[i + 1];
    const VyrMathPoint foot = VyrGetFootOn(*edge, place);
    const double distance = place.DistanceTo(foot);
    if (distance < way.length) way = {place, foot, distance, edge};
    return true;
  });
  return way;
}
