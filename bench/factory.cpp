#include <benchmark/benchmark.h>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCell.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrSmartBodyDuplicator.h"

namespace {

void PointsMadeAndRemoved(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int count = static_cast<int>(state.range(0));
  std::vector<VyrGeometry*> points(count);
  for (auto _ : state) {
    const VyrKroRunScope run;
    for (int i = 0; i < count; ++i) points[i] = factory->CreateCartesianPoint(VyrMathPoint(i, 0, 0));
    for (VyrGeometry* point : points) factory->Remove(point);
  }
  VyrCloseKroContainer(factory);
}

// Each object goes through three steps that are reported in nested journals, with a question after each.
void JournalWrittenAskedAndCompacted(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int count = static_cast<int>(state.range(0));
  constexpr int kShapes = 4;  // of each object on its way
  std::vector<VyrGeometry*> points(count * kShapes);
  for (VyrGeometry*& point : points) point = factory->CreateCartesianPoint(VyrMathPoint());
  for (auto _ : state) {
    auto* const journal = new VyrKroJournalList;
    for (int step = 0; step + 1 < kShapes; ++step) {
      auto* const nested = new VyrKroJournalList(nullptr, journal);
      for (std::size_t i = step; i < points.size(); i += kShapes) {
        VyrListPtrVyrGeometry found;
        journal->FindLasts(points[i], found);
        nested->ReportModification({points[i]}, {points[i + 1]});
      }
    }
    journal->Tass();
    journal->Release();
  }
  VyrCloseKroContainer(factory);
}

// Side of a square grid of faces.
void BodyDuplicated(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const body = MakeGridShell(*factory, static_cast<int>(state.range(0)));
  for (auto _ : state) {
    const VyrKroRunScope run;
    VyrBody* const copy = factory->CreateBody();
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, nullptr));
    duplicator->SetFullDuplication(1);
    duplicator->Run();
    factory->Remove(copy);
  }
  VyrCloseKroContainer(factory);
}

BENCHMARK(PointsMadeAndRemoved)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond);
BENCHMARK(JournalWrittenAskedAndCompacted)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK(BodyDuplicated)->Arg(32)->Arg(100)->Arg(316)->Unit(benchmark::kMillisecond);

}  // namespace
