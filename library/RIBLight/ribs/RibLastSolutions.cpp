/*
 * Stores, hands out and releases two kinds of nuplet lists on a rib. Last solutions sit in two
 * slots, slot 0 for direction -1 and slot 1 for direction 1. A set given for both directions is
 * held once in slot 0, and lastSolShared_ leads readers of either direction there until one of
 * them removes its share. A slot can also refer to lists through a shared pointer, which then
 * takes precedence over the slot's own lists. Precomputed lists are found by comparing supports,
 * and the caller reports what it used so that such a list is passed over later.
 */
#include <algorithm>

#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"

// Solutions that a rib has not taken, and those that were computed ahead for it.

namespace {

constexpr int kBothDirections = 2;
enum Status { kSet = 1, kOwned = 2 };

// Slot for writing: -1 and kBothDirections give 0, 1 gives 1, and other values are an error.
int GetOwnSlot(int direction) {
  if (direction != 1 && direction != -1 && direction != kBothDirections)
    throw QuillonInternalError(QuillonFault::BadState);
  return direction == 1 ? 1 : 0;
}

void ShowTracks(VyrTopRib& rib, const VyrArrayOfNupletsLists& lists) {
  VyrKroActivateDebug* const debug = GetTopRibDebug(11);
  for (int i = 1; debug && i <= lists.GetNbLists(); ++i) {
    for (VyrTopRibNuplet* nuplet : lists.GetList(i)) {
      if (nuplet) nuplet->ShowTrack(rib.GetFactory(), debug, nullptr, nullptr);
    }
  }
}

bool Holds(const VyrArrayOfNupletsLists& lists, const VyrTopRibNuplet* nuplet) {
  for (int i = 1; i <= lists.GetNbLists(); ++i) {
    // Locate counts positions from 1, so 0 means absent.
    if (lists.GetList(i).Locate(nuplet)) return true;
  }
  return false;
}

}  // namespace

// Slot for reading. Both directions at once is refused here, and while the lists are shared
// direction 1 is led to slot 0, where SetLastSolNuplet put them.
int VyrTopRib::GetLastSolSlot(int direction) const {
  if (direction != 1 && direction != -1) throw QuillonInternalError(QuillonFault::BadState);
  return direction == 1 && !lastSolShared_ ? 1 : 0;
}

// Nuplets that the other direction holds too stay.
void VyrTopRib::DropLastSolNuplets(int slot) {
  VyrArrayOfNupletsLists& lists = lastSolNuplets_[slot];
  // Without kOwned the loop does not run: no nuplet is deleted and only the lists are cleaned.
  for (int i = 1; lastSolStatus_[slot] & kOwned && i <= lists.GetNbLists(); ++i) {
    for (const VyrTopRibNuplet* nuplet : lists.GetList(i)) {
      if (nuplet && !Holds(lastSolNuplets_[1 - slot], nuplet)) delete nuplet;
    }
    lists.GetList(i).RemoveAll();
  }
  lists.Clean(false, 0);
  lastSolNupletsRef_[slot].reset();
}

void VyrTopRib::SetLastSolNuplet(int direction, VyrArrayOfNupletsLists& lists, bool owned) {
  const int slot = GetOwnSlot(direction);
  // Lists that GetLastSolNuplet handed out must not come back in here, because the drop below
  // would empty them before they are taken over.
  if (&lists == lastSolNupletsRef_[slot].get() || &lists == &lastSolNuplets_[slot])
    throw QuillonInternalError(QuillonFault::BadState);
  DropLastSolNuplets(slot);
  // For both directions the slot is 0, so what slot 1 still holds has to go as well.
  if (direction == kBothDirections) DropLastSolNuplets(1);
  lastSolNuplets_[slot].StealData(lists);
  lastSolStatus_[slot] = owned ? kSet | kOwned : kSet;
  lastSolUsed_[slot] = false;
  lastSolShared_ = direction == kBothDirections;
  ShowTracks(*this, lastSolNuplets_[slot]);
}

void VyrTopRib::SetInitLastSolNuplet(int direction, std::shared_ptr<VyrArrayOfNupletsLists> shared) {
  const int slot = GetOwnSlot(direction);
  // The slot's own lists and status stay as they are. They are hidden while the reference is set,
  // and a null pointer makes them visible again.
  lastSolNupletsRef_[slot] = std::move(shared);
  lastSolShared_ = direction == kBothDirections;
  if (lastSolNupletsRef_[slot]) ShowTracks(*this, *lastSolNupletsRef_[slot]);
}

VyrArrayOfNupletsLists& VyrTopRib::GetLastSolNuplet(int direction, unsigned char& owned, unsigned char& /*unused*/) {
  const int slot = GetLastSolSlot(direction);
  // Written only when the slot has a status, so the caller must give owned a value first, as the
  // two counting methods do.
  if (lastSolStatus_[slot]) owned = (lastSolStatus_[slot] & kOwned) != 0;
  return lastSolNupletsRef_[slot] ? *lastSolNupletsRef_[slot] : lastSolNuplets_[slot];
}

int VyrTopRib::GetNbLastSolNupletLists(int direction) {
  unsigned char owned = 0, unused = 0;
  return GetLastSolNuplet(direction, owned, unused).GetNbLists();
}

int VyrTopRib::GetNbLastSolNuplets(int direction) {
  unsigned char owned = 0, unused = 0;
  const VyrArrayOfNupletsLists& lists = GetLastSolNuplet(direction, owned, unused);
  int count = 0;
  for (int i = 1; i <= lists.GetNbLists(); ++i) count += lists.GetNbNupletsInList(i);
  return count;
}

void VyrTopRib::RemoveLastSolNuplet(int direction) {
  const int slot = GetLastSolSlot(direction);
  if (!lastSolShared_) return DropLastSolNuplets(slot);
  // What both have shared stays for the other one.
  lastSolShared_ = false;
  // Slot 0 already serves direction -1, so nothing moves when direction 1 leaves. When -1 leaves,
  // slot 0 is moved to slot 1, where direction 1 looks now that lastSolShared_ is false.
  if (direction == 1) return;
  lastSolNuplets_[1].Clean(false, 0);
  lastSolNuplets_[1].StealData(lastSolNuplets_[0]);
  lastSolStatus_[1] = lastSolStatus_[0];
  lastSolNupletsRef_[1] = std::move(lastSolNupletsRef_[0]);
}

// Compares the slots' own lists, not those behind the references.
bool VyrTopRib::AreLastSolsIdentical() {
  const VyrArrayOfNupletsLists &first = lastSolNuplets_[0], &second = lastSolNuplets_[1];
  if (first.IsFree() || second.IsFree()) return false;
  bool areAllEmpty = true;
  const int common = std::min(first.GetNbLists(), second.GetNbLists());
  for (int i = 1; i <= common; ++i) {
    if (!(first.GetList(i) == second.GetList(i))) return false;
    if (first.GetList(i).Size()) areAllEmpty = false;
  }
  // Two lists against three give false if the two common pairs are empty, but an error if they
  // hold equal nuplets.
  if (first.GetNbLists() != second.GetNbLists()) {
    if (!areAllEmpty) throw QuillonInternalError(QuillonFault::BadState);
    return false;
  }
  if (!areAllEmpty && lastSolStatus_[0] != lastSolStatus_[1]) throw QuillonInternalError(QuillonFault::BadState);
  return true;
}

void VyrTopRib::AppendPreComputedNupletsList(VyrArrayOfNupletsLists& source, int list, int firstValue,
                                             int secondValue) {
  precomputedNupletLists_.AppendSize(1);
  precomputedNupletLists_.AppendNupletsLists(source, list, 1, true);
  // Both values are added with the nuplets and cleared with them, so that they keep belonging to
  // the same entry.
  precomputedFirstValue_.Append(firstValue);
  precomputedSecondValue_.Append(secondValue);
}

void VyrTopRib::CleanPrecomputedNupletLists() {
  precomputedNupletLists_.CleanNuplets(0, false);
  precomputedNupletLists_.Clean(false, 0);
  precomputedFirstValue_.RemoveAll();
  precomputedSecondValue_.RemoveAll();
}

// Returns the index, from 1, of the first list that fits and appends its nuplets to the output, or
// returns 0. Only the first nuplet of a list is compared with the supports.
int VyrTopRib::TryUsePreComputedNupletsList(const VyrTopRibNuplet* reference, VyrTopRibSupport** supports,
                                            VyrArrayOfNupletsLists& lists) {
  if (VyrIsMissing({reference, supports})) return 0;
  lists.CleanNuplets(0, false);
  const int count = reference->GetDimension();
  for (int i = 1; i <= precomputedNupletLists_.GetNbLists(); ++i) {
    const VyrListPtrVyrTopRibNuplet& list = precomputedNupletLists_.GetList(i);
    if (!list.Size() || list.Locate(nullptr)) continue;  // used, or in part
    const VyrTopRibNuplet* const first = list[1];
    if (first->GetDimension() != count) continue;
    int s = 1;
    for (; s <= count; ++s) {
      // A missing support ends the whole search, not just this candidate.
      if (VyrIsMissing({supports[s - 1]})) return 0;
      if (!supports[s - 1]->HaveSameInputs(first->GetSupp(s))) break;
    }
    // With dimension 2, a full match leaves s at 3, while a mismatch on the second support leaves
    // it at 2.
    if (s <= count) continue;
    lists.AppendSize(1);
    lists.AppendNupletsLists(precomputedNupletLists_, i, 1, true);
    return i;
  }
  return 0;
}

bool VyrTopRib::ReportUsedPrecomputedNuplet(VyrTopRibNuplet* nuplet) {
  for (int i = 1; nuplet && i <= precomputedNupletLists_.GetNbLists(); ++i) {
    VyrListPtrVyrTopRibNuplet& list = precomputedNupletLists_.GetList(i);
    const int position = list.Locate(nuplet);
    if (!position) continue;
    // The null entry keeps the other positions in place and makes TryUsePreComputedNupletsList
    // skip this list.
    list[position] = nullptr;
    return true;
  }
  return false;
}

bool VyrTopRib::ReportUsedPrecomputedNupletList(int list) {
  // Emptied but not taken out, so the indices of the lists after it still hold.
  if (list >= 1 && list <= precomputedNupletLists_.GetNbLists()) precomputedNupletLists_.GetList(list).RemoveAll();
  return false;
}
