#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrInterpolatedLaw.h"
#include "VyrMathConstants.h"
#include "VyrTopParallel.h"

// Parallels of polylines whose corners are rounded, through the operator that hosts use.
using CorneredParallels = CellsTest;

TEST_F(CorneredParallels, KeepTheirDistance) {
  const std::vector<VyrMathPoint> square{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}},
      corner{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}},
      room{{0, 0, 0},   {10, 0, 0},  {10, 4, 0}, {14, 4, 0}, {14, 0, 0},  {24, 0, 0},
           {24, 10, 0}, {14, 10, 0}, {14, 6, 0}, {10, 6, 0}, {10, 10, 0}, {0, 10, 0}};
  const struct {
    const char* what;
    const std::vector<VyrMathPoint>& points;
    bool isClosed;
    double distance;
    short side;
    int nbWires;
    double length;
  } cases[] = {{"inside a corner", corner, false, 1.5, 1, 1, 17},
               {"around it", corner, false, 1.5, -1, 1, 20 + 0.75 * VyrPI},
               {"inside a square", square, true, 1.5, 1, 1, 28},
               {"around it", square, true, 1.5, -1, 1, 40 + 3 * VyrPI},
               {"through a passage", room, true, 0.5, 1, 1, 76 + VyrPI},
               {"a passage that is too narrow", room, true, 1.5, 1, 2, 52 + 6 * std::asin(1 / 1.5)},
               {"too far", square, true, 6, 1, 0, 0}};
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const wire = Keep(MakePolyline(*factory_, one.points, one.isClosed));
    const double places[2] = {0, 1}, values[2] = {one.distance, one.distance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, one.side, law));
    const std::unique_ptr<VyrExtrapolParallelTool> corners(
        CreateExtrapolParallelTool(factory_, &data_, distance.get(), sheet, VyrExtrapolCorner));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(corners.get(), wire));
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = op->GetResult();
    ASSERT_EQ(result != nullptr, one.nbWires > 0);
    if (!result) continue;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->GetNbDomains(), one.nbWires);
    EXPECT_NEAR(MeasureLength(result), one.length, 1e-4);
  }
}
