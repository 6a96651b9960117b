#pragma once
#include <cstdint>
#include <utility>
#include <vector>

#include "VyrRawColl.h"

// Spreads the bits of an address or of any other number.
inline unsigned VyrMixedHash(std::uintptr_t value) {
  value = (value ^ (value >> 32)) * 0x9E3779B97F4A7C15u;
  return static_cast<unsigned>(value >> 32);
}

// The engine of all hash tables: keys with a value each, walked in the order of insertion, positions from 1. A removal
// only marks the place as free, and positions are counted past these gaps, so that removals and reads may take turns.
// The gaps are closed when the table grows or is walked: references to values hold until then. `Rule` gives Hash(key)
// and AreSame(a, b).
template <class Key, class Value, class Rule>
class VyrKeyIndex {
public:
  struct Entry {
    Key key;
    unsigned hash;
    bool isGone;
    [[no_unique_address]] Value value;
  };

  explicit VyrKeyIndex(int size = 0, Rule rule = Rule()) : rule_(rule) { entries_.reserve(size > 0 ? size : 0); }

  int Size() const { return static_cast<int>(entries_.size()) - gaps_; }

  // The entry of this key, and whether it is new.
  std::pair<Entry*, bool> Add(const Key& key) {
    const unsigned hash = rule_.Hash(key);
    const int known = Find(key, hash);
    if (known >= 0) return {&entries_[known], false};
    if ((entries_.size() + 1) * 2 > slots_.size()) Rebuild();
    entries_.push_back({key, hash, false, Value()});
    Place(static_cast<int>(entries_.size()) - 1);
    return {&entries_.back(), true};
  }

  Entry* Find(const Key& key) const {
    const int index = Find(key, rule_.Hash(key));
    return index < 0 ? nullptr : &entries_[index];
  }
  int Locate(const Key& key) const {
    const int index = Find(key, rule_.Hash(key));
    return index + 1 - (gaps_ > 0 ? CountGapsBefore(index) : 0);
  }
  // Null outside.
  Entry* Get(int position) const {
    if (position < 1 || position > Size()) return nullptr;
    return &entries_[gaps_ > 0 ? IndexPastGaps(position) : position - 1];
  }

  int Remove(const Key& key) {
    const int index = Find(key, rule_.Hash(key));
    if (index < 0) return 0;
    entries_[index].isGone = true;
    entries_[index].value = Value();
    NoteGap(index);
    return 1;
  }
  void RemoveAll() {
    entries_.clear();
    slots_.clear();
    gaps_ = 0;
  }

  // All entries without gaps.
  std::vector<Entry>& All() const {
    if (gaps_ > 0) Rebuild();
    return entries_;
  }

private:
  void NoteGap(int index) {
    if (gaps_ == 0) gapCounts_.assign(slots_.size() / 2 + 1, 0);
    ++gaps_;
    for (int i = index + 1; i < static_cast<int>(gapCounts_.size()); i += i & -i) ++gapCounts_[i];
  }
  int CountGapsBefore(int index) const {
    int count = 0;
    for (int i = index; i > 0; i -= i & -i) count += gapCounts_[i];
    return count;
  }
  int IndexPastGaps(int position) const {
    int index = 0;
    for (int step = static_cast<int>(gapCounts_.size()) / 2; step > 0; step /= 2) {
      const int living = step - gapCounts_[index + step];
      if (living < position) index += step, position -= living;
    }
    return index;
  }

  int Find(const Key& key, unsigned hash) const {
    if (slots_.empty()) return -1;
    for (std::size_t slot = hash & (slots_.size() - 1); slots_[slot]; slot = (slot + 1) & (slots_.size() - 1)) {
      const Entry& entry = entries_[slots_[slot] - 1];
      if (entry.hash == hash && !entry.isGone && rule_.AreSame(entry.key, key)) return slots_[slot] - 1;
    }
    return -1;
  }
  // The slot of a removed entry serves again: a key that comes and goes would else make its search longer each time.
  void Place(int index) const {
    std::size_t slot = entries_[index].hash & (slots_.size() - 1);
    while (slots_[slot] && !(gaps_ > 0 && entries_[slots_[slot] - 1].isGone)) slot = (slot + 1) & (slots_.size() - 1);
    slots_[slot] = index + 1;
  }
  void Rebuild() const {
    std::erase_if(entries_, [](const Entry& entry) { return entry.isGone; });
    gaps_ = 0;
    std::size_t size = 16;
    while (size < (entries_.size() + 1) * 3) size *= 2;
    slots_.assign(size, 0);
    for (int i = 0; i < static_cast<int>(entries_.size()); ++i) Place(i);
  }

  Rule rule_;
  mutable std::vector<Entry> entries_;
  mutable std::vector<int> slots_;  // index + 1 of an entry, 0 for none; open addressing, a power of two
  mutable int gaps_ = 0;
  // While there are gaps, a binary indexed tree: element i counts those among the (i & -i) entries that end with the
  // i-th.
  std::vector<int> gapCounts_;
};
