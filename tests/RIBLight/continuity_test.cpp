// Ribs that go on where their tracks do not quite meet.
#include "JoinedSheets.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"

namespace {

class Continuity : public SectionRibTest {
protected:
  // Two squares of side 10.
  VyrBody* JoinTwo(double gap) {
    return Join({MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}),
                 MakeSheet(*factory_, {10 + gap, 0, 0}, {10, 0, 0}, {0, 10, 0})});
  }
  VyrBody* Join(VyrListPtrVyrBody sheets) {
    for (VyrBody* const sheet : sheets) Keep(sheet);
    return Keep(JoinSheets(sheets, 0.15));
  }
};

}  // namespace

TEST_F(Continuity, HoldsOverTheGapsOfJoinedSheets) {
  for (const double gap : {0.05, -0.03}) {
    VyrBody* const joined = JoinTwo(gap);
    // Along x for each step along y; the further, the farther apart the tracks end on the common edge.
    for (const double slope : {0., 0.4, -1., 4., 25., 150.}) {
      SCOPED_TRACE(testing::Message() << "gap " << gap << ", slope " << slope);
      SetShell(joined,
               Keep(factory_->CreatePlane({10 + gap / 2, 5, 0}, {11 + gap / 2, 5 + slope, 0}, {10 + gap / 2, 5, 1})));
      double lengths[2];
      for (const int sheet : {0, 1}) {
        rib_ = std::make_unique<VyrTopRib>();
        rib_->SetMacroTool(macroTool_.get());
        macroTool_->GetTool()->Clear();
        StartAt({sheet ? 15. : 5., 5, 0});
        Grow(1), Grow(-1);
        EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 2);
        lengths[sheet] = GetLength();
      }
      EXPECT_NEAR(lengths[0], lengths[1], 1e-6) << "wherever it begins";
      rib_.reset();
    }
  }
}

// Circles that pass the gap twice, at another slant on either side of it; their parameters begin far from it or closely
// beside, or in the gap.
TEST_F(Continuity, HoldsRoundACircleOverAGap) {
  VyrBody* const joined = JoinTwo(0.08);
  for (const double aside : {0., 1.5, 2.6, 2.9}) {
    const double atGap = std::acos((-aside - 0.04) / 3);
    for (const double begin : {0.9, atGap + 0.045, atGap - 0.07, std::acos(-aside / 3), -std::acos(-aside / 3)}) {
      for (const VyrMathPoint& start : {VyrMathPoint(5, 5, 0), VyrMathPoint(15, 5, 0)}) {
        SCOPED_TRACE(testing::Message() << "centre " << aside << " beside the gap, begins at " << begin << ", from "
                                        << start.GetX());
        const VyrMathVector x(std::cos(begin), std::sin(begin), 0), y(-x.GetY(), x.GetX(), 0);
        const VyrMathAxis axis({10.04 + aside, 5, -5}, x, y);
        SetShell(joined, Keep(factory_->CreateCylinder(axis, 3, 0, Vyr2PI, 0, 10)));
        StartAt(start);
        Grow(1), Grow(-1);
        EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
        const double inGap = 3 * (std::acos((aside - 0.04) / 3) - std::acos((aside + 0.04) / 3));
        EXPECT_GT(GetLength(), 6 * VyrPI - 2 * inGap - 2 * 0.08);  // a piece as short as the gap may be lost there
        EXPECT_LE(GetLength(), 6 * VyrPI);
        rib_.reset();
      }
    }
  }
}

// A flat arc dips into the gap and comes back a little before it leaves the sheet: there it is as near to the border as
// in the gap.
TEST_F(Continuity, HoldsUntilAnArcThatDipsIntoAGapLeavesTheSheet) {
  VyrBody* const joined = JoinTwo(0.08);
  const double radius = 20, depth = 0.07, inGap = radius * std::acos(1 - depth / radius);
  for (const double behind : {0.1, 0.4, 1.}) {
    SCOPED_TRACE(behind);
    const double y = 10 - inGap - behind;
    const VyrMathAxis axis({10 + depth - radius, y, -5}, {1, 0, 0}, {0, 1, 0});
    SetShell(joined, Keep(factory_->CreateCylinder(axis, radius, 0, Vyr2PI, 0, 10)));
    StartAt({5, 5, 0});
    Grow(1), Grow(-1);
    EXPECT_NEAR(GetLength(), radius * (std::asin(y / radius) + std::asin((10 - y) / radius)), 1e-3);
    rib_.reset();
  }
}

// A circle that only dips into the gap is closed by the piece there, also when it begins in that.
TEST_F(Continuity, HoldsRoundACircleThatDipsIntoAGap) {
  VyrBody* const joined = JoinTwo(0.08);
  for (const double begin : {0., 0.1, 0.16, 3., -0.1}) {
    SCOPED_TRACE(testing::Message() << "begins at " << begin);
    const VyrMathVector x(std::cos(begin), std::sin(begin), 0), y(-x.GetY(), x.GetX(), 0);
    SetShell(joined, Keep(factory_->CreateCylinder(VyrMathAxis({7.03, 5, -5}, x, y), 3, 0, Vyr2PI, 0, 10)));
    StartAt({5, 5, 0});
    Grow(1), Grow(-1);
    EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
    EXPECT_NEAR(GetLength(), 6 * VyrPI, 0.08);  // a piece as short as the gap may be lost there
    rib_.reset();
  }
}

// They turn back between the rows: where their parameters begin, or just where the next sheet begins.
TEST_F(Continuity, HoldsRoundCirclesThatTurnBackWhereAGapBeginsOrEnds) {
  const struct {
    double side;  // of each sheet
    VyrMathPoint centre;
    double radius, begin;
  } cases[] = {{30, {22.09, 20.6, -5}, 9.52, 1.422},
               {30, {22.09, 20.57, -5}, 9.52, 1.422},
               {9.9, {10.6673, 7.51743649664, -5}, 2.48390905424, 0.131}};
  for (const auto& [side, centre, radius, begin] : cases) {
    SCOPED_TRACE(testing::Message() << "radius " << radius << " round " << centre.GetY());
    const VyrMathVector x(std::cos(begin), std::sin(begin), 0), y(-x.GetY(), x.GetX(), 0);
    SetShell(Join(MakeGridOfSheets(*factory_, 2, side, 0.1)),
             Keep(factory_->CreateCylinder({centre, x, y}, radius, 0, Vyr2PI, 0, 10)));
    StartAt({1.5 * side, side / 2, 0});
    Grow(1), Grow(-1);
    EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
    EXPECT_NEAR(GetLength(), 2 * VyrPI * radius - 1.5, 1.5);  // less what lies in the gaps
    rib_.reset();
  }
}

// From row to row, wherever in the gap between the columns, and on beside it.
TEST_F(Continuity, HoldsAlongAGap) {
  SetShell(Join(MakeGridOfSheets(*factory_, 2, 10, 0.1)), nullptr);
  const struct {
    double x, slope, overGap;  // what may be without a track
  } cases[] = {{10.02, 0, 0}, {10.05, 0.0015, 0}, {10.05, -0.0015, 0}, {10.07, 0, 0}, {10.02, 0.006, 3.4}};
  for (const auto& [x, slope, overGap] : cases) {
    for (const double y : {5., 15.}) {
      SCOPED_TRACE(testing::Message() << "at " << x << ", slope " << slope << ", from " << y);
      VyrPlane* const cutter = Keep(factory_->CreatePlane({x, 10, 0}, {x + slope, 11, 0}, {x, 10, 1}));
      static_cast<SectionMacroTool&>(*macroTool_).SetCutter(cutter);
      rib_ = std::make_unique<VyrTopRib>();
      rib_->SetMacroTool(macroTool_.get());
      macroTool_->GetTool()->Clear();
      StartAt({5, y, 0});
      Grow(1), Grow(-1);
      EXPECT_NEAR(GetLength(), 20.1 - overGap / 2, overGap / 2 + 0.2);
    }
  }
}

// Nothing but the corner tells there which sheet comes next.
TEST_F(Continuity, HoldsWhereAnEndOfAGapIsPassed) {
  const struct {
    double side;
    VyrMathPoint place;  // at the corner
    VyrMathVector along;
    double start[2];  // in sheets
  } cases[] = {{9.9, {10, 9.9, 0}, {1, 0.00387, 0}, {0.5, 0.5}},
               {9.9, {20, 9.9, 0}, {1, 0.0004, 0}, {0.5, 0.5}},
               {299.9, {300, 300, 0}, {0.000228, 1, 0}, {0.5, 0.5}},
               {299.9, {299.9, 299.915, 0}, {1, -0.0818, 0}, {1.5, 0.5}}};
  for (const auto& [side, place, along, start] : cases) {
    SCOPED_TRACE(testing::Message() << "at " << place.GetX() << " " << place.GetY() << ", side " << side);
    SetShell(Join(MakeGridOfSheets(*factory_, 3, side, 0.1)),
             Keep(factory_->CreatePlane(place, place + along, place + VyrMathVector(0, 0, 1))));
    StartAt({start[0] * side, start[1] * side, 0});
    Grow(1), Grow(-1);
    EXPECT_NEAR(GetLength(), 3 * side * along.Norm(), 1.5);  // less what lies in the gaps
    rib_.reset();
  }
}

// There the section passes two gaps at once, or crosses one of the sheets for less than the gap is wide.
TEST_F(Continuity, HoldsBesideTheCornersOfFourSheets) {
  VyrBody* const joined = Join(MakeGridOfSheets(*factory_, 2, 10, 0.1));
  for (const double slope : {0.4, -0.4, 1.3, -2.6}) {
    for (const double aside : {-0.2, -0.11, -0.05, 0., 0.06, 0.13}) {
      const VyrMathPoint point(10.05, 10.05 + aside, 0);
      SetShell(joined, Keep(factory_->CreatePlane(point, point + VyrMathVector(1, slope, 0), {10.05, 10, 1})));
      for (const double x : {5., 15.}) {
        SCOPED_TRACE(testing::Message() << "slope " << slope << ", aside " << aside << ", from " << x);
        rib_ = std::make_unique<VyrTopRib>();
        rib_->SetMacroTool(macroTool_.get());
        macroTool_->GetTool()->Clear();
        StartAt({x, slope * (x - 10) > 0 ? 15. : 5., 0});
        Grow(1), Grow(-1);
        const double whole = 20.1 * std::hypot(1, slope) / std::max(1., std::abs(slope));
        EXPECT_NEAR(GetLength(), whole, 0.7);
      }
    }
  }
}

// The circle turns back between the rows of sheets, and passes from one column to the other there.
TEST_F(Continuity, HoldsWhereACircleTurnsBackInAGapBesideACorner) {
  constexpr double kGap = 0.1, kRadius = 4;
  VyrBody* const joined = Join(MakeGridOfSheets(*factory_, 2, 10, kGap));
  for (const double depth : {0.03, 0.06, 0.09}) {
    for (const double aside : {-0.3, 0., 0.2}) {
      SCOPED_TRACE(testing::Message() << depth << " deep, " << aside << " beside the corner");
      const VyrMathPoint centre(10 + kGap / 2 + aside, 10 + kGap - depth + kRadius, -5);
      SetShell(joined, Keep(factory_->CreateCylinder({centre, {0, 1, 0}, {-1, 0, 0}}, kRadius, 0, Vyr2PI, 0, 10)));
      rib_ = std::make_unique<VyrTopRib>();
      rib_->SetMacroTool(macroTool_.get());
      macroTool_->GetTool()->Clear();
      StartAt({15, 15, 0});
      Grow(1), Grow(-1);
      EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
      EXPECT_NEAR(GetLength(), 2 * VyrPI * kRadius, 2 * std::sqrt(2 * kRadius * depth) + 2 * kGap);
    }
  }
}
