/*
 * Evaluates a plane as a surface, finds parameters by projection and tells whether another plane
 * is the same one after a move. The mathematical plane gives positions and directions, while the
 * domain is a square that reaches to the infinite value of the tolerance. Bounding boxes need only
 * the corners of a piece, since a flat piece lies within their hull.
 */
#include "VyrPlane.h"

#include "VyrMathBox.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrTolerance.h"

VyrPlane::VyrPlane(VyrGeoFactory* factory, const VyrMathPlane& plane) : VyrSurface(factory), plane_(plane) {
  const double end = GetTolerance().GetInfinite();
  SetDomain({{-end, -end}, {end, end}});
}

void VyrPlane::EvalAt(double u, double v, int order, VyrSurDerivatives& result) const {
  // Derivatives above the first are zero on a plane, so the reset supplies them; at order 0 only
  // the position is written.
  if (order > 0) result = VyrSurDerivatives();
  result(0, 0) = plane_.Eval(u, v) - VyrMathO;
  if (order < 1) return;
  result(1, 0) = plane_.GetFirstDirection();
  result(0, 1) = plane_.GetSecondDirection();
}

int VyrPlane::GetParam(const VyrMathPoint& point, VyrSurParam& param) const {
  double u = 0, v = 0;
  plane_.Project(point, u, v);
  param = VyrSurParam(u, v, this);
  return 1;
}

VyrMathCurve* VyrPlane::CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const {
  // With u fixed the line starts at v = 0 and runs along the second direction, so its parameter is
  // v itself.
  if (kind == VyrIsoU) return new VyrMathLine(plane_.Eval(at.GetU(), 0), plane_.GetSecondDirection());
  if (kind == VyrIsoV) return new VyrMathLine(plane_.Eval(0, at.GetV()), plane_.GetFirstDirection());
  return nullptr;
}

void VyrPlane::AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const {
  for (const double u : {0.0, 1.0}) {
    for (const double v : {0.0, 1.0}) box.AddInside(EvalPoint(piece.GetParam(u, v)));
  }
}

bool VyrPlane::IsSameShape(const VyrSurface& surface, const VyrMathTransformation& move,
                           VyrMathTransformation2D* paramMap) const {
  if (surface.GetTypeId() != GetTypeId() || !move.IsSimilitude()) return false;
  const VyrMathPlane& other = static_cast<const VyrPlane&>(surface).plane_;
  const VyrMathVector u = move * plane_.GetFirstDirection(), v = move * plane_.GetSecondDirection();
  const VyrMathPoint origin = move * plane_.GetOrigin();
  // A tilt shows where the model ends.
  const VyrTolerance& set = GetTolerance();
  // Sine of the angle between the planes; dividing by the norm takes out the scale of the move.
  // Opposite normals pass too.
  const double tilt = std::hypot(u * other.GetNormal(), v * other.GetNormal()) / u.Norm();
  // Written as a negated comparison so that a NaN is refused as well.
  if (!(tilt <= set.GetAngularEpsilon())) return false;
  // A tilt of 1e-6 between origins 1000 apart may lift one by 0.001, so that much is added to the
  // length tolerance.
  if (!(other.DistanceTo(origin) <= set.GetLengthTolerance() + tilt * origin.DistanceTo(other.GetOrigin()))) {
    return false;
  }
  if (paramMap) {
    const VyrMathDirection &first = other.GetFirstDirection(), &second = other.GetSecondDirection();
    // Rows give the new u and v: a move that doubles lengths and keeps the directions yields 2, 0,
    // 0, 2.
    const double matrix[4] = {u * first, v * first, u * second, v * second};
    const VyrMathVector shift = origin - other.GetOrigin();
    *paramMap = VyrMathTransformation2D(matrix, {shift * first, shift * second});
  }
  return true;
}
