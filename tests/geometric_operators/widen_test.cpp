#include "VyrWiden.h"

#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrMathDirection.h"
#include "VyrNurbsCurve.h"
#include "VyrSurface.h"

namespace {

// Behind its short last span the profile soon swings far away: by 30, a hundredth of its length beyond.
TEST_F(FactoryTest, RoomBesideASplineEndsBeforeItSwingsAway) {
  const std::vector<VyrMathPoint> poles{{0, 0, 0}, {40, 0, 0}, {80, 0, 0}, {99.99, 0, 0}, {100, 0.01, 0}};
  VyrCurve* const profile = Keep(factory_->CreateNurbsCurve(3, {0, 99.9, 100}, {4, 1, 4}, poles));
  const VyrSurface* const wall = Keep(factory_->CreateExtrusionSurface(profile, VyrMathDirection(0, 0, 1), 0, 10));
  const VyrSurLimits limits = wall->GetLimits(), wide = VyrWiden(*wall, limits);
  EXPECT_TRUE(wide.IsContaining(limits, -0.05));
  EXPECT_LT(wall->EvalPoint(wide.GetHigh()).DistanceTo(wall->EvalPoint(limits.GetHigh())), 3);
}

}  // namespace
