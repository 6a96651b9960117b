/*
 * Measures how well the curves joined in an edge curve agree, between two points on it or over its
 * whole limits. Gaps are distances between points with the same edge curve parameter, and angles
 * are taken between the surface normals on both sides. Every measure is a function of that
 * parameter, which VyrFindGreatest searches from break to break.
 */
#include "VyrEdgeCurveQuality.h"

#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFindGreatest.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"

namespace {

// Ends and breaks of the part, rising.
std::vector<double> GetPlaces(const VyrEdgeCurve& curve, const VyrCrvParam& a, const VyrCrvParam& b) {
  // The start may have the greater parameter, but the search needs rising places.
  const double low = std::min(a.GetParam(), b.GetParam()), high = std::max(a.GetParam(), b.GetParam());
  std::vector<double> places{low};
  curve.GetBreaks(low, high, places);
  places.push_back(high);
  return places;
}

}  // namespace

VyrEdgeCurveQuality::VyrEdgeCurveQuality(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end,
                                         VyrCurve* c1, VyrCurve* c2)
    : VyrGeoOperator(factory, configuration),
      curve_(curve),
      start_(start ? start->GetParam() : curve->GetLimits().GetLow()),
      end_(end ? end->GetParam() : curve->GetLimits().GetHigh()),
      c1_(c1),
      c2_(c2) {}

double VyrEdgeCurveQuality::MeasureGap(VyrCurve* a, VyrCurve* b, VyrCrvParam* onA, VyrCrvParam* onB) const {
  double at = 0;
  const double gap = VyrFindGreatest(
      [&](double t) {
        const VyrCrvParam param(t, curve_);
        // Both points belong to the same parameter of the edge curve, so the result can exceed the
        // distance to the nearest point of the other curve.
        return a->EvalPoint(curve_->ConvertParam(param, a)).DistanceTo(b->EvalPoint(curve_->ConvertParam(param, b)));
      },
      GetPlaces(*curve_, start_, end_), &at);
  if (onA) *onA = curve_->ConvertParam({at, curve_}, a);
  if (onB) *onB = curve_->ConvertParam({at, curve_}, b);
  return gap;
}

double VyrEdgeCurveQuality::ComputeMaxGap(VyrCrvParam* on1, VyrCrvParam* on2, double) {
  if (!c1_ || !c2_) return ComputeGlobalMaxGap(on1, on2);
  return MeasureGap(c1_, c2_, on1, on2);
}

double VyrEdgeCurveQuality::ComputeGlobalMaxGap(VyrCrvParam* on1, VyrCrvParam* on2, double) {
  double greatest = 0;
  // Gives the outputs a value even if no pair has a gap above zero.
  if (on1) *on1 = start_;
  if (on2) *on2 = start_;
  for (int i = 1; i <= curve_->GetNbCurves(); ++i) {
    // Each pair is measured once: three curves give 1-2, 1-3 and 2-3.
    for (int j = i + 1; j <= curve_->GetNbCurves(); ++j) {
      VyrCrvParam onA, onB;
      const double gap = MeasureGap(curve_->GetCurve(i), curve_->GetCurve(j), &onA, &onB);
      if (gap <= greatest) continue;
      greatest = gap;
      if (on1) *on1 = onA;
      if (on2) *on2 = onB;
    }
  }
  return greatest;
}

void VyrEdgeCurveQuality::ComputeOrientedMinMaxAngle(short side1, short side2, short sign, double& low, double& high) {
  for (const VyrCurve* curve : {c1_, c2_}) {
    // getNormal casts both curves to VyrPCurve without a further check.
    if (!VyrAs<VyrPCurve>(curve)) throw VyrKroInputError("GeoOpInputNoPCurve_ERR_112");
  }
  const auto getNormal = [this](VyrCurve* curve, const VyrCrvParam& at, short side) {
    const VyrPCurve* const pcurve = static_cast<const VyrPCurve*>(curve);
    VyrMathVector normal;
    pcurve->GetSurface()->EvalNormal(pcurve->EvalSurParam(curve_->ConvertParam(at, pcurve)), normal);
    return normal * side;
  };
  const auto getAngle = [&](double t) {
    const VyrCrvParam at(t, curve_);
    const VyrMathVector n1 = getNormal(c1_, at, side1), n2 = getNormal(c2_, at, side2);
    VyrMathVector tangent = curve_->EvalFirstDerivative(at);
    tangent.Normalize();
    // The signed angle from n1 to n2 around the tangent. Normals along x and y with the tangent
    // along z give atan2(1, 0), a quarter turn, and a sign of -1 reverses it. The tangent must
    // have unit length, while the lengths of the normals cancel out.
    return std::atan2(sign * ((n1 ^ n2) * tangent), n1 * n2);
  };
  const std::vector<double> places = GetPlaces(*curve_, start_, end_);
  high = VyrFindGreatest(getAngle, places);
  // The least angle is the negated greatest of the negated angle.
  low = -VyrFindGreatest([&](double t) { return -getAngle(t); }, places);
}
