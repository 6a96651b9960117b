#pragma once
#include <array>
#include <queue>
#include <tuple>
#include <type_traits>
#include <vector>

#include "VyrMathBox.h"

// Tree over boxes that are given once, counted from 0. A question costs what its answer is large. Empty boxes are never
// found.
class VyrBoxTree {
public:
  VyrBoxTree() = default;
  explicit VyrBoxTree(const std::vector<VyrMathBox>& boxes);
  // For boxes that stand beside their neighbours, as along a curve: it is made faster.
  static VyrBoxTree InOrder(const std::vector<VyrMathBox>& boxes);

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
  // Other boxes of the same things, and what holds those of each group: by their places in the tree.
  std::vector<VyrMathBox> Arrange(const std::vector<VyrMathBox>& boxes) const;

private:
  struct Node {
    VyrMathBox box;
    int second = 0;  // the first child follows its parent; 0 for a leaf
    int item = 0;
    double squareSize = 0;  // of the diagonal; 0 for a leaf
  };
  // Of two nodes that are near each other the larger one is opened first, a leaf never.
  static bool IsOpenedFirst(const Node& node, const Node& other) {
    return node.second && (!other.second || node.squareSize >= other.squareSize);
  }
  struct Item {
    std::array<double, 3> centre;
    int number;
  };
  void Build(const std::vector<VyrMathBox>& boxes, Item* from, Item* to);
  void BuildInOrder(const std::vector<VyrMathBox>& boxes, int from, int to);
  void CloseNode(std::size_t at, std::size_t second);

  std::vector<Node> nodes_;
};

template <class Test, class Found>
void VyrBoxTree::Walk(Test test, Found found) const {
  std::vector<int> open;
  if (!nodes_.empty()) open.push_back(0);
  while (!open.empty()) {
    const int at = open.back();
    open.pop_back();
    const Node& node = nodes_[at];
    if constexpr (std::is_invocable_v<Test, const VyrMathBox&, int>) {
      if (!test(node.box, at)) continue;
    } else {
      if (!test(node.box)) continue;
    }
    if (!node.second) {
      found(node.item);
    } else {
      open.push_back(node.second);
      open.push_back(at + 1);
    }
  }
}

template <class Visit>
void VyrBoxTree::VisitPairs(const VyrBoxTree& other, double tolerance, Visit visit) const {
  constexpr double kRounding = 1e-6;
  const double squaredReach = tolerance * tolerance * (1 + kRounding);
  // Halving leaves one side open at each level of both trees.
  std::pair<int, int> open[2 * 8 * sizeof(int)];
  int count = 0;
  if (!nodes_.empty() && !other.nodes_.empty()) open[count++] = {0, 0};
  while (count > 0) {
    const auto [i, j] = open[--count];
    const Node &a = nodes_[i], &b = other.nodes_[j];
    // Far boxes can be near along each axis by itself.
    if (a.box.SquareDistanceTo(b.box) > squaredReach) continue;
    if (!a.second && !b.second) {
      if (!visit(a.item, b.item)) return;
    } else if (IsOpenedFirst(a, b)) {
      open[count++] = {i + 1, j};
      open[count++] = {a.second, j};
    } else {
      open[count++] = {i, j + 1};
      open[count++] = {i, b.second};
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
    const Node &a = nodes_[i], &b = other.nodes_[j];
    if (!a.second && !b.second) {
      if (!visit(a.item, b.item, squaredDistance)) return;
    } else if (IsOpenedFirst(a, b)) {
      add(i + 1, j);
      add(a.second, j);
    } else {
      add(i, j + 1);
      add(i, b.second);
    }
  }
}
