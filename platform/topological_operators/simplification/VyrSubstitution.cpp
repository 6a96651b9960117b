/*
 * Puts new cells in the place of old ones in the domains that hold them: a vertex for a vertex, a
 * chain for an edge, pieces for a face. The replacing methods exchange the uses first and then
 * call Finish, which passes on links, reports to the journal and gives up the old cell if nothing
 * holds it. Frozen cells are not changed: Open puts a copy in their place, and GetPresent leads
 * from the frozen cell to that copy. The scope is only_ if given, else the body, else whatever is
 * not frozen.
 */
#include "VyrSubstitution.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeOnSurface.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

namespace {

// Domains that use the cell directly, each once.
VyrFewList<VyrDomain*, 4> GetDomainsOf(const VyrCell* cell) {
  VyrFewList<VyrDomain*, 4> domains;
  for (const VyrUse& use : cell->GetHolders()) {
    if (use.holder->GetRole() != VyrTopology::kDomain) continue;
    auto* const domain = static_cast<VyrDomain*>(use.holder);
    // A loop can use an edge twice, as at a seam, but ReplaceInDomain exchanges all its uses in
    // one call.
    if (std::ranges::find(domains, domain) == domains.end()) domains.push_back(domain);
  }
  return domains;
}

// The p-curve with which an edge takes the place of another one, which has the given one there. That becomes part of
// the edge's curve when the edge has none.
VyrPCurve* BringPCurve(VyrEdge* edge, VyrEdge* old, VyrPCurve* pcurve) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  // Without a curve, or with one that already has this p-curve, there is nothing to tie.
  if (!curve || curve->IsContaining(pcurve)) return pcurve;
  // The curve's own p-curve on that surface is preferred, so it does not get a second one there.
  if (VyrPCurve* const own = curve->GetPCurve(pcurve->GetSurface())) return own;
  if (edge->IsFrozen()) return edge->TakeMember(pcurve), pcurve;  // the edge keeps its curve
  // The limits are read from the old edge, since the p-curve is known to run along that one.
  const VyrEdgeOnSurface there(old, pcurve);
  const VyrCrvLimits limits({there.start, pcurve}, {there.end, pcurve});
  if (!VyrTiePCurve(edge, pcurve, limits)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  return pcurve;
}

}  // namespace

VyrEdge* VyrMakeEdgeOnSameCurve(VyrBody* body, VyrEdge* like, VyrVertex* start, VyrPointOnEdgeCurve* startPoint,
                                VyrVertex* end, VyrPointOnEdgeCurve* endPoint) {
  VyrPointOnEdgeCurve *first = nullptr, *last = nullptr;
  like->GetEndPoints(first, last);
  short orientation = 1;
  VyrEdgeCurve* const curve = like->GetCurve(&orientation);
  VyrEdge* const edge = body->CreateEdge(curve, orientation);
  // Without a point of its own, an end takes over the one of the like edge. Side 1 is the start
  // and -1 the end.
  edge->AddBoundingCell(start, 1, startPoint ? startPoint : first);
  edge->AddBoundingCell(end, -1, endPoint ? endPoint : last);
  if (like->GetStoredSharpness().sharpness) edge->SetStoredSharpness(like->GetStoredSharpness());
  return edge;
}

VyrSubstitution::VyrSubstitution(VyrBody* body, VyrKroJournalList* journal, VyrTopology* only)
    : body_(body), journal_(journal), only_(only) {}

bool VyrSubstitution::IsInScope(const VyrTopology* object) const {
  if (only_) return object->IsIn(only_);
  return body_ ? object->IsIn(body_) : !object->IsFrozen();
}

void VyrSubstitution::ReplaceVertex(VyrVertex* old, VyrVertex* by) {
  // Otherwise Finish would treat the vertex as its own successor.
  if (old == by) return;
  VyrListPtrVyrCell edges;
  old->GetBoundedCells(only_ ? only_ : body_, edges);
  for (VyrCell* const cell : edges) {
    if (!only_ && !body_ && cell->IsFrozen()) continue;
    // May be a copy, so from here on only the returned edge is changed.
    VyrEdge* const edge = Open(static_cast<VyrEdge*>(cell));
    // Both sides are looked at because a closed edge starts and ends at the same vertex.
    for (const short side : {1, -1}) {
      const VyrVertex* const end = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
      if (end == old) edge->AddBoundingCell(by, side);
    }
  }
  for (VyrDomain* const domain : GetDomainsOf(old)) {
    if (IsInScope(domain)) ReplaceInDomain(domain, old, {by}, {1});
  }
  Finish(old, {by});
}

void VyrSubstitution::ReplaceEdge(VyrEdge* old, const VyrEdgeChain& chain) {
  VyrListPtrVyrCell faces;
  old->GetBoundedCells(only_ ? only_ : body_, faces);
  // Before the domains are collected: the loop below passes over frozen ones, so the copies with
  // their open loops must exist by then.
  for (VyrCell* const face : faces) Open(static_cast<VyrFace*>(face));
  for (VyrDomain* const domain : GetDomainsOf(old)) {
    if (!domain->IsFrozen() && IsInScope(domain)) ReplaceInDomain(domain, old, chain.edges, chain.senses);
  }
  Finish(old, chain.edges);
}

void VyrSubstitution::ReplaceFaces(const std::vector<std::pair<VyrFace*, VyrListPtrVyrFace>>& faces) {
  std::vector<VyrDomain*> domains;
  // Gathered for all faces first, so that each domain is rebuilt once, with all its exchanges
  // together. The vector beside it keeps the order in which domains were met, which the hash map
  // does not.
  std::unordered_map<const VyrDomain*, std::unordered_map<const VyrCell*, VyrListPtrVyrCell>> exchanges;
  for (const auto& [old, pieces] : faces) {
    for (VyrDomain* const domain : GetDomainsOf(old)) {
      if (domain->IsFrozen() || !IsInScope(domain)) continue;
      auto& here = exchanges[domain];
      if (here.empty()) domains.push_back(domain);
      here[old] = pieces;
    }
  }
  for (VyrDomain* const domain : domains) domain->ReplaceCells(exchanges[domain]);
  // Only after all domains have changed, because Finish looks at who still holds the old face.
  for (const auto& [old, pieces] : faces) Finish(old, pieces);
}

// Uses against the old cell's sense get the chain backwards.
void VyrSubstitution::ReplaceInDomain(VyrDomain* domain, VyrCell* old, const VyrListPtrVyrCell& by,
                                      const VyrRawCollint& senses) {
  const bool isLoop = domain->GetSpaceDimension() == 2 && old->GetDimension() == 1;
  const auto* const face = isLoop ? static_cast<VyrFace*>(domain->GetBoundedCell(body_)) : nullptr;
  for (VyrUse* const use : domain->GetUsesOf(old)) {
    // Asked anew for each use, since earlier exchanges shift the later ones: a chain of 3 in the
    // place of one edge moves them by 2.
    const int position = domain->GetUses().GetPosition(use), count = by.Size();
    // Sense and p-curve are read before RemoveCell takes the use away.
    const short sense = use->sense;
    VyrPCurve* const pcurve = face ? static_cast<VyrEdge*>(old)->GetPCurve(face, sense) : nullptr;
    domain->RemoveCell(position);  // first, so that the next cell fills its slot
    for (int i = 1; i <= count; ++i) {
      // For a use of sense -1, a chain of 3 goes in as 3, 2, 1, and an edge of chain sense 1 gets
      // side -1. Senses other than 1 and -1 pass unchanged.
      const int next = sense == -1 && old->GetDimension() == 1 ? count + 1 - i : i;
      const short side = std::abs(sense) == 1 ? sense * senses[next] : sense;
      VyrPCurve* const link =
          pcurve ? BringPCurve(static_cast<VyrEdge*>(by[next]), static_cast<VyrEdge*>(old), pcurve) : nullptr;
      // At position 4, three edges land on 4, 5 and 6.
      domain->AddCell(by[next], side, position + i - 1, link);
    }
  }
}

// Links pass over when nothing is left of the old cell, else both have them. What only waits for its removal holds
// nothing any more.
void VyrSubstitution::Finish(VyrCell* old, const VyrListPtrVyrCell& by) {
  const bool isGone = old->GetHolders().Size() == 0 || VyrIsLeftOver(old);
  if (by.Size() != 1) {
    VyrCarryLinksToPieces(old, by, !isGone);
  } else if (isGone) {
    VyrCarryLinksToSurvivor(old, by[1]);
  } else {
    VyrCarryLinksToCopy(old, by[1], true);
  }
  // An empty list of successors is reported as a deletion.
  if (journal_) by.Size() ? journal_->ReportModification({old}, by) : journal_->ReportDeletion({old});
  if (isGone && !old->IsProtected()) old->GetFactory()->GiveUp(old);
}

// ---- What is frozen

VyrFace* VyrSubstitution::Open(VyrFace* face) {
  if (!face->IsFrozen() || (!only_ && !body_)) return face;
  VyrFace* copy = nullptr;
  for (VyrDomain* const domain : GetDomainsOf(face)) {
    if (domain->IsFrozen() || !IsInScope(domain)) continue;
    // Only the first open domain makes a copy; the others get the same one, so they go on sharing
    // a face.
    if (!copy) {
      copy = face->SmartDuplicate(body_, domain, journal_);
    } else {
      ReplaceInDomain(domain, face, {copy}, {1});
    }
  }
  if (copy) copies_[face] = copy;
  // If no open domain in scope holds the face, it is returned as it is.
  return copy ? copy : face;
}

VyrFace* VyrSubstitution::GetPresent(VyrFace* face) const {
  const auto copy = copies_.find(face);
  return copy == copies_.end() ? face : copy->second;
}

VyrEdge* VyrSubstitution::GetPresent(VyrEdge* edge) const {
  const auto copy = edgeCopies_.find(edge);
  return copy == edgeCopies_.end() ? edge : copy->second;
}

VyrEdge* VyrSubstitution::Open(VyrEdge* edge) {
  if (!edge->IsFrozen()) return edge;
  VyrEdge* const copy =
      VyrMakeEdgeOnSameCurve(body_, edge, edge->GetStartVertex(), nullptr, edge->GetEndVertex(), nullptr);
  // A chain of one edge, so that loops, p-curves and links take the same way as in a real split.
  VyrEdgeChain chain;
  chain.edges.Append(copy);
  chain.senses.Append(1);
  ReplaceEdge(edge, chain);
  edgeCopies_[edge] = copy;
  return copy;
}

// The stops must come in order from start to end. Stops A and B on an edge from S to E give S-A,
// A-B and B-E; without stops the edge itself comes back and nothing is replaced.
VyrEdgeChain VyrSubstitution::SplitEdge(VyrEdge* edge, const std::vector<Stop>& stops) {
  VyrEdgeChain chain;
  Stop from{edge->GetStartVertex(), nullptr};
  const auto goOn = [&](const Stop& to) {
    chain.edges.Append(VyrMakeEdgeOnSameCurve(body_, edge, from.vertex, from.point, to.vertex, to.point));
    chain.senses.Append(1);
    // Neighbouring edges share the vertex and the point on the curve.
    from = to;
  };
  if (stops.empty()) return {{edge}, {1}};
  for (const Stop& stop : stops) goOn(stop);
  goOn({edge->GetEndVertex(), nullptr});
  ReplaceEdge(edge, chain);
  return chain;
}

void VyrSubstitution::SplitEdge(VyrEdge* edge, const std::multimap<double, VyrVertex*>& at) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrCrvParam start, end, place;
  edge->GetEndParams(start, end);
  std::vector<Stop> stops;
  // The map is sorted by ratio, which gives the order that the other SplitEdge needs.
  for (const auto& [ratio, vertex] : at) {
    place.SetParam(ratio, start, end);
    stops.push_back({vertex, edge->GetFactory()->CreatePointOnEdgeCurve(curve, curve, place)});
  }
  SplitEdge(edge, stops);
}
