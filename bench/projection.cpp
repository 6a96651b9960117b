// Projects a line and a point on shells of n by n wavy faces, and a line on flat ones. The line crosses about n faces,
// the point falls on one: the time must follow that, not the number of faces. And a drawing of n by n circles on one
// plane, whose time grows with their number, and a line over n folds, where its image falls into as many parts.
#include <benchmark/benchmark.h>

#include <memory>

#include "CellsTest.h"
#include "HybridFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrHybProject.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrNurbsSurface.h"
#include "VyrTopData.h"

namespace {

// Times projections, along a direction or square to the shell, of lines, points and circles. Each
// measured step goes through Project, which runs one operator and hands back a body that the
// caller must remove, so that the factory does not grow from one iteration to the next. Measure
// does this for any pair of body and shell makers; the drawing and the folds build their own
// scenes. A null direction passes through unchanged and asks for the square projection.
VyrBody* Project(VyrGeoFactory* factory, VyrBody* body, VyrBody* shell, const VyrMathDirection* direction) {
  // Declared before the data, which keeps only a plain pointer to it.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  VyrTopData data(nullptr, journal.get());
  const std::unique_ptr<VyrHybProject> op(
      VyrCreateTopProject(factory, &data, body, shell, const_cast<VyrMathDirection*>(direction)));
  op->Run();
  return op->GetResult();
}

const VyrMathDirection kDown(0, 0, -1);

VyrBody* MakeWaves(VyrGeoFactory& factory, int n) {
  return MakeSurfaceBody(factory, MakeWavySurface(factory), n, n);
}
VyrBody* MakeFlatFaces(VyrGeoFactory& factory, int n) {
  // The faces shrink as n grows, so the shell stays 100 wide and the same line suits each size.
  return MakeGridShell(factory, n, 100.0 / n);
}

void Measure(benchmark::State& state, VyrBody* (*makeBody)(VyrGeoFactory&), const VyrMathDirection* direction,
             VyrBody* (*makeShell)(VyrGeoFactory&, int) = &MakeWaves) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const shell = makeShell(*factory, n);
  // Must come before the first projection, which then fills what later ones reuse.
  shell->Freeze();
  VyrBody* const body = makeBody(*factory);
  int vertices = 0;
  const auto project = [&] {
    VyrBody* const result = Project(factory, body, shell, direction);
    // Counted before the body is removed.
    vertices = result->GetNbCells(0);
    factory->Remove(result);
  };
  project();  // faces of frozen bodies get their boxes once
  for (auto _ : state) project();
  state.counters["vertices"] = vertices;
  VyrCloseKroContainer(factory);
}

VyrBody* MakeLine(VyrGeoFactory& factory) {
  // Runs almost along x and drifts by 2 in y, so it meets mainly the borders across its way. Its
  // 94 units pass over about 10 faces of side 10, or about 96 of side 1.
  return MakePolyline(factory, {{3, 41, 50}, {97, 43, 50}});
}
VyrBody* MakePoint(VyrGeoFactory& factory) {
  return MakePointBody(factory, {33, 41, 50});
}

void DrawingOnPlane(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  VyrBody* const sheet = MakeSheet(*factory, {0, 0, 0}, {10.0 * n, 0, 0}, {0, 10.0 * n, 0});
  VyrBody* const drawing = factory->CreateBody();
  for (int i = 0; i < n * n; ++i) {
    // i % n is the column and i / n, a whole number, the row. For n = 10, circle 27 is centred at
    // (75, 25). With radius 3 in a cell of 10 the circles do not touch each other or the border of
    // the sheet.
    const VyrMathPoint centre(5 + 10.0 * (i % n), 5 + 10.0 * (i / n), 50);
    // Each circle comes as a body of its own, and its domain is added to the one drawing, so a
    // single projection handles all n * n.
    drawing->AddDomain(MakeArcs(*factory, VyrMathAxis(centre), 3, 0, Vyr2PI)->GetDomain(1));
  }
  for (auto _ : state) factory->Remove(Project(factory, drawing, sheet, &kDown));
  VyrCloseKroContainer(factory);
}

void LineSquareOnFolds(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int n = static_cast<int>(state.range(0));
  std::vector<VyrMathPoint> profile;
  // n + 2 points give n + 1 faces with n folds between them, by turns at height 4 and 0.
  for (int i = 0; i <= n + 1; ++i) profile.emplace_back(10 * i, 0, 4 * (i % 2));
  VyrBody* const shell = MakeStrip(*factory, profile);
  // Goes from the middle of the first face to the middle of the last one, so it passes over every
  // fold and ends on none.
  VyrBody* const line = MakePolyline(*factory, {{5, 2, 20}, {10.0 * n + 5, 6, 20}});
  for (auto _ : state) factory->Remove(Project(factory, line, shell, nullptr));
  VyrCloseKroContainer(factory);
}

void LineOnWaves(benchmark::State& state) {
  Measure(state, &MakeLine, &kDown);
}
void LineOnFlatFaces(benchmark::State& state) {
  Measure(state, &MakeLine, &kDown, &MakeFlatFaces);
}
void LineSquareOnWaves(benchmark::State& state) {
  Measure(state, &MakeLine, nullptr);
}
void PointOnWaves(benchmark::State& state) {
  Measure(state, &MakePoint, &kDown);
}
void PointSquareOnWaves(benchmark::State& state) {
  Measure(state, &MakePoint, nullptr);
}

BENCHMARK(DrawingOnPlane)->Arg(3)->Arg(10)->Arg(32)->Unit(benchmark::kMillisecond);
// From one argument to the next the shell has about ten times the faces, 100, 1024 and 10000, but
// the line crosses only about three times as many.
BENCHMARK(LineOnWaves)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(LineOnFlatFaces)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(LineSquareOnWaves)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(LineSquareOnFolds)->Arg(100)->Arg(316)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(PointOnWaves)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(PointSquareOnWaves)->Arg(10)->Arg(32)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
