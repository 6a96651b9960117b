/*
 * Projects a point onto the line through a and b and clamps the ratio, so that beyond an end the
 * distance is to that end.
 */
#include "VyrMathSegment.h"

#include <algorithm>

double DistanceMinToSegment(const VyrMathPoint& point, const VyrMathPoint& a, const VyrMathPoint& b,
                            VyrMathPoint& nearest, double& ratio) {
  const VyrMathVector side = b - a;
  const double square = side.SquareNorm();
  // Equal ends would divide by 0. For a = (0, 0, 0), b = (4, 0, 0) and point (6, 3, 0), 24 / 16 =
  // 1.5 becomes 1.
  ratio = square > 0 ? std::clamp((point - a) * side / square, 0.0, 1.0) : 0;
  // Takes b itself at the end, free of rounding.
  nearest = ratio < 1 ? a + side * ratio : b;
  return point.DistanceTo(nearest);
}

double DistanceMinToSegment(const VyrMathPoint& point, const VyrMathPoint& a, const VyrMathPoint& b) {
  VyrMathPoint nearest;
  double ratio;
  return DistanceMinToSegment(point, a, b, nearest, ratio);
}

double DistanceMinToSegment(const VyrMathPoint2D& point, const VyrMathPoint2D& a, const VyrMathPoint2D& b) {
  const VyrMathVector2D side = b - a, to = point - a;
  const double square = side.SquareNorm();
  return square > 0 ? (to - side * std::clamp(to * side / square, 0.0, 1.0)).Norm() : to.Norm();
}
