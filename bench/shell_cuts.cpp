// Two shells of n by n faces cut each other: the time grows with the faces that are cut, about n, so that ten times the
// faces cost some four times the time.
#include <benchmark/benchmark.h>

#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"
#include "VyrMathLine.h"
#include "VyrNurbsSurface.h"
#include "VyrPartedCopy.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTransfoManager.h"

namespace {

// Intersects two shells and parts the first one, which has been cut before.
void Cut(benchmark::State& state, VyrGeoFactory* factory, VyrBody* first, VyrBody* second) {
  for (VyrBody* const body : {first, second}) body->Freeze();
  int faces = 0;
  const auto cut = [&] {
    const VyrKroRunScope run;
    VyrTopBooleanOperator intersect(factory);
    VyrBody* const cutting = intersect.IntersectShells(first, second, nullptr, nullptr, 0, nullptr);
    VyrTopCutting::DesactivateCutting(cutting);
    VyrBody* const parted = VyrMakePartedCopy(first, cutting, nullptr);
    VyrForgetParting(parted);
    faces = parted->GetNbCells(2);
    factory->Remove(parted);
    factory->Remove(cutting);
  };
  cut();
  for (auto _ : state) cut();
  state.counters["faces"] = faces;
  VyrCloseKroContainer(factory);
}

VyrBody* Move(VyrGeoFactory* factory, VyrBody* body, const VyrMathTransformation& move) {
  VyrTransfoManager manager(move, factory);
  manager.Add(body);
  manager.Run();
  return static_cast<VyrBody*>(manager.ReadImage(body));
}

// Faces along each side of the shells.
void WavesCutByWaves(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const first = MakeSurfaceBody(*factory, MakeWavySurface(*factory, 4, 100, 5), n, n);
  VyrBody* const second = MakeSurfaceBody(*factory, MakeWavySurface(*factory, 7, 100, 4), n, n);
  // Turned and lifted, so that the waves cross wherever they happen to.
  const VyrMathTransformation askew(0.3, VyrMathLine(VyrMathPoint(47, 52, 0), VyrMathDirection(0.02, -0.03, 1)));
  Cut(state, factory, first, Move(factory, second, askew));
}

void WavesCutByPlane(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const waves = MakeSurfaceBody(*factory, MakeWavySurface(*factory), n, n);
  Cut(state, factory, waves, MakeSheet(*factory, {33.21, -50, -50}, {0, 200, 0}, {0, 0, 100}));
}

// A wavy sheet that stands upright.
void WavesCutBySheet(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const waves = MakeSurfaceBody(*factory, MakeWavySurface(*factory), n, n);
  const VyrMathTransformation upright(VyrMath3x3Matrix({0, 0, -1}, {0, 1, 0}, {1, 0, 0}), {47.3, -20.1, 71.7});
  Cut(state, factory, waves, Move(factory, MakeSurfaceBody(*factory, MakeWavySurface(*factory, 4, 140)), upright));
}

BENCHMARK(WavesCutByWaves)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(WavesCutByPlane)->Arg(32)->Arg(100)->Arg(316)->Unit(benchmark::kMillisecond);
BENCHMARK(WavesCutBySheet)->Arg(32)->Arg(100)->Arg(316)->Unit(benchmark::kMillisecond);

}  // namespace
