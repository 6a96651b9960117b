#include "VyrUseList.h"

#include <utility>

VyrUse* VyrUseList::Get(int position) const {
  if (position < 1 || position > count_) return nullptr;
  CloseHoles(position);
  return slots_[position - 1];
}

int VyrUseList::GetPosition(const VyrUse* use) const {
  while (static_cast<unsigned>(GetSlot(use)) >= dense_) CloseHoles(dense_ + 1);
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
  if (!index_) {
    index_ = std::make_unique<Index>();
    for (VyrUse& use : *this) index_->emplace(GetOther(&use), &use);
  }
  const auto [first, last] = index_->equal_range(other);
  for (auto found = first; found != last; ++found) uses.push_back(found->second);
  std::sort(uses.begin(), uses.end(), [&](const VyrUse* a, const VyrUse* b) { return GetSlot(a) < GetSlot(b); });
  return uses;
}

void VyrUseList::Insert(VyrUse* use, int position) {
  if (index_) index_->emplace(GetOther(use), use);
  if (position < 1 || position > count_) {
    SetSlot(use, slots_.size());
    slots_.push_back(use);
    ++count_;
    return;
  }
  CloseHoles(count_);
  slots_.insert(position - 1, use);
  ++count_;
  Renumber(position - 1);
}

void VyrUseList::Remove(VyrUse* use) {
  if (index_) {
    const auto [first, last] = index_->equal_range(GetOther(use));
    index_->erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == use; }));
    if (!IsLong()) index_.reset();
  }
  const unsigned slot = GetSlot(use);
  slots_[slot] = nullptr;
  --count_;
  if (slot < dense_) {
    if (slot + 1 < dense_) rest_ = slot + 1;
    dense_ = slot;
  }
  unsigned size = slots_.size();
  while (size > 0 && !slots_[size - 1]) --size;
  slots_.erase(slots_.begin() + size, slots_.end());
  dense_ = std::min(dense_, size);
  rest_ = std::min(std::max(rest_, dense_), size);
}

void VyrUseList::Reverse() {
  CloseHoles(count_);
  std::reverse(slots_.begin(), slots_.end());
  Renumber(0);
}

// Without holes in [0, dense_); nothing but holes in [dense_, rest_); anything behind.
void VyrUseList::CloseHoles(unsigned count) const {
  while (dense_ < count) {
    while (!slots_[rest_]) ++rest_;
    VyrUse* const use = std::exchange(slots_[rest_++], nullptr);
    SetSlot(use, dense_);
    slots_[dense_++] = use;
  }
  if (static_cast<int>(dense_) == count_) {
    slots_.erase(slots_.begin() + dense_, slots_.end());
    rest_ = dense_;
  }
}

void VyrUseList::Renumber(unsigned from) {
  dense_ = rest_ = slots_.size();
  for (unsigned i = from; i < slots_.size(); ++i) SetSlot(slots_[i], i);
}
