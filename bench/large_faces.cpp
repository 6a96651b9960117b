// A comb of n teeth, one flat face: four times the teeth must cost at most six times the time. The comb is checked,
// swept, cut across its teeth, and a line is laid down across them.
#include <benchmark/benchmark.h>

#include <memory>

#include "HybridFactories.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrGeoFactory.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrKroContainer.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrTopData.h"

namespace {

VyrBody* MakeComb(VyrGeoFactory& factory, int teeth) {
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  std::vector<VyrSurParam> corners{{0, 0}, {2. * teeth, 0}};
  for (double u = 2 * teeth; u > 0; u -= 2) {
    corners.insert(corners.end(), {{u, 1}, {u - 1, 1}, {u - 1, 3}, {u - 2, 3}});
  }
  PatchBody parts(factory);
  parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
  return parts.MakeShell();
}

template <class Run>
void Measure(benchmark::State& state, Run run) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const comb = MakeComb(*factory, static_cast<int>(state.range(0)));
  VyrTopData data;
  for (auto _ : state) run(factory, &data, comb, 2. * state.range(0) + 1);
  VyrCloseKroContainer(factory);
}

void CheckComb(benchmark::State& state) {
  Measure(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* comb, double) {
    VyrCheckerBody(factory, data, comb, nullptr).Run();
  });
}
void SweepComb(benchmark::State& state) {
  Measure(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* comb, double) {
    VyrPrismBasic prism(factory, data, comb, {0, 0, 1}, 0, 5);
    prism.SetSurfacicResult(0);
    prism.Run();
  });
}
void SplitComb(benchmark::State& state) {
  Measure(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* comb, double length) {
    VyrBody* const wall = MakeSheet(*factory, {-1, 2, -1}, {length + 1, 0, 0}, {0, 0, 2});
    const std::unique_ptr<VyrHybSplit> split(
        VyrCreateTopSplitShell(factory, data, comb, wall, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    split->Run();
  });
}
void LayLineOnComb(benchmark::State& state) {
  Measure(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* comb, double length) {
    VyrBody* const line = MakePolyline(*factory, {{-1, 2, 0}, {length, 2, 0}});
    const std::unique_ptr<VyrHybProject> lay(VyrCreateTopPoseSur(factory, data, line, comb));
    lay->Run();
  });
}

BENCHMARK(CheckComb)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(SweepComb)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(SplitComb)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(LayLineOnComb)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
