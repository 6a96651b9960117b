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
  void Link();

  // Where a branch ends in the gap of a joint, a way before the border of its face, what leads there along the joint
  // parts that face, too.
  void PartUpToBorders();

private:
  // Two ends that lie in one gap, however far apart, with the pieces that end there.
  struct Pair {
    int nodes[2], pieces[2];
  };
  std::vector<Pair> FindPairs() const;
  bool AreInOneGap(int node, int other) const;
  // Where one piece only cuts a face of the operand up to a place inside it.
  std::vector<std::pair<VyrFace*, int>> FindEndsInFaces(int operand) const;
  bool IsOnBorder(int node, int operand, const VyrFace& face) const;
  // Along a joint of the other operand, from the node to the border of the face.
  std::optional<VyrWayInFace> FindWayToBorder(const Piece& piece, int operand, VyrFace* face, int node) const;
};
