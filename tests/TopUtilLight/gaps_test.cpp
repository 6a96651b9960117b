// Gaps, distances and inclusion between cells.
#include "CellGaps.h"
#include "CellsTest.h"
#include "CurveIntersections.h"
#include "EdgeCurveUtilities.h"
#include "EdgeInFace.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VertexGaps.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopologicalOperator.h"

using Gaps = CellsTest;

TEST_F(Gaps, BetweenEdges) {
  // The wire has the shape of a U, so its first and third edges are parallel and 3 apart.
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 3, 0}, {0, 3, 0}}));
  VyrBody* const part = Keep(MakePolyline(*factory_, {{2, 0.05, 0}, {6, 0.05, 0}}));
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(wire);
  VyrEdge* const along = VyrCellsOf<VyrEdge>(part)[1];
  EXPECT_NEAR(GetMinimumDistanceEdgeEdge(factory_, level_, edges[1], edges[3], 100), 3, 1e-6);
  // The search goes no further than 2 here, and the gap of 3 is reported as -1 instead of a
  // distance.
  EXPECT_EQ(GetMinimumDistanceEdgeEdge(factory_, level_, edges[1], edges[3], 2), -1);
  EXPECT_TRUE(InclusionEdgeEdgeDiagnosis(factory_, along, edges[1], 0.1, level_));
  EXPECT_FALSE(InclusionEdgeEdgeDiagnosis(factory_, along, edges[1], 0.01, level_));
  // Inclusion has a direction. The short edge from x = 2 to 6 lies along the long one within 0.1,
  // but the long one reaches past both ends of the short one.
  EXPECT_FALSE(InclusionEdgeEdgeDiagnosis(factory_, edges[1], along, 0.1, level_));
  EXPECT_TRUE(InclusionEdgeEdgeDiagnosis(factory_, along, along, 0, level_));

  VyrBody* const sliver = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 0.05, 0}));
  VyrBody* const square = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  // The sliver is 0.05 wide, less than the 0.1 given, while its length of 10 doesn't matter.
  EXPECT_TRUE(IsFaceCanBeDegenerated(VyrCellsOf<VyrFace>(sliver)[1], 0.1, sliver, level_));
  EXPECT_FALSE(IsFaceCanBeDegenerated(VyrCellsOf<VyrFace>(square)[1], 0.1, square, level_));

  // A closed edge begins and ends in one place, but lies there only when it is tiny.
  for (const double radius : {5., 0.01}) {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
    PatchBody patch(*factory_);
    patch.AddFace(plane, {{{factory_->CreatePCircle(plane, VyrSurParam(0, 0, plane), radius, 0, Vyr2PI)}}});
    VyrBody* const disc = Keep(patch.MakeShell());
    // The line touches the circle exactly where the closed edge begins and ends, so a check of the
    // ends alone would accept both radii. With radius 5 the far side of the circle is 10 away from
    // the line, with 0.01 it is only 0.02 away.
    VyrBody* const tangent = Keep(MakePolyline(*factory_, {{radius, -10, 0}, {radius, 10, 0}}));
    EXPECT_EQ(InclusionEdgeEdgeDiagnosis(factory_, VyrCellsOf<VyrEdge>(disc)[1], VyrCellsOf<VyrEdge>(tangent)[1], 0.1,
                                         level_),
              radius < 0.1);
    EXPECT_EQ(IsFaceCanBeDegenerated(VyrCellsOf<VyrFace>(disc)[1], 0.1, disc, level_), radius < 0.1);
  }
}

TEST_F(Gaps, BetweenPlacesOfVertices) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  auto* const floor = CellAt<VyrFace>(box, {3, 4, 0});
  auto* const front = CellAt<VyrFace>(box, {3, 0, 5});
  auto* const edge = CellAt<VyrEdge>(box, {3, 0, 0});
  VyrVertex *const a = edge->GetStartVertex(), *const b = edge->GetEndVertex();
  // The floor and the front wall share the edge of length 6. Its start is one place on both faces,
  // so the gap is 0, and its two ends are 6 apart whichever faces they are seen on.
  struct {
    const char* name;
    VyrVertex* other;
    VyrCell *base1, *base2;
    bool same;
    double gap;
  } const cases[] = {{"one vertex on a face", a, floor, floor, true, 0},
                     {"two vertices on a face", b, floor, floor, false, 6},
                     {"two vertices on an edge", b, edge, edge, false, 6},
                     {"one vertex on two faces", a, floor, front, true, 0},
                     {"two vertices on two faces", b, floor, front, false, 6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    double gap = -1, baseGap = -1;
    EXPECT_EQ(ComputeGap(level_, a, edge, c.base1, c.other, edge, c.base2, gap, baseGap, nullptr, nullptr, nullptr),
              c.same);
    EXPECT_NEAR(gap, c.gap, 1e-9);
    // The second gap stays 0 in every case, because the vertices lie exactly on the cells they are
    // measured on.
    EXPECT_NEAR(baseGap, 0, 1e-9);
  }
  // Two pieces of one line.
  const VyrListPtrVyrEdge pieces =
      VyrCellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {9, 0, 0}})));
  // The pieces run from 0 to 4 and from 4 to 9. Their outer ends are 9 apart although both lie on
  // the same line.
  double apart = 0, beside = 0;
  EXPECT_FALSE(ComputeGap(level_, pieces[1]->GetStartVertex(), pieces[1], pieces[1], pieces[2]->GetEndVertex(),
                          pieces[2], pieces[2], apart, beside, nullptr, nullptr, nullptr));
  EXPECT_NEAR(apart, 9, 1e-9);
  VyrMathPoint above = a->GetMathPoint() + VyrMathVector(0, 0, 2);
  // The shell may be left out, and the gap to the point 2 above the vertex must come out the same.
  for (VyrShell* shell : {ShellOf(box), static_cast<VyrShell*>(nullptr)}) {
    double gap = -1;
    ComputeGapOnVertex(level_, a, above, box, gap, shell);
    EXPECT_NEAR(gap, 2, 1e-9);
  }
}

// Two strips of one cylinder that meet at its seam without sharing it.
TEST_F(Gaps, AcrossASeamAreMeasuredInTheParameterPlane) {
  VyrSurface* const cylinder = factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 8);
  const double turn = 5 * Vyr2PI;
  VyrFace* faces[2];
  VyrVertex* vertices[2];
  for (int i = 0; i < 2; ++i) {
    PatchBody parts(*factory_);
    // The parameter around the cylinder is a length, so a whole turn is 5 times 2 pi, about 31.4.
    // The first strip covers 0 to 7.9 and the second 23.6 to 31.4.
    const double low = i * turn * 0.75, high = low + turn * 0.25;
    parts.AddFace(cylinder, {parts.MakePolygon(cylinder, {{low, 0}, {high, 0}, {high, 8}, {low, 8}})});
    VyrBody* const strip = Keep(parts.MakeShell());
    faces[i] = VyrCellsOf<VyrFace>(strip)[1];
    vertices[i] = CellAt<VyrVertex>(strip, {5, 0, 0});
  }
  // The starting values are wrong on purpose, so each result has to be written by the call.
  double gap = 9, baseGap = 9, parametricGap = 0;
  unsigned char isFound = 0;
  EXPECT_TRUE(ComputeGap(level_, vertices[0], faces[0], faces[0], vertices[1], faces[1], faces[1], gap, baseGap,
                         nullptr, &isFound, &parametricGap));
  EXPECT_NEAR(gap, 0, 1e-9);
  EXPECT_TRUE(isFound);
  // In space both vertices are at (5, 0, 0). In the parameter plane one has u = 0 and the other a
  // whole turn, so that is the distance between them there.
  EXPECT_NEAR(parametricGap, turn, 1e-6);
}

TEST_F(Gaps, AMergedVertexHandsItsPlaceOver) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}}));
  VyrBody* const point = Keep(MakePolyline(*factory_, {{4, 0, 0}, {9, 0, 0}}));
  auto* const merged = CellAt<VyrVertex>(wire, {4, 0, 0});
  auto* const kept = CellAt<VyrVertex>(point, {4, 0, 0});
  auto* const edge = CellAt<VyrEdge>(wire, {2, 0, 0});
  VyrBody* const copy = Keep(factory_->CreateBody());
  // The copy is made before the transfer, to show that handing over the place of one vertex leaves
  // the place of its copy alone.
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(wire, &data_));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  VyrCrvParam at;
  EXPECT_FALSE(GetParamOfVxOnGivenEC(kept, edge->GetCurve(), at));
  // The kept vertex comes from another body and has no place on this curve yet. Afterwards it has
  // the place at x = 4, and the merged vertex has lost it, so a merge must not look the merged one
  // up on the curve any more.
  TransfertPoecAndPosBeforeMergingVertices(kept, merged, edge);
  EXPECT_TRUE(GetParamOfVxOnGivenEC(kept, edge->GetCurve(), at));
  EXPECT_NEAR(edge->GetCurve()->EvalPoint(at).DistanceTo({4, 0, 0}), 0, 1e-9);
  EXPECT_FALSE(GetParamOfVxOnGivenEC(merged, edge->GetCurve(), at));
  EXPECT_TRUE(GetParamOfVxOnGivenEC(CellAt<VyrVertex>(copy, {4, 0, 0}), edge->GetCurve(), at));
}

TEST_F(Gaps, AndPlacesOnCurves) {
  VyrLine* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)));
  VyrCrvParam at;
  double distance = 0;
  EXPECT_TRUE(VyrTopRibDistanceMin(factory_, level_, {4, 3, 0}, line, at, nullptr, &distance));
  EXPECT_NEAR(distance, 3, 1e-9);
  EXPECT_NEAR(line->EvalPoint(at).DistanceTo({4, 0, 0}), 0, 1e-9);

  // The arc stops at 324 degrees. The plane x = 3 cuts the circle at y = 4 and y = -4, and the
  // lower point, at about 307 degrees, is still on the arc.
  VyrCircle* const circle = Keep(factory_->CreateCircle(VyrMathPlane(), 5, 0, Vyr2PI * 0.9));
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane({3, 0, 0}, {0, 1, 0}, {0, 0, 1})));
  VyrCrvLimits limits = circle->GetLimits();
  // The given point picks one of the two crossings. It is 0.05 from (3, -4, 0) and so within 0.1,
  // while the one tried below is 0.2 away and finds nothing.
  EXPECT_TRUE(FindSingleIntersectionCrvSur(factory_, level_, circle, plane, {3, -4.05, 0}, limits, 0.1, at));
  EXPECT_NEAR(circle->EvalPoint(at).DistanceTo({3, -4, 0}), 0, 1e-6);
  EXPECT_FALSE(FindSingleIntersectionCrvSur(factory_, level_, circle, plane, {3, -4.2, 0}, limits, 0.1, at));

  double a = 0, b = 0, c = 0;
  // The line starts at (1, 1, 0) and meets the plane at (1, 1, 2). So a is the 2 travelled along
  // the line, and b and c are the coordinates 1 and 1 in the plane.
  EXPECT_EQ(XPlaneLine(VyrMathPlane({0, 0, 2}, {1, 0, 0}, {0, 1, 0}),
                       VyrMathLine(VyrMathPoint(1, 1, 0), VyrMathVector(0, 0, 1)), a, b, c, factory_),
            1);
  EXPECT_NEAR(a, 2, 1e-9);
  EXPECT_NEAR(b, 1, 1e-9);
  EXPECT_NEAR(c, 1, 1e-9);

  VyrLine* const beside = Keep(factory_->CreateLine(VyrMathPoint(0, 2, 0), VyrMathPoint(10, 2, 0)));
  // This line is also 2 to the side, but it runs from x = 20 to 30 and has no stretch facing the
  // first one, so there is nothing to match.
  VyrLine* const away = Keep(factory_->CreateLine(VyrMathPoint(20, 2, 0), VyrMathPoint(30, 2, 0)));
  VyrCrvParam first = line->GetLimits().GetLow(), second = line->GetLimits().GetHigh();
  int count = -1;
  limits = beside->GetLimits();
  EXPECT_TRUE(EdgeMatchingWithX(factory_, level_, line, first, second, 0.5, beside, limits, count, distance));
  EXPECT_EQ(count, 1);
  EXPECT_NEAR(distance, 2, 1e-9);
  // The limits have to fit the curve passed with them, so they are taken anew from the second
  // line.
  limits = away->GetLimits();
  EXPECT_FALSE(EdgeMatchingWithX(factory_, level_, line, first, second, 0.5, away, limits, count, distance));
  EXPECT_EQ(count, 0);
}

TEST_F(Gaps, BetweenShellsThatCrossOrNot) {
  VyrBody* const flat = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const across = Keep(MakeSheet(*factory_, {5, 2, -5}, {0, 5, 0}, {0, 0, 10}));
  VyrBody* const above = Keep(MakeSheet(*factory_, {0, 0, 3}, {10, 0, 0}, {0, 10, 0}));
  // This sheet lies in the same plane as the first and only touches it along x = 10, from y = 2 to
  // 10. Touching counts as crossing here, and only the sheet 3 above is told apart.
  VyrBody* const beside = Keep(MakeSheet(*factory_, {10, 2, 0}, {10, 0, 0}, {0, 10, 0}));
  for (VyrBody* other : {across, above, beside}) {
    VyrBody* const work = factory_->CreateBody();
    {
      // The operator works on this body, so its block must end before the body is removed.
      VyrTopologicalOperator op(factory_, &data_, work);
      EXPECT_EQ(XShellsAndClean(ShellOf(flat), ShellOf(other), flat, other, op, 0), other != above);
    }
    factory_->Remove(work);
  }
}
