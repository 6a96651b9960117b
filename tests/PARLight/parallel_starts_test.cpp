// Parallels from their initialisation to wires on real shells.
#include <optional>

#include "CellsTest.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCornerInit.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrErrors.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrParallelInit.h"
#include "VyrParallelRib.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrRibTopOp.h"
#include "VyrScratch.h"
#include "VyrSetOfSurParams.h"
#include "VyrSurface.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopLayDownVxOnShell.h"
#include "VyrVertexInVolume.h"

namespace {

// Runs an initialisation and its ribs directly and measures the wires they make. CheckDistance
// reads tolerance_ and centre_, so a test must set them before Run. GoogleTest builds a new
// fixture for each test, so a changed value lasts for the rest of that test but does not reach the
// next one.
class ParallelStarts : public CellsTest {
protected:
  struct Result {
    std::vector<int> edges;  // of each wire
    double length = 0;
  };

  VyrBody* LayDown(VyrBody* wire, VyrBody* shell) { return CellsTest::LayDown(Keep(wire), shell, 0.1); }
  VyrBody* Polyline(const std::vector<VyrMathPoint>& points, VyrBody* shell) {
    return LayDown(MakePolyline(*factory_, points), shell);
  }

  // Every point of the result lies at the distance from the wire.
  Result MakeParallel(VyrBody* wire, VyrBody* shell, double distance, short side, int twistCheck = 1) {
    // Two equal values over an unbounded range make a constant law. The law lives on this stack
    // frame, which is long enough because the overload called below finishes the whole run before
    // it returns.
    const double range[] = {-VyrMathInfinite, VyrMathInfinite}, values[] = {distance, distance};
    VyrPiecewiseConstantLaw law(nullptr, 2, range, values);
    return MakeParallel(wire, shell, &law, distance, side, twistCheck, nullptr);
  }
  Result MakeParallel(VyrBody* wire, VyrBody* shell, VyrLaw* law, double distance, short side, int twistCheck,
                      VyrLaw** mappings) {
    // The tool works with the caller's law and is handed to init as a bare pointer. It is declared
    // before init and therefore destroyed after it.
    const std::unique_ptr<VyrTopDistanceTool> tool(
        static_cast<VyrTopDistanceTool*>(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law)));
    VyrBody* const body = factory_->CreateBody();
    VyrListPtrVyrDomain wires;
    wire->GetAllDomains(wires, 1, 1);
    VyrParallelInit init(nullptr, body, wire, static_cast<VyrWire*>(wires[1]), shell, ShellOf(shell), tool.get(),
                         mappings, false);
    init.SetMacroToolOption(twistCheck);
    // The edges of the wire serve as guides for the distance check. They play no part in computing
    // the parallel.
    return Run(init, body, CellsOf<VyrEdge>(wire), distance);
  }

  // Drives one initialisation to its end: it is appended to the operation, the bodies are checked,
  // the search runs, and then the ribs are fetched one by one until GetNextRib returns null. Each
  // wire of a rib adds one entry to the edge counts, while the length is summed over all wires.
  // Callers can therefore tell one wire of two edges, {2}, from two wires of one edge, {1, 1}.
  Result Run(VyrParallelInitBase& init, VyrBody* body, const VyrListPtrVyrEdge& guides, double distance) {
    const VyrScratch<VyrBody> scratch(factory_, body);
    VyrRibTopOp operation(level_, nullptr, body);
    operation.Append(&init);
    init.CheckBodies();
    Result result;
    // A failed search still needs both clean-up calls, in the same order as at the end. The comma
    // expression makes them and then returns the empty result, which shows up in a test as no
    // wires and length 0.
    if (!init.Run()) return init.CleanUp(), init.CleanBodies(), result;
    while (auto* const rib = static_cast<VyrParallelRib*>(init.GetNextRib())) {
      // The export has to be prepared and its index set before the first NextWire, which then
      // moves on by one wire at each turn of the loop.
      rib->PrepareExport();
      rib->InitExportIndex(1);
      while (rib->NextWire(1)) {
        VyrWire* const wire = body->CreateWire();
        // Every wire gets a point domain of its own beside it, and both are added to the body once
        // the edges are made.
        VyrVertexInVolume* const point = body->CreateVertexDomain();
        const int count = rib->MakeWireEdges(nullptr, wire, point);
        body->AddDomain(wire);
        body->AddDomain(point);
        result.edges.push_back(count);
        for (VyrEdge* const edge : CellsOf<VyrEdge>(wire)) {
          result.length += edge->GetLength();
          CheckDistance(*edge, guides, distance);
        }
      }
    }
    init.CleanUp();
    init.CleanBodies();
    return result;
  }

  VyrBody* LayDownPoint(const VyrMathPoint& place, VyrBody* shell) {
    VyrBody* const point = Keep(MakePointBody(*factory_, place));
    VyrTopLayDownVxOnShell lay(factory_, &data_, point, shell);
    lay.Run();
    return Keep(lay.GetResult());
  }
  VyrBody* MakeJoinedSheets(double gap) {
    // The second sheet starts at 10 + gap and is 10 - gap wide, so it ends at x = 20 for any gap.
    // A negative gap makes the sheets overlap: with -0.03 they share the strip from 9.97 to 10.
    // The joining tolerance of 0.1 is wider than the gaps used here.
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10 + gap, 0, 0}, {10 - gap, 0, 0}, {0, 10, 0}))};
    return JoinSheets(sheets, 0.1);
  }

  double tolerance_ = 0.002;            // of the distance
  std::optional<VyrMathPoint> centre_;  // of an arc

  // Samples nine points of the edge, both ends included, and compares the smallest distance to any
  // guide edge with the wanted one. The minimum is needed because a sample may face any edge of
  // the wire.
  void CheckDistance(const VyrEdge& edge, const VyrListPtrVyrEdge& guides, double distance) {
    for (int i = 0; i <= 8; ++i) {
      VyrCrvParam at;
      at.SetParam(i / 8.0, edge.GetLimits());
      const VyrMathPoint point = edge.GetCurve()->EvalPoint(at);
      // For arcs about a vertex the list of guides is empty and the centre alone gives the
      // distance. With neither guides nor a centre the value stays infinite and the check fails.
      double least = centre_ ? centre_->DistanceTo(point) : VyrMathInfinite;
      for (VyrEdge* const guide : guides) {
        const std::unique_ptr<VyrDistanceMinPtCrv> measure(
            VyrCreateDistanceMinLim(factory_, level_, point, guide->GetCurve(), guide->GetLimits(), VyrSkillBasic));
        least = std::min(least, measure->GetDistance());
      }
      EXPECT_NEAR(least, distance, tolerance_);
    }
  }
};

}  // namespace

TEST_F(ParallelStarts, KeepTheirDistance) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {14, 0, 0}, {20, 0, 0}, {30, 0, 0}}));
  // The lengths follow from the flat offset cut at the border. Past the border, the diagonal from
  // (5, 5) to (15, 15) moves by 8 / sqrt(2) = 5.657 in x and y and leaves the square by 0.657 at
  // either end, so (10 - 2 * 0.657) * sqrt(2) = 12.2843 remains. Along four faces, the line
  // crosses the borders at x = 10, 14 and 20, which gives four edges.
  const struct {
    const char* name;
    VyrBody* shell;
    std::vector<VyrMathPoint> wire;
    double distance;
    short side;
    int edges;
    double length;
  } cases[] = {
      {"on one face", sheet, {{5, 5, 0}, {15, 5, 0}}, 3, 1, 1, 10},
      {"on its other side", sheet, {{5, 5, 0}, {15, 5, 0}}, 3, -1, 1, 10},
      {"past the border", sheet, {{5, 5, 0}, {15, 15, 0}}, 8, 1, 1, 12.2843},
      {"over a smooth edge", bend, {{4, 1, 0}, {10, 7, 0}}, 2, 1, 2, 5.899495 + 2.013625},
      {"along four faces", strip, {{5, 2, 0}, {25, 2, 0}}, 3, -1, 4, 20},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const Result result = MakeParallel(Polyline(it.wire, it.shell), it.shell, it.distance, it.side);
    EXPECT_EQ(result.edges, std::vector<int>{it.edges});
    EXPECT_NEAR(result.length, it.length, 0.002);
  }
}

TEST_F(ParallelStarts, BendsOfTheWire) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {50, 0, 0}, {0, 50, 0}));
  const auto makeWire = [&] {
    VyrListPtrVyrCurve curves;
    curves.Append(factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(0, 0, 0)));
    curves.Append(factory_->CreateCircle(VyrMathPlane({0, 5, 0}, {1, 0, 0}, {0, 1, 0}), 5, -VyrPI / 2, 0));
    curves.Append(factory_->CreateLine(VyrMathPoint(5, 5, 0), VyrMathPoint(5, 15, 0)));
    return LayDown(MakeWireBody(*factory_, curves), sheet);
  };
  // The arc has a radius of 5 and the parallel lies on its inner side. At distance 4 an arc of
  // radius 1 is left, so the length is 10 + pi / 2 + 10 = 21.5708. At 5 it shrinks to a point and
  // two edges remain. At 6 it turns inside out: mode 3 keeps it as a reversed arc of radius 1,
  // while mode 1 drops it and leaves two separate wires.
  const struct {
    double distance;
    int twistCheck;
    std::vector<int> edges;
    double length;
  } cases[] = {{4, 1, {3}, 21.5708}, {5, 1, {2}, 20}, {5, 3, {2}, 20}, {6, 3, {3}, 21.5708}, {6, 1, {1, 1}, 20}};
  for (const auto& it : cases) {
    SCOPED_TRACE(testing::Message() << it.distance << ", mode " << it.twistCheck);
    // Past the centre of the arc, the offset of the first line ends at (0, 6), which is only 5
    // away from the last line at x = 5. The check has to allow for that difference of 1. The value
    // is not set back, so cases with larger distances must stay at the end of the table.
    if (it.distance > 5) tolerance_ = 1.001;
    const Result result = MakeParallel(makeWire(), sheet, it.distance, 1, it.twistCheck);
    EXPECT_EQ(result.edges, it.edges);
    EXPECT_NEAR(result.length, it.length, 0.002);
  }
}

TEST_F(ParallelStarts, OnRoundAndSharpShells) {
  const auto solidShell = [&](VyrBody* solid) { return Keep(MakeFreeShells(solid)); };
  VyrBody* const cylinder = solidShell(MakeCylinder(*factory_, VyrMathAxis(), 5, 20));
  VyrBody* const sphere = solidShell(MakeSphere(*factory_, VyrMathAxis(), 5));
  VyrBody* const box = solidShell(MakeBox(*factory_, VyrMathO, 10, 8, 6));
  VyrBody* const plate = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  const VyrMathAxis low = VyrMathAxis::FromNormal({0, 0, 8}, {0, 0, 1}), middle;
  // The distance is measured straight through space, not along the surface. A chord of 2 on radius
  // 5 spans 2 * asin(0.2), whose cosine is 0.92, so the parallel of the equator is a circle of
  // radius 4.6.
  const double angle = 2 * std::asin(2 / 10.0);  // of a chord of 2 on the sphere
  // On the box, the flat offset towards the edges would run from (5.41, -0.41) to (10.41, 4.59).
  // It leaves the top of 10 by 8 at both ends, so that parallel goes down two side faces and has
  // three edges. The other one stays on top with the full length of 5 * sqrt(2).
  const struct {
    const char* name;
    VyrBody *wire, *shell;
    double distance;
    int edges[2];       // to the right and to the left
    double lengths[2];  // the shorter one first
  } cases[] = {
      {"round a cylinder", MakeArcs(*factory_, low, 5, 0, Vyr2PI), cylinder, 3, {4, 4}, {10 * VyrPI, 10 * VyrPI}},
      {"on an equator",
       MakeArcs(*factory_, middle, 5, 0, Vyr2PI),
       sphere,
       2,
       {2, 2},
       {10 * VyrPI * std::cos(angle), 10 * VyrPI * std::cos(angle)}},
      {"a circle on a plate", MakeArcs(*factory_, middle, 6, 0, Vyr2PI), plate, 2, {2, 2}, {8 * VyrPI, 16 * VyrPI}},
      {"over the edge of a box", MakePolyline(*factory_, {{4, 1, 6}, {9, 6, 6}}), box, 2, {1, 3}, {7.07107, 9.3073}},
  };
  for (const auto& it : cases) {
    double found[2];
    VyrBody* const wire = LayDown(it.wire, it.shell);
    for (const short side : {-1, 1}) {
      SCOPED_TRACE(testing::Message() << it.name << ", side " << side);
      const Result result = MakeParallel(wire, it.shell, it.distance, side);
      EXPECT_EQ(result.edges, std::vector<int>{it.edges[side == 1]});
      found[side == 1] = result.length;
    }
    // The edge counts are tied to a side but the lengths are only compared in order of size, so
    // the table need not say which side gives the shorter parallel.
    EXPECT_NEAR(std::min(found[0], found[1]), it.lengths[0], 0.002);
    EXPECT_NEAR(std::max(found[0], found[1]), it.lengths[1], 0.002);
  }
}

// Sheets 0.05 apart, joined all the same.
TEST_F(ParallelStarts, CrossAGap) {
  // Where the parallel crosses the gap it may be off by the width of the gap, 0.05, and the usual
  // 0.002 would be too strict.
  tolerance_ = 0.051;
  VyrBody* const shell = Keep(MakeJoinedSheets(0.05));
  // The distance of 3 brings lines near x = 7 or x = 13 to the gap between 10 and 10.05. Into it,
  // for example, the parallel goes from about 9.99 to 10.02 and ends between the sheets. Aslant,
  // the wire is 15.652 long, but its parallel starts below y = 0 and loses 1.764 there, which
  // leaves 13.888.
  const struct {
    const char* name;
    std::vector<VyrMathPoint> wire;
    double distance;
    short side;
    double length;
  } cases[] = {
      {"square to it", {{2, 2, 0}, {18, 2, 0}}, 3, 1, 16},
      {"aslant", {{2, 1, 0}, {16, 8, 0}}, 2, -1, 13.888},
      {"flat", {{6.8, 1, 0}, {7.2, 9, 0}}, 3, -1, 8.01},
      {"into it", {{6.99, 2, 0}, {7.02, 8, 0}}, 3, -1, 6},
      {"out of it", {{7.03, 2, 0}, {7.08, 8, 0}}, 3, -1, 6},
      {"into it, the other way", {{7.02, 8, 0}, {6.99, 2, 0}}, 3, 1, 6},
      {"out of it from the other sheet", {{13.02, 2, 0}, {13.07, 8, 0}}, 3, 1, 6},
      {"along it", {{7, 2, 0}, {7.05, 8, 0}}, 3, -1, 6},
      {"inside it all the way", {{7.02, 2, 0}, {7.03, 8, 0}}, 3, -1, 6},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const Result result = MakeParallel(Polyline(it.wire, shell), shell, it.distance, it.side);
    EXPECT_EQ(result.edges.size(), 1u);
    EXPECT_NEAR(result.length, it.length, 0.06);
  }
}

// The rib passes from one sheet to the other somewhere in the overlap.
TEST_F(ParallelStarts, ComeOnceOnSheetsThatOverlap) {
  VyrBody* const shell = Keep(MakeJoinedSheets(-0.03));
  tolerance_ = 0.031;
  // The parallel would start at about (16.08, 10.33), beyond the sheet, so 0.52 of the wire's
  // length of 8.19 is cut off. It ends at about x = 9.75 and so passes the overlap, where both
  // sheets could carry it. It must still come as a single wire.
  const Result result =
      MakeParallel(Polyline({{17.7727, 8.26867, 0}, {11.4471, 3.06377, 0}}, shell), shell, 2.66967, -1);
  EXPECT_EQ(result.edges.size(), 1u);
  EXPECT_NEAR(result.length, 7.67205, 0.05);
}

TEST_F(ParallelStarts, RefuseWiresWithCornersOrOffTheShell) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  // Returns the message id of the refusal, or an empty string when the wire is accepted.
  // Exceptions of other types pass through and fail the test.
  const auto getError = [&](VyrBody* wire) -> std::string {
    try {
      MakeParallel(wire, sheet, 2, 1);
    } catch (const VyrTopOpInError& error) {
      return error.GetMsgId();
    }
    return "";
  };
  EXPECT_EQ(getError(Polyline({{5, 5, 0}, {10, 5, 0}, {10, 10, 0}}, sheet)), "TopOpInDiscontinuousGeometry");
  // This wire is not laid down first and floats 3 above the sheet.
  EXPECT_EQ(getError(Keep(MakePolyline(*factory_, {{5, 5, 3}, {10, 5, 3}}))), "TopOpInNotLyingOn");
}

// Arcs about a free vertex, as far as the shell goes.
TEST_F(ParallelStarts, RoundCorners) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const struct {
    const char* name;
    VyrBody* shell;
    VyrMathPoint centre;
    double radius, length;
  } cases[] = {
      {"a whole circle", sheet, {10, 10, 0}, 3, 6 * VyrPI},
      {"half outside", sheet, {0, 10, 0}, 3, 3 * VyrPI},
      {"over a smooth edge", bend, {9, 4, 0}, 2, 12.5702},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const vertex = LayDownPoint(it.centre, it.shell);
    VyrBody* const body = factory_->CreateBody();
    VyrCornerInit init(nullptr, body, vertex, static_cast<VyrVertexInVolume*>(vertex->GetDomain(1)), it.shell,
                       ShellOf(it.shell), it.radius);
    // Run gets no guides here, so the centre must be set beforehand for the distance check to have
    // something to measure from.
    centre_ = it.centre;
    const Result result = Run(init, body, {}, it.radius);
    EXPECT_EQ(result.edges.size(), 1u);
    EXPECT_NEAR(result.length, it.length, 0.002);
  }
}

// The same on a body of 0.2 mm, on one of 40 m, and turned.
TEST_F(ParallelStarts, OfAnySizeAndPlace) {
  for (const double size : {0.01, 1., 2000.}) {
    for (const bool isTurned : {false, true}) {
      SCOPED_TRACE(testing::Message() << size << (isTurned ? " turned" : ""));
      // The turned directions are unit vectors at right angles, (0.6, 0, 0.8) and (-0.8, 0, 0.6),
      // so turning changes the place of the sheet but no length.
      const VyrMathVector x = isTurned ? VyrMathVector(0.6, 0, 0.8) * size : VyrMathVector(size, 0, 0);
      const VyrMathVector y = isTurned ? VyrMathVector(-0.8, 0, 0.6) * size : VyrMathVector(0, size, 0);
      VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, x * 20, y * 20));
      const auto at = [&](double u, double v) { return VyrMathO + x * u + y * v; };
      const Result result = MakeParallel(Polyline({at(5, 5), at(15, 10)}, sheet), sheet, 3 * size, 1);
      EXPECT_EQ(result.edges, std::vector<int>{1});
      // The tolerance does not scale with the body. At size 2000 a length of about 22361 must
      // still be met within 0.002, while at 0.01 the whole parallel is only 0.112 long.
      EXPECT_NEAR(result.length, std::sqrt(125) * size, 0.002);
    }
  }
}

// A narrow sheet cuts the circle in two.
TEST_F(ParallelStarts, CornersBeginAtTheirPoints) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, -2, 0}, {20, 0, 0}, {0, 4, 0}));
  auto* const face = CellsOf<VyrFace>(sheet)[1];
  const VyrMathPoint centre;
  centre_ = centre;
  for (const bool areGiven : {false, true}) {
    SCOPED_TRACE(areGiven);
    VyrBody* const vertex = LayDownPoint(centre, sheet);
    VyrBody* const body = factory_->CreateBody();
    VyrCornerInit init(nullptr, body, vertex, static_cast<VyrVertexInVolume*>(vertex->GetDomain(1)), sheet,
                       ShellOf(sheet), 3);
    // The circle of radius 3 meets the border y = -2 at x = sqrt(9 - 4). Given this one starting
    // point, the run follows only the arc that begins there; without it, the search finds both.
    if (areGiven) {
      VyrSetOfSurParams start(face->GetSurface(), 1);
      VyrSurParam at;
      face->GetSurface()->GetParam({std::sqrt(5), -2, 0}, at);
      start.SetPoint(0, at);
      init.SetStartingPoints(start, face, nullptr);
    }
    const Result result = Run(init, body, {}, 3);
    EXPECT_EQ(result.edges.size(), areGiven ? 1u : 2u);
    // Each arc reaches from y = -2 to y = 2 and spans 2 * asin(2 / 3), which times the radius of 3
    // gives 6 * asin(2 / 3), about 4.38.
    EXPECT_NEAR(result.length, 6 * std::asin(2 / 3.) * (areGiven ? 1 : 2), 0.002);
  }
}

// The distance grows from edge to edge.
TEST_F(ParallelStarts, WithLawsOfTheEdges) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {30, 0, 0}, {0, 20, 0}));
  VyrBody* const wire = Polyline({{5, 5, 0}, {15, 5, 0}, {25, 5, 0}}, sheet);
  const double places[] = {0, 10, 20}, distances[] = {2, 4, 6};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(3, places, distances));
  // From the parameters of both edges, which begin at 0.
  const double ends[] = {0, 5, 10}, first[] = {0, 5, 10}, second[] = {10, 15, 20};
  // One mapping for each edge turns its own parameter into a place of the law. Parameter 5 of the
  // second edge becomes place 15, where the distance is 5.
  VyrLaw* mappings[] = {Keep(factory_->CreateInterpolatedLaw(3, ends, first)),
                        Keep(factory_->CreateInterpolatedLaw(3, ends, second))};
  VyrCrvParam start, end;
  CellsOf<VyrEdge>(wire)[2]->GetEndParams(start, end);
  // The second mapping starts at parameter 0, so it would be wrong for an edge that continued the
  // count of the first one.
  ASSERT_NEAR(start.GetParam(), 0, 1e-9);
  // The distance runs from 2 to 6 while the check compares with a constant 4, so it can only be a
  // rough one. The length is what tests the law: 20 along the wire and 4 across it.
  tolerance_ = 4;
  const Result result = MakeParallel(wire, sheet, law, 4, 1, 1, mappings);
  EXPECT_EQ(result.edges, std::vector<int>{2});
  EXPECT_NEAR(result.length, std::hypot(20, 4), 0.002);
}

// A host's search that goes over all faces at once, from the wire's outwards: the second one from there has the
// parallel.
TEST_F(ParallelStarts, AreFoundOnFartherFaces) {
  class Searching : public VyrParallelInit {
  public:
    using VyrParallelInit::VyrParallelInit;
    // Replaces the step that looks for a start on other faces. MakeParallel builds a plain
    // VyrParallelInit, so this test has to set up the law, tool and body itself.
    bool OtherFacesInit() override { return AllOtherFacesInit(); }
  };
  // The wire at x = 9 has its parallel at x = 13. The middle face ends at 12 and holds none of it,
  // so the search must go on to the third face.
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {12, 0, 0}, {20, 0, 0}}));
  VyrBody* const wire = Polyline({{9, 1, 0}, {9, 7, 0}}, strip);
  const double range[] = {-VyrMathInfinite, VyrMathInfinite}, values[] = {4, 4};
  VyrPiecewiseConstantLaw law(nullptr, 2, range, values);
  const std::unique_ptr<VyrTopDistanceTool> tool(
      static_cast<VyrTopDistanceTool*>(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, &law)));
  VyrBody* const body = factory_->CreateBody();
  VyrListPtrVyrDomain wires;
  wire->GetAllDomains(wires, 1, 1);
  Searching init(nullptr, body, wire, static_cast<VyrWire*>(wires[1]), strip, ShellOf(strip), tool.get(), nullptr,
                 false);
  EXPECT_NEAR(Run(init, body, CellsOf<VyrEdge>(wire), 4).length, 6, 1e-6);
}
