// Borders, neighbours, supports and boundaries of faces.
#include "CellBoxes.h"
#include "CellSupports.h"
#include "CellsTest.h"
#include "CheckCutAgain.h"
#include "EdgeInFace.h"
#include "EdgeSets.h"
#include "FaceBorders.h"
#include "FaceSupports.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMathDirection.h"
#include "VyrMathOBB.h"
#include "VyrPlane.h"
#include "VyrSurLimits.h"
#include "VyrTopologicalOperator.h"

using Borders = CellsTest;

// The same questions are put to the outer loop, with four edges, and to the loop of the hole, with
// two. Around one vertex the edge leaving it, the edge arriving and the loop must agree, whichever
// function is asked.
TEST_F(Borders, OfAHoledFaceRunWithItsLoops) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
  VyrShell* const shell = ShellOf(sheet);
  EXPECT_EQ(GetSideFaceVsShell(shell, face), 1);
  VyrListPtrVyrFace faces;
  EXPECT_EQ(GetSkinFaces(shell, faces), 1);
  EXPECT_EQ(faces, VyrListPtrVyrFace{face});
  for (int i : {1, 2}) {
    SCOPED_TRACE(i);
    VyrLoop* const loop = face->GetDomain(i);
    VyrListPtrVyrCell cells;
    std::vector<short> senses;
    GetBorderCells(face, loop, cells, senses);
    ASSERT_EQ(cells.Size(), i == 1 ? 4 : 2);
    EXPECT_EQ(senses.size(), cells.Size());
    auto* const edge = static_cast<VyrEdge*>(cells[1]);
    EXPECT_EQ(GetDomainOfBorderCell(sheet, loop, edge, face, nullptr), loop);

    VyrListPtrVyrEdge leaving, arriving, both;
    VyrRawCollint sides;
    VyrVertex* const vertex = edge->GetStartVertex();
    // The number chooses the edges at the vertex by the run of the loop: 1 the one that leaves, -1
    // the one that arrives, 2 both, and then their sides may be asked for too. 0 is refused below.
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
    // -1 asks for the vertex where the edge begins on the face, 1 for the one where it ends. Only
    // this call fills found; the next one passes null for it.
    EXPECT_EQ(GetBrdrVertexOnFace(sheet, shell, leaving[1], face, -1, &found), vertex);
    EXPECT_EQ(GetBrdrVertexOnFace(sheet, shell, arriving[1], face, 1, nullptr), vertex);
    EXPECT_EQ(found, loop);
    EXPECT_THROW(GetBnddEdgesOnFaceAndLoop(vertex, face, loop, 0, &both, nullptr), VyrError);

    VyrVertex *first = nullptr, *last = nullptr;
    VyrListPtrVyrEdge chain{leaving[1], arriving[1]};
    // Two of the four outer edges make an open chain with a first and a last vertex. In the hole
    // the same two edges are the whole loop, which is closed and has no ends, so the answer is
    // false.
    EXPECT_EQ(GetBorderVertices(chain, face, first, last, nullptr, nullptr), i == 1);
  }
  VyrWire* wire = nullptr;
  VyrBody* const boundary = Keep(GetOuterBoundaryOfShell(data_, sheet, shell, wire));
  ASSERT_TRUE(wire);
  EXPECT_TRUE(wire->IsIn(boundary));
  EXPECT_TRUE(wire->IsClosed());
  // Only the four outer edges count; the two of the hole are left out.
  EXPECT_EQ(wire->GetNbCells(), 4);
}

// The bend is a row of four faces with three joints, of which the one between faces 3 and 4 is
// sharp. Neighbours are sought from one face, then from a group of two, and the edges inside and
// around the group are told apart.
TEST_F(Borders, LeadToTheFacesBehindThem) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrListPtrVyrFace faces = CellsOf<VyrFace>(bend);
  struct {
    // Mode 1 takes neighbours across sharp edges like the others; mode 2 puts them into the sharp
    // list. From face 3, mode 1 gives 4 and 2 as adjacent, mode 2 gives 2 as adjacent and 4 as
    // sharp.
    int face, mode;
    VyrListPtrVyrFace adjacent, sharp;
  } const cases[] = {
      {1, 1, {faces[2]}, {}}, {3, 1, {faces[4], faces[2]}, {}}, {3, 2, {faces[2]}, {faces[4]}}, {4, 2, {}, {faces[3]}}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.face);
    VyrListPtrVyrFace adjacent, sharp, common;
    VyrListPtrVyrEdge crossed, others;
    VyrAdjacencyLists lists{&adjacent, &crossed};
    lists.others = &others;
    GetAllAdjacentFaces(level_, bend, faces[expected.face], nullptr, expected.mode, &sharp, lists);
    // The order of the neighbours does not matter: the same size and an intersection of that size
    // mean the same faces.
    adjacent.Intersection(expected.adjacent, common);
    EXPECT_EQ(common.Size(), expected.adjacent.Size());
    EXPECT_EQ(adjacent.Size(), expected.adjacent.Size());
    EXPECT_EQ(sharp, expected.sharp);
    EXPECT_EQ(crossed.Size(), adjacent.Size());
    // A face has four edges, and those not crossed end up here, the sharp one included: for face 3
    // in mode 2 one is crossed and three are left.
    EXPECT_EQ(others.Size(), 4 - adjacent.Size());
  }
  VyrListPtrVyrFace start{faces[1], faces[2]}, known{faces[1], faces[2]}, found;
  VyrAdjacencyLists lists{&found};
  // The search goes one step only: face 3 touches the group and is found, face 4 behind it is not.
  GetAllAdjacentFaces(level_, bend, &start, {}, 0, &known, 1, lists);
  EXPECT_EQ(found, VyrListPtrVyrFace{faces[3]});

  VyrListPtrVyrEdge inner, border, between;
  GetInternalAndBorderEdge(bend, start, inner, border);
  EXPECT_EQ(inner, VyrListPtrVyrEdge{CellAt<VyrEdge>(bend, {10, 4, 0})});
  // The joint belongs to both faces and bounds neither side of the pair: 4 + 4 - 2 = 6.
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
  // A closed shell has no free edges and so no boundary; the result is null.
  EXPECT_EQ(GetOuterBoundaryOfShell(data_, box, ShellOf(box), wire), nullptr);
}

TEST_F(Borders, MakeOneWireOrNone) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  auto* const x = CellAt<VyrEdge>(box, {3, 0, 0});
  auto* const y = CellAt<VyrEdge>(box, {6, 4, 0});
  auto* const z = CellAt<VyrEdge>(box, {6, 8, 5});
  VyrBody* body = nullptr;
  VyrWire* wire = nullptr;
  // The edges come out of order, x and z first, though y joins them at (6, 0, 0) and (6, 8, 0).
  // The wire is put in order, so y stands at 2.
  EXPECT_TRUE(CreateSingleWireFromEdges(factory_, level_, {x, z, y}, body, wire, nullptr));
  ASSERT_TRUE(body && wire);
  Keep(body);
  EXPECT_EQ(wire->GetNbCells(), 3);
  EXPECT_EQ(wire->GetPosition(y), 2);
  VyrBody* none = nullptr;
  // Without y the other two do not touch. The call says false and leaves the body null, so there
  // is nothing to keep.
  EXPECT_FALSE(CreateSingleWireFromEdges(factory_, level_, {x, z}, none, wire, nullptr));
  EXPECT_EQ(none, nullptr);
}

// In a plain box no cell rests on another one. An edge is thus its own last support and a vertex
// is linked to itself alone, while the faces of the shell on either side still count as supports
// of the edge.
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
  // Set beforehand, so that null afterwards shows that the call has written it.
  VyrCell* link = a;
  EXPECT_TRUE(AreVertexLinked(a, a, box, level_, &link, &how));
  EXPECT_EQ(how, 1);
  EXPECT_EQ(link, nullptr);
  // Being the two ends of one edge does not link them.
  EXPECT_FALSE(AreVertexLinked(a, b, box, level_, &link, &how));
  VyrListPtrVyrCell cells;
  VyrListPtrVyrEdge edges;
  GetAllLastSupportCells(box, level_, edge, &cells, nullptr, &edges, nullptr);
  EXPECT_EQ(cells, VyrListPtrVyrCell{edge});
  EXPECT_EQ(edges, VyrListPtrVyrEdge{edge});
  VyrTopologicalOperator op(factory_, &data_, box);
  int count = 0;
  EXPECT_EQ(AdvGetCellSupport(&op, edge, CellAt<VyrFace>(box, {3, 4, 0}), &count, nullptr, box), nullptr);

  const std::vector<VyrFaceSupport> supports = FindAllFacesSupportInShell(edge, shell);
  ASSERT_EQ(supports.size(), 2u);
  for (const VyrFaceSupport& support : supports) {
    EXPECT_TRUE(edge->IsBounding(support.face));
    EXPECT_EQ(support.pcurve, edge->GetPCurve(support.face));
  }
  // Given one of the two faces at the edge, it finds the other.
  EXPECT_EQ(FindFaceSupportInShell(edge, shell, supports[0].face).face, supports[1].face);
  EXPECT_EQ(FindFacesSupport(edge, box, shell).size(), 2u);
  EXPECT_TRUE(AreSameVerticesOnEdge(factory_, a, edge, a, edge, level_));
  EXPECT_FALSE(AreSameVerticesOnEdge(factory_, a, edge, b, edge, level_));
}

TEST_F(Borders, HaveBoxesInTheParameterPlane) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
  VyrSurLimits box;
  GetMaxPCurvesBoxUV(level_, face, box);
  double low[2], high[2];
  box.GetExtremities(low[0], low[1], high[0], high[1]);
  EXPECT_NEAR(high[0] - low[0], 100, 1e-6);
  EXPECT_NEAR(high[1] - low[1], 60, 1e-6);
  Get2DBoundingBox(level_, CellAt<VyrEdge>(sheet, {50, 40 - 5, 0}), face, box, nullptr, nullptr);
  box.GetExtremities(low[0], low[1], high[0], high[1]);
  // Half of a circle of radius 10 is 20 wide and 10 high.
  EXPECT_NEAR(high[0] - low[0], 20, 1e-3);
  EXPECT_NEAR(high[1] - low[1], 10, 1e-3);

  VyrBody* const solid = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  VyrCell *const floor = CellAt<VyrFace>(solid, {3, 4, 0}), *const roof = CellAt<VyrFace>(solid, {3, 4, 10});
  // Both boxes grow by the tolerance, so the gap of 10 closes at half of it: 4.9 + 4.9 = 9.8 falls
  // short, 5.1 + 5.1 = 10.2 overlaps.
  EXPECT_FALSE(CheckCellBoxesIntersection(floor, roof, 4.9));
  EXPECT_TRUE(CheckCellBoxesIntersection(floor, roof, 5.1));
  // The box belongs to the caller, so it is held here to be freed.
  const std::unique_ptr<VyrMathOBB> oriented(ComputeTopoAdvancedBox(level_, solid));
  ASSERT_TRUE(oriented);
  short side = 0;
  // The side follows the direction against the normal of the face; a slight tilt does not matter,
  // and 0 is returned for either side.
  EXPECT_EQ(EvalTopoAreaOrientation(level_, face, VyrMathDirection(0, 0.1, 1), side), 0);
  EXPECT_EQ(side, 1);
  EXPECT_EQ(EvalTopoAreaOrientation(level_, face, VyrMathDirection(0, 0.1, -1), side), 0);
  EXPECT_EQ(side, -1);
}
