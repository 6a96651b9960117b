/*
 * Reset filters the uses of a cell down to domains of the body, and Next hands them out one by
 * one.
 */
#include "VyrBoundedDomainIterator.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"

VyrBoundedDomainIterator::VyrBoundedDomainIterator(const VyrCell* cell, const VyrBody* body) : body_(body) {
  Reset(cell);
}

VyrDomain* VyrBoundedDomainIterator::Next(short* orientation) {
  if (next_ == uses_.size()) return nullptr;
  const VyrUse& use = *uses_[next_++];
  if (orientation) *orientation = use.sense;
  return static_cast<VyrDomain*>(use.holder);
}

void VyrBoundedDomainIterator::Reset(const VyrCell* cell) {
  next_ = 0;
  uses_.clear();
  if (!cell) return;
  for (const VyrUse& use : cell->GetHolders()) {
    // Stores addresses of the cell's uses, not copies, so these must stay in place during the
    // iteration.
    if (use.holder->GetRole() == VyrTopology::kDomain && use.holder->IsIn(body_)) uses_.push_back(&use);
  }
}
