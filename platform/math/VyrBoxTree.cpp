#include "VyrBoxTree.h"

#include <algorithm>
#include <numeric>

VyrBoxTree::VyrBoxTree(const std::vector<VyrMathBox>& boxes) {
  std::vector<int> items;
  for (int i = 0; i < static_cast<int>(boxes.size()); ++i) {
    if (!boxes[i].IsEmpty()) items.push_back(i);
  }
  if (items.empty()) return;
  nodes_.reserve(2 * items.size());
  Build(boxes, items.data(), items.data() + items.size());
}

void VyrBoxTree::Build(const std::vector<VyrMathBox>& boxes, int* from, int* to) {
  const std::size_t at = nodes_.size();
  nodes_.emplace_back();
  nodes_[at].item = *from;
  for (const int* i = from; i != to; ++i) nodes_[at].box.AddInside(boxes[*i]);
  if (to - from < 2) return;

  const auto centre = [&](int item) {
    const VyrMathPoint point = boxes[item].GetCenter();
    return std::array{point.GetX(), point.GetY(), point.GetZ()};
  };
  std::array<double, 3> low = centre(*from), high = low;
  for (const int* i = from; i != to; ++i) {
    const auto at3 = centre(*i);
    for (int k = 0; k < 3; ++k) low[k] = std::min(low[k], at3[k]), high[k] = std::max(high[k], at3[k]);
  }
  int axis = 0;
  for (int k = 1; k < 3; ++k) axis = high[k] - low[k] > high[axis] - low[axis] ? k : axis;
  int* const middle = from + (to - from) / 2;
  std::nth_element(from, middle, to, [&](int a, int b) {
    const double ca = centre(a)[axis], cb = centre(b)[axis];
    return ca != cb ? ca < cb : a < b;
  });
  Build(boxes, from, middle);
  nodes_[at].second = static_cast<int>(nodes_.size());
  Build(boxes, middle, to);
}

std::vector<int> VyrBoxTree::Find(const VyrMathBox& box, double tolerance) const {
  // Halving leaves one side open at each level.
  int open[8 * sizeof(int)], count = 0;
  std::vector<int> found;
  if (!nodes_.empty()) open[count++] = 0;
  while (count > 0) {
    const int at = open[--count];
    const Node& node = nodes_[at];
    if (!node.box.IsIntersecting(box, tolerance)) continue;
    if (node.second) {
      open[count++] = node.second;
      open[count++] = at + 1;
    } else {
      if (found.empty()) found.reserve(8);
      found.push_back(node.item);
    }
  }
  std::sort(found.begin(), found.end());
  return found;
}

std::vector<std::pair<int, int>> VyrBoxTree::FindPairs(const VyrBoxTree& other, double tolerance) const {
  std::vector<std::pair<int, int>> found, open;
  if (!nodes_.empty() && !other.nodes_.empty()) open.push_back({0, 0});
  while (!open.empty()) {
    const auto [i, j] = open.back();
    open.pop_back();
    const Node &a = nodes_[i], &b = other.nodes_[j];
    if (!a.box.IsIntersecting(b.box, tolerance)) continue;
    if (!a.second && !b.second) {
      found.push_back({a.item, b.item});
    } else if (a.second && (!b.second || a.box.GetSize().SquareNorm() >= b.box.GetSize().SquareNorm())) {
      open.push_back({i + 1, j});
      open.push_back({a.second, j});
    } else {
      open.push_back({i, j + 1});
      open.push_back({i, b.second});
    }
  }
  std::sort(found.begin(), found.end());
  return found;
}
