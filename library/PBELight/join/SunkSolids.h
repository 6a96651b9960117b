#pragma once
#include "VyrForward.h"
#include "VyrHybPotentialMerge.h"
#include "VyrTagTable.h"
#include "VyrUnitedSets.h"

class JoinCells;
class VyrHybNewFace;
class VyrSideBySide;

// The skins that are closed before walls are merged, as those of exact blocks. Joined side by side, these may have
// slipped into each other.
class SunkSolids {
public:
  explicit SunkSolids(const JoinCells& cells);

  int Size() const { return count_; }
  // Two with edges that run together reach into each other, deeper than their gaps, and none by more than the
  // tolerance.
  bool HaveSunk(const VyrHybPotentialMerge::List& merges) const;
  static bool HaveSunk(const JoinCells& cells, const VyrHybNewFace& a, const VyrHybNewFace& b, VyrSideBySide& views);

private:
  int GetSkin(const VyrHybNewEdge& edge) const;

  const JoinCells& cells_;
  VyrUnitedSets skins_;  // of faces, by their tags
  VyrTagSet open_;       // skins with a free edge
  int count_ = 0;
};
