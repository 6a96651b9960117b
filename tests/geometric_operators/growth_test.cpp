/*
 * Lengthens curves and surfaces beyond their ends and checks what must hold afterwards: old points
 * keep their parameters, the other end stays, and the curves of an edge remain together on their
 * surfaces. The fixture builds the samples, from plain lines to edges whose two surfaces are
 * equal, nearly tangent or slightly apart, where crossing the surfaces gives a poor direction or
 * none. The operations change their input in place, so a test must read limits and points before
 * it runs them. Later tests prolong curves to a surface, grow surfaces towards a line and lead an
 * intersection through given places.
 */
#include <gtest/gtest.h>

#include <memory>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "VyrAs.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCurveLength.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"
#include "VyrExtrapolCurve.h"
#include "VyrExtrapolSurface.h"
#include "VyrGeoFactory.h"
#include "VyrHomotopyCrvSur.h"
#include "VyrIntersectionCurve.h"
#include "VyrIntersectionExtension.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrKroVersionLevels.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrRef.h"
#include "VyrSimCurve.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrSphere.h"
#include "VyrTorus.h"

namespace {

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

class Growth : public FactoryTest {
protected:
  VyrSurface* Plane(const VyrMathPoint& origin, const VyrMathVector& normal) {
    return Keep(factory_->CreatePlane(VyrMathPlane(origin, normal)));
  }
  VyrCurve* Arc(double radius, double start, double end) {
    return Keep(factory_->CreateCircle(VyrMathPlane(), radius, start, end));
  }
  VyrCurve* Spline() {
    return Keep(factory_->CreateNurbsCurve(3, {0, 20}, {4, 4}, {{0, 0, 0}, {5, 6, 0}, {12, 6, 2}, {18, 0, 0}}));
  }
  // Where a slanted plane cuts a cylinder, on part of the cylinder.
  VyrCurve* Section() {
    VyrSurface* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, -20, 20));
    VyrIntersectionSurSurGen section(factory_, nullptr, Plane({}, {1, 0, 2}), cylinder);
    // U from 5 to 15 on radius 5 covers the angles 1 to 3, which keeps the section clear of the
    // seam at 0.
    VyrSurLimits half;
    half.SetExtremities(5, -20, 15, 20, cylinder);
    section.HoldDomain({}, half);
    return Keep(section.GetEdgeCurve());
  }
  // A straight line in the parameters of a wall, which runs along it unevenly.
  VyrCurve* SectionOfWall() {
    // The poles stand at x = 0, 2, 12 and 30, so equal steps of the parameter cover unequal
    // lengths of the wall.
    VyrCurve* const plan =
        Keep(factory_->CreateNurbsCurve(3, {0, 20}, {4, 4}, {{0, 0, 0}, {2, 6, 0}, {12, 6, 0}, {30, 0, 0}}));
    VyrSurface* const wall = Keep(factory_->CreateExtrusionSurface(plan, kZ, 0, 10));
    VyrIntersectionSurSurGen section(factory_, nullptr, Plane({0, 0, 5}, kZ), wall);
    VyrSurLimits part;
    part.SetExtremities(8, 0, 12, 10, wall);
    section.HoldDomain({}, part);
    return Keep(section.GetEdgeCurve());
  }
  // Ties the low ends of the two p-curves to each other and likewise the high ends. Both must
  // therefore run in the same direction, but their parameter ranges may differ.
  VyrCurve* Edge(VyrPCurve* first, VyrPCurve* second) {
    const VyrCrvLimits limits[] = {first->GetLimits(), second->GetLimits()};
    VyrMathSetOfPointsND pairs(2);
    for (const bool isHigh : {false, true}) {
      double pair[2];
      for (const int i : {0, 1}) pair[i] = (isHigh ? limits[i].GetHigh() : limits[i].GetLow()).GetParam();
      pairs.AddPoint(pair);
    }
    return Keep(factory_->CreateIntersectionCurve(first, limits[0], second, limits[1], pairs, 0));
  }
  // Evenly spaced poles make the cubic a straight line of constant speed in the parameters of the
  // surface. The length only sets the range of the curve's parameter, so the speed is 1 if the
  // caller passes the real distance.
  VyrPCurve* StraightSpline(VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to, double length) {
    std::vector<VyrSurParam> poles;
    for (int i = 0; i <= 3; ++i) {
      poles.emplace_back(std::lerp(from.GetU(), to.GetU(), i / 3.0), std::lerp(from.GetV(), to.GetV(), i / 3.0));
    }
    return Keep(factory_->CreatePNurbsCurve(surface, 3, {0, length}, {4, 4}, poles));
  }
  // What healing leaves where two faces on equal surfaces go on into each other.
  VyrCurve* Ruling(VyrSurface* surface, VyrSurface* equal, double from, double to) {
    return Edge(StraightSpline(surface, {3, from}, {3, to}, to - from),
                StraightSpline(equal, {3, from}, {3, to}, to - from));
  }
  // Both planes are the same, so crossing them gives no line. The way on has to come from the
  // p-lines.
  VyrCurve* FoldOfPlanes() {
    return Edge(Keep(factory_->CreatePLine(Plane({}, kZ), {1, 0}, {4, 0})),
                Keep(factory_->CreatePLine(Plane({}, kZ), {1, 0}, {4, 0})));
  }
  // A smooth edge over a gap: its planes meet 0.05 beside it.
  VyrCurve* SmoothEdgeOfPlanes() {
    // This plane has the height z = 0.0003 + 0.006 * y. It is 0.0003 above the other at the edge,
    // where y = 0, and meets it at y = -0.05.
    VyrSurface* const rising = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0.0003}, kX, {0, 1, 0.006})));
    return Edge(Keep(factory_->CreatePLine(Plane({}, kZ), {1, 0}, {4, 0})), StraightSpline(rising, {1, 0}, {4, 0}, 3));
  }
  // The same round a ring that lies on a table: its surfaces part beside the tangent, and meet 0.05 beside the edge.
  VyrCurve* SmoothEdgeOfRing() {
    constexpr double kRadius = 9.98, kTurn = 0.3;
    // The tube has radius 5 and its centre is at 4.9995, so it dips 0.0005 below the table. It
    // passes through the table at about 0.0707 inside radius 10, that is at 9.929, which is 0.05
    // from the edge at 9.98.
    const VyrMathAxis axis({0, 0, 4.9995}, -kX, -kY);
    VyrSurface* const ring = Keep(factory_->CreateTorus(axis, 10, 5, 0, Vyr2PI, 0, Vyr2PI));
    const VyrMathPoint start(kRadius, 0, 0), end(kRadius * std::cos(kTurn), kRadius * std::sin(kTurn), 0);
    VyrSurParam from, to;
    ring->GetParam(start, from);
    ring->GetParam(end, to);
    // The usual factor for a cubic that follows an arc of a circle: the inner poles lie this share
    // of the radius along the tangents at the ends. At the end the tangent is (-y, x), and going
    // back along it gives the third pole.
    const double bend = 4 / 3.0 * std::tan(kTurn / 4);
    const std::vector<VyrSurParam> arc{{kRadius, 0},
                                       {kRadius, bend * kRadius},
                                       {end.GetX() + bend * end.GetY(), end.GetY() - bend * end.GetX()},
                                       {end.GetX(), end.GetY()}};
    return Edge(Keep(factory_->CreatePNurbsCurve(Plane({}, kZ), 3, {0, kRadius * kTurn}, {4, 4}, arc)),
                StraightSpline(ring, from, to, kRadius * kTurn));
  }
  // The radius of 5 shrinks at 45 degrees, which puts the apex at z = -5.
  VyrSurface* Cone() { return Keep(factory_->CreateCone(VyrMathAxis(), 5, VyrPIBY4, 0, Vyr2PI, -7, 20)); }
};

TEST_F(Growth, CurvesAreLengthenedInPlaceAndKeepTheirOldPoints) {
  struct {
    const char* what;
    VyrCurve* curve;
  } const cases[] = {
      {"line", Keep(factory_->CreateLine(VyrMathPoint(1, 2, 3), VyrMathPoint(4, 5, 6)))},
      {"arc", Arc(5, 0, 2)},
      {"spline", Spline()},
      {"p-line", Keep(factory_->CreatePLine(Plane({}, kZ), {1, 2}, {3, 5}))},
      {"edge curve", Keep(factory_->CreateEdgeCurve({Spline()}))},
      {"intersection curve", Section()},
      {"section at uneven speed", SectionOfWall()},
      {"line on two equal surfaces", Ruling(Cone(), Cone(), 4, 9)},
      {"p-lines of an intersection", FoldOfPlanes()},
      {"smooth edge that goes straight on", SmoothEdgeOfPlanes()},
      {"smooth edge that bends", SmoothEdgeOfRing()},
  };
  for (const auto& one : cases) {
    // Both directions use the same curve, so the second one starts from what the first has
    // lengthened. The limits and points are therefore taken anew in each round.
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(one.what);
      const VyrCrvLimits before = one.curve->GetLimits();
      std::vector<VyrMathPoint> points;
      for (int i = 0; i <= 8; ++i) {
        VyrCrvParam t;
        t.SetParam(i / 8.0, before);
        points.push_back(one.curve->EvalPoint(t));
      }
      const VyrCrvParam end = direction > 0 ? before.GetHigh() : before.GetLow();
      VyrExtrapolCurve(factory_, one.curve, end, 2.5, direction, nullptr).Run();
      for (int i = 0; i <= 8; ++i) {
        VyrCrvParam t;
        t.SetParam(i / 8.0, before);
        EXPECT_LT(one.curve->EvalPoint(t).DistanceTo(points[i]), 1e-4);
      }
      const VyrCrvLimits after = one.curve->GetLimits();
      const VyrCrvParam reached = direction > 0 ? after.GetHigh() : after.GetLow();
      // The parameter must advance by the full 2.5, but the distance in space need only exceed 2,
      // because arcs bend and the section of the wall has an uneven speed.
      EXPECT_GE(direction * (reached.GetParam() - end.GetParam()), 2.5 - 1e-4);
      EXPECT_GT(one.curve->EvalPoint(reached).DistanceTo(one.curve->EvalPoint(end)), 2);
      // Null for plain curves, which skips the loop. The curves that an edge carries have limits
      // of their own and must grow along with it, or parts of the edge would have nothing beneath
      // them.
      const auto* const edgeCurve = dynamic_cast<const VyrEdgeCurve*>(one.curve);
      for (int i = 1; edgeCurve && i <= edgeCurve->GetNbCurves(); ++i) {
        const VyrCurve* const part = edgeCurve->GetCurve(i);
        EXPECT_TRUE(part->GetLimits().IsContaining(edgeCurve->ConvertLimits(after, part), 1e-6));
      }
      EXPECT_TRUE(one.curve->IsEqualForCrvParam(direction > 0 ? after.GetLow() : after.GetHigh(),
                                                direction > 0 ? before.GetLow() : before.GetHigh()));
    }
  }
}

// As simplified parts have it: the cut of a large shaft whose wall lies on another cylinder now. By themselves its
// p-curves would part beyond their ends. The one on the new wall may reach farther than the merged curve.
TEST_F(Growth, AMergedCutStaysOnAllItsSurfaces) {
  constexpr double kRadius = 1000, kLength = 60, kTop = 419;  // the longer cut ends just under the top
  // Turning the axes moves where U begins but leaves the wall where it is. Subtracting the turn
  // from the limits keeps both cuts on the same stretch: with a turn of 1, U from 1000 to 1500
  // again covers the angles 2 to 2.5. A positive value of more adds that angle at both ends.
  const auto cut = [&](double turn, double more) {
    const VyrMathAxis axis(VyrMathO, {std::cos(turn), std::sin(turn), 0}, {-std::sin(turn), std::cos(turn), 0}, kZ);
    VyrSurface* const wall = Keep(factory_->CreateCylinder(axis, kRadius, 0, Vyr2PI, -kTop, kTop));
    // On this plane z = -x / 2, so the height is about 401 at the angle 2.5. Another 60 along the
    // cut brings it to about 417, still below kTop.
    VyrIntersectionSurSurGen section(factory_, nullptr, Plane({}, {1, 0, 2}), wall);
    VyrSurLimits part;
    part.SetExtremities((2 - more - turn) * kRadius, -kTop, (2.5 + more - turn) * kRadius, kTop, wall);
    section.HoldDomain({}, part);
    return Keep(section.GetEdgeCurve());
  };
  std::vector<VyrEdgeCurve*> curves;
  for (const auto& [cutLeads, more] : {std::pair(true, 0.0), {false, 0.0}, {true, 0.1}}) {
    VyrEdgeCurve* const before = cut(0, 0);
    VyrEdgeCurve* const other = cut(1, more);
    // The order of the two curves is not taken for granted: if the p-curve asked for lies on the
    // plane, the one on the wall is the second.
    VyrCurve* const onWall = other->GetCurve(VyrAs<VyrPlane>(other->GetPCurve(nullptr)->GetSurface()) ? 2 : 1);
    curves.push_back(
        Keep(cutLeads ? factory_->CreateMergedCurve(before, onWall) : factory_->CreateMergedCurve(onWall, before)));
    // Two curves come from the first cut and one from the new wall.
    ASSERT_EQ(curves.back()->GetNbCurves(), 3);
  }
  // Where the faces come from elsewhere, the edge only knows one curve of each.
  const VyrEdgeCurve* const whole = cut(0, 0);
  curves.push_back(Keep(factory_->CreateSimCurve({whole->GetCurve(1), whole->GetCurve(2)}, {1, 1})));
  for (VyrEdgeCurve* const curve : curves) {
    for (const int direction : {1, -1}) {
      const VyrCrvLimits limits = curve->GetLimits();
      const VyrCrvParam from = direction > 0 ? limits.GetHigh() : limits.GetLow();
      VyrExtrapolCurve(factory_, curve, from, kLength, direction, nullptr).Run();
      for (int i = 1; i <= curve->GetNbCurves(); ++i) {
        // The parameter belongs to the merged curve, and each carried curve has its own. Without
        // the conversion the points compared would not belong together.
        const VyrCrvParam end(from.GetParam() + direction * kLength, curve);
        const VyrMathPoint at = curve->GetCurve(i)->EvalPoint(curve->ConvertParam(end, curve->GetCurve(i)));
        // These two checks are the equations of the surfaces: a distance of 1000 from the axis for
        // the wall, and x + 2z = 0 for the plane.
        EXPECT_NEAR(std::hypot(at.GetX(), at.GetY()), kRadius, 1e-3);
        EXPECT_NEAR(at.GetX() + 2 * at.GetZ(), 0, 1e-3);
      }
      EXPECT_LT(curve->GetGap(), 1e-3);
    }
  }
}

// A flat end of a ball whose faces were joined 0.0004 apart.
TEST_F(Growth, ASplineFollowsTheArcBesideIt) {
  // Cuts a circle of radius 80 out of the ball, since the plane is 60 from the centre and the ball
  // has radius 100. The low V limit of a tenth of the highest keeps a piece of its upper half.
  // Ball and plane shift together, so two cuts have the same shape but lie aside from each other.
  const auto cut = [&](double aside) {
    VyrSurface* const ball = Keep(factory_->CreateSphere(VyrMathAxis({0, aside, 0}, kX, kY), 100));
    VyrIntersectionSurSurGen section(factory_, nullptr, Plane({0, 60 + aside, 0}, kY), ball);
    double low[2], high[2];
    ball->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    VyrSurLimits upper;
    upper.SetExtremities(low[0], 0.1 * high[1], high[0], high[1], ball);
    section.HoldDomain({}, upper);
    return Keep(section.GetEdgeCurve());
  };
  // Takes one curve from each cut, so the edge starts with a gap of about 0.0004. Going on for 20
  // may not widen it to 0.001.
  VyrCurve* const curves[] = {cut(0)->GetCurve(1), cut(0.0004)->GetCurve(2)};
  VyrEdgeCurve* const edge = Keep(factory_->CreateSimCurve({curves[0], curves[1]}, {1, 1}));
  ASSERT_LT(edge->GetGap(), 5e-4);
  VyrExtrapolCurve(factory_, edge, edge->GetLimits().GetHigh(), 20, 1, nullptr).Run();
  EXPECT_LT(edge->GetGap(), 1e-3);
}

// Their gap closes at the end, where the planes cross the edge slantwise.
TEST_F(Growth, ASmoothEdgeOfJoinedFacesStaysInLine) {
  // The height of this plane is -0.0002 * (x - 3) + 0.002 * y, so it crosses z = 0 along y = 0.1 *
  // (x - 3). Following that line for 3 more would end at y = 0.3, while the edge has to stay at 0.
  VyrSurface* const slanted = Keep(factory_->CreatePlane(VyrMathPlane({3, 0, 0}, {1, 0, -0.0002}, {0, 1, 0.002})));
  VyrEdgeCurve* const edge = Keep(factory_->CreateSimCurve(
      {StraightSpline(Plane({}, kZ), {0, 0}, {3, 0}, 3), StraightSpline(slanted, {-3, 0}, {0, 0}, 3)}, {1, 1}));
  VyrExtrapolCurve(factory_, edge, edge->GetLimits().GetHigh(), 3, 1, nullptr).Run();
  EXPECT_NEAR(edge->EvalPoint({6, edge}).GetY(), 0, 1e-3);
}

// One of its curves lies 0.0005 beside the place where the planes cross.
TEST_F(Growth, AShortPieceOfAJoinedEdgeDoesNotBend) {
  // The planes cross at y = 0.0005. Moving over to that line within a piece of 0.01 would be a
  // bend of 1 in 20, so the end must stay within 1e-4 of y = 0.
  VyrSurface* const steep = Keep(factory_->CreatePlane(VyrMathPlane({0, 0.0005, 0}, kX, {0, 1, 0.5})));
  VyrCurve* const beside = StraightSpline(Plane({}, kZ), {0, 0}, {3, 0}, 3);
  VyrEdgeCurve* const edge = Keep(factory_->CreateSimCurve({beside, StraightSpline(steep, {0, 0}, {3, 0}, 3)}, {1, 1}));
  VyrExtrapolCurve(factory_, edge, edge->GetLimits().GetHigh(), 0.01, 1, nullptr).Run();
  EXPECT_NEAR(beside->EvalPoint({3.01, beside}).GetY(), 0, 1e-4);
}

// The planes of a healed smooth edge, whose curves end by 0.02 in different directions.
TEST_F(Growth, ASmoothEdgeDoesNotPartWhereItsCurvesTurn) {
  VyrSurface* const rising = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0.0003}, kX, {0, 1, 0.006})));
  // The second curve moves 0.0002 aside over a length of 0.01, a slope of 0.02 against the first.
  // If both went straight on for 25, they would end about 0.5 apart.
  auto* const edge = static_cast<VyrEdgeCurve*>(Edge(StraightSpline(Plane({}, kZ), {3.99, 0}, {4, 0}, 0.01),
                                                     StraightSpline(rising, {3.99, -0.0002}, {4, 0}, 0.01)));
  VyrExtrapolCurve(factory_, edge, edge->GetLimits().GetHigh(), 25, 1, nullptr).Run();
  EXPECT_LT(edge->GetGap(), 1e-3);
}

// The curve on the rising plane reaches 0.3 beyond the edge, 0.003 aside.
TEST_F(Growth, ASmoothEdgeGoesOnWhereACurveAlreadyLeadsAside) {
  VyrSurface* const rising = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0.0003}, kX, {0, 1, 0.006})));
  // The curve climbs by 0.01 per unit and passes V = 0 at parameter 1. Cutting its limits there
  // makes it end with the other curve, though its shape goes on for 0.3. Keeping that slope for 25
  // would lead 0.25 aside, far over the gap allowed below.
  VyrPCurve* const longer = StraightSpline(rising, {3, -0.01}, {4.3, 0.003}, 1.3);
  longer->SetLimits({{0, longer}, {1, longer}});
  auto* const edge = static_cast<VyrEdgeCurve*>(Edge(StraightSpline(Plane({}, kZ), {3, 0}, {4, 0}, 1), longer));
  VyrExtrapolCurve(factory_, edge, edge->GetLimits().GetHigh(), 25, 1, nullptr).Run();
  EXPECT_LT(edge->GetGap(), 0.02);
}

TEST_F(Growth, EdgesOfJoinedFacesGoOnAsTheyDidInOlderModels) {
  VyrEdgeCurve* edges[2];
  // Calls Section anew for each edge, because lengthening changes the carried curves too. With
  // shared curves the first edge would alter the second.
  for (VyrEdgeCurve*& edge : edges) {
    const auto* const cut = static_cast<VyrEdgeCurve*>(Section());
    edge = Keep(factory_->CreateSimCurve({cut->GetCurve(1), cut->GetCurve(2)}, {1, 1}));
  }
  // One level below the one that brought the treatment of joined edges, which selects the older
  // behaviour.
  const auto before = VyrRef<VyrSoftwareConfiguration>::Adopt(
      new VyrSoftwareConfiguration(VyrKroVersionLevel_Extrapol_JoinedEdges - 1));
  VyrExtrapolCurve(factory_, edges[0], edges[0]->GetLimits().GetHigh(), 2, 1, before.get()).Run();
  const VyrCrvLimits reached = edges[0]->GetLimits();
  const VyrCrvParam end(reached.GetHigh().GetParam(), edges[1]);
  // Under the older level, the operation must give the same points as simply extending the edge to
  // the same limits. The limits are rebuilt because a parameter is tied to its curve.
  edges[1]->Extend({{reached.GetLow().GetParam(), edges[1]}, end});
  for (const int i : {1, 2}) {
    const VyrCurve *const each = edges[0]->GetCurve(i), *const alone = edges[1]->GetCurve(i);
    EXPECT_LT(each->EvalPoint(edges[0]->ConvertParam(reached.GetHigh(), each))
                  .DistanceTo(alone->EvalPoint(edges[1]->ConvertParam(end, alone))),
              1e-9);
  }
  // The planes of a healed smooth edge, which meet 0.05 beside it.
  VyrSurface* const rising = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0.0003}, kX, {0, 1, 0.006})));
  // The empty value is a null configuration, as in the other tests. The older level follows the
  // planes to where they meet, at y = -0.05, while without a configuration the edge goes straight
  // on at y = 0.
  for (VyrSoftwareConfiguration* const level : {before.get(), {}}) {
    VyrCurve* const edge =
        Edge(StraightSpline(Plane({}, kZ), {1, 0}, {4, 0}, 3), StraightSpline(rising, {1, 0}, {4, 0}, 3));
    VyrExtrapolCurve(factory_, edge, edge->GetLimits().GetHigh(), 3, 1, level).Run();
    EXPECT_NEAR(edge->EvalPoint(edge->GetLimits().GetHigh()).GetY(), level ? -0.05 : 0, 1e-3);
  }
}

TEST_F(Growth, ACircleDoesNotGrowBeyondItsTurn) {
  // From 6 radians to the full turn there are about 0.28 left, a length of 1.4 on radius 5. The 5
  // asked for would overlap the start, so the call has to throw and leave the limits as they were.
  VyrCurve* const arc = Arc(5, 0, 6);
  const VyrCrvLimits before = arc->GetLimits();
  EXPECT_THROW(VyrExtrapolCurve(factory_, arc, before.GetHigh(), 5, 1, nullptr).Run(), VyrError);
  EXPECT_EQ(arc->GetLimits().GetHigh().GetParam(), before.GetHigh().GetParam());
}

TEST_F(Growth, ALineOfAConeGrowsTowardsTheApex) {
  VyrCurve* const line = Ruling(Cone(), Cone(), 4, 9);
  const VyrCrvParam low = line->GetLimits().GetLow();
  const VyrMathPoint end = line->EvalPoint(low);
  // Asks for more than there is: the apex is nearer than 100. The call still reports success, and
  // the line must cover almost half the way to the apex or more, but not pass it.
  EXPECT_TRUE(VyrExtrapolCurve(factory_, line, low, 100, -1, nullptr).RunAsFarAsItGoes());
  const double way = line->EvalPoint(line->GetLimits().GetLow()).DistanceTo(end), apex = end.DistanceTo({0, 0, -5});
  EXPECT_GT(way, 0.49 * apex);
  EXPECT_LE(way, apex);
}

TEST_F(Growth, ACurveIsProlongedUntilItMeetsASurface) {
  struct {
    const char* what;
    VyrCurve* curve;
    VyrSurface* surface;
    int diagnostic;
    VyrMathPoint at;
  } const cases[] = {
      {"line",
       Keep(factory_->CreateLine(VyrMathPoint(), VyrMathPoint(1, 1, 0))),
       Plane({50, 0, 0}, kX),
       0,
       {50, 50, 0}},
      {"arc", Arc(5, 0, 1), Plane({-3, 0, 0}, kX), 0, {-3, 4, 0}},
      {"arc that closes before", Arc(5, 0, 1), Plane({-6, 0, 0}, kX), 5, {}},
      {"line that leads away",
       Keep(factory_->CreateLine(VyrMathPoint(), VyrMathPoint(1, 1, 0))),
       Plane({-5, 0, 0}, kX),
       1,
       {}},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const std::unique_ptr<VyrHomotopyCrvSur> homotopy(VyrCreateHomotopyCrvSur(
        factory_, nullptr, one.surface, one.curve, one.curve->GetLimits().GetHigh(), 1, VyrSkillBasic));
    EXPECT_EQ(homotopy->GetDiagnostic(), one.diagnostic);
    if (one.diagnostic != 0) continue;
    VyrCrvParam at;
    homotopy->GetResultParam(at);
    EXPECT_LT(one.curve->EvalPoint(at).DistanceTo(one.at), 1e-6);
  }
}

TEST_F(Growth, SurfacesGrowButNotOverTheirSeams) {
  VyrNurbsSurface* const waves = Keep(MakeWavySurface(*factory_));
  const VyrMathPoint corner = waves->EvalPoint(waves->GetLimits().GetHigh());
  VyrExtrapolSurface(factory_, waves, waves->GetLimits().GetHigh(), 2, {10, 0}).Run();
  EXPECT_GE(waves->GetMaxLimits().GetHigh().GetU(), 110 - 1e-6);
  // The old corner must keep its parameters, so growing adds to the surface without rescaling it.
  EXPECT_LT(waves->EvalPoint({100, 100}).DistanceTo(corner), 1e-9);

  VyrSurface* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, -20, 20));
  const VyrSurLimits before = cylinder->GetMaxLimits();
  // The cylinder already covers its full turn, so growing in U would lay it over itself. The last
  // check makes sure that nothing was added before the error.
  EXPECT_THROW(VyrExtrapolSurface(factory_, cylinder, before.GetHigh(), 2, {10, 0}).Run(), VyrError);
  EXPECT_TRUE(before.IsContaining(cylinder->GetMaxLimits()));
}

TEST_F(Growth, ASurfaceGrowsOnlyAsFarAsALineAsks) {
  VyrNurbsSurface* const waves = Keep(MakeWavySurface(*factory_));
  // Looks from U = 99 for the point where an upright line at x meets the surface. The surface ends
  // at 100 and may grow by 0.05: 98 needs no growth, 101 is too far and must leave the surface
  // alone, and 100.04 is within reach.
  const auto meet = [&](double x, VyrSurParam& at, bool& grown) {
    const std::unique_ptr<VyrExtrapolAndReconvergeSharpCrvSur> operation(VyrCreateExtrapolAndReconvergeSharpCrvSur(
        factory_, nullptr, waves, {99, 50, waves}, VyrMathLine(VyrMathPoint(x, 50, 10), VyrMathDirection(0, 0, 1)),
        0.05));
    const bool meets = operation->GetReconvergedSurParam(at);
    grown = operation->SurfaceHasBeenExtrapolated();
    return meets;
  };
  VyrSurParam at;
  bool grown;
  EXPECT_TRUE(meet(98, at, grown));
  EXPECT_FALSE(grown);
  EXPECT_FALSE(meet(101, at, grown));
  EXPECT_FALSE(grown);
  EXPECT_TRUE(meet(100.04, at, grown));
  EXPECT_TRUE(grown);
  EXPECT_NEAR(waves->EvalPoint(at).GetX(), 100.04, 1e-6);
}

TEST_F(Growth, ALineBeyondTheSeamIsMetThere) {
  VyrSurface* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, -20, 20));
  // The line meets the cylinder close to the start at y = -0.01, just behind the seam, so U is
  // about -0.01. The result must stay near the start instead of jumping a turn ahead, and no
  // growth is needed for it.
  VyrExtrapolAndReconvergeSharpCrvSur operation(factory_, nullptr, cylinder, {0, 1, cylinder},
                                                VyrMathLine(VyrMathPoint(0, -0.01, 1), VyrMathDirection(1, 0, 0)),
                                                0.05);
  VyrSurParam at;
  ASSERT_TRUE(operation.GetReconvergedSurParam(at));
  EXPECT_FALSE(operation.SurfaceHasBeenExtrapolated());
  EXPECT_LT(at.GetU(), 0);
  EXPECT_NEAR(cylinder->EvalPoint(at).GetY(), -0.01, 1e-6);
}

// Half of the ellipse in which a slanted plane cuts a cylinder, over the line opposite to the seam. One quarter is
// known a turn farther back.
TEST_F(Growth, SectionsLeadThroughPlacesOfSeveralTurns) {
  VyrCylinder* const cylinder = Keep(factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, -20, 20));
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, {2, 0, 1}, {0, 1, 0})));
  std::vector<VyrPlaceOnBoth> places;
  for (int i = 0; i <= 8; ++i) {
    // Runs from a quarter turn to three quarters, with the middle place opposite to the seam. The
    // points have z = x / 2 and so lie on both surfaces.
    const double angle = VyrPIBY2 + i * VyrPI / 8;
    VyrSurParam onCylinder, onPlane;
    const VyrMathPoint point(10 * std::cos(angle), 10 * std::sin(angle), 5 * std::cos(angle));
    cylinder->GetParam(point, onCylinder);
    plane->GetParam(point, onPlane);
    // Moves the last four places back by one period, 62.8 for radius 10. The same points then have
    // parameters that jump between the fifth place and the sixth, and the curve has to lead
    // through them without a break.
    const double turn = i > 4 ? cylinder->GetPeriod(1) : 0;
    places.push_back({{{onCylinder.GetU() - turn, onCylinder.GetV()}, {onPlane.GetU(), onPlane.GetV()}}, {}});
  }
  const VyrEdgeCurve* const curve = Keep(VyrMakeIntersectionThrough(cylinder, plane, places));
  ASSERT_NE(curve, nullptr);
  // The ellipse has the half axes 10 and sqrt(100 + 25), about 11.18. Half its circumference is
  // twice the longer one times the complete elliptic integral, here about 33.3; a curve that took
  // a wrong turn would miss this length.
  const double longer = std::sqrt(125);
  const VyrCrvLimits limits = curve->GetLimits();
  EXPECT_NEAR(VyrGetCurveLength(*curve, limits.GetLow().GetParam(), limits.GetHigh().GetParam()),
              2 * longer * std::comp_ellint_2(std::sqrt(1 - 100 / (longer * longer))), 1e-3);
}

}  // namespace
