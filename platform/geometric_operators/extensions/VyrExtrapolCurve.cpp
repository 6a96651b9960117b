/*
 * Extends a curve beyond a parameter, towards its low or its high end, until the added piece has a
 * wanted length. Lengths are asked for in space but curves are extended in parameters, so Run
 * tries, measures by chords and asks for more. Run gives the full length or puts the limits back
 * and throws; RunAsFarAsItGoes builds on it, settles for less and tells whether the end moved.
 * Both change the curve itself.
 */
#include "VyrExtrapolCurve.h"

#include <algorithm>
#include <cmath>

#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrIntersectionCurve.h"
#include "VyrIntersectionExtension.h"
#include "VyrIsAtLevel.h"
#include "VyrTolerance.h"

namespace {

// Length of a chain of chords: never above that of the curve.
double GetChordLength(const VyrCurve& curve, double from, double to) {
  constexpr int kSteps = 32;
  const VyrCurve* const owner = curve.GetParamOwner();
  VyrMathPoint last = curve.EvalPoint({from, owner});
  double length = 0;
  // from may lie above to: the steps then run downwards, and the length still comes out positive.
  for (int i = 1; i <= kSteps; ++i) {
    const VyrMathPoint next = curve.EvalPoint({std::lerp(from, to, double(i) / kSteps), owner});
    length += last.DistanceTo(next);
    last = next;
  }
  return length;
}

bool ExtendCurve(VyrCurve* curve, const VyrCrvLimits& wanted, const VyrSoftwareConfiguration* configuration) {
  // An intersection curve is extended through its surfaces or not at all. Another edge curve tries
  // that way first at the configured level and falls back on its own Extend, which other curves
  // use directly.
  auto* const edgeCurve = dynamic_cast<VyrEdgeCurve*>(curve);
  if (curve->IsATypeOf(VyrIntersectionCurve::kTypeId)) return VyrExtendIntersection(edgeCurve, wanted, configuration);
  // By themselves the curves of an edge part beyond its end.
  const bool staysOnSurfaces = edgeCurve && VyrIsAtLevel(configuration, VyrKroVersionLevel_Extrapol_MergedIntersection);
  return (staysOnSurfaces && VyrExtendIntersection(edgeCurve, wanted, configuration)) || curve->Extend(wanted);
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
    // Built from the former limits in each try, so the other end stays where it was.
    VyrCrvLimits wanted = before;
    wanted.AddInside({from + direction_ * ahead, owner});
    if (!ExtendCurve(curve_, wanted, GetSoftwareConfiguration())) break;
    const double length = GetChordLength(*curve_, from, from + direction_ * ahead);
    if (length >= enough) return 0;
    // Parameters run faster than the curve: the rest is asked for at the speed met so far, but never a jump.
    ahead *= std::clamp(1.01 * length_ / std::max(length, 0.1 * length_), 1.01, 4.0);
  }
  // Earlier tries may have lengthened the curve, though not by enough.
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
    const bool isIntersection = curve_->IsATypeOf(VyrIntersectionCurve::kTypeId);
    // Here the length is taken as a parameter step and no longer measured: whatever the curve
    // gives is kept.
    const auto extend = [&](double length) {
      VyrCrvLimits wanted = before;
      wanted.AddInside({from_.GetParam() + direction_ * length, curve_->GetParamOwner()});
      return ExtendCurve(curve_, wanted, GetSoftwareConfiguration());
    };
    // What follows two surfaces ends with them, as at an apex: then half of the way may be left.
    constexpr int kMostHalvings = 8;
    double length = length_;
    // Curves other than intersections get a single attempt. For intersections the last one is at
    // 1/256 of the length.
    for (int i = 0; !extend(length) && isIntersection && i < kMostHalvings; ++i) length /= 2;
  }
  // The factor direction_ makes growth positive at both ends: a low end that went from 0 to -2
  // gives 2.
  return direction_ * (getEnd(curve_->GetLimits()) - getEnd(before)) > curve_->GetTolerance().GetParametricTolerance();
}
