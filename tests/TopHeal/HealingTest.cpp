#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrCheckerBody.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrGeoFactory.h"
#include "VyrTopHealOperator.h"

namespace {

double GetLargestGap(const VyrBody* body) {
  double gap = 0;
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(body)) gap = std::max(gap, edge->GetCurve()->GetGap());
  return gap;
}

// Bodies joined over a gap, healed as a host heals them. Each result must pass the body checker.
class HealingTest : public JoinTest {
protected:
  VyrBody* Heal(VyrBody* body) {
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    healing->Run();
    return Check(healing->GetResult());
  }

  VyrBody* Check(VyrBody* body) {
    if (!body) return nullptr;
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, body, nullptr));
    checker->SetExhaustiveCheck(1);
    checker->Run();
    EXPECT_TRUE(checker->GetLogicalResult());
    return Keep(body);
  }

  VyrTopData data_{configuration_.get()};
};

TEST_F(HealingTest, ClosesBoxUnderRaisedLid) {
  VyrListPtrVyrBody sheets;
  for (VyrBody* const sheet : TakeApart(Keep(MakeBox(*factory_, VyrMathPoint(0, 0, 0), 10, 20, 30)))) {
    VyrMathBox extent;
    sheet->GetBoundingBox(extent);
    if (extent.GetCenter().GetZ() < 29) sheets.Append(sheet);
  }
  sheets.Append(Keep(MakeSheet(*factory_, {0, 0, 30.01}, {10, 0, 0}, {0, 20, 0})));
  VyrBody* const joined = Join(sheets, 0.1);
  ASSERT_NEAR(GetLargestGap(joined), 0.01, 1e-6);
  VyrBody* const healed = Heal(joined);
  ASSERT_TRUE(healed);
  EXPECT_LT(GetLargestGap(healed), 1e-6);
  EXPECT_NEAR(MeasureVolume(healed), 6002, 1e-3);
}

}  // namespace
