/*
 * A chain of edges is treated here as one long curve on which places are found by length and
 * lengths by place. GetExtremity supplies an edge index and a parameter, CalcPosition moves that
 * pair along the chain, Evaluate turns it into a point, and CalcCrvDistance measures between two
 * places. Chains come from a wire or from a list of edges, and the last test walks along the track
 * of a grown rib. The expected values follow from simple polylines and a circle.
 */
#include "InnerNames.h"

// Places and lengths along a chain of edges.
#include "CellsTest.h"
#include "RibWireUtilities.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"

namespace {

class ChainLengths : public CellsTest {
protected:
  // The body is registered with Keep first, because the returned wire belongs to it and must not
  // outlive it.
  VyrWire* GetWire(VyrBody* body) { return static_cast<VyrWire*>(Keep(body)->GetDomain(1)); }
  // Edges of 2, 3 and 5, up, aside and up again.
  VyrWire* MakeSteps() { return GetWire(MakePolyline(*factory_, {{0, 0, 0}, {0, 2, 0}, {3, 2, 0}, {3, 7, 0}})); }
  // The radius is 4 and there are four arcs, so each is 2 pi long and a whole turn is 8 pi.
  VyrWire* MakeCircle() { return GetWire(MakeArcs(*factory_, VyrMathAxis(), 4, 0, 2 * VyrPI, 4)); }
  // The vertex chooses the end at which the chain begins. One that is no end of the wire yields
  // null.
  std::unique_ptr<WireUtilities> Make(VyrWire* wire, VyrVertex* from = nullptr) {
    return WireUtilities::CreateWireUtilities(wire, from, factory_, level_);
  }
  // Where a walk from an end of the chain arrives, and back again by the same length.
  void Walk(const WireUtilities& chain, double length, int direction, int edge, const VyrMathPoint& place) {
    SCOPED_TRACE(std::to_string(length) + " towards " + std::to_string(direction));
    int start = 0, index = 0, back = 0;
    VyrCrvParam from, at, home;
    VyrMathPoint startPoint, point;
    // The direction is that of the walk to come: 1 gives the beginning of the chain and -1 its far
    // end.
    ASSERT_TRUE(chain.GetExtremity(direction, start, from, &startPoint));
    ASSERT_TRUE(chain.CalcPosition(start, from, length, direction, index, at));
    EXPECT_EQ(index, edge);
    ASSERT_TRUE(chain.Evaluate(index, at, &point));
    EXPECT_LT(point.DistanceTo(place), 1e-6);
    double distance = 0;
    EXPECT_TRUE(chain.CalcCrvDistance(start, from, index, at, direction, distance));
    EXPECT_NEAR(distance, length, 1e-6);
    // The way back starts from the computed place with the sign turned, so an error in either
    // direction shows in the final point.
    ASSERT_TRUE(chain.CalcPosition(index, at, length, -direction, back, home));
    ASSERT_TRUE(chain.Evaluate(back, home, &point));
    EXPECT_LT(point.DistanceTo(startPoint), 1e-6);
  }
};

}  // namespace

TEST_F(ChainLengths, LeadToPlaces) {
  VyrWire* const wire = MakeSteps();
  const auto chain = Make(wire), reversed = Make(wire, wire->GetVertex(3));
  ASSERT_TRUE(chain && reversed);
  EXPECT_FALSE(Make(wire, wire->GetVertex(1))) << "no end of the wire";
  EXPECT_NEAR(chain->GetTotalLength(), 10, 1e-9);
  // From the first end, 4 is the whole edge of 2 and 2 more on the second, at (2, 2, 0). The
  // reversed chain also renumbers its edges: 9 covers 5 and 3, then 1 of the edge that was first,
  // now number 3.
  Walk(*chain, 1, 1, 1, {0, 1, 0});
  Walk(*chain, 4, 1, 2, {2, 2, 0});
  Walk(*chain, 10, 1, 3, {3, 7, 0});
  Walk(*chain, 9, -1, 1, {0, 1, 0});
  Walk(*reversed, 4, 1, 1, {3, 3, 0});
  Walk(*reversed, 9, 1, 3, {0, 1, 0});
  VyrMathPoint middle;
  int index = 0;
  VyrCrvParam at;
  // Half of 10 is 5, which is exactly the first two edges, so the middle falls on a corner.
  EXPECT_TRUE(chain->FindMidPoint(middle, index, at));
  EXPECT_LT(middle.DistanceTo({3, 2, 0}), 1e-6);
  // From the middle at 5, a step of 6 would need a length of 11, and the open chain has only 10.
  EXPECT_FALSE(chain->CalcPosition(index, at, 6, 1, index, at)) << "beyond the end";
}

TEST_F(ChainLengths, GoRoundAClosedChain) {
  const auto chain = Make(MakeCircle());
  ASSERT_TRUE(chain && chain->IsClosed());
  int start = 0, index = 0;
  VyrCrvParam from, at;
  VyrMathPoint point;
  ASSERT_TRUE(chain->GetExtremity(0, start, from));
  // A quarter turn leads from (4, 0, 0) to (0, 4, 0).
  ASSERT_TRUE(chain->CalcPosition(start, from, 2 * VyrPI, 1, index, at));
  EXPECT_TRUE(chain->Evaluate(index, at, &point));
  EXPECT_LT(point.DistanceTo({0, 4, 0}), 1e-6);
  // A place shortly behind on the same edge lies nearly a whole turn ahead.
  VyrCrvParam behind;
  ASSERT_TRUE(chain->CalcPosition(start, from, 1, -1, index, behind));
  for (const int direction : {1, -1}) {
    double distance = 0;
    EXPECT_TRUE(chain->CalcCrvDistance(start, from, index, behind, direction, distance));
    // The two ways round must add up to 8 pi: 1 backwards leaves 8 pi - 1 forwards.
    EXPECT_NEAR(distance, direction == 1 ? 8 * VyrPI - 1 : 1, 1e-6);
  }
}

TEST_F(ChainLengths, FindWhereFacesAndPointsMeetTheChain) {
  VyrWire* const wire = MakeSteps();
  VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(wire);
  // The 4 is an offset on edge numbers. FindIntersection reports the third edge as 7, while
  // IntersectionIndex still calls it 3.
  const auto chain = WireUtilities::CreateWireUtilities(edges, {1, 1, 1}, 4, factory_, level_);
  ASSERT_TRUE(chain);
  VyrPlane* const across = Keep(factory_->CreatePlane({0, 5, 0}, {1, 5, 0}, {0, 5, 1}));
  int index = 0;
  VyrCrvParam at;
  EXPECT_EQ(chain->FindIntersection(across, {3, 5, 0}, index, at), 1);
  EXPECT_EQ(index, 7) << "with the offset";
  // This point lies in the plane but not on the chain, so the true intersection at (3, 5, 0) is
  // not accepted for it.
  EXPECT_EQ(chain->FindIntersection(across, {0, 5, 0}, index, at), 0);

  VyrSurParam onFace;
  VyrEdge* edge = nullptr;
  const auto meets = [&](VyrBody* body) {
    return chain->IntersectionIndex(CellsOf<VyrFace>(Keep(body))[1], index, at, onFace, edge);
  };
  EXPECT_TRUE(meets(MakeSheet(*factory_, {2, 5, -1}, {2, 0, 0}, {0, 0, 2})));
  EXPECT_EQ(index, 3) << "without the offset";
  VyrFace* const holed = CellsOf<VyrFace>(Keep(MakeHoledSheet(*factory_, 6, 14, 2)))[1];
  // Both lines pass through the plane of the sheet. At x = 0.5 there is material, at x = 3 only
  // the hole, so the face's boundaries must count and not just its surface.
  for (const double x : {0.5, 3.0}) {
    const auto upright = Make(GetWire(MakePolyline(*factory_, {{x, 7, -1}, {x, 7, 1}})));
    EXPECT_EQ(upright->IntersectionIndex(holed, index, at, onFace, edge), x < 1) << "not through the hole";
  }

  VyrCrvParam start;
  double distance = 0;
  ASSERT_TRUE(chain->GetExtremity(1, index, start));
  EXPECT_TRUE(chain->CalcCrvDistance(index, start, VyrMathPoint(3, 3, 0), 1, distance));
  // The point lies 1 up the third edge, after edges of 2 and 3.
  EXPECT_NEAR(distance, 6, 1e-6);
  EXPECT_FALSE(chain->CalcCrvDistance(index, start, VyrMathPoint(4, 3, 0), 1, distance)) << "off the chain";
}

class LengthsAlongRibs : public SectionRibTest {};

TEST_F(LengthsAlongRibs, CountFromTheStartOfTheRib) {
  SetShell(Keep(MakeGridShell(*factory_, 3)), Keep(factory_->CreatePlane({0, 12, 0}, {1, 12, 0}, {0, 12, 1})));
  StartAt({15, 15, 0});
  Grow(1), Grow(-1);
  // What lies beyond the border comes before it in the list.
  const int start = rib_->GetStartOfRib();
  // A start above 1 is needed for this test to mean something: only then do positions in the list
  // of nuplets and in the chain differ.
  ASSERT_GT(start, 1);
  // The chain for track 1 has to exist before MoveAlongWire can use it.
  ASSERT_TRUE(rib_->CreateWireUtilities(1));
  VyrCrvParam from, at;
  ASSERT_TRUE(rib_->GetNuplet(start)->GetEndParam(-1, 1, from));
  int forward = 1, position = 0;
  ASSERT_TRUE(rib_->MoveAlongWire(1, from, 12, forward, position, at));
  EXPECT_EQ(position, 2);
  // Position 2 counts from the start of the rib, so its nuplet in the list is start + 1.
  const VyrMathPoint place = static_cast<VyrEdge*>(rib_->GetNuplet(start + 1)->GetTrack(1))->GetCurve()->EvalPoint(at);
  // The track is straight here, which is why the direct distance can stand for the length walked.
  EXPECT_NEAR(place.DistanceTo(rib_->GetEndVertex(-1, 1)->GetMathPoint()), 12, 1e-6);
}
