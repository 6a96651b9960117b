// Curves of edges: further p-curves, merged curves, senses and the place of an edge in a face.
#include "BodiesFromCells.h"
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CheckCutAgain.h"
#include "EdgeCurveUtilities.h"
#include "EdgeInFace.h"
#include "PatchBody.h"
#include "SplitFaceAndSort.h"
#include "TestBodies.h"
#include "VertexGaps.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMacroPoint.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrTopologicalOperator.h"

namespace {

// Adds one helper to the shared fixture, so that a test can lay a lone edge on the surface of a
// face without making it part of that face.
class EdgeCurves : public CellsTest {
protected:
  // A segment in the parameter plane of a face, as an edge of its own.
  VyrEdge* MakeEdgeOn(VyrBody* body, VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to) {
    // The segment becomes the edge's curve by way of a sim curve. That is why tests can later ask
    // the edge's curve for its p-curve on the same surface.
    VyrPLine* const line = factory_->CreatePLine(surface, from, to);
    VyrSimCurve* const curve = factory_->CreateSimCurve(line);
    const VyrCrvLimits limits = curve->GetLimits();
    // The ends are two new vertices, placed at the low and high limits of the curve. The edge
    // therefore shares no vertex with the face it lies on, even where the places agree. A test
    // that needs a shared vertex has to set it itself.
    VyrEdge* const edge = CreateEdge(
        body, curve, 1, factory_->CreatePointOnEdgeCurve(curve, curve, limits.GetLow()), body->CreateVertex(),
        factory_->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh()), body->CreateVertex(), nullptr);
    // The wire makes the edge part of a domain of the body.
    VyrWire* const wire = body->CreateWire();
    wire->AddCell(edge);
    body->AddDomain(wire);
    return edge;
  }
};

}  // namespace

TEST_F(EdgeCurves, TakeFurtherPCurves) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0})));
  VyrPLine* const along = Keep(factory_->CreatePLine(plane, {0, 0}, {10, 0}));
  VyrPLine* const beside = Keep(factory_->CreatePLine(plane, {0, 1}, {10, 1}));
  // Both ways of adding a p-curve change the curve of the edge, so each pass begins with a new
  // wire. The two p-curves and their plane serve both passes.
  for (const bool byConfusion : {false, true}) {
    SCOPED_TRACE(byConfusion);
    VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
    VyrEdge* const edge = VyrCellsOf<VyrEdge>(wire)[1];
    if (byConfusion) {
      // This segment runs 1 beside the edge, far more than the 0.01 given, so it is refused. The
      // same edge is used again in the next call, so a refused p-curve must leave the edge fit for
      // use.
      EXPECT_THROW(AddPCurveToEdge_2(level_, beside, edge, 0.01, nullptr), VyrError);
      AddPCurveToEdge_2(level_, along, edge, 0.01, nullptr);
    } else {
      // The p-curve runs from (0, 0) to (10, 0), the same way as the edge. An orientation of -1
      // contradicts that and throws, while 1 is taken.
      EXPECT_THROW(AddPCurveToEdge(factory_, edge, nullptr, along, -1, 0), VyrError);
      AddPCurveToEdge(factory_, edge, nullptr, along, 1, 0);
    }
    // The edge must hold this very p-curve, not an equal one, and its length and end must stay as
    // they were.
    EXPECT_EQ(edge->GetCurve()->GetPCurve(plane), along);
    EXPECT_TRUE(edge->Check());
    EXPECT_NEAR(edge->GetLength(), 10, 1e-9);
    EXPECT_NEAR(edge->GetEndVertex()->GetMathPoint().DistanceTo({10, 0, 0}), 0, 1e-9);
    unsigned char valid = 0;
    CheckEdgeIsValid(edge, valid);
    EXPECT_TRUE(valid);
    VyrCrvParam at;
    EXPECT_TRUE(GetParamOfVxOnGivenEC(edge->GetEndVertex(), edge->GetCurve(), at));
    EXPECT_NEAR(edge->GetCurve()->EvalPoint(at).DistanceTo({10, 0, 0}), 0, 1e-9);
    VyrCrvLimits limits;
    // The limits are asked for in terms of the added p-curve, so they can be evaluated on it
    // directly. The high one has to give the end of the edge at x = 10.
    GetLimits(edge, limits, along);
    EXPECT_NEAR(along->EvalPoint(limits.GetHigh()).DistanceTo({10, 0, 0}), 0, 1e-9);
  }
}

TEST_F(EdgeCurves, MergeWhereTheyRunTogether) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(wire)[1];
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0})));
  VyrCrvLimits limits = edge->GetLimits();
  // The first pass merges and changes the edge, so the second one tries its line against the curve
  // that is already merged. At a distance of 1 the tolerance of 0.01 rules a merge out and null
  // comes back.
  for (const double distance : {0.0, 1.0}) {
    // The line runs from x = 10 down to 0, against the edge, so the merge has to cope with
    // opposite directions.
    VyrPLine* const line = Keep(factory_->CreatePLine(plane, {10, distance}, {0, distance}));
    VyrCrvLimits own = line->GetLimits();
    short orientation = 0;
    VyrEdgeCurve* const merged =
        MergePCurveToEdgeCurve(level_, line, own, edge->GetCurve(), limits, 0.01, plane, orientation);
    EXPECT_EQ(merged != nullptr, distance == 0);
    if (!merged) continue;
    Keep(merged);
    EXPECT_TRUE(merged->IsContaining(line));
    // The orientation tells how the merged curve runs relative to the first curve of the edge's
    // present curve. It is compared before the replacement, because afterwards the edge no longer
    // has that curve.
    EXPECT_EQ(orientation, merged->GetOrientation(edge->GetCurve()->GetCurve(1)));
    // The orientation and the old curve go along so that the edge keeps its direction. It must
    // still start at the origin, although the line merged into it begins at x = 10.
    ReplaceEdgeCurve(edge, merged, orientation, edge->GetCurve()->GetCurve(1));
    EXPECT_EQ(edge->GetCurve(), merged);
    EXPECT_TRUE(edge->Check());
    EXPECT_NEAR(edge->GetStartVertex()->GetMathPoint().DistanceTo(VyrMathO), 0, 1e-9);
    EXPECT_NEAR(edge->GetLength(), 10, 1e-9);
    // The old limits belong to the replaced curve. The next pass needs those on the new one.
    limits = edge->GetLimits();
  }
}

TEST_F(EdgeCurves, HaveRelativeSenses) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 9, 0}}));
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(wire);
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edges[1]->GetEndPoints(start, end);
  VyrBody* const body = Keep(factory_->CreateBody());
  // The reversed edge has the same curve and the same two vertices, with sense -1 and its ends
  // swapped. Start and end must change places together with the sense.
  VyrEdge* const back = Keep(CreateEdge(body, edges[1]->GetCurve(), -1, end, edges[1]->GetEndVertex(), start,
                                        edges[1]->GetStartVertex(), nullptr));
  EXPECT_EQ(GetRelativeEdgeOrientation(edges[1], edges[1]), 1);
  EXPECT_EQ(GetRelativeEdgeOrientation(edges[1], back), -1);
  // The second edge lies on another line and only meets the first at (10, 0, 0). The answer for
  // such a pair is 2, so callers can't take the result for a plain sign.
  EXPECT_EQ(GetRelativeEdgeOrientation(edges[1], edges[2]), 2);
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {4, 0, 0}, {0, 3, 0}));
  // The same curve and ends as those of the first edge are refused once a face of the sheet is
  // passed as well.
  EXPECT_THROW(CreateEdge(body, edges[1]->GetCurve(), 1, start, edges[1]->GetStartVertex(), end,
                          edges[1]->GetEndVertex(), VyrCellsOf<VyrFace>(sheet)[1]),
               VyrError);
}

TEST_F(EdgeCurves, LieInsideAFaceOrOnItsBorder) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrBody* const body = Keep(factory_->CreateBody());
  // An edge is uIso when u stays the same along it. From (3, 3) to (3, 7) u stays at 3, so the
  // segment along v is the one that expects uIso.
  struct {
    const char* name;
    VyrSurParam from, to;
    bool inside, uIso, vIso;
  } const cases[] = {{"across the middle", {3, 3}, {6, 7}, true, false, false},
                     {"along u", {3, 3}, {6, 3}, true, false, true},
                     {"along v", {3, 3}, {3, 7}, true, true, false},
                     {"on a side", {0, 3}, {0, 7}, false, true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrEdge* const edge = MakeEdgeOn(body, face->GetSurface(), c.from, c.to);
    VyrTopologicalOperator op(factory_, &data_, body);
    EXPECT_EQ(IsEdgeInsideFace(level_, op, edge, face), c.inside);
    EXPECT_FALSE(IsEdgeInsideFace(nullptr, op, edge, face));  // the older form only knows fillets
    // The value 9 is neither answer, so a flag that the call leaves unset makes the test fail.
    unsigned char uIso = 9, vIso = 9;
    CheckVtxIsopar(level_, edge, face, uIso, vIso);
    EXPECT_EQ(uIso, c.uIso);
    EXPECT_EQ(vIso, c.vIso);
    EXPECT_FALSE(CheckCutAgain(level_, edge, face, 0));
  }
}

TEST_F(EdgeCurves, CrossAFaceFromSideToSide) {
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  // The points at (5, 0) and (5, 10) split two sides of the square, which gives the border a
  // vertex at each place where the crossing edge arrives.
  parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {5, 0}, {10, 0}, {10, 10}, {5, 10}, {0, 10}})});
  VyrBody* const sheet = Keep(parts.MakeShell());
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  // The geometry is the same in both passes. They differ only in whether the edge shares its end
  // vertices with the border, and that alone decides whether it counts as inside.
  for (const bool hangsOnBorder : {true, false}) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrEdge* const edge = MakeEdgeOn(body, plane, {5, 0}, {5, 10});
    for (const short side : {1, -1}) {
      VyrVertex* const own = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
      if (!hangsOnBorder) continue;
      // The point on the edge is read from the old vertex while that is still in place. Only after
      // the exchange is the old vertex free to be removed.
      edge->SetVertex(CellAt<VyrVertex>(sheet, own->GetMathPoint()), side, own->GetPointOnEdge(edge, side));
      factory_->Remove(own);
    }
    VyrTopologicalOperator op(factory_, &data_, body);
    EXPECT_EQ(IsEdgeInsideFace(level_, op, edge, face), hangsOnBorder);
  }
}

// From a corner of the face along its border, and across it.
TEST_F(EdgeCurves, LeaveABorderOrMustBeCutAgain) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrVertex* const corner = CellAt<VyrVertex>(sheet, VyrMathO);
  for (const bool isAlong : {true, false}) {
    VyrBody* const body = Keep(factory_->CreateBody());
    // The edge starts at the corner in both passes. Along the border it ends at (6, 0), and across
    // the face at (6, 6).
    VyrEdge* const edge = MakeEdgeOn(body, face->GetSurface(), {0, 0}, {6, isAlong ? 0.0 : 6.0});
    VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
    edge->GetEndPoints(start, end);
    VyrVertex* const own = edge->GetStartVertex();
    edge->SetVertex(corner, 1, start);
    factory_->Remove(own);
    EXPECT_EQ(CheckCutAgain(level_, edge, face, 0), isAlong);
    EXPECT_FALSE(CheckCutAgain(level_, edge, face, 1));  // it is not known to lie on the face
    VyrTopologicalOperator op(factory_, &data_, body);
    EXPECT_FALSE(IsEdgeInsideFace(level_, op, edge, face)) << "its other end does not reach the border";
  }
}

TEST_F(EdgeCurves, CutAFaceIntoSortedPieces) {
  // The cut at x = 4 divides the sheet of 10 by 10 into 40 and 60. It runs upwards, so the piece
  // of 40 is on its left: side 1 keeps that piece, and side -1 keeps the 60.
  struct {
    const char* name;
    int side;  // of the cutting edge, 2 when it does not count
    bool isToGo;
    std::vector<double> kept, removed, undecided;  // areas
  } const cases[] = {{"by the side of the cut", 1, false, {40}, {60}, {}},
                     {"by the other side", -1, false, {60}, {40}, {}},
                     {"a cut without a side", 2, false, {}, {}, {40, 60}},
                     {"a face that is to go", 2, true, {}, {40, 60}, {}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
    VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
    VyrEdge* const cut = MakeEdgeOn(Keep(factory_->CreateBody()), face->GetSurface(), {4, 0}, {4, 10});
    {
      // The operator lives only in this block, so it is gone before the face is split.
      VyrTopologicalOperator op(factory_, &data_, sheet);
      op.SetCutting(face, cut, cut->GetCurve()->GetPCurve(face->GetSurface()));
      for (VyrVertex* end : {cut->GetStartVertex(), cut->GetEndVertex()}) {
        const VyrMathPoint place = end->GetMathPoint();
        // The ends of the cut are at y = 0 and y = 10, and the sides of the sheet there have their
        // middles at x = 5. For the end at (4, 0) this finds the side through (5, 0).
        auto* const border = CellAt<VyrEdge>(sheet, {5, place.GetY(), 0});
        VyrEdgeCurve* const curve = border->GetCurve();
        VyrCrvParam at;
        curve->GetParam(place, at);
        // The place of the cut's end is given as a point on the border's own curve, so that the
        // border is divided at x = 4 by the vertex of the cut.
        op.SetCutting(face, border, border->GetSideInFace(face), end,
                      factory_->CreatePointOnEdgeCurve(curve, curve, at), cut);
      }
    }
    VyrListPtrVyrEdge edges{cut, nullptr};
    VyrRawCollint sides{c.side, 1};
    VyrListPtrVyrFace toGo{face};
    VyrFaceSplit split{sheet, ShellOf(sheet), 1, face};
    split.cuttingEdges = &edges;
    split.edgeSides = &sides;
    split.facesToRemove = c.isToGo ? &toGo : nullptr;
    split.forceRemoveCheck = true;
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrSortedPieces pieces;
    SplitFaceAndSort(level_, split, journal.get(), nullptr, pieces);
    // The areas are rounded to six decimals and sorted, so the vectors can be compared exactly and
    // the order of the pieces doesn't matter.
    const auto expectAreas = [](const VyrListPtrVyrFace& found, const std::vector<double>& expected) {
      std::vector<double> areas;
      for (VyrFace* piece : found) areas.push_back(std::round(MeasureArea(piece) * 1e6) / 1e6);
      std::sort(areas.begin(), areas.end());
      EXPECT_EQ(areas, expected);
    };
    expectAreas(pieces.kept, c.kept);  // the first case keeps what lies to the left of the cut
    expectAreas(pieces.removed, c.removed);
    expectAreas(pieces.undecided, c.undecided);
    // With side 2 the edge sorts nothing, so both pieces are reported as untouched, also when the
    // face itself is to go and they end up among the removed ones.
    EXPECT_EQ(pieces.untouched.Size(), c.side == 2 ? 2 : 0);
  }
}
