#pragma once
#include "VyrBoxTree.h"
#include "VyrEdge.h"
#include "VyrMathConstants.h"
#include "VyrMathPoint.h"

// A wire, or the edges of any body, that is asked for its nearest place again and again.
class WirePlaces {
public:
  explicit WirePlaces(const VyrTopology* wire);

  struct Way {
    VyrMathPoint from, to;
    double length = VyrMathInfinite;
    VyrEdge* edge = nullptr;
  };
  // Without an edge when none is nearer than `within`.
  Way FindWay(const VyrMathPoint& place, double within = VyrMathInfinite) const;
  // All whose boxes hold the place or are as near to it, in the order of the wire.
  VyrListPtrVyrEdge FindEdges(const VyrMathPoint& place, double within) const;
  // Whether an edge of the others comes nearer than the distance, looked at in so many even steps from end to end of
  // all edges on both sides.
  bool HasNearer(const VyrTopology* others, double distance, int steps) const;

private:
  bool HasNearerPlace(const VyrListPtrVyrEdge& others, double distance, int steps) const;

  VyrListPtrVyrEdge edges_;
  VyrBoxTree tree_;
};
