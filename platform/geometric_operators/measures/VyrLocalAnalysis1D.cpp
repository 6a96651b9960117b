/*
 * Computes a curve's curvature and normal at one parameter, wholly in the constructor.
 */
#include "VyrLocalAnalysis1D.h"

#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrTolerance.h"

VyrLocalAnalysis1D::VyrLocalAnalysis1D(VyrCurve* curve, const VyrCrvParam& at) {
  VyrCrvEvalLocal local;
  curve->Eval(at, VyrCrvEvalCommand::EvalUpToSecondDerivative, local);
  const double speed = local.d1.Norm();
  if (speed <= curve->GetTolerance().GetSmallLength()) throw VyrGeoObIntError("GeoObSingularPlace_ERR_110");
  const VyrMathVector turn = local.d1 ^ local.d2;
  curvature_ = turn.Norm() / (speed * speed * speed);
  // This is d2 less its part along d1, times the squared speed, so it points to the inner side of
  // the bend.
  normal_ = turn ^ local.d1;
  normal_.Normalize();
}
