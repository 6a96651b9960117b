#include <random>

#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreateTopProject.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "WavySheets.h"

namespace {

// Sheets that nearly meet, joined over their gaps.
class SplitsOfJoinedSheets : public CutTest {
protected:
  // Not removed with the test.
  VyrBody* Join(const VyrListPtrVyrBody& sheets, double tolerance = 0.1) { return Keep(JoinSheets(sheets, tolerance)); }
  // Four sheets of 10 x 10 that nearly meet, joined.
  VyrBody* MakePanelWithGaps() {
    VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 2, 10, 0.05);
    for (VyrBody* const sheet : sheets) Keep(sheet);
    return Join(sheets);
  }
  // Two sheets of one bonnet, joined.
  VyrBody* MakeBonnetWithGap(double length, double width, double joint, double gap, double tolerance) {
    VyrListPtrVyrBody sheets;
    for (const auto& [low, high] : {std::pair(0.0, joint), {joint + gap, length}}) {
      VyrSurface* const surface = MakeBonnetPanel(*factory_, length, width, {low, 0, 0}, {high, width, 0});
      sheets.Append(Keep(MakeSurfaceBody(*factory_, surface)));
    }
    return Join(sheets, tolerance);
  }
  VyrBody* ProjectDown(VyrBody* wire, VyrBody* panel) {
    VyrMathDirection down(0, 0, -1);
    const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, NewData(), wire, panel, &down));
    project->Run();
    return Keep(project->GetResult());
  }
  VyrBody* MakeTurnedBox(const VyrMathPoint& corner, double turn, double length, double width) {
    VyrBody* const straight = Keep(MakeFreeShells(MakeBox(*factory_, corner, length, width, 10)));
    return Keep(MakeMoved(straight, VyrMathTransformation(turn, VyrMathLine(corner, VyrMathDirection(0, 0, 1)))));
  }
  VyrBody* MakeLeaningWall(const VyrMathPoint& middle, double turn, double lean) {
    const VyrMathVector way(std::cos(turn), std::sin(turn), 0), up = kZ * std::cos(lean) + (kZ ^ way) * std::sin(lean);
    return Keep(MakeSheet(*factory_, middle - way * 200 - up * 50, way * 400, up * 100));
  }
  // Both parts together are the panel, whose gaps count to neither.
  void CheckHole(VyrBody* panel, VyrBody* cutter, double hole, double room) {
    double whole = 0;
    for (const auto& [side, area] : {std::pair(-1, hole), {1, MeasureArea(panel) - hole}}) {
      VyrBody* const result = SplitShell(panel, cutter, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureArea(result), area, room);
      whole += MeasureArea(result);
    }
    EXPECT_NEAR(whole, MeasureArea(panel), 0.003);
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

// Two joined panels cross where both have their gaps. In the third case the section in the gap is the only one there.
// It ends where the other one does: there a piece of the section never leaves the corner. Then both sheets of either
// panel cross those of the other one, the lower level sheets pass through the gap of the upright ones, the border
// of a level sheet ends farther out than the section, and an upright sheet crosses a level one halfway.
TEST_F(SplitsOfJoinedSheets, TrimEachOtherWhereTheirGapsMeet) {
  const struct {
    double start;
    VyrMathVector shifts[4];
    bool isSideBySide = false;  // the upright ones
  } cases[] = {
      {-1, {{0.002, 0.006, 0.02}, {0.004, -0.02, 0.004}, {-0.009, 0.019, 0.013}, {-0.02, 0.002, -0.007}}},
      {0, {{0.006, -0.01, 0.013}, {-0.014, -0.004, -0.018}, {-0.011, -0.009, 0.004}, {-0.02, -0.009, 0.013}}},
      {0, {{-0.012, 0.012, 0.006}, {-0.005, 0.001, -0.004}, {-0.001, 0, 0.019}, {-0.009, -0.002, 0.015}}},
      {-1, {{0.01, -0.004, -0.003}, {0.002, -0.018, 0.001}, {0, 0.002, -0.014}, {-0.013, -0.003, -0.018}}},
      {-1, {{-0.018, 0.016, -0.01}, {-0.013, 0.017, -0.008}, {-0.017, 0.011, -0.017}, {-0.003, 0.002, -0.002}}},
      {-1, {{0.018, -0.005, 0.017}, {-0.001, 0.001, -0.014}, {-0.015, 0.012, -0.003}, {0.004, 0.012, -0.017}}, true},
      {-1, {{-0.007, 0.009, 0.012}, {-0.004, 0.01, 0.001}, {0.001, 0.02, 0}, {-0.007, -0.016, -0.013}}},
      {-1, {{0.006, 0.011, -0.004}, {-0.008, 0.02, 0.014}, {0.006, 0, 0.003}, {0.017, 0.009, -0.005}}},
      {-1, {{-0.018, 0.019, 0.002}, {-0.018, -0.012, 0.006}, {-0.014, -0.001, -0.019}, {-0.013, 0.003, 0.007}}},
      {-1, {{0.017, 0.002, -0.008}, {0.01, 0.002, -0.008}, {0.016, -0.018, -0.009}, {-0.017, -0.003, 0.016}}}};
  for (const auto& [start, shifts, isSideBySide] : cases) {
    SCOPED_TRACE(shifts[0].GetX());
    const VyrMathVector across = kY * 20, along = kY * (20 - 2 * start);
    const auto at = [&, &moves = shifts](int i, double x, double y, double z) {
      return VyrMathPoint(x, y, z) + moves[i];
    };
    VyrListPtrVyrBody level{Keep(MakeSheet(*factory_, at(0, 0, 0, 0), kX * 10, across)),
                            Keep(MakeSheet(*factory_, at(1, 10, 0, 0), kX * 10, across))};
    const VyrMathVector length = isSideBySide ? along * 0.5 : along, height = kZ * (isSideBySide ? 20 : 10);
    VyrListPtrVyrBody upright{
        Keep(MakeSheet(*factory_, at(2, 10, start, -10), length, height)),
        Keep(MakeSheet(*factory_, isSideBySide ? at(3, 10, 10, -10) : at(3, 10, start, 0), length, height))};
    VyrBody *const first = Join(level), *const second = Join(upright);
    // The section ends inside the longer one, which stays whole.
    const double area = 200 + (start < 0 ? 440 : 200);
    for (const int side1 : {-1, 1}) {
      for (const int side2 : {-1, 1}) {
        VyrBody* const result = Trim(first, second, side1, side2);
        EXPECT_NEAR(MeasureArea(result), area, 1);
        EXPECT_EQ(FindFaults(result), "");
      }
    }
  }
}

// The joints run along each other, and their ends lie in one place or apart. Each sheet is moved at random within the
// gap.
TEST_F(SplitsOfJoinedSheets, TrimEachOtherWhereJointsRunAlongJoints) {
  for (const unsigned seed : {1, 3, 13, 20, 27, 41, 64, 79, 91, 112, 234, 359, 415, 633}) {
    SCOPED_TRACE(seed);
    const double gap = seed % 2 ? 0.02 : 0.005, shift = seed % 3 * 3.5;
    std::mt19937 random(seed);
    const auto draw = [&] { return 0.29 * gap * (2.0 * random() / std::mt19937::max() - 1); };
    VyrListPtrVyrBody level, upright;
    const auto add = [&](VyrListPtrVyrBody& sheets, const VyrMathPoint& corner, const VyrMathVector& along,
                         const VyrMathVector& up) {
      const double x = draw(), y = draw(), z = draw();
      sheets.Append(Keep(MakeSheet(*factory_, corner + VyrMathVector(x, y, z), along, up)));
    };
    for (const double y : {0, 10, 20}) {
      for (const double x : {0, 10}) add(level, {x, y, 0}, kX * 10, kY * 10);
    }
    for (double y = shift > 0 ? -10 : 0; y < 30; y += 10) {
      for (const double z : {-10, 0}) add(upright, {10, y + shift, z}, kY * 10, kZ * 10);
    }
    VyrBody *const first = Join(level, gap * 1.2), *const second = Join(upright, gap * 1.2);
    // The section ends inside the longer one, which stays whole.
    const double area = 300 + (shift > 0 ? 800 : 300);
    for (const int side1 : {-1, 1}) {
      for (const int side2 : {-1, 1}) {
        VyrBody* const result = Trim(first, second, side1, side2);
        EXPECT_NEAR(MeasureArea(result), area, 60 * gap);
        EXPECT_EQ(FindFaults(result), "");
      }
    }
  }
}

// The level joint runs a little below the upright one, farther than the gaps there are wide.
TEST_F(SplitsOfJoinedSheets, TrimEachOtherWhereAJointPassesBelowAnother) {
  const auto make = [&](const VyrMathPoint& corner, const VyrMathVector& along, const VyrMathVector& up) {
    return Keep(MakeSheet(*factory_, corner, along, up));
  };
  VyrListPtrVyrBody level{make({0, 0, -0.008}, kX * 9.997, kY * 30), make({10.007, 0, 0.003}, kX * 10, kY * 10),
                          make({10.003, 10.006, -0.005}, kX * 10, kY * 20)};
  VyrListPtrVyrBody upright{make({9.996, -5, 0.006}, kY * 17.11, kZ * 10),
                            make({10.002, 12.1, 0.006}, kY * 22.9, kZ * 10),
                            make({9.999, -5, -9.995}, kY * 40, kZ * 10)};
  VyrBody *const first = Join(level, 0.024), *const second = Join(upright, 0.024);
  for (const int side1 : {-1, 1}) {
    for (const int side2 : {-1, 1}) {
      EXPECT_NEAR(MeasureArea(Trim(first, second, side1, side2)), 300 + 800, 0.2);
    }
  }
}

// The lower upright sheet ends below the level ones, within its gap: its joint passes theirs at a slant, beside the
// section.
TEST_F(SplitsOfJoinedSheets, TrimEachOtherWhereJointsPassAtASlant) {
  constexpr double kTurn = 0.216185;
  const VyrMathVector way(std::sin(kTurn), std::cos(kTurn), 0);
  VyrListPtrVyrBody level{Keep(MakeSheet(*factory_, {0.0015, 0.0111, 0.0008}, kX * 20, kY * 10)),
                          Keep(MakeSheet(*factory_, {20.0178, 0.0145, 0.0024}, kX * 20, kY * 10))};
  VyrListPtrVyrBody upright{Keep(MakeSheet(*factory_, {16.855, -9.7664, -10.0093}, way * 30, kZ * 10)),
                            Keep(MakeSheet(*factory_, {16.8836, -9.7711, -0.0188}, way * 30, kZ * 10))};
  VyrBody *const first = Join(level), *const second = Join(upright);
  // The section ends inside the upright ones, which stay whole.
  const double left = 10 * (16.8836 + (5 + 9.7711) * std::tan(kTurn));
  for (const int side2 : {-1, 1}) {
    EXPECT_NEAR(MeasureArea(Trim(first, second, 1, side2)), 600 + left, 0.3);
    EXPECT_NEAR(MeasureArea(Trim(first, second, -1, side2)), 1000 - left, 0.3);
  }
}

// The joint of the upright sheets runs along the section and crosses that of the level ones at a flat angle: what
// crosses the sheets there lies up to a millimetre apart on either side of a joint.
TEST_F(SplitsOfJoinedSheets, TrimEachOtherWhereJointsCrossAtAFlatAngle) {
  for (const unsigned seed :
       {0,    3,    7,    10,   15,   16,   17,   19,   44,   54,   82,   105,   145,   198,   289,   376,  390,
        454,  496,  516,  551,  569,  606,  631,  664,  757,  875,  990,  1001,  1047,  1278,  1406,  1452, 1461,
        1552, 1952, 1974, 2346, 2493, 2961, 2990, 3080, 3256, 8649, 9644, 10028, 12582, 21383, 21654, 30140}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto draw = [&](double most) { return most * (2.0 * random() / std::mt19937::max() - 1); };
    const double gap = seed % 3 == 0 ? 0.05 : seed % 3 == 1 ? 0.02 : 0.005, turn = draw(0.25), crossing = 15 + draw(10);
    const auto make = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
      const double x = draw(0.29 * gap), y = draw(0.29 * gap), z = draw(0.29 * gap);
      return Keep(MakeSheet(*factory_, corner + VyrMathVector(x, y, z), u, v));
    };
    const VyrMathVector way(std::sin(turn), std::cos(turn), 0);
    const VyrMathPoint start = VyrMathPoint(10, crossing, 0) - way * (crossing + 5);
    VyrListPtrVyrBody level{make({0, 0, 0}, kX * 10, kY * 30), make({10, 0, 0}, kX * 10, kY * 30)};
    VyrListPtrVyrBody upright{make(start - kZ * 10, way * 40, kZ * 10), make(start, way * 40, kZ * 10)};
    VyrBody *const first = Join(level, gap * 1.2), *const second = Join(upright, gap * 1.2);
    // The section ends inside the upright ones, which stay whole. A third panel parts the result.
    VyrListPtrVyrBody across{make({-30, 25, -16}, kX * 80, kZ * 16), make({-30, 25, 0}, kX * 80, kZ * 16)};
    VyrBody* const third = Join(across, gap * 1.2);
    const double left = 300 + 30 * (15 - crossing) * std::tan(turn);
    for (const int side2 : {-1, 1}) {
      for (const auto& [side1, area] : {std::pair(1, left), {-1, 600 - left}}) {
        VyrBody* const result = Trim(first, second, side1, side2);
        EXPECT_NEAR(MeasureArea(result), 800 + area, 60 * gap);
        EXPECT_EQ(FindFaults(result), "");
        if (side1 == -1 && side2 == -1) CheckParts(result, third, MeasureArea(result), 60 * gap);
      }
    }
  }
}

// The first trim leaves narrow tips between joints, which the third panel parts; there and along the slanted panel up
// to three sheets meet. Some sections run beside a joint so tight that a strip between the two would have no width.
TEST_F(SplitsOfJoinedSheets, ArePartedAgainAcrossTheTipsThatATrimLeaves) {
  for (const unsigned seed : {71,   104,  277,  383,  981,  1160, 1191, 1290, 1717,  2511,  2844,  2949,  3027,
                              3447, 4322, 4414, 7161, 7557, 7851, 7975, 9024, 10269, 20420, 21655, 21898, 30430}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed + 1000000);
    const auto draw = [&](double most) { return most * (2.0 * random() / std::mt19937::max() - 1); };
    const auto pick = [&](unsigned count) { return static_cast<int>(random() % count); };
    const auto drawAtTimes = [&](double most) { return pick(2) ? 0 : draw(most); };
    const double gap = std::array{0.003, 0.01, 0.02, 0.05}[pick(4)];
    const double turn = pick(4) ? draw(0.25) : drawAtTimes(1.2), lean = drawAtTimes(0.6);
    const double crossing = 15 + draw(10), joint = 10 + 10 * pick(2), rise = drawAtTimes(2 * gap);
    const auto make = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
      const double x = draw(0.29 * gap), y = draw(0.29 * gap), z = draw(0.29 * gap);
      return Keep(MakeSheet(*factory_, corner + VyrMathVector(x, y, z), u, v));
    };
    // Two rows of up to three sheets.
    const auto makeUpright = [&](const VyrMathPoint& at, double angle, double slant, double up, double height) {
      const VyrMathVector way(std::sin(angle), std::cos(angle), 0), aside(std::cos(angle), -std::sin(angle), 0);
      const VyrMathVector high = kZ * std::cos(slant) + aside * std::sin(slant);
      const VyrMathPoint start = at - way * 40 + high * up;
      const int most = 1 + pick(3);
      VyrListPtrVyrBody sheets;
      for (const double from : {-height, 0.0}) {
        const int count = pick(2) ? 1 : most;
        double begin = 0;
        for (int i = 1; i <= count; ++i) {
          const double end = i == count ? 80 : 80.0 * i / count + draw(5);
          sheets.Append(make(start + way * begin + high * from, way * (end - begin), high * height));
          begin = end;
        }
      }
      return Join(sheets, gap * 1.2);
    };
    VyrListPtrVyrBody sheets;
    const int parted = pick(3);
    for (const int i : {0, 1, 2}) {
      const double end = i == parted ? 15 + draw(8) : 30;
      sheets.Append(make({10.0 * i, 0, 0}, kX * 10, kY * end));
      if (i == parted) sheets.Append(make({10.0 * i, end, 0}, kX * 10, kY * (30 - end)));
    }
    VyrBody* const level = Join(sheets, gap * 1.2);
    VyrBody* const upright = makeUpright({joint, crossing, 0}, turn, lean, rise, 10);
    const double third = 5 + 10 * pick(3) + drawAtTimes(3), up = drawAtTimes(2), angle = kPi / 2 + drawAtTimes(0.2);
    VyrBody* const across = makeUpright({15, third, 0}, angle, 0, up, 16);
    const int side = pick(4);
    VyrBody* const trimmed = Trim(level, upright, side % 2 ? 1 : -1, side < 2 ? -1 : 1);
    EXPECT_EQ(FindFaults(trimmed), "");
    CheckParts(trimmed, across, MeasureArea(trimmed), 0.05 + 100 * gap);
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

// The floor meets the upright sheets right above their joint, which has a corner on its way: within the resolution of
// the lower sheet, whose border it follows there. It reaches beyond them on both sides, and stays whole.
TEST_F(SplitsOfJoinedSheets, TrimEachOtherAlongASoundJointWithACorner) {
  constexpr double kLow = -0.0014, kHigh = -0.0006, kNext = 40.003;
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, kY, kZ)));
  const auto make = [&](const std::vector<std::pair<double, double>>& corners) {
    PatchBody parts(*factory_);
    std::vector<VyrSurParam> places;
    for (const auto& [y, z] : corners) places.emplace_back(y, z, plane);
    parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    return Keep(parts.MakeShell());
  };
  VyrListPtrVyrBody upright{make({{0, kLow}, {20, kLow}, {40, kLow}, {40, 10}, {0, 10}}),
                            make({{0, -10}, {40, -10}, {40, kHigh}, {20, kHigh}, {0, kHigh}}),
                            make({{kNext, -10}, {50, -10}, {50, 10}, {kNext, 10}})};
  VyrListPtrVyrBody level{Keep(MakeSheet(*factory_, {-10, -5, 0}, kX * 20, kY * 30)),
                          Keep(MakeSheet(*factory_, {-10, 25.003, 0.0015}, kX * 20, kY * 35))};
  VyrBody *const wall = Join(upright, 0.01), *const floor = Join(level, 0.01);
  for (const int side1 : {-1, 1}) {
    for (const int side2 : {-1, 1}) EXPECT_NEAR(MeasureArea(Trim(floor, wall, side1, side2)), 1800, 0.1);
  }
}

// A corner of the hole lies where four sheets meet, or its round wall passes there.
TEST_F(SplitsOfJoinedSheets, HaveHolesThatEndWhereJointsMeet) {
  for (const unsigned seed : {53,   674,  78,   107,  199,   217,   290,   329,   1154,  1232, 1442,
                              1889, 2305, 2650, 2999, 20792, 21293, 22141, 24209, 31159, 40160}) {
    SCOPED_TRACE(seed);
    const double gap = seed % 2 ? 0.05 : 0.01;
    std::mt19937 random(seed);
    const auto draw = [&](double most) { return most * (2.0 * random() / std::mt19937::max() - 1); };
    VyrListPtrVyrBody sheets;
    for (const double y : {0, 10}) {
      for (const double x : {0, 10}) {
        const double a = draw(0.29 * gap), b = draw(0.29 * gap), c = draw(0.29 * gap);
        sheets.Append(Keep(MakeSheet(*factory_, {x + a, y + b, c}, kX * 10, kY * 10)));
      }
    }
    VyrBody* const panel = Join(sheets, gap * 1.2);
    const double x = 10 + draw(2 * gap), y = 10 + draw(2 * gap), turn = draw(kPi), size = 2 + draw(1);
    const VyrMathVector along(std::cos(turn), std::sin(turn), 0);
    const VyrMathPoint corner(x, y, -5);
    VyrBody* punch = nullptr;
    if (seed % 3 == 0) {
      punch = Keep(Cylinder(AxisAt(corner + along * size, kX, kY), size, 10)(*factory_));
    } else {
      const VyrMathVector aside = kZ ^ along;
      punch = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, size, size, 10)));
      punch = Keep(MakeMoved(punch, VyrMathTransformation(VyrMath3x3Matrix(along, aside, kZ), corner - VyrMathO)));
    }
    const double hole = seed % 3 == 0 ? kPi * size * size : size * size;
    for (const auto& [side, area] : {std::pair(-1, hole), {1, MeasureArea(panel) - hole}}) {
      VyrBody* const result = SplitShell(panel, punch, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), area, 20 * gap);
      EXPECT_EQ(FindFaults(result), "");
    }
  }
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

// The punch passes both joints at a flat angle: it crosses their sides farther apart than they lie from each other.
TEST_F(SplitsOfJoinedSheets, HaveHolesThatReachALittleOverTheirJoints) {
  constexpr double kLength = 800, kWidth = 710, kX0 = 392.5, kY0 = 495.6, kGap = 0.037, kRadius = 11;
  VyrListPtrVyrBody sheets;
  for (const auto& [low, high, lift] : {std::tuple(0.0, kX0, 0.0), {kX0 + kGap, kLength, kGap}}) {
    for (const auto& [left, right, step] : {std::tuple(0.0, kY0, 0.0), {kY0 + kGap, kWidth, kGap}}) {
      const double height = lift == step ? 0 : kGap;
      VyrSurface* const surface =
          MakeBonnetPanel(*factory_, kLength, kWidth, {low, left, height}, {high, right, height});
      sheets.Append(Keep(MakeSurfaceBody(*factory_, surface)));
    }
  }
  VyrBody* const punch = Keep(Cylinder(AxisAt({382, 486.2, -50}, kX, kY), kRadius, 200)(*factory_));
  CheckHole(Join(sheets), punch, kPi * kRadius * kRadius, 1);
}

// Where it does so the joint leads on for a short way, no longer than twice the reach of either end.
TEST_F(SplitsOfJoinedSheets, HaveHolesWhoseRimCrossesTheirJointAtASlant) {
  constexpr double kLength = 800, kWidth = 710, kX0 = 392.5, kGap = 0.02, kRadius = 20;
  VyrBody* const panel = MakeBonnetWithGap(kLength, kWidth, kX0, kGap, 0.1);
  VyrBody* const punch = Keep(Cylinder(AxisAt({kX0 + 19.46, 355, -50}, kX, kY), kRadius, 200)(*factory_));
  CheckHole(panel, punch, kPi * kRadius * kRadius, 1);
}

// The corner of the punch is in the first sheet, as near to the joint as its gap is wide.
TEST_F(SplitsOfJoinedSheets, HaveHolesWithACornerBesideTheirJoint) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0.0326, -0.0023, -0.0202}, kX * 10, kY * 10)),
                           Keep(MakeSheet(*factory_, {0.0084, 10.0063, 0.0316}, kX * 10, kY * 10)),
                           Keep(MakeSheet(*factory_, {9.9806, 0.0062, 0.0061}, kX * 10, kY * 20))};
  constexpr double kLength = 2.25, kWidth = 1.13;
  CheckHole(Join(sheets, 0.11), MakeTurnedBox({9.9365, 9.8709, -5}, 1.8209, kLength, kWidth), kLength * kWidth, 0.1);
}

// The first cut leaves the tip of a sheet along a tight joint, and the punch reaches over its border there.
TEST_F(SplitsOfJoinedSheets, HaveHolesOverTheTipOfASheet) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0.00032, -0.00086, 0.00012}, kX * 50.00068, kY * 30.00019)),
                           Keep(MakeSheet(*factory_, {0.00024, 30.00012, 0.00056}, kX * 50.00072, kY * 29.99962)),
                           Keep(MakeSheet(*factory_, {49.9996, 0.00047, 0.00082}, kX * 49.99946, kY * 29.99981)),
                           Keep(MakeSheet(*factory_, {50.00071, 29.9993, -0.00015}, kX * 50.00011, kY * 30.00045))};
  constexpr double kRadius = 6.1939;
  VyrBody* const panel =
      SplitShell(Join(sheets, 0.0045), MakeLeaningWall({49.99451, 30.00003, 0}, -0.00342, 0.427), -1);
  VyrBody* const punch = Keep(Cylinder(AxisAt({56.18734, 29.92714, -5}, kX, kY), kRadius, 10)(*factory_));
  CheckHole(panel, punch, 0.5 * kPi * kRadius * kRadius, 1);
}

// The punch touches the joint along its seam, beside the border that the first cut has left there.
TEST_F(SplitsOfJoinedSheets, HaveHolesThatTouchATightJointAtItsEnd) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {-0.00067, 0.00026, 4e-05}, kX * 50.00074, kY * 29.99914)),
                           Keep(MakeSheet(*factory_, {0.00073, 30.0004, 0.00028}, kX * 50.00027, kY * 29.99986)),
                           Keep(MakeSheet(*factory_, {49.9999, -6e-05, -0.00046}, kX * 50.00057, kY * 29.99967)),
                           Keep(MakeSheet(*factory_, {50.0005, 29.9994, 0.00063}, kX * 50.00022, kY * 30.00005))};
  constexpr double kRadius = 9.71442;
  VyrBody* const panel = SplitShell(Join(sheets, 0.0045), MakeLeaningWall({50.00214, 29.9988, 0}, -0.01259, 0.284), -1);
  VyrBody* const punch = Keep(Cylinder(AxisAt({59.71442, 29.9845, -5}, kX, kY), kRadius, 10)(*factory_));
  CheckHole(panel, punch, 0.5 * kPi * kRadius * kRadius, 3);
}

// A plane has cut the panel beside the joint that it is joined along. The rim of the hole runs over the end that this
// left of the other joint, where the sheets have tips and strips no wider than a few thousandths.
TEST_F(SplitsOfJoinedSheets, HaveHolesBesideTheEndOfTheirJoint) {
  for (const unsigned seed : {282, 1404, 2287, 2769, 3162, 3610, 30456, 30624, 31260, 46025, 46124}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed * 7919 + 3);
    random.discard(5);
    const auto draw = [&](double from, double to) { return std::lerp(from, to, random() / 4294967296.0); };
    constexpr double kGap = 0.003;
    const auto drawShift = [&] { return draw(-0.29, 0.29) * kGap; };
    VyrListPtrVyrBody sheets;
    for (const double x : {0, 50}) {
      for (const double y : {0, 30}) {
        const double left = x + drawShift(), low = y + drawShift(), up = drawShift();
        const double width = 30 + drawShift(), length = 50 + drawShift();
        sheets.Append(Keep(MakeSheet(*factory_, {left, low, up}, kX * length, kY * width)));
      }
    }
    VyrBody* const panel = Join(sheets, kGap * 1.5);
    const double y = 30 + draw(-1, 1) * kGap, turn = draw(-0.02, 0.02), lean = draw(-0.5, 0.5),
                 x = 50 + draw(-2, 2) * kGap;
    const double radius = draw(2, 12), middle = y + draw(-0.2, 0.2);
    const int aside = random() % 2 ? 1 : -1;
    const VyrMathPoint below(x + radius * aside + draw(-1, 1) * kGap, middle, -5);
    VyrBody* const punch = Keep(Cylinder(AxisAt(below, kX, kY), radius, 10)(*factory_));
    for (const int side : {-1, 1}) {
      VyrBody* const half = SplitShell(panel, MakeLeaningWall({x, y, 0}, turn, lean), side);
      CheckHole(half, punch, 0.5 * kPi * radius * radius, 0.5 * radius);
    }
  }
}

// The rim runs in a tight joint up to its end, past a seam of the punch.
TEST_F(SplitsOfJoinedSheets, HaveHolesThatEndInATightJointPastASeam) {
  constexpr double kLength = 100, kWidth = 60, kJoint = 40, kGap = 0.0008, kRadius = 9;
  VyrBody* const panel = MakeBonnetWithGap(kLength, kWidth, kJoint, kGap, 0.004);
  for (const double y : {0.05, 0.03, -0.03}) {
    SCOPED_TRACE(y);
    VyrBody* const punch = Keep(Cylinder(AxisAt({kJoint + 0.0003 + kRadius, y, -50}, kX, kY), kRadius, 200)(*factory_));
    CheckHole(panel, punch, 0.5 * kPi * kRadius * kRadius, 4);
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

// The rim leaves over the border and comes back a few tenths before the joint.
TEST_F(SplitsOfJoinedSheets, HaveHolesThatReachOverTheBorderBesideTheirJoint) {
  constexpr double kRadius = 55, kOver = 0.015, kJoint = 494;
  VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, 1500, 1500, VyrMathO, {700, kJoint, 0})),
                               Keep(MakePartOfDome(*factory_, 1500, 1500, {0, kJoint, 0}, {700, 1000, 0}))});
  const VyrMathPoint below(kRadius - kOver, kJoint - 1.3 * std::sqrt(2 * kRadius * kOver), -500);
  VyrBody* const pin = Keep(Cylinder(AxisAt(below, {-1, 0.03, 0}, {-0.03, -1, 0}), kRadius, 2000)(*factory_));
  CheckHole(panel, pin, kPi * kRadius * kRadius * 1.0126, 10);  // the dome rises there
}

// An edge of the outline begins in the corner, where each sheet has a corner of its own.
TEST_F(SplitsOfJoinedSheets, HaveHolesAlongAnOutlineThatBeginsInTheirCorner) {
  const struct {
    double size, radius;
    std::vector<std::pair<VyrMathPoint, VyrMathPoint>> sheets;
    VyrMathPoint start;
    VyrMathVector way;
  } cases[] = {{1454.178169,
                146.4695,
                {{{484.727796, 484.737331, 0}, {969.451583, 969.466897, 0}},
                 {{484.725964, 969.454289, 0}, {969.4457, 1454.169364, 0}},
                 {{969.440652, 727.090587, 0}, {1454.183669, 1454.164306, 0}}},
                {969.4457, 969.456289, 1000},
                {0.758949, 0.65115, 0}},
               // Between the ends of two sheets on the border of the panel, one of which has slipped.
               {1223.774808,
                236.8243,
                {{{-0.009515, -0.012565, 0}, {611.905977, 407.916941, 0}},
                 {{0.009671, 407.916802, 0}, {611.904438, 815.830631, 0}},
                 {{611.888828, 0.005052, 0}, {1223.760695, 1223.785249, 0}}},
                {-0.004515, 407.916941, 1000},
                {0.005, -0.999988, 0}}};
  for (const auto& [size, radius, places, start, way] : cases) {
    SCOPED_TRACE(size);
    VyrListPtrVyrBody sheets;
    for (const auto& [low, high] : places) sheets.Append(Keep(MakePartOfDome(*factory_, size, size, low, high)));
    VyrBody* const panel = Join(sheets, 0.12);
    const VyrMathVector aside = kZ ^ way;
    VyrBody* const circle = Keep(MakeArcs(*factory_, AxisAt(start + aside * radius, aside, -way), radius, 0, 2 * kPi));
    CheckParts(panel, ProjectDown(circle, panel), MeasureArea(panel), 0.1);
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

// The sheets overlap, and the circle that is projected on them begins and ends over that.
TEST_F(SplitsOfJoinedSheets, HaveHolesAlongAnOutlineThatBeginsOverTheirJoint) {
  constexpr double kRadius = 2;
  const struct {
    double middle, overlap, step;
  } cases[] = {{-0.0064, 0.0019, -0.0049}, {-0.0074, 0.0037, -0.0034}, {-0.0064, 0.0033, 0.0042}};
  for (const auto& [middle, overlap, step] : cases) {
    SCOPED_TRACE(overlap);
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 10, kY * 10)),
                             Keep(MakeSheet(*factory_, {10 - overlap, 0, step}, kX * 10, kY * 10))};
    VyrBody* const panel = Join(sheets, 0.045);
    VyrBody* const circle = Keep(MakeArcs(*factory_, AxisAt({10 + middle, 5, 5}, kY, -kX), kRadius, 0, 2 * kPi));
    CheckHole(panel, ProjectDown(circle, panel), kPi * kRadius * kRadius, 0.05);
  }
}

// The punch begins in the gap of a curved joint, where its own seam lies: each of its halves meets one half of the way.
TEST_F(SplitsOfJoinedSheets, HaveHolesThatTouchATightJointWithASeam) {
  constexpr double kLength = 100, kWidth = 60, kJoint = 40;
  const struct {
    double gap, inside, radius;
  } cases[] = {{0.00058, 0.00034, 14}, {0.00055, 0.00006, 6}, {0.00039, 0.00013, 13}, {0.00031, 0.00015, 9}};
  for (const auto& [gap, inside, radius] : cases) {
    SCOPED_TRACE(inside);
    VyrBody* const panel = MakeBonnetWithGap(kLength, kWidth, kJoint, gap, 0.004);
    VyrBody* const punch = Keep(Cylinder(AxisAt({kJoint + inside + radius, 30, -50}, kX, kY), radius, 200)(*factory_));
    CheckHole(panel, punch, kPi * radius * radius, 0.02 * kPi * radius * radius);
  }
}

// A circle that was projected on the panel passes the common corner of four sheets, within their gaps.
TEST_F(SplitsOfJoinedSheets, HaveHolesAlongAnOutlineBesideTheirCorner) {
  for (const unsigned seed : {118, 648, 662, 703, 713, 788, 799, 934}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed * 7919 + 3);
    random.discard(5);
    const auto draw = [&](double from, double to) { return std::lerp(from, to, random() / 4294967296.0); };
    const double gap = random() % 2 ? 0.01 : 0.03;
    const auto drawShift = [&] { return std::round(draw(-0.29, 0.29) * gap * 1e4) / 1e4; };
    VyrListPtrVyrBody sheets;
    for (const double x : {0, 10}) {
      for (const double y : {0, 10}) {
        const double left = x + drawShift(), low = y + drawShift(), height = drawShift();
        sheets.Append(Keep(MakeSheet(*factory_, {left, low, height}, kX * 10, kY * 10)));
      }
    }
    VyrBody* const panel = Join(sheets, gap * 1.5);
    constexpr double kRadius = 2;
    const double turn = draw(0, 6.28), away = kRadius + draw(-0.5, 0.5) * gap;
    const VyrMathPoint middle(10 + away * std::cos(turn), 10 + away * std::sin(turn), 5);
    VyrBody* const wire = Keep(MakeArcs(*factory_, AxisAt(middle, kX, kY), kRadius, 0, 2 * kPi));
    CheckHole(panel, ProjectDown(wire, panel), kPi * kRadius * kRadius, 0.5);
  }
}

// A seam of the punch lies in the gap, and each of its halves ends on one side of that.
TEST_F(SplitsOfJoinedSheets, HaveHolesThatEndInTheGapWithASeam) {
  constexpr double kGap = 0.03, kRadius = 20, kSide = 100;
  VyrListPtrVyrBody sheets{Keep(MakePartOfDome(*factory_, kSide, kSide, {0, 0, 0}, {kSide, 50, 0})),
                           Keep(MakePartOfDome(*factory_, kSide, kSide, {0, 50 + kGap, 0}, {kSide, kSide, 0}))};
  VyrBody* const panel = Join(sheets);
  for (const double depth : {0.003, 0.015, 0.027}) {
    const VyrMathAxis axis({45, 50 + kGap - depth + kRadius, -5}, -kY, kX);
    CheckHole(panel, Keep(Cylinder(axis, kRadius, 50)(*factory_)), kPi * kRadius * kRadius, 20);
  }
}

// The corner cuts off a tip that is no wider than the resolution.
TEST_F(SplitsOfJoinedSheets, HaveHolesWhoseCornerHardlyPassesATightJoint) {
  constexpr double kGap = 0.0009, kLength = 2, kWidth = 3;
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 10, kY * 20)),
                           Keep(MakeSheet(*factory_, {10 + kGap, 0, 0}, kX * 10, kY * 20))};
  VyrBody* const panel = Join(sheets);
  for (const auto& [over, turn] : {std::pair(0.0008, 0.9), {0.001, 0.6}}) {
    VyrBody* const punch = MakeTurnedBox({10 + kGap + over, 10, -5}, kPi - turn, kLength, kWidth);
    CheckHole(panel, punch, kLength * kWidth, 0.02);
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

// The rim leads from the corner over a joint beside it, no farther than places in their gap may lie apart.
TEST_F(SplitsOfJoinedSheets, HaveHolesWhoseRimCrossesAJointBesideItsCorner) {
  const auto makeSheet = [&](const VyrMathPoint& from, const VyrMathPoint& to) {
    return Keep(MakePartOfDome(*factory_, 1320, 850, from, to));
  };
  VyrListPtrVyrBody sheets{makeSheet({0, 0, 0}, {904.685, 427.97, 0}), makeSheet({904.735, 0, 0}, {1320, 427.97, 0}),
                           makeSheet({0, 428.02, 0}, {1320, 850, 0})};
  CheckHole(Join(sheets), Keep(Cylinder(AxisAt({912.4577, 440.8883, 0}, kX, kY), 15, 200)(*factory_)), 708, 3);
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
               {{0, 100.05, 0.02}, {{0, 70, 0}, {150, 100, 0}, {150.26, 100.052, 0.02}, {300, 130, 0.02}}}};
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

// No edge is crossed where four sheets leave a gap between their corners, or one that does not bound the next sheet.
TEST_F(SplitsOfJoinedSheets, PassTheCornerOfJoinedSheets) {
  constexpr double kGap = 0.02, kWhole = 400;
  VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 2, 10, kGap);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const panel = Join(sheets);
  for (const double beside : {0.0, 0.004, 0.012}) {
    for (const double angle : {0.3, 0.8, 1.2, 1.9, 2.4, 2.8}) {
      SCOPED_TRACE(std::to_string(beside) + " beside the corner, at " + std::to_string(angle));
      const VyrMathVector along(std::cos(angle), std::sin(angle), 0), aside(-std::sin(angle), std::cos(angle), 0);
      const VyrMathPoint corner(10 + kGap / 2, 10 + kGap / 2, -5);
      const VyrMathPoint start = corner + aside * beside - along * 20;
      VyrBody* const wall = Keep(MakeSheet(*factory_, start, along * 40, kZ * 10));
      VyrBody* const line = Keep(MakePolyline(*factory_, {start + kZ * 5, start + kZ * 5 + along * 40}));
      for (VyrBody* const cutter : {wall, line}) {
        for (const int side : {-1, 1}) {
          const VyrBody* const result = SplitShell(panel, cutter, side);
          ASSERT_TRUE(result);
          EXPECT_NEAR(MeasureArea(result), kWhole / 2, 20 * (beside + kGap));
        }
      }
    }
  }
}

// The fold of the cutter lies hardly farther from the common corner of the panel than the resolution: both of its
// sheets come to that corner, also on either side of it, and nothing is left between them.
TEST_F(SplitsOfJoinedSheets, PassACornerAtAFold) {
  const auto getWay = [](double degrees) {
    const double angle = degrees * kPi / 180;
    return VyrMathVector(std::cos(angle), std::sin(angle), 0);
  };
  const struct {
    int count;  // of sheets round the corner
    double aside, at, ways[2];
  } cases[] = {{4, 0.0009, 175, {6.5, 157}},
               {4, 0.0012, 175, {6.5, 157}},
               {6, 0.0012, 346.1, {13.1, 200.8}},
               {3, 0.0012, 201.6, {40.8, 217}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.count);
    SCOPED_TRACE(it.aside);
    const double turn = 360.0 / it.count;
    VyrListPtrVyrBody around;
    for (int i = 0; i < it.count; ++i) {
      around.Append(Keep(MakeSheet(*factory_, VyrMathO, getWay(i * turn) * 10, getWay((i + 1) * turn) * 10)));
    }
    VyrBody* const panel = Join(around);
    const VyrMathPoint fold = VyrMathPoint(0, 0, -10) + getWay(it.at) * it.aside;
    const VyrMathVector back = getWay(it.ways[0]) * 30, on = getWay(it.ways[1]) * 30;
    VyrListPtrVyrBody folded{Keep(MakeSheet(*factory_, fold + back, -back, kZ * 20)),
                             Keep(MakeSheet(*factory_, fold, on, kZ * 20))};
    CheckParts(panel, Join(folded), MeasureArea(panel), 0.01);
  }
}

// Less of a sheet is cut off there than its gap is wide.
TEST_F(SplitsOfJoinedSheets, CutOffASliverBesideACorner) {
  VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 2, 10, 0.0034);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const panel = Join(sheets, 0.0051);
  for (const auto& [slope, beside] : {std::pair(0.3, -0.004), {1.3, -0.006}, {1.0, 0.006}, {3.0, 0.008}}) {
    SCOPED_TRACE(slope);
    const VyrMathVector along(15, 15 * slope, 0);
    const VyrMathPoint middle(10, 10 + beside, 0);
    VyrBody* const line = Keep(MakePolyline(*factory_, {middle - along, middle + along}));
    CheckParts(panel, line, 400, 1e-3);
  }
}

// The body that the sheets come from had one more at their corner, which ends farther from it.
TEST_F(SplitsOfJoinedSheets, PassACornerWhateverOtherBodiesHaveThere) {
  VyrListPtrVyrBody sheets;
  for (const auto& [x, y] : {std::pair{0.0, 0.0}, {10.01, 0.0}, {10.01, 10.01}, {-0.06, 10.07}}) {
    sheets.Append(Keep(MakeSheet(*factory_, {x, y, 0}, kX * 10, kY * 10)));
  }
  VyrBody* const whole = JoinSheets(sheets, 0.1);
  VyrListPtrVyrCell faces;
  whole->GetAllCells(faces, 2);
  ASSERT_EQ(faces.Size(), 4);
  VyrBody* const part = Keep(factory_->CreateBody());
  VyrShell* const shell = part->CreateShell();
  part->AddDomain(shell);
  for (int i = 1; i <= 3; ++i) shell->AddCell(faces[i], 1);
  part->Freeze();

  const VyrMathVector along(std::cos(1.2), std::sin(1.2), 0), aside(-along.GetY(), along.GetX(), 0);
  const VyrMathPoint start = VyrMathPoint(10.005, 10.005, -5) + aside * 0.05 - along * 20;
  VyrBody* const wall = Keep(MakeSheet(*factory_, start, along * 40, kZ * 10));
  const double area = MeasureArea(SplitShell(part, wall, 1));
  factory_->Remove(whole);
  EXPECT_NEAR(MeasureArea(SplitShell(part, wall, 1)), area, 1e-6);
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

// The drill leaves one sheet and does not reach the next one. A seam of the drill may lie there.
TEST_F(SplitsOfJoinedSheets, ReachIntoTheGapOfJoinedSheets) {
  VyrBody* const panel = MakePanelWithGaps();
  for (const VyrMathDirection& x : {VyrMathDirection(1, 0, 0), VyrMathDirection(1, 1, 0)}) {
    const VyrMathAxis axis({7.025, 5, -5}, x, kZ ^ x, kZ);
    VyrBody* const drill = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, 3, 10)));
    CheckHole(panel, drill, 9 * kPi, 0.02);
  }
}

// The seam of the upper tube lies less than half a gap beside the place where the rim leaves that. The surfaces of both
// reach farther than their sheets.
TEST_F(SplitsOfJoinedSheets, PunchATubeBesideItsSeam) {
  constexpr double kGap = 0.037, kTurn = 0.0314;
  const VyrMathVector x(std::cos(kTurn), std::sin(kTurn), 0), y(-std::sin(kTurn), std::cos(kTurn), 0);
  VyrListPtrVyrBody tubes;
  for (const auto& [low, end, side] : {std::tuple(0.0, 50.0, 1), {40 + kGap, 50 + kGap, -1}}) {
    VyrBody* const whole = Keep(Cylinder(AxisAt({0, 0, low}, x, y), 100, 60)(*factory_));
    tubes.Append(SplitShell(whole, Keep(MakeSheet(*factory_, {-200, -200, end}, kX * 400, kY * 400)), side));
  }
  CheckHole(Join(tubes), Keep(Cylinder(AxisAt({60, 0, 39.5}, kY, kZ), 11, 100)(*factory_)), 380.47, 0.1);
}

// The rim leaves a sheet that ends beside the joined edge. The seam of the punch lies in the gap, or as near to it.
TEST_F(SplitsOfJoinedSheets, DipIntoTheGapOfJoinedSheets) {
  constexpr struct {
    double x, y, radius, seam;
  } kPunches[] = {{12.256, 6.907, 2.25, 1.3},
                  {8.764, 12.032, 1.357, 0.188},
                  {10.987, 7.035, 1, 5.888},
                  {8.886, 11.861, 1.132, 0},
                  {13.0184, 15.3247, 2.9727, 3.1329}};
  VyrBody* const panel = MakePanelWithGaps();
  for (const auto& [x, y, radius, seam] : kPunches) {
    SCOPED_TRACE(x);
    const VyrMathVector toSeam(std::cos(seam), std::sin(seam), 0);
    VyrBody* const punch = Keep(Cylinder(AxisAt({x, y, -5}, toSeam, kZ ^ toSeam), radius, 10)(*factory_));
    const double hole = kPi * radius * radius;
    CheckHole(panel, punch, hole, 0.1);
  }
}

// One edge of the box passes beside the corner: just inside a sheet, in a gap, or where no sheet is near. The faces
// beside it may leave one sheet for the next but one.
TEST_F(SplitsOfJoinedSheets, EndBesideTheCornerOfJoinedSheets) {
  constexpr struct {
    double x, y, turn, length, width;
  } kBoxes[] = {{9.997, 6.957, 0, 5.5, 3.097},
                {9.995, 10.021, 5.179, 1.7305, 1.2392},
                {10.0421, 9.9812, 0.9548, 5.8209, 4.2856},
                {9.9983, 10.0413, 0.6087, 1.2988, 1.3335},
                {10.0173, 10.0648, 3.1795, 4.5943, 1.1349},
                {10.0635, 10.022, 4.4831, 3.9117, 1.3143},
                {10.0039, 10.0946, 1.1967, 3.8653, 1.8545},
                {10.0681, 10.0318, 0.4736, 2.8485, 4.8067}};
  VyrBody* const panel = MakePanelWithGaps();
  for (const auto& [x, y, turn, length, width] : kBoxes) {
    SCOPED_TRACE(x);
    CheckHole(panel, MakeTurnedBox({x, y, -5}, turn, length, width), length * width, 0.5);
  }
}

// Between the seam and the corner of four sheets the punch runs in the gap.
TEST_F(SplitsOfJoinedSheets, ReachIntoTheGapBesideACorner) {
  VyrBody* const panel = MakePanelWithGaps();
  for (const double radius : {1.2414, 1.26, 1.29}) {
    VyrBody* const punch = Keep(Cylinder(AxisAt({8.76, 10.147, -5}, kX, kY), radius, 10)(*factory_));
    const double hole = kPi * radius * radius;
    CheckHole(panel, punch, hole, 0.2);
  }
}

// A small part of each sheet. The rest of the punch is in the gaps between.
TEST_F(SplitsOfJoinedSheets, ReachAroundTheCornerOfJoinedSheets) {
  VyrBody* const punch = Keep(Cylinder(AxisAt({10.049, 10.1745, -5}, kX, kY), 0.2632, 10)(*factory_));
  CheckHole(MakePanelWithGaps(), punch, 0.17237, 0.001);
}

// The place of the corner is known no better than the gap is wide.
TEST_F(SplitsOfJoinedSheets, EndInTheGapOfJoinedSheetsAtACorner) {
  const VyrMathVector across(std::sqrt(0.5), std::sqrt(0.5), 0), along(-std::sqrt(0.5), std::sqrt(0.5), 0);
  VyrBody* const near = Keep(MakeSheet(*factory_, VyrMathO + across * -10 + along * -5, across * 10, along * 10));
  VyrBody* const far = Keep(MakeSheet(*factory_, VyrMathO + across * 0.05 + along * -5, across * 10, along * 10));
  VyrListPtrVyrBody sheets{near, far};
  VyrBody* const box = Keep(Box({-2.98, -2.98, -1.5}, 3)(*factory_));
  const VyrBody* const result = SplitShell(Join(sheets), box, -1);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureArea(result), 9, 3 * 0.05);
}
