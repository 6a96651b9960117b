/*
 * Changes a box and answers what it contains, meets or is near to. Nearly every method first turns
 * an empty box away, because its reversed limits would spoil the arithmetic. The tests against
 * lines, segments and planes compare the distance of the box's centre with the reach of its half
 * sizes, and add room for rounding so that a touch is not missed.
 */
#include "VyrMathBox.h"

#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"

// The limits go in as two corners, so a swapped pair is put in order: xmin 5 and xmax 2 give 2 to
// 5.
void VyrMathBox::SetExtremities(double xmin, double xmax, double ymin, double ymax, double zmin, double zmax) {
  *this = VyrMathBox(VyrMathPoint(xmin, ymin, zmin), VyrMathPoint(xmax, ymax, zmax));
}

void VyrMathBox::LocalScale(double ratio) {
  if (IsEmpty()) return;
  const VyrMathPoint center = GetCenter();
  // Half of the new size: 0 to 4 with ratio 2 has centre 2 and half 4, and becomes -2 to 6. A
  // negative ratio gives the same box as its absolute value.
  const VyrMathVector half = GetSize() * (ratio / 2);
  *this = VyrMathBox(center - half, center + half);
}

bool VyrMathBox::GetExtremities(VyrMathPoint& low, VyrMathPoint& high) const {
  if (IsEmpty()) return false;
  low.SetCoord(low_[0], low_[1], low_[2]);
  high.SetCoord(high_[0], high_[1], high_[2]);
  return true;
}

bool VyrMathBox::GetExtremities(double& xmin, double& xmax, double& ymin, double& ymax, double& zmin,
                                double& zmax) const {
  if (IsEmpty()) return false;
  xmin = low_[0], ymin = low_[1], zmin = low_[2];
  xmax = high_[0], ymax = high_[1], zmax = high_[2];
  return true;
}

bool VyrMathBox::GetExtremities(VyrMathPoint (&corners)[8]) const {
  if (IsEmpty()) return false;
  for (int i = 0; i < 8; ++i) {
    // Bits 0, 1 and 2 of the index choose the high side in x, y and z: corner 5 is high, low,
    // high.
    corners[i].SetCoord((i & 1 ? high_ : low_)[0], (i & 2 ? high_ : low_)[1], (i & 4 ? high_ : low_)[2]);
  }
  return true;
}

// A flat box has volume 0 too, so 0 does not tell that a box is empty.
double VyrMathBox::Volume() const {
  const VyrMathVector size = GetSize();
  return size.GetX() * size.GetY() * size.GetZ();
}

// Room for the rounding of coordinates as large as those of the box.
double VyrMathBox::Rounding() const {
  double greatest = 0;
  for (int i = 0; i < 3; ++i) greatest = std::max({greatest, std::abs(low_[i]), std::abs(high_[i])});
  return kRounding * greatest;
}

bool VyrMathBox::IsContaining(const VyrMathPoint& point, double tolerance) const {
  return IsContaining(VyrMathBox(point, point), tolerance);
}

bool VyrMathBox::IsContaining(const VyrMathBox& box, double tolerance) const {
  if (IsEmpty() || box.IsEmpty()) return false;
  // Only a positive tolerance gets the extra room; with 0 the borders are compared exactly, and a
  // negative one shrinks the box.
  if (tolerance > 0) tolerance += Rounding();
  for (int i = 0; i < 3; ++i) {
    if (box.low_[i] < low_[i] - tolerance || box.high_[i] > high_[i] + tolerance) return false;
  }
  return true;
}

bool VyrMathBox::IsIntersecting(const VyrMathBox& other, double tolerance) const {
  if (IsEmpty() || other.IsEmpty()) return false;
  // The widest gap along a single axis, negative when the boxes overlap in all three. Boxes 3
  // apart in x and 4 in y give 4, not 5, so the test errs towards meeting.
  double apart = other.low_[0] - high_[0];
  for (int i = 0; i < 3; ++i) apart = std::max({apart, other.low_[i] - high_[i], low_[i] - other.high_[i]});
  return apart <= tolerance || (tolerance > 0 && apart <= tolerance + Rounding());
}

// Looks along each coordinate axis crossed with the line: there the line is a point and the box an interval.
bool VyrMathBox::IsCrossedBy(const VyrMathPoint& origin, const VyrMathVector& direction) const {
  const VyrMathVector half = GetSize() / 2, towards = GetCenter() - origin;
  const VyrMathVector away = towards ^ direction;
  const double dx = std::abs(direction.GetX()), dy = std::abs(direction.GetY()), dz = std::abs(direction.GetZ());
  // Both sides of the comparisons grow with the length of the direction, and so must the room: a
  // segment passes its direction unnormalised.
  const double room = (kRounding * (towards.Norm() + half.Norm()) + Rounding()) * (dx + dy + dz);
  return std::abs(away.GetX()) <= half.GetY() * dz + half.GetZ() * dy + room &&
         std::abs(away.GetY()) <= half.GetZ() * dx + half.GetX() * dz + room &&
         std::abs(away.GetZ()) <= half.GetX() * dy + half.GetY() * dx + room;
}

bool VyrMathBox::IsIntersecting(const VyrMathLine& line) const {
  return !IsEmpty() && IsCrossedBy(line.GetOrigin(), line.GetDirection());
}

bool VyrMathBox::IsIntersecting(const VyrMathPlane& plane) const {
  if (IsEmpty()) return false;
  const VyrMathVector half = GetSize() / 2, &normal = plane.GetNormal(), towards = GetCenter() - plane.GetOrigin();
  // How far the box extends from its centre along the normal: halves of 1 and a normal of (0.6,
  // 0.8, 0) give 1.4.
  const double reach = half.GetX() * std::abs(normal.GetX()) + half.GetY() * std::abs(normal.GetY()) +
                       half.GetZ() * std::abs(normal.GetZ());
  return std::abs(towards * normal) <= reach + kRounding * (towards.Norm() + reach) + Rounding();
}

bool VyrMathBox::IsIntersecting(const VyrMathPoint& start, const VyrMathPoint& end) const {
  // The first test compares along the coordinate axes, the second along their cross products with
  // the segment; neither is enough alone. For two equal points the second is 0 against 0 and
  // passes, so the first decides.
  return IsIntersecting(VyrMathBox(start, end)) && IsCrossedBy(start, end - start);
}

double VyrMathBox::DistanceTo(const VyrMathPoint& point) const {
  // The root of VyrMathInfinite would be 1e15, which no longer reads as no distance.
  return IsEmpty() ? VyrMathInfinite : std::sqrt(SquareDistanceTo(point));
}
