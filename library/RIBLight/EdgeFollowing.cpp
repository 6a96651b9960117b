/*
 * Widens the working limits of a surface to take in a place that lies within the outer limits but
 * not in the inner ones, and answers whether they grew. A place on the seam of a closed direction
 * does not push the limit on that side; beyond the limits it sets the switch instead.
 */
#include "EdgeFollowing.h"

#include <cmath>

#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"

namespace {
// Whether the place lies on the seam at the low or at the high end of a closed direction. The switch tells that it then
// lies beyond the working limits.
struct Seam {
  Seam(bool isClosed, double at, double low, double high, double workingLow, double workingHigh, double tolerance)
      : isLow(isClosed && std::abs(at - low) < tolerance),
        isHigh(isClosed && std::abs(at - high) < tolerance),
        isSwitch((isLow && at < workingLow - tolerance) || (isHigh && at > workingHigh + tolerance)) {}
  // The order matters: isSwitch is computed from the two before it. With a closed range of 0 to 10
  // and working limits of 2 to 6, a place at 10 is high and a switch.
  const bool isLow, isHigh, isSwitch;
};

bool Widen(double at, const Seam& seam, double& low, double& high) {
  const bool isBelow = at < low && !seam.isLow, isAbove = at > high && !seam.isHigh;
  if (isBelow) low = at;
  if (isAbove) high = at;
  return isBelow || isAbove;
}
}  // namespace

bool IncludeParamAndTestUVSwitch(const VyrSurParam* param, int* uvSwitch, const VyrSurLimits* inner,
                                 const VyrSurLimits& outer, VyrSurface* surface, VyrSurLimits& working) {
  // Cleared first, so that an early return leaves no old value behind.
  if (uvSwitch) *uvSwitch = 0;
  if (VyrIsMissing({param, inner, surface})) return false;
  if (!outer.IsContaining(*param) || inner->IsContaining(*param)) return false;
  const double tolerance = surface->GetTolerance().GetResolution();
  double minU, minV, maxU, maxV, lowU, lowV, highU, highV;
  surface->GetLimits().GetExtremities(minU, minV, maxU, maxV);
  working.GetExtremities(lowU, lowV, highU, highV);
  const Seam seamU(surface->IsClosedU(), param->GetU(), minU, maxU, lowU, highU, tolerance);
  const Seam seamV(surface->IsClosedV(), param->GetV(), minV, maxV, lowV, highV, tolerance);
  if (uvSwitch && (seamU.isSwitch || seamV.isSwitch)) *uvSwitch = 1;
  const bool hasWidenedU = Widen(param->GetU(), seamU, lowU, highU);
  // Kept apart from the call for U, since a joined "or" would skip V once U had grown.
  const bool hasWidenedV = Widen(param->GetV(), seamV, lowV, highV);
  working.SetExtremities(lowU, lowV, highU, highV);
  return hasWidenedU || hasWidenedV;
}
