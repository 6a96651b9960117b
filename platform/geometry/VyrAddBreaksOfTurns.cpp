/*
 * Repeats the breaks of one turn, and the seam, over a range that may span several turns.
 */
#include "VyrAddBreaksOfTurns.h"

#include <cmath>

#include "VyrSurface.h"

void VyrAddBreaksOfTurns(const VyrSurface& surface, int direction, const std::vector<double>& inside, double low,
                         double high, std::vector<double>& breaks) {
  const VyrSurParam first = surface.GetMaxLimits().GetLow();
  const double seam = direction == 1 ? first.GetU() : first.GetV(), period = surface.GetPeriod(direction);
  const auto add = [&](double place) {
    if (place > low && place < high) breaks.push_back(place);
  };
  // Seam 0, period 10 and a range from 12 to 25 give shifts 10 and 20, so an inside place 3 yields
  // 13 and 23.
  for (double shift = period * std::floor((low - seam) / period); seam + shift < high; shift += period) {
    add(seam + shift);
    for (const double place : inside) add(place + shift);
  }
}
