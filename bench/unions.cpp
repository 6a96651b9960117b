// Unions of two polyhedral spheres of some 1,000, 10,000 and 100,000 triangles each.
#include <benchmark/benchmark.h>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrTessSettings.h"
#include "VyrTopCompatible.h"

namespace {

void PolyhedralSpheres(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const auto make = [&](const VyrMathPoint& centre) {
    const VyrMathAxis axis(centre, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    VyrTopData data;
    const VyrTessSettings settings(15.0 / state.range(0), VyrMathInfinite, VyrPIBY4);
    VyrBody* const body = VyrCreatePolyBody(factory, &data, MakeSphere(*factory, axis, 1000), settings);
    body->Freeze();
    return body;
  };
  VyrBody *const first = make({0, 0, 0}), *const second = make({1000, 100, 70});
  const auto unite = [&] {
    const std::unique_ptr<VyrTopCompatible> op(VyrCreateCompatibleFull(factory, nullptr, first, second));
    op->Run();
    factory->Remove(op->GetResult());
  };
  unite();  // frozen shells get their trees once
  for (auto _ : state) unite();
  state.counters["triangles"] = first->GetNbCells(2);
  VyrCloseKroContainer(factory);
}

BENCHMARK(PolyhedralSpheres)->Arg(1)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
