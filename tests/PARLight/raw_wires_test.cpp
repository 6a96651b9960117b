/*
 * Makes parallels through ExecuteParallel and compares the number of wires, their edges and their
 * length with values worked out by hand. The fixture lays guides down on a shell, runs them with a
 * constant distance law and returns plain numbers, so most tests are tables of cases. Two tests
 * also attach a journal and check which guide or shell cells the ends of a parallel are traced
 * back to. Others cover gaps, bends close to a face border, and shells cut into different numbers
 * of faces.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "ExecuteParallel.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrDistanceTool.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrParallelInitBase.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrWireTopOp.h"

namespace {

// Parallels as they come out of the ribs, before anything is cut or healed.
class RawWires : public CellsTest {
protected:
  struct Result {
    std::vector<int> edges;  // of each wire; 0 for a point
    double length = 0;
  };

  VyrBody* LayDown(VyrBody* wire, VyrBody* shell) { return CellsTest::LayDown(Keep(wire), shell, 0.1); }
  VyrBody* Line(const VyrMathPoint& from, const VyrMathPoint& to, VyrBody* shell) {
    return LayDown(MakePolyline(*factory_, {from, to}), shell);
  }
  VyrBody* Circle(const VyrMathPoint& centre, double radius, VyrBody* shell) {
    return LayDown(MakeArcs(*factory_, VyrMathAxis(centre, {1, 0, 0}, {0, 1, 0}), radius, 0, Vyr2PI), shell);
  }

  // ExecuteParallel fills the operation, the initialisation and the body. Without a body the
  // result is empty, which a table would show as no wires at all. A domain that is a mere point
  // has no edges and counts as 0.
  Result MakeParallel(VyrBody* wire, VyrBody* shell, double distance, short side) {
    const double range[] = {-VyrMathInfinite, VyrMathInfinite}, values[] = {distance, distance};
    VyrPiecewiseConstantLaw law(nullptr, 2, range, values);
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, &law));
    std::unique_ptr<VyrParallelInitBase> init;
    std::unique_ptr<VyrWireTopOp> op;
    VyrBody* parallel = nullptr;
    ExecuteParallel(factory_, &data_, wire, shell, 1, 0, tool.get(), nullptr, op, init, parallel);
    Result result;
    if (!parallel) return result;
    EXPECT_EQ(FindFaults(parallel), "");
    for (int i = 1; i <= parallel->GetNbDomains(); ++i) {
      result.edges.push_back(CellsOf<VyrEdge>(parallel->GetDomain(i)).Size());
    }
    result.length = MeasureLength(parallel);
    // The operation goes before the initialisation, and both go before the body is removed. On the
    // early return the same order holds, because op is declared after init and locals are
    // destroyed in reverse.
    op.reset();
    init.reset();
    factory_->Remove(parallel);
    return result;
  }
};

}  // namespace

TEST_F(RawWires, PassOverTheFacesOfAShell) {
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 20, 20, 3));
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {14, 0, 0}, {20, 0, 0}, {30, 0, 0}}));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {}, 10, 10, 10)));
  VyrPlane* const plane = factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  // The plane is limited to 30 by 30 first, so that the division by 3 and 3 gives faces of 10 by
  // 10 with corners at (10, 10) and (20, 20).
  plane->SetLimits(VyrSurLimits(VyrSurParam(0, 0, plane), VyrSurParam(30, 30, plane)));
  VyrBody* const grid = Keep(MakeSurfaceBody(*factory_, plane, 3, 3));
  // A parallel breaks at the borders of faces and also where its guide does. Through corners, it
  // runs along y = x and breaks at (10, 10) and (20, 20), and also opposite the four places where
  // the guide changes faces, hence seven edges. Over the hole, it passes 1 from the centre of a
  // circle of radius 3 and loses a chord of 2 * sqrt(8) = 4 * sqrt(2). On the box, the top reaches
  // only 5 from the guide, so distance 7 is found on a side face.
  const struct {
    const char* what;
    VyrBody *shell, *wire;
    double distance;
    short side;
    std::vector<int> edges;
    double length;
  } cases[] = {
      {"over a hole", holed, Line({2, 5, 0}, {18, 5, 0}, holed), 4, 1, {1, 1}, 16 - 4 * std::sqrt(2)},
      {"a closed one over four faces", strip, Circle({13, 4, 0}, 3, strip), 1.5, -1, {6}, 3 * VyrPI},
      {"onto an edge", strip, Line({7, 1, 0}, {7, 7, 0}, strip), 3, 1, {1}, 6},
      {"onto the border", strip, Line({7, 3, 0}, {18, 3, 0}, strip), 3, 1, {3}, 11},
      {"through corners of faces",
       grid,
       Line({5, 2, 0}, {25, 22, 0}, grid),
       3 * std::sqrt(0.5),
       1,
       {7},
       20 * std::sqrt(2)},
      {"along the edges of faces", grid, Line({5, 12, 0}, {25, 12, 0}, grid), 8, 1, {3}, 20},
      {"to the centre, which is a corner", grid, Circle({10, 10, 0}, 5, grid), 5, 1, {0}, 0},
      {"down from a sharp edge", box, Line({1, 5, 10}, {9, 5, 10}, box), 7, 1, {1}, 8},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    const Result result = MakeParallel(it.wire, it.shell, it.distance, it.side);
    EXPECT_EQ(result.edges, it.edges);
    EXPECT_NEAR(result.length, it.length, 0.002);
  }
}

TEST_F(RawWires, ReportWhatTheyComeFrom) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const wire = Line({4, 1, 0}, {10, 7, 0}, bend);
  const VyrEdge* const guide = CellsOf<VyrEdge>(wire)[1];
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  data_.SetJournal(journal.get());
  const Result result = MakeParallel(wire, bend, 2, 1);
  // The journal belongs to this test while data_ belongs to the fixture, so the pointer must be
  // taken out before the journal goes away.
  data_.SetJournal(nullptr);
  EXPECT_EQ(result.edges, std::vector<int>{2});

  VyrListPtrVyrKroJournal reports;
  journal->SearchReportsAbout(VyrVertex::kTypeId, reports);
  VyrListPtrVyrGeometry start, end;
  // The two end vertices are told apart by the number of their origins. The start comes from two,
  // the guide and an edge of the shell, and the end from the last vertex of the guide alone.
  for (VyrKroJournal* const report : reports) {
    VyrListPtrVyrGeometry origins;
    report->GetItem()->GetConstructionObjects(origins);
    (origins.Size() == 2 ? start : end) = origins;
  }
  // It begins where the shell ends, and ends with the wire.
  ASSERT_EQ(start.Size(), 2);
  EXPECT_EQ(start[1], guide);
  EXPECT_TRUE(start[2]->IsATypeOf(VyrEdge::kTypeId));
  ASSERT_EQ(end.Size(), 1);
  EXPECT_EQ(end[1], guide->GetEndVertex());
}

// Inside one face it takes no search; it lies to the left of its guide and runs with it all the same.
TEST_F(RawWires, RunWithTheirGuide) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 10, 0}));
  const double range[] = {-VyrMathInfinite, VyrMathInfinite}, values[] = {2, 2};
  VyrPiecewiseConstantLaw law(nullptr, 2, range, values);
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, &law));
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData data(level_, journal.get());
  for (const bool isReversed : {false, true}) {
    SCOPED_TRACE(isReversed);
    VyrBody* const line = MakePolyline(*factory_, {{5, 5, 0}, {15, 5, 0}});
    // The wire is reversed before it is laid down, so the guide really runs from x = 15 to x = 5.
    // Its left side is then y = 3 instead of y = 7, and the parallel must start at x = 15 as well.
    if (isReversed) line->GetDomain(1)->Reverse();
    VyrBody* const body = LayDown(line, sheet);
    const auto* const guide = static_cast<VyrWire*>(body->GetDomain(1));
    std::unique_ptr<VyrParallelInitBase> init;
    std::unique_ptr<VyrWireTopOp> op;
    VyrBody* parallel = nullptr;
    ExecuteParallel(factory_, &data, body, sheet, 1, 0, tool.get(), nullptr, op, init, parallel);
    ASSERT_TRUE(parallel);
    const auto* const wire = static_cast<VyrWire*>(Keep(parallel)->GetDomain(1));
    const double y = isReversed ? 3 : 7;
    EXPECT_LT(wire->GetVertex(0)->GetMathPoint().DistanceTo({isReversed ? 15.0 : 5.0, y, 0}), 1e-9);
    EXPECT_LT(wire->GetVertex(1)->GetMathPoint().DistanceTo({isReversed ? 5.0 : 15.0, y, 0}), 1e-9);
    for (const int end : {0, 1}) {
      VyrListPtrVyrGeometry origins;
      // Each end must lead back to the guide's vertex at the same end; swapped origins would fail
      // here even if the places were right.
      journal->FindFirsts(wire->GetVertex(end), origins);
      EXPECT_EQ(origins, VyrListPtrVyrGeometry{guide->GetVertex(end)});
    }
  }
}

// The parallel of the last edge ends within the resolution of where the next face begins.
TEST_F(RawWires, HoldTogetherWhereTheWireBendsBesideAnEdge) {
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {8.8195, 0, 0}, {36, 0, 0}}));
  VyrBody* const wire =
      LayDown(MakePolyline(*factory_, {{5.3179, 5.2555, 0}, {8.8048, 5.2134, 0}, {16.068, 5.1206, 0}}), strip);
  // The wire bends at x = 8.8048, just before the face border at 8.8195. At 1.18056 the offset of
  // the first leg ends near 8.8191 and that of the second begins near 8.8199, so the border falls
  // between them. The parallel must stay in one piece, with nearly the full length of both legs,
  // 3.487 + 7.264 = 10.751.
  for (const double distance : {1.17, 1.18056, 1.19}) {
    SCOPED_TRACE(distance);
    const Result result = MakeParallel(wire, strip, distance, -1);
    EXPECT_EQ(result.edges.size(), 1u);
    EXPECT_NEAR(result.length, 10.751, 0.002);
  }
}

// Where the shell has a gap, the parallel goes on along it until it reaches the other side.
TEST_F(RawWires, CrossAGap) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {10.05, 0, 0}, {9.95, 0, 0}, {0, 10, 0}))};
  VyrBody* const shell = Keep(JoinSheets(sheets, 0.1));
  // The gap lies between x = 10 and x = 10.05. Three edges stand for the first sheet, the gap and
  // the second sheet; a parallel that begins inside the gap, at about 10.02, has only two. With
  // two edges of the wire, the vertex at x = 7.01 falls opposite the gap and adds no further edge
  // there. The lengths are those of the wires, such as sqrt(0.2 * 0.2 + 8 * 8) = 8.0025.
  const struct {
    const char* what;
    std::vector<VyrMathPoint> wire;
    short side;
    int edges;
    double length;
  } cases[] = {{"straight over", {{2, 2, 0}, {18, 2, 0}}, 1, 3, 16},
               {"slowly", {{6.9, 1, 0}, {7.1, 9, 0}}, -1, 3, 8.0025},
               {"slowly back", {{7.1, 9, 0}, {6.9, 1, 0}}, 1, 3, 8.0025},
               {"from inside", {{7.02, 1, 0}, {7.3, 9, 0}}, -1, 2, 8.0049},
               {"along two edges of the wire", {{6.9, 1, 0}, {7.01, 5, 0}, {7.12, 9, 0}}, -1, 3, 8.003},
               {"and back", {{7.12, 9, 0}, {7.01, 5, 0}, {6.9, 1, 0}}, 1, 3, 8.003}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    const Result result = MakeParallel(LayDown(MakePolyline(*factory_, it.wire), shell), shell, 3, it.side);
    EXPECT_EQ(result.edges, std::vector<int>{it.edges});
    EXPECT_NEAR(result.length, it.length, 0.002);
  }
}

TEST_F(RawWires, DoNotDependOnTheFacesOfTheShell) {
  VyrSphere* const sphere = factory_->CreateSphere(VyrMathAxis({}, {1, 0, 0}, {0, 1, 0}), 10, 0, 2, -0.9, 0.9);
  VyrBody* const whole = Keep(MakeSurfaceBody(*factory_, sphere));
  VyrBody* const cut = Keep(MakeSurfaceBody(*factory_, sphere, 2, 4));
  const VyrSurLimits limits = sphere->GetLimits();
  // The ends move in opposite directions, so the guides turn from rising to falling: from 0.3 to
  // 0.85 of the height at first, from 0.85 to 0.19 at last. The side changes each time.
  for (int i = 0; i < 12; ++i) {
    SCOPED_TRACE(i);
    const auto makeParallel = [&](VyrBody* shell) {
      const VyrSurParam from = limits.GetParam(0.1, 0.3 + 0.05 * i), to = limits.GetParam(0.9, 0.85 - 0.06 * i);
      return MakeParallel(LayDown(MakeWireBody(*factory_, {factory_->CreatePLine(sphere, from, to)}), shell), shell,
                          1.7, i % 2 ? 1 : -1);
    };
    const Result one = makeParallel(whole), many = makeParallel(cut);
    // Only wires and total length can be compared, since the shell of 2 by 4 faces may split the
    // same parallel into more edges.
    EXPECT_EQ(one.edges.size(), many.edges.size());
    EXPECT_NEAR(one.length, many.length, 0.002);
  }
}
