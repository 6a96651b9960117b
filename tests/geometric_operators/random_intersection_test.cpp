#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrKroContainer.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"

namespace {

constexpr double kSize = 100;

// A height over [0, size]², with u and v the coordinates x and y.
VyrNurbsSurface* MakeHeights(VyrGeoFactory& factory, int spans, double roughness, std::mt19937& random) {
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  for (int i = 0; i <= spans; ++i) {
    knots.Append(kSize * i / spans);
    multiplicities.Append(i == 0 || i == spans ? 4 : 1);
  }
  const auto place = [&](int i) {
    double sum = 0;
    for (int k = i - 2; k <= i; ++k) sum += std::min(std::max(k, 0), spans);
    return kSize * sum / (3 * spans);
  };
  std::uniform_real_distribution<double> height(-roughness, roughness);
  std::vector<VyrMathPoint> poles;
  for (int j = 0; j < spans + 3; ++j) {
    for (int i = 0; i < spans + 3; ++i) poles.push_back({place(i), place(j), height(random)});
  }
  return factory.CreateNurbsSurface(3, knots, multiplicities, 3, knots, multiplicities, poles);
}

// Zero lines of the difference of two heights on a fine grid: their number and length in the plane.
struct ZeroLines {
  int count = 0;
  double length = 0;

  ZeroLines(const VyrSurface& a, const VyrSurface& b, int cells) {
    const int side = cells + 1;
    std::vector<double> values(side * side);
    for (int j = 0; j < side; ++j) {
      for (int i = 0; i < side; ++i) {
        const VyrSurParam at(kSize * i / cells, kSize * j / cells);
        values[j * side + i] = a.EvalPoint(at).GetZ() - b.EvalPoint(at).GetZ();
      }
    }
    // Cells that the lines run through hang together over the sides that they cross.
    std::vector<int> group(cells * cells);
    std::iota(group.begin(), group.end(), 0);
    const std::function<int(int)> find = [&](int i) { return group[i] == i ? i : group[i] = find(group[i]); };
    std::vector<bool> crossed(cells * cells, false);
    for (int j = 0; j < cells; ++j) {
      for (int i = 0; i < cells; ++i) {
        const double corners[4] = {values[j * side + i], values[j * side + i + 1], values[(j + 1) * side + i + 1],
                                   values[(j + 1) * side + i]};
        std::vector<std::pair<double, double>> places;
        for (int k = 0; k < 4; ++k) {
          const double from = corners[k], to = corners[(k + 1) % 4];
          if ((from < 0) == (to < 0)) continue;
          const double ratio = from / (from - to);
          const double x[4] = {ratio, 1, 1 - ratio, 0}, y[4] = {0, ratio, 1, 1 - ratio};
          places.push_back({x[k], y[k]});
          const int neighbour[4] = {j > 0 ? -cells : 0, i + 1 < cells ? 1 : 0, j + 1 < cells ? cells : 0,
                                    i > 0 ? -1 : 0};
          if (neighbour[k] < 0) group[find(j * cells + i)] = find(j * cells + i + neighbour[k]);
        }
        crossed[j * cells + i] = !places.empty();
        for (std::size_t k = 0; k + 1 < places.size(); k += 2) {
          length += std::hypot(places[k].first - places[k + 1].first, places[k].second - places[k + 1].second) * kSize /
                    cells;
        }
      }
    }
    for (int i = 0; i < cells * cells; ++i) count += crossed[i] && find(i) == i;
  }
};

double GetFlatLength(const VyrPCurve& curve) {
  constexpr int kSteps = 400;
  VyrSurParam last = curve.EvalSurParam(curve.GetLimits().GetLow());
  double length = 0;
  for (int i = 1; i <= kSteps; ++i) {
    VyrCrvParam t;
    t.SetParam(double(i) / kSteps, curve.GetLimits());
    const VyrSurParam at = curve.EvalSurParam(t);
    length += at.DistanceTo(last);
    last = at;
  }
  return length;
}

TEST(RandomIntersection, EveryBranchOfRoughSurfacesIsFoundOnce) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  constexpr int kPairs = 20;
  for (int seed = 0; seed < kPairs; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    VyrSurface* const a = MakeHeights(*factory, 1 + seed % 7, 10, random);
    VyrSurface* const b = MakeHeights(*factory, 1 + seed % 3, 3, random);
    const ZeroLines expected(*a, *b, 250);
    VyrIntersectionSurSurGen operation(factory, nullptr, a, b);
    double length = 0;
    operation.BeginningCurve();
    while (operation.NextCurve()) length += GetFlatLength(*operation.GetEdgeCurve()->GetPCurve(a));
    EXPECT_EQ(operation.GetNumberOfCurves(), expected.count);
    EXPECT_NEAR(length, expected.length, 0.005 * expected.length);
  }
  VyrCloseKroContainer(factory);
}

}  // namespace
