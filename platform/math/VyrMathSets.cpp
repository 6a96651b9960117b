/*
 * Sorts indices instead of the keys, so that arrays running in parallel can follow one order.
 */
#include "VyrMathSets.h"

#include <algorithm>
#include <numeric>

std::vector<int> VyrMathSortedArray(const double* keys, int count) {
  std::vector<int> order(std::max(count, 0));
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [keys](int a, int b) { return keys[a] < keys[b]; });
  return order;
}
