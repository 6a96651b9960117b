/*
 * Chains the valid bars of the graph into wires of the result and gathers the edges of dropped
 * bars in edgesToRemove_. BuildWire goes over the nodes and opens a chain at each unused valid
 * bar; BuildChain then follows FindNextOfChain from bar to bar. A bar's mode is set once it is
 * used, which keeps it from being taken twice.
 */
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrParalGraph.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// The wires of the result, chained from the bars that a solver has left valid.

int VyrParalGraph::GetNbValidBar(const VyrParalNode* node) const {
  int count = 0;
  for (int slot = 0; node && slot < node->GetNbBars(); ++slot) {
    const VyrParalBar* const bar = GetBar(node->GetBar(slot));
    count += bar && bar->IsValid();
  }
  return count;
}

void VyrParalGraph::UseBar(VyrParalBar& bar, VyrWire* wire) {
  // Set before anything can fail, so even a bar without a wire is not chosen again and a chain
  // cannot run in circles.
  bar.SetMode(2);
  const VyrWire* const piece = bar.GetWire();
  if (!piece || (!wire && !edgesToRemove_)) return VyrKronull();
  for (int i = 1; i <= piece->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const edge = piece->GetCell(i, &sense);
    if (wire) {
      wire->AddCell(edge, sense);
    } else {
      edgesToRemove_->Append(edge);
    }
  }
}

void VyrParalGraph::BuildWire(const std::vector<int>& nodes, VyrSoftwareConfiguration* configuration, VyrBody* result) {
  // The order matters: single-bar nodes come first, so an open chain is begun at its free end
  // where it can be, not in its middle.
  for (const int at : nodes) {
    const VyrParalNode* const node = GetNode(at);
    for (int slot = 0; slot < node->GetNbBars(); ++slot) {
      VyrParalBar* const bar = GetBar(node->GetBar(slot));
      if (!bar) {
        VyrKronull();
      } else if (bar->GetMode() >= 1) {
        continue;
      } else if (bar->IsValid()) {
        // Only the node where the bar starts may open the chain, since chains are followed from
        // start to end.
        if (node->IsValid() && bar->GetStart() == at && result) BuildChain(node->GetBar(slot), configuration, result);
      } else if (!node->IsValid() || VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_CutBySphere)) {
        UseBar(*bar, nullptr);
      } else {
        bar->SetMode(2);
      }
    }
  }
}

void VyrParalGraph::BuildChain(int bar, VyrSoftwareConfiguration* configuration, VyrBody* result) {
  const int first = GetBar(bar)->GetStart();
  VyrWire* const wire = result->CreateWire();
  for (int next = bar; next;) {
    UseBar(*GetBar(next), wire);
    // Back at the first node the ring is closed, and the chain stops even if other bars leave from
    // there.
    next = GetBar(next)->GetEnd() == first ? 0 : FindNextOfChain(next, configuration);
  }
  if (wire->GetNbCells()) {
    result->AddDomain(wire, 3);
  } else {
    // Happens when no bar of the chain had an edge to give; an empty wire is not added to the
    // result.
    result->GetFactory()->Remove(wire);
  }
}

// Answers 0 when the chain has to end: no bar is left, several compete without a tangency to
// settle it, or the only one does not start here.
int VyrParalGraph::FindNextOfChain(int bar, VyrSoftwareConfiguration* configuration) {
  const int at = GetBar(bar)->GetEnd();
  const VyrParalNode* const node = GetNode(at);
  if (VyrIsMissing({node})) return 0;
  const auto isCandidate = [&](int other) {
    return other != bar && GetBar(other) && GetBar(other)->IsValid() && GetBar(other)->GetMode() < 1;
  };
  const auto goesOn = [&](int other) { return isCandidate(other) && GetBar(other)->GetStart() == at; };
  std::vector<int> candidates;
  std::vector<const VyrVertex*> extremities;
  const auto noteExtremity = [&](int end) {
    if (GetNode(end) && GetNode(end)->IsExtremity()) extremities.push_back(GetNode(end)->GetVertex());
  };
  noteExtremity(GetBar(bar)->GetStart());
  const int count = node->GetNbBars();
  for (int slot = 0; slot < count; ++slot) {
    const int other = node->GetBar(slot);
    if (isCandidate(other)) {
      candidates.push_back(other);
      // A closed bar comes back to this node, so it has no other end to note.
      if (!GetBar(other)->IsClosed()) noteExtremity(GetBar(other)->GetOtherEnd(at));
    } else if (VyrParalBar* const dropped = GetBar(other); dropped && !dropped->IsValid() && dropped->GetMode() < 1) {
      UseBar(*dropped, nullptr);
    }
  }

  // Pieces touch here: the chain goes on beside the piece by which it came.
  const bool isTangency = VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_GraphSolverTangencyPoint) &&
                          candidates.size() >= 2 && static_cast<int>(candidates.size()) == count - 1;
  if (isTangency) {
    const bool hasNewCases = VyrIsAtLevel(configuration, VyrKroVersionLevel_ParallelGraphSolver_NewTangencyPointCases);
    // Two extremities among the far ends bar the way, unless the newer cases apply and both are
    // the same vertex.
    const bool isFree =
        extremities.size() < 2 || (hasNewCases && extremities.size() == 2 && extremities[0] == extremities[1]);
    const int slot = node->FindSlot(bar);
    // Neighbours wrap around the slots: for slot 0 of 4 they are slots 3 and 1. The one before is
    // tried first.
    const int before = node->GetBar((slot + count - 1) % count), after = node->GetBar((slot + 1) % count);
    if (isFree && goesOn(before)) return before;
    if (!hasNewCases) return 0;
    if (isFree && goesOn(after)) return after;
  }
  return candidates.size() == 1 && goesOn(candidates[0]) ? candidates[0] : 0;
}

void VyrParalGraph::CheckListEdgeToRemove(VyrBody* result) {
  if (!edgesToRemove_ || !result) return VyrKronull();
  edgesToRemove_->RemoveDuplicates();
  // An edge can belong to a dropped bar and to a kept one; whatever the result uses must not be
  // removed.
  edgesToRemove_->Remove(VyrCellsOf<VyrEdge>(result));
}
