#include "RibMeeting.h"

#include <utility>

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"

namespace {

// The whole track of a nuplet, as it is passed on the way to one side.
std::optional<VyrWay::Stretch> FindTrack(const VyrTopRib& rib, int nuplet, int support, int side) {
  const VyrTopRibNuplet& of = *rib.GetNuplet(nuplet);
  int sense = 1;
  const auto* const track = of.IsTransition() ? nullptr : VyrAs<VyrEdge>(of.GetTrack(support, &sense));
  if (!track) return std::nullopt;
  VyrWay::Stretch stretch{
      track, {}, {}, VyrAs<VyrFace>(of.GetSupp(support)->GetSuppCell()), of.GetSupp(support)->GetOrientation()};
  track->GetEndParams(stretch.from, stretch.to);
  if (sense * side < 0) std::swap(stretch.from, stretch.to);
  return stretch;
}

VyrWay FindWay(const VyrMathPoint& place, const PlaceOnRib& from, int side) {
  std::optional<VyrWay::Stretch> first =
      from.rib ? FindTrack(*from.rib, from.nuplet, from.support, side) : std::nullopt;
  if (!first) return VyrWay::Along(from.face, *from.track, from.at, side, place);
  if (!from.at.IsUnset()) first->from = from.at;
  // Round a closed rib once.
  return VyrWay(place, *first, [=, nuplet = from.nuplet, left = from.rib->GetSize()]() mutable {
    std::optional<VyrWay::Stretch> next;
    while (!next && left-- > 0) {
      nuplet = from.rib->GetAdjacentNupletIndex(side, nuplet, true);
      if (!nuplet) break;
      next = FindTrack(*from.rib, nuplet, from.support, side);
    }
    return next;
  });
}

}  // namespace

VyrMeeting FindRibMeeting(const VyrMathPoint& place, const PlaceOnRib& first, const PlaceOnRib& second) {
  const VyrWay own[] = {FindWay(place, first, -1), FindWay(place, first, 1)};
  const VyrWay other[] = {FindWay(place, second, -1), FindWay(place, second, 1)};
  return VyrFindMeeting(place, own, other, first.track->GetFactory()->GetResolution());
}

bool IsLinkedWithin(const VyrMeeting& meeting, const VyrTopRib* rib, int from, int to, int support) {
  if (from == to || !rib) return from == to;
  const auto isInside = [&](int nuplet) {
    const std::optional<VyrWay::Stretch> track = FindTrack(*rib, nuplet, support, 1);
    return !track || (track->edge->GetLength() <= 2 * meeting.reach &&
                      track->edge->GetCurve()->EvalPoint(track->from).DistanceTo(meeting.place) <= meeting.reach &&
                      track->edge->GetCurve()->EvalPoint(track->to).DistanceTo(meeting.place) <= meeting.reach);
  };
  for (const int side : {-1, 1}) {
    for (int i = from, left = rib->GetSize(); left > 0; --left) {
      i = rib->GetAdjacentNupletIndex(side, i, true);
      if (i == to) return true;
      if (!i || !isInside(i)) break;
    }
  }
  return false;
}
