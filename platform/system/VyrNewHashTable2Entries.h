#pragma once
#include "VyrHashTable.h"

// Set of pairs of pointers, so that a pair is tried once. The order of the two does not count in a look-up.
class VyrNewHashTable2Entries {
public:
  explicit VyrNewHashTable2Entries(int size = 0) : index_(size) {}

  int Size() const { return index_.Size(); }
  int Insert(void* a, void* b) { return index_.Add({a, b}).second; }
  int Locate(const void* a, const void* b) const { return index_.Locate(Key(a, b)); }
  int Remove(const void* a, const void* b) { return index_.Remove(Key(a, b)); }
  void RemoveAll() { index_.RemoveAll(); }
  // The pair as it was given; outside the table both are null.
  void Get(int position, void*& a, void*& b) const {
    const auto* entry = index_.Get(position);
    a = entry ? entry->key.first : nullptr;
    b = entry ? entry->key.second : nullptr;
  }

private:
  using Pair = std::pair<void*, void*>;
  struct Rule {
    static unsigned Hash(const Pair& key) {
      return VyrKroHashTableBase::HashKeyFunction(key.first) + VyrKroHashTableBase::HashKeyFunction(key.second);
    }
    static bool AreSame(const Pair& a, const Pair& b) { return a == b || a == Pair(b.second, b.first); }
  };
  struct Nothing {};
  static Pair Key(const void* a, const void* b) { return {const_cast<void*>(a), const_cast<void*>(b)}; }

  VyrKeyIndex<Pair, Nothing, Rule> index_;
};
