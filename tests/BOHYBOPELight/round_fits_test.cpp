#include "BodyMeasures.h"
#include "CutTest.h"
#include "TestBodies.h"
#include "TrimFactories.h"

namespace {

// Round parts that fit into each other or stand on each other, a few resolutions beside their place.
using RoundFits = CutTest;

}  // namespace

// The rim of one comes to the wall of the other beside a line between two faces, or leaves the other rim by no more
// than the resolution between two crossings.
TEST_F(RoundFits, UniteStackedDiscs) {
  const struct {
    double level, turn, aside, larger;
  } cases[] = {{1.996, 0.98, 0.00482, 0.00429}, {1.996, 2.2, 0.005, 0.004}, {2, 2.9, 0.003, 0.002}};
  VyrBody* const low = Keep(Cylinder(AxisAt({0, 0, 0}, kY, -kX), 6, 2)(*factory_));
  for (const auto& [level, turn, aside, larger] : cases) {
    const VyrMathPoint foot(aside * std::cos(turn), aside * std::sin(turn), level);
    const double radius = 6 + larger;
    VyrBody* const high = Keep(Cylinder(AxisAt(foot, kY, -kX), radius, 1)(*factory_));
    EXPECT_NEAR(MeasureVolume(Trim(low, high, 1, 1)), kPi * (36 * level + radius * radius), 0.01) << turn;
  }
}

// Both cross at so flat an angle that they part a hair's breadth beside the rim of the cup.
TEST_F(RoundFits, PutABallBackIntoItsCup) {
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -20, -10}, 40, 40, 10)));
  VyrBody* const cup = Trim(plate, Keep(Sphere({0, 0, -0.996}, 3)(*factory_)), 1, -1);
  VyrBody* const ball = Keep(Sphere({0.00401, 0.0056, -0.98243}, 2.99969)(*factory_));
  const double high = 2.004, cap = kPi * high * high * (9 - high) / 3;
  EXPECT_NEAR(MeasureVolume(Trim(cup, ball, 1, 1)), 16000 + cap, 0.3);
}
