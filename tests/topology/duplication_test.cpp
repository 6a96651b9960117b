/*
 * Copies a body of two adjoining squares and checks which cells become new and which are shared
 * with the original. A test usually marks cells with Touch, runs a VyrSmartBodyDuplicator and then
 * asks GetImage or CountNew for the result, so the marks have to be set before Run. A mark on a
 * cell also reaches the cells that it bounds, while cells out of its reach are used again unless a
 * full duplication is asked for. Other tests fill a body in place, run one duplicator several
 * times, or follow the polyhedral state of cells, domains and bodies.
 */
#include <gtest/gtest.h>

#include "BareCells.h"
#include "FactoryGuard.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrLoop.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrVertex.h"

namespace {

// Two squares side by side, 1 2 5 4 and 2 3 6 5, in one shell.
class DuplicationTest : public testing::Test {
protected:
  DuplicationTest() {
    VyrShell* const shell = body_->CreateShell();
    // The order matters to the tests: left_ becomes cell 1 of the shell and right_ cell 2.
    for (VyrFace* face : {left_, right_}) shell->AddCell(face);
    body_->AddDomain(shell);
  }
  ~DuplicationTest() override { CloseFactoryOfBodies(factory_); }

  // New cells of the copy, by dimension.
  std::vector<int> CountNew(const VyrBody& copy) const {
    std::vector<int> counts;
    for (int dimension = 0; dimension <= 2; ++dimension) {
      VyrListPtrVyrCell cells, own;
      copy.GetAllCells(cells, dimension);
      body_->GetAllCells(own, dimension);
      EXPECT_EQ(own.Size(), cells.Size());
      // Remove tells how many cells of the original were found in the copy, and the rest are new.
      // With six vertices of which five are shared the result is -5 + 6 = 1.
      counts.push_back(cells.Remove(own) * -1 + own.Size());
    }
    return counts;
  }

  // Members are initialised in the order of their declaration, and each one here needs those above
  // it: the body needs the factory, and the faces need the cells.
  VyrGeoFactory* factory_ = VyrCreateKroContainer();
  VyrBody* body_ = factory_->CreateBody();
  BareCells cells_{body_};
  // The two squares have the corners 2 and 5 and the edge between them in common, which makes six
  // vertices and seven edges in all.
  VyrFace* left_ = cells_.Face({1, 2, 5, 4});
  VyrFace* right_ = cells_.Face({2, 3, 6, 5});
};

TEST_F(DuplicationTest, CopiesStayPolyhedralInAnExactBody) {
  body_->MarkPolyhedral();
  body_->Freeze();
  VyrBody* const exact = factory_->CreateBody();
  VyrShell* const own = exact->CreateShell();
  own->AddCell(exact->CreateFace());
  // The exact shell is there first, so the copy made below becomes the second domain.
  exact->AddDomain(own);
  VyrTopData data;
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(exact->CreateSmartDuplicator(body_, &data));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  VyrDomain* const copy = exact->GetDomain(2);
  // A single face is copied as well, without a duplicator. Its loop has to be polyhedral like the
  // face itself.
  VyrFace* const single = left_->SmartDuplicate(exact, body_->GetDomain(1), nullptr, own);
  VyrListPtrVyrCell cells;
  copy->GetAllCells(cells);
  for (const VyrCell* cell : cells) EXPECT_TRUE(cell->IsPolyhedral());
  EXPECT_TRUE(copy->IsPolyhedral() && single->IsPolyhedral() && single->GetDomain(1)->IsPolyhedral());
  EXPECT_FALSE(exact->IsPolyhedral() || own->IsPolyhedral());

  VyrFace* const added = exact->CreateFace();
  // The new face is exact although its shell was polyhedral, so the mark on the body has to reach
  // it there.
  copy->AddCell(added);
  exact->MarkPolyhedral();
  EXPECT_TRUE(added->IsPolyhedral());
}

// Whether the shells stand in the body before they are filled or come later.
TEST_F(DuplicationTest, WhatSharesPolyhedralFacesIsPolyhedral) {
  body_->MarkPolyhedral();
  VyrBody* const parts = factory_->CreateBody();
  VyrShell *const first = parts->CreateShell(), *const second = parts->CreateShell();
  parts->AddDomain(first);
  parts->AddDomain(second);
  // One filled shell is not enough: the body counts as polyhedral only once the second shell has
  // its polyhedral face too.
  first->AddCell(left_);
  EXPECT_FALSE(parts->IsPolyhedral());
  second->AddCell(right_);
  EXPECT_TRUE(parts->IsPolyhedral());
  VyrBody* const shared = factory_->CreateBody();
  shared->AddDomain(second);
  EXPECT_TRUE(shared->IsPolyhedral());
  // One exact face is enough to end the polyhedral state of the shell, and with it that of both
  // bodies in which the shell stands.
  second->AddCell(factory_->CreateBody()->CreateFace());
  EXPECT_FALSE(second->IsPolyhedral() || parts->IsPolyhedral() || shared->IsPolyhedral());
}

TEST_F(DuplicationTest, ExactCellsStayExactInAPolyhedralBody) {
  VyrBody* const receiver = factory_->CreateBody();
  // The mark on the receiver must not pass to the cells that are copied into it.
  receiver->MarkPolyhedral();
  VyrSmartBodyDuplicator duplicator(factory_, nullptr, body_, receiver);
  duplicator.SetFullDuplication(1);
  duplicator.Run();
  VyrListPtrVyrCell cells;
  receiver->GetAllCells(cells);
  for (const VyrCell* cell : cells) EXPECT_FALSE(cell->IsPolyhedral());
}

TEST_F(DuplicationTest, ABodyThatIsAddedAgainIsCopiedOnce) {
  VyrBody* const copy = factory_->CreateBody();
  VyrSmartBodyDuplicator duplicator(factory_, nullptr, body_, copy);
  duplicator.Run();
  // The mark comes after the first run, in which left_ was shared. The second run has to bring the
  // copy up to date and not add a second shell to it.
  left_->Touch();
  duplicator.SetFullDuplication(1);
  duplicator.AddInitialBody(body_);
  duplicator.Run();
  EXPECT_EQ(copy->GetNbDomains(), 1);
  EXPECT_TRUE(duplicator.GetImage(left_)->IsIn(copy));
}

TEST_F(DuplicationTest, TouchedCellsAndWhatTheyBoundAreCopied) {
  // The numbers in copied are new vertices, edges and faces, in the order in which CountNew
  // returns them.
  struct Case {
    const char* what;
    VyrTopology* touched;
    bool full, keepUntouched;
    std::vector<int> copied;
  };
  // A mark goes up and not down. Corner 1 ends the edges 1 2 and 4 1 and lies on the left square,
  // hence one vertex, two edges and one face; a marked face leaves its edges shared. A marked loop
  // has its face copied, while a marked shell has no cell copied.
  const Case cases[] = {
      {"nothing", nullptr, false, false, {0, 0, 0}},
      {"face", left_, false, false, {0, 0, 1}},
      {"common edge", cells_.Edge(2, 5), false, false, {0, 1, 2}},
      {"corner", cells_.Vertex(1), false, false, {1, 2, 1}},
      {"shell", body_->GetDomain(1), false, false, {0, 0, 0}},
      {"loop", left_->GetDomain(1), false, false, {0, 0, 1}},
      {"all", nullptr, true, false, {6, 7, 2}},
      {"all, optimised", left_, true, true, {0, 0, 1}},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.what);
    const VyrKroRunScope run;
    VyrBody* const copy = factory_->CreateBody();
    VyrKroJournalList journal;
    VyrTopData data(nullptr, &journal);
    // The body is given, so the mark counts for body_. All cases use the same cells, and each run
    // has to clear the marks, as checked below, or they would show up in the next case.
    if (it.touched) it.touched->Touch(body_);
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body_, &data));
    duplicator->SetFullDuplication(it.full);
    duplicator->SetOptimizedInCaseOfNoTouch(it.keepUntouched);
    duplicator->Run();
    EXPECT_EQ(it.copied, CountNew(*copy));

    VyrDomain* const shell = copy->GetDomain(1);
    // The shell is a new one even where all its cells are shared, since the copy must not stand in
    // the original's domain.
    EXPECT_NE(body_->GetDomain(1), shell);
    EXPECT_EQ(shell, duplicator->GetImage(body_->GetDomain(1)));
    VyrListPtrVyrCell before, after;
    body_->GetAllCells(before);
    copy->GetAllCells(after);
    ASSERT_EQ(before.Size(), after.Size());
    int reported = 0;
    for (int i = 1; i <= before.Size(); ++i) {
      // Both bodies are expected to list their cells in the same order, so equal places belong
      // together. A shared cell is its own image.
      EXPECT_EQ(after[i], duplicator->GetImage(before[i]));
      VyrListPtrVyrGeometry lasts;
      journal.FindLasts(before[i], lasts);
      EXPECT_EQ(VyrListPtrVyrGeometry{after[i]}, lasts);
      // Only cells that were replaced count. The corner case has 1 + 2 + 1 = 4 of them, and the
      // journal must hold as many reports.
      reported += before[i] != after[i];
      EXPECT_EQ(0, before[i]->IsTouched());
    }
    VyrListPtrVyrKroJournal reports;
    EXPECT_EQ(reported, journal.SearchReportsAbout(VyrCell::kTypeId, reports));
    // A vertex that no run has seen has no image, even though the copy's own body made it.
    VyrCell* const stranger = copy->CreateVertex();
    EXPECT_EQ(nullptr, duplicator->GetImage(stranger));
    factory_->Remove(stranger);
  }
}

TEST_F(DuplicationTest, TouchedCellsAreReplacedInPlace) {
  VyrShell *const second = body_->CreateShell(), *const elsewhere = body_->CreateShell();
  // The same face stands in two shells of the body, here turned over. Both have to get the same
  // copy, each with its own sense.
  second->AddCell(left_, -1);
  body_->AddDomain(second);
  elsewhere->AddCell(left_);
  factory_->CreateBody()->AddDomain(elsewhere);  // so the face must not be changed
  const VyrKroRunScope run;
  // Both faces are marked, but only body_ uses the right one, so that one can stay while the left
  // one is replaced.
  right_->Touch();
  left_->Touch();
  // Source and receiver are the same body, so the shells stay and only their cells change.
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(body_->CreateSmartDuplicator(body_, nullptr));
  // The mark is handed on to the copy, which is why the copy counts as touched at the end.
  duplicator->TransferTouch(1);
  duplicator->Run();
  ASSERT_EQ(2, body_->GetNbDomains());
  short orientation = 0;
  VyrCell* const copy = body_->GetDomain(1)->GetCell(1);
  EXPECT_NE(left_, copy);
  EXPECT_EQ(right_, body_->GetDomain(1)->GetCell(2));
  EXPECT_EQ(second, body_->GetDomain(2));
  EXPECT_EQ(copy, second->GetCell(1, &orientation));
  EXPECT_EQ(-1, orientation);
  EXPECT_EQ(left_, elsewhere->GetCell(1));
  EXPECT_EQ(1, copy->IsTouched(body_));
}

TEST_F(DuplicationTest, CellsInsideAFaceCanBeLeftOut) {
  VyrLoop* const inside = body_->CreateLoop(2);
  VyrEdge* const edge = cells_.Edge(7, 8);
  inside->AddCell(edge);
  left_->AddDomain(inside, 2);
  VyrBody* const copy = factory_->CreateBody();
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body_, nullptr));
  duplicator->SetFullDuplication(1);
  duplicator->SetNoDuplicationOfLyingCells(1);
  duplicator->Run();
  // Eight vertices and eight edges are in the body now. The edge 7 8 and its two ends stay shared,
  // which leaves six and seven new ones.
  EXPECT_EQ((std::vector{6, 7, 2}), CountNew(*copy));
  EXPECT_EQ(edge, duplicator->GetImage(edge));
  EXPECT_TRUE(copy->Owns(edge));
}

TEST_F(DuplicationTest, AVertexInsideAFaceIsCopiedWithIt) {
  VyrDomain* const inside = body_->CreateDomain(0, 2);
  inside->AddCell(cells_.Vertex(7));
  left_->AddDomain(inside);
  left_->SetGeometryOrientation(-1);
  // The mark goes from the vertex straight to the face that holds it, with no edge in between: one
  // new vertex, no new edge, one new face.
  cells_.Vertex(7)->Touch();
  VyrBody* const copy = factory_->CreateBody();
  VyrSmartBodyDuplicator duplicator(factory_, nullptr, body_, copy);
  duplicator.Run();
  EXPECT_EQ((std::vector{1, 0, 1}), CountNew(*copy));
  EXPECT_EQ(-1, duplicator.GetImage(left_)->GetGeometryOrientation());
}

TEST_F(DuplicationTest, AMarkWaitsForTheBodyInWhichItCounts) {
  VyrBody* const other = factory_->CreateBody();
  other->AddDomain(body_->GetDomain(1));
  // The mark is meant for body_ alone, although the other body holds the same shell. Neither the
  // run over the other body nor freezing it may use the mark up.
  left_->Touch(body_);
  VyrBody *const first = factory_->CreateBody(), *const second = factory_->CreateBody();
  VyrSmartBodyDuplicator(factory_, nullptr, other, first).Run();
  other->Freeze();
  VyrSmartBodyDuplicator(factory_, nullptr, body_, second).Run();
  EXPECT_EQ((std::vector{0, 0, 0}), CountNew(*first));
  EXPECT_EQ((std::vector{0, 0, 1}), CountNew(*second));
  EXPECT_EQ(0, left_->IsTouched());
}

// A third square, in a body of its own, has the edge 3 6 in common with them.
TEST_F(DuplicationTest, OriginalsThatShareCellsShareTheirCopies) {
  // The vertices 3 and 6 and the edge between them are shared, so the three squares have 6 + 2 = 8
  // vertices.
  VyrBody* const other = factory_->CreateBody();
  VyrShell* const shell = other->CreateShell();
  shell->AddCell(cells_.Face({3, 7, 8, 6}));
  other->AddDomain(shell);
  const std::pair<VyrBody*, bool> cases[] = {{body_, false}, {other, false}, {body_, true}};
  for (const auto& [markedIn, oneByOne] : cases) {
    VyrKroJournalList journal;
    VyrTopData data(nullptr, &journal);
    cells_.Vertex(3)->Touch(markedIn);
    VyrBody* const copy = factory_->CreateBody();
    VyrSmartBodyDuplicator duplicator(factory_, &data, body_, copy);
    // In the last case the first body is copied alone, and the second run has to use the copies
    // that the first one made.
    if (oneByOne) duplicator.Run();
    duplicator.AddInitialBody(other);
    duplicator.Run();
    EXPECT_EQ(2, copy->GetNbDomains());
    // A second copy of vertex 3 would make nine.
    EXPECT_EQ(8, copy->GetNbCells(0));
    EXPECT_FALSE(copy->Owns(cells_.Vertex(3)));
    VyrListPtrVyrKroJournal reports;
    // Vertex 3 itself, the edges 2 3, 3 6 and 3 7 that end there, and the two squares that meet
    // there. None may be reported twice.
    EXPECT_EQ(1 + 3 + 2, journal.SearchReportsAbout(VyrCell::kTypeId, reports));
  }
}

TEST_F(DuplicationTest, WhatAFormerRunSharedIsCopiedForAnotherBodyWithTheSameShell) {
  VyrBody *const other = factory_->CreateBody(), *const receiver = factory_->CreateBody();
  other->AddDomain(body_->GetDomain(1));
  VyrSmartBodyDuplicator duplicator(factory_, nullptr, body_, receiver);
  duplicator.Run();
  // After the first run left_ is its own image. The mark for the other body has to overrule that,
  // though both bodies have the same shell.
  left_->Touch(other);
  duplicator.AddInitialBody(other);
  duplicator.Run();
  EXPECT_NE(duplicator.GetImage(left_), left_);
  EXPECT_TRUE(duplicator.GetImage(left_)->IsIn(receiver));
}

TEST_F(DuplicationTest, ABodyIsFilledInPlaceAgainAndAgain) {
  // With the shell in a second body as well, its cells cannot simply be changed where they are.
  factory_->CreateBody()->AddDomain(body_->GetDomain(1));
  VyrSmartBodyDuplicator duplicator(factory_, nullptr, body_, body_);
  // Each of these vertices is still the original when its turn comes, since a mark copies nothing
  // below it. By the third round, vertex 5 bounds faces that are themselves copies from the first
  // two.
  for (const int vertex : {1, 3, 5}) {
    cells_.Vertex(vertex)->Touch(body_);
    duplicator.AddInitialBody(body_);
    duplicator.Run();
    EXPECT_NE(duplicator.GetImage(cells_.Vertex(vertex)), cells_.Vertex(vertex));
    EXPECT_TRUE(duplicator.GetImage(cells_.Vertex(vertex))->IsIn(body_));
    // Still six, so the new vertex has taken the place of the old one and not joined it.
    EXPECT_EQ(body_->GetNbCells(0), 6);
  }
}

TEST_F(DuplicationTest, CellsOfAnotherFactoryHaveNoImage) {
  VyrSmartBodyDuplicator duplicator(factory_, nullptr, body_, factory_->CreateBody());
  duplicator.Run();
  VyrGeoFactory* const elsewhere = VyrCreateKroContainer();
  VyrFace* const foreign = BareCells(elsewhere->CreateBody()).Face({1, 2, 5, 4});
  // Cells made in the same order get the same tags in both factories, so a lookup by tag alone
  // would take the foreign face for left_.
  ASSERT_EQ(left_->GetTag(), foreign->GetTag());
  EXPECT_EQ(nullptr, duplicator.GetImage(foreign));
  VyrCloseKroContainer(elsewhere);
}

TEST_F(DuplicationTest, OriginalsOutliveTheCopyAndTheCopyTheOriginals) {
  VyrBody* const copy = factory_->CreateBody();
  cells_.Edge(2, 5)->Touch();
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body_, nullptr));
  duplicator->Run();
  // What only the original used goes with it, such as the left square, which was copied. Vertex 2
  // is shared with the copy and has to stay.
  factory_->Remove(body_);
  int vertices, edges, faces, volumes;
  copy->CountCells(vertices, edges, faces, volumes);
  EXPECT_EQ((std::vector{6, 7, 2}), (std::vector{vertices, edges, faces}));
  EXPECT_TRUE(left_->IsDeleted());
  EXPECT_FALSE(cells_.Vertex(2)->IsDeleted());
  factory_->Remove(copy);
  // With both bodies gone, the first element asked for is null: no shared cell may be left in the
  // factory.
  EXPECT_EQ(nullptr, factory_->Next(nullptr));
}

}  // namespace
