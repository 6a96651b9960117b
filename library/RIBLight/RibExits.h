#pragma once
#include <vector>

#include "VyrRibForward.h"

// Nuplets at which the ribs of one operation end, each with the number of its rib. They stay their rib's. Positions
// count from 1; outside them nothing is there.
class RibExits {
public:
  struct Exit {
    VyrTopRibNuplet* nuplet = nullptr;
    int ribNumber = 0;
    VyrTopRib* rib = nullptr;
  };

  // Answers the position.
  int Add(const Exit& exit);
  int GetSize() const { return static_cast<int>(exits_.size()); }
  Exit Get(int i) const;
  // The first one.
  Exit FindOf(const VyrTopRib* rib) const;
  void Replace(int i, VyrTopRibNuplet* nuplet);
  void ReplaceFirst(int ribNumber, VyrTopRibNuplet* nuplet);
  void Remove(const VyrTopRibNuplet* nuplet);
  void RemoveOfRib(int ribNumber);
  void RemoveAll() { exits_.clear(); }

private:
  std::vector<Exit> exits_;
};
