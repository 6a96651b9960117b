/*
 * Tidies up images where they come close to vertices of the shell. Ends that nearly meet are
 * joined in a corner, pieces too short to matter there are dropped, and loose ends are led on to a
 * corner on the free border. All of it works on the shared pieces and nodes: whenever two nodes
 * become one, the number that goes is replaced in every piece, or neighbours would come apart. New
 * ways are gathered apart and inserted after the loops over the pieces.
 */
#include "VyrWireImagesInCorners.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <unordered_set>
#include <vector>

#include "VyrCellsOf.h"
#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShellGaps.h"
#include "VyrVertex.h"

// What lies between may be too short for an image.
void VyrWireImagesInCorners::MeetBesideCorners() {
  const double reach = GetWidestReach();
  const auto isNear = [&](const VyrMathPoint& a, const VyrMathPoint& b) { return a.DistanceTo(b) < reach; };
  const auto follows = [&](const Piece& next, const Piece& piece) {
    return next.step == piece.step || next.step == wire_.GetNext(piece.step);
  };
  // On a closed wire the last piece is followed by the first, so the pairs start at 0; on an open
  // one they start at 1.
  for (std::size_t i = wire_.IsClosed() ? 0 : 1; i < pieces_.size(); ++i) {
    const Piece &next = pieces_[i], &piece = i > 0 ? pieces_[i - 1] : pieces_.back();
    const int from = piece.nodes[1], to = next.nodes[0];
    // Nearness on the shell alone would also join two passes of the wire by one corner, so the
    // places on the wire must be near as well.
    if (from == to || !follows(next, piece) || !isNear(nodes_[from].point, nodes_[to].point) ||
        !isNear(wire_.GetPoint(piece.step, piece.to), wire_.GetPoint(next.step, next.from))) {
      continue;
    }
    // All the rest of a closed wire may lie between the ends of one piece that cuts off a tip.
    if (&piece == &next && piece.GetLength() < 2 * reach) continue;
    const VyrContactSide &end = nodes_[from].sides[1], &start = nodes_[to].sides[1];
    // Dimension 2 is a face, and a place inside a face names no corner.
    if (end.GetCell()->GetDimension() == 2 || start.GetCell()->GetDimension() == 2) continue;
    const auto corner = VyrFindCommonPlace({end.GetCell(), start.GetCell()}, nodes_[from].point, reach);
    if (!corner || !corner->vertex) continue;
    // The node that knows a vertex already is kept.
    const int kept = start.vertex ? to : from, other = start.vertex ? from : to;
    nodes_.Join(kept, 1, *corner);
    for (Piece& one : pieces_) std::ranges::replace(one.nodes, other, kept);
  }
}

void VyrWireImagesInCorners::DropWithinCorners() {
  DropWaysBackToCorners();
  // Runs backwards, so that erasing a piece does not shift those still to be looked at.
  for (std::size_t i = pieces_.size(); i-- > 0;) {
    const auto [first, last] = std::to_array(pieces_[i].nodes);
    if (first != last) {
      VyrVertex* const corner = FindCornerOf(pieces_[i]);
      if (!corner) continue;
      VyrContactSide there;
      there.vertex = corner;
      // With different nodes, the piece goes if it lies at a corner, and its first node takes that
      // corner before standing for both.
      nodes_.Join(first, 1, there);
    } else if (!nodes_.Covers(first, pieces_[i].GetPoint(0.5)) &&
               !(nodes_[first].sides[1].vertex && pieces_[i].GetLength() < GetWidestReach())) {
      continue;
    }
    const Piece dropped = pieces_[i];
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(i));
    // Its part of the wire is not lost.
    if (i > 0 && pieces_[i - 1].step == dropped.step && pieces_[i - 1].nodes[1] == first) {
      pieces_[i - 1].to = dropped.to;
    } else if (i < pieces_.size() && pieces_[i].step == dropped.step && pieces_[i].nodes[0] == last) {
      pieces_[i].from = dropped.from;
    }
    for (Piece& piece : pieces_) std::ranges::replace(piece.nodes, last, first);
  }
}

// The wire goes on over a face that has no room for an image up to the border.
void VyrWireImagesInCorners::EndBesideBorder() {
  const double reach = GetWidestReach();
  ByNode<int> ends;
  for (const Piece& piece : pieces_) {
    // A node counted once has no other piece to go on with, so it is a loose end.
    for (const int node : piece.nodes) ++ends[node];
  }
  std::vector<Piece> ways;
  std::unordered_set<const Piece*> leadsBack;
  for (Piece& piece : pieces_) {
    for (const int end : {0, 1}) {
      const VyrContactSide& side = nodes_[piece.nodes[end]].sides[1];
      // The wire's own ends are meant to be loose. Without an edge there is nothing to lead along,
      // and at a vertex the end has arrived.
      if (ends[piece.nodes[end]] != 1 || wire_.IsAtEnd(piece, end) || !side.edge || side.vertex) continue;
      for (VyrVertex* const corner : {side.edge->GetStartVertex(), side.edge->GetEndVertex()}) {
        if (!corner || faces_.CountSides(*side.edge) == 1 || !faces_.IsOnFreeBorder(*corner)) continue;
        // Close enough to count as being there, so the node takes the corner without a way.
        if (corner->GetMathPoint().DistanceTo(piece.GetPoint(end)) < reach) {
          VyrContactSide there;
          there.vertex = corner;
          nodes_.Join(piece.nodes[end], 1, there);
          break;
        }
        if (!IsInTip(piece.GetPoint(end), *side.edge, *corner)) continue;
        // What comes from that corner along the joint would only go back.
        if (piece.along == side.edge && nodes_[piece.nodes[1 - end]].sides[1].vertex == corner) {
          // Addresses serve as keys, so the pieces must not move before the loop is over.
          leadsBack.insert(&piece);
        } else {
          ways_.EndAt(*corner, piece, end, *side.edge, ways);
        }
        break;
      }
    }
  }
  if (ways.empty() && leadsBack.empty()) return;
  std::erase_if(pieces_, [&](const Piece& piece) { return leadsBack.contains(&piece); });
  Insert(ways);
}

// Leads loose ends that run out within the gap of a joint on to the corner where the free border
// begins, or drops the piece if it is only a short bit from that same corner.
void VyrWireImagesInCorners::EndAtCorners() {
  ByNode<int> ends;
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) ++ends[node];
  }
  std::vector<Piece> ways;
  std::erase_if(pieces_, [&](Piece& piece) {
    for (const int end : {0, 1}) {
      if (ends[piece.nodes[end]] != 1) continue;
      const auto& [known, edge, onEdge, face, onFace] = nodes_[piece.nodes[end]].sides[1];
      // On the free border there is nothing further to reach; a corner inside the shell may still
      // lead on.
      if (known && faces_.IsOnFreeBorder(*known)) continue;
      const bool isOnBorder = !known && edge && faces_.CountSides(*edge) == 1;
      const VyrListPtrVyrEdge joints = FindWaysOut(piece, end);
      for (VyrEdge* const joint : joints) {
        VyrVertex* const corner = FindCornerLeft(piece, end, *joint);
        if (!corner || corner == known) continue;
        if (corner == nodes_[piece.nodes[1 - end]].sides[1].vertex && piece.GetLength() < GetReach({joint}))
          return true;
        // From an edge with one side no way is added, but the test above may still drop the piece.
        if (isOnBorder) continue;
        ways_.EndAt(*corner, piece, end, *joint, ways);
        break;
      }
    }
    return false;
  });
  Insert(ways);
}

// Drops runs of short pieces that leave a corner and come back to it, which no test of a single
// piece would find.
void VyrWireImagesInCorners::DropWaysBackToCorners() {
  const double reach = GetWidestReach();
  for (std::size_t first = 0; first < pieces_.size(); ++first) {
    const int start = pieces_[first].nodes[0];
    const VyrVertex* const corner = nodes_[start].sides[1].vertex;
    if (!corner) continue;
    std::size_t end = first;
    int reached = start;
    while (end < pieces_.size() && pieces_[end].nodes[0] == reached && pieces_[end].GetLength() < reach) {
      reached = pieces_[end++].nodes[1];
      if (nodes_[reached].sides[1].vertex == corner) break;
    }
    // Needs at least two pieces, a real return to the corner, and something left over. If pieces 3
    // and 4 lead back, end is 5 and both go.
    if (end < first + 2 || end - first == pieces_.size() || nodes_[reached].sides[1].vertex != corner) continue;
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(first),
                  pieces_.begin() + static_cast<std::ptrdiff_t>(end));
    // The run may have come back under another node of the same vertex, so what follows is tied to
    // the first node.
    for (Piece& piece : pieces_) std::ranges::replace(piece.nodes, reached, start);
  }
}

// Returns the corner that a short piece lies at or passes, or null. Ends at different cells need a
// common vertex within reach of the start.
VyrVertex* VyrWireImagesInCorners::FindCornerOf(const Piece& piece) const {
  const double reach = GetWidestReach();
  const VyrMathPoint start = piece.GetPoint(0);
  const VyrMathVector way = piece.GetPoint(1) - start;
  if (way.Norm() > reach) return nullptr;
  const VyrContactSide &from = nodes_[piece.nodes[0]].sides[1], &to = nodes_[piece.nodes[1]].sides[1];
  if (from.vertex && from.vertex == to.vertex) return from.vertex;
  VyrCell *const first = from.GetCell(), *const last = to.GetCell();
  if (first == last || first->GetDimension() == 2 || last->GetDimension() == 2) return nullptr;
  const auto corner = VyrFindCommonPlace({first, last}, start, reach);
  if (!corner || !corner->vertex) return nullptr;
  // What counts as being there already may have passed it farther off.
  const bool isAtEnd = corner->vertex == from.vertex || corner->vertex == to.vertex;
  if (isAtEnd && way.Norm() < 2 * resolution_) return corner->vertex;
  const VyrMathVector apart = corner->vertex->GetMathPoint() - start;
  // Nearest place on the straight line between the ends. From (0,0) to (4,0) with the corner at
  // (3,1) the ratio is 12/16 = 0.75 and the distance 1; a corner beyond the end is measured from
  // the end.
  const double ratio = std::clamp(apart * way / way.SquareNorm(), 0.0, 1.0);
  return (apart - way * ratio).Norm() < resolution_ ? corner->vertex : nullptr;
}

// True if the place is near another edge at the corner that has one side and belongs to a face
// which the given edge bounds too.
bool VyrWireImagesInCorners::IsInTip(const VyrMathPoint& place, const VyrEdge& edge, const VyrVertex& corner) const {
  // The face of the tip may lie on the other side of the joint's gap.
  const double room = 2 * resolution_ + edge.GetCurve()->GetGap();
  return std::ranges::any_of(VyrEdgesAt(corner), [&](const VyrEdge* border) {
    const auto isBetween = [&](const VyrFace* face) { return edge.IsBounding(face); };
    return border != &edge && faces_.CountSides(*border) == 1 &&
           std::ranges::any_of(faces_.GetFacesBeside(*border), isBetween) && VyrGetDistanceFrom(*border, place) < room;
  });
}

// Follows the wire from the end of the piece for as long as it stays in the joint's gap, then
// looks for a corner on the free border near the last place found there. Null means that there is
// none, or that an open wire ends first.
VyrVertex* VyrWireImagesInCorners::FindCornerLeft(const Piece& piece, int end, VyrEdge& joint) const {
  constexpr int kMostProbes = 200;
  const int count = wire_.Size();
  const double probe = (joint.GetCurve()->GetGap() + resolution_) / 2;
  struct {
    int step;
    double at;
  } at{piece.step, end == 0 ? piece.from : piece.to};
  VyrMathPoint reached = piece.GetPoint(end);
  for (int i = 0; i < kMostProbes; ++i) {
    // On by a probe, or into the next edge of the wire.
    const Step& step = wire_[at.step];
    const VyrEdgeCurve* const source = step.edge->GetCurve();
    const double limit = end == 0 ? step.start : step.end, left = std::abs(limit - at.at);
    const double speed = source->EvalFirstDerivative({at.at, source}).Norm();
    // Speed turns length into parameter: a probe of 0.01 at speed 2 moves on by 0.005. At speed 0
    // the test fails, so nothing is divided by it and the walk enters the next edge.
    if (left * speed > probe) {
      at.at += std::copysign(probe / speed, limit - at.at);
    } else {
      const int next = at.step + (end == 0 ? -1 : 1);
      if (!wire_.IsClosed() && (next < 0 || next == count)) return nullptr;
      // Wraps round a closed wire: with 5 steps, -1 becomes 4.
      at.step = (next + count) % count;
      at.at = end == 0 ? wire_[at.step].end : wire_[at.step].start;
    }
    const std::optional<VyrPlaceInGap> place = VyrFindPlaceInGap(joint, wire_.GetPoint(at.step, at.at), direction_);
    if (!place) break;
    reached = joint.GetCurve()->EvalPoint(place->onEdge);
  }
  // Beside it the next sheet may have ended already.
  VyrVertex* corners[2];
  joint.GetVertices(corners[0], corners[1]);
  const double reach = GetReach({&joint});
  for (VyrVertex* const corner : corners) {
    const bool isThere = corner && corner->GetPointOnEdge(&joint)->GetMathPoint().DistanceTo(reached) < reach;
    if (isThere && faces_.IsOnFreeBorder(*corner)) return corner;
  }
  return nullptr;
}

// Besides the gaps near the end it offers short edges with two sides at the corners of those gaps
// and at the node's own. The corners are gathered beforehand, so edges added here do not bring in
// further ones.
VyrListPtrVyrEdge VyrWireImagesInCorners::FindWaysOut(const Piece& piece, int end) const {
  VyrListPtrVyrEdge joints = faces_.FindGapsNear(piece, end);
  VyrListPtrVyrVertex corners;
  if (VyrVertex* const known = nodes_[piece.nodes[end]].sides[1].vertex) corners.Append(known);
  for (const VyrEdge* const joint : joints) corners.Append(VyrCellsOf<VyrVertex>(joint));
  for (const VyrVertex* const corner : corners) {
    for (VyrEdge* const edge : VyrEdgesAt(*corner)) {
      if (faces_.CountSides(*edge) == 2 && edge->GetLength() < GetLongestWayOut(*edge)) joints.AppendIfAbsent(edge);
    }
  }
  return joints;
}
