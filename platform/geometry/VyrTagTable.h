#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <unordered_map>

#include "VyrBlockPool.h"
#include "VyrGeometry.h"

// Tables by the tag of factory objects, for walks over whole models: objects that were made together stand together, so
// that a walk in order of creation reads memory in order too.

// Values by tag, for objects of one factory; a value that was never set is T().
template <class T>
class VyrTagMap {
public:
  T& operator[](unsigned int tag) {
    std::unique_ptr<Page>& page = NeedBook(tag / kBookSize).pages[tag % kBookSize / kSize];
    if (!page) page.reset(new Page);
    return page->values[tag % kSize];
  }
  T Get(unsigned int tag) const {
    const Book* const book = FindBook(tag / kBookSize);
    const Page* const page = book ? book->pages[tag % kBookSize / kSize].get() : nullptr;
    return page ? page->values[tag % kSize] : T();
  }
  void Clear() {
    books_.clear();
    recent_ = {};
  }

private:
  static constexpr unsigned int kSize = 64, kBookSize = kSize * kSize, kRecent = 8;
  struct Page {
    VYR_IN_BLOCK_POOL()
    std::array<T, kSize> values{};
  };
  // Only books are hashed: so few that their table stays in the processor's cache, also for the largest models.
  struct Book {
    VYR_IN_BLOCK_POOL()
    std::array<std::unique_ptr<Page>, kSize> pages;
  };
  struct Recent {
    unsigned int number;
    Book* book;
  };

  Book* FindBook(unsigned int number) const {
    Recent& recent = recent_[number % kRecent];
    if (recent.book && recent.number == number) return recent.book;
    const auto found = books_.find(number);
    if (found == books_.end()) return nullptr;
    recent = {number, found->second.get()};
    return recent.book;
  }
  Book& NeedBook(unsigned int number) {
    if (Book* const book = FindBook(number)) return *book;
    return *books_.emplace(number, std::make_unique<Book>()).first->second;
  }

  std::unordered_map<unsigned int, std::unique_ptr<Book>> books_;
  mutable std::array<Recent, kRecent> recent_{};  // neighbours of a cell stand in a few books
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

// Values by object, of any factory and also removed ones; a value that was never set is T().
template <class T>
class VyrObjectTable {
public:
  T Get(const VyrGeometry* object) const {
    const T* const value = Find(object);
    return value ? *value : T();
  }
  // Null when it was never set. Stays where it is.
  const T* Find(const VyrGeometry* object) const {
    const int place = Locate(object);
    return place == 0 ? nullptr : &entries_[place - 1].value;
  }
  T& operator[](const VyrGeometry* object) {
    if (const int place = Locate(object)) return entries_[place - 1].value;
    int& first = first_[object->GetTag()];
    entries_.push_back({object, first, T()});
    first = static_cast<int>(entries_.size());
    return entries_.back().value;
  }

private:
  // Objects of several factories that share a tag stand in a chain, 0 ends it.
  struct Entry {
    const VyrGeometry* object;
    int next;
    T value;
  };
  int Locate(const VyrGeometry* object) const {
    int place = object ? first_.Get(object->GetTag()) : 0;
    while (place > 0 && entries_[place - 1].object != object) place = entries_[place - 1].next;
    return place;
  }

  std::deque<Entry, VyrBlockAllocator<Entry>> entries_;
  VyrTagMap<int> first_;
};
