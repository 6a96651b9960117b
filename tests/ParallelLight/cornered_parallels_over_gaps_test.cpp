// Parallels with corners over joined sheets, whose gaps they cross or end in.
#include "BodyMeasures.h"
#include "CorneredParallelsTest.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrHybSplit.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallel.h"
#include "VyrTopParallelFreeze.h"

namespace {

// Where joined sheets lie apart and lean, the guide jumps and turns a little: no corner.
TEST_F(CorneredParallels, RoundAWindowOverAGap) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {50, 0, 0}, {0, 60, 0})),
                           Keep(MakeSheet(*factory_, {50.01, 0, 0.01}, {50, 0.02, 0.01}, {-0.02, 60, 0}))};
  VyrBody* const shell = Join(sheets, 0.05);
  VyrBody* const window = Keep(MakePolyline(*factory_, {{30, 20, 9}, {70, 20, 9}, {70, 40, 9}, {30, 40, 9}}, true));
  VyrBody* const guide = ProjectDown(window, shell);
  const double places[2] = {0, 1}, distances[2] = {8, 8};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, distances));
  for (const int kind : {VyrExtrapolTangency, VyrExtrapolCorner}) {
    std::vector<double> lengths;
    for (const short side : {1, -1}) {
      const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
      const std::unique_ptr<VyrExtrapolParallelTool> tool(
          CreateExtrapolParallelTool(factory_, &data_, distance.get(), shell, kind));
      const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(tool.get(), guide));
      EXPECT_EQ(op->Run(), 0);
      const VyrBody* const result = Keep(op->GetResult(nullptr));
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      lengths.push_back(MeasureLength(result));
    }
    std::ranges::sort(lengths);
    EXPECT_NEAR(lengths[0], 120 - 64, 0.1);
    EXPECT_NEAR(lengths[1], 120 + (kind == VyrExtrapolCorner ? 16 * VyrPI : 64), 0.1);
  }
}

// An arc that ends in a line: the guide turns in the gap between two sheets, where its ends lie apart.
TEST_F(CorneredParallels, RoundACornerInAGap) {
  constexpr double kGap = 0.03;
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {0, kGap, kGap / 2}, {20, 0, 0}, {0, 10, 0}))};
  VyrBody* const shell = Join(sheets, 0.1);
  const double places[2] = {0, 1}, distances[2] = {0.5, 0.5};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, distances));
  const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  const std::unique_ptr<VyrExtrapolParallelTool> tool(
      CreateExtrapolParallelTool(factory_, &data_, distance.get(), shell, VyrExtrapolCorner));
  const VyrMathPoint centre(10, kGap / 2 - std::sin(0.2), 3), corner(10 + std::cos(0.2), kGap / 2, 3);
  for (const double way : {0.5, 1.4, 1.5}) {
    SCOPED_TRACE(way);
    VyrBody* const wire = Keep(MakeWireBody(
        *factory_, {factory_->CreateCircle(VyrMathPlane(centre, {1, 0, 0}, {0, 1, 0}), 1, -1.2, 0.2),
                    factory_->CreateLine(corner, corner + VyrMathVector(std::sin(way), std::cos(way), 0) * 4)}));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(tool.get(), ProjectDown(wire, shell)));
    EXPECT_EQ(op->Run(), 0);
    const VyrBody* const result = Keep(op->GetResult(nullptr));
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 0.7 + 0.5 * (way + 0.2) + 4, 1e-3);
  }
}

// Where a panel is missing, the border of the others turns above or below the one in the corner. Leaning panels have
// wider boxes.
TEST_F(CorneredParallels, RoundAMissingPanel) {
  constexpr double kGap = 0.02, kDistance = 5;
  const double places[2] = {0, 1}, distances[2] = {kDistance, kDistance};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, distances));
  const std::unique_ptr<VyrDistanceTool> tools[] = {
      std::unique_ptr<VyrDistanceTool>(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law)),
      std::unique_ptr<VyrDistanceTool>(VyrCreateTopGeodesicDistanceTool(factory_, &data_, 1, law))};
  for (const int missing : {0, 1, 2, 3}) {
    const VyrMathAxis frame = VyrMathAxis::FromNormal({}, {0.2, -0.7, 1});
    VyrListPtrVyrBody panels;
    for (const int i : {0, 1, 2, 3}) {
      const VyrMathPoint corner =
          frame.FromFrame(i / 2 * (20 + kGap), i % 2 * (20 + kGap), i == 1 || i == 2 ? kGap / 2 : 0);
      if (i == missing) continue;
      panels.Append(
          Keep(MakeSheet(*factory_, corner, frame.GetFirstDirection() * 20, frame.GetSecondDirection() * 20)));
    }
    VyrBody* const shell = Join(panels, 0.1);
    VyrBody* const guide = GetBorder(shell);
    for (const auto& distance : tools) {
      SCOPED_TRACE(testing::Message() << "without panel " << missing
                                      << (distance == tools[0] ? "" : ", along the shell"));
      const std::unique_ptr<VyrExtrapolParallelTool> tool(
          CreateExtrapolParallelTool(factory_, &data_, distance.get(), shell, VyrExtrapolCorner));
      const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(tool.get(), guide));
      EXPECT_EQ(op->Run(), 0);
      const VyrBody* const result = Keep(op->GetResult());
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), 160 - 10 * kDistance + kDistance * VyrPI / 2, 4 * kGap);
    }
  }
}

// The line beside the outline of a panel ends at the gap to a third one, on which the arc about the corner lies.
TEST_F(CorneredParallels, GoOnBehindTheGapWhereTheyEnd) {
  constexpr double kSize = 50, kStep = kSize + 0.004, kDistance = 20;
  VyrListPtrVyrBody panels;
  for (const VyrMathPoint& corner :
       {VyrMathPoint(kStep, 0, 0), VyrMathPoint(kStep, kStep, 0), VyrMathPoint(0, kStep, 0)})
    panels.Append(Keep(MakeSheet(*factory_, corner, {kSize, 0, 0}, {0, kSize, 0})));
  VyrBody* const shell = Join(panels, 0.01);
  const double places[2] = {0, 1}, distances[2] = {kDistance, kDistance};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, distances));
  const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, -1, law));
  const std::unique_ptr<VyrExtrapolParallelTool> tool(
      CreateExtrapolParallelTool(factory_, &data_, distance.get(), shell, VyrExtrapolCorner));
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(tool.get(), GetBorder(panels[1])));
  const VyrBody* const result = Run(*op, shell, nullptr);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), kSize + kDistance * VyrPI / 2, 0.01);
}

// The second line runs nearly along the gap: the guide jumps over it for 0.4 and more.
TEST_F(CorneredParallels, GoOnToACornerInAGap) {
  constexpr double kGap = 0.02, kDistance = 0.3;
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {0, kGap, 0}, {20, 0, 0}, {0, 10, 0}))};
  VyrBody* const shell = Join(sheets, 0.1);
  const double places[2] = {0, 1}, distances[2] = {kDistance, kDistance};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, distances));
  for (const double turn : {0.3, 0.6, 1.5}) {
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << turn << " to the " << (side == 1 ? "inside" : "outside"));
      const VyrMathPoint corner(10, 0.001, 3);
      const VyrMathVector before(std::cos(turn), -std::sin(turn), 0), after(std::cos(0.04), std::sin(0.04), 0);
      VyrBody* const wire = Keep(MakePolyline(*factory_, {corner - before * 4, corner, corner + after * 4}));
      const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
      const std::unique_ptr<VyrExtrapolParallelTool> tool(
          CreateExtrapolParallelTool(factory_, &data_, distance.get(), shell, VyrExtrapolCorner));
      const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(tool.get(), ProjectDown(wire, shell)));
      EXPECT_EQ(op->Run(), 0);
      VyrBody* const result = Keep(op->GetResult(nullptr));
      ASSERT_TRUE(result);
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_EQ(result->GetNbDomains(), 1);
      const double angle = turn + 0.04;
      EXPECT_NEAR(MeasureLength(result), 8 + (side == 1 ? -2 * kDistance * std::tan(angle / 2) : kDistance * angle),
                  kGap);
    }
  }
}

// The parallel runs along the edge up to the bend, and leaves the gap some way on.
TEST_F(CorneredParallels, BendInAGap) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {0, 0.0237, -0.0078}, {20, 0, 0}, {0, 10, 0}))};
  VyrBody* const shell = Join(sheets, 0.08);
  const VyrMathPoint middle(9.54, 0, 3);
  const VyrMathVector along(std::cos(0.0309), std::sin(0.0309), 0);
  VyrBody* const wire = Keep(MakePolyline(*factory_, {middle - along * 7, middle - along * 6, middle + along * 7}));
  const double places[2] = {0, 1}, distances[2] = {0.2026, 0.2026};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, distances));
  const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  const std::unique_ptr<VyrExtrapolParallelTool> tool(
      CreateExtrapolParallelTool(factory_, &data_, distance.get(), shell, VyrExtrapolCorner));
  const std::unique_ptr<VyrTopParallelFreeze> op(CreateNONL1Parallel(tool.get(), ProjectDown(wire, shell)));
  op->SetLayDownTolerance(0.08);
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const result = Keep(op->GetResult());
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), 14, 0.02);
}

// Inside a corner that lies in or beside a gap both parallels cross there, perhaps where they come onto a sheet.
TEST_F(CorneredParallels, CrossInAGap) {
  const struct {
    const char* what;
    double gap, step, up, from, turn, distance;
  } cases[] = {{"between the sheets", 0.0256, 0.0082, 0.0128, 1.675, 0.209, 0.283},
               {"at the border", 0.0070, -0.0070, 0.0019, 5.2, 0.971, 0.711}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {0, one.gap, one.step}, {20, 0, 0}, {0, 10, 0}))};
    VyrBody* const shell = Join(sheets, 0.08);
    const short side = std::sin(2 * one.from) > 0 ? 1 : -1;
    const double to = one.from + side * one.turn;
    const VyrMathPoint corner(10, one.up, 3);
    VyrBody* const wire =
        Keep(MakePolyline(*factory_, {corner - VyrMathVector(std::cos(one.from), std::sin(one.from), 0) * 4, corner,
                                      corner + VyrMathVector(std::cos(to), std::sin(to), 0) * 4}));
    VyrBody* const result = Offset(ProjectDown(wire, shell), shell, one.distance, side, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 8 - 2 * one.distance * std::tan(one.turn / 2), 0.02);
  }
}

// The lines beside a sharp corner end on both sides of the gap, a little more than the resolution apart. It moves the
// tip a little.
TEST_F(CorneredParallels, HaveTheirTipInAGap) {
  constexpr double kGap = 0.0437, kDistance = 0.407;
  const std::vector<VyrMathPoint> corners{
      {16.533, 7.436, 3}, {-0.0328, 11.156, 3}, {-12.277, 0.808, 3}, {0.0321, -24.261, 3}};
  VyrBody* const shell = JoinPlates(kGap, 0);
  VyrBody* const guide = ProjectDown(Keep(MakePolyline(*factory_, corners, true)), shell);
  VyrBody* const result = Offset(guide, shell, kDistance, -1, VyrExtrapolTangency, kDistance);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), MeasureOutline(corners, kDistance), 4 * kGap);
}

// Over a gap between sheets of different height the way there lies where the way back does, and crosses it.
TEST_F(CorneredParallels, OfATriangleCrossInAGap) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {0, 0.0303, 0.026}, {20, 0, 0}, {0, 10, 0}))};
  VyrBody* const shell = Join(sheets, 0.08);
  VyrBody* const triangle = Keep(MakePolyline(*factory_, {{10, -0.6, 3}, {11, 2, 3}, {9, 2, 3}, {10, -0.6, 3}}));
  VyrBody* const result = Offset(ProjectDown(triangle, shell), shell, 0.22, 1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), 5.146, 0.02);
}

// Two corners in a row: the short piece between them has been led to the first one when it goes on to the second.
TEST_F(CorneredParallels, PassAStepInAGap) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {0, 0.031, 0}, {20, 0, 0}, {0, 10, 0}))};
  VyrBody* const shell = Join(sheets, 0.1);
  VyrBody* const wire = Keep(
      MakePolyline(*factory_, {{10, -4, 3}, {10, -0.0017, 3}, {10.038, -0.0017, 3}, {10.038, 0.003, 3}, {9.17, 4, 3}}));
  VyrBody* const result = Offset(ProjectDown(wire, shell), shell, 0.67, 1, VyrExtrapolTangency);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
}

// A domed bonnet of two panels, joined a little apart or at different heights. A rim is cut off all round, and another
// one from what is left; a line for a hem runs in the rim. All are as long as on the bonnet in one panel.
TEST_F(CorneredParallels, CutRimsOffJoinedPanels) {
  constexpr double kSize = 200, kSeam = 140;
  // The surface may reach beyond the seam.
  const auto makePanel = [&](double from, double to, double height, double beyond = 0) {
    const double low = std::max(from - beyond, 0.0), high = std::min(to + beyond, kSize);
    VyrSurface* const surface = MakeBonnetPanel(*factory_, kSize, kSize, {low, 0, height}, {high, kSize, height});
    std::vector<VyrSurParam> corners;
    for (const auto& [x, y] : {std::pair(from, 0.0), {to, 0.0}, {to, kSize}, {from, kSize}}) {
      const double rise = 0.12 * (x * (1 - x / kSize) + y * (1 - y / kSize));
      EXPECT_TRUE(surface->GetParam({x, y, height + rise}, corners.emplace_back()));
    }
    PatchBody panel(*factory_);
    panel.AddFace(surface, {panel.MakePolygon(surface, corners)});
    return Keep(panel.MakeShell());
  };
  const auto cutRims = [&](VyrBody* shell, std::vector<double>& lengths) {
    for (const double width : {4, 2}) {
      // Over a step it is as far from one panel's border only.
      VyrBody* const whole = shell;
      VyrBody* const inset = Offset(GetBorder(shell), shell, width, 1, VyrExtrapolTangency, width);
      ASSERT_TRUE(inset);
      lengths.push_back(MeasureLength(inset));
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(factory_, &data_, shell, inset, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
      split->Run();
      shell = Keep(split->GetResult());
      VyrBody* const hem = Offset(GetBorder(shell), whole, width / 2, -1, VyrExtrapolTangency, width / 2);
      ASSERT_TRUE(hem);
      lengths.push_back(MeasureLength(hem));
    }
    lengths.push_back(MeasureArea(shell) / kSize);
  };
  std::vector<double> ofOne;
  cutRims(makePanel(0, kSize, 0), ofOne);
  // Healing closes the gap, but leaves the step.
  struct {
    double apart, rise;
    bool isHealed;
    double beyond = 0;
  } const seams[] = {
      {0.05, 0.05, false}, {0.05, 0.05, true}, {0.01, 0, false}, {0, 0.01, false}, {0.02, 0.01, false, 10}};
  for (const auto& [apart, rise, isHealed, beyond] : seams) {
    SCOPED_TRACE(testing::Message() << apart << " apart, " << rise << " up" << (isHealed ? ", healed" : ""));
    VyrListPtrVyrBody panels{makePanel(0, kSeam, 0, beyond), makePanel(kSeam + apart, kSize, rise, beyond)};
    VyrBody* shell = Join(panels, 0.1);
    if (isHealed) shell = Heal(shell);
    std::vector<double> lengths;
    cutRims(shell, lengths);
    ASSERT_EQ(lengths.size(), ofOne.size());
    // What leads over a gap need not have an edge there.
    for (std::size_t i = 0; i < lengths.size(); ++i) EXPECT_NEAR(lengths[i], ofOne[i], 4 * (apart + rise));
  }
}

// Where joints run aslant the wire for the hem has short edges in their gaps, and so has its parallel.
TEST_F(CorneredParallels, CutAlongTheHemOfPanelsWithSlantedJoints) {
  constexpr double kSize = 1000, kGap = 0.058, kInset = 37, kHem = 7.4;
  const struct {
    double from, to;  // at the lower end
    double turnFrom, turnTo, height;
  } kPanels[] = {{0, 344, 0, -0.011, 0}, {344 + kGap, 632, -0.011, 0.03, -0.001}, {632 + kGap, kSize, 0.03, 0, 0.037}};
  VyrListPtrVyrBody panels;
  for (const auto& [from, to, turnFrom, turnTo, height] : kPanels) {
    VyrSurface* const surface = MakeBonnetPanel(*factory_, kSize, kSize, {0, 0, height}, {kSize, kSize, height});
    std::vector<VyrSurParam> corners;
    for (const auto& [x, y] :
         {std::pair(from, 0.0), {to, 0.0}, {to + turnTo * kSize, kSize}, {from + turnFrom * kSize, kSize}}) {
      const double rise = 0.12 * (x * (1 - x / kSize) + y * (1 - y / kSize));
      EXPECT_TRUE(surface->GetParam({x, y, height + rise}, corners.emplace_back()));
    }
    PatchBody panel(*factory_);
    panel.AddFace(surface, {panel.MakePolygon(surface, corners)});
    panels.Append(Keep(panel.MakeShell()));
  }
  VyrBody* const whole = Join(panels, 0.1);
  VyrBody* inner = whole;
  for (const auto& [width, side] : {std::pair(kInset, 1), {kHem, -1}}) {
    inner = CutAlongBorder(whole, inner, width, static_cast<short>(side));
    ASSERT_TRUE(inner);
  }
  const double width = kSize - 2 * (kInset - kHem);
  EXPECT_NEAR(MeasureArea(inner), width * width, 0.01 * width * width);
}

// The line passes beside the corner where two of the panels end on the third one, or over the tip of one of them.
TEST_F(CorneredParallels, CutBesideTheCornerOfThreePanels) {
  constexpr double kGap = 0.05;
  const struct {
    double at, turn, left, right;
  } cases[] = {{-0.235, 0.69, 0.037, -0.012},
               {-0.041, 0.471, 0.031, -0.001},
               {-0.07, 0.668, -0.008, 0.014},
               {-0.195, 0.262, -0.038, 0}};
  for (const auto& [at, turn, left, right] : cases) {
    SCOPED_TRACE(at);
    VyrBody* const shell = Join({Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 20, 0})),
                                 Keep(MakeSheet(*factory_, {-20, kGap, left}, {20, 0, 0}, {0, 20, 0})),
                                 Keep(MakeSheet(*factory_, {kGap, kGap, right}, {20 - kGap, 0, 0}, {0, 20, 0}))},
                                0.1);
    const VyrMathVector along(std::cos(turn), std::sin(turn), 0), aside(-along.GetY(), along.GetX(), 0);
    const VyrMathPoint middle = VyrMathPoint(at, 0, 3) + aside * 5;
    VyrBody* const guide =
        ProjectDown(Keep(MakePolyline(*factory_, {middle - along * 100, middle + along * 100})), shell);
    VyrBody* const line = Offset(guide, shell, 5, -1, VyrExtrapolTangency, 5);
    ASSERT_TRUE(line);
    double area = 0;
    for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_NEGATIVE_SIDE}) {
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(factory_, &data_, shell, line, side, TANGENT_DIRECTION));
      split->Run();
      EXPECT_EQ(FindFaults(Keep(split->GetResult())), "");
      area += MeasureArea(split->GetResult());
    }
    EXPECT_NEAR(area, MeasureArea(shell), 0.02);
  }
}

// The wire for the hem has short edges in the gaps, where pieces of its parallel end apart. Its corners are sharp.
TEST_F(CorneredParallels, CutAlongTheHemOfThreePanels) {
  constexpr double kSize = 200, kGap = 0.021, kInset = 20, kHem = 12;
  VyrListPtrVyrBody panels;
  for (const auto& [from, to, height] :
       {std::tuple(0.0, 68.0, 0.0), {68 + kGap, 127, -0.021}, {127 + kGap, kSize, -0.014}}) {
    VyrSurface* const panel = MakeBonnetPanel(*factory_, kSize, kSize, {from, 0, height}, {to, kSize, height});
    panels.Append(Keep(MakeSurfaceBody(*factory_, panel)));
  }
  VyrBody* const whole = Join(panels, 0.1);
  VyrBody* const inner = CutAlongBorder(whole, whole, kInset, 1);
  ASSERT_TRUE(inner);
  VyrBody* const hem = Offset(GetBorder(inner), whole, kHem, -1, VyrExtrapolTangency, kHem);
  ASSERT_TRUE(hem);
  // The slope at the border is 0.12.
  const double width = kSize - 2 * (kInset - kHem) / std::hypot(1, 0.12);
  VyrMathBox box;
  hem->GetDomain(1)->GetBoundingBox(box);
  EXPECT_NEAR(box.GetSize().GetX(), width, 0.1);
  EXPECT_GT(MeasureLength(hem), 4 * width);
}

// Three panels that rise by steps: beside the second one a parallel begins anew.
TEST_F(CorneredParallels, CutRimsOffThreePanels) {
  constexpr double kSize = 200, kGap = 0.05;
  VyrListPtrVyrBody panels;
  for (const auto& [from, to, height] : {std::tuple(0.0, 60.0, 0.0), {60 + kGap, 140, 0.02}, {140 + kGap, 200, 0.03}}) {
    VyrSurface* const panel = MakeBonnetPanel(*factory_, kSize, kSize, {from, 0, height}, {to, kSize, height});
    panels.Append(Keep(MakeSurfaceBody(*factory_, panel)));
  }
  VyrBody* shell = Join(panels, 0.1);
  for (const double width : {10, 5}) {
    shell = CutAlongBorder(shell, shell, width, 1);
    ASSERT_TRUE(shell);
  }
  EXPECT_NEAR(MeasureArea(shell), 170 * 170, 150);
}

// The hem of a trimmed bonnet comes past the joint a little beside the end of its guide, and leads up to it. Where
// healed panels end at different heights, one face reaches under the other one, and a bridge aside would be a corner.
TEST_F(CorneredParallels, CutAlongTheHemOfJoinedPanels) {
  const struct {
    double size, seam, gap, step, inset, hem;
    bool isHealed;
  } cases[] = {{200, 92, 0.05, 0, 10, 5, false},
               {200, 124, 0, 0.03, 20, 6, false},
               {390, 196.4, 0.047, 0.0276, 38, 19.3, true},
               {200, 124, 0.003, 0.03, 20, 6, true},
               {110, 68.64, 0.019, 0.0415, 9, 4, true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << "step " << one.step << ", hem " << one.hem);
    VyrListPtrVyrBody panels;
    for (const auto& [from, to, height] : {std::tuple(0.0, one.seam, 0.0), {one.seam + one.gap, one.size, one.step}}) {
      VyrSurface* const surface =
          MakeBonnetPanel(*factory_, one.size, one.size, {from, 0, height}, {to, one.size, height});
      panels.Append(Keep(MakeSurfaceBody(*factory_, surface)));
    }
    VyrBody* whole = Join(panels, 0.1);
    if (one.isHealed) whole = Heal(whole);
    VyrBody* inner = whole;
    for (const auto& [width, side] : {std::pair(one.inset, 1), {one.hem, -1}}) {
      inner = CutAlongBorder(whole, inner, width, static_cast<short>(side));
      ASSERT_TRUE(inner);
    }
    // The slope at the border, and what lies within the hem, seen from above.
    const double rise = 0.12, width = one.size - 2 * (one.inset - one.hem) / std::hypot(1, rise);
    const double slope = rise * width / one.size;
    EXPECT_NEAR(MeasureArea(inner), width * width * (1 + slope * slope / 3), 30);
  }
}

}  // namespace
