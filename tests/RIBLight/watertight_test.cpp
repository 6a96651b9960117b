// Tracks that end apart, where the faces under them leave a gap.
#include "JoinedSheets.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrKroVersionLevels.h"
#include "VyrMacroPoint.h"
#include "VyrPlane.h"
#include "VyrPointOnSurface.h"
#include "VyrTopRibHermetization.h"
#include "VyrTopRibNupletConnexion.h"

namespace {

// Republishes four members of the rib as public, so that the tests can run single steps of closing
// and pulling track ends without a whole operator around them. It adds no data and overrides
// nothing.
class OpenRib : public VyrTopRib {
public:
  using VyrTopRib::ComputeDataForHermetisation;
  using VyrTopRib::ComputeDeformation;
  using VyrTopRib::ComputeHermetisation;
  using VyrTopRib::GetConnexionList;
};

// Blends choose among all crossings of two tracks. Their faces may be exported as one.
class BlendedRib : public OpenRib {
public:
  explicit BlendedRib(bool hasOneFace) : hasOneFace_(hasOneFace) {}
  VyrBlendRib* GetAsBlendRib() override { return reinterpret_cast<VyrBlendRib*>(this); }
  // The three indices are ignored, so the flag given to the constructor answers for whatever pair
  // of nuplets is asked about.
  bool CompareExportedFaces(int, int, int) override { return hasOneFace_; }

private:
  bool hasOneFace_;
};

// Notes what it was asked for.
class PulledSolution : public LineGeoNuplet {
public:
  VYR_META_CLASS(PulledSolution, LineGeoNuplet)
  using LineGeoNuplet::LineGeoNuplet;
  // Copies the values behind the pointers, so the test can read them after the call, and looks at
  // the first support only. Slot 0 is the start and slot 1 the end as the solution sees them,
  // which is the reverse of the rib's order when the common track orientation is -1. The curve is
  // left alone, so any change to the track's limits comes from the rib.
  int Deform(VyrCrvParam** startOnTrack, VyrSurParam** startTarget, VyrCrvParam** endOnTrack, VyrSurParam** endTarget,
             VyrCrvParam**, VyrCrvParam**, VyrMathVector2D**, VyrMathVector2D**) override {
    params[0] = *startOnTrack[0], params[1] = *endOnTrack[0];
    targets[0] = *startTarget[0], targets[1] = *endTarget[0];
    return answer;
  }

  // The tests treat 1 as success and use 7 for a pull that is refused.
  int answer = 1;
  VyrCrvParam params[2];
  VyrSurParam targets[2];
};

// Builds a rib of two nuplets whose tracks end at the facing borders of two sheets. The tests then
// compare the distance between these ends before and after a closing step.
class Watertight : public SectionRibTest {
protected:
  // Two sheets, joined over a gap, cut lengthwise.
  void CrossGap(double gap) {
    // With a gap of 0.05 the first sheet ends at x = 10 and the second begins at x = 10.05.
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10 + gap, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
    // The joining tolerance has to exceed the gap, or the sheets would not become one shell: for
    // 0.05 it is 2 * 0.05 + 0.001 = 0.101. The section plane is y = 4, so both tracks run along x
    // and their ends differ in x alone.
    SetShell(Keep(JoinSheets(sheets, 2 * gap + 0.001)), Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
    rib_ = std::make_unique<OpenRib>();
    rib_->SetMacroTool(macroTool_.get());
    // The start lies on the first sheet, and growing to both sides takes the rib across the joint
    // onto the second. Once unused nuplets are gone, number 1 is before the gap and number 2
    // behind it, which the tests rely on.
    StartAt({5, 5, 0});
    Grow(1), Grow(-1);
    rib_->RemoveUnusedNuplets(0, true, true);
    ASSERT_EQ(rib_->GetSize(), 2);
  }
  // Of the two tracks at their junction.
  double MeasureGap() {
    // Both tracks must be edges for these casts, so this cannot be used once a nuplet has been
    // turned into a vertex track.
    auto* const before = static_cast<VyrEdge*>(rib_->GetNuplet(1)->GetTrack(1));
    auto* const after = static_cast<VyrEdge*>(rib_->GetNuplet(2)->GetTrack(1));
    VyrCrvParam start, end, ignored;
    // Side 1 is the end of a nuplet and side -1 its start, so the two parameters belong to the
    // ends that face each other.
    rib_->GetNuplet(1)->GetEndParam(1, 1, end);
    rib_->GetNuplet(2)->GetEndParam(-1, 1, start);
    return before->GetCurve()->EvalPoint(end).DistanceTo(after->GetCurve()->EvalPoint(start));
  }
};

// Two pieces of curves that follow one another on one cell, by hand.
class OnOneCell : public PlaneRibTest {
protected:
  // Takes the limits as points and turns them into parameters of the curve. The curve may reach
  // beyond them, which leaves room for the closing to lengthen the track. Without a given
  // solution, a plain one is made from the curve.
  void Add(VyrEdgeCurve* curve, const VyrMathPoint& from, const VyrMathPoint& to, LineGeoNuplet* solution = nullptr) {
    VyrCrvParam start, end;
    curve->GetParam(from, start), curve->GetParam(to, end);
    VyrEdge* const edge = body_->CreateEdge(curve);
    BoundEdge(body_, edge, start, end);
    // The list holds bare pointers, hence the release. Its numbering starts at 1, so the size is
    // the number of the nuplet just appended.
    nuplets_.Append(CreateNuplet(solution ? solution : new LineGeoNuplet({curve})).release());
    nuplets_[nuplets_.Size()]->AddTrack(edge, 1, false);
  }
  // Appends a nuplet whose track is a vertex instead of an edge. The place is looked up on the
  // surface of the first support, so the point is tied to that surface.
  void AddPoint(const VyrMathPoint& at) {
    VyrSurParam place;
    GetFace(1)->GetSurface()->GetParam(at, place);
    VyrVertex* const vertex = body_->CreateVertex(
        factory_->CreateMacroPoint({factory_->CreatePointOnSurface(GetFace(1)->GetSurface(), place)}));
    nuplets_.Append(CreateNuplet(new LineGeoNuplet({vertex->GetPoint()})).release());
    nuplets_[nuplets_.Size()]->AddTrack(vertex, 1, false);
  }
  void MakeRib(std::unique_ptr<OpenRib> rib = std::make_unique<OpenRib>()) {
    rib_ = std::move(rib);
    rib_->SetMacroTool(macroTool_.get());
    // Hands all collected nuplets to the rib. The list is emptied afterwards, so that the next
    // round of a loop starts again with nuplet 1.
    rib_->SetList(nuplets_, 1, nuplets_.Size(), 1);
    nuplets_.RemoveAll();
  }
  bool Close(std::unique_ptr<OpenRib> rib = std::make_unique<OpenRib>()) {
    MakeRib(std::move(rib));
    // Joins the end of nuplet 1 to the start of nuplet 2, both on support 1. The answer tells
    // whether a common place was found.
    return ComputeHermetizationOnCommonSupport(rib_.get(), 1, 1, 1, rib_.get(), 2, 1, -1, 0);
  }
  VyrMathPoint GetEnd(int i, int side) {
    VyrCrvParam param;
    VyrCurve* curve = nullptr;
    rib_->GetNuplet(i)->GetEndParam(side, 1, param, &curve);
    return curve->EvalPoint(param);
  }

  VyrListPtrVyrTopRibNuplet nuplets_;
  std::unique_ptr<OpenRib> rib_;
};

}  // namespace

TEST_F(Watertight, TracksMeetInTheMiddleOfAGap) {
  CrossGap(0.05);
  EXPECT_NEAR(MeasureGap(), 0.05, 1e-6);
  // The recorded ends were 0.05 apart. Here the tracks themselves are moved, so measuring again
  // must give nothing.
  EXPECT_TRUE(ComputeHermetizationOnLink(rib_.get(), 1, 1, 1, rib_.get(), 2, 1, -1, 0));
  EXPECT_LT(MeasureGap(), 1e-6);
}

TEST_F(Watertight, ATrackReachesAPointBeyondAGap) {
  CrossGap(0.05);
  // Nuplet 2 shrinks to a point at its near end, x = 10.05. A point has no length to give, so
  // nuplet 1 must cross the whole gap rather than half of it.
  ASSERT_TRUE(rib_->ReplaceEdgeByVertex(1, 2, 1, true));
  ASSERT_TRUE(rib_->GetNuplet(2)->IsVertexTrack(1));
  EXPECT_TRUE(ComputeHermetizationOnLink(rib_.get(), 1, 1, 1, rib_.get(), 2, 1, -1, 0));
  VyrCrvParam end;
  rib_->GetNuplet(1)->GetEndParam(1, 1, end);
  auto* const track = static_cast<VyrEdge*>(rib_->GetNuplet(1)->GetTrack(1));
  EXPECT_LT(track->GetCurve()->EvalPoint(end).DistanceTo({10.05, 4, 0}), 1e-6);
}

TEST_F(Watertight, RibsRecordWhereTheirTracksMeet) {
  CrossGap(0.05);
  rib_->ComputeDataForHermetisationNew(3, -1, -1);
  VyrMathPoint ends[2];
  for (const int i : {1, 2}) {
    // The healing flags start as true, so that finding them false proves that the call has written
    // them.
    unsigned char hasData[2], startHealing = true, endHealing = true;
    VyrCrvParam **startParams = nullptr, **endParams = nullptr;
    ASSERT_TRUE(static_cast<OpenRib&>(*rib_).ComputeHermetisation(nullptr, i, i, hasData, startParams, endParams,
                                                                  &startHealing, &endHealing));
    // The only junction lies between the two nuplets: the first has data at its end alone, the
    // second at its start alone. The other array stays null.
    EXPECT_EQ(startParams != nullptr, i == 2);
    EXPECT_EQ(endParams != nullptr, i == 1);
    EXPECT_FALSE(startHealing || endHealing);
    VyrCrvParam** const params = i == 1 ? endParams : startParams;
    ends[i - 1] = static_cast<VyrEdge*>(rib_->GetNuplet(i)->GetTrack(1))->GetCurve()->EvalPoint(*params[0]);
    // The caller owns both the array and the parameter in it, so both are deleted here.
    delete params[0];
    delete[] params;
  }
  // Halfway between 10 and 10.05 is 10.025, and both nuplets must name that same place.
  EXPECT_LT(ends[0].DistanceTo({10.025, 4, 0}), 1e-6);
  EXPECT_LT(ends[1].DistanceTo({10.025, 4, 0}), 1e-6);
  EXPECT_NEAR(MeasureGap(), 0.05, 1e-6) << "nothing has moved yet";
}

TEST_F(OnOneCell, TracksEndWhereTheyCrossOrBegin) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  // The second line is y = x - 4 and crosses y = 1 at x = 5. The first track runs past it to x = 6
  // and is cut back, while the second starts at x = 5.5 and is lengthened backwards.
  Add(CreateTrack(1, {0, 1, 0}, {9, 1, 0}), {0, 1, 0}, {6, 1, 0});
  Add(CreateTrack(1, {4, 0, 0}, {9, 5, 0}), {5.5, 1.5, 0}, {9, 5, 0});
  EXPECT_TRUE(Close());
  EXPECT_LT(GetEnd(1, 1).DistanceTo({5, 1, 0}), 1e-4);
  EXPECT_LT(GetEnd(2, -1).DistanceTo({5, 1, 0}), 1e-4);

  // These lines are parallel, 0.1 apart, and never cross. The first track is cut at x = 3,
  // opposite the start of the second, which stays where it is.
  Add(CreateTrack(1, {0, 1, 0}, {9, 1, 0}), {0, 1, 0}, {9, 1, 0});
  Add(CreateTrack(1, {3, 1.1, 0}, {6, 1.1, 0}), {3, 1.1, 0}, {6, 1.1, 0});
  EXPECT_TRUE(Close());
  EXPECT_LT(GetEnd(1, 1).DistanceTo({3, 1, 0}), 1e-6) << "the second lies within the first";
  EXPECT_LT(GetEnd(2, -1).DistanceTo({3, 1.1, 0}), 1e-6);
}

// The second one begins behind the crossing, so that it has to grow there.
TEST_F(OnOneCell, TracksOfBlendsGrowWhereTheirFacesStayApart) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  for (const bool hasOneFace : {false, true}) {
    Add(CreateTrack(1, {0, 1, 0}, {9, 1, 0}), {0, 1, 0}, {6, 1, 0});
    Add(CreateTrack(1, {4, 0, 0}, {9, 5, 0}), {5.5, 1.5, 0}, {9, 5, 0});
    // With separate faces both tracks go to the crossing at x = 5. With one common face the
    // closing declines, and the first track must still end at x = 6.
    EXPECT_EQ(Close(std::make_unique<BlendedRib>(hasOneFace)), !hasOneFace);
    EXPECT_LT(GetEnd(1, 1).DistanceTo({hasOneFace ? 6. : 5., 1, 0}), 1e-4);
  }
}

// The lines cross 2.5 farther on. The second support is a wall whose faces meet smoothly.
TEST_F(OnOneCell, TracksOfRoundFilletsDoNotGoFarToMeet) {
  // The second line falls by 0.14 over 7, that is 0.02 per unit, and reaches y = 1 at x = 2 + 0.09
  // / 0.02 = 6.5. At x = 4, where the tracks are split, it is still at y = 1.05.
  const VyrMathPoint lines[2][2] = {{{0, 1, 0}, {9, 1, 0}}, {{2, 1.09, 0}, {9, 0.95, 0}}};
  const VyrMathVector up(0, 0, 5);
  for (const bool isRound : {false, true}) {
    VyrBody* const wall = Keep(MakeStrip(*factory_, {{0, 0, 5}, {4, 0, 5}, {10, 0, 5}}));
    SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})), wall});
    // The section type belongs to the macro tool, so it is set after the supports, which bring a
    // new one in each round.
    if (isRound) macroTool_->SetFilletG2SectionType();
    for (const int i : {0, 1}) {
      VyrEdgeCurve* const curves[2] = {CreateTrack(1, lines[i][0], lines[i][1]),
                                       CreateTrack(2, lines[i][0] + up, lines[i][1] + up)};
      nuplets_.Append(CreateNuplet(nullptr).release());
      // Each nuplet gets its own face of the wall, so support 2 changes at x = 4 while support 1
      // is the same sheet for both.
      nuplets_[i + 1]->SetSupport(2, {CellsOf<VyrFace>(wall)[i + 1], 1, 1, 0});
      nuplets_[i + 1]->SetGeoNuplet(new LineGeoNuplet({curves[0], curves[1]}));
      for (const int s : {1, 2}) {
        VyrCrvParam joint;
        curves[s - 1]->GetParam({4, i == 0 ? 1 : 1.05, s == 1 ? 0. : 5}, joint);
        const VyrCrvLimits whole = curves[s - 1]->GetLimits();
        VyrEdge* const edge = body_->CreateEdge(curves[s - 1]);
        // The first nuplet keeps the curve up to the joint and the second keeps it from there on.
        // The unused remainder lets the first track grow on to x = 6.5.
        BoundEdge(body_, edge, i == 0 ? whole.GetLow() : joint, i == 0 ? joint : whole.GetHigh());
        nuplets_[i + 1]->AddTrack(edge, s, false);
      }
    }
    // Other sections follow the lines to the crossing, but round ones refuse the long way and
    // leave the end at x = 4.
    EXPECT_EQ(Close(), !isRound);
    EXPECT_LT(GetEnd(1, 1).DistanceTo({isRound ? 4 : 6.5, 1, 0}), 1e-4);
    rib_.reset();  // before the next macro tool
  }
}

TEST_F(OnOneCell, ATrackReachesThePointThatFollows) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  for (const bool turnsOver : {false, true}) {
    VyrEdgeCurve* const curve = CreateTrack(1, {0, 1, 0}, {9, 1, 0});
    Add(curve, {0, 1, 0}, {6, 1, 0});
    if (turnsOver) {  // a little before it
      VyrCrvParam from, to;
      curve->GetParam({6.2, 1, 0}, from), curve->GetParam({7, 1, 0}, to);
      // Marks the curve from x = 6.2 to 7 as unusable. The track may then grow only from 6 to 6.2,
      // although the place nearest to the point is at x = 6.5. The closing still reports success.
      nuplets_[1]->SetOutsideOfUsefulLimitsTwistParams(from, to);
    }
    AddPoint({6.5, 1.02, 0});
    EXPECT_TRUE(Close());
    EXPECT_LT(GetEnd(1, 1).DistanceTo({turnsOver ? 6.2 : 6.5, 1, 0}), 1e-6);
  }
}

TEST_F(OnOneCell, TracksAlongAnEdgeMeetHalfWay) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  SetSupports({wire});
  // Both tracks use the curve of the support edge itself, so they have no crossing to go to. The
  // ends at 4 and 5 share the gap evenly and meet at 4.5.
  VyrEdgeCurve* const curve = static_cast<VyrEdge*>(GetCell(1))->GetCurve();
  Add(curve, {0, 0, 0}, {4, 0, 0});
  Add(curve, {5, 0, 0}, {10, 0, 0});
  EXPECT_TRUE(Close());
  EXPECT_LT(GetEnd(1, 1).DistanceTo({4.5, 0, 0}), 1e-6);
  EXPECT_LT(GetEnd(2, -1).DistanceTo({4.5, 0, 0}), 1e-6);
}

// Runs through both orientations and both answers of the solution. The track covers x = 2 to 6,
// and its start is to move to x = 1 with a target 0.5 beside the line.
TEST_F(OnOneCell, AnEndIsPulledToItsTarget) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  for (const short orientation : {1, -1}) {
    for (const bool isPossible : {true, false}) {
      SCOPED_TRACE(testing::Message() << "orientation " << orientation << ", possible " << isPossible);
      VyrEdgeCurve* const curve = CreateTrack(1, {0, 1, 0}, {9, 1, 0});
      auto* const solution = new PulledSolution({curve});
      solution->SetCommonTrackOrientation(orientation);
      solution->answer = isPossible ? 1 : 7;
      Add(curve, {2, 1, 0}, {6, 1, 0}, solution);
      MakeRib();
      VyrCrvParam start;
      VyrSurParam target, end;
      curve->GetParam({1, 1, 0}, start);
      GetFace(1)->GetSurface()->GetParam({1, 1.5, 0}, target);
      GetFace(1)->GetSurface()->GetParam({6, 1, 0}, end);
      auto* const onSupport = new VyrTopRibSuppConnexion;
      // Junction i stands before nuplet i. Its end data therefore belong to the start of nuplet i,
      // and its start data to the end of nuplet i - 1.
      onSupport->SetDataForDeformationEnd(start, target, nullptr);
      auto* const junction = new VyrTopRibNupletConnexion(1);
      junction->SetSupp(0, onSupport);
      junction->SetHasDeformationData(true);
      rib_->GetConnexionList()[1] = junction;

      EXPECT_EQ(rib_->ComputeDeformation(solution, 1, 1), isPossible);
      // With orientation -1 the solution runs against the rib, so the start of the nuplet arrives
      // as the solution's end, in slot 1.
      const int first = orientation == 1 ? 0 : 1;
      EXPECT_LT(GetFace(1)->GetSurface()->GetDistance(solution->targets[first], target), 1e-6);
      EXPECT_LT(GetFace(1)->GetSurface()->GetDistance(solution->targets[1 - first], end), 1e-6)
          << "the other end stays";
      EXPECT_EQ(rib_->GetConnexionList()[1] == nullptr, isPossible) << "targets that were not reached are kept";
      // Only a successful pull moves the limit from x = 2 to x = 1. It stays on y = 1, because the
      // recording solution does not bend the curve.
      EXPECT_LT(GetEnd(1, -1).DistanceTo({isPossible ? 1. : 2., 1, 0}), 1e-6);
    }
  }
}

// The target stands at the junction with the nuplet that follows.
TEST_F(OnOneCell, TheLastEndIsPulledToo) {
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}))});
  VyrEdgeCurve* const curve = CreateTrack(1, {0, 1, 0}, {9, 1, 0});
  auto* const solution = new PulledSolution({curve});
  solution->SetCommonTrackOrientation(1);
  Add(curve, {2, 1, 0}, {6, 1, 0}, solution);
  Add(CreateTrack(1, {0, 1.5, 0}, {9, 1.5, 0}), {7, 1.5, 0}, {9, 1.5, 0});
  MakeRib();
  VyrCrvParam end;
  VyrSurParam target;
  curve->GetParam({7, 1, 0}, end);
  GetFace(1)->GetSurface()->GetParam({7, 1.5, 0}, target);
  auto* const onSupport = new VyrTopRibSuppConnexion;
  onSupport->SetDataForDeformationStart(end, target, nullptr);
  auto* const junction = new VyrTopRibNupletConnexion(1);
  junction->SetSupp(0, onSupport);
  junction->SetHasDeformationData(true);
  // Entry 2 is the junction between nuplets 1 and 2, where start data mean the end of nuplet 1.
  // The target at (7, 1.5) is where the second track begins.
  rib_->GetConnexionList()[2] = junction;
  EXPECT_TRUE(rib_->ComputeDeformation(solution, 1, 1));
  EXPECT_LT(GetFace(1)->GetSurface()->GetDistance(solution->targets[1], target), 1e-6);
  EXPECT_FALSE(rib_->GetConnexionList()[2]);
  EXPECT_LT(GetEnd(1, 1).DistanceTo({7, 1, 0}), 1e-6);
  EXPECT_LT(GetEnd(1, -1).DistanceTo({2, 1, 0}), 1e-6);
}

TEST_F(OnOneCell, OlderModelsCloseTheGapBesideALink) {
  level_->SetLevel(VyrKroVersionLevel_BlendRibbon_Hermetisation_2 - 1);
  VyrBody* const second = Keep(MakeSheet(*factory_, {0, 0, 5}, {10, 0, 0}, {0, 10, 0}));
  SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})), second});
  VyrEdge* const link = CellsOf<VyrEdge>(second)[1];
  // The tracks overlap in x from 5 to 6 and are 0.5 apart in y. Their facing ends are (6, 1) and
  // (5, 1.5), at a distance of sqrt(1 + 0.25), about 1.12.
  const VyrMathPoint lines[2][2] = {{{0, 1, 0}, {6, 1, 0}}, {{5, 1.5, 0}, {9, 1.5, 0}}};
  for (int i = 0; i < 2; ++i) {
    std::vector<VyrGeometry*> curves;
    for (const int s : {1, 2}) {
      const VyrMathVector up(0, 0, s == 1 ? 0 : 5);
      curves.push_back(CreateTrack(s, lines[i][0] + up, lines[i][1] + up));
    }
    VyrTopRibNuplet* const nuplet = CreateNuplet(new LineGeoNuplet(curves)).release();
    for (const int s : {1, 2}) {
      auto* const curve = static_cast<VyrEdgeCurve*>(curves[s - 1]);
      VyrEdge* const edge = body_->CreateEdge(curve);
      BoundEdge(body_, edge, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh());
      nuplet->AddTrack(edge, s, false);
    }
    // The link belongs to the sides that face each other: the end of the first nuplet and the
    // start of the second, on support 2 only.
    nuplet->SetContactType(i == 0 ? 1 : -1, VyrSupContact::kOnLink, 2);
    nuplet->SetLinkCell(i == 0 ? 1 : -1, link, 2);
    nuplets_.Append(nuplet);
  }
  MakeRib();
  rib_->ComputeDataForHermetisation();
  const VyrTopRibNupletConnexion* const junction = rib_->GetConnexionList()[2];
  // The junction counts supports from 0, unlike the nuplets, so entry 0 is support 1, where the
  // gap is.
  ASSERT_TRUE(junction && junction->GetSupp(0));
  EXPECT_FALSE(junction->GetSupp(1)) << "the link itself has no gap";
  // The data are only recorded here and the tracks have not moved, so the parameters are evaluated
  // on the curves instead of measuring the ends.
  const auto eval = [&](int i, const VyrCrvParam& param) {
    return static_cast<VyrEdge*>(rib_->GetNuplet(i)->GetTrack(1))->GetCurve()->EvalPoint(param);
  };
  EXPECT_LT(eval(1, *junction->GetSupp(0)->GetDataForHermetisationStart())
                .DistanceTo(eval(2, *junction->GetSupp(0)->GetDataForHermetisationEnd())),
            0.6)
      << "the ends were 1.12 apart, the lines are 0.5";
}
