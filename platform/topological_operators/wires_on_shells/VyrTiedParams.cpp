/*
 * Converts between two parameters tied by pairs, linearly between neighbours and held at the
 * outermost ones. Needs two pairs or more, with rising first values; the way back swaps the pairs
 * and reverses them if they fall.
 */
#include "VyrTiedParams.h"

#include <algorithm>
#include <cmath>

double VyrTiedParams::ConvertForth(double first) const {
  // The outermost pairs are left out of the search, so there is a pair on either side. With (0,
  // 10) and (2, 20), 1 becomes 15.
  const auto next = std::lower_bound(pairs_.begin() + 1, pairs_.end() - 1, first,
                                     [](const std::pair<double, double>& pair, double at) { return pair.first < at; });
  const auto& [x0, y0] = *(next - 1);
  return std::lerp(y0, next->second, std::clamp((first - x0) / (next->first - x0), 0.0, 1.0));
}

double VyrTiedParams::ConvertBack(double second) const {
  VyrTiedParams turned;
  for (const auto& [x, y] : pairs_) turned.Add(y, x);
  if (turned.GetFirst().first > turned.GetLast().first) std::ranges::reverse(turned.pairs_);
  return turned.ConvertForth(second);
}
