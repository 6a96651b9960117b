// Checks a wavy panel of n by n faces that was joined over gaps; the surface of each goes on below its neighbours. Four
// times the faces must cost at most five times the time, and a check no more than the join, which stands beside it.
#include <benchmark/benchmark.h>

#include <memory>

#include "PatchBody.h"
#include "QuillonJoin.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrTopData.h"

namespace {

VyrListPtrVyrBody MakeSheets(VyrGeoFactory& factory, int n) {
  constexpr double kSize = 100, kHeight = 5, kGap = 0.003;
  constexpr int kSpans = 4;
  VyrListPtrVyrBody sheets;
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      VyrSurface* const surface = MakeWavySurface(factory, kSpans, kSize, kHeight + (i + j) % 2 * kGap);
      const VyrSurLimits limits = surface->GetLimits();
      const auto at = [&](int u, int v) { return limits.GetParam(double(u) / n, double(v) / n); };
      PatchBody patch(factory);
      patch.AddFace(surface, {patch.MakePolygon(surface, {at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)})});
      sheets.Append(patch.MakeShell());
    }
  }
  return sheets;
}

VyrBody* JoinPanel(VyrGeoFactory& factory, VyrListPtrVyrBody sheets) {
  VyrTopData data;
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(&factory, &data, &sheets));
  join->SetTolerance(0.1);
  join->Run();
  return join->GetResult();
}

void JoinOfPanel(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const VyrListPtrVyrBody sheets = MakeSheets(*factory, static_cast<int>(state.range(0)));
  for (auto _ : state) factory->Remove(JoinPanel(*factory, sheets));
  VyrCloseKroContainer(factory);
}

void CheckOfPanel(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const panel = JoinPanel(*factory, MakeSheets(*factory, static_cast<int>(state.range(0))));
  for (auto _ : state) {
    const std::unique_ptr<VyrCheckerBody> check(VyrCreateBodyChecker(factory, nullptr, panel, nullptr));
    check->Run();
    if (check->GetLogicalResult() == 0) state.SkipWithError("the panel has faults");
  }
  VyrCloseKroContainer(factory);
}

BENCHMARK(JoinOfPanel)->Arg(4)->Arg(8)->Arg(16)->Unit(benchmark::kMillisecond);
BENCHMARK(CheckOfPanel)->Arg(4)->Arg(8)->Arg(16)->Unit(benchmark::kMillisecond);

}  // namespace
