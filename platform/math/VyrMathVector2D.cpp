/*
 * Normalizes plane vectors and measures the unsigned angle between them from cross and dot
 * product; a tiny or NaN length becomes the null vector.
 */
#include "VyrMathVector2D.h"

double VyrMathVector2D::Normalize() {
  const double length = Norm();
  if (!(length > 1e-150)) {
    *this = VyrMathVector2D();
    return 0;
  }
  if (std::abs(SquareNorm() - 1) > 1e-14) *this = *this * (1 / length);
  return length;
}

double VyrMathVector2D::GetAngleTo(const VyrMathVector2D& other) const {
  if (SquareNorm() == 0 || other.SquareNorm() == 0) return 0;
  return std::atan2(std::abs(*this ^ other), *this * other);
}
