// Points, and bodies of triangles, made and removed again: the time grows with their number.
#include <benchmark/benchmark.h>

#include <cmath>

#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"

namespace {

void PointsMadeAndRemoved(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int count = static_cast<int>(state.range(0));
  // Sized before the timed loop, so that growing this vector is not measured.
  std::vector<VyrGeometry*> points(count);
  for (auto _ : state) {
    const VyrKroRunScope run;
    for (int i = 0; i < count; ++i) points[i] = factory->CreateCartesianPoint(VyrMathPoint(i, 0, 0));
    for (VyrGeometry* point : points) factory->Remove(point);
  }
  VyrCloseKroContainer(factory);
}

// A wavy sheet of triangles.
void PolyhedralBodyMadeAndRemoved(benchmark::State& state) {
  const int size = static_cast<int>(state.range(0));
  std::vector<VyrMathPoint> points;
  std::vector<std::vector<int>> triangles;
  for (int i = 0; i < (size + 1) * (size + 1); ++i) {
    // Points run row by row, size + 1 to a row, and next is the neighbour of i in the following
    // row. With size 22, i = 24 gives x = 1, y = 1 and next = 47: its square becomes the triangles
    // 24, 25, 48 and 24, 48, 47.
    const int x = i % (size + 1), y = i / (size + 1), next = i + size + 1;
    points.emplace_back(x, y, std::sin(0.5 * x) * std::cos(0.3 * y));
    // The last column and row start no square; without this, triangles would wrap into the next
    // row or name points past the end.
    if (x == size || y == size) continue;
    triangles.push_back({i, i + 1, next + 1});
    triangles.push_back({i, next + 1, next});
  }
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  for (auto _ : state) {
    const VyrKroRunScope run;
    factory->Remove(factory->CreatePolyBody(points, triangles));
  }
  state.counters["triangles"] = static_cast<double>(triangles.size());
  VyrCloseKroContainer(factory);
}

BENCHMARK(PointsMadeAndRemoved)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);
// Two triangles for each square give 968, 10,082 and 100,352, about ten times more at each step.
BENCHMARK(PolyhedralBodyMadeAndRemoved)->Arg(22)->Arg(71)->Arg(224)->Unit(benchmark::kMillisecond);

}  // namespace
