// Splits and trims shells of n by n wavy faces by a flat or wavy wall across them: about n faces are cut. And drills n
// by n holes into a plate, one by one: the last one should not take much longer than the first, also where the earlier
// plates are kept. And trims many lumps by half as many sheets, cuts the teeth of a comb off, unites n by n pins with
// the plate on which they stand, prints as many patches on a sheet, and parts a line at as many points: the time grows
// with their number.
#include <benchmark/benchmark.h>

#include <memory>

#include "PatchBody.h"
#include "QuillonCuts.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrMathLine.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrTransfoManager.h"

namespace {

VyrBody* MakeWavyWall(VyrGeoFactory& factory) {
  VyrBody* const lying = MakeSurfaceBody(factory, MakeWavySurface(factory, 4, 100, 5));
  const VyrMathTransformation turn(VyrPIBY2, VyrMathLine(VyrMathO, VyrMathDirection(0, 1, 0)));
  VyrTransfoManager manager(VyrMathTransformation({}, VyrMathVector(33.21, 0, 50)) * turn, &factory);
  manager.Add(lying);
  manager.Run();
  return static_cast<VyrBody*>(manager.ReadImage(lying));
}

// The second argument of the benchmark asks for the wavy wall.
template <class Make>
void Cut(benchmark::State& state, Make make) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const waves = MakeSurfaceBody(*factory, MakeWavySurface(*factory), n, n);
  VyrBody* const wall =
      state.range(1) ? MakeWavyWall(*factory) : MakeSheet(*factory, {33.21, 0, -50}, {0, 100, 0}, {0, 0, 100});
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

// The second argument of the benchmark keeps the earlier plates.
void DrillHoles(benchmark::State& state) {
  const int n = static_cast<int>(state.range(0));
  for (auto _ : state) {
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    VyrBody* plate = MakeFreeShells(MakeBox(*factory, {0, 0, 0}, 10 * n, 10 * n, 5));
    for (int i = 0; i < n * n; ++i) {
      const VyrMathPoint below(10 * (i % n) + 5, 10 * (i / n) + 5, -5);
      VyrBody* const drill = MakeFreeShells(MakeCylinder(*factory, VyrMathAxis(below), 3, 15));
      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
      VyrTopData data(nullptr, journal.get());
      const std::unique_ptr<VyrHybTrim> op(
          VyrCreateTopTrimShell(factory, &data, plate, drill, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
      op->Run();
      if (!state.range(1)) factory->Remove(plate);
      plate = op->GetResult();
    }
    state.counters["faces"] = plate->GetNbCells(2);
    VyrCloseKroContainer(factory);
  }
}

// Each lump lies beside most sheets, which tell its side all the same.
void TrimLumps(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody *const lumps = factory->CreateBody(), *const sheets = factory->CreateBody();
  for (int i = 0; i < state.range(0); ++i) {
    const VyrMathPoint corner(10 * (i % 40), 10 * (i / 40), 0);
    lumps->AddDomain(MakeFreeShells(MakeBox(*factory, corner, 6, 6, 6))->GetDomain(1));
    if (i % 2) continue;
    sheets->AddDomain(MakeSheet(*factory, corner + VyrMathVector(3, -1, -1), {0, 8, 0}, {0, 0, 8})->GetDomain(1));
  }
  for (VyrBody* const body : {lumps, sheets}) body->Freeze();
  VyrTopData data;
  for (auto _ : state) {
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory, &data, lumps, sheets, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    op->Run();
    factory->Remove(op->GetResult());
  }
  VyrCloseKroContainer(factory);
}

// The shells are not frozen, and each tooth of the comb goes into the plate.
void TrimComb(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const double length = 2.0 * state.range(0);
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  std::vector<VyrSurParam> corners{{0, 0}, {length, 0}};
  for (double u = length; u > 0; u -= 2) corners.insert(corners.end(), {{u, 1}, {u - 1, 1}, {u - 1, 3}, {u - 2, 3}});
  PatchBody outline(*factory);
  outline.AddFace(plane, {outline.MakePolygon(plane, corners)});
  VyrTopData data;
  VyrPrismBasic sweep(factory, &data, outline.MakeShell(), {0, 0, 1}, 0, 5);
  sweep.SetSurfacicResult(0);
  sweep.Run();
  VyrBody* const comb = MakeFreeShells(sweep.GetResult());
  VyrBody* const plate = MakeFreeShells(MakeBox(*factory, {-1, 2, 0}, length + 2, 5, 5));
  for (auto _ : state) {
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory, &data, comb, plate, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    op->Run();
    factory->Remove(op->GetResult());
  }
  VyrCloseKroContainer(factory);
}

void StandPins(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const plate = MakeFreeShells(MakeBox(*factory, {0, 0, 0}, 10 * n, 10 * n, 5));
  VyrBody* const pins = factory->CreateBody();
  for (int i = 0; i < n * n; ++i) {
    const VyrMathPoint foot(10 * (i % n) + 5, 10 * (i / n) + 5, 5);
    pins->AddDomain(MakeFreeShells(MakeCylinder(*factory, VyrMathAxis(foot), 3, 15))->GetDomain(1));
  }
  VyrTopData data;
  for (auto _ : state) {
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory, &data, plate, pins, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    op->Run();
    factory->Remove(op->GetResult());
  }
  VyrCloseKroContainer(factory);
}

void PrintPatches(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const sheet = MakeSheet(*factory, {0, 0, 0}, {10.0 * n, 0, 0}, {0, 10.0 * n, 0});
  VyrListPtrVyrBody patches;
  for (int i = 0; i < n * n; ++i) {
    patches.Append(MakeSheet(*factory, {10.0 * (i % n) + 2, 10.0 * (i / n) + 2, 0}, {6, 0, 0}, {0, 6, 0}));
  }
  VyrTopData data;
  for (auto _ : state) {
    const std::unique_ptr<VyrTopMultiDisconnect> op(
        VyrTopMultiDisconnect::Create(factory, &data, sheet, patches, 0.001, 0, 0, 0, 0));
    op->Run();
    factory->Remove(op->GetResult());
  }
  VyrCloseKroContainer(factory);
}

void PartLine(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const line = MakePolyline(*factory, {{0, 0, 0}, {1.0 * n * n, 0, 0}});
  VyrBody* const points = factory->CreateBody();
  for (int i = 0; i < n * n; ++i) points->AddDomain(MakePointBody(*factory, {i + 0.5, 0, 0})->GetDomain(1));
  VyrTopData data;
  for (auto _ : state) {
    const std::unique_ptr<VyrHybDisconnect> op(VyrCreateTopDisconnectWire(factory, &data, line, points));
    op->Run();
    factory->Remove(op->GetResult());
  }
  VyrCloseKroContainer(factory);
}

BENCHMARK(PartLine)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(TrimComb)->Arg(40)->Arg(160)->Arg(640)->Unit(benchmark::kMillisecond);
BENCHMARK(StandPins)->Arg(6)->Arg(19)->Arg(60)->Unit(benchmark::kMillisecond);
BENCHMARK(PrintPatches)->Arg(6)->Arg(19)->Arg(60)->Unit(benchmark::kMillisecond);
BENCHMARK(DrillHoles)->ArgsProduct({{1, 5, 10, 20}, {0, 1}})->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(TrimLumps)->Arg(100)->Arg(400)->Arg(1600)->Unit(benchmark::kMillisecond);
BENCHMARK(SplitWaves)->ArgsProduct({{10, 32, 100, 316}, {0, 1}})->Unit(benchmark::kMillisecond);
BENCHMARK(TrimWaves)->ArgsProduct({{10, 32, 100, 316}, {0, 1}})->Unit(benchmark::kMillisecond);

}  // namespace
