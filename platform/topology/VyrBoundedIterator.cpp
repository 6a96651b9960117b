/*
 * Reset walks all the uses at once and copies them, so Next reads a snapshot; later changes show
 * only after another Reset.
 */
#include "VyrBoundedIterator.h"

#include "VyrBoundedWalk.h"

VyrBoundedIterator::VyrBoundedIterator(const VyrCell* cell, const VyrTopology* within) {
  Reset(cell, within);
}

VyrCell* VyrBoundedIterator::Next(short* orientation, VyrDomain** domain) {
  if (next_ == bounded_.size()) return nullptr;
  const VyrBoundedUse& use = bounded_[next_++];
  if (orientation) *orientation = use.side;
  if (domain) *domain = use.domain;
  return use.cell;
}

void VyrBoundedIterator::Reset(const VyrCell* cell, const VyrTopology* within) {
  next_ = 0;
  bounded_.clear();
  if (!cell) return;
  VyrWalkBounded(*cell, within, [&](const VyrBoundedUse& use) {
    bounded_.push_back(use);
    // Asks the walk to go on, as no use may be left out.
    return true;
  });
}
