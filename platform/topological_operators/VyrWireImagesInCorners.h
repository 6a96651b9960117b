#pragma once
#include <vector>

#include "VyrWireImagePhase.h"
#include "VyrWireImageWays.h"

// How images of wires pass and end in the corners of faces.
class VyrWireImagesInCorners : VyrWireImagePhase {
public:
  explicit VyrWireImagesInCorners(VyrWireImageParts& parts) : VyrWireImagePhase(parts), ways_(parts) {}

  // Pieces that follow one another end and start beside one corner of the faces.
  void MeetBesideCorners();
  // A corner of several panels is one place, as wide as their gaps. Between the edges of any other one there may be no
  // room for a piece.
  void DropWithinCorners();
  // An end at an inner edge, close to where that meets the border, is in the corner there.
  void EndBesideBorder();
  // A wire that leaves the faces over the gap of a joint does so past the end of that: its image ends at the corner
  // there.
  void EndAtCorners();

private:
  // Nor for several that lead out of it and back.
  void DropWaysBackToCorners();
  VyrVertex* FindCornerOf(const Piece& piece) const;
  // Between an inner edge and a border that leave a corner at a flat angle, where no image has a length.
  bool IsInTip(const VyrMathPoint& place, const VyrEdge& edge, const VyrVertex& corner) const;
  // Past which the wire leaves the gap of a joint in which a piece ends; null where it does not.
  VyrVertex* FindCornerLeft(const Piece& piece, int end, VyrEdge& joint) const;
  // The joints in whose gaps it ends, and others there that are no longer than they may be apart.
  VyrListPtrVyrEdge FindWaysOut(const Piece& piece, int end) const;

  VyrWireImageWays ways_;
};
