#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrInterpolatedLaw.h"
#include "VyrMathConstants.h"
#include "VyrTopParallel.h"

// Parallels of wires on shells, through the operator that hosts use.
class Parallel : public CellsTest {
protected:
  VyrBody* Offset(VyrBody* wire, VyrBody* shell, double distance, short side) {
    const double places[2] = {0, 1}, values[2] = {distance, distance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, wire, shell, tool.get()));
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = op->GetResult();
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->IsLyingOn(shell), 2);
    return result;
  }
};

TEST_F(Parallel, OverABend) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{4, 1, 0}, {10, 7, 0}}));
  VyrBody* const result = Offset(wire, bend, 2, 1);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_EQ(CellsOf<VyrEdge>(result).Size(), 2);
  EXPECT_NEAR(MeasureLength(result), 5.899495 + 2.013625, 1e-3);
}
