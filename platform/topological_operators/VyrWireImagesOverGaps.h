#pragma once
#include <unordered_set>
#include <vector>

#include "VyrMathBox.h"
#include "VyrWireImagePhase.h"
#include "VyrWireImageWays.h"
#include "VyrWireImagesOverFolds.h"

// Images of a wire that crosses a gap end on both sides of it, or in it: they go on from one another.
class VyrWireImagesOverGaps : VyrWireImagePhase {
public:
  explicit VyrWireImagesOverGaps(VyrWireImageParts& parts) : VyrWireImagePhase(parts), ways_(parts), folds_(parts) {}

  void GoOn();

private:
  // Each face of a joined edge tells of a part of the way along it.
  void UniteAlongGaps();
  // Pieces that meet the next one anyhow, and those that they reach.
  void FindNeighbours(std::unordered_set<const Piece*>& goingOn, std::unordered_set<const Piece*>& reached) const;
  // Where one piece ends and another one goes on from there over a gap or a fold, these meet.
  VyrMathBox GetRoomAbout(const Piece& piece, int end) const;
  // Of those with the numbers given.
  Piece* FindNextOverGap(const Piece& piece, const std::vector<int>& others,
                         const std::unordered_set<const Piece*>& reached, VyrListPtrVyrEdge& gaps);
  bool IsWayInGaps(const Piece& piece, const Piece& next, const VyrListPtrVyrEdge& gaps) const;
  // The place of the wire that an end stands for. On a long wire the piece knows it to a tenth of a millimetre only;
  // along a direction it is exact.
  double FindOnSource(const Piece& piece, int end) const;
  void JoinOverGap(Piece& piece, Piece& next, const VyrListPtrVyrEdge& gaps, std::vector<Piece>& between);
  // What leaves over one joint and comes in over the next one passes their corner, or runs round it.
  bool MeetInCorner(Piece& piece, Piece& next, std::vector<Piece>& between);
  // A wire that dips into the gap and comes back to its face some way on follows the joint, also round a corner.
  bool ComeBackAlongJoint(Piece& piece, Piece& next, const VyrListPtrVyrEdge& gaps, std::vector<Piece>& between);
  // Where the gap in which a piece ends goes on into the one from which the next piece starts; null when it does not.
  VyrVertex* FindCornerBetween(const Piece& piece, const Piece& next) const;
  // An end on a face, within the gap of a joined edge, lies on that edge when the wire goes on from there.
  VyrContactSide LayBesideJoint(int node, const VyrMathPoint& end, VyrEdge& joint);

  VyrWireImageWays ways_;
  VyrWireImagesOverFolds folds_;
};
