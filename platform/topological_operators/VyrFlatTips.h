#pragma once
#include "VyrForward.h"
#include "VyrPointerList.h"

// The tips of a face at the corners of one of its border edges, where the next edges leave that at so flat an angle
// that they end before they have parted from it. So do the tips of what is outside. A tip that nothing leaves is none:
// there the face is a sliver, or its border crosses itself.
class VyrFlatTips {
public:
  VyrFlatTips(const VyrFace& face, VyrEdge& border, double tolerance);

  // Whether an edge lies in a tip as a whole.
  bool Hold(VyrCell* edge) const { return edges_.Locate(edge) != 0; }
  // Where an edge goes on from those in the tips.
  VyrListPtrVyrCell FindEndsOn(const VyrCell* edge) const;

private:
  VyrListPtrVyrCell edges_, ends_;
};

// The corners that two edges of a border have in common, and both ends of an edge that cuts one of them off where it is
// narrower than the tolerance, maybe aslant.
VyrListPtrVyrCell VyrFindCommonCorners(VyrEdge& a, VyrEdge& b, double tolerance);
