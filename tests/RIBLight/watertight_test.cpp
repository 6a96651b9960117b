// Tracks that end apart, where the faces under them leave a gap.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCreateTopAssemble.h"
#include "VyrHybAssemble.h"
#include "VyrPlane.h"
#include "VyrTopRibHermetization.h"

namespace {

class Watertight : public SectionRibTest {
protected:
  // Two sheets, joined over a gap, cut lengthwise.
  void CrossGap(double gap) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10 + gap, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
    join->SetTolerance(2 * gap + 0.001);
    join->Run();
    SetShell(Keep(join->GetResult()), Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    StartAt({5, 5, 0});
    Grow(1), Grow(-1);
    rib_->RemoveUnusedNuplets(0, true, true);
    ASSERT_EQ(rib_->GetSize(), 2);
  }
  // Of the two tracks at their junction.
  double MeasureGap() {
    auto* const before = static_cast<VyrEdge*>(rib_->GetNuplet(1)->GetTrack(1));
    auto* const after = static_cast<VyrEdge*>(rib_->GetNuplet(2)->GetTrack(1));
    VyrCrvParam start, end, ignored;
    rib_->GetNuplet(1)->GetEndParam(1, 1, end);
    rib_->GetNuplet(2)->GetEndParam(-1, 1, start);
    return before->GetCurve()->EvalPoint(end).DistanceTo(after->GetCurve()->EvalPoint(start));
  }
};

}  // namespace

TEST_F(Watertight, TracksMeetInTheMiddleOfAGap) {
  CrossGap(0.05);
  EXPECT_NEAR(MeasureGap(), 0.05, 1e-6);
  EXPECT_TRUE(ComputeHermetizationOnLink(rib_.get(), 1, 1, 1, rib_.get(), 2, 1, -1, 0));
  EXPECT_LT(MeasureGap(), 1e-6);
}
