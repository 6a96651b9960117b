/*
 * Ties two p-curves into one edge curve through a table of parameters; construction and rebuilding
 * share one path, and growth hands the new limits on to the curves.
 */
#include "VyrIntersectionCurve.h"

#include "VyrErrors.h"
#include "VyrGeoInput.h"
#include "VyrPCurve.h"

VyrIntersectionCurve::VyrIntersectionCurve(VyrGeoFactory* factory, VyrPCurve* first, const VyrCrvLimits& firstLimits,
                                           VyrPCurve* second, const VyrCrvLimits& secondLimits,
                                           const VyrMathSetOfPointsND& params, double gap)
    : VyrEdgeCurve(factory) {
  Rebuild(first, firstLimits, second, secondLimits, params, gap);
}

VyrCurve* VyrIntersectionCurve::GetOtherCurve(const VyrCurve* curve) const {
  return GetOtherPart(curve);
}

void VyrIntersectionCurve::Rebuild(VyrPCurve* first, const VyrCrvLimits& firstLimits, VyrPCurve* second,
                                   const VyrCrvLimits& secondLimits, const VyrMathSetOfPointsND& params, double gap) {
  // Checked before anything is assembled, so that a bad gap leaves the present curves as they
  // were.
  if (!VyrIsDistance(gap)) throw VyrKroInputError("EdgeCurveInGap");
  AssembleCommonPart(first, firstLimits, second, secondLimits, &params);
  RaiseGap(gap);
}

void VyrIntersectionCurve::Grow(double& low, double& high) {
  double widestLow, widestHigh;
  GetMaxRange(widestLow, widestHigh);
  // Needs low <= low_ and high_ <= high. With low_ 0 and -2 asked, a widest of -1 gives -1, one of
  // 0.5 gives 0.
  low = std::clamp(widestLow, low, low_);
  high = std::clamp(widestHigh, high_, high);
  // Lines reach farther than their limits, which follow.
  for (int i = 1; i <= GetNbCurves(); ++i) {
    VyrCurve* const curve = GetCurve(i);
    curve->Extend(ConvertLimits({{low, this}, {high, this}}, curve));
  }
}
