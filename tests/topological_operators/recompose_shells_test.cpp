/*
 * Checks how the faces of a body are gathered into new shells, and whether a journal accounts for
 * the cells of a result. Faces can be named so that the shells they belong to are kept or removed,
 * and single cells can be named as well. The settings stay with the operator, so several tests run
 * it, add a setting and run it again. The last test uses two sheets and a journal filled by hand.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrError.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrRecomposeShells.h"
#include "VyrTopCompatible.h"
#include "VyrTopJuxCompliantJournalChecker.h"

namespace {

class RecomposeShells : public CellsTest {
protected:
  // Two volumes on both sides of a wall at x = 4.
  VyrBody* MakePartedBox() {
    VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
    VyrBody* const wall = Keep(MakeSheet(*factory_, {4, 0, 0}, {0, 10, 0}, {0, 0, 10}));
    const std::unique_ptr<VyrTopCompatible> compatible(VyrCreateCompatibleFull(factory_, &data_, wall, box));
    compatible->Run();
    return Keep(compatible->GetResult());
  }
  // Returns null when nothing is left, which is a valid outcome and not an error. Any other result
  // is handed to Keep and searched for faults, so each run of the same operator gives a body of
  // its own.
  VyrBody* Run(VyrRecomposeShells& recompose) {
    recompose.Run();
    VyrBody* const result = recompose.GetResult();
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    return result;
  }
};

}  // namespace

TEST_F(RecomposeShells, AShellStaysWithTheFacesThatNameIt) {
  VyrBody* const solid = MakePartedBox();
  VyrListPtrVyrFace left{CellAt<VyrFace>(solid, {0, 5, 5})}, right{CellAt<VyrFace>(solid, {10, 5, 5})};
  VyrListPtrVyrCell wall{CellAt<VyrFace>(solid, {4, 5, 5})};
  VyrShell *first = nullptr, *second = nullptr;

  const std::unique_ptr<VyrRecomposeShells> one(VyrCreateRecomposeShells(factory_, &data_, solid));
  one->SetShellsToKeep(left);
  VyrBody* const kept = Run(*one);
  ASSERT_TRUE(kept);
  EXPECT_EQ(CellsOf<VyrFace>(kept).Size(), 6);
  // The part left of the wall measures 4 by 10 by 10: two faces of 100 and four of 40 make 360.
  EXPECT_NEAR(MeasureArea(kept), 360, 1e-9);

  // The wall belongs to both, until it is named itself.
  one->SetShellsToRemove(right);
  // The left shell is still to be kept and the right one is now to be removed. Both contain the
  // wall, so its fate is open: the pair is reported, the kept shell first, and Run throws.
  EXPECT_EQ(one->GetConflictingShells(first, second), 1);
  EXPECT_TRUE(left[1]->IsIn(first) && wall[1]->IsIn(first));
  EXPECT_TRUE(right[1]->IsIn(second) && wall[1]->IsIn(second));
  EXPECT_THROW(one->Run(), VyrError);
  one->SetCellsToRemove(wall);
  EXPECT_EQ(one->GetConflictingShells(first, second), 0);
  EXPECT_FALSE(first || second);
  // The wall's 100 is gone from the 360 of the left shell, which stays open on that side.
  EXPECT_NEAR(MeasureArea(Run(*one)), 260, 1e-9);

  const std::unique_ptr<VyrRecomposeShells> none(VyrCreateRecomposeShells(factory_, &data_, solid));
  none->SetShellsToRemove(left);
  none->SetShellsToRemove(right);
  EXPECT_FALSE(Run(*none));
}

TEST_F(RecomposeShells, ConnectedFacesMakeOneShellOfOneSense) {
  const VyrListPtrVyrFace faces = CellsOf<VyrFace>(Keep(MakeGridShell(*factory_, 2)));
  VyrBody* const apart = Keep(factory_->CreateBody());
  for (int i = 1; i <= 4; ++i) {
    VyrShell* const shell = apart->CreateShell();
    // Neighbours start in shells of their own and with alternating senses, so the operator has to
    // join the faces and also bring them to one sense.
    shell->AddCell(faces[i], i % 2 ? 1 : -1);
    apart->AddDomain(shell);
  }
  const std::unique_ptr<VyrRecomposeShells> recompose(VyrCreateRecomposeShells(factory_, &data_, apart));
  VyrBody* const whole = Run(*recompose);
  ASSERT_EQ(whole->GetNbDomains(), 1);
  EXPECT_EQ(whole->GetDomain(1)->GetNbCells(), 4);

  // Two corners are left, which meet in a vertex only.
  VyrListPtrVyrCell corners{CellAt<VyrFace>(apart, {5, 5, 0}), CellAt<VyrFace>(apart, {15, 15, 0})};
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData reporting(level_, journal.get());
  const std::unique_ptr<VyrRecomposeShells> some(VyrCreateRecomposeShells(factory_, &reporting, apart));
  some->SetCellsToKeep(corners);
  EXPECT_EQ(Run(*some)->GetNbDomains(), 2);
  for (VyrFace* const face : faces) {
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(face, lasts);
    // A kept face is followed by one cell in the journal and a dropped one by none.
    EXPECT_EQ(lasts.Size(), corners.Locate(face) ? 1 : 0);
  }
}

TEST_F(RecomposeShells, WhatLiesInsideAClosedShellIsInternal) {
  VyrBody* const all = Keep(factory_->CreateBody());
  // The first box and the sheet lie within the second box, and the last box is away from it. Four
  // shells come out as long as internal ones are allowed, and afterwards two, with areas of 6 *
  // 100 and 6 * 9.
  for (VyrBody* const part : {MakeFreeShells(MakeBox(*factory_, {3, 3, 3}, 2, 2, 2)),
                              MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)),
                              MakeSheet(*factory_, {7, 7, 7}, {1, 0, 0}, {0, 1, 0}),
                              MakeFreeShells(MakeBox(*factory_, {20, 0, 0}, 3, 3, 3))}) {
    all->AddDomain(Keep(part)->GetDomain(1));
  }
  const std::unique_ptr<VyrRecomposeShells> recompose(VyrCreateRecomposeShells(factory_, &data_, all));
  EXPECT_EQ(Run(*recompose)->GetNbDomains(), 4);
  recompose->RemoveInternalShells();
  VyrBody* const outer = Run(*recompose);
  EXPECT_EQ(outer->GetNbDomains(), 2);
  EXPECT_NEAR(MeasureArea(outer), 600 + 54, 1e-9);
}

TEST_F(RecomposeShells, AJournalMustExplainEveryCell) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const other = Keep(MakeSheet(*factory_, {0, 0, 5}, {10, 0, 0}, {0, 10, 0}));
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  // The face is explained by this, but its border is not. Four lines are expected below, one for
  // each edge, so the vertices are not asked for.
  journal->ReportModification({CellsOf<VyrFace>(sheet)[1]}, {CellsOf<VyrFace>(other)[1]});
  std::ostringstream text;
  VyrKroOutput out(text);
  const VyrUnicodeString name = "lift";
  VyrTopJuxCompliantJournalChecker checker(journal.get(), other, &name, &out, &out, 1, 0);
  checker.JuxAddInputBody(sheet, VyrTopCheckJournalInputBody);
  EXPECT_EQ(checker.JuxCheck(), 1);
  // The four edges of its border.
  const std::string lines = text.str();
  EXPECT_EQ(std::count(lines.begin(), lines.end(), '\n'), 4);
  EXPECT_EQ(lines.rfind("lift: cell ", 0), 0u);

  // The checker reads the journal anew at its next check, so reports added after the first one
  // still count.
  for (VyrEdge* const edge : CellsOf<VyrEdge>(other)) journal->ReportCreation({CellsOf<VyrFace>(sheet)[1]}, edge);
  EXPECT_EQ(checker.JuxCheck(), 0);
}
