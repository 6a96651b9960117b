#include "RawParallels.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "ExecuteParallel.h"
#include "LayDownForParallel.h"
#include "NearFaces.h"
#include "ParallelCleaning.h"
#include "ParallelEnds.h"
#include "ParallelFilters.h"
#include "ParallelReport.h"
#include "ParallelTwists.h"
#include "SaveForDebug.h"
#include "TrimParallel.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrErrors.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrParallelInitBase.h"
#include "VyrParallelRun.h"
#include "VyrParallelUtili.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrWireTopOp.h"

namespace {

// Of neighbouring wires one ends at the border and the other does not start there. Wires come as they were found: that
// from the start of the guide need not be the first, nor that to its end the last.
bool IsBorderUndecided(const VyrG1Parallel& parallel) {
  std::vector<int> order(parallel.startCodes.size());
  std::iota(order.begin(), order.end(), 1);
  std::ranges::stable_sort(order, {}, [&](int wire) { return wire == parallel.end ? 2 : wire != parallel.start; });
  for (std::size_t i = 1; i < order.size(); ++i) {
    const int before = parallel.endCodes[order[i - 1] - 1], after = parallel.startCodes[order[i] - 1];
    if ((before == VyrExtremityOnBorder) != (after == VyrExtremityOnBorder)) return true;
  }
  return false;
}

// Codes and positions follow wires that were taken out.
void FollowDropped(const VyrRawCollint& dropped, VyrG1Parallel& parallel) {
  const auto isDropped = [&](int wire) { return std::find(dropped.begin(), dropped.end(), wire) != dropped.end(); };
  const int count = static_cast<int>(parallel.startCodes.size());
  for (int* const position : {&parallel.start, &parallel.end}) {
    if (!*position) continue;
    int now = 1;
    for (int wire = 1; wire < std::abs(*position); ++wire) now += !isDropped(wire);
    *position = *position < 0 ? -now : now;
  }
  for (int wire = count; wire >= 1; --wire) {
    if (!isDropped(wire)) continue;
    parallel.startCodes.erase(parallel.startCodes.begin() + wire - 1);
    parallel.endCodes.erase(parallel.endCodes.begin() + wire - 1);
  }
  const int left = static_cast<int>(parallel.startCodes.size());
  for (int* const position : {&parallel.start, &parallel.end}) *position = std::clamp(*position, -left, left);
}

VyrListPtrVyrGeometry ListForDebug(const VyrParallelRun& run) {
  VyrListPtrVyrGeometry objects{run.support};
  for (const VyrG1Parallel& parallel : run.parallels) objects.Append(parallel.raw);
  objects.Append(run.wire);
  return objects;
}

void FindEndsOfGuide(VyrParallelRun& run, VyrG1Parallel& parallel, VyrWireTopOp& wireOperator, VyrBody* support) {
  const bool isAlone = run.parallels.size() == 1;
  FreeEnds found = FreeEnds::Unexplained;
  VyrScratch<VyrBody> origins(run.factory, nullptr);
  VyrRawCollint invalid;
  VyrBody* places = nullptr;
  try {
    const int status =
        run.level >= VyrKroVersionLevel_Parallel_LogicForSmallEdge
            ? NewSearchEquivExt(&run.data, support, run.law, run.GetMappings(parallel), parallel.guide, parallel.raw,
                                &wireOperator, parallel.start, parallel.end, parallel.startCodes, parallel.endCodes,
                                places, run.distanceTool, &invalid)
            : SearchEquivExt(&run.data, support, run.law, run.GetMappings(parallel), parallel.guide, parallel.raw,
                             &wireOperator, parallel.start, parallel.end, places);
    if (!status) found = FreeEnds::Explained;
  } catch (const VyrError&) {
    // They count as unexplained.
  }
  origins.Replace(places);
  if (found == FreeEnds::Explained && parallel.raw->GetNbDomains() > 1 &&
      (!isAlone || run.level >= VyrKroVersionLevel_Parallel_CasDeLaMarche) &&
      (run.level < VyrKroVersionLevel_Parallel_MultiDomainResult || IsBorderUndecided(parallel))) {
    found = ClassifyWireExtremities(run, parallel, isAlone, &wireOperator, origins);
  }
  if (run.distanceTool->MeasuresInSpace() && run.level >= VyrKroVersionLevel_Parallel_SuppressInvalidDomain &&
      invalid.Size() && SuppressInvalidDomains(run, parallel.raw, invalid, run.journal.get())) {
    found = FreeEnds::Explained;
    FollowDropped(invalid, parallel);
  }
  run.isBroken |= found != FreeEnds::Explained;
  EnsureExtremityCoherence(run, parallel, isAlone, found, origins);
}

// The support is the part of the shell that the parallel can reach.
void ComputeG1Parallel(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support) {
  const bool isAlone = run.parallels.size() == 1;
  VyrRef<VyrKroJournalList> outerJournal = run.journal;
  if (run.journal) run.journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.configuration));
  int twistCheck = 1;
  if (run.options.allowsTwists == 1) {
    twistCheck = run.level < VyrKroVersionLevel_Parallel_NewTwistDetection ? 0
                 : run.level < VyrKroVersionLevel_Parallel_PreciseTwist    ? 2
                                                                           : 3;
  }
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(run.distanceTool);
  if (run.cleaning.cleansInput && tool) tool->SetBody3D(parallel.guide);

  std::unique_ptr<VyrParallelInitBase> init;  // outlives the operator
  std::unique_ptr<VyrWireTopOp> wireOperator;
  VyrTopData data(run.configuration, run.journal.get());
  ExecuteParallel(run.factory, &data, parallel.guide, support, twistCheck, 0, run.distanceTool,
                  run.GetMappings(parallel), wireOperator, init, parallel.raw);
  SaveForDebug("ParalleleG1Solution", {parallel.guide, run.support, parallel.raw});
  const bool isEmpty = parallel.raw && !parallel.raw->GetNbDomains();
  if (isEmpty) ManageNoSolution(run, parallel.guide, run.GetMappings(parallel), run.boundary);
  UpdateVerticesInReport(run, outerJournal, parallel);

  if (isEmpty) {
    run.factory->Remove(parallel.raw);
    parallel.raw = nullptr;
  }
  if (!parallel.raw) {
    BooleanCleanerForParallel(run.factory, &run.givenData, support, run.op);
    return;
  }
  parallel.startCodes.assign(parallel.raw->GetNbDomains(), VyrExtremityImage);
  parallel.endCodes = parallel.startCodes;
  FindEndsOfGuide(run, parallel, *wireOperator, support);
  BooleanCleanerForParallel(run.factory, &run.givenData, support, run.op);
  if (parallel.raw->GetNbDomains() && (!isAlone || run.level >= VyrKroVersionLevel_Parallel_Boolean)) {
    SaveForDebug("ParallelG1BeforeComputeWithoutTwist", {run.support, parallel.raw});
    ComputeBodyWithoutTwist(run, parallel, *wireOperator);
    SaveForDebug("ParallelG1AfterComputeWithoutTwist", {run.support, parallel.raw});
  }
  if (!run.options.allowsTwists && (!isAlone || run.working.isClosedG1)) ThrowIfLooped(run, parallel.raw);
  wireOperator.reset();
  init.reset();
  BooleanCleanerForParallel(run.factory, &run.givenData, support, run.op);
  if (run.cleaning.cleansOutput && !run.cleaning.in3D && run.extrapolationStatus == 0) {
    CleanOutputWire(run, parallel.raw, run.journal.get(), parallel.start, parallel.end, nullptr, false);
  }
}

}  // namespace

void ComputeG1Parallels(VyrParallelRun& run) {
  // Extended guides may lead a little farther than the distance.
  constexpr double kMargin = 1.5;
  const double farthest = std::max(std::abs(run.leastDistance), std::abs(run.greatestDistance));
  const NearFaces faces(run.support, kMargin * farthest + run.resolution);
  for (VyrG1Parallel& parallel : run.parallels) {
    const VyrScratch<VyrBody> near(run.factory, faces.MakeShell(parallel.guide));
    ComputeG1Parallel(run, parallel, near.Get() ? near.Get() : run.support);
  }
  SaveForDebug("TousLesParallelesG1", ListForDebug(run));

  run.data.SetJournal(run.journal.get());
  std::erase_if(run.parallels, [&](const VyrG1Parallel& parallel) {
    if (parallel.raw) return false;
    VyrTopParallelErase(run.factory, &run.data, 1, &parallel.guide);
    return true;
  });
  run.data.SetJournal(nullptr);
  SaveForDebug("TousLesParallelesG1NonVides", ListForDebug(run));
}
