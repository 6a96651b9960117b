#include "BodyMeasures.h"
#include "CutTest.h"
#include "TestBodies.h"
#include "VyrGeoFactory.h"
#include "VyrNurbsSurface.h"
#include "VyrPrismBasic.h"

// Parts that a free-form sheet divides, as moulds are.
class MouldHalves : public CutTest {
protected:
  static constexpr double kDeep = 1;
  // Goes down from the parting face through the lower half of a rod, and is taken off that. Answers its volume.
  double TakeLayer(VyrBody* rod, VyrSurface* wave) {
    VyrBody* const parting = Keep(MakeSurfaceBody(*factory_, wave, 1, 1));
    VyrBody* const lower = Trim(rod, parting, 1, -1);
    VyrPrismBasic layer(factory_, NewData(), Keep(SplitShell(parting, rod, -1)), -kZ, 0, kDeep);
    layer.SetSurfacicResult(0);
    layer.Run();
    VyrBody* const pushed = Keep(layer.GetResult());
    const double taken = MeasureVolume(Trim(lower, pushed, -1, -1));
    EXPECT_NEAR(taken + MeasureVolume(Trim(lower, pushed, 1, -1)), MeasureVolume(lower), 0.01);
    return taken;
  }
};

// A layer goes down from the parting face. Its walls begin on the rod where that is nearly upright, and stay within the
// resolution of it for long stretches beside their own upper border.
TEST_F(MouldHalves, GiveALayerFromTheirPartingFace) {
  constexpr double kLength = 60, kRadius = 30, kHigh = 0.5;
  VyrBody* const rod = Keep(Cylinder(AxisAt({0, 0, 0}, kY, kZ), kRadius, kLength)(*factory_));
  std::vector<VyrMathPoint> poles;
  for (int i = 0; i < 8; ++i) {
    poles.emplace_back(-20 + (kLength + 40) / 3 * (i % 4), i / 4 ? 40 : -40, i % 2 ? kHigh : -kHigh);
  }
  VyrSurface* const wave = Keep(factory_->CreateNurbsSurface(3, {0, 1}, {4, 4}, 1, {0, 1}, {2, 2}, poles));
  EXPECT_NEAR(TakeLayer(rod, wave), 2 * kRadius * kLength * kDeep, 1);
}

// Farther on they cross it again, at so flat an angle that nothing has any width in between.
TEST_F(MouldHalves, GiveALayerWhoseWallsCrossTheRodAgain) {
  for (const auto& [length, radius, high] : {std::tuple(65.2271, 29.271, 0.486843), {130.9143, 26.2531, 0.481234}}) {
    VyrBody* const rod = Keep(Cylinder(AxisAt({0, 0, 0}, kZ, -kY), radius, length)(*factory_));
    std::vector<VyrMathPoint> poles;
    for (int i = 0; i < 20; ++i) {
      poles.emplace_back(-20 + (length + 40) / 4 * (i % 5), (radius + 20) * (i / 5 - 1.5) / 1.5,
                         high * std::sin(2.1 * (i % 5) + 1.3 * (i / 5)));
    }
    VyrSurface* const wave = Keep(factory_->CreateNurbsSurface(4, {0, 1}, {5, 5}, 3, {0, 1}, {4, 4}, poles));
    TakeLayer(rod, wave);
  }
}
