#include "VyrFaceTrimmer.h"

#include <array>
#include <functional>
#include <optional>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFlatBorder.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrLevelRun.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// So far the tolerance carries a loose end, in resolutions, with a reserve for rounding.
constexpr double kLooseReach = 1.01;
// By which share of the resolution curves stray from their true way.
constexpr double kSway = 0.02;

// The use that follows in the same loop.
int GetNext(const VyrFaceBorder& border, int use) {
  const VyrFaceBorder::Uses uses = border.GetUses();
  const VyrLoop* const loop = uses[use].loop;
  if (use + 1 < static_cast<int>(uses.size()) && uses[use + 1].loop == loop) return use + 1;
  while (use > 0 && uses[use - 1].loop == loop) --use;
  return use;
}

// Beside the vertex of joined edges the curves of a face may end apart: the border runs straight from one to the next.
std::optional<double> FindWayThrough(const VyrPCurve& pcurve, const VyrCrvLimits& limits, const VyrMathBox& box,
                                     const VyrBorderUse& use, const VyrBorderUse& next) {
  if (!next.edge) return std::nullopt;
  const VyrMathPoint from = use.pcurve->EvalPoint(use.end), to = next.pcurve->EvalPoint(next.start);
  const VyrMathVector way = to - from;
  const double resolution = use.edge->GetTolerance().GetResolution();
  if (way.Norm() <= resolution || !box.IsIntersecting(VyrMathBox(from, to), resolution)) return std::nullopt;
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  const VyrCurveEvaluator evaluate = VyrGetEvaluator(pcurve);
  const double nearest = VyrFindNearest(evaluate, from + way * 0.5, VyrGetKnots(pcurve, low, high));
  VyrCrvEvalLocal local;
  evaluate(nearest, 1, local);
  // Where both lines come closest.
  const VyrMathVector normal = way ^ local.d1, apart = local.point - from;
  const double square = normal.SquareNorm();
  if (square == 0) return std::nullopt;
  const double share = ((apart ^ local.d1) * normal) / square, at = nearest + ((apart ^ way) * normal) / square;
  if (share < 0 || share > 1 || at <= low || at >= high) return std::nullopt;
  const double distance = pcurve.EvalPoint({at, &pcurve}).DistanceTo(from + way * share);
  return distance < 0.1 * way.Norm() ? std::optional(at) : std::nullopt;
}

// From a stretch on which a distance is no larger than the resolution on to where it becomes larger on either side.
std::array<double, 2> FollowBeside(const std::function<double(double)>& measure, std::array<double, 2> ends,
                                   const std::array<double, 2>& most, double resolution) {
  const double length = ends[1] - ends[0];
  for (const int end : {0, 1}) {
    double beyond = ends[end];
    for (double step = 0.5 * length; step > 0 && ends[end] != most[end]; step *= 2) {
      beyond = end == 0 ? std::max(ends[0] - step, most[0]) : std::min(ends[1] + step, most[1]);
      if (measure(beyond) > resolution) break;
      ends[end] = beyond;
    }
    constexpr int kHalvings = 8;
    for (int i = 0; i < kHalvings && beyond != ends[end]; ++i) {
      const double middle = 0.5 * (ends[end] + beyond);
      (measure(middle) > resolution ? beyond : ends[end]) = middle;
    }
  }
  return ends;
}

// Whether distances that have grown become smaller again, by more than that.
bool ComesBack(const std::vector<double>& distances, double sway) {
  double farthest = 0;
  return std::ranges::any_of(distances, [&](double distance) {
    farthest = std::max(farthest, distance);
    return distance < farthest - sway;
  });
}

// Where a curve only touches an edge beside which it stays within the resolution from one place to another, and maybe
// farther; none where both run together. The p-curve may be the image of a part of a whole curve.
std::optional<double> FindTouch(const VyrPCurve& pcurve, const VyrCrvLimits& limits, const VyrEdgeCurve* whole,
                                double from, double to, const VyrEdge& edge) {
  constexpr double kLeaving = 0.8;  // of the resolution
  const double resolution = edge.GetTolerance().GetResolution();
  if (edge.GetCurve()->GetGap() > resolution) return std::nullopt;
  const double most[] = {limits.GetLow().GetParam(), limits.GetHigh().GetParam()};
  // What is shorter runs across.
  constexpr double kShortest = 2;
  if (pcurve.EvalPoint({from, &pcurve}).DistanceTo(pcurve.EvalPoint({to, &pcurve})) < kShortest * resolution) {
    return std::nullopt;
  }
  // Mostly all of the curve or of the edge lies there.
  const auto isCorner = [&](double at) {
    const VyrMathPoint point = pcurve.EvalPoint({at, &pcurve});
    return std::ranges::any_of(std::array{edge.GetStartVertex(), edge.GetEndVertex()}, [&](const VyrVertex* vertex) {
      return vertex->GetMathPoint().DistanceTo(point) < resolution;
    });
  };
  if ((!whole && from == most[0] && to == most[1]) || (isCorner(from) && isCorner(to))) return std::nullopt;
  const auto measure = [&](double at) {
    const VyrCrvParam onPCurve(at, &pcurve);
    const VyrMathPoint point =
        whole ? whole->EvalPoint(whole->ConvertParam(onPCurve, whole)) : pcurve.EvalPoint(onPCurve);
    return VyrGetDistanceFrom(edge, point);
  };
  const std::array<double, 2> ends = FollowBeside(measure, {from, to}, {most[0], most[1]}, resolution);
  const bool leaves = std::max(measure(ends[0]), measure(ends[1])) > kLeaving * resolution;
  if (!leaves && ends[0] == from && ends[1] == to) return std::nullopt;
  std::vector<double> distances;
  for (int i = 0; i <= kVyrLevelSteps; ++i) {
    distances.push_back(measure(std::lerp(ends[0], ends[1], double(i) / kVyrLevelSteps)));
  }
  if (VyrRunsLevel(distances, resolution)) return std::nullopt;
  // Where the curve ends, or at a corner from which both leave; curves sway a little there.
  const double nearest = *std::ranges::min_element(distances), sway = kSway * resolution;
  for (const int end : {0, 1}) {
    const bool isAtEnd = ends[end] == most[end] || isCorner(ends[end]);
    if (isAtEnd && distances.front() < nearest + sway && !ComesBack(distances, sway)) return ends[end];
    std::ranges::reverse(distances);
  }
  return std::nullopt;
}

}  // namespace

std::vector<VyrFaceTrimmer::Piece> VyrFaceTrimmer::Trim(VyrPCurve* pcurve, double from, double to,
                                                        std::vector<Stop>* touches) const {
  double low = std::min(from, to), high = std::max(from, to);
  std::vector<double> places{low, high};
  std::vector<Stretch> stretches;
  FindCrossings(pcurve, low, high, places, stretches);
  std::sort(places.begin(), places.end());
  const auto settle = [&](double& end, bool isLoose) {
    const auto isThere = [&](double at) { return at != end && AreOnePlace(pcurve, at, end, kLooseReach); };
    const auto crossing = isLoose ? std::ranges::find_if(places, isThere) : places.end();
    if (crossing != places.end()) end = *crossing;
  };
  settle(low, isLoose_[from > to]);
  settle(high, isLoose_[from <= to]);
  // The ends stay, and of places that are one the first counts.
  std::vector<double> apart{low};
  for (const double at : places) {
    if (at <= low || at >= high) continue;
    if (!AreOnePlace(pcurve, apart.back(), at) && !AreOnePlace(pcurve, at, high)) apart.push_back(at);
  }
  apart.push_back(high);
  JoinAlongEdges(pcurve, apart);
  // An end within the gap of an edge lies on that edge, and the curve does not cross it once more.
  if (apart.size() > 2 && StaysInGap(pcurve, apart[0], apart[1])) apart.erase(apart.begin() + 1);
  if (apart.size() > 2 && StaysInGap(pcurve, apart.back(), apart.end()[-2])) apart.erase(apart.end() - 2);
  std::vector<Stop> stops;
  for (const double at : apart) stops.push_back({at, Locate(pcurve, at)});
  if (const std::optional<Stop> touch = JoinTouches(pcurve, stops, stretches)) {
    if (touches) touches->push_back(*touch);
    return {};
  }
  for (std::size_t i = 1; i < stops.size(); ++i) {
    std::optional<double> hidden = FindHiddenCrossing(pcurve, stops[i - 1], stops[i].at);
    if (!hidden) hidden = FindHiddenCrossing(pcurve, stops[i], stops[i - 1].at);
    if (!hidden) hidden = FindCornerAlong(pcurve, stops[i - 1], stops[i]);
    if (hidden) stops.insert(stops.begin() + i++, {*hidden, Locate(pcurve, *hidden)});
  }

  std::vector<Piece> pieces;
  for (std::size_t i = 1; i < stops.size(); ++i) {
    Piece piece{stops[i - 1], stops[i], 0};
    const double middle = 0.5 * (piece.start.at + piece.end.at);
    for (const Stretch& stretch : stretches) {
      if (stretch.low <= middle && middle <= stretch.high) piece.along = stretch.edge;
    }
    if (!piece.along) piece.along = FindEdgeAlong(pcurve, piece);
    if (!piece.along) piece.position = Judge(pcurve, piece.start.at, piece.end.at);
    // A touch from outside, or a crossing that the tolerance has made up, cuts nothing.
    const bool isAlongSame = piece.along && !pieces.empty() && pieces.back().along == piece.along;
    const bool goesOn = !pieces.empty() && pieces.back().position == piece.position &&
                        (isAlongSame ? !piece.start.place.vertex
                                     : !piece.along && (piece.position == 1 || piece.start.place.position != 0));
    if (goesOn) {
      if (touches && !piece.along && piece.start.place.position == 0) touches->push_back(piece.start);
      pieces.back().end = piece.end;
    } else {
      pieces.push_back(piece);
    }
  }
  if (from > to) {
    std::reverse(pieces.begin(), pieces.end());
    for (Piece& piece : pieces) std::swap(piece.start, piece.end);
  }
  return pieces;
}

// Between crossings that noise has made, an edge that leaves the border with its tangent seems to lie on it. Where it
// leaves the surface, too, there may be nothing else than the touch.
std::optional<VyrFaceTrimmer::Stop> VyrFaceTrimmer::JoinTouches(const VyrPCurve* pcurve, std::vector<Stop>& stops,
                                                                const std::vector<Stretch>& stretches) const {
  const VyrCrvLimits limits({stops.front().at, pcurve}, {stops.back().at, pcurve});
  std::vector<bool> isDropped(stops.size());
  std::vector<double> touches;
  for (std::size_t i = 1; i < stops.size(); ++i) {
    const double from = stops[i - 1].at, to = stops[i].at, middle = 0.5 * (from + to);
    const auto holds = [&](const Stretch& one) { return one.low <= middle && middle <= one.high; };
    if (std::ranges::any_of(stretches, holds)) continue;
    const VyrEdge* const edge = FindEdgeAlong(pcurve, {stops[i - 1], stops[i], 0});
    const std::optional<double> touch = edge ? FindTouch(*pcurve, limits, whole_, from, to, *edge) : std::nullopt;
    if (!touch) continue;
    if (whole_ && stops.size() == 2) return Stop{*touch, Locate(pcurve, *touch)};
    // At a corner the curve comes from beside another edge.
    for (const std::size_t end : {i - 1, i}) {
      isDropped[end] = isDropped[end] || !stops[end].place.vertex || stops[end].at == *touch;
    }
    touches.push_back(*touch);
  }
  if (touches.empty()) return std::nullopt;
  std::vector<Stop> left{stops.front()};
  for (std::size_t i = 1; i + 1 < stops.size(); ++i) {
    if (!isDropped[i]) left.push_back(stops[i]);
  }
  for (const double touch : touches) {
    if (touch > left.front().at && touch < stops.back().at) left.push_back({touch, Locate(pcurve, touch)});
  }
  left.push_back(stops.back());
  std::ranges::stable_sort(left, {}, &Stop::at);
  stops = std::move(left);
  return std::nullopt;
}

// Of a short way along an edge the crossings tell single places only, which cut nothing.
void VyrFaceTrimmer::JoinAlongEdges(const VyrPCurve* pcurve, std::vector<double>& places) const {
  const double reach = 100 * face_->GetTolerance().GetResolution();
  for (std::size_t i = 0; i + 2 < places.size(); ++i) {
    const VyrMathPoint start = pcurve->EvalPoint({places[i], pcurve});
    std::size_t next = i + 1;
    for (std::size_t j = i + 2; j < places.size(); ++j) {
      if (start.DistanceTo(pcurve->EvalPoint({places[j], pcurve})) > reach) break;
      const Piece whole{{places[i], Locate(pcurve, places[i])}, {places[j], Locate(pcurve, places[j])}, 0};
      if (FindEdgeAlong(pcurve, whole)) next = j;
    }
    places.erase(places.begin() + i + 1, places.begin() + next);
  }
}

void VyrFaceTrimmer::FindCrossings(VyrPCurve* pcurve, double low, double high, std::vector<double>& stops,
                                   std::vector<Stretch>& stretches) const {
  const VyrCrvLimits limits({low, pcurve}, {high, pcurve});
  VyrMathBox box;
  pcurve->GetBoundingBox(box, &limits);
  const double resolution = face_->GetTolerance().GetResolution();
  const auto border = VyrFaceBorder::Get(face_);
  // One for all edges: it keeps what it knows of the p-curve.
  std::unique_ptr<VyrIntersectionPCrvPCrv> crossing;
  // The p-curves stay within the gap of what the boxes of their edges hold.
  for (const int near : border->FindUsesNear(box, 2 * resolution + border->GetGap())) {
    const VyrBorderUse use = border->GetUses()[near];
    if (!use.edge || (only_ && use.loop != only_)) continue;
    const std::optional<double> through =
        FindWayThrough(*pcurve, limits, box, use, border->GetUses()[GetNext(*border, near)]);
    if (through) stops.push_back(*through);
    const VyrCrvLimits others(use.start, use.end);
    VyrMathBox other;
    use.pcurve->GetBoundingBox(other, &others);
    if (!box.IsIntersecting(other, resolution)) continue;
    if (const std::optional<Stretch> stretch = FindAlongShortEdge(pcurve, limits, use, other)) {
      stretches.push_back(*stretch);
      continue;
    }
    if (crossing) {
      crossing->SetOther(use.pcurve, others);
    } else {
      crossing.reset(VyrCreateIntersection(face_->GetFactory(), nullptr, pcurve, limits, use.pcurve, others));
    }
    crossing->Run();
    crossing->BeginningPoint();
    while (crossing->NextPoint()) stops.push_back(crossing->GetCurveParam(1).GetParam());
    crossing->BeginningCurve();
    while (crossing->NextCurve()) {
      VyrCrvParam start, end;
      crossing->GetCurveParams(1, start, end);
      stretches.push_back({std::min(start, end).GetParam(), std::max(start, end).GetParam(), use.edge});
    }
  }
  std::erase_if(stretches, [&](const Stretch& stretch) {
    const std::optional<double> touch = FindTouch(*pcurve, limits, whole_, stretch.low, stretch.high, *stretch.edge);
    if (touch) stops.push_back(*touch);
    return touch.has_value();
  });
  // Nothing else cuts the curve on the way, but a loose end gives way to what crosses it there.
  const auto isAtLooseEnd = [&](double at) {
    if (!isLoose_[0] && !isLoose_[1]) return false;
    return AreOnePlace(pcurve, at, low, kLooseReach) || AreOnePlace(pcurve, at, high, kLooseReach);
  };
  std::erase_if(stops, [&](double at) {
    const auto holds = [&](const Stretch& one) { return one.low < at && at < one.high; };
    return std::ranges::any_of(stretches, holds) && !isAtLooseEnd(at);
  });
  for (const Stretch& stretch : stretches) stops.insert(stops.end(), {stretch.low, stretch.high});
}

// The search takes what both have in common there for a single place, in the middle of the edge.
std::optional<VyrFaceTrimmer::Stretch> VyrFaceTrimmer::FindAlongShortEdge(const VyrPCurve* pcurve,
                                                                          const VyrCrvLimits& limits,
                                                                          const VyrBorderUse& use,
                                                                          const VyrMathBox& box) const {
  constexpr double kShort = 10;  // in resolutions
  const double resolution = face_->GetTolerance().GetResolution();
  if (box.GetSize().Norm() > kShort * resolution) return std::nullopt;
  double feet[2];
  VyrMathVector aside[2];
  for (const int end : {0, 1}) {
    const VyrMathPoint corner = use.pcurve->EvalPoint(end == 0 ? use.start : use.end);
    feet[end] = VyrFindNearest(*pcurve, corner, limits);
    aside[end] = corner - pcurve->EvalPoint({feet[end], pcurve});
    if (aside[end].Norm() > resolution) return std::nullopt;
  }
  const auto [low, high] = std::minmax(feet[0], feet[1]);
  if (AreOnePlace(pcurve, low, high) || !StaysBeside(aside[0], aside[1], box.GetSize().Norm())) return std::nullopt;
  return Stretch{low, high, use.edge};
}

bool VyrFaceTrimmer::AreOnePlace(const VyrPCurve* pcurve, double a, double b, double reach) const {
  VyrCrvEvalLocal first, middle, last;
  pcurve->EvalAt(a, 0, first);
  pcurve->EvalAt(0.5 * (a + b), 0, middle);
  pcurve->EvalAt(b, 0, last);
  return first.point.DistanceTo(middle.point) + middle.point.DistanceTo(last.point) <
         reach * face_->GetTolerance().GetResolution();
}

// Across the edge rather than along it.
bool VyrFaceTrimmer::StaysInGap(const VyrPCurve* pcurve, double end, double crossing) const {
  if (endsOnBorder_) return false;
  const VyrFacePlace start = Locate(pcurve, end), place = Locate(pcurve, crossing);
  if (start.position != 0 || place.position != 0 || start.edge != place.edge) return false;
  const VyrEdgeCurve* const curve = place.edge->GetCurve();
  const double along = curve->EvalPoint(start.onEdge).DistanceTo(curve->EvalPoint(place.onEdge));
  const double length = pcurve->EvalPoint({end, pcurve}).DistanceTo(pcurve->EvalPoint({crossing, pcurve}));
  return along < 0.5 * length && length < 2 * curve->GetGap();
}

// A flat arc that is cut twice within the resolution gives the search one place only. The curve then leaves the edge on
// another side than it seems to at first.
std::optional<double> VyrFaceTrimmer::FindHiddenCrossing(const VyrPCurve* pcurve, const Stop& start, double to) const {
  constexpr double kFlattest = 0.1;  // sine
  const double from = start.at;
  if (start.place.position != 0 || !start.place.edge || start.place.vertex) return std::nullopt;
  VyrCrvEvalLocal local;
  pcurve->EvalAt(from, 1, local);
  const double speed = local.d1.Norm(), resolution = face_->GetTolerance().GetResolution();
  const VyrMathVector along = start.place.edge->GetCurve()->EvalFirstDerivative(start.place.onEdge);
  if (speed == 0 || (local.d1 ^ along).Norm() > kFlattest * speed * along.Norm()) return std::nullopt;

  const auto border = VyrFaceBorder::Get(face_);
  const auto isInside = [&](double at) {
    VyrPCrvEvalLocal there;
    pcurve->EvalUVAt(at, 0, there);
    return border->GetFlatBorder().IsInside(there.uv);
  };
  std::vector<double> near;  // the border
  int side = 0;
  double at = from;
  // The last place that tells it may lie shortly before the other end.
  const double length = std::abs(to - from), last = 0.95 * length;
  for (double way = 10 * resolution / speed; side == 0; way = way < last ? std::min(2 * way, last) : length) {
    if (way >= length) return std::nullopt;
    at = from + std::copysign(way, to - from);
    side = Locate(pcurve, at).position;
    if (side == 0) near.push_back(at);
  }
  // Curves sway a little about an edge that they leave slowly.
  const auto isBeside = [&](double t) {
    const VyrMathPoint point = pcurve->EvalPoint({t, pcurve});
    const VyrCrvParam foot = VyrFindFootOn(*start.place.edge, point);
    return start.place.edge->GetCurve()->EvalPoint(foot).DistanceTo(point) > kSway * resolution;
  };
  const auto other =
      std::find_if(near.rbegin(), near.rend(), [&](double t) { return isInside(t) != (side == -1) && isBeside(t); });
  if (other == near.rend()) return std::nullopt;
  double before = *other;
  for (int i = 0; i < 50; ++i) {
    const double middle = 0.5 * (before + at);
    (isInside(middle) == (side == -1) ? at : before) = middle;
  }
  return at;
}

// A curve that hardly cuts off a corner runs along both edges there.
std::optional<double> VyrFaceTrimmer::FindCornerAlong(const VyrPCurve* pcurve, const Stop& start,
                                                      const Stop& end) const {
  const VyrEdge *const first = start.place.edge, *const last = end.place.edge;
  if (!first || !last || first == last || start.place.vertex || end.place.vertex) return std::nullopt;
  for (const VyrVertex* const corner : {first->GetStartVertex(), first->GetEndVertex()}) {
    if (!corner || !corner->IsBounding(last)) continue;
    const double at = VyrFindNearest(*pcurve, corner->GetMathPoint(), start.at, end.at);
    if (AreOnePlace(pcurve, start.at, at) || AreOnePlace(pcurve, at, end.at)) continue;
    const Stop between{at, Locate(pcurve, at)};
    if (between.place.vertex == corner && FindEdgeAlong(pcurve, {start, between, 0}) &&
        FindEdgeAlong(pcurve, {between, end, 0})) {
      return at;
    }
  }
  return std::nullopt;
}

// Between two crossings a curve may never get clear of the edge.
VyrEdge* VyrFaceTrimmer::FindEdgeAlong(const VyrPCurve* pcurve, const Piece& piece) const {
  const VyrFacePlace &start = piece.start.place, &end = piece.end.place;
  if (start.position != 0 || end.position != 0) return nullptr;
  const auto locate = [&](double ratio) { return Locate(pcurve, std::lerp(piece.start.at, piece.end.at, ratio)); };
  VyrEdge* const edge = locate(0.5).edge;
  // At the corners of a short edge its neighbours are as near.
  const auto isOn = [&](const VyrFacePlace& place) {
    return place.vertex ? place.vertex->IsBounding(edge) : place.edge == edge;
  };
  if (!edge || !isOn(start) || !isOn(end) || !isOn(locate(0.25)) || !isOn(locate(0.75))) return nullptr;
  const double resolution = face_->GetTolerance().GetResolution();
  const double length =
      pcurve->EvalPoint({piece.start.at, pcurve}).DistanceTo(pcurve->EvalPoint({piece.end.at, pcurve}));
  constexpr double kShort = 3;  // in resolutions
  if (edge->GetCurve()->GetGap() > resolution && length > kShort * resolution) return edge;
  // A short piece that leaves the edge at an angle runs across: on the edge the curve would bend there.
  const auto getAside = [&](const Stop& stop) {
    const VyrMathPoint point = pcurve->EvalPoint({stop.at, pcurve});
    const VyrCrvParam foot = stop.place.vertex ? VyrFindFootOn(*edge, point) : stop.place.onEdge;
    return point - edge->GetCurve()->EvalPoint(foot);
  };
  return StaysBeside(getAside(piece.start), getAside(piece.end), length) ? edge : nullptr;
}

bool VyrFaceTrimmer::StaysBeside(const VyrMathVector& start, const VyrMathVector& end, double length) const {
  constexpr double kAlong = 0.01;  // radians
  return (end - start).Norm() < kSway * face_->GetTolerance().GetResolution() + kAlong * length;
}

// A place that happens to touch the border tells nothing: ask at others too. What is never farther from it than the
// resolution lies on one side all the same.
int VyrFaceTrimmer::Judge(const VyrPCurve* pcurve, double from, double to) const {
  for (const double ratio : {0.5, 0.37, 0.71, 0.19, 0.89}) {
    const int position = Locate(pcurve, from + ratio * (to - from)).position;
    if (position != 0) return position;
  }
  VyrPCrvEvalLocal local;
  pcurve->EvalUVAt(0.5 * (from + to), 0, local);
  return VyrFaceBorder::Get(face_)->GetFlatBorder().IsInside(local.uv) ? -1 : 1;
}

VyrFacePlace VyrFaceTrimmer::Locate(const VyrPCurve* pcurve, double at) const {
  VyrPCrvEvalLocal local;
  pcurve->EvalUVAt(at, 0, local);
  const VyrSurParam there(local.uv.GetX(), local.uv.GetY(), pcurve->GetSurface());
  VyrFacePlace place = keepsInside_ ? VyrLocateBesideGaps(face_, there) : VyrLocateInFace(face_, there);
  if (!only_ || (place.position == 0 && only_->Owns(place.edge))) return place;
  VyrFlatBorder border(face_->GetSurface(), face_->GetGeometryOrientation());
  std::vector<VyrFlatBorder::Piece> chain;
  for (const auto whole = VyrFaceBorder::Get(face_); const VyrBorderUse& use : whole->GetUses()) {
    if (use.loop == only_ && use.edge) chain.push_back({use.pcurve, use.start.GetParam(), use.end.GetParam()});
  }
  border.AddChain(chain);
  place = {};
  place.position = border.IsInside(local.uv) ? -1 : 1;
  return place;
}
