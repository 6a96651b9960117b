// From the given wire to the tangent pieces that are offset one by one.
#include <algorithm>

#include "LayDownForParallel.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGetBoundingWires.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrParallelRun.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopParallelCx2.h"
#include "VyrWire.h"

namespace {

// Runs forth and back over the same edges.
bool IsThickWire(const VyrBody* wire) {
  int vertices, edges, faces, volumes;
  wire->CountCells(vertices, edges, faces, volumes);
  // A chain of n vertices has n - 1 edges, so running over it both ways gives 2n - 2: three
  // vertices and four edges match. Two edges on two vertices also match, but may just as well form
  // a plain closed wire, hence the lower bound.
  return edges > 2 && edges == 2 * vertices - 2;
}

// In the order of the tangent pieces: the first one of a closed wire may begin before its start.
std::vector<VyrLaw*> SortMappings(std::vector<VyrLaw*> mappings, const VyrDomain& wire, const VyrDomain& firstPiece) {
  short sense = 1, inWire = 1;
  const VyrCell* const start = firstPiece.GetCell(1, &sense);
  for (std::size_t i = 0; i < mappings.size(); ++i) {
    // Edge and sense must both agree, since a wire that runs back over an edge holds it twice. If
    // the first piece of e1 e2 e3 e4 begins at e4, the mappings become m4 m1 m2 m3; without a
    // match they keep their order.
    if (wire.GetCell(static_cast<int>(i) + 1, &inWire) != start || inWire != sense) continue;
    std::rotate(mappings.begin(), mappings.begin() + i, mappings.end());
    break;
  }
  return mappings;
}

}  // namespace

VyrG1Parallel VyrParallelRun::MakePiece(int rank, int firstMapping) const {
  VyrG1Parallel piece;
  piece.guide = factory->CreateBody();
  piece.guide->AddDomain(g1Wires->GetDomain(rank), 3);
  piece.rank = rank;
  piece.firstMapping = firstMapping;
  return piece;
}

// Returns 0 when the run can go on. That includes an identity, where CheckIfIdentity has already
// set result_ and no parallels are made. A nonzero value means that no laid down wire or no
// tangent pieces came out.
int VyrTopParallelCx2::PrepareWire(VyrParallelRun& run) {
  run.isThickWire = run.level >= VyrKroVersionLevel_Parallel_ThickWireImpl && IsThickWire(wire_);
  RetrieveCleanOption(run.cleansInput, run.cleaning3D);
  if (const int status = LayDownWire(run)) return status;

  run.data.SetJournal(run.journal.get());
  int isIdentity = 0;
  CheckIfIdentity(&run.data, run.journal.get(), isIdentity, run.constantDistance);
  if (isIdentity) return 0;

  // When the input is cleaned, CleanInputWire does this itself, after simplifying, because
  // mappings must belong to the edges that are really offset.
  if (!run.cleansInput) ComputeMappingsAndCutOnLaw(run.factory, run.givenData, run.journal.get(), mappings_);
  int isG1 = 0;
  if (!VyrAs<VyrWire>(workingWire_->GetDomain(1))) throw VyrTopOpInError("TopOpInNonWireBody_ERR_5009");
  run.g1Wires = run.cleansInput
                    ? CleanInputWire(run.level, run.givenData, run.journal.get(), mappings_, isG1, run.cleaningBodies)
                    : ComputeG1Wires(run.level, run.givenData, isG1);
  if (VyrIsMissing({run.g1Wires})) return 1;
  run.mappings = SortMappings(mappings_, *workingWire_->GetDomain(1), *run.g1Wires->GetDomain(1));
  const int count = run.g1Wires->GetNbDomains();
  CheckIfOnlyOneClosedG1Wire(count, run.constantDistance, run.mappings.empty() ? nullptr : run.mappings.data(),
                             run.g1Wires, isG1, run.isClosedG1);
  // The mapping index moves on by the edge count of each piece: pieces of 2, 3 and 1 edges start
  // at mappings 0, 2 and 5.
  for (int i = 1, mapping = 0; i <= count; mapping += run.g1Wires->GetDomain(i++)->GetNbCells()) {
    run.parallels.push_back(run.MakePiece(i, mapping));
  }

  if (auto* const wire = VyrAs<VyrWire>(wire_->GetDomain(1))) wire->GetExtremities(run.inputStart, run.inputEnd);
  run.data.SetJournal(nullptr);
  // A boundary that comes with a nonzero status is not kept; the null pointer then stands for no
  // boundary.
  if (VyrGetBoundingWires(run.factory, &run.data, support_, run.boundary) && run.boundary) {
    run.factory->Remove(run.boundary);
    run.boundary = nullptr;
  }
  const VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  if (tool && tool->IsAutoParallelRequested() && count > 1)
    VyrKroOutput::GetOut() << "AutoPar: G1 wires are more than 1!! " << count << "\n";
  return 0;
}

int VyrTopParallelCx2::LayDownWire(VyrParallelRun& run) {
  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(run.journal ? new VyrKroJournalList(GetSoftwareConfiguration()) : nullptr);
  run.data.SetJournal(journal.get());
  workingWire_ = wire_;
  if (run.level >= VyrKroVersionLevel_ParallelManagePointDiscontinuityEnhanced && run.law->HasPointDiscontinuities())
    SplitAtPointDiscontinuities(run.factory, &run.data, run.law, workingWire_);

  VyrBody* const split = workingWire_;
  const bool simplifies = cleansOutput_ || run.level < VyrKroVersionLevel_Parallel_SimplifLayDown;
  VyrBody* laid = nullptr;
  LayDownForParallel(run.factory, &run.data, split, support_, laid, options_.layDownTolerance, simplifies);
  if (VyrIsMissing({laid})) return 1;
  workingWire_ = laid;
  // The split wire was only a step on the way, unless it is the input itself or was handed back as
  // the laid down wire.
  if (split != wire_ && split != laid) run.factory->Remove(split);

  // Either a size or a spread of at least the resolution counts as an offset: a constant -5 passes
  // the first test, a law from -5 to 0 only the second.
  const bool offsets =
      run.resolution <= std::abs(run.greatestDistance) || run.resolution <= run.greatestDistance - run.leastDistance;
  // What this stage noted in its own journal reaches the run's journal only if the wire was
  // replaced or will be offset.
  if (journal && (laid != wire_ || !offsets)) run.journal->InsertJournal(journal.get());
  return 0;
}
