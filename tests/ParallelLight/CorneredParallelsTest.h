/*
 * Makes parallels whose corners are closed by a chosen kind of extrapolation, and measures them
 * against the wire. A law feeds a distance tool, this feeds the corner tool, and the operator made
 * from that goes through the base fixture's run, which tests soundness and position on the shell.
 * The distance is then sampled in space. Cutting along a border uses such a parallel as the line
 * that splits the shell.
 */
#pragma once
#include "CreateExtrapolParallelTool.h"
#include "ParallelsTest.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDistanceTool.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrHybSplit.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrTopParallel.h"

class CorneredParallels : public ParallelsTest {
protected:
  VyrBody* Offset(VyrBody* wire, VyrBody* shell, double distance, short side, int kind, double atEnd = 0) {
    // An atEnd of 0 stands for "same as distance", so a law that falls to 0 can't be asked for.
    // Any other value, even distance itself, also turns off the distance check below.
    const double places[2] = {0, 1}, values[2] = {distance, atEnd ? atEnd : distance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    const std::unique_ptr<VyrDistanceTool> distanceTool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
    const std::unique_ptr<VyrExtrapolParallelTool> tool(
        CreateExtrapolParallelTool(factory_, &data_, distanceTool.get(), shell, kind));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(tool.get(), wire));
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const result = Run(*op, shell, journal.get());
    // A straight cap passes through the end of the line.
    if (result && kind != VyrExtrapolThickWireStraight && !atEnd)
      CheckDistance(result, wire, distance, kind == VyrExtrapolCorner || kind == VyrExtrapolThickWireCorner);
    return result;
  }
  // What is left of a shell within the border of a part of it, moved in (1) or out (-1). Null where there is no line.
  VyrBody* CutAlongBorder(VyrBody* shell, VyrBody* part, double distance, short side) {
    // Passing distance again as atEnd keeps the law constant but leaves out the distance check.
    VyrBody* const line = Offset(GetBorder(part), shell, distance, side, VyrExtrapolTangency, distance);
    if (!line) return nullptr;
    const std::unique_ptr<VyrHybSplit> split(
        VyrCreateTopSplitShell(factory_, &data_, shell, line, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    split->Run();
    VyrBody* const result = Keep(split->GetResult());
    if (result) {
      EXPECT_EQ(FindFaults(result), "");
    }
    return result;
  }

private:
  // No point lies nearer to the wire; with round corners none is farther away.
  void CheckDistance(VyrBody* result, VyrBody* wire, double distance, bool isRound) {
    for (VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      // Both ends are sampled too, since the tips of corners lie there.
      for (const double ratio : {0.0, 0.1, 0.5, 0.9, 1.0}) {
        VyrCrvParam at;
        at.SetParam(ratio, edge->GetLimits());
        const VyrMathPoint place = edge->GetCurve()->EvalPoint(at);
        // The wire may have many edges, so the smallest distance over all of them counts.
        double nearest = VyrMathInfinite;
        for (VyrEdge* const guide : CellsOf<VyrEdge>(wire)) {
          const std::unique_ptr<VyrDistanceMinPtCrv> measure(
              VyrCreateDistanceMinLim(factory_, level_, place, guide->GetCurve(), guide->GetLimits(), VyrSkillBasic));
          nearest = std::min(nearest, measure->GetDistance());
        }
        // For a distance of 5 a point must be more than 4.998 away. The tip of a sharp
        // right-angled corner is about 7.07 away, so the upper limit holds for round corners only.
        EXPECT_GT(nearest, distance - 0.002);
        if (isRound) {
          EXPECT_LT(nearest, distance + 0.002);
        }
      }
    }
  }
};
