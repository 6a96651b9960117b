#pragma once
#include "VyrMathVector2D.h"

class VyrMathAxis2D;

// Affine map of a parameter plane; the identity by default.
class VyrMathTransformation2D {
public:
  VyrMathTransformation2D() = default;
  // Exact on the three points. Source points on one line throw a VyrMathInputError.
  VyrMathTransformation2D(const VyrMathPoint2D source[3], const VyrMathPoint2D target[3]);
  VyrMathTransformation2D(const VyrMathAxis2D& from, const VyrMathAxis2D& to);
  // The matrix row by row.
  VyrMathTransformation2D(const double matrix[4], const VyrMathVector2D& offset)
      : u_(matrix[0], matrix[2]), v_(matrix[1], matrix[3]), offset_(offset) {}

  VyrMathPoint2D operator*(const VyrMathPoint2D& uv) const { return u_ * uv.GetX() + v_ * uv.GetY() + offset_; }
  bool IsIdentity2D(double tolerance = 1e-6) const;
  // A turn or a mirror times one scale.
  bool IsSimilitude() const;

private:
  void Set(const VyrMathPoint2D source[3], const VyrMathPoint2D target[3]);

  VyrMathVector2D u_{1, 0}, v_{0, 1}, offset_;  // images of the unit vectors and of the origin
};
