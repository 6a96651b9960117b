/*
 * Searches for the greatest value of a function over spans between given places. It samples each
 * span evenly, then narrows the surroundings of the best sample by golden section. `places` must
 * not be empty and should rise.
 */
#include "VyrFindGreatest.h"

#include <algorithm>
#include <cmath>

double VyrFindGreatest(const std::function<double(double)>& function, const std::vector<double>& places, double* at) {
  constexpr int kSteps = 16, kTurns = 40;
  double best = places.front(), greatest = function(best), low = best, high = best;
  for (std::size_t i = 1; i < places.size(); ++i) {
    const double from = places[i - 1], to = places[i], step = (to - from) / kSteps;
    for (int k = 0; k <= kSteps; ++k) {
      const double t = std::lerp(from, to, double(k) / kSteps), value = function(t);
      if (!(value > greatest)) continue;
      greatest = value;
      best = t;
      // The bracket stays inside the span, so the narrowing never crosses a place where the
      // function may have a kink.
      low = std::max(from, t - step);
      high = std::min(to, t + step);
    }
  }
  // Golden section; never leaves the best sample for a worse place.
  constexpr double kGolden = 0.3819660112501051;
  double inner = std::lerp(low, high, kGolden), outer = std::lerp(high, low, kGolden);
  double atInner = function(inner), atOuter = function(outer);
  for (int turn = 0; turn < kTurns && high > low; ++turn) {
    for (const auto& [t, value] : {std::pair(inner, atInner), std::pair(outer, atOuter)}) {
      if (value > greatest) greatest = value, best = t;
    }
    if (atInner > atOuter) {
      // The golden ratio lets one inner place serve again, so each turn costs one evaluation.
      // Forty turns shrink the bracket to about 4e-9 of its width.
      high = outer, outer = inner, atOuter = atInner;
      atInner = function(inner = std::lerp(low, high, kGolden));
    } else {
      low = inner, inner = outer, atInner = atOuter;
      atOuter = function(outer = std::lerp(high, low, kGolden));
    }
  }
  if (at) *at = best;
  return greatest;
}
