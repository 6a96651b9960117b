#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "ExecuteParallel.h"
#include "PlanarSupports.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrDistanceTool.h"
#include "VyrLaw.h"
#include "VyrLawUtilities.h"
#include "VyrMathConstants.h"
#include "VyrParallelInitBase.h"
#include "VyrWireTopOp.h"

using RawParallels = CellsTest;

TEST_F(RawParallels, KeepTheCodesOfTheirEndsWhenTheyAreHealed) {
  VyrBody* wires = factory_->CreateBody();
  const auto addWire = [&](const std::vector<std::pair<double, double>>& segments) {
    VyrWire* const wire = wires->CreateWire();
    for (const auto& [from, to] : segments) {
      VyrBody* const segment = MakePolyline(*factory_, {{from, 0, 0}, {to, 0, 0}});
      wire->AddCell(CellsOf<VyrEdge>(segment)[1]);
      factory_->Remove(segment);
    }
    wires->AddDomain(wire, 3);
  };
  addWire({{0, 1}, {2, 3}, {4, 5}});
  addWire({{6, 7}, {7.0005, 8}});
  std::vector<int> starts{1, -1}, ends{4, 2};
  HealParallelWire(factory_, &data_, nullptr, wires, starts, ends);
  Keep(wires);
  EXPECT_EQ(FindFaults(wires), "");
  EXPECT_EQ(wires->GetNbDomains(), 4);
  EXPECT_EQ(starts, (std::vector<int>{1, 3, 3, -1}));
  EXPECT_EQ(ends, (std::vector<int>{3, 3, 4, 2}));
  VyrBody* none = nullptr;
  HealParallelWire(factory_, &data_, nullptr, none, starts, ends);
  EXPECT_TRUE(starts.empty());
}

TEST_F(RawParallels, KnowTheirSupport) {
  const struct {
    const char* what;
    VyrBody* shell;
    bool isPlanar;
  } cases[] = {{"one plane", MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}), true},
               {"a corner", MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}}), false},
               {"a bend", MakeBend(*factory_), false}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    EXPECT_EQ(VyrIsPlanarSupportCase(Keep(one.shell)), one.isPlanar);
    EXPECT_FALSE(VyrHasTolerantInnerEdge(one.shell));
  }
}

class RawParallelOf : public RawParallels {
protected:
  // Total length of the raw parallel, which goes again.
  double Measure(VyrBody* wire, VyrBody* shell, double distance, short side) {
    const double range[2] = {-VyrMathInfinite, VyrMathInfinite}, values[2] = {distance, distance};
    VyrLaw* const law = Keep(VyrLawUtilities(factory_).CreatePiecewiseConstantLaw(2, range, values));
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
    std::unique_ptr<VyrParallelInitBase> init;
    std::unique_ptr<VyrWireTopOp> op;
    VyrBody* parallel = nullptr;
    ExecuteParallel(factory_, &data_, wire, shell, 1, 0, tool.get(), nullptr, op, init, parallel);
    if (!parallel) return -1;
    const double length = MeasureLength(parallel);
    op.reset();
    init.reset();
    factory_->Remove(parallel);
    return length;
  }
};

TEST_F(RawParallelOf, AWireOnOneFace) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {18, 10, 0}}));
  for (const short side : {1, -1}) EXPECT_NEAR(Measure(line, sheet, 3, side), 16, 1e-3);
}
