#pragma once
#include <memory>

#include "VyrFewList.h"

// What all lists of pointers share, compiled once: the lists themselves (VyrRawColl of a pointer) only give it types.
// Most hold the sides of a triangle, or fewer: these stand in the list itself.
class VyrPointerList {
public:
  int Size() const { return static_cast<int>(items_.size()); }
  void Size(int count);
  void Reverse();
  void RemovePosition(int position);
  int RemoveNulls() { return RemoveValue(nullptr); }
  int RemoveDuplicates();
  void RemoveAll() { items_.clear(); }
  bool operator==(const VyrPointerList& other) const { return items_ == other.items_; }

protected:
  VyrPointerList() = default;
  explicit VyrPointerList(int capacity);

  bool IsInside(int position) const { return position >= 1 && position <= Size(); }
  void*& At(int position) { return IsInside(position) ? items_[position - 1] : GetOutside(); }
  void* At(int position) const { return IsInside(position) ? items_[position - 1] : nullptr; }
  void** Data() { return items_.begin(); }
  void* const* Data() const { return items_.begin(); }

  int Locate(const void* value, int from) const;
  void Append(void* value);
  void Append(const VyrPointerList& list);
  void Insert(int position, void* value);
  int RemoveValue(const void* value);
  int Remove(const VyrPointerList& list);
  void Intersection(const VyrPointerList& other, VyrPointerList& result) const;

  using Comparison = int (*)(void* compare, void* a, void* b);
  void Sort(Comparison comparison, void* compare);

private:
  // A null that may be written to.
  static void*& GetOutside();

  VyrFewList<void*, 3, std::allocator<void*>> items_;
};
