/*
 * Takes the normal from the cross product of the first derivatives, and its change from the
 * derivative of that product.
 */
#include "VyrMathNormal.h"

#include <algorithm>

bool VyrMathNormal::Eval(const VyrMathVector& su, const VyrMathVector& sv, const VyrMathVector& suu,
                         const VyrMathVector& suv, const VyrMathVector& svv, VyrMathVector& normal,
                         VyrMathVector& normalU, VyrMathVector& normalV) {
  VyrMathVector unit = su ^ sv;
  const double length = unit.Norm();
  // Relative to the derivatives, so the scale of the surface does not matter; written negated, it
  // also refuses a NaN.
  if (!(length > 1e-12 * std::max(su.SquareNorm(), sv.SquareNorm()))) return false;
  unit *= 1 / length;
  // Only the part across the normal turns it.
  const auto turn = [&](const VyrMathVector& change) { return (change - unit * (unit * change)) / length; };
  // Product rule on su ^ sv.
  normalU = turn((suu ^ sv) + (su ^ suv));
  normalV = turn((suv ^ sv) + (su ^ svv));
  normal = unit;
  return true;
}
