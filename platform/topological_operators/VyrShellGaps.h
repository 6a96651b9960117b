#pragma once
#include <functional>
#include <optional>

#include "VyrCrvParam.h"
#include "VyrForward.h"

class VyrFaceTree;

// A joined edge whose faces end apart has a curve for each of them, a gap apart. What runs over the shell ends on one
// of these curves and goes on from the other one: all operators ask here whether it only does that.

// In gaps: what crosses at so flat an angle that it is longer goes along the edge.
constexpr double kVyrLongestWayAcross = 20;

// Whether all of a way, from 0 to 1, lies in the gaps or as near to them as the tolerance.
bool VyrRunsInGaps(const VyrListPtrVyrEdge& gaps, const std::function<VyrMathPoint(double)>& way, double tolerance = 0);
// The same for the straight way between two places. Only what dips into a gap at a flat angle may be long.
bool VyrIsAcrossGaps(const VyrListPtrVyrEdge& gaps, const VyrMathPoint& from, const VyrMathPoint& to,
                     bool isFlat = false);
bool VyrIsAcrossGaps(const VyrFaceTree& shell, const VyrMathPoint& from, const VyrMathPoint& to, bool isFlat = false);
// The same for the shorter arc about a centre, up to a sixth of the circle.
bool VyrIsArcInGaps(const VyrListPtrVyrEdge& gaps, const VyrMathPoint& centre, const VyrMathPoint& from,
                    const VyrMathPoint& to);
// The edges of a face in whose gaps a place lies.
VyrListPtrVyrEdge VyrFindGapsBeside(const VyrFace* face, const VyrMathPoint& place);
// The place of a curve that lies nearest to a point, seen along a direction if there is one.
VyrCrvParam VyrFindNearestSeen(const VyrEdgeCurve& curve, const VyrCrvLimits& limits, const VyrMathPoint& point,
                               const VyrMathDirection* direction);
// Where a point comes down in the gap of a joined edge, along a direction or square to its faces: on neither of them.
struct VyrPlaceInGap {
  VyrCrvParam onEdge;
  double distance;
};
std::optional<VyrPlaceInGap> VyrFindPlaceInGap(const VyrEdge& edge, const VyrMathPoint& point,
                                               const VyrMathDirection* direction);
// Whether an image of the point on a face is one with that place: over a gap or a fold, both faces may see the point, a
// little apart. Not the image on another layer of the shell.
bool VyrIsBesidePlaceInGap(const VyrEdge& edge, const VyrPlaceInGap& place, const VyrMathPoint& point,
                           const VyrFace& face, const VyrMathPoint& image);
// How far from such a place an image may lie at most that is one with it, when the point is that high above the image
// and no gap is wider.
double VyrGetReachBesideGap(double gap, double height, const VyrTolerance& tolerance);
// How far from a place in a corner the edges around that end, on either side.
double VyrGetGapAround(const VyrVertex& corner, const VyrListPtrVyrEdge& edges, const VyrMathPoint& place);
// How far the ends of all edges around it lie from its own place.
double VyrGetWidthOf(const VyrVertex& corner);
// How far the points of a vertex lie from its own place.
double VyrGetSpreadOf(const VyrVertex& corner);
// Edges whose ends lie apart pass each other some way from their vertex, the farther the smaller the angle between
// them; their faces reach through each other as far. On each face a joined edge has an end of its own.
double VyrGetCornerReach(const VyrVertex& corner);
// The edges of the shell in whose gaps a vertex lies, also those that meet in a vertex there, and their widest gap; 0
// where there is none.
VyrListPtrVyrEdge VyrFindGapsUnder(VyrVertex* vertex, VyrBody* shell);
double VyrGetGapUnder(VyrVertex* vertex, VyrBody* shell);
