/*
 * Computes the raw parallel of each guide in a run and drops the guides that give none. For each
 * guide the ribs are drawn on a nearby part of the support, the ends of the resulting wires are
 * classified, and twists and output are cleaned. The result travels in parallel.raw, where null
 * stands for no parallel, with one start code and one end code per wire beside it. The ribs have
 * to outlive the steps on ends and twists, which still query their operator.
 */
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
#include "SearchEquivExt.h"
#include "TrimParallel.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrKroVersionLevels.h"
#include "VyrParallelInitBase.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopOperator.h"
#include "VyrWireTopOp.h"

namespace {

// Of neighbouring wires one ends at the border and the other does not start there. Wires come as they were found: that
// from the start of the guide need not be the first, nor that to its end the last.
bool IsBorderUndecided(const VyrG1Parallel& parallel) {
  std::vector<int> order(parallel.startCodes.size());
  // Wires are numbered from 1, so their codes are found at number - 1.
  std::iota(order.begin(), order.end(), 1);
  // The start wire gets key 0, the end wire 2 and the others 1, and ties keep their order. Three
  // wires with start 3 and end 1 are thus visited as 3, 2, 1. A wire that is both counts as the
  // end.
  std::ranges::stable_sort(order, {}, [&](int wire) { return wire == parallel.end ? 2 : wire != parallel.start; });
  for (std::size_t i = 1; i < order.size(); ++i) {
    const int before = parallel.endCodes[order[i - 1] - 1], after = parallel.startCodes[order[i] - 1];
    if ((before == VyrExtremityOnBorder) != (after == VyrExtremityOnBorder)) return true;
  }
  return false;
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
  try {
    // Only the newer search is given the list of invalid wires. With the older one the list stays
    // empty, and no domain is suppressed below.
    const bool isExplained = run.IsAtLevel(VyrKroVersionLevel_Parallel_LogicForSmallEdge)
                                 ? NewSearchEquivExt(run, parallel, support, wireOperator, origins, invalid)
                                 : SearchEquivExt(run, parallel, support, wireOperator, origins);
    if (isExplained) found = FreeEnds::Explained;
  } catch (const VyrError&) {
    // They count as unexplained.
  }
  // Several wires need a closer look even when their ends are explained. A lone guide gets it only
  // from one software level on, and from another level on it is reserved for wires that disagree
  // about the border.
  if (found == FreeEnds::Explained && parallel.raw->GetNbDomains() > 1 &&
      (!isAlone || run.IsAtLevel(VyrKroVersionLevel_Parallel_CasDeLaMarche)) &&
      (!run.IsAtLevel(VyrKroVersionLevel_Parallel_MultiDomainResult) || IsBorderUndecided(parallel))) {
    found = ClassifyWireExtremities(run, parallel, isAlone, &wireOperator, origins);
  }
  if (run.distanceTool->MeasuresInSpace() && run.IsAtLevel(VyrKroVersionLevel_Parallel_SuppressInvalidDomain) &&
      invalid.Size() && SuppressInvalidDomains(run, parallel.raw, invalid, run.journal.get())) {
    found = FreeEnds::Explained;
    // The codes are stored by wire number, so the parallel has to follow once domains have left
    // its body.
    parallel.ForgetWires(invalid);
  }
  // The flag gathers over the guides: one with unexplained ends marks the whole run, and a later
  // good one does not clear it.
  run.isBroken |= found != FreeEnds::Explained;
  EnsureExtremityCoherence(run, parallel, isAlone, found, origins);
}

// The ribs of one guide: they still tell where each vertex of its parallel came from. The operator goes first.
struct Ribs {
  // Members are destroyed in reverse order of declaration, so op goes before init. Swapping these
  // two lines would reverse that.
  std::unique_ptr<VyrParallelInitBase> init;
  std::unique_ptr<VyrWireTopOp> op;
};

// How closely they look for edges that run against the guide.
int GetTwistCheck(const ParallelTask& task) {
  if (task.options.allowsTwists != 1) return 1;
  // The most precise level is asked first, as a configuration that reaches several levels must get
  // 3 rather than 2.
  if (task.IsAtLevel(VyrKroVersionLevel_Parallel_PreciseTwist)) return 3;
  return task.IsAtLevel(VyrKroVersionLevel_Parallel_NewTwistDetection) ? 2 : 0;
}

// Leaves what they draw in `parallel.raw`, null where that is nothing.
Ribs DrawRibs(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support) {
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(run.distanceTool);
  if (run.cleaning.cleansInput && tool) tool->SetBody3D(parallel.guide);
  // The ribs report into a journal of their own, created only if the run keeps one.
  // UpdateVerticesInReport takes it up once they are drawn.
  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(run.journal ? new VyrKroJournalList(run.configuration) : nullptr);
  VyrTopData data(run.configuration, journal.get());
  Ribs ribs;
  ExecuteParallel(run.factory, &data, parallel.guide, support, GetTwistCheck(run), 0, run.distanceTool,
                  run.GetMappings(parallel), ribs.op, ribs.init, parallel.raw);
  SaveForDebug("ParalleleG1Solution", {parallel.guide, run.support, parallel.raw});
  const bool isEmpty = parallel.raw && !parallel.raw->GetNbDomains();
  if (isEmpty) ManageNoSolution(run, parallel.guide, run.GetMappings(parallel), run.boundary);
  if (journal) UpdateVerticesInReport(run, *journal, parallel);
  // The empty body is removed only here, because the steps above still receive the parallel with
  // it. Setting null then tells the callers that there is no parallel.
  if (isEmpty) {
    run.factory->Remove(parallel.raw);
    parallel.raw = nullptr;
  }
  return ribs;
}

void CleanShell(const ParallelTask& task, VyrBody* support) {
  BooleanCleanerForParallel(task.factory, task.op->GetTopData(), support, task.op);
}

// Leaves the parallel in `parallel.raw`, without twisted edges between its ends.
void OffsetGuide(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support) {
  const bool isAlone = run.parallels.size() == 1;
  // Held to the end of the function, since both the search for the ends and the removal of twists
  // use its operator.
  const Ribs ribs = DrawRibs(run, parallel, support);
  if (parallel.raw) {
    // Each wire starts with the same code at both ends; the vectors must match the domains before
    // the ends are examined.
    parallel.startCodes.assign(parallel.raw->GetNbDomains(), VyrExtremityImage);
    parallel.endCodes = parallel.startCodes;
    FindEndsOfGuide(run, parallel, *ribs.op, support);
  }
  // The shell is cleaned even where nothing was drawn, hence before the test for null.
  CleanShell(run, support);
  if (!parallel.raw) return;
  // The domains are counted again, as some may have been suppressed while the ends were sought.
  if (parallel.raw->GetNbDomains() && (!isAlone || run.IsAtLevel(VyrKroVersionLevel_Parallel_Boolean))) {
    SaveForDebug("ParallelG1BeforeComputeWithoutTwist", {run.support, parallel.raw});
    ComputeBodyWithoutTwist(run, parallel, *ribs.op);
    SaveForDebug("ParallelG1AfterComputeWithoutTwist", {run.support, parallel.raw});
  }
  if (!run.options.allowsTwists && (!isAlone || run.working.isClosedG1)) ThrowIfLooped(run, parallel.raw);
}

// The support is the part of the shell that the parallel can reach.
void ComputeG1Parallel(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support) {
  OffsetGuide(run, parallel, support);
  if (!parallel.raw) return;
  // A second cleaning, this time after the twists have been dealt with.
  CleanShell(run, support);
  if (run.cleaning.cleansOutput && !run.cleaning.in3D && run.cornerStatus == VyrExtrapolCorner) {
    CleanOutputWire(run, parallel.raw, run.journal.get(), parallel.start, parallel.end, nullptr, false);
  }
}

}  // namespace

void ComputeG1Parallels(VyrParallelRun& run) {
  // Extended guides may lead a little farther than the distance.
  constexpr double kMargin = 1.5;
  // Distances may be negative, so their size counts. For -10 and 4 with a resolution of 0.001, the
  // faces are sought within 1.5 * 10 + 0.001 = 15.001.
  const double farthest = std::max(std::abs(run.leastDistance), std::abs(run.greatestDistance));
  const NearFaces faces(run.support, kMargin * farthest + run.resolution);
  for (VyrG1Parallel& parallel : run.parallels) {
    const VyrScratch<VyrBody> near(run.factory, faces.MakeShell(parallel.guide));
    // Without a shell of near faces the whole support is used.
    ComputeG1Parallel(run, parallel, near.Get() ? near.Get() : run.support);
  }
  SaveForDebug("TousLesParallelesG1", ListForDebug(run));

  VyrTopData data(run.configuration, run.journal.get());
  // Empty parallels go only after the loop, because the steps within it read run.parallels.size()
  // to tell whether a guide is alone. The body of the guide is erased along with its entry.
  std::erase_if(run.parallels, [&](const VyrG1Parallel& parallel) {
    if (parallel.raw) return false;
    VyrTopParallelErase(run.factory, &data, 1, &parallel.guide);
    return true;
  });
  SaveForDebug("TousLesParallelesG1NonVides", ListForDebug(run));
}
