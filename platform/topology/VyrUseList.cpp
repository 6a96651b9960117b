#include "VyrUseList.h"

#include <utility>

VyrUse* VyrUseList::Get(int position) const {
  if (position < 1 || position > count_) return nullptr;
  CloseHoles(position);
  return slots_[position - 1];
}

int VyrUseList::GetPosition(const VyrUse* use) const {
  while (static_cast<unsigned>(use->slots[end_]) >= dense_) CloseHoles(dense_ + 1);
  return use->slots[end_] + 1;
}

void VyrUseList::Insert(VyrUse* use, int position) {
  if (position < 1 || position > count_) {
    use->slots[end_] = static_cast<int>(slots_.Size());
    slots_.Insert(slots_.Size(), use);
    ++count_;
    return;
  }
  CloseHoles(count_);
  slots_.Insert(position - 1, use);
  ++count_;
  Renumber(position - 1);
}

void VyrUseList::Remove(VyrUse* use) {
  const unsigned slot = use->slots[end_];
  slots_[slot] = nullptr;
  --count_;
  if (slot < dense_) {
    if (slot + 1 < dense_) rest_ = slot + 1;
    dense_ = slot;
  }
  unsigned size = slots_.Size();
  while (size > 0 && !slots_[size - 1]) --size;
  slots_.Cut(size);
  dense_ = std::min(dense_, size);
  rest_ = std::min(std::max(rest_, dense_), size);
}

void VyrUseList::Reverse() {
  CloseHoles(count_);
  std::reverse(slots_.Begin(), slots_.End());
  Renumber(0);
}

// Without holes in [0, dense_); nothing but holes in [dense_, rest_); anything behind.
void VyrUseList::CloseHoles(unsigned count) const {
  while (dense_ < count) {
    while (!slots_[rest_]) ++rest_;
    VyrUse* const use = std::exchange(slots_[rest_++], nullptr);
    use->slots[end_] = static_cast<int>(dense_);
    slots_[dense_++] = use;
  }
  if (static_cast<int>(dense_) == count_) {
    slots_.Cut(dense_);
    rest_ = dense_;
  }
}

void VyrUseList::Renumber(unsigned from) {
  dense_ = rest_ = slots_.Size();
  for (unsigned i = from; i < slots_.Size(); ++i) slots_[i]->slots[end_] = static_cast<int>(i);
}
