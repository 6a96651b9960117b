/*
 * Finds where a guide ends, with its vertex, place and tangent, and computes from two such ends
 * the corner at which their tangents would meet.
 */
#include "GuideEnds.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrParallelUtili.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrWire.h"

GuideEnd::GuideEnd(const VyrBody* guide, int side) : wire(VyrAs<VyrWire>(guide ? guide->GetDomain(1) : nullptr)) {
  if (!wire) return;
  // Side 0 means the last vertex, side 1 the first: 3 cells give positions 3 and 0.
  const int position = side ? 0 : wire->GetNbCells();
  vertex = wire->GetVertex(position);
  VyrPointOnEdgeCurve* point = nullptr;
  ComputePoecAndTangent(wire, position, side, point, tangent);
  if (point) place = point->GetMathPoint();
  isFound = point != nullptr;
}

std::optional<VyrMathPoint> FindCorner(const GuideEnd (&ends)[2]) {
  constexpr double kParallel = 0.01, kFarthest = 2;  // in ways over the gap
  const VyrMathVector way = ends[1].place - ends[0].place;
  const double between = ends[0].tangent * ends[1].tangent, first = way * ends[0].tangent,
               second = way * ends[1].tangent;
  // For unit tangents this is the squared sine of their angle, so 0.01 means just under 6 degrees.
  // Parallel tangents divide by zero below, but the test on the determinant comes before any use.
  const double determinant = 1 - between * between;
  const double ahead = (first - between * second) / determinant, back = (second - between * first) / determinant;
  const double farthest = kFarthest * way.Norm();
  if (determinant < kParallel || std::max(std::abs(ahead), std::abs(back)) > farthest) return std::nullopt;
  const VyrMathPoint corner = ends[0].place + ends[0].tangent * ahead;
  return corner + (ends[1].place - ends[1].tangent * back - corner) * 0.5;
}
