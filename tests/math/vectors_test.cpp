/*
 * Tests vectors, lines, planes, segments and tolerance sets at ordinary places and where formulas
 * tend to break down: angles near 0 and pi, null vectors, parallel lines, and planes without a
 * usable normal. Queries answer degenerate input with a defined value or a count of solutions,
 * whereas constructors of planes and tolerance sets throw. Expected values come from short hand
 * calculations, and rebuilt objects are compared with the ones they came from.
 */
#include <gtest/gtest.h>

#include "VyrErrors.h"
#include "VyrMathAxis.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrMathSegment.h"
#include "VyrMathVector2D.h"
#include "VyrTolerance.h"

namespace {
void ExpectNear(const VyrMathPoint& a, const VyrMathPoint& b, double tolerance = 1e-12) {
  // The found point is printed because the distance alone would not tell which coordinate is off.
  EXPECT_LE(a.DistanceTo(b), tolerance) << "(" << a.GetX() << ", " << a.GetY() << ", " << a.GetZ() << ")";
}
}  // namespace

TEST(Vectors, AnglesAreExactNearBothEnds) {
  const VyrMathVector x(3, 0, 0);
  for (double angle : {0.0, 1e-9, 1e-7, 0.5, VyrPIBY2, VyrPI - 1e-7, VyrPI - 1e-9, VyrPI}) {
    // The vectors have lengths 3 and 2, so the angle must not rely on unit input. At 1e-9 the
    // cosine rounds to exactly 1, and a formula with the cosine alone would return 0.
    const VyrMathVector turned(2 * std::cos(angle), 0, 2 * std::sin(angle));
    EXPECT_NEAR(x.GetAngleTo(turned), angle, 1e-15);
    // Seen along -y the turn from x to z is the angle itself, seen along y the rest of the full turn.
    EXPECT_NEAR(x.GetAngleTo(turned, {0, -1, 0}), angle, 1e-15);
    EXPECT_NEAR(x.GetAngleTo(turned, {0, 5, 0}), angle > 0 ? Vyr2PI - angle : 0, 2e-15);
    // The range is half open: a null angle stays 0 and never becomes a full turn.
    EXPECT_LT(x.GetAngleTo(turned, {0, 5, 0}), Vyr2PI);
  }
}

TEST(Vectors, NullOnesAreNormalValues) {
  VyrMathVector null;
  EXPECT_EQ(null.Normalize(), 0);
  EXPECT_EQ(null, VyrMathVector());
  for (const VyrMathVector& other : {VyrMathVector(1, 0, 0), VyrMathVector(-1, -2, -3)}) {
    // By convention a null vector makes an angle of 0 with any other, is orthogonal but not
    // parallel, and becomes the x axis as a direction. Callers thus get no NaN from a division by
    // its length.
    EXPECT_EQ(null.GetAngleTo(other), 0);
    EXPECT_EQ(other.GetAngleTo(null), 0);
    EXPECT_EQ(null.GetAngleTo(other, {1, -1, 0}), 0);
    EXPECT_EQ(VyrMathVector2D().GetAngleTo({other.GetX(), other.GetY()}), 0);
  }
  EXPECT_FALSE(null.IsParallel({1, 0, 0}));
  EXPECT_TRUE(null.IsOrthogonal({1, 0, 0}));
  EXPECT_EQ(VyrMathDirection(null), VyrMathVector(1, 0, 0));
}

TEST(Vectors, UnitOnesKeepTheirBits) {
  const VyrMathDirection direction(0.3, -0.7, 1.1);
  // Normalizing again could change the last bits, so repeated copying through coordinates would
  // drift.
  EXPECT_EQ(VyrMathDirection(direction.GetX(), direction.GetY(), direction.GetZ()), direction);
  const VyrMathAxis frame({1, 2, 3}, {1, 1, 0}, {0, 1, 0}, {0.3, -0.7, 1.1});
  const VyrMathAxis again(frame.GetOrigin(), frame.GetFirstDirection(), frame.GetSecondDirection(),
                          frame.GetThirdDirection());
  EXPECT_EQ(again.GetFirstDirection(), frame.GetFirstDirection());
  EXPECT_EQ(again.GetSecondDirection(), frame.GetSecondDirection());
  // The inputs are neither unit nor orthogonal. For three unit vectors this product reaches 1 only
  // when they form an orthonormal right-handed frame.
  EXPECT_NEAR((frame.GetFirstDirection() ^ frame.GetSecondDirection()) * frame.GetThirdDirection(), 1, 1e-15);
}

TEST(Lines, FindTheirClosestPoints) {
  const VyrMathLine along({0, 0, 1}, VyrMathVector(2, 0, 0)), across({7, 3, 4}, VyrMathVector(0, 0.5, 0));
  double t0, t1;
  int diagnostic;
  // The closest points are (7, 0, 1) and (7, 0, 4). Parameters count in the given vectors, not in
  // lengths: 7 / 2 = 3.5 and -3 / 0.5 = -6.
  EXPECT_DOUBLE_EQ(along.DistanceTo(across, t0, t1, diagnostic), 3);
  EXPECT_EQ(diagnostic, 1);
  EXPECT_DOUBLE_EQ(t0, 3.5);
  EXPECT_DOUBLE_EQ(t1, -6);
  const VyrMathLine parallel({9, 4, 1}, VyrMathPoint(8, 4, 1));
  EXPECT_DOUBLE_EQ(along.DistanceTo(parallel, t0, t1, diagnostic), 4);
  EXPECT_EQ(diagnostic, 0);
  // Parallel lines have no single closest pair, but t0 and t1 must still belong together, here
  // exactly 4 apart along y.
  ExpectNear(along.Eval(t0), parallel.Eval(t1) - VyrMathVector(0, 4, 0));
  EXPECT_EQ(VyrMathLine({1, 2, 3}, VyrMathDirection(1, 1, 1)).GetScale(), 1);
  // Two equal points give a line without direction, whose parameter is 0 instead of the result of
  // a division by zero.
  EXPECT_EQ(VyrMathLine({1, 1, 1}, VyrMathPoint(1, 1, 1)).GetParam({5, 5, 5}), 0);
}

TEST(Planes, MeetLinesAndPlanes) {
  const VyrMathPlane plane({0, 0, 2}, {3, 0, 0}, {1, 5, 0});
  EXPECT_EQ(plane.GetNormal(), VyrMathVector(0, 0, 1));
  double t, u, v;
  // The line reaches z = 2 at t = 2 / 4 = 0.5, in (1, 2, 2). The return value tells the cases
  // apart: 1 for a point, 0 for none, 2 for a line within the tolerance of the plane.
  EXPECT_EQ(plane.Intersect(VyrMathLine({1, 1, 0}, VyrMathVector(0, 2, 4)), t, u, v, 0.001), 1);
  EXPECT_DOUBLE_EQ(t, 0.5);
  ExpectNear(plane.Eval(u, v), {1, 2, 2});
  // A slope of 1e-10 counts as parallel, so this line misses the plane instead of meeting it at a
  // parameter of 2e10.
  EXPECT_EQ(plane.Intersect(VyrMathLine({1, 1, 0}, VyrMathVector(1, 1, 1e-10)), t, u, v, 0.001), 0);
  EXPECT_EQ(plane.Intersect(VyrMathLine({1, 1, 2.0005}, VyrMathVector(1, 1, 0)), t, u, v, 0.001), 2);
  // The line lies 2 below the plane, so a null, negative or undefined tolerance must not make it
  // count as contained.
  for (double tolerance : {0.0, -1.0, std::nan("")}) {
    EXPECT_EQ(plane.Intersect(VyrMathLine({1, 1, 0}, VyrMathVector(1, 1, 0)), t, u, v, tolerance), 0) << tolerance;
  }

  VyrMathLine line;
  const VyrMathPlane slanted({4, 0, 0}, {1, 0, 1});
  // The planes z = 2 and x + z = 4 meet in the line x = 2, z = 2. Its origin and sense are left
  // open, so points along it are tested instead.
  EXPECT_EQ(plane.Intersect(slanted, line), 1);
  for (double step : {-100.0, 0.0, 7.0}) {
    EXPECT_LE(plane.DistanceTo(line.Eval(step)) + slanted.DistanceTo(line.Eval(step)), 1e-12);
  }
  // An opposite normal does not matter: equal planes give 2 and parallel ones apart give 0.
  EXPECT_EQ(plane.Intersect(VyrMathPlane({9, 9, 2}, {0, 0, -1}), line), 2);
  EXPECT_EQ(plane.Intersect(VyrMathPlane({9, 9, 3}, {0, 0, -1}), line), 0);
}

TEST(Planes, TakeTheirAxesFromTheNormal) {
  const VyrMathPlane floor(VyrMathO);
  EXPECT_EQ(floor.GetFirstDirection(), VyrMathVector(1, 0, 0));
  EXPECT_EQ(floor.GetSecondDirection(), VyrMathVector(0, 1, 0));
  // The last normal is almost the z axis, where a choice of axes by comparing coordinates could
  // tip over. The cross product of both axes must give back the unit normal, not its opposite.
  for (const VyrMathVector& normal : {VyrMathVector(1, 0, 0), {0, -2, 0}, {1, 2, 3}, {1e-9, 0, 1}}) {
    const VyrMathPlane plane(VyrMathO, normal);
    EXPECT_NEAR(plane.GetFirstDirection() * normal, 0, 1e-12);
    ExpectNear(VyrMathO + (plane.GetFirstDirection() ^ plane.GetSecondDirection()),
               VyrMathO + VyrMathDirection(normal));
  }
}

TEST(Planes, RefuseVectorsWithoutAPlane) {
  // The square of 1e-155 is about 1e-310, below the normal range of a double, so a length taken
  // from it has lost its precision.
  for (double z : {0.0, 1e-155, HUGE_VAL, std::nan("")}) {
    EXPECT_THROW(VyrMathPlane(VyrMathO, VyrMathVector(0, 0, z)), VyrMathInputError) << z;
  }
  EXPECT_THROW(VyrMathPlane(VyrMathO, {1, 2, 3}, {-2, -4, -6}), VyrMathInputError);
  VyrMathPlane plane({1, 2, 3});
  // Set reports failure by its return value and must leave the plane as it was, origin included.
  EXPECT_FALSE(plane.Set({5, 5, 5}, {1, 0, 0}, {}));
  ExpectNear(plane.GetOrigin(), {1, 2, 3});
}

TEST(Segments, GiveTheirNearestPoint) {
  const VyrMathPoint a(0, 0, 0), b(10, 0, 0);
  VyrMathPoint nearest;
  double ratio;
  EXPECT_DOUBLE_EQ(DistanceMinToSegment({4, 3, 0}, a, b, nearest, ratio), 3);
  EXPECT_DOUBLE_EQ(ratio, 0.4);
  // The foot of the perpendicular lies beyond b, so the end itself is nearest: sqrt(3 * 3 + 4 * 4)
  // = 5.
  EXPECT_DOUBLE_EQ(DistanceMinToSegment({13, 4, 0}, a, b, nearest, ratio), 5);
  EXPECT_EQ(nearest, b);
  // A segment of no length must not divide by it.
  EXPECT_DOUBLE_EQ(DistanceMinToSegment({0, 4, 3}, a, a, nearest, ratio), 5);
}

TEST(Tolerances, KeepTheirOrderOrAreRefused) {
  for (const auto& [resolution, scale] : {std::pair(0.001, 1.0), std::pair(0.1, 100.0), std::pair(1e-5, 0.01)}) {
    const VyrTolerance set(resolution, scale);
    // Code that compares lengths relies on this chain being strict for any accepted pair, from
    // fine to coarse resolutions.
    EXPECT_LT(set.GetSmallLength(), set.GetLengthTolerance());
    EXPECT_LT(set.GetLengthTolerance(), set.GetResolution());
    EXPECT_LT(set.GetResolution(), set.GetModelSize());
    EXPECT_LT(set.GetModelSize(), set.GetInfinite());
  }
  for (const auto& [resolution, scale] : {std::pair(0.0, 1.0), std::pair(-1.0, 1.0), std::pair(std::nan(""), 1.0),
                                          std::pair(0.001, 0.0), std::pair(0.001, VyrMathInfinite * 1e300)}) {
    EXPECT_THROW(VyrTolerance(resolution, scale), VyrMathInputError);
  }
}
