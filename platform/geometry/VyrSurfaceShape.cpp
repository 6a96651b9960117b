#include "VyrSurfaceShape.h"

#include <algorithm>
#include <cmath>

#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoInput.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrSurface.h"
#include "VyrTorus.h"

namespace {

// Sides count 1 low u, 2 low v, 3 high u, 4 high v.
struct Side {
  int number;

  VyrSurParam GetPlace(const VyrSurLimits& limits, double ratio) const {
    const double end = number > 2 ? 1 : 0;
    return number % 2 ? limits.GetParam(end, ratio) : limits.GetParam(ratio, end);
  }
};

// The whole side is one point, and the surface beside it is not.
bool IsPoint(const VyrSurface& surface, const VyrSurLimits& limits, Side side, double resolution) {
  const VyrMathPoint start = surface.EvalPoint(side.GetPlace(limits, 0));
  for (const double ratio : {0.25, 0.4, 0.5, 0.75, 1.0}) {
    if (surface.EvalPoint(side.GetPlace(limits, ratio)).DistanceTo(start) > resolution) return false;
  }
  return surface.EvalPoint(limits.GetParam(0.5, 0.5)).DistanceTo(start) > resolution;
}

}  // namespace

// Poles and apexes are never inside the limits of a surface. Only a torus whose circle reaches over the axis passes
// through itself, in two places that part an outer and an inner skin.
VyrSurLimits GetSurfaceValidMaxBox(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& at,
                                   VyrSurLimits& limits, void*, bool, VyrSoftwareConfiguration*) {
  if (!factory || !surface) throw VyrKroInputError("SurfaceInNoSurface");
  limits = surface->GetMaxLimits();
  const auto* torus = dynamic_cast<const VyrTorus*>(surface->GetBasicSurface());
  if (!torus || torus->GetMinorRadius() <= torus->GetMajorRadius()) return limits;

  const double minor = torus->GetMinorRadius(), turn = Vyr2PI * minor;
  const double crossing = std::acos(-torus->GetMajorRadius() / minor) * minor;
  const double v = at.GetV() - turn * std::round(at.GetV() / turn), start = at.GetV() - v;
  VyrSurLimits skin;
  if (std::abs(v) < crossing) {
    skin.SetExtremities(limits.GetLow().GetU(), start - crossing, limits.GetHigh().GetU(), start + crossing);
  } else {
    const double middle = start + std::copysign(turn / 2, v), half = turn / 2 - crossing;
    skin.SetExtremities(limits.GetLow().GetU(), middle - half, limits.GetHigh().GetU(), middle + half);
  }
  // All round, it may lie across the seam.
  const bool isWhole = limits.GetHigh().GetV() - limits.GetLow().GetV() >= turn - factory->GetResolution();
  if (!isWhole) skin.SetToIntersection(limits);
  return limits = skin;
}

bool VyrIsPointedSurface(VyrSoftwareConfiguration*, VyrSurface* surface, const VyrSurLimits& limits, double resolution,
                         VyrSurParam params[2], int flags[2], VyrMathDirection directions[2], int& count,
                         int sides[2]) {
  if (!surface) throw VyrKroInputError("SurfaceInNoSurface");
  if (limits.GetState() != 0) throw VyrKroInputError("SurfaceInLimitsNotUsable");
  if (!(resolution > 0) || !VyrIsFinite(resolution)) throw VyrKroInputError("SurfaceInTolerance");
  count = 0;
  std::fill(flags, flags + 2, 0);
  std::fill(sides, sides + 2, 0);
  for (int number = 1; number <= 4 && count < 2; ++number) {
    const Side side{number};
    if (!IsPoint(*surface, limits, side, resolution)) continue;
    VyrMathVector normal;
    params[count] = side.GetPlace(limits, 0.5);
    flags[count] = surface->EvalNormal(params[count], normal) ? 1 : 0;
    if (flags[count]) directions[count] = normal;
    sides[count++] = number;
  }
  return count > 0;
}
