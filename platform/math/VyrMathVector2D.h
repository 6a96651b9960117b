#pragma once
#include <cmath>
#include <vector>

// Pair of numbers in a parameter plane, point or vector. Directions are not of unit length.
class VyrMathVector2D {
public:
  constexpr VyrMathVector2D() : VyrMathVector2D(0, 0) {}
  constexpr VyrMathVector2D(double x, double y) : x_(x), y_(y) {}

  constexpr double GetX() const { return x_; }
  constexpr double GetY() const { return y_; }
  constexpr void SetCoord(double x, double y) { x_ = x, y_ = y; }

  constexpr double SquareNorm() const { return x_ * x_ + y_ * y_; }
  double Norm() const { return std::sqrt(SquareNorm()); }
  // Makes the length 1 and answers the length before: 0 for a null vector, which stays null.
  double Normalize();
  // From 0 to pi.
  double GetAngleTo(const VyrMathVector2D& other) const;

  constexpr VyrMathVector2D operator-() const { return {-x_, -y_}; }
  friend constexpr bool operator==(const VyrMathVector2D&, const VyrMathVector2D&) = default;

private:
  double x_, y_;
};

constexpr VyrMathVector2D operator+(const VyrMathVector2D& a, const VyrMathVector2D& b) {
  return {a.GetX() + b.GetX(), a.GetY() + b.GetY()};
}
constexpr VyrMathVector2D operator-(const VyrMathVector2D& a, const VyrMathVector2D& b) {
  return {a.GetX() - b.GetX(), a.GetY() - b.GetY()};
}
constexpr VyrMathVector2D operator*(const VyrMathVector2D& a, double f) {
  return {a.GetX() * f, a.GetY() * f};
}
constexpr VyrMathVector2D operator*(double f, const VyrMathVector2D& a) {
  return a * f;
}
// Scalar product.
constexpr double operator*(const VyrMathVector2D& a, const VyrMathVector2D& b) {
  return a.GetX() * b.GetX() + a.GetY() * b.GetY();
}
// Twice the signed area between the two: positive when b lies left of a.
constexpr double operator^(const VyrMathVector2D& a, const VyrMathVector2D& b) {
  return a.GetX() * b.GetY() - a.GetY() * b.GetX();
}

using VyrMathPoint2D = VyrMathVector2D;
