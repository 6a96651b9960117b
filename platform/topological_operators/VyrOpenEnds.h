#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "VyrContactPhase.h"

// A section goes on through each gap in which it ends.
class VyrOpenEnds : VyrContactPhase {
public:
  explicit VyrOpenEnds(VyrContacts& contacts) : VyrContactPhase(contacts) {}
  // Sheets that overlap have their sections past each other's ends. Whether there were any.
  bool CutPastEnds();
  // The section runs on a sheet beside them.
  void DropTouchesBeforeCrossings();
  void Link();

private:
  // Two ends that lie in one gap, however far apart, with the pieces that end there.
  struct Pair {
    int nodes[2], pieces[2];
  };
  std::vector<Pair> FindPairs() const;
  bool AreInOneGap(int node, int other) const;
};
