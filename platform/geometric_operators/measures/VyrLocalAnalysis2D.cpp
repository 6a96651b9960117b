/*
 * Answers local questions about a surface at one stored parameter: the surface coordinates of a
 * vector, and the normal curvature along a direction. Both evaluate the surface afresh through a
 * helper that refuses singular places. MovePoint can shift the stored parameter off such a place,
 * and later calls then use the new one.
 */
#include "VyrLocalAnalysis2D.h"

#include "VyrErrors.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

VyrSurEvalLocal EvalRegular(const VyrSurface& surface, const VyrSurParam& at) {
  VyrSurEvalLocal local;
  surface.Eval(at, 11, local);
  if ((local.du ^ local.dv).Norm() <= surface.GetTolerance().GetThreshold()) {
    throw VyrGeoObIntError("GeoObSingularPlace_ERR_110");
  }
  return local;
}

}  // namespace

VyrLocalAnalysis2D::VyrLocalAnalysis2D(VyrSurface* surface, const VyrSurParam& at) : surface_(surface), at_(at) {}

void VyrLocalAnalysis2D::ProjectVector(const VyrMathVector& vector, double& du, double& dv) const {
  const VyrSurEvalLocal s = EvalRegular(*surface_, at_);
  const double uu = s.du * s.du, uv = s.du * s.dv, vv = s.dv * s.dv, u = vector * s.du, v = vector * s.dv;
  // Solves the two normal equations for the du and dv whose tangent vector comes nearest to the
  // given one, so a part along the surface's normal drops out.
  const double determinant = uu * vv - uv * uv;
  du = (vv * u - uv * v) / determinant;
  dv = (uu * v - uv * u) / determinant;
}

double VyrLocalAnalysis2D::GetCurvatureAlongDirection(double du, double dv) const {
  const VyrSurEvalLocal s = EvalRegular(*surface_, at_);
  VyrMathVector normal = s.du ^ s.dv;
  normal.Normalize();
  const double square = (s.du * du + s.dv * dv).SquareNorm();
  if (square == 0) throw VyrKroInputError("GeoOpInputNullDirection_ERR_111");
  // Dividing by the squared length makes the result independent of the length of (du, dv).
  return normal * (s.duu * (du * du) + s.duv * (2 * du * dv) + s.dvv * (dv * dv)) / square;
}

// Towards the middle of the surface until it is regular.
void VyrLocalAnalysis2D::MovePoint(VyrSurParam& param) {
  const VyrSurParam inside = surface_->GetLimits().GetParam(0.5, 0.5);
  for (double ratio = 1e-4; ratio < 1; ratio *= 4) {
    VyrSurParam moved;
    moved.SetParam(ratio, ratio, param, inside);
    VyrMathVector du, dv;
    surface_->EvalFirstDerivatives(moved, du, dv);
    // The factor of ten is stricter than the test in EvalRegular, so the new place passes that one
    // too.
    if ((du ^ dv).Norm() <= 10 * surface_->GetTolerance().GetThreshold()) continue;
    param = at_ = VyrSurParam(moved.GetU(), moved.GetV(), surface_);
    return;
  }
  throw VyrGeoObIntError("GeoObSingularPlace_ERR_110");
}
