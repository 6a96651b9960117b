/*
 * Runs the intersection of surfaces, and of lines with surfaces, on hand-made cases where the
 * number, kind and length of the results are known beforehand. Most tests build two surfaces and
 * hand them to Intersect, whose Result tells curves, points, lines, circles, total length and
 * whether the two coincide. Others drive the operator themselves, where they choose the start of a
 * closed curve, limit the domain or look at a curve point by point. Tangency, tips, poles, seams
 * and near coincidence take up much of it, since small errors change the count there.
 */
#include <gtest/gtest.h>
#include <chrono>
#include <memory>

#include "SurfaceIntersectionTest.h"
#include "SurfaceSamples.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathCurve.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"
#include "VyrTransfoManager.h"

namespace {

// As solids from other systems have them, in the places where tracing is at a loss.
TEST_F(SurfaceIntersection, SplinesOfRoundSurfacesMeetAsTheseDo) {
  const VyrMathAxis upright;
  // The third direction leans 1.2 from the z axis towards x. The upright cone opens by 0.785 and
  // the leaning one by atan(0.2) = 0.197; together that is less than 1.2, so they share the tip
  // and nothing else.
  const VyrMathAxis aslant(VyrMathO, {std::cos(1.2), 0, -std::sin(1.2)}, kY, {std::sin(1.2), 0, std::cos(1.2)});
  const auto spline = [&](const VyrMathAxis& axis, const std::vector<std::pair<double, double>>& meridian) {
    return Keep(MakeTurnedSpline(*factory_, axis, meridian));
  };
  // Each pair is a radius and a height. The five poles describe half a circle of radius 5, and the
  // nine of the ring a full one of radius 3 about radius 8, whose innermost radius is 5 again. So
  // ball, pipe and ring touch along one and the same circle.
  VyrSurface* const ball = spline(upright, {{0, -5}, {5, -5}, {5, 0}, {5, 5}, {0, 5}});
  VyrSurface* const pin = spline(upright, {{5, -20}, {5, 20}});
  VyrSurface* const cone = spline(upright, {{10, 10}, {0, 0}});
  VyrSurface* const ring =
      spline(upright, {{11, 0}, {11, 3}, {8, 3}, {5, 3}, {5, 0}, {5, -3}, {8, -3}, {11, -3}, {11, 0}});
  // The circumference of the circle of contact, about 31.4.
  const double turn = Vyr2PI * 5;
  const struct {
    const char* name;
    VyrSurface *first, *second;
    int curves, points;
    bool same;
    double length;
  } kCases[] = {{"a ball in a pipe", ball, Cylinder(VyrMathO, kZ, 5), 1, 0, false, turn},
                {"both splines", ball, pin, 1, 0, false, turn},
                {"one pipe", pin, Cylinder(VyrMathO, kZ, 5), 0, 0, true, 0},
                {"a ball in a ring", ring, ball, 1, 0, false, turn},
                {"cones with one tip, apart", cone, spline(aslant, {{0, 0}, {2, 10}}), 0, 1, false, 0},
                {"a plane along a pipe", Plane({5, 0, 0}, kX), pin, 1, 0, false, 40}};
  for (const auto& one : kCases) {
    SCOPED_TRACE(one.name);
    const Result result = Intersect(one.first, one.second);
    EXPECT_EQ(result.curves, one.curves);
    EXPECT_EQ(result.points, one.points);
    EXPECT_EQ(result.same, one.same);
    EXPECT_NEAR(result.length, one.length, 0.01);
  }
}

TEST_F(SurfaceIntersection, SplinesOfConesTouchAlongALine) {
  // Both rulings run along the third direction, in a place where rounding shows.
  const VyrMathAxis frame = VyrMathAxis::FromNormal({87, 20, 50}, {-0.5, 0.5, -0.6});
  // The axis leans by the same angle as the cone opens, which brings one ruling exactly onto the
  // third direction. Two such cones with different leans thus share that ruling, wherever their
  // tips lie on it.
  const auto cone = [&](double tip, double lean, double length) {
    const VyrMathVector along = frame.GetFirstDirection() * std::sin(lean) + frame.GetThirdDirection() * std::cos(lean);
    // The frame sits at the wide end and points back to the tip, so the meridian goes from the
    // full radius at height 0 to radius 0 at the height of the length.
    return Keep(MakeTurnedSpline(*factory_,
                                 VyrMathAxis::FromNormal(frame.FromFrame(0, 0, tip) + along * length, -along),
                                 {{length * std::tan(lean), 0}, {0, length}}));
  };
  const Result result = Intersect(cone(0, 0.5, 9), cone(-1.1, 0.2, 8));
  // They also cross round the tip of the wider one.
  EXPECT_EQ(result.curves, 2);
  // The narrow cone begins at -1.1 and its ruling is 8 / cos(0.2) = 8.16 long, so it ends at 7.06;
  // the wide one begins at 0 and goes beyond that. The line in common is 7.06 long, and the curve
  // round the tip comes on top.
  EXPECT_GT(result.length, 8 / std::cos(0.2) - 1.1);
}

TEST_F(SurfaceIntersection, ConesOfOneTipCrossInLinesThatEndThere) {
  // Over an ellipse each, which cross at 45 degrees.
  const auto cone = [&](double wide, double deep, double aside = 0) {
    VyrRawColldouble turns, weights;
    std::vector<VyrMathPoint> poles;
    for (const double height : {0, 10}) {
      for (int i = 0; i <= 8; ++i) {
        // Poles with an odd index are corners of the square round the unit circle, so they lie
        // root two further out and carry the weight of one over root two. At height 0 the factor
        // is zero, and the whole row falls together in the tip.
        const double angle = VyrPIBY4 * i, out = height / 10 / (i % 2 ? VyrINVSQRT2 : 1);
        poles.emplace_back(aside + wide * out * std::cos(angle), deep * out * std::sin(angle), height);
        weights.Append(i % 2 ? VyrINVSQRT2 : 1);
      }
    }
    for (int i = 0; i < 5; ++i) turns.Append(5 * VyrPIBY2 * i);
    return Keep(factory_->CreateNurbsSurface(2, turns, {3, 2, 2, 2, 3}, 1, {0, 10}, {2, 2}, poles, &weights));
  };
  // The shift moves the second cone as a whole. Even 3e-4, far less than the tolerance on the
  // length, has to change how the lines are joined.
  for (const double aside : {0.0, 3e-4}) {
    SCOPED_TRACE(aside);
    const Result result = Intersect(cone(5, 3), cone(3, 5, aside));
    EXPECT_EQ(result.curves, aside > 0 ? 2 : 4) << "beside the tip one line goes on into the next";
    EXPECT_EQ(result.points, 0);
    // At height 10 the ellipses cross where x² = y² = 1 / (1/25 + 1/9) = 6.62. The rulings to
    // these four places are sqrt(100 + 13.24) = 10.64 long each, 42.6 together.
    EXPECT_NEAR(result.length, 4 * std::sqrt(100 + 2 / (1 / 25.0 + 1 / 9.0)), 0.01);
  }
}

TEST_F(SurfaceIntersection, ALineTouchesASplineOfAPipeAtAFlatAngle) {
  // The line lies in the tangent plane x = 450 and leaves the ruling by 1 in 100, so it touches at
  // the origin of y and z alone. It parts slowly: about 95 along the pipe, where y is 0.95, the
  // distance is still just 0.001. A search by distance would therefore report a long stretch in
  // place of one point.
  const double r = 450, slope = 0.01;
  VyrSurface* const pipe = Keep(MakeTurnedSpline(*factory_, VyrMathAxis(), {{r, -900}, {r, 900}}));
  const VyrMathPoint start(r, -300 * slope, -300), end(r, 500 * slope, 500);
  const std::unique_ptr<VyrIntersectionCrvSur> crossing(
      VyrCreateIntersection(factory_, nullptr, Keep(factory_->CreateLine(start, end)), pipe));
  ASSERT_EQ(crossing->GetNumberOfPoints(), 1);
  EXPECT_EQ(crossing->GetNumberOfCurves(), 0);
  const VyrMathPoint touch(r, 0, 0);
  EXPECT_LT(crossing->GetMathPoint(1).DistanceTo(touch), 1e-4);
  EXPECT_LT(pipe->EvalPoint(crossing->GetSurParam()).DistanceTo(touch), 1e-4);
}

TEST_F(SurfaceIntersection, AClosedCurveBeginsWhereItIsTold) {
  for (const double radius : {5.0, 500.0}) {
    VyrSurface* const pin = Cylinder({0, 0, 0}, kZ, radius, 4 * radius);
    // The ball is larger than the pipe and cuts it in two circles, at heights of about 1.25 radii
    // up and down, while each plane gives one closed curve.
    for (VyrSurface* const other :
         {Plane({0, 0, 1}, kZ), Plane({0, 0, 1}, {0.3, 0.1, 1}), Sphere({0, 0, 0}, 1.6 * radius, {0.3, 0.1, 1})}) {
      VyrIntersectionSurSurGen operation(factory_, nullptr, other, pin);
      operation.Run();
      operation.BeginningCurve();
      ASSERT_TRUE(operation.NextCurve());
      // Where the curve passes 0.7 from the first direction.
      const VyrMathPoint foot(radius * std::cos(0.7), radius * std::sin(0.7), -4 * radius);
      // A ruling of the pipe meets the other surface in points that lie on the cut by
      // construction, which yields an exact start without knowing the curve.
      const std::unique_ptr<VyrIntersectionCrvSur> ruling(
          VyrCreateIntersection(factory_, nullptr, Keep(factory_->CreateLine(foot, foot + kZ * (8 * radius))), other));
      ruling->Run();
      bool begins = false;
      ruling->BeginningPoint();
      while (!begins && ruling->NextPoint()) begins = operation.BeginClosedCurveAt(ruling->GetMathPoint(1));
      ASSERT_TRUE(begins);
      VyrEdgeCurve* const curve = Keep(operation.GetEdgeCurve());
      double length = 0;
      Check(curve, other, pin, length);
      EXPECT_LT(curve->EvalPoint(curve->GetLimits().GetLow()).DistanceTo(ruling->GetMathPoint(1)), 1e-3);
    }
  }
}

// The plane z = 3 rests on top of the tube and touches it in a circle of radius 10. A start has to
// be set between NextCurve and GetEdgeCurve. The angle 4.7123 lies just short of three quarters of
// a turn, which leaves a piece of less than 0.001 before that place.
TEST_F(SurfaceIntersection, ACircleOfContactIsExactWhereverItBegins) {
  VyrSurface *const ring = Torus(VyrMathO, kZ, 10, 3), *const lid = Plane({0, 0, 3}, kZ);
  for (const double angle : {0.3, 1.0, 4.7123}) {
    SCOPED_TRACE(angle);
    VyrIntersectionSurSurGen operation(factory_, nullptr, lid, ring);
    operation.Run();
    operation.BeginningCurve();
    ASSERT_TRUE(operation.NextCurve());
    ASSERT_TRUE(operation.BeginClosedCurveAt({10 * std::cos(angle), 10 * std::sin(angle), 3}));
    VyrEdgeCurve* const curve = Keep(operation.GetEdgeCurve());
    for (int i = 0; i <= 1000; ++i) {
      VyrCrvParam at;
      at.SetParam(i / 1000.0, curve->GetLimits());
      const VyrMathPoint point = curve->EvalPoint(at);
      ASSERT_NEAR(std::hypot(point.GetX(), point.GetY()), 10, 1e-6);
    }
  }
}

// A cone that ends where a line touches it: nowhere does the line run along it.
TEST_F(SurfaceIntersection, ALineGrazesTheEndOfASurfaceOnce) {
  // The cone goes from its apex, sqrt(2.5² + 5²) back along the ruling, down to the circle of
  // radius 2.5 in the plane z = 0. The line y = 2.5 in that plane touches the end circle at (0,
  // 2.5, 0).
  VyrSurface* const pin = Keep(factory_->CreateCone(VyrMathAxis({0, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1}), 2.5,
                                                    std::atan(0.5), 0, Vyr2PI, -std::hypot(2.5, 5), 0));
  // From 0 the line begins at the very point of contact, from -3 it runs past it. Both have to
  // give one point.
  for (const double start : {0.0, -3.0}) {
    VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(start, 2.5, 0), VyrMathPoint(10, 2.5, 0)));
    const std::unique_ptr<VyrIntersectionCrvSur> crossing(VyrCreateIntersection(factory_, nullptr, line, pin));
    crossing->Run();
    EXPECT_EQ(crossing->GetNumberOfPoints(), 1);
    EXPECT_EQ(crossing->GetNumberOfCurves(), 0);
    crossing->BeginningPoint();
    ASSERT_TRUE(crossing->NextPoint());
    EXPECT_LT(crossing->GetMathPoint(1).DistanceTo({0, 2.5, 0}), 1e-3);
  }
}

// One surface ends a little before the other one: the cut ends there on both.
TEST_F(SurfaceIntersection, ACutEndsAlikeOnBothSurfaces) {
  VyrSurface* const floor = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, kX, kY)));
  VyrSurface* const wall = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, kY, kZ)));
  // The steps go from below to above the tolerance of 0.001. The shared part of the y axis is 20
  // long in each case; a cut that followed the wall to its own end would be too long for the check
  // from 0.0012 on.
  for (const double beyond : {0.0005, 0.0012, 0.0019, 0.004}) {
    SCOPED_TRACE(beyond);
    VyrIntersectionSurSurGen section(factory_, nullptr, floor, wall);
    // The domain has to be narrowed before the curve is asked for. Along the cut the first
    // parameter of the wall is y, so it begins earlier than the floor by the given amount.
    section.HoldDomain({{-10, -10, floor}, {10, 10, floor}}, {{-10 - beyond, -10, wall}, {10, 10, wall}});
    VyrEdgeCurve* const curve = Keep(section.GetEdgeCurve());
    ASSERT_TRUE(curve);
    double length = 0;
    Check(curve, floor, wall, length);
    EXPECT_NEAR(length, 20, 0.001);
  }
}

TEST_F(SurfaceIntersection, CanonicalPairsGiveExactLinesAndCircles) {
  struct {
    const char* what;
    VyrSurface *a, *b;
    // The counts follow from the distances. Cylinders of radius 5 and 4 with axes 6 apart share
    // two lines, at 5 + 4 = 9 one, and at 0.5 none, as that is less than 5 - 4. The cones are as
    // wide as they are high: (3, 4, 5) lies on the first one, which is why a cone moved there
    // shares a ruling with it.
    int lines, circles, points;
  } const cases[] = {
      {"planes", Plane({}, kZ), Plane({3, 4, 5}, {1, 2, 3}), 1, 0, 0},
      {"parallel planes", Plane({}, kZ), Plane({3, 4, 5}, kZ), 0, 0, 0},
      {"plane across cylinder", Plane({}, kZ), Cylinder({1, 2, 3}, kZ, 5), 0, 1, 0},
      {"plane along cylinder", Plane({}, kX), Cylinder({1, 2, 3}, kZ, 5), 2, 0, 0},
      {"plane touching cylinder", Plane({6, 0, 0}, kX), Cylinder({1, 2, 3}, kZ, 5), 1, 0, 0},
      {"plane beside cylinder", Plane({6.01, 0, 0}, kX), Cylinder({1, 2, 3}, kZ, 5), 0, 0, 0},
      {"plane across cone", Plane({0, 0, 4}, kZ), Cone({}, kZ), 0, 1, 0},
      {"plane through apex and axis", Plane({}, kX), Cone({}, kZ), 2, 0, 0},
      {"plane touching cone", Plane({}, {1, 0, 1}), Cone({}, kZ), 1, 0, 0},
      {"plane through apex alone", Plane({}, kZ), Cone({}, kZ), 0, 0, 1},
      {"plane through sphere", Plane({1, 0, 0}, kX), Sphere({}, 5), 0, 1, 0},
      {"slanted plane through sphere", Plane({1, 0, 0}, {1, 2, 3}), Sphere({}, 5), 0, 1, 0},
      {"plane through both poles", Plane({}, kX), Sphere({}, 5), 0, 2, 0},
      {"plane touching sphere", Plane({5, 0, 0}, kX), Sphere({}, 5), 0, 0, 1},
      {"plane across torus", Plane({0, 0, 1}, kZ), Torus({}, kZ, 10, 2), 0, 2, 0},
      {"plane on top of torus", Plane({0, 0, 2}, kZ), Torus({}, kZ, 10, 2), 0, 1, 0},
      {"plane through axis of torus", Plane({}, kY), Torus({}, kZ, 10, 2), 0, 2, 0},
      {"parallel cylinders", Cylinder({}, kZ, 5), Cylinder({6, 0, 0}, kZ, 4), 2, 0, 0},
      {"touching cylinders", Cylinder({}, kZ, 5), Cylinder({9, 0, 0}, kZ, 4), 1, 0, 0},
      {"cylinder in cylinder", Cylinder({}, kZ, 5), Cylinder({0.5, 0, 0}, kZ, 4), 0, 0, 0},
      {"coaxial cylinder and cone", Cylinder({}, kZ, 3), Cone({}, kZ), 0, 1, 0},
      {"cylinder and sphere", Cylinder({}, kZ, 3), Sphere({0, 0, 1}, 5), 0, 2, 0},
      {"cylinder round sphere", Cylinder({}, kZ, 5), Sphere({0, 0, 1}, 5), 0, 1, 0},
      {"cylinder and torus", Cylinder({}, kZ, 11), Torus({}, kZ, 10, 2), 0, 2, 0},
      {"facing cones", Cone({}, kZ), Cone({0, 0, 10}, -kZ), 0, 1, 0},
      {"cones touching from one apex", Cone({1, 2, 3}, kZ), Cone({1, 2, 3}, kX), 1, 0, 0},
      {"cones crossing from one apex", Cone({1, 2, 3}, kZ), Cone({1, 2, 3}, {1, 0, 1}), 2, 0, 0},
      {"cones apart from one apex", Cone({}, kZ), Cone({}, {1, 0, -1}), 0, 0, 1},
      {"cone slipped along a ruling", Cone({}, kZ), Cone({0.003, 0.004, 0.005}, kZ), 1, 0, 0},
      {"facing cones on a common ruling", Cone({}, kZ), Cone({3, 4, 5}, -kZ), 1, 0, 0},
      {"cone and sphere", Cone({}, kZ), Sphere({}, 5), 0, 1, 0},
      {"sphere under the tip of a cone", Cone({}, kZ), Sphere({1, 0, -5}, std::sqrt(26.0)), 0, 0, 1},
      {"cone and torus", Cone({}, kZ), Torus({0, 0, 10}, kZ, 10, 2), 0, 2, 0},
      {"spheres", Sphere({}, 5), Sphere({6, 0, 0}, 4, kX), 0, 1, 0},
      {"touching spheres", Sphere({}, 5), Sphere({9, 0, 0}, 4), 0, 0, 1},
      {"sphere and torus", Sphere({}, 10), Torus({}, kZ, 10, 2), 0, 2, 0},
      {"sphere that fits a torus", Sphere({6, 8, 0}, 2, kX), Torus({}, kZ, 10, 2), 0, 1, 0},
      {"tori", Torus({}, kZ, 10, 2), Torus({0, 0, 1}, kZ, 11, 2), 0, 2, 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const Result result = Intersect(one.a, one.b);
    EXPECT_FALSE(result.same);
    // As lines and circles are counted separately below, this sum also rules out a curve of any
    // other kind. A cut that is right in shape but comes as a spline fails.
    EXPECT_EQ(result.curves, one.lines + one.circles);
    EXPECT_EQ(result.lines, one.lines);
    EXPECT_EQ(result.circles, one.circles);
    EXPECT_EQ(result.points, one.points);
  }
}

// The tube reaches over the axis: its tips lie at the heights 4 and -4, and between them it is on the other side.
TEST_F(SurfaceIntersection, PlanesThroughTheTipsOfATorusCutArcsOfItsTube) {
  constexpr double kMajor = 3, kMinor = 5;
  // The distance from the axis is 3 + 5 cos(t) at the tube angle t. It vanishes for a cosine of
  // -3/5, where the height is 4: an angle of about 2.214.
  const double tip = std::atan2(4, -3);
  const struct {
    const char* name;
    double low, high;
  } kCases[] = {{"outside", 0, tip}, {"between the tips", tip, Vyr2PI - tip}};
  for (const auto& one : kCases) {
    SCOPED_TRACE(one.name);
    VyrSurface* const torus = Keep(factory_->CreateTorus(VyrMathAxis(), kMajor, kMinor, 0.1, 0.4, one.low, one.high));
    // The turn of the torus goes from 0.1 to 0.4, so the first and the last plane run along its
    // border and the middle one through its inside. The length is that of the arc: 5 * 2.214 =
    // 11.07 outside and 5 * 1.855 = 9.27 between the tips.
    for (const double angle : {0.1, 0.3, 0.4}) {
      const Result result = Intersect(torus, Plane({}, {-std::sin(angle), std::cos(angle), 0}));
      EXPECT_EQ(result.curves, 1);
      EXPECT_NEAR(result.length, kMinor * (one.high - one.low), 1e-3);
    }
  }
}

// All meridians meet on the axis, which a tube reaches or misses by rounding.
TEST_F(SurfaceIntersection, PlanesThroughTheAxisCutCirclesOfATubeThatTouchesIt) {
  constexpr double kRadius = 5, kAngle = 0.6;
  const VyrMathPoint centre(100, 30, -70);
  VyrSurface* const plane = Plane(centre, {-std::sin(kAngle), std::cos(kAngle), 0});
  // These are a few of the smallest steps that a double near 5 can take, so the tube ends just
  // before the axis, on it or just past it.
  for (const double rounding : {-4e-15, 0.0, 4e-15}) {
    SCOPED_TRACE(rounding);
    // The tube goes from its top to the axis, a quarter of a circle, and the turn ends at the
    // angle of the plane. The cut is thus the border of the patch and ends in the point where all
    // meridians meet.
    VyrSurface* const quarter =
        Keep(factory_->CreateTorus(VyrMathAxis(centre), kRadius, kRadius + rounding, 0.1, kAngle, VyrPIBY2, VyrPI));
    const Result result = Intersect(quarter, plane);
    EXPECT_EQ(result.curves, 1);
    EXPECT_EQ(result.circles, 1);
    EXPECT_NEAR(result.length, kRadius * VyrPIBY2, 1e-3);
  }
}

// The limits are the highest and the lowest circle of the tube, where the planes there only touch it.
TEST_F(SurfaceIntersection, PlanesThroughTheAxisCutHalfATubeInHalfCircles) {
  for (int i = 0; i < 20; ++i) {
    // The angles go nearly once round, from 0 to 5.7, so some planes fall close to the seam of the
    // turn. The plane through the axis meets the torus on both sides, which gives two half circles
    // of the outer side and together one full circumference of the tube.
    const double angle = 0.3 * i, minor = 3 + 0.1 * i;
    const VyrMathAxis axis(VyrMathPoint(0, 0, 13));
    VyrSurface* const torus = Keep(factory_->CreateTorus(axis, 40, minor, 0, Vyr2PI, -VyrPIBY2, VyrPIBY2));
    const Result result = Intersect(torus, Plane({}, {-std::sin(angle), std::cos(angle), 0}));
    EXPECT_EQ(result.curves, 2) << i;
    EXPECT_NEAR(result.length, Vyr2PI * minor, 1e-3) << i;
  }
}

// There the angle on the ball turns half round within a few resolutions.
TEST_F(SurfaceIntersection, CirclesPassBesideAPole) {
  constexpr double kRadius = 36;
  VyrSurface* const ball = Sphere({}, kRadius);
  const VyrMathPoint pole(0, 0, kRadius);
  for (int i = 0; i < 300; ++i) {
    // The normal points to the latitude of the slope, where a plane through the pole has the
    // distance 36 sin(slope) from the centre. Taking off beside leaves the pole at just that
    // distance from the plane. It grows by 2 percent each time, from 0.0015 to about 0.56.
    const double slope = 0.3 + 0.004 * i, beside = 0.0015 * std::pow(1.02, i);
    const VyrMathVector normal(std::cos(slope) * std::cos(i), std::cos(slope) * std::sin(i), std::sin(slope));
    const VyrMathPoint foot = VyrMathO + normal * (kRadius * std::sin(slope) - beside);
    VyrIntersectionSurSurGen operation(factory_, nullptr, ball, Plane(foot, normal));
    operation.Run();
    operation.BeginningCurve();
    ASSERT_TRUE(operation.NextCurve());
    // Curve 1 lies on the ball, the first surface of the operation. Its points are on the ball by
    // their nature, so what is measured is how far they leave the plane, at 3001 places to catch
    // the short stretch near the pole.
    VyrPCurve* const curve = Keep(operation.GetPCurve(1));
    double off = 0;
    for (int k = 0; k <= 3000; ++k) {
      VyrCrvParam at;
      at.SetParam(k / 3000.0, curve->GetLimits());
      off = std::max(off, std::abs((curve->EvalPoint(at) - foot) * normal));
    }
    EXPECT_LT(off, 1e-3) << i;
  }
}

TEST_F(SurfaceIntersection, EveryBranchOfOtherPairsIsFoundOnce) {
  // A plane tilted by asin(2 / 10) through the centre of the torus touches it in two places and
  // cuts it in two circles through both. These are split where they meet, so they count as four
  // curves.
  const double villarceau = std::asin(0.2);
  VyrSurface* const wavy = Keep(MakeWavySurface(*factory_));
  constexpr double kHuge = 25000;
  // Its tip is at the origin and it opens upwards at 45 degrees to a radius of 25000. A plane 0.01
  // beside the axis tells whether the tip still counts at that size.
  VyrSurface* const hugeCone = Keep(factory_->CreateCone(VyrMathAxis::FromNormal({0, 0, kHuge}, kZ), kHuge, VyrPIBY4, 0,
                                                         Vyr2PI, -kHuge * std::sqrt(2.0), 0));
  struct {
    const char* what;
    VyrSurface *a, *b;
    // Branches that meet in a point are counted apart. In the ball of radius 5 a cylinder that
    // reaches to 4 gives two loops, one that reaches to 5 two loops with a point in common, and
    // one that reaches to 6 a single loop. Equal cylinders that cross give two ellipses with two
    // common points, hence four arcs.
    int curves;
  } const cases[] = {
      {"slanted plane and cylinder", Plane({}, {1, 0, 1}), Cylinder({}, kZ, 5), 1},
      {"slanted plane and cone", Plane({0, 0, 5}, {0.2, 0, 1}), Cone({}, kZ), 1},
      {"plane beside the axis of a cone", Plane({1, 0, 0}, kX), Cone({}, kZ), 1},
      {"thin cylinder through a thick one", Cylinder({}, kZ, 5), Cylinder({}, kX, 3), 2},
      {"equal cylinders with an offset", Cylinder({}, kZ, 5), Cylinder({0, 1, 0}, kX, 5), 1},
      {"equal cylinders", Cylinder({}, kZ, 5), Cylinder({}, kX, 5), 4},
      {"cylinder through a sphere", Cylinder({2, 0, 0}, kZ, 2), Sphere({}, 5, kY), 2},
      {"cylinder partly in a sphere", Cylinder({3, 0, 0}, kZ, 3), Sphere({}, 5, kY), 1},
      {"cylinder touching a sphere inside", Cylinder({2.5, 0, 0}, kZ, 2.5), Sphere({}, 5, kY), 2},
      {"cylinder through both poles", Cylinder({3, 0, 0}, kZ, 3), Sphere({}, 5), 2},
      {"cylinder through the apex of a cone", Cylinder({3, 0, 0}, kZ, 3), Cone({}, kZ), 1},
      {"cone from the pole of a sphere", Cone({}, kZ), Sphere({5, 0, 0}, 5, kX), 1},
      {"plane just under the tip of a cone", Plane({0, 0, 0.0012}, {0.3, 0, 1}), Cone({}, kZ), 1},
      {"plane closely beside the tip of a huge cone", Plane({0.01, 0, 0}, kX), hugeCone, 1},
      {"plane just over the tip of a cone", Plane({0, 0, -0.0012}, {0.3, 0, 1}), Cone({}, kZ), 0},
      {"plane touching a torus twice", Plane({}, {-std::sin(villarceau), 0, std::cos(villarceau)}),
       Torus({}, kZ, 10, 2), 4},
      {"cylinder through a torus", Cylinder({}, kX, 1), Torus({}, kZ, 10, 2), 4},
      {"crossing tori", Torus({}, kZ, 10, 2), Torus({2, 0, 0}, kY, 10, 2), 2},
      {"ball that bursts its ring but for a hair", Torus({}, kZ, 7, 2), Sphere({7.003, -0.003, 0}, 2.002996), 1},
      {"cone and cylinder", Cone({}, kZ), Cylinder({0, 0, 10}, kX, 2), 2},
      {"plane and waves", Plane({0, 0, 1}, kZ), wavy, 2},
      {"cylinder and waves", Cylinder({50, 50, 0}, kZ, 10), wavy, 1},
      {"sphere and waves", Sphere({30, 20, 0}, 10), wavy, 1},
      {"torus and waves", Torus({40, 40, 0}, kZ, 20, 7), wavy, 2},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const Result result = Intersect(one.a, one.b);
    EXPECT_FALSE(result.same);
    EXPECT_EQ(result.curves, one.curves);
    EXPECT_EQ(result.points, 0);
  }
}

// Halves that lie a few resolutions aside of each other meet half way between, at an angle of less than a thousandth.
TEST_F(SurfaceIntersection, SurfacesThatNearlyCoincideCrossOnce) {
  const auto makeCone = [&](const VyrMathPoint& origin) -> VyrSurface* {
    return Keep(factory_->CreateCone(VyrMathAxis(origin, kX, kY, kZ), 5, 0.4, 0, VyrPI, 0, 20));
  };
  const auto makeTorus = [&](const VyrMathPoint& origin) -> VyrSurface* {
    return Keep(factory_->CreateTorus(VyrMathAxis(origin, kX, kY, kZ), 10, 3, 0, VyrPI, -VyrPI / 3, VyrPI / 3));
  };
  const VyrMathPoint aside = VyrMathO + kX * 0.003;
  // The distance between the two goes with the cosine of the turn, from one side to the other, and
  // vanishes at a right angle. There the cut is a ruling of 20 on the cones, and on the tori an
  // arc of two thirds of pi at radius 3, which makes 2 pi.
  const std::tuple<VyrSurface*, VyrSurface*, double> cases[] = {{makeCone(VyrMathO), makeCone(aside), 20},
                                                                {makeTorus(VyrMathO), makeTorus(aside), Vyr2PI}};
  for (const auto& [a, b, length] : cases) {
    const Result result = Intersect(a, b);
    EXPECT_EQ(result.curves, 1);
    EXPECT_NEAR(result.length, length, 1e-3);
  }
}

// They touch along the floor, and cross where they are equally steep: there the difference of their curvatures is none.
// They may be made of two pieces that meet just there.
TEST_F(SurfaceIntersection, TroughsOfOneFloorCrossInAnArc) {
  const auto makeTrough = [&](double start, double end, bool isHalved) -> VyrSurface* {
    std::vector<VyrMathPoint> poles;
    for (const double y : isHalved ? std::vector{0., 25., 50.} : std::vector{0., 50.}) {
      const double depth = std::lerp(start, end, y / 50);
      // With the middle pole as deep as the outer ones are high, the cross section becomes z =
      // depth (x / 10)². It is zero at x = 0 for any depth, so the troughs share their floor.
      for (const double x : {-10, 0, 10}) poles.emplace_back(x, y, x == 0 ? -depth : depth);
    }
    if (isHalved) return Keep(factory_->CreateNurbsSurface(2, {0, 20}, {3, 3}, 1, {0, 25, 50}, {2, 1, 2}, poles));
    return Keep(factory_->CreateNurbsSurface(2, {0, 20}, {3, 3}, 1, {0, 50}, {2, 2}, poles));
  };
  // The length of z = x² / 20 from -10 to 10, about 22.96: the shape of both troughs where their
  // depths are 5. The floor adds 50.
  const double arc = 10 * (std::sqrt(2.0) + std::asinh(1));
  for (const double difference : {0.5, 0.05, 0.02, 0.006}) {
    for (const bool isHalved : {false, true}) {
      // In one piece the second depth passes 5 at y = 50 / 1.8 = 27.8, away from the middle. In
      // two pieces the change is the same on both sides, and the passage falls on the knot at 25.
      const double there = isHalved ? difference : 0.8 * difference;
      const Result result = Intersect(makeTrough(5, 5, isHalved), makeTrough(5 - difference, 5 + there, isHalved));
      EXPECT_FALSE(result.same);
      EXPECT_NEAR(result.length, 50 + arc, 1e-3) << difference << (isHalved ? " halved" : "");
    }
  }
}

// On one side they reach into each other by more than the resolution, on the other side there is room between them.
TEST_F(SurfaceIntersection, ABallBesideItsPlaceInARingOfItsSizeCrossesItInOneLoop) {
  for (const double radius : {5.0, 50.0}) {
    // The innermost circle of the ring has the radius 2r - r = r, the same as the ball at its
    // equator. The ball is moved sideways by 0.0017.
    const Result result = Intersect(Torus(VyrMathO, kZ, 2 * radius, radius), Sphere({0.0015, 0.0008, 0.0005}, radius));
    EXPECT_EQ(result.curves, 1);
    EXPECT_EQ(result.points, 0);
    EXPECT_NEAR(result.length, Vyr2PI * radius, 0.01 * radius);  // half round and back
  }
}

// The gap between them is no fault of the curve: it stays as simple as the arc of the tube beside which it runs.
TEST_F(SurfaceIntersection, ABallATouchSmallerThanItsRingTouchesItAlongHalfTheTube) {
  VyrSurface* const ring = Torus(VyrMathO, kZ, 9, 1.5);
  // The ball lies 0.001 closer to the axis than the tube and is smaller by 0.001, so it touches
  // the ring on the inner side. The gap grows as 0.001 (1 - cos t) from there and is 0.001 after a
  // quarter turn either way, which makes half a circle. The second centre puts the same contact at
  // another angle of the ring.
  for (const VyrMathPoint& centre : {VyrMathPoint(8.999, 0, 0), VyrMathPoint(0, 8.999, 0)}) {
    const Result result = Intersect(Sphere(centre, 1.499), ring, 1.01 * factory_->GetResolution());
    EXPECT_EQ(result.curves, 1);
    EXPECT_NEAR(result.length, VyrPI * 1.499, 0.01);
  }
}

// Both branches run past a saddle that lies within the resolution of the plane, where the surfaces hardly part. Or one
// branch leaves a sheet over its side and comes back.
TEST_F(SurfaceIntersection, FlatSurfacesMeetInTwoBranches) {
  // Over [-half, half] x [low, high].
  const auto makeGraph = [&](double half, double low, double high, const std::vector<double>& heights) {
    std::vector<VyrMathPoint> poles;
    for (const double height : heights) {
      // The number of poles so far is the index: its remainder by 3 is the column and its quotient
      // the row. Three evenly spaced poles at degree 2 make x and y equal to the parameters, so
      // the heights alone define the function.
      const int i = static_cast<int>(poles.size());
      poles.push_back({half * (i % 3 - 1), std::lerp(low, high, 0.5 * (i / 3)), height});
    }
    return Keep(factory_->CreateNurbsSurface(2, {-half, half}, {3, 3}, 2, {low, high}, {3, 3}, poles));
  };
  VyrSurface* const plane = Plane(VyrMathO, kZ);
  const struct {
    const char* what;
    VyrSurface* graph;
    // Both saddles vanish on x y = 0.05 and so have one length, though the second is five times as
    // flat. The third one vanishes on y = x² / 50 - 0.1, which is below the border y = 0 for |x| <
    // 2.24; this cuts the curve into two pieces.
    double length;
  } cases[] = {
      // z = x y / 100 - 0.0005
      {"a saddle", makeGraph(2, -2, 2, {0.0395, -0.0005, -0.0405, -0.0005, -0.0005, -0.0005, -0.0405, -0.0005, 0.0395}),
       7.2420},
      // z = x y / 500 - 0.0001
      {"a flat saddle",
       makeGraph(2, -2, 2, {0.0079, -0.0001, -0.0081, -0.0001, -0.0001, -0.0001, -0.0081, -0.0001, 0.0079}), 7.2420},
      // z = (y + 0.1 - x x / 50) / 20
      {"a dip below the side", makeGraph(5, 0, 4, {-0.02, 0.03, -0.02, 0.08, 0.13, 0.08, 0.18, 0.23, 0.18}), 5.5882},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    const Result result = Intersect(plane, it.graph);
    EXPECT_FALSE(result.same);
    EXPECT_EQ(result.curves, 2);
    EXPECT_NEAR(result.length, it.length, 1e-3);
  }
}

// A part of a turn has no seam, but its angles begin anywhere, and run the other way round on a mirrored surface.
TEST_F(SurfaceIntersection, PatchesOfPartialTurnsKeepTheirCuts) {
  constexpr double kDegree = VyrPI / 180;
  for (const auto& [from, to] :
       std::vector<std::pair<double, double>>{{0, 270}, {180, 270}, {300, 500}, {-400, -100}}) {
    SCOPED_TRACE(from);
    const double start = from * kDegree, end = to * kDegree;
    const VyrMathAxis axis;
    const struct {
      const char* what;
      VyrSurface* patch;
      VyrMathVector normal;
      // The radius of the expected arc. The tube from 1 to 4 meets z = 0 at its angle pi alone, so
      // the radius is 10 - 2 = 8. The torus turned from 1 to 2 meets x = 0 at a right angle, where
      // the cut goes round the tube.
      double radius;
    } cases[] = {
        {"cylinder", factory_->CreateCylinder(axis, 5, start, end, -9, 9), kZ, 5},
        {"cone", factory_->CreateCone(axis, 5, VyrPIBY4, start, end, -3, 3), kZ, 5},
        {"sphere", factory_->CreateSphere(axis, 5, start, end), kZ, 5},
        {"torus along", factory_->CreateTorus(axis, 10, 2, start, end, 1, 4), kZ, 8},
        {"torus across", factory_->CreateTorus(axis, 10, 2, 1, 2, start, end), kX, 2},
    };
    for (const auto& one : cases) {
      SCOPED_TRACE(one.what);
      // The mirror changes the sign of y, which reverses the sense of the angles. Both orders of
      // the arguments are tried as well, so that neither surface is favoured as the one that
      // leads.
      VyrTransfoManager mirror(VyrMathTransformation(VyrMath3x3Matrix(kX, -kY, kZ), {}), factory_);
      mirror.Add(one.patch);
      mirror.Run();
      auto* const mirrored = static_cast<VyrSurface*>(Keep(mirror.ReadImage(one.patch)));
      VyrSurface* const plane = Plane({}, one.normal);
      for (const Result& result : {Intersect(one.patch, plane), Intersect(plane, one.patch), Intersect(mirrored, plane),
                                   Intersect(plane, mirrored)}) {
        EXPECT_EQ(result.curves, 1);
        EXPECT_NEAR(result.length, one.radius * (end - start), 1e-3 * result.length);
      }
      Keep(one.patch);
    }
  }
}

// Tubes of flat sides, some with corners that turn by more than a right angle, and with their seam on an edge.
TEST_F(SurfaceIntersection, CutsGoOnRoundSharpCreases) {
  const std::vector<std::vector<VyrMathPoint>> profiles = {{{-4, -3, 0}, {4, -3, 0}, {4, 3, 0}, {-4, 3, 0}},
                                                           {{-4, -3, 0}, {5, -3, 0}, {-3, 1, 0}}};
  for (std::vector<VyrMathPoint> profile : profiles) {
    const int corners = static_cast<int>(profile.size());
    SCOPED_TRACE(corners);
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    double around = 0;
    for (int i = 0; i <= corners; ++i) {
      knots.Append(i);
      multiplicities.Append(i == 0 || i == corners ? 2 : 1);
      // The last round of the loop is there for the knots; the factor makes its length zero, since
      // side 0 has been counted already. The rectangle gives 8 + 6 + 8 + 6 = 28.
      around += profile[i % corners].DistanceTo(profile[(i + 1) % corners]) * (i < corners);
    }
    // The first corner is repeated to close the tube, one pole for each knot. The number of
    // corners has been taken before, so it doesn't change.
    profile.push_back(profile.front());
    std::vector<VyrMathPoint> poles = profile;
    for (const VyrMathPoint& corner : profile) poles.push_back(corner + kZ * 10);
    VyrSurface* const tube = Keep(factory_->CreateNurbsSurface(1, knots, multiplicities, 1, {0, 10}, {2, 2}, poles));
    const Result across = Intersect(tube, Plane({0, 0, 4}, kZ));
    EXPECT_EQ(across.curves, 1);
    EXPECT_NEAR(across.length, around, 0.02 * around);
    // Over these corners the slanted plane stays between the heights 2.9 and 5.1, so it doesn't
    // leave the tube at either end and still cuts one closed curve.
    EXPECT_EQ(Intersect(Plane({0, 0, 4}, {0.2, 0.1, 1}), tube).curves, 1);
  }
}

// Where the curvature of a spline jumps, the direction of a cut through its offset does.
TEST_F(SurfaceIntersection, CutsOfOffsetSplinesStayOnThem) {
  std::vector<VyrMathPoint> poles;
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 4; ++i) poles.push_back({10.0 * i, 10.0 * j, (i + 2 * j) % 3 * 3.0});
  }
  VyrSurface* const spline =
      Keep(factory_->CreateNurbsSurface(2, {0, 15, 30}, {3, 1, 3}, 2, {0, 15, 30}, {3, 1, 3}, poles));
  EXPECT_EQ(Intersect(Keep(factory_->CreateOffsetSurface(spline, 1)), Plane({15, 15, 0}, {1, 2, 0.3})).curves, 1);
}

// A wall hardly reaches over the border of a sheet: the cut leaves the sheet again before it has run as far as the
// sheet is looked at in one piece.
TEST_F(SurfaceIntersection, ABowThatDipsIntoASheetIsFoundHoweverShortItIs) {
  constexpr double kLength = 400, kWidth = 150;
  std::vector<VyrMathPoint> poles;
  // The poles are evenly spaced in one plane, so the sheet is flat, but it comes as a bicubic and
  // isn't known as a plane beforehand.
  for (int i = 0; i < 16; ++i) poles.push_back({kLength / 3 * (i % 4), kWidth / 3 * (i / 4), 0});
  VyrSurface* const sheet = Keep(factory_->CreateNurbsSurface(3, {0, 1}, {4, 4}, 3, {0, 1}, {4, 4}, poles));
  for (const double radius : {16, 40}) {
    for (const double depth : {0.002, 0.005, 0.02}) {
      for (const double x : {92, 148, 264}) {
        SCOPED_TRACE(testing::Message() << radius << ", " << depth << ", " << x);
        // The lowest place of the cylinder lies at the given depth inside the border y = 150. In z
        // it reaches from -400 to 800, so its ends stay far from the sheet.
        const VyrMathAxis axis({x, kWidth + radius - depth, -kLength}, kX, kY, kZ);
        const Result found = Intersect(sheet, Keep(factory_->CreateCylinder(axis, radius, 0, Vyr2PI, 0, 3 * kLength)));
        EXPECT_EQ(found.curves, 1);
        // The part of the circle below the border spans twice acos((radius - depth) / radius). For
        // the radius 16 and the depth 0.002 that is 2 * 16 * 0.0158 = 0.506, on a sheet 400 long.
        EXPECT_NEAR(found.length, 2 * radius * std::acos(1 - depth / radius), 1e-4);
      }
    }
  }
}

// Swept surfaces share their lines and circles with what is swept the same way.
TEST_F(SurfaceIntersection, SweptSurfacesMeetInLinesAndCirclesToo) {
  // Its highest place is at three quarters of the inner poles, 0.75 * 9 = 6.75. A plane at that
  // height touches the wall in one line, and one at 4 cuts it in two.
  VyrCurve* const bow =
      Keep(factory_->CreateNurbsCurve(3, {0, 20}, {4, 4}, {{-8, 0, 0}, {-3, 9, 0}, {3, 9, 0}, {8, 0, 0}}));
  VyrCurve* const vase =
      Keep(factory_->CreateNurbsCurve(3, {0, 20}, {4, 4}, {{4, 0, -9}, {9, 0, -3}, {2, 0, 3}, {5, 0, 9}}));
  VyrSurface* const wall = Keep(factory_->CreateExtrusionSurface(bow, kZ, -10, 10));
  VyrSurface* const turned = Keep(factory_->CreateRevolutionSurface(vase, VyrMathAxis(), 0, Vyr2PI));
  // Half a circle swept in its own plane: it ends along the way, where the surface has no normal.
  VyrSurface* const pressed = Keep(factory_->CreateExtrusionSurface(
      Keep(factory_->CreateCircle(VyrMathPlane(VyrMathPoint(), kX, kY), 10, -VyrPIBY2, VyrPIBY2)), kX, 0, 3));
  struct {
    const char* what;
    VyrSurface *a, *b;
    // Lines and circles are compared even where none is expected, so a general cut that is passed
    // off as one of them fails too.
    int curves, lines, circles;
  } const cases[] = {
      {"plane across wall", Plane({0, 0, 2}, kZ), wall, 1, 0, 0},
      {"plane along wall", Plane({0, 4, 0}, kY), wall, 2, 2, 0},
      {"plane touching wall", Plane({0, 6.75, 0}, kY), wall, 1, 1, 0},
      {"plane touching the end of a pressed wall", Plane({0, 10, 0}, kY), pressed, 1, 1, 0},
      {"cylinder along wall", Cylinder({0, 0, 0}, kZ, 6.9), wall, 2, 2, 0},
      {"cylinder through wall", Cylinder({0, 0, 0}, kY, 3), wall, 1, 0, 0},
      {"walls",
       Keep(factory_->CreateExtrusionSurface(
           Keep(factory_->CreateNurbsCurve(3, {0, 20}, {4, 4}, {{-8, 8, 0}, {-3, 0, 0}, {3, 0, 0}, {8, 8, 0}})), kZ, -5,
           5)),
       wall, 2, 2, 0},
      {"plane across vase", Plane({0, 0, 2}, kZ), turned, 1, 0, 1},
      {"slanted plane and vase", Plane({0, 0, 0}, {0.1, 0, 1}), turned, 1, 0, 0},
      {"cylinder in vase", Cylinder({}, kZ, 5.2), turned, 2, 0, 2},
      {"sphere in vase", Sphere({}, 6), turned, 2, 0, 2},
      {"cylinder through vase", Cylinder({}, kX, 2), turned, 2, 0, 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const Result result = Intersect(one.a, one.b);
    EXPECT_FALSE(result.same);
    EXPECT_EQ(result.curves, one.curves);
    EXPECT_EQ(result.lines, one.lines);
    EXPECT_EQ(result.circles, one.circles);
    EXPECT_EQ(result.points, 0);
  }
}

// Seen along a wall, its profile crosses the plane steeply in one place and touches it in another.
TEST_F(SurfaceIntersection, AWallIsCutWhereItCrossesAPlaneThatItAlsoTouches) {
  // Its height is 10 t (1 - t)^2 (1 + 1.5 t) at x = 10 t.
  VyrCurve* const profile = Keep(factory_->CreateNurbsCurve(
      4, {0, 1}, {5, 5},
      {{-2, -2.016, 0}, {1.5, 1.176, 0}, {5, 7.830666666666667, 0}, {8.5, -4.004, 0}, {12, 1.344, 0}}));
  VyrSurface* const wall = Keep(factory_->CreateExtrusionSurface(profile, kZ, -10, 10));
  // At x = 0 the profile crosses with a slope of 1, and at x = 10 the double root (1 - t)² makes
  // it touch. The remaining factor is positive over the profile, from x = -2 to 12, so two lines
  // are all there is.
  EXPECT_EQ(Intersect(wall, Plane({0, 0, 0}, kY)).lines, 2);
}

// It rises by half the resolution and comes back, before it leaves the plane for good.
TEST_F(SurfaceIntersection, AWallThatBeginsInAPlaneIsCutThereToo) {
  const VyrMathPoint origin(3.3, 7.1, 0);
  for (const double turn : {0.0, 0.3, 0.7, 1.0, 1.3, 1.9, 2.6}) {
    const VyrMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0);
    // The distance from the plane is 0.02 t - 0.2 t² while the way along it is 100 t. It rises to
    // 0.0005 at t = 0.05 and is back at zero at t = 0.1. The lines are thus at the start and 10
    // further on, with hardly any room between them.
    VyrCurve* const profile = Keep(factory_->CreateNurbsCurve(
        2, {0, 1}, {3, 3}, {origin, origin + x * 50 + y * 0.01, origin + x * 100 - y * 0.18}));
    VyrSurface* const wall = Keep(factory_->CreateExtrusionSurface(profile, kZ, -10, 10));
    // The plane is given by a point 1.7 further along itself, which leaves it in place but gives
    // it another origin than the profile.
    EXPECT_EQ(Intersect(wall, Plane(origin + x * 1.7, y)).lines, 2) << turn;
  }
}

TEST_F(SurfaceIntersection, SurfacesThatCoincideOverAnAreaSaySo) {
  VyrNurbsSurface* const waves = Keep(MakeWavySurface(*factory_));
  VyrNurbsSurface* const flat = Keep(MakeWavySurface(*factory_, 4, 100, 0));
  const VyrMathAxis shifted({0, 0, 7}, kY, -kX, kZ);
  // The second argument slides the trough along its own rulings, by that share of its length. The
  // surface in space is the same, and two of them overlap over the rest: 0.7 of the length for
  // 0.3, and for 0.95 a strip about 20 long and 200 wide.
  const auto makeTrough = [&](double wide, double slide) -> VyrSurface* {
    const VyrMathVector along(30, 400, 20);
    std::vector<VyrMathPoint> poles;
    for (const double share : {slide, slide + 1}) {
      for (const double x : {-wide, 0.0, wide}) poles.push_back(VyrMathPoint(x, 0, x == 0 ? 0 : wide) + along * share);
    }
    return Keep(factory_->CreateNurbsSurface(2, {0, 3 * wide}, {3, 3}, 1, {0, along.Norm()}, {2, 2}, poles));
  };
  // Some pairs are the same surface in other parameters, others are a little off. The ball that is
  // moved by 0.00036 and larger by 0.0001 departs by no more than 0.00046 and still has to count
  // as the same.
  const std::pair<VyrSurface*, VyrSurface*> cases[] = {
      {Plane({}, kZ), Plane({5, 5, 0}, -kZ)},
      {Cylinder({}, kZ, 5), Keep(factory_->CreateCylinder(shifted, 5, 1, 3, 0, 9))},
      {Sphere({}, 5), Sphere({}, 5, kX)},
      {Sphere({}, 5), Sphere({0.0003, 0, 0.0002}, 5.0001)},
      {Torus({}, kZ, 10, 3), Torus({0.0003, 0.0002, 0}, kZ, 10, 3)},
      {Cone({}, kZ), Cone({0.0003, 0.0002, 0}, {1e-5, 0, 1}, 12)},
      {waves, waves},
      {waves, Keep(MakeWavySurface(*factory_))},
      {Plane({}, kZ), flat},
      {makeTrough(5, 0), makeTrough(5, 0.3)},
      {makeTrough(100, 0), makeTrough(100, 0.95)},  // a narrow strip of both
  };
  for (const auto& [a, b] : cases) {
    const Result result = Intersect(a, b);
    EXPECT_TRUE(result.same);
    // Where they coincide, no border of the common area is given out as a curve.
    EXPECT_EQ(result.curves, 0);
  }
}

}  // namespace
