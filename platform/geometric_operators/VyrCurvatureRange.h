#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathVector2D.h"

// Least and greatest principal curvature of a surface over a rectangle, positive where it bends towards its normal, and
// the places where it folds or has no normal. Poles with a tangent plane are none.
struct VyrCurvatureRange {
  double least = 0, greatest = 0;
  VyrMathPoint2D atLeast, atGreatest;
  std::vector<VyrMathPoint2D> folds;
};

VyrCurvatureRange VyrFindCurvatureRange(const VyrSurface& surface, const VyrSurLimits& limits);
