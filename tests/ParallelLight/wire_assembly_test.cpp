/*
 * Checks the helpers that put a parallel together from wires: joining pieces, laying a wire down
 * on a shell, merging edges, trimming at crossings, erasing leftovers, cutting with a ball and
 * closing. Wires are polylines or arcs whose lengths can be worked out by hand, and those lengths,
 * the end points and the number of edges tell whether the right parts were left. Several helpers
 * take a body by reference and put another in its place, so such a body is handed to Keep only
 * after the call. Where the journal matters, a test makes its own and asks it what became of an
 * edge.
 */
#include "AssWire.h"
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "LayDownForParallel.h"
#include "TestBodies.h"
#include "TrimParallel.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrMacroPoint.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrParallelCloseWire.h"
#include "VyrRelimitWireBySphere.h"
#include "WireExtremities.h"

namespace {

class WireAssembly : public CellsTest {
protected:
  // The body is not handed to Keep here, because some of the helpers under test delete the body
  // they are given. Callers do it once it is settled which body stays. Reversing turns the wire
  // and not the points: it then runs from the last point to the first.
  VyrBody* MakeWire(const std::vector<VyrMathPoint>& points, bool isReversed = false) {
    VyrBody* const body = MakePolyline(*factory_, points);
    if (isReversed) body->GetDomain(1)->Reverse();
    return body;
  }
  // End 1 is the start in the direction of the wire and end 2 its finish, so they change places
  // when the wire is reversed.
  VyrMathPoint GetEnd(const VyrBody* body, int which) {
    VyrMathPoint end, other;
    GetMathWireExtremity(static_cast<VyrWire*>(body->GetDomain(1)), which, end, other);
    return end;
  }
};

}  // namespace

TEST_F(WireAssembly, EndsAndTangentsFollowTheWire) {
  VyrBody* const wire = Keep(MakeWire({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}}, true));
  EXPECT_LT(GetEnd(wire, 1).DistanceTo({4, 3, 0}), 1e-9);
  EXPECT_LT(GetEnd(wire, 2).DistanceTo({0, 0, 0}), 1e-9);
  // Reversed, the wire runs from (4, 3) down to (4, 0) and then back to (0, 0). Both tangents
  // point the way the wire runs, so the one at the start leads into it and the one at the finish
  // out of it.
  const VyrMathVector expected[] = {{0, -1, 0}, {-1, 0, 0}};
  for (const int side : {1, 2}) {
    VyrMathVector tangent;
    VyrEdge* edge = nullptr;
    GetMathWireTangent(wire, side, tangent, edge);
    EXPECT_LT((tangent - expected[side - 1]).Norm(), 1e-9);
    EXPECT_EQ(edge, wire->GetDomain(1)->GetCell(side));
  }
}

TEST_F(WireAssembly, PiecesJoinTheWireAtBothEnds) {
  for (const bool isReversed : {false, true}) {
    SCOPED_TRACE(isReversed);
    // Both variants run from (0, 0) to (5, 0), but in the second the edge is directed against its
    // wire. Joining has to go by the wire, or the pieces would end up at the wrong ends.
    VyrBody* result = isReversed ? MakeWire({{5, 0, 0}, {0, 0, 0}}, true) : MakeWire({{0, 0, 0}, {5, 0, 0}});
    VyrBody* const before = Keep(MakeWire({{-2, 3, 0}, {0, 0, 0}}));
    VyrBody* const after = Keep(MakeWire({{5, 0, 0}, {5, 4, 0}}));
    AssWire(factory_, &data_, before, result, nullptr, 0, 0);
    AssWire(factory_, &data_, nullptr, result, after, 0, 0);
    Keep(result);
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->GetNbDomains(), 1);
    // The new pieces are sqrt(2^2 + 3^2) = sqrt(13) and 4 long, the middle one 5.
    EXPECT_NEAR(MeasureLength(result), 9 + std::sqrt(13.0), 1e-6);
    EXPECT_LT(GetEnd(result, 1).DistanceTo({-2, 3, 0}), 1e-6);
    EXPECT_LT(GetEnd(result, 2).DistanceTo({5, 4, 0}), 1e-6);
  }
}

TEST_F(WireAssembly, APointGivesWayAndAFailureChangesNothing) {
  VyrBody* const wire = Keep(MakeWire({{0, 0, 0}, {5, 0, 0}}));
  VyrBody* const point = Keep(MakePointBody(*factory_, {9, 9, 0}));
  VyrBody* result = MakePointBody(*factory_, {0, 0, 0});
  VyrBody* const old = result;
  // A point cannot be joined on as a piece. The failure must leave the caller's pointer and the
  // body behind it as they were.
  EXPECT_EQ(GetErrorOf([&] { AssWire(factory_, &data_, nullptr, result, point, 0, 0); }), "TopOpInNull");
  EXPECT_EQ(result, old);
  EXPECT_FALSE(old->IsDeleted());
  AssWire(factory_, &data_, nullptr, result, wire, 0, 0);
  // A deleted body can still be asked, so the old pointer serves to show that AssWire itself
  // removed the point it replaced.
  EXPECT_TRUE(old->IsDeleted());
  // The result has the very wire of the piece, not a copy of it.
  EXPECT_EQ(Keep(result)->GetDomain(1), wire->GetDomain(1));
}

TEST_F(WireAssembly, WiresAreLaidDownOrRefused) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  // Edges is the number expected in the result, and 0 stands for a refusal. The wires at a height
  // of 0.05 pass with a tolerance of 0.1 but not with 0.01. The last wire leaves the face like the
  // one before it, but its final edge also crosses the first at (1, 3), and it is this crossing
  // that has to be reported.
  struct {
    const char* what;
    std::vector<VyrMathPoint> points;
    double tolerance;
    const char* error;
    int edges;
  } const cases[] = {
      {"on a face", {{1, 1, 0}, {6, 7, 0}}, 0, "", 1},
      {"above it", {{1, 1, 0.05}, {6, 7, 0.05}}, 0, "TopOpInNotLyingOn", 0},
      {"within a tolerance", {{1, 1, 0.05}, {6, 7, 0.05}}, 0.1, "", 1},
      {"beyond it", {{1, 1, 0.05}, {6, 7, 0.05}}, 0.01, "TopOpInNotLyingOn", 0},
      {"over the border", {{1, 1, 0}, {1, 12, 0}}, 0.1, "TopOpInNotLyingOn", 0},
      {"over it and back", {{1, 1, 0}, {1, 12, 0}, {3, 12, 0}, {3, 1, 0}}, 0.1, "TopOpInNotLyingOn", 0},
      {"across itself",
       {{1, 1, 0}, {1, 12, 0}, {3, 12, 0}, {3, 3, 0}, {0.5, 3, 0}},
       0.1,
       "TopOpInParallelSelfIntersectedWire_ERR_6304",
       0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    VyrBody* const wire = Keep(MakeWire(one.points));
    VyrBody* laid = nullptr;
    EXPECT_EQ(GetErrorOf([&] { LayDownForParallel(factory_, &data, wire, bend, laid, one.tolerance, 0); }), one.error);
    ASSERT_EQ(laid != nullptr, one.edges > 0);
    if (!laid) continue;
    // The wire itself may come back as the result, and it has been handed to Keep already.
    if (laid != wire) Keep(laid);
    EXPECT_EQ(laid->IsLyingOn(bend), 2);
    EXPECT_EQ(laid->GetNbCells(1), one.edges);
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(laid->GetDomain(1)->GetCell(1), origins);
    // The edge must lead back to exactly one edge, the one the caller passed in, whether it was
    // changed or not.
    ASSERT_EQ(origins.Size(), 1);
    EXPECT_EQ(origins[1], wire->GetDomain(1)->GetCell(1));
  }
}

TEST_F(WireAssembly, ListedEdgesBecomeOne) {
  VyrBody* wire = MakeWire({{0, 0, 0}, {2, 0, 0}, {5, 0, 0}, {9, 0, 0}, {9, 3, 0}});
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData data(level_, journal.get());
  VyrGeometry* const second = wire->GetDomain(1)->GetCell(2);
  // Cells count from 1, so the 0 is no position but ends the list, which is passed without a
  // length. The third edge lies on the same line but is not listed, so it has to stay: four edges
  // become three.
  const int positions[] = {1, 2, 0};
  ParallSimplif(factory_, &data, positions, wire);
  Keep(wire);
  EXPECT_EQ(FindFaults(wire), "");
  EXPECT_EQ(wire->GetNbCells(1), 3);
  EXPECT_NEAR(MeasureLength(wire), 12, 1e-9);
  VyrListPtrVyrGeometry lasts;
  journal->FindLasts(second, lasts);
  // The merged edge has to be found from an edge that went into it, so that references to the old
  // one can follow.
  EXPECT_EQ(lasts[1], wire->GetDomain(1)->GetCell(1));
}

TEST_F(WireAssembly, ParallelsAreTrimmedWhereTheyMeet) {
  // Lengths follow from the crossings. All round, the wires meet at (10, 5) and (2, 0), which
  // leaves 8 + 5 + 8 + 5 = 26. The loop crosses itself at (5, 0), and its two loose ends of 1 and
  // 2 fall away: 5 + 4 + 4 + 5 = 18. The number of crossings must fit meetsTwice, so two of them
  // without it are refused just like one with it.
  struct {
    const char* what;
    std::vector<VyrMathPoint> first, second;  // one alone: a loop
    int meetsTwice;
    const char* error;
    double length;
  } const cases[] = {
      {"a left turn", {{0, 0, 0}, {10, 0, 0}}, {{8, -3, 0}, {8, 6, 0}}, 0, "", 14},
      {"a right turn", {{0, 0, 0}, {10, 0, 0}}, {{8, 3, 0}, {8, -6, 0}}, 0, "", 14},
      {"all round", {{0, 0, 0}, {10, 0, 0}, {10, 7, 0}}, {{11, 5, 0}, {2, 5, 0}, {2, -1, 0}}, 1, "", 26},
      {"a corner where both end", {{0, 0, 0}, {10, 0, 0}}, {{10, 0, 0}, {10, 7, 0}}, 0, "", 17},
      {"the last corner, too", {{0, 0, 0}, {10, 0, 0}}, {{10, 0, 0}, {10, 7, 0}, {0, 7, 0}, {0, 0, 0}}, 1, "", 34},
      {"a loop", {{5, -1, 0}, {5, 4, 0}, {0, 4, 0}, {0, 0, 0}, {7, 0, 0}}, {}, 0, "", 18},
      {"two meetings",
       {{0, 0, 0}, {10, 0, 0}},
       {{2, -3, 0}, {2, 4, 0}, {8, 4, 0}, {8, -3, 0}},
       0,
       "TopOpInParallelLoop",
       0},
      {"one of two", {{0, 0, 0}, {10, 0, 0}}, {{8, -3, 0}, {8, 6, 0}}, 1, "TopOpInParallelLoop", 0},
      {"one edge alone", {{0, 0, 0}, {10, 0, 0}}, {}, 0, "TopOpInParallelLoop", 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const first = Keep(MakeWire(one.first));
    // Passing the same body twice is how a loop within one wire is asked for.
    VyrBody* const second = one.second.empty() ? first : Keep(MakeWire(one.second));
    VyrBody* result = nullptr;
    EXPECT_EQ(GetErrorOf([&] {
                TrimParallel(factory_, &data_, nullptr, nullptr, nullptr, nullptr, 1, one.meetsTwice, first, second,
                             result, 0);
              }),
              one.error);
    ASSERT_EQ(result != nullptr, one.length > 0);
    if (result) {
      EXPECT_NEAR(MeasureLength(Keep(result)), one.length, 1e-6);
    }
  }
}

TEST_F(WireAssembly, OnlyKnownCellsAreReportedAsErased) {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData data(level_, journal.get());
  // Erasing has to step over the empty entry and go on to the body after it.
  VyrBody* const bodies[] = {MakeWire({{0, 0, 0}, {1, 0, 0}, {2, 2, 0}}), nullptr, MakeWire({{5, 0, 0}, {6, 0, 0}})};
  VyrGeometry* const known = bodies[0]->GetDomain(1)->GetCell(2);
  VyrBody* const parent = Keep(MakeWire({{0, 0, 0}, {1, 0, 0}}));
  VyrGeometry* const origin = parent->GetDomain(1)->GetCell(1);
  // Of the three edges about to go, the journal hears of this one only.
  journal->ReportModification({origin}, {known});
  VyrTopParallelErase(factory_, &data, 3, bodies);
  EXPECT_TRUE(bodies[0]->IsDeleted() && bodies[2]->IsDeleted());
  VyrListPtrVyrGeometry lasts;
  journal->FindLasts(origin, lasts);
  // Nothing is left of the origin, since the edge that came from it has been erased.
  EXPECT_EQ(lasts.Size(), 0);
  journal->Tass();
  VyrListPtrVyrKroJournal reports;
  // One report about edges remains. The other two erased edges were unknown to the journal and
  // must not turn up in it.
  EXPECT_EQ(journal->SearchReportsAbout(VyrEdge::kTypeId, reports), 1);
}

TEST_F(WireAssembly, ABallCutsAWire) {
  const VyrMathVector up(0, 1, 0), along(1, 0, 0);
  VyrBody* const centre = Keep(MakePointBody(*factory_, {0, 0, 0}));
  // Mode 0 leaves what is outside, 1 what is inside and 2 neither. The sphere cuts the line at x =
  // -3 and x = 3. A direction leaves just the half ball on its side: along x that is 0 to 3, so
  // inside is 3 long and outside are 10 and 7. Status 1 goes with a wire that lies in the sphere
  // or in the flat side of the half ball, which is left whole.
  struct {
    const char* what;
    VyrBody* wire;
    double radius;
    int mode;
    const VyrMathVector* direction;
    std::vector<double> lengths;
    int status;
  } const cases[] = {
      {"outside", MakeWire({{-10, 0, 0}, {10, 0, 0}}), 3, 0, nullptr, {7, 7}, 0},
      {"inside", MakeWire({{-10, 0, 0}, {10, 0, 0}}), 3, 1, nullptr, {6}, 0},
      {"half a ball", MakeWire({{-10, 0, 0}, {10, 0, 0}}), 3, 1, &along, {3}, 0},
      {"without the half", MakeWire({{-10, 0, 0}, {10, 0, 0}}), 3, 0, &along, {10, 7}, 0},
      {"in the plane of the half", MakeWire({{-10, 0, 0}, {10, 0, 0}}), 3, 0, &up, {20}, 1},
      {"far away", MakeWire({{-10, 5, 0}, {10, 5, 0}}), 3, 0, nullptr, {20}, 0},
      {"along the sphere", MakeArcs(*factory_, VyrMathAxis(), 3, 0, VyrPI), 3, 1, nullptr, {3 * VyrPI}, 1},
      {"neither", MakeWire({{-10, 0, 0}, {10, 0, 0}}), 3, 2, nullptr, {}, 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    Keep(one.wire);
    // No case expects -1, so a status that was not set shows up.
    int status = -1;
    VyrBody* const cut =
        RelimitWireBySemiSphere(factory_, &data_, centre, one.wire, one.radius, one.mode, one.direction, status);
    // Even an uncut wire has to come back as a new body, so caller and result each have their own.
    ASSERT_TRUE(cut && cut != one.wire);
    Keep(cut);
    EXPECT_EQ(status, one.status);
    ASSERT_EQ(cut->GetNbDomains(), static_cast<int>(one.lengths.size()));
    for (int i = 1; i <= cut->GetNbDomains(); ++i) {
      EXPECT_NEAR(MeasureLength(cut->GetDomain(i)), one.lengths[i - 1], 1e-6);
    }
    // The plain sphere takes no direction, so only the cases without one can be compared with it.
    if (one.direction) continue;
    VyrBody* const same = Keep(RelimitWireBySphere(factory_, &data_, centre, one.wire, one.radius, one.mode));
    EXPECT_NEAR(MeasureLength(same), MeasureLength(cut), 1e-9);
  }
}

TEST_F(WireAssembly, WiresWithTouchingEndsAreClosed) {
  // The last edge ends at a vertex of its own, in the same place.
  const auto open = [&](VyrBody* body) {
    const VyrDomain* const wire = body->GetDomain(1);
    // Only the vertex is replaced, not the curve: the ends still touch, but the wire no longer
    // counts as closed.
    static_cast<VyrEdge*>(wire->GetCell(wire->GetNbCells()))
        ->SetVertex(body->CreateVertex(factory_->CreateMacroPoint()), -1);
    return body;
  };
  const auto reverse = [](VyrBody* body) {
    body->GetDomain(1)->Reverse();
    return body;
  };
  const std::vector<VyrMathPoint> corners = {{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {0, 5, 0}};
  // Status 0 means closed by this call, 1 closed before and 2 too far apart; only with 0 is there
  // a new body. A gap of 0.0015 is already too wide. A circle of one edge comes back with two.
  struct {
    const char* what;
    VyrBody* wire;
    int status, edges;
  } const cases[] = {
      {"touching ends", open(MakePolyline(*factory_, corners, true)), 0, 4},
      {"against its edges", reverse(open(MakePolyline(*factory_, corners, true))), 0, 4},
      {"two edges", open(MakeArcs(*factory_, VyrMathAxis(), 2, 0, 2 * VyrPI)), 0, 2},
      {"one edge", open(MakeArcs(*factory_, VyrMathAxis(), 2, 0, 2 * VyrPI, 1)), 0, 2},
      {"apart", MakeWire({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {0, 0.0015, 0}}), 2, 0},
      {"closed", MakeArcs(*factory_, VyrMathAxis(), 2, 0, 2 * VyrPI), 1, 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    Keep(one.wire);
    VyrBody* closed = nullptr;
    EXPECT_EQ(VyrParallelCloseWire(factory_, &data_, static_cast<VyrWire*>(one.wire->GetDomain(1)), closed),
              one.status);
    ASSERT_EQ(closed != nullptr, one.edges > 0);
    if (!closed) continue;
    EXPECT_EQ(FindFaults(Keep(closed)), "");
    EXPECT_TRUE(closed->GetDomain(1)->IsClosed());
    EXPECT_EQ(closed->GetNbCells(1), one.edges);
    // Closing must join the ends without adding an edge to bridge them or moving the others.
    EXPECT_NEAR(MeasureLength(closed), MeasureLength(one.wire), 1e-9);
  }
}
