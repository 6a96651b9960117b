/*
 * Checks whether neighbouring edges of a wire run on smoothly in direction and in curvature, and
 * how a wire is cut where they do not. The fixture builds small wires from lines and arcs, and
 * linear laws for offsets; GetRuns turns a split body back into edge positions, so that results
 * compare as plain lists. The tests go from the bare yes or no to offset wires, to borders on a
 * support face and at last to the calls that split and extract. Angle tolerances are written in
 * degrees and multiplied by kDegree.
 */
#include "CellsTest.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCompositeLaw.h"
#include "VyrErrors.h"
#include "VyrHybBoundary.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroRunScope.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrSelectCurveTool.h"
#include "VyrTopExtractFace.h"
#include "VyrWireAnalysis.h"

namespace {

constexpr double kDegree = VyrPI / 180;

class WireContinuity : public CellsTest {
protected:
  // The cast is unchecked: the first domain of the body has to be a wire.
  static VyrWire* WireOf(const VyrBody* body) { return static_cast<VyrWire*>(body->GetDomain(1)); }
  VyrCurve* Line(const VyrMathPoint& from, const VyrMathPoint& to) { return factory_->CreateLine(from, to); }
  // The angles are in degrees, counterclockwise from x, so an arc that starts at 270 leaves its
  // lowest point along x.
  VyrCurve* Arc(const VyrMathPoint& centre, double radius, double from, double to) {
    return factory_->CreateCircle(VyrMathPlane(centre, {1, 0, 0}, {0, 1, 0}), radius, from * kDegree, to * kDegree);
  }
  // Two segments of 10 that meet at an angle.
  VyrBody* MakeBreak(double angle) {
    // The first segment runs along x into the origin and the second leaves at the given angle: 0
    // goes straight on, 180 comes back onto the first segment.
    return Keep(MakePolyline(
        *factory_, {{-10, 0, 0}, {0, 0, 0}, {10 * std::cos(angle * kDegree), 10 * std::sin(angle * kDegree), 0}}));
  }
  // Straight over the length of the wire.
  VyrLaw* MakeLaw(double start, double end) {
    const double places[2] = {0, 1}, values[2] = {start, end};
    return Keep(factory_->CreateInterpolatedLaw(2, places, values));
  }
  // Of each wire, the positions of its edges in the input.
  std::vector<std::vector<int>> GetRuns(VyrBody* split, const VyrBody* input) {
    // The split is checked for faults before its cells are read. Positions count from 1, so {{1,
    // 2}, {3, 4}} means two wires of two edges.
    EXPECT_EQ(FindFaults(Keep(split)), "");
    std::vector<std::vector<int>> runs;
    for (int i = 1; i <= split->GetNbDomains(); ++i) {
      runs.emplace_back();
      const VyrDomain* const wire = split->GetDomain(i);
      for (int k = 1; k <= wire->GetNbCells(); ++k) {
        short here = 0, there = 0;
        runs.back().push_back(WireOf(input)->GetPosition(wire->GetCell(k, &here), &there));
        // An edge must keep the sense it has in the input; a split may regroup edges but not turn
        // them.
        EXPECT_EQ(here, there);
      }
    }
    return runs;
  }
};

}  // namespace

TEST_F(WireContinuity, IsToldInTangentAndCurvature) {
  const struct {
    VyrBody* body;
    bool isG1, isG2;
  } cases[] = {
      {MakeBreak(0), true, true},
      {MakeBreak(0.3), true, true},
      {MakeBreak(0.7), false, false},
      {MakeBreak(180), false, false},
      {Keep(MakeWireBody(*factory_, {Line({-10, 0, 0}, {0, 0, 0}), Arc({0, 5, 0}, 5, 270, 360)})), true, false},
      {Keep(MakeWireBody(*factory_, {Arc({0, 5, 0}, 5, 180, 270), Arc({0, 5, 0}, 5, 270, 360)})), true, true},
      {Keep(MakeWireBody(*factory_, {Arc({0, 5, 0}, 5, 180, 270), Arc({0, 6, 0}, 6, 270, 360)})), true, false},
      // The same curvature to the other side.
      {Keep(MakeWireBody(
           *factory_, {Arc({0, 0, 0}, 5, 0, 90), factory_->CreateCircle(VyrMathPlane({0, 10, 0}, {1, 0, 0}, {0, -1, 0}),
                                                                        5, 90 * kDegree, 180 * kDegree)})),
       true, false},
  };
  VyrSelectCurveTool selector(factory_, &data_);
  for (const auto& it : cases) {
    for (const bool isTurned : {false, true}) {
      // The turn stays on the body after the loop, and the answers must not depend on the
      // direction of the wire.
      if (isTurned) it.body->GetDomain(1)->Reverse();
      // With and without a selection tool the same answers are due.
      for (VyrSelectCurveTool* const tool : {static_cast<VyrSelectCurveTool*>(nullptr), &selector}) {
        SCOPED_TRACE(testing::Message() << &it - cases << (isTurned ? ", turned" : "") << (tool ? ", selected" : ""));
        VyrWireAnalysis analysis(WireOf(it.body), nullptr, 1, level_);
        analysis.SetSelectTool(tool);
        EXPECT_EQ(analysis.IsG1(0.5 * kDegree), it.isG1);
        short senses[2] = {};
        auto* const first = static_cast<VyrEdge*>(WireOf(it.body)->GetCell(1, &senses[0]));
        auto* const second = static_cast<VyrEdge*>(WireOf(it.body)->GetCell(2, &senses[1]));
        // The pairwise call gets the edges with the senses and positions they have in the wire,
        // and has to agree with the answer for the whole wire.
        EXPECT_EQ(analysis.IsEdgesG1(first, senses[0], 1, second, senses[1], 2, 0.5 * kDegree), it.isG1);
        EXPECT_EQ(analysis.IsG2(0.98), it.isG2);
        EXPECT_EQ(analysis.IsG2(1), it.isG2);
        // A threshold of 0 or above 1 is refused by an exception, while 1 itself was accepted just
        // above.
        for (const double threshold : {0.0, 1.5}) EXPECT_THROW(analysis.IsG2(threshold), VyrTopOpIntError);
      }
    }
  }
  // Nearly the same curvature will do when less is asked.
  EXPECT_EQ(VyrWireAnalysis(WireOf(cases[6].body), nullptr, 1, level_).IsG2(0.8), 1);
}

TEST_F(WireContinuity, IsToldOfAWireThatHasGone) {
  VyrBody* const body = MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {8, 5, 0}});
  VyrWireAnalysis analysis(WireOf(body), nullptr, 1, level_);
  // The body is not handed to Keep, because the test removes it here while the analysis still
  // refers to its wire. The question must then be answered with 0 and not with an exception.
  factory_->Remove(body);
  for (int i = 0; i < 3; ++i) VyrKroRunScope anyOtherRun;
  EXPECT_EQ(analysis.IsG1(0.5 * kDegree), 0);
}

// A small break opens a gap when the wire is offset far enough.
TEST_F(WireContinuity, OfAnOffsetWireDependsOnTheDistance) {
  // Offsetting by d opens about 2 * d * sin(0.15 degrees), or 0.005 * d, at the middle vertex.
  // Both segments are 10 long, so a law from 0 to 2 has the value 1 there. The cases thus give
  // gaps of about 0.0005, which pass, and 0.005, which do not.
  VyrBody* const body = MakeBreak(0.3);
  const struct {
    VyrLaw* law;
    bool isG1;
  } cases[] = {{MakeLaw(0.1, 0.1), true}, {MakeLaw(1, 1), false}, {MakeLaw(0, 0.2), true}, {MakeLaw(0, 2), false}};
  for (const auto& it : cases) {
    for (const int mode : {0, 1}) {
      VyrWireAnalysis analysis(WireOf(body), it.law, mode, level_);
      EXPECT_EQ(analysis.IsG1(0.5 * kDegree), it.isG1) << &it - cases;
      // Once smooth vertices are accepted, the gap no longer counts: 0.3 degrees is under the
      // tolerance at whatever distance.
      analysis.AcceptSmoothVertices(true);
      EXPECT_EQ(analysis.IsG1(0.5 * kDegree), 1);
    }
  }
}

// The edges of a joined face know those beside it as well, which turn at its corners. Rounding tells by how much.
TEST_F(WireContinuity, BreaksAtTheRightAnglesOfAJoinedFace) {
  const VyrMathVector x(30, 0, 0), y(0, 20, 0), z(0, 0, 10);
  // Three sheets of 30 by 10, 20 by 10 and 30 by 20 meet in a corner, shifted by up to 0.002, so
  // they join only within the tolerance of 0.01.
  VyrBody* const body =
      Keep(JoinSheets({Keep(MakeSheet(*factory_, {0, 0, 0}, z, x)), Keep(MakeSheet(*factory_, {0.001, 0, 0.002}, y, z)),
                       Keep(MakeSheet(*factory_, {0.001, 0.002, 0}, x, y))},
                      0.01));
  VyrSelectCurveTool selector(factory_, &data_);
  // Each turn about the slanted axis gives the same shape other coordinates, so that the result
  // cannot hang on one lucky rounding.
  for (int i = 0; i < 48; ++i) {
    VyrBody* const turned =
        Keep(MakeMoved(body, VyrMathTransformation(i, VyrMathLine(VyrMathPoint(), VyrMathVector(1, 2, 3)))));
    for (VyrFace* const face : CellsOf<VyrFace>(turned)) {
      // The face is copied out into a sheet of its own, whose border becomes the wire to be split;
      // that sheet is also the support.
      VyrTopExtractFace extract(factory_, &data_, {face}, 0);
      extract.OneBody();
      extract.Run();
      VyrBody* const sheet = Keep(extract.GetResult());
      const std::unique_ptr<VyrHybBoundary> border(
          VyrCreateTopBoundary(factory_, &data_, sheet, nullptr, nullptr, NO_CONTINUITY));
      border->Run();
      VyrWireAnalysis analysis(WireOf(Keep(border->GetResult())), MakeLaw(3, 3), 1, level_);
      analysis.SetSelectTool(&selector);
      analysis.SetSupport(sheet);
      // The outline is a rectangle, so it falls into one wire for each of its four sides.
      EXPECT_EQ(Keep(analysis.SplitWireToG1Wires(factory_, 0.5 * kDegree))->GetNbDomains(), 4) << i;
    }
  }
}

TEST_F(WireContinuity, OfOffsetCirclesDependsOnTheirLaw) {
  VyrBody* const body = Keep(MakeArcs(*factory_, VyrMathAxis(), 10, 0, 2, 2));
  VyrLaw* const law = MakeLaw(1, 2);
  // Two constant laws put end to end: 1 up to the given place and 3 from there on. The second
  // reads the same arrays from its own offset, places from index 1 and values from index 2.
  const auto makeJump = [&](double at) {
    const double places[3] = {0, at, 1}, values[4] = {1, 1, 3, 3};
    return Keep(new VyrCompositeLaw(factory_, {Keep(factory_->CreateInterpolatedLaw(2, places, values)),
                                               Keep(factory_->CreateInterpolatedLaw(2, places + 1, values + 2))}));
  };
  // The two arcs meet at 0.5. A jump there falls on the vertex and breaks the wire; one at 0.3
  // lies inside an edge and does not count.
  for (const double at : {0.5, 0.3}) {
    VyrCompositeLaw* const circles = makeJump(at);
    for (const bool isTurned : {false, true}) {
      // The body is shared by both laws, so the turn carries over. That does no harm, as 0.3 and
      // its mirror image 0.7 both lie inside an edge.
      if (isTurned) body->GetDomain(1)->Reverse();
      VyrWireAnalysis analysis(WireOf(body), law, 1, level_);
      analysis.SetCircleTreatmentOn(circles);
      EXPECT_EQ(analysis.IsG1(0.5 * kDegree), at != 0.5);
    }
  }
}

TEST_F(WireContinuity, SplitsWiresAtTheirBreaks) {
  // A drop whose point lies between the second and the third edge.
  const VyrMathPoint below(5, -5 * std::sqrt(3), 0), point(20, 0, 0), above(5, 5 * std::sqrt(3), 0);
  // The lines touch the circle at 300 and 60 degrees, and the arcs meet smoothly at 180, where the
  // wire starts. The only break is the point at (20, 0, 0).
  VyrBody* const drop = Keep(MakeWireBody(
      *factory_, {Arc({0, 0, 0}, 10, 180, 300), Line(below, point), Line(point, above), Arc({0, 0, 0}, 10, 60, 180)}));
  VyrBody* const circle = Keep(MakeArcs(*factory_, VyrMathAxis(), 10, 0, Vyr2PI, 3));
  using Runs = std::vector<std::vector<int>>;
  const struct {
    VyrBody* body;
    // The first list is for the call that also cuts at the start of a closed wire, the second for
    // the one that runs on over it: {1, 2} and {3, 4} become {3, 4, 1, 2}.
    Runs fromStart, overStart;
  } cases[] = {{drop, {{1, 2}, {3, 4}}, {{3, 4, 1, 2}}},
               {circle, {{1, 2, 3}}, {{1, 2, 3}}},
               {MakeBreak(30), {{1}, {2}}, {{1}, {2}}}};
  for (const auto& it : cases) {
    VyrWireAnalysis analysis(WireOf(it.body), nullptr, 1, level_);
    VyrBody* const split = analysis.SplitToG1Wires(factory_, 0.5 * kDegree);
    EXPECT_EQ(GetRuns(split, it.body), it.fromStart);
    // Asked again, the analysis hands out the body it has already made.
    EXPECT_EQ(analysis.SplitToG1Wires(factory_, 0.5 * kDegree), split);
    EXPECT_EQ(GetRuns(analysis.SplitWireToG1Wires(factory_, 0.5 * kDegree), it.body), it.overStart);
  }

  VyrWireAnalysis analysis(WireOf(drop), nullptr, 1, level_);
  const auto edges = CellsOf<VyrEdge>(drop);
  EXPECT_EQ(GetRuns(analysis.ExtractG1WireFromEdge(factory_, edges[2], 0.5 * kDegree), drop), Runs({{3, 4, 1, 2}}));
  // In curvature the run is shorter: lines and arcs differ, so only the two arcs of radius 10 that
  // meet at the start stay together.
  EXPECT_EQ(GetRuns(analysis.ExtractG2WireFromEdge(factory_, edges[1], 0.98), drop), Runs({{4, 1}}));
  // An edge that is not in the analysed wire gives null.
  EXPECT_EQ(analysis.ExtractG1WireFromEdge(factory_, CellsOf<VyrEdge>(circle)[1], 0.5 * kDegree), nullptr);

  // A body that its owner has removed is made again.
  VyrBody* const first = analysis.SplitToG1Wires(factory_, 0.5 * kDegree);
  factory_->Remove(first);
  VyrBody* const second = analysis.SplitToG1Wires(factory_, 0.5 * kDegree);
  // Only the addresses are compared, as the first body is gone.
  EXPECT_NE(second, first);
  EXPECT_EQ(GetRuns(second, drop).size(), 2u);
}
