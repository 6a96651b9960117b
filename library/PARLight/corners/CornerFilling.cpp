#include "CornerFilling.h"

#include <cmath>
#include <optional>

#include "CreateExtrapolParallelTool.h"
#include "GapBridges.h"
#include "GuideEnds.h"
#include "ParallelImages.h"
#include "ParallelJunction.h"
#include "UnwoundArc.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool2.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroVersionLevels.h"
#include "VyrParallelRun.h"
#include "VyrRemoveLocated.h"
#include "VyrShellGaps.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopDistanceTool.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

bool CornerGap::AreApart(const VyrParallelRun& run) const {
  VyrTopData silent(run.configuration);
  const std::unique_ptr<VyrDistanceMinBodyBody> measure(
      VyrCreateDistanceMinTopo(run.factory, &silent, pieces[0], pieces[1], VyrSkillBasic));
  return !measure || measure->GetDistance() > run.resolution;
}

namespace {

// The wire of a piece, to go on; null where it shrank to a vertex. What an earlier junction has made is finished: a
// copy takes its place.
VyrWire* OpenWire(const VyrParallelRun& run, VyrBody*& piece) {
  auto* const wire = VyrAs<VyrWire>(piece->GetDomain(1));
  if (!wire || !wire->IsFrozen()) return wire;
  VyrTopData data(run.configuration, run.journal.get());
  VyrUnfinishedBody copy(run.factory);
  const std::unique_ptr<VyrSmartBodyDuplicator> copier(copy.Get()->CreateSmartDuplicator(piece, &data));
  copier->SetFullDuplication(1);
  copier->Run();
  run.factory->Remove(piece);
  piece = copy.Keep();
  return static_cast<VyrWire*>(piece->GetDomain(1));
}

// Guides that turn where they jump over a gap would meet in it: as far as they are short of that their parallels go on.
void LeadToCorner(const VyrParallelRun& run, const CornerGap& gap) {
  const GuideEnd ends[2] = {{gap.from.guide, 0}, {gap.to.guide, 1}};
  if (!ends[0].isFound || !ends[1].isFound || ends[0].place.DistanceTo(ends[1].place) <= run.resolution) return;
  const std::optional<VyrMathPoint> corner = FindCorner(ends);
  if (!corner) return;
  const GapBridges bridges(run.factory, run.support, run.journal.get());
  for (const int k : {0, 1}) {
    const double ahead = (*corner - ends[k].place) * ends[k].tangent;
    VyrWire* const wire = (k ? -ahead : ahead) > 0 ? OpenWire(run, gap.pieces[k]) : nullptr;
    if (!wire) continue;
    bridges.Extend(gap.pieces[k], wire, k == 1, GetJunctionPlace(gap.pieces[k], k) + ends[k].tangent * ahead);
  }
}

bool HasJump(VyrParallelRun& run, const VyrG1Parallel& from, const VyrG1Parallel& to) {
  const double distances[2] = {EvalDistanceAtEnd(*run.law, run.GetMappings(from), from.guide->GetDomain(1), 0),
                               EvalDistanceAtEnd(*run.law, run.GetMappings(to), to.guide->GetDomain(1), 1)};
  return std::abs(distances[0] - distances[1]) > run.resolution;
}

// Along the shell lines end beside each other where the distance jumps and the guide goes on: sharp ones would meet
// behind a closed shell.
bool PartsAtJump(const VyrParallelRun& run, const CornerGap& gap) {
  constexpr double kSameWay = 0.999;  // cosine
  if (!gap.hasJump || run.distanceTool->MeasuresInSpace() ||
      run.extrapolationTool->GetExtrapInfo() != VyrExtrapolTangency || !run.IsAtLevel(VyrNewestKroLevel))
    return false;
  const GuideEnd ends[2] = {{gap.from.guide, 0}, {gap.to.guide, 1}};
  return ends[0].isFound && ends[1].isFound && ends[0].tangent * ends[1].tangent > kSameWay;
}

// ---- Ways to fill it
// Each answers whether it has. `FillCorner` tries them in turn: a new one is a function here and a call there.

// Straight ways from the corner end at the foot of a wall that leads round a boss. What lies behind is as far away
// along the foot. Fills the junction from the piece that ends straight ahead of the corner.
bool FillBehindFoot(const VyrParallelRun& run, CornerGap& gap) {
  if (run.distanceTool->MeasuresInSpace() || gap.from.end < 0 || gap.to.start < 0) return false;
  const double distance = std::abs(run.leastDistance);
  const VyrMathPoint corner = GetJunctionPlace(gap.from.guide, 0);
  if (run.Varies() || !gap.AreApart(run)) return false;
  for (const int side : {0, 1}) {
    VyrVertex* const end = GetJunctionVertex(gap.pieces[side], side);
    VyrMathVector ahead = end->GetMathPoint() - corner;
    VyrListPtrVyrCell carriers;
    end->GetLyingOnCells(run.support, carriers);
    auto* const face = carriers.Size() == 1 ? VyrAs<VyrFace>(carriers[1]) : nullptr;
    if (!face || std::abs(ahead.Normalize() - distance) > 2 * run.resolution) continue;
    VyrTopData silent(run.configuration);
    gap.fillings[side] = UnwoundArc{face, corner, ahead, distance}.Make(run.support, silent, side == 1);
    if (!gap.fillings[side]) continue;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(gap.fillings[side])) {
      if (run.journal)
        run.journal->ReportCreation({face, GetJunctionEdge(gap.from.guide, 0), GetJunctionEdge(gap.to.guide, 1)}, edge);
    }
    return true;
  }
  return false;
}

// Round corners get arcs, sharp ones go on to where both sides meet.
bool FillByTool(VyrParallelRun& run, CornerGap& gap, VyrExtrapolParallelTool& tool) {
  VyrBody* guides[2] = {gap.from.guide, gap.to.guide};
  int twists[2] = {gap.from.end < 0, gap.to.start < 0};
  run.cornerStatus = tool.ComputeExtrapolationPar(guides, run.GetMappings(gap.from), run.GetMappings(gap.to),
                                                  gap.pieces.data(), gap.fillings, run.journal.get(), twists);
  // All extrapolation tools derive from the second form.
  gap.areConnected = static_cast<VyrExtrapolParallelTool2&>(tool).GetConnexionInfo();
  return gap.IsFilled();
}

// Where the distance varies or the shell has a gap, parallels may end short of each other inside a corner too. No arc
// fits there.
bool FillInsideCorner(VyrParallelRun& run, CornerGap& gap) {
  if (run.extrapolationTool->GetExtrapInfo() != VyrExtrapolCorner || gap.hasJump) return false;
  const bool mayEndShort =
      run.Varies() || VyrGetGapUnder(GetJunctionVertex(gap.from.guide, 0), run.support) > run.resolution;
  if (!mayEndShort || !gap.AreApart(run)) return false;
  VyrTopData silent(run.configuration);
  const std::unique_ptr<VyrExtrapolParallelTool> sharp(
      CreateExtrapolParallelTool(run.factory, &silent, run.distanceTool, run.support, VyrExtrapolTangency));
  return FillByTool(run, gap, *sharp);
}

// Where the guide jumps over a gap its parallels end about as far apart, also where the shell has no gap under them:
// there the first one goes on to the next. The answer is how far apart they may end to meet all the same; 0 when they
// do not.
double JoinOverJump(const VyrParallelRun& run, const CornerGap& corner) {
  constexpr double kFarthest = 3;  // in jumps of the guide
  std::vector<VyrBody*>& pieces = corner.pieces;
  const double jump = GetJunctionPlace(corner.from.guide, 0).DistanceTo(GetJunctionPlace(corner.to.guide, 1));
  if (jump <= run.resolution ||
      GetJunctionPlace(pieces[0], 0).DistanceTo(GetJunctionPlace(pieces[1], 1)) >= kFarthest * jump) {
    return 0;
  }
  VyrWire* const wire = OpenWire(run, pieces[0]);
  const auto* const next = VyrAs<VyrWire>(pieces[1]->GetDomain(1));
  if (wire && next) GapBridges(run.factory, run.support, run.journal.get()).LeadOn(pieces[0], wire, next);
  return kFarthest * jump;
}

}  // namespace

void FillCorner(VyrParallelRun& run, CornerGap& corner) {
  if (corner.from.end > 0 && corner.to.start > 0) LeadToCorner(run, corner);
  corner.hasJump = HasJump(run, corner.from, corner.to);
  if (PartsAtJump(run, corner)) return;
  try {
    if (!FillBehindFoot(run, corner) && !FillByTool(run, corner, *run.extrapolationTool)) FillInsideCorner(run, corner);
  } catch (const VyrError& error) {
    constexpr int kCannotExtrapolate = 46;
    if (!run.IsAtLevel(VyrKroVersionLevel_Parallel_MultiDomainResult) || error.GetIdentifier() != kCannotExtrapolate ||
        !corner.mayStayOpen) {
      throw;
    }
    VyrRemoveLocated(error);
  }
  if (!corner.IsFilled()) corner.reach = JoinOverJump(run, corner);
}
