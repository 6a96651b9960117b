// Where ribs cross each other.
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "RibTopology.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrBlendData.h"
#include "VyrChamferSurface.h"
#include "VyrCylinder.h"
#include "VyrIntersectRib.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrRibContactCouple.h"
#include "VyrTopologicalOperator.h"

namespace {

// Cuts a flat shell with planes, cylinders and an extruded curve, grows ribs along the sections,
// and runs VyrIntersectRib on two ribs or on a rib and an edge. The results are checked by number,
// by place, by the nuplets they name and by the vertex both sides share. The ribs of a test are
// made through one macro tool, one after the other. Vertices found by a run are gathered in
// crossings_, and ribs that end in them have to be gone before RemoveCrossings destroys them.
class CrossingRibs : public SectionRibTest {
protected:
  // Nine squares of side 10 in a plane.
  void SetUp() override {
    SectionRibTest::SetUp();
    // The grid lines lie at 0, 10, 20 and 30 in x and y, so the middle square reaches from 10 to
    // 20. Tests with other sheets call SetShell again.
    SetShell(Keep(MakeGridShell(*factory_, 3)), nullptr);
  }
  // Upright over the line through two points, from border to border.
  std::unique_ptr<VyrTopRib> MakeRib(const VyrMathPoint& a, const VyrMathPoint& b, const VyrMathPoint& start) {
    // The third point lies straight above a, which makes the plane upright; a and b must therefore
    // differ in x or y. With a = (0, 12, 0) and b = (1, 12, 0) it is the plane y = 12.
    return MakeRib(factory_->CreatePlane(a, b, a + VyrMathVector(0, 0, 1)), start);
  }
  std::unique_ptr<VyrTopRib> MakeRib(VyrSurface* cutter, const VyrMathPoint& start) {
    // The macro tool is shared, so the cutter has to be in place before the rib grows, and it is
    // replaced with the next rib.
    static_cast<SectionMacroTool&>(*macroTool_).SetCutter(Keep(cutter));
    rib_ = std::make_unique<VyrTopRib>();
    rib_->SetMacroTool(macroTool_.get());
    macroTool_->GetTool()->Clear();  // of the contacts of the rib before
    // The start need not lie on the cutter: (15, 15, 0) serves for the plane y = 12, as it picks
    // the square in which to begin.
    StartAt(start);
    // Growing both ways from the start is what takes the rib to the border on either side.
    Grow(1), Grow(-1);
    // rib_ is a member, so it has to be moved out explicitly; this leaves it empty for the next
    // rib.
    return std::move(rib_);
  }
  // Round an upright cylinder whose parameters begin at the angle.
  std::unique_ptr<VyrTopRib> MakeCircle(const VyrMathPoint& centre, double radius, double begin,
                                        const VyrMathPoint& start) {
    // x points at the angle and y is x turned by a quarter, so parameter 0 falls on the angle.
    // With begin = -pi/2 the circle begins at its lowest point, (centre.x, centre.y - radius). The
    // axis starts 5 below the sheets and the height is 10, so the cylinder passes right through z
    // = 0.
    const VyrMathVector x(std::cos(begin), std::sin(begin), 0), y(-x.GetY(), x.GetX(), 0);
    return MakeRib(
        factory_->CreateCylinder(VyrMathAxis(centre + VyrMathVector(0, 0, -5), x, y), radius, 0, Vyr2PI, 0, 10), start);
  }
  // The two numbers are indices of nuplets, counted from 1, in the first and in the second rib.
  struct Crossing {
    VyrMathPoint place;
    int first, second;
  };
  // Runs the two ribs against each other over their whole length and returns what was found, in
  // the order of the run. The ribs stay usable, so a test may call this again with other options
  // on the same pair. Each vertex found is also noted in crossings_ for the clean-up.
  std::vector<Crossing> Cross(VyrTopRib& first, int direction1, VyrTopRib& second, int direction2, bool looksAhead,
                              bool touchingToo = false) {
    VyrIntersectRib crossing(&first, direction1, first.GetStartOfRib(), first.GetEndOfRib(), 1, 0);
    crossing.SetVsRib(&second, direction2, second.GetStartOfRib(), second.GetEndOfRib(), 1, 0);
    crossing.SetMacroTool(macroTool_.get());
    // Both options have to be set before Run, which does the search.
    if (looksAhead) crossing.FindTrueIntersectSolution();
    if (touchingToo) crossing.SearchForTangentIntersections();
    VyrListPtrVyrSupContact pairs;
    VyrRawCollint indices1, indices2;
    crossing.Run(pairs, indices1, indices2);
    EXPECT_EQ(pairs.Size(), indices1.Size());
    EXPECT_EQ(pairs.Size(), indices2.Size());
    std::vector<Crossing> found;
    for (int i = 1; i <= pairs.Size(); ++i) {
      // An entry is an array of two contacts, the first on the first rib and the second on the
      // second. The caller owns it, hence the delete[] below, while the vertex lives on in the
      // body.
      const VyrSupContact* const pair = pairs[i];
      // The index must name the nuplet whose track carries the contact, or a caller would cut the
      // wrong one.
      EXPECT_EQ(pair[0].GetTrackCell(), first.GetNuplet(indices1[i])->GetTrack(1));
      EXPECT_EQ(pair[1].GetTrackCell(), second.GetNuplet(indices2[i])->GetTrack(1));
      EXPECT_EQ(pair[0].GetEndVertex(), pair[1].GetEndVertex());
      found.push_back({pair[0].GetEndVertex()->GetMathPoint(), indices1[i], indices2[i]});
      // Repeated runs can name a vertex again, and it may be destroyed only once.
      crossings_.AppendIfAbsent(pair[0].GetEndVertex());
      delete[] pair;
    }
    return found;
  }
  // An edge on the plane of the middle square.
  VyrEdge* MakeEdge(VyrPCurve* pcurve, bool isOnFace) {
    // The edge runs over the whole pcurve; its limits are converted because the edge is bounded by
    // parameters of the edge curve.
    const VyrCrvLimits limits = pcurve->GetLimits();
    VyrEdgeCurve* const curve = factory_->CreateEdgeCurve({pcurve});
    VyrEdge* const edge = CreateEdgeFromGeometry(body_, curve, curve->ConvertParam(limits.GetLow(), curve),
                                                 curve->ConvertParam(limits.GetHigh(), curve));
    // Without this the edge lies in the plane of the square, but the face is not told of it.
    // MeetEdges depends on that difference.
    if (isOnFace) macroTool_->GetTopologicalOperator().SetCutting(GetMiddle(), edge, pcurve);
    return edge;
  }
  // Looked up by place at each call, so it follows the shell that is set at the time.
  VyrFace* GetMiddle() { return CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {15, 15, 0}); }

  // After the ribs that end there.
  void RemoveCrossings() {
    for (VyrVertex* const vertex : crossings_) macroTool_->GetTopologicalOperator().DestroyVertex(vertex);
    // Emptied so that a second call in the same test does not destroy the vertices again.
    crossings_.RemoveAll();
  }

  // Filled by Cross, and by hand in tests that run VyrIntersectRib themselves.
  VyrListPtrVyrVertex crossings_;
};

}  // namespace

TEST_F(CrossingRibs, MeetInOnePoint) {
  const struct {
    const char* name;
    // The first rib is the line y = 12. The second goes through a and b: from (0, 2) to (1, 3) it
    // is y = x + 2, which meets y = 12 at x = 10, right on a grid line. The line x = 10 runs along
    // that grid line, and y = x passes the grid vertex (10, 10) before it meets the first at (12,
    // 12).
    VyrMathPoint a, b, start, place;
  } cases[] = {{"square", {13, 0, 0}, {13, 1, 0}, {13, 15, 0}, {13, 12, 0}},
               {"aslant", {0, 2, 0}, {1, 3, 0}, {15, 15, 0}, {10, 12, 0}},
               {"along an edge of the grid", {10, 0, 0}, {10, 1, 0}, {5, 15, 0}, {10, 12, 0}},
               {"through a vertex of the grid", {0, 0, 0}, {1, 1, 0}, {15, 15, 0}, {12, 12, 0}}};
  for (const auto& one : cases) {
    // All nine pairs of directions must give the same single crossing.
    for (const int direction1 : {0, 1, -1}) {
      for (const int direction2 : {0, 1, -1}) {
        SCOPED_TRACE(std::string(one.name) + " " + std::to_string(direction1) + " " + std::to_string(direction2));
        // Both ribs are made anew for each pair, so no crossing of an earlier run is left in them.
        auto first = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0}), second = MakeRib(one.a, one.b, one.start);
        // Nothing turns back here, so looking at the next nuplet changes nothing.
        const std::vector<Crossing> found = Cross(*first, direction1, *second, direction2, direction1 == 1);
        EXPECT_EQ(found.size(), 1u);
        // A loop instead of found[0], because the check before it does not stop the test when
        // nothing was found.
        for (const Crossing& crossing : found) EXPECT_LT(crossing.place.DistanceTo(one.place), 1e-6);
        first.reset(), second.reset();
        RemoveCrossings();
      }
    }
  }
}

// The ribs are a line and a circle.
TEST_F(CrossingRibs, MayOnlyTouch) {
  const struct {
    const char* name;
    // The centre is the y of a circle at x = 15, and the line is y = 12. Centre 13 with radius 2
    // is 1 away and crosses twice; centre 14 is exactly 2 away and touches at (15, 12); centre
    // 14.5 is 2.5 away and misses. The small circle is 0.005 away with radius 0.01, so its two
    // crossings are only about 0.017 apart and must not be merged.
    double centre, radius, begin;
    std::size_t crossings, withTouching;
  } cases[] = {{"crossing", 13, 2, 0, 2, 2},
               {"crossing a small one", 12.005, 0.01, 0, 2, 2},
               {"touching", 14, 2, 0, 0, 1},
               {"touching, parameters from elsewhere", 14, 2, 0.3, 0, 1},
               {"touching where it begins", 14, 2, -VyrPIBY2, 0, 1},
               {"touching opposite its beginning", 14, 2, VyrPIBY2, 0, 1},
               {"apart", 14.5, 2, 0, 0, 0}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    auto line = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0});
    auto circle = MakeCircle({15, one.centre, 0}, one.radius, one.begin, {15, 15, 0});
    // A mere touch is left out unless it is asked for, while true crossings are counted in both
    // runs.
    EXPECT_EQ(Cross(*line, 0, *circle, 0, false).size(), one.crossings);
    EXPECT_EQ(Cross(*line, 0, *circle, 0, false, true).size(), one.withTouching);
    line.reset(), circle.reset();
    RemoveCrossings();
  }
}

// The circle passes an edge of the grid there and begins close by.
TEST_F(CrossingRibs, TouchOnceWhereTracksAreShort) {
  const struct {
    VyrMathPoint a, b, start, centre;
    double radius, begin;
  } cases[] = {{{10.597962593, 20, 0},
                {11.565136583, 20.254115079, 0},
                {15, 25, 0},
                {11.368151307, 17.068625389, 0},
                3.030865844,
                1.8100618},
               {{19.101010905, 10, 0},
                {19.712453802, 10.791288559, 0},
                {15, 5, 0},
                {20.741331717, 8.732494616, 0},
                2.072974256,
                2.488815840}};
  for (const auto& one : cases) {
    auto line = MakeRib(one.a, one.b, one.start);
    auto circle = MakeCircle(one.centre, one.radius, one.begin, {15, 15, 0});
    // The place is an end of tracks in both squares, yet it must be reported once.
    EXPECT_EQ(Cross(*line, 0, *circle, 0, false, true).size(), 1u);
    line.reset(), circle.reset();
    RemoveCrossings();
  }
}

// At the edge of the grid that both pass there, the circles run beside each other.
TEST_F(CrossingRibs, CrossCloseToAJointOfBoth) {
  // Two circles of equal radius cross on the line midway between their centres. In the first case
  // the centres are 0.965 apart, and one crossing is at about (19.98, 14.00), just 0.02 from the
  // grid line x = 20 where tracks of both ribs end.
  const struct {
    VyrMathPoint centres[2];
    double radius, begins[2];
  } cases[] = {{{{20.847, 11.4929, 0}, {19.8933, 11.3481, 0}}, 2.65393, {5.70212, 2.64429}},
               {{{19.942294593, 3.71692829, 0}, {19.761373832, 3.59368156, 0}}, 0.288394035, {1.6076, 0.7356}}};
  for (const auto& one : cases) {
    const auto makeCircle = [&](int i) {
      // Both circles reach over x = 20, so they can start in a square of the right column, at the
      // height of their centre.
      return MakeCircle(one.centres[i], one.radius, one.begins[i], {25, one.centres[i].GetY(), 0});
    };
    auto first = makeCircle(0), second = makeCircle(1);
    const std::vector<Crossing> found = Cross(*first, 0, *second, 0, false);
    EXPECT_EQ(found.size(), 2u);
    for (const Crossing& crossing : found) {
      for (const VyrMathPoint& centre : one.centres) {
        // A crossing lies on both circles exactly when it is one radius away from both centres, so
        // no places need to be listed.
        EXPECT_NEAR(crossing.place.DistanceTo(centre), one.radius, factory_->GetResolution());
      }
    }
    first.reset(), second.reset();
    RemoveCrossings();
  }
}

TEST_F(CrossingRibs, CrossInTheGapOfJoinedSheets) {
  // The first sheet ends at x = 10 and the second begins at 10.08. This gap of 0.08 is within the
  // 0.1 given to JoinSheets.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {10.08, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  SetShell(Keep(JoinSheets(sheets, 0.1)), nullptr);
  for (const double slope : {0., 0.3, -0.6}) {
    // The second rib starts in either sheet, so it comes to the gap from the same side as the
    // first or from the other.
    for (const VyrMathPoint& start : {VyrMathPoint(5, 5, 0), VyrMathPoint(15, 5, 0)}) {
      SCOPED_TRACE(testing::Message() << slope << " from " << start.GetX());
      // Both cutters pass through this place, which lies on neither sheet. Their slopes differ by
      // 0.2, so they have no other place in common.
      const VyrMathPoint place(10.03, 5, 0);
      auto first = MakeRib(place, place + VyrMathVector(1, slope, 0), {5, 5, 0}),
           second = MakeRib(place, place + VyrMathVector(1, slope + 0.2, 0), start);
      const std::vector<Crossing> found = Cross(*first, 0, *second, 0, false);
      ASSERT_EQ(found.size(), 1u);
      // No sheet fixes the exact place within the gap, so the gap's width is allowed as error.
      EXPECT_LT(found[0].place.DistanceTo(place), 0.08);
      first.reset(), second.reset();
      RemoveCrossings();
    }
  }
}

// Gaps of 0.1 run along 9.9 to 10 and 19.9 to 20.
TEST_F(CrossingRibs, CrossAndTouchWhereFourSheetsMeet) {
  VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 3, 9.9, 0.1);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  // The 0.15 covers the gap of 0.1 and also the diagonal of the small square between four sheets,
  // which is about 0.141.
  SetShell(Keep(JoinSheets(sheets, 0.15)), nullptr);
  const struct Case {
    const char* name;
    VyrMathPoint place;
    // Directions of the two lines through the place; the second stays empty where a circle is
    // used.
    VyrMathVector ways[2];
    double radius;  // of a circle that touches the first line there, instead of the second one
  } cases[] = {{"both over the square between the sheets", {10, 10, 0}, {{-0.52, 0.85, 0}, {-0.87, 0.48, 0}}, 0},
               {"one nearly along the gap", {19.98, 15, 0}, {{0.01, 1, 0}, {1, -0.4, 0}}, 0},
               {"on a border, one at three degrees to the gap",
                {10, 16.7434, 0},
                {{0.0512, -0.9987, 0}, {-0.6023, -0.7983, 0}},
                0},
               {"on a border, one along it", {10, 13.129, 0}, {{0, 1, 0}, {0.0013, -1, 0}}, 0},
               {"on a border", {5, 10, 0}, {{0.33, -0.95, 0}, {}}, 1.5},
               {"on a border, at a flat slant", {15.4127, 9.9, 0}, {{-0.9977, -0.0685, 0}, {}}, 2.36},
               {"within the gap", {5, 9.95, 0}, {{0.95, 0.33, 0}, {}}, 1.5}};
  const auto meet = [&](const Case& one, bool isExchanged) {
    SCOPED_TRACE(testing::Message() << one.name << (isExchanged ? ", exchanged" : ""));
    // The first way turned left by a quarter. A centre one radius along it makes the circle touch
    // the first line at the place: for (5, 10), way (0.33, -0.95) and radius 1.5 the centre is
    // about (6.42, 10.49).
    const VyrMathVector side(-one.ways[0].GetY(), one.ways[0].GetX(), 0);
    const auto getMiddle = [](const VyrMathPoint& of) {
      // Gives the middle of the square of side 10 that holds the point: (8.96, 11.7) becomes (5,
      // 15).
      return VyrMathPoint(std::floor(of.GetX() / 10) * 10 + 5, std::floor(of.GetY() / 10) * 10 + 5, 0);
    };
    // Looks two steps along the way, since the place itself lies at a gap and would not tell which
    // square to start in.
    auto first = MakeRib(one.place, one.place + one.ways[0], getMiddle(one.place + one.ways[0] * 2));
    const VyrMathPoint centre = one.place + side * (one.radius / side.Norm());
    auto second = one.radius > 0 ? MakeCircle(centre, one.radius, 1, getMiddle(centre))
                                 : MakeRib(one.place, one.place + one.ways[1], getMiddle(one.place + one.ways[1] * 2));
    // Which rib is given first must not change the number of crossings.
    if (isExchanged) std::swap(first, second);
    const std::vector<Crossing> crossings = Cross(*first, 0, *second, 0, false);
    // A touching circle counts for nothing here and for one in the next run, while two lines count
    // once in both.
    EXPECT_EQ(crossings.size(), one.radius > 0 ? 0u : 1u);
    const std::vector<Crossing> all = Cross(*first, 0, *second, 0, false, true);
    // Stops this case before all[0] is read from an empty list; the other cases still run, as only
    // the lambda is left.
    ASSERT_EQ(all.size(), 1u);
    EXPECT_LT(all[0].place.DistanceTo(one.place), 0.3);
    first.reset(), second.reset();
    RemoveCrossings();
  };
  for (const Case& one : cases) {
    for (const bool isExchanged : {false, true}) meet(one, isExchanged);
  }
}

// The second rib is a cubic that changes sides where it touches the line.
TEST_F(CrossingRibs, CrossWithOneTangent) {
  // A single cubic arc with y = 12 + 8(t - 0.5)^3. At t = 0.5 it is at (14.75, 12) with a level
  // tangent, so it touches the line y = 12 and still goes from below it to above it.
  VyrNurbsCurve* const cubic =
      factory_->CreateNurbsCurve(3, {0, 1}, {4, 4}, {{11, 11, -5}, {13.5, 13, -5}, {16, 11, -5}, {18.5, 13, -5}});
  auto line = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0});
  auto curved = MakeRib(factory_->CreateExtrusionSurface(cubic, {0, 0, 1}, 0, 10), {15, 15, 0});
  // Touching is not searched for, and the place must be found all the same because the ribs change
  // sides there.
  EXPECT_EQ(Cross(*line, 0, *curved, 0, false).size(), 1u);
  line.reset(), curved.reset();
  RemoveCrossings();
}

TEST_F(CrossingRibs, OfOneRibMakeItCrossItself) {
  for (const bool isCrossing : {false, true}) {
    SCOPED_TRACE(isCrossing);
    // Without a crossing the other rib stays empty and only the straight one is tested.
    const auto rib = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0}),
               other = isCrossing ? MakeRib({13, 0, 0}, {13, 1, 0}, {13, 15, 0}) : std::make_unique<VyrTopRib>();
    VyrListPtrVyrTopRibNuplet nuplets;
    rib->ExtractNuplets(nuplets);
    // Adds to the same list, so that the nuplets of both lines, which cross at (13, 12), become
    // one rib.
    if (isCrossing) other->ExtractNuplets(nuplets);
    rib->SetList(nuplets, 1, nuplets.Size(), 1);
    EXPECT_EQ(rib->IsAutoIntersecting(1, 0, 0), isCrossing);
  }
}

TEST_F(CrossingRibs, AreMetByTheNupletAfterATurn) {
  // In the middle square the first rib comes to a place on its border and turns back there.
  const VyrMathPoint turn{10, 12, 0};
  // Makes one straight piece of a rib within the middle square. Extracted nuplets belong to the
  // caller, so those in other squares are deleted and the remaining one is handed on.
  const auto makeLeg = [&](const VyrMathPoint& a, const VyrMathPoint& b) {
    const auto rib = MakeRib(a, b, {15, 15, 0});
    VyrListPtrVyrTopRibNuplet nuplets;
    rib->ExtractNuplets(nuplets);
    VyrTopRibNuplet* leg = nullptr;
    for (VyrTopRibNuplet* const nuplet : nuplets) {
      if (nuplet->GetSupp(1)->GetSuppCell() == GetMiddle()) {
        leg = nuplet;
      } else {
        delete nuplet;
      }
    }
    return leg;
  };
  // Runs along the grid line x = 10 and so passes through the turn.
  const auto other = MakeRib({10, 0, 0}, {10, 1, 0}, {5, 15, 0});
  for (const bool looksAhead : {false, true}) {
    SCOPED_TRACE(looksAhead);
    // The first leg comes from (20, 18) to (10, 12), the second goes on to (20, 14). Both lie to
    // the right of x = 10, so the rib reaches the other one without passing it.
    VyrListPtrVyrTopRibNuplet legs{makeLeg({20, 18, 0}, turn), makeLeg(turn, {20, 14, 0})};
    // Seen along the rib, the first leg has to end at the turn and the second to begin there, or
    // the list would not be connected.
    ASSERT_LT(legs[1]->GetEndVertex(1, 1)->GetMathPoint().DistanceTo(turn), 1e-6);
    ASSERT_LT(legs[2]->GetEndVertex(-1, 1)->GetMathPoint().DistanceTo(turn), 1e-6);
    VyrTopRib turning;
    turning.SetMacroTool(macroTool_.get());
    turning.SetList(legs, 1, 2, 1);
    const std::vector<Crossing> found = Cross(turning, 1, *other, 1, looksAhead);
    ASSERT_EQ(found.size(), 1u);
    // The place is the end of nuplet 1 and the beginning of nuplet 2. Looking ahead moves the
    // answer to the second.
    EXPECT_EQ(found[0].first, looksAhead ? 2 : 1);
  }
}

// Where a line crosses two circles, the places are the same for ribs that run together.
TEST_F(CrossingRibs, WithEqualCirclesMakeTheSameCouples) {
  for (const double radius : {2.0, 2.5}) {
    {
      // The inner block ends the ribs before RemoveCrossings is called.
      const auto line = MakeRib({0, 15, 0}, {1, 15, 0}, {15, 15, 0}),
                 circle = MakeCircle({15, 15, 0}, 2, 0, {15, 15, 0}),
                 other = MakeCircle({15, 15, 0}, radius, 1, {15, 15, 0});
      const auto makeCouple = [&](VyrTopRib& second) {
        // Takes the first crossing found; at() throws if there is none instead of reading past the
        // end.
        const Crossing crossing = Cross(*line, 0, second, 0, false).at(0);
        const VyrSupContact contacts[2];
        return std::make_unique<VyrRibContactCouple>(line.get(), &second, contacts, crossing.first, crossing.second);
      };
      // With radius 2 the other circle is the same one begun at 1 radian, so the line meets both
      // at x = 13 and x = 17. With 2.5 the places are x = 12.5 and 17.5, and the couples must
      // differ.
      EXPECT_EQ(makeCouple(*circle)->HasSameNuplets(makeCouple(*other).get()), radius == 2);
    }
    RemoveCrossings();
  }
}

// A rib was parted where another one crosses it: both parts end in the crossing then.
TEST_F(CrossingRibs, CrossWhereOneWasParted) {
  const auto line = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0}),
             whole = MakeRib({10, 12, 0}, {11, 13, 0}, {15, 15, 0});
  VyrListPtrVyrTopRibNuplet nuplets, left, right;
  // Read before the nuplets are taken out, while the rib still has them.
  const int start = whole->GetStartOfRib(), end = whole->GetEndOfRib();
  whole->ExtractNuplets(nuplets);
  for (int i = 1; i <= nuplets.Size(); ++i) {
    // Nuplets outside the effective range go into neither part, so they are deleted here.
    if (i < start || i > end) {
      delete nuplets[i];
    } else {
      (nuplets[i]->GetTrack(1)->GetRepresentativePoint().GetX() < 10 ? left : right).Append(nuplets[i]);
    }
  }
  VyrTopRib parts[2];
  for (VyrTopRib& part : parts) part.SetMacroTool(macroTool_.get());
  parts[0].SetList(left, 1, left.Size(), 1);
  parts[1].SetList(right, 1, right.Size(), 1);
  VyrIntersectRib crossing(line.get(), 0, line->GetStartOfRib(), line->GetEndOfRib(), 1, 0);
  // Only the left part is searched for crossings.
  crossing.SetVsRib(&parts[0], 0, 1, left.Size(), 1, 0);
  // The right part ends at the same place and has to take over the new vertex, though it is not
  // searched itself.
  crossing.AppendRibToSynchronize(&parts[1]);
  VyrListPtrVyrSupContact pairs;
  VyrRawCollint indices1, indices2;
  crossing.Run(pairs, indices1, indices2);
  ASSERT_EQ(pairs.Size(), 1);
  VyrVertex* const vertex = pairs[1][0].GetEndVertex();
  delete[] pairs[1];
  EXPECT_LT(vertex->GetMathPoint().DistanceTo({10, 12, 0}), 1e-6);
  // Compares the vertices themselves, not their places: both parts must end in the very same one,
  // at whichever end.
  for (VyrTopRib& part : parts) EXPECT_TRUE(part.GetEndVertex(1, 1) == vertex || part.GetEndVertex(-1, 1) == vertex);
}

TEST_F(CrossingRibs, DoNotCrossThemselvesWhereTheyWereDivided) {
  const auto rib = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0});
  auto* const track = static_cast<VyrEdge*>(rib->GetNuplet(2)->GetTrack(1));
  VyrCrvParam middle;
  middle.SetParam(0.5, track->GetLimits());
  int before = 0, after = 0;
  // The rib has one nuplet for each of the three squares it passes. Splitting the second at its
  // middle makes four.
  ASSERT_TRUE(rib->Split(2, middle, 1, before, after, true, nullptr, false));
  EXPECT_EQ(rib->GetEffectiveNumberOfNuplets(), 4);
  // The halves share the vertex of the split, which must not pass for a crossing.
  EXPECT_FALSE(rib->IsAutoIntersecting(1, 0, 0));
}

TEST_F(CrossingRibs, ThatCoincideHaveEdgesInCommon) {
  auto first = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0}), second = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0});
  VyrIntersectRib crossing(first.get(), 0, first->GetStartOfRib(), first->GetEndOfRib(), 1, 0);
  crossing.SetVsRib(second.get(), 0, second->GetStartOfRib(), second->GetEndOfRib(), 1, 0);
  VyrListPtrVyrSupContact pairs;
  VyrRawCollint indices1, indices2;
  crossing.Run(pairs, indices1, indices2);
  VyrListPtrVyrEdge edges;
  crossing.GetConfusionEdges(edges);
  double length = 0;
  for (VyrEdge* const edge : edges) length += edge->GetLength();
  // The ribs coincide over three squares of side 10.
  EXPECT_NEAR(length, 30, 1e-6);
  // The vertex is read before its contacts are deleted.
  for (const VyrSupContact* const pair : pairs) crossings_.AppendIfAbsent(pair[0].GetEndVertex()), delete[] pair;
  // The common edges are destroyed first, then the ribs go, and the vertices come last.
  for (VyrEdge* const edge : edges) macroTool_->GetTopologicalOperator().DestroyEdge(edge);
  first.reset(), second.reset();
  RemoveCrossings();
}

TEST_F(CrossingRibs, MeetEdges) {
  auto* const plane = static_cast<VyrPlane*>(GetMiddle()->GetSurface());
  // Parameters of the plane for a point given by x and y, as the pcurves are drawn in parameters.
  const auto at = [&](double x, double y) {
    VyrSurParam param;
    plane->GetParam({x, y, 0}, param);
    return param;
  };
  const struct {
    const char* name;
    VyrPCurve* curve;
    // An edge that is not cutting the face is found only if intersections outside are searched for
    // as well.
    bool isOnFace, searchesOut;
    // The rib is y = 12. The line at x = 13 crosses it when it runs from y = 11 to 14 and misses
    // it from 13 to 14. The circle about (15, 13) with radius 2 is cut at x = 15 - 1.73 and 15 +
    // 1.73.
    int count;
  } cases[] = {{"across", factory_->CreatePLine(plane, at(13, 11), at(13, 14)), true, false, 1},
               {"beside", factory_->CreatePLine(plane, at(13, 13), at(13, 14)), true, false, 0},
               {"not on the face", factory_->CreatePLine(plane, at(13, 11), at(13, 14)), false, false, 0},
               {"not on the face, either", factory_->CreatePLine(plane, at(13, 11), at(13, 14)), false, true, 1},
               {"twice", factory_->CreatePCircle(plane, at(15, 13), 2, 0, 2 * VyrPI), true, false, 2}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    auto rib = MakeRib({0, 12, 0}, {1, 12, 0}, {15, 15, 0});
    VyrEdge* const edge = MakeEdge(one.curve, one.isOnFace);
    VyrIntersectRib crossing(rib.get(), 0, rib->GetStartOfRib(), rib->GetEndOfRib(), 1, 0);
    crossing.SetVsEdge(edge, 0, edge->GetStartVertex(), edge->GetEndVertex(), GetMiddle());
    if (one.searchesOut) crossing.SearchForOutIntersections();
    VyrListPtrVyrSupContact pairs;
    VyrRawCollint indices;
    crossing.Run(pairs, indices);
    EXPECT_EQ(pairs.Size(), one.count);
    // There are parameters to ask for only when something was found.
    if (one.count) {
      VyrCrvParam onEdge, onTrack;
      crossing.GetIntersectionParams(onEdge, onTrack);
      EXPECT_LT(onEdge.GetCurve()->EvalPoint(onEdge).DistanceTo(onTrack.GetCurve()->EvalPoint(onTrack)), 1e-6);
    }
    for (const VyrSupContact* const pair : pairs) {
      EXPECT_NEAR(pair[0].GetEndVertex()->GetMathPoint().GetY(), 12, 1e-6);
      // Against an edge, the first contact of a pair is the one on the edge, unlike with two ribs,
      // where it is on the first rib.
      EXPECT_EQ(pair[0].GetTrackCell(), edge);
      crossings_.AppendIfAbsent(pair[0].GetEndVertex());
      delete[] pair;
    }
    rib.reset();
    // The edge goes after the rib and before the vertices of the crossings.
    macroTool_->GetTopologicalOperator().DestroyEdge(edge);
    RemoveCrossings();
  }
}

TEST_F(CrossingRibs, ThatHoldOnOneBorderMeetWhereTheirFacesDo) {
  VyrFace* const base = GetMiddle();
  VyrEdge* const border = CellAt<VyrEdge>(base, {10, 15, 0});
  // A sloping chamfer along the border, from one y to another.
  const auto makeTrack = [&](double from, double to, double slope) {
    // The plane z = slope * (10 - x), which contains the border x = 10. Chamfers of different
    // slope therefore have only points of that border in common.
    VyrPlane* const shape = Keep(factory_->CreatePlane({10, 0, 0}, {10, 1, 0}, {9, 0, slope}));
    VyrSurface* const chamfer = Keep(factory_->CreateChamferSurface(shape, {}));
    VyrSurParam corners[4];
    const VyrMathPoint places[] = {{10, from, 0}, {10, to, 0}, {8, to, 2 * slope}, {8, from, 2 * slope}};
    for (int i = 0; i < 4; ++i) chamfer->GetParam(places[i], corners[i]);
    // Opposite corners are enough to bound the surface to the rectangle.
    chamfer->SetLimits(VyrSurLimits(corners[0], corners[2]));
    PatchBody patches(*factory_);
    patches.AddFace(chamfer, {patches.MakePolygon(chamfer, {corners, corners + 4})});
    VyrBody* const sheet = Keep(patches.MakeShell());
    body_->AddDomain(sheet->GetDomain(1));
    // The side of the sheet on the border, found by its middle: y = 13.5 for the sheet from 11 to
    // 16.
    VyrEdge* const track = CellAt<VyrEdge>(sheet, {10, (from + to) / 2, 0});
    // Ties the track to the border of the middle square, as it runs along that edge and not
    // through the face.
    macroTool_->GetTopologicalOperator().SetCutting(nullptr, base, border, 2, track, nullptr, nullptr, nullptr,
                                                    nullptr);
    return track;
  };
  // The two tracks share the border from y = 14 to 16.
  VyrEdge *const cutting = makeTrack(11, 16, 1), *const track = makeTrack(14, 19, 2);
  // The nuplet is put together by hand, with the square as its only support and the ready track on
  // it, since no cutter yields a rib along a border like this.
  VyrTopRibNuplet* const nuplet = macroTool_->GetTool()->CreateEmptyNuplet();
  nuplet->SetTool(macroTool_->GetTool());
  nuplet->SetSupport(1, {base, 1, 1, VyrTopRibSupport::kInside});
  nuplet->AddTrack(track, 1, false);
  VyrListPtrVyrTopRibNuplet nuplets{nuplet};
  VyrTopRib rib;
  rib.SetMacroTool(macroTool_.get());
  rib.SetList(nuplets, 1, 1, 1);
  VyrIntersectRib crossing(&rib, 0, 1, 1, 1, 0);
  crossing.SetVsEdge(cutting, 0, cutting->GetStartVertex(), cutting->GetEndVertex(), base);
  VyrListPtrVyrSupContact pairs;
  VyrRawCollint indices;
  crossing.Run(pairs, indices);
  EXPECT_EQ(pairs.Size(), 1);
  for (const VyrSupContact* const pair : pairs) {
    const double y = pair[0].GetEndVertex()->GetMathPoint().GetY();
    // Either end of the common stretch will do, but nothing between them.
    EXPECT_LT(std::min(std::abs(y - 14), std::abs(y - 16)), 1e-6) << y;
    crossings_.AppendIfAbsent(pair[0].GetEndVertex());
    delete[] pair;
  }
  RemoveCrossings();
}
