/*
 * Builds analytic surfaces through the factory and intersects pairs of them, so that tests can
 * compare counts and lengths. Intersect runs the operation, then walks its isolated points and its
 * curves. It passes each curve that isn't null to Check, which samples both parameter curves and
 * adds to the shared length.
 */
#pragma once
#include <gtest/gtest.h>
#include <chrono>
#include <memory>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrMathCurve.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

inline const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

class SurfaceIntersection : public FactoryTest {
protected:
  VyrSurface* Plane(const VyrMathPoint& origin, const VyrMathVector& normal) {
    return Keep(factory_->CreatePlane(VyrMathPlane(origin, normal)));
  }
  VyrSurface* Cylinder(const VyrMathPoint& origin, const VyrMathVector& axis, double radius, double half = 20) {
    return Keep(factory_->CreateCylinder(VyrMathAxis::FromNormal(origin, axis), radius, 0, Vyr2PI, -half, half));
  }
  // From its apex, opening along the axis at 45 degrees.
  VyrSurface* Cone(const VyrMathPoint& apex, const VyrMathVector& axis, double length = 20) {
    // Normalised, so the reference circle lies 5 from the apex whatever the length of axis.
    const VyrMathVector unit = VyrMathDirection(axis);
    // At 45 degrees a radius of 5 is reached 5 along the axis, so the apex lies 5 * sqrt(2), about
    // 7.07, back along the slant. The upper limit counts from that circle: 20 gives about 27.07
    // from the apex.
    return Keep(factory_->CreateCone(VyrMathAxis::FromNormal(apex + unit * 5, axis), 5, VyrPIBY4, 0, Vyr2PI,
                                     -5 * std::sqrt(2.0), length));
  }
  VyrSurface* Sphere(const VyrMathPoint& centre, double radius, const VyrMathVector& axis = kZ) {
    return Keep(factory_->CreateSphere(VyrMathAxis::FromNormal(centre, axis), radius));
  }
  VyrSurface* Torus(const VyrMathPoint& centre, const VyrMathVector& axis, double major, double minor) {
    return Keep(factory_->CreateTorus(VyrMathAxis::FromNormal(centre, axis), major, minor, 0, Vyr2PI, 0, Vyr2PI));
  }

  // Number of curves, after a look at each of them: its points lie on both surfaces, or as far apart as these may be.
  struct Result {
    int curves = 0, lines = 0, circles = 0, points = 0;
    bool same = false;
    double length = 0;
  };
  // The tolerance apart applies to curves only; isolated points keep a fixed 1e-3.
  Result Intersect(VyrSurface* a, VyrSurface* b, double apart = 1e-4) {
    VyrIntersectionSurSurGen operation(factory_, nullptr, a, b);
    operation.Run();
    Result result;
    result.curves = operation.GetNumberOfCurves();
    result.points = operation.GetNumberOfPoints();
    result.same = operation.GetDiagnostic() == 1;
    operation.BeginningPoint();
    while (operation.NextPoint()) {
      EXPECT_LT(a->EvalPoint(operation.GetSurParam(1)).DistanceTo(b->EvalPoint(operation.GetSurParam(2))), 1e-3);
    }
    operation.BeginningCurve();
    while (operation.NextCurve()) {
      VyrEdgeCurve* const curve = Keep(operation.GetEdgeCurve());
      EXPECT_NE(curve, nullptr);
      if (!curve) continue;
      Check(curve, a, b, result.length, apart);
      const std::unique_ptr<VyrMathCurve> shape(curve->GetMathCurve());
      // A curve without a shape counts as neither, so lines and circles may add up to less than
      // curves.
      if (shape) ++(shape->IsATypeOf(0x3500003) ? result.lines : result.circles);
    }
    return result;
  }
  // Returns void because ASSERT_TRUE needs it; a failure there ends this check only, and Intersect
  // goes on.
  void Check(VyrEdgeCurve* curve, VyrSurface* a, VyrSurface* b, double& length, double apart = 1e-4) {
    EXPECT_EQ(curve->GetNbCurves(), 2);
    VyrPCurve *on1 = curve->GetPCurve(a), *on2 = curve->GetPCurve(b);
    ASSERT_TRUE(on1 && on2);
    constexpr int kSteps = 200;
    double worst = 0;
    VyrMathPoint last;
    for (int i = 0; i <= kSteps; ++i) {
      VyrCrvParam t;
      t.SetParam(double(i) / kSteps, curve->GetLimits());
      // One parameter of the edge is converted for each parameter curve, so p and q should
      // coincide.
      const VyrMathPoint p = on1->EvalPoint(curve->ConvertParam(t, on1)),
                         q = on2->EvalPoint(curve->ConvertParam(t, on2));
      worst = std::max(worst, p.DistanceTo(q));
      // Chords on the first surface fall slightly short of the arc: about 0.0013 of 31.416 for an
      // evenly sampled circle of radius 5.
      if (i > 0) length += p.DistanceTo(last);
      last = p;
    }
    EXPECT_LT(worst, apart);
  }
};
