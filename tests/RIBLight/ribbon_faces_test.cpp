// Faces of ribbon results: the one that is always chosen, and those that go.
#include "RibbonFaces.h"

#include <algorithm>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrShell.h"
#include "VyrTopologicalOperator.h"

namespace {
// Choosing and removing faces of ribbon results is tried on small shells. The removal tests give a
// chain of edges and a side: RemoveBadFaces takes away the faces that lie on that side of the
// chain, or on both sides for 0, and the tests then count what the shell still holds. Optional
// arguments widen the removal or report on it, such as the journal, the opened borders and the
// flag for a shell in which all faces are bad.
class RibbonFaces : public CellsTest {};
}  // namespace

TEST_F(RibbonFaces, AreChosenInWhateverOrderTheyCome) {
  const struct {
    const char* name;
    VyrBody* body;
  } cases[] = {{"squares", Keep(MakeGridShell(*factory_, 3))},
               {"a box", Keep(MakeBox(*factory_, {0, 0, 0}, 10, 8, 6))},
               {"a bend", Keep(MakeBend(*factory_))}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    VyrListPtrVyrFace faces = CellsOf<VyrFace>(one.body);
    // One face is left out, so the choice has to work on a part of the body too.
    faces.RemovePosition(1);
    VyrFace* first = nullptr;
    StabilizeFacePropagation(level_, one.body, faces, first);
    ASSERT_TRUE(first);
    std::rotate(faces.begin(), faces.begin() + 1, faces.end());
    std::reverse(faces.begin(), faces.end());
    VyrFace* second = nullptr;
    StabilizeFacePropagation(level_, one.body, faces, second);
    EXPECT_EQ(first, second);
  }
}

TEST_F(RibbonFaces, OnTheWrongSideOfAChainGo) {
  for (const short orientation : {short(1), short(-1), short(0)}) {
    SCOPED_TRACE(orientation);
    VyrBody* const body = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}}));
    VyrShell* const shell = ShellOf(body);
    VyrFace* const left = CellAt<VyrFace>(shell, {5, 4, 0});
    VyrFace* const middle = CellAt<VyrFace>(shell, {15, 4, 0});
    VyrEdge* const between = CellAt<VyrEdge>(shell, {10, 4, 0});
    VyrListPtrVyrEdge chain{between}, opened;
    VyrListPtrVyrEdge* chains[] = {&chain};
    VyrRawCollint codes;
    VyrListPtrVyrFace gone, expected;
    for (VyrFace* const face : {left, middle}) {
      // A side of 0 condemns both faces at the edge, 1 or -1 only the one in which the edge has
      // that side.
      if (!orientation || between->GetSideInFace(face) == orientation) expected.Append(face);
    }
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    // Neither 0 nor 1, so the check below proves that the call wrote the flag.
    unsigned char allBad = 2;
    const VyrListPtrVyrFace before = CellsOf<VyrFace>(shell);
    RemoveBadFaces(body, level_, shell, chains, &orientation, 1, journal.get(), nullptr, nullptr, nullptr, false,
                   &allBad, nullptr, nullptr, &opened, &codes);
    EXPECT_EQ(allBad, 0);
    const VyrListPtrVyrFace after = CellsOf<VyrFace>(shell);
    EXPECT_EQ(after.Size(), 3 - expected.Size());
    for (VyrFace* const face : before) {
      VyrListPtrVyrGeometry lasts;
      // A removed face has no last descendants in the journal, while a kept one still has some.
      journal->FindLasts(face, lasts);
      EXPECT_EQ(lasts.Size() == 0, expected.Locate(face) != 0) << "only what went is reported";
      EXPECT_EQ(after.Locate(face) == 0, expected.Locate(face) != 0);
    }
    // The edges that a neighbour needs stay.
    EXPECT_EQ(CellsOf<VyrEdge>(shell).Size(), !orientation ? 4 : expected[1] == left ? 7 : 8);
  }
}

TEST_F(RibbonFaces, LeaveTheBordersThatTheyOpen) {
  VyrBody* const body = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrEdge* const border = CellAt<VyrEdge>(body, {0, 4, 0});
  VyrListPtrVyrEdge chain{border}, opened;
  VyrListPtrVyrEdge* chains[] = {&chain};
  const short orientation = border->GetSideInFace(CellAt<VyrFace>(body, {5, 4, 0}));
  VyrRawCollint codes;
  RemoveBadFaces(body, level_, ShellOf(body), chains, &orientation, 1, nullptr, nullptr, nullptr, nullptr, false,
                 nullptr, nullptr, nullptr, &opened, &codes);
  // The end of the strip loses its only face. The edge is handed back in opened and stays alive,
  // so the test removes it itself.
  EXPECT_EQ(opened, chain);
  ASSERT_FALSE(border->IsDeleted());
  factory_->Remove(border);
}

TEST_F(RibbonFaces, StayWholeInOtherShells) {
  VyrBody* const body = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrShell *const shell = ShellOf(body), *const other = body->CreateShell();
  VyrFace* const left = CellAt<VyrFace>(shell, {5, 4, 0});
  // The left face now belongs to two shells. Its removal from the first must leave it and its four
  // edges whole in the second.
  other->AddCell(left, 1);
  body->AddDomain(other, 3);
  VyrListPtrVyrShell others{other};
  VyrListPtrVyrEdge chain{CellAt<VyrEdge>(shell, {10, 4, 0})};
  VyrListPtrVyrEdge* chains[] = {&chain};
  const short orientation = chain[1]->GetSideInFace(left);
  RemoveBadFaces(body, level_, shell, chains, &orientation, 1, nullptr, nullptr, nullptr, nullptr, false, nullptr,
                 &others);
  EXPECT_EQ(CellsOf<VyrFace>(shell).Size(), 1);
  EXPECT_EQ(CellsOf<VyrEdge>(other).Size(), 4);
}

// Two of three faces hang together.
TEST_F(RibbonFaces, TakeAlongWhatTheyReach) {
  VyrBody* const body = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrFace* const apart = CellsOf<VyrFace>(Keep(MakeSheet(*factory_, {30, 0, 0}, {10, 0, 0}, {0, 8, 0})))[1];
  VyrShell* const shell = ShellOf(body);
  shell->AddCell(apart);
  VyrListPtrVyrEdge chain{CellAt<VyrEdge>(shell, {10, 4, 0})};
  VyrListPtrVyrEdge* chains[] = {&chain};
  const short orientation = 1;
  // Passing this operator widens the removal to what hangs together with a bad face. Either side
  // of the edge would do as orientation, since the neighbour goes too and only the separate sheet
  // remains.
  VyrTopologicalOperator disconnected(factory_, &data_, body);
  RemoveBadFaces(body, level_, shell, chains, &orientation, 1, nullptr, nullptr, &disconnected, nullptr, false);
  EXPECT_EQ(CellsOf<VyrFace>(shell), VyrListPtrVyrFace{apart});
}

TEST_F(RibbonFaces, StayWhenNoneWouldBeLeft) {
  VyrBody* const body = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrListPtrVyrEdge chain{CellAt<VyrEdge>(body, {10, 4, 0})};
  VyrListPtrVyrEdge* chains[] = {&chain};
  const short orientation = 0;
  unsigned char allBad = 0;
  // Both faces are bad and nothing would be left, so the call sets the flag and keeps the shell as
  // it was.
  RemoveBadFaces(body, level_, ShellOf(body), chains, &orientation, 1, nullptr, nullptr, nullptr, nullptr, false,
                 &allBad);
  EXPECT_EQ(allBad, 1);
  EXPECT_EQ(CellsOf<VyrFace>(body).Size(), 2);
}
