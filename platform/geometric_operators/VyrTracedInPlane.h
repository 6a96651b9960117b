#pragma once
#include "VyrTracer.h"

// The place of a traced curve in a plane. The plane must be set before the first evaluation.
class VyrTracedInPlane : public VyrEquations {
public:
  explicit VyrTracedInPlane(const VyrTracedEquations& traced)
      : VyrEquations(traced.unknowns, traced.unknowns), traced_(traced) {}

  void SetPlane(const VyrMathPoint& origin, const VyrMathVector& normal) {
    origin_ = origin;
    normal_ = normal;
    traced_.SetDirection(normal);
  }
  bool Eval(const double* x, double* values, double* derivatives) const override {
    VyrTracedEquations::Motion motion;
    if (!traced_.EvalMotion(x, values, derivatives, motion)) return false;
    const int last = unknowns - 1;
    values[last] = (motion.point - origin_) * normal_;
    for (int i = 0; i < unknowns; ++i) derivatives[last * unknowns + i] = motion.d[i] * normal_;
    return true;
  }

private:
  const VyrTracedEquations& traced_;
  VyrMathPoint origin_;
  VyrMathVector normal_;
};
