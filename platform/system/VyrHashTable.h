#pragma once
#include "VyrForward.h"
#include "VyrKeyIndex.h"

// Hash and identity of an address, and the types of functions that may take their place.
struct VyrKroHashTableBase {
  using HashFunction = unsigned (*)(const void*);
  using CompareFunctionType = int (*)(const void*, const void*);
  static unsigned HashKeyFunction(const void* item) { return VyrMixedHash(reinterpret_cast<std::uintptr_t>(item)); }
  static int CompareFunction(const void* a, const void* b) { return a != b; }
};

// Set of pointers, walked in the order of insertion; positions count from 1. Owns nothing; null may be an entry. With
// functions of one's own equal items count as one. A range loop needs a table that does not change meanwhile.
template <class T>
class VyrHashTable : public VyrKroHashTableBase {
public:
  // The size is a hint.
  explicit VyrHashTable(int size = 0) : index_(size) {}
  // compare answers 0 for equal items; null functions mean the address.
  VyrHashTable(HashFunction hash, CompareFunctionType compare, int size = 0) : index_(size, Rule{hash, compare}) {}

  int Size() const { return index_.Size(); }
  T* Get(int position) const {
    const auto* entry = index_.Get(position);
    return entry ? static_cast<T*>(entry->key) : nullptr;
  }
  // Position, 0 when absent. Get(Locate(probe)) gives the item held, which may be another object than an equal probe.
  int Locate(const void* item) const { return index_.Locate(const_cast<void*>(item)); }
  bool Contains(const void* item) const { return index_.Find(const_cast<void*>(item)) != nullptr; }

  // 1 when the item is new, 0 when an equal one is there, which stays.
  int Insert(T* item) { return index_.Add(item).second; }
  template <class U>
  void Insert(const VyrHashTable<U>& items) {
    const int count = items.Size();  // the table may be this one
    for (int i = 1; i <= count; ++i) Insert(items.Get(i));
  }
  template <class U>
  void Insert(const VyrRawColl<U*>& items) {
    for (U* item : items) Insert(item);
  }

  // The others keep their order and close up.
  int Remove(const void* item) { return index_.Remove(const_cast<void*>(item)); }
  template <class U>
  void Remove(const VyrHashTable<U>& items) {
    if (static_cast<const void*>(&items) == this) return RemoveAll();
    for (U* item : items) Remove(static_cast<const void*>(item));
  }
  template <class U>
  void KeepOnly(const VyrHashTable<U>& items) {
    for (auto& entry : std::vector(index_.All())) {
      if (!items.Contains(entry.key)) Remove(entry.key);
    }
  }
  void RemoveAll() { index_.RemoveAll(); }

  // Same members in any order.
  bool IsSameAs(const VyrHashTable& other) const {
    return Size() == other.Size() && std::all_of(begin(), end(), [&](T* item) { return other.Contains(item); });
  }

private:
  struct Rule {
    HashFunction hash = nullptr;
    CompareFunctionType compare = nullptr;
    unsigned Hash(const void* key) const { return hash ? hash(key) : HashKeyFunction(key); }
    bool AreSame(const void* a, const void* b) const { return a == b || (compare && compare(a, b) == 0); }
  };
  struct Nothing {};
  using Index = VyrKeyIndex<void*, Nothing, Rule>;

public:
  class Iterator {
  public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = T*;
    using difference_type = std::ptrdiff_t;
    using pointer = T**;
    using reference = T*;
    explicit Iterator(const typename Index::Entry* entry = nullptr) : entry_(entry) {}
    T* operator*() const { return static_cast<T*>(entry_->key); }
    Iterator& operator++() { return ++entry_, *this; }
    Iterator operator++(int) { return Iterator(entry_++); }
    bool operator==(const Iterator&) const = default;

  private:
    const typename Index::Entry* entry_;
  };
  Iterator begin() const { return Iterator(index_.All().data()); }
  Iterator end() const { return Iterator(index_.All().data() + index_.All().size()); }

private:
  Index index_;
};
