// Wires of a parallel that must not reach the result, and what its cleaning has to spare.
#include <algorithm>
#include <cmath>
#include <optional>

#include "GuideEnds.h"
#include "HybridFactories.h"
#include "OffsetBand.h"
#include "ParallelChecks.h"
#include "PlaceOnWire.h"
#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDistanceTool.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopParallelCx2.h"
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

}  // namespace

int VyrTopParallelCx2::SuppressInvalidDomains(VyrGeoFactory* factory, VyrTopData* topData, VyrBody*& wires,
                                              const VyrRawCollint& invalid, int& nbDomains,
                                              VyrKroJournalList* journal) {
  if (VyrIsMissing({factory, topData, wires})) return 0;
  VyrTopData silent(topData->GetSoftwareConfiguration());
  const std::unique_ptr<VyrWireIntersectionChecker> checker(VyrCreateWireIntersectionChecker(factory, &silent, wires));
  checker->Run();
  int answer = 0;
  if (!checker->GetLogicalResult()) {
    VyrUnfinishedBody valid(factory);
    VyrListPtrVyrGeometry deleted;
    for (int i = 1; i <= wires->GetNbDomains(); ++i) {
      if (invalid.Locate(i))
        deleted.Append(GetCellsToReport(wires->GetDomain(i)));
      else
        valid.Get()->AddDomain(wires->GetDomain(i), 3);
    }
    if (valid.Get()->GetNbDomains()) {
      if (journal) journal->ReportDeletion(deleted);
      factory->Remove(wires);
      wires = valid.Keep();
      answer = 1;
    }
  }
  nbDomains = wires->GetNbDomains();
  return answer;
}

void VyrTopParallelCx2::ListEndCellsOfOpenWires(VyrBody* wires, VyrListPtrVyrCell& cells) {
  if (VyrIsMissing({wires})) return;
  VyrTopData data(GetSoftwareConfiguration());
  for (VyrDomain* const domain : VyrDomainsOf(wires)) {
    const auto* const wire = VyrAs<VyrWire>(domain);
    if (!wire || wire->IsClosed() || wire->GetNbCells() < 2) continue;
    for (const int position : {1, wire->GetNbCells()}) {
      auto* const edge = static_cast<VyrEdge*>(wire->GetCell(position));
      if (edge->GetClosingMark() != 1 || VyrIsMissing({edge->GetStartVertex(), edge->GetEndVertex()})) continue;
      cells.Append(edge->GetStartVertex());
      cells.Append(edge->GetEndVertex());
      edge->SetClosingMark(&data, 0);
      cells.Append(edge);
    }
  }
  cells.RemoveDuplicates();
}

int VyrTopParallelCx2::CasDeLaMarche(const std::vector<VyrG1Parallel>& parallels) {
  if (!GetFactory() || !wire_ || !wire_->GetDomain(1) || wire_->GetDomain(1)->IsClosed() || parallels.empty()) return 0;
  int answer = 0;
  for (const std::size_t at : {std::size_t{0}, parallels.size() - 1}) {
    const VyrG1Parallel& parallel = parallels[at];
    VyrVertex* vertex = nullptr;
    if (at == 0 && parallel.start > 0)
      vertex = GetEnd(parallel.raw, parallel.start, false);
    else if (parallel.end >= 1)
      vertex = GetEnd(parallel.raw, parallel.end, true);
    try {
      if (vertex && ComputeInMatterAtVertex(vertex) > 0) answer = static_cast<int>(at) + 1;
    } catch (const VyrError&) {
      // Not known to lie in matter.
    }
  }
  SaveForDebug("CasDeLaMarche", {workingWire_, parallels.front().guide, parallels.back().guide, parallels.front().raw,
                                 parallels.back().raw});
  return answer;
}

bool VyrTopParallelCx2::PartsShell(const VyrBody* boundary) {
  const VyrDomain* const guide = workingWire_->GetDomain(1);
  if (guide->IsClosed()) return true;
  VyrVertex* ends[2] = {nullptr, nullptr};
  guide->GetExtremities(ends[0], ends[1]);
  if (!boundary || !ends[0] || !ends[1]) return false;
  const double tolerance = std::max(GetFactory()->GetResolution(), GetWidestGap(support_));
  for (const VyrDomain* const border : VyrDomainsOf(boundary)) {
    const WirePlaces places(border);
    const auto isThere = [&](VyrVertex* end) { return places.FindWay(end->GetMathPoint()).length <= tolerance; };
    if (std::ranges::all_of(ends, isThere)) return true;
  }
  return false;
}

void VyrTopParallelCx2::SelectWiresOutOfMatter(VyrBody* wires, VyrBody* kept, bool isShellParted, short level,
                                               VyrKroJournalList* journal, int& hasDropped) {
  if (VyrIsMissing({wires, kept})) return;
  const bool usesMiddle =
      level >= VyrKroVersionLevel_Parallel_VertexOfDomain || CheckEnvOrVersion("TarsenGI01", 0, nullptr);
  const std::optional<double> band = extrapolationTool_ ? OffsetBand::FindWidth(*extrapolationTool_) : std::nullopt;
  const double gap = GetWidestGap(workingWire_);
  // Where the parallel is some way off. Such a place lies on neither side, and counts as out of matter.
  const auto isOnGuide = [&](VyrVertex* vertex) {
    double offset = 0, distance = 0;
    ComputeInMatterAtVertex(vertex, &offset, &distance);
    const double resolution = GetFactory()->GetResolution();
    return distance <= resolution && offset > 2 * resolution && offset < VyrMathInfinite;
  };
  const auto isOutOfMatter = [&](VyrWire* wire) {
    const int count = wire->GetNbCells();
    int first = 0, last = count;
    if (usesMiddle && count > 1 && IsShared(wire->GetVertex(0), wire, wires) &&
        (wire->IsClosed() || IsShared(wire->GetVertex(count), wire, wires)))
      first = last = count / 2;
    if (ComputeInMatterAtVertex(wire->GetVertex(first)) >= 1) return false;
    if (isOnGuide(wire->GetVertex(0)) && isOnGuide(wire->GetVertex(count))) return false;
    return level < VyrKroVersionLevel_Parallel_CheckExtremitiesAfterTrim ||
           ComputeInMatterAtVertex(wire->GetVertex(last)) < 1 || TestCrossingWithWorkingWire(wire) != 0;
  };
  std::optional<WirePlaces> guide;
  for (VyrDomain* const domain : VyrDomainsOf(wires)) {
    auto* const wire = VyrAs<VyrWire>(domain);
    if (VyrIsMissing({wire})) continue;
    // Where the guide parts its two sides the nearest place tells, and it does so for closed parallels. Others may come
    // near on the side that has no parallel.
    const bool isParted = band && (wire->IsClosed() || isShellParted);
    if (isParted && !guide) guide.emplace(workingWire_);
    const bool isKept = isParted ? IsApart(wire, *guide, *band - gap) : isOutOfMatter(wire);
    if (isKept) {
      kept->AddDomain(wire, 3);
      continue;
    }
    hasDropped = 1;
    if (journal) journal->ReportDeletion(GetCellsToReport(wire));
  }
}

namespace {

// As little as a distance may be off beside gaps tells nothing.
double GetLeastRoom(const VyrParallelRun& run, const VyrBody* support) {
  constexpr double kWidths = 10;
  return kWidths * std::max(run.resolution, GetWidestGap(support));
}

VyrMathPoint EvalInside(const VyrEdge& edge, double ratio) {
  VyrCrvParam at;
  at.SetParam(ratio, edge.GetLimits());
  return edge.GetCurve()->EvalPoint(at);
}

// Sharp corners cut off more than round ones: all before both lines that meet at the tip. What has a corner of the
// other side nearest lies there itself.
bool IsCutOff(const VyrParallelRun& run, VyrBody* support, const Way& nearest, double distance) {
  const auto isBefore = [&](const VyrG1Parallel& from, const VyrG1Parallel& to) {
    if (to.rank != from.rank % run.g1Wires->GetNbDomains() + 1) return false;
    const GuideEnd ends[2] = {{from.guide, 0}, {to.guide, 1}};
    if (!ends[0].isFound || !ends[1].isFound) return false;
    VyrTopData silent(run.data.GetSoftwareConfiguration());
    VyrMathVector normal = EvalShellNormal(run.factory, &silent, support, ends[0].vertex) * run.side;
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

}  // namespace

bool VyrTopParallelCx2::IsApart(const VyrWire* wire, const WirePlaces& guide, double least) {
  // All of a piece between two crossings is as near as the distance, or all of it is nearer. Where sharp corners make
  // it longer than the wire beside it, it comes nearest at one of its ends.
  std::vector<Way> ways;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
    for (const VyrMathPoint& place : OffsetBand::GetPlacesInside(*edge)) ways.push_back(guide.FindWay(place));
  }
  std::ranges::stable_sort(ways, {}, &Way::length);
  const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  if (ways.empty() || ways.front().length >= least) return true;
  // Over a bent shell the way is longer than the distance in space. To a corner of the border none may be found: the
  // next place tells then.
  const auto isNearer = [&](std::size_t first) {
    for (std::size_t i = first; i < ways.size(); ++i) {
      const std::optional<double> length = tool ? tool->FindWay(support_, ways[i].from, ways[i].to) : std::nullopt;
      if (length) return *length < least;
    }
    return true;
  };
  // One place may be nearer on a way round a hole of the shell: then half of the piece must be, too.
  return !isNearer(0) || !isNearer(ways.size() / 2);
}

bool VyrTopParallelCx2::HasParallel(const VyrParallelRun& run) {
  const double distance = std::abs(run.leastDistance);
  if (run.greatestDistance - run.leastDistance > run.resolution) return false;
  // An inset that has just collapsed has no room beyond.
  const double room = GetLeastRoom(run, support_);
  const bool isSharp = extrapolationTool_->GetExtrapInfo() == VyrExtrapolTangency;
  const WirePlaces guide(workingWire_);
  return std::ranges::any_of(run.parallels, [&](const VyrG1Parallel& parallel) {
    return std::ranges::any_of(VyrCellsOf<VyrEdge>(parallel.raw), [&](const VyrEdge* edge) {
      constexpr int kSteps = 10;
      for (int i = 1; i < kSteps; ++i) {
        const Way way = guide.FindWay(EvalInside(*edge, static_cast<double>(i) / kSteps));
        if (way.length < distance / 2) continue;
        const Way beyond = guide.FindWay(way.from + (way.from - way.to) * (room / way.length));
        if (beyond.length > distance + room / 2 && !(isSharp && IsCutOff(run, support_, beyond, distance + room)))
          return true;
      }
      return false;
    });
  });
}

bool VyrTopParallelCx2::ComesNear(const VyrParallelRun& run, bool onAnySide) {
  const bool varies = run.greatestDistance - run.leastDistance > run.resolution;
  if (!distanceTool_->MeasuresInSpace() || (onAnySide && varies) ||
      (!onAnySide && extrapolationTool_->GetExtrapInfo() != VyrExtrapolCorner)) {
    return false;
  }
  const double distance = std::min(std::abs(run.leastDistance), std::abs(run.greatestDistance));
  const double room = onAnySide ? std::max(run.resolution, 2 * GetWidestGap(support_)) : GetLeastRoom(run, support_);
  // Sharp corners of lines that reach past each other come nearer; round ones can be drawn anew.
  const bool isRound = extrapolationTool_->GetExtrapInfo() == VyrExtrapolCorner;
  const double least = distance - room - (isRound ? 0 : GetWidestGap(workingWire_));
  // What was carried on over a round edge is nearest just behind it.
  constexpr int kSteps = 10;
  if (onAnySide) return WirePlaces(workingWire_).HasNearer(run.relimited, least, kSteps);
  const OffsetBand band(*extrapolationTool_, workingWire_, mappings_.empty() ? nullptr : mappings_.data(), least);
  return std::ranges::any_of(VyrCellsOf<VyrEdge>(run.relimited), [&](const VyrEdge* edge) {
    return std::ranges::any_of(OffsetBand::GetPlacesInside(*edge),
                               [&](const VyrMathPoint& place) { return band.Holds(place); });
  });
}

int VyrTopParallelCx2::TestCrossingWithWorkingWire(VyrDomain* wire) {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({wire, factory, extrapolationTool_, workingWire_})) return 99;
  try {
    VyrTopData silent(GetSoftwareConfiguration());
    const VyrScratch<VyrBody> body(factory, factory->CreateBody());
    body.Get()->AddDomain(wire, 3);
    const std::unique_ptr<VyrHybIntersect> crossing(VyrCreateTopIntersect(factory, &silent, body.Get(), workingWire_));
    crossing->Run();
    const VyrScratch<VyrBody> common(factory, crossing->GetResult());
    return common.Get() && common.Get()->GetNbDomains() ? 0 : 1;
  } catch (const VyrError&) {
    return 1;
  }
}
