#pragma once
#include <array>
#include <vector>

#include "VyrContactPhase.h"

// Joined sheets end apart, and what crosses them or runs along their joint is found once for each. Within a gap it is
// one piece all the same, and ends in one place.
class VyrPieceUniter : VyrContactPhase {
public:
  explicit VyrPieceUniter(VyrContacts& contacts) : VyrContactPhase(contacts) {}
  void Run();

private:
  // Beside a sheet that runs parallel to what is met, the other one may reach through that by less than the gap: when
  // both lie on one side, this parts nothing.
  void DropBesideJoints();
  // What leads along both joints there never leaves their crossing.
  bool UniteWhereJointsCross();
  bool StaysInCrossing(const Piece& piece) const;
  // Those that lie on the same two joints.
  bool UniteNodesOfCrossings();
  // On which the node lies. A section that ends beside a joint, within its gap, has come to it; what lies on a joint of
  // the other operand may be farther off by the gap of that.
  VyrEdge* FindEdgeAt(int node, int operand, bool isEnd) const;
  // On which the piece lies or beside which it stays; else what supports it.
  const VyrCell* FindEdgeAlong(const Piece& piece, int operand) const;
  // A vertex is one place, unless the other operand comes by more than once.
  bool UniteAtVertices();
  // An operand that touches itself may have several there.
  VyrFewList<const VyrVertex*, 2> FindVerticesAt(int node, int operand) const;
  // Two pieces that leave a node together and stay in one gap end together, too.
  bool UniteSideBySide();
  // The first one is the shorter.
  bool AreSideBySide(const Piece& piece, const Piece& other, int node) const;
  // What ends on both sides of a gap goes on through it.
  bool UniteFreeEnds();
  // Around the joined vertices at a node; 0 for none.
  double GetGapAtCorner(int node) const;
  // Where the section breaks off, with the cell of each operand there.
  struct End {
    int node;
    std::array<VyrCell*, 2> cells;
  };
  std::vector<End> FindFreeEnds() const;
  // Within which two ends lie; 0 for none.
  double GetGapAt(const End& end, const End& other) const;
};
