/*
 * Rebuilds domains of one body in another out of the very same cells, either as they stand or
 * turned round. The creating function refuses missing bodies before the constructor asks the
 * target for its factory. The run then makes one new domain for each chosen one and names the
 * target as its result.
 */
#include "VyrTopToolsDuplicateDomains.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"

VyrTopToolsDuplicateDomains::VyrTopToolsDuplicateDomains(VyrBody* source, const VyrListPtrVyrDomain& which,
                                                         VyrTopData* data, VyrBody* into, int reverse)
    : VyrTopOperator(into->GetFactory(), data), source_(source), which_(which), into_(into), reverses_(reverse != 0) {}

int VyrTopToolsDuplicateDomains::RunOperator() {
  VyrListPtrVyrDomain domains = which_;
  // The test reads which_, not the growing copy, so an empty choice takes in all domains of the
  // source.
  for (int i = 1; !which_.Size() && i <= source_->GetNbDomains(); ++i) domains.Append(source_->GetDomain(i));
  for (const VyrDomain* const domain : domains) {
    const int space = domain->IsATypeOf(VyrLoop::kTypeId) ? 2 : 3;
    VyrDomain* const made = into_->CreateDomain(domain->GetDimension(), space, domain->GetLocation());
    const int count = domain->GetNbCells();
    for (int i = 1; i <= count; ++i) {
      short sense = 1;
      // Turned round, cells come from last to first with negated senses: of three cells the order
      // is 3, 2, 1.
      VyrCell* const cell = domain->GetCell(reverses_ ? count + 1 - i : i, &sense);
      made->AddCell(cell, static_cast<short>(reverses_ ? -sense : sense));
    }
    into_->AddDomain(made);
  }
  SetResult(into_);
  return 0;
}

VyrTopToolsDuplicateDomains* VyrCreateTopToolsDuplicateDomains(VyrBody* source, short, short,
                                                               const VyrListPtrVyrDomain& which, VyrTopData* data,
                                                               VyrBody* into, int reverse) {
  if (VyrIsMissing({source, into})) return nullptr;
  return new VyrTopToolsDuplicateDomains(source, which, data, into, reverse);
}
