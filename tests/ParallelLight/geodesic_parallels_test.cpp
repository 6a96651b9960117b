#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrInterpolatedLaw.h"
#include "VyrMathConstants.h"
#include "VyrSphere.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallel.h"

namespace {

// Parallels whose points lie at one distance along the shell.
class GeodesicParallel : public CellsTest {
protected:
  std::unique_ptr<VyrDistanceTool> MakeTool(double distance, short side) {
    const double places[2] = {0, 1}, values[2] = {distance, distance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    return std::unique_ptr<VyrDistanceTool>(VyrCreateTopGeodesicDistanceTool(factory_, &data_, side, law));
  }

  VyrBody* Offset(VyrBody* wire, VyrBody* shell, double distance, short side) {
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool(distance, side);
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, wire, shell, tool.get()));
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = op->GetResult();
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->IsLyingOn(shell), 2);
    return result;
  }
};

// Calls with points all over the wire.
void ForPointsOf(const VyrBody* wire, const std::function<void(const VyrMathPoint&)>& check) {
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(wire)) {
    for (int i = 0; i <= 20; ++i) {
      VyrCrvParam at;
      at.SetParam(i / 20.0, edge->GetLimits());
      check(edge->GetCurve()->EvalPoint(at));
    }
  }
}

TEST_F(GeodesicParallel, KeepsItsDistanceAlongTheShell) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {18, 10, 0}}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const across = Keep(MakePolyline(*factory_, {{4, 1, 0}, {4, 7, 0}}));
  VyrBody* const sphere = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 10)));
  VyrBody* const equator = Keep(MakeArcs(*factory_, {}, 10, 0.3, 2.3));
  // Unfolded, each is as far as the distance says.
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    double distance;
    short side;
    double length;
    std::function<double(const VyrMathPoint&)> measure;
  } cases[] = {
      {"in a plane", line, sheet, 3, 1, 16, [](const VyrMathPoint& at) { return at.GetY() - 10; }},
      {"on its other side", line, sheet, 3, -1, 16, [](const VyrMathPoint& at) { return 10 - at.GetY(); }},
      {"on a sphere", equator, sphere, 4, -1, 20 * std::cos(0.4),
       [](const VyrMathPoint& at) { return 10 * std::asin(at.GetZ() / 10); }},
      {"round a smooth bend and up a wall", across, bend, 6 + 2.5 * VyrPI + 3, 1, 6,
       [](const VyrMathPoint& at) { return 6 + 2.5 * VyrPI + at.GetZ() - 5 + std::abs(at.GetX() - 15); }},
      {"over a sharp edge", across, bend, 6 + 2.5 * VyrPI + 10 + 2, 1, 6,
       [](const VyrMathPoint& at) { return 6 + 2.5 * VyrPI + 10 + 15 - at.GetX() + std::abs(at.GetZ() - 15); }},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    VyrBody* const result = Offset(it.wire, it.shell, it.distance, it.side);
    if (!result) { ADD_FAILURE(); continue; }
    EXPECT_NEAR(MeasureLength(result), it.length, 1e-3);
    ForPointsOf(result, [&](const VyrMathPoint& at) { EXPECT_NEAR(it.measure(at), it.distance, 1e-3); });
  }
}

TEST_F(GeodesicParallel, ProbeSides) {
  VyrBody* const sphere = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 10)));
  VyrBody* const equator = Keep(MakeArcs(*factory_, {}, 10, 0.3, 2.3));
  const double places[2] = {0, 1}, values[2] = {3, 3};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, equator, sphere, tool.get()));
  op->Run();
  VyrBody* const result = Keep(op->GetResult());
  std::cout << CellsOf<VyrVertex>(result)[1]->GetMathPoint().GetZ() << "\n";
}

}  // namespace
