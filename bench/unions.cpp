// Unions of two polyhedral spheres of some 1,000, 10,000 and 100,000 triangles each, and of two flush round plates of
// 120 to 1,920. And of a plate with combs of 400 to 6,400 teeth that lie over its edge: the time grows with their
// number.
#include <benchmark/benchmark.h>

#include <cmath>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrPolyCutOper.h"
#include "VyrTessSettings.h"
#include "VyrTopCompatible.h"

namespace {

// The argument divides the first tessellation setting: 1, 10 and 100 give 15, 1.5 and 0.15, which
// is what raises the number of triangles. Making and freezing both bodies stays outside the timed
// loop.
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
    // Each result is removed at once, so the model does not grow from one iteration to the next.
    // The removal is therefore part of the measured time.
    factory->Remove(op->GetResult());
  };
  unite();  // frozen shells get their trees once
  for (auto _ : state) unite();
  // Counts the first operand alone, not both spheres together.
  state.counters["triangles"] = first->GetNbCells(2);
  VyrCloseKroContainer(factory);
}

// A plate of n corners has 3n faces, namely n side quads and a fan of n triangles at each end, so
// the arguments 40 to 640 give 120 to 1,920.
void FlushPlates(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int count = static_cast<int>(state.range(0));
  const auto make = [&](double x) {
    std::vector<VyrMathPoint> points;
    std::vector<std::vector<int>> faces;
    for (const double z : {0, 20}) {
      for (int i = 0; i < count; ++i) {
        const double angle = Vyr2PI * i / count;
        points.emplace_back(x + 50 * std::cos(angle), 50 * std::sin(angle), z);
      }
    }
    // The two centres come after both rings, and the faces below rely on that order. With a count
    // of 40, points 0 to 39 are the lower ring, 40 to 79 the upper one, 80 the lower centre and 81
    // the upper centre.
    for (const double z : {0, 20}) points.emplace_back(x, 0, z);
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      faces.push_back({i, next, count + next, count + i});
      // The lower fan runs against the upper one, so that both ends look outwards, like the sides.
      faces.push_back({2 * count, next, i});
      faces.push_back({2 * count + 1, count + i, count + next});
    }
    return factory->CreatePolyBody(points, faces);
  };
  VyrBody *const first = make(0), *const second = make(20.3);
  for (auto _ : state) {
    VyrTopData data;
    const std::unique_ptr<VyrPolyCutOper> op(VyrCreatePolyTrimShellsTopOper(factory, &data, first, second, 1, 1));
    op->Run();
    factory->Remove(op->GetResult());
  }
  state.counters["faces"] = first->GetNbCells(2);
  VyrCloseKroContainer(factory);
}

void CombOverEdge(benchmark::State& state) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const int teeth = static_cast<int>(state.range(0));
  std::vector<std::pair<double, double>> outline{{0, 0}, {2.0 * teeth, 0}};
  // Goes back from the last tooth to keep the outline anticlockwise. Each tooth is 1 wide in a
  // pitch of 2 and reaches from y = 5 to 12, and 400 teeth make 2 + 4 * 400 = 1,602 corners.
  for (int i = teeth - 1; i >= 0; --i) {
    for (const auto& [x, y] : {std::pair(1.5, 5), {1.5, 12}, {0.5, 12}, {0.5, 5}}) outline.emplace_back(2 * i + x, y);
  }
  const auto make = [&](const std::vector<std::pair<double, double>>& corners, double low) {
    const int count = static_cast<int>(corners.size());
    std::vector<VyrMathPoint> points;
    for (const double z : {low, low + 3}) {
      for (const auto& [x, y] : corners) points.emplace_back(x, y, z);
    }
    std::vector<std::vector<int>> faces(2);
    for (int i = 0; i < count; ++i) {
      // The lower face takes the corners backwards to look down. This holds only for outlines
      // given anticlockwise.
      faces[0].push_back(count - 1 - i);
      faces[1].push_back(count + i);
      faces.push_back({i, (i + 1) % count, count + (i + 1) % count, count + i});
    }
    return factory->CreatePolyBody(points, faces);
  };
  // The plate starts at y = 10, so each tooth overlaps it by 2. Both bodies lie between z = 0 and
  // 3, which makes their upper and lower faces coplanar.
  VyrBody* const plate = make({{0, 10}, {2.0 * teeth, 10}, {2.0 * teeth, 20}, {0, 20}}, 0);
  VyrBody* const comb = make(outline, 0);
  for (auto _ : state) {
    const std::unique_ptr<VyrTopCompatible> op(VyrCreateCompatibleFull(factory, nullptr, plate, comb));
    op->Run();
    factory->Remove(op->GetResult());
  }
  VyrCloseKroContainer(factory);
}

BENCHMARK(CombOverEdge)->Arg(400)->Arg(1600)->Arg(6400)->Unit(benchmark::kMillisecond);
BENCHMARK(PolyhedralSpheres)->Arg(1)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(FlushPlates)->Arg(40)->Arg(160)->Arg(640)->Unit(benchmark::kMillisecond);

}  // namespace
