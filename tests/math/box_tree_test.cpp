/*
 * Checks the box tree against plain scans over the same boxes, for overlaps, pairs and nearest
 * boxes, and then with boxes that are hard to divide. Results are compared as whole vectors, so
 * their order counts too: ascending indices, and pairs by first and then second index.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "VyrBoxTree.h"

TEST(BoxTree, FindsWhatAScanFinds) {
  std::vector<VyrMathBox> boxes;
  unsigned random = 7;
  // The unsigned product wraps by definition, so each run gets the same values, from 0 to 99.9.
  const auto next = [&] { return (random = random * 1103515245u + 12345u) % 1000 / 10.0; };
  for (int i = 0; i < 300; ++i) {
    const VyrMathPoint corner(next(), next(), next());
    boxes.emplace_back(corner, corner + VyrMathVector(next(), next(), next()) * 0.1);
  }
  // An empty box has to be missing from all results, its own search included.
  boxes[17].SetEmpty();
  const VyrBoxTree tree(boxes);
  std::vector<std::pair<int, int>> pairs;
  for (int i = 0; i < 300; ++i) {
    std::vector<int> near;
    for (int j = 0; j < 300; ++j) {
      if (boxes[i].IsIntersecting(boxes[j], 0.5)) near.push_back(j);
      // Pairs go by distance, and 0.25 is 0.5 squared.
      if (boxes[i].SquareDistanceTo(boxes[j]) <= 0.25) pairs.push_back({i, j});
    }
    EXPECT_EQ(tree.Find(boxes[i], 0.5), near);
  }
  EXPECT_EQ(tree.FindPairs(tree, 0.5), pairs);
  // The nearest ones to a point among those in one half, up to a distance.
  const VyrMathPoint middle(50, 50, 50);
  // No box reaches beyond 99.9 + 9.99 = 109.89, so only x is really bounded here.
  const VyrMathBox half(VyrMathPoint(), VyrMathPoint(50, 110, 110));
  std::vector<double> visited, expected;
  for (const VyrMathBox& box : boxes) {
    const double squaredDistance = box.SquareDistanceTo(middle);
    if (box.IsIntersecting(half) && squaredDistance <= 900) expected.push_back(squaredDistance);
  }
  std::ranges::sort(expected);
  tree.VisitNearest(
      middle, [&](const VyrMathBox& box) { return box.IsIntersecting(half); },
      [&](int i, double squaredDistance) {
        EXPECT_EQ(squaredDistance, boxes[i].SquareDistanceTo(middle));
        if (squaredDistance <= 900) visited.push_back(squaredDistance);
        return squaredDistance <= 900;
      });
  EXPECT_EQ(visited, expected);
  EXPECT_TRUE(VyrBoxTree().Find(boxes[0]).empty());
}

// Nearly all boxes are always in one half of the space.
TEST(BoxTree, PartsBoxesThatCrowdTogether) {
  std::vector<VyrMathBox> boxes;
  for (int i = 0; i < 3000; ++i) {
    // Three boxes share each place, and the next three lie at half the distance: 1000, 500, 250
    // and so on, still above zero at the last.
    const VyrMathPoint corner(std::ldexp(1000, -i / 3), 0, 0);
    boxes.emplace_back(corner, corner);
  }
  const VyrBoxTree tree(boxes);
  EXPECT_EQ(tree.Find(boxes[0]), (std::vector<int>{0, 1, 2}));
  EXPECT_EQ(tree.FindPairs(VyrBoxTree({boxes[7]})).size(), 3u);
  EXPECT_EQ(tree.Find(tree.GetBox()).size(), boxes.size());
}
