#include "ParallelVerdict.h"

#include <algorithm>
#include <cmath>

#include "GuideEnds.h"
#include "OffsetBand.h"
#include "ParallelChecks.h"
#include "ParallelEnds.h"
#include "ParallelFilters.h"
#include "ParallelFront.h"
#include "ParallelJunction.h"
#include "PlaceOnWire.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrKroVersionLevels.h"
#include "VyrLengthOfEdges.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrWarnIfAsked.h"
#include "VyrWire.h"
#include "VyrWireIntersectionChecker.h"
#include "WirePlaces.h"

namespace {

using Way = WirePlaces::Way;

// As little as a distance may be off beside gaps tells nothing.
double GetLeastRoom(const ParallelTask& task) {
  constexpr double kWidths = 10;
  return kWidths * std::max(task.resolution, GetWidestGap(task.support));
}

VyrMathPoint EvalInside(const VyrEdge& edge, double ratio) {
  VyrCrvParam at;
  at.SetParam(ratio, edge.GetLimits());
  return edge.GetCurve()->EvalPoint(at);
}

// Sharp corners cut off more than round ones: all before both lines that meet at the tip. What has a corner of the
// other side nearest lies there itself.
bool IsCutOff(const VyrParallelRun& run, const Way& nearest, double distance) {
  const auto isBefore = [&](const VyrG1Parallel& from, const VyrG1Parallel& to) {
    if (to.rank != from.rank % run.working.pieces->GetNbDomains() + 1) return false;
    const GuideEnd ends[2] = {{from.guide, 0}, {to.guide, 1}};
    if (!ends[0].isFound || !ends[1].isFound) return false;
    VyrTopData silent(run.configuration);
    VyrMathVector normal = EvalShellNormal(run.factory, &silent, run.support, ends[0].vertex) * run.side;
    normal.Normalize();
    if ((ends[0].tangent ^ ends[1].tangent) * normal >= 0)
      return nearest.to.DistanceTo(ends[0].place) <= run.resolution;
    const VyrMathVector way = nearest.from - ends[0].place;
    return way * ends[0].tangent > 0 && way * ends[1].tangent < 0 && way * (normal ^ ends[0].tangent) < distance &&
           way * (normal ^ ends[1].tangent) < distance;
  };
  const std::size_t count = run.parallels.size();
  for (std::size_t i = 0; i < count; ++i) {
    if (isBefore(run.parallels[i], run.parallels[(i + 1) % count])) return true;
  }
  return false;
}

// For a constant distance in space: beyond the middle of some raw edge all is farther from the wire, and what was cut
// may not have vanished.
bool HasParallel(const VyrParallelRun& run) {
  const double distance = std::abs(run.leastDistance);
  if (run.Varies()) return false;
  // An inset that has just collapsed has no room beyond.
  const double room = GetLeastRoom(run);
  const bool isSharp = run.extrapolationTool->GetExtrapInfo() == VyrExtrapolTangency;
  const WirePlaces guide(run.working.body);
  return std::ranges::any_of(run.parallels, [&](const VyrG1Parallel& parallel) {
    return std::ranges::any_of(VyrCellsOf<VyrEdge>(parallel.raw), [&](const VyrEdge* edge) {
      constexpr int kSteps = 10;
      for (int i = 1; i < kSteps; ++i) {
        const Way way = guide.FindWay(EvalInside(*edge, static_cast<double>(i) / kSteps));
        if (way.length < distance / 2) continue;
        const Way beyond = guide.FindWay(way.from + (way.from - way.to) * (room / way.length));
        if (beyond.length > distance + room / 2 && !(isSharp && IsCutOff(run, beyond, distance + room))) return true;
      }
      return false;
    });
  });
}

// A place is nearer to the wire in space than the distance, on either side.
bool ComesNear(const VyrParallelRun& run) {
  if (!run.distanceTool->MeasuresInSpace() || run.Varies()) return false;
  const double distance = std::min(std::abs(run.leastDistance), std::abs(run.greatestDistance));
  const double room = std::max({run.resolution, 2 * GetWidestGap(run.support), run.GetLeeway()});
  // Sharp corners of lines that reach past each other come nearer; round ones can be drawn anew.
  const bool isRound = run.extrapolationTool->GetExtrapInfo() == VyrExtrapolCorner;
  const double least = distance - room - (isRound ? 0 : GetWidestGap(run.working.body));
  // What was carried on over a round edge is nearest just behind it.
  constexpr int kSteps = 10;
  return WirePlaces(run.working.body).HasNearer(run.relimited, least, kSteps);
}

// The same on the parallel's side, with round corners: pieces between are missing then, and the others have been
// joined.
bool LacksPieceBetween(VyrParallelRun& run) {
  if (!run.distanceTool->MeasuresInSpace() || run.extrapolationTool->GetExtrapInfo() != VyrExtrapolCorner) return false;
  const double distance = std::min(std::abs(run.leastDistance), std::abs(run.greatestDistance));
  const OffsetBand band(*run.extrapolationTool, run.working.body, run.working.GetMappings(),
                        distance - GetLeastRoom(run));
  return std::ranges::any_of(VyrCellsOf<VyrEdge>(run.relimited), [&](const VyrEdge* edge) {
    return std::ranges::any_of(OffsetBand::GetPlacesInside(*edge),
                               [&](const VyrMathPoint& place) { return band.Holds(place); });
  });
}

// Whether the ends of a parallel at a distance in space lie where they may. Models of one old level refuse what newer
// ones only warn of.
bool CheckEndsInSpace(VyrParallelRun& run) {
  const bool refuses = run.IsAtLevel(VyrKroVersionLevel_EuclidianParallel_CheckRelimitation) &&
                       !run.IsAtLevel(VyrKroVersionLevel_EuclidianParallel_CheckRelimitation_BackToOldBehavior);
  const bool isAsked = refuses || run.IsAtLevel(VyrKroVersionLevel_ParallelMaintenance_R26);
  if (!run.relimited || !run.distanceTool->MeasuresInSpace() || !isAsked) return true;
  const bool isValid = CheckEuclParallelExtremities(run, run.working.body, run.relimited);
  if (!isValid && refuses) {
    run.factory->Remove(run.relimited);
    run.relimited = nullptr;
  }
  return isValid;
}

// Only the ends of the wire have images inside the shell. Those at a distance in space have been checked.
bool HasNoOpenEnds(VyrParallelRun& run) {
  if (!run.relimited || run.options.noTrim || !run.IsAtLevel(VyrKroVersionLevel_ParallelMaintenance_R26)) return true;
  int images[2] = {1, 1};
  if (!run.distanceTool->MeasuresInSpace()) {
    images[0] = images[1] = 0;
    FindImagesOfEnds(run, run.relimited, images);
  }
  const int mostInside = run.wire->GetDomain(1)->IsClosed() ? 0 : (images[0] != 0) + (images[1] != 0);
  return VyrCountEndsInside(run.relimited, run.support) <= mostInside;
}

// What passes the start of an open wire may come nearer to it, and over folds what leads about a corner.
bool LeadsTooNear(VyrParallelRun& run) {
  if (run.options.noTrim) return false;
  return ComesNearAlongShell(run) || ComesNear(run);
}

// Only rings are left, though a line to the image of an end was drawn: where the wire passes its own start that line
// crosses it.
bool LacksEnds(VyrParallelRun& run) {
  if (run.options.noTrim) return false;
  for (const VyrDomain* const wire : VyrDomainsOf(run.relimited)) {
    if (!wire->IsClosed()) return false;
  }
  int images[2] = {0, 0};
  FindImagesOfEnds(run, run.parallels.front().raw, images);
  FindImagesOfEnds(run, run.parallels.back().raw, images);
  return images[0] || images[1];
}

// Of the lines beside an open wire that crosses itself, pieces may leave out those outside its loops.
bool MayLackLines(const VyrParallelRun& run) {
  VyrDomain* const guide = run.working.GetWire();
  return run.IsAtLevel(VyrNewestKroLevel) && !run.options.noTrim && !guide->IsClosed() &&
         VyrHasCrossing(run.working.body, run.configuration, guide);
}

// The whole line takes the place of sound pieces. Short lines that it misses stay.
bool TraceLostLines(VyrParallelRun& run) {
  const VyrScratch<VyrBody> pieces(run.factory, run.factory->CreateBody());
  for (VyrDomain* const line : VyrDomainsOf(run.relimited)) pieces.Get()->AddDomain(line, 3);
  run.staysUnlessMore = true;
  if (!TraceFront(run, false)) return false;
  const WirePlaces traced(run.relimited);
  const double room = GetLeastRoom(run);
  for (VyrDomain* const line : VyrDomainsOf(pieces.Get())) {
    const auto isThere = [&](const VyrEdge* edge) { return traced.FindWay(EvalInside(*edge, 0.5)).length < room; };
    if (std::ranges::none_of(VyrCellsOf<VyrEdge>(line), isThere)) run.relimited->AddDomain(line, 3);
  }
  return true;
}

// Hardly anything is left of the pieces of a ring, as when its inset has collapsed, or when they missed one another.
bool LacksMost(const VyrParallelRun& run) {
  if (run.distanceTool->MeasuresInSpace() || !run.wire->GetDomain(1)->IsClosed()) return false;
  constexpr double kLeast = 0.1;
  double drawn = 0;
  for (const VyrG1Parallel& parallel : run.parallels) drawn += VyrGetLengthOfEdges(parallel.raw);
  return VyrGetLengthOfEdges(run.relimited) < kLeast * drawn;
}

// In space the pieces of an open wire may, and those that the border parts.
bool MayLieApart(const VyrParallelRun& run) {
  return run.isParted && run.distanceTool->MeasuresInSpace() && (run.boundary || !run.wire->GetDomain(1)->IsClosed());
}

void RefuseWrongResult(VyrParallelRun& run) {
  const bool isLost = !run.relimited || !run.relimited->GetNbDomains();
  if (!run.IsAtLevel(VyrNewestKroLevel)) {
    // Older models were built with what is left.
    if (isLost && HasParallel(run)) TraceFront(run, false);
    return;
  }
  if (isLost ? !HasParallel(run) : run.options.noTrim || !(run.isSwept || LacksPieceBetween(run))) return;
  VyrListPtrVyrBody raws;
  for (const VyrG1Parallel& parallel : run.parallels) raws.Append(parallel.raw);
  ThrowLocated(run.factory, VyrTopOpInError("TopOpInParallelInvalidSol_ERR_6308"), raws);
}

}  // namespace

void JudgeParallels(VyrParallelRun& run) {
  const bool isBroken = run.isBroken && !run.distanceTool->MeasuresInSpace();
  bool isWhole = CheckEndsInSpace(run) && !run.isParted && !isBroken && HasNoOpenEnds(run);
  const bool isTooNear = run.relimited && LeadsTooNear(run);
  run.staysUnlessShort = !isTooNear && !run.IsAtLevel(VyrNewestKroLevel);
  const bool isDoubtful = run.relimited && (isTooNear || !isWhole || LacksEnds(run));
  // What is left of a front has been cut where that crosses itself.
  const bool isTraced =
      !MayLieApart(run) && (isDoubtful || LacksMost(run) ? TraceFront(run, false)
                                                         : run.relimited && MayLackLines(run) && TraceLostLines(run));
  if (isTraced) {
    isWhole = true;
  } else if (run.relimited && run.hasOpenCorner) {
    TraceOpenCorners(run);
  }
  if (run.relimited && !isWhole) VyrWarnIfAsked(*run.op, "TopOpInParallelIncompleteSolution_WNG_6328");
  RefuseWrongResult(run);
  const bool mayLoop = !isTraced && run.parallels.size() == 1 && !run.working.isClosedG1 && !run.options.noTrim;
  if (mayLoop && run.relimited) ThrowIfLooped(run, run.relimited);
}
