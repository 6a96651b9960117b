/*
 * Obtains an operator builder through the class dictionary and checks the operators it makes
 * together with their reference counts. The fixture holds the builder for each test; the tests
 * build bodies, make operators from them, run these and compare counts, lengths and distances.
 * Operators are released by hand, and the number that Release returns shows who still holds one,
 * while bodies are passed to Keep and outlive the operator that made them.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrFillDictionary.h"
#include "VyrIPGMQloLightItfBldr.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLaw.h"
#include "VyrSelectEdgePropagateMode.h"
#include "VyrStatus.h"

namespace {

class ObjectBuilderTest : public CellsTest {
protected:
  ObjectBuilderTest() {
    void* found = nullptr;
    // The instance comes back as an untyped pointer to the interface asked for, so the cast must
    // name the same interface as the identifier. Adopt takes over the reference that comes with
    // it.
    VyrCreateClassInstance("VyrKroObjectBuilder", IID_VyrIPGMQloLightItfBldr, &found);
    builder_ = VyrRef<VyrIPGMQloLightItfBldr>::Adopt(static_cast<VyrIPGMQloLightItfBldr*>(found));
  }

  VyrRef<VyrIPGMQloLightItfBldr> builder_;
};

}  // namespace

TEST_F(ObjectBuilderTest, MakesOperatorsThatGoWithTheirInterface) {
  ASSERT_TRUE(builder_);
  EXPECT_STREQ(builder_->IsA(), "VyrIPGMQloLightItfBldrImpl");
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // The wall stands at x = 4 and sticks out 1 beyond the sheet at both ends and on both sides, so
  // it cuts right through.
  VyrBody* const wall = Keep(MakeSheet(*factory_, {4, -1, -1}, {0, 12, 0}, {0, 0, 2}));

  VyrIKroHybSplit* const split = builder_->VyrKroCreateTopSplit(factory_, &data_, sheet, 1, wall, nullptr);
  ASSERT_TRUE(split);
  split->Run();
  VyrBody* const half = Keep(split->GetResult());
  // The caller held the only reference, so the operator goes away here; its result has to survive
  // that.
  EXPECT_EQ(split->Release(), 0u);
  ASSERT_TRUE(half);
  EXPECT_FALSE(half->IsDeleted());

  VyrIPGMDistanceBodyBody* const distance = builder_->VyrPGMCreateDistanceBodyBodyOp(factory_, &data_, sheet, wall);
  ASSERT_TRUE(distance);
  distance->Run();
  // The wall crosses the sheet, so they have points in common.
  EXPECT_NEAR(distance->GetDistance(), 0, 1e-9);
  distance->Release();

  VyrIPGMExtractCellsOpe* const extraction =
      builder_->VyrPGMCreateExtractCellsOpe(factory_, &data_, half, {CellsOf<VyrEdge>(half)[1]});
  ASSERT_TRUE(extraction);
  // Whichever side of the cut was kept is a rectangle with four edges; all but the one given makes
  // three.
  extraction->SetComplementaryMode(true);
  extraction->Run();
  EXPECT_EQ(CellsOf<VyrEdge>(Keep(extraction->GetResult())).Size(), 3);
  VyrListPtrVyrCell inverted;
  EXPECT_EQ(extraction->GetInvertedCells(inverted), E_FAIL) << "edges of a shell have no wire to compare with";
  extraction->Release();

  // An operator that cannot be made has no interface.
  EXPECT_FALSE(
      builder_->VyrPGMCreateTopCircle(nullptr, &data_, sheet, sheet, static_cast<VyrIKroDistanceTool*>(nullptr)));
}

TEST_F(ObjectBuilderTest, AParallelHoldsTheToolsThatItWasGiven) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{0, 3, 0}, {10, 3, 0}}));
  // The law has the value 2 at both ends, so the parallel keeps a constant distance of 2 from the
  // guide.
  const double at[2] = {0, 1}, value[2] = {2, 2};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, at, value));

  VyrIKroDistanceTool* const distance = builder_->VyrKroCreateTopEuclidianDistanceTool(factory_, &data_, 1, law);
  ASSERT_TRUE(distance);
  VyrIKroExtrapolParallelTool* const tool =
      builder_->VyrKroCreateExtrapolParallelTool(factory_, &data_, distance, sheet, 0);
  ASSERT_TRUE(tool);
  // The count of 1 is the reference held by the parallel tool. The tool in turn is held by the
  // operator below, so the caller can let go of both before the run.
  EXPECT_EQ(distance->Release(), 1u);
  VyrIPGMTopParallel* const parallel = builder_->VyrPGMCreateTopParallel(tool, guide);
  ASSERT_TRUE(parallel);
  EXPECT_EQ(tool->Release(), 1u);

  parallel->Run();
  VyrBody* const result = Keep(parallel->GetResult());
  ASSERT_TRUE(result);
  // The guide runs straight across the sheet at y = 3. A parallel 2 away, at y = 1 or y = 5, still
  // lies on the sheet and has the same length of 10.
  EXPECT_NEAR(MeasureLength(result), 10, 1e-6);
  EXPECT_EQ(parallel->Release(), 0u);
}

TEST_F(ObjectBuilderTest, ASelectionOfEdgesGrows) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const VyrListPtrVyrEdge edges{CellAt<VyrEdge>(box, {5, 0, 10}), CellAt<VyrEdge>(box, {10, 5, 10})};
  VyrIPGMSelectEdgeOpe* const selection =
      builder_->VyrPGMCreateSelectEdgeOpe(&data_, box, edges, CSE_CHAIN_EDGE, nullptr, nullptr);
  ASSERT_TRUE(selection);
  // The stop is the next edge around the lid. It is selected with the two given ones, which makes
  // 3, and the fourth edge of the lid stays out.
  selection->SetStoppingEdges({CellAt<VyrEdge>(box, {5, 10, 10})});
  selection->Run();
  VyrListPtrVyrEdge selected;
  selection->GetSelectedResult(selected);
  EXPECT_EQ(selected.Size(), 3);
  EXPECT_EQ(selection->Release(), 0u);
}
