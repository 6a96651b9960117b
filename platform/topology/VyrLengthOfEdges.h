#pragma once
#include "VyrCellsOf.h"
#include "VyrEdge.h"

// Of all edges in a body, a domain or a cell together, each once; 0 for null.
inline double VyrGetLengthOfEdges(const VyrTopology* within) {
  double length = 0;
  if (!within) return length;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(within)) length += edge->GetLength();
  return length;
}
