/*
 * Keeps uses in order in an array of slots, where each use knows its slot number. Remove leaves a
 * null hole instead of moving the uses behind it, and holes are closed only as far as a position
 * is asked for. A side record notes the state of this: slots below dense are filled, those from
 * dense up to rest are empty, and those from rest on may still have holes. The record also carries
 * the index by which Find looks up long lists.
 */
#include "VyrUseList.h"

#include <utility>

VyrUseList::~VyrUseList() {
  delete GetLong();
  FreeSlots();
}

void VyrUseList::FreeSlots() {
  if (IsFar()) VyrBlockAllocator<VyrUse*>().deallocate(GetSlots(), GetCapacity());
}

VyrUseList::LongList& VyrUseList::NeedLong() const {
  // The pointer has its place beside the far array, so a list must have far slots before this is
  // called.
  if (!slots_.far.longList) slots_.far.longList = new LongList;
  return *slots_.far.longList;
}

void VyrUseList::NoteInIndex(VyrUse* use) {
  if (LongList* const known = GetLong(); known && known->index) known->index->emplace(GetOther(use), use);
}

void VyrUseList::Grow() {
  // Gives 3, 6, 12 slots as growth_ goes 0, 1, 2. Holes are copied too, so slot numbers stay
  // right.
  const unsigned larger = 3u << growth_;
  VyrUse** const slots = VyrBlockAllocator<VyrUse*>().allocate(larger);
  std::copy_n(GetSlots(), size_, slots);
  LongList* const known = GetLong();
  FreeSlots();
  slots_.far = {slots, known};
  ++growth_;
}

VyrUse* VyrUseList::Get(int position) const {
  if (position < 1 || position > Size()) return nullptr;
  CloseHoles(position);
  return GetSlots()[position - 1];
}

int VyrUseList::GetPosition(const VyrUse* use) const {
  const LongList* const known = GetLong();
  // Closes one place at a time until the use lies below dense, where its slot is final. Without a
  // side record all holes are closed at once.
  while (HasHoles() && (!known || static_cast<unsigned>(GetSlot(use)) >= known->dense)) {
    CloseHoles(known ? known->dense + 1 : count_);
  }
  return GetSlot(use) + 1;
}

VyrUseList::Few VyrUseList::Find(const VyrTopology* other) const {
  Few uses;
  if (!IsLong()) {
    for (VyrUse& use : *this) {
      if (GetOther(&use) == other) uses.push_back(&use);
    }
    return uses;
  }
  LongList& known = NeedLong();
  if (!known.index) {
    known.index.emplace();
    for (VyrUse& use : *this) known.index->emplace(GetOther(&use), &use);
  }
  const auto [first, last] = known.index->equal_range(other);
  for (auto found = first; found != last; ++found) uses.push_back(found->second);
  // Inserting and reordering leave index entries where they are, so the order of the list is
  // restored from the slots. Holes do not disturb it.
  std::sort(uses.begin(), uses.end(), [&](const VyrUse* a, const VyrUse* b) { return GetSlot(a) < GetSlot(b); });
  return uses;
}

void VyrUseList::Insert(VyrUse* use, int position) {
  if (position < 1 || position > Size()) return Append(use);
  const unsigned slot = position - 1;
  CloseHoles(slot);
  // What takes the place of a use that has just gone moves no other one.
  if (LongList* const known = GetLong(); HasHoles() && known && known->dense == slot && slot < known->rest) {
    if (IsLong()) NoteInIndex(use);
    SetSlot(use, slot);
    GetSlots()[known->dense++] = use;
    ++count_;
    return;
  }
  CloseHoles(count_);
  Append(use);
  // The appended use moves from the end to its slot and the others shift up: a b c with x at
  // position 2 goes from a b c x to a x b c.
  std::rotate(GetSlots() + slot, GetSlots() + size_ - 1, GetSlots() + size_);
  Renumber(slot);
}

void VyrUseList::Remove(VyrUse* use) {
  LongList* const known = IsLong() ? &NeedLong() : GetLong();
  if (known && known->index) {
    const auto [first, last] = known->index->equal_range(GetOther(use));
    // Several uses may lead to the same object, so the entry is picked by the use itself.
    known->index->erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == use; }));
  }
  const unsigned slot = GetSlot(use);
  const bool isFirstHole = !HasHoles();
  VyrUse** const slots = GetSlots();
  slots[slot] = nullptr;
  --count_;
  while (size_ > 0 && !slots[size_ - 1]) --size_;
  if (!known) return;
  // Filling a hole in a short list does not update the index, so one kept here would miss uses.
  // Find builds it again when needed.
  if (!IsLong()) known->index.reset();
  unsigned &dense = known->dense, &rest = known->rest;
  if (isFirstHole) {
    dense = slot;
    rest = slot + 1;
  } else if (slot < dense) {
    // Filled slots now lie between the new hole and the old gap, so rest must go back. With dense
    // 5 and rest 8, removing slot 2 gives 2 and 3; removing slot 4 only widens the gap to 4 and 8.
    if (slot + 1 < dense) rest = slot + 1;
    dense = slot;
  }
  dense = std::min<unsigned>(dense, size_);
  rest = std::min<unsigned>(std::max(rest, dense), size_);
}

void VyrUseList::Replace(VyrUse* use, VyrUse* by) {
  // The new use may lead to another object. Its slot number is not written here, so it must
  // already carry that of the old one.
  if (LongList* const known = GetLong()) known->index.reset();
  GetSlots()[GetSlot(use)] = by;
}

void VyrUseList::SetOrder(const std::vector<VyrUse*>& order) {
  CloseHoles(count_);
  VyrUse** const slots = GetSlots();
  // The order must list every use once, count_ in all. The index stays valid, since it refers to
  // uses and not to slots.
  for (unsigned i = 0; i < count_; ++i) {
    if (slots[i] == order[i]) continue;
    slots[i] = order[i];
    SetSlot(order[i], i);
  }
}

void VyrUseList::Reverse() {
  CloseHoles(count_);
  std::reverse(GetSlots(), GetSlots() + size_);
  Renumber(0);
}

void VyrUseList::CloseHoles(unsigned count) const {
  if (!HasHoles()) return;
  LongList* const known = GetLong();
  VyrUse** const slots = GetSlots();
  unsigned dense = known ? known->dense : 0, rest = known ? known->rest : 0;
  // The count must not exceed count_, or the search for the next use would run off the end. From a
  // _ _ d e with dense 1 and rest 3, a count of 2 moves d to slot 1 and leaves e, with dense 2 and
  // rest 4.
  while (dense < (known ? count : count_)) {
    while (!slots[rest]) ++rest;
    VyrUse* const use = std::exchange(slots[rest++], nullptr);
    SetSlot(use, dense);
    slots[dense++] = use;
  }
  // All uses are now in front, so what remains above is empty and is cut off.
  if (dense == count_) size_ = dense;
  if (!known) return;
  known->dense = dense;
  known->rest = rest;
}

void VyrUseList::Renumber(unsigned from) {
  // Needs a range without holes, so callers close them first.
  for (unsigned i = from; i < size_; ++i) SetSlot(GetSlots()[i], i);
}
