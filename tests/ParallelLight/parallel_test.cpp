#include "BodyMeasures.h"
#include "MovedBody.h"
#include "ParallelReport.h"
#include "ParallelTask.h"
#include "ParallelTest.h"
#include "PatchBody.h"
#include "Replays.h"
#include "SplitFactories.h"
#include "StoppedRuns.h"
#include "VyrCircle.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrHybSplit.h"
#include "VyrKroDiagnosis.h"
#include "VyrLine.h"
#include "VyrMathTransformation.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrRemoveLocated.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrTopParallelCx2.h"
#include "VyrWire.h"

// Of the sides only one is left, right on the border. Arcs lead on from both of its ends, and are all of the other two
// corners.
TEST_F(Parallel, OfARectangleLeavesTheBorderRoundItsCorners) {
  constexpr double kSize = 100, kDistance = 25, kMargins[] = {24, 18, 25, 17};
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {kSize, 0, 0}, {0, kSize, 0}));
  const VyrMathPoint low(kMargins[0], kMargins[1], 0), high(kSize - kMargins[2], kSize - kMargins[3], 0);
  VyrBody* const guide =
      Keep(MakePolyline(*factory_, {low, {high.GetX(), low.GetY(), 0}, high, {low.GetX(), high.GetY(), 0}}, true));
  double length = high.GetY() - low.GetY();
  for (const int i : {0, 1, 2, 3}) {
    const double turn = std::asin(kMargins[i] / kDistance) + std::asin(kMargins[(i + 1) % 4] / kDistance) - VyrPI / 2;
    length += kDistance * turn;
  }
  const VyrBody* const result = Offset(guide, sheet, kDistance, -1, true);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), length, 1e-3);
}

// It runs along the border up to its only corner, and the arc about that closes it.
TEST_F(Parallel, OfADropFillsThePanel) {
  constexpr double kRadius = 10, kDistance = 6, kSize = 2 * (kRadius + kDistance);
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-kDistance, -kDistance, 0}, {kSize, 0, 0}, {0, kSize, 0}));
  VyrBody* const drop = Keep(MakeWireBody(
      *factory_,
      {factory_->CreateCircle(VyrMathPlane({kRadius, kRadius, 0}, {1, 0, 0}, {0, 1, 0}), kRadius, -VyrPIBY2, VyrPI),
       factory_->CreateLine(VyrMathPoint(0, kRadius, 0), VyrMathO),
       factory_->CreateLine(VyrMathO, VyrMathPoint(kRadius, 0, 0))}));
  const VyrBody* const result = Offset(drop, sheet, kDistance, -1, true);
  ASSERT_TRUE(result);
  EXPECT_TRUE(result->GetDomain(1)->IsClosed());
  EXPECT_NEAR(MeasureLength(result), 2 * kRadius + 1.5 * VyrPI * (kRadius + kDistance) + VyrPIBY2 * kDistance, 1e-3);
}

// All sides fall beside the shell. About one corner an arc leads from its border to that of a notch, where the next
// side would begin.
TEST_F(Parallel, OfARectangleIsTheArcBehindANotch) {
  constexpr double kSize = 40, kWidth = 15, kDistance = 20;
  VyrListPtrVyrBody sheets;
  for (const auto& [x, y, width] : {std::tuple(0.0, 0.0, kSize), {kSize, 0.0, kWidth}, {kSize, kSize, kWidth}})
    sheets.Append(MakeSheet(*factory_, {x, y, 0}, {width, 0, 0}, {0, kSize, 0}));
  VyrBody* const guide =
      Keep(MakePolyline(*factory_, {{0, 0, 0}, {kSize, 0, 0}, {kSize, kSize, 0}, {0, kSize, 0}}, true));
  const VyrBody* const result = Offset(guide, Join(sheets), kDistance, -1, true);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), kDistance * std::asin(kWidth / kDistance), 1e-3);
}

TEST_F(Parallel, OfSmoothWires) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const aslant = Keep(MakePolyline(*factory_, {{4, 1, 0}, {10, 7, 0}}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {9, 10, 0}, {18, 10, 0}}));
  VyrBody* const circle = Keep(MakeArcs(*factory_, {}, 10, 0, Vyr2PI));
  VyrBody* const turn = Keep(
      MakeWireBody(*factory_, {factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(0, 0, 0)),
                               factory_->CreateCircle(VyrMathPlane({0, 5, 0}, {1, 0, 0}, {0, 1, 0}), 5, -VyrPIBY2, 0),
                               factory_->CreateLine(VyrMathPoint(5, 5, 0), VyrMathPoint(5, 15, 0))}));
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    double distance;
    short side;
    int nbEdges;
    double length;
  } cases[] = {{"over a bend", aslant, bend, 2, 1, 2, 5.899495 + 2.013625},
               {"a line", line, sheet, 3, 1, 2, 16},
               {"its other side", line, sheet, 3, -1, 2, 16},
               {"inside a circle", circle, sheet, 3, 1, 2, 7 * Vyr2PI},
               {"outside a circle", circle, sheet, 3, -1, 2, 13 * Vyr2PI},
               {"an arc", turn, sheet, 4, 1, 3, 20 + VyrPIBY2},
               {"an arc at its centre", turn, sheet, 5, 1, 2, 20},
               {"an arc beyond its centre", turn, sheet, 6, 1, 2, 18},
               {"around an arc", turn, sheet, 6, -1, 3, 20 + 11 * VyrPIBY2},
               {"a circle beyond its centre", circle, sheet, 12, 1, 0, 0}};
  constexpr short kOldLevel = 8000;
  for (const short level : {kOldLevel, VyrNewestKroLevel}) {
    for (const auto& one : cases) {
      SCOPED_TRACE(testing::Message() << one.what << " at level " << level);
      level_->SetLevel(level);
      VyrBody* const result = Offset(one.wire, one.shell, one.distance, one.side);
      if (!result || !one.nbEdges) {
        EXPECT_EQ(result != nullptr, one.nbEdges != 0);
        continue;
      }
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_EQ(CellsOf<VyrEdge>(result).Size(), one.nbEdges);
      EXPECT_NEAR(MeasureLength(result), one.length, 1e-3);
    }
  }
}

// There each corner is trimmed by itself.
TEST_F(Parallel, HasTheSameCornersAndPartsInTheOldestModels) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {60, 0, 0}, {0, 60, 0}));
  VyrBody* const corner = Keep(MakePolyline(*factory_, {{0, 0, 0}, {20, 0, 0}, {20, 20, 0}}));
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {20, 0, 0}, {20, 20, 0}, {0, 20, 0}}, true));
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 40, 40, 5));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{5, 8, 0}, {35, 8, 0}}));
  VyrBody* const back = Keep(MakePolyline(*factory_, {{35, 8, 0}, {5, 8, 0}}));
  VyrBody* const joined =
      Join({MakeHoledSheet(*factory_, 20, 40, 5), MakeSheet(*factory_, {20, 0, 0}, {20, 0, 0}, {0, 40, 0})});
  for (const short level : {short{9}, VyrNewestKroLevel}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    for (const short side : {1, -1}) {
      EXPECT_NEAR(MeasureLength(Offset(corner, sheet, 2, side)), 40 - 4 * side, 1e-6);
      EXPECT_NEAR(MeasureLength(Offset(square, sheet, 2, side)), 80 - 16 * side, 1e-6);
    }
    const double inHole = 2 * std::sqrt(21);
    EXPECT_NEAR(MeasureLength(Offset(line, holed, 10, 1)), 30 - inHole, 1e-3);
    EXPECT_NEAR(MeasureLength(Offset(back, joined, 10, -1)), 30 - inHole, 1e-3);
  }
}

// The lines on both sides all but run on in each other there.
TEST_F(Parallel, BehindTheCentreOfASlightTurn) {
  constexpr double kTurn = 0.005, kRadius = 5, kDistance = 10;
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  const VyrMathPoint leaving(kRadius * std::sin(kTurn), kRadius - kRadius * std::cos(kTurn), 0);
  VyrBody* const wire = Keep(MakeWireBody(
      *factory_, {factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(0, 0, 0)),
                  factory_->CreateCircle(VyrMathPlane({0, kRadius, 0}, {1, 0, 0}, {0, 1, 0}), kRadius, -VyrPIBY2,
                                         kTurn - VyrPIBY2),
                  factory_->CreateLine(leaving, leaving + VyrMathVector(std::cos(kTurn), std::sin(kTurn), 0) * 10)}));
  VyrBody* const result = Offset(wire, sheet, kDistance, 1);
  ASSERT_TRUE(result);
  EXPECT_EQ(CellsOf<VyrEdge>(result).Size(), 2);
  EXPECT_NEAR(MeasureLength(result), 20 - 2 * (kDistance - kRadius) * std::tan(kTurn / 2), 1e-3);
}

// Both faces beside the edge tell of the same line: the second one led back to its start. The last arc goes on over a
// corner of the rim, behind which nothing leads on, and the line on the plate leaves the face for the rim at its inner
// corner.
TEST_F(Parallel, RunsRightAlongAnEdge) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, -20}, 40, 40, 20)));
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({0, 0, -20}), 20, 20)));
  PatchBody patches(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  patches.AddFace(plane, {patches.MakePolygon(plane, {{0, 0}, {40, 0}, {40, 20}, {20, 20}, {20, 40}, {0, 40}})});
  VyrBody* const plate = Keep(patches.MakeShell());
  for (const double distance : {2.0, 5.0, 7.3, 12.5}) {
    SCOPED_TRACE(distance);
    const struct {
      VyrBody *wire, *shell;
      double length;
    } cases[] = {{MakePolyline(*factory_, {{distance, 2, 0}, {distance, 35, 0}}), box, 33},
                 {MakePolyline(*factory_, {{distance, 0, -10}, {distance, 0, 0}, {distance, 35, 0}}), box, 45},
                 {MakeArcs(*factory_, VyrMathAxis(VyrMathO), 20 - distance, 0, Vyr2PI), pin, 20 * Vyr2PI},
                 {MakeArcs(*factory_, VyrMathAxis(VyrMathO), 20 - distance, 2.7, 7.9, 3), pin, 20 * 5.2},
                 {MakePolyline(*factory_, {{2, 20 - distance, 0}, {35, 20 - distance, 0}}), plate, 33}};
    for (const auto& [wire, shell, length] : cases) {
      VyrBody* const result = Offset(Keep(wire), shell, distance, shell == box ? -1 : 1);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureLength(result), length, 1e-3);
    }
  }
}

// The wall is farther away than the distance, but only by rounding: a search along it went on for a minute, and failed.
TEST_F(Parallel, EndsShortOfARimByRounding) {
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({0, 0, -1000}), 1000, 1000)));
  VyrBody* const arc = Keep(MakeArcs(*factory_, VyrMathAxis(VyrMathO), 700, 3.7, 6.7));
  for (const double rest : {1e-10, 1e-7}) {
    VyrBody* const result = Offset(arc, pin, 300 - rest, 1);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), 3000, 1e-3);
  }
}

// As far away as the wall across: the line is on the floor, and nothing leads over to that wall, which it only touches.
TEST_F(Parallel, InAChannelStaysOnItsSide) {
  VyrBody* const channel = Keep(MakeStrip(*factory_, {{0, 0, 6}, {0, 0, 0}, {10, 0, 0}, {10, 0, 6}}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 2, 3}, {0, 8, 3}}));
  for (int i = 0; i < 20; ++i) {
    const VyrMathTransformation turn(i, VyrMathLine(VyrMathPoint(), VyrMathVector(1, 2, 3)));
    VyrBody *const shell = Keep(MakeMoved(channel, turn)), *const wire = Keep(MakeMoved(line, turn));
    int found = 0;
    for (const short side : {1, -1}) {
      const VyrBody* const result = Offset(wire, shell, 10, side);
      if (!result) continue;
      ++found;
      EXPECT_NEAR(MeasureLength(result), 6, 1e-3) << i;
    }
    EXPECT_EQ(found, 1) << i;
  }
}

// At a flat angle, where both faces have to tell the same place.
TEST_F(Parallel, CrossesAnEdgeBesideWhichItRuns) {
  PatchBody patches(*factory_);
  for (const double x : {0.0, 15.0}) {
    for (const double y : {0.0, 10.0, 20.0, 30.0}) {
      VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({x, y, 0}, {1, 0, 0}, {0, 1, 0}));
      patches.AddFace(plane, {patches.MakePolygon(plane, {{0, 0}, {15, 0}, {15, 10}, {0, 10}})});
    }
  }
  VyrBody* const sheet = Keep(patches.MakeShell());
  for (const double at : {4.0, 12.0, 29.0}) {
    const double slope = 5e-4;
    VyrBody* const line = Keep(MakePolyline(*factory_, {{19 - at * slope, 0, 0}, {19 + (40 - at) * slope, 40, 0}}));
    VyrBody* const result = Offset(line, sheet, 4, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1) << at;
    EXPECT_NEAR(MeasureLength(result), 40, 0.005) << at;
  }
}

// What it cuts off beyond the edge is longer than a step of its trace.
TEST_F(Parallel, GoesRoundPastAnEdgeThatItHardlyCrosses) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  plane->SetLimits({{0, 0, plane}, {20, 10, plane}});
  VyrBody* const sheet = Keep(MakeSurfaceBody(*factory_, plane, 2));
  for (const double over : {0.0015, 0.003, 0.006}) {
    SCOPED_TRACE(over);
    VyrBody* const circle =
        Keep(MakeArcs(*factory_, VyrMathAxis::FromNormal({7, 5, 0}, {0, 0, 1}), 2, 0.3, 0.3 + Vyr2PI));
    VyrBody* const result = Offset(circle, sheet, 1 + over, -1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), (3 + over) * Vyr2PI, 1e-4);
  }
}

TEST_F(Parallel, TellsWhereItsCornersComeFrom) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, -10, 0}, {50, 0, 0}, {0, 50, 0}));
  VyrBody* const corner = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}));
  EXPECT_TRUE(Offset(corner, sheet, 2, -1, true));
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true));
  for (const bool isRounded : {false, true}) EXPECT_TRUE(Offset(square, sheet, 2, 1, isRounded));
}

// A line and what leads it to the corner become one edge, which still comes from the wire.
TEST_F(Parallel, WithSimplifiedCorners) {
  isSimplified_ = true;
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const angle = Keep(MakePolyline(*factory_, {{4, 4, 0}, {16, 4, 0}, {16, 16, 0}}));
  VyrBody* const parallel = Offset(angle, sheet, 2, -1);
  ASSERT_TRUE(parallel);
  EXPECT_EQ(parallel->GetNbCells(1), 2);
  EXPECT_NEAR(MeasureLength(parallel), 28, 1e-6);
}

// Each lies a little aside, so that they reach past each other.
TEST_F(Parallel, HasSharpCornersOutsideJoinedLines) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, -10, 0}, {40, 0, 0}, {0, 40, 0}));
  const std::vector<VyrMathPoint> corners{{0, 0, 0}, {20, 0, 0}, {10, 15, 0}};
  const VyrMathVector aside[] = {{0.011, -0.008, 0}, {-0.019, 0, 0}, {0.005, -0.002, 0}};
  VyrListPtrVyrBody lines;
  for (int i = 0; i < 3; ++i)
    lines.Append(MakePolyline(*factory_, {corners[i] + aside[i], corners[(i + 1) % 3] + aside[i]}));
  const VyrBody* const parallel = Offset(Join(lines), sheet, 2, -1);
  ASSERT_TRUE(parallel);
  EXPECT_NEAR(MeasureLength(parallel), MeasureOutline(corners, 2), 0.3);
}

// These reach past each other, too.
TEST_F(Parallel, HasRoundCornersOutsideJoinedLines) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {50, 0, 0}, {0, 50, 0}));
  VyrBody* const ring = Join({MakePolyline(*factory_, {{-7.9337, -10.5251, 0}, {11.2468, -1.5439, 0}}),
                              MakePolyline(*factory_, {{11.2715, -1.5486, 0}, {-1.5426, 14.5939, 0}}),
                              MakePolyline(*factory_, {{-1.5387, 14.5808, 0}, {-7.9050, -10.5429, 0}})});
  for (const double distance : {0.1, 1.0}) {
    const VyrBody* const parallel = Offset(ring, sheet, distance, -1, true);
    ASSERT_TRUE(parallel);
    EXPECT_EQ(parallel->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(parallel), MeasureLength(ring) + Vyr2PI * distance, 0.1);
  }
}

// Each edge is offset on the faces near it.
TEST_F(Parallel, OfAWireOverManyFaces) {
  constexpr int kFaces = 12;
  std::vector<VyrMathPoint> profile, guide;
  for (int i = 0; i <= kFaces; ++i) {
    profile.emplace_back(10 * i, 0, i % 2);
    guide.emplace_back(10 * i, 3, i % 2);
  }
  VyrBody* const strip = Keep(MakeStrip(*factory_, profile));
  VyrBody* const result = Offset(Keep(MakePolyline(*factory_, guide)), strip, 2, 1);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), kFaces * std::sqrt(101), 1e-4);
}

// There the parameters of the sphere turn sharply, the wire does not.
TEST_F(Parallel, BesideThePoleOfASphere) {
  VyrBody* const sphere = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 10)));
  for (const double missed : {0.002, 0.01, 0.05}) {
    SCOPED_TRACE(missed);
    const double tilt = 1 + missed / 10;
    const VyrMathVector up(std::sin(tilt), 0, std::cos(tilt)), toPole(-std::cos(tilt), 0, std::sin(tilt));
    const VyrMathAxis axis(VyrMathO + up * (10 * std::cos(1)), toPole, up ^ toPole, up);
    VyrBody* const arc = Keep(MakeArcs(*factory_, axis, 10 * std::sin(1), -1.8, 1.3, 1));
    VyrBody* const result = Offset(arc, sphere, 2, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 31 * std::sin(1 + 2 * std::asin(0.1)), 1e-3);
  }
}

// Beside a pole the longitude turns so fast that a line between two places may swing far round.
TEST_F(Parallel, StraightThroughThePolesOfABall) {
  const double radius = 30, cap = 0.33559670941904191, turn = VyrPI / 12 * 5;
  PatchBody parts(*factory_);
  parts.AddPatches(factory_->CreateSphere({}, radius), 2, 2);
  const VyrMathVector out(std::cos(turn), std::sin(turn), 0), up(0, 0, 1), aside = up ^ out;
  const VyrMathAxis axis(VyrMathO + out * (radius * std::cos(cap)), aside, up, out);
  VyrBody* const circle = Keep(MakeArcs(*factory_, axis, radius * std::sin(cap), 0, Vyr2PI, 4));
  VyrBody* const result = Offset(circle, Keep(parts.MakeShell()), 2 * radius * std::sin((VyrPIBY2 - cap) / 2), -1);
  ASSERT_TRUE(result);
  EXPECT_TRUE(static_cast<VyrWire*>(result->GetDomain(1))->IsClosed());
  EXPECT_NEAR(MeasureLength(result), Vyr2PI * radius, 1e-3);
}

// The section passes both poles by a hair. Bent as its curve on the ball is there, it had no parallel.
TEST_F(Parallel, OfASectionBesideThePolesOfABall) {
  const struct {
    double radius;
    int along;
    double turn, aside, distance;
  } cases[] = {{94.9052, 2, 0.403724, 0.00110077, 117.131}, {30, 3, 2.33112, 0.00282943, 25.0063}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.radius);
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateSphere({}, one.radius, 0, Vyr2PI, -VyrPI / 2, VyrPI / 2), 1, one.along);
    VyrBody* const ball = Keep(parts.MakeShell());
    const VyrMathVector out(std::cos(one.turn), std::sin(one.turn), 0), pole(0, 0, 1),
        way = pole ^ out, up = pole + out * (one.aside / one.radius);
    VyrBody* const sheet = Keep(
        MakeSheet(*factory_, VyrMathO - (way + up) * (2 * one.radius), way * (4 * one.radius), up * (4 * one.radius)));
    VyrBody* const result = Offset(Intersect(ball, sheet), ball, one.distance, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    const double angle = 2 * std::asin(one.distance / 2 / one.radius);
    EXPECT_NEAR(MeasureLength(result), Vyr2PI * one.radius * std::cos(angle), 1e-2);
  }
}

// The floor goes on beside a block. The parallel leads up its wall, which stands square to the line or leans to either
// side, and along its flank. Where the wall leans back it passes places beside which the line has been already.
TEST_F(Parallel, PastTheWallsOfABlockBesideALine) {
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane({}, {1, 0, 0}, {0, 1, 0}));
  VyrPlane* const flank = factory_->CreatePlane(VyrMathPlane({0, 2, 0}, {1, 0, 0}, {0, 0, 1}));
  for (const double lean : {0.0, 0.003, -0.003, 0.5, -0.5}) {
    VyrPlane* const wall =
        factory_->CreatePlane(VyrMathPlane({12, 2, 0}, {-std::sin(lean), std::cos(lean), 0}, {0, 0, 1}));
    const double depth = 7 / std::cos(lean), back = 12 - 7 * std::tan(lean);
    for (const short outward : {1, -1}) {
      PatchBody parts(*factory_);
      parts.AddFace(floor, {parts.MakePolygon(floor, {{0, 0}, {20, 0}, {20, 2}, {12, 2}, {back, 9}, {0, 9}})}, outward);
      parts.AddFace(wall, {parts.MakePolygon(wall, {{0, 0}, {depth, 0}, {depth, 9}, {0, 9}})}, -outward);
      parts.AddFace(flank, {parts.MakePolygon(flank, {{12, 0}, {20, 0}, {20, 9}, {12, 9}})}, outward);
      VyrBody* const shell = Keep(parts.MakeShell());
      for (const short sense : {1, -1}) {
        const double middle = 10, half = 9 * sense;
        VyrBody* const line = Keep(MakePolyline(*factory_, {{middle - half, 1.5, 0}, {middle + half, 1.5, 0}}));
        for (const double distance : {0.7, 4.0}) {
          SCOPED_TRACE(testing::Message() << lean << " " << outward << sense << distance);
          VyrBody* const result = Offset(line, shell, distance, outward * sense);
          ASSERT_TRUE(result);
          EXPECT_EQ(result->GetNbDomains(), 1);
          const double turn = std::acos(0.5 / distance);
          double onWall = 0;
          constexpr int kSteps = 1000;
          for (int i = 0; i < kSteps; ++i) {
            const double at = turn * (i + 0.5) / kSteps;
            onWall += distance * turn / kSteps * std::hypot(std::sin(at) / std::cos(lean), std::cos(at));
          }
          EXPECT_NEAR(MeasureLength(result), 18 - (distance - 0.5) * std::tan(lean) + onWall, 1e-4);
          EXPECT_EQ(FindFaults(result), "");
        }
      }
    }
  }
}

// Up the wall of a round boss, over its middle and down again. At its foot and at its rim the parallels of the pieces
// end apart: on the floor an arc about the corner joins them, on the wall what is as far from the line above.
TEST_F(Parallel, OverARoundBoss) {
  constexpr double kRadius = 10, kHeight = 8, kReach = 15, kDistance = 4;
  VyrBody* const shell = MakePlate(MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), kRadius, 5 + kHeight));

  const double half = std::asin(kDistance / 2 / kRadius);  // of the turn about the boss that is as far on its wall
  const double depth = std::sqrt(kDistance * kDistance - std::pow(kRadius * std::sin(2 * half), 2));
  double bent = 0;
  constexpr int kSteps = 1000;
  const double end = std::asin(depth / kDistance);
  for (int i = 0; i < kSteps; ++i) {
    const double at = end * (i + 0.5) / kSteps, across = kDistance * std::cos(at);
    const double turn = kDistance * std::sin(at) / std::sqrt(kRadius * kRadius - across * across);
    bent += end / kSteps * std::hypot(kRadius * turn, across);
  }
  const double expected =
      2 * (kReach + kDistance * half + kHeight - depth + bent + std::sqrt(kRadius * kRadius - kDistance * kDistance));
  for (const double angle : {0.0, 0.02, 1.6, 2.5, 3.7, 5.0}) {
    const VyrMathVector way(std::cos(angle), std::sin(angle), 0), up(0, 0, kHeight);
    const VyrMathPoint foot = VyrMathO + way * kRadius, other = VyrMathO - way * kRadius;
    VyrBody* const line =
        Keep(MakePolyline(*factory_, {foot + way * kReach, foot, foot + up, other + up, other, other - way * kReach}));
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << angle << " " << side);
      VyrBody* const result = Offset(line, shell, kDistance, side, true);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), expected, 2e-3);
    }
  }
}

// Where a boss or a pocket is narrower than the distance, its parallel stays on the floor beside it: round the corners
// of the wire on arcs, or straight on.
TEST_F(Parallel, PastWhatIsNarrowerThanTheDistance) {
  constexpr double kHalf = 5, kHeight = 8, kReach = 15;
  const auto makeBox = [&](double low) { return MakeBox(*factory_, {-kHalf, -kHalf, low}, 2 * kHalf, 2 * kHalf, 13); };
  const auto makePin = [&](double low) { return MakeCylinder(*factory_, VyrMathAxis({0, 0, low}), kHalf, 13); };
  for (const short up : {1, -1}) {
    const double low = up > 0 ? kHeight - 13 : -kHeight;
    for (VyrBody* const shell : {MakePlate(makeBox(low), up < 0), MakePlate(makePin(low), up < 0)}) {
      const double far = kHalf + kReach, height = up * kHeight;
      VyrBody* const line = Keep(MakePolyline(
          *factory_,
          {{-far, 0, 0}, {-kHalf, 0, 0}, {-kHalf, 0, height}, {kHalf, 0, height}, {kHalf, 0, 0}, {far, 0, 0}}));
      for (const double distance : {9.0, 18.0}) {
        for (const short side : {1, -1}) {
          SCOPED_TRACE(testing::Message() << up << " " << distance << " " << side);
          VyrBody* const result = Offset(line, shell, distance, side, true);
          ASSERT_TRUE(result);
          EXPECT_EQ(result->GetNbDomains(), 1);
          EXPECT_NEAR(MeasureLength(result), 2 * (kReach + distance * std::asin(kHalf / distance)), 1e-3);
          VyrBody* const sharp = Offset(line, shell, distance, side);
          ASSERT_TRUE(sharp);
          EXPECT_EQ(sharp->GetNbDomains(), 1);
          EXPECT_NEAR(MeasureLength(sharp), 2 * far, 1e-3);
        }
      }
    }
  }
}

// Aslant over a block about as large as the distance, where pieces of the parallel on its walls may be missing: what
// the others would lead through is refused.
TEST_F(Parallel, NeverComesNearerThanItsDistance) {
  constexpr double kHalf = 10.92, kHeight = 5.86, kDistance = 23.21, kReach = 70;
  VyrBody* const shell = MakePlate(MakeBox(*factory_, {-kHalf, -23.56, -5}, 2 * kHalf, 47.12, 5 + kHeight), false, 100);
  // In through the left wall, out through the front one.
  const VyrMathPoint in(-kHalf, -14.1, 0), out(-7.02, -23.56, 0);
  VyrMathVector way = out - in;
  way.Normalize();
  const VyrMathVector up(0, 0, kHeight);
  const std::vector<VyrMathPoint> points{in - way * kReach, in, in + up, out + up, out, out + way * kReach};
  VyrBody* const line = Keep(MakePolyline(*factory_, points));
  for (const short side : {1, -1}) {
    VyrBody* result = nullptr;
    try {
      const std::unique_ptr<VyrTopParallel> op = Make(line, shell, kDistance, side, nullptr, true);
      op->Run();
      result = Keep(op->GetResult());
    } catch (const VyrTopOpInError& error) {
      VyrRemoveLocated(error);
      continue;
    }
    ASSERT_TRUE(result);
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      VyrCrvParam halfway;
      halfway.SetParam(0.5, edge->GetLimits());
      const VyrMathPoint place = edge->GetCurve()->EvalPoint(halfway);
      for (std::size_t i = 1; i < points.size(); ++i) {
        const VyrMathVector along = points[i] - points[i - 1], to = place - points[i - 1];
        const double ratio = std::clamp(to * along / (along * along), 0.0, 1.0);
        EXPECT_GT((to - along * ratio).Norm(), kDistance - 0.01);
      }
    }
  }
}

// The short sides have no parallel on the sheet: the long ones go on to its border, after round corners on arcs.
TEST_F(Parallel, OfAWireWhoseSidesLieNearTheBorder) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 9, 0}));
  const std::vector<VyrMathPoint> corners{{19, 5, 0}, {1, 5, 0}, {1, 4, 0}, {19, 4, 0}};
  for (const bool isClosed : {false, true}) {
    VyrBody* const wire = Keep(MakePolyline(*factory_, corners, isClosed));
    for (const bool isRounded : {false, true}) {
      SCOPED_TRACE(testing::Message() << isClosed << isRounded);
      const std::unique_ptr<VyrTopParallel> op = Make(wire, sheet, 1.2, -1, nullptr, isRounded);
      op->SetWarningMode(VyrKroWarningOn);
      EXPECT_EQ(op->Run(), 0);
      VyrBody* const result = op->GetResult();
      ASSERT_TRUE(result);
      EXPECT_EQ(FindFaults(Keep(result)), "");
      EXPECT_EQ(result->GetNbDomains(), 2);
      const double toBorder = isRounded ? 1.2 * std::asin(1 / 1.2) : 1;
      EXPECT_NEAR(MeasureLength(result), 36 + (isClosed ? 4 : 2) * toBorder, 1e-6);
      const std::unique_ptr<VyrError> warning(op->GetWarning());
      ASSERT_TRUE(warning);
      VyrListPtrVyrKroDiagnosis diagnoses;
      warning->GetDiagnosisList(diagnoses, 1);
      EXPECT_STREQ(diagnoses[1]->GetMsgId(), "TopOpInParallelIncompleteSolution_WNG_6328");
    }
  }
}

// The second line's parallel starts in the hole and is parted again by the notch above it.
TEST_F(Parallel, PastAHoleBesideACorner) {
  VyrBody* const shell =
      Join({MakeHoledSheet(*factory_, 10, 10, 0.4), MakeSheet(*factory_, {6, 10, 0}, {4, 0, 0}, {0, 8, 0}),
            MakeSheet(*factory_, {0, 12, 0}, {6, 0, 0}, {0, 6, 0})});
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{3, 1, 0}, {7, 5, 0}, {7, 18, 0}}));
  for (const bool isRounded : {false, true}) {
    VyrBody* const result = Offset(guide, shell, 2, 1, isRounded);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 2);
    EXPECT_NEAR(MeasureLength(result), 15, 1e-4);
  }
}

// Walls that stand aslant meet as nearly as rounding lets them. Their corners are corners all the same.
TEST_F(Parallel, OfARimThroughTheMiddleOfAHole) {
  for (int i = 0; i < 30; ++i) {
    const VyrMathTransformation turn(i, VyrMathLine(VyrMathPoint(), VyrMathVector(1, 2, 3)));
    const auto place = [&](double x, double y, double z) { return turn * VyrMathPoint(x, y, z); };
    VyrBody* const rim =
        Keep(MakePolyline(*factory_, {place(0, 0, 0), place(40, 0, 0), place(40, 30, 0), place(0, 30, 0)}, true));
    VyrPrismBasic sweep(factory_, &data_, rim, turn * VyrMathVector(0, 0, 1), 0, 20);
    sweep.SetSurfacicResult(0);
    sweep.Run();
    const VyrMathAxis across(place(20, -5, 10), turn * VyrMathVector(1, 0, 0), turn * VyrMathVector(0, 0, -1));
    VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, across, 3, 10)));
    const std::unique_ptr<VyrHybSplit> drill(VyrCreateTopSplitShell(factory_, &data_, Keep(sweep.GetResult()), pin,
                                                                    NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    drill->Run();
    const VyrBody* const line = Offset(rim, Keep(drill->GetResult()), 10, 1);
    ASSERT_TRUE(line) << i;
    EXPECT_NEAR(MeasureLength(line), 134, 1e-3) << i;
  }
}

// A smooth wire of several edges: the part behind the hole begins in the middle of one of them.
TEST_F(Parallel, GoesOnBehindAHole) {
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {30, 0}, {30, 10}, {0, 10}}),
                        parts.MakePolygon(plane, {{15, 2}, {15, 4}, {20, 4}, {20, 2}})});
  VyrBody* const sheet = Keep(parts.MakeShell());
  VyrBody* const line = Keep(MakePolyline(*factory_, {{30, 5, 0}, {28, 5, 0}, {10, 5, 0}, {0, 5, 0}}));
  const VyrBody* const result = Offset(line, sheet, 2, 1);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 2);
  EXPECT_NEAR(MeasureLength(result), 25, 1e-6);
}

// The tip of the corner lies beyond the plate, and a hole far smaller than the distance on the way there; the last one
// only dips a corner into the line.
TEST_F(Parallel, GoesOnBehindASmallHole) {
  const struct {
    double size, x, y, half, aside, gone;
  } holes[] = {{1, 10, 30, 0.05, 0.05, 0.1}, {1, 10, 30, 0.5, 0.5, 1}, {10, 15, 30.35, 0.5, 0, 0.3}};
  for (const auto& [size, x, y, half, aside, gone] : holes) {
    PatchBody parts(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    const auto outline = [&](std::vector<VyrSurParam> corners) {
      for (VyrSurParam& corner : corners) corner = {corner.GetU() * size, corner.GetV() * size};
      return parts.MakePolygon(plane, corners);
    };
    parts.AddFace(
        plane, {outline({{-70, -70}, {20, -70}, {20, 50}, {-70, 50}}),
                outline({{x - half, y - aside}, {x - aside, y + half}, {x + half, y + aside}, {x + aside, y - half}})});
    VyrBody* const plate = Keep(parts.MakeShell());
    VyrBody* const angle = Keep(MakePolyline(*factory_, {{-60 * size, 0, 0}, {0, 0, 0}, {0, -60 * size, 0}}));
    const VyrBody* const result = Offset(angle, plate, 30 * size, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 2);
    EXPECT_NEAR(MeasureLength(result) / size, 80 - gone, 1e-3);
  }
}

// Right along the edges of a grid, where some pieces have no length. A new process runs this, since others must not see
// the development stage.
TEST_F(Parallel, PassesTheChecksOfRibs) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [&] {
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("TopRibCheckOption", "1", 1);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    plane->SetLimits({{0, 0, plane}, {30, 30, plane}});
    VyrBody* const grid = Keep(MakeSurfaceBody(*factory_, plane, 3, 3));
    const std::unique_ptr<VyrTopParallel> op =
        Make(Keep(MakePolyline(*factory_, {{5, 12, 0}, {25, 12, 0}})), grid, 8, 1);
    op->Run();
    std::_Exit(std::abs(MeasureLength(op->GetResult()) - 20) < 1e-3 ? 0 : 1);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

// What the caller takes is his; the rest leaves the factory with the next run or the operator.
TEST_F(Parallel, RunsAgain) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {18, 10, 0}}));
  const std::unique_ptr<VyrTopParallel> op = Make(line, sheet, 3, 1);
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const taken = Keep(op->GetResult());
  EXPECT_TRUE(taken->IsFrozen());
  EXPECT_EQ(op->GetResult(), taken);
  op->SetFreezeMode(0);
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const open = Keep(op->GetResult());
  EXPECT_FALSE(open->IsFrozen());
  EXPECT_NE(open, taken);
  EXPECT_NEAR(MeasureLength(taken), 16, 1e-6);
  EXPECT_NEAR(MeasureLength(open), 16, 1e-6);
  EXPECT_EQ(op->Run(), 0);
}

// The journal learns nothing of runs that the host has stopped.
TEST_F(Parallel, CanBeStoppedAtAnyStep) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{3, 0, 0}, {3, 4, 0}, {5, 8, 0}}));
  const double places[2] = {0, 1}, values[2] = {2, 2};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData data(level_, journal.get());
  const auto make = [&] {
    EXPECT_FALSE(journal->HasItems());
    return std::unique_ptr<VyrKroOperator>(VyrCreateTopParallel(factory_, &data, line, bend, tool.get()));
  };
  EXPECT_GT(RunWithStops(factory_, make), 10);
  EXPECT_TRUE(journal->HasItems());
}

TEST_F(Parallel, OfPolyhedralWires) {
  VyrBody* const plane = Keep(MakeSurfaceBody(*factory_, factory_->CreatePlane(VyrMathPlane(VyrMathO))));
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true));
  square->MarkPolyhedral();
  std::unique_ptr<VyrTopParallel> op = Make(square, plane, 2, 1);
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const result = Keep(op->GetResult());
  EXPECT_TRUE(result->IsPolyhedral());
  EXPECT_NEAR(MeasureLength(result), 24, 1e-6);
  // The result stays the caller's when the operator runs again.
  const VyrRef<VyrBody> taken(result);
  EXPECT_EQ(op->Run(), 0);
  op.reset();
  EXPECT_FALSE(taken->IsDeleted());

  // Sides are told by the plane as it is turned in its shell.
  VyrBody* const turned = Keep(factory_->CreateBody());
  VyrShell* const shell = turned->CreateShell();
  shell->AddCell(turned->CreateFace(factory_->CreatePlane(VyrMathPlane(VyrMathO))), -1);
  turned->AddDomain(shell);
  op = Make(square, turned, 2, 1);
  EXPECT_EQ(op->Run(), 0);
  EXPECT_NEAR(MeasureLength(Keep(op->GetResult())), 56, 1e-6);

  // Along a direction the shell may be any polyhedral one; exact bodies are refused.
  VyrBody* const roof = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 10}}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 4, 30}, {18, 4, 30}}));
  const double places[2] = {0, 1}, values[2] = {2, 2};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  VyrMathDirection up(0, 0, 1);
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopDirectionalDistanceTool(factory_, &data_, up, 1, law));
  const auto run = [&] {
    const std::unique_ptr<VyrTopParallel> along(VyrCreateTopParallel(factory_, &data_, line, roof, tool.get()));
    EXPECT_EQ(along->Run(), 0);
    return Keep(along->GetResult());
  };
  EXPECT_THROW(run(), VyrTopOpIntError);
  line->MarkPolyhedral();
  roof->MarkPolyhedral();
  EXPECT_NEAR(MeasureLength(run()), 8 + 8 * std::sqrt(2), 1e-6);
}

TEST_F(Parallel, RunsTheSameFromItsRecord) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {18, 10, 0}}));
  for (const bool isRounded : {false, true}) {
    SCOPED_TRACE(isRounded);
    const std::unique_ptr<VyrTopParallel> op = Make(line, sheet, 3, -1, nullptr, isRounded);
    op->SetPLineSimplif(1);
    const auto replayed = ReloadFromRecord<VyrTopParallel>(factory_, [&] { op->Run(); });
    ASSERT_TRUE(replayed);
    int simplifies = 0;
    replayed->GetPLineSimplif(simplifies);
    EXPECT_EQ(simplifies, 1);
    EXPECT_EQ(replayed->Run(), 0);
    VyrBody* const result = Keep(replayed->GetResult());
    EXPECT_NEAR(CellAt<VyrEdge>(result, {})->GetStartVertex()->GetMathPoint().GetY(), 7, 1e-6);
  }
}

// Also when the caller wants no journal; one that he gives leads to nothing that has gone.
TEST_F(Parallel, GoesOnToTheBorder) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{5, 10, 0}, {10, 10, 0}, {13, 10, 0}}));
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  for (VyrKroJournalList* const given : {static_cast<VyrKroJournalList*>(nullptr), journal.get()}) {
    const std::unique_ptr<VyrTopParallel> op = Make(line, sheet, 3, 1, given);
    op->SetExtrapolationMode(1);
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = Keep(op->GetResult());
    EXPECT_NEAR(MeasureLength(result), 20, 1e-6);
    for (VyrVertex* const vertex : CellsOf<VyrVertex>(result)) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(vertex, origins);
      EXPECT_TRUE(std::ranges::none_of(origins, &VyrGeometry::IsDeleted));
    }
  }
}

// Without a parallel the border must be near enough to be the reason.
TEST_F(Parallel, NamesAWireWithoutAny) {
  struct Opened : VyrTopParallelCx2 {
    using VyrTopParallelCx2::GetTask;
    using VyrTopParallelCx2::VyrTopParallelCx2;
  };
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{5, 14, 0}, {10, 16, 0}}));
  VyrBody* const border = Keep(MakePolyline(*factory_, {{0, 20, 0}, {20, 20, 0}}));
  const double places[2] = {0, 1}, values[2] = {5, 5};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  Opened op(factory_, &data_, line, sheet, tool.get());
  try {
    ManageNoSolution(op.GetTask(), line, nullptr, border);
    ADD_FAILURE() << "no error";
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInParallelNoEdgeSolution_ERR_6305");
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), 1);
    VyrListPtrVyrBody located, others;
    diagnoses[1]->GetLocation(located, others);
    EXPECT_NEAR(MeasureLength(Keep(located[1])), std::sqrt(29), 1e-6);
  }
  VyrBody* const nearer = Keep(MakePolyline(*factory_, {{5, 15, 0}, {10, 16, 0}}));
  EXPECT_NO_THROW(ManageNoSolution(op.GetTask(), nearer, nullptr, border));
}
