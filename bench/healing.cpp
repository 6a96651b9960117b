// Heals a folded strip of n sheets that were joined with gaps of 0.01: ten times the faces must cost at most twelve
// times the time. In the second strip only one fold in ten has a gap: the rest must cost little.
#include <benchmark/benchmark.h>

#include <memory>

#include "QuillonJoin.h"
#include "TestBodies.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrTopHealOperator.h"

namespace {

VyrBody* JoinStrip(VyrGeoFactory& factory, int count, int step) {
  VyrListPtrVyrBody sheets;
  for (int i = 0; i < count; ++i) {
    const double lift = i % step ? 0 : 0.01;
    sheets.Append(MakeSheet(factory, {10.0 * i, 0, i % 2 * 5 + lift}, {10, 0, i % 2 ? -5.0 : 5.0}, {0, 8, 0}));
  }
  VyrTopData data;
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(&factory, &data, &sheets));
  join->SetTolerance(0.1);
  join->Run();
  return join->GetResult();
}

void Measure(benchmark::State& state, int step) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const strip = JoinStrip(*factory, static_cast<int>(state.range(0)), step);
  int modified = 0;
  for (auto _ : state) {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
    VyrTopData data(nullptr, journal.get());
    const std::unique_ptr<VyrTopHealOperator> healing(
        VyrCreateTopHealOperator(factory, &data, strip, static_cast<VyrShell*>(strip->GetDomain(1))));
    healing->SetGlobalHealing(1);
    healing->Run();
    unsigned char isWhole = 0;
    VyrListPtrVyrEdge edges;
    healing->GetRecomputedEdges(isWhole, edges);
    modified = edges.Size();
    if (VyrBody* const result = healing->GetResult()) factory->Remove(result);
  }
  state.counters["edges"] = modified;
  VyrCloseKroContainer(factory);
}

void EveryFold(benchmark::State& state) {
  Measure(state, 2);
}
void OneFoldInTen(benchmark::State& state) {
  Measure(state, 20);
}

BENCHMARK(EveryFold)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(OneFoldInTen)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
