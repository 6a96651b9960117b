/*
 * Gathers the edges of a body that hang together and puts them in order, with helpers that compare
 * edges and points on curves. CollectLinkedEdges spreads from one edge over vertices that do not
 * branch, and SortLinkedEdgesTable turns such a table into a chain running from end to end. The
 * chain steps through GetSafeNeighborCell, whose null answer marks an end.
 */
#include "EdgeChaining.h"

#include <memory>

#include "VyrBody.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoTools.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

// Answers only where the bounding cell joins exactly two cells of the body. A geometry error also
// becomes null, so callers need to handle one kind of failure.
VyrCell* GetSafeNeighborCell(VyrCell* cell, VyrCell* bounding, VyrBody* body) {
  if (VyrIsMissing({cell, bounding})) return nullptr;
  if (bounding->GetNbBoundedCells(body) != 2) return nullptr;
  try {
    return cell->GetNeighbourCell(bounding, body);
  } catch (const VyrError&) {
    return nullptr;
  }
}

VyrCellHashTable* CollectLinkedEdges(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                     VyrEdge* start) {
  auto linked = std::make_unique<VyrCellHashTable>();
  linked->Insert(start);
  // The table grows while it is being read: Size is asked anew on each turn, so edges inserted
  // below are visited later. The loop ends once no new neighbours turn up.
  for (int i = 1; i <= linked->Size(); ++i) {
    VyrVertex* ends[2];
    static_cast<VyrEdge*>(linked->Get(i))->GetVertices(ends[0], ends[1]);
    for (const VyrVertex* vertex : ends) {
      VyrListPtrVyrCell around;
      vertex->GetBoundedCells(body, around);
      // One or two edges at a vertex continue the chain; at three or more it branches and is not
      // followed further.
      if (around.Size() < 3) linked->Insert(around);
    }
  }
  // Two edges lying over each other would form a false chain. The start edge was inserted first,
  // so it is the one that stays.
  if (linked->Size() == 2 && AreEdgesOverlapping(factory, configuration, linked->Get(1), linked->Get(2))) {
    linked->Remove(linked->Get(2));
  }
  return linked.release();
}

int SortLinkedEdgesTable(VyrBody* body, const VyrCellHashTable* edges, VyrListPtrVyrEdge& chain, short& orientation) {
  chain.RemoveAll();
  if (!edges || !edges->Size()) {
    VyrKronull();
    return 0;
  }
  const auto getNext = [&](VyrEdge* edge, VyrVertex* across) -> VyrEdge* {
    VyrCell* const next = GetSafeNeighborCell(edge, across, body);
    return next && edges->Contains(next) ? static_cast<VyrEdge*>(next) : nullptr;
  };
  // An open chain starts at an end, a ring at the first edge.
  auto* edge = static_cast<VyrEdge*>(edges->Get(1));
  // Takes the first edge that lacks a neighbour on either side. For a chain A-B-C stored as B, A,
  // C, edge B has both neighbours and A is chosen; in a ring none qualifies and the first edge
  // remains.
  for (VyrCell* cell : *edges) {
    auto* const candidate = static_cast<VyrEdge*>(cell);
    if (getNext(candidate, candidate->GetStartVertex()) && getNext(candidate, candidate->GetEndVertex())) continue;
    edge = candidate;
    break;
  }
  // A neighbour at the start vertex means the first edge is run backwards. A lone edge gets 1,
  // while an edge of a ring gets -1.
  orientation = getNext(edge, edge->GetStartVertex()) ? -1 : 1;
  const VyrVertex* tail = orientation == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
  VyrCellHashTable met;
  // Insert fails for an edge already met, which ends the walk round a ring.
  while (edge && met.Insert(edge)) {
    chain.Append(edge);
    VyrVertex* const head = tail == edge->GetEndVertex() ? edge->GetStartVertex() : edge->GetEndVertex();
    tail = head;
    edge = getNext(edge, head);
  }
  // Fewer edges in the chain than in the table, say 3 of 5, means that they do not form one
  // connected run. The chain is emptied before the throw so that no partial order is left behind.
  if (chain.Size() == edges->Size()) return chain.Size();
  chain.RemoveAll();
  throw VyrTopOpIntError("TopOpIntHybOpInvalidEmptyDomain_ERR_7556");
}

// On a shared curve the limits decide, by whether they intersect. On different curves the pieces
// between the end points are compared at the factory's resolution, and an error there counts as no
// overlap.
bool AreEdgesOverlapping(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCell* first,
                         VyrCell* second) {
  if (!first || !second || first == second || first->GetDimension() != 1 || second->GetDimension() != 1) return false;
  auto *const a = static_cast<VyrEdge*>(first), *const b = static_cast<VyrEdge*>(second);
  if (a->GetCurve() == b->GetCurve()) {
    VyrCrvLimits common = a->GetLimits();
    return common.SetToIntersection(b->GetLimits()) > 0;
  }
  if (VyrIsMissing({factory})) return false;
  VyrPointOnEdgeCurve *startA, *endA, *startB, *endB;
  a->GetEndPoints(startA, endA);
  b->GetEndPoints(startB, endB);
  try {
    const std::unique_ptr<VyrConfusionCrvCrv> confusion(
        VyrCreateConfusion(factory, configuration, startA, endA, startB, endB, factory->GetResolution()));
    return confusion->IsConfused() != 0;
  } catch (const VyrError&) {
    return false;
  }
}

bool ArePointsConfusedOnCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, double tolerance,
                              const VyrPointOnEdgeCurve* a, const VyrPointOnEdgeCurve* b) {
  // Parameters can be compared only on one and the same edge curve.
  if (!a || !b || a->GetEdgeCurve() != b->GetEdgeCurve()) {
    VyrKronull();
    return false;
  }
  return VyrGeoTools::VyrGetConfusion(factory, configuration, a->GetParam(), b->GetParam(), a->GetEdgeCurve(),
                                      tolerance, 1);
}

VyrPointOnEdgeCurve* MergePointsOnEdgeCurve(VyrGeoFactory* factory, VyrEdgeCurve* curve, const VyrPointOnEdgeCurve* a,
                                            const VyrPointOnEdgeCurve* b) {
  if (VyrIsMissing({factory, curve, a, b})) return nullptr;
  std::vector<VyrCurve*> curves;
  std::vector<VyrCrvParam> params;
  for (const VyrPointOnEdgeCurve* point : {a, b}) {
    for (int i = 0; i < point->GetNbPairs(); ++i) {
      VyrCurve* on;
      VyrCrvParam param;
      point->GetPair(i, on, param);
      // The first pair for a curve wins, so a takes precedence over b. If a has pairs on C1 and C2
      // and b on C2 and C3, the result holds C1, C2, C3 with the parameter on C2 from a.
      if (std::ranges::find(curves, on) != curves.end()) continue;
      curves.push_back(on);
      params.push_back(param);
    }
  }
  return factory->CreatePointOnEdgeCurve(curve, static_cast<int>(curves.size()), curves.data(), params.data());
}
