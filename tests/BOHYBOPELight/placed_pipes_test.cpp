#include "BodyMeasures.h"
#include "Cutting.h"
#include "PlacedToolsTest.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrErrors.h"

using PlacedPipes = PlacedToolsTest;

// It touches the bend all round where that begins, and crosses it from the highest and lowest place there.
TEST_F(PlacedPipes, GoOnFromTheBendThatTheyReachInto) {
  VyrBody* const bend = Turn({{10, 5}}, 0, VyrPIBY2);
  VyrBody* const pipe = Make({true, {10, -20, 0}, {std::cos(1.6), 0, -std::sin(1.6)}, kY, 5, 0, 24});
  const double ofBend = 125 * VyrPI * VyrPI, ofPipe = 600 * VyrPI;
  EXPECT_NEAR(MeasureVolume(Trim(pipe, bend, 1, 1)) + MeasureVolume(Trim(pipe, bend, -1, -1)), ofBend + ofPipe, 0.01);
}

// Their walls should touch all round where the elbow begins, and pass each other within the resolution there.
TEST_F(PlacedPipes, ReachIntoAnElbowAHairsBreadthAside) {
  VyrBody* const elbow = Turn({{12, 4}}, 0, VyrPIBY2);
  const struct {
    VyrMathPoint from;
    double tilt;  // the walls touch a little farther on, beside the edges where both begin
  } cases[] = {{{11.9999, 0, 1e-4}, 0}, {{12, 0, 0}, 1e-4}, {{12, 0, 0}, 5e-4}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.tilt);
    VyrBody* const rod = Make({true, it.from, {1, it.tilt, 0}, {-it.tilt, 1, 0}, 4, 0, 20});
    VyrBody *const whole = Trim(elbow, rod, 1, 1), *const common = Trim(elbow, rod, -1, -1);
    EXPECT_EQ(FindFaults(whole), "");
    const double sum = MeasureVolume(elbow) + MeasureVolume(rod);
    EXPECT_NEAR(MeasureVolume(whole) + MeasureVolume(common), sum, 0.05);
  }
}

// The lowest line of the rod dips by next to nothing through the edge between two faces of the ring, where one of the
// rod's own edges runs: its sections go on along both.
TEST_F(PlacedPipes, LieInTheUpperHalfOfARing) {
  VyrBody* const ring = MakeRingOfHalves(11, 4);
  const VyrMathPoint from(-22, 11 + 1.0585e-4, 4 - 1.122e-4);
  VyrBody* const rod =
      TurnAbout({from, kZ, kX ^ kZ, kX}, MakeOutline({from, kZ, kX}, {{0, 0}, {4, 0}, {4, 22}, {0, 22}}));
  EXPECT_NEAR(MeasureVolume(Trim(ring, rod, 1, 1)) + MeasureVolume(Trim(ring, rod, -1, -1)),
              MeasureVolume(ring) + MeasureVolume(rod), 0.01);
}

// Their walls should touch along a line and dip into each other: the rim at its end crosses on both sides of it.
TEST_F(PlacedPipes, HoldAConeThatLeansOnThem) {
  VyrMathVector up(-1, 0, -2);
  up.Normalize();
  const VyrMathPoint base = VyrMathPoint(3 - 2.1e-4, 1.2e-4, -10) - up * 12;
  VyrBody* const rod = TurnAbout(kAxis, MakeOutline({{0, 0, 0}, kX, kZ}, {{0, -12}, {3, -12}, {3, 12}, {0, 12}}));
  VyrBody* const cone = TurnAbout({base, kY, up ^ kY, up}, MakeOutline({base, kY, up}, {{0, 0}, {6, 0}, {0, 12}}));
  EXPECT_NEAR(MeasureVolume(Trim(rod, cone, 1, 1)), MeasureVolume(rod) + MeasureVolume(cone), 0.01);
}

// It ends in the plane that touches the ring from below, and three sections end side by side on its rim.
TEST_F(PlacedPipes, EndWithTheRingInWhichTheyStand) {
  VyrBody* const ring = MakeRingOfHalves(10, 3);
  const VyrMathPoint from(10, 4e-5, -3 + 1.9e-6);
  VyrBody* const rod = TurnAbout({from, kY, -kX, kZ}, MakeOutline({from, kY, kZ}, {{0, 0}, {3, 0}, {3, 10}, {0, 10}}));
  EXPECT_NEAR(MeasureVolume(Trim(ring, rod, 1, 1)) + MeasureVolume(Trim(ring, rod, -1, -1)),
              MeasureVolume(ring) + MeasureVolume(rod), 0.01);
}

// Both ends of the second rod touch the wall of the first one in a line, and the sections of the walls end beside that.
TEST_F(PlacedPipes, CrossEachOtherFromWallToWall) {
  const double aside = 5 * std::sqrt(0.5);
  VyrBody* const rod = Make({true, {0, 0, -5}, kX, kZ, 5, 0, 10});
  VyrBody* const across = Make({true, {-aside, -aside - 2e-5, -2 - 1.4e-4}, kY - kX, kX + kY, 5, 0, 10});
  EXPECT_NEAR(MeasureVolume(Trim(rod, across, 1, 1)) + MeasureVolume(Trim(rod, across, -1, -1)),
              MeasureVolume(rod) + MeasureVolume(across), 0.01);
}

// The second pipe begins where their walls should cross, and the axes miss each other.
TEST_F(PlacedPipes, MakeATeeThoughTheirAxesHardlyMissEachOther) {
  const double radius = 28, length = 4 * radius, tilt = 0.155733, around = 1.44447;
  const VyrMathVector along(std::cos(around) * std::cos(tilt), std::sin(around) * std::cos(tilt), std::sin(tilt));
  VyrMathVector side = along ^ kX;
  side.Normalize();
  VyrBody* const pipe = Make({true, {0, 0, -length}, kX, kZ, radius, 0, 2 * length});
  VyrBody* const branch = Make({true, {0, 6.16879e-5, 2.29844e-4}, side ^ along, along, radius, 0, length});
  const double common = 8 * radius * radius * radius / 3 / std::cos(tilt);
  EXPECT_NEAR(MeasureVolume(Trim(pipe, branch, 1, 1)), MeasureVolume(pipe) + MeasureVolume(branch) - common, 5);
}

// A rod that stands so far aside that its walls and those of the elbow part and meet again: what they have in common
// may not be found as a whole. Then nothing is united.
TEST_F(PlacedPipes, AreNotUnitedWithAnElbowWhereTheSectionEndsOpen) {
  VyrBody* const elbow = Turn({{12, 4}}, 0, VyrPIBY2);
  VyrBody* const rod = Make({true, {11.9997, 0, 5e-4}, {1, 5e-5, 0}, {-5e-5, 1, 0}, 4, 0, 20});
  const double sum = MeasureVolume(elbow) + MeasureVolume(rod), common = 448.66;
  try {
    EXPECT_NEAR(MeasureVolume(Trim(elbow, rod, 1, 1)), sum - common, 0.1);
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInHybOpInvalidPosition_ERR_6605");
  }
}

// It dips into the elbow by less than the resolution, along the way on which both run side by side.
TEST_F(PlacedPipes, LieOnAnElbowAHairsBreadthTooLow) {
  VyrBody* const elbow = Turn({{8, 5}}, 0, VyrPIBY2);
  VyrBody* const pipe = Make({true, {8, -10, 8 - 1e-4}, kX, kY, 3, 0, 20});
  EXPECT_NEAR(MeasureVolume(Trim(elbow, pipe, 1, 1)), MeasureVolume(elbow) + MeasureVolume(pipe), 0.01);
}

// It leans against the plate by less than the resolution all along, and may go through a fin on it.
TEST_F(PlacedPipes, LieOnAPlateTurnedByAHairsBreadth) {
  const struct {
    const char* name;
    double from, to, lowest, rise;
    bool hasFin;
  } cases[] = {{"reaches the plate only beyond its end", -3, 43, 40, -1e-6, false},
               {"reaches the plate where both end", 0, 40, 40, -1e-6, false},
               {"dips into the plate beyond its middle", -3, 43, 20, -1e-6, false},
               {"dips into the plate behind the fin", -3, 43, 0, -1e-6, true},
               {"dips into the plate before the fin", -3, 43, 20, 1e-6, true}};
  constexpr double kRadius = 3.5, kThickness = 1.5;
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* plate = Make({true, {0, 0, 0}, kX, kZ, 40, 40, 5});
    if (it.hasFin) plate = Trim(plate, Make({true, {7, 0, 5}, kX, kZ, kThickness, 40, 20}), 1, 1);
    const VyrMathPoint start(it.from, 26, 5 + kRadius + (it.from - it.lowest) * it.rise);
    VyrBody* const pipe = Make({true, start, kY, {1, 0, it.rise}, kRadius, 0, it.to - it.from});
    const double common = it.hasFin ? VyrPI * kRadius * kRadius * kThickness : 0;
    VyrBody* const both = Trim(plate, pipe, 1, 1);
    EXPECT_NEAR(MeasureVolume(both), MeasureVolume(plate) + MeasureVolume(pipe) - common, 0.01);
  }
}

// The pipe dips into the plate by less than the resolution, with an edge along its lowest line, which both have since.
TEST_F(PlacedPipes, ArePartedAlongTheirTouchWithAPlate) {
  constexpr double kRadius = 5, kDip = 3e-5, kThickness = 1.5;
  VyrBody* const fin = Make({true, {7, 0, 5}, kX, kZ, kThickness, 40, 20});
  VyrBody* const plate = Trim(Make({true, {0, 0, 0}, kX, kZ, 40, 40, 5}), fin, 1, 1);
  VyrBody* const pipe = Make({true, {-3, 26, 5 + kRadius - kDip}, -kZ, kX, kRadius, 0, 46});
  VyrBody* const both = Trim(plate, pipe, 1, 1);
  VyrBody* const above = Make({true, {-10, -10, 5}, kX, kZ, 60, 60, 30});
  const double common = VyrPI * kRadius * kRadius * kThickness;
  EXPECT_NEAR(MeasureVolume(Trim(both, above, -1, -1)), MeasureVolume(pipe) + MeasureVolume(fin) - common, 0.01);
  EXPECT_NEAR(MeasureVolume(Trim(both, above, 1, -1)), 8000, 0.01);
}
