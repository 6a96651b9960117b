#include "RibMeeting.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "CellGaps.h"
#include "VyrAs.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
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

// The next one that has a track, round a closed rib once.
std::optional<VyrWay::Stretch> FindNextTrack(const PlaceOnRib& from, int side, int& nuplet, int& left) {
  std::optional<VyrWay::Stretch> next;
  while (!next && left-- > 0) {
    nuplet = from.rib->GetAdjacentNupletIndex(side, nuplet, true);
    if (!nuplet) break;
    next = FindTrack(*from.rib, nuplet, from.support, side);
  }
  return next;
}

VyrWay FindWay(const VyrMathPoint& place, const PlaceOnRib& from, int side) {
  std::optional<VyrWay::Stretch> first =
      from.rib ? FindTrack(*from.rib, from.nuplet, from.support, side) : std::nullopt;
  if (!first) return VyrWay::Along(from.face, *from.track, from.at, side, place);
  int nuplet = from.nuplet, left = from.rib->GetSize();
  if (from.isInGap && side > 0) {
    first = FindNextTrack(from, side, nuplet, left);
  } else if (!from.at.IsUnset()) {
    first->from = from.at;
  }
  const auto next = [=]() mutable { return FindNextTrack(from, side, nuplet, left); };
  return VyrWay(place, *first, next, from.isInGap);
}

// The straight way from the end of a track to the next one.
struct Leap {
  VyrMathPoint from;
  VyrMathVector way;
  VyrMathVector normal;  // of the face that it leaves
  VyrCrvParam end;       // of the track

  VyrMathPoint GetPoint(double ratio) const { return from + way * ratio; }
};

std::optional<Leap> FindLeap(const PlaceOnRib& place, int side) {
  const auto own = place.rib ? FindTrack(*place.rib, place.nuplet, place.support, side) : std::nullopt;
  int nuplet = place.nuplet, left = place.rib ? place.rib->GetSize() : 0;
  const auto next = own ? FindNextTrack(place, side, nuplet, left) : std::nullopt;
  if (!next) return std::nullopt;
  Leap leap{own->edge->GetCurve()->EvalPoint(own->to), {}, {}, own->to};
  leap.way = next->edge->GetCurve()->EvalPoint(next->from) - leap.from;
  if (leap.way.Norm() <= place.track->GetFactory()->GetResolution()) return std::nullopt;
  VyrSurParam at;
  if (!place.face || !place.face->GetSurface()->GetParam(leap.from, at) ||
      !place.face->GetSurface()->EvalNormal(at, leap.normal)) {
    return std::nullopt;
  }
  return leap;
}

// Where two leaps come nearest, as seen against the face; their heights over the gap may differ.
std::optional<VyrMathPoint> FindMeeting(const Leap& a, const Leap& b, double resolution) {
  const auto flatten = [&](const VyrMathVector& vector) { return vector - a.normal * (vector * a.normal); };
  const VyrMathVector u = flatten(a.way), v = flatten(b.way), w = flatten(b.from - a.from);
  const auto getNearest = [](const VyrMathVector& way, const VyrMathVector& to) {
    return way.SquareNorm() > 0 ? std::clamp(to * way / way.SquareNorm(), 0.0, 1.0) : 0.0;
  };
  const double across = (u ^ v) * a.normal;
  double onA = across != 0 ? (w ^ v) * a.normal / across : -1, onB = across != 0 ? (w ^ u) * a.normal / across : -1;
  if (onA < 0 || onA > 1 || onB < 0 || onB > 1) {
    // One of the four ends is nearest.
    double least = -1;
    const auto tryPlaces = [&](double ratioA, double ratioB) {
      const double distance = (w + v * ratioB - u * ratioA).Norm();
      if (least >= 0 && distance >= least) return;
      least = distance, onA = ratioA, onB = ratioB;
    };
    for (const double end : {0.0, 1.0}) {
      tryPlaces(end, getNearest(v, u * end - w));
      tryPlaces(getNearest(u, w + v * end), end);
    }
    if (least > resolution) return std::nullopt;
  }
  const VyrMathPoint place = a.GetPoint(onA), other = b.GetPoint(onB);
  if (place.DistanceTo(other) > std::max(a.way.Norm(), b.way.Norm())) return std::nullopt;
  return place + (other - place) * 0.5;
}

// Where a leap passes a track of the other rib, or ends on it.
std::optional<VyrMathPoint> FindMeeting(const Leap& leap, const PlaceOnRib& other, VyrCrvParam& onTrack) {
  VyrGeoFactory* const factory = other.track->GetFactory();
  const double resolution = factory->GetResolution();
  const VyrCrvLimits limits = other.track->GetLimits();
  VyrEdgeCurve* const curve = other.track->GetCurve();
  if (curve->EvalPoint(limits.GetLow()).DistanceTo(leap.from) >
      other.track->GetLength() + leap.way.Norm() + resolution) {
    return std::nullopt;
  }
  double distance = 0;
  // To the left of the track, or nothing when the place is not beside it.
  const auto getOffset = [&](double ratio) -> std::optional<double> {
    const VyrMathPoint point = leap.GetPoint(ratio);
    if (!VyrTopRibDistanceMin(factory, other.rib->GetSoftwareConfiguration(), point, curve, onTrack, &limits,
                              &distance)) {
      return std::nullopt;
    }
    VyrMathVector left = leap.normal ^ curve->EvalFirstDerivative(onTrack);
    left.Normalize();
    return (point - curve->EvalPoint(onTrack)) * left;
  };
  const std::optional<double> start = getOffset(0);
  if (!start || distance > leap.way.Norm() + resolution) return std::nullopt;
  if (distance <= resolution) return leap.from;
  const std::optional<double> end = getOffset(1);
  if (!end) return std::nullopt;
  if (distance <= resolution) return leap.GetPoint(1);
  if (*start * *end > 0) return std::nullopt;
  double low = 0, high = 1;
  for (int i = 0; i < 40; ++i) {
    const double middle = (low + high) / 2;
    const std::optional<double> offset = getOffset(middle);
    if (!offset) return std::nullopt;
    (*start * *offset > 0 ? low : high) = middle;
  }
  return distance <= resolution ? std::optional(leap.GetPoint(low)) : std::nullopt;
}

}  // namespace

bool GoesOverGap(const PlaceOnRib& nuplet, int side) {
  return FindLeap(nuplet, side).has_value();
}

std::vector<CommonPlace> FindPlacesInGaps(const PlaceOnRib& first, const PlaceOnRib& second) {
  std::vector<CommonPlace> places;
  const PlaceOnRib nuplets[2] = {first, second};
  const std::optional<Leap> leaps[2] = {FindLeap(first, 1), FindLeap(second, 1)};
  const auto moveIntoGap = [&](PlaceOnRib& place, int i) {
    place.at = leaps[i]->end;
    place.isInGap = true;
  };
  if (leaps[0] && leaps[1]) {
    if (const auto place = FindMeeting(*leaps[0], *leaps[1], first.track->GetFactory()->GetResolution())) {
      places.push_back({*place, {first, second}});
      for (const int i : {0, 1}) moveIntoGap(places.back().on[i], i);
    }
  }
  for (const int i : {0, 1}) {
    VyrCrvParam onTrack;
    const auto place = leaps[i] ? FindMeeting(*leaps[i], nuplets[1 - i], onTrack) : std::nullopt;
    if (!place) continue;
    places.push_back({*place, {first, second}});
    moveIntoGap(places.back().on[i], i);
    places.back().on[1 - i].at = onTrack;
  }
  return places;
}

VyrMeeting FindRibMeeting(const CommonPlace& place) {
  const auto& [point, on] = place;
  const VyrWay first[] = {FindWay(point, on[0], -1), FindWay(point, on[0], 1)};
  const VyrWay second[] = {FindWay(point, on[1], -1), FindWay(point, on[1], 1)};
  return VyrFindMeeting(point, first, second, on[0].track->GetFactory()->GetResolution());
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
