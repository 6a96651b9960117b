#include "VyrPointerList.h"

#include <algorithm>
#include <unordered_set>

#include "VyrHashTable.h"
#include "VyrQuickSort.h"

VyrPointerList::VyrPointerList(int capacity) {
  items_.reserve(std::max(capacity, 0));
}

void*& VyrPointerList::GetOutside() {
  static thread_local void* outside;
  return outside = nullptr;
}

void VyrPointerList::Size(int count) {
  items_.resize(std::max(count, 0), nullptr);
}

int VyrPointerList::Locate(const void* value, int from) const {
  for (int i = std::max(from, 1); i <= Size(); ++i) {
    if (items_[i - 1] == value) return i;
  }
  return 0;
}

void VyrPointerList::Append(void* value) {
  constexpr std::size_t kLeast = 3;  // as many as the least block of memory holds
  if (items_.capacity() == 0) items_.reserve(kLeast);
  items_.push_back(value);
}

void VyrPointerList::Append(const VyrPointerList& list) {
  const std::size_t count = list.items_.size();  // the list may be this one
  items_.resize(items_.size() + count);
  std::copy_n(list.items_.begin(), count, items_.end() - count);
}

void VyrPointerList::Insert(int position, void* value) {
  if (position >= 1 && position <= Size() + 1) items_.insert(items_.begin() + (position - 1), value);
}

void VyrPointerList::Reverse() {
  std::reverse(items_.begin(), items_.end());
}

void VyrPointerList::RemovePosition(int position) {
  if (IsInside(position)) items_.erase(items_.begin() + (position - 1));
}

int VyrPointerList::RemoveValue(const void* value) {
  return static_cast<int>(std::erase(items_, const_cast<void*>(value)));
}

int VyrPointerList::Remove(const VyrPointerList& list) {
  const std::unordered_set<void*> gone(list.items_.begin(), list.items_.end());
  return static_cast<int>(std::erase_if(items_, [&](void* item) { return gone.contains(item); }));
}

int VyrPointerList::RemoveDuplicates() {
  constexpr std::size_t kFew = 16;
  if (items_.size() <= kFew) {
    auto end = items_.begin();
    for (void* const item : items_) {
      if (std::find(items_.begin(), end, item) == end) *end++ = item;
    }
    const auto gone = static_cast<int>(items_.end() - end);
    items_.erase(end, items_.end());
    return gone;
  }
  VyrHashTable<void> seen(Size());
  return static_cast<int>(std::erase_if(items_, [&](void* item) { return !seen.Insert(item); }));
}

void VyrPointerList::Intersection(const VyrPointerList& other, VyrPointerList& result) const {
  const std::unordered_set<void*> members(other.items_.begin(), other.items_.end());
  std::vector<void*> common;
  std::copy_if(items_.begin(), items_.end(), std::back_inserter(common),
               [&](void* item) { return members.contains(item); });
  result.items_ = std::move(common);
  result.RemoveDuplicates();
}

void VyrPointerList::Sort(Comparison comparison, void* compare) {
  QuickSort(items_.data(), Size(), [=](void* a, void* b) { return comparison(compare, a, b); });
}
