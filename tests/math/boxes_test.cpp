/*
 * Checks axis-parallel boxes, boxes in a frame of their own, and a hash table that finds objects
 * near a point. The box tests settle what emptiness and touching mean, then try thousands of
 * random boxes against lines, planes and segments whose answer is known from how they were built.
 * The table is tested across the borders of its cells and with input that gives no grid.
 */
#include <gtest/gtest.h>

#include <random>

#include "VyrErrors.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathOBB.h"
#include "VyrMathPlane.h"
#include "VyrSpatialHashTable.h"

TEST(Boxes, EmptyOnesStayEmptyAndMeetNothing) {
  VyrMathBox box;
  // A new box is empty, and growing it by 10 must not turn it into a real one.
  const VyrMathBox all({-1e9, -1e9, -1e9}, {1e9, 1e9, 1e9});
  box.Inflate(10);
  box.LocalScale(2);
  EXPECT_TRUE(box.IsEmpty());
  EXPECT_FALSE(box.IsIntersecting(all) || all.IsIntersecting(box) || all.IsContaining(box));
  EXPECT_EQ(all.SquareDistanceTo(box), VyrMathInfinite);
  VyrMathPoint low(1, 2, 3), high;
  EXPECT_FALSE(box.GetExtremities(low, high));
  // A failed call leaves the caller's points as they were.
  EXPECT_EQ(low, VyrMathPoint(1, 2, 3));
  box.SetToIntersection(VyrMathBox({0, 0, 0}, {1, 1, 1}), VyrMathBox({2, 0, 0}, {3, 1, 1}));
  EXPECT_TRUE(box.IsEmpty());
}

TEST(Boxes, BordersCount) {
  const VyrMathBox box({0, 0, 0}, {1, 1, 1});
  EXPECT_TRUE(box.IsIntersecting(VyrMathBox({1, 1, 1}, {2, 2, 2})));
  EXPECT_FALSE(box.IsIntersecting(VyrMathBox({1.1, 0, 0}, {2, 1, 1})));
  // The gap equals the tolerance, but in doubles 1.1 - 1 comes out slightly above 0.1 while 1 +
  // 0.1 gives 1.1, so the way of comparing matters.
  EXPECT_TRUE(box.IsIntersecting(VyrMathBox({1.1, 0, 0}, {2, 1, 1}), 0.1));
  EXPECT_TRUE(box.IsContaining(VyrMathPoint(1, 0, 1)));
  EXPECT_TRUE(box.IsIntersecting(VyrMathLine({1, 1, -5}, VyrMathVector(0, 0, 1))));
  EXPECT_TRUE(box.IsIntersecting(VyrMathPlane({0, 0, 1})));
  EXPECT_NEAR(box.DistanceTo({4, 5, 0.5}), 5, 1e-14);
}

// Whatever passes through a point of the box meets it; what stays clear of its sphere does not.
TEST(Boxes, NeverRejectWhatTheyHold) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> unit(-1, 1);
  const auto vector = [&] { return VyrMathVector(unit(random), unit(random), unit(random)); };
  for (int i = 0; i < 20000; ++i) {
    // Sizes run from 0.001 to 1000 at places up to 1e5 from zero, where rounding weighs most on
    // the small boxes.
    const double size = std::pow(10, 3 * unit(random));
    const VyrMathPoint corner = VyrMathO + vector() * 1e5;
    const VyrMathBox box(corner, corner + vector() * size);
    VyrMathPoint corners[8];
    ASSERT_TRUE(box.GetExtremities(corners));
    const VyrMathPoint inside = i % 2 ? corners[i % 8] : box.GetCenter();
    const VyrMathVector direction = vector();
    ASSERT_TRUE(box.IsIntersecting(VyrMathLine(inside - direction * 100, direction)));
    ASSERT_TRUE(box.IsIntersecting(VyrMathPlane(inside, direction)));
    ASSERT_TRUE(box.IsIntersecting(inside - direction * 100, inside + direction * 100));

    const VyrMathVector aside = direction ^ vector();
    // No point of the box is further from its centre than half the diagonal, so 0.51 of it clears
    // the box, and 1e-6 adds a margin for tiny ones.
    const VyrMathPoint outside = box.GetCenter() + VyrMathDirection(aside) * (0.51 * box.GetSize().Norm() + 1e-6);
    ASSERT_FALSE(box.IsIntersecting(VyrMathPlane(outside, aside)));
    ASSERT_LE(box.SquareDistanceTo(outside), outside.SquareDistanceTo(inside));
  }
  // On this line x + y is 2.1, while the box reaches 2 at most, though their ranges overlap on
  // each axis. The segment after it aims at the box but ends short of it.
  EXPECT_FALSE(VyrMathBox({0, 0, 0}, {1, 1, 1}).IsIntersecting(VyrMathLine({2.1, 0, 0}, VyrMathVector(-1, 1, 0))));
  EXPECT_FALSE(VyrMathBox({0, 0, 0}, {1, 1, 1}).IsIntersecting(VyrMathPoint(-5, -5, -5), VyrMathPoint(-1, -1, -1)));
}

TEST(Boxes, MayStandInAFrameOfTheirOwn) {
  VyrMathOBB box(VyrMathAxis({0, 0, 0}, {1, 1, 0}, {-1, 1, 0}, {0, 0, 1}));
  box.AddInside({0, 0, 0});
  box.AddInside({10, 10, 0});
  box.Inflate(0.1);
  EXPECT_TRUE(box.IsContaining({5, 5, 0}));
  // The box is a thin bar along the diagonal. The point (6, 4, 0) lies about 1.41 beside it,
  // beyond the 0.1 added but within 1.5 more.
  EXPECT_FALSE(box.IsContaining({6, 4, 0}));
  EXPECT_TRUE(box.IsContaining({6, 4, 0}, 1.5));
}

TEST(SpatialTable, FindsNeighboursAcrossItsCells) {
  int objects[4];
  VyrSpatialHashTable<int> table(0.1);
  // The first and third places lie on either side of 0.1 and the third also below zero in y, so
  // they fall in different cells. The last is 0.15 away, beyond the tolerance.
  const VyrMathPoint places[4] = {{0.099, 0, 0}, {5, 5, 5}, {0.101, -0.01, 0}, {0.25, 0, 0}};
  for (int i = 0; i < 4; ++i) table.Insert(&objects[i], places[i]);
  VyrListPtr<int> found;
  table.RetrieveNeighbours({0.1, 0, 0}, found);
  EXPECT_EQ(found, (VyrListPtr<int>{&objects[0], &objects[2]}));
  table.RemoveFromSpatialHashTable(&objects[0]);
  found.RemoveAll();
  table.RetrieveNeighbours({0.1, 0, 0}, found);
  EXPECT_EQ(found, (VyrListPtr<int>{&objects[2]}));
}

TEST(SpatialTable, RefusesWhatMakesNoGrid) {
  // Comparisons with NaN are false, so a test for zero or less alone would let it through.
  for (double tolerance : {0.0, -1.0, std::nan("")}) {
    EXPECT_THROW(VyrSpatialHashTable<int>{tolerance}, VyrMathInputError) << tolerance;
  }
  int object;
  EXPECT_THROW(VyrSpatialHashTable<int>(0.1).Insert(&object, {0, std::nan(""), 0}), VyrMathInputError);
}
