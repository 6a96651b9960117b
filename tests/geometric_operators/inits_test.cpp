/*
 * Starts the intersection of two surfaces from known places, the inits, and checks how many curves
 * come out, where they run and whether they keep to the right turn near seams, poles and touches.
 * Start turns pairs of space points into parameters held in the fixture and hands their addresses
 * to the operation. A test may then change a place, add guides or ask for a tangent curve, and
 * does so before it asks for the number of curves. After that it reads the edge curve and the exit
 * parameters. Another Start overwrites both sets, so a test finishes with one operation before it
 * starts the next.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "FactoryGuard.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMoveToPole.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrSetOfSurParams.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

class Inits : public FactoryTest {
protected:
  // Each init is a point on the first surface and one on the second, perhaps a gap apart.
  std::unique_ptr<VyrIntersectionSurSurWithInits> Start(VyrSurface* a, VyrSurface* b,
                                                        const std::vector<std::pair<VyrMathPoint, VyrMathPoint>>& inits,
                                                        const int* signs = nullptr) {
    // Both sets get one slot per pair, counted from 0. The same index in on1_ and on2_ stands for
    // one init, and it is also the index into signs and the argument of GetExitPoint.
    on1_ = VyrSetOfSurParams(a, static_cast<int>(inits.size()));
    on2_ = VyrSetOfSurParams(b, static_cast<int>(inits.size()));
    for (std::size_t i = 0; i < inits.size(); ++i) {
      VyrSurParam at;
      // The point may lie off the surface: offA in the first test is 5.02 from the axis of a
      // cylinder of radius 5. A set holds parameters and no space points, so the 0.02 cannot be
      // read back from it.
      a->GetParam(inits[i].first, at);
      on1_.SetPoint(static_cast<int>(i), at);
      b->GetParam(inits[i].second, at);
      on2_.SetPoint(static_cast<int>(i), at);
    }
    std::unique_ptr<VyrIntersectionSurSurWithInits> operation(VyrCreateIntersection(factory_, nullptr, a, b));
    // The operation gets pointers to members and not to locals, so the sets outlive this call and
    // a test can still change them.
    operation->SetStartingPoints(&on1_, &on2_, signs);
    operation->SetNonCutting(true);
    return operation;
  }
  // GetExitPoint gives the parameter on the edge curve at which it meets the init, so the curve
  // has to be fetched to turn that into a point in space.
  VyrMathPoint ExitOf(VyrIntersectionSurSurWithInits& operation, int init) {
    return Keep(operation.GetEdgeCurve())->EvalPoint(operation.GetExitPoint(init));
  }

  VyrSetOfSurParams on1_, on2_;
};

TEST_F(Inits, ACurveRunsBetweenPlacesThatAreAGapApart) {
  // {0.3, 0, 1} is the normal, so the plane is z = 2 - 0.3x. That gives 1.997 at a and 0.503 at b,
  // so both lie within 0.003 of it.
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 2}, {0.3, 0, 1})));
  VyrSurface* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, -20, 20));
  // Seen from the axis, a is at 90 degrees and b next to 0, where the seam of the full cylinder
  // lies. The short way therefore ends beside the seam, and the long way comes to it from the
  // other side.
  const VyrMathPoint a(0.01, 5, 2), b(4.99, 0.02, 0.5), offA(0, 5.02, 1.99), offB(5, 0, 0.52);
  double lengths[2];
  for (const int way : {0, 1}) {
    // Both signs are turned together, which asks for the opposite way round between the same
    // inits. Which pass gets the short way is left open, so the ratio below divides the larger by
    // the smaller.
    const int signs[2] = {way == 0 ? 1 : -1, way == 0 ? -1 : 1};
    const auto operation = Start(plane, cylinder, {{a, offA}, {b, offB}}, signs);
    ASSERT_EQ(operation->GetNumberOfCurves(), 1);
    ASSERT_EQ(operation->GetExitNumero()->Size(), 2);
    EXPECT_LT(ExitOf(*operation, 0).DistanceTo(a), 0.05);
    EXPECT_LT(ExitOf(*operation, 1).DistanceTo(b), 0.05);
    // Not a whole turn farther, however the seam was passed.
    EXPECT_TRUE(cylinder->GetLimits().IsContaining(operation->GetMiddleParam(2)));
    const VyrEdgeCurve* const curve = Keep(operation->GetEdgeCurve());
    // This is the extent of the parameter and not a measured length. It serves here because the
    // ways are compared with each other and with the whole in the same measure.
    lengths[way] = curve->GetLimits().GetHigh().GetParam() - curve->GetLimits().GetLow().GetParam();
  }
  // One quarter of the ellipse and the other three.
  EXPECT_NEAR(std::max(lengths[0], lengths[1]) / std::min(lengths[0], lengths[1]), 3, 0.3);
  // No way round is meant without signs.
  const auto operation = Start(plane, cylinder, {{a, offA}, {b, offB}});
  ASSERT_EQ(operation->GetNumberOfCurves(), 1);
  EXPECT_TRUE(operation->IsClosedCurve());
  const VyrCrvLimits whole = Keep(operation->GetEdgeCurve())->GetLimits();
  // The two ways together make up the closed ellipse. The slack of 0.05 leaves room for gaps of
  // about 0.02 at the inits.
  EXPECT_NEAR(whole.GetHigh().GetParam() - whole.GetLow().GetParam(), lengths[0] + lengths[1], 0.05);
}

// The curve lies on both sides of the seam, and on the same turn from a rounding error before it.
TEST_F(Inits, ACurveOverTheSeamStaysOnItsTurn) {
  VyrSurface* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, -10, 10));
  const VyrMathPoint start(5, 0, 0);
  // The plane is x = 5 + 0.1z, so it meets the cylinder from z = 0 down to z = -10, where x is 4
  // and y is 3 or -3. The curve thus leaves start to both sides of the seam, by an angle of up to
  // about 0.64.
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane(start, kY, {0.1, 0, 1})));
  const auto operation = Start(cylinder, plane, {{start, start}});
  for (const double before : {0.0, 1e-15}) {
    // The second pass puts the start a hair below the range, which begins at 0. If that were taken
    // for the far end of the turn, the middle would come out nearly a whole turn away and exceed
    // the limit of 5.
    on1_.SetPoint(0, {-before, 0, cylinder});
    operation->SetStartingPoints(&on1_, &on2_);
    ASSERT_EQ(operation->GetNumberOfCurves(), 1);
    EXPECT_LT(std::abs(operation->GetMiddleParam(1).GetU()), 5);
  }
}

// From a pole the way to a section that passes beside it may lead on over it: the curve ran round the pole then, many
// times in a few micrometres.
TEST_F(Inits, ACurveMayPassBesideAPole) {
  const double radius = 5, beside = 0.0003;
  // The plane is x = -0.0003, so the section is a circle that misses the pole at (0, 0, 5) by just
  // that much.
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({-beside, 0, 0}, kY, kZ)));
  VyrSurface* const ball = Keep(factory_->CreateSphere(VyrMathAxis(), radius));
  const VyrMathPoint from(-beside, radius, 0), to(-beside, -0.0002, radius);
  const auto operation = Start(plane, ball, {{from, from}, {to, to}});
  // Ratio 1 of the second parameter is the pole itself, where the first parameter no longer moves
  // the point and tells no more than a direction. This replaces the place that Start stored for
  // the second init, so it has to come before the curves are asked for.
  on2_.SetPoint(1, ball->GetLimits().GetParam(0.25, 1));
  ASSERT_EQ(operation->GetNumberOfCurves(), 1);
  const VyrEdgeCurve* const curve = Keep(operation->GetEdgeCurve());
  const VyrCurve* const onBall = curve->GetPCurve(ball);
  const double init = curve->ConvertParam(operation->GetExitPoint(1), onBall).GetParam();
  // These are 201 places, up to 0.001 in the parameter to either side of the init. A loop round
  // the pole would carry x from -0.0003 to 0.0003 and break the limit of 1e-4, while the section
  // keeps x constant.
  for (int i = -100; i <= 100; ++i) EXPECT_NEAR(onBall->EvalPoint({init + 1e-5 * i, onBall}).GetX(), -beside, 1e-4);
}

// All of it lies within the resolution of the init, which is passed only once.
TEST_F(Inits, ATinyCircleRunsRoundOnce) {
  constexpr double kRadius = 0.0003;
  // The cone has radius 5 at z = 0 and narrows at 45 degrees, so its tip is at z = -5, which is 5
  // * sqrt(2) down the slant. At kRadius above the tip its radius is kRadius too.
  const VyrMathPoint start(0, kRadius, kRadius - 5);
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, kRadius - 5}, kX, kY)));
  VyrSurface* const cone = Keep(factory_->CreateCone(VyrMathAxis(), 5, VyrPIBY4, 0, Vyr2PI, -5 * std::sqrt(2.0), 5));
  const auto operation = Start(plane, cone, {{start, start}});
  ASSERT_EQ(operation->GetNumberOfCurves(), 1);
  const VyrEdgeCurve* const curve = Keep(operation->GetEdgeCurve());
  // Eight equal steps round a full circle cancel out, whereas half a circle would leave a sum of
  // about 5 radii. The loop stops at 7 / 8, as ratio 1 is the place of ratio 0 again and would
  // leave one radius.
  VyrMathVector sum;
  for (int i = 0; i < 8; ++i) {
    VyrCrvParam at;
    at.SetParam(i / 8., curve->GetLimits());
    const VyrMathVector out = curve->EvalPoint(at) - VyrMathPoint(0, 0, kRadius - 5);
    EXPECT_NEAR(out.Norm(), kRadius, 1e-6);
    sum += out;
  }
  EXPECT_LT(sum.Norm(), 0.01 * kRadius);
}

TEST_F(Inits, ATangentCurveFollowsItsGuidesAndMeetsTheInits) {
  // A plane that lies a little off the cylinder that it should touch.
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 5.003}, kX, kY)));
  // The directions kZ, kX, kY make y the axis and put the angle 0 at the top, so the line nearest
  // to the plane runs through the middle of the patch from -1 to 1.
  VyrSurface* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(VyrMathO, kZ, kX, kY), 5, -1, 1, -20, 20));
  // The two places of an init are 0.01 apart in x, in opposite senses at the two ends. With 0.003
  // in height that makes a gap of about 0.0104, which the limit of 0.012 below just admits.
  const auto operation = Start(plane, cylinder, {{{0.01, -10, 5.003}, {0, -10, 5}}, {{0, 10, 5.003}, {0.01, 10, 5}}});
  // Start has to come first, since the guides are drawn between the places that it stored in on1_
  // and on2_.
  VyrPCurve* const guide1 = Keep(factory_->CreatePLine(plane, on1_.GetPoint(0), on1_.GetPoint(1)));
  VyrPCurve* const guide2 = Keep(factory_->CreatePLine(cylinder, on2_.GetPoint(0), on2_.GetPoint(1)));
  operation->SetCheckSurfsOverlap(false);
  operation->SetOnlyTangentComputation(true);
  operation->UseGuidePCurves(guide1, guide2, guide1->GetLimits(), guide2->GetLimits(), 1, 0.01, 0, 1);
  ASSERT_EQ(operation->GetNumberOfCurves(), 1);
  VyrEdgeCurve* const curve = Keep(operation->GetEdgeCurve());
  EXPECT_LT(curve->GetGap(), 0.012);
  for (const int init : {0, 1}) {
    const VyrPCurve* const on = curve->GetPCurve(cylinder);
    // Near a touch the gap hardly changes sideways, so a small gap does not show that the init was
    // met. The place on the cylinder is therefore compared with the stored one.
    const VyrSurParam at =
        on->EvalSurParam(curve->ConvertParam(operation->GetExitPoint(init), curve->GetPCurve(cylinder)));
    EXPECT_LT(at.DistanceTo(on2_.GetPoint(init)), 1e-6);
  }
}

// Two tori that lie on each other but for a small shift touch nowhere near their common border.
TEST_F(Inits, WhereSurfacesDoNotTouchOnlyTheGapAlongTheNormalsIsLeft) {
  const VyrMathVector shift(0.004, 0.006, 0.003);
  VyrSurface* const first = Keep(factory_->CreateTorus(VyrMathAxis(), 10, 3, 0, Vyr2PI, 0, Vyr2PI));
  VyrSurface* const second =
      Keep(factory_->CreateTorus(VyrMathAxis(VyrMathO + shift, kX, kY, kZ), 10, 3, 0, Vyr2PI, 0, Vyr2PI));
  const VyrMathPoint from = first->EvalPoint({10, 1}), to = first->EvalPoint({10, 4});
  const auto operation = Start(first, second, {{from, from}, {to, to}});
  // Both guides have the same parameters, so matching places on them differ by the full shift,
  // about 0.0078 long and partly sideways. On the curve the places have to be slid along the
  // surfaces until the sideways part is gone.
  VyrPCurve* const guide1 = Keep(factory_->CreatePLine(first, {10, 1, first}, {10, 4, first}));
  VyrPCurve* const guide2 = Keep(factory_->CreatePLine(second, {10, 1, second}, {10, 4, second}));
  operation->SetCheckSurfsOverlap(false);
  operation->SetOnlyTangentComputation(true);
  operation->UseGuidePCurves(guide1, guide2, guide1->GetLimits(), guide2->GetLimits(), 1, 0.01, 0, 1);
  ASSERT_EQ(operation->GetNumberOfCurves(), 1);
  VyrEdgeCurve* const curve = Keep(operation->GetEdgeCurve());
  for (const double ratio : {0.0, 0.2, 0.5, 0.9}) {
    VyrCrvParam at;
    at.SetParam(ratio, curve->GetLimits());
    VyrSurParam places[2];
    for (const int i : {0, 1}) {
      VyrPCurve* const on = curve->GetPCurve(i == 0 ? first : second);
      places[i] = on->EvalSurParam(curve->ConvertParam(at, on));
    }
    VyrMathVector normal;
    ASSERT_TRUE(first->EvalNormal(places[0], normal));
    const VyrMathVector gap = second->EvalPoint(places[1]) - first->EvalPoint(places[0]);
    // * is the dot product and ^ the cross product: the first check takes the gap along the
    // normal, the second what is left across it.
    EXPECT_NEAR(std::abs(gap * normal), std::abs(shift * normal), 1e-5);
    EXPECT_LT((gap ^ normal).Norm(), 1e-4);
  }
}

// Halves of a ball, 0.02 apart: the short curve from one pole to the other runs straight, and round neither of them.
TEST_F(Inits, ATangentCurveLeadsFromPoleToPole) {
  constexpr double kRadius = 5, kAside = 0.02;
  VyrSurface* const a = Keep(factory_->CreateSphere(VyrMathAxis(), kRadius, 0, VyrPI, -VyrPIBY2, VyrPIBY2));
  // With x and y reversed b is the half that faces -y, while a faces +y. Moved by 0.02 in y, the
  // halves overlap in a strip of that width, with a pole on each of its borders.
  const VyrMathAxis moved({0.3 * kAside, kAside, 0.002}, -kX, -kY, kZ);
  VyrSurface* const b = Keep(factory_->CreateSphere(moved, kRadius, 0, VyrPI, -VyrPIBY2, VyrPIBY2));
  const VyrMathPoint from(0, 0, kRadius), to = moved.GetOrigin() + kZ * kRadius;
  const auto operation = Start(a, b, {{from, from}, {to, to}});
  operation->SetOnlyTangentComputation(true);
  const double pole = kRadius * VyrPIBY2;
  // start and end are distances from the pole along the meridian 0. The second parameter of the
  // sphere is a length, which reaches 5 * pi / 2 at the pole.
  const auto makeGuide = [&](VyrSurface* sphere, double start, double end) {
    return Keep(factory_->CreatePLine(sphere, {0, pole - start, sphere}, {0, pole - end, sphere}));
  };
  // One guide leaves the pole of a and the other ends at that of b. Both follow x, whereas the way
  // between the poles goes 0.02 along y and just 0.006 along x, so the guides are a rough lead and
  // not the expected result.
  VyrPCurve *const guide1 = makeGuide(a, 0, kAside), *const guide2 = makeGuide(b, 1.2 * kAside, 0);
  operation->UseGuidePCurves(guide1, guide2, guide1->GetLimits(), guide2->GetLimits(), 1, 0.01, 0, 1);
  ASSERT_EQ(operation->GetNumberOfCurves(), 1);
  const VyrEdgeCurve* const curve = Keep(operation->GetEdgeCurve());
  const VyrCrvParam start = operation->GetExitPoint(0), end = operation->GetExitPoint(1);
  for (int step = 0; step <= 20; ++step) {
    VyrCrvParam at;
    // The ratio counts from exit to exit and not over the limits of the curve, so steps 0 and 20
    // are compared with the poles themselves.
    at.SetParam(step / 20.0, start, end);
    for (const int i : {1, 2}) {
      const VyrMathPoint place = curve->GetCurve(i)->EvalPoint(curve->ConvertParam(at, curve->GetCurve(i)));
      EXPECT_LT(place.DistanceTo(from + (to - from) * (step / 20.0)), 0.003) << i << " at " << step;
    }
  }
}

// A ball that fills a ring touches it along a circle through its pole. On the ring the guide is drawn one turn farther.
TEST_F(Inits, ATangentCurveToAPoleStaysInItsTurn) {
  VyrSurface* const ring = Keep(factory_->CreateTorus(VyrMathAxis(), 10, 3, 0, Vyr2PI, 0, Vyr2PI));
  // The third direction is -x, which puts the pole of the ball at the inner side of the ring, near
  // (7, 0, 0), where the second init lies.
  const VyrMathAxis middle({10.002, 0, 0.001}, kZ, kY, -kX);
  VyrSurface* const ball = Keep(factory_->CreateSphere(middle, 3, -VyrPI, VyrPI, -VyrPIBY2, VyrPIBY2));
  const double turn = 3 * Vyr2PI, pole = 3 * VyrPIBY2;
  const VyrMathPoint from = ring->EvalPoint({0, pole}), to = ring->EvalPoint({0, 2 * pole});
  const auto operation = Start(ball, ring, {{from, from}, {to, to}});
  operation->SetOnlyTangentComputation(true);
  VyrPCurve* const guide1 = Keep(factory_->CreatePLine(ball, {0, 0, ball}, {0, pole, ball}));
  // The second parameter of the ring repeats after 6 * pi, so 7.5 * pi to 9 * pi are the same
  // points as 1.5 * pi to 3 * pi, from the top of the ring to its inner side.
  VyrPCurve* const guide2 = Keep(factory_->CreatePLine(ring, {0, turn + pole, ring}, {0, turn + 2 * pole, ring}));
  operation->UseGuidePCurves(guide1, guide2, guide1->GetLimits(), guide2->GetLimits(), 1, 0.01, 0, 1);
  ASSERT_EQ(operation->GetNumberOfCurves(), 1);
  const VyrEdgeCurve* const curve = Keep(operation->GetEdgeCurve());
  EXPECT_LT(curve->GetGap(), 0.1);  // 6 on the other side of the ring
}

// Its rows are the same arch, moved aside: the speed along them changes by round-off only.
TEST_F(Inits, AnArchedPanelHasNoPole) {
  std::vector<VyrMathPoint> poles;
  // The sides are 25 apart and the rows are otherwise alike, so each row passes into the next by
  // the vector (0, 25, 0) and the panel narrows nowhere.
  for (const double side : {-0.008, 24.992, 49.992}) {
    poles.insert(poles.end(), {{-0.0045, side, 0.0015}, {49.9915, side + 0.005, 10.0075}, {99.9955, side, 0.0015}});
  }
  const VyrSurface* const panel = Keep(factory_->CreateNurbsSurface(2, {0, 100}, {3, 3}, 2, {0, 50}, {3, 3}, poles));
  for (int i = 0; i <= 100; ++i) {
    for (const double v : {0.0, 0.0028, 17.3, 50.0}) {
      // The array is passed without const and printed after the call, so each call gets a new one.
      // The last i gives 100.0066, just beyond the range that ends at 100.
      double at[2] = {i + 0.0066, v};
      EXPECT_EQ(VyrMoveToPole(*panel, 0.1, at), -1) << i << " " << v << " came to " << at[0] << " " << at[1];
    }
  }
}

TEST_F(Inits, AFreeBorderIsItsOwnGuide) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  const auto operation = Start(plane, plane, {{{1, 2, 0}, {1, 2, 0}}, {{8, 5, 0}, {8, 5, 0}}});
  // The plane is paired with itself, so one guide serves both sides. The result still has to carry
  // two curves, and both must remain straight lines in the parameters.
  VyrPCurve* const guide = Keep(factory_->CreatePLine(plane, on1_.GetPoint(0), on1_.GetPoint(1)));
  operation->SetOnlyTangentComputation(true);
  operation->UseGuidePCurves(guide, guide, guide->GetLimits(), guide->GetLimits(), 1, 0.01, 0, 1);
  ASSERT_EQ(operation->GetNumberOfCurves(), 1);
  VyrEdgeCurve* const curve = Keep(operation->GetEdgeCurve());
  EXPECT_EQ(curve->GetNbCurves(), 2);
  for (const int i : {1, 2}) EXPECT_TRUE(curve->GetCurve(i)->IsATypeOf(VyrPLine::kTypeId));
}

TEST_F(Inits, DirectionsAtATouchAreTried) {
  VyrSurface* const torus = Keep(factory_->CreateTorus(VyrMathAxis(), 10, 2, 0, Vyr2PI, 0, Vyr2PI));
  // The plane x = 8 touches the torus at its inner equator, where the radii are 8 round the axis
  // and 2 in the tube. Close by, z * z / 2 = y * y / 8 holds, so z is half of y, up or down, as in
  // the two directions below.
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({8, 0, 0}, kY, kZ)));
  const auto operation = Start(torus, plane, {{{8, 0, 0}, {8, 0, 0}}});
  // Across the equator at the inner side the branches rise as the radii tell.
  VyrMathDirection ways[2] = {VyrMathDirection(0, 2, 1), VyrMathDirection(0, 2, -1)};
  EXPECT_EQ(operation->ComputeMyUniqueTangentVector(ways), 2);
}

// Two equal cylinders cross in two ellipses, which meet where both surfaces are level.
TEST_F(Inits, ACurveEndsWhereItsBranchesCross) {
  const VyrMathPoint side(-2, -2, 0), top(0, 0, 2);
  // With 0 both patches end at the top, so the crossing lies on their borders. With 0.3 they go on
  // past it, and the curve has to end there although the surfaces continue.
  for (const double beyond : {0.0, 0.3}) {
    VyrSurface* const a =
        Keep(factory_->CreateCylinder(VyrMathAxis(VyrMathO, -kX, kZ, kY), 2, 0, VyrPIBY2 + beyond, -9, 9));
    VyrSurface* const b =
        Keep(factory_->CreateCylinder(VyrMathAxis(VyrMathO, -kY, kZ, -kX), 2, 0, VyrPIBY2 + beyond, -9, 9));
    // Both inits lie on the ellipse in the plane x = y. The other ellipse is in x = -y and shares
    // the point top with it.
    const auto operation = Start(a, b, {{side, side}, {top, top}});
    ASSERT_EQ(operation->GetNumberOfCurves(), 1);
    ASSERT_EQ(operation->GetExitNumero()->Size(), 2);
    EXPECT_LT(ExitOf(*operation, 0).DistanceTo(side), 1e-4);
    EXPECT_LT(ExitOf(*operation, 1).DistanceTo(top), 1e-4);
  }
}

}  // namespace
