/*
 * Decides by counting whether a cell lies on the border of its body, and keeps the answer.
 */
#include "VyrSweepSpecCell.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrIsMissing.h"
#include "VyrSweepSpec.h"

int VyrSweepSpecCell::CountBounded(const VyrTopology* within) const {
  if (countsUses_) return cell_->GetNbBoundedCells(within);
  VyrListPtrVyrCell bounded;
  cell_->GetBoundedCells(within, bounded);
  return bounded.Size();
}

int VyrSweepSpecCell::IsFree(const VyrSweepSpec* spec) {
  if (free_ != -1) return free_;
  const VyrBody* const body = spec ? spec->GetBody() : nullptr;
  if (VyrIsMissing({cell_, body})) return 0;
  free_ = CountBounded(body) < 2;
  // Inside the body, but perhaps where two of its domains meet.
  for (int i = 1; !free_ && body->GetNbDomains() > 1 && i <= body->GetNbDomains(); ++i) {
    // A cell shared by two domains, used once in each, counts 2 in the body but 1 here, so it is
    // free.
    free_ = CountBounded(body->GetDomain(i)) == 1;
  }
  return free_;
}
