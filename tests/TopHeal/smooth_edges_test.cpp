/*
 * Heals single edges between faces that touch smoothly and compares the new curve with values
 * worked out by hand. MakeHealEdge sets up a context and a container around a body and hands out
 * the heal edge at a given point; MoveFaces can then give both its faces new surfaces. A test next
 * chooses how the edge is to be healed, as a contact line, an isoparametric, a laid down or a
 * tangent curve, runs that computation and measures curve, pcurves and gap. Context and container
 * are members that point to each other, so a loop has to drop its container before it calls
 * MakeHealEdge again.
 */
#include "CellsTest.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpFace.h"
#include "VyrTransfoManager.h"

namespace {
// A floor that runs smoothly into a quarter cylinder, but lies 0.01 above its start. Their common edge, 8 long, is
// healed alone.
class SmoothEdgesTest : public JoinTest {
protected:
  VyrBody* MakeGapedBend(bool floorFirst) {
    VyrListPtrVyrBody parts;
    for (VyrBody* const part : TakeApart(Keep(MakeBend(*factory_)))) {
      VyrMathBox extent;
      part->GetBoundingBox(extent);
      const VyrMathPoint centre = extent.GetCenter();
      // The cylinder has radius 5 about a line at x = 10, z = 5, so its quarter spans x from 10 to
      // 15 and z from 0 to 5. The centre of its box, x = 12.5 and z = 2.5, passes this test.
      if (centre.GetX() > 10 && centre.GetZ() < 4) parts.Append(part);
    }
    parts.Append(Keep(MakeSheet(*factory_, {0, 0, 0.01}, {10, 0, 0}, {0, 8, 0})));
    // The tolerance of 0.1 is ten times the gap, so the sheets still get one common edge. Lists
    // count from 1: parts[1] is the cylinder and parts[2] the floor, which was appended last.
    return Join(floorFirst ? VyrListPtrVyrBody{parts[2], parts[1]} : parts, 0.1);
  }

  // The edge with that middle, and its ends.
  VyrTopHealEdge* MakeHealEdge(VyrBody* body, const VyrMathPoint& middle, bool isFlexible) {
    // This assignment destroys the context of an earlier call. A container that still pointed to
    // it would be left dangling, which is why the loops in the tests end with container_.reset().
    context_ = std::make_unique<VyrTopHealContext>();
    context_->SetSmoothOnly(false);
    context_->SetSoftwareLevel(GetKroLevel(configuration_.get(), ""));
    context_->SetFlexibleMode(isFlexible);
    container_ = std::make_unique<VyrTopHealContainer>(factory_, &data_, body, ShellOf(body), false, context_.get());
    context_->SetContainer(container_.get());
    VyrEdge* const cell = CellAt<VyrEdge>(body, middle);
    VyrTopHealEdge* const edge = container_->GetOrCreateHealEdge(cell, VyrTopHealScar);
    // The slots follow the cell's own direction, start before end. Both vertices get their
    // propagation objects here, before a test asks them for sectors or guides.
    vertices_[0] = container_->GetOrCreateHealVertex(cell->GetStartVertex(), VyrTopHealScar);
    vertices_[1] = container_->GetOrCreateHealVertex(cell->GetEndVertex(), VyrTopHealScar);
    for (VyrTopHealVertex* const vertex : vertices_) vertex->CreateObjectForPropagation();
    return edge;
  }

  // Both faces of the edge get their surfaces elsewhere.
  void MoveFaces(VyrTopHealEdge* edge, const VyrMathVector& way) {
    VyrTransfoManager move(VyrMathTransformation(VyrMath3x3Matrix(), way), factory_);
    // Both surfaces go through one run, so they move by the same translation. Their images are
    // read only after Run.
    for (int i : {1, 2}) move.Add(edge->GetFaceAt(i)->GetSurface());
    move.Run();
    for (int i : {1, 2}) {
      VyrTopHealFace* const face = edge->GetFaceAt(i);
      auto* const surface = static_cast<VyrSurface*>(move.ReadImage(face->GetSurface()));
      // The new surface is told twice, to the face and to the edge, because the edge has its own
      // record of the surface on each side.
      face->SetNewSurface(surface, nullptr, 1);
      edge->SetSurfaceOfFace(face, Keep(surface));
    }
  }

  // Members are destroyed in reverse order: first the container, then the context that it points
  // to, then the data it was built with. Keep this order of declaration.
  VyrTopData data_{configuration_.get()};
  std::unique_ptr<VyrTopHealContext> context_;
  std::unique_ptr<VyrTopHealContainer> container_;
  VyrTopHealVertex* vertices_[2] = {};
};

TEST_F(SmoothEdgesTest, ASmoothEdgeGetsTheContactLineOfItsFaces) {
  for (const bool floorFirst : {false, true}) {
    SCOPED_TRACE(floorFirst);
    VyrBody* const body = MakeGapedBend(floorFirst);
    ASSERT_TRUE(body);
    VyrTopHealEdge* const edge = MakeHealEdge(body, {10, 4, 0}, false);
    for (VyrTopHealVertex* const vertex : vertices_) {
      vertex->GenerateSmoothSectors();
      vertex->ComputeGuides();
      vertex->ComputeGuidesForSmoothCase();
    }
    VyrMathPoint ends[2];
    for (VyrTopOpVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      // The comparison serves as the index: false puts the start into ends[0], true the end into
      // ends[1].
      edge->GetEndPointAt(vertex, ends[vertex == edge->GetEndVertex()]);
    }
    EXPECT_NEAR(ends[0].DistanceTo(ends[1]), 8, 1e-9);

    edge->ComputeHealedCurve();
    ASSERT_TRUE(edge->IsHealed());
    const VyrEdgeCurve* const healed = edge->GetHealedCurve();
    VyrCrvParam params[2], middle;
    edge->GetEndParam(edge->GetStartVertex(), params[0]);
    edge->GetEndParam(edge->GetEndVertex(), params[1]);
    middle.SetParam(0.5, params[0], params[1]);
    // The curve may run against the edge. Then the start has the larger parameter and the
    // orientation must be -1.
    EXPECT_EQ(edge->GetHealedOrientation(), params[0] < params[1] ? 1 : -1);
    // Half of the gap lies on each side of the mean; healing along the normals does not close it.
    for (int i : {0, 1}) EXPECT_NEAR(healed->EvalPoint(params[i]).DistanceTo(ends[i]), 0.005, 1e-6);
    EXPECT_NEAR(healed->EvalPoint(middle).GetX(), 10, 1e-6);
    // The gap counts the whole distance between the surfaces, from 0 to 0.01, while each end lies
    // only half of that away from the curve.
    EXPECT_NEAR(healed->GetGap(), 0.01, 1e-6);

    // On each face the edge meets the free border at a right angle.
    edge->UpdateEndVertices();
    // Two end vertices with two faces each make four corners.
    EXPECT_EQ(container_->GetNbLoopCorners(), 4);
    for (int i = 1; i <= container_->GetNbLoopCorners(); ++i) {
      VyrTopHealLoopCorner* const corner = container_->GetLoopCorner(i);
      corner->Run();
      VyrMathPoint at;
      corner->GetMidPoint(at);
      const bool isOnFloor = corner->GetFace()->IsPlane();
      const double y = edge->IsStartVertex(corner->GetVertex()) ? ends[0].GetY() : ends[1].GetY();
      // A corner lies on the surface of its own face, not on the mean curve: at z = 0.01 on the
      // floor and at z = 0 on the cylinder. So its own gap is nearly nothing although that of the
      // edge is 0.01.
      EXPECT_LT(at.DistanceTo({10, y, isOnFloor ? 0.01 : 0}), 1e-6);
      EXPECT_LT(corner->GetCornerGap(), 1e-6);
    }
    edge->FreeUnusedGeom();
    container_.reset();
  }
}

// Floor and cylinder go up by 2. Their edge follows, by its place on them or by a curve that is laid on them.
TEST_F(SmoothEdgesTest, AnEdgeFollowsItsFacesToTheirNewSurfaces) {
  for (const bool isLaidDown : {false, true}) {
    SCOPED_TRACE(isLaidDown ? "laid down" : "isoparametric");
    VyrBody* const body = Keep(MakeBend(*factory_));
    VyrTopHealEdge* const edge = MakeHealEdge(body, {10, 4, 0}, true);
    MoveFaces(edge, {0, 0, 2});
    if (isLaidDown) {
      // The edge lay at x = 10, z = 0 with y from 0 to 8; raised by 2 it is this line.
      VyrLine* const line = Keep(factory_->CreateLine(VyrMathPoint(10, 0, 2), VyrMathPoint(10, 8, 2)));
      edge->SetLaydownCurve(line, line->GetLimits());
      edge->RunComputeLaydownCurve();
    } else {
      edge->SetIsoparametric();
      // The edge has its way of healing by now, and a second one is refused with an error.
      EXPECT_THROW(edge->SetCanonicalTangent(), VyrTopOpIntError);
      edge->RunComputeIsoparamCurve();
    }
    VyrEdgeCurve* const healed = edge->GetHealedCurve();
    ASSERT_TRUE(healed);
    EXPECT_LT(healed->GetGap(), 1e-6);
    const VyrCrvLimits limits = healed->GetLimits();
    // The sense of the curve is left open: a length of 8 and a middle at (10, 4, 2) hold whichever
    // end comes first.
    const VyrMathPoint low = healed->EvalPoint(limits.GetLow()), high = healed->EvalPoint(limits.GetHigh());
    EXPECT_NEAR(low.DistanceTo(high), 8, 1e-6);
    EXPECT_LT((low + (high - low) * 0.5).DistanceTo({10, 4, 2}), 1e-6);
    for (int i : {1, 2}) {
      EXPECT_EQ(edge->GetHealedPCurve(edge->GetFace(i))->GetSurface(),
                i == 1 ? edge->GetSurface1() : edge->GetSurface2());
    }
    Keep(healed);
    container_.reset();
  }
}

// The cylinder is replaced by an equal one that starts a quarter turn earlier.
TEST_F(SmoothEdgesTest, AGivenCurveFollowsAFaceToAnEqualSurface) {
  VyrBody* const body = Keep(MakeBend(*factory_));
  VyrTopHealEdge* const edge = MakeHealEdge(body, {10, 4, 0}, true);
  MoveFaces(edge, {0, 0, 2});
  edge->SetIsoparametric();
  edge->RunComputeIsoparamCurve();
  // The curve found on the raised surfaces counts as a given one from here on. UpdateInputCurve
  // below then has to bring it onto the replaced cylinder.
  edge->SwitchIsoparToResCurve();
  Keep(edge->GetHealedCurve());

  VyrTopHealFace* const face = edge->GetFaceAt(edge->GetFace(1)->IsCylinder() ? 1 : 2);
  // The angle counts from x towards z, so the edge, 5 below the axis, lies at minus a quarter
  // turn, well inside the limits of plus and minus half a turn. The axis runs against y from 8, so
  // the middle of the edge is 4 along it and comes out at (10, 4, 2).
  const VyrMathAxis axis({10, 8, 7}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  VyrCylinder* const turned = Keep(factory_->CreateCylinder(axis, 5, -VyrPI, VyrPI, 0, 8));
  context_->SetFlexibleSurfaces({face->GetSurface()});
  face->SetCanonicalSurface(turned, 1);
  edge->GetCanonicalFaceSurfaces();
  edge->UpdateInputCurve();
  VyrEdgeCurve* const healed = Keep(edge->GetHealedCurve());
  const VyrPCurve* const pcurve = edge->GetHealedPCurve(face);
  ASSERT_TRUE(pcurve);
  EXPECT_EQ(pcurve->GetSurface(), turned);
  EXPECT_LT(healed->GetGap(), 1e-6);
  VyrCrvParam middle;
  middle.SetParam(0.5, pcurve->GetLimits());
  EXPECT_LT(pcurve->EvalPoint(middle).DistanceTo({10, 4, 2}), 1e-6);
}

// A cylinder of two halves on one surface, replaced by an equal one. Of its two rulings one lies on the seam.
TEST_F(SmoothEdgesTest, ACurveLaidOnASeamHasAPCurveOnEachSide) {
  VyrBody* const body = Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10));
  VyrCylinder* const surface = Keep(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 10));
  for (const double x : {5, -5}) {
    SCOPED_TRACE(x > 0 ? "on the seam" : "opposite");
    VyrTopHealEdge* const edge = MakeHealEdge(body, {x, 0, 5}, true);
    for (int i : {1, 2}) {
      // Both halves get the very same surface. The pcurves can therefore differ in their place on
      // it, but not in the surface.
      edge->GetFaceAt(i)->SetNewSurface(surface, nullptr, 1);
      edge->SetSurfaceOfFace(edge->GetFace(i), surface);
    }
    VyrLine* const line = Keep(factory_->CreateLine(VyrMathPoint(x, 0, 0), VyrMathPoint(x, 0, 10)));
    edge->SetLaydownCurve(line, line->GetLimits());
    edge->RunComputeLaydownCurve();
    VyrEdgeCurve* const healed = Keep(edge->GetHealedCurve());
    ASSERT_TRUE(healed);
    EXPECT_LT(healed->GetGap(), 1e-6);
    double u[2];
    for (int i : {0, 1}) {
      const VyrPCurve* const pcurve = edge->GetHealedPCurve(edge->GetFace(i + 1));
      const VyrPCurve* const before = edge->GetPCurveAtSide(i + 1);
      u[i] = pcurve->EvalSurParam(pcurve->GetLimits().GetLow()).GetU();
      // Each side has to stay on the image it had before; swapped sides would pass the check of
      // the distance below but not this one.
      EXPECT_NEAR(u[i], before->EvalSurParam(before->GetLimits().GetLow()).GetU(), 1e-6);
    }
    // The u parameter is a length along the circle. On the seam one side has u = 0 and the other 2
    // * pi * 5 = 10 * pi; opposite to it both have 5 * pi, so the difference is 0.
    EXPECT_NEAR(std::abs(u[1] - u[0]), x > 0 ? 10 * VyrPI : 0, 1e-6);
    container_.reset();
  }
}

// Edges whose surfaces cannot change any more come before those beside a cylinder that still may.
TEST_F(SmoothEdgesTest, TangentEdgesHaveTheirTurn) {
  VyrBody* const body = Keep(MakeBend(*factory_));
  for (const bool cylinderMoves : {false, true}) {
    VyrTopHealEdge* const edge = MakeHealEdge(body, {10, 4, 0}, true);
    VyrTopHealFace* const plane = edge->GetFaceAt(edge->GetFace(1)->IsPlane() ? 1 : 2);
    if (cylinderMoves) {
      MoveFaces(edge, {0, 0, 2});
    } else {
      // This is the same plane z = 0 with its frame turned by a quarter, u along y and v against
      // x. Only the plane gets a new surface here, so the cylinder is out of play.
      plane->SetNewSurface(Keep(factory_->CreatePlane({0, 0, 0}, {0, 1, 0}, {-1, 0, 0})), nullptr, 1);
    }
    edge->SetCanonicalTangent();
    // It starts as true, so that the call has to clear it.
    bool surfaceReplaced = true;
    // With 0 as its first argument the call answers with the turn of the edge and makes no curve
    // yet: 1 beside the settled cylinder, 10 beside the one that has got a new surface.
    EXPECT_EQ(edge->ComputeTangentCurve(0, true, surfaceReplaced), cylinderMoves ? 10 : 1);
    EXPECT_FALSE(surfaceReplaced || edge->GetHealedCurve());
    container_.reset();
  }
}
}  // namespace
