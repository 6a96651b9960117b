#include "VyrMathSegment.h"

#include <algorithm>

double DistanceMinToSegment(const VyrMathPoint& point, const VyrMathPoint& a, const VyrMathPoint& b,
                            VyrMathPoint& nearest, double& ratio) {
  const VyrMathVector side = b - a;
  const double square = side.SquareNorm();
  ratio = square > 0 ? std::clamp((point - a) * side / square, 0.0, 1.0) : 0;
  nearest = ratio < 1 ? a + side * ratio : b;
  return point.DistanceTo(nearest);
}
