/*
 * Searches, edits and sorts a list of untyped pointers, comparing them by address. Positions count
 * from 1 while the storage counts from 0, so a position is checked first and then lowered by one.
 * Position 0 means "not found" and is ignored by the edits, so a failed search can be handed
 * straight to a removal.
 */
#include "VyrPointerList.h"

#include <algorithm>
#include <unordered_set>

#include "VyrHashTable.h"
#include "VyrQuickSort.h"

VyrPointerList::VyrPointerList(int capacity) {
  items_.reserve(std::max(capacity, 0));
}

// One slot for each thread, set to null on every call, so a value written outside the list is
// never read back later.
void*& VyrPointerList::GetOutside() {
  static thread_local void* outside;
  return outside = nullptr;
}

void VyrPointerList::Size(int count) {
  items_.resize(std::max(count, 0), nullptr);
}

int VyrPointerList::Locate(const void* value, int from) const {
  void* const* const first = items_.begin();
  for (int i = std::max(from, 1); i <= Size(); ++i) {
    if (first[i - 1] == value) return i;
  }
  return 0;
}

void VyrPointerList::Append(void* value) {
  items_.push_back(value);
}

void VyrPointerList::Append(const VyrPointerList& list) {
  // Counted before the list grows: [a, b] appended to itself copies two entries and gives [a, b,
  // a, b]. The source's begin() is read after the resize, which may have moved the entries.
  const unsigned count = list.items_.size();  // the list may be this one
  items_.resize(items_.size() + count, nullptr);
  std::copy_n(list.items_.begin(), count, items_.end() - count);
}

void VyrPointerList::Insert(int position, void* value) {
  if (position >= 1 && position <= Size() + 1) items_.insert(position - 1, value);
}

void VyrPointerList::Reverse() {
  std::reverse(items_.begin(), items_.end());
}

void VyrPointerList::RemovePosition(int position) {
  if (IsInside(position)) items_.erase(items_.begin() + (position - 1), items_.begin() + position);
}

int VyrPointerList::RemoveValue(const void* value) {
  return items_.EraseIf([&](const void* item) { return item == value; });
}

int VyrPointerList::Remove(const VyrPointerList& list) {
  const std::unordered_set<void*> gone(list.items_.begin(), list.items_.end());
  return items_.EraseIf([&](void* item) { return gone.contains(item); });
}

int VyrPointerList::RemoveDuplicates() {
  constexpr unsigned kFew = 16;
  if (items_.size() <= kFew) {
    // Entries before `end` are those kept so far. Writing never overtakes reading: [a, b, a, c]
    // becomes [a, b, c] and answers 1.
    void** end = items_.begin();
    for (void* const item : items_) {
      if (std::find(items_.begin(), end, item) == end) *end++ = item;
    }
    const auto gone = static_cast<int>(items_.end() - end);
    items_.erase(end, items_.end());
    return gone;
  }
  VyrHashTable<void> seen(Size());
  return items_.EraseIf([&](void* item) { return !seen.Insert(item); });
}

void VyrPointerList::Intersection(const VyrPointerList& other, VyrPointerList& result) const {
  const std::unordered_set<void*> members(other.items_.begin(), other.items_.end());
  // Built apart and moved at the end, since `result` may be this list or the other one.
  VyrPointerList common;
  for (void* const item : items_) {
    if (members.contains(item)) common.Append(item);
  }
  common.RemoveDuplicates();
  result = std::move(common);
}

void VyrPointerList::Sort(Comparison comparison, void* compare) {
  QuickSort(items_.begin(), Size(), [=](void* a, void* b) { return comparison(compare, a, b); });
}
