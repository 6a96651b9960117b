/*
 * Keeps an ordered list of exits that callers address by positions counted from 1 or search by
 * rib, rib number or nuplet, where a lookup that misses gives a default Exit and a change that
 * misses does nothing.
 */
#include "RibExits.h"

#include <algorithm>

int RibExits::Add(const Exit& exit) {
  exits_.push_back(exit);
  return GetSize();
}

RibExits::Exit RibExits::Get(int i) const {
  return i >= 1 && i <= GetSize() ? exits_[i - 1] : Exit{};
}

RibExits::Exit RibExits::FindOf(const VyrTopRib* rib) const {
  const auto found = std::find_if(exits_.begin(), exits_.end(), [&](const Exit& exit) { return exit.rib == rib; });
  return found == exits_.end() ? Exit{} : *found;
}

void RibExits::Replace(int i, VyrTopRibNuplet* nuplet) {
  if (i >= 1 && i <= GetSize()) exits_[i - 1].nuplet = nuplet;
}

void RibExits::ReplaceFirst(int ribNumber, VyrTopRibNuplet* nuplet) {
  const auto found =
      std::find_if(exits_.begin(), exits_.end(), [&](const Exit& exit) { return exit.ribNumber == ribNumber; });
  if (found != exits_.end()) found->nuplet = nuplet;
}

// Erasing moves the later exits down, so positions that Add returned earlier may name another exit
// afterwards.
void RibExits::Remove(const VyrTopRibNuplet* nuplet) {
  std::erase_if(exits_, [&](const Exit& exit) { return exit.nuplet == nuplet; });
}

void RibExits::RemoveOfRib(int ribNumber) {
  std::erase_if(exits_, [&](const Exit& exit) { return exit.ribNumber == ribNumber; });
}
