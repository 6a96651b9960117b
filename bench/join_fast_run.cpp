// Joins grids of n by n sheets, 3 by 3 faces each, changes the middle of one sheet and joins again, in full and from
// the old result. The aim is a tenth of the full time from 1,000 sheets on. One size alone: bench_join_fast_run 32.
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <memory>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrContextForFastRunExt.h"
#include "VyrCreateTopAssemble.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrMathAxis.h"
#include "VyrMathBox.h"
#include "VyrPlane.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrSurLimits.h"
#include "VyrTopCompatible.h"
#include "VyrTopData.h"
#include "VyrTopToolsCreateDomains.h"

namespace {

constexpr double kSide = 10, kGap = 0.005;

VyrBody* MakePanel(VyrGeoFactory& factory, double x, double y) {
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane({x, y, 0}, {1, 0, 0}, {0, 1, 0}));
  // The panel ends kGap short of its 10 by 10 place: neighbours are 0.005 apart, within the
  // tolerance of 0.01 that Join sets.
  plane->SetLimits({{0, 0, plane}, {kSide - kGap, kSide - kGap, plane}});
  return MakeSurfaceBody(factory, plane, 3, 3);
}

// A round hole in its middle face; the other faces stay the same.
VyrBody* Pierce(VyrGeoFactory& factory, VyrTopData& data, VyrBody* panel) {
  VyrMathBox box;
  panel->GetBoundingBox(box);
  const VyrMathPoint middle = box.GetCenter();
  // The rod has radius 1 and reaches through the panel from 5 below it. The middle face is about
  // 3.33 wide, so the hole stays inside it.
  VyrBody* const rod =
      MakeFreeShells(MakeCylinder(factory, VyrMathAxis::FromNormal(middle - VyrMathVector(0, 0, 5), {0, 0, 1}), 1, 10));
  const std::unique_ptr<VyrTopCompatible> cut(VyrCreateCompatibleFull(&factory, &data, panel, rod));
  cut->Run();
  VyrListPtrVyrCell faces;
  VyrRawCollint senses;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(cut->GetResult())) {
    VyrMathBox own;
    face->GetBoundingBox(own);
    // The panel is flat at z = 0, so a face that is taller than 1 or centred more than 1 off that
    // plane comes from the rod.
    const bool isRod = own.GetSize().GetZ() > 1 || std::abs(own.GetCenter().GetZ()) > 1;
    // The disc inside the hole is as flat as the panel, but its representative point is less than
    // 1 from the middle, while points of the pierced face lie outside the hole.
    if (isRod || face->GetRepresentativePoint().DistanceTo(middle) < 1) continue;
    faces.Append(face);
    senses.Append(1);
  }
  VyrBody* const body = factory.CreateBody();
  VyrListPtrVyrDomain made;
  std::unique_ptr<VyrTopToolsCreateDomains>(VyrCreateTopCreateDomains(body, faces, senses, made, &data))->Run();
  return body;
}

// Holds the journal by reference, since a later fast run reads it after the Join that filled it
// has returned. The result belongs to the factory and is gone once the container is closed.
struct Run {
  VyrBody* result;
  VyrRef<VyrKroJournalList> journal;
  double seconds;
  std::string refusal;
};

// With old given, before must be given too, and must list the panels from which old was joined.
// Without old this is a full join, and refusal stays empty.
Run Join(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrListPtrVyrBody panels,
         const VyrListPtrVyrBody* before = nullptr, const Run* old = nullptr) {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  VyrTopData data(configuration, journal.get());
  const std::clock_t start = std::clock();
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &panels));
  join->SetTolerance(2 * kGap);
  VyrContextForFastRunExt* const context = old ? join->GetContextForFastRun(1)->GetExtensible() : nullptr;
  // The earlier run has to be known before Run, which does the join.
  if (old) context->SetRuns(*before, panels, {old->result}, {old->journal.get()});
  join->Run();
  VyrBody* const result = join->GetResult();
  return {result, journal, static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC,
          old ? context->GetReasonOfImpossibility() : ""};
}

void Measure(int n) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  {
    // This block ends before the container is closed, so the configuration and the journals are
    // released first.
    const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
    VyrTopData data(configuration.get());
    VyrListPtrVyrBody panels;
    for (int i = 0; i < n * n; ++i) panels.Append(MakePanel(*factory, i % n * kSide, i / n * kSide));
    const Run old = Join(factory, configuration.get(), panels);
    VyrListPtrVyrBody changed = panels;
    // Only this entry is replaced; the others are the same bodies as in the old run. With n = 10
    // it is panel 50, at x = 0 and y = 50.
    changed[n * n / 2] = Pierce(*factory, data, panels[n * n / 2]);
    const Run full = Join(factory, configuration.get(), changed);
    Join(factory, configuration.get(), changed, &panels, &old);  // also frees what the full run has left
    const Run fast = Join(factory, configuration.get(), changed, &panels, &old);
    // Prints the fast time as a fraction of the full one: 2 s against 0.2 s gives 1/10.0. The
    // results are compared by their number of faces alone.
    std::printf("%6d sheets: full %8.3f s, fast %8.3f s, 1/%.1f %s%s\n", n * n, full.seconds, fast.seconds,
                full.seconds / fast.seconds, fast.refusal.c_str(),
                fast.result->GetNbCells(2) == full.result->GetNbCells(2) ? "" : " DIFFERENT RESULTS");
    std::fflush(stdout);
  }
  VyrCloseKroContainer(factory);
}

}  // namespace

int main(int argc, char** argv) {
  for (const int n : {10, 32, 100}) {
    // An argument other than 10, 32 or 100 measures nothing.
    if (argc < 2 || std::atoi(argv[1]) == n) Measure(n);
  }
}
