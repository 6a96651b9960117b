/*
 * Follows faces and edges by their persistent identity through operators that remove, split, cut
 * or trim bodies. Each plain body is first given a persistent one; an operator is then run through
 * the infrastructure, which returns a persistent body for the result. Afterwards the tests ask
 * which cells still stand for an identity, and have a journal written between an early body and a
 * late one. That journal is separate from the one the operators report to.
 */
#include "CellsTest.h"
#include "QuillonCuts.h"
#include "TestBodies.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrPersistentCellInfra.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrqmoPersistentContext.h"

namespace {

class PersistentBodiesTest : public CellsTest {
protected:
  // The infrastructure runs the operator, so callers must not run it before. An answer of 0 has to
  // come with a result and 1 without one; a null result is passed on, and callers stop the test on
  // it.
  VyrPersistentBody* Run(VyrTopOperator& op, const VyrListPtrVyrPersistentBody& inputs) {
    VyrPersistentBody* result = nullptr;
    const int answer = infra_.RunTopOperator(&op, inputs, result, context_, nullptr, false, false, false, false);
    EXPECT_EQ(answer, result ? 0 : 1);
    return result;
  }
  VyrListPtrVyrPersistentFace FacesOf(VyrPersistentBody* body) {
    VyrListPtrVyrPersistentFace identities;
    infra_.GetListOfPersistentFacesInContainer(CellsOf<VyrFace>(infra_.GetBodyFromPersistentBody(body)), identities,
                                               body);
    return identities;
  }
  // Gives 0 when the identity has no face left in the body, and more than 1 when its face has been
  // cut into pieces that are all still there.
  int CountFaces(VyrPersistentBody* body, VyrPersistentFace* identity) {
    VyrListPtrVyrFace faces;
    infra_.GetPersistentFaceRepresentation(body, identity, faces);
    return faces.Size();
  }

  // Must stay ahead of context_, which is constructed from it: members are initialised in the
  // order of their declaration.
  VyrPersistentCellInfra infra_{*factory_, level_};
  VyrqmoPersistentContext context_{factory_, level_, infra_};
};

}  // namespace

TEST_F(PersistentBodiesTest, FacesKeepTheirIdentityFromBodyToBody) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrPersistentBody* const first = infra_.CreatePersistentBody(box);
  const VyrListPtrVyrPersistentFace identities = FacesOf(first);
  ASSERT_EQ(identities.Size(), 6);
  VyrFace* const lid = CellAt<VyrFace>(box, {5, 5, 10});
  VyrListPtrVyrPersistentFace ofLid;
  infra_.GetListOfPersistentFacesInContainer({lid}, ofLid, first);

  VyrKroJournalList journal(level_);
  VyrTopData data(level_, &journal);
  const VyrListPtrVyrCell removed{lid};
  VyrRemoveFacesInShell removal(factory_, &data, box, &removed);
  VyrPersistentBody* const open = Run(removal, {first});
  ASSERT_TRUE(open);
  Keep(infra_.GetBodyFromPersistentBody(open));
  // The sheet stands at x = 5 and reaches from -1 to 11 both ways, past the box on each side, so
  // it cuts the box right through.
  VyrBody* const wall = Keep(MakeSheet(*factory_, {5, -1, -1}, {0, 12, 0}, {0, 0, 12}));
  const std::unique_ptr<VyrTopOperator> split(
      VyrCreateTopSplit(factory_, &data, infra_.GetBodyFromPersistentBody(open), 1, wall, nullptr));
  VyrPersistentBody* const half = Run(*split, {open, infra_.CreatePersistentBody(wall)});
  ASSERT_TRUE(half);
  Keep(infra_.GetBodyFromPersistentBody(half));

  int standing = 0;
  for (VyrPersistentFace* const identity : identities) {
    // The comparison gives the expected count: 1 for the five faces that stay and 0 for the lid.
    EXPECT_EQ(CountFaces(open, identity), identity != ofLid[1]);
    standing += CountFaces(half, identity);
  }
  // Of the five faces the split takes away the one at x = 0 or at x = 10. The bottom and the two
  // walls it cuts go on with one piece each, and with the remaining end that makes four.
  EXPECT_EQ(standing, 4);
  EXPECT_EQ(CellsOf<VyrFace>(infra_.GetBodyFromPersistentBody(half)).Size(), 4);

  // From the first body to the last one two faces are gone, and none is new.
  VyrKroJournalList written(level_);
  // Just the first body is named as input, so the open one in between does not appear and both
  // steps are told as one change.
  VyrListPtrVyrPersistentBody inputs{first};
  infra_.FillKroJournal(half, &written, &inputs, nullptr, false);
  int gone = 0, made = 0;
  for (VyrKroJournal* entry = nullptr; (entry = written.Next(entry));) {
    VyrListPtrVyrGeometry firsts, lasts;
    entry->GetItem()->GetFirstObjs(firsts);
    entry->GetItem()->GetLastObjs(lasts);
    if (entry->GetType() == VyrKroJournal::Deletion) gone += firsts[1]->IsATypeOf(VyrFace::kTypeId);
    if (entry->GetType() == VyrKroJournal::Creation) made += lasts[1]->IsATypeOf(VyrFace::kTypeId);
  }
  EXPECT_EQ(gone, 2);
  EXPECT_EQ(made, 0);
}

// Both pieces of a cut face stand for it. When one goes, the other has not changed.
TEST_F(PersistentBodiesTest, APieceThatGoesIsNotTakenForItsNeighbour) {
  VyrPersistentBody* const sheet =
      infra_.CreatePersistentBody(Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})));
  VyrPersistentBody* const line = infra_.CreatePersistentBody(Keep(MakePolyline(*factory_, {{5, 0, 0}, {5, 10, 0}})));
  VyrKroJournalList journal(level_);
  VyrTopData data(level_, &journal);
  const std::unique_ptr<VyrTopOperator> cut(VyrCreateTopDisconnect(
      factory_, &data, infra_.GetBodyFromPersistentBody(sheet), infra_.GetBodyFromPersistentBody(line), nullptr));
  VyrPersistentBody* const parted = Run(*cut, {sheet, line});
  ASSERT_TRUE(parted);
  const VyrListPtrVyrFace pieces = CellsOf<VyrFace>(Keep(infra_.GetBodyFromPersistentBody(parted)));
  ASSERT_EQ(pieces.Size(), 2);
  // The new body keeps the first piece alone. Since both pieces share one identity, that identity
  // is still present in it, and the loss of the second piece has to be told by the face itself.
  VyrPersistentBody* const rest = infra_.CreateExtractPersistentBody(parted, {pieces[1]}, nullptr, false);
  Keep(infra_.GetBodyFromPersistentBody(rest));

  VyrKroJournalList written(level_);
  VyrListPtrVyrPersistentBody inputs{parted};
  infra_.FillKroJournal(rest, &written, &inputs, nullptr, false);
  VyrListPtrVyrKroJournal reports;
  EXPECT_EQ(written.SearchReportsAbout(pieces[1], reports), 0);
  ASSERT_EQ(written.SearchReportsAbout(pieces[2], reports), 1);
  EXPECT_EQ(reports[reports.Size()]->GetType(), VyrKroJournal::Deletion);
}

// The rim of a rod that stands out of a box: one half is whole, of the other one a piece is left, and both are one
// edge. It keeps the name of the whole half, and knows the other one as well.
TEST_F(PersistentBodiesTest, AnEdgeKnowsBothThatHaveGrownTogether) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 50, 40)));
  // The rod starts at x = 30 inside the box, with its axis 10 away from the wall y = 0. At a
  // radius of 20 it stands 10 out of that wall, which cuts off part of its rim; the opposite point
  // (30, 30, 20) remains.
  VyrBody* const rod =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({30, 10, 20}, {1, 0, 0}), 20, 30)));
  VyrListPtrVyrPersistentBody inputs{infra_.CreatePersistentBody(box), infra_.CreatePersistentBody(rod)};
  VyrKroJournalList journal(level_), names(level_);
  VyrTopData data(level_, &journal);
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, &data, box, rod, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  // Set before the run: the checks below count on what is left of the two halves being a single
  // edge.
  trim->SetSimplifyMode(1);
  VyrPersistentBody* const common = Run(*trim, inputs);
  ASSERT_TRUE(common);
  VyrEdge* const rim = CellAt<VyrEdge>(Keep(infra_.GetBodyFromPersistentBody(common)), {30, 30, 20});
  VyrListPtrVyrPersistentCell ofRod;
  inputs[2]->GetAllCells(ofRod, 1);
  // One identity of the rod may answer with the rim, though two edges went into it. The second is
  // found through the journal, as another origin of the same edge.
  EXPECT_EQ(
      std::ranges::count_if(
          ofRod, [&](VyrPersistentCell* identity) { return identity->GetCellRepresentation(nullptr, common) == rim; }),
      1);
  infra_.FillKroJournal(common, &names, &inputs, nullptr, false);
  VyrListPtrVyrGeometry origins;
  names.FindFirsts(rim, origins, 1);
  EXPECT_EQ(origins.Size(), 2);
}
