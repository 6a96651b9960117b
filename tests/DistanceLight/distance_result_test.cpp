/*
 * Follows a distance result from the driver or kernel that makes it to whoever reads it. A driver
 * with a fixed answer stands in for a search, so that handing over, moving, validating and
 * resetting the result can be checked without any geometry. The kernels for a face with a vertex
 * and for a volume then run on real cells, and their results are read through the cells, points
 * and distances they report. Points are made in the factory, so whoever takes one out of a result
 * has to keep or remove it.
 */
#include "InnerNames.h"

#include <sstream>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrDistanceBodyBodyDriverBase.h"
#include "VyrDistanceMinFaceVertexKernel.h"
#include "VyrDistanceMinVolumeBodyKernel.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrPointOnSurface.h"
#include "VyrSurface.h"

namespace {

class DistanceResult : public CellsTest {
protected:
  // A driver that has found two points.
  class Driver : public VyrDistanceBodyBodyDriverBase {
  public:
    using VyrDistanceBodyBodyDriverBase::VyrDistanceBodyBodyDriverBase;
    int Run() override {
      // Point 1 is set twice, so the point at (9, 9, 9) has to be given up for the second one. The
      // final pair is 5 apart, as sides of 3 and 4 give, which agrees with distance_.
      SetResultPoint1(VyrMathPoint(9, 9, 9));
      SetResultPoint1(VyrMathPoint(0, 0, 0));
      SetResultPoint2(VyrMathPoint(3, 4, 0));
      distance_ = 5;
      return 0;
    }
  };
};

}  // namespace

// Nothing may stay in the factory but the point that was taken.
TEST_F(DistanceResult, PointsBelongToWhoeverHoldsTheResult) {
  VyrVertex* const cell = CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, {0, 0, 0})))[1];
  std::unique_ptr<VyrDistanceDriverResult> result;
  {
    // The driver ends with this block, so the result must own its points by then. The bodies may
    // be null because this Run does not look at them.
    Driver driver(factory_, &data_, nullptr, nullptr);
    EXPECT_EQ(driver.Run(), 0);
    driver.TransferResult(result);
  }
  VyrDistanceDriverResult kept(&factory_->GetTolerance(), factory_);
  // After the move the source is destroyed, which would take the points along if both results
  // still held them.
  kept = std::move(*result);
  result = nullptr;
  VyrMathVector way;
  kept.GetVector(way);
  // The vector leads from the first point to the second, so exchanged points would show as (-3,
  // -4, 0).
  EXPECT_EQ(way, VyrMathVector(3, 4, 0));

  std::ostringstream text;
  // The messages go to a local stream, so the former one must be put back before that stream ends.
  std::ostream* const before = VyrKroOutput::GetOut().ChangeOstream(&text);
  EXPECT_FALSE(VyrDistanceValidateResult(&kept, factory_));
  kept.cells[0] = kept.cells[1] = cell;
  EXPECT_TRUE(VyrDistanceValidateResult(&kept, factory_));
  // The points are still 5 apart, so a claim of 5.002 is already too far off.
  kept.distance = 5.002;
  EXPECT_FALSE(VyrDistanceValidateResult(&kept, factory_));
  VyrKroOutput::GetOut().ChangeOstream(before);
  EXPECT_NE(text.str().find("KO! Invalid Result: NULL Support1\n"), std::string::npos);
  EXPECT_NE(text.str().find("KO! Invalid Result: Distance claimed (5.002) != Actual Distance between ResultPoints (5)"),
            std::string::npos);

  // A taken point is no longer the result's to remove, and Reset must leave it alone. Without its
  // points the result has no vector to give.
  Keep(kept.TakePoint1());
  kept.Reset();
  EXPECT_THROW(kept.GetVector(way), std::logic_error);
}

TEST_F(DistanceResult, OfEqualOnesThatWithPointsGoesFirst) {
  const auto make = [&](double distance, bool hasPoints) {
    VyrDistanceDriverResult result(&factory_->GetTolerance(), factory_);
    result.distance = distance, result.hasPoints = hasPoints;
    return result;
  };
  // The first two differ by 0.0005 and count as equal, so having points decides. Against 5.1 the
  // distance decides, even though that result has points. A result never goes before itself, which
  // sorting relies on.
  const VyrDistanceDriverResult near = make(5, false), exact = make(5.0005, true), far = make(5.1, true);
  EXPECT_TRUE(VyrDistanceCompareCandidates(exact, near));
  EXPECT_FALSE(VyrDistanceCompareCandidates(near, exact));
  EXPECT_TRUE(VyrDistanceCompareCandidates(near, far));
  EXPECT_FALSE(VyrDistanceCompareCandidates(far, far));
}

// A point over the corner, the border and the inside of a plate: the same place belongs to several cells.
TEST_F(DistanceResult, KnowsTheLowestAndTheHighestCellOfAPlace) {
  VyrFace* const face = CellsOf<VyrFace>(Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})))[1];
  // The plate spans 0 to 10 in x and y, so the feet fall on a vertex, on an edge and inside the
  // face. The numbers are the dimensions of those cells.
  const struct {
    VyrMathPoint over;
    int lowest;
  } rows[] = {{{0, 0, 3}, 0}, {{4, 0, 3}, 1}, {{4, 5, 3}, 2}};
  for (const auto& row : rows) {
    VyrVertex* const vertex = CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, row.over)))[1];
    VyrDistanceMinFaceVertexKernel kernel(factory_, level_);
    std::unique_ptr<VyrDistanceMinKernelResult> result;
    ASSERT_EQ(kernel.Run(face, vertex, result, nullptr, 0), 0);
    EXPECT_EQ(result->onBoundary[0], row.lowest < 2);
    // The kernel was given the face first. The mirrored solution exchanges the sides, so the
    // vertex is expected first from here on.
    const VyrRef<CompositeSolution> mirrored = result->solution->GetMirrored();
    VyrCell *first = nullptr, *second = nullptr;
    mirrored->GetCells(SolutionPointHighestCell, first, second);
    EXPECT_EQ(first, vertex);
    EXPECT_EQ(second, face);
    mirrored->GetCells(SolutionPointLowestCell, first, second);
    EXPECT_EQ(second->GetDimension(), row.lowest);
    VyrPoint *point1 = nullptr, *point2 = nullptr;
    mirrored->GetPoints(SolutionPointMain, point1, point2);
    EXPECT_EQ(Keep(point1)->GetMathPoint(), row.over);
    EXPECT_NEAR(Keep(point2)->GetMathPoint().DistanceTo(row.over), 3, 1e-9);
    EXPECT_EQ(mirrored->GetDistance(2), 3);
    // -1 cannot be a real distance, so it can be told from an answer.
    EXPECT_EQ(mirrored->GetDistance(1), -1);
  }
}

TEST_F(DistanceResult, TellsWhetherTheSecondPointLiesInTheVolume) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrFace* const top = CellAt<VyrFace>(box, {5, 5, 10});
  VyrSurParam at;
  top->GetSurface()->GetParam({5, 5, 10}, at);
  for (const double height : {8.0, 12.0}) {
    for (const bool onBoundary : {false, true}) {
      VyrVertex* const vertex = CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, {5, 5, height})))[1];
      // The point is 2 from the top face at either height, so the distance alone cannot tell
      // inside from outside. The kernel must tell them apart whatever onBoundary says.
      const VyrDistanceDriverResult best(2, top, vertex, true, factory_->CreatePointOnSurface(top->GetSurface(), at),
                                         factory_->CreateCartesianPoint({5, 5, height}), &factory_->GetTolerance(),
                                         factory_, onBoundary, true);
      VyrDistanceMinVolumeBodyKernel kernel(factory_, level_);
      std::unique_ptr<VyrDistanceMinKernelResult> result;
      EXPECT_EQ(kernel.Run(best, box, result), height < 10 ? 0 : 1);
      // A result is looked at only where there is one. Inside the box the distance drops to 0 and
      // the supporting cell is the volume itself.
      if (result) {
        EXPECT_EQ(result->squaredDistance, 0);
        EXPECT_EQ(result->cells[0]->GetDimension(), 3);
      }
    }
  }
}
