/*
 * Carries a curve in a surface's parameters, between two limits, through a 2D transformation onto
 * a target surface. Run takes the curve's own mapped form if that keeps the parameters, and
 * otherwise builds a spline through places chosen by repeated halving. Set the transformation
 * before asking for the result: GetPCurve runs the operator if needed, then hands out the same
 * result until SetTransformation is called again.
 */
#include "VyrCloneAndMovePCurve.h"

#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrMathVector2D.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSurface.h"

namespace {

// Applied to a vector, the map adds its shift as well, which a derivative must not get. Taking off
// the image of the zero vector leaves the linear part: with a pure shift of (5, 0), (1, 2) gives
// (6, 2) - (5, 0) = (1, 2).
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
  // A mapped curve is exact; it serves where its parameters are the same.
  double scale = 1;
  if (VyrPCurve* const exact = curve_->CreateMapped(GetFactory(), target_, map_, scale)) {
    if (std::abs(scale - 1) < VyrMathh2) {
      exact->SetLimits({{low, exact}, {high, exact}});
      result_ = exact;
      return 0;
    }
    GetFactory()->Remove(exact, 0);
  }
  const auto getPlace = [&](double t) {
    VyrPCrvEvalLocal at;
    curve_->EvalUVAt(t, 1, at);
    return VyrTrack::Place{t, map_ * at.uv, Turn(map_, at.d1), 1};
  };
  const VyrTrack::Place start = getPlace(low), end = getPlace(high);
  std::vector<VyrTrack::Place> places{start};
  const std::function<void(const VyrTrack::Place&, const VyrTrack::Place&)> add = [&](const auto& a, const auto& b) {
    const VyrTrack::Place middle = getPlace((a.t + b.t) / 2);
    // The middle of the cubic that has the places and derivatives of both ends. For t squared from
    // 0 to 1 it is 0.5 + (0 - 2) / 8 = 0.25, which is exact.
    const VyrMathPoint2D guess = (a.uv + b.uv) * 0.5 + (a.d - b.d) * ((b.t - a.t) / 8);
    const VyrMathVector2D off = guess - middle.uv;
    if (off.Norm() > tolerance_ / 10) {
      add(a, middle);
      add(middle, b);
    } else {
      places.push_back(b);
    }
  };
  // Only the middle of a part is tested. A full wave would meet the guess there by symmetry and
  // never be split, so the range is divided first.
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
  if (VyrIsMissing({factory, curve, target})) return nullptr;
  return new VyrCloneAndMovePCurve(factory, configuration, curve, limits, target, tolerance);
}
