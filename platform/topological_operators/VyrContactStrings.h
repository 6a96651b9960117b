#pragma once
#include <vector>

#include "VyrContactPhase.h"

// New edges that follow each other, head to tail.
struct VyrContactString {
  VyrListPtrVyrEdge edges;
  VyrVertex *start = nullptr, *end = nullptr;
  bool isClosed = false;
};

// New edges and vertices from the pieces and places that were found.
class VyrContactStrings : VyrContactPhase {
public:
  VyrContactStrings(VyrContacts& contacts, VyrBody* into) : VyrContactPhase(contacts), into_(into) {}

  std::vector<VyrContactString> MakeStrings();
  // At places where no edge ends. After the strings.
  VyrListPtrVyrVertex MakeIsolatedVertices();
  // After the strings, too: one list for each pair of faces that coincide.
  std::vector<VyrListPtrVyrEdge> GetRims() const;

private:
  // A piece as a string runs through it: 1 from its first node to its second one.
  struct Step {
    int piece, sense;
  };
  std::vector<std::vector<Step>> ChainPieces() const;
  // 1 when the piece runs along (second normal) x (first normal), -1 against it, 0 when the faces touch.
  int GetRunningSense(const Piece& piece) const;
  VyrVertex* RequireVertex(int node);
  VyrEdge* MakeEdge(Piece& piece, int sense);

  VyrBody* const into_;
};
