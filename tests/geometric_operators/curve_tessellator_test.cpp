/*
 * Checks where a curve tessellator puts its points under limits on sag, angle and step. Tessellate
 * runs one curve through a fresh tessellator and returns the parameters, which the tests hold
 * against the geometry of chords on a circle, a straight line and a bent one. The last test covers
 * input that has to be refused.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCircle.h"
#include "VyrCurveTessellator.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"

namespace {
// Returns a copy of the parameters, since the tessellator ends with this call. There are no points
// before Run, so the step and the curve have to be set first.
std::vector<double> Tessellate(VyrCurve* curve, double sag, double angle, double step = VyrMathInfinite) {
  VyrCurveTessellator tessellator(sag, angle);
  tessellator.SetStep(step);
  tessellator.AddCurve(curve, curve->GetLimits());
  EXPECT_EQ(tessellator.GetPoints(), nullptr);
  tessellator.Run();
  const VyrMathSetOfPointsND *params = tessellator.GetParameters(), *points = tessellator.GetPoints();
  EXPECT_EQ(params->GetNumberOfPoints(), points->GetNumberOfPoints());
  return {params->GetPoint(0), params->GetPoint(0) + params->GetNumberOfPoints()};
}

class CurveTessellator : public FactoryTest {};
}  // namespace

// A chord over the angle a of a circle stands r (1 - cos(a / 2)) off it.
TEST_F(CurveTessellator, KeepsEachLimitOnACircle) {
  VyrCurve* circle = Keep(factory_->CreateCircle(VyrMathPlane(VyrMathO), 100));
  const struct {
    // At radius 100 a sag of 0.1 allows 2 acos(0.999), about 0.089, and a chord of 30 allows 2
    // asin(0.15), about 0.301.
    double sag, angle, step, greatestAngle;
  } cases[] = {{VyrMathInfinite, VyrPIBY4, VyrMathInfinite, VyrPIBY4},
               {0.1, VyrPI, VyrMathInfinite, 2 * std::acos(1 - 0.1 / 100)},
               {VyrMathInfinite, VyrPI, 30, 2 * std::asin(15.0 / 100)}};
  for (const auto& [sag, angle, step, greatestAngle] : cases) {
    const std::vector<double> params = Tessellate(circle, sag, angle, step);
    const double range = params.back() - params.front();
    for (size_t i = 1; i < params.size(); ++i) {
      // The share of the range is turned into an angle, so the unit of the parameter does not
      // matter.
      EXPECT_LE((params[i] - params[i - 1]) / range * Vyr2PI, greatestAngle + 1e-9);
    }
    EXPECT_LE(params.size() - 1, 2.01 * Vyr2PI / greatestAngle) << "more than twice as fine as needed";
  }
  EXPECT_GE(Tessellate(circle, VyrMathInfinite, VyrMathInfinite).size(), 3u) << "a chord without length";
}

TEST_F(CurveTessellator, PutsPointsOnCreasesAndNoneOnStraightRuns) {
  EXPECT_EQ(Tessellate(Keep(factory_->CreateLine(VyrMathO, VyrMathPoint(500, 0, 0))), 0.1, 0.1).size(), 2u);
  // Degree 1: straight from knot to knot, with one corner at 3.
  const std::vector<VyrMathPoint> poles = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {3, 1, 0}, {3, 2, 0}};
  VyrCurve* bent = Keep(factory_->CreateNurbsCurve(1, {0, 1, 2, 3, 4, 5}, {2, 1, 1, 1, 1, 2}, poles));
  // The right angle at 3 exceeds the limit of 0.1, while the knots 1, 2 and 4 lie on straight
  // runs.
  EXPECT_EQ(Tessellate(bent, 0.01, 0.1), (std::vector<double>{0, 3, 5}));
}

TEST_F(CurveTessellator, RefusesWhatHasNoEnd) {
  VyrCurveTessellator tessellator(1, 1);
  EXPECT_THROW(tessellator.AddCurve(nullptr, {}), VyrKroInputError);
  EXPECT_THROW(VyrCurveTessellator(0, 1), VyrMathInputError);
  EXPECT_THROW(VyrCurveTessellator(1, std::nan("")), VyrMathInputError);
}
