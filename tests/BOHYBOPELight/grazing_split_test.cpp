#include "BodyMeasures.h"
#include "CutTest.h"
#include "HybridFactories.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCylinder.h"
#include "VyrShell.h"

// What the cutter touches, or passes within the resolution.
using GrazingSplits = CutTest;

// The wire follows an edge of the box for one to three resolutions, or runs that close beside it.
TEST_F(GrazingSplits, FollowAnEdgeForAShortWay) {
  for (const double length : {0.0015, 0.0028}) {
    for (const double aside : {0.0, 0.0004, -0.0004}) {
      SCOPED_TRACE(testing::Message() << length << ", " << aside);
      VyrBody* const box = Keep(Box({0, 0, -10}, 10)(*factory_));
      VyrBody* const wire =
          Keep(MakePolyline(*factory_, {{3, 4, 0}, {5, aside, 0}, {5 + length, aside, 0}, {7, 4, 0}}, true));
      const VyrBody* const result = SplitShell(box, wire, -1);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), 592, 0.01);
    }
  }
}

// The rod lies on a side of the block along a line that ends there, and parts nothing.
TEST_F(GrazingSplits, KnowTheSideOfWhatTheyOnlyTouch) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-9, 3, 0}, 19, 6, 12)));
  VyrBody* const rod = Keep(Cylinder(AxisAt({10, -6, 10}, kY, kZ * -1), 9, 6)(*factory_));
  EXPECT_FALSE(SplitShell(block, rod, -1));
  EXPECT_NEAR(MeasureArea(SplitShell(block, rod, 1)), 2 * (19 * 6 + 6 * 12 + 12 * 19), 1e-6);
}

// A large wall that comes into the rod by less than the resolution meets it along its seam and the rims beside that.
TEST_F(GrazingSplits, KnowTheSideOfARodThatAWallTouches) {
  VyrBody* const rod = Keep(Cylinder(kAxis, 10, 20)(*factory_));
  for (const double deep : {0., 0.0002, 0.0009}) {
    SCOPED_TRACE(deep);
    VyrBody* const wall = Keep(MakeSheet(*factory_, {10 - deep, -400, -400}, kY * 800, kZ * 800));
    EXPECT_FALSE(SplitShell(rod, wall, -1));
    EXPECT_NEAR(MeasureArea(SplitShell(rod, wall, 1)), MeasureArea(rod), 0.001);
  }
}

// The wall stands before the cone by less than the resolution, and the line between them leads on beyond the apex.
TEST_F(GrazingSplits, LeaveAConeWholeThatAWallTouches) {
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, kAxis, 12, 20)));
  for (const double turn : {0., 0.5, 3.3}) {
    SCOPED_TRACE(turn);
    const VyrMathVector out(std::cos(turn), std::sin(turn), 0), along = kZ ^ out, up = kZ * 20 - out * 12;
    const VyrMathPoint foot = VyrMathO + out * 12.0005;
    VyrBody* const wall = Keep(MakeSheet(*factory_, foot - along * 100 - up * 5, along * 200, up * 10));
    EXPECT_FALSE(SplitShell(cone, wall, -1));
    EXPECT_NEAR(MeasureArea(SplitShell(cone, wall, 1)), MeasureArea(cone), 1e-6);
  }
}

TEST_F(GrazingSplits, PlaceASheetThatTouchesTheCutterInACorner) {
  VyrBody *const wall = Keep(Wall(5)(*factory_)), *const parts =
                                                      Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 10, kY * 10));
  parts->AddDomain(Keep(MakeSheet(*factory_, {5, 12, 3}, {7, -7, 0}, {2, -9, 0}))->GetDomain(1));
  EXPECT_NEAR(MeasureArea(SplitShell(parts, wall, -1)), 50 + 49, 1e-6);
  EXPECT_NEAR(MeasureArea(SplitShell(parts, wall, 1)), 50, 1e-6);
}

// A hole that touches the border has left two sheets with tips that have no width. The cutter parts one of them, and
// only the tip of the other one stands out behind it.
TEST_F(GrazingSplits, PlaceASheetWhoseTipStandsOut) {
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, AxisAt({100, 30, -10}, kX, kY), 70, 20)));
  VyrBody* const parts = SplitShell(Keep(MakeSheet(*factory_, {20, 20, 0}, kX * 160, kY * 80)), pin, 1);
  for (const double slope : {0.2, -0.2}) {
    const VyrMathVector way(200, -200 * slope, 0);
    VyrBody* const wall = Keep(MakeSheet(*factory_, VyrMathPoint(99.95, 99.996, -10) - way, way * 2, kZ * 20));
    CheckParts(parts, wall, MeasureArea(parts), 0.1);
  }
}

// The cut touches both rims of a rod, in its seams, and goes through two edges of a block with a round end. Where it
// lies a trifle aside, it leaves the round wall over the rim beside the corner.
TEST_F(GrazingSplits, AlongADiagonalAHairsBreadthAside) {
  VyrBody* const rod = Keep(Cylinder(kAxis, 4, 10)(*factory_));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, -4, 0}, 6, 8, 10)));
  VyrBody* const block = Trim(box, rod, 1, 1);
  for (const auto& [body, along, across] : {std::tuple(rod, kX, kY), {block, kY, -kX}}) {
    const VyrMathVector up = along * 8 + kZ * 10, aside = across ^ up;
    for (const double hair : {0., 1e-6, -1e-5, 1e-4}) {
      SCOPED_TRACE(hair);
      const VyrMathPoint middle = VyrMathPoint(0, 0, 5) + aside * (hair / aside.Norm());
      VyrBody* const sheet = Keep(MakeSheet(*factory_, middle - up - across * 10, across * 20, up * 2));
      for (const int side : {-1, 1})
        EXPECT_NEAR(MeasureArea(SplitShell(body, sheet, side)), MeasureArea(body) / 2, 0.01);
    }
  }
}

// The wall should end where the vault does, whose foot stands upright there.
TEST_F(GrazingSplits, PartAVaultByAWallAHairsBreadthAside) {
  VyrCylinder* const round = factory_->CreateCylinder(AxisAt({0, 0, 0}, kY, kZ), 8, 0, kPi, -10, 10);
  VyrBody* const vault = Keep(MakeSurfaceBody(*factory_, round));
  for (const double hair : {0., 1.3e-4, -1.3e-4}) {
    VyrBody* const wall = Keep(MakeSheet(*factory_, {4, -8 + hair, -1}, {0, 16, 0}, {0, 0, 12}));
    EXPECT_NEAR(MeasureArea(SplitShell(vault, wall, -1)), 6 * 8 * kPi, 1e-3) << hair;
    EXPECT_NEAR(MeasureArea(SplitShell(vault, wall, 1)), 14 * 8 * kPi, 1e-3) << hair;
  }
}

// A lid in the plane of the cutter stays one face, though that leans against it by a hair.
TEST_F(GrazingSplits, KeepALidThatHardlyLeans) {
  VyrBody *const rod = Keep(Cylinder(kAxis, 6, 10)(*factory_)), *const box = Keep(Box({-5, -5, 0}, 10)(*factory_));
  for (const double lean : {1e-7, 1e-4, -6e-4}) {
    SCOPED_TRACE(lean);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, -lean}, {40, 0, 0}, {0, 40, 2 * lean}));
    for (const auto& [body, faces, lid] : {std::tuple(rod, 4, 36 * kPi), {box, 6, 100.}}) {
      const VyrBody *const above = SplitShell(body, sheet, -1), *const below = SplitShell(body, sheet, 1);
      EXPECT_EQ(above->GetNbCells(2), faces);
      EXPECT_EQ(below->GetNbCells(2), 1);
      EXPECT_NEAR(MeasureArea(below), lid, 0.01);
    }
  }
}

// The strip is 0.08 wide, and bulges out of the cutter by less than the resolution.
TEST_F(GrazingSplits, CutAFlatStripOffARod) {
  VyrBody* const rod = Trim(Keep(Cylinder(kAxis, 6, 7)(*factory_)), Keep(Sphere({0, 0, 7}, 6)(*factory_)), 1, 1);
  CheckParts(rod, Keep(Wall(6 - 1.35e-4)(*factory_)), MeasureArea(rod), 0.01);
}

// Just below the sharp lip of a cup its wall is thinner than the resolution.
TEST_F(GrazingSplits, HaveNothingInAWallWithoutWidth) {
  VyrBody* const cup = Trim(Keep(Cylinder(kAxis, 5, 5)(*factory_)), Keep(Sphere({0, 0, 5}, 5)(*factory_)), 1, -1);
  for (const double depth : {0.01, 0.05, 0.09}) {
    SCOPED_TRACE(depth);
    VyrBody* const level = Keep(Level(5 - depth)(*factory_));
    EXPECT_FALSE(SplitShell(level, cup, -1));
    EXPECT_NEAR(MeasureArea(SplitShell(level, cup, 1)), 1600, 1e-6);
    EXPECT_NEAR(MeasureVolume(Trim(cup, level, 1, -1)), MeasureVolume(cup), 0.05);
  }
}
