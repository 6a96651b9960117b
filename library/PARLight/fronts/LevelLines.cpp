/*
 * Traces on a shell the lines that keep a given distance, measured straight through space, from
 * one side of a wire. Find shoots strings off the wire, takes the first place of each at that
 * distance and follows the level from there, both ways unless the line closes. Follow guesses
 * along the tangent, Settle pulls the guess back onto the level, and PassEdge or PassVertex
 * carries the line on to the next face. Describe gives the spots they hand on, with a tangent
 * whose sign sets the direction. One line that gets lost empties the whole result.
 */
#include "LevelLines.h"

#include <algorithm>
#include <cmath>

#include "GeodesicFan.h"
#include "PlanarSupports.h"
#include "TracedNodes.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrShellGaps.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

constexpr double kExact = 1e-5;  // of the distance, in resolutions
constexpr double kFlat = 1e-3;   // a shell that hardly leads away from the wire has no line there
// As the sine between neighbouring tangents some 11.5 degrees; also the share of a chord by which
// a line may bow beside it.
constexpr double kWidestTurn = 0.2;
constexpr double kAtVertex = 0.1;  // in resolutions

// One goes on as the other.
void Append(FrontWires::Piece& to, const FrontWires::Piece& next) {
  to.nodes.insert(to.nodes.end(), next.nodes.begin() + 1, next.nodes.end());
}

}  // namespace

LevelLines::LevelLines(const ShellRays& rays, VyrBody* shell, const VyrWire& wire, int side, double distance)
    : rays_(rays),
      shell_(shell),
      guide_(wire),
      wire_(&wire),
      side_(side),
      distance_(distance),
      resolution_(shell->GetFactory()->GetResolution()),
      isFlat_(VyrIsShellOnOnePlane(shell)) {
  if (wire.IsClosed()) return;
  // In a gap their vertices may lie off the edges.
  for (const int position : {1, wire.GetNbCells()}) {
    // Empty only in the first pass: a wire of one edge has position 1 twice and still gets both
    // its ends.
    const bool isStart = ends_.empty();
    short sense = 1;
    const auto* const edge = static_cast<const VyrEdge*>(wire.GetCell(position, &sense));
    VyrCrvParam first, last;
    edge->GetEndParams(first, last);
    ends_.push_back({edge->GetCurve()->EvalPoint((sense > 0) == isStart ? first : last),
                     wire.GetTangentAtEnd(position, isStart ? 1 : -1) * (isStart ? -1 : 1)});
  }
}

std::vector<FrontWires::Chain> LevelLines::Find() const {
  constexpr double kReach = 2;  // over folds the way is longer than the distance
  std::vector<FrontWires::Chain> chains;
  for (const ShellRays::Start& string : ShellFront::LeaveWire(rays_, shell_, guide_, side_, kReach * distance_)) {
    const std::optional<Spot> start = FindStart(rays_.Shoot(string));
    if (!start || start->isPastEnd || IsBehindWire(*start) || IsOn(chains, *start)) continue;
    FrontWires::Chain chain;
    Pieces before;
    const End end = Follow(*start, 1, chain.pieces);
    if (end == kLost || (end == kFree && Follow(*start, -1, before) == kLost)) return {};
    chain.isClosed = end == kClosed;
    if (chain.isClosed) {
      // A closed line begun inside a face comes back into it, so its last piece takes in the first
      // one and the seam moves to where two pieces meet.
      if (chain.pieces.size() > 1 && chain.pieces.back().face == chain.pieces.front().face) {
        Append(chain.pieces.back(), chain.pieces.front());
        chain.pieces.erase(chain.pieces.begin());
      }
    } else {
      // Backward pieces lead away from the start: B1, B2 and forward F1, F2 become B2, B1 with F1,
      // F2, all running one way.
      std::ranges::reverse(before);
      for (FrontWires::Piece& piece : before) VyrReverse(piece.nodes);
      Append(before.back(), chain.pieces.front());
      before.insert(before.end(), chain.pieces.begin() + 1, chain.pieces.end());
      chain.pieces = std::move(before);
    }
    std::erase_if(chain.pieces,
                  [&](const FrontWires::Piece& piece) { return MeasureLength(piece.nodes) <= resolution_; });
    for (FrontWires::Piece& piece : chain.pieces) VyrJoinCrowded(piece.nodes, resolution_);
    if (!chain.pieces.empty()) chains.push_back(std::move(chain));
  }
  return chains;
}

// Where a string first comes as far from the wire. One that has crossed the wire before leads to its other side.
std::optional<LevelLines::Spot> LevelLines::FindStart(const ShellRays::Ray& string) const {
  constexpr int kHalvings = 30;
  constexpr double kLongestStep = 0.125;  // of a leg
  constexpr double kLeastStep = 0.025;    // in distances: between two lines of the wire there may be hardly more room
  std::optional<WirePlaces::Way> last;
  for (const ShellRays::Leg& leg : string.legs) {
    const VyrMathVector2D way = leg.to - leg.from;
    const auto look = [&](double ratio) { return wire_.FindWay(rays_.EvalPoint(leg.face, leg.from + way * ratio)); };
    // Whether the way between two places has room for the wire there.
    const auto crosses = [&](const auto& self, double from, const WirePlaces::Way& a, double to,
                             const WirePlaces::Way& b) -> bool {
      constexpr double kRounding = 1e-6, kBow = 0.01;
      const double close = std::min(resolution_, distance_ / 20);
      const double step = a.from.DistanceTo(b.from);
      if (b.length < close) return true;
      // With the wire between them the two lengths add up to no more than the step, or one percent
      // more on a bowed way. Leaving the wire straight passes that as well, as 0 and 3 over a step
      // of 3, but then b is as far from the wire as from a, which the second test sees.
      if (a.length + b.length > step * (1 + kBow) || b.length > step * (1 - kRounding)) return false;
      // Over a gap the places stay apart.
      if (step < close || to - from < kRounding) return true;
      const double middle = (from + to) / 2;
      const WirePlaces::Way between = look(middle);
      return self(self, from, a, middle, between) || self(self, middle, between, to, b);
    };
    if (!last) last = look(0);
    for (double low = 0, high = 0; low < 1; low = high) {
      // No place before is far enough.
      const double ahead = std::max(distance_ - last->length, kLeastStep * distance_) / (leg.end - leg.start);
      high = std::min(low + std::min(ahead, kLongestStep), 1.0);
      const WirePlaces::Way next = look(high);
      if (next.from.DistanceTo(last->from) < resolution_ / 10) continue;
      if (crosses(crosses, low, *last, high, next)) return std::nullopt;
      last = next;
      if (next.length < distance_) continue;
      for (int k = 0; k < kHalvings; ++k) {
        const double middle = (low + high) / 2;
        (look(middle).length >= distance_ ? high : low) = middle;
      }
      // Or the string first came as far in the gap before the face.
      if (look(high).length > distance_ + resolution_ / 10) return std::nullopt;
      const VyrMathPoint2D place = leg.from + way * high;
      // Along a bent border the string may have left the face unseen.
      return rays_.IsInside(leg.face, place) ? Describe(leg.face, place, 1) : std::nullopt;
    }
  }
  return std::nullopt;
}

// The level runs square to both away and the face normal, so their cross product gives its
// direction, turned by side_ and sense. There is none on the wire itself, nor where away stands
// almost upright on the face: then nothing is returned.
std::optional<LevelLines::Spot> LevelLines::Describe(int face, const VyrMathPoint2D& at, int sense) const {
  const VyrMathPoint point = rays_.EvalPoint(face, at);
  const WirePlaces::Way way = wire_.FindWay(point);
  if (way.length <= 0) return std::nullopt;
  Spot spot{face, {}, (point - way.to) / way.length, false};
  VyrTraceNode& node = spot.node;
  node.point = point;
  node.tangent = (spot.away ^ rays_.EvalNormal(face, at)) * (side_ * sense);
  if (node.tangent.Norm() < kFlat) return std::nullopt;
  node.tangent.Normalize();
  // dx is the change of the surface parameters for a unit of way, so that Follow can step by x +
  // step * dx.
  const VyrMathVector2D change = rays_.Flatten(face, at, node.tangent);
  node.x[0] = at.GetX(), node.x[1] = at.GetY();
  node.dx[0] = change.GetX(), node.dx[1] = change.GetY();
  // Beyond an end the end itself stays the nearest place while the point passes the plane square
  // to the wire there.
  spot.isPastEnd = std::ranges::any_of(ends_, [&](const WireEnd& end) {
    return way.to.DistanceTo(end.place) < resolution_ / 10 && (point - end.place) * end.out > 0;
  });
  return spot;
}

// Newton's steps inside one face. Along slope, the part of away in the tangent plane, the distance
// changes by the length of slope per unit, so a miss of 0.3 on a slope of 0.5 asks for a move of
// 0.6. Nothing here keeps the place within the face's border; Follow tests that afterwards.
std::optional<LevelLines::Spot> LevelLines::Settle(int face, VyrMathPoint2D at, int sense) const {
  constexpr int kMostSteps = 20;
  for (int i = 0; i < kMostSteps; ++i) {
    const VyrMathPoint point = rays_.EvalPoint(face, at);
    const WirePlaces::Way way = wire_.FindWay(point);
    if (way.length <= 0) return std::nullopt;
    const double miss = distance_ - way.length;
    if (std::abs(miss) < kExact * resolution_) return Describe(face, at, sense);
    const VyrMathVector away = (point - way.to) / way.length, normal = rays_.EvalNormal(face, at);
    const VyrMathVector slope = away - normal * (away * normal);
    if (slope.Norm() < kFlat) return std::nullopt;
    VyrMathVector move = slope * (miss / slope.SquareNorm());
    if (move.Norm() > distance_ / 2) move *= distance_ / 2 / move.Norm();
    at = at + rays_.Flatten(face, at, move);
  }
  return std::nullopt;
}

// Each edge on which the nearest place lies gives a value that is positive where a line of sense 1
// runs with the wire, and so on the side asked for. Two edges meeting at a corner are added up, as
// either alone may mislead there. Where nothing can be told the spot counts as not behind.
bool LevelLines::IsBehindWire(const Spot& spot) const {
  const VyrMathPoint nearest = wire_.FindWay(spot.node.point).to;
  // Edges of a joined wire may reach past each other: there it only turns.
  const auto isInGap = [&](const VyrVertex* corner) {
    const double reach = 2 * VyrGetSpreadOf(*corner);
    return reach > resolution_ / 10 && corner->GetMathPoint().DistanceTo(nearest) < reach;
  };
  if (std::ranges::any_of(VyrCellsOf<VyrVertex>(&guide_), isInGap)) return false;
  double aside = 0;  // at a corner of both edges together
  for (int i = 1; i <= guide_.GetNbCells(); ++i) {
    short sense = 1;
    auto* const edge = static_cast<VyrEdge*>(guide_.GetCell(i, &sense));
    const VyrCrvParam foot = VyrFindFootOn(*edge, nearest);
    if (edge->GetCurve()->EvalPoint(foot).DistanceTo(nearest) > resolution_ / 10) continue;
    VyrListPtrVyrCell carriers;
    edge->GetLyingOnCells(shell_, carriers);
    // Beyond a fold the face of the wire tells, unless the other one leads back over it.
    int face = isFlat_ ? spot.face : -1;
    // The spot's own face is kept once found, otherwise the last known carrier counts. On a shell
    // in one plane face is the spot's from the start.
    for (const VyrCell* const carrier : carriers) {
      const int found = rays_.FindFace(VyrAs<VyrFace>(carrier));
      if (found >= 0 && face != spot.face) face = found;
    }
    if (face < 0) return false;
    const VyrMathVector normal = rays_.EvalNormal(face, rays_.FindParam(face, nearest));
    if (face != spot.face && normal * rays_.EvalNormal(spot.face, GetUV(spot.node)) < kFlat) return false;
    VyrMathVector along;
    edge->GetTangent(foot, along);
    aside += (along ^ spot.away) * normal * (sense * side_);
  }
  return aside < -kFlat;
}

bool LevelLines::RunsSmoothly(const Spot& from, const Spot& to) const {
  constexpr double kMiddle = 0.4871, kMiss = 0.02;  // in resolutions
  // The cross product is small for opposed tangents too, hence the dot product.
  if (from.node.tangent * to.node.tangent < 0 || (from.node.tangent ^ to.node.tangent).Norm() > kWidestTurn)
    return false;
  VyrTraceNode guess;
  VyrInterpolate(from.node, to.node, kMiddle, guess);
  // Tangents alone would let a bulge between the nodes pass, so the curve between them has to keep
  // the level too.
  const double length = wire_.FindWay(rays_.EvalPoint(from.face, GetUV(guess))).length;
  return std::abs(length - distance_) < kMiss * resolution_;
}

// The border was met on the straight way of the step; here that place slides along the edge to
// where the level crosses it. Farther off than twice the step it no longer counts for this step,
// and Follow shortens it.
std::optional<VyrCrvParam> LevelLines::FindExit(const ShellRays::Meeting& exit, const Spot& at,
                                                const Spot& next) const {
  const std::optional<VyrCrvParam> place = FindOnEdge(exit.use, *exit.edge, exit.at);
  if (!place) return std::nullopt;
  const double away = exit.edge->GetCurve()->EvalPoint(*place).DistanceTo(at.node.point);
  return away > 2 * next.node.point.DistanceTo(at.node.point) ? std::nullopt : place;
}

// Newton's steps along an edge: the unit way off the wire times the curve's derivative is the
// change of distance per parameter, so a miss of 0.2 at a change of 4 moves it by 0.05. An edge
// that runs along the level gives nothing.
std::optional<VyrCrvParam> LevelLines::FindOnEdge(const ShellRays::Use& use, const VyrEdge& edge,
                                                  VyrCrvParam at) const {
  constexpr int kMostSteps = 20;
  const VyrCurve& curve = *edge.GetCurve();
  for (int i = 0; i < kMostSteps; ++i) {
    const WirePlaces::Way way = wire_.FindWay(rays_.EvalPoint(use.face, rays_.EvalBorder(use, edge, at).uv));
    const double miss = distance_ - way.length;
    if (std::abs(miss) < kExact * resolution_) return at;
    const double change = (way.from - way.to) * curve.EvalFirstDerivative(at) / way.length;
    if (std::abs(change) < kFlat * curve.EvalFirstDerivative(at).Norm()) return std::nullopt;
    at = VyrCrvParam(at.GetParam() + miss / change, &curve);
  }
  return std::nullopt;
}

// Of all ways out of the vertex the only one along which the distance stays and the wire lies on the right side.
std::optional<LevelLines::Spot> LevelLines::PassVertex(VyrVertex* vertex, const Spot& spot, int sense) const {
  constexpr int kSteps = 360, kHalvings = 40;
  const GeodesicFan fan(shell_->GetFactory(), shell_, vertex, -spot.node.tangent, 1);
  const auto rises = [&](double angle) { return fan.GetRay(angle).direction * spot.away > 0; };
  std::optional<Spot> found;
  for (int i = 0; i < kSteps; ++i) {
    double low = fan.GetWhole() * i / kSteps, high = fan.GetWhole() * (i + 1) / kSteps;
    const bool atLow = rises(low);
    if (atLow == rises(high)) continue;
    for (int k = 0; k < kHalvings; ++k) (rises((low + high) / 2) == atLow ? low : high) = (low + high) / 2;
    const GeodesicFan::Ray ray = fan.GetRay(low);
    if (!ray.face) continue;
    const int face = rays_.FindFace(ray.face);
    const std::optional<Spot> next = Describe(face, rays_.GetPlace(face, ray.at), sense);
    // Describe's tangent has the wire on the right side; a ray more than 60 degrees off it, as the
    // way back, is dropped. Two rays that fit leave the line lost.
    if (!next || next->node.tangent * ray.direction < 0.5) continue;
    if (found) return std::nullopt;
    found = next;
  }
  return found;
}

// Where another part of the wire comes as near: beyond the corner it is the nearer one.
std::optional<LevelLines::Spot> LevelLines::TurnCorner(const Spot& spot, double step, int sense) const {
  const auto goOn = [&](const VyrTraceNode& from) {
    return GetUV(from) + VyrMathVector2D(from.dx[0], from.dx[1]) * step;
  };
  // Described a little past the corner, the tangent comes from the part of the wire now nearer.
  // Only a second step along it is settled, which could otherwise be drawn back to the old part.
  const std::optional<Spot> beyond = Describe(spot.face, goOn(spot.node), sense);
  if (!beyond) return std::nullopt;
  return Settle(spot.face, goOn(beyond->node), sense);
}

// Exactly where an end of the wire begins to be nearest.
std::optional<LevelLines::Spot> LevelLines::FindLast(const Spot& at, const Spot& beyond, int sense) const {
  const VyrMathPoint2D from = GetUV(at.node);
  for (const WireEnd& end : ends_) {
    const double before = (at.node.point - end.place) * end.out, after = (beyond.node.point - end.place) * end.out;
    // The plane at an end cuts the whole shell, so only a crossing near that end counts.
    if (before >= 0 || after <= 0 || beyond.node.point.DistanceTo(end.place) > distance_ + resolution_) continue;
    // Before -3 and after 1 give three quarters of the way, then Settle restores the distance.
    return Settle(at.face, from + (GetUV(beyond.node) - from) * (before / (before - after)), sense);
  }
  return std::nullopt;
}

// Puts at on the face behind the edge or vertex and returns nothing when the line goes on. border
// then names the edge it stands on for the next FindBorder, or is null after a vertex.
std::optional<LevelLines::End> LevelLines::PassEdge(const ShellRays::Meeting& exit, const VyrCrvParam& place, int sense,
                                                    Spot& at, const VyrEdge*& border) const {
  std::optional<Spot> beyond;
  VyrVertex* vertex = nullptr;
  for (VyrVertex* const end : {exit.edge->GetStartVertex(), exit.edge->GetEndVertex()}) {
    if (end->GetMathPoint().DistanceTo(at.node.point) < kAtVertex * resolution_) vertex = end;
  }
  if (vertex) {
    beyond = PassVertex(vertex, at, sense);
    border = nullptr;
  } else {
    const ShellRays::Use* other = nullptr;
    // A seam has the same face on both sides, so chain and piece have to tell its uses apart.
    for (const ShellRays::Use& use : rays_.GetUses(exit.edge)) {
      if (use.face != exit.use.face || use.chain != exit.use.chain || use.piece != exit.use.piece) other = &use;
    }
    if (!other) return kFree;
    // In a gap the line begins anew there.
    const ShellRays::BorderPlace entry =
        rays_.EvalBorder(*other, *exit.edge, FindOnEdge(*other, *exit.edge, place).value_or(place));
    beyond = Describe(other->face, entry.uv, sense);
    if (beyond && beyond->node.tangent * entry.into < kFlat) return kLost;  // it runs along the edge
    border = exit.edge;
  }
  if (!beyond) return kLost;
  at = *beyond;
  return std::nullopt;
}

// On a step of this length.
bool LevelLines::ComesBackTo(const Spot& first, const Spot& at, double least, double length) {
  // At the start itself ahead is 0, and the lower bound keeps the line from closing at once.
  const VyrMathVector way = first.node.point - at.node.point;
  const double ahead = way * at.node.tangent;
  return at.face == first.face && ahead > least && ahead <= length &&
         (way ^ at.node.tangent).Norm() <= kWidestTurn * length &&
         (first.node.tangent - at.node.tangent).Norm() <= kWidestTurn;
}

// Walks the level with a step that is cut when refused and doubled after a success away from
// borders. A piece ends at each border and corner, so that it stays smooth and on one face. kFree
// means the line ended at a border of the shell, at an end of the wire or before its other side.
LevelLines::End LevelLines::Follow(const Spot& start, int sense, Pieces& pieces) const {
  constexpr int kMostSteps = 100'000;
  constexpr double kLeastStep = 1e-2;  // in resolutions
  constexpr double kUneven = 0.4871;   // so that in even shapes no step ends on a border
  const std::optional<Spot> first = Describe(start.face, GetUV(start.node), sense);
  if (!first) return kLost;
  Spot at = *first;
  const VyrEdge* border = nullptr;  // on which the line stands
  const auto begin = [&](const Spot& spot) { pieces.push_back({spot.face, 0, {spot.node}}); };
  begin(at);
  const double longest = kUneven * distance_, least = kLeastStep * resolution_;
  double step = longest / 4, done = 0;
  for (int i = 0; i < kMostSteps; ++i) {
    VyrHostedRun::Ask();
    const VyrMathPoint2D from = GetUV(at.node);
    std::optional<Spot> next = Settle(at.face, from + VyrMathVector2D(at.node.dx[0], at.node.dx[1]) * step, sense);
    const bool isSmooth = next && next->node.point.DistanceTo(at.node.point) > step / 2 && RunsSmoothly(at, *next);
    // Corners and ends of the wire are first closed in on, down to a step of a hundredth of the
    // resolution, and only then handled.
    if ((!isSmooth || next->isPastEnd) && step > least) {
      step /= 2;
      continue;
    }
    if (!isSmooth) next = TurnCorner(at, least, sense);
    if (!next) return kLost;
    if (!isSmooth && IsBehindWire(*next)) return kFree;
    if (next->isPastEnd) {
      if (const std::optional<Spot> last = FindLast(at, *next, sense)) pieces.back().nodes.push_back(last->node);
      return kFree;
    }

    const std::optional<ShellRays::Meeting> exit = rays_.FindBorder(at.face, from, GetUV(next->node), border);
    const std::optional<VyrCrvParam> place = exit ? FindExit(*exit, at, *next) : std::nullopt;
    // Refused are a border that the level does not cross nearby and a place outside the face to
    // which no border was met.
    if (exit ? !place : !rays_.IsInside(at.face, GetUV(next->node))) {
      if (step <= least) return kLost;
      step *= exit ? 0.5 : kUneven;
      continue;
    }
    if (exit) next = Describe(at.face, rays_.EvalBorder(exit->use, *exit->edge, *place).uv, sense);
    if (!next) return kLost;
    const double length = next->node.point.DistanceTo(at.node.point);
    if (ComesBackTo(*first, at, least, length)) {
      pieces.back().nodes.push_back(first->node);
      return kClosed;
    }
    // On another face, as when the start lies on a border, nearness alone has to close the line;
    // the way done keeps the first steps from doing so.
    const bool isBack = done > resolution_ && next->node.point.DistanceTo(first->node.point) < kAtVertex * resolution_;
    done += length;
    isSmooth ? pieces.back().nodes.push_back(next->node) : begin(*next);  // at a corner
    if (isBack) return kClosed;
    at = *next;
    if (!exit) {
      border = nullptr;
      step = std::min(2 * step, longest);
      continue;
    }

    if (const std::optional<End> end = PassEdge(*exit, *place, sense, at, border)) return *end;
    begin(at);
    step = std::min(step, longest / 4);
  }
  return kLost;
}

// Between nodes the line bows beside its chord, so a chord of 4 leaves 0.8 of room and a
// resolution more.
bool LevelLines::IsOn(const std::vector<FrontWires::Chain>& chains, const Spot& spot) const {
  const VyrMathPoint& place = spot.node.point;
  return std::ranges::any_of(chains, [&](const FrontWires::Chain& chain) {
    return std::ranges::any_of(chain.pieces, [&](const FrontWires::Piece& piece) {
      for (std::size_t i = 1; i < piece.nodes.size(); ++i) {
        const VyrMathPoint& a = piece.nodes[i - 1].point;
        const VyrMathPoint& b = piece.nodes[i].point;
        if (DistanceMinToSegment(place, a, b) <= kWidestTurn * a.DistanceTo(b) + resolution_) return true;
      }
      return false;
    });
  });
}
