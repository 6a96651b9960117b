#include <optional>
#include <vector>

#include "BodyMeasures.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "ProjectionsTest.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrHybAssemble.h"
#include "VyrHybProject.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrTopToolsCreateDomains.h"

namespace {

TEST_F(Projections, StayWholeAcrossTheGapOfJoinedSheets) {
  VyrListPtrVyrBody sheets{Keep(kSheet(*factory_)), Keep(MakeSheet(*factory_, {10.05, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  VyrBody* const joined = Join(sheets);
  const VyrBody* const result = Project(Keep(MakePolyline(*factory_, {{1, 5, 5}, {15, 5, 5}})), joined, kDown);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), 13.95, 1e-6);
  // At a slant the places on both sides are far from each other.
  const VyrBody* const aslant = Project(Keep(MakePolyline(*factory_, {{9.8, 1, 5}, {10.3, 9, 5}})), joined, kDown);
  ASSERT_TRUE(aslant);
  EXPECT_EQ(aslant->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(aslant), std::hypot(0.5, 8), 1e-6);
  // A point over the gap comes down on the joined edge.
  for (const std::optional<VyrMathDirection>& direction : {std::optional<VyrMathDirection>(), std::optional(kDown)}) {
    const VyrBody* const point = Project(Keep(MakePointBody(*factory_, {10.025, 5, 5})), joined, direction);
    ASSERT_TRUE(point);
    EXPECT_EQ(point->GetNbDomains(), 1);
  }
}

// No sheet has an image of it, and one of the joints is far shorter than the line.
TEST_F(Projections, FollowAllJointsUnderALongLine) {
  constexpr double kGap = 0.02, kFar = 500;
  VyrListPtrVyrBody sheets;
  for (const auto& [low, high] : {std::pair(0, 20), {20, 22}, {22, 40}}) {
    for (const double x : {0.0, 20 + kGap}) {
      sheets.Append(Keep(MakeSheet(*factory_, VyrMathPoint(x, low, 0), kX * 20, kY * (high - low))));
    }
  }
  VyrBody* const line = Keep(MakePolyline(*factory_, {{20 + kGap / 2, -kFar, 5}, {20 + kGap / 2, kFar, 5}}));
  const VyrBody* const result = Project(line, Join(sheets), kDown);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), 40, 0.01);
}

// The sheets are extruded, and the circle comes to their joint at a flat angle: its images end there far apart.
TEST_F(Projections, CrossATightJointInOneWire) {
  constexpr double kGap = 0.0006, kRadius = 370;
  VyrListPtrVyrBody sheets;
  for (const auto& [low, high] : {std::pair(0.0, 20.0), {20 + kGap, 60.0}}) {
    VyrCurve* const profile =
        factory_->CreateNurbsCurve(2, {0, 1}, {3, 3}, {{0, low, 0}, {50, low, 15}, {100, low, 0}});
    VyrPrismBasic prism(factory_, NewData(), Keep(MakeWireBody(*factory_, {profile})), kY, 0, high - low);
    prism.SetSurfacicResult(0);
    prism.Run();
    sheets.Append(Keep(prism.GetResult()));
  }
  VyrBody* const panel = Join(sheets);
  for (const double over : {2.5, 3.0}) {
    const VyrMathAxis axis({50, 20 + kGap + over - kRadius, 500}, kX, kY, kZ);
    VyrBody* const circle = Keep(MakeArcs(*factory_, axis, kRadius, 0.5, 0.5 + Vyr2PI));
    EXPECT_EQ(Project(circle, panel, kDown)->GetNbDomains(), 1) << over;
  }
}

// At a flat angle both images end apart though the gap is only one of rounding.
TEST_F(Projections, CrossABareJointInOneWire) {
  for (const auto& [gap, slope] : {std::pair(1e-5, 0.002), {-1e-5, 0.0005}, {2e-6, 0.0005}}) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 40, 0})),
                             Keep(MakeSheet(*factory_, {20 + gap, 0, 0}, {20, 0, 0}, {0, 40, 0}))};
    VyrBody* const line = Keep(MakePolyline(*factory_, {{20 - 50 * slope, -30, 5}, {20 + 50 * slope, 70, 5}}));
    EXPECT_EQ(Project(line, Join(sheets), kDown)->GetNbDomains(), 1) << gap;
  }
}

// The riser of a step stands along the direction: its images above and below are two wires, however closely the sheets
// are joined.
TEST_F(Projections, EndAtAWallAlongTheDirection) {
  for (const double gap : {0.0, 0.005}) {
    SCOPED_TRACE(gap);
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 10}, kX * 10, kY * 10)),
                             Keep(MakeSheet(*factory_, {10 + gap, 0, 0}, kY * 10, kZ * 10)),
                             Keep(MakeSheet(*factory_, {10, 0, -gap}, kX * 10, kY * 10))};
    VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 4, 20}, {18, 6, 20}}));
    const VyrBody* const result = Project(line, Join(sheets), VyrMathDirection(0, 0, -1));
    ASSERT_EQ(result->GetNbDomains(), 2);
    for (const int i : {1, 2}) EXPECT_NEAR(MeasureLength(result->GetDomain(i)), 8 * std::hypot(1, 0.125), 0.01);
  }
}

// Nothing is seen of the joint between two sheets of a wall that stands along the direction, nor of a lid from which
// the wire leads away at once.
TEST_F(Projections, HaveNoImageInAWallNorOnABorderThatTheyLeave) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 10, kZ * 5)),
                           Keep(MakeSheet(*factory_, {0, 0.002, 5}, kX * 10, kZ * 5))};
  EXPECT_FALSE(Project(Keep(MakePolyline(*factory_, {{2, 0.001, 20}, {8, 0.001, 20}})), Join(sheets), kDown));
  VyrBody* const block = Keep(JoinShiftedFaces(Keep(MakeFreeShells(Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10))))));
  for (const double x : {2.5, 5.0, 7.5}) {
    EXPECT_FALSE(Project(Keep(MakePolyline(*factory_, {{x, 10, 20}, {x, 15, 20}})), block, kDown));
    EXPECT_FALSE(Project(Keep(MakePolyline(*factory_, {{x, 0, 20}, {x, -5, 20}})), block, kDown));
    EXPECT_FALSE(Project(Keep(MakePolyline(*factory_, {{10, x, 20}, {15, x, 20}})), block, kDown));
    EXPECT_FALSE(Project(Keep(MakePolyline(*factory_, {{0, x, 20}, {-5, x, 20}})), block, kDown));
  }
}

// A ramp rises beside a floor, from a corner that both have in common. Farther on, a wire above comes down on either,
// and does not go round the corner to get from one to the other.
TEST_F(Projections, SquareToAStepEndAtIt) {
  VyrPlane* const upright = Keep(factory_->CreatePlane(VyrMathPlane({0, 10.002, 0}, kX, kZ)));
  PatchBody riser(*factory_);
  riser.AddFace(upright, {riser.MakePolygon(upright, {{0, 0, upright}, {10, 0, upright}, {10, 5, upright}})});
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, kX * 10, kY * 10)), Keep(riser.MakeShell()),
                           Keep(MakeSheet(*factory_, {0, 10, 0}, kX * 10 + kZ * 5, kY * 10))};
  const VyrBody* const result = Project(Keep(MakePolyline(*factory_, {{7, 5, 8}, {7, 15, 8}})), Join(sheets));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 2);
  EXPECT_NEAR(MeasureLength(result), 10, 0.01);
}

// The lid ends a little beside the walls. Above its rim a wire has an image on the joint, also when it goes on past
// both ends.
TEST_F(Projections, FollowTheRimOfAJoinedLid) {
  VyrBody* const block = Keep(JoinShiftedFaces(Keep(MakeFreeShells(Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10)))),
                                               {{}, {}, {}, {-0.0027, -0.0017, 0.0023}, {}, {}}));
  for (const double at : {0.0, 0.0005, 9.9995, 10.0}) {
    for (const auto& [start, way] : {std::pair(VyrMathPoint(-3, at, 20), kX), {VyrMathPoint(at, -3, 20), kY}}) {
      const VyrBody* const result = Project(Keep(MakePolyline(*factory_, {start, start + way * 16})), block, kDown);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 2) << at;
      EXPECT_NEAR(MeasureLength(result), 20, 0.01) << at;
    }
  }
}

// Square to a block, too, a wire that turns back outside has two images on the lid and two below it, none along the
// edges.
TEST_F(Projections, SquareToABlockLeaveItWhereTheWireDoes) {
  VyrBody* const block = Keep(JoinShiftedFaces(Keep(MakeFreeShells(Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10))))));
  const VyrBody* const result = Project(Keep(MakePolyline(*factory_, {{5, 2, 40}, {12, 5, 40}, {5, 8, 40}})), block);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 4);
  EXPECT_NEAR(MeasureLength(result), 4 * std::hypot(5, 15.0 / 7), 0.02);
}

// So are those above and below a wedge, near its tip.
TEST_F(Projections, EndAtAWedgeAlongTheDirection) {
  const double gap = 0.005;
  VyrPlane* const upright = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, kX, kZ)));
  PatchBody wedge(*factory_);
  wedge.AddFace(upright, {wedge.MakePolygon(upright, {{0, 0, upright}, {10, 0, upright}, {10, 3, upright}})});
  VyrListPtrVyrBody sheets{Keep(wedge.MakeShell()), Keep(MakeSheet(*factory_, {0, gap, 0}, kX * 10, kY * 10)),
                           Keep(MakeSheet(*factory_, {0, -10 - gap, 0}, kX * 10 + kZ * 3, kY * 10))};
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0.2, -5, 20}, {0.2, 5, 20}}));
  EXPECT_EQ(Project(line, Join(sheets), kDown)->GetNbDomains(), 2);
}

// Wherever in the gap: so the wire is known to have come to the border.
TEST_F(Projections, EndAtTheCornerOfTwoJoinedSheets) {
  const double gap = 0.02;
  VyrListPtrVyrBody sheets;
  for (const double x : {0.0, 10 + gap}) sheets.Append(Keep(MakeSheet(*factory_, {x, 0, 0}, {10, 0, 0}, {0, 10, 0})));
  VyrBody* const joined = Join(sheets);
  for (const double x : {10.0, 10 + gap / 2, 10 + gap}) {
    const VyrBody* const result = Project(Keep(MakePolyline(*factory_, {{3, 5, 1}, {x, 0, 1}})), joined, kDown);
    VyrVertex* ends[2];
    result->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    VyrListPtrVyrCell supports;
    ends[1]->GetLyingOnCells(joined, supports);
    ASSERT_TRUE(supports.Size());
    EXPECT_EQ(supports[1]->GetDimension(), 0) << x;
  }
}

// The image stands still at the corner until the wire has crossed the gap.
TEST_F(Projections, HaveNoEdgeWithoutALengthWhereFourSheetsMeet) {
  const double gap = 0.02;
  VyrListPtrVyrBody sheets;
  for (const double x : {0.0, 10 + gap}) {
    for (const double y : {0.0, 10 + gap}) {
      sheets.Append(Keep(MakeSheet(*factory_, {x, y, 0}, {10, 0, 0}, {0, 10, 0})));
    }
  }
  VyrBody* const joined = Join(sheets);
  const VyrMathPoint middle(10, 10 + gap / 2, 1), away(12, 10 + gap / 2, 1);
  for (const auto& [from, to] : {std::pair(middle, away), {away, middle}}) {
    const VyrBody* const result = Project(Keep(MakePolyline(*factory_, {from, to})), joined, kDown);
    EXPECT_EQ(result->GetNbCells(1), 1);
    EXPECT_NEAR(MeasureLength(result), 2 - gap, 1e-6);
  }
}

// The edge keeps the curve of the sheet that was beside it.
TEST_F(Projections, EndWhereAJoinedSheetHasGone) {
  VyrListPtrVyrBody sheets{Keep(kSheet(*factory_)), Keep(MakeSheet(*factory_, {10.05, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  VyrBody* const joined = Join(sheets);
  VyrListPtrVyrCell gone{CellAt<VyrFace>(joined, {15, 5, 0})};
  const std::unique_ptr<VyrRemoveFacesInShell> remove(VyrCreateRemoveFacesInShell(factory_, NewData(), joined, &gone));
  remove->Run();
  const VyrBody* const result =
      Project(Keep(MakePolyline(*factory_, {{6, 1, 5}, {12, 5, 5}, {6, 9, 5}})), Keep(remove->GetResult()), kDown);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 2);
  EXPECT_NEAR(MeasureLength(result), 2 * std::hypot(4, 8.0 / 3), 1e-3);
}

TEST_F(Projections, KeepTheirLengthInGapsAndWhereTheyLeaveThese) {
  constexpr double kGap = 0.05;
  VyrListPtrVyrBody sheets;
  for (const int i : {0, 1, 2, 3}) {
    sheets.Append(Keep(MakeSheet(*factory_, {i / 2 * 10.0, i % 2 * (10 + kGap), 0.01 * i}, {10, 0, 0}, {0, 10, 0})));
  }
  VyrBody* const joined = Join(sheets);
  const std::pair<const char*, std::vector<VyrMathPoint>> wires[] = {
      {"an edge over the corner between two gaps", {{1, 10.025, 3}, {7, 10.028, 3}, {12, 10.025, 3}, {19, 10.028, 3}}},
      {"a short edge in a gap, then one on a face", {{9.4, 10.04, 3}, {9.95, 10.01, 3}, {11.2, 9.1, 3}}},
      {"a wire that is shorter than the gap is wide", {{5, 10.02, 3}, {5.04, 10.03, 3}}},
      {"a wire that comes back beside its way over a gap", {{5, 2, 3}, {6.3, 13, 3}, {5.001, 2, 3}}},
      {"a corner in a gap that the wire enters and leaves slowly", {{4, 10.8, 3}, {17.4, 10.005, 3}, {19, 10.1, 3}}},
  };
  for (const auto& [name, points] : wires) {
    SCOPED_TRACE(name);
    VyrBody* const wire = Keep(MakePolyline(*factory_, points));
    for (const std::optional<VyrMathDirection>& way : {std::optional<VyrMathDirection>(), std::optional(kDown)}) {
      const VyrBody* const result = Project(wire, joined, way);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), MeasureLength(wire), kGap * static_cast<double>(points.size()));
    }
  }
}

// Two sheets have an image of what runs beside their joint, one of them only up to the corner of all four.
TEST_F(Projections, PassTheCornerOfFourSheetsAlongAJoint) {
  const struct {
    VyrMathPoint corners[4];
    double from, to;
  } cases[] = {{{{0, 0, 0}, {10.003, 0.002, 0.001}, {-0.002, 9.998, 0}, {10.001, 10.001, 0.001}}, 9.996, 10.004},
               {{{0, 0, 0}, {9.999, 0.002, 0.001}, {0.001, 9.998, 0}, {10.001, 10.001, 0.001}}, 9.998, 10.004}};
  for (const auto& [corners, from, to] : cases) {
    VyrListPtrVyrBody sheets;
    for (const VyrMathPoint& corner : corners) sheets.Append(Keep(MakeSheet(*factory_, corner, kX * 10, kY * 10)));
    VyrBody* const line = Keep(MakePolyline(*factory_, {{7, from, 3}, {13, to, 3}}));
    const VyrBody* const image = Project(line, Keep(JoinSheets(sheets, 0.01)), kDown);
    EXPECT_EQ(image->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(image), 6, 0.01);
  }
}

// The arc comes from outside, touches the far side of a joint and lies in its gap for less than a hundredth of its way.
TEST_F(Projections, FollowAGapHoweverShortTheirWayThere) {
  constexpr double kGap = 0.005, kFar = 20 + 2 * kGap, kReach = 30 + 2 * kGap;
  VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 3, 10, kGap);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const arc = Keep(MakeArcs(*factory_, VyrMathAxis({kReach, 0, 3}), kFar, 0.3, VyrPI, 1));
  EXPECT_NEAR(MeasureLength(Project(arc, Join(sheets), kDown)), kFar * VyrPIBY2, 5 * kGap);
}

// Beside a corner the border of a sheet is open by the gap, and a wire beside a seam may lie on both sheets or on none.
TEST_F(Projections, StayWholeAlongSeamsAndPastTheCornerOfRoundSheets) {
  const auto makeSheet = [&](double u, double v, double length, double angle, const VyrMathVector& off) {
    const VyrMathAxis axis(VyrMathPoint(0, 0, -30) + off, kZ, kX, kY);
    return Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(axis, 30, u, u + angle, v, v + length)));
  };
  VyrBody* const whole = makeSheet(-0.4, -10, 20, 0.8, {});
  for (const double gap : {-0.02, 0.02}) {  // overlapping and apart
    VyrListPtrVyrBody sheets;
    for (const int i : {0, 1, 2, 3}) {
      const double x = i % 2 ? gap / 2 : -gap / 2, y = i / 2 ? gap / 2 : -gap / 2;
      sheets.Append(makeSheet(i % 2 ? 0 : -0.4, i / 2 ? 0 : -10, 10, 0.4, {x, y, i == 3 ? 0.005 : 0}));
    }
    VyrBody* const joined = Join(sheets);
    for (const double angle : {0.0, 0.0005, 0.003, 0.05, 0.7, 1.52, 1.568, VyrPI / 2}) {
      for (const double beside : {0.0, 0.004, -0.007}) {
        SCOPED_TRACE(std::to_string(gap) + " apart, " + std::to_string(beside) + " beside, at " +
                     std::to_string(angle));
        const VyrMathVector half(8 * std::cos(angle), 8 * std::sin(angle), 0);
        const VyrMathPoint middle(beside, beside, 3);
        VyrBody* const line = Keep(MakePolyline(*factory_, {middle - half, middle + half}));
        for (const std::optional<VyrMathDirection>& way : {std::optional<VyrMathDirection>(), std::optional(kDown)}) {
          const VyrBody* const result = Project(line, joined, way);
          ASSERT_TRUE(result);
          EXPECT_EQ(result->GetNbDomains(), 1);
          EXPECT_NEAR(MeasureLength(result), MeasureLength(Project(line, whole, way)), 0.1);
        }
      }
    }
  }
}

TEST_F(Projections, DoNotCrossTheHoleOfATubeThatIsJoinedWithAGap) {
  constexpr double kGap = 0.01;
  const VyrMathAxis axis(VyrMathPoint(10 + kGap, 10, 0), kX, kY, kZ);
  VyrListPtrVyrBody parts{Keep(MakeHoledSheet(*factory_, 20, 20, 5)),
                          Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(axis, 5, 0, 2 * VyrPI, 0, 8), 2))};
  VyrBody* const joined = Keep(JoinSheets(parts, 0.1));
  for (const double beside : {0.0, 3.0}) {  // through the vertices of the rim and between them
    VyrBody* const line = Keep(MakePolyline(*factory_, {{1, 10 + beside, -1}, {19, 10 + beside, -1}}));
    for (const std::optional<VyrMathDirection>& way : {std::optional<VyrMathDirection>(), std::optional(kDown)}) {
      const VyrBody* const result = Project(line, joined, way);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 2);
      EXPECT_NEAR(MeasureLength(result), 18 - 2 * std::sqrt(25 - beside * beside), 2 * kGap);
    }
  }
}

// Over the corner of four panels that lean to or from each other no edge has room for the whole way.
TEST_F(Projections, SquareToSmoothPanelsPassTheirCorner) {
  for (const double slope : {-0.002, 0.002}) {
    VyrListPtrVyrBody sheets;
    for (const double x : {-10, 10}) {
      for (const double y : {-10, 10}) {
        sheets.Append(Keep(MakeSheet(*factory_, {0, 0, 0}, {x, 0, 10 * slope}, {0, y, 10 * slope})));
      }
    }
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, NewData(), &sheets));
    join->Run();
    VyrBody* const panels = Keep(join->GetResult());
    for (const double height : {30.0, 100.0}) {
      for (const auto& [from, to] : {std::pair(-5.0, 5.0), {-4.95, 5.05}, {-2.0, 2.1}}) {
        SCOPED_TRACE("slope " + std::to_string(slope) + ", height " + std::to_string(height) + " from " +
                     std::to_string(from));
        VyrBody* const wire = Keep(MakePolyline(*factory_, {{-5, from, height}, {5, to, height}}));
        const VyrBody* const result = Project(wire, panels);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetNbDomains(), 1);
        EXPECT_NEAR(MeasureLength(result), MeasureLength(wire), 5 * std::abs(slope) * height);
      }
    }
  }
}

// The line ends where the gaps of four sheets meet.
TEST_F(Projections, GoOnToTheBorderPastACornerInAGap) {
  constexpr double kGap = 0.05;
  VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 2, 10, kGap);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const joined = Join(sheets);
  for (const VyrMathPoint& end : {VyrMathPoint(10, 10, 3), VyrMathPoint(10, 10 + kGap / 2, 3)}) {
    const VyrBody* const result =
        Project(Keep(MakePolyline(*factory_, {{12, 1, 3}, end})), joined, kDown, [](VyrHybProject& op) {
          ExtensionOf(op).SetSmartContext(1);
          ExtensionOf(op).SetExtrapolationMode(1);
        });
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), (20 + kGap) * std::hypot(1, 2.0 / 9), 3 * kGap);
  }
}

// Of walls along the direction only their joint is in the way, which the line passes at a flat angle.
TEST_F(Projections, LeaveNothingOnAJointThatTheyPass) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, kX * 10, kZ * 10)),
                           Keep(MakeSheet(*factory_, {10, 0.005, 0}, kX * 10, kZ * 10)),
                           Keep(MakeSheet(*factory_, {20, -10, 0}, kY * 10, kZ * 10))};
  VyrBody* const line = Keep(MakePolyline(*factory_, {{40, -0.1, 2}, {40, 0.1, 8}}));
  const VyrBody* const image = Project(line, Keep(JoinSheets(sheets, 0.01)), VyrMathDirection(-1, 0, 0));
  EXPECT_EQ(image->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(image), 3, 0.5);
}

// Both sides of the line come to one place of a joint, from either side of its gap: no edge lies between them.
TEST_F(Projections, TurnInOnePlaceWithinTheGapsOfFourSheets) {
  struct Case {
    std::vector<VyrMathPoint> corners, line;
    std::optional<VyrMathDirection> direction;
  };
  const Case cases[] = {{{{0.008, 0.007, 0.003}, {0.006, 10.001, 0.008}, {10.009, 0, 0.006}, {10.007, 10.001, 0.001}},
                         {{10.006, 2, 5}, {10.002, 10.005, 5}, {18, 10.003, 5}},
                         kDown},
                        {{{0.009, 0.007, 0.007}, {0.004, 10.008, 0.008}, {10.004, 0.004, 0}, {10.006, 10.001, 0.009}},
                         {{10.007, 2, 5}, {10.001, 10.009, 5}, {18, 10.008, 5}},
                         {}}};
  for (const auto& [corners, line, direction] : cases) {
    VyrListPtrVyrBody sheets;
    for (const VyrMathPoint& corner : corners) sheets.Append(Keep(MakeSheet(*factory_, corner, kX * 10, kY * 10)));
    EXPECT_EQ(Project(Keep(MakePolyline(*factory_, line)), Join(sheets), direction)->GetNbCells(1), 2);
  }
}

// The sheets of the second row lie aside, so the curves of the joint's two edges do not meet. The switch is read once
// for the process, so a new one runs this.
TEST_F(Projections, OfAJointRunOnInTheMiddleOfItsGapWhereTheyAreToBeContinuous) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto project = [this] {
    setenv("Projection_MostContinuous", "1", 1);
    VyrListPtrVyrBody sheets;
    for (const int row : {0, 1}) {
      const VyrMathPoint corner(0.02 * row, 5 * row, 5);
      sheets.Append(Keep(MakeSheet(*factory_, corner - kX * 10, kX * 10, kY * 5)));
      sheets.Append(Keep(MakeSheet(*factory_, corner + kX * 0.01, kX * 10, kY * 5)));
    }
    const VyrBody* const shell = Join(sheets);
    VyrBody* const joint = Keep(CallTopToolsCreateDomains(
        factory_, nullptr, {CellAt<VyrEdge>(shell, {0, 2.5, 5}), CellAt<VyrEdge>(shell, {0, 7.5, 5})}, {}, 0, nullptr));
    const VyrBody* const image = Project(joint, Keep(kSheet(*factory_)), kDown);
    EXPECT_EQ(image->GetNbCells(1), 2);
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(image)) {
      VyrCrvParam at;
      EXPECT_EQ(edge->GetCurve()->GetParam({0.015, 5, 0}, at), 1);
    }
    std::_Exit(HasFailure());
  };
  EXPECT_EXIT(project(), testing::ExitedWithCode(0), "");
}

}  // namespace
