/*
 * Runs a topological healing operator on small solids whose edges or top face have been split, and
 * checks that the pieces merge back. Both parameterized tests follow the same path: build a body
 * with surplus cells, assert that they are there, set the simplification options, run the
 * operator, then compare cell counts and measures of the result and pass it to an exhaustive body
 * checker. The first test divides one edge by extra vertices. The second joins sheets into a box
 * with a two-piece top and assigns both pieces one plane.
 */
#include <gtest/gtest.h>

#include <functional>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrCheckerBody.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"

namespace {

// Vertices in the middle of edges are taken out again.
struct DividedEdge {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> make;
  // Looks up the edge before the division and again in the result, so it must fit the whole edge,
  // not one of its pieces.
  VyrMathPoint middle;
  double length;
  short mode;  // 1 sharp edges, 2 smooth ones
  // Vertices inserted into the edge; 3 of them leave four pieces.
  int nbVertices;
};

class VertexSimplificationTest : public CellsTest, public testing::WithParamInterface<DividedEdge> {};

TEST_P(VertexSimplificationTest, PiecesOfAnEdgeBecomeOne) {
  const DividedEdge& it = GetParam();
  VyrBody* const whole = Keep(it.make(*factory_));
  VyrBody* const body = Keep(factory_->CreateBody());
  std::unique_ptr<VyrSmartBodyDuplicator> duplicator(body->CreateSmartDuplicator(whole, &data_));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  DivideEdge(body, CellAt<VyrEdge>(body, it.middle), it.nbVertices);
  body->Completed();
  // Each inserted vertex adds one edge. Without this check the test could pass on a body that was
  // never divided.
  ASSERT_EQ(body->GetNbCells(1), whole->GetNbCells(1) + it.nbVertices);

  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  options.SetXSimplifMode(it.mode);
  options.SetSimplifEdgeMode(1);
  for (VyrVertex* const vertex : CellsOf<VyrVertex>(body)) {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(body, edges);
    // An inserted vertex bounds just the two pieces beside it, while a box corner bounds three
    // edges and must stay.
    if (edges.Size() == 2) healing->AddScarVertex(vertex);
  }
  healing->Run();
  VyrBody* const result = Keep(healing->GetResult());
  for (int dimension = 0; dimension <= 2; ++dimension) {
    EXPECT_EQ(result->GetNbCells(dimension), whole->GetNbCells(dimension));
  }
  // Equal counts alone would not show that the merged edge spans the full original length.
  EXPECT_NEAR(CellAt<VyrEdge>(result, it.middle)->GetLength(), it.length, 1e-6);
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, result, nullptr));
  checker->SetExhaustiveCheck(1);
  checker->Run();
  EXPECT_TRUE(checker->GetLogicalResult());
}

VyrBody* MakeTestBox(VyrGeoFactory& factory) {
  return MakeBox(factory, {0, 0, 0}, 10, 20, 30);
}

VyrBody* MakeTestCylinder(VyrGeoFactory& factory) {
  return MakeCylinder(factory, VyrMathAxis(), 5, 10);
}

// For the half circle of radius 5, {0, 2.5, 10} is not on the arc but in the middle of its extent,
// where y runs from 0 to 5.
INSTANTIATE_TEST_SUITE_P(Edges, VertexSimplificationTest,
                         testing::Values(DividedEdge{"Sharp", MakeTestBox, {5, 0, 30}, 10, 1, 1},
                                         DividedEdge{"SharpFourPieces", MakeTestBox, {5, 0, 30}, 10, 1, 3},
                                         DividedEdge{"HalfCircle", MakeTestCylinder, {0, 2.5, 10}, 5 * VyrPI, 1, 1},
                                         DividedEdge{"Smooth", MakeBend, {10, 4, 0}, 8, 2, 1},
                                         DividedEdge{"SmoothFourPieces", MakeBend, {10, 4, 0}, 8, 2, 3}),
                         [](const auto& test) { return test.param.name; });

// A box whose top is two faces. On one plane they become one face, and the edges along them single ones: on a new plane
// for both, or when one takes the plane of the other.
class FaceSimplificationTest : public JoinTest, public testing::WithParamInterface<bool> {};

TEST_P(FaceSimplificationTest, FacesOnOneSurfaceBecomeOne) {
  const bool isNewPlane = GetParam();
  const double height = isNewPlane ? 32 : 30;
  VyrListPtrVyrBody sheets;
  for (VyrBody* const sheet : TakeApart(Keep(MakeTestBox(*factory_)))) {
    VyrMathBox extent;
    sheet->GetBoundingBox(extent);
    // Drops only the top: its centre is at z = 30, those of the sides at 15 and that of the bottom
    // at 0.
    if (extent.GetCenter().GetZ() < 29) sheets.Append(sheet);
  }
  sheets.Append(Keep(MakeSheet(*factory_, {0, 0, 30}, {4, 0, 0}, {0, 20, 0})));
  sheets.Append(Keep(MakeSheet(*factory_, {4, 0, 30}, {6, 0, 0}, {0, 20, 0})));
  VyrBody* const body = Join(sheets);
  // A plain box has 6 faces, 12 edges and 8 vertices. The split top adds one face, two vertices,
  // and three edges: the dividing one and one more on each of the two cut sides.
  ASSERT_EQ(Count(body), (Counts{1, 7, 15, 10}));

  VyrTopData data(configuration_.get());
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, body, ShellOf(body)));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  options.SetFlexibleMode();
  options.SetIsoParametricLevel(1);
  options.SetSimplifFaceMode(1);
  VyrFace *const first = CellAt<VyrFace>(body, {2, 10, 30}), *const second = CellAt<VyrFace>(body, {7, 10, 30});
  VyrListPtrVyrFace faces;
  VyrListPtrVyrSurface surfaces;
  VyrListPtrVyrSurLimits limits;
  VyrRawCollint orientations;
  // The four lists run in parallel, so every call must append one entry to each.
  const auto give = [&](VyrFace* face, VyrSurface* surface) {
    faces.Append(face);
    surfaces.Append(surface);
    limits.Append(nullptr);
    orientations.Append(0);
  };
  VyrSurface* const plane =
      isNewPlane ? factory_->CreatePlane({0, 0, height}, {1, 0, height}, {0, 1, height}) : first->GetSurface();
  // When the plane is that of the first face, only the second needs a new surface.
  if (isNewPlane) give(first, plane);
  give(second, plane);
  options.SetNewSurfsOfFaces(faces, surfaces, limits, orientations);
  healing->Run();
  VyrBody* const result = Keep(healing->GetResult());
  VyrListPtrVyrVertex newVertices, inputVertices;
  VyrListPtrVyrFace newFaces, inputFaces;
  EXPECT_EQ(options.CheckFlexibleResults(newVertices, inputVertices, newFaces, inputFaces), 0);
  // Starts at 1 so that the check below fails unless the call clears it.
  unsigned char isChanged = 1;
  options.CheckFlexibleResults(isChanged);
  EXPECT_FALSE(isChanged);
  EXPECT_EQ(Count(result), (Counts{1, 6, 12, 8}));
  unsigned char isComplete = 1;
  VyrListPtrVyrEdge edges;
  healing->GetModifiedEdges(isComplete, edges);
  EXPECT_FALSE(isComplete);
  for (const VyrEdge* const edge : edges) EXPECT_TRUE(edge->IsIn(result));
  // The base is 10 by 20, so the volume is 6000 at height 30 and 6400 when the new plane lifts the
  // top to 32.
  EXPECT_NEAR(std::abs(MeasureVolume(result)), 200 * height, 1e-3);
  // The pieces of 4 and 6 along the front must now be one edge.
  EXPECT_NEAR(CellAt<VyrEdge>(result, {5, 0, height})->GetLength(), 10, 1e-6);
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data, result, nullptr));
  checker->SetExhaustiveCheck(1);
  checker->Run();
  EXPECT_TRUE(checker->GetLogicalResult());
}

INSTANTIATE_TEST_SUITE_P(Planes, FaceSimplificationTest, testing::Bool());

}  // namespace
