#include "ShellFront.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "EdgeCarriers.h"
#include "FindZeroBetween.h"
#include "GeodesicFan.h"
#include "ParallelChecks.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrMassProperties1D.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Lengths in resolutions. At the ends of a family ways may run along edges.
constexpr double kInset = 1e-7;
// Beside a corner rounding leads strings astray that start closer together than this. Those that touch a round edge
// part with the root of what lies between them.
constexpr double kClosest = 1e-7, kClosestToTouch = 1e-9, kClosestOnBent = 1e-5;
// So near to its start a string about a corner meets no border: it starts there.
constexpr double kAtCorner = 1e-6;
constexpr double kStraight = 1e-7;
constexpr double kBeside = 2, kBesideRim = 0.1;  // in resolutions
constexpr double kAligned = 1e-3;
// Strings stand unevenly, so that in even shapes they miss the corners.
constexpr double kUneven = 0.137, kMiddle = 0.4871;

// Of the first string about a corner, as an angle: closer to a round edge rounding hides where it leaves the face. What
// it misses of the front is far below the resolution.
double GetFirstTurn(double distance, double resolution) {
  constexpr double kLeast = 3e-7, kMost = 2e-5;
  return std::clamp(0.1 * resolution / distance, kLeast, kMost);
}

struct CrossedEdge {
  const ShellRays::Leg* leg;
  double length;
};

// The edges that a string crosses beyond some length.
std::vector<CrossedEdge> GetCrossedEdges(const ShellFront::String& string, double from) {
  std::vector<CrossedEdge> crossings;
  for (const ShellRays::Leg& leg : string.ray.legs) {
    if (leg.exit && string.before + leg.end > from) crossings.push_back({&leg, string.before + leg.end});
  }
  return crossings;
}

// On one face they may pass its pole on either side, and end on both sides of a seam that neither of them crosses.
bool EndInOneTurn(const ShellRays& rays, const ShellFront::String& a, const ShellFront::String& b) {
  for (const int k : {0, 1}) {
    const double period = rays.GetPeriod(a.face, k + 1);
    if (period > 0 && std::abs(a.end.x[k] - b.end.x[k]) > period / 2) return false;
  }
  return true;
}

// Over the same faces and edges.
bool RunAlike(const ShellRays& rays, const ShellFront::String& a, const ShellFront::String& b) {
  if (a.ray.isWhole != b.ray.isWhole || a.ray.legs.empty() || b.ray.legs.empty()) return false;
  const std::vector<CrossedEdge> one = GetCrossedEdges(a, -1), other = GetCrossedEdges(b, -1);
  return a.ray.legs.front().face == b.ray.legs.front().face && a.face == b.face &&
         (!a.ray.isWhole || EndInOneTurn(rays, a, b)) &&
         std::ranges::equal(
             one, other, {}, [](const CrossedEdge& c) { return c.leg->exit; },
             [](const CrossedEdge& c) { return c.leg->exit; });
}

// Over one edge and back.
bool Zigzags(const ShellFront::String& string) {
  const std::vector<CrossedEdge> crossings = GetCrossedEdges(string, -1);
  return std::ranges::adjacent_find(crossings, {}, [](const CrossedEdge& one) { return one.leg->exit; }) !=
         crossings.end();
}

VyrMathVector EvalAlong(const VyrEdge& edge, const VyrCrvParam& at) {
  VyrMathVector along = edge.GetCurve()->EvalFirstDerivative(at);
  along.Normalize();
  return along;
}

// Along its curve or, with way -1, against it.
std::pair<VyrCrvParam, VyrVertex*> FindEndAhead(const VyrEdge& edge, int way) {
  VyrCrvParam ends[2];
  edge.GetEndParams(ends[0], ends[1]);
  if ((ends[0] < ends[1]) == (way > 0)) return {ends[1], edge.GetEndVertex()};
  return {ends[0], edge.GetStartVertex()};
}

// Of two strings side by side one touches a round edge where the other one misses it.
bool PartAtTouch(const ShellFront::String& a, const ShellFront::String& b) {
  constexpr double kSlant = 1e-2;
  const std::vector<CrossedEdge> one = GetCrossedEdges(a, -1), other = GetCrossedEdges(b, -1);
  std::size_t i = 0;
  while (i < one.size() && i < other.size() && one[i].leg->exit == other[i].leg->exit) ++i;
  for (const std::vector<CrossedEdge>* const crossings : {&one, &other}) {
    if (i >= crossings->size()) continue;
    const ShellRays::Leg& leg = *(*crossings)[i].leg;
    if (!leg.exit->GetCurve()->IsStraight() &&
        (EvalAlong(*leg.exit, VyrFindFootOn(*leg.exit, leg.exitAt)) ^ leg.ahead).Norm() < kSlant) {
      return true;
    }
  }
  return false;
}

// 1 or -1 as the front runs there with its direction or, behind a centre of curvature, against it; 0 where it turns.
int GetWay(const VyrTraceNode& a, const VyrTraceNode& b) {
  const VyrMathVector way = b.point - a.point;
  const double atA = way * a.tangent, atB = way * b.tangent;
  return atA > 0 && atB > 0 ? 1 : atA < 0 && atB < 0 ? -1 : 0;
}

// There the straight ways on from both sides of a corner need not meet. None leads over a free border.
bool LiesOnRoundEdge(VyrVertex* vertex, VyrBody* shell) {
  VyrListPtrVyrCell carriers, edges;
  vertex->GetLyingOnCells(shell, carriers);
  for (VyrCell* const carrier : carriers) {
    edges.Append(carrier);
    if (carrier->GetDimension() == 0) carrier->GetBoundedCells(shell, edges);
  }
  return std::ranges::any_of(edges, [&](VyrCell* cell) {
    const auto* const edge = VyrAs<VyrEdge>(cell);
    return edge && edge->GetNbBoundedCells(shell) > 1 && !edge->GetCurve()->IsStraight();
  });
}

// Between the edge of a wire at a position and the next one.
struct Corner {
  Corner(VyrBody* shell, const VyrWire& wire, int position, int side)
      : vertex(wire.GetVertex(position)),
        arriving(GetWay(wire, position, 0)),
        leaving(GetWay(wire, position % wire.GetNbCells() + 1, 1)),
        fan(shell->GetFactory(), shell, vertex, -arriving, -side, FindCarriers(edges[0], shell)[1]) {
    const double found = fan.FindAngle(leaving, FindCarriers(edges[1], shell)[1]);
    if (found >= 0) turn = found - VyrPI;
    endsAtBorder = found < 0;
  }

  VyrEdge* edges[2] = {nullptr, nullptr};
  VyrMathPoint places[2];
  VyrVertex* vertex;
  VyrMathVector arriving, leaving;
  GeodesicFan fan;            // from the way back to the way on, on that side
  double turn = 0;            // away from that side, as the shell goes there
  bool endsAtBorder = false;  // so does the shell there, before it comes to the way on

  // Where the wire goes on straight over a gap, it may end far from where it begins behind that.
  double MeasureLeap() const {
    constexpr double kStraightOn = 0.999;
    return arriving * leaving < kStraightOn ? 0 : places[0].DistanceTo(places[1]);
  }

private:
  VyrMathVector GetWay(const VyrWire& wire, int position, int k) {
    short sense = 1;
    edges[k] = static_cast<VyrEdge*>(wire.GetCell(position, &sense));
    VyrCrvParam ends[2];
    VyrMathVector way;
    edges[k]->GetEndParams(ends[0], ends[1]);
    const VyrCrvParam& end = ends[(sense > 0) != (k == 1)];
    places[k] = edges[k]->GetCurve()->EvalPoint(end);
    edges[k]->GetTangent(end, way);
    return way * sense;
  }
};

bool HasTip(double turn) {
  return ShellFront::kLongest * std::cos(turn / 2) >= 1;
}

// Strings that leave a corner, by the angle of its fan.
class LeavingCorner {
public:
  LeavingCorner(const ShellRays& rays, const GeodesicFan& fan, double firstTurn, double resolution)
      : rays_(rays), fan_(fan), folds_(fan.GetFolds()), firstTurn_(firstTurn), resolution_(resolution) {}

  ShellRays::Start Make(double angle, double length) const {
    // Along a fold that is round rounding hides where the string leaves the face.
    for (const double fold : folds_) {
      if (std::abs(angle - fold) < firstTurn_) angle = fold + (angle < fold ? -firstTurn_ : firstTurn_);
    }
    const GeodesicFan::Ray ray = fan_.GetRay(angle);
    if (!ray.face) return {};
    const int face = rays_.FindFace(ray.face);
    return {face,          face < 0 ? VyrMathPoint2D() : rays_.GetPlace(face, ray.at),
            ray.direction, length,
            nullptr,       kAtCorner * resolution_};
  }

private:
  const ShellRays& rays_;
  const GeodesicFan& fan_;
  std::vector<double> folds_;
  double firstTurn_, resolution_;
};

// Strings square to an edge of a wire, by the parameter of its curve.
struct Leaving {
  // No start where the shell does not reach on that side.
  Leaving(const ShellRays& rays, VyrBody* shell, const VyrWire& wire, int position, int side, double distance) {
    short sense = 1;
    edge = static_cast<VyrEdge*>(wire.GetCell(position, &sense));
    VyrEdgeCurve* const curve = edge->GetCurve();
    VyrCrvParam ends[2];
    edge->GetEndParams(ends[0], ends[1]);
    if (sense < 0) std::swap(ends[0], ends[1]);
    from = ends[0].GetParam(), to = ends[1].GetParam();
    const double way = to < from ? -1 : 1;

    VyrCell* const carrier = FindCarriers(edge, shell)[1];
    auto* const border = VyrAs<VyrEdge>(carrier);
    int face = carrier && !border ? rays.FindFace(VyrAs<VyrFace>(carrier)) : -1;
    VyrCrvParam middle;
    middle.SetParam(0.5, ends[0], ends[1]);
    if (border) {
      const VyrMathVector along = EvalAlong(*edge, middle) * way;
      const VyrCrvParam foot = VyrFindFootOn(*border, curve->EvalPoint(middle));
      for (const ShellRays::Use& use : rays.GetUses(border)) {
        const ShellRays::BorderPlace place = rays.EvalBorder(use, *border, foot);
        if ((rays.EvalNormal(use.face, place.uv) ^ along) * place.into * side > 0) face = use.face;
      }
    }
    if (face < 0) return;
    VyrSurface* const surface = rays.GetSurface(face);
    const VyrPCurve* const pcurve = curve->GetPCurve(surface);
    length = edge->GetLength();
    const double free = border ? 100 * shell->GetFactory()->GetResolution() : 0;
    start = [=, &rays](double t) {
      const VyrCrvParam at(t, curve);
      VyrSurParam place;
      if (pcurve) {
        place = pcurve->EvalSurParam(curve->ConvertParam(at, pcurve));
      } else {
        surface->GetParam(curve->EvalPoint(at), place);
      }
      const VyrMathPoint2D uv = rays.GetPlace(face, place);
      VyrMathVector along = curve->EvalFirstDerivative(at) * way;
      along.Normalize();
      return ShellRays::Start{face, uv, (rays.EvalNormal(face, uv) ^ along) * side, distance, border, free};
    };
  }

  std::function<ShellRays::Start(double)> start;
  VyrEdge* edge;
  double from, to, length = 0;
};

}  // namespace

ShellFront::ShellFront(const ShellRays& rays, VyrBody* shell, const VyrWire* wire, int side, double distance,
                       bool isSharp, bool isSmooth)
    : rays_(rays),
      shell_(shell),
      side_(side),
      distance_(distance),
      resolution_(shell->GetFactory()->GetResolution()),
      firstTurn_(GetFirstTurn(distance, resolution_)),
      gap_(GetWidestGap(shell)),
      isSharp_(isSharp),
      isSmooth_(isSmooth) {
  FollowWire(*wire);
}

void ShellFront::FollowWire(const VyrWire& wire) {
  constexpr std::size_t kMost = 20'000, kMostForEdge = 200;
  const int count = wire.GetNbCells();
  most_ = kMost + kMostForEdge * count;
  isOfOpenWire_ = !wire.IsClosed();
  if (isOfOpenWire_) TurnEnd(wire, true);
  nbBeforeWire_ = static_cast<int>(origins_.size());
  for (int i = 1; i <= count; ++i) {
    VyrHostedRun::Ask();
    FollowEdge(wire, i);
    if (i < count || wire.IsClosed()) TurnCorner(wire, i);
  }
  if (wire.IsClosed() && !strings_.empty()) {
    strings_.front().isPastBorder |= isPastBorder_;
    // Back at the first string. Where all edges but one run along a border, the front leads from there to there.
    const double apart = strings_.back().end.point.DistanceTo(strings_.front().end.point);
    if (count == 1 || strings_.back().family != strings_.front().family || apart <= 3 * resolution_ + 2 * gap_) {
      Join(String(strings_.front()));
      isClosed_ = strings_.back().link != kBroken;
      if (!isClosed_) strings_.pop_back();
    }
  }
  isPastBorder_ = false;
  nbWithWire_ = static_cast<int>(origins_.size());
  if (isOfOpenWire_) TurnEnd(wire, false);
}

void ShellFront::FollowEdge(const VyrWire& wire, int position) {
  const Leaving leaving(rays_, shell_, wire, position, side_, distance_);
  isPastBorder_ |= !leaving.start;
  if (!leaving.start) return;
  constexpr int kLeast = 8, kMost = 200;
  const int count = std::clamp(static_cast<int>(10 * leaving.length / distance_), kLeast, kMost);
  const double speed = leaving.length / std::abs(leaving.to - leaving.from);
  origin_ = {leaving.edge};
  Follow({leaving.start, leaving.from, leaving.to, speed, count, 0, kInset * resolution_ / speed});
}

std::vector<ShellFront::WireCorner> ShellFront::FindCorners(VyrBody* shell, const VyrWire& wire, int side) {
  constexpr double kLeastTurn = 1e-3;
  std::vector<WireCorner> corners;
  const int last = wire.IsClosed() ? wire.GetNbCells() : wire.GetNbCells() - 1;
  for (int position = 1; position <= last; ++position) {
    const Corner corner(shell, wire, position, side);
    if (corner.turn <= kLeastTurn) continue;
    corners.push_back({corner.vertex->GetMathPoint(), LiesOnRoundEdge(corner.vertex, shell), HasTip(corner.turn)});
  }
  return corners;
}

std::function<ShellRays::Start(double)> ShellFront::LeaveEdge(const ShellRays& rays, VyrBody* shell,
                                                              const VyrWire& wire, int position, int side,
                                                              double distance) {
  return Leaving(rays, shell, wire, position, side, distance).start;
}

std::vector<ShellRays::Start> ShellFront::LeaveWire(const ShellRays& rays, VyrBody* shell, const VyrWire& wire,
                                                    int side, double distance) {
  constexpr int kLeast = 5, kMost = 200;
  std::vector<ShellRays::Start> starts;
  for (int position = 1; position <= wire.GetNbCells(); ++position) {
    const Leaving leaving(rays, shell, wire, position, side, distance);
    if (!leaving.start) continue;
    const int count = std::clamp(static_cast<int>(10 * leaving.length / distance), kLeast, kMost);
    for (int i = 0; i < count; ++i)
      starts.push_back(leaving.start(leaving.from + (leaving.to - leaving.from) * (i + kMiddle) / count));
  }
  return starts;
}

void ShellFront::TurnCorner(const VyrWire& wire, int position) {
  const Corner corner(shell_, wire, position, side_);
  jump_ = corner.MeasureLeap();
  origin_ = {corner.edges[0], corner.edges[1]};
  if (!corner.endsAtBorder) return TurnBeside(corner.vertex, corner.fan, corner.turn, false);
  // Where the shell ends on the way, the wire turns as it does in space, and strings leave beside its edges. Between
  // the two may lie a hole that touches the wire there.
  const GeodesicFan fromNext(shell_->GetFactory(), shell_, corner.vertex, corner.leaving, side_,
                             FindCarriers(corner.edges[1], shell_)[1]);
  const auto turnsAway = [](const GeodesicFan& fan, const VyrMathVector& other) {
    const GeodesicFan::Ray aside = fan.GetRay(VyrPI / 2);
    return aside.face && aside.direction * other < 0;
  };
  const bool isBefore = turnsAway(corner.fan, corner.leaving), isBehind = turnsAway(fromNext, -corner.arriving);
  const double turn = corner.arriving.GetAngleTo(corner.leaving);
  if (isBefore) TurnBeside(corner.vertex, corner.fan, turn, false);
  isPastBorder_ |= isBefore || isBehind;
  if (isBehind) TurnBeside(corner.vertex, fromNext, turn, true);
}

// Strings about a corner of the wire, from square to one of its edges up to square to the other one, or to the border.
void ShellFront::TurnBeside(VyrVertex* vertex, const GeodesicFan& fan, double turn, bool isFromNext) {
  if (turn < kStraight) return;
  const bool isSharp = isSharp_ && !LiesOnRoundEdge(vertex, shell_);
  if (isSharp && !HasTip(turn)) return;
  // A tip that stands out by less than the resolution is as good as an arc.
  isRounded_ |= isSharp_ && !isSharp && std::cos(turn / 2) * (distance_ + resolution_) < distance_;
  const double low = VyrPI / 2, middle = low + turn / 2;
  double high = low + turn;
  if (fan.GetReach() < high - firstTurn_) {
    if (isSharp || fan.GetReach() - low < 2 * firstTurn_) return;
    high = fan.GetReach();
  }
  const LeavingCorner leaving(rays_, fan, firstTurn_, resolution_);
  const auto start = [&](double t) {
    return leaving.Make(t, isSharp ? distance_ / std::cos(t < middle ? t - low : high - t) : distance_);
  };
  const int count = 4 + static_cast<int>(10 * turn);
  const double from = isFromNext ? high : low, to = isFromNext ? low : high;
  if (!isSharp) return Follow({start, from, to, distance_, count, 0, firstTurn_});
  Follow({start, from, middle, distance_, count, 0, firstTurn_, 1});
  Follow({start, middle, to, distance_, count, 0, firstTurn_, -1});
}

// About the end, up to where the front of the wire begins or from there on: half a turn, where the edge's other side
// begins. Beside a hole that touches the end no string leaves there, and all up to the hole is about the end.
void ShellFront::TurnEnd(const VyrWire& wire, bool atStart) {
  const int position = atStart ? 1 : wire.GetNbCells();
  short sense = 1;
  auto* const edge = static_cast<VyrEdge*>(wire.GetCell(position, &sense));
  VyrCrvParam ends[2];
  edge->GetEndParams(ends[0], ends[1]);
  VyrMathVector back;  // along the wire
  edge->GetTangent(ends[(sense > 0) != atStart], back);
  back *= atStart ? sense : -sense;
  VyrVertex* const end = wire.GetVertex(atStart ? 0 : position);
  const GeodesicFan fan(shell_->GetFactory(), shell_, end, back, atStart ? side_ : -side_);
  const double reach = fan.GetReach();
  const bool meetsOtherSide =
      reach > fan.GetWhole() - firstTurn_ && Leaving(rays_, shell_, wire, position, -side_, distance_).start;
  const double last = meetsOtherSide ? std::min(3 * VyrPI / 2, reach) : reach;
  if (last - VyrPI / 2 < 2 * firstTurn_) return;
  const LeavingCorner leaving(rays_, fan, firstTurn_, resolution_);
  const auto start = [&](double t) { return leaving.Make(t, distance_); };
  constexpr int kCount = 20;
  origin_ = {edge};
  Follow({start, atStart ? last : VyrPI / 2, atStart ? VyrPI / 2 : last, distance_, kCount, 0, firstTurn_});
}

// ---- Strings one after another

// To a sharp corner also over holes.
ShellRays::Ray ShellFront::Shoot(const Family& family, const ShellRays::Start& start) const {
  ShellRays::Ray ray = rays_.Shoot(start);
  if (isSmooth_ && family.towards && !ray.legs.empty()) rays_.GoOverHole(ray, start.length);
  return ray;
}

ShellFront::String ShellFront::Make(const Family& family, double t) const {
  const ShellRays::Start start = family.start(t);
  const double slant = family.towards > 0 ? t - family.low : family.towards < 0 ? t - family.high : 0;
  String string{
      Shoot(family, start), family.before, family.before + start.length, slant, family.number, t, kBroken, {}, -1};
  if (string.ray.legs.empty()) return string;
  const ShellRays::Leg& last = string.ray.GetLast();
  string.face = last.face;
  VyrTraceNode& end = string.end;
  end.point = rays_.EvalPoint(last.face, last.to);
  end.tangent = (last.ahead ^ rays_.EvalNormal(last.face, last.to)) * side_;
  if (slant != 0) end.tangent = EvalSlantedTangent(family, t, string);
  const VyrMathVector2D change = rays_.Flatten(last.face, last.to, end.tangent);
  end.x[0] = last.to.GetX(), end.x[1] = last.to.GetY();
  end.dx[0] = change.GetX(), end.dx[1] = change.GetY();
  return string;
}

// Strings of uneven length: the next one tells where the front runs. Beyond a tip it turns, so that one away from there
// comes first.
VyrMathVector ShellFront::EvalSlantedTangent(const Family& family, double t, const String& string) const {
  const double step = std::copysign(1e-5, string.slant);
  VyrMathVector tangent = string.end.tangent;
  for (const double other : {t - step, t + step}) {
    // What ends on a border runs along that.
    const ShellRays::Ray next = Shoot(family, family.start(other));
    if (next.isWhole != string.ray.isWhole || next.legs.empty() || next.GetLast().face != string.face ||
        !std::ranges::equal(next.legs, string.ray.legs, {}, &ShellRays::Leg::exit, &ShellRays::Leg::exit)) {
      continue;
    }
    VyrMathVector way = rays_.EvalPoint(string.face, next.GetLast().to) - string.end.point;
    if (way.Normalize() == 0) continue;
    return way * tangent < 0 ? -way : way;
  }
  return tangent;
}

void ShellFront::Follow(Family family) {
  family.number = static_cast<int>(origins_.size());
  origins_.push_back(origin_);
  // Beside a convex rim the first string that goes on is the end, if it starts close enough.
  const auto findEnd = [&](double end, double other) {
    double inset = family.inset;
    while (Make(family, end + std::copysign(inset, other - end)).ray.isOnRim &&
           inset * family.speed < kBesideRim * resolution_) {
      inset *= 2;
    }
    return end + std::copysign(inset, other - end);
  };
  const double low = findEnd(family.low, family.high), high = findEnd(family.high, family.low);
  for (int i = 0; i <= family.count; ++i) {
    const double place = i == 0 || i == family.count ? i : i + kUneven;
    String next = Make(family, low + (high - low) * place / family.count);
    if (i == 0) {
      next.isPastBorder = std::exchange(isPastBorder_, false);
      Join(next);
    } else {
      Refine(family, next);
    }
  }
}

void ShellFront::Refine(const Family& family, const String& to, int nbGuesses) {
  const String from = strings_.back();
  const double gap = std::abs(to.t - from.t) * family.speed / resolution_;
  const auto isBent = [&](const ShellRays::Leg& leg) { return !rays_.IsFlat(leg.face); };
  const bool runsBent = std::ranges::any_of(from.ray.legs, isBent) || std::ranges::any_of(to.ray.legs, isBent);
  // Along a border that rounding puts on either side many leave the shell at once.
  const auto isLost = [&](const ShellRays::Ray& ray) {
    return ray.legs.empty() || (!ray.isWhole && ray.GetLast().end <= resolution_);
  };
  const bool areLost = isLost(from.ray) && isLost(to.ray) && gap <= 1;
  // Close to a convex rim strings go over it the more often the closer they start, and end side by side.
  const bool runOnRim = gap <= kBesideRim && from.ray.isWhole && to.ray.isWhole &&
                        from.end.point.DistanceTo(to.end.point) <= kBesideRim * resolution_ && Zigzags(from) &&
                        Zigzags(to);
  bool isDone = areLost || runOnRim || gap <= (runsBent ? kClosestOnBent : kClosestToTouch) ||
                (gap <= kClosest && !PartAtTouch(from, to));
  if (!isDone && RunAlike(rays_, from, to)) {
    constexpr double kWidest = 0.05;  // turn between neighbours
    const int way = GetWay(from.end, to.end);
    // On bent faces the ways themselves are less exact.
    const bool isFlat = rays_.IsFlat(to.face);
    const double close = resolution_ * (isFlat ? 0.01 : 10), exact = resolution_ * (isFlat ? 0.02 : 0.1);
    isDone = !to.ray.isWhole || from.end.point.DistanceTo(to.end.point) < close;
    if (!isDone && way && (from.end.tangent ^ to.end.tangent).Norm() < kWidest) {
      VyrTraceNode a = from.end, b = to.end, guess;
      for (VyrTraceNode* const node : {&a, &b}) {
        node->tangent *= way;
        for (double& change : node->dx) change *= way;
      }
      VyrInterpolate(a, b, kMiddle, guess);
      String middle = Make(family, from.t + kMiddle * (to.t - from.t));
      const VyrMathVector miss = rays_.EvalPoint(to.face, {guess.x[0], guess.x[1]}) - middle.end.point;
      if (RunAlike(rays_, from, middle) && GetWay(from.end, middle.end) == way && GetWay(middle.end, to.end) == way &&
          (miss ^ middle.end.tangent).Norm() < exact)
        isDone = !IsPartedByBorder(from, to);
    }
  }
  double between = from.t + kMiddle * (to.t - from.t);
  constexpr int kMostGuesses = 4;  // one after another: then the gap is halved
  const bool mayPassCorner = isSmooth_ && !isDone && gap > 2 * kClosest && nbGuesses < kMostGuesses;
  const std::optional<double> corner = mayPassCorner ? FindCornerBetween(family, from, to) : std::nullopt;
  if (corner) {
    // One string on each side of it leaves nothing to look for.
    const double beside = std::copysign(kClosest * resolution_ / family.speed / 3, to.t - from.t);
    const double next = std::abs(*corner - from.t) > 2 * std::abs(beside) ? *corner - beside : *corner + beside;
    if ((next - from.t) * (to.t - next) > 0) between = next;
  }
  if (isDone || between == from.t || between == to.t) return Join(to);
  nbGuesses = corner ? nbGuesses + 1 : 0;
  String middle = Make(family, between);
  Refine(family, middle, nbGuesses);
  Refine(family, to, nbGuesses);
}

bool ShellFront::IsPartedByBorder(const String& from, const String& to) const {
  constexpr double kSlant = 1e-2;
  if (!rays_.IsFlat(to.face)) return false;
  const std::optional<ShellRays::Meeting> border =
      rays_.FindBorder(to.face, {from.end.x[0], from.end.x[1]}, {to.end.x[0], to.end.x[1]}, nullptr);
  if (!border) return false;
  const VyrMathVector way = to.end.point - from.end.point;
  return (rays_.EvalBorder(border->use, *border->edge, border->at).along ^ way).Norm() > kSlant * way.Norm();
}

std::optional<double> ShellFront::FindCornerBetween(const Family& family, const String& from, const String& to) const {
  const std::span<const ShellRays::Leg> one = rays_.GetInside(from.ray), other = rays_.GetInside(to.ray);
  if (one.empty() || other.empty() || one.back().exit == other.back().exit) return std::nullopt;
  const ShellRays::Leg& nearer = one.back().end < other.back().end ? one.back() : other.back();
  if (!nearer.exit) return std::nullopt;
  const VyrMathVector normal = rays_.EvalNormal(one.front().face, one.front().from);
  for (const VyrVertex* const corner : {nearer.exit->GetStartVertex(), nearer.exit->GetEndVertex()}) {
    const auto measureAside = [&](double t) {
      const ShellRays::Start start = family.start(t);
      if (start.face < 0) return 0.0;
      return (start.direction ^ (corner->GetMathPoint() - rays_.EvalPoint(start.face, start.uv))) * normal;
    };
    const double atFrom = measureAside(from.t), atTo = measureAside(to.t);
    if (atFrom * atTo < 0) return FindZeroBetween(measureAside, from.t, atFrom, to.t, atTo);
  }
  return std::nullopt;
}

// Beside an edge rounding may lose strings between two that begin and end in one place.
void ShellFront::DropLostBefore(const String& to) {
  const auto last = std::find_if(strings_.rbegin(), strings_.rend(), [](const String& one) { return one.ray.isWhole; });
  if (last == strings_.rend() || last->family != to.family) return;
  const auto getStart = [&](const String& string) {
    const ShellRays::Leg& first = string.ray.legs.front();
    return rays_.EvalPoint(first.face, first.from);
  };
  if (last->end.point.DistanceTo(to.end.point) <= resolution_ / 2 &&
      getStart(*last).DistanceTo(getStart(to)) <= resolution_) {
    strings_.erase(last.base(), strings_.end());
  }
}

void ShellFront::Join(String to) {
  if (strings_.size() > most_) throw VyrTopOpIntError(48, "TopOpIntCornerTooManySolutions");
  if (strings_.empty()) return strings_.push_back(std::move(to));
  if (to.ray.isWhole && !strings_.back().ray.isWhole) DropLostBefore(to);
  const auto link = [&](double reach) {  // in resolutions
    const String& from = strings_.back();
    if (!from.ray.isWhole || !to.ray.isWhole) return kBroken;
    if (from.family == to.family && RunAlike(rays_, from, to)) return kSmooth;
    if (from.end.point.DistanceTo(to.end.point) > reach * resolution_) return kBroken;
    return from.face == to.face ? kCorner : kOverEdge;
  };
  to.link = link(0.5);
  constexpr int kMostFillings = 4;  // obstacles one behind another
  for (int i = 0; i < kMostFillings && to.link == kBroken && strings_.back().ray.isWhole && to.ray.isWhole; ++i) {
    if (!Fill(to)) break;
    to.link = link(0.5);
  }
  // What turns so little that no edge fits between is no corner.
  constexpr double kNoCorner = 3;
  constexpr double kAsFar = 1.1;
  // Between two families, also as far as both start beside the corner.
  const auto measureMissed = [&](const String& string) {
    return firstTurn_ * string.length * string.length / distance_;
  };
  const double leap =
      strings_.back().family == to.family ? 0 : kAsFar * (jump_ + measureMissed(strings_.back()) + measureMissed(to));
  if (to.link == kBroken) to.link = link(std::max(kNoCorner, (2 * gap_ + leap) / resolution_));
  strings_.push_back(std::move(to));
}

// ---- Behind obstacles

VyrMathPoint ShellFront::FindPlace(const String& string, double length) const {
  const double own = length - string.before;
  for (const ShellRays::Leg& leg : string.ray.legs) {
    if (leg.end < own && &leg != &string.ray.legs.back()) continue;
    const double ratio = leg.end > leg.start ? std::clamp((own - leg.start) / (leg.end - leg.start), 0.0, 1.0) : 0;
    return rays_.EvalPoint(leg.face, leg.from + (leg.to - leg.from) * ratio);
  }
  return string.end.point;
}

bool ShellFront::Fill(const String& to) {
  constexpr int kDeepest = 8;
  if (nesting_ > kDeepest) return false;
  ++nesting_;
  struct Leave {
    int& nesting;
    ~Leave() { --nesting; }
  } const leave{nesting_};

  const String from = strings_.back();
  double known = std::max(from.before, to.before);
  if (FillAtStart(to, known)) return true;
  constexpr double kClose = 1e-3;
  known += resolution_ / 10;
  const std::vector<CrossedEdge> one = GetCrossedEdges(from, known), other = GetCrossedEdges(to, known);
  for (std::size_t i = 0, k = 0; i < one.size() || k < other.size();) {
    const bool isFirst = k == other.size() || (i < one.size() && one[i].length <= other[k].length);
    if (i < one.size() && k < other.size() && one[i].leg->exit == other[k].leg->exit &&
        std::abs(one[i].length - other[k].length) < kClose) {
      ++i, ++k;
      continue;
    }
    const CrossedEdge& crossing = isFirst ? one[i++] : other[k++];
    // Up to there they run side by side.
    if (FindPlace(from, crossing.length).DistanceTo(FindPlace(to, crossing.length)) > kBeside * resolution_)
      return false;
    if (FillBehind({crossing.leg->exit, crossing.leg->exitAt, crossing.leg->ahead, crossing.length, to.length}))
      return true;
  }
  return false;
}

// Side by side along an edge, on both sides of it.
bool ShellFront::FillAtStart(const String& to, double from) {
  const String& last = strings_.back();
  const double beside = from + resolution_ / 10;
  const auto getFace = [&](const String& string) {
    const auto leg = std::ranges::find_if(string.ray.legs,
                                          [&](const ShellRays::Leg& one) { return string.before + one.end > beside; });
    return leg == string.ray.legs.end() ? -1 : leg->face;
  };
  if (getFace(to) == getFace(last)) return false;
  if (FindPlace(last, beside).DistanceTo(FindPlace(to, beside)) > resolution_ / 100) return false;
  const String& later = last.before > to.before ? last : to;
  const VyrMathPoint at = rays_.EvalPoint(later.ray.legs.front().face, later.ray.legs.front().from);
  const VyrMathVector ahead = later.ray.direction;
  VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(rays_.GetFace(later.ray.legs.front().face));
  edges.Append(VyrCellsOf<VyrEdge>(rays_.GetFace((&later == &to ? last : to).ray.legs.front().face)));
  for (VyrEdge* const edge : edges) {
    const VyrCrvParam foot = VyrFindFootOn(*edge, at);
    if (edge->GetCurve()->EvalPoint(foot).DistanceTo(at) > resolution_) continue;
    const VyrMathVector along = EvalAlong(*edge, foot);
    if ((along ^ ahead).Norm() > kAligned) continue;
    // One that ends there belongs to what lies behind.
    if (edge->GetStartVertex() != edge->GetEndVertex() &&
        FindEndAhead(*edge, along * ahead < 0 ? -1 : 1).second->GetMathPoint().DistanceTo(at) <= resolution_) {
      continue;
    }
    if (Unwind(edge, foot, ahead, from, to.length)) return true;
  }
  return false;
}

// Where the way of the crossing string would only touch the edge.
std::optional<VyrCrvParam> ShellFront::FindTouch(const Parting& parting) const {
  constexpr double kSlant = 0.1;
  const VyrEdge& edge = *parting.edge;
  const VyrEdgeCurve& curve = *edge.GetCurve();
  if (curve.IsStraight()) return std::nullopt;
  const VyrCrvParam at = VyrFindFootOn(edge, parting.at);
  const VyrMathVector along = EvalAlong(edge, at);
  const VyrMathVector normal = along ^ parting.ahead;
  if (normal.Norm() > kSlant) return std::nullopt;
  VyrCrvParam ends[2];
  edge.GetEndParams(ends[0], ends[1]);
  const auto getSlant = [&](double t) {
    const VyrMathVector there = EvalAlong(edge, VyrCrvParam(t, &curve));
    return (there ^ parting.ahead) * normal;
  };
  if (normal.Norm() < kStraight) return at;
  // Away from the crossing the slant shrinks to one side.
  const double here = at.GetParam(), atHere = getSlant(here);
  for (const VyrCrvParam& end : ends) {
    const double span = end.GetParam() - here;
    bool shrinks = true;
    for (double part = 1e-3; part <= 1 && shrinks; part = part < 1 ? std::min(2 * part, 1.0) : 2) {
      const double there = here + part * span, atThere = getSlant(there);
      shrinks = atThere <= atHere;
      if (atThere > 0) continue;
      double low = here, high = there;
      for (int i = 0; i < 60; ++i) (getSlant((low + high) / 2) > 0 ? low : high) = (low + high) / 2;
      return VyrCrvParam(high, &curve);
    }
    if (shrinks && getSlant(end.GetParam()) < kAligned) return end;
  }
  return std::nullopt;
}

bool ShellFront::FillBehind(const Parting& parting) {
  if (const std::optional<VyrCrvParam> touch = FindTouch(parting)) {
    const double further = (parting.edge->GetCurve()->EvalPoint(*touch) - parting.at) * parting.ahead;
    if (Unwind(parting.edge, *touch, parting.ahead, parting.length + further, parting.whole)) return true;
  }
  for (VyrVertex* const vertex : {parting.edge->GetStartVertex(), parting.edge->GetEndVertex()}) {
    if (vertex->GetMathPoint().DistanceTo(parting.at) < resolution_)
      return TurnAbout(vertex, parting.ahead, parting.length, parting.whole);
  }
  return false;
}

// Strings that bend at the centre of the fan, between two of its angles.
bool ShellFront::TurnBetween(const GeodesicFan& fan, double low, double high, double before, double whole) {
  const double left = whole - before;
  // As the first string about another corner, the way on may be off by as little as that.
  if (high - low < 4 * firstTurn_ || left < resolution_) return false;
  const LeavingCorner leaving(rays_, fan, firstTurn_, resolution_);
  const auto start = [&](double t) { return leaving.Make(t, left); };
  Follow({start, low, high, left, 4 + static_cast<int>(10 * (high - low)), before, firstTurn_});
  return true;
}

// Behind a corner around which there is more than a whole turn lies what only strings reach that bend there.
bool ShellFront::TurnAbout(VyrVertex* vertex, const VyrMathVector& ahead, double before, double whole) {
  const GeodesicFan fan(shell_->GetFactory(), shell_, vertex, -ahead, -side_);
  return TurnBetween(fan, VyrPI, fan.GetWhole() - VyrPI, before, whole);
}

// Strings that run along an edge and leave it straight ahead, into the one face and, when they have shrunk, into the
// other one.
bool ShellFront::Unwind(VyrEdge* edge, const VyrCrvParam& from, const VyrMathVector& ahead, double before,
                        double whole) {
  constexpr int kMostEdges = 30;  // of one obstacle
  const double left = whole - before;
  if (left < resolution_ || nesting_ > kMostEdges) return false;
  VyrEdgeCurve* const curve = edge->GetCurve();
  const int way = EvalAlong(*edge, from) * ahead < 0 ? -1 : 1;
  const auto [end, corner] = FindEndAhead(*edge, way);
  VyrMassProperties1D measure(nullptr, curve);
  const double rest = std::abs(measure.GetLengthFromParams(from, end));
  const auto getPlace = [&](double length) { return measure.GetParamAtLength(from, way * length); };
  const VyrCrvParam to = rest <= left ? end : getPlace(left);

  // Shortly before an inflection strings leave it into the face that opens there, and come over it again twice as far
  // behind that. Too close to it that can't be told from their start.
  const std::optional<VyrCrvParam> inflection =
      rest > resolution_ ? FindInflection(*edge, from, to, way) : std::nullopt;
  const double bend = inflection ? std::abs(measure.GetLengthFromParams(from, *inflection)) : 0,
               beside = 2 * resolution_;
  if (inflection && bend < 2 * beside) return false;

  const VyrCrvParam last = inflection ? getPlace(bend - beside) : to;
  const auto sides = rest > resolution_ ? FindSides(*edge, from, last, way, ahead, left) : EdgeSides{};
  if (!sides) return false;
  const auto release = [&](int k) {
    if (!sides->bends[k]) return;
    const ShellRays::Use use = *sides->faces[k];
    const auto start = [&, use](double t) {
      const VyrCrvParam at(t, curve);
      const ShellRays::BorderPlace place = rays_.EvalBorder(use, *edge, at);
      const double done = std::abs(measure.GetLengthFromParams(from, at));
      return ShellRays::Start{use.face, place.uv, place.along * way, std::max(left - done, 0.0), nullptr, resolution_};
    };
    double length = std::min(rest, left), high = to.GetParam();
    if (inflection) {
      const bool opens = MeasureTurn(*edge, use, *inflection, to, way) > 0;
      length = opens ? bend - beside : std::min(bend + 2 * beside, length);
      high = getPlace(length).GetParam();
    }
    const double low = from.GetParam(), speed = length / std::abs(high - low);
    Follow({start, k ? high : low, k ? low : high, speed, 12, before, kInset * resolution_ / speed});
  };
  release(0);
  if (!inflection && rest < left - resolution_) {
    const VyrMathVector there = rest > resolution_ ? EvalAlong(*edge, end) * way : ahead;
    if (!GoBeyond(edge, corner, there, before + rest, whole) && !sides->bends[0] && !sides->bends[1]) return false;
  }
  release(1);
  return true;
}

// Strings of that length that leave it between the two parameters end in one place. On a bent shell that edge may bend
// with it.
bool ShellFront::IsAsGoodAsStraight(const VyrEdge& edge, const VyrCrvParam& from, const VyrCrvParam& to,
                                    double length) const {
  constexpr int kSteps = 8;
  constexpr double kApart = 0.05, kApartOnBent = 1;  // in resolutions
  return std::ranges::all_of(rays_.GetUses(&edge), [&](const ShellRays::Use& use) {
    const double apart = std::max(gap_, (rays_.IsFlat(use.face) ? kApart : kApartOnBent) * resolution_);
    ShellRays::BorderPlace last = rays_.EvalBorder(use, edge, from);
    double turn = 0;
    for (int i = 1; i <= kSteps; ++i) {
      VyrCrvParam at;
      at.SetParam(static_cast<double>(i) / kSteps, from, to);
      const ShellRays::BorderPlace next = rays_.EvalBorder(use, edge, at);
      turn += (next.along * last.into - last.along * next.into) / 2;
      if (std::abs(turn) * length > apart) return false;
      last = next;
    }
    return true;
  });
}

// Of the border into a face, as seen there, from the first place on over a part of the way.
double ShellFront::MeasureTurn(const VyrEdge& edge, const ShellRays::Use& use, const VyrCrvParam& from,
                               const VyrCrvParam& to, int way, double part) const {
  VyrCrvParam near;
  near.SetParam(part, from, to);
  const ShellRays::BorderPlace place = rays_.EvalBorder(use, edge, from), further = rays_.EvalBorder(use, edge, near);
  return further.along * way * place.into + place.along * way * -further.into;
}

// Where the border into a face, which bends away from the strings at first, begins to bend towards them: none runs
// along it any further.
std::optional<VyrCrvParam> ShellFront::FindInflection(const VyrEdge& edge, const VyrCrvParam& from,
                                                      const VyrCrvParam& to, int way) const {
  constexpr int kSteps = 16;
  constexpr double kOpens = 1e-4, kStep = 1e-5;
  if (edge.GetCurve()->IsStraight()) return std::nullopt;
  const auto getPlace = [&](double part) {
    VyrCrvParam at;
    at.SetParam(part, from, to);
    return at;
  };
  double first = 1;
  for (const ShellRays::Use& use : rays_.GetUses(&edge)) {
    const auto getTurn = [&](double part) {
      return MeasureTurn(edge, use, getPlace(part), getPlace(part + kStep), way, 1);
    };
    for (double low = 0, middle = 0; middle < first; low = middle, middle += 1.0 / kSteps) {
      const double high = middle + 1.0 / kSteps;
      if (MeasureTurn(edge, use, getPlace(middle), getPlace(high), way, 1) <= kOpens) continue;
      const double atLow = getTurn(low), atHigh = getTurn(high);
      if (atLow < 0 && atHigh > 0) first = std::min(first, FindZeroBetween(getTurn, low, atLow, high, atHigh));
      break;
    }
  }
  return first < 1 ? std::optional(getPlace(first)) : std::nullopt;
}

std::optional<ShellFront::EdgeSides> ShellFront::FindSides(VyrEdge& edge, const VyrCrvParam& from,
                                                           const VyrCrvParam& to, int way, const VyrMathVector& ahead,
                                                           double length) const {
  // Strings would go over it as rounding has it.
  if (!edge.GetCurve()->IsStraight() && IsAsGoodAsStraight(edge, from, to, length)) return std::nullopt;
  EdgeSides sides;
  for (const ShellRays::Use& use : rays_.GetUses(&edge)) {
    const ShellRays::BorderPlace place = rays_.EvalBorder(use, edge, from);
    const VyrMathVector normal = rays_.EvalNormal(use.face, place.uv);
    const int k = (normal ^ ahead) * place.into * side_ > 0 ? 0 : 1;
    if (sides.faces[k]) return std::nullopt;
    sides.faces[k] = &use;
    const double turn = MeasureTurn(edge, use, from, to, way);
    if (turn > kStraight) return std::nullopt;  // the edge does not part the strings here
    sides.bends[k] = turn < -kStraight;
  }
  if (!sides.faces[0] || !sides.faces[1]) return std::nullopt;
  if (!sides.bends[0] && !sides.bends[1] && !edge.GetCurve()->IsStraight()) return std::nullopt;
  return sides;
}

// Along the next edge that leads straight on, else about the vertex.
bool ShellFront::GoBeyond(const VyrEdge* edge, VyrVertex* end, const VyrMathVector& ahead, double before,
                          double whole) {
  VyrListPtrVyrCell cells;
  end->GetBoundedCells(shell_, cells);
  for (VyrCell* const cell : cells) {
    auto* const next = VyrAs<VyrEdge>(cell);
    if (!next || next == edge) continue;
    const VyrCrvParam at = VyrFindFootOn(*next, end->GetMathPoint());
    const VyrMathVector along = EvalAlong(*next, at) * (next->GetStartVertex() == end ? 1 : -1);
    short sense = 1;
    next->GetCurve(&sense);
    if ((along * sense - ahead).Norm() > kAligned) continue;
    // One side of the way on may open there, as where an overhang begins.
    const GeodesicFan fan(shell_->GetFactory(), shell_, end, -ahead, -side_);
    const double straight = std::max(fan.FindAngle(ahead), VyrPI), behind = std::max(fan.GetWhole() - VyrPI, straight);
    bool goesOn = TurnBetween(fan, VyrPI, straight, before, whole);
    ++nesting_;
    goesOn |= Unwind(next, at, ahead, before, whole);
    --nesting_;
    if (!goesOn) continue;
    TurnBetween(fan, straight, behind, before, whole);
    return true;
  }
  return TurnAbout(end, ahead, before, whole);
}

// ---- Round holes

void ShellFront::AddOtherSide(const VyrWire& wire) {
  std::vector<String> ofWire = std::exchange(strings_, {});
  Bends bends;
  FollowOtherSide(wire, bends);
  strings_ = std::move(ofWire);
}

void ShellFront::GoRoundHoles(const VyrWire& wire) {
  goesRoundHoles_ = true;
  std::vector<String> ofWire = std::exchange(strings_, {});
  Bends bends;
  AddBends(ofWire, bends);
  FollowBorders(wire, bends);
  FollowOtherSide(wire, bends);
  std::set<const VyrVertex*> corners;
  while (!bends.empty()) {
    VyrHostedRun::Ask();
    const Bend bend = bends.top();
    bends.pop();
    // The shortest way comes first.
    if (bend.corner && !corners.insert(bend.corner).second) continue;
    if (bend.corner) {
      TurnAboutHole(bend, bends);
    } else {
      const VyrCrvParam at = VyrFindFootOn(*bend.edge, bend.at);
      FollowHole(bend.edge, at, EvalAlong(*bend.edge, at) * bend.ahead < 0 ? -1 : 1, bend.before, bends);
    }
  }
  strings_ = std::move(ofWire);
}

// Where the wire comes upon the border of a hole, ways round that run along it from the start. About an end there the
// border parts the strings of this side from those beyond it.
void ShellFront::FollowBorders(const VyrWire& wire, Bends& bends) {
  for (int i = wire.IsClosed() ? 1 : 0; i <= wire.GetNbCells(); ++i) {
    VyrVertex* const place = wire.GetVertex(i);
    VyrListPtrVyrCell carriers, edges;
    place->GetLyingOnCells(shell_, carriers);
    auto* const corner = carriers.Size() ? VyrAs<VyrVertex>(carriers[1]) : nullptr;
    if (corner) {
      corner->GetBoundedCells(shell_, edges);
    } else {
      edges = carriers;
    }
    bool isOnBorder = false;
    for (VyrCell* const cell : edges) {
      auto* const edge = VyrAs<VyrEdge>(cell);
      if (!edge || rays_.GetUses(edge).size() != 1) continue;
      isOnBorder = true;
      for (const int way : {1, -1}) {
        const auto [start, vertex] = FindEndAhead(*edge, -way);
        if (corner && vertex != corner) continue;
        FollowHole(edge, corner ? start : VyrFindFootOn(*edge, place->GetMathPoint()), way, 0, bends);
      }
    }
    if (!isOnBorder || wire.IsClosed() || (i > 0 && i < wire.GetNbCells())) continue;
    side_ = -side_;
    TurnEnd(wire, i == 0);
    side_ = -side_;
    KeepRoundHoles(bends);
  }
}

void ShellFront::FollowOtherSide(const VyrWire& wire, Bends& bends) {
  const bool wasSharp = std::exchange(isSharp_, false);
  side_ = -side_;
  for (int i = 1; i <= wire.GetNbCells(); ++i) {
    FollowEdge(wire, i);
    KeepRoundHoles(bends);
    if (i == wire.GetNbCells() && !wire.IsClosed()) break;
    TurnCorner(wire, i);
    KeepRoundHoles(bends);
  }
  side_ = -side_;
  isSharp_ = wasSharp;
}

// Where of two strings side by side a hole ends only one.
void ShellFront::AddBends(const std::vector<String>& strings, Bends& bends) const {
  for (std::size_t i = 1; i < strings.size(); ++i) {
    const String &a = strings[i - 1], &b = strings[i];
    const std::span<const ShellRays::Leg> one = rays_.GetInside(a.ray), other = rays_.GetInside(b.ray);
    if (a.family != b.family || one.empty() || other.empty() || one.back().exit == other.back().exit) continue;
    const bool isFirst = one.back().end < other.back().end;
    const ShellRays::Leg& last = isFirst ? one.back() : other.back();
    if (!last.exit || (isFirst ? other : one).back().end - last.end <= resolution_) continue;
    const String& ended = isFirst ? a : b;
    const double before = (ended.before + last.end) * distance_ / ended.length;
    if (before >= distance_ - resolution_) continue;
    VyrVertex *corner = last.exit->GetStartVertex(), *const end = last.exit->GetEndVertex();
    if (end->GetMathPoint().DistanceTo(last.exitAt) < corner->GetMathPoint().DistanceTo(last.exitAt)) corner = end;
    const bool isAtCorner =
        last.exit->GetCurve()->IsStraight() || corner->GetMathPoint().DistanceTo(last.exitAt) <= resolution_;
    bends.push({isAtCorner ? corner : nullptr, last.exit, last.exitAt, last.ahead, before});
  }
}

void ShellFront::KeepRoundHoles(Bends& bends) {
  if (strings_.empty()) return;
  nbRoundHoles_ += strings_.size();
  if (nbRoundHoles_ > most_) throw VyrTopOpIntError(48, "TopOpIntCornerTooManySolutions");
  AddBends(strings_, bends);
  roundHoles_.push_back(std::exchange(strings_, {}));
}

void ShellFront::TurnAboutHole(const Bend& bend, Bends& bends) {
  for (const int sense : {1, -1}) {
    const GeodesicFan fan(shell_->GetFactory(), shell_, bend.corner, -bend.ahead, sense);
    const double reach = fan.GetReach();
    if (reach < VyrPI - kAligned) continue;  // the shell ends in the way
    TurnBetween(fan, VyrPI, reach, bend.before, distance_);
    KeepRoundHoles(bends);
    const VyrMathVector along = fan.GetRay(reach).direction;
    VyrListPtrVyrCell edges;
    bend.corner->GetBoundedCells(shell_, edges);
    for (VyrCell* const cell : edges) {
      auto* const edge = VyrAs<VyrEdge>(cell);
      if (!edge || rays_.GetUses(edge).size() != 1) continue;
      for (const int way : {1, -1}) {
        const auto [start, vertex] = FindEndAhead(*edge, -way);
        if (vertex == bend.corner && (EvalAlong(*edge, start) * way - along).Norm() < kAligned)
          return FollowHole(edge, start, way, bend.before, bends);
      }
    }
  }
}

// A taut string leaves an edge that bends away from it all along.
void ShellFront::FollowHole(VyrEdge* edge, const VyrCrvParam& from, int way, double before, Bends& bends) {
  const double left = distance_ - before;
  if (left < resolution_) return;
  VyrEdgeCurve* const curve = edge->GetCurve();
  const auto [end, last] = FindEndAhead(*edge, way);
  VyrMassProperties1D measure(nullptr, curve);
  const double rest = std::abs(measure.GetLengthFromParams(from, end));
  if (!curve->IsStraight() && rest > resolution_) {
    const VyrCrvParam to = rest <= left ? end : measure.GetParamAtLength(from, way * left);
    const ShellRays::Use use = rays_.GetUses(edge).front();
    const double turn = MeasureTurn(*edge, use, from, to, way);
    if (turn > kStraight) return;
    const auto start = [&](double t) {
      const VyrCrvParam at(t, curve);
      const ShellRays::BorderPlace place = rays_.EvalBorder(use, *edge, at);
      const double done = std::abs(measure.GetLengthFromParams(from, at));
      return ShellRays::Start{use.face, place.uv, place.along * way, std::max(left - done, 0.0), edge, resolution_};
    };
    const double low = from.GetParam(), high = to.GetParam(), speed = std::min(rest, left) / std::abs(high - low);
    if (turn < -kStraight) Follow({start, low, high, speed, 12, before, kInset * resolution_ / speed});
    // Each has come along the edge to where it leaves it.
    for (String& string : strings_) string.before += distance_ - std::exchange(string.length, distance_);
    KeepRoundHoles(bends);
  }
  if (rest < left) bends.push({last, edge, last->GetMathPoint(), EvalAlong(*edge, end) * way, before + rest});
}
