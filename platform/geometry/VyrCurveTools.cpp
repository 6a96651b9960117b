/*
 * Gives the direction of a curve at a place, not normalised; on failure the tangent stays
 * untouched.
 */
#include "VyrCurveTools.h"

#include "VyrCurve.h"
#include "VyrIsMissing.h"
#include "VyrTolerance.h"

bool TangentToCurve(VyrCurve* curve, const VyrCrvParam& at, VyrMathVector& tangent, bool tolerant) {
  if (VyrIsMissing({curve})) return false;
  VyrCrvEvalLocal local;
  curve->Eval(at, VyrCrvEvalCommand::EvalFirstDerivative, local);
  const double least = curve->GetTolerance().GetSmallLength();
  // Higher derivatives are evaluated only when the first one vanishes; a strict call leaves the
  // loop before reading them.
  if (tolerant && local.d1.Norm() <= least) curve->Eval(at, VyrCrvEvalCommand::EvalUpToThirdDerivative, local);
  for (const VyrMathVector& derivative : {local.d1, local.d2, local.d3}) {
    if (derivative.Norm() > least) {
      tangent = derivative;
      return true;
    }
    if (!tolerant) return false;
  }
  return false;
}
