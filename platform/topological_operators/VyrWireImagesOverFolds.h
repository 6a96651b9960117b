#pragma once
#include <vector>

#include "VyrWireImagePhase.h"

// Where images of wires that are projected square to the faces pass the edges between these.
class VyrWireImagesOverFolds : VyrWireImagePhase {
public:
  explicit VyrWireImagesOverFolds(VyrWireImageParts& parts) : VyrWireImagePhase(parts) {}

  // Also other edges on which the piece ends: over a fold what lies square to one face is not so to the next one.
  VyrListPtrVyrEdge FindJointsNear(const Piece& piece, int end) const;
  // Whether the next piece starts at the edge where the first one ends, or round a corner from it; not on another
  // layer.
  bool MeetAtJoints(const Piece& piece, const Piece& next, const VyrListPtrVyrEdge& joints) const;
  // Both images of a stretch over an edge pass each other: one of them leaves its way for the start of the other one.
  bool LeadOver(Piece& piece, Piece& next, std::vector<Piece>& between);

private:
  bool Leave(Piece& piece, int end, Piece& other, std::vector<Piece>& between);
};
