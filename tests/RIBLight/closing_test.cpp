// Ribs that come back to where they began.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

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

// Closed sections that leave their faces. They begin and end inside them, at a place that turns with the cutter.
TEST_F(Closing, GoesOnWhereASectionBegins) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10));
  const VyrMathPoint centres[] = {{5, 5, 0}, {5, 5, 10}, {0, 5, 5}, {5, 0, 5}, {10, 5, 5}, {5, 10, 5}};
  const auto turn = [](const VyrMathPoint& origin, const VyrMathVector& up, double angle) {
    const VyrMathAxis axis = VyrMathAxis::FromNormal(origin, up);
    const VyrMathVector x(axis.GetFirstDirection()), y(axis.GetSecondDirection());
    return VyrMathAxis(origin, x * std::cos(angle) + y * std::sin(angle), y * std::cos(angle) - x * std::sin(angle));
  };
  for (const double angle : {0., 2., 4.}) {
    const VyrMathAxis upright = turn({1, 5, 0}, {0, 0, 1}, angle);
    const struct {
      const char* what;
      VyrSurface* cutter;
    } cases[] = {{"circles", factory_->CreateCylinder(upright, 4, 0, Vyr2PI, -20, 20)},
                 {"ellipses", factory_->CreateCylinder(turn({1, 5, 0}, {0.1, 0.2, 1}, angle), 4, 0, Vyr2PI, -20, 20)},
                 {"a cone", factory_->CreateCone(upright, 2, 0.2, 0, Vyr2PI, -5, 20)},
                 {"a sphere", factory_->CreateSphere(turn({1, 1, 5}, {0, 0, 1}, angle), 4)},
                 {"a torus", factory_->CreateTorus(turn({1, 5, 10}, {0, 0, 1}, angle), 3, 1.5, 0, Vyr2PI, 0, Vyr2PI)}};
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.what << ", turned by " << angle);
      Keep(c.cutter);
      double total = 0;  // of what each face has
      std::vector<double> lengths;
      for (const VyrMathPoint& centre : centres) {
        for (int i = 1, count = 1; i <= count; ++i) {
          for (const int direction : {1, -1}) {
            SetShell(box, c.cutter);
            macroTool_->SetSuppPropagType(1, 1);
            count = StartWith(i, centre);
            if (!count) break;
            if (direction == 1) total += GetLength();
            Grow(direction);
            EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
            lengths.push_back(GetLength());
          }
        }
      }
      EXPECT_GT(lengths.size(), 2u);
      for (const double length : lengths) EXPECT_NEAR(length, total, 0.001);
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
