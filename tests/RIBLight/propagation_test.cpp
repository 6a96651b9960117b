// A rib that grows over the faces of a shell.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrPlane.h"

namespace {

class Propagation : public SectionRibTest {};

}  // namespace

TEST_F(Propagation, PassesASmoothEdge) {
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  SetShell(strip, Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
  StartAt({5, 4, 0});
  EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 1);
  EXPECT_TRUE(Grow(1) != Grow(-1));
  EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 2);
  EXPECT_NEAR(GetLength(), 20, 1e-6);
}
