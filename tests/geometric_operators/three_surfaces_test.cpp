/*
 * Checks numerical operators on three surfaces, and on two that touch, against answers known from
 * plain geometry. The fixture builds the surfaces through one factory, and StartNear turns a rough
 * space point into a start parameter on each of them. Intersections are judged by their number of
 * points and the distances at those points, gap closing by its diagnostic and the point reached,
 * and tangency by the number of branches.
 */
#include <gtest/gtest.h>

#include <memory>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrHomotopy3Sur.h"
#include "VyrIntersectionTriSur.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTangentSurSurSingular.h"
#include "VyrTorus.h"

namespace {

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

class ThreeSurfaces : public FactoryTest {
protected:
  VyrSurface* Plane(const VyrMathPoint& origin, const VyrMathVector& normal) {
    return Keep(factory_->CreatePlane(VyrMathPlane(origin, normal)));
  }
  VyrSurface* Cylinder(const VyrMathVector& axis, double radius) {
    return Keep(factory_->CreateCylinder(VyrMathAxis::FromNormal({}, axis), radius, 0, Vyr2PI, -20, 20));
  }
  // The parameters keep the order a, b, c, so the operator must be given its surfaces in that same
  // order.
  static VyrInitialPoint3Sur StartNear(const VyrMathPoint& point, const VyrSurface* a, const VyrSurface* b,
                                       const VyrSurface* c) {
    VyrSurParam starts[3];
    for (int i = 0; const VyrSurface* const surface : {a, b, c}) surface->GetParam(point, starts[i++]);
    return VyrInitialPoint3Sur(starts[0], starts[1], starts[2]);
  }
  // Next(nullptr) yields the first object and the walk ends at null, so equal counts before and
  // after an operation show that it left nothing extra in the factory.
  int CountObjects() {
    int count = 0;
    for (VyrGeometry* one = factory_->Next(nullptr); one; one = factory_->Next(one)) ++count;
    return count;
  }
};

TEST_F(ThreeSurfaces, CommonPointsAreFoundWithTheirImagesOnSeams) {
  VyrSurface* const upright = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, -20, 20));  // seam along x
  struct {
    const char* what;
    VyrSurface *a, *b, *c;
    // A point on a seam counts once for each parameter image: y = 0 and z = 0 cut the upright
    // cylinder at (-5, 0, 0) once and at (5, 0, 0) twice, which makes 3. The three cylinders give
    // x² = 5.625, y² = 10.375 and z² = 14.625, so the free signs make 8. Coincident planes share a
    // whole curve with the cylinder, and no single points are expected.
    int points;
  } const cases[] = {
      {"planes", Plane({1, 2, 3}, {1, 1, 1}), Plane({}, {1, 0, 2}), Plane({0, 0, 1}, {-1, 3, 1}), 1},
      {"planes without a common point", Plane({}, kX), Plane({1, 0, 0}, kX), Plane({}, kZ), 0},
      {"cylinder, off its seam", upright, Plane({}, kX), Plane({}, kZ), 2},
      {"cylinder, once on its seam", upright, Plane({}, kY), Plane({}, kZ), 3},
      {"cylinders", Cylinder(kX, 5), Cylinder(kY, 4.5), Cylinder(kZ, 4), 8},
      {"one surface twice", Plane({}, kZ), Plane({1, 1, 0}, kZ), upright, 0},
      {"waves", Keep(MakeWavySurface(*factory_)), Plane({20, 0, 0}, kX), Plane({0, 30, 0}, {0, 1, 0.1}), 1},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const int before = CountObjects();
    const std::unique_ptr<VyrIntersectionTriSur> common(
        VyrCreateIntersectionTriSur(factory_, nullptr, one.a, one.b, one.c, VyrSkillBasic));
    EXPECT_EQ(common->GetNumberOfPoints(), one.points);
    common->BeginningPoint();
    while (common->NextPoint()) EXPECT_LT(common->GetDistance(), 1e-9);
    // The result is still alive here, so it may not hold helper objects in the factory either.
    EXPECT_EQ(CountObjects(), before);
  }
}

TEST_F(ThreeSurfaces, AGapClosesAtTheNearestCommonPoint) {
  VyrSurface* const cylinder = Cylinder(kZ, 5);
  VyrSurface* const side = Plane({0.02, 0, 0}, kX);
  VyrSurface* const floor = Plane({0, 0, 1}, kZ);
  VyrInitialPoint3Sur start = StartNear({0.01, -5.02, 1.01}, cylinder, side, floor);
  const std::unique_ptr<VyrHomotopy3Sur> homotopy(
      CreateHomotopy3Sur(factory_, nullptr, cylinder, 0, 0, side, 0, 0, floor, 0, 0, start, VyrSkillBasic));
  EXPECT_EQ(homotopy->GetDiagnostic(), 0);
  // With x = 0.02 and z = 1 the cylinder leaves y = ±sqrt(25 - 0.0004); the start at y = -5.02
  // selects the negative root.
  const VyrMathPoint expected(0.02, -std::sqrt(25 - 0.0004), 1);
  for (int i = 1; i <= 3; ++i) EXPECT_LT(homotopy->GetMathPoint(i).DistanceTo(expected), 1e-9);

  // The planes z = 0 and z = 1 never meet, so no solution exists from any start.
  const std::unique_ptr<VyrHomotopy3Sur> parallel(
      CreateHomotopy3Sur(factory_, nullptr, cylinder, 0, 0, Plane({}, kZ), 0, 0, floor, 0, 0, start, VyrSkillBasic));
  EXPECT_GT(parallel->GetDiagnostic(), 1);
}

TEST_F(ThreeSurfaces, NoGapClosesOverThePoleOfABall) {
  VyrSurface* const ball = Keep(factory_->CreateSphere(VyrMathAxis(), 5, 0, Vyr2PI, -VyrPIBY2, VyrPIBY2));
  // The start lies at x = 0.01. The solution at 0.004 is on the same side of the pole, while
  // reaching -0.004 means crossing it, where the longitude jumps by half a turn.
  for (const double x : {0.004, -0.004}) {
    SCOPED_TRACE(x);
    VyrSurface *const side = Plane({x, 0, 0}, kX), *const across = Plane({}, kY);
    VyrInitialPoint3Sur start = StartNear({0.01, 0, 5}, ball, side, across);
    const std::unique_ptr<VyrHomotopy3Sur> homotopy(
        CreateHomotopy3Sur(factory_, nullptr, ball, 0, 0, side, 0, 0, across, 0, 0, start, VyrSkillBasic));
    EXPECT_EQ(homotopy->GetDiagnostic(), x > 0 ? 0 : 2);
  }
}

TEST_F(ThreeSurfaces, BranchesLeaveATouchAsTheCurvaturesTell) {
  VyrSurface* const torus = Keep(factory_->CreateTorus(VyrMathAxis(), 10, 2, 0, Vyr2PI, 0, Vyr2PI));
  const auto count = [&](const VyrMathPoint& at, const VyrMathVector& normal) {
    VyrSurface* const plane = Plane(at, normal);
    VyrSurParam onTorus, onPlane;
    torus->GetParam(at, onTorus);
    plane->GetParam(at, onPlane);
    const std::unique_ptr<VyrTangentSurSurSingular> tangents(
        VyrCreateTangentSurSurSingular(factory_, nullptr, torus, onTorus, plane, onPlane));
    return tangents->GetNumberOfTangents();
  };
  // On the outer equator both curvatures bend the same way, so the plane touches at a lone point.
  EXPECT_EQ(count({12, 0, 0}, kX), 0);
  // The plane z = 2 touches along the whole top circle, which gives one direction.
  EXPECT_EQ(count({10, 0, 2}, kZ), 1);
  // On the inner equator the curvatures oppose each other, so two branches cross as at a saddle.
  EXPECT_EQ(count({8, 0, 0}, kX), 2);
}

}  // namespace
