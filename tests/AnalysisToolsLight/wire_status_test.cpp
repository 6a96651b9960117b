/*
 * Reads a wire through its status object, looks into one entry of a curve and edge map, and
 * searches the face on which a point lies. The inputs are small enough to work out by hand, so
 * ends, corners, tangents and lengths are compared with plain numbers. Lists, edges and faces
 * count from 1, and that is why a found face number can be used directly as an index.
 */
#include "InnerNames.h"

#include "CellsTest.h"
#include "CleanCurveEdgeMap.h"
#include "TestBodies.h"
#include "VyrCrvParam.h"
#include "VyrMathVector.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSurface.h"
#include "VyrWireStatus.h"

using WireStatus = CellsTest;

TEST_F(WireStatus, AnswersAlongTheWire) {
  // A leg of 3 along x, then one of 4 along y: the length is 7, the box is 3 by 4 and the only
  // inner vertex is the corner.
  VyrBody* const body = Keep(MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}));
  const auto edges = VyrCellsOf<VyrEdge>(body);
  const std::unique_ptr<VyrPGMWireStatus> status(new VyrWireStatus(static_cast<VyrWire*>(body->GetDomain(1))));
  short orientation = 0;
  EXPECT_EQ(status->GetFirstEdge(&orientation), edges[1]);
  EXPECT_EQ(orientation, 1);
  // The orientation is optional; null leaves it out.
  EXPECT_EQ(status->GetLastEdge(nullptr), edges[2]);
  EXPECT_EQ(status->GetFirstVertex(), edges[1]->GetStartVertex());
  EXPECT_EQ(status->GetVertex(1), edges[1]->GetEndVertex());
  EXPECT_EQ(status->GetLastVertex(), edges[2]->GetEndVertex());
  EXPECT_LT(status->GetFirstCoord().DistanceTo({0, 0, 0}), 1e-9);
  EXPECT_LT(status->GetVertexCoord(1).DistanceTo({3, 0, 0}), 1e-9);
  EXPECT_LT(status->GetLastCoord().DistanceTo({3, 4, 0}), 1e-9);
  VyrCrvParam start, end, before, after;
  edges[1]->GetEndParams(start, end);
  EXPECT_TRUE(status->GetFirstParamOnEdgeCurve() == start);
  // The corner has a parameter on both edges: the returned one belongs to the edge that arrives,
  // the one written through the pointer to the edge that leaves.
  before = status->GetVertexParamOnEdgeCurve(1, &after);
  EXPECT_TRUE(before == end);
  edges[2]->GetEndParams(start, end);
  EXPECT_TRUE(after == start);
  EXPECT_TRUE(status->GetLastParamOnEdgeCurve() == end);
  VyrMathVector next;
  EXPECT_LT((status->GetFirstTangent() - VyrMathVector(1, 0, 0)).Norm(), 1e-9);
  // Tangents at the corner are split in the same way, x arriving and y leaving.
  EXPECT_LT((status->GetTangent(1, &next) - VyrMathVector(1, 0, 0)).Norm(), 1e-9);
  EXPECT_LT((next - VyrMathVector(0, 1, 0)).Norm(), 1e-9);
  EXPECT_LT((status->GetLastTangent() - VyrMathVector(0, 1, 0)).Norm(), 1e-9);
  EXPECT_NEAR(status->GetLength(), 7, 1e-9);
  EXPECT_NEAR(status->GetBoundingBox().GetSize().GetX(), 3, 0.01);
  // With an edge number the box covers that edge alone; the second leg has no extent in x.
  EXPECT_NEAR(status->GetBoundingBox(2).GetSize().GetX(), 0, 0.01);
  // The greatest side of the box is meant, 4, and not its diagonal, which would be 5.
  EXPECT_NEAR(status->GetMaxDimension(), 4, 0.01);
}

TEST_F(WireStatus, AnEntryGivesWhatItWasMadeOf) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  const auto edges = VyrCellsOf<VyrEdge>(sheet);
  const VyrListPtrVyrCell carriers{VyrCellsOf<VyrFace>(sheet)[1]};
  const CleanCurveEdgeMap entry(edges[1], edges[1]->GetLimits(), nullptr, carriers, {-1}, edges[3]);
  VyrCrvLimits limits;
  EXPECT_EQ(entry.GetEdge3D(nullptr), edges[1]);
  EXPECT_EQ(entry.GetEdge3D(&limits), edges[1]);
  EXPECT_TRUE(limits.GetHigh() == edges[1]->GetLimits().GetHigh());
  EXPECT_EQ(entry.GetEdge2D(), nullptr);
  EXPECT_EQ(entry.GetPrevEdge(), edges[3]);
  // The list starts with a cell that does not belong there, to show that GetFaces replaces the
  // contents and does not append.
  VyrListPtrVyrCell faces{edges[2]};
  EXPECT_EQ(entry.GetFaces(faces), VyrRawCollint{-1});
  EXPECT_EQ(faces, carriers);
}

// A polyhedral shell goes the other way, and leaves the answer alone where it finds nothing.
TEST_F(WireStatus, APointIsFoundOnItsFace) {
  for (VyrBody* const body :
       {Keep(MakeGridShell(*factory_, 3)), Keep(MakeStrip(*factory_, {{0, 0, 0}, {9, 0, 0}, {9, 0, 9}}))}) {
    const bool isPolyhedral = body->IsPolyhedral();
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
    // The strip has its second face at x = 9, where (9, 4, 5) lies. The next point is on the
    // border of face 1, and the last one is 1 above the plane z = 0. There the polyhedral body
    // leaves the preset -7, while the other one writes 0.
    const struct {
      VyrMathPoint at;
      int found;
      bool onEdge;
    } cases[] = {{isPolyhedral ? VyrMathPoint(15, 25, 0) : VyrMathPoint(9, 4, 5), isPolyhedral ? 8 : 2, false},
                 {{5, 0, 0}, 1, true},
                 {{5, 5, 1}, isPolyhedral ? -7 : 0, false}};
    for (const auto& it : cases) {
      VyrVertex* const vertex = VyrCellsOf<VyrVertex>(Keep(MakePointBody(*factory_, it.at)))[1];
      VyrSurParam param;
      VyrCrvParam onEdge;
      VyrEdge* edge = nullptr;
      // No face has this number, so an answer left alone can be told from a written 0.
      int found = -7;
      VyrSearchPointOnFaces(factory_, &data_, &faces, vertex, param, found, onEdge, edge, nullptr);
      EXPECT_EQ(found, it.found);
      EXPECT_EQ(edge != nullptr, it.onEdge);
      if (edge) {
        EXPECT_LT(edge->GetCurve()->EvalPoint(onEdge).DistanceTo(it.at), 1e-9);
      }
      // Neither 0 nor -7 may be used as an index. The parameters are checked by evaluating the
      // surface, which must lead back to the point.
      if (found > 0) {
        EXPECT_LT(faces[found]->GetSurface()->EvalPoint(param).DistanceTo(it.at), 1e-9);
      }
    }
  }
}
