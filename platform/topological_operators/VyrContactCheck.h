#pragma once
#include <vector>

#include "VyrBoxTree.h"
#include "VyrContactPhase.h"
#include "VyrFewList.h"

// Proves what the phases of a search for contacts promise each other, where the environment has VyrContactCheck=1: all
// tests run with it. With VyrContactCheck=2 each phase also tells on the standard error what it has found. Else it
// costs nothing.
class VyrContactCheck : VyrContactPhase {
public:
  // Each with what holds before it.
  enum Promise {
    kAreFound,   // pieces end at nodes that stand, and none is there twice
    kAreCut,     // none passes a node
    kAreLinked,  // each leads from one node to another one
    kAreLaid     // its ends lie on the edges along which it runs
  };

  explicit VyrContactCheck(VyrContacts& contacts) : VyrContactPhase(contacts) {}
  // Throws std::logic_error with the first piece that breaks it.
  void Require(Promise promise) const;

private:
  void Show(Promise promise) const;
  VyrBoxTree MakeNodeTree() const;
  bool EndsAtStandingNodes(const Piece& piece) const;
  bool IsThereTwice(int piece, const std::vector<VyrFewList<int>>& around) const;
  bool PassesNode(const Piece& piece, const VyrBoxTree& nodeTree) const;
  bool EndsOnItsEdges(const Piece& piece) const;
};
