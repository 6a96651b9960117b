/*
 * Finds the least and greatest principal curvature of a surface within limits, where they occur,
 * and the places where the surface folds. A grid that includes all breaks is evaluated first, and
 * each place is compared with its neighbours to detect folds. The best two places of the grid then
 * start a climb that refines them. If no place of the grid has a usable normal, only the folds are
 * filled in.
 */
#include "VyrCurvatureRange.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VyrMathConstants.h"
#include "VyrSurface.h"

namespace {

constexpr int kSteps = 8;  // between two breaks

struct Bending {
  VyrMathVector area;  // Su x Sv
  double least, greatest;
};

// Nothing where the parameters do not tell a normal.
std::optional<Bending> GetBending(const VyrSurface& surface, const VyrMathPoint2D& at) {
  VyrSurDerivatives d;
  surface.EvalAt(at.GetX(), at.GetY(), 2, d);
  Bending bending{d(1, 0) ^ d(0, 1), 0, 0};
  VyrMathVector normal = bending.area;
  const double e = d(1, 0) * d(1, 0), f = d(1, 0) * d(0, 1), g = d(0, 1) * d(0, 1);
  // The cross product grows with the square of the tangents, as e + g does, so the test does not
  // depend on the size of the surface.
  if (normal.Normalize() <= VyrMathh2 * (e + g)) return {};
  const double l = normal * d(2, 0), m = normal * d(1, 1), n = normal * d(0, 2), area = e * g - f * f;
  const double mean = (e * n - 2 * f * m + g * l) / (2 * area), product = (l * n - m * m) / area;
  // Principal curvatures are mean -/+ spread. A cylinder of radius 2 has mean 0.25 and product 0,
  // up to the sign of the normal, which gives 0 and 0.5. On a sphere both are equal, and rounding
  // could make the difference slightly negative, hence the max before the root.
  const double spread = std::sqrt(std::max(0.0, mean * mean - product));
  bending.least = mean - spread;
  bending.greatest = mean + spread;
  return bending;
}

// The lines of a grid: all breaks, and steps between them.
std::vector<double> GetLines(const VyrSurface& surface, int direction, double low, double high) {
  std::vector<double> breaks{low}, lines;
  surface.GetBreaks(direction, low, high, breaks);
  breaks.push_back(high);
  for (std::size_t i = 0; i + 1 < breaks.size(); ++i) {
    // Each span leaves out its own end, which the next span or the final push adds. Without breaks
    // this gives 9 lines, with one inner break 17.
    for (int k = 0; k < kSteps; ++k) lines.push_back(std::lerp(breaks[i], breaks[i + 1], double(k) / kSteps));
  }
  lines.push_back(high);
  return lines;
}

// Walks uphill from a place of the grid, with steps that get shorter.
template <class Measure>
VyrMathPoint2D Climb(VyrMathPoint2D at, VyrMathVector2D step, const VyrMathPoint2D& low, const VyrMathPoint2D& high,
                     Measure measure) {
  constexpr int kHalvings = 20;
  double best = measure(at);
  // Only a halving counts as a turn. Moves at the same step size are not limited, but each must
  // strictly raise `best`.
  for (int halving = 0; halving < kHalvings;) {
    VyrMathPoint2D next = at;
    for (int i = 0; i < 9; ++i) {
      // The nine places around `at`, itself included: i = 5 gives (+1, 0). Clamping keeps them
      // within the limits.
      const VyrMathPoint2D place(std::clamp(at.GetX() + (i % 3 - 1) * step.GetX(), low.GetX(), high.GetX()),
                                 std::clamp(at.GetY() + (i / 3 - 1) * step.GetY(), low.GetY(), high.GetY()));
      const double value = measure(place);
      if (value > best) best = value, next = place;
    }
    if (next == at) {
      step = step * 0.5;
      ++halving;
    }
    at = next;
  }
  return at;
}

}  // namespace

VyrCurvatureRange VyrFindCurvatureRange(const VyrSurface& surface, const VyrSurLimits& limits) {
  VyrCurvatureRange range;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const std::vector<double> us = GetLines(surface, 1, low[0], high[0]), vs = GetLines(surface, 2, low[1], high[1]);
  bool isFirst = true;
  // The last bending found in each column, so a place without a normal does not break the
  // comparison across it.
  std::vector<std::optional<Bending>> before(us.size());
  for (const double v : vs) {
    std::optional<Bending> beside;
    for (std::size_t i = 0; i < us.size(); ++i) {
      const VyrMathPoint2D at(us[i], v);
      const std::optional<Bending> here = GetBending(surface, at);
      VyrMathVector normal;
      // Derivatives can vanish where the surface still has a normal, so only a failure of both
      // counts as a fold.
      if (!here && !surface.EvalNormal({us[i], v, &surface}, normal)) range.folds.push_back(at);
      for (const std::optional<Bending>& neighbour : {beside, before[i]}) {
        // Neighbouring normals never turn by more than a right angle, unless the surface folds between them.
        if (here && neighbour && here->area * neighbour->area < 0) range.folds.push_back(at);
      }
      if (!here) continue;
      beside = before[i] = here;
      if (isFirst || here->least < range.least) range.least = here->least, range.atLeast = at;
      if (isFirst || here->greatest > range.greatest) range.greatest = here->greatest, range.atGreatest = at;
      isFirst = false;
    }
  }
  if (isFirst) return range;
  const VyrMathPoint2D lowest(low[0], low[1]), highest(high[0], high[1]);
  const VyrMathVector2D step((high[0] - low[0]) / static_cast<double>(us.size()),
                             (high[1] - low[1]) / static_cast<double>(vs.size()));
  const auto measure = [&](double sense) {
    return [&surface, sense](const VyrMathPoint2D& at) {
      const std::optional<Bending> here = GetBending(surface, at);
      // The least curvature is negated so that the same uphill walk finds it. Places without a
      // normal are lower than all others and are never moved to.
      return !here ? -VyrMathInfinite : sense > 0 ? here->greatest : -here->least;
    };
  };
  range.atGreatest = Climb(range.atGreatest, step, lowest, highest, measure(1));
  range.atLeast = Climb(range.atLeast, step, lowest, highest, measure(-1));
  // The climb starts where the grid found a bending and moves only to greater values, so there is
  // a bending here to read.
  range.greatest = GetBending(surface, range.atGreatest)->greatest;
  range.least = GetBending(surface, range.atLeast)->least;
  return range;
}
