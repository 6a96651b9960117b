/*
 * Walks the cells bounded by a vertex and lists each edge once, however often it is met.
 */
#include "VyrEdgesAt.h"

#include "VyrBoundedWalk.h"
#include "VyrVertex.h"

VyrListPtrVyrEdge VyrEdgesAt(const VyrVertex& vertex, const VyrTopology* within) {
  VyrListPtrVyrEdge edges;
  VyrWalkBounded(vertex, within, [&](const VyrBoundedUse& use) {
    edges.AppendIfAbsent(static_cast<VyrEdge*>(use.cell));
    return true;
  });
  return edges;
}
