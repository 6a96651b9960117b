/*
 * Builds a tree of boxes step by step and searches it. The items are reordered in place so that a
 * node covers one unbroken range of them, and new nodes go to the end, two children side by side.
 * Searches are const but may part groups, so they change the items and nodes, and references to
 * nodes do not outlast a parting.
 */
#include "VyrBoxTree.h"

#include <algorithm>

VyrBoxTree::VyrBoxTree(const std::vector<VyrMathBox>& boxes) {
  items_.reserve(boxes.size());
  VyrMathBox all;
  for (int i = 0; i < static_cast<int>(boxes.size()); ++i) {
    // The number still counts: with an empty box 1 among three, the items are numbered 0 and 2.
    if (boxes[i].IsEmpty()) continue;
    items_.push_back({boxes[i], i});
    all.AddInside(boxes[i]);
  }
  if (!items_.empty()) AddNode(0, static_cast<int>(items_.size()), all);
}

void VyrBoxTree::AddNode(int first, int count, const VyrMathBox& box) const {
  nodes_.push_back({box, box.GetSize().SquareNorm(), first, count});
}

// In the middle of its longest side. Where nearly all is on one side of that, by the number of boxes.
int VyrBoxTree::Part(int at) const {
  // Copied, because AddNode may move the nodes.
  const int first = nodes_[at].first, count = nodes_[at].count;
  const VyrMathVector size = nodes_[at].box.GetSize();
  const double sides[] = {size.GetX(), size.GetY(), size.GetZ()};
  const int axis = static_cast<int>(std::max_element(sides, sides + 3) - sides);
  const double middle = nodes_[at].box.GetMiddle(axis);
  Item *const from = items_.data() + first, *const to = from + count;
  Item* second = to;
  VyrMathBox boxes[2];
  for (Item* item = from; item != second;) {
    const bool isBehind = item->box.GetMiddle(axis) >= middle;
    boxes[isBehind].AddInside(item->box);
    // What comes from the end has not been looked at yet, so `item` stays in place after a swap.
    isBehind ? std::swap(*item, *--second) : void(++item);
  }
  // An eighth, rounded up: of 16 boxes each side needs 2, of 2 boxes 1. So neither child is ever
  // empty, even if all middles are equal.
  if (std::min(second - from, to - second) < (count + 7) / 8) {
    second = from + count / 2;
    std::nth_element(from, second, to, [&](const Item& a, const Item& b) {
      // The number decides between equal middles, so the groups do not depend on the present order
      // of the items.
      return std::pair(a.box.GetMiddle(axis), a.number) < std::pair(b.box.GetMiddle(axis), b.number);
    });
    for (VyrMathBox& box : boxes) box.SetEmpty();
    for (const Item* item = from; item != to; ++item) boxes[item >= second].AddInside(item->box);
  }
  // The root has place 0, so children never do, and 0 can mean that they are not made yet.
  const int children = static_cast<int>(nodes_.size()), before = static_cast<int>(second - from);
  AddNode(first, before, boxes[0]);
  AddNode(first + before, count - before, boxes[1]);
  return nodes_[at].children = children;  // now that memory has held out for both
}

std::vector<VyrMathBox> VyrBoxTree::Arrange(const std::vector<VyrMathBox>& boxes) const {
  // The size is read anew each time, as GetChildren adds nodes; the loop ends when the whole tree
  // is parted.
  for (int at = 0; at < static_cast<int>(nodes_.size()); ++at) {
    if (!IsLeaf(at)) GetChildren(at);
  }
  std::vector<VyrMathBox> arranged(nodes_.size());
  // Children lie behind their parent, so going backwards they are ready before it.
  for (int at = static_cast<int>(nodes_.size()) - 1; at >= 0; --at) {
    if (IsLeaf(at)) {
      // Taken by the numbers given at construction, so `boxes` must count its things as the first
      // ones did.
      arranged[at] = boxes[GetNumber(at)];
      continue;
    }
    arranged[at] = arranged[nodes_[at].children];
    arranged[at].AddInside(arranged[nodes_[at].children + 1]);
  }
  return arranged;
}

std::vector<int> VyrBoxTree::Find(const VyrMathBox& box, double tolerance) const {
  // One side stays open at each level.
  int open[kDeepest], count = 0;
  std::vector<int> found;
  if (!nodes_.empty()) open[count++] = 0;
  while (count > 0) {
    const int at = open[--count];
    if (!nodes_[at].box.IsIntersecting(box, tolerance)) continue;
    if (!IsLeaf(at)) {
      const int children = GetChildren(at);
      // The second child goes in first, so that the first one is looked at next.
      open[count++] = children + 1;
      open[count++] = children;
    } else {
      if (found.empty()) found.reserve(8);
      found.push_back(GetNumber(at));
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
