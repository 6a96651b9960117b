#pragma once
#include <numeric>
#include <vector>

// Numbers from 0 that are united to ever larger sets. One member tells each set.
class VyrUnitedSets {
public:
  // Each number is a set by itself.
  explicit VyrUnitedSets(std::size_t count = 0) : leads_(count) { std::iota(leads_.begin(), leads_.end(), 0); }

  int Size() const { return static_cast<int>(leads_.size()); }
  // One more by itself.
  int Add() {
    leads_.push_back(Size());
    return leads_.back();
  }
  // The member that tells the set.
  int Find(int member) const {
    while (leads_[member] != member) member = leads_[member] = leads_[leads_[member]];
    return member;
  }
  // The first one's set goes on to be told by the same member.
  void Unite(int first, int other) { leads_[Find(other)] = Find(first); }

private:
  mutable std::vector<int> leads_;  // ways get shorter as they are gone
};
