#include "BodyMeasures.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "ParallelsTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCircle.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrHybTrim.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrLayDownOperator.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrRemoveLocated.h"
#include "VyrReplay.h"
#include "VyrTopParallelCx2.h"

// Parallels of wires on shells, through the operator that hosts use.
class Parallel : public ParallelsTest {
protected:
  std::unique_ptr<VyrTopParallel> Make(VyrBody* wire, VyrBody* shell, double distance, short side,
                                       VyrKroJournalList* journal = nullptr, bool isRounded = false) {
    const double places[2] = {0, 1}, values[2] = {distance, distance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
    VyrTopData data(level_, journal);
    if (!isRounded)
      return std::unique_ptr<VyrTopParallel>(VyrCreateTopParallel(factory_, &data, wire, shell, tool.get()));
    const std::unique_ptr<VyrExtrapolParallelTool> corners(
        CreateExtrapolParallelTool(factory_, &data, tool.get(), shell, VyrExtrapolCorner));
    return std::unique_ptr<VyrTopParallel>(VyrCreateTopParallel(corners.get(), wire));
  }

  VyrBody* Offset(VyrBody* wire, VyrBody* shell, double distance, short side, bool isRounded = false) {
    const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    const std::unique_ptr<VyrTopParallel> op = Make(wire, shell, distance, side, own.get(), isRounded);
    op->SetPLineSimplif(isSimplified_);
    EXPECT_EQ(op->Run(), 0);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const result = op->GetResult(journal.get());
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->IsLyingOn(shell), 2);
    CheckJournal(journal.get(), result, wire, shell);
    return result;
  }

  // One shell of sheets that do not quite meet.
  VyrBody* Join(const VyrListPtrVyrBody& sheets) {
    for (VyrBody* const sheet : sheets) Keep(sheet);
    return ParallelsTest::Join(sheets, 0.1);
  }

  // The shell of a plate with its top at 0, with a boss on it or a pocket in it.
  VyrBody* MakePlate(VyrBody* tool, bool isPocket = false, double half = 40) {
    VyrBody* const plate =
        Keep(MakeFreeShells(MakeBox(*factory_, {-half, -half, -half / 2}, 2 * half, 2 * half, half / 2)));
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory_, &data_, plate, Keep(MakeFreeShells(tool)),
                              isPocket ? NEGATIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    op->Run();
    return Keep(op->GetResult());
  }

  bool isSimplified_ = false;

private:
  // Every edge comes from the wire and the shell, and every free end is told.
  void CheckJournal(VyrKroJournalList* journal, VyrBody* result, VyrBody* wire, VyrBody* shell) {
    for (VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(edge, origins, 1);
      bool isOfWire = false;
      for (VyrGeometry* const origin : origins) {
        const auto* const cell = static_cast<VyrTopology*>(origin);
        isOfWire |= cell->IsIn(wire);
        EXPECT_TRUE(cell->IsIn(wire) || cell->IsIn(shell));
      }
      EXPECT_TRUE(isOfWire);
      VyrListPtrVyrKroJournal reports;
      journal->SearchReportsAbout(edge, reports);
      for (VyrKroJournal* const report : reports) EXPECT_EQ(report->GetItem()->GetType(), VyrKroJournal::Creation);
    }
    for (int i = 1; i <= result->GetNbDomains(); ++i) {
      VyrVertex *start, *end;
      result->GetDomain(i)->GetExtremities(start, end);
      VyrListPtrVyrKroJournal reports;
      EXPECT_TRUE(!start || journal->SearchReportsAbout(start, reports));
      EXPECT_TRUE(!end || journal->SearchReportsAbout(end, reports));
    }
  }
};

TEST_F(Parallel, OfSmoothWires) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const aslant = Keep(MakePolyline(*factory_, {{4, 1, 0}, {10, 7, 0}}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {9, 10, 0}, {18, 10, 0}}));
  VyrBody* const circle = Keep(MakeArcs(*factory_, {}, 10, 0, Vyr2PI));
  VyrBody* const turn = Keep(
      MakeWireBody(*factory_, {factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(0, 0, 0)),
                               factory_->CreateCircle(VyrMathPlane({0, 5, 0}, {1, 0, 0}, {0, 1, 0}), 5, -VyrPIBY2, 0),
                               factory_->CreateLine(VyrMathPoint(5, 5, 0), VyrMathPoint(5, 15, 0))}));
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    double distance;
    short side;
    int nbEdges;
    double length;
  } cases[] = {{"over a bend", aslant, bend, 2, 1, 2, 5.899495 + 2.013625},
               {"a line", line, sheet, 3, 1, 2, 16},
               {"its other side", line, sheet, 3, -1, 2, 16},
               {"inside a circle", circle, sheet, 3, 1, 2, 7 * Vyr2PI},
               {"outside a circle", circle, sheet, 3, -1, 2, 13 * Vyr2PI},
               {"an arc", turn, sheet, 4, 1, 3, 20 + VyrPIBY2},
               {"an arc at its centre", turn, sheet, 5, 1, 2, 20},
               {"an arc beyond its centre", turn, sheet, 6, 1, 2, 18},
               {"around an arc", turn, sheet, 6, -1, 3, 20 + 11 * VyrPIBY2},
               {"a circle beyond its centre", circle, sheet, 12, 1, 0, 0}};
  constexpr short kOldLevel = 8000;
  for (const short level : {kOldLevel, VyrNewestKroLevel}) {
    for (const auto& one : cases) {
      SCOPED_TRACE(testing::Message() << one.what << " at level " << level);
      level_->SetLevel(level);
      VyrBody* const result = Offset(one.wire, one.shell, one.distance, one.side);
      if (!result || !one.nbEdges) {
        EXPECT_EQ(result != nullptr, one.nbEdges != 0);
        continue;
      }
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_EQ(CellsOf<VyrEdge>(result).Size(), one.nbEdges);
      EXPECT_NEAR(MeasureLength(result), one.length, 1e-3);
    }
  }
}

TEST_F(Parallel, TellsWhereItsCornersComeFrom) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, -10, 0}, {50, 0, 0}, {0, 50, 0}));
  VyrBody* const corner = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}));
  EXPECT_TRUE(Offset(corner, sheet, 2, -1, true));
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true));
  for (const bool isRounded : {false, true}) EXPECT_TRUE(Offset(square, sheet, 2, 1, isRounded));
}

// A line and what leads it to the corner become one edge, which still comes from the wire.
TEST_F(Parallel, WithSimplifiedCorners) {
  isSimplified_ = true;
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const angle = Keep(MakePolyline(*factory_, {{4, 4, 0}, {16, 4, 0}, {16, 16, 0}}));
  VyrBody* const parallel = Offset(angle, sheet, 2, -1);
  ASSERT_TRUE(parallel);
  EXPECT_EQ(parallel->GetNbCells(1), 2);
  EXPECT_NEAR(MeasureLength(parallel), 28, 1e-6);
}

// Each edge is offset on the faces near it.
TEST_F(Parallel, OfAWireOverManyFaces) {
  constexpr int kFaces = 12;
  std::vector<VyrMathPoint> profile, guide;
  for (int i = 0; i <= kFaces; ++i) {
    profile.emplace_back(10 * i, 0, i % 2);
    guide.emplace_back(10 * i, 3, i % 2);
  }
  VyrBody* const strip = Keep(MakeStrip(*factory_, profile));
  VyrBody* const result = Offset(Keep(MakePolyline(*factory_, guide)), strip, 2, 1);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), kFaces * std::sqrt(101), 1e-4);
}

// All along it lies within the resolution of the edge.
TEST_F(Parallel, CrossesAnEdgeAtAFlatAngle) {
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, 0, 0}, {100, 0, 0}, {0, 50, 0}),
                               MakeSheet(*factory_, {0, 50, 0}, {100, 0, 0}, {0, 50, 0})});
  for (const int sense : {1, -1}) {
    const double start = 40 - sense * 1e-5, end = start + sense * 6e-4;
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, {{20, start, 0}, {80, end, 0}})), shell, 10, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_LE(CellsOf<VyrEdge>(result).Size(), 3);
    EXPECT_NEAR(MeasureLength(result), 60, 1e-3);
  }
}

// There the parameters of the sphere turn sharply, the wire does not.
TEST_F(Parallel, BesideThePoleOfASphere) {
  VyrBody* const sphere = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 10)));
  for (const double missed : {0.002, 0.01, 0.05}) {
    SCOPED_TRACE(missed);
    const double tilt = 1 + missed / 10;
    const VyrMathVector up(std::sin(tilt), 0, std::cos(tilt)), toPole(-std::cos(tilt), 0, std::sin(tilt));
    const VyrMathAxis axis(VyrMathO + up * (10 * std::cos(1)), toPole, up ^ toPole, up);
    VyrBody* const arc = Keep(MakeArcs(*factory_, axis, 10 * std::sin(1), -1.8, 1.3, 1));
    VyrBody* const result = Offset(arc, sphere, 2, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 31 * std::sin(1 + 2 * std::asin(0.1)), 1e-3);
  }
}

TEST_F(Parallel, OverAGap) {
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                               MakeSheet(*factory_, {10.05, 0, 0}, {9.95, 0, 0}, {0, 10, 0})});
  const struct {
    const char* what;
    std::vector<VyrMathPoint> guide;
    double distance, length;
    bool isRounded = false;
  } cases[] = {{"from sheet to sheet", {{2, 2, 0}, {18, 2, 0}}, 3, 16},
               {"between them all the way", {{5, 1, 0}, {5, 9, 0}}, -5.02, 8},
               {"nearly square to it", {{14, 5.04, 0}, {6, 4.96, 0}}, -1.5, 7.96},
               {"at a medium slant", {{7.6, 1, 0}, {8.4, 9, 0}}, -2, 8.04},
               {"from a start in the gap", {{10.02, 2, 0}, {18, 3, 0}}, 2, 8.042},
               {"at a flat angle", {{9.5, 1, 0}, {10.55, 9, 0}}, 2, 8.0686},
               {"its parallel at a flat angle", {{12.2, 1, 0}, {11.9, 9, 0}}, 2, 8.0056},
               {"round a corner", {{5, 5, 0}, {9, 5, 0}, {9, 1, 0}}, 2, 8 + VyrPI, true},
               {"round a corner that lies beside it", {{5, 3, 0}, {10.053, 5, 0}, {15, 3, 0}}, 2, 12.2928, true},
               {"beside an arc whose circle crosses it at a slant",
                {{11.95838, 3.81823, 0}, {11.75, 5, 0}, {11.95838, 6.18177, 0}},
                2,
                3.0981,
                true},
               {"beside a sharp corner", {{9.468, 4.51, 0}, {9.965, 5, 0}, {4.965, 5.5, 0}}, -1, 9.9823},
               {"out of the shell at its end", {{4, 1.11957, 0}, {12.7, 9.81957, 0}}, 2, 10.5588},
               {"between them past a vertex", {{5, 1, 0}, {5, 4, 0}, {5, 9, 0}}, -5.02, 8},
               {"round a wire that follows the gap for a while",
                {{15, 3, 0}, {10.05, 5, 0}, {10.05, 5.2, 0}, {5, 5.7, 0}},
                0.5,
                10.3536,
                true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, one.guide)), shell, one.distance, 1, one.isRounded);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), one.length, 0.051);
  }
}

TEST_F(Parallel, OverFourSheetsWithGaps) {
  const struct {
    const char* what;
    double gap;
    std::vector<VyrMathPoint> guide;
    double distance, length;
    bool isRounded = false;
  } cases[] = {{"past their corner", 0.02, {{8.1367, 7.532, 0}, {1.9367, 2.468, 0}}, 1, 8.00525},
               {"to an end beside the gap", 0.05, {{1, 3, 0}, {5.1, 6, 0}}, -1, 5.08},
               {"to an end between them", 0.02, {{4.03122, 2.327276, 0}, {6.788426, 6.31586, 0}}, -2.300529, 4.8488},
               {"that meet between them at a corner",
                0.02,
                {{1.759618, 6.551705, 0}, {6.812444, 6.608618, 0}, {3.5, 0.07, 0}},
                -1.103343,
                8.7456},
               {"from a start between them",
                0.02,
                {{2.419576, 4.274044, 0}, {2.961448, 7.21615, 0}, {5.5, 9.75, 0}},
                -2.633084,
                4.9372},
               {"nearly square to them",
                0.02,
                {{4.140892, 9.026339, 0}, {4.076453, 1.17942, 0}, {8.03655, 1.783211, 0}},
                1.136526,
                9.1851},
               {"beside the end of a gap", 0.02, {{6.361697, 8.210745, 0}, {6.355223, 3.696147, 0}}, -1.34202, 4.5146},
               {"of a wire on the edges that join them", 0.02, {{2, 5, 0}, {8, 5, 0}, {8, 8, 0}}, 1, 7},
               {"with a start between them that is nearer than the distance",
                0.02,
                {{4.691738, 9.769279, 0}, {1.358046, 1.766677, 0}},
                0.355209,
                8.6692},
               {"of a wire that leaves a gap slowly", 0.02, {{5.01559, 1.029975, 0}, {5.3, 9.8, 0}}, 2.860564, 8.7746},
               {"of a wire beside a gap", 0.02, {{9.52943, 4.972904, 0}, {4.201751, 4.995722, 0}}, -1.161419, 5.3277},
               {"of a wire that crosses flat past their corner",
                0.02,
                {{4.987622, 6.517567, 0}, {5.027344, 2.64485, 0}},
                1.799345,
                3.8729},
               {"over the corner of one of them", 0.1, {{4.724776, 1.9, 0}, {2.407801, 9.4, 0}}, -1.494312, 7.8497},
               {"between them past their corner", 0.05, {{3.025, 2, 0}, {3.025, 8, 0}}, -2, 6},
               {"over one gap while the wire crosses the other",
                0.02,
                {{5.90356, 3.64294, 0}, {7.84288, 5.97664, 0}, {2.28412, 8.81128, 0}},
                2.72134,
                2.8605},
               {"at a flat angle within the resolution",
                0.0005,
                {{5.392541, 1.651896, 0}, {5.399698, 4.224463, 0}},
                0.39516,
                2.5726},
               {"round a corner after which it starts between them",
                0.02,
                {{1.64308, 1.17336, 0}, {4.10281, 2.89077, 0}, {5.48028, 3.48458, 0}},
                2.30181,
                4.9661,
                true},
               {"round a corner that stays between them for a while",
                0.02,
                {{6.9635, 5.11766, 0}, {6.1106, 3.30864, 0}, {6.00172, 4.80468, 0}},
                1.11269,
                6.4248,
                true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const shell = Join(MakeGridOfSheets(*factory_, 2, 5, one.gap));
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, one.guide)), shell, one.distance, 1, one.isRounded);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), one.length, 2 * one.gap + 0.001) << "a square crossing has no length";
  }
}

// The second sheet begins before the first one ends: there the parallel runs over itself.
TEST_F(Parallel, OverSheetsThatOverlap) {
  const VyrMathVector x(200, 0, 0), y(0, 200, 0);
  VyrBody* const shell = Join({MakeSheet(*factory_, {-0.00065, 0.00113, -0.00037}, x, y),
                               MakeSheet(*factory_, {0.00048, 199.99877, -0.00014}, x, y)});
  for (const short side : {1, -1}) {
    VyrBody* const guide = Keep(MakePolyline(*factory_, {{95.5587, 187.3234, 0}, {193.1518, 237.8029, 0}}));
    const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory_, &data_, guide, shell));
    layDown->SetTolerance(0.006);
    layDown->Run();
    VyrBody* const result = Offset(Keep(layDown->GetResult()), shell, 4.5569, side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 109.874, 0.02);
  }
}

// At a flat angle the overlap is long, and so is the way over a gap, in which a piece may begin.
TEST_F(Parallel, PassesOverlapsAndGapsAtAFlatAngle) {
  const struct {
    const char* what;
    double gap, step, lean, distance;
  } cases[] = {{"on sheets that touch", -0.0052, 0.0005, 0.0491, 0.297},
               {"on sheets one above the other", -0.0243, 0.0088, 0.0348, 0.137},
               {"beginning beside the overlap", -0.0176, -0.0071, 0.0343, 0.236},
               {"beginning beside the gap", 0.0191, 0.003, 0.0416, 0.283}};
  for (const auto& one : cases) {
    VyrBody* const shell = Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
                                 MakeSheet(*factory_, {0, one.gap, one.step}, {20, 0, 0}, {0, 10, 0})});
    const VyrMathPoint middle(10, 0, 0);
    const VyrMathVector along(std::cos(one.lean), std::sin(one.lean), 0);
    VyrBody* const guide = Keep(MakePolyline(*factory_, {middle - along * 7, middle - along * 6, middle + along * 7}));
    const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory_, &data_, guide, shell));
    layDown->SetTolerance(0.08);
    layDown->Run();
    VyrBody* const laid = Keep(layDown->GetResult());
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << one.what << ", side " << side);
      VyrBody* const result = Offset(laid, shell, one.distance, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), 14, 0.05);
    }
  }
}

TEST_F(Parallel, OfACircleOverGaps) {
  const struct {
    const char* what;
    VyrMathPoint centre;
    double radius, start, distance;
    short side;
  } cases[] = {{"inside", {5, 4.9, 0}, 3, 0.3, 1.5, 1},
               {"outside", {5, 4.9, 0}, 3, 0.3, 1.5, -1},
               {"that ends on a gap beside a face without its parallel",
                {16.485788, 10.119743, 0},
                2.122276,
                0.8925,
                0.324828,
                1},
               {"that dips into a gap", {7.5, 7.63, 0}, 1.4, 3.5, 1, -1},
               {"that starts and ends in a gap beside a face", {7.5, 7.63, 0}, 1.4, VyrPIBY2, 1, -1},
               {"that comes back to its start past a corner", {8.571052, 9.560394, 0}, 7.440853, 4.0384, 2.207319, 1}};
  VyrBody* const shell = Join(MakeGridOfSheets(*factory_, 4, 5, 0.02));
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const circle =
        Keep(MakeArcs(*factory_, VyrMathAxis(one.centre), one.radius, one.start, one.start + Vyr2PI));
    VyrBody* const result = Offset(circle, shell, one.distance, one.side);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), (one.radius - one.distance * one.side) * Vyr2PI, 0.001);
  }
  // Beyond its centre there is none.
  VyrBody* const small = Keep(MakeArcs(*factory_, VyrMathAxis({5.034235, 1.830893, 0}), 1.2, 3.1, 3.1 + Vyr2PI));
  EXPECT_FALSE(Offset(small, shell, 2.74, 1));
}

TEST_F(Parallel, AroundPolygonsOverGaps) {
  const struct {
    const char* what;
    std::vector<VyrMathPoint> corners;
    double distance;
  } cases[] = {{"with a corner in a gap",
                {{7.444685, 7.201665, 0}, {9.094916, 12.466052, 0}, {5.894138, 14.053103, 0}, {5.001732, 9.069732, 0}},
                0.557528},
               {"whose arc dips into a gap",
                {{13.761191, 11.851222, 0},
                 {11.120893, 12.456476, 0},
                 {8.102377, 9.494162, 0},
                 {9.209863, 6.004881, 0},
                 {13.077199, 8.232367, 0}},
                0.990607},
               {"whose arc passes beside a corner of gaps",
                {{12.605707, 11.772633, 0}, {7.426715, 15.408011, 0}, {6.909645, 7.842483, 0}},
                2.973678}};
  VyrBody* const shell = Join(MakeGridOfSheets(*factory_, 4, 5, 0.02));
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const polygon = Keep(MakePolyline(*factory_, one.corners, true));
    VyrBody* const result = Offset(polygon, shell, one.distance, -1, true);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), MeasureLength(polygon) + one.distance * Vyr2PI, 0.03);
  }
  // Sharp corners go on as straight from beside a gap and from within it.
  const struct {
    std::vector<VyrMathPoint> corners;
    double distance, length;
  } sharp[] = {{{{7, 7, 0}, {9, 7, 0}, {9, 10.01, 0}, {7, 10.01, 0}}, 1, 18.02},
               {{{9.04006889, 10.3313036, 0},
                 {7.3217477, 10.6501688, 0},
                 {5.34294829, 8.91236653, 0},
                 {6.40473928, 6.03685834, 0},
                 {9.82703426, 6.74155723, 0}},
                1.48215988,
                25.6087}};
  for (const auto& one : sharp) {
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, one.corners, true)), shell, one.distance, -1);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), one.length, 0.1);
  }
}

// They dip into the gap or onto the next sheet, and come back to the one that they have left.
TEST_F(Parallel, AroundRoundedPolygonsBesideAGap) {
  constexpr double kSize = 3;  // of the sharp polygon, from its centre
  const struct {
    const char* what;
    double gap, step, up;
    int corners;
    double turn, radius, distance;
    short side;
  } cases[] = {{"onto the next sheet", 0.0355, 0.0175, 3.1257, 4, 1.1429, 0.6416, 0.6694, -1},
               {"onto one that lies above", -0.025, 0.0379, 3.6174, 5, 5.0966, 0.9782, 1.1207, -1},
               {"where an arc ends in the gap", 0.0191, 0.018, 2.3686, 3, 1.2559, 1.1035, 0.7491, -1},
               {"where an arc ends beside the gap", 0.006, 0.0377, 2.4616, 3, 3.2051, 0.5448, 0.328, -1},
               {"only into the gap", 0.0411, 0.0353, 3.2186, 4, 0.5888, 0.6215, 0.8146, -1},
               {"inside", 0.0285, 0.0232, 0.1404, 3, 4.1076, 0.6683, 0.6527, 1},
               {"inside with sharp corners", 0.0432, 0.0322, 0.14, 3, 3.9902, 0.3797, 0.7202, 1}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const shell = Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
                                 MakeSheet(*factory_, {0, one.gap, one.step}, {20, 0, 0}, {0, 10, 0})});
    const double half = VyrPI / one.corners;
    const auto getPoint = [&](int corner, double off, double beside) {
      const double angle = one.turn + 2 * half * corner, away = kSize - one.radius / std::cos(half);
      return VyrMathPoint(10 + away * std::cos(angle) + off * std::cos(angle + beside),
                          one.up + away * std::sin(angle) + off * std::sin(angle + beside), 3);
    };
    VyrListPtrVyrCurve curves;
    for (int i = 0; i < one.corners; ++i) {
      const VyrMathPoint centre = getPoint(i, 0, 0);
      curves.Append(
          factory_->CreateCircle(VyrMathPlane(centre, getPoint(i, 1, 0) - centre, getPoint(i, 1, VyrPIBY2) - centre),
                                 one.radius, -half, half));
      curves.Append(factory_->CreateLine(getPoint(i, one.radius, half), getPoint(i + 1, one.radius, -half)));
    }
    VyrBody* const wire = Keep(MakeWireBody(*factory_, curves));
    VyrBody* const result = Offset(ProjectDown(wire, shell), shell, one.distance, one.side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    const bool isSharp = one.side == 1 && one.distance > one.radius;
    EXPECT_NEAR(MeasureLength(result),
                isSharp ? 2 * one.corners * std::tan(half) * (kSize * std::cos(half) - one.distance)
                        : MeasureLength(wire) - one.side * one.distance * Vyr2PI,
                0.1);
  }
}

// The outer line of a bend leaves more open over a gap than the wire.
TEST_F(Parallel, AroundASlotWhoseBendCrossesAGap) {
  VyrListPtrVyrBody sheets;
  for (const double x : {-40.0, 0.004}) {
    for (const double y : {-40.0, 0.004}) sheets.Append(MakeSheet(*factory_, {x, y, 0}, {40, 0, 0}, {0, 40, 0}));
  }
  VyrBody* const shell = Join(sheets);
  const VyrMathVector u(std::cos(4.24), std::sin(4.24), 0), v(-u.GetY(), u.GetX(), 0);
  const VyrMathPoint start(-3.68, -0.01, 3), end = start + u * 10;
  VyrBody* const slot = Keep(MakeWireBody(*factory_, {factory_->CreateCircle(VyrMathPlane(end, -v, u), 4, 0, VyrPI),
                                                      factory_->CreateLine(end + v * 4, start + v * 4),
                                                      factory_->CreateCircle(VyrMathPlane(start, v, -u), 4, 0, VyrPI),
                                                      factory_->CreateLine(start - v * 4, end - v * 4)}));
  VyrBody* const result = Offset(ProjectDown(slot, shell), shell, 1.13, -1);
  ASSERT_TRUE(result);
  EXPECT_TRUE(result->GetDomain(1)->IsClosed());
  EXPECT_NEAR(MeasureLength(result), 20 + 5.13 * Vyr2PI, 0.01);
}

// What a tight arc turns on its way over a gap is no corner.
TEST_F(Parallel, OfTightArcsOverAGap) {
  const struct {
    double gap, step, radius, up, start, end, distance;
  } cases[] = {{0.0154, 0.0298, 1.72, 0.26, -1, 0.39, 0.191},
               {0.0095, -0.0259, 1.019, 0.099, -0.722, 0.436, 0.317},
               // Both faces tell of the way over the gap.
               {0.0122, -0.0283, 1.958, -0.107, -0.538, 0.728, 0.396},
               {0.0115, -0.0057, 1.043, 0.162, -0.651, 0.403, 0.134}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.radius);
    VyrBody* const shell = Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
                                 MakeSheet(*factory_, {0, one.gap, one.step}, {20, 0, 0}, {0, 10, 0})});
    const VyrMathAxis axis({10, one.up, 3}, {1, 0, 0}, {0, 1, 0});
    VyrBody* const arc = Keep(MakeArcs(*factory_, axis, one.radius, one.start, one.end));
    VyrBody* const laid = ProjectDown(arc, shell);
    for (const short side : {1, -1}) {
      VyrBody* const result = Offset(laid, shell, one.distance, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), (one.radius - side * one.distance) * (one.end - one.start), 0.06);
    }
  }
}

// It only passes from one face to the next, though it seems to follow the edge.
TEST_F(Parallel, OfAWireThatCrossesAGapAtAFlatAngle) {
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
                               MakeSheet(*factory_, {0, 0.0181, -0.0267}, {20, 0, 0}, {0, 10, 0})});
  const double lean = 0.1118, turn = 0.5035, radius = 1.04;
  const VyrMathVector along(std::cos(lean), std::sin(lean), 0), left(-std::sin(lean), std::cos(lean), 0);
  const VyrMathVector onwards(std::cos(lean + turn), std::sin(lean + turn), 0);
  const double cut = radius * std::tan(turn / 2);
  const VyrMathPoint corner(10, 0.057, 3), start = corner - along * cut, end = corner + onwards * cut;
  const VyrMathPlane around(start + left * radius, -left, along);
  VyrBody* const wire = Keep(MakeWireBody(
      *factory_, {factory_->CreateLine(corner - along * 5, start), factory_->CreateCircle(around, radius, 0, turn),
                  factory_->CreateLine(end, corner + onwards * 5)}));
  VyrBody* const laid = ProjectDown(wire, shell);
  for (const short side : {1, -1}) {
    VyrBody* const result = Offset(laid, shell, 0.332, side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), MeasureLength(wire) - side * 0.332 * turn, 0.1);
  }
}

// Cuts leave such edges beside the joints.
TEST_F(Parallel, OfAWireWithAnEdgeAsShortAsTheResolution) {
  const double resolution = factory_->GetResolution(), next = 100 + resolution, corner = next + resolution;
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, 0, 0}, {100, 0, 0}, {0, 100, 0}),
                               MakeSheet(*factory_, {next, 0, 0}, {100, 0, 0}, {0, 100, 0})});
  VyrBody* const line =
      Keep(MakePolyline(*factory_, {{0, 40, 99}, {corner, 40, 99}, {corner + 0.006, 40, 99}, {200, 40, 99}}));
  VyrBody* const laid = ProjectDown(line, shell);
  for (const short side : {1, -1}) {
    VyrBody* const result = Offset(laid, shell, 8, side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 200, 0.01);
  }
}

// Where the sheets meet the line turns with them, and not beside them.
TEST_F(Parallel, OfALineOverAFoldWithAGap) {
  for (const double fold : {0.02, 0.1}) {
    VyrBody* const shell =
        Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
              MakeSheet(*factory_, {0, 0.02, 0}, {20, 0, 0}, {0, 10 * std::cos(fold), 10 * std::sin(fold)})});
    VyrBody* const line = Keep(MakePolyline(*factory_, {{6, -6, 5}, {13, 6, 5}}));
    VyrBody* const laid = ProjectDown(line, shell);
    for (const double distance : {0.5, 3.0}) {
      for (const short side : {1, -1}) {
        VyrBody* const result = Offset(laid, shell, distance, side, true);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetNbDomains(), 1);
        EXPECT_NEAR(MeasureLength(result), MeasureLength(laid), 0.03);
      }
    }
  }
}

// The floor goes on beside a block. The parallel leads up its wall, which stands square to the line or leans to either
// side, and along its flank. Where the wall leans back it passes places beside which the line has been already.
TEST_F(Parallel, PastTheWallsOfABlockBesideALine) {
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane({}, {1, 0, 0}, {0, 1, 0}));
  VyrPlane* const flank = factory_->CreatePlane(VyrMathPlane({0, 2, 0}, {1, 0, 0}, {0, 0, 1}));
  for (const double lean : {0.0, 0.003, -0.003, 0.5, -0.5}) {
    VyrPlane* const wall =
        factory_->CreatePlane(VyrMathPlane({12, 2, 0}, {-std::sin(lean), std::cos(lean), 0}, {0, 0, 1}));
    const double depth = 7 / std::cos(lean), back = 12 - 7 * std::tan(lean);
    for (const short outward : {1, -1}) {
      PatchBody parts(*factory_);
      parts.AddFace(floor, {parts.MakePolygon(floor, {{0, 0}, {20, 0}, {20, 2}, {12, 2}, {back, 9}, {0, 9}})}, outward);
      parts.AddFace(wall, {parts.MakePolygon(wall, {{0, 0}, {depth, 0}, {depth, 9}, {0, 9}})}, -outward);
      parts.AddFace(flank, {parts.MakePolygon(flank, {{12, 0}, {20, 0}, {20, 9}, {12, 9}})}, outward);
      VyrBody* const shell = Keep(parts.MakeShell());
      for (const short sense : {1, -1}) {
        const double middle = 10, half = 9 * sense;
        VyrBody* const line = Keep(MakePolyline(*factory_, {{middle - half, 1.5, 0}, {middle + half, 1.5, 0}}));
        for (const double distance : {0.7, 4.0}) {
          SCOPED_TRACE(testing::Message() << lean << " " << outward << sense << distance);
          VyrBody* const result = Offset(line, shell, distance, outward * sense);
          ASSERT_TRUE(result);
          EXPECT_EQ(result->GetNbDomains(), 1);
          const double turn = std::acos(0.5 / distance);
          double onWall = 0;
          constexpr int kSteps = 1000;
          for (int i = 0; i < kSteps; ++i) {
            const double at = turn * (i + 0.5) / kSteps;
            onWall += distance * turn / kSteps * std::hypot(std::sin(at) / std::cos(lean), std::cos(at));
          }
          EXPECT_NEAR(MeasureLength(result), 18 - (distance - 0.5) * std::tan(lean) + onWall, 1e-4);
          EXPECT_EQ(FindFaults(result), "");
        }
      }
    }
  }
}

// Up the wall of a round boss, over its middle and down again. At its foot and at its rim the parallels of the pieces
// end apart: on the floor an arc about the corner joins them, on the wall what is as far from the line above.
TEST_F(Parallel, OverARoundBoss) {
  constexpr double kRadius = 10, kHeight = 8, kReach = 15, kDistance = 4;
  VyrBody* const shell = MakePlate(MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), kRadius, 5 + kHeight));

  const double half = std::asin(kDistance / 2 / kRadius);  // of the turn about the boss that is as far on its wall
  const double depth = std::sqrt(kDistance * kDistance - std::pow(kRadius * std::sin(2 * half), 2));
  double bent = 0;
  constexpr int kSteps = 1000;
  const double end = std::asin(depth / kDistance);
  for (int i = 0; i < kSteps; ++i) {
    const double at = end * (i + 0.5) / kSteps, across = kDistance * std::cos(at);
    const double turn = kDistance * std::sin(at) / std::sqrt(kRadius * kRadius - across * across);
    bent += end / kSteps * std::hypot(kRadius * turn, across);
  }
  const double expected =
      2 * (kReach + kDistance * half + kHeight - depth + bent + std::sqrt(kRadius * kRadius - kDistance * kDistance));
  for (const double angle : {0.0, 0.02, 1.6, 2.5, 3.7, 5.0}) {
    const VyrMathVector way(std::cos(angle), std::sin(angle), 0), up(0, 0, kHeight);
    const VyrMathPoint foot = VyrMathO + way * kRadius, other = VyrMathO - way * kRadius;
    VyrBody* const line =
        Keep(MakePolyline(*factory_, {foot + way * kReach, foot, foot + up, other + up, other, other - way * kReach}));
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << angle << " " << side);
      VyrBody* const result = Offset(line, shell, kDistance, side, true);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_NEAR(MeasureLength(result), expected, 2e-3);
    }
  }
}

// Where a boss or a pocket is narrower than the distance, its parallel stays on the floor beside it: round the corners
// of the wire on arcs, or straight on.
TEST_F(Parallel, PastWhatIsNarrowerThanTheDistance) {
  constexpr double kHalf = 5, kHeight = 8, kReach = 15;
  const auto makeBox = [&](double low) { return MakeBox(*factory_, {-kHalf, -kHalf, low}, 2 * kHalf, 2 * kHalf, 13); };
  const auto makePin = [&](double low) { return MakeCylinder(*factory_, VyrMathAxis({0, 0, low}), kHalf, 13); };
  for (const short up : {1, -1}) {
    const double low = up > 0 ? kHeight - 13 : -kHeight;
    for (VyrBody* const shell : {MakePlate(makeBox(low), up < 0), MakePlate(makePin(low), up < 0)}) {
      const double far = kHalf + kReach, height = up * kHeight;
      VyrBody* const line = Keep(MakePolyline(
          *factory_,
          {{-far, 0, 0}, {-kHalf, 0, 0}, {-kHalf, 0, height}, {kHalf, 0, height}, {kHalf, 0, 0}, {far, 0, 0}}));
      for (const double distance : {9.0, 18.0}) {
        for (const short side : {1, -1}) {
          SCOPED_TRACE(testing::Message() << up << " " << distance << " " << side);
          VyrBody* const result = Offset(line, shell, distance, side, true);
          ASSERT_TRUE(result);
          EXPECT_EQ(result->GetNbDomains(), 1);
          EXPECT_NEAR(MeasureLength(result), 2 * (kReach + distance * std::asin(kHalf / distance)), 1e-3);
          VyrBody* const sharp = Offset(line, shell, distance, side);
          ASSERT_TRUE(sharp);
          EXPECT_EQ(sharp->GetNbDomains(), 1);
          EXPECT_NEAR(MeasureLength(sharp), 2 * far, 1e-3);
        }
      }
    }
  }
}

// Aslant over a block about as large as the distance, where pieces of the parallel on its walls may be missing: what
// the others would lead through is refused.
TEST_F(Parallel, NeverComesNearerThanItsDistance) {
  constexpr double kHalf = 10.92, kHeight = 5.86, kDistance = 23.21, kReach = 70;
  VyrBody* const shell = MakePlate(MakeBox(*factory_, {-kHalf, -23.56, -5}, 2 * kHalf, 47.12, 5 + kHeight), false, 100);
  // In through the left wall, out through the front one.
  const VyrMathPoint in(-kHalf, -14.1, 0), out(-7.02, -23.56, 0);
  VyrMathVector way = out - in;
  way.Normalize();
  const VyrMathVector up(0, 0, kHeight);
  const std::vector<VyrMathPoint> points{in - way * kReach, in, in + up, out + up, out, out + way * kReach};
  VyrBody* const line = Keep(MakePolyline(*factory_, points));
  for (const short side : {1, -1}) {
    VyrBody* result = nullptr;
    try {
      const std::unique_ptr<VyrTopParallel> op = Make(line, shell, kDistance, side, nullptr, true);
      op->Run();
      result = Keep(op->GetResult());
    } catch (const VyrTopOpInError& error) {
      VyrRemoveLocated(error);
      continue;
    }
    ASSERT_TRUE(result);
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      VyrCrvParam halfway;
      halfway.SetParam(0.5, edge->GetLimits());
      const VyrMathPoint place = edge->GetCurve()->EvalPoint(halfway);
      for (std::size_t i = 1; i < points.size(); ++i) {
        const VyrMathVector along = points[i] - points[i - 1], to = place - points[i - 1];
        const double ratio = std::clamp(to * along / (along * along), 0.0, 1.0);
        EXPECT_GT((to - along * ratio).Norm(), kDistance - 0.01);
      }
    }
  }
}

// The short sides have no parallel on the sheet: the long ones go on to its border, after round corners on arcs.
TEST_F(Parallel, OfAWireWhoseSidesLieNearTheBorder) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 9, 0}));
  const std::vector<VyrMathPoint> corners{{19, 5, 0}, {1, 5, 0}, {1, 4, 0}, {19, 4, 0}};
  for (const bool isClosed : {false, true}) {
    VyrBody* const wire = Keep(MakePolyline(*factory_, corners, isClosed));
    for (const bool isRounded : {false, true}) {
      SCOPED_TRACE(testing::Message() << isClosed << isRounded);
      const std::unique_ptr<VyrTopParallel> op = Make(wire, sheet, 1.2, -1, nullptr, isRounded);
      op->SetWarningMode(VyrKroWarningOn);
      EXPECT_EQ(op->Run(), 0);
      VyrBody* const result = op->GetResult();
      ASSERT_TRUE(result);
      EXPECT_EQ(FindFaults(Keep(result)), "");
      EXPECT_EQ(result->GetNbDomains(), 2);
      const double toBorder = isRounded ? 1.2 * std::asin(1 / 1.2) : 1;
      EXPECT_NEAR(MeasureLength(result), 36 + (isClosed ? 4 : 2) * toBorder, 1e-6);
      const std::unique_ptr<VyrError> warning(op->GetWarning());
      ASSERT_TRUE(warning);
      VyrListPtrVyrKroDiagnosis diagnoses;
      warning->GetDiagnosisList(diagnoses, 1);
      EXPECT_STREQ(diagnoses[1]->GetMsgId(), "TopOpInParallelIncompleteSolution_WNG_6328");
    }
  }
}

// The second line's parallel starts in the hole and is parted again by the notch above it.
TEST_F(Parallel, PastAHoleBesideACorner) {
  VyrBody* const shell =
      Join({MakeHoledSheet(*factory_, 10, 10, 0.4), MakeSheet(*factory_, {6, 10, 0}, {4, 0, 0}, {0, 8, 0}),
            MakeSheet(*factory_, {0, 12, 0}, {6, 0, 0}, {0, 6, 0})});
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{3, 1, 0}, {7, 5, 0}, {7, 18, 0}}));
  for (const bool isRounded : {false, true}) {
    VyrBody* const result = Offset(guide, shell, 2, 1, isRounded);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 2);
    EXPECT_NEAR(MeasureLength(result), 15, 1e-4);
  }
}

// What the caller takes is his; the rest leaves the factory with the next run or the operator.
TEST_F(Parallel, RunsAgain) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {18, 10, 0}}));
  const std::unique_ptr<VyrTopParallel> op = Make(line, sheet, 3, 1);
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const taken = Keep(op->GetResult());
  EXPECT_TRUE(taken->IsFrozen());
  EXPECT_EQ(op->GetResult(), taken);
  op->SetFreezeMode(0);
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const open = Keep(op->GetResult());
  EXPECT_FALSE(open->IsFrozen());
  EXPECT_NE(open, taken);
  EXPECT_NEAR(MeasureLength(taken), 16, 1e-6);
  EXPECT_NEAR(MeasureLength(open), 16, 1e-6);
  EXPECT_EQ(op->Run(), 0);
}

TEST_F(Parallel, OfPolyhedralWires) {
  VyrBody* const plane = Keep(MakeSurfaceBody(*factory_, factory_->CreatePlane(VyrMathPlane(VyrMathO))));
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true));
  square->MarkPolyhedral();
  std::unique_ptr<VyrTopParallel> op = Make(square, plane, 2, 1);
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const result = Keep(op->GetResult());
  EXPECT_TRUE(result->IsPolyhedral());
  EXPECT_NEAR(MeasureLength(result), 24, 1e-6);
  // The result stays the caller's when the operator runs again.
  const VyrRef<VyrBody> taken(result);
  EXPECT_EQ(op->Run(), 0);
  op.reset();
  EXPECT_FALSE(taken->IsDeleted());

  // Along a direction the shell may be any polyhedral one; exact bodies are refused.
  VyrBody* const roof = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 10}}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 4, 30}, {18, 4, 30}}));
  const double places[2] = {0, 1}, values[2] = {2, 2};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  VyrMathDirection up(0, 0, 1);
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopDirectionalDistanceTool(factory_, &data_, up, 1, law));
  const auto run = [&] {
    const std::unique_ptr<VyrTopParallel> along(VyrCreateTopParallel(factory_, &data_, line, roof, tool.get()));
    EXPECT_EQ(along->Run(), 0);
    return Keep(along->GetResult());
  };
  EXPECT_THROW(run(), VyrTopOpIntError);
  line->MarkPolyhedral();
  roof->MarkPolyhedral();
  EXPECT_NEAR(MeasureLength(run()), 8 + 8 * std::sqrt(2), 1e-6);
}

TEST_F(Parallel, RunsTheSameFromItsRecord) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {18, 10, 0}}));
  const std::unique_ptr<VyrTopParallel> op = Make(line, sheet, 3, -1);
  op->SetPLineSimplif(1);
  VyrKroStream record;
  VyrKroOperator::SetRecordStream(&record);
  op->Run();

  VyrKroReplayContext context(factory_);
  record.Rewind(&context);
  const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
  auto* const replayed = dynamic_cast<VyrTopParallel*>(loaded.get());
  ASSERT_TRUE(replayed);
  int simplifies = 0;
  replayed->GetPLineSimplif(simplifies);
  EXPECT_EQ(simplifies, 1);
  EXPECT_EQ(replayed->Run(), 0);
  VyrBody* const result = Keep(replayed->GetResult());
  EXPECT_NEAR(CellAt<VyrEdge>(result, {})->GetStartVertex()->GetMathPoint().GetY(), 7, 1e-6);
}

// Also when the caller wants no journal.
TEST_F(Parallel, GoesOnToTheBorder) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  const std::unique_ptr<VyrTopParallel> op =
      Make(Keep(MakePolyline(*factory_, {{5, 10, 0}, {13, 10, 0}})), sheet, 3, 1);
  op->SetExtrapolationMode(1);
  EXPECT_EQ(op->Run(), 0);
  EXPECT_NEAR(MeasureLength(Keep(op->GetResult())), 20, 1e-6);
}

// Without a parallel the border must be near enough to be the reason.
TEST_F(Parallel, NamesAWireWithoutAny) {
  struct Opened : VyrTopParallelCx2 {
    using VyrTopParallelCx2::ManageNoSolution;
    using VyrTopParallelCx2::VyrTopParallelCx2;
  };
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{5, 14, 0}, {10, 16, 0}}));
  VyrBody* const border = Keep(MakePolyline(*factory_, {{0, 20, 0}, {20, 20, 0}}));
  VyrBody* const nothing = Keep(factory_->CreateBody());
  const double places[2] = {0, 1}, values[2] = {5, 5};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  Opened op(factory_, &data_, line, sheet, tool.get());
  try {
    op.ManageNoSolution(factory_, &data_, nothing, line, border, nullptr, 0, line);
    ADD_FAILURE() << "no error";
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInParallelNoEdgeSolution_ERR_6305");
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), 1);
    VyrListPtrVyrBody located, others;
    diagnoses[1]->GetLocation(located, others);
    EXPECT_NEAR(MeasureLength(Keep(located[1])), std::sqrt(29), 1e-6);
  }
  VyrBody* const nearer = Keep(MakePolyline(*factory_, {{5, 15, 0}, {10, 16, 0}}));
  EXPECT_NO_THROW(op.ManageNoSolution(factory_, &data_, nothing, nearer, border, nullptr, 0, nearer));
}
