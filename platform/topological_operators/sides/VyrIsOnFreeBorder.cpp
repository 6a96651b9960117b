/*
 * Finds out whether a vertex touches an edge that bounds exactly one cell within the given
 * topology.
 */
#include "VyrIsOnFreeBorder.h"

#include "VyrVertex.h"

bool VyrIsOnFreeBorder(VyrVertex* vertex, const VyrTopology* within) {
  VyrListPtrVyrCell supports;
  vertex->GetLyingOnCells(nullptr, supports);
  for (VyrCell* const support : supports) {
    if (!support->IsIn(within)) continue;
    VyrListPtrVyrCell edges{support};
    // A vertex support stands for the edges that meet there; an edge support is tested itself.
    if (support->GetDimension() == 0) {
      edges.RemoveAll();
      support->GetBoundedCells(within, edges);
    }
    for (const VyrCell* const edge : edges) {
      if (edge->GetDimension() == 1 && edge->GetNbBoundedCells(within) == 1) return true;
    }
  }
  return false;
}
