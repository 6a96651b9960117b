#pragma once
#include <functional>
#include <queue>
#include <tuple>
#include <type_traits>
#include <vector>

#include "VyrMathBox.h"

// Tree over boxes that are given once, counted from 0. A group of boxes is parted when a search first comes to it, so
// that a tree costs what is asked of it. Empty boxes are never found.
class VyrBoxTree {
public:
  VyrBoxTree() = default;
  explicit VyrBoxTree(const std::vector<VyrMathBox>& boxes);

  VyrMathBox GetBox() const { return nodes_.empty() ? VyrMathBox() : nodes_[0].box; }

  // Numbers of the boxes that come within the tolerance, in rising order.
  std::vector<int> Find(const VyrMathBox& box, double tolerance = 0) const;
  // The same for all boxes of another tree: pairs (box here, box there) in rising order.
  std::vector<std::pair<int, int>> FindPairs(const VyrBoxTree& other, double tolerance = 0) const;
  // Calls `visit` with them in no special order, until it answers false.
  template <class Visit>
  void VisitPairs(const VyrBoxTree& other, double tolerance, Visit visit) const;
  // Calls `visit` with pairs (box here, box there) and their squared distance, the nearest ones first, until it answers
  // false.
  template <class Visit>
  void VisitNearestPairs(const VyrBoxTree& other, Visit visit) const;
  // Calls `found` with the number of every box that passes the test. The test must pass each box that holds one that
  // passes. It may take the place in the tree, too.
  template <class Test, class Found>
  void Walk(Test test, Found found) const;
  // The same with the squared distance of each box from a point, the nearest ones first, until `visit` answers false.
  template <class Test, class Visit>
  void VisitNearest(const VyrMathPoint& point, Test test, Visit visit) const;
  template <class Visit>
  void VisitNearest(const VyrMathPoint& point, Visit visit) const {
    VisitNearest(
        point, [](const VyrMathBox&) { return true; }, visit);
  }
  // Other boxes of the same things, and what holds those of each group: by their places in the tree.
  std::vector<VyrMathBox> Arrange(const std::vector<VyrMathBox>& boxes) const;

private:
  struct Item {
    VyrMathBox box;
    int number;
  };
  struct Node {
    VyrMathBox box;
    double squareSize;  // of the diagonal
    int first, count;   // among the items
    int children = 0;   // the place of the first one, before the other; 0 until they are made
  };
  // Groups halve, or lose an eighth at least.
  static constexpr int kDeepest = 164;

  bool IsLeaf(int at) const { return nodes_[at].count == 1; }
  int GetNumber(int leaf) const { return items_[nodes_[leaf].first].number; }
  int GetChildren(int at) const { return nodes_[at].children ? nodes_[at].children : Part(at); }
  int Part(int at) const;
  void AddNode(int first, int count, const VyrMathBox& box) const;
  // Of two nodes that are near each other the larger one is opened first, a leaf never.
  bool IsOpenedFirst(int at, const VyrBoxTree& other, int there) const {
    return !IsLeaf(at) && (other.IsLeaf(there) || nodes_[at].squareSize >= other.nodes_[there].squareSize);
  }

  mutable std::vector<Item> items_;
  mutable std::vector<Node> nodes_;
};

template <class Test, class Found>
void VyrBoxTree::Walk(Test test, Found found) const {
  std::vector<int> open;
  if (!nodes_.empty()) open.push_back(0);
  while (!open.empty()) {
    const int at = open.back();
    open.pop_back();
    const VyrMathBox box = nodes_[at].box;  // the test may search in this tree
    if constexpr (std::is_invocable_v<Test, const VyrMathBox&, int>) {
      if (!test(box, at)) continue;
    } else {
      if (!test(box)) continue;
    }
    if (IsLeaf(at)) {
      found(GetNumber(at));
    } else {
      const int children = GetChildren(at);
      open.push_back(children + 1);
      open.push_back(children);
    }
  }
}

template <class Test, class Visit>
void VyrBoxTree::VisitNearest(const VyrMathPoint& point, Test test, Visit visit) const {
  std::priority_queue<std::pair<double, int>, std::vector<std::pair<double, int>>, std::greater<>> open;
  const auto add = [&](int at) {
    const VyrMathBox box = nodes_[at].box;  // the test may search in this tree
    if (test(box)) open.push({box.SquareDistanceTo(point), at});
  };
  if (!nodes_.empty()) add(0);
  while (!open.empty()) {
    const auto [squaredDistance, at] = open.top();
    open.pop();
    if (IsLeaf(at)) {
      if (!visit(GetNumber(at), squaredDistance)) return;
      continue;
    }
    const int children = GetChildren(at);
    for (const int child : {children, children + 1}) add(child);
  }
}

template <class Visit>
void VyrBoxTree::VisitPairs(const VyrBoxTree& other, double tolerance, Visit visit) const {
  constexpr double kRounding = 1e-6;
  const double squaredReach = tolerance * tolerance * (1 + kRounding);
  struct Pair {
    int here, there;
  };
  // One side stays open at each level of both trees.
  Pair open[2 * kDeepest];
  int count = 0;
  if (!nodes_.empty() && !other.nodes_.empty()) open[count++] = {0, 0};
  while (count > 0) {
    const auto [i, j] = open[--count];
    // Far boxes can be near along each axis by itself.
    if (nodes_[i].box.SquareDistanceTo(other.nodes_[j].box) > squaredReach) continue;
    if (IsOpenedFirst(i, other, j)) {
      const int children = GetChildren(i);
      open[count++] = {children, j};
      open[count++] = {children + 1, j};
    } else if (!other.IsLeaf(j)) {
      const int children = other.GetChildren(j);
      open[count++] = {i, children};
      open[count++] = {i, children + 1};
    } else if (!visit(GetNumber(i), other.GetNumber(j))) {
      return;
    }
  }
}

template <class Visit>
void VyrBoxTree::VisitNearestPairs(const VyrBoxTree& other, Visit visit) const {
  struct Pair {
    double squaredDistance;
    int here, there;
    bool operator<(const Pair& next) const {
      return std::tie(next.squaredDistance, next.here, next.there) < std::tie(squaredDistance, here, there);
    }
  };
  std::priority_queue<Pair> open;
  const auto add = [&](int i, int j) { open.push({nodes_[i].box.SquareDistanceTo(other.nodes_[j].box), i, j}); };
  if (!nodes_.empty() && !other.nodes_.empty()) add(0, 0);
  while (!open.empty()) {
    const auto [squaredDistance, i, j] = open.top();
    open.pop();
    if (IsOpenedFirst(i, other, j)) {
      const int children = GetChildren(i);
      for (const int child : {children, children + 1}) add(child, j);
    } else if (!other.IsLeaf(j)) {
      const int children = other.GetChildren(j);
      for (const int child : {children, children + 1}) add(i, child);
    } else if (!visit(GetNumber(i), other.GetNumber(j), squaredDistance)) {
      return;
    }
  }
}
