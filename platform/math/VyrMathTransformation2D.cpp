/*
 * Finds the affine map that takes three points to three others, and tests what kind of map
 * results. Axis systems are reduced to the same case by their origin and the tips of their two
 * directions.
 */
#include "VyrMathTransformation2D.h"

#include "VyrErrors.h"
#include "VyrMathAxis2D.h"

VyrMathTransformation2D::VyrMathTransformation2D(const VyrMathPoint2D source[3], const VyrMathPoint2D target[3]) {
  Set(source, target);
}

VyrMathTransformation2D::VyrMathTransformation2D(const VyrMathAxis2D& from, const VyrMathAxis2D& to) {
  const VyrMathPoint2D source[3] = {from.GetOrigin(), from.GetOrigin() + from.GetFirstDirection(),
                                    from.GetOrigin() + from.GetSecondDirection()};
  const VyrMathPoint2D target[3] = {to.GetOrigin(), to.GetOrigin() + to.GetFirstDirection(),
                                    to.GetOrigin() + to.GetSecondDirection()};
  Set(source, target);
}

void VyrMathTransformation2D::Set(const VyrMathPoint2D source[3], const VyrMathPoint2D target[3]) {
  const VyrMathVector2D a = source[1] - source[0], b = source[2] - source[0];
  const VyrMathVector2D p = target[1] - target[0], q = target[2] - target[0];
  const double area = a ^ b;
  // Tests the sine of the angle, whatever the scale; the negation also refuses NaN.
  if (!(std::abs(area) > 1e-12 * a.Norm() * b.Norm())) {
    throw VyrMathInputError("MathAlignedPoints", "VyrMathematics");
  }
  // Solves for the images of the unit vectors. With a = (2, 0), b = (0, 4), p = (1, 0), q = (0,
  // 1), the area is 8, u_ is (0.5, 0) and v_ is (0, 0.25).
  u_ = p * (b.GetY() / area) - q * (a.GetY() / area);
  v_ = q * (a.GetX() / area) - p * (b.GetX() / area);
  offset_ = target[0] - u_ * source[0].GetX() - v_ * source[0].GetY();
}

bool VyrMathTransformation2D::IsIdentity2D(double tolerance) const {
  return (u_ - VyrMathVector2D(1, 0)).Norm() <= tolerance && (v_ - VyrMathVector2D(0, 1)).Norm() <= tolerance &&
         offset_.Norm() <= tolerance;
}

bool VyrMathTransformation2D::IsSimilitude() const {
  const double scale = u_.Norm();
  // Equal lengths at right angles, both judged relative to the scale.
  return scale > 0 && std::abs(v_.Norm() - scale) <= 1e-6 * scale && std::abs(u_ * v_) <= 1e-6 * scale * scale;
}
