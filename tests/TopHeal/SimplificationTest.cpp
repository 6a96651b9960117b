#include <gtest/gtest.h>

#include <cstdlib>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrCheckerBody.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"
#include "VyrTopologicalOperator.h"

namespace {

// Vertices in the middle of edges are taken out again.
class VertexSimplificationTest : public CellsTest, public testing::WithParamInterface<int> {};

TEST_P(VertexSimplificationTest, PiecesOfAnEdgeBecomeOne) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathPoint(0, 0, 0), 10, 20, 30));
  VyrBody* const body = Keep(factory_->CreateBody());
  std::unique_ptr<VyrSmartBodyDuplicator> duplicator(body->CreateSmartDuplicator(box, &data_));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  VyrEdge* rest = CellAt<VyrEdge>(body, {5, 0, 30});
  for (int i = 0; i < GetParam(); ++i) {
    VyrTopologicalOperator op(factory_, &data_, body);
    VyrCrvParam at;
    at.SetParam(0.5, rest->GetLimits());
    int count = 0;
    VyrEdge** const pieces = op.SplitEdge(rest, at, count);
    ASSERT_EQ(count, 2);
    rest = pieces[1];
    std::free(pieces);
  }
  body->Completed();
  ASSERT_EQ(body->GetNbCells(1), 12 + GetParam());

  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  options.SetXSimplifMode(1);
  options.SetSimplifEdgeMode(1);
  for (VyrVertex* const vertex : CellsOf<VyrVertex>(body)) {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(body, edges);
    if (edges.Size() == 2) healing->AddScarVertex(vertex);
  }
  healing->Run();
  VyrBody* const result = Keep(healing->GetResult());
  EXPECT_EQ(result->GetNbCells(0), 8);
  EXPECT_EQ(result->GetNbCells(1), 12);
  EXPECT_EQ(result->GetNbCells(2), 6);
  EXPECT_NEAR(MeasureVolume(result), 6000, 1e-6);
  EXPECT_NEAR(CellAt<VyrEdge>(result, {5, 0, 30})->GetLength(), 10, 1e-6);
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, result, nullptr));
  checker->SetExhaustiveCheck(1);
  checker->Run();
  EXPECT_TRUE(checker->GetLogicalResult());
}

INSTANTIATE_TEST_SUITE_P(Vertices, VertexSimplificationTest, testing::Values(1, 3));

}  // namespace
