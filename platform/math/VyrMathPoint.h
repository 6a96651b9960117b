/*
 * Keeps positions apart from displacements: subtracting two points gives a vector, and adding a
 * vector to a point gives a point. The operators are built on the compound ones where a vector
 * moves a point, and work on raw coordinates without a tolerance. Points can also be added and
 * scaled, which makes sense only when the weights sum to 1 in the end.
 */
#pragma once
#include "VyrMathVector.h"
#include "VyrRawColl.h"

// Point in space, the origin by default.
class VyrMathPoint {
public:
  constexpr VyrMathPoint() : VyrMathPoint(0, 0, 0) {}
  constexpr VyrMathPoint(double x, double y, double z = 0) : x_(x), y_(y), z_(z) {}

  constexpr double GetX() const { return x_; }
  constexpr double GetY() const { return y_; }
  constexpr double GetZ() const { return z_; }
  constexpr void GetCoord(double& x, double& y, double& z) const { x = x_, y = y_, z = z_; }
  // The array must have room for three numbers.
  constexpr void GetCoord(double coord[3]) const { coord[0] = x_, coord[1] = y_, coord[2] = z_; }
  constexpr void SetCoord(double x, double y, double z) { x_ = x, y_ = y, z_ = z; }

  // From the differences of the coordinates: exact for near points far from the origin.
  constexpr double SquareDistanceTo(const VyrMathPoint& other) const {
    return VyrMathVector(x_ - other.x_, y_ - other.y_, z_ - other.z_).SquareNorm();
  }
  double DistanceTo(const VyrMathPoint& other) const { return std::sqrt(SquareDistanceTo(other)); }
  static constexpr VyrMathPoint Middle(const VyrMathPoint& a, const VyrMathPoint& b) {
    // Adds before halving, so coordinates beyond half the range of a double overflow.
    return {(a.x_ + b.x_) / 2, (a.y_ + b.y_) / 2, (a.z_ + b.z_) / 2};
  }

  constexpr VyrMathPoint& operator+=(const VyrMathVector& v) {
    return x_ += v.GetX(), y_ += v.GetY(), z_ += v.GetZ(), *this;
  }
  constexpr VyrMathPoint& operator-=(const VyrMathVector& v) { return *this += -v; }
  // Compares the coordinates exactly: points that differ by rounding are unequal, and a NaN equals
  // nothing.
  friend constexpr bool operator==(const VyrMathPoint&, const VyrMathPoint&) = default;

private:
  double x_, y_, z_;
};

constexpr VyrMathVector operator-(const VyrMathPoint& a, const VyrMathPoint& b) {
  return {a.GetX() - b.GetX(), a.GetY() - b.GetY(), a.GetZ() - b.GetZ()};
}
// The point is taken by value, so += moves the copy and the caller's point stays.
constexpr VyrMathPoint operator+(VyrMathPoint p, const VyrMathVector& v) {
  return p += v;
}
constexpr VyrMathPoint operator-(VyrMathPoint p, const VyrMathVector& v) {
  return p -= v;
}
// For running sums and means.
constexpr VyrMathPoint operator+(const VyrMathPoint& a, const VyrMathPoint& b) {
  return {a.GetX() + b.GetX(), a.GetY() + b.GetY(), a.GetZ() + b.GetZ()};
}
// Closes a mean: (2, 0, 0) + (4, 0, 0) times 0.5 is (3, 0, 0).
constexpr VyrMathPoint operator*(const VyrMathPoint& p, double f) {
  return {p.GetX() * f, p.GetY() * f, p.GetZ() * f};
}
constexpr VyrMathPoint operator*(double f, const VyrMathPoint& p) {
  return p * f;
}

using VyrListValVyrMathPoint = VyrRawColl<VyrMathPoint>;

// The origin.
inline constexpr VyrMathPoint VyrMathO;
