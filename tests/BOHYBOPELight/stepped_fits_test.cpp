#include "BodyMeasures.h"
#include "CutTest.h"
#include "HybridFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrHybIntersect.h"

namespace {

struct Bore {
  VyrMathPoint foot;
  double radius, height, turn;
};

// Pins whose bores have steps about as wide as the resolution, or touch one another.
class SteppedFits : public CutTest {
protected:
  VyrBody* Pin(const Bore& pin) {
    const VyrMathVector x = kY * std::cos(pin.turn) - kX * std::sin(pin.turn);
    return Keep(Cylinder(AxisAt(pin.foot, x, kZ ^ x), pin.radius, pin.height)(*factory_));
  }
  VyrBody* BoredPlate(const VyrMathPoint& corner, const Bore& bore) {
    return Trim(Keep(MakeFreeShells(MakeBox(*factory_, corner, 40, 40, 10))), Pin(bore), 1, -1);
  }
  void ExpectFilled(VyrBody* bored, const Bore& pin, double common) {
    const double expected = MeasureVolume(bored) + kPi * pin.radius * pin.radius * pin.height - common;
    EXPECT_NEAR(MeasureVolume(Trim(bored, Pin(pin), 1, 1)), expected, 0.2);
  }
};

}  // namespace

// The wall of the pin touches that of the wide bore along a line, which hangs on the ring of the cut.
TEST_F(SteppedFits, PutAPinWhereItTouchesTheWiderBore) {
  const struct {
    Bore narrow, wide, pin;
  } cases[] = {
      {{{0, 0, -6}, 3, 11, 5.4387}, {{2, 0.0015, -3}, 5, 8, 5.5647}, {{0, 0.002, -6}, 3, 6, 0.3004}},
      {{{0, -0.0011872246, -4}, 5, 9, 1.4359}, {{-0.0005, 0, -2}, 5, 7, 0}, {{0, 0.0005952814, -2}, 4.9985, 3, 0}}};
  for (const auto& [narrow, wide, pin] : cases)
    ExpectFilled(Trim(BoredPlate({-20, -20, -10}, narrow), Pin(wide), 1, -1), pin, 0);
}

// A rod that is stuck in a wall lies on the floor before it: a cut leaves that line out, a section has it.
TEST_F(SteppedFits, ShowWhereARodLiesOnTheFloor) {
  VyrBody *const floor = Keep(MakeFreeShells(MakeBox(*factory_, {0, -10, -5}, 20, 20, 5))),
                 *const wall = Keep(MakeFreeShells(MakeBox(*factory_, {0, -10, -1}, 5, 20, 11)));
  VyrBody *const corner = Trim(floor, wall, 1, 1), *const rod =
                                                       Keep(Cylinder(AxisAt({3, 0, 2}, kY, kZ), 2, 12)(*factory_));
  const std::unique_ptr<VyrHybIntersect> section(VyrCreateTopIntersect(factory_, NewData(), corner, rod));
  EXPECT_NEAR(MeasureLength(Run(*section, {corner, rod})), 4 * kPi + 10, 1e-3);
}

// The drill runs along the wall of the bore on one side, and between it and the pin on the other: there the wall lies
// on the drill in one piece where the pin parts the drill in two. And the drill leaves a film of the pin before the gap
// to the bore, whose sides touch in a line from end to end, or whose surfaces pass each other behind its end.
TEST_F(SteppedFits, DrillOutAPinThatStandsAside) {
  const struct {
    Bore bore, pin, drill;
  } cases[] = {{{{-0.0020044335, 0, -6}, 4, 11, 0}, {{0.005, 0.002, -6}, 4, 8, 0}, {{-0.0023790876, 0, -15}, 4, 30, 0}},
               {{{-0.0038818826, 0.002, -7.0030947703}, 3, 12, 0},
                {{0, -0.0004729154, -7}, 3.002, 7, 0},
                {{-0.001, 0, -15}, 3, 30, 0}},
               {{{-0.0030289231, 0, -5.004}, 2, 10, 5.7943},
                {{0, 0.002, -5.003}, 2, 5, 1.3209},
                {{0.005, 0.004, -15.003}, 2, 30, 0}}};
  for (const auto& [bore, pin, drill] : cases) {
    VyrBody* const filled = Trim(BoredPlate({-20, -20, -10}, bore), Pin(pin), 1, 1);
    EXPECT_NEAR(MeasureVolume(Trim(filled, Pin(drill), 1, -1)), 16000 - 10 * kPi * drill.radius * drill.radius, 0.2);
  }
}

// Where the walls cross, the line between them passes the lower edge of the step right before it ends on the upper one.
TEST_F(SteppedFits, PutADowelOverAStepWhereWallsCross) {
  VyrBody* const low = BoredPlate({-20, -20, -10}, {{-0.0015, -0.0005, -3}, 4, 8, 0});
  VyrBody* const high = BoredPlate({-20, -20, -0.0015}, {{-0.001, -0.0015, -5}, 4, 8, 0});
  ExpectFilled(Trim(low, high, 1, 1), {{-0.0005, 0.000001, -3}, 3.9992211687, 6, 0}, 0);
}

// Walls about the resolution apart are one on some ways round the pin and two on others: with less room they are two
// for all.
TEST_F(SteppedFits, PutAPinWhereWallsHardlyPart) {
  VyrBody* const bored = BoredPlate({-20, -20, -10}, {{-0.0006515761, 0, -6}, 4, 11, 0});
  VyrBody* const twice = Trim(bored, Pin({{0, -0.0000425595, -4}, 4, 9, 3.5539}), 1, -1);
  ExpectFilled(twice, {{0.0005, 0.0005321051, -6}, 3.9995, 6, 3.5562}, 0);
}

// The rim of the dowel runs between both bores, in a strip narrower than the resolution: aside by less it has room.
TEST_F(SteppedFits, PutADowelBetweenBoresBesideEachOther) {
  VyrBody* const low = BoredPlate({-20, -20, -10}, {{0, 0.0010595884, -5}, 4, 10, 1.35});
  VyrBody* const high = BoredPlate({-20, -20, 0}, {{0.0005, -0.0010444162, -5}, 4, 10, 0.8481});
  ExpectFilled(Trim(low, high, 1, 1), {{0.0007501737, 0.0015, -5}, 4.0015, 10, 0}, 0.4);
}

// Edges leave a corner side by side that begin up to two resolutions apart.
TEST_F(SteppedFits, PutAPlateOverADowelThatFillsItsBore) {
  const Bore dowel{{0.0001117195, 0.005, -3.001}, 2.0035928608, 6, 0};
  VyrBody* const low = BoredPlate({-19.999, -20, -9.9972061091}, {{0, 0, -3}, 2, 8, 0});
  VyrBody* const high = BoredPlate({-19.9957332703, -20, 0.001}, {{-0.0042089173, -0.003, -5}, 2, 8, 0});
  VyrBody* const filled = Trim(low, Pin(dowel), 1, 1);
  EXPECT_NEAR(MeasureVolume(Trim(filled, high, 1, 1)), 31997.1, 0.2);
}

// Beside the rim of the groove the plane leaves a strip too narrow for a place of its own: it goes with one half only.
TEST_F(SteppedFits, PartAGroovedPinAlongItsRim) {
  const struct {
    Bore pin;
    double level;
  } cases[] = {{{{-0.003917007, -0.001084312, -3}, 6, 6, 0}, -1.499981254},
               {{{0.001202994, -0.003391914, -3}, 4, 6, 0}, -1.499945466}};
  for (const auto& [pin, level] : cases) {
    VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt({0, 0, 0}, kX, kY), pin.radius, 1.5)));
    VyrBody* const whole = Trim(Pin(pin), ring, 1, -1);
    VyrBody* const plane = Keep(MakeSheet(*factory_, {-60, -60, level}, kX * 120, kY * 120));
    double both = 0;
    for (const int side : {-1, 1}) both += std::abs(MeasureVolume(Trim(whole, plane, side, -1)));
    EXPECT_NEAR(both, std::abs(MeasureVolume(whole)), 0.1);
  }
}

// What the halves and the dowel have in common closes the union in two ways, of which one holds the dowel twice.
TEST_F(SteppedFits, PutADowelBetweenHalvesThatOverlapALittle) {
  VyrBody* const low = BoredPlate({-20, -20, -10}, {{-0.0012803083, 0, -5}, 5, 10, 0});
  VyrBody* const high = BoredPlate({-20, -20, -0.002}, {{0, -0.0005, -5}, 5, 10, 4.5687041});
  ExpectFilled(Trim(low, high, 1, 1), {{0, 0, -5}, 4.9985, 10, 0.9137286}, 0);
}
