/*
 * Takes the twisted edges out of a parallel and rebuilds it from what is left.
 * ComputeBodyWithoutTwist goes through the wires: the twisted positions are read, runs of them are
 * bridged where the model's level allows, for a varying distance some twists are kept, and AddTo
 * cuts the wire at the positions that remain. The list of positions steers it all: an edge whose
 * entry is forgotten stays in the wire, one still listed at the end is left out. The parts gather
 * in a new body with new codes and wire numbers, which then replace those of the parallel.
 */
#include "ParallelTwists.h"

#include <algorithm>
#include <cmath>

#include "ParallelEnds.h"
#include "SaveForDebug.h"
#include "TwistBridge.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireTopOp.h"

namespace {

using Positions = std::vector<int>;

// Both positions are included and count from 1. The caller still has to add the new wire to the
// body as a domain.
VyrWire* AddPart(VyrBody* body, const VyrDomain* wire, int first, int last) {
  VyrWire* const part = body->CreateWire();
  for (int i = first; i <= last; ++i) {
    short orientation = 1;
    VyrCell* const edge = wire->GetCell(i, &orientation);
    part->AddCell(edge, orientation);
  }
  return part;
}

// What is left of a parallel when its twisted edges are out, with the codes of each wire. Start and end are the wires,
// from 1, that hold the images of the guide's ends; negative when the edge there is twisted.
struct Parts {
  VyrBody* body;
  std::vector<int> startCodes = {}, endCodes = {};
  int start = 0, end = 0;
};

// A wire of the parallel with its twisted edges, by their rising positions.
struct TwistedWire {
  VyrDomain* wire;
  // It holds the image of the guide's start or end.
  bool holdsStart, holdsEnd;
  Positions twisted = {};

  // Counts suffice here because the positions are distinct cells of this wire.
  bool IsWhollyTwisted() const { return static_cast<int>(twisted.size()) == wire->GetNbCells(); }
  bool IsAtImage(int first, int last) const {
    return (holdsStart && first == 1) || (holdsEnd && last == wire->GetNbCells());
  }
  // Last entry of the run that starts at an entry. Older models look at each edge by itself.
  std::size_t FindEndOfRun(std::size_t from, bool joinsRuns) const {
    while (joinsRuns && from + 1 < twisted.size() && twisted[from + 1] == twisted[from] + 1) ++from;
    // From entry 0 of {3, 4, 7} the run ends at entry 1, as 7 does not follow 4. Without joining,
    // it ends at entry 0.
    return from;
  }
  void Forget(std::size_t first, std::size_t last) {
    twisted.erase(twisted.begin() + first, twisted.begin() + last + 1);
  }
  // Its parts between the twisted edges. One of these at the image of an end stays, and the sign tells of it.
  void AddTo(Parts& parts, int startCode, int endCode, VyrKroJournalList* journal);
};

// Decides in one place, for both bridging and keeping, whether neighbouring twisted edges are
// handled as one run.
bool JoinsRuns(const ParallelTask& task) {
  return task.IsForcedOrAtLevel(VyrKroVersionLevel_Parallel_KeepTwistForLaw);
}

Positions GetTwistedEdges(VyrWireTopOp& wireOperator, int wire, int count) {
  VyrRawCollint found;
  wireOperator.GetTwistedEdges(wire, &found);
  Positions twisted(found.begin(), found.end());
  // Runs are found by comparing neighbours, and TurnStart searches by halves, so the positions
  // must rise. Those behind the last cell are then dropped.
  std::sort(twisted.begin(), twisted.end());
  std::erase_if(twisted, [&](int at) { return at > count; });
  return twisted;
}

// A negative code names a neighbour by its number in the old body. Cutting renumbers the wires, so
// the end becomes a plain cut. A wire without a code gets 0.
int GetCode(const std::vector<int>& codes, int wire) {
  const int code = static_cast<std::size_t>(wire) <= codes.size() ? codes[wire - 1] : 0;
  return code < 0 ? static_cast<int>(VyrExtremityCut) : code;
}

// A closed wire may start anywhere. It is made to start behind a run, and between two other edges where there are such,
// so that no run goes over the start.
VyrWire* TurnStart(VyrBody* scratch, const VyrDomain* wire, Positions& twisted) {
  const int count = wire->GetNbCells();
  const auto isTwisted = [&](int i) {
    // The position is taken round the wire, so with 5 cells 0 means 5 and 6 means 1.
    return std::binary_search(twisted.begin(), twisted.end(), (i - 1 + count) % count + 1);
  };
  // At least one edge must not be twisted, or start stays 0; BridgeTwists sees to that. With 5
  // edges and {1, 5} twisted, edge 2 lies behind the run, but edge 3 has an untwisted edge before
  // it and wins. The new order is 3, 4, 5, 1, 2, and the run that went over the start is now {3,
  // 4}.
  int start = 0;
  for (int i = 1; i <= count; ++i) {
    if (isTwisted(i)) continue;
    if (!start) start = i;
    if (isTwisted(i - 1)) start = i;
    if (!isTwisted(i - 1)) {
      start = i;
      break;
    }
  }
  VyrWire* const turned = scratch->CreateWire();
  Positions moved;
  for (int i = 0; i < count; ++i) {
    const int from = (start - 1 + i) % count + 1;
    short orientation = 1;
    VyrCell* const edge = wire->GetCell(from, &orientation);
    turned->AddCell(edge, orientation);
    if (isTwisted(from)) moved.push_back(i + 1);
  }
  scratch->AddDomain(turned, 3);
  // The positions must change together with the wire, since they count from its start. They were
  // gathered in the new order and so rise already.
  twisted = moved;
  return turned;
}

// The scratch body holds what takes the place of the wire.
void BridgeTwists(const VyrParallelRun& run, TwistedWire& one, VyrBody* scratch) {
  const bool isCleaned = run.cleaning.cleansOutput;
  TwistBridge::Options options{run.op, run.extrapolationTool->GetExtrapInfo(), isCleaned};
  const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(run.distanceTool);
  // The tolerance is filled in by the call itself, so it is set back to 0 when the call is not
  // made or gives nothing.
  if (!tool || !isCleaned || !tool->GetCleanOutputWireTolerance(options.cleaningTolerance))
    options.cleaningTolerance = 0;

  const bool joinsRuns = JoinsRuns(run), isWhole = one.IsWhollyTwisted();
  if (one.wire->IsClosed() && !isWhole) one.wire = TurnStart(scratch, one.wire, one.twisted);
  for (std::size_t i = 0; i < one.twisted.size();) {
    const std::size_t end = one.FindEndOfRun(i, joinsRuns);
    const int first = one.twisted[i], last = one.twisted[end];
    // A wholly twisted wire has no neighbour left to bridge from. Older levels bridge only an edge
    // that lies along its neighbour.
    const bool mayBridge = !isWhole && (joinsRuns || LiesAlongNeighbour(*one.wire, first, run.configuration));
    TwistBridge bridge(options, one.wire, first, last);
    const VyrScratch<VyrBody> rest(run.factory, mayBridge ? bridge.Make(run.journal.get()) : nullptr);
    // At the image of an end it is dropped later, when the piece that takes its place is known.
    const bool isAtImage = !one.wire->IsClosed() && one.IsAtImage(first, last);
    // Without a bridge the run stays listed, and AddTo will leave it out. Only at the newest
    // level, away from an image and with its sides apart, is it forgotten below and so kept in the
    // wire.
    if (!rest.Get() && (!bridge.AreApart() || isAtImage || !run.IsAtLevel(VyrNewestKroLevel))) {
      i = end + 1;
      continue;
    }
    // Forgetting moves the next run to entry i, which is why i does not advance here.
    one.Forget(i, end);
    if (!rest.Get()) continue;
    SaveForDebug("ParallelBodyWithoutOneTwist", {one.wire, rest.Get()});
    // The later positions must follow the shorter wire: if 2 edges went with the run {3, 4}, a
    // twist at 8 is now at 6.
    for (std::size_t k = i; k < one.twisted.size(); ++k) one.twisted[k] -= bridge.GetNbRemoved();
    // The scratch body takes the domain over here because rest ends with this turn of the loop,
    // while one.wire is still needed.
    scratch->AddDomain(one.wire = rest.Get()->GetDomain(1), 3);
  }
}

// Forgets the runs that are to stay in the parallel. Where runs are joined, these are the ones
// away from an image with an outer vertex out of matter; at older levels, single inner edges that
// go on smoothly.
void KeepTwistsOutOfMatter(VyrParallelRun& run, TwistedWire& one) {
  const bool joinsRuns = JoinsRuns(run);
  for (std::size_t i = 0; i < one.twisted.size();) {
    const std::size_t end = one.FindEndOfRun(i, joinsRuns);
    const int first = one.twisted[i], last = one.twisted[end];
    short orientations[2] = {1, 1};
    VyrEdge* const edges[2] = {static_cast<VyrEdge*>(one.wire->GetCell(first, &orientations[0])),
                               static_cast<VyrEdge*>(one.wire->GetCell(last, &orientations[1]))};
    const bool isInside = first > 1 && first < one.wire->GetNbCells();
    if (joinsRuns ? !one.IsAtImage(first, last) && HasExtremityOutOfMatter(run, edges, orientations, 0)
                  : isInside && GoesOnSmoothly(static_cast<VyrWire&>(*one.wire), first))
      one.Forget(i, end);
    else
      i = end + 1;
  }
}

// An edge whose entry is taken off at an image stays in its part, and the sign reports it. With 6
// edges and {3, 4} twisted the parts are 1 to 2 and 5 to 6: the first keeps the start code and
// ends in a cut, the second starts with a cut and keeps the end code.
void TwistedWire::AddTo(Parts& parts, int startCode, int endCode, VyrKroJournalList* journal) {
  const int count = wire->GetNbCells(), before = parts.body->GetNbDomains();
  const bool isOpen = !wire->IsClosed();  // a closed wire has no ends
  int startSign = 1, endSign = 1;
  if (isOpen && holdsEnd && !twisted.empty() && twisted.back() == count) endSign = -1, twisted.pop_back();
  if (isOpen && holdsStart && !twisted.empty() && twisted.front() == 1) startSign = -1, Forget(0, 0);
  VyrListPtrVyrGeometry deleted;
  int from = 1;
  for (std::size_t i = 0; i <= twisted.size(); ++i) {
    const int to = i < twisted.size() ? twisted[i] - 1 : count;
    if (i < twisted.size()) deleted.Append(wire->GetCell(twisted[i]));
    // Between neighbouring twists nothing is left: for {3, 4} the second turn has from at 4 and to
    // at 3.
    if (from <= to) {
      parts.body->AddDomain(from == 1 && to == count ? wire : AddPart(parts.body, wire, from, to), 3);
      parts.startCodes.push_back(from == 1 ? startCode : static_cast<int>(VyrExtremityCut));
      parts.endCodes.push_back(to == count ? endCode : static_cast<int>(VyrExtremityCut));
    }
    // Since to is the position before the twisted edge, 2 more leads to the one behind it.
    from = to + 2;
  }
  if (journal) journal->ReportDeletion(deleted);
  const int after = parts.body->GetNbDomains();
  // When no part is left, start and end stay as they were, 0 unless another wire has set them.
  if (after == before) return;
  if (holdsStart) parts.start = startSign * (before + 1);
  // If the last edge was cut out, the last part does not reach the image of the end. With 2 wires
  // before and 2 parts added, start is 3 and end is 4, each with its sign.
  if (holdsEnd && (twisted.empty() || twisted.back() < count)) parts.end = endSign * after;
}

}  // namespace

// Looks at the outer vertices of a run: the first one of edges[0] and the last one of edges[1], as
// the wire runs. Extremity 0 asks for both, 1 for the first and 2 for the last; older levels ask
// for both in any case.
bool HasExtremityOutOfMatter(VyrParallelRun& run, VyrEdge* const (&edges)[2], const short (&orientations)[2],
                             int extremity) {
  const bool asksOne = extremity && VyrIsAtLevel(run.configuration, VyrKroVersionLevel_Parallel_RoundConfusion);
  for (const int end : {0, 1}) {
    if (asksOne && end != extremity - 1) continue;
    // An edge used against its direction begins, along the wire, at its own end vertex.
    const bool isStart = (end == 0) == (orientations[end] > 0);
    VyrVertex* const vertex = isStart ? edges[end]->GetStartVertex() : edges[end]->GetEndVertex();
    if (!ComputeInMatterAtVertex(run, vertex).isInMatter) return true;
  }
  return false;
}

// The wires of parallel.raw must still have the numbers that wireOperator knows them by, since the
// twisted edges are asked for by wire number. When twists are not looked for, the wires still pass
// through AddTo and get their codes.
void ComputeBodyWithoutTwist(VyrParallelRun& run, VyrG1Parallel& parallel, VyrWireTopOp& wireOperator) {
  const bool bridges =
      (run.Varies() || JoinsRuns(run)) && run.IsAtLevel(VyrKroVersionLevel_CornerOnSupport_OffsetOrient);
  const bool findsTwists = run.options.allowsTwists == 1;
  if (run.cleaning.cleansOutput && findsTwists) parallel.raw->Freeze(run.op);

  VyrUnfinishedBody result(run.factory);
  // It must outlive the loop body, for AddTo reads bridged or turned wires that lie in it.
  const VyrScratch<VyrBody> scratch(run.factory, run.factory->CreateBody());
  Parts parts{result.Get()};
  for (int i = 1; i <= parallel.raw->GetNbDomains(); ++i) {
    // A negative start or end still names its wire, so the sign is taken off for the comparison.
    TwistedWire one{parallel.raw->GetDomain(i), i == std::abs(parallel.start), i == std::abs(parallel.end)};
    if (findsTwists && one.wire->GetDimension() == 1)
      one.twisted = GetTwistedEdges(wireOperator, i, one.wire->GetNbCells());
    if (!one.twisted.empty() && bridges) {
      BridgeTwists(run, one, scratch.Get());
      if (run.Varies()) KeepTwistsOutOfMatter(run, one);
    }
    one.AddTo(parts, GetCode(parallel.startCodes, i), GetCode(parallel.endCodes, i), run.journal.get());
  }
  // The old body is removed after the last wire has been read and its parts are in the result.
  run.factory->Remove(parallel.raw);
  parallel.raw = result.Keep();
  parallel.start = parts.start;
  parallel.end = parts.end;
  parallel.startCodes = parts.startCodes;
  parallel.endCodes = parts.endCodes;
}
