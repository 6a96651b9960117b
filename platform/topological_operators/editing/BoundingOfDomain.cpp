/*
 * Finds the border of a domain or of a chain of edges by counting how often each bounding cell is
 * met. Both entry points clear the old result first, so a missing input leaves an empty border.
 */
#include "BoundingOfDomain.h"

#include <unordered_map>

#include "VyrBorderIterator.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrIsMissing.h"

namespace {

VyrListPtrVyrCell GetBorder(const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell met, border;
  std::unordered_map<const VyrCell*, int> uses;
  for (const VyrCell* cell : cells) {
    const std::unique_ptr<VyrBorderIterator> around(cell ? cell->CreateBorderIterator() : nullptr);
    while (VyrCell* at = around ? around->Next() : nullptr) {
      if (++uses[at] == 1) met.Append(at);
    }
  }
  for (VyrCell* at : met) {
    // Two edges A-B and B-C meet B twice, so A and C remain.
    if (uses[at] % 2) border.Append(at);
  }
  return border;
}

}  // namespace

void BoundingOfDomain::Run() {
  border_.RemoveAll();
  if (VyrIsMissing({domain_})) return;
  VyrListPtrVyrCell cells;
  for (int i = 1; i <= domain_->GetNbCells(); ++i) cells.Append(domain_->GetCell(i));
  border_ = GetBorder(cells);
}

void BoundingOfDomain::Run(VyrListPtrVyrEdge* chain) {
  border_.RemoveAll();
  if (VyrIsMissing({chain})) return;
  border_ = GetBorder(*chain);
}
