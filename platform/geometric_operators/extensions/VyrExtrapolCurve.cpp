#include "VyrExtrapolCurve.h"

#include <algorithm>
#include <cmath>

#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrIntersectionCurve.h"
#include "VyrIntersectionExtension.h"
#include "VyrTolerance.h"

namespace {

// Length of a chain of chords: never above that of the curve.
double GetChordLength(const VyrCurve& curve, double from, double to) {
  constexpr int kSteps = 32;
  const VyrCurve* const owner = curve.GetParamOwner();
  VyrMathPoint last = curve.EvalPoint({from, owner});
  double length = 0;
  for (int i = 1; i <= kSteps; ++i) {
    const VyrMathPoint next = curve.EvalPoint({std::lerp(from, to, double(i) / kSteps), owner});
    length += last.DistanceTo(next);
    last = next;
  }
  return length;
}

}  // namespace

VyrExtrapolCurve::VyrExtrapolCurve(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvParam& from, double length,
                                   int direction, VyrSoftwareConfiguration* configuration)
    : VyrGeoOperator(factory, configuration),
      curve_(curve),
      from_(from),
      length_(length),
      direction_(direction < 0 ? -1 : 1) {}

int VyrExtrapolCurve::Run() {
  if (!(length_ > 0) || !std::isfinite(length_)) throw VyrKroInputError("GeoOpInputLength_ERR_108");
  const VyrCrvLimits before = curve_->GetLimits();
  const VyrCurve* const owner = curve_->GetParamOwner();
  const double from = from_.GetParam(), enough = length_ - curve_->GetTolerance().GetLengthTolerance();
  double ahead = length_;
  constexpr int kMostTries = 20;
  for (int i = 0; i < kMostTries; ++i) {
    VyrCrvLimits wanted = before;
    wanted.AddInside({from + direction_ * ahead, owner});
    const bool reached = curve_->IsATypeOf(VyrIntersectionCurve::kTypeId)
                             ? VyrExtendIntersection(static_cast<VyrIntersectionCurve*>(curve_), wanted)
                             : curve_->Extend(wanted);
    if (!reached) break;
    const double length = GetChordLength(*curve_, from, from + direction_ * ahead);
    if (length >= enough) return 0;
    // Parameters run faster than the curve: the rest is asked for at the speed met so far, but never a jump.
    ahead *= std::clamp(1.01 * length_ / std::max(length, 0.1 * length_), 1.01, 4.0);
  }
  curve_->SetLimits(before);
  throw VyrGeometricObjectsInternalError("GeoObIntExtrapolation_ERR_101");
}

bool VyrExtrapolCurve::RunAsFarAsItGoes() {
  const VyrCrvLimits before = curve_->GetLimits();
  const auto getEnd = [&](const VyrCrvLimits& limits) {
    return (direction_ > 0 ? limits.GetHigh() : limits.GetLow()).GetParam();
  };
  try {
    Run();
  } catch (const VyrGeometricObjectsInternalError&) {
    auto* const intersection = dynamic_cast<VyrIntersectionCurve*>(curve_);
    const auto extend = [&](double length) {
      VyrCrvLimits wanted = before;
      wanted.AddInside({from_.GetParam() + direction_ * length, curve_->GetParamOwner()});
      return intersection ? VyrExtendIntersection(intersection, wanted) : curve_->Extend(wanted);
    };
    // What follows two surfaces ends with them, as at an apex: then half of the way may be left.
    constexpr int kMostHalvings = 8;
    double length = length_;
    for (int i = 0; !extend(length) && intersection && i < kMostHalvings; ++i) length /= 2;
  }
  return direction_ * (getEnd(curve_->GetLimits()) - getEnd(before)) > curve_->GetTolerance().GetParametricTolerance();
}
