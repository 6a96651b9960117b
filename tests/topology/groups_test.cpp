/*
 * Checks how faces are gathered into groups that hang together by common edges, and how the faces
 * of a group get senses that agree. Faces are built from numbered corners, and two faces with a
 * pair of neighbouring corners in common meet in one edge. Groups count from 0, while faces and
 * senses count from 1. Orient takes a list with some senses given and completes it in place.
 */
#include <gtest/gtest.h>

#include "BareCells.h"
#include "FactoryGuard.h"
#include "TestBodies.h"
#include "VyrCellGroups.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrLoop.h"
#include "VyrShell.h"

namespace {

class Groups : public testing::Test {
protected:
  Groups() : factory_(VyrCreateKroContainer()), body_(factory_->CreateBody()), cells_(body_) {
    // Face adds to the first domain, so the shell has to exist before any face is made.
    body_->AddDomain(body_->CreateShell());
  }
  ~Groups() override { CloseFactoryOfBodies(factory_); }

  VyrFace* Face(const std::vector<int>& corners) {
    VyrFace* const face = cells_.Face(corners);
    body_->GetDomain(1)->AddCell(face);
    return face;
  }

  VyrGeoFactory* factory_;
  VyrBody* body_;
  BareCells cells_;
};

}  // namespace

TEST_F(Groups, FacesOfTwoBoxesGetSensesThatFitAndObeyTheGivenOnes) {
  // Each face of a box as it comes, some of them turned over; 10 to 17 is a second box.
  VyrListPtrVyrCell faces;
  for (const int first : {0, 10}) {
    for (std::vector<int> corners : std::vector<std::vector<int>>{
             {0, 1, 2, 3}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {3, 2, 6, 7}, {3, 0, 4, 7}}) {
      for (int& corner : corners) corner += first;
      faces.Append(Face(corners));
    }
  }
  const VyrCellGroups groups(faces);
  ASSERT_EQ(groups.Size(), 2);
  // Twelve faces get only eight entries, so Orient must lengthen the list. The 2 cannot stay: face
  // 3 shares the edge 0-1 with face 1, which ends with 1, and the check below needs products of
  // equal size.
  VyrRawCollint senses{0, 0, 2, 0, 0, 0, 0, -1};
  for (const int group : {0, 1}) groups.Orient(group, senses);
  EXPECT_EQ(senses[1], 1);
  EXPECT_EQ(senses[8], -1);
  for (int i = 1; i <= 12; ++i) {
    for (int j = i + 1; j <= 12; ++j) {
      VyrCellGroups::WalkBorder(faces[i], [&](VyrCell* a, short sideA) {
        VyrCellGroups::WalkBorder(faces[j], [&](VyrCell* b, short sideB) {
          if (a != b) return;
          // Two faces fit when, each turned by its sense, they run along their common edge in
          // opposite directions.
          EXPECT_EQ(senses[i] * sideA, -senses[j] * sideB) << i << " and " << j;
        });
      });
    }
  }
}

TEST_F(Groups, StripWithOneTwistCannotBeOriented) {
  // Each common edge is named in the same direction by both its faces, so neighbours need opposite
  // senses. Going round gives 1, -1, 1, and the third face then clashes with the first.
  const VyrCellGroups groups({Face({0, 1, 2, 3}), Face({2, 3, 4, 5}), Face({4, 5, 0, 1})});
  VyrRawCollint senses;
  EXPECT_THROW(groups.Orient(0, senses), VyrTopOpInError);
}

TEST_F(Groups, WallBetweenTwoRoomsTiesThemAndABarrierParts) {
  const VyrListPtrVyrCell faces{Face({0, 1, 2}), Face({0, 1, 3}), Face({0, 1, 4})};
  const VyrCellGroups joined(faces);
  ASSERT_EQ(joined.Size(), 1);
  VyrRawCollint senses{-1};
  joined.Orient(0, senses);
  EXPECT_EQ(senses[2], 1);
  EXPECT_EQ(senses[3], 1);
  VyrCell* const wall = cells_.Edge(0, 1);
  EXPECT_EQ(VyrCellGroups(faces, VyrListPtrVyrCell{wall}).Size(), 3);
}

TEST_F(Groups, FacesOfAFrozenShellHangTogetherAsTheModelSays) {
  constexpr int kSide = 24, kGap = 10;
  VyrBody* const grid = MakeGridShell(*factory_, kSide);
  const auto& shell = static_cast<const VyrShell&>(*grid->GetDomain(1));
  VyrListPtrVyrCell faces;
  VyrRawCollint senses, someSenses;
  for (int i = 1; i <= shell.GetNbCells(); ++i) {
    // This leaves out cells 241 to 264, which parts the grid into 240 faces before the gap and 312
    // after it.
    if ((i - 1) / kSide == kGap) continue;
    short sense = 1;
    faces.Append(shell.GetCell(i, &sense));
    senses.Append(sense);
    // Every seventh cell has its sense left open, and Orient has to find the one the shell gives.
    someSenses.Append(i % 7 ? sense : 0);
  }
  // A new face bridges the gap.
  VyrListPtrVyrCell bridged(faces);
  VyrFace* const bridge = grid->CreateFace();
  bridge->AddDomain(grid->CreateLoop(1));
  for (const int row : {kGap - 1, kGap + 1}) {
    VyrListPtrVyrCell edges;
    shell.GetCell(kSide * kGap + 1)->GetCommonCells(shell.GetCell(kSide * row + 1), edges, 1);
    ASSERT_EQ(edges.Size(), 1);
    bridge->GetDomain(1)->AddCell(edges[1], row < kGap ? 1 : -1);
  }
  bridged.Append(bridge);

  const auto check = [&] {
    const VyrCellGroups groups(faces);
    ASSERT_EQ(groups.Size(), 2);
    EXPECT_EQ(groups[0].size(), kSide * kGap);
    EXPECT_EQ(groups.FindGroup(faces[faces.Size()]), 1);
    EXPECT_EQ(groups.FindGroup(shell.GetCell(kSide * kGap + 1)), -1);
    VyrRawCollint found(someSenses);
    for (const int group : {0, 1}) groups.Orient(group, found);
    EXPECT_EQ(found, senses);
    EXPECT_EQ(VyrCellGroups(bridged).Size(), 1);
    VyrListPtrVyrCell barriers;
    bridge->GetAllCells(barriers, 1);
    // With the edges of the bridge as barriers, the two parts and the bridge itself are three
    // groups.
    EXPECT_EQ(VyrCellGroups(bridged, barriers).Size(), 3);
  };
  check();
  grid->Freeze();
  VyrFaceTree::Get(shell);
  // The same answers are expected again now that the shell is frozen and has its face tree.
  check();
  factory_->Remove(bridge);
}
