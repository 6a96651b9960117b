// What ribbon operators tell: journals that account for every edge, and errors that name the trouble.
#include "CellsTest.h"
#include "DraftErrors.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrLightJournalChecker.h"

namespace {

// Journals are judged by a checker, and errors by what they show. The checker compares input and
// output with what the journal says about edges; it answers through IsValid, or throws an error
// from which GetShown pulls the bodies in question. It is given the journal as a bare pointer, so
// each test that uses one holds the journal in a variable declared before the checker.
class RibbonReports : public CellsTest {
protected:
  VyrRef<VyrKroJournalList> MakeJournal() { return VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_)); }
  std::unique_ptr<VyrLightJournalChecker> MakeChecker(VyrListPtrVyrBody inputs, VyrBody* output,
                                                      VyrKroJournalList* journal) {
    auto checker = std::make_unique<VyrLightJournalChecker>(factory_, level_, VyrLightJournalChecker::OneBody);
    checker->SetInputBodies(inputs);
    checker->SetOutputBody(output);
    checker->SetJournal(journal);
    return checker;
  }
  // The bodies that the error shows; they leave the factory.
  VyrListPtrVyrBody GetShown(const VyrError& error) {
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrBody located, others;
    // An error without a diagnosis gives an empty list, as the bare error in the last test shows.
    if (diagnoses.Size()) diagnoses[1]->GetLocation(located, others);
    return located;
  }
};

}  // namespace

TEST_F(RibbonReports, AccountForEveryEdgeOfAWire) {
  VyrBody* const before = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}}));
  VyrBody* const after = Keep(MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}, {4, 0, 0}}));
  const VyrListPtrVyrEdge old = CellsOf<VyrEdge>(before), pieces = CellsOf<VyrEdge>(after);
  const auto journal = MakeJournal();
  const auto checker = MakeChecker({before}, after, journal.get());
  EXPECT_FALSE(checker->IsValid());
  journal->ReportModification({old[1]}, {pieces[1]});
  // The journal is handed over again after each report, before the next verdict is asked for.
  checker->SetJournal(journal.get());
  EXPECT_FALSE(checker->IsValid()) << "the second piece comes from nowhere";
  // No parent is given, so the piece counts as new. That completes the account: one edge modified,
  // one created.
  journal->ReportCreation({}, pieces[2]);
  checker->SetJournal(journal.get());
  EXPECT_TRUE(checker->IsValid());
  EXPECT_FALSE(MakeChecker({before, after}, after, journal.get())->IsValid()) << "more than one input";
  EXPECT_THROW(checker->SetOutputBody(after), VyrTopOpIntError);
}

TEST_F(RibbonReports, ShowFreeBordersThatAreLost) {
  VyrBody* const before = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrBody* const after = Keep(factory_->CreateBody());
  const auto journal = MakeJournal();
  const auto checker = MakeChecker({before}, after, journal.get());
  VyrListPtrVyrBody shown;
  try {
    checker->IsValid();
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInDraftRelimitationOnSheet_ERR_6189");
    shown = GetShown(error);
  }
  // If nothing was thrown, shown is still empty and the test stops here. The two faces have 7
  // edges, of which the one between them is not free, so 6 must be shown.
  ASSERT_EQ(shown.Size(), 1);
  EXPECT_EQ(CellsOf<VyrEdge>(Keep(shown[1])).Size(), 6);
}

TEST_F(RibbonReports, AccountForTheBorderOfASewing) {
  VyrBody* const sheet = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrBody* const output = Keep(factory_->CreateBody());
  const auto journal = MakeJournal();
  VyrLightJournalChecker checker(factory_, level_, VyrLightJournalChecker::Sewing);
  checker.SetOutputBody(output);
  checker.SetJournal(journal.get());
  checker.SetSkinShell(ShellOf(sheet));
  checker.SetRlimShell(ShellOf(sheet));
  EXPECT_THROW(checker.IsValid(), VyrTopOpIntError) << "the expected edges come first";
  checker.ComputeExpectedInCells();
  EXPECT_FALSE(checker.IsValid());
  VyrListPtrVyrGeometry border;
  for (VyrEdge* const edge : CellsOf<VyrEdge>(sheet)) {
    // An edge that bounds just one face is free. Reporting these six is enough; the edge between
    // the two faces is not asked for.
    if (edge->GetNbBoundedCells(sheet) == 1) border.Append(edge);
  }
  journal->ReportDeletion(border);
  checker.SetJournal(journal.get());
  EXPECT_TRUE(checker.IsValid());
}

TEST_F(RibbonReports, LeaveTheNeutralShellOfASolidInItsPlace) {
  VyrBody *const before = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)), *const after = Keep(MakeBox(
                                                                               *factory_, {0, 0, 0}, 10, 10, 10));
  const auto journal = MakeJournal();
  const auto checker = MakeChecker({before}, after, journal.get());
  checker->SetNtrlShell(ShellOf(after));
  // The verdict does not matter here, only that the call leaves the output with its one domain.
  checker->IsValid();
  EXPECT_EQ(after->GetNbDomains(), 1);
}

TEST_F(RibbonReports, ErrorsOfDraftsNameTheTrouble) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6));
  const std::unique_ptr<VyrError> located(VyrDraftDefineError(6165, box));
  ASSERT_TRUE(located);
  EXPECT_STREQ(located->GetMsgId(), "TopOpInMultiLimitingIntersection_ERR_6165");
  EXPECT_EQ(GetShown(*located), VyrListPtrVyrBody{box});
  // The update returns an error of its own, so both owners can delete theirs.
  const std::unique_ptr<VyrError> updated(VyrDraftUpdateError(located.get(), box));
  ASSERT_TRUE(updated);
  EXPECT_STREQ(updated->GetMsgId(), located->GetMsgId());
  const std::unique_ptr<VyrError> bare(VyrDraftDefineError(6156, nullptr));
  EXPECT_TRUE(bare && !GetShown(*bare).Size());
  // Null means that there is no error to raise: number 6160 gives none, and neither does an update
  // of the bare error.
  EXPECT_FALSE(VyrDraftDefineError(6160, box));
  EXPECT_FALSE(VyrDraftUpdateError(bare.get(), box));

  VyrListPtrVyrFace faces = CellsOf<VyrFace>(box), none;
  VyrListPtrVyrFace twice{faces[1], nullptr, faces[2], faces[1]};
  const std::unique_ptr<VyrError> onFaces(VyrDraftDefineError(6154, factory_, nullptr, twice, none));
  // Of four entries the null is skipped and the repeated face counts once, which leaves two
  // bodies.
  const VyrListPtrVyrBody shown = GetShown(*onFaces);
  EXPECT_EQ(shown.Size(), 2);
  for (VyrBody* const body : shown) Keep(body);

  QuillonInternalError internal(QuillonFault::BadState);
  const std::unique_ptr<VyrError> told(VyrRedefineError(&internal, 23, "TopOpIntRibbonInternalError"));
  EXPECT_EQ(told->GetIdentifier(), 23);
  EXPECT_STREQ(told->GetMsgId(), "TopOpIntRibbonInternalError");
  // Unlike the internal error, which was replaced by a new one, this error comes back as the same
  // pointer and must not get a second owner.
  EXPECT_EQ(VyrRedefineError(located.get(), 23, "TopOpIntRibbonInternalError"), located.get());
}
