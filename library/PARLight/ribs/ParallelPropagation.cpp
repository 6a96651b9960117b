// The raw parallels of the tangent pieces, each with the images of its guide's ends.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "ExecuteParallel.h"
#include "LayDownForParallel.h"
#include "NearFaces.h"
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
#include "VyrTopParallelCx2.h"
#include "VyrWireTopOp.h"

namespace {

// Of neighbouring wires one ends at the border and the other does not start there. Wires come as they were found: that
// from the start of the guide need not be the first, nor that to its end the last.
bool IsBorderUndecided(const VyrG1Parallel& parallel) {
  // Wire numbers count from 1, while the codes are indexed from 0. The sort puts the start wire
  // first and the end wire last and leaves the others in their order: with three wires, start 3
  // and end 1, the order is 3, 2, 1. The end code of wire 3 is then compared with the start code
  // of wire 2.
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
  // A position keeps its sign and loses one for each wire dropped before it: with wire 2 dropped,
  // -3 becomes -2. Zero stays zero.
  for (int* const position : {&parallel.start, &parallel.end}) {
    if (!*position) continue;
    int now = 1;
    for (int wire = 1; wire < std::abs(*position); ++wire) now += !isDropped(wire);
    *position = *position < 0 ? -now : now;
  }
  // From the last wire to the first, so that erasing does not shift the indices still to be
  // visited.
  for (int wire = count; wire >= 1; --wire) {
    if (!isDropped(wire)) continue;
    parallel.startCodes.erase(parallel.startCodes.begin() + wire - 1);
    parallel.endCodes.erase(parallel.endCodes.begin() + wire - 1);
  }
  const int left = static_cast<int>(parallel.startCodes.size());
  // A position whose own wire was dropped at the end would point past the list: of three wires
  // with the third dropped, 3 becomes 2. With no wire left, it becomes 0.
  for (int* const position : {&parallel.start, &parallel.end}) *position = std::clamp(*position, -left, left);
}

// The first call comes before pieces without a solution are erased, so the list may then hold null
// parallels.
VyrListPtrVyrGeometry ListForDebug(const VyrParallelRun& run, VyrBody* support, VyrBody* wire) {
  VyrListPtrVyrGeometry objects{support};
  for (const VyrG1Parallel& parallel : run.parallels) objects.Append(parallel.raw);
  objects.Append(wire);
  return objects;
}

}  // namespace

// Computes the pieces one by one and stops at the first status other than 0, which it returns.
// Pieces that end without a parallel are no error; they are erased afterwards, together with their
// guides.
int VyrTopParallelCx2::ComputeG1Parallels(VyrParallelRun& run) {
  // Extended guides may lead a little farther than the distance.
  constexpr double kMargin = 1.5;
  // Distances may be negative, so their absolute values count: -4 and 3 give 4, and faces are
  // looked for within 6 plus the resolution.
  const double farthest = std::max(std::abs(run.leastDistance), std::abs(run.greatestDistance));
  const NearFaces faces(support_, kMargin * farthest + run.resolution);
  for (VyrG1Parallel& parallel : run.parallels) {
    // The small shell lasts for one pass of the loop. Where none is made, the whole support is
    // used.
    const VyrScratch<VyrBody> near(run.factory, parallel.guide ? faces.MakeShell(parallel.guide) : nullptr);
    if (const int status = ComputeG1Parallel(run, parallel, near.Get() ? near.Get() : support_)) return status;
  }
  SaveForDebug("TousLesParallelesG1", ListForDebug(run, support_, wire_));

  // The journal is attached only while the guides are erased, and detached right after.
  run.data.SetJournal(run.journal.get());
  std::erase_if(run.parallels, [&](const VyrG1Parallel& parallel) {
    if (parallel.raw) return false;
    VyrTopParallelErase(run.factory, &run.data, 1, &parallel.guide);
    return true;
  });
  run.data.SetJournal(nullptr);
  SaveForDebug("TousLesParallelesG1NonVides", ListForDebug(run, support_, wire_));
  return 0;
}

// Lays down one piece, finds which wires carry the images of the guide's ends, then removes twists
// and cleans the result. Returns 99 without a guide, otherwise 0, even if there is no parallel:
// the caller sees that from a null raw.
int VyrTopParallelCx2::ComputeG1Parallel(VyrParallelRun& run, VyrG1Parallel& parallel, VyrBody* support) {
  if (VyrIsMissing({parallel.guide})) return 99;
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  const int nbGuides = static_cast<int>(run.parallels.size());
  VyrRef<VyrKroJournalList> outerJournal = run.journal;
  // Each piece gets a journal of its own. The list it replaces stays alive in outerJournal, since
  // UpdateVerticesInReport needs both.
  if (run.journal) run.journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  // The check is 1 unless twists are allowed; then the version level chooses 0, 2 or 3.
  int twistCheck = 1;
  if (options_.allowsTwists == 1) {
    twistCheck = run.level < VyrKroVersionLevel_Parallel_NewTwistDetection ? 0
                 : run.level < VyrKroVersionLevel_Parallel_PreciseTwist    ? 2
                                                                           : 3;
  }
  if (run.cleansInput && tool) tool->SetBody3D(parallel.guide);

  std::unique_ptr<VyrParallelInitBase> init;  // outlives the operator
  std::unique_ptr<VyrWireTopOp> wireOperator;
  VyrTopData data(GetSoftwareConfiguration(), run.journal.get());
  ExecuteParallel(run.factory, &data, parallel.guide, support, twistCheck, 0, distanceTool_, run.GetMappings(parallel),
                  wireOperator, init, parallel.raw);
  SaveForDebug("ParalleleG1Solution", {parallel.guide, support_, parallel.raw});
  ManageNoSolution(run.factory, run.givenData, parallel.raw, parallel.guide, run.boundary,
                   run.mappings.empty() ? nullptr : run.mappings.data(), parallel.firstMapping, parallel.guide);
  UpdateVerticesInReport(run.journal, outerJournal, run.inputStart, run.inputEnd, parallel.raw, run.cleansInput != 0,
                         parallel.guide, nbGuides);

  // A body without wires counts as no solution. It is removed and raw set to null, so that
  // ComputeG1Parallels drops the piece.
  if (parallel.raw && !parallel.raw->GetNbDomains()) {
    run.factory->Remove(parallel.raw);
    parallel.raw = nullptr;
  }
  if (!parallel.raw) {
    BooleanCleanerForParallel(run.factory, run.givenData, support, this);
    return 0;
  }
  // One code per wire, each first taken as an image of a guide end; FindEndsOfGuide may correct
  // them. This must come after the test for null above.
  parallel.startCodes.assign(parallel.raw->GetNbDomains(), VyrExtremityImage);
  parallel.endCodes = parallel.startCodes;
  FindEndsOfGuide(run, parallel, wireOperator.get(), support);
  BooleanCleanerForParallel(run.factory, run.givenData, support, this);
  // A single piece is treated only from the Boolean level on, several pieces at any level.
  if (parallel.raw->GetNbDomains() && (nbGuides > 1 || run.level >= VyrKroVersionLevel_Parallel_Boolean)) {
    SaveForDebug("ParallelG1BeforeComputeWithoutTwist", {support_, parallel.raw});
    ComputeBodyWithoutTwist(wireOperator.get(), run.journal.get(), parallel.raw, parallel.start, parallel.end,
                            parallel.startCodes, parallel.endCodes);
    SaveForDebug("ParallelG1AfterComputeWithoutTwist", {support_, parallel.raw});
  }
  // A loop is an error only if twists are not allowed and the guide has several pieces or is
  // closed.
  if (parallel.raw && !options_.allowsTwists && (nbGuides > 1 || run.isClosedG1)) ThrowIfLooped(parallel.raw);
  // The operator goes before the initialiser it depends on, and both before the final cleaning.
  wireOperator.reset();
  init.reset();
  BooleanCleanerForParallel(run.factory, run.givenData, support, this);
  if (parallel.raw && cleansOutput_ && !run.cleaning3D && run.extrapolationStatus == 0) {
    CleanOutputWire(parallel.raw, run.level, run.journal.get(), parallel.start, parallel.end, nullptr, false);
  }
  return 0;
}

// Finds the wires at the start and end of the guide and sets the codes of all wires. A stop other
// than 0 means that the ends are not explained; it starts at 1, so an error thrown by the search
// leaves it so.
void VyrTopParallelCx2::FindEndsOfGuide(VyrParallelRun& run, VyrG1Parallel& parallel, VyrWireTopOp* wireOperator,
                                        VyrBody* support) {
  const int nbGuides = static_cast<int>(run.parallels.size());
  int stop = 1;
  VyrRawCollint invalid;
  try {
    VyrLaw** const mappings = run.GetMappings(parallel);
    // Only the newer search is given the codes and the list of invalid wires. After the older one
    // the codes still have their first value and the list is empty.
    if (run.level >= VyrKroVersionLevel_Parallel_LogicForSmallEdge) {
      stop = NewSearchEquivExt(&run.data, support, run.law, mappings, parallel.guide, parallel.raw, wireOperator,
                               parallel.start, parallel.end, parallel.startCodes, parallel.endCodes, run.strayEnds,
                               distanceTool_, &invalid);
    } else {
      stop = SearchEquivExt(&run.data, support, run.law, mappings, parallel.guide, parallel.raw, wireOperator,
                            parallel.start, parallel.end, run.strayEnds);
    }
  } catch (const VyrError&) {
    // The ends count as unexplained.
  }
  int nbWires = parallel.raw->GetNbDomains();
  // Wires are classified only after a successful search that left several of them. From the
  // MultiDomainResult level on, neighbouring wires must also disagree about the border.
  if (!stop && nbWires > 1 && (nbGuides > 1 || run.level >= VyrKroVersionLevel_Parallel_CasDeLaMarche) &&
      (run.level < VyrKroVersionLevel_Parallel_MultiDomainResult || IsBorderUndecided(parallel))) {
    ClassifyWireExtremities(run.factory, run.givenData, nbWires, stop, parallel.startCodes, parallel.endCodes,
                            parallel.raw, nbGuides, parallel.start, parallel.end, wireOperator, run.strayEnds);
  }
  // Once invalid wires are taken out, the remaining ones have new numbers, so positions and codes
  // must follow before they are used again. Success here also clears the stop.
  if (distanceTool_->MeasuresInSpace() && run.level >= VyrKroVersionLevel_Parallel_SuppressInvalidDomain &&
      invalid.Size() &&
      SuppressInvalidDomains(run.factory, run.givenData, parallel.raw, invalid, nbWires, run.journal.get())) {
    stop = 0;
    FollowDropped(invalid, parallel);
  }
  // One unexplained piece marks the whole run; later pieces do not reset it.
  run.isBroken |= stop != 0;
  EnsureExtremityCoherence(stop, nbGuides, run.level, nbWires, parallel.startCodes, parallel.endCodes, parallel.raw,
                           parallel.guide, run.strayEnds, parallel.start, parallel.end);
  // Stray ends belong to one piece: they are removed and the pointer cleared, so that the next
  // piece starts without them.
  if (run.strayEnds) run.factory->Remove(run.strayEnds);
  run.strayEnds = nullptr;
}
