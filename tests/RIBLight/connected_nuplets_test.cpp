// Nuplets that become neighbours share their end vertices.
#include "SmallRib.h"
#include "VyrErrors.h"
#include "VyrPlane.h"
#include "VyrTopRibConnectNuplet.h"

namespace {

// Two nuplets on neighbouring faces, each computed by itself.
class ConnectedNuplets : public SectionRibTest {
protected:
  void SetUp() override {
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}})),
             Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    // Each pass fills one rib with the section of one face: the start at x = 5 lies on the face
    // from 0 to 10, that at 15 on the face from 10 to 20.
    for (const double x : {5., 15.}) {
      StartAt({x, 4, 0});
      rib_->RemoveUnusedNuplets(0, true, true);
      // The move leaves rib_ null, so a fresh rib with the same macro tool must take its place
      // before the next pass works on it.
      ribs_.push_back(std::move(rib_));
      rib_ = std::make_unique<VyrTopRib>();
      rib_->SetMacroTool(macroTool_.get());
    }
    // End 1 of the first rib must be the one at x = 10. If it lies at x = 0 the tracks run towards
    // smaller x, and the rib that started at 15 comes first.
    if (ribs_[0]->GetEndVertex(1, 1)->GetMathPoint().GetX() < 5) std::swap(ribs_[0], ribs_[1]);
  }
  void Connect() {
    int first = 1, second = 1;
    VyrTopRibConnectNuplet(ribs_[0]->GetNupletList(), 1, first, ribs_[1]->GetNupletList(), -1, second, nullptr);
  }

  std::vector<std::unique_ptr<VyrTopRib>> ribs_;  // the second goes on from the first
};

}  // namespace

TEST_F(ConnectedNuplets, KeepTheVertexOfALockedSolution) {
  VyrVertex *const end = ribs_[0]->GetEndVertex(1, 1), *const start = ribs_[1]->GetEndVertex(-1, 1);
  ASSERT_NE(end, start);
  // Only the second rib is locked, so its start vertex has to survive and the first rib has to
  // give up its end.
  ribs_[1]->GetNuplet(1)->LockSol();
  Connect();
  EXPECT_EQ(ribs_[0]->GetEndVertex(1, 1), start);
  EXPECT_EQ(ribs_[1]->GetEndVertex(-1, 1), start);
  EXPECT_LT(start->GetMathPoint().DistanceTo({10, 4, 0}), 1e-6);
  // Now both are locked, but they already share the vertex. Locked before the first Connect, they
  // would make it throw, as in CannotBothBeLocked.
  ribs_[0]->GetNuplet(1)->LockSol();
  EXPECT_NO_THROW(Connect()) << "nothing is left to merge";
}

TEST_F(ConnectedNuplets, CannotBothBeLocked) {
  for (const auto& rib : ribs_) rib->GetNuplet(1)->LockSol();
  EXPECT_THROW(Connect(), QuillonInternalError);
}

class RibTrackEdges : public SectionRibTest {
protected:
  // The section of three faces, the second one very narrow.
  void SetUp() override {
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10.01, 0, 0}, {20, 0, 0}})),
             Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    StartAt({5, 4, 0});
    // Which end leads towards x = 10 depends on the direction of the track, so the rib grows at
    // both. The narrow face gets nuplet 2 either way.
    Grow(1), Grow(-1);
    rib_->RemoveUnusedNuplets(0, true, true);
    ASSERT_EQ(rib_->GetSize(), 3);
  }
};

TEST_F(RibTrackEdges, CollapseIntoAVertex) {
  VyrVertex* const kept = rib_->ReplaceEdgeByVertex(1, 2, 1, false);
  ASSERT_TRUE(kept);
  EXPECT_EQ(rib_->GetNuplet(2)->GetTrack(1), kept);
  EXPECT_EQ(rib_->GetNuplet(1)->GetEndVertex(1, 1), kept);
  EXPECT_EQ(rib_->GetNuplet(3)->GetEndVertex(-1, 1), kept);
  // The track of 0.01 no longer counts and its neighbours are not stretched to fill the gap: 20 -
  // 0.01 = 19.99.
  EXPECT_NEAR(GetLength(), 19.99, 1e-6);
}

TEST_F(RibTrackEdges, NoLongerCutTheShell) {
  const auto countCarriers = [this] {
    VyrListPtrVyrCell carriers;
    for (VyrTopRibNuplet* const nuplet : rib_->GetNupletList()) {
      nuplet->GetTrack(1)->GetLyingOnCells(nullptr, carriers);
      for (const int side : {-1, 1}) nuplet->GetEndVertex(side, 1)->GetLyingOnCells(nullptr, carriers);
    }
    return carriers.Size();
  };
  // Three nuplets with a track and two ends each make nine cells to ask, and each should lie on at
  // least one cell of the shell.
  EXPECT_GE(countCarriers(), 9);
  rib_->UnsetCutting(1, true, true, true, false, true);
  EXPECT_EQ(countCarriers(), 0);
}
