/*
 * Projects curves onto surfaces, or lays them down where they already lie on them, and checks the
 * images against closed formulas. The fixture builds sources and supports, and its projection
 * helper yields an operator whose images are stepped through with NextCurve. For the image at
 * hand, a test can then ask for the p-curve, the stretch of source parameters, the map between the
 * two, or the distance. Operators of basic skill are read directly, while those made with another
 * skill get their mode or tolerance first and are then run. Expected counts and lengths follow
 * from the chosen coordinates.
 */
#include <gtest/gtest.h>

#include <memory>
#include <utility>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrLayDownCrvSur.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// Each shape goes through Keep as soon as the factory returns it, so a test can build shapes
// inside a table or an argument without tracking them.
class CurveOnSurface : public FactoryTest {
protected:
  // With no angles given this is the full circle. A part of it takes start and end in radians,
  // even though the limits of the finished curve are measured in length.
  VyrCurve* Circle(const VyrMathPoint& centre, const VyrMathVector& normal, double radius, double start = 0,
                   double end = Vyr2PI) {
    return Keep(factory_->CreateCircle(VyrMathPlane(centre, normal), radius, start, end));
  }
  VyrSurface* Plane(const VyrMathPoint& origin, const VyrMathVector& normal) {
    return Keep(factory_->CreatePlane(VyrMathPlane(origin, normal)));
  }
  // The axis is the default one and the wall makes a full turn, so it has a seam. It reaches from
  // -half to half along z, and a source beyond that height has no place on it.
  VyrSurface* Cylinder(double radius, double half = 20) {
    return Keep(factory_->CreateCylinder(VyrMathAxis(), radius, 0, Vyr2PI, -half, half));
  }
  // Without a direction the source is projected along the surface normals. The whole curve and the
  // whole surface take part; tests that need narrower surface limits create the operator
  // themselves.
  std::unique_ptr<VyrProjectionCrvSur> Project(VyrCurve* curve, VyrSurface* surface,
                                               const VyrMathDirection* direction = nullptr) {
    return std::unique_ptr<VyrProjectionCrvSur>(VyrCreateProjection(
        factory_, nullptr, curve, curve->GetLimits(), surface, surface->GetLimits(), direction, VyrSkillBasic));
  }
};

// The image point of each source point is where closed formulas put it.
TEST_F(CurveOnSurface, ImagesLieWhereTheShapesTell) {
  // aslant moves 0.3 in x for each unit it descends, so a point at height z lands on the plane z =
  // 0 at x + 0.3 * z, which is the formula used in the table below.
  const VyrMathDirection down(0, 0, -1), along(1, 0, 0), aslant(0.3, 0, -1);
  VyrSurface* const wavy = Keep(MakeWavySurface(*factory_));
  // The cylinder rows count two images each. A line at (3, 4) is 5 from the axis and has a foot on
  // the near and on the far side of radius 10; a line at y = 3 sent along x meets radius 5 at x =
  // -4 and x = 4.
  struct {
    const char* what;
    VyrCurve* curve;
    VyrSurface* surface;
    const VyrMathDirection* direction;
    int images, typeId;
    // Left empty where no formula is at hand. The check then falls back on the direction, and with
    // neither of them only the counts, the type and the start of the map are tested.
    std::function<VyrMathPoint(const VyrMathPoint&)> image;
  } const cases[] = {
      {"line on plane", Keep(factory_->CreateLine(VyrMathPoint(1, 2, 3), VyrMathPoint(5, 6, 9))), Plane({}, kZ),
       nullptr, 1, 0x3740004, [](const VyrMathPoint& p) { return VyrMathPoint(p.GetX(), p.GetY(), 0); }},
      {"circle on plane", Circle({1, 2, 3}, kZ, 4), Plane({}, kZ), nullptr, 1, 0x3710004,
       [](const VyrMathPoint& p) { return VyrMathPoint(p.GetX(), p.GetY(), 0); }},
      {"circle on the back of a plane", Circle({1, 2, 3}, kZ, 4, 1, 3), Plane({}, -kZ), nullptr, 1, 0x3710004,
       [](const VyrMathPoint& p) { return VyrMathPoint(p.GetX(), p.GetY(), 0); }},
      {"ellipse on plane", Circle({1, 2, 3}, {1, 0, 1}, 4), Plane({}, kZ), nullptr, 1, 0x3770004,
       [](const VyrMathPoint& p) { return VyrMathPoint(p.GetX(), p.GetY(), 0); }},
      {"circle aslant on plane", Circle({1, 2, 3}, {1, 0, 1}, 4), Plane({}, kZ), &aslant, 1, 0x3770004,
       [](const VyrMathPoint& p) { return VyrMathPoint(p.GetX() + 0.3 * p.GetZ(), p.GetY(), 0); }},
      {"line beside cylinder", Keep(factory_->CreateLine(VyrMathPoint(3, 4, -5), VyrMathPoint(3, 4, 5))), Cylinder(10),
       nullptr, 2, 0x3740004, nullptr},
      {"line through cylinder", Keep(factory_->CreateLine(VyrMathPoint(0, 3, 0), VyrMathPoint(0, 3, 5))), Cylinder(5),
       &along, 2, 0x3740004, nullptr},
      {"line over waves", Keep(factory_->CreateLine(VyrMathPoint(10, 10, 30), VyrMathPoint(80, 60, 40))), wavy, &down,
       1, 0x3740004, nullptr},
      {"line leaving waves", Keep(factory_->CreateLine(VyrMathPoint(-10, 50, 30), VyrMathPoint(50, 50, 30))), wavy,
       &down, 1, 0x3740004, nullptr},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const auto projection = Project(one.curve, one.surface, one.direction);
    EXPECT_EQ(projection->GetNumberOfCurves(), one.images);
    EXPECT_EQ(projection->GetNumberOfPoints(), 0);
    // Iteration starts before the first image, so NextCurve has to succeed once before GetPCurve
    // or GetCurveMap refer to anything.
    projection->BeginningCurve();
    while (projection->NextCurve()) {
      VyrPCurve* const made = Keep(projection->GetPCurve());
      ASSERT_NE(made, nullptr);
      EXPECT_TRUE(made->IsATypeOf(one.typeId)) << made->GetTypeName();
      const VyrMathSetOfPointsND& map = *projection->GetCurveMap();
      // Each map point pairs a source parameter at index 0 with a p-curve parameter at index 1.
      // The first pair must sit at the low end of the p-curve, or the two would be shifted against
      // each other.
      EXPECT_NEAR(map.GetPoint(0)[1], made->GetLimits().GetLow().GetParam(), 1e-9);
      for (int i = 0; i < map.GetNumberOfPoints(); ++i) {
        const VyrMathPoint from = one.curve->EvalPoint({map.GetPoint(i)[0], one.curve});
        const VyrMathPoint to = made->EvalPoint({map.GetPoint(i)[1], made});
        // With a direction but no formula, the way from source to image must be parallel to the
        // direction. The cross product is then zero, whichever way along the direction the image
        // lies.
        const double off = one.image       ? to.DistanceTo(one.image(from))
                           : one.direction ? ((to - from) ^ *one.direction).Norm()
                                           : 0;
        EXPECT_LT(off, 1e-6);
      }
    }
  }
}

// An eighth of a sphere, closed in a point, takes up what lies over it and nothing else, also round that point.
TEST_F(CurveOnSurface, PolesHideNoImage) {
  // Projection along the normals of a sphere about the origin keeps the signs of x and y. A circle
  // point high above therefore has its foot on the octant exactly when both are at least zero.
  VyrSurface* const octant = Keep(MakeRationalOctant(*factory_, 30));
  // The centres move the circle of radius 4 from running round the pole to lying wholly over the
  // octant, so the image is sometimes cut and sometimes complete.
  for (const double x : {-2.0, 0.0, 0.5, 4.0, 6.0, 10.0}) {
    for (const double y : {0.25, 10.0}) {
      SCOPED_TRACE(testing::Message() << x << " " << y);
      VyrCurve* const circle = Circle({x, y, 33}, {0.3, -0.1, 1}, 4);
      const VyrCrvLimits whole = circle->GetLimits();
      // The expected share is counted rather than derived. One sample is 1 / 2000 = 0.0005 of the
      // circle, so the bound of 0.002 below leaves room for four of them.
      constexpr int kSamples = 2000;
      int above = 0;
      for (int i = 0; i < kSamples; ++i) {
        VyrCrvParam at;
        at.SetParam(double(i) / kSamples, whole);
        const VyrMathPoint p = circle->EvalPoint(at);
        above += p.GetX() >= 0 && p.GetY() >= 0;
      }
      const auto projection = Project(circle, octant);
      // The lengths of all pieces are added up because the image may be split, for instance at the
      // start of the circle. Only the total share matters, not the number of pieces.
      double length = 0;
      while (projection->NextCurve()) {
        VyrCrvParam start, end;
        // Index 1 asks for the stretch on the source curve, which is what the sampled share refers
        // to.
        projection->GetCurveParams(1, start, end);
        length += end.GetParam() - start.GetParam();
      }
      EXPECT_NEAR(length / (whole.GetHigh().GetParam() - whole.GetLow().GetParam()), double(above) / kSamples, 0.002);
    }
  }
  // From there a line comes down whole, too.
  const VyrMathDirection down(0, 0, -1);
  // It starts straight above the pole and then stays over the octant, as x and y only grow from
  // zero.
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 48), VyrMathPoint(5, 8, 63)));
  const auto projection = Project(line, octant, &down);
  ASSERT_TRUE(projection->NextCurve());
  VyrCrvParam start, end;
  projection->GetCurveParams(1, start, end);
  // Nothing may be lost at the pole, so the stretch has the full length of the line, the root of
  // 25 + 64 + 225 = 314, about 17.72.
  EXPECT_NEAR(end.GetParam() - start.GetParam(), VyrMathVector(5, 8, 15).Norm(), 1e-6);
}

// Stretches of a curve on a surface, and how far the p-curve is off.
TEST_F(CurveOnSurface, LaysDownWhatLiesOnTheSurface) {
  VyrNurbsSurface* const wavy = Keep(MakeWavySurface(*factory_));
  VyrCurve* const border = Keep(factory_->CreateIsoparametric(wavy, 2, {0, 0, wavy}));
  VyrCurve* const slanted = Keep(factory_->CreatePLine(wavy, {5, 10, wavy}, {95, 70, wavy}));
  // A second surface of the same shape. The border and the slanted p-curve belong to the first
  // one, so their place on this one has to be found from the geometry.
  VyrSurface* const copy = Keep(MakeWavySurface(*factory_));
  VyrSurface* const plane = Plane({}, kZ);
  // Some rows rest on small numbers. Tilting the circle by 0.01 brings it at most about 0.00025
  // inside the cylinder, within 0.001. A ruling on the seam, and a small circle of the torus on
  // its seam, have an image on either side of it. A ruling up to z = 25 leaves the cylinder at 20
  // and yields none. On the sphere, 3 and 4 make up the radius 5.
  struct {
    const char* what;
    VyrCurve* curve;
    VyrSurface* surface;
    double tolerance;
    int images;
  } const cases[] = {
      {"circle round cylinder", Circle({0, 0, 3}, kZ, 5), Cylinder(5), 0.001, 1},
      {"circle on a slant round cylinder", Circle({0, 0, 3}, {0.01, 0, 1}, 5), Cylinder(5), 0.001, 1},
      {"ruling on the seam", Keep(factory_->CreateLine(VyrMathPoint(5, 0, -5), VyrMathPoint(5, 0, 5))), Cylinder(5),
       0.001, 2},
      {"ruling reaching beyond", Keep(factory_->CreateLine(VyrMathPoint(0, 5, -5), VyrMathPoint(0, 5, 25))),
       Cylinder(5), 0.001, 0},
      {"border of waves", border, copy, 0.001, 1},
      {"curve on waves", slanted, copy, 0.001, 1},
      {"curve off by more than the tolerance", Circle({0, 0, 3}, kZ, 5.002), Cylinder(5), 0.001, 0},
      {"curve off by less than the tolerance", Circle({0, 0, 3}, kZ, 5.002), Cylinder(5), 0.01, 1},
      {"curve through plane", Keep(factory_->CreateLine(VyrMathPoint(0, 0, -5), VyrMathPoint(5, 0, 5))), plane, 0.001,
       0},
      {"circle on sphere", Circle({0, 3, 0}, kY, 4), Keep(factory_->CreateSphere(VyrMathAxis(), 5)), 0.001, 1},
      {"circle round torus", Circle({10, 0, 0}, kY, 2),
       Keep(factory_->CreateTorus(VyrMathAxis(), 10, 2, 0, Vyr2PI, 0, Vyr2PI)), 0.001, 2},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    // Unlike the basic projections above, this operator is given its tolerance and then run before
    // any result is read.
    const std::unique_ptr<VyrLayDownCrvSur> layDown(VyrCreateLayDownCrvSur(
        factory_, nullptr, one.curve, one.curve->GetLimits(), one.surface, one.surface->GetLimits(), VyrSkillAdvanced));
    layDown->SetTolerance(one.tolerance);
    layDown->Run();
    EXPECT_EQ(layDown->GetNumberOfCurves(), one.images);
    layDown->BeginningCurve();
    while (layDown->NextCurve()) {
      VyrPCurve* const made = Keep(layDown->GetPCurve());
      ASSERT_NE(made, nullptr);
      // The distance is measured for the whole p-curve, so an image that was accepted must keep to
      // the tolerance throughout and not just at its ends.
      EXPECT_LT(layDown->GetDistanceOf(made, made->GetLimits()), one.tolerance);
    }
  }
}

TEST_F(CurveOnSurface, HasAnImageOnTheVeryBorder) {
  const VyrMathDirection down(0, 0, -1);
  VyrSurface* const waves = Keep(MakeWavySurface(*factory_));
  // Both lines run straight above a border, where rounding could place every foot just outside the
  // surface and leave no image at all.
  for (const double y : {0.0, 100.0}) {
    VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(1, y, 50), VyrMathPoint(99, y, 50)));
    const std::unique_ptr<VyrProjectionCrvSur> projection = Project(line, waves, &down);
    EXPECT_EQ(projection->GetNumberOfCurves(), 1);
    projection->BeginningCurve();
    while (projection->NextCurve()) Keep(projection->GetPCurve());
  }
}

// From source to image, not to the nearest place of the other curve. What is exactly as far away as the bound counts.
TEST_F(CurveOnSurface, TellsHowFarTheCurveHasGone) {
  // Going down along it by a height h covers h * sqrt(2). From the end (8, 0, 8) to its image (16,
  // 0, 0) that is about 11.31, whereas the nearest place of the image curve is only 8 away.
  const VyrMathDirection aslant(1, 0, -1);
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 2), VyrMathPoint(8, 0, 8)));
  VyrCurve* const level = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 5), VyrMathPoint(8, 3, 5)));
  const struct {
    VyrCurve* curve;
    const VyrMathDirection* direction;
    // The level line is 5 above the plane everywhere and must survive a bound of 5. A bound of 6
    // cuts the rising line where 2 + 6 * s = 6, two thirds of the way along.
    double distance;  // of the end, or the bound that cuts the image off
  } cases[] = {{line, nullptr, 8}, {line, &aslant, 8 * std::sqrt(2)}, {level, nullptr, 5}, {line, nullptr, 6}};
  for (const auto& one : cases) {
    const std::unique_ptr<VyrProjectionCrvSur> projection = Project(one.curve, Plane({}, kZ), one.direction);
    projection->SetMaxDistance(one.distance);
    projection->BeginningCurve();
    ASSERT_TRUE(projection->NextCurve());
    VyrPCurve* const image = Keep(projection->GetPCurve());
    // Holds for both kinds of row: the end of an uncut image is exactly as far away as the bound,
    // and a cut image stops where the bound is reached.
    EXPECT_NEAR(projection->GetDistanceOf(image, image->GetLimits()), one.distance, 1e-3);
  }
}

// On walls that hardly leave the direction, and on the far side of what is round where the bound ends beside its
// middle.
TEST_F(CurveOnSurface, HasAnImageOfAShortPart) {
  constexpr double kBeside = 0.01, kBehind = 0.05;
  // A point x along the line is sqrt(x * x + kBeside * kBeside) from the axis, and the far wall is
  // 5 further. With the bound 5.06 that root may be 0.06, so x reaches 0.0592 to either side and
  // the part is 0.1183 long.
  const double part = 2 * std::sqrt(kBehind * (kBehind + 2 * kBeside)), bound = 5 + kBeside + kBehind;
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(-8, kBeside, 20), VyrMathPoint(20, kBeside, 20)));
  const VyrMathDirection straight(0, 0, -1), down(5e-4, 0, -1), leaning(0.03, 0, -1);
  VyrPlane* const wall = Keep(factory_->CreatePlane(VyrMathPlane({1, 0, 0}, kY, kZ)));
  // The wall stands at x = 1 and spans heights 0 to 10, so from z = 20 the way down to it is
  // between 10 and 20.
  wall->SetLimits({{-5, 0, wall}, {5, 10, wall}});
  // Only the line in its middle is upright.
  VyrSurface* const blade = Keep(factory_->CreateNurbsSurface(
      1, {0, 1}, {2, 2}, 1, {0, 1}, {2, 2}, {{0.4, -3, 0}, {-0.4, 1, 0}, {-0.4, -3, 5}, {0.4, 1, 5}}));
  const VyrMathAxis middle({0, 0, 20}, kX, kY, kZ);
  // On the wall, down shifts x by 5e-4 * 10 = 0.005 between its upper and lower edge. Leaning is
  // cut by 14 at a drop of 13.994, which leaves 0.03 * 3.994 = 0.1198. The blade at y = 0.01
  // reaches from x = -0.202 to 0.202. The cylinder is 60 high and is hit both up and down the
  // direction, giving 5e-4 * 60 = 0.03.
  const struct {
    VyrSurface* surface;
    const VyrMathDirection* direction;
    double bound;
    int images;
    double part;
  } cases[] = {{wall, &down, VyrMathInfinite, 1, 0.005},
               {wall, &leaning, 14, 1, 0.1198},
               {blade, &straight, VyrMathInfinite, 1, 0.404},
               {Cylinder(5, 30), &down, VyrMathInfinite, 2, 0.03},
               {Cylinder(5, 30), nullptr, bound, 2, part},
               {Keep(factory_->CreateSphere(middle, 5)), nullptr, bound, 2, part}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.surface->GetTypeName());
    const std::unique_ptr<VyrProjectionCrvSur> projection = Project(line, one.surface, one.direction);
    projection->SetMaxDistance(one.bound);
    EXPECT_EQ(projection->GetNumberOfCurves(), one.images);
    // With the bound on the cylinder and the sphere, the image on the near side is far longer. The
    // shortest stretch is the one the table describes.
    double shortest = VyrMathInfinite;
    for (projection->BeginningCurve(); projection->NextCurve();) {
      VyrCrvParam from, to;
      projection->GetCurveParams(1, from, to);
      shortest = std::min(shortest, to.GetParam() - from.GetParam());
    }
    EXPECT_NEAR(shortest, one.part, 1e-4);
  }
}

// A quarter of a circle that comes straight towards the cylinder at both ends, where its foot stands still.
TEST_F(CurveOnSurface, AnArcMayEndSquareToTheSurface) {
  // The arc runs from (0, -5) to (-5, 0), both on the cylinder, and moves along the radius there.
  // The small shifts put the ends just off the cylinder, to one side and to the other.
  for (const double beside : {0.0, 0.0004, -0.0004}) {
    VyrCurve* const arc = Keep(factory_->CreateCircle(VyrMathPlane({-5, -5 + beside, 0}, kX, kY), 5, 0, VyrPIBY2));
    const std::unique_ptr<VyrProjectionCrvSur> projection = Project(arc, Cylinder(5));
    EXPECT_EQ(projection->GetNumberOfCurves(), 2);  // one on each side
    projection->BeginningCurve();
    while (projection->NextCurve()) {
      Keep(projection->GetPCurve());
      VyrCrvParam from, to;
      projection->GetCurveParams(1, from, to);
      // Where the foot stands still the image hardly advances, so its end may be found slightly
      // early. A tenth along the source is allowed for that.
      EXPECT_NEAR(from.GetParam(), arc->GetLimits().GetLow().GetParam(), 0.1) << beside;
      EXPECT_NEAR(to.GetParam(), arc->GetLimits().GetHigh().GetParam(), 0.1) << beside;
    }
  }
}

// Beside an edge that it crosses at a flat angle, each face would else have the crossing elsewhere.
TEST_F(CurveOnSurface, ALineIsNotTurnedByTheLimitsThatCutIt) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 5), VyrMathPoint(20, 20, 5)));
  // The diagonal enters at x = 3 and leaves at x = 10, well before y reaches 17, so the image
  // should run from (3, 3) to (10, 10).
  const VyrSurLimits part({3, 0, plane}, {10, 17, plane});
  const std::unique_ptr<VyrProjectionCrvSur> projection(
      VyrCreateProjection(factory_, nullptr, line, line->GetLimits(), plane, part, nullptr, VyrSkillBasic));
  projection->BeginningCurve();
  ASSERT_TRUE(projection->NextCurve());
  VyrPCurve* const image = Keep(projection->GetPCurve());
  for (const VyrCrvParam& end : {image->GetLimits().GetLow(), image->GetLimits().GetHigh()}) {
    // Far tighter than any fitting tolerance: the ends must be on the diagonal itself, not merely
    // close to it.
    EXPECT_NEAR(image->EvalPoint(end).GetX(), image->EvalPoint(end).GetY(), 1e-12);
  }
}

// The image ends exactly at the limits, however narrow the tolerance is beside them.
TEST_F(CurveOnSurface, LaysDownAsFarAsTheLimitsReach) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 5, 0), VyrMathPoint(20, 5, 0)));
  const VyrSurLimits part({3, 0, plane}, {10, 10, plane});
  const std::unique_ptr<VyrProjectionCrvSur> projection(
      VyrCreateProjection(factory_, nullptr, line, line->GetLimits(), plane, part, nullptr));
  // Mode and tolerance have to be set before Run, which computes the images with them.
  projection->SetLayDownMode(1);
  projection->SetTolerance(0.001);
  projection->Run();
  projection->BeginningCurve();
  ASSERT_TRUE(projection->NextCurve());
  VyrPCurve* const image = Keep(projection->GetPCurve());
  // An end may not use up the tolerance of 0.001 along the line. The limits at 3 and 10 are met a
  // thousand times more closely.
  EXPECT_NEAR(image->EvalPoint(image->GetLimits().GetLow()).GetX(), 3, 1e-6);
  EXPECT_NEAR(image->EvalPoint(image->GetLimits().GetHigh()).GetX(), 10, 1e-6);
}

// It ends there, and does not pass.
TEST_F(CurveOnSurface, LaysDownAShortLineThatEndsJustAtTheTolerance) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  // It is only 0.005 long and passes the height 0.001 after 7 / 13 of its way, at about x =
  // 0.0027. The part before that must still be found.
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0.000993), VyrMathPoint(0.005, 0, 0.001006)));
  const std::unique_ptr<VyrProjectionCrvSur> projection(
      VyrCreateProjection(factory_, nullptr, line, line->GetLimits(), plane, plane->GetLimits(), nullptr));
  projection->SetLayDownMode(1);
  projection->SetTolerance(0.001);
  projection->Run();
  projection->BeginningCurve();
  EXPECT_TRUE(projection->NextCurve());
}

// It comes nearest where it crosses the limits, and does not leave the surface there.
TEST_F(CurveOnSurface, LaysDownALineJustAtTheToleranceAsFarAsTheLimitsReach) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  const VyrSurLimits part({3, 0, plane}, {10, 10, plane});
  const VyrMathPoint above(5, 5, 0.00999), beside(20, 5, 0.00996);
  // The line leaves the limits at x = 10, a third of the way from above to beside, at height
  // 0.00998. Both directions are tried, since the cut is the end of the image in one and its start
  // in the other.
  for (const auto& [from, to] : {std::pair(above, beside), std::pair(beside, above)}) {
    VyrCurve* const line = Keep(factory_->CreateLine(from, to));
    const std::unique_ptr<VyrProjectionCrvSur> projection(
        VyrCreateProjection(factory_, nullptr, line, line->GetLimits(), plane, part, nullptr));
    projection->SetLayDownMode(1);
    projection->SetTolerance(0.01);
    projection->Run();
    projection->BeginningCurve();
    ASSERT_TRUE(projection->NextCurve()) << "from " << from.GetX();
    VyrPCurve* const image = Keep(projection->GetPCurve());
    // From x = 5 to the limit at x = 10 in either direction, although the line is within the
    // tolerance beyond it too.
    EXPECT_NEAR(
        image->EvalPoint(image->GetLimits().GetLow()).DistanceTo(image->EvalPoint(image->GetLimits().GetHigh())), 5,
        1e-6);
  }
}

}  // namespace
