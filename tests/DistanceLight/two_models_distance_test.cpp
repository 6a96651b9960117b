/*
 * Measures distances between a box in one container and a ball in another, each placed by a
 * transformation of its own. An operator is created, run, and asked for distance, points and
 * cells; with the basic skill the tests read results straight away, with the advanced one they
 * call Run themselves. Sides can be replaced afterwards, which clears the result until the next
 * Run. Support cells and link points belong to the models, while result points are in the common
 * space.
 */
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDistanceBodyBody2.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrPoint.h"

namespace {

// Bodies of two models, each moved into a common space.
class TwoModels : public CellsTest {
protected:
  ~TwoModels() override {
    // The guard must go before its container is closed. Members are destroyed only after this
    // body, so left alone the guard would work on a closed container.
    otherGuard_ = nullptr;
    VyrCloseKroContainer(other_);
  }

  // Declared before the ball and the guard, which are both initialised from it.
  VyrGeoFactory* const other_ = VyrCreateKroContainer();
  VyrBody* const box_ = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrBody* const ball_ = MakeSphere(*other_, VyrMathAxis::FromNormal({0, 0, 0}, {0, 0, 1}), 3);
  std::unique_ptr<FactoryGuard> otherGuard_ = std::make_unique<FactoryGuard>(other_);
  // The box stands on its head there: x 0 to 10, y -20 to 0, z -30 to 0.
  const VyrMathTransformation turn_{VyrPI, VyrMathLine(VyrMathO, VyrMathVector(1, 0, 0))};
  const VyrMathTransformation shift_ = Shift({5, -8, 9});

  static VyrMathTransformation Shift(const VyrMathVector& by) { return {VyrMathTransformation().GetMatrix(), by}; }
  static void ExpectPoints(VyrDistanceBodyBody2& distance, const VyrMathPoint& first, const VyrMathPoint& second) {
    VyrMathPoint points[2];
    distance.GetResultPoints(points[0], points[1]);
    EXPECT_NEAR(points[0].DistanceTo(first), 0, 1e-6);
    EXPECT_NEAR(points[1].DistanceTo(second), 0, 1e-6);
  }
};

}  // namespace

TEST_F(TwoModels, AreMeasuredWhereTheyAreMoved) {
  const std::unique_ptr<VyrDistanceBodyBody2> distance(
      VyrCreateDistanceBodyBody2Light(&data_, factory_, box_, turn_, other_, ball_, shift_, VyrSkillBasic));
  ASSERT_TRUE(distance);
  // The turned box has its top at z = 0, and the ball of radius 3 is centred at z = 9, so 9 - 3 =
  // 6.
  EXPECT_NEAR(distance->GetDistance(), 6, 1e-6);
  ExpectPoints(*distance, {5, -8, 0}, {5, -8, 6});
  VyrCell* cells[2] = {};
  distance->GetSupportCells(cells[0], cells[1]);
  // The face at z = 0 is the bottom of the box in its own model; the half turn makes it the top,
  // which faces the ball.
  EXPECT_EQ(cells[0], CellAt<VyrFace>(box_, {5, 10, 0}));
  EXPECT_EQ(ball_->Owns(cells[1]), 1);
  // Each in its own model, new ones at each call.
  for (int i = 0; i < 2; ++i) {
    VyrPoint* points[2] = {};
    distance->GetLinkPoints(points[0], points[1]);
    // Taken back into the model: the half turn maps (5, -8, 0) to (5, 8, 0), and the shift maps
    // (5, -8, 6) to (0, 0, -3).
    EXPECT_NEAR(Keep(points[0])->GetMathPoint().DistanceTo({5, 8, 0}), 0, 1e-6);
    EXPECT_NEAR(points[1]->GetMathPoint().DistanceTo({0, 0, -3}), 0, 1e-6);
    // This point stands in the other container, so it is removed there.
    other_->Remove(points[1]);
  }
}

TEST_F(TwoModels, OneSideIsReplaced) {
  const std::unique_ptr<VyrDistanceBodyBody2> distance(
      VyrCreateDistanceBodyBody2Light(&data_, factory_, box_, turn_, other_, ball_, shift_, VyrSkillAdvanced));
  // Near, far and near again, so that neither an old result nor an old bound may carry over: the
  // distances are 6, 1, 97 and 4.
  for (const double height : {9.0, 4.0, 100.0, 7.0}) {
    distance->ReplaceBody(ball_, other_, ball_, Shift({5, -8, height}));
    EXPECT_EQ(distance->GetDistance(), VyrdoubleMax);
    EXPECT_EQ(distance->Run(), 0);
    EXPECT_NEAR(distance->GetDistance(), height - 3, 1e-6);
  }
  // What fits neither side changes nothing.
  VyrBody* const stranger = Keep(MakePointBody(*factory_, {0, 0, 0}));
  // In turn: the body to replace is on neither side, the new body of the ball's side comes from
  // the box's container, and the new body does not belong to the container named.
  distance->ReplaceBody(stranger, other_, ball_, {});
  distance->ReplaceBody(ball_, factory_, stranger, {});
  distance->ReplaceBody(ball_, other_, box_, {});
  EXPECT_NEAR(distance->GetDistance(), 4, 1e-6);
  // The last distance is 4, so with a bound of 3.5 the run has no result and says so by returning
  // 1.
  distance->SetDistanceUpperBound(3.5);
  EXPECT_EQ(distance->Run(), 1);
  EXPECT_EQ(distance->GetDistance(), VyrdoubleMax);
}

// Target cells are those of the body that goes: of the new one all counts.
TEST_F(TwoModels, ASideWithTargetCellsIsReplaced) {
  const std::unique_ptr<VyrDistanceBodyBody2> distance(
      VyrCreateDistanceBodyBody2Light(&data_, factory_, box_, {}, other_, ball_, Shift({5, 5, 50}), VyrSkillAdvanced));
  // Only the bottom at z = 0 counts, so the ball, whose lowest point is at 47, is 47 away and not
  // 17 as from the lid.
  distance->SetTargetCells({CellAt<VyrFace>(box_, {5, 10, 0})}, {});
  EXPECT_EQ(distance->Run(), 0);
  EXPECT_NEAR(distance->GetDistance(), 47, 1e-6);
  distance->ReplaceBody(box_, factory_, Keep(MakeBox(*factory_, {0, 0, 10}, 10, 20, 30)), {});
  EXPECT_EQ(distance->Run(), 0);
  // The new box reaches up to z = 40. Were the target still in force, its bottom at z = 10 would
  // give 37.
  EXPECT_NEAR(distance->GetDistance(), 7, 1e-6);
}

// Points on a cell would else stand in the model in which it does not.
TEST_F(TwoModels, RefuseWhatIsGoneOrStandsInTheOtherOne) {
  VyrBody* const removed = MakeBox(*factory_, {0, 0, 0}, 10, 10, 10);
  factory_->Remove(removed);
  for (VyrBody* const first : {removed, box_}) {
    const std::unique_ptr<VyrDistanceBodyBody2> distance(
        VyrCreateDistanceBodyBody2Light(&data_, factory_, first, turn_, other_, ball_, shift_, VyrSkillAdvanced));
    // The target given for the first side is a face of the second body, so the run must refuse it
    // although both bodies are valid.
    if (first == box_) distance->SetTargetCells({CellsOf<VyrFace>(ball_)[1]}, {});
    EXPECT_EQ(distance->Run(), 1);
    EXPECT_EQ(distance->GetDistance(), VyrdoubleMax);
  }
  const std::unique_ptr<VyrDistanceBodyBody2> distance(
      VyrCreateDistanceBodyBody2Light(&data_, factory_, box_, turn_, other_, ball_, shift_, VyrSkillBasic));
  distance->ReplaceBody(box_, factory_, removed, turn_);
  EXPECT_EQ(distance->Run(), 1);
  // A side that holds a removed body can still be named by it and replaced, after which the
  // operator works again.
  distance->ReplaceBody(removed, factory_, box_, turn_);
  EXPECT_EQ(distance->Run(), 0);
  EXPECT_NEAR(distance->GetDistance(), 6, 1e-6);
}

TEST_F(TwoModels, CellsAndDomainsStandForThemselves) {
  VyrFace *const roof = CellAt<VyrFace>(box_, {5, 10, 30}), *const skin = CellsOf<VyrFace>(ball_)[1];
  const auto run = [&](VyrDistanceBodyBody2* made, VyrCell* support) {
    // Takes over the operator, so that each call in the test cleans up after itself.
    const std::unique_ptr<VyrDistanceBodyBody2> distance(made);
    VyrCell* cells[2] = {};
    distance->GetSupportCells(cells[0], cells[1]);
    EXPECT_EQ(cells[0], support);
    return distance->GetDistance();
  };
  // The roof lies at z = -30 there.
  const VyrMathTransformation below = Shift({5, -8, -40});
  EXPECT_NEAR(
      run(VyrCreateDistanceBodyBody2Light(&data_, factory_, roof, turn_, other_, skin, shift_, VyrSkillBasic), roof),
      36, 1e-6);
  EXPECT_NEAR(run(VyrCreateDistanceBodyBody2Light(&data_, factory_, ShellOf(box_), turn_, other_, ShellOf(ball_), below,
                                                  VyrSkillBasic),
                  roof),
              7, 1e-6);

  // Both bodies in one container are refused at creation already, with a null pointer. The
  // container made with other arguments below is refused only by the run.
  EXPECT_EQ(VyrCreateDistanceBodyBody2Light(&data_, factory_, box_, turn_, factory_, box_, shift_, VyrSkillBasic),
            nullptr);
  VyrGeoFactory* const coarse = VyrCreateKroContainer(3, 0.1);
  VyrBody* const point = MakePointBody(*coarse, {0, 0, 0});
  const std::unique_ptr<VyrDistanceBodyBody2> distance(
      VyrCreateDistanceBodyBody2Light(&data_, factory_, box_, turn_, coarse, point, shift_, VyrSkillAdvanced));
  EXPECT_EQ(distance->Run(), 1);
  VyrCloseKroContainer(coarse);
}
