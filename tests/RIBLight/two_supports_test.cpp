// A rib on two shells at once, whose faces end at different places.
#include "JoinedSheets.h"
#include "SmallRib.h"
#include "TestBodies.h"

namespace {

// One line along x on each shell.
class PairNuplet : public LineNuplet {
public:
  VYR_META_CLASS(PairNuplet, LineNuplet)
  using LineNuplet::LineNuplet;
  // No equations are solved: the nuplet gives itself a line at y = 4 from x = -100 to 100. That is
  // far longer than the shells, so their borders decide where the nuplets end. The support cell
  // has to be a face on a plane.
  void ComputeSolutions(int, VyrListPtrVyrTopRibNuplet&, int& usedInit, int&) override {
    usedInit = -1;
    std::vector<VyrGeometry*> tracks;
    for (int i = 1; i <= GetDimension(); ++i) {
      VyrSurface* const plane = static_cast<VyrFace*>(GetSupp(i)->GetSuppCell())->GetSurface();
      VyrSurParam start, end;
      // The points have z = 0 for the plane at z = 5 as well, where just their place within the
      // plane counts.
      plane->GetParam({-100, 4, 0}, start), plane->GetParam({100, 4, 0}, end);
      tracks.push_back(GetFactory()->CreateEdgeCurve({GetFactory()->CreatePLine(plane, start, end)}));
    }
    SetGeoNuplet(new LineGeoNuplet(tracks));
  }
};

class PairTool : public LineRibTool {
public:
  VYR_META_CLASS(PairTool, LineRibTool)
  using LineRibTool::LineRibTool;
  // One support for each of the two shells.
  VyrTopRibNuplet* CreateEmptyNuplet() override { return new PairNuplet(2); }
};

class PairMacroTool : public LineMacroTool {
public:
  VYR_META_CLASS(PairMacroTool, LineMacroTool)
  using LineMacroTool::LineMacroTool;
  // The arguments are ignored, as the same tool serves any pair of supports.
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override { return GetOnlyTool<PairTool>(); }
};

class TwoSupports : public CellsTest {
protected:
  // A rib with the one solution on the faces nearest to the places.
  void Start(VyrListPtrVyrBody bodies, const VyrMathPoint& first, const VyrMathPoint& second) {
    rib_.reset();  // before the macro tool that it uses
    VyrListPtrVyrDomain shells{ShellOf(bodies[1]), ShellOf(bodies[2])};
    macroTool_ = std::make_unique<PairMacroTool>(level_);
    macroTool_->Set(Keep(factory_->CreateBody()), 2, &bodies, &shells, nullptr, nullptr, nullptr);
    rib_ = std::make_unique<VyrTopRib>();
    rib_->SetMacroTool(macroTool_.get());
    VyrListPtrVyrCell faces[] = {{CellAt<VyrFace>(shells[1], first)}, {CellAt<VyrFace>(shells[2], second)}};
    VyrArrayOfNupletsLists solutions;
    VyrRawCollint starts, lasts;
    rib_->FindInitialNuplet({&faces[0], &faces[1]}, {1, 1}, nullptr, 0, solutions, starts, lasts, 0, VyrTopRib::kCells,
                            nullptr);
    // Leaves Start alone if it fails; the test that called it goes on.
    ASSERT_EQ(solutions.GetNbLists(), 1);
    rib_->SetList(solutions.GetList(1), starts[1], lasts[1], 1);
  }

  // Declared before the rib, so that it is destroyed after it.
  std::unique_ptr<PairMacroTool> macroTool_;
  std::unique_ptr<VyrTopRib> rib_;
};

}  // namespace

TEST_F(TwoSupports, ArePassedOneAfterTheOther) {
  // The borders of both shells in one row: 3 and 8 from the first, 5 from the second, and 12 where
  // the first one ends. A nuplet ends wherever either shell passes a border, which gives four.
  const std::vector<double> ends{0, 3, 5, 8, 12};
  VyrListPtrVyrBody bodies{Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}, {12, 0, 0}})),
                           Keep(MakeStrip(*factory_, {{0, 0, 5}, {5, 0, 5}, {14, 0, 5}}))};
  for (const int direction : {1, -1}) {
    SCOPED_TRACE(direction);
    // Face 3 to 8 of the first shell and face 0 to 5 of the second have x = 3 to 5 in common, so
    // the rib starts in the middle and has to grow both ways.
    Start(bodies, {5, 4, 0}, {2, 4, 5});
    for (const int way : {direction, -direction}) {
      rib_->SetDirection(way, false);
      EXPECT_TRUE(rib_->ContinueRibbon(way, VyrTopRibPropagationNormal));
    }

    // Beyond x = 12 only the second shell goes on.
    int freeSupport = 0;
    // The nuplet beyond x = 12 exists but is not counted in the rib, so its index is one past the
    // end. At the other end both shells stop at x = 0, and nothing is to be completed.
    EXPECT_EQ(rib_->IsToBeCompleted(1, freeSupport), rib_->GetEndOfRib() + 1);
    EXPECT_EQ(freeSupport, 1);
    EXPECT_EQ(rib_->IsToBeCompleted(-1, freeSupport), 0);
    // Removes the nuplet beyond the end, so that the four others are numbered from 1.
    rib_->RemoveUnusedNuplets(0, false, true);
    ASSERT_EQ(rib_->GetSize(), 4);
    for (int i = 1; i <= 4; ++i) {
      for (const int support : {1, 2}) {
        EXPECT_NEAR(rib_->GetNuplet(i)->GetEndVertex(-1, support)->GetMathPoint().GetX(), ends[i - 1], 1e-6);
        EXPECT_NEAR(rib_->GetNuplet(i)->GetEndVertex(1, support)->GetMathPoint().GetX(), ends[i], 1e-6);
        if (i == 1) continue;
        // Neighbours share one vertex on each support, not two at the same place.
        EXPECT_EQ(rib_->GetNuplet(i)->GetEndVertex(-1, support), rib_->GetNuplet(i - 1)->GetEndVertex(1, support));
      }
    }
  }
}

// The first shell ends at x = 12, the second one at 14.
TEST_F(TwoSupports, KnowWhichNupletsLieOnThem) {
  Start({Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}, {12, 0, 0}})),
         Keep(MakeStrip(*factory_, {{0, 0, 5}, {5, 0, 5}, {14, 0, 5}}))},
        {5, 4, 0}, {2, 4, 5});
  for (const int way : {1, -1}) {
    rib_->SetDirection(way, false);
    rib_->ContinueRibbon(way, VyrTopRibPropagationNormal);
  }
  const int start = rib_->GetStartOfRib(), end = rib_->GetEndOfRib();
  ASSERT_EQ(end - start, 3);
  int first = 1, second = 2;
  // The nuplets end at 3, 5, 8 and 12, and one more goes on to 14 on the second shell alone. Hence
  // the last one is a different one for each support.
  EXPECT_EQ(rib_->GetLastIn(1, &first, nullptr, nullptr, nullptr), end);
  EXPECT_EQ(rib_->GetLastIn(1, &second, nullptr, nullptr, nullptr), end + 1);
  EXPECT_EQ(rib_->GetLastIn(-1, &second, nullptr, nullptr, nullptr), start);
  // Excluded indices are passed over, so the answer moves one back.
  VyrRawCollint excluded{end};
  EXPECT_EQ(rib_->GetLastIn(1, &first, &excluded, nullptr, nullptr), end - 1);
  EXPECT_EQ(rib_->GetNextIn(start + 1, first, 1), start + 2);
  EXPECT_TRUE(rib_->IsLastIn(end, 1, 1, &first));
  EXPECT_FALSE(rib_->IsLastIn(end - 1, 1, 1, &first));
  // That nuplet runs from x = 12 to 14: it starts on the border of the first shell and ends beyond
  // it.
  EXPECT_TRUE(rib_->IsVertexIn(end + 1, first, -1));
  EXPECT_FALSE(rib_->IsVertexIn(end + 1, first, 1));
  EXPECT_EQ(rib_->FindFirstNupletOutOnOneOtherRollingSupport(1, start, second), end + 1);

  // Up to x = 5 the second shell has one face.
  EXPECT_EQ(rib_->GetSingleSupportCell(second, start, start + 1),
            rib_->GetNuplet(start)->GetSupp(second)->GetSuppCell());
  // On the first shell these two nuplets lie on different faces, 0 to 3 and 3 to 8, so there is no
  // single cell.
  EXPECT_FALSE(rib_->GetSingleSupportCell(first, start, start + 1));
  int last = 0;
  const VyrTopRibGeoNuplet* const solution = rib_->SameGeometry(start + 1, last, 1);
  EXPECT_EQ(solution, rib_->GetNuplet(last)->ReadGeoNuplet());
  EXPECT_NE(solution, rib_->GetNuplet(last + 1)->ReadGeoNuplet());

  // Without a step or a direction they come to an end too.
  EXPECT_TRUE(rib_->SameGeometry(start, last, 0));
  EXPECT_EQ(last, start);
  EXPECT_EQ(rib_->SameSupport(0, end, first, last, true), rib_->GetNuplet(end)->GetSupp(first));
  EXPECT_EQ(last, end);
  excluded = {start};
  EXPECT_EQ(rib_->GetLastIn(0, &first, &excluded, nullptr, nullptr), start + 1);

  VyrTopRibNuplet& middle = *rib_->GetNuplet(start + 2);
  int support = 0, index = 0;
  EXPECT_TRUE(rib_->LocateNuplet(middle.GetTrack(second), nullptr, support, index, start));
  EXPECT_EQ(index, start + 2);
  EXPECT_EQ(support, second);
  VyrRawCollint onTrack;
  rib_->FindNupletsFromTrack(middle.GetTrack(first), first, onTrack);
  EXPECT_TRUE(onTrack.Locate(start + 2));
  VyrListPtrVyrBody tracks;
  rib_->CreateBodiesWithTracksOnSupport(second, tracks, false);
  ASSERT_EQ(tracks.Size(), 4);
  double length = 0;
  // The bodies are handed to the caller, who has to keep them. The lengths add up to 12, so the
  // piece from 12 to 14 is not among them.
  for (VyrBody* const track : tracks) length += CellsOf<VyrEdge>(Keep(track))[1]->GetLength();
  EXPECT_NEAR(length, 12, 1e-6);

  // With the last piece of the second shell the rib has left the first one there.
  VyrListPtrVyrTopRibNuplet outside;
  rib_->GetAllOutNuplets(outside);
  EXPECT_EQ(outside.Size(), 0);
  // The rib now takes in the nuplet from 12 to 14. The constant end keeps its old value and is
  // still used below.
  rib_->SetEndOfRib(end + 1, 1);
  rib_->GetAllOutNuplets(outside);
  EXPECT_EQ(outside, VyrListPtrVyrTopRibNuplet{rib_->GetNuplet(end + 1)});

  // One solution runs from there through both borders.
  auto* const curve = static_cast<VyrCurve*>(rib_->GetNuplet(end)->GetGeoNuplet()->GetTrack(first - 1));
  VyrCrvParam from, to;
  int sense = 0;
  VyrListPtrVyrCrvParam between;
  // From the start of the nuplet at x = 8 through two more, to the end of the line at x = 100. The
  // borders passed on the way are at 12 and 14.
  rib_->GetParameters(end, end + 2, from, to, sense, &between);
  EXPECT_EQ(sense, 1);
  EXPECT_NEAR(curve->EvalPoint(from).GetX(), 8, 1e-6);
  EXPECT_NEAR(curve->EvalPoint(to).GetX(), 100, 1e-6);
  ASSERT_EQ(between.Size(), 2);
  for (const int i : {1, 2}) {
    // The places in between are allocated for the caller, who deletes them.
    const std::unique_ptr<VyrCrvParam> place(between[i]);
    EXPECT_NEAR(curve->EvalPoint(*place).GetX(), i == 1 ? 12 : 14, 1e-6);
  }
}

// Beside a nuplet that has shrunk to a point on the first shell, the second one tells where the next one begins.
TEST_F(TwoSupports, TellAPlaceThatOneOfThemHasLost) {
  Start({Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}})),
         Keep(MakeStrip(*factory_, {{0, 0, 5}, {5, 0, 5}, {8, 0, 5}}))},
        {5, 4, 0}, {2, 4, 5});
  rib_->SetDirection(1, false);
  ASSERT_TRUE(rib_->ContinueRibbon(1, VyrTopRibPropagationNormal));
  // The first nuplet covers x = 3 to 5. Its track on the first shell shrinks to the vertex at 3,
  // so there the next nuplet seems to begin at 3 as well.
  ASSERT_TRUE(rib_->ReplaceEdgeByVertex(1, rib_->GetStartOfRib(), 1, true));
  const int next = rib_->GetStartOfRib() + 1;
  EXPECT_NEAR(rib_->GetNuplet(next)->GetEndVertex(-1, 1)->GetMathPoint().GetX(), 3, 1e-6);
  VyrCrvParam place;
  int support = 0;
  rib_->GetEndParam(-1, next, place, &support);
  EXPECT_EQ(support, 1);
  auto* const track = static_cast<VyrCurve*>(rib_->GetNuplet(next)->GetGeoNuplet()->GetTrack(0));
  // The answer is a parameter on the first track, yet its place is 5, where the second shell has
  // its border, and not the 3 of the shared vertex.
  EXPECT_NEAR(track->EvalPoint(place).GetX(), 5, 1e-6);
}

// A coarse search ends behind the first border.
TEST_F(TwoSupports, ArePassedOnceByACoarseSearch) {
  // The rib starts with x = 3 to 5. Forwards it passes the border at 5 and gains the nuplet up to
  // 8; backwards it passes 3 and reaches 0. Either way two nuplets are left.
  VyrListPtrVyrBody bodies{Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}, {12, 0, 0}})),
                           Keep(MakeStrip(*factory_, {{0, 0, 5}, {5, 0, 5}, {14, 0, 5}}))};
  for (const int direction : {1, -1}) {
    Start(bodies, {5, 4, 0}, {2, 4, 5});
    rib_->SetDirection(direction, false);
    EXPECT_TRUE(rib_->ContinueRibbon(direction, VyrTopRibPropagationCoarse));
    EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 2);
    EXPECT_NEAR(rib_->GetEndVertex(direction, 1)->GetMathPoint().GetX(), direction == 1 ? 8 : 0, 1e-6);
  }
}

// Beyond the end of the first shell a small rib completes the last nuplet, until that is no longer needed.
TEST_F(TwoSupports, AreCompletedWhereOneIsLeft) {
  // Counts its living objects, so the test can see when a nuplet gives one up.
  class Completion : public VyrTopRib {
  public:
    explicit Completion(int& count) : count_(count) { ++count_; }
    ~Completion() override { --count_; }

  private:
    int& count_;
  };
  Start({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 8, 0})),
         Keep(MakeSheet(*factory_, {0, 0, 5}, {14, 0, 0}, {0, 8, 0}))},
        {5, 4, 0}, {5, 4, 5});
  int freeSupport = 0, alive = 0;
  // No search is needed first: each shell is one face, and the rib already reaches the end of the
  // first one, at x = 10.
  const int index = rib_->IsToBeCompleted(1, freeSupport);
  ASSERT_TRUE(index);
  EXPECT_EQ(freeSupport, 1);
  for (const int round : {1, 2}) {
    auto* const macroTool = new PairMacroTool(level_);
    VyrListPtrVyrBody bodies{macroTool_->GetSupportBody(1), macroTool_->GetSupportBody(2)};
    VyrListPtrVyrDomain shells{macroTool_->GetSupportDomain(1), macroTool_->GetSupportDomain(2)};
    // The small rib works in the same body and on the same shells as the large one.
    macroTool->Set(macroTool_->GetCreationBody(), 2, &bodies, &shells, nullptr, nullptr, nullptr);
    auto* const completion = new Completion(alive);
    completion->SetMacroTool(macroTool);
    rib_->GetNuplet(index)->SetCompletionRibbon(1, completion);
    EXPECT_EQ(alive, 1) << "the second one takes the place of the first";
    // The first call changes the state and says so. The second finds it already set, though the
    // completion is a new one.
    EXPECT_EQ(rib_->SetIsCompleted(1), round == 1);
    EXPECT_EQ(rib_->IsToBeCompleted(1, freeSupport), 0);
  }
  rib_->CleanCompletionRibs();
  EXPECT_EQ(alive, 0);
}

// Each shell has a joint with a gap, and the one begins where the other one ends.
TEST_F(TwoSupports, ArePassedWhereTheirGapsFollowOneAnother) {
  // The first sheet ends at end and the second begins at start. Here the gaps are 5 to 5.02 and
  // 4.98 to 5, both 0.02 wide and below the tolerance of 0.1, and they touch at x = 5.
  const auto join = [&](double end, double start, double z) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, z}, {end, 0, 0}, {0, 8, 0})),
                             Keep(MakeSheet(*factory_, {start, 0, z}, {10 - start, 0, 0}, {0, 8, 0}))};
    return Keep(JoinSheets(sheets, 0.1));
  };
  Start({join(5, 5.02, 0), join(4.98, 5, 5)}, {2, 4, 0}, {2, 4, 5});
  rib_->SetDirection(1, false);
  rib_->ContinueRibbon(1, VyrTopRibPropagationNormal);
  // Reaching x = 10 shows that the rib was not stopped between the two gaps.
  EXPECT_NEAR(rib_->GetEndVertex(1, 1)->GetMathPoint().GetX(), 10, 0.01);
}

// The first track touches the rim of a hole. The second one has no reason to end there.
TEST_F(TwoSupports, HaveTheirTracksCutOnceForTheExport) {
  // The hole has radius 1 around (5, 5), so the line at y = 4 touches it at (5, 4). This divides
  // the rib into two nuplets.
  Start({Keep(MakeHoledSheet(*factory_, 10, 10, 1)), Keep(MakeSheet(*factory_, {0, 0, 5}, {10, 0, 0}, {0, 10, 0}))},
        {1, 4, 0}, {1, 4, 5});
  EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 2);
  EXPECT_TRUE(rib_->SplitTracksForExport(nullptr));
  for (const int support : {1, 2}) {
    // If the second track remained whole in both nuplets, its length would be counted twice and
    // the sum would be 20.
    double length = 0;
    for (int i = rib_->GetStartOfRib(); i <= rib_->GetEndOfRib(); ++i) {
      length += static_cast<VyrEdge*>(rib_->GetNuplet(i)->GetTrack(support))->GetLength();
    }
    EXPECT_NEAR(length, 10, 1e-6);
  }
}
