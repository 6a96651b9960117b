/*
 * Describes how the gap between two touching surfaces grows around the contact, to second order.
 * VyrGetTouchGrowth() finds the two perpendicular directions of extreme growth, from which
 * GetAlong() gives the growth in other tangent directions and GetCrossing() those in which it
 * vanishes.
 */
#include "VyrTouchGrowth.h"

#include <cmath>
#include <utility>

#include "VyrMathConstants.h"
#include "VyrSurSurEquations.h"

double VyrTouchGrowth::GetAlong(const VyrMathVector& way) const {
  const double first = way * direction[0], second = way * direction[1];
  return curvature[0] * first * first + curvature[1] * second * second;
}

// Solves c0 * cos² + c1 * sin² = 0, which needs curvatures of opposite sign: 4 and -1 give
// atan(2), about 63 degrees to either side of direction[0].
void VyrTouchGrowth::GetCrossing(VyrMathVector (&ways)[2]) const {
  const double angle = std::atan(std::sqrt(std::abs(curvature[0] / curvature[1])));
  for (int i = 0; i < 2; ++i) {
    ways[i] = direction[0] * std::cos(angle) + direction[1] * ((i == 0 ? 1 : -1) * std::sin(angle));
  }
}

bool VyrGetTouchGrowth(const VyrGeoView& onA, const VyrGeoView& onB, const double* at, VyrTouchGrowth& growth) {
  VyrGeoJet a, b;
  VyrEvalTurned(onA, at, 2, a);
  VyrEvalTurned(onB, at + 2, 2, b);
  VyrMathVector normal = a.d[0] ^ a.d[1], first = a.d[0];
  if (normal.Normalize() == 0 || first.Normalize() == 0 || (b.d[0] ^ b.d[1]).Norm() == 0) return false;
  const VyrMathVector second = normal ^ first;
  const auto bend = [&](const VyrGeoJet& jet, const VyrMathVector& way) {
    double du = 0, dv = 0;
    VyrSolveInTangentPlane(jet, way, du, dv);
    // Both surfaces are measured along the normal of the first, so that their bends can be
    // subtracted even if their own normals are opposed.
    return normal * (jet.dd[0] * (du * du) + jet.dd[1] * (2 * du * dv) + jet.dd[2] * (dv * dv));
  };
  const auto difference = [&](const VyrMathVector& way) { return bend(a, way) - bend(b, way); };
  // The growth along first + second is q11 + 2 * q12 + q22, which yields the mixed term without
  // another formula.
  const double q11 = difference(first), q22 = difference(second), q12 = (difference(first + second) - q11 - q22) / 2;
  const double angle = 0.5 * std::atan2(2 * q12, q11 - q22);
  for (int i = 0; i < 2; ++i) {
    const double turned = angle + i * VyrPIBY2;
    growth.direction[i] = first * std::cos(turned) + second * std::sin(turned);
    growth.curvature[i] = difference(growth.direction[i]);
  }
  // The stronger growth comes first, so curvature[1] / curvature[0] never exceeds 1 in size.
  if (std::abs(growth.curvature[0]) < std::abs(growth.curvature[1])) {
    std::swap(growth.curvature[0], growth.curvature[1]);
    std::swap(growth.direction[0], growth.direction[1]);
  }
  return true;
}
