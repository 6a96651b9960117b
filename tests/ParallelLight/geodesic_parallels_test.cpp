/*
 * Checks wires drawn parallel to a guide on a shell, at a distance measured along the shell and
 * not through space. A test builds a small shell and a guide, often on faces that unroll into a
 * plane, and has the parallel drawn by the Offset helper or by an operator with a distance tool.
 * It then compares length, number of wires or sampled points with values worked out by hand. Some
 * cases expect no result, because the distance leaves no room. Later tests also drive the distance
 * tool, its connect context and its function directly; the context gets its shell, wire, guide
 * edge and face before it is used.
 */
#include <map>

#include "BodyMeasures.h"
#include "CreateExtrapolParallelTool.h"
#include "GeodesicParallelTest.h"
#include "HybridFactories.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "Replays.h"
#include "SurfaceSamples.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrConnect.h"
#include "VyrConnectSolution.h"
#include "VyrCreateTopParallel.h"
#include "VyrCylinder.h"
#include "VyrDomainsOf.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeodesicDistanceTool.h"
#include "VyrGeodesicParallelFunction.h"
#include "VyrHybProject.h"
#include "VyrKroVersionLevels.h"
#include "VyrLayDownOperator.h"
#include "VyrLine.h"
#include "VyrMathQuickDiscretizeFunctionX.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrNurbsSurface.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrParallelConnectTool.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTopParallel.h"
#include "VyrTracer.h"

namespace {

// Each case holds a guide, a shell and a formula for the way from the guide to a place of the
// parallel. The two checks complement each other: the formula shows that the points lie at the
// right distance, the length that no part of the line is missing or drawn twice.
TEST_F(GeodesicParallel, KeepsItsDistanceAlongTheShell) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {18, 10, 0}}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const across = Keep(MakePolyline(*factory_, {{4, 1, 0}, {4, 7, 0}}));
  VyrBody* const aslant = Keep(MakePolyline(*factory_, {{2, 1, 0}, {8, 4, 0}}));
  // The second sheet stands upright 0.05 beside the end of the first, a gap that the joining
  // tolerance of 0.1 bridges. The gap counts as way: from the guide at x 8 the distance 5 is used
  // up by 2 on the floor, 0.05 across and 2.95 up the wall.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {10.05, 0, 0}, {0, 0, 10}, {0, 10, 0}))};
  VyrBody* const joined = Join(sheets, 0.1);
  VyrBody* const before = Keep(MakePolyline(*factory_, {{8, 2, 0}, {8, 8, 0}}));
  VyrBody* const sphere = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 10)));
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 30, 40)));
  // The cone has a base radius of 30 and a height of 40, so its slope is 50 long and this circle
  // at half height has the radius 15. Going 30 down takes 25 to the rim and 5 inwards on the base,
  // where the radius is 25 and the length 50 pi. Going 10 up ends at z 28 with the radius 9.
  VyrBody* const circle = Keep(MakeArcs(*factory_, VyrMathAxis({0, 0, 20}, {1, 0, 0}, {0, 1, 0}), 15, 0, Vyr2PI));
  // On a ball of radius 10 a distance of 4 is an angle of 0.4, so the parallel of the equator
  // shrinks by the cosine of 0.4: two radians of it are 20 cos(0.4) long.
  VyrBody* const equator = Keep(MakeArcs(*factory_, {}, 10, 0.3, 2.3));
  // From 5 to 7.5 the angle passes a full turn at about 6.28, so guide and parallel both cross the
  // seam.
  VyrBody* const overSeam = Keep(MakeArcs(*factory_, {}, 10, 5, 7.5));
  // A circle of radius 8 at height 6 lies on the ball, since 64 and 36 make 100. Its latitude is
  // asin(0.6), and a distance of 2 further down makes that 0.2 less.
  VyrBody* const fromEdge = Keep(MakeArcs(*factory_, VyrMathAxis({0, 0, 6}, {1, 0, 0}, {0, 1, 0}), 8, 0, 2));
  VyrBody* const toEdge = Keep(MakeArcs(*factory_, VyrMathAxis({0, 0, 6}, {1, 0, 0}, {0, 1, 0}), 8, 1, VyrPI));
  // The direction up leans one radian from the pole, and the circle about it has the same angular
  // radius, so it runs through the pole. The first direction of its axis is the part of pole that
  // is square to up, which puts the pole at angle 0, in the middle of the arc. A distance of 2
  // outwards makes the angular radius 1.2: three radians of a circle of radius 10 sin(1.2).
  const VyrMathVector pole(0, 0, 1), up = pole * std::cos(1) + VyrMathVector(std::cos(3), std::sin(3), 0) * std::sin(1);
  VyrBody* const overPole =
      Keep(MakeArcs(*factory_, VyrMathAxis(VyrMathO + up * (10 * std::cos(1)), (up ^ pole) ^ up, up ^ pole, up),
                    10 * std::sin(1), -1.5, 1.5, 1));
  PatchBody trough(*factory_);
  // Both side faces climb 0.6 for each 0.8 of x: the left one comes down from (-8, 0, 6) to the
  // origin, the right one goes up from (10, 0, 0) to (18, 0, 6).
  const VyrMathVector left(0.8, 0, -0.6), right(0.8, 0, 0.6);
  for (const VyrMathPlane& side : {VyrMathPlane(VyrMathO - left * 10, left, {0, 1, 0}), VyrMathPlane(VyrMathO),
                                   VyrMathPlane({10, 0, 0}, right, {0, 1, 0})}) {
    VyrPlane* const plane = factory_->CreatePlane(side);
    plane->SetLimits({{0, 0, plane}, {10, 20, plane}});
    trough.AddPatches(plane, 1, 1);
  }
  VyrBody* const folds = Keep(trough.MakeShell());
  // The guide gains 0.2 in y over the 10 of the floor, so its parallel at 4 is shifted by about
  // 0.08 along x. It starts just inside the first fold and has to cross the second one to get its
  // full length.
  VyrBody* const fromFoldToFold = Keep(MakePolyline(*factory_, {{0, 10, 0}, {10, 10.2, 0}}));
  // Gives the x that a place would have with the side faces laid flat. Only what lies outside 0 to
  // 10 is stretched, by 1 / 0.8, so x 18 at the top of the right side becomes 20.
  const auto unfold = [](const VyrMathPoint& at) {
    const double flat = std::clamp(at.GetX(), 0.0, 10.0);
    return flat + (at.GetX() - flat) / 0.8;
  };
  // Unfolded, each is as far as the distance says.
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    double distance;
    // 1 or -1. Which hand that means depends on the shell: seen from above, 1 is to the left of
    // the guide on the flat sheet, but to the right on the bend.
    short side;
    // Up to the border the parallel is shorter than its guide. At 3 from the slanted guide it
    // would begin at y -1.68, so it counts only from y 0 to 1.3167, and 1.3167 times the square
    // root of 5 is 2.94427.
    double length;
    // Way from the guide to a place, written for the face on which the parallel should lie. Terms
    // with an absolute value add what a place is off that face, so leaving it shows as a wrong
    // distance. On the bend the way is 6 on the floor, 2.5 pi over the quarter round of radius 5,
    // and then the height above z 5; with 3 left it ends at z 8.
    std::function<double(const VyrMathPoint&)> measure;
  } cases[] = {
      {"in a plane", line, sheet, 3, 1, 16, [](const VyrMathPoint& at) { return at.GetY() - 10; }},
      {"on its other side", line, sheet, 3, -1, 16, [](const VyrMathPoint& at) { return 10 - at.GetY(); }},
      {"on a sphere", equator, sphere, 4, -1, 20 * std::cos(0.4),
       [](const VyrMathPoint& at) { return 10 * std::asin(at.GetZ() / 10); }},
      {"over the seam of a sphere", overSeam, sphere, 4, -1, 25 * std::cos(0.4),
       [](const VyrMathPoint& at) { return 10 * std::asin(at.GetZ() / 10); }},
      {"from an edge of a sphere", fromEdge, sphere, 2, 1, 20 * std::cos(std::asin(0.6) - 0.2),
       [](const VyrMathPoint& at) { return 10 * (std::asin(0.6) - std::asin(at.GetZ() / 10)); }},
      {"to an edge of a sphere", toEdge, sphere, 2, 1, 10 * (VyrPI - 1) * std::cos(std::asin(0.6) - 0.2),
       [](const VyrMathPoint& at) { return 10 * (std::asin(0.6) - std::asin(at.GetZ() / 10)); }},
      {"over the pole of a sphere", overPole, sphere, 2, 1, 30 * std::sin(1.2),
       [=](const VyrMathPoint& at) { return 10 * (up.GetAngleTo(at - VyrMathO) - 1); }},
      {"from fold to fold", fromFoldToFold, folds, 4, -1, std::hypot(10, 0.2),
       [=](const VyrMathPoint& at) { return (10 + 0.02 * unfold(at) - at.GetY()) / std::hypot(1, 0.02); }},
      {"round a smooth bend and up a wall", across, bend, 6 + 2.5 * VyrPI + 3, 1, 6,
       [](const VyrMathPoint& at) { return 6 + 2.5 * VyrPI + at.GetZ() - 5 + std::abs(at.GetX() - 15); }},
      {"down a cone and over its rim", circle, cone, 30, 1, 50 * VyrPI,
       [](const VyrMathPoint& at) { return 25 + at.GetZ() + 30 - std::hypot(at.GetX(), at.GetY()); }},
      {"up a cone", circle, cone, 10, -1, 18 * VyrPI, [](const VyrMathPoint& at) { return (at.GetZ() - 20) / 0.8; }},
      {"up to the border", aslant, bend, 3, 1, 2.94427,
       [](const VyrMathPoint& at) { return (at.GetX() - 2 - 2 * (at.GetY() - 1)) / std::sqrt(5); }},
      {"over a gap", before, joined, 5, -1, 6,
       [](const VyrMathPoint& at) { return 2.05 + at.GetZ() + std::abs(at.GetX() - 10.05); }},
      {"over a sharp edge", across, bend, 6 + 2.5 * VyrPI + 10 + 2, 1, 6,
       [](const VyrMathPoint& at) { return 6 + 2.5 * VyrPI + 10 + 15 - at.GetX() + std::abs(at.GetZ() - 15); }},
  };
  // Both levels must give the same lines. A case without a result is recorded as a failure and
  // skipped, so that the cases after it still run.
  for (const short level : {short(8020), VyrNewestKroLevel}) {
    level_->SetLevel(level);
    for (const auto& it : cases) {
      SCOPED_TRACE(testing::Message() << it.what << " at level " << level);
      VyrBody* const result = Offset(it.wire, it.shell, it.distance, it.side);
      if (!result) {
        ADD_FAILURE();
        continue;
      }
      EXPECT_NEAR(MeasureLength(result), it.length, 2e-4);
      ForPointsOf(result, [&](const VyrMathPoint& at) { EXPECT_NEAR(it.measure(at), it.distance, 1e-3); });
    }
  }
}

// The largest angle between edges that follow one another.
double MeasureBend(const VyrBody* body) {
  // Only the first wire of the body is read. The joint from the last edge back to the first is not
  // measured, and a wire of a single edge gives 0.
  const auto* const wire = static_cast<VyrWire*>(body->GetDomain(1));
  double bend = 0;
  VyrMathVector before;
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    short sense = 1;
    const auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i, &sense));
    VyrCrvParam ends[2];
    edge->GetEndParams(ends[0], ends[1]);
    VyrMathVector in, out;
    // The wire enters an edge at its first end, or at its last one if the edge is used backwards.
    // The tangents are then multiplied by sense to point along the wire; without that a reversed
    // edge would look like a kink of half a turn.
    edge->GetTangent(ends[sense == 1 ? 0 : 1], in);
    edge->GetTangent(ends[sense == 1 ? 1 : 0], out);
    if (i > 1) bend = std::max(bend, before.GetAngleTo(in * sense));
    before = out * sense;
  }
  return bend;
}

// Edges of the shell leave no kinks, and the parallel of the parallel is the wire again.
TEST_F(GeodesicParallel, IsAsSmoothAsTheShell) {
  VyrSurface* const round = factory_->CreateCylinder(VyrMathAxis(), 60, 0.3, 2.3, 0, 100);
  // Along u a cylinder counts length, not angle: with the radius 60 the angles 0.3 to 2.3 become
  // 18 to 138, so these poles lie well inside the panel.
  const VyrSurParam poles[] = {{50, 40, round}, {65, 52, round}, {85, 52, round}, {100, 40, round}};
  VyrCurve* const curve =
      factory_->CreatePNurbsCurve(round, 3, {0, 1}, {4, 4}, {poles[0], poles[1], poles[2], poles[3]});
  VyrBody* const wire = Keep(MakeWireBody(*factory_, {curve}));
  // The number of faces changes but the surface does not, so one length and one limit for kinks
  // hold for both divisions.
  for (const int cuts : {2, 5}) {
    SCOPED_TRACE(cuts);
    VyrBody* const shell = Keep(MakeSurfaceBody(*factory_, round, cuts, cuts));
    VyrBody* const away = Offset(wire, shell, 6, 1);
    ASSERT_TRUE(away);
    EXPECT_NEAR(MeasureLength(away), 62.2697, 2e-3);
    EXPECT_LT(MeasureBend(away), 1e-3);
    // The first result is now the guide, and the same distance on the other side has to lead back
    // to the length of the first wire.
    VyrBody* const back = Offset(away, shell, 6, -1);
    ASSERT_TRUE(back);
    EXPECT_NEAR(MeasureLength(back), MeasureLength(wire), 2e-3);
  }
}

// Of one of the four faces it crosses no more than a corner. Unrolled, it is a straight line.
TEST_F(GeodesicParallel, CutsACornerOfAFace) {
  // Unrolled, the panel is a square of 12 by 12, since 6 radians at radius 2 are 12 long. Divided
  // in two both ways, its four faces meet at (6, 6).
  VyrSurface* const round = factory_->CreateCylinder({}, 2, 0, 6, 0, 12);
  VyrBody* const panel = Keep(MakeSurfaceBody(*factory_, round, 2, 2));
  for (const double angle : {1.1, 2.0}) {
    SCOPED_TRACE(angle);
    const double x = std::cos(angle), y = std::sin(angle);
    // The side follows the sign of the cosine so that the guide passes above the middle at both
    // angles: near (3.35, 7.35) for 1.1 and near (8.70, 7.24) for 2.0.
    const short side = x > 0 ? -1 : 1;
    // Its parallel at 3 mm passes the middle at 0.03 mm.
    const double u = 6 + 2.97 * side * y, v = 6 - 2.97 * side * x;
    // The line reaches 1.2 back and 1.8 forward from the place beside the middle. That makes 3,
    // and the parallel of a straight line keeps its length.
    VyrCurve* const line =
        factory_->CreatePLine(round, {u - 1.2 * x, v - 1.2 * y, round}, {u + 1.8 * x, v + 1.8 * y, round});
    const VyrBody* const parallel = Offset(Keep(MakeWireBody(*factory_, {line})), panel, 3, side);
    ASSERT_TRUE(parallel);
    EXPECT_EQ(parallel->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(parallel), 3, 1e-3);
  }
}

// The face on which a guide lies is found by the guide, not by the poles of its curve.
TEST_F(GeodesicParallel, OfASplineWithPolesBesideItsFace) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  plane->SetLimits({VyrSurParam(0, 0, plane), VyrSurParam(100, 100, plane)});
  // Two poles lie at x 52, beyond the cut at 50, but the curve itself gets no further than 49:
  // half way along it is (40 + 3 * 52 + 3 * 52 + 40) / 8. So the guide stays on one quarter of the
  // divided plane. The undivided plane gives the length to compare with.
  const VyrSurParam poles[] = {{40, 10, plane}, {52, 20, plane}, {52, 35, plane}, {40, 45, plane}};
  VyrBody* const guide = Keep(MakeWireBody(
      *factory_, {factory_->CreatePNurbsCurve(plane, 3, {0, 1}, {4, 4}, {poles[0], poles[1], poles[2], poles[3]})}));
  VyrBody* const whole = Offset(guide, Keep(MakeSurfaceBody(*factory_, plane)), 5, 1);
  VyrBody* const cut = Offset(guide, Keep(MakeSurfaceBody(*factory_, plane, 2, 2)), 5, 1);
  ASSERT_TRUE(whole && cut);
  EXPECT_NEAR(MeasureLength(cut), MeasureLength(whole), 1e-3);
}

// It passes the corner of a face at 0.2, between two of the places at which it is sampled.
TEST_F(GeodesicParallel, ClosesOverACornerOfAFace) {
  VyrSurface* const bent = factory_->CreateCylinder(VyrMathAxis(), 60, 0.3, 2.3, 0, 100);
  constexpr double kRound = 0.5522847498;  // of a quarter circle
  // Maps the unit circle to an ellipse on the unrolled panel. The two directions are square to
  // each other, and the half axes are about 15.7 and 14.2.
  const auto at = [&](double x, double y) {
    return VyrSurParam(113.723 + 7.561 * x - 12.424 * y, 34.847 + 13.806 * x + 6.8045 * y, bent);
  };
  // The first place is repeated at the end, so i + 1 needs no wrap-around for the last quarter.
  const double x[] = {1, 0, -1, 0, 1}, y[] = {0, 1, 0, -1, 0};
  VyrListPtrVyrCurve quarters;
  for (int i = 0; i < 4; ++i) {
    // The inner poles of each cubic lie kRound along the tangents at its ends. For i = 0 the poles
    // are (1, 0), (1, 0.55), (0.55, 1) and (0, 1) before the mapping, so neighbouring quarters
    // join without a kink.
    quarters.Append(factory_->CreatePNurbsCurve(
        bent, 3, {0, 1}, {4, 4},
        {at(x[i], y[i]), at(x[i] - kRound * y[i], y[i] + kRound * x[i]),
         at(x[i + 1] + kRound * y[i + 1], y[i + 1] - kRound * x[i + 1]), at(x[i + 1], y[i + 1])}));
  }
  VyrBody* const result =
      Offset(Keep(MakeWireBody(*factory_, quarters)), Keep(MakeSurfaceBody(*factory_, bent, 3, 4)), 7.71157, -1);
  ASSERT_TRUE(result);
  EXPECT_TRUE(result->GetDomain(1)->IsClosed());
}

// On the far side of the fold the parallel of the near part runs against its guide in space, but not on the panel.
TEST_F(GeodesicParallel, RunsOnOverASharpFold) {
  const double fold = 2, way = 0.3;
  // The second face leans back over the first one, since the cosine of 2 is negative. The guide
  // makes the same angle with the fold on both faces, so unrolled it is one straight line of 6,
  // and both parallels keep that length.
  const VyrMathVector beyond(std::cos(fold), 0, std::sin(fold));
  VyrBody* const panel = Keep(MakeStrip(*factory_, {{-20, 0, 0}, {0, 0, 0}, VyrMathO + 20 * beyond}));
  const VyrMathPoint middle(0, 4, 0);
  const VyrMathVector in(std::cos(way), std::sin(way), 0),
      out = std::cos(way) * beyond + VyrMathVector(0, std::sin(way), 0);
  VyrBody* const guide = Keep(MakePolyline(*factory_, {middle - 3 * in, middle, middle + 3 * out}));
  for (const short side : {1, -1}) {
    VyrBody* const result = Offset(guide, panel, 1, side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 6, 1e-3);
  }
}

// In a pole the places of a ball have any longitude. A curve that ends there, or goes on in the same face half a turn
// away, keeps its own.
TEST_F(GeodesicParallel, RunsStraightThroughThePolesOfABall) {
  const double radius = 30;
  const struct {
    // Here around is the number of faces round the ball and arcs the number of edges of the
    // circle; cap is the circle's angular radius and turn the longitude of its axis.
    int around, arcs;
    double cap, turn;
  } cases[] = {{1, 2, 0.9, 0}, {1, 2, 0.9, 0.7}, {3, 2, 0.9, VyrPI / 3}, {1, 3, 1.0762, 4.89894}};
  for (const auto& it : cases) {
    SCOPED_TRACE(&it - cases);
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateSphere({}, radius), it.around, 1);
    VyrBody* const ball = Keep(parts.MakeShell());
    const VyrMathVector out(std::cos(it.turn), std::sin(it.turn), 0), up(0, 0, 1), aside = up ^ out;
    const VyrMathAxis axis(VyrMathO + out * (radius * std::cos(it.cap)), aside, up, out);
    VyrBody* const circle = Keep(MakeArcs(*factory_, axis, radius * std::sin(it.cap), 0, Vyr2PI, it.arcs));
    // The distance is just what cap lacks to a quarter turn, so the parallel is a great circle
    // through both poles, in the plane square to out. Its length is the whole circumference,
    // whatever cap and turn are.
    const VyrBody* const result = Offset(circle, ball, radius * (VyrPI / 2 - it.cap), -1);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), Vyr2PI * radius, 2e-3);
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      // The samples crowd towards both ends of each edge, because an end may lie in a pole, where
      // a wrong longitude would push the curve off its plane. In that plane the product with out
      // is 0.
      for (const double beside : {1e-5, 1e-4, 3e-4, 1e-3, 0.01, 0.5}) {
        for (const double ratio : {beside, 1 - beside}) {
          VyrCrvParam at;
          at.SetParam(ratio, edge->GetLimits());
          EXPECT_NEAR((edge->GetCurve()->EvalPoint(at) - VyrMathO) * out, 0, 1e-3);
        }
      }
    }
  }
}

// Beyond its centre, on a surface that bends there in four faces.
TEST_F(GeodesicParallel, OfACircleVanishes) {
  VyrSurface* const surface = MakeWavySurface(*factory_, 4, 60, 2);
  // Two steps each way give four faces with the common corner us[1], vs[1]. Each polygon goes
  // round its own part of this grid in the same sense.
  const double us[] = {10, 30.8248768057, 50}, vs[] = {10, 32.4434920397, 50};
  PatchBody parts(*factory_);
  for (const int i : {0, 1}) {
    for (const int k : {0, 1}) {
      const std::vector<VyrSurParam> corners{
          {us[i], vs[k]}, {us[i + 1], vs[k]}, {us[i + 1], vs[k + 1]}, {us[i], vs[k + 1]}};
      parts.AddFace(surface, {parts.MakePolygon(surface, corners)});
    }
  }
  VyrBody* const sheet = Keep(parts.MakeShell());
  VyrSurParam foot;
  VyrMathVector normal;
  surface->GetParam({28.4566263836, 32.4426031876, -0.0235747430878}, foot);
  surface->EvalNormal(foot, normal);
  // The circle floats 3 above the surface and is projected back along the same normal, so it comes
  // down as nearly a circle of radius 2.37. The distance of 2.92 is more than that radius, so
  // nothing may be left inside.
  const VyrMathAxis frame = VyrMathAxis::FromNormal(surface->EvalPoint(foot) + normal * 3, normal);
  VyrBody* const outline = Keep(MakeArcs(*factory_, frame, 2.36809565779, 0.181006788276, 0.181006788276 + Vyr2PI));
  VyrMathDirection down(-normal);
  const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, &data_, outline, sheet, &down));
  project->Run();
  EXPECT_FALSE(Offset(Keep(project->GetResult()), sheet, 2.92410513028, 1));
}

// They are given as drawn. The line of the one runs within the distance of the other.
TEST_F(GeodesicParallel, KeepsItsDistanceFromAllWires) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const wires = Keep(factory_->CreateBody());
  // Both guides run towards positive y, and side 1 lies to their left, so the parallels would be
  // at x 21 and 10. The one at 21 is only 1 away from the guide at 22 and has to go, which leaves
  // a single line of 40.
  for (const double x : {33, 22})
    wires->AddDomain(Keep(MakePolyline(*factory_, {{x, 0, 0}, {x, 40, 0}}))->GetDomain(1), 3);
  VyrBody* const result = Offset(wires, sheet, 12, 1);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 40, 1e-3);
}

// Its end comes near the middle of its own long first line.
TEST_F(GeodesicParallel, PassesAnEndOfItsWire) {
  VyrBody* const shell = Join({Keep(MakeSheet(*factory_, {0, 0, 0}, {100, 0, 0}, {0, 40, 0})),
                               Keep(MakeSheet(*factory_, {0, 40, 0}, {100, 0, 0}, {0, 10, 10}))},
                              0.01);
  // On side -1 the parallel runs inside the coil: 88 along y 28, 16 down x 90, 38 along y 12 and
  // 15 up x 52. The end of the guide at (50, 27) is only 1 below the first of these lines, so the
  // part within 2 of that end falls out. Half of it is the square root of 4 - 1.
  VyrBody* const coil = Keep(MakePolyline(*factory_, {{2, 30, 0}, {92, 30, 0}, {92, 10, 0}, {50, 10, 0}, {50, 27, 0}}));
  const VyrBody* const result = Offset(coil, shell, 2, -1);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 88 + 16 + 38 + 15 - 2 * std::sqrt(3), 1e-3);
}

// The wire crosses itself, or ends beside itself: lines end where they come too near to its other side.
TEST_F(GeodesicParallel, OfAWireThatComesBackToItself) {
  VyrSurface* const surface = factory_->CreateCylinder(VyrMathAxis(), 50, -1, 1, -50, 50);
  VyrBody* const pipe = Keep(MakeSurfaceBody(*factory_, surface));
  // The corners are places on the unrolled pipe, and the lines between them are straight there.
  const auto draw = [&](const std::vector<VyrSurParam>& corners) {
    VyrListPtrVyrCurve lines;
    for (std::size_t i = 1; i < corners.size(); ++i)
      lines.Append(factory_->CreatePLine(surface, corners[i - 1], corners[i]));
    return Keep(MakeWireBody(*factory_, lines));
  };
  const auto at = [&](double x, double y) { return VyrSurParam(x, y, surface); };
  // At 1 inside the loop a closed ring is left from x 6 to 19 and y 1 to 9, which is 42 long. The
  // guide crosses itself at (5, 0), so the line along y 1 also has a loose piece up to x 4, and
  // the one along x 6 another from y -1 down to -5. With 4 for each, that makes 50 in three wires.
  VyrBody* const loop = draw({at(0, 0), at(20, 0), at(20, 10), at(5, 10), at(5, -5)});
  // The hook ends 0.5 from its own first line. Outside it the parallel takes 21, 12 and 12 round
  // the corners and then comes down x -1, where it must stop at y 1, 1 from that line: 10 more, 55
  // in all.
  VyrBody* const hook = draw({at(-10, 0), at(10, 0), at(10, 10), at(0, 10), at(0, 0.5)});
  const VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {-20, -20, 0}, {30, 0, 0}, {0, 40, 0})),
                                 Keep(MakeSheet(*factory_, {10, -20, 0}, {24, 0, 18}, {0, 40, 0}))};
  VyrBody* const folded = Join(sheets, 0.01);
  // The same loop, laid over a fold at x 10. The second sheet climbs 0.6 for each 0.8 of x, so
  // (18, 0, 6) lies 10 beyond the fold and corresponds to x 20 on the pipe. The expected count and
  // length are therefore the same.
  VyrBody* const overFold = Keep(
      MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {18, 0, 6}, {18, 10, 6}, {10, 10, 0}, {5, 10, 0}, {5, -5, 0}}));
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    short side;
    // Outside the loop the crossing leaves two wires: one of 15 + 12 + 17 + 10 = 54 round the
    // loop, and one of 4 + 4 in the corner between the first and the last line of the guide.
    int count;
    double length;
  } cases[] = {{"inside a loop", loop, pipe, 1, 3, 50},
               {"outside a loop", loop, pipe, -1, 2, 62},
               {"inside a loop over a fold", overFold, folded, 1, 3, 50},
               {"outside a hook", hook, pipe, -1, 1, 55}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const VyrBody* const result = Offset(one.wire, one.shell, 1, one.side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), one.count);
    EXPECT_NEAR(MeasureLength(result), one.length, 0.01);
  }
}

// Down the walls of a narrow block ways from a short line cross one another: all that they reach is nearer to its ends.
TEST_F(GeodesicParallel, LeavesNothingWhereAllIsNearer) {
  // The line lies on the top, which is 18 by 14, so ways of 19 square to it go over the rim and
  // end on the walls. These are 40 deep, so the bottom is out of reach.
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-9, -7, -40}, 18, 14, 40)));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-3, 3, 0}, {3, -3, 0}}));
  for (const short side : {1, -1}) {
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool(19, side);
    const std::unique_ptr<VyrExtrapolParallelTool> joints(
        CreateExtrapolParallelTool(factory_, &data_, tool.get(), block, VyrExtrapolCorner));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(joints.get(), line));
    op->SetWarningMode(VyrKroWarningOn);
    op->Run();
    EXPECT_FALSE(op->GetResult());
    // An empty result has to come with a warning. The operator hands the warning over, and the
    // unique_ptr deletes it.
    EXPECT_TRUE(std::unique_ptr<VyrTopOpInError>(op->GetWarning()));
  }
}

// The first edge is short and comes from the border: its own parallel has no room, and that of the next one must stay
// away from it.
TEST_F(GeodesicParallel, StaysAwayFromAShortEdgeAtTheBorder) {
  const double side = 100;
  VyrBody* const flat = Keep(MakeSheet(*factory_, {0, 0, 0}, {side, 0, 0}, {0, side, 0}));
  VyrBody* const spline = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, side, 0)));
  // The first edge, from (100, 55.5) to (99.3, 58.2), is only 2.79 long, which is less than the
  // distance of 3.
  VyrBody* const hook = Keep(MakePolyline(
      *factory_,
      {{side, 55.5, 0}, {side - 0.7, 58.2, 0}, {side - 7.1, 56.5, 0}, {side - 4.3, 45.4, 0}, {side, 46.5, 0}}));
  // The plane gives the length to expect, and the same guide on the spline surface must lead to
  // the same line.
  const VyrBody *const expected = Offset(hook, flat, 3, 1), *const result = Offset(hook, spline, 3, 1);
  ASSERT_TRUE(expected && result);
  EXPECT_NEAR(MeasureLength(result), MeasureLength(expected), 0.01);
  ForPointsOf(result, [&](const VyrMathPoint& at) {
    // No point of the result may come nearer than the distance to any part of the guide, the short
    // edge included. Since the guide is sampled, the least distance found can be a little too
    // large but not too small.
    double least = VyrMathInfinite;
    ForPointsOf(hook, [&](const VyrMathPoint& on) { least = std::min(least, at.DistanceTo(on)); });
    EXPECT_GT(least, 2.99);
  });
}

// Inside a U whose bend is tighter than the distance each leg is nearer to the parallel of the other one.
TEST_F(GeodesicParallel, LeavesNothingInsideATightBend) {
  const double radius = 2.2;
  VyrBody* const wave = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 0.5)));
  const VyrMathPoint middle(50, 50, 20);
  const auto at = [&](double x, double y) { return middle + VyrMathVector(x, y, 0); };
  // Two legs of 4 with a half circle of radius 2.2 between them, open towards negative x. At 2
  // inside, the legs keep their 8 and the bend shrinks to a half circle of radius 0.2, which is
  // 0.2 pi long. At 3 the distance exceeds the radius, and nothing may be left.
  VyrBody* const bend = Keep(
      MakeWireBody(*factory_, {factory_->CreateLine(at(-4, -radius), at(0, -radius)),
                               factory_->CreateCircle(VyrMathPlane(middle, {0, -1, 0}, {1, 0, 0}), radius, 0, VyrPI),
                               factory_->CreateLine(at(0, radius), at(-4, radius))}));
  VyrBody* const guide = ProjectDown(bend, wave);
  const VyrBody* const narrow = Offset(guide, wave, 2, 1);
  ASSERT_TRUE(narrow);
  EXPECT_NEAR(MeasureLength(narrow), 8 + 0.2 * VyrPI, 0.02);
  EXPECT_FALSE(Offset(guide, wave, 3, 1));
}

// Older models keep the parallels with which they were made, but for wrong ones.
TEST_F(GeodesicParallel, IsMendedInOlderModelsWhereItWasWrong) {
  level_->SetLevel(VyrKroVersionLevel_Assemble_SunkSolids);
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {40, 0, 0}, {0, 40, 0}));
  // On side 1 the first line begins only at x 14, 3 from the last leg at x 11, and the rest goes
  // round outside: 17 + 18 + 23 + 27 = 85. On side -1 the parallel of the last leg at x 14 is
  // broken from y 17 to 23, where it passes the first line at y 20: 11 + 6 + 11 + 6 + 9 = 43.
  VyrBody* const six = Keep(MakePolyline(*factory_, {{12, 20, 0}, {28, 20, 0}, {28, 8, 0}, {11, 8, 0}, {11, 32, 0}}));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 20, 10)));
  // The parallel runs outside the square: four lines of 13 and, at three corners, a full quarter
  // circle of radius 3, each 1.5 pi long. The corner (18, 18) is 2 from both edges of the top. Its
  // arc folds down over two walls and meets the upright edge of the box at the angle asin(2/3)
  // from either side, which gives 6 asin(2/3).
  VyrBody* const square = Keep(MakePolyline(*factory_, {{5, 5, 10}, {18, 5, 10}, {18, 18, 10}, {5, 18, 10}}, true));
  VyrBody* const fold = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}}));
  VyrBody* const besideFold = Keep(MakePolyline(*factory_, {{6, 2, 0}, {9, 2, 0}, {9, 6, 0}, {6, 6, 0}}, true));
  const VyrMathAxis low({0, 0, -20}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0});
  VyrBody* const cone = Keep(MakeSurfaceBody(*factory_, factory_->CreateCone(low, 20, 0.3, -0.7, 0.7, -12, 12)));
  VyrMathDirection down(0, 0, -1);
  VyrBody* const zigzag = Keep(MakePolyline(*factory_, {{-1, -2, 15}, {-1.5, 0.5, 15}, {0, -1, 15}, {-0.5, 1, 15}}));
  const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, &data_, zigzag, cone, &down));
  project->Run();
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    short side;
    int corners;
    // Results that were wrong before only have to come near the exact length. Those that were
    // right are held to 1e-6, so that even a tiny change to an older model shows.
    double length, tolerance;
  } cases[] = {{"came too near", six, sheet, 1, VyrExtrapolTangency, 85, 1e-3},
               {"lacked a part", six, sheet, -1, VyrExtrapolTangency, 43, 1e-3},
               {"was refused", square, box, 1, VyrExtrapolCorner, 52 + 4.5 * VyrPI + 6 * std::asin(2 / 3.0), 1e-3},
               // New models draw it as a whole, 0.001 longer.
               {"was right", besideFold, fold, 1, VyrExtrapolTangency, 16, 1e-6},
               // New models have its far tips elsewhere.
               {"was right on a cone", Keep(project->GetResult()), cone, 1, VyrExtrapolTangency, 18.985175, 1e-6}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const result = Offset(one.wire, one.shell, 3, one.side, one.corners);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), one.length, one.tolerance);
  }
}

// No place of a model lies that far away.
TEST_F(GeodesicParallel, RefusesADistanceThatCannotBeMeasured) {
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{4, 1, 0}, {4, 7, 0}}));
  // The square of 1e160 would overflow a double, whose largest value is about 1.8e308. The refusal
  // has to come as an exception, not as an empty result.
  EXPECT_THROW(Offset(guide, Keep(MakeBend(*factory_)), 1e160, 1), VyrTopOpInError);
}

TEST_F(GeodesicParallel, WithThePlainTool) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const across = Keep(MakePolyline(*factory_, {{4, 1, 0}, {4, 7, 0}}));
  // The law has the same value at both ends of the guide, so the distance is constant and the
  // parallel stays level at z 8, 3 above the end of the bend.
  const double places[2] = {0, 1}, distance = 6 + 2.5 * VyrPI + 3, values[2] = {distance, distance};
  // The operator is given the address of this tool, so the tool is declared first and outlives it.
  VyrGeodesicDistanceTool tool(factory_, 1, Keep(factory_->CreateInterpolatedLaw(2, places, values)));
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, across, bend, &tool));
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const result = Keep(op->GetResult());
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 6, 1e-3);
  ForPointsOf(result, [](const VyrMathPoint& at) { EXPECT_NEAR(at.GetZ(), 8, 1e-3); });
}

// Unfolded, a round corner is an arc of a circle. The second one reaches the smooth bend, and its lines the border.
TEST_F(GeodesicParallel, HasRoundCorners) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const angle = Keep(MakePolyline(*factory_, {{4, 1, 0}, {8, 4, 0}, {4, 7, 0}}));
  for (const double distance : {1, 3}) {
    SCOPED_TRACE(distance);
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool(distance, 1);
    const std::unique_ptr<VyrExtrapolParallelTool> corners(
        CreateExtrapolParallelTool(factory_, &data_, tool.get(), bend, VyrExtrapolCorner));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(corners.get(), angle));
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->GetNbDomains(), 1);
    // Each side of the angle is 5 long and gains 0.6 in y per unit of length. At the distance 1
    // its parallel starts at y 0.2 and keeps the full 5. At 3 it would start at y -1.4, so it runs
    // only from the border at y 0 to 1.6, which is 1.6 / 0.6 = 2.67.
    const double line = std::min(5.0, (4 - 0.8 * distance) / 0.6);
    // At the tip the guide turns by 2 atan2(4, 3), and that is also the angle of the arc about the
    // tip.
    EXPECT_NEAR(MeasureLength(result), 2 * line + 2 * distance * std::atan2(4, 3), 1e-3);
    ForPointsOf(result, [&](const VyrMathPoint& at) {
      // Lays the bend flat: it starts at x 10 and turns about an axis at z 5, so the angle times
      // the radius 5 is added to 10. At the distance 3 the arc about the tip at (8, 4) reaches 11
      // and needs this.
      const double x = at.GetX() < 10 ? at.GetX() : 10 + 5 * std::atan2(at.GetX() - 10, 5 - at.GetZ());
      EXPECT_GT(std::hypot(x - 8, at.GetY() - 4), distance - 1e-3);
    });
  }
}

// A panel of 100 by 80, bent about the axis z, with a wire of straight lines between places of its development.
struct BentPanel {
  // Members are initialized in the order of their declaration, and the shell is made from the
  // surface, so the surface has to stay first. The struct deletes nothing: a test passes shell and
  // wire to Keep itself.
  VyrSurface* surface;
  VyrBody *shell, *wire;

  BentPanel(VyrGeoFactory& factory, const std::vector<std::array<double, 2>>& corners)
      : surface(factory.CreateCylinder({}, 100, 0, 1, 0, 80)), shell(MakeSurfaceBody(factory, surface)) {
    // One radian at radius 100 is 100 long, so the corners are plain coordinates on the unrolled
    // panel. To close a wire the first corner has to be repeated at the end.
    VyrListPtrVyrCurve lines;
    for (std::size_t i = 1; i < corners.size(); ++i) {
      lines.Append(factory.CreatePLine(surface, {corners[i - 1][0], corners[i - 1][1], surface},
                                       {corners[i][0], corners[i][1], surface}));
    }
    wire = MakeWireBody(factory, lines);
  }
};

// Inside a polygon there is room for an inset up to some 11 mm; what the lines of a wider one cut from each other is
// none.
TEST_F(GeodesicParallel, EndsWhereAnInsetCollapses) {
  const BentPanel panel(*factory_, {{64.7, 36.9}, {48.3, 60.7}, {33.9, 48.9}, {41.5, 28.2}, {64.7, 36.9}});
  Keep(panel.shell), Keep(panel.wire);
  // That there is a result at 8 shows that side 1 is the inner one; without it the empty results
  // below would say little.
  EXPECT_TRUE(Offset(panel.wire, panel.shell, 8, 1));
  for (const double distance : {11.5, 12.0}) EXPECT_FALSE(Offset(panel.wire, panel.shell, distance, 1));
}

// Seen from its corner the border is nearer than 20 mm.
TEST_F(GeodesicParallel, ClosesACornerUpToTheBorder) {
  // A corner that is 16 above the border sees it at asin(16 / 20) below the level, and there an
  // arc of radius 20 ends.
  const double toBorder = std::asin(0.8);
  const struct {
    std::vector<std::array<double, 2>> corners;
    short side;
    int kind, nbWires;
    // In the first case the arc starts 45 degrees below the level at either side, so only
    // asin(0.8) - pi/4 of it is left at each end; the middle lies beyond the border, which makes
    // two wires. In the third the lines are extended until they meet, to 60 and 45, and the second
    // one loses the 10 / 0.6 by which it would pass the border at u 0: 88.33.
    double length;
  } cases[] = {
      {{{26, 40}, {50, 16}, {74, 40}}, -1, VyrExtrapolCorner, 2, 2 * (24 * std::sqrt(2) + 20 * (toBorder - VyrPI / 4))},
      // The parallel of the second line lies beyond the border.
      {{{60, 60}, {60, 16}, {20, 16}}, 1, VyrExtrapolCorner, 1, 44 + 20 * toBorder},
      {{{30.2308, 14.1538}, {15, 40}, {6, 28}}, -1, VyrExtrapolTangency, 1, 90 - 1 / 0.6},
      // Both do; only the corner of the panel is as far away.
      {{{40, 15}, {15, 15}, {15, 40}}, 1, VyrExtrapolCorner, 1, 20 * (std::asin(0.75) - std::acos(0.75))}};
  // In the last case both borders are 15 from the corner, so the arc lies on the panel only
  // between the angles acos(0.75) and asin(0.75).
  for (const auto& [corners, side, kind, nbWires, length] : cases) {
    const BentPanel panel(*factory_, corners);
    Keep(panel.shell), Keep(panel.wire);
    VyrBody* const result = Offset(panel.wire, panel.shell, 20, side, kind);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), nbWires);
    EXPECT_NEAR(MeasureLength(result), length, 1e-2);
  }
}

// A guide that turns where it crosses a fold. Unfolded, the corner is that of a plane.
TEST_F(GeodesicParallel, HasRoundCornersOnFolds) {
  for (const double fold : {0.3, -1.2}) {
    const VyrMathVector beyond(std::cos(fold), 0, std::sin(fold));
    VyrBody* const panel = Keep(MakeStrip(*factory_, {{-20, 0, 0}, {0, 0, 0}, VyrMathO + 20 * beyond}));
    for (const double way : {0.0, 1.0}) {
      for (const double turn : {0.05, -0.4}) {
        for (const short side : {1, -1}) {
          SCOPED_TRACE(testing::Message() << "fold " << fold << " way " << way << " turn " << turn << " side " << side);
          const VyrMathPoint corner(0, 4, 0);
          // The part along the fold stays in y, and only the rest is tilted into the second face.
          // So in and out differ by just the angle turn once the strip is laid flat.
          const VyrMathVector in(std::cos(way), std::sin(way), 0),
              out = std::cos(way + turn) * beyond + VyrMathVector(0, std::sin(way + turn), 0);
          VyrBody* const guide = Keep(MakePolyline(*factory_, {corner - 3 * in, corner, corner + 3 * out}));
          const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1, side);
          const std::unique_ptr<VyrExtrapolParallelTool> corners(
              CreateExtrapolParallelTool(factory_, &data_, tool.get(), panel, VyrExtrapolCorner));
          const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(corners.get(), guide));
          EXPECT_EQ(op->Run(), 0);
          VyrBody* const result = Keep(op->GetResult());
          ASSERT_TRUE(result);
          EXPECT_EQ(result->GetNbDomains(), 1);
          // A positive turn goes to the left seen from above, while side 1 lies to the right here.
          // A positive value therefore means that the parallel is on the inner side of the corner.
          const double inside = -side * turn;  // the strip looks down
          // Each part of the guide is 3 long. At the distance 1 an inner corner takes tan(inside /
          // 2) off both lines, and an outer one adds an arc as long as its angle. A turn of -0.4
          // gives 6 - 2 tan(0.2) = 5.59 on side 1 and 6.4 on side -1.
          EXPECT_NEAR(MeasureLength(result), 6 - (inside > 0 ? 2 * std::tan(inside / 2) : inside), 1e-3);
        }
      }
    }
  }
}

// Beside an edge the guide crosses at so flat an angle that lines from there come over it after just the resolution.
TEST_F(GeodesicParallel, OfALineThatHardlyLeansOnAnEdge) {
  constexpr double kRadius = 30, kHeight = 100;
  PatchBody parts(*factory_);
  parts.AddPatches(factory_->CreateCylinder(VyrMathAxis(), kRadius, 0, Vyr2PI, 0, kHeight), 4, 2);
  VyrBody* const pin = Keep(parts.MakeShell());
  for (const double beside : {0.9e-3, 1.002e-3, 1.1e-3}) {
    SCOPED_TRACE(beside);
    // The guide crosses the upright edge at y 0 in the middle of the pin and has moved away from
    // it by no more than beside after a height of 32.8125. It is cut out by a wall twice as high
    // as the pin, so it runs from end to end.
    const VyrMathVector along(0, beside / 32.8125, 1);
    const VyrMathPoint middle(kRadius, 0, kHeight / 2);
    VyrBody* const wall = Keep(
        MakeSheet(*factory_, middle - VyrMathVector(5, 0, 0) - along * kHeight, along * (2 * kHeight), {10, 0, 0}));
    VyrBody* const guide = Intersect(pin, wall);
    for (const short side : {1, -1}) {
      const VyrBody* const result = Offset(guide, pin, 10.7, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), kHeight, 1e-2);
    }
  }
}

// The guide is a needle beside a ridge. Both parallels run on over it, and reach the border before they meet.
TEST_F(GeodesicParallel, RunsOnBesideANeedleOverAFold) {
  constexpr double kFold = -1, kHalf = 0.04, kDistance = 2;
  PatchBody roof(*factory_);
  for (const VyrMathPlane& side : {VyrMathPlane({-20, 0, 0}, {1, 0, 0}, {0, 1, 0}),
                                   VyrMathPlane(VyrMathO, {std::cos(kFold), 0, std::sin(kFold)}, {0, 1, 0})}) {
    VyrPlane* const plane = factory_->CreatePlane(side);
    plane->SetLimits({{0, 0, plane}, {20, 40, plane}});
    roof.AddPatches(plane, 1, 1);
  }
  VyrBody* const shell = Keep(roof.MakeShell());
  for (const double way : {0.1, 0.2}) {
    const VyrMathPoint tip(-1, 14, 0);
    // The legs lean by way minus and plus kHalf from the y direction. Beside the tip their
    // parallels are about 4 apart and close at only 0.08 radians, so they would need some 50 to
    // meet, while the border at y 40 is 26 beyond the tip.
    const double left = way - kHalf, right = way + kHalf;
    const VyrMathPoint start = tip - VyrMathVector(std::sin(left), std::cos(left), 0) * 10,
                       end = tip - VyrMathVector(std::sin(right), std::cos(right), 0) * 10;
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, {start, tip, end})), shell, kDistance, -1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 2);
    // The 20 is the length beside the two legs. From beside the tip each line still has to rise to
    // y 40; the sine gives how far its start is shifted from y 14, and the division by the cosine
    // turns the rise into length.
    EXPECT_NEAR(
        MeasureLength(result),
        20 + (26 + kDistance * std::sin(left)) / std::cos(left) + (26 - kDistance * std::sin(right)) / std::cos(right),
        1e-3);
  }
}

// The curve of an edge may run against the wire, and the wire along an edge of the shell.
TEST_F(GeodesicParallel, StartsSquareToEveryWire) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 20, 20)));
  VyrBody* const cylinder = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 10, 20)));
  VyrCurve* lines[] = {factory_->CreateLine(VyrMathPoint(5, 10, 20), VyrMathPoint(2, 10, 20)),
                       factory_->CreateLine(VyrMathPoint(5, 10, 20), VyrMathPoint(18, 10, 20))};
  // The first line is drawn from x 5 to 2, so it needs the sense -1 for the wire to run from 2 to
  // 18 in one direction.
  short senses[] = {-1, 1};
  VyrBody* const mixed = Keep(VyrCreateWire(factory_, &data_, 2, lines, nullptr, senses));
  VyrBody* const onEdge = Keep(MakePolyline(*factory_, {{2, 20, 20}, {18, 20, 20}}));
  VyrBody* const onSeam = Keep(MakePolyline(*factory_, {{10, 0, 2}, {10, 0, 18}}));
  VyrBody* const beside = Keep(MakePolyline(*factory_, {{0, 10, 2}, {0, 10, 18}}));
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    double distance;
    short side;
    VyrMathPoint near;  // on the line that the parallel follows
  } cases[] = {{"mixed senses", mixed, box, 4, 1, {10, 6, 20}},
               {"mixed senses, other side", mixed, box, 12, -1, {10, 20, 18}},
               {"on an edge", onEdge, box, 4, 1, {10, 16, 20}},
               {"on an edge, other side", onEdge, box, 4, -1, {10, 20, 16}},
               {"on a seam", onSeam, cylinder, 5, -1, {10 * std::cos(0.5), -10 * std::sin(0.5), 10}},
               {"on a seam, other side", onSeam, cylinder, 5, 1, {10 * std::cos(0.5), 10 * std::sin(0.5), 10}},
               {"over a seam", beside, cylinder, 20, -1, {10 * std::sin(2), 10 * std::cos(2), 10}},
               {"over a seam, other side", beside, cylinder, 20, 1, {-10 * std::sin(2), 10 * std::cos(2), 10}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    VyrBody* const result = Offset(it.wire, it.shell, it.distance, it.side);
    if (!result) {
      ADD_FAILURE();
      continue;
    }
    // Every guide here is 16 long and its parallel keeps that length, so the length cannot tell
    // one side from the other. The place near does that. On the cylinder of radius 10 a distance
    // of 20 is 2 radians round.
    EXPECT_NEAR(MeasureLength(result), 16, 1e-3);
    double least = 1e9;
    ForPointsOf(result, [&](const VyrMathPoint& at) { least = std::min(least, at.DistanceTo(it.near)); });
    // The limit is wide because the sampled points need not hit the place itself; a line on the
    // wrong side would be several units away.
    EXPECT_LT(least, 0.8);
  }
}

TEST_F(GeodesicParallel, TellsImagesOfPoints) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const across = Keep(MakePolyline(*factory_, {{4, 1, 0}, {4, 7, 0}}));
  const std::unique_ptr<VyrDistanceTool> made = MakeTool(6 + 2.5 * VyrPI + 3, 1);
  // The cast gives another view of the same tool, and made remains its owner.
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(made.get());
  ASSERT_TRUE(tool);
  EXPECT_EQ(tool->GetType(), 4);
  const auto isImage = [&](const VyrMathPoint& candidate, const VyrMathPoint& vertex) {
    VyrBody *const to = Keep(MakePointBody(*factory_, candidate)), *const from = Keep(MakePointBody(*factory_, vertex));
    return tool->IsParallelImage(factory_, &data_, bend, across, nullptr, to, from);
  };
  // The guide's place (4, 3, 0) leads to (15, 3, 8). With a vertex 2 further along the guide, or a
  // candidate 0.1 too high, the answer has to be 0.
  EXPECT_EQ(isImage({15, 3, 8}, {4, 3, 0}), 1);
  EXPECT_EQ(isImage({15, 3, 8}, {4, 1, 0}), 0);
  EXPECT_EQ(isImage({15, 1, 8}, {4, 1, 0}), 1);
  EXPECT_EQ(isImage({15, 1, 8.1}, {4, 1, 0}), 0);

  VyrTopDistanceTool* copy = nullptr;
  tool->SetTolerance(0.02);
  // The copy is made after the tolerance was set, so it must carry the 0.02 over. It belongs to
  // the caller.
  tool->DuplicateTool(copy);
  const std::unique_ptr<VyrDistanceTool> owner(copy);
  double tolerance = 0;
  EXPECT_EQ(copy->GetTolerance(tolerance), 1);
  EXPECT_EQ(tolerance, 0.02);
  EXPECT_EQ(copy->GetType(), 4);
}

TEST_F(GeodesicParallel, RunsTheSameFromItsRecord) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const across = Keep(MakePolyline(*factory_, {{4, 1, 0}, {4, 7, 0}}));
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(6 + 2.5 * VyrPI + 3, 1);
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, across, bend, tool.get()));
  // The operator runs inside the callback, and a second one comes back from the record. That one
  // still needs its own Run, which has to lead to the same line at z 8.
  const auto replayed = ReloadFromRecord<VyrTopParallel>(factory_, [&] { op->Run(); });
  ASSERT_TRUE(replayed);
  EXPECT_EQ(replayed->Run(), 0);
  VyrBody* const result = Keep(replayed->GetResult());
  EXPECT_NEAR(MeasureLength(result), 6, 1e-3);
  ForPointsOf(result, [](const VyrMathPoint& at) { EXPECT_NEAR(at.GetZ(), 8, 1e-3); });
}

// Several parallels at once come from one line for each place of the guide.
TEST_F(GeodesicParallel, GivesPointsAtSeveralDistances) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const across = Keep(MakePolyline(*factory_, {{4, 1, 0}, {4, 7, 0}}));
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory_, &data_, across, bend));
  layDown->Run();
  VyrBody* const wire = Keep(layDown->GetResult());
  const std::unique_ptr<VyrDistanceTool> made = MakeTool(1, 1);
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(made.get());
  VyrParallelConnectTool context(level_, tool, nullptr, false);
  // The guide is taken from the wire laid down on the shell, not from the drawn one. Lists of
  // cells count from 1, while the points further down count from 0.
  VyrEdge* const guide = CellsOf<VyrEdge>(wire)[1];
  const VyrListPtrVyrFace faces = CellsOf<VyrFace>(bend);
  context.SetAttributes({bend, ShellOf(bend), wire->GetDomain(1), guide});
  context.SetVariableAttribute(faces[1]);
  // The values are steps, each counted from the end of the one before: 2 on the floor, 4 more to
  // its end at x 10, the quarter round, and 3 up the wall.
  VyrRawColldouble distances{2, 4, 2.5 * VyrPI, 3};
  VyrMathQuickDiscretizeFunctionX* const function =
      tool->GetExplicitFunctionForAutoParallel(level_, factory_, &context, distances);
  ASSERT_TRUE(function);
  const VyrCrvLimits limits = guide->GetLimits();
  VyrCrvParam at;
  at.SetParam(0.5, limits);
  VyrMathSetOfPointsND *points = nullptr, *records = nullptr;
  ASSERT_TRUE(function->EvaluatePoint(at.GetParam(), &points, &records));
  ASSERT_EQ(points->GetNumberOfPoints(), 4);
  const VyrMathPoint expected[] = {{6, 4, 0}, {10, 4, 0}, {15, 4, 5}, {15, 4, 8}};
  for (int i = 0; i < 4; ++i) {
    const double* const point = points->GetPoint(i);
    EXPECT_LT(expected[i].DistanceTo({point[0], point[1], point[2]}), 1e-4) << i;
  }

  // A line that is too long ends on the border, which is noted once with all places.
  VyrRawColldouble tooFar{2, 100};
  auto* const longer = dynamic_cast<VyrGeodesicParallelFunction*>(
      tool->GetExplicitFunctionForAutoParallel(level_, factory_, &context, tooFar));
  ASSERT_TRUE(longer);
  VyrRawCollPV roof{CellAt<VyrFace>(bend, {10, 4, 15})};
  longer->SetSupportFacesList(roof);
  for (const double place : {0.3, 0.6}) {
    at.SetParam(place, limits);
    ASSERT_TRUE(longer->EvaluatePoint(at.GetParam(), &points, &records));
    // From the guide to the far border of the roof the way is 6 + 2.5 pi + 10 + 10, about 34,
    // which is less than the 102 asked for. So the second place is on that border, at x 5.
    EXPECT_NEAR(points->GetPoint(1)[0], 5, 1e-4);
    // The roof is the only support face. The first place, 2 from the guide, is still on the floor
    // and gets 0, the second one is on the roof and gets 1.
    for (const int i : {0, 1}) EXPECT_EQ(records->GetPoint(i)[5], i) << "on the roof only";
    longer->SetEndEdgeInformation(place, 0);
  }
  VyrListPtrVyrEdge ends;
  VyrRawColldouble places;
  longer->GetEndEdgeInformation(ends, places);
  EXPECT_EQ(ends, VyrListPtrVyrEdge{CellAt<VyrEdge>(bend, {5, 4, 15})});
  EXPECT_EQ(places, VyrRawColldouble({0.3, 0.6}));
  // The functions are held by plain pointers and are not deleted here, so this call has to come
  // after their last use.
  tool->RemoveExpliFunc();
}

// What the platform asks for each face on which a parallel may lie: its lines run over the bend and end on the wall.
TEST_F(GeodesicParallel, IsDrawnFaceByFace) {
  constexpr double kDistance = 6 + 2.5 * VyrPI + 3;
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const std::unique_ptr<VyrLayDownOperator> layDown(
      VyrCreateTopLayDown(factory_, &data_, Keep(MakePolyline(*factory_, {{4, 1, 0}, {4, 7, 0}})), bend));
  layDown->Run();
  VyrBody* const wire = Keep(layDown->GetResult());
  VyrEdge* const guide = CellsOf<VyrEdge>(wire)[1];
  VyrFace *const floor = CellAt<VyrFace>(bend, {5, 4, 0}), *const wall = CellAt<VyrFace>(bend, {15, 4, 10});
  const double places[2] = {0, 1}, values[2] = {kDistance, kDistance};
  VyrGeodesicDistanceTool tool(factory_, 1, Keep(factory_->CreateInterpolatedLaw(2, places, values)));
  VyrParallelConnectTool context(level_, &tool, nullptr, false);
  context.SetAttributes({bend, ShellOf(bend), wire->GetDomain(1), guide});
  // The context is set to one face at a time. The parallel lies at z 8 on the wall, so the floor
  // must give no solution; compared with the number of solutions, face == wall counts as 0 or 1.
  for (VyrFace* const face : {floor, wall}) {
    context.SetVariableAttribute(face);
    const std::unique_ptr<VyrConnect> connect(
        CreateConnect(factory_, level_, guide->GetCurve(), 1, face->GetSurface(), 1, &context));
    ASSERT_EQ(connect->GetNumberOfSolutions(), face == wall);
    if (face == floor) continue;
    const std::vector<VyrTraceNode>& nodes = connect->GetSolution()->GetNodes();
    EXPECT_NEAR(nodes.front().point.DistanceTo(nodes.back().point), 6, 1e-5);
    for (const VyrTraceNode& node : nodes) EXPECT_NEAR(node.point.GetZ(), 8, 1e-5);
  }

  VyrGeodesicParallelFunction function(factory_, level_, bend, ShellOf(bend), floor, wall, guide, 1, tool.GetGivenLaw(),
                                       1, &context, factory_->GetTolerance(), nullptr);
  VyrCrvParam middle;
  middle.SetParam(0.5, guide->GetLimits());
  const double t = middle.GetParam();
  double at[2], along[2], length = 0, u = 0, v = 0;
  // Here at receives u and v on the wall, and along their change per unit of the guide's
  // parameter.
  function.Eval(t, at);
  function.EvalFirstDeriv(t, along);
  const VyrSurface* const surface = wall->GetSurface();
  EXPECT_LT(surface->EvalPoint({at[0], at[1], surface}).DistanceTo({15, 4, 8}), 1e-5);
  VyrMathVector du, dv, onwards;
  surface->EvalFirstDerivatives({at[0], at[1], surface}, du, dv);
  // Carried into space by the surface's derivatives, the change has to be one unit along y: the
  // parallel keeps pace with the guide, which runs in that direction.
  EXPECT_LT((du * along[0] + dv * along[1] - VyrMathVector(0, 1, 0)).Norm(), 1e-6);

  // Where the line ends on any face: the wall is told though the floor was asked for.
  function.CouplingCrvValidationCheckOn();
  // The place is evaluated again after the switch and before GetInfo, which is given no place of
  // its own.
  function.Eval(t, at);
  ASSERT_TRUE(function.GetInfo(length, u, v, onwards));
  EXPECT_NEAR(length, kDistance, 1e-5);
  EXPECT_LT(surface->EvalPoint({u, v, surface}).DistanceTo({15, 4, 8}), 1e-5);
  EXPECT_GT(onwards.GetZ(), 0);
  EXPECT_EQ(context.GetEndSurface(), surface);
}

// It passes half a resolution beside the corner of three faces, along one of their edges for a while.
TEST_F(GeodesicParallel, OfAnArcBesideACorner) {
  constexpr double kRadius = 7.3, kDistance = 2.4, kBeside = 0.0005, kFrom = -0.3, kTo = 2, kFar = 60;
  for (const double turn : {0.5, 4.8}) {
    SCOPED_TRACE(turn);
    const VyrMathVector along(std::cos(turn), std::sin(turn), 0), left(-std::sin(turn), std::cos(turn), 0);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    // Gives a place by distance and angle from the common corner of the three faces, which lies
    // kBeside to the left of the origin.
    const auto place = [&](double distance, double angle) {
      const VyrMathPoint at = VyrMathO + left * kBeside + (along * std::cos(angle) + left * std::sin(angle)) * distance;
      return VyrSurParam(at.GetX(), at.GetY(), plane);
    };
    PatchBody parts(*factory_);
    // Directions of the three edges, counted from along. The last value is the first one a whole
    // turn on, so that the faces close round the corner. The edge at -0.0054 runs almost with the
    // parallel.
    constexpr double kEdges[] = {-4.73126, -2.20383, -0.00541979, -4.73126 + Vyr2PI};
    for (const int i : {0, 1, 2}) {
      const double from = kEdges[i], to = kEdges[i + 1];
      // Each face gets an extra corner half way between its edges. With a straight chord instead,
      // the widest one, of about 2.5 radians, would end only 18 from the common corner.
      parts.AddFace(
          plane,
          {parts.MakePolygon(plane, {place(0, 0), place(kFar, from), place(kFar, (from + to) / 2), place(kFar, to)})});
    }
    // The centre is kRadius + kDistance = 9.7 from the origin, which is also the radius of the
    // parallel, so that passes through the origin at its angle 0. Its 2.3 radians are 22.31 long.
    const VyrMathAxis axis(VyrMathO + left * (kRadius + kDistance), -left, along, {0, 0, 1});
    VyrBody* const line =
        Offset(Keep(MakeArcs(*factory_, axis, kRadius, kFrom, kTo)), Keep(parts.MakeShell()), kDistance, -1);
    ASSERT_TRUE(line);
    EXPECT_NEAR(MeasureLength(line), (kRadius + kDistance) * (kTo - kFrom), 0.003);
  }
}

// Four faces meet in a corner beside a fillet, and the line runs right through it.
TEST_F(GeodesicParallel, KeepsItsLengthInACorner) {
  PatchBody parts(*factory_);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  floor->SetLimits({VyrSurParam(0, 0, floor), VyrSurParam(20, 20, floor)});
  parts.AddPatches(floor, 2, 2);
  const VyrMathAxis axis({20, 20, 5}, {0, 0, -1}, {1, 0, 0}, {0, -1, 0});
  parts.AddPatches(factory_->CreateCylinder(axis, 5, 0, VyrPIBY2, 0, 20), 2, 2, -1);
  // A distance of 2 sqrt(2) to the right of this guide is a shift by (2, -2). The parallel runs
  // from (3, 3) to (16, 16) and so passes (10, 10), where the four faces of the divided floor
  // meet.
  VyrBody* const line =
      Offset(Keep(MakePolyline(*factory_, {{1, 5, 0}, {14, 18, 0}})), Keep(parts.MakeShell()), 2 * std::sqrt(2), -1);
  ASSERT_TRUE(line);
  EXPECT_NEAR(MeasureLength(line), 13 * std::sqrt(2), 1e-4);
}

}  // namespace

// A joint of the plate ends on the side of a window. Beside that the inset ends where the way round the window's corner
// is shorter.
TEST_F(GeodesicParallel, InsideAPlateThatIsPartedAtAWindow) {
  // The joint may end at any height on the window's left side, between y 4.6 and 8.3; the inset
  // must not depend on it.
  for (const double joint : {4.8, 6.3, 7.3, 7.9}) {
    PatchBody parts(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    const std::vector<VyrSurParam> left{{0, 0}, {45, 0}, {45, 4.6}, {41.9, 4.6}, {41.9, joint}, {34, 57}, {0, 57}};
    const std::vector<VyrSurParam> right{{45, 0},     {60, 0},     {60, 57},    {34, 57}, {41.9, joint},
                                         {41.9, 8.3}, {52.5, 8.3}, {52.5, 4.6}, {45, 4.6}};
    parts.AddFace(plane, {parts.MakePolygon(plane, left)});
    parts.AddFace(plane, {parts.MakePolygon(plane, right)});
    VyrBody* const plate = Keep(parts.MakeShell());
    VyrBody* const rim = Keep(MakePolyline(*factory_, {{0, 0, 0}, {60, 0, 0}, {60, 57, 0}, {0, 57, 0}}, true));
    const VyrBody* const result = Offset(rim, plate, 18, 1);
    ASSERT_TRUE(result);
    // At 18 from the rim the inset would be a rectangle from x 18 to 42 and y 18 to 39. The window
    // begins at x 41.9 and blocks the straight ways up from the lower border there, so the lower
    // side ends after 23.9 instead of 24.
    EXPECT_NEAR(MeasureLength(result), 23.9 + 2 * 21 + 24, 1e-2) << joint;
  }
}

// Past a window, over a joint, the lines about a triangle go straight on up to their tips, on a round plate as on a
// flat one.
TEST_F(GeodesicParallel, RunsStraightToItsTips) {
  const VyrMathVector up(0, 0, 1);
  for (const double size : {1, 5}) {
    // The plane has u along y and v upwards, just as v runs along the axis of the cylinder, so one
    // check of the rise serves both.
    VyrSurface* const surfaces[] = {factory_->CreatePlane(VyrMathPlane(VyrMathO, {0, 1, 0}, up)),
                                    factory_->CreateCylinder({}, 50 * size, -VyrPI, VyrPI, -40 * size, 40 * size)};
    for (VyrSurface* const surface : surfaces) {
      PatchBody parts(*factory_);
      const auto outline = [&](std::vector<VyrSurParam> corners) {
        for (VyrSurParam& corner : corners) corner = {corner.GetU() * size, corner.GetV() * size};
        return parts.MakePolygon(surface, corners);
      };
      parts.AddFace(surface, {outline({{-50, -40}, {3, -40}, {3, 40}, {-50, 40}})});
      parts.AddFace(surface, {outline({{3, -40}, {40, -40}, {40, 40}, {3, 40}}),
                              outline({{12, -3}, {12, 3}, {14, 3}, {14, -3}})});
      VyrBody* const plate = Keep(parts.MakeShell());
      // The triangle has equal sides, each 8 from its centre. At 12 further out that becomes 20,
      // so the sides are 40 sqrt(3) long, 120 sqrt(3) together. The window is 6 high and stands in
      // the way to the right-hand side, which loses 6.
      const double half = 8 * std::sqrt(3);
      VyrListPtrVyrCurve sides;
      for (const PatchBody::Side& side : outline({{-16, 0}, {8, -half}, {8, half}})) sides.Append(side.curve);
      const VyrBody* const result = Offset(Keep(MakeWireBody(*factory_, sides)), plate, 12 * size, -1);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureLength(result) / size, 120 * std::sqrt(3) - 6, 1e-2);
      for (const VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
        VyrSurParam start, end;
        surface->GetParam(edge->GetStartVertex()->GetMathPoint(), start);
        surface->GetParam(edge->GetEndVertex()->GetMathPoint(), end);
        // Laid flat, each edge is straight, so the slope between its ends must also be that of the
        // tangent at both of them. Absolute values are compared because the two may be counted in
        // opposite directions.
        const double rise = end.GetV() - start.GetV(), slope = rise / std::hypot(end.GetU() - start.GetU(), rise);
        VyrCrvParam places[2];
        edge->GetEndParams(places[0], places[1]);
        for (const VyrCrvParam& place : places) {
          VyrMathVector along;
          edge->GetTangent(place, along);
          EXPECT_NEAR(std::abs(along * up), std::abs(slope), 1e-4) << size;
        }
      }
    }
  }
}

// The wire turns where the border of a tube begins, which ends the arc about that corner.
TEST_F(GeodesicParallel, RoundsACornerOnTheBorder) {
  constexpr double kTurn = 1, kEnd = 0.4;  // of the wire, and up to the border
  // Gives a place 60 from the corner, with the angle counted from v towards u. In these angles the
  // wire arrives at a quarter turn and goes on kTurn further.
  const auto leave = [](double angle) { return VyrSurParam(60 * std::sin(angle), 60 * std::cos(angle)); };
  for (const double size : {0.1, 1.0}) {
    VyrCylinder* const tube = factory_->CreateCylinder({}, 50 * size, -VyrPI, VyrPI, -60 * size, 60 * size);
    const auto scale = [&](const VyrSurParam& at) { return VyrSurParam(at.GetU() * size, at.GetV() * size); };
    const VyrSurParam corner(0, 0), start = scale({-30, 0}), way = leave(VyrPIBY2 + kTurn);
    PatchBody parts(*factory_);
    // From the corner the border leaves at the angle kEnd on one side and along the second line of
    // the wire on the other. So the shell has nothing to the left of that line, where its parallel
    // would be.
    parts.AddFace(
        tube, {parts.MakePolygon(tube, {corner, scale(leave(kEnd)), scale({-60, 60}), scale({-60, -60}), scale(way)})});
    VyrBody* const shell = Keep(parts.MakeShell());
    VyrBody* const wire =
        Keep(MakeWireBody(*factory_, {factory_->CreatePLine(tube, start, corner),
                                      factory_->CreatePLine(tube, corner, scale({way.GetU() / 2, way.GetV() / 2}))}));
    const VyrBody* const result = Offset(wire, shell, 10 * size, 1, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    // Beside the first line the parallel is 30 long. The arc about the corner would cover the
    // whole of kTurn but meets the border after kEnd, which adds 10 * 0.4: 34 at either size, once
    // divided by size.
    EXPECT_NEAR(MeasureLength(result) / size, 30 + 10 * kEnd, 0.02) << size;
  }
}
