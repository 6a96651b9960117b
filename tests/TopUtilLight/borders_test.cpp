// Borders, neighbours, supports and boundaries of faces.
#include "CellBoxes.h"
#include "CellSupports.h"
#include "CellsTest.h"
#include "CheckCutAgain.h"
#include "CommonEdges.h"
#include "EdgeInFace.h"
#include "EdgeSets.h"
#include "FaceBorders.h"
#include "FaceSupports.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "Unmerging.h"
#include "VyrCircle.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMathDirection.h"
#include "VyrMathOBB.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSurLimits.h"
#include "VyrTopologicalOperator.h"

using Borders = CellsTest;

TEST_F(Borders, OfAHoledFaceRunWithItsLoops) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrShell* const shell = ShellOf(sheet);
  // The sheet's shell has one face, taken in its own sense, so the senses along the loops can be
  // compared directly with GetSideInFace.
  EXPECT_EQ(GetSideFaceVsShell(shell, face), 1);
  VyrListPtrVyrFace faces;
  EXPECT_EQ(GetSkinFaces(shell, faces), 1);
  EXPECT_EQ(faces, VyrListPtrVyrFace{face});
  // Loop 1 is the rectangle with four edges, loop 2 the hole with two half circles.
  for (int i : {1, 2}) {
    SCOPED_TRACE(i);
    VyrLoop* const loop = face->GetDomain(i);
    VyrListPtrVyrCell cells;
    // GetBorderCells allocates this array and the caller frees it with std::free. It counts from 0
    // while the cell list counts from 1, hence k - 1 below.
    short* senses = nullptr;
    GetBorderCells(face, loop, cells, senses);
    ASSERT_EQ(cells.Size(), i == 1 ? 4 : 2);
    for (int k = 1; k <= cells.Size(); ++k) {
      EXPECT_EQ(senses[k - 1], static_cast<VyrEdge*>(cells[k])->GetSideInFace(face));
    }
    std::free(senses);
    auto* const edge = static_cast<VyrEdge*>(cells[1]);
    EXPECT_EQ(GetDomainOfBorderCell(sheet, loop, edge, face, nullptr), loop);

    VyrListPtrVyrEdge leaving, arriving, both;
    VyrRawCollint sides;
    VyrVertex* const vertex = edge->GetStartVertex();
    // Side 1 asks for the edge that leaves the vertex along the loop, -1 for the one that arrives,
    // and 2 for both. In the hole both edges touch the same two vertices, so only the sense of
    // running can tell them apart.
    GetBnddEdgesOnFaceAndLoop(vertex, face, loop, 1, &leaving, nullptr);
    GetBnddEdgesOnFaceAndLoop(vertex, face, loop, -1, &arriving, nullptr);
    GetBnddEdgesOnFaceAndLoop(vertex, face, loop, 2, &both, &sides);
    EXPECT_EQ(leaving.Size(), 1);
    EXPECT_EQ(arriving.Size(), 1);
    EXPECT_NE(leaving[1], arriving[1]);
    EXPECT_EQ(both.Size(), 2);
    EXPECT_EQ(GetAdjacentEdge(face, vertex, leaving[1]), arriving[1]);
    // Where one edge ends, the next one begins.
    VyrLoop* found = nullptr;
    EXPECT_EQ(GetBrdrVertexOnFace(sheet, shell, leaving[1], face, -1, &found), vertex);
    EXPECT_EQ(GetBrdrVertexOnFace(sheet, shell, arriving[1], face, 1, nullptr), vertex);
    EXPECT_EQ(found, loop);
    // 0 is not a side and must be refused, not taken as both.
    EXPECT_THROW(GetBnddEdgesOnFaceAndLoop(vertex, face, loop, 0, &both, nullptr), VyrError);

    VyrVertex *first = nullptr, *last = nullptr;
    VyrListPtrVyrEdge chain{leaving[1], arriving[1]};
    // Two of the rectangle's four edges form an open chain with two ends. The two halves of the
    // hole close on themselves and leave no ends, so the call returns false.
    EXPECT_EQ(GetBorderVertices(chain, face, first, last, nullptr, nullptr), i == 1);
  }
  VyrWire* wire = nullptr;
  VyrBody* const boundary = Keep(GetOuterBoundaryOfShell(data_, sheet, shell, wire));
  ASSERT_TRUE(wire);
  EXPECT_TRUE(wire->IsIn(boundary));
  EXPECT_TRUE(wire->IsClosed());
  // Four edges of the rectangle; the two of the hole are not part of the outer boundary.
  EXPECT_EQ(wire->GetNbCells(), 4);
}

TEST_F(Borders, LeadToTheFacesBehindThem) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bend);
  struct {
    // Mode 1 takes neighbours across smooth and sharp edges alike. Mode 2 keeps the smooth ones as
    // adjacent and moves the others to the sharp list: for the wall, face 3, the blend is adjacent
    // and the roof is sharp.
    int face, mode;
    VyrListPtrVyrFace adjacent, sharp;
  } const cases[] = {
      {1, 1, {faces[2]}, {}}, {3, 1, {faces[4], faces[2]}, {}}, {3, 2, {faces[2]}, {faces[4]}}, {4, 2, {}, {faces[3]}}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.face);
    VyrListPtrVyrFace adjacent, sharp, common;
    VyrListPtrVyrEdge crossed, others;
    GetAllAdjacentFaces(level_, bend, faces[expected.face], &adjacent, nullptr, expected.mode, &sharp, &crossed,
                        nullptr, 0, &others, nullptr);
    // Compares as sets, since the order of the neighbours is left open: the common part and the
    // result must both have the expected size.
    adjacent.Intersection(expected.adjacent, common);
    EXPECT_EQ(common.Size(), expected.adjacent.Size());
    EXPECT_EQ(adjacent.Size(), expected.adjacent.Size());
    EXPECT_EQ(sharp, expected.sharp);
    EXPECT_EQ(crossed.Size(), adjacent.Size());
    // The faces have four edges, and those not crossed end up here, sharp ones included: face 3 in
    // mode 2 crosses one and leaves three.
    EXPECT_EQ(others.Size(), 4 - adjacent.Size());
  }
  // Faces with a forbidden edge count for nothing.
  VyrListPtrVyrFace allowed;
  // The joint of faces 1 and 2. The search starts from face 3 and would cross another edge to
  // reach face 2, yet face 2 is dropped because it holds this one.
  VyrListPtrVyrEdge forbidden{CellAt<VyrEdge>(bend, {10, 4, 0})};
  GetAllAdjacentFaces(level_, bend, faces[3], &allowed, nullptr, 1, nullptr, nullptr, nullptr, 0, nullptr, &forbidden);
  EXPECT_EQ(allowed, VyrListPtrVyrFace{faces[4]});
  // Faces 1 and 2 are neighbours of each other, but as known faces they are not reported again,
  // which leaves face 3.
  VyrListPtrVyrFace start{faces[1], faces[2]}, known{faces[1], faces[2]}, found;
  VyrRawCollPV excluded;
  GetAllAdjacentFaces(level_, bend, &start, excluded, 0, &known, &found, 1, nullptr, nullptr, 0, nullptr, nullptr);
  EXPECT_EQ(found, VyrListPtrVyrFace{faces[3]});

  VyrListPtrVyrEdge inner, border, between;
  GetInternalAndBorderEdge(bend, start, inner, border);
  EXPECT_EQ(inner, VyrListPtrVyrEdge{CellAt<VyrEdge>(bend, {10, 4, 0})});
  // Two faces with four edges each, less the joint counted twice: 8 - 2 = 6.
  EXPECT_EQ(border.Size(), 6);
  VyrShell* shell = nullptr;
  EXPECT_EQ(GetInternalEdgesOfShellBody(bend, between, &shell), 1);
  EXPECT_EQ(between.Size(), 3);
  EXPECT_EQ(shell, ShellOf(bend));

  VyrWire* wire = nullptr;
  VyrBody* const boundary = Keep(GetOuterBoundaryOfConnexFaces(data_, bend, start, wire));
  ASSERT_TRUE(wire);
  EXPECT_TRUE(wire->IsIn(boundary));
  EXPECT_EQ(wire->GetNbCells(), 6);
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  // The shell of a box is closed, so there is no boundary and no body is made.
  EXPECT_EQ(GetOuterBoundaryOfShell(data_, box, ShellOf(box), wire), nullptr);
}

// Three faces at one edge: no face lies behind another, and the edge is internal and border.
TEST_F(Borders, BranchWhereThreeFacesMeet) {
  VyrBody* const fan = Keep(MakeFan(*factory_, {{10, 0, 0}, {0, 0, 10}, {-10, 0, 0}}));
  VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(fan);
  auto* const joint = CellAt<VyrEdge>(fan, {0, 4, 0});
  VyrListPtrVyrFace adjacent, sharp;
  VyrListPtrVyrEdge others, inner, border, free;
  GetAllAdjacentFaces(level_, fan, faces[1], &adjacent, nullptr, 2, &sharp, nullptr, nullptr, 0, &others, nullptr);
  EXPECT_EQ(adjacent.Size() + sharp.Size(), 0);
  EXPECT_TRUE(others.Locate(joint));
  GetInternalAndBorderEdge(fan, faces, inner, border);
  EXPECT_EQ(inner, VyrListPtrVyrEdge{joint});
  // Nine outer edges, three for each face, and the joint, which counts as border too because it
  // has three faces and not two.
  EXPECT_EQ(border.Size(), 10);
  GetFreeBrdrEdges(ShellOf(fan), free);
  // The joint is listed here as well, although IsFreeBorderEdge denies below that it is free.
  EXPECT_EQ(free.Size(), 10);
  int faceCount = 0, supportCount = 0;
  EXPECT_FALSE(IsFreeBorderEdge(fan, level_, joint, faceCount, supportCount));
  EXPECT_EQ(faceCount, 3);

  auto* const corner = CellAt<VyrVertex>(fan, VyrMathO);
  // The corner cannot be split while the joint still ties the three faces together. The edge has
  // to be unmerged first, and then the same call succeeds.
  EXPECT_THROW(UnMergeVertex2(level_, fan, corner, nullptr), VyrError);
  VyrListPtrVyrCell made;
  UnMergeEdge(level_, fan, joint, nullptr, nullptr, &made);
  EXPECT_EQ(made.Size(), 3);
  made.RemoveAll();
  UnMergeVertex2(level_, fan, corner, &made);
  EXPECT_EQ(made.Size(), 3);
  // The fan starts with 8 vertices, two on the joint and two more for each face. One corner
  // becomes three: 8 - 1 + 3 = 10. The other end of the joint stays shared.
  EXPECT_EQ(fan->GetNbCells(0), 10);

  VyrBody* const frozen = Keep(MakeFan(*factory_, {{10, 0, 0}, {0, 0, 10}}));
  // A frozen body may not be changed, so unmerging has to throw.
  frozen->Freeze();
  EXPECT_THROW(UnMergeEdge(level_, frozen, CellAt<VyrEdge>(frozen, {0, 4, 0}), nullptr, nullptr, nullptr), VyrError);
}

// Many faces may lie on one surface; those that hold the edge carry it.
TEST_F(Borders, OfFacesOnOneSurface) {
  VyrBody* const solid = Keep(MakeCylinder(*factory_, VyrMathAxis(), 20, 50));
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  // Squares from x = 0, 10 and 20 on the same plane. The edge looked up at (25, 0, 0) belongs to
  // the third, so taking the first face found on the surface would give a wrong answer.
  for (const double x : {0.0, 10.0, 20.0}) {
    parts.AddFace(plane, {parts.MakePolygon(plane, {{x, 0}, {x + 10, 0}, {x + 10, 10}, {x, 10}})});
  }
  VyrBody* const row = Keep(parts.MakeShell());
  for (const auto& [body, place] :
       {std::pair(solid, VyrMathPoint(20, 0, 25)), std::pair(row, VyrMathPoint(25, 0, 0))}) {
    auto* const edge = CellAt<VyrEdge>(body, place);
    VyrListPtrVyrFace faces;
    VyrListPtrVyrGeometry pcurves;
    short *onCurve = nullptr, *inShell = nullptr;
    FindAllFacesSupportInShell(edge, ShellOf(body), faces, pcurves, onCurve, inShell);
    std::free(onCurve);
    std::free(inShell);
    // Two faces for the ruling of the cylinder, one for the outer edge of the row.
    EXPECT_EQ(faces.Size(), edge->GetNbBoundedCells(body));
    for (int i = 1; i <= faces.Size(); ++i) {
      EXPECT_TRUE(edge->IsBounding(faces[i]));
      // The pcurve must be the one the edge has in this very face, even where faces share a
      // surface.
      EXPECT_TRUE(pcurves[i] == edge->GetPCurve(faces[i]));
    }
  }
}

TEST_F(Borders, MakeOneWireOrNone) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  auto* const x = CellAt<VyrEdge>(box, {3, 0, 0});
  auto* const y = CellAt<VyrEdge>(box, {6, 4, 0});
  auto* const z = CellAt<VyrEdge>(box, {6, 8, 5});
  VyrBody* body = nullptr;
  VyrWire* wire = nullptr;
  // The edges come out of order. They join at (6, 0, 0) and (6, 8, 0), so the wire must sort them
  // as x, y, z, with y second.
  EXPECT_TRUE(CreateSingleWireFromEdges(factory_, level_, {x, z, y}, body, wire, nullptr));
  ASSERT_TRUE(body && wire);
  Keep(body);
  EXPECT_EQ(wire->GetNbCells(), 3);
  EXPECT_EQ(wire->GetPosition(y), 2);
  VyrBody* none = nullptr;
  // Without y the two edges do not touch. The call fails and leaves the body null, so there is
  // nothing to keep.
  EXPECT_FALSE(CreateSingleWireFromEdges(factory_, level_, {x, z}, none, wire, nullptr));
  EXPECT_EQ(none, nullptr);
}

TEST_F(Borders, AndTheirSupports) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  VyrShell* const shell = ShellOf(box);
  auto* const edge = CellAt<VyrEdge>(box, {3, 0, 0});
  VyrVertex *const a = edge->GetStartVertex(), *const b = edge->GetEndVertex();
  int faceCount = 0, supportCount = 0;
  EXPECT_EQ(IsFreeBorderEdge(box, level_, edge, faceCount, supportCount), 0);
  EXPECT_EQ(faceCount, 2);
  EXPECT_EQ(supportCount, 0);
  int how = 0;
  // Starts as a vertex, so that the null check below proves the call clears it.
  VyrCell* link = a;
  EXPECT_TRUE(AreVertexLinked(a, a, box, level_, &link, &how));
  EXPECT_EQ(how, 1);
  EXPECT_EQ(link, nullptr);
  // Being the two ends of one edge does not make vertices linked.
  EXPECT_FALSE(AreVertexLinked(a, b, box, level_, &link, &how));
  VyrListPtrVyrCell cells;
  VyrListPtrVyrEdge edges;
  GetAllLastSupportCells(box, level_, edge, &cells, nullptr, &edges, nullptr);
  // An edge that lies on no other cell is its own last support.
  EXPECT_EQ(cells, VyrListPtrVyrCell{edge});
  EXPECT_EQ(edges, VyrListPtrVyrEdge{edge});
  VyrTopologicalOperator op(factory_, &data_, box);
  int count = 0;
  EXPECT_EQ(AdvGetCellSupport(&op, edge, CellAt<VyrFace>(box, {3, 4, 0}), &count, nullptr, box), nullptr);

  VyrListPtrVyrFace supports;
  VyrListPtrVyrGeometry pcurves;
  short *onCurve = nullptr, *inShell = nullptr;
  // The four outputs run in parallel: entry i of the lists goes with entry i - 1 of the two
  // arrays, which the caller frees.
  FindAllFacesSupportInShell(edge, shell, supports, pcurves, onCurve, inShell);
  ASSERT_EQ(supports.Size(), 2);
  for (int i = 1; i <= 2; ++i) {
    EXPECT_TRUE(edge->IsBounding(supports[i]));
    EXPECT_EQ(pcurves[i], edge->GetPCurve(supports[i]));
    EXPECT_EQ(onCurve[i - 1], edge->GetGeometryOrientation());
    EXPECT_EQ(inShell[i - 1], -1) << "normals of the surfaces look out of the box";
  }
  VyrPCurve* pcurve = nullptr;
  short side = 0;
  // Given one face of the edge, the call returns the other one, with its pcurve and side.
  EXPECT_EQ(FindFaceSupportInShell(edge, shell, pcurve, nullptr, &side, supports[1]), supports[2]);
  EXPECT_EQ(pcurve, pcurves[2]);
  EXPECT_EQ(side, inShell[1]);
  // Freed here because both pointers are filled anew by FindFacesSupport below, which would lose
  // the first arrays.
  std::free(onCurve);
  std::free(inShell);
  VyrListPtrVyrCell found;
  VyrGeometry** curves = nullptr;
  FindFacesSupport(edge, box, shell, found, curves, onCurve, inShell);
  ASSERT_EQ(found, VyrListPtrVyrCell(supports));
  // A plain array counted from 0, so entry 1 belongs to the second face, whose pcurve was found
  // above.
  EXPECT_EQ(curves[1], pcurve);
  std::free(curves);
  std::free(onCurve);
  std::free(inShell);
  EXPECT_TRUE(AreSameVerticesOnEdge(factory_, a, edge, a, edge, level_));
  EXPECT_FALSE(AreSameVerticesOnEdge(factory_, a, edge, b, edge, level_));
}

TEST_F(Borders, HaveBoxesInTheParameterPlane) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrSurLimits box;
  GetMaxPCurvesBoxUV(level_, face, box);
  double low[2], high[2];
  box.GetExtremities(low[0], low[1], high[0], high[1]);
  EXPECT_NEAR(high[0] - low[0], 100, 1e-6);
  EXPECT_NEAR(high[1] - low[1], 60, 1e-6);
  // Half the hole, found by the middle of its box, 5 away from the diameter. With radius 10 its
  // box is 20 wide and 10 high.
  Get2DBoundingBox(level_, CellAt<VyrEdge>(sheet, {50, 40 - 5, 0}), face, box, nullptr, nullptr);
  box.GetExtremities(low[0], low[1], high[0], high[1]);
  EXPECT_NEAR(high[0] - low[0], 20, 1e-3);
  EXPECT_NEAR(high[1] - low[1], 10, 1e-3);

  VyrBody* const solid = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  VyrCell *const floor = CellAt<VyrFace>(solid, {3, 4, 0}), *const roof = CellAt<VyrFace>(solid, {3, 4, 10});
  // Floor and roof are 10 apart and both boxes grow by the tolerance: 2 * 4.9 = 9.8 does not
  // bridge the gap, 2 * 5.1 = 10.2 does.
  EXPECT_FALSE(CheckCellBoxesIntersection(floor, roof, 4.9));
  EXPECT_TRUE(CheckCellBoxesIntersection(floor, roof, 5.1));
  // The box comes back as a new object that the caller has to delete.
  const std::unique_ptr<VyrMathOBB> oriented(ComputeTopoAdvancedBox(level_, solid));
  ASSERT_TRUE(oriented);
  short side = 0;
  // The return value is 0 for both directions; the answer is in side, which follows the sign along
  // the normal and ignores the slight tilt.
  EXPECT_EQ(EvalTopoAreaOrientation(level_, face, VyrMathDirection(0, 0.1, 1), side), 0);
  EXPECT_EQ(side, 1);
  EXPECT_EQ(EvalTopoAreaOrientation(level_, face, VyrMathDirection(0, 0.1, -1), side), 0);
  EXPECT_EQ(side, -1);
}
