/*
 * Offsets wires by a distance measured along the shell instead of through space. A constant law
 * goes into a geodesic distance tool, which the corner tool and then the operator build on. A
 * result must be sound and lie on the shell; its distance is left to the tests, which can walk
 * over a wire with the sampling function at the end.
 */
#pragma once
#include <functional>

#include "CreateExtrapolParallelTool.h"
#include "ParallelsTest.h"
#include "TestBodies.h"
#include "VyrCreateTopParallel.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeodesicDistanceTool.h"
#include "VyrInterpolatedLaw.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallel.h"

// Parallels whose points lie at one distance along the shell.
class GeodesicParallel : public ParallelsTest {
protected:
  // Two equal values make the law constant over the wire. The fixture keeps the law, while the
  // caller owns the tool.
  std::unique_ptr<VyrDistanceTool> MakeTool(double distance, short side) {
    const double places[2] = {0, 1}, values[2] = {distance, distance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    return std::unique_ptr<VyrDistanceTool>(VyrCreateTopGeodesicDistanceTool(factory_, &data_, side, law));
  }

  // The shell of two solids.
  VyrBody* Unite(VyrBody* first, VyrBody* second) {
    // Cut makes shells of its second body itself, so only the first is converted here.
    return Cut(Keep(MakeFreeShells(first)), second, NEGATIVE_NEGATIVE_SIDE);
  }

  // Null means that there is no line, which isn't a failure here; a status other than 0 is.
  VyrBody* Offset(VyrBody* wire, VyrBody* shell, double distance, short side, int corners = VyrExtrapolTangency) {
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool(distance, side);
    const std::unique_ptr<VyrExtrapolParallelTool> joints(
        CreateExtrapolParallelTool(factory_, &data_, tool.get(), shell, corners));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(joints.get(), wire));
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = op->GetResult();
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->IsLyingOn(shell), 2);
    return result;
  }
};

// Calls with points all over the wire.
inline void ForPointsOf(const VyrBody* wire, const std::function<void(const VyrMathPoint&)>& check) {
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(wire)) {
    // Steps of 0.05 give 21 points on each edge with both ends included, so a vertex shared by two
    // edges is visited twice.
    for (int i = 0; i <= 20; ++i) {
      VyrCrvParam at;
      at.SetParam(i / 20.0, edge->GetLimits());
      check(edge->GetCurve()->EvalPoint(at));
    }
  }
}
