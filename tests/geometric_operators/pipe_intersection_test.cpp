#include <gtest/gtest.h>
#include <chrono>
#include <memory>

#include "SurfaceIntersectionTest.h"
#include "SurfaceSamples.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrLine.h"
#include "VyrPlane.h"
#include "VyrTorus.h"

namespace {

// Pipes of one size cross in two places. The middle of the limits, where they are parted first, lies just beside one.
TEST_F(SurfaceIntersection, PipesOfOneSizeCrossWhereverTheirLimitsLie) {
  VyrSurface* const along = Keep(factory_->CreateCylinder(VyrMathAxis({}, kX, -kZ, kY), 2, 0, Vyr2PI, -30, 30));
  VyrSurface* const across = Keep(factory_->CreateCylinder(VyrMathAxis({}, kY, kZ, kX), 2, 0, Vyr2PI, -30, 30));
  for (const double aside : {0.0, 1e-8, 5e-7, 2e-6, 1e-4}) {
    SCOPED_TRACE(aside);
    VyrIntersectionSurSurGen section(factory_, nullptr, along, across);
    const double quarter = VyrPI, half = 3.5;  // in lengths, as these surfaces are measured
    section.HoldDomain({{quarter - half, -10 - aside, along}, {quarter + half, 10 - aside, along}},
                       {{3 * quarter - half, -30, across}, {3 * quarter + half, 30, across}});
    section.Run();
    EXPECT_EQ(section.GetNumberOfCurves(), 4);
  }
}

// The branches pass each other where they should cross, and two of them end at a limit soon after.
TEST_F(SurfaceIntersection, PipesOfOneSizeCrossThoughTheirAxesHardlyMissEachOther) {
  const double radius = 16, quarter = VyrPIBY2 * radius;
  VyrSurface* const along = Keep(factory_->CreateCylinder(VyrMathAxis({}, kX, kY, kZ), radius, 0, Vyr2PI, -20, 20));
  for (const double aside : {0.0, 1e-6, 1e-5, 1.9e-5}) {
    SCOPED_TRACE(aside);
    VyrSurface* const across = Cylinder({0, aside, 0}, kX, radius);
    VyrIntersectionSurSurGen section(factory_, nullptr, along, across);
    section.HoldDomain({{quarter - 0.3, -20, along}, {quarter + 10, 20, along}}, {});
    section.Run();
    EXPECT_EQ(section.GetNumberOfCurves(), 4);
  }
}

// It dips into the pipe by a hair's breadth, more on one end than on the other, and may come out again on the way.
TEST_F(SurfaceIntersection, APlaneAllButAlongAPipeCutsItOnBothSidesOfItsLowestLine) {
  const struct {
    double tilt, dip;  // in the middle of the pipe
    int curves;
  } cases[] = {{1e-6, 5e-5, 2}, {6e-6, 1e-4, 2}, {-1e-5, 5e-4, 2}, {1e-5, 5e-5, 1}, {-3e-5, 1e-4, 1}, {1e-3, 0, 1}};
  VyrSurface* const pipe = Cylinder(VyrMathO, kY, 5, 10);
  for (const auto& it : cases) {
    SCOPED_TRACE(it.tilt);
    const Result result = Intersect(pipe, Plane(VyrMathO - kZ * (5 - it.dip), {0, -it.tilt, 1}));
    EXPECT_EQ(result.curves, it.curves);
    const double apart = std::sqrt(10 * (it.dip + 10 * std::abs(it.tilt)));  // on the deeper end, from the lowest line
    const double longest = it.curves == 2 ? 20 : std::min(10 + it.dip / std::abs(it.tilt), 20.0);
    EXPECT_NEAR(result.length, 2 * longest, 4 * apart);
  }
}

// The ellipse in which they would meet is hundreds of kilometres long.
TEST_F(SurfaceIntersection, APlaneAllButAlongAShortPipeCutsItInTwoLines) {
  const VyrMathVector along(1 / 3.0, 2 / 3.0, 2 / 3.0), up(2 / 3.0, 1 / 3.0, -2 / 3.0);
  const VyrMathPoint middle(30, 7, 40);
  for (const double tilt : {2e-8, 3e-8, 5e-8, 1e-7}) {
    const Result result = Intersect(Cylinder(middle, along, 5, 0.1), Plane(middle + up * 2, up - along * tilt));
    EXPECT_EQ(result.curves, 2);
    EXPECT_NEAR(result.length, 0.4, 1e-3);
  }
}

// They touch all round the tube, and cross in two curves from the lowest place of that circle to the highest one.
TEST_F(SurfaceIntersection, APipeCrossesTheRingThatItGoesOnFrom) {
  const struct {
    double major, minor, at, turn;  // where it leaves the ring, and where its seam lies
    VyrMathVector aside{};          // as one that was moved there
  } cases[] = {{16.3, 6.5, 0.1, 4.3},
               {10.8, 2.8, 5.5, 2.2},
               {12, 4, 0, 0, {-4e-5, 0, 4e-5}},
               {17, 6, 0, 1.8, {-4e-5, 2e-5, 3e-5}},
               {10, 2, 0, 4.3, {1e-5, -3e-5, -3e-5}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.major);
    const VyrMathVector out = kX * std::cos(one.at) + kY * std::sin(one.at), way = kZ ^ out;
    const VyrMathVector seam = out * std::cos(one.turn) + kZ * std::sin(one.turn);
    VyrSurface* const pipe = Keep(factory_->CreateCylinder(
        VyrMathAxis(VyrMathO + out * one.major + one.aside, seam, way ^ seam, way), one.minor, 0, Vyr2PI, -40, 40));
    VyrSurface* const ring =
        Keep(factory_->CreateTorus(VyrMathAxis({}, kX, kY, kZ), one.major, one.minor, 0, Vyr2PI, 0, Vyr2PI));
    EXPECT_EQ(Intersect(ring, pipe).curves, 3);
  }
}

// Of a tunnel, too: rounding is greater there. The pipe begins with the circle of contact.
TEST_F(SurfaceIntersection, AWidePipeCrossesTheRingThatItBeginsIn) {
  const VyrMathPoint centre(0, 0, 34000);
  const VyrMathVector way(-VyrINVSQRT2, -VyrINVSQRT2, 0), out(-VyrINVSQRT2, VyrINVSQRT2, 0);
  const VyrMathVector seam(-0.25656457971557201, 0.25656457971557212, 0.9318525810828362),
      start = kX * std::cos(1.2) - kY * std::sin(1.2);
  VyrSurface* const ring =
      Keep(factory_->CreateTorus(VyrMathAxis(centre, seam, way ^ seam, way), 9000, 5000, 0, Vyr2PI, 0, Vyr2PI));
  VyrSurface* const pipe = Keep(
      factory_->CreateCylinder(VyrMathAxis({-6363.9610306789267, 6363.9610306789285, 34000}, start, -kZ ^ start, -kZ),
                               5000, 0, Vyr2PI, 0, 20000));
  VyrIntersectionSurSurGen section(factory_, nullptr, ring, pipe);
  section.Run();
  EXPECT_EQ(section.GetNumberOfCurves(), 2);
  section.BeginningCurve();
  while (section.NextCurve()) {
    const VyrEdgeCurve* const curve = Keep(section.GetEdgeCurve());
    const VyrCrvLimits ends = curve->GetLimits();
    for (const VyrCrvParam& end : {ends.GetLow(), ends.GetHigh()}) {
      EXPECT_NEAR(curve->EvalPoint(end).GetZ(), 34000, 1e-3);
    }
  }
}

// The same where both end in the line along which the pipe leaves the ring on top.
TEST_F(SurfaceIntersection, AQuarterOfAPipeCrossesHalfARing) {
  VyrMathVector up(1, 2, 3), out(3, 0, -1);
  up.Normalize(), out.Normalize();
  const VyrMathVector way = up ^ out;
  const double major = 76.8, minor = 25;
  VyrSurface* const ring =
      Keep(factory_->CreateTorus(VyrMathAxis(VyrMathO, out, way, up), major, minor, 0, Vyr2PI, 0, VyrPI));
  VyrSurface* const pipe =
      Keep(factory_->CreateCylinder(VyrMathAxis(VyrMathO + out * major, -out, up, way), minor, 0, VyrPIBY2, -38, 38));
  VyrIntersectionSurSurGen section(factory_, nullptr, ring, pipe);
  section.Run();
  EXPECT_EQ(section.GetNumberOfCurves(), 3);
  section.BeginningCurve();
  while (section.NextCurve()) {
    VyrEdgeCurve* const curve = Keep(section.GetEdgeCurve());
    const VyrCrvLimits ends = curve->GetLimits();
    const VyrMathPoint top = VyrMathO + out * major + up * minor;
    EXPECT_LT(
        std::min(curve->EvalPoint(ends.GetLow()).DistanceTo(top), curve->EvalPoint(ends.GetHigh()).DistanceTo(top)),
        1e-4);
  }
}

}  // namespace
