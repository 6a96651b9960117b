// Ribs that go on where their tracks do not quite meet.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCreateTopAssemble.h"
#include "VyrHybAssemble.h"
#include "VyrPlane.h"

namespace {

class Continuity : public SectionRibTest {};

}  // namespace

TEST_F(Continuity, HoldsOverTheGapsOfJoinedSheets) {
  for (const double gap : {0.05, -0.03}) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10 + gap, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
    join->SetTolerance(0.1);
    join->Run();
    VyrBody* const joined = Keep(join->GetResult());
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
