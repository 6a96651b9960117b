#pragma once
#include <vector>

#include "VyrContactPhase.h"
#include "VyrFewList.h"

// Drops the pieces that lead nowhere or part nothing.
class VyrPieceSifter : VyrContactPhase {
public:
  explicit VyrPieceSifter(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // At a flat angle a sheet reaches a long way beyond the other one of its joint: the section goes on where both are.
  void DropOverlaps();
  // Where an edge only grazes a face, the branches of both faces beside it may come as one piece, or one that is in
  // neither: what then ends freely goes.
  void DropDeadEnds();
  // Of closed operands only rings part anything, and what leads from one to the next: there walls touch, and need an
  // edge in common where both stay. What leads away from a ring and ends freely runs beside the other operand.
  void DropHangingOnRings();
  // What leads along two walls of a closed operand, within the resolution of each other, from where it ends freely.
  void DropReturns();

private:
  bool AreOperandsClosed() const;
  // By the numbers of the pieces: whether what lies behind one ends freely, without a ring.
  std::vector<bool> FindHanging() const;
  // All along it there is another one, across no more than a gap.
  bool HasAnotherBeside(const Piece& piece, const VyrBoxTree& tree) const;
  // Whether it leads from one edge to another one across a face. What stays on one of them is only in the gap of the
  // other one, too.
  bool PartsFace(const Piece& piece) const;
  // Whether the section comes to the border of one of the faces in which the piece lies only by way of this one. It
  // does so `without` the piece of that number, which is about to go.
  bool LeadsToBorder(const Piece& piece, const std::vector<VyrFewList<int>>& around, int without) const;
  // Where two walls meet at a flat angle the section may return along the other one, and parts both.
  bool ComesBack(const Piece& piece, const std::vector<VyrFewList<int>>& around, int without = -1) const;
};
