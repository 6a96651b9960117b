/*
 * Checks the removal of vertices that merely divide an edge, on a box whose edges were divided
 * beforehand and on a folded pair of sheets. The tests make an operator, tell it by a global mode
 * or by named vertices what may go, run it and then read its result. The journal that the box
 * tests share leads from the edges of the input to those of the result, and shows after a refused
 * run that nothing was replaced.
 */
#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrTopXSimplif.h"

namespace {

// A box with one vertex too many on an edge of its top and three on one of its floor.
class VertexSimplificationTest : public CellsTest {
protected:
  // The members are initialised before this body runs, so box and journal exist here. Corners and
  // new vertices make 8 + 1 + 3 = 12.
  VertexSimplificationTest() {
    data_.SetJournal(journal_.get());
    DivideEdge(box_, CellAt<VyrEdge>(box_, {5, 0, 30}), 1);
    DivideEdge(box_, CellAt<VyrEdge>(box_, {0, 10, 0}), 3);
    box_->Completed(1);
  }

  std::unique_ptr<VyrTopXSimplif> MakeOperator(VyrShell* shell) {
    return std::unique_ptr<VyrTopXSimplif>(VyrCreateTopXSimplif(factory_, &data_, box_, shell));
  }
  // For runs that succeed, which answer 0. The volume has to stay 10 * 20 * 30 = 6000, and the 12
  // vertices still on the box show that the operator leaves its input alone.
  VyrBody* Run(VyrTopXSimplif& simplifier) {
    EXPECT_EQ(simplifier.Run(), 0);
    VyrBody* const result = Keep(simplifier.GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), 6000, 1e-6);
    EXPECT_EQ(box_->GetNbCells(0), 12);
    return result;
  }

  VyrBody* const box_ = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrRef<VyrKroJournalList> journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
};

TEST_F(VertexSimplificationTest, FindsAllVerticesThatOnlySplitAnEdge) {
  const auto simplifier = MakeOperator(ShellOf(box_));
  simplifier->SetGlobalMode(VyrTopXSimplif::XSGlobalSharp);
  // The count can be read only after a run; before that the question throws.
  EXPECT_THROW(simplifier->GetNbSimplifiedVertex(), VyrTopOpIntError);
  VyrBody* const result = Run(*simplifier);
  EXPECT_EQ(simplifier->GetNbSimplifiedVertex(), 4);
  EXPECT_EQ(result->GetNbCells(0), 8);
  EXPECT_EQ(result->GetNbCells(1), 12);
  // Follows the pieces of the two divided edges to their successors. The limits pick them by their
  // centres: the other edges of the top have y at 10 or 20 there, the other ones of the floor have
  // x at 5 or 10. All pieces of an edge must lead to the same one in the result.
  for (VyrEdge* const edge : CellsOf<VyrEdge>(box_)) {
    VyrListPtrVyrGeometry lasts;
    journal_->FindLasts(edge, lasts);
    VyrMathBox extent;
    edge->GetBoundingBox(extent);
    const VyrMathPoint middle = extent.GetCenter();
    // These lists count from 1. An edge without successors stands for itself.
    const VyrGeometry* const now = lasts.Size() ? lasts[1] : edge;
    const bool isOnTop = middle.GetZ() > 29 && middle.GetY() < 1, isOnFloor = middle.GetZ() < 1 && middle.GetX() < 1;
    if (!isOnTop && !isOnFloor) continue;
    EXPECT_EQ(now, CellAt<VyrEdge>(result, isOnTop ? VyrMathPoint(5, 0, 30) : VyrMathPoint(0, 10, 0)));
  }
}

// Corners stay, although they were named. A replayed operator does the same again.
TEST_F(VertexSimplificationTest, TakesNamedVerticesThatQualify) {
  const auto simplifier = MakeOperator(ShellOf(box_));
  // The first vertex splits an edge and goes, the second is a corner and stays: 12 - 1 = 11.
  simplifier->AddVertex(CellAt<VyrVertex>(box_, {5, 0, 30}));
  simplifier->AddVertex(CellAt<VyrVertex>(box_, {0, 0, 30}));
  simplifier->SetDoNotAllowGapReport();
  // The first run takes place inside the callback, after all settings are made; the reloaded
  // operator still has to be run itself.
  const auto replayed =
      ReloadFromRecord<VyrTopXSimplif>(factory_, [&] { EXPECT_EQ(Run(*simplifier)->GetNbCells(0), 11); });
  ASSERT_TRUE(replayed);
  EXPECT_EQ(Run(*replayed)->GetNbCells(0), 11);
  std::ostringstream text;
  VyrKroOutput out(text);
  replayed->Dump(out);
  EXPECT_NE(text.str().find("_GapReporting : FALSE"), std::string::npos) << text.str();
}

// The gap of the edge is reported at its ends, and is no fault there.
TEST_F(VertexSimplificationTest, JoinsEdgesThatHaveAGap) {
  // The sheets are 0.02 apart, within the 0.1 allowed for joining, and their common edge is found
  // halfway, at z = 0.01.
  VyrBody* const fold =
      Keep(MakeMoved(Keep(JoinSheets({Keep(MakeSheet(*factory_, VyrMathO, {20, 0, 0}, {0, 10, 0})),
                                      Keep(MakeSheet(*factory_, {0, 0, 0.02}, {20, 0, 0}, {0, 0, 10}))},
                                     0.1)),
                     VyrMathTransformation()));
  DivideEdge(fold, CellAt<VyrEdge>(fold, {10, 0, 0.01}), 1);
  fold->Completed(1);
  const std::unique_ptr<VyrTopXSimplif> simplifier(VyrCreateTopXSimplif(factory_, &data_, fold, ShellOf(fold)));
  simplifier->AddVertex(CellAt<VyrVertex>(fold, {10, 0, 0.01}));
  EXPECT_EQ(simplifier->Run(), 0);
  const VyrBody* const result = Keep(simplifier->GetResult());
  // Two sheets of four edges share one, 4 + 4 - 1 = 7. With the division left in there would be 8.
  EXPECT_EQ(result->GetNbCells(1), 7);
  // The gap along the edge covers 20 * 0.02 = 0.4, which the tolerance has to allow for.
  EXPECT_NEAR(MeasureArea(result), 400, 0.5);
}

TEST_F(VertexSimplificationTest, AnswersOneWhereNothingCanGo) {
  VyrVertex* const middle = CellAt<VyrVertex>(box_, {5, 0, 30});
  VyrShell* const shell = ShellOf(box_);
  struct Case {
    const char* name;
    VyrShell* shell;
    std::function<void(VyrTopXSimplif&)> give;
  };
  // The vertex given here would qualify, so it is the shell alone that is missing.
  const Case cases[] = {{"no shell", nullptr, [&](auto& simplifier) { simplifier.AddVertex(middle); }},
                        {"a corner", shell,
                         [&](auto& simplifier) {
                           simplifier.AddVertex(CellAt<VyrVertex>(box_, {0, 0, 30}));
                         }},
                        {"all and some", shell,
                         [&](auto& simplifier) {
                           simplifier.AddVertex(middle), simplifier.SetGlobalMode(VyrTopXSimplif::XSGlobalSharp);
                         }},
                        {"smooth edges without their switch", shell, [&](auto& simplifier) {
                           simplifier.AddVertex(middle), simplifier.SetLocalMode(VyrTopXSimplif::XSLocalSmooth);
                         }}};
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    const auto simplifier = MakeOperator(test.shell);
    test.give(*simplifier);
    EXPECT_EQ(simplifier->Run(), 1);
    // A second run must give the same answer as the first.
    EXPECT_EQ(simplifier->Run(), 1);
    EXPECT_FALSE(simplifier->GetResult());
    // After a refused run the count is readable and 0.
    EXPECT_EQ(simplifier->GetNbSimplifiedVertex(), 0);
    VyrListPtrVyrGeometry lasts;
    journal_->FindLasts(middle, lasts);
    EXPECT_EQ(lasts, VyrListPtrVyrGeometry{middle});
  }
}

}  // namespace
