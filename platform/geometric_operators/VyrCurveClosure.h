#pragma once
#include "VyrCrvLimits.h"

// How the ends of a limited curve join: in position, tangent, curvature.
class VyrCurveClosure {
public:
  VyrCurveClosure(VyrCurve* curve, const VyrCrvLimits& limits);
  bool IsG0() const { return order_ >= 0; }
  bool IsG1() const { return order_ >= 1; }
  bool IsG2() const { return order_ >= 2; }

private:
  int order_ = -1;
};
