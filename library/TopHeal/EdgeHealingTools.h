#pragma once
#include "VyrSurParam.h"
#include "VyrSurface.h"

// What the ways to a healed edge curve have in common.

// Healings of one edge before it counts as hopeless.
inline constexpr int kMostAttempts = 4;

inline double GetCoordinate(const VyrSurParam& at, VyrIsoParameter direction) {
  return direction == VyrIsoU ? at.GetU() : at.GetV();
}
