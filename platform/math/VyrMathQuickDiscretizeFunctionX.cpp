/*
 * Turns evaluations that throw into answers of 1 or 0, and stores the last coupling result for its
 * reader. Only VyrError is caught; other exceptions reach the caller.
 */
#include "VyrMathQuickDiscretizeFunctionX.h"

#include "VyrError.h"

unsigned char VyrMathQuickDiscretizeFunctionX::EvalPoint(double t, double* f, VyrPointLocation* location) {
  try {
    Eval(t, f);
    if (location) *location = VyrPointOnPath;
    return 1;
  } catch (const VyrError&) {
    // Nothing here resets f, so its content means nothing after a 0.
    if (location) *location = VyrNoValidPoint;
    return 0;
  }
}

unsigned char VyrMathQuickDiscretizeFunctionX::EvalDerivAtPoint(double t, double* d) {
  try {
    EvalFirstDeriv(t, d);
    return 1;
  } catch (const VyrError&) {
    return 0;
  }
}

void VyrMathQuickDiscretizeFunctionX::SetInfo(double length, double u, double v, const VyrMathVector& endDirection) {
  hasInfo_ = true;
  length_ = length, u_ = u, v_ = v;
  endDirection_ = endDirection;
}

bool VyrMathQuickDiscretizeFunctionX::GetInfo(double& length, double& u, double& v, VyrMathVector& endDirection) const {
  // Without a stored result the four arguments stay as they were.
  if (!hasInfo_) return false;
  length = length_, u = u_, v = v_;
  endDirection = endDirection_;
  return true;
}
