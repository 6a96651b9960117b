/*
 * Checks inclusion, projection and nearest distance of a point against curves and surfaces whose
 * answers can be worked out by hand. The fixture makes simple shapes about the origin that the
 * tests share and do not change. Each test creates an operator for a point and a shape, compares
 * the number of answers, and then steps through them or reads the current one. Inclusion finds
 * places within a tolerance, projection only true feet, and distance the nearest places, which
 * limits, a start or a greatest distance may change.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrInclusionPtSur.h"
#include "VyrLine.h"
#include "VyrMathPlane.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrProjectionPtCrv.h"
#include "VyrProjectionPtSur.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

// The tolerance of the inclusions. Points are moved off a shape by multiples of it, such as 0.5 to
// be found and 2 to be missed.
constexpr double kR = 1e-3;

// Parameters round these shapes are lengths, not angles: on the circle of radius 10 half a turn is
// 10 * pi, and U on the torus goes round in 20 * 2 pi. The torus reaches from 15 to 25 from its
// axis, and its seam in V lies on the inner side.
class PointOperators : public FactoryTest {
protected:
  VyrLine* line_ = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)));
  VyrCircle* circle_ = Keep(factory_->CreateCircle(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), 10));
  VyrPlane* plane_ = Keep(factory_->CreatePlane(VyrMathPlane()));
  VyrCylinder* cylinder_ = Keep(factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, -50, 50));
  VyrSphere* sphere_ = Keep(factory_->CreateSphere(VyrMathAxis(), 10));
  VyrTorus* torus_ = Keep(factory_->CreateTorus(VyrMathAxis(), 20, 5, 0, Vyr2PI, -VyrPI, VyrPI));
};

// Wherever the bend says so, the search must find nothing away from the end.
TEST_F(PointOperators, BendTellsWhichPointsHaveTheirFeetAtAnEnd) {
  constexpr double kLength = 0.1, kStep = 0.25;
  // An eighth of the circle, which starts at (10, 0, 0) and sets off along Y. Points with y < 0
  // therefore lie behind its end.
  const VyrCrvLimits limits(VyrCrvParam(0, circle_), VyrCrvParam(10 * VyrPI / 4, circle_));
  const VyrMathPoint end(10, 0, 0);
  // The tolerance of 2 takes in the whole grid of points, whose corners are about 1.41 from the
  // end, so that no foot goes unseen for being too far away.
  const std::unique_ptr<VyrInclusionPtCrv> search(VyrCreateInclusion(factory_, nullptr, end, circle_, 2.0, limits));
  const VyrCurveBend bend = search->MeasureBend();
  int behind = 0, said = 0;
  for (double x = -1; x <= 1; x += kStep) {
    for (double y = -1; y <= 1; y += kStep) {
      const VyrMathPoint point = end + VyrMathVector(x, y, 0);
      behind += y < 0;
      // The direction given is the one in which the curve leaves its end. Where the bend makes no
      // promise there is nothing to check.
      if (!bend.KeepsFeetAt(end, VyrMathVector(0, 1, 0), point, kLength)) continue;
      ++said;
      search->SetPoint(point);
      for (search->BeginningPoint(); search->NextPoint();) {
        EXPECT_LE(search->GetMathPoint().DistanceTo(end), kLength) << x << " " << y;
      }
    }
  }
  // Without this a bend that never promised anything would pass. It must speak for at least as
  // many points as lie behind the end, which are 9 * 4 = 36.
  EXPECT_GE(said, behind);
}

// A place counts once for each parameter that leads to it. The closing point of the circle has
// two, 0 and 10 * 2 pi, and a point on the torus where both seams cross has 2 * 2 = 4.
TEST_F(PointOperators, InclusionCountsEveryPassage) {
  const struct {
    const char* name;
    VyrCurve* curve;
    VyrMathPoint point;
    double tolerance;
    std::vector<double> params;
  } curves[] = {{"inside", line_, {4, 0.5 * kR, 0}, kR, {4}},
                {"off", line_, {4, 2 * kR, 0}, kR, {}},
                {"end", line_, {10, 0, 0}, kR, {10}},
                {"beyond the end, within the tolerance", line_, {10 + 0.5 * kR, 0, 0}, kR, {10}},
                {"beyond the end", line_, {10 + 2 * kR, 0, 0}, kR, {}},
                {"wide tolerance", line_, {4, 3, 0}, 20, {4}},
                {"closing point", circle_, {10, 0, 0}, kR, {0, 10 * Vyr2PI}},
                {"opposite the closing point", circle_, {-10, 0, 0}, kR, {10 * VyrPI}}};
  // With a tolerance of 20 the whole line is near enough to (4, 3, 0), yet only the foot at 4 is
  // expected and not the ends as well.
  for (const auto& c : curves) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VyrInclusionPtCrv> found(
        VyrCreateInclusion(factory_, nullptr, c.point, c.curve, c.tolerance));
    ASSERT_EQ(found->GetNumberOfPoints(), static_cast<int>(c.params.size()));
    for (double param : c.params) {
      ASSERT_TRUE(found->NextPoint());
      EXPECT_NEAR(found->GetCurveParam().GetParam(), param, 1e-9);
    }
    // After the last place the walk has to stop, so a count that is too small would show as well.
    EXPECT_FALSE(found->NextPoint());
  }

  // The pole of the sphere counts once although every U leads to it. Slightly beyond the end of
  // the cylinder, by half the tolerance, the end itself is the answer.
  const struct {
    const char* name;
    VyrSurface* surface;
    VyrMathPoint point;
    int count;
  } surfaces[] = {{"plane", plane_, {3, 4, 0.9 * kR}, 1},
                  {"off the plane", plane_, {3, 4, 1.1 * kR}, 0},
                  {"cylinder", cylinder_, {0, 10, 5}, 1},
                  {"seam", cylinder_, {10, 0, 5}, 2},
                  {"end of the cylinder", cylinder_, {0, 10, 50}, 1},
                  {"just beyond its end", cylinder_, {0, 10, 50 + 0.5 * kR}, 1},
                  {"beyond its end", cylinder_, {0, 10, 51}, 0},
                  {"pole", sphere_, {0, 0, 10}, 1},
                  {"corner of both seams", torus_, {15, 0, 0}, 4}};
  for (const auto& s : surfaces) {
    SCOPED_TRACE(s.name);
    const std::unique_ptr<VyrInclusionPtSur> found(VyrCreateInclusion(factory_, nullptr, s.point, s.surface, kR));
    EXPECT_EQ(found->GetNumberOfPoints(), s.count);
    while (found->NextPoint()) EXPECT_LE(s.surface->EvalPoint(found->GetSurParam()).DistanceTo(s.point), kR);
  }
}

// A foot is where the way from the point meets the shape at a right angle, or along the direction
// if one is given. Beyond the end of the line, at x = 11, there is none, and the end doesn't stand
// in for it. On the axis of the circle each of its points is a foot, so the answer is one stretch
// and no places.
TEST_F(PointOperators, ProjectionAnswersFeetOnly) {
  const VyrMathDirection up(0, 0, 1), along(1, 0, 0);
  const struct {
    const char* name;
    VyrCurve* curve;
    VyrMathPoint point;
    const VyrMathDirection* direction;
    int places, stretches;
  } curves[] = {{"foot", line_, {4, 3, 0}, nullptr, 1, 0},
                {"foot at the end", line_, {10, 3, 0}, nullptr, 1, 0},
                {"no foot", line_, {11, 3, 0}, nullptr, 0, 0},
                {"near and far side", circle_, {30, 0, 0}, nullptr, 2, 0},
                {"centre", circle_, {0, 0, 0}, nullptr, 0, 1},
                {"above the centre", circle_, {0, 0, 7}, nullptr, 0, 1},
                {"along a direction, both ways", circle_, {0, 0, 0}, &along, 2, 0},
                {"past the curve", circle_, {0, 0, 0}, &up, 0, 0}};
  for (const auto& c : curves) {
    SCOPED_TRACE(c.name);
    VyrPoint* point = Keep(factory_->CreateCartesianPoint(c.point));
    const std::unique_ptr<VyrProjectionPtCrv> found(
        VyrCreateProjection(factory_, nullptr, point, c.curve, c.direction));
    EXPECT_EQ(found->GetNumberOfPoints(), c.places);
    EXPECT_EQ(found->GetNumberOfCurves(), c.stretches);
  }
  VyrSphere* const cap = Keep(factory_->CreateSphere(VyrMathAxis(), 10, 1, 2, 0.5, 1));
  const struct {
    const char* name;
    VyrSurface* surface;
    VyrMathPoint point;
    const VyrMathDirection* direction;
    // In rising order, as the answers are compared one by one. From 32 beside the torus they are
    // 32 - 25, 32 - 15, 32 + 15 and 32 + 25. Along X at height 3 the sphere is met both ways at
    // the root of 100 - 9. Where a whole circle or surface is equally far, as from the centre of a
    // sphere, one place stands for all.
    std::vector<double> distances;
  } surfaces[] = {{"plane", plane_, {1000, 2000, 7}, nullptr, {7}},
                  {"cylinder", cylinder_, {15, 0, 7}, nullptr, {5, 25}},
                  {"sphere", sphere_, {0, 0, 12}, nullptr, {2, 22}},
                  {"beside a sphere's axis", sphere_, {3, 0, 4}, nullptr, {5, 15}},
                  {"torus", torus_, {0, 32, 0}, nullptr, {7, 17, 47, 57}},
                  {"centre of a sphere", sphere_, {0, 0, 0}, nullptr, {10}},
                  {"hardly beside it", sphere_, {0, 1e-6, 0}, nullptr, {10 - 1e-6}},
                  {"centre of a part that the exact feet miss", cap, {0, 0, 0}, nullptr, {10}},
                  {"hardly beside an axis", cylinder_, {1e-6, 0, 7}, nullptr, {10 - 1e-6}},
                  {"centre of a torus", torus_, {0, 0, 0}, nullptr, {15, 25}},
                  {"centre of a torus's section", torus_, {0, 20, 0}, nullptr, {5, 35, 45}},
                  {"through a sphere", sphere_, {0, 0, 3}, &along, {std::sqrt(91), std::sqrt(91)}},
                  {"past a plane", plane_, {0, 0, 3}, &along, {}}};
  for (const auto& s : surfaces) {
    SCOPED_TRACE(s.name);
    VyrPoint* point = Keep(factory_->CreateCartesianPoint(s.point));
    const std::unique_ptr<VyrProjectionPtSur> found(
        VyrCreateProjection(factory_, nullptr, point, s.surface, s.direction));
    // Stops here if the count is wrong, as the loop relies on an answer for each distance.
    ASSERT_EQ(found->GetNumberOfPoints(), static_cast<int>(s.distances.size()));
    for (double distance : s.distances) {
      found->NextPoint();
      EXPECT_NEAR(found->GetDistance(), distance, 1e-9);
    }
  }
}

TEST_F(PointOperators, NearestPlacesFollowLimitsAndStarts) {
  const std::unique_ptr<VyrDistanceMinPtCrv> onCircle(
      VyrCreateDistanceMin(factory_, nullptr, VyrMathPoint(20, 1, 0), circle_));
  // The point is the root of 20 * 20 + 1 from the centre, less the radius 10.
  EXPECT_NEAR(onCircle->GetDistance(), std::sqrt(401) - 10, 1e-12);
  // The nearest place lies outside these limits, so the answer moves to the closer end, a quarter
  // of the way round.
  onCircle->SetLimits(VyrCrvLimits({10 * VyrPIBY2, circle_}, {10 * VyrPI, circle_}));
  EXPECT_NEAR(onCircle->GetCurveParam().GetParam(), 10 * VyrPIBY2, 1e-12);
  // That end is about 21.9 away, so nothing is left within 5, and the distance then reads
  // VyrMathInfinite.
  onCircle->SetMaxDistance(5);
  EXPECT_FALSE(onCircle->HasSolution());
  EXPECT_EQ(onCircle->GetDistance(), VyrMathInfinite);

  // The local minimum near the start, not the nearest one.
  VyrRawColldouble knots{0, 30};
  VyrRawCollint multiplicities{4, 4};
  VyrCurve* bow =
      Keep(factory_->CreateNurbsCurve(3, knots, multiplicities, {{0, 0, 0}, {0, 20, 0}, {20, 20, 0}, {20, 0, 0}}));
  // The bow is symmetrical about x = 10, with its middle at parameter 15. From (9, 2) the left leg
  // is nearer, but a start at 28 must lead to the right one.
  VyrDistanceMinPtCrv local(factory_, nullptr, {9, 2, 0}, bow);
  EXPECT_LT(local.GetCurveParam().GetParam(), 15);
  local.SetStartingParam({28, bow});
  EXPECT_GT(local.GetCurveParam().GetParam(), 15);

  const std::unique_ptr<VyrDistanceMinPtSur> feet(
      VyrCreateDistanceMin(factory_, nullptr, VyrMathPoint(0, 32, 0), torus_));
  // The same four feet as in the projection above, at 7, 17, 47 and 57.
  EXPECT_EQ(feet->GetNumberOfPoints(), 4);
  // From a start on the other side of the seam the answer still lies inside the limits.
  feet->SetInit({15, -1, 0}, {0.5, 0, torus_});
  EXPECT_EQ(feet->GetNumberOfPoints(), 1);
  // Seen from the axis the point lies about 20 * atan(1 / 15) = 1.33 before the seam in U, though
  // the start was 0.5 behind it. The answer is therefore near the high limit and not a negative U.
  EXPECT_GT(feet->GetSurParam().GetU(), 20 * Vyr2PI - 2);
  feet->SetPoint({0, 32, 0});
  feet->SetMaxDistance(20);
  // A new point brings all four feet back into question, and those at 7 and 17 are within 20.
  EXPECT_EQ(feet->GetNumberOfPoints(), 2);
  feet->SetLimits(VyrSurLimits({0, -1, torus_}, {10, 1, torus_}));
  // The feet lie a quarter of the way round or opposite, at U of about 31.4 and beyond, while the
  // limits end at 10. The search for feet doesn't fall back on the border.
  EXPECT_EQ(feet->GetNumberOfPoints(), 0);
  // The same question with the borders included: now the nearest place on the border counts, at U
  // = 10, the limit closest to the foot.
  const std::unique_ptr<VyrDistanceMinPtSur> withBorder(VyrCreateDistanceMinLim(
      factory_, nullptr, VyrMathPoint(0, 32, 0), torus_, VyrSurLimits({0, -1, torus_}, {10, 1, torus_})));
  ASSERT_EQ(withBorder->GetNumberOfPoints(), 1);
  EXPECT_NEAR(withBorder->GetSurParam().GetU(), 10, 1e-12);
}

// A roof of two flat sides, and a curve with a corner: the point is nearest to the ridge.
TEST_F(PointOperators, CreasesAndCornersAreNearest) {
  // The inner knot at 10 makes the ridge, which runs along Y at x = 0 and z = 5.
  VyrSurface* roof =
      Keep(factory_->CreateNurbsSurface(1, {0, 10, 20}, {2, 1, 2}, 1, {0, 10}, {2, 2},
                                        {{-9, 0, 0}, {0, 0, 5}, {9, 0, 0}, {-9, 10, 0}, {0, 10, 5}, {9, 10, 0}}));
  const std::unique_ptr<VyrDistanceMinPtSur> onRoof(
      VyrCreateDistanceMin(factory_, nullptr, VyrMathPoint(1, 4, 12), roof));
  ASSERT_EQ(onRoof->GetNumberOfPoints(), 1);
  // The nearest place is (0, 4, 5), 1 and 7 away from the point. No foot exists on either side,
  // since each perpendicular would meet its plane beyond the ridge; a search for feet alone would
  // find nothing.
  EXPECT_NEAR(onRoof->GetDistance(), std::hypot(1, 7), 1e-12);
  // The outline of the roof as a curve, with the same corner and so the same distance.
  VyrCurve* bend = Keep(factory_->CreateNurbsCurve(1, {0, 10, 20}, {2, 1, 2}, {{-9, 0, 0}, {0, 0, 5}, {9, 0, 0}}));
  const std::unique_ptr<VyrDistanceMinPtCrv> onBend(
      VyrCreateDistanceMin(factory_, nullptr, VyrMathPoint(1, 0, 12), bend));
  EXPECT_NEAR(onBend->GetDistance(), std::hypot(1, 7), 1e-12);
}

// Points are made on the very object that was asked about.
TEST_F(PointOperators, MakesPointsOnTheInput) {
  const std::unique_ptr<VyrInclusionPtCrv> onCurve(
      VyrCreateInclusion(factory_, nullptr, VyrMathPoint(4, 0, 0), line_, kR));
  VyrPoint* point = Keep(onCurve->CreatePoint());
  // The type is asserted first because the static_cast below checks nothing itself.
  ASSERT_TRUE(point->IsATypeOf(0x4300003));
  EXPECT_EQ(static_cast<VyrPointOnCurve*>(point)->GetCurve(), line_);
  // The point just made on the line is the input here, so this goes through the form that takes a
  // point object and not coordinates.
  const std::unique_ptr<VyrInclusionPtSur> onSurface(VyrCreateInclusion(factory_, nullptr, point, plane_, kR));
  point = Keep(onSurface->CreatePoint());
  ASSERT_TRUE(point->IsATypeOf(0x4400003));
  EXPECT_EQ(static_cast<VyrPointOnSurface*>(point)->GetSurface(), plane_);
  // A null surface gives no operator. The cast is needed to choose the form for surfaces, as a
  // bare nullptr would suit the one for curves equally well.
  EXPECT_EQ(VyrCreateInclusion(factory_, nullptr, VyrMathPoint(), static_cast<VyrSurface*>(nullptr), kR), nullptr);
}

}  // namespace
