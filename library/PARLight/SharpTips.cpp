/*
 * Works in the parameter plane of flat faces, where the tangents at both ends of an arc can be met
 * as plain lines. A piece with such an arc is split into up to four: what came before, two
 * straight ones by way of the tip, and the rest. The chain changes only once every test has
 * passed, so a refused corner leaves it as it was.
 */
#include "SharpTips.h"

#include <algorithm>
#include <cmath>

#include "TracedNodes.h"

namespace {

// Where the way on from one place of a line meets the way back from a later one.
std::optional<VyrMathPoint2D> FindTip(const VyrTraceNode& from, const VyrTraceNode& to) {
  constexpr double kLeastTurn = 1e-3;
  const VyrMathVector2D on(from.dx[0], from.dx[1]), back(to.dx[0], to.dx[1]), way = GetUV(to) - GetUV(from);
  const double turn = on ^ back;
  // Nearly parallel ways meet too far off or nowhere. From (0,0) along (1,0) to (1,1) along (0,1),
  // the turn is 1, both lengths are 1 and the tip is (1,0).
  if (std::abs(turn) < kLeastTurn) return std::nullopt;
  const double ahead = (way ^ back) / turn, behind = (on ^ way) / turn;
  // After half a turn or more the lines meet on the wrong side, which makes a length negative.
  if (ahead <= 0 || behind <= 0) return std::nullopt;
  return GetUV(from) + on * ahead;
}

// A line that comes there from another face goes on as it can; on the same one it may have been cut.
bool GoesOn(const FrontWires::Piece& before, const FrontWires::Piece& next) {
  constexpr double kSmooth = 1e-3;
  return before.face != next.face || (before.nodes.back().tangent ^ next.nodes.front().tangent).Norm() < kSmooth;
}

}  // namespace

bool SharpTips::IsFreeWay(int face, const VyrMathPoint2D& from, const VyrMathPoint2D& to) const {
  // The start is left out as it lies on the line already; the tip itself is tested.
  return std::ranges::all_of(std::initializer_list<double>{0.1, 0.4, 0.7, 1}, [&](double ratio) {
    const VyrMathPoint2D at = from + (to - from) * ratio;
    return rays_.IsInside(face, at) && isFree_(face, at);
  });
}

bool SharpTips::PutOne(std::vector<FrontWires::Piece>& pieces, std::size_t number, const VyrMathPoint& corner) const {
  constexpr double kOnArc = 0.02;  // in resolutions
  const FrontWires::Piece piece = pieces[number];
  const int face = piece.face;
  // The corner must lie on this face, or distances to it say nothing about an arc here.
  if (rays_.EvalPoint(face, rays_.FindParam(face, corner)).DistanceTo(corner) > resolution_) return false;
  const auto isOnArc = [&](const VyrTraceNode& node) {
    return std::abs(node.point.DistanceTo(corner) - distance_) < kOnArc * resolution_;
  };
  const auto first = std::ranges::find_if(piece.nodes, isOnArc);
  const auto beyond = std::find_if_not(first, piece.nodes.end(), isOnArc);
  // One node alone has no second tangent to meet. This also ends the repetition in Put: the part
  // before a replaced arc keeps just its first node.
  if (beyond - first < 2) return false;
  const auto last = beyond - 1;
  const bool isCut = (number > 0 && first == piece.nodes.begin() && !GoesOn(pieces[number - 1], piece)) ||
                     (number + 1 < pieces.size() && beyond == piece.nodes.end() && !GoesOn(piece, pieces[number + 1]));
  const std::optional<VyrMathPoint2D> tip = isCut ? std::nullopt : FindTip(*first, *last);
  if (!tip) return false;
  const VyrMathPoint place = rays_.EvalPoint(face, *tip);
  // About a corner, a quarter turn puts the tip at 1.41 distances; the limit of 6 is reached at
  // about 161 degrees.
  if (place.DistanceTo(corner) > ShellFront::kLongest * distance_ || !IsFreeWay(face, GetUV(*first), *tip) ||
      !IsFreeWay(face, GetUV(*last), *tip)) {
    return false;
  }
  // Two nodes at one place, each with the tangent of its own side, keep the corner sharp.
  VyrTraceNode arriving = *first, leaving = *last;
  for (VyrTraceNode* const node : {&arriving, &leaving}) {
    node->point = place;
    node->x[0] = tip->GetX(), node->x[1] = tip->GetY();
  }
  std::vector<FrontWires::Piece> parts;
  const auto add = [&](std::vector<VyrTraceNode> nodes) {
    // An arc that begins or ends the piece leaves a single node there, which makes no line.
    if (nodes.size() > 1) parts.push_back({face, piece.family, std::move(nodes)});
  };
  add({piece.nodes.begin(), first + 1});
  add({*first, arriving});
  add({leaving, *last});
  add({last, piece.nodes.end()});
  const auto isTooShort = [&](const FrontWires::Piece& part) { return MeasureLength(part.nodes) <= resolution_; };
  if (std::ranges::any_of(parts, isTooShort)) return false;
  pieces.erase(pieces.begin() + number);
  pieces.insert(pieces.begin() + number, parts.begin(), parts.end());
  return true;
}

void SharpTips::Put(FrontWires::Chain& chain) const {
  // The size is read anew each time, as the parts put in behind this piece get their turn too.
  for (std::size_t i = 0; i < chain.pieces.size(); ++i) {
    if (!rays_.IsFlat(chain.pieces[i].face)) continue;
    const auto put = [&](const VyrMathPoint& corner) { return PutOne(chain.pieces, i, corner); };
    while (std::ranges::any_of(corners_, put)) {
    }
  }
}
