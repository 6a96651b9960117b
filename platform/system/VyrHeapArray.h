#pragma once
#include <cstdlib>
#include <new>
#include <type_traits>

#include "VyrRawColl.h"

// Plain values as a raw array from std::malloc, which its receiver frees; of another type on request. Null for none.
template <class To = void, class From>
auto* VyrMakeHeapArray(const VyrRawColl<From>& values) {
  using Item = std::conditional_t<std::is_void_v<To>, From, To>;
  static_assert(std::is_trivially_copyable_v<Item>);
  Item* array = nullptr;
  if (!values.Size()) return array;
  array = static_cast<Item*>(std::malloc(values.Size() * sizeof(Item)));
  if (!array) throw std::bad_alloc();
  for (int i = 1; i <= values.Size(); ++i) array[i - 1] = static_cast<Item>(values[i]);
  return array;
}
