/*
 * Checks the helpers that gather, order and select cells of a body, and a few that work out boxes
 * around faces or on a plane. The tests build small bodies with the fixture's factory, pick cells
 * by a point lying on them, and compare the results with numbers that follow from the shapes. The
 * helpers fill lists and hash tables through reference arguments, and their entries count from 1.
 */
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDiffMathBoxForFaces.h"
#include "VyrGMMorphantMathUtilities.h"
#include "VyrGMMorphantSelectFaceBasicOpe.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrGMTopoUtilities.h"
#include "VyrMathPlane.h"
#include "VyrStatus.h"

using CellSets = CellsTest;

TEST_F(CellSets, KnowTheirBorders) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrCellHashTable faces, edges, borders;
  // The top and the front of the box have four edges each and share one: 4 + 4 - 1 = 7 edges, of
  // which 6 border the pair.
  faces.Insert(CellAt<VyrFace>(box, {5, 5, 10}));
  faces.Insert(CellAt<VyrFace>(box, {5, 0, 5}));
  VyrGMTopoUtilities::GetBorders(faces, borders);
  VyrGMTopoUtilities::GetEdges(faces, edges);
  EXPECT_EQ(borders.Size(), 6);
  EXPECT_EQ(edges.Size(), 7);
  VyrListPtrVyrFace around;
  VyrGMTopoUtilities::GetAdjacentFaces(level_, CellAt<VyrVertex>(box, {0, 0, 0}), box, around);
  EXPECT_EQ(around.Size(), 3);
  // A closed set has none.
  VyrCellHashTable all, none;
  all.Insert(VyrCellsOf<VyrFace>(box));
  VyrGMTopoUtilities::GetBorders(all, none);
  EXPECT_EQ(none.Size(), 0);
}

TEST_F(CellSets, EdgesStandInTheOrderOfTheirChain) {
  const VyrListPtrVyrEdge open =
      VyrCellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {2, 1, 0}, {2, 2, 0}})));
  VyrEdgeHashTable table;
  // The edges go in out of order. Started from edge 3, inside the chain, the table comes out as 1,
  // 2, 3, 4; started from edge 4, an end, it runs backwards from there.
  for (const int i : {3, 1, 4, 2}) table.Insert(open[i]);
  EXPECT_EQ(VyrGMTopoUtilities::FastEdgeOrdering(table, open[3]), 0);
  for (int i = 1; i <= 4; ++i) EXPECT_EQ(table.Get(i), open[i]);
  EXPECT_EQ(VyrGMTopoUtilities::FastEdgeOrdering(table, open[4]), 0);
  for (int i = 1; i <= 4; ++i) EXPECT_EQ(table.Get(i), open[5 - i]);
  // Without edge 2 the first edge no longer touches edges 3 and 4, so no single chain is left to
  // order.
  table.Remove(open[2]);
  EXPECT_EQ(VyrGMTopoUtilities::FastEdgeOrdering(table, open[3]), E_FAIL);

  const VyrListPtrVyrEdge ring =
      VyrCellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, true)));
  VyrEdgeHashTable closed;
  for (const int i : {1, 3, 2}) closed.Insert(ring[i]);
  // A ring has no end to begin at, so the given edge comes first.
  EXPECT_EQ(VyrGMTopoUtilities::FastEdgeOrdering(closed, ring[2]), 0);
  EXPECT_EQ(closed.Get(1), ring[2]);
  EXPECT_EQ(closed.Size(), 3);
  VyrListPtrVyrVertex common;
  VyrGMMorphantUtilities::GetCommonVerticeFromEdges({ring[1], ring[2]}, common);
  EXPECT_EQ(common, VyrListPtrVyrVertex{ring[1]->GetEndVertex()});
}

// Whatever way the plane's axes run.
TEST_F(CellSets, APlaneReachesOverABox) {
  // The axes point along -Y and -X, so on the plane u = 1 - y and v = 1 - x. Over the box u runs
  // from -2 to 1 and v from -1 to 1, which puts the low corner at (2, 3, 1) and the high one at
  // (0, 0, 1).
  const VyrMathPlane plane({1, 1, 1}, VyrMathVector(0, -1, 0), VyrMathVector(-1, 0, 0));
  VyrMathPoint low, high;
  VyrGMMorphantUtilities::GetPlaneLimits(factory_, plane, VyrMathBox({0, 0, 0}, {2, 3, 4}), low, high);
  EXPECT_NEAR(low.DistanceTo({2, 3, 1}), 0, 1e-12);
  EXPECT_NEAR(high.DistanceTo({0, 0, 1}), 0, 1e-12);
}

TEST_F(CellSets, BoxesHoldWhatTheyAreAskedFor) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrFace *const top = CellAt<VyrFace>(box, {5, 10, 30}), *const side = CellAt<VyrFace>(box, {0, 10, 15});
  VyrMathBox changed;
  for (VyrFace* const now : {top, side}) {
    VyrDiffMathBoxForFaces difference(factory_, top, now);
    difference.Run();
    difference.GetBox(changed);
    EXPECT_EQ(changed.IsEmpty(), now == top);
  }
  // The last pass compared the top with the side, so the box must reach a corner of both faces.
  EXPECT_TRUE(changed.IsContaining(VyrMathPoint(0, 20, 0)) && changed.IsContaining(VyrMathPoint(10, 0, 30)));
  VyrMathBox flat;
  top->GetBoundingBox(flat);
  VyrGMMorphantMathUtilities::AvoidFlatMathBox(flat, factory_);
  // The top face has no height of its own; the box gains 0.2 there and keeps its width of 20.
  EXPECT_NEAR(flat.GetSize().GetZ(), 0.2, 1e-9);
  EXPECT_NEAR(flat.GetSize().GetY(), 20, 1e-9);
}

TEST_F(CellSets, FacesAreReachedAcrossFlatEdges) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const VyrListPtrVyrFace floor{CellAt<VyrFace>(bend, {5, 4, 0})};
  // Two more faces follow smoothly from the floor. The fourth lies behind an edge whose angle is
  // between 1.5 and 1.6, as a right angle of about 1.571 is.
  for (const auto& [angle, count] : {std::pair(0.01, 3), std::pair(1.5, 3), std::pair(1.6, 4)}) {
    VyrListPtrVyrFace selected;
    EXPECT_EQ(VyrGMMorphantSelectFacesWithAnglePropagationBasic(bend, floor, angle, selected, level_, 0, nullptr),
              S_OK);
    EXPECT_EQ(selected.Size(), count) << angle;
  }
  for (const auto& [mode, count, beside] : {std::tuple(VyrGMMorphantSelectGivenFaces, 1, 1),
                                            {VyrGMMorphantSelectTangentFaces, 3, 1},
                                            {VyrGMMorphantSelectConnectedFaces, 4, 0}}) {
    VyrListPtrVyrFace selected, around;
    EXPECT_EQ(VyrGMMorphantSelectFacesBasic(bend, floor, mode, selected, around, 0, level_), S_OK);
    EXPECT_EQ(selected.Size(), count);
    EXPECT_EQ(around.Size(), beside);
  }
  VyrListPtrVyrFace none;
  VyrBody* const other = Keep(MakeSheet(*factory_, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  // The floor belongs to the bend, not to this sheet, so the selection fails and leaves the list
  // empty.
  EXPECT_EQ(VyrGMMorphantSelectFacesWithAnglePropagationBasic(other, floor, 1, none, level_, 0, nullptr), E_FAIL);
  EXPECT_EQ(none.Size(), 0);
}
