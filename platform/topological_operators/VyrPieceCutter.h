#pragma once
#include <optional>
#include <vector>

#include "VyrContactPhase.h"

// Cuts the pieces where others end on them or touch them, and lays them along each edge beside which they run.
class VyrPieceCutter : VyrContactPhase {
public:
  explicit VyrPieceCutter(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // Other branches may end on a piece or pass through it.
  void SplitAtNodes();
  // What crosses a face near its tip, where that has no width, runs along one of its sides: it begins on both.
  bool LayAlongTips();

private:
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
};
