#pragma once
#include <algorithm>
#include <vector>

#include "VyrCell.h"
#include "VyrTagTable.h"

// Visits the cells of a dimension (-1: all) at any depth, each once, a holder before what it holds.
template <class Visit>
void VyrWalkCells(const VyrTopology& top, int dimension, Visit visit) {
  VyrTagSet seen;
  std::vector<const VyrTopology*> waiting;
  waiting.reserve(16);  // enough for a face
  waiting.push_back(&top);
  while (!waiting.empty()) {
    const VyrTopology* const next = waiting.back();
    waiting.pop_back();
    const bool isCell = next->GetRole() == VyrTopology::kCell;
    if (isCell && !seen.Insert(next->GetTag())) continue;
    if (isCell && (dimension < 0 || next->GetDimension() == dimension)) {
      visit(static_cast<VyrCell*>(const_cast<VyrTopology*>(next)));
    }
    // Below there are only smaller ones.
    if (next->GetDimension() < dimension + isCell) continue;
    const std::size_t first = waiting.size();
    for (const VyrUse& use : next->GetUses()) waiting.push_back(use.held);
    std::reverse(waiting.begin() + first, waiting.end());
  }
}
