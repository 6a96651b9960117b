#include "VyrBoxTree.h"

#include <algorithm>

VyrBoxTree::VyrBoxTree(const std::vector<VyrMathBox>& boxes) {
  std::vector<Item> items;
  items.reserve(boxes.size());
  for (int i = 0; i < static_cast<int>(boxes.size()); ++i) {
    const VyrMathPoint centre = boxes[i].GetCenter();
    if (!boxes[i].IsEmpty()) items.push_back({{centre.GetX(), centre.GetY(), centre.GetZ()}, i});
  }
  if (items.empty()) return;
  nodes_.reserve(2 * items.size() - 1);
  Build(boxes, items.data(), items.data() + items.size());
}

void VyrBoxTree::Build(const std::vector<VyrMathBox>& boxes, Item* from, Item* to) {
  const std::size_t at = nodes_.size();
  nodes_.emplace_back();
  nodes_[at].item = from->number;
  if (to - from < 2) {
    nodes_[at].box = boxes[from->number];
    return;
  }
  std::array<double, 3> low = from->centre, high = low;
  for (const Item* i = from; i != to; ++i) {
    for (int k = 0; k < 3; ++k) low[k] = std::min(low[k], i->centre[k]), high[k] = std::max(high[k], i->centre[k]);
  }
  int axis = 0;
  for (int k = 1; k < 3; ++k) axis = high[k] - low[k] > high[axis] - low[axis] ? k : axis;
  Item* const middle = from + (to - from) / 2;
  std::nth_element(from, middle, to, [axis](const Item& a, const Item& b) {
    return a.centre[axis] != b.centre[axis] ? a.centre[axis] < b.centre[axis] : a.number < b.number;
  });
  Build(boxes, from, middle);
  const std::size_t second = nodes_.size();
  Build(boxes, middle, to);
  CloseNode(at, second);
}

VyrBoxTree VyrBoxTree::InOrder(const std::vector<VyrMathBox>& boxes) {
  VyrBoxTree tree;
  tree.nodes_.reserve(2 * boxes.size());
  if (!boxes.empty()) tree.BuildInOrder(boxes, 0, static_cast<int>(boxes.size()));
  return tree;
}

void VyrBoxTree::BuildInOrder(const std::vector<VyrMathBox>& boxes, int from, int to) {
  const std::size_t at = nodes_.size();
  nodes_.push_back({boxes[from], 0, from});
  if (to - from < 2) return;
  const int middle = from + (to - from) / 2;
  BuildInOrder(boxes, from, middle);
  const std::size_t second = nodes_.size();
  BuildInOrder(boxes, middle, to);
  CloseNode(at, second);
}

void VyrBoxTree::CloseNode(std::size_t at, std::size_t second) {
  nodes_[at].second = static_cast<int>(second);
  nodes_[at].box = nodes_[at + 1].box;
  nodes_[at].box.AddInside(nodes_[second].box);
  nodes_[at].squareSize = nodes_[at].box.GetSize().SquareNorm();
}

std::vector<VyrMathBox> VyrBoxTree::Arrange(const std::vector<VyrMathBox>& boxes) const {
  std::vector<VyrMathBox> arranged(nodes_.size());
  for (std::size_t at = nodes_.size(); at-- > 0;) {
    const Node& node = nodes_[at];
    arranged[at] = node.second ? arranged[at + 1] : boxes[node.item];
    if (node.second) arranged[at].AddInside(arranged[node.second]);
  }
  return arranged;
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
  std::vector<std::pair<int, int>> found;
  VisitPairs(other, tolerance, [&](int here, int there) {
    found.push_back({here, there});
    return true;
  });
  std::sort(found.begin(), found.end());
  return found;
}
