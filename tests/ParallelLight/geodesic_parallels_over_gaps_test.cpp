/*
 * Checks the length, the number of pieces and the closure of geodesic parallels on shells whose
 * sheets meet with small gaps, steps, overlaps or slips. Typically a test makes the sheets, sews
 * them with a tolerance wider than the gap, gets a guide by projection, by a geodesic or from the
 * border, and offsets it. The result is compared with a length worked out for the ideal shape,
 * with a tolerance that often grows with the gap. A null result means that nothing of the parallel
 * is left, which some tests expect. Side 1 lies to the left of the guide's run as seen from above
 * and -1 to the right, so that side 1 of a border leads into the shell.
 */
#include "BodyMeasures.h"
#include "CreateExtrapolParallelTool.h"
#include "GeodesicParallelTest.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "VyrCone.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopParallel.h"
#include "VyrCylinder.h"
#include "VyrDomainsOf.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrHybAssemble.h"
#include "VyrHybSplit.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrPlane.h"
#include "VyrSketchGeodesic.h"
#include "VyrTopParallel.h"
#include "VyrTopParallelFreeze.h"
#include "WavySheets.h"

namespace {

// What comes from the one leg of a narrow U lies beyond the other one, and nearer to that.
TEST_F(GeodesicParallel, LeavesNothingBeyondANarrowU) {
  // The gap of 0.02 at y = 60 lies between the guide and the place where the parallel of its first
  // leg would be, so the strings have to cross it before that line can be found too near to the
  // other leg.
  const VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {100, 0, 0}, {0, 60, 0})),
                                 Keep(MakeSheet(*factory_, {0, 60.02, 0}, {100, 0, 0}, {0, 40, 0}))};
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{100, 85, 0}, {94, 85, 0}, {94, 70, 0}, {100, 70, 0}}));
  // Side 1 is the inner side of the U. The leg at y = 85 would have its parallel at y = 52, only
  // 18 from the leg at y = 70 and thus nearer than 33. The parallel of the leg at y = 70 would lie
  // at y = 103 and that of the short edge at x = 127, both off the sheets, which end at 100.
  EXPECT_FALSE(Offset(guide, Join(sheets, 0.1), 33, 1));
  EXPECT_FALSE(Offset(guide, Join(sheets, 0.1), 33, 1, VyrExtrapolCorner));
}

// A line and what leads it to the corner are one edge, which ends at the gap.
TEST_F(GeodesicParallel, HasSimplifiedCorners) {
  // The joint at x = 20 lies between the guide's corner at x = 16 and that of the parallel at x =
  // 22, so it is the lengthened part of the first line that crosses the gap.
  VyrBody* const shell = Join({Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 40, 0})),
                               Keep(MakeSheet(*factory_, {20.02, 0, 0}, {20, 0, 0}, {0, 40, 0}))},
                              0.1);
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{4, 10, 0}, {16, 10, 0}, {16, 30, 0}}));
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(6, -1);
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, guide, shell, tool.get()));
  // This has to be set before the run. It is why the test builds the operator itself instead of
  // calling Offset, which takes no such setting.
  op->SetPLineSimplif(1);
  const VyrBody* const result = Run(*op, shell, nullptr);
  ASSERT_TRUE(result);
  // On the outer side of the corner both lines grow by the distance: 12 + 6 and 20 + 6. The gap of
  // 0.02 that has no edge in it is the tolerance.
  EXPECT_NEAR(MeasureLength(result), 18 + 26, 0.02);
  // The three edges are y = 4 from x = 4 to 20, y = 4 from 20.02 to 22, and x = 22 upwards. A
  // lengthening kept as an edge of its own would raise the count.
  EXPECT_EQ(result->GetNbCells(1), 3);
}

// At each gap the lines from the guide cross it at the flat angle of its lean.
TEST_F(GeodesicParallel, StaysWholeOverGapsThatItsLinesCrossAtAFlatAngle) {
  // Each sheet is moved by its own few microns, so the four joints differ: between the first two
  // sheets the gap is 0.004 - 0.001 = 0.003 wide with a step of 0.003 in height. All of them stay
  // below the 0.02 that Join gets.
  const VyrMathVector strays[] = {{0.001, -0.002, 0.003}, {0.004, 0.001, 0}, {-0.002, 0.003, 0.002}, {0.002, 0.002, 0}};
  VyrListPtrVyrBody sheets;
  for (const int i : {0, 1, 2, 3}) {
    // The integer division is meant: i = 0 to 3 gives the corners (0, 0), (10, 0), (0, 10) and
    // (10, 10).
    const VyrMathPoint corner(i % 2 * 10, i / 2 * 10, 0);
    sheets.Append(Keep(MakeSheet(*factory_, corner + strays[i], {10, 0, 0}, {0, 10, 0})));
  }
  VyrBody* const shell = Join(sheets, 0.02);
  for (const double lean : {-0.06, 0.02, 0.3}) {
    SCOPED_TRACE(lean);
    std::vector<VyrMathPoint> corners;
    for (int i = 0; i < 4; ++i) {
      // The quarter turn makes the sides of the square run along the joints where the lean is 0,
      // so the lean is the angle between them. The centre (9, 11) lies beside the place where all
      // four sheets meet, and the square reaches about 4.2 to each side of it, over both joints.
      const double turn = VyrPI / 4 + i * VyrPI / 2 + lean;
      corners.emplace_back(9 + 6 * std::cos(turn), 11 + 6 * std::sin(turn), 0);
    }
    VyrBody* const square = Keep(MakePolyline(*factory_, corners, true));
    VyrBody* const result = Offset(LayDown(square, shell, 0.02), shell, 1.5, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    // The corners run counterclockwise, so side 1 is the inner one. There each of the four corners
    // takes 1.5 from both its sides: 4 * 2 * 1.5 = 12.
    EXPECT_NEAR(MeasureLength(result), MeasureLength(square) - 12, 0.05);
  }
}

// Where both sheets end apart the guide turns on one side of the fold, or between them, on no face.
TEST_F(GeodesicParallel, GoesRoundCornersInAGap) {
  // The second sheet rises at 0.4 rad: 36.84244 and 15.57673 are 40 times its cosine and sine. So
  // both sheets are 40 wide, with 0.01 between them along x.
  VyrBody* const folded = Join({Keep(MakeSheet(*factory_, {-40, -40, 0}, {40, 0, 0}, {0, 80, 0})),
                                Keep(MakeSheet(*factory_, {0.01, -40, 0}, {36.84244, 0, 15.57673}, {0, 80, 0}))},
                               0.1);
  VyrBody* const line = ProjectDown(Keep(MakePolyline(*factory_, {{-10, -30, 30}, {10, 30, 30}})), folded);
  for (const double distance : {3, 8}) {
    const VyrBody* const result = Offset(line, folded, distance, 1, VyrExtrapolCorner);
    ASSERT_TRUE(result) << distance;
    EXPECT_EQ(result->GetNbDomains(), 1) << distance;
  }

  // The sheets lie 0.01437 apart along y and 0.0011 in height. The pipe about y = 68.44932 reaches
  // down to y = -1.55, so its hole only just passes the joint and cuts it at a flat angle near its
  // lowest point.
  VyrBody* const flat = Join({Keep(MakeSheet(*factory_, {-145, -200.00125, 0.01818}, {290, 0, 0}, {0, 200, 0})),
                              Keep(MakeSheet(*factory_, {-145, 0.01312, 0.01928}, {290, 0, 0}, {0, 200, 0}))},
                             0.1);
  VyrBody* const pipe = Keep(MakeSurfaceBody(
      *factory_, factory_->CreateCylinder(VyrMathAxis(VyrMathPoint(3, 68.44932, 0)), 70, 0, Vyr2PI, -10, 10)));
  const std::unique_ptr<VyrHybSplit> cut(
      VyrCreateTopSplitShell(factory_, &data_, flat, pipe, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  VyrBody* const panel = Keep(cut->GetResult());
  VyrBody* const border = GetBorder(panel);
  const VyrBody* const ring = Offset(border, panel, 18.76716, 1, VyrExtrapolCorner);
  ASSERT_TRUE(ring);
  // The border holds the outer rectangle and the round hole, and the ring has a parallel of both.
  // The rectangle loses 2 * 18.76716 at each of its four corners, which makes the 8, and the
  // circle grows by 2 pi times the distance.
  EXPECT_NEAR(MeasureLength(ring), MeasureLength(border) + (Vyr2PI - 8) * 18.76716, 0.05);
}

// The straightest way over a fold turns nowhere, also where the fold has a gap: its parallels are as long as it is.
TEST_F(GeodesicParallel, RunsOnOverAFoldWithAGap) {
  const double gap = 0.02;
  // The line starts 2 before the fold and meets it after 2 / cos(angle). At 1.4 that is 11.8 of
  // the 15, which leaves 3.2 for the wall. The lower wall has a shorter line, so that this still
  // ends on it.
  const struct { double height, angle, length; } cases[] = {{20, 0.5, 15}, {20, 1.0, 15}, {20, 1.4, 15}, {10, 0.5, 6}};
  for (const auto& [height, angle, length] : cases) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 30, 0})),
                             Keep(MakeSheet(*factory_, {10, 0, gap}, {0, 0, height}, {0, 30, 0}))};
    VyrBody* const shell = Join(sheets, 2 * gap);
    VyrFace* const floor = CellsOf<VyrFace>(shell)[1];
    VyrSurParam start;
    floor->GetSurface()->GetParam({8, 12, 0}, start);
    // The angle is counted from the x axis, which is square to the fold. A greater angle therefore
    // means a flatter crossing and a longer way inside the gap.
    VyrMathVector direction(std::cos(angle), std::sin(angle), 0);
    VyrSketchGeodesic* line =
        VyrCreateGeodesicPointDir(factory_, &data_, shell, floor, &start, &direction, length, VyrSkillBasic);
    VyrBody* wire = nullptr;
    line->GetResult(wire);
    Remove(line);
    // One edge on the floor and one on the wall prove that the guide has come over the fold. With
    // a single edge the checks below would say nothing about the gap.
    ASSERT_EQ(Keep(wire)->GetNbCells(1), 2);
    // At the angle 1.4 the sides differ most. The left parallel starts at x = 6.03 and ends at
    // 8.58, short of the fold, while the right one starts at x = 9.97 and is on the wall almost at
    // once.
    for (const short side : {1, -1}) {
      for (const int corners : {VyrExtrapolTangency, VyrExtrapolCorner}) {
        SCOPED_TRACE(testing::Message() << height << " high, angle " << angle << " side " << side << " corners "
                                        << corners);
        const std::unique_ptr<VyrDistanceTool> tool = MakeTool(2, side);
        // The distance tool goes into the corner tool, and that one into the operator. They are
        // declared in this order because they are destroyed in the reverse one, the operator first
        // and the distance tool last.
        const std::unique_ptr<VyrExtrapolParallelTool> joints(
            CreateExtrapolParallelTool(factory_, &data_, tool.get(), shell, corners));
        const std::unique_ptr<VyrTopParallel> op(CreateNONL1Parallel(joints.get(), wire));
        op->Run();
        VyrBody* const result = op->GetResult();
        ASSERT_TRUE(result);
        EXPECT_EQ(FindFaults(Keep(result)), "");
        EXPECT_EQ(result->GetNbDomains(), 1);
        // A line at this angle needs gap / cos(angle) to cross the gap, which is 0.12 at 1.4 but
        // 0.023 at 0.5. Twice that is allowed, since both the guide and its parallel may miss such
        // a piece.
        EXPECT_NEAR(MeasureLength(result), length, 2 * gap / std::cos(angle));
      }
    }
  }
}

// The guide crosses the gap at a flat angle and jumps there. On one side its parallel jumps, too, far from the gap.
TEST_F(GeodesicParallel, FollowsAGuideThatJumpsOverAGap) {
  const double gap = 0.05, length = 10, way = 1.3;
  for (const double fold : {1, -1}) {
    // The axis of the turn is the joint itself: from (10, 0) its direction (-0.1, 1) leads to (7,
    // 30), the other end of the border that both sheets share but for the gap.
    const VyrMathTransformation turn(fold, VyrMathLine(VyrMathPoint(10, 0, 0), VyrMathVector(-0.1, 1, 0)));
    const VyrMathVector x = turn * VyrMathVector(1, 0, 0), y = turn * VyrMathVector(0, 1, 0);
    VyrPlane* const near = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
    // The origin is set back by 10 along the turned x, so that the parameters (10, 0) of this
    // plane give the point (10, 0, 0) again. Both planes then have the same parameters along the
    // fold, and the corners below can be written as if the sheets lay flat.
    VyrPlane* const far = factory_->CreatePlane(VyrMathPlane(VyrMathPoint(10, 0, 0) - x * 10, x, y));
    VyrListPtrVyrBody sheets;
    const auto addSheet = [&](VyrPlane* plane, const std::vector<VyrSurParam>& corners) {
      // The limits have to hold the whole polygon. The corners span -10 to 30 and 0 to 30, well
      // within them.
      plane->SetLimits({{-30, -30, plane}, {50, 60, plane}});
      PatchBody parts(*factory_);
      parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
      sheets.Append(Keep(parts.MakeShell()));
    };
    addSheet(near, {{-10, 0}, {10 - gap / 2, 0}, {7 - gap / 2, 30}, {-10, 30}});
    addSheet(far, {{10 + gap / 2, 0}, {30, 0}, {30, 30}, {7 + gap / 2, 30}});
    VyrBody* const shell = Join(sheets, 2 * gap);
    VyrFace* floor = CellsOf<VyrFace>(shell)[1];
    // The order of the faces in the shell is not taken for granted. At (0, 5) only the plane that
    // was not turned gives the point (0, 5, 0), as the other one passes far from it, so a distance
    // above the gap means that this is the wrong face.
    if (floor->GetSurface()->EvalPoint({0, 5, floor->GetSurface()}).DistanceTo({0, 5, 0}) > gap) {
      floor = CellsOf<VyrFace>(shell)[2];
    }
    VyrMathVector direction(std::cos(way), std::sin(way), 0);
    VyrSurParam start;
    // The start is put back by half the length from (8.5, 15), a point on the joint, as 10 - 0.1 *
    // 15 = 8.5. The guide so crosses the gap at its middle, wherever the way leads.
    floor->GetSurface()->GetParam(VyrMathPoint(8.5, 15, 0) - direction * (length / 2), start);
    VyrSketchGeodesic* line =
        VyrCreateGeodesicPointDir(factory_, &data_, shell, floor, &start, &direction, length, VyrSkillBasic);
    VyrBody* guide = nullptr;
    line->GetResult(guide);
    Remove(line);
    ASSERT_EQ(Keep(guide)->GetNbCells(1), 2);
    for (const double distance : {2, 6}) {
      // Laid out flat, guide and joint meet at about 0.37 rad. A parallel at the distance 2 would
      // cross the joint 2 / tan(0.37) = 5.15 from the middle, just beyond its half length of 5, so
      // both parallels stay beside the joint although the strings behind them do not.
      for (const short side : {1, -1}) {
        SCOPED_TRACE(testing::Message() << "fold " << fold << " distance " << distance << " side " << side);
        const std::unique_ptr<VyrDistanceTool> tool = MakeTool(distance, side);
        const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, guide, shell, tool.get()));
        op->Run();
        VyrBody* const result = op->GetResult();
        ASSERT_TRUE(result);
        EXPECT_EQ(Keep(result)->GetNbDomains(), 1);
        EXPECT_NEAR(MeasureLength(result), length, 2 * gap / std::cos(way));
      }
    }
  }
}

// The ends on both sheets lie forty gaps apart and more.
TEST_F(GeodesicParallel, CrossesTheGapOfADomeAtAFlatAngle) {
  // The last case has the wide gap and the flattest crossing. Seen from above its parallel falls
  // from y = 842 to 838 over a width of 581.7, so it needs about 0.05 * 581.7 / 4 = 7.3 to pass
  // the gap of 0.05.
  const struct {
    double gap, start, end;
  } cases[] = {{0.001, 812.938, 786.236}, {0.001, 814.938, 788.236}, {0.05, 802, 798}};
  for (const auto& it : cases) {
    VyrListPtrVyrBody sheets{Keep(MakePartOfDome(*factory_, 1280, 1320, {0, 700, 0}, {581.7, 839.745, 0})),
                             Keep(MakePartOfDome(*factory_, 1280, 1320, {0, 839.745 + it.gap, 0}, {581.7, 950, 0}))};
    VyrBody* const shell = Join(sheets, 0.1);
    VyrBody* const line = Keep(MakePolyline(*factory_, {{0, it.start, 500}, {581.7, it.end, 500}}));
    const VyrBody* const result = Offset(ProjectDown(line, shell), shell, 40, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1) << it.start;
  }
}

// Lines that start where both panels end come over the joint at its very corner. A bend there would be a corner for the
// next parallel.
TEST_F(GeodesicParallel, RunsStraightBesideTheJointOfPanelsThatHaveSlippedAlongIt) {
  const struct {
    double length, width, joint, gap, slip, inset;
  } cases[] = {{900, 720, 438, 0.0005, 0.0007, 15},         {900, 720, 438, 0.0005, 0.002, 15},
               {1345, 1059.7, 597.31, 0.0005, 0.0012, 5},   {1345, 1059.7, 597.31, 0.0002, 0.0045, 5},
               {713.4, 1155.4, 752.69, 0.0117, 0.0024, 29}, {883.435, 1062.4, 539.7334, 0.0086, 0.0074, 28.2}};
  // The first panel ends at length + slip while the second one starts at slip and ends at length.
  // The border thus has a step as wide as the slip at both ends of the joint, and the inset has to
  // pass these without a bend.
  for (const auto& [length, width, joint, gap, slip, inset] : cases) {
    SCOPED_TRACE(slip);
    VyrListPtrVyrBody sheets{
        Keep(MakePartOfDome(*factory_, length, width, {0, 0, 0}, {length + slip, joint, 0})),
        Keep(MakePartOfDome(*factory_, length, width, {slip, joint + gap, 0}, {length, width, 0}))};
    VyrBody* const shell = Join(sheets, 0.1);
    const VyrBody* const line = Offset(GetBorder(shell), shell, inset, 1);
    ASSERT_TRUE(line);
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(line)) {
      // Only short edges are looked at, as these are the ones that could hide a bend beside the
      // joint. Long edges follow the sides of the panels, and some of them rightly run along x.
      if (edge->GetLength() > 1) continue;
      VyrCrvParam ends[2];
      edge->GetEndParams(ends[0], ends[1]);
      for (const VyrCrvParam& end : ends) {
        VyrMathVector along;
        edge->GetTangent(end, along);
        // At the ends of the joint the inset runs along y, so the tangent may have next to no part
        // along x. Both ends are checked, since a bend can sit at either of them.
        EXPECT_NEAR(along.GetX(), 0, 0.005);
      }
    }
  }
}

// Lines beside the joint stay on their own panel, where the next one reaches over it.
TEST_F(GeodesicParallel, OfTheBorderOfPanelsThatOverlap) {
  // The numbers mix gaps and overlaps in one shell. In the first case the left panels lie 0.007
  // apart along y, from 566.351 to 566.358, while the right ones overlap by 0.002, from 566.348 to
  // 566.35.
  const struct {
    double length, width, inset;
    bool isHealed;
    std::vector<std::pair<VyrMathPoint, VyrMathPoint>> panels;
  } cases[] = {{1292.664,
                1175.128,
                5.236,
                false,
                {{{0.004, 0.001, 0}, {825.367, 566.351, 0}},
                 {{-0.001, 566.358, 0}, {825.377, 1175.129, 0}},
                 {{825.379, 0, 0}, {1292.664, 566.35, 0}},
                 {{825.375, 566.348, 0}, {1292.667, 1175.126, 0}}}},
               {823.09075,
                1103.65934,
                21.424,
                true,
                {{{0.00016, -0.00021, 0}, {447.81076, 551.06863, 0}},
                 {{-0.00005, 551.0679, 0}, {447.80959, 1103.65902, 0}},
                 {{447.80976, -0.00028, 0}, {823.09061, 551.06843, 0}},
                 {{447.80966, 551.06767, 0}, {823.09122, 1103.65889, 0}}}}};
  for (const auto& one : cases) {
    VyrListPtrVyrBody sheets;
    for (const auto& [from, to] : one.panels) {
      sheets.Append(Keep(MakePartOfDome(*factory_, one.length, one.width, from, to)));
    }
    VyrBody* shell = Join(sheets, 0.06);
    // Border and inset are both taken from the healed shell. A border of the shell before it would
    // not belong to the faces that it is laid on.
    if (one.isHealed) shell = Heal(shell);
    VyrBody* const border = GetBorder(shell);
    const VyrBody* const inset = Offset(border, shell, one.inset, 1);
    ASSERT_TRUE(inset);
    EXPECT_TRUE(inset->GetDomain(1)->IsClosed());
    // Each of the four corners shortens the ring by twice the inset: 8 * 5.236 = 41.9 in the first
    // case.
    EXPECT_NEAR(MeasureLength(inset), MeasureLength(border) - 8 * one.inset, 0.05);
  }
}

// Nearly half of the parallel lies in the gap, where it has no edge: one piece follows the other.
TEST_F(GeodesicParallel, CrossesAGapAtAFlatAngle) {
  const double radius = 2.8, half = 1.06, gap = 0.0057, length = 1.67;
  const double borders[] = {-0.193, -0.0265, 0.14};
  VyrListPtrVyrBody sheets;
  for (const int i : {0, 1}) {
    // Each face stops short of its border by the angle 0.0057, so the faces lie 0.0114 rad apart.
    // The gap widens with the radius: it is 0.06 at the start of the guide and 0.13 at the far end
    // of the cone, still below the 0.27 for Join.
    sheets.Append(Keep(MakeSurfaceBody(
        *factory_, factory_->CreateCone(VyrMathAxis(), radius, half, borders[i] + gap, borders[i + 1] - gap, 0, 10))));
  }
  VyrBody* const shell = Join(sheets, 0.27);
  const double turn = -0.1342, height = 2.8934, way = -1.51, across = radius + height * std::sin(half);
  const VyrMathVector out(std::cos(turn), std::sin(turn), 0), round(-std::sin(turn), std::cos(turn), 0);
  // This is the unit vector along the straight lines of the cone, away from its tip. Together with
  // round it spans the plane that touches the cone at the start, so the direction made from both
  // below lies in the surface.
  const VyrMathVector up = out * std::sin(half) + VyrMathVector(0, 0, std::cos(half));
  VyrFace* from = CellsOf<VyrFace>(shell)[1];
  VyrSurLimits limits;
  VyrSurParam start;
  // Besides its answer this leaves the parameters of the point in start, for the face that from
  // holds at the time of the call.
  const auto isThere = [&] {
    from->GetParamLimits(limits);
    return from->GetSurface()->GetParam(VyrMathO + out * across + VyrMathVector(0, 0, height * std::cos(half)),
                                        start) &&
           limits.IsContaining(start);
  };
  if (!isThere()) from = CellsOf<VyrFace>(shell)[2];
  // The second call is more than a check: if the face was changed, start still holds the
  // parameters on the other one until this runs.
  ASSERT_TRUE(isThere());
  VyrMathVector direction = round * std::cos(way) + up * std::sin(way);
  VyrSketchGeodesic* line =
      VyrCreateGeodesicPointDir(factory_, &data_, shell, from, &start, &direction, length, VyrSkillBasic);
  VyrBody* guide = nullptr;
  line->GetResult(guide);
  Remove(line);
  // The distance shrinks along the guide, so the parallel is not as long as the guide, and
  // MakeTool with its single distance does not serve here.
  const double places[2] = {0, 1}, distances[2] = {0.4955, 0.3538};
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopGeodesicDistanceTool(
      factory_, &data_, 1, Keep(factory_->CreateInterpolatedLaw(2, places, distances))));
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, Keep(guide), shell, tool.get()));
  op->Run();
  VyrBody* const result = op->GetResult();
  ASSERT_TRUE(result);
  ASSERT_EQ(Keep(result)->GetNbDomains(), 1);
  const auto* const wire = static_cast<VyrWire*>(result->GetDomain(1));
  // Edges alone would come out too short, as there are none in the gap. Instead the first and the
  // last vertex are compared: laid out flat they lie hypot(1.67, 0.1417) = 1.676 apart, from the
  // length and the change of the distance.
  EXPECT_NEAR(wire->GetVertex(0)->GetMathPoint().DistanceTo(wire->GetVertex(wire->GetNbCells())->GetMathPoint()),
              std::hypot(length, distances[0] - distances[1]), 0.02);
}

// The joint is crossed at a flat angle beside the corner of four panels: only a knot of 0.03 mm there was left.
TEST_F(GeodesicParallel, OfACircleBesideTheCornerOfFourPanels) {
  VyrListPtrVyrBody sheets = MakeWavySheets(*factory_, 2, 30, 0.02);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const shell = Join(sheets, 0.1);
  for (const VyrMathPoint& centre : {VyrMathPoint(21.86, 28.61, 9), VyrMathPoint(38, 31.29, 9)}) {
    VyrBody* const circle = Keep(MakeArcs(*factory_, VyrMathAxis(centre, {1, 0, 0}, {0, 1, 0}), 7, 0, Vyr2PI));
    VyrBody* const guide = ProjectDown(circle, shell);
    double length = 0;
    for (const short side : {1, -1}) {
      // A side without a result adds nothing, and the sum below then fails. One parallel gains
      // what the other one loses, 2 pi * 1.6 each, so together they have twice the length of the
      // guide.
      if (const VyrBody* const result = Offset(guide, shell, 1.6, side)) length += MeasureLength(result);
    }
    EXPECT_NEAR(length, 2 * MeasureLength(guide), 0.1);
  }
}

// Its strings are halved up to the joint. Walls that are pushed up from knots closer than rounding cannot be checked.
TEST_F(GeodesicParallel, HasNoCrowdedKnotsBesideAJoint) {
  VyrListPtrVyrBody sheets = MakeWavySheets(*factory_, 2, 30, 0.02);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const shell = Join(sheets, 0.1);
  VyrBody* const circle = Keep(MakeArcs(*factory_, VyrMathAxis({29, 12, 9}, {1, 0, 0}, {0, 1, 0}), 6, 0, Vyr2PI));
  const VyrBody* const result = Offset(ProjectDown(circle, shell), shell, 2, -1);
  ASSERT_TRUE(result);
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
    const VyrCurve& curve = *edge->GetCurve();
    const double low = curve.GetLimits().GetLow().GetParam(), high = curve.GetLimits().GetHigh().GetParam();
    std::vector<double> knots;
    curve.GetBreaks(low, high, knots);
    // The knots come in rising order, and each step between two of them is checked. The factor 0.9
    // leaves room for steps that are just as long as the resolution.
    for (std::size_t i = 1; i < knots.size(); ++i) EXPECT_GT(knots[i] - knots[i - 1], 0.9 * factory_->GetResolution());
  }
}

// On waves its ends lie up to 2 resolutions beside the border, and the window parts it.
TEST_F(GeodesicParallel, OfABorderPastAWindow) {
  constexpr double kSize = 150, kRadius = 6, kDistance = 18, kAside = 1.5;
  VyrListPtrVyrBody sheets = MakeWavySheets(*factory_, 2, kSize / 2, 0);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
  join->Run();
  // The centre of the hole lies 1.5 beyond the inset at y = 18 and on the joint at x = 75. The
  // inset runs through the hole beside its middle and is parted right where two sheets meet.
  const VyrMathAxis axis({kSize / 2, kDistance + kAside, -kSize}, VyrMathVector(1, 0, 0), {0, 1, 0}, {0, 0, 1});
  VyrBody* const drill = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 2 * kSize)));
  const std::unique_ptr<VyrHybSplit> cut(VyrCreateTopSplitShell(factory_, &data_, Keep(join->GetResult()), drill,
                                                                NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  VyrBody* const shell = Keep(cut->GetResult());
  double length = 0;
  for (VyrDomain* const loop : VyrDomainsOf(GetBorder(shell))) {
    // The border also holds the loop of the hole, 2 pi * 6 = 37.7 long, which is no guide here.
    // The outer loop measures about 600.
    if (MeasureLength(loop) < kSize) continue;
    VyrBody* const guide = Keep(factory_->CreateBody());
    guide->AddDomain(loop, 3);
    if (const VyrBody* const result = Offset(guide, shell, kDistance, 1)) length += MeasureLength(result);
  }
  // This is the chord of the hole at 1.5 from its middle: 2 * sqrt(36 - 2.25) = 11.6. The inset
  // loses it, besides 8 * 18 = 144 at the corners of the plate.
  const double window = 2 * std::sqrt(kRadius * kRadius - kAside * kAside);
  EXPECT_NEAR(length, 4 * kSize - 8 * kDistance - window, 1);
}

// Two sheets 20 wide and 30 high, the second one out of place along x and y. Their joint leans by so much from foot to
// head.
VyrListPtrVyrBody MakeLeaningSheets(VyrGeoFactory& factory, double lean, double x, double y) {
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(VyrMathO));
  VyrListPtrVyrBody sheets;
  // The left border of the second sheet leans just as the right one of the first, so x and y move
  // it without a turn and the joint is equally wide from foot to head. A negative x makes the
  // sheets overlap.
  for (const std::vector<VyrSurParam>& corners :
       {std::vector<VyrSurParam>{{0, 0}, {20, 0}, {20 + lean, 30}, {0, 30}},
        {{20 + x, y}, {40 + x, y}, {40 + x, 30 + y}, {20 + lean + x, 30 + y}}}) {
    PatchBody parts(factory);
    parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
    // The shells are handed out without Keep, which belongs to the fixture. The callers have to
    // keep each of them.
    sheets.Append(parts.MakeShell());
  }
  return sheets;
}

// Steep ways back from it pass the corner of the next sheet on its outer side.
TEST_F(GeodesicParallel, GoesRoundTheCornerOfANotchInAGap) {
  constexpr double kSize = 40, kDistance = 10, kGap = 0.02, kNext = kSize + kGap;
  const VyrMathVector x(30, 0, 0), y(0, kSize, 0);
  // No sheet lies above the first one, at x below 40 and y above 40: that is the notch. The
  // parallel of the guide's upper edge, at y = 50, falls into it and is lost.
  const VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {kSize, 0, 0}, y)),
                                 Keep(MakeSheet(*factory_, {kNext, 0, 0}, x, y)),
                                 Keep(MakeSheet(*factory_, {kNext, kNext, 0}, x, y))};
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{kSize, 0, 0}, {kSize, kSize, 0}, {0, kSize, 0}}));
  const VyrBody* const result = Offset(guide, Join(sheets, 0.05), kDistance, -1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  // What is left is the line at x = 50, as long as the sheet is high, and a quarter of a circle of
  // radius 10 about the corner (40, 40), which lies on the third sheet: 40 + 15.7.
  EXPECT_NEAR(MeasureLength(result), kSize + kDistance * VyrPI / 2, 3 * kGap);
}

// Behind a window that a joint crosses no sliver of the line is left in the gap, and a slot may be as narrow as gaps.
TEST_F(GeodesicParallel, EndsBehindAWindowBesideAGap) {
  // The windows reach from y = 10 to 13, between the guide at y = 5 and its parallel at y = 20.
  // Those that start between 15 and 20 pass over the joint near x = 20, and the two slots at x =
  // 12 are only 0.05 and 0.033 wide, like gaps.
  const struct {
    double x, y, lean, start, width;
  } cases[] = {{0.01, 0.009, 0, 19.25, 3.25}, {0.019, -0.004, 0, 19.44, 2.99}, {0.006, 0.003, 0, 19.96, 2.33},
               {-0.01, 0.005, 0, 18.5, 3},    {0.01, 0, 0, 12, 0.05},          {-0.016, 0.009, 0, 12, 0.033},
               {-0.02, 0.008, 0.1, 15, 10},   {-0.015, 0.013, -0.1, 15, 10}};
  for (const auto& [x, y, lean, start, width] : cases) {
    SCOPED_TRACE(testing::Message() << start << " lean " << lean);
    const VyrListPtrVyrBody sheets = MakeLeaningSheets(*factory_, lean, x, y);
    for (VyrBody* const sheet : sheets) Keep(sheet);
    const std::unique_ptr<VyrHybSplit> cut(VyrCreateTopSplitShell(
        factory_, &data_, Join(sheets, 0.1), Keep(MakeFreeShells(MakeBox(*factory_, {start, 10, -5}, width, 3, 10))),
        NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    VyrBody* const shell = Keep(cut->GetResult());
    VyrBody* const drawn = Keep(MakePolyline(*factory_, {{2, 5, 5}, {38, 5, 5}}));
    const VyrBody* const line = Offset(ProjectDown(drawn, shell), shell, 15, 1);
    ASSERT_TRUE(line);
    EXPECT_EQ(line->GetNbDomains(), 2);
    // Strings run straight up from the guide, so the line of 36 loses just what lies behind the
    // window: 36 - 3.25 = 32.75 in the first case.
    EXPECT_NEAR(MeasureLength(line), 36 - width, 0.02);
  }
}

// The way back over a joint that leans comes to the border of the next sheet, which lies nearer.
TEST_F(GeodesicParallel, OfTheBorderOfSheetsThatHaveSlippedAlongALeaningJoint) {
  constexpr double kWidth = 40, kHeight = 30;
  const struct {
    double slip, gap, lean, inset;
  } cases[] = {{0.08, 0.004, -3.779, 2.311}, {0.02, 0.003, 1.243, 11.476}};
  for (const auto& [slip, gap, lean, inset] : cases) {
    SCOPED_TRACE(slip);
    const double length = std::hypot(lean, kHeight);
    const VyrListPtrVyrBody sheets =
        MakeLeaningSheets(*factory_, lean, gap + slip * lean / length, slip * kHeight / length);
    for (VyrBody* const sheet : sheets) Keep(sheet);
    VyrBody* const shell = Join(sheets, 0.1);
    const VyrBody* const ring = Offset(GetBorder(shell), shell, inset, 1);
    ASSERT_TRUE(ring);
    EXPECT_TRUE(ring->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(ring), 2 * (kWidth + kHeight) - 8 * inset, 0.1);
  }
}

// One corner lies nearer to the border of its sheet than the gaps are wide, or the sheets lie hardly apart.
TEST_F(GeodesicParallel, RoundsCornersBesideASteppedGap) {
  const struct {
    double gap, step, distance;
    std::vector<VyrMathPoint> corners;
  } cases[] = {{0.0455, 0.0103, 1.7, {{7.72, -0.08, 3}, {-1.16, 16.15, 3}, {-7.56, -7, 3}}},
               {0.01, -0.0016, 0.54, {{18.51, 7, 3}, {0.0075, 23.15, 3}, {-19.34, 5.2, 3}, {6.65, -19.67, 3}}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.gap);
    VyrBody* const shell = JoinPlates(one.gap, one.step);
    VyrBody* const drawn = Keep(MakePolyline(*factory_, one.corners, true));
    VyrBody* const result = Offset(ProjectDown(drawn, shell), shell, one.distance, -1, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    // The corners run counterclockwise, so side -1 is the outer one. There each corner gets an
    // arc, and the arcs of a closed convex line add up to one full circle, whatever its angles: 2
    // pi * 1.7 = 10.7 in the first case.
    EXPECT_NEAR(MeasureLength(result), MeasureLength(drawn) + Vyr2PI * one.distance, 4 * one.gap);
  }
}

// One corner lies in a gap, less than the resolution beside a plate: lines from there count from the corner on.
TEST_F(GeodesicParallel, KeepsTipsOfCornersInAGap) {
  const struct {
    double gap, distance;
    std::vector<VyrMathPoint> corners;
  } cases[] = {{0.0096, 0.4, {{12.206, -3.46, 3}, {-2.071, 5.051, 3}, {0.0084, -9.371, 3}}},
               {0.0027, 1.564, {{19.139, 4.058, 3}, {-1.626, 8.912, 3}, {-18.009, -6.778, 3}, {0.0004, -14.068, 3}}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.gap);
    VyrBody* const shell = JoinPlates(one.gap, 0.0013);
    VyrBody* const drawn = Keep(MakePolyline(*factory_, one.corners, true));
    VyrBody* const result = Offset(ProjectDown(drawn, shell), shell, one.distance, -1);
    ASSERT_TRUE(result);
    // Here the kind of the corners is left to the default instead of asking for arcs, so the full
    // circle of the test before does not apply and the expected length comes from MeasureOutline.
    EXPECT_NEAR(MeasureLength(result), MeasureOutline(one.corners, one.distance), 4 * one.gap);
  }
}

// Lines over plates are as long as over one sheet, whatever lies in the gaps.
TEST_F(GeodesicParallel, GoesOnInGaps) {
  const struct {
    const char* what;
    double gap, step;
    bool isClosed;
    int corners;
    double distance;
    short side;
    std::vector<VyrMathPoint> wire;
  } cases[] = {{"a corner beside a joint",
                0.0271,
                0.0128,
                false,
                VyrExtrapolCorner,
                0.487,
                -1,
                {{8.056, 0.0096, 3}, {0.3106, 0, 3}, {0.0239, -16.186, 3}}},
               {"an edge that leaps over one",
                0.0504,
                -0.0207,
                true,
                VyrExtrapolCorner,
                0.235,
                1,
                {{20.368, -0.158, 3}, {2.246, 12.869, 3}, {-0.15, 4.147, 3}, {-4.97, 0.0116, 3}, {0.1286, -8.953, 3}}},
               {"lines that cross in one",
                0.0132,
                0.0015,
                true,
                VyrExtrapolCorner,
                2.057,
                1,
                {{18.711, 1.245, 3}, {-2.327, 10.429, 3}, {-22.256, -2.41, 3}, {0.227, -5.298, 3}}},
               {"an edge where all plates meet",
                0.005,
                0.002,
                false,
                VyrExtrapolTangency,
                5.348,
                -1,
                {{6.519, 17.642, 3}, {-7.637, -20.674, 3}, {13.939, -10.968, 3}}},
               {"all but lost between three edges",
                0.0357,
                0.0087,
                true,
                VyrExtrapolCorner,
                2.511,
                1,
                {{0.0149, -0.443, 3}, {-7.713, 0.103, 3}, {0.0865, -16.591, 3}}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const drawn = Keep(MakePolyline(*factory_, one.wire, one.isClosed));
    // This single sheet is the measure: the same wire gives its parallel here without any gap, so
    // no length has to be worked out for these odd shapes.
    VyrBody* const sheet = Keep(MakeSheet(*factory_, {-40, -40, 0}, {80, 0, 0}, {0, 80, 0}));
    VyrBody* const plates = JoinPlates(one.gap, one.step);
    double lengths[2] = {0, 0};
    for (VyrBody* const shell : {sheet, plates}) {
      VyrBody* const result = Offset(ProjectDown(drawn, shell), shell, one.distance, one.side, one.corners);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      // The comparison is the index: the sheet fills place 0 and the plates fill place 1.
      lengths[shell == plates] = MeasureLength(result);
    }
    // The last case depends most on this. A circle in its triangle has a radius of about 2.95, so
    // at the distance 2.511 only some 15 percent of the outline of 42.3 is left, about 6.3.
    EXPECT_NEAR(lengths[1], lengths[0], 6 * one.gap);
  }
}

// The border of a hole that hardly passes a joint steps aside in its gap: corners to which no arc fits.
TEST_F(GeodesicParallel, OfAHoleThatHardlyPassesAJoint) {
  constexpr double kBend = 300, kRadius = 4.1;
  // The angle 0 points up at y = 30, where the joint runs, and the angle grows towards smaller y.
  // The top of the bend is so at the height 0, the same as that of the flat sheets.
  const VyrMathAxis along({0, 30, -kBend}, {0, 0, 1}, {0, -1, 0}, {1, 0, 0});
  const struct {
    bool isBent;
    double gap, beyond;  // of the hole
  } cases[] = {{true, 0.02, 0.1}, {true, 0.005, 0.05}, {false, 0.02, 0.1}};
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << (one.isBent ? "bent" : "flat") << ", gap " << one.gap);
    // Both kinds take the same lengths measured along the sheet: these become angles on the bend
    // and y = 30 - to on the flat one. The second sheet, from -30 to -gap, therefore reaches from
    // y = 30 + gap to 60.
    const auto makeSheet = [&](double from, double to) {
      if (!one.isBent) return Keep(MakeSheet(*factory_, {0, 30 - to, 0}, {60, 0, 0}, {0, to - from, 0}));
      return Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(along, kBend, from / kBend, to / kBend, 0, 60)));
    };
    const VyrListPtrVyrBody sheets{makeSheet(0, 30), makeSheet(-30, -one.gap)};
    // The hole ends at y = 30 + gap + beyond. It cuts only 0.1 or 0.05 into the second sheet,
    // while nearly all of it lies in the first one.
    const VyrMathAxis axis({30, 30 + one.beyond + one.gap - kRadius, -5});
    const std::unique_ptr<VyrHybSplit> cut(VyrCreateTopSplitShell(
        factory_, &data_, Join(sheets, 0.1), Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 10))),
        NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    VyrBody* const shell = Keep(cut->GetResult());
    int found = 0;
    for (VyrDomain* const loop : VyrDomainsOf(GetBorder(shell))) {
      // The outer border measures about 240 and the hole 2 pi * 4.1 = 25.8, so this leaves the
      // loop of the hole alone.
      if (MeasureLength(loop) > 60) continue;
      VyrBody* const guide = Keep(factory_->CreateBody());
      guide->AddDomain(loop, 3);
      for (const double distance : {0.5, 5.0}) {
        for (const short side : {1, -1}) {
          const VyrBody* const result = Offset(guide, shell, distance, side, VyrExtrapolCorner);
          // One of the two sides leads into the hole, where there is no shell, so a null result is
          // no fault here. The count at the end makes sure that both distances have given one
          // ring.
          if (!result) continue;
          ++found;
          EXPECT_TRUE(result->GetDomain(1)->IsClosed());
          EXPECT_NEAR(MeasureLength(result), Vyr2PI * (kRadius + distance), 2 * one.gap);
        }
      }
    }
    EXPECT_EQ(found, 2);
  }
}

// A line from the guide's corner runs down the gap, where it was led back to its place for ever.
TEST_F(GeodesicParallel, EndsBesideAGap) {
  // The gap reaches from x = 19.999 to 20.001, with a step of 0.0043 in height. Two corners of the
  // drawn line, at 19.9994 and 19.9999, lie inside it with a tiny edge between them.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0.0043}, {19.999, 0, 0}, {0, 22.5, 0})),
                           Keep(MakeSheet(*factory_, {20.001, 0, 0}, {21, 0, 0}, {0, 22.5, 0}))};
  VyrBody* const shell = Join(sheets, 0.1);
  VyrBody* const drawn = Keep(
      MakePolyline(*factory_, {{3.9025, 1.6946, 5}, {19.9994, 1.6946, 5}, {19.9999, 1.6936, 5}, {39.6147, 1.6926, 5}}));
  VyrBody* const guide = ProjectDown(drawn, shell);
  // On this side the parallel would lie at y = 1.69 - 5.889, below the sheets that start at y = 0.
  EXPECT_FALSE(Offset(guide, shell, 5.889, -1, VyrExtrapolCorner));
  VyrBody* const inside = Offset(guide, shell, 5.889, 1, VyrExtrapolCorner);
  ASSERT_TRUE(inside);
  // On the inner side the line is as long as the guide is wide: 39.6147 - 3.9025 = 35.712.
  EXPECT_NEAR(MeasureLength(inside), 35.712, 0.02);
}

// The ring is followed as a whole over holes as small as a way in a gap, and parted there afterwards.
TEST_F(GeodesicParallel, GoesOnBetweenSmallHolesOfAJoinedFace) {
  constexpr double kRadius = 15, kHole = 0.03;
  VyrBody* shell = Join({Keep(MakeSheet(*factory_, {0, 0, 0}, {60, 0, 0}, {0, 40, 0})),
                         Keep(MakeSheet(*factory_, {0, 0.003, -10}, {60, 0, 0}, {0, 0, 10}))},
                        0.01);
  for (const double x : {18, 42}) {
    // Each hole is cut from the shell that the last turn of the loop has left. The centres lie 12
    // and 9 from the middle (30, 20) of the ring, which is 15, so the ring runs right through both
    // of them.
    const std::unique_ptr<VyrHybSplit> cut(VyrCreateTopSplitShell(
        factory_, &data_, shell, Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({x, 29, -5}), kHole, 10))),
        NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    shell = Keep(cut->GetResult());
  }
  VyrBody* const circle = Keep(MakeArcs(*factory_, VyrMathAxis({30, 20, 0}), kRadius - 3, 0, Vyr2PI, 2));
  const VyrBody* const result = Offset(LayDown(circle, shell, 0.01), shell, 3, -1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 2);
  // A hole takes away the arc whose ends lie 0.03 from its centre, that is 4 * asin(0.03 / 30) as
  // an angle. Both together cost 15 * 0.008 = 0.12, well above the tolerance of 0.01, so a ring
  // that is not parted would fail.
  EXPECT_NEAR(MeasureLength(result), kRadius * (Vyr2PI - 8 * std::asin(kHole / kRadius / 2)), 0.01);
}

// A hand-drawn line has a small step where it comes into the gap or leaves it.
TEST_F(GeodesicParallel, OfALineWithAStepInAGap) {
  constexpr double kGap = 0.01;
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 40, 0})),
                           Keep(MakeSheet(*factory_, {20 + kGap, 0, 3 * kGap}, {20, 0, 0}, {0, 40, 0}))};
  VyrBody* const shell = Join(sheets, 0.1);
  // The step starts on the first sheet, half a gap before its border, or just at the border of the
  // second one. It rises by 0.001 over 0.003, so the guide turns there by about 18 degrees and
  // back.
  for (const double at : {20 - kGap / 2, 20 + kGap}) {
    SCOPED_TRACE(at);
    VyrBody* const drawn =
        Keep(MakePolyline(*factory_, {{5, 10, 5}, {at, 10, 5}, {at + 0.3 * kGap, 10.001, 5}, {35, 10.001, 5}}));
    VyrBody* const guide = ProjectDown(drawn, shell);
    for (const short side : {1, -1}) {
      VyrBody* const result = Offset(guide, shell, 4, side, VyrExtrapolCorner);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), 30, 0.05);
    }
  }
}

// A hole reaches over the inset of a ring. On its other side that goes on over the gap between the halves of the ring.
TEST_F(GeodesicParallel, OfARingWhoseHalvesMeetOverAGapBesideAHole) {
  constexpr double kRadius = 10, kGap = 0.0026, kInset = 1, kLeft = 6, kHigh = 7.5;
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto makeBorder = [&](double left, double right, double high) {
    return parts.MakePolygon(plane,
                             {{left, -high, plane}, {right, -high, plane}, {right, high, plane}, {left, high, plane}});
  };
  // The second border gets left and right swapped, so that it runs clockwise, against the outer
  // one, and bounds a hole from x = -6 to -1.
  parts.AddFace(plane, {makeBorder(-20, 20, 20), makeBorder(-1, -kLeft, kHigh)});
  VyrBody* const sheet = Keep(parts.MakeShell());
  const auto makeHalf = [&](double y, double from) {
    return Keep(
        MakeArcs(*factory_, VyrMathAxis({0, y, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), kRadius, from, from + VyrPI));
  };
  // The halves are the upper and the lower one, the latter moved down by the gap, so they miss
  // each other by 0.0026 at x = 10 and at x = -10.
  VyrBody* const ring = Join({makeHalf(0, 0), makeHalf(-kGap, VyrPI)}, 0.01);
  VyrBody* const inner = Offset(ring, sheet, kInset, 1, VyrExtrapolCorner);
  ASSERT_TRUE(inner);
  constexpr double kInner = kRadius - kInset;
  // The inner circle passes each left corner of the hole on the inside: it enters at y = 7.5 and
  // leaves at x = -6. Between these angles, 2.157 and 2.301, lie 0.144 rad, and the same is lost
  // at the lower corner.
  const double inHole = std::acos(-kLeft / kInner) + std::asin(kHigh / kInner) - VyrPI;
  EXPECT_NEAR(MeasureLength(inner), 2 * kInner * (VyrPI - inHole), 0.01);
}

}  // namespace
