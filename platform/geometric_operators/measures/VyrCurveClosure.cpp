/*
 * Finds how smoothly a curve closes between its limits. order_ rises in steps: 0 when the end
 * points meet, 1 when the tangents agree too, 2 when the curvature does as well. The first test
 * that fails ends the climb.
 */
#include "VyrCurveClosure.h"

#include "VyrCurve.h"
#include "VyrTolerance.h"

VyrCurveClosure::VyrCurveClosure(VyrCurve* curve, const VyrCrvLimits& limits) {
  const VyrTolerance& tolerance = curve->GetTolerance();
  VyrCrvEvalLocal start, end, middle;
  curve->Eval(limits.GetLow(), VyrCrvEvalCommand::EvalUpToSecondDerivative, start);
  curve->Eval(limits.GetHigh(), VyrCrvEvalCommand::EvalUpToSecondDerivative, end);
  curve->EvalAt(0.5 * (curve->ReadParam(limits.GetLow()) + curve->ReadParam(limits.GetHigh())), 0, middle);
  if (start.point.DistanceTo(end.point) > tolerance.GetResolution()) return;
  // One that never leaves its start does not come back to it.
  if (middle.point.DistanceTo(start.point) <= tolerance.GetResolution()) return;
  order_ = 0;
  if (start.d1.GetAngleTo(end.d1) > tolerance.GetAngularTolerance() || start.d1.SquareNorm() == 0) return;
  order_ = 1;
  const auto curvature = [](const VyrCrvEvalLocal& at) {
    const double square = at.d1.SquareNorm();
    // Curvature as a vector, independent of the speed of the parameter. On a circle of radius 2
    // with d1 and d2 of length 2 it is 8 / 16 = 0.5.
    return ((at.d1 ^ at.d2) ^ at.d1) / (square * square);
  };
  const VyrMathVector first = curvature(start), last = curvature(end);
  const double greatest = std::max(first.Norm(), last.Norm());
  if ((last - first).Norm() <= tolerance.GetThreshold() / tolerance.GetScale() + 1e-3 * greatest) order_ = 2;
}
