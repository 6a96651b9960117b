/*
 * Sets up a line from any vector and finds the closest points of two lines.
 */
#include "VyrMathLine.h"

#include "VyrTolerance.h"

void VyrMathLine::Set(const VyrMathPoint& origin, const VyrMathVector& direction) {
  VyrMathVector unit(direction);
  const double length = unit.Normalize();
  origin_ = origin;
  // A null vector becomes (1, 0, 0) here while the scale is 0, so Eval answers the origin for
  // every t.
  direction_ = unit;
  // A unit vector gives exactly 1.
  scale_ = unit == direction && length > 0 ? 1 : length;
}

double VyrMathLine::DistanceTo(const VyrMathLine& other, double& t0, double& t1, int& diagnostic) const {
  const VyrMathVector between = other.origin_ - origin_;
  const VyrMathVector cross = direction_ ^ other.direction_;
  const double squareSine = cross.SquareNorm();
  if (squareSine <= VyrGetDefaultTolerance().GetRelativePrecision()) {
    diagnostic = 0;
    t0 = 0;
    t1 = other.GetParam(origin_);
  } else {
    diagnostic = 1;
    // Dividing by the squared sine gives a length along the line, dividing by the scale a
    // parameter: length 6 at scale 2 is 3.
    t0 = scale_ > 0 ? (between ^ other.direction_) * cross / (squareSine * scale_) : 0;
    t1 = other.scale_ > 0 ? (between ^ direction_) * cross / (squareSine * other.scale_) : 0;
  }
  return Eval(t0).DistanceTo(other.Eval(t1));
}
