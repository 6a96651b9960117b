#include "VyrLevelRun.h"

#include <algorithm>

bool VyrRunsLevel(std::vector<double> heights, double resolution) {
  // As far as curves are exact, for most of the way; or as far as rounding goes, for a part of it.
  constexpr struct {
    double shareOfResolution;
    std::size_t count;
  } kLevels[] = {{0.02, 2 * kVyrLevelSteps / 3}, {1e-8, kVyrLevelSteps / 8}};
  std::sort(heights.begin(), heights.end());
  for (const auto& [share, count] : kLevels) {
    for (std::size_t i = 0; i + count <= heights.size(); ++i) {
      if (heights[i + count - 1] - heights[i] < share * resolution) return true;
    }
  }
  return false;
}
