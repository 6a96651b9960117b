/*
 * Checks operators that relate curves to curves and to surfaces: images, intersections, distances,
 * lengths and the refinement of a meeting point. The shapes are chosen so that the answer is known
 * in closed form, or so that two constructions of one shape can be compared. Points and stretches
 * are counted separately, because curves that run together must not be reported as single
 * meetings, nor the other way round. Results are then visited with NextPoint or NextCurve before
 * their parameters are read.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrAutoIntersectionPCrv.h"
#include "VyrCircle.h"
#include "VyrCrvLengths.h"
#include "VyrCurveImages.h"
#include "VyrCylinder.h"
#include "VyrDistanceCrvSur.h"
#include "VyrDistanceMinCrvCrvCx2.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIntersectionEdgeCrvEdgeCrv.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrLaw.h"
#include "VyrLine.h"
#include "VyrMassProperties1D.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSpecialPCrvPCrvInitReconvOp.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

// Serves as the tolerance of the image search and as the unit for near misses: offsets of kR / 2
// are meant to count as touching and those of 10 * kR as apart.
constexpr double kR = 1e-3;

// The plane member is made while the fixture is constructed, so the factory of the base class must
// exist by then. The helpers for p-curves draw on that plane.
class CurveOperators : public FactoryTest {
protected:
  // The parabola y = x * x over [0, 2], at x = t / 2.
  VyrCurve* MakeParabola() {
    return Keep(factory_->CreateNurbsCurve(2, {0, 4}, {3, 3}, {{0, 0, 0}, {1, 0, 0}, {2, 4, 0}}));
  }
  VyrCurve* MakeStraight(const VyrMathPoint& start, const VyrMathPoint& end) {
    return Keep(factory_->CreateLine(start, end));
  }
  // Its middle pole lies halfway between the ends, so this quadratic curve is straight and runs at
  // an even pace, yet it is a spline to the operators.
  VyrCurve* MakeStraightSpline(const VyrMathPoint& start, const VyrMathPoint& end) {
    return Keep(factory_->CreateNurbsCurve(2, {0, 4}, {3, 3}, {start, VyrMathPoint::Middle(start, end), end}));
  }
  // Four poles with full multiplicity at both ends make one cubic arc that starts at the first
  // pole and ends at the last, over parameters 0 to 30.
  VyrPCurve* MakePCurve(const std::vector<VyrSurParam>& poles) {
    return Keep(factory_->CreatePNurbsCurve(plane_, 3, {0, 30}, {4, 4}, poles));
  }

  VyrPlane* plane_ = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})));
};

// A line, and a spline of the same shape, for which nothing but a search will do.
TEST_F(CurveOperators, ALineHasOneImageOnAPlaneUpToItsSides) {
  // The square is the part of the plane that counts; images are clipped to it, and p-curves or
  // lines outside it find nothing.
  const VyrSurLimits square({0, 0, plane_}, {10, 10, plane_});
  // Descends as fast as it moves in x, so (2, 2, 3) lands at (5, 2) and (5, 4, 1) at (6, 4).
  const VyrMathDirection aside(1, 0, -1);
  struct Case {
    VyrMathPoint start, end;
    const VyrMathDirection* direction;
    // The two ends of the expected image, or empty if there should be none.
    std::vector<VyrMathPoint> image;
  };
  // The fourth line enters over x = 0 at (0, 6) and leaves over y = 10 at (4, 10). A line kR / 2
  // outside is drawn onto the side, one 10 * kR outside is not. The last keeps to x + y = -2 and
  // so passes the corner without touching the square, though it lies in the plane.
  const Case cases[] = {{{2, 2, 3}, {6, 4, 5}, nullptr, {{2, 2}, {6, 4}}},
                        {{2, 2, 3}, {5, 4, 1}, &aside, {{5, 2}, {6, 4}}},
                        {{-5, 5, 3}, {15, 5, 3}, nullptr, {{0, 5}, {10, 5}}},
                        {{-2, 4, 1}, {6, 12, -1}, nullptr, {{0, 6}, {4, 10}}},
                        {{3, 10 + kR / 2, 1}, {8, 10 + kR / 2, 1}, nullptr, {{3, 10}, {8, 10}}},
                        {{-3, 10 + kR / 2, 1}, {13, 10 + kR / 2, 1}, nullptr, {{0, 10}, {10, 10}}},
                        {{-3, 10 + 10 * kR, 1}, {13, 10 + 10 * kR, 1}, nullptr, {}},
                        {{-3, 1, 0}, {1, -3, 0}, nullptr, {}}};
  for (const auto& [start, end, direction, image] : cases) {
    // Both constructions have to give the same image, so whatever is special to lines must agree
    // with the general search.
    for (VyrCurve* const curve : {MakeStraight(start, end), MakeStraightSpline(start, end)}) {
      const VyrCurveImages found =
          VyrFindCurveImages(curve, curve->GetLimits(), plane_, square, direction, VyrMathInfinite, kR, false);
      ASSERT_EQ(found.images.size(), image.empty() ? 0u : 1u);
      if (image.empty()) continue;
      const VyrTraceNode* const ends[] = {&found.images[0].nodes.front(), &found.images[0].nodes.back()};
      for (const int i : {0, 1}) {
        // Index 1 and 2 of a node hold the place on the surface. The margin is wider than kR
        // because an end may be drawn to the side within the tolerance.
        EXPECT_NEAR(ends[i]->x[1], image[i].GetX(), 1.5 * kR);
        EXPECT_NEAR(ends[i]->x[2], image[i].GetY(), 1.5 * kR);
      }
    }
  }
}

TEST_F(CurveOperators, LinesMeetWhereSplinesOfTheirShapeDo) {
  for (const double height : {0.0, kR / 2, 10 * kR, 1.0}) {
    // The second line ends at y = -beyond. Negative values stop it short of the first line, zero
    // ends it on that line, and positive ones carry it across.
    for (const double beyond : {-5.0, -10 * kR, -kR / 2, 0.0, kR / 2, 1.0}) {
      const VyrMathPoint starts[] = {{0, 0, 0}, {4, 3, height}}, ends[] = {{10, 0, 0}, {4.5, -beyond, height}};
      // Places found for the lines at index 0 and for the splines at index 1. Neither is checked
      // against a fixed answer; the two only have to agree, also in the doubtful cases about the
      // tolerance.
      std::vector<VyrMathPoint> places[2];
      for (const int isSpline : {0, 1}) {
        VyrCurve* curves[2];
        for (const int i : {0, 1}) {
          curves[i] = isSpline ? MakeStraightSpline(starts[i], ends[i]) : MakeStraight(starts[i], ends[i]);
        }
        VyrIntersectionCrvCrv common(factory_, nullptr, curves[0], curves[1]);
        for (common.BeginningPoint(); common.NextPoint();) places[isSpline].push_back(common.GetMathPoint(2));
      }
      // Asserted first, since the loop below pairs the places by index.
      ASSERT_EQ(places[0].size(), places[1].size()) << height << " " << beyond;
      for (std::size_t i = 0; i < places[0].size(); ++i) EXPECT_LT(places[0][i].DistanceTo(places[1][i]), kR);
    }
  }
}

TEST_F(CurveOperators, LengthsAreSignedAndInverted) {
  VyrCurve* parabola = MakeParabola();
  // The integral of sqrt(1 + 4 * x * x), the arc length of y = x * x from 0 to x. For the whole
  // curve it gives about 4.647 at x = 2.
  const auto length = [](double x) { return 0.5 * x * std::sqrt(1 + 4 * x * x) + 0.25 * std::asinh(2 * x); };
  const std::unique_ptr<VyrMassProperties1D> lengths(VyrDynCreateMassProperties1D(parabola));
  EXPECT_NEAR(lengths->GetLength(), length(2), 1e-11);
  // The steps differ so that both x < y and x > y occur, and with them lengths of either sign.
  for (double x = 0; x < 2; x += 0.17) {
    for (double y = 0; y < 2; y += 0.23) {
      // The parabola has x = t / 2, so a place x is found at the parameter 2 * x.
      const VyrCrvParam from(2 * x, parabola), to(2 * y, parabola);
      const double signedLength = lengths->GetLengthFromParams(from, to);
      EXPECT_NEAR(signedLength, length(y) - length(x), 1e-11);
      // Walking the signed length from the first parameter has to arrive at the second, also
      // backwards.
      EXPECT_NEAR(lengths->GetParamAtLength(from, signedLength).GetParam(), 2 * y, 1e-11);
    }
  }
  // Short pieces and what lies beyond an end.
  EXPECT_NEAR(lengths->GetParamAtLength({0, parabola}, 1.25 * kR).GetParam(), 2.5 * kR, 1e-8);
  // A negative length from the start leads to a parameter below the limits rather than stopping at
  // 0.
  EXPECT_LT(lengths->GetParamAtLength({0, parabola}, -0.5).GetParam(), 0);

  // A helix, as a straight p-curve on a cylinder.
  VyrCylinder* cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, 0, 100));
  // Both surface parameters are measured in length, so unrolled this is a straight line with legs
  // 30 and 40, and its length is 50.
  VyrPLine* helix = Keep(factory_->CreatePLine(cylinder, {0, 0, cylinder}, {30, 40, cylinder}));
  const std::unique_ptr<VyrMassProperties1D> helixLengths(VyrDynCreateMassProperties1D(helix));
  EXPECT_NEAR(helixLengths->GetLength(), 50, 1e-11);
}

TEST_F(CurveOperators, LengthLawRunsFromEndToEnd) {
  VyrCurve* parabola = MakeParabola();
  const std::unique_ptr<VyrCrvLengths> lengths(VyrCreateVyrCrvLengths(nullptr, parabola));
  const std::unique_ptr<VyrMassProperties1D> exact(VyrDynCreateMassProperties1D(parabola));
  // The interval is shorter than the curve, so the law has to relate to the length between 1 and 4
  // and not to the whole.
  lengths->SetCurveInterval({1, parabola}, {4, parabola});
  // The two arguments are the values at the start and at the end: here the law falls from 1 to 0,
  // which is why the share of the length is subtracted from 1 below.
  VyrLaw* law = Keep(lengths->GetLawMapping(1, 0));
  const double whole = exact->GetLengthFromParams({1, parabola}, {4, parabola});
  for (double t = 1; t <= 4; t += 0.125) {
    const double part = exact->GetLengthFromParams({1, parabola}, {t, parabola});
    EXPECT_NEAR(law->Eval(t), 1 - part / whole, 1e-5);
  }
}

TEST_F(CurveOperators, EdgeCurvesAnswerWithPointsOnThem) {
  // The operators for edge curves work on wrappers, so each plain line is wrapped in a curve of
  // its own first.
  const auto wrap = [this](VyrCurve* curve) { return Keep(factory_->CreateSimCurve(curve)); };
  VyrEdgeCurve* a = wrap(Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0))));
  VyrEdgeCurve* b = wrap(Keep(factory_->CreateLine(VyrMathPoint(3, -5, 0), VyrMathPoint(3, 5, 0))));
  VyrEdgeCurve* c = wrap(Keep(factory_->CreateLine(VyrMathPoint(20, 0, 0), VyrMathPoint(4, 0, 0))));
  // Names a place on an edge curve by its parameter; such points mark where the operators are to
  // start and stop on it.
  const auto end = [this](VyrEdgeCurve* curve, double t) {
    return Keep(factory_->CreatePointOnEdgeCurve(curve, curve, {t, curve}));
  };
  // The ends of b are handed over in reverse order on purpose. The crossing at (3, 0, 0) must
  // still be at parameter 5 of b, halfway along it.
  VyrIntersectionEdgeCrvEdgeCrv crossing(factory_, nullptr, a, end(a, 0), end(a, 10), b, end(b, 10), end(b, 0));
  ASSERT_EQ(crossing.GetNumberOfPoints(), 1);
  EXPECT_NEAR(Keep(crossing.GetPointOnEdgeCurve(2))->GetParam().GetParam(), 5, 1e-12);
  // On the x axis a covers 0 to 10 and c runs backwards from 20 to 4, so they share 4 to 10 and
  // meet in no separate point.
  VyrIntersectionEdgeCrvEdgeCrv together(factory_, nullptr, a, end(a, 0), end(a, 10), c, end(c, 0), end(c, 16));
  EXPECT_EQ(together.GetNumberOfPoints(), 0);
  ASSERT_EQ(together.GetNumberOfCurves(), 1);
  VyrCrvParam start, stop;
  together.GetCurveParams(2, start, stop);
  // The stretch follows a, from x = 4 to x = 10. On c those places are at 16 and 10, so its start
  // is greater than its stop.
  EXPECT_NEAR(start.GetParam(), 16, 1e-9);
  EXPECT_NEAR(stop.GetParam(), 10, 1e-9);
  VyrPointOnEdgeCurve *onA = nullptr, *onC = nullptr;
  // The first common place is at x = 4, given as one point on each curve; both go to Keep, and
  // both must be at the same spot in space.
  together.GetFirstConfusionPoint(onA, onC);
  EXPECT_NEAR(Keep(onA)->GetParam().GetParam(), 4, 1e-9);
  EXPECT_LT(onA->GetMathPoint().DistanceTo(Keep(onC)->GetMathPoint()), 1e-9);
}

TEST_F(CurveOperators, PCurvesMeetThemselvesAndEachOther) {
  // The inner poles of loop are crossed over, so it cuts through itself once. Those of bow are
  // not. The ends of closed coincide, but a shared end is not counted as a crossing.
  VyrPCurve* loop = MakePCurve({{0, 0, plane_}, {30, 20, plane_}, {-20, 20, plane_}, {10, 0, plane_}});
  VyrPCurve* bow = MakePCurve({{0, 0, plane_}, {0, 20, plane_}, {10, 20, plane_}, {10, 0, plane_}});
  VyrPCurve* closed = MakePCurve({{0, 0, plane_}, {20, 20, plane_}, {-20, 20, plane_}, {0, 0, plane_}});
  for (const auto& [curve, count] : std::vector<std::pair<VyrPCurve*, int>>{{loop, 1}, {bow, 0}, {closed, 0}}) {
    const std::unique_ptr<VyrAutoIntersectionPCrv> crossings(
        VyrCreateAutoIntersectionPCrv(factory_, nullptr, curve, curve->GetLimits()));
    EXPECT_EQ(crossings->GetNumberOfSelfIntersection(), count);
  }

  // Two meeting points; the refinement stays with the one that it starts beside.
  VyrPCurve* line = Keep(factory_->CreatePLine(plane_, {-5, 5, plane_}, {15, 5, plane_}));
  // The height of bow is 60 * s * (1 - s) for s from 0 to 1. It peaks at 15, so the line at height
  // 5 is met once on the way up and once on the way down.
  const std::unique_ptr<VyrIntersectionPCrvPCrv> both(VyrCreateIntersection(factory_, nullptr, line, bow));
  ASSERT_EQ(both->GetNumberOfPoints(), 2);
  both->NextPoint();
  both->NextPoint();
  // After two steps the operator stands at the second meeting, whose parameters are the reference
  // for the refinement.
  const double second = both->GetCurveParam(1).GetParam();
  // Starting values a little off on both curves. They are overwritten with the refined parameters,
  // so they have to be variables of their own.
  VyrCrvParam on1(second - 0.3, line), on2(both->GetCurveParam(2).GetParam() + 0.4, bow);
  EXPECT_EQ(VyrSpecialPCrvPCrvInitReconv(nullptr, line, bow, line->GetLimits(), bow->GetLimits(), on1, on2), 0);
  EXPECT_NEAR(on1.GetParam(), second, 1e-9);
}

// A line arrives at the origin along x; another curve leaves there.
TEST_F(CurveOperators, WhatLeavesFromAnEndMayComeBack) {
  VyrCurve* const line = MakeStraight({-10, 0, 0}, {0, 0, 0});
  // The radius is the distance from the centre to the origin, so with a fitting start angle the
  // arc leaves exactly from there; turn is in radians.
  const auto makeArc = [&](const VyrMathPoint& centre, double start, double turn) {
    return Keep(factory_->CreatePCircle(plane_, {centre.GetX(), centre.GetY(), plane_}, centre.DistanceTo({0, 0, 0}),
                                        start, start + turn));
  };
  const struct {
    const char* way;
    VyrCurve* curve;
    // How many single meetings and how many common stretches are expected. An arc about (-3, 0)
    // returns to the line at (-6, 0) after half a turn: 3 radians fall short of that, 3.5 pass it
    // and give a second point.
    int points, stretches;
  } cases[] = {{"onwards", MakeStraight({0, 0, 0}, {5, 0, 0}), 1, 0},
               {"at an angle", MakeStraight({4, 3, 0}, {0, 0, 0}), 1, 0},
               {"back along it", MakeStraight({0, 0, 0}, {-4, 0, 0}), 0, 1},
               {"smoothly aside", makeArc({0, 5, 0}, -VyrPI / 2, 1.5), 1, 0},
               {"aside and not quite back", makeArc({-3, 0, 0}, 0, 3), 1, 0},
               {"aside and back across it", makeArc({-3, 0, 0}, 0, 3.5), 2, 0}};
  for (const auto& one : cases) {
    VyrIntersectionCrvCrv common(factory_, nullptr, line, one.curve);
    EXPECT_EQ(common.GetNumberOfPoints(), one.points) << one.way;
    EXPECT_EQ(common.GetNumberOfCurves(), one.stretches) << one.way;
  }
}

// A very long line that stops where it crosses the end of a short one, or just beyond.
TEST_F(CurveOperators, LinesThatCrossAtTheirEndsDoNotRunTogether) {
  const VyrSurParam corner(12, 12, plane_);
  // The short line leaves the corner along the x direction, whereas the long one arrives with a
  // slope of -0.5, so they can only share a place at the corner.
  VyrPCurve* const side = Keep(factory_->CreatePLine(plane_, corner, {8, 12, plane_}));
  // How far in x the long line goes past the corner; the first value lets it stop just short. All
  // are small beside its length of about 1.1e7, where rounding weighs heavily.
  for (const double beyond : {-5e-4, 0., 1e-9, 1e-6, 1e-4, 5e-4}) {
    SCOPED_TRACE(beyond);
    VyrPCurve* const line =
        Keep(factory_->CreatePLine(plane_, {12 - 1e7, 12 + 5e6, plane_}, {12 + beyond, 12 - 0.5 * beyond, plane_}));
    const std::unique_ptr<VyrIntersectionPCrvPCrv> crossing(VyrCreateIntersection(factory_, nullptr, line, side));
    // More than one point is let through, but no stretch: the lines diverge too clearly to run
    // together.
    EXPECT_GE(crossing->GetNumberOfPoints(), 1);
    EXPECT_EQ(crossing->GetNumberOfCurves(), 0);
  }
}

TEST_F(CurveOperators, LinesOnAWavySurfaceMeetOnceWhereOneEnds) {
  VyrSurface* const waves = Keep(MakeWavySurface(*factory_));
  for (const double angle : {0.3, 1.0, VyrPIBY2, 2.8}) {
    // With 0 both lines begin at (40, 50). With -20 the first begins at (20, 50), so the other
    // leaves from the middle of it.
    for (const double from : {0.0, -20.0}) {  // from the other's end, or from its middle
      // The angle is taken in the parameters of the surface. None of the angles is along the first
      // line, so one common place is all there can be.
      const double way[] = {20 * std::cos(angle), 20 * std::sin(angle)};
      VyrPLine* const line = Keep(factory_->CreatePLine(waves, {40 + from, 50, waves}, {60, 50, waves}));
      VyrPLine* const other = Keep(factory_->CreatePLine(waves, {40, 50, waves}, {40 + way[0], 50 + way[1], waves}));
      const std::unique_ptr<VyrIntersectionPCrvPCrv> common(VyrCreateIntersection(factory_, nullptr, line, other));
      EXPECT_EQ(common->GetNumberOfCurves(), 0) << angle;
      ASSERT_EQ(common->GetNumberOfPoints(), 1) << angle;
      common->BeginningPoint();
      common->NextPoint();
      const VyrMathPoint corner = waves->EvalPoint({40, 50, waves});
      // Each parameter is checked through its own curve, so a pair that was swapped or off on one
      // side would show.
      EXPECT_LT(line->EvalPoint(common->GetCurveParam(1)).DistanceTo(corner), 1e-6) << angle;
      EXPECT_LT(other->EvalPoint(common->GetCurveParam(2)).DistanceTo(corner), 1e-6) << angle;
    }
  }
}

// Drawn in a plane, and round a cylinder.
TEST_F(CurveOperators, ArcsOfOneCircleMeetWhereTheyEndOrRunTogether) {
  VyrCylinder* const pipe = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 10));
  // Half a turn in the units of the first surface parameter, so that the same fractions describe
  // the arcs on the cylinder and in the plane.
  const double half = pipe->GetPeriod(1) / 2;
  // Names the base class as its result, as does the one for the cylinder, because the two create
  // different kinds of curves that go into the same pairs.
  const auto onPlane = [&](double from, double to) -> VyrPCurve* {
    return Keep(factory_->CreatePCircle(plane_, {3, 4, plane_}, 5, from * VyrPI, to * VyrPI));
  };
  const auto onPipe = [&](double from, double to) -> VyrPCurve* {
    return Keep(factory_->CreatePLine(pipe, {from * half, 4, pipe}, {to * half, 4, pipe}));
  };
  const struct {
    double from, to;  // in half turns; the other arc is the first half
    // Arcs from 1 to 2 touch the first one at both ends, the second time where 2 is the same place
    // as 0. From 1 to 1.5 only one end touches, from 1.2 to 1.8 none, and from 0.5 to 1.5 the
    // quarter up to 1 is shared.
    int points, stretches;
  } cases[] = {{1, 2, 2, 0}, {1, 1.5, 1, 0}, {1.2, 1.8, 0, 0}, {0.5, 1.5, 0, 1}, {0, 1, 0, 1}};
  for (const auto& one : cases) {
    const std::pair<VyrPCurve*, VyrPCurve*> pairs[] = {{onPlane(0, 1), onPlane(one.from, one.to)},
                                                       {onPipe(0, 1), onPipe(one.from, one.to)}};
    for (const auto& [first, second] : pairs) {
      const std::unique_ptr<VyrIntersectionPCrvPCrv> common(VyrCreateIntersection(factory_, nullptr, first, second));
      EXPECT_EQ(common->GetNumberOfPoints(), one.points) << one.from << " to " << one.to;
      EXPECT_EQ(common->GetNumberOfCurves(), one.stretches) << one.from << " to " << one.to;
    }
  }
}
TEST_F(CurveOperators, DistancesOfCurvesAndSurfaces) {
  VyrLine* line = Keep(factory_->CreateLine(VyrMathPoint(-30, 0, 13), VyrMathPoint(30, 0, 13)));
  VyrLine* other = Keep(factory_->CreateLine(VyrMathPoint(5, 2, 0), VyrMathPoint(5, 40, 0)));
  VyrDistanceMinCrvCrvCx2 nearest(factory_, nullptr, line, other);
  // The second line starts 2 beside the first and 13 below it, and only moves away. Its start is
  // therefore nearest, at about 13.15.
  EXPECT_NEAR(nearest.GetDistance(), std::hypot(13, 2), 1e-12);
  VyrCrvParam on1, on2;
  nearest.GetCurve1Param(on1);
  nearest.GetCurve2Param(on2);
  // The place x = 5 is 35 from the start at x = -30.
  EXPECT_NEAR(on1.GetParam(), 35, 1e-9);
  EXPECT_EQ(on2.GetParam(), 0);
  // The bound applies to the result already found: 13.15 is more than 10, so nothing remains.
  nearest.SetMaxDistance(10);
  EXPECT_FALSE(nearest.HasSolution());

  // Over a sphere: nearest above the pole. Through it: both crossings; an end inside is a minimum of its own.
  VyrSphere* sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 10));
  // At height 6 the line passes through the sphere of radius 10 at x = -8 and x = 8, so there are
  // two zeros. The last line ends inside at x = -4, which is 6 from the sphere; the bound of 5 set
  // below leaves that one out, and only the crossing at x = -10 stays.
  const struct {
    VyrMathPoint start, end;
    std::vector<double> distances;
  } cases[] = {{{-30, 0, 13}, {30, 0, 13}, {3}},
               {{-30, 0, 6}, {30, 0, 6}, {0, 0}},
               {{12, 0, 0}, {30, 0, 0}, {2}},
               {{-30, 0, 0}, {-4, 0, 0}, {0}}};
  for (const auto& c : cases) {
    const std::unique_ptr<VyrDistanceCrvSur> distance(
        VyrCreateDistance(factory_, nullptr, Keep(factory_->CreateLine(c.start, c.end)), sphere, 2));
    distance->SetMaxDistance(5);
    ASSERT_EQ(distance->GetNumberOfPoints(), static_cast<int>(c.distances.size()));
    for (double expected : c.distances) {
      distance->NextPoint();
      EXPECT_NEAR(distance->GetDistance(), expected, 1e-9);
    }
  }
  const std::unique_ptr<VyrDistanceCrvSur> fromStarts(VyrCreateDistance(factory_, nullptr, line, sphere, 2));
  // Starting values near the solution: the parameter 28 is x = -2, while the nearest place of the
  // line is at x = 0, above the pole.
  const double t = 28, u = 3, v = 12;
  fromStarts->SetInits(1, &t, &u, &v);
  EXPECT_NEAR(fromStarts->GetDistance(), 3, 1e-12);
  EXPECT_EQ(fromStarts->GetDiagnostic(), 0);
  fromStarts->SetMaxDistance(1);
  EXPECT_FALSE(fromStarts->HasSolution());
  // The same call gave 0 before the bound was lowered below the distance of 3.
  EXPECT_EQ(fromStarts->GetDiagnostic(), 7);
}

// One distance all the way: a single stretch, one place of it, and its image on the surface.
// Slightly askew to the directions of the plane.
TEST_F(CurveOperators, LinesInAPlaneAreOneStretch) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})));
  VyrPlane* const other = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})));
  // Many slopes close together, as a wrong split might show at only some of them. None is steep
  // enough to reach the limit y = 0: even the largest lowers the line by just 0.002 from 0.005.
  for (double slope = 5e-5; slope < 2e-4; slope += 2e-7) {
    VyrCurve* const line = Keep(factory_->CreatePLine(other, {10.1, 0.005, other}, {20, 0.005 - 10 * slope, other}));
    const std::unique_ptr<VyrIntersectionCrvSur> crossing(VyrCreateIntersection(factory_, nullptr, line, plane));
    // The line starts inside at x = 10.1 and leaves at the limit 10.5, which makes the stretch 0.4
    // long.
    crossing->SetLimits(VyrSurLimits({0, 0, plane}, {10.5, 10, plane}));
    crossing->Run();
    crossing->BeginningCurve();
    ASSERT_TRUE(crossing->NextCurve()) << slope;
    VyrCrvParam start, end;
    crossing->GetCurveParams(1, start, end);
    EXPECT_NEAR(std::abs(end.GetParam() - start.GetParam()), 0.4, 2e-3) << slope;
    EXPECT_FALSE(crossing->NextCurve()) << slope;
  }
}

TEST_F(CurveOperators, ALineMeetsABentSheetAlongTheBorder) {
  // The direction in which the bent section is swept. The two rows of poles lie at its start and
  // its end, so the borders between them are straight.
  const VyrMathVector along(210, 3000, 120);
  std::vector<VyrMathPoint> poles;
  for (const double share : {0.0, 1.0}) {
    for (const VyrMathPoint& pole : {VyrMathPoint(36, 0, 0), {0, 0, 7}, {0, 0, 36}, {36, 0, 47}})
      poles.push_back(pole + along * share);
  }
  VyrSurface* const sheet = Keep(factory_->CreateNurbsSurface(3, {0, 90}, {4, 4}, 1, {0, 3000}, {2, 2}, poles));
  // Lies on the border through the first pole, begins a fifth of the length before the sheet and
  // ends at 0.8 of it.
  VyrCurve* const line = MakeStraight(poles[0] - along * 0.2, poles[0] + along * 0.8);
  const std::unique_ptr<VyrIntersectionCrvSur> crossing(VyrCreateIntersection(factory_, nullptr, line, sheet));
  // Cuts off 100 at each end of the sheet. The line stops at 2400, so only the lower cut matters.
  crossing->SetLimits(VyrSurLimits({0, 100, sheet}, {120, 2900, sheet}));
  crossing->Run();
  EXPECT_EQ(crossing->GetNumberOfPoints(), 0);
  ASSERT_EQ(crossing->GetNumberOfCurves(), 1);
  crossing->BeginningCurve();
  crossing->NextCurve();
  VyrCrvParam start, end;
  crossing->GetCurveParams(1, start, end);
  // From 100 / 3000 to 0.8 of the sweep, about 0.7667 of 3009.7, or some 2307.
  EXPECT_NEAR(end.GetParam() - start.GetParam(), (0.8 - 100.0 / 3000) * along.Norm(), 2e-3);
}

TEST_F(CurveOperators, ShortLinesLieOnAPlaneOrCrossIt) {
  // These lines are only a few times kR long, so one that lies in the plane and one that crosses
  // it differ by very little.
  const VyrMathPoint start(1, 1, 0);
  const std::unique_ptr<VyrIntersectionCrvSur> meeting(
      VyrCreateIntersection(factory_, nullptr, MakeStraight(start, {1, 1.004, 0}), plane_));
  meeting->Run();
  EXPECT_EQ(meeting->GetNumberOfCurves(), 1);
  EXPECT_EQ(meeting->GetNumberOfPoints(), 0);
  // Rises from 0.002 below the plane to 0.002 above it and so crosses halfway, at y = 1.002.
  VyrCurve* const steep = MakeStraight({1, 1, -0.002}, {1, 1.004, 0.002});
  // The operator is used again with another curve. Run has to follow, and the stretch found before
  // must not remain.
  meeting->SetCurve(steep, steep->GetLimits());
  meeting->Run();
  EXPECT_EQ(meeting->GetNumberOfCurves(), 0);
  EXPECT_EQ(meeting->GetNumberOfPoints(), 1);
}

TEST_F(CurveOperators, CurvesBesideSurfacesAreNearestAllAlong) {
  const auto line = [this](const VyrMathPoint& from, const VyrMathPoint& to) -> VyrCurve* {
    return Keep(factory_->CreateLine(from, to));
  };
  const auto circle = [this](double height, const VyrMathVector& normal, double radius) -> VyrCurve* {
    return Keep(factory_->CreateCircle(VyrMathPlane({0, 0, height}, normal), radius, 0, Vyr2PI));
  };
  VyrSurface* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, -20, 20));
  VyrSurface* const sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 10));
  VyrSurface* const torus = Keep(factory_->CreateTorus(VyrMathAxis(), 10, 2, 0, Vyr2PI, 0, Vyr2PI));
  const struct {
    const char* what;
    VyrCurve* curve;
    VyrSurface* surface;
    // The distance kept all along, and how much of the curve keeps it. The first line is beside
    // the cylinder only from z = -20 to 5, hence 25. The circle round the sphere is hypot(5, 12) =
    // 13 from its centre, hence 3.
    double distance, length;
    bool isCentre = false;  // nearest to places all round, so that it has no one image
  } cases[] = {
      {"line past the end of a cylinder", line({0, 13, -30}, {0, 13, 5}), cylinder, 3, 25},
      {"line in a cylinder", line({0, 7, -10}, {0, 7, 5}), cylinder, 3, 15},
      {"line on the axis of a cylinder", line({0, 0, -10}, {0, 0, 5}), cylinder, 10, 15, true},
      {"circle in the middle of a torus", circle(0, {0, 0, 1}, 10), torus, 2, Vyr2PI * 10, true},
      {"circle in a plane", circle(0, {0, 0, 1}, 5), Keep(factory_->CreatePlane(VyrMathPlane())), 0, Vyr2PI * 5},
      {"circle in a cylinder", circle(3, {0, 0, 1}, 8), cylinder, 2, Vyr2PI * 8},
      {"circle round a sphere", circle(5, {0, 0, 1}, 12), sphere, 3, Vyr2PI * 12},
      {"circle past the poles of a sphere", circle(0, {1, 2, 1}, 12), sphere, 2, Vyr2PI * 12}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::unique_ptr<VyrDistanceCrvSur> distance(VyrCreateDistance(factory_, nullptr, c.curve, c.surface, 2));
    // A stretch also counts as one point, which stands for a place on it.
    EXPECT_EQ(distance->GetNumberOfPoints(), 1);
    ASSERT_EQ(distance->GetNumberOfCurves(), 1);
    EXPECT_NEAR(distance->GetCurveDistance(), c.distance, 1e-9);
    VyrCrvParam start, end;
    distance->GetCurveParams(1, start, end);
    EXPECT_NEAR(end.GetParam() - start.GetParam(), c.length, 1e-3);
    // On an axis or centre line the nearest places go all round, so no single p-curve can be the
    // image and a null pointer is expected.
    EXPECT_EQ(Keep(distance->GetPCurve()) == nullptr, c.isCentre);
  }
}

}  // namespace
