/*
 * Feeds raw parallels to the operator that trims them against each other and checks the wires that
 * remain. A test calls Start for a fresh operator, gives it wires with a code for each end, and
 * then calls Run. Run fetches the result, checks that it is sound and lies on the sheet, and
 * follows the journal in both directions between the result and the given wires. The list of given
 * wires is shared between these steps and must match what the operator received.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrExtremityCode.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrParallelRelimitOpe.h"

namespace {

class Relimitation : public CellsTest {
protected:
  void TearDown() override {
    // The operator was made with the fixture's factory and data, so it is released before the base
    // class tears down.
    op_.reset();
    CellsTest::TearDown();
  }

  // Uses sheet_ as it is at this moment, so a test that needs another shell must replace it first.
  // The given wires are forgotten together with the old operator, or the journal check would
  // accept origins from an earlier case.
  void Start(short side = 1) {
    op_.reset(VyrCreateParallelRelimitOpe(factory_, &data_, sheet_, side));
    given_.RemoveAll();
  }
  void Give(VyrBody* wire, int startCode = VyrExtremityCut, int endCode = VyrExtremityCut) {
    given_.Append(Keep(wire));
    op_->SetWire(wire, {startCode}, {endCode});
  }
  void GiveLine(const VyrMathPoint& from, const VyrMathPoint& to) { Give(MakePolyline(*factory_, {from, to})); }
  // An arc that turns right; the angles count from the x-axis towards -y.
  void GiveArc(const VyrMathPoint& centre, double radius, double start, double end) {
    // With y and the normal both turned round, an arc from pi to 1.5 * pi about (10, 4) with
    // radius 1.5 goes from (8.5, 4) up to (10, 5.5).
    Give(MakeArcs(*factory_, VyrMathAxis(centre, {1, 0, 0}, {0, -1, 0}, {0, 0, -1}), radius, start, end));
  }

  // Returns null when nothing is left, which several tests expect; the checks on the result are
  // skipped then.
  VyrBody* Run() {
    EXPECT_EQ(op_->Run(), 0);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const result = op_->GetResult(journal.get());
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->IsLyingOn(sheet_), 2);
    CheckJournal(result, journal.get());
    return result;
  }

  VyrBody* sheet_ = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  std::unique_ptr<VyrParallelRelimitOpe> op_;
  VyrListPtrVyrBody given_;

private:
  // Each edge comes from given ones, each free end from a given end, and each given edge goes into the result or away.
  void CheckJournal(VyrBody* result, const VyrKroJournalList* journal) {
    const auto isGiven = [&](VyrGeometry* cell) {
      return std::any_of(given_.begin(), given_.end(),
                         [&](const VyrBody* body) { return static_cast<VyrCell*>(cell)->IsIn(body); });
    };
    VyrListPtrVyrCell cells(CellsOf<VyrEdge>(result));
    for (int i = 1; i <= result->GetNbDomains(); ++i) {
      VyrVertex *start, *end;
      result->GetDomain(i)->GetExtremities(start, end);
      // A closed domain has no extremities and gives null here, so only open wires add their two
      // ends to the cells to be traced.
      if (start) cells.Append(start), cells.Append(end);
    }
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(cell, origins, 1);
      EXPECT_GT(origins.Size(), 0);
      EXPECT_TRUE(std::all_of(origins.begin(), origins.end(), isGiven));
    }
    for (const VyrBody* const body : given_) {
      for (VyrEdge* const edge : CellsOf<VyrEdge>(body)) {
        VyrListPtrVyrGeometry lasts;
        journal->FindLasts(edge, lasts);
        // An edge that was trimmed away has no successors and passes. One that lives on must not
        // lead to a cell outside the result.
        for (VyrGeometry* const last : lasts) EXPECT_TRUE(static_cast<VyrCell*>(last)->IsIn(result));
      }
    }
  }
};

}  // namespace

// A room of two squares and a passage between them that is too narrow for the distance of 1.5.
TEST_F(Relimitation, ANarrowPassagePartsTheParallel) {
  for (const int variant : {0, 1, 2, 3}) {
    const bool isRound = variant % 2, isOld = variant > 1;
    SCOPED_TRACE(isRound ? "round corners" : "sharp corners");
    SCOPED_TRACE(isOld ? "in an older model" : "in a new model");
    // The level is set before Start, so the operator is created under it. Both levels must give
    // the same two loops.
    level_->SetLevel(isOld ? VyrKroVersionLevel_Parallel_Boolean - 1 : VyrNewestKroLevel);
    Start();
    GiveLine({0, 1.5, 0}, {10, 1.5, 0});
    if (isRound) {
      GiveLine({8.5, 0, 0}, {8.5, 4, 0});
      GiveArc({10, 4, 0}, 1.5, VyrPI, 1.5 * VyrPI);
      GiveLine({10, 5.5, 0}, {14, 5.5, 0});
      GiveArc({14, 4, 0}, 1.5, 1.5 * VyrPI, 2 * VyrPI);
      GiveLine({15.5, 4, 0}, {15.5, 0, 0});
    } else {
      GiveLine({8.5, 0, 0}, {8.5, 5.5, 0});
      GiveLine({8.5, 5.5, 0}, {15.5, 5.5, 0});
      GiveLine({15.5, 5.5, 0}, {15.5, 0, 0});
    }
    GiveLine({14, 1.5, 0}, {24, 1.5, 0});
    GiveLine({22.5, 0, 0}, {22.5, 10, 0});
    GiveLine({24, 8.5, 0}, {14, 8.5, 0});
    if (isRound) {
      GiveLine({15.5, 10, 0}, {15.5, 6, 0});
      GiveArc({14, 6, 0}, 1.5, 0, 0.5 * VyrPI);
      GiveLine({14, 4.5, 0}, {10, 4.5, 0});
      GiveArc({10, 6, 0}, 1.5, 0.5 * VyrPI, VyrPI);
      GiveLine({8.5, 6, 0}, {8.5, 10, 0});
    } else {
      GiveLine({15.5, 10, 0}, {15.5, 4.5, 0});
      GiveLine({15.5, 4.5, 0}, {8.5, 4.5, 0});
      GiveLine({8.5, 4.5, 0}, {8.5, 10, 0});
    }
    GiveLine({10, 8.5, 0}, {0, 8.5, 0});
    GiveLine({1.5, 10, 0}, {1.5, 0, 0});

    VyrBody* const result = Run();
    ASSERT_TRUE(result);
    ASSERT_EQ(result->GetNbDomains(), 2);
    // The arcs of two opposite corners cross at a height of 5.
    const double corners = isRound ? 2 * 1.5 * std::asin(1 / 1.5) - 2 : 0;
    for (int i = 1; i <= 2; ++i) {
      EXPECT_TRUE(result->GetDomain(i)->IsClosed());
      EXPECT_NEAR(MeasureLength(result->GetDomain(i)), 28 + corners, 1e-6);
    }
  }
}

TEST_F(Relimitation, OpenParallelsEndWhereTheyMay) {
  // The codes stand for the start and end of each wire in turn. The corner keeps 8 of the first
  // line and 10 of the second and drops both overhangs. A gap of 0.002 is still closed and one of
  // 0.003 is not. Three lines that lie on each other count once, from 0 to 15.
  struct {
    const char* what;
    std::vector<std::vector<VyrMathPoint>> wires;
    std::vector<std::pair<int, int>> codes;
    double length;  // 0: no result
  } const cases[] = {
      {"a corner", {{{0, 0, 0}, {10, 0, 0}}, {{8, -2, 0}, {8, 4, 0}, {8, 10, 0}}}, {{1, 3}, {3, 1}}, 18},
      {"one end is cut", {{{0, 0, 0}, {10, 0, 0}}, {{8, -2, 0}, {8, 10, 0}}}, {{1, 3}, {3, 3}}, 0},
      {"a piece alone", {{{0, 0, 0}, {10, 0, 0}}}, {{2, 4}}, 10},
      {"ends that nearly touch", {{{0, 0, 0}, {10, 0, 0}}, {{10.002, 0, 0}, {15, 0, 0}}}, {{1, 3}, {3, 1}}, 14.998},
      {"too far apart", {{{0, 0, 0}, {10, 0, 0}}, {{10.003, 0, 0}, {15, 0, 0}}}, {{1, 3}, {3, 1}}, 0},
      {"a branch on either side",
       {{{0, 0, 0}, {10, 0, 0}}, {{4, 0, 0}, {4, 5, 0}}, {{6, -5, 0}, {6, 0, 0}}},
       {{1, 1}, {3, 3}, {3, 3}},
       10},
      {"three that run together",
       {{{0, 0, 0}, {10, 0, 0}}, {{4, 0, 0}, {15, 0, 0}}, {{10, 0, 0}, {4, 0, 0}}},
       {{1, 3}, {3, 1}, {3, 3}},
       15},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    Start();
    for (std::size_t i = 0; i < one.wires.size(); ++i) {
      Give(MakePolyline(*factory_, one.wires[i]), one.codes[i].first, one.codes[i].second);
    }
    VyrBody* const result = Run();
    ASSERT_EQ(result != nullptr, one.length > 0);
    if (!result) continue;
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), one.length, 1e-3);
  }
}

TEST_F(Relimitation, ConnectedEndsBecomeOneVertex) {
  for (const double gap : {0.05, 0.2}) {
    Start();
    Give(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}), VyrExtremityImage, VyrExtremityCut);
    Give(MakePolyline(*factory_, {{10 + gap, 0, 0}, {15, 0, 0}}), VyrExtremityCut, VyrExtremityImage);
    // Bodies count from 0 here and domains from 1, in the order in which the wires were given. The
    // last argument is how far apart the ends may be.
    op_->SetConnection(0, 1, 1, 1, 0.1);
    op_->SetConnection(1, 1, 2, 1, 0.1);  // there is no third body
    VyrBody* const result = Run();
    ASSERT_EQ(result != nullptr, gap < 0.1) << "only ends within the reach";
    if (!result) continue;
    EXPECT_EQ(result->GetNbDomains(), 1);
    // The joined ends leave no extra edge across the gap: 10 and 4.95 give 14.95, not 15.
    EXPECT_NEAR(MeasureLength(result), 15 - gap, 1e-6);
  }
}

TEST_F(Relimitation, ClosedParallels) {
  for (const bool isThick : {false, true}) {
    SCOPED_TRACE(isThick);
    Start();
    // The mode belongs to the operator, so it has to be set again after every Start.
    op_->SetThickWireMode(isThick);
    Give(MakeArcs(*factory_, VyrMathAxis({30, 30, 0}), 4, 0, 2 * VyrPI, 1));
    GiveLine({-1, 0, 0}, {8, 0, 0});
    GiveLine({7, -1, 0}, {7, 8, 0});
    GiveLine({8, 7, 0}, {-1, 7, 0});
    GiveLine({0, 8, 0}, {0, -1, 0});
    GiveLine({3, 0, 0}, {3, 4, 0});
    Give(MakePolyline(*factory_, {{20, 0, 0}, {25, 0, 0}}), VyrExtremityImage, VyrExtremityImage);
    VyrBody* const result = Run();
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), isThick ? 2 : 3) << "a thick wire has no ends";
    // The four lines overshoot by 1 and are trimmed to a square of 7 by 7, the branch at x = 3
    // falls away, and the circle of radius 4 stays whole. The open line of length 5 survives only
    // in the normal mode.
    EXPECT_NEAR(MeasureLength(result), 28 + 8 * VyrPI + (isThick ? 0 : 5), 1e-6);
  }
}

// Each piece keeps its left side free of the others.
TEST_F(Relimitation, ClosedParallelsThatCross) {
  for (const bool isThick : {false, true}) {
    SCOPED_TRACE(isThick);
    Start();
    op_->SetThickWireMode(isThick);
    for (const double at : {0.0, 6.0}) {
      Give(MakePolyline(*factory_, {{at, at, 0}, {at + 10, at, 0}, {at + 10, at + 10, 0}, {at, at + 10, 0}}, true));
    }
    VyrBody* const result = Run();
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    // Both squares run counter-clockwise, so their left side is the inside. What remains is the
    // common part from 6 to 10, a square of 4 by 4, and not the outline round both, which would be
    // 64 long.
    EXPECT_NEAR(MeasureLength(result), 16, 1e-6);
  }
}

// Four helices that cross on a cylinder of three faces.
TEST_F(Relimitation, OnARoundShell) {
  VyrSurface* const cylinder = factory_->CreateCylinder(VyrMathAxis(), 5, 0, VyrPI, 0, 20);
  sheet_ = Keep(MakeSurfaceBody(*factory_, cylinder, 3));
  for (const short side : {1, -1}) {
    Start(side);
    // Start and end of each line in parameters of the cylinder. The lines overshoot by 1 and
    // enclose 2 to 14 by 4 to 16, hence the length of 4 * 12 = 48.
    const double corners[][4] = {{1, 4, 15, 4}, {14, 3, 14, 17}, {15, 16, 1, 16}, {2, 17, 2, 3}};
    for (const auto& line : corners) {
      const VyrSurParam from(line[0], line[1], cylinder), to(line[2], line[3], cylinder);
      Give(MakeWireBody(*factory_, {factory_->CreatePLine(cylinder, from, to)}));
    }
    VyrBody* const result = Run();
    ASSERT_EQ(result != nullptr, side == 1) << "seen from outside they run counter-clockwise";
    if (!result) continue;
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), 48, 1e-6);
  }
}

TEST_F(Relimitation, ResultAndJournalAreHandedOver) {
  const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData withJournal(level_, own.get());
  // An operator refuses data that already has a journal; the journal is passed to GetResult
  // instead.
  EXPECT_THROW(VyrCreateParallelRelimitOpe(factory_, &withJournal, sheet_, 1), VyrTopOpInError);
  Start();
  Give(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}}), VyrExtremityImage, VyrExtremityImage);
  op_->Run();
  VyrBody* const lost = op_->GetResult(nullptr);
  // Once fetched, the body belongs to the caller, so the test has to register it for removal
  // itself.
  EXPECT_TRUE(Keep(lost));
  op_->Run();  // the first result was taken and stays
  EXPECT_FALSE(lost->IsDeleted());
  VyrBody* const result = Keep(op_->GetResult());
  for (int i = 0; i < 2; ++i) {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    // Asking again returns the same body and makes no new one, but each fresh journal is filled
    // with the full story from the given edge to the edge of the result.
    EXPECT_EQ(op_->GetResult(journal.get()), result);
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(given_[1]->GetDomain(1)->GetCell(1), lasts);
    ASSERT_EQ(lasts.Size(), 1);
    EXPECT_EQ(lasts[1], result->GetDomain(1)->GetCell(1));
  }
}
