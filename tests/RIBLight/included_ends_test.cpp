// Contacts and ends of other nuplets that are looked for on the tracks of a nuplet.
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrMacroPoint.h"
#include "VyrMathDirection.h"
#include "VyrPointOnSurface.h"
#include "VyrXParam.h"

namespace {

// A floor and a wall that meet in the y-axis. Tracks run along it, 2 away from it.
class IncludedEnds : public PlaneRibTest {
protected:
  // Support 1 is the floor and support 2 the wall. Along both tracks only y changes, so the tests
  // can compare places by y alone.
  void SetUp() override {
    SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 20, 0})),
                 Keep(MakeSheet(*factory_, {0, 0, 0}, {0, 20, 0}, {0, 0, 5}))});
  }
  // Builds one straight track for each support, from y = start to y = end, both in the same sense.
  // The result has no owner yet; a nuplet takes it over.
  LineGeoNuplet* CreateSolution(double start, double end) {
    auto* const geo =
        new LineGeoNuplet({CreateTrack(1, {2, start, 0}, {2, end, 0}), CreateTrack(2, {0, start, 2}, {0, end, 2})});
    geo->SetCommonTrackOrientation(1);
    return geo;
  }
  // Without tracks yet.
  std::unique_ptr<VyrTopRibNuplet> CreateLines(double start, double end) {
    LineGeoNuplet* const geo = CreateSolution(start, end);
    // The solution counts its tracks from 0, while the nuplet counts its supports from 1.
    for (const int i : {0, 1}) Keep(geo->GetTrack(i));
    return CreateNuplet(geo);
  }
  // In contrast to CreateLines, the nuplet gets raw tracks here, and with them end vertices that
  // GetY can read.
  std::unique_ptr<VyrTopRibNuplet> CreateTracks(double start, double end) {
    auto nuplet = CreateNuplet(CreateSolution(start, end));
    EXPECT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
    return nuplet;
  }
  static double GetY(VyrTopRibNuplet& nuplet, int side, int support) {
    return nuplet.GetEndVertex(side, support)->GetMathPoint().GetY();
  }
  // Where the track ends, by its parameter.
  static VyrMathPoint GetPlace(VyrTopRibNuplet& nuplet, int side, int support) {
    VyrCrvParam at;
    VyrCurve* curve = nullptr;
    // The parameter means something only on the curve that comes with it, so both are fetched
    // together.
    EXPECT_TRUE(nuplet.GetEndParam(side, support, at, &curve));
    return curve->EvalPoint(at);
  }

  // A contact point on each support, known to the tool as its first exit.
  std::unique_ptr<VyrSupContact[]> CreateContacts(const VyrMathPoint& onFloor, const VyrMathPoint& onWall) {
    VyrTopRibTool& tool = *macroTool_->GetTool();
    // Contacts of an earlier call are dropped first, so that a test can ask for new ones in each
    // pass of a loop.
    tool.Clear();
    // The exit contacts are set before the loop writes their parameters, which it reaches through
    // the tool.
    tool.SetExitContact(std::make_unique<VyrSupContact[]>(2), true);
    auto contacts = std::make_unique<VyrSupContact[]>(2);
    for (const int i : {1, 2}) {
      VyrSurface* const surface = GetFace(i)->GetSurface();
      VyrSurParam at;
      surface->GetParam(i == 1 ? onFloor : onWall, at);
      *tool.GetContactXParam(1, i) = VyrXParam(at);
      VyrVertex* const vertex =
          body_->CreateVertex(factory_->CreateMacroPoint({factory_->CreatePointOnSurface(surface, at)}));
      // The contact gets a vertex and its face, but no link. A test that needs a link adds it
      // afterwards.
      contacts[i - 1].Set(vertex, nullptr, nullptr, GetFace(i), 0, false);
      // Remembered for TearDown, which removes these vertices from the factory.
      vertices_.Append(vertex);
    }
    return contacts;
  }
  void TearDown() override {
    // The tool lets go of its contacts before the vertices are removed.
    macroTool_->GetTool()->Clear();
    for (VyrVertex* const vertex : vertices_) factory_->Remove(vertex);
  }

  VyrListPtrVyrVertex vertices_;
};

}  // namespace

TEST_F(IncludedEnds, OfGivenContactsEndTheTracks) {
  const double resolution = factory_->GetResolution();
  const struct {
    const char* name;
    VyrMathPoint onFloor, onWall;
    // The tracks run from y = 1 to y = 8. A contact at 8 still counts and one at 9 does not. Both
    // supports have to agree: with the wall point 0.1 beside its track, the fitting floor point
    // does not help.
    bool isIncluded;
  } cases[] = {{"on both", {2, 5, 0}, {0, 5, 2}, true},
               {"within the tolerance", {2 + resolution / 2, 5, 0}, {0, 5, 2 - resolution / 2}, true},
               {"beside one", {2, 5, 0}, {0, 5, 2.1}, false},
               {"at the end", {2, 8, 0}, {0, 8, 2}, true},
               {"beyond the end", {2, 9, 0}, {0, 9, 2}, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto nuplet = CreateLines(1, 8);
    const auto contacts = CreateContacts(c.onFloor, c.onWall);
    ASSERT_EQ(nuplet->IncludeContact(1, 1, contacts.get(), resolution), c.isIncluded);
    for (const int i : {1, 2}) {
      // After a refusal neither track has an end, not even the one whose contact did fit.
      EXPECT_EQ(nuplet->GetEndVertex(1, i), c.isIncluded ? contacts[i - 1].GetEndVertex() : nullptr);
      if (c.isIncluded) {
        EXPECT_NEAR(GetPlace(*nuplet, 1, i).GetY(), c.onFloor.GetY(), resolution);
      }
    }
  }
  const auto nuplet = CreateLines(1, 8);
  const auto contacts = CreateContacts({2, 5, 0}, {0, 5, 2});
  *macroTool_->GetTool()->GetContactXParam(1, 2) = VyrXParam();
  // The second support has no parameter now, which is enough to refuse contacts that were accepted
  // above.
  EXPECT_FALSE(nuplet->IncludeContact(1, 1, contacts.get(), resolution));
  // A side is -1 or 1; with 0 there is no end to set, and the call throws.
  EXPECT_THROW(nuplet->IncludeContact(0, 1, contacts.get(), resolution), QuillonInternalError);
}

// The contact on the floor is linked to a cell, that on the wall only follows it.
TEST_F(IncludedEnds, OfContactsThatLieApartComeTogether) {
  const auto nuplet = CreateLines(1, 8);
  // The wall contact lies at y = 5.3, which is 0.3 further along than the one on the floor.
  const auto contacts = CreateContacts({2, 5, 0}, {0, 5.3, 2});
  contacts[0].SetLinkCell(CellsOf<VyrEdge>(GetFace(1))[1]);
  contacts[0].SetContactType(VyrSupContact::kOnLink);
  ASSERT_TRUE(nuplet->IncludeContact(1, 1, contacts.get(), factory_->GetResolution()));
  EXPECT_NEAR(GetPlace(*nuplet, 1, 1).GetY(), 5, 1e-6);
  // The linked contact keeps its place, and the other track is cut at y = 5 to match it, not at
  // its own 5.3.
  EXPECT_NEAR(GetPlace(*nuplet, 1, 2).GetY(), 5, 1e-6);
}

// The solution may run either way until the direction in which the rib begins decides.
TEST_F(IncludedEnds, OfTheBeginningGiveAnOpenSolutionItsSense) {
  for (const int sense : {1, -1}) {
    const auto nuplet = CreateLines(1, 8);
    // The value 2 leaves the sense open. Once the contact is included, it must have become 1 or
    // -1.
    nuplet->GetGeoNuplet()->SetCommonTrackOrientation(2);
    const auto contacts = CreateContacts({2, 5, 0}, {0, 5, 2});
    VyrTopRibTool& tool = *macroTool_->GetTool();
    // CreateContacts fills the parameters of side 1 only, but this test includes a contact at the
    // beginning, where those of side 0 are needed.
    for (const int i : {1, 2}) *tool.GetContactXParam(0, i) = *tool.GetContactXParam(1, i);
    auto directions = std::make_unique<VyrMathDirection[]>(2);
    for (const int i : {0, 1}) directions[i] = VyrMathDirection(0, sense, 0);
    // The contacts handed over here are empty; what counts is the direction along y, one for each
    // support.
    tool.SetInitContact(std::make_unique<VyrSupContact[]>(2), std::move(directions));
    ASSERT_TRUE(nuplet->IncludeContact(-1, 0, contacts.get(), factory_->GetResolution()));
    EXPECT_EQ(nuplet->GetGeoNuplet()->GetCommonTrackOrientation(), sense);
  }
}

TEST_F(IncludedEnds, FollowTheNupletAgainstItsTracks) {
  const auto nuplet = CreateTracks(1, 8);
  for (const int orientation : {1, -1}) {
    nuplet->SetOrientation(orientation);
    for (const int i : {1, 2}) {
      // Turned round, the nuplet begins where its tracks end: side -1 moves from y = 1 to y = 8.
      EXPECT_NEAR(GetPlace(*nuplet, -1, i).GetY(), orientation == 1 ? 1 : 8, 1e-6);
      // The parameter and the vertex of an end must name the same place, whichever way the nuplet
      // runs.
      EXPECT_NEAR(GetPlace(*nuplet, 1, i).GetY(), GetY(*nuplet, 1, i), 1e-6);
    }
  }
  nuplet->SetOrientation(1);
}

TEST_F(IncludedEnds, OfOtherNupletsAreFoundOnTheTracks) {
  // The tracks share the stretch from 3 to 8. So the beginning of the other nuplet lies on this
  // one, and its end at 12 does not.
  const auto nuplet = CreateTracks(1, 8), other = CreateTracks(3, 12);
  std::vector<VyrCrvParam> params;
  std::vector<VyrCurve*> curves;
  std::vector<VyrVertex*> vertices;
  ASSERT_TRUE(nuplet->IncludeEndNuplet(-1, other.get(), 0, &params, &curves, &vertices, nullptr, false, -1));
  for (const int i : {0, 1}) {
    EXPECT_NEAR(curves[i]->EvalPoint(params[i]).GetY(), 3, 1e-6);
    EXPECT_EQ(vertices[i], other->GetEndVertex(-1, i + 1));
    VyrCrvParam at;
    // This form asks for a single support and gives back its parameter alone.
    EXPECT_TRUE(nuplet->IncludeEndNuplet(-1, other.get(), i + 1, at));
    EXPECT_NEAR(static_cast<VyrCurve*>(nuplet->GetGeoNuplet()->GetTrack(i))->EvalPoint(at).GetY(), 3, 1e-6);
    EXPECT_TRUE(nuplet->IncludeEndNuplet(-1, other.get(), 0, nullptr, nullptr, nullptr, nullptr, false, i + 1));
    EXPECT_FALSE(nuplet->IncludeEndNuplet(1, other.get(), 0, nullptr, nullptr, nullptr, nullptr, false, i + 1));
  }
  // The calls so far only looked for the place; the nuplet still ends at 8.
  EXPECT_EQ(GetY(*nuplet, 1, 1), 8);
  EXPECT_FALSE(nuplet->IncludeEndNuplet(1, other.get(), 0, &params, &curves, nullptr, nullptr, false, -1));
}

// Each face of an import may have a plane of its own.
TEST_F(IncludedEnds, OfOtherNupletsAreFoundOnATwinOfTheirSurface) {
  const auto nuplet = CreateTracks(1, 8);
  for (const double height : {0., 0.1}) {
    // The twin has its origin at y = 20 and its first axis against y, so the same place has other
    // parameters there. At height 0 it is the same plane as the floor; at 0.1 it lies above it.
    VyrFace* const twin = CellsOf<VyrFace>(Keep(MakeSheet(*factory_, {0, 20, height}, {0, -20, 0}, {5, 0, 0})))[1];
    VyrSurParam start, end;
    // The track is given by parameters on the twin and therefore follows its height.
    twin->GetSurface()->GetParam({2, 3, 0}, start), twin->GetSurface()->GetParam({2, 12, 0}, end);
    VyrEdgeCurve* const onTwin = factory_->CreateEdgeCurve({factory_->CreatePLine(twin->GetSurface(), start, end)});
    const auto other = CreateNuplet(nullptr);
    other->SetSupport(1, {twin, 1, 1, 0});
    other->SetGeoNuplet(new LineGeoNuplet({onTwin, CreateTrack(2, {0, 3, 2}, {0, 12, 2})}));
    other->GetGeoNuplet()->SetCommonTrackOrientation(1);
    ASSERT_TRUE(static_cast<LineNuplet&>(*other).CreateRawTracks(1, false));
    VyrCrvParam at;
    // The place is found by where it lies and not by which surface carries it, so the distance of
    // 0.1 is what makes the second pass fail.
    ASSERT_EQ(nuplet->IncludeEndNuplet(-1, other.get(), 1, at), height == 0);
    if (height > 0) continue;
    EXPECT_NEAR(static_cast<VyrCurve*>(nuplet->GetGeoNuplet()->GetTrack(0))->EvalPoint(at).GetY(), 3, 1e-6);
  }
}

TEST_F(IncludedEnds, OfOtherNupletsReplaceTheEndThatIsToBeSplit) {
  const struct {
    double otherStart;
    bool isAtOppositeEnd;
    // A start at 3 cuts the track down to 1..3. A start at 1 is this nuplet's own beginning, so
    // the opposite end is reported and nothing is cut. A start at 8 is where the track ends
    // already.
    double end;
  } cases[] = {{3, false, 3}, {1, true, 8}, {8, false, 8}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.otherStart);
    const auto nuplet = CreateTracks(1, 8), other = CreateTracks(c.otherStart, 12);
    // Neither 0 nor 1, so that the comparison below fails if the call does not write it.
    unsigned char isAtOppositeEnd = 2;
    ASSERT_TRUE(nuplet->IncludeEndNuplet(-1, other.get(), 1, nullptr, nullptr, nullptr, &isAtOppositeEnd, false, -1));
    EXPECT_EQ(isAtOppositeEnd, c.isAtOppositeEnd);
    for (const int i : {1, 2}) {
      EXPECT_NEAR(GetY(*nuplet, 1, i), c.end, 1e-6);
      EXPECT_NEAR(GetPlace(*nuplet, 1, i).GetY(), c.end, 1e-6);
      // Only the end may move; the beginning stays at 1 in each case.
      EXPECT_NEAR(GetY(*nuplet, -1, i), 1, 1e-6);
    }
  }
}
