#include "VyrMathVector.h"

#include "VyrMathConstants.h"

namespace {
// The scalar product with a null vector may be -0, which atan2 takes for a half turn.
double AngleOf(double sine, double cosine) {
  return sine == 0 && cosine == 0 ? 0 : std::atan2(sine, cosine);
}
}  // namespace

double VyrMathVector::Normalize() {
  const double length = Norm();
  // Below this the squares have lost their digits.
  if (!(length > 1e-150)) {
    *this = VyrMathVector();
    return 0;
  }
  // A unit vector keeps its bits, so that what a record gives back is what was written.
  if (std::abs(SquareNorm() - 1) > 1e-14) *this *= 1 / length;
  return length;
}

double VyrMathVector::GetAngleTo(const VyrMathVector& other) const {
  return AngleOf((*this ^ other).Norm(), *this * other);
}

double VyrMathVector::GetAngleTo(const VyrMathVector& other, const VyrMathVector& axis) const {
  VyrMathVector unit(axis);
  unit.Normalize();
  // Only what lies across the axis turns.
  const VyrMathVector a = *this - unit * (*this * unit), b = other - unit * (other * unit);
  const double angle = AngleOf(unit * (a ^ b), a * b);
  if (angle >= 0) return angle;
  const double turned = angle + Vyr2PI;
  return turned < Vyr2PI ? turned : 0;
}

bool VyrMathVector::IsParallel(const VyrMathVector& other, double angle) const {
  if (SquareNorm() == 0 || other.SquareNorm() == 0) return false;
  const double between = GetAngleTo(other);
  return between <= angle || VyrPI - between <= angle;
}

bool VyrMathVector::IsOrthogonal(const VyrMathVector& other, double angle) const {
  if (SquareNorm() == 0 || other.SquareNorm() == 0) return true;
  return std::abs(GetAngleTo(other) - VyrPIBY2) <= angle;
}
