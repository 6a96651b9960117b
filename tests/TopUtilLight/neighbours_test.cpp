// Questions about the surroundings of cells, answered on boxes, holed sheets and free borders.
#include "CellsTest.h"
#include "CommonEdges.h"
#include "TestBodies.h"
#include "TopoUtilitiesForLight.h"
#include "VyrErrors.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertexIterator.h"

using Neighbours = CellsTest;

TEST_F(Neighbours, AroundTheEdgesOfABox) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  auto* const floor = CellAt<VyrFace>(box, {3, 4, 0});
  auto* const front = CellAt<VyrFace>(box, {3, 0, 5});
  auto* const along = CellAt<VyrEdge>(box, {3, 0, 0});
  auto* const up = CellAt<VyrEdge>(box, {0, 0, 5});
  auto* const back = CellAt<VyrEdge>(box, {3, 8, 0});
  auto* const corner = CellAt<VyrVertex>(box, VyrMathO);
  auto* const right = CellAt<VyrVertex>(box, {6, 0, 0});

  EXPECT_EQ(GetOtherVertex(along, corner), right);
  EXPECT_THROW(GetOtherVertex(along, CellAt<VyrVertex>(box, {6, 8, 0})), VyrTopOpIntError);
  // Starts as a vertex, so that the null expected below has to come from the call: these two edges
  // have just one corner in common.
  VyrVertex* second = corner;
  EXPECT_EQ(GetSharedVertex(along, up, 0, &second), corner);
  EXPECT_EQ(second, nullptr);
  // The third argument limits the search to one end of the first edge: -1 is its start and 1 its
  // end. Which of them the corner is depends on how the edge runs, so it is looked up.
  const int side = along->GetStartVertex() == corner ? -1 : 1;
  EXPECT_EQ(GetSharedVertex(along, up, side, nullptr), corner);
  EXPECT_EQ(GetSharedVertex(along, up, -side, nullptr), nullptr);
  EXPECT_EQ(GetSharedVertex(along, back, 0, nullptr), nullptr);

  // The face decides which way to go on from the corner: along the front it is the upright edge,
  // and along the floor the edge at x = 0.
  EXPECT_EQ(GetAdjEdge(along, corner, front, 1), up);
  EXPECT_EQ(GetAdjEdge(along, corner, floor, 1), CellAt<VyrEdge>(box, {0, 4, 0}));
  // This edge does not touch the corner. The last argument says what happens then: 0 gives null
  // and 1 throws.
  EXPECT_EQ(GetAdjEdge(back, corner, floor, 0), nullptr);
  EXPECT_THROW(GetAdjEdge(back, corner, floor, 1), VyrTopOpIntError);
  EXPECT_EQ(GetAdjFace(along, floor, box, nullptr), front);
  EXPECT_EQ(GetAdjFace(along, front, box, ShellOf(box)), floor);

  VyrListPtrVyrEdge edges, free;
  // The empty entry among the faces has to be passed over.
  VyrListPtrVyrFace across, asked{floor, nullptr};
  floor->GetDomain(1);
  GetPseudoLoop(floor, edges, nullptr, nullptr, nullptr);
  GetAdjFaces(box, asked, edges, across, free);
  // Across the four edges of the floor are the four sides. The lid touches none of these edges and
  // must not be listed.
  EXPECT_EQ(across.Size(), 4);
  EXPECT_EQ(across.Locate(CellAt<VyrFace>(box, {3, 4, 10})), 0);
  EXPECT_EQ(free.Size(), 0);
}

TEST_F(Neighbours, AroundAVertex) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  struct {
    const char* name;
    VyrMathPoint place;
    int edges, sharpEdges;
  } const cases[] = {{"corner of the floor", {0, 0, 0}, 2, 0},
                     {"end of the fold", {15, 0, 15}, 3, 1},
                     {"end of the smooth joint", {10, 0, 0}, 3, 0}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.name);
    auto* const vertex = CellAt<VyrVertex>(bend, expected.place);
    VyrListPtrVyrEdge edges{nullptr};
    GetBorderEdgesOnVertex(level_, vertex, bend, edges, 0);
    EXPECT_EQ(edges.Size(), expected.edges);
    EXPECT_EQ(edges.Locate(nullptr), 0);
    VyrListPtrVyrEdge sharp{nullptr};
    GetBorderEdgesOnVertex(level_, vertex, bend, sharp, 1);
    // With 1 the entry that was in the list before stays and is counted too, while with 0 it is
    // gone. Free borders are not sharp, so the corner of the floor adds nothing here.
    EXPECT_EQ(sharp.Size(), 1 + expected.sharpEdges);

    VyrListPtrVyrPointOnEdgeCurve points;
    GetPOECsInMacroPointOfVertex(vertex, points);
    EXPECT_EQ(points.Size(), expected.edges);
    VyrRawColl<VyrMathPoint> places;
    ComputeMathPointsOnVertexAndShell(level_, vertex, ShellOf(bend), bend, places);
    // Around a vertex on a free border there is one face fewer than there are edges, and each face
    // may give a place of its own.
    EXPECT_GE(places.Size(), expected.edges - 1);
    for (const VyrMathPoint& place : places) EXPECT_NEAR(place.DistanceTo(expected.place), 0, 1e-9);

    const std::unique_ptr<VyrVertexIterator> around(CreateRadialIterator(vertex, bend, &data_));
    ASSERT_TRUE(around);
    int count = 0;
    while (around->Next()) ++count;
    // Edges and the faces between them are both visited: three edges and two faces make 5 steps.
    EXPECT_EQ(count, expected.edges + expected.edges - 1);
  }
  EXPECT_EQ(CreateRadialIterator(CellAt<VyrVertex>(bend, VyrMathO), bend, nullptr), nullptr);
}

// A vertex that stands 0.25 beside the end of its second edge.
TEST_F(Neighbours, MeasureTheGapOfAVertex) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}}));
  auto* const vertex = CellAt<VyrVertex>(wire, {4, 0, 0});
  auto* const second = CellAt<VyrEdge>(wire, {4, 1.5, 0});
  VyrEdgeCurve* const curve = second->GetCurve();
  const VyrCrvLimits limits = curve->GetLimits();
  double gap = -1;
  ComputeGapOnVertex(level_, vertex, wire, gap, nullptr, nullptr);
  EXPECT_EQ(gap, 0);
  VyrCrvParam inside;
  // The edge is 3 long, so this fraction is 0.25 along it, at (4, 0.25, 0). The first edge still
  // ends at (4, 0, 0), and the centre between the two lies at y = 0.125.
  inside.SetParam(0.25 / 3, limits);
  second->SetEndPoint(1, factory_->CreatePointOnEdgeCurve(curve, curve, inside));
  for (VyrBody* body : {wire, static_cast<VyrBody*>(nullptr)}) {
    VyrRawColldouble centre;
    ComputeGapOnVertex(level_, vertex, body, gap, nullptr, &centre);
    EXPECT_NEAR(gap, 0.25, 1e-9);
    ASSERT_EQ(centre.Size(), 3);
    EXPECT_NEAR(VyrMathPoint(centre[1], centre[2], centre[3]).DistanceTo({4, 0.125, 0}), 0, 1e-9);
  }
}

TEST_F(Neighbours, InTheLoopsOfAHoledFace) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  auto* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrListPtrVyrEdge edges;
  VyrRawCollint loops, orientations;
  int count = 0;
  GetPseudoLoop(face, edges, &loops, &count, &orientations);
  // There is one loop number for each edge, at the same position: four edges around the outside
  // and two around the hole.
  EXPECT_EQ(loops, (VyrRawCollint{1, 1, 1, 1, 2, 2}));
  EXPECT_EQ(count, 2);
  EXPECT_EQ(orientations.Size(), 6);
  // A step past the last edge of a loop returns to the first one of the same loop: after edge 4
  // comes 1 and not 5, which belongs to the hole.
  struct {
    int from;
    short direction;
    int to;
  } const steps[] = {{4, 1, 1}, {1, -1, 4}, {2, 1, 3}, {6, 1, 5}, {5, -1, 6}};
  for (const auto& step : steps) {
    EXPECT_EQ(GetNextInPseudoLoop(edges[step.from], &edges, &loops, count, step.direction), edges[step.to]);
  }
  VyrListPtrVyrEdge others{edges[1]};
  // An edge that is not in the list has no place to go on from.
  EXPECT_THROW(GetNextInPseudoLoop(edges[2], &others, &loops, count, 1), VyrTopOpIntError);

  VyrVertex* second = nullptr;
  // The two halves of the hole meet at both ends. The start of the first edge is returned, and its
  // end comes out as the second vertex.
  EXPECT_EQ(GetSharedVertex(edges[5], edges[6], 0, &second), edges[5]->GetStartVertex());
  EXPECT_EQ(second, edges[5]->GetEndVertex());

  VyrListPtrVyrEdge free;
  GetFreeBrdrEdges(ShellOf(sheet), free);
  EXPECT_EQ(free.Size(), 6);
  VyrListPtrVyrFace asked{face}, across;
  GetAdjFaces(sheet, asked, edges, across, free);
  EXPECT_EQ(across.Size(), 0);
  // The list already held the six free edges before the call, and they must not be counted twice.
  EXPECT_EQ(free.Size(), 6);
}
