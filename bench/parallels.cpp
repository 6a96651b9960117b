// The parallel of a wire that runs over a strip of as many faces as it has edges: ten times the edges must cost at most
// twelve times the time. The second strip has ten times the faces that the wire crosses: they must cost little. The
// third wire runs in zigzag beside an edge of a block, over which its parallel lies along the shell: the same growth.
// The last one is a single spline of so many spans on one plane.
#include <benchmark/benchmark.h>

#include <memory>

#include "CellsTest.h"
#include "CreateExtrapolParallelTool.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrMathPoint.h"
#include "VyrNurbsCurve.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallel.h"

namespace {

// Times the parallel of a wire on a shell while the number of edges, faces or spans grows. The
// strip and spline runs build their wire and support and pass them to Measure, which makes a
// distance law, a distance tool and the operator anew in each iteration and closes the factory at
// the end. The run beside an edge has a loop of its own, because its operator is made from a
// corner tool instead of a shell. Each run reports the edges of its last result. The profile made
// here is a zigzag of count edges, so it has count + 1 points.
std::vector<VyrMathPoint> MakeProfile(int count) {
  std::vector<VyrMathPoint> points;
  for (int i = 0; i <= count; ++i) points.emplace_back(10 * i, 0, i % 2);
  return points;
}

// Closes the factory.
void Measure(benchmark::State& state, VyrGeoFactory* factory, VyrBody* wire, VyrBody* shell) {
  int found = 0;
  for (auto _ : state) {
    // The data takes plain pointers to the configuration and the journal, so both are declared
    // before it and outlive it. The tool is likewise declared before the operator that uses it.
    const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration.get()));
    VyrTopData data(configuration.get(), journal.get());
    // The same value at both ends makes a constant distance of 2.
    const double places[2] = {0, 1}, values[2] = {2, 2};
    VyrLaw* const law = factory->CreateInterpolatedLaw(2, places, values);
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory, &data, 1, law));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory, &data, wire, shell, tool.get()));
    op->Run();
    VyrBody* const result = op->GetResult(journal.get());
    found = result->GetNbCells(1);
    // Results are removed once their edges are counted, so that they do not pile up in the factory
    // from one iteration to the next.
    factory->Remove(result);
  }
  state.counters["edges"] = found;
  VyrCloseKroContainer(factory);
}

void MeasureOnStrip(benchmark::State& state, int facesForEachEdge) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int edges = static_cast<int>(state.range(0));
  std::vector<VyrMathPoint> guide;
  // The wire follows the same zigzag as the strip, moved to y = 3, so its corners fall on the
  // folds and each edge has a face to itself. With ten faces for each edge, the wire stays on the
  // first tenth of the strip: 100 edges on 1000 faces.
  for (const VyrMathPoint& point : MakeProfile(edges)) guide.emplace_back(point.GetX(), 3, point.GetZ());
  VyrBody* const strip = MakeStrip(*factory, MakeProfile(edges * facesForEachEdge));
  Measure(state, factory, MakePolyline(*factory, guide), strip);
}

void WireOnStrip(benchmark::State& state) {
  MeasureOnStrip(state, 1);
}
void WireOnLongStrip(benchmark::State& state) {
  MeasureOnStrip(state, 10);
}

void SplineOnPlane(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  constexpr int kDegree = 3;
  const int spans = static_cast<int>(state.range(0));
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  for (int i = 0; i <= spans; ++i) {
    knots.Append(i);
    // The end knots are repeated kDegree + 1 times, which makes the spline begin and end at its
    // outer poles. The multiplicities add up to spans + 7, and taking off kDegree + 1 leaves the
    // spans + 3 poles made below: 13 for 10 spans.
    multiplicities.Append(i == 0 || i == spans ? kDegree + 1 : 1);
  }
  std::vector<VyrMathPoint> poles;
  // The poles go in pairs, two at y = 0 and then two at 4, so the curve keeps swinging from one
  // side to the other.
  for (int i = 0; i < spans + kDegree; ++i) poles.emplace_back(5 * i, i / 2 % 2 ? 4 : 0, 0);
  VyrBody* const wire = MakeWireBody(*factory, {factory->CreateNurbsCurve(kDegree, knots, multiplicities, poles)});
  // The last pole is at 5 * spans + 10 and the sheet ends 30 beyond it, which leaves the parallel
  // room at the ends.
  Measure(state, factory, wire, MakeSheet(*factory, {-20, -20, 0}, {5.0 * spans + 60, 0, 0}, {0, 50, 0}));
}

void WireBesideAnEdge(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int edges = static_cast<int>(state.range(0));
  std::vector<VyrMathPoint> guide;
  for (int i = 0; i <= edges; ++i) guide.emplace_back(10 * i, i % 2 ? 3 : 0, 0);
  // The top of the block is at z = 0, where the wire lies, and its near edge is at y = -10.
  VyrBody* const shell = MakeFreeShells(MakeBox(*factory, {-20, -10, -50}, 10 * edges + 40, 60, 50));
  VyrBody* const wire = MakePolyline(*factory, guide);
  int found = 0;
  for (auto _ : state) {
    VyrTopData data;
    // The corners of the wire are by turns 10 and 13 away from the near edge. A distance of 12
    // lies between these, so the parallel keeps passing over the edge and back; a value well
    // outside that range would not test this.
    const double places[2] = {0, 1}, values[2] = {12, 12};
    VyrLaw* const law = factory->CreateInterpolatedLaw(2, places, values);
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopGeodesicDistanceTool(factory, &data, -1, law));
    const std::unique_ptr<VyrExtrapolParallelTool> corners(
        CreateExtrapolParallelTool(factory, &data, tool.get(), shell, VyrExtrapolCorner));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(corners.get(), wire));
    op->Run();
    found = op->GetResult()->GetNbCells(1);
  }
  state.counters["edges"] = found;
  VyrCloseKroContainer(factory);
}

BENCHMARK(WireOnStrip)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond)->Iterations(1);
// Stops at 100 edges, which already take 1000 faces, as many as the largest run on the short
// strip.
BENCHMARK(WireOnLongStrip)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(SplineOnPlane)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(WireBesideAnEdge)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
