#include "VyrMathAxis.h"

namespace {
// The part of a vector across a unit direction. What is at right angles already keeps its bits.
VyrMathVector Across(const VyrMathVector& vector, const VyrMathDirection& direction) {
  const double along = vector * direction;
  return std::abs(along) <= 1e-15 * vector.Norm() ? vector : vector - direction * along;
}

// The coordinate axis in which the direction is shortest, the first one on a tie.
VyrMathVector FarthestAxis(const VyrMathVector& direction) {
  const double x = std::abs(direction.GetX()), y = std::abs(direction.GetY()), z = std::abs(direction.GetZ());
  if (x <= y && x <= z) return {1, 0, 0};
  return y <= z ? VyrMathVector(0, 1, 0) : VyrMathVector(0, 0, 1);
}
}  // namespace

VyrMathAxis::VyrMathAxis(const VyrMathPoint& origin, const VyrMathVector& first, const VyrMathVector& second,
                         const VyrMathVector& third)
    : origin_(origin), third_(third.SquareNorm() > 0 ? third : first ^ second) {
  const VyrMathVector x = Across(VyrMathDirection(first), third_);
  if (first.SquareNorm() > 0 && x.Norm() > 1e-10) {
    first_ = x;
  } else {
    const VyrMathVector y = Across(VyrMathDirection(second), third_);
    first_ = second.SquareNorm() > 0 && y.Norm() > 1e-10 ? y ^ third_ : FarthestAxis(third_) ^ third_;
  }
  second_ = third_ ^ first_;
}

VyrMathAxis VyrMathAxis::FromNormal(const VyrMathPoint& origin, const VyrMathVector& third) {
  const VyrMathDirection axis(third);
  const VyrMathVector first = FarthestAxis(axis) ^ axis;
  return VyrMathAxis(origin, first, axis ^ first, axis);
}
