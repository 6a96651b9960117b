/*
 * Walks from an object along its single changes until none goes on, then stores the result for
 * each link passed, so that later walks stop at what is known.
 */
#include "VyrJournalChains.h"

#include "VyrKroJournalItem.h"

VyrJournalChains::Chain VyrJournalChains::Follow(VyrGeometry* object) {
  if (index_.GetNumber(object) == 0) return {object, object};
  Chain rest;
  for (VyrGeometry* next = object;; next = rest.end) {
    Chain& known = chains_[index_.GetNumber(next)];
    rest = known.end ? known : GetLink(next);
    if (rest.start < 0) known = rest;
    // A fresh link out of order ends the walk unstored: its own chain has not been followed yet.
    if (known.end || (!open_.empty() && !GoesOn(open_.back(), rest))) break;
    open_.push_back(rest);
  }
  // From the far end back: A to B by item 2 and B to C by item 5 give A the last B, end C and
  // start 2.
  for (; !open_.empty(); open_.pop_back()) {
    Chain chain = open_.back();
    Chain& known = chains_[index_.GetNumber(chain.last)];
    if (GoesOn(chain, rest)) {
      chain.last = rest.last;
      chain.end = rest.end;
      // Backwards, farther items stand earlier in the journal, so the smaller position wins.
      if (rest.withInfo >= 0 && (chain.withInfo < 0 || rest.withInfo < chain.withInfo)) chain.withInfo = rest.withInfo;
    }
    rest = known = chain;
  }
  return rest;
}

VyrJournalChains::Chain VyrJournalChains::GetLink(VyrGeometry* object) const {
  const bool isForwards = direction_ == kForwards;
  const VyrJournalIndex::Positions items = isForwards ? index_.GetChanges(object) : index_.GetMakers(object);
  if (items.size() != 1) return {object, object};
  const VyrKroJournalItem& item = index_.GetItem(items[0]);
  VyrGeometry* const other = isForwards ? index_.GetOnlyLast(items[0]) : index_.GetOnlyFirst(items[0]);
  if (item.GetType() == VyrKroJournal::Creation || !other || other == object) return {object, object};
  return {object, other, items[0], item.GetAssociatedInfo() ? items[0] : -1};
}

bool VyrJournalChains::GoesOn(const Chain& link, const Chain& next) const {
  return next.start >= 0 && (direction_ == kForwards ? next.start > link.start : next.start < link.start);
}
