/*
 * Checks surfaces made by sweeping, offsetting and rolling against places worked out apart from
 * them. Curves, surfaces and expected errors come from factory_, which the fixture inherits, and
 * most results pass through Keep. Points are computed from the profile or the reference surface,
 * then looked up on the result with GetParam and evaluated again, so parameters and geometry have
 * to agree in both directions. Later tests turn to places where such a search is hard, such as
 * corners, seams and poles, and to derivatives, growth, ownership and pointed sides.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrChamferSurface.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCurveTools.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrOffsetSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrSurfaceShape.h"
#include "VyrTorus.h"

namespace {

class Sweeps : public FactoryTest {
protected:
  // Whether the place lies on the surface inside its limits.
  static bool IsOn(const VyrSurface& surface, const VyrMathPoint& point) {
    // The order matters: GetParam fills param, which the limit test and the evaluation then read.
    // Evaluating again catches an answer that is merely the nearest place, since the point itself
    // has to come back within 1e-6.
    VyrSurParam param;
    return surface.GetParam(point, param) && surface.GetLimits().IsContaining(param, 1e-6) &&
           surface.EvalPoint(param).DistanceTo(point) < 1e-6;
  }
};

// Whatever the sense of the profile and the direction, what was swept lies on the result, and what lies beyond does
// not.
TEST_F(Sweeps, LinesAndCirclesGiveSimpleSurfaces) {
  // The axis stands away from the zero point, so a sweep that forgot its position would miss the
  // places tested below.
  const VyrMathPoint o(3, 4, 5);
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VyrMathAxis axis(o, x, y, z);
  // Takes distance from the axis and height along it, so r = 0 lies on the axis itself.
  const auto line = [&](double r0, double h0, double r1, double h1) {
    return Keep(factory_->CreateLine(o + x * r0 + z * h0, o + x * r1 + z * h1));
  };
  // In the half-plane of x, angles from x towards z.
  const auto arc = [&](double r, double radius, double from, double to) {
    return Keep(factory_->CreateCircle(VyrMathPlane(o + x * r, x, z), radius, from, to));
  };
  // The type is compared as a whole id, not as a base type. Both transformations are applied to
  // points of the profile, never to the surface.
  struct Case {
    const char* name;
    VyrSurface* surface;
    int type;
    VyrCurve* profile;
    VyrMathTransformation inside, outside;  // places to which the profile is swept, and not
  };
  const auto along = [](const VyrMathVector& v) { return VyrMathTransformation(VyrMath3x3Matrix(), v); };
  const auto turn = [&](double angle) { return VyrMathTransformation(angle, VyrMathLine(o, VyrMathDirection(z))); };
  std::vector<Case> cases;
  // The limits 2 and 7 are lengths along the direction, so a shift of 6.9 stays within and 7.1
  // goes past the end. Going through VyrMathDirection keeps this true for z + x, which is longer
  // than one unit.
  const auto extrude = [&](const char* name, VyrCurve* profile, const VyrMathVector& direction, int type) {
    cases.push_back({name, Keep(factory_->CreateExtrusionSurface(profile, direction, 2, 7)), type, profile,
                     along(VyrMathDirection(direction) * 6.9), along(VyrMathDirection(direction) * 7.1)});
  };
  // Angles count from the profile, wherever it lies: with limits 0.5 and 2, a turn by 1.9 lands on
  // the surface and one by 2.1 beyond it.
  const auto revolve = [&](const char* name, VyrCurve* profile, int type) {
    cases.push_back(
        {name, Keep(factory_->CreateRevolutionSurface(profile, axis, 0.5, 2)), type, profile, turn(1.9), turn(2.1)});
  };
  // An arc pushed square to its plane, up or down, has the same type id as a line turned parallel
  // to the axis. Slanting the push gives another type.
  extrude("arc up", Keep(factory_->CreateCircle(VyrMathPlane(o, x, y), 6, 1, 3)), z, 0x6051005);
  extrude("arc down", Keep(factory_->CreateCircle(VyrMathPlane(o, x, y), 6, 1, 3)), -z, 0x6051005);
  extrude("slanted arc", Keep(factory_->CreateCircle(VyrMathPlane(o, x, y), 6, 1, 3)), z + x, 0x60d0004);
  revolve("parallel line", line(5, 1, 5, 4), 0x6051005);
  revolve("widening line", line(2, 1, 5, 4), 0x6053005);
  revolve("line from the apex, downwards", line(0, 4, 5, 1), 0x6053005);
  revolve("narrowing line", line(5, 1, 2, 4), 0x6053005);
  // This line does not meet the axis. Its distance from it grows from 5 to the root of 34, about
  // 5.83, and not evenly, so no cone fits and the general type is expected.
  revolve("skew line", Keep(factory_->CreateLine(o + x * 5, o + x * 5 + y * 3 + z * 4)), 0x60a0004);
  revolve("arc round the axis", arc(0, 6, -1, 1.2), 0x6052005);
  // Centre at 9 and radius 4 keep this arc at least 5 from the axis. The next one ends at 3 + 4
  // cos 2.6, about -0.43, so it crosses the axis and is expected to stay a general surface of
  // revolution.
  revolve("arc beside the axis", arc(9, 4, 2, 4), 0x6054005);
  revolve("arc over the axis", arc(3, 4, -2.6, 2.6), 0x60a0004);
  for (const Case& c : cases) {
    EXPECT_EQ(c.surface->GetTypeId(), c.type) << c.name;
    // The ends themselves are left out for a reason: at ratio 0 the line from the apex lies on the
    // axis, where a turn by 2.1 moves nothing and the outside check would fail.
    for (const double ratio : {0.01, 0.4, 0.99}) {
      VyrCrvParam at;
      at.SetParam(ratio, c.profile->GetLimits());
      const VyrMathPoint point = c.profile->EvalPoint(at);
      EXPECT_TRUE(IsOn(*c.surface, c.inside * point)) << c.name;
      EXPECT_FALSE(IsOn(*c.surface, c.outside * point)) << c.name;
    }
  }

  // Both results are flat: a straight line pushed straight, and a line at constant height 2 turned
  // into part of a ring.
  EXPECT_TRUE(Keep(factory_->CreateExtrusionSurface(line(1, 0, 2, 1), y, 0, 1))->IsATypeOf(0x6090004));
  EXPECT_TRUE(Keep(factory_->CreateRevolutionSurface(line(1, 2, 3, 2), axis, 0, 1))->IsATypeOf(0x6090004));
  // These profiles sweep no area: a line pushed along itself, a line on the axis, and a circle
  // round the axis that turns into itself. A null profile has to raise the same error type.
  EXPECT_THROW(factory_->CreateExtrusionSurface(line(1, 0, 1, 1), z, 0, 1), VyrError);
  EXPECT_THROW(factory_->CreateRevolutionSurface(line(0, 0, 0, 1), axis, 0, 1), VyrError);
  EXPECT_THROW(factory_->CreateRevolutionSurface(Keep(factory_->CreateCircle(VyrMathPlane(o, x, y), 6)), axis, 0, 1),
               VyrError);
  EXPECT_THROW(factory_->CreateExtrusionSurface(nullptr, z, 0, 1), VyrError);
}

// Each point moves by the distance along the surface's own normal.
TEST_F(Sweeps, OffsetsKeepTheirDistance) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    for (const double distance : {2.0, -3.0}) {
      VyrSurface* offset = Keep(factory_->CreateOffsetSurface(surface, distance));
      // Surfaces whose basic surface is of type 0x6050004, and the plane, must not come back as
      // the offset type 0x6040004. All other samples must.
      EXPECT_EQ(offset->IsATypeOf(0x6040004), !surface->GetBasicSurface()->IsATypeOf(0x6050004) && name != "plane")
          << name;
      for (const double u : {0.2, 0.6, 0.9}) {
        const VyrSurParam at = surface->GetLimits().GetParam(u, 0.7);
        VyrMathVector normal;
        ASSERT_TRUE(surface->EvalNormal(at, normal));
        // The expected place uses the normal of the original surface, so a negative distance has
        // to move to its other side.
        const VyrMathPoint moved = surface->EvalPoint(at) + normal * distance;
        VyrSurParam found;
        ASSERT_TRUE(offset->GetParam(moved, found)) << name;
        EXPECT_LT(offset->EvalPoint(found).DistanceTo(moved), 1e-6) << name << distance;
      }
    }
  }
  // At a pole too.
  VyrSurface* dome = Keep(factory_->CreateOffsetSurface(Keep(MakeRationalOctant(*factory_, 5)), 2));
  // At v ratio 1 the whole u side shrinks to the pole, so du is zero and du and dv alone give no
  // normal. The radius 5 plus the offset 2 puts the pole at height 7.
  const VyrSurParam top = dome->GetLimits().GetParam(0.3, 1);
  VyrMathVector up, du, dv;
  EXPECT_LT(dome->EvalPoint(top).DistanceTo({0, 0, 7}), 1e-9);
  ASSERT_TRUE(dome->EvalNormal(top, up));
  EXPECT_LT((up - VyrMathVector(0, 0, 1)).Norm(), 1e-9);
  dome->EvalFirstDerivatives(top, du, dv);
  EXPECT_EQ(du, VyrMathVector());

  VyrSurface* wavy = Keep(MakeWavySurface(*factory_));
  // An offset of an offset refers straight to the first surface and adds the distances, 2 + 3 = 5.
  // The cast relies on the result being an offset surface, which holds for the wavy sample.
  auto* twice = static_cast<VyrOffsetSurface*>(
      Keep(factory_->CreateOffsetSurface(Keep(factory_->CreateOffsetSurface(wavy, 2)), 3)));
  EXPECT_EQ(twice->GetReferenceSurface(), wavy);
  EXPECT_EQ(twice->GetOffset(), 5);
  // Moving a sphere of radius 5 inwards by 5 would leave a single point.
  EXPECT_THROW(factory_->CreateOffsetSurface(Keep(factory_->CreateSphere(VyrMathAxis(), 5)), -5), VyrError);
  // A container must refuse to build on a surface that belongs to another one. The second
  // container is closed here by hand.
  VyrGeoFactory* other = VyrCreateKroContainer();
  EXPECT_THROW(other->CreateOffsetSurface(wavy, 1), VyrError);
  VyrCloseKroContainer(other);
}

// Beside a corner the other leg is nearly as near.
TEST_F(Sweeps, PlacesBesideASharpCornerAreFound) {
  // Each leg takes 20 units of the parameter. At t = 19.9 the point is (19.9, 0, 0), and the
  // second leg passes only about 0.02 away, so a search that starts on the wrong leg can easily
  // settle there.
  const std::vector<VyrMathPoint> places{{0, 0, 0}, {20, 0, 0}, {0, 4, 0}, {20, 5, 0}};
  const VyrRawColldouble knots{0, 20, 40, 60};
  const VyrRawCollint multiplicities{2, 1, 1, 2};
  VyrCurve* const zigzag = Keep(factory_->CreateNurbsCurve(1, knots, multiplicities, places));
  // The places at height 0 come first, then those at 8, so u runs fastest. With knots 0 and 8 in
  // v, v is the height, and both folds share the parameters of the extrusion: u from the curve, v
  // from the push.
  std::vector<VyrMathPoint> poles;
  for (const int z : {0, 8}) {
    for (const VyrMathPoint& place : places) poles.push_back(place + VyrMathVector(0, 0, z));
  }
  const std::vector<VyrSurface*> folds{
      Keep(factory_->CreateNurbsSurface(1, knots, multiplicities, 1, {0, 8}, {2, 2}, poles)),
      Keep(factory_->CreateExtrusionSurface(zigzag, {0, 0, 1}, 0, 8))};
  for (double t = 0.3; t < 60; t += 0.7) {
    VyrCrvParam onCurve;
    ASSERT_EQ(zigzag->GetParam(zigzag->EvalPoint({t, zigzag}), onCurve), 1) << t;
    EXPECT_NEAR(onCurve.GetParam(), t, 1e-6);
    for (VyrSurface* const fold : folds) {
      VyrSurParam onFold;
      ASSERT_EQ(fold->GetParam(fold->EvalPoint({t, 5, fold}), onFold), 1) << t;
      EXPECT_NEAR(onFold.GetU(), t, 1e-6);
    }
  }
}

// Closed splines with a corner where they begin and end.
TEST_F(Sweeps, PlacesBesideACornerAtTheSeamAreFound) {
  // The first and last poles coincide, but the spline leaves towards (20, -1) and returns from
  // (20, 1), which makes a corner of under 6 degrees at the seam.
  const std::vector<VyrMathPoint> drop{{0, 0, 0},  {20, -1, 0}, {30, -8, 0}, {40, 0, 0},
                                       {30, 8, 0}, {20, 1, 0},  {0, 0, 0}};
  const VyrRawColldouble knots{0, 10, 20, 30, 40};
  // Degree 3 needs as many poles as the multiplicities add up to, less 4: 11 - 4 = 7, the size of
  // drop.
  const VyrRawCollint multiplicities{4, 1, 1, 1, 4};
  VyrCurve* const profile = Keep(factory_->CreateNurbsCurve(3, knots, multiplicities, drop));
  std::vector<VyrMathPoint> poles;
  for (const int z : {0, 8}) {
    for (const VyrMathPoint& place : drop) poles.push_back(place + VyrMathVector(0, 0, z));
  }
  for (const VyrSurface* const wing :
       std::vector<VyrSurface*>{Keep(factory_->CreateNurbsSurface(3, knots, multiplicities, 1, {0, 8}, {2, 2}, poles)),
                                Keep(factory_->CreateExtrusionSurface(profile, {0, 0, 1}, 0, 8))}) {
    // The steps come close to both ends but never touch them, since at the seam u = 0 and u = 40
    // are the same place and either would be a right answer.
    for (double t = 0.5; t < 40; t += 0.13) {
      VyrSurParam at;
      ASSERT_EQ(wing->GetParam(wing->EvalPoint({t, 5, wing}), at), 1) << t;
      EXPECT_NEAR(at.GetU(), t, 1e-5);
    }
  }
}

// Both roofs have the same knots, with a simple one at u = 10 where degree 1 allows a kink. What
// decides is the shape: at height 5 the normal jumps at the ridge and the two sides would part, at
// height 0 it does not.
TEST_F(Sweeps, OffsetsAreNotTornAtACrease) {
  for (const double height : {0.0, 5.0}) {  // of the ridge between two flat sides
    VyrSurface* const roof = Keep(factory_->CreateNurbsSurface(
        1, {0, 10, 20}, {2, 1, 2}, 1, {0, 10}, {2, 2},
        {{-9, 0, 0}, {0, 0, height}, {9, 0, 0}, {-9, 10, 0}, {0, 10, height}, {9, 10, 0}}));
    if (height > 0) {
      EXPECT_THROW(factory_->CreateOffsetSurface(roof, 1), VyrKroInputError);
    } else {
      EXPECT_NE(Keep(factory_->CreateOffsetSurface(roof, 1)), nullptr);
    }
  }
}

// The third derivative of the offset takes the fourth of the profile, through the surface on which that lies.
TEST_F(Sweeps, OffsetsOfSweptPCurvesKnowTheirThirdDerivative) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0.3})));
  VyrSurface* const wavy = Keep(MakeWavySurface(*factory_, 1, 30));
  const VyrRawColldouble weights{1, 2, 0.7, 1};
  const auto spline = [&](VyrSurface* on) {
    return factory_->CreatePNurbsCurve(on, 3, {0, 25}, {4, 4}, {{2, 3}, {9, 14}, {17, 5}, {25, 12}}, &weights);
  };
  // Stacks four layers: the profile on its surface, the extrusion, the offset, and a slanting line
  // on the offset. Because the line runs in u and v at once, its derivatives mix those of both
  // directions.
  const auto sweep = [&](VyrCurve* profile) {
    VyrSurface* const extrusion = factory_->CreateExtrusionSurface(profile, {0.2, 0.1, 1}, 0, 10);
    VyrSurface* const offset = factory_->CreateOffsetSurface(extrusion, 0.5);
    const VyrSurLimits limits = offset->GetLimits();
    return Keep(factory_->CreatePLine(offset, limits.GetParam(0.1, 0.2), limits.GetParam(0.9, 0.7)));
  };
  const std::pair<const char*, VyrCurve*> profiles[] = {
      {"spline on a plane", spline(plane)},
      {"spline on waves", spline(wavy)},
      {"circle", factory_->CreatePCircle(plane, {1, 2}, 6, 0.5, 2.5)},
      {"helix", factory_->CreatePLine(factory_->CreateCylinder({}, 8, 0, 3, 0, 9), {1, 1}, {20, 6})}};
  // The difference of second derivatives at 4 - h and 4 + h, over 2h, has an error of the order of
  // h squared, about 1e-8, which fits below the bound of 1e-7.
  constexpr double h = 1e-4;
  for (const auto& [name, profile] : profiles) {
    const VyrCurve* const line = sweep(profile);
    VyrCrvEvalLocal at, before, after;
    line->EvalAt(4, 3, at);
    // Order 2 is enough here, so the comparison does not lean on the third derivative it checks.
    line->EvalAt(4 - h, 2, before);
    line->EvalAt(4 + h, 2, after);
    EXPECT_LT((at.d3 - (after.d2 - before.d2) / (2 * h)).Norm(), 1e-7) << name;
  }
  // On a second offset the orders run out, but a tangent needs none of them.
  VyrCurve* const line = sweep(spline(factory_->CreateOffsetSurface(wavy, 1)));
  VyrCrvEvalLocal at;
  // The error is wanted here in place of a wrong third derivative.
  EXPECT_THROW(line->EvalAt(4, 3, at), VyrKroInputError);
  VyrMathVector tangent;
  ASSERT_TRUE(TangentToCurve(line, {4, line}, tangent, true));
  // The difference quotient is not scaled, so the length of the tangent is checked along with its
  // direction.
  EXPECT_LT((tangent - (line->EvalPoint({4 + h, line}) - line->EvalPoint({4 - h, line})) / (2 * h)).Norm(), 1e-7);
}

// A flange below the border of a panel grows with that.
TEST_F(Sweeps, GrowOverTheSurfaceOfTheirProfile) {
  VyrSurface* const panel = Keep(MakeWavySurface(*factory_));
  const VyrSurLimits border = panel->GetLimits();
  VyrCurve* const profile = Keep(factory_->CreatePLine(panel, border.GetParam(0, 0), border.GetParam(1, 0)));
  VyrSurface* const flange = Keep(factory_->CreateExtrusionSurface(profile, {0, 0, 1}, 0, 10));
  // Only u grows, by 5 at each end, while v keeps its range. The profile already reaches from one
  // corner of the panel to the other, so the longer flange needs places beyond the panel's present
  // limits.
  double lowU, lowV, highU, highV;
  flange->GetLimits().GetExtremities(lowU, lowV, highU, highV);
  EXPECT_TRUE(flange->Extend({{lowU - 5, lowV, flange}, {highU + 5, highV, flange}}));
}

TEST_F(Sweeps, FilletRemembersWhatItRollsOn) {
  VyrSurface* floor = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrSurface* wall = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathPoint(), VyrMathVector(1, 0, 0))));
  // The axis runs along y through (5, 0, 5). At a quarter turn the cylinder touches the floor at x
  // = 5, where the contact line lies, and at a half turn it touches the wall at height 5.
  VyrSurface* shape = Keep(
      factory_->CreateCylinder(VyrMathAxis({5, 0, 5}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}), 5, VyrPIBY2, VyrPI, 0, 30));
  VyrPCurve* contact = Keep(factory_->CreatePLine(floor, {5, 0}, {5, 30}));
  // The first support is a surface, the second a curve. That is why the surface asked for on side
  // 1 is null below while its geometry is the contact.
  VyrBlendData data;
  data.supports[0] = floor;
  data.supports[1] = contact;
  data.codes[0] = 7;
  data.contacts[0] = contact;
  data.radius = 5;
  data.curves.Append(contact);
  VyrFilletSurface* fillet = Keep(factory_->CreateFilletSurface(shape, data));
  int code = 0, count = 0;
  EXPECT_EQ(fillet->GetSupportSurface(0, code), floor);
  EXPECT_EQ(code, 7);
  EXPECT_EQ(fillet->GetSupportSurface(1, code), nullptr);
  EXPECT_EQ(fillet->GetSupportGeometry(1), contact);
  EXPECT_EQ(fillet->GetPCurveOnSupport(0), contact);
  EXPECT_EQ(fillet->GetIsoParameter(), VyrIsoV);
  VyrCurve** curves = nullptr;
  fillet->GetDefinitionCurves(count, curves);
  ASSERT_EQ(count, 1);
  EXPECT_EQ(curves[0], contact);
  // The caller owns the array and releases it with free. The curves in it are not the caller's to
  // delete.
  std::free(curves);

  // It stands for its cylinder and answers parameters of its own.
  EXPECT_EQ(fillet->GetBasicSurface(), shape);
  EXPECT_TRUE(fillet->IsSameSurface(shape));
  VyrSurParam param;
  ASSERT_EQ(fillet->GetParam(fillet->EvalPoint({20, 3}), param), 1);
  EXPECT_EQ(param.GetReference(), fillet);
  VyrSurParam basic(1, 2, shape);
  // The first call moves a parameter of the cylinder over to the fillet. The second has nothing
  // left to move and says so by returning false.
  EXPECT_TRUE(fillet->Rebind(basic));
  EXPECT_EQ(basic.GetReference(), fillet);
  EXPECT_FALSE(fillet->Rebind(basic));

  // What it rests on stays as long as it.
  factory_->Remove(floor);
  EXPECT_FALSE(floor->IsDeleted());
  factory_->Remove(fillet);
  EXPECT_TRUE(floor->IsDeleted());
  EXPECT_FALSE(wall->IsDeleted());
}

TEST_F(Sweeps, PointedSides) {
  struct Case {
    const char* name;
    VyrSurface* surface;
    std::vector<int> sides, flags;
  };
  const VyrMathAxis axis;
  // Side 2 is the low end of v in these cases and side 4 the high end. The flag is 1 at the round
  // poles and 0 at the tip of the cone.
  for (const Case& c : std::initializer_list<Case>{
           {"sphere", Keep(factory_->CreateSphere(axis, 5)), {2, 4}, {1, 1}},
           {"half sphere", Keep(factory_->CreateSphere(axis, 5, 0, 3, 0)), {4}, {1}},
           {"cone with apex", Keep(factory_->CreateCone(axis, 0, 0.5, 0, 3, 0, 9)), {2}, {0}},
           {"cylinder", Keep(factory_->CreateCylinder(axis, 5, 0, 3, 0, 9)), {}, {}},
           {"octant", Keep(MakeRationalOctant(*factory_, 5)), {4}, {1}},
       }) {
    // Two slots are enough, as none of these surfaces has more than two pointed sides. Building
    // the vectors from count checks their number as well.
    VyrSurParam params[2];
    int flags[2], sides[2], count = 0;
    VyrMathDirection directions[2];
    EXPECT_EQ(
        VyrIsPointedSurface(nullptr, c.surface, c.surface->GetLimits(), 0.001, params, flags, directions, count, sides),
        !c.sides.empty())
        << c.name;
    EXPECT_EQ(std::vector<int>(sides, sides + count), c.sides) << c.name;
    EXPECT_EQ(std::vector<int>(flags, flags + count), c.flags) << c.name;
  }
}

}  // namespace
