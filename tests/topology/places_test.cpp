// Where cells lie on other cells, whether they bound them or not.
#include <gtest/gtest.h>

#include "CellsTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrBorderIterator.h"
#include "VyrEdgeCurve.h"
#include "VyrFaceLocator.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnSurface.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTorus.h"

namespace {
class Places : public FactoryTest {
protected:
  // Without a support the answer rests on the links that are already known; with one, the cells of
  // that body are searched as well.
  static VyrListPtrVyrCell GetCarriers(VyrCell* cell, VyrBody* support) {
    VyrListPtrVyrCell carriers;
    cell->GetLyingOnCells(support, carriers);
    return carriers;
  }

  // The order of these members counts, as the face and the edge are looked up in the sheet that is
  // made first. The edge is found by the middle of the side of length 9.
  VyrBody* const sheet_ = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, 8, 0}));
  VyrFace* const face_ = VyrCellsOf<VyrFace>(sheet_)[1];
  VyrEdge* const bottom_ = CellAt<VyrEdge>(sheet_, {4.5, 0, 0});
};
}  // namespace

// A line drawn on the plane, from the border into the face, has no links at first, and none after they are withdrawn.
TEST_F(Places, ACellWithoutLinksIsFoundByItsGeometry) {
  VyrBody* const wire = Keep(MakeWireBody(*factory_, {factory_->CreatePLine(face_->GetSurface(), {4, 0}, {4, 5})}));
  VyrEdge* const line = VyrCellsOf<VyrEdge>(wire)[1];
  VyrBody* const other = Keep(MakeSurfaceBody(*factory_, face_->GetSurface()));
  // The second round begins after all links were withdrawn, so it must find the same carriers
  // anew, and again none without a support.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(GetCarriers(line, nullptr).Size(), 0);
    EXPECT_EQ(GetCarriers(line, sheet_), VyrListPtrVyrCell{face_});
    // Both bodies have a face on the same surface. The links found for the sheet must not be given
    // as the answer for this one.
    EXPECT_EQ(GetCarriers(line, other), VyrListPtrVyrCell{VyrCellsOf<VyrFace>(other)[1]}) << "whoever was asked first";
    // The line starts at (4, 0) on the border and ends at (4, 5) inside, so the smallest carrier
    // is the edge for one vertex and the face for the other.
    EXPECT_EQ(GetCarriers(line->GetStartVertex(), sheet_), VyrListPtrVyrCell{bottom_});
    EXPECT_EQ(GetCarriers(line->GetEndVertex(), sheet_), VyrListPtrVyrCell{face_});
    EXPECT_EQ(sheet_->IsTouched(), 0) << "the links are quiet";
    VyrListPtrVyrCell cells;
    wire->GetAllCells(cells);
    for (VyrCell* const cell : cells) cell->GetLyingLinks().RemoveAll();
  }
  // A cell that belongs to the support carries itself.
  EXPECT_EQ(GetCarriers(bottom_, sheet_), VyrListPtrVyrCell{bottom_});
}

TEST_F(Places, AVertexInsideAFaceHasAPointOnItsSurface) {
  VyrPointOnSurface* const point = factory_->CreatePointOnSurface(face_->GetSurface(), {4, 5});
  VyrVertex* const vertex = sheet_->CreateVertex(point);
  // A domain of dimension 0 holds the vertex, so it can belong to the face without being the end
  // of an edge there.
  VyrDomain* const inside = sheet_->CreateDomain(0, 2);
  inside->AddCell(vertex);
  face_->AddDomain(inside);
  vertex->SetLink(face_, point);
  EXPECT_EQ(vertex->GetLink(face_), point);
  VyrBorderIterator border(face_);
  // The walk ends only when it meets the vertex. GetLink then speaks of the cell that Next gave
  // last.
  while (border.Next() != vertex) {
  }
  EXPECT_EQ(border.GetLink(), point);
}

TEST_F(Places, AnEdgeInALoopTakesAnotherPCurve) {
  // The new p-curve runs from (9, 0) back to (0, 0), against the edge.
  VyrPLine* const pcurve = factory_->CreatePLine(face_->GetSurface(), {9, 0}, {0, 0});
  face_->AddBoundingCell(bottom_, 1, pcurve, face_->GetDomain(1));
  short sense = 0;
  VyrCrvParam start;
  // The edge was in the loop before, so it gets another p-curve and no second place: four cells
  // remain.
  EXPECT_EQ(face_->GetDomain(1)->GetNbCells(), 4);
  ASSERT_EQ(bottom_->GetPCurve(face_, 2, &sense, &start), pcurve);
  ASSERT_EQ(sense, -1);
  // With sense -1 the edge starts where the p-curve ends, so the start parameter must lead to the
  // origin.
  EXPECT_LT(pcurve->EvalPoint(start).DistanceTo({0, 0, 0}), 1e-9);
}

TEST_F(Places, EdgesGoOnFromEachOtherOnlyAtTheirVertex) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}}));
  const VyrListPtr<VyrEdge> edges = VyrCellsOf<VyrEdge>(wire);
  // The answer is 2 where the line goes straight on, 1 at the corner, and 0 at a vertex that the
  // two edges do not share.
  EXPECT_EQ(edges[1]->GetEndVertex()->GetContinuity(edges[1], edges[2]), 2);
  EXPECT_EQ(edges[2]->GetEndVertex()->GetContinuity(edges[2], edges[3]), 1);
  EXPECT_EQ(edges[3]->GetEndVertex()->GetContinuity(edges[1], edges[2]), 0);
}

TEST_F(Places, AnApexHasANormalWithoutLength) {
  VyrBody* const cone = Keep(MakeCone(*factory_, VyrMathAxis(), 20, 50));
  VyrFace* const face = VyrCellsOf<VyrFace>(cone)[1];
  VyrSurParam apex;
  face->GetSurface()->GetParam({0, 0, 50}, apex);
  // It starts with length 1, so a length near 0 shows that the call has written the normal even
  // though it returns false.
  VyrMathVector normal(1, 0, 0);
  EXPECT_FALSE(face->EvalNormal(apex, normal));
  EXPECT_LT(normal.Norm(), 1e-6);
}

TEST_F(Places, EveryFaceHasAPoint) {
  for (const double width : {5.0, 0.0015}) {  // the second one has no place that is not on its border
    VyrBody* const strip = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, width, 0}));
    const VyrMathPoint point = VyrCellsOf<VyrFace>(strip)[1]->GetRepresentativePoint();
    // The tolerances only ask for a point on the strip: y from 0 to the width, x from 0.1 to 8.9.
    EXPECT_NEAR(point.GetY(), width / 2, width / 2 + 1e-9);
    EXPECT_NEAR(point.GetX(), 4.5, 4.4);
  }
}

// The sides of the seam overlap by less than the resolution: all of the ball is inside its face.
TEST_F(Places, AFaceReachesOverASeamWhoseSidesOverlap) {
  VyrSurface* const ball = factory_->CreateSphere(VyrMathAxis(), 10);
  double left = 0, low = 0, right = 0, high = 0;
  ball->GetLimits().GetExtremities(left, low, right, high);
  const double aside = 0.2 * factory_->GetResolution();
  const auto drawSide = [&](double u, double bow, double from, double to) -> PatchBody::Side {
    // The ends stay at u and the two inner poles are moved to bow. In the middle such a cubic
    // reaches three quarters of the shift, 0.15 of the resolution, so the two sides overlap by 0.3
    // of it.
    return {factory_->CreatePNurbsCurve(ball, 3, {0, 1}, {4, 4}, {{u, from}, {bow, from / 3}, {bow, to / 3}, {u, to}})};
  };
  PatchBody parts(*factory_);
  // The right side runs up and the left one down, so together they go round the whole ball.
  parts.AddFace(ball, {{drawSide(right, right + aside, low, high), drawSide(left, left - aside, high, low)}});
  const VyrFace* const face = CellsOf<VyrFace>(Keep(parts.MakeShell()))[1];
  for (const double u : {0.05, 0.5, 0.95}) {
    for (const double v : {0.05, 0.5, 0.95}) {
      EXPECT_EQ(VyrLocateInFace(face, {std::lerp(left, right, u), std::lerp(low, high, v)}).position, -1);
    }
  }
}

// Faces that end on the seam do not lie across it, and a round border needs no room beside it.
TEST_F(Places, AFaceHasTheSmallestRectangleOfParameters) {
  const auto expectLimits = [](const VyrFace* face, const VyrSurParam& low, const VyrSurParam& high) {
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    EXPECT_LT(limits.GetLow().DistanceTo(low), 1e-9);
    EXPECT_LT(limits.GetHigh().DistanceTo(high), 1e-9);
  };
  for (const double size : {1, 10, 1000}) {
    SCOPED_TRACE(size);
    VyrSurface* const torus = factory_->CreateTorus(VyrMathAxis(), 4 * size, size, 0, Vyr2PI, 0, Vyr2PI);
    const VyrSurLimits all = torus->GetLimits();
    const VyrListPtr<VyrFace> quarters = VyrCellsOf<VyrFace>(Keep(MakeSurfaceBody(*factory_, torus, 2, 2)));
    // Of two by two patches, the first ends in the middle of both parameters and the last begins
    // there. A limit on the seam must not jump to the other end of the range.
    expectLimits(quarters[1], all.GetLow(), all.GetParam(0.5, 0.5));
    expectLimits(quarters[4], all.GetParam(0.5, 0.5), all.GetHigh());

    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(0, 0, 1)));
    PatchBody disc(*factory_);
    const VyrSurParam middle(size, 2 * size);
    // The circle is cut at the angles 0.3 and 2, where it does not reach its outermost points. The
    // limits must come from the arcs: size 10 gives 0 to 20 and 10 to 30.
    disc.AddFace(plane, {{{factory_->CreatePCircle(plane, middle, size, 0.3, 2)},
                          {factory_->CreatePCircle(plane, middle, size, 2, Vyr2PI + 0.3)}}});
    expectLimits(VyrCellsOf<VyrFace>(Keep(disc.MakeShell()))[1], {0, size}, {2 * size, 3 * size});

    // It turns just in the middle of its edge.
    PatchBody bow(*factory_);
    // The middle pole of a quadratic curve pulls it only half of the way: for size 1000 the pole
    // is at -10 and the curve turns at -5, which is -size / 200.
    const VyrSurParam left(0, 0), right(size, 0), ahead(size / 2, -size / 100);
    bow.AddFace(plane, {{{factory_->CreatePNurbsCurve(plane, 2, {0, 1}, {3, 3}, {left, ahead, right})},
                         {factory_->CreatePLine(plane, right, {0, size})},
                         {factory_->CreatePLine(plane, {0, size}, left)}}});
    expectLimits(VyrCellsOf<VyrFace>(Keep(bow.MakeShell()))[1], {0, -size / 200}, {size, size});
  }
}
