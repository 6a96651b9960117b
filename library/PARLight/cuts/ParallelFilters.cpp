#include "ParallelFilters.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "HybridFactories.h"
#include "OffsetBand.h"
#include "ParallelChecks.h"
#include "ParallelEnds.h"
#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireIntersectionChecker.h"
#include "WirePlaces.h"

namespace {

// The edges in order, then the free ends.
VyrListPtrVyrGeometry GetCellsToReport(const VyrDomain* domain) {
  VyrListPtrVyrGeometry cells;
  for (int i = 1; i <= domain->GetNbCells(); ++i) cells.Append(domain->GetCell(i));
  VyrVertex *first = nullptr, *last = nullptr;
  if (domain->GetDimension() == 1) domain->GetExtremities(first, last);
  if (first) cells.Append(first);
  if (last) cells.Append(last);
  return cells;
}

// The vertex ends another wire of the body, or lies on a closed one.
bool IsShared(const VyrVertex* vertex, const VyrDomain* own, const VyrBody* body) {
  for (VyrDomain* const domain : VyrDomainsOf(body)) {
    const auto* const wire = VyrAs<VyrWire>(domain);
    if (!wire || wire == own) continue;
    const int position = wire->GetVertexPosition(vertex);
    if (position == 0 || position == wire->GetNbCells() || (position > 0 && wire->IsClosed())) return true;
  }
  return false;
}

// The end of a domain, or its lone vertex.
VyrVertex* GetEnd(const VyrBody* body, int index, bool atEnd) {
  const VyrDomain* const domain = body ? body->GetDomain(index) : nullptr;
  if (!domain) return nullptr;
  if (auto* const vertex = VyrAs<VyrVertex>(domain->GetCell(1))) return vertex;
  VyrVertex *first = nullptr, *last = nullptr;
  domain->GetExtremities(first, last);
  return atEnd ? last : first;
}

using Way = WirePlaces::Way;

// No place of the wire is nearer to the whole guide than that.
bool IsApart(const ParallelTask& task, const VyrWire* wire, const WirePlaces& guide, double least) {
  // All of a piece between two crossings is as near as the distance, or all of it is nearer. Where sharp corners make
  // it longer than the wire beside it, it comes nearest at one of its ends.
  std::vector<Way> ways;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
    for (const VyrMathPoint& place : OffsetBand::GetPlacesInside(*edge)) ways.push_back(guide.FindWay(place));
  }
  std::ranges::stable_sort(ways, {}, &Way::length);
  const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(task.distanceTool);
  if (ways.empty() || ways.front().length >= least) return true;
  // Over a bent shell the way is longer than the distance in space. To a corner of the border none may be found: the
  // next place tells then.
  const auto isNearer = [&](std::size_t first) {
    for (std::size_t i = first; i < ways.size(); ++i) {
      const std::optional<double> length = tool ? tool->FindWay(task.support, ways[i].from, ways[i].to) : std::nullopt;
      if (length) return *length < least;
    }
    return true;
  };
  // One place may be nearer on a way round a hole of the shell: then half of the piece must be, too.
  return !isNearer(0) || !isNearer(ways.size() / 2);
}

// The working wire is closed, or leads from one place of a border to another.
bool PartsShell(const VyrParallelRun& run) {
  const VyrDomain* const guide = run.working.GetWire();
  if (guide->IsClosed()) return true;
  VyrVertex* ends[2] = {nullptr, nullptr};
  guide->GetExtremities(ends[0], ends[1]);
  if (!run.boundary || !ends[0] || !ends[1]) return false;
  const double tolerance = std::max(run.resolution, GetWidestGap(run.support));
  for (const VyrDomain* const border : VyrDomainsOf(run.boundary)) {
    const WirePlaces places(border);
    const auto isThere = [&](VyrVertex* end) { return places.FindWay(end->GetMathPoint()).length <= tolerance; };
    if (std::ranges::all_of(ends, isThere)) return true;
  }
  return false;
}

}  // namespace

bool SuppressInvalidDomains(const ParallelTask& task, VyrBody*& wires, const VyrRawCollint& invalid,
                            VyrKroJournalList* journal) {
  if (VyrHasCrossing(wires, task.configuration)) return false;
  VyrUnfinishedBody valid(task.factory);
  VyrListPtrVyrGeometry deleted;
  for (int i = 1; i <= wires->GetNbDomains(); ++i) {
    if (invalid.Locate(i))
      deleted.Append(GetCellsToReport(wires->GetDomain(i)));
    else
      valid.Get()->AddDomain(wires->GetDomain(i), 3);
  }
  if (!valid.Get()->GetNbDomains()) return false;
  if (journal) journal->ReportDeletion(deleted);
  task.factory->Remove(wires);
  wires = valid.Keep();
  return true;
}

const VyrG1Parallel* CasDeLaMarche(VyrParallelRun& run) {
  const std::vector<VyrG1Parallel>& parallels = run.parallels;
  if (run.wire->GetDomain(1)->IsClosed() || parallels.empty()) return nullptr;
  const VyrG1Parallel* found = nullptr;
  for (const std::size_t at : {std::size_t{0}, parallels.size() - 1}) {
    const VyrG1Parallel& parallel = parallels[at];
    VyrVertex* vertex = nullptr;
    if (at == 0 && parallel.start > 0)
      vertex = GetEnd(parallel.raw, parallel.start, false);
    else if (parallel.end >= 1)
      vertex = GetEnd(parallel.raw, parallel.end, true);
    try {
      if (vertex && ComputeInMatterAtVertex(run, vertex).isInMatter) found = &parallel;
    } catch (const VyrError&) {
      // Not known to lie in matter.
    }
  }
  SaveForDebug("CasDeLaMarche", {run.working.body, parallels.front().guide, parallels.back().guide,
                                 parallels.front().raw, parallels.back().raw});
  return found;
}

VyrBody* SelectWiresOutOfMatter(VyrParallelRun& run, VyrBody* wires) {
  const bool usesMiddle = run.IsForcedOrAtLevel(VyrKroVersionLevel_Parallel_VertexOfDomain);
  const std::optional<double> band = OffsetBand::FindWidth(*run.extrapolationTool);
  const double gap = GetWidestGap(run.working.body);
  const bool isShellParted = PartsShell(run);
  // Where the parallel is some way off. Such a place lies on neither side, and counts as out of matter.
  const auto isOnGuide = [&](VyrVertex* vertex) {
    const PlaceInMatter& place = ComputeInMatterAtVertex(run, vertex);
    return place.distance <= run.resolution && place.offset > 2 * run.resolution && place.offset < VyrMathInfinite;
  };
  const auto isOutOfMatter = [&](VyrWire* wire) {
    const int count = wire->GetNbCells();
    int first = 0, last = count;
    if (usesMiddle && count > 1 && IsShared(wire->GetVertex(0), wire, wires) &&
        (wire->IsClosed() || IsShared(wire->GetVertex(count), wire, wires)))
      first = last = count / 2;
    if (ComputeInMatterAtVertex(run, wire->GetVertex(first)).isInMatter) return false;
    if (isOnGuide(wire->GetVertex(0)) && isOnGuide(wire->GetVertex(count))) return false;
    return !run.IsAtLevel(VyrKroVersionLevel_Parallel_CheckExtremitiesAfterTrim) ||
           !ComputeInMatterAtVertex(run, wire->GetVertex(last)).isInMatter || !CrossesWorkingWire(run, wire);
  };
  std::optional<WirePlaces> guide;
  VyrUnfinishedBody kept(run.factory);
  for (VyrDomain* const domain : VyrDomainsOf(wires)) {
    auto* const wire = VyrAs<VyrWire>(domain);
    if (VyrIsMissing({wire})) continue;
    // Where the guide parts its two sides the nearest place tells, and it does so for closed parallels. Others may come
    // near on the side that has no parallel.
    const bool isParted = band && (wire->IsClosed() || isShellParted);
    if (isParted && !guide) guide.emplace(run.working.body);
    const bool isKept = isParted ? IsApart(run, wire, *guide, *band - gap) : isOutOfMatter(wire);
    if (isKept) {
      kept.Get()->AddDomain(wire, 3);
      continue;
    }
    if (run.journal) run.journal->ReportDeletion(GetCellsToReport(wire));
  }
  return kept.Keep();
}

bool CrossesWorkingWire(const VyrParallelRun& run, VyrDomain* wire) {
  VyrGeoFactory* const factory = run.factory;
  try {
    VyrTopData silent(run.configuration);
    const VyrScratch<VyrBody> body(factory, factory->CreateBody());
    body.Get()->AddDomain(wire, 3);
    const std::unique_ptr<VyrHybIntersect> crossing(
        VyrCreateTopIntersect(factory, &silent, body.Get(), run.working.body));
    crossing->Run();
    const VyrScratch<VyrBody> common(factory, crossing->GetResult());
    return common.Get() && common.Get()->GetNbDomains();
  } catch (const VyrError&) {
    return false;
  }
}

void ThrowIfLooped(const ParallelTask& task, VyrBody* wires) {
  for (VyrDomain* const domain : VyrDomainsOf(wires)) {
    if (!VyrHasCrossing(wires, task.configuration, domain)) continue;
    SaveForDebug("ParallelErrorAutoIntersect", {task.support, task.wire, wires, task.law});
    throw VyrTopOpInError(48, "TopOpInParallelLoop");
  }
}
