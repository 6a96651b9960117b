/*
 * Checks the search for the nearest places of two shapes and the search for feet, against dense
 * sampling of random splines and against distances known from formulas for cones, cylinders and
 * spheres. Points, curves and surfaces are wrapped in views, a piece tree is built on each view,
 * and a search takes two trees. Random shapes and points come from one generator in the fixture,
 * so a draw that is added or moved changes what is drawn after it in the same test.
 */
#include <gtest/gtest.h>

#include <random>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrSphere.h"

namespace {

using View = std::shared_ptr<const VyrGeoView>;
// Besides being passed to the searches for feet, this sets how far outside a patch a foot may
// still count in the last test.
constexpr double kResolution = 1e-3;

// Free-form geometry from one seed, against which a search is compared with dense sampling.
class Nearest : public FactoryTest {
protected:
  // The braces make the draws run from left to right, so x, y and z take their numbers from the
  // generator in a fixed order.
  VyrMathPoint MakePoint(double size) {
    std::uniform_real_distribution<double> coordinate(-size, size);
    return {coordinate(random_), coordinate(random_), coordinate(random_)};
  }
  // The end knots count four times and the inner ones once, which for degree 3 ties a curve to its
  // end poles and calls for spans + 3 poles. With 6 spans the multiplicities add up to 13, and 13
  // - 4 = 9. The loops that make the poles rely on this.
  static void MakeKnots(int spans, double step, VyrRawColldouble& knots, VyrRawCollint& multiplicities) {
    for (int i = 0; i <= spans; ++i) {
      knots.Append(i * step);
      multiplicities.Append(i == 0 || i == spans ? 4 : 1);
    }
  }
  // A cubic that wanders through a cube.
  View MakeCurve(int spans, double size) {
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    MakeKnots(spans, size, knots, multiplicities);
    std::vector<VyrMathPoint> poles;
    for (int i = 0; i < spans + 3; ++i) poles.push_back(MakePoint(size));
    return VyrMakeView(Keep(factory_->CreateNurbsCurve(3, knots, multiplicities, poles)));
  }
  // A bicubic sheet with bumps, over a square.
  View MakeSurface(int spans, double size, double bumps) {
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    // The step is size / spans, so the parameters cover 0 to size, as wide as the square itself.
    // One set of knots serves both directions.
    MakeKnots(spans, size / spans, knots, multiplicities);
    std::vector<VyrMathPoint> poles;
    for (int j = 0; j < spans + 3; ++j) {
      for (int i = 0; i < spans + 3; ++i) {
        // For size 100 and 5 spans the poles are about 14.3 apart before each coordinate is moved
        // by up to 12, so neighbours may even pass each other.
        poles.push_back(VyrMathPoint(size * i / (spans + 2) - size / 2, size * j / (spans + 2) - size / 2, 0) +
                        (MakePoint(bumps) - VyrMathO));
      }
    }
    return VyrMakeView(Keep(factory_->CreateNurbsSurface(3, knots, multiplicities, 3, knots, multiplicities, poles)));
  }

  // googletest makes a new fixture for each test, so a test starts from this seed whatever ran
  // before it.
  std::mt19937 random_{20240607};
};

std::vector<VyrMathPoint> Sample(const VyrGeoView& view, int steps) {
  std::vector<VyrMathPoint> points;
  const int n = view.GetDimension();
  // A direction that the view lacks is run once, at ratio 0: a point gives one sample, a curve
  // steps + 1 and a surface the square of that. The last ratio is 1, so the ends are included.
  // Because of the division steps must be at least 1, even for a point.
  for (int i = 0; i <= (n > 0 ? steps : 0); ++i) {
    for (int j = 0; j <= (n > 1 ? steps : 0); ++j) {
      const VyrGeoRange& range = view.GetRange();
      const double at[2] = {std::lerp(range.low[0], range.high[0], double(i) / steps),
                            std::lerp(range.low[1], range.high[1], double(j) / steps)};
      points.push_back(view.EvalPoint(at));
    }
  }
  return points;
}

// The search is never beaten by the samples, and not much better than they are.
void CheckGlobal(const View& a, const View& b, int stepsA, int stepsB, double coarse) {
  VyrPieceTree treeA(a), treeB(b);
  VyrGeoPlace place;
  // A failure here leaves just this function, and the calling test goes on with its next check.
  ASSERT_TRUE(VyrFindNearest(treeA, treeB, VyrMathInfinite, place));
  EXPECT_NEAR(a->EvalPoint(place.a).DistanceTo(b->EvalPoint(place.b)), place.distance, 1e-12);
  double least = VyrMathInfinite;
  const std::vector<VyrMathPoint> pointsB = Sample(*b, stepsB);
  for (const VyrMathPoint& p : Sample(*a, stepsA)) {
    for (const VyrMathPoint& q : pointsB) least = std::min(least, p.SquareDistanceTo(q));
  }
  least = std::sqrt(least);
  // The samples are places on the shapes themselves, so the least distance cannot exceed theirs
  // but for rounding. The next limit is the error of the sampling, so coarse has to grow when the
  // steps are made fewer.
  EXPECT_LE(place.distance, least + 1e-7);
  EXPECT_GE(place.distance, least - coarse);
}

TEST_F(Nearest, IsGlobalAgainstDenseSampling) {
  for (int run = 0; run < 80; ++run) {
    SCOPED_TRACE(run);
    const View curve = MakeCurve(6, 50), surface = MakeSurface(5, 100, 12);
    CheckGlobal(VyrMakeView(MakePoint(70)), curve, 1, 3000, 0.1);
    CheckGlobal(VyrMakeView(MakePoint(70)), surface, 1, 200, 0.7);
    CheckGlobal(MakeCurve(5, 50), curve, 400, 400, 2);
    // 151 samples on the curve against 81 * 81 on the surface make 990711 pairs, so this is done
    // in one run of four.
    if (run % 4 == 0) CheckGlobal(MakeCurve(3, 50), surface, 150, 80, 2);
  }
}

// Every dip of the distance along a curve, and every foot, ends included.
TEST_F(Nearest, FindsEveryLocalMinimumAndFoot) {
  constexpr int kSamples = 4000;
  for (int run = 0; run < 300; ++run) {
    SCOPED_TRACE(run);
    const View curve = MakeCurve(6, 50);
    VyrPieceTree point(VyrMakeView(MakePoint(70))), tree(curve);
    // A point has no extent, so the middle of its whole piece is the random point itself.
    const VyrMathPoint from = point[VyrPieceTree::kWhole].middle.point;
    std::vector<double> distances;
    for (const VyrMathPoint& p : Sample(*curve, kSamples)) distances.push_back(p.DistanceTo(from));
    // An end is a minimum if the distance grows from it inward. Ends are not counted as feet,
    // which start from 0 here.
    int minima = (distances[0] < distances[1]) + (distances[kSamples] < distances[kSamples - 1]), feet = 0;
    for (int i = 1; i < kSamples; ++i) {
      // With the distances 3, 2, 4, 1 the 2 is a dip, so it is a minimum and a foot. The 4 is a
      // peak, where both flags are false, and adds a foot alone. The 1 is a minimum as an end,
      // which makes two of each.
      const bool falls = distances[i]<distances[i - 1], rises = distances[i + 1]> distances[i];
      minima += falls && rises;
      feet += falls == rises;
    }
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindFeet(point, tree, VyrMathInfinite, VyrFeetKind::Minima, kResolution, places, stretches);
    EXPECT_EQ(static_cast<int>(places.size()), minima);
    places.clear();
    VyrFindFeet(point, tree, VyrMathInfinite, VyrFeetKind::All, kResolution, places, stretches);
    EXPECT_EQ(static_cast<int>(places.size()), feet);
    EXPECT_TRUE(stretches.empty());
  }
}

// A cone opens from its tip at 45 degrees. The tip is no foot, but it is the nearest place for what lies behind it.
TEST_F(Nearest, TipsAreNearestAndNoFeet) {
  const View cone = VyrMakeView(
      Keep(factory_->CreateCone(VyrMathAxis(VyrMathPoint(0, 0, 5)), 5, VyrPIBY4, 0, Vyr2PI, -5 * std::sqrt(2.0), 50)));
  // The tip is at the origin, so the radius equals z. From (5, 0, 1) the near side is (5 - 1) /
  // sqrt(2) = sqrt(8) away, and the foot on the far side would fall behind the tip. From (0, 1, 5)
  // the far side has one too, at 6 / sqrt(2) = sqrt(18). For (1, 1, -5) just the tip is left, at
  // sqrt(27).
  const struct {
    VyrMathPoint point;
    std::vector<double> all, near;
  } cases[] = {{{5, 0, 1}, {std::sqrt(8.0)}, {std::sqrt(8.0)}},
               {{0, 1, 5}, {std::sqrt(8.0), std::sqrt(18.0)}, {std::sqrt(8.0)}},
               {{1, 1, -5}, {}, {std::sqrt(27.0)}}};
  for (const auto& one : cases) {
    for (const VyrFeetKind kind : {VyrFeetKind::All, VyrFeetKind::NearFeet}) {
      VyrPieceTree point(VyrMakeView(one.point)), tree(cone);
      std::vector<VyrGeoPlace> places;
      std::vector<VyrGeoStretch> stretches;
      VyrFindFeet(point, tree, VyrMathInfinite, kind, kResolution, places, stretches);
      std::vector<double> distances;
      for (const VyrGeoPlace& place : places) distances.push_back(place.distance);
      // The expected distances are listed in rising order, and the test does not depend on the
      // order of the places found.
      std::sort(distances.begin(), distances.end());
      const std::vector<double>& expected = kind == VyrFeetKind::All ? one.all : one.near;
      ASSERT_EQ(distances.size(), expected.size());
      for (std::size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(distances[i], expected[i], 1e-9);
    }
  }
}

// Half-way it is farthest from the surface, however near the middle of that it stays for a while.
TEST_F(Nearest, LinesThroughTheMiddleOfARoundSurfaceAreLeastAtTheirEnds) {
  constexpr double kRadius = 10;
  VyrSurface* const tube = factory_->CreateCylinder({}, kRadius, 0, Vyr2PI, -20, 20);
  VyrSurface* const half = factory_->CreateCylinder({}, kRadius, 0, VyrPI, -20, 20);
  // Inside the tube and the ball the distance is the radius less the distance from the middle, so
  // both ends are minima. The half tube lies at y >= 0: its line has distance 7 at y = 3, 10 in
  // the middle and sqrt(109) at y = -3, so one end remains.
  const struct {
    VyrSurface* surface;
    VyrMathVector end;
    std::vector<double> distances;
  } cases[] = {{Keep(tube), {0.003, 0, 5}, {kRadius - 0.003, kRadius - 0.003}},
               {Keep(half), {0, 3, 0}, {kRadius - 3}},
               {Keep(factory_->CreateSphere({}, kRadius)), {0.003, 0, 5}, {kRadius - 5, kRadius - 5}}};
  for (const auto& [surface, end, distances] : cases) {
    SCOPED_TRACE(surface->GetTypeName());
    VyrPieceTree a(VyrMakeView(Keep(factory_->CreateLine(VyrMathO - end, VyrMathO + end)))), b(VyrMakeView(surface));
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindFeet(a, b, 100, VyrFeetKind::Minima, kResolution, places, stretches);
    EXPECT_TRUE(stretches.empty());
    ASSERT_EQ(places.size(), distances.size());
    for (std::size_t i = 0; i < places.size(); ++i) EXPECT_NEAR(places[i].distance, distances[i], 1e-5);
  }
}

// A sphere has two feet for each point, however close to its poles; a patch of it keeps those that lie on it.
TEST_F(Nearest, FeetNextToPolesAreFoundOnce) {
  constexpr double kRadius = 30;
  const View sphere = VyrMakeView(Keep(factory_->CreateSphere(VyrMathAxis(), kRadius)));
  const View octant = VyrMakeView(Keep(MakeRationalOctant(*factory_, kRadius)));
  for (const double height : {31, 60, 300, 29, 10, -20}) {
    for (const double size : {30.0, 1.0, 1e-2, 1e-3, 1e-4, 1e-7}) {
      SCOPED_TRACE(testing::Message() << "beside the axis by " << size << " at the height " << height);
      for (int run = 0; run < 10; ++run) {
        const VyrMathPoint beside = MakePoint(size), at(beside.GetX(), beside.GetY(), height);
        const double distance = at.DistanceTo(VyrMathO);
        // The list copies the shared pointers, which still compare equal to the originals, so
        // surface == sphere below tells which of the two is being tested.
        for (const View& surface : {sphere, octant}) {
          VyrPieceTree point(VyrMakeView(at)), tree(surface);
          std::vector<VyrGeoPlace> places;
          std::vector<VyrGeoStretch> stretches;
          VyrFindFeet(point, tree, VyrMathInfinite, VyrFeetKind::All, kResolution, places, stretches);
          // Feet outside the patch may count up to the resolution.
          int least = 0, most = 0;
          for (const double side : {kRadius, -kRadius}) {
            // The feet lie where the line through the centre and the point meets the sphere, on
            // both sides. None of the heights is 0, so distance cannot vanish.
            const VyrMathVector foot = (at - VyrMathO) * (side / distance);
            // The octant is where no coordinate is negative, so the smallest one decides. Between
            // -0.0015 and 0 a foot may be found or not, which is why there are two bounds; for the
            // sphere both are 2.
            const double inside = std::min({foot.GetX(), foot.GetY(), foot.GetZ()});
            least += surface == sphere || inside >= 0;
            most += surface == sphere || inside >= -1.5 * kResolution;
          }
          EXPECT_GE(static_cast<int>(places.size()), least);
          EXPECT_LE(static_cast<int>(places.size()), most);
          for (const VyrGeoPlace& place : places) {
            // From height 31 on the axis the feet are 1 and 61 away, from height 10 they are 20
            // and 40. Each place found must match one of the two.
            EXPECT_LT(std::min(std::abs(place.distance - std::abs(distance - kRadius)),
                               std::abs(place.distance - distance - kRadius)),
                      1e-6);
          }
        }
      }
    }
  }
}

}  // namespace
