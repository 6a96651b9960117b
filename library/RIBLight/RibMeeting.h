#pragma once
#include "VyrRibForward.h"
#include "VyrWayMeeting.h"

// A place on the track of a nuplet, from where the rib goes on to both sides. An edge by itself has no rib.
struct PlaceOnRib {
  VyrEdge* track = nullptr;
  VyrCrvParam at = {};
  VyrFace* face = nullptr;
  const VyrTopRib* rib = nullptr;
  int nuplet = 0;
  int support = 1;
};

// How two ribs meet in a common place, also where tracks are joined there.
VyrMeeting FindRibMeeting(const VyrMathPoint& place, const PlaceOnRib& first, const PlaceOnRib& second);
// Both leave their faces there through one edge, from either side, and change places in its gap.
bool CrossInGap(const PlaceOnRib& first, const PlaceOnRib& second);
// Whether the rib comes from one nuplet to another one without leaving the surroundings of the place.
bool IsLinkedWithin(const VyrMeeting& meeting, const VyrTopRib* rib, int from, int to, int support);
