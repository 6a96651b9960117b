// Parallels along shells with bosses, walls and pockets beside the wire.
#include "BodyMeasures.h"
#include "GeodesicParallelTest.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrKroReplayContext.h"
#include "VyrLayDownOperator.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathQuickDiscretizeFunctionX.h"
#include "VyrMathSegment.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrRemoveLocated.h"

namespace {

// The line goes straight on up the wall of a boss. Its parallel on the floor ends short of the wall, and leads there.
TEST_F(GeodesicParallel, RunsUpARoundWall) {
  VyrListPtrVyrBody sheets{
      Keep(MakeHoledSheet(*factory_, 40, 40, 10)),
      Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder({{20, 20, 0}}, 10, 0, Vyr2PI, 0, 10), 2))};
  VyrBody* const shell = Join(sheets, 0.01);
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{20, 2, 0}, {20, 10, 0}, {20, 10, 9}}));
  for (const int kind : {VyrExtrapolCorner, VyrExtrapolTangency}) {
    for (const short side : {1, -1}) {
      VyrBody* const result = Offset(guide, shell, 0.5, side, kind);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), 17 + 0.5 * std::asin(0.025), 1e-3);
    }
  }
}

// Up the wall of a round boss, over its middle and down again. On the floor, ways from the corner lead along the foot
// of the boss and off it: their ends lie on an involute. On the wall, ways over the rim cross one another; what is
// nearest stays.
TEST_F(GeodesicParallel, PassesARoundBoss) {
  constexpr double kRadius = 10, kHeight = 8, kReach = 15;
  VyrBody* const shell = Unite(MakeBox(*factory_, {-40, -40, -20}, 80, 80, 20),
                               MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), kRadius, 5 + kHeight));
  for (const double distance : {4.0, 5.5}) {
    // Ways over the rim at this turn end as far round the boss as ways along the wall.
    double low = distance / 2 / kRadius, high = std::asin(distance / kRadius);
    const double last = high;
    for (int halving = 0; halving < 50; ++halving) {
      const double turn = (low + high) / 2;
      const double round = kRadius * turn + (distance - kRadius * std::sin(turn)) * std::cos(turn);
      (round < distance ? low : high) = turn;
    }
    const double depth = (distance - kRadius * std::sin(low)) * std::sin(low);
    const double bent = 2 * kRadius * (std::cos(low) - std::cos(last)) - distance * (last - low);
    const double expected = 2 * (kReach + distance * distance / 2 / kRadius + kHeight - depth + bent +
                                 std::sqrt(kRadius * kRadius - distance * distance));
    const VyrMathVector way(std::cos(distance), std::sin(distance), 0), up(0, 0, kHeight);
    const VyrMathPoint foot = VyrMathO + way * kRadius, other = VyrMathO - way * kRadius;
    VyrBody* const line =
        Keep(MakePolyline(*factory_, {foot + way * kReach, foot, foot + up, other + up, other, other - way * kReach}));
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << distance << " " << side);
      VyrBody* const result = Offset(line, shell, distance, side, side > 0 ? VyrExtrapolCorner : VyrExtrapolTangency);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), expected, 5e-3);
    }
  }
}

// Beside the middle of a boss its corners lie askew on the round foot and rim.
TEST_F(GeodesicParallel, OfAThickWireOverARoundBoss) {
  VyrBody* const shell =
      Unite(MakeBox(*factory_, {-40, -40, -20}, 80, 80, 20), MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), 10, 13));
  const double half = std::sqrt(84);
  VyrBody* const line = Keep(
      MakePolyline(*factory_, {{-30, 4, 0}, {-half, 4, 0}, {-half, 4, 8}, {half, 4, 8}, {half, 4, 0}, {30, 4, 0}}));
  for (const short side : {1, -1}) {
    VyrBody* const plain = Offset(line, shell, 4, side, VyrExtrapolCorner);
    VyrBody* const thick = Offset(line, shell, 4, side, VyrExtrapolThickWireCorner);
    ASSERT_TRUE(plain && thick);
    EXPECT_NEAR(MeasureLength(thick), MeasureLength(plain), 1e-3);
  }
}

// Beside the middle of a lid the lines before and behind a corner on the rim turn towards it: carried on straight they
// would come nearer. They meet where both ends of the arc about the corner go straight on.
TEST_F(GeodesicParallel, KeepsItsDistanceFromACornerOnARoundRim) {
  constexpr double kRadius = 20, kBeside = 12, kHalf = 16, kTop = 10, kDistance = 9;
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), kRadius, kTop)));
  const VyrMathPoint from(-kHalf, kBeside, kTop), to(kHalf, kBeside, kTop);
  const VyrMathVector up(0, 0, 8);
  VyrBody* const line = Keep(MakePolyline(*factory_, {from - up, from, to, to - up}));
  const double turn = std::asin(kBeside / kRadius) - std::asin(kDistance / 2 / kRadius);
  for (const int kind : {VyrExtrapolTangency, VyrExtrapolThickWireStraight}) {
    VyrBody* const result = Offset(line, pin, kDistance, 1, kind);
    ASSERT_TRUE(result);
    double least = VyrMathInfinite, greatest = 0;
    ForPointsOf(result, [&](const VyrMathPoint& at) {
      if (at.GetZ() < kTop - 1e-6) return;
      const double distance = DistanceMinToSegment(at, from, to);
      least = std::min(least, distance), greatest = std::max(greatest, distance);
    });
    EXPECT_NEAR(least, kDistance, 1e-3);
    EXPECT_NEAR(greatest, kDistance / std::cos(turn / 2), 1e-3);
  }
}

// Up the wall of a pin, to the middle of its lid, back to the rim and down: just below the rim the lines beside its
// corners cross, on a small pin within the resolution.
TEST_F(GeodesicParallel, IsTheSameOnASmallPin) {
  for (const short side : {1, -1}) {
    double whole = 0;
    for (const double s : {1.0, 0.005}) {
      VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 20 * s, 10 * s)));
      VyrBody* const line = Keep(MakePolyline(*factory_, {{-16 * s, -12 * s, 2 * s},
                                                          {-16 * s, -12 * s, 10 * s},
                                                          {0, 0, 10 * s},
                                                          {16 * s, -12 * s, 10 * s},
                                                          {16 * s, -12 * s, 2 * s}}));
      VyrBody* const result = Offset(line, pin, 4 * s, side);
      ASSERT_TRUE(result);
      if (whole == 0) whole = MeasureLength(result);
      EXPECT_NEAR(MeasureLength(result), whole * s, 1e-4);
    }
  }
}

// The section of a pin leads up its wall, over the top, down and back. Places are compared with straight ways on one
// face, and on two over a rim.
TEST_F(GeodesicParallel, FollowsASectionOfAPin) {
  constexpr double kRadius = 20, kHeight = 40, kAt = 6, kDistance = 5;
  const double half = std::sqrt(kRadius * kRadius - kAt * kAt), turn = std::atan2(half, kAt);
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, {}, kRadius, kHeight)));
  VyrBody* const section = Keep(
      MakePolyline(*factory_, {{kAt, half, 0}, {kAt, half, kHeight}, {kAt, -half, kHeight}, {kAt, -half, 0}}, true));
  const auto toChord = [&](double x, double y) { return std::hypot(x - kAt, std::max(0.0, std::abs(y) - half)); };
  const auto measure = [&](const VyrMathPoint& at) {
    const double x = at.GetX(), y = at.GetY(), angle = std::atan2(y, x);
    const bool isOnWall = std::abs(std::hypot(x, y) - kRadius) < 1e-4;
    double least = isOnWall ? kRadius * std::abs(std::abs(angle) - turn) : toChord(x, y);
    for (double beside = -1; beside <= 1; beside += 0.002) {
      if (isOnWall) {
        const double rim = std::min(at.GetZ(), kHeight - at.GetZ()), there = angle + beside;
        least = std::min(
            least, std::hypot(kRadius * beside, rim) + toChord(kRadius * std::cos(there), kRadius * std::sin(there)));
      } else {
        const double there = std::copysign(turn, y) + beside;
        least = std::min(least, std::hypot(kRadius * std::cos(there) - x, kRadius * std::sin(there) - y) +
                                    kRadius * std::abs(beside));
      }
    }
    return least;
  };
  for (const short side : {1, -1}) {
    VyrBody* const result = Offset(section, pin, kDistance, side, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    ForPointsOf(result, [&](const VyrMathPoint& at) { EXPECT_NEAR(measure(at), kDistance, 2e-3); });
  }
}

// The guide turns shortly before it ends on the rim of a pin. Its last line has no parallel of its own: that of the
// line before ends as far from the end as the distance.
TEST_F(GeodesicParallel, EndsAroundAnEndOnARim) {
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({0, 0, -80}), 40, 80)));
  const VyrMathPoint start(28, -3, 0), corner(37.3, -11.3, 0);
  VyrMathVector along = corner - start;
  along.Normalize();
  const VyrMathVector left(-along.GetY(), along.GetX(), 0);
  constexpr double kDistance = 5.5;
  for (const double y : {-11.3, -11.06}) {
    SCOPED_TRACE(y);
    const VyrMathPoint end(std::sqrt(1600 - y * y), y, 0);
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, {start, corner, end})), pin, kDistance, -1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    const double height = kDistance - (end - start) * left;
    EXPECT_NEAR(MeasureLength(result), (end - start) * along - std::sqrt(kDistance * kDistance - height * height),
                1e-3);
  }
}

// Of a plate with a block, whose front lies before the line or across it. On its unrolled faces the parallel consists
// of lines and arcs.
TEST_F(GeodesicParallel, PassesABlock) {
  constexpr double kHeight = 9;
  VyrBody* const shell =
      Unite(MakeBox(*factory_, {-60, -60, -30}, 120, 120, 30), MakeBox(*factory_, {-20, -15, -5}, 40, 30, 5 + kHeight));
  const double slope = 0.2, reach = 25 * slope, turn = std::atan(slope),
               whole = 50 * std::hypot(1, slope) + 2 * kHeight;
  VyrBody* const across = Keep(MakePolyline(*factory_, {{-reach, -25, 0},
                                                        {-15 * slope, -15, 0},
                                                        {-15 * slope, -15, kHeight},
                                                        {15 * slope, 15, kHeight},
                                                        {15 * slope, 15, 0},
                                                        {reach, 25, 0}}));
  VyrBody* const beside = Keep(MakePolyline(*factory_, {{-40, -20, 0}, {40, -20, 0}}));
  // Over a corner of the block, from side to side: behind it the sharp corners lie on the line from which they come.
  const VyrMathPoint in(20, -7, 0), out(10, -15, 0);
  const VyrMathVector up(0, 0, kHeight), way = out - in;
  VyrBody* const overCorner = Keep(MakePolyline(*factory_, {in - way * 3, in, in + up, out + up, out, out + way * 3}));
  const struct {
    const char* what;
    VyrBody* wire;
    double distance;
    short side;
    int corners;
    double length;
  } cases[] = {
      {"up its front and about its corners", beside, 12, -1, VyrExtrapolCorner, 80 + 7 * VyrPI},
      {"the same without corners of the wire", beside, 12, -1, VyrExtrapolTangency, 80 + 7 * VyrPI},
      {"away from it", beside, 12, 1, VyrExtrapolCorner, 80},
      {"over it", across, 4, 1, VyrExtrapolCorner, whole + 8 * turn - 16 * std::tan(turn / 2)},
      {"over it on the other side", across, 4, -1, VyrExtrapolCorner, whole + 8 * turn - 16 * std::tan(turn / 2)},
      {"over it with sharp corners", across, 4, 1, VyrExtrapolTangency, whole},
      {"over its corner with sharp corners", overCorner, 20, -1, VyrExtrapolTangency, 7 * way.Norm()},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    VyrBody* const result = Offset(it.wire, shell, it.distance, it.side, it.corners);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), it.length, 1e-3);
  }
}

// The first string that passes it touches its side shortly before the end of an edge.
TEST_F(GeodesicParallel, PassesARoundBossAtASlant) {
  VyrBody* const shell =
      Unite(MakeBox(*factory_, {-40, -40, -20}, 80, 80, 20), MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), 5, 23));
  const VyrBody* const result = Offset(Keep(MakePolyline(*factory_, {{-35, -14, 0}, {35, -13.9, 0}})), shell, 25, -1);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 2);  // on the plate behind the boss, and round its top
  EXPECT_NEAR(MeasureLength(result), 106.403, 0.01);
}

// Its lines climb all sides, and meet right on the edges between them.
TEST_F(GeodesicParallel, ClimbsABlockFromAllSides) {
  VyrBody* const shell =
      Unite(MakeBox(*factory_, {-40, -40, -20}, 80, 80, 20), MakeBox(*factory_, {-10, -15, -5}, 20, 30, 25));
  VyrBody* const ring = Keep(MakePolyline(*factory_, {{-20, -25, 0}, {20, -25, 0}, {20, 25, 0}, {-20, 25, 0}}, true));
  for (const double distance : {10.5, 11.0, 15.0}) {
    VyrBody* const result = Offset(ring, shell, distance, -1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 100, 1e-3);
  }
}

// Ways from the line run on round the boss, and behind it those off its foot meet.
TEST_F(GeodesicParallel, MeetsBehindARoundBoss) {
  constexpr double kRadius = 8, kBefore = 3, kDistance = 24;
  VyrBody* const shell = Unite(MakeBox(*factory_, {-60, -60, -30}, 120, 120, 30),
                               MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), kRadius, 55));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-40, -kRadius - kBefore, 0}, {40, -kRadius - kBefore, 0}}));
  VyrBody* const result = Offset(line, shell, kDistance, -1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  const double rest = kDistance - kRadius - kBefore;  // of a string that has reached the side of the boss
  const auto measure = [&](const VyrMathPoint& at) {
    const double x = std::abs(at.GetX()), y = at.GetY(), fromAxis = std::hypot(x, y);
    if (x >= kRadius || y <= 0) return y + kRadius + kBefore;
    // Round the boss, then straight on.
    const double turn = std::atan2(y, x) - std::acos(std::min(kRadius / fromAxis, 1.0));
    return kRadius + kBefore + kRadius * turn + std::sqrt(std::max(fromAxis * fromAxis - kRadius * kRadius, 0.0));
  };
  ASSERT_LT(rest, kRadius * VyrPI / 2 + kRadius);
  int onFloor = 0;
  ForPointsOf(result, [&](const VyrMathPoint& at) {
    if (at.GetZ() > 1e-3) return;
    ++onFloor;
    EXPECT_NEAR(measure(at), kDistance, 2e-3);
  });
  EXPECT_GT(onFloor, 60);
}

// Around half of the wall of a boss, whichever corner the guide begins at. On the floor the parallel unwinds from the
// foot behind both corners, on top it keeps off them.
TEST_F(GeodesicParallel, ClosesAroundHalfAWall) {
  constexpr double kRadius = 3, kHeight = 10, kDistance = 0.5;
  VyrBody* const shell = Unite(MakeBox(*factory_, {-20, -20, -10}, 40, 40, 10),
                               MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), kRadius, 5 + kHeight));
  const double onFloor = VyrPI * (kRadius + kDistance) + VyrPI * kDistance + kDistance * kDistance / kRadius,
               onTop =
                   VyrPI * (kRadius - kDistance) + 2 * kDistance * (VyrPIBY2 - std::asin(kDistance / (2 * kRadius)));
  const auto makeHalfTurn = [&](double z, double way) -> VyrCurve* {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, z}, {way, 0, 0}, {0, 1, 0}));
    return factory_->CreatePCircle(plane, {0, 0, plane}, kRadius, 0, VyrPI);
  };
  const auto makeLine = [&](double x, double from, double to) -> VyrCurve* {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
    return factory_->CreatePLine(plane, {x, from, plane}, {x, to, plane});
  };
  VyrCurve* around[] = {makeHalfTurn(0, 1), makeLine(-kRadius, 0, kHeight), makeHalfTurn(kHeight, -1),
                        makeLine(kRadius, kHeight, 0)};
  for (int first = 0; first < 4; ++first) {
    SCOPED_TRACE(first);
    std::ranges::rotate(around, around + 1);
    VyrBody* const guide = Keep(VyrCreateWire(factory_, &data_, 4, around, nullptr, nullptr));
    VyrBody* const result = Offset(guide, shell, kDistance, 1, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    ASSERT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), onFloor + onTop + 2 * kHeight, 1e-3);
  }
}

// Where a slot runs into a hole, the faces about the corners of its wall take more than a full turn. The tool for thick
// wires makes the same corners of other wires.
TEST_F(GeodesicParallel, ClosesAroundTheWallOfASlotIntoAHole) {
  VyrBody* shell = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  for (VyrBody* const tool :
       {MakeCylinder(*factory_, VyrMathAxis({20, 20, -1}), 7, 30), MakeBox(*factory_, {20, -1, 10}, 4, 51, 20)}) {
    shell = Cut(shell, tool, NEGATIVE_POSITIVE_SIDE);
  }
  VyrBody* const wall = Keep(MakePolyline(*factory_, {{20, 27, 10}, {20, 40, 10}, {20, 40, 20}, {20, 27, 20}}, true));
  for (const int corners : {VyrExtrapolCorner, VyrExtrapolThickWireCorner}) {
    SCOPED_TRACE(corners);
    for (const short side : {1, -1}) {
      VyrBody* const result = Offset(wall, shell, 0.5, side, corners);
      ASSERT_TRUE(result);
      ASSERT_EQ(result->GetNbDomains(), 1);
      EXPECT_TRUE(result->GetDomain(1)->IsClosed());
      // Outside it has half a turn about each of the lower corners and none about the upper ones.
      EXPECT_NEAR(MeasureLength(result), side == 1 ? 46 + VyrPI : 42, 0.05);
    }
  }
}

// A hole touches the wall of a step, so that four faces meet there: no way along the shell is the only one.
TEST_F(GeodesicParallel, IsRefusedWhereTheShellTouchesItself) {
  VyrBody* shell = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  for (VyrBody* const tool :
       {MakeBox(*factory_, {40, -1, 10}, 6, 42, 20), MakeCylinder(*factory_, VyrMathAxis({50, 10, 10}), 4, 20)}) {
    shell = Cut(shell, tool, NEGATIVE_POSITIVE_SIDE);
  }
  VyrBody* const guide =
      Keep(MakePolyline(*factory_, {{46, 0, 10}, {46, 10, 10}, {46, 10, 20}, {46, 0, 20}, {46, 0, 10}}));
  try {
    Offset(guide, shell, 0.2, -1, VyrExtrapolCorner);
    FAIL();
  } catch (const VyrTopOpInError& error) {
    VyrRemoveLocated(error);
  }
}

// Ways from a line beside a dome run up on it, each turned a little where it comes over its foot.
TEST_F(GeodesicParallel, RunsUpADome) {
  constexpr double kRadius = 10, kBefore = 3, kDistance = 8;
  VyrBody* const shell = Unite(MakeBox(*factory_, {-40, -40, -20}, 80, 80, 20), MakeSphere(*factory_, {}, kRadius));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-30, -kRadius - kBefore, 0}, {30, -kRadius - kBefore, 0}}));
  VyrBody* const result = Offset(line, shell, kDistance, -1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  const auto measure = [&](const VyrMathPoint& at) {
    if (at.GetZ() < 1e-6) return at.GetY() + kRadius + kBefore;
    double least = kDistance + 1;
    for (double turn = -1.5; turn < 1.5; turn += 1e-3) {
      const VyrMathVector foot(std::sin(turn), -std::cos(turn), 0);
      least = std::min(least, kBefore + kRadius * (1 - std::cos(turn)) + kRadius * foot.GetAngleTo(at - VyrMathO));
    }
    return least;
  };
  ForPointsOf(result, [&](const VyrMathPoint& at) { EXPECT_NEAR(measure(at), kDistance, 1e-3); });
}

// The block hangs over a pocket with a part of its foot. In the first case the border of its wall goes straight on over
// the middle of the pocket's rim, in the second one a corner lies just beside it.
TEST_F(GeodesicParallel, GoesDownIntoAPocketBelowABlock) {
  const struct {
    VyrMathPoint pocket;
    double radius;
    VyrMathPoint corner;
    double width, y, length;
    short side;
  } cases[] = {{{20, 20, 10}, 5, {10, 20, 20}, 7, 20, 30 + VyrPI, 1},
               {{30, 10, 10}, 7, {20, 10, 20}, 6, 16, 31.624, -1}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.radius);
    VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {}, 60, 40, 20)));
    part = Cut(part, MakeCylinder(*factory_, VyrMathAxis(one.pocket), one.radius, 20), NEGATIVE_POSITIVE_SIDE);
    part = Cut(part, MakeBox(*factory_, one.corner, one.width, one.width, 8), NEGATIVE_NEGATIVE_SIDE);
    const double low = one.corner.GetX(), high = low + one.width;
    VyrBody* const wall =
        Keep(MakePolyline(*factory_, {{low, one.y, 20}, {high, one.y, 20}, {high, one.y, 28}, {low, one.y, 28}}, true));
    VyrBody* const result = Offset(wall, part, 0.5, one.side, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), one.length, 0.01);
  }
}

// Holes, grooves, blocks and bosses that touch in one place: there faces end in cusps, or lie one above the other.
TEST_F(GeodesicParallel, PassesPlacesWhereFeaturesTouch) {
  const auto makeHole = [&](double x, double y, double radius) {
    return std::pair(MakeCylinder(*factory_, VyrMathAxis({x, y, -1}), radius, 40), NEGATIVE_POSITIVE_SIDE);
  };
  const auto makeGroove = [&](double y, double radius) {
    const VyrMathAxis along({-1, y, 20}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
    return std::pair(MakeCylinder(*factory_, along, radius, 70), NEGATIVE_POSITIVE_SIDE);
  };
  const auto makeSlot = [&](double x, double width) {
    return std::pair(MakeBox(*factory_, {x, -1, 10}, width, 50, 30), NEGATIVE_POSITIVE_SIDE);
  };
  const auto makeBlock = [&](double x, double y, double width) {
    return std::pair(MakeBox(*factory_, {x, y, 20}, width, width, 8), NEGATIVE_NEGATIVE_SIDE);
  };
  const auto makeBoss = [&](double x, double y, double radius) {
    return std::pair(MakeCylinder(*factory_, VyrMathAxis({x, y, 20}), radius, 10), NEGATIVE_NEGATIVE_SIDE);
  };
  const auto getSag = [](double radius, double half) { return radius - std::sqrt(radius * radius - half * half); };
  const struct {
    const char* what;
    std::vector<std::pair<VyrBody*, VyrHybSelectionMode>> features;
    VyrMathPoint face;
    double distance, length;
  } cases[] = {
      {"a groove touches a hole beside the wall of a slot",
       {makeSlot(10, 8), makeHole(10, 20, 3), makeGroove(10, 7)},
       {10, 8.5, 12.5},
       0.5,
       40 + 8 * VyrPI + 2 * getSag(3, 0.5)},
      {"the same from above",
       {makeHole(10, 20, 3), makeGroove(30, 7), makeSlot(10, 4)},
       {5, 11.5, 20},
       0.2,
       60 + 3 * VyrPI + 2 * getSag(7, 0.2)},
      {"the wall of a block touches a hole that it hangs over",
       {makeHole(20, 10, 8), makeBlock(20, 10, 8)},
       {20, 18, 10},
       0.2,
       40 + 17.2 * VyrPI + 4 * getSag(8, 0.2)},
      {"a block hangs over the seam of a hole",
       {makeHole(50, 30, 8), makeBlock(36, 20, 14)},
       {50, 22, 10},
       0.5,
       40 + 18 * VyrPI + 3 * getSag(8, 0.5) - 0.5 * std::asin(0.25 / 8)},
      {"half the wall of a boss over a slot",
       {makeSlot(40, 6), makeBoss(40, 30, 4)},
       {40, 34, 25},
       0.2,
       20 + 8.4 * VyrPI + getSag(4, 0.2) - 0.6 * std::asin(0.1 / 4)},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {}, 60, 40, 20)));
    for (const auto& [tool, mode] : one.features) part = Cut(part, tool, mode);
    VyrBody* const result = Offset(GetBorder(part, one.face), part, one.distance, -1, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    ASSERT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), one.length, 1e-3);
  }
}

// A block hangs over a quarter of a pocket. Outside its underside the arcs about two corners lead over a fold and turn
// too far for a tip.
TEST_F(GeodesicParallel, KeepsArcsThatTurnOnOverAFold) {
  VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {}, 60, 40, 20)));
  part = Cut(part, MakeCylinder(*factory_, VyrMathAxis({10, 10, 10}), 6, 20), NEGATIVE_POSITIVE_SIDE);
  part = Cut(part, MakeBox(*factory_, {10, 10, 20}, 5, 5, 8), NEGATIVE_NEGATIVE_SIDE);
  VyrBody* const underside = GetBorder(part, {12.5, 12.5, 20});
  VyrBody* const sharp = Offset(underside, part, 0.2, -1, VyrExtrapolTangency);
  VyrBody* const round = Offset(underside, part, 0.2, -1, VyrExtrapolCorner);
  ASSERT_TRUE(sharp && round);
  EXPECT_NEAR(MeasureLength(sharp), MeasureLength(round), 1e-4);
}

}  // namespace
