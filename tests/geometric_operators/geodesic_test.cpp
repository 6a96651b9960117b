/*
 * Starts geodesics at a point in a given direction on cylinders, spheres, planes and a wavy
 * surface, and compares their ends, lengths and stops with values worked out independently. The
 * tests go through one helper that builds the geodesic and returns its p-curve, or null when the
 * direction leads straight out of the surface. Start places are surface parameters, while
 * directions are vectors in space. On the cylinder and spheres here the round parameters are
 * lengths, radius times angle, although the factory takes those limits as angles.
 */
#include <gtest/gtest.h>

#include <limits>
#include <memory>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrGeodesic.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrSphere.h"

namespace {

class Geodesic : public FactoryTest {
protected:
  // The result code must be 0 even when no curve comes out, so a null return means that there is
  // no way to go, not that the operation failed. Callers expecting a curve must test for null
  // before using it.
  VyrPCurve* Make(VyrSurface* surface, const VyrSurParam& start, const VyrMathVector& direction, double length) {
    const std::unique_ptr<VyrGeodesic> geodesic(
        CreateGeodesicPointDir(factory_, nullptr, surface, start, direction, length, -1, VyrSkillBasic));
    EXPECT_EQ(geodesic->GetResultCodes()[1], 0);
    VyrListPtr<VyrPCurve> curves;
    geodesic->GetPCurves(curves);
    return Keep(curves[1]);
  }
  // Adds up chords, so the result can fall short of the true length but not exceed it beyond
  // rounding. For the helix below the shortfall is far under the tolerance of 1e-5.
  static double GetLength(const VyrCurve& curve) {
    constexpr int kSteps = 20000;
    double length = 0;
    VyrMathPoint last = curve.EvalPoint(curve.GetLimits().GetLow());
    for (int i = 1; i <= kSteps; ++i) {
      VyrCrvParam t;
      t.SetParam(double(i) / kSteps, curve.GetLimits());
      const VyrMathPoint next = curve.EvalPoint(t);
      length += last.DistanceTo(next);
      last = next;
    }
    return length;
  }
  static VyrMathPoint GetEnd(const VyrCurve& curve) { return curve.EvalPoint(curve.GetLimits().GetHigh()); }
};

TEST_F(Geodesic, RunsStraightRoundAndAlongGreatCircles) {
  VyrSurface* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, -20, 20));
  // One turn is 10 pi, about 31.42, so a path that starts at 30 and climbs at about 45 degrees
  // crosses the seam after some 2 units of its 10.
  const VyrPCurve* const helix =
      Make(cylinder, {30, 0, cylinder}, cylinder->EvalPoint({31, 1}) - cylinder->EvalPoint({30, 0}), 10);
  ASSERT_NE(helix, nullptr);
  EXPECT_TRUE(helix->IsATypeOf(VyrPLine::kTypeId));  // over the seam
  EXPECT_NEAR(GetLength(*helix), 10, 1e-5);

  VyrSurface* const sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 5));
  const VyrMathPoint start = sphere->EvalPoint({3, 2});
  const VyrMathVector out = start - VyrMathO;
  VyrMathVector way = VyrMathVector(0.3, -1, 0.4);
  // Takes away the part of the direction that points out of the sphere, which leaves a tangent.
  // The formula for the end below holds only for a tangent of length 1.
  way = way - out * (way * out / out.SquareNorm());
  way.Normalize();
  const VyrPCurve* const great = Make(sphere, {3, 2, sphere}, way, 12);
  ASSERT_NE(great, nullptr);
  // A length of 12 on radius 5 is a turn of 2.4 radians. The vector out already has length 5, but
  // way has length 1 and needs the factor.
  const VyrMathPoint expected = VyrMathO + (out * std::cos(12 / 5.0) + way * (5 * std::sin(12 / 5.0)));
  EXPECT_LT(GetEnd(*great).DistanceTo(expected), 1e-5);
}

TEST_F(Geodesic, LeavesAPoleInAnyDirection) {
  VyrSurface* const sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 5));
  for (const double pole : {-1.0, 1.0}) {
    for (const double angle : {0.3, 2.0, 5.0}) {
      const VyrMathVector way(std::cos(angle), std::sin(angle), 0);
      // At a pole every U names the same point, so the 1 is arbitrary and the direction must come
      // from the vector alone.
      const VyrPCurve* const great = Make(sphere, {1, pole * 5 * VyrPIBY2, sphere}, way, 12);
      ASSERT_NE(great, nullptr);
      const VyrMathPoint expected(5 * std::sin(2.4) * way.GetX(), 5 * std::sin(2.4) * way.GetY(),
                                  pole * 5 * std::cos(2.4));
      EXPECT_LT(GetEnd(*great).DistanceTo(expected), 1e-5);
    }
  }
  // The angles from 0 to pi cover the side with positive y. From the pole, a direction with y = 1
  // leads into it and one with y = -1 leads out.
  VyrSurface* const half = Keep(factory_->CreateSphere(VyrMathAxis(), 5, 0, VyrPI, -VyrPIBY2, VyrPIBY2));
  const VyrSurParam pole(1, 5 * VyrPIBY2, half);
  EXPECT_NE(Make(half, pole, {0.1, 1, 0}, 12), nullptr);
  EXPECT_EQ(Make(half, pole, {0.1, -1, 0}, 12), nullptr) << "there is only the other half";
}

// Places and directions are rounded.
TEST_F(Geodesic, RunsAlongABorder) {
  for (int degrees = 0; degrees < 360; ++degrees) {
    const double angle = degrees * VyrPI / 180;
    const VyrMathVector x(std::cos(angle), std::sin(angle), 0), y(-std::sin(angle), std::cos(angle), 0);
    VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, x * 100, y * 100)));
    plane->SetLimits({VyrSurParam(0, 0, plane), VyrSurParam(1000, 100, plane)});
    VyrSurParam start;
    plane->GetParam(VyrMathO + x * 30, start);
    // The second value tilts the direction outwards over the border at V = 0. After 900 that adds
    // up to 4.5e-5, still within the tolerance of 1e-4.
    for (const double aside : {0.0, 5e-8}) {
      const VyrPCurve* const line = Make(plane, start, x - y * aside, 900);
      ASSERT_NE(line, nullptr) << degrees;
      EXPECT_LT(GetEnd(*line).DistanceTo(VyrMathO + x * 930), 1e-4) << degrees;
    }
  }
}

TEST_F(Geodesic, StopsExactlyOnItsLengthOrOnTheBorder) {
  VyrNurbsSurface* const waves = Keep(MakeWavySurface(*factory_));
  const VyrPCurve* const inside = Make(waves, {20, 30, waves}, {1, 0.5, 0}, 40);
  ASSERT_NE(inside, nullptr);
  EXPECT_NEAR(GetLength(*inside), 40, 1e-4);
  // Both lengths reach beyond the border at U = 100. The end is compared without tolerance, so it
  // has to lie on the border itself and not just near it.
  for (const double length : {400.0, std::numeric_limits<double>::infinity()}) {
    const VyrPCurve* const out = Make(waves, {20, 30, waves}, {1, 0.1, 0}, length);
    ASSERT_NE(out, nullptr);
    EXPECT_EQ(out->EvalSurParam(out->GetLimits().GetHigh()).GetU(), 100);
  }
  // From the border inwards, and not outwards.
  EXPECT_NE(Make(waves, {0, 30, waves}, {1, 0, 0}, 10), nullptr);
  EXPECT_EQ(Make(waves, {0, 30, waves}, {-1, 0, 0}, 10), nullptr);
}

// By 0.005 to 0.05, and comes back to the inside soon.
TEST_F(Geodesic, StopsWhereItBowsOverTheBorder) {
  constexpr double kRadius = 1000, kTop = 0.5;
  VyrSurface* const cap = Keep(factory_->CreateSphere(VyrMathAxis(), kRadius, 0, 6, -1, kTop));
  for (const double over : {0.005, 0.05}) {
    // The start lies 3 * over below the border and the great circle peaks over above it. With over
    // = 0.005 the path is outside for only about 9 of its 1000 units, so a check at coarse steps
    // would miss it.
    const double highest = kTop + over / kRadius, latitude = kTop - 3 * over / kRadius;
    // Along a great circle, cos(latitude) times the cosine of the angle to the east stays constant
    // and equals cos(highest) at the peak. That gives the angle at which to start.
    const double rise = std::acos(std::cos(highest) / std::cos(latitude));
    const VyrMathVector east(-std::sin(1), std::cos(1), 0);
    const VyrMathVector north(-std::sin(latitude) * std::cos(1), -std::sin(latitude) * std::sin(1), std::cos(latitude));
    const VyrPCurve* const line =
        Make(cap, {kRadius, kRadius * latitude, cap}, east * std::cos(rise) + north * std::sin(rise), kRadius);
    ASSERT_NE(line, nullptr);
    EXPECT_NEAR(line->EvalSurParam(line->GetLimits().GetHigh()).GetV(), kRadius * kTop, 1e-6);
  }
}

}  // namespace
