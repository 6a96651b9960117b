/*
 * Tells how two ribs meet at a common point, and finds common points where a rib has no track but
 * passes over a gap between two tracks. Nuplets are turned into stretches directed along the way,
 * and two successive stretches give a gap passage. RibGaps keeps these passages and searches them
 * for places against the other rib's gap or track. FindRibMeeting takes such a place, moves it
 * into a gap if it lies beyond its track, and compares the ways leaving it on both sides. A
 * missing track or gap is an empty optional throughout, and a gap belongs to the nuplet before it.
 */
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
#include "VyrPCurve.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"

namespace {

// A track in a gap has become one with the border there, but the rib runs where its solution does.
VyrCurve* FindSolutionOn(const VyrTopRibNuplet& nuplet, int support, const VyrEdge& track, const VyrFace* face) {
  VyrTopRibGeoNuplet* const solution = nuplet.ReadGeoNuplet();
  // Supports count from 1 in the nuplet but from 0 in its solution.
  const auto* const curve = solution && face ? VyrAs<VyrEdgeCurve>(solution->GetTrack(support - 1)) : nullptr;
  VyrPCurve* const onFace = curve ? curve->GetPCurve(face->GetSurface()) : nullptr;
  // The solution's curve is given only if the track lies on another curve that contains it; in the
  // other cases null leaves the stretch without a curve of its own.
  return onFace && track.GetCurve() != curve && track.GetCurve()->IsContaining(onFace) ? onFace : nullptr;
}

// The whole track of a nuplet, as it is passed on the way to one side.
std::optional<VyrStretch> FindTrack(const VyrTopRib& rib, int nuplet, int support, int side, bool onSolution = false) {
  const VyrTopRibNuplet& of = *rib.GetNuplet(nuplet);
  int sense = 1;
  const auto* const track = of.IsTransition() ? nullptr : VyrAs<VyrEdge>(of.GetTrack(support, &sense));
  if (!track) return std::nullopt;
  VyrStretch stretch{
      track, {}, {}, VyrAs<VyrFace>(of.GetSupp(support)->GetSuppCell()), of.GetSupp(support)->GetOrientation()};
  track->GetEndParams(stretch.from, stretch.to);
  // Makes from the end where the way enters. With sense -1 and side 1 the product is negative and
  // the ends swap; with sense -1 and side -1 they stay.
  if (sense * side < 0) std::swap(stretch.from, stretch.to);
  if (onSolution) stretch.curve = FindSolutionOn(of, support, *track, stretch.face);
  return stretch;
}

// The next one that has a track, round a closed rib once.
std::optional<VyrStretch> FindNextTrack(const PlaceOnRib& from, int side, int& nuplet, int& left) {
  std::optional<VyrStretch> next;
  // Both nuplet and left are changed for the caller, so a repeated call goes on from there. Index
  // 0 means the rib has ended, and left stops the walk on a closed rib.
  while (!next && left-- > 0) {
    nuplet = from.rib->GetAdjacentNupletIndex(side, nuplet, true);
    if (!nuplet) break;
    next = FindTrack(*from.rib, nuplet, from.support, side, from.isOnSolution);
  }
  return next;
}

std::optional<VyrGapPassage> FindGap(const PlaceOnRib& from, int side) {
  const auto own = from.rib ? FindTrack(*from.rib, from.nuplet, from.support, side, from.isOnSolution) : std::nullopt;
  // Without a track of its own left is 0, so nothing is searched, next stays empty and neither a
  // null rib nor an empty own is dereferenced.
  int nuplet = from.nuplet, left = own ? from.rib->GetSize() : 0;
  const auto next = FindNextTrack(from, side, nuplet, left);
  return next ? VyrGapPassage::Find(*own, *next) : std::nullopt;
}

// A place beyond an end of its track lies in the gap there, which belongs to the nuplet before it.
PlaceOnRib MoveIntoGap(const VyrMathPoint& place, const PlaceOnRib& on) {
  const auto own = on.rib && !on.overGap ? FindTrack(*on.rib, on.nuplet, on.support, 1) : std::nullopt;
  if (!own || on.at.IsUnset()) return on;
  // A track may run against the rib, so its parameters can fall along the way and the comparisons
  // must turn round.
  const bool isForward = own->from < own->to;
  PlaceOnRib before = on;
  // On a track from 0 to 10, a parameter of -0.3 belongs to the gap of the previous nuplet with a
  // track, and 10.2 to the gap after this one.
  if (isForward ? on.at < own->from : own->from < on.at) {
    int left = on.rib->GetSize();
    if (!FindNextTrack(on, -1, before.nuplet, left)) return on;
  } else if (isForward ? on.at <= own->to : own->to <= on.at) {
    return on;
  }
  const auto gap = FindGap(before, 1);
  if (!gap) return on;
  const VyrMathVector over = gap->GetPoint(1) - gap->GetPoint(0);
  // Projects the place onto the chord of the gap. With a chord of length 4 and a place 1 along it,
  // this gives 4 / 16 = 0.25.
  before.overGap = std::clamp((place - gap->GetPoint(0)) * over / over.SquareNorm(), 0.0, 1.0);
  return before;
}

// Builds the way from a place to one side: the rest of the gap or track there first, then the
// following tracks on demand.
VyrWay FindWay(const VyrMathPoint& place, const PlaceOnRib& from, int side) {
  std::optional<VyrStretch> first =
      from.rib ? FindTrack(*from.rib, from.nuplet, from.support, side, from.isOnSolution) : std::nullopt;
  if (!first) return VyrWay::Along(from.face, *from.track, from.at, side, place);
  int nuplet = from.nuplet, left = from.rib->GetSize();
  // The gap is looked up towards side 1 whatever the side of the way, because overGap is measured
  // in that direction.
  const auto gap = from.overGap ? FindGap(from, 1) : std::nullopt;
  // Going forward, the first track is the one beyond the gap. It exists, since the gap could not
  // have been found without it.
  if (gap && side > 0) first = FindNextTrack(from, side, nuplet, left);
  // Copies nuplet and left, so it has to be made after the line above has moved them on. Being
  // mutable, it advances its own copies with each call.
  const auto next = [=]() mutable { return FindNextTrack(from, side, nuplet, left); };
  if (gap && side > 0) return VyrWay(place, *gap, *from.overGap, *first, next);
  // Going back, the gap is run in reverse: 0.25 forward is 0.75 here, and the nuplet's own track
  // follows.
  if (gap) return VyrWay(place, gap->GetReversed(), 1 - *from.overGap, *first, next);
  return VyrWay(place, *first, from.at.IsUnset() ? first->from : from.at, next);
}

// A piece of the way over a gap, which is short enough to be straight.
struct PieceOverGap {
  VyrMathPoint from;
  VyrMathVector way;
};

struct NearestPlaces {
  double ratios[2];
  double distance;
};

// As seen against the normal.
NearestPlaces FindNearest(const PieceOverGap& a, const PieceOverGap& b, const VyrMathVector& normal) {
  // Removes the part along the normal, which must have unit length, so differences in height do
  // not count.
  const auto flatten = [&](const VyrMathVector& vector) { return vector - normal * (vector * normal); };
  const VyrMathVector u = flatten(a.way), v = flatten(b.way), w = flatten(b.from - a.from);
  const double across = (u ^ v) * normal;
  if (across != 0) {
    // Solves u * onA = w + v * onB. With u = (2, 0), v = (0, 2) and w = (1, -1) both ratios are 2
    // / 4 = 0.5. Parallel pieces have no such solution and go on to the ends.
    const double onA = (w ^ v) * normal / across, onB = (w ^ u) * normal / across;
    if (onA >= 0 && onA <= 1 && onB >= 0 && onB <= 1) return {{onA, onB}, 0};
  }
  // One of the four ends is nearest.
  NearestPlaces nearest{{}, -1};
  const auto tryPlaces = [&](double onA, double onB) {
    const double distance = (w + v * onB - u * onA).Norm();
    if (nearest.distance < 0 || distance < nearest.distance) nearest = {{onA, onB}, distance};
  };
  const auto getFoot = [](const VyrMathVector& way, const VyrMathVector& to) {
    // A piece without length has its foot at its start, which avoids a division by zero.
    return way.SquareNorm() > 0 ? std::clamp(to * way / way.SquareNorm(), 0.0, 1.0) : 0.0;
  };
  for (const double end : {0.0, 1.0}) {
    tryPlaces(end, getFoot(v, u * end - w));
    tryPlaces(getFoot(u, w + v * end), end);
  }
  return nearest;
}

constexpr int kPiecesOverGap = 8;

PieceOverGap GetPiece(const VyrGapPassage& gap, int i) {
  const VyrMathPoint from = gap.GetPoint(static_cast<double>(i) / kPiecesOverGap);
  return {from, gap.GetPoint(static_cast<double>(i + 1) / kPiecesOverGap) - from};
}

// Where both ways over gaps come nearest, unless they stay apart. Their heights over the gap may differ.
std::optional<std::array<double, 2>> FindMeeting(const VyrGapPassage& a, const VyrGapPassage& b, double resolution) {
  // Spares the 64 comparisons of pieces when the middles of the gaps are far apart for their
  // widths.
  if (a.GetPoint(0.5).DistanceTo(b.GetPoint(0.5)) > a.GetWidth() + b.GetWidth()) return std::nullopt;
  std::array<double, 2> places{};
  // Starting from the resolution means that only places closer than that are accepted, and an
  // unchanged value means none was found.
  double least = resolution;
  for (int i = 0; i < kPiecesOverGap; ++i) {
    for (int j = 0; j < kPiecesOverGap; ++j) {
      const NearestPlaces nearest = FindNearest(GetPiece(a, i), GetPiece(b, j), a.GetNormal());
      if (nearest.distance >= least) continue;
      least = nearest.distance;
      // Turns a ratio on a piece into one on the whole gap: halfway along piece 2 is 2.5 / 8 =
      // 0.3125.
      places = {(i + nearest.ratios[0]) / kPiecesOverGap, (j + nearest.ratios[1]) / kPiecesOverGap};
    }
  }
  return least < resolution ? std::optional(places) : std::nullopt;
}

// Where the way over a gap passes or touches a track of the other rib.
class TrackBesideGap {
public:
  // Keeps a reference to the gap, which must outlive this object. No point of the track is farther
  // from its low end than its length, so beyond reach_ it cannot come within two widths of the
  // gap's start.
  TrackBesideGap(const VyrGapPassage& gap, const PlaceOnRib& other)
      : gap_(gap),
        factory_(other.track->GetFactory()),
        configuration_(other.rib->GetSoftwareConfiguration()),
        curve_(other.track->GetCurve()),
        limits_(other.track->GetLimits()),
        reach_(other.track->GetLength() + 2 * gap.GetWidth()) {}

  std::optional<double> FindMeeting() {
    // Measure has to succeed before distance_ is read, which the order of the conditions ensures.
    if (curve_->EvalPoint(limits_.GetLow()).DistanceTo(gap_.GetPoint(0)) > reach_ || !Measure(0) ||
        distance_ > 2 * gap_.GetWidth()) {
      return std::nullopt;
    }
    double least = distance_, nearest = 0, last = offset_;
    for (int i = 1; i <= kPiecesOverGap; ++i) {
      const double ratio = static_cast<double>(i) / kPiecesOverGap, before = ratio - 1.0 / kPiecesOverGap;
      if (!Measure(ratio)) return std::nullopt;
      // A change of sign means that the way has changed sides of the track within this step.
      if (last * offset_ < 0) {
        const double crossing = FindCrossing(before, ratio, last);
        if (IsMet()) return crossing;
        // The sides changed without contact, so the values at ratio, overwritten by the bisection,
        // are restored for the next step.
        Measure(ratio);
      }
      if (distance_ < least) least = distance_, nearest = ratio;
      last = offset_;
    }
    // No crossing was met, but the way may still touch between samples, so the steps on both sides
    // of the nearest one are searched.
    const double touching =
        FindNearest(std::max(nearest - 1.0 / kPiecesOverGap, 0.0), std::min(nearest + 1.0 / kPiecesOverGap, 1.0));
    return IsMet() ? std::optional(touching) : std::nullopt;
  }
  // Of the last place.
  const VyrCrvParam& GetPlaceOnTrack() const { return at_; }

private:
  bool IsMet() const { return distance_ <= factory_->GetResolution(); }
  bool Measure(double ratio) {
    const VyrMathPoint point = gap_.GetPoint(ratio);
    if (!VyrTopRibDistanceMin(factory_, configuration_, point, curve_, at_, &limits_, &distance_)) return false;
    // The sign tells the side of the track. The size also depends on the curve's speed, so only
    // the sign is used.
    offset_ = (point - curve_->EvalPoint(at_)) * (gap_.GetNormal() ^ curve_->EvalFirstDerivative(at_));
    return true;
  }
  double FindCrossing(double low, double high, double atLow) {
    // Halves the range up to 30 times, keeping the end whose side matches atLow as low.
    for (int i = 0; i < 30 && Measure((low + high) / 2) && distance_ > factory_->GetResolution() / 100; ++i) {
      (offset_ * atLow > 0 ? low : high) = (low + high) / 2;
    }
    return (low + high) / 2;
  }
  double FindNearest(double low, double high) {
    // Drops a third of the range each time, taking the distance to have a single dip. From 0 to
    // 0.9 it probes 0.3 and 0.6, and if 0.3 is nearer, high becomes 0.6.
    for (int i = 0; i < 30; ++i) {
      const double third = (high - low) / 3;
      if (!Measure(low + third)) break;
      const double left = distance_;
      if (!Measure(high - third)) break;
      (left < distance_ ? high : low) = left < distance_ ? high - third : low + third;
    }
    // Leaves distance_ and at_ at the final place, where IsMet and GetPlaceOnTrack read them.
    Measure((low + high) / 2);
    return (low + high) / 2;
  }

  const VyrGapPassage& gap_;
  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrEdgeCurve* curve_;
  VyrCrvLimits limits_;
  double reach_;
  // Of the last place: where it lies beside the track, how far, and on which side.
  VyrCrvParam at_;
  double distance_ = 0, offset_ = 0;
};

VyrCrvParam GetEnd(const PlaceOnRib& place) {
  // Needs a nuplet with a track. A gap found for it guarantees that, so call this only then.
  return FindTrack(*place.rib, place.nuplet, place.support, 1)->to;
}

}  // namespace

const std::optional<VyrGapPassage>& RibGaps::Find(const PlaceOnRib& nuplet, int side) {
  // The absence of a gap is stored as well, so it is searched for only once. FindPlaces holds the
  // first result while asking for the second, so an insertion must not move existing entries.
  const auto [gap, isNew] = gaps_.try_emplace({nuplet.rib, nuplet.support, nuplet.nuplet, side});
  if (isNew) gap->second = FindGap(nuplet, side);
  return gap->second;
}

std::vector<CommonPlace> RibGaps::FindPlaces(const PlaceOnRib& first, const PlaceOnRib& second) {
  std::vector<CommonPlace> places;
  const PlaceOnRib nuplets[2] = {first, second};
  const std::optional<VyrGapPassage>* const gaps[2] = {&Find(first, 1), &Find(second, 1)};
  if (*gaps[0] && *gaps[1]) {
    // Both ribs are over a gap here; the loop below tries each gap against the other rib's track.
    // One call can therefore return up to three places.
    if (const auto ratios = FindMeeting(**gaps[0], **gaps[1], first.track->GetFactory()->GetResolution())) {
      CommonPlace& place = places.emplace_back(CommonPlace{(*gaps[0])->GetPoint((*ratios)[0]), {first, second}});
      for (const int i : {0, 1}) place.on[i].at = GetEnd(nuplets[i]), place.on[i].overGap = (*ratios)[i];
    }
  }
  for (const int i : {0, 1}) {
    if (!*gaps[i]) continue;
    TrackBesideGap track(**gaps[i], nuplets[1 - i]);
    const std::optional<double> ratio = track.FindMeeting();
    if (!ratio) continue;
    CommonPlace& place = places.emplace_back(CommonPlace{(*gaps[i])->GetPoint(*ratio), {first, second}});
    place.on[i].at = GetEnd(nuplets[i]), place.on[i].overGap = *ratio;
    // Valid only after FindMeeting has succeeded, since it reads the last place measured.
    place.on[1 - i].at = track.GetPlaceOnTrack();
  }
  return places;
}

VyrMeeting FindRibMeeting(const CommonPlace& place) {
  const VyrMathPoint& point = place.point;
  PlaceOnRib on[] = {MoveIntoGap(point, place.on[0]), MoveIntoGap(point, place.on[1])};
  // Captures by reference, so the second call sees the places changed to follow the solutions.
  const auto find = [&] {
    const VyrWay first[] = {FindWay(point, on[0], -1), FindWay(point, on[0], 1)};
    const VyrWay second[] = {FindWay(point, on[1], -1), FindWay(point, on[1], 1)};
    return VyrFindMeeting(point, first, second, on[0].track->GetFactory()->GetResolution());
  };
  const VyrMeeting meeting = find();
  if (!meeting.endsTogether) return meeting;
  // Along one border the tracks do not tell on which side of each other the ribs are.
  for (PlaceOnRib& each : on) each.isOnSolution = true;
  return find();
}

// Tells whether two nuplets are joined by a run of the rib that stays near the meeting. Without a
// rib only equal indices are linked.
bool IsLinkedWithin(const VyrMeeting& meeting, const VyrTopRib* rib, int from, int to, int support) {
  if (from == to || !rib) return from == to;
  const auto isInside = [&](int nuplet) {
    // A nuplet without a track does not break the link. The length is tested besides the ends,
    // since a long track can leave and come back: with reach 5, one of length 12 is out.
    const std::optional<VyrStretch> track = FindTrack(*rib, nuplet, support, 1);
    return !track || (track->edge->GetLength() <= 2 * meeting.reach &&
                      track->edge->GetCurve()->EvalPoint(track->from).DistanceTo(meeting.place) <= meeting.reach &&
                      track->edge->GetCurve()->EvalPoint(track->to).DistanceTo(meeting.place) <= meeting.reach);
  };
  for (const int side : {-1, 1}) {
    for (int i = from, left = rib->GetSize(); left > 0; --left) {
      i = rib->GetAdjacentNupletIndex(side, i, true);
      // The target is checked before isInside, so it need not lie within reach itself; only the
      // nuplets between must.
      if (i == to) return true;
      if (!i || !isInside(i)) break;
    }
  }
  return false;
}
