/*
 * Widens curve limits by a ratio at each end, keeps them within the greatest limits and, given a
 * curve, extrapolates it towards what is still missing. The result first comes from the limits
 * alone; after extrapolation has been tried, it is replaced by what the curve really covers.
 */
#include "VyrExtandCrvLimits.h"

#include "VyrCrvLimits.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolCurve.h"
#include "VyrIsAtLevel.h"
#include "VyrKronull.h"

namespace {
// Within the present limits of the curve, with parameters that belong to it.
VyrCrvLimits ClipToCurve(VyrCrvLimits limits, const VyrCurve& curve) {
  limits.SetToIntersection(curve.GetLimits());
  if (limits.IsEmpty()) return limits;
  return {VyrCrvParam(limits.GetLow().GetParam(), &curve), VyrCrvParam(limits.GetHigh().GetParam(), &curve)};
}

void Extrapolate(VyrSoftwareConfiguration* configuration, VyrCurve* curve, const VyrCrvParam& end,
                 const VyrCrvParam& wanted, int direction) {
  // Positive only where the wanted end lies outside. At the low end, with direction -1 and the end
  // at 0, wanted -2 gives 2, while wanted 1 gives -1 and nothing happens.
  const double length = direction * (wanted.GetParam() - end.GetParam());
  if (length <= 0) return;
  try {
    VyrExtrapolCurve(curve->GetFactory(), curve, end, length, direction, configuration).RunAsFarAsItGoes();
  } catch (const VyrError&) {
    // The curve stays as it was, and the limits with it.
  }
}
}  // namespace

void VyrExtandCrvLimits(VyrSoftwareConfiguration* configuration, const VyrCrvLimits& limits,
                        const VyrCrvLimits& maxLimits, double ratio, VyrCrvLimits& result, VyrCurve* curve,
                        const double* lowRatio, const double* highRatio) {
  const VyrCrvLimits greatest = maxLimits;  // the result may stand in the place of either
  VyrCrvParam low, high;
  // A ratio of 0.1 asks for the ends at -0.1 and 1.1 of the limits.
  low.SetParam(-(lowRatio ? *lowRatio : ratio), limits);
  high.SetParam(1 + (highRatio ? *highRatio : ratio), limits);
  const VyrCrvLimits wide(low, high);
  const bool isBeyond = limits.GetLow() < greatest.GetLow() || limits.GetHigh() > greatest.GetHigh();

  result = wide;
  // Below this level, limits that already stick out of the greatest ones are not clipped.
  if (!isBeyond || VyrIsAtLevel(configuration, VyrKroVersionLevel_RibSweep_SupportExtrapolation)) {
    result.SetToIntersection(greatest);
  }
  if (!curve || greatest.IsContaining(wide)) return;
  if (!curve->GetFactory()) return VyrKronull();
  Extrapolate(configuration, curve, greatest.GetLow(), low, -1);
  Extrapolate(configuration, curve, greatest.GetHigh(), high, 1);
  result = ClipToCurve(wide, *curve);
}
