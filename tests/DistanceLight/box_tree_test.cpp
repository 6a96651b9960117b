/*
 * Checks a tree of bounding boxes and the nearest-pair search that walks two such trees together.
 * Boxes enter a builder as leaves, Build joins them into a binary tree, and the search hands
 * chosen cell pairs to a measuring callback. A plain loop over all pairs with the same callback is
 * the judge: the search must name the same two cells after far fewer measurements. Distances and
 * bounds given to the search are squared, and status 0 means that a pair was found.
 */
#include <random>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDistanceMinAABBTreeBuilder.h"
#include "VyrDistanceMinEdgeVertexKernel.h"
#include "VyrDistanceNodePairs.h"
#include "VyrGeoFactory.h"

namespace {

template <class Cells>
VyrDistanceBoxTree MakeTree(const Cells& cells) {
  VyrDistanceMinAABBTreeBuilder builder;
  for (VyrCell* const cell : cells) {
    VyrMathBox box;
    cell->GetBoundingBox(box);
    builder.AddLeaf(box)->SetAttribute(new VyrDistanceMinAABBTreeNodeAttribute(cell, box));
  }
  return builder.Build();
}

// Number of leaves; every box holds those below it.
int CheckNode(const VyrPolyAABBTreeNode& node) {
  // Only child 0 is asked: a node has either no children or two, so child 1 is used below without
  // a test.
  if (!node.GetChild(0)) return 1;
  int leaves = 0;
  for (int i : {0, 1}) {
    EXPECT_EQ(node.GetChild(i)->GetParent(), &node);
    EXPECT_TRUE(VyrMathBox(node.GetBox()).IsContaining(VyrMathBox(node.GetChild(i)->GetBox())));
    leaves += CheckNode(*node.GetChild(i));
  }
  return leaves;
}

using DistanceBoxTree = CellsTest;

}  // namespace

TEST_F(DistanceBoxTree, HoldsEveryLeafAndJoinsNearOnesFirst) {
  VyrDistanceMinAABBTreeBuilder empty;
  EXPECT_EQ(empty.Build(), nullptr);

  const auto boxAt = [](double x) { return VyrMathBox({x, 0, 0}, {x + 1, 1, 1}); };
  VyrDistanceMinAABBTreeBuilder builder;
  // The far box goes in first, so joining in order of insertion would fail here. The gap between a
  // and b is 1, that from b to far is 47.
  VyrPolyAABBTreeNode *const far = builder.AddLeaf(boxAt(50)), *const a = builder.AddLeaf(boxAt(0)),
                             *const b = builder.AddLeaf(boxAt(2));
  const VyrDistanceBoxTree tree = builder.Build();
  EXPECT_EQ(a->GetParent(), b->GetParent());
  EXPECT_EQ(far->GetParent(), tree->GetRoot());
  EXPECT_EQ(a->GetParent()->GetParent(), tree->GetRoot());

  std::mt19937 random(3);
  std::uniform_real_distribution<double> any(0, 1000);
  VyrDistanceMinAABBTreeBuilder large;
  for (int i = 0; i < 5000; ++i) {
    // Every box is flat in z and each odd one lies in the plane z = 0, so the builder must cope
    // with boxes without volume.
    const VyrMathPoint low(any(random), any(random), i % 2 ? 0 : any(random));
    large.AddLeaf({low, low + VyrMathVector(1, 2, 0)});
  }
  EXPECT_EQ(CheckNode(*large.Build()->GetRoot()), 5000);
}

TEST_F(DistanceBoxTree, FindsTheNearestOfManyCells) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> any(0, 100);
  // Edges start at x from 0 to 100, vertices lie at 80 to 180, so the two sets overlap only in
  // part.
  const auto place = [&](double x) { return VyrMathPoint(x + any(random), any(random), any(random)); };
  VyrListPtrVyrCell edges, vertices;
  for (int i = 0; i < 60; ++i) {
    const VyrMathPoint start = place(0);
    VyrBody* const line = Keep(MakePolyline(*factory_, {start, start + VyrMathVector(any(random) / 10, 3, 2)}));
    edges.Append(CellsOf<VyrEdge>(line)[1]);
    vertices.Append(CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, place(80))))[1]);
  }
  const VyrDistanceBoxTree tree1 = MakeTree(edges), tree2 = MakeTree(vertices);
  VyrDistanceMinEdgeVertexKernel kernel(factory_, level_);
  int runs = 0;
  const VyrDistanceCellMeasure measure = [&](VyrCell* edge, VyrCell* vertex, double bound, auto& result) {
    ++runs;
    // One kernel serves all pairs, so the bound must be set anew before each run.
    kernel.SetDistanceBound(bound);
    return kernel.Run(static_cast<VyrEdge*>(edge), static_cast<VyrVertex*>(vertex), result, nullptr);
  };
  std::unique_ptr<VyrDistanceMinKernelResult> nearest, walked, found;
  for (VyrCell* const edge : edges) {
    for (VyrCell* const vertex : vertices) {
      // No distances are compared here: status 0 has to mean nearer than the bound passed in.
      if (measure(edge, vertex, nearest ? nearest->squaredDistance : 1e6, found) == 0) nearest = std::move(found);
    }
  }
  ASSERT_NE(nearest, nullptr);
  runs = 0;
  ASSERT_EQ(FindNearestCells(tree1->GetRoot(), tree2->GetRoot(), 1e6, 1e-6, measure, found), 0);
  EXPECT_LT(runs, 60);  // of 3600 pairs
  ASSERT_EQ(ExploreNodePairs(tree1->GetRoot(), tree2->GetRoot(), 1e6, 1e-6, measure, walked), 0);
  for (const auto& result : {found.get(), walked.get()}) {
    EXPECT_EQ(result->cells[0], nearest->cells[0]);
    EXPECT_EQ(result->cells[1], nearest->cells[1]);
    EXPECT_EQ(result->squaredDistance, nearest->squaredDistance);
  }
  // What the leaves have learned hides nothing, and nothing is nearer than the nearest.
  EXPECT_EQ(FindNearestCells(tree1->GetRoot(), tree2->GetRoot(), 1e6, 1e-6, measure, found), 0);
  EXPECT_EQ(found->squaredDistance, nearest->squaredDistance);
  // With the least squared distance itself as the bound, nothing lies below it and the status is
  // 1.
  EXPECT_EQ(FindNearestCells(tree1->GetRoot(), tree2->GetRoot(), nearest->squaredDistance, 1e-6, measure, found), 1);
}
