/*
 * Fixes the slope once from two pairs, so that mapping needs no division.
 */
#include "VyrMathTransformation1D.h"

#include <cmath>

#include "VyrErrors.h"

VyrMathTransformation1D::VyrMathTransformation1D(double q1, double r1, double q2, double r2)
    : q1_(q1), r1_(r1), slope_((r2 - r1) / (q2 - q1)) {
  // Equal q give an infinite or NaN slope.
  if (!std::isfinite(slope_)) throw VyrMathInputError("MathEqualParameters", "VyrMathematics");
}
