#pragma once
#include <iosfwd>

#include "VyrMath3x3Matrix.h"
#include "VyrMathPoint.h"

class VyrMathLine;

// Linear part and translation: rigid moves, scalings, mirrors. The identity by default.
class VyrMathTransformation {
public:
  constexpr VyrMathTransformation() = default;
  constexpr VyrMathTransformation(const VyrMath3x3Matrix& matrix, const VyrMathVector& vector)
      : matrix_(matrix), vector_(vector) {}
  // Right-handed turn about the axis, in radians.
  VyrMathTransformation(double angle, const VyrMathLine& axis);

  void GetMatrix(VyrMath3x3Matrix& matrix) const { matrix = matrix_; }
  void GetVector(VyrMathVector& vector) const { vector = vector_; }
  constexpr const VyrMath3x3Matrix& GetMatrix() const { return matrix_; }
  constexpr const VyrMathVector& GetVector() const { return vector_; }
  // 0 on success; a singular transformation answers another value and leaves the inverse as it was.
  int ComputeInverse(VyrMathTransformation& inverse) const;

  // Allow for the rounding of a transformation times its inverse.
  bool IsIdentity() const;
  bool IsLinearPartIdentity() const;
  // A turn about an axis anywhere in space, by an angle in (0, pi]. False for the identity, translations and screws:
  // those that move along the axis by more than the tolerance.
  bool IsRotation(double tolerance, double& angle, VyrMathLine& axis) const;
  // False for a scale that is not uniform.
  bool IsSimilitude() const;
  void Print(std::ostream& stream) const;

private:
  VyrMath3x3Matrix matrix_;
  VyrMathVector vector_;
};

constexpr VyrMathVector operator*(const VyrMathTransformation& t, const VyrMathVector& v) {
  return t.GetMatrix() * v;
}
constexpr VyrMathPoint operator*(const VyrMathTransformation& t, const VyrMathPoint& p) {
  return VyrMathO + (t.GetMatrix() * (p - VyrMathO) + t.GetVector());
}
// a after b.
constexpr VyrMathTransformation operator*(const VyrMathTransformation& a, const VyrMathTransformation& b) {
  return {a.GetMatrix() * b.GetMatrix(), a.GetMatrix() * b.GetVector() + a.GetVector()};
}
