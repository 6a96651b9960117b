#pragma once
#include <unordered_map>
#include <vector>

#include "VyrWireImagePhase.h"
#include "VyrWireImageWays.h"

// Where a projected wire lies in a gap, and no face beside that has an image of it, it comes down on the joined edge.
class VyrWireImagesInGaps : VyrWireImagePhase {
public:
  explicit VyrWireImagesInGaps(VyrWireImageParts& parts) : VyrWireImagePhase(parts), ways_(parts) {}

  // Not what only crosses between two faces.
  void Find();

private:
  // The face from which the wire comes to each node (end 0) or to which it goes on from there (1), also by way of
  // joints.
  ByNode<const VyrFace*> FindFacesBeside(int end) const;
  // Those over which a part of an edge of the wire lies, whose length is given.
  VyrHashTable<VyrEdge> FindGapsUnder(int step, double length) const;
  // Where an edge of the wire passes a place of a joint, which may be far shorter than that edge.
  double FindPlaceOver(const VyrEdge& joint, double ratio, int step) const;
  // Where to look for a gap under a part of an edge of the wire, in its order.
  std::vector<double> FindProbes(const VyrEdge& gap, int step, double from, double to) const;
  // By number, in the order of the wire. Images on other layers of the shell say nothing of the gap.
  std::vector<int> FindPiecesBeside(VyrEdge& gap, int step) const;
  void FollowGap(VyrEdge& gap, int step, std::vector<Piece>& found);
  void FollowGap(VyrEdge& gap, int step, double from, double to, std::vector<Piece>& found);
  // On its own curve to where an edge of the wire starts or ends in the gap, if that is no long way.
  bool GoOnToCorner(Piece& piece, int end, VyrEdge& gap);

  VyrWireImageWays ways_;
  std::unordered_map<const VyrCell*, std::vector<int>> onFaces_;  // all pieces, only looked up
};
