#pragma once
#include <unordered_map>

#include "VyrForward.h"
#include "VyrMathDirection.h"
#include "VyrMathPoint.h"
#include "VyrSight.h"

// Facets that stand for a round face where it is seen edge-on, along a direction: a wall, or the outline of a ball.
// They lean a little by turns this way and that, as the corners of their borders come, and a line that is seen along
// the direction zigzags over them.
class VyrEdgeOnFacets {
public:
  VyrEdgeOnFacets(VyrBody* body, const VyrMathDirection& direction) : body_(body), direction_(direction) {}

  // None on a wall, which ends at an edge. At an outline the round face goes on both ways.
  VyrSight GetSight(VyrFace* facet);

private:
  VyrSight FindSight(VyrFace* facet) const;
  VyrFace* GetFacetBehind(const VyrEdge& fold, const VyrFace* facet) const;
  bool IsSteep(const VyrFace& facet) const;
  bool HasTurnedNeighbour(VyrFace& facet) const;
  bool EndsSharply(VyrFace* facet, VyrMathVector way) const;

  VyrBody* body_;
  VyrMathDirection direction_;
  std::unordered_map<const VyrFace*, VyrSight> known_;  // only looked up
};

// Whether the two facets at an edge may stand for one smooth face.
bool VyrIsRoundFold(const VyrEdge& fold, VyrBody* body);
