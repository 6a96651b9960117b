#include "VyrWiden.h"

#include <algorithm>

#include "VyrMathVector.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// Beyond its own limits a spline goes on with its last polynomial, and behind a short span that soon swings far away.
// The room ends before: up to there the surface goes on nearly as it runs at the side.
double GetRoomBeyond(const VyrSurface& surface, const VyrSurLimits& limits, int k, int end, double margin,
                     double least) {
  constexpr double kAstray = 0.5;  // of the way
  const double sense = end == 0 ? -1 : 1;
  for (const double along : {0.0, 0.5, 1.0}) {
    const VyrSurParam side = k == 0 ? limits.GetParam(end, along) : limits.GetParam(along, end);
    const VyrMathPoint start = surface.EvalPoint(side);
    VyrMathVector d[2];
    surface.EvalFirstDerivatives(side, d[0], d[1]);
    const auto isAstray = [&] {
      const double out = sense * margin;
      const VyrMathPoint point =
          surface.EvalPoint({side.GetU() + (k == 0 ? out : 0), side.GetV() + (k == 1 ? out : 0)});
      return !(point.DistanceTo(start + d[k] * out) <= kAstray * d[k].Norm() * margin);
    };
    while (margin > least && isAstray()) margin = std::max(least, margin / 2);
  }
  return margin;
}

}  // namespace

VyrSurLimits VyrWiden(const VyrSurface& surface, const VyrSurLimits& limits) {
  double low[2], high[2], lowest[2], highest[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface.GetMaxLimits().GetExtremities(lowest[0], lowest[1], highest[0], highest[1]);
  const double resolution = surface.GetTolerance().GetResolution();
  const double least = 100 * resolution, margin = 0.01 * (high[0] - low[0] + high[1] - low[1]) + least;
  // Round a pole or apex the margin leads nowhere in space: only the whole turn has room.
  bool isRound[2] = {false, false};
  for (const double ratio : {0.0, 1.0}) {
    VyrMathVector d[2];
    surface.EvalFirstDerivatives(limits.GetParam(ratio, ratio), d[0], d[1]);
    for (const int k : {0, 1}) {
      if (surface.GetPeriod(k + 1) > 0 && d[k].Norm() * margin < 10 * resolution) isRound[k] = true;
    }
  }
  for (const int k : {0, 1}) {
    if (isRound[k]) {
      low[k] = lowest[k], high[k] = highest[k];
      continue;
    }
    const bool isLowBeyond = low[k] - margin < lowest[k];
    const bool isHighBeyond = high[k] + margin > highest[k];
    low[k] -= isLowBeyond ? GetRoomBeyond(surface, limits, k, 0, margin, least) : margin;
    high[k] += isHighBeyond ? GetRoomBeyond(surface, limits, k, 1, margin, least) : margin;
  }
  VyrSurLimits wide = limits;
  wide.SetExtremities(low[0], low[1], high[0], high[1]);
  return wide;
}
