/*
 * Estimates each derivative from values one step before and after t; d needs room for as many
 * numbers as the dimension.
 */
#include "VyrMathVectorialFunctionX.h"

#include "VyrMathConstants.h"
#include "VyrTolerance.h"

void VyrMathVectorialFunctionX::EvalFirstDeriv(double t, double* d) {
  const double step = VyrMathh1 * tolerance_->GetScale();
  std::vector<double> before(dimension_), after(dimension_);
  Eval(t - step, before.data());
  Eval(t + step, after.data());
  for (int i = 0; i < dimension_; ++i) d[i] = (after[i] - before[i]) / (2 * step);
}
