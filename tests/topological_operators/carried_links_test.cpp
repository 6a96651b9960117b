/*
 * Tests the links that say on which cell a vertex lies, and the curves an edge gets on a face. The
 * first test splits an edge under three such vertices and joins it again, and the links must
 * follow both times. The second lays short edges on a cylinder where its angle starts anew.
 */
#include "FactoryGuard.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrContactNodes.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimplifyOperator.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
class CarriedLinks : public FactoryTest {
protected:
  // A vertex that lies on the edge at a distance from its start.
  VyrVertex* PutOn(VyrEdge* edge, double along) {
    VyrEdgeCurve* curve = edge->GetCurve();
    // The parameter counts from the low limit of the curve, which on a line of CreateLine is the
    // distance.
    const VyrCrvParam at(curve->GetLimits().GetLow().GetParam() + along, curve);
    VyrLyingLink link;
    link.place = factory_->CreatePointOnEdgeCurve(curve, curve, at);
    VyrBody* body = Keep(MakePointBody(*factory_, curve->EvalPoint(at)));
    VyrListPtrVyrCell vertices;
    body->GetAllCells(vertices, 0);
    link.support = edge;
    // The link is kept by the vertex and names the edge as its support; the edge is not told here.
    vertices[1]->GetLyingLinks().Add(link);
    return static_cast<VyrVertex*>(vertices[1]);
  }
  static VyrListPtrVyrCell GetCarriers(VyrCell* cell) {
    VyrListPtrVyrCell carriers;
    // Links count from one, and the null after the last ends the loop.
    for (int i = 1; const VyrLyingLink* link = cell->GetLyingLinks().GetLink(i); ++i) carriers.Append(link->support);
    return carriers;
  }
};
}  // namespace

TEST_F(CarriedLinks, GoToThePieceAndBackToTheWhole) {
  VyrBody* body = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrListPtrVyrCell edges;
  body->GetAllCells(edges, 1);
  auto* edge = static_cast<VyrEdge*>(edges[1]);
  // The split comes at 5, so one vertex lies on each piece and one exactly on the cut.
  VyrVertex *near = PutOn(edge, 2), *middle = PutOn(edge, 5), *far = PutOn(edge, 8);

  VyrTopologicalOperator op(factory_, nullptr, body);
  int count = 0;
  VyrEdge** pieces =
      op.SplitEdge(edge, VyrCrvParam(edge->GetLimits().GetLow().GetParam() + 5, edge->GetCurve()), count);
  ASSERT_EQ(count, 2);
  EXPECT_EQ(GetCarriers(near), VyrListPtrVyrCell{pieces[0]});
  EXPECT_EQ(GetCarriers(far), VyrListPtrVyrCell{pieces[1]});
  EXPECT_EQ(GetCarriers(middle), VyrListPtrVyrCell{pieces[0]->GetEndVertex()})
      << "the nearest carrier is the new vertex";

  VyrCellHashTable cells;
  // The vertex of the cut is the cell to be simplified away. It is read from the pieces before
  // their array is freed; the edges themselves stay in the body.
  cells.Insert(pieces[0]->GetEndVertex());
  std::free(pieces);
  VyrSimplifyOperator simplify(factory_, nullptr, body);
  simplify.SimplifyByCells(cells);
  EXPECT_EQ(simplify.Run(), 0);
  edges.RemoveAll();
  body->GetAllCells(edges, 1);
  ASSERT_EQ(edges.Size(), 1);
  EXPECT_EQ(GetCarriers(near), edges);
  EXPECT_EQ(GetCarriers(far), edges);
}

// The end on the seam has two parameters there, of which one is a whole turn away from the rest of the edge.
TEST_F(CarriedLinks, StraightEdgesAreLaidUpToTheSeamOfASurface) {
  const VyrMathAxis axis(VyrMathO, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  VyrBody* const tube = Keep(MakeSurfaceBody(*factory_, Keep(factory_->CreateCylinder(axis, 2, 0, Vyr2PI, 0, 5)), 2));
  // One edge comes to the seam from above angle 0, the other from below 2 pi. Both end at (2, 0,
  // 1), where the right parameter is 0 for the first and 2 pi for the second.
  for (const double angle : {0.01, -0.01}) {
    SCOPED_TRACE(angle);
    VyrBody* const line = Keep(MakePolyline(*factory_, {{2 * std::cos(angle), 2 * std::sin(angle), 1}, {2, 0, 1}}));
    VyrEdge* const edge = VyrCellsOf<VyrEdge>(line)[1];
    VyrLayOnFaces({edge}, {VyrCellsOf<VyrFace>(tube)[1]});
    EXPECT_EQ(edge->GetCurve()->GetNbCurves(), 2);
    // The chord leaves the cylinder by about 2 * (1 - cos 0.005) = 0.000025, well below the limit;
    // an end placed a whole turn away would go far beyond it.
    EXPECT_LT(edge->GetCurve()->GetGap(), 1e-3);
  }
}
