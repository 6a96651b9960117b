/*
 * Answers questions about one stretch of a curve, which runs from parameter from to parameter to
 * between two nodes. Each is worked out afresh from the curve, so a piece may get new limits
 * without anything else to bring up to date.
 */
#include "VyrContactPiece.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VyrCurveFoot.h"
#include "VyrCurveLength.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrPCurve.h"

VyrMathPoint VyrContactPiece::GetMiddle() const {
  VyrCrvEvalLocal local;
  curve->EvalAt(0.5 * (from + to), 0, local);
  return local.point;
}

// On a closed piece both nodes are the same, and the place at from is returned.
VyrMathPoint VyrContactPiece::GetEnd(int node) const {
  return curve->EvalPoint({nodes[0] == node ? from : to, curve});
}

double VyrContactPiece::GetLength() const {
  return VyrGetCurveLength(*curve, from, to);
}

// The support of this side has to be a face: the cast does not check it.
VyrWayInFace VyrContactPiece::GetWay(int number) const {
  const VyrCrvLimits limits({from, curve}, {to, curve});
  return {static_cast<VyrFace*>(supports[number]), pcurves[number], curve->ConvertLimits(limits, pcurves[number])};
}

// A nearest place right at from or to counts as none, so touching at an end is not passing.
std::optional<double> VyrContactPiece::FindBeside(const VyrMathPoint& point) const {
  const double at = VyrFindNearest(*curve, point, from, to);
  return at > from && at < to ? std::optional(at) : std::nullopt;
}

bool VyrContactPiece::Passes(const VyrMathPoint& point, double room) const {
  const std::optional<double> at = FindBeside(point);
  return at && curve->EvalPoint({*at, curve}).DistanceTo(point) < room;
}

bool VyrContactPiece::StaysOnEdge(const VyrEdge& other, double room) const {
  return std::ranges::all_of(std::array{0.5, 0.0, 0.25, 0.75, 1.0}, [&](double ratio) {
    return VyrGetDistanceFrom(other, curve->EvalPoint({std::lerp(from, to, ratio), curve})) < room;
  });
}
