/*
 * Joins the images of a wire on a shell where one piece stops at a gap between faces and another
 * starts beyond it. GoOn leaves alone what already shares a node, and pairs other ends with the
 * nearest start along the wire that FindNextOverGap accepts. JoinOverGap then lengthens a piece,
 * leads a new one along a joint or round a corner, or lets both share a node. Pieces name entries
 * of nodes_ by number, and two are joined once the end of one and the start of the next name the
 * same entry.
 */
#include "VyrWireImagesOverGaps.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <unordered_set>
#include <utility>
#include <vector>

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShellGaps.h"
#include "VyrVertex.h"

void VyrWireImagesOverGaps::GoOn() {
  if (!layDown_) UniteAlongGaps();
  // Both sets hold addresses of elements of pieces_, so it may neither grow nor shrink until the
  // loop is over. That is why uniting comes first and new pieces wait in between.
  std::unordered_set<const Piece*> goingOn, reached;
  FindNeighbours(goingOn, reached);
  std::vector<Piece> between;
  // One box for each piece keeps the numbers found in the tree equal to places in pieces_. What is
  // reached already keeps a default box.
  std::vector<VyrMathBox> rooms(pieces_.size());
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    if (!reached.contains(&pieces_[i])) rooms[i] = GetRoomAbout(pieces_[i], 0);
  }
  const VyrBoxTree starts(rooms);
  // From the last one: what ends in a gap may itself be the way to a later piece.
  for (Piece& piece : std::views::reverse(pieces_)) {
    if (goingOn.contains(&piece)) continue;
    VyrListPtrVyrEdge gaps;
    Piece* const next = FindNextOverGap(piece, starts.Find(GetRoomAbout(piece, 1)), reached, gaps);
    if (!next) continue;
    // Marked even if JoinOverGap finds no way to close the gap, so this loop gives a piece to one
    // predecessor at most.
    reached.insert(next);
    JoinOverGap(piece, *next, gaps, between);
  }
  Insert(between);
}

// Merges successive pieces that share a node and follow the same edge on the same step. The later
// one takes over the start of the earlier one and the larger distance: 0 to 2 and 2 to 5 become 0
// to 5. A negative product of the spans means that they run against each other, and they stay
// apart.
void VyrWireImagesOverGaps::UniteAlongGaps() {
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
    // Stepping back makes up for the erased element: merging 0 into 1 sets i to 0, the loop raises
    // it to 1, and the merged piece, now at 0, is compared with its new successor. Both references
    // are stale from here on.
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(--i));
  }
}

// Finds the pieces that need no search over a gap, because one ends in the node where another
// starts. On an open wire the two must also be in order.
void VyrWireImagesOverGaps::FindNeighbours(std::unordered_set<const Piece*>& goingOn,
                                           std::unordered_set<const Piece*>& reached) const {
  ByNode<std::vector<const Piece*>> starting;
  for (const Piece& piece : pieces_) starting[piece.nodes[0]].push_back(&piece);
  std::vector<VyrMathBox> places;
  for (const Piece& piece : pieces_) places.emplace_back(piece.GetPoint(0), piece.GetPoint(0));
  const VyrBoxTree starts(places);
  // Not where the wire comes back to a gap later: first it goes on over that.
  const double reach = GetWidestReach();
  // A shared node does not count if the way there along the wire is longer than the reach and
  // another piece starts near the same end after a shorter way. With a reach of 1, a neighbour 50
  // further on gives way to a start that is 0.4 beside the end and 3 further on.
  const auto crossesBefore = [&](const Piece& piece, const Piece& next) {
    const double way = wire_.GetWay(piece, next);
    const VyrMathPoint end = piece.GetPoint(1);
    return way > reach && std::ranges::any_of(starts.Find({end, end}, reach), [&](int other) {
             return pieces_[other].GetPoint(0).DistanceTo(end) < reach && wire_.GetWay(piece, pieces_[other]) < way;
           });
  };
  for (const Piece& piece : pieces_) {
    for (const Piece* const next : starting[piece.nodes[1]]) {
      if ((!wire_.IsClosed() && !wire_.IsInOrder(piece, *next)) || crossesBefore(piece, *next)) continue;
      goingOn.insert(&piece);
      reached.insert(next);
    }
  }
}

// GoOn compares such boxes about starts with those about ends, so their size decides how far apart
// partners may lie. Too small a box loses a partner before a finer test sees it.
VyrMathBox VyrWireImagesOverGaps::GetRoomAbout(const Piece& piece, int end) const {
  const VyrMathPoint place = piece.GetPoint(end);
  VyrMathBox room(place, place);
  for (const VyrEdge* const joint : folds_.FindJointsNear(piece, end)) {
    VyrMathBox box;
    joint->GetBoundingBox(box);
    room.AddInside(box);
  }
  const double height = place.DistanceTo(wire_.GetPoint(piece.step, end == 0 ? piece.from : piece.to));
  // On a way along the joints of two pieces a quarter may lie between these.
  room.Inflate(2 * VyrGetReachBesideGap(faces_.GetTree().GetWidestGap(), height, parts_.into->GetTolerance()) +
               room.GetSize().Norm() / 2);
  return room;
}

// The next piece on the wire that starts in a gap there and is not reached yet.
VyrWireImagePiece* VyrWireImagesOverGaps::FindNextOverGap(const Piece& piece, const std::vector<int>& others,
                                                          const std::unordered_set<const Piece*>& reached,
                                                          VyrListPtrVyrEdge& gaps) {
  // The shortest way along the wire wins, and on a tie the one found first stays. gaps is set
  // together with found, so it belongs to the piece returned and is left untouched when there is
  // none.
  Piece* found = nullptr;
  const VyrListPtrVyrEdge own = faces_.FindGapsNear(piece, 1), joints = folds_.FindJointsNear(piece, 1);
  // No image runs along the direction: what lies far apart there is on another layer.
  const double reach = GetWidestReach();
  // The difference under the root is the squared part of the way across the direction, provided
  // that this has length one. Rounding can make it slightly negative, hence the maximum with zero.
  const auto isOnOtherLayer = [&](const VyrMathVector& way) {
    const double along = std::abs(way * *direction_);
    return along > kVyrLongestWayAcross * (reach + std::sqrt(std::max(0.0, way.SquareNorm() - along * along)));
  };
  for (const int other : others) {
    Piece& next = pieces_[other];
    if (&next == &piece || reached.contains(&next) || (!wire_.IsClosed() && !wire_.IsInOrder(piece, next))) continue;
    if (found && wire_.GetWay(piece, next) >= wire_.GetWay(piece, *found)) continue;
    VyrListPtrVyrEdge both = faces_.FindGapsNear(next, 0);
    // Settled before the lists are put together, since afterwards it could not be told whether
    // both ends have a gap or just one.
    const bool isAtGaps = own.Size() && both.Size();
    both.Append(own);
    const VyrMathPoint from = piece.GetPoint(1), to = next.GetPoint(0);
    if (direction_ && isOnOtherLayer(to - from)) continue;
    const bool isAcross = isAtGaps && VyrIsAcrossGaps(both, from, to, true);
    // A wire that leaves the shell for a while comes back in the gap of the same border. What is laid down may also
    // pass a corner, beside all gaps.
    const double least = layDown_ ? reach : VyrContactNodes::kReach * resolution_;
    const bool isAway = isAcross && from.DistanceTo(to) > least && !IsWayInGaps(piece, next, both);
    // Ends that do not face each other across a gap, or whose wire leaves it in between, may still
    // be joined along the joints near them, if the wire comes down in those all the way.
    if (!isAcross || isAway) {
      VyrListPtrVyrEdge around = folds_.FindJointsNear(next, 0);
      around.Append(joints);
      // Images that begin together lie side by side.
      const bool beginTogether = next.step == piece.step && next.from == piece.from;
      if (!around.Size() || beginTogether) continue;
      if (!IsWayInGaps(piece, next, around)) continue;
      if (!layDown_ && !folds_.MeetAtJoints(piece, next, around)) continue;
    }
    found = &next;
    gaps = both;
  }
  return found;
}

// Follows the wire from the end of one piece to the start of the next. The first stretch begins at
// that end, those between cover their steps whole, and the last stops at that start. One stretch
// outside the gaps is enough to fail.
bool VyrWireImagesOverGaps::IsWayInGaps(const Piece& piece, const Piece& next, const VyrListPtrVyrEdge& gaps) const {
  double from = FindOnSource(piece, 1);
  bool goesRound = wire_.GoesRound(piece, next);
  for (int step = piece.step;; step = wire_.GetNext(step)) {
    // If the wire goes round, the first visit to the step of the next piece is not the last. With
    // both pieces on step 2 of four, the walk takes 2 to its end, then 3, 0 and 1, and stops in 2
    // the second time.
    const bool isLast = step == next.step && !std::exchange(goesRound, false);
    if (!ComesDownInGaps(step, from, isLast ? FindOnSource(next, 0) : wire_[step].end, gaps)) return false;
    if (isLast) return true;
    from = wire_[wire_.GetNext(step)].start;
  }
}

double VyrWireImagesOverGaps::FindOnSource(const Piece& piece, int end) const {
  constexpr double kNear = 0.01;  // of the edge
  const double known = end == 0 ? piece.from : piece.to;
  if (!direction_) return known;
  const VyrEdgeCurve& source = *wire_[piece.step].edge->GetCurve();
  const auto [low, high] = std::minmax(wire_[piece.step].start, wire_[piece.step].end);
  // Looks again close to the known parameter, within the limits of the step. On a step from 0 to
  // 50 the room is 0.5, so for 0.2 the search covers 0 to 0.7.
  const double room = kNear * (high - low);
  const VyrCrvLimits around({std::max(low, known - room), &source}, {std::min(high, known + room), &source});
  return VyrFindNearestSeen(source, around, piece.GetPoint(end), direction_).GetParam();
}

namespace {
// Between where something starts beside a face, in a corner or on its border, and another place on an edge.
VyrVertex* FindCornerOnWay(const VyrContactSide& start, const VyrContactSide& other, const VyrFace& face) {
  if (!other.edge || other.vertex) return nullptr;
  if (start.vertex) return start.vertex->IsBounding(other.edge) ? start.vertex : nullptr;
  VyrListPtrVyrCell corners;
  if (start.edge && start.edge != other.edge && start.edge->IsBounding(&face) && other.edge->IsBounding(&face)) {
    start.edge->GetCommonCells(other.edge, corners, 0);
  }
  // Two edges may share both their vertices. Then it is open which one is passed, and none is
  // returned.
  return corners.Size() == 1 ? static_cast<VyrVertex*>(corners[1]) : nullptr;
}
}  // namespace

// They meet where the one ends that stays as it is: on the joined edge, if only one has come to it.
void VyrWireImagesOverGaps::JoinOverGap(Piece& piece, Piece& next, const VyrListPtrVyrEdge& gaps,
                                        std::vector<Piece>& between) {
  // The ways to join are tried in a fixed order, and the first that works ends the method. These
  // two come first because lengthening a piece would miss the corner or the stretch of joint
  // between the ends.
  if (MeetInCorner(piece, next, between) || ComeBackAlongJoint(piece, next, gaps, between)) return;
  // Copies, since joining nodes changes these in place. findCorner refers to them and so sees what
  // LayBesideJoint puts in below.
  VyrContactSide from = nodes_[piece.nodes[1]].sides[1], to = nodes_[next.nodes[0]].sides[1];
  const bool endsInside = from.GetCell()->GetDimension() == 2, startsInside = to.GetCell()->GetDimension() == 2;
  // Past a corner other faces lie on both sides of the gap.
  const auto isBeside = [](const VyrContactSide& side, const Piece& one) {
    if (!side.edge || side.vertex) return true;
    return one.along ? side.edge == one.along : side.edge->IsBounding(one.face);
  };
  // What begins in a corner, or behind it on the border of its face, would come past that, unless sheets overlap and it
  // has passed the other one already.
  const bool isOverlap = wire_.Overlaps(piece, next);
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
        !GoOnTo(next, 0, piece.GetPoint(1), gaps)) {
      return false;
    }
    next.nodes[0] = piece.nodes[1];
    return true;
  };
  // The piece that stops inside its face is lengthened to the one that has come to the joint. If
  // both are alike, the next one is led back first only when IsLongerCut says so.
  if (((startsInside && !endsInside) || IsLongerCut(next, piece)) && leadBack()) return;
  if ((endsInside || !startsInside) && isBeside(to, piece) && !findPassed(from, to, piece) &&
      GoOnTo(piece, 1, next.GetPoint(0), gaps)) {
    piece.nodes[1] = next.nodes[0];
    return;
  }
  if (leadBack() || folds_.LeadOver(piece, next, between)) return;
  // An end without an edge is given a place on the joint of the other if it is near enough, so
  // that the test below can compare both on one edge.
  if (!from.edge && to.edge) from = LayBesideJoint(piece.nodes[1], piece.GetPoint(1), *to.edge);
  if (!to.edge && from.edge) to = LayBesideJoint(next.nodes[0], next.GetPoint(0), *from.edge);
  if (from.edge && from.edge == to.edge && !from.onEdge.IsUnset() && !to.onEdge.IsUnset()) {
    const VyrEdgeCurve& joint = *from.edge->GetCurve();
    // Places on the same joint that differ by more than the resolution need a piece between them;
    // otherwise one node serves both.
    if (joint.EvalPoint(from.onEdge).DistanceTo(joint.EvalPoint(to.onEdge)) > resolution_) {
      between.push_back(ways_.LeadAlong(piece, next));  // neither surface reaches so far
    } else {
      nodes_.Join(piece.nodes[1], 1, to);  // which may know their corner
      next.nodes[0] = piece.nodes[1];
    }
  } else if (VyrVertex* const corner = findCorner()) {
    ways_.LeadRound(*corner, piece, next, between);
  } else if (piece.GetPoint(1).DistanceTo(next.GetPoint(0)) <= (layDown_ ? GetWidestReach() : GetReach(gaps))) {
    next.nodes[0] = piece.nodes[1];
  }
}

// For images laid down whose ends lie on two different edges, neither in a corner yet. If both
// ends are within the smaller gap of a common corner, one node is kept and marked with it, which
// shows in every piece that names this node.
bool VyrWireImagesOverGaps::MeetInCorner(Piece& piece, Piece& next, std::vector<Piece>& between) {
  const VyrContactSide from = nodes_[piece.nodes[1]].sides[1], to = nodes_[next.nodes[0]].sides[1];
  if (!layDown_ || !from.edge || !to.edge || from.edge == to.edge || from.vertex || to.vertex) return false;
  const double gap = std::min(from.edge->GetCurve()->GetGap(), to.edge->GetCurve()->GetGap()) + resolution_;
  const bool isOnlyWay =
      from.edge->IsBounding(piece.face) && !from.edge->IsBounding(next.face) && to.edge->IsBounding(next.face);
  VyrListPtrVyrCell corners;
  from.edge->GetCommonCells(to.edge, corners, 0);
  for (VyrCell* const cell : corners) {
    auto* const corner = static_cast<VyrVertex*>(cell);
    const auto isNear = [&](const VyrEdge* edge, const VyrMathPoint& end) {
      return corner->GetPointOnEdge(edge)->GetMathPoint().DistanceTo(end) <= gap;
    };
    if (isNear(from.edge, piece.GetPoint(1)) && isNear(to.edge, next.GetPoint(0))) {
      nodes_[piece.nodes[1]].sides[1].vertex = corner;
      next.nodes[0] = piece.nodes[1];
      return true;
    }
    // Without another edge to cross, the way has to go round the corner even if the ends are
    // further from it.
    if (isOnlyWay) {
      ways_.LeadRound(*corner, piece, next, between);
      return true;
    }
  }
  return false;
}

// Both ends are on the border of one face, further apart than the reach. Lengthening would cut
// across, so a new piece follows the joint, or goes round the one corner that two joints share.
bool VyrWireImagesOverGaps::ComeBackAlongJoint(Piece& piece, Piece& next, const VyrListPtrVyrEdge& gaps,
                                               std::vector<Piece>& between) {
  const VyrContactSide &from = nodes_[piece.nodes[1]].sides[1], &to = nodes_[next.nodes[0]].sides[1];
  if (piece.face != next.face || !from.edge || from.vertex || !to.edge || to.vertex) return false;
  if (piece.GetPoint(1).DistanceTo(next.GetPoint(0)) <= GetReach(gaps)) return false;
  if (from.edge == to.edge) {
    between.push_back(ways_.LeadAlong(piece, next));
    return true;
  }
  VyrListPtrVyrCell corners;
  from.edge->GetCommonCells(to.edge, corners, 0);
  if (corners.Size() != 1) return false;
  ways_.LeadRound(static_cast<VyrVertex&>(*corners[1]), piece, next, between);
  return true;
}

VyrVertex* VyrWireImagesOverGaps::FindCornerBetween(const Piece& piece, const Piece& next) const {
  VyrEdge *const from = nodes_[piece.nodes[1]].sides[1].edge, *const to = nodes_[next.nodes[0]].sides[1].edge;
  if (!from || !to || from == to || !from->IsBounding(piece.face) || !to->IsBounding(next.face)) return nullptr;
  const double gap = std::min(from->GetCurve()->GetGap(), to->GetCurve()->GetGap());
  const VyrMathPoint start = piece.GetPoint(1), end = next.GetPoint(0);
  VyrVertex* corners[2];
  from->GetVertices(corners[0], corners[1]);
  for (VyrVertex* const corner : corners) {
    if (!corner || !corner->IsBounding(to)) continue;
    // Square to the faces the wire is known to come down on both edges.
    if (!layDown_ && !direction_) return corner;
    // The gaps go on from one another there.
    if (gap <= resolution_) continue;
    const VyrMathPoint place = corner->GetMathPoint();
    // The detour by the corner may be one percent and the gap longer than the straight way. For
    // ends 10 apart and a gap of 0.1 that is 10.2, so a corner 6 from one and 8 from the other is
    // refused.
    if (start.DistanceTo(place) + place.DistanceTo(end) < 1.01 * start.DistanceTo(end) + gap) return corner;
  }
  return nullptr;
}

// Puts the node on the joint only if this has a real gap and the end lies within it. With a gap of
// 0.05 and a resolution of 0.001, an end 0.04 away is taken and one 0.06 away is not. The caller
// has to look at the returned side, which may still have no edge.
VyrContactSide VyrWireImagesOverGaps::LayBesideJoint(int node, const VyrMathPoint& end, VyrEdge& joint) {
  const double gap = joint.GetCurve()->GetGap();
  VyrContactSide side;
  side.edge = &joint;
  side.onEdge = VyrFindFootOn(joint, end);
  const double apart = joint.GetCurve()->EvalPoint(side.onEdge).DistanceTo(end);
  if (gap > resolution_ && apart <= gap + resolution_) nodes_.Join(node, 1, side);
  return nodes_[node].sides[1];
}
