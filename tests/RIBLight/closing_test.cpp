// Ribs that come back to where they began.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"

namespace {

class Closing : public SectionRibTest {
protected:
  void SetSection(VyrBody* body, const VyrMathPoint& point, const VyrMathVector& normal) {
    const VyrMathAxis axis = VyrMathAxis::FromNormal(point, normal);
    SetShell(Keep(body),
             Keep(factory_->CreatePlane(point, point + axis.GetFirstDirection(), point + axis.GetSecondDirection())));
    macroTool_->SetSuppPropagType(1, 1);  // over sharp edges too
  }
};

}  // namespace

TEST_F(Closing, EndsARibOnItsOwnStart) {
  const double diagonal = 10 * std::sqrt(2);
  const struct {
    const char* what;
    VyrBody* solid;
    VyrMathPoint point;
    VyrMathVector normal;
    VyrMathPoint start;
    double length;
    int nuplets;
  } cases[] = {
      {"six faces", MakeBox(*factory_, VyrMathO, 10, 10, 10), {5, 5, 5}, {1, 1, 1}, {5, 0, 5}, 3 * diagonal, 6},
      {"through corners", MakeBox(*factory_, VyrMathO, 10, 10, 10), VyrMathO, {1, 1, -1}, {5, 0, 5}, 3 * diagonal, 3},
      {"along edges", MakeBox(*factory_, VyrMathO, 10, 10, 10), {5, 5, 5}, {1, 0, 1}, {5, 0, 5}, 20 + 2 * diagonal, 4},
      {"cylinder", MakeCylinder(*factory_, {}, 4, 6), {0, 0, 3}, {0, 0, 1}, {0, 4, 3}, 8 * VyrPI, 2}};
  for (const auto& c : cases) {
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(testing::Message() << c.what << ", direction " << direction);
      SetSection(c.solid, c.point, c.normal);
      StartAt(c.start);
      EXPECT_TRUE(Grow(direction));
      EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
      EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), c.nuplets);
      EXPECT_NEAR(GetLength(), c.length, 1e-6);
      EXPECT_EQ(rib_->GetEndVertex(1, 1), rib_->GetEndVertex(-1, 1));
      EXPECT_FALSE(Grow(-direction));
      rib_.reset();
    }
  }
}

// A circle on the top of a box, which its border cuts where they touch.
TEST_F(Closing, JoinsACircleThatTouchesTheBorder) {
  const struct {
    VyrMathPoint centre;
    double radius;
  } cases[] = {{{5, 5, 6}, 4}, {{5, 4, 6}, 4}, {{5, 5, 6}, 5}};
  for (const auto& c : cases) {
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(testing::Message() << "radius " << c.radius << ", y " << c.centre.GetY() << ", " << direction);
      SetShell(
          Keep(MakeBox(*factory_, VyrMathO, 10, 10, 6)),
          Keep(factory_->CreateCylinder(VyrMathAxis::FromNormal(c.centre, {0, 0, 1}), c.radius, 0, Vyr2PI, -9, 9)));
      macroTool_->SetSuppPropagType(1, 1);
      StartAt(c.centre);
      Grow(direction);
      EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
      EXPECT_NEAR(GetLength(), 2 * VyrPI * c.radius, 1e-6);
      EXPECT_EQ(rib_->GetEndVertex(1, 1), rib_->GetEndVertex(-1, 1));
      rib_.reset();
    }
  }
}

TEST_F(Closing, IsCutHalfWayForTheExport) {
  SetSection(MakeBox(*factory_, VyrMathO, 10, 8, 6), {0, 0, 3}, {0, 0, 1});
  StartAt({5, 0, 3});
  int last = 1;
  rib_->CutIfClosed(1, last, 0);
  EXPECT_EQ(last, 1);
  Grow(1);
  last = 4;
  rib_->CutIfClosed(1, last, 1);
  EXPECT_EQ(last, 2);
}

// Other ribs may end at what is not exported, and at one end of what is.
TEST_F(Closing, LeavesExitsForOtherRibs) {
  SetSection(MakeBox(*factory_, VyrMathO, 10, 8, 6), {0, 0, 3}, {0, 0, 1});
  StartAt({5, 0, 3});
  Grow(1);
  rib_->SetExit(1, nullptr, 7);
  EXPECT_EQ(macroTool_->GetNbExitNuplet(), 4);
  rib_->UpdateExportedPart(1, 2, 3, false);
  for (const int direction : {1, -1}) {
    rib_->SetExit(direction, macroTool_.get(), 7);
    ASSERT_EQ(macroTool_->GetNbExitNuplet(), 3);
    EXPECT_EQ(macroTool_->GetExitNuplet(2), rib_->GetNuplet(direction == 1 ? 2 : 3));
  }
}
