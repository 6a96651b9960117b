#pragma once
#include <vector>

#include "VyrWireImagePhase.h"

// Ways along edges of the faces that lead from one piece to the next, or to a corner.
class VyrWireImageWays : VyrWireImagePhase {
public:
  explicit VyrWireImageWays(VyrWireImageParts& parts) : VyrWireImagePhase(parts) {}

  // Along an edge on which the pieces end apart.
  Piece LeadAlong(Piece& piece, Piece& next) const;
  // Along two edges, from one piece to their corner and on to the next piece.
  void LeadRound(VyrVertex& corner, Piece& piece, Piece& next, std::vector<Piece>& between);
  // A piece that ends beside a joint ends in a corner of that. Further off a way along the joint leads there.
  void EndAt(VyrVertex& corner, Piece& piece, int end, VyrEdge& joint, std::vector<Piece>& ways);
  // Moves a piece to the edge, between its own ends. False where it has no length there.
  bool LayAlong(Piece& piece, VyrEdge& edge) const;
  // Gives a piece that runs along an edge its nodes.
  void EndOnEdge(Piece& piece);
};
