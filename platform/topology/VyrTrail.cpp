#include "VyrTrail.h"

#include <unordered_map>

bool VyrIsTrail(const std::vector<VyrTrailStep>& steps) {
  for (std::size_t i = 1; i < steps.size(); ++i) {
    if (steps[i].from != steps[i - 1].to) return false;
  }
  return true;
}

// Walks on as long as it can; where it is stuck, the last step stands at its place in the order, and the walk goes on
// from the vertex before.
std::vector<int> VyrFindTrail(const std::vector<VyrTrailStep>& steps) {
  const int count = static_cast<int>(steps.size());
  std::unordered_map<const VyrVertex*, std::vector<int>> leaving;
  std::unordered_map<const VyrVertex*, int> surplus;
  for (int i = count - 1; i >= 0; --i) {
    leaving[steps[i].from].push_back(i);
    ++surplus[steps[i].from];
    --surplus[steps[i].to];
  }
  int first = 0;
  for (int i = count - 1; i >= 0; --i) {
    if (surplus[steps[i].from] > 0) first = i;
  }
  std::vector<int> trail, walk;
  const auto takeNext = [&](const VyrVertex* from) {
    std::vector<int>& ways = leaving[from];
    if (ways.empty()) return false;
    walk.push_back(ways.back());
    ways.pop_back();
    return true;
  };
  if (count == 0 || !takeNext(steps[first].from)) return {};
  for (;;) {
    // Back at its start the walk may find ways left there too.
    if (takeNext(walk.empty() ? steps[first].from : steps[walk.back()].to)) continue;
    if (walk.empty()) break;
    trail.push_back(walk.back());
    walk.pop_back();
  }
  std::reverse(trail.begin(), trail.end());
  for (std::size_t i = 1; i < trail.size(); ++i) {
    if (steps[trail[i]].from != steps[trail[i - 1]].to) return {};
  }
  return static_cast<int>(trail.size()) == count ? trail : std::vector<int>{};
}
