/*
 * Finds edges to join in two ways. The Identify methods only hand pairs to ProposeMerge with the
 * caller's list, while MergeEdgesOfFaces changes the model as it goes, through
 * MergeWithBestPartner and Execute. Both face-based ways draw their pairs from ForEachPairOfFaces,
 * and the caller's filter decides which edges may take part.
 */
#include "JoinCells.h"
#include "JoinMerger.h"
#include "VyrExtHybAssemble.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrKroOutput.h"

// Merging as it was before the search over vertices: face by face, each edge at once with its best partner. Models of
// those levels are still joined that way.

void JoinMerger::IdentifyMergesOfNewEdges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list,
                                          std::size_t known) {
  // Edges from `known` on are held against the whole list, the earlier ones included, so an old
  // edge can still find a new partner.
  for (std::size_t i = known; i < cells_.GetEdges().size(); ++i) {
    VyrHybNewEdge* const edge = cells_.GetEdges()[i].get();
    if (!filter.AcceptsEdge(edge)) continue;
    for (const auto& other : cells_.GetEdges()) {
      if (other.get() == edge || !filter.AcceptsEdge(other.get()) || edge->SharesFaceWith(other.get())) continue;
      ProposeMerge(edge, other.get(), filter, list);
    }
  }
}

template <class Use>
void JoinMerger::ForEachPairOfFaces(Use use) {
  const auto takesPart = [this](const VyrHybNewFace& face) {
    return !face.IsRemoved() && (!join_.IsLocalJoinActive() || face.IsLocalJoinFace());
  };
  // Counted by index with the size read anew, because `use` may merge edges and so change the
  // model between two pairs.
  for (std::size_t i = 0; i < cells_.GetFaces().size(); ++i) {
    // The first face is asked again before each partner: if `use` has removed it, its remaining
    // pairs are dropped at once.
    for (std::size_t j = i + 1; j < cells_.GetFaces().size() && takesPart(*cells_.GetFaces()[i]); ++j) {
      if (!takesPart(*cells_.GetFaces()[j])) continue;
      if (cells_.GetFaces()[i]->GetBoundingBox()->IsIntersecting(*cells_.GetFaces()[j]->GetBoundingBox(),
                                                                 join_.GetTolerance())) {
        use(*cells_.GetFaces()[i], *cells_.GetFaces()[j]);
      }
    }
  }
}

void JoinMerger::IdentifyMergesOfFaces(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list) {
  ForEachPairOfFaces([&](const VyrHybNewFace& a, const VyrHybNewFace& b) {
    for (const VyrHybNewFaceBounding* along : a.GetBorders()) {
      if (!filter.AcceptsEdge(along->GetEdge())) continue;
      for (const VyrHybNewFaceBounding* border : b.GetBorders()) {
        // An edge that already borders both faces has nothing to merge with itself.
        if (border->GetEdge() == along->GetEdge() || !filter.AcceptsEdge(border->GetEdge())) continue;
        ProposeMerge(along->GetEdge(), border->GetEdge(), filter, list);
      }
    }
  });
}

void JoinMerger::MergeEdgesOfFaces(VyrHybMergeFilters& filter, int progress) {
  // Faces that lie on themselves wait for the second round, or follow the lead of their neighbour.
  for (const bool isFirst : {true, false}) {
    ForEachPairOfFaces([&](const VyrHybNewFace& first, const VyrHybNewFace& second) {
      const bool firstWaits = first.IsAutoIntersectingAtTol(), secondWaits = second.IsAutoIntersectingAtTol();
      // The first round passes over pairs where both faces wait, the second takes just these. With
      // one waiting, the other face leads.
      if (isFirst ? firstWaits && secondWaits : !firstWaits || !secondWaits) return;
      const VyrHybNewFace &leading = isFirst && firstWaits ? second : first,
                          &other = isFirst && firstWaits ? first : second;
      // The edges are copied out first, since a merge may alter the borders being walked; each is
      // put to the filter only when its turn comes.
      std::vector<VyrHybNewEdge*> edges;
      for (const VyrHybNewFaceBounding* border : leading.GetBorders()) edges.push_back(border->GetEdge());
      for (VyrHybNewEdge* edge : edges) {
        if (filter.AcceptsEdge(edge)) MergeWithBestPartner(edge, other, filter);
      }
    });
    join_.Advance(progress / 2);
  }
}

void JoinMerger::MergeWithBestPartner(VyrHybNewEdge* edge, const VyrHybNewFace& face, VyrHybMergeFilters& filter) {
  constexpr double kLongForItsGap = 10;
  std::unique_ptr<VyrHybPotentialMerge> best;
  for (const VyrHybNewFaceBounding* border : face.GetBorders()) {
    auto merge = VyrHybPotentialMerge::Create(edge, -1, border->GetEdge(), -1, filter);
    if (!merge) continue;
    const double gap = merge->GetGap();
    // With a gap of 0.01 a common length of 0.2 is good, as it exceeds 0.1; 0.05 is not, unless
    // the gap is within the resolution.
    const bool isGood = gap <= cells_.GetResolution() || merge->GetCommonLength() > kLongForItsGap * gap;
    if (!best) {
      // A candidate that is not good must more than halve the gap, 0.03 against 0.08 but not 0.05,
      // or share more vertices.
      best = std::move(merge);
    } else if (isGood || 2 * gap < best->GetGap() || merge->GetNbCommonVertices() > best->GetNbCommonVertices()) {
      // Must come before the move, which replaces the merge that still names the displaced
      // partner.
      merges_.RemoveMergeAttempt(edge, best->GetEdge(2));
      best = std::move(merge);
    } else if (join_.IsDumpActive()) {
      VyrKroOutput& out = VyrKroOutput::GetOut();
      edge->DumpTags(out);
      out << " could be merged with ";
      best->GetEdge(2)->DumpTags(out);
      out << " or ";
      border->GetEdge()->DumpTags(out);
      out << " ;no criteria for selection !! First is selected by default !!! \n";
    }
    if (isGood) break;
  }
  // Executed only after the loop, as merging may change the borders of the face.
  if (best) Execute(*best, filter);
}
