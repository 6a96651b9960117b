/*
 * Measures from a point to a body or to a list of cells, with one operator used again for many
 * points. Make creates the operator, and Measure sets the point, runs it and checks the foot
 * against the distance. Answers, bounds and modes stay with the operator between runs, so the
 * order of the measurements is part of what is tested. The last test records a run and compares
 * its replay with the original.
 */
#include <random>

#include "CellsTest.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrDistancePointBody.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrPoint.h"

namespace {

class PointDistance : public CellsTest {
protected:
  using Distance = std::unique_ptr<VyrDistancePointBody>;

  template <class Input>
  Distance Make(const Input& input) {
    return Distance(VyrCreateDistancePointBody(input, &data_));
  }
  // Infinite when there is no answer; else the result point lies that far away.
  static double Measure(VyrDistancePointBody& distance, const VyrMathPoint& point) {
    distance.SetPoint(point);
    if (distance.Run() != 0) return VyrMathInfinite;
    VyrMathPoint foot;
    distance.GetResultPoint(foot);
    // With the zero sign mode a point inside a volume gets 0 although its foot is elsewhere, so
    // the foot is checked only for other answers. Inside, the distance may be negative, hence the
    // absolute value.
    if (distance.GetDistance() != 0) {
      EXPECT_NEAR(foot.DistanceTo(point), std::abs(distance.GetDistance()), 1e-6);
    }
    return distance.GetDistance();
  }
};

}  // namespace

TEST_F(PointDistance, FollowsAMovingPoint) {
  const VyrMathPoint centre(5, -3, 2);
  const auto ball = Make(Keep(MakeSphere(*factory_, VyrMathAxis::FromNormal(centre, {1, 2, 3}), 10)));
  std::mt19937 random(1);
  std::uniform_real_distribution<> step(-4, 4), leap(-200, 200);
  VyrMathPoint at = centre;
  for (int i = 0; i < 60; ++i) {
    // Nine short steps are followed by a leap, so whatever is kept from the last answer is useful
    // at first and then far off.
    at = i % 10 == 9 ? VyrMathPoint(leap(random), leap(random), leap(random))
                     : at + VyrMathVector(step(random), step(random), step(random));
    EXPECT_NEAR(Measure(*ball, at), at.DistanceTo(centre) - 10, 1e-6) << i;
  }
  // A point that is no number must fail and leave no former answer behind. The next point, 12 from
  // the centre, shows that the operator still works.
  EXPECT_EQ(Measure(*ball, {0, std::nan(""), 0}), VyrMathInfinite);
  EXPECT_EQ(ball->GetDistance(), VyrMathInfinite);
  EXPECT_EQ(ball->GetResultPoint(), nullptr);
  EXPECT_NEAR(Measure(*ball, centre + VyrMathVector(0, 0, 12)), 2, 1e-6);
}

TEST_F(PointDistance, HasTheSignAskedForInsideAVolume) {
  const auto box = Make(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  const struct {
    VyrDistanceSignMode mode;
    double inside;
  } rows[] = {{VyrDistanceSignModeDefault, -2},
              {VyrDistanceSignModeZero, 0},
              {VyrDistanceSignModeSigned, -2},
              {VyrDistanceSignModeUnsigned, 2}};
  for (const auto& row : rows) {
    box->SetSignMode(row.mode);
    // Each answer bounds the next search, but a zero does not.
    for (const double height : {8.0, 13.0, 8.0, 7.9}) {
      // The table holds the answer at height 8, which is 2 below the top, and the formula scales
      // it: at 7.9 the signed modes expect -2 * 2.1 / 2 = -2.1. Above the box the mode makes no
      // difference.
      const double expected = height > 10 ? height - 10 : row.inside * (10 - height) / 2;
      EXPECT_NEAR(Measure(*box, {5, 5, height}), expected, 1e-9) << row.mode << " " << height;
    }
  }
}

TEST_F(PointDistance, KeepsToCellsAndBounds) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrFace *const floor = CellAt<VyrFace>(box, {5, 5, 0}), *const wall = CellAt<VyrFace>(box, {0, 5, 5});
  const auto cells = Make(VyrListPtrVyrCell{floor, wall});
  // The point is 4 from the wall and 7 from the floor. At height 3 the floor becomes the nearer
  // one.
  EXPECT_NEAR(Measure(*cells, {4, 5, 7}), 4, 1e-9);
  EXPECT_EQ(cells->GetResultCell(), wall);
  EXPECT_NEAR(Measure(*cells, {4, 5, 3}), 3, 1e-9);
  EXPECT_EQ(cells->GetResultCell(), floor);
  EXPECT_NEAR(Keep(cells->GetResultPoint())->GetMathPoint().DistanceTo({4, 5, 0}), 0, 1e-9);

  // The bound stays for the following runs: 3 is beyond it and gives no answer, 2 is within it.
  cells->SetDistanceUpperBound(2.5);
  EXPECT_EQ(Measure(*cells, {4, 5, 3}), VyrMathInfinite);
  EXPECT_EQ(cells->GetResultCell(), nullptr);
  EXPECT_NEAR(Measure(*cells, {4, 5, 2}), 2, 1e-9);

  unsigned char isNormal = 7;
  // Until the information is enabled, the call fails and leaves its argument as it was.
  EXPECT_NE(cells->GetNormalProjectionInfo(isNormal), 0);
  EXPECT_EQ(isNormal, 7);
  cells->EnableNormalProjectionInfo();
  // At x = 4 the foot lies straight below, inside the floor. At x = 11 it is on the border at x =
  // 10, sqrt(5) away, which is still within the bound of 2.5.
  for (const auto& [x, expected] : {std::pair(4, 1), std::pair(11, 0)}) {
    Measure(*cells, {double(x), 5, 2});
    EXPECT_EQ(cells->GetNormalProjectionInfo(isNormal), 0);
    EXPECT_EQ(isNormal, expected) << x;
  }

  VyrGeoFactory* const other = VyrCreateKroContainer();
  VyrFace* const foreign = CellsOf<VyrFace>(MakeBox(*other, {0, 0, 0}, 1, 1, 1))[1];
  // Cells of two factories, an empty list and a null after a cell are refused, while a null before
  // the only cell is accepted.
  EXPECT_EQ(Make(VyrListPtrVyrCell{floor, foreign}), nullptr);
  EXPECT_EQ(Make(VyrListPtrVyrCell{floor, nullptr}), nullptr);
  EXPECT_EQ(Make(VyrListPtrVyrCell{}), nullptr);
  EXPECT_NE(Make(VyrListPtrVyrCell{nullptr, floor}), nullptr);
  EXPECT_EQ(Make(static_cast<VyrBody*>(nullptr)), nullptr);
  VyrCloseKroContainer(other);
}

TEST_F(PointDistance, ReachesAConeBesideItsTip) {
  const double radius = 3000, height = 4500, slope = std::hypot(radius, height), away = 7000;
  const auto cone = Make(Keep(MakeCone(*factory_, VyrMathAxis(), radius, height)));
  for (const double fromTip : {0.5, 30.0}) {
    for (const double angle : {0.3, 3.3, 5.0}) {
      const VyrMathVector out(std::cos(angle), std::sin(angle), 0), up(0, 0, 1);
      // The foot lies on the side of the cone, fromTip below the tip, and the point stands off at
      // a right angle, so the distance is exactly away. At 0.5 the tip itself is only about
      // 0.000018 farther, which the tolerance of 1e-6 still tells apart.
      const VyrMathPoint foot = VyrMathPoint(0, 0, height) + (out * radius - up * height) * (fromTip / slope);
      EXPECT_NEAR(Measure(*cone, foot + (out * height + up * radius) * (away / slope)), away, 1e-6)
          << fromTip << " " << angle;
    }
  }
}

TEST_F(PointDistance, IsReplayedFromItsRecord) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const auto describe = [](VyrTopOperator& any) {
    std::ostringstream text;
    VyrKroOutput out(text);
    any.Dump(out);
    any.DumpOutput(out);
    EXPECT_EQ(any.CheckOutput(out), 0) << text.str();
    return text.str();
  };
  Distance distances[] = {Make(box), Make(VyrListPtrVyrCell{CellAt<VyrFace>(box, {5, 5, 0})})};
  for (const Distance& distance : distances) {
    distance->SetSignMode(VyrDistanceSignModeSigned);
    distance->SetDistanceUpperBound(9);
    distance->EnableNormalProjectionInfo();
    // This first answer gives the operator a past, so the recorded run does not start from a fresh
    // one.
    Measure(*distance, {5, 5, 4});
    const auto replayed = ReloadFromRecord<VyrDistancePointBody>(factory_, [&] { Measure(*distance, {5, 5, 3}); });
    ASSERT_TRUE(replayed);
    replayed->Run();
    EXPECT_EQ(describe(*replayed), describe(*distance));
    EXPECT_TRUE(HasOutputOf(factory_, *distance, *replayed, 4));

    Measure(*replayed, {5, 5, 2});
    // After another point the outputs must differ, which shows that the comparison above can fail.
    EXPECT_FALSE(HasOutputOf(factory_, *distance, *replayed, 4));
  }
}
