// Nuplets computed from their solution: where their tracks are cut, and how each piece lies on its supports.
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrErrors.h"

namespace {

class ComputedNuplets : public PlaneRibTest {
protected:
  // A floor and a wall that follow the y-axis over parts of it, and a line on each, 2 away from it.
  void SetFloorAndWall(double floorStart, double floorEnd, double wallStart, double wallEnd) {
    SetSupports({Keep(MakeSheet(*factory_, {0, floorStart, 0}, {5, 0, 0}, {0, floorEnd - floorStart, 0})),
                 Keep(MakeSheet(*factory_, {0, wallStart, 0}, {0, wallEnd - wallStart, 0}, {0, 0, 5}))});
  }
  LineGeoNuplet* CreateLines(double start, double end) {
    return new LineGeoNuplet({CreateTrack(1, {2, start, 0}, {2, end, 0}), CreateTrack(2, {0, start, 2}, {0, end, 2})});
  }
  static double GetY(VyrTopRibNuplet& nuplet, int side, int support) {
    return nuplet.GetEndVertex(side, support)->GetMathPoint().GetY();
  }
};

}  // namespace

TEST_F(ComputedNuplets, AreCutWhereAnySupportEnds) {
  SetFloorAndWall(0, 8, 2, 12);
  const auto nuplet = CreateNuplet(CreateLines(-4, 16));
  VyrArrayOfNupletsLists lists;
  nuplet->ComputeNuplets(1, lists, nullptr);
  ASSERT_EQ(lists.GetNbLists(), 1);
  const struct {
    double start, end;
    int onFloor, onWall;
  } expected[] = {{-4, 0, 2, 2}, {0, 2, 1, 2}, {2, 8, 1, 1}, {8, 12, 2, 1}, {12, 16, 2, 2}};
  ASSERT_EQ(lists.GetNbNupletsInList(1), 5);
  for (int k = 1; k <= 5; ++k) {
    SCOPED_TRACE(k);
    VyrTopRibNuplet& piece = *lists.GetNupletInList(1, k);
    for (const int support : {1, 2}) {
      EXPECT_NEAR(GetY(piece, -1, support), expected[k - 1].start, 1e-6);
      EXPECT_NEAR(GetY(piece, 1, support), expected[k - 1].end, 1e-6);
    }
    EXPECT_EQ(piece.GetSolTypeOnSupport(1), expected[k - 1].onFloor);
    EXPECT_EQ(piece.GetSolTypeOnSupport(2), expected[k - 1].onWall);
  }
  lists.CleanNuplets(0, true);
}

TEST_F(ComputedNuplets, EvaluateOnTheirSupports) {
  SetFloorAndWall(0, 8, 0, 8);
  const auto nuplet = CreateNuplet(CreateLines(1, 7));
  nuplet->GetGeoNuplet()->SetCommonTrackOrientation(1);
  ASSERT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
  EXPECT_NEAR(GetY(*nuplet, -1, 1), 1, 1e-6);
  EXPECT_NEAR(GetY(*nuplet, 1, 2), 7, 1e-6);
}
