#pragma once
#include <cstddef>
#include <vector>

#include "VyrForward.h"

// One use of a topological object by another one: of a domain by a body, volume or face, of a cell by a domain, of a
// vertex by an edge. The holder owns it. Both ends list it, each with its own order.
struct VyrUse {
  VyrTopology* holder = nullptr;
  VyrTopology* held = nullptr;
  // Sense of a cell in its domain, end of an edge (1 start, -1 end), or location of a domain (10: the domain's own).
  short sense = 0;
  // Place of the held cell on what the holder bounds: the p-curve of an edge in a loop.
  VyrGeometry* link = nullptr;
  int slots[2] = {0, 0};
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
    Iterator(const VyrUseList* list, std::size_t slot) : list_(list), slot_(slot) { Skip(); }
    VyrUse& operator*() const { return *list_->uses_[slot_]; }
    Iterator& operator++() {
      ++slot_;
      Skip();
      return *this;
    }
    // Only asked against the end.
    bool operator!=(const Iterator&) const { return slot_ < list_->uses_.size(); }

  private:
    void Skip() {
      while (slot_ < list_->uses_.size() && !list_->uses_[slot_]) ++slot_;
    }
    const VyrUseList* list_;
    std::size_t slot_;
  };
  Iterator begin() const {
    CloseHoles(count_);
    return Iterator(this, 0);
  }
  Iterator end() const { return Iterator(this, uses_.size()); }

private:
  void CloseHoles(std::size_t count) const;
  void Renumber(std::size_t from);

  mutable std::vector<VyrUse*> uses_;
  mutable std::size_t dense_ = 0, rest_ = 0;
  int count_ = 0;
  End end_;
};
