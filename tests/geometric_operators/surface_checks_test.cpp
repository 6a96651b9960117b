/*
 * Checks what operators say about surfaces whose answers follow from plain geometry: how far one
 * can be offset, whether it is twisted, whether two are the same in space, whether it closes, and
 * where an edge curve meets it. The tests build their surfaces through the factory of the fixture,
 * run one operator each time and compare it with numbers worked out by hand. They share the helper
 * for upright cylinders but no results.
 */
#include <gtest/gtest.h>

#include <memory>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrExtrusionSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIdenticalSurSur.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMaxOffset.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrReportEdgeCrvSur.h"
#include "VyrSphere.h"
#include "VyrSurfaceClosure.h"
#include "VyrTorus.h"
#include "VyrTwistAnalysis.h"

namespace {

class SurfaceChecks : public FactoryTest {
protected:
  VyrSurface* Cylinder(double radius) {
    return Keep(factory_->CreateCylinder(VyrMathAxis(), radius, 0, Vyr2PI, -20, 20));
  }
};

TEST_F(SurfaceChecks, OffsetsGoAsFarAsTheRadiiOfCurvature) {
  VyrSurface* const torus = Keep(factory_->CreateTorus(VyrMathAxis(), 10, 2, 0, Vyr2PI, 0, Vyr2PI));
  struct {
    VyrSurface* surface;
    // Negative offsets go inwards. The torus has a tube of radius 2, and 10 - 2 = 8 is left from
    // its inner side to the axis, so -1.999 and 7.999 are just inside the limits. A value of 1e5
    // stands for a side without a limit.
    double inwards, outwards;  // offsets that just serve
  } const cases[] = {
      {Keep(factory_->CreatePlane(VyrMathPlane())), -1e5, 1e5},
      {Cylinder(5), -4.999, 1e5},
      {Keep(factory_->CreateSphere(VyrMathAxis(), 7)), -6.999, 1e5},
      {torus, -1.999, 7.999},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.surface->GetTypeName());
    VyrMaxOffset offset(factory_, nullptr, one.surface, one.surface->GetLimits());
    EXPECT_TRUE(offset.CheckOffset(one.inwards));
    EXPECT_TRUE(offset.CheckOffset(one.outwards));
    // Going 0.002 further passes the radius of curvature, as from -4.999 to -5.001 on the cylinder
    // of radius 5. Sides without a limit are left out, since there a larger offset serves as well.
    if (one.inwards > -100) {
      EXPECT_FALSE(offset.CheckOffset(one.inwards - 0.002));
    }
    if (one.outwards < 100) {
      EXPECT_FALSE(offset.CheckOffset(one.outwards + 0.002));
    }
  }
}

TEST_F(SurfaceChecks, ATwistIsAFoldAnApexOrTooStrongACurvature) {
  // The poles cross over in the middle.
  VyrNurbsSurface* const folded = Keep(factory_->CreateNurbsSurface(1, {0, 10}, {2, 2}, 1, {0, 10}, {2, 2},
                                                                    {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
  // The lower limit is the apex: at -5 times root two along the ruling the radius of 5 has gone
  // down to zero.
  VyrSurface* const cone = Keep(factory_->CreateCone(VyrMathAxis(), 5, VyrPIBY4, 0, Vyr2PI, -5 * std::sqrt(2.0), 5));
  VyrSurLimits below = cone->GetLimits();
  // Starting at -3 keeps the apex, at about -7.07, out of the range. The radius there is still
  // about 2.9, so the same cone has to pass.
  below.SetExtremities(0, -3, 10, 5, cone);
  const std::pair<VyrSurface*, bool> cases[] = {{Keep(MakeWavySurface(*factory_)), false},
                                                {Keep(factory_->CreateSphere(VyrMathAxis(), 5)), false},
                                                {folded, true},
                                                {cone, true}};
  for (const auto& [surface, isTwisted] : cases) {
    VyrTwistAnalysis twist(factory_, nullptr, surface, surface->GetLimits());
    EXPECT_EQ(twist.IsTwisted(), isTwisted) << surface->GetTypeName();
    VyrRawColldouble uv;
    EXPECT_EQ(twist.GetTwistParams(uv), isTwisted);
  }
  EXPECT_FALSE(VyrTwistAnalysis(factory_, nullptr, cone, below).IsTwisted());
  VyrTwistAnalysis narrow(factory_, nullptr, Cylinder(5), Cylinder(5)->GetLimits());
  // A cylinder of radius 5 has a curvature of 1 / 5 = 0.2, twice this threshold, so it fails
  // although it has neither fold nor apex.
  narrow.SetCurvatureThreshold(0.1);
  EXPECT_TRUE(narrow.IsTwisted());
}

TEST_F(SurfaceChecks, SurfacesAreRecognisedInSpace) {
  // The axis points down from height 5, so the patch from 0 to 3 covers the heights from 5 to 2 of
  // the same cylinder. Origin, direction and limits all differ, and still the answer has to be
  // yes.
  const VyrMathAxis turned({0, 0, 5}, {0, 1, 0}, {1, 0, 0}, {0, 0, -1});
  const auto isSame = [&](VyrSurface* a, VyrSurface* b) {
    const std::unique_ptr<VyrIdenticalSurSur> identical(CreateIdentical(factory_, a, b));
    return identical->GetAnswer();
  };
  EXPECT_TRUE(isSame(Cylinder(5), Keep(factory_->CreateCylinder(turned, 5, 1, 2, 0, 3))));
  EXPECT_FALSE(isSame(Cylinder(5), Cylinder(5.01)));
  EXPECT_FALSE(isSame(Cylinder(5), Keep(factory_->CreateSphere(VyrMathAxis(), 5))));
  VyrSurface* const tube = Cylinder(5);
  // Direction 1 goes round the tube and closes; direction 2 runs along it and ends at two separate
  // circles.
  EXPECT_TRUE(VyrSurfaceClosure(tube, tube->GetLimits(), 1).IsG0());
  EXPECT_FALSE(VyrSurfaceClosure(tube, tube->GetLimits(), 2).IsG0());
}

TEST_F(SurfaceChecks, AnEdgeCurveMeetsASurfaceHereElsewhereOrAllAlong) {
  VyrEdgeCurve* const edge =
      Keep(factory_->CreateEdgeCurve({factory_->CreateLine(VyrMathPoint(-10, 0, 1), VyrMathPoint(10, 0, 1))}));
  const VyrCrvLimits limits = edge->GetLimits();
  const auto pointAt = [&](double t) { return Keep(factory_->CreatePointOnEdgeCurve(edge, edge, {t, edge})); };
  const auto report = [&](VyrSurface* surface, double t) {
    return VyrReportEdgeCrvSur(factory_, nullptr, edge, pointAt(limits.GetLow().GetParam()),
                               pointAt(limits.GetHigh().GetParam()), nullptr, nullptr, surface, pointAt(t), {}, 0.001);
  };
  VyrReportEdgeCrvSur here = report(Cylinder(5), 5), elsewhere = report(Cylinder(5), 6);
  VyrReportEdgeCrvSur along = report(Keep(factory_->CreatePlane(VyrMathPlane(VyrMathPoint(0, 0, 1)))), 5);
  EXPECT_TRUE(here.IsIsolated());
  // No other point is handed out when the given one is itself an isolated meeting. Along the plane
  // there is none either, but IsIsolated is false.
  EXPECT_EQ(here.GetOutputPoint(), nullptr);
  EXPECT_FALSE(elsewhere.IsIsolated());
  const VyrPointOnEdgeCurve* const other = Keep(elsewhere.GetOutputPoint());
  // It has to stop here on null, as the next line reads the point.
  ASSERT_NE(other, nullptr);
  EXPECT_LT(other->GetMathPoint().DistanceTo({-5, 0, 1}), 1e-6);
  EXPECT_FALSE(along.IsIsolated());
  EXPECT_EQ(along.GetOutputPoint(), nullptr);
}

}  // namespace
