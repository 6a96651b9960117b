#include "BodyMeasures.h"
#include "Cutting.h"
#include "GeodesicInitialPath.h"
#include "HybridTest.h"
#include "TestBodies.h"
#include "VyrTopGeodesicPtPt.h"

namespace {

class PointToPoint : public HybridTest {
protected:
  VyrBody* Point(const VyrMathPoint& at) { return Keep(MakePointBody(*factory_, at)); }
};

}  // namespace

TEST_F(PointToPoint, TheFirstPathGoesRoundAHole) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 40, 30, 5));
  VyrBody *const from = Point({5, 15, 0}), *const to = Point({35, 15, 0});
  const VyrGeodesicPtPtRun run{factory_, &data_, sheet, factory_->GetResolution()};
  EXPECT_FALSE(ComputeInit(run, {from, from}, {to, to}));
  const VyrPathThroughBoundary found = CompleteIntersectionByBoundary(run, {from, from}, {to, to});
  for (VyrBody* const body : {found.path, found.targetPoint, found.boundaryWire, found.secondPiece}) Keep(body);
  ASSERT_TRUE(found.path);
  EXPECT_NEAR(MeasureLength(found.path), 20 + 5 * VyrPI, 1e-6);
}
