#pragma once
#include <vector>

#include "VyrForward.h"

// Edges in running order, head to tail.
struct VyrEdgeChain {
  VyrListPtrVyrEdge edges;
  VyrRawCollint senses;

  // Chains all given edges into one: in the given order where that joins, else anew, closed where they close. Senses 1
  // and -1 are obeyed, the others are chosen so that the first edge runs forwards. An edge named again is a second use
  // only where its senses are opposite or the chain needs it. False when no single chain holds them all.
  static bool Build(const VyrListPtrVyrEdge& edges, const VyrRawCollint& senses, VyrEdgeChain& chain);
  // The same where the senses may run against each other: only that of the first edge is obeyed.
  static bool BuildByFirst(const VyrListPtrVyrEdge& edges, const VyrRawCollint& senses, VyrEdgeChain& chain);
  void Reverse();
};
