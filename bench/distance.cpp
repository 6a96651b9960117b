// Minimum distance of two shells that lie above each other, flat and wavy, of n by n faces each: ten times the faces
// must not cost more than twelve times the time. Askew, few faces are near the other shell: the time must follow these.
// One kind and one size alone: bench_distance flat 100. Then many small sheets over one frozen shell, whose size hardly
// matters: bench_distance many. And two frozen balls of flat triangles, asked again and again: bench_distance balls.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <memory>
#include <string>

#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsSurface.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTessSettings.h"
#include "VyrTopData.h"
#include "VyrTransfoManager.h"

namespace {

constexpr double kSide = 10, kHeight = 12;

// A quarter of a turn apart, so that the waves of one do not follow those of the other.
VyrBody* MoveAbove(VyrGeoFactory* factory, VyrBody* body, double size) {
  const VyrMath3x3Matrix turn({0, 1, 0}, {-1, 0, 0}, {0, 0, 1});
  VyrTransfoManager mover(VyrMathTransformation(turn, {size, 0, kHeight}), factory);
  mover.Add(body);
  mover.Run();
  return static_cast<VyrBody*>(mover.ReadImage(body));
}

VyrBody* MoveAskew(VyrGeoFactory* factory, VyrBody* body, double size) {
  const VyrMathLine axis(VyrMathPoint(0.5 * size, 0.5 * size, 0), VyrMathDirection(1, 0.4, 0));
  VyrTransfoManager mover(VyrMathTransformation({}, {0, 0, kHeight + 0.1 * size}) * VyrMathTransformation(0.2, axis),
                          factory);
  mover.Add(body);
  mover.Run();
  return static_cast<VyrBody*>(mover.ReadImage(body));
}

double Run(const std::string& kind, int n) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const body = kind == "flat" ? MakeGridShell(*factory, n, kSide)
                                       : MakeSurfaceBody(*factory, MakeWavySurface(*factory, n, n * kSide, 5), n, n);
  VyrBody* const above = (kind == "askew" ? MoveAskew : MoveAbove)(factory, body, n * kSide);
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
  VyrTopData data(configuration.get());
  const std::clock_t start = std::clock();
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(factory, &data, body, above, VyrSkillBasic));
  const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  std::printf("%6d %s faces each, %.3f apart: %8.3f s", n * n, kind.c_str(), distance->GetDistance(), seconds);
  VyrCloseKroContainer(factory);
  return seconds;
}

void RunMany(int n) {
  constexpr int kRuns = 100;
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrBody* const shell = MakeGridShell(*factory, n, kSide);
  shell->Freeze();
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
  VyrTopData data(configuration.get());
  std::clock_t start = 0;
  for (int i = 0; i <= kRuns; ++i) {
    const double along = n * kSide * i / (kRuns + 1);
    VyrBody* const sheet = MakeSheet(*factory, {along, n * kSide - along, kHeight}, {2, 0, 0.3}, {0, 2, 0.1});
    const std::unique_ptr<VyrDistanceMinBodyBody> distance(
        VyrCreateDistanceMinTopo(factory, &data, sheet, shell, VyrSkillBasic));
    if (i == 0) start = std::clock();  // the shell has its tree now
  }
  const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  std::printf("%6d faces, many small sheets: %8.3f ms each\n", n * n, 1000 * seconds / kRuns);
  VyrCloseKroContainer(factory);
}

VyrBody* MakeBall(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre, double sag) {
  VyrBody* const round = MakeSphere(*factory, VyrMathAxis(centre), 1000);
  VyrBody* const ball = VyrCreatePolyBody(factory, data, round, VyrTessSettings(sag, VyrMathInfinite, VyrPIBY4));
  ball->Freeze();
  return ball;
}

void RunBalls(double sag) {
  constexpr int kRuns = 100;
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
  VyrTopData data(configuration.get());
  VyrBody* const ball = MakeBall(factory, &data, {0, 0, 0}, sag);
  VyrBody* const other = MakeBall(factory, &data, {2000, 1700, 1300}, sag);
  const auto measure = [&] {
    const std::clock_t start = std::clock();
    const std::unique_ptr<VyrDistanceMinBodyBody> distance(
        VyrCreateDistanceMinTopo(factory, &data, ball, other, VyrSkillBasic));
    return 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  };
  const double first = measure();
  double later = 0;
  for (int i = 0; i < kRuns; ++i) later += measure() / kRuns;
  std::printf("%6d triangles of a ball: %8.3f ms, later %8.3f ms\n", ball->GetNbCells(2), first, later);
  VyrCloseKroContainer(factory);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2 || std::strcmp(argv[1], "many") == 0) {
    for (const int n : {10, 32, 100}) RunMany(n);
    if (argc > 1) return 0;
  }
  if (argc < 2 || std::strcmp(argv[1], "balls") == 0) {
    for (const double sag : {15.0, 1.5, 0.15}) RunBalls(sag);
    if (argc > 1) return 0;
  }
  for (const char* const kind : {"flat", "wavy", "askew"}) {
    if (argc > 1 && std::strcmp(argv[1], kind) != 0) continue;
    double before = 0;
    for (const int n : {10, 32, 100}) {
      if (argc > 2 && std::atoi(argv[2]) != n) continue;
      const double seconds = Run(kind, n);
      if (before > 0) std::printf("  x%.1f", seconds / before);
      std::printf("\n");
      before = seconds;
    }
  }
}
