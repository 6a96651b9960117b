/*
 * Hands out the two cells of a diagnosis; asked for edges, it gives them only for kCrossingEdges
 * and nulls otherwise.
 */
#include "VyrCheckDiagnosis.h"

#include "VyrEdge.h"

void VyrCheckDiagnosis::GetCells(VyrCell*& first, VyrCell*& second) const {
  first = cells_[0];
  second = cells_[1];
}

void VyrCheckDiagnosis::GetEdges(VyrEdge*& first, VyrEdge*& second) const {
  const bool areEdges = kind_ == kCrossingEdges;
  first = areEdges ? static_cast<VyrEdge*>(cells_[0]) : nullptr;
  second = areEdges ? static_cast<VyrEdge*>(cells_[1]) : nullptr;
}
