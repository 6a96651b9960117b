/*
 * Searches for edges to merge by comparing faces or edges directly, and treats faces that lie on
 * themselves. ForEachPairOfFaces supplies the pairs whose boxes meet within the tolerance.
 * IdentifyMergesOfFaces only proposes merges for such pairs, while MergeEdgesOfFaces carries them
 * out at once through MergeWithBestPartner, so earlier pairs affect later ones.
 * TreatAutoMergingFaces removes faces or ends the join, and CheckHybTopo calls it below a certain
 * level.
 */
#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrTopData.h"

// Merging as it was before the search over vertices: face by face, each edge at once with its best partner. Models of
// those levels are still joined that way.

void VyrHybNewAssembleShell::IdentifyMergesOfNewEdges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list,
                                                      std::size_t known) {
  // Only edges from `known` on look for partners, but among all edges. With `known` 10 and 12
  // edges, numbers 10 and 11 are compared with all the others, and old edges are not compared with
  // each other again.
  for (std::size_t i = known; i < edges_.size(); ++i) {
    VyrHybNewEdge* const edge = edges_[i].get();
    if (!filter.AcceptsEdge(edge)) continue;
    for (const auto& other : edges_) {
      if (other.get() == edge || !filter.AcceptsEdge(other.get()) || edge->SharesFaceWith(other.get())) continue;
      ProposeMerge(edge, other.get(), filter, list);
    }
  }
}

template <class Use>
void VyrHybNewAssembleShell::ForEachPairOfFaces(Use use) {
  const auto takesPart = [this](const VyrHybNewFace& face) {
    return !face.IsRemoved() && (!IsLocalJoinActive() || face.IsLocalJoinFace());
  };
  for (std::size_t i = 0; i < faces_.size(); ++i) {
    // The first face is tested again at each step, because `use` may remove it by a merge.
    // Starting at i + 1 gives each pair once.
    for (std::size_t j = i + 1; j < faces_.size() && takesPart(*faces_[i]); ++j) {
      if (!takesPart(*faces_[j])) continue;
      if (faces_[i]->GetBoundingBox()->IsIntersecting(*faces_[j]->GetBoundingBox(), GetTolerance())) {
        use(*faces_[i], *faces_[j]);
      }
    }
  }
}

void VyrHybNewAssembleShell::IdentifyMergesOfFaces(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list) {
  ForEachPairOfFaces([&](const VyrHybNewFace& a, const VyrHybNewFace& b) {
    for (const VyrHybNewFaceBounding* along : a.GetBorders()) {
      if (!filter.AcceptsEdge(along->GetEdge())) continue;
      for (const VyrHybNewFaceBounding* border : b.GetBorders()) {
        // Faces that already share the edge have nothing to merge along it.
        if (border->GetEdge() == along->GetEdge() || !filter.AcceptsEdge(border->GetEdge())) continue;
        ProposeMerge(along->GetEdge(), border->GetEdge(), filter, list);
      }
    }
  });
}

void VyrHybNewAssembleShell::MergeEdgesOfFaces(VyrHybMergeFilters& filter, int progress) {
  // Faces that lie on themselves wait for the second round, or follow the lead of their neighbour.
  for (const bool isFirst : {true, false}) {
    ForEachPairOfFaces([&](const VyrHybNewFace& first, const VyrHybNewFace& second) {
      const bool firstWaits = first.IsAutoIntersectingAtTol(), secondWaits = second.IsAutoIntersectingAtTol();
      // The first round takes pairs in which at least one face does not wait, the second those in
      // which both do. If only the first face waits, the second one leads and the pair is done in
      // the first round.
      if (isFirst ? firstWaits && secondWaits : !firstWaits || !secondWaits) return;
      const VyrHybNewFace &leading = isFirst && firstWaits ? second : first,
                          &other = isFirst && firstWaits ? first : second;
      std::vector<VyrHybNewEdge*> edges;
      // The edges are copied out because merges are carried out in the loop below, which must not
      // depend on the borders staying as they are.
      for (const VyrHybNewFaceBounding* border : leading.GetBorders()) edges.push_back(border->GetEdge());
      for (VyrHybNewEdge* edge : edges) {
        if (filter.AcceptsEdge(edge)) MergeWithBestPartner(edge, other, filter);
      }
    });
    Advance(progress / 2);
  }
}

void VyrHybNewAssembleShell::MergeWithBestPartner(VyrHybNewEdge* edge, const VyrHybNewFace& face,
                                                  VyrHybMergeFilters& filter) {
  constexpr double kLongForItsGap = 10;
  std::unique_ptr<VyrHybPotentialMerge> best;
  for (const VyrHybNewFaceBounding* border : face.GetBorders()) {
    auto merge = VyrHybPotentialMerge::Create(*this, edge, -1, border->GetEdge(), -1, filter);
    if (!merge) continue;
    const double gap = merge->GetGap();
    // Good means no gap beyond the resolution, or a common length of more than ten times the gap.
    // A gap of 0.02 with a length of 0.5 is good, since 0.5 exceeds 0.2.
    const bool isGood = gap <= resolution_ || merge->GetCommonLength() > kLongForItsGap * gap;
    if (!best) {
      best = std::move(merge);
    } else if (isGood || 2 * gap < best->GetGap() || merge->GetNbCommonVertices() > best->GetNbCommonVertices()) {
      // A later candidate wins if it is good, has less than half the gap, or shares more vertices.
      // Against a best gap of 0.08, one of 0.03 wins but 0.05 does not by its gap alone. The
      // attempt with the loser is taken back while `best` still names its edge.
      RemoveMergeAttempt(edge, best->GetEdge(2));
      best = std::move(merge);
    } else if (IsDumpActive()) {
      VyrKroOutput& out = VyrKroOutput::GetOut();
      edge->DumpTags(out);
      out << " could be merged with ";
      best->GetEdge(2)->DumpTags(out);
      out << " or ";
      border->GetEdge()->DumpTags(out);
      out << " ;no criteria for selection !! First is selected by default !!! \n";
    }
    // The first good partner ends the search, so the order of the borders matters when several
    // would do.
    if (isGood) break;
  }
  // Carried out only after the loop, which walks over the borders of a face that the merge may
  // change.
  if (best) best->Execute(filter);
}

void VyrHybNewAssembleShell::TreatAutoMergingFaces(const Faces& faces, const Edges& edges) {
  constexpr const char* kKey = "TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555";
  if (!faces.Size()) return;
  VyrListPtrVyrCell cells;
  for (const VyrHybNewFace* face : faces) cells.Append(face->GetOriginCell());
  if (IsAtLevel(VyrKroVersionLevel_Assemble_OneShot)) {
    // Without edges there is nothing to tell, and the faces are kept.
    if (!edges.Size()) return;
    VyrListPtrVyrCell faceCells, edgeCells;
    for (const VyrHybNewEdge* edge : edges) edge->CollectOriginalCells(faceCells, edgeCells);
    TellDiscardedFaces(faceCells, edgeCells, kKey);
  } else if (!GetSuppressMode()) {
    VyrBody* const body = MakeBodyOfCells(cells);
    VyrTopData data(GetSoftwareConfiguration());
    const std::unique_ptr<VyrFaceBoundaryIntersectionChecker> checker(
        VyrCreateFaceBoundaryIntersectionChecker(GetFactory(), &data, body));
    checker->SetDiagnosisMode(1);
    checker->SetTopologicalResultMode(1);
    checker->Run();
    VyrListPtrVyrBody shown{body};
    if (VyrBody* crossings = checker->GetResult()) shown.Append(crossings);
    // On these older levels, the removal below is therefore reached only in suppress mode.
    VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, shown));
  }
  for (VyrHybNewFace* face : faces) {
    // The input face is stored before its working copy is removed.
    if (GetSuppressMode()) StoreSuppressedFaces(static_cast<VyrFace*>(face->GetOriginCell()));
    face->Remove(1);
  }
}

bool VyrHybNewAssembleShell::GrowShell(VyrHybNewFace* face) {
  shells_.push_back(std::make_unique<VyrHybNewShell>(static_cast<int>(shells_.size()) + 1));
  // A new stamp makes all faces count as unvisited, so this shell can take in faces that another
  // one has reached. CreateHybShells instead uses one stamp for all its shells.
  return shells_.back()->Grow(face, ++stamp_);
}
