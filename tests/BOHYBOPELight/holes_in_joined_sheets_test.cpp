#include <array>
#include <random>

#include "JoinedSheetsTest.h"
#include "SplitFactories.h"
#include "VyrHybDisconnect.h"
#include "WavySheets.h"

namespace {
class HolesInJoinedSheets : public JoinedSheetsTest {};
}  // namespace

// A corner of the hole lies where four sheets meet, or its round wall passes there.
TEST_F(HolesInJoinedSheets, EndWhereJointsMeet) {
  for (const unsigned seed : {53,   674,  78,   107,  199,   217,   290,   329,   1154,  1232, 1442,
                              1889, 2305, 2650, 2999, 20792, 21293, 22141, 24209, 31159, 40160}) {
    SCOPED_TRACE(seed);
    const double gap = seed % 2 ? 0.05 : 0.01;
    std::mt19937 random(seed);
    const auto draw = [&](double most) { return most * (2.0 * random() / std::mt19937::max() - 1); };
    VyrListPtrVyrBody sheets;
    for (const double y : {0, 10}) {
      for (const double x : {0, 10}) {
        const double a = draw(0.29 * gap), b = draw(0.29 * gap), c = draw(0.29 * gap);
        sheets.Append(Keep(MakeSheet(*factory_, {x + a, y + b, c}, kX * 10, kY * 10)));
      }
    }
    VyrBody* const panel = Join(sheets, gap * 1.2);
    const double x = 10 + draw(2 * gap), y = 10 + draw(2 * gap), turn = draw(kPi), size = 2 + draw(1);
    const VyrMathVector along(std::cos(turn), std::sin(turn), 0);
    const VyrMathPoint corner(x, y, -5);
    VyrBody* punch = nullptr;
    if (seed % 3 == 0) {
      punch = Keep(Cylinder(AxisAt(corner + along * size, kX, kY), size, 10)(*factory_));
    } else {
      const VyrMathVector aside = kZ ^ along;
      punch = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, size, size, 10)));
      punch = Keep(MakeMoved(punch, VyrMathTransformation(VyrMath3x3Matrix(along, aside, kZ), corner - VyrMathO)));
    }
    const double hole = seed % 3 == 0 ? kPi * size * size : size * size;
    for (const auto& [side, area] : {std::pair(-1, hole), {1, MeasureArea(panel) - hole}}) {
      VyrBody* const result = SplitShell(panel, punch, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), area, 20 * gap);
      EXPECT_EQ(FindFaults(result), "");
    }
  }
}

// It lies on some of the sheets, and beside the others by one step or more.
TEST_F(HolesInJoinedSheets, FollowAFlatOutlineOverTheirSteps) {
  VyrBody* const outline = Keep(MakePolyline(*factory_, {{2, 2, 0}, {18, 2, 0}, {18, 18, 0}, {2, 18, 0}}, true));
  for (const auto& levels : {std::array{0.0, 0.0, 0.0, 0.0015},
                             {0.0, 0.0, 0.003, 0.003},
                             {0.0, 0.04, -0.04, 0.0},
                             {0.0, 0.02, 0.02, 0.04}}) {
    SCOPED_TRACE(testing::PrintToString(levels));
    VyrListPtrVyrBody sheets;
    for (const double level : levels) {
      const int i = sheets.Size();
      sheets.Append(Keep(MakeSheet(*factory_, {10. * (i / 2), 10. * (i % 2), level}, kX * 10, kY * 10)));
    }
    VyrBody* const panel = Join(sheets);
    CheckHole(panel, outline, 256, 0.01);

    const std::unique_ptr<VyrHybDisconnect> op(VyrCreateTopDisconnectShell(factory_, NewData(), panel, outline));
    op->SetQueryMode(1);
    double inside = 0;
    for (VyrFace* const face : CellsOf<VyrFace>(Run(*op, {panel, outline}))) {
      if (op->GetCorrespondingSide(face) < 0) inside += MeasureArea(face);
    }
    EXPECT_NEAR(inside, 256, 0.01);
  }
}

// Its lines are hardly longer than the steps are high.
TEST_F(HolesInJoinedSheets, FollowAnOutlineOfShortLines) {
  constexpr int kLines = 400;
  constexpr double kRadius = 7.2;
  VyrListPtrVyrBody sheets;
  for (const double level : {0.0, 0.0, 0.028, 0.0}) {
    const int i = sheets.Size();
    sheets.Append(Keep(MakeSheet(*factory_, {10. * (i / 2), 10. * (i % 2), level}, kX * 10, kY * 10)));
  }
  std::vector<VyrMathPoint> outline;
  for (int i = 0; i < kLines; ++i) {
    const double turn = 2 * kPi * i / kLines;
    outline.push_back({11.7 + kRadius * std::cos(turn), 12.2 + kRadius * std::sin(turn), 0});
  }
  CheckHole(Join(sheets), Keep(MakePolyline(*factory_, outline, true)), kPi * kRadius * kRadius, 0.05);
}

// The punch passes both joints at a flat angle: it crosses their sides farther apart than they lie from each other.
TEST_F(HolesInJoinedSheets, ReachALittleOverTheirJoints) {
  constexpr double kLength = 800, kWidth = 710, kX0 = 392.5, kY0 = 495.6, kGap = 0.037, kRadius = 11;
  VyrListPtrVyrBody sheets;
  for (const auto& [low, high, lift] : {std::tuple(0.0, kX0, 0.0), {kX0 + kGap, kLength, kGap}}) {
    for (const auto& [left, right, step] : {std::tuple(0.0, kY0, 0.0), {kY0 + kGap, kWidth, kGap}}) {
      const double height = lift == step ? 0 : kGap;
      VyrSurface* const surface =
          MakeBonnetPanel(*factory_, kLength, kWidth, {low, left, height}, {high, right, height});
      sheets.Append(Keep(MakeSurfaceBody(*factory_, surface)));
    }
  }
  VyrBody* const punch = Keep(Cylinder(AxisAt({382, 486.2, -50}, kX, kY), kRadius, 200)(*factory_));
  CheckHole(Join(sheets), punch, kPi * kRadius * kRadius, 1);
}

// Where it does so the joint leads on for a short way, no longer than twice the reach of either end.
TEST_F(HolesInJoinedSheets, CrossTheirJointAtASlant) {
  constexpr double kLength = 800, kWidth = 710, kX0 = 392.5, kGap = 0.02, kRadius = 20;
  VyrBody* const panel = MakeBonnetWithGap(kLength, kWidth, kX0, kGap, 0.1);
  VyrBody* const punch = Keep(Cylinder(AxisAt({kX0 + 19.46, 355, -50}, kX, kY), kRadius, 200)(*factory_));
  CheckHole(panel, punch, kPi * kRadius * kRadius, 1);
}

// The corner of the punch is in the first sheet, as near to the joint as its gap is wide.
TEST_F(HolesInJoinedSheets, HaveACornerBesideTheirJoint) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0.0326, -0.0023, -0.0202}, kX * 10, kY * 10)),
                           Keep(MakeSheet(*factory_, {0.0084, 10.0063, 0.0316}, kX * 10, kY * 10)),
                           Keep(MakeSheet(*factory_, {9.9806, 0.0062, 0.0061}, kX * 10, kY * 20))};
  constexpr double kLength = 2.25, kWidth = 1.13;
  CheckHole(Join(sheets, 0.11), MakeTurnedBox({9.9365, 9.8709, -5}, 1.8209, kLength, kWidth), kLength * kWidth, 0.1);
}

// The first cut leaves the tip of a sheet along a tight joint, and the punch reaches over its border there.
TEST_F(HolesInJoinedSheets, ReachOverTheTipOfASheet) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0.00032, -0.00086, 0.00012}, kX * 50.00068, kY * 30.00019)),
                           Keep(MakeSheet(*factory_, {0.00024, 30.00012, 0.00056}, kX * 50.00072, kY * 29.99962)),
                           Keep(MakeSheet(*factory_, {49.9996, 0.00047, 0.00082}, kX * 49.99946, kY * 29.99981)),
                           Keep(MakeSheet(*factory_, {50.00071, 29.9993, -0.00015}, kX * 50.00011, kY * 30.00045))};
  constexpr double kRadius = 6.1939;
  VyrBody* const panel =
      SplitShell(Join(sheets, 0.0045), MakeLeaningWall({49.99451, 30.00003, 0}, -0.00342, 0.427), -1);
  VyrBody* const punch = Keep(Cylinder(AxisAt({56.18734, 29.92714, -5}, kX, kY), kRadius, 10)(*factory_));
  CheckHole(panel, punch, 0.5 * kPi * kRadius * kRadius, 1);
}

// The punch touches the joint along its seam, beside the border that the first cut has left there.
TEST_F(HolesInJoinedSheets, TouchATightJointAtItsEnd) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {-0.00067, 0.00026, 4e-05}, kX * 50.00074, kY * 29.99914)),
                           Keep(MakeSheet(*factory_, {0.00073, 30.0004, 0.00028}, kX * 50.00027, kY * 29.99986)),
                           Keep(MakeSheet(*factory_, {49.9999, -6e-05, -0.00046}, kX * 50.00057, kY * 29.99967)),
                           Keep(MakeSheet(*factory_, {50.0005, 29.9994, 0.00063}, kX * 50.00022, kY * 30.00005))};
  constexpr double kRadius = 9.71442;
  VyrBody* const panel = SplitShell(Join(sheets, 0.0045), MakeLeaningWall({50.00214, 29.9988, 0}, -0.01259, 0.284), -1);
  VyrBody* const punch = Keep(Cylinder(AxisAt({59.71442, 29.9845, -5}, kX, kY), kRadius, 10)(*factory_));
  CheckHole(panel, punch, 0.5 * kPi * kRadius * kRadius, 3);
}

// A plane has cut the panel beside the joint that it is joined along. The rim of the hole runs over the end that this
// left of the other joint, where the sheets have tips and strips no wider than a few thousandths.
TEST_F(HolesInJoinedSheets, LieBesideTheEndOfTheirJoint) {
  for (const unsigned seed : {282, 1404, 2287, 2769, 3162, 3610, 30456, 30624, 31260, 46025, 46124}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed * 7919 + 3);
    random.discard(5);
    const auto draw = [&](double from, double to) { return std::lerp(from, to, random() / 4294967296.0); };
    constexpr double kGap = 0.003;
    const auto drawShift = [&] { return draw(-0.29, 0.29) * kGap; };
    VyrListPtrVyrBody sheets;
    for (const double x : {0, 50}) {
      for (const double y : {0, 30}) {
        const double left = x + drawShift(), low = y + drawShift(), up = drawShift();
        const double width = 30 + drawShift(), length = 50 + drawShift();
        sheets.Append(Keep(MakeSheet(*factory_, {left, low, up}, kX * length, kY * width)));
      }
    }
    VyrBody* const panel = Join(sheets, kGap * 1.5);
    const double y = 30 + draw(-1, 1) * kGap, turn = draw(-0.02, 0.02), lean = draw(-0.5, 0.5),
                 x = 50 + draw(-2, 2) * kGap;
    const double radius = draw(2, 12), middle = y + draw(-0.2, 0.2);
    const int aside = random() % 2 ? 1 : -1;
    const VyrMathPoint below(x + radius * aside + draw(-1, 1) * kGap, middle, -5);
    VyrBody* const punch = Keep(Cylinder(AxisAt(below, kX, kY), radius, 10)(*factory_));
    for (const int side : {-1, 1}) {
      VyrBody* const half = SplitShell(panel, MakeLeaningWall({x, y, 0}, turn, lean), side);
      CheckHole(half, punch, 0.5 * kPi * radius * radius, 0.5 * radius);
    }
  }
}

// The rim runs in a tight joint up to its end, past a seam of the punch.
TEST_F(HolesInJoinedSheets, EndInATightJointPastASeam) {
  constexpr double kLength = 100, kWidth = 60, kJoint = 40, kGap = 0.0008, kRadius = 9;
  VyrBody* const panel = MakeBonnetWithGap(kLength, kWidth, kJoint, kGap, 0.004);
  for (const double y : {0.05, 0.03, -0.03}) {
    SCOPED_TRACE(y);
    VyrBody* const punch = Keep(Cylinder(AxisAt({kJoint + 0.0003 + kRadius, y, -50}, kX, kY), kRadius, 200)(*factory_));
    CheckHole(panel, punch, 0.5 * kPi * kRadius * kRadius, 4);
  }
}

// The strip between the hole and the border is no longer across than two places that may be one.
TEST_F(HolesInJoinedSheets, PartWithTheirPanelBesideItsBorder) {
  constexpr double kRadius = 5, kStrip = 0.002;
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, 0, 0}, kX * 40, kY * 20));
  const VyrMathAxis axis = AxisAt({0, kStrip + kRadius, -5}, kY, -kX);
  VyrBody* const holed = SplitShell(sheet, Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 10))), 1);
  VyrBody* const wall = Keep(MakeSheet(*factory_, {0.01, -10, -10}, kY * 40, kZ * 20));
  CheckParts(holed, wall, 800 - kPi * kRadius * kRadius, 0.001);
}

// An outline has left a strip beside their joint, and the next one crosses that: from the border to within the gap.
TEST_F(HolesInJoinedSheets, ArePartedAcrossAStripBesideTheirJoint) {
  constexpr double kSide = 100, kJoint = kSide / 2, kFar = 2 * kSide, kSlope = 0.002;
  for (const auto& [gap, width] : {std::pair(0.002, 0.0015), {0.005, 0.003}, {0.01, 0.0015}}) {
    SCOPED_TRACE(gap);
    VyrBody* const panel =
        Join({Keep(MakePartOfDome(*factory_, kSide, kSide, VyrMathO, {kJoint, kSide, 0})),
              Keep(MakePartOfDome(*factory_, kSide, kSide, {kJoint + gap, 0, 0}, {kSide, kSide, 0}))});
    const auto draw = [&](VyrBody* on, const VyrMathPoint& place, const VyrMathVector& way) {
      return ProjectDown(Keep(MakePolyline(*factory_, {place - way * kFar, place + way * kFar})), on);
    };
    const double border = kJoint - width;
    VyrBody* const half = SplitShell(panel, draw(panel, {border, 0, kSide}, kY), 1);
    CheckParts(half, draw(half, {border, 0.3 * kSide, kSide}, {kSlope, 1, 0}), MeasureArea(half), 0.1);
  }
}

// A circle comes over the border of its sheet, within the gap, where two others have their corner. It may begin there.
TEST_F(HolesInJoinedSheets, ReachOverACornerWithinTheGap) {
  const struct {
    double gap, depth, turn, radius, beside;
  } cases[] = {
      {0.003, 0.0003, 1, 1.5, 0}, {0.03, 0.015, 0, 6, 0}, {0.03, 0.015, 1, 6, 0.3}, {0.03, 0.033, 1, 1.5, 0.3}};
  for (const auto& [gap, depth, turn, radius, beside] : cases) {
    SCOPED_TRACE(testing::Message() << depth << ", " << radius);
    VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, 40, 40, {20 + gap, 0, 0}, {40, 40, 0})),
                                 Keep(MakePartOfDome(*factory_, 40, 40, VyrMathO, {20, 20, 0})),
                                 Keep(MakePartOfDome(*factory_, 40, 40, {0, 20, 0}, {20, 40, 0}))});
    const VyrMathVector way(-std::cos(turn), std::sin(turn), 0);
    const VyrMathAxis axis({20 + gap - depth + radius, 20 + beside, 50}, way, kZ ^ way, kZ);
    VyrBody* const circle = Keep(MakeArcs(*factory_, axis, radius, 0, 2 * kPi));
    CheckParts(panel, ProjectDown(circle, panel), MeasureArea(panel), 0.01);
  }
}

// An outline has left a tip at their joint, which the next one cuts aslant where it is narrower than the resolution.
TEST_F(HolesInJoinedSheets, LeaveNoStripOfATip) {
  constexpr double kGap = 0.0013, kSlope = 0.005, kFar = 60;
  VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, 40, 40, VyrMathO, {20, 40, 0})),
                               Keep(MakePartOfDome(*factory_, 40, 40, {20 + kGap, 0, 0}, {40, 40, 0}))});
  const auto draw = [&](VyrBody* on, const VyrMathPoint& place, const VyrMathVector& way) {
    return ProjectDown(Keep(MakePolyline(*factory_, {place - way * kFar, place + way * kFar})), on);
  };
  VyrBody* const half = SplitShell(panel, draw(panel, {20, 20, 50}, {kSlope, 1, 0}), 1);
  for (const double turn : {0.8, 2.3}) {
    SCOPED_TRACE(turn);
    const VyrMathPoint place(20, 20 - 0.0009 / kSlope, 50);
    CheckParts(half, draw(half, place, {std::sin(turn), std::cos(turn), 0}), MeasureArea(half), 0.01);
  }
}

// A circle passes right outside a tip of the panel, within the gap of its joint: it leaves no image there and back.
TEST_F(HolesInJoinedSheets, AreNotBegunOutsideATip) {
  constexpr double kGap = 0.0012, kSlope = 0.005, kTurn = 0.004, kRadius = 17;
  VyrBody* const panel = Join({Keep(MakeSheet(*factory_, VyrMathO, kX * 40, kY * 10)),
                               Keep(MakeSheet(*factory_, {0, 10 + kGap, 0}, kX * 40, kY * 10))});
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-34, 10 - 40 * kSlope, 5}, {46, 10 + 40 * kSlope, 5}}));
  VyrBody* const half = SplitShell(panel, ProjectDown(line, panel), 1);
  const VyrMathVector way(std::cos(kTurn), std::sin(kTurn), 0), aside = kZ ^ way;
  for (const double above : {0.0015, 0.002}) {
    SCOPED_TRACE(above);
    const VyrMathAxis axis(VyrMathPoint(6 + kGap / kSlope, 10 + above, 5) + aside * kRadius, aside, -way, kZ);
    VyrBody* const circle = Keep(MakeArcs(*factory_, axis, kRadius, 0, 2 * kPi));
    VyrMathDirection down(0, 0, -1);
    const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, NewData(), circle, half, &down));
    project->Run();
    EXPECT_FALSE(project->GetResult());
  }
}

// The rim begins at the end of the joint, where the sheets overlap, and crosses that right beside it.
TEST_F(HolesInJoinedSheets, BeginInAnOverlapAtTheEndOfTheirJoint) {
  constexpr double kSide = 100, kJoint = 50, kRadius = 26, kTurn = 0.6466;
  const VyrMathVector way(-std::sin(kTurn), -std::cos(kTurn), 0), aside = kZ ^ way;
  for (const auto& [overlap, below] : {std::pair(0.0017, 0.004), {0.0034, 0.0073}}) {
    SCOPED_TRACE(overlap);
    VyrBody* const panel =
        Join({Keep(MakePartOfDome(*factory_, kSide, kSide, VyrMathO, {kJoint, kSide, 0})),
              Keep(MakePartOfDome(*factory_, kSide, kSide, {kJoint - overlap, 0, 0}, {kSide, kSide, 0}))});
    const VyrMathAxis axis(VyrMathPoint(kJoint, kSide - below, -50) + aside * kRadius, aside, -way, kZ);
    VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, kRadius, 100)));
    CheckParts(panel, pin, MeasureArea(panel), 0.1);
  }
}

// The rim leaves over the border and comes back a few tenths before the joint.
TEST_F(HolesInJoinedSheets, ReachOverTheBorderBesideTheirJoint) {
  constexpr double kRadius = 55, kOver = 0.015, kJoint = 494;
  VyrBody* const panel = Join({Keep(MakePartOfDome(*factory_, 1500, 1500, VyrMathO, {700, kJoint, 0})),
                               Keep(MakePartOfDome(*factory_, 1500, 1500, {0, kJoint, 0}, {700, 1000, 0}))});
  const VyrMathPoint below(kRadius - kOver, kJoint - 1.3 * std::sqrt(2 * kRadius * kOver), -500);
  VyrBody* const pin = Keep(Cylinder(AxisAt(below, {-1, 0.03, 0}, {-0.03, -1, 0}), kRadius, 2000)(*factory_));
  CheckHole(panel, pin, kPi * kRadius * kRadius * 1.0126, 10);  // the dome rises there
}

// An edge of the outline begins in the corner, where each sheet has a corner of its own.
TEST_F(HolesInJoinedSheets, FollowAnOutlineThatBeginsInACorner) {
  const struct {
    double size, radius;
    std::vector<std::pair<VyrMathPoint, VyrMathPoint>> sheets;
    VyrMathPoint start;
    VyrMathVector way;
  } cases[] = {{1454.178169,
                146.4695,
                {{{484.727796, 484.737331, 0}, {969.451583, 969.466897, 0}},
                 {{484.725964, 969.454289, 0}, {969.4457, 1454.169364, 0}},
                 {{969.440652, 727.090587, 0}, {1454.183669, 1454.164306, 0}}},
                {969.4457, 969.456289, 1000},
                {0.758949, 0.65115, 0}},
               // Between the ends of two sheets on the border of the panel, one of which has slipped.
               {1223.774808,
                236.8243,
                {{{-0.009515, -0.012565, 0}, {611.905977, 407.916941, 0}},
                 {{0.009671, 407.916802, 0}, {611.904438, 815.830631, 0}},
                 {{611.888828, 0.005052, 0}, {1223.760695, 1223.785249, 0}}},
                {-0.004515, 407.916941, 1000},
                {0.005, -0.999988, 0}}};
  for (const auto& [size, radius, places, start, way] : cases) {
    SCOPED_TRACE(size);
    VyrListPtrVyrBody sheets;
    for (const auto& [low, high] : places) sheets.Append(Keep(MakePartOfDome(*factory_, size, size, low, high)));
    VyrBody* const panel = Join(sheets, 0.12);
    const VyrMathVector aside = kZ ^ way;
    VyrBody* const circle = Keep(MakeArcs(*factory_, AxisAt(start + aside * radius, aside, -way), radius, 0, 2 * kPi));
    CheckParts(panel, ProjectDown(circle, panel), MeasureArea(panel), 0.1);
  }
}

// The sheets overlap, and the circle that is projected on them begins and ends over that.
TEST_F(HolesInJoinedSheets, FollowAnOutlineThatBeginsOverAJoint) {
  constexpr double kRadius = 2;
  const struct {
    double middle, overlap, step;
  } cases[] = {{-0.0064, 0.0019, -0.0049}, {-0.0074, 0.0037, -0.0034}, {-0.0064, 0.0033, 0.0042}};
  for (const auto& [middle, overlap, step] : cases) {
    SCOPED_TRACE(overlap);
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 10, kY * 10)),
                             Keep(MakeSheet(*factory_, {10 - overlap, 0, step}, kX * 10, kY * 10))};
    VyrBody* const panel = Join(sheets, 0.045);
    VyrBody* const circle = Keep(MakeArcs(*factory_, AxisAt({10 + middle, 5, 5}, kY, -kX), kRadius, 0, 2 * kPi));
    CheckHole(panel, ProjectDown(circle, panel), kPi * kRadius * kRadius, 0.05);
  }
}

// The punch begins in the gap of a curved joint, where its own seam lies: each of its halves meets one half of the way.
TEST_F(HolesInJoinedSheets, TouchATightJointWithASeam) {
  constexpr double kLength = 100, kWidth = 60, kJoint = 40;
  const struct {
    double gap, inside, radius;
  } cases[] = {{0.00058, 0.00034, 14}, {0.00055, 0.00006, 6}, {0.00039, 0.00013, 13}, {0.00031, 0.00015, 9}};
  for (const auto& [gap, inside, radius] : cases) {
    SCOPED_TRACE(inside);
    VyrBody* const panel = MakeBonnetWithGap(kLength, kWidth, kJoint, gap, 0.004);
    VyrBody* const punch = Keep(Cylinder(AxisAt({kJoint + inside + radius, 30, -50}, kX, kY), radius, 200)(*factory_));
    CheckHole(panel, punch, kPi * radius * radius, 0.02 * kPi * radius * radius);
  }
}

// A circle that was projected on the panel passes the common corner of four sheets, within their gaps.
TEST_F(HolesInJoinedSheets, FollowAnOutlineBesideACorner) {
  for (const unsigned seed : {118, 648, 662, 703, 713, 788, 799, 934}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed * 7919 + 3);
    random.discard(5);
    const auto draw = [&](double from, double to) { return std::lerp(from, to, random() / 4294967296.0); };
    const double gap = random() % 2 ? 0.01 : 0.03;
    const auto drawShift = [&] { return std::round(draw(-0.29, 0.29) * gap * 1e4) / 1e4; };
    VyrListPtrVyrBody sheets;
    for (const double x : {0, 10}) {
      for (const double y : {0, 10}) {
        const double left = x + drawShift(), low = y + drawShift(), height = drawShift();
        sheets.Append(Keep(MakeSheet(*factory_, {left, low, height}, kX * 10, kY * 10)));
      }
    }
    VyrBody* const panel = Join(sheets, gap * 1.5);
    constexpr double kRadius = 2;
    const double turn = draw(0, 6.28), away = kRadius + draw(-0.5, 0.5) * gap;
    const VyrMathPoint middle(10 + away * std::cos(turn), 10 + away * std::sin(turn), 5);
    VyrBody* const wire = Keep(MakeArcs(*factory_, AxisAt(middle, kX, kY), kRadius, 0, 2 * kPi));
    CheckHole(panel, ProjectDown(wire, panel), kPi * kRadius * kRadius, 0.5);
  }
}

// A seam of the punch lies in the gap, and each of its halves ends on one side of that.
TEST_F(HolesInJoinedSheets, EndInTheGapWithASeam) {
  constexpr double kGap = 0.03, kRadius = 20, kSide = 100;
  VyrListPtrVyrBody sheets{Keep(MakePartOfDome(*factory_, kSide, kSide, {0, 0, 0}, {kSide, 50, 0})),
                           Keep(MakePartOfDome(*factory_, kSide, kSide, {0, 50 + kGap, 0}, {kSide, kSide, 0}))};
  VyrBody* const panel = Join(sheets);
  for (const double depth : {0.003, 0.015, 0.027}) {
    const VyrMathAxis axis({45, 50 + kGap - depth + kRadius, -5}, -kY, kX);
    CheckHole(panel, Keep(Cylinder(axis, kRadius, 50)(*factory_)), kPi * kRadius * kRadius, 20);
  }
}

// The outline dips into the gap and comes back out of it: both crossings with the joint are one place.
TEST_F(HolesInJoinedSheets, DipIntoTheGapWithTheirOutline) {
  constexpr double kGap = 0.03;
  VyrBody* const panel = Join({Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 40, kY * 20)),
                               Keep(MakeSheet(*factory_, {0, 20 + kGap, 0}, kX * 40, kY * 20))});
  for (const auto& [radius, depth] : {std::pair(2.0, 0.0003), {2, 0.003}, {7, 0.003}}) {
    SCOPED_TRACE(radius);
    const VyrMathAxis axis = AxisAt({20, 20 + kGap + radius - depth, 5}, kX, kY);
    VyrBody* const outline = Keep(MakeArcs(*factory_, axis, radius, 0, 2 * kPi));
    CheckHole(panel, ProjectDown(outline, panel), kPi * radius * radius, 0.01);
  }
}

// What the circle cuts off at a corner of the panel is shorter than a place in its gaps may be wide.
TEST_F(HolesInJoinedSheets, CutOffATipOfTheirPanel) {
  constexpr double kRadius = 3, kLength = 0.09;
  VyrBody* const panel = Join({Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 40, kY * 20)),
                               Keep(MakeSheet(*factory_, {0, 20.03, 0}, kX * 40, kY * 20))});
  for (const double width : {0.002, 0.004}) {
    const VyrMathPoint from(40, kLength, 5), to(40 - width, 0, 5);
    VyrMathVector way = from - to;
    const double half = way.Norm() / 2, away = std::sqrt(kRadius * kRadius - half * half);
    way.Normalize();
    const VyrMathAxis axis = AxisAt(to + way * half + (way ^ kZ) * away, kX, kY);
    VyrBody* const outline = Keep(MakeArcs(*factory_, axis, kRadius, 0, 2 * kPi));
    CheckHole(panel, ProjectDown(outline, panel), kLength * width / 2, 3e-5);
  }
}

// Four sheets end up to 0.03 beside each other. The circle begins there: it leaves an image within the corner, or runs
// where no edge has its end near it.
TEST_F(HolesInJoinedSheets, BeginInAWideCorner) {
  const struct {
    double sheets[4][2], x, y, radius, turn;
  } kCases[] = {
      {{{0.001, -0.013}, {-0.016, 9.99}, {9.997, 0.01}, {9.984, 10.005}}, 10.02, 8.917, 1.083, 0.0185},
      {{{-0.018, 0.006}, {0.02, 10.018}, {9.98, 0.01}, {10.018, 10.016}}, 9.967, 8.399, 1.611, -0.0205},
  };
  for (const auto& [corners, x, y, radius, turn] : kCases) {
    SCOPED_TRACE(radius);
    VyrListPtrVyrBody sheets;
    for (const auto& [left, low] : corners) sheets.Append(Keep(MakeSheet(*factory_, {left, low, 0}, kX * 10, kY * 10)));
    VyrBody* const panel = Join(sheets, 0.12);
    const VyrMathVector toCorner(-std::sin(turn), std::cos(turn), 0);
    VyrBody* const outline = Keep(MakeArcs(*factory_, AxisAt({x, y, 5}, toCorner, kZ ^ toCorner), radius, 0, 2 * kPi));
    CheckHole(panel, ProjectDown(outline, panel), kPi * radius * radius, 0.1);
  }
}

// The sheets are so narrow that the joint between them lies in the gap as a whole, and the seam in its middle.
TEST_F(HolesInJoinedSheets, EndInTheGapOfNarrowSheetsWithASeam) {
  constexpr double kGap = 0.01, kRadius = 20, kSide = 100, kWidth = 0.1;
  const auto makeStrip = [&](double from, double to) {
    return Keep(MakePartOfDome(*factory_, kSide, kSide, {0, from, 0}, {kWidth, to, 0}));
  };
  VyrBody* const panel = Join({makeStrip(0, 50), makeStrip(50 + kGap, kSide)});
  const double hole = MeasureArea(makeStrip(50 + kGap, 50 + 2 * kRadius));
  for (const double depth : {0.003, 0.005, 0.007}) {
    const VyrMathAxis axis({kWidth / 2, 50 + kGap - depth + kRadius, -5}, -kY, kX);
    CheckHole(panel, Keep(Cylinder(axis, kRadius, 50)(*factory_)), hole, 0.003);
  }
}

// The corner cuts off a tip that is no wider than the resolution.
TEST_F(HolesInJoinedSheets, HardlyPassATightJointWithTheirCorner) {
  constexpr double kGap = 0.0009, kLength = 2, kWidth = 3;
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, kX * 10, kY * 20)),
                           Keep(MakeSheet(*factory_, {10 + kGap, 0, 0}, kX * 10, kY * 20))};
  VyrBody* const panel = Join(sheets);
  for (const auto& [over, turn] : {std::pair(0.0008, 0.9), {0.001, 0.6}}) {
    VyrBody* const punch = MakeTurnedBox({10 + kGap + over, 10, -5}, kPi - turn, kLength, kWidth);
    CheckHole(panel, punch, kLength * kWidth, 0.02);
  }
}

// The rim leads from the corner over a joint beside it, no farther than places in their gap may lie apart.
TEST_F(HolesInJoinedSheets, CrossAJointBesideItsCorner) {
  const auto makeSheet = [&](const VyrMathPoint& from, const VyrMathPoint& to) {
    return Keep(MakePartOfDome(*factory_, 1320, 850, from, to));
  };
  VyrListPtrVyrBody sheets{makeSheet({0, 0, 0}, {904.685, 427.97, 0}), makeSheet({904.735, 0, 0}, {1320, 427.97, 0}),
                           makeSheet({0, 428.02, 0}, {1320, 850, 0})};
  CheckHole(Join(sheets), Keep(Cylinder(AxisAt({912.4577, 440.8883, 0}, kX, kY), 15, 200)(*factory_)), 708, 3);
}

// The drill leaves one sheet and does not reach the next one. A seam of the drill may lie there.
TEST_F(HolesInJoinedSheets, ReachIntoTheGapOfJoinedSheets) {
  VyrBody* const panel = MakePanelWithGaps();
  for (const VyrMathDirection& x : {VyrMathDirection(1, 0, 0), VyrMathDirection(1, 1, 0)}) {
    const VyrMathAxis axis({7.025, 5, -5}, x, kZ ^ x, kZ);
    VyrBody* const drill = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, 3, 10)));
    CheckHole(panel, drill, 9 * kPi, 0.02);
  }
}

// The seam of the upper tube lies less than half a gap beside the place where the rim leaves that. The surfaces of both
// reach farther than their sheets.
TEST_F(HolesInJoinedSheets, PunchATubeBesideItsSeam) {
  constexpr double kGap = 0.037, kTurn = 0.0314;
  const VyrMathVector x(std::cos(kTurn), std::sin(kTurn), 0), y(-std::sin(kTurn), std::cos(kTurn), 0);
  VyrListPtrVyrBody tubes;
  for (const auto& [low, end, side] : {std::tuple(0.0, 50.0, 1), {40 + kGap, 50 + kGap, -1}}) {
    VyrBody* const whole = Keep(Cylinder(AxisAt({0, 0, low}, x, y), 100, 60)(*factory_));
    tubes.Append(SplitShell(whole, Keep(MakeSheet(*factory_, {-200, -200, end}, kX * 400, kY * 400)), side));
  }
  CheckHole(Join(tubes), Keep(Cylinder(AxisAt({60, 0, 39.5}, kY, kZ), 11, 100)(*factory_)), 380.47, 0.1);
}

// The rim leaves a sheet that ends beside the joined edge. The seam of the punch lies in the gap, or as near to it.
TEST_F(HolesInJoinedSheets, DipIntoTheGapOfJoinedSheets) {
  constexpr struct {
    double x, y, radius, seam;
  } kPunches[] = {{12.256, 6.907, 2.25, 1.3},
                  {8.764, 12.032, 1.357, 0.188},
                  {10.987, 7.035, 1, 5.888},
                  {8.886, 11.861, 1.132, 0},
                  {13.0184, 15.3247, 2.9727, 3.1329}};
  VyrBody* const panel = MakePanelWithGaps();
  for (const auto& [x, y, radius, seam] : kPunches) {
    SCOPED_TRACE(x);
    const VyrMathVector toSeam(std::cos(seam), std::sin(seam), 0);
    VyrBody* const punch = Keep(Cylinder(AxisAt({x, y, -5}, toSeam, kZ ^ toSeam), radius, 10)(*factory_));
    const double hole = kPi * radius * radius;
    CheckHole(panel, punch, hole, 0.1);
  }
}

// One edge of the box passes beside the corner: just inside a sheet, in a gap, or where no sheet is near. The faces
// beside it may leave one sheet for the next but one.
TEST_F(HolesInJoinedSheets, EndBesideTheCornerOfJoinedSheets) {
  constexpr struct {
    double x, y, turn, length, width;
  } kBoxes[] = {{9.997, 6.957, 0, 5.5, 3.097},
                {9.995, 10.021, 5.179, 1.7305, 1.2392},
                {10.0421, 9.9812, 0.9548, 5.8209, 4.2856},
                {9.9983, 10.0413, 0.6087, 1.2988, 1.3335},
                {10.0173, 10.0648, 3.1795, 4.5943, 1.1349},
                {10.0635, 10.022, 4.4831, 3.9117, 1.3143},
                {10.0039, 10.0946, 1.1967, 3.8653, 1.8545},
                {10.0681, 10.0318, 0.4736, 2.8485, 4.8067}};
  VyrBody* const panel = MakePanelWithGaps();
  for (const auto& [x, y, turn, length, width] : kBoxes) {
    SCOPED_TRACE(x);
    CheckHole(panel, MakeTurnedBox({x, y, -5}, turn, length, width), length * width, 0.5);
  }
}

// Between the seam and the corner of four sheets the punch runs in the gap.
TEST_F(HolesInJoinedSheets, ReachIntoTheGapBesideACorner) {
  VyrBody* const panel = MakePanelWithGaps();
  for (const double radius : {1.2414, 1.26, 1.29}) {
    VyrBody* const punch = Keep(Cylinder(AxisAt({8.76, 10.147, -5}, kX, kY), radius, 10)(*factory_));
    const double hole = kPi * radius * radius;
    CheckHole(panel, punch, hole, 0.2);
  }
}

// A small part of each sheet. The rest of the punch is in the gaps between.
TEST_F(HolesInJoinedSheets, ReachAroundTheCornerOfJoinedSheets) {
  VyrBody* const punch = Keep(Cylinder(AxisAt({10.049, 10.1745, -5}, kX, kY), 0.2632, 10)(*factory_));
  CheckHole(MakePanelWithGaps(), punch, 0.17237, 0.001);
}

// The place of the corner is known no better than the gap is wide.
TEST_F(HolesInJoinedSheets, EndInTheGapOfJoinedSheetsAtACorner) {
  const VyrMathVector across(std::sqrt(0.5), std::sqrt(0.5), 0), along(-std::sqrt(0.5), std::sqrt(0.5), 0);
  VyrBody* const near = Keep(MakeSheet(*factory_, VyrMathO + across * -10 + along * -5, across * 10, along * 10));
  VyrBody* const far = Keep(MakeSheet(*factory_, VyrMathO + across * 0.05 + along * -5, across * 10, along * 10));
  VyrListPtrVyrBody sheets{near, far};
  VyrBody* const box = Keep(Box({-2.98, -2.98, -1.5}, 3)(*factory_));
  const VyrBody* const result = SplitShell(Join(sheets), box, -1);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureArea(result), 9, 3 * 0.05);
}
