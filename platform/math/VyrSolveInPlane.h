#pragma once
#include "VyrMathVector.h"

// Components along two vectors of what another one has in their plane. False where the two are parallel, as the
// derivatives of a surface are at a pole; the components then stay as they were.
inline bool VyrSolveInPlane(const VyrMathVector& first, const VyrMathVector& second, const VyrMathVector& way,
                            double& alongFirst, double& alongSecond) {
  constexpr double kParallel = 1e-14;  // square of the sine
  const double uu = first * first, uv = first * second, vv = second * second, determinant = uu * vv - uv * uv;
  if (!(determinant > kParallel * uu * vv)) return false;
  const double u = way * first, v = way * second;
  alongFirst = (u * vv - v * uv) / determinant;
  alongSecond = (v * uu - u * uv) / determinant;
  return true;
}
