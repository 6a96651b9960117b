#include "VyrNarrowRegions.h"

#include <algorithm>

#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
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
}  // namespace

// Two edges that leave a corner together may both be cut at one place: what lies between them there has no width. One
// of them may be what cuts. Triangles may be cut beside that place, too: a short edge leads from one to the other.
bool VyrNarrowRegions::IsWithoutWidth(const VyrFaceArrangement::Region& region) const {
  const std::vector<VyrFaceArrangement::Use>& uses = region.front().uses;
  const auto getLength = [](const VyrFaceArrangement::Use& use) { return use.edge.edge->GetLength(); };
  const auto isBarrier = [&](const VyrFaceArrangement::Use& use) { return barriers_.contains(use.edge.edge); };
  if (region.size() != 1 || uses.size() < 2 || uses.size() > 3) return false;
  const VyrEdge* const longest = std::ranges::max_element(uses, {}, getLength)->edge.edge;
  const bool areTwo = uses.size() == 2;
  if (areTwo ? std::ranges::all_of(uses, isBarrier) : barriers_.contains(longest) || !longest->IsPolyhedral()) {
    return false;
  }
  const auto isLongest = [&](const VyrFaceArrangement::Use& use) { return use.edge.edge == longest; };
  const auto runsAlong = [&](const VyrFaceArrangement::Use& use) {
    return isLongest(use) || VyrRunsAlong(*use.edge.edge, *longest, longest->GetTolerance().GetResolution());
  };
  return std::ranges::count_if(uses, isLongest) == 1 && std::ranges::all_of(uses, runsAlong);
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

// Of two equal ones the last one; null where all of them cut.
VyrEdge* VyrNarrowRegions::FindReplaced(const VyrListPtrVyrEdge& present) const {
  VyrEdge* old = nullptr;
  for (VyrEdge* const edge : present) {
    const bool isLonger = !old || present.Size() == 2 || edge->GetLength() > old->GetLength();
    if (!barriers_.contains(edge) && isLonger) old = edge;
  }
  return old;
}

// What takes the place of an edge needs some length on the faces there.
bool VyrNarrowRegions::CanLieBeside(const VyrEdge& edge, const VyrEdge& replaced) const {
  VyrListPtrVyrCell faces;
  replaced.GetBoundedCells(scope_, faces);
  const VyrCrvLimits limits = edge.GetLimits();
  return std::ranges::all_of(faces, [&](VyrCell* face) {
    VyrSurface* const surface = static_cast<VyrFace*>(face)->GetSurface();
    if (edge.GetCurve()->GetPCurve(surface)) return true;
    VyrSurParam ends[2];
    surface->GetParam(edge.GetCurve()->EvalPoint(limits.GetLow()), ends[0]);
    surface->GetParam(edge.GetCurve()->EvalPoint(limits.GetHigh()), ends[1]);
    return ends[0].DistanceTo(ends[1]) > edge.GetTolerance().GetSmallLength();
  });
}

bool VyrNarrowRegions::Add(const VyrFaceArrangement::Region& region) {
  if (!IsWithoutWidth(region)) return false;
  VyrListPtrVyrEdge border, present;
  for (const VyrFaceArrangement::Use& use : region.front().uses) border.Append(use.edge.edge);
  // Regions in a row must not draw edges over one another that lie farther apart than places that may be one.
  VyrListPtrVyrEdge byLength = border;
  byLength.QuickSort([](const VyrEdge* a, const VyrEdge* b) { return a->GetLength() > b->GetLength() ? -1 : 1; });
  VyrListPtrVyrEdge sides[2] = {GetUnited(byLength[1]), GetUnited(byLength[2])};
  const double reach = VyrContactNodes::kReach * border[1]->GetTolerance().GetResolution();
  for (const VyrEdge* const edge : sides[0]) {
    for (const VyrEdge* const other : sides[1]) {
      const bool isLonger = edge->GetLength() > other->GetLength();
      if (edge != other && !VyrRunsAlong(isLonger ? *other : *edge, isLonger ? *edge : *other, reach)) return false;
    }
  }

  for (VyrEdge* const edge : border) AddPresent(edge, present);
  if (VyrEdge* const old = present.Size() > 1 ? FindReplaced(present) : nullptr) {
    present.Remove(old);
    const VyrEdgeChain chain = Chain(present, *old);
    const auto canLie = [&](const VyrEdge* edge) { return CanLieBeside(*edge, *old); };
    if (chain.edges.Size() > 1 && !std::ranges::all_of(chain.edges, canLie)) return false;
    if (chain.edges.Size()) {
      heirs_[old] = chain.edges;
      exchanges_.push_back({old, chain});
    }
  }
  all_.Append(border);
  for (VyrEdge* const edge : sides[1]) sides[0].AppendIfAbsent(edge);
  for (const VyrEdge* const edge : sides[0]) united_[edge] = sides[0];
  return true;
}

VyrListPtrVyrEdge VyrNarrowRegions::GetLeftOver() const {
  VyrListPtrVyrEdge left;
  for (VyrEdge* const edge : all_) {
    if (!heirs_.contains(edge) && !barriers_.contains(edge) && edge->GetHolders().Size() == 0)
      left.AppendIfAbsent(edge);
  }
  return left;
}
