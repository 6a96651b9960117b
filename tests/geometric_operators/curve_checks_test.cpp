/*
 * Holds checks and measurements of curves, edge curves and surfaces against values that can
 * largely be worked out by hand: curvature, closure, position in a loop, flaws, gaps between
 * faces, similar copies of chains and distances of surfaces. The fixture supplies a plane, a
 * cylinder and a circle of radius 10 that lies on both. A checking object is built from the
 * geometry, takes its settings before it is asked, and hands over its results as return values,
 * through reference arguments or in lists counted from 1.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrCheckCurve.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrConnectCheckerInterfaceOfSurfaces.h"
#include "VyrCurveAffineSupport.h"
#include "VyrCurveClosure.h"
#include "VyrCylinder.h"
#include "VyrDeviationLnCrv.h"
#include "VyrDistanceSurSur.h"
#include "VyrEdgeCurveQuality.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrIPGMFrFSimilarCurve.h"
#include "VyrIsBoxIntersecting.h"
#include "VyrLine.h"
#include "VyrLocalAnalysis1D.h"
#include "VyrLocalAnalysis2D.h"
#include "VyrMathPlane.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPositionPtLoop.h"
#include "VyrSimCurve.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

constexpr double kR = 1e-3;

class CurveChecks : public FactoryTest {
protected:
  // Two knots of multiplicity 4 call for exactly four poles: a single cubic arc over the
  // parameters 0 to 30, whose middle is (p0 + 3 p1 + 3 p2 + p3) / 8.
  VyrCurve* MakeSpline(const std::vector<VyrMathPoint>& poles) {
    return Keep(factory_->CreateNurbsCurve(3, {0, 30}, {4, 4}, poles));
  }
  // Joins each corner to the next by a p-line, so a closed polygon must repeat its first corner at
  // the end. The answer is -1 inside, 0 on the loop and 1 outside.
  int GetPosition(VyrSurface* surface, const std::vector<VyrSurParam>& corners, double u, double v) {
    VyrListPtr<VyrPCurve> curves;
    VyrListPtr<VyrCrvLimits> limits;
    VyrRawCollint orientations;
    for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
      curves.Append(Keep(factory_->CreatePLine(surface, corners[i], corners[i + 1])));
      limits.Append(nullptr);
      orientations.Append(1);
    }
    VyrPositionPtLoop position(factory_, nullptr, surface, {u, v, surface}, curves, limits, orientations);
    return position.GetPosition();
  }

  VyrPlane* plane_ = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})));
  VyrCylinder* cylinder_ = Keep(factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, -50, 50));
  VyrCircle* circle_ = Keep(factory_->CreateCircle(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), 10));
};

TEST_F(CurveChecks, LocalShape) {
  const VyrLocalAnalysis1D onCircle(circle_, {0, circle_});
  EXPECT_NEAR(onCircle.GetCurvature(), 0.1, 1e-12);
  EXPECT_LT((onCircle.GetMainNormal() - VyrMathVector(-1, 0, 0)).Norm(), 1e-12);
  const VyrLocalAnalysis2D onCylinder(cylinder_, {0, 3, cylinder_});
  EXPECT_NEAR(onCylinder.GetCurvatureAlongDirection(1, 0), -0.1, 1e-12);
  // Halfway between the round direction with -0.1 and the straight one with 0, the curvature is
  // -0.1 times the squared cosine of 45 degrees.
  EXPECT_NEAR(onCylinder.GetCurvatureAlongDirection(1, 1), -0.05, 1e-12);
  double du = 0, dv = 0;
  // At this point x is the normal and drops out. y and z are the directions of the two parameters,
  // which are lengths, so 2 and 3 come back unchanged.
  onCylinder.ProjectVector({7, 2, 3}, du, dv);
  EXPECT_NEAR(du, 2, 1e-12);
  EXPECT_NEAR(dv, 3, 1e-12);
  VyrSphere* sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 10));
  VyrSurParam pole(0, 10 * VyrPIBY2, sphere);
  VyrLocalAnalysis2D atPole(sphere, pole);
  EXPECT_THROW(atPole.GetCurvatureAlongDirection(1, 0), VyrError);
  // At the pole the first parameter no longer moves the point, so a direction along it has no
  // curvature to give. MovePoint changes pole as well, by less than 0.1, and the analysis can be
  // asked from then on.
  atPole.MovePoint(pole);
  EXPECT_NEAR(atPole.GetCurvatureAlongDirection(0, 1), -0.1, 1e-9);
  EXPECT_LT(pole.DistanceTo({0, 10 * VyrPIBY2, sphere}), 0.1);
}

TEST_F(CurveChecks, ClosureAndSupport) {
  // A loop with a corner, one that closes smoothly, and an open bow that leaves its plane.
  VyrCurve* loop = MakeSpline({{0, 0, 0}, {30, 20, 0}, {-30, 20, 0}, {0, 0, 0}});
  VyrCurve* bow = MakeSpline({{0, 0, 0}, {0, 20, 0}, {20, 20, 9}, {20, 0, 0}});
  VyrCurve* straight = MakeSpline({{0, 0, 0}, {10, 10, 10}, {20, 20, 20}, {30, 30, 30}});
  // loop ends where it begins, but with a corner, so G0 alone holds; its highest point is 20 * 3/4
  // = 15. bow has y = 15 and z = 3.375 at its middle, 15.375 from the axis, and is farthest
  // slightly beyond that. straight ends at (30, 30, 30), which is 30 * sqrt(2) away.
  const struct {
    VyrCurve* curve;
    int closure;  // orders that hold
    int dimension;
    double deviation;  // from the x axis
  } cases[] = {
      {circle_, 3, 2, 10}, {loop, 1, 2, 15}, {bow, 0, 3, 15.384122620825}, {straight, 0, 1, 30 * std::sqrt(2)}};
  const VyrMathLine axis(VyrMathPoint(), VyrMathDirection(1, 0, 0));
  for (const auto& c : cases) {
    const VyrCurveClosure closure(c.curve, c.curve->GetLimits());
    EXPECT_EQ(closure.IsG0() + closure.IsG1() + closure.IsG2(), c.closure);
    const std::unique_ptr<VyrCurveAffineSupport> support(VyrCreateCurveAffineSupport(factory_, nullptr, c.curve));
    EXPECT_EQ(support->GetDimension(), c.dimension);
    EXPECT_EQ(VyrCurveAffineSupport(factory_, nullptr, c.curve).IsStraight(), c.dimension == 1);
    const std::unique_ptr<VyrDeviationLnCrv> deviation(CreateDeviationLnCrv(factory_, axis, c.curve));
    EXPECT_NEAR(deviation->GetMaxDistance(), c.deviation, 1e-9);
  }
  const VyrMathBox box(VyrMathPoint(-1, -1, -1), VyrMathPoint(1, 1, 1));
  EXPECT_FALSE(VyrIsBoxIntersecting(circle_, circle_->GetLimits(), box, 0));  // inside the circle
  // The nearest edges of the box are sqrt(2) from the centre and so about 8.586 from the circle,
  // which a distance of 9.5 bridges.
  EXPECT_TRUE(VyrIsBoxIntersecting(circle_, circle_->GetLimits(), box, 9.5));
}

TEST_F(CurveChecks, PositionInLoops) {
  const std::vector<VyrSurParam> square = {
      {0, 0, plane_}, {10, 0, plane_}, {10, 10, plane_}, {0, 10, plane_}, {0, 0, plane_}};
  EXPECT_EQ(GetPosition(plane_, square, 5, 5), -1);
  EXPECT_EQ(GetPosition(plane_, square, 10 + 0.5 * kR, 5), 0);
  EXPECT_EQ(GetPosition(plane_, square, 10 + 2 * kR, 5), 1);
  // Across the seam of a cylinder, and once round it, where the left side counts as inside.
  const double turn = 10 * Vyr2PI;
  const std::vector<VyrSurParam> acrossSeam = {
      {turn - 5, 0, cylinder_}, {turn, 0, cylinder_},     {0, 0, cylinder_},
      {5, 0, cylinder_},        {5, 9, cylinder_},        {0, 9, cylinder_},
      {turn, 9, cylinder_},     {turn - 5, 9, cylinder_}, {turn - 5, 0, cylinder_}};
  VyrListPtr<VyrPCurve> curves;
  VyrListPtr<VyrCrvLimits> limits;
  VyrRawCollint orientations;
  for (std::size_t i = 0; i + 1 < acrossSeam.size(); ++i) {
    // The loop is closed in space but falls apart in the parameters. The two jumps between u =
    // turn and 0 are about 63 long, the real sides at most 9, so 30 tells them apart, and six
    // p-lines remain of eight pairs.
    if (acrossSeam[i].DistanceTo(acrossSeam[i + 1]) > 30) continue;  // the jump from one side of the seam to the other
    curves.Append(Keep(factory_->CreatePLine(cylinder_, acrossSeam[i], acrossSeam[i + 1])));
    limits.Append(nullptr);
    orientations.Append(1);
  }
  VyrPositionPtLoop onSeam(factory_, nullptr, cylinder_, {2, 4, cylinder_}, curves, limits, orientations);
  EXPECT_EQ(onSeam.GetPosition(), -1);
  onSeam.SetPoint({turn - 2, 4, cylinder_});
  EXPECT_EQ(onSeam.GetPosition(), -1);
  onSeam.SetPoint({30, 4, cylinder_});
  EXPECT_EQ(onSeam.GetPosition(), 1);
  // A single p-line closes here, since its ends are one point in space although they differ by a
  // full turn in u. It runs towards greater u, so greater v lies on its left.
  EXPECT_EQ(GetPosition(cylinder_, {{0, 0, cylinder_}, {turn, 0, cylinder_}}, 20, 5), -1);
  EXPECT_EQ(GetPosition(cylinder_, {{0, 0, cylinder_}, {turn, 0, cylinder_}}, 20, -5), 1);
}

TEST_F(CurveChecks, FlawsOfCurves) {
  const auto check = [this](VyrCurve* curve) {
    return std::unique_ptr<VyrCheckCurve>(VyrCreateCheckCurve(factory_, nullptr, curve));
  };
  EXPECT_EQ(check(circle_)->GetNumberOfErrors() + check(circle_)->GetNumberOfWarnings(), 0);
  // The legs of the control polygon cancel at the middle, (20, 20) / 4 - (20, 0) / 2 + (20, -20) /
  // 4 = 0, so the derivative vanishes there and the curve turns in a cusp.
  const auto cusp = check(MakeSpline({{0, 0, 0}, {20, 20, 0}, {0, 20, 0}, {20, 0, 0}}));
  VyrListPtr<VyrError> errors;
  ASSERT_EQ(cusp->GetCheckResult(errors), 1);
  EXPECT_EQ(errors[1]->GetIdentifier(), 17);
  EXPECT_TRUE(errors[1]->IsAKindOf("VyrGeoObIntError"));

  // Two curves of one edge curve that lie apart in the middle.
  VyrCurve* bow = MakeSpline({{0, 0, 0}, {10, 4 * kR, 0}, {20, 4 * kR, 0}, {30, 0, 0}});
  VyrSimCurve* together =
      Keep(factory_->CreateSimCurve(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(30, 0, 0))));
  together->AddCurve(bow);
  // The poles of bow are evenly spaced in x, so its parameter is x, and the gap at 15 is 4 kR *
  // 3/4 = 3 kR. Without the gap check no error is left further down, which shows that the one
  // counted was this gap.
  VyrEdgeCurveQuality quality(factory_, nullptr, together, nullptr, nullptr, together->GetCurve(1), bow);
  VyrCrvParam at;
  EXPECT_NEAR(quality.ComputeMaxGap(&at), 3 * kR, 1e-9);
  EXPECT_NEAR(at.GetParam(), 15, 1e-3);
  EXPECT_EQ(check(together)->GetNumberOfErrors(), 1);
  const auto withoutGap = check(together);
  withoutGap->SetCheckEdgeGap(false);
  EXPECT_EQ(withoutGap->GetNumberOfErrors(), 0);

  // The common line of two planes at 30 degrees, and of a plane and a cylinder that touch.
  VyrPlane* tilted = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, std::sqrt(3) / 2, 0.5})));
  // Both p-lines are the x axis in space. The second plane is turned about it by 30 degrees, so
  // the lowest and the highest angle are both pi / 6.
  VyrSimCurve* sharp = Keep(factory_->CreateSimCurve(factory_->CreatePLine(plane_, {0, 0, plane_}, {9, 0, plane_})));
  sharp->AddCurve(Keep(factory_->CreatePLine(tilted, {0, 0, tilted}, {9, 0, tilted})));
  VyrEdgeCurveQuality angle(factory_, nullptr, sharp, nullptr, nullptr, sharp->GetCurve(1), sharp->GetCurve(2));
  double low = 0, high = 0;
  angle.ComputeOrientedMinMaxAngle(1, 1, 1, low, high);
  EXPECT_NEAR(low, VyrPI / 6, 1e-9);
  EXPECT_NEAR(high, VyrPI / 6, 1e-9);
  int flag = 0;
  VyrSurface *s1 = nullptr, *s2 = nullptr;
  EXPECT_EQ(check(sharp)->GetTangentDiagnostic(flag, s1, s2), 0);
  VyrPlane* touching = Keep(factory_->CreatePlane(VyrMathPlane({10, 0, 0}, {0, 1, 0}, {0, 0, 1})));
  // The plane x = 10 touches the cylinder along its seam, where both p-lines run up z. The two
  // surfaces are expected back in the order in which their curves were added.
  VyrSimCurve* smooth =
      Keep(factory_->CreateSimCurve(factory_->CreatePLine(cylinder_, {0, 0, cylinder_}, {0, 9, cylinder_})));
  smooth->AddCurve(Keep(factory_->CreatePLine(touching, {0, 0, touching}, {0, 9, touching})));
  EXPECT_NE(check(smooth)->GetTangentDiagnostic(flag, s1, s2), 0);
  EXPECT_EQ(s1, cylinder_);
  EXPECT_EQ(s2, touching);
}

// Two sheets end along one edge, one 0.3 short of the other in their planes and 0.4 above it.
TEST_F(CurveChecks, GapsBetweenFaces) {
  VyrPlane* above = Keep(factory_->CreatePlane(VyrMathPlane({0, -0.3, 0.4}, {1, 0, 0}, {0, 1, 0})));
  VyrPCurve* p1 = Keep(factory_->CreatePLine(plane_, {0, 0, plane_}, {9, 0, plane_}));
  VyrPCurve* p2 = Keep(factory_->CreatePLine(above, {0, 0, above}, {9, 0, above}));
  VyrSimCurve* edge = Keep(factory_->CreateSimCurve(p1));
  edge->AddCurve(p2);
  VyrPointOnEdgeCurve* start = Keep(factory_->CreatePointOnEdgeCurve(edge, edge, edge->GetLimits().GetLow()));
  VyrPointOnEdgeCurve* end = Keep(factory_->CreatePointOnEdgeCurve(edge, edge, edge->GetLimits().GetHigh()));
  // With 1 for plane_ and -1 for above, the first sheet lies left of the edge, towards greater y,
  // and the second right of it, from y = -0.3 down. The strip between them is what the negative
  // gap tells.
  const std::unique_ptr<VyrConnectCheckerInterfaceOfSurfaces> checker(
      VyrCreateConnectChecker(factory_, nullptr, edge, plane_, above, plane_->GetLimits(), above->GetLimits(), start,
                              end, p1, p2, 1, -1, true));
  EXPECT_NEAR(std::max(std::abs(checker->GetMinTgtGap()), checker->GetMaxTgtGap()), 0.3, 1e-12);
  EXPECT_LT(checker->GetMaxTgtGap(), 0);  // a hole, no overlap
  EXPECT_NEAR(checker->GetMaxNoGap(), 0.4, 1e-12);
  double atStart = 0, atEnd = 0;
  checker->GetSnapping(atStart, atEnd);
  // The edges of the two sheets lie hypot(0.3, 0.4) = 0.5 apart.
  EXPECT_NEAR(atStart, 0.5, 1e-12);
  EXPECT_NEAR(atEnd, 0.5, 1e-12);
}

TEST_F(CurveChecks, SimilarChainsKeepTheirShape) {
  VyrPCurve* line = Keep(factory_->CreatePLine(plane_, {0, 0, plane_}, {6, 0, plane_}));
  VyrPCurve* bow = Keep(factory_->CreatePNurbsCurve(
      plane_, 3, {0, 12}, {4, 4}, {{6, 0, plane_}, {8, 0, plane_}, {10, 2, plane_}, {10, 8, plane_}}));
  // The chain leads from (0, 0) to (10, 8). A quarter turn to the left and half the size make this
  // (-4, 5), the way from (1, 1) to (-3, 6). The joint at (6, 0) therefore has to go to (1, 4).
  VyrIPGMFrFSimilarCurve* deformation = VyrPGMCreateFrFSimilarCurve({line, bow}, {nullptr, nullptr}, {1, 1});
  // Half the size, turned to the left.
  deformation->SetTargetEnds({1, 1, plane_}, {-3, 6, plane_});
  VyrListPtr<VyrPCurve> curves;
  VyrListPtr<VyrCrvLimits> limits;
  deformation->GetResult(curves, limits);
  deformation->Release();
  for (VyrPCurve* curve : curves) Keep(curve);
  ASSERT_EQ(curves.Size(), 2);
  EXPECT_LT(curves[1]->EvalSurParam(limits[1]->GetLow()).DistanceTo({1, 1, plane_}), 1e-12);
  EXPECT_LT(curves[1]->EvalSurParam(limits[1]->GetHigh()).DistanceTo({1, 4, plane_}), 1e-12);
  EXPECT_LT(curves[2]->EvalSurParam(limits[2]->GetHigh()).DistanceTo({-3, 6, plane_}), 1e-12);
  // The limits come as plain pointers that the caller has to delete. They and the curves are used
  // after the deformation was released.
  for (VyrCrvLimits* range : limits) delete range;
}

TEST_F(CurveChecks, SimilarArcsRunTheSameWay) {
  for (const int way : {1, -1}) {
    VyrPCurve* const arc = Keep(factory_->CreatePCircle(plane_, {0, 0, plane_}, 5, 0, way * VyrPIBY2));
    VyrIPGMFrFSimilarCurve* const deformation = VyrPGMCreateFrFSimilarCurve({arc}, {nullptr}, {1});
    deformation->SetTargetEnds({10, 0, plane_}, {0, 10.0 * way, plane_});
    VyrListPtr<VyrPCurve> curves;
    VyrListPtr<VyrCrvLimits> limits;
    deformation->GetResult(curves, limits);
    deformation->Release();
    const std::unique_ptr<VyrCrvLimits> range(limits[1]);
    // The ends alone would fit the quarter turn as well as three quarters the other way round. The
    // middle tells them apart: it must lie at 45 degrees, at (7.07, 7.07) or (7.07, -7.07).
    VyrCrvParam middle;
    middle.SetParam(0.5, *range);
    const double half = 10 * std::sqrt(0.5);
    EXPECT_LT(Keep(curves[1])->EvalSurParam(middle).DistanceTo({half, way * half, plane_}), 1e-12);
  }
}

// The new end lies on the other side of the seam: the line goes on to it, not all the way round.
TEST_F(CurveChecks, SimilarChainsGoOnOverASeam) {
  VyrSurface* const wall = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 10));
  VyrPCurve* const line = Keep(factory_->CreatePLine(wall, {25, 4, wall}, {31, 4, wall}));
  VyrIPGMFrFSimilarCurve* const deformation = VyrPGMCreateFrFSimilarCurve({line}, {nullptr}, {1}, 1);
  deformation->SetTargetEnds({25, 4, wall}, {1, 4, wall});
  VyrListPtr<VyrPCurve> curves;
  VyrListPtr<VyrCrvLimits> limits;
  deformation->GetResult(curves, limits);
  deformation->Release();
  const std::unique_ptr<VyrCrvLimits> range(limits[1]);
  const VyrCrvParam middle(0.5 * (range->GetLow().GetParam() + range->GetHigh().GetParam()), Keep(curves[1]));
  // A turn is 10 pi, about 31.4, so the end at 1 is taken as 32.4 and the middle as 28.7. A line
  // that went all the way back would have its middle at 13. Comparing points in space leaves open
  // in which turn u is counted.
  const double u = (25 + 1 + 5 * Vyr2PI) / 2;
  EXPECT_LT(curves[1]->EvalPoint(middle).DistanceTo(wall->EvalPoint({u, 4, wall})), 1e-9);
}

// Nowhere is there less, and nowhere much more.
TEST_F(CurveChecks, NothingIsNearerThanTheSidesOfAWall) {
  VyrSurface* const wave = Keep(MakeWavySurface(*factory_, 1, 30, 4));
  VyrSurface* const offset = Keep(factory_->CreateOffsetSurface(wave, 3));
  VyrPieceTree sides[2] = {VyrPieceTree(VyrMakeView(wave)), VyrPieceTree(VyrMakeView(offset))};
  VyrGeoPlace place;
  // The third argument bounds the search: just below 3 nothing may be found, just above it a place
  // must be. place is read after the successful call.
  EXPECT_FALSE(VyrFindNearest(sides[0], sides[1], 3 - 1e-9, place));
  EXPECT_TRUE(VyrFindNearest(sides[0], sides[1], 3 + 1e-9, place));
  EXPECT_NEAR(place.distance, 3, 1e-9);
}

TEST_F(CurveChecks, DistancesOfSurfaces) {
  VyrSphere* sphere = Keep(factory_->CreateSphere(VyrMathAxis(VyrMathPoint(0, 0, 15)), 10));
  VyrSphere* beside = Keep(factory_->CreateSphere(VyrMathAxis(VyrMathPoint(24, 0, 15)), 10));
  VyrPlane* parallel = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 3}, {1, 0, 0}, {0, 1, 0})));
  VyrCylinder* inner = Keep(factory_->CreateCylinder(VyrMathAxis(), 6, 0, Vyr2PI, -50, 50));
  VyrPlane* wall = Keep(factory_->CreatePlane(VyrMathPlane({10, 0, 0}, {0, 1, 0}, {0, 0, 1})));
  VyrPlane* middle = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {0, 1, 0}, {0, 0, 1})));
  VyrSurface* torus = Keep(factory_->CreateTorus(VyrMathAxis(), 7, 3, 0, Vyr2PI, 0, Vyr2PI));
  // The line of contact lies between the middles of their pieces.
  VyrPlane* floor = Keep(factory_->CreatePlane(VyrMathPlane({20, -20, 20}, {-1, 0, 0}, {0, 0, 1})));
  VyrSurLimits limits;
  limits.SetExtremities(-30, -30, 30, 30, floor);
  floor->SetLimits(limits);
  // Its axis runs along x at a distance of 10 from floor, the plane y = -20, so they touch along z
  // = 20, from x = -10 to 30.
  VyrSurface* lying = Keep(
      factory_->CreateCylinder(VyrMathAxis({10, -10, 20}, {0, 1, 0}, {0, 0, 1}, {-1, 0, 0}), 10, 0, Vyr2PI, -20, 20));
  // From its tip, opening at 45 degrees: rulings of two such cones may be parallel.
  const auto cone = [this](const VyrMathPoint& tip, const VyrMathVector& axis) {
    // The origin of the axis sits 5 beyond the tip, where 45 degrees make the radius 5. Lengths
    // count along the ruling, which puts the tip at -5 * sqrt(2).
    return Keep(factory_->CreateCone(VyrMathAxis::FromNormal(tip + axis * 5, axis), 5, VyrPIBY4, 0, Vyr2PI,
                                     -5 * std::sqrt(2.0), 20));
  };
  const struct {
    const char* name;
    VyrSurface *a, *b;
    // The sphere round z = 15 comes down to 5 above the plane. The one round x = 24 reaches in to
    // x = 14, which leaves 4 both to the first sphere and to the cylinder.
    double distance;
    // Whether the surfaces share a curve, by crossing or by touching along it. The torus reaches x
    // = 10 in a single point, so it touches wall at distance 0 without one.
    bool crosses;
  } cases[] = {{"sphere over a plane", plane_, sphere, 5, false},
               {"two spheres", beside, sphere, 4, false},
               {"parallel planes", plane_, parallel, 3, false},
               {"coaxial cylinders", cylinder_, inner, 4, false},
               {"sphere in a cylinder", cylinder_, beside, 4, false},
               {"touching along a line", wall, cylinder_, 0, true},
               {"cylinder halved by a plane", inner, middle, 0, true},
               {"torus halved by a plane", torus, plane_, 0, true},
               {"lying on a plane", floor, lying, 0, true},
               {"facing cones", cone({}, {0, 0, 1}), cone({0, 0, 10}, {0, 0, -1}), 0, true},
               {"cones square to each other", cone({}, {0, 1, 0}), cone({0, 0, -10}, {0, 0, 1}), 0, true},
               {"touching in a point", wall, torus, 0, false},
               {"crossing", cylinder_, Keep(factory_->CreateSphere(VyrMathAxis(VyrMathPoint(10, 0, 0)), 4)), 0, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VyrDistanceSurSur> distance(VyrCreateDistance(factory_, nullptr, c.a, c.b, 2));
    distance->SetMaxDistance(8);
    ASSERT_TRUE(distance->HasSolution());
    EXPECT_NEAR(distance->GetDistance(), c.distance, 1e-9);
    EXPECT_EQ(distance->GetNumberOfCurves() > 0, c.crosses);
    EXPECT_EQ(Keep(distance->GetPCurve(2)) != nullptr, c.crosses);
    // The bound of 8 lies above every distance in the table and admits a solution. One that is kR
    // below the true distance must leave none, even where this makes it negative.
    distance->SetMaxDistance(c.distance - kR);
    EXPECT_FALSE(distance->HasSolution());
  }
}

}  // namespace
