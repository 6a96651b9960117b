/*
 * Tells whether a curve lies on a line, in a plane or in neither, within the resolution of its
 * tolerance. Run does the search once and keeps the result in dimension_, which is negative until
 * then. IsStraight first tries three points and starts the full search only if they do not already
 * rule out a line.
 */
#include "VyrCurveAffineSupport.h"

#include "VyrCurve.h"
#include "VyrFindGreatest.h"
#include "VyrMakeOperator.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrTolerance.h"

VyrCurveAffineSupport::VyrCurveAffineSupport(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve)
    : VyrGeoOperator(factory, configuration), curve_(curve) {}

// The line to the point farthest from the start, then the plane through the point farthest from that line.
int VyrCurveAffineSupport::Run() {
  const double low = curve_->GetLimits().GetLow().GetParam(), high = curve_->GetLimits().GetHigh().GetParam();
  const double resolution = curve_->GetTolerance().GetResolution();
  std::vector<double> places{low};
  curve_->GetBreaks(low, high, places);
  places.push_back(high);
  const auto eval = [this](double t) {
    VyrCrvEvalLocal local;
    curve_->EvalAt(t, 0, local);
    return local.point;
  };
  double far = low, aside = low;
  const VyrMathPoint start = eval(low);
  dimension_ = 1;
  // A curve that never leaves its start by more than the resolution ends here too and counts as
  // dimension 1.
  if (VyrFindGreatest([&](double t) { return eval(t).DistanceTo(start); }, places, &far) <= resolution) return 0;
  const VyrMathLine line(start, VyrMathDirection(eval(far) - start));
  if (VyrFindGreatest([&](double t) { return line.DistanceTo(eval(t)); }, places, &aside) <= resolution) return 0;
  dimension_ = 2;
  // The point aside is off the line by more than the resolution, so the two directions span a
  // plane.
  const VyrMathPlane plane(start, line.GetDirection(), eval(aside) - start);
  if (VyrFindGreatest([&](double t) { return plane.DistanceTo(eval(t)); }, places) > resolution) dimension_ = 3;
  return 0;
}

int VyrCurveAffineSupport::GetDimension() {
  if (dimension_ < 0) Run();
  return dimension_;
}

bool VyrCurveAffineSupport::IsStraight() {
  if (dimension_ >= 0) return dimension_ == 1;
  VyrMathPoint corners[3];
  for (const int i : {0, 1, 2}) {
    VyrCrvParam at;
    at.SetParam(i / 3.0, curve_->GetLimits());
    corners[i] = curve_->EvalPoint(at);
  }
  const VyrMathVector sides[] = {corners[1] - corners[0], corners[2] - corners[1], corners[0] - corners[2]};
  const double longest = std::max({sides[0].Norm(), sides[1].Norm(), sides[2].Norm()});
  // No line comes as near to all corners of a triangle as half of its least height.
  const double height = longest > 0 ? (sides[0] ^ sides[1]).Norm() / longest : 0;
  return height <= 2 * curve_->GetTolerance().GetResolution() && GetDimension() == 1;
}

VyrCurveAffineSupport* VyrCreateCurveAffineSupport(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrCurve* curve, VyrSkillValue skill) {
  return VyrMakeOperator<VyrCurveAffineSupport>(skill, {curve}, factory, configuration, curve);
}
