#pragma once
#include <vector>

// Stable merge sort. compare(a, b) gives a negative, zero or positive int; comparisons may contradict themselves, which
// std::sort does not forgive. The items change only at the end: each is kept once whatever the comparison answers or
// throws.
template <class T, class Compare>
void QuickSort(T* items, int count, Compare compare) {
  if (count < 2) return;
  std::vector<T> from(items, items + count), to(items, items + count);
  for (int width = 1; width < count; width *= 2) {
    for (int start = 0; start < count; start += 2 * width) {
      int a = start, b = start + width < count ? start + width : count, place = start;
      const int middle = b, end = start + 2 * width < count ? start + 2 * width : count;
      while (place < end) {
        const bool takesSecond = a == middle || (b < end && compare(from[b], from[a]) < 0);
        to[place++] = takesSecond ? from[b++] : from[a++];
      }
    }
    from.swap(to);
  }
  for (int i = 0; i < count; ++i) items[i] = from[i];
}
