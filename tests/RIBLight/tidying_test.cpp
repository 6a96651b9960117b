// Ribs that are shortened, simplified and taken back.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrKroJournalList.h"
#include "VyrPlane.h"
#include "VyrRibTopOp.h"
#include "VyrSewingCompl.h"
#include "VyrTopologicalOperator.h"

namespace {

// Grows ribs, or puts them together by hand, and then takes something away from them. CutStrip
// cuts a strip of two faces with the plane y = 4 and leaves a rib of two nuplets, 20 long, which
// is then divided and joined, isolated, or cleaned of its tracks. RibRepairs instead lines up
// nuplets on one face, so that a test decides which of them fail. Cuts and edges live in the
// operator and the body, outside the rib, and are therefore counted or referred to from there.
class RibTidying : public SectionRibTest {
protected:
  void CutStrip() {
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}})),
             Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    // Starts in the middle of the first face and grows both ways, so that the rib covers the whole
    // strip.
    StartAt({5, 4, 0});
    Grow(1), Grow(-1);
    rib_->RemoveUnusedNuplets(0, true, true);
    ASSERT_EQ(rib_->GetSize(), 2);
  }
};

// Loses its track in a sewing.
class LostNuplet : public LineNuplet {
public:
  VYR_META_CLASS(LostNuplet, LineNuplet)
  explicit LostNuplet(bool isLost) : LineNuplet(1), isLost_(isLost) {}
  using LineNuplet::UpdateWithJournal;
  // Stands in for an update after which the track no longer exists. The using-declaration above
  // keeps other overloads of this name visible, which the override would otherwise hide.
  void UpdateWithJournal(VyrKroJournalList*, VyrSewingCompl&) override {
    if (isLost_) AddTrack(nullptr, 1, false);
  }

private:
  bool isLost_;
};

// Lines side by side on one face.
class RibRepairs : public PlaneRibTest {
protected:
  void Add(VyrTopRibNuplet* nuplet, double from, double to) {
    VyrEdgeCurve* const curve = CreateTrack(1, {from, 1, 0}, {to, 1, 0});
    VyrEdge* const edge = body_->CreateEdge(curve);
    // The edge needs its end vertices before the nuplet takes it as a track.
    BoundEdge(body_, edge, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh());
    Prepare(*nuplet, new LineGeoNuplet({curve}));
    nuplet->AddTrack(edge, 1, false);
    nuplets_.Append(nuplet);
  }
  std::unique_ptr<VyrTopRib> MakeRib() {
    auto rib = std::make_unique<VyrTopRib>();
    rib->SetMacroTool(macroTool_.get());
    rib->SetList(nuplets_, 1, nuplets_.Size(), 1);
    // From here on only the rib holds the nuplets, and the next case starts with an empty list.
    nuplets_.RemoveAll();
    return rib;
  }

  VyrListPtrVyrTopRibNuplet nuplets_;
};

}  // namespace

TEST_F(RibTidying, JoinsWhatWasDivided) {
  for (const bool splitTracks : {false, true}) {
    for (const int direction : {1, -1}) {
      SCOPED_TRACE(testing::Message() << "tracks split " << splitTracks << ", direction " << direction);
      CutStrip();
      const VyrMathPoint start = GetEnd(-1), end = GetEnd(1);
      VyrCrvParam from, to, middle;
      rib_->GetNuplet(1)->GetEndParam(-1, 1, from);
      rib_->GetNuplet(1)->GetEndParam(1, 1, to);
      // At 0.3 and not in the middle, so that the two parts differ in length.
      middle.SetParam(0.3, from, to);
      int before = 0, after = 0;
      ASSERT_TRUE(rib_->Split(1, middle, 1, before, after, splitTracks, nullptr, false));
      ASSERT_EQ(rib_->GetEffectiveNumberOfNuplets(), 3);
      // Either part can be the one to start from: the one before the cut looks forwards, the one
      // after it backwards. Both ways must lead to the same rib.
      EXPECT_TRUE(rib_->Simplify(direction == 1 ? before : after, direction));
      EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 2);
      EXPECT_NEAR(GetLength(), 20, 1e-6);
      EXPECT_LT(GetEnd(-1).DistanceTo(start), 1e-6);
      EXPECT_LT(GetEnd(1).DistanceTo(end), 1e-6);
      // The count of failed checks is shared by all objects, so only its change says something
      // about this rib.
      const int failures = VyrTopRibObject::GetNbCheckKO();
      rib_->Check();
      EXPECT_EQ(VyrTopRibObject::GetNbCheckKO(), failures);
      EXPECT_FALSE(rib_->Simplify(1, 1)) << "the faces have different curves";
      rib_.reset();
    }
  }
}

TEST_F(RibTidying, TakesBackWhatItCut) {
  CutStrip();
  VyrTopologicalOperator& op = macroTool_->GetTopologicalOperator();
  const auto countCuts = [&] {
    int count = 0;
    for (VyrFace* const face : CellsOf<VyrFace>(macroTool_->GetSupportDomain(1))) {
      VyrListPtrVyrCell cells;
      op.DumpCutting(face, cells);
      count += cells.Size();
    }
    return count;
  };
  rib_->UpdateInternalCutting(0, 0, 1);
  rib_->UpdateEndCutting(2);
  // Makes sure that there is something to take back; otherwise the zero below would prove nothing.
  EXPECT_GT(countCuts(), 0);
  rib_->Isolate(false);
  EXPECT_EQ(countCuts(), 0);
}

// The operator will delete the shell under the rib.
TEST_F(RibTidying, ForgetsFacesThatWillGo) {
  class Operation : public VyrRibTopOp {
  public:
    using VyrRibTopOp::AddShellToDelete;
    using VyrRibTopOp::VyrRibTopOp;
  };
  CutStrip();
  Operation operation(level_, nullptr, body_);
  macroTool_->SetRibTopOp(&operation);
  // Isolating alone leaves the supports their faces. Only when the operator is going to delete the
  // shell must the rib let go of them.
  rib_->Isolate(false);
  EXPECT_TRUE(rib_->GetNuplet(1)->GetSupp(1)->GetSuppCell());
  operation.AddShellToDelete(macroTool_->GetSupportDomain(1));
  rib_->Isolate(false);
  for (const int i : {1, 2}) EXPECT_FALSE(rib_->GetNuplet(i)->GetSupp(1)->GetSuppCell());
  EXPECT_NEAR(GetLength(), 20, 1e-6) << "the tracks stay";
  // The rib belongs to the fixture and would outlive the operation, a local that the macro tool
  // still points to.
  rib_.reset();
}

TEST_F(RibTidying, DestroysTracksThatNobodyTook) {
  for (const bool isTaken : {false, true}) {
    CutStrip();
    // The reference allows the track to be asked about after the rib has gone.
    const VyrRef<VyrCell> track(rib_->GetNuplet(1)->GetTrack(1));
    if (isTaken) {
      VyrListPtrVyrDomain wires;
      // The wires take over the tracks, which must then survive both the cleaning and the end of
      // the rib.
      rib_->CreateWiresWithTracks(wires, false, 1, true);
    }
    rib_->CleanEdgesFromTracks();
    rib_.reset();
    EXPECT_NE(track->IsDeleted(), isTaken);
    EXPECT_EQ(static_cast<VyrEdge*>(track.get())->GetStartVertex() != nullptr, isTaken);
  }
}

TEST_F(RibTidying, FindsNupletsInsideAndOutside) {
  CutStrip();
  // Nuplet 1 stays inside, nuplet 2 is now outside. The searches take a direction, the nuplet to
  // start from and the support, and return 0 when they find none or start beyond the last.
  rib_->GetNuplet(2)->SetSolType(VyrTopRibSupport::kOutside, 1);
  EXPECT_EQ(rib_->FindFirstNupletOutOnSupport(1, 1, 1), 2);
  EXPECT_EQ(rib_->FindFirstNupletInOnSupport(-1, 2, 1), 1);
  EXPECT_EQ(rib_->FindFirstNupletInOnSupport(1, 2, 1), 0);
  EXPECT_EQ(rib_->FindFirstNupletOutOnSupport(1, 3, 1), 0);
}

TEST_F(RibRepairs, LostTracksLeaveTheEnds) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  const struct {
    std::array<bool, 4> lost;
    int left;
    bool goesOnAtStart, goesOnAtEnd;
  } cases[] = {{{true, false, false, true}, 2, false, false},
               {{false, true, false, false}, 4, true, true},
               {{false, false, true, true}, 2, true, false},
               {{true, true, true, true}, 0, false, false}};
  for (const auto& c : cases) {
    for (int i = 0; i < 4; ++i) Add(new LostNuplet(c.lost[i]), 2 * i, 2 * i + 2);
    const std::unique_ptr<VyrTopRib> rib = MakeRib();
    rib->SetDirection(1, false), rib->SetDirection(-1, false);
    VyrKroJournalList journal(level_);
    VyrSewingCompl complement;
    rib->UpdateRibbonWithJournal(&journal, complement, true);
    EXPECT_EQ(rib->GetSize(), c.left);
    EXPECT_EQ(rib->GetEndOfRib(), c.left);
    EXPECT_EQ(rib->HasToPropag(-1), c.goesOnAtStart);
    EXPECT_EQ(rib->HasToPropag(1), c.goesOnAtEnd);
  }
}

TEST_F(RibRepairs, TracksWithoutLengthBecomePoints) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  Add(new LineNuplet(1), 0, 5);
  // Far too short for an edge, so its track has to become a vertex. The neighbours on either side
  // keep their edges.
  Add(new LineNuplet(1), 5, 5.0004);
  Add(new LineNuplet(1), 5.0004, 9);
  const std::unique_ptr<VyrTopRib> rib = MakeRib();
  rib->FixDegeneratedTracks(0, 0, false);
  for (int i = 1; i <= 3; ++i) EXPECT_EQ(rib->GetNuplet(i)->IsVertexTrack(1), i == 2);
}
