// Ribs that come back to where they began.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"

namespace {

class Closing : public SectionRibTest {
protected:
  VyrPlane* MakeFloor(double z) { return Keep(factory_->CreatePlane({0, 0, z}, {1, 0, z}, {0, 1, z})); }
};

}  // namespace

TEST_F(Closing, EndsARibOnItsOwnStart) {
  const struct {
    VyrBody* solid;
    VyrMathPoint start;
    double length;
    int nuplets;
  } cases[] = {{MakeBox(*factory_, {0, 0, 0}, 10, 8, 6), {5, 0, 3}, 36, 4},
               {MakeSphere(*factory_, {}, 5), {0, 5, 0}, 2 * VyrPI * std::sqrt(21.), 2},
               {MakeCylinder(*factory_, {}, 4, 6), {0, 4, 3}, 8 * VyrPI, 2}};
  for (const auto& c : cases) {
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(testing::Message() << "length " << c.length << ", direction " << direction);
      SetShell(Keep(c.solid), MakeFloor(2));
      macroTool_->SetSuppPropagType(1, 1);  // over sharp edges too
      StartAt(c.start);
      EXPECT_TRUE(Grow(direction));
      EXPECT_EQ(rib_->GetType(), VyrTopRib::kClosed);
      EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), c.nuplets);
      EXPECT_NEAR(GetLength(), c.length, 1e-6);
      EXPECT_EQ(rib_->GetEndVertex(1, 1), rib_->GetEndVertex(-1, 1));
      rib_.reset();
    }
  }
}
