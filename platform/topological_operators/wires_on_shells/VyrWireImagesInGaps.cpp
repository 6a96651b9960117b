/*
 * Finds the stretches where a wire runs over the gap of an edge instead of over a face, and makes
 * pieces of them that follow that edge. Find first drops short ways that merely lead on, then
 * indexes the remaining pieces by face in onFaces_. For the edges found under each step, FollowGap
 * fills what the pieces beside them leave open. The index holds positions in pieces_, so that list
 * must keep its order until Insert is given the new ways at the end. The searches by step also
 * rely on pieces_ being sorted by step.
 */
#include "VyrWireImagesInGaps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <numeric>
#include <optional>
#include <vector>

#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

void VyrWireImagesInGaps::Find() {
  if (direction_ && !faces_.GetTree().GetGaps().Size()) return;
  // The summed chords set the share of probes each step gets in FindGapsUnder. Starting from the
  // resolution keeps that divisor from being zero where the chords add up to nothing.
  double length = resolution_;
  for (int i = 0; i < wire_.Size(); ++i) length += wire_.GetChord(i);
  // Short ways along an edge may only lead to the next face, or to the next corner of the wire. Those that lead back to
  // the face from which the wire has come dip into the gap.
  const std::array faces{FindFacesBeside(0), FindFacesBeside(1)};
  const auto dips = [&](const Piece& way) {
    // The first table knows the face before a node, the second the face after it. The same face at
    // both ends of the way means that the wire comes back to it; a null at the start is no dip.
    const VyrFace* const face = faces[0].at(way.nodes[0]);
    return face && face == faces[1].at(way.nodes[1]);
  };
  std::erase_if(pieces_, [&](const Piece& piece) {
    return piece.along && piece.along->GetCurve()->GetGap() > resolution_ && !dips(piece) &&
           VyrIsAcrossGaps({piece.along}, piece.GetPoint(0), piece.GetPoint(1));
  });
  // This has to follow the erasing above, which shifts positions. As they are appended in rising
  // order, the list of a face is sorted by step like pieces_ itself, as FindPiecesBeside needs.
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) onFaces_[pieces_[i].face].push_back(i);
  std::vector<Piece> found;
  for (int i = 0; i < wire_.Size(); ++i) {
    for (VyrEdge* const gap : FindGapsUnder(i, length)) FollowGap(*gap, i, found);
  }
  // Over a strip as narrow as the gap beside it the wire comes in from outside, or leaves.
  std::erase_if(found, [&](const Piece& way) {
    // The places can be compared exactly, because FollowGap hands the limits of the neighbouring
    // pieces on unchanged as the ends of a way.
    return std::ranges::any_of(std::ranges::equal_range(pieces_, way.step, {}, &Piece::step), [&](const Piece& piece) {
      return (piece.from == way.to && IsOnFreeEdge(piece.nodes[0])) ||
             (piece.to == way.from && IsOnFreeEdge(piece.nodes[1]));
    });
  });
  if (found.empty()) return;
  Insert(found);
}

// Walks the pieces forwards for end 0 and backwards for end 1, and notes at the far node of a
// piece the face the walk comes from. A way along an edge passes on what its near node has, so a
// face is carried through a chain of ways. Asking for a missing entry creates a null one, which a
// later round may fill; a face once found stays.
VyrWireImagesInGaps::ByNode<const VyrFace*> VyrWireImagesInGaps::FindFacesBeside(int end) const {
  ByNode<const VyrFace*> faces;
  const std::size_t count = pieces_.size();
  for (std::size_t i = 0; i < 2 * count; ++i) {  // twice, as a closed wire may begin on a joint
    const Piece& piece = pieces_[end == 0 ? i % count : count - 1 - i % count];
    const VyrFace* const from = piece.along ? faces[piece.nodes[end]] : piece.face;
    const VyrFace*& face = faces[piece.nodes[1 - end]];
    if (!face) face = from;
  }
  return faces;
}

VyrHashTable<VyrEdge> VyrWireImagesInGaps::FindGapsUnder(int step, double length) const {
  // More on longer edges.
  constexpr int kLeast = 2, kMore = 64;
  // A step with a third of the whole length gets 2 + 21 = 23 intervals, hence 24 places; a very
  // short one still gets its two ends and the middle.
  const int probes = kLeast + static_cast<int>(kMore * wire_.GetChord(step) / length);
  std::vector<double> places;
  for (int i = 0; i <= probes; ++i) {
    places.push_back(std::lerp(wire_[step].start, wire_[step].end, double(i) / probes));
  }
  // Of a wire that leaves a face for a gap a short part may lie there.
  for (const Piece& piece : std::ranges::equal_range(pieces_, step, {}, &Piece::step)) {
    places.insert(places.end(), {piece.from, piece.to});
  }
  VyrHashTable<VyrEdge> gaps;
  for (const double at : places) {
    const VyrMathPoint point = wire_.GetPoint(step, at);
    for (VyrEdge* const edge : faces_.GetTree().FindGapsUnder(point, direction_, parts_.maxDistance)) {
      if (!gaps.Contains(edge) && VyrFindPlaceInGap(*edge, point, direction_)) gaps.Insert(edge);
    }
  }
  // A joint that goes on from another one may be short.
  const auto isUnder = [&](const VyrEdge& joint) {
    const VyrMathPoint point = wire_.GetPoint(step, FindPlaceOver(joint, 0.5, step));
    return VyrFindPlaceInGap(joint, point, direction_).has_value();
  };
  // The table grows during this walk and its size is asked anew each round, so a joint added here
  // has its own neighbours looked at too. The check for joints already held lets the walk end
  // where joints form a ring.
  for (int i = 1; i <= gaps.Size(); ++i) {
    VyrListPtrVyrEdge around;
    for (const VyrVertex* const corner : VyrCellsOf<VyrVertex>(gaps.Get(i))) around.Append(VyrEdgesAt(*corner));
    for (VyrEdge* const edge : around) {
      const bool isJoint =
          edge->GetCurve() && edge->GetCurve()->GetGap() > resolution_ && faces_.CountSides(*edge) == 2;
      if (isJoint && !gaps.Contains(edge) && isUnder(*edge)) gaps.Insert(edge);
    }
  }
  return gaps;
}

double VyrWireImagesInGaps::FindPlaceOver(const VyrEdge& joint, double ratio, int step) const {
  const VyrEdgeCurve& source = *wire_[step].edge->GetCurve();
  // A step may run against its curve, with its start above its end, but the search wants the lower
  // limit first.
  const auto [low, high] = std::minmax(wire_[step].start, wire_[step].end);
  VyrCrvParam at;
  at.SetParam(ratio, joint.GetLimits());
  return VyrFindNearestSeen(source, {{low, &source}, {high, &source}}, joint.GetCurve()->EvalPoint(at), direction_)
      .GetParam();
}

std::vector<double> VyrWireImagesInGaps::FindProbes(const VyrEdge& gap, int step, double from, double to) const {
  constexpr int kProbes = 16;
  std::vector<double> probes;
  for (int i = 0; i <= kProbes; ++i) probes.push_back(std::lerp(from, to, double(i) / kProbes));
  // Even places could step over an edge much shorter than a sixteenth of the stretch, so five
  // places of the edge itself are brought onto the wire as well.
  for (const double ratio : {0.0, 0.25, 0.5, 0.75, 1.0}) {
    const double at = FindPlaceOver(gap, ratio, step);
    // Positive strictly between the two, whichever way the step runs: from 5 to 2, a place at 3
    // gives (-2) * (-1) = 2, but one at 6 gives 1 * (-4) = -4.
    if ((at - from) * (to - at) > 0) probes.push_back(at);
  }
  std::ranges::sort(probes);
  // FollowGap takes neighbours in this list for neighbours on the wire, starting at from.
  if (from > to) std::ranges::reverse(probes);
  return probes;
}

namespace {
// Seen along the direction an edge may turn back: then a short way crosses it in two places that lie behind each other.
bool TurnsBack(const VyrEdgeCurve& curve, const VyrCrvParam& from, const VyrCrvParam& to,
               const VyrMathDirection& direction, double length) {
  // The cross product leaves out what lies along the direction. A straight way seen with length 10
  // gives 5 + 5, well below 20; one that goes out by 30 and comes back to 1 beside its start gives
  // about 60 against 2.
  const VyrCrvParam middle(std::midpoint(from.GetParam(), to.GetParam()), &curve);
  const auto measure = [&](const VyrCrvParam& end) {
    return ((curve.EvalPoint(end) - curve.EvalPoint(middle)) ^ VyrMathVector(direction)).Norm();
  };
  return measure(from) + measure(to) > 2 * length;
}
}  // namespace

std::vector<int> VyrWireImagesInGaps::FindPiecesBeside(VyrEdge& gap, int step) const {
  VyrListPtrVyrEdge around{&gap};
  for (const VyrVertex* const corner : VyrCellsOf<VyrVertex>(&gap)) around.Append(VyrEdgesAt(*corner));
  VyrCellHashTable faces;
  for (const VyrEdge* const edge : around) faces.Insert(faces_.GetFacesBeside(*edge));
  std::vector<int> beside;
  for (const VyrCell* const face : faces) {
    const auto all = onFaces_.find(face);
    if (all == onFaces_.end()) continue;
    std::ranges::copy(std::ranges::equal_range(all->second, step, {}, [this](int i) { return pieces_[i].step; }),
                      std::back_inserter(beside));
  }
  // The faces come in the order of the hash table; sorting the positions brings the pieces back
  // into the order of the wire.
  std::ranges::sort(beside);
  return beside;
}

void VyrWireImagesInGaps::FollowGap(VyrEdge& gap, int number, std::vector<Piece>& found) {
  const Step& step = wire_[number];
  const auto isAfter = [&](double a, double b) { return (a - b) * (step.end - step.start) > 0; };
  // The farthest place covered so far. On a step from 0 to 10 with pieces from 2 to 4 and from 3
  // to 7, the open stretches are 0 to 2 and 7 to 10, unless a piece can go on over them.
  double reached = step.start;
  Piece* last = nullptr;
  for (const int i : FindPiecesBeside(gap, number)) {
    Piece& piece = pieces_[i];
    if (isAfter(piece.from, reached)) {
      const bool isPassed =
          last ? VyrIsAcrossGaps({&gap}, last->GetPoint(1), piece.GetPoint(0)) : GoOnToCorner(piece, 0, gap);
      if (!isPassed) FollowGap(gap, number, reached, piece.from, found);
    }
    if (isAfter(piece.to, reached)) reached = piece.to, last = &piece;
  }
  const bool isPassed = !isAfter(step.end, reached) || (last && GoOnToCorner(*last, 1, gap));
  if (!isPassed) FollowGap(gap, number, reached, step.end, found);
}

void VyrWireImagesInGaps::FollowGap(VyrEdge& gap, int step, double from, double to, std::vector<Piece>& found) {
  // Where another edge beside this one is nearer, the wire follows that one.
  const auto find = [&](double at) -> std::optional<VyrPlaceInGap> {
    const VyrMathPoint point = wire_.GetPoint(step, at);
    const std::optional<VyrPlaceInGap> place = VyrFindPlaceInGap(gap, point, direction_);
    if (!place || place->distance > parts_.maxDistance) return std::nullopt;
    for (const VyrEdge* const edge : faces_.GetTree().FindGapsUnder(point, direction_, parts_.maxDistance)) {
      VyrListPtrVyrCell corners;
      gap.GetCommonCells(edge, corners, 0);
      // Rivals are edges that share a corner with this one. At equal distance this one keeps the
      // place.
      if (edge == &gap || !corners.Size()) continue;
      const std::optional<VyrPlaceInGap> other = VyrFindPlaceInGap(*edge, point, direction_);
      if (other && other->distance < place->distance) return std::nullopt;
    }
    return place;
  };
  // From a place over the edge towards one that is not, as far as it goes.
  const auto findLast = [&](double in, double out) {
    // Thirty halvings leave about a billionth of the interval between two probes.
    constexpr int kHalvings = 30;
    for (int i = 0; i < kHalvings; ++i) {
      const double middle = 0.5 * (in + out);
      (find(middle) ? in : out) = middle;
    }
    return in;
  };
  const std::vector<double> probes = FindProbes(gap, step, from, to);
  for (std::size_t i = 0, last = 0; i < probes.size(); i = last + 1) {
    last = i;
    if (!find(probes[i])) continue;
    while (last + 1 < probes.size() && find(probes[last + 1])) ++last;
    const double low = i > 0 ? findLast(probes[i], probes[i - 1]) : from;
    const double high = last + 1 < probes.size() ? findLast(probes[last], probes[last + 1]) : to;
    // Both can be read unchecked: low and high are either probes that were found over the edge, or
    // the inner side of a halving, which was found there too.
    const VyrPlaceInGap start = *find(low), end = *find(high);
    VyrEdgeCurve* const curve = gap.GetCurve();
    if (direction_ && TurnsBack(*curve, start.onEdge, end.onEdge, *direction_,
                                wire_.GetPoint(step, low).DistanceTo(wire_.GetPoint(step, high)) + GetReach({&gap}))) {
      continue;
    }
    // What no face has an image of crosses to none, and where the wire leaves the gap for none it may do so slowly.
    const VyrMathPoint here = curve->EvalPoint(start.onEdge), there = curve->EvalPoint(end.onEdge);
    // For a stretch that touches an end of the step the limit is zero, so its shortness alone does
    // not discard it.
    const bool leaves = (low != from || high != to) && low != wire_[step].start && high != wire_[step].end;
    const double longest = leaves ? GetLongestWayOut(gap) : 0;
    if (!pieces_.empty() && (OnlyCrosses(gap, here, there) || here.DistanceTo(there) < longest)) continue;
    VyrFace* const beside = faces_.GetFaceBeside(gap);
    Piece piece{step,
                low,
                high,
                beside,
                &gap,
                curve->GetPCurve(beside->GetSurface()),
                curve,
                start.onEdge.GetParam(),
                end.onEdge.GetParam(),
                {},
                std::max(start.distance, end.distance)};
    ways_.EndOnEdge(piece);
    // A way whose ends have come to one node joins nothing.
    if (piece.nodes[0] != piece.nodes[1]) found.push_back(piece);
  }
}

bool VyrWireImagesInGaps::GoOnToCorner(Piece& piece, int end, VyrEdge& gap) {
  if (piece.along || gap.GetCurve()->GetGap() <= resolution_) return false;
  const VyrVertex* const reached = nodes_[piece.nodes[end]].sides[1].vertex;
  if (reached && reached->IsBounding(&gap)) return false;  // it would come past that
  const double wanted = end == 0 ? wire_[piece.step].start : wire_[piece.step].end;
  const std::optional<VyrPlaceInGap> corner = VyrFindPlaceInGap(gap, wire_.GetPoint(piece.step, wanted), direction_);
  if (!corner) return false;
  const VyrMathPoint place = gap.GetCurve()->EvalPoint(corner->onEdge);
  if (!VyrIsAcrossGaps({&gap}, piece.GetPoint(end), place) || !GoOnTo(piece, end, place, {&gap})) return false;
  (end == 0 ? piece.from : piece.to) = wanted;
  VyrFacePlace onGap;
  onGap.position = 0, onGap.edge = &gap, onGap.onEdge = corner->onEdge;
  VyrSurParam at;
  // GoOnTo has moved the end by now, so the node gets the parameters of the new place on the
  // surface, and is noted on the edge rather than inside the face.
  piece.face->GetSurface()->GetParam(piece.GetPoint(end), at);
  piece.nodes[end] = AddNode(piece.step, wanted, piece.face, onGap, at, true);
  return true;
}
