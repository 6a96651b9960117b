#pragma once
#include <algorithm>
#include <initializer_list>
#include <memory>
#include <utility>

#include "VyrBlockPool.h"

// Growing array for the notes of which a model has hundreds of thousands and which mostly hold an entry or two: these
// stand in the list itself, so that whole models are walked without a detour for each object. From 0, like a vector.
// Lists that threads of a host may use take their memory elsewhere than in the pool.
template <class T, unsigned kNear = std::max<unsigned>(1, 8 / sizeof(T)), class Allocator = VyrBlockAllocator<T>>
class VyrFewList {
public:
  VyrFewList() = default;
  VyrFewList(std::initializer_list<T> items) : VyrFewList(items.begin(), items.end()) {}
  template <class Iterator>
  VyrFewList(Iterator first, Iterator last) {
    for (; first != last; ++first) push_back(*first);
  }
  VyrFewList(const VyrFewList& other) : VyrFewList() {
    reserve(other.size_);
    std::uninitialized_copy(other.begin(), other.end(), begin());
    size_ = other.size_;
  }
  VyrFewList(VyrFewList&& other) noexcept { TakeOver(other); }
  VyrFewList& operator=(VyrFewList other) {
    Free();
    TakeOver(other);
    return *this;
  }
  ~VyrFewList() { Free(); }

  unsigned size() const { return size_; }
  bool empty() const { return size_ == 0; }
  T* begin() { return IsFar() ? items_.far : items_.near; }
  T* end() { return begin() + size_; }
  const T* begin() const { return IsFar() ? items_.far : items_.near; }
  const T* end() const { return begin() + size_; }
  T& operator[](unsigned i) { return begin()[i]; }
  const T& operator[](unsigned i) const { return begin()[i]; }
  const T& front() const { return *begin(); }
  const T& back() const { return end()[-1]; }
  bool operator==(const VyrFewList& other) const { return std::equal(begin(), end(), other.begin(), other.end()); }

  void push_back(T item) {
    if (size_ == capacity_) reserve(2 * capacity_);
    std::construct_at(end(), std::move(item));
    ++size_;
  }
  void reserve(unsigned capacity) {
    if (capacity <= capacity_) return;
    T* const larger = Allocator().allocate(capacity);
    std::uninitialized_move(begin(), end(), larger);
    const unsigned size = size_;
    Free();
    items_.far = larger;
    size_ = size;
    capacity_ = capacity;
  }
  // What is new gets the value.
  void resize(unsigned size, const T& value) {
    if (size < size_) erase(begin() + size, end());
    if (size > capacity_) reserve(std::max(size, 2 * capacity_));
    while (size_ < size) std::construct_at(begin() + size_++, value);
  }
  void clear() { erase(begin(), end()); }
  void insert(unsigned i, T item) {
    push_back(std::move(item));
    std::rotate(begin() + i, end() - 1, end());
  }
  void erase(T* first, T* last) {
    T* const rest = std::move(last, end(), first);
    std::destroy(rest, end());
    size_ = static_cast<unsigned>(rest - begin());
  }
  // Answers how many went.
  template <class Test>
  int EraseIf(Test test) {
    const unsigned before = size_;
    erase(std::remove_if(begin(), end(), test), end());
    return static_cast<int>(before - size_);
  }

private:
  union Items {
    Items() : far(nullptr) {}
    ~Items() {}
    T near[kNear];
    T* far;
  };

  bool IsFar() const { return capacity_ > kNear; }
  void Free() {
    std::destroy(begin(), end());
    if (IsFar()) Allocator().deallocate(items_.far, capacity_);
    size_ = 0;
    capacity_ = kNear;
  }
  // This list is empty and near.
  void TakeOver(VyrFewList& other) {
    if (other.IsFar()) {
      items_.far = other.items_.far;
      size_ = std::exchange(other.size_, 0);
      capacity_ = std::exchange(other.capacity_, kNear);
    } else {
      std::uninitialized_move(other.begin(), other.end(), begin());
      size_ = other.size_;
      other.Free();
    }
  }

  Items items_;
  unsigned size_ = 0, capacity_ = kNear;
};
