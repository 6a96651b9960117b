#pragma once
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "VyrBlockPool.h"
#include "VyrFewList.h"
#include "VyrForward.h"

// One use of a topological object by another one: of a domain by a body, volume or face, of a cell by a domain, of a
// vertex by an edge. The holder owns it. Both ends list it, each with its own order.
struct VyrUse {
  VYR_IN_BLOCK_POOL()

  // Place of the held cell on what the holder bounds: the p-curve of an edge in a loop.
  inline VyrGeometry* GetLink() const;

  VyrTopology* holder = nullptr;
  VyrTopology* held = nullptr;
  // Sense of a cell in its domain, end of an edge (1 start, -1 end), or location of a domain (10: the domain's own).
  // Uses are the most frequent objects of a model, and have only what each of them needs.
  short sense : 7 = 0;
  bool hasRoomForLink : 1 = false;
  long slotInHolder : 28 = 0;
  long slotInHeld : 28 = 0;
};
static_assert(sizeof(VyrUse) == 24);

struct VyrLinkedUse : VyrUse {
  VYR_IN_BLOCK_POOL()
  VyrGeometry* link = nullptr;
};

VyrGeometry* VyrUse::GetLink() const {
  return hasRoomForLink ? static_cast<const VyrLinkedUse*>(this)->link : nullptr;
}

// Ordered list of uses, by position from 1. Every use knows its slot, so finding and removing take constant time; a
// removal leaves a hole, and reading by position closes only the holes before it. A walk may remove what it stands on,
// and then reads nothing by position. Each topological object has two such lists: they are as small as can be.
class VyrUseList {
public:
  enum End { kHeld = 0, kHolders = 1 };
  explicit VyrUseList(End end) : end_(end) {}
  VyrUseList(const VyrUseList&) = delete;
  VyrUseList& operator=(const VyrUseList&) = delete;
  ~VyrUseList();

  int Size() const { return static_cast<int>(count_); }
  // Null outside.
  VyrUse* Get(int position) const;
  int GetPosition(const VyrUse* use) const;
  void Append(VyrUse* use) {
    if (IsLong()) NoteInIndex(use);
    if (size_ == GetCapacity()) Grow();
    SetSlot(use, size_);
    GetSlots()[size_++] = use;
    ++count_;
  }
  // Position 0 and any one beyond the end append.
  void Insert(VyrUse* use, int position);
  void Remove(VyrUse* use);
  // Another use takes the slot.
  void Replace(VyrUse* use, VyrUse* by);
  void Reverse();
  // All uses of the list, each once.
  void SetOrder(const std::vector<VyrUse*>& order);

  // Those in which another object is at the other end, in the order of the list. Takes no longer in a long list: a cell
  // of a long history is held by hundreds of shells.
  using Few = VyrFewList<VyrUse*, 2>;
  Few Find(const VyrTopology* other) const;
  bool IsLong() const { return count_ > kLong; }

  class Iterator {
  public:
    Iterator(const VyrUseList* list, unsigned slot) : list_(list), slot_(slot) { Skip(); }
    VyrUse& operator*() const { return *list_->GetSlots()[slot_]; }
    Iterator& operator++() {
      ++slot_;
      Skip();
      return *this;
    }
    // Only asked against the end.
    bool operator!=(const Iterator&) const { return slot_ < list_->size_; }

  private:
    void Skip() {
      while (slot_ < list_->size_ && !list_->GetSlots()[slot_]) ++slot_;
    }
    const VyrUseList* list_;
    unsigned slot_;
  };
  Iterator begin() const {
    if (HasHoles()) CloseHoles(count_);
    return Iterator(this, 0);
  }
  Iterator end() const { return Iterator(this, size_); }

private:
  int GetSlot(const VyrUse* use) const { return end_ == kHeld ? use->slotInHolder : use->slotInHeld; }
  void SetSlot(VyrUse* use, unsigned slot) const {
    if (end_ == kHeld) {
      use->slotInHolder = slot;
    } else {
      use->slotInHeld = slot;
    }
  }
  const VyrTopology* GetOther(const VyrUse* use) const { return end_ == kHeld ? use->held : use->holder; }
  bool HasHoles() const { return count_ < size_; }
  void CloseHoles(unsigned count) const;
  void Renumber(unsigned from);

  static constexpr unsigned kLong = 16;
  // What a long list needs, once something was removed from its middle or sought in it.
  struct LongList {
    std::optional<std::unordered_multimap<const VyrTopology*, VyrUse*>> index;
    // While there are holes: none in [0, dense), nothing but holes in [dense, rest), anything behind.
    unsigned dense = 0, rest = 0;
  };

  // Most objects hold one or two others and are held by as many: these stand in the list itself. The next ones are the
  // three sides of a triangle and the six edges at a corner of it.
  static constexpr unsigned kNear = 2;
  bool IsFar() const { return growth_ > 0; }
  unsigned GetCapacity() const { return IsFar() ? 3u << (growth_ - 1) : kNear; }
  VyrUse** GetSlots() const { return IsFar() ? slots_.far.first : slots_.near; }
  LongList* GetLong() const { return IsFar() ? slots_.far.longList : nullptr; }
  LongList& NeedLong() const;
  void NoteInIndex(VyrUse* use);
  void Grow();
  void FreeSlots();

  union Slots {
    VyrUse* near[kNear] = {};
    struct {
      VyrUse** first;
      LongList* longList;
    } far;
  };
  mutable Slots slots_;
  mutable unsigned size_ : 27 = 0;  // slots, with the holes
  unsigned growth_ : 5 = 0;
  unsigned count_ : 27 = 0;
  unsigned end_ : 1;
};
static_assert(sizeof(VyrUseList) == 24);
