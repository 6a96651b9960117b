#pragma once
#include <vector>

#include "VyrContactPhase.h"

// Drops the pieces and sections that stay in one place.
class VyrSmallPieces : VyrContactPhase {
public:
  explicit VyrSmallPieces(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // The nodes at the ends of a piece without a length become one.
  void DropShort();
  // Sections no larger than a place, as where a corner hardly reaches out of the other operand: they would part a
  // crumb. Not those that part a face, as beside a hole close to its border, or the short edge at which two hang
  // together.
  void DropCrumbs();

private:
  // Along an inner edge from border to border.
  bool PartsBridge(const Piece& piece) const;
  // Whether both its ends are one, though it may be longer than the resolution.
  bool StaysInOnePlace(const Piece& piece, int start, int end, bool isSpur) const;
  void UniteEndsBesideNodes(const std::vector<int>& degrees);
};
