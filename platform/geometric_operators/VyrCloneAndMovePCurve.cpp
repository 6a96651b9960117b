/*
 * Carries a p-curve over to another surface through a map of the parameter plane. Run takes one of
 * three ways: a spline has its poles mapped, a line whose mapped derivative keeps length one
 * becomes a new line, and other curves are sampled and rebuilt as a spline. GetPCurve runs the
 * operator when needed, and setting a new map makes it run again.
 */
#include "VyrCloneAndMovePCurve.h"

#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrMathVector2D.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrResultCurves.h"
#include "VyrSurface.h"

namespace {

// Taking away the image of the zero vector removes the shift of the map, since a derivative turns
// and scales but does not move.
VyrMathVector2D Turn(const VyrMathTransformation2D& map, const VyrMathVector2D& vector) {
  return map * vector - map * VyrMathVector2D();
}

}  // namespace

VyrCloneAndMovePCurve::VyrCloneAndMovePCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrPCurve* curve, const VyrCrvLimits& limits, VyrSurface* target,
                                             double tolerance)
    : VyrGeoOperator(factory, configuration), curve_(curve), limits_(limits), target_(target), tolerance_(tolerance) {}

void VyrCloneAndMovePCurve::SetTransformation(const VyrMathTransformation2D& map) {
  map_ = map;
  done_ = false;
}

int VyrCloneAndMovePCurve::Run() {
  done_ = true;
  const double low = limits_.GetLow().GetParam(), high = limits_.GetHigh().GetParam();
  if (const auto* spline = dynamic_cast<const VyrPNurbsCurve*>(curve_)) {
    VyrNurbsPoles poles = spline->GetPoles();
    for (VyrNurbsPole& pole : poles) {
      // Poles are stored multiplied by their weight, so the point is divided out, mapped and
      // multiplied again: x = 6 with w = 2 is mapped as 3.
      const VyrMathPoint2D moved = map_ * VyrMathPoint2D(pole.x / pole.w, pole.y / pole.w);
      pole.x = moved.GetX() * pole.w;
      pole.y = moved.GetY() * pole.w;
    }
    result_ = new VyrPNurbsCurve(GetFactory(), target_, spline->GetBasis(), poles);
    result_->SetLimits({{low, result_}, {high, result_}});
    return 0;
  }
  // A p-line stays one when its parameters do.
  const auto getPlace = [&](double t) {
    VyrPCrvEvalLocal at;
    curve_->EvalUVAt(t, 1, at);
    return VyrTrack::Place{t, map_ * at.uv, Turn(map_, at.d1), 1};
  };
  const VyrTrack::Place start = getPlace(low), end = getPlace(high);
  // If the map doubles a derivative of length 1, the test fails and the line is sampled below
  // instead.
  if (dynamic_cast<const VyrPLine*>(curve_) && std::abs(start.d.Norm() - 1) < VyrMathh2) {
    const VyrMathPoint2D origin = getPlace(0).uv;
    result_ = new VyrPLine(GetFactory(), target_, {origin.GetX(), origin.GetY(), target_},
                           {end.uv.GetX(), end.uv.GetY(), target_});
    result_->SetLimits({{low, result_}, {high, result_}});
    return 0;
  }
  std::vector<VyrTrack::Place> places{start};
  const std::function<void(const VyrTrack::Place&, const VyrTrack::Place&)> add = [&](const auto& a, const auto& b) {
    const VyrTrack::Place middle = getPlace((a.t + b.t) / 2);
    // Middle of the cubic that has the points and derivatives of both ends; over a span of 0.8 the
    // difference of the derivatives counts with 0.1.
    const VyrMathPoint2D guess = (a.uv + b.uv) * 0.5 + (a.d - b.d) * ((b.t - a.t) / 8);
    const VyrMathVector2D off = guess - middle.uv;
    // Only the middle is compared, hence the stricter tenth of the tolerance. A span that fails is
    // halved, and both halves are tested in turn.
    if (off.Norm() > tolerance_ / 10) {
      add(a, middle);
      add(middle, b);
    } else {
      // The start of the span is in the list already, so adding just its end keeps the places in
      // order and without doubles.
      places.push_back(b);
    }
  };
  constexpr int kParts = 8;
  VyrTrack::Place last = start;
  for (int i = 1; i <= kParts; ++i) {
    const VyrTrack::Place next = i == kParts ? end : getPlace(std::lerp(low, high, double(i) / kParts));
    add(last, next);
    last = next;
  }
  result_ = VyrMakeSpline(GetFactory(), target_, places);
  return 0;
}

VyrPCurve* VyrCloneAndMovePCurve::GetPCurve() {
  if (!done_) Run();
  return result_;
}

VyrCloneAndMovePCurve* VyrCreateCloneAndMovePCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrPCurve* curve, const VyrCrvLimits& limits, VyrSurface* target,
                                                   double tolerance) {
  if (!factory || !curve || !target) return VyrKronull(), nullptr;
  return new VyrCloneAndMovePCurve(factory, configuration, curve, limits, target, tolerance);
}
