#include "VyrSurfaceSearch.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <queue>
#include <vector>

#include "VyrError.h"
#include "VyrMathBox.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrRevolutionSurface.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

struct Place {
  double at[2];
  double squareDistance;
  double nearest = 0;  // the surface around it hardly comes nearer than this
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

// The grid over the domain, evaluated where it is looked at.
class Grid {
public:
  Grid(const VyrSurface& surface, const Domain& domain, const VyrMathPoint& point)
      : surface_(surface),
        point_(point),
        lines_{GetGridLines(surface, domain, 0), GetGridLines(surface, domain, 1)},
        points_(lines_[0].size() * lines_[1].size()),
        isKnown_(points_.size(), false) {}

  int GetNbCells(int direction) const { return static_cast<int>(lines_[direction].size()) - 1; }
  const VyrMathPoint& GetPoint(int i, int j) {
    const std::size_t index = i + j * lines_[0].size();
    if (!isKnown_[index]) {
      VyrSurDerivatives d;
      surface_.EvalAt(lines_[0][i], lines_[1][j], 0, d);
      points_[index] = d.GetPoint();
      isKnown_[index] = true;
    }
    return points_[index];
  }
  Place GetPlace(int i, int j) { return {{lines_[0][i], lines_[1][j]}, GetPoint(i, j).SquareDistanceTo(point_)}; }

private:
  const VyrSurface& surface_;
  const VyrMathPoint& point_;
  std::vector<double> lines_[2];
  std::vector<VyrMathPoint> points_;
  std::vector<bool> isKnown_;
};

// A block of grid cells, with an estimate of how near the surface comes to the point in it.
struct Block {
  int low[2], high[2];
  double nearest;
  Place place;  // the nearest one looked at

  bool IsCell() const { return high[0] - low[0] == 1 && high[1] - low[1] == 1; }
  bool IsBeside(const Block& other) const {
    return std::abs(low[0] - other.low[0]) <= 1 && std::abs(low[1] - other.low[1]) <= 1;
  }
  bool operator<(const Block& other) const { return nearest > other.nearest; }  // the nearest first in a queue
};

Block MakeBlock(Grid& grid, const VyrMathPoint& point, int lowU, int highU, int lowV, int highV) {
  constexpr double kBulge = 1.5;
  const int u = (lowU + highU) / 2, v = (lowV + highV) / 2;
  const VyrMathPoint middle = grid.GetPoint(u, v);
  Block block{{lowU, lowV}, {highU, highV}, 0, grid.GetPlace(u, v)};
  double reach = 0;
  for (const int i : {lowU, highU}) {
    for (const int j : {lowV, highV}) {
      const Place corner = grid.GetPlace(i, j);
      if (corner.squareDistance < block.place.squareDistance) block.place = corner;
      reach = std::max(reach, middle.DistanceTo(grid.GetPoint(i, j)));
    }
  }
  block.nearest = middle.DistanceTo(point) - kBulge * reach;
  return block;
}

// Nearest places of the grid, apart from each other, nearest first. Blocks that cannot come nearer than what is known
// are never looked into.
std::vector<Place> GetStarts(const VyrSurface& surface, const Domain& domain, const VyrMathPoint& point) {
  constexpr int kBlocks = 4, kMaxStarts = 4;
  Grid grid(surface, domain, point);
  std::priority_queue<Block> open;
  double nearest = std::numeric_limits<double>::infinity();
  // Cuts a part of the grid into blocks of so many cells.
  const auto cut = [&](const int low[2], const int high[2], const int steps[2]) {
    for (int i = low[0]; i < high[0]; i += steps[0]) {
      for (int j = low[1]; j < high[1]; j += steps[1]) {
        open.push(MakeBlock(grid, point, i, std::min(i + steps[0], high[0]), j, std::min(j + steps[1], high[1])));
        nearest = std::min(nearest, std::sqrt(open.top().place.squareDistance));
      }
    }
  };
  const int first[2] = {0, 0}, last[2] = {grid.GetNbCells(0), grid.GetNbCells(1)};
  const int coarse[2] = {std::max(1, last[0] / kBlocks), std::max(1, last[1] / kBlocks)};
  cut(first, last, coarse);
  std::vector<Block> cells;
  while (!open.empty() && open.top().nearest <= nearest) {
    const Block block = open.top();
    open.pop();
    if (block.IsCell()) {
      cells.push_back(block);
      continue;
    }
    const int half[2] = {(block.high[0] - block.low[0] + 1) / 2, (block.high[1] - block.low[1] + 1) / 2};
    cut(block.low, block.high, half);
  }

  std::stable_sort(cells.begin(), cells.end(),
                   [](const Block& a, const Block& b) { return a.place.squareDistance < b.place.squareDistance; });
  std::vector<Block> chosen;
  for (const Block& cell : cells) {
    const auto isBeside = [&](const Block& other) { return cell.IsBeside(other); };
    if (std::none_of(chosen.begin(), chosen.end(), isBeside)) chosen.push_back(cell);
    if (chosen.size() == kMaxStarts) break;
  }
  std::vector<Place> starts;
  for (const Block& cell : chosen) {
    starts.push_back(cell.place);
    starts.back().nearest = cell.nearest;
  }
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

// A pole is left in the direction that leads nearer, which depends on the parameter that says nothing there.
void LeavePole(const VyrSurface& surface, const Domain& domain, const VyrMathPoint& point, Place& place) {
  constexpr int kDirections = 12;
  const double small = surface.GetTolerance().GetSmallLength();
  VyrSurDerivatives d;
  surface.EvalAt(place.at[0], place.at[1], 1, d);
  if (d(1, 0).Norm() > small && d(0, 1).Norm() > small) return;
  const int idle = d(1, 0).Norm() <= small ? 0 : 1;
  Place trial = place;
  double steepest = 0;
  for (int i = 0; i <= kDirections; ++i) {
    double at[2] = {place.at[0], place.at[1]};
    at[idle] = std::lerp(domain.low[idle], domain.high[idle], double(i) / kDirections);
    surface.EvalAt(at[0], at[1], 1, d);
    const VyrMathVector& away = idle == 0 ? d(0, 1) : d(1, 0);
    const double slope = away * (point - d.GetPoint()) / away.Norm();
    if (!(std::abs(slope) > steepest) || domain.IsHeld(1 - idle, at[1 - idle], slope)) continue;
    steepest = std::abs(slope);
    trial.at[idle] = at[idle];
    trial.at[1 - idle] = domain.Clamp(1 - idle, at[1 - idle] + slope / away.Norm());
  }
  if (steepest <= small) return;
  surface.EvalAt(trial.at[0], trial.at[1], 0, d);
  trial.squareDistance = d.GetPoint().SquareDistanceTo(point);
  if (Refine(surface, domain, point, trial) && trial.squareDistance < place.squareDistance) place = trial;
}

// False when no way converges.
bool Search(const VyrSurface& surface, const Domain& domain, const VyrMathPoint& point, Place& best) {
  std::vector<Place> starts = GetStarts(surface, domain, point);
  // On a crease the derivatives are those of one side: the way may lead to the other.
  for (int k : {0, 1}) {
    std::vector<double> breaks;
    surface.GetBreaks(k + 1, domain.low[k], domain.high[k], breaks);
    const double beside = 1e-9 * (domain.high[k] - domain.low[k]);
    for (std::size_t i = 0, count = starts.size(); i < count; ++i) {
      if (std::find(breaks.begin(), breaks.end(), starts[i].at[k]) == breaks.end()) continue;
      starts.push_back(starts[i]);
      starts[i].at[k] -= beside;
      starts.back().at[k] += beside;
    }
  }
  bool isFound = false;
  for (Place& start : starts) {
    if (isFound && start.nearest > std::sqrt(best.squareDistance)) continue;
    if (!Refine(surface, domain, point, start) || (isFound && start.squareDistance >= best.squareDistance)) continue;
    isFound = true;
    best = start;
  }
  return isFound;
}

// Whether the surface bends at a knot line, or at its seam when that is the end of the domain. Round splines have such
// lines, too, and are smooth there.
bool IsCreased(const VyrSurface& surface, const Domain& domain, int direction, double knot) {
  constexpr int kPlaces = 4;
  constexpr double kBeside = 1e-9, kSmooth = 0.01;
  const double beside = kBeside * (domain.high[direction] - domain.low[direction]);
  const double behind = knot < domain.high[direction] ? knot : domain.low[direction];
  const int across = 1 - direction;
  for (int i = 0; i <= kPlaces; ++i) {
    double at[2];
    at[across] = std::lerp(domain.low[across], domain.high[across], double(i) / kPlaces);
    VyrMathVector along[2];
    for (const int side : {0, 1}) {
      at[direction] = side == 0 ? knot - beside : behind + beside;
      VyrSurDerivatives d;
      surface.EvalAt(at[0], at[1], 1, d);
      along[side] = direction == 0 ? d(1, 0) : d(0, 1);
    }
    if (along[0].GetAngleTo(along[1]) > kSmooth) return true;
  }
  return false;
}

// The domain's ends and the creases between them, of a spline or of what a spline sweeps. Empty when there are none,
// and none at the seam either.
std::vector<double> GetCreases(const VyrSurface& surface, const Domain& domain, int direction) {
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  int degree = 0;
  if (const auto* const spline = dynamic_cast<const VyrNurbsSurface*>(&surface)) {
    spline->GetKnots(direction + 1, knots, multiplicities);
    degree = spline->GetDegree(direction + 1);
  } else if (const auto* const swept = dynamic_cast<const VyrSweptSurface*>(&surface)) {
    const auto* const profile = dynamic_cast<const VyrNurbsCurve*>(swept->GetProfile());
    const int along = surface.IsATypeOf(VyrRevolutionSurface::kTypeId) ? 1 : 0;
    if (profile && direction == along) {
      profile->GetBasis().GetKnots(knots, multiplicities);
      degree = profile->GetBasis().GetDegree();
    }
  }
  std::vector<double> creases{domain.low[direction]};
  for (int i = 1; i <= knots.Size(); ++i) {
    const bool isInside = knots[i] > domain.low[direction] && knots[i] < domain.high[direction];
    if (!isInside || multiplicities[i] < degree) continue;
    if (IsCreased(surface, domain, direction, knots[i])) creases.push_back(knots[i]);
  }
  creases.push_back(domain.high[direction]);
  const auto isSeamCreased = [&] {
    return degree > 0 && domain.isClosed[direction] && IsCreased(surface, domain, direction, domain.high[direction]);
  };
  return creases.size() > 2 || isSeamCreased() ? creases : std::vector<double>();
}

// A way that is followed by derivatives does not find round a sharp crease: each patch between creases that may come
// nearer than what is known is searched by itself.
bool SearchPatches(const VyrSurface& surface, const Domain& whole, const VyrMathPoint& point, bool isFound,
                   Place& best) {
  const std::vector<double> lines[2] = {GetCreases(surface, whole, 0), GetCreases(surface, whole, 1)};
  if (lines[0].empty() && lines[1].empty()) return isFound;
  for (std::size_t i = 1; i < std::max<std::size_t>(lines[0].size(), 2); ++i) {
    for (std::size_t j = 1; j < std::max<std::size_t>(lines[1].size(), 2); ++j) {
      Domain patch = whole;
      const std::size_t number[2] = {i, j};
      for (int k : {0, 1}) {
        if (lines[k].empty()) continue;
        patch.isClosed[k] = false;
        patch.low[k] = lines[k][number[k] - 1];
        patch.high[k] = lines[k][number[k]];
        // At its end a patch would have the derivatives of the next one.
        patch.high[k] -= 1e-12 * (patch.high[k] - patch.low[k]);
      }
      VyrMathBox box;
      const VyrSurLimits part({patch.low[0], patch.low[1], &surface}, {patch.high[0], patch.high[1], &surface});
      if (isFound && surface.GetBoundingBox(box, &part) && box.SquareDistanceTo(point) > best.squareDistance) continue;
      Place found;
      if (!Search(surface, patch, point, found) || (isFound && found.squareDistance >= best.squareDistance)) continue;
      isFound = true;
      best = found;
    }
  }
  return isFound;
}

}  // namespace

bool VyrSearchFoot(const VyrSurface& surface, const VyrSurLimits& limits, const VyrMathPoint& point, double& u,
                   double& v) try {
  Domain domain;
  limits.GetExtremities(domain.low[0], domain.low[1], domain.high[0], domain.high[1]);
  for (int k : {0, 1}) {
    const double period = surface.GetPeriod(k + 1);
    domain.isClosed[k] = period > 0 && domain.high[k] - domain.low[k] >= period * (1 - 1e-12);
  }
  Place best;
  bool isFound = Search(surface, domain, point, best);
  if (!isFound || std::sqrt(best.squareDistance) > surface.GetTolerance().GetLengthTolerance()) {
    isFound = SearchPatches(surface, domain, point, isFound, best);
  }
  if (!isFound) return false;
  LeavePole(surface, domain, point, best);
  u = best.at[0];
  v = best.at[1];
  return true;
} catch (const VyrError&) {
  return false;
}
