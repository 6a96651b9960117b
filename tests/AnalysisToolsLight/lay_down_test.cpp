/*
 * Lays wires down on sheets, solids and joined shells and checks what the operator reports and how
 * long the result is. An operator comes from Make, gets its tolerance before Run and hands out the
 * result through GetResult, which is null when nothing came down. The joined shells have small
 * gaps, overlaps and steps at their joints, and the expected lengths are worked out from the
 * wires, so a part that is lost, doubled or led along a joint shows as a wrong length. Later tests
 * cover the journal, repeated runs, records and refused input.
 */
#include <cmath>
#include <sstream>
#include <vector>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridTest.h"
#include "JoinedSheets.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrLayDownOperator.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrReplay.h"

namespace {

class LayDowns : public HybridTest {
protected:
  std::unique_ptr<VyrLayDownOperator> Make(VyrBody* wire, VyrBody* support) {
    return std::unique_ptr<VyrLayDownOperator>(VyrCreateTopLayDown(factory_, NewData(), wire, support));
  }
};

TEST_F(LayDowns, TellHowWellTheyWent) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 10, 10, 2));
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, -10}, 10, 10, 10));
  const auto line = [&](const VyrMathPoint& a, const VyrMathPoint& b) { return Keep(MakePolyline(*factory_, {a, b})); };
  VyrBody* const two = line({1, 1, 0.05}, {2, 1, 0.05});
  two->AddDomain(line({1, 1, 5}, {2, 1, 5})->GetDomain(1));
  // Against a tolerance of 0.1 the heights are 0.05, within reach, or 5, out of it. The sheet
  // spans 0 to 10 in x: the line from x = 5 to 15 loses one end there, the one from -5 to 15 both.
  // Over the hole the line falls into pieces, which gives more domains than it had.
  const struct {
    const char* name;
    VyrBody *wire, *support;
    VyrLayDownDiagnostic diagnostic;
    VyrLayDownAnalysis analysis;
  } cases[] = {
      {"within the tolerance", line({1, 1, 0.05}, {9, 1, 0.05}), sheet, BodyHasBeenLaidDown,
       AfterComputationResultIsLayDown},
      {"on a solid", line({1, 1, 0.05}, {9, 1, 0.05}), box, BodyHasBeenLaidDown, AfterComputationResultIsLayDown},
      {"too far away", line({1, 1, 5}, {9, 1, 5}), sheet, NoLayDown, EmptyResult},
      {"past one side", line({5, 5, 0.05}, {15, 5, 0.05}), sheet, BodyPartiallyLaid, DifferentExtremity},
      {"past both sides", line({-5, 5, 0.05}, {15, 5, 0.05}), sheet, BodyPartiallyLaid, ExtremitiesOnSupportBoundary},
      {"over a hole", line({1, 5, 0.05}, {9, 5, 0.05}), holed, BodyPartiallyLaid, TooMuchResultDomain},
      {"one of two", two, sheet, BodyPartiallyLaid, NotEnoughResultDomain},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const std::unique_ptr<VyrLayDownOperator> op = Make(it.wire, it.support);
    op->SetTolerance(0.1);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetDiagnostic(), it.diagnostic);
    EXPECT_EQ(op->GetAnalysis(), it.analysis);
    VyrBody* const result = op->GetResult();
    ASSERT_EQ(result != nullptr, it.diagnostic != NoLayDown);
    if (!result) continue;
    VyrListPtrVyrGeometry origins;
    journal_->FindFirsts(Keep(result)->GetDomain(1)->GetCell(1), origins, 1);
    EXPECT_TRUE(origins.Locate(it.wire->GetDomain(1)->GetCell(1)));

    // What has been laid down lies there: it is its own result, and stays when the operator goes.
    const std::unique_ptr<VyrLayDownOperator> again = Make(result, it.support);
    // No tolerance is set for this run. The default is too small for a height of 0.05, as
    // RunAgainInThePlaceOfTheLastRun shows, so the result has to lie closer than its wire did.
    again->Run();
    EXPECT_EQ(again->GetDiagnostic(), BodyIsLyingOn);
    EXPECT_EQ(again->GetResult(), result);
    origins.RemoveAll();
    journal_->FindFirsts(result->GetDomain(1)->GetCell(1), origins);
    EXPECT_EQ(origins, VyrListPtrVyrGeometry{result->GetDomain(1)->GetCell(1)});
  }
}

// At a flat angle it lies on both sheets for a while.
TEST_F(LayDowns, GoOnWhereJoinedSheetsOverlap) {
  // The sheets overlap from y = 9.978 to 10, one 0.005 above the line and one 0.005 below. With a
  // slope of 1 to 6 the line stays over that strip for a length of about 0.13, well above the 0.01
  // allowed, so a part laid down twice would show.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0.005}, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {0, 9.978, -0.005}, {10, 0, 0}, {0, 10, 0}))};
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 9.5, 0}, {8, 10.5, 0}}));
  const std::unique_ptr<VyrLayDownOperator> op = Make(line, Keep(JoinSheets(sheets, 0.05)));
  op->SetTolerance(0.07);
  op->Run();
  VyrBody* const result = Keep(op->GetResult());
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), std::hypot(6, 1), 0.01);
}

// The lines lie beside both sheets, which leave a gap or overlap: no part of them comes down twice or is lost, and none
// follows the edge between, also where a line crosses it at a flat angle.
TEST_F(LayDowns, PassFromSheetToSheetWithoutAJump) {
  for (const double start : {10.05, 9.964}) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {start, 0, -0.0015}, {10, 0, 0}, {0, 10, 0}))};
    VyrBody* const joined = Keep(JoinSheets(sheets, 0.1));
    // The line moves this far in x while y goes from 2 to 9: for 1.6 it runs from x = 9.2 to 10.8
    // and is about 7.18 long.
    for (const double aside : {7.0, 1.6}) {
      VyrBody* const line = Keep(MakePolyline(*factory_, {{10 - aside / 2, 2, 0.01}, {10 + aside / 2, 9, 0.01}}));
      const std::unique_ptr<VyrLayDownOperator> op = Make(line, joined);
      op->SetTolerance(0.15);
      op->Run();
      VyrBody* const result = Keep(op->GetResult());
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureLength(result), std::hypot(aside, 7), 0.001);
    }
  }
}

// The lines follow two joints, one after the other. Where the corner between these is passed on the way their edges end
// there, not before it and not behind.
TEST_F(LayDowns, PassTheCornerOfFourSheetsAlongTheirJoints) {
  struct Case {
    const char* name;
    std::vector<VyrMathPoint> corners, line;
  };
  const Case cases[] = {{"from a face to a joint",
                         {{0.006, 0.006, 0.006}, {0, 0.01, 0.003}, {0.004, 0.008, 0.008}, {0.006, 0.003, 0.001}},
                         {{0.002, -80, 0.008}, {0.007, 80, 0.008}}},
                        {"from joint to joint",
                         {{0.006, 0.004, 0.002}, {0.004, 0.005, 0.003}, {0.002, 0, 0.001}, {0.007, 0.01, 0.001}},
                         {{0.001, -80, 0.009}, {0.007, 80, 0.009}}}};
  const VyrMathVector sides[] = {{100, 0, 0}, {0, 100, 0}, {-100, 0, 0}, {0, -100, 0}};
  for (const auto& [name, corners, points] : cases) {
    SCOPED_TRACE(name);
    VyrListPtrVyrBody sheets;
    // Neighbouring sheets share a direction of their sides, and % 4 leads from the last back to
    // the first: sheet 3 spans sides 3 and 0. The corners lie within 0.01 of the origin in x, y
    // and z, so the joints are not exact.
    for (int i = 0; i < 4; ++i) sheets.Append(Keep(MakeSheet(*factory_, corners[i], sides[i], sides[(i + 1) % 4])));
    VyrBody* const line = Keep(MakePolyline(*factory_, points));
    VyrBody* const joined = Keep(JoinSheets(sheets, 0.05));
    const std::unique_ptr<VyrLayDownOperator> op = Make(line, joined);
    op->SetTolerance(0.05);
    VyrBody* const result = Run(*op, {line, joined});
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), 160, 0.02);
  }
}

// A ring comes down for one short way, all of it beside a joint: the rest of the ring lies between its two ends.
TEST_F(LayDowns, LeaveTheRestOfARingThatRunsBesideAJoint) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {2, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {0, 0, -0.02}, {2, 0, 0}, {0, -10, 0}))};
  VyrBody* const joined = Keep(JoinSheets(sheets, 0.05));
  // The first side passes 0.005 inside the upper sheet at its own height, from x = 0 to 2; the
  // other sheet is 0.02 lower, out of reach of the tolerance of 0.001. Taking the wrong part
  // between the two ends would give a length far above 2.
  VyrBody* const ring = Keep(MakePolyline(*factory_, {{-50, 0.005, 0}, {50, 0.005, 0}, {0, 50, 30}}, true));
  const std::unique_ptr<VyrLayDownOperator> op = Make(ring, joined);
  op->SetTolerance(0.001);
  VyrBody* const result = Run(*op, {ring, joined});
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 2, 1e-3);
}

// Where the second sheet lies too far below the wire, nothing leads back along the edge between them.
TEST_F(LayDowns, EndWhereTheNextSheetIsTooFarAway) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 20, 0})),
                           Keep(MakeSheet(*factory_, {10, 0, -0.003}, {10, 0, 0}, {0, 20, 0}))};
  // The sheets meet at x = 10, the second 0.003 lower, which the joining bridges with 0.01 but the
  // tolerance of 0.002 does not. What comes down runs from x = 10 to 4, along y, and back: 6 + 16
  // + 6 = 28. Following the joint too would add 16.
  VyrBody* const ring = Keep(MakePolyline(*factory_, {{4, 2, 0}, {16, 2, 0}, {16, 18, 0}, {4, 18, 0}}, true));
  const std::unique_ptr<VyrLayDownOperator> op = Make(ring, Keep(JoinSheets(sheets, 0.01)));
  op->SetTolerance(0.002);
  op->Run();
  VyrBody* const result = Keep(op->GetResult());
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 28, 0.001);
}

// Half of the ring lies beside the rim of the lid, in the gap of the joined edge.
TEST_F(LayDowns, OfARingBesideAJoinedRim) {
  VyrBody* const pin = Keep(JoinShiftedFaces(Keep(MakeFreeShells(MakeCylinder(*factory_, {}, 10, 7)))));
  for (const double turn : {0.0, 2.0}) {
    // Shifted by 0.012 in the direction of turn, the circle of radius 10 lies outside the rim on
    // one half and inside it on the other. It has to come down whole, so its length stays 20 * pi.
    const VyrMathAxis beside({0.012 * std::cos(turn), 0.012 * std::sin(turn), 7.01}, {1, 0, 0}, {0, 1, 0});
    const std::unique_ptr<VyrLayDownOperator> op = Make(Keep(MakeArcs(*factory_, beside, 10, 0, Vyr2PI)), pin);
    op->SetTolerance(0.05);
    op->Run();
    VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureLength(result), 20 * VyrPI, 0.01);
  }
}

TEST_F(LayDowns, OfPolyhedralWires) {
  VyrBody* const floor = Keep(MakeGridShell(*factory_, 3));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{1, 2, 0.05}, {29, 2, 0.05}}));
  line->MarkPolyhedral();
  for (const VyrKroJournal::Type type : {VyrKroJournal::Creation, VyrKroJournal::Modification}) {
    const std::unique_ptr<VyrLayDownOperator> op = Make(line, floor);
    op->SetTolerance(0.1);
    op->SetJournalType(type);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetDiagnostic(), BodyHasBeenLaidDown);
    const VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    // Only a change leads on from the line.
    VyrListPtrVyrGeometry images;
    journal_->FindLasts(line->GetDomain(1)->GetCell(1), images);
    // After a Modification the line's edge leads to as many images as the result has edges; after
    // a Creation the search ends with one.
    EXPECT_EQ(images.Size(), type == VyrKroJournal::Modification ? result->GetNbCells(1) : 1);
  }
}

TEST_F(LayDowns, RunAgainInThePlaceOfTheLastRun) {
  const std::unique_ptr<VyrLayDownOperator> op = Make(Keep(MakePolyline(*factory_, {{5, 5, 0.05}, {15, 5, 0.05}})),
                                                      Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})));
  // The 0 does not mean that something came down: with the default tolerance the line at 0.05 is
  // out of reach, and the diagnostic alone says so.
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetDiagnostic(), NoLayDown);
  op->SetTolerance(0.1);
  // The result is taken in the middle round, so the runs follow one without a result, one whose
  // result was left and one whose result was taken.
  for (const bool isTaken : {false, true, false}) {
    EXPECT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetDiagnostic(), BodyPartiallyLaid);
    if (isTaken) Keep(op->GetResult());
  }
}

TEST_F(LayDowns, RunTheSameFromTheirRecords) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{5, 5, 0.05}, {15, 5, 0.05}}));
  const std::unique_ptr<VyrLayDownOperator> op = Make(line, sheet);
  op->SetTolerance(0.1);
  op->SetSimplificationMode(1);
  const auto replayed = ReloadFromRecord<VyrLayDownOperator>(factory_, [&] { op->Run(); });
  ASSERT_TRUE(replayed);
  EXPECT_EQ(replayed->GetTolerance(), 0.1);
  EXPECT_EQ(replayed->GetSimplificationMode(), 1);
  replayed->Run();
  EXPECT_TRUE(HasOutputOf(factory_, *op, *replayed));
  std::ostringstream text;
  VyrKroOutput out(text);
  replayed->DumpOutput(out);
  EXPECT_NE(text.str().find(" Analysis = DifferentExtremity\n"), std::string::npos);
}

TEST_F(LayDowns, RefuseWhatTheyCannotUse) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{5, 5, 0}, {15, 5, 0}}));
  EXPECT_EQ(GetErrorOf([&] { Make(nullptr, sheet); }), "TopOpInNull");
  const std::unique_ptr<VyrLayDownOperator> op = Make(line, sheet);
  EXPECT_EQ(GetErrorOf([&] { op->SetJournalType(VyrKroJournal::Deletion); }), "TopOpInNull");
  // NaN fails every ordered comparison, so a plain test for too small a value would let it
  // through; both values have to end as the factory's resolution.
  for (const double tolerance : {0.0, std::nan("")}) {
    op->SetTolerance(tolerance);
    EXPECT_EQ(op->GetTolerance(), factory_->GetResolution());
  }
  op->SetCheckReport(1);
  op->Run();
  // Taken away after the run, so the error has to come from GetResult.
  op->SetJournal(nullptr);
  EXPECT_EQ(GetErrorOf([&] { op->GetResult(); }), "TopOpIntInvalidInput");
}

}  // namespace
