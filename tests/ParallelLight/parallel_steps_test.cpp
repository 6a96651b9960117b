/*
 * Calls the steps of the parallel operator one by one and compares what they give with lengths,
 * counts and codes worked out by hand on small wires and shells. Usually a law becomes a distance
 * tool, the tool and a wire laid on a shell go into an operator, and its task, or a run made from
 * that task, is passed to the step. The operator gets a raw pointer to the tool, so tools are
 * declared first and outlive it. Cells, domains and the library's lists count from 1, the std
 * vectors beside them from 0. The last two tests read the operator's dump instead.
 */
#include "InnerNames.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "EndCuts.h"
#include "ExecuteParallel.h"
#include "LawBreaks.h"
#include "ParallelCleaning.h"
#include "ParallelEnds.h"
#include "ParallelFilters.h"
#include "ParallelTwists.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtremityCode.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrLawUtilities.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrParallelInitBase.h"
#include "VyrParallelRun.h"
#include "VyrTopEuclidianDistanceTool.h"
#include "VyrTopParallelCx2.h"
#include "VyrWireTopOp.h"
#include "WireEdgeMaps.h"
#include "WirePreparation.h"

namespace {

// What an operator hands to its steps, on a wire that is already laid down.
class Operator : public VyrTopParallelCx2 {
public:
  using VyrTopParallelCx2::GetTask;
  using VyrTopParallelCx2::VyrTopParallelCx2;
};

// For steps that take a whole run instead of the task. The tests call them without any earlier
// step, so the wire itself is set as the working body here.
struct StepRun : VyrParallelRun {
  explicit StepRun(Operator& given) : VyrParallelRun(given.GetTask(), true) { working.body = wire; }
};

// The law goes to Keep and the tool to the caller, so a test can make and drop several tools in a
// loop.
class ParallelSteps : public CellsTest {
protected:
  // Only the length of places is passed on, so values must hold at least as many numbers. The
  // places run from 0 to 1 along the wire.
  std::unique_ptr<VyrDistanceTool> MakeTool(const std::vector<double>& places, const std::vector<double>& values,
                                            short side = 1) {
    VyrLaw* const law =
        Keep(factory_->CreateInterpolatedLaw(static_cast<int>(places.size()), places.data(), values.data()));
    return std::unique_ptr<VyrDistanceTool>(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
  }
  // A constant distance is a law with the same value at both ends: MakeTool(3) gives 3 at 0 and 3
  // at 1.
  std::unique_ptr<VyrDistanceTool> MakeTool(double distance, short side = 1) {
    return MakeTool({0, 1}, {distance, distance}, side);
  }
};

// The strip is a floor at z = 0 and a wall at x = 10, which share the line x = 10, z = 0. A wire
// along that line lies on both faces, so the side of the tool has to choose one; a wire inside the
// floor leaves no choice.
TEST_F(ParallelSteps, FindTheFacesUnderAWire) {
  // Over the sharp edge at x = 15, z = 15 of the bend, along it, and on one face.
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}}));
  VyrBody* const along = LayDown(Keep(MakePolyline(*factory_, {{10, 1, 0}, {10, 7, 0}})), strip);
  VyrBody* const inside = LayDown(Keep(MakePolyline(*factory_, {{1, 2, 0}, {8, 2, 0}, {8, 6, 0}})), strip);
  VyrFace* const floor = CellAt<VyrFace>(strip, {5, 4, 0});
  VyrFace* const wall = CellAt<VyrFace>(strip, {10, 4, 5});
  VyrMathVector normal;
  for (const short side : {1, -1}) {
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1, side);
    Operator op(factory_, &data_, along, strip, tool.get());
    VyrListPtrVyrCell faces;
    VyrRawCollint orientations;
    ASSERT_TRUE(FindSupportFaces(op.GetTask(), CellsOf<VyrEdge>(along)[1], along->GetDomain(1), faces, orientations));
    ASSERT_EQ(faces.Size(), 1);
    // With the normal up, the floor lies to the left of a wire that runs along y.
    short inShell = 1;
    // The face may sit in its shell with the opposite sense, so the normal of its surface alone
    // doesn't tell which way the shell looks. The product of both does.
    ShellOf(strip)->GetPosition(floor, &inShell);
    floor->EvalNormal(VyrSurParam(0, 0, floor->GetSurface()), normal);
    const bool isUp = normal.GetZ() * inShell > 0;
    // The wire runs towards +y, so with the normal up its left is towards -x, where the floor is.
    // Turning either the side or the normal leads to the wall, turning both leads back to the
    // floor.
    EXPECT_EQ(faces[1], (side == 1) == isUp ? floor : wall);
  }
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1);
  Operator op(factory_, &data_, inside, strip, tool.get());
  // Without a cleaned wire and images each edge stands for itself: two edges give two maps, and in
  // each the edge in space is the very edge of the wire, which the loop compares by pointer.
  const std::vector<std::unique_ptr<CleanCurveEdgeMap>> maps =
      MakeCleanCurveEdgeMaps(op.GetTask(), inside, nullptr, {}, {}, {}, 0.001);
  ASSERT_EQ(maps.size(), 2u);
  for (const auto& map : maps) {
    VyrListPtrVyrCell faces;
    map->GetFaces(faces);
    EXPECT_EQ(faces, VyrListPtrVyrCell{floor});
    EXPECT_EQ(map->GetEdge3D(nullptr), map->GetEdge2D());
  }
}

// Each stretch of the cleaned wire lies where its edge lies, and together they are as long as the wire.
TEST_F(ParallelSteps, TieACleanedWireToItsEdges) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  const auto arcs = [&](double start, double end, int count) {
    return Keep(MakeArcs(*factory_, {}, 10, start, end, count));
  };
  // The images name, for each edge of the wire in turn, the edge of the cleaned wire in which it
  // begins, counted from 1. The maps are the stretches between the vertices of both wires taken
  // together. In the second row the vertices at 3, 5 and 7 part the length of 10 into four. In the
  // fourth the thirds begin at 0, 2.09 and 4.19 and the halves at 1 and 4.14, so the circle falls
  // into five.
  const struct {
    const char* what;
    VyrBody *wire, *cleaned;
    std::vector<int> images;
    std::size_t maps;
  } cases[] = {
      {"two edges in one",
       Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}})),
       Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}})),
       {1, 1},
       2},
      {"an edge over a vertex",
       Keep(MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}, {7, 0, 0}, {10, 0, 0}})),
       Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}})),
       {1, 1, 2},
       4},
      {"a circle in halves", arcs(0, Vyr2PI, 3), arcs(0, Vyr2PI, 2), {1, 1, 2}, 4},
      {"halves that begin elsewhere", arcs(0, Vyr2PI, 3), arcs(1, 1 + Vyr2PI, 2), {2, 1, 2}, 5},
      {"an edge round the seam", arcs(0.5, 0.5 + Vyr2PI, 1), arcs(0, Vyr2PI, 2), {1}, 3},
  };
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1);
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const wire = LayDown(one.wire, sheet);
    Operator op(factory_, &data_, wire, sheet, tool.get());
    const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(one.cleaned);
    VyrListPtrVyrEdge images;
    // The step gets one image for each edge of the wire as it was laid down. Should that have more
    // edges than the row names, the first image fills the rest.
    for (const int i : one.images) images.Append(edges[i]);
    while (images.Size() < CellsOf<VyrEdge>(wire).Size()) images.Append(images[1]);
    const std::vector<std::unique_ptr<CleanCurveEdgeMap>> maps =
        MakeCleanCurveEdgeMaps(op.GetTask(), wire, one.cleaned, images, {}, {}, 0.001);
    EXPECT_EQ(maps.size(), one.maps);
    double length = 0;
    for (const auto& map : maps) {
      VyrCrvLimits limits;
      const VyrEdgeCurve* const curve = map->GetEdge3D(&limits)->GetCurve();
      length += limits.GetHigh().GetParam() - limits.GetLow().GetParam();  // parameters are lengths
      // Probing the very ends would prove little, since there a stretch also touches the neighbour
      // of its edge. The shortest one here, from 4.14 to 4.19 on the radius of 10, is 0.47 long,
      // so its first probe is still 0.0047 from the end, more than the tolerance.
      for (const double ratio : {0.01, 0.5, 0.99}) {
        VyrCrvParam at;
        at.SetParam(ratio, limits);
        const std::unique_ptr<VyrDistanceMinPtCrv> nearest(VyrCreateDistanceMinLim(
            factory_, level_, curve->EvalPoint(at), map->GetEdge2D()->GetCurve(), map->GetEdge2D()->GetLimits()));
        EXPECT_LT(nearest->GetDistance(), 1e-3);
      }
    }
    EXPECT_NEAR(length, MeasureLength(wire), 1e-3);
  }
}

// A constant law gives its distance without the sign, so -3 is expected as 3, and only a distance
// of 0 makes the wire its own parallel: 0.001 is already too much. A law that changes has no
// single distance, and on a closed wire it is refused, because its two ends would not meet.
TEST_F(ParallelSteps, KnowWhenTheParallelIsTheWire) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const open = LayDown(Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {10, 5, 0}})), sheet);
  VyrBody* const closed = LayDown(Keep(MakeArcs(*factory_, {}, 10, 0, Vyr2PI)), sheet);
  const struct {
    VyrBody* wire;
    double first, last;
    bool isSame;
    double distance;
    const char* error;
  } cases[] = {{open, 0, 0, true, 0, ""},
               {open, 0.001, 0.001, false, 0.001, ""},
               {open, -3, -3, false, 3, ""},
               {open, 1, 2, false, -1, ""},
               {closed, 1, 2, false, -1, "TopOpInParallelClosedWire_ERR_6301"}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.first);
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool({0, 1}, {one.first, one.last});
    Operator op(factory_, &data_, one.wire, sheet, tool.get());
    StepRun run(op);
    bool isSame = false;
    // Rows with a changing law expect this value afterwards, also the one in which the call
    // throws.
    double distance = -1;
    std::string error;
    try {
      isSame = CheckIfIdentity(run, distance);
    } catch (const VyrError& thrown) {
      // The message is kept and compared after the block, so a row that expects an error and gets
      // none fails as well.
      error = thrown.GetMsgId();
    }
    EXPECT_EQ(error, one.error);
    EXPECT_EQ(isSame, one.isSame);
    EXPECT_NEAR(distance, one.distance, 1e-9);
    // Leaves null in the run, so that it no longer refers to the body that Keep takes over.
    VyrBody* const result = std::exchange(run.result, nullptr);
    ASSERT_EQ(result != nullptr, one.isSame);
    if (!result) continue;
    // The new body holds the same wire, not a copy of it: the pointers are compared.
    EXPECT_EQ(Keep(result)->GetDomain(1), one.wire->GetDomain(1));
  }
}

// The wire runs along its edges, or against them.
TEST_F(ParallelSteps, CutTheWireWhereTheLawBreaks) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const forward = LayDown(Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {16, 0, 0}})), sheet);
  VyrBody* const backward = Keep(factory_->CreateBody());
  // Shares the edges of the other wire but takes the second one first, both with sense -1. It so
  // runs from x = 16 back to 0, and its vertex lies 6 from its start instead of 10.
  VyrWire* const turned = backward->CreateWire();
  turned->AddCell(CellsOf<VyrEdge>(forward)[2], -1);
  turned->AddCell(CellsOf<VyrEdge>(forward)[1], -1);
  backward->AddDomain(turned, 3);

  // Kinks at 1/8, 1/4 and at the vertex, which lies at 10/16 or 6/16.
  const auto makeChain = [&](const std::vector<double>& places, const std::vector<double>& values) {
    VyrRawCollPV pieces;
    // Each piece takes two neighbouring places but two values of its own, so there must be twice
    // as many values as pieces. That lets a piece begin at another value than the one before it
    // ended with.
    for (std::size_t i = 0; i + 1 < places.size(); ++i)
      pieces.Append(Keep(factory_->CreateInterpolatedLaw(2, &places[i], &values[2 * i])));
    return Keep(VyrLawUtilities(factory_).CreateCompositeLaw(pieces));
  };
  // The values meet, but the slope goes from 8 to 0 to 4: from 1 to 2 over an eighth, level, then
  // from 2 to 5 over three quarters.
  VyrCompositeLaw* const kinked = makeChain({0, 0.125, 0.25, 1}, {1, 2, 2, 2, 2, 5});
  // Level pieces at 1, 2 and 3, so that the value itself jumps at 1/8 and 1/4.
  VyrCompositeLaw* const jumping = makeChain({0, 0.125, 0.25, 1}, {1, 1, 2, 2, 3, 3});
  for (VyrBody* const wire : {forward, backward}) {
    SCOPED_TRACE(wire == forward ? "forward" : "backward");
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, kinked));
    VyrKroJournalList journal;
    {
      Operator op(factory_, &data_, wire, sheet, tool.get());
      // On a length of 16 the kinks lie 2 and 4 from the start. Together with the vertex they part
      // the forward wire into 2, 2, 6 and 6, and the backward one into 2, 2, 2 and 10.
      const MappedWire mapped = CutOnLawDiscontinuity(op.GetTask(), wire, &journal);
      // The mappings come as separate laws beside the cut body, so they are handed over one by
      // one.
      for (VyrLaw* const mapping : mapped.mappings) Keep(mapping);
      ASSERT_TRUE(mapped.cut);
      const auto* const cut = static_cast<VyrWire*>(Keep(mapped.cut)->GetDomain(1));
      ASSERT_EQ(cut->GetNbCells(), 4);
      ASSERT_EQ(mapped.mappings.size(), 4u);
      EXPECT_EQ(FindFaults(mapped.cut), "");
      double length = 0;
      for (int i = 1; i <= 4; ++i) {
        const auto* const edge = static_cast<VyrEdge*>(cut->GetCell(i));
        VyrCrvParam middle;
        middle.SetParam(0.5, edge->GetLimits());
        // A mapping leads from the parameter of its edge to the place on the whole wire, from 0 to
        // 1, in the sense of the wire. The middle of the first piece is at 1/16, that of the
        // second at 3/16. On the backward wire this shows whether the sense of the edges was
        // heeded.
        EXPECT_NEAR(mapped.mappings[i - 1]->Eval(middle.GetParam()), (length + edge->GetLength() / 2) / 16, 1e-6);
        length += edge->GetLength();
        VyrListPtrVyrCell carriers;
        cut->GetCell(i)->GetLyingOnCells(sheet, carriers);
        EXPECT_EQ(carriers.Size(), 1) << "the pieces lie on the shell as the edge did";
      }
      VyrListPtrVyrGeometry images;
      // Both kinks fall into the first edge of either wire, 10 or 6 long, so the journal must lead
      // from it to three pieces.
      journal.FindLasts(wire->GetDomain(1)->GetCell(1), images, 4);
      EXPECT_EQ(images.Size(), 3);
    }
    const std::unique_ptr<VyrDistanceTool> jumps(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, jumping));
    Operator op(factory_, &data_, wire, sheet, jumps.get());
    VyrBody* const parted = SplitAtPointDiscontinuities(op.GetTask(), nullptr);
    ASSERT_TRUE(parted);
    const auto* const cut = static_cast<VyrWire*>(Keep(parted)->GetDomain(1));
    ASSERT_EQ(cut->GetNbCells(), 4);
    EXPECT_NEAR(static_cast<VyrEdge*>(cut->GetCell(1))->GetLength(), 2, 1e-6);
    EXPECT_NEAR(static_cast<VyrEdge*>(cut->GetCell(2))->GetLength(), 2, 1e-6);
    // The parted wire is a new one; the wire that was given keeps its two edges.
    EXPECT_EQ(wire->GetDomain(1)->GetNbCells(), 2);
  }
}

TEST_F(ParallelSteps, JudgeTheEndsOfParallels) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const guide = LayDown(Keep(MakePolyline(*factory_, {{2, 5, 0}, {18, 5, 0}})), sheet);
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(3);
  Operator op(factory_, &data_, guide, sheet, tool.get());
  StepRun run(op);
  // The guide ends at (18, 5) and the distance is 3, so the parallel should end at (18, 8). An end
  // at x = 15 stops short inside the sheet. The one at x = 20 goes 2 too far, but there the sheet
  // ends, which is reason enough.
  const struct {
    const char* what;
    VyrMathPoint from, to;
    bool isRight;
  } cases[] = {{"both at the distance", {2, 8, 0}, {18, 8, 0}, true},
               {"one too short", {2, 8, 0}, {15, 8, 0}, false},
               {"one at the border", {2, 8, 0}, {20, 8, 0}, true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const parallel = LayDown(Keep(MakePolyline(*factory_, {one.from, one.to})), sheet);
    EXPECT_EQ(CheckEuclParallelExtremities(run, guide, parallel), one.isRight);
  }

  // Two wires that meet, in two orders.
  VyrBody* const wires = Keep(factory_->CreateBody());
  // Gives lines from 2 to 10 and from 10 to 18 at y = 8, which meet at x = 10.
  for (const double x : {2, 10}) {
    VyrBody* const part = Keep(MakePolyline(*factory_, {{x, 8, 0}, {x + 8, 8, 0}}));
    wires->AddDomain(part->GetDomain(1), 3);
  }
  VyrG1Parallel raw;
  raw.raw = wires;
  // A code for each wire and end, in the order of the domains. The start and end below name the
  // wires that hold the two ends of the whole parallel.
  raw.startCodes = raw.endCodes = {0, 0};
  raw.start = 1;
  raw.end = 2;
  VyrScratch<VyrBody> shown(factory_, nullptr);
  EXPECT_EQ(ClassifyWireExtremities(run, raw, true, nullptr, shown), FreeEnds::Explained);
  // A negative code names the wire that is met there: the second wire starts where wire 1 ends,
  // which gives -1, and the first ends where wire 2 starts, which gives -2. The outer ends are
  // images of the ends of the guide.
  EXPECT_EQ(raw.startCodes, (std::vector<int>{VyrExtremityImage, -1}));
  EXPECT_EQ(raw.endCodes, (std::vector<int>{-2, VyrExtremityImage}));
  // Wires count from 1, so 0 names none: the end at x = 18 no longer counts as the end of the
  // whole parallel.
  raw.end = 0;
  EXPECT_EQ(ClassifyWireExtremities(run, raw, false, nullptr, shown), FreeEnds::Forbidden);

  // Only what is nearer than the distance lies in the way.
  VyrBody* const inside = LayDown(Keep(MakePolyline(*factory_, {{4, 6, 0}, {9, 6, 0}, {14, 6, 0}})), sheet);
  VyrBody* const all = Keep(factory_->CreateBody());
  all->AddDomain(inside->GetDomain(1), 3);
  all->AddDomain(wires->GetDomain(1), 3);
  VyrBody* const kept = Keep(SelectWiresOutOfMatter(run, all));
  // The wire at y = 6 is 1 away from the guide and goes. The one at y = 8 is just 3 away, so the
  // distance itself must still count as far enough, whatever rounding does.
  ASSERT_EQ(kept->GetNbDomains(), 1);
  EXPECT_EQ(kept->GetDomain(1), wires->GetDomain(1));
}

TEST_F(ParallelSteps, PartAWireThatCrossesItself) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1);
  // The first wire comes down along x = 5 and crosses its first edge at (5, 0). The second stops
  // at (5, 5), and for a wire that doesn't cross itself the step returns null, which counts as 0
  // parts here.
  const struct {
    std::vector<VyrMathPoint> points;
    int parts;
  } cases[] = {{{{0, 0, 0}, {10, 0, 0}, {10, 5, 0}, {5, 5, 0}, {5, -5, 0}}, 2},
               {{{0, 0, 0}, {10, 0, 0}, {10, 5, 0}, {5, 5, 0}}, 0}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.parts);
    VyrBody* const wire = LayDown(Keep(MakePolyline(*factory_, one.points)), sheet);
    Operator op(factory_, &data_, wire, sheet, tool.get());
    VyrBody* const parts = SplitAtSelfIntersections(op.GetTask(), wire);
    ASSERT_EQ(parts ? Keep(parts)->GetNbDomains() : 0, one.parts);
    if (!parts) continue;
    EXPECT_NEAR(MeasureLength(parts), MeasureLength(wire), 1e-6);
    for (int i = 1; i <= one.parts; ++i) {
      // Each part goes into a body of its own, as in a common one the parts would still meet where
      // they were cut.
      VyrBody* const part = Keep(factory_->CreateBody());
      part->AddDomain(parts->GetDomain(i), 3);
      EXPECT_EQ(SplitAtSelfIntersections(op.GetTask(), part), nullptr) << "none crosses itself any more";
    }
  }
}

// Arcs that are offset beyond their centre run backwards, and their neighbours cross.
TEST_F(ParallelSteps, BridgeTwistedArcs) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {60, 0, 0}, {0, 60, 0}));
  const auto line = [&](const VyrMathPoint& from, const VyrMathPoint& to) -> VyrCurve* {
    return factory_->CreateLine(from, to);
  };
  // A quarter circle that turns left. With the lines between them the corners run round the frame
  // with its inside on the left, the side on which the tool offsets.
  const auto corner = [&](double x, double y, double start) -> VyrCurve* {
    return factory_->CreateCircle(VyrMathPlane({x, y, 0}, {1, 0, 0}, {0, 1, 0}), 2, start, start + VyrPIBY2);
  };
  // 20 by 14 with corners of radius 2, from any of its edges on.
  const auto makeFrame = [&](int first) {
    const std::vector<VyrCurve*> sides{
        line({2, 0, 0}, {18, 0, 0}),   corner(18, 2, -VyrPIBY2), line({20, 2, 0}, {20, 12, 0}), corner(18, 12, 0),
        line({18, 14, 0}, {2, 14, 0}), corner(2, 12, VyrPIBY2),  line({0, 12, 0}, {0, 2, 0}),   corner(2, 2, VyrPI)};
    VyrListPtrVyrCurve turned;
    // Begins the ring at another edge, so that once a line and once a corner that vanishes comes
    // first, and the bridge has to reach across the closing point.
    for (int i = 0; i < 8; ++i) turned.Append(sides[(first + i) % 8]);
    return Keep(MakeWireBody(*factory_, turned));
  };
  VyrBody* const open = Keep(
      MakeWireBody(*factory_, {line({-10, 0, 0}, {0, 0, 0}),
                               factory_->CreateCircle(VyrMathPlane({0, 5, 0}, {1, 0, 0}, {0, 1, 0}), 5, -VyrPIBY2, 0),
                               line({5, 5, 0}, {5, 15, 0})}));
  // The open wire has an arc of radius 5 between two lines of 10. At 6 the lines move to y = 6 and
  // x = -1 and are cut at (-1, 6), which leaves 9 of each, or 18. At 4 the arc keeps a radius of
  // 1, a quarter of which adds half of pi to the 20. In the frame a distance of 3 takes the
  // corners of radius 2 away and leaves 14 by 8, 44 round. The circle of radius 5 has no lines to
  // bridge it and leaves nothing.
  const struct {
    const char* what;
    VyrBody* guide;
    double distance;
    int edges;
    double length;
  } cases[] = {{"an open wire", open, 6, 2, 18},
               {"nothing twisted", open, 4, 3, 20 + VyrPIBY2},
               {"a frame", makeFrame(0), 3, 4, 44},
               {"a frame from a corner on", makeFrame(1), 3, 4, 44},
               {"a circle that vanishes", Keep(MakeArcs(*factory_, {}, 5, 0, Vyr2PI, 3)), 6, 0, 0}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const guide = LayDown(one.guide, sheet);
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool(one.distance);
    std::unique_ptr<VyrParallelInitBase> init;
    std::unique_ptr<VyrWireTopOp> wireOperator;
    VyrG1Parallel parallel;
    // The parallel comes back with its twisted arcs still in it. The wire operator that made it is
    // handed out too, because the step below works with it, so it has to live until then.
    ExecuteParallel(factory_, &data_, guide, sheet, 0, 0, tool.get(), nullptr, wireOperator, init, parallel.raw);
    ASSERT_TRUE(parallel.raw);
    Operator op(factory_, &data_, guide, sheet, tool.get());
    op.TwistedAuthorized(1);
    StepRun run(op);
    // The raw parallel is one wire, which holds both the start and the end.
    parallel.start = parallel.end = 1;
    parallel.startCodes = parallel.endCodes = {VyrExtremityImage};
    ComputeBodyWithoutTwist(run, parallel, *wireOperator);
    // Goes before init, the order in which leaving the block would destroy them, too.
    wireOperator.reset();
    init.reset();
    Keep(parallel.raw);
    EXPECT_EQ(FindFaults(parallel.raw), "");
    EXPECT_EQ(CellsOf<VyrEdge>(parallel.raw).Size(), one.edges);
    EXPECT_NEAR(one.edges ? MeasureLength(parallel.raw) : 0, one.length, 5e-3);
    EXPECT_EQ(parallel.raw->GetNbDomains(), one.edges ? 1 : 0);
    // The codes must shrink with the wires, and start and end fall back to 0 when none is left;
    // else they would name a wire that has gone.
    EXPECT_EQ(parallel.startCodes, std::vector<int>(one.edges ? 1 : 0, VyrExtremityImage));
    EXPECT_EQ(parallel.start, one.edges ? 1 : 0);
    EXPECT_EQ(parallel.end, parallel.start);
  }
}

// Half circles behind the ends of an open wire, whichever side the parallel lies on.
TEST_F(ParallelSteps, RoundTheEndsOfTheWire) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {60, 0, 0}, {0, 60, 0}));
  VyrBody* const guide = LayDown(Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}})), sheet);
  int count = 0;
  VyrLaw** laws = nullptr;
  VyrTopParallelFreeze::GetMappings(factory_, &data_, guide, count, laws);
  // The array is freed here with free, while the laws in it are objects of their own and go to
  // Keep.
  const std::unique_ptr<VyrLaw*, decltype(&std::free)> held(laws, &std::free);
  for (int i = 0; i < count; ++i) Keep(laws[i]);
  // The radius at an end is the distance there without its sign: the last row has 2 at the start
  // and 4 at the end, so half circles of 2 pi and 4 pi in length.
  const struct {
    double first, last;
    short side;
  } cases[] = {{3, 3, 1}, {3, 3, -1}, {-3, -3, 1}, {2, 4, 1}};
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << one.first << " " << one.side);
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool({0, 1}, {one.first, one.last}, one.side);
    Operator op(factory_, &data_, guide, sheet, tool.get());
    for (const bool skipsStart : {false, true}) {
      VyrBody *arcs[2], *ends[2];
      // A mark other than 0 leaves out the arc of that end and gives null for it; the other end
      // must be rounded all the same.
      const int skip[2] = {skipsStart, 0};
      // The mappings are given just where the distance changes along the wire; a constant one does
      // without them.
      op.BuildCornerOffset(arcs, ends, skip, one.first == one.last ? nullptr : laws);
      EXPECT_EQ(arcs[0] == nullptr, skipsStart);
      for (const int end : {0, 1}) {
        if (ends[end]) Keep(ends[end]);
        if (!arcs[end]) continue;
        const double radius = std::abs(end ? one.last : one.first);
        EXPECT_NEAR(MeasureLength(Keep(arcs[end])), VyrPI * radius, 2e-3);
        VyrMathBox box;
        arcs[end]->GetBoundingBox(box);
        // The half disc at the start reaches from -radius to 0, the one at the end from 10 to 10 +
        // radius. Their middles tell that each arc bulges away from the wire: for a radius of 4 at
        // the end it is at 12.
        EXPECT_NEAR(box.GetCenter().GetX(), end ? 10 + radius / 2 : -radius / 2, 0.01);
      }
    }
  }

  // What runs into the half disc behind an end is cut there; what passes beside it stays.
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(3);
  Operator op(factory_, &data_, guide, sheet, tool.get());
  StepRun run(op);
  VyrG1Parallel lines;
  lines.raw = factory_->CreateBody();
  // With a distance of 3 the half disc about (0, 0) covers x from -3 to 0. The line at y = 2 runs
  // into it, the one at y = 5 passes outside.
  for (const double y : {2.0, 5.0}) {
    VyrBody* const line = LayDown(Keep(MakePolyline(*factory_, {{-10, y, 0}, {8, y, 0}})), sheet);
    lines.raw->AddDomain(line->GetDomain(1), 3);
  }
  lines.startCodes = {VyrExtremityFree, VyrExtremityOnBorder};
  lines.endCodes = {VyrExtremityOnBorder, VyrExtremityImage};
  EXPECT_TRUE(CornerOffsetAtExtremities(run, lines));
  Keep(lines.raw);
  ASSERT_EQ(lines.raw->GetNbDomains(), 3);
  // At y = 2 the circle of radius 3 is met at x = -sqrt(9 - 4). Of that line there remain the
  // stretch from -10 to there and the one from 0 to 8, beside the whole line of 18.
  const double reach = std::sqrt(5);
  EXPECT_NEAR(MeasureLength(lines.raw), 18 + (10 - reach) + 8, 2e-3);
  // These are the codes given for the line at y = 5, which stood second before. As two wires
  // become three, the lists of codes have to grow in step with them.
  EXPECT_EQ(lines.startCodes.back(), VyrExtremityOnBorder);
  EXPECT_EQ(lines.endCodes.back(), VyrExtremityImage);
}

TEST_F(ParallelSteps, RefuseEndsThatNothingExplains) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{2, 5, 0}, {8, 5, 0}}));
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1);
  // A single wire with unexplained ends is refused on the plane sheet but not on the bend, and one
  // of several is let pass on the sheet too. Forbidden ends are refused even for several wires.
  // The rows with an error have 0 as code, which is not looked at: the check stands behind the
  // call and is skipped when that throws.
  const struct {
    const char* what;
    VyrBody* shell;
    FreeEnds ends;
    bool isAlone;
    int wires;
    const char* error;
    int code;  // of the ends afterwards, from 2
  } cases[] = {{"all is well", sheet, FreeEnds::Explained, true, 1, "", VyrExtremityImage},
               {"several wires", sheet, FreeEnds::Explained, false, 2, "", VyrExtremityFree},
               {"on a plane", sheet, FreeEnds::Unexplained, true, 1, "TopOpInParallelInvalidSol_ERR_6308", 0},
               {"on other faces", bend, FreeEnds::Unexplained, true, 1, "", VyrExtremityFree},
               {"at the border", sheet, FreeEnds::Forbidden, false, 2, "TopOpInParallelSolToBoundary_ERR_6307", 0},
               {"one of several", sheet, FreeEnds::Unexplained, false, 1, "", VyrExtremityImage}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    Operator op(factory_, &data_, guide, one.shell, tool.get());
    VyrBody* const found = Keep(MakePolyline(*factory_, {{2, 6, 0}, {8, 6, 0}}));
    if (one.wires > 1) found->AddDomain(Keep(MakePolyline(*factory_, {{2, 7, 0}, {8, 7, 0}}))->GetDomain(1), 3);
    VyrG1Parallel parallel;
    parallel.guide = guide;
    parallel.raw = found;
    parallel.startCodes = parallel.endCodes = std::vector<int>(one.wires, VyrExtremityFree);
    VyrScratch<VyrBody> shown(factory_, nullptr);
    std::string error;
    try {
      EnsureExtremityCoherence(op.GetTask(), parallel, one.isAlone, one.ends, shown);
      EXPECT_EQ(parallel.startCodes, std::vector<int>(one.wires, one.code));
    } catch (const VyrError& thrown) {
      error = thrown.GetMsgId();
      VyrListPtr<VyrKroDiagnosis> diagnoses;
      thrown.GetDiagnosisList(diagnoses, 1);
      ASSERT_EQ(diagnoses.Size(), 1);
      VyrListPtrVyrBody located, others;
      diagnoses[1]->GetLocation(located, others);
      // The diagnosis must show the parallel that was found, not the guide, so that the user sees
      // what was refused.
      EXPECT_EQ(located, VyrListPtrVyrBody{found});
    }
    EXPECT_EQ(error, one.error);
  }
}

// At the closing point of a wire a small bend counts when the offset would gape there.
TEST_F(ParallelSteps, KnowAWireThatClosesSmoothly) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {60, 0, 0}, {0, 60, 0}));
  // The offset gapes at the closing point by about the distance times the angle in radians. A bend
  // of 0.4 degrees opens 0.035 at a distance of 5 but only 0.0007 at 0.1, and 0.6 degrees open
  // 0.00105 at 0.1. Where the distance changes, the last two rows tell that the one at the start
  // of the law counts: 0.1 passes and 5 does not.
  const struct {
    double degrees, first, last;
    bool isSmooth;
  } cases[] = {{0, 5, 5, true},        {0.4, 5, 5, false},  {0.4, 0.1, 0.1, true}, {0.6, 0.1, 0.1, false},
               {120, 0.1, 0.1, false}, {0.4, 0.1, 5, true}, {0.4, 5, 0.1, false}};
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << one.degrees << " degrees, " << one.first);
    const double angle = one.degrees / VyrRadianToDegree;
    // The last edge comes in along (cos, sin) of the angle and the first leaves along x, so the
    // wire bends by just that angle at the origin. Its other corners are sharp by far, but they
    // are not at the closing point.
    VyrBody* const wire = LayDown(
        Keep(MakePolyline(
            *factory_, {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {-10 * std::cos(angle), -10 * std::sin(angle), 0}}, true)),
        sheet);
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool({0, 1}, {one.first, one.last});
    Operator op(factory_, &data_, wire, sheet, tool.get());
    int count = 0;
    VyrLaw** laws = nullptr;
    VyrTopParallelFreeze::GetMappings(factory_, &data_, wire, count, laws);
    const std::unique_ptr<VyrLaw*, decltype(&std::free)> held(laws, &std::free);
    for (int i = 0; i < count; ++i) Keep(laws[i]);
    const bool isConstant = one.first == one.last;
    // For a constant law the list is empty and the distance itself is passed below; otherwise the
    // mappings are passed and the distance is 0.
    const std::vector<VyrLaw*> mappings(laws, isConstant ? laws : laws + count);
    EXPECT_EQ(CheckIfOnlyOneClosedG1Wire(op.GetTask(), wire, mappings, isConstant ? one.first : 0, true), one.isSmooth);
  }
}

TEST_F(ParallelSteps, DropWiresThatWereFoundInvalid) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {60, 0, 0}, {0, 60, 0}));
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1);
  // A wire goes only if something is left and it crosses none of the others. When both are invalid
  // both stay, and so do the two that cross at (2.5, 2.5), though the first of them is named
  // invalid.
  const struct {
    const char* what;
    std::vector<VyrMathPoint> second;
    VyrRawCollint invalid;
    int left;
  } cases[] = {{"one", {{0, 2, 0}, {5, 7, 0}}, {1}, 1},
               {"all", {{0, 2, 0}, {5, 7, 0}}, {1, 2}, 2},
               {"one of two that cross", {{0, 5, 0}, {5, 0, 0}}, {1}, 2}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const first = Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 5, 0}}));
    VyrBody* wires = factory_->CreateBody();
    wires->AddDomain(first->GetDomain(1), 3);
    wires->AddDomain(Keep(MakePolyline(*factory_, one.second))->GetDomain(1), 3);
    Operator op(factory_, &data_, first, sheet, tool.get());
    VyrKroJournalList journal;
    SuppressInvalidDomains(op.GetTask(), wires, one.invalid, &journal);
    EXPECT_EQ(Keep(wires)->GetNbDomains(), one.left);
    VyrListPtrVyrGeometry images;
    // An edge that was dropped leads to nothing, while one of which the journal knows nothing
    // stands for itself. So a journal that also told of kept wires, or kept silent about the
    // dropped one, would show here.
    journal.FindLasts(CellsOf<VyrEdge>(first)[1], images);
    EXPECT_EQ(images.Size(), one.left == 1 ? 0 : 1) << "only what went is told";
  }
}

TEST_F(ParallelSteps, DumpTheirInputs) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{2, 5, 0}, {8, 5, 0}}));
  // Two different values and the side -1, so that the dump has to tell both limits of the law and
  // the negative orientation.
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool({0, 1}, {1, 2.5}, -1);
  VyrTopDistanceTool::CastToTopDistanceTool(tool.get())->SetNewSmoothing(2);
  VyrTopParallelCx2 op(factory_, &data_, guide, sheet, tool.get());
  op.SetExtrapolationMode(1);
  op.SetExtrapolationDirection(-1);
  std::ostringstream text;
  VyrKroOutput out(text);
  op.Dump(out);
  // The line break is part of what is looked for, so a value must end where the text ends: 2.5
  // would not match 2.50. The order of the lines is left open.
  for (const std::string& line :
       {"- Curve : " + std::to_string(guide->GetTag()), std::string("- Distance Type : Euclidian"),
        std::string("- Orientation : Negative(GetSide=-1)"), std::string("- Loi variant entre : 1 & 2.5"),
        std::string("SmoothingMode : G2"), std::string("- Parallel Corner Type : Sharp"),
        std::string("- Extrapolation Mode : Tangency"), std::string("- Extrapolation Direction : Backward")})
    EXPECT_NE(text.str().find(line + "\n"), std::string::npos) << line << " in " << text.str();
}

// On a plane the distance in space does for the one along the shell. At first it was not smoothed.
TEST_F(ParallelSteps, AreSmoothedOnAPlaneAsTheModelIsUsedTo) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{2, 5, 0}, {8, 5, 0}}));
  const double places[2] = {0, 1}, values[2] = {3, 3};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  // One geodesic tool serves all three levels, so whatever differs between the dumps comes from
  // the level and not from the tool.
  const std::unique_ptr<VyrDistanceTool> tool(MakeTopGeodesicDistanceTool(factory_, &data_, 1, law));
  VyrTopDistanceTool::CastToTopDistanceTool(tool.get())->SetNewSmoothing(2);
  for (const auto& [level, kind, smoothing] : {std::tuple(8000, "Geodesic", "SmoothingMode : G2"),
                                               {8010, "Euclidian", "No Smoothing"},
                                               {8020, "Euclidian", "SmoothingMode : G2"}}) {
    SCOPED_TRACE(level);
    // Set before the operator is made, so that both its constructor and the dump see the level of
    // the row.
    level_->SetLevel(static_cast<short>(level));
    VyrTopParallelCx2 op(factory_, &data_, guide, sheet, tool.get());
    std::ostringstream text;
    VyrKroOutput out(text);
    op.Dump(out);
    EXPECT_NE(text.str().find(std::string("- Distance Type : ") + kind), std::string::npos) << text.str();
    EXPECT_NE(text.str().find(smoothing), std::string::npos) << text.str();
  }
}

}  // namespace
