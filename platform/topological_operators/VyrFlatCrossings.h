#pragma once
#include "VyrContactPhase.h"
#include "VyrFlatContacts.h"

// Nodes and pieces between plane faces: all there are, and settled.
class VyrFlatCrossings : VyrContactPhase {
public:
  explicit VyrFlatCrossings(VyrContacts& contacts) : VyrContactPhase(contacts) {}
  // False where other faces are there, or places tell nothing.
  bool Run();

private:
  void AddNodes(const VyrFlatNodes& places);
  // Straight from node to node on all surfaces beside the supports.
  bool AddPiece(const VyrFlatContacts& flat, const VyrFlatContacts::Piece& found);
};
