/*
 * Moves a point and its direction along a great circle, in sphere parameters scaled by the radius
 * to lengths.
 */
#include "VyrGreatCircle.h"

#include <cmath>

#include "VyrMathVector.h"

bool VyrGoAlongGreatCircle(double radius, double length, VyrMathPoint2D& at, VyrMathVector2D& way) {
  // On a sphere of radius 1 whose first meridian runs through the start.
  const double up = std::sin(at.GetY() / radius), out = std::cos(at.GetY() / radius);
  // With radius 2, going π from (0, 0) along (1, 0) turns start into (0, 1, 0), so at becomes (π,
  // 0).
  const VyrMathVector start(out, 0, up), ahead(-up * way.GetY(), out * way.GetX(), out * way.GetY());
  const double cosine = std::cos(length / radius), sine = std::sin(length / radius);
  const VyrMathVector end = start * cosine + ahead * sine, beyond = ahead * cosine - start * sine;
  const double x = end.GetX(), y = end.GetY(), z = end.GetZ(), toAxis = std::hypot(x, y);
  // On the axis east is undefined; at and way stay unchanged.
  if (toAxis == 0) return false;
  const VyrMathVector east(-y / toAxis, x / toAxis, 0), north(-z * x / toAxis, -z * y / toAxis, toAxis);
  at = {at.GetX() + radius * std::atan2(y, x), radius * std::atan2(z, toAxis)};
  way = {beyond * east / toAxis, beyond * north};
  return true;
}
