/*
 * Runs the directional parallel operator over a table of wires on polyhedral supports and compares
 * each result with lengths worked out by hand. The bodies are built once and shared by the cases,
 * while each case gets its own journal, data and operator. Offset, side and corner mode are set
 * before Run, and the result is taken after it. Last, the journal is followed back from each
 * result edge to the input wire.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrGMPolyDirectionalParallelTopOper.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"

using PolyhedralParallel = CellsTest;

TEST_F(PolyhedralParallel, KeepsItsDistance) {
  VyrBody* const plane = Keep(MakeSurfaceBody(*factory_, factory_->CreatePlane(VyrMathPlane(VyrMathO))));
  VyrBody* const roof = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 10}}));
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true));
  // Two rooms of 10 by 10 joined by a passage 4 long and 2 wide. An offset of 1.5 exceeds half the
  // passage width, so two separate squares of side 7 remain, with 2 * 28 = 56 in length.
  VyrBody* const rooms = Keep(MakePolyline(*factory_,
                                           {{0, 0, 0},
                                            {10, 0, 0},
                                            {10, 4, 0},
                                            {14, 4, 0},
                                            {14, 0, 0},
                                            {24, 0, 0},
                                            {24, 10, 0},
                                            {14, 10, 0},
                                            {14, 6, 0},
                                            {10, 6, 0},
                                            {10, 10, 0},
                                            {0, 10, 0}},
                                           true));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 4, 30}, {18, 4, 30}}));
  const VyrMathDirection up(0, 0, 1);
  // Inside the square 4 * (10 - 4) = 24, outside 4 * (10 + 4) = 56, and side 2 asks for both, 80.
  // Round corners add a full circle of radius 2.
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    const VyrMathDirection* direction;
    double offset;
    int side;
    bool isRounded;
    int nbWires;
    double length, deviation;
  } cases[] = {{"inside a square", square, plane, nullptr, 2, 1, false, 1, 24, 1e-6},
               {"outside, sharp", square, plane, nullptr, 2, -1, false, 1, 56, 1e-6},
               {"outside, round", square, plane, nullptr, 2, -1, true, 1, 40 + 2 * Vyr2PI, 0.1},
               {"both sides", square, plane, nullptr, 2, 2, false, 2, 80, 1e-6},
               {"a passage that is too narrow", rooms, plane, nullptr, 1.5, 1, false, 2, 56, 1e-6},
               {"nothing is left", square, plane, nullptr, 6, 1, false, 0, 0, 1e-6},
               {"along a direction", line, roof, &up, 2, 1, false, 1, 8 + 8 * std::sqrt(2), 1e-6}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    const std::unique_ptr<VyrGMPolyDirectionalParallelTopOper> op(
        VyrCreatePolyDirectionalParallelTopOper(factory_, &data, one.wire, one.shell, one.direction));
    op->SetOffsetValue(one.offset);
    op->SetParallelSide(one.side);
    op->SetRoundedMode(one.isRounded);
    op->EnablePlanarModeling();
    ASSERT_EQ(op->Run(), 0);
    VyrBody* const result = Keep(op->GetResult());
    EXPECT_TRUE(result->IsPolyhedral());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->GetNbDomains(), one.nbWires);
    EXPECT_NEAR(MeasureLength(result), one.length, one.deviation);
    // An edge may have several origins, and one that lies in the input wire is enough.
    for (VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(edge, origins, 1);
      EXPECT_TRUE(std::any_of(origins.begin(), origins.end(),
                              [&](VyrGeometry* origin) { return static_cast<VyrCell*>(origin)->IsIn(one.wire); }));
    }
  }
}
