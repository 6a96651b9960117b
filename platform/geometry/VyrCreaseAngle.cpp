/*
 * Compares the normals a billionth of the part's width to either side of the line, at three places
 * along it, and keeps the largest angle. Direction 1 holds U at the place, direction 2 holds V.
 */
#include "VyrCreaseAngle.h"

#include <algorithm>
#include <cmath>

#include "VyrMathVector.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"

double VyrGetCreaseAngle(const VyrSurface& surface, const VyrSurLimits& part, int direction, double place) {
  double low[2], high[2];
  part.GetExtremities(low[0], low[1], high[0], high[1]);
  const int k = direction - 1;
  const double beside = 1e-9 * (high[k] - low[k]);
  double angle = 0;
  for (const double ratio : {0.1, 0.4, 0.7}) {
    const double along = std::lerp(low[1 - k], high[1 - k], ratio);
    const auto getNormal = [&](double across, VyrMathVector& normal) {
      return surface.EvalNormal(k == 0 ? VyrSurParam(across, along) : VyrSurParam(along, across), normal);
    };
    VyrMathVector before, behind;
    // A place without a normal on either side is left out.
    if (!getNormal(place - beside, before) || !getNormal(place + beside, behind)) continue;
    angle = std::max(angle, before.GetAngleTo(behind));
  }
  return angle;
}
