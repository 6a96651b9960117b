#pragma once
#include "VyrForward.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"

// What the ways to a healed edge curve have in common.

// Healings of one edge before it counts as hopeless.
inline constexpr int kMostAttempts = 4;
// How far the two places of a guide point may lie apart in flexible mode, in resolutions.
inline constexpr double kWidestGuide = 9.9;

inline double GetCoordinate(const VyrSurParam& at, VyrIsoParameter direction) {
  return direction == VyrIsoU ? at.GetU() : at.GetV();
}

// How far an arc may go on at each of its ends without coming round to itself.
double GetRoomBeyond(const VyrEdge& edge);
