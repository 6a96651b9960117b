#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "HybridTest.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrHybSplit.h"
#include "VyrMathConstants.h"

namespace {

constexpr double kPi = VyrPI;
const VyrMathAxis kAxis;
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

VyrMathAxis AxisAt(const VyrMathPoint& origin, const VyrMathVector& x, const VyrMathVector& y) {
  return VyrMathAxis(origin, x, y, x ^ y);
}

class Splits : public HybridTest {
protected:
  using Front = std::unique_ptr<VyrHybSplit>;

  static VyrHybSelectionMode SelectionOf(int side) {
    return side < 0 ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE;
  }
  Front MakeShellSplit(VyrBody* shell, VyrBody* splitting, int side, VyrHybExtrapolationMode mode = NO_EXTRAPOLATION) {
    return Front(VyrCreateTopSplitShell(factory_, NewData(), shell, splitting, SelectionOf(side), mode));
  }
  VyrBody* SplitShell(VyrBody* shell, VyrBody* splitting, int side) {
    return Run(*MakeShellSplit(shell, splitting, side), {shell, splitting});
  }
};

using Maker = std::function<VyrBody*(VyrGeoFactory&)>;

Maker Shells(const Maker& makeSolid) {
  return [=](VyrGeoFactory& f) { return MakeFreeShells(makeSolid(f)); };
}
Maker Box(const VyrMathPoint& corner, double size) {
  return Shells([=](VyrGeoFactory& f) { return MakeBox(f, corner, size, size, size); });
}
Maker Cylinder(const VyrMathAxis& axis, double radius, double height) {
  return Shells([=](VyrGeoFactory& f) { return MakeCylinder(f, axis, radius, height); });
}
// Its normal points up.
Maker Level(double z) {
  return [=](VyrGeoFactory& f) { return MakeSheet(f, {-20, -20, z}, {40, 0, 0}, {0, 40, 0}); };
}
// Its normal points along x.
Maker Wall(double x) {
  return [=](VyrGeoFactory& f) { return MakeSheet(f, {x, -20, -20}, {0, 40, 0}, {0, 0, 40}); };
}

// Areas on the side to which the normal of the second body points, and on the other one.
struct SidesOfShell {
  const char* name;
  Maker first, second;
  double positive, negative;
};

}  // namespace

TEST_F(Splits, KeepTheSideOfAShell) {
  const Maker box = Box({0, 0, 0}, 10), shifted = Box({5, 5, 5}, 10);
  const Maker up = Cylinder(AxisAt({5, 5, -5}, kX, kY), 3, 20), across = Cylinder(AxisAt({-5, 5, 5}, kY, kZ), 3, 20);
  const Maker sphere = Shells([](VyrGeoFactory& f) { return MakeSphere(f, kAxis, 5); });
  const Maker cone = Shells([](VyrGeoFactory& f) { return MakeCone(f, kAxis, 6, 12); });
  const Maker torus = Shells([](VyrGeoFactory& f) { return MakeTorus(f, kAxis, 8, 2); });
  const double slant = std::sqrt(180);
  const SidesOfShell cases[] = {
      {"box by a box", box, shifted, 75, 525},
      {"box by a cylinder", box, up, 18 * kPi, 600 - 18 * kPi},
      {"cylinder by a box", up, box, 60 * kPi, 78 * kPi},
      {"crossing cylinders", up, across, 72, 138 * kPi - 72},
      {"box by a plane", box, Level(4), 340, 260},
      {"sphere by a plane", sphere, Level(3), 20 * kPi, 80 * kPi},
      {"sphere through its poles", sphere, Wall(0), 50 * kPi, 50 * kPi},
      {"sphere by a sphere", sphere, Shells([](VyrGeoFactory& f) {
         return MakeSphere(f, AxisAt({0, 6, 0}, kX, kY), 5);
       }),
       20 * kPi, 80 * kPi},
      {"cone by a plane", cone, Level(4), kPi * 4 * slant * 2 / 3, kPi * (36 + 10 * slant / 3)},
      {"torus by its equator", torus, Level(0), 32 * kPi * kPi, 32 * kPi * kPi},
  };
  for (const SidesOfShell& it : cases) {
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(std::string(it.name) + (side < 0 ? ", positive side" : ", negative side"));
      VyrBody *const first = Keep(it.first(*factory_)), *const second = Keep(it.second(*factory_));
      const VyrBody* const result = SplitShell(first, second, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), side < 0 ? it.positive : it.negative, 1e-3);
    }
  }
}

TEST_F(Splits, KeepTheSideOfAWire) {
  const Maker box = Box({0, 0, 0}, 10);
  const Maker sheet = [](VyrGeoFactory& f) { return MakeSheet(f, VyrMathO, {10, 0, 0}, {0, 10, 0}); };
  const auto wire = [](const std::vector<VyrMathPoint>& points, bool isClosed = false) {
    return [=](VyrGeoFactory& f) { return MakePolyline(f, points, isClosed); };
  };
  const auto ring = [&](double z) { return wire({{0, 0, z}, {10, 0, z}, {10, 10, z}, {0, 10, z}}, true); };
  // Left of the wire, seen against the normal of the shell, and right of it.
  const SidesOfShell cases[] = {
      {"across a sheet", sheet, wire({{4, 0, 0}, {4, 10, 0}}), 40, 60},
      {"through corners", sheet, wire({{0, 0, 0}, {10, 10, 0}}), 50, 50},
      {"from an edge round a corner", sheet, wire({{0, 0, 0}, {4, 0, 0}, {4, 10, 0}}), 40, 60},
      {"round a box", box, ring(4), 260, 340},
      {"along the edges of a box", box, ring(10), 500, 100}};
  for (const SidesOfShell& it : cases) {
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(std::string(it.name) + (side < 0 ? ", left" : ", right"));
      VyrBody *const first = Keep(it.first(*factory_)), *const second = Keep(it.second(*factory_));
      const VyrBody* const result = SplitShell(first, second, side);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureArea(result), side < 0 ? it.positive : it.negative, 1e-3);
    }
  }
}
