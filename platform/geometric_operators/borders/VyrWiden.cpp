#include "VyrWiden.h"

#include "VyrMathVector.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrSurLimits VyrWiden(const VyrSurface& surface, const VyrSurLimits& limits) {
  double low[2], high[2], lowest[2], highest[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface.GetMaxLimits().GetExtremities(lowest[0], lowest[1], highest[0], highest[1]);
  const double resolution = surface.GetTolerance().GetResolution();
  const double margin = 0.01 * (high[0] - low[0] + high[1] - low[1]) + 100 * resolution;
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
    low[k] = isRound[k] ? lowest[k] : low[k] - margin;
    high[k] = isRound[k] ? highest[k] : high[k] + margin;
  }
  VyrSurLimits wide = limits;
  wide.SetExtremities(low[0], low[1], high[0], high[1]);
  return wide;
}
