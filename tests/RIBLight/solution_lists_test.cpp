// Lists of nuplets before a rib takes them: pieces that belong together, and where a rib may begin.
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrTopRibC1Utilities.h"
#include "VyrTopRibDetermineInitNupletList.h"

namespace {

// Straight tracks on one square sheet, or circles on two, are turned into nuplets that
// ComputeNuplets puts into lists_. The tests link, merge, shrink or reorder these lists and then
// compare the vertices along the result. Whatever is still in lists_ at the end is cleaned before
// the base class tears down the rest.
class SolutionLists : public PlaneRibTest {
protected:
  void SetUp() override { SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))}); }
  void TearDown() override {
    lists_.CleanNuplets(0, false);
    PlaneRibTest::TearDown();
  }
  void AddLine(double from, double to) {
    CreateNuplet(new LineGeoNuplet({CreateTrack(1, {from, 5, 0}, {to, 5, 0})}))->ComputeNuplets(1, lists_, nullptr);
  }
  VyrTopRibNuplet& Get(int list, int i) { return *lists_.GetNupletInList(list, i); }
  // One after the other, each at the vertex where the one before ends.
  void ExpectChain(int list, const std::vector<double>& x) {
    ASSERT_EQ(lists_.GetNbNupletsInList(list), static_cast<int>(x.size()) - 1);
    for (int i = 1; i < static_cast<int>(x.size()); ++i) {
      EXPECT_NEAR(Get(list, i).GetEndVertex(-1, 1)->GetMathPoint().GetX(), x[i - 1], 1e-6);
      EXPECT_NEAR(Get(list, i).GetEndVertex(1, 1)->GetMathPoint().GetX(), x[i], 1e-6);
      if (i == 1) continue;
      // The very same vertex object is required, not just one at the same place.
      EXPECT_EQ(Get(list, i).GetEndVertex(-1, 1), Get(list, i - 1).GetEndVertex(1, 1));
    }
  }

  VyrArrayOfNupletsLists lists_;
};

}  // namespace

TEST_F(SolutionLists, JoinPiecesInTheOrderOfTheirCuts) {
  for (const bool fromMiddle : {false, true}) {
    SCOPED_TRACE(fromMiddle);
    // The middle piece comes last, or first with two neighbours.
    const double ends[3][2] = {{1, 3}, {6, 9}, {3, 6}};
    VyrListPtrVyrTopRibNuplet nuplets;
    VyrRawCollVyrLONG32 starts, lasts;
    for (int k = 0; k < 3; ++k) {
      const double(&piece)[2] = ends[fromMiddle ? 2 - k : k];
      AddLine(piece[0], piece[1]);
      nuplets.Append(&Get(k + 1, 1));
      // The ends serve as labels too: a piece whose last equals another's start is its neighbour,
      // so 3 and 6 become the joints in whatever order the pieces come.
      starts.Append(static_cast<int>(piece[0]));
      lasts.Append(static_cast<int>(piece[1]));
    }
    ManageConnexity(starts, lasts, &nuplets);
    MergeC1CutNuplets2(lists_, 1);
    DestroyGeoLinks(lists_);
    int full = 0;
    // Which list receives the chain is left open, so the one that still has nuplets is looked up.
    for (int i = 1; i <= 3; ++i) {
      if (lists_.GetNbNupletsInList(i)) full = i;
    }
    ExpectChain(full, {1, 3, 6, 9});
    lists_.CleanNuplets(0, false);
    // The next pass counts its lists from 1 again.
    lists_.Clean(true, 0);
  }
}

TEST_F(SolutionLists, KeepPiecesApartThatDoNotMeet) {
  AddLine(1, 3);
  AddLine(3.2, 6);
  VyrListPtrVyrTopRibNuplet nuplets{&Get(1, 1), &Get(2, 1)};
  // The shared label 2 makes the pieces neighbours, but their ends are 0.2 apart, so the merge
  // throws. Once the links are destroyed, the same call leaves them alone.
  VyrRawCollVyrLONG32 starts{1, 2}, lasts{2, 3};
  ManageConnexity(starts, lasts, &nuplets);
  EXPECT_THROW(MergeC1CutNuplets2(lists_, 1), QuillonInternalError);
  DestroyGeoLinks(lists_);
  MergeC1CutNuplets2(lists_, 1);
  EXPECT_EQ(lists_.GetNbNupletsInList(1), 1);
}

TEST_F(SolutionLists, GoFromTheirEndWhenTheyAreEmpty) {
  for (const double x : {1., 3., 5., 7.}) AddLine(x, x + 1);
  ASSERT_EQ(lists_.GetNbLists(), 4);
  EXPECT_THROW(lists_.Downsize(1), QuillonInternalError);
  // Lists 2 to 4 still held nuplets when the first Downsize threw. Emptying the lists after the
  // first lets the size drop and leaves the first as it was.
  lists_.CleanNuplets(1, false);
  lists_.Downsize(1);
  EXPECT_EQ(lists_.GetNbLists(), 1);
  ExpectChain(1, {1, 2});
}

// Two circles that begin inside their faces leave them and come back.
TEST_F(SolutionLists, BeginWhereAClosedTrackComesBackIn) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
               Keep(MakeSheet(*factory_, {0, 0, 1}, {10, 0, 0}, {0, 10, 0}))});
  std::vector<VyrGeometry*> circles;
  for (const int support : {1, 2}) {
    auto* const plane = static_cast<VyrPlane*>(GetFace(support)->GetSurface());
    VyrSurParam centre;
    plane->GetParam({10, 5, 0}, centre);
    // Starting half a turn round, each circle begins at x = 7 inside its sheet, leaves over the
    // border at x = 10, and comes back in to end at x = 7.
    circles.push_back(factory_->CreateEdgeCurve({factory_->CreatePCircle(plane, centre, 3, VyrPI, 3 * VyrPI)}));
  }
  CreateNuplet(new LineGeoNuplet(circles))->ComputeNuplets(1, lists_, nullptr);
  VyrRawCollint firsts, lasts;
  VyrTopRibDetermineInitNupletList(1, &lists_, &firsts, &lasts, false);
  EXPECT_EQ(firsts[1], 1);
  // The list now begins where the track comes back in. Nuplets 1 and 2 run inside, from 10 to 7
  // and on to 10; the third is the part outside, with both ends at x = 10.
  EXPECT_EQ(lasts[1], 2);
  ExpectChain(1, {10, 7, 10, 10});
}
