#pragma once
#include <cmath>

// Vector in space, null by default. Nothing is normalised on the way and nothing is rounded to a tolerance: callers
// compare the raw numbers. A null vector is a normal value: it has length 0, turns by 0 and stays null.
class VyrMathVector {
public:
  constexpr VyrMathVector() : VyrMathVector(0, 0, 0) {}
  constexpr VyrMathVector(double x, double y, double z = 0) : x_(x), y_(y), z_(z) {}

  constexpr double GetX() const { return x_; }
  constexpr double GetY() const { return y_; }
  constexpr double GetZ() const { return z_; }
  constexpr void GetCoord(double& x, double& y, double& z) const { x = x_, y = y_, z = z_; }
  constexpr void GetCoord(double coord[3]) const { coord[0] = x_, coord[1] = y_, coord[2] = z_; }
  constexpr void SetCoord(double x, double y, double z) { x_ = x, y_ = y, z_ = z; }

  constexpr double SquareNorm() const { return x_ * x_ + y_ * y_ + z_ * z_; }
  double Norm() const { return std::sqrt(SquareNorm()); }
  // Makes the length 1 and answers the length before: 0 for a null vector, which stays null.
  double Normalize();

  // From 0 to pi, exact near both ends.
  double GetAngleTo(const VyrMathVector& other) const;
  // The turn from this vector to the other about the axis, in [0, 2 pi).
  double GetAngleTo(const VyrMathVector& other, const VyrMathVector& axis) const;
  // Same or opposite direction, whatever the lengths. A null vector is parallel to nothing and orthogonal to
  // everything.
  bool IsParallel(const VyrMathVector& other, double angle = 1e-6) const;
  bool IsOrthogonal(const VyrMathVector& other, double angle = 1e-6) const;

  constexpr VyrMathVector operator-() const { return {-x_, -y_, -z_}; }
  constexpr VyrMathVector& operator+=(const VyrMathVector& b) { return x_ += b.x_, y_ += b.y_, z_ += b.z_, *this; }
  constexpr VyrMathVector& operator-=(const VyrMathVector& b) { return x_ -= b.x_, y_ -= b.y_, z_ -= b.z_, *this; }
  constexpr VyrMathVector& operator*=(double f) { return x_ *= f, y_ *= f, z_ *= f, *this; }
  friend constexpr bool operator==(const VyrMathVector&, const VyrMathVector&) = default;

private:
  double x_, y_, z_;
};

constexpr VyrMathVector operator+(const VyrMathVector& a, const VyrMathVector& b) {
  return {a.GetX() + b.GetX(), a.GetY() + b.GetY(), a.GetZ() + b.GetZ()};
}
constexpr VyrMathVector operator-(const VyrMathVector& a, const VyrMathVector& b) {
  return {a.GetX() - b.GetX(), a.GetY() - b.GetY(), a.GetZ() - b.GetZ()};
}
constexpr VyrMathVector operator*(const VyrMathVector& a, double f) {
  return {a.GetX() * f, a.GetY() * f, a.GetZ() * f};
}
constexpr VyrMathVector operator*(double f, const VyrMathVector& a) {
  return a * f;
}
constexpr VyrMathVector operator/(const VyrMathVector& a, double f) {
  return {a.GetX() / f, a.GetY() / f, a.GetZ() / f};
}
// Scalar product.
constexpr double operator*(const VyrMathVector& a, const VyrMathVector& b) {
  return a.GetX() * b.GetX() + a.GetY() * b.GetY() + a.GetZ() * b.GetZ();
}
// Vector product, right-handed. It binds weaker than + and comparisons: put it in brackets.
constexpr VyrMathVector operator^(const VyrMathVector& a, const VyrMathVector& b) {
  return {a.GetY() * b.GetZ() - a.GetZ() * b.GetY(), a.GetZ() * b.GetX() - a.GetX() * b.GetZ(),
          a.GetX() * b.GetY() - a.GetY() * b.GetX()};
}
