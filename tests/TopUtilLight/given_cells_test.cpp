/*
 * Builds faces and edges whose borders are partly given in advance, and then looks for the cells
 * that vertices and edges lie on. CreateBorder reads the sides set in a rectangle and fills in
 * those left null, so a rectangle used for one face can hand its edges to the next. The tests
 * check this sharing by counts of cells, by areas and by FindFaults. The later tests go the other
 * way and trace cells of a crossing or a laid wire back to their supports. The last one puts
 * limits on a coupling and runs it.
 */
#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "CellSupports.h"
#include "CellsTest.h"
#include "CreateBorder.h"
#include "Cutting.h"
#include "FaceSupports.h"
#include "InnerEdge.h"
#include "TestBodies.h"
#include "VyrCouplingParallel.h"
#include "VyrCylinder.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrLaw.h"
#include "VyrLawUtilities.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrParallelConnectTool.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrTopBooleanOperator.h"

namespace {

// The tests build into one body of the fixture. Where they check that whole body after each pass,
// they first take away the shell of the pass before.
class GivenCells : public CellsTest {
protected:
  // The border is passed by reference because CreateBorder writes the edges it makes back into it.
  // After the call its sides can be given to a neighbouring face. The side is used twice, for the
  // face on its surface and for the face in the shell.
  VyrFace* AddFace(VyrShell* shell, VyrSurface* surface, VyrFaceRectangle& border, short side = 1) {
    VyrFace* const face = body_->CreateFace(surface, side);
    CreateBorder(body_, level_, face, border);
    shell->AddCell(face, side);
    return face;
  }
  VyrShell* MakeShell() {
    // The shell becomes a domain of the body while it is still empty. Its faces are added later by
    // AddFace.
    VyrShell* const shell = body_->CreateShell();
    body_->AddDomain(shell);
    return shell;
  }

  VyrBody* const body_ = Keep(factory_->CreateBody());
};

TEST_F(GivenCells, ServeAsTheBorderOfAnotherFace) {
  VyrShell* const shell = MakeShell();
  VyrCylinder* const lower = factory_->CreateCylinder(VyrMathAxis(), 5, 0, VyrPI / 2, 0, 8);
  VyrFaceRectangle first;
  const VyrFace* const face = AddFace(shell, lower, first);
  EXPECT_EQ(VyrFaceBorder::Get(face)->GetUses().size(), 4u);

  VyrFaceRectangle above;
  above.partialEdges = true;
  // The top edge of the lower face is the only side given. The other three are left null, and
  // partialEdges allows this mixture of given and missing sides.
  above.sides[VyrFaceRectangle::kBottom] = first.sides[VyrFaceRectangle::kTop];
  AddFace(shell, factory_->CreateCylinder(VyrMathAxis(), 5, 0, VyrPI / 2, 8, 20), above);
  // The lower face has 4 edges and 4 vertices. The upper one shares an edge and its two ends, so
  // it adds 3 edges and 2 vertices, which makes 7 and 6.
  EXPECT_EQ(body_->GetNbCells(1), 7);
  EXPECT_EQ(body_->GetNbCells(0), 6);
  EXPECT_EQ(FindFaults(body_), "");
  // The two faces are a quarter of a turn wide and reach from 0 to 20 together, so the area is 5 *
  // pi / 2 * 20, about 157.
  EXPECT_NEAR(MeasureArea(body_), 5 * VyrPI / 2 * 20, 1e-6);

  // Face upon face, over the same four edges.
  VyrShell* const back = MakeShell();
  // All four sides are filled by now, so the copy hands over a complete border. The count of edges
  // must stay at 7.
  VyrFaceRectangle all = first;
  AddFace(back, lower, all);
  EXPECT_EQ(back->GetCell(1)->GetNbDomains(), 1);
  EXPECT_EQ(body_->GetNbCells(1), 7);
  // With the first shell taken out, the face on the old edges has to stand without faults by
  // itself. Keep takes charge of the shell, since it is no longer a domain of the body.
  body_->RemoveDomain(shell);
  Keep(shell);
  EXPECT_EQ(FindFaults(body_), "");
}

TEST_F(GivenCells, CloseASurfaceAtItsSeam) {
  VyrCylinder* const cylinder = factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 8);
  const VyrSurLimits limits = cylinder->GetLimits();
  // The places are given as parts of the surface's limits, from 0 to 1. The call makeEdge(0, 0, 0,
  // 1) runs up the low side, and (0, 0, 1, 0) goes once around the bottom.
  const auto makeEdge = [&](double u0, double v0, double u1, double v1) {
    VyrPLine* const line = factory_->CreatePLine(cylinder, limits.GetParam(u0, v0), limits.GetParam(u1, v1));
    VyrEdge* const edge = body_->CreateEdge(factory_->CreateSimCurve(line));
    VyrEdgeBorder ends;
    CreateBorder(body_, level_, edge, ends);
    return edge;
  };
  // The face must close whichever way its seam runs, so the seam is given once upwards and once
  // downwards.
  for (const bool runsDown : {false, true}) {
    VyrShell* const shell = MakeShell();
    VyrEdge* const seam = runsDown ? makeEdge(0, 1, 0, 0) : makeEdge(0, 0, 0, 1);
    VyrFaceRectangle border;
    border.shareSeams = true;
    border.sides[VyrFaceRectangle::kBottom] = makeEdge(0, 0, 1, 0);
    border.sides[VyrFaceRectangle::kTop] = makeEdge(0, 1, 1, 1);
    // One edge serves as both left and right side, which is what shareSeams is set for. That
    // leaves 3 edges, and though they were made one by one, the shell must end up with only 2
    // vertices.
    border.sides[VyrFaceRectangle::kLeft] = border.sides[VyrFaceRectangle::kRight] = seam;
    AddFace(shell, cylinder, border);
    EXPECT_EQ(VyrCellsOf<VyrEdge>(shell).Size(), 3);
    EXPECT_EQ(VyrCellsOf<VyrVertex>(shell).Size(), 2);
    EXPECT_NEAR(MeasureArea(shell), 5 * Vyr2PI * 8, 1e-6);
    EXPECT_EQ(FindFaults(body_), "");
    body_->RemoveDomain(Keep(shell));
  }
}

// An edge in space gets its curve on a face with its ends.
TEST_F(GivenCells, TakeACurveOnAFace) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  for (const short sense : {1, -1}) {
    VyrCurve* const line = factory_->CreateLine(VyrMathPoint(2, 3, 0), VyrMathPoint(8, 3, 0));
    VyrEdge* const edge = Keep(body_->CreateEdge(factory_->CreateSimCurve(line), sense));
    VyrEdgeBorder border;
    border.face = face;
    // The p-curve runs the way the line does in both passes, not the way the edge does. With sense
    // -1 the edge starts at x = 8 while both curves still start at x = 2.
    border.pcurve = factory_->CreatePLine(face->GetSurface(), {2, 3}, {8, 3});
    CreateBorder(body_, level_, edge, border);
    EXPECT_EQ(edge->GetCurve()->GetPCurve(face->GetSurface()), border.pcurve);
    EXPECT_NEAR(edge->GetStartVertex()->GetMathPoint().DistanceTo({sense == 1 ? 2.0 : 8.0, 3, 0}), 0, 1e-9);
    EXPECT_NEAR(edge->GetLength(), 6, 1e-9);
  }
}

// The second half begins where the first one ends, and ends where that begins, a whole turn on.
TEST_F(GivenCells, JoinTwoHalvesOfAClosedSurface) {
  constexpr double kRadius = 5, kHalf = VyrPI * kRadius, kHeight = 8;
  VyrCylinder* const cylinder = factory_->CreateCylinder(VyrMathAxis(), kRadius, 0, Vyr2PI, 0, kHeight);
  // The parameter around is a length, so half a turn is 5 * pi, about 15.7. Each face takes two
  // opposite corners: the first two bound the first half, the last two the second.
  const VyrSurParam corners[] = {
      {0, 0, cylinder}, {kHalf, kHeight, cylinder}, {kHalf, 0, cylinder}, {2 * kHalf, kHeight, cylinder}};
  for (const short side : {1, -1}) {
    SCOPED_TRACE(side);
    VyrShell* const shell = MakeShell();
    VyrFaceRectangle first{&corners[0], &corners[1]}, second{&corners[2], &corners[3]};
    VyrFace* const one = AddFace(shell, cylinder, first, side);
    second.partialEdges = true;
    // The sides are given crosswise: the right side of the first half is the left side of the
    // second, and the other way round. The second half ends at u = 2 * kHalf, where the given edge
    // was made at u = 0, so the same edge has to be accepted one turn further on.
    second.sides[VyrFaceRectangle::kLeft] = first.sides[VyrFaceRectangle::kRight];
    second.sides[VyrFaceRectangle::kRight] = first.sides[VyrFaceRectangle::kLeft];
    VyrFace* const other = AddFace(shell, cylinder, second, side);
    for (VyrEdge* const seam : {first.sides[VyrFaceRectangle::kLeft], first.sides[VyrFaceRectangle::kRight]}) {
      short senses[2] = {0, 0};
      // A position above 0 means that the loop contains the edge. The two loops must run along it
      // in opposite directions, for either side of the faces.
      EXPECT_GT(one->GetDomain(1)->GetPosition(seam, &senses[0]), 0);
      EXPECT_GT(other->GetDomain(1)->GetPosition(seam, &senses[1]), 0);
      EXPECT_EQ(senses[0], -senses[1]);
    }
    // The first half brings 4 edges and 4 vertices. The second adds only its bottom and top, which
    // makes 6 edges and no new vertex.
    EXPECT_EQ(VyrCellsOf<VyrEdge>(shell).Size(), 6);
    EXPECT_EQ(VyrCellsOf<VyrVertex>(shell).Size(), 4);
    EXPECT_NEAR(MeasureArea(shell), 2 * kHalf * kHeight, 1e-6);
    EXPECT_EQ(FindFaults(body_), "");
    body_->RemoveDomain(Keep(shell));
  }
}

// A sheet through a box: its crossing lies on faces of both, and ends on edges of the box.
TEST_F(GivenCells, AreFoundAgainAsSupports) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // The sheet reaches 5 beyond the box all round at half its height, so its border stays clear of
  // the box and the crossing is closed by the four walls.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 5}, {20, 0, 0}, {0, 20, 0}));
  VyrTopBooleanOperator op(factory_, &data_, body_);
  VyrBody* const crossing = Keep(op.IntersectShells(box, sheet, nullptr, nullptr, 0, nullptr));
  ASSERT_TRUE(crossing);
  auto* const edge = CellAt<VyrEdge>(crossing, {5, 0, 5});
  VyrFace *const wall = CellAt<VyrFace>(box, {5, 0, 5}), *const floor = VyrCellsOf<VyrFace>(sheet)[1];
  int count = 0;
  // It starts as the edge so that the null expected below must come from the call.
  VyrCell* next = edge;
  EXPECT_EQ(AdvGetCellSupport(&op, edge, wall, &count, &next, box), wall);
  EXPECT_EQ(next, nullptr) << "the box lies on nothing";
  EXPECT_EQ(AdvGetCellSupport(&op, edge, floor, nullptr, nullptr, sheet), floor);

  VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
  // The crossing leaves the wall at height 5, halfway up the upright edges of the box, so the
  // place of the vertex is also the middle of such an edge.
  auto* const post = CellAt<VyrEdge>(box, start->GetMathPoint());
  // The wall is asked for, but the vertex lies on its border, so the answer is the upright edge
  // and not the face.
  EXPECT_EQ(AdvGetCellSupport(&op, start, wall, nullptr, nullptr, box), post);
  VyrListPtrVyrCell last;
  VyrListPtrVyrEdge edges;
  VyrListPtrVyrFace faces;
  GetAllLastSupportCells(box, level_, start, &last, nullptr, &edges, &faces);
  // The vertex rests on an edge of the box and inside the sheet's face. The walls beside that edge
  // are not listed, because the edge stands for them.
  EXPECT_EQ(edges, VyrListPtrVyrEdge{post});
  EXPECT_EQ(faces, VyrListPtrVyrFace{floor});
  VyrCell* link = nullptr;
  int how = 0;
  EXPECT_TRUE(AreVertexLinked(start, end, box, level_, &link, &how));
  EXPECT_EQ(how, 4);
  // The two ends lie on different upright edges, and the cell named as their link is the face of
  // the sheet.
  EXPECT_EQ(link, floor);
  int faceCount = 0, supportCount = 0;
  EXPECT_FALSE(IsFreeBorderEdge(crossing, level_, edge, faceCount, supportCount));
  // The edge lies on the wall and on the sheet, so it has two supports and is no free border.
  EXPECT_EQ(supportCount, 2);
}

// The end of an edge inside a face is no place on the face's border, where ribs would go on.
TEST_F(GivenCells, AreNoSupportsInsideAFace) {
  VyrBody* const floor = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  auto* const face = VyrCellsOf<VyrFace>(floor)[1];
  AddInnerEdge(floor, face, {3, 5, 0}, {7, 5, 0});
  // The laid wire starts at a corner of the floor and ends at (3, 5), where the inner edge begins.
  // Both its ends meet a vertex of the floor, but only the corner belongs to the outer border.
  const VyrBody* const laid = Keep(LayDown(Keep(MakePolyline(*factory_, {{0, 0, 0}, {3, 5, 0}})), floor));
  VyrTopologicalOperator op(factory_, &data_, floor);
  // The rule has to hold at the older level as well as at the newest one.
  for (const short level : {short{14000}, VyrNewestKroLevel}) {
    level_->SetLevel(level);
    VyrCell* next = nullptr;
    auto* const corner = CellAt<VyrVertex>(laid, {0, 0, 0});
    EXPECT_EQ(AdvGetCellSupport(&op, corner, face, nullptr, &next, floor), CellAt<VyrVertex>(floor, {0, 0, 0}));
    EXPECT_EQ(AdvGetCellSupport(&op, CellAt<VyrVertex>(laid, {3, 5, 0}), face, nullptr, &next, floor), nullptr);
  }
}

// The curves of an edge lie two apart, so a parallel of its guide runs along it from one to the other.
TEST_F(GivenCells, LimitACoupling) {
  const VyrMathPlane flat({}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0));
  // The two planes are in the same place but are separate surfaces, so each can carry one p-curve
  // of the rolling edge curve.
  VyrSurface *const plane = factory_->CreatePlane(flat), *const other = factory_->CreatePlane(flat);
  VyrCurve* const guide = factory_->CreateLine(VyrMathPoint(), VyrMathPoint(100, 0, 0));
  VyrPCurve* const a = factory_->CreatePLine(plane, {0, 5, plane}, {100, 15, plane});
  VyrPCurve* const b = factory_->CreatePLine(other, {0, 7, other}, {100, 17, other});
  VyrEdgeCurve* const rolling = Keep(factory_->CreateEdgeCurve({a, b}));
  VyrPointOnEdgeCurve* const low = Keep(factory_->CreatePointOnEdgeCurve(rolling, a, a->GetLimits().GetLow()));
  VyrPointOnEdgeCurve* const high = Keep(factory_->CreatePointOnEdgeCurve(rolling, a, a->GetLimits().GetHigh()));
  // The law has one piece without bounds and the value 10 at both ends, so the parallel keeps a
  // distance of 10 along the whole guide.
  const double ends[2] = {-VyrMathInfinite, VyrMathInfinite}, values[2] = {10, 10};
  VyrLaw* const law = Keep(VyrLawUtilities(factory_).CreatePiecewiseConstantLaw(2, ends, values));
  VyrParallelConnectTool tool(nullptr, 1, law, nullptr, true);
  VyrCouplingParallel coupling(factory_, level_, guide, nullptr, nullptr, nullptr, rolling, low, a, high, b, 1, false);
  coupling.SetParallelInfo(nullptr, plane, other, 0, guide, 1, guide->GetLimits(), plane, 1, plane->GetLimits(), &tool,
                           nullptr);
  VyrEdgeCurve* const curves[2] = {Keep(factory_->CreateEdgeCurve({guide})), Keep(factory_->CreateEdgeCurve({guide}))};
  VyrListPtrVyrPointOnEdgeCurve points;
  SetLimitsInCouplingParallel(factory_, curves[0], curves[1], rolling, &coupling, &points);
  // The six points come in pairs, two for each curve: the first coupling curve, the second, then
  // the rolling one. In a pair the odd place is the low end at x = 0 and the even one the high end
  // at x = 100.
  ASSERT_EQ(points.Size(), 6);
  for (int i = 1; i <= 6; ++i) {
    Keep(points[i]);
    EXPECT_EQ(points[i]->GetEdgeCurve(), i > 4 ? rolling : curves[(i - 1) / 2]);
    EXPECT_NEAR(points[i]->GetMathPoint().GetX(), i % 2 ? 0 : 100, 1e-9);
  }
  double towards = 0;
  // The coupling must settle on its points before it runs, so the test stops here if it can't.
  ASSERT_TRUE(coupling.DecideGoodPOEC(low, high, towards, false));
  coupling.Run();
  ASSERT_TRUE(coupling.GetCoupling());
  // The parallel lies at y = 10. The first curve rises from 5 to 15 over 100 and meets it at x =
  // 50. The second rises from 7 to 17 and meets it at x = 30, so the run goes from 50 back to 30.
  EXPECT_NEAR(coupling.GetStartParam().GetParam(), 50, 1e-6);
  EXPECT_NEAR(coupling.GetEndParam().GetParam(), 30, 1e-6);
}

}  // namespace
