/*
 * Checks curves that keep a distance from a guide on a surface, and arcs about a point, against
 * places worked out by hand. A guide or point, a surface and a tool with the distance go into a
 * connect, or straight into a computer where its own switches are tested; out come solutions whose
 * tracks are evaluated and measured. Limits, initial points and switches are set before solutions
 * are asked for. Tests that make their own tool declare it ahead of the object that uses it, so
 * that the tool outlives it.
 */
#include <gtest/gtest.h>

#include <memory>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCompositeLaw.h"
#include "VyrConnect.h"
#include "VyrConnectSolution.h"
#include "VyrCouplingParallel.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrEuclidianCornerTool.h"
#include "VyrEuclidianParallelComputer.h"
#include "VyrGeoFactory.h"
#include "VyrGeoFactoryProtected.h"
#include "VyrGeodesicParallelComputer.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLawUtilities.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathQuickDiscretizeFunctionX.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrParallelConnectTool.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

namespace {

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

class Parallels : public FactoryTest {
protected:
  // The same value stands at both ends of a range from minus to plus VyrMathInfinite, so the law
  // answers for whatever parameters a guide has.
  VyrLaw* Constant(double value) {
    const double ends[2] = {-VyrMathInfinite, VyrMathInfinite}, values[2] = {value, value};
    return Keep(VyrLawUtilities(factory_).CreatePiecewiseConstantLaw(2, ends, values));
  }
  // The connect gets a bare pointer to the tool, which stays in tool_. The next call replaces that
  // tool, so finish with one connect before making another; the loops below do so by letting it go
  // out of scope in each round.
  std::unique_ptr<VyrConnect> Make(VyrCurve* guide, VyrSurface* surface, VyrLaw* law, int side, int checkTwist = 1) {
    tool_ = std::make_unique<VyrParallelConnectTool>(nullptr, side, law, nullptr, true);
    tool_->SetCheckTwist(checkTwist);
    return std::unique_ptr<VyrConnect>(CreateConnect(factory_, nullptr, guide, 1, surface, 1, tool_.get()));
  }
  std::unique_ptr<VyrParallelConnectTool> tool_;
};

// Each case is a guide, a law and a side, with the expected number of solutions and the start of
// the parallel. Seen along the guide, side 1 is the left and -1 the right, and a negative distance
// swaps them: -2 on side 1 starts at (0, -2, 0), as 2 does on side -1.
TEST_F(Parallels, KeepTheirDistanceAndSide) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(), VyrMathPoint(10, 0, 0)));
  VyrCurve* const circle = Keep(factory_->CreateCircle(VyrMathPlane({}, kX, kY), 5, 0.2, 3));
  VyrSurface* const waves = Keep(MakeWavySurface(*factory_));
  // The law runs through 1, 2 and 4 at the parameters 0, 5 and 10 of the line, so this parallel
  // starts at a distance of 1, at (0, 1, 0).
  const double places[3] = {0, 5, 10}, values[3] = {1, 2, 4};
  struct {
    const char* what;
    VyrCurve* guide;
    VyrSurface* surface;
    VyrLaw* law;
    int side, solutions;
    bool isTwisted;
    // On the circle of radius 5 the left is the inside: distance 2 leaves radius 3 at the angle
    // 0.2, and distance 7 leaves 5 - 7 = -2, which is radius 2 on the opposite side of the centre.
    // VyrMathInfinite in X marks a case whose start is not compared.
    VyrMathPoint start;  // of the parallel
  } const cases[] = {
      {"left of a line", line, plane, Constant(2), 1, 1, false, {0, 2, 0}},
      {"right of a line", line, plane, Constant(2), -1, 1, false, {0, -2, 0}},
      {"negative distance", line, plane, Constant(-2), 1, 1, false, {0, -2, 0}},
      {"growing distance",
       line,
       plane,
       Keep(factory_->CreateInterpolatedLaw(3, places, values)),
       1,
       1,
       false,
       {0, 1, 0}},
      {"inside a circle", circle, plane, Constant(2), 1, 1, false, {3 * std::cos(0.2), 3 * std::sin(0.2), 0}},
      {"beyond the centre", circle, plane, Constant(7), 1, 1, true, {-2 * std::cos(0.2), -2 * std::sin(0.2), 0}},
      {"on waves",
       Keep(factory_->CreatePLine(waves, {20, 30, waves}, {70, 40, waves})),
       waves,
       Constant(5),
       1,
       1,
       false,
       {VyrMathInfinite, 0, 0}},
      {"off the surface",
       Keep(factory_->CreatePLine(waves, {20, 98, waves}, {70, 98, waves})),
       waves,
       Constant(5),
       1,
       0,
       false,
       {VyrMathInfinite, 0, 0}},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    // A twisted parallel is dropped under the default check of 1, so that case asks for 3 instead.
    const auto connect = Make(one.guide, one.surface, one.law, one.side, one.isTwisted ? 3 : 1);
    ASSERT_EQ(connect->GetNumberOfSolutions(), one.solutions);
    // Without a solution there is no track to measure.
    if (one.solutions == 0) continue;
    EXPECT_EQ(connect->IsTwistedSolution(), one.isTwisted);
    const VyrConnectSolution& solution = *connect->GetSolution();
    const auto* const track = dynamic_cast<VyrEdgeCurve*>(solution.GetTrack(1));
    ASSERT_NE(track, nullptr);
    VyrCrvParam low, high;
    // Index 0 stands for the guide and 1 for the track. The range is taken from the solution, as
    // the parallel may cover only a part of the guide.
    solution.GetEndParams(0, low, high);
    for (const double ratio : {0.0, 0.37, 0.5, 0.9, 1.0}) {
      VyrCrvParam t, w, back;
      t.SetParam(ratio, low, high);
      solution.ReportParam(0, t, 1, w);
      // Going from guide to track and back must end at the same parameter; otherwise the distance
      // below would be measured between places that don't belong together.
      solution.ReportParam(1, w, 0, back);
      EXPECT_NEAR(back.GetParam(), t.GetParam(), 1e-6);
      const double distance = track->EvalPoint(w).DistanceTo(one.guide->EvalPoint(t));
      // The law is read at the parameter of the guide, not of the track. Its absolute value is
      // needed as a distance can't be negative while the law may be, as in the case with -2.
      EXPECT_NEAR(distance, std::abs(one.law->Eval(t.GetParam())), 1e-3);
    }
    // Passes over the cases that give VyrMathInfinite for the start.
    if (one.start.GetX() < 100) {
      EXPECT_LT(track->EvalPoint(track->GetLimits().GetLow()).DistanceTo(one.start), 1e-5);
    }
  }
}

// Across a corner of the surface, where neither end of the guide has a parallel.
TEST_F(Parallels, ShortOnesAreFound) {
  // The arc has radius 3 and the parallel lies 3 outside it, so it is a half circle of radius 6
  // about the origin.
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrCurve* const arc = Keep(factory_->CreateCircle(VyrMathPlane({}, kX, kY), 3, 0, VyrPI));
  for (double angle = 0.1; angle < 1.5; angle += 0.1) {
    SCOPED_TRACE(angle);
    const std::unique_ptr<VyrConnect> connect = Make(arc, plane, Constant(3), -1);
    VyrSurLimits corner = plane->GetLimits();
    // The lower corner of the limits lies at radius 5.95, just inside that circle, so a small
    // piece round the given angle is all that stays. At 0.8 it runs from about 0.791 to 0.808,
    // some 0.1 long, while the guide is more than 9 long. A search that looked only at the ends of
    // the guide, or at a few places between, would miss it.
    corner.SetExtremities(5.95 * std::cos(angle), 5.95 * std::sin(angle), 100, 100, plane);
    connect->SetLimits(corner);
    EXPECT_EQ(connect->GetNumberOfSolutions(), 1);
  }
}

// The guide is a point here and the tool has radius 3. The point (1, 2) lies on the border x = 1
// of the limits, so half of the circle stays, from (1, -1) to (1, 5). The low end is the lower
// one, so the arc runs counterclockwise seen from above.
TEST_F(Parallels, ArcsRunRoundTheirPoint) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrSurLimits half = plane->GetLimits();
  half.SetExtremities(1, -100, 100, 100, plane);
  VyrEuclidianCornerTool tool(nullptr, 1, 3);
  const std::unique_ptr<VyrConnect> connect(
      CreateConnect(factory_, nullptr, Keep(factory_->CreateCartesianPoint({1, 2, 0})), plane, 1, &tool));
  connect->SetLimits(half);
  ASSERT_EQ(connect->GetNumberOfSolutions(), 1);
  const auto* const track = dynamic_cast<VyrEdgeCurve*>(connect->GetSolution()->GetTrack(1));
  EXPECT_LT(track->EvalPoint(track->GetLimits().GetLow()).DistanceTo({1, -1, 0}), 1e-6);
  EXPECT_LT(track->EvalPoint(track->GetLimits().GetHigh()).DistanceTo({1, 5, 0}), 1e-6);
}

// A circle about a point of a ring passes a side of the face by a trifle, on either side: what stays is one arc.
TEST_F(Parallels, ArcsThatHardlyLeaveAreWhole) {
  // The point at x = 55 lies on the outermost circle of the ring, as 40 + 15 = 55.
  VyrSurface* const ring = Keep(factory_->CreateTorus(VyrMathAxis(), 40, 15, -1, 1, -1, 1));
  VyrPoint* const centre = Keep(factory_->CreateCartesianPoint({55, 0, 0}));
  // Two points of that circle are 3 apart when 2 * 55 * sin(a / 2) = 3, so a = 2 * asin(3 / 110),
  // about 0.0546. U is measured as a length at the major radius 40, which gives about 2.182.
  const double reach = 40 * 2 * std::asin(3 / 110.0);  // in U
  for (const double beyond : {1.0, 0.05, 0.01}) {
    for (const int side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << beyond << ", side " << side);
      const double cut = reach - beyond;
      VyrSurLimits limits = ring->GetLimits();
      // Only the side under test cuts the arc. The other three limits stand at 10, far beyond the
      // reach of radius 3.
      limits.SetExtremities(side > 0 ? -10 : -cut, -10, side > 0 ? cut : 10, 10, ring);
      VyrEuclidianCornerTool tool(nullptr, 1, 3);
      const std::unique_ptr<VyrConnect> connect(CreateConnect(factory_, nullptr, centre, ring, 1, &tool));
      connect->SetLimits(limits);
      ASSERT_EQ(connect->GetNumberOfSolutions(), 1);
      const auto* const track = dynamic_cast<VyrEdgeCurve*>(connect->GetSolution()->GetTrack(1));
      const VyrCrvLimits whole = track->GetLimits();
      VyrCrvParam middle;
      middle.SetParam(0.5, whole);
      // Divided by 40 the cut becomes an angle about the axis again: with beyond = 1 it is 1.182 /
      // 40, about 0.0296. Both ends of the arc must lie there, since it leaves and comes back
      // through the same side.
      const double angle = side * cut / 40;
      for (const VyrCrvParam& end : {whole.GetLow(), whole.GetHigh()}) {
        const VyrMathPoint at = track->EvalPoint(end);
        EXPECT_NEAR(std::atan2(at.GetY(), at.GetX()), angle, 1e-6);
        EXPECT_NEAR(at.DistanceTo({55, 0, 0}), 3, 1e-5);
      }
      // The middle must lie across from the cut, where Y comes to about 3 in size. If the arc were
      // broken, or the sliver outside were kept instead, its middle would be elsewhere.
      EXPECT_LT(track->EvalPoint(middle).GetY() * side, -2.9);
    }
  }
}

// Beyond the centre of an arc the parallel runs back, and just there it is a point.
TEST_F(Parallels, TwistedOnesAndPointsAreKeptOnDemand) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrCurve* const arc = Keep(factory_->CreateCircle(VyrMathPlane({}, kX, kY), 5, 0.2, 3));
  // With distance 7 the whole parallel is turned round, at radius -2. Of the four modes only 1
  // refuses it.
  for (const int mode : {0, 1, 2, 3}) {
    EXPECT_EQ(Make(arc, plane, Constant(7), 1, mode)->GetNumberOfSolutions(), mode == 1 ? 0 : 1);
  }
  // At 5 the parallel shrinks exactly to the centre. At 5.0005 it is a tiny arc of radius 0.0005
  // on the far side, which has to be taken for a point as well.
  for (const double distance : {5.0, 5.0005}) {
    for (const bool accepts : {false, true}) {
      SCOPED_TRACE(testing::Message() << distance << ", points accepted: " << accepts);
      VyrParallelConnectTool tool(nullptr, 1, Constant(distance), nullptr, true);
      VyrCrvLimits arcLimits = arc->GetLimits();
      VyrSurLimits planeLimits = plane->GetLimits();
      // The computer is used without a connect, because the switch for points is set on it
      // directly.
      VyrEuclidianParallelComputer computer(nullptr, factory_, arc, arcLimits, 1, 0, plane, planeLimits, 1, 0, &tool,
                                            nullptr, 0);
      computer.ToggleAcceptPointSol(accepts);
      VyrListPtr<VyrConnectSolution> solutions;
      computer.Compute(solutions);
      ASSERT_EQ(solutions.Size(), accepts ? 1 : 0);
      if (!accepts) continue;
      // The list counts from 1. The track is a point here and not an edge curve as elsewhere, so
      // code that casts tracks has to expect both.
      const auto* const point = dynamic_cast<VyrPoint*>(solutions[1]->GetTrack(1));
      ASSERT_NE(point, nullptr);
      EXPECT_LT(point->GetMathPoint().DistanceTo({}), 1e-3);
      VyrCrvParam start, end;
      solutions[1]->GetEndParams(0, start, end);
      // Though the track is one point, the solution still covers the whole guide: (3 - 0.2) * 5 =
      // 14.
      EXPECT_NEAR(end.GetParam() - start.GetParam(), 14, 1e-6);
      // Solutions taken straight from a computer are released by the caller.
      solutions[1]->Release();
    }
  }
}

// A guide that bends a little in its middle, or more.
TEST_F(Parallels, SmallBendsAreSmoothedOnDemand) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  for (const double bend : {1e-5, 0.01}) {
    for (const bool isSmooth : {false, true}) {
      SCOPED_TRACE(testing::Message() << bend << ", smooth: " << isSmooth);
      // A guide of degree 1 has its corner at the inner knot 10. The last point is raised by 10 *
      // bend over a length of 10, so the direction turns by about bend: 1e-5 or 0.01.
      VyrPNurbsCurve* const guide = Keep(factory_->CreatePNurbsCurve(
          plane, 1, {0, 10, 20}, {2, 1, 2}, {{0, 0, plane}, {10, 0, plane}, {20, 10 * bend, plane}}));
      VyrParallelConnectTool tool(nullptr, -1, Constant(2), nullptr, true);
      VyrCrvLimits guideLimits = guide->GetLimits();
      VyrSurLimits planeLimits = plane->GetLimits();
      VyrEuclidianParallelComputer computer(nullptr, factory_, guide, guideLimits, 1, 0, plane, planeLimits, 1, 0,
                                            &tool, nullptr, 0);
      computer.ToggleSmooth(isSmooth);
      VyrListPtr<VyrConnectSolution> solutions;
      computer.Compute(solutions);
      ASSERT_EQ(solutions.Size(), 1);
      const std::vector<VyrTraceNode>& nodes = solutions[1]->GetNodes();
      // A corner of the track shows in its nodes as two neighbours at exactly the same point,
      // hence the comparison with 0 and not with a tolerance.
      const auto isCorner = [](const VyrTraceNode& one, const VyrTraceNode& next) {
        return one.point.DistanceTo(next.point) == 0;
      };
      // The corner vanishes only if smoothing is on and the bend is the small one. A bend of 0.01
      // stays a corner even with smoothing.
      EXPECT_EQ(std::adjacent_find(nodes.begin(), nodes.end(), isCorner) == nodes.end(), isSmooth && bend < 0.001);
      for (VyrConnectSolution* const solution : solutions) solution->Release();
    }
  }
}

// A band cuts the circle in two.
TEST_F(Parallels, InitialPointsChooseAmongArcs) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrSurLimits band = plane->GetLimits();
  // The circle of radius 3 about the origin lies between y = -1 and y = 1 only near (-3, 0) and
  // (3, 0), which makes the two arcs.
  band.SetExtremities(-100, -1, 100, 1, plane);
  VyrEuclidianCornerTool tool(nullptr, 1, 3);
  VyrPoint* const centre = Keep(factory_->CreateCartesianPoint({}));
  // Places in U and V. The first two lie on an arc each; the last is the centre, 3 away from both,
  // and must choose nothing.
  const double left[2] = {-3, 0}, right[2] = {3, 0}, far[2] = {0, 0};
  struct {
    std::vector<const double*> points;
    int arcs;
  } const cases[] = {{{left}, 1}, {{left, right}, 2}, {{far}, 0}, {{far, right}, 1}};
  for (const auto& one : cases) {
    // Initial points add up on a connect, so each case begins with a new one.
    const std::unique_ptr<VyrConnect> connect(CreateConnect(factory_, nullptr, centre, plane, 1, &tool));
    connect->SetLimits(band);
    for (const double* const point : one.points) connect->AddInitialPoint(point[0], point[1]);
    EXPECT_EQ(connect->GetNumberOfSolutions(), one.arcs);
  }
}

// A parallel that exists for part of the guide only.
class Stripe : public VyrMathQuickDiscretizeFunctionX {
public:
  Stripe() : VyrMathQuickDiscretizeFunctionX(nullptr, 2, VyrGetDefaultTolerance()) {}
  // Gives the place on the plane in U and V for a parameter of the guide: at t = 5 it is (5, 2 +
  // sin 5), about (5, 1.041).
  void Eval(double t, double* f) override {
    f[0] = t;
    f[1] = 2 + std::sin(t);
  }
  unsigned char EvalPoint(double t, double* f, VyrPointLocation* location) override {
    // Outside 3 to 7.5 the answer is 0, the location says so, and f is left as it was; a caller
    // must look at the result before it reads f.
    if (t < 3 || t > 7.5) return *location = VyrNoValidPoint, 0;
    Eval(t, f);
    *location = VyrPointOnPath;
    return 1;
  }
};

// As where one face ends a little behind the beginning of the next.
TEST_F(Parallels, AnInitialPointMayLieBesideTheSurface) {
  VyrSurface* const sheet = Keep(MakeWavySurface(*factory_, 1, 100, 0));
  // The guide is only 0.02 long and the sheet begins at x = 0, so the parallel exists for its
  // second half alone.
  VyrCurve* const guide = Keep(factory_->CreateLine(VyrMathPoint(-0.01, 40, 0), VyrMathPoint(0.01, 40, 0)));
  const auto connect = Make(guide, sheet, Constant(5), 1);
  VyrMathSetOfPointsND points(3);
  VyrSurParam start;
  ASSERT_TRUE(sheet->GetParam({0, 45, 0}, start));
  // Parameter on the guide, then U and V on the sheet. Parameter 0.01 is where the guide passes x
  // = 0; the point is put 5e-5 before that, and as far outside the sheet in U.
  const double beside[] = {0.01 - 5e-5, start.GetU() - 5e-5, start.GetV()};
  points.AddPoint(beside);
  connect->SetInitialPoints(points);
  ASSERT_EQ(connect->GetNumberOfSolutions(), 1);
  // The parallel has to begin on the border itself and not at the point given. The tolerance of
  // 1e-3 is well below its length of 0.01, so the two ends can't be mistaken for each other.
  EXPECT_LT(connect->GetSolution()->GetNodes().front().point.DistanceTo({0, 45, 0}), 1e-3);
  EXPECT_LT(connect->GetSolution()->GetNodes().back().point.DistanceTo({0.01, 45, 0}), 1e-3);
}

// The computer takes its places from a function in the argument after the tool, which is null
// here. The ends of the solution must be the limits at which the function stops answering.
TEST_F(Parallels, AFunctionIsFollowedAsFarAsItAnswers) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(), VyrMathPoint(10, 0, 0)));
  VyrCrvLimits guideLimits = line->GetLimits();
  VyrSurLimits surfaceLimits = plane->GetLimits();
  VyrGeodesicParallelComputer computer(nullptr, factory_, line, guideLimits, 1, 0, plane, surfaceLimits, 1, 0, nullptr,
                                       new Stripe, 0);
  VyrListPtr<VyrConnectSolution> solutions;
  computer.Compute(solutions);
  ASSERT_EQ(solutions.Size(), 1);
  VyrCrvParam start, end, w;
  solutions[1]->GetEndParams(0, start, end);
  EXPECT_NEAR(start.GetParam(), 3, 1e-4);
  EXPECT_NEAR(end.GetParam(), 7.5, 1e-4);
  // Parameter 5 lies well inside the valid stretch, so this compares the course of the track and
  // not only its ends.
  solutions[1]->ReportParam(0, {5, line}, 1, w);
  const auto* const track = dynamic_cast<VyrEdgeCurve*>(solutions[1]->GetTrack(1));
  EXPECT_LT(track->EvalPoint(w).DistanceTo({5, 2 + std::sin(5.0), 0}), 1e-3);
  solutions[1]->Release();
}

// The curves of an edge lie two apart, so the parallel reaches them at different places.
TEST_F(Parallels, CrossAGapAlongTheEdge) {
  // Both planes are the same in space but are two objects, so that the edge lies between two
  // surfaces although nothing bends there.
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrSurface* const other = Keep(factory_->CreatePlane(VyrMathPlane({}, kX, kY)));
  VyrCurve* const guide = Keep(factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(100, 0, 0)));
  struct {
    const char* what;
    double startA, startB;  // of the two curves, which climb by ten
    int side;
    bool isDecided, isEndOfGap;
    // The parallel is the line y = 10. A curve that starts at height 5 reaches it at x = 50 and
    // one from 7 at x = 30, as both climb by 0.1 per unit. One from 11 is above it from the start.
    // There the end is -60 / 101, where the foot of (0, 5), the low end of the first curve, falls
    // on the second one drawn out beyond its start. On side -1 the line is y = -10, which neither
    // meets.
    double from, to;  // along x
  } const cases[] = {
      {"reached on both", 5, 7, 1, true, false, 50, 30},
      {"past the end of the second", 5, 11, 1, true, true, 50, -0.594059},
      {"reached on none", 5, 7, -1, false, false, 0, 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrPCurve* const a = Keep(factory_->CreatePLine(plane, {0, one.startA, plane}, {100, one.startA + 10, plane}));
    VyrPCurve* const b = Keep(factory_->CreatePLine(other, {0, one.startB, other}, {100, one.startB + 10, other}));
    VyrListPtrVyrCurve curves;
    curves.Append(a);
    curves.Append(b);
    VyrRawCollint senses;
    senses.Append(1);
    senses.Append(1);
    VyrEdgeCurve* const edge =
        VyrGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSimCurve(curves, senses);
    VyrPointOnEdgeCurve* const low = Keep(factory_->CreatePointOnEdgeCurve(edge, a, a->GetLimits().GetLow()));
    VyrPointOnEdgeCurve* const high = Keep(factory_->CreatePointOnEdgeCurve(edge, a, a->GetLimits().GetHigh()));
    VyrParallelConnectTool tool(nullptr, one.side, Constant(10), nullptr, true);
    VyrCouplingParallel coupling(factory_, nullptr, guide, nullptr, nullptr, nullptr, edge, low, a, high, b, 1, false);
    coupling.SetParallelInfo(nullptr, plane, other, 0, guide, 1, guide->GetLimits(), plane, 1, plane->GetLimits(),
                             &tool, nullptr);
    // Starts with a value that is no answer, so that the check below shows it was written.
    double towards = -1;
    // The parallel comes in over the first curve at x = 50 and must go on over the second one
    // further back, so the low end is the one to run to.
    ASSERT_EQ(coupling.DecideGoodPOEC(low, high, towards, false), one.isDecided);
    coupling.Run();
    ASSERT_EQ(coupling.GetCoupling(), one.isDecided);
    if (!one.isDecided) continue;
    EXPECT_EQ(towards, low->GetParam().GetParam());
    EXPECT_EQ(coupling.IsEndOfGap(), one.isEndOfGap);
    EXPECT_NEAR(guide->EvalPoint(coupling.GetStartParam()).GetX(), one.from, 1e-6);
    EXPECT_NEAR(guide->EvalPoint(coupling.GetEndParam()).GetX(), one.to, 1e-6);
    VyrPointOnEdgeCurve *start, *end;
    EXPECT_EQ(coupling.GetEdgeCurve(start, end), edge);
    VyrCrvParam onA, onB;
    ASSERT_TRUE(start->GetCrvParamOn(a, onA) && end->GetCrvParamOn(b, onB));
    EXPECT_LT(a->EvalPoint(onA).DistanceTo({one.from, 10, 0}), 1e-6);
    // At the end of a gap the coupling stops where the second curve ends, so the place on it isn't
    // at height 10.
    if (one.isEndOfGap) continue;
    EXPECT_LT(b->EvalPoint(onB).DistanceTo({one.to, 10, 0}), 1e-6);
    // From where the first one is reached the second one lies behind.
    VyrPointOnEdgeCurve* const reached = Keep(factory_->CreatePointOnEdgeCurve(edge, a, onA));
    // Here the search may run only from x = 50 to the high end, while the second curve is reached
    // at x = 30.
    EXPECT_FALSE(coupling.DecideGoodPOEC(reached, high, towards, false));
  }
}

}  // namespace
