// Ribs that go on where their tracks do not quite meet.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrHybAssemble.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"

namespace {

class Continuity : public SectionRibTest {
protected:
  // Two squares of side 10.
  VyrBody* Join(double gap) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10 + gap, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
    join->SetTolerance(0.1);
    join->Run();
    return Keep(join->GetResult());
  }
};

}  // namespace

TEST_F(Continuity, HoldsOverTheGapsOfJoinedSheets) {
  for (const double gap : {0.05, -0.03}) {
    VyrBody* const joined = Join(gap);
    // Along x for each step along y; the further, the farther apart the tracks end on the common edge.
    for (const double slope : {0., 0.4, -1., 4., 25.}) {
      SCOPED_TRACE(testing::Message() << "gap " << gap << ", slope " << slope);
      SetShell(joined, Keep(factory_->CreatePlane({10, 5, 0}, {11, 5 + slope, 0}, {10, 5, 1})));
      StartAt({5, 5, 0});
      Grow(1), Grow(-1);
      EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 2);
      rib_.reset();
    }
  }
}

// Circles that pass the gap twice, at another slant on either side of it.
TEST_F(Continuity, HoldsRoundACircleOverAGap) {
  VyrBody* const joined = Join(0.08);
  for (const double aside : {0., 1.5, 2.6, 2.9}) {
    for (const VyrMathPoint& start : {VyrMathPoint(5, 5, 0), VyrMathPoint(15, 5, 0)}) {
      SCOPED_TRACE(testing::Message() << "centre " << aside << " beside the gap, from " << start.GetX());
      const VyrMathAxis axis({10.04 + aside, 5, -5}, {0.6, 0.8, 0}, {-0.8, 0.6, 0});
      SetShell(joined, Keep(factory_->CreateCylinder(axis, 3, 0, Vyr2PI, 0, 10)));
      StartAt(start);
      Grow(1), Grow(-1);
      EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
      const double inGap = 3 * (std::acos((aside - 0.04) / 3) - std::acos((aside + 0.04) / 3));
      EXPECT_GT(GetLength(), 6 * VyrPI - 2 * inGap - 1e-6);
      EXPECT_LE(GetLength(), 6 * VyrPI);
      rib_.reset();
    }
  }
}
