#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "TestBodies.h"

// Round bodies taken apart, moved by less than a tolerance, joined and cut again.
namespace {

// The pole or apex of either half has a place of its own, and the wall passes beside one of them.
class HalvesThatMoved : public CutTest {
protected:
  VyrBody* MakeWall(double angle, double besideAxis = 0) {
    const VyrMathVector along(-std::sin(angle), std::cos(angle), 0);
    const VyrMathPoint middle = VyrMathPoint(0, 0, -20) + (along ^ kZ) * besideAxis;
    return Keep(MakeSheet(*factory_, middle - along * 20, along * 40, kZ * 40));
  }
  VyrBody* JoinHalves(VyrBody* body, VyrBody* wall, const VyrMathVector& apart) {
    VyrBody* const half = Keep(SplitShell(body, wall, 1));
    VyrListPtrVyrBody halves{Keep(SplitShell(body, wall, -1)), Keep(MakeMoved(half, VyrMathTransformation({}, apart)))};
    return Keep(JoinSheets(halves, 2 * apart.Norm()));
  }
  void CheckHalves(VyrBody* joined, VyrBody* wall, double area, double gap) {
    for (const int side : {-1, 1}) {
      VyrBody* const result = SplitShell(joined, wall, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), area / 2, 20 * gap);
      EXPECT_EQ(FindFaults(result), "");
    }
  }
  // Halves of a solid part again along other walls through its axis.
  void CheckThroughAxis(VyrBody* solid, double area) {
    constexpr double kGap = 0.01;
    VyrBody *const body = Keep(MakeFreeShells(solid)), *const first = MakeWall(0.5);
    for (const VyrMathVector& apart : {VyrMathVector(0, 1, 0), {0.5, -0.7, 0.5}}) {
      VyrBody* const joined = JoinHalves(body, first, apart * kGap);
      for (const double angle : {0.9, 1.7, 2.8}) {
        SCOPED_TRACE("at " + std::to_string(angle) + " apart " + std::to_string(apart.GetX()));
        CheckHalves(joined, MakeWall(angle), area, kGap);
      }
    }
  }
  static void CheckClosed(VyrBody* joined) {
    ASSERT_TRUE(joined);
    EXPECT_EQ(FindFaults(joined), "");
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(joined)) EXPECT_EQ(edge->GetNbBoundedCells(joined), 2);
  }
};

}  // namespace

TEST_F(HalvesThatMoved, PartThroughTheirPole) {
  constexpr double kRadius = 5;
  CheckThroughAxis(MakeSphere(*factory_, VyrMathAxis(), kRadius), 4 * kPi * kRadius * kRadius);
}

TEST_F(HalvesThatMoved, PartThroughTheirApex) {
  constexpr double kRadius = 5, kHeight = 8;
  CheckThroughAxis(MakeCone(*factory_, VyrMathAxis(), kRadius, kHeight),
                   kPi * kRadius * (kRadius + std::hypot(kRadius, kHeight)));
}

// The wall passes so near to the apex that its edge bends there within the gap.
TEST_F(HalvesThatMoved, JoinWhereTheirEdgeTurnsRoundTheApex) {
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 9, 19)));
  constexpr struct {
    double wall, besideAxis, gap;
  } kCases[] = {{0.1, 0.002, -0.003}, {3.43, 0.003, -0.02}, {2.32, 0.002, 0.02}};
  for (const auto& [wall, besideAxis, gap] : kCases) {
    SCOPED_TRACE(wall);
    const VyrMathVector apart(0.3 * std::cos(wall) * gap, 0.3 * std::sin(wall) * gap, 0.95 * gap);
    CheckClosed(JoinHalves(cone, MakeWall(wall, besideAxis), apart));
  }
}

// Round the apex of a slim cone its halves are narrower than their gap. The wall passes there from one to the other.
TEST_F(HalvesThatMoved, PartBesideTheApexOfASlimCone) {
  constexpr double kHeight = 20;
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 5, kHeight)));
  CheckHalves(JoinHalves(cone, MakeWall(2.044), {0.006, 0.003, -0.01}), MakeWall(3.595, 0.002),
              kPi * 5 * (5 + std::hypot(5, kHeight)), 0.02);
}

// The apex has no gap, but its faces have one elsewhere: the short way round the apex stays.
TEST_F(HalvesThatMoved, PartBesideAnApexWithoutAGap) {
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 5, 8)));
  VyrBody* const floor = Keep(MakeSheet(*factory_, {-20, -20, 4}, kX * 40, kY * 40));
  VyrBody* const joined = JoinHalves(cone, floor, {-0.003, -0.002, -0.003});
  for (const double besideAxis : {0.0015, 0.005}) {
    CheckHalves(joined, MakeWall(1.57, besideAxis), kPi * 5 * (5 + std::hypot(5, 8)), 0.01);
  }
}

// Between both walls a face is left that is hardly wider than the gap. Beside the axis the wall passes the pole, too.
TEST_F(HalvesThatMoved, PartBesideTheirSeam) {
  constexpr double kRadius = 6;
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), kRadius)));
  const struct {
    double seam, wall;
    VyrMathVector apart;
    double besideAxis = 0;
  } cases[] = {{3.8456, 0.6935, {-0.00225, 0.00041, 0.0008}},
               {1.2735, 4.4086, {0.00542, -0.00875, -0.01669}},
               {2.7234, 5.7181, {-0.00366, 0.00306, 0.00052}},
               {4.7564, 7.4262, {0.00152, 0.01803, 0.00853}, -0.02625},
               {1.7057, 4.4525, {-0.00057, -0.00043, -0.00018}}};
  for (const auto& [seam, wall, apart, besideAxis] : cases) {
    SCOPED_TRACE(seam);
    CheckHalves(JoinHalves(ball, MakeWall(seam), apart), MakeWall(wall, besideAxis), 4 * kPi * kRadius * kRadius,
                apart.Norm() + 2 * std::abs(besideAxis));
  }
}

// On the short way from the joined edge to the seam the wall meets both sheets, farther apart than the resolution.
TEST_F(HalvesThatMoved, PartBesideTheSeamOfACylinder) {
  VyrBody* const cylinder = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 5, 10)));
  const VyrMathPoint atSeam(5, 0, 4);
  const auto makeWall = [&](const VyrMathPoint& middle, const VyrMathVector& normal) {
    const VyrMathVector x = normal ^ kY, along = x / x.Norm(), y = normal ^ along, up = y / y.Norm();
    return Keep(MakeSheet(*factory_, middle - along * 40 - up * 40, along * 80, up * 80));
  };
  VyrBody* const joined = JoinHalves(cylinder, makeWall(atSeam, {0.04, -0.56, -0.83}), {0.0084, 0.0052, -0.0174});
  const VyrMathVector across(-0.93, 0.32, 0.17);
  VyrBody* const wall = makeWall(atSeam + across * 0.01, across);
  CheckParts(joined, wall, MeasureArea(joined), 0.1);
}

// The wall passes the pole as closely as the resolution, or a little farther off.
TEST_F(HalvesThatMoved, JoinAgainWhenCutBesideTheirPole) {
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 5)));
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 5, 8)));
  const struct {
    VyrBody* body;
    double angle, besideAxis;
  } cases[] = {
      {ball, 2.684, 0.00138},
      {cone, 0.803, -0.00097},
      {cone, 2.69, -0.00031},
      {cone, 2.109, 0.0006},
  };
  for (const auto& [body, angle, besideAxis] : cases) {
    SCOPED_TRACE(angle);
    CheckClosed(JoinHalves(body, MakeWall(angle, besideAxis), {0.003, -0.004, 0.003}));
  }
}

// Beside the pole a short part of the seam lies between the wall and the other part of the seam. The edge of the cone
// bends there, and a foot lies beyond the bend.
TEST_F(HalvesThatMoved, JoinAgainWhenCutAslantBesideTheirPole) {
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 5)));
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 5, 8)));
  const struct {
    VyrBody* body;
    double height, angle, besidePole, tilt;
    VyrMathVector apart;
  } cases[] = {{ball, 5, 2.421, 0.0024, -0.24, {0.003, 0.003, 0.003}},
               {ball, 5, 5.984, -0.00137, 0.44, {-0.003, -0.003, -0.003}},
               {ball, 5, 5.919, -0.00263, 0.16, {0.003, 0.003, 0.003}},
               {cone, 8, 5.909, 0.0023, 0.3, {-0.0011, -0.0021, -0.0055}}};
  for (const auto& [body, height, angle, besidePole, tilt, apart] : cases) {
    SCOPED_TRACE(angle);
    const VyrMathVector aside(std::cos(angle), std::sin(angle), 0), along = aside ^ kZ, up = kZ - aside * tilt;
    const VyrMathPoint start = VyrMathPoint(0, 0, height) + aside * besidePole - along * 20 - up * 20;
    for (const double side : {-1, 1}) {
      VyrBody* const wall = Keep(MakeSheet(*factory_, start, along * 40, up * 40));
      CheckClosed(JoinHalves(body, wall, apart * side));
    }
  }
}
