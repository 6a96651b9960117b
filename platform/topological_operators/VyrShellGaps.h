#pragma once
#include <optional>

#include "VyrCrvParam.h"
#include "VyrForward.h"

// A joined edge whose faces end apart has a curve for each of them, a gap apart. What runs over the shell ends on one
// of these curves and goes on from the other one: all operators ask here whether it only does that.

// In gaps: what crosses at so flat an angle that it is longer goes along the edge.
constexpr double kVyrLongestWayAcross = 20;

// Whether all between two places lies in the gaps. Only what dips into one at a flat angle may be long.
bool VyrIsAcrossGaps(const VyrListPtrVyrEdge& gaps, const VyrMathPoint& from, const VyrMathPoint& to,
                     bool isFlat = false);
// Where a point comes down in the gap of a joined edge, along a direction or square to its faces: on neither of them.
struct VyrPlaceInGap {
  VyrCrvParam onEdge;
  double distance;
};
std::optional<VyrPlaceInGap> VyrFindPlaceInGap(const VyrEdge& edge, const VyrMathPoint& point,
                                               const VyrMathDirection* direction);
// The widest gap of the edges of the shell that meet under a vertex; 0 where there is none.
double VyrGetGapUnder(VyrVertex* vertex, VyrBody* shell);
