/*
 * Moves one vertex of a three-edge wire and checks, by edge count and length, that the healed wire
 * follows it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"

namespace {
class WireHealingTest : public JoinTest {
protected:
  VyrTopData data_{configuration_.get()};
};

// The two edges at the moved vertex are straight lines to it.
TEST_F(WireHealingTest, EdgesFollowAMovedVertex) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {20, 10, 0}}));
  VyrVertex* const moved = CellAt<VyrVertex>(wire, {10, 0, 0});
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, wire, nullptr));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  options.SetFlexibleMode();
  options.SetWireMode();
  options.SetIsoParametricLevel(1);
  options.AddScarVertex(moved);
  options.SetTargetPoint(moved, {10, -3, 4}, {10, 0, 0});
  healing->Run();
  VyrBody* const healed = Keep(healing->GetResult());
  ASSERT_TRUE(healed);
  EXPECT_EQ(CellsOf<VyrEdge>(healed).Size(), 3);
  // The moved vertex now lies at (10, -3, 4). The first edge spans (10, -3, 4), so sqrt(100 + 9 +
  // 16); the second spans (0, 13, -4), so sqrt(169 + 16); the third keeps its 10.
  EXPECT_NEAR(MeasureLength(healed), std::sqrt(125) + std::sqrt(169 + 16) + 10, 1e-6);
}
}  // namespace
