/*
 * Keeps what the merging of edges has to remember between its steps: the filters, the attempts
 * made and the couples taken apart again. Couples are stored by the tags of their edges,
 * regardless of order. When an edge is replaced, EdgeMergedAndUnmerged hands its disassembled
 * couples on to the successor, and Clear empties everything for a fresh start.
 */
#include "JoinMerges.h"

#include <algorithm>

#include "JoinCells.h"
#include "VyrExtHybAssemble.h"
#include "VyrFeatureLevel.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewEdge.h"
#include "VyrKroVersionLevels.h"

JoinMerges::JoinMerges(JoinCells& cells) : cells_(cells) {}
JoinMerges::~JoinMerges() = default;

// Filters handed out by reference before this call are destroyed here and must not be used
// afterwards.
void JoinMerges::Clear() {
  for (auto& filter : filters_) filter.reset();
  attempts_.RemoveAll();
  disassembled_.RemoveAll();
  ambiguousVertexMet_ = false;
  nbSunkSolids_ = 0;
}

VyrHybMergeFilters& JoinMerges::GetOrCreateMergeFilter(short atTolerance, short moreTest) {
  // `atTolerance` has to be 0 or 1 for the places to stay distinct: 1 with `moreTest` 1 gives 3.
  // Tolerance, resolution and the non-manifold setting are read at creation only, so later changes
  // take effect after Clear.
  std::unique_ptr<VyrHybMergeFilters>& filter = filters_[2 * moreTest + atTolerance];
  if (!filter) {
    VyrExtHybAssemble& join = cells_.GetJoin();
    const double tolerance = join.GetTolerance(), resolution = cells_.GetResolution();
    filter =
        std::make_unique<VyrHybJoinMergeFilter>(atTolerance ? tolerance : resolution, tolerance, resolution, moreTest);
    filter->SetNonManifoldAllowed(join.GetNonManifoldAllowed_InternalValue());
  }
  return *filter;
}

bool JoinMerges::ObjectionForMerge(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
  return cells_.GetJoin().GetMergeEdgesFromSameShell() == 0 && edge1->SharesBaseShellWith(edge2);
}

bool JoinMerges::MergesEdgesWithGap() const {
  // The level is looked up once, on the first call, and holds for all joins; the join itself is
  // asked each time.
  static const int level = VyrGetFeatureLevel("NewJoin_NoToleranceForMergeOfEqualEdges",
                                              VyrKroVersionLevel_NewJoin_NoToleranceForMergeOfEqualEdges);
  return cells_.GetJoin().IsAtLevel(level);
}

void JoinMerges::AddDisassembledCouple(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2) {
  if (edge1 && edge2) disassembled_.Insert(edge1, edge2);
}

bool JoinMerges::BelongToDisassembledEdges(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
  // Below this level the answer is false even for couples that were recorded.
  return cells_.GetJoin().IsAtLevel(VyrKroVersionLevel_Regularize_MoreThoroughAndStable) &&
         disassembled_.Contains(edge1, edge2);
}

void JoinMerges::EdgeMergedAndUnmerged(const VyrHybNewEdge* old, VyrHybNewEdge* now) {
  if (!old || !now || disassembled_.IsEmpty()) return;
  // Partners are gathered before any couple is added, so the search sees only the old state. The
  // couples of `old` itself stay.
  std::vector<VyrHybNewEdge*> partners;
  for (const auto& edge : cells_.GetEdges()) {
    if (disassembled_.Contains(old, edge.get())) partners.push_back(edge.get());
  }
  for (VyrHybNewEdge* partner : partners) {
    AddDisassembledCouple(now, partner);
    AddMergeAttempt(now, partner);
  }
}

void JoinMerges::Couples::Insert(const VyrHybNewEdge* a, const VyrHybNewEdge* b) {
  const auto [elder, younger] = std::minmax({a->GetTag(), b->GetTag()});
  // Rows are indexed by the smaller tag: edges 7 and 3 put 7 into row 3, which needs four rows.
  if (static_cast<int>(partners_.size()) <= elder) partners_.resize(elder + 1);
  VyrFewList<int>& partners = partners_[elder];
  // Each row stays sorted and free of duplicates, which the binary search in Contains relies on.
  const int* const place = std::ranges::lower_bound(partners, younger);
  if (place == partners.end() || *place != younger) partners.insert(place - partners.begin(), younger);
}

bool JoinMerges::Couples::Contains(const VyrHybNewEdge* a, const VyrHybNewEdge* b) const {
  const auto [elder, younger] = std::minmax({a->GetTag(), b->GetTag()});
  return elder < static_cast<int>(partners_.size()) && std::ranges::binary_search(partners_[elder], younger);
}

void JoinMerges::Couples::Remove(const VyrHybNewEdge* a, const VyrHybNewEdge* b) {
  const auto [elder, younger] = std::minmax({a->GetTag(), b->GetTag()});
  // A couple that was never inserted may be removed without effect.
  if (elder < static_cast<int>(partners_.size()))
    partners_[elder].EraseIf([younger = younger](int tag) { return tag == younger; });
}
