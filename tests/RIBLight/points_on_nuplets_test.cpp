// Places at which the tracks of a nuplet are cut, before they become nuplets.
#include "NupletSplits.h"
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnNuplet.h"

namespace {

// Checks three steps on the cut points of tracks: merging two points on nuplets, thinning out
// closed pieces and sorting vertices. The fixture adds nothing to PlaneRibTest, whose SetSupports
// has to run first where a test needs a face or a nuplet.
class PointsOnNuplets : public PlaneRibTest {};

}  // namespace

TEST_F(PointsOnNuplets, MergeWithoutLosingWhatEitherHas) {
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {5, 0, 0}, {0, 5, 0}))});
  const VyrListPtrVyrVertex vertices = VyrCellsOf<VyrVertex>(GetFace(1));
  VyrArrayOfPointOnSupport array(3, 3);
  array.SetNbRows(3);
  VyrPointOnNuplet narrow(2, &array, 0, nullptr), wide(3, &array, 1, nullptr), other(3, &array, 2, nullptr);
  narrow.SetVertex(1, vertices[1]);
  wide.SetVertex(1, vertices[2]);
  wide.SetVertex(2, vertices[3]);
  wide.SetVertex(3, vertices[4]);
  // Position 1 is filled on both sides and keeps the vertex of narrow. Positions 2 and 3 are free
  // there and come from wide, so the number of supports rises from 2 to 3.
  narrow.MergeWith(wide);
  EXPECT_EQ(narrow.GetNumberOfSupports(), 3);
  EXPECT_EQ(narrow.GetVertex(1), vertices[1]);
  EXPECT_EQ(narrow.GetVertex(2), vertices[3]);
  EXPECT_EQ(narrow.GetVertex(3), vertices[4]);
  other.MergeWith(narrow);
  EXPECT_EQ(other.GetVertex(1), vertices[1]);
}

TEST_F(PointsOnNuplets, ClosedPiecesGoUntilOneIsLeft) {
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {5, 0, 0}, {0, 5, 0}))});
  const auto nuplet = CreateNuplet(nullptr);
  VyrTrackPieces pieces;
  for (const double radius : {1., 2.}) {
    VyrEdgeCurve* const curve = factory_->CreateEdgeCurve({factory_->CreateCircle(VyrMathPlane(), radius)});
    VyrEdge* const edge = body_->CreateEdge(curve);
    const VyrCrvLimits limits = curve->GetLimits();
    VyrPointOnEdgeCurve* const start = factory_->CreatePointOnEdgeCurve(curve, curve, limits.GetLow());
    VyrPointOnEdgeCurve* const end = factory_->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh());
    // One macro point joins both ends of the curve, so the edge starts and ends at the same vertex
    // and is closed.
    VyrVertex* const vertex = body_->CreateVertex(factory_->CreateMacroPoint({start, end}));
    edge->SetVertex(vertex, 1, start);
    edge->SetVertex(vertex, -1, end);
    pieces.push_back({edge, 1, nullptr});
  }
  EXPECT_TRUE(ManageMixedSolutions(*nuplet, pieces));
  ASSERT_EQ(pieces.size(), 1u);
  VyrEdge* const last = Keep(pieces[0].edge);
  // Of the circles with radius 1 and 2, the larger stays: its length is 2 * 2 pi, against 2 pi for
  // the other.
  EXPECT_NEAR(last->GetLength(), 2 * Vyr2PI, 1e-6);
  EXPECT_TRUE(ManageMixedSolutions(*nuplet, pieces)) << "one outside the face stays";
  pieces[0].side = -1;
  EXPECT_FALSE(ManageMixedSolutions(*nuplet, pieces)) << "one inside lies in no gap";
}

TEST_F(PointsOnNuplets, VerticesAreSortedByNupletOrPlace) {
  VyrVertexOnNuplet first{1, 0.5}, second{2, 0.2}, third{3, 0.9};
  VyrListPtr<VyrVertexOnNuplet> vertices{&third, &first, &second};
  // The list starts as third, first, second, which fits neither order. By number it becomes 1, 2,
  // 3; by parameter 0.2, 0.5, 0.9, which swaps the first two.
  vertices.QuickSort(CompareNupletNumberInList);
  EXPECT_EQ(vertices, (VyrListPtr<VyrVertexOnNuplet>{&first, &second, &third}));
  vertices.QuickSort(CompareVertexParamValueInList);
  EXPECT_EQ(vertices, (VyrListPtr<VyrVertexOnNuplet>{&second, &first, &third}));
}
