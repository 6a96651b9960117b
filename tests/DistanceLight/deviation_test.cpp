/*
 * Tests the deviation between two bodies, the greatest of the distances from places on the second
 * body to the nearest face that sees them on the first. Most tests build the whole operator
 * through Make and call Run before reading distance and points. Two others drive the refining step
 * alone from a given start point. The shapes are chosen so that the answer can be read from
 * heights above a flat plate or from small offsets.
 */
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDistanceBodyBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"
#include "VyrMathConstants.h"
#include "VyrNewtonConvergeDistanceMax.h"
#include "VyrPoint.h"

namespace {

// How far the second body strays from the first.
class Deviation : public CellsTest {
protected:
  // The caller owns the operator, and nothing is computed until Run. The order matters: the first
  // body is the reference, the second the one that strays.
  std::unique_ptr<VyrDistanceBodyBody> Make(VyrBody* first, VyrBody* second) {
    return std::unique_ptr<VyrDistanceBodyBody>(
        VyrCreateDistanceBodyBodyLight(factory_, &data_, first, second, VyrDistanceBodyBody::Deviation,
                                       VyrDistanceBodyBody::Perpendicular, VyrSkillAdvanced));
  }
};

}  // namespace

TEST_F(Deviation, IsReachedInFacesOnEdgesAndAtCorners) {
  VyrGeoFactory& f = *factory_;
  VyrBody* const plate = Keep(MakeSheet(f, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  const VyrMathVector slanted(std::sin(0.3), 0, std::cos(0.3));
  // The plate lies in z = 0 and reaches beyond every second body, so the deviation is simply the
  // greatest height. The corner is at 1 + 2 + 1 = 4, the ball's top at 10 + 3 = 13. The cylinder's
  // top centre is at 5 + 10 * cos(0.3), and its tilted rim rises another 4 * sin(0.3).
  const struct {
    const char* name;
    VyrBody* second;
    double deviation;
  } rows[] = {
      {"a parallel plate", Keep(MakeSheet(f, {0, 0, 5}, {10, 0, 0}, {0, 10, 0})), 5},
      {"the plate itself", Keep(MakeSheet(f, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0})), 0},
      {"a corner", Keep(MakeSheet(f, {0, 0, 1}, {10, 0, 2}, {0, 10, 1})), 4},
      {"the top of a ball", Keep(MakeFreeShells(MakeSphere(f, VyrMathAxis::FromNormal({1, 2, 10}, {1, 2, 1}), 3))), 13},
      {"the rim of a cylinder",
       Keep(MakeFreeShells(MakeCylinder(f, VyrMathAxis::FromNormal({0, 0, 5}, slanted), 4, 10))),
       5 + 10 * std::cos(0.3) + 4 * std::sin(0.3)},
      {"the tip of a cone", Keep(MakeFreeShells(MakeCone(f, VyrMathAxis(), 10, 20))), 20},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const auto distance = Make(plate, row.second);
    // Most rows expect more than 1, so a bound that took effect here would spoil them.
    distance->SetDistanceUpperBound(1);  // of minimum distances only
    ASSERT_EQ(distance->Run(), 0);
    EXPECT_NEAR(distance->GetDistance(), row.deviation, 1e-5);
    VyrMathPoint points[2];
    distance->GetPoints(points[0], points[1]);
    EXPECT_NEAR(points[0].GetZ(), 0, 1e-6);
    EXPECT_NEAR(points[1].GetZ(), row.deviation, 1e-5);
  }
}

// A place near one face also lies over a far one: the near one counts.
TEST_F(Deviation, TakesTheNearestFaceForEachPlace) {
  VyrBody* const shell = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 40, 40, 40)));
  // The sheet at z = 41 is 1 above the top face and 41 above the bottom one.
  const auto distance = Make(shell, Keep(MakeSheet(*factory_, {10, 10, 41}, {20, 0, 0}, {0, 20, 0})));
  testing::internal::CaptureStdout();
  const int status = distance->Run();
  // The run must print nothing. Capturing ends here, before the status is asserted, so a failed
  // run does not leave the output captured.
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  ASSERT_EQ(status, 0);
  EXPECT_NEAR(distance->GetDistance(), 1, 1e-6);
}

// Beyond the edge of a bent plate none of the near faces is seen, but far ones are.
TEST_F(Deviation, LeavesOutPlacesBeyondEdges) {
  VyrBody* const plate = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}}));
  // The raised wall ends at z = 10.1, just past the edge of the first wall at 10. Those places
  // still lie over the border of the floor, and counting them would give 10.1 instead of 0.1.
  const auto distance = Make(plate, Keep(MakeStrip(*factory_, {{0, 0, 0.1}, {10, 0, 0.1}, {10, 0, 10.1}})));
  ASSERT_EQ(distance->Run(), 0);
  EXPECT_NEAR(distance->GetDistance(), 0.1, 1e-6);
}

// The top of the ball lies on one side or the other of the edge on which the search begins.
TEST_F(Deviation, IsRefinedAcrossEdges) {
  VyrBody* const plate = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  for (const double turn : {-0.1, 0.1}) {
    const VyrMathVector up(std::sin(turn), 0, std::cos(turn)), side(std::cos(turn), 0, -std::sin(turn));
    VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, {{0, 0, 10}, up, side}, 3)));
    for (const bool isOnBall : {true, false}) {
      // A factor of 3 puts the start on the ball, 4 puts it 1 outside, where the refining must
      // fail and leave a warning.
      const VyrMathPoint start = VyrMathPoint(0, 0, 10) + up * (isOnBall ? 3 : 4);
      VyrNewtonConvergeDistanceMax refining(plate, ball, {0, 0, 0}, start, factory_, &data_);
      refining.SetWarningMode(VyrKroWarningOn);
      EXPECT_EQ(refining.Run() == 0, isOnBall);
      const std::unique_ptr<VyrTopOpInError> warning(refining.GetWarning());
      EXPECT_EQ(warning == nullptr, isOnBall);
      if (!warning) {
        EXPECT_NEAR(refining.GetDistance(), 13, 1e-8);
        continue;
      }
      VyrListPtr<VyrKroDiagnosis> diagnoses;
      warning->GetDiagnosisList(diagnoses, 1);
      EXPECT_STREQ(diagnoses[1]->GetMsgId(), "TopOpInDistanceMaxWarning_ERR_5019");
    }
  }
}

// Up a slope, to the border of the first body and on along it to the corner.
TEST_F(Deviation, IsRefinedOverTheBorderOfTheFirstBody) {
  VyrBody* const plate = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  const VyrMathVector up(std::cos(0.5), std::sin(0.5), 0.1), level(-std::sin(0.5), std::cos(0.5), 0);
  // The slope is centred on (0, 0, 10), and its height is 10 + 0.1 * (x * cos(0.5) + y *
  // sin(0.5)). Over the plate this is greatest at the corner (50, 50), about 16.79. The slope
  // reaches 80 each way along up and level, and the corner needs only about 68 and 20 of that.
  VyrBody* const slope = Keep(MakeSheet(*factory_, VyrMathPoint(0, 0, 10) - (up + level) * 80, up * 160, level * 160));
  VyrNewtonConvergeDistanceMax refining(plate, slope, {0, 0, 0}, {0, 0, 10}, factory_, &data_);
  ASSERT_EQ(refining.Run(), 0);
  EXPECT_NEAR(refining.GetDistance(), 10 + 5 * (std::cos(0.5) + std::sin(0.5)), 1e-3);
}

TEST_F(Deviation, IsAskedOfFacesOnly) {
  VyrBody* const plate = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // A polyline has no faces, which is an error and throws. The sheet below is valid input without
  // an answer, so it gives a nonzero status instead.
  EXPECT_THROW(Make(plate, Keep(MakePolyline(*factory_, {{0, 0, 1}, {5, 0, 1}})))->Run(), VyrTopOpIntError);
  // Beside the plate nothing looks at it along its normal.
  EXPECT_NE(Make(plate, Keep(MakeSheet(*factory_, {20, 0, 3}, {5, 0, 0}, {0, 5, 0})))->Run(), 0);
}
