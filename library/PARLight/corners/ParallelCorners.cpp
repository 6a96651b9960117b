/*
 * Joins the parallels of the pieces of a wire into one run, corner by corner. JoinPair either
 * fills the gap between two of them or leads both to the border, and leaves its outcome in the
 * parallels themselves: end codes, fillings, replaced wires and the index of the partner.
 * AssembleParallels works on that outcome. Only afterwards are the parts that touch no parallel
 * appended, for the corners that were left unjoined.
 */
#include "ParallelCorners.h"

#include <algorithm>
#include <cmath>

#include "CornerAssembly.h"
#include "CornerFilling.h"
#include "HybridFactories.h"
#include "ParallelChecks.h"
#include "ParallelFilters.h"
#include "ParallelJunction.h"
#include "ParallelTwists.h"
#include "PlaceOnWire.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool2.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "WireBodies.h"

namespace {

// Whether the pieces of a corner, with what fills it, lead to one another.
bool Meet(const VyrParallelRun& run, const CornerGap& corner) {
  // A filling stands in for its piece, since it then forms the outer end. With a filling on side 0
  // alone, its end is compared with the start of the second piece.
  const auto getEnd = [&](int side) {
    return GetJunctionVertex(corner.fillings[side] ? corner.fillings[side] : corner.pieces[side], side)->GetMathPoint();
  };
  return getEnd(0).DistanceTo(getEnd(1)) <= run.resolution;
}

// Of one of two pieces that would cross or turn beyond the border: they end there, perhaps only within the resolution.
int GetCodeOfEnd(const VyrParallelRun& run, const VyrBody* piece, int side) {
  // The border check takes two domains; the same one is given twice because a single end is in
  // question.
  const VyrScratch<VyrBody> end(run.factory, MakeVertexBody(run.factory, GetJunctionVertex(piece, side)));
  VyrDomain* const vertex = end.Get()->GetDomain(1);
  return VyrCheckExtremitiesOnDomain(vertex, vertex, run.support) ? VyrExtremityOnBorder : VyrExtremityCut;
}

// Where the first piece may go on as the second: it turns there to the side of the parallel. Where it turns away the
// second leads to the first.
bool HaveCorner(const VyrParallelRun& run, VyrBody* first, VyrBody* second) {
  VyrTopData silent(run.configuration);
  const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(run.factory, &silent, first, second));
  op->Run();
  const VyrScratch<VyrBody> common(run.factory, op->GetResult());
  const VyrListPtrVyrVertex places = common.Get() ? VyrCellsOf<VyrVertex>(common.Get()) : VyrListPtrVyrVertex();
  // One suitable place is enough, and without a common vertex there is no corner. A place that
  // cannot be found on both wires counts as a corner. With tangents (1,0,0) and (0,1,0) and normal
  // (0,0,1) the product is 1 for side 1, a corner, and -1 for side -1, none.
  return std::any_of(places.begin(), places.end(), [&](VyrVertex* place) {
    const PlaceOnWire on[2] = {FindPlaceOnWire(place, first), FindPlaceOnWire(place, second)};
    if (!on[0].edge || !on[1].edge || on[0].at.IsUnset() || on[1].at.IsUnset()) return true;
    const VyrMathVector normal = EvalShellNormal(run.factory, &silent, run.support, place);
    return (on[0].GetTangent() ^ on[1].GetTangent()) * normal * run.side >= 0;
  });
}

// One wire may hold both ends; it has been replaced then, and an unchanged second piece says nothing.
void ReplaceStart(VyrG1Parallel& parallel, VyrDomain* old, VyrDomain* now) {
  int position = parallel.raw->GetNbDomains();
  while (position && parallel.raw->GetDomain(position) != old) --position;
  if (!position && now != old) position = std::abs(parallel.start);
  if (position) parallel.ReplaceWire(position, now);
}

// Where the next piece (side 0) or the one before (1) has no parallel, for the border lies between.
void ExtendToBorder(VyrParallelRun& run, VyrG1Parallel& parallel, int side) {
  const int position = side ? parallel.start : parallel.end;
  // Positions count from 1, and a negative one, which JoinPair reads by its absolute value, is
  // left alone here.
  if (position <= 0 || run.working.isThick) return;
  // Ranks run in a ring from 1. Of 4 pieces, the one after rank 4 is 4 % 4 + 1 = 1, the one before
  // rank 1 is (1 + 4 - 2) % 4 + 1 = 4.
  const int count = run.working.pieces->GetNbDomains(),
            next = side ? (parallel.rank + count - 2) % count + 1 : parallel.rank % count + 1;
  WireBodies bodies(run.factory);
  VyrBody* guides[2] = {parallel.guide, parallel.guide};
  // The guide has to be added before the wire, for the wire's body is fetched by its index 1
  // below.
  guides[1 - side] = bodies.Add(run.working.pieces->GetDomain(next));
  VyrDomain* const wire = parallel.raw->GetDomain(position);
  bodies.Add(wire);
  VyrBody* pieces[2] = {nullptr, nullptr};
  pieces[side] = bodies.bodies[1];
  VyrBody* const extension = static_cast<VyrExtrapolParallelTool2*>(run.extrapolationTool)
                                 ->ExtendToBorder(guides, run.GetMappings(parallel), pieces, side, run.journal.get());
  // The tool may have put another wire into the body, even where it returns no extension, so this
  // comes before the test for one.
  if (pieces[side]->GetDomain(1) != wire) parallel.ReplaceWire(position, pieces[side]->GetDomain(1));
  if (!extension) return;
  (side ? parallel.pieceBefore : parallel.pieceAfter) = extension;
  const int now = side ? parallel.start : parallel.end;
  (side ? parallel.startCodes : parallel.endCodes)[now - 1] = GetCodeOfEnd(run, extension, side);
}

// The border lies between them, for what belongs to the pieces of the wire there has no parallel.
void LeadToBorder(VyrParallelRun& run, VyrG1Parallel& from, VyrG1Parallel& to) {
  // Both codes are set first: where ExtendToBorder makes an extension it overwrites them with what
  // holds at its new end.
  from.endCodes[std::abs(from.end) - 1] = to.startCodes[std::abs(to.start) - 1] = VyrExtremityOnBorder;
  run.isParted = true;
  ExtendToBorder(run, from, 0);
  ExtendToBorder(run, to, 1);
}

void JoinPair(VyrParallelRun& run, VyrG1Parallel& from, VyrG1Parallel& to, bool closes) {
  // Zero for the end or the start leaves nothing to join.
  if (!from.end || !to.start) return;
  VyrDomain* const ending = from.raw->GetDomain(std::abs(from.end));
  VyrDomain* const starting = to.raw->GetDomain(std::abs(to.start));
  if (VyrIsMissing({ending, starting})) throw NothingToOffset();
  if (&from == &to && ending == starting && ending->IsClosed()) return;
  const bool areNeighbours = to.rank == from.rank % run.working.pieces->GetNbDomains() + 1;
  // What runs right along the border is led away from it by arcs. About the only corner one leads right back to it.
  const bool isAlongBorder = &from == &to && VyrCheckExtremitiesOnDomain(ending, starting, run.support);
  const auto leadAway = [&] {
    ExtendToBorder(run, from, 0);
    ExtendToBorder(run, to, 1);
  };
  // Neighbours under the corner tool still get their try with an arc; they are led away further
  // down if nothing fills the corner.
  if (isAlongBorder && !(areNeighbours && run.extrapolationTool->GetExtrapInfo() == VyrExtrapolCorner))
    return leadAway();
  int& endCode = from.endCodes[std::abs(from.end) - 1];
  int& startCode = to.startCodes[std::abs(to.start) - 1];
  const bool keepsCodes = run.IsAtLevel(VyrKroVersionLevel_Parallel_MultiDomainResult) &&
                          endCode == VyrExtremityOnBorder && startCode == VyrExtremityOnBorder;

  // Each wire gets a body of its own to be worked on. Whatever domain these bodies hold at the end
  // goes back into the parallels.
  WireBodies pieces(run.factory);
  pieces.Add(ending);
  pieces.Add(starting);
  const bool isWhole = run.working.pieces->GetNbDomains() == from.rank && to.rank == 1;
  CornerGap corner{from, to, pieces.bodies, keepsCodes || (closes && !isWhole)};
  // Pieces with others between them are joined only where they really cross. The intersection in
  // HaveCorner is the costliest test and so stands last.
  if (!areNeighbours &&
      (ending == starting || corner.AreApart(run) || !HaveCorner(run, pieces.bodies[0], pieces.bodies[1]))) {
    return LeadToBorder(run, from, to);
  }
  FillCorner(run, corner);
  if (isAlongBorder && !corner.IsFilled()) return leadAway();
  for (const VyrBody* const filling : corner.fillings) {
    if (filling && run.cleaning.in3D == 1 && run.cornerStatus == VyrExtrapolCorner)
      run.cleaning.keptCells.Append(VyrCellsOf<VyrEdge>(filling));
  }
  from.pieceAfter = corner.fillings[0];
  to.pieceBefore = corner.fillings[1];
  constexpr double kFarthest = 100;  // in resolutions
  // With a resolution of 0.001 the reach is at least 0.1; a corner reach of 0.3 would replace
  // that.
  from.joinReach = std::max(kFarthest * run.resolution, corner.reach);
  // The index is a pointer difference, so both arguments must be elements of run.parallels, and
  // that vector must not grow while pairs are joined.
  if (corner.areConnected || corner.reach > 0) from.joinTarget = static_cast<int>(&to - run.parallels.data());

  // The border may end an arc or a line before it arrives.
  const bool isFilled = corner.IsFilled(), isMet = Meet(run, corner);
  from.isJoined = isFilled ? isMet : !keepsCodes;
  // A filling that does not arrive ends on the border on both sides. Otherwise kept codes stay,
  // and a filling that arrives changes codes only from a certain level on and not for the closing
  // pair.
  if (isFilled && !isMet) {
    endCode = startCode = VyrExtremityOnBorder;
  } else if (!keepsCodes && (!isFilled || (!closes && run.IsAtLevel(VyrKroVersionLevel_Parallel_CutBySphere)))) {
    const bool isParted = !isFilled && corner.AreApart(run);
    const auto getCode = [&](int end) -> int {
      if (!isParted) return VyrExtremityCut;
      // Across a jump both ends are images; otherwise each end is judged by its own position
      // against the border.
      return corner.hasJump ? VyrExtremityImage : GetCodeOfEnd(run, pieces.bodies[end], end);
    };
    endCode = getCode(0);
    startCode = getCode(1);
  }
  // The end goes first: where one wire holds both ends, ReplaceStart then no longer finds the old
  // wire and falls back on the recorded start.
  from.ReplaceWire(std::abs(from.end), pieces.bodies[0]->GetDomain(1));
  ReplaceStart(to, starting, pieces.bodies[1]->GetDomain(1));
}

// What the border parts from all other pieces.
void AddPartsBetweenBorders(VyrParallelRun& run) {
  if (run.working.isThick || run.working.isClosedG1 || !run.boundary) return;
  const int count = run.working.pieces->GetNbDomains();
  // Indexed by rank, so slot 0 stays unused. A joined rank means that its corner with the next one
  // is closed.
  std::vector<char> isJoined(count + 1, 0), hasParallel(count + 1, 0);
  for (const VyrG1Parallel& parallel : run.parallels) {
    isJoined[parallel.rank] |= parallel.isJoined;
    hasParallel[parallel.rank] = 1;
  }
  // A closed wire of 4 pieces has 4 corners, an open one 3.
  const int last = run.wire->GetDomain(1)->IsClosed() ? count : count - 1;
  // The mapping counts the cells before the piece: pieces of 2 and 3 cells give 0, 2 and 5. It
  // advances in the loop header so that skipped corners count too.
  for (int rank = 1, mapping = 0; rank <= last; mapping += run.working.pieces->GetDomain(rank++)->GetNbCells()) {
    if (isJoined[rank]) continue;
    run.hasOpenCorner = true;
    VyrG1Parallel part = run.MakePiece(rank, mapping);
    const VyrScratch<VyrBody> next(run.factory, run.factory->CreateBody());
    next.Get()->AddDomain(run.working.pieces->GetDomain(rank % count + 1), 3);
    VyrBody* guides[2] = {part.guide, next.Get()};
    const bool haveParallels[2] = {hasParallel[rank] != 0, hasParallel[rank % count + 1] != 0};
    part.raw = static_cast<VyrExtrapolParallelTool2*>(run.extrapolationTool)
                   ->MakePartsBetweenBorders(guides, run.GetMappings(part), haveParallels, run.journal.get());
    if (!part.raw) {
      // Without parts the piece does not enter the run, so its guide has to be removed here.
      run.factory->Remove(part.guide);
      continue;
    }
    part.startCodes.assign(part.raw->GetNbDomains(), VyrExtremityOnBorder);
    part.endCodes = part.startCodes;
    run.parallels.push_back(part);
  }
}

}  // namespace

void JoinParallels(VyrParallelRun& run) {
  std::vector<VyrG1Parallel>& parallels = run.parallels;
  for (std::size_t i = 0; i + 1 < parallels.size(); ++i) {
    JoinPair(run, parallels[i], parallels[i + 1], false);
  }
  auto* const input = VyrAs<VyrWire>(run.wire->GetDomain(1));
  if (!input) throw VyrTopOpInError("TopOpInNonWireBody_ERR_5009");
  // A ring with a real corner is treated as an open row and closed by joining its last parallel to
  // its first, which may be the same one.
  const bool isOpenedCircle = input->IsClosed() && !run.working.isClosedG1;
  if (isOpenedCircle && !parallels.empty()) JoinPair(run, parallels.back(), parallels.front(), true);

  if (!input->IsClosed() && !parallels.empty()) {
    // An open wire whose first or last pieces have no parallel meets the border there, and the
    // outermost parallel is led towards it.
    if (parallels.front().rank > 1) ExtendToBorder(run, parallels.front(), 1);
    if (parallels.back().rank < run.working.pieces->GetNbDomains()) ExtendToBorder(run, parallels.back(), 0);
  }

  AssembleParallels(run);
  AddPartsBetweenBorders(run);
}
