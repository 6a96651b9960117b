#include "VyrUseList.h"

VyrUse* VyrUseList::Get(int position) const {
  if (position < 1 || position > count_) return nullptr;
  CloseHoles(position);
  return uses_[position - 1];
}

int VyrUseList::GetPosition(const VyrUse* use) const {
  while (static_cast<std::size_t>(use->slots[end_]) >= dense_) CloseHoles(dense_ + 1);
  return use->slots[end_] + 1;
}

void VyrUseList::Insert(VyrUse* use, int position) {
  if (position < 1 || position > count_) {
    use->slots[end_] = static_cast<int>(uses_.size());
    uses_.push_back(use);
    ++count_;
    return;
  }
  CloseHoles(count_);
  uses_.insert(uses_.begin() + (position - 1), use);
  ++count_;
  Renumber(position - 1);
}

void VyrUseList::Remove(VyrUse* use) {
  const std::size_t slot = use->slots[end_];
  uses_[slot] = nullptr;
  --count_;
  if (slot < dense_) {
    if (slot + 1 < dense_) rest_ = slot + 1;
    dense_ = slot;
  }
  while (!uses_.empty() && !uses_.back()) uses_.pop_back();
  dense_ = std::min(dense_, uses_.size());
  rest_ = std::min(std::max(rest_, dense_), uses_.size());
}

void VyrUseList::Reverse() {
  CloseHoles(count_);
  std::reverse(uses_.begin(), uses_.end());
  Renumber(0);
}

// Without holes in [0, dense_); nothing but holes in [dense_, rest_); anything behind.
void VyrUseList::CloseHoles(std::size_t count) const {
  while (dense_ < count) {
    while (!uses_[rest_]) ++rest_;
    VyrUse* const use = std::exchange(uses_[rest_++], nullptr);
    use->slots[end_] = static_cast<int>(dense_);
    uses_[dense_++] = use;
  }
  if (static_cast<int>(dense_) == count_) {
    uses_.resize(count_);
    rest_ = dense_;
  }
}

void VyrUseList::Renumber(std::size_t from) {
  dense_ = rest_ = uses_.size();
  for (std::size_t i = from; i < uses_.size(); ++i) uses_[i]->slots[end_] = static_cast<int>(i);
}
