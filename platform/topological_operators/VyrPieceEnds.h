#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "VyrContactPhase.h"

// Ends the pieces on all edges along which they run, and on the border of each face that they part.
class VyrPieceEnds : VyrContactPhase {
public:
  explicit VyrPieceEnds(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // Where a branch ends in the gap of a joint, a way before the border of its face, what leads there along the joint
  // parts that face, too.
  void PartUpToBorders();
  // Of two edges hardly apart a piece may run along both, and a corner of one lies beside the middle of the other one.
  void EndOnAllEdgesAlong();

private:
  // Where a face has no width beside its corner, what runs along one side runs along the other one, too.
  void LayAlongBothSidesOfTip(Piece& piece, int operand) const;
  // Where one piece only cuts a face of the operand up to a place inside it.
  std::vector<std::pair<VyrFace*, int>> FindEndsInFaces(int operand) const;
  bool IsOnBorder(int node, int operand, const VyrFace& face) const;
  // Along a joint of the other operand, from the node to the border of the face.
  std::optional<VyrWayInFace> FindWayToBorder(const Piece& piece, int operand, VyrFace* face, int node) const;
};
