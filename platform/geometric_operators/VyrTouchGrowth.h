#pragma once
#include "VyrGeoView.h"

// How the distance of two surfaces grows around a place where they touch: the differences of their normal curvatures in
// the two main directions, the greater one first.
struct VyrTouchGrowth {
  double curvature[2];
  VyrMathVector direction[2];  // unit vectors in the tangent plane

  bool IsSaddle() const { return curvature[0] * curvature[1] < 0; }
  // Along a unit vector in the tangent plane.
  double GetAlong(const VyrMathVector& way) const;
  // Where the surfaces stay together to the second order: two lines across one another at a saddle. Each is one of the
  // two ways along a line.
  void GetCrossing(VyrMathVector (&ways)[2]) const;
};

// Parameters u, v on the first surface, then on the second one. False where a surface has no normal.
bool VyrGetTouchGrowth(const VyrGeoView& a, const VyrGeoView& b, const double* at, VyrTouchGrowth& growth);
