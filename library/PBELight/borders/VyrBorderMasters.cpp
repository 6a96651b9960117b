/*
 * Decides which free border edges of several bodies take over the geometry of which others.
 * Coincident pairs are found first, and the later steps read them through partners_, which points
 * into coincidences_. Smooth runs of border are then gathered into chains, so that a whole chain
 * can follow one other chain. What the chains leave open is settled edge by edge. Both passes end
 * in Choose, where the first decision on an edge stands, so the order of the four steps matters.
 */
#include "VyrBorderMasters.h"

#include <algorithm>

#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrTBHUtilities.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

namespace {

VyrVertex* GetVertex(const VyrEdge* edge, int end) {
  return end == 0 ? edge->GetStartVertex() : edge->GetEndVertex();
}

}  // namespace

VyrBorderMasters::VyrBorderMasters(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                   const VyrListPtrVyrBody& bodies, double tolerance)
    : bodies_(bodies), links_(bodies) {
  FindCoincidences(factory, configuration, tolerance);
  BuildChains();
  ChooseForChains();
  ChooseForEdges();
}

// ---- Coincidences

void VyrBorderMasters::FindCoincidences(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                        double tolerance) {
  const double resolution = factory->GetResolution();
  VyrTopData silent(configuration);
  VyrHybNewAssembleShell join(factory, &silent, &bodies_, 0);
  join.SetCheckReport(0);
  join.SetMergeEdgesFromSameShell(0);
  join.SetTolerance(tolerance);
  join.SetCoincidenceDetectionMergeFilter(new VyrHybCoincidenceMergeFilter(tolerance, tolerance, resolution, 1));
  join.IdentifyCoincidentEdges();
  for (const auto& merge : join.GetCoincidentEdges()) {
    if (!merge->IsCommonLengthOverResolution()) continue;
    VyrTBHCoincidence coincidence;
    merge->FillCoincidenceRecord(coincidence);
    if (!IsBetweenFreeBorders(coincidence)) continue;
    coincidence.ReachNearEnds(tolerance + resolution);
    coincidences_.push_back(coincidence);
  }
  for (const VyrTBHCoincidence& coincidence : coincidences_) {
    // The table keeps addresses of elements of coincidences_, so it is filled after that vector
    // has stopped growing. A pair is entered under both its edges, with the side of the edge
    // itself.
    for (const int side : {0, 1}) partners_[coincidence.sides[side].edge].push_back({&coincidence, side});
  }
}

bool VyrBorderMasters::IsBetweenFreeBorders(const VyrTBHCoincidence& coincidence) {
  VyrEdge *const first = coincidence.sides[0].edge, *const second = coincidence.sides[1].edge;
  return first != second && links_.IsFreeEdge(first) && links_.IsFreeEdge(second) &&
         !VyrTBHUtilities::HaveCommonBody(first, second, links_.GetBodiesOfCell());
}

const std::vector<VyrBorderMasters::Choice>& VyrBorderMasters::GetPartners(const VyrEdge* edge) const {
  static const std::vector<Choice> none;
  const std::vector<Choice>* const partners = partners_.Find(edge);
  return partners ? *partners : none;
}

// ---- Chains

void VyrBorderMasters::BuildChains() {
  // A chain grows from both ends of an edge that has partners. Its edges lie in the order in which
  // they were found, not along the border.
  VyrHashTable<VyrEdge> visited;
  for (const auto [edge, partners] : partners_) {
    if (visited.Contains(edge)) continue;
    Chain chain{GetBodyIndex(edge), {edge}};
    visited.Insert(edge);
    bool isSingle = true;
    // The call stands before isSingle so that the second end is walked even when the first one
    // branches. The edges found there are then visited too and start no chain of their own.
    for (const int end : {0, 1}) isSingle = CollectChain(edge, end, visited, chain) && isSingle;
    // The edges of a branched run get no entry in chainOfEdge_ and are left to ChooseForEdges.
    if (!isSingle) continue;
    for (VyrEdge* const member : chain.edges) chainOfEdge_[member] = static_cast<int>(chains_.size());
    chains_.push_back(std::move(chain));
  }
}

// False where the border branches.
bool VyrBorderMasters::CollectChain(VyrEdge* edge, int end, VyrHashTable<VyrEdge>& visited, Chain& chain) {
  for (VyrVertex* vertex = GetVertex(edge, end); vertex;) {
    VyrListPtrVyrEdge free, smooth;
    VyrTBHUtilities::GetFreeEdgesAtVertex(edge, vertex, free, links_.GetUpwardCells());
    for (VyrEdge* const next : free) {
      if (TopologicalBasic::CheckTangencyContinuity(edge, next, vertex) == 2) smooth.Append(next);
    }
    if (smooth.Size() > 1) return false;
    // An edge met before ends the walk without counting as a branch. On a closed border a, b, c, d
    // begun at a, one walk gathers d, c, b and stops at a; the other stops at once at b.
    if (smooth.Size() == 0 || !visited.Insert(smooth[1])) return true;
    edge = smooth[1];
    chain.edges.push_back(edge);
    vertex = edge->GetStartVertex() == vertex ? edge->GetEndVertex() : edge->GetStartVertex();
  }
  return true;
}

// The edge must be free, and its first holder stands for its body. The index counts from 1.
int VyrBorderMasters::GetBodyIndex(VyrEdge* edge) {
  VyrListPtrVyrBody holders;
  links_.IsFreeEdge(edge, &holders);
  return bodies_.Locate(holders[1]);
}

// ---- Choice

namespace {

// Those with most followers first, then those of earlier bodies.
template <class Item>
struct Candidate {
  Item item;
  int body;
  std::vector<Item> followers;

  bool operator<(const Candidate& other) const {
    return followers.size() != other.followers.size() ? followers.size() > other.followers.size() : body < other.body;
  }
};

}  // namespace

void VyrBorderMasters::ChooseForChains() {
  std::vector<Candidate<int>> candidates;
  for (std::size_t i = 0; i < chains_.size(); ++i) candidates.push_back({static_cast<int>(i), chains_[i].body, {}});
  for (std::size_t i = 0; i < chains_.size(); ++i) {
    for (const Choice& partner : GetPartners(chains_[i].edges.front())) {
      const int* const other = chainOfEdge_.Find(partner.GetMaster().edge);
      std::vector<int>* const followers = other ? &candidates[*other].followers : nullptr;
      // Followers come in rising i, so a chain that is already entered can only stand last. This
      // keeps it from being entered twice when its front edge has two coincidences with the other
      // chain.
      if (!followers || (!followers->empty() && followers->back() == static_cast<int>(i))) continue;
      const bool isWhole =
          std::ranges::all_of(chains_[i].edges, [&](VyrEdge* edge) { return FindMasterIn(edge, *other) != nullptr; });
      if (isWhole) followers->push_back(static_cast<int>(i));
    }
  }
  std::ranges::stable_sort(candidates, std::less<>());
  std::vector<bool> isSettled(chains_.size());
  for (const Candidate<int>& candidate : candidates) {
    if (isSettled[candidate.item]) continue;
    for (const int follower : candidate.followers) {
      if (isSettled[follower]) continue;
      // Both are settled, so a chain that leads cannot follow later, and one that follows cannot
      // lead.
      isSettled[follower] = isSettled[candidate.item] = true;
      for (VyrEdge* const edge : chains_[follower].edges) Choose(edge, *FindMasterIn(edge, candidate.item));
    }
  }
}

const VyrBorderMasters::Choice* VyrBorderMasters::FindMasterIn(const VyrEdge* edge, int chain) const {
  const Choice* found = nullptr;
  for (const Choice& partner : GetPartners(edge)) {
    const int* const other = chainOfEdge_.Find(partner.GetMaster().edge);
    if (!other || *other != chain || !partner.GetOwn().IsWhole()) continue;
    // Two coincidences over the whole edge leave it open which one counts, so the edge has no
    // master in this chain.
    if (found) return nullptr;
    found = &partner;
  }
  return found;
}

void VyrBorderMasters::ChooseForEdges() {
  std::vector<Candidate<const Choice*>> candidates;
  for (const auto [edge, partners] : partners_) {
    Candidate<const Choice*> candidate{&partners.front(), GetBodyIndex(edge), {}};
    for (const Choice& partner : partners) {
      // Here the edge is tried as a master. Its partner must be covered whole, but the edge itself
      // may be longer: one of length 100 can lead two of 40 and 60.
      if (partner.GetMaster().IsWhole()) candidate.followers.push_back(&partner);
    }
    candidates.push_back(std::move(candidate));
  }
  std::ranges::stable_sort(candidates, std::less<>());
  for (const Candidate<const Choice*>& candidate : candidates) {
    if (choices_.Find(candidate.item->GetOwn().edge)) continue;
    for (const Choice* const link : candidate.followers) {
      // The link is seen from the master, so its side is turned round to become the follower's
      // choice.
      Choose(link->GetMaster().edge, {link->coincidence, 1 - link->side});
    }
  }
}

// An edge keeps its first master, and a master its own geometry.
void VyrBorderMasters::Choose(VyrEdge* edge, const Choice& choice) {
  VyrEdge* const master = choice.GetMaster().edge;
  // No edge gets into both tables, so a follower takes its curve from an edge that is not replaced
  // itself.
  if (choices_.Find(edge) || masters_.Contains(edge) || choices_.Find(master)) return;
  choices_.Insert(edge, choice);
  masters_.Insert(master);
}
