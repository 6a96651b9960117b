#pragma once
#include <cstddef>
#include <utility>
#include <vector>

// The orders round an edge in which faces may lie that are hardly apart: the one given, then those with neighbours
// exchanged, some or all at once. Each place names a face that may come after the next one. Of many places the first
// ones count, since each doubles the orders.
template <class Face>
std::vector<std::vector<Face>> VyrGetOrdersAround(const std::vector<Face>& around,
                                                  const std::vector<std::size_t>& places) {
  constexpr std::size_t kMostOrders = 64;
  std::vector<std::vector<Face>> orders{around};
  for (const std::size_t place : places) {
    if (orders.size() == kMostOrders) break;
    for (std::size_t i = 0, count = orders.size(); i < count; ++i) {
      std::vector<Face> changed = orders[i];
      std::swap(changed[place], changed[(place + 1) % changed.size()]);
      orders.push_back(std::move(changed));
    }
  }
  return orders;
}
