#include "BodyMeasures.h"
#include "CutTest.h"
#include "TestBodies.h"

// Blocks and sheets that stand beside each other by nearly the resolution: some of their faces count as one, others as
// two.
class AlignedTools : public CutTest {
protected:
  VyrBody* Block(const VyrMathPoint& corner, const VyrMathPoint& end) {
    const VyrMathVector size = end - corner;
    return Keep(MakeFreeShells(MakeBox(*factory_, corner, size.GetX(), size.GetY(), size.GetZ())));
  }
};

TEST_F(AlignedTools, PartABlockBetweenTwoFacesThatAreFartherApart) {
  VyrBody* const both = Trim(Block({20.0004, 20, 0}, {40, 40, 20}), Block({19.999, 20, 0}, {40, 40, 20}), 1, 1);
  ASSERT_TRUE(both);
  for (const double x : {19.9995, 19.9998, 20.0002}) {
    SCOPED_TRACE(x);
    VyrBody* const wall = Keep(MakeSheet(*factory_, {x, -50, -50}, {0, 200, 0}, {0, 0, 200}));
    VyrBody* const above = Trim(both, wall, -1, -1);
    ASSERT_TRUE(above);
    EXPECT_NEAR(MeasureVolume(above), MeasureVolume(both), 1);
  }
}

TEST_F(AlignedTools, UniteBlocksThatStandAsideInAllDirections) {
  VyrBody* const both =
      Trim(Block({0, 10, 0}, {10, 20, 10}), Block({9.9987, 0.0012, 0.0003}, {19.9987, 20.0012, 10.0003}), 1, 1);
  ASSERT_TRUE(both);
  EXPECT_NEAR(std::abs(MeasureVolume(both)), 3000, 1);
}
