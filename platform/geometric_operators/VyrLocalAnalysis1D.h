#pragma once
#include "VyrCrvParam.h"
#include "VyrMathVector.h"

// Local shape of a curve.
class VyrLocalAnalysis1D {
public:
  VyrLocalAnalysis1D(VyrCurve* curve, const VyrCrvParam& at);
  // Never negative: 0 on a line, 1 / radius on a circle.
  double GetCurvature() const { return curvature_; }
  // Unit vector towards the centre of curvature; null on a line.
  VyrMathVector GetMainNormal() const { return normal_; }

private:
  double curvature_ = 0;
  VyrMathVector normal_;
};
