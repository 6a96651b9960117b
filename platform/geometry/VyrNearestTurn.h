#pragma once
#include <cmath>

#include "VyrSurParam.h"
#include "VyrSurface.h"

// A parameter that goes round names the same place a period on. These give the one nearest to another parameter;
// without a period it stays as it is.

inline double VyrGetNearestTurn(double at, double near, double period) {
  return period > 0 ? at + period * std::round((near - at) / period) : at;
}

inline VyrSurParam VyrGetNearestTurn(const VyrSurface& surface, const VyrSurParam& at, const VyrSurParam& near) {
  return {VyrGetNearestTurn(at.GetU(), near.GetU(), surface.GetPeriod(1)),
          VyrGetNearestTurn(at.GetV(), near.GetV(), surface.GetPeriod(2)), &surface};
}
