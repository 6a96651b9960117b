// Intersects shells of n by n wavy faces with a plane through all of them: the section crosses about n faces, and the
// time must follow its length, not the number of faces.
#include <benchmark/benchmark.h>

#include <memory>

#include "HybridFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrNurbsSurface.h"
#include "VyrTopData.h"

namespace {

void Section(benchmark::State& state, VyrGeoFactory* factory, VyrBody* shell, VyrBody* other) {
  int edges = 0;
  const auto intersect = [&] {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
    VyrTopData data(nullptr, journal.get());
    const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory, &data, shell, other));
    op->Run();
    VyrBody* const section = op->GetResult();
    edges = section->GetNbCells(1);
    factory->Remove(section);
  };
  for (VyrBody* const body : {shell, other}) body->Freeze();
  intersect();  // faces of frozen bodies get their boxes once
  for (auto _ : state) intersect();
  state.counters["edges"] = edges;
  VyrCloseKroContainer(factory);
}

void WavesByPlane(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const waves = MakeSurfaceBody(*factory, MakeWavySurface(*factory), n, n);
  Section(state, factory, waves, MakeSheet(*factory, {33.21, -50, -50}, {0, 200, 0}, {0, 0, 100}));
}

void WavesByBall(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const waves = MakeSurfaceBody(*factory, MakeWavySurface(*factory), n, n);
  Section(state, factory, waves, MakeSphere(*factory, VyrMathAxis(VyrMathPoint(52, 47, 1)), 20));
}

BENCHMARK(WavesByPlane)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(WavesByBall)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
