/*
 * Finds the parameter at which a curve comes nearest to a point. A straight curve is solved by
 * projection. Other curves are sampled between their knots, and VyrFindFoot refines the promising
 * samples, each within its neighbours, with the best foot kept. Knots must be in ascending order
 * and start and end with the range, because the sampling and the lookup of corners both build on
 * them.
 */
#include "VyrCurveFoot.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kSamples = 24, kLeastSamplesPerSpan = 4;
constexpr int kMaxTurns = 40;
constexpr double kShortStep = 1e-6, kRounding = 1e-14;

// Places close enough to see each bend of the curve.
std::vector<double> SampleRange(const std::vector<double>& knots) {
  const int spans = std::max(static_cast<int>(knots.size()) - 1, 1);
  // One span gets 24 steps and five spans get 5 each; ten spans would get 3 and are raised to 4.
  const int samplesPerSpan = std::max((kSamples + spans - 1) / spans, kLeastSamplesPerSpan);
  std::vector<double> samples{knots.front()};
  for (std::size_t i = 1; i < knots.size(); ++i) {
    for (int k = 1; k <= samplesPerSpan; ++k) {
      // The last step of a span has ratio 1, for which lerp returns the knot exactly; the later
      // binary search for knots depends on that.
      samples.push_back(std::lerp(knots[i - 1], knots[i], double(k) / samplesPerSpan));
    }
  }
  return samples;
}

}  // namespace

// Newton's method on half the squared distance, whose slope is gap * d1 and whose second
// derivative is the bend. It finds the local foot near the guess, not the nearest of several, and
// the result stays within [low, high].
double VyrFindFoot(const VyrCurveEvaluator& curve, const VyrMathPoint& point, double guess, double low, double high) {
  VyrCrvEvalLocal at, reached;
  double t = std::clamp(guess, low, high);
  curve(t, 2, at);
  for (int turn = 0; turn < kMaxTurns; ++turn) {
    const VyrMathVector gap = at.point - point;
    const double speed = at.d1.SquareNorm(), bend = speed + gap * at.d2;
    // Without speed there is no direction to step in, so the present place is the answer.
    if (speed == 0) break;
    // Near the farthest place the bend points the wrong way.
    double next = std::clamp(t - gap * at.d1 / (bend > 0.1 * speed ? bend : speed), low, high);
    curve(next, 2, reached);
    // Short steps are taken as they are: there the distance differs by rounding alone.
    const double shortStep = kShortStep * (high - low) + kRounding * (1 + std::abs(t));
    while (std::abs(next - t) > shortStep && (reached.point - point).SquareNorm() > gap.SquareNorm()) {
      // Halving brings an overshooting step back until it no longer increases the distance.
      next = (t + next) / 2;
      curve(next, 2, reached);
    }
    const bool isThere = std::abs(next - t) <= kRounding * (1 + std::abs(t));
    t = next;
    at = reached;
    if (isThere) break;
  }
  return t;
}

double VyrFindNearest(const VyrCurveEvaluator& curve, const VyrMathPoint& point, const std::vector<double>& knots) {
  const std::vector<double> samples = SampleRange(knots);
  VyrCrvEvalLocal at;
  std::vector<VyrMathPoint> places;
  std::vector<double> distances;
  places.reserve(samples.size());
  distances.reserve(samples.size());
  for (const double t : samples) {
    curve(t, 0, at);
    places.push_back(at.point);
    distances.push_back(at.point.DistanceTo(point));
  }
  const double closest = *std::min_element(distances.begin(), distances.end());
  double nearest = samples.front(), least = distances.front();
  const auto search = [&](double guess, double low, double high) {
    const double foot = VyrFindFoot(curve, point, guess, low, high);
    curve(foot, 0, at);
    const double distance = at.point.DistanceTo(point);
    // The strict comparison keeps the earlier place when two are equally near.
    if (distance < least) least = distance, nearest = foot;
  };
  const std::size_t last = samples.size() - 1;
  for (std::size_t i = 0; i <= last; ++i) {
    const std::size_t before = i > 0 ? i - 1 : i, after = std::min(i + 1, last);
    const bool isLeast = distances[before] >= distances[i] && distances[after] >= distances[i];
    if (!std::binary_search(knots.begin(), knots.end(), samples[i])) {
      // The neighbours bracket the minimum, so the search cannot wander off to another one.
      if (isLeast) search(samples[i], samples[before], samples[after]);
      continue;
    }
    // At a knot the curve may have a corner: each side is searched by itself, from a place beside it. Also when the
    // other side comes nearer, as far as the way to the next sample can make up for that.
    constexpr double kBeside = 1e-6, kMostBent = 1.5;
    for (const std::size_t next : {before, after}) {
      const bool canBeNearest =
          distances[next] >= distances[i] && distances[i] - kMostBent * places[i].DistanceTo(places[next]) <= closest;
      // At either end of the range one neighbour is the sample itself, and that side does not
      // exist.
      if (next == i || !(isLeast || canBeNearest)) continue;
      search(std::lerp(samples[i], samples[next], kBeside), std::min(samples[i], samples[next]),
             std::max(samples[i], samples[next]));
    }
  }
  return nearest;
}

double VyrFindNearest(const VyrCurve& curve, const VyrMathPoint& point, double low, double high) {
  if (!curve.IsStraight()) return VyrFindNearest(VyrGetEvaluator(curve), point, VyrGetKnots(curve, low, high));
  VyrCrvEvalLocal start, end;
  curve.EvalAt(low, 1, start);
  curve.EvalAt(high, 0, end);
  // What stands at an end is there, not a rounding beside it.
  const double past = (point - start.point) * start.d1, ahead = (end.point - point) * start.d1;
  // Also catches a start without speed, where the division below would fail.
  if (!(past > 0)) return low;
  // With low 2, speed 2 and the point 6 along the line, past is 12 and the result 2 + 12 / 4 = 5.
  return ahead > 0 ? std::min(low + past / start.d1.SquareNorm(), high) : high;
}

double VyrFindNearest(const VyrCurve& curve, const VyrMathPoint& point, const VyrCrvLimits& limits) {
  return VyrFindNearest(curve, point, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
}

VyrCurveEvaluator VyrGetEvaluator(const VyrCurve& curve) {
  // The evaluator refers to the curve and must not outlive it.
  return [&curve](double t, int order, VyrCrvEvalLocal& result) { curve.EvalAt(t, order, result); };
}

std::vector<double> VyrGetKnots(const VyrCurve& curve, double low, double high) {
  std::vector<double> knots{low};
  curve.GetKnots(low, high, knots);
  // A range of no length keeps a single knot, which yields a single sample.
  if (high > low) knots.push_back(high);
  return knots;
}
