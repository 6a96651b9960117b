// Intersection curves of a plane, a quadric and a wavy surface with a wavy surface of 1, 10, 20 and 40 patches a side.
// The shapes stay the same, so the time should follow the answer: twice the patches a side, at most 2.5 times the time.
#include <benchmark/benchmark.h>

#include "SurfaceSamples.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrTransfoManager.h"

namespace {

enum Other { kPlane, kCylinder, kWaves };

VyrSurface* MakeOther(VyrGeoFactory& factory, Other other, int patches) {
  if (other == kPlane) return factory.CreatePlane(VyrMathPlane({0, 0, 1.2}, {0, 0.01, 1}));
  if (other == kCylinder) return factory.CreateCylinder(VyrMathAxis({50, 50, 0}), 30, 0, Vyr2PI, -20, 20);
  VyrSurface* const waves = MakeWavySurface(factory, patches, 100, 2);
  VyrTransfoManager manager({VyrMath3x3Matrix(), VyrMathVector(13, 17, 1)}, &factory);
  manager.Add(waves);
  manager.Run();
  return static_cast<VyrSurface*>(manager.ReadImage(waves));
}

void Intersect(benchmark::State& state, Other other) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int patches = static_cast<int>(state.range(0));
  VyrSurface *const a = MakeWavySurface(*factory, patches), *const b = MakeOther(*factory, other, patches);
  int curves = 0;
  for (auto _ : state) {
    VyrIntersectionSurSurGen operation(factory, nullptr, a, b);
    operation.Run();
    curves = operation.GetNumberOfCurves();
  }
  state.counters["curves"] = curves;
  VyrCloseKroContainer(factory);
}

}  // namespace

BENCHMARK_CAPTURE(Intersect, plane, kPlane)->Arg(1)->Arg(10)->Arg(20)->Arg(40)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Intersect, cylinder, kCylinder)->Arg(1)->Arg(10)->Arg(20)->Arg(40)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Intersect, waves, kWaves)->Arg(1)->Arg(10)->Arg(20)->Arg(40)->Unit(benchmark::kMillisecond);
