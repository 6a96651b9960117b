// Points projected on a wavy surface and curves against it, at 5, 10, 20 and 40 patches a side. The shapes stay the
// same and the trees are kept, so twice the patches a side may cost at most 2.5 times the time. And whether points lie
// in a ball of triangles: ten times the triangles may cost at most twice the time.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreatePolyBody.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPositionPtVolOperator.h"
#include "VyrTessSettings.h"
#include "VyrTopData.h"
#include "VyrVolume.h"

namespace {

// Times queries against one surface, curve or solid that is described by ever more pieces. The
// first three runs make their operator before the loop and only run it again, so what it has built
// can serve later iterations; the solid's run makes a new operator for each point. Points, curves
// and surfaces are all laid out over the same square of this side, so that they meet at each size.
// Counters are read before the factory is closed.
constexpr double kSize = 100;

std::vector<VyrMathPoint> MakePoints(int count, double height) {
  // The seed is fixed, so each run asks about the same points and the times can be compared.
  std::mt19937 random(3);
  std::uniform_real_distribution<double> inside(0, kSize), above(-height, height);
  std::vector<VyrMathPoint> points;
  for (int i = 0; i < count; ++i) {
    // Drawn in statements of their own, because the order in which the arguments of a call are
    // evaluated is not fixed, and the points could then differ between compilers.
    const double x = inside(random), y = inside(random);
    points.emplace_back(x, y, above(random));
  }
  return points;
}

// A cubic through the waves from one side of the surface to the other.
VyrCurve* MakeCurve(VyrGeoFactory& factory, int spans, double phase) {
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  for (int i = 0; i <= spans; ++i) {
    knots.Append(kSize * i / spans);
    // End knots of multiplicity 4 pin the cubic to its first and last pole. For 5 spans the
    // multiplicities add up to 12, which leaves the 8 poles made below.
    multiplicities.Append(i == 0 || i == spans ? 4 : 1);
  }
  std::vector<VyrMathPoint> poles;
  for (int i = 0; i < spans + 3; ++i) {
    const double t = double(i) / (spans + 2);
    // The y of the poles stays between 20 and 80, and the curve with it. The phase changes y
    // alone, so two curves with equal spans share x and z at each parameter and truly meet
    // wherever their y agree.
    poles.emplace_back(kSize * t, kSize * (0.5 + 0.3 * std::sin(6 * t + phase)), 4 * std::sin(20 * t));
  }
  return factory.CreateNurbsCurve(3, knots, multiplicities, poles);
}

void PointsOnSurface(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrSurface* const surface = MakeWavySurface(*factory, static_cast<int>(state.range(0)), kSize);
  const std::vector<VyrMathPoint> points = MakePoints(10000, 10);
  VyrDistanceMinPtSur distance(factory, nullptr, points[0], surface);
  // The points lie at most 10 above or below the middle plane, so this limit leaves some room for
  // the waves.
  distance.SetMaxDistance(20);
  for (auto _ : state) {
    // One iteration asks for 10000 points: a reported 10 ms is 1 microsecond a point.
    for (const VyrMathPoint& point : points) {
      distance.SetPoint(point);
      distance.Run();
    }
  }
  VyrCloseKroContainer(factory);
}

void CurveThroughSurface(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int patches = static_cast<int>(state.range(0));
  VyrIntersectionCrvSur crossing(factory, nullptr, MakeCurve(*factory, patches, 0),
                                 MakeWavySurface(*factory, patches, kSize));
  for (auto _ : state) crossing.Run();
  state.counters["points"] = crossing.GetNumberOfPoints();
  VyrCloseKroContainer(factory);
}

void CurveThroughCurve(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int spans = static_cast<int>(state.range(0));
  VyrIntersectionCrvCrv crossing(factory, nullptr, MakeCurve(*factory, spans, 0), MakeCurve(*factory, spans, 2));
  for (auto _ : state) crossing.Run();
  state.counters["points"] = crossing.GetNumberOfPoints();
  VyrCloseKroContainer(factory);
}

void PointsInSolid(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrBody* const round = MakeSphere(*factory, VyrMathAxis({kSize / 2, kSize / 2, 0}, {1, 0, 0}, {0, 1, 0}), kSize / 2);
  // On a sphere the number of triangles grows about as the inverse of the sag: 1, 0.1 and 0.01 for
  // the three arguments, so about ten times the triangles at each step.
  const double sag = kSize / static_cast<double>(state.range(0));
  VyrBody* const ball = VyrCreatePolyBody(factory, &data, round, VyrTessSettings(sag, VyrMathInfinite, VyrPIBY4));
  ball->Freeze();
  VyrVolume* const volume = VyrCellsOf<VyrVolume>(ball)[1];
  // These fill the box around the ball, of which the ball takes pi / 6, so about half of the
  // answers are inside and half outside.
  const std::vector<VyrMathPoint> points = MakePoints(1000, kSize / 2);
  // Each question makes its own operator, so whatever is to be reused must be kept with the ball.
  const auto ask = [&](const VyrMathPoint& point) { VyrPositionPtVolOperator(factory, nullptr, point, volume).Run(); };
  ask(points[0]);  // the ball has its tree now
  for (auto _ : state) std::ranges::for_each(points, ask);
  state.counters["triangles"] = ball->GetNbCells(2);
  VyrCloseKroContainer(factory);
}

}  // namespace

BENCHMARK(PointsOnSurface)->Arg(5)->Arg(10)->Arg(20)->Arg(40)->Unit(benchmark::kMillisecond);
BENCHMARK(CurveThroughSurface)->Arg(5)->Arg(10)->Arg(20)->Arg(40)->Unit(benchmark::kMicrosecond);
BENCHMARK(CurveThroughCurve)->Arg(5)->Arg(10)->Arg(20)->Arg(40)->Unit(benchmark::kMicrosecond);
BENCHMARK(PointsInSolid)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
