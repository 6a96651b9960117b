#pragma once
#include <optional>

#include "VyrContactPhase.h"

// Leads ends of pieces to other nodes, where both operands stay within the resolution of each other on the whole way.
// What ends beside its vertex would leave a gap there.
class VyrDetours : VyrContactPhase {
public:
  struct Detour {
    int piece, left, to;  // the node at which it ended, and the new one
    Piece way;            // all of the piece
  };

  explicit VyrDetours(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // None where no way there lies on both operands. An end is 0 or 1.
  std::optional<Detour> Find(int piece, int end, int to) const;
  void Take(const Detour& detour);
  // A node at which nothing ends any more, for another one that may have been given up before.
  void GiveUp(int node, int other);

private:
  std::optional<Piece> FindAlongEdge(const Piece& piece, int end, int to, int operand) const;
  std::optional<Piece> FindBetweenFaces(const Piece& piece, int end, int to) const;
  bool LieTogether(const Piece& piece, int operand, const VyrCrvParam& from, const VyrCrvParam& to) const;
};
