#include <benchmark/benchmark.h>

#include "VyrCartesianPoint.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"

namespace {

void PointsMadeAndRemoved(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int count = static_cast<int>(state.range(0));
  std::vector<VyrGeometry*> points(count);
  for (auto _ : state) {
    const VyrKroRunScope run;
    for (int i = 0; i < count; ++i) points[i] = factory->CreateCartesianPoint(VyrMathPoint(i, 0, 0));
    for (VyrGeometry* point : points) factory->Remove(point);
  }
  VyrCloseKroContainer(factory);
}

BENCHMARK(PointsMadeAndRemoved)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);

}  // namespace
