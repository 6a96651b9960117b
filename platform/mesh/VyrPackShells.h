#pragma once
#include <vector>

#include "VyrUnitedSets.h"
#include "VyrWholeCut.h"

// Joins what a cut has left of two shells to new ones. Their pieces meet at the edges of the cut alone, so that nothing
// inside of them is read. For shells that stand alone in their bodies: others may have more in common.
class VyrPackShells {
public:
  // Of the packs so many, the first ones, come from the first shell. They stay with the caller.
  VyrPackShells(const std::vector<VyrWholeCut::Pack>& packs, int ofFirst);

  // At each edge of the cut faces meet in pairs.
  bool AreClosedAtCut() const;
  // All take their senses from the first shell. False when the edges with two faces do not tell them, as for what does
  // not hang together with that shell, or where two of its own pieces are left that look opposite ways. Throws an input
  // error where they contradict each other.
  bool Orient();
  // One shell for each connected set, in the order of the first packs.
  void Build(VyrBody& into) const;

private:
  // The faces of packs at one edge of the cut.
  struct Joint {
    int pack;
    short side;
  };

  const std::vector<VyrWholeCut::Pack>& packs_;
  int ofFirst_;
  std::vector<std::vector<Joint>> joints_;
  VyrUnitedSets connected_;   // told by their first packs
  std::vector<short> turns_;  // -1 turns a pack round; 0 while nothing is known
};
