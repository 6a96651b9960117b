#pragma once
#include "VyrCrvParam.h"
#include "VyrMathPoint.h"
#include "VyrRibForward.h"

// A place on the track of a nuplet, from where the rib goes on to both sides. An edge by itself has no rib.
struct PlaceOnRib {
  VyrEdge* track = nullptr;
  VyrCrvParam at = {};
  VyrFace* face = nullptr;
  const VyrTopRib* rib = nullptr;
  int nuplet = 0;
  int support = 1;
};

// How two ribs meet in a common place. Judged where they first lie clearly apart on each side of it, over the joints of
// their tracks, too; so neither their tangents nor where tracks begin matters.
struct RibMeeting {
  enum Kind : int {
    kPassing,   // beside each other, within the gap of a joint
    kTouching,  // on one side of each other, with one tangent
    kCrossing   // they change sides, or one of them ends or has a corner there
  };
  VyrMathPoint place;
  Kind kind = kCrossing;
  double reach = 0;  // within it they are not yet apart: what else they have in common there is the same meeting
};
RibMeeting FindRibMeeting(const VyrMathPoint& place, const PlaceOnRib& first, const PlaceOnRib& second);

// False where two edges only pass each other so closely that the resolution takes a stretch for common.
bool RunTogether(const VyrEdge& stretch, const VyrEdge& first, const VyrEdge& second);
