#pragma once
#include "VyrRawColl.h"

// The sort of the lists, for plain arrays.
template <class T, class Compare>
void QuickSort(T* items, int count, Compare compare) {
  VyrRawColl<T> list(count);
  for (int i = 0; i < count; ++i) list.Append(items[i]);
  list.QuickSort(compare);
  for (int i = 0; i < count; ++i) items[i] = list[i + 1];
}
