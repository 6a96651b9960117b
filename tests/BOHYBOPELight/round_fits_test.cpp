#include "BodyMeasures.h"
#include "CutTest.h"
#include "TestBodies.h"
#include "TrimFactories.h"

namespace {

// Round parts that fit into each other or stand on each other, a few resolutions beside their place.
using RoundFits = CutTest;

}  // namespace

// One stands a little into the other one, or just on it.
TEST_F(RoundFits, UniteStackedDiscs) {
  const struct {
    const char* name;
    double radius, depth, turn, aside, larger;
  } cases[] = {{"a rim along a wall, over a line between two faces", 6, 0.004, 0.98, 0.00482, 0.00429},
               {"a wall that parts from the other one beside such a line", 6, 0.004, 2.2, 0.005, 0.004},
               {"the same, hardly deeper than the resolution", 4, 0.00122, 3.5, 0.0048, 0.00163},
               {"rims that cross twice, and stay together in between", 6, 0, 2.9, 0.003, 0.002},
               {"a wall within the resolution of the other one all round", 7, 0.006, kPi / 2, 0.0003, 0.001}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const double radius = it.radius + it.larger, level = 4 - it.depth;
    const VyrMathPoint foot(it.aside * std::cos(it.turn), it.aside * std::sin(it.turn), level);
    VyrBody* const low = Keep(Cylinder(AxisAt({0, 0, 0}, kY, -kX), it.radius, 4)(*factory_));
    VyrBody* const high = Keep(Cylinder(AxisAt(foot, kY, -kX), radius, 1)(*factory_));
    EXPECT_NEAR(MeasureVolume(Trim(low, high, 1, 1)), kPi * (it.radius * it.radius * level + radius * radius), 0.05);
  }
}

// Both cross at so flat an angle that they part a hair's breadth beside the rim of the cup.
TEST_F(RoundFits, PutABallBackIntoItsCup) {
  const struct {
    double radius, level;
    VyrMathVector aside;
    double smaller;
  } cases[] = {{3, -0.996, {0.00401, 0.0056, 0.01357}, 0.00031}, {4, 0, {-0.004024, -0.005728, 0.0136}, 0.004}};
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -20, -10}, 40, 40, 10)));
  for (const auto& [radius, level, aside, smaller] : cases) {
    const VyrMathPoint centre(0, 0, level);
    VyrBody* const cup = Trim(plate, Keep(Sphere(centre, radius)(*factory_)), 1, -1);
    VyrBody* const ball = Keep(Sphere(centre + aside, radius - smaller)(*factory_));
    const double high = radius + level, cap = kPi * high * high * (3 * radius - high) / 3;
    EXPECT_NEAR(MeasureVolume(Trim(cup, ball, 1, 1)), 16000 + cap, 1) << radius;
  }
}
