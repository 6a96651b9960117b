/*
 * Trims and splits bodies whose faces lie about a thousandth apart, and checks that the results
 * keep their volume or area. Block makes each body in exact or polyhedral form, so that the first
 * two tests run the same cuts on both kinds. The cutting sheet is placed between the two near
 * faces or just below one, where a face could be lost or counted twice.
 */
#include "BodyMeasures.h"
#include "CutTest.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreatePolyBody.h"
#include "VyrTessSettings.h"

// Blocks and sheets that stand beside each other by nearly the resolution: some of their faces count as one, others as
// two.
class AlignedTools : public CutTest {
protected:
  VyrBody* Block(const VyrMathPoint& corner, const VyrMathPoint& end, bool isPoly) {
    const VyrMathVector size = end - corner;
    VyrBody* const exact = Keep(MakeFreeShells(MakeBox(*factory_, corner, size.GetX(), size.GetY(), size.GetZ())));
    return isPoly ? Keep(VyrCreatePolyBody(factory_, &data_, exact, VyrTessSettings(0.01, VyrMathInfinite, VyrPIBY4)))
                  : exact;
  }
};

TEST_F(AlignedTools, PartABlockBetweenTwoFacesThatAreFartherApart) {
  for (const bool isPoly : {false, true}) {
    SCOPED_TRACE(isPoly);
    // The near faces are 0.0014 apart, at 19.999 and 20.0004, and the walls below all pass between
    // them.
    VyrBody* const both =
        Trim(Block({20.0004, 20, 0}, {40, 40, 20}, isPoly), Block({19.999, 20, 0}, {40, 40, 20}, isPoly), 1, 1);
    ASSERT_TRUE(both);
    for (const double x : {19.9995, 19.9998, 20.0002}) {
      SCOPED_TRACE(x);
      VyrBody* const wall = Keep(MakeSheet(*factory_, {x, -50, -50}, {0, 200, 0}, {0, 0, 200}));
      VyrBody* const above = Trim(both, wall, -1, -1);
      ASSERT_TRUE(above);
      // The slab between the near faces holds 0.0014 * 20 * 20 = 0.56, so a tolerance of 1 allows
      // for losing it, but for nothing larger.
      EXPECT_NEAR(std::abs(MeasureVolume(above)), std::abs(MeasureVolume(both)), 1);
    }
  }
}

TEST_F(AlignedTools, SplitAShellBetweenTwoFacesThatAreFartherApart) {
  for (const bool isPoly : {false, true}) {
    SCOPED_TRACE(isPoly);
    VyrBody* const both = Trim(Block({20, 10, 10.0006}, {40, 20, 20.0006}, isPoly),
                               Block({10, 0, 19.9994}, {20, 20, 29.9994}, isPoly), 1, 1);
    ASSERT_TRUE(both);
    VyrBody* const level = Keep(MakeSheet(*factory_, {-50, -50, 20}, {200, 0, 0}, {0, 200, 0}));
    for (const int side : {-1, 1}) {
      VyrBody* const part = SplitShell(both, level, side);
      ASSERT_TRUE(part);
      // Each block has an area of 1000. The top of the lower one and the bottom of the upper one
      // measure 200 each and lie 0.0006 from the level, so either may fall to the other side.
      EXPECT_NEAR(MeasureArea(part), 1000, 201) << side;
    }
  }
}

// Just the resolution below the top of the plate: rounding puts the sheet on either side of that.
TEST_F(AlignedTools, PartAPinFromThePlateOnWhichItStands) {
  for (int turn = 0; turn < 12; ++turn) {
    SCOPED_TRACE(turn);
    // The horizontal part of this vector has length 1, so it is never parallel to kZ and the cross
    // product cannot vanish.
    VyrMathVector up(std::cos(turn), std::sin(turn), 0.2 * turn - 1), x = up ^ kZ;
    up.Normalize(), x.Normalize();
    const VyrMathVector y = up ^ x;
    const auto at = [&](double level) { return VyrMathPoint(-7, 32, 7) + up * level; };
    VyrBody* const plate = Keep(Cylinder(AxisAt(at(-10), x, y), 20, 10)(*factory_));
    VyrBody* const pin = Keep(Cylinder(AxisAt(at(-3), x, y), 3, 4)(*factory_));
    VyrBody* const sheet = Keep(MakeSheet(*factory_, at(-0.001) - x * 30 - y * 30, x * 60, y * 60));
    // What remains is the pin above the plate, with radius 3 and height 1: two discs of 9 pi and a
    // wall of 6 pi. A leftover film of the plate would add far more.
    EXPECT_NEAR(MeasureArea(Trim(Trim(plate, pin, 1, 1), sheet, -1, -1)), 24 * kPi, 0.1);
  }
}
