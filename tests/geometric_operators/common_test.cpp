/*
 * Looks for what two curves, or a curve and a surface, have in common and compares the answer with
 * known values. Each input is a view wrapped in a VyrPieceTree; VyrFindCommon takes two trees and
 * fills one list with single places and another with stretches where the inputs run together.
 * Known answers are put into a Case, which Check runs. The tests with random curves that cross
 * call VyrFindCommon themselves and count the crossings a second way, from dense samples. The
 * closing test drives VyrVisitPairs directly, with a callback that settles nothing.
 */
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "FactoryGuard.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

using View = std::shared_ptr<const VyrGeoView>;
// Handed to the search as both of its tolerances. Many cases sit at 0.9 or 1.1 times this length,
// but the line that grazes a sphere has coordinates worked out for 1e-3 and needs new ones if this
// changes.
constexpr double kR = 1e-3;

class Common : public FactoryTest {
protected:
  View MakeLine(const VyrMathPoint& a, const VyrMathPoint& b) { return VyrMakeView(Keep(factory_->CreateLine(a, b))); }
  // start and end are angles, while the curve's parameter is the length along the arc: from 5 to 8
  // at radius 10 it runs from 50 to 80.
  View MakeArc(const VyrMathPoint& centre, double radius, double start = 0, double end = Vyr2PI) {
    return VyrMakeView(Keep(factory_->CreateCircle(VyrMathPlane(centre, {1, 0, 0}, {0, 1, 0}), radius, start, end)));
  }
};

// What is expected, told by parameters on a alone, so swapping a and b changes the numbers. The
// points must ascend, since Check sorts the places it finds; stretches are compared in the order
// in which the search gives them.
struct Case {
  const char* name;
  View a, b;
  std::vector<double> points;                        // parameters on the first input
  std::vector<std::pair<double, double>> stretches;  // likewise
};

void Check(const Case& c) {
  SCOPED_TRACE(c.name);
  VyrPieceTree a(c.a), b(c.b);
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(a, b, kR, kR, places, stretches);
  std::sort(places.begin(), places.end(), [](const auto& p, const auto& q) { return p.a[0] < q.a[0]; });
  ASSERT_EQ(places.size(), c.points.size());
  ASSERT_EQ(stretches.size(), c.stretches.size());
  for (std::size_t i = 0; i < places.size(); ++i) {
    // A touch fixes its parameter badly: on a circle of radius 10, a step of 1e-4 along the
    // tangent changes the distance by 5e-10. Hence the wider margin here than for the ends of
    // stretches.
    EXPECT_NEAR(places[i].a[0], c.points[i], 1e-4);
    EXPECT_LE(c.a->EvalPoint(places[i].a).DistanceTo(c.b->EvalPoint(places[i].b)), kR);
  }
  for (std::size_t i = 0; i < stretches.size(); ++i) {
    EXPECT_NEAR(stretches[i].start.a[0], c.stretches[i].first, 1e-9);
    EXPECT_NEAR(stretches[i].end.a[0], c.stretches[i].second, 1e-9);
    EXPECT_LE(stretches[i].distance, kR * (1 + 1e-6));
  }
}

// The parameter of line equals x, so many answers can be read off the coordinates. The tangent
// from x = -20 meets the circle at x = 0, which is 20 along it; the small circle inside touches at
// (0, -10), three quarters round, which gives 5 * 1.5 * pi. The secant passes the seam of the
// circle, and that place counts once, at 0, not again at the full turn.
TEST_F(Common, CrossingsTouchesAndStretchesOfCurves) {
  const View line = MakeLine({0, 0, 0}, {10, 0, 0}), circle = MakeArc({0, 0, 0}, 10);
  const double turn = 10 * Vyr2PI;
  for (const Case& c : std::initializer_list<Case>{
           {"crossing", line, MakeLine({1, -5, 0}, {1, 5, 0}), {1}, {}},
           {"end on the other", line, MakeLine({1, 0, 0}, {1, 5, 0}), {1}, {}},
           {"corner", line, MakeLine({0, 0, 0}, {0, 5, 0}), {0}, {}},
           {"within the resolution only", line, MakeLine({1, -5, 0.9 * kR}, {1, 5, 0.9 * kR}), {1}, {}},
           {"just too far", line, MakeLine({1, -5, 1.1 * kR}, {1, 5, 1.1 * kR}), {}, {}},
           {"one continues the other", line, MakeLine({10, 0, 0}, {20, 0, 0}), {10}, {}},
           {"running together in part", line, MakeLine({20, 0, 0}, {4, 0, 0}), {}, {{4, 10}}},
           {"one inside the other", line, MakeLine({3, 0, 0}, {5, 0, 0}), {}, {{3, 5}}},
           {"beside each other within the resolution", line, MakeLine({20, kR / 2, 0}, {4, kR / 2, 0}), {}, {{4, 10}}},
           {"circles within the resolution", circle, MakeArc({0, 0, 0}, 10 + kR / 2), {}, {{0, turn}}},
           {"side by side", line, MakeLine({0, 2 * kR, 0}, {10, 2 * kR, 0}), {}, {}},
           {"secant", circle, MakeLine({-20, 0, 0}, {20, 0, 0}), {0, turn / 2}, {}},
           {"tangent", MakeLine({-20, 10, 0}, {20, 10, 0}), circle, {20}, {}},
           {"tangent at the seam", MakeLine({10, -20, 0}, {10, 20, 0}), circle, {20}, {}},
           {"circles touch outside", MakeArc({30, 0, 0}, 20), circle, {20 * VyrPI}, {}},
           {"circles touch inside", MakeArc({0, -5, 0}, 5), circle, {5 * 1.5 * VyrPI}, {}},
           {"same circle", circle, MakeArc({0, 0, 0}, 10), {}, {{0, turn}}},
           {"arc over the other's seam", MakeArc({0, 0, 0}, 10, 5, 8), circle, {}, {{50, 80}}},
           {"line into arc", MakeLine({-20, 10, 0}, {0, 10, 0}), MakeArc({0, 0, 0}, 10, 0, VyrPIBY2), {20}, {}}}) {
    Check(c);
  }
}

TEST_F(Common, CrossingsTouchesAndStretchesOfCurvesAndSurfaces) {
  const View plane = VyrMakeView(Keep(factory_->CreatePlane(VyrMathPlane())));
  const View cylinder = VyrMakeView(Keep(factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, -50, 50)));
  const View sphere = VyrMakeView(Keep(factory_->CreateSphere(VyrMathAxis(), 10)));
  const View torus = VyrMakeView(Keep(factory_->CreateTorus(VyrMathAxis(), 20, 5, 0, Vyr2PI, -VyrPI, VyrPI)));
  const View meridian =
      VyrMakeView(Keep(factory_->CreateCircle(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}), 10, 0, Vyr2PI)));
  const double turn = 10 * Vyr2PI;
  for (const Case& c : std::initializer_list<Case>{
           {"through a plane", MakeLine({1, 2, -5}, {1, 2, 5}), plane, {5}, {}},
           {"stops on a plane", MakeLine({1, 2, 0.9 * kR}, {1, 2, 5}), plane, {0}, {}},
           {"stops short of a plane", MakeLine({1, 2, 1.1 * kR}, {1, 2, 5}), plane, {}, {}},
           {"in a plane", MakeArc({1, 1, 0}, 10), plane, {}, {{0, turn}}},
           {"through the seam", MakeLine({-20, 0, 2}, {20, 0, 2}), cylinder, {10, 30}, {}},
           {"tangent to a cylinder", MakeLine({-20, 10, 2}, {20, 10, 2}), cylinder, {20}, {}},
           {"ruling on the seam", MakeLine({10, 0, -20}, {10, 0, 20}), cylinder, {}, {{0, 40}}},
           {"leaves a cylinder's end", MakeLine({0, 10, 40}, {0, 10, 60}), cylinder, {}, {{0, 10}}},
           {"circle on a cylinder", MakeArc({0, 0, 5}, 10), cylinder, {}, {{0, turn}}},
           {"through both poles", MakeLine({0, 0, -20}, {0, 0, 20}), sphere, {10, 30}, {}},
           {"begins just before it grazes a sphere",
            MakeLine({-0.0335, 10 - 0.001005, 0}, {10, 10.3, 0}),
            sphere,
            {0.0335},
            {}},
           {"hardly through a sphere",
            MakeLine({-1, 10 - 1.05 * kR, 0}, {1, 10 - 1.05 * kR, 0}),
            sphere,
            {1 - std::sqrt(2.1 * kR * 10), 1 + std::sqrt(2.1 * kR * 10)},
            {}},
           {"tangent at a pole", MakeLine({-20, 0, 10}, {20, 0, 10}), sphere, {20}, {}},
           {"meridian over both poles", meridian, sphere, {}, {{0, turn}}},
           {"through a torus", MakeLine({-40, 0, 0}, {40, 0, 0}), torus, {15, 25, 55, 65}, {}}}) {
    Check(c);
  }
}

// Their distance has many least places, none of them sharp.
TEST_F(Common, CurvesThatPartByHardlyAnythingRunTogether) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> shift(-1, 1);
  for (int turn = 0; turn < 20; ++turn) {
    std::vector<VyrMathPoint> poles[2];
    for (int i = 0; i < 6; ++i) {
      poles[0].push_back({2.0 * i, shift(random), shift(random)});
      // Moves a pole by at most sqrt(3) * 1e-5. The curves share their knots, so at equal
      // parameters they part by no more than that, far below kR, and the whole range from 0 to 10
      // is one stretch.
      poles[1].push_back(poles[0].back() + VyrMathVector(shift(random), shift(random), shift(random)) * 1e-5);
    }
    const auto makeCurve = [&](int k) {
      return VyrMakeView(Keep(factory_->CreateNurbsCurve(3, {0, 3, 6, 10}, {4, 1, 1, 4}, poles[k])));
    };
    Check({"nearly equal", makeCurve(0), makeCurve(1), {}, {{0, 10}}});
  }
}

// Whether a range holds a place within the resolution is only told by ranges far smaller than that. Rounding alone
// parts no curves.
TEST_F(Common, CurvesSideBySideAtTheResolution) {
  // right and up are unit vectors square to each other, so across is the unit normal of the plane
  // that holds the first curve. Shifting along it keeps the distance the same everywhere, and the
  // slanted directions bring rounding into the coordinates.
  const VyrMathVector right(0.8, 0, 0.6), up(0.36, 0.8, -0.48), across = right ^ up;
  for (const double apart : {kR, 1.00001 * kR, 1.0001 * kR, 1.001 * kR}) {
    std::vector<VyrMathPoint> poles[2];
    for (const double height : {0, 1, 3, -1, 0, 2}) {
      poles[0].push_back(VyrMathO + right * (2.0 * poles[0].size()) + up * height);
      poles[1].push_back(poles[0].back() + across * apart);
    }
    const auto makeCurve = [&](int k) {
      return VyrMakeView(Keep(factory_->CreateNurbsCurve(3, {0, 3, 6, 10}, {4, 1, 1, 4}, poles[k])));
    };
    using Stretches = std::vector<std::pair<double, double>>;
    // The exact comparison holds because the list contains kR itself. At 1.00001 kR the excess is
    // just 1e-8, and already neither a stretch nor a place may be found.
    Check({"side by side", makeCurve(0), makeCurve(1), {}, apart == kR ? Stretches{{0, 10}} : Stretches()});
  }
}

// The top circle of a ring, from the place where a line touches it: the line stays with the ring for long, and leaves
// it with the fourth power of the way.
TEST_F(Common, ALineStaysLongOnTheTopOfARing) {
  for (const double size : {1.0, 100.0, 10000.0}) {
    const double major = 4 * size, minor = 2 * size;
    const View ring = VyrMakeView(Keep(factory_->CreateTorus(VyrMathAxis(), major, minor, 0, VyrPI, 0, VyrPI)));
    VyrPieceTree a(MakeLine({0, major, minor}, {major, major, minor})), b(ring);
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindCommon(a, b, kR, kR, places, stretches);
    EXPECT_EQ(places.size(), 0u);
    ASSERT_EQ(stretches.size(), 1u);
    // At w outwards from the top circle, the line is hypot(w, minor) - minor away from the ring;
    // setting this to kR gives outwards. The way x along the line then follows from hypot(x,
    // major) = major + outwards. With size 1, outwards is about 0.063 and the line leaves at about
    // 0.714.
    const double outwards = std::sqrt(kR * (2 * minor + kR));
    EXPECT_NEAR(stretches[0].start.a[0], 0, 1e-9);
    EXPECT_NEAR(stretches[0].end.a[0], std::sqrt(outwards * (2 * major + outwards)), kR);
  }
}

// As the edge of a block that is set a little askew on a rounded one.
TEST_F(Common, ALineTouchesARoundSurfaceAtAFlatAngle) {
  // The axis of the pipe is y, its third direction, and the line lies in the plane x = r that
  // touches the pipe along a ruling. It climbs by 0.01 per unit, so it stays within kR for about
  // 95 to each side of the touch, yet one place is expected and no stretch.
  const double r = 450, slope = 0.01;
  const View line = MakeLine({r, -300, -300 * slope}, {r, 500, 500 * slope});
  const double touch = 300 * std::hypot(1, slope);
  const VyrMathAxis axis(VyrMathO, {0, 0, 1}, {1, 0, 0}, {0, 1, 0});
  const auto pipe = [&](double start, double end) {
    return VyrMakeView(Keep(factory_->CreateCylinder(axis, r, start, end, -1000, 1000)));
  };
  // Its ruling at the same place runs along y.
  const VyrMathAxis leaning(VyrMathO, {0, 0, -1}, {std::cos(0.2), std::sin(0.2), 0},
                            {-std::sin(0.2), std::cos(0.2), 0});
  const double height = r * std::sin(0.2);
  // The origin is drawn back by height along the leaning axis. From there r * cos(0.2) along the
  // second direction leads to (r, 0, 0), and the opening of 0.2 turns the ruling there by as much
  // as the axis leans, back onto y.
  VyrCone* const cone = factory_->CreateCone(VyrMathAxis(leaning.FromFrame(0, 0, -height), leaning.GetFirstDirection(),
                                                         leaning.GetSecondDirection(), leaning.GetThirdDirection()),
                                             r * std::cos(0.2), 0.2, 0, Vyr2PI, -1000, 1000);
  // The second pipe ends at a quarter turn, exactly on the ruling that the line touches, so the
  // place lies on the edge of the surface.
  for (const Case& one : std::vector<Case>{{"pipe", line, pipe(0, Vyr2PI), {touch}, {}},
                                           {"up to the fold", line, pipe(0, VyrPIBY2), {touch}, {}},
                                           {"cone", line, VyrMakeView(Keep(cone)), {touch}, {}}}) {
    Check(one);
  }
}

// Curves in one plane cross where the polygons through dense samples do.
TEST_F(Common, FindsEveryCrossingOfFreeFormCurves) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> coordinate(-50, 50);
  const auto makeCurve = [&] {
    constexpr int kSpans = 7;
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    for (int i = 0; i <= kSpans; ++i) {
      knots.Append(i * 30);
      multiplicities.Append(i == 0 || i == kSpans ? 4 : 1);
    }
    std::vector<VyrMathPoint> poles;
    for (int i = 0; i < kSpans + 3; ++i) {
      const double x = coordinate(random);
      poles.push_back({x, coordinate(random), 0});
    }
    return VyrMakeView(Keep(factory_->CreateNurbsCurve(3, knots, multiplicities, poles)));
  };
  const auto sample = [](const VyrGeoView& view) {
    std::vector<VyrMathPoint> points;
    for (int i = 0; i <= 1500; ++i) {
      const double t = std::lerp(view.GetRange().low[0], view.GetRange().high[0], i / 1500.0);
      points.push_back(view.EvalPoint(&t));
    }
    return points;
  };
  const auto side = [](const VyrMathPoint& a, const VyrMathPoint& b, const VyrMathPoint& p) {
    return ((b - a) ^ (p - a)).GetZ() > 0;
  };
  int total = 0;
  for (int run = 0; run < 150; ++run) {
    const View a = makeCurve(), b = makeCurve();
    VyrPieceTree treeA(a), treeB(b);
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindCommon(treeA, treeB, kR, kR, places, stretches);
    const std::vector<VyrMathPoint> p = sample(*a), q = sample(*b);
    std::size_t crossings = 0;
    for (std::size_t i = 1; i < p.size(); ++i) {
      for (std::size_t j = 1; j < q.size(); ++j) {
        // Two segments cross when the ends of each lie on different sides of the other. A point on
        // the line counts as not left of it, so a polygon that passes through with a corner
        // exactly there is counted once, not twice.
        crossings += side(p[i - 1], p[i], q[j - 1]) != side(p[i - 1], p[i], q[j]) &&
                     side(q[j - 1], q[j], p[i - 1]) != side(q[j - 1], q[j], p[i]);
      }
    }
    EXPECT_EQ(places.size(), crossings) << run;
    EXPECT_TRUE(stretches.empty()) << run;
    // Curves in one plane truly meet, so a place has to be refined until hardly any distance is
    // left, not just to within kR.
    for (const VyrGeoPlace& place : places) EXPECT_LT(place.distance, 1e-11);
    total += static_cast<int>(crossings);
  }
  EXPECT_GT(total, 500);
}

// Free-form curves cross spheres, tori and cylinders where the signed distance from these changes its sign.
TEST_F(Common, FindsEveryCrossingOfRoundSurfaces) {
  constexpr int kSamples = 5000;
  std::mt19937 random(11);
  const auto any = [&](double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); };
  const auto makePoint = [&](double size) {
    const double x = any(-size, size), y = any(-size, size);
    return VyrMathPoint(x, y, any(-size, size));
  };
  int total = 0, clear = 0;
  for (int run = 0; run < 600; ++run) {
    const VyrMathVector up = makePoint(1) - VyrMathO, first = makePoint(1) - VyrMathO;
    const VyrMathAxis axis(makePoint(5), first, up ^ first, up);
    const double radius = any(4, 12), tube = radius * any(0.2, 0.8);
    const auto getHeight = [&](const VyrMathPoint& p) { return (p - axis.GetOrigin()) * axis.GetThirdDirection(); };
    // The cross product with the unit direction has the length of the distance from the axis. Less
    // the radius, it is negative inside.
    const auto getReach = [&](const VyrMathPoint& p) {
      return ((p - axis.GetOrigin()) ^ axis.GetThirdDirection()).Norm() - radius;
    };
    VyrSurface* surface = nullptr;
    std::function<double(const VyrMathPoint&)> distance;
    if (run % 3 == 0) {
      surface = Keep(factory_->CreateSphere(axis, radius));
      distance = [&](const VyrMathPoint& p) { return p.DistanceTo(axis.GetOrigin()) - radius; };
    } else if (run % 3 == 1) {
      surface = Keep(factory_->CreateTorus(axis, radius, tube, 0, Vyr2PI, -VyrPI, VyrPI));
      distance = [&](const VyrMathPoint& p) { return std::hypot(getReach(p), getHeight(p)) - tube; };
    } else {
      // The reference distance knows no ends, so the cylinder is longer than the curve can reach:
      // the poles lie within 18 in each coordinate.
      surface = Keep(factory_->CreateCylinder(axis, radius, 0, Vyr2PI, -1000, 1000));
      distance = getReach;
    }
    std::vector<VyrMathPoint> poles;
    for (int i = 0; i < 9; ++i) poles.push_back(makePoint(18));
    const View curve =
        VyrMakeView(Keep(factory_->CreateNurbsCurve(3, {0, 20, 40, 60, 80, 100, 120}, {4, 1, 1, 1, 1, 1, 4}, poles)));

    // A touch within the tolerance may count or not: only clear cases are compared.
    std::size_t crossings = 0;
    bool isClear = true;
    double before = 0, last = 0;
    for (int i = 0; i <= kSamples; ++i) {
      const double t = std::lerp(curve->GetRange().low[0], curve->GetRange().high[0], double(i) / kSamples);
      const double now = distance(curve->EvalPoint(&t));
      if (i > 0 && (now < 0) != (last < 0)) ++crossings;
      // last is a turning point if the distance goes from falling to rising or back. If it turns
      // less than 3 kR from the surface, the samples cannot tell a touch from two crossings:
      // 0.005, 0.002, 0.004 drops the run. This needs two earlier samples, hence i > 1.
      if (i > 1 && (last - before) * (now - last) <= 0 && std::abs(last) < 3 * kR) isClear = false;
      before = last;
      last = now;
    }
    if (!isClear) continue;
    ++clear;
    VyrPieceTree a(curve), b(VyrMakeView(surface));
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindCommon(a, b, kR, kR, places, stretches);
    EXPECT_EQ(places.size(), crossings) << run;
    EXPECT_TRUE(stretches.empty()) << run;
    total += static_cast<int>(crossings);
  }
  // At most 49 of the 600 runs may be skipped as unclear, or the comparison would say little.
  EXPECT_GT(clear, 550);
  EXPECT_GT(total, 1500);
}

// Each pair is split again, so the search can end by its limit alone. It must then throw rather
// than return as though it had an answer.
TEST_F(Common, ASearchThatIsNeverDecidedEndsWithAnError) {
  const View line = MakeLine({0, 0, 0}, {10, 0, 0});
  VyrPieceTree a(line), b(line);
  VyrSearchLimit limit(1, 1);
  EXPECT_THROW(VyrVisitPairs(a, b, kR, limit, [](int, int) { return VyrPairFate::Split; }), VyrGeoObIntError);
}

}  // namespace
