/*
 * Finds the foot of a point by a nearest-point search on the edge's curve, kept within the edge's
 * limits, and builds the distance and both comparison tests on it. The tests sample three inner
 * places instead of solving for an overlap, so true speaks for those samples only.
 */
#include "VyrEdgeFoot.h"

#include <algorithm>
#include <array>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"

VyrCrvParam VyrFindFootOn(const VyrEdge& edge, const VyrMathPoint& point) {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const VyrCrvLimits limits = edge.GetLimits();
  return {VyrFindNearest(curve, point, limits), &curve};
}

VyrMathPoint VyrGetFootOn(const VyrEdge& edge, const VyrMathPoint& point) {
  return edge.GetCurve()->EvalPoint(VyrFindFootOn(edge, point));
}

double VyrGetDistanceFrom(const VyrEdge& edge, const VyrMathPoint& point) {
  return VyrGetFootOn(edge, point).DistanceTo(point);
}

bool VyrRunsAlong(const VyrEdge& edge, const VyrEdge& other, double tolerance) {
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double ratio) {
    VyrCrvParam at;
    at.SetParam(ratio, edge.GetLimits());
    // Strictly less, so a tolerance of 0 gives false even for coinciding edges.
    return VyrGetDistanceFrom(other, edge.GetCurve()->EvalPoint(at)) < tolerance;
  });
}

bool VyrRunTogether(const VyrEdge& first, const VyrEdge& second, const VyrMathPoint& from, const VyrMathPoint& to,
                    double tolerance) {
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double part) {
    // From 0 to 8 along a line, the probes stand at 2, 4 and 6.
    const VyrMathPoint between = from + (to - from) * part;
    return VyrGetFootOn(first, between).DistanceTo(VyrGetFootOn(second, between)) <= tolerance;
  });
}
