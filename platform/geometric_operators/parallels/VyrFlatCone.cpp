/*
 * Treats the cone as a flat sector around its apex, where geodesics are straight lines: a point
 * becomes a distance from the apex and an angle, is moved there, and is turned back into u and v.
 */
#include "VyrFlatCone.h"

#include <cmath>

#include "VyrCone.h"

// With sine 0.5 and radius 2, turn_ is 0.25 flat radians per unit of u and apex_ is v = -4.
// Members initialise in declaration order, so turn_ must be declared before apex_.
VyrFlatCone::VyrFlatCone(const VyrCone& cone)
    : cone_(cone), turn_(std::sin(cone.GetHalfAngle()) / cone.GetRadius()), apex_(-1 / turn_) {}

VyrFlatCone::Frame VyrFlatCone::GetFrame(const VyrSurParam& at) const {
  Frame frame;
  cone_.EvalFirstDerivatives({at.GetU(), 0, &cone_}, frame.round, frame.out);  // of length 1 on the origin's circle
  return frame;
}

VyrSurParam VyrFlatCone::GoAlong(const VyrSurParam& from, const VyrMathVector& way) const {
  const Frame frame = GetFrame(from);
  const double out = from.GetV() - apex_ + way * frame.out, aside = way * frame.round;
  return {from.GetU() + std::atan2(aside, out) / turn_, apex_ + std::hypot(out, aside), &cone_};
}

// On false, which means the line ends in the apex, at and way stay unchanged.
bool VyrFlatCone::GoAlong(double length, VyrMathPoint2D& at, VyrMathVector2D& way) const {
  const double start = at.GetY() - apex_, round = start * turn_ * way.GetX(), onward = way.GetY();
  const double out = start + length * onward, aside = length * round, toApex = std::hypot(out, aside);
  if (toApex == 0) return false;
  at = {at.GetX() + std::atan2(aside, out) / turn_, apex_ + toApex};
  way = {(round * out - onward * aside) / (toApex * toApex * turn_), (onward * out + round * aside) / toApex};
  return true;
}

// Keeps the flat direction while the frame turns: over a quarter turn, a vector pointing out
// becomes minus round. Any part along the normal is dropped.
VyrMathVector VyrFlatCone::Carry(const VyrMathVector& vector, const VyrSurParam& from, const VyrSurParam& to) const {
  const Frame before = GetFrame(from), after = GetFrame(to);
  const double out = vector * before.out, round = vector * before.round, angle = (to.GetU() - from.GetU()) * turn_;
  return after.out * (out * std::cos(angle) + round * std::sin(angle)) +
         after.round * (round * std::cos(angle) - out * std::sin(angle));
}
