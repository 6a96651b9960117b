/*
 * Runs the same checks over a set of sample surfaces and adds hand-made cases where the samples
 * say too little. The first tests compare evaluation, inversion and bounding boxes with each
 * other, so that one method proves the next. Later ones look at seams, poles and breaks, at growth
 * in place, at comparison and motion, and end with input that must be refused. Many tests pick
 * their parameters through GetPlaces, and some rely on the order in which it returns them. Samples
 * are told apart by name, so a renamed or added sample can need a change in the tests that compare
 * names.
 */
#include <gtest/gtest.h>

#include <set>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGrownShapes.h"
#include "VyrMathBox.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"
#include "VyrTransfoManager.h"

namespace {

class Surfaces : public FactoryTest {};

// Places all over the domain, borders left out; a plane is looked at near its origin.
std::vector<VyrSurParam> GetPlaces(const VyrSurface& surface) {
  VyrSurLimits limits = surface.GetLimits(), near;
  near.SetExtremities(-200, -200, 200, 200);
  // Without this cut the ratios below would land far out on a plane, where rounding would drown
  // the tolerances of the tests.
  limits.SetToIntersection(near);
  std::vector<VyrSurParam> places;
  // U is the outer loop, so index 4 * i + j holds the i-th U ratio and the j-th V ratio. Index 9,
  // for example, is 0.52 in U and 0.37 in V.
  for (const double u : {0.03, 0.31, 0.52, 0.77, 0.96}) {
    for (const double v : {0.04, 0.37, 0.64, 0.93}) places.push_back(limits.GetParam(u, v));
  }
  return places;
}

TEST_F(Surfaces, DerivativesAgreeWithDifferences) {
  // A central difference is off by about h * h / 6 times the third derivative of what it differs,
  // here 1.7e-7 times that. A larger h would break the 1e-7 below, and a much smaller one would
  // let rounding grow.
  constexpr double h = 1e-3;
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    for (const VyrSurParam& at : GetPlaces(*surface)) {
      const double u = at.GetU(), v = at.GetV();
      VyrSurDerivatives d, lowU, highU, lowV, highV;
      // Third order is needed here because differences of the second derivatives are compared with
      // it.
      surface->EvalAt(u, v, 3, d);
      surface->EvalAt(u - h, v, 2, lowU);
      surface->EvalAt(u + h, v, 2, highU);
      surface->EvalAt(u, v - h, 2, lowV);
      surface->EvalAt(u, v + h, 2, highV);
      for (int i = 0; i < 3; ++i) {
        // Covers the six derivatives up to order 2 in total; i = j = 0 checks the first
        // derivatives against the points themselves.
        for (int j = 0; i + j < 3; ++j) {
          const VyrMathVector byU = (highU(i, j) - lowU(i, j)) / (2 * h), byV = (highV(i, j) - lowV(i, j)) / (2 * h);
          EXPECT_LT((d(i + 1, j) - byU).Norm(), 1e-7) << name << " u" << i << " v" << j << " at " << u << " " << v;
          EXPECT_LT((d(i, j + 1) - byV).Norm(), 1e-7) << name << " u" << i << " v" << j << " at " << u << " " << v;
        }
      }
    }
  }
}

TEST_F(Surfaces, ParametersAreLengthsOrNear) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    VyrMathVector du, dv;
    surface->EvalFirstDerivatives(surface->GetDefaultParam(), du, dv);
    // One unit of either parameter moves the point by something between 0.3 and 3 units, so a
    // tolerance in parameters means about the same as one in space.
    EXPECT_GT(du.Norm(), 0.3) << name;
    EXPECT_LT(du.Norm(), 3) << name;
    EXPECT_GT(dv.Norm(), 0.3) << name;
    EXPECT_LT(dv.Norm(), 3) << name;
  }
}

// The parameter of a point of the surface, and of one beside it along the normal.
TEST_F(Surfaces, PointsFindTheirParameters) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    for (const VyrSurParam& at : GetPlaces(*surface)) {
      VyrMathVector normal;
      ASSERT_TRUE(surface->EvalNormal(at, normal)) << name;
      // The foot of the perpendicular is the place itself as long as the height stays below the
      // radius of curvature, so both heights must give back the same parameter.
      for (const double height : {0.0, 0.5}) {
        VyrSurParam found;
        // The answer 1 stands for a single solution; places on a seam or pole would answer
        // otherwise, which is why GetPlaces leaves the borders out.
        EXPECT_EQ(surface->GetParam(surface->EvalPoint(at) + normal * height, found), 1) << name;
        EXPECT_LT(found.DistanceTo(at), 1e-6) << name << " at " << at << " found " << found;
      }
    }
  }
}

TEST_F(Surfaces, BoxesHoldEveryPartClosely) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    VyrSurLimits near;
    near.SetExtremities(-200, -200, 200, 200);
    near.SetToIntersection(surface->GetLimits());
    const VyrSurLimits part(near.GetParam(0.2, 0.3), near.GetParam(0.45, 0.7));
    // Where U is closed this runs from 0.8 to 1.4 of the range and so across the seam. Where V is
    // closed it starts at -0.4; where it is not, the corners have 0.3 and 0.2 in V, given in
    // falling order.
    const VyrSurLimits overSeam(near.GetParam(0.8, surface->IsClosedV() ? -0.4 : 0.3),
                                near.GetParam(surface->IsClosedU() ? 1.4 : 1, 0.2));
    for (const VyrSurLimits& piece : {near, part, overSeam}) {
      VyrMathBox box, points;
      ASSERT_TRUE(surface->GetBoundingBox(box, &piece));
      // The 41 by 41 samples give a box that is at most as large as the true one, so the surface's
      // box must hold it and may have a diagonal up to 1.6 times as long.
      for (int i = 0; i <= 40; ++i) {
        for (int j = 0; j <= 40; ++j) points.AddInside(surface->EvalPoint(piece.GetParam(i / 40.0, j / 40.0)));
      }
      EXPECT_TRUE(box.IsContaining(points, 1e-9)) << name;
      EXPECT_LT(box.GetSize().Norm(), 1.6 * points.GetSize().Norm()) << name;
    }
  }
}

TEST_F(Surfaces, SeamsPolesAndApexes) {
  const VyrMathAxis axis(VyrMathPoint(5, 0, 0));
  const VyrSphere& sphere = *Keep(factory_->CreateSphere(axis, 10));
  // The limits of the cone are heights on its axis, but its V is a length along the slope. With
  // radius 10 and 45 degrees the apex is at height -10, which is V = -10 * sqrt(2) = -sqrt(200).
  const VyrCone& cone = *Keep(factory_->CreateCone(axis, 10, VyrPIBY4, 0, Vyr2PI, -10, 20));
  const VyrTorus& torus = *Keep(factory_->CreateTorus(axis, 20, 5, 0, Vyr2PI, 1, 1 + Vyr2PI));
  const VyrCylinder& half = *Keep(factory_->CreateCylinder(axis, 10, 0, VyrPI, 0, 5));
  // The two points lie on the axis a millionth below and above the apex, one without an answer and
  // one with.
  const VyrMathPoint past = cone.GetApex() - VyrMathVector(0, 0, 1e-6),
                     before = cone.GetApex() + VyrMathVector(0, 0, 1e-6);
  // An answer of 0 means no parameter was found. The cases expect 1 for a plain place, 2 on a seam
  // or for a cone seen from its axis, and 3 at a pole or apex.
  struct Case {
    const char* name;
    const VyrSurface& surface;
    VyrMathPoint point;
    int answer;
    double u, v;
  };
  // From the axis at height 0, 10 above the apex, the foot lies 10 * cos(45 degrees) = 7.07 up the
  // slope. Its V is therefore -14.14 + 7.07 = -7.07, which is -r.
  const double r = std::sqrt(200.0) / 2;
  // Limits do not cut the answers off. On the open cylinder, {12, -7, 9} is (7, -7) from the axis,
  // an angle of -45 degrees, so U is 10 * -VyrPI / 4 = -2.5 * VyrPI, below the range that starts
  // at 0. On the torus, whose V range starts at angle 1, the outer equator at angle 0 is given one
  // turn later, as 5 * Vyr2PI.
  for (const Case& c : std::initializer_list<Case>{
           {"sphere", sphere, {5 - 20, 0, 0}, 1, 10 * VyrPI, 0},
           {"sphere's seam", sphere, {5 + 10, -1e-7, 0}, 2, 0, 0},
           {"north pole", sphere, {5, 0, 30}, 3, 0, 5 * VyrPI},
           {"south pole", sphere, {5, 0, -10}, 3, 0, -5 * VyrPI},
           {"apex", cone, cone.GetApex(), 3, 0, -std::sqrt(200.0)},
           {"axis before the apex", cone, before, 2, 0, -std::sqrt(200.0) + 1e-6 * VyrINVSQRT2},
           {"axis past the apex", cone, past, 0, 0, 0},
           {"beside the axis past the apex", cone, past + VyrMathVector(500, 0, 0), 0, 0, 0},
           {"cone from its axis", cone, {5, 0, 0}, 2, 0, -r},
           {"torus beyond its V range", torus, {5 - 30, 0, 0}, 1, 20 * VyrPI, 5 * Vyr2PI},
           {"torus seam in V", torus, torus.EvalPoint({3, 5}), 2, 3, 5},
           {"open cylinder beyond its limits", half, {12, -7, 9}, 1, -2.5 * VyrPI, 9},
       }) {
    VyrSurParam found;
    EXPECT_EQ(c.surface.GetParam(c.point, found), c.answer) << c.name;
    // Without an answer, found says nothing and is not compared.
    if (c.answer) {
      EXPECT_LT(found.DistanceTo({c.u, c.v}), 1e-8) << c.name << " found " << found;
    }
  }

  // A recognisable value, to see that the failed call at the apex leaves its argument alone.
  VyrMathVector normal(1, 2, 3);
  EXPECT_FALSE(cone.EvalNormal({0, -std::sqrt(200.0)}, normal));
  EXPECT_EQ(normal, VyrMathVector(1, 2, 3));
  // At a pole the U derivative vanishes, so the cross product of the derivatives gives no normal,
  // yet one is expected: straight down at the south pole.
  EXPECT_TRUE(sphere.EvalNormal({4, -5 * VyrPI}, normal));
  EXPECT_LT((normal - VyrMathVector(0, 0, -1)).Norm(), 1e-9);
  const VyrNurbsSurface* octant = Keep(MakeRationalOctant(*factory_, 10));
  EXPECT_TRUE(octant->EvalNormal({4, octant->GetLimits().GetHigh().GetV()}, normal));
  EXPECT_LT((normal - VyrMathVector(0, 0, 1)).Norm(), 1e-9);
}

TEST_F(Surfaces, Closure) {
  const VyrMathAxis axis;
  // The pair holds U first, then V.
  const auto closed = [](const VyrSurface* s) { return std::make_pair(s->IsClosedU(), s->IsClosedV()); };
  EXPECT_EQ(closed(Keep(factory_->CreatePlane(VyrMathPlane()))), std::make_pair(false, false));
  EXPECT_EQ(closed(Keep(factory_->CreateCylinder(axis, 3, 1, 1 + Vyr2PI, 0, 1))), std::make_pair(true, false));
  // From 1 to 7 is 6 radians, short of the 6.283 of a full turn, so this one is open.
  EXPECT_EQ(closed(Keep(factory_->CreateCylinder(axis, 3, 1, 7, 0, 1))), std::make_pair(false, false));
  EXPECT_EQ(closed(Keep(factory_->CreateSphere(axis, 3))), std::make_pair(true, false));
  EXPECT_EQ(closed(Keep(factory_->CreateTorus(axis, 3, 1, 0, Vyr2PI, 0, 3))), std::make_pair(true, false));
  EXPECT_EQ(closed(Keep(factory_->CreateTorus(axis, 3, 1, 0, 3, 0, Vyr2PI))), std::make_pair(false, true));
  EXPECT_EQ(closed(Keep(MakeWavySurface(*factory_))), std::make_pair(false, false));
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    if (name == "closed nurbs") {
      EXPECT_EQ(closed(surface), std::make_pair(true, false));
      EXPECT_TRUE(static_cast<VyrNurbsSurface*>(surface)->IsPeriodic(1));
    }
    if (name == "revolution of a closed curve") {
      EXPECT_EQ(closed(surface), std::make_pair(true, true));
    }
    // Past a seam a surface goes on round.
    const VyrSurParam at = surface->GetDefaultParam();
    // U goes one period up and V one period down, so a single distance checks both directions.
    const VyrSurParam round(at.GetU() + surface->GetPeriod(1), at.GetV() - surface->GetPeriod(2));
    EXPECT_LT(surface->GetDistance(at, round), 1e-9) << name;
  }
}

TEST_F(Surfaces, BreaksComeBackWithEachTurn) {
  // The first and last poles are equal, which closes the curve; the knot at 10 is a break inside
  // it.
  VyrCurve* const ring = Keep(factory_->CreateNurbsCurve(
      3, {0, 10, 20}, {4, 1, 4}, {{30, 0, 0}, {45, 0, 5}, {45, 0, 30}, {20, 0, 20}, {30, 0, 0}}));
  std::vector<SurfaceSample> samples = MakeSurfaceSamples(*factory_);
  samples.push_back({"closed extrusion", factory_->CreateExtrusionSurface(ring, {0, 1, 0}, 0, 20)});
  for (const auto& [name, surface] : samples) {
    // Stands before the skip so that the samples not looked at are handed to the fixture too.
    Keep(surface);
    if (name != "closed nurbs" && name != "closed extrusion") continue;
    const double low = surface->GetMaxLimits().GetLow().GetU(), turn = surface->GetPeriod(1);
    std::vector<double> once, twice, expected;
    surface->GetBreaks(1, low, low + turn, once);
    // The ends of the asked range are not reported, but low now lies inside it and is a break of
    // its own. With one break b in a turn, the two turns give b - turn, low and b.
    surface->GetBreaks(1, low - turn, low + turn, twice);
    for (const double place : once) expected.push_back(place - turn);
    expected.push_back(low);
    expected.insert(expected.end(), once.begin(), once.end());
    ASSERT_FALSE(once.empty()) << name;
    ASSERT_EQ(twice.size(), expected.size()) << name;
    for (std::size_t i = 0; i < twice.size(); ++i) EXPECT_NEAR(twice[i], expected[i], 1e-9) << name;
  }
}

// Old parameters keep their points, new limits are really evaluated, closed borders and poles hold.
TEST_F(Surfaces, ExtendInPlace) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    const std::vector<VyrSurParam> places = GetPlaces(*surface);
    std::vector<VyrMathPoint> before;
    // Must be read before Extend, which changes the surface itself and leaves no old one to
    // compare with.
    for (const VyrSurParam& at : places) before.push_back(surface->EvalPoint(at));
    const VyrSurLimits old = surface->GetLimits();
    // Asks for a tenth of the range more on each of the four sides.
    const VyrSurLimits wanted(old.GetParam(-0.1, -0.1), old.GetParam(1.1, 1.1));
    // The others are closed, end in a pole or reach as far as the model.
    const bool isOpen = std::set<std::string>{"open cylinder", "nurbs",           "offset", "offset of a revolution",
                                              "extrusion",     "open revolution", "fillet"}
                            .contains(name);
    EXPECT_EQ(surface->Extend(wanted), isOpen) << name;
    EXPECT_EQ(surface->GetMaxLimits().IsContaining(wanted, 1e-9), isOpen) << name;
    // Holds for refused requests too: the surface may grow part of the way, but it must not lose
    // any of its old range.
    EXPECT_TRUE(surface->GetLimits().IsContaining(old)) << name;
    for (std::size_t i = 0; i < places.size(); ++i) {
      EXPECT_LT(surface->EvalPoint(places[i]).DistanceTo(before[i]), 1e-9) << name;
    }
  }
  // The added stretch joins with its curvature.
  VyrSurface* wavy = Keep(MakeWavySurface(*factory_));
  VyrSurDerivatives in, out;
  wavy->Extend({{0, 0}, {130, 100}});
  // The two places lie 2e-9 apart on either side of the old border at U = 100, so a jump in the
  // first or second derivative would show, while the change along the surface does not.
  wavy->EvalAt(100 - 1e-9, 40, 2, in);
  wavy->EvalAt(100 + 1e-9, 40, 2, out);
  EXPECT_LT((in(1, 0) - out(1, 0)).Norm(), 1e-9);
  EXPECT_LT((in(2, 0) - out(2, 0)).Norm(), 1e-9);
  // Also where it has grown by very little before.
  wavy = Keep(MakeWavySurface(*factory_));
  // The first step adds a strip a thousandth wide in U, the second grows V alone. The normals on
  // both sides of U = 100 are then compared at V = 149, in the part added last.
  for (const double high : {100.001, 150.0}) wavy->Extend({{0, 0}, {100.001, high}});
  VyrMathVector inside, outside;
  ASSERT_TRUE(wavy->EvalNormal({99.9995, 149}, inside) && wavy->EvalNormal({100.0005, 149}, outside));
  EXPECT_LT(inside.GetAngleTo(outside), 1e-4);
}

// Rounding gives a polynomial surface no weights where it grows, and so it comes back to the bit.
TEST_F(Surfaces, ComeBackAfterGrowing) {
  // A size that has no exact binary form, so the knots and poles carry rounding that a return by
  // calculation would hardly undo.
  constexpr double size = 7.3;
  std::vector<VyrMathPoint> poles;
  // The division i / 4 is done in integers before the product. Pole 6, for example, is (2 * 7.3 /
  // 3, 1 * 7.3 / 3, 0).
  for (int i = 0; i < 16; ++i) poles.emplace_back(i % 4 * size / 3, i / 4 * size / 3, i % 3);
  VyrNurbsSurface* const surface =
      Keep(factory_->CreateNurbsSurface(3, {0, size}, {4, 4}, 3, {0, size}, {4, 4}, poles));
  const VyrSurParam at(0.31 * size, 0.6 * size);
  const VyrMathPoint before = surface->EvalPoint(at);
  {
    // Has to exist before the surface grows, and goes at the end of this scope. The check behind
    // it wants the old point back with a distance of exactly 0.
    const VyrGrownShapes notes(factory_);
    ASSERT_TRUE(surface->Extend({{-0.1 * size, 0}, {1.07 * size, 1.2 * size}}));
    // Compared exactly, since a weight that is off by a rounding error would make the surface
    // rational.
    EXPECT_EQ(surface->GetWeight(2, 3), 1);
  }
  EXPECT_EQ(surface->EvalPoint(at).DistanceTo(before), 0);
}

TEST_F(Surfaces, ExtendAsFarAsTheyCanWhenNoEndIsAsked) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    const VyrSurLimits before = surface->GetLimits();
    const VyrSurParam place = GetPlaces(*surface).front();
    const VyrMathPoint point = surface->EvalPoint(place);
    // The request cannot be met and returns false, but the limits that result must still be usable
    // and hold the old ones. The tolerance for the old point is wider here than in ExtendInPlace,
    // 1e-5 instead of 1e-9.
    EXPECT_FALSE(surface->Extend({{-INFINITY, -INFINITY}, {INFINITY, INFINITY}})) << name;
    EXPECT_EQ(surface->GetLimits().GetState(), 0) << name;
    EXPECT_TRUE(surface->GetLimits().IsContaining(before)) << name;
    EXPECT_LT(surface->EvalPoint(place).DistanceTo(point), 1e-5) << name;
  }
}

TEST_F(Surfaces, SamePlaceWhateverTheFrame) {
  const VyrMathPoint origin(1, 2, 3);
  const VyrMathVector z(1, 1, 1), x(1, -1, 0), y = z ^ x;
  // The axis turned lies on the same line with x and y exchanged, z reversed and the origin moved
  // along it. The axis other leans by 1e-3 * sqrt(2) / sqrt(3), about 8e-4 radians, which must
  // already count as different.
  const VyrMathAxis axis(origin, x, y, z), turned(origin + z * 4, y, x, -z), other(origin, x, z ^ x, z + x * 1e-3);
  // The surfaces a and b are the same place written in two ways; apart is close to them but must
  // be told from them.
  struct Case {
    const char* name;
    VyrSurface *a, *b, *apart;
  };
  // The second cone starts 6 further along the axis, where the radius has grown to 9 + 6 *
  // tan(0.5) = 12.28, so both lie on one cone. The third has its axis reversed and narrows where
  // the first widens.
  for (const Case& c : std::initializer_list<Case>{
           {"plane", Keep(factory_->CreatePlane(VyrMathPlane(origin, x, y))),
            Keep(factory_->CreatePlane(VyrMathPlane(origin + x * 50, y, x))),
            Keep(factory_->CreatePlane(VyrMathPlane(origin + z * 1e-2, x, y)))},
           {"cylinder", Keep(factory_->CreateCylinder(axis, 9, 0, Vyr2PI, 0, 30)),
            Keep(factory_->CreateCylinder(turned, 9, 0, Vyr2PI, -10, 20)),
            Keep(factory_->CreateCylinder(other, 9, 0, Vyr2PI, 0, 30))},
           {"cone", Keep(factory_->CreateCone(axis, 9, 0.5, 0, Vyr2PI, 0, 30)),
            Keep(factory_->CreateCone(VyrMathAxis(origin + VyrMathDirection(z) * 6, y, -x, z), 9 + 6 * std::tan(0.5),
                                      0.5, 1, 1 + Vyr2PI, 0, 30)),
            Keep(factory_->CreateCone(VyrMathAxis(origin, x, y, -z), 9, 0.5, 0, Vyr2PI, 0, 30))},
           {"sphere", Keep(factory_->CreateSphere(axis, 9)),
            Keep(factory_->CreateSphere(VyrMathAxis(origin, y, x, -z), 9)), Keep(factory_->CreateSphere(axis, 9.1))},
           {"torus", Keep(factory_->CreateTorus(axis, 9, 2, 0, Vyr2PI, 0, Vyr2PI)),
            Keep(factory_->CreateTorus(VyrMathAxis(origin, y, x, -z), 9, 2, 0, Vyr2PI, 1, 1 + Vyr2PI)),
            Keep(factory_->CreateTorus(axis, 9, 2.1, 0, Vyr2PI, 0, Vyr2PI))},
           {"nurbs", Keep(MakeWavySurface(*factory_)), Keep(MakeWavySurface(*factory_)),
            Keep(MakeWavySurface(*factory_, 4, 100, 5.1))},
       }) {
    // Receives the map from the parameters of a to those of b, which the loop below checks by
    // evaluating both surfaces.
    VyrMathTransformation2D map;
    ASSERT_TRUE(c.a->IsSameSurface(c.b, nullptr, &map)) << c.name;
    EXPECT_FALSE(c.a->IsSameSurface(c.apart)) << c.name;
    // Near the middle no seam comes between.
    for (const double ratio : {0.5, 0.51}) {
      VyrSurParam at = c.a->GetLimits().GetParam(ratio, 0.5);
      // For this type the middle of the limits is not used; the places are (5, 3) and (5.1, 3),
      // near the parameter origin.
      if (c.a->IsATypeOf(0x6090004)) at = VyrSurParam(ratio * 10, 3);
      const VyrMathPoint2D image = map * VyrMathPoint2D(at.GetU(), at.GetV());
      EXPECT_LT(c.b->EvalPoint({image.GetX(), image.GetY()}).DistanceTo(c.a->EvalPoint(at)), 1e-6) << c.name;
    }
    // A turn about the common axis.
    const VyrMathTransformation turn(1.0, VyrMathLine(origin, VyrMathDirection(z)));
    // The name is a character pointer, and without the std::string the comparison would be one of
    // addresses.
    EXPECT_EQ(c.a->IsInvariant(turn), std::string(c.name) != "nurbs") << c.name;
    // A small turn about a line beside the origin must move each of the surfaces, also those that
    // the turn before left in place.
    EXPECT_FALSE(c.a->IsInvariant(VyrMathTransformation(0.1, VyrMathLine(origin + x * 20, VyrMathDirection(y)))))
        << c.name;
  }
}

// A surface keeps its kind under a motion, and what lies on it stays there.
TEST_F(Surfaces, ImagesCarryTheirCurves) {
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), away(7, -8, 9);
  const VyrMathTransformation turn(2.0, VyrMathLine(VyrMathPoint(1, 2, 3), VyrMathDirection(1, 1, 0)));
  // Turns x round and so changes the handedness, which a rotation cannot do.
  const VyrMathTransformation mirror(VyrMath3x3Matrix(-x, y, z), away);
  const VyrMathTransformation scale(VyrMath3x3Matrix(x * 3, y * 3, z * 3), away);
  auto samples = MakeSurfaceSamples(*factory_);
  // Profiles that lie on surfaces: a spline and a helix.
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrCurve* const spline =
      Keep(factory_->CreatePNurbsCurve(plane, 3, {0, 1}, {4, 4}, {{5, 0}, {6, 3}, {9, 5}, {8, 9}}));
  samples.push_back({"extrusion of a p-curve", factory_->CreateExtrusionSurface(spline, {0, 0, 1}, 0, 20)});
  VyrCylinder* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 9, 0, 3, 0, 30));
  // A straight line in the parameters of a cylinder that rises while it goes round, hence a helix.
  VyrCurve* const helix = Keep(factory_->CreatePLine(cylinder, {2, 3}, {12, 20}));
  samples.push_back(
      {"revolution of a p-curve", factory_->CreateRevolutionSurface(helix, VyrMathAxis({0, -20, 0}, x, y, z), 0, 2)});
  // Swept along a part of a closed curve that has its whole length again.
  VyrCurve* const ring = Keep(factory_->CreateNurbsCurve(
      3, {0, 10, 20}, {4, 1, 4}, {{30, 0, 0}, {45, 0, 5}, {45, 0, 30}, {20, 0, 20}, {30, 0, 0}}));
  const VyrCrvLimits whole = ring->GetLimits();
  // The two surfaces below are made while the ring is cut to this part. The limits are set back
  // before any image is made, so a copy that took the range from the curve would sweep too much.
  ring->SetLimits({{2, ring}, {9, ring}});
  samples.push_back({"extrusion of a part", factory_->CreateExtrusionSurface(ring, y, 0, 20)});
  samples.push_back({"revolution of a part", factory_->CreateRevolutionSurface(ring, VyrMathAxis(), 0, 2)});
  ring->SetLimits(whole);
  for (const auto& [name, surface] : samples) {
    Keep(surface);
    const std::vector<VyrSurParam> places = GetPlaces(*surface);
    // Runs across the surface from ratios (0.03, 0.37) to (0.77, 0.64), by the order of GetPlaces.
    VyrCurve* line = Keep(factory_->CreatePLine(surface, places[1], places[14]));
    for (const VyrMathTransformation& motion : {turn, mirror, scale, mirror * scale * turn}) {
      VyrTransfoManager manager(motion, factory_);
      // The line alone is added, and its surface must come along as its support.
      manager.Add(line);
      ASSERT_EQ(manager.Run(), 0);
      auto* image = static_cast<VyrPCurve*>(Keep(manager.ReadImage(line)));
      auto* imageOfSurface = static_cast<VyrSurface*>(manager.ReadImage(surface));
      ASSERT_EQ(image->GetSurface(), imageOfSurface) << name;
      EXPECT_EQ(imageOfSurface->GetTypeId(), surface->GetTypeId()) << name;
      // Places are matched by their share of the limits because the scaling by 3 can change the
      // parameter lengths.
      for (const double ratio : {0.0, 0.3, 1.0}) {
        VyrCrvParam from, to;
        from.SetParam(ratio, line->GetLimits());
        to.SetParam(ratio, image->GetLimits());
        EXPECT_LT(image->EvalPoint(to).DistanceTo(motion * line->EvalPoint(from)), 1e-9) << name;
      }
      VyrSurParam found;
      const VyrMathPoint middle = motion * surface->EvalPoint(places[9]);
      ASSERT_TRUE(imageOfSurface->GetParam(middle, found)) << name;
      EXPECT_LT(imageOfSurface->EvalPoint(found).DistanceTo(middle), 1e-6) << name;
      // Given the motion, the comparison asks whether the image is the surface after that motion,
      // not whether the two coincide.
      EXPECT_TRUE(surface->IsSameSurface(imageOfSurface, &motion)) << name;
    }
  }
  // Stretches z alone, which would make an ellipsoid of the sphere. No sphere can hold that, so
  // the run throws.
  VyrTransfoManager flat(VyrMathTransformation(VyrMath3x3Matrix(x, y, z * 2), away), factory_);
  flat.Add(Keep(factory_->CreateSphere(VyrMathAxis(), 4)));
  EXPECT_THROW(flat.Run(), VyrError);
}

TEST_F(Surfaces, IsoCurvesOfCanonicalSurfaces) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    Keep(surface);
    for (const VyrIsoParameter kind : {VyrIsoU, VyrIsoV}) {
      // The place beside moves by 1 in the parameter that runs along the curve: V for VyrIsoU, U
      // for VyrIsoV. The comparisons count as 0 or 1.
      const VyrSurParam at = GetPlaces(*surface)[6],
                        beside(at.GetU() + (kind == VyrIsoV), at.GetV() + (kind == VyrIsoU));
      // The caller owns the new curve, and null tells that there is no line or circle to give.
      const std::unique_ptr<VyrMathCurve> curve(surface->CreateIsoCurve(at, kind));
      const bool isFree = name.find("nurbs") != std::string::npos || name.starts_with("offset");
      // Along these directions the curve is a copy of the swept profile: fixed V on an extrusion,
      // fixed U on a revolution. When find fails it returns npos, which is not below the size.
      const bool isProfile =
          name == "extrusion" ? kind == VyrIsoV : name.find("revolution") < name.size() && kind == VyrIsoU;
      ASSERT_EQ(curve == nullptr, isFree || isProfile) << name << " " << kind;
      if (!curve) continue;
      for (const VyrMathPoint& point : {surface->EvalPoint(at), surface->EvalPoint(beside)}) {
        // The casts are not checked at run time, so this test of the type has to come first, and a
        // further kind of curve would need a branch of its own.
        if (curve->IsATypeOf(0x3500003)) {
          EXPECT_LT(static_cast<VyrMathLine&>(*curve).DistanceTo(point), 1e-9) << name;
        } else {
          const auto& circle = static_cast<VyrMathCircle&>(*curve);
          EXPECT_NEAR(circle.GetCenter().DistanceTo(point), circle.GetRadius(), 1e-9) << name;
          // The distance to the centre alone would accept a whole sphere of points, so the plane
          // is checked as well.
          EXPECT_LT(circle.GetPlane().DistanceTo(point), 1e-9) << name;
        }
      }
    }
  }
}

TEST_F(Surfaces, BadInputMakesNothing) {
  const VyrMathAxis axis;
  // Comparisons with it are false, so a test for a radius of 0 or less would let it through.
  const double nan = std::nan("");
  const std::vector<VyrMathPoint> four(4), three(3);
  // With degree 1 and two knots of multiplicity 2 there are 2 poles in each direction, so 4 are
  // needed. The list loose has multiplicity 1 at its first knot, which leaves that end unclamped.
  const VyrRawColldouble knots{0, 1}, falling{1, 0}, noWeight{1, 1, 0, 1};
  const VyrRawCollint ends{2, 2}, loose{1, 2};
  VyrPlane* plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  // The calls are wrapped so that they run inside EXPECT_THROW and not while the table is built.
  // Some are just over a border: 7 is more than 6.283 radians, and the cone of radius 1 and angle
  // 0.5 has its apex at height -1 / tan(0.5) = -1.83, above the asked -3.
  const std::vector<std::pair<const char*, std::function<void()>>> cases = {
      {"no radius", [&] { Keep(factory_->CreateCylinder(axis, 0, 0, 1, 0, 1)); }},
      {"negative radius", [&] { Keep(factory_->CreateSphere(axis, -1)); }},
      {"radius not a number", [&] { Keep(factory_->CreateTorus(axis, 5, nan, 0, 1, 0, 1)); }},
      {"more than a turn", [&] { Keep(factory_->CreateCylinder(axis, 1, 0, 7, 0, 1)); }},
      {"heights exchanged", [&] { Keep(factory_->CreateCylinder(axis, 1, 0, 1, 1, 0)); }},
      {"flat cone", [&] { Keep(factory_->CreateCone(axis, 1, VyrPIBY2, 0, 1, 0, 1)); }},
      {"past the apex", [&] { Keep(factory_->CreateCone(axis, 1, 0.5, 0, 1, -3, 1)); }},
      {"past the pole", [&] { Keep(factory_->CreateSphere(axis, 1, 0, 1, 0, 2)); }},
      {"points on one line",
       [&] {
         Keep(factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {2, 0, 0}));
       }},
      {"too few poles", [&] { Keep(factory_->CreateNurbsSurface(1, knots, ends, 1, knots, ends, three)); }},
      {"falling knots", [&] { Keep(factory_->CreateNurbsSurface(1, falling, ends, 1, knots, ends, four)); }},
      {"loose end", [&] { Keep(factory_->CreateNurbsSurface(1, knots, loose, 1, knots, ends, four)); }},
      {"weight 0", [&] { Keep(factory_->CreateNurbsSurface(1, knots, ends, 1, knots, ends, four, &noWeight)); }},
      {"limits outside",
       [&] {
         plane->SetLimits({{0, 0}, {1e9, 1}});
       }},
      {"empty limits", [&] { plane->SetLimits({}); }},
  };
  for (const auto& [name, make] : cases) {
    EXPECT_THROW(make(), VyrError) << name;
    // The plane is the last object made before the table runs, so anything left behind by a failed
    // call would follow it.
    EXPECT_EQ(factory_->Next(plane), nullptr) << name;
  }
  // The two refused calls of SetLimits must not have changed the limits, which still span the
  // whole range.
  EXPECT_TRUE(plane->GetLimits().IsContaining(plane->GetMaxLimits()));
}

}  // namespace
