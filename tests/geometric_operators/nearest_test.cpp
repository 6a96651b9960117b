#include <gtest/gtest.h>

#include <random>

#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrKroContainer.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"

namespace {

class Nearest : public testing::Test {
protected:
  ~Nearest() override { VyrCloseKroContainer(factory_); }

  VyrMathPoint MakePoint(double size) {
    std::uniform_real_distribution<double> coordinate(-size, size);
    return {coordinate(random_), coordinate(random_), coordinate(random_)};
  }
  // A cubic that wanders through a cube.
  VyrCurve* MakeCurve(int spans, double size) {
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    for (int i = 0; i <= spans; ++i) {
      knots.Append(i * size);
      multiplicities.Append(i == 0 || i == spans ? 4 : 1);
    }
    std::vector<VyrMathPoint> poles;
    for (int i = 0; i < spans + 3; ++i) poles.push_back(MakePoint(size));
    return factory_->CreateNurbsCurve(3, knots, multiplicities, poles);
  }

  std::mt19937 random_{20240607};
  VyrGeoFactory* factory_ = VyrCreateKroContainer();
};

TEST_F(Nearest, PointOnCurveIsGlobal) {
  for (int run = 0; run < 300; ++run) {
    VyrCurve* curve = MakeCurve(6, 50);
    const auto view = VyrMakeView(curve);
    VyrPieceTree tree(view);
    for (int k = 0; k < 10; ++k) {
      const VyrMathPoint point = MakePoint(70);
      VyrPieceTree pointTree(VyrMakeView(point));
      VyrGeoPlace place;
      ASSERT_TRUE(VyrFindNearest(pointTree, tree, VyrMathInfinite, place));
      double least = VyrMathInfinite;
      const VyrGeoRange range = view->GetRange();
      for (int i = 0; i <= 3000; ++i) {
        const double t = std::lerp(range.low[0], range.high[0], i / 3000.0);
        least = std::min(least, view->EvalPoint(&t).DistanceTo(point));
      }
      EXPECT_LE(place.distance, least + 1e-9);
      EXPECT_GE(place.distance, least - 0.05);
    }
  }
}

}  // namespace
