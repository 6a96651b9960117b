// Sweeps wires along a line and about an axis: ten times the edges must not cost more than twelve times the time.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <memory>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"

namespace {

// Seconds for a zigzag of n edges.
double Measure(int n, bool isRevolution, int& faces) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  std::vector<VyrMathPoint> points;
  // The zigzag lies in the plane y = 0, with x by turns 5 and 6, so it stays clear of the z axis.
  // Three edges give (5,0,0), (6,0,1), (5,0,2), (6,0,3).
  for (int i = 0; i <= n; ++i) points.push_back({5.0 + i % 2, 0, double(i)});
  VyrBody* const wire = MakePolyline(*factory, points);
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
  VyrKroJournalList journal(configuration.get());
  VyrTopData data(configuration.get(), &journal);
  // The clock covers making, running and reading the sweep, but neither the wire nor the closing
  // of the factory.
  const auto start = std::chrono::steady_clock::now();
  std::unique_ptr<VyrSweepBasic> sweep;
  if (isRevolution) {
    sweep = std::make_unique<VyrRevolBasic>(factory, &data, wire, VyrMathAxis(), 0, Vyr2PI, 0);
  } else {
    sweep = std::make_unique<VyrPrismBasic>(factory, &data, wire, VyrMathDirection(0, 1, 0), 0, 10);
  }
  sweep->SetSurfacicResult(0);
  sweep->Run();
  const VyrBody* const body = sweep->GetResult();
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  faces = body->GetNbCells(2);
  // The sweep works on the factory, so it goes before the factory is closed; the faces have been
  // counted by then.
  sweep.reset();
  VyrCloseKroContainer(factory);
  return seconds;
}

}  // namespace

int main() {
  for (const bool isRevolution : {false, true}) {
    // Starts again at 0 for each kind of sweep, so the smallest wire prints no ratio.
    double before = 0;
    for (const int n : {10, 100, 1000}) {
      int faces = 0;
      double seconds = Measure(n, isRevolution, faces);
      // The best of ten runs, each in a fresh factory, since disturbances on the machine only add
      // time.
      for (int i = 0; i < 9; ++i) seconds = std::min(seconds, Measure(n, isRevolution, faces));
      std::printf("%s of %4d edges into %4d faces: %8.5f s", isRevolution ? "revolution" : "prism     ", n, faces,
                  seconds);
      // 0.001 s followed by 0.011 s prints x11.0, still below the limit of twelve.
      if (before > 0) std::printf("  x%.1f", seconds / before);
      std::printf("\n");
      before = seconds;
    }
  }
}
