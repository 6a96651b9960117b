#include "VyrNarrowRegions.h"

#include <algorithm>
#include <array>

#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrContactOperands.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// From the start of the replaced edge to its end; without an edge where these do not lead there.
VyrEdgeChain Chain(VyrListPtrVyrEdge edges, const VyrEdge& replaced) {
  VyrEdgeChain chain;
  for (const VyrVertex* at = replaced.GetStartVertex(); edges.Size();) {
    const auto next = std::ranges::find_if(edges, [&](VyrEdge* edge) { return at->IsBounding(edge); });
    if (next == edges.end()) return {};
    VyrEdge* const edge = *next;
    const bool runsAlong = edge->GetStartVertex() == at;
    chain.edges.Append(edge);
    chain.senses.Append(runsAlong ? 1 : -1);
    at = runsAlong ? edge->GetEndVertex() : edge->GetStartVertex();
    edges.Remove(edge);
  }
  return chain;
}

bool HaveSameEnds(const VyrEdge& edge, const VyrEdge& other) {
  return &other != &edge && other.GetStartVertex()->IsBounding(&edge) && other.GetEndVertex()->IsBounding(&edge);
}

// The borders of the tips of which a region may consist: it is one with up to three edges, or several that meet in
// corners, each between two edges with the same ends.
std::vector<VyrListPtrVyrEdge> GetTips(const VyrFaceArrangement::Region& region) {
  constexpr std::size_t kMostEdges = 8;
  std::vector<VyrEdge*> edges;
  for (const VyrFaceArrangement::Loop& loop : region) {
    if (loop.whole || edges.size() + loop.uses.size() > kMostEdges) return {};
    for (const VyrFaceArrangement::Use& use : loop.uses) edges.push_back(use.edge.edge);
  }
  VyrListPtrVyrEdge all;
  for (VyrEdge* const edge : edges) all.Append(edge);
  if (all.Size() < 2) return {};  // an edge closed on one vertex
  if (region.size() == 1 && (all.Size() == 2 || all.Size() == 3)) return {all};
  std::vector<VyrListPtrVyrEdge> tips;
  while (!edges.empty()) {
    VyrEdge* const edge = edges.back();
    edges.pop_back();
    const auto other = std::ranges::find_if(edges, [&](const VyrEdge* one) { return HaveSameEnds(*edge, *one); });
    if (other == edges.end()) return region.size() == 1 ? std::vector{all} : std::vector<VyrListPtrVyrEdge>{};
    tips.push_back({*other, edge});
    edges.erase(other);
  }
  return tips;
}

const VyrSurface* GetSurface(const VyrFaceArrangement::Region& region) {
  for (const VyrFaceArrangement::Loop& loop : region) {
    if (!loop.uses.empty()) return loop.uses.front().edge.pcurve->GetSurface();
  }
  return nullptr;
}

// As they lie on a surface: joined edges may be farther apart in space.
bool RunsAlongOn(const VyrSurface* surface, const VyrEdge& edge, const VyrEdge& other, double tolerance) {
  const auto getImage = [&](const VyrEdge& one) { return surface ? one.GetCurve()->GetPCurve(surface) : nullptr; };
  VyrPCurve *const own = getImage(edge), *const there = getImage(other);
  if (!own || !there) return VyrRunsAlong(edge, other, tolerance);
  const VyrCrvLimits limits = other.GetCurve()->ConvertLimits(other.GetLimits(), there);
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double ratio) {
    VyrCrvParam at;
    at.SetParam(ratio, edge.GetLimits());
    const VyrMathPoint point = own->EvalPoint(edge.GetCurve()->ConvertParam(at, own));
    const double foot = VyrFindNearest(*there, point, limits);
    return there->EvalPoint({foot, there}).DistanceTo(point) < tolerance;
  });
}
}  // namespace

// Two edges that leave a corner together may both be cut at one place: what lies between them there has no width. One
// of them may be what cuts. Or they are cut beside that place: another edge leads from one to the other at a flat
// angle.
bool VyrNarrowRegions::IsWithoutWidth(const VyrSurface* surface, const VyrListPtrVyrEdge& border) const {
  std::vector<double> lengths;
  for (const VyrEdge* const edge : border) lengths.push_back(edge->GetLength());
  const auto isBarrier = [&](const VyrEdge* edge) { return barriers_.contains(edge); };
  const VyrEdge* const longest = border[1 + static_cast<int>(std::ranges::max_element(lengths) - lengths.begin())];
  if (border.Size() == 2 ? std::ranges::all_of(border, isBarrier) : isBarrier(longest)) return false;
  // A short cut across leaves a strip of exact faces as it is; unlike a tip it has two short ends.
  const double resolution = longest->GetTolerance().GetResolution();
  const bool hasShort = *std::ranges::min_element(lengths) < VyrContactNodes::kReach * resolution;
  if (border.Size() > 3 && !longest->IsPolyhedral() && hasShort) return false;
  const auto runAlong = [&](double width) {
    return std::ranges::all_of(border, [&](const VyrEdge* edge) {
      return edge == longest || RunsAlongOn(surface, *edge, *longest, width * resolution);
    });
  };
  if (std::ranges::count(border, longest) != 1 || !runAlong(kVyrAlongEdge)) return false;
  // No other face has to follow where a free border gives way.
  return longest->GetNbBoundedCells(body_) == 1 || runAlong(kVyrOnePlace);
}

VyrListPtrVyrEdge VyrNarrowRegions::GetUnited(VyrEdge* edge) const {
  const auto known = united_.find(edge);
  return known == united_.end() ? VyrListPtrVyrEdge{edge} : known->second;
}

void VyrNarrowRegions::AddPresent(VyrEdge* edge, VyrListPtrVyrEdge& all) const {
  const auto found = heirs_.find(edge);
  if (found != heirs_.end()) {
    for (VyrEdge* const heir : found->second) AddPresent(heir, all);
  } else if (all.Locate(edge)) {
    all.Remove(edge);  // on both sides
  } else {
    all.Append(edge);
  }
}

// Of two equal ones the last one; null where all of them cut. Of two that run up to a short one it is the free border,
// so that no other face has to follow.
VyrEdge* VyrNarrowRegions::FindReplaced(const VyrListPtrVyrEdge& present) const {
  VyrEdge* old = nullptr;
  for (VyrEdge* const edge : present) {
    const bool isLonger = !old || present.Size() == 2 || edge->GetLength() > old->GetLength();
    if (!barriers_.contains(edge) && isLonger) old = edge;
  }
  const auto isFree = [&](const VyrEdge* edge) {
    return !barriers_.contains(edge) && edge->GetNbBoundedCells(body_) == 1 && edge->GetLength() > old->GetLength() / 2;
  };
  const auto free = present.Size() > 2 && old ? std::ranges::find_if(present, isFree) : present.end();
  return free == present.end() ? old : *free;
}

namespace {
// As a whole, so that it can be drawn there. The surface may end on the other side of a gap.
bool LiesOn(const VyrEdge& edge, const VyrSurface& surface, double gap) {
  const double resolution = edge.GetTolerance().GetResolution();
  std::vector<VyrMathPoint> places, feet;
  for (const double ratio : {0.0, 0.5, 1.0}) {
    VyrCrvParam at;
    VyrSurParam foot;
    at.SetParam(ratio, edge.GetLimits());
    places.push_back(edge.GetCurve()->EvalPoint(at));
    if (!surface.GetParam(places.back(), foot)) return false;
    feet.push_back(surface.EvalPoint(foot));
    if (feet.back().DistanceTo(places.back()) > kVyrOnePlace * resolution + gap) return false;
  }
  return feet[0].DistanceTo(feet[2]) > places[0].DistanceTo(places[2]) / 2;
}
}  // namespace

// An edge that takes the place of another one may have to be drawn on the faces there.
bool VyrNarrowRegions::CanLieBeside(const VyrEdge& edge, const VyrEdge& replaced) const {
  VyrListPtrVyrCell faces;
  replaced.GetBoundedCells(scope_, faces);
  return std::ranges::all_of(faces, [&](VyrCell* face) {
    const VyrSurface* const surface = static_cast<VyrFace*>(face)->GetSurface();
    return edge.GetCurve()->GetPCurve(surface) || LiesOn(edge, *surface, VyrGetGapOf(&replaced));
  });
}

// Regions in a row must not draw edges over one another that lie farther apart than places that may be one: in the gap
// of a joint also those on both sides of it.
bool VyrNarrowRegions::CanUnite(const VyrListPtrVyrEdge& one, const VyrListPtrVyrEdge& other, double reach) {
  return std::ranges::all_of(one, [&](const VyrEdge* edge) {
    return std::ranges::all_of(other, [&](const VyrEdge* next) {
      const bool isLonger = edge->GetLength() > next->GetLength();
      const double gap = std::max(VyrGetGapOf(edge), VyrGetGapOf(next));
      return edge == next || VyrRunsAlong(isLonger ? *next : *edge, isLonger ? *edge : *next, reach + gap);
    });
  });
}

bool VyrNarrowRegions::Add(const VyrFaceArrangement::Region& region) {
  const std::vector<VyrListPtrVyrEdge> tips = GetTips(region);
  const VyrSurface* const surface = GetSurface(region);
  const auto isWithoutWidth = [&](const VyrListPtrVyrEdge& border) { return IsWithoutWidth(surface, border); };
  if (tips.empty() || !std::ranges::all_of(tips, isWithoutWidth) || !AddTip(tips.front()))
    return GiveUp(region.front());
  for (std::size_t i = 1; i < tips.size(); ++i) AddTip(tips[i]);
  return true;
}

bool VyrNarrowRegions::AddTip(const VyrListPtrVyrEdge& border) {
  VyrListPtrVyrEdge byLength = border, present;
  byLength.QuickSort([](const VyrEdge* a, const VyrEdge* b) { return a->GetLength() > b->GetLength() ? -1 : 1; });
  VyrListPtrVyrEdge united = GetUnited(byLength[1]);
  const VyrListPtrVyrEdge others = GetUnited(byLength[2]);
  if (!CanUnite(united, others, VyrContactNodes::kReach * border[1]->GetTolerance().GetResolution())) return false;

  for (VyrEdge* const edge : border) AddPresent(edge, present);
  if (VyrEdge* const old = present.Size() > 1 ? FindReplaced(present) : nullptr) {
    present.Remove(old);
    const VyrEdgeChain chain = Chain(present, *old);
    // Of edges no longer than places that may be one, none runs beside the other.
    const bool isDrawnAnew =
        chain.edges.Size() > 1 || old->GetLength() < VyrContactNodes::kReach * old->GetTolerance().GetResolution();
    const auto canLie = [&](const VyrEdge* edge) { return CanLieBeside(*edge, *old); };
    if (isDrawnAnew && !std::ranges::all_of(chain.edges, canLie)) return false;
    if (chain.edges.Size()) {
      heirs_[old] = chain.edges;
      exchanges_.push_back({old, chain, isDrawnAnew});
    }
  }
  all_.Append(border);
  for (VyrEdge* const edge : others) united.AppendIfAbsent(edge);
  for (const VyrEdge* const edge : united) united_[edge] = united;
  return true;
}

// Between a cut and free borders no other face has to follow.
bool VyrNarrowRegions::GiveUp(const VyrFaceArrangement::Loop& loop) {
  const auto isNeeded = [&](const VyrFaceArrangement::Use& use) {
    return !barriers_.contains(use.edge.edge) && use.edge.edge->GetNbBoundedCells(body_) > 1;
  };
  if (!loop.isFlat || std::ranges::any_of(loop.uses, isNeeded)) return false;
  for (const VyrFaceArrangement::Use& use : loop.uses) all_.Append(use.edge.edge);
  return true;
}

VyrFaceArrangement::Region VyrNarrowRegions::CloseSlits(VyrFaceArrangement::Region region) {
  const VyrSurface* const surface = GetSurface(region);
  for (VyrFaceArrangement::Loop& loop : region) {
    std::vector<VyrFaceArrangement::Use>& uses = loop.uses;
    for (std::size_t i = 0; uses.size() > 1 && i < uses.size();) {
      const std::size_t next = (i + 1) % uses.size();
      VyrEdge *const edge = uses[i].edge.edge, *const back = uses[next].edge.edge;
      if (!HaveSameEnds(*edge, *back) || !IsWithoutWidth(surface, {edge, back}) || !AddTip({edge, back})) {
        ++i;
        continue;
      }
      uses.erase(uses.begin() + std::max(i, next));
      uses.erase(uses.begin() + std::min(i, next));
    }
  }
  std::erase_if(region, [](const VyrFaceArrangement::Loop& loop) { return loop.uses.empty() && !loop.whole; });
  return region;
}

VyrListPtrVyrEdge VyrNarrowRegions::GetLeftOver() const {
  VyrListPtrVyrEdge left;
  for (VyrEdge* const edge : all_) {
    if (!heirs_.contains(edge) && !barriers_.contains(edge) && edge->GetHolders().Size() == 0)
      left.AppendIfAbsent(edge);
  }
  return left;
}
