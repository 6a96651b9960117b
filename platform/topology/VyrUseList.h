#pragma once
#include <algorithm>

#include "VyrBlockPool.h"
#include "VyrForward.h"

// One use of a topological object by another one: of a domain by a body, volume or face, of a cell by a domain, of a
// vertex by an edge. The holder owns it. Both ends list it, each with its own order.
struct VyrUse {
  VYR_IN_BLOCK_POOL()

  VyrTopology* holder = nullptr;
  VyrTopology* held = nullptr;
  // Sense of a cell in its domain, end of an edge (1 start, -1 end), or location of a domain (10: the domain's own).
  short sense = 0;
  // Place of the held cell on what the holder bounds: the p-curve of an edge in a loop.
  VyrGeometry* link = nullptr;
  int slots[2] = {0, 0};
};

// Growing array of uses. Most objects hold one or two others and are held by as many: these stand in the array itself,
// so that whole models are walked without a detour for each object.
class VyrUseSlots {
public:
  VyrUseSlots() = default;
  VyrUseSlots(const VyrUseSlots&) = delete;
  VyrUseSlots& operator=(const VyrUseSlots&) = delete;
  ~VyrUseSlots() { FreeFar(); }

  unsigned Size() const { return size_; }
  VyrUse*& operator[](unsigned i) { return Begin()[i]; }
  VyrUse** Begin() { return capacity_ > kNear ? far_ : near_; }
  VyrUse** End() { return Begin() + size_; }
  void Insert(unsigned i, VyrUse* use) {
    if (size_ == capacity_) Grow();
    std::copy_backward(Begin() + i, End(), End() + 1);
    Begin()[i] = use;
    ++size_;
  }
  void Cut(unsigned size) { size_ = size; }

private:
  static constexpr unsigned kNear = 2;
  void Grow() {
    VyrUse** const larger = VyrBlockAllocator<VyrUse*>().allocate(2 * capacity_);
    std::copy(Begin(), End(), larger);
    FreeFar();
    far_ = larger;
    capacity_ *= 2;
  }

  void FreeFar() {
    if (capacity_ > kNear) VyrBlockAllocator<VyrUse*>().deallocate(far_, capacity_);
  }

  union {
    VyrUse* near_[kNear] = {};
    VyrUse** far_;
  };
  unsigned size_ = 0, capacity_ = kNear;
};

// Ordered list of uses, by position from 1. Every use knows its slot, so finding and removing take constant time; a
// removal leaves a hole, and reading by position closes only the holes before it. A walk may remove what it stands on,
// and then reads nothing by position.
class VyrUseList {
public:
  enum End { kHeld = 0, kHolders = 1 };
  explicit VyrUseList(End end) : end_(end) {}
  VyrUseList(const VyrUseList&) = delete;
  VyrUseList& operator=(const VyrUseList&) = delete;

  int Size() const { return count_; }
  // Null outside.
  VyrUse* Get(int position) const;
  int GetPosition(const VyrUse* use) const;
  // Position 0 and any one beyond the end append.
  void Insert(VyrUse* use, int position = 0);
  void Remove(VyrUse* use);
  void Reverse();

  class Iterator {
  public:
    Iterator(const VyrUseList* list, unsigned slot) : list_(list), slot_(slot) { Skip(); }
    VyrUse& operator*() const { return *list_->slots_[slot_]; }
    Iterator& operator++() {
      ++slot_;
      Skip();
      return *this;
    }
    // Only asked against the end.
    bool operator!=(const Iterator&) const { return slot_ < list_->slots_.Size(); }

  private:
    void Skip() {
      while (slot_ < list_->slots_.Size() && !list_->slots_[slot_]) ++slot_;
    }
    const VyrUseList* list_;
    unsigned slot_;
  };
  Iterator begin() const {
    CloseHoles(count_);
    return Iterator(this, 0);
  }
  Iterator end() const { return Iterator(this, slots_.Size()); }

private:
  void CloseHoles(unsigned count) const;
  void Renumber(unsigned from);

  mutable VyrUseSlots slots_;
  mutable unsigned dense_ = 0, rest_ = 0;
  int count_ = 0;
  End end_;
};
