/*
 * Answers evaluation, range, growth, bounding and comparison of a space curve from a spline basis
 * and its homogeneous poles. The basis does the spline arithmetic; the code here splits off
 * weights and checks tolerances. Both members have to change together, as in Grow, since the knots
 * fix the number of poles.
 */
#include "VyrNurbsCurve.h"

#include <cmath>

#include "VyrGrownShapes.h"
#include "VyrMathBox.h"
#include "VyrMathTransformation.h"
#include "VyrTolerance.h"

VyrNurbsCurve::VyrNurbsCurve(VyrGeoFactory* factory, const VyrNurbsBasis& basis, const VyrNurbsPoles& poles)
    : VyrCurve(factory), basis_(basis), poles_(poles) {
  low_ = basis_.GetLow();
  high_ = basis_.GetHigh();
}

void VyrNurbsCurve::EvalAt(double t, int order, VyrCrvEvalLocal& result) const {
  // Room for order 3 at most. EvalCurve has already divided the entries by the weight.
  VyrNurbsPole d[4];
  basis_.EvalCurve(poles_, t, order, d);
  result.point = {d[0].x, d[0].y, d[0].z};
  if (order > 0) result.d1 = {d[1].x, d[1].y, d[1].z};
  if (order > 1) result.d2 = {d[2].x, d[2].y, d[2].z};
  if (order > 2) result.d3 = {d[3].x, d[3].y, d[3].z};
}

void VyrNurbsCurve::GetKnots(double low, double high, std::vector<double>& knots) const {
  basis_.GetInnerKnots(low, high, knots);
}

void VyrNurbsCurve::GetMaxRange(double& low, double& high) const {
  low = basis_.GetLow();
  high = basis_.GetHigh();
}

void VyrNurbsCurve::Grow(double& low, double& high) {
  VyrGrownShapes::Keep(*this, basis_, poles_);
  // Extend changes nothing when it fails, so the clamps below hand back what was reached: with
  // knots 0 to 10 and -1 to 12 wanted, a failure leaves 0 to 10.
  if (low < basis_.GetLow() || high > basis_.GetHigh()) basis_.Extend(low, high, poles_);
  low = std::max(low, basis_.GetLow());
  high = std::min(high, basis_.GetHigh());
}

void VyrNurbsCurve::AddPieceTo(VyrMathBox& box, double low, double high) const {
  // With positive weights the piece lies in the convex hull of these poles, which fit it closer
  // than those of the whole curve.
  for (const VyrNurbsPole& pole : basis_.ConvertPoles(poles_, basis_.GetPart(low, high))) {
    box.AddInside(VyrMathPoint(pole.x / pole.w, pole.y / pole.w, pole.z / pole.w));
  }
}

bool VyrNurbsCurve::HasSamePoles(const VyrCurve& other, const VyrMathTransformation& move) const {
  const auto* curve = dynamic_cast<const VyrNurbsCurve*>(&other);
  if (!curve || curve->poles_.size() != poles_.size()) return false;
  VyrRawColldouble knots, otherKnots;
  VyrRawCollint counts, otherCounts;
  basis_.GetKnots(knots, counts);
  curve->basis_.GetKnots(otherKnots, otherCounts);
  // The first count is degree + 1, so equal counts also mean equal degrees.
  if (!(counts == otherCounts)) return false;
  const VyrTolerance& tolerance = GetTolerance();
  for (int i = 1; i <= knots.Size(); ++i) {
    // Only distances from the first knot matter: 0, 2, 5 matches 10, 12, 15.
    if (std::abs((knots[i] - knots[1]) - (otherKnots[i] - otherKnots[1])) > tolerance.GetParametricTolerance()) {
      return false;
    }
  }
  for (std::size_t i = 0; i < poles_.size(); ++i) {
    const VyrNurbsPole &a = poles_[i], &b = curve->poles_[i];
    const VyrMathPoint moved = move * VyrMathPoint(a.x / a.w, a.y / a.w, a.z / a.w);
    const bool isSameWeight = std::abs(a.w - b.w) <= tolerance.GetRelativePrecision() * (a.w + b.w);
    if (!isSameWeight || moved.DistanceTo({b.x / b.w, b.y / b.w, b.z / b.w}) > tolerance.GetLengthTolerance()) {
      return false;
    }
  }
  return true;
}
