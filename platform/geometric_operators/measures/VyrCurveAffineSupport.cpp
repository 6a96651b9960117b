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
  if (VyrFindGreatest([&](double t) { return eval(t).DistanceTo(start); }, places, &far) <= resolution) return 0;
  const VyrMathLine line(start, VyrMathDirection(eval(far) - start));
  if (VyrFindGreatest([&](double t) { return line.DistanceTo(eval(t)); }, places, &aside) <= resolution) return 0;
  dimension_ = 2;
  const VyrMathPlane plane(start, line.GetDirection(), eval(aside) - start);
  if (VyrFindGreatest([&](double t) { return plane.DistanceTo(eval(t)); }, places) > resolution) dimension_ = 3;
  return 0;
}

int VyrCurveAffineSupport::GetDimension() {
  if (dimension_ < 0) Run();
  return dimension_;
}

VyrCurveAffineSupport* VyrCreateCurveAffineSupport(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrCurve* curve, VyrSkillValue skill) {
  return VyrMakeOperator<VyrCurveAffineSupport>(skill, {curve}, factory, configuration, curve);
}
