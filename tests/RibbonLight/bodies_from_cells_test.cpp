// Bodies and cells made from given ones, and sharing undone.
#include "BodiesFromCells.h"
#include "CellsTest.h"
#include "ComplementaryCell.h"
#include "CreateBorder.h"
#include "EdgesInRibbon.h"
#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "Unmerging.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRibTopOp.h"
#include "VyrSimCurve.h"

using BodiesFromCells = CellsTest;

// Each maker gets cells of one box and either uses them as they are or, with 1 as its last
// argument, copies them. The loop tells the two apart by intersecting the cells of the new body
// with those of the box: a sharing body has nothing from outside the box, a copy has nothing in
// common with it. Lists count from 1, so edges[12] is the last edge of the box.
TEST_F(BodiesFromCells, HoldTheCellsOrCopiesOfThem) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(box);
  VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(box);
  VyrVertex* const vertex = VyrCellsOf<VyrVertex>(box)[1];
  VyrListPtrVyrFace three{faces[1], faces[2], faces[3]};
  // One sense goes with each face of three: 1 and -1 take the face with that sense, 0 leaves it
  // out. The shell made from them has faces[1] and faces[3], the latter at position 2 with sense
  // -1.
  VyrRawCollint senses{1, 0, -1}, tooFew{1};
  struct {
    const char* name;
    VyrBody* body;
    // Numbers of cells by dimension, from vertices (0) to volumes (3); an empty list skips the
    // comparison.
    std::vector<int> counts;
    const VyrCell* shared;  // null for a copy
  } const cases[] = {
      {"shell", CreateBodyMonoShell(ShellOf(box), factory_, nullptr), {8, 12, 6, 0}, faces[1]},
      {"face", CreateBodyMonoShellMonoFace(faces[1], factory_, nullptr, 0), {4, 4, 1, 0}, faces[1]},
      {"two faces of three", CreateBodyMonoShellMultiFace(three, senses, factory_, nullptr), {}, faces[3]},
      {"vertex", CreateBodyMonoVertex(vertex, factory_, nullptr, 0), {1, 0, 0, 0}, vertex},
      {"copy of a vertex", CreateBodyMonoVertex(vertex, factory_, nullptr, 1), {1, 0, 0, 0}, nullptr},
      {"edge", CreateBodyMonoWireMonoEdge(edges[1], factory_, nullptr, 0), {2, 1, 0, 0}, edges[1]},
      {"all edges", CreateBodyFromEdges(factory_, edges), {8, 12, 0, 0}, edges[12]},
      {"copy of a face", CreateBodyMonoShellMonoFace(faces[1], factory_, nullptr, 1), {4, 4, 1, 0}, nullptr},
      {"copy of an edge", CreateBodyMonoWireMonoEdge(edges[1], factory_, nullptr, 1), {2, 1, 0, 0}, nullptr},
  };
  for (const auto& made : cases) {
    SCOPED_TRACE(made.name);
    ASSERT_NE(made.body, nullptr);
    Keep(made.body);
    VyrListPtrVyrCell cells, common;
    made.body->GetAllCells(cells);
    VyrListPtrVyrCell originals;
    box->GetAllCells(originals);
    cells.Intersection(originals, common);
    EXPECT_EQ(common.Size(), made.shared ? cells.Size() : 0);
    EXPECT_TRUE(!made.shared || made.shared->IsIn(made.body));
    if (made.counts.empty()) continue;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(made.body->GetNbCells(i), made.counts[i]);
  }
  short sense = 0;
  // Rows are picked by their place in the table, here and for cases[6] below, so a new row put
  // before them would shift both.
  VyrShell* const two = ShellOf(cases[2].body);
  EXPECT_EQ(two->GetNbCells(), 2);
  EXPECT_EQ(two->GetPosition(faces[3], &sense), 2);
  EXPECT_EQ(sense, -1);
  // Fewer senses than faces, or no shell at all, gives null and throws nothing.
  EXPECT_EQ(CreateBodyMonoShellMultiFace(three, tooFew, factory_, nullptr), nullptr);
  EXPECT_EQ(CreateBodyMonoShell(nullptr, factory_, nullptr), nullptr);

  VyrBody* const wires = cases[6].body;
  VyrListPtrVyrEdge again{edges[1], edges[2]};
  {
    // The block sets the end of the ribbon's life. While it lives the body has 14 domains, which
    // fits one for each of the 12 edges and two for the edges added again; its end takes 12 away
    // and leaves 2.
    VyrRibTopOp ribbon(nullptr, nullptr, wires);
    AddEdgesInsideBody(wires, again, &ribbon);
    EXPECT_EQ(wires->GetNbDomains(), 14);
  }
  EXPECT_EQ(wires->GetNbDomains(), 2) << "what the ribbon was not told to keep goes with it";
}

// A quarter of a cylinder, radius 5 and height 8, gets a face on either side, both in one body.
// The sides of the border must be the very edges of the face, and the loop must run through them
// without a gap whichever way the face looks.
TEST_F(BodiesFromCells, BordersRunRoundTheParameterRectangle) {
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrShell* const shell = body->CreateShell();
  body->AddDomain(shell);
  VyrSurface* const cylinder = factory_->CreateCylinder(VyrMathAxis(), 5, 0, VyrPI / 2, 0, 8);
  for (short side : {1, -1}) {
    SCOPED_TRACE(side);
    VyrFace* const face = body->CreateFace(cylinder, side);
    VyrFaceRectangle border;
    CreateBorder(body, level_, face, border);
    shell->AddCell(face);
    // Four vertices mean that neighbouring sides share their corners; sides with ends of their own
    // would give eight.
    EXPECT_EQ(VyrCellsOf<VyrVertex>(face).Size(), 4);
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(face);
    ASSERT_EQ(edges.Size(), 4);
    // The sides come in the order arc at height 0, line at 90 degrees, arc at height 8, line at 0
    // degrees. The middle of an arc lies at 45 degrees, where x and y are both 5 * sqrt(0.5),
    // about 3.54; the middle of a line lies at height 4.
    const VyrMathPoint middles[] = {
        {5 * std::sqrt(0.5), 5 * std::sqrt(0.5), 0}, {0, 5, 4}, {5 * std::sqrt(0.5), 5 * std::sqrt(0.5), 8}, {5, 0, 4}};
    for (int i = 0; i < 4; ++i) {
      EXPECT_NEAR(border.sides[i]->GetRepresentativePoint().DistanceTo(middles[i]), 0, 1e-9);
      EXPECT_TRUE(edges.Locate(border.sides[i]));
      EXPECT_TRUE(border.sides[i]->Check());
    }
    // The face lies to the left of its loop, seen from the tip of its normal.
    const VyrLoop* const loop = face->GetDomain(1);
    for (int i = 1; i <= 4; ++i) {
      short sense = 0;
      auto* const edge = static_cast<VyrEdge*>(loop->GetCell(i, &sense));
      // With sense -1 the edge is run backwards, so the loop leaves it at its start vertex. This
      // has to be read before the next GetCell, which overwrites sense.
      VyrVertex* const end = sense == 1 ? edge->GetEndVertex() : edge->GetStartVertex();
      // i % 4 + 1 gives 2, 3, 4 and then 1, so the last edge has to lead back to the first.
      auto* const next = static_cast<VyrEdge*>(loop->GetCell(i % 4 + 1, &sense));
      EXPECT_EQ(end, sense == 1 ? next->GetStartVertex() : next->GetEndVertex());
    }
  }
  VyrVertex* const vertex = body->CreateVertex();
  Keep(vertex);
  EXPECT_THROW(CreateBorder(body, level_, vertex, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                            nullptr, nullptr, nullptr, false, false),
               VyrError);
}

// Two sides of a triangle form an open chain, and the third one closes it. The refused calls come
// first and work on the same loop, so the later success also shows that they left it fit for use.
TEST_F(BodiesFromCells, EdgesEnterALoopWhereTheyConnect) {
  VyrBody* const triangle = Keep(MakePolyline(*factory_, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}}, true));
  VyrBody* const other = Keep(MakePolyline(*factory_, {{20, 0, 0}, {9, 50, 0}}));
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(triangle);
  for (const short sense : {1, -1}) {
    VyrLoop* const loop = Keep(triangle->CreateLoop());
    // For sense -1 the two edges go in the other way round, 2 before 1, so that the reversed chain
    // is connected as well.
    loop->AddCell(edges[sense == 1 ? 1 : 2], sense);
    loop->AddCell(edges[sense == 1 ? 2 : 1], sense);
    // With 0 even the edge that fits is refused, and with 1 an edge that touches neither end of
    // the chain. Only the third side with 1 goes in, at position 1, and takes the sense of the
    // loop.
    EXPECT_THROW(InsertEdgeInLoop(loop, edges[3], 0, level_), VyrTopOpIntError);
    EXPECT_THROW(InsertEdgeInLoop(loop, VyrCellsOf<VyrEdge>(other)[1], 1, level_), VyrTopOpIntError);
    InsertEdgeInLoop(loop, edges[3], 1, level_);
    short found = 0;
    EXPECT_EQ(loop->GetPosition(edges[3], &found), 1);
    EXPECT_EQ(found, sense);
  }
}

// Beyond the edge of a hole lies the disc that fills it, and beyond the end of an arc the rest of
// its circle. The new cell shares the border it starts from and goes into the domain given last.
TEST_F(BodiesFromCells, ComplementsGoOnBeyondABorder) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  auto* const hole = static_cast<VyrEdge*>(face->GetDomain(2)->GetCell(1));
  VyrBody* const target = Keep(factory_->CreateBody());
  VyrShell* const shell = target->CreateShell();
  target->AddDomain(shell);
  VyrListPtrVyrCell made;
  GetComplementaryCell(sheet, level_, face, hole, made, target, shell);
  ASSERT_EQ(made.Size(), 1);
  auto* const disc = static_cast<VyrFace*>(made[1]);
  EXPECT_EQ(shell->GetPosition(disc), 1);
  EXPECT_EQ(disc->GetNbDomains(), 1);
  EXPECT_EQ(VyrCellsOf<VyrEdge>(disc).Size(), 2);
  // The disc is bounded by the edges of the hole themselves, not by copies: each one has a side in
  // both faces, and the two sides are opposite, 1 against -1.
  for (VyrEdge* edge : VyrCellsOf<VyrEdge>(disc)) EXPECT_EQ(edge->GetSideInFace(disc), -edge->GetSideInFace(face));
  VyrMathBox box;
  disc->GetBoundingBox(box);
  EXPECT_NEAR(box.GetSize().GetX(), 20, 1e-3);

  VyrBody* const arc = Keep(MakeArcs(*factory_, VyrMathAxis(), 10, 0, VyrPI / 2, 1));
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(arc)[1];
  VyrWire* const wire = target->CreateWire();
  target->AddDomain(wire);
  GetComplementaryCell(arc, level_, edge, edge->GetEndVertex(), made, target, wire);
  // The list is added to and not cleared, so the disc stays at 1 and the new edge stands at 2.
  ASSERT_EQ(made.Size(), 2);
  auto* const rest = static_cast<VyrEdge*>(made[2]);
  EXPECT_EQ(rest->GetStartVertex(), edge->GetEndVertex());
  EXPECT_NE(rest->GetEndVertex(), edge->GetStartVertex());
  EXPECT_EQ(edge->GetCurve(), rest->GetCurve());
  // Both edges lie on one curve, yet the given one keeps its quarter of the circle: 10 * pi / 2,
  // about 15.71.
  EXPECT_NEAR(edge->GetLength(), 10 * VyrPI / 2, 1e-9);
  // A vertex has no border to go beyond, so cell and border in the wrong order are an error.
  EXPECT_THROW(GetComplementaryCell(arc, level_, edge->GetEndVertex(), edge, made, target, nullptr), VyrError);
}

TEST_F(BodiesFromCells, NothingLiesBeyondWhereTheGeometryEnds) {
  VyrNurbsSurface* const surface = MakeWavySurface(*factory_, 2, 40);
  VyrListPtrVyrCell made;
  VyrBody* const target = Keep(factory_->CreateBody());
  // Picks a border of the cell, one dimension lower, by its number. The calls share one list and
  // one target, so the counts at the end cover them together.
  const auto goOn = [&](VyrBody* body, VyrCell* cell, int border) {
    VyrListPtrVyrCell borders;
    cell->GetAllCells(borders, cell->GetDimension() - 1);
    GetComplementaryCell(body, level_, cell, borders[border], made, target, nullptr);
  };
  VyrBody* const whole = Keep(MakeSurfaceBody(*factory_, surface));
  goOn(whole, VyrCellsOf<VyrFace>(whole)[1], 1);
  VyrBody* const halves = Keep(MakeSurfaceBody(*factory_, surface, 2));
  // The first face covers only half of the surface here, and this call throws where the one for
  // the whole surface just returned.
  EXPECT_THROW(goOn(halves, VyrCellsOf<VyrFace>(halves)[1], 1), VyrError);
  // The edge spans the whole curve, from parameter 0 to 5, so neither of its ends has anything
  // beyond it.
  VyrBody* const wire =
      Keep(MakeWireBody(*factory_, {factory_->CreateNurbsCurve(1, {0, 5}, {2, 2}, {{0, 0, 0}, {5, 0, 0}})}));
  for (const int end : {1, 2}) goOn(wire, VyrCellsOf<VyrEdge>(wire)[1], end);
  EXPECT_EQ(made.Size(), 0);
  EXPECT_EQ(target->GetNbCells(0) + target->GetNbCells(1) + target->GetNbCells(2), 0);
}

TEST_F(BodiesFromCells, UnmergedCellsAreNoLongerShared) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  auto* const joint = CellAt<VyrEdge>(bend, {10, 4, 0});
  VyrListPtrVyrDomain loops;
  VyrListPtrVyrCell faces, edges;
  // This edge bounds a single face, so there is nothing to divide and the lists stay empty.
  UnMergeEdge(level_, bend, CellAt<VyrEdge>(bend, {0, 4, 0}), &loops, &faces, &edges);
  EXPECT_EQ(edges.Size(), 0);
  UnMergeEdge(level_, bend, joint, &loops, &faces, &edges);
  ASSERT_EQ(edges.Size(), 2);
  EXPECT_EQ(loops.Size(), 2);
  // Four faces of four edges with three joints have 16 - 3 = 13 edges; dividing one joint makes
  // 14. The vertices stay at 10, because both new edges still end in the old ones.
  EXPECT_EQ(bend->GetNbCells(1), 14);
  EXPECT_EQ(bend->GetNbCells(0), 10);
  for (int i = 1; i <= 2; ++i) {
    auto* const edge = static_cast<VyrEdge*>(edges[i]);
    EXPECT_EQ(edge->GetNbBoundedCells(bend), 1);
    // The lists run in parallel: edges[i] is the one that went to faces[i].
    EXPECT_NE(edge->GetSideInFace(static_cast<VyrFace*>(faces[i])), 0);
    EXPECT_NEAR(edge->GetLength(), 8, 1e-9);
  }
  // Now the two parts touch in the ends of the joint alone.
  UnMergeVertex(level_, bend, CellAt<VyrVertex>(bend, {10, 0, 0}));
  VyrListPtrVyrCell vertices;
  auto* const other = CellAt<VyrVertex>(bend, {10, 8, 0});
  UnMergeVertex2(level_, bend, other, &vertices);
  EXPECT_EQ(vertices.Size(), 2);
  // Each of the two ends of the joint became two vertices: 10 + 1 + 1 = 12.
  EXPECT_EQ(bend->GetNbCells(0), 12);
  VyrListPtrVyrCell all;
  bend->GetAllCells(all, 2);
  VyrListPtrVyrCell ordered;
  VyrRawCollint sizes;
  EXPECT_EQ(bend->GroupConnectedCells(all, ordered, sizes), 2);

  // A single fan stays as it is.
  auto* const corner = CellAt<VyrVertex>(bend, VyrMathO);
  UnMergeVertex2(level_, bend, corner, nullptr);
  EXPECT_TRUE(corner->IsIn(bend));
  EXPECT_FALSE(corner->IsDeleted());
  // The two functions differ here: UnMergeVertex2 leaves a vertex with nothing to divide as it is,
  // UnMergeVertex throws.
  EXPECT_THROW(UnMergeVertex(level_, bend, corner), VyrError);
  // So does a wire.
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {5, 5, 0}}));
  UnMergeVertex2(level_, wire, CellAt<VyrVertex>(wire, {5, 0, 0}), nullptr);
  EXPECT_EQ(wire->GetNbCells(0), 3);
}

// The two shells hold neighbouring faces and share the joint, so the body starts with 4 + 4 - 1 =
// 7 edges and 8 - 2 = 6 vertices. Separated, each shell has its own four of both, which makes 8
// and 8.
TEST_F(BodiesFromCells, SeparatedShellsShareNothing) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bend);
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrShell* shells[2];
  for (int i = 0; i < 2; ++i) {
    body->AddDomain(shells[i] = body->CreateShell());
    shells[i]->AddCell(faces[i + 1]);
  }
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrShell* separated = shells[1];
  // The last argument goes in as the shell to separate and comes back as the one that replaced it.
  // The old shell leaves the body, so there are still two domains.
  SeparateShells(body, shells[0], journal.get(), level_, separated);
  EXPECT_NE(separated, shells[1]);
  EXPECT_EQ(body->GetNbDomains(), 2);
  EXPECT_TRUE(separated->IsIn(body));
  EXPECT_EQ(body->GetNbCells(1), 8);
  EXPECT_EQ(body->GetNbCells(0), 8);
  VyrShell* const again = separated;
  // With nothing left to share, a second call changes nothing and hands back the same shell.
  SeparateShells(body, shells[0], journal.get(), level_, separated);
  EXPECT_EQ(separated, again);
}
