#pragma once
#include <vector>

#include "VyrContactPhase.h"
#include "VyrUnitedSets.h"

// What leaves a joint of a face and gets nowhere clear of it before it is back, or at the next corner, lies on the
// joint: beside it would be a face without width. Where no sheets are joined, strips stay however narrow they are.
class VyrNarrowStrips : VyrContactPhase {
public:
  explicit VyrNarrowStrips(VyrContacts& contacts) : VyrContactPhase(contacts) {}
  // Whether there was anything to lay on a joint, which then may have nodes on other pieces, too.
  bool Close();

private:
  using Edges = VyrFewList<VyrEdge*, 2>;
  bool CloseOn(int operand, VyrContactPieces::Cuts& cuts);
  // Where sheets go on in each other. At a fold what is as tight as the resolution has no gap: a cut that runs beside
  // it comes from a part that is a little off its place.
  bool IsJoint(int operand, const VyrEdge& edge) const;
  // Joints of its face from which the piece gets nowhere clear, in their order along it; none when it does.
  Edges FindBordersAlong(const Piece& piece, int operand) const;
  // By the strip of each node: whether it begins at the border beside which it runs.
  std::vector<bool> FindTouching(const VyrUnitedSets& strips, int operand, const std::vector<Edges>& borders) const;
  void CutAtCorners(int piece, int operand, const Edges& borders, VyrContactPieces::Cuts& cuts);
};
