#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>

#include "VyrBlockPool.h"

// Tables by the tag of factory objects, for walks over whole models: objects that were made together stand together, so
// that a walk in order of creation reads memory in order too. The objects must be of one factory.

// Values by tag; a value that was never set is T().
template <class T>
class VyrTagMap {
public:
  T& operator[](unsigned int tag) { return NeedPage(tag / kSize)->values[tag % kSize]; }
  T Get(unsigned int tag) const {
    const Page* const page = FindPage(tag / kSize);
    return page ? page->values[tag % kSize] : T();
  }
  void Clear() {
    pages_.clear();
    recent_ = {};
  }

private:
  static constexpr unsigned int kSize = 64, kRecent = 8;
  struct Page {
    VYR_IN_BLOCK_POOL()
    std::array<T, kSize> values{};
  };
  struct Recent {
    unsigned int number;
    Page* page;
  };

  Page* FindPage(unsigned int number) const {
    Recent& recent = recent_[number % kRecent];
    if (recent.page && recent.number == number) return recent.page;
    const auto found = pages_.find(number);
    if (found == pages_.end()) return nullptr;
    recent = {number, found->second.get()};
    return recent.page;
  }
  Page* NeedPage(unsigned int number) {
    if (Page* const page = FindPage(number)) return page;
    Page* const page = (pages_[number] = std::unique_ptr<Page>(new Page)).get();
    recent_[number % kRecent] = {number, page};
    return page;
  }

  std::unordered_map<unsigned int, std::unique_ptr<Page>> pages_;
  mutable std::array<Recent, kRecent> recent_{};  // neighbours of a cell stand on a few pages
};

// Most sets are those of a single face or edge, and stay in the object itself.
class VyrTagSet {
public:
  // False when the tag is there already.
  bool Insert(unsigned int tag) {
    if (count_ <= kFew) {
      if (IsAmongFew(tag)) return false;
      if (count_ < kFew) {
        few_[count_++] = tag;
        return true;
      }
      for (const unsigned int known : few_) Mark(known);
      ++count_;
    }
    return Mark(tag);
  }
  bool Contains(unsigned int tag) const {
    return count_ <= kFew ? IsAmongFew(tag) : words_.Get(tag / 64) >> tag % 64 & 1;
  }

private:
  static constexpr unsigned int kFew = 16;
  bool IsAmongFew(unsigned int tag) const {
    return std::find(few_.begin(), few_.begin() + count_, tag) != few_.begin() + count_;
  }
  bool Mark(unsigned int tag) {
    std::uint64_t& bits = words_[tag / 64];
    const std::uint64_t bit = std::uint64_t{1} << tag % 64;
    const bool isNew = !(bits & bit);
    bits |= bit;
    return isNew;
  }

  std::array<unsigned int, kFew> few_;
  unsigned int count_ = 0;  // of the few; one more when the words have taken over
  VyrTagMap<std::uint64_t> words_;
};
