// Ribs that come back to where they began.
#include "JoinedSheets.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

// The tests here cut a body with a plane or a curved cutter, begin a rib on the section and let it
// grow. A rib that has closed shows it in its type, and its two ends then share one vertex.
class Closing : public SectionRibTest {
protected:
  void SetSection(VyrBody* body, const VyrMathPoint& point, const VyrMathVector& normal) {
    const VyrMathAxis axis = VyrMathAxis::FromNormal(point, normal);
    // The plane goes through three places: the point itself and one step from it along each of the
    // two directions that are square to the normal. The point need not lie on the body, only the
    // plane has to cut it.
    SetShell(Keep(body),
             Keep(factory_->CreatePlane(point, point + axis.GetFirstDirection(), point + axis.GetSecondDirection())));
    macroTool_->SetSuppPropagType(1, 1);  // over sharp edges too
  }
};

}  // namespace

TEST_F(Closing, EndsARibOnItsOwnStart) {
  // The diagonal of a box face, about 14.14. The plane x + y + z = 15 cuts a hexagon with sides of
  // half a diagonal, 6 * 7.07 = 42.4. Through three corners it is a triangle of whole diagonals,
  // which has the same length on half as many faces. The plane x + z = 10 holds two edges of 10
  // and two diagonals.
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
      // The start is a place near the section and need not be on it: in the first case 5 + 0 + 5
      // is 10, while the plane has 15.
      StartAt(c.start);
      EXPECT_TRUE(Grow(direction));
      EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
      EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), c.nuplets);
      EXPECT_NEAR(GetLength(), c.length, 1e-6);
      // The ends must be the same vertex object, not just two vertices at one place.
      EXPECT_EQ(rib_->GetEndVertex(1, 1), rib_->GetEndVertex(-1, 1));
      // A closed rib has nowhere left to go, so growing it the other way must report that nothing
      // was done.
      EXPECT_FALSE(Grow(-direction));
      rib_.reset();
    }
  }
}

// A circle on the top of a box, which its border cuts where they touch.
TEST_F(Closing, JoinsACircleThatTouchesTheBorder) {
  // The first circle stays 1 away from the border, the second touches it once at y = 4 - 4 = 0,
  // and the third touches the four sides. A touch may cut the circle into pieces, but the rib must
  // still have the full length, 8 pi or 10 pi.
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
      // The centre is equally far from the whole circle, so it favours no place on it, but it is
      // nearer to the circle on the top than to the one on the bottom.
      StartAt(c.centre);
      Grow(direction);
      EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
      EXPECT_NEAR(GetLength(), 2 * VyrPI * c.radius, 1e-6);
      EXPECT_EQ(rib_->GetEndVertex(1, 1), rib_->GetEndVertex(-1, 1));
      rib_.reset();
    }
  }
}

// A ball of one face: the section begins beside the seam, and comes back there with other parameters.
TEST_F(Closing, GoesRoundAPole) {
  VyrBody* const ball = Keep(MakeSurfaceBody(*factory_, factory_->CreateSphere(VyrMathAxis(), 5)));
  for (const double turn : {0.0, 0.5, 2.0, 4.0}) {
    SCOPED_TRACE(turn);
    // The plane leans by about 17 degrees, the arc tangent of 0.3, and the turn changes where it
    // meets the seam. The vector along lies in it, as its product with the normal is normal.x -
    // normal.x = 0.
    const VyrMathVector normal(0.3 * std::cos(turn), 0.3 * std::sin(turn), 1), along(1, 0, -normal.GetX());
    const VyrMathPoint place(0, 0, 1);
    SetShell(ball, Keep(factory_->CreatePlane(place, place + along, place + (normal ^ along))));
    StartAt(VyrMathO);
    Grow(1), Grow(-1);
    EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
    rib_.reset();
  }
}

// The piece that the section cuts off the lid is 0.13 long and as thin as the resolution.
TEST_F(Closing, GoesOverTheRimOfALid) {
  VyrBody* const can = Keep(MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}, {1, 0, 0}, {0, 1, 0}), 5, 10));
  for (int i = 0; i < 12; ++i) {
    SCOPED_TRACE(i);
    // With z = 5 the place is on the rim of the lid; with a smaller z it is on the wall below.
    const auto onRim = [](double angle, double z) { return VyrMathPoint(5 * std::cos(angle), 5 * std::sin(angle), z); };
    const double from = 0.1 + i / 2.0;
    // Two places on the rim, 5 * 0.026 = 0.13 apart, and one on the wall make the plane steep
    // enough to nick the lid. Its lowest place is near z = 0.5, so the bottom at z = -5 is not
    // cut.
    SetShell(can, Keep(factory_->CreatePlane(onRim(from, 5), onRim(from + 0.026, 5), onRim(from + 2.5, 1))));
    macroTool_->SetSuppPropagType(1, 1);  // over sharp edges too
    StartAt(onRim(from + 2.5, 0));
    Grow(1), Grow(-1);
    EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
    rib_.reset();
  }
}

// Closed sections that leave their faces. They begin and end inside them, at a place that turns with the cutter.
TEST_F(Closing, GoesOnWhereASectionBegins) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10));
  const VyrMathPoint centres[] = {{5, 5, 0}, {5, 5, 10}, {0, 5, 5}, {5, 0, 5}, {10, 5, 5}, {5, 10, 5}};
  // Turns the first two directions about the third, so that the cutter keeps its shape and place
  // while its parameters begin elsewhere. With angle 0 the axis is the one that FromNormal gives.
  const auto turn = [](const VyrMathPoint& origin, const VyrMathVector& up, double angle) {
    const VyrMathAxis axis = VyrMathAxis::FromNormal(origin, up);
    const VyrMathVector x(axis.GetFirstDirection()), y(axis.GetSecondDirection());
    return VyrMathAxis(origin, x * std::cos(angle) + y * std::sin(angle), y * std::cos(angle) - x * std::sin(angle),
                       VyrMathVector(axis.GetThirdDirection()));
  };
  for (const double angle : {0., 2.5}) {
    const VyrMathAxis upright = turn({1, 5, 0}, {0, 0, 1}, angle);
    const struct {
      const char* what;
      VyrSurface* cutter;
      int loops;
    } cases[] = {
        {"circles", factory_->CreateCylinder(upright, 4, 0, Vyr2PI, -20, 20), 1},
        {"ellipses", factory_->CreateCylinder(turn({1, 5, 0}, {0.1, 0.2, 1}, angle), 4, 0, Vyr2PI, -20, 20), 1},
        {"a cone", factory_->CreateCone(upright, 2, 0.2, 0, Vyr2PI, -5, 20), 1},
        {"one that touches an edge", factory_->CreateCone(turn({0, 8, 5}, {1, 0, 0}, angle), 2, 0.2, 0, Vyr2PI, -5, 20),
         2},
        {"a sphere", factory_->CreateSphere(turn({1, 1, 5}, {0, 0, 1}, angle), 4), 1},
        {"through its poles", factory_->CreateSphere(turn({1, 5, 10}, {0, 1, 0}, angle), 4), 1},
        {"a torus", factory_->CreateTorus(turn({1, 5, 10}, {0, 0, 1}, angle), 3, 1.5, 0, Vyr2PI, 0, Vyr2PI), 1}};
    for (const auto& c : cases) {
      Keep(c.cutter);
      for (const int direction : {1, -1}) {
        SCOPED_TRACE(testing::Message() << c.what << ", turned by " << angle << ", direction " << direction);
        double loops = 0;  // each face has its share
        for (const VyrMathPoint& centre : centres) {
          // The count is known only after the first StartWith, so it begins at 1 to let that call
          // happen. A face with two separate pieces of the section gives 2, and each piece gets a
          // fresh shell and a rib of its own.
          for (int i = 1, count = 1; i <= count; ++i) {
            SetShell(box, c.cutter);
            macroTool_->SetSuppPropagType(1, 1);
            count = StartWith(i, centre);
            if (!count) break;
            // The length must be read before the rib grows, as it is the share of this first piece
            // in its loop.
            const double own = GetLength();
            Grow(direction);
            EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
            // Every piece of a loop is used as a start once, so the shares of one loop add up to
            // 1. For the upright cylinder two arcs of 14.59 and two lines of 10 make 49.18, and 2
            // * 0.297 + 2 * 0.203 = 1. A piece that is missed, or a rib that closes too early,
            // changes the sum.
            loops += own / GetLength();
          }
        }
        EXPECT_NEAR(loops, c.loops, 1e-4);
      }
    }
  }
}

// It passes the border between two joined sheets by less than the gap there, and begins in that piece, at one of its
// ends, or beside it.
TEST_F(Closing, GoesOnWhereASectionBeginsByAGap) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -4, 0}, {10, 0, 0}, {0, 8, 0})),
                           Keep(MakeSheet(*factory_, {0, 4.1, 0}, {10, 0, 0}, {0, 8, 0}))};
  VyrBody* const joined = Keep(JoinSheets(sheets, 0.5));
  const double radius = 20;
  for (const double depth : {0.02, 0.08}) {
    // The angle from the top of the cylinder to where it crosses y = 4, the border of the first
    // sheet. For a depth of 0.02 it is 0.045, which puts the crossing 0.9 to either side of x = 5;
    // 0.15 lies well beyond it.
    const double toBorder = std::acos(1 - depth / radius);
    for (const double start : {0., toBorder, -toBorder, 0.15, -0.15}) {
      SCOPED_TRACE(testing::Message() << depth << " deep, begins at " << start);
      // The cylinder reaches y = 4 + depth, short of the second sheet at 4.1. Its first direction,
      // where its parameters begin, is turned from the y-axis by the start angle.
      const VyrMathAxis upright({5, 4 + depth - radius, 0}, {std::sin(start), std::cos(start), 0},
                                {std::cos(start), -std::sin(start), 0});
      SetShell(joined, Keep(factory_->CreateCylinder(upright, radius, 0, Vyr2PI, -20, 20)));
      ASSERT_EQ(StartWith(1, {5, 0, 0}), 1);
      Grow(1), Grow(-1);
      // The arc from x = 0 to x = 10, about 10.11 long, with the piece over the gap included.
      EXPECT_NEAR(GetLength(), 2 * radius * std::asin(5 / radius), 1e-3);
    }
  }
}

TEST_F(Closing, IsCutHalfWayForTheExport) {
  SetSection(MakeBox(*factory_, VyrMathO, 10, 8, 6), {0, 0, 3}, {0, 0, 1});
  StartAt({5, 0, 3});
  int last = 1;
  // An open rib is left as it is, so the last index stays 1.
  rib_->CutIfClosed(1, last, 0);
  EXPECT_EQ(last, 1);
  Grow(1);
  last = 4;
  rib_->CutIfClosed(1, last, 1);
  // The section has four nuplets, one on each wall, and half of them remain.
  EXPECT_EQ(last, 2);
}

// Other ribs may end at what is not exported, and at one end of what is.
TEST_F(Closing, LeavesExitsForOtherRibs) {
  SetSection(MakeBox(*factory_, VyrMathO, 10, 8, 6), {0, 0, 3}, {0, 0, 1});
  StartAt({5, 0, 3});
  Grow(1);
  // Without a macro tool in the call, the exits still arrive in the one that the rib uses: its
  // four nuplets.
  rib_->SetExit(1, nullptr, 7);
  EXPECT_EQ(macroTool_->GetNbExitNuplet(), 4);
  rib_->UpdateExportedPart(1, 2, 3, false);
  for (const int direction : {1, -1}) {
    rib_->SetExit(direction, macroTool_.get(), 7);
    // Nuplets 1 and 4 are not exported, and one end of the exported part 2 to 3 joins them. The
    // count is 3 in both rounds, so a call replaces the exits of the one before.
    ASSERT_EQ(macroTool_->GetNbExitNuplet(), 3);
    EXPECT_EQ(macroTool_->GetExitNuplet(2), rib_->GetNuplet(direction == 1 ? 2 : 3));
  }
}
