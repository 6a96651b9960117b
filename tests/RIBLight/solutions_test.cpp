// What nuplets share: their geometric solutions, the lists in which they are handed around, and their connexions.
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrErrors.h"
#include "VyrIntRibGeoNuplet.h"
#include "VyrTopRibNupletConnexion.h"

namespace {

// Checks what nuplets share and who lets go of it when. Geometric solutions hold one track curve
// per support, here a floor and a wall that meet along the y axis, and are linked to their
// neighbours in a chain. Nuplets are handed around as raw pointers in arrays of lists, so a test
// has to clean each nuplet through exactly one array. Connexions sum up the status and the gap of
// their supports and have to follow when a support is set or removed.
class Solutions : public PlaneRibTest {
protected:
  Solutions() {
    SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 8, 0})),
                 Keep(MakeSheet(*factory_, {0, 0, 0}, {0, 8, 0}, {0, 0, 5}))});
  }
};

}  // namespace

TEST_F(Solutions, FindPlacesThatTwoTracksShare) {
  VyrEdgeCurve* const onFloor = Keep(CreateTrack(1, {2, 1, 0}, {2, 7, 0}));
  VyrEdgeCurve* const onWall = Keep(CreateTrack(2, {0, 1, 2}, {0, 7, 2}));
  LineGeoNuplet solution({onFloor, onWall});
  std::vector<VyrCrvParam> params;
  // Both tracks have an entry at 1 (entries 0 and 1) and at 4 (entries 5 and 6). Entry 2 belongs
  // to no track, and entry 4 is alone at 3, so neither starts a run.
  const std::vector<int> tracks{0, 1, -1, 0, 0, 1, 0};
  const double places[] = {1, 1, 1, 1, 3, 4, 4};
  VyrListPtrVyrVertex vertices;
  for (std::size_t k = 0; k < tracks.size(); ++k) {
    params.emplace_back(places[k], tracks[k] == 1 ? onWall : onFloor);
    vertices.Append(nullptr);
  }
  const auto runs = solution.AnalyzeParams(body_, level_, params, vertices, tracks);
  // The fourth entry is on the track of the first, with which it is still compared.
  ASSERT_EQ(runs.size(), 2u);
  EXPECT_EQ(runs[0].first, 0);
  EXPECT_EQ(runs[0].last, 1);
  EXPECT_EQ(runs[1].first, 5);
  EXPECT_EQ(runs[1].last, 6);
  // The middle is given on the wall, the track of entry 5, with which this run begins.
  EXPECT_TRUE(runs[1].middle.IsOnCurve(onWall));
  EXPECT_NEAR(runs[1].middle.GetParam(), 4, 1e-9);
  EXPECT_TRUE(solution.AnalyzeParams(body_, level_, params, vertices, std::vector<int>(7, 0)).empty());
}

TEST_F(Solutions, LeaveTheirChainWhenTheyGo) {
  LineGeoNuplet first({}), last({});
  int side = 0;
  {
    // Destroyed before both neighbours, whose links to it must be gone by then or they would
    // dangle.
    LineGeoNuplet middle({});
    first.SetEndLink(&middle, 0);
    middle.SetStartLink(&first, 2);
    middle.SetEndLink(&last, 1);  // end to end
    last.SetEndLink(&middle, 3);
    // A link to itself is ignored: the start link to the first solution stays.
    middle.SetStartLink(&middle, 0);
    EXPECT_EQ(middle.GetStartLink(side), &first);
    // A copy takes no place in the chain of its source.
    const LineGeoNuplet copy(middle);
    EXPECT_EQ(const_cast<LineGeoNuplet&>(copy).GetEndLink(side), nullptr);
  }
  EXPECT_EQ(first.GetEndLink(side), nullptr);
  EXPECT_EQ(last.GetEndLink(side), nullptr);
}

TEST_F(Solutions, OfIntersectionsKnowTheSenseOfEdges) {
  VyrEdgeCurve* const curve = CreateTrack(1, {2, 1, 0}, {2, 7, 0});
  VyrEdge* const along = body_->CreateEdge(curve, 1);
  VyrEdge* const against = body_->CreateEdge(curve, -1);
  VyrEdge* const elsewhere = body_->CreateEdge(CreateTrack(1, {3, 1, 0}, {3, 7, 0}));
  VyrIntRibGeoNuplet solution;
  EXPECT_THROW(solution.IsContaining(curve), VyrTopOpIntError);
  solution.SetTrack(1, curve);
  for (const short common : {1, -1, 2}) {
    SCOPED_TRACE(common);
    solution.SetCommonTrackOrientation(common);
    // With 1 or -1 the sense of an edge is compared with that of the common track. With 2 both
    // edges on the curve count as 1, and an edge on another curve gives 0 in each case.
    EXPECT_EQ(solution.GetRelativeOrientation(along), common == -1 ? -1 : 1);
    EXPECT_EQ(solution.GetRelativeOrientation(against), common == 1 ? -1 : 1);
    EXPECT_EQ(solution.GetRelativeOrientation(elsewhere), 0);
  }
  EXPECT_EQ(solution.GetEndParam(0, -1), nullptr);
  solution.SetEndParam(1, curve->GetLimits().GetHigh());
  solution.SetTangentDesignInfo(2);
  // The copy has an end parameter of its own. It keeps 6, the length of the track from y = 1 to y
  // = 7, when the source is moved to the low end.
  const VyrIntRibGeoNuplet copy(&solution);
  solution.SetEndParam(1, curve->GetLimits().GetLow());
  EXPECT_NEAR(const_cast<VyrIntRibGeoNuplet&>(copy).GetEndParam(1, 1)->GetParam(), 6, 1e-9);
  EXPECT_EQ(copy.GetTangentDesignInfo(), 2);
  // The side has to be -1 or 1; an end that is merely unset gives null instead, as above.
  EXPECT_THROW(solution.GetEndParam(0, 0), QuillonInternalError);
  for (VyrEdge* const edge : {along, against, elsewhere}) factory_->Remove(edge);
}

TEST_F(Solutions, AreHandedAroundInLists) {
  VyrArrayOfNupletsLists lists, chosen;
  // The number of lists is fixed once. A second size is refused, and so is a fourth list further
  // down.
  lists.AppendSize(3);
  EXPECT_THROW(lists.AppendSize(1), QuillonInternalError);
  VyrTopRibNuplet* nuplets[3];
  for (VyrTopRibNuplet*& nuplet : nuplets) {
    nuplet = CreateNuplet(nullptr).release();
    lists.AddNextList();
    lists.GetLastList().Append(nuplet);
  }
  EXPECT_THROW(lists.AddNextList(), QuillonInternalError);
  EXPECT_THROW(lists.GetList(4), QuillonInternalError);
  chosen.AppendSize(1);
  // Moves list 2 into list 1 of the other array. The last argument empties the source, so that the
  // nuplet is not held, and later cleaned, twice.
  chosen.AppendNupletsLists(lists, 2, 1, true);
  EXPECT_EQ(chosen.GetNupletInList(1, 1), nuplets[1]);
  EXPECT_EQ(lists.GetNbNupletsInList(2), 0);
  // The copy has its own lists but points to the same nuplets, so emptying its lists must leave
  // these alone.
  VyrArrayOfNupletsLists copy(lists);
  copy.GetList(1).RemoveAll();
  EXPECT_EQ(lists.GetNupletInList(1, 1), nuplets[0]);
  // List 3 is spared, and the array keeps its three lists.
  lists.CleanNuplets(3, false);
  EXPECT_EQ(lists.GetNbLists(), 3);
  EXPECT_EQ(lists.GetNupletInList(3, 1), nuplets[2]);
  EXPECT_THROW(lists.Clean(true, 0), QuillonInternalError);
  chosen.CleanNuplets(0, true);
  lists.CleanNuplets(0, true);
  EXPECT_TRUE(lists.IsEmpty());
}

TEST(Connexions, AreSummedUpOverTheirSupports) {
  const auto create = [](int status, double gap) {
    auto* const connexion = new VyrTopRibSuppConnexion;
    connexion->SetStatus(0, status);
    connexion->SetGap(0, gap);
    return connexion;
  };
  VyrTopRibNupletConnexion both(3);
  both.SetSupp(0, create(6, 0.5));
  both.SetSupp(1, create(2, 0.1));
  // Statuses 6 and 2 give 7, and the larger gap counts. A single support with status 0 brings the
  // whole down to 0.
  EXPECT_EQ(both.GetStatus(0), 7);
  EXPECT_EQ(both.GetGap(0), 0.5);
  EXPECT_TRUE(both.HasDefGeo());
  both.SetSupp(2, create(0, 0));
  EXPECT_EQ(both.GetStatus(0), 0);
  both.RemoveSupp(2);
  both.RemoveSupp(0);
  // With supports 0 and 2 removed, only support 1 is left to count: its status 2 gives 3, its gap
  // 0.1.
  both.Completed();
  EXPECT_EQ(both.GetStatus(0), 3);
  EXPECT_EQ(both.GetGap(0), 0.1);
  both.GetSupp(1)->SetHealingNeeded(true);
  // The connexion has three supports, counted from 0, and must write just three flags. Removed
  // supports get 0, and the fourth entry keeps its 9.
  unsigned char flags[4] = {9, 9, 9, 9};
  EXPECT_TRUE(both.IsHealingNeeded(flags));
  EXPECT_EQ(std::vector<int>(flags, flags + 4), (std::vector<int>{0, 1, 0, 9}));
}
