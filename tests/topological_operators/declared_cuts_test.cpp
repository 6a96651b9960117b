/*
 * Lays edges, vertices or wires over a small body, has it declared which cells they cut, and
 * checks what the split makes of that. An edge used as a cutter is built in a work body of its
 * own, bounded with BoundEdge, and declared before the shell is disconnected, because the
 * disconnecting step acts on what was declared earlier. The first test lets SplitEdge do the
 * declaring, and the last one goes through whole wires. The operators constructed directly share
 * data_, and outcomes are judged by cutting status, counts of cells, area and FindFaults.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrMacroPoint.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopSplitShellByWires.h"

// What is declared to cut cuts, until it is taken back.

class DeclaredCuts : public CellsTest {};

// SetCutting is not called here: the status 2 read back at the border was recorded by SplitEdge,
// and UnsetCutting has to bring the entry for this face, border and vertex back to 0.
TEST_F(DeclaredCuts, AreTakenBackForAFaceAsForAll) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrBody* const work = Keep(factory_->CreateBody());
  // The line runs from (2, 5) to (15, 5) on a sheet that ends at x = 10, so it leaves through the
  // border at (10, 5, 0) and falls into two pieces.
  VyrEdge* const track = work->CreateEdge(
      factory_->CreateSimCurve(factory_->CreatePLine(face->GetSurface(), VyrSurParam(2, 5), VyrSurParam(15, 5))));
  const VyrCrvLimits limits = track->GetCurve()->GetLimits();
  BoundEdge(work, track, limits.GetLow(), limits.GetHigh());
  VyrTopologicalOperator cutter(factory_, &data_, work);
  int count = 0;
  VyrEdge** const pieces = cutter.SplitEdge(track, face, count, nullptr);
  ASSERT_EQ(count, 2);
  // The pieces come in order along the track, so the end of the first one is the vertex on the
  // border, under which the status is looked up.
  VyrVertex* const end = pieces[0]->GetEndVertex();
  VyrEdge* const border = CellAt<VyrEdge>(sheet, {10, 5, 0});
  EXPECT_EQ(cutter.RetrieveCuttingStatus(face, border, 2, end), 2);
  cutter.UnsetCutting(face, border, 2, end);
  EXPECT_EQ(cutter.RetrieveCuttingStatus(face, border, 2, end), 0);
  // The pieces are reached through the array, so they are destroyed before it is released. The
  // array itself goes back through std::free, not delete[].
  for (VyrEdge* const edge : {pieces[0], pieces[1], track}) cutter.DestroyEdge(edge);
  std::free(pieces);
}

// The edge runs along the middle half of an inner edge, or from one of its ends.
TEST_F(DeclaredCuts, AnEdgeAlongABorderCutsThereWithItsEnds) {
  // The first two numbers are fractions of the border's length. From 0.25 to 0.75 both ends fall
  // inside and leave 3 pieces, from 0 to 0.75 one end is a corner already and leaves 2, and the
  // full length leaves the border whole.
  for (const auto& [from, to, pieces] : {std::tuple(0.25, 0.75, 3), {0.0, 0.75, 2}, {0.0, 1.0, 1}}) {
    VyrBody* const bend = Keep(MakeBend(*factory_));
    VyrEdge* const border = CellAt<VyrEdge>(bend, {10, 4, 0});
    VyrBody* const work = Keep(factory_->CreateBody());
    VyrCrvParam start, end, low, high;
    border->GetEndParams(start, end);
    low.SetParam(from, start, end);
    high.SetParam(to, start, end);
    // The border's end parameters may run downwards, and BoundEdge is given the lower one first.
    if (high < low) std::swap(low, high);
    VyrEdge* const track = work->CreateEdge(border->GetCurve());
    BoundEdge(work, track, low, high);
    VyrPointOnEdgeCurve* points[2];
    track->GetEndPoints(points[0], points[1]);
    // The operator is a temporary, gone before the cut is made below, so what SetCutting declares
    // has to outlast it.
    VyrTopologicalOperator(factory_, &data_, work)
        .SetCutting(ShellOf(bend), nullptr, border, 2, track, border, border, points[0], points[1]);
    VyrWire* const wire = work->CreateWire();
    wire->AddCell(track);
    work->AddDomain(wire);
    const CutCopy cut(bend, work);
    EXPECT_EQ(FindFaults(cut.GetBody()), "");
    // The border's pieces replace it, so the count grows by one less than their number: 3 pieces
    // add 2 edges.
    EXPECT_EQ(cut.GetBody()->GetNbCells(1), bend->GetNbCells(1) + pieces - 1);
  }
}

// Until it is cleaned, the edge parts the shell.
TEST_F(DeclaredCuts, ACleanedEdgeIsNoBarrier) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrEdge* const border = CellAt<VyrEdge>(bend, {10, 4, 0});
  VyrBody* const work = Keep(factory_->CreateBody());
  VyrEdge* const track = work->CreateEdge(border->GetCurve());
  // Taking the limits of the border itself makes the track cover it from end to end, so that no
  // gap is left through which the walk below could get past.
  const VyrCrvLimits limits = border->GetLimits();
  BoundEdge(work, track, limits.GetLow(), limits.GetHigh());
  VyrPointOnEdgeCurve* points[2];
  track->GetEndPoints(points[0], points[1]);
  VyrTopologicalOperator op(factory_, &data_, bend);
  VyrShell* const shell = ShellOf(bend);
  op.SetCutting(shell, nullptr, border, 2, track, border, border, points[0], points[1]);
  op.DisconnectShell(shell);
  // Walks from the first face to whatever can be reached without passing a disconnector. The count
  // alone matters, so the returned array is freed at once.
  const auto countReached = [&] {
    int count = 0;
    std::free(op.PropagatePositionVsDisconnector(static_cast<VyrFace*>(shell->GetCell(1)), count, shell));
    return count;
  };
  // While the track still stands as a disconnector, the walk does not leave the first face. Once
  // its information is cleaned away, the same walk gets to 4 faces, without another call of
  // DisconnectShell.
  EXPECT_EQ(countReached(), 1);
  op.CleanDisconnectInfo(track, 1, 1);
  EXPECT_EQ(countReached(), 4);
}

// The border belongs to a frozen body, too, and the edge comes with a curve of its own.
TEST_F(DeclaredCuts, AnEdgeAlongASharedBorderCutsOneBodyOnly) {
  for (const auto& [start, end, pieces] : {std::tuple(0.0, 8.0, 1), {2.0, 5.0, 3}}) {
    VyrBody* const bend = Keep(MakeBend(*factory_));
    const int edges = bend->GetNbCells(1);
    bend->Freeze();
    VyrEdge* const border = CellAt<VyrEdge>(bend, {10, 4, 0});
    VyrSurface* const floor = CellAt<VyrFace>(bend, {5, 4, 0})->GetSurface();
    VyrBody* const work = Keep(factory_->CreateBody());
    // The shell in work takes the bend's own faces, not copies, so both bodies hold the same
    // border. The cut must show in work while the frozen bend keeps its count of edges.
    VyrShell* const shell = work->CreateShell();
    for (VyrFace* const face : VyrCellsOf<VyrFace>(bend)) shell->AddCell(face);
    work->AddDomain(shell);
    VyrSurParam from, to;
    floor->GetParam({10, start, 0}, from);
    floor->GetParam({10, end, 0}, to);
    // A line on the floor's surface gives the track a curve that is not the border's, although
    // both lie in the same place.
    VyrEdge* const track = work->CreateEdge(factory_->CreateSimCurve(factory_->CreatePLine(floor, from, to)));
    const VyrCrvLimits limits = track->GetCurve()->GetLimits();
    BoundEdge(work, track, limits.GetLow(), limits.GetHigh());
    VyrTopologicalOperator cutter(factory_, &data_, work);
    // Both ends of the track are set on the border here, and SetCutting below gets null for its
    // two points, unlike in the tests above.
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(track)) {
      cutter.SplitVertex(work, border, vertex, vertex->GetPoint());
    }
    if (pieces == 1) {
      // The track runs from y = 0 to y = 8. A border that starts above y = 4 starts at the far end
      // and runs against it, which the flag tells MergeEdges.
      cutter.MergeEdges(track, border, border->GetStartVertex()->GetMathPoint().GetY() > 4);
      EXPECT_TRUE(track->GetCurve()->IsContaining(border->GetCurve()));
    }
    cutter.SetCutting(shell, nullptr, border, 2, track, border, border, nullptr, nullptr);
    cutter.DisconnectShell(shell);
    EXPECT_EQ(FindFaults(work), "");
    EXPECT_EQ(work->GetNbCells(1), edges + pieces - 1);
    EXPECT_EQ(bend->GetNbCells(1), edges);
  }
}

// A vertex takes the place of a corner and cuts an edge right beside it.
TEST_F(DeclaredCuts, WhatShrinksToACornerIsNoNewEdge) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrEdge* const border = CellAt<VyrEdge>(sheet, {5, 0, 0});
  VyrEdgeCurve* const curve = border->GetCurve();
  VyrCrvParam at;
  // The point lies 0.002 from the corner at the origin, so cutting the border there would leave a
  // piece only that long.
  ASSERT_TRUE(curve->GetParam({0.002, 0, 0}, at));
  VyrPointOnEdgeCurve* const point = factory_->CreatePointOnEdgeCurve(curve, curve, at);
  VyrVertex* const vertex = sheet->CreateVertex(factory_->CreateMacroPoint({point}));
  VyrTopologicalOperator op(factory_, &data_, sheet);
  op.SetCutting(nullptr, border, 2, vertex, point);
  // The same vertex is declared twice: first as cutting the border, then as standing in for the
  // corner. Together they shrink the short piece to nothing, so the sheet keeps 4 edges where the
  // first declaration alone would lead to 5.
  op.SetCutting(nullptr, CellAt<VyrVertex>(sheet, VyrMathO), vertex);
  int count = 0;
  VyrListPtrVyrEdge edges;
  std::free(op.DisconnectFace(VyrCellsOf<VyrFace>(sheet)[1], count, sheet, nullptr, 1, &edges));
  EXPECT_EQ(sheet->GetNbCells(1), 4);
  ASSERT_EQ(edges.Size(), 1);
  EXPECT_TRUE(edges[1]->IsIn(sheet));
}

// Wires that reach the border only by way of each other.
TEST_F(DeclaredCuts, WiresPartAShellTogether) {
  const std::vector<VyrMathPoint> across{{5, 0, 0}, {5, 10, 0}}, fromLeft{{0, 5, 0}, {5, 5, 0}},
      hook{{0, 3, 0}, {3, 3, 0}}, end{{3, 3, 0}, {3, 0, 0}}, over{{2, 3, 0}, {3, 3, 0}, {3, 0, 0}};
  // The counts follow from what the wires enclose together. Hook and end cut off a 3 by 3 corner
  // that neither cuts alone. The wire that crosses itself closes a loop at (3, 5), and its tail
  // down to (3, 2) parts nothing. Three lines through (5, 5) make 6 sectors.
  const struct {
    const char* name;
    std::vector<std::vector<VyrMathPoint>> wires;
    int faces;
  } cases[] = {{"one ends on the other", {across, fromLeft}, 3},
               {"the same the other way round", {fromLeft, across}, 3},
               {"one goes on where the other ends", {hook, end}, 2},
               {"they overlap", {hook, over}, 2},
               {"they cross", {across, {{0, 5, 0}, {10, 5, 0}}}, 4},
               {"three cross in one place", {across, {{0, 5, 0}, {10, 5, 0}}, {{0, 0, 0}, {10, 10, 0}}}, 6},
               {"one crosses itself", {{{0, 5, 0}, {5, 5, 0}, {5, 8, 0}, {3, 8, 0}, {3, 2, 0}}}, 2},
               {"one ends on itself", {{{2, 5, 0}, {5, 5, 0}, {5, 8, 0}, {3, 8, 0}, {3, 5, 0}}}, 2},
               {"they part nothing", {hook, {{5, 5, 0}, {5, 10, 0}}}, 1}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
    VyrListPtrVyrBody wires;
    VyrBody* const laid = Keep(factory_->CreateBody());
    for (const auto& points : it.wires) {
      wires.Append(Keep(MakePolyline(*factory_, points)));
      // All wires are laid into the one body laid, so each later one meets those before it. The
      // list counts from 1, so wires[wires.Size()] is the wire just appended.
      VyrTopLayDownWiresOnShell lay(factory_, &data_, laid, wires[wires.Size()], sheet);
      lay.Run();
    }
    EXPECT_EQ(VyrTopBooleanOperator(factory_, &data_).BodyDisconnectable(sheet, laid), it.faces > 1);
    // The split gets the wires as they were made, not the laid ones, so it must arrive at the
    // answer of BodyDisconnectable by its own way.
    const std::unique_ptr<VyrTopSplitShellByWires> split(VyrCreateSplitShellByWires(factory_, nullptr, &wires, sheet));
    split->Run();
    VyrBody* const result = Keep(split->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->GetNbCells(2), it.faces);
    EXPECT_NEAR(MeasureArea(result), 100, 1e-6);
  }
}
