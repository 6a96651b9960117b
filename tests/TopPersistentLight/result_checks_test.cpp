/*
 * Checks that two crossing faces count as a fault only if the operation has brought them together.
 * The fixture builds bodies that share a floor and differ in the wall beside or through it. One
 * test passes them as persistent bodies with a journal of which wall replaced which; the other
 * judges plain bodies, chosen cells and a check that the user stops.
 */
#include "CellsTest.h"
#include "QuillonPersistent.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrKroProgressBar.h"
#include "VyrPersistentCellInfra.h"
#include "VyrTopLightUtil.h"
#include "VyrqmoPersistentContext.h"

namespace {

// A floor that stays, and a wall that an operation has put through it; before it stood beside the floor.
class ResultChecks : public CellsTest {
protected:
  // With floorOf the new body takes over that body's first domain, so both hold the very same
  // floor face; otherwise it gets a floor of its own. The wall is a new sheet, 8 wide and 2 high:
  // from {5, 1, -1} it runs from z = -1 to 1 at x = 5 and crosses the floor, from {20, 1, -1} it
  // stands clear.
  VyrBody* MakeSheets(const VyrMathPoint& corner, VyrFace*& wall, VyrBody* floorOf = nullptr) {
    VyrBody* const body = floorOf ? factory_->CreateBody() : MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0});
    if (floorOf) body->AddDomain(floorOf->GetDomain(1));
    VyrBody* const sheet = Keep(MakeSheet(*factory_, corner, {0, 8, 0}, {0, 0, 2}));
    wall = CellsOf<VyrFace>(sheet)[1];
    body->AddDomain(sheet->GetDomain(1));
    return Keep(body);
  }
};

}  // namespace

TEST_F(ResultChecks, LookAtWhatHasChanged) {
  constexpr int kExhaustive = 1, kCylindersOnly = 2;
  VyrFace *oldWall, *wall, *sameWall, *crossing;
  VyrBody* const before = MakeSheets({20, 1, -1}, oldWall);
  VyrBody* const after = MakeSheets({5, 1, -1}, wall, before);
  // At fault from the start: its successor repeats the crossing, which the third case expects to
  // pass.
  VyrBody* const faulty = MakeSheets({5, 1, -1}, crossing);
  VyrBody* const still = MakeSheets({5, 1, -1}, sameWall, faulty);
  VyrFace* const floor = CellsOf<VyrFace>(before)[1];
  VyrListPtrVyrFace floorOnly{floor};
  const struct {
    const char* name;
    VyrBody *from, *to;
    VyrFace *replaced, *by;  // none without a change
    int mode;
    VyrListPtrVyrFace* onlyFaces;
    bool isSound;
  } cases[] = {
      {"the wall has moved into the floor", before, after, oldWall, wall, kExhaustive, nullptr, false},
      {"nobody says that it has", before, after, nullptr, nullptr, kExhaustive, nullptr, true},
      {"it stands there as before", faulty, still, crossing, sameWall, kExhaustive, nullptr, true},
      {"only the floor counts", before, after, oldWall, wall, kExhaustive, &floorOnly, true},
      {"only cylinders count", before, after, oldWall, wall, kCylindersOnly, nullptr, true},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrPersistentCellInfra infra(*factory_, level_);
    VyrqmoPersistentContext context(factory_, level_, infra);
    VyrKroJournalList journal(level_);
    // Without an entry nothing tells the check of a change, and the same crossing faces pass.
    if (it.replaced) journal.ReportModification({it.replaced}, {it.by});
    VyrPersistentBody* const input = infra.CreatePersistentBody(it.from);
    VyrPersistentBody* const result =
        infra.CreatePersistentBodyFromJournal(it.to, {input}, {1}, &journal, false, false, false);
    VyrListPtrVyrCell invalid, *found = &invalid;
    EXPECT_EQ(VyrTopLightUtil::CheckResultWithAutoCheck(result, input, &journal, context, found, it.mode, it.onlyFaces),
              it.isSound);
    // A crossing lists both of its faces, the floor and the wall.
    EXPECT_EQ(invalid.Size(), it.isSound ? 0 : 2);
    EXPECT_EQ(invalid.Locate(wall) > 0, !it.isSound);
    // Identities tell the same where the journal does not.
    if (it.replaced) {
      EXPECT_EQ(VyrTopLightUtil::CheckResultWithAutoCheck(result, input, context, nullptr, it.mode, it.onlyFaces),
                it.isSound);
    }
  }
}

TEST_F(ResultChecks, OfWholeBodiesAndChosenCells) {
  VyrFace *oldWall, *wall;
  VyrBody* const before = MakeSheets({20, 1, -1}, oldWall);
  VyrBody* const after = MakeSheets({5, 1, -1}, wall, before);
  VyrKroJournalList moved(level_), empty(level_);
  moved.ReportModification({oldWall}, {wall});
  VyrListPtrVyrCell invalid;
  EXPECT_TRUE(VyrTopLightUtil::CallBodyChecker(factory_, level_, before, before, nullptr, nullptr));
  // A journal or an earlier body tells the checker what is new: with moved the wall fails, with
  // the empty journal it passes, and with neither the call throws.
  EXPECT_FALSE(VyrTopLightUtil::CallBodyChecker(factory_, level_, after, nullptr, &moved, nullptr));
  EXPECT_TRUE(VyrTopLightUtil::CallBodyChecker(factory_, level_, after, nullptr, &empty, nullptr));
  EXPECT_FALSE(VyrTopLightUtil::CallBodyChecker(factory_, level_, after, before, nullptr, &invalid));
  EXPECT_EQ(invalid.Size(), 2);
  EXPECT_THROW(VyrTopLightUtil::CallBodyChecker(factory_, level_, after, nullptr, nullptr, nullptr), VyrTopOpInError);
  EXPECT_TRUE(VyrTopLightUtil::CallBodyChecker_DebugMode(factory_, level_, before));
  EXPECT_FALSE(VyrTopLightUtil::CallBodyChecker_DebugMode(factory_, level_, after));

  VyrPersistentCellInfra infra(*factory_, level_);
  VyrqmoPersistentContext context(factory_, level_, infra);
  VyrPersistentBody* const input = infra.CreatePersistentBody(before);
  VyrPersistentBody* const result =
      infra.CreatePersistentBodyFromJournal(after, {input}, {1}, &moved, false, false, false);
  VyrListPtrVyrCell cells{wall}, none;
  // Only the listed cells are checked, so an empty list finds nothing.
  EXPECT_FALSE(VyrTopLightUtil::CheckResultWithAutoCheck(result, input, context, cells, nullptr));
  EXPECT_TRUE(VyrTopLightUtil::CheckResultWithAutoCheck(result, input, context, none, nullptr));

  // A user who stops the check hears nothing bad.
  VyrKroProgressBar bar([](double) { return false; });
  // The callback returns false to ask for a stop. The check then answers true although the wall
  // crosses, so a caller has to ask the context whether it was interrupted.
  context.SetProgressBar(&bar);
  EXPECT_TRUE(VyrTopLightUtil::CheckResultWithAutoCheck(result, input, context, nullptr, 0, nullptr));
  EXPECT_TRUE(context.IsInterruptionRequested());
}
