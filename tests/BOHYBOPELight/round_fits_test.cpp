#include "BodyMeasures.h"
#include "CutTest.h"
#include "MovedBody.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrTopSkin.h"

namespace {

// Round parts that fit into each other or stand on each other, a few resolutions beside their place.
class RoundFits : public CutTest {
protected:
  VyrBody* Pin(const VyrMathPoint& foot, double radius, double height, double turn = 0) {
    const VyrMathVector x = kY * std::cos(turn) - kX * std::sin(turn);
    return Keep(Cylinder(AxisAt(foot, x, kZ ^ x), radius, height)(*factory_));
  }
  VyrBody* Plate(double level, double height) {
    return Keep(MakeFreeShells(MakeBox(*factory_, {-20, -20, level}, 40, 40, height)));
  }
  VyrBody* Wall(const VyrMathPoint& corner, const VyrMathVector& along) {
    return Keep(MakeSheet(*factory_, corner, along * 120, kZ * 120));
  }
  // Both halves are sound and make up the whole.
  void PartBy(VyrBody* wall, VyrBody* whole, double volume, double room) {
    VyrBody *const above = Trim(whole, wall, -1, -1), *const below = Trim(whole, wall, 1, -1);
    ASSERT_TRUE(above && below);
    EXPECT_NEAR(std::abs(MeasureVolume(above)) + std::abs(MeasureVolume(below)), volume, room);
  }
};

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
    VyrBody *const low = Pin({0, 0, 0}, it.radius, 4), *const high = Pin(foot, radius, 1);
    EXPECT_NEAR(MeasureVolume(Trim(low, high, 1, 1)), kPi * (it.radius * it.radius * level + radius * radius), 0.05);
  }
}

// Both cross at so flat an angle that they part a hair's breadth beside the rim of the cup.
TEST_F(RoundFits, PutABallBackIntoItsCup) {
  const struct {
    double radius, level;
    VyrMathVector aside;
    double smaller;
  } cases[] = {{3, -0.996, {0.00401, 0.0056, 0.01357}, 0.00031},
               {4, 0, {-0.004024, -0.005728, 0.0136}, 0.004},
               {5, -0.00757, {0, -0.00229, 0.00357}, 0}};
  VyrBody* const plate = Plate(-10, 10);
  for (const auto& [radius, level, aside, smaller] : cases) {
    const VyrMathPoint centre(0, 0, level);
    VyrBody* const cup = Trim(plate, Keep(Sphere(centre, radius)(*factory_)), 1, -1);
    VyrBody* const ball = Keep(Sphere(centre + aside, radius - smaller)(*factory_));
    const double high = radius + level, cap = kPi * high * high * (3 * radius - high) / 3;
    EXPECT_NEAR(MeasureVolume(Trim(cup, ball, 1, 1)), 16000 + cap, 1) << radius;
  }
}

// The seams of both run side by side, hardly farther apart than the resolution.
TEST_F(RoundFits, CutABallFromItsCup) {
  VyrBody* const cup = Trim(Plate(-10, 10), Keep(Sphere({0, -0.001, 1}, 5)(*factory_)), 1, -1);
  VyrBody* const rest = Trim(cup, Keep(Sphere({0, -0.0024, 1}, 5)(*factory_)), 1, -1);
  EXPECT_NEAR(MeasureVolume(rest), MeasureVolume(cup), 1);
}

// The wall runs along the seam of the cup, and within the resolution of that of the ball: the room between both is
// hardly wider.
TEST_F(RoundFits, CutABallInItsCupAlongBothSeams) {
  VyrBody* const cup = Trim(Plate(-10, 10), Keep(Sphere({0.001268, 0, -1}, 3)(*factory_)), 1, -1);
  VyrBody* const whole = Trim(cup, Keep(Sphere({0, -0.001, -1}, 3.000514)(*factory_)), 1, 1);
  PartBy(Wall({-60, 0, -60}, kX), whole, std::abs(MeasureVolume(whole)), 0.5);
}

// Their walls cross halfway between the seams of both bores, so near to these that all three seem to be one.
TEST_F(RoundFits, UniteBoredPlatesThatOverlap) {
  VyrBody* const low = Trim(Plate(-10, 10.0033), Pin({0, 0, -7}, 3, 12), 1, -1);
  VyrBody* const high = Trim(Plate(0, 10), Pin({0.005, 0, -5}, 3, 12), 1, -1);
  EXPECT_NEAR(MeasureVolume(Trim(low, high, 1, 1)), 32000 - kPi * 9 * 14, 1);
}

// Their rims run together for a while, and part near a seam.
TEST_F(RoundFits, UniteBoredPlatesWhoseRimsRunTogether) {
  const struct {
    const char* name;
    VyrMathPoint low, high;
    double turn, overlap, volume;
  } cases[] = {
      {"parting at just the resolution", {-0.002, -0.002, -5}, {-0.000827, -0.001 + 1e-9, -5}, 0, 0, 31717.2567},
      {"over a step that closes", {-0.0015, -0.001947, -6}, {0.000275, -0.000781, -5}, 0.6, 0.00124, 31658.7235}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const low = Trim(Plate(-10, 10), Pin(it.low, 3, 5 - it.low.GetZ()), 1, -1);
    VyrBody* const high = Trim(Plate(-it.overlap, 10), Pin(it.high, 3, 5 - it.low.GetZ(), it.turn), 1, -1);
    EXPECT_NEAR(MeasureVolume(Trim(low, high, 1, 1)), it.volume, 0.001);
  }
}

// Where the bores stand within the resolution of each other their rims are one, and the wall of the dowel passes
// between both skins there.
TEST_F(RoundFits, PutADowelIntoItsHalves) {
  VyrBody* const low = Trim(Plate(-9.996, 10), Pin({0.004, 0.001, -5.0007}, 4, 10), 1, -1);
  VyrBody* const high = Trim(Plate(0.004, 10), Pin({0, 0, -5}, 4, 10), 1, -1);
  VyrBody* const whole = Trim(low, high, 1, 1);
  const struct {
    double aside, larger, volume;
  } cases[] = {{-0.00438, 0, 31999.476}, {-0.003, 0, 31999.586}, {-0.003, -1e-6, 31999.586}, {-0.006, 0, 31999.346}};
  for (const auto& [aside, larger, volume] : cases) {
    SCOPED_TRACE(aside);
    EXPECT_NEAR(MeasureVolume(Trim(whole, Pin({aside, 0, -5}, 4 + larger, 10), 1, 1)), volume, 0.01);
  }
}

// The halves overlap by hardly more than the resolution: both ends of so short an edge are one place of the section.
TEST_F(RoundFits, PutADowelOverALowStep) {
  VyrBody* const low = Trim(Plate(-10, 10), Pin({0.000575, -0.001023, -5}, 4, 10, 0.843), 1, -1);
  VyrBody* const high = Trim(Plate(-0.001816, 10), Pin({0.001, 0, -5}, 4, 10), 1, -1);
  VyrBody* const dowel = Pin({0, 0.0005, -5}, 4.000353, 10);
  EXPECT_NEAR(MeasureVolume(Trim(Trim(low, high, 1, 1), dowel, 1, 1)), 31997.03, 0.1);
}

// The rim of the pin runs beside that of its bore, over the floor of the other one: what lies between them is left out.
TEST_F(RoundFits, PutAPinIntoOneOfTwoBoresThatCross) {
  VyrBody* const plate = Trim(Plate(-10, 10), Pin({0.002, 0.001763, -4}, 4, 9, 0.092), 1, -1);
  VyrBody* const bored = Trim(plate, Pin({5.682927, 0, -4}, 4, 9), 1, -1);
  VyrBody* const pin = Pin({0.0005, 0, -4}, 4.0012, 5, 0.2864);
  EXPECT_NEAR(MeasureVolume(Trim(bored, pin, 1, 1)), 15885.2, 0.1);
}

// The corners of both ways stand two resolutions apart, and so do the places where their rims and sides cross.
TEST_F(RoundFits, PutAShaftIntoAHubWithTheSameKeyway) {
  const auto cutWay = [&](VyrBody* body, const VyrMathPoint& corner, double height) {
    return Trim(body, Keep(MakeFreeShells(MakeBox(*factory_, corner, 2, 2, height))), 1, -1);
  };
  VyrBody* const hub = cutWay(Trim(Plate(0, 8), Pin({0, 0, -5}, 3, 20), 1, -1), {-0.999847, 2, -5}, 20);
  VyrBody* const shaft = cutWay(Pin({0, 0.0015, -5}, 3.0005, 20), {-0.998, 2, 0}, 8);
  EXPECT_NEAR(MeasureVolume(Trim(hub, shaft, 1, 1)), MeasureVolume(hub) + MeasureVolume(shaft), 0.1);
}

// What they have in common are slivers, whose sides come together beside their tips.
TEST_F(RoundFits, FindWhatADowelAndItsHalvesHaveInCommon) {
  VyrBody* const low = Trim(Plate(-10, 10), Pin({-0.0005, 0.001954, -6}, 3, 11, 0.8365), 1, -1);
  VyrBody* const high = Trim(Plate(-0.001, 10.001), Pin({-0.00182, 0.001, -5}, 3, 11, 4.106), 1, -1);
  VyrBody *const whole = Trim(low, high, 1, 1), *const dowel = Pin({0.001, -0.0015, -6}, 3.001736, 12);
  EXPECT_NEAR(MeasureVolume(Trim(whole, dowel, -1, -1)), 0.5, 0.02);
}

// The step in the bore is so narrow that the rim of the pin runs along both of its edges: it has the corners of both.
TEST_F(RoundFits, PutAPinOnANarrowStep) {
  VyrBody* const bore = Trim(Plate(-10, 10), Pin({0.0005, -0.001, -3}, 3, 8), 1, -1);
  VyrBody* const stepped = Trim(bore, Pin({0.001237, 0.000068, -2}, 3, 7, 4.9383), 1, -1);
  VyrBody* const pin = Pin({-0.000478, 0.000829, -2}, 2.999, 3, 0.5744);
  EXPECT_NEAR(MeasureVolume(Trim(stepped, pin, 1, 1)), MeasureVolume(stepped) + MeasureVolume(pin), 0.1);
}

// The narrow bore touches the wide one from within: the floor between both has a tip that the rim of the pin crosses.
TEST_F(RoundFits, PutAPinIntoABoreThatTouchesAWiderOne) {
  VyrBody* const bore = Trim(Plate(-10, 10), Pin({0.000001, 0.000001, -4}, 3, 9), 1, -1);
  VyrBody* const stepped = Trim(bore, Pin({1.999999, 0.00198, -3}, 5, 8, 0.3273), 1, -1);
  VyrBody* const pin = Pin({0, 0.0015, -4}, 3, 6, 3.9209);
  EXPECT_NEAR(MeasureVolume(Trim(stepped, pin, 1, 1)), MeasureVolume(stepped) + MeasureVolume(pin), 0.1);
}

// Over a step between both halves its wall leaves that of the one bore at one side of a seam, and that of the other one
// at the other side.
TEST_F(RoundFits, FindWhatADowelAndTheRoomForItHaveInCommon) {
  VyrBody* const low = Trim(Plate(-10, 10), Pin({0, 0, -4}, 2, 9, 1.36059), 1, -1);
  VyrBody* const high = Trim(Plate(-0.0015, 10.0015), Pin({0, -0.0005, -5}, 2, 9, 1.745175), 1, -1);
  VyrBody *const whole = Trim(low, high, 1, 1), *const dowel = Pin({-0.002, 0.0015, -4}, 2.00023, 8, 5.508985);
  EXPECT_NEAR(MeasureVolume(whole), 32000 - kPi * 4 * 8, 0.1);
  VyrBody* const common = Trim(whole, dowel, -1, -1);
  EXPECT_NEAR(common ? MeasureVolume(common) : 0, 0, 0.1);
}

// Between both walls, or between the edges of the bores, is a strip hardly wider than the resolution: all is filled.
TEST_F(RoundFits, FillTheRoomBetweenBoresWithADowel) {
  const struct {
    const char* name;
    VyrMathPoint low, high, dowel;
    double turn, turnOfDowel, smaller, overlap;
  } cases[] = {{"beside its rim",
                {0, 0.00137408993, -4},
                {0, 0.001, -5},
                {0, 0.00025278797745, -4},
                3.007331,
                0,
                0.00099168423,
                1e-6},
               {"over the step between both bores",
                {0.000637287884, 0, -6},
                {0.0005, 0.0005, -5},
                {-0.0005, -1e-6, -6},
                0.162770834,
                2.62545346,
                1e-6,
                0.0010148428953}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const double deep = -it.low.GetZ(), radius = deep == 4 ? 4 : 2;
    VyrBody* const low = Trim(Plate(-10, 10), Pin(it.low, radius, deep + 5), 1, -1);
    VyrBody* const high = Trim(Plate(-it.overlap, 10 + it.overlap), Pin(it.high, radius, deep + 5, it.turn), 1, -1);
    VyrBody* const dowel = Pin(it.dowel, radius - it.smaller, 2 * deep, it.turnOfDowel);
    EXPECT_NEAR(MeasureVolume(Trim(Trim(low, high, 1, 1), dowel, 1, 1)), 32000, 0.3);
  }
}

// Its wall stands out of that of the bore by hardly more than the resolution, all round.
TEST_F(RoundFits, CutAPinFromABushInItsPlate) {
  VyrBody* const plate = Trim(Plate(-10, 10), Pin({0.00195724, 0.00186431, -3}, 5, 8, 5.65424896), 1, -1);
  VyrBody* const ring = Pin({0.002, 0, -3}, 4.99860943, 3, 5.03989587);
  VyrBody* const whole = Trim(plate, Trim(ring, Pin({0, -0.0005, -10}, 3, 15), 1, -1), 1, 1);
  VyrBody* const pin = Pin({-0.00060144843, 0, -3}, 3.00069868292, 4, 3.86680991);
  EXPECT_NEAR(MeasureVolume(Trim(whole, pin, 1, -1)), 16000 - kPi * 9 * 3, 0.3);
}

// The key stands out of its way, or leaves a slot, by hardly more than the resolution: the rim of the hub runs along
// the end of the slot, or has one corner where the shaft has two.
TEST_F(RoundFits, PutAShaftWithANarrowKeyIntoItsHub) {
  struct Way {
    double x, y, wide, deep;
  };
  const struct {
    double radius, turn, turnOfShaft, larger;
    VyrMathVector bore, shaft;
    Way wayInHub, wayInShaft, key;
  } cases[] = {{5,
                0,
                2.5583900916,
                0.000859786,
                {0, 1e-6, 0},
                {-1e-6, -0.000578105775, 0},
                {-0.501878973, 4.000001, 1, 2.000499},
                {-0.498, 3.998, 1, 2.00052635},
                {-0.5, 4.00189284818, 1, 1.99610715}},
               {3,
                0.513263889398,
                0,
                0.0005,
                {-1e-6, 0, 0},
                {-8.5426589e-05, 0, 0},
                {-0.999, 2.000001, 2, 1.998999},
                {-1, 1.999471975, 2, 2.000528025},
                {-0.998417325540, 2.002, 2, 1.997999}}};
  const auto block = [&](const Way& way, double level, double high) {
    return Keep(MakeFreeShells(MakeBox(*factory_, {way.x, way.y, level}, way.wide, way.deep, high)));
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.radius);
    VyrBody* const bored = Trim(Plate(0, 8), Pin(VyrMathPoint(0, 0, -5) + it.bore, it.radius, 20, it.turn), 1, -1);
    VyrBody* const hub = Trim(bored, block(it.wayInHub, -5, 20), 1, -1);
    VyrBody* const pin = Pin(VyrMathPoint(0, 0, -5) + it.shaft, it.radius + it.larger, 20, it.turnOfShaft);
    VyrBody* const shaft = Trim(Trim(pin, block(it.wayInShaft, 0, 8), 1, -1), block(it.key, 0, 8), 1, 1);
    EXPECT_NEAR(MeasureVolume(Trim(hub, shaft, 1, 1)), MeasureVolume(hub) + MeasureVolume(shaft), 0.3);
  }
}

// A corner of the dowel gives way to one of the section beside it: in the result, not in the dowel.
TEST_F(RoundFits, PutADowelIntoItsHalvesAndTakeItOutAgain) {
  VyrBody* const low = Trim(Plate(-9.995, 10), Pin({0.001, 0.003, -3.00465}, 4, 8), 1, -1);
  VyrBody* const high = Trim(Plate(0, 10), Pin({0.001, 0.000494, -5}, 4, 8), 1, -1);
  VyrBody *const whole = Trim(low, high, 1, 1), *const dowel = Pin({0.00005, 0.001, -3}, 4.003, 6);
  EXPECT_NEAR(MeasureVolume(Trim(whole, dowel, 1, 1)), 31991.766, 0.01);
  EXPECT_NEAR(MeasureVolume(Trim(whole, dowel, 1, -1)), 31689.722, 0.01);
}

// The rims cross at a seam of the bore and once more, and never get clear of each other between both places.
TEST_F(RoundFits, PutAPinIntoABoreOfItsWidth) {
  VyrBody* const plate = Trim(Plate(-10, 10), Pin({-0.001, 0.001, -3}, 6, 8), 1, -1);
  EXPECT_NEAR(MeasureVolume(Trim(plate, Pin({0, 0, -3}, 5.999, 3, 2.5), 1, 1)), 15999.88, 0.01);
}

// The room beside the dowel is hardly wider than the resolution, and an edge of the bores that lies on its wall ends
// inside.
TEST_F(RoundFits, PutATurnedDowelIntoItsHalves) {
  VyrBody* const low = Trim(Plate(-10, 10), Pin({-0.001587, 0.000855, -6}, 2, 11), 1, -1);
  VyrBody* const high = Trim(Plate(-0.0005, 10), Pin({0, 0.001, -5}, 2, 11), 1, -1);
  VyrBody* const whole = Trim(low, high, 1, 1);
  VyrBody* const dowel = Pin({-0.001496, -0.000407, -6}, 2.0005, 12, 1.3);
  EXPECT_NEAR(MeasureVolume(Trim(whole, dowel, 1, 1)), 31999.17, 0.02);
  EXPECT_NEAR(MeasureVolume(Trim(whole, dowel, 1, -1)), 31848.29, 0.02);
}

// The dowel leaves room in its bores that is thinner than the resolution on one side and thicker on the other one.
TEST_F(RoundFits, CutThroughADowelBetweenItsHalves) {
  const struct {
    const char* name;
    double depth, overlap;
    VyrMathVector lowBore, highBore, dowel;
    VyrMathPoint corner;
    VyrMathVector along;
  } cases[] = {{"where the room is closed by two rims in one place",
                4,
                0,
                {0, 0.000987, -0.003},
                {-0.001663, 0.001, 0.003},
                {0, -0.004929, 0.002},
                {-60, -0.6, -60},
                kX},
               {"where two edges beside it become one with an edge of the dowel",
                6,
                0.004473,
                {0.003, 0, -0.002},
                {0, 0.001, 0},
                {-0.003, 0.001, 0},
                {0.005, -60, -60},
                kY}};
  constexpr double kRadius = 4;
  const auto makeHalf = [&](double level, double height, const VyrMathPoint& foot, double deep) {
    return Trim(Plate(level, height), Pin(foot, kRadius, deep), 1, -1);
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const low = makeHalf(-10, 10 + it.overlap, VyrMathPoint(0, 0, -it.depth) + it.lowBore, it.depth + 5);
    VyrBody* const high = makeHalf(0, 10, VyrMathPoint(0, 0, -5) + it.highBore, it.depth + 5);
    VyrBody* const dowel = Pin(VyrMathPoint(0, 0, -it.depth) + it.dowel, kRadius, 2 * it.depth);
    PartBy(Wall(it.corner, it.along), Trim(Trim(low, high, 1, 1), dowel, 1, 1), 32000, 1);
  }
}

// The room beside the dowel ends in a tip that is thinner than the resolution: the upper plate cuts both its walls
// there.
TEST_F(RoundFits, UniteAPlateWithADowelInItsHalf) {
  VyrBody* const low = Trim(Plate(-9.998, 10), Pin({0, -0.0039, -4}, 3, 9), 1, -1);
  VyrBody* const high = Trim(Plate(-0.001, 10), Pin({0, -0.005, -5}, 3, 9), 1, -1);
  VyrBody* const withDowel = Trim(low, Pin({0.001, 0, -3.997}, 3, 8), 1, 1);
  EXPECT_NEAR(MeasureVolume(Trim(withDowel, high, 1, 1)), 1600 * 19.997, 1);
}

// It touches its bore along both seams: the room on either side of these is cut by itself.
TEST_F(RoundFits, UniteAPlateWithADowelThatTouchesItsBore) {
  VyrBody* const low = Trim(Plate(-9.999, 10), Pin({0, 0, -6.00154}, 5, 11), 1, -1);
  VyrBody* const high = Trim(Plate(-0.005, 10), Pin({-0.004, 0, -5}, 5, 11), 1, -1);
  VyrBody* const withDowel = Trim(low, Pin({0, -0.001, -6.004}, 4.99835, 12), 1, 1);
  EXPECT_NEAR(MeasureVolume(Trim(withDowel, high, 1, 1)), 1600 * 19.994, 1.5);
}

// The plates are as far apart as the resolution, and so are the rims of the bores where the dowel passes the upper one.
TEST_F(RoundFits, PutAPlateAResolutionAboveAPlateWithADowel) {
  VyrBody* const low = Trim(Plate(-10, 10), Pin({-0.002629, -0.003, -6.996}, 3, 12), 1, -1);
  VyrBody* const high = Trim(Plate(0.001, 10), Pin({-0.003678, 0, -4.995824}, 3, 12), 1, -1);
  VyrBody* const withDowel = Trim(low, Pin({0.003418, -0.001323, -7}, 3.004913, 14), 1, 1);
  for (const double turn : {0.0, 0.8, 1.4}) {
    const VyrMathTransformation motion(turn, VyrMathLine(VyrMathO, VyrMathVector(1, 2, 0)));
    VyrBody *const first = Keep(MakeMoved(withDowel, motion)), *const second = Keep(MakeMoved(high, motion));
    EXPECT_NEAR(MeasureVolume(Trim(first, second, 1, 1)), 32000, 2);
  }
}

// It stands out on one side, and leaves less room than the resolution on the other one. Turned parts are no nearer to
// each other than the same ones upright.
TEST_F(RoundFits, PutAPlateOverADowelInAnyDirection) {
  VyrBody* const low = Trim(Plate(-10.0014, 10), Pin({0.004, -0.0025, -2.9977}, 2, 8), 1, -1);
  VyrBody* const high = Trim(Plate(0.0034, 10), Pin({0, -0.00167, -5.001}, 2, 8), 1, -1);
  VyrBody* const withDowel = Trim(low, Pin({0, 0, -3}, 2.0012, 6), 1, 1);
  for (const double turn : {0.0, 0.7, 1.4}) {
    const VyrMathTransformation motion(turn, VyrMathLine(VyrMathO, VyrMathVector(1, 2, 0)));
    VyrBody *const first = Keep(MakeMoved(withDowel, motion)), *const second = Keep(MakeMoved(high, motion));
    EXPECT_NEAR(MeasureVolume(Trim(first, second, 1, 1)), 32000, 1);
  }
}

// It stays within the resolution of the wall on one side, where the seams of both begin.
TEST_F(RoundFits, PressADowelIntoATighterBore) {
  VyrBody* const low = Trim(Plate(-9.996, 10), Pin({0.00056881, -0.00094117, -2.998}, 5, 8), 1, -1);
  VyrBody* const dowel = Pin({0, -0.005, -2.999}, 5.005, 6);
  EXPECT_NEAR(MeasureVolume(Trim(low, dowel, 1, 1)), 16000 + kPi * 5.005 * 5.005 * 2.997, 0.5);
}

// Where both walls cross, the pin stands out from that of the bore by less than the resolution.
TEST_F(RoundFits, BoreAPinOutOfItsPlate) {
  VyrBody* const plate = Trim(Plate(-9.99744, 10), Pin({0, 0.00289, -2.999}, 6, 8), 1, -1);
  VyrBody* const whole = Trim(plate, Pin({0.002, 0, -3.00329}, 5.99673, 4), 1, 1);
  VyrBody* const rest = Trim(whole, Pin({0.00022, 0.003, -15}, 6, 30), 1, -1);
  EXPECT_NEAR(MeasureVolume(rest), 16000 - kPi * 36 * 10, 0.5);
}

// Surfaces begin a hair's breadth beside each other, and the cut runs there.
TEST_F(RoundFits, PartBesideTheirSeams) {
  const auto ball = [&](const VyrMathPoint& centre, double radius, const VyrMathVector& x, const VyrMathVector& y) {
    return Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt(centre, x, y), radius)));
  };
  const struct {
    const char* name;
    std::function<VyrBody*()> make;
    double at;
  } cases[] = {{"discs that stand in each other",
                [&] {
                  return Trim(Pin({0.00242, 0, 0}, 6, 3), Pin({-0.001, 0, 2.99641}, 6, 3), 1, 1);
                },
                0},
               {"halfway between the corners of a rim",
                [&] {
                  return Trim(Pin({0, 0, -6}, 3, 12), ball({-0.002, 0, 0}, 5, kY, -kX), -1, -1);
                },
                -0.001},
               {"through the pole of a ball, beside an edge",
                [&] {
                  VyrBody* const cup = Trim(ball({0, 0, 0}, 4, kX, kY), Keep(Level(0)(*factory_)), -1, -1);
                  return Trim(cup, Keep(MakeSheet(*factory_, {-20, 0.0019, -20}, kX * 40, kZ * 40)), -1, -1);
                },
                0},
               {"a pin that stays within the resolution of its bore on one side",
                [&] {
                  VyrBody* const ring = Trim(Pin({0, 0, 4}, 9, 3), Pin({0, 0, -5}, 6, 30), 1, -1);
                  return Trim(Pin({0.00067, 0.00189, 0}, 6.00119, 7.00052), ring, 1, 1);
                },
                0.0003},
               {"across the widest place between two rims",
                [&] {
                  VyrBody* const low = Trim(Plate(-10, 10), Pin({0, -0.003, -3.003}, 6, 8), 1, -1);
                  VyrBody* const high = Trim(Plate(0.001, 10), Pin({0, 0.00256, -5}, 6, 8), 1, -1);
                  VyrBody* const whole = Trim(Trim(low, Pin({0, 0.00118, -3}, 6, 6), 1, 1), high, 1, 1);
                  return Trim(whole, Keep(Level(0.00359)(*factory_)), 1, -1);
                },
                0},
               {"just below the joint of two plates, whose dowel crosses its bore halfway between both seams",
                [&] {
                  VyrBody* const low = Trim(Plate(-10, 10), Pin({0, 0, -5}, 2, 10), 1, -1);
                  VyrBody* const high = Trim(Plate(0, 10), Pin({0, 0.002, -4.997}, 2, 10), 1, -1);
                  VyrBody* const whole = Trim(Trim(low, Pin({0.004, 0, -5}, 2, 10), 1, 1), high, 1, 1);
                  return Trim(whole, Keep(Level(-0.002)(*factory_)), 1, -1);
                },
                0},
               {"between the poles of a ball and its cup",
                [&] {
                  VyrBody* const cup = Trim(Plate(-10, 10), ball({0, 0, 1}, 4, kX, kY), 1, -1);
                  VyrBody* const whole = Trim(cup, ball({-0.002958, 0.003, 1}, 4, kX, kY), 1, 1);
                  return Trim(whole, Keep(Level(-1.5483)(*factory_)), 1, -1);
                },
                -0.001},
               {"between the corners that the seams of a ball and its cup have beside their poles",
                [&] {
                  VyrBody* const cup = Trim(Plate(-10, 10), ball({0.001, 0, -0.0026}, 6, kX, kY), 1, -1);
                  VyrBody* const whole = Trim(cup, ball({-0.00306, -0.002, -0.0026}, 6, kX, kY), 1, 1);
                  return Trim(whole, Wall({-60, 2.6461, -60}, kX), -1, -1);
                },
                0},
               {"a ball over its cup, parted a resolution beside the cup's seam before",
                [&] {
                  VyrBody* const cup = Trim(Plate(-9.999, 10), ball({0.002, 0, 1}, 4, kX, kY), 1, -1);
                  VyrBody* const whole = Trim(cup, ball({0.004, -0.003287, 1.001457}, 4, kX, kY), 1, 1);
                  return Trim(whole, Wall({-60, 0.001, -60}, kX), -1, -1);
                },
                0.00058},
               {"beside the poles of a ball and its cup",
                [&] {
                  VyrBody* const cup = Trim(Plate(-10, 10), ball({-0.00414, 0.0047, 1}, 7, kX, kY), 1, -1);
                  VyrBody* const whole = Trim(cup, ball({0, 0, 1}, 7, kX, kY), 1, 1);
                  return Trim(whole, Wall({-60, 0.002, -60}, kX), -1, -1);
                },
                -0.001}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const whole = it.make();
    VyrBody* const wall = Keep(MakeSheet(*factory_, {it.at, -20, -20}, kY * 40, kZ * 40));
    const double volume = std::abs(MeasureVolume(whole));
    for (const int side : {-1, 1}) {
      VyrBody* const half = Trim(whole, wall, side, -1);
      EXPECT_NEAR(std::abs(MeasureVolume(half)), volume / 2, 0.5);
    }
  }
}

// Between the seam and the edge beside it the second wall leads through the pole, hardly farther than the resolution.
TEST_F(RoundFits, PartABallTwiceBesideItsPoleInAnyDirection) {
  for (const double turn : {0.0, 0.75, 2.4}) {
    const VyrMathTransformation motion(turn, VyrMathLine(VyrMathO, VyrMathVector(1, 2, 0)));
    const auto turned = [&](VyrBody* body) { return Keep(MakeMoved(body, motion)); };
    VyrBody* const ball = turned(Keep(Sphere({0, -0.00047, 0}, 8)(*factory_)));
    VyrBody* const half = Trim(ball, turned(Wall({-60, 0.0009, -60}, kX)), -1, -1);
    PartBy(turned(Wall({0, -60, -60}, kY)), half, std::abs(MeasureVolume(half)), 0.01);
  }
}

// The upper one stands out from the lower one by just the resolution where the wall passes: rounding would tell whether
// the step there is a face.
TEST_F(RoundFits, PartStackedDiscsAcrossTheStepBetweenThem) {
  const VyrMathAxis frame = VyrMathAxis::FromNormal({0, 0, 0}, {1, 2, 3});
  const VyrMathVector x = frame.GetFirstDirection(), y = frame.GetSecondDirection();
  const auto makeDisc = [&](const VyrMathPoint& foot, double radius, double height) {
    return Keep(Cylinder(AxisAt(foot, y, -x), radius, height)(*factory_));
  };
  VyrBody* const low = makeDisc(frame.FromFrame(-0.004, 0, 0.001), 4, 1);
  VyrBody* const whole = Trim(low, makeDisc(frame.FromFrame(0, 0.00376985, 1), 3.997, 2), 1, 1);
  const VyrMathPoint corner = frame.FromFrame(-60, 0, -60);
  PartBy(Keep(MakeSheet(*factory_, corner, x * 120, frame.GetThirdDirection() * 120)), whole,
         std::abs(MeasureVolume(whole)), 0.1);
}

// Both touch along a line, and stay within the resolution of each other beside it.
TEST_F(RoundFits, PartABallInItsGroove) {
  const struct {
    const char* name;
    VyrMathPoint disc, ring;
    double radius, groove;
    VyrMathPoint ball, corner;
    VyrMathVector along;
  } cases[] = {{"where the section comes back within the resolution",
                {0.002, 0, -1.5},
                {0, 0, 0},
                9,
                1.5,
                {8.99876, 0.00394, 0},
                {-60, 0, -60},
                kX},
               {"where the section ends beside a corner of the groove",
                {0, 0, -2},
                {0.0038, 0, 0},
                7,
                2,
                {-0.001, 7, 0},
                {-0.002, -60, -60},
                kY},
               {"along the seam of the ball, from where both part to the groove's widest line",
                {0, 0.0021, -1.4964},
                {0, 0, 0},
                6,
                1.5,
                {6, 0, -0.004},
                {-60, 0, -60},
                kX}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt(it.ring, kY, -kX), it.radius, it.groove)));
    VyrBody* const disc = Trim(Pin(it.disc, it.radius - it.groove / 2, 2 * it.groove), ring, 1, -1);
    VyrBody* const whole = Trim(disc, Keep(Sphere(it.ball, it.groove)(*factory_)), 1, 1);
    const double half = std::abs(MeasureVolume(whole)) / 2;
    for (const int side : {-1, 1}) {
      EXPECT_NEAR(std::abs(MeasureVolume(Trim(whole, Wall(it.corner, it.along), side, -1))), half, 0.3);
    }
  }
}

// The wall passes the corner in which the grooves of both rings meet on the ball.
TEST_F(RoundFits, PartABallBetweenTwoRings) {
  const auto makeGroove = [&](const VyrMathPoint& centre) {
    return Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt(centre, kY, -kX), 7, 1.5)));
  };
  VyrBody* const inner = Trim(Pin({0, -0.004, -1.5}, 6.25, 3), makeGroove({0, 0.001, 0}), 1, -1);
  VyrBody* const withBall = Trim(inner, Keep(Sphere({-6.9997, -0.0013, 0}, 1.5)(*factory_)), 1, 1);
  VyrBody* const pipe = Trim(Pin({0, 0, -1.505}, 10, 3), Pin({0, 0, -10}, 7.75, 20), 1, -1);
  VyrBody* const whole = Trim(withBall, Trim(pipe, makeGroove({0.0015, 0, 0}), 1, -1), 1, 1);
  PartBy(Wall({-60, 0.003, -60}, kX), whole, std::abs(MeasureVolume(whole)), 1);
}

// On one side the ball reaches into the cup by a little more than the resolution, on the other one it leaves as much.
TEST_F(RoundFits, PartABallInItsCup) {
  VyrBody* const cup = Trim(Plate(-10.004, 10), Keep(Sphere({0.0018, -0.0028, -1.004}, 4)(*factory_)), 1, -1);
  VyrBody* const whole = Trim(cup, Keep(Sphere({0.002, -0.004, -1.0031}, 4)(*factory_)), 1, 1);
  VyrBody* const half = Trim(whole, Wall({-60, 0.001, -60}, kX), -1, -1);
  PartBy(Wall({-0.0015, -60, -60}, kY), half, std::abs(MeasureVolume(half)), 1);
}

// The slit between both is so narrow at the first wall that a look across it from the cup sees the ball.
TEST_F(RoundFits, PartABallOverItsCupTwice) {
  VyrBody* const cup = Trim(Plate(-10, 10), Keep(Sphere({0, 0, -0.0043}, 3)(*factory_)), 1, -1);
  VyrBody* const whole = Trim(cup, Keep(Sphere({0.001, 0, 0.0001}, 3)(*factory_)), 1, 1);
  VyrBody* const half = Trim(whole, Wall({-60, 2.208, -60}, kX), -1, -1);
  PartBy(Wall({-0.0033, -60, -60}, kY), half, std::abs(MeasureVolume(half)), 0.01);
}

// The plates overlap by little, with bores of one size.
TEST_F(RoundFits, CutAPlateWithItsPinByTheNextPlate) {
  constexpr double kOverlap = 0.0042, kBore = 36 * kPi;
  VyrBody* const low = Trim(Plate(-10, 10), Pin({0, 0, -7}, 6, 12), 1, -1);
  VyrBody* const high = Trim(Plate(-kOverlap, 10), Pin({0, 0, -5}, 6, 12), 1, -1);
  VyrBody* const rest = Trim(Trim(low, Pin({-0.0049, 0.001, -7.0026}, 6, 14), 1, 1), high, 1, -1);
  EXPECT_NEAR(MeasureVolume(rest), 16000 - kOverlap * (1600 - kBore) + 6.9974 * kBore, 1);
}

// The wall of the disc is within the resolution of the ball from its rim to the widest place of that.
TEST_F(RoundFits, CutABallByADiscOfItsSize) {
  VyrBody* const ball = Keep(Sphere({0.002609, 0, 0}, 7)(*factory_));
  VyrBody* const rest = Trim(ball, Pin({0.001, 0, -0.002671}, 7.000817, 2), 1, -1);
  const double cap = kPi * 25 * (21 - 5) / 3, half = kPi * 343 * 2 / 3;
  PartBy(Wall({-60, -1.63, -60}, kX), rest, half + cap, 1);
}

// They cross beside the seam of the ball, which hardly dips into the wall of the disc there.
TEST_F(RoundFits, TakeWhatABallAndADiscOfItsSizeHaveInCommon) {
  VyrBody* const common = Trim(Keep(Sphere({0, 0, 0}, 9)(*factory_)), Pin({0, 0.00457, -0.00375}, 9, 2), -1, -1);
  EXPECT_NEAR(MeasureVolume(common), kPi * (81 * 2 - 8. / 3), 0.1);
}

// The rim on which the disc leaves the ball runs into that level just beside the wall.
TEST_F(RoundFits, CutADiscInABallWhereItsRimEnds) {
  VyrBody* const ball = Keep(Sphere({0, 0.002, 0.00419144}, 6)(*factory_));
  VyrBody* const disc = Pin({0.00228226, 0.001, 0.99720524}, 5.91739099, 2);
  VyrBody* const level = Keep(MakeSheet(*factory_, {-60, -60, 1}, kX * 120, kY * 120));
  VyrBody* const half = Trim(Trim(ball, disc, 1, 1), level, 1, -1);
  for (const int side : {-1, 1}) {
    VyrListPtrVyrDomain shells;
    Trim(half, Wall({0, -60, -60}, kY), side, -1)->GetAllDomains(shells, 2, 2);
    for (const VyrDomain* const shell : shells) EXPECT_TRUE(shell->IsClosed());
  }
}

// The step from its floor to the level of the second cut is hardly higher than the gap of its edge, and the wall parts
// it.
TEST_F(RoundFits, PartABallAcrossTheLowStepThatADiscHasLeft) {
  VyrBody* const ball = Keep(Sphere({0, -0.0000605, 0}, 9)(*factory_));
  VyrBody* const rest = Trim(ball, Pin({0.002, 0.004712, 2.996036}, 8.488384, 2), 1, -1);
  VyrBody* const half = Trim(rest, Keep(MakeSheet(*factory_, {-60, -60, 3.001975}, kX * 120, kY * 120)), 1, -1);
  PartBy(Wall({-0.002, -60, -60}, kY), half, std::abs(MeasureVolume(half)), 0.5);
}

// The room between both is narrower than the resolution on one side, and nowhere much wider.
TEST_F(RoundFits, PutARingOnAPinOfItsWidth) {
  VyrBody* const ring = Trim(Pin({0, -0.005, 2.000213}, 8, 3), Pin({0, 0.001706, -5}, 5, 30), 1, -1);
  VyrBody* const pin = Pin({-0.000874, 0, 0.002}, 4.998, 12);
  EXPECT_NEAR(MeasureVolume(Trim(pin, ring, 1, 1)), MeasureVolume(pin) + MeasureVolume(ring), 0.5);
}

// The pin crosses its bore halfway between the seams of both: the walls there are one along a seam, without a strip.
TEST_F(RoundFits, CutARingAcrossItsPin) {
  VyrBody* const ring = Trim(Pin({0.005, 0, 2.995}, 7, 3), Pin({0.005, 0, -5}, 5, 30), 1, -1);
  VyrBody* const whole = Trim(Pin({0, 0, -0.002}, 5, 6), ring, 1, 1);
  VyrBody* const level = Keep(MakeSheet(*factory_, {-60, -60, 3}, kX * 120, kY * 120));
  for (const int side : {-1, 1}) {
    VyrListPtrVyrDomain shells;
    Trim(whole, level, side, -1)->GetAllDomains(shells, 2, 2);
    for (const VyrDomain* const shell : shells) EXPECT_TRUE(shell->IsClosed());
  }
}

// What is left of the room between both closes just below the upper face, which the wall cuts there.
TEST_F(RoundFits, CutThroughARingOnItsPin) {
  VyrBody* const ring = Trim(Pin({-0.000703, 0, 3}, 6, 3), Pin({0, 0, -5}, 5, 30), 1, -1);
  VyrBody* const whole = Trim(Pin({0.00173, 0, -0.004428}, 5, 12), ring, 1, 1);
  VyrBody* const level = Keep(MakeSheet(*factory_, {-60, -60, 5.999}, kX * 120, kY * 120));
  PartBy(Wall({-0.00105, -60, -60}, kY), Trim(whole, level, 1, -1), kPi * (25 * 3 + 36 * 3), 1);
}

// The wall runs along the seam of the bore, and just the resolution beside that of the dowel.
TEST_F(RoundFits, CutADowelInItsBoreBesideBothSeams) {
  VyrBody* const plate = Trim(Plate(-10, 10), Pin({-0.001, 0.004, -6}, 6, 11), 1, -1);
  VyrBody* const whole = Trim(plate, Pin({0, 0, -6}, 5.995394, 12), 1, 1);
  PartBy(Wall({-0.001, -60, -60}, kY), whole, std::abs(MeasureVolume(whole)), 0.5);
}

TEST_F(RoundFits, CutABearingThroughItsBall) {
  const struct {
    const char* name;
    double radius;
    VyrMathVector disc, innerGroove;
    std::vector<VyrMathPoint> balls;
    VyrMathVector pipe, bore;
    double level;
  } cases[] = {{"the groove lies on the ball: one edge of the section cuts both",
                7,
                {0, 0.003, -0.002},
                {0.001, -0.001, -0.0037},
                {{-7, 0.0031, 0}},
                {0.004, 0, 0.003},
                {0.005, 0, 0},
                0},
               {"beside the place where the line between both comes to the widest one of the groove",
                8,
                {0.004627, 0.001608, 0},
                {0.002, 0.002328, 0},
                {{8, -0.002, 0.002885}, {2.472136, -7.608452, -0.002}},
                {0.000391, -0.005, 0.004804},
                {0, -0.004, -0.005},
                0.000004}};
  constexpr double kBall = 1.5;
  const VyrMathPoint low(0, 0, -kBall);
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const auto groove = [&](const VyrMathPoint& centre) {
      return Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt(centre, kY, -kX), it.radius, kBall)));
    };
    VyrBody* const disc = Pin(low + it.disc, it.radius - kBall / 2, 2 * kBall);
    VyrBody* inner = Trim(disc, groove(VyrMathO + it.innerGroove), 1, -1);
    for (const VyrMathPoint& ball : it.balls) inner = Trim(inner, Keep(Sphere(ball, kBall)(*factory_)), 1, 1);
    VyrBody* const bore = Pin(VyrMathPoint(0, 0, -10) + it.bore, it.radius + kBall / 2, 20);
    VyrBody* const pipe = Trim(Pin(low + it.pipe, it.radius + 2 * kBall, 2 * kBall), bore, 1, -1);
    VyrBody* const whole = Trim(inner, Trim(pipe, groove(VyrMathO), 1, -1), 1, 1);
    PartBy(Wall({-60, it.level, -60}, kX), whole, std::abs(MeasureVolume(whole)), 1);
  }
}

// The wall runs within the resolution of the line on which the ball touches its groove: a strip of the ball beside it
// has no width.
TEST_F(RoundFits, CutABallAlongTheLineOnItsGroove) {
  VyrBody* const groove = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, 0.005, 0}, kY, -kX), 6, 1.5)));
  VyrBody* const inner = Trim(Pin({-0.00025, 0.003, -1.5}, 5.25, 3), groove, 1, -1);
  VyrBody* const whole = Trim(inner, Keep(Sphere({6, -0.002, 0}, 1.5)(*factory_)), 1, 1);
  PartBy(Wall({-60, 0, -60}, kX), whole, std::abs(MeasureVolume(whole)), 1);
}

TEST_F(RoundFits, UniteABallWithItsGroove) {
  const struct {
    const char* name;
    double major, minor;
    VyrMathVector disc, groove;
    VyrMathPoint ball;
    double larger;
  } cases[] = {{"over its rim on a short way, where the seam of the ball and the line on which both touch cross that",
                6,
                1.5,
                {0, 0.001, -0.005},
                {0, -0.005, 0.000985},
                {6, 0.003704, 0},
                0},
               {"they cross above and below the middle of the seam, which hardly leaves the groove there",
                7,
                2,
                {0.00238, -0.004313, 0.002},
                {0, 0, 0},
                {7.003, -0.003, 0},
                0.002996}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const double discRadius = it.major - it.minor / 2, radius = it.minor + it.larger;
    VyrBody* const groove =
        Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt(VyrMathO + it.groove, kY, -kX), it.major, it.minor)));
    VyrBody* const disc = Pin(VyrMathPoint(0, 0, -it.minor) + it.disc, discRadius, 2 * it.minor);
    VyrBody* const inner = Trim(disc, groove, 1, -1);
    VyrBody* const whole = Trim(inner, Keep(Sphere(it.ball, radius)(*factory_)), 1, 1);
    EXPECT_NEAR(std::abs(MeasureVolume(whole)), std::abs(MeasureVolume(inner)) + 4 * kPi * radius * radius * radius / 3,
                0.1);
  }
}

// The seam of the groove leaves the ball just before its end, and is as good as on it from there.
TEST_F(RoundFits, PutABallOntoTheSeamOfItsGroove) {
  VyrBody* const groove = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, -0.0020689, 0.003}, kY, -kX), 8, 2)));
  VyrBody* const inner = Trim(Pin({-0.001396, 0, -2}, 7, 4), groove, 1, -1);
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt({-0.002, -8, 0}, kX, kY), 1.9979274)));
  EXPECT_NEAR(MeasureVolume(Trim(inner, ball, 1, 1)), MeasureVolume(inner) + MeasureVolume(ball), 0.01);
}

// The line on which both touch meets the rim at a flat angle, and crosses a strip between two seams that is narrower
// than the room below the rim.
TEST_F(RoundFits, PutABallIntoABoreUnderASlope) {
  VyrBody* const slope = Keep(MakeSheet(*factory_, {-60, -64, -9}, {120, 8, 0}, {0, 120, 18}));
  VyrBody* const bore = Keep(Cylinder(AxisAt({0, 0, -20}, kX, kY), 5, 40)(*factory_));
  VyrBody* const plate = Trim(Trim(Plate(-10, 20), slope, 1, -1), bore, 1, -1);
  for (const auto& [turn, larger] : {std::pair(-0.004, 0.0), {0.004, 0.00005}}) {
    const VyrMathAxis axis = AxisAt({0, 0, 0}, {1, turn, 0}, {-turn, 1, 0});
    VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, axis, 5 + larger)));
    EXPECT_NEAR(MeasureVolume(Trim(plate, ball, 1, 1)), MeasureVolume(plate) + MeasureVolume(ball), 0.05) << turn;
  }
}

// They cross along a line that comes over the seam of the groove and turns back.
TEST_F(RoundFits, PutABallIntoTheGrooveOfAnOuterRing) {
  VyrBody* const groove = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, 0, 0.0046577}, kY, -kX), 8, 2)));
  VyrBody* const pipe = Trim(Pin({-0.005, -0.002, -2}, 12, 4), Pin({0, 0, -10}, 9, 20), 1, -1);
  VyrBody* const race = Trim(pipe, groove, 1, -1);
  VyrBody* const ball = Keep(Sphere({-4.0046346, -6.9255537, -0.002}, 2)(*factory_));
  EXPECT_NEAR(MeasureVolume(Trim(race, ball, 1, 1)), MeasureVolume(race) + MeasureVolume(ball), 0.01);
}

// The line on which both touch meets the rim a hair's breadth beside a corner of that.
TEST_F(RoundFits, PutABallIntoAWiderGrooveBesideItsSeam) {
  VyrBody* const groove = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, -0.003631, 0}, kY, -kX), 9, 2)));
  VyrBody* const inner = Trim(Pin({-0.001, 0, -2.002}, 8, 4), groove, 1, -1);
  VyrBody* const ball = Keep(Sphere({0.003, -9, -0.004}, 1.995)(*factory_));
  EXPECT_NEAR(MeasureVolume(Trim(inner, ball, 1, 1)), MeasureVolume(inner) + MeasureVolume(ball), 0.01);
}

// The ball reaches into the groove on a narrow strip, by less than the resolution: both only touch there.
TEST_F(RoundFits, PutABallAgainstTheWallOfItsGroove) {
  VyrBody* const groove = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, 0, 0.0005}, kY, -kX), 7, 1.5)));
  VyrBody* const inner = Trim(Pin({0.004, 0, -1.5046}, 6.25, 3), groove, 1, -1);
  VyrBody* const ball = Keep(Sphere({-3.496017, 6.059237, -0.002}, 1.495602)(*factory_));
  EXPECT_NEAR(MeasureVolume(Trim(inner, ball, 1, 1)), MeasureVolume(inner) + MeasureVolume(ball), 0.01);
}

// It reaches through the rim of the groove by less than the resolution: they do not cross there.
TEST_F(RoundFits, PutABallIntoAGrooveOfItsSize) {
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0.003, 0, 0.00071}, kY, -kX), 6, 1.5)));
  VyrBody* const race = Trim(Trim(Pin({0, 0, -1.5}, 9, 3), Pin({-0.00342, 0, -10}, 6.75, 20), 1, -1), ring, 1, -1);
  VyrBody* const bar = Keep(MakeFreeShells(MakeBox(*factory_, {-8, -1, -1}, 13, 2, 2)));
  EXPECT_TRUE(Trim(race, Trim(bar, Keep(Sphere({6, 0, 0}, 1.501)(*factory_)), 1, 1), 1, 1));
}

// A layer under the aslant face of a half drum. Its walls begin on the drum's, touch them below, and leave them from
// there on.
TEST_F(RoundFits, CutALipFromHalfADrum) {
  constexpr double kRadius = 35.805, kHeight = 96, kThick = 0.54;
  VyrBody* const drum = Pin({0, 0, 0}, kRadius, kHeight, 0.7);
  for (const double low : {-0.15, -0.03}) {
    VyrBody* const parting = Keep(MakeSheet(*factory_, {0.186, -50, 0}, kY * 100, {low - 0.186, 0, kHeight}));
    VyrPrismBasic prism(factory_, NewData(), SplitShell(parting, drum, -1), -kX, 0, kThick);
    prism.SetSurfacicResult(0);
    prism.Run();
    VyrBody *const half = Trim(drum, parting, 1, -1), *const lip = Trim(half, Keep(prism.GetResult()), -1, -1);
    EXPECT_NEAR(MeasureVolume(lip), 2 * kRadius * kHeight * kThick, 0.5) << low;
    EXPECT_NEAR(MeasureVolume(lip) + MeasureVolume(Trim(half, lip, 1, -1)), MeasureVolume(half), 0.02) << low;
  }
}

// Both walls are circles of cubic arcs, as other systems write them: one, but for stretches on which they part by
// hardly more than the resolution.
TEST_F(RoundFits, DrillAlongARaisedRing) {
  constexpr double kRadius = 20;
  const auto makePlug = [&](double level, double height, const std::vector<int>& ends) {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, level}, kX, kY));
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    for (const double knot : {0, 1}) knots.Append(knot), multiplicities.Append(4);
    std::vector<VyrPCurve*> arcs;
    for (std::size_t i = 0; i < ends.size(); ++i) {
      const double from = ends[i] * kPi / 180, to = (i + 1 < ends.size() ? ends[i + 1] : ends[0] + 360) * kPi / 180;
      const double reach = 4. / 3 * std::tan((to - from) / 4);
      const auto at = [&](double angle, double ahead) {
        const double sine = std::sin(angle), cosine = std::cos(angle);
        return VyrSurParam(kRadius * (cosine - ahead * sine), kRadius * (sine + ahead * cosine), plane);
      };
      arcs.push_back(factory_->CreatePNurbsCurve(plane, 3, knots, multiplicities,
                                                 {at(from, 0), at(from, reach), at(to, -reach), at(to, 0)}));
    }
    const std::unique_ptr<VyrTopSkin> disc(
        VyrCreateTopSkin(factory_, NewData(), plane, static_cast<int>(arcs.size()), arcs.data(), nullptr, nullptr));
    disc->Run();
    VyrPrismBasic prism(factory_, NewData(), Keep(disc->GetResult()), kZ, 0, height);
    prism.SetSurfacicResult(0);
    prism.Run();
    return Keep(prism.GetResult());
  };
  VyrBody* const ring = Trim(Pin({0, 0, 0}, 25, 5), makePlug(0, 5, {0, 40, 110, 150, 250, 290}), 1, -1);
  VyrBody* const plate = Trim(Keep(MakeFreeShells(MakeBox(*factory_, {-30, -30, -10}, 60, 60, 10))), ring, 1, 1);
  VyrBody* const drill = makePlug(-5, 20, {0, 100, 130, 180, 230, 260, 310});
  const double hole = kPi * kRadius * kRadius * 5;
  EXPECT_NEAR(MeasureVolume(Trim(plate, drill, 1, -1)), MeasureVolume(plate) - hole, 5);
  EXPECT_NEAR(MeasureVolume(Trim(plate, drill, -1, -1)), hole, 5);
}
