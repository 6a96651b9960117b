#include "VyrUseList.h"

#include <utility>

VyrUse* VyrUseList::Get(int position) const {
  if (position < 1 || position > Size()) return nullptr;
  CloseHoles(position);
  return slots_[position - 1];
}

int VyrUseList::GetPosition(const VyrUse* use) const {
  while (HasHoles() && (!long_ || static_cast<unsigned>(GetSlot(use)) >= long_->dense)) {
    CloseHoles(long_ ? long_->dense + 1 : count_);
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
  if (!long_) long_ = std::make_unique<LongList>();
  if (!long_->index) {
    long_->index.emplace();
    for (VyrUse& use : *this) long_->index->emplace(GetOther(&use), &use);
  }
  const auto [first, last] = long_->index->equal_range(other);
  for (auto found = first; found != last; ++found) uses.push_back(found->second);
  std::sort(uses.begin(), uses.end(), [&](const VyrUse* a, const VyrUse* b) { return GetSlot(a) < GetSlot(b); });
  return uses;
}

void VyrUseList::Insert(VyrUse* use, int position) {
  if (long_ && long_->index) long_->index->emplace(GetOther(use), use);
  if (position < 1 || position > Size()) {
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
  if (!long_ && IsLong()) long_ = std::make_unique<LongList>();
  if (long_ && long_->index) {
    const auto [first, last] = long_->index->equal_range(GetOther(use));
    long_->index->erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == use; }));
  }
  const unsigned slot = GetSlot(use);
  const bool isFirstHole = !HasHoles();
  slots_[slot] = nullptr;
  --count_;
  unsigned size = slots_.size();
  while (size > 0 && !slots_[size - 1]) --size;
  slots_.erase(slots_.begin() + size, slots_.end());
  if (!long_) return;
  if (!IsLong()) long_->index.reset();
  unsigned &dense = long_->dense, &rest = long_->rest;
  if (isFirstHole) {
    dense = slot;
    rest = slot + 1;
  } else if (slot < dense) {
    if (slot + 1 < dense) rest = slot + 1;
    dense = slot;
  }
  dense = std::min(dense, size);
  rest = std::min(std::max(rest, dense), size);
}

void VyrUseList::Reverse() {
  CloseHoles(count_);
  std::reverse(slots_.begin(), slots_.end());
  Renumber(0);
}

void VyrUseList::CloseHoles(unsigned count) const {
  if (!HasHoles()) return;
  unsigned dense = long_ ? long_->dense : 0, rest = long_ ? long_->rest : 0;
  while (dense < (long_ ? count : count_)) {
    while (!slots_[rest]) ++rest;
    VyrUse* const use = std::exchange(slots_[rest++], nullptr);
    SetSlot(use, dense);
    slots_[dense++] = use;
  }
  if (dense == count_) slots_.erase(slots_.begin() + dense, slots_.end());
  if (!long_) return;
  long_->dense = dense;
  long_->rest = rest;
}

void VyrUseList::Renumber(unsigned from) {
  for (unsigned i = from; i < slots_.size(); ++i) SetSlot(slots_[i], i);
}
