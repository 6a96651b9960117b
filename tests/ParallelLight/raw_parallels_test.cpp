/*
 * Runs single steps in the making of a parallel: healing its wires, testing for a plane support,
 * and ExecuteParallel with a distance tool. The fixture's Measure lays a guide on a shell, makes a
 * law of two distances, gives it to a tool with the side, and has ExecuteParallel fill in the
 * parallel and the objects that know the origin of its vertices. It returns the length and leaves
 * the reversed edges in twisted_ for the test. The last test sets up its tool by hand, as edge
 * maps must be in it before the run.
 */
#include "InnerNames.h"

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CleanCurveEdgeMap.h"
#include "Cutting.h"
#include "ExecuteParallel.h"
#include "PlanarSupports.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrDistanceTool.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrParallelInitBase.h"
#include "VyrTopEuclidianDistanceTool.h"
#include "VyrTopParallelFreeze.h"
#include "VyrWireTopOp.h"

using RawParallels = CellsTest;

TEST_F(RawParallels, KeepTheCodesOfTheirEndsWhenTheyAreHealed) {
  VyrBody* wires = factory_->CreateBody();
  // Puts the segments into one wire even where they do not touch, so that healing has gaps to deal
  // with.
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
  // The first wire falls apart at its two gaps of 1, while the gap of 0.0005 in the second is
  // closed, so two wires become four. Codes 1 and 4 stay at the outer ends of the first wire, the
  // ends made by the split get 3, and the second wire keeps -1 and 2.
  EXPECT_EQ(starts, (std::vector<int>{1, 3, 3, -1}));
  EXPECT_EQ(ends, (std::vector<int>{3, 3, 4, 2}));
  VyrBody* none = nullptr;
  // Without a body there are no wires, so the codes of the call before must not remain.
  HealParallelWire(factory_, &data_, nullptr, none, starts, ends);
  EXPECT_TRUE(starts.empty());
}

TEST_F(RawParallels, KnowTheirSupport) {
  // The strip on one plane has an edge in its middle, too: what counts is that its faces share a
  // plane, not that there is one face.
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
  EXPECT_FALSE(VyrIsPlanarSupportCase(nullptr));
}

class RawParallelOf : public RawParallels {
protected:
  // Total length of the raw parallel, which goes again. Each vertex knows from which point of the guide it came.
  // The distance may grow along the guide.
  double Measure(VyrBody* guide, VyrBody* shell, double distance, double lastDistance, short side, int twistCheck = 1) {
    VyrBody* const wire = LayDown(guide, shell);
    // The law gives the first distance at the start of the guide and the last one at its end.
    const double places[2] = {0, 1}, values[2] = {distance, lastDistance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    int count = 0;
    VyrLaw** mappings = nullptr;
    VyrTopParallelFreeze::GetMappings(factory_, &data_, wire, count, mappings);
    for (int i = 0; i < count; ++i) Keep(mappings[i]);
    // The laws are kept one by one above. The array that holds them is released with free when
    // Measure returns, after ExecuteParallel has used it.
    const std::unique_ptr<VyrLaw*, decltype(&std::free)> held(mappings, &std::free);
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
    std::unique_ptr<VyrParallelInitBase> init;
    std::unique_ptr<VyrWireTopOp> op;
    VyrBody* parallel = nullptr;
    ExecuteParallel(factory_, &data_, wire, shell, twistCheck, 0, tool.get(), mappings, op, init, parallel);
    // No length is negative, so the caller's comparison fails.
    if (!parallel) return -1;
    const double length = MeasureLength(parallel);
    twisted_.RemoveAll();
    op->GetTwistedEdges(1, &twisted_);
    for (VyrVertex* const vertex : CellsOf<VyrVertex>(parallel)) {
      int domain, position;
      VyrCrvParam from;
      VyrEdgeCurve* curve = nullptr;
      VyrEdge* edge = nullptr;
      VyrVertex* end = nullptr;
      op->ReportVertex(vertex, domain, position, from, &curve, &edge, &end);
      EXPECT_TRUE(vertex->IsBounding(parallel->GetDomain(domain)->GetCell(position)));
      if (!curve || from.IsUnset()) {
        ADD_FAILURE() << "a vertex without origin";
        continue;
      }
      const double found = curve->EvalPoint(from).DistanceTo(vertex->GetMathPoint());
      // A negative distance changes the side and not the size, hence the absolute values. The
      // bounds hold for a last distance at least as large as the first.
      EXPECT_GE(found, std::abs(distance) - 2e-3);
      EXPECT_LE(found, std::abs(lastDistance) + 2e-3);
      EXPECT_LT(end->GetMathPoint().DistanceTo(curve->EvalPoint(from)), 2e-3);
    }
    // Both go before the parallel is removed, since op reports on its vertices. The tool was
    // declared earlier and outlives them.
    op.reset();
    init.reset();
    factory_->Remove(parallel);
    return length;
  }
  // Edges of the first wire that run against the guide.
  VyrRawCollint twisted_;
};

TEST_F(RawParallelOf, SmoothWires) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {9, 10, 0}, {18, 10, 0}}));
  VyrBody* const circle = Keep(MakeArcs(*factory_, {}, 10, 0, Vyr2PI));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const aslant = Keep(MakePolyline(*factory_, {{4, 1, 0}, {10, 7, 0}}));
  struct {
    const char* what;
    VyrBody *guide, *shell;
    double distance, lastDistance;
    short side;
    // For the growing distance the parallel moves 2 aside over 16 along the line: sqrt(16 * 16 + 2
    // * 2) = sqrt(260).
    double length;
  } const cases[] = {{"a line", line, sheet, 3, 3, 1, 16},
                     {"its other side", line, sheet, 3, 3, -1, 16},
                     {"a negative distance", line, sheet, -3, -3, 1, 16},
                     {"a growing distance", line, sheet, 1, 3, 1, std::sqrt(260)},
                     {"inside a circle", circle, sheet, 3, 3, 1, 7 * Vyr2PI},
                     {"outside a circle", circle, sheet, 3, 3, -1, 13 * Vyr2PI},
                     {"over a bend", aslant, bend, 2, 2, 1, 7.91312}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    EXPECT_NEAR(Measure(one.guide, one.shell, one.distance, one.lastDistance, one.side), one.length, 2e-3);
  }
}

// A line, a quarter circle of radius 5 and a line, offset to the inside.
TEST_F(RawParallelOf, AnArcThatIsTooNarrow) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const guide = Keep(
      MakeWireBody(*factory_, {factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(0, 0, 0)),
                               factory_->CreateCircle(VyrMathPlane({0, 5, 0}, {1, 0, 0}, {0, 1, 0}), 5, -VyrPIBY2, 0),
                               factory_->CreateLine(VyrMathPoint(5, 5, 0), VyrMathPoint(5, 15, 0))}));
  // At 4 the arc keeps a radius of 1 and adds pi / 2 to two lines of 10. At 5 it shrinks to a
  // point. At 6 it is left out, and the lines keep their full length though they cross, as nothing
  // trims them yet.
  EXPECT_NEAR(Measure(guide, sheet, 4, 4, 1), 20 + VyrPIBY2, 2e-3);
  EXPECT_NEAR(Measure(guide, sheet, 5, 5, 1), 20, 2e-3);
  EXPECT_NEAR(Measure(guide, sheet, 6, 6, 1), 20, 2e-3);
  EXPECT_EQ(twisted_.Size(), 0);
  // With the twist check off the arc comes back with radius 1 but runs backwards. Its length is
  // that at distance 4, and its place in the wire, 2, turns up in twisted_.
  EXPECT_NEAR(Measure(guide, sheet, 6, 6, 1, 0), 20 + VyrPIBY2, 2e-3) << "the arc beyond its centre is wanted, too";
  EXPECT_EQ(twisted_, VyrRawCollint{2});
}

// One line is offset in place of two edges on faces that meet at a flat angle. The distance is that from the line.
TEST_F(RawParallelOf, ACleanedWire) {
  VyrBody* const shell = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 1}}));
  const VyrListPtrVyrEdge edges =
      CellsOf<VyrEdge>(LayDown(Keep(MakePolyline(*factory_, {{2, 4, 0}, {10, 4, 0}, {18, 4, 0.8}})), shell));
  VyrBody* const cleaned = Keep(MakePolyline(*factory_, {{2, 4, 0}, {18, 4, 0.8}}));
  VyrEdge* const line = CellsOf<VyrEdge>(cleaned)[1];
  const double places[2] = {0, 1}, values[2] = {2, 2};
  VyrTopEuclidianDistanceTool tool(factory_, &data_, 1, Keep(factory_->CreateInterpolatedLaw(2, places, values)));
  CleanCurveEdgeMap* maps[2];
  for (int i : {0, 1}) {
    VyrFace* const face = CellAt<VyrFace>(shell, {5.0 + 10 * i, 4, 0});
    short inShell;
    ShellOf(shell)->GetPosition(face, &inShell);
    VyrCrvParam low, high;
    // The faces meet at x 10, midway between 2 and 18, so each gets half of the line's range.
    low.SetParam(0.5 * i, line->GetLimits()), high.SetParam(0.5 * i + 0.5, line->GetLimits());
    maps[i] = new CleanCurveEdgeMap(line, {low, high}, edges[i + 1], {face}, {inShell}, nullptr);
  }
  // The maps tell which edge and face a stretch of the line stands for. They take the place of the
  // mappings, which are null in the call below.
  tool.SetEdgeMaps(2, maps);
  tool.SetBody3D(cleaned);
  std::unique_ptr<VyrParallelInitBase> init;
  std::unique_ptr<VyrWireTopOp> op;
  VyrBody* parallel = nullptr;
  ExecuteParallel(factory_, &data_, cleaned, shell, 1, 0, &tool, nullptr, op, init, parallel);
  ASSERT_TRUE(parallel);
  EXPECT_EQ(Keep(parallel)->GetNbDomains(), 1);
  const double aside = std::sqrt(4 - 0.4 * 0.4);  // the line passes 0.4 above the middle edge
  VyrVertex* const middle = CellAt<VyrVertex>(parallel, {10, 4, 0});
  // The distance 2 is measured through space, so 1.960 of it is left on the shell. Measured along
  // the shell it would be 2 and miss by 0.04.
  EXPECT_NEAR(std::abs(middle->GetMathPoint().GetY() - 4), aside, 1e-3);
  EXPECT_NEAR(middle->GetMathPoint().GetX(), 10, 1e-6);
}
