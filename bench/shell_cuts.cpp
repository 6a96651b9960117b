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

// Intersects two shells and parts the first one.
void Cut(benchmark::State& state, VyrGeoFactory* factory, VyrBody* first, VyrBody* second) {
  int faces = 0;
  for (auto _ : state) {
    const VyrKroRunScope run;
    VyrTopBooleanOperator intersect(factory);
    VyrBody* const cutting = intersect.IntersectShells(first, second, nullptr, nullptr, 0, nullptr);
    VyrTopCutting::DesactivateCutting(cutting);
    VyrBody* const parted = VyrMakePartedCopy(first, cutting, nullptr);
    VyrForgetParting(parted);
    faces = parted->GetNbCells(2);
    factory->Remove(parted);
    factory->Remove(cutting);
  }
  state.counters["faces"] = faces;
  VyrCloseKroContainer(factory);
}

// The second shell turned and lifted, so that the waves cross wherever they happen to.
VyrBody* Move(VyrGeoFactory* factory, VyrBody* body) {
  VyrTransfoManager manager(
      VyrMathTransformation(0.3, VyrMathLine(VyrMathPoint(47, 52, 0), VyrMathDirection(0.02, -0.03, 1))), factory);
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
  Cut(state, factory, first, Move(factory, second));
}

void WavesCutByPlane(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const waves = MakeSurfaceBody(*factory, MakeWavySurface(*factory), n, n);
  Cut(state, factory, waves, MakeSheet(*factory, {33.21, -50, -50}, {0, 200, 0}, {0, 0, 100}));
}

BENCHMARK(WavesCutByWaves)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(WavesCutByPlane)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
