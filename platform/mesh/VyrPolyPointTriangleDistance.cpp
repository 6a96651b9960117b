#include "VyrPolyPointTriangleDistance.h"

#include "VyrStatus.h"

// The foot lies at a corner, on a side or inside. Each corner and side owns the points that see it straight ahead; the
// scalar products with the two sides from p0, taken at each corner, tell which one owns the point.
int VyrPolyPointTriangleDistance::Run(const VyrMathPoint& point, const VyrMathPoint& p0, const VyrMathPoint& p1,
                                      const VyrMathPoint& p2) {
  const VyrMathVector side1 = p1 - p0, side2 = p2 - p0;
  const double longest = std::max({side1.Norm(), side2.Norm(), p1.DistanceTo(p2)});
  const double doubleArea = (side1 ^ side2).Norm();
  if (!(longest > resolution_) || !(doubleArea > lengthTolerance_ * longest)) return E_FAIL;

  const double d1 = side1 * (point - p0), d2 = side2 * (point - p0);
  const double d3 = side1 * (point - p1), d4 = side2 * (point - p1);
  const double d5 = side1 * (point - p2), d6 = side2 * (point - p2);
  // Weights of the three corners times the squared double area.
  const double w0 = d3 * d6 - d5 * d4, w1 = d5 * d2 - d1 * d6, w2 = d1 * d4 - d3 * d2;

  if (d1 <= 0 && d2 <= 0) {
    a_ = 0, b_ = 0;
  } else if (d3 >= 0 && d4 <= d3) {
    a_ = 1, b_ = 0;
  } else if (d6 >= 0 && d5 <= d6) {
    a_ = 0, b_ = 1;
  } else if (w2 <= 0 && d1 >= 0 && d3 <= 0) {
    a_ = d1 / (d1 - d3), b_ = 0;
  } else if (w1 <= 0 && d2 >= 0 && d6 <= 0) {
    a_ = 0, b_ = d2 / (d2 - d6);
  } else if (w0 <= 0 && d4 >= d3 && d5 >= d6) {
    b_ = (d4 - d3) / ((d4 - d3) + (d5 - d6)), a_ = 1 - b_;
  } else {
    a_ = w1 / (w0 + w1 + w2), b_ = w2 / (w0 + w1 + w2);
  }
  closest_ = a_ == 1 ? p1 : b_ == 1 ? p2 : p0 + side1 * a_ + side2 * b_;
  squaredDistance_ = point.SquareDistanceTo(closest_);
  return S_OK;
}
