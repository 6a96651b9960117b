#include "JoinedSheetsTest.h"
#include "PatchBody.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "WavySheets.h"

// Joined sheets that nearly touch each other, cut right beside their joint.
class PanelsCutBesideJoints : public JoinedSheetsTest {
protected:
  static constexpr double kSize = 60;
  // Its sheets meet at 30.
  VyrBody* MakeDome(double gap, double from = 0) {
    return Join({Keep(MakePartOfDome(*factory_, kSize, kSize, {0, from, 0}, {30, kSize, 0})),
                 Keep(MakePartOfDome(*factory_, kSize, kSize, {30 + gap, from, 0}, {kSize, kSize, 0}))});
  }
};

// Over their gap the pin comes into the next sheet, by about the resolution and less.
TEST_F(PanelsCutBesideJoints, ArePartedByAPinThatHardlyReachesOverTheirGap) {
  constexpr double kGap = 0.00087, kRadius = 20, kSlope = 0.01;
  VyrBody* const panel = MakeDome(kGap);
  for (const double over : {0.0001, 0.00013, 0.0002, 0.0006}) {
    SCOPED_TRACE(over);
    const VyrMathVector aside(-std::sqrt(1 - kSlope * kSlope), kSlope, 0);  // the pin's seam lies beside its top
    const VyrMathPoint place(30 + kGap + over - kRadius * kSlope * kSlope / 2, 25, -100);
    const VyrMathAxis axis(place + aside * kRadius, aside, kZ ^ aside, kZ);
    CheckParts(panel, Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 200))), MeasureArea(panel), 0.05);
  }
}

// From one end of the joint to the other one the wall crosses its gap.
TEST_F(PanelsCutBesideJoints, ArePartedByAWallThatStaysBesideAShortJoint) {
  for (const auto& [gap, at] : {std::pair(0.00065, 0.0003), {0.0003, 0.0001}}) {
    SCOPED_TRACE(gap);
    VyrBody* const panel = MakeDome(gap, 58);
    const VyrMathVector way(0.05, 100, 0);
    VyrBody* const wall = Keep(MakeSheet(*factory_, VyrMathPoint(30 + at, 58, -100) - way, way * 2, kZ * 200));
    CheckParts(panel, wall, MeasureArea(panel), 0.01);
  }
}

// A line has crossed the joint at a flat angle, and left a tip without width there. The circle touches the joint beside
// it.
TEST_F(PanelsCutBesideJoints, ArePartedByACircleThatPassesATipAtTheirJoint) {
  constexpr double kRadius = 18.6;
  VyrBody* const panel = MakeDome(0.00015);
  for (const double slope : {0.002, 0.005}) {
    VyrBody* const line = Keep(MakePolyline(*factory_, {{30 - 70 * slope, -20, 50}, {30 + 20 * slope, 70, 50}}));
    VyrBody* const half = SplitShell(panel, ProjectDown(line, panel), 1);
    for (const double beyond : {0.0, 0.2}) {
      SCOPED_TRACE(slope + beyond);
      const VyrMathPoint middle(30 + kRadius, 50 + beyond * 0.00015 / slope, 50);
      VyrBody* const circle = Keep(MakeArcs(*factory_, VyrMathAxis(middle, -kX, kY, -kZ), kRadius, 0, Vyr2PI));
      CheckParts(half, ProjectDown(circle, half), MeasureArea(half), 0.05);
    }
  }
}

// Below a hole the sheets hang together at a rest of their joint that is hardly longer than the resolution.
TEST_F(PanelsCutBesideJoints, ArePartedAtAShortBridge) {
  constexpr double kBridge = 0.002;
  VyrBody* const sheets = Join({Keep(MakeSheet(*factory_, {-10, 0, 0}, kX * 10, kY * 20)),
                                Keep(MakeSheet(*factory_, VyrMathO, kX * 10, kY * 20))});
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-3, kBridge, -5}, 6, 10, 10)));
  VyrBody* const ring = SplitShell(sheets, block, 1);
  const VyrMathVector way(3, 10, 0);
  CheckParts(ring, Keep(MakeSheet(*factory_, VyrMathPoint(0, 0, -5) - way, way * 4, kZ * 10)), 340, 0.01);
}

// At a flat angle the wall comes over the joint and passes the corner of three sheets, where it enters the third one.
TEST_F(PanelsCutBesideJoints, ArePartedByAWallOverACornerOfThreeSheets) {
  VyrBody* const panel =
      Join({Keep(MakePartOfDome(*factory_, kSize, kSize, {0, 0, 0}, {30, kSize, 0})),
            Keep(MakePartOfDome(*factory_, kSize, kSize, {29.99986, 0, 0}, {kSize, 30, 0})),
            Keep(MakePartOfDome(*factory_, kSize, kSize, {30.00005, 29.99993, 0}, {kSize, kSize, 0}))});
  const VyrMathVector way(2, 200, 0);
  VyrBody* const wall = Keep(MakeSheet(*factory_, VyrMathPoint(30, 30, -100) - way, way * 2, kZ * 200));
  CheckParts(panel, wall, MeasureArea(panel), 0.01);
}

// Between a hole and the border, or the hole and a joint, the sheet is hardly wider than the resolution.
TEST_F(PanelsCutBesideJoints, ArePartedOverANarrowBridge) {
  for (const double width : {0.00105, 0.0012, 0.002}) {
    SCOPED_TRACE(width);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, kX * 20, kY * 20));
    VyrBody* const ring =
        SplitShell(sheet, Keep(MakeFreeShells(MakeBox(*factory_, {5, 5, -5}, 10, 15 - width, 10))), 1);
    const VyrMathVector way(1, 20, 0);
    CheckParts(ring, Keep(MakeSheet(*factory_, VyrMathPoint(10, 10, -5) - way, way * 2, kZ * 10)), 250, 0.1);
  }
}

// The seam of a pin lies within the resolution of both sides of the bridge.
TEST_F(PanelsCutBesideJoints, ArePartedByAPinWhoseSeamLiesInANarrowBridge) {
  constexpr double kRadius = 4;
  for (const double width : {0.0012, 0.0015}) {
    SCOPED_TRACE(width);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, kX * 20, kY * 20));
    VyrBody* const ring =
        SplitShell(sheet, Keep(MakeFreeShells(MakeBox(*factory_, {5, 5, -5}, 10, 15 - width, 10))), 1);
    const VyrMathVector aside(std::cos(0.2), std::sin(0.2), 0);
    const VyrMathAxis axis(VyrMathPoint(10, 20 - width / 2, -5) + aside * kRadius, -aside, aside ^ kZ, kZ);
    CheckParts(ring, Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 10))), MeasureArea(ring), 0.1);
  }
}

// So do two plates that hang together at a neck like that.
TEST_F(PanelsCutBesideJoints, ArePartedAcrossANarrowNeck) {
  struct Neck {
    double length, width, lean;  // of the wall
  };
  for (const auto& [length, width, lean] : {Neck{2, 0.0011, 0}, {2, 0.0013, 0}, {0.00102, 0.0012, 0.1}}) {
    SCOPED_TRACE(width);
    PatchBody parts(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, kX, kY));
    std::vector<VyrSurParam> corners;
    for (const auto& [x, y] : {std::pair(0.0, 0.0),
                               {length, 0},
                               {length, -5},
                               {length + 10, -5},
                               {length + 10, 5},
                               {length, 5},
                               {length, width},
                               {0, width},
                               {0, 5},
                               {-10, 5},
                               {-10, -5},
                               {0, -5}}) {
      corners.emplace_back(x, y, plane);
    }
    parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
    VyrBody* const plates = Keep(parts.MakeShell());
    const VyrMathVector way(lean, 1, 0);
    CheckParts(plates, Keep(MakeSheet(*factory_, VyrMathPoint(length / 2, 0, -5) - way * 10, way * 20, kZ * 10)), 200,
               0.1);
  }
}

// Where sheets overlap a pin has left a wedge of the lower one. The wall passes beside its tip, where it is hardly
// wider than the resolution.
TEST_F(PanelsCutBesideJoints, ArePartedBesideTheTipOfAWedgeInTheirOverlap) {
  constexpr double kLength = 1332.745, kJoint = 888.49227, kRadius = 105.048;
  VyrBody* const panel =
      Join({Keep(MakePartOfDome(*factory_, kLength, kLength, {0, 444, 0}, {666.37728, kJoint + 0.006, 0})),
            Keep(MakePartOfDome(*factory_, kLength, kLength, {0, kJoint, 0}, {666.36257, 1332.7, 0}))});
  const VyrMathVector way(-0.99896, 0.045603, 0), aside = kZ ^ way;
  const VyrMathAxis axis(VyrMathPoint(666.3837, 888.47161, kLength) + aside * kRadius, aside, -way, kZ);
  VyrBody* const rest = SplitShell(panel, ProjectDown(Keep(MakeArcs(*factory_, axis, kRadius, 0, Vyr2PI)), panel), 1);
  const VyrMathVector wall(2760, 1170, 0);
  const VyrMathPoint tip(665.76934, 888.48727, -kLength);
  CheckParts(rest, Keep(MakeSheet(*factory_, tip - wall, wall * 2, kZ * 3 * kLength)), MeasureArea(rest), 0.1);
}

// The second sheet ends a little before the first one. The pin's seam lies beside their corner.
TEST_F(PanelsCutBesideJoints, ArePartedByAPinWhoseSeamLiesBesideTheirCorner) {
  constexpr double kGap = 0.0115, kStep = 0.0246, kJoint = 20, kRadius = 7.5;
  VyrBody* const panel =
      Join({Keep(MakePartOfDome(*factory_, kSize, kSize, VyrMathO, {kJoint, kJoint, 0})),
            Keep(MakePartOfDome(*factory_, kSize, kSize, {kJoint + kGap, kStep, 0}, {2 * kJoint, kJoint, 0}))});
  const VyrMathVector way(std::cos(1.89), std::sin(1.89), 0), aside = kZ ^ way;
  for (const double beside : {0.02, 0.03, 0.06}) {
    SCOPED_TRACE(beside);
    const VyrMathAxis axis(VyrMathPoint(kJoint + kGap, kStep + beside, -100) + aside * kRadius, aside, -way, kZ);
    CheckParts(panel, Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 200))), MeasureArea(panel), 0.05);
  }
}

// By less than the resolution, with its seam where it comes deepest.
TEST_F(PanelsCutBesideJoints, StayWholeWhereAPinGrazesTheirBorder) {
  VyrBody* const panel = MakePanelWithGaps();
  for (const double radius : {10, 42}) {
    SCOPED_TRACE(radius);
    const VyrMathAxis axis({5, 0.0008 - radius, -50}, kY, -kX, kZ);
    VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, radius, 100)));
    EXPECT_NEAR(MeasureArea(SplitShell(panel, pin, 1)), MeasureArea(panel), 0.001);
  }
}

// The outline begins right behind where it comes over the joint.
TEST_F(PanelsCutBesideJoints, ArePartedByAnOutlineThatBeginsBesideTheirJoint) {
  constexpr double kRadius = 12;
  VyrBody* const panel = MakeDome(0.0004);
  const VyrMathVector way(-std::cos(2.2), -std::sin(2.2), 0), aside = kZ ^ way;
  const VyrMathAxis axis(VyrMathPoint(30.001, 30, kSize) + aside * kRadius, aside, -way, kZ);
  CheckParts(panel, ProjectDown(Keep(MakeArcs(*factory_, axis, kRadius, 0, Vyr2PI)), panel), MeasureArea(panel), 0.05);
}

// A cut has left a tip of the first sheet beside the joint. The outline comes over the joint where that has no width.
TEST_F(PanelsCutBesideJoints, ArePartedByAnOutlineOverTheEndOfATip) {
  VyrBody* const panel = MakeDome(0.0022);
  const std::vector<VyrMathPoint> cut{{29.92, 0, 50}, {30, 40, 50}, {30.3, 40.85, 50}, {30.9, 70, 50}};
  VyrBody* const half = SplitShell(panel, ProjectDown(Keep(MakePolyline(*factory_, cut)), panel), 1);
  for (const double back : {0.02, 0.031, 0.2}) {
    SCOPED_TRACE(back);
    const VyrMathPoint place(30, 40 - back, 50);
    const VyrMathVector way(95, 31, 0);
    VyrBody* const line = Keep(MakePolyline(*factory_, {place - way, place + way}));
    CheckParts(half, ProjectDown(line, half), MeasureArea(half), 0.01);
    VyrBody* const circle = Keep(MakeArcs(*factory_, {place + kX * 15, -kX, kY, kZ}, 15, 0, Vyr2PI));
    CheckParts(half, ProjectDown(circle, half), MeasureArea(half), 0.01);
  }
}

// Where sheets overlap, the circle begins in the corner of one of them, beside that of the other one.
TEST_F(PanelsCutBesideJoints, ArePartedByACircleThatBeginsInTheirCorner) {
  constexpr double kRadius = 10;
  for (const auto& [overlap, step] : {std::pair(0.0025, 0.0055), {0.0015, 0.002}}) {
    VyrBody* const panel =
        Join({Keep(MakePartOfDome(*factory_, kSize, kSize, VyrMathO, {30, kSize, 0})),
              Keep(MakePartOfDome(*factory_, kSize, kSize, {30 - overlap, 0, 0}, {60, 60 + step, 0}))});
    const VyrMathVector aside(std::cos(-0.002), std::sin(-0.002), 0);
    const VyrMathAxis axis(VyrMathPoint(30.002 - overlap, 60, kSize) + aside * kRadius, aside, kZ ^ aside, kZ);
    CheckParts(panel, ProjectDown(Keep(MakeArcs(*factory_, axis, kRadius, 0, Vyr2PI)), panel), MeasureArea(panel),
               0.05);
  }
}

// One sheet ends at the joint with the next one where a third one begins. The line leads through its corner.
TEST_F(PanelsCutBesideJoints, ArePartedByALineThroughTheCornerOfAThirdSheet) {
  for (const double gap : {0.002, 0.027}) {
    SCOPED_TRACE(gap);
    VyrBody* const panel =
        Join({Keep(MakePartOfDome(*factory_, kSize, kSize, VyrMathO, {30, kSize, 0})),
              Keep(MakePartOfDome(*factory_, kSize, kSize, {30 + gap / 10, 0, 0}, {kSize, 35.7945, 0})),
              Keep(MakePartOfDome(*factory_, kSize, kSize, {30 + gap, 35.7959, 0}, {kSize, kSize, 0}))});
    const VyrMathPoint place(30, 35.794, 50);
    for (const double slope : {0.1, 0.23, 0.7}) {
      const VyrMathVector way(100 * slope, 100, 0);
      VyrBody* const line = Keep(MakePolyline(*factory_, {place - way, place + way}));
      CheckParts(panel, ProjectDown(line, panel), MeasureArea(panel), 0.05);
    }
  }
}

// It comes into the first sheet before that corner, and goes on along the joint behind it.
TEST_F(PanelsCutBesideJoints, ArePartedByACircleThatRunsBesideTheirJointFromACorner) {
  constexpr double kLength = 1094.6, kJoint = 364.868733, kCorner = 729.73854, kRadius = 50;
  VyrBody* const panel = Join(
      {Keep(MakePartOfDome(*factory_, kLength, kLength, VyrMathO, {kJoint, kLength, 0})),
       Keep(MakePartOfDome(*factory_, kLength, kLength, {kJoint - 0.0009, 364.8, 0}, {1094, kCorner, 0})),
       Keep(MakePartOfDome(*factory_, kLength, kLength, {kJoint + 0.0013, kCorner - 0.0017, 0}, {1094, kLength, 0}))});
  const VyrMathVector aside(std::cos(0.01), -std::sin(0.01), 0);
  const VyrMathAxis axis(VyrMathPoint(kJoint + 0.00009, kCorner, 1000) - aside * kRadius, -aside, aside ^ kZ, kZ);
  CheckParts(panel, ProjectDown(Keep(MakeArcs(*factory_, axis, kRadius, 0, Vyr2PI)), panel), MeasureArea(panel), 0.1);
}

// One side of the window lies where both sheets overlap, and leaves them there.
TEST_F(PanelsCutBesideJoints, ArePartedByAWindowWithASideInTheirOverlap) {
  VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, kSize, kSize, VyrMathO, {30.0126, kSize, 0})),
                               Keep(MakePartOfDome(*factory_, kSize, kSize, {30, 0, 0}, {kSize, 60.01, 0}))});
  for (const auto& [start, end] : {std::pair(0.003, 0.0146), {0.006, 0.0146}}) {
    SCOPED_TRACE(start);
    const std::vector<VyrMathPoint> corners{{30 + start, 50, 50}, {30 + end, 62, 50}, {10, 62, 50}, {10, 50, 50}};
    CheckParts(panel, ProjectDown(Keep(MakePolyline(*factory_, corners, true)), panel), MeasureArea(panel), 0.2);
  }
}

// Over their gap the line leaves the first sheet, and both of them right behind that, past the end of the joint.
TEST_F(PanelsCutBesideJoints, ArePartedByALineThatLeavesThemBesideTheirCorner) {
  for (const double gap : {0.0008, 0.002}) {
    VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, kSize, kSize, VyrMathO, {30, kSize, 0})),
                                 Keep(MakePartOfDome(*factory_, kSize, kSize, {30 + gap, 0, 0}, {kSize, 60.002, 0}))});
    for (const auto& [back, slope] : {std::pair(0.003, 0.1), {0.0125, 0.1}, {0.0125, 0.3}}) {
      SCOPED_TRACE(gap + back);
      const VyrMathPoint place(30 + gap, 60 - back, 50);
      const VyrMathVector way(-slope * 100, 100, 0);
      VyrBody* const line = Keep(MakePolyline(*factory_, {place - way, place + way}));
      CheckParts(panel, ProjectDown(line, panel), MeasureArea(panel), 0.05);
    }
  }
}

// Beside the joint an earlier cut has left a strip of the first sheet without a width, all of it in the overlap with
// the next one.
TEST_F(PanelsCutBesideJoints, ArePartedOverAStripWithoutWidth) {
  constexpr double kLength = 400.876, kJoint = 200.4353;
  const auto makePart = [&](const VyrMathPoint& from, const VyrMathPoint& to) {
    return Keep(MakePartOfDome(*factory_, kLength, kLength, from, to));
  };
  VyrBody* const panel = Join({makePart({0, 0.0016, 0}, {kJoint + 0.0022, kJoint, 0}),
                               makePart({0, kJoint, 0}, {kJoint + 0.0044, kLength, 0}),
                               makePart({kJoint + 0.0044, 0.0007, 0}, {kLength, kJoint, 0}),
                               makePart({kJoint, kJoint + 0.0017, 0}, {kLength, 400.8776, 0})});
  VyrBody* const cut = Keep(MakePolyline(*factory_, {{kJoint - 0.0005, -100, 500}, {kJoint - 0.0005, 500, 500}}));
  VyrBody* const half = SplitShell(panel, ProjectDown(cut, panel), 1);
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-300, 242.8, 500}, {700, 265.8, 500}}));
  CheckParts(half, ProjectDown(line, half), MeasureArea(half), 0.05);
}

// A sheet between them is hardly wider than the resolution. Beside the joint the line crosses it from corner to corner,
// or ends right beside one.
TEST_F(PanelsCutBesideJoints, ArePartedOverTheEndOfANarrowSheet) {
  struct Case {
    double gap, width, beside, bend;
  };
  for (const auto& [gap, width, beside, bend] : {Case{0.0005, 0.0011, 0.0005, 0},
                                                 {0.0005, 0.0011, 0.0009, 0},
                                                 {0.0006, 0.00142, -0.00032, -0.00039},
                                                 {0.00072, 0.00171, -0.00076, -0.00016}}) {
    SCOPED_TRACE(beside);
    const double top = 30 + gap + width, x = 30 + beside;
    VyrBody* const panel =
        Join({Keep(MakePartOfDome(*factory_, kSize, kSize, VyrMathO, {30, 30, 0})),
              Keep(MakePartOfDome(*factory_, kSize, kSize, {30 + gap, 0, 0}, {kSize, 30, 0})),
              Keep(MakePartOfDome(*factory_, kSize, kSize, {0, 30 + gap, 0}, {30, top, 0})),
              Keep(MakePartOfDome(*factory_, kSize, kSize, {30 + gap, 30 + gap, 0}, {kSize, kSize, 0}))},
             0.001);
    VyrBody* const line =
        Keep(MakePolyline(*factory_, {{x, -100, 50}, {x, 30, 50}, {x + bend, 30 + width, 50}, {x + bend, 160, 50}}));
    CheckParts(panel, ProjectDown(line, panel), MeasureArea(panel), 0.05);
  }
}

// Right before the corner of three sheets it comes back over the joint, or it begins there.
TEST_F(PanelsCutBesideJoints, ArePartedByACircleThatComesBackAtTheirCorner) {
  constexpr double kRadius = 15;
  for (const auto& [gap, x, y, turn] : {std::array{0.00023, 0.000115, 0.0, 0.053},
                                        {0.001, 0.0, -0.002, -0.053},
                                        {0.001, 0.0005, -0.002, 0.2},
                                        {0.01, 0.005, -0.002, 0.5}}) {
    SCOPED_TRACE(turn);
    VyrBody* const panel =
        Join({Keep(MakePartOfDome(*factory_, kSize, kSize, VyrMathO, {30, kSize, 0})),
              Keep(MakePartOfDome(*factory_, kSize, kSize, {30 + gap, 0, 0}, {kSize, 40, 0})),
              Keep(MakePartOfDome(*factory_, kSize, kSize, {30 + gap / 2, 40 + gap / 2, 0}, {kSize, kSize, 0}))});
    const VyrMathVector aside(std::cos(turn), std::sin(turn), 0);
    for (const double sense : {1, -1}) {
      const VyrMathAxis axis(VyrMathPoint(30 + x, 40 + y, 50) - aside * kRadius, -aside, (kZ ^ aside) * sense,
                             kZ * -sense);
      VyrBody* const circle = Keep(MakeArcs(*factory_, axis, kRadius, 0, Vyr2PI));
      CheckParts(panel, ProjectDown(circle, panel), MeasureArea(panel), 0.05);
    }
  }
}

// One sheet ends a little before the other one. Between their corners, and farther from both than their gap is wide,
// the circle begins.
TEST_F(PanelsCutBesideJoints, ArePartedByACircleThatBeginsBetweenTheirCorners) {
  constexpr double kStep = 0.002, kRadius = 10;
  VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, kSize, kSize, {0, kStep, 0}, {30, kSize, 0})),
                               Keep(MakePartOfDome(*factory_, kSize, kSize, {29.9998, -kStep, 0}, {kSize, kSize, 0}))});
  for (const auto& [at, turn, sense] : {std::array{-0.001, 0.05, 1.0}, {0.0, 0.05, 1.0}, {-0.001, 0.4, -1.0}}) {
    SCOPED_TRACE(at + turn);
    const VyrMathVector aside(std::cos(turn), std::sin(turn), 0);
    const VyrMathAxis axis(VyrMathPoint(30, at, 50) + aside * kRadius, aside, (kZ ^ aside) * sense, kZ * sense);
    VyrBody* const circle = Keep(MakeArcs(*factory_, axis, kRadius, 0, Vyr2PI));
    CheckParts(panel, ProjectDown(circle, panel), MeasureArea(panel), 0.05);
  }
}

// Over the gap a narrow face of the wall leads squarely from one sheet to the next one, or stays between them. The wall
// is parted there, too.
TEST_F(PanelsCutBesideJoints, ArePartedByAWallWithANarrowFaceInTheirGap) {
  constexpr double kGap = 0.02;
  VyrBody* const panel = MakeDome(kGap);
  for (const auto& [start, end] : {std::pair(0.0, kGap), {0.003, kGap}, {0.004, 0.015}}) {
    SCOPED_TRACE(start + end);
    const auto makeWall = [&](double length) {
      VyrListPtrVyrBody faces;
      for (const auto& [from, to] : {std::pair(-length, start), {start, end}, {end, length}})
        faces.Append(Keep(MakeSheet(*factory_, {30 + from, 25, -100}, kX * (to - from), kZ * 200)));
      return Join(faces, 0.001);
    };
    CheckParts(panel, makeWall(40), MeasureArea(panel), 0.01);
    CheckParts(makeWall(10), panel, 4000, 0.01);
  }
}

// One sheet reaches over the other one, and lies higher. Where the wall has its narrow face there, the places on both
// sides of that are one place on the joint.
TEST_F(PanelsCutBesideJoints, ArePartedByAWallWithANarrowFaceInTheirOverlap) {
  VyrBody* const lower = Keep(MakePartOfDome(*factory_, kSize, kSize, VyrMathO, {30, kSize, 0}));
  VyrBody* const upper = Keep(MakePartOfDome(*factory_, kSize, kSize, {30, 0, 0}, {kSize, kSize, 0}));
  VyrBody* const panel = Join({lower, Keep(MakeMoved(upper, {{}, {-0.0086, -0.0017, 0.0082}}))}, 0.04);
  VyrListPtrVyrBody faces;
  for (const auto& [from, to] : {std::pair(-10.0, 29.99418), {29.99418, 29.99913}, {29.99913, 70}})
    faces.Append(Keep(MakeSheet(*factory_, {from, 45, -100}, kX * (to - from), kZ * 200)));
  CheckParts(panel, Join(faces, 0.001), MeasureArea(panel), 0.01);
}

// The joint passes the face of the step at an angle, within the resolution of one side and hardly beside the other one.
TEST_F(PanelsCutBesideJoints, ArePartedByAWallWithASmallStepOnTheirJoint) {
  constexpr double kHeight = 0.002, kTurn = -0.755;
  const VyrMathVector along(std::cos(kTurn), std::sin(kTurn), 0), step = (kZ ^ along) * kHeight;
  const VyrMathPoint start(29.99914, 25, -100);
  VyrListPtrVyrBody faces;
  for (const auto& [from, side] :
       {std::pair(start - along * 70, along * 70), {start, step}, {start + step, along * 70}})
    faces.Append(Keep(MakeSheet(*factory_, from, side, kZ * 200)));
  VyrBody* const panel = MakeDome(0);
  CheckParts(panel, Join(faces, 0.001), MeasureArea(panel), 0.01);
}

// Both edges of the line lead out of the corner of four sheets by less than their gap, and back.
TEST_F(PanelsCutBesideJoints, ArePartedByALineThatBendsWithinTheirCorner) {
  VyrListPtrVyrBody sheets;
  for (const auto& [fromX, fromY, toX, toY, up] : {std::array{0.0, 0.0, 30.0018, 29.9955, 0.001},
                                                   {29.9982, 0, kSize, 30.0018, 0.0029},
                                                   {29.9966, 29.9954, kSize, kSize, -0.0031},
                                                   {0, 30.001, 29.9962, kSize, 0.0026}}) {
    VyrBody* const sheet = Keep(MakePartOfDome(*factory_, kSize, kSize, {fromX, fromY, 0}, {toX, toY, 0}));
    sheets.Append(Keep(MakeMoved(sheet, VyrMathTransformation({}, kZ * up))));
  }
  VyrBody* const panel = Join(sheets, 0.1);
  const VyrMathPoint bend(30.00337, 30.004059, 50);
  const auto lead = [&](double turn) { return bend + VyrMathVector(std::cos(turn), std::sin(turn), 0) * 100; };
  VyrBody* const line = Keep(MakePolyline(*factory_, {lead(5.7643), bend, lead(9.1063)}));
  CheckParts(panel, ProjectDown(line, panel), MeasureArea(panel), 0.1);
}
