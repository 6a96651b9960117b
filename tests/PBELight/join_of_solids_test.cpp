#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "JoinTest.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrHybTrim.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrMatterLocator.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopHealOperator.h"

namespace {

class JoinOfSolids : public JoinTest {
protected:
  VyrBody* Trim(VyrBody* first, VyrBody* second, VyrHybSelectionMode sides) {
    VyrTopData data;
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory_, &data, first, second, sides, NO_EXTRAPOLATION));
    trim->Run();
    return Keep(trim->GetResult());
  }
  // Taken apart and joined again it has the same faces and the same volume.
  void CheckThatFacesGiveItBack(VyrBody* solid) {
    VyrBody* const joined = Join(TakeApart(solid), 0.001, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(2), solid->GetNbCells(2));
    EXPECT_NEAR(std::abs(MeasureVolume(joined)), std::abs(MeasureVolume(solid)), 1e-3);
  }
};

// The faces of a solid, each a sheet of its own, give the solid back.
TEST_F(JoinOfSolids, FacesCloseToTheSolidTheyCameFrom) {
  const VyrMathAxis axis;
  const struct {
    const char* name;
    VyrBody* solid;
  } rows[] = {{"box", MakeBox(*factory_, {1, 2, 3}, 10, 20, 30)},
              {"cylinder", MakeCylinder(*factory_, axis, 10, 20)},
              {"cone", MakeCone(*factory_, axis, 10, 20)},
              {"sphere", MakeSphere(*factory_, axis, 10)},
              {"torus", MakeTorus(*factory_, axis, 20, 5)}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrListPtrVyrBody sheets = TakeApart(Keep(row.solid));
    std::reverse(sheets.begin(), sheets.end());
    VyrBody* const joined = Join(sheets, 0.001, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    ASSERT_TRUE(joined);
    EXPECT_EQ(Count(joined), Count(row.solid));
    EXPECT_EQ(joined->GetDimension(), 3);
    EXPECT_NEAR(MeasureVolume(joined), MeasureVolume(row.solid), 1e-5 * MeasureVolume(row.solid));
  }
}

// A plate and a bent one of 0.01, whose faces fit, joined at 0.03: their sides don't come to lie on each other.
TEST_F(JoinOfSolids, PlatesThinnerThanTheToleranceKeepTheirThickness) {
  const double thickness = 0.01;
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 12, 5, 10)));
  VyrBody* const rest = Keep(MakeFreeShells(MakeBox(*factory_, {thickness, -1, thickness}, 20, 20, 20)));
  VyrBody* const bent = Trim(block, rest, NEGATIVE_POSITIVE_SIDE);
  for (VyrBody* const plate : {Keep(MakeBox(*factory_, {0, 0, 0}, 12, 5, thickness)), bent}) {
    VyrBody* const joined = Join(TakeApart(plate), 0.03, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 1);
    EXPECT_EQ(joined->GetNbCells(2), plate->GetNbCells(2));
    EXPECT_NEAR(std::abs(MeasureVolume(joined)), std::abs(MeasureVolume(plate)), 1e-6);
  }
}

// A step in the side of a block, narrower than the tolerance. Where its faces slip by more than its width, the others
// meet past one of them.
TEST_F(JoinOfSolids, StepsSmallerThanTheToleranceLeaveNoGap) {
  const struct {
    double width, height, slip, way;
    int faces;
  } rows[] = {{0.02, 0.01, 0.002, 1.1, 8},
              {0.012, 0.06, 0.004, 4.4, 7},
              {0.006, 0.6, 0.004, 5, 7},
              {0.006, 0.04, 0.006, 2.3, 8}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.slip);
    VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 10, 5)));
    VyrBody* const rest = Keep(MakeFreeShells(MakeBox(*factory_, {-1, row.height, -1}, 1 + row.width, 20, 20)));
    const VyrListPtrVyrBody sheets = TakeApartAndSlip(Trim(block, rest, NEGATIVE_POSITIVE_SIDE), row.slip, row.way);
    VyrBody* const joined = Join(sheets, 0.03, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 1);
    EXPECT_EQ(joined->GetNbCells(2), row.faces);
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(joined)) EXPECT_EQ(edge->GetNbBoundedCells(joined), 2);
  }
}

// Where two blocks share a corner only, a narrow strip of one stands out beside the other. Its sides slip by nearly its
// width, and each is nearer to the face beyond the other one.
TEST_F(JoinOfSolids, SidesOfAStripDoNotSwapTheirNeighbours) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 5, 10, 10)));
  VyrBody* const other = Keep(MakeFreeShells(MakeBox(*factory_, {0.1, -14.98, 0.1}, 4.91, 15, 10)));
  const VyrListPtrVyrBody sheets = TakeApartAndSlip(Trim(block, other, NEGATIVE_NEGATIVE_SIDE), 0.008, 4);
  VyrBody* const joined = Join(sheets, 0.04, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
  EXPECT_EQ(joined->GetNbCells(3), 1);
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(joined)) EXPECT_EQ(edge->GetNbBoundedCells(joined), 2);
}

// A pin stands out of the side of a block by less than the tolerance: the faces on both sides of such a strip meet.
TEST_F(JoinOfSolids, FacesMeetPastAStripAtTheSideOfAWiderOne) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 5, 10)));
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({5, 5.021, 0}), 5.018, 8)));
  const VyrListPtrVyrBody sheets = TakeApartAndSlip(Trim(block, pin, NEGATIVE_NEGATIVE_SIDE), 0.006, 2.9);
  VyrBody* const joined = Join(sheets, 0.04, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
  EXPECT_EQ(joined->GetNbCells(3), 1);
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(joined)) EXPECT_EQ(edge->GetNbBoundedCells(joined), 2);
}

// Two pins of 0.1 mm that stand against each other share edges along which the resolution tells no sides.
TEST_F(JoinOfSolids, SmallOnesThatTouchThemselvesKeepTheirVolume) {
  const double size = 0.1;
  VyrBody* const pin =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({0, 0, 0}, {1, 0, 0}), size, size)));
  VyrBody* const other =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({size, size, 0}, {0, 1, 0}), size, size)));
  VyrBody* const both = Trim(pin, other, NEGATIVE_NEGATIVE_SIDE);
  EXPECT_NEAR(MeasureVolume(both), 0.0063, 0.0003);
  EXPECT_NEAR(MeasureVolume(Join({both}, 0.001)), MeasureVolume(both), 1e-9);
}

// A ball that lies on the end of a pin, its pole where the rim comes to its seam: the border of one half runs through
// the pole twice, and is one all the same.
TEST_F(JoinOfSolids, ABorderMayRunThroughAPoleTwice) {
  const double turn = 7 * VyrPIBY4;
  const VyrMathVector first(std::cos(turn), std::sin(turn), 0), second(-std::sin(turn), std::cos(turn), 0);
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, {{5, 0, 10}, first, second, {0, 0, 1}}, 5)));
  VyrBody* const pin =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({0, -10, 5}, {0, 1, 0}), 5, 10)));
  CheckThatFacesGiveItBack(Trim(pin, ball, NEGATIVE_NEGATIVE_SIDE));
}

// A ball that goes through a pin up to its axis: the hole in one half touches the border, which leads from pole to
// pole.
TEST_F(JoinOfSolids, AHoleMayTouchTheBorderOfHalfABall) {
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, {{0, 0, 5}, y, z, x}, 5)));
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, {{0, 0, 0}, z, x, y}, 5, 20)));
  CheckThatFacesGiveItBack(Trim(pin, ball, NEGATIVE_NEGATIVE_SIDE));
}

// A ball that a pin has cut up to its axis: the hole in one half touches the border in a pole, through which both run.
TEST_F(JoinOfSolids, AHoleMayTouchTheBorderInAPole) {
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, {{0, 0, 0}, z, -y, x}, 5)));
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, {{0, 5, 0}, y, z, x}, 5, 30)));
  VyrBody* const cut = Trim(ball, pin, NEGATIVE_POSITIVE_SIDE);
  EXPECT_EQ(Join(TakeApart(cut), 0.001)->GetNbCells(2), cut->GetNbCells(2));
}

// The sides of cubes, each a sheet of its own. All on one plane have slipped together, past those on other planes.
VyrListPtrVyrBody MakeSidesOfCubes(VyrGeoFactory& factory, const std::set<std::array<int, 3>>& cubes, double side) {
  constexpr double kSlip = 0.004;
  VyrListPtrVyrBody sheets;
  for (const std::array<int, 3>& cube : cubes) {
    for (int axis = 0; axis < 3; ++axis) {
      for (const int end : {0, 1}) {
        std::array<int, 3> beside = cube;
        beside[axis] += end ? 1 : -1;
        if (cubes.contains(beside)) continue;
        const auto along = [](int k, double length) {
          return VyrMathVector(k == 0 ? length : 0, k == 1 ? length : 0, k == 2 ? length : 0);
        };
        const int u = (axis + 1) % 3, v = (axis + 2) % 3;
        const VyrMathPoint corner = VyrMathO + along(axis, side * (cube[axis] + end)) +
                                    along(u, side * cube[u] + kSlip) + along(v, side * cube[v] - kSlip * axis);
        sheets.Append(MakeSheet(factory, corner, along(u, side), along(v, side)));
      }
    }
  }
  return sheets;
}

// Where four faces meet, those that go straight on fit best, but they would pass through each other.
TEST_F(JoinOfSolids, SheetsWithGapsCloseToSolidsThatTouch) {
  const struct {
    const char* name;
    std::set<std::array<int, 3>> cubes;
    int solids;
  } rows[] = {{"two along an edge", {{0, 0, 0}, {1, 1, 0}}, 2},
              {"two in a corner", {{0, 0, 0}, {1, 1, 1}}, 2},
              {"one along an edge", {{0, 0, 0}, {1, 1, 0}, {0, 0, 1}, {0, 1, 1}, {1, 0, 1}, {1, 1, 1}}, 1},
              {"three in a row", {{0, 0, 0}, {1, 1, 0}, {0, 0, 1}, {1, 1, 1}, {0, 1, 2}}, 3}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const double side = 10, volume = std::pow(side, 3) * static_cast<double>(row.cubes.size());
    VyrBody* const joined = Join(KeepAll(MakeSidesOfCubes(*factory_, row.cubes, side)), 0.02,
                                 [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    ASSERT_TRUE(joined);
    EXPECT_EQ(joined->GetNbCells(3), row.solids);
    EXPECT_NEAR(MeasureVolume(joined), volume, 1e-3 * volume);

    VyrTopData data;
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, joined));
    healing->SetGlobalHealing(1);
    healing->Run();
    VyrBody* const healed = Keep(healing->GetResult());
    EXPECT_EQ(healing->GetNbResidualGapEdges(), 0);
    EXPECT_NEAR(MeasureVolume(healed), volume, 1e-3 * volume);
  }
}

// A pin stands in the hole of a ring that it just fills. Sunk into the ring it would cross it.
TEST_F(JoinOfSolids, SolidsThatHaveSlippedIntoEachOtherTouch) {
  VyrBody* const ring = Keep(MakeTorus(*factory_, VyrMathAxis(), 10, 5));
  VyrBody* const pin = Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 5));
  const double volume = MeasureVolume(ring) + MeasureVolume(pin);
  for (const double slip : {0.004, -0.012}) {
    SCOPED_TRACE(slip);
    VyrListPtrVyrBody sheets = TakeApart(pin);
    for (VyrBody* const sheet : TakeApart(ring)) {
      sheets.Append(Keep(MakeMoved(sheet, VyrMathTransformation({}, {slip, slip / 2, 0}))));
    }
    VyrBody* const joined = Join(sheets, 0.03, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 2);
    EXPECT_NEAR(MeasureVolume(joined), volume, 1e-3 * volume);

    VyrTopData data;
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, joined));
    healing->SetGlobalHealing(1);
    healing->Run();
    EXPECT_EQ(FindFaults(Keep(healing->GetResult())), "");
    EXPECT_GT(healing->GetNbResidualGapEdges(), 0);
  }
}

// Exactly, or a hair's breadth apart or into each other, or farther than the tolerance. They may go on crossing, which
// the checker tells, but none of them is lost.
TEST_F(JoinOfSolids, BricksSideBySideStayWhole) {
  struct Brick {
    VyrMathPoint corner;
    double x, y, turn = 0;  // round the line x = y = 10
  };
  const std::vector<Brick> cases[] = {
      {{{0, 0, 0}, 10, 10}, {{9.9, 0.003, 0.003}, 10, 10}},
      {{{0, 0, 0}, 10, 10}, {{10, 3, 0}, 10, 7}},
      {{{0, 0, 0}, 10, 10}, {{10, 3, 0}, 10, 7, 8e-4}},
      {{{0, 0, 0}, 10, 10}, {{10, 3, 0}, 10, 7, -8e-4}},
      {{{0, 0, 0}, 10, 10},
       {{0.012, 9.988, 0.006}, 10, 10},
       {{10.008, -0.008, 0.003}, 10, 10},
       {{10, 10, 0.009}, 10, 10}},
      {{{1.3202, 6.7057, 0}, 8.6857, 3.2924}, {{9.9892, 0.0025, 0}, 10, 10}, {{-0.0008, 9.9984, 0}, 10, 6.0379}},
      {{{3, 4, 0}, 7, 6}, {{10, 0, 0}, 10, 10}, {{0, 10, 0}, 10, 5}},
      {{{0, 4, 0}, 10, 6}, {{10, 0, 0}, 10, 10}, {{0, 10, 0}, 10, 8}, {{10, 10, 0}, 10, 7}},
      {{{1.7482, 0.0008, -0.0007}, 8.2522, 10},
       {{9.9999, -0.0007, -0.0002}, 10, 10},
       {{-0.0002, 10.0004, -0.0002}, 10, 10},
       {{9.9992, 10.0003, -0.0006}, 10, 7.7897}},
      {{{0.00059, -0.00078, 0}, 10, 10},
       {{9.99984, 6.15946, 0}, 10, 3.84},
       {{0.00016, 9.9992, 0}, 10, 4.84467},
       {{10.00066, 10.0009, 0}, 10, 5.2296}},
      {{{0.0075, -0.03, 0}, 10, 10}, {{10, 0, 0}, 10, 10}, {{0, 10, 0}, 10, 10}},
      {{{9.976, 10.022, 0.022}, 10, 10},
       {{10.003, 0.012, 9.988}, 10, 10},
       {{-0.013, 10.022, 10.009}, 10, 10},
       {{10.025, 10.003, 9.978}, 10, 10}}};
  for (const std::vector<Brick>& bricks : cases) {
    SCOPED_TRACE(bricks.size());
    VyrListPtrVyrBody sheets;
    double volume = 0;
    for (const auto& [corner, x, y, turn] : bricks) {
      const VyrMathTransformation lean(turn, VyrMathLine(VyrMathPoint(10, 10, 0), VyrMathVector(0, 0, 1)));
      sheets.Append(TakeApart(Keep(MakeMoved(Keep(MakeBox(*factory_, corner, x, y, 10)), lean))));
      volume += 10 * x * y;
    }
    const std::unique_ptr<VyrHybAssemble> join =
        MakeJoin(sheets, 0.03, [](VyrHybAssemble& one) { one.SetVolumeCreationMode(1); });
    join->Run();
    const VyrBody* const joined = Keep(join->GetResult());
    EXPECT_EQ(joined->GetNbCells(3), static_cast<int>(bricks.size()));
    EXPECT_NEAR(MeasureVolume(joined), volume, 1e-3 * volume);
  }
}

// Walls that lie on each other are told apart by what leaves them: the same one belongs to a solid at all its edges.
// What lies between solids is none, whether it has room or not.
TEST_F(JoinOfSolids, PartsThatFillABlockStayWhole) {
  const auto box = [this](const VyrMathPoint& from, const VyrMathPoint& to) {
    const VyrMathVector size = to - from;
    return Keep(MakeBox(*factory_, from, size.GetX(), size.GetY(), size.GetZ()));
  };
  // Its top is three faces of one plane: what leaves that lies beyond the next one.
  const auto striped = [this] {
    PatchBody parts(*factory_);
    const auto add = [&](const VyrMathVector& u, const VyrMathVector& v, const std::vector<VyrMathPoint>& corners) {
      VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(corners[0], u, v));
      std::vector<VyrSurParam> places(corners.size());
      for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], places[i]);
      parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    };
    const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    for (const auto& [from, to] : {std::pair(0., 3.), {3., 7.}, {7., 10.}})
      add(x, y, {{from, 0, 5}, {to, 0, 5}, {to, 10, 5}, {from, 10, 5}});
    add(y, x, {{0, 0, 0}, {0, 10, 0}, {10, 10, 0}, {10, 0, 0}});
    add(x, z, {{0, 0, 0}, {10, 0, 0}, {10, 0, 5}, {7, 0, 5}, {3, 0, 5}, {0, 0, 5}});
    add(z, x, {{0, 10, 0}, {0, 10, 5}, {3, 10, 5}, {7, 10, 5}, {10, 10, 5}, {10, 10, 0}});
    add(z, y, {{0, 0, 0}, {0, 0, 5}, {0, 10, 5}, {0, 10, 0}});
    add(y, z, {{10, 0, 0}, {10, 10, 0}, {10, 10, 5}, {10, 0, 5}});
    return Keep(parts.MakeSolid());
  };
  const auto cup = [this](VyrBody* block) {
    VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 4)));
    return Trim(Keep(MakeFreeShells(block)), ball, NEGATIVE_POSITIVE_SIDE);
  };
  const struct {
    const char* name;
    std::vector<VyrBody*> parts;
  } rows[] = {
      {"two on a third one", {box({0, 0, 0}, {39, 36, 3}), box({0, 0, 3}, {39, 9, 12}), box({0, 9, 3}, {39, 36, 12})}},
      {"four round a hole, and lids",
       {box({0, 0, 0}, {6, 4, 5}), box({6, 0, 0}, {10, 6, 5}), box({4, 6, 0}, {10, 10, 5}), box({0, 4, 0}, {4, 10, 5}),
        box({0, 0, -3}, {10, 10, 0}), box({0, 0, 5}, {10, 10, 8})}},
      {"one on a block with stripes", {striped(), box({1, 0, 5}, {9, 10, 9})}},
      {"a ball between two cups",
       {cup(MakeBox(*factory_, {-7, -7, -7}, 14, 14, 7)), cup(MakeBox(*factory_, {-7, -7, 0}, 14, 14, 7)),
        Keep(MakeSphere(*factory_, VyrMathAxis(), 4))}}};
  for (const auto& row : rows) {
    // Hardly more than the resolution apart, they meet in exact edges here, in others there.
    for (const double slip : {0.0, 6e-4}) {
      VyrListPtrVyrBody sheets;
      double volume = 0;
      for (std::size_t i = 0; i < row.parts.size(); ++i) {
        const double way = 3.0 * static_cast<double>(i);
        const VyrMathTransformation move({}, VyrMathVector(std::sin(way), std::cos(way), 0) * slip);
        sheets.Append(TakeApart(Keep(MakeMoved(row.parts[i], move))));
        volume += MeasureVolume(row.parts[i]);
      }
      for (const bool isTurned : {false, true}) {
        SCOPED_TRACE(std::string(row.name) + (isTurned ? ", the last one first, " : ", ") + std::to_string(slip));
        if (isTurned) std::reverse(sheets.begin(), sheets.end());
        const std::unique_ptr<VyrHybAssemble> join =
            MakeJoin(sheets, 0.003, [](VyrHybAssemble& one) { one.SetVolumeCreationMode(1); });
        join->Run();
        const VyrBody* const joined = Keep(join->GetResult());
        EXPECT_EQ(joined->GetNbCells(3), static_cast<int>(row.parts.size()));
        EXPECT_NEAR(MeasureVolume(joined), volume, 1e-3 * volume);
      }
    }
  }
}

// Sheets of a lattice of eight cells, each moved its own way. A wall that is missing opens one cell, or makes one of
// two; what then hangs on the others stays.
TEST_F(JoinOfSolids, WallsWithGapsPartSolids) {
  constexpr double kSlip = 0.002, kSize = 10;
  const VyrMathVector ways[] = {{kSize, 0, 0}, {0, kSize, 0}, {0, 0, kSize}};
  const struct {
    const char* missing;
    int wall, solids;
  } rows[] = {{"none", -1, 8}, {"a wall between two", 6, 7}, {"an outer wall", 0, 7}};
  for (const auto& [missing, wall, solids] : rows) {
    SCOPED_TRACE(missing);
    VyrListPtrVyrBody sheets;
    for (int i = 0; i < 36; ++i) {
      if (i == wall) continue;
      const VyrMathVector &along = ways[i / 12], &u = ways[(i / 12 + 1) % 3], &v = ways[(i / 12 + 2) % 3];
      const VyrMathVector slip(std::sin(7 * i), std::sin(14 * i), std::sin(21 * i));
      const VyrMathPoint corner = VyrMathO + along * (i % 12 / 4) + u * (i / 2 % 2) + v * (i % 2) + slip * kSlip;
      sheets.Append(Keep(i % 5 ? MakeSheet(*factory_, corner, u, v) : MakeSheet(*factory_, corner, v, u)));
    }
    const int count = sheets.Size();
    const auto makeSolids = [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); };
    for (const bool inSteps : {false, true}) {
      SCOPED_TRACE(inSteps ? "some joined before" : "all at once");
      if (inSteps) {
        VyrListPtrVyrBody groups[2];
        for (int i = 1; i <= count; ++i) groups[i % 2].Append(sheets[i]);
        sheets = {Join(groups[0], 0.01), Join(groups[1], 0.01)};
      }
      const VyrBody* const joined = Join(sheets, 0.01, makeSolids);
      EXPECT_EQ(joined->GetNbCells(3), solids);
      EXPECT_EQ(joined->GetNbCells(2), count);
    }
  }
}

// Exactly, or with a gap, in which there is no solid. One that stands out from the box stays a sheet.
TEST_F(JoinOfSolids, AWallThatIsThereTwiceBoundsOneSolid) {
  const VyrMathVector x(10, 0, 0), y(0, 10, 0);
  const struct {
    VyrMathPoint corner;
    int sheets, faces;
  } rows[] = {{{0, 0, 10}, 1, 6}, {{0, 0, 10.004}, 1, 6}, {{10, 0, 10}, 2, 7}};
  for (const auto& [corner, count, faces] : rows) {
    SCOPED_TRACE(corner.GetX() + corner.GetZ());
    VyrListPtrVyrBody sheets = TakeApart(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
    for (int i = 0; i < count; ++i) sheets.Append(Keep(MakeSheet(*factory_, corner, x, y)));
    const VyrBody* const joined = Join(sheets, 0.01, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 1);
    EXPECT_EQ(joined->GetNbCells(2), faces);
    if (count == 1) {
      EXPECT_NEAR(MeasureVolume(joined), 1000, 1);
    }
  }
}

// Two of its walls are sides of bricks. Where these meet there is no sheet, but both bricks have to.
TEST_F(JoinOfSolids, SheetsCloseACellBesideBricks) {
  const VyrMathVector x(10, 0, 0), y(0, 10, 0), z(0, 0, 10);
  const VyrListPtrVyrBody parts{Keep(MakeFreeShells(MakeBox(*factory_, {10, 0, 0.002}, 10, 10, 10))),
                                Keep(MakeFreeShells(MakeBox(*factory_, {0, 10.002, 0}, 10, 10, 10))),
                                Keep(MakeSheet(*factory_, VyrMathO, x, y)),
                                Keep(MakeSheet(*factory_, VyrMathO + z, x, y)),
                                Keep(MakeSheet(*factory_, VyrMathO, x, z)),
                                Keep(MakeSheet(*factory_, VyrMathO, y, z))};
  const VyrBody* const joined = Join(parts, 0.01, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
  EXPECT_EQ(joined->GetNbCells(3), 3);
}

// As wide as the gap of what is joined to it: that tells nothing of its thickness.
TEST_F(JoinOfSolids, AThinPlateStaysSolidBesideASheet) {
  constexpr double kThickness = 0.05;
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, kThickness)));
  for (const auto& [gap, height] : {std::pair(0.0, kThickness / 2), {0.04, kThickness}, {0.04, 0.0}}) {
    SCOPED_TRACE(height);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, {10 + gap, 0, height}, {5, 0, 0}, {0, 10, 0}));
    const VyrBody* const joined =
        Join({plate, sheet}, 0.1, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 1);
    EXPECT_EQ(joined->GetNbCells(2), 7);
  }
}

// The sides of three bricks, each a sheet that has moved its own way. Along the edge where they meet six of them run
// together, partly, and fit in many ways.
TEST_F(JoinOfSolids, BricksOfSlippedSheetsStayWhole) {
  const std::pair<VyrMathPoint, VyrMathVector> bricks[] = {
      {{0, 0, 0}, {20, 20, 5}}, {{10, -5, 5}, {10, 15, 5}}, {{20, 5, 0}, {10, 10, 5}}};
  for (const double way : {1, 5, 7, 10, 16}) {
    SCOPED_TRACE(way);
    VyrListPtrVyrBody sheets;
    for (const auto& [corner, size] : bricks) {
      VyrBody* const brick = Keep(MakeBox(*factory_, corner, size.GetX(), size.GetY(), size.GetZ()));
      sheets.Append(TakeApartAndSlip(brick, 0.002, way, corner.GetX()));
    }
    const std::unique_ptr<VyrHybAssemble> join =
        MakeJoin(sheets, 0.01, [](VyrHybAssemble& one) { one.SetVolumeCreationMode(1); });
    join->Run();
    const VyrBody* const joined = Keep(join->GetResult());
    EXPECT_EQ(joined->GetNbCells(3), 3);
    EXPECT_NEAR(MeasureVolume(joined), 3250, 3);
  }
}

// A pin touches two sides of its block along lines, and parts the corner off.
TEST_F(JoinOfSolids, APinOfSlippedSheetsPartsTheCornerOff) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 20, 10)));
  VyrBody* const pin =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({15, 15, -5}, {0, 0, 1}), 5, 20)));
  VyrListPtrVyrBody sheets = TakeApartAndSlip(Trim(block, pin, POSITIVE_POSITIVE_SIDE), 0.006, 15);
  sheets.Append(TakeApartAndSlip(Trim(block, pin, NEGATIVE_POSITIVE_SIDE), 0.006, 30));
  const std::unique_ptr<VyrHybAssemble> join =
      MakeJoin(sheets, 0.03, [](VyrHybAssemble& one) { one.SetVolumeCreationMode(1); });
  join->Run();
  const VyrBody* const joined = Keep(join->GetResult());
  EXPECT_EQ(joined->GetNbCells(3), 3);
  EXPECT_NEAR(MeasureVolume(joined), 4000, 10);
}

// In a corner where eight of them meet, merges may leave several vertices.
TEST_F(JoinOfSolids, StacksOfSlippedBricksStayWhole) {
  constexpr double kSlip = 0.004;
  for (const auto& [x, y, z, way] : {std::array{2, 2, 3, 25}, std::array{3, 3, 3, 22}}) {
    SCOPED_TRACE(way);
    VyrListPtrVyrBody sheets;
    const int count = x * y * z;
    for (int i = 0; i < count; ++i) {
      const double k = way * (i + 1);
      const VyrMathPoint corner(10 * (i / (y * z)), 10 * (i / z % y), 10 * (i % z));
      const VyrMathVector slip(std::sin(k), std::sin(2 * k), std::sin(3 * k));
      sheets.Append(TakeApart(Keep(MakeBox(*factory_, corner + slip * kSlip, 10, 10, 10))));
    }
    const std::unique_ptr<VyrHybAssemble> join =
        MakeJoin(sheets, 4 * kSlip, [](VyrHybAssemble& one) { one.SetVolumeCreationMode(1); });
    join->Run();
    const VyrBody* const joined = Keep(join->GetResult());
    EXPECT_EQ(joined->GetNbCells(3), count);
    EXPECT_NEAR(MeasureVolume(joined), 1000 * count, count);
  }
}

// Four blocks side by side that lean a little. Joined with a gap, the walls between them come in another order at each
// edge.
TEST_F(JoinOfSolids, LeaningBlocksStayWhole) {
  for (const double way : {1, 2, 5}) {
    SCOPED_TRACE(way);
    VyrListPtrVyrBody sheets;
    for (const int i : {0, 1, 2, 3}) {
      const double k = way * (i + 1);
      const VyrMathPoint corner(10 * (i % 2), 0, 10 * (i / 2));
      const VyrMathLine middle(corner + VyrMathVector(5, 5, 5),
                               VyrMathVector(std::sin(k), std::sin(2 * k), std::sin(3 * k)));
      VyrBody* const block = Keep(MakeBox(*factory_, corner, 10, 10, 10));
      sheets.Append(TakeApart(Keep(MakeMoved(block, VyrMathTransformation(3e-4, middle)))));
    }
    const VyrBody* const joined = Join(sheets, 0.02, [](VyrHybAssemble& join) {
      join.SetVolumeCreationMode(1);
      SetNonManifoldAllowed(&join, 2);
    });
    EXPECT_EQ(joined->GetNbCells(3), 4);
  }
}

// At either end of its walls it lies as far from the others.
TEST_F(JoinOfSolids, ABlockThatLeansBetweenOthersStaysWhole) {
  VyrListPtrVyrBody blocks;
  for (const VyrMathPoint& corner : {VyrMathPoint(0, 0, 0), {100, 0, 0}, {100, 100, 0}}) {
    blocks.Append(Keep(MakeFreeShells(MakeBox(*factory_, corner, 100, 100, 100))));
  }
  const VyrMathTransformation lean(-2e-4, VyrMathLine(VyrMathPoint(50, 150, 50), VyrMathVector(0, 1, 0)));
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 100, 0}, 100, 100, 100)));
  blocks.Append(Keep(MakeMoved(block, lean)));
  const VyrBody* const joined = Join(blocks, 0.05, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
  EXPECT_EQ(joined->GetNbCells(3), 4);
}

// Exact blocks that have slipped into each other, or along the wall between them, would cross by themselves.
TEST_F(JoinOfSolids, SlippedBlocksHoldTogether) {
  for (const VyrMathPoint& second : {VyrMathPoint(9.996, 0.003, 0.003), VyrMathPoint(10, 0.003, 0.003)}) {
    SCOPED_TRACE(second.GetX());
    VyrListPtrVyrBody sheets = TakeApart(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
    sheets.Append(TakeApart(Keep(MakeBox(*factory_, second, 10, 10, 10))));
    const VyrBody* const joined = Join(sheets, 0.02, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 2);
    EXPECT_EQ(joined->GetNbCells(1), 12 + 8);
  }
}

// The middle of the ball's halves has sunk into the cup by the gap, where nothing tells that it is no hollow.
TEST_F(JoinOfSolids, ABallInItsCupIsNoHollow) {
  VyrBody* const cup = Trim(Keep(MakeFreeShells(MakeBox(*factory_, {-8, -8, -8}, 16, 16, 8))),
                            Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 6))), NEGATIVE_POSITIVE_SIDE);
  VyrBody* const ball = Keep(MakeSphere(*factory_, VyrMathAxis({0, 0.02, -0.02}), 6));
  const VyrMathTransformation lean(0.8, VyrMathLine(VyrMathPoint(), VyrMathVector(1, 0, 0)));
  VyrListPtrVyrBody sheets;
  for (VyrBody* const part : {cup, ball}) sheets.Append(TakeApart(Keep(MakeMoved(part, lean))));
  const std::unique_ptr<VyrHybAssemble> join =
      MakeJoin(sheets, 0.1, [](VyrHybAssemble& one) { one.SetVolumeCreationMode(1); });
  join->Run();
  const VyrBody* const joined = Keep(join->GetResult());
  EXPECT_EQ(joined->GetNbCells(3), 2);
  EXPECT_NEAR(MeasureVolume(joined), MeasureVolume(cup) + MeasureVolume(ball), 0.01);
}

// Near the line along which a round hole touches the side of its plate, the border of the lid has two vertices, which
// only short edges bring together.
TEST_F(JoinOfSolids, AHoleThatTouchesTheSideOfItsPlate) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-10, -10, 0}, 100, 20, 5)));
  VyrBody* const pin =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({0, 5, -5}, {0, 0, 1}), 5, 15)));
  VyrBody* const plate = Trim(block, pin, NEGATIVE_POSITIVE_SIDE);
  for (const double way : {108, 133}) {
    VyrBody* const joined =
        Join(TakeApartAndSlip(plate, 0.004, way), 0.02, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 1);
    EXPECT_NEAR(std::abs(MeasureVolume(joined)), MeasureVolume(plate), 30);
  }
}

// A hollow that touches the wall around it along a line is no solid of its own.
TEST_F(JoinOfSolids, HollowsMayTouchTheWallAroundThem) {
  const struct {
    const char* name;
    VyrBody *solid, *hollow;
    int solids;
  } rows[] = {{"a ball in a pin as high as wide", MakeCylinder(*factory_, VyrMathAxis(), 10, 20),
               MakeSphere(*factory_, VyrMathAxis({0, 0, 10}), 10), 2},
              {"a pin between the walls of a box", MakeBox(*factory_, {-5, -5, -5}, 10, 10, 10),
               MakeCylinder(*factory_, VyrMathAxis(), 5, 4), 1}};
  for (const auto& row : rows) {
    const double volume = MeasureVolume(row.solid) - MeasureVolume(row.hollow);
    VyrTopData data;
    const std::unique_ptr<VyrHybTrim> trim(VyrCreateTopTrimShell(factory_, &data, Keep(MakeFreeShells(row.solid)),
                                                                 Keep(MakeFreeShells(row.hollow)),
                                                                 NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    trim->Run();
    VyrBody* const whole = Keep(trim->GetResult());
    for (const VyrListPtrVyrBody& inputs : {VyrListPtrVyrBody{whole}, TakeApart(whole)}) {
      SCOPED_TRACE(std::string(row.name) + " of " + std::to_string(inputs.Size()));
      VyrBody* const joined = Join(inputs, 0.001, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
      EXPECT_EQ(joined->GetNbCells(3), row.solids);
      EXPECT_NEAR(MeasureVolume(joined), volume, 1e-3 * volume);
    }
  }
}

// A pin between the walls of a box, moved by less than the tolerance of the join, reaches out of the box.
TEST_F(JoinOfSolids, HollowsMayReachIntoTheWallByAGap) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {-5, -5, -5}, 10, 10, 10)));
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 5, 4)));
  VyrBody* const whole = Trim(box, pin, NEGATIVE_POSITIVE_SIDE);
  for (const double slip : {0.0005, -0.004}) {
    SCOPED_TRACE(slip);
    VyrListPtrVyrBody sheets = TakeApart(whole);
    for (VyrBody*& sheet : sheets) {
      if (!VyrAs<VyrCylinder>(VyrCellsOf<VyrFace>(sheet)[1]->GetSurface())) continue;
      sheet = Keep(MakeMoved(sheet, VyrMathTransformation({}, {slip, slip / 2, 0})));
    }
    VyrBody* const joined = Join(sheets, 0.02, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 1);
    EXPECT_NEAR(MeasureVolume(joined), 1000 - 100 * VyrPI, 0.1);
  }
}

// A conical notch in the rim of a round tower of 16 m. Both halves of the cone lie on one surface, each on its copy.
TEST_F(JoinOfSolids, CopiesOfOneSurfaceAreKnownAsThat) {
  const double size = 16000;
  const VyrMathAxis beside({0, -size, 0}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1});
  VyrBody* const tower = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), size, size)));
  VyrBody* const tip = Keep(MakeFreeShells(MakeCone(*factory_, beside, size / 2, size / 2)));
  VyrBody* const cut = Trim(tower, tip, NEGATIVE_POSITIVE_SIDE);
  for (const double way : {4, 18}) {
    VyrListPtrVyrBody sheets;
    for (VyrBody* const sheet : TakeApart(cut)) {
      const VyrSurface* const surface = VyrCellsOf<VyrFace>(sheet)[1]->GetSurface();
      const double k = way * (VyrAs<VyrCylinder>(surface) ? 1 : VyrAs<VyrCone>(surface) ? 2 : 3);
      const VyrMathVector slip =
          VyrMathVector(std::sin(k), std::sin(2 * k), std::sin(3 * k)) * (way == 4 ? 0.002 : 0.0015);
      sheets.Append(Keep(MakeMoved(sheet, VyrMathTransformation({}, slip))));
    }
    EXPECT_EQ(Join(sheets, 0.008)->GetNbCells(2), 6) << way;
  }
}

// From above and below the hole, the way to the middle of each face leads through an edge of the ring, and its gap.
TEST_F(JoinOfSolids, NoLookSlipsThroughTheirGaps) {
  const VyrListPtrVyrBody sheets = TakeApartAndSlip(Keep(MakeTorus(*factory_, VyrMathAxis(), 10, 5)), 0.004, 9);
  VyrListPtrVyrDomain shells;
  VyrBody* const joined = Join(sheets, 0.02, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
  joined->GetAllDomains(shells, 2, 2);
  const VyrMatterLocator locator({static_cast<VyrShell*>(shells[1])});
  EXPECT_EQ(locator.LookFrom({0, 0, -5}), 1);
  EXPECT_EQ(locator.LookFrom({0, 0, 5}), 1);
  EXPECT_EQ(locator.LookFrom({10, 0, 1}), -1);
}

// From a notch at the level of its floor the way to the middle of that leads below the notch's wall, and meets the next
// one from behind.
TEST_F(JoinOfSolids, NoLookSlipsBelowTheirWalls) {
  VyrBody* solid = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 20, 20)));
  for (VyrBody* const tool : {MakeCylinder(*factory_, VyrMathAxis::FromNormal({20, 5, -5}, {0, 0, 1}), 4, 30),
                              MakeCone(*factory_, VyrMathAxis::FromNormal({10, 10, 0}, {0, 0, 1}), 7, 12)}) {
    solid = Trim(solid, Keep(MakeFreeShells(tool)), NEGATIVE_POSITIVE_SIDE);
  }
  std::vector<VyrMathVector> shifts;
  for (int i = 1; i <= solid->GetNbCells(2); ++i) {
    const double k = 10 * i;
    shifts.push_back(VyrMathVector(std::sin(k), std::sin(2 * k), std::sin(3 * k)) * 0.004);
  }
  VyrListPtrVyrDomain shells;
  Keep(JoinShiftedFaces(solid, shifts))->GetAllDomains(shells, 2, 2);
  const VyrMatterLocator locator({static_cast<VyrShell*>(shells[1])});
  EXPECT_EQ(locator.LookFrom({18, 5, 0}), locator.LookFrom({18, 5, 10}));
}

// A ring cuts a block a hundredth before its end, which leaves edges shorter than the tolerance of the join.
TEST_F(JoinOfSolids, ShortEdgesBesideACornerClose) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 5, 30, 10)));
  VyrBody* const ring =
      Keep(MakeFreeShells(MakeTorus(*factory_, VyrMathAxis::FromNormal({2.5, 5, -10}, {0, 1, 0}), 10, 5)));
  VyrBody* const cut = Trim(block, ring, NEGATIVE_POSITIVE_SIDE);
  for (const double way : {2, 6, 9, 10}) {
    VyrBody* const joined =
        Join(TakeApartAndSlip(cut, 0.008, way), 0.04, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    EXPECT_EQ(joined->GetNbCells(3), 1) << way;
  }
}

// Older models went other ways to the same shape.
TEST_F(JoinOfSolids, OlderLevelsCloseThemToo) {
  for (const short level : {7999, 8005, 8060}) {
    SCOPED_TRACE(level);
    configuration_->SetLevel(level);
    VyrBody* const solid = Keep(MakeCylinder(*factory_, VyrMathAxis(), 10, 20));
    for (VyrListPtrVyrBody sheets : {TakeApart(solid), KeepAll(MakeGridOfSheets(*factory_, 3, 10, 0.005))}) {
      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
      VyrTopData data(configuration_.get(), journal.get());
      const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory_, &data, &sheets));
      journal_ = journal;
      join->SetTolerance(0.01);
      const VyrBody* const joined = RunJoin(*join, sheets);
      ASSERT_TRUE(joined);
      EXPECT_EQ(Count(joined), sheets.Size() == 9 ? (Counts{1, 9, 24, 16}) : Count(solid));
    }
  }
}

}  // namespace
