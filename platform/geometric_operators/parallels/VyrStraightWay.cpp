/*
 * Follows a geodesic over a sphere or a cone in closed form, without stepping. The constructor
 * picks the surface kind and its constants, and GoOn hands a start state and a length to the
 * matching method. On both surfaces u is arc length along the circle at v = 0, so du is rescaled
 * by the size of the circle at the current v. The start direction must have length 1 on the
 * surface.
 */
#include "VyrStraightWay.h"

#include <cmath>

#include "VyrAs.h"
#include "VyrCone.h"
#include "VyrMathVector.h"
#include "VyrSphere.h"

VyrStraightWay::VyrStraightWay(const VyrSurface& surface) {
  if (const auto* const sphere = VyrAs<VyrSphere>(&surface)) {
    kind_ = kSphere;
    radius_ = sphere->GetRadius();
  } else if (const auto* const cone = VyrAs<VyrCone>(&surface)) {
    kind_ = kCone;
    // The flat sector turns by turn_ per unit of u. Radius 1 and a half angle of 30 degrees give
    // turn_ 0.5 and apex_ -2.
    turn_ = std::sin(cone->GetHalfAngle()) / cone->GetRadius();
    apex_ = -1 / turn_;
  }
}

bool VyrStraightWay::GoOn(const State& from, double length, State& to) const {
  return kind_ == kSphere ? GoOnSphere(from, length, to) : GoOnCone(from, length, to);
}

// On a sphere of radius 1 whose first meridian runs through the start.
bool VyrStraightWay::GoOnSphere(const State& from, double length, State& to) const {
  const auto [u, v, du, dv] = from;
  const double up = std::sin(v / radius_), out = std::cos(v / radius_);
  const VyrMathVector start(out, 0, up), ahead(-up * dv, out * du, out * dv);
  const double cosine = std::cos(length / radius_), sine = std::sin(length / radius_);
  const VyrMathVector end = start * cosine + ahead * sine, beyond = ahead * cosine - start * sine;
  const double x = end.GetX(), y = end.GetY(), z = end.GetZ(), toAxis = std::hypot(x, y);
  // At a pole u has no direction, so to stays unset.
  if (toAxis == 0) return false;
  const VyrMathVector east(-y / toAxis, x / toAxis, 0), north(-z * x / toAxis, -z * y / toAxis, toAxis);
  to = {u + radius_ * std::atan2(y, x), radius_ * std::atan2(z, toAxis), beyond * east / toAxis, beyond * north};
  return true;
}

// Laid out flat about the apex, with the start on the first axis.
bool VyrStraightWay::GoOnCone(const State& from, double length, State& to) const {
  const auto [u, v, du, dv] = from;
  const double start = v - apex_, aside = start * turn_ * du;
  const double x = start + length * dv, y = length * aside, toApex = std::hypot(x, y);
  if (toApex == 0) return false;
  to = {u + std::atan2(y, x) / turn_, apex_ + toApex, (aside * x - dv * y) / (toApex * toApex * turn_),
        (dv * x + aside * y) / toApex};
  return true;
}
