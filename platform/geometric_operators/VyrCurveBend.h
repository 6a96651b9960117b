#pragma once
#include "VyrForward.h"
#include "VyrMathConstants.h"

class VyrPieceTree;

// How much a curve bends between its limits. Measured once, it tells without a projection that a point beside or behind
// an end of the curve has all its feet next to that end.
struct VyrCurveBend {
  double turn = VyrPI;  // no tangent lies farther away from the middle one
  double curvature = VyrMathInfinite;

  // Unknown, as above, for a curve with breaks.
  static VyrCurveBend Measure(const VyrPieceTree& curve);

  // Whether the feet of the point lie within a length of the end, which the curve leaves along the unit tangent. False
  // where this is not seen at once.
  bool KeepsFeetAt(const VyrMathPoint& end, const VyrMathVector& tangent, const VyrMathPoint& point,
                   double length) const;
};
