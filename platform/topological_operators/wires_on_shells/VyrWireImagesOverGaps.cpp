// How images of wires pass the gaps of joined edges.
#include <algorithm>
#include <array>
#include <numeric>
#include <ranges>
#include <unordered_set>
#include <utility>

#include "VyrBoundedWalk.h"
#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrLyingLinks.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWireImages.h"

namespace {

VyrCrvParam FindNearest(const VyrEdgeCurve& curve, const VyrMathPoint& place) {
  const VyrCrvLimits limits = curve.GetLimits();
  return {VyrFindNearest(curve, place, limits.GetLow().GetParam(), limits.GetHigh().GetParam()), &curve};
}

// Between where something starts beside a face, in a corner or on its border, and another place on an edge.
VyrVertex* FindCornerOnWay(const VyrContactSide& start, const VyrContactSide& other, const VyrFace& face) {
  if (!other.edge || other.vertex) return nullptr;
  if (start.vertex) return start.vertex->IsBounding(other.edge) ? start.vertex : nullptr;
  VyrListPtrVyrCell corners;
  if (start.edge && start.edge != other.edge && start.edge->IsBounding(&face) && other.edge->IsBounding(&face)) {
    start.edge->GetCommonCells(other.edge, corners, 0);
  }
  return corners.Size() == 1 ? static_cast<VyrVertex*>(corners[1]) : nullptr;
}

}  // namespace

void VyrWireImages::PutInOrder(Piece& piece, Piece& next) const {
  const Step& step = steps_[piece.step];
  if (piece.step == next.step && (next.from - piece.to) * (step.end - step.start) < 0) std::swap(piece.to, next.from);
}

VyrWireImages::Piece VyrWireImages::LeadAlong(Piece& piece, Piece& next) const {
  const VyrContactSide &from = nodes_[piece.nodes[1]].sides[1], &to = nodes_[next.nodes[0]].sides[1];
  PutInOrder(piece, next);
  const bool isOneStep = piece.step == next.step;
  VyrEdgeCurve* const curve = from.edge->GetCurve();
  return {piece.step,
          piece.to,
          isOneStep ? next.from : piece.to,
          piece.face,
          from.edge,
          curve->GetPCurve(piece.face->GetSurface()),
          curve,
          from.onEdge.GetParam(),
          to.onEdge.GetParam(),
          {piece.nodes[1], next.nodes[0]},
          std::max(piece.distance, next.distance)};
}

bool VyrWireImages::OnlyCrosses(const VyrEdge& edge, const VyrMathPoint& from, const VyrMathPoint& to) const {
  const double length = from.DistanceTo(to), gap = edge.GetCurve()->GetGap();
  return gap > resolution_ && length <= std::max(2 * gap, VyrContactNodes::kReach * resolution_) &&
         (!layDown_ || length <= std::max(*layDown_, 2 * resolution_));
}

// What crosses a gap at a flat angle seems to follow its edge there, though it only passes from one face to the next.
void VyrWireImages::LeaveGapsToFaces() {
  const auto seemsToFollow = [this](const Piece& piece) {
    if (!piece.along || piece.along->GetCurve()->GetGap() <= resolution_) return false;
    return std::max(GetSourcePoint(piece.step, piece.from).DistanceTo(GetPoint(piece, 0)),
                    GetSourcePoint(piece.step, piece.to).DistanceTo(GetPoint(piece, 1))) > 2 * resolution_;
  };
  const auto passes = [this](const Piece& piece, const Piece& face, int end) {
    if (face.along || face.step != piece.step || face.nodes[end] != piece.nodes[1 - end]) return false;
    Piece longer = face;
    return Extend(longer, end, end == 0 ? piece.from : piece.to, &piece);
  };
  for (std::size_t last = pieces_.size(); last-- > 0;) {
    if (!seemsToFollow(pieces_[last])) continue;
    std::size_t first = last;
    while (first > 0 && seemsToFollow(pieces_[first - 1])) --first;
    const bool hasBefore = first > 0, hasAfter = last + 1 < pieces_.size();
    // What leads a cut to the border of the faces has nothing that takes its place.
    const auto endsOnBorder = [&](int node) {
      const VyrVertex* const corner = nodes_[node].sides[1].vertex;
      return corner && IsOnFreeBorder(*corner);
    };
    const bool leadsToBorder =
        (!hasBefore && endsOnBorder(pieces_[first].nodes[0])) || (!hasAfter && endsOnBorder(pieces_[last].nodes[1]));
    if (endsOnBorders_ && !isClosed_ && leadsToBorder) continue;
    if (!hasBefore || !hasAfter ||
        !OnlyCrosses(*pieces_[last].along, GetPoint(pieces_[first], 0), GetPoint(pieces_[last], 1))) {
      const Piece& piece = pieces_[last];
      const bool isPassed =
          (hasAfter && passes(piece, pieces_[last + 1], 0)) || (last > 0 && passes(piece, pieces_[last - 1], 1));
      if (!isPassed) continue;
      first = last;
    }
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(first),
                  pieces_.begin() + static_cast<std::ptrdiff_t>(last) + 1);
    last = first;
  }
}

// What cuts off less of a face than the gap is wide would reach beyond that part, whose border then crosses itself.
// Wires that cut ask for it, and projected ones, which may do so later.
bool VyrWireImages::IsLongerCut(const Piece& piece, const Piece& other) const {
  const auto getLength = [this](const Piece& there) {
    const VyrMathPoint middle = GetPoint(there, 0.5);
    return GetPoint(there, 0).DistanceTo(middle) + middle.DistanceTo(GetPoint(there, 1));
  };
  return (endsOnBorders_ || !layDown_) && getLength(piece) > getLength(other);
}

// A wire that crosses a gap has none itself: the longer piece goes on to the other one.
void VyrWireImages::MeetInGap(Piece& piece, Piece& next) const {
  if (piece.step != next.step || piece.along || next.along || piece.to == next.from || !FindGapsNear(piece, 1).Size()) {
    return;
  }
  if (IsLongerCut(piece, next)) {
    if (const std::optional<double> end = FindImageOf(next.from, piece)) {
      piece.to = next.from;
      piece.end = *end;
      return;
    }
  }
  const std::optional<double> start = FindImageOf(piece.to, next);
  if (!start) return;
  next.from = piece.to;
  next.start = *start;
}

std::optional<double> VyrWireImages::FindImageOf(double onSource, const Piece& piece) const {
  const VyrMathPoint place = GetSourcePoint(piece.step, onSource);
  const VyrCrvParam at = FindNearest(*piece.curve, place);
  VyrMathVector tangent = piece.curve->EvalFirstDerivative(at);
  tangent.Normalize();
  const VyrMathVector way = place - piece.curve->EvalPoint(at);
  if (way.Norm() > *layDown_ || std::abs(way * tangent) > resolution_) return std::nullopt;
  return at.GetParam();
}

bool VyrWireImages::EndInOverlap(Piece& piece, const Piece& next) const {
  const Step& step = steps_[piece.step];
  if (piece.step != next.step || (next.from - piece.to) * (step.end - step.start) >= 0) return false;
  VyrListPtrVyrEdge gaps = FindGapsNear(piece, 1);
  gaps.Append(FindGapsNear(next, 0));
  if (!GoOnTo(piece, 1, GetPoint(next, 0), gaps)) return false;
  piece.to = next.from;
  return true;
}

void VyrWireImages::UniteAlongGaps() {
  for (std::size_t i = 1; i < pieces_.size(); ++i) {
    const Piece& piece = pieces_[i - 1];
    Piece& next = pieces_[i];
    if (!piece.along || piece.along != next.along || piece.step != next.step || piece.nodes[1] != next.nodes[0] ||
        (piece.end - piece.start) * (next.end - next.start) < 0) {
      continue;
    }
    next.from = piece.from;
    next.start = piece.start;
    next.nodes[0] = piece.nodes[0];
    next.distance = std::max(next.distance, piece.distance);
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(--i));
  }
}

bool VyrWireImages::ExtendOverGap(Piece& piece, Piece& next) const {
  const Step &before = steps_[piece.step], &after = steps_[next.step];
  if (piece.step != next.step) {
    return next.step == (piece.step + 1) % static_cast<int>(steps_.size()) && Extend(piece, 1, before.end, &next) &&
           Extend(next, 0, after.start, &piece);
  }
  if (IsLongerCut(next, piece) && Extend(next, 0, piece.to, &piece)) return true;
  if (Extend(piece, 1, next.from, &next) || Extend(next, 0, piece.to, &piece)) return true;
  if (piece.along && next.along) {
    VyrListPtrVyrEdge gaps = FindGapsNear(piece, 1);
    gaps.Append(FindGapsNear(next, 0));
    if (!RunsInGaps(piece.step, piece.to, next.from, gaps)) return false;
    // On one edge the first one ends where the next one starts, also where both have come down on a stretch.
    if (piece.curve == next.curve && (next.start - piece.start) * (piece.end - piece.start) > 0) {
      piece.end = next.start;
      piece.to = next.from;
    }
    return true;
  }
  // Past a corner of the sheets neither surface may reach all the way: they meet as far out as the first one goes.
  double low = 0, high = 1;
  for (int i = 0; i < 20; ++i) {
    const double middle = 0.5 * (low + high);
    (FindImageOf(std::lerp(piece.to, next.from, middle), piece) ? low : high) = middle;
  }
  const double farthest = std::lerp(piece.to, next.from, low);
  return low > 0 && Extend(piece, 1, farthest, &next) && Extend(next, 0, farthest, &piece);
}

// Where a wire runs beside a joined edge for a long way, pieces that go on until they meet leave their nodes behind.
void VyrWireImages::ShareNode(Piece& piece, Piece& next) {
  const VyrMathPoint place = GetPoint(next, 0);
  const auto isThere = [&](int node) {
    return nodes_[node].point.DistanceTo(place) <= 2 * *layDown_ + GetWidestReach();
  };
  VyrSurParam at;
  if (!isThere(next.nodes[0]) && isThere(piece.nodes[1])) {
    next.nodes[0] = piece.nodes[1];
  } else if (!isThere(next.nodes[0]) && next.face->GetSurface()->GetParam(place, at)) {
    next.nodes[0] = AddNode(next.step, next.from, next.face, {}, at);
  }
  piece.nodes[1] = next.nodes[0];
}

bool VyrWireImages::Extend(Piece& piece, int end, double to, const Piece* neighbour) const {
  double& reached = end == 0 ? piece.from : piece.to;
  if (reached == to) return true;
  if (piece.along) return false;
  VyrListPtrVyrEdge gaps = FindGapsNear(piece, end);
  if (neighbour) gaps.Append(FindGapsNear(*neighbour, 1 - end));
  if (!RunsInGaps(piece.step, reached, to, gaps)) return false;
  const std::optional<double> at = FindImageOf(to, piece);
  if (!at) return false;
  reached = to;
  (end == 0 ? piece.start : piece.end) = *at;
  return true;
}

// The wire ends where it did, not at the joined edge.
void VyrWireImages::ExtendToEnd(Piece& piece, int end) {
  const double wanted = end == 0 ? steps_[piece.step].start : steps_[piece.step].end;
  VyrSurParam at;
  if (wanted == (end == 0 ? piece.from : piece.to) || !Extend(piece, end, wanted, nullptr) ||
      !piece.face->GetSurface()->GetParam(GetPoint(piece, end), at)) {
    return;
  }
  // Where that is known to be their corner, it is there.
  const VyrCell* const corner = nodes_[piece.nodes[end]].sides[1].vertex;
  VyrVertex* ends[2];
  steps_[piece.step].edge->GetVertices(ends[0], ends[1]);
  for (VyrVertex* const source : ends) {
    if (corner && source && source->HasLyingLinks() && source->GetLyingLinks().Find(corner)) return;
  }
  piece.nodes[end] = AddNode(piece.step, wanted, piece.face, {}, at);
}

bool VyrWireImages::RunsInGaps(int step, double from, double to, const VyrListPtrVyrEdge& gaps) const {
  return VyrRunsInGaps(
      gaps, [&](double ratio) { return GetSourcePoint(step, std::lerp(from, to, ratio)); }, *layDown_);
}

void VyrWireImages::GoOnOverGaps() {
  if (!layDown_) {
    if (!direction_) DropEndsSeenTwice();
    UniteAlongGaps();
  }
  std::unordered_set<const Piece*> goingOn, reached;
  FindNeighbours(goingOn, reached);
  std::vector<Piece> between;
  std::vector<Piece*> all, atJoints;
  for (Piece& piece : pieces_) {
    all.push_back(&piece);
    // Square to the faces, places come onto joints while pieces are joined.
    const bool isSquare = !direction_ && !layDown_;
    if (isSquare || FindJointsNear(piece, 0).Size()) atJoints.push_back(&piece);
  }
  // From the last one: what ends in a gap may itself be the way to a later piece.
  for (Piece& piece : std::views::reverse(pieces_)) {
    if (goingOn.contains(&piece)) continue;
    VyrListPtrVyrEdge gaps;
    Piece* const next = FindNextOverGap(piece, FindJointsNear(piece, 1).Size() ? all : atJoints, reached, gaps);
    if (!next) continue;
    reached.insert(next);
    JoinOverGap(piece, *next, gaps, between);
  }
  pieces_.insert(pieces_.end(), between.begin(), between.end());
  std::stable_sort(pieces_.begin(), pieces_.end(), [&](const Piece& a, const Piece& b) { return IsInOrder(a, b); });
}

void VyrWireImages::FindNeighbours(std::unordered_set<const Piece*>& goingOn,
                                   std::unordered_set<const Piece*>& reached) const {
  ByNode<std::vector<const Piece*>> starting;
  for (const Piece& piece : pieces_) starting[piece.nodes[0]].push_back(&piece);
  // Not where the wire comes back to a gap later: first it goes on over that.
  const double reach = GetWidestReach();
  const auto crossesBefore = [&](const Piece& piece, const Piece& next) {
    const double way = GetWay(piece, next);
    return way > reach && std::ranges::any_of(pieces_, [&](const Piece& other) {
             return GetPoint(other, 0).DistanceTo(GetPoint(piece, 1)) < reach && GetWay(piece, other) < way;
           });
  };
  for (const Piece& piece : pieces_) {
    for (const Piece* const next : starting[piece.nodes[1]]) {
      if ((!isClosed_ && !IsInOrder(piece, *next)) || crossesBefore(piece, *next)) continue;
      goingOn.insert(&piece);
      reached.insert(next);
    }
  }
}

// They meet where the one ends that stays as it is: on the joined edge, if only one has come to it.
void VyrWireImages::JoinOverGap(Piece& piece, Piece& next, const VyrListPtrVyrEdge& gaps, std::vector<Piece>& between) {
  if (MeetInCorner(piece, next, between) || ComeBackAlongJoint(piece, next, gaps, between)) return;
  VyrContactSide from = nodes_[piece.nodes[1]].sides[1], to = nodes_[next.nodes[0]].sides[1];
  const bool endsInside = from.GetCell()->GetDimension() == 2, startsInside = to.GetCell()->GetDimension() == 2;
  // Past a corner other faces lie on both sides of the gap.
  const auto isBeside = [](const VyrContactSide& side, const Piece& one) {
    if (!side.edge || side.vertex) return true;
    return one.along ? side.edge == one.along : side.edge->IsBounding(one.face);
  };
  // What begins in a corner, or behind it on the border of its face, would come past that, unless sheets overlap and it
  // has passed the other one already.
  const Step& step = steps_[piece.step];
  const bool isOverlap = piece.step == next.step && (next.from - piece.to) * (step.end - step.start) < 0;
  const auto findPassed = [isOverlap](const VyrContactSide& side, const VyrContactSide& other, const Piece& one) {
    return isOverlap ? nullptr : FindCornerOnWay(side, other, *one.face);
  };
  const auto findCorner = [&] {
    VyrVertex* const corner = FindCornerBetween(piece, next);
    VyrVertex* const passed = corner ? corner : findPassed(to, from, next);
    return passed ? passed : findPassed(from, to, piece);
  };
  const auto leadBack = [&] {
    if ((endsInside && !startsInside) || !isBeside(from, next) || findPassed(to, from, next) ||
        !GoOnTo(next, 0, GetPoint(piece, 1), gaps)) {
      return false;
    }
    next.nodes[0] = piece.nodes[1];
    return true;
  };
  if (((startsInside && !endsInside) || IsLongerCut(next, piece)) && leadBack()) return;
  if ((endsInside || !startsInside) && isBeside(to, piece) && !findPassed(from, to, piece) &&
      GoOnTo(piece, 1, GetPoint(next, 0), gaps)) {
    piece.nodes[1] = next.nodes[0];
    return;
  }
  if (leadBack() || LeadOver(piece, next, between)) return;
  if (!from.edge && to.edge) from = LayBesideJoint(piece.nodes[1], GetPoint(piece, 1), *to.edge);
  if (!to.edge && from.edge) to = LayBesideJoint(next.nodes[0], GetPoint(next, 0), *from.edge);
  if (from.edge && from.edge == to.edge && !from.onEdge.IsUnset() && !to.onEdge.IsUnset()) {
    between.push_back(LeadAlong(piece, next));  // neither surface reaches so far
  } else if (VyrVertex* const corner = findCorner()) {
    LeadRound(*corner, piece, next, between);
  } else if (layDown_ || GetPoint(piece, 1).DistanceTo(GetPoint(next, 0)) <= GetReach(gaps)) {
    next.nodes[0] = piece.nodes[1];
  }
}

void VyrWireImages::LayNodesBetweenFaces() {
  struct Meeting {
    VyrListPtrVyrCell carriers;
    std::vector<VyrMathPoint> ends;  // of the pieces there
  };
  ByNode<Meeting> meetings;
  for (const Piece& piece : pieces_) {
    for (const int end : {0, 1}) {
      Meeting& meeting = meetings[piece.nodes[end]];
      meeting.carriers.AppendIfAbsent(piece.along ? static_cast<VyrCell*>(piece.along) : piece.face);
      meeting.ends.push_back(GetPoint(piece, end));
    }
  }
  const double reach = GetWidestReach();
  for (const auto& [node, meeting] : meetings) {
    VyrContactSide& side = nodes_[node].sides[1];
    const VyrCell* const known = side.GetCell();
    const auto liesOn = [&](const VyrCell* cell) { return cell == known || known->IsBounding(cell); };
    if (meeting.ends.size() < 2 || !known) continue;
    if (!std::ranges::all_of(meeting.carriers, liesOn)) {
      if (const auto common = VyrFindCommonPlace(meeting.carriers, nodes_[node].point, reach)) side = *common;
    } else if (meeting.carriers.Size() == 1 && known != meeting.carriers[1] &&
               meeting.carriers[1]->GetDimension() == 2) {
      // The other sheet has ended there, but the wire stays on this one.
      VyrContactSide inside;
      inside.face = static_cast<VyrFace*>(meeting.carriers[1]);
      const bool staysInside = std::ranges::all_of(meeting.ends, [&](const VyrMathPoint& end) {
        inside.face->GetSurface()->GetParam(end, inside.onFace);
        return VyrLocateBesideGaps(inside.face, inside.onFace).position == -1;
      });
      if (staysInside) side = inside;
    }
  }
  DropStumpsInOverlaps();
}

std::size_t VyrWireImages::FindEndOfWayAcross(std::size_t first) const {
  const VyrContactSide& from = nodes_[pieces_[first].nodes[0]].sides[1];
  std::size_t end = first;
  if (!from.edge || from.vertex) return end;
  const VyrMathPoint start = GetPoint(pieces_[first], 0);
  int reached = pieces_[first].nodes[0];
  bool hasCrumb = false;
  for (std::size_t i = first; i < pieces_.size(); ++i) {
    const Piece& piece = pieces_[i];
    const auto isStillThere = [&](double ratio) { return OnlyCrosses(*from.edge, start, GetPoint(piece, ratio)); };
    if (piece.nodes[0] != reached || piece.along || !isStillThere(0.5) || !isStillThere(1)) break;
    hasCrumb |= IsShorter(piece, VyrContactNodes::kReach * resolution_);
    reached = piece.nodes[1];
    const VyrContactSide& to = nodes_[reached].sides[1];
    if (hasCrumb && to.edge == from.edge && !to.vertex) end = i + 1;
  }
  return end;
}

// Where an open wire starts and ends it keeps its part.
void VyrWireImages::DropWaysAcrossGaps() {
  for (std::size_t first = isClosed_ ? 0 : 1; first < pieces_.size(); ++first) {
    const std::size_t end = FindEndOfWayAcross(first), count = end - first;
    if (count == 0 || count == pieces_.size() || (!isClosed_ && end == pieces_.size())) continue;
    const int start = pieces_[first].nodes[0], last = pieces_[end - 1].nodes[1];
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(first),
                  pieces_.begin() + static_cast<std::ptrdiff_t>(end));
    for (Piece& piece : pieces_) std::ranges::replace(piece.nodes, last, start);
  }
}

void VyrWireImages::DropStumpsInOverlaps() {
  if (std::ranges::all_of(pieces_, [](const Piece& piece) { return piece.others.empty(); })) return;
  ByNode<std::vector<const VyrFace*>> cut;  // by what meets there
  ByNode<int> degrees;
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) {
      ++degrees[node];
      cut[node].push_back(piece.face);
      for (const VyrWayInFace& way : piece.others) cut[node].push_back(way.face);
    }
  }
  for (Piece& piece : pieces_) {
    std::erase_if(piece.others, [&](const VyrWayInFace& way) {
      return std::ranges::any_of(piece.nodes, [&](int node) {
        const VyrCell* const place = nodes_[node].sides[1].GetCell();
        return degrees[node] > 1 && !place->IsBounding(way.face) && std::ranges::count(cut[node], way.face) < 2;
      });
    });
  }
}

bool VyrWireImages::ComesDownInGaps(int step, double from, double to, const VyrListPtrVyrEdge& gaps) const {
  constexpr int kProbes = 4;
  const VyrMathDirection* const direction = direction_ ? &*direction_ : nullptr;
  for (int i = 0; i <= kProbes; ++i) {
    const VyrMathPoint point = GetSourcePoint(step, std::lerp(from, to, double(i) / kProbes));
    const bool isInOne = std::ranges::any_of(
        gaps, [&](const VyrEdge* edge) { return VyrFindPlaceInGap(*edge, point, direction).has_value(); });
    if (!isInOne) return false;
  }
  return true;
}

double VyrWireImages::FindOnSource(const Piece& piece, int end) const {
  constexpr double kNear = 0.01;  // of the edge
  const double known = end == 0 ? piece.from : piece.to;
  if (!direction_) return known;
  const VyrEdgeCurve& source = *steps_[piece.step].edge->GetCurve();
  const auto [low, high] = std::minmax(steps_[piece.step].start, steps_[piece.step].end);
  const double room = kNear * (high - low);
  const VyrCrvLimits around({std::max(low, known - room), &source}, {std::min(high, known + room), &source});
  return VyrFindNearestSeen(source, around, GetPoint(piece, end), &*direction_).GetParam();
}

bool VyrWireImages::IsWayInGaps(const Piece& piece, const Piece& next, const VyrListPtrVyrEdge& gaps) const {
  double from = FindOnSource(piece, 1);
  bool goesRound = GoesRound(piece, next);
  for (int step = piece.step;; step = (step + 1) % static_cast<int>(steps_.size())) {
    const bool isLast = step == next.step && !std::exchange(goesRound, false);
    if (!ComesDownInGaps(step, from, isLast ? FindOnSource(next, 0) : steps_[step].end, gaps)) return false;
    if (isLast) return true;
    from = steps_[(step + 1) % steps_.size()].start;
  }
}

// The next piece on the wire that starts in a gap there and is not reached yet.
VyrWireImages::Piece* VyrWireImages::FindNextOverGap(const Piece& piece, const std::vector<Piece*>& others,
                                                     const std::unordered_set<const Piece*>& reached,
                                                     VyrListPtrVyrEdge& gaps) {
  Piece* found = nullptr;
  const VyrListPtrVyrEdge own = FindGapsNear(piece, 1), joints = FindJointsNear(piece, 1);
  // No image runs along the direction: what lies far apart there is on another layer.
  const double reach = GetWidestReach();
  const auto isOnOtherLayer = [&](const VyrMathVector& way) {
    const double along = std::abs(way * *direction_);
    return along > kVyrLongestWayAcross * (reach + std::sqrt(std::max(0.0, way.SquareNorm() - along * along)));
  };
  for (Piece* const other : others) {
    Piece& next = *other;
    if (&next == &piece || reached.contains(&next) || (!isClosed_ && !IsInOrder(piece, next))) continue;
    if (found && GetWay(piece, next) >= GetWay(piece, *found)) continue;
    VyrListPtrVyrEdge both = FindGapsNear(next, 0);
    const bool isAtGaps = own.Size() && both.Size();
    both.Append(own);
    const VyrMathPoint from = GetPoint(piece, 1), to = GetPoint(next, 0);
    if (direction_ && isOnOtherLayer(to - from)) continue;
    const bool isAcross = isAtGaps && VyrIsAcrossGaps(both, from, to, true);
    // A wire that leaves the shell for a while comes back in the gap of the same border.
    const bool isAway = isAcross && !layDown_ && from.DistanceTo(to) > VyrContactNodes::kReach * resolution_ &&
                        !IsWayInGaps(piece, next, both);
    if (!isAcross || isAway) {
      VyrListPtrVyrEdge around = FindJointsNear(next, 0);
      around.Append(joints);
      // Images that begin together lie side by side.
      const bool beginTogether = next.step == piece.step && next.from == piece.from;
      if (!around.Size() || beginTogether) continue;
      if (!IsWayInGaps(piece, next, around)) continue;
      if (!layDown_ && !MeetAtJoints(piece, next, around)) continue;
    }
    found = &next;
    gaps = both;
  }
  return found;
}

double VyrWireImages::GetReach(const VyrListPtrVyrEdge& gaps) const {
  double widest = 0;
  for (const VyrEdge* const edge : gaps) widest = std::max(widest, edge->GetCurve()->GetGap());
  return nodes_.GetReachAcross(widest);
}

bool VyrWireImages::GoOnTo(Piece& piece, int end, const VyrMathPoint& place, const VyrListPtrVyrEdge& gaps) const {
  const double at = FindNearest(*piece.curve, place).GetParam();
  const VyrMathPoint there = piece.curve->EvalPoint({at, piece.curve});
  const double apart = there.DistanceTo(place);
  if (apart > resolution_ && (apart > GetReach(gaps) || !VyrIsAcrossGaps(gaps, there, place))) return false;
  if ((piece.end - piece.start) * (end == 0 ? piece.end - at : at - piece.start) <= 0) return false;
  // Something must be left of it.
  if (there.DistanceTo(GetPoint(piece, 1 - end)) <= resolution_) return false;
  (end == 0 ? piece.start : piece.end) = at;
  return true;
}

bool VyrWireImages::IsWithinGaps(const Piece& piece) const {
  const auto getPoint = [&](double ratio) { return GetPoint(piece, ratio); };
  return VyrRunsInGaps(FindGapsNear(piece), getPoint, resolution_);
}

bool VyrWireImages::IsBesideInGap(const Piece& piece, const Piece& other) const {
  if (&other == &piece || other.step != piece.step) return false;
  const auto [low, high] = std::minmax(piece.from, piece.to);
  const auto [otherLow, otherHigh] = std::minmax(other.from, other.to);
  const double start = std::max(low, otherLow), end = std::min(high, otherHigh);
  if (start >= end) return false;
  const auto getPoint = [&](const Piece& there) {
    return GetPoint(there, (0.5 * (start + end) - there.from) / (there.to - there.from));
  };
  const VyrMathPoint here = getPoint(piece), there = getPoint(other);
  const auto getWay = [&](double ratio) { return here + (there - here) * ratio; };
  return VyrRunsInGaps(FindGapsNear(piece), getWay, resolution_);
}

bool VyrWireImages::IsCovered(const Piece& piece, std::vector<std::pair<double, double>> stretches,
                              const VyrListPtrVyrEdge& gaps) const {
  const auto [low, high] = std::minmax(piece.from, piece.to);
  // What is as near to one another as both sides of a gap leaves nothing out, but not of short pieces.
  const Step& step = steps_[piece.step];
  const double room = GetReach(gaps) * std::abs(step.end - step.start) / std::max(GetChord(piece.step), resolution_);
  const double slack = std::min(room, 0.1 * (high - low));
  std::ranges::sort(stretches);
  double reached = low;
  for (const auto& [from, to] : stretches) {
    if (from > reached + slack) return false;
    reached = std::max(reached, to);
  }
  return !stretches.empty() && reached + slack >= high;
}

// Where an edge of the wire begins in the gap, the short way over it was what linked its neighbours.
void VyrWireImages::UniteBeside(const std::array<int, 2>& ends) {
  const auto isHeld = [&](int node) {
    return std::ranges::any_of(pieces_, [&](const Piece& one) { return std::ranges::count(one.nodes, node) > 0; });
  };
  const bool isOnePlace = nodes_[ends[0]].point.DistanceTo(nodes_[ends[1]].point) < GetWidestReach();
  if (ends[0] == ends[1] || !isOnePlace || !isHeld(ends[0]) || !isHeld(ends[1])) return;
  const auto linksBoth = [&](const Piece& one) { return std::ranges::is_permutation(one.nodes, ends); };
  if (std::ranges::any_of(pieces_, linksBoth)) return;
  // A corner is the place of what goes on along another edge there.
  const auto getDimension = [&](int node) { return nodes_[node].sides[1].GetCell()->GetDimension(); };
  const bool staysFirst = getDimension(ends[0]) <= getDimension(ends[1]);
  for (Piece& piece : pieces_) std::ranges::replace(piece.nodes, ends[staysFirst], ends[!staysFirst]);
}

void VyrWireImages::DropWithinGaps() {
  // First what follows the border of a face: the other image runs as the wire does.
  for (const bool isAlong : {true, false}) {
    for (std::size_t i = pieces_.size(); i-- > 0;) {
      const Piece& piece = pieces_[i];
      if ((piece.along != nullptr) != isAlong || !IsWithinGaps(piece)) continue;
      std::vector<std::pair<double, double>> seen;
      for (const Piece& other : std::ranges::equal_range(pieces_, piece.step, {}, &Piece::step)) {
        if (other.face != piece.face && IsBesideInGap(piece, other)) {
          seen.emplace_back(std::minmax(other.from, other.to));
        }
      }
      if (!IsCovered(piece, std::move(seen), FindGapsNear(piece)) || PartsStrip(piece)) continue;
      const std::array ends{piece.nodes[0], piece.nodes[1]};
      const bool isAtEnd = piece.from == steps_[piece.step].start || piece.to == steps_[piece.step].end;
      pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(i));
      if (isAtEnd) UniteBeside(ends);
    }
  }
}

void VyrWireImages::DropWithinGaps(std::vector<std::vector<int>>& chains) const {
  for (std::size_t i = chains.size(); i-- > 0 && chains.size() > 1;) {
    const auto isInOtherChain = [&](const Piece& other) {
      return std::ranges::any_of(chains, [&](const std::vector<int>& chain) {
        return &chain != &chains[i] &&
               std::ranges::any_of(chain, [&](int number) { return &pieces_[number] == &other; });
      });
    };
    const bool isSeenTwice = std::ranges::all_of(chains[i], [&](int number) {
      const Piece& piece = pieces_[number];
      const auto isBeside = [&](const Piece& other) { return IsBesideInGap(piece, other) && isInOtherChain(other); };
      // A way between two others stands for no part of the wire.
      return piece.from == piece.to || (IsWithinGaps(piece) && std::ranges::any_of(pieces_, isBeside)) ||
             IsSeenBeside(piece, FindJointsUnder(piece), isInOtherChain);
    });
    if (isSeenTwice) chains.erase(chains.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

VyrListPtrVyrEdge VyrWireImages::FindGapsNear(const Piece& piece) const {
  VyrListPtrVyrEdge gaps = FindGapsNear(piece, 0);
  gaps.Append(FindGapsNear(piece, 1));
  return gaps;
}

VyrListPtrVyrEdge VyrWireImages::FindGapsNear(const Piece& piece, int end) const {
  VyrListPtrVyrEdge joined;
  for (VyrEdge* const edge : VyrFindGapsBeside(piece.face, GetPoint(piece, end))) {
    if (CountSides(*edge) == 2) joined.Append(edge);
  }
  return joined;
}

int VyrWireImages::CountSides(const VyrEdge& edge) const {
  if (takingPart_.Size() == 0) takingPart_.Insert(faces_);
  int sides = 0;
  VyrWalkBounded(edge, nullptr, [&](const VyrBoundedUse& use) {
    sides += takingPart_.Contains(use.cell);
    return sides < 2;
  });
  return sides;
}
