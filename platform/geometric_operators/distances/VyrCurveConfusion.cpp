#include "VyrCurveConfusion.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VyrCommonStretch.h"
#include "VyrCurve.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"

namespace {

// Where the second curve begins for the first one: whole turns may begin at different places.
double FindBeginning(const VyrGeoView& a, const std::shared_ptr<const VyrGeoView>& b, double tolerance) {
  const double low = b->GetRange().low[0];
  if (!a.IsWholeTurn(0) || !b->IsWholeTurn(0)) return low;
  const VyrMathPoint start = a.EvalPoint(a.GetRange().low);
  if (b->EvalPoint(&low).DistanceTo(start) <= tolerance) return low;
  VyrPieceTree point(VyrMakeView(start)), curve(b);
  VyrGeoPlace found;
  return VyrFindNearest(point, curve, tolerance, found) ? found.b[0] : low;
}

double GetLength(const VyrGeoStretch& stretch) {
  double length = 0;
  for (std::size_t i = 1; i < stretch.pairs.size(); ++i) {
    length += stretch.pairs[i].onA.DistanceTo(stretch.pairs[i - 1].onA);
  }
  return length;
}

bool StaysAt(const VyrGeoPlace& start, const VyrGeoPlace& end, const VyrGeoStretch& stretch, double tolerance) {
  return stretch.end.onA.DistanceTo(start.onA) < tolerance && stretch.end.onA.DistanceTo(end.onA) > tolerance;
}

// A place so far on where the two run side by side.
std::optional<VyrGeoPlace> FindBeside(const VyrGeoView& a, const VyrGeoView& b, const VyrGeoPlace& start,
                                      const VyrGeoPlace& end, double way) {
  VyrGeoPlace place = start;
  VyrGeoJet jet;
  a.Eval(start.a, 1, jet);
  place.a[0] = std::min(start.a[0] + way / jet.d[0].Norm(), end.a[0]);
  b.Eval(start.b, 1, jet);
  const double step = std::min(way / jet.d[0].Norm(), std::abs(end.b[0] - start.b[0]));
  place.b[0] += end.b[0] < start.b[0] ? -step : step;
  place.onA = a.EvalPoint(place.a);
  bool isBeyond = false;
  place.distance = VyrFindNear(b, place.onA, place.b, &isBeyond);
  place.onB = b.EvalPoint(place.b);
  return isBeyond ? std::nullopt : std::optional(place);
}

// Where two curves would run together from end to end, and the greater distance there.
struct CommonEnds {
  VyrGeoPlace start, end;
  double distance = 0;
};

// With b in its own sense and against it, the nearer ones first.
std::array<CommonEnds, 2> FindCommonEnds(const VyrGeoView& a, const VyrGeoView& b, double beginning) {
  const VyrGeoRange &onA = a.GetRange(), &onB = b.GetRange();
  std::array<CommonEnds, 2> ways;
  for (const bool reversed : {false, true}) {
    CommonEnds& way = ways[reversed];
    way.start.a[0] = onA.low[0];
    way.end.a[0] = onA.high[0];
    way.start.b[0] = reversed ? beginning + onB.Size(0) : beginning;
    way.end.b[0] = reversed ? beginning : beginning + onB.Size(0);
    for (VyrGeoPlace* place : {&way.start, &way.end}) {
      place->onA = a.EvalPoint(place->a);
      place->onB = b.EvalPoint(place->b);
      place->distance = place->onA.DistanceTo(place->onB);
      way.distance = std::max(way.distance, place->distance);
    }
  }
  // Curves that are hardly longer than the tolerance meet both ways.
  if (ways[1].distance < ways[0].distance) std::swap(ways[0], ways[1]);
  return ways;
}

// The stretch from the start on, as far as it leads.
VyrGeoStretch FollowFrom(const VyrGeoView& a, const VyrGeoView& b, const VyrGeoPlace& start, const VyrGeoPlace& end,
                         double tolerance, double resolution) {
  // Where b begins only after a, they run together from there on.
  VyrGeoPlace seed = start;
  bool isBeyond = false;
  VyrFindNear(b, start.onA, seed.b, &isBeyond);
  seed.b[0] = start.b[0];
  if (isBeyond) {
    seed.distance = VyrFindNear(a, start.onB, seed.a);
    seed.onA = a.EvalPoint(seed.a);
  }
  VyrGeoStretch stretch = VyrCommonStretch(a, b, seed, tolerance, resolution).GetStretch();
  // In a sharp bend either may begin beside the other one: they run together from some way on.
  for (double way = resolution; way < tolerance && StaysAt(start, end, stretch, tolerance); way *= 2) {
    if (const auto next = FindBeside(a, b, start, end, way)) {
      stretch = VyrCommonStretch(a, b, *next, tolerance, resolution).GetStretch();
    }
  }
  return stretch;
}

// Both run together from end to end when they do so from one common end on and arrive at the other one.
bool RunTogether(const VyrGeoView& a, const VyrGeoView& b, double beginning, double tolerance, double resolution,
                 VyrCurveConfusion& whole) {
  for (const auto& [start, end, distance] : FindCommonEnds(a, b, beginning)) {
    if (distance > tolerance) break;
    if (a.IsStraight() && b.IsStraight()) {  // nowhere farther apart than at their ends
      whole = {{start, end, start, distance, {start, end}}, start.onA.DistanceTo(end.onA), true};
      return true;
    }
    whole.stretch = FollowFrom(a, b, start, end, tolerance, resolution);
    // On closed curves both ways begin and end at one place: the turn tells them apart.
    if (b.IsWholeTurn(0)) {
      const double period = b.GetPeriod(0);
      const double shift = period * std::round((start.b[0] - whole.stretch.start.b[0]) / period);
      for (VyrGeoPlace& pair : whole.stretch.pairs) pair.b[0] += shift;
      whole.stretch.end.b[0] += shift;
      if (std::abs(whole.stretch.end.b[0] - end.b[0]) > period / 2) continue;
    }
    const VyrGeoPlace& reached = whole.stretch.end;
    const double middle = 0.5 * (reached.b[0] + end.b[0]);
    if (reached.onA.DistanceTo(end.onA) > tolerance || reached.onB.DistanceTo(end.onB) > tolerance ||
        b.EvalPoint(&middle).DistanceTo(end.onB) > tolerance) {
      continue;
    }
    whole.length = GetLength(whole.stretch);
    whole.isWhole = true;
    whole.stretch.start = whole.stretch.pairs.front() = start;
    whole.stretch.end = whole.stretch.pairs.back() = end;
    whole.stretch.distance = 0;
    for (const VyrGeoPlace& pair : whole.stretch.pairs) {
      whole.stretch.distance = std::max(whole.stretch.distance, pair.distance);
    }
    return true;
  }
  return false;
}

}  // namespace

std::vector<VyrCurveConfusion> VyrFindConfusions(const std::shared_ptr<const VyrGeoView>& a,
                                                 const std::shared_ptr<const VyrGeoView>& b, double tolerance,
                                                 double resolution, bool onlyWhole) {
  std::vector<VyrCurveConfusion> confusions(1);
  const double beginning = FindBeginning(*a, b, tolerance);
  if (RunTogether(*a, *b, beginning, tolerance, resolution, confusions.front())) return confusions;
  confusions.clear();
  if (onlyWhole) return confusions;
  VyrPieceTree treeA(a), treeB(b);
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  // What covers a curve reaches its ends, even where these are only as near as the tolerance asks.
  VyrFindCommon(treeA, treeB, tolerance, std::max(tolerance, resolution), places, stretches, resolution);
  std::sort(stretches.begin(), stretches.end(),
            [](const VyrGeoStretch& p, const VyrGeoStretch& q) { return p.start.a[0] < q.start.a[0]; });
  for (const VyrGeoStretch& stretch : stretches) confusions.push_back({stretch, GetLength(stretch), false});
  return confusions;
}

std::shared_ptr<const VyrGeoView> VyrMakePartView(VyrCurve* curve, const VyrCrvParam& start, const VyrCrvParam& end) {
  const double a = curve->ReadParam(start), b = curve->ReadParam(end);
  VyrGeoRange range;
  range.low[0] = std::min(a, b);
  range.high[0] = std::max(a, b);
  return VyrMakeView(curve, range);
}
