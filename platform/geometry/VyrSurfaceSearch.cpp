#include "VyrSurfaceSearch.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VyrError.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

struct Place {
  double at[2];
  double squareDistance;
};

// The domain of the search; closed directions have no border.
struct Domain {
  double low[2], high[2];
  bool isClosed[2];

  double Clamp(int direction, double t) const {
    if (!isClosed[direction]) return std::clamp(t, low[direction], high[direction]);
    const double period = high[direction] - low[direction];
    return t - period * std::floor((t - low[direction]) / period);
  }
  // Leaves the domain there when it goes on that way. Shortened steps end beside the border, not on it.
  bool IsHeld(int direction, double t, double step) const {
    const double room = 1e-12 * (high[direction] - low[direction]);
    return !isClosed[direction] &&
           ((t <= low[direction] + room && step < 0) || (t >= high[direction] - room && step > 0));
  }
};

// Ends and breaks, with a few places between each pair.
std::vector<double> GetGridLines(const VyrSurface& surface, const Domain& domain, int direction) {
  std::vector<double> breaks{domain.low[direction]};
  surface.GetBreaks(direction + 1, domain.low[direction], domain.high[direction], breaks);
  breaks.push_back(domain.high[direction]);
  const int spans = static_cast<int>(breaks.size()) - 1, between = std::max(2, 8 / spans);
  std::vector<double> lines;
  for (int i = 0; i < spans; ++i) {
    for (int k = 0; k < between; ++k) lines.push_back(std::lerp(breaks[i], breaks[i + 1], double(k) / between));
  }
  lines.push_back(domain.high[direction]);
  return lines;
}

// The places of the grid that are nearer than all their neighbours, nearest first.
std::vector<Place> GetStarts(const VyrSurface& surface, const Domain& domain, const VyrMathPoint& point) {
  const std::vector<double> us = GetGridLines(surface, domain, 0), vs = GetGridLines(surface, domain, 1);
  const int countU = static_cast<int>(us.size()), countV = static_cast<int>(vs.size());
  std::vector<double> distances(us.size() * vs.size());
  VyrSurDerivatives d;
  for (int j = 0; j < countV; ++j) {
    for (int i = 0; i < countU; ++i) {
      surface.EvalAt(us[i], vs[j], 0, d);
      distances[j * countU + i] = d.GetPoint().SquareDistanceTo(point);
    }
  }
  std::vector<Place> starts;
  for (int j = 0; j < countV; ++j) {
    for (int i = 0; i < countU; ++i) {
      const double here = distances[j * countU + i];
      bool isNearest = true;
      for (int l = std::max(j - 1, 0); l <= std::min(j + 1, countV - 1); ++l) {
        for (int k = std::max(i - 1, 0); k <= std::min(i + 1, countU - 1); ++k) {
          isNearest = isNearest && here <= distances[l * countU + k];
        }
      }
      if (isNearest) starts.push_back({{us[i], vs[j]}, here});
    }
  }
  std::stable_sort(starts.begin(), starts.end(),
                   [](const Place& a, const Place& b) { return a.squareDistance < b.squareDistance; });
  return starts;
}

// Newton step for the squared distance; where its second derivatives do not lead downhill, that of the tangent plane.
void GetStep(const VyrSurDerivatives& d, const VyrMathVector& gap, const bool held[2], double step[2]) {
  const double gradient[2] = {gap * d(1, 0), gap * d(0, 1)};
  const double tangent[3] = {d(1, 0) * d(1, 0), d(1, 0) * d(0, 1), d(0, 1) * d(0, 1)};
  const double bend[3] = {gap * d(2, 0), gap * d(1, 1), gap * d(0, 2)};
  step[0] = step[1] = 0;
  for (const double share : {1.0, 0.0}) {
    const double uu = tangent[0] + share * bend[0], uv = tangent[1] + share * bend[1];
    const double vv = tangent[2] + share * bend[2];
    if (held[0] || held[1]) {
      const int free = held[0] ? 1 : 0;
      const double second = free ? vv : uu;
      if (held[free]) return;
      if (!(second > 1e-6 * tangent[2 * free]) || !(second > 0)) continue;
      step[free] = -gradient[free] / second;
      return;
    }
    const double determinant = uu * vv - uv * uv;
    if (!(uu + vv > 0) || !(determinant > 1e-12 * tangent[0] * tangent[2]) || !(determinant > 0)) continue;
    step[0] = (uv * gradient[1] - vv * gradient[0]) / determinant;
    step[1] = (uv * gradient[0] - uu * gradient[1]) / determinant;
    return;
  }
  // Only one direction has an extent: a pole.
  const int longer = tangent[0] > tangent[2] ? 0 : 1;
  if (tangent[2 * longer] > 0) step[longer] = -gradient[longer] / tangent[2 * longer];
}

bool Refine(const VyrSurface& surface, const Domain& domain, const VyrMathPoint& point, Place& place) {
  constexpr int kMaxSteps = 60;
  const double small = 0.1 * surface.GetTolerance().GetSmallLength();
  double lastMove = 0;
  VyrSurDerivatives d;
  surface.EvalAt(place.at[0], place.at[1], 2, d);
  for (int i = 0; i < kMaxSteps; ++i) {
    const VyrMathVector gap = d.GetPoint() - point;
    const double gradient[2] = {gap * d(1, 0), gap * d(0, 1)};
    bool held[2];
    for (int k : {0, 1}) {
      const double extent = (k == 0 ? d(1, 0) : d(0, 1)).Norm() * (domain.high[k] - domain.low[k]);
      held[k] = extent <= small || domain.IsHeld(k, place.at[k], -gradient[k]);
    }
    double step[2];
    GetStep(d, gap, held, step);
    const VyrMathVector move = d(1, 0) * step[0] + d(0, 1) * step[1];
    lastMove = move.Norm();
    if (lastMove <= small) return true;

    // Shorter and shorter until the point comes nearer; when it never does, rounding hides the rest of the way.
    Place next;
    for (double share = 1;; share /= 4) {
      if (share < 1e-8) return move.Norm() <= surface.GetTolerance().GetLengthTolerance();
      for (int k : {0, 1}) next.at[k] = domain.Clamp(k, place.at[k] + share * step[k]);
      surface.EvalAt(next.at[0], next.at[1], 2, d);
      next.squareDistance = d.GetPoint().SquareDistanceTo(point);
      if (next.squareDistance <= place.squareDistance) break;
    }
    if (next.at[0] == place.at[0] && next.at[1] == place.at[1]) return true;
    place = next;
  }
  // Beside a pole the way is long in the parameters and next to nothing in space.
  return lastMove <= surface.GetTolerance().GetLengthTolerance();
}

}  // namespace

bool VyrSearchFoot(const VyrSurface& surface, const VyrSurLimits& limits, const VyrMathPoint& point, double& u,
                   double& v) try {
  constexpr int kMaxStarts = 4;
  Domain domain;
  limits.GetExtremities(domain.low[0], domain.low[1], domain.high[0], domain.high[1]);
  for (int k : {0, 1}) {
    const double period = surface.GetPeriod(k + 1);
    domain.isClosed[k] = period > 0 && domain.high[k] - domain.low[k] >= period * (1 - 1e-12);
  }
  std::vector<Place> starts = GetStarts(surface, domain, point);
  if (starts.size() > kMaxStarts) starts.resize(kMaxStarts);
  const Place* best = nullptr;
  for (Place& start : starts) {
    if (Refine(surface, domain, point, start) && (!best || start.squareDistance < best->squareDistance)) best = &start;
  }
  if (!best) return false;
  u = best->at[0];
  v = best->at[1];
  return true;
} catch (const VyrError&) {
  return false;
}
