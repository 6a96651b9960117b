#include "RibMeeting.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "CellGaps.h"
#include "NupletContacts.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrPCurve.h"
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

// Where a rib leaves a face at a place through an edge, and where it goes on in the next face.
struct Leap {
  VyrEdge* link;
  VyrFace *face, *nextFace;
  VyrMathPoint from, to;
};

std::optional<Leap> FindLeap(const PlaceOnRib& place) {
  if (!place.rib || place.at.IsUnset()) return std::nullopt;
  const double resolution = place.track->GetFactory()->GetResolution();
  const VyrMathPoint point = place.track->GetCurve()->EvalPoint(place.at);
  for (const int side : {-1, 1}) {
    const int next = place.rib->GetAdjacentNupletIndex(side, place.nuplet, true);
    const auto own = FindTrack(*place.rib, place.nuplet, place.support, side);
    const auto following = next ? FindTrack(*place.rib, next, place.support, side) : std::nullopt;
    if (!own || !following) continue;
    const VyrMathPoint from = own->edge->GetCurve()->EvalPoint(own->to),
                       to = following->edge->GetCurve()->EvalPoint(following->from);
    if (from.DistanceTo(point) > resolution || from.DistanceTo(to) <= resolution) continue;
    VyrTopRibNuplet &nuplet = *place.rib->GetNuplet(place.nuplet), &beyond = *place.rib->GetNuplet(next);
    auto* const link = VyrAs<VyrEdge>(GetContact(nuplet, side, place.support).GetLinkCell());
    if (!link) continue;
    return Leap{link, place.face, VyrAs<VyrFace>(beyond.GetSupp(place.support)->GetSuppCell()), from, to};
  }
  return std::nullopt;
}

}  // namespace

bool CrossInGap(const PlaceOnRib& first, const PlaceOnRib& second) {
  const std::optional<Leap> leaps[] = {FindLeap(first), FindLeap(second)};
  if (!leaps[0] || !leaps[1] || leaps[0]->link != leaps[1]->link || leaps[0]->face == leaps[1]->face ||
      leaps[0]->face != leaps[1]->nextFace || leaps[0]->nextFace != leaps[1]->face) {
    return false;
  }
  // The border on either side of the gap, and the way along it.
  VyrMathPoint borders[2];
  VyrMathVector along;
  for (const int i : {0, 1}) {
    VyrPCurve* const border = leaps[0]->link->GetPCurve(leaps[i]->face);
    VyrCrvParam at;
    if (!border || !VyrTopRibDistanceMin(border->GetFactory(), first.rib->GetSoftwareConfiguration(), leaps[0]->from,
                                         border, at, nullptr, nullptr)) {
      return false;
    }
    borders[i] = border->EvalPoint(at);
    along = border->EvalFirstDerivative(at);
  }
  along.Normalize();
  VyrMathVector across = borders[1] - borders[0];
  across -= along * (across * along);
  const double resolution = first.track->GetFactory()->GetResolution(), width = across.Norm();
  if (width <= resolution) return false;
  across.Normalize();
  // Tracks may begin within the gap: they are compared where they pass its borders.
  double lead[2] = {};
  for (const int i : {0, 1}) {
    const VyrMathVector way = leaps[i]->to - leaps[i]->from, start = leaps[i]->from - borders[0];
    if (std::abs(way * across) <= resolution / 10) return false;
    for (const int border : {0, 1}) {
      const double ratio = (border * width - start * across) / (way * across);
      lead[border] += (i ? -1 : 1) * ((start + way * ratio) * along);
    }
  }
  return lead[0] * lead[1] < 0 && std::max(std::abs(lead[0]), std::abs(lead[1])) > resolution;
}

VyrMeeting FindRibMeeting(const VyrMathPoint& place, const PlaceOnRib& first, const PlaceOnRib& second) {
  if (CrossInGap(first, second)) {
    double reach = 0;
    for (const std::optional<Leap>& leap : {FindLeap(first), FindLeap(second)}) {
      reach = std::max({reach, 2 * leap->from.DistanceTo(place), 2 * leap->to.DistanceTo(place)});
    }
    return {place, VyrMeeting::kCrossing, reach};
  }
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
