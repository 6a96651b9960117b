/*
 * Keeps elements in a doubly linked chain held by a master. An element links itself in when
 * constructed and out when destroyed, so deleting one is enough to remove it.
 */
#include "VyrAlgoElt.h"

#include "VyrChainMaster.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"

VyrAlgoElt::VyrAlgoElt(VyrAlgoContext* context, VyrChainMaster* master) : context_(context), master_(master) {
  if (VyrIsMissing({master})) return;
  // New elements go to the front: on a fresh chain, A, B, C are walked by NextElt as C, B, A, with
  // serials 3, 2, 1.
  next_ = master->first_;
  (next_ ? next_->prev_ : master->last_) = this;
  master->first_ = this;
  serial_ = ++master->count_;
}

VyrAlgoElt::~VyrAlgoElt() {
  if (!master_) return;
  (prev_ ? prev_->next_ : master_->first_) = next_;
  (next_ ? next_->prev_ : master_->last_) = prev_;
}

// Each deletion moves first_ on through the destructor, which is what ends the loop.
void VyrAlgoElt::DeleteAllObjects(VyrChainMaster* master) {
  if (VyrIsMissing({master})) return;
  while (master->first_) delete master->first_;
  master->locks_.fill(0);
  master->count_ = 0;
}

VyrAlgoElt* VyrAlgoElt::NextElt(const VyrChainMaster* master, const VyrAlgoElt* element) {
  if (element) return element->next_;
  return VyrIsMissing({master}) ? nullptr : master->first_;
}

VyrAlgoElt* VyrAlgoElt::PrevElt(const VyrChainMaster* master, const VyrAlgoElt* element) {
  if (element) return element->prev_;
  return VyrIsMissing({master}) ? nullptr : master->last_;
}

void VyrAlgoElt::UnlockZtr(VyrChainMaster* master, short slot, const char*) {
  if (VyrIsMissing({master})) return;
  // Slots count from 1; 0 clears them all.
  if (slot < 0 || slot > master->slotCount_) throw VyrTopOpIntError(13, "TopOpIntShell");
  if (slot == 0) {
    master->locks_.fill(0);
  } else {
    master->locks_[slot - 1] = 0;
  }
}
