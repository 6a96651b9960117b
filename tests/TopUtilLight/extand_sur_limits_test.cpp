// Limits of a surface widened by ratios, by sides, and by growing the surface.
#include "CellsTest.h"
#include "SurfaceSamples.h"
#include "VyrErrors.h"
#include "VyrExtandSurLimits.h"
#include "VyrKroVersionLevels.h"
#include "VyrNurbsSurface.h"

namespace {

// Gives the widened limits as ratios, so that the cases don't depend on the size of the surface.
class ExtandSurLimits : public CellsTest {
protected:
  // Bounds in parts of the first size: low u, high u, low v, high v.
  std::vector<double> Widen(bool extrapolate, int sideMask, int firstSides) {
    VyrNurbsSurface* const surface = MakeWavySurface(*factory_, 4, 100, 1);
    const VyrSurLimits before = surface->GetMaxLimits();
    VyrSurLimits limits = before;
    VyrExtandSurLimits(level_, limits, surface->GetMaxLimits(), 0.2, limits, surface, sideMask, extrapolate, nullptr,
                       nullptr, nullptr, nullptr, firstSides);
    // When the limits pass the old border, the surface must have grown with them. It is asked for
    // its limits again, after the call.
    EXPECT_TRUE(surface->GetMaxLimits().IsContaining(limits));
    double lowU, lowV, highU, highV, newLowU, newLowV, newHighU, newHighV;
    before.GetExtremities(lowU, lowV, highU, highV);
    limits.GetExtremities(newLowU, newLowV, newHighU, newHighV);
    factory_->Remove(surface);
    const double sizeU = highU - lowU, sizeV = highV - lowV;
    // Both bounds are measured from the old low one, so unchanged limits give 0 and 1, and a fifth
    // more on each side gives -0.2 and 1.2.
    return {(newLowU - lowU) / sizeU, (newHighU - lowU) / sizeU, (newLowV - lowV) / sizeV, (newHighV - lowV) / sizeV};
  }
};

}  // namespace

TEST_F(ExtandSurLimits, GrowOnTheirSides) {
  // In the mask, 2 widens high u alone. First sides of 9, which is 8 + 1, widen low u and high v.
  // A mask and first sides of 0 widen all four, but only with extrapolation. Below the stability
  // level first sides of 1 don't narrow the choice.
  const struct {
    bool isOlder;
    bool extrapolate;
    int sideMask, firstSides;
    std::vector<double> expected;
  } cases[] = {
      {false, false, 0, 0, {0, 1, 0, 1}},         {false, true, 0, 0, {-0.2, 1.2, -0.2, 1.2}},
      {false, true, 2, 0, {0, 1.2, 0, 1}},        {false, true, 0, 9, {-0.2, 1, 0, 1.2}},
      {true, true, 0, 1, {-0.2, 1.2, -0.2, 1.2}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    level_->SetLevel(c.isOlder ? VyrKroVersionLevel_Rib_SupportExtrapol_Stability - 1 : VyrNewestKroLevel);
    const std::vector<double> found = Widen(c.extrapolate, c.sideMask, c.firstSides);
    for (int k = 0; k < 4; ++k) EXPECT_NEAR(found[k], c.expected[k], 1e-6) << k;
  }
  VyrSurLimits limits;
  EXPECT_THROW(
      VyrExtandSurLimits(level_, limits, limits, 0, limits, nullptr, 1, 0, nullptr, nullptr, nullptr, nullptr, 2),
      QuillonInternalError);
}
