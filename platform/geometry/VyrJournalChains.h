#pragma once
#include <deque>
#include <vector>

#include "VyrJournalIndex.h"

// Chains of objects of which each is handed on by one change to one other object: pairwise merges make them forwards,
// repeated splits backwards. Every link is followed once, however many objects lead into it. The journal must not
// change meanwhile.
class VyrJournalChains {
public:
  enum Direction { kForwards, kBackwards };
  // An object that nothing hands on is its own chain, without items.
  struct Chain {
    VyrGeometry* last = nullptr;  // that is handed on
    VyrGeometry* end = nullptr;
    // Positions, -1 for none: of the item at the start, and of the first one in writing order that has an info.
    int start = -1, withInfo = -1;
  };

  VyrJournalChains(const VyrJournalIndex& index, Direction direction)
      : index_(index), direction_(direction), chains_(index.GetNbObjects() + 1) {}

  Chain Follow(VyrGeometry* object);

private:
  Chain GetLink(VyrGeometry* object) const;
  // Items of a chain stand in the order of its direction, so that none runs in a circle.
  bool GoesOn(const Chain& link, const Chain& next) const;

  const VyrJournalIndex& index_;
  const Direction direction_;
  // By the number of the object; without an end while not known.
  std::deque<Chain, VyrBlockAllocator<Chain>> chains_;
  std::vector<Chain> open_;  // links on the way that is being followed
};
