#pragma once
#include <optional>
#include <vector>

#include "VyrContactPhase.h"
#include "VyrFewList.h"

// Cuts the pieces where others end on them or touch them, and drops what leads nowhere or stays in one place.
class VyrPieceSifter : VyrContactPhase {
public:
  explicit VyrPieceSifter(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // Other branches may end on a piece or pass through it.
  void SplitAtNodes();
  // Of two edges hardly apart a piece may run along both, and a corner of one lies beside the middle of the other one.
  void EndOnAllEdgesAlong();
  // What crosses a face near its tip, where that has no width, runs along one of its sides: it begins on both.
  bool LayAlongTips();
  // The nodes at the ends of a piece without a length become one.
  void DropShort();
  // Sections no larger than a place, as where a corner hardly reaches out of the other operand: they would part a
  // crumb. Not those that part a face, as beside a hole close to its border, or the short edge at which two hang
  // together.
  void DropCrumbs();
  // The section runs on a sheet beside them.
  void DropTouchesBeforeCrossings();
  // At a flat angle a sheet reaches a long way beyond the other one of its joint: the section goes on where both are.
  void DropOverlaps();
  // Where an edge only grazes a face, the branches of both faces beside it may come as one piece, or one that is in
  // neither: what then ends freely goes.
  void DropDeadEnds();
  // Of closed operands only rings part anything. What leads away from a ring, or from one to the next, touches the
  // other operand or runs beside it.
  void DropBetweenRings();
  // What leads along two walls of a closed operand, within the resolution of each other, from where it ends freely.
  void DropReturns();

private:
  bool AreOperandsClosed() const;
  // Where a face has no width beside its corner, what runs along one side runs along the other one, too.
  void LayAlongBothSidesOfTip(Piece& piece, int operand) const;
  // All along it there is another one, across no more than a gap.
  bool HasAnotherBeside(const Piece& piece, const VyrBoxTree& tree) const;
  // Whether it leads from one edge to another one across a face. What stays on one of them is only in the gap of the
  // other one, too.
  bool PartsFace(const Piece& piece) const;
  // Along an inner edge from border to border.
  bool PartsBridge(const Piece& piece) const;
  // Whether the section comes to the border of one of the faces in which the piece lies only by way of this one. It
  // does so `without` the piece of that number, which is about to go.
  bool LeadsToBorder(const Piece& piece, const std::vector<VyrFewList<int>>& around, int without) const;
  // Where two walls meet at a flat angle the section may return along the other one, and parts both.
  bool ComesBack(const Piece& piece, const std::vector<VyrFewList<int>>& around, int without = -1) const;
  std::optional<double> FindOnPiece(int node, const Piece& piece);
  // What was laid along an edge may lead over a hole of the face there.
  void DropBesideFaces();
  void CutAtEnds(const VyrBoxTree& tree, VyrContactPieces::Cuts& cuts) const;
  // What ends on an edge may pass another one right before: that is cut at its end, too.
  void CutWherePassed(const VyrBoxTree& tree, VyrContactPieces::Cuts& cuts);
  // Whether the first one leads over the other one on its last way to the node, in one face of either operand.
  bool PassesBeforeEnd(const Piece& piece, int node, const Piece& other) const;
  // How far from a node the pieces along its edge may run.
  double GetRoomBesideEdges(const VyrContactNode& node, const Piece& piece) const;
  // Where two pieces touch on a face of the operand, away from their nodes.
  std::vector<VyrMathPoint> FindTouches(const Piece& piece, const Piece& other, int operand) const;
  void MakeNodesOfTouches();
  // Whether both its ends are one, though it may be longer than the resolution.
  bool StaysInOnePlace(const Piece& piece, int start, int end, bool isSpur) const;
  void UniteEndsBesideNodes(const std::vector<int>& degrees);
};
