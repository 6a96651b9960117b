#pragma once
#include <algorithm>
#include <initializer_list>
#include <type_traits>
#include <unordered_set>
#include <vector>

#include "VyrPointerList.h"
#include "VyrQuickSort.h"

// The list of the platform. Positions count from 1, the order is kept, nothing that is held is owned, and null entries
// are allowed. Reading outside the list gives null or 0; writing there changes nothing.
template <class T>
class VyrRawColl {
public:
  VyrRawColl() = default;
  // The capacity is a hint; the list is empty.
  explicit VyrRawColl(int capacity) { items_.reserve(capacity > 0 ? capacity : 0); }
  VyrRawColl(std::initializer_list<T> items) : items_(items) {}

  int Size() const { return static_cast<int>(items_.size()); }
  // Cuts the tail, or fills up with null or 0.
  void Size(int count) { items_.resize(count > 0 ? count : 0, T()); }

  T& operator[](int position) {
    if (IsInside(position)) return items_[position - 1];
    static thread_local T outside;
    outside = T();
    return outside;
  }
  const T& operator[](int position) const {
    static const T outside{};
    return IsInside(position) ? items_[position - 1] : outside;
  }

  // Position of the first equal entry at or after `from`, 0 when there is none. Pointers are compared, never followed.
  int Locate(const T& value, int from = 1) const {
    for (int i = std::max(from, 1); i <= Size(); ++i) {
      if (items_[i - 1] == value) return i;
    }
    return 0;
  }

  auto begin() { return items_.begin(); }
  auto end() { return items_.end(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  void Append(const T& value) { items_.push_back(T(value)); }
  template <class U>
  void Append(const VyrRawColl<U>& list) {
    const int count = list.Size();  // the list may be this one
    for (int i = 1; i <= count; ++i) items_.push_back(list[i]);
  }
  int AppendIfAbsent(const T& value) {
    if (Locate(value)) return 0;
    Append(value);
    return 1;
  }
  // The value gets this position, later ones move up. Size() + 1 appends.
  void Insert(int position, const T& value) {
    if (position >= 1 && position <= Size() + 1) items_.insert(items_.begin() + (position - 1), T(value));
  }
  void Reverse() { std::reverse(items_.begin(), items_.end()); }

  void RemovePosition(int position) {
    if (IsInside(position)) items_.erase(items_.begin() + (position - 1));
  }
  // Takes out the first equal entry; answers 0 when there is none.
  int Remove(const T& value) {
    const int position = Locate(value);
    RemovePosition(position);
    return position ? 1 : 0;
  }
  // Takes out every equal entry and answers how many went.
  int RemoveValue(const T& value) {
    const T gone(value);
    return RemoveIf([&](const T& item) { return item == gone; });
  }
  // Takes out every entry that stands in the other list.
  template <class U>
  int Remove(const VyrRawColl<U>& list) {
    const Members members(list);
    return RemoveIf([&](const T& item) { return members.Has(item); });
  }
  int RemoveNulls() { return RemoveValue(T()); }
  // Of equal entries the first stays.
  int RemoveDuplicates() {
    VyrRawColl kept(Size());
    Members seen;
    for (const T& item : items_) {
      if (seen.Add(item)) kept.Append(item);
    }
    const int gone = Size() - kept.Size();
    items_ = std::move(kept.items_);
    return gone;
  }
  void RemoveAll() { items_.clear(); }

  // Entries of both lists, each once, in the order of this one. `result` may be this list.
  template <class U>
  void Intersection(const VyrRawColl<U>& other, VyrRawColl& result) const {
    const Members members(other);
    VyrRawColl common;
    for (const T& item : items_) {
      if (members.Has(item)) common.Append(item);
    }
    common.RemoveDuplicates();
    result = std::move(common);
  }

  // compare(a, b) gives a negative, zero or positive int. Stable; every entry is kept once whatever it answers or
  // throws.
  template <class Compare>
  void QuickSort(Compare compare) {
    ::QuickSort(items_.data(), Size(), compare);
  }

  bool operator==(const VyrRawColl& other) const { return items_ == other.items_; }

private:
  // Membership for whole lists: a set where the type can be hashed, else a scan.
  class Members {
  public:
    Members() = default;
    template <class U>
    explicit Members(const VyrRawColl<U>& list) {
      for (const auto& item : list) Add(item);
    }
    bool Add(const T& item) {
      if constexpr (kHashed) {
        return set_.insert(item).second;
      } else {
        if (Has(item)) return false;
        set_.push_back(item);
        return true;
      }
    }
    bool Has(const T& item) const {
      if constexpr (kHashed) {
        return set_.contains(item);
      } else {
        return std::find(set_.begin(), set_.end(), item) != set_.end();
      }
    }

  private:
    static constexpr bool kHashed = std::is_arithmetic_v<T>;
    std::conditional_t<kHashed, std::unordered_set<std::conditional_t<kHashed, T, int>>, std::vector<T>> set_;
  };

  bool IsInside(int position) const { return position >= 1 && position <= Size(); }

  template <class Test>
  int RemoveIf(Test test) {
    const auto rest = std::remove_if(items_.begin(), items_.end(), test);
    const int gone = static_cast<int>(items_.end() - rest);
    items_.erase(rest, items_.end());
    return gone;
  }

  std::vector<T> items_;
};

// Lists of pointers: the same operations, typed. A list of derived pointers serves where one of their base is read.
template <class T>
class VyrRawColl<T*> : public VyrPointerList {
public:
  VyrRawColl() = default;
  explicit VyrRawColl(int capacity) : VyrPointerList(capacity) {}
  VyrRawColl(std::initializer_list<T*> items) : VyrPointerList(static_cast<int>(items.size())) {
    for (T* item : items) Append(item);
  }
  template <class U>
  requires(!std::is_same_v<T, U>) VyrRawColl(const VyrRawColl<U*>& other) : VyrPointerList(other.Size()) {
    Append(other);
  }

  T*& operator[](int position) { return Typed(&At(position))[0]; }
  T* operator[](int position) const { return static_cast<T*>(At(position)); }
  T** begin() { return Typed(Data()); }
  T** end() { return Typed(Data()) + Size(); }
  T* const* begin() const { return Typed(Data()); }
  T* const* end() const { return Typed(Data()) + Size(); }

  int Locate(const T* value, int from = 1) const { return VyrPointerList::Locate(value, from); }
  void Append(T* value) { VyrPointerList::Append(Untyped(value)); }
  void Append(const VyrRawColl& list) { VyrPointerList::Append(list); }
  template <class U>
  void Append(const VyrRawColl<U*>& list) {
    for (T* item : list) Append(item);
  }
  int AppendIfAbsent(T* value) {
    if (Locate(value)) return 0;
    Append(value);
    return 1;
  }
  void Insert(int position, T* value) { VyrPointerList::Insert(position, Untyped(value)); }
  int Remove(const T* value) {
    const int position = Locate(value);
    RemovePosition(position);
    return position ? 1 : 0;
  }
  int RemoveValue(const T* value) { return VyrPointerList::RemoveValue(value); }
  template <class U>
  int Remove(const VyrRawColl<U*>& list) {
    return VyrPointerList::Remove(list);
  }
  template <class U>
  void Intersection(const VyrRawColl<U*>& other, VyrRawColl& result) const {
    VyrPointerList::Intersection(other, result);
  }
  template <class Compare>
  void QuickSort(Compare compare) {
    Sort([](void* with, void* a,
            void* b) -> int { return (*static_cast<Compare*>(with))(static_cast<T*>(a), static_cast<T*>(b)); },
         &compare);
  }

private:
  static void* Untyped(const T* value) { return const_cast<void*>(static_cast<const void*>(value)); }
  // Compilers let pointers to void stand for all pointers.
  static T** Typed(void** items) { return reinterpret_cast<T**>(items); }
  static T* const* Typed(void* const* items) { return reinterpret_cast<T* const*>(items); }
};

template <class T>
using VyrListPtr = VyrRawColl<T*>;

using VyrRawCollPV = VyrRawColl<void*>;
using VyrListPtrKroVoidP = VyrRawColl<void*>;
using VyrListPtrKroVoid = VyrRawColl<void*>;
using VyrRawCollint = VyrRawColl<int>;
using VyrListOfInt = VyrRawColl<int>;
using VyrRawCollVyrLONG32 = VyrRawColl<int>;
using VyrRawCollVyrULONG32 = VyrRawColl<unsigned>;
using VyrRawColldouble = VyrRawColl<double>;
