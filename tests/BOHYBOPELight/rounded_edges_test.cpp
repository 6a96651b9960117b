#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrHybTrim.h"

namespace {

class RoundedEdges : public CutTest {
protected:
  static constexpr double kRadius = 5, kLength = 20, kVolume = kLength * 30 * 20;
  static constexpr double kChip = (1 - kPi / 4) * kRadius * kRadius;  // by length

  // What rounding takes off the edge of the block along a side.
  VyrBody* MakeChip(const VyrMathVector& side, double length, const VyrMathVector& aside, double radius = kRadius) {
    const VyrMathVector across = side * kZ == 0 ? kX + kY - side : kX, up = kX + kY + kZ - side - across;
    const VyrMathVector diagonal = (across + up) * radius, whole = diagonal + side * length;
    VyrBody* const bar =
        Keep(MakeFreeShells(MakeBox(*factory_, VyrMathPoint() + aside, whole.GetX(), whole.GetY(), whole.GetZ())));
    VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(
        *factory_, VyrMathAxis(VyrMathPoint() + diagonal + aside, across, side ^ across, side), radius, length)));
    return Trim(bar, pin, 1, -1);
  }
  VyrBody* const block_ = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, kLength, 30, 20)));
};

}  // namespace

// The chip reaches out of the block by less than the resolution. Its round side then crosses the block's face well
// before the edge where it ends.
TEST_F(RoundedEdges, TakeTheirChipBackAHairsBreadthBesideItsPlace) {
  for (const VyrMathVector& aside : {VyrMathVector(0, 0, -1.5e-4), VyrMathVector(0, -4e-4, 0)}) {
    SCOPED_TRACE(aside.GetZ());
    VyrBody* const chip = MakeChip(kX, kLength, aside);
    VyrBody *const whole = Trim(block_, chip, 1, 1), *const shared = Trim(block_, chip, -1, -1);
    EXPECT_EQ(FindFaults(whole), "");
    EXPECT_EQ(FindFaults(shared), "");
    EXPECT_NEAR(MeasureVolume(whole), kVolume, 0.1);
    EXPECT_NEAR(MeasureVolume(shared), kChip * kLength, 0.1);
  }
}

// The chip stands just beyond the resolution. Both touch in one edge, along which all faces are nearly tangent. Once
// the body checker has seen them they count as apart, so that it is asked about the result only.
TEST_F(RoundedEdges, TouchAChipThatStandsJustBesideThem) {
  const double radius = 4;
  const auto trim = [&](VyrBody* first, VyrBody* second, int side2) {
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory_, NewData(), first, second, SelectionOf(1, side2), NO_EXTRAPOLATION));
    op->Run();
    return Keep(op->GetResult());
  };
  const auto makeChip = [&](const VyrMathPoint& at) {
    VyrBody* const bar = Keep(MakeFreeShells(MakeBox(*factory_, at, radius, 30, radius)));
    return trim(bar, Keep(Cylinder(AxisAt(at + (kX + kZ) * radius, kZ, kX), radius, 30)(*factory_)), -1);
  };
  VyrBody *const rounded = trim(block_, makeChip({0, 0, 0}), -1), *const chip = makeChip({-8.8e-4, 0, -5.1e-4});
  for (const auto& [first, second] : {std::pair(rounded, chip), std::pair(chip, rounded)}) {
    VyrBody* const whole = trim(first, second, 1);
    EXPECT_NEAR(MeasureVolume(whole), kVolume, 0.2);
    EXPECT_EQ(FindFaults(whole), "");
  }
}

// The chip fills the corner between both roundings, whose crossing ends beside the place where all faces touch.
TEST_F(RoundedEdges, MeetInACornerAHairsBreadthBesideEachOther) {
  VyrBody* const rounded = Trim(block_, MakeChip(kY, 30, {}), 1, -1);
  const double volume = kVolume - kChip * 30, corner = kRadius * kRadius * kRadius * (5 / 3.0 - kPi / 2);
  for (const VyrMathVector& aside :
       {VyrMathVector(0, 0, -1.5e-4), VyrMathVector(0, 0, 1.5e-4), VyrMathVector(0, -5e-6, 0),
        VyrMathVector(1.5e-4, -3.4e-4, 0), VyrMathVector(0, -4.6e-4, -2.1e-4), VyrMathVector(3e-5, -1.6e-4, 1.6e-4)}) {
    SCOPED_TRACE(testing::Message() << aside.GetX() << " " << aside.GetY() << " " << aside.GetZ());
    VyrBody* const chip = MakeChip(kX, kLength, aside);
    VyrBody *const whole = Trim(rounded, chip, 1, 1), *const both = Trim(rounded, chip, 1, -1);
    EXPECT_EQ(FindFaults(whole), "");
    EXPECT_EQ(FindFaults(both), "");
    EXPECT_EQ(both->GetNbCells(2), 8);
    EXPECT_NEAR(MeasureVolume(whole), volume + corner, 0.1);
    EXPECT_NEAR(MeasureVolume(both), volume - kChip * kLength + corner, 0.1);
  }
}

// Each step leaves edges that end exactly in their corners: else the next one would take the block for a joined body.
TEST_F(RoundedEdges, TakeAChipBackAndLoseItAgainAHairsBreadthAside) {
  const double corner = kRadius * kRadius * kRadius * (5 / 3.0 - kPi / 2);
  const double volume = kVolume - kChip * (30 + kLength) + corner;
  const VyrMathVector cases[][4] = {
      {{8.7e-5, 0, 4.6e-5}, {6.5e-5, 0, 0}, {2.1e-4, 7.9e-5, -3.3e-5}, {8.2e-5, -7.1e-5, 2.4e-5}},
      {{-1.3e-4, 2.7e-5, 7.7e-5}, {5e-4, -8.8e-5, 0}, {-2.2e-4, -1.7e-5, 0}, {-2e-4, -3.9e-4, -8.3e-6}},
      {{-3.3e-5, 4.9e-6, 2.4e-6}, {0, -7e-6, -4.2e-5}, {2.5e-6, -1.6e-4, 0}, {3.4e-5, 0, 0}},
      {{-4.8e-6, 5e-5, 3.2e-5}, {-4.9e-6, -1.1e-5, 0}, {2.3e-5, -8.7e-6, -2.1e-4}, {3.9e-6, -5.2e-5, 5.4e-5}},
      {{0, 8.2e-5, 3.3e-4}, {0, 5.6e-5, -1.2e-6}, {-6.2e-5, 0, 1.5e-5}, {-3.8e-5, 0, 4.6e-4}},
      // The first step leaves edges as inexact as tight joints.
      {{3.1e-4, 8.9e-6, -2e-6}, {3.9e-6, -6.2e-6, -2.4e-6}, {-1.8e-6, -2.8e-6, 1.5e-4}, {-1.5e-4, -2.4e-6, 0}}};
  for (const auto& asides : cases) {
    SCOPED_TRACE(asides[0].GetX());
    VyrBody* const once = Trim(block_, MakeChip(kY, 30, asides[0]), 1, -1);
    VyrBody* const rounded = Trim(once, MakeChip(kX, kLength, asides[1]), 1, -1);
    VyrBody* const back = Trim(rounded, MakeChip(kY, 30, asides[2]), 1, 1);
    VyrBody* const again = Trim(back, MakeChip(kY, 30, asides[3]), 1, -1);
    EXPECT_EQ(rounded->GetNbCells(0), 11);
    EXPECT_EQ(FindFaults(back), "");
    EXPECT_EQ(FindFaults(again), "");
    EXPECT_NEAR(MeasureVolume(back), kVolume - kChip * kLength + corner, 0.3);
    EXPECT_NEAR(MeasureVolume(again), volume, 0.3);
  }
}

// Where a wider rounding ends, the next one's round side crosses the block beside the edge in which it touches that.
TEST_F(RoundedEdges, MeetAWiderOneAHairsBreadthBesideIt) {
  const double wide = 5.5, narrow = 4.5;
  VyrBody* const rounded = Trim(block_, MakeChip(kY, 30, {1.7e-4, -1.2e-4, 0}, wide), 1, -1);
  VyrBody* const chip = MakeChip(kZ, 20, {0, -1.9e-4, 0}, narrow);
  VyrBody *const both = Trim(rounded, chip, 1, -1), *const shared = Trim(rounded, chip, -1, -1);
  EXPECT_EQ(FindFaults(both), "");
  EXPECT_NEAR(MeasureVolume(both), MeasureVolume(rounded) - MeasureVolume(shared), 0.1);
  EXPECT_GT(MeasureVolume(shared), 0.9 * (1 - kPi / 4) * narrow * narrow * (20 - wide));
}

// Both round sides vanish where chip and block lie on each other: a slit between them would hold nothing, but stay.
TEST_F(RoundedEdges, LeaveNothingInsideWhenTheirChipsAreBack) {
  VyrBody* const once = Trim(block_, MakeChip(kX, kLength, {0, 1.3e-4, -1.1e-4}, 3.5), 1, -1);
  VyrBody* const rounded = Trim(once, MakeChip(kY, 30, {2e-5, 0, 0}, 3), 1, -1);
  VyrBody* const back = Trim(rounded, MakeChip(kX, kLength, {1e-4, -2.6e-4, -1e-4}, 3.5), 1, 1);
  VyrBody* const whole = Trim(back, MakeChip(kY, 30, {1.5e-4, 2.6e-4, -9e-5}, 3), 1, 1);
  EXPECT_EQ(FindFaults(whole), "");
  EXPECT_NEAR(MeasureVolume(whole), kVolume, 0.5);
  EXPECT_NEAR(MeasureArea(whole), MeasureArea(block_), 1);
}
