/*
 * Finds points near a box through a balanced tree that lies in one array, without child pointers.
 * The constructor copies the points with their numbers, and Build reorders them so that the middle
 * item of each range parts the rest. Find walks the same ranges again by the same halving, so both
 * must agree on the middle and on kFew.
 */
#include "VyrPointTree.h"

#include <algorithm>
#include <cmath>

namespace {
// So few are looked at one by one.
constexpr int kFew = 8;
}  // namespace

VyrPointTree::VyrPointTree(const std::vector<VyrMathPoint>& points) {
  items_.reserve(points.size());
  for (const VyrMathPoint& point : points) {
    items_.push_back({{point.GetX(), point.GetY(), point.GetZ()}, static_cast<int>(items_.size()), 0});
    box_.AddInside(point);
  }
  Build(items_.data(), items_.data() + items_.size());
}

void VyrPointTree::Build(Item* from, Item* to) {
  // Such a short range stays unordered and its items keep axis 0, which Find does not read.
  if (to - from <= kFew) return;
  double low[3], high[3];
  for (int k = 0; k < 3; ++k) low[k] = high[k] = from->at[k];
  for (const Item* i = from; i != to; ++i) {
    for (int k = 0; k < 3; ++k) low[k] = std::min(low[k], i->at[k]), high[k] = std::max(high[k], i->at[k]);
  }
  int axis = 0;
  for (int k = 1; k < 3; ++k) axis = high[k] - low[k] > high[axis] - low[axis] ? k : axis;
  Item* const middle = from + (to - from) / 2;
  // Values equal to the middle one may land on either side, so Find has to enter both sides on
  // equality. Twenty points give the middle at 10, with ten items before it and nine after.
  std::nth_element(from, middle, to, [axis](const Item& a, const Item& b) { return a.at[axis] < b.at[axis]; });
  middle->axis = axis;
  Build(from, middle);
  Build(middle + 1, to);
}

void VyrPointTree::Find(const VyrMathBox& box, double tolerance, std::vector<int>& found) const {
  // Cleared before the early return, so an empty tree leaves no old numbers behind.
  found.clear();
  double low[3], high[3];
  if (items_.empty() || !box.GetExtremities(low[0], high[0], low[1], high[1], low[2], high[2])) return;
  // A little more than the tolerance, for rounding: what is that near is asked exactly.
  constexpr double kMore = 1e-12;
  for (int k = 0; k < 3; ++k) {
    const double room = tolerance + kMore * (std::abs(low[k]) + std::abs(high[k]) + tolerance);
    low[k] -= room;
    high[k] += room;
  }
  const auto test = [&](const Item& item) {
    for (int k = 0; k < 3; ++k) {
      if (item.at[k] < low[k] || item.at[k] > high[k]) return;
    }
    const VyrMathPoint point(item.at[0], item.at[1], item.at[2]);
    // The widened limits only sort out quickly; this test against the box itself decides.
    if (VyrMathBox(point, point).IsIntersecting(box, tolerance)) found.push_back(item.number);
  };
  // Halving leaves one side open at each level.
  std::pair<const Item*, const Item*> open[8 * sizeof(int)];
  int count = 0;
  open[count++] = {items_.data(), items_.data() + items_.size()};
  while (count > 0) {
    const auto [from, to] = open[--count];
    if (to - from <= kFew) {
      std::for_each(from, to, test);
      continue;
    }
    const Item* const middle = from + (to - from) / 2;
    test(*middle);
    if (middle->at[middle->axis] >= low[middle->axis]) open[count++] = {from, middle};
    if (middle->at[middle->axis] <= high[middle->axis]) open[count++] = {middle + 1, to};
  }
  std::sort(found.begin(), found.end());
}
