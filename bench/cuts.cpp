// Splits and trims shells of n by n wavy faces by a wall across them: about n faces are cut.
#include <benchmark/benchmark.h>

#include <memory>

#include "QuillonCuts.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrNurbsSurface.h"

namespace {

template <class Make>
void Cut(benchmark::State& state, Make make) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const waves = MakeSurfaceBody(*factory, MakeWavySurface(*factory), n, n);
  VyrBody* const wall = MakeSheet(*factory, {33.21, -50, -50}, {0, 200, 0}, {0, 0, 100});
  for (VyrBody* const body : {waves, wall}) body->Freeze();
  const auto cut = [&] {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
    VyrTopData data(nullptr, journal.get());
    const std::unique_ptr<VyrHybOperator> op(make(factory, &data, waves, wall));
    op->Run();
    factory->Remove(op->GetResult());
  };
  cut();  // frozen shells get their trees once
  for (auto _ : state) cut();
  VyrCloseKroContainer(factory);
}

void SplitWaves(benchmark::State& state) {
  Cut(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* waves, VyrBody* wall) {
    return VyrCreateTopSplitShell(factory, data, waves, wall, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION);
  });
}
void TrimWaves(benchmark::State& state) {
  Cut(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* waves, VyrBody* wall) {
    return VyrCreateTopTrimShell(factory, data, waves, wall, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION);
  });
}

BENCHMARK(SplitWaves)->Arg(10)->Arg(32)->Arg(100)->Arg(316)->Unit(benchmark::kMillisecond);
BENCHMARK(TrimWaves)->Arg(10)->Arg(32)->Arg(100)->Arg(316)->Unit(benchmark::kMillisecond);

}  // namespace
