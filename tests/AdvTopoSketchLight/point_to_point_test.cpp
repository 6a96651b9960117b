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

  // Length of the line, which is checked from end to end; the key of the error when there is none.
  std::string Join(VyrBody* shell, const VyrMathPoint& from, const VyrMathPoint& to, double& length) {
    const std::unique_ptr<VyrTopGeodesicPtPt> op(
        VyrCreateTopGeodesicPtPt(factory_, NewData(), Point(from), Point(to), shell));
    const std::string error = GetErrorOf([&] { EXPECT_EQ(op->Run(), 0); });
    VyrMathVector direction;
    int fromEnd = 0;
    op->GetParam(direction, length, fromEnd);
    std::cout << "length " << length << " from end " << fromEnd << " " << error << "\n";
    if (!error.empty()) return error;
    VyrBody* const result = Keep(op->GetResult());
    if (!result) return "no result";
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->IsLyingOn(shell), 2);
    VyrVertex* ends[2];
    result->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    EXPECT_LT(ends[0]->GetMathPoint().DistanceTo(from), 1e-3);
    EXPECT_LT(ends[1]->GetMathPoint().DistanceTo(to), 1e-3);
    EXPECT_NEAR(MeasureLength(result), length, 1e-6);
    return "";
  }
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

TEST_F(PointToPoint, Cylinder) {
  VyrBody* const shell = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 10, 30)));
  double length = 0;
  EXPECT_EQ(Join(shell, {10, 0, 10}, {0, 10, 20}, length), "");
  EXPECT_NEAR(length, std::hypot(5 * VyrPI, 10), 1e-4);
}

TEST_F(PointToPoint, Hole) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 40, 30, 5));
  double length = 0;
  EXPECT_EQ(Join(sheet, {5, 15, 0}, {35, 15, 0}, length), "TopOpInLineGeodesicPtPt_ERR_7100");
  EXPECT_NEAR(length, 20 + 5 * VyrPI, 1e-6);
}
TEST_F(PointToPoint, Saddle) {
  VyrBody* const sheet = Keep(MakeSaddle(*factory_, 10, 10));
  double length = 0;
  const auto at = [](double x, double y) { return VyrMathPoint(x, y, (x * x - y * y) / 20); };
  EXPECT_EQ(Join(sheet, at(-7, -5), at(8, 3), length), "");
}
TEST_F(PointToPoint, Box) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  double length = 0;
  EXPECT_EQ(Join(box, {2, 3, 10}, {10, 4, 5}, length), "");
}
TEST_F(PointToPoint, Sphere) {
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 10)));
  double length = 0;
  EXPECT_EQ(Join(ball, {10, 0, 0}, {0, 6, 8}, length), "");
  EXPECT_EQ(Join(ball, {10, 0, 0}, {-10, 0, 0}, length), "");
}
