// Nuplets computed from their solution: where their tracks are cut, and how each piece lies on its supports.
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrCircle.h"
#include "VyrErrors.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrTopologicalOperator.h"
#include "VyrXParam.h"

namespace {

// Most tests hand a ready solution to a nuplet, let it cut the tracks at the borders of the
// supports, and look at the pieces in the lists. Some build the tracks directly with
// CreateRawTracks, which does no such cutting.
class ComputedNuplets : public PlaneRibTest {
protected:
  // A floor and a wall that follow the y-axis over parts of it, and a line on each, 2 away from it.
  void SetFloorAndWall(double floorStart, double floorEnd, double wallStart, double wallEnd) {
    // The floor lies in z = 0 with its normal along z, the wall in x = 0 with its normal along x.
    // Each may cover another part of the y-axis, so that they cut the tracks at different places.
    SetSupports({Keep(MakeSheet(*factory_, {0, floorStart, 0}, {5, 0, 0}, {0, floorEnd - floorStart, 0})),
                 Keep(MakeSheet(*factory_, {0, wallStart, 0}, {0, wallEnd - wallStart, 0}, {0, 0, 5}))});
  }
  // The second line may run against the first one.
  LineGeoNuplet* CreateLines(double start, double end, int side = -1, bool isTurned = false) {
    VyrMathPoint from(0, start, 2), to(0, end, 2);
    // Only the line on the wall is swapped, so the tracks of one solution run in opposite
    // directions while covering the same stretch of y.
    if (isTurned) std::swap(from, to);
    return new LineGeoNuplet({CreateTrack(1, {2, start, 0}, {2, end, 0}), CreateTrack(2, from, to)}, side);
  }
  static double GetY(VyrTopRibNuplet& nuplet, int side, int support) {
    return nuplet.GetEndVertex(side, support)->GetMathPoint().GetY();
  }
};

}  // namespace

TEST_F(ComputedNuplets, AreCutWhereAnySupportEnds) {
  // The tracks go from -4 to 16, the floor from 0 to 8 and the wall from 2 to 12. Each border cuts
  // both tracks, which gives cuts at 0, 2, 8 and 12 and so five pieces. A type of 1 means inside
  // the support and 2 outside: from 0 to 2 the piece is on the floor but not yet on the wall.
  const struct {
    double start, end;
    int onFloor, onWall;
  } expected[] = {{-4, 0, 2, 2}, {0, 2, 1, 2}, {2, 8, 1, 1}, {8, 12, 2, 1}, {12, 16, 2, 2}};
  SetFloorAndWall(0, 8, 2, 12);
  // A side of 1 turns the nuplets against their solution; a computation backwards gives the last one first.
  for (const int side : {-1, 1}) {
    for (const int direction : {1, -1}) {
      for (const bool isTurned : {false, true}) {
        SCOPED_TRACE(testing::Message() << "side " << side << ", direction " << direction << ", turned " << isTurned);
        const auto nuplet = CreateNuplet(CreateLines(-4, 16, side, isTurned));
        VyrArrayOfNupletsLists lists;
        nuplet->ComputeNuplets(direction, lists, nullptr);
        ASSERT_EQ(lists.GetNbLists(), 1);
        ASSERT_EQ(lists.GetNbNupletsInList(1), 5);
        // Tells whether the list begins at y = -4. With side -1 and direction 1 it does, and piece
        // k is number k + 1. With side 1 and direction 1 the list begins at y = 16, so the lowest
        // piece is number 5.
        const bool startsLow = side * direction == -1;
        for (int k = 0; k < 5; ++k) {
          SCOPED_TRACE(k);
          VyrTopRibNuplet& piece = *lists.GetNupletInList(1, startsLow ? k + 1 : 5 - k);
          for (const int support : {1, 2}) {
            // The low end of a piece is at its side -1 when the nuplet runs with y, and at side 1
            // when it is turned; the value of side names it in both cases.
            EXPECT_NEAR(GetY(piece, side, support), expected[k].start, 1e-6);
            EXPECT_NEAR(GetY(piece, -side, support), expected[k].end, 1e-6);
          }
          EXPECT_EQ(piece.GetSolTypeOnSupport(1), expected[k].onFloor);
          EXPECT_EQ(piece.GetSolTypeOnSupport(2), expected[k].onWall);
        }
        lists.CleanNuplets(0, true);
      }
    }
  }
}

// Kinds that divide their tracks get an edge for each piece.
TEST_F(ComputedNuplets, MayHaveEdgesOfTheirOwn) {
  class Dividing : public LineNuplet {
  public:
    using LineNuplet::LineNuplet;
    // Asks for the tracks to be cut into separate edges, which SplitTrackEdge then does.
    bool DoCutAgain() override { return true; }
    void SplitTrackEdge(VyrEdge* edge, VyrCrvParam& param, VyrVertex*& vertex, VyrEdge*& first, VyrEdge*& second,
                        VyrPointOnEdgeCurve*) override {
      int count = 0;
      VyrEdge** const pieces = GetMacroTool()->GetTopologicalOperator().SplitEdge(edge, param, count);
      ASSERT_EQ(count, 2);
      first = pieces[0], second = pieces[1];
      // The vertex at the cut is the end of the first edge, so the order of the two edges matters.
      vertex = first->GetEndVertex();
      // Only the array is released here. The edges in it go on as the tracks of the pieces.
      std::free(pieces);
    }
  };
  SetFloorAndWall(0, 8, 2, 12);
  for (const int side : {-1, 1}) {
    Dividing nuplet(2);
    Prepare(nuplet, CreateLines(-4, 16, side));
    VyrArrayOfNupletsLists lists;
    // With this direction the product of side and direction is -1, so both sides list the pieces
    // from y = -4 upwards and one table of lengths serves for them.
    nuplet.ComputeNuplets(-side, lists, nullptr);
    ASSERT_EQ(lists.GetNbLists(), 1);
    ASSERT_EQ(lists.GetNbNupletsInList(1), 5);
    // The distances between -4, 0, 2, 8, 12 and 16. An edge that was shared and not divided would
    // be 20 long.
    const double lengths[] = {4, 2, 6, 4, 4};
    for (int k = 0; k < 5; ++k) {
      for (const int support : {1, 2}) {
        auto* const track = static_cast<VyrEdge*>(lists.GetNupletInList(1, k + 1)->GetTrack(support));
        EXPECT_NEAR(track->GetLength(), lengths[k], 1e-6) << "piece " << k << " on support " << support;
      }
    }
    lists.CleanNuplets(0, true);
  }
}

// A solution that was skipped keeps its place in the list.
TEST_F(ComputedNuplets, ComeFromEverySolutionThatTheirKindFinds) {
  class Finding : public LineNuplet {
  public:
    using LineNuplet::LineNuplet;
    void ComputeSolutions(int, VyrListPtrVyrTopRibNuplet& solutions, int&, int&) override {
      SetGeoNuplet(first);
      // The nuplet itself is the first solution, the second was skipped and the third is another
      // nuplet. Code that walks through them has to expect the null in between.
      solutions = {this, nullptr, third};
    }
    VyrTopRibGeoNuplet* first;
    VyrTopRibNuplet* third;
  };
  SetFloorAndWall(0, 8, 0, 8);
  Finding nuplet(2);
  // There is no solution yet; ComputeSolutions sets the first one on the nuplet when it is called.
  Prepare(nuplet, nullptr);
  nuplet.first = CreateLines(1, 7);
  // Released, because the nuplet goes into the list of solutions and must not be deleted by this
  // pointer too.
  nuplet.third = CreateNuplet(CreateLines(-3, 4)).release();
  VyrArrayOfNupletsLists lists;
  nuplet.ComputeNuplets(1, lists, nullptr);
  // The skipped solution makes no list. The first, from 1 to 7, stays on both supports and gives
  // one nuplet. The third, from -3 to 4, is cut where they begin at 0 and gives two.
  ASSERT_EQ(lists.GetNbLists(), 2);
  EXPECT_EQ(lists.GetNbNupletsInList(1), 1);
  EXPECT_EQ(lists.GetNbNupletsInList(2), 2);
  lists.CleanNuplets(0, true);
}

// A parallel of a wire, 2 away from it on a sheet that it enters and leaves.
TEST_F(ComputedNuplets, AreCutTogetherWithTheirGuide) {
  // A shift by 2 square to a wire that rises at 45 degrees is sqrt(2) in x and -sqrt(2) in y.
  const double r = std::sqrt(2);
  SetSupports({Keep(MakePolyline(*factory_, {{4, 1, 0}, {10, 7, 0}})),
               Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 8, 0}))});
  VyrEdgeCurve* const guide = static_cast<VyrEdge*>(GetCell(1))->GetCurve();
  for (const int direction : {1, -1}) {
    const auto nuplet = CreateNuplet(new LineGeoNuplet({guide, CreateTrack(2, {4 + r, 1 - r, 0}, {10 + r, 7 - r, 0})}));
    VyrArrayOfNupletsLists lists;
    nuplet->ComputeNuplets(direction, lists, nullptr);
    ASSERT_EQ(lists.GetNbLists(), 1);
    ASSERT_EQ(lists.GetNbNupletsInList(1), 3);
    // The middle piece is number 2 whichever way the list was computed.
    VyrTopRibNuplet& inside = *lists.GetNupletInList(1, 2);
    EXPECT_EQ(inside.GetSolTypeOnSupport(1), 1);
    EXPECT_EQ(inside.GetSolTypeOnSupport(2), 1);
    // The parallel enters the sheet at (5.83, 0) and leaves it at (10, 4.17). The guide is cut
    // square across from there, one shift back: at y = 1.41 and at y = 5.59. The wire does not end
    // at either place, so only the sheet can have caused the cuts.
    EXPECT_NEAR(GetY(inside, -1, 1), r, 1e-6);
    EXPECT_NEAR(GetY(inside, 1, 1), 7 - r, 1e-6);
    EXPECT_LT(inside.GetEndVertex(-1, 2)->GetMathPoint().DistanceTo({3 + 2 * r, 0, 0}), 1e-6);
    EXPECT_LT(inside.GetEndVertex(1, 2)->GetMathPoint().DistanceTo({10, 7 - 2 * r, 0}), 1e-6);
    // Only the support of the guide follows the direction; the sheet keeps its orientation, as the
    // next line checks.
    EXPECT_EQ(nuplet->GetSupp(1)->GetOrientation(), direction) << "the rib goes back along the guide";
    EXPECT_EQ(nuplet->GetSupp(2)->GetOrientation(), 1);
    lists.CleanNuplets(0, true);
  }
}

// Such a solution is built once each way, unless its ends are known.
TEST_F(ComputedNuplets, ComeTwiceWhenTheirSenseIsOpen) {
  SetFloorAndWall(0, 8, 0, 8);
  // A side of 0 leaves open which way the nuplet runs. Cloning has to be enabled so that each way
  // can have a solution of its own.
  LineGeoNuplet* const lines = CreateLines(1, 7, 0);
  lines->SetEnableCloning(true);
  const auto nuplet = CreateNuplet(lines);
  VyrArrayOfNupletsLists lists;
  nuplet->ComputeNuplets(1, lists, nullptr);
  ASSERT_EQ(lists.GetNbLists(), 2);
  VyrTopRibNuplet &one = *lists.GetNupletInList(1, 1), &other = *lists.GetNupletInList(2, 1);
  // The two know each other, so whoever drops one of them must mind the pointer in the other.
  EXPECT_EQ(one.GetCloneNuplet(), &other);
  EXPECT_EQ(other.GetCloneNuplet(), &one);
  for (const int support : {1, 2}) {
    // Both cover 1 to 7, but what is the start of one is the end of the other.
    EXPECT_NEAR(GetY(one, -1, support), 1, 1e-6);
    EXPECT_NEAR(GetY(other, -1, support), 7, 1e-6);
  }
  lists.CleanNuplets(0, true);
}

TEST_F(ComputedNuplets, KeepOneVertexBesideEveryPiece) {
  SetFloorAndWall(0, 8, 0, 8);
  VyrVertex* const corner = VyrCellsOf<VyrVertex>(GetFace(2))[1];
  const auto nuplet = CreateNuplet(nullptr);
  // The second support is a vertex now, not the wall, and the solution has a point there in place
  // of a curve.
  nuplet->SetSupport(2, {corner, 1, 1, 0});
  nuplet->SetGeoNuplet(new LineGeoNuplet({CreateTrack(1, {2, -4, 0}, {2, 10, 0}), corner->GetPoint()}));
  VyrArrayOfNupletsLists lists;
  nuplet->ComputeNuplets(1, lists, nullptr);
  ASSERT_EQ(lists.GetNbLists(), 1);
  // Only the floor cuts, at 0 and 8. The point cannot be divided, so each of the three pieces
  // keeps it whole and counts as inside on that support.
  ASSERT_EQ(lists.GetNbNupletsInList(1), 3);
  for (VyrTopRibNuplet* const piece : lists.GetList(1)) {
    EXPECT_TRUE(piece->IsVertexTrack(2));
    EXPECT_EQ(piece->GetSolTypeOnSupport(2), 1);
  }
  lists.CleanNuplets(0, true);
}

TEST_F(ComputedNuplets, HalveATrackThatIsClosed) {
  SetSupports({Keep(MakeSheet(*factory_, {-5, -5, 0}, {10, 0, 0}, {0, 10, 0}))});
  auto* const plane = static_cast<VyrPlane*>(GetFace(1)->GetSurface());
  VyrSurParam centre;
  plane->GetParam(VyrMathO, centre);
  // The circle has a radius of 3 and the sheet reaches 5 to each side, so no border cuts it. The
  // two pieces come from its being closed.
  const auto nuplet = CreateNuplet(
      new LineGeoNuplet({factory_->CreateEdgeCurve({factory_->CreatePCircle(plane, centre, 3, 0, Vyr2PI)})}));
  VyrArrayOfNupletsLists lists;
  nuplet->ComputeNuplets(1, lists, nullptr);
  ASSERT_EQ(lists.GetNbLists(), 1);
  ASSERT_EQ(lists.GetNbNupletsInList(1), 2);
  for (VyrTopRibNuplet* const half : lists.GetList(1)) {
    // Half of the circumference 6 pi.
    EXPECT_NEAR(static_cast<VyrEdge*>(half->GetTrack(1))->GetLength(), 3 * VyrPI, 1e-6);
    // The solution behind a half is still the whole circle, so its being closed says nothing about
    // the ends of the nuplet.
    EXPECT_TRUE(half->GetGeoNuplet()->IsClosed());
    EXPECT_FALSE(half->IsDegenerate(0.001, 0));
  }
  lists.CleanNuplets(0, true);
}

TEST_F(ComputedNuplets, LeaveNoCellsWhenTheCutFails) {
  class Failing : public LineNuplet {
  public:
    using LineNuplet::LineNuplet;
    void CreateResultingNuplets(int direction, const std::vector<VyrListPtrVyrCell>& cells,
                                const std::vector<VyrRawCollint>& types, const std::vector<VyrListPtrVyrCell>& faces,
                                VyrListPtrVyrPointOnNuplet& points, VyrListPtrVyrTopRibNuplet& nuplets) override {
      // The inherited work comes first, so that the pieces and their cells exist when the error is
      // thrown and there is something to remove.
      LineNuplet::CreateResultingNuplets(direction, cells, types, faces, points, nuplets);
      throw QuillonInternalError(QuillonFault::NoGeometry);
    }
  };
  SetFloorAndWall(0, 8, 2, 12);
  Failing nuplet(2);
  Prepare(nuplet, CreateLines(-4, 16));
  const auto countCells = [&] {
    int count = 0;
    // Walks through every object of the factory and not only through the cells of one body, so
    // that cells left anywhere are noticed.
    for (VyrGeometry* object = factory_->Next(nullptr); object; object = factory_->Next(object)) {
      count += object->IsATypeOf(VyrCell::kTypeId);
    }
    return count;
  };
  // Counted after the supports and the solution are in place, so that only cells from the
  // computation can make a difference.
  const int before = countCells();
  VyrArrayOfNupletsLists lists;
  EXPECT_THROW(nuplet.ComputeNuplets(1, lists, nullptr), QuillonInternalError);
  EXPECT_TRUE(lists.IsEmpty());
  EXPECT_EQ(countCells(), before);
}

TEST_F(ComputedNuplets, BecomePointsWhereTheirLinesVanish) {
  SetFloorAndWall(0, 8, 0, 8);
  // The lines are 0.0005 and 0.002 long, one on either side of the length below which a track
  // becomes a point.
  const struct {
    double end;
    bool isPoint;
  } cases[] = {{3.0005, true}, {3.002, false}};
  for (const auto& c : cases) {
    const auto nuplet = CreateNuplet(CreateLines(3, c.end));
    // CreateRawTracks is called without ComputeNuplets here, so the test gives the common track
    // its orientation first. The other tests that call it directly do the same.
    nuplet->GetGeoNuplet()->SetCommonTrackOrientation(1);
    // A solution counts its tracks from 0, while the supports of a nuplet count from 1.
    auto* const line = static_cast<VyrEdgeCurve*>(nuplet->GetGeoNuplet()->GetTrack(0));
    VyrVertex* const vertex = body_->CreateVertex(
        factory_->CreateMacroPoint({factory_->CreatePointOnEdgeCurve(line, line, line->GetLimits().GetLow())}));
    // Only the first support knows a vertex before the tracks are made, and a short line collapses
    // onto it. The second has none, so its short edge is reported as one that must be fixed.
    nuplet->AddEndVertex(-1, vertex, 1);
    ASSERT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
    EXPECT_EQ(nuplet->IsVertexTrack(1), c.isPoint);
    EXPECT_EQ(nuplet->DegenerateTrackEdgeMustBeFixed(2, false), c.isPoint);
  }
}

TEST_F(ComputedNuplets, KnowPlacesNormalsAndTangents) {
  SetFloorAndWall(0, 8, 0, 8);
  for (const int side : {-1, 1}) {
    const auto nuplet = CreateNuplet(CreateLines(1, 7, side));
    // Turns the normal on the wall from (1, 0, 0) to (-1, 0, 0), while the floor keeps its own. An
    // orientation that was ignored, or applied to both, would show in the normals below.
    nuplet->GetSupp(2)->SwitchOrientation();
    // The opposite of side puts y = 1 at the nuplet's end called side in both rounds, so the
    // expected places are the same.
    nuplet->GetGeoNuplet()->SetCommonTrackOrientation(static_cast<short>(-side));
    ASSERT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
    VyrMathPoint place;
    VyrMathVector normal, tangent;
    ASSERT_TRUE(nuplet->EvalOnNuplet(side, 1, 3, place, normal, nullptr, nullptr));
    EXPECT_LT(place.DistanceTo({2, 1, 0}), 1e-6);
    EXPECT_EQ(normal, VyrMathVector(0, 0, 1));
    ASSERT_TRUE(nuplet->EvalOnNuplet(-side, 2, 3, place, normal, nullptr, nullptr));
    EXPECT_LT(place.DistanceTo({0, 7, 2}), 1e-6);
    EXPECT_EQ(normal, VyrMathVector(-1, 0, 0));
    ASSERT_TRUE(nuplet->EvalTangentOnNuplet(side, 2, tangent));
    // At the low end the tangent is along -y, so it leads out of the nuplet and not along it.
    EXPECT_LT((tangent - VyrMathVector(0, -1, 0)).Norm(), 1e-6);
    // The vertex at (2, 7, 0) is the nearest one, 1 away.
    EXPECT_NEAR(nuplet->MinimalDistanceBetweenEndVerticesAndPoint({2, 8, 0}), 1, 1e-6);
  }
}

// An edge is measured against the line between the contact points, and beyond its ends against these.
TEST_F(ComputedNuplets, KnowEdgesThatRunAlongThem) {
  SetFloorAndWall(0, 8, 0, 8);
  const auto nuplet = CreateNuplet(CreateLines(1, 7));
  nuplet->GetGeoNuplet()->SetCommonTrackOrientation(1);
  ASSERT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
  // A section has its contacts at x = 2 on the floor and z = 2 on the wall, and the line between
  // them is x + z = 2. The edge at (2, 2) is 2 / sqrt(2) away from it. The one at (3, -1) lies on
  // the same line but past the contact, so it is measured to (2, 0), again sqrt(2). The last edge
  // begins at y = 9, after the nuplet has ended at 7.
  const struct {
    const char* name;
    VyrMathPoint from, to;
    double distance;  // negative when it does not match
  } cases[] = {{"between the tracks", {1, 0, 1}, {1, 8, 1}, 0},
               {"above them", {2, 0, 2}, {2, 8, 2}, std::sqrt(2)},
               {"beyond the track on the floor", {3, 0, -1}, {3, 8, -1}, std::sqrt(2)},
               {"short, between two sections", {1, 3.2, 1}, {1, 3.6, 1}, 0},
               {"across, through both tracks", {3, 4, -1}, {-1, 4, 3}, 0},
               {"too far away", {6, 0, 6}, {6, 8, 6}, -1},
               {"beyond the end", {1, 9, 1}, {1, 12, 1}, -1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrEdge* const edge = VyrCellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {c.from, c.to})))[1];
    // The distance is left alone when an edge does not match, and 5 is not among the expected
    // results, so a value written by mistake would show. The last argument must keep its 42 in
    // each case.
    double distance = 5, unused = 42;
    EXPECT_EQ(nuplet->EdgeMatching(edge, distance, unused), c.distance >= 0);
    EXPECT_NEAR(distance, c.distance >= 0 ? c.distance : 5, 1e-6);
    EXPECT_EQ(unused, 42);
  }
}

// Two sheets face each other, so that only the arcs of the solution tell its cross-sections. This kind takes edges
// beyond its ends, too.
TEST_F(ComputedNuplets, KnowEdgesThatRunAlongTheirArcs) {
  class ArcNuplet : public LineNuplet {
    using LineNuplet::LineNuplet;
    bool GetIsoparametricCurve(int, VyrCrvParam& at, int support, int, VyrCurve*& curve, VyrCrvLimits&,
                               short&) override {
      // A support number counts from 1 and a track from 0, hence the subtraction.
      const VyrMathPoint start = static_cast<VyrCurve*>(GetGeoNuplet()->GetTrack(support - 1))->EvalPoint(at);
      const VyrMathPoint centre = start + VyrMathVector(0, 0, 1);
      // The circle lies across the tracks, in the plane of x and z. From the lower track its
      // centre is halfway between the sheets, so it touches both.
      curve = GetFactory()->CreateCircle(VyrMathPlane(centre, {1, 0, 0}, {0, 0, 1}), 1);
      return true;
    }
    bool CheckEdgeMatchingForShiftedTracks(VyrEdge*, VyrMathPoint&, int, VyrMathPoint*, VyrSurParam*,
                                           VyrMathDirection*) override {
      return true;
    }
  };
  // The vectors of the upper sheet are given in the other order, which turns its normal down
  // towards the lower one.
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {5, 0, 0}, {0, 8, 0})),
               Keep(MakeSheet(*factory_, {0, 0, 2}, {0, 8, 0}, {5, 0, 0}))});
  ArcNuplet nuplet(2);
  Prepare(nuplet, new LineGeoNuplet({CreateTrack(1, {2, 1, 0}, {2, 7, 0}), CreateTrack(2, {2, 1, 2}, {2, 7, 2})}));
  nuplet.GetGeoNuplet()->SetCommonTrackOrientation(1);
  ASSERT_TRUE(nuplet.CreateRawTracks(1, false));
  const struct {
    VyrMathPoint from, to;
    bool isBeyond;
    double distance;
  } cases[] = {{{3, 0, 1}, {3, 8, 1}, false, 1}, {{2, 9, 1}, {2, 11, 1}, true, std::hypot(6, 1)}};
  // The first edge is beside the middle of the nuplet, 1 away from the line between its contacts
  // at x = 2. The second lies from y = 9 to 11, past the end at 7. From the middle of the lower
  // track, (2, 4, 0), to the middle of this edge, (2, 10, 1), it is hypot(6, 1), about 6.08.
  for (const auto& c : cases) {
    VyrEdge* const edge = VyrCellsOf<VyrEdge>(Keep(MakePolyline(*factory_, {c.from, c.to})))[1];
    double distance = 10, unused = 0;
    EXPECT_EQ(nuplet.EdgeMatching(edge, distance, unused, false), !c.isBeyond);
    // The call before may have changed the distance, so it is set to 10 again inside this one.
    // With true as the last argument, edges beyond the ends match too.
    EXPECT_TRUE(nuplet.EdgeMatching(edge, distance = 10, unused, true));
    EXPECT_NEAR(distance, c.distance, 1e-6);
  }
}

// A sheet that rises by 30 degrees beyond the end of the floor.
TEST_F(ComputedNuplets, MeasureTheStepToTheNextSupport) {
  const double rise = VyrPI / 6;
  SetSupports({Keep(MakeStrip(*factory_, {{0, 0, 0}, {5, 0, 0}, {5 + 5 * std::cos(rise), 0, 5 * std::sin(rise)}}))});
  // The track runs straight on in the plane of the floor, from x = 1 to 8, while the strip bends
  // upwards at x = 5. It is cut there, and the second piece lies outside.
  const auto nuplet = CreateNuplet(new LineGeoNuplet({CreateTrack(1, {1, 3, 0}, {8, 3, 0})}));
  VyrArrayOfNupletsLists lists;
  nuplet->ComputeNuplets(1, lists, nullptr);
  ASSERT_EQ(lists.GetNbNupletsInList(1), 2);
  VyrTopRibNuplet& piece = *lists.GetNupletInList(1, 1);
  VyrTopRibSupport next(VyrCellsOf<VyrFace>(macroTool_->GetSupportDomain(1))[2], 1, 1, 0);
  // The rising face becomes a candidate for the end at x = 5. GetGapMax compares the piece with
  // this support, so it has to be added before.
  piece.GetNupletCand(1)->ReadSupCandidate(0)->Add(&next, false, true);
  double gap = 0, angle = 0;
  VyrMathVector gapDirection, axis;
  EXPECT_TRUE(piece.GetGapMax(1, 1, 3, gap, angle, &gapDirection, &axis));
  // The angle, the gap and the length of the axis along y all come to pi / 6, about 0.524. The
  // bend runs along y, and the sign of the axis is left open.
  EXPECT_NEAR(angle, rise, 1e-6);
  EXPECT_NEAR(gap, rise, 1e-6);
  EXPECT_NEAR(std::abs(axis.GetY()), rise, 1e-6);
  EXPECT_FALSE(piece.GetGapMax(1, 1, gap)) << "both meet at one place";
  EXPECT_FALSE(piece.GetGapMax(-1, 1, 3, gap, angle, nullptr, nullptr)) << "the start lies inside";
  lists.CleanNuplets(0, true);
}

TEST_F(ComputedNuplets, StartAtTheContactOfTheirTool) {
  SetFloorAndWall(0, 8, 0, 8);
  VyrTopRibTool& tool = *macroTool_->GetTool();
  const VyrMathPoint places[] = {{2, 3, 0}, {0, 3, 2}};
  // One contact for each support, stored from 0 while the supports count from 1. Both are at y =
  // 3, inside the lines that go from 1 to 10.
  auto contacts = std::make_unique<VyrSupContact[]>(2);
  for (int i = 1; i <= 2; ++i) {
    VyrSurParam at;
    GetFace(i)->GetSurface()->GetParam(places[i - 1], at);
    VyrPoint* const point = factory_->CreatePointOnSurface(GetFace(i)->GetSurface(), at);
    // A contact joins a vertex with the cell it lies on, and the tool also gets the parameters of
    // the same place. The two have to agree.
    contacts[i - 1] = VyrSupContact(body_->CreateVertex(factory_->CreateMacroPoint({point})), GetFace(i));
    *tool.GetContactXParam(0, i) = VyrXParam(at);
  }
  tool.SetInitContact(std::move(contacts));
  tool.SetTopQuality(0, true);
  const auto nuplet = CreateNuplet(CreateLines(1, 10));
  VyrArrayOfNupletsLists lists;
  nuplet->ComputeNuplets(1, lists, nullptr);
  ASSERT_EQ(lists.GetNbLists(), 1);
  // The stretch from 1 to 3 before the contact is dropped. What remains is cut at the border, into
  // 3 to 8 and 8 to 10.
  ASSERT_EQ(lists.GetNbNupletsInList(1), 2);
  for (const int support : {1, 2}) {
    EXPECT_NEAR(GetY(*lists.GetNupletInList(1, 1), -1, support), 3, 1e-6);
    EXPECT_NEAR(GetY(*lists.GetNupletInList(1, 1), 1, support), 8, 1e-6);
  }
  lists.CleanNuplets(0, true);
  tool.Clear();
}

TEST_F(ComputedNuplets, KnowWhenTheirTrackCrossesItself) {
  SetSupports({Keep(MakeSheet(*factory_, {-5, -5, 0}, {20, 0, 0}, {0, 20, 0}))});
  VyrSurface* const plane = GetFace(1)->GetSurface();
  // With -3 the inner poles are at x = 5 and x = -1, in reverse order, and the curve makes a loop.
  // With 3 they are at -1 and 5, and it only bulges.
  const double turns[] = {-3, 3};  // of the inner poles, in x
  for (const double turn : turns) {
    std::vector<VyrSurParam> poles;
    for (const VyrMathPoint& pole : {VyrMathPoint(0, 0), {2 - turn, 4}, {2 + turn, 4}, {4, 0}}) {
      VyrSurParam at;
      plane->GetParam(pole, at);
      poles.push_back(at);
    }
    // Four poles with fourfold knots at both ends give a single cubic piece, which begins at the
    // first pole and ends at the last.
    VyrPNurbsCurve* const curve = factory_->CreatePNurbsCurve(plane, 3, {0, 1}, {4, 4}, poles);
    const auto nuplet = CreateNuplet(new LineGeoNuplet({factory_->CreateEdgeCurve({curve})}));
    nuplet->GetGeoNuplet()->SetCommonTrackOrientation(1);
    ASSERT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
    EXPECT_EQ(nuplet->IsAutoIntersecting(1), turn < 0);
  }
}

TEST_F(ComputedNuplets, KnowTheEdgeAlongWhichTheyRun) {
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {5, 0, 0}, {0, 8, 0}))});
  VyrEdge* const border = CellAt<VyrEdge>(GetFace(1), {5, 4, 0});
  // Both lines go from y = -1 to 9 and are cut at 0 and 8, so there are three pieces either way.
  // Only the line at x = 5 has its middle piece on the border of the sheet.
  const struct {
    double x;
    bool isConfused;
  } cases[] = {{5, true}, {4, false}};
  for (const auto& c : cases) {
    const auto nuplet = CreateNuplet(new LineGeoNuplet({CreateTrack(1, {c.x, -1, 0}, {c.x, 9, 0})}));
    VyrArrayOfNupletsLists lists;
    nuplet->ComputeNuplets(1, lists, nullptr);
    ASSERT_EQ(lists.GetNbNupletsInList(1), 3);
    VyrTopRibNuplet& along = *lists.GetNupletInList(1, 2);
    VyrCell* edge = nullptr;
    EXPECT_EQ(along.IsConfused(1, &edge), c.isConfused);
    EXPECT_EQ(edge, c.isConfused ? border : nullptr);
    VyrListPtrVyrCell edges;
    // Inside is enough here, so both lines pass. The list has an entry for the support even when
    // there is no edge, and it is null for x = 4.
    EXPECT_TRUE(along.IsInOrConfused(0, &edges, false));
    EXPECT_EQ(edges[1], edge);
    // The first piece lies before the sheet, from y = -1 to 0, and so is neither inside nor along
    // an edge.
    EXPECT_FALSE(lists.GetNupletInList(1, 1)->IsInOrConfused(1, nullptr, false));
    lists.CleanNuplets(0, true);
  }
}

TEST_F(ComputedNuplets, HoldOthersThatEndOnThem) {
  SetFloorAndWall(0, 8, 0, 8);
  const auto compute = [&](double start, double end) {
    const auto nuplet = CreateNuplet(CreateLines(start, end));
    VyrArrayOfNupletsLists lists;
    nuplet->ComputeNuplets(1, lists, nullptr);
    // The only nuplet of the list goes to the caller, who deletes it, so this list is not cleaned
    // as in the other tests.
    return std::unique_ptr<VyrTopRibNuplet>(lists.GetNupletInList(1, 1));
  };
  const auto nuplet = compute(1, 5), inner = compute(2, 4), ahead = compute(4, 7);
  // The first argument says which end of the other nuplet is looked at. The inner one ends at 4,
  // between 1 and 5. The one ahead ends at 7, outside, but begins at 4, inside.
  EXPECT_TRUE(nuplet->Contains(1, inner.get()));
  EXPECT_FALSE(nuplet->Contains(1, ahead.get()));
  EXPECT_TRUE(nuplet->Contains(-1, ahead.get()));
}

// The track passes the contact twice; the guide tells which time is meant.
TEST_F(ComputedNuplets, StartWhereTheirGuideSays) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrSurface* const plane = VyrCellsOf<VyrFace>(sheet)[1]->GetSurface();
  std::vector<VyrSurParam> poles;
  for (const VyrMathPoint& pole : {VyrMathPoint(0, 0), {5, 4}, {-1, 4}, {4, 0}}) {
    plane->GetParam(pole, poles.emplace_back());
  }
  VyrPNurbsCurve* const loop = factory_->CreatePNurbsCurve(plane, 3, {0, 1}, {4, 4}, poles);
  const double length = loop->GetLimits().GetHigh().GetParam();
  // On the curve x(t) = 15t - 33t^2 + 22t^3, which is 2 at t = 0.5 and where 22t^2 - 22t + 4 = 0.
  // That gives t = 0.5 - sqrt(3 / 44), about 0.239, and 0.761 on the other side. The height 12t(1
  // - t) is the same at both, so the curve crosses itself there.
  const double crossing = (0.5 - std::sqrt(3 / 44.)) * length;  // x = 2 there, in the middle, and as far beyond it
  const VyrCrvParam first(crossing, loop);
  // The test means something only if both parameters lead to one place, so this is made sure of
  // first.
  ASSERT_LT(loop->EvalPoint(first).DistanceTo(loop->EvalPoint(VyrCrvParam(length - crossing, loop))), 1e-6);
  // The wire is as long as the range of the loop's parameter, so equal parameters belong together
  // and the contact on the wire stands for one passage only.
  SetSupports({Keep(MakePolyline(*factory_, {{0, -1, 0}, {length, -1, 0}})), sheet});
  auto* const wire = static_cast<VyrEdge*>(GetCell(1));

  VyrTopRibTool& tool = *macroTool_->GetTool();
  auto contacts = std::make_unique<VyrSupContact[]>(2);
  const VyrCrvParam onWire(crossing, wire->GetCurve());
  VyrPoint* const points[] = {factory_->CreatePointOnEdgeCurve(wire->GetCurve(), wire->GetCurve(), onWire),
                              factory_->CreatePointOnSurface(plane, loop->EvalSurParam(first))};
  // The contact on the sheet fits both passages, 0.239 and 0.761. Only the one on the wire decides
  // between them.
  for (int i = 0; i < 2; ++i) {
    contacts[i] = VyrSupContact(body_->CreateVertex(factory_->CreateMacroPoint({points[i]})), GetCell(i + 1));
  }
  *tool.GetContactXParam(0, 1) = VyrXParam(onWire);
  *tool.GetContactXParam(0, 2) = VyrXParam(loop->EvalSurParam(first));
  tool.SetInitContact(std::move(contacts));
  tool.SetTopQuality(0, true);
  const auto nuplet = CreateNuplet(new LineGeoNuplet({wire->GetCurve(), factory_->CreateEdgeCurve({loop})}));
  VyrArrayOfNupletsLists lists;
  nuplet->ComputeNuplets(1, lists, nullptr);
  ASSERT_EQ(lists.GetNbNupletsInList(1), 1);
  const auto* const track = static_cast<VyrEdge*>(lists.GetNupletInList(1, 1)->GetTrack(2));
  // A start at the second passage would give about 0.761 of the length instead of 0.239.
  EXPECT_NEAR(track->GetLimits().GetLow().GetParam(), crossing, 1e-6);
  lists.CleanNuplets(0, true);
  tool.Clear();
}

// Round the corner of a guide the parallel is an arc, while the guide's track is a point.
TEST_F(ComputedNuplets, TurnAroundAPointOfTheirGuide) {
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{2, 5, 0}, {5, 5, 0}}));
  SetSupports({guide, Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}))});
  auto* const plane = static_cast<VyrPlane*>(GetFace(2)->GetSurface());
  VyrEdgeCurve* const line = static_cast<VyrEdge*>(GetCell(1))->GetCurve();
  // The corner has the same place in both rounds. What differs is the geometry that carries it: a
  // point on the guide's curve counts as inside the guide, a point on the plane as outside,
  // although it coincides with the end of the wire.
  for (const bool isOnGuide : {true, false}) {
    VyrSurParam centre;
    plane->GetParam({5, 5, 0}, centre);
    VyrCrvParam end;
    line->GetParam({5, 5, 0}, end);
    // The two calls give different classes of point, so one is cast to the common base that the
    // other branch can convert to.
    VyrPoint* const corner = isOnGuide ? static_cast<VyrPoint*>(factory_->CreatePointOnEdgeCurve(line, line, end))
                                       : factory_->CreatePointOnSurface(plane, centre);
    VyrEdgeCurve* const arc = factory_->CreateEdgeCurve({factory_->CreatePCircle(plane, centre, 3, 0, VyrPIBY2)});
    VyrArrayOfNupletsLists lists;
    // The nuplet that computes is a temporary and is gone after this statement, so the checks
    // below use only what is in the list.
    CreateNuplet(new LineGeoNuplet({factory_->CreateMacroPoint({corner}), arc}))->ComputeNuplets(1, lists, nullptr);
    ASSERT_EQ(lists.GetNbLists(), 1);
    ASSERT_EQ(lists.GetNbNupletsInList(1), 1);
    VyrTopRibNuplet& nuplet = *lists.GetNupletInList(1, 1);
    EXPECT_TRUE(nuplet.IsVertexTrack(1));
    EXPECT_EQ(nuplet.GetSolTypeOnSupport(1), isOnGuide ? VyrTopRibSupport::kInside : VyrTopRibSupport::kOutside);
    // A quarter of a circle with radius 3. It stays on the sheet, which reaches 5 from the corner,
    // so it is not cut.
    EXPECT_NEAR(static_cast<VyrEdge*>(nuplet.GetTrack(2))->GetLength(), 1.5 * VyrPI, 1e-6);
    lists.CleanNuplets(0, true);
  }
}
