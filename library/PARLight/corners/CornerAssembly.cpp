/*
 * Joins each offset wire with the pieces made for its corners, after twisted edges at its ends
 * have been judged and dropped. A parallel's start and end hold the position of the wire there in
 * its raw body, negative where the end edge is twisted and 0 where there is no such wire. These
 * signs steer all steps, so judging comes before dropping, and dropping before joining. Extensions
 * are cleaned last, once all parallels are assembled.
 */
#include "CornerAssembly.h"

#include <algorithm>
#include <cmath>

#include "AssWire.h"
#include "LayDownForParallel.h"
#include "ParallelCleaning.h"
#include "ParallelJunction.h"
#include "ParallelTwists.h"
#include "TwistBridge.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrLayDownOperator.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "WireBodies.h"

namespace {

// Takes the twisted first or last edge off its wire and reports it as deleted with its outer
// vertex; the inner vertex stays, as it bounds the rest. With a single edge nothing is left, so
// both vertices go. The corner piece on that side then becomes a wire of its own, and its pointer
// is cleared so that AssemblePieces does not join it again.
void DropTwistedEnd(VyrParallelRun& run, VyrG1Parallel& parallel, bool atStart, bool neighbourIsTwisted) {
  int& index = atStart ? parallel.start : parallel.end;
  if (index) {
    const int position = std::abs(index);
    auto* const wire = static_cast<VyrWire*>(parallel.raw->GetDomain(position));
    const int count = wire->GetNbCells(), dropped = atStart ? 1 : count;
    VyrWire* rest = nullptr;
    if (count > 1) {
      rest = parallel.raw->CreateWire();
      for (int i = 1; i <= count; ++i) {
        short orientation = 1;
        VyrCell* const edge = wire->GetCell(i, &orientation);
        if (i != dropped) rest->AddCell(edge, orientation);
      }
    }
    VyrListPtrVyrGeometry gone{wire->GetCell(dropped), wire->GetVertex(atStart ? 0 : count)};
    if (count == 1) gone.Append(wire->GetVertex(atStart ? 1 : 0));
    if (run.journal) run.journal->ReportDeletion(gone);
    parallel.ReplaceWire(position, rest);
  }
  VyrBody*& piece = atStart ? parallel.pieceBefore : parallel.pieceAfter;
  if (!piece) return;
  // The side towards the dropped edge is always a cut; the far side is one only if the
  // neighbouring parallel is twisted there too.
  const int outer = neighbourIsTwisted ? VyrExtremityCut : VyrExtremityImage;
  parallel.AddWire(piece->GetDomain(1), atStart ? outer : VyrExtremityCut, atStart ? VyrExtremityCut : outer);
  run.factory->Remove(piece);
  piece = nullptr;
}

// Turns the sign of a twisted end whose edge may stay, say from -2 to 2, so that DropTwistedEnd is
// not called for it. The model level decides which test applies.
void JudgeTwistedEnds(VyrParallelRun& run, VyrG1Parallel& parallel) {
  for (const int end : {1, 2}) {
    int& index = end == 1 ? parallel.start : parallel.end;
    if (index >= 0) continue;
    VyrDomain* const wire = parallel.raw->GetDomain(-index);
    const int position = end == 1 ? 1 : wire->GetNbCells();
    short orientation = 1;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(position, &orientation));
    const bool stays = run.IsAtLevel(VyrKroVersionLevel_Parallel_CutBySphere)
                           ? HasExtremityOutOfMatter(run, {edge, edge}, {orientation, orientation}, end)
                           : GoesOnSmoothly(static_cast<VyrWire&>(*wire), position);
    if (stays) index = -index;
  }
}

// Merges edges where they meet at the given positions, two for each junction.
void SimplifyJunctions(VyrParallelRun& run, VyrG1Parallel& parallel, std::vector<int> junctions) {
  VyrTopData data(run.configuration, run.journal.get());
  const auto simplify = [&](std::vector<int> positions) {
    positions.push_back(0);
    ParallSimplif(run.factory, &data, positions.data(), parallel.raw);
  };
  // The later junction goes first, because merging there leaves the earlier numbers valid: with 2,
  // 3, 4, 5, joining edges 4 and 5 does not move 2 and 3. Afterwards only the first pair is left
  // to do.
  if (junctions.size() == 4 && junctions[2] == junctions[1] + 1 &&
      run.IsAtLevel(VyrKroVersionLevel_Linear_Simplification)) {
    simplify({junctions[2], junctions[3]});
    BooleanCleanerForParallel(run.factory, &data, parallel.raw, run.op);
    junctions.resize(2);
  }
  simplify(junctions);
}

void AssemblePieces(VyrParallelRun& run, VyrG1Parallel& parallel, bool isClosed) {
  if (!parallel.pieceBefore && !parallel.pieceAfter) return;
  std::vector<VyrDomain*> wires;
  for (VyrDomain* const domain : VyrDomainsOf(parallel.raw)) wires.push_back(domain);
  // What has lost a twisted end is joined to its piece only where they meet.
  const auto getPosition = [&](int index, const VyrBody* piece, int side) {
    // A position of 0 keeps the piece as a wire of its own. Only a sole wire without an index is
    // measured against its piece, and a gap of more than twice the resolution keeps them apart.
    if (index || wires.size() != 1) return std::max(index, 0);
    if (!piece) return 1;
    const auto* const wire = VyrAs<VyrWire>(wires[0]);
    const VyrVertex* const own = wire ? wire->GetVertex(side ? 0 : wire->GetNbCells()) : nullptr;
    const VyrVertex* const other = GetJunctionVertex(piece, 1 - side);
    return own && other && own->GetMathPoint().DistanceTo(other->GetMathPoint()) > 2 * run.resolution ? 0 : 1;
  };
  const int start = getPosition(parallel.start, parallel.pieceBefore, 1);
  const int end = getPosition(parallel.end, parallel.pieceAfter, 0);

  // Edges at which the pieces meet the parallel.
  std::vector<int> junctions;
  // Counted before joining, which changes the numbers of edges. A piece of 2 edges before a
  // parallel of 3 gives 2, 3, 5, 6. If the parallel has one edge, that edge meets both pieces and
  // is listed once: 2, 3, 4.
  const int nbEdges = start ? wires[start - 1]->GetNbCells() : 0;
  const int nbBefore = parallel.pieceBefore ? parallel.pieceBefore->GetDomain(1)->GetNbCells() : 0;
  if (parallel.pieceBefore) junctions = {nbBefore, nbBefore + 1};
  if (parallel.pieceAfter) {
    const int last = nbBefore + nbEdges;
    if (junctions.empty() || junctions.back() != last) junctions.push_back(last);
    junctions.push_back(last + 1);
  }

  WireBodies joined(run.factory);
  VyrTopData data(run.configuration, run.journal.get());
  const auto join = [&](int position, VyrBody* before, VyrBody* after) {
    if (!position) {
      wires.push_back((before ? before : after)->GetDomain(1));
      parallel.startCodes.push_back(VyrExtremityCut);
      parallel.endCodes.push_back(VyrExtremityCut);
      return;
    }
    // A reference, because AssWire may replace the body and the holder must remove the one that is
    // there at the end. The wire is read back for the same reason, and a second join at this
    // position goes on from the result of the first.
    VyrBody*& body = joined.Add(wires[position - 1]);
    AssWire(run.factory, &data, before, body, after, isClosed, run.options.allowsTwists);
    wires[position - 1] = body->GetDomain(1);
  };
  if (parallel.pieceBefore) join(start, parallel.pieceBefore, nullptr);
  if (parallel.pieceAfter) join(end, nullptr, parallel.pieceAfter);
  VyrBody* const assembled = run.factory->CreateBody();
  for (VyrDomain* const wire : wires) assembled->AddDomain(wire, 3);
  run.factory->Remove(parallel.raw);
  parallel.raw = assembled;

  // The junctions are numbered along one wire, so they hold only where both pieces went to the
  // same one.
  if (run.options.simplifiesPolylines && run.cornerStatus == VyrExtrapolTangency && start && start == end)
    SimplifyJunctions(run, parallel, junctions);
}

// Brings the wires back onto the shell. False when they stay as they are.
bool LayDown(VyrParallelRun& run, VyrBody*& wires) {
  // A journal of its own, so that an attempt that fails leaves no entries in that of the run.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.configuration));
  VyrTopData data(run.configuration, journal.get());
  VyrScratch<VyrBody> laid(run.factory, nullptr);
  try {
    const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(run.factory, &data, wires, run.support));
    layDown->Run();
    VyrBody* const result = layDown->GetResult();
    // The operator may hand back its input, which the scratch holder must not own: it would remove
    // the caller's wires on the way out.
    if (result != wires) laid.Replace(result);
    if (layDown->GetDiagnostic() != BodyHasBeenLaidDown || layDown->GetAnalysis() != AfterComputationResultIsLayDown)
      return false;
  } catch (const VyrError&) {
    return false;
  }
  if (!laid.Get()) return false;
  VyrListPtrVyrCell cells;
  wires->GetAllCells(cells);
  run.journal->ReportDeletion(cells);
  run.factory->Remove(wires);
  wires = laid.Keep();
  run.journal->InsertJournal(journal.get());
  return true;
}

// The end cells are listed after laying down, which puts other cells in place of the old ones.
// They are handed to the cleaning as fixed, or null if there are none.
void CleanExtensions(VyrParallelRun& run, VyrG1Parallel& parallel) {
  VyrListPtrVyrCell fixed;
  if (run.IsAtLevel(VyrKroVersionLevel_Parallel_MissingSolTask)) {
    if (run.distanceTool->MeasuresInSpace() && run.IsAtLevel(VyrKroVersionLevel_Parallel_LayExtrapWireG1ForClean) &&
        LayDown(run, parallel.raw)) {
      VyrKroOutput::GetOut() << "ST5 debug: LayDown done for clean\n";
    }
    fixed = ListEndCellsOfOpenWires(run, parallel.raw);
  }
  CleanOutputWire(run, parallel.raw, run.journal.get(), 0, 0, fixed.Size() ? &fixed : nullptr, false);
}

}  // namespace

void AssembleParallels(VyrParallelRun& run) {
  std::vector<VyrG1Parallel>& parallels = run.parallels;
  const std::size_t count = parallels.size();
  // A sole parallel of a closed wire with a corner where it closes: its two ends belong to the
  // same corner.
  const bool isRing = count == 1 && run.wire->GetDomain(1)->IsClosed() && !run.working.isClosedG1;
  for (std::size_t i = 0; i < count; ++i) {
    VyrG1Parallel& parallel = parallels[i];
    if (run.Varies() && run.IsAtLevel(VyrKroVersionLevel_CornerOnSupport_OffsetOrient)) JudgeTwistedEnds(run, parallel);
    // If start and end are the same wire of one edge, dropping the start takes the end with it.
    // The old value still tells that the end was twisted, so that the piece after it is handled as
    // well.
    const int lastEnd = parallel.end;
    // The parallel before the first one is the last one, as round a closed wire. An end of 0
    // counts as twisted here, because no wire is left there to meet.
    if (parallel.start < 0)
      DropTwistedEnd(run, parallel, true, i ? parallels[i - 1].end <= 0 : parallels.back().end <= 0);
    if (parallel.end < 0 || (!parallel.end && lastEnd < 0))
      DropTwistedEnd(run, parallel, false, parallels[(i + 1) % count].start < 0);
    AssemblePieces(run, parallel, isRing);
  }
  if (!run.cleaning.cleansOutput || run.cleaning.in3D || run.cornerStatus != VyrExtrapolTangency) return;
  for (VyrG1Parallel& parallel : parallels) CleanExtensions(run, parallel);
}
