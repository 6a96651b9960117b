#pragma once
#include <set>
#include <utility>

#include "VyrForward.h"

// Pairs of cells that the distance kernels of one run have already measured. The order of the two does not matter.
class VyrTopOpEnvironment {
public:
  explicit VyrTopOpEnvironment(int) {}
  bool IsInserted(const VyrCell* a, const VyrCell* b) const { return pairs_.contains(std::minmax(a, b)); }
  void Append(const VyrCell* a, const VyrCell* b) { pairs_.insert(std::minmax(a, b)); }

private:
  std::set<std::pair<const VyrCell*, const VyrCell*>> pairs_;
};
