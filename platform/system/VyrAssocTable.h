#pragma once
#include "VyrForward.h"
#include "VyrHashTable.h"

// A value for each pointer, keys in the order of insertion, positions from 1. Copied by value; owns its values but not
// what they point to. References to values hold until a key is added or, after a removal, the table is walked.
template <class V, class K>
class VyrAssocTable {
public:
  // The size is a hint.
  explicit VyrAssocTable(int size = 0) : index_(size) {}

  int Size() const { return index_.Size(); }
  // A known key keeps its place and gets the new value; answers 1 for a new key.
  int Insert(K* key, const V& value, void* = nullptr) {
    V copy(value);  // may stand in this table
    const auto [entry, isNew] = index_.Add(Key(key));
    entry->value = std::move(copy);
    return isNew;
  }
  // Makes an empty value for a new key.
  V& operator[](K* key) { return index_.Add(Key(key)).first->value; }
  // Null for an unknown key.
  V* Find(const K* key) { return ValueOf(index_.Find(Key(key))); }
  const V* Find(const K* key) const { return ValueOf(index_.Find(Key(key))); }

  int Locate(const K* key) const { return index_.Locate(Key(key)); }
  K* GetKey(int position) const {
    const auto* entry = index_.Get(position);
    return entry ? static_cast<K*>(entry->key) : nullptr;
  }
  // Outside the table a value that nobody reads back.
  V& Get(int position) {
    if (auto* entry = index_.Get(position)) return entry->value;
    static thread_local V outside;
    return outside = V();
  }
  const V& Get(int position) const { return const_cast<VyrAssocTable*>(this)->Get(position); }

  int Remove(const K* key) { return index_.Remove(Key(key)); }
  void RemoveAll() { index_.RemoveAll(); }

private:
  struct Rule {
    static unsigned Hash(const void* key) { return VyrKroHashTableBase::HashKeyFunction(key); }
    static bool AreSame(const void* a, const void* b) { return a == b; }
  };
  using Index = VyrKeyIndex<void*, V, Rule>;
  using Entry = typename Index::Entry;

  static void* Key(const K* key) { return const_cast<void*>(static_cast<const void*>(key)); }
  static V* ValueOf(Entry* entry) { return entry ? &entry->value : nullptr; }

  template <class Value>
  struct Pair {
    K* key;
    Value& value;
  };
  template <class Value>
  class Iterator {
  public:
    explicit Iterator(Entry* entry) : entry_(entry) {}
    Pair<Value> operator*() const { return {static_cast<K*>(entry_->key), entry_->value}; }
    Iterator& operator++() { return ++entry_, *this; }
    bool operator==(const Iterator&) const = default;

  private:
    Entry* entry_;
  };

public:
  // for (auto [key, value] : table)
  Iterator<V> begin() { return Iterator<V>(index_.All().data()); }
  Iterator<V> end() { return Iterator<V>(index_.All().data() + index_.All().size()); }
  Iterator<const V> begin() const { return Iterator<const V>(index_.All().data()); }
  Iterator<const V> end() const { return Iterator<const V>(index_.All().data() + index_.All().size()); }

private:
  Index index_;
};
