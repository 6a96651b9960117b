#pragma once
#include <map>
#include <optional>
#include <tuple>
#include <vector>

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
  std::optional<double> overGap = {};  // how far on the way from the end of the track to the next one
  bool isOnSolution = false;           // a track that became one with a border in a gap counts where its solution runs
};

struct CommonPlace {
  VyrMathPoint point;
  PlaceOnRib on[2];
};

// How two ribs meet in a common place, also where tracks are joined there.
VyrMeeting FindRibMeeting(const CommonPlace& place);
// Whether the rib comes from one nuplet to another one without leaving the surroundings of the place.
bool IsLinkedWithin(const VyrMeeting& meeting, const VyrTopRib* rib, int from, int to, int support);

// The gaps between the tracks of ribs, over which these run on. Each is looked up once: tracks must not move meanwhile.
class RibGaps {
public:
  // Whether the rib goes on from the nuplet over a gap, to the side 1 or -1.
  bool IsBeside(const PlaceOnRib& nuplet, int side) { return Find(nuplet, side).has_value(); }
  // Where ribs meet in gaps: each other, or a track of the other one. Only gaps behind the ends of the two nuplets
  // count; those before them belong to the nuplets before.
  std::vector<CommonPlace> FindPlaces(const PlaceOnRib& first, const PlaceOnRib& second);

private:
  const std::optional<VyrGapPassage>& Find(const PlaceOnRib& nuplet, int side);

  std::map<std::tuple<const VyrTopRib*, int, int, int>, std::optional<VyrGapPassage>> gaps_;
};
