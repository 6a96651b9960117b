/*
 * Answers the edge itself if it bounds cells of the shell, otherwise the cells it lies on.
 */
#include "EdgeCarriers.h"

#include "VyrBody.h"
#include "VyrEdge.h"

VyrListPtrVyrCell FindCarriers(VyrEdge* edge, VyrBody* shell) {
  if (edge->GetNbBoundedCells(shell)) return {edge};
  VyrListPtrVyrCell cells;
  edge->GetLyingOnCells(shell, cells);
  return cells;
}
