#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>

// Tables by the tag of factory objects, for walks over whole models: objects that were made together stand together, so
// that a walk in order of creation reads memory in order too. The objects must be of one factory.

// Values by tag; a value that was never set is T().
template <class T>
class VyrTagMap {
public:
  T& operator[](unsigned int tag) { return (*NeedPage(tag / kSize))[tag % kSize]; }
  T Get(unsigned int tag) const {
    const Page* const page = FindPage(tag / kSize);
    return page ? (*page)[tag % kSize] : T();
  }
  void Clear() {
    pages_.clear();
    last_ = nullptr;
  }

private:
  static constexpr unsigned int kSize = 64;
  using Page = std::array<T, kSize>;

  Page* FindPage(unsigned int number) const {
    if (last_ && number == lastNumber_) return last_;
    const auto found = pages_.find(number);
    if (found == pages_.end()) return nullptr;
    lastNumber_ = number;
    return last_ = found->second.get();
  }
  Page* NeedPage(unsigned int number) {
    if (Page* const page = FindPage(number)) return page;
    lastNumber_ = number;
    return last_ = (pages_[number] = std::make_unique<Page>()).get();
  }

  std::unordered_map<unsigned int, std::unique_ptr<Page>> pages_;
  mutable unsigned int lastNumber_ = 0;
  mutable Page* last_ = nullptr;
};

class VyrTagSet {
public:
  // False when the tag is there already.
  bool Insert(unsigned int tag) {
    std::uint64_t& bits = words_[tag / 64];
    const std::uint64_t bit = std::uint64_t{1} << tag % 64;
    const bool isNew = !(bits & bit);
    bits |= bit;
    return isNew;
  }
  bool Contains(unsigned int tag) const { return words_.Get(tag / 64) >> tag % 64 & 1; }

private:
  VyrTagMap<std::uint64_t> words_;
};
