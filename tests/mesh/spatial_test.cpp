/*
 * Checks the spatial helpers of the mesh code with random input and plain geometric truths: the
 * nearest place of a triangle, boxes in single precision, the pairing measure of box trees, and
 * voxel grids and trees. No expected values are stored for the random cases; the tests test
 * properties such as containment and convexity instead. Random has a fixed seed and each test
 * makes its own, so the order of the draws within a test decides its input.
 */
#include <gtest/gtest.h>

#include <random>

#include "VyrPolyAABBTree.h"
#include "VyrPolyPointTriangleDistance.h"
#include "VyrPolyVoxelTree.h"

namespace {
class Random {
public:
  double Number(double size = 1) { return size * std::uniform_real_distribution<double>(-1, 1)(engine_); }
  // The coordinates lie in a cube from -size to size. Braces evaluate from left to right, so x, y
  // and z take their numbers in a fixed order.
  VyrMathPoint Point(double size = 1) { return {Number(size), Number(size), Number(size)}; }

private:
  std::mt19937 engine_{7};
};
}  // namespace

// The foot lies in the triangle, and no other place of the triangle is nearer.
TEST(PointTriangle, FindsTheNearestPlace) {
  Random random;
  VyrPolyPointTriangleDistance distance(1e-3, 1e-5);
  int regions[7] = {};
  for (int i = 0; i < 20000; ++i) {
    const VyrMathPoint p0 = random.Point(10), p1 = random.Point(10), p2 = random.Point(10), point = random.Point(15);
    ASSERT_EQ(distance.Run(point, p0, p1, p2), 0);
    double a, b;
    distance.GetPair(a, b);
    ASSERT_TRUE(a >= 0 && b >= 0 && a + b <= 1 + 1e-15);
    const VyrMathPoint foot = p0 + (p1 - p0) * a + (p2 - p0) * b;
    ASSERT_LE(foot.DistanceTo(distance.GetClosestPoint()), 1e-13);
    ASSERT_DOUBLE_EQ(distance.GetSquaredDistance(), point.SquareDistanceTo(distance.GetClosestPoint()));
    // The triangle lies wholly behind the plane through the foot that faces the point.
    for (const VyrMathPoint& corner : {p0, p1, p2}) ASSERT_LE((corner - foot) * (point - foot), 1e-10);
    // The bits tell where the foot lies: 0 is inside, 1, 2 and 4 are the sides p0p2, p0p1 and
    // p1p2, 3 is p0, 5 is p2 and 6 is p1. Index 7 cannot occur, as a and b cannot both be 0 and
    // add up to 1. The comparisons are exact, so Run has to return true zeros and sums of exactly
    // 1 on the border.
    ++regions[(a == 0) + 2 * (b == 0) + 4 * (a + b == 1)];
  }
  for (int region : {0, 1, 2, 3, 4, 5, 6}) EXPECT_GT(regions[region], 100) << region;
}

TEST(PointTriangle, RefusesTrianglesWithoutArea) {
  VyrPolyPointTriangleDistance distance(1e-3, 1e-5);
  // A height of 1e-6 over a side of 10 is refused like a triangle shrunk to a point; a height of
  // 1e-3 is still taken.
  EXPECT_NE(distance.Run({0, 0, 1}, {0, 0, 0}, {10, 0, 0}, {5, 1e-6, 0}), 0);
  EXPECT_NE(distance.Run({0, 0, 1}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}), 0);
  EXPECT_EQ(distance.Run({0, 0, 1}, {0, 0, 0}, {10, 0, 0}, {5, 1e-3, 0}), 0);
}

TEST(Boxes, InSinglePrecisionHoldTheExactOnes) {
  Random random;
  for (int i = 0; i < 1000; ++i) {
    // Near 1e6 neighbouring floats are 0.0625 apart, so rounding to the nearest could cut off a
    // corner. The limits have to be rounded outwards.
    const VyrMathBox box(random.Point(1e6), random.Point(1e-6));
    ASSERT_TRUE(VyrMathBox(VyrPolyBoxf(box)).IsContaining(box));
  }
  EXPECT_TRUE(VyrMathBox(VyrPolyBoxf(VyrMathBox())).IsEmpty());
}

// A flat body: all plain volumes are 0, yet near cells must pair before far ones.
TEST(BoxTree, PairsFlatCellsByNearness) {
  const VyrPolyAABBTreeNode a(VyrMathBox({0, 0, 0}, {1, 1, 0})), near(VyrMathBox({1, 0, 0}, {2, 1, 0})),
      far(VyrMathBox({8, 0, 0}, {9, 1, 0}));
  EXPECT_LT(a.UnionVolume(near), a.UnionVolume(far));
  EXPECT_GT(a.UnionVolume(near), 0);
}

// Every place of every triangle lies in a voxel that lists the triangle, also beyond the border of the grid.
TEST(Voxels, OfAFlatGridLoseNoPlaceOfATriangle) {
  Random random;
  const int counts[3] = {7, 5, 1};
  VyrPolyVoxelTree* tree = VyrPolyVoxelTree::CreatePolyVoxelTree(VyrMathBox({-1, -1, 0}, {1, 1, 0}), 4, counts, 2, 1);
  ASSERT_EQ(tree->GetNbVoxels(), 35);
  std::vector<std::array<VyrMathPoint, 3>> triangles(200);
  for (int id = 0; id < 200; ++id) {
    // Odd triangles reach 1.5, past the grid that ends at 1, and all leave its flat z = 0. The
    // outer voxels must therefore report boxes that reach beyond the box given at creation.
    for (VyrMathPoint& corner : triangles[id]) corner = random.Point(id % 2 ? 1.5 : 0.9);
    tree->Insert(id, triangles[id].data());
  }
  std::vector<std::vector<int>> voxelsOf(200);
  int entries = 0;
  for (int voxel = 1; voxel <= 35; ++voxel) {
    int count;
    const int* ids = tree->GetElements(voxel, count);
    ASSERT_EQ(tree->IsEmpty(voxel), count == 0);
    for (int i = 0; i < count; ++i) voxelsOf[ids[i]].push_back(voxel);
    entries += count;
  }
  for (int id = 0; id < 200; ++id) {
    for (int i = 0; i < 100; ++i) {
      double a = (random.Number() + 1) / 2, b = (random.Number() + 1) / 2;
      // Folds the upper half of the unit square back onto the triangle: (0.9, 0.4) becomes (0.1,
      // 0.6).
      if (a + b > 1) a = 1 - a, b = 1 - b;
      const auto& [p0, p1, p2] = triangles[id];
      const VyrMathPoint place = p0 + (p1 - p0) * a + (p2 - p0) * b;
      ASSERT_TRUE(std::any_of(voxelsOf[id].begin(), voxelsOf[id].end(),
                              [&](int voxel) {
                                VyrMathBox box;
                                tree->GetBox(voxel, box);
                                return box.IsContaining(place, 1e-15);
                              }))
          << "triangle " << id;
    }
  }
  // Listing every triangle in every voxel would pass the check above, with 7000 entries; fewer
  // than half of that are allowed.
  EXPECT_LT(entries, 200 * 35 / 2) << "triangles stand in voxels that they do not touch";
  VyrPolyVoxelTree::RemovePolyVoxelTree(tree);
  EXPECT_EQ(tree, nullptr);
}

TEST(Voxels, OfATreeHoldEachBoxOnceAndAllBelow) {
  Random random;
  const int counts[3] = {2, 2, 1};
  VyrPolyVoxelTree* tree = VyrPolyVoxelTree::CreatePolyVoxelTree(VyrMathBox({-1, -1, -1}, {1, 1, 1}), 8, counts, 10, 0);
  std::vector<VyrMathBox> boxes;
  for (int id = 0; id < 500; ++id) {
    // Each tenth box may start as far out as 3, beyond the root box asked for, and must still lie
    // in the voxel that lists it.
    const VyrMathPoint corner = random.Point(id % 10 ? 1 : 3);
    boxes.push_back(VyrMathBox(corner, corner + VyrMathVector(random.Number(0.01), random.Number(0.01), 0)));
    tree->Insert(id, boxes.back(), false);
  }
  std::vector<int> seen(500);
  int deepest = 0;
  // Walks down from the root. Fatal assertions leave only the current call, so the walk goes on in
  // the callers; boxes not reached then show up in the count of seen.
  const std::function<void(int, const VyrMathBox&, int)> visit = [&](int voxel, const VyrMathBox& above, int depth) {
    deepest = std::max(deepest, depth);
    VyrMathBox box;
    tree->GetBox(voxel, box);
    ASSERT_TRUE(above.IsContaining(box, 1e-12));
    int count;
    const int* ids = tree->GetElements(voxel, count);
    for (int i = 0; i < count; ++i) {
      ++seen[ids[i]];
      ASSERT_TRUE(box.IsContaining(boxes[ids[i]]));
    }
    VyrRawCollint children;
    tree->GetSubVoxels(voxel, children);
    for (int child : children) {
      ASSERT_FALSE(tree->IsEmpty(child));
      visit(child, box, depth + 1);
    }
  };
  VyrMathBox all;
  tree->GetBox(tree->GetRootVoxel(), all);
  visit(tree->GetRootVoxel(), all, 0);
  EXPECT_EQ(seen, std::vector<int>(500, 1));
  EXPECT_GE(deepest, 5);
  VyrPolyVoxelTree::RemovePolyVoxelTree(tree);

  // Refused are a count of 0, a grid of 1e15 voxels, which is more than an int can number, and an
  // empty box.
  const int none[3] = {0, 1, 1}, many[3] = {100000, 100000, 100000};
  EXPECT_EQ(VyrPolyVoxelTree::CreatePolyVoxelTree(all, 8, none, 2, 0), nullptr);
  EXPECT_EQ(VyrPolyVoxelTree::CreatePolyVoxelTree(all, 4, many, 2, 0), nullptr);
  EXPECT_EQ(VyrPolyVoxelTree::CreatePolyVoxelTree(VyrMathBox(), 4, counts, 2, 0), nullptr);
}
