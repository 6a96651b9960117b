#include "VyrPackJoints.h"

#include <algorithm>
#include <map>
#include <set>

// Each joint is an equation: of the packs that change, an odd number must be at an open joint, and an even one at the
// others. They are solved one after another.
std::vector<int> VyrCloseJoints(const std::vector<std::vector<int>>& joints, const std::function<bool(int)>& stays,
                                const std::vector<bool>& isDoubtful, const std::function<void(int)>& change) {
  struct Equation {
    std::set<int> packs;
    bool isOdd;
  };
  const auto add = [](Equation& to, const Equation& other) {
    for (const int pack : other.packs) {
      if (!to.packs.erase(pack)) to.packs.insert(pack);
    }
    to.isOdd = to.isOdd != other.isOdd;
  };
  std::vector<int> open;
  std::map<int, Equation> solved;  // by the first pack of each
  for (int joint = 0; joint < static_cast<int>(joints.size()); ++joint) {
    Equation next{{}, std::ranges::count_if(joints[joint], stays) % 2 != 0};
    for (const int pack : joints[joint]) {
      if (isDoubtful[pack]) add(next, {{pack}, false});
    }
    for (auto at = next.packs.begin(); at != next.packs.end();) {
      const int pack = *at;
      const auto known = solved.find(pack);
      if (known == solved.end()) {
        ++at;
        continue;
      }
      add(next, known->second);
      at = next.packs.upper_bound(pack);
    }
    if (next.packs.empty()) {
      if (next.isOdd) open.push_back(joint);
    } else {
      const int first = *next.packs.begin();
      solved.emplace(first, std::move(next));
    }
  }
  // Later packs first; what no equation asks for stays as it is.
  std::set<int> changed;
  for (auto one = solved.rbegin(); one != solved.rend(); ++one) {
    const auto isChanged = [&](int pack) { return changed.contains(pack); };
    if ((std::ranges::count_if(one->second.packs, isChanged) % 2 != 0) != one->second.isOdd) changed.insert(one->first);
  }
  for (const int pack : changed) change(pack);
  return open;
}
