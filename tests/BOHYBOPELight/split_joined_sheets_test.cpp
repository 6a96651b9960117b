#include "HybridFactories.h"
#include "JoinedSheetsTest.h"
#include "SplitFactories.h"
#include "TrimFactories.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "WavySheets.h"

namespace {
class SplitsOfJoinedSheets : public JoinedSheetsTest {
protected:
  // What only touches the panel cuts nothing off, or is refused for that.
  void CheckStaysWhole(VyrBody* panel, VyrBody* cutter) {
    try {
      EXPECT_FALSE(SplitShell(panel, cutter, -1));
      EXPECT_NEAR(MeasureArea(SplitShell(panel, cutter, 1)), MeasureArea(panel), 0.003);
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550");
    }
  }
};
}  // namespace

// The common edge runs on the sheet that was joined first, beside the other one.
TEST_F(SplitsOfJoinedSheets, CrossTheGapOfAJoinedCorner) {
  VyrBody* const floor = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const side = Keep(MakeSheet(*factory_, {10, 0, 0.05}, {0, 0, 10}, {0, 10, 0}));
  VyrBody* const across = Keep(MakeSheet(*factory_, {-5, 4, -5}, {20, 0, 0}, {0, 0, 20}));
  for (const bool isFloorFirst : {true, false}) {
    SCOPED_TRACE(isFloorFirst);
    VyrListPtrVyrBody sheets{isFloorFirst ? floor : side, isFloorFirst ? side : floor};
    VyrBody* const corner = Join(sheets);
    for (const auto& [kept, area] : {std::pair(-1, 80.0), {1, 120.0}}) {
      const VyrBody* const result = SplitShell(corner, across, kept);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), area, 1e-6);
    }
  }
}

// As the middle plane of two mirrored halves does. The sheets may overlap there, one may lie higher, and the plane may
// come out of the gap on its way or follow it only up to a corner.
TEST_F(SplitsOfJoinedSheets, PartAlongTheirGap) {
  for (const double gap : {0.03, -0.03}) {
    for (const auto& [step, slant, reach] :
         {std::tuple(0.0, 0.0, 10.0), {0.0, 0.06, 10.0}, {0.02, -0.04, 10.0}, {0.02, 0.0, 5.0}}) {
      for (const double ratio : {0.0, 0.1, 0.5, 1.0}) {
        SCOPED_TRACE(testing::Message() << gap << ", " << step << ", " << slant << ", " << reach << ", " << ratio);
        VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                                 Keep(MakeSheet(*factory_, {10 + gap, 0, step}, {10, 0, 0}, {0, reach, 0}))};
        VyrBody* const joined = Join(sheets);
        VyrBody* const cutter = Keep(MakeSheet(*factory_, {10 + ratio * gap, -5, -5}, {slant, 20, 0}, {0, 0, 20}));
        for (const auto& [side, area] : {std::pair(-1, 10 * reach), {1, 100.0}}) {
          const VyrBody* const result = SplitShell(joined, cutter, side);
          ASSERT_TRUE(result);
          EXPECT_NEAR(MeasureArea(result), area, 0.7);
        }
      }
    }
  }
}

// It reaches in by less than the gap there.
TEST_F(SplitsOfJoinedSheets, StayWholeWhereAPlaneOnlyTouchesTheirEdge) {
  VyrBody* const joined = Keep(JoinShiftedFaces(Keep(MakeBox(*factory_, {0, 0, 0}, 20, 10, 10))));
  for (const double slope : {-2.9, -3.8, -5.0}) {
    const VyrMathVector way(1, slope, 0);
    VyrBody* const plane = Keep(MakeSheet(*factory_, VyrMathPoint(0, 0, -5) - way * 10, way * 20, kZ * 20));
    for (const int side : {-1, 1}) EXPECT_THROW(SplitShell(joined, plane, side), VyrTopOpInError) << slope;
  }
}

// A round side leaves the wall with its own tangent, and stands a trifle before it where they meet, not quite upright.
TEST_F(SplitsOfJoinedSheets, TellTheSideOfWhatLeavesTheCutterSlowly) {
  VyrBody* const wall = Keep(MakeSheet(*factory_, {0, 4, 0}, {6, 0, 0}, {0, 0, 10}));
  VyrCylinder* const round = factory_->CreateCylinder(AxisAt({6, 1.4e-4, 0}, kX, {0, 1, 1e-6}), 4, 0, kPi / 2, 0, 10);
  VyrListPtrVyrBody sheets{wall, Keep(MakeSurfaceBody(*factory_, round))};
  VyrBody *const shell = Join(sheets, 0.01), *const plane =
                                                 Keep(MakeSheet(*factory_, {-20, 4, -20}, {0, 0, 40}, {40, 0, 0}));
  EXPECT_NEAR(MeasureArea(SplitShell(shell, plane, -1)), 60, 0.1);
  EXPECT_NEAR(MeasureArea(SplitShell(shell, plane, 1)), 60 + 20 * kPi, 0.1);
}

// Both halves of its wall have slipped, and the lid is the nearest face of none of the ring.
TEST_F(SplitsOfJoinedSheets, PartAPinByARingBesideItsRim) {
  constexpr double kRadius = 8, kLength = 5.6, kNear = 0.034;
  VyrBody* const pin = Keep(JoinShiftedFaces(
      Keep(MakeFreeShells(MakeCylinder(*factory_, {}, kRadius, kLength))),
      {{-0.01, -0.001, 0.01}, {-0.007, -0.014, 0.005}, {0.004, -0.01, 0.01}, {0.013, 0.002, 0.008}}, 0.12));
  const VyrMathAxis axis({0, 0, kNear}, kX, kY);
  for (const double start : {3.9, 0.4}) {
    SCOPED_TRACE(start);
    VyrBody* const ring = Keep(MakeArcs(*factory_, axis, kRadius, start, start + 2 * kPi, 2));
    CheckParts(pin, ring, MeasureArea(pin), 0.5);
  }
}

// The pin stands on the lid of the other one, or ends in the gap around that.
TEST_F(SplitsOfJoinedSheets, PartALidInWhoseGapAPinEnds) {
  constexpr double kRadius = 3, kApart = 5;
  VyrBody* const pin = Keep(MakeCylinder(*factory_, VyrMathAxis(), kRadius, 5));
  std::vector<VyrMathVector> shifts;
  for (VyrFace* const face : CellsOf<VyrFace>(pin))
    shifts.push_back(kZ * (face->GetSurface()->IsATypeOf(VyrPlane::kTypeId) ? 0.0013 : -0.0016));
  VyrBody* const joined = Keep(JoinShiftedFaces(pin, shifts));
  VyrBody* const other = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({kApart, 0, 5}), kRadius, 5)));
  const double common = 2 * kRadius * kRadius * std::acos(kApart / 2 / kRadius) -
                        kApart / 2 * std::sqrt(4 * kRadius * kRadius - kApart * kApart);
  CheckHole(joined, other, common, 0.03);
}

// The plane holds a wall of the notch or its inner edge, more or less.
TEST_F(SplitsOfJoinedSheets, PartAnAngleAlongItsOwnWalls) {
  VyrBody *const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 10, 10))),
                 *const notch = Keep(MakeFreeShells(MakeBox(*factory_, {10, 5, -5}, 15, 10, 20)));
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, NewData(), box, notch, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  VyrBody* const angle = Run(*trim, {box, notch});
  const struct {
    std::vector<VyrMathVector> shifts;  // in tenths of the resolution
    VyrMathVector way;
    double areas[2];
  } cases[] = {
      {{{-15, -4, 0},
        {0, 0, -15},
        {-11, -6, -11},
        {-15, -8, 11},
        {-2, -11, -8},
        {-11, -12, -3},
        {-5, 0, -10},
        {-6, 11, -4}},
       kY,
       {350, 500}},
      {{{-10, -13, -14}, {5, -1, -9}, {7, 13, -2}, {-12, 0, -8}, {-15, 12, 0}, {10, 13, -12}, {11, 12, 7}, {6, -12, 1}},
       kY,
       {350, 500}},
      {{{1, 8, 11}, {14, 6, 4}, {-5, 10, -13}, {9, -3, -11}, {-9, 8, 13}, {13, 7, 10}, {-14, 0, 10}, {-9, 3, -1}},
       kX * 0.6 - kY * 0.8,
       {500, 400}},
      // One sheet lies exactly the resolution beside the plane: a border of the wall, the wall itself; or the wall is
      // clear of the plane, and its border with hardly a gap is not.
      {{{10, 5, 2}, {10, -1, -14}, {-4, 8, 3}, {7, 1, -1}, {10, 0, -7}, {11, -1, 7}, {-5, 3, -11}, {12, -7, -6}},
       kY,
       {400, 500}},
      {{{6, -8, -13}, {-3, 4, 0}, {2, -12, -5}, {-5, -12, 7}, {4, 4, 10}, {-11, -10, 2}, {-13, -10, -11}, {-1, 13, 10}},
       kX,
       {600, 300}},
      {{{6, -1, -6}, {5, 9, 0}, {-10, -15, -9}, {-13, -1, 8}, {-12, -5, -6}, {2, 3, 14}, {5, -1, -2}, {12, -1, -14}},
       kY,
       {400, 500}},
      // The section has several wires that end at the inner edge, or passes a corner there, just inside a sheet or not.
      {{{-8, -10, 12},
        {-7, -13, -11},
        {-15, 1, -6},
        {8, -6, -7},
        {-11, 6, -4},
        {-4, -8, 15},
        {14, 9, -7},
        {-14, -9, 11}},
       kX * 0.6 - kY * 0.8,
       {500, 400}},
      {{{-11, 0, 12}, {1, 2, 2}, {12, -11, -5}, {-7, -11, 14}, {-11, 7, -2}, {8, 7, 5}, {14, 14, -5}, {12, -4, 1}},
       kX * 0.6 - kY * 0.8,
       {500, 400}},
      {{{-9, 0, 4}, {10, -8, -13}, {-7, 12, 6}, {3, 6, -3}, {11, -6, -13}, {-12, 2, -5}, {14, 5, 14}, {-3, 5, 3}},
       kX * 0.6 - kY * 0.8,
       {500, 400}},
      // The section passes the inner edge beside the ends of the joint there.
      {{{-15, 3, 10}, {-2, -5, -13}, {14, 1, -6}, {3, -6, -7}, {2, -14, 3}, {-11, 11, -5}, {12, 0, -6}, {8, 4, -7}},
       kX * 0.6 - kY * 0.8,
       {500, 400}},
      {{{-13, -2, -11}, {-2, -3, -5}, {-8, 4, -12}, {-4, 10, -11}, {-10, -11, 5}, {8, -7, 3}, {12, 5, -2}, {-13, 1, 3}},
       kX * 0.6 - kY * 0.8,
       {500, 400}},
      // Two sheets end clear of the plane on the side of the wall that they hold.
      {{{10, -12, -4},
        {-5, -10, 3},
        {4, -9, 9},
        {-10, -12, -7},
        {0, 6, 0},
        {-13, -10, -14},
        {-6, -14, 11},
        {0, 13, 13}},
       kX,
       {600, 300}}};
  for (auto [shifts, way, areas] : cases) {
    SCOPED_TRACE(shifts[0].GetX());
    for (VyrMathVector& shift : shifts) shift = shift * 1e-4;
    VyrBody* const joined = Keep(JoinShiftedFaces(angle, shifts));
    VyrBody* const plane = Keep(MakeSheet(*factory_, VyrMathPoint(10, 5, -50) - way * 50, way * 100, kZ * 100));
    const VyrHybSelectionMode sides[] = {POSITIVE_POSITIVE_SIDE_NO_CONFUSION, NEGATIVE_POSITIVE_SIDE_NO_CONFUSION};
    for (const int k : {0, 1}) {
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(factory_, NewData(), joined, plane, sides[k], NO_EXTRAPOLATION));
      const VyrBody* const part = Run(*split, {joined, plane});
      ASSERT_TRUE(part);
      EXPECT_NEAR(MeasureArea(part), areas[k], 0.1);
    }
    const std::unique_ptr<VyrHybIntersect> meets(VyrCreateTopIntersect(factory_, NewData(), joined, plane));
    VyrBody* const section = Run(*meets, {joined, plane});
    const std::unique_ptr<VyrHybDisconnect> parts(VyrCreateTopDisconnectShell(factory_, NewData(), joined, section));
    EXPECT_EQ(FindFaults(Run(*parts, {joined, section})), "");
  }
}

// A tool shares an edge with the block, of whose walls there one lies just inside it and the other one just outside. Or
// a plane passes through an edge at a slant: it meets one of its walls a little beside the joint, and not the joint
// itself.
TEST_F(SplitsOfJoinedSheets, PartABlockAtOneOfItsEdges) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 10, 15, 10)));
  VyrBody* const tool = Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 5, 15, 5)));
  VyrBody* const plane = Keep(MakeSheet(*factory_, {-5, -4, -20}, kX * 20, kY * 8 + kZ * 40));
  const struct {
    std::vector<VyrMathVector> shifts;  // in tenths of the resolution
    VyrBody* cutter;
    double areas[2];
  } cases[] = {
      {{{14, 5, 11}, {-14, -13, 1}, {-12, -8, -1}, {-12, 9, 5}, {6, -5, 1}, {8, 15, 2}}, tool, {75, 700}},
      {{{22, 10, 17}, {13, 29, 14}, {16, 24, 14}, {10, -13, -26}, {14, 22, 12}, {-1, -13, -9}}, plane, {140, 660}},
      {{{-12, -2, -15}, {16, 26, -18}, {23, 16, 11}, {-11, 4, -28}, {3, 14, -17}, {-19, 16, 20}}, plane, {140, 660}}};
  for (auto [shifts, cutter, areas] : cases) {
    SCOPED_TRACE(shifts[0].GetX());
    for (VyrMathVector& shift : shifts) shift = shift * 1e-4;
    VyrBody* const joined = Keep(JoinShiftedFaces(block, shifts));
    const VyrHybSelectionMode sides[] = {POSITIVE_POSITIVE_SIDE_NO_CONFUSION, NEGATIVE_POSITIVE_SIDE_NO_CONFUSION};
    for (const int k : {0, 1}) {
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(factory_, NewData(), joined, cutter, sides[k], NO_EXTRAPOLATION));
      const VyrBody* const part = Run(*split, {joined, cutter});
      ASSERT_TRUE(part);
      EXPECT_NEAR(MeasureArea(part), areas[k], 0.2);
    }
  }
}

// The plane holds a wall of each block. The section leads on to a corner that nothing has reached yet, or through the
// joint in their common top between two corners where it branches, or through two joints that meet beside a wall clear
// of the plane.
TEST_F(SplitsOfJoinedSheets, PartTwoBlocksWhereTheyMeet) {
  VyrBody *const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 20, 10))),
                 *const block = Keep(MakeFreeShells(MakeBox(*factory_, {10, 5, -5}, 5, 10, 15)));
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, NewData(), box, block, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  VyrBody* const both = Run(*trim, {box, block});
  VyrBody* const plane = Keep(MakeSheet(*factory_, {10, -5, -10}, kY * 30, kZ * 30));
  const struct {
    std::vector<VyrMathVector> shifts;  // in tenths of the resolution
    double areas[2];
  } cases[] = {{{{-11, 0, 12},
                 {1, 2, 2},
                 {12, -11, -5},
                 {-7, -11, 14},
                 {-11, 7, -2},
                 {8, 7, 5},
                 {14, 14, -5},
                 {12, -4, 1},
                 {12, 0, 13},
                 {1, -13, -8},
                 {7, -10, 8},
                 {1, 2, -7},
                 {11, -5, 15}},
                {450, 800}},
               {{{-7, 1, 6},
                 {9, 1, 7},
                 {0, -11, -14},
                 {-12, 4, -10},
                 {-12, 1, -7},
                 {6, -8, -12},
                 {-3, 5, 8},
                 {8, -3, -7},
                 {0, 13, 13},
                 {11, 7, 8},
                 {15, -4, -9},
                 {-14, 7, 12},
                 {6, -12, -3}},
                {450, 800}},
               {{{-12, -6, 6},
                 {13, 11, -13},
                 {-3, -4, 3},
                 {-13, 3, 10},
                 {-3, -14, 0},
                 {-14, 7, -4},
                 {-7, -6, 11},
                 {9, 3, -1},
                 {15, -1, -11},
                 {5, -8, 11},
                 {14, -12, 13},
                 {-5, 2, 1},
                 {-4, -9, -8}},
                {400, 900}}};
  for (auto [shifts, areas] : cases) {
    for (VyrMathVector& shift : shifts) shift = shift * 1e-4;
    VyrBody* const joined = Keep(JoinShiftedFaces(both, shifts));
    for (const auto& [side, area] :
         {std::pair(POSITIVE_POSITIVE_SIDE_NO_CONFUSION, areas[0]), {NEGATIVE_POSITIVE_SIDE_NO_CONFUSION, areas[1]}}) {
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(factory_, NewData(), joined, plane, side, NO_EXTRAPOLATION));
      const VyrBody* const part = Run(*split, {joined, plane});
      ASSERT_TRUE(part);
      EXPECT_NEAR(MeasureArea(part), area, 0.1);
    }
  }
}

// A block that stands on a wall by less than the gap parts that, though its end is level with the joint above. And a
// plane that leaves a wall at a flat angle leaves a strip of that, no farther from it than the gap, on one side.
TEST_F(SplitsOfJoinedSheets, PartAWallWithinItsGap) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 20, 10)));
  const VyrMathVector way(0.0321, 1, 0);
  const double cutOff = 20 * 0.0321, strip = 10 * 0.0013 / 0.0321;
  const struct {
    std::vector<VyrMathVector> shifts;  // in tenths of the resolution
    VyrBody* tool;
    double areas[2];
  } cases[] = {{{{-5, 14, -11}, {-12, 10, 6}, {-11, -11, 5}, {-14, 7, -12}, {2, -9, 4}, {14, 5, -1}},
                Keep(MakeFreeShells(MakeBox(*factory_, {10, 2.5, -5}, 15, 5, 15))),
                {50, 950}},
               {{{-9, -3, 9}, {-8, -20, 3}, {13, -10, 1}, {7, -6, -1}, {1, -4, 3}, {12, 10, 12}},
                Keep(MakeSheet(*factory_, VyrMathPoint(0, 0, -5) - way * 10, way * 40, kZ * 20)),
                {800 - 30 * cutOff + strip, 200 + 30 * cutOff - strip}}};
  for (auto [shifts, tool, areas] : cases) {
    SCOPED_TRACE(areas[0]);
    for (VyrMathVector& shift : shifts) shift = shift * 1e-4;
    VyrBody* const joined = Keep(JoinShiftedFaces(box, shifts));
    const VyrHybSelectionMode sides[] = {POSITIVE_POSITIVE_SIDE_NO_CONFUSION, NEGATIVE_POSITIVE_SIDE_NO_CONFUSION};
    for (const int k : {0, 1}) {
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(factory_, NewData(), joined, tool, sides[k], NO_EXTRAPOLATION));
      const VyrBody* const part = Run(*split, {joined, tool});
      ASSERT_TRUE(part);
      EXPECT_NEAR(MeasureArea(part), areas[k], 0.1);
    }
  }
}

// The plane crosses a wall at a flat angle near its end, and one of its sheets farther on than the other one: between
// these places it lies within the resolution of both.
TEST_F(SplitsOfJoinedSheets, PartAWallAtAFlatAngle) {
  const struct { double aside, end; } cases[] = {{-0.001764, 0.1}, {-0.001764, 0.03}, {0.0015, 0.2}};
  for (const auto& [aside, end] : cases) {
    SCOPED_TRACE(end);
    VyrBody* const wall = Join({Keep(MakeSheet(*factory_, {0, aside, -0.0026}, kX * 100, kZ * 50)),
                                Keep(MakeSheet(*factory_, {0.0024, 0, -50}, kX * 100, kZ * 50))},
                               0.014);
    const VyrMathVector way(1, 0.02, 0);
    VyrBody* const plane =
        Keep(MakeSheet(*factory_, VyrMathPoint(100 - end, 0, -100) - way * 300, way * 600, kZ * 200));
    CheckParts(wall, plane, 10000, 0.01);
  }
}

// The strip between the cut and the joint is so narrow that all of it lies on the plane. What goes on behind it does
// not.
TEST_F(SplitsOfJoinedSheets, PartAWallAtAFlatAngleBesideItsJoint) {
  for (const double gap : {0.0, 0.0005}) {
    VyrBody* const wall = Join({Keep(MakeSheet(*factory_, {-100 - gap, 0, 0}, kX * 100, kZ * 50)),
                                Keep(MakeSheet(*factory_, VyrMathO, kX * 100, kZ * 50))});
    for (const auto& [slope, beside] : {std::pair(0.1, 0.003), {0.1, -0.008}, {0.03, 0.02}, {0.01, -0.05}}) {
      SCOPED_TRACE(testing::Message() << gap << ", " << beside);
      const VyrMathVector way(1, slope, 0);
      VyrBody* const plane = Keep(MakeSheet(*factory_, VyrMathPoint(beside, 0, -100) - way * 300, way * 600, kZ * 200));
      CheckParts(wall, plane, 10000, 0.03);
    }
  }
}

// Over a step a line seen from above comes to the one sheet a little farther along their common edge than it has left
// the other one: that is one place.
TEST_F(SplitsOfJoinedSheets, PartAlongALineProjectedOverAStep) {
  for (const double aside : {-0.002, 0.002}) {
    SCOPED_TRACE(aside);
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 2}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {aside, 10, 0.03}, {10, 0, 2}, {0, 10, 0}))};
    VyrBody* const joined = Join(sheets);
    VyrBody* const line = Keep(MakePolyline(*factory_, {{2, -1, 5}, {8, 21, 5}}));
    VyrBody* const cut = ProjectDown(line, joined);
    CheckParts(joined, cut, 200 * std::hypot(1, 0.2), 0.01);
    EXPECT_EQ(CellsOf<VyrVertex>(SplitShell(joined, cut, 1)).Size(), 6);
  }
}

// The seams of the cylinder pass through the gap between the sheets, or beside it.
TEST_F(SplitsOfJoinedSheets, CrossTheGapOfJoinedSheetsAtASeam) {
  VyrBody* const left = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const right = Keep(MakeSheet(*factory_, {10.05, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrListPtrVyrBody sheets{left, right};
  VyrBody* const joined = Join(sheets);
  for (const double seam : {-1.6, -1.58, -1.56, 1.56, 1.58, 1.6}) {
    SCOPED_TRACE(seam);
    const VyrMathVector x(std::cos(seam), std::sin(seam), 0), y(-std::sin(seam), std::cos(seam), 0);
    VyrBody* const round = Keep(Cylinder(AxisAt({10, 5, -5}, x, y), 2, 10)(*factory_));
    const VyrBody* const result = SplitShell(joined, round, -1);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureArea(result), 4 * kPi - 0.2, 1e-3);
  }
}

// The section passes the round joint a little before both of its ends there.
TEST_F(SplitsOfJoinedSheets, ArePartedBetweenTwoPlacesOfARoundJoint) {
  constexpr double kGap = 0.03, kRadius = 30;
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, -20, 0}, kX * 20, kY * 40));
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, AxisAt({-kRadius, 0, -5}, kY, -kX), kRadius, 10)));
  VyrBody* const moved = Keep(MakeMoved(SplitShell(sheet, pin, 1), VyrMathTransformation({}, kX * kGap)));
  VyrBody* const joined = Keep(JoinSheets({SplitShell(sheet, pin, -1), moved}, 2 * kGap));
  VyrBody* const wall = Keep(JoinSheets({Keep(MakeSheet(*factory_, {-0.5, -30, 0.01}, kY * 60, kZ * 5)),
                                         Keep(MakeSheet(*factory_, {-0.505, -30, -0.01}, kY * 60, kZ * -5))},
                                        2 * kGap));
  CheckParts(joined, wall, MeasureArea(joined), 1e-4);
}

// Free-form surfaces end with their sheets, so that nothing meets the cutter in the gap.
TEST_F(SplitsOfJoinedSheets, PartAlongTheGapOfFreeFormSheets) {
  for (const double gap : {0.01, 0.05}) {
    VyrListPtrVyrBody sheets = MakeWavySheets(*factory_, 2, 10, gap);
    for (VyrBody* const sheet : sheets) Keep(sheet);
    VyrBody* const panel = Join(sheets);
    VyrBody* const cutter = Keep(MakeSheet(*factory_, {-5, 10 + gap / 2, -20}, kX * 40, kZ * 40));
    const double half = MeasureArea(panel) / 2;
    for (const int side : {-1, 1}) {
      const VyrBody* const result = SplitShell(panel, cutter, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), half, 1);
    }
  }
}

// The wall passes the end of the joint, so close that the strip up to there lies on it.
TEST_F(SplitsOfJoinedSheets, PartAtTheEndOfATightJointAtAFlatAngle) {
  for (const auto& [gap, slope] : {std::pair(7e-5, 0.002), {2e-4, 0.01}}) {
    SCOPED_TRACE(gap);
    VyrBody* const panel = Join({Keep(MakeSheet(*factory_, {gap - 100, 0, 0}, kX * 100, kY * 50)),
                                 Keep(MakeSheet(*factory_, VyrMathO, kX * 100, kY * 50))});
    const VyrMathVector way(slope, 1, 0);
    VyrBody* const wall = Keep(MakeSheet(*factory_, VyrMathPoint(0, 0, -10) - way * 100, way * 200, kZ * 20));
    CheckHole(panel, wall, 5000 - 1250 * slope, 0.1);
  }
}

// The seam of the pin lies in the middle of what it cuts off.
TEST_F(SplitsOfJoinedSheets, LoseNoSliverBesideTheirBorder) {
  constexpr double kRadius = 20;
  VyrBody* const sheet = Keep(MakePartOfDome(*factory_, 100, 60, {0, 0, 0}, {100, 60, 0}));
  for (const auto& [width, isPiece] : {std::pair(0.0012, false), {0.0018, false}, {0.003, true}}) {
    SCOPED_TRACE(width);
    VyrBody* const pin = Keep(Cylinder(AxisAt({43, width - kRadius, -5}, kY, -kX), kRadius, 50)(*factory_));
    EXPECT_EQ(SplitShell(sheet, pin, -1) != nullptr, isPiece);
    EXPECT_NEAR(MeasureArea(SplitShell(sheet, pin, 1)), MeasureArea(sheet), 0.01);
  }
}

// An earlier cut has left a narrow tip of one sheet along the joint. What the pin cuts off there is lower than the gap.
TEST_F(SplitsOfJoinedSheets, StayWholeWhereAPinTouchesATipAtTheirJoint) {
  constexpr double kSlope = 0.01;
  const struct {
    double overlap, radius, beside;
  } cases[] = {
      {0.0031, 6.4, -0.0005}, {0.0031, 6.4, 0.0005}, {0.0031, 4, -0.001}, {0.004, 4, 0.001}, {0.006, 6.4, 0.0005}};
  for (const auto& [overlap, radius, beside] : cases) {
    SCOPED_TRACE(overlap + beside);
    VyrBody* const panel = Join({Keep(MakeSheet(*factory_, {-10, -10, 0}, kX * 20, kY * 10)),
                                 Keep(MakeSheet(*factory_, {-10, -overlap, 0}, kX * 20, kY * 10))});
    VyrBody* const line = Keep(MakePolyline(*factory_, {{-15, -15 * kSlope, 5}, {15, 15 * kSlope, 5}}));
    VyrBody* const half = SplitShell(panel, ProjectDown(line, panel), -1);
    const VyrMathVector aside(-kSlope, -1, 0);
    const VyrMathAxis axis(VyrMathPoint(0, beside, -5) + aside * radius, aside, kZ ^ aside, kZ);
    CheckStaysWhole(half, Keep(MakeFreeShells(MakeCylinder(*factory_, axis, radius, 10))));
  }
}

// An outline has left a tip in the overlap of both sheets. It lies just inside a pin, or just outside of it.
TEST_F(SplitsOfJoinedSheets, AreCutByAPinOnOneSideOfATipInTheirOverlap) {
  constexpr double kSlope = 0.01, kRadius = 6.4214;
  VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, 60, 60, {-10, -10, 0}, {10, 0, 0})),
                               Keep(MakePartOfDome(*factory_, 60, 60, {-10, -0.0031, 0}, {10, 10, 0}))});
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-15, -15 * kSlope, 15}, {15, 15 * kSlope, 15}}));
  VyrBody* const half = SplitShell(panel, ProjectDown(line, panel), -1);
  const auto makePin = [&](int side) {
    const VyrMathVector aside(-kSlope, side, 0);
    const VyrMathAxis axis(VyrMathPoint(0, -0.0005, -15) + aside * kRadius, aside, kZ ^ aside, kZ);
    return Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 30)));
  };
  CheckParts(half, makePin(1), MeasureArea(half), 0.01);
  CheckStaysWhole(half, makePin(-1));
}

// An outline has crossed their joint at a flat angle, and left it on the far side of its gap. The next cut meets the
// joint between both places, or where the tip behind it is narrower than the resolution.
TEST_F(SplitsOfJoinedSheets, ArePartedAgainWhereAnOutlineHasCrossedTheirGap) {
  const Maker makeFlat = [](auto& factory) { return MakeSheet(factory, VyrMathO, kX * 20, kY * 10); };
  const Maker makeRound = [](auto& factory) { return MakePartOfDome(factory, 20, 20, VyrMathO, {20, 10, 0}); };
  const struct {
    Maker make;
    double gap, slope, place;  // in gaps behind the nearer sheet
  } cases[] = {{makeFlat, 0.03, 0.06, 0.5}, {makeRound, 0.03, 0.06, 0.5}, {makeRound, 0.01, 0.03, 1.05}};
  for (const auto& [make, gap, slope, place] : cases) {
    VyrBody* const sheet = Keep(make(*factory_));
    const VyrMathTransformation turn(VyrPI, VyrMathLine({10, 10 + gap / 2, 0}, VyrMathDirection(0, 0, 1)));
    VyrBody* const panel = Join({sheet, Keep(MakeMoved(sheet, turn))});
    VyrBody* const line = Keep(MakePolyline(*factory_, {{-5, 10 - 15 * slope, 50}, {25, 10 + 15 * slope, 50}}));
    for (const int side : {1, -1}) {
      SCOPED_TRACE(side);
      VyrBody* const half = SplitShell(panel, ProjectDown(line, panel), side);
      VyrBody* const wall = Keep(MakeSheet(*factory_, {10 + place * gap / slope, -10, -50}, kY * 40, kZ * 100));
      CheckParts(half, wall, MeasureArea(half), 0.01);
    }
  }
}

// There a short border along the joint has taken the place of its gap.
TEST_F(SplitsOfJoinedSheets, CarryTheOutlineThatHasPartedThem) {
  constexpr double kGap = 0.004;
  VyrBody* const panel = Join({Keep(MakeSheet(*factory_, VyrMathO, kX * 10, kY * 20)),
                               Keep(MakeSheet(*factory_, {10 + kGap, 0, 0}, kX * 10, kY * 20))});
  VyrBody* const outline = ProjectDown(Keep(MakePolyline(*factory_, {{9, 0, 5}, {11, 20, 5}})), panel);
  for (const int side : {1, -1}) {
    VyrTopLayDownWiresOnShell layDown(factory_, NewData(), nullptr, outline, SplitShell(panel, outline, side));
    layDown.Run();
    const VyrBody* const laid = Keep(layDown.GetResult());
    EXPECT_EQ(laid->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(laid), MeasureLength(outline), 0.001);
  }
}

// A tooth that reaches into the next sheet by less than the gap is wide is there all the same.
TEST_F(SplitsOfJoinedSheets, CarryOutlinesWithTeethBesideTheirGap) {
  constexpr double kGap = 0.03, kDeep = 0.016, kHigh = 0.06;
  VyrBody* const panel = Join({Keep(MakeSheet(*factory_, VyrMathO, kX * 10, kY * 20)),
                               Keep(MakeSheet(*factory_, {10 + kGap, 0, 0}, kX * 10, kY * 20))});
  VyrBody* const outline = Keep(MakePolyline(
      *factory_, {{15, 2, 5}, {10 + kHigh, 10, 5}, {10 - kDeep, 10.1, 5}, {10 + kHigh, 10.2, 5}, {15, 18, 5}}));
  double deepest = kGap;
  for (const VyrVertex* const corner : CellsOf<VyrVertex>(ProjectDown(outline, panel)))
    deepest = std::min(deepest, corner->GetMathPoint().GetX() - 10);
  EXPECT_NEAR(deepest, -kDeep, 1e-6);
}

// The outline crosses from one sheet to the others at a flat angle, and their corner lies on its way over the gap.
TEST_F(SplitsOfJoinedSheets, AreCutAlongOutlinesThatPassACornerInTheirGap) {
  constexpr double kGap = 0.03, kFar = 30;
  VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, 20, 20, VyrMathO, {10, 20, 0})),
                               Keep(MakePartOfDome(*factory_, 20, 20, {10 + kGap, 0, 0}, {20, 10, 0})),
                               Keep(MakePartOfDome(*factory_, 20, 20, {10 + kGap, 10, 0}, {20, 20, 0}))});
  for (const auto& [slope, place] : {std::pair(0.05, -0.6), {-0.05, 0.5}, {0.005, -0.6}, {-0.01, 0.5}}) {
    SCOPED_TRACE(slope);
    const VyrMathPoint border(10, 10 + place * kGap / std::abs(slope), 50);
    const VyrMathVector way(slope * kFar, kFar, 0);
    VyrBody* const line = Keep(MakePolyline(*factory_, {border - way, border + way}));
    CheckParts(panel, ProjectDown(line, panel), MeasureArea(panel), 0.1);
  }
}

// A pin has left a tip of one sheet along the joint, and the next cut passes where that is narrower than the
// resolution. The surface of the other sheet ends at the gap.
TEST_F(SplitsOfJoinedSheets, LoseTheEndOfATipBesideAGap) {
  constexpr double kRadius = 5.7, kDepth = 0.001, kSlope = 0.02;
  for (const auto& [gap, isWall] : {std::pair(0.0002, true), {0.0022, false}, {0.01, false}}) {
    SCOPED_TRACE(gap);
    const double joint = 20 + gap;
    VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, 40, 20, VyrMathO, {20, 20, 0})),
                                 Keep(MakePartOfDome(*factory_, 40, 20, {joint, 0, 0}, {40, 20, 0}))});
    const VyrMathAxis axis = AxisAt({joint - kDepth + kRadius, 10, -50}, kX, kY);
    VyrBody* const half = SplitShell(panel, Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 100))), 1);
    const double tip = 10 + std::sqrt(2 * kRadius * kDepth), beyond = isWall ? 0.05 : 0.08;
    const VyrMathPoint place(joint, tip + beyond, 50);
    const VyrMathVector way(-30 * kSlope, 30, 0);
    VyrBody* const line = Keep(MakePolyline(*factory_, {place - way, place + way}));
    VyrBody* const wall = Keep(MakeSheet(*factory_, place - way - kZ * 100, way * 2, kZ * 200));
    CheckParts(half, isWall ? wall : ProjectDown(line, half), MeasureArea(half), 0.01);
  }
}

// The cut leaves slivers at the joint, and edges that reach a little past their curves.
TEST_F(SplitsOfJoinedSheets, JoinAgainAlongTheirGap) {
  const VyrMathVector shifts[] = {{0, -0.001, 0.008}, {0.002, -0.006, 0.01}, {0.007, 0, -0.002}, {0, 0.005, 0.001}};
  VyrListPtrVyrBody sheets;
  for (VyrBody* const sheet : MakeWavySheets(*factory_, 2)) {
    sheets.Append(Keep(MakeMoved(Keep(sheet), VyrMathTransformation(VyrMath3x3Matrix(), shifts[sheets.Size()]))));
  }
  VyrBody *const panel = Join(sheets), *const cutter = Keep(MakeSheet(*factory_, {10, -5, -20}, kY * 40, kZ * 40));
  VyrListPtrVyrBody halves{SplitShell(panel, cutter, -1), SplitShell(panel, cutter, 1)};
  const VyrBody* const joined = Join(halves);
  double border = 0;
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(joined))
    border += edge->GetNbBoundedCells(joined) == 1 ? edge->GetLength() : 0;
  EXPECT_NEAR(border, 80.07, 0.05);
}

// What is left of the outline beyond the joint lies in its gap: it leaves the panel at the corner there.
TEST_F(SplitsOfJoinedSheets, AreCutAlongOutlinesThatLeaveAtTheEndOfTheirJoint) {
  constexpr double kGap = 0.02;
  VyrBody* const panel = Join({Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 10, kY * 10)),
                               Keep(MakeSheet(*factory_, {10 + kGap, 0, 0}, kX * 10, kY * 10))});
  for (const auto& [at, slope] :
       {std::pair(0.25, 0.05), {0.25, 0.2}, {0.5, 0.5}, {0.9, 0.05}, {0.75, -0.1}, {0.1, -2.0}}) {
    SCOPED_TRACE(slope);
    const VyrMathPoint middle(10 + at * kGap, 0, 5);
    const VyrMathVector along(slope, 1, 0);
    VyrBody* const line = Keep(MakePolyline(*factory_, {middle - along, middle + along * 15}));
    CheckParts(panel, ProjectDown(line, panel), 200, 0.05);
  }
}

// An earlier cut has crossed the joint aslant. They enter the panel beside its end there, and stay where they are.
TEST_F(SplitsOfJoinedSheets, AreCutAlongOutlinesBesideTheirJoint) {
  constexpr double kGap = 0.02;
  VyrBody* const panel = Join({Keep(MakeSheet(*factory_, {10 + kGap, 0, 0}, kX * 10, kY * 20)),
                               Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 10, kY * 20))});
  for (const auto& [turn, beside] : {std::pair(0.9, 0.03), {0.9, 0.038}, {-0.7, -0.04}, {-0.7, -0.037}}) {
    SCOPED_TRACE(beside);
    VyrBody* const half = SplitShell(panel, MakeLeaningWall({10, 8, 0}, turn, 0), 1);
    VyrBody* const line = Keep(MakePolyline(*factory_, {{10 + beside, -5, 5}, {10 + beside, 25, 5}}));
    CheckParts(half, ProjectDown(line, half), MeasureArea(half), 0.0003);
  }
}

// The wires have corners beside the joint, where the sheets overlap, or pass its gap at a flat angle from one to the
// other.
TEST_F(SplitsOfJoinedSheets, AreCutAlongWiresWithCornersInTheirGap) {
  const struct {
    VyrMathPoint next;  // corner of the second sheet
    std::vector<VyrMathPoint> wire;
  } cases[] = {{{0, 99.95, 0}, {{0, 80.5, 0}, {150.231, 100.03, 0}, {300, 119.5, 0}}},
               {{0, 99.95, 0}, {{150, 0, 0}, {150, 99.94, 0}, {150, 99.99, 0}, {150, 199.95, 0}}},
               {{0, 100.05, 0.01}, {{0, 80.5, 0}, {149.769, 99.97, 0}, {150, 100, 0.01}, {300, 119.5, 0.01}}},
               {{0, 100.05, 0.02}, {{0, 70, 0}, {150, 100, 0}, {150.26, 100.052, 0.02}, {300, 130, 0.02}}},
               {{0, 99.9985, 0}, {{150, 0, 0}, {150, 100, 0}, {150.001, 99.9995, 0}, {150, 199.9985, 0}}}};
  for (const auto& it : cases) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 300, kY * 100)),
                             Keep(MakeSheet(*factory_, it.next, kX * 300, kY * 100))};
    CheckParts(Join(sheets), Keep(MakePolyline(*factory_, it.wire)), 60000, 0.1);
  }
}

TEST_F(SplitsOfJoinedSheets, AreCutAlongWiresThatBeginInTheirGap) {
  constexpr double kGap = 0.02, kWidth = 20, kAt = 12;
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {kWidth - kGap, 0, 0}, {0, 30, 0})),
                           Keep(MakeSheet(*factory_, {kWidth, 0, 0}, {kWidth, 0, 0}, {0, 30, 0}))};
  VyrBody* const joined = Join(sheets);
  for (const double ratio : {0.0, 0.5, 1.0}) {
    for (const double slope : {-0.1, 0.3, 0.7}) {  // of x over y
      SCOPED_TRACE(testing::Message() << ratio << ", " << slope);
      const VyrMathPoint start(kWidth - ratio * kGap, kAt, 0);
      VyrBody* const wire = Keep(MakePolyline(*factory_, {start, start + VyrMathVector(slope, 1, 0) * 5}));
      const double left = 30 * (start.GetX() + slope * (15 - kAt));
      for (const auto& [side, area] : {std::pair(-1, left), {1, 60 * kWidth - left}}) {
        const std::unique_ptr<VyrHybSplit> op(
            VyrCreateTopSplitShell(factory_, NewData(), joined, wire, SelectionOf(side), TANGENT_DIRECTION));
        VyrBody* const result = Run(*op, {joined, wire});
        ASSERT_TRUE(result);
        EXPECT_NEAR(MeasureArea(result), area, 31 * kGap);
      }
    }
  }
}

// What is left of the cutter on the sheet where it begins is shorter than the gap is wide.
TEST_F(SplitsOfJoinedSheets, AreCutByWhatBeginsBesideTheirGap) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {19.98, 0, 0}, {0, 30, 0})),
                           Keep(MakeSheet(*factory_, {20, 0, 0}, {20, 0, 0}, {0, 30, 0}))};
  VyrBody* const joined = Join(sheets);
  const VyrMathPoint start(20.005, 12, 0);
  for (VyrBody* const cutter : {Keep(MakePolyline(*factory_, {start, start - kX * 5})),
                                Keep(MakeSheet(*factory_, start - kZ * 3, kX * -5, kZ * 6))}) {
    double whole = 0;
    for (const int side : {-1, 1}) {
      const std::unique_ptr<VyrHybSplit> op(
          VyrCreateTopSplitShell(factory_, NewData(), joined, cutter, SelectionOf(side), TANGENT_DIRECTION));
      VyrBody* const result = Run(*op, {joined, cutter});
      ASSERT_TRUE(result);
      const double area = MeasureArea(result);
      EXPECT_NEAR(std::min(area, MeasureArea(joined) - area), 12 * 39.98, 0.01);
      whole += area;
    }
    EXPECT_NEAR(whole, MeasureArea(joined), 0.01);
  }
}

// There the seam crosses both sheets, each beside its border.
TEST_F(SplitsOfJoinedSheets, CrossAnOverlapAtASeam) {
  const VyrMathVector toSeam(std::cos(kPi / 3), std::sin(kPi / 3), 0);
  for (const double overlap : {0.003, 0.01}) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10 - overlap, 0, 0.004}, {10, 0, 0}, {0, 10, 0}))};
    VyrBody* const joined = Join(sheets);
    VyrBody* const pin = Keep(Cylinder(AxisAt({9, 5, -5}, toSeam, kZ ^ toSeam), 2, 10)(*factory_));
    CheckHole(joined, pin, 4 * kPi, 0.1);
  }
}

// The sheets in the middle are apart by less than the resolution, the others by more.
TEST_F(SplitsOfJoinedSheets, CrossASoundEdgeBesideGapsAtAFlatAngle) {
  constexpr double kGap = 0.01;
  for (const auto& [within, angle] : {std::pair(0.00085, 0.23), {0.000682, 0.174}, {0.000461, 0.114}}) {
    SCOPED_TRACE(angle);
    VyrListPtrVyrBody sheets;
    for (const double x : {0.0, 10 + within, 20 + within + kGap, -10 - kGap}) {
      sheets.Append(Keep(MakeSheet(*factory_, {x, 0, 0}, kX * 10, kY * 10)));
    }
    VyrBody* const panel = Join(sheets);
    const VyrMathVector along(std::sin(angle), std::cos(angle), 0);
    VyrBody* const wall = Keep(MakeSheet(*factory_, VyrMathPoint(10, 5, -5) - along * 20, along * 40, kZ * 10));
    for (const int side : {-1, 1}) {
      VyrBody* const result = SplitShell(panel, wall, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), 200, 0.02);
      EXPECT_EQ(FindFaults(result), "");
    }
  }
}

// Three sheets meet at an edge, where the cut leaves two, whichever gave the others their sense.
TEST_F(SplitsOfJoinedSheets, GiveOneSenseToWhatIsLeftAtAnEdge) {
  VyrListPtrVyrBody sheets;
  for (const VyrMathVector& across : {kZ * -10, kX * -10, kX * 10}) {
    sheets.Append(Keep(MakeSheet(*factory_, VyrMathO, across, kY * 10)));
  }
  VyrBody* const level = Keep(MakeSheet(*factory_, {-20, -20, 0}, kX * 40, kY * 40));
  for (int i = 0; i < 3; ++i) {
    SCOPED_TRACE(i);
    const VyrBody* const flat = SplitShell(Join(sheets), level, -1);
    ASSERT_TRUE(flat);
    EXPECT_NEAR(MeasureArea(flat), 200, 1e-6);
    sheets.Append(sheets[1]);
    sheets.RemovePosition(1);
  }
}

// Borders lie on another sheet or cross another border: what is below them is cut there, too.
TEST_F(SplitsOfJoinedSheets, CutWhatOthersStandOn) {
  const auto sheet = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
    return Keep(MakeSheet(*factory_, corner, u, v));
  };
  const auto pipe = [&](double from, double to) {
    return Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(kAxis, 5, 0, 2 * kPi, from, to), 2));
  };
  VyrBody *const wall = sheet({0, 0, -10}, kY * 10, kZ * 20), *const level = sheet({-20, -20, 0}, kX * 40, kY * 40);
  const VyrListPtrVyrBody ribbed{wall, sheet({0, 0, 0}, {3, 0, 4}, kY * 10)};
  const VyrListPtrVyrBody partlyRibbed{wall, sheet({0, 2, 0}, {3, 0, 4}, kY * 6)};
  const VyrListPtrVyrBody piped{sheet({-10, -10, 0}, kX * 20, kY * 20), pipe(0, 1)};
  VyrBody* const foot = Keep(MakeArcs(*factory_, kAxis, 5, 0, 2 * kPi));
  const VyrListPtrVyrBody crossing{sheet({0, -10, 0}, kY * 20, kZ * 10), sheet({-10, 0, -10}, kX * 20, kZ * 10)};
  VyrBody* const line = Keep(MakePolyline(*factory_, {{3, 0, -10}, {0, 0, 0}, {0, 4, 10}}));
  const struct {
    const char* name;
    const VyrListPtrVyrBody& sheets;
    VyrBody* cutter;
    double positive, negative;
  } cases[] = {
      {"rib", ribbed, level, 150, 100},
      {"short rib", partlyRibbed, level, 130, 100},
      {"pipe by its cylinder", piped, pipe(-5, 5), 400 - 15 * kPi, 35 * kPi},
      {"pipe by its foot", piped, foot, 35 * kPi, 400 - 25 * kPi},
      {"crossing borders by a box", crossing, Keep(Box({-20, 0, 0}, 25)(*factory_)), 100, 300},
      {"crossing borders by a wire", crossing, line, 235, 165},
  };
  for (const auto& it : cases) {
    VyrListPtrVyrBody sheets = it.sheets;
    VyrBody* const body = Join(sheets, 0.001);
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(it.name + std::string(side < 0 ? ", positive side" : ", negative side"));
      const VyrBody* const result = SplitShell(body, it.cutter, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), side < 0 ? it.positive : it.negative, 1e-3);
    }
  }
}
