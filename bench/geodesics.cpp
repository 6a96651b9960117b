// The shortest way between two points over a strip of n faces: ten times the faces must cost at most fifteen times the
// time. On a strip ten times as long as the way, what lies beyond must cost little. The last way is a short one over
// the edge of a box.
#include <benchmark/benchmark.h>

#include <memory>

#include "CellsTest.h"
#include "QuillonGeodesic.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrMathPoint.h"
#include "VyrTopData.h"

namespace {

double FindLength(VyrGeoFactory& factory, VyrBody* shell, VyrBody* from, VyrBody* to) {
  VyrTopData data;
  const std::unique_ptr<VyrTopGeodesicPtPt> way(VyrCreateTopGeodesicPtPt(&factory, &data, from, to, shell));
  way->Run();
  VyrMathVector direction;
  double length = 0;
  int fromEnd = 0;
  way->GetParam(direction, length, fromEnd);
  factory.Remove(way->GetResult());
  return length;
}

void Measure(benchmark::State& state, int facesForEachStep) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int steps = static_cast<int>(state.range(0));
  std::vector<VyrMathPoint> profile;
  for (int i = 0; i <= steps * facesForEachStep; ++i) profile.emplace_back(10 * i, 0, i % 2);
  VyrBody* const strip = MakeStrip(*factory, profile);
  VyrBody* const from = MakePointBody(*factory, {5, 2, 0.5});
  VyrBody* const to = MakePointBody(*factory, {10.0 * steps - 5, 6, 0.5});
  for (auto _ : state) state.counters["length"] = FindLength(*factory, strip, from, to);
  VyrCloseKroContainer(factory);
}

void WayOverStrip(benchmark::State& state) {
  Measure(state, 1);
}
void WayOnLongStrip(benchmark::State& state) {
  Measure(state, 10);
}

void WayOverEdgeOfBox(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const shell = MakeFreeShells(MakeBox(*factory, {0, 0, 0}, 10, 10, 10));
  VyrBody* const from = MakePointBody(*factory, {4, 3, 10});
  VyrBody* const to = MakePointBody(*factory, {10, 5, 7});
  for (auto _ : state) state.counters["length"] = FindLength(*factory, shell, from, to);
  VyrCloseKroContainer(factory);
}

BENCHMARK(WayOverStrip)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(WayOnLongStrip)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(WayOverEdgeOfBox)->Unit(benchmark::kMillisecond);

}  // namespace
