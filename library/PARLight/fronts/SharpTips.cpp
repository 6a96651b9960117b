/*
 * Replaces the round arcs that a front line makes around shell corners with two straight lines
 * along the arc's end tangents, which meet in a tip. For each piece of a chain the box tree gives
 * the corners close enough, then the arc around such a corner is measured, over several faces if
 * it runs on. The new lines are built aside and tested, and only if all pass do they take the
 * place of the old pieces. A refused tip therefore leaves the chain as it was.
 */
#include "SharpTips.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "TracedNodes.h"
#include "VyrAs.h"
#include "VyrMathBox.h"
#include "VyrPlane.h"

namespace {

// A line that comes there from another face goes on as it can; on the same one it may have been cut.
bool GoesOn(const FrontWires::Piece& before, const FrontWires::Piece& next) {
  // For unit tangents the norm of the cross product is the sine of the angle between them, so this
  // allows about 0.06 degrees.
  constexpr double kSmooth = 1e-3;
  return before.face != next.face || (before.nodes.back().tangent ^ next.nodes.front().tangent).Norm() < kSmooth;
}

}  // namespace

SharpTips::SharpTips(const ShellRays& rays, std::vector<VyrMathPoint> corners, double distance, double resolution,
                     IsFree isFree, bool measuresInSpace)
    : rays_(rays),
      corners_(std::move(corners)),
      distance_(distance),
      resolution_(resolution),
      isFree_(std::move(isFree)),
      measuresInSpace_(measuresInSpace) {
  std::vector<VyrMathBox> boxes;
  // One box of no size per corner, in the same order, so that what the tree finds can index
  // corners_.
  for (const VyrMathPoint& corner : corners_) boxes.push_back({corner, corner});
  tree_ = VyrBoxTree(boxes);
}

// The ends are projected onto the face, and the direction loses its part along the normal to lie
// in the tangent plane. The two places must differ, or there is no direction to normalize.
FrontWires::Piece SharpTips::MakeLine(const FrontWires::Piece& piece, const VyrMathPoint& from,
                                      const VyrMathPoint& to) const {
  FrontWires::Piece line{piece.face, piece.family, {}};
  VyrMathVector way = to - from;
  way.Normalize();
  for (const VyrMathPoint& place : {from, to}) {
    const VyrMathPoint2D at = rays_.FindParam(piece.face, place);
    const VyrMathVector normal = rays_.EvalNormal(piece.face, at);
    VyrMathVector ahead = way - normal * (way * normal);
    ahead.Normalize();
    const VyrMathVector2D change = rays_.Flatten(piece.face, at, ahead);
    VyrTraceNode& node = line.nodes.emplace_back();
    node.point = rays_.EvalPoint(piece.face, at), node.tangent = ahead;
    node.x[0] = at.GetX(), node.x[1] = at.GetY();
    node.dx[0] = change.GetX(), node.dx[1] = change.GetY();
  }
  return line;
}

// Samples the way evenly in the face's parameters at four places; the ends themselves are not
// tested.
bool SharpTips::IsFreeWay(const FrontWires::Piece& line) const {
  const VyrMathPoint2D from = GetUV(line.nodes.front()), to = GetUV(line.nodes.back());
  return std::ranges::all_of(std::initializer_list<double>{0.05, 0.35, 0.65, 0.95}, [&](double ratio) {
    const VyrMathPoint2D at = from + (to - from) * ratio;
    return rays_.IsInside(line.face, at) && isFree_(line.face, at);
  });
}

std::optional<SharpTips::Arc> SharpTips::FindArc(const Pieces& pieces, std::size_t number, const VyrMathPoint& corner,
                                                 bool isFirst) const {
  constexpr double kOnArc = 0.02;  // in resolutions
  const auto& [face, family, nodes] = pieces[number];
  // Along a bent shell other lines than circles are as far from the corner.
  if ((!measuresInSpace_ && !VyrAs<VyrPlane>(rays_.GetSurface(face))) ||
      rays_.EvalPoint(face, rays_.FindParam(face, corner)).DistanceTo(corner) > resolution_)
    return std::nullopt;
  const auto isOnArc = [&](const VyrTraceNode& node) {
    return std::abs(node.point.DistanceTo(corner) - distance_) < kOnArc * resolution_;
  };
  auto first = std::ranges::find_if(nodes, isOnArc), beyond = std::find_if_not(first, nodes.end(), isOnArc);
  if (beyond - first < 2) return std::nullopt;
  // The lines that touch the arc may begin between two nodes: those next to it tell where.
  const auto touchesArc = [&](const VyrTraceNode& node) {
    return std::abs(((node.point - corner) ^ node.tangent).Norm() - distance_) < kOnArc * resolution_;
  };
  // Stepping outwards needs one more node beyond, so that the straight rest still has two nodes.
  if (first - nodes.begin() > 1 && touchesArc(*(first - 1))) --first;
  if (nodes.end() - beyond > 1 && touchesArc(*beyond)) ++beyond;
  Arc arc{number,
          static_cast<std::size_t>(first - nodes.begin()),
          static_cast<std::size_t>(beyond - nodes.begin()) - 1,
          first->point - corner,
          first->tangent,
          0,
          0};
  // The first node may lie on the line before the arc, where its radius is not square to the
  // tangent, so there the tangent is kept. With a radius (2, -1) and a tangent (0, 1), the start
  // becomes (2, 0). On later pieces the radius is kept instead.
  VyrMathVector& moved = isFirst ? arc.start : arc.across;
  const VyrMathVector& kept = isFirst ? arc.across : arc.start;
  moved = moved - kept * (moved * kept / kept.SquareNorm());
  arc.start.Normalize();
  arc.across.Normalize();
  const VyrMathVector end = (beyond - 1)->point - corner, on = (beyond - 1)->tangent;
  // Where the arc ends, the last node may lie past it on the straight line: its tangent still
  // gives the true turn, its radius would give too much. Where the arc runs on to the next piece,
  // the radius tells the angle.
  const bool endsHere = beyond != nodes.end() || number + 1 == pieces.size();
  arc.turn = endsHere ? std::atan2(-(on * arc.start), on * arc.across) : std::atan2(end * arc.across, end * arc.start);
  return arc.turn > 0 ? std::optional(arc) : std::nullopt;
}

bool SharpTips::PutAt(Pieces& pieces, std::size_t number, const VyrMathPoint& corner) const {
  constexpr double kLeastTurn = 1e-3;
  std::vector<Arc> arcs;
  double whole = 0;
  // Each later arc must begin at its piece's first node, and each earlier one reach its last. With
  // turns of 0.4 and 0.6 the second starts from 0.4, and the tip at 0.5 falls on it.
  for (std::size_t i = number; i < pieces.size(); ++i) {
    std::optional<Arc> arc = FindArc(pieces, i, corner, i == number);
    if (!arc || (i > number && arc->first > 0)) break;
    arc->from = whole;
    whole += arc->turn;
    arcs.push_back(*arc);
    if (arc->last + 1 < pieces[i].nodes.size()) break;
  }
  // The tip lies distance_ / cos(whole / 2) from the corner, 1.41 distances for a right angle, and
  // may not exceed kLongest distances.
  if (arcs.empty() || whole < kLeastTurn || ShellFront::kLongest * std::cos(whole / 2) < 1) return false;
  const Arc &first = arcs.front(), &last = arcs.back();
  if (first.first == 0 && number > 0) {
    // The arc begins on the face before: its whole turn leaves room for no tip.
    const std::optional<Arc> before = FindArc(pieces, number - 1, corner, true);
    if (before && before->last + 1 == pieces[number - 1].nodes.size()) return false;
  }
  const std::vector<VyrTraceNode> before = pieces[first.piece].nodes, after = pieces[last.piece].nodes;
  if ((first.first == 0 && first.piece > 0 && !GoesOn(pieces[first.piece - 1], pieces[first.piece])) ||
      (last.last + 1 == after.size() && last.piece + 1 < pieces.size() &&
       !GoesOn(pieces[last.piece], pieces[last.piece + 1]))) {
    return false;
  }

  Pieces parts;
  if (first.first > 0) parts.push_back(pieces[first.piece]), parts.back().nodes.resize(first.first + 1);
  for (const Arc& arc : arcs) {
    // On both tangents, which meet halfway.
    const auto eval = [&](double angle) {
      // With a distance of 2 and a whole turn of 90 degrees, the length is 2 at both ends, 2.31 at
      // 30 degrees and 2.83 at the tip.
      const double own = angle - arc.from, length = distance_ / std::cos(std::min(angle, whole - angle));
      return corner + (arc.start * std::cos(own) + arc.across * std::sin(own)) * length;
    };
    const double end = arc.from + arc.turn, tip = whole / 2, room = resolution_ / distance_;
    std::vector<VyrMathPoint> places{&arc == &first ? before[first.first].point : eval(arc.from)};
    // A tip within about a resolution of the arc's end on this face gets no node of its own, as
    // the line to it would be too short.
    if (tip > arc.from + room && tip < end - room) places.push_back(eval(tip));
    places.push_back(&arc == &last ? after[last.last].point : eval(end));
    for (std::size_t i = 1; i < places.size(); ++i) {
      parts.push_back(MakeLine(pieces[arc.piece], places[i - 1], places[i]));
      if (!IsFreeWay(parts.back())) return false;
    }
  }
  if (last.last + 1 < after.size()) {
    parts.push_back(pieces[last.piece]);
    parts.back().nodes.erase(parts.back().nodes.begin(), parts.back().nodes.begin() + last.last);
  }
  // This also covers the straight rests before and after the arc.
  const auto isTooShort = [&](const FrontWires::Piece& part) { return MeasureLength(part.nodes) <= resolution_; };
  if (std::ranges::any_of(parts, isTooShort)) return false;
  // The first arc is on piece number, so the new parts go in where the old ones began.
  pieces.erase(pieces.begin() + first.piece, pieces.begin() + last.piece + 1);
  pieces.insert(pieces.begin() + number, parts.begin(), parts.end());
  return true;
}

std::vector<int> SharpTips::FindCornersBeside(const FrontWires::Piece& piece) const {
  VyrMathBox box;
  box.SetEmpty();
  for (const VyrTraceNode& node : piece.nodes) box.AddInside(node.point);
  return tree_.Find(box, distance_ + resolution_);
}

void SharpTips::Put(FrontWires::Chain& chain) const {
  // The lines of a blunt tip lie as near to the circle as its arc: a corner gets no second one on a face.
  std::set<std::pair<int, int>> done;
  for (std::size_t i = 0; i < chain.pieces.size(); ++i) {
    const auto put = [&](int corner) {
      const std::pair<int, int> there(corner, chain.pieces[i].face);
      return !done.contains(there) && PutAt(chain.pieces, i, corners_[corner]) && done.insert(there).second;
    };
    // A success changes the pieces, so the corners are searched again for the piece now at i. Each
    // success adds a new pair to done, which ends the loop.
    while (std::ranges::any_of(FindCornersBeside(chain.pieces[i]), put)) {
    }
  }
}
