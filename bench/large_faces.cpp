// A comb of n teeth, one flat face: four times the teeth must cost at most six times the time. The comb is checked,
// swept, cut across its teeth, and a line is laid down across them. The same for a plate with as many round holes,
// which is checked, and on which a line comes down square to it.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "HybridFactories.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrGeoFactory.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrTopData.h"

namespace {

// Times modelling operations on one flat face whose outline, or whose set of holes, grows with the
// benchmark's argument. The comb runs hand a lambda to Measure, which makes the factory and the
// comb before the clock starts, repeats the lambda and then closes the factory. The plate runs do
// the same steps themselves, with a plate that is swept from a pierced square and frozen. Bodies
// live in the factory of their run, so it may be closed only when the last operation on them is
// over.
VyrBody* MakeComb(VyrGeoFactory& factory, int teeth) {
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  std::vector<VyrSurParam> corners{{0, 0}, {2. * teeth, 0}};
  // Goes back from right to left along the top, four corners a tooth, so that the outline closes
  // on the first corner without crossing itself. One tooth gives (0,0), (2,0), (2,1), (1,1),
  // (1,3), (0,3); n teeth give 4n + 2 corners. The steps are whole numbers, which a double holds
  // exactly, so the loop ends at 0.
  for (double u = 2 * teeth; u > 0; u -= 2) {
    corners.insert(corners.end(), {{u, 1}, {u - 1, 1}, {u - 1, 3}, {u - 2, 3}});
  }
  PatchBody parts(factory);
  parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
  return parts.MakeShell();
}

template <class Run>
void Measure(benchmark::State& state, Run run) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const comb = MakeComb(*factory, static_cast<int>(state.range(0)));
  VyrTopData data;
  // The comb ends at 2n, and the last argument is one more, so that a tool drawn to this length
  // reaches past the last tooth: 501 for 250 teeth.
  for (auto _ : state) run(factory, &data, comb, 2. * state.range(0) + 1);
  VyrCloseKroContainer(factory);
}

void CheckComb(benchmark::State& state) {
  Measure(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* comb, double) {
    VyrCheckerBody(factory, data, comb, nullptr).Run();
  });
}
void SweepComb(benchmark::State& state) {
  Measure(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* comb, double) {
    VyrPrismBasic prism(factory, data, comb, {0, 0, 1}, 0, 5);
    prism.SetSurfacicResult(0);
    prism.Run();
  });
}
void SplitComb(benchmark::State& state) {
  Measure(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* comb, double length) {
    // Stands at y = 2, halfway up the teeth, which reach from 1 to 3, so every tooth is cut and
    // the back of the comb is not. It overshoots the comb by one unit at both ends, as the split
    // is told not to extrapolate. Making it is part of the measured time.
    VyrBody* const wall = MakeSheet(*factory, {-1, 2, -1}, {length + 1, 0, 0}, {0, 0, 2});
    const std::unique_ptr<VyrHybSplit> split(
        VyrCreateTopSplitShell(factory, data, comb, wall, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    split->Run();
  });
}
void LayLineOnComb(benchmark::State& state) {
  Measure(state, [](VyrGeoFactory* factory, VyrTopData* data, VyrBody* comb, double length) {
    // The line already lies in the plane of the comb and passes over n teeth and the gaps between
    // them.
    VyrBody* const line = MakePolyline(*factory, {{-1, 2, 0}, {length, 2, 0}});
    const std::unique_ptr<VyrHybProject> lay(VyrCreateTopPoseSur(factory, data, line, comb));
    lay->Run();
  });
}

VyrBody* MakePlate(VyrGeoFactory& factory, int holes) {
  PatchBody parts(factory);
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  // The smallest square grid that holds all the holes: 250 of them need 16 cells a side, a plate
  // of 160 by 160, and the last 6 cells stay whole.
  const int side = static_cast<int>(std::ceil(std::sqrt(holes)));
  const double length = 10 * side;
  std::vector<PatchBody::Loop> loops{parts.MakePolygon(plane, {{0, 0}, {length, 0}, {length, length}, {0, length}})};
  for (int i = 0; i < holes; ++i) {
    const VyrSurParam middle(10 * (i % side) + 5, 10 * (i / side) + 5);
    // Each hole is two half circles, both run backwards, so the upper angles must come first: 2 pi
    // to pi, then pi to 0. That way each half starts where the other ends, and the hole turns
    // against the outer square. With radius 3 in a cell of 10, neighbours stay 4 apart.
    loops.push_back({{factory.CreatePCircle(plane, middle, 3, VyrPI, Vyr2PI), -1},
                     {factory.CreatePCircle(plane, middle, 3, 0, VyrPI), -1}});
  }
  parts.AddFace(plane, loops);
  VyrTopData data;
  VyrPrismBasic prism(&factory, &data, parts.MakeShell(), {0, 0, 1}, 0, 5);
  prism.SetSurfacicResult(0);
  prism.Run();
  VyrBody* const plate = MakeFreeShells(prism.GetResult());
  plate->Freeze();
  return plate;
}

void CheckPlate(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const plate = MakePlate(*factory, static_cast<int>(state.range(0)));
  for (auto _ : state) VyrCheckerBody(factory, nullptr, plate, nullptr).Run();
  VyrCloseKroContainer(factory);
}
void LineSquareOnPlate(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const plate = MakePlate(*factory, static_cast<int>(state.range(0)));
  // Runs above the plate, which is 5 thick, and passes over the holes centred at x = 5, 15, 25 and
  // 35 in the second row. These four are the same at each size, so growth in time comes from the
  // other holes of the face.
  VyrBody* const line = MakePolyline(*factory, {{1, 12, 12}, {40, 13, 12}});
  VyrTopData data;
  for (auto _ : state) std::unique_ptr<VyrHybProject>(VyrCreateTopProject(factory, &data, line, plate, nullptr))->Run();
  VyrCloseKroContainer(factory);
}

// One iteration only, so work that is done once for a body is counted in full and not spread over
// repeats.
BENCHMARK(CheckPlate)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(LineSquareOnPlate)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(CheckComb)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(SweepComb)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(SplitComb)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(LayLineOnComb)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
