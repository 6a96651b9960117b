#include "VyrExtandSurLimits.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VyrErrors.h"
#include "VyrExtrapolSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKronull.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"

namespace {
// Low u, high u, low v, high v; a side is the bit of its position.
using SideBounds = std::array<double, 4>;

SideBounds GetBounds(const VyrSurLimits& limits) {
  SideBounds bounds;
  limits.GetExtremities(bounds[0], bounds[2], bounds[1], bounds[3]);
  return bounds;
}

// Grows the surface at one corner by what the limits reach beyond it, unless that is less than the resolution.
void Extrapolate(VyrSoftwareConfiguration* configuration, VyrSurface* surface, const VyrSurParam& corner, double u,
                 double v, bool isLow) {
  VyrGeoFactory* const factory = surface->GetFactory();
  VyrMathVector du, dv;
  surface->EvalFirstDerivatives(corner, du, dv);
  u = std::max(u, 0.0);
  v = std::max(v, 0.0);
  const double lengthU = u * du.Norm(), lengthV = v * dv.Norm(), resolution = factory->GetResolution();
  int kind = 0;
  if (u > 0 && v > 0 && std::hypot(lengthU, lengthV) > resolution) {
    kind = isLow ? 5 : 8;
  } else if (lengthU > resolution) {
    kind = isLow ? 1 : 2;
    v = 0;
  } else if (lengthV > resolution) {
    kind = isLow ? 3 : 4;
    u = 0;
  }
  if (kind == 0) return;
  const double sense = isLow ? -1 : 1;
  try {
    VyrExtrapolSurface(factory, surface, corner, kind, {sense * u, sense * v, surface}, 0, configuration, 1).Run();
  } catch (const VyrError&) {
    // The limits follow from what the surface offers.
  }
}

// At older levels the sides of the mask grow first, and the opposite ones then by a part of the new size.
SideBounds GetRatiosOfSecondPass(const SideBounds& ratios, int firstSides) {
  SideBounds adjusted = ratios;
  for (int k = 0; k < 4; ++k) {
    if (!(firstSides & 1 << k)) continue;
    adjusted[k ^ 1] = ratios[k ^ 1] / (ratios[k] + 1);
    adjusted[k] = 0;
  }
  return adjusted;
}
}  // namespace

void VyrExtandSurLimits(VyrSoftwareConfiguration* configuration, const VyrSurLimits& current,
                        const VyrSurLimits& maximum, double ratio, VyrSurLimits& result, VyrSurface* surface,
                        int sideMask, int extrapolate, double* uMinRatio, double* uMaxRatio, double* vMinRatio,
                        double* vMaxRatio, int firstSides) {
  if (sideMask && firstSides) throw QuillonInternalError(QuillonFault::Inconsistent);
  const VyrSurLimits before = current, greatest = maximum;  // the result may stand in the place of either
  const double* const given[] = {uMinRatio, uMaxRatio, vMinRatio, vMaxRatio};
  SideBounds ratios, widened;
  for (int k = 0; k < 4; ++k) {
    ratios[k] = given[k] ? *given[k] : ratio;
    const int mask = sideMask | firstSides;
    widened[k] = mask == 0 || (mask & 1 << k) ? ratios[k] : 0;
  }
  const VyrSurLimits wanted(before.GetParam(-widened[0], -widened[2]), before.GetParam(1 + widened[1], 1 + widened[3]));
  const SideBounds now = GetBounds(before), then = GetBounds(wanted), most = GetBounds(greatest);

  result = wanted;
  double tolerance = 0;
  for (int k = 0; VyrIsAtLevel(configuration, VyrKroVersionLevel_Ribbon_RelimExtrapolationCombination) && k < 4; ++k) {
    tolerance = std::max(tolerance, 1e-6 * std::abs(then[k] - now[k]));
  }
  if (!surface || !extrapolate || greatest.IsContaining(wanted, tolerance)) {
    result.SetToIntersection(greatest);
  } else if (!surface->GetFactory()) {
    VyrKronull();
    result.SetToIntersection(greatest);
  } else {
    Extrapolate(configuration, surface, greatest.GetLow(), most[0] - then[0], most[2] - then[2], true);
    Extrapolate(configuration, surface, greatest.GetHigh(), then[1] - most[1], then[3] - most[3], false);
    result.SetToIntersection(surface->GetMaxLimits());
  }

  if (firstSides && !VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_SupportExtrapol_Stability)) {
    SideBounds adjusted = GetRatiosOfSecondPass(ratios, firstSides);
    VyrExtandSurLimits(configuration, result, surface && extrapolate ? surface->GetMaxLimits() : greatest, ratio,
                       result, surface, 0, extrapolate, &adjusted[0], &adjusted[1], &adjusted[2], &adjusted[3]);
  }
}
