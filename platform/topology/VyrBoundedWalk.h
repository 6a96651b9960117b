#pragma once
#include "VyrBoundedIterator.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrLoop.h"

// A walk over the vertices of a large body reads nothing of edges, loops and faces but their holders, and would wait
// for memory at each step of the way up.
template <class Class, class... Above>
void VyrReadAheadUpwards(const VyrTopology& object) {
  const VyrUseList& holders = object.GetHolders();
  VyrBlockPool::ReadAhead<Class>(holders);
  if constexpr (sizeof...(Above) > 0) {
    if (holders.Size() > 0) VyrReadAheadUpwards<Above...>(*(*holders.begin()).holder);
  }
}

// A new edge outside every domain counts at its vertices in the body that made it, until it is given up. One without a
// curve only keeps its vertices alive and is in no body.
inline bool VyrCountsIn(const VyrEdge& edge, const VyrTopology* within) {
  if (edge.GetHolders().Size() > 0) return edge.IsIn(within);
  if (edge.IsGivenUp() && !edge.IsUsed()) return false;
  return !within || (edge.HasGeometry() && edge.IsMadeBy(within));
}

// Visits the uses by which a cell bounds other cells within a body or domain (null: everywhere), in the order in which
// they were made. An edge inside a face touches it with both sides. The visit answers false to stop.
template <class Visit>
void VyrWalkBounded(const VyrCell& cell, const VyrTopology* within, Visit visit) {
  const int dimension = cell.GetDimension();
  for (const VyrUse& use : cell.GetHolders()) {
    const short side = use.sense == -1 ? -1 : 1;
    if (use.holder->GetRole() == VyrTopology::kCell) {
      auto* const edge = static_cast<VyrEdge*>(use.holder);
      VyrReadAheadUpwards<VyrEdge, VyrLoop, VyrFace>(*edge);
      if (VyrCountsIn(*edge, within) && !visit(VyrBoundedUse{edge, nullptr, side})) return;
      continue;
    }
    auto* const domain = static_cast<VyrDomain*>(use.holder);
    for (const VyrUse& upper : domain->GetHolders()) {
      if (upper.holder->GetRole() != VyrTopology::kCell || dimension == 0 || !upper.holder->IsIn(within)) continue;
      auto* const bounded = static_cast<VyrCell*>(upper.holder);
      const bool isInside = domain->IsCrossedBy(cell);
      if (!visit(VyrBoundedUse{bounded, domain, isInside ? short(1) : side})) return;
      if (isInside && !visit(VyrBoundedUse{bounded, domain, -1})) return;
    }
  }
}
