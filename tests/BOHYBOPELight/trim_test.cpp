#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "HybridTest.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrErrors.h"
#include "VyrHybTrim.h"
#include "VyrMathConstants.h"

namespace {

constexpr double kPi = VyrPI;
const VyrMathAxis kAxis;
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

VyrMathAxis AxisAt(const VyrMathPoint& origin, const VyrMathVector& x, const VyrMathVector& y) {
  return VyrMathAxis(origin, x, y, x ^ y);
}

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
Maker Sphere(const VyrMathPoint& centre, double radius) {
  return Shells([=](VyrGeoFactory& f) { return MakeSphere(f, AxisAt(centre, kX, kY), radius); });
}

class Trims : public HybridTest {
protected:
  using Front = std::unique_ptr<VyrHybTrim>;

  // Side 1 is where the other shell's normal does not point: outside stays a union.
  static VyrHybSelectionMode SelectionOf(int side1, int side2, bool withConfusion = true) {
    const int mode = (side1 < 0 ? 1 : 2) + (side2 < 0 ? 0 : 2) + (withConfusion ? 0 : 4);
    return static_cast<VyrHybSelectionMode>(mode);
  }
  VyrBody* Trim(VyrBody* first, VyrBody* second, int side1, int side2, bool withConfusion = true) {
    const Front op(VyrCreateTopTrimShell(factory_, NewData(), first, second, SelectionOf(side1, side2, withConfusion),
                                         NO_EXTRAPOLATION));
    return Run(*op, {first, second});
  }
};

}  // namespace

// The volumes of the union, of what is common, and of both differences.
TEST_F(Trims, BuildUnionsCommonPartsAndDifferences) {
  const Maker box = Box({0, 0, 0}, 10);
  const struct {
    const char* name;
    Maker first, second;
    double volume1, volume2, common;
    double area1, area2;      // whole
    double area1In, area2In;  // inside the other one
  } cases[] = {
      {"boxes", box, Box({5, 5, 5}, 10), 1000, 1000, 125, 600, 600, 75, 75},
      {"a cylinder through a box", box, Cylinder(AxisAt({5, 5, -5}, kX, kY), 3, 20), 1000, 180 * kPi, 90 * kPi, 600,
       138 * kPi, 18 * kPi, 60 * kPi},
      {"crossing cylinders", Cylinder(AxisAt({0, 0, -10}, kX, kY), 3, 20), Cylinder(AxisAt({-10, 0, 0}, kY, kZ), 3, 20),
       180 * kPi, 180 * kPi, 144, 138 * kPi, 138 * kPi, 72, 72},
      {"spheres", Sphere({0, 0, 0}, 5), Sphere({0, 6, 0}, 5), 500 * kPi / 3, 500 * kPi / 3, 104 * kPi / 3, 100 * kPi,
       100 * kPi, 20 * kPi, 20 * kPi},
  };
  for (const auto& it : cases) {
    for (const bool isSwapped : {false, true}) {
      for (const auto& [side1, side2] : {std::pair(1, 1), {-1, -1}, {1, -1}, {-1, 1}}) {
        SCOPED_TRACE(it.name + std::string(isSwapped ? ", exchanged " : " ") + std::to_string(side1) + "," +
                     std::to_string(side2));
        VyrBody *const first = Keep(it.first(*factory_)), *const second = Keep(it.second(*factory_));
        const VyrBody* const result = isSwapped ? Trim(second, first, side2, side1) : Trim(first, second, side1, side2);
        ASSERT_TRUE(result);
        EXPECT_NEAR(MeasureArea(result),
                    (side1 > 0 ? it.area1 - it.area1In : it.area1In) + (side2 > 0 ? it.area2 - it.area2In : it.area2In),
                    1e-3);
        const double volume = side1 > 0 && side2 > 0   ? it.volume1 + it.volume2 - it.common
                              : side1 < 0 && side2 < 0 ? it.common
                              : side1 > 0              ? it.volume1 - it.common
                                                       : it.volume2 - it.common;
        // The sense is that of the first shell.
        const bool isInsideOut = isSwapped ? side2 < 0 && side1 > 0 : side1 < 0 && side2 > 0;
        EXPECT_NEAR(MeasureVolume(result), isInsideOut ? -volume : volume, 1e-3);
      }
    }
  }
}
