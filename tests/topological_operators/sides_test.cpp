/*
 * Checks which side of a cut the pieces of shells, wires and tracks on a surface lie on. A cut is
 * first found by laying a wire down on a shell or by intersecting wires; then a copy or the work
 * itself is split along it, and the side of each piece is read. For curves, -1 means left of the
 * other one in its direction, 1 right of it and 0 on it. Where a sheet cuts a wire, -1 is the side
 * its normal points to.
 */
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrSimCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopLayDownWiresOnShell.h"

// On which side of what has cut them pieces lie.

namespace {
class Sides : public CellsTest {
protected:
  VyrBody* LayDown(VyrBody* wire, VyrBody* shell) {
    VyrTopLayDownWiresOnShell lay(factory_, &data_, nullptr, wire, shell);
    lay.Run();
    return Keep(lay.GetResult());
  }
  // The edge lies on a straight line in the parameters of the surface and gets a wire of its own
  // in the body. It has to be bounded at the limits of its curve before it goes into the wire.
  VyrEdge* MakeTrack(VyrBody* body, VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to) {
    VyrEdge* const edge = body->CreateEdge(factory_->CreateSimCurve(factory_->CreatePLine(surface, from, to)));
    const VyrCrvLimits limits = edge->GetCurve()->GetLimits();
    BoundEdge(body, edge, limits.GetLow(), limits.GetHigh());
    VyrWire* const wire = body->CreateWire();
    wire->AddCell(edge);
    body->AddDomain(wire);
    return edge;
  }
  // The sides of the pieces of a copy of the wire, one for each cut.
  std::vector<int> CutWire(VyrBody* body, VyrBody* cutting) {
    // The wire is cut in this copy, so the body passed in keeps its edge whole. The cutting is
    // switched to 0 before the copy is made and to 1 before the copy is cut.
    VyrBody* const copy = Keep(factory_->CreateBody());
    VyrTopCutting::ActivateCutting(cutting, body, 0);
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, &data_));
    duplicator->TransferTouch(1);
    duplicator->Run();
    VyrTopCutting::ActivateCutting(cutting, body, 1);
    VyrTopologicalOperator cutter(factory_, &data_, copy);
    auto* const wire = static_cast<VyrWire*>(copy->GetDomain(1));
    cutter.DisconnectWire(wire);
    std::vector<int> sides;
    VyrListPtrVyrEdge done;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
      // One call settles a whole piece and adds its edges to the list, so later edges of that
      // piece are skipped and the result has one entry for each piece, not for each edge.
      if (done.Locate(edge)) continue;
      short side = 0, flag = 0;
      cutter.PropagatePositionVsDisconnector(wire, edge, true, true, done, side, flag);
      sides.push_back(side);
    }
    // Comes last, since the sides above are read from what the disconnection has left.
    cutter.CleanDisconnectInfo(wire);
    return sides;
  }
};
}  // namespace

TEST_F(Sides, APieceOfAShellIsLeftOrRightOfAWire) {
  const std::vector<VyrMathPoint> line{{4, 0, 0}, {4, 10, 0}}, back{{4, 10, 0}, {4, 0, 0}},
      ring{{0, 0, 4}, {10, 0, 4}, {10, 10, 4}, {0, 10, 4}};
  // The line at x = 4 runs along +y, so 4 * 10 = 40 of the sheet is on its left. Turning round
  // either the line or the sheet swaps the areas. The ring at z = 4 has the lower part of the box
  // on its left, the bottom of 100 and four strips of 40, and the upper part of 100 and four
  // strips of 60 on its right.
  const struct {
    const char* name;
    VyrBody* shell;
    VyrBody* wire;
    double left, right;
  } cases[] = {
      {"line over a sheet", MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}), MakePolyline(*factory_, line), 40,
       60},
      {"the line back", MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}), MakePolyline(*factory_, back), 60, 40},
      {"line over the sheet's back", MakeSheet(*factory_, VyrMathO, {0, 10, 0}, {10, 0, 0}),
       MakePolyline(*factory_, line), 60, 40},
      {"along an inner edge", MakeGridShell(*factory_, 2, 5), MakePolyline(*factory_, {{5, 0, 0}, {5, 10, 0}}), 50, 50},
      // The normals of a solid's shell point into its matter.
      {"ring round a box", MakeBox(*factory_, VyrMathO, 10, 10, 10), MakePolyline(*factory_, ring, true), 260, 340}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const cutting = LayDown(Keep(it.wire), Keep(it.shell));
    const CutCopy copy(it.shell, cutting, nullptr, cutting);
    EXPECT_NEAR(copy.GetArea(-1), it.left, 1e-6);
    EXPECT_NEAR(copy.GetArea(1), it.right, 1e-6);
  }
}

TEST_F(Sides, APieceOfAWireIsBesideWhatCrossesItOrOnIt) {
  const auto line = [&] { return MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}); };
  const VyrMathAxis below{{5, -5, 0}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1)};
  // The arc runs counter-clockwise and touches the line from below at (5, 0, 0), so both pieces
  // are outside it, on its right. The stretch from x = 4 to 6 lies on the other wire, whichever of
  // the two is cut, while the outer pieces change sign when the wires swap roles.
  const struct {
    const char* name;
    VyrBody* wire;
    VyrBody* other;
    std::vector<int> sides;
  } cases[] = {
      {"crossed", line(), MakePolyline(*factory_, {{4, -5, 0}, {4, 5, 0}}), {-1, 1}},
      {"common stretch between corners",
       line(),
       MakePolyline(*factory_, {{4, -5, 0}, {4, 0, 0}, {6, 0, 0}, {6, 5, 0}}),
       {-1, 0, 1}},
      {"the same seen from the other",
       MakePolyline(*factory_, {{4, -5, 0}, {4, 0, 0}, {6, 0, 0}, {6, 5, 0}}),
       line(),
       {1, 0, -1}},
      {"touched by an arc", line(), MakeArcs(*factory_, below, 5, 0, VyrPI), {1, 1}},
      {"passes a sheet", line(), MakeSheet(*factory_, {4, -5, -5}, {0, 10, 0}, {0, 0, 10}), {1, -1}},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    Keep(it.wire), Keep(it.other);
    VyrTopBooleanOperator intersect(factory_);
    VyrBody* const cutting =
        Keep(it.other->GetDimension() == 2 ? intersect.IntersectWiresShells(it.wire, it.other, nullptr, nullptr)
                                           : intersect.IntersectWires(static_cast<VyrWire*>(it.wire->GetDomain(1)),
                                                                      static_cast<VyrWire*>(it.other->GetDomain(1)),
                                                                      it.wire, it.other, 0, 0, 1, 0));
    EXPECT_EQ(CutWire(it.wire, cutting), it.sides);
  }
}

// A part of the wire itself that goes on elsewhere, as an earlier cut leaves it.
TEST_F(Sides, APieceOfAWireIsBesideAnotherOneOnItsCurve) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrBody* const other = Keep(MakePolyline(*factory_, {{6, 0, 0}, {6, 5, 0}}));
  VyrEdge* const whole = CellsOf<VyrEdge>(wire)[1];
  // Shares the curve of the first wire from x = 0 to 6. With the edge up to (6, 5, 0) it makes a
  // wire that first runs along the one to be cut and then turns off to the left.
  VyrEdge* const part = other->CreateEdge(whole->GetCurve());
  VyrCrvParam start, end, middle;
  whole->GetEndParams(start, end);
  middle.SetParam(0.6, start, end);
  BoundEdge(other, part, start, middle);
  // The new edge has its own end vertex, which must become one with the start of the upright edge
  // before both belong to one connected wire.
  VyrTopologicalOperator(factory_, &data_, other).MergeVertices(CellsOf<VyrVertex>(other)[1], part->GetEndVertex());
  auto* const joined = static_cast<VyrWire*>(other->GetDomain(1));
  joined->AddCell(part);
  other->Completed();
  VyrTopBooleanOperator intersect(factory_);
  VyrBody* const cutting =
      Keep(intersect.IntersectWires(static_cast<VyrWire*>(wire->GetDomain(1)), joined, wire, other, 0, 0, 1, 0));
  // Up to x = 6 the piece is on the other wire; from there on it is right of the edge that goes
  // up.
  EXPECT_EQ(CutWire(wire, cutting), (std::vector<int>{0, 1}));
}

TEST_F(Sides, APieceOfAWireIsBeforeOrBehindABareVertex) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrBody* const point = Keep(MakePointBody(*factory_, {3, 0, 0}));
  VyrVertex* const vertex = VyrCellsOf<VyrVertex>(point)[1];
  // No intersection is computed here: the vertex is put on the edge directly, and its body then
  // serves as the cutting. A vertex has no left or right, so the sign tells the piece before it,
  // 1, from the one behind it, -1.
  VyrTopologicalOperator(factory_, &data_, point)
      .SplitVertex(point, VyrCellsOf<VyrEdge>(wire)[1], vertex, vertex->GetPoint()->GetPoint(1));
  EXPECT_EQ(CutWire(wire, point), (std::vector<int>{1, -1}));
}

TEST_F(Sides, APieceOfATrackKnowsItsSideOfTheOther) {
  const struct {
    const char* name;
    VyrSurParam otherFrom, otherTo, from, to;
    std::vector<int> sides;
  } cases[] = {
      {"crosses", {5, 1}, {5, 9}, {2, 5}, {8, 5}, {-1, 1}},      {"ends there", {5, 1}, {5, 9}, {2, 5}, {5, 5}, {-1}},
      {"begins there", {5, 1}, {5, 9}, {5, 5}, {8, 5}, {1}},     {"lies within", {2, 5}, {8, 5}, {3, 5}, {6, 5}, {0}},
      {"reaches over", {3, 5}, {6, 5}, {2, 5}, {6, 5}, {10, 0}}, {"the same", {2, 5}, {8, 5}, {2, 5}, {8, 5}, {0}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrFace* const face = VyrCellsOf<VyrFace>(Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})))[1];
    VyrBody* const work = Keep(factory_->CreateBody());
    VyrEdge* const other = MakeTrack(work, face->GetSurface(), it.otherFrom, it.otherTo);
    VyrEdge* const track = MakeTrack(work, face->GetSurface(), it.from, it.to);
    VyrTopologicalOperator cutter(factory_, &data_, work);
    int places = 0, count = 0;
    short* sides = nullptr;
    VyrVertex** vertices = nullptr;
    // Has to come before the split, which cuts the track at the places found here.
    cutter.IntersectCuttingEdges(face, other, track, places, &vertices, 1, 1);
    // The array of pieces is returned to the caller, as are the sides and the vertices, and each
    // is given back with free. The pieces themselves stay in the body.
    std::free(cutter.SplitCuttingEdge(face, track, count, &sides, 1));
    EXPECT_EQ(std::vector<int>(sides, sides + count), it.sides);
    std::free(sides);
    // The vertices go before the array that holds the pointers to them.
    for (int i = 0; i < places; ++i) cutter.DestroyVertex(vertices[i]);
    std::free(vertices);
  }
}

// Each pair of wires has a contact vertex of its own there.
TEST_F(Sides, WiresThatMeetInOnePlaceGetOneVertex) {
  VyrBody* const body = Keep(factory_->CreateBody());
  for (const auto& [from, to] :
       {std::pair<VyrMathPoint, VyrMathPoint>{{0, 0, 0}, {10, 0, 0}}, {{5, 0, 0}, {5, 5, 0}}, {{0, 5, 0}, {5, 0, 0}}}) {
    VyrBody* const line = MakePolyline(*factory_, {from, to});
    // The wire is handed over to the common body before the body it was made in is removed.
    body->AddDomain(line->GetDomain(1));
    factory_->Remove(line);
  }
  const auto getWire = [&](int i) { return static_cast<VyrWire*>(body->GetDomain(i)); };
  VyrTopBooleanOperator cutter(factory_, &data_, body);
  // The three pairs are intersected before any wire is cut. Each of them meets at (5, 0, 0), so
  // that place gets three contacts which have to end up as one vertex.
  for (const auto& [i, k] : {std::pair(1, 2), {1, 3}, {2, 3}}) {
    Keep(cutter.IntersectWires(getWire(i), getWire(k), body, body, 0, 0, 0, 0));
  }
  for (const int i : {1, 2, 3}) {
    cutter.DisconnectWire(getWire(i));
    cutter.CleanDisconnectInfo(getWire(i));
  }
  // Vertices of a wire count from 0. The first wire is now split in the middle, at its vertex 1;
  // the second starts there, and the third ends there.
  EXPECT_EQ(getWire(1)->GetVertex(1), getWire(2)->GetVertex(0));
  EXPECT_EQ(getWire(1)->GetVertex(1), getWire(3)->GetVertex(1));
}
