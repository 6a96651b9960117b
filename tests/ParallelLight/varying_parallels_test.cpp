/*
 * Runs the parallel operator on wires whose distance follows a law, and compares the results with
 * lengths and points worked out by hand. In each test a law goes into a distance tool, and the
 * tool, the wire and the shell go into the operator, either directly or through a second tool that
 * also says how corners are made. Run has to come before GetResult, and a refusal reaches the test
 * as a VyrError thrown by Run, told apart by its message id. Laws are given over 0 to 1, which
 * stands for the whole length of the wire. Tests that look into the journal make one of their own.
 */
#include <cmath>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCircle.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrHybTrim.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrLawUtilities.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathTransformation.h"
#include "VyrRemoveLocated.h"
#include "VyrReplay.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallel.h"
#include "VyrTopParallelFreeze.h"
#include "VyrVertex.h"

// A line of 16 whose distance grows, stays or falls from place to place: the parallel is a polyline.
class VaryingParallel : public CellsTest {
protected:
  // Straight pieces; each has its own values at both ends.
  VyrLaw* MakeLaw(const std::vector<double>& places, const std::vector<double>& values) {
    // Neighbouring pieces share a place but not a value, so there must be 2 * (places.size() - 1)
    // values. Piece i takes places i and i + 1 with values 2 * i and 2 * i + 1. Where the two
    // values at a place agree the law has a kink at most, where they differ it jumps: {0, 0.25, 1}
    // with {1, 1, 3, 3} stays at 1 for a quarter and then jumps to 3.
    VyrRawCollPV pieces;
    // The size is unsigned: with i < places.size() - 1 an empty list would wrap round and the loop
    // would read past the end.
    for (std::size_t i = 0; i + 1 < places.size(); ++i)
      pieces.Append(Keep(factory_->CreateInterpolatedLaw(2, &places[i], &values[2 * i])));
    return Keep(VyrLawUtilities(factory_).CreateCompositeLaw(pieces));
  }
  // One law that jumps from 1 to 3.
  VyrLaw* MakeStep(double at) {
    // A value holds from its place up to the next one: 1 from 0 to the step, 3 from there on. The
    // last 3 belongs to the end, as there are as many values as places.
    const double places[] = {0, at, 1}, values[] = {1, 3, 3};
    return Keep(VyrLawUtilities(factory_).CreatePiecewiseConstantLaw(3, places, values));
  }
};

TEST_F(VaryingParallel, FollowsTheLaw) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-40, -40, 0}, {80, 0, 0}, {0, 80, 0}));
  // Both wires cover the same line and have an inner vertex at x = 10. On the forward one that is
  // 10 / 16 = 0.625 of the length, the place used by the cases at a vertex.
  VyrBody* const forward = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {16, 0, 0}}));
  VyrBody* const backward = Keep(MakePolyline(*factory_, {{16, 0, 0}, {10, 0, 0}, {0, 0, 0}}));
  // Each straight piece of the law gives a straight piece of the parallel, as long as the
  // hypotenuse over its share of 16 and its change of distance. For two kinks: 2 along and 1 up is
  // sqrt(5), then 2 level, then 12 along and 3 up is sqrt(153). Jumps are refused here because
  // nothing has allowed them; their length 0 is not compared.
  const struct {
    const char* what;
    VyrLaw* law;
    double length;
    const char* error;
  } cases[] = {{"growing", MakeLaw({0, 1}, {1, 3}), std::sqrt(260), ""},
               {"a kink", MakeLaw({0, 0.25, 1}, {1, 3, 3, 3}), std::sqrt(20) + 12, ""},
               {"two kinks", MakeLaw({0, 0.125, 0.25, 1}, {1, 2, 2, 2, 2, 5}), std::sqrt(5) + 2 + std::sqrt(153), ""},
               {"a kink at a vertex", MakeLaw({0, 0.625, 1}, {1, 3, 3, 3}), std::sqrt(104) + 6, ""},
               {"a negative distance", MakeLaw({0, 1}, {-3, -3}), 16, ""},
               {"a jump", MakeLaw({0, 0.25, 1}, {1, 1, 3, 3}), 0, "TopOpInNonC0Law_ERR_5008"},
               {"a step", MakeStep(0.25), 0, "TopOpInNonC0Law_ERR_5008"},
               {"a step at a vertex", MakeStep(0.625), 0, "TopOpInNonC0Law_ERR_5008"}};
  for (const auto& one : cases) {
    for (VyrBody* const wire : {forward, backward}) {
      for (const short side : {1, -1}) {
        SCOPED_TRACE(testing::Message() << one.what << (wire == forward ? ", forward " : ", backward ") << side);
        const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, one.law));
        const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, wire, sheet, tool.get()));
        std::string error;
        // An empty id afterwards means that Run came through, which is what the cases with an
        // empty error expect.
        try {
          op->Run();
        } catch (const VyrError& thrown) {
          error = thrown.GetMsgId();
        }
        EXPECT_EQ(error, one.error);
        VyrBody* const result = error.empty() ? op->GetResult() : nullptr;
        if (!result) continue;
        EXPECT_EQ(FindFaults(Keep(result)), "");
        EXPECT_EQ(result->GetNbDomains(), 1);
        EXPECT_NEAR(MeasureLength(result), one.length, 2e-3);
        VyrMathBox box;
        result->GetBoundingBox(box);
        // A negative distance swaps the sides, so side 1 with -3 lies where side -1 with 3 would.
        // Left of the forward wire is y > 0, left of the backward one y < 0; hence the comparison
        // with the direction of the wire.
        const bool isLeft = (side > 0) == (one.law->Eval(0) > 0);
        EXPECT_EQ(box.GetCenter().GetY() > 0, isLeft == (wire == forward));
      }
    }
  }
}

// An approximation that is too far out by less than the resolution.
TEST_F(VaryingParallel, FollowsTheLawThatItsOwnStandsFor) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-40, -40, 0}, {80, 0, 0}, {0, 80, 0}));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {16, 0, 0}}));
  // The tool's own law is off by 0.0008 from end to end, far more than the 1e-6 allowed below, so
  // the end points show which of the two laws was followed.
  const std::unique_ptr<VyrDistanceTool> tool(
      VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, MakeLaw({0, 1}, {1.0008, 3.0008})));
  // The cast holds because MakeLaw builds its result with CreateCompositeLaw, even for a single
  // piece.
  VyrTopDistanceTool::CastToTopDistanceTool(tool.get())
      ->SetNonApproxLaw(static_cast<VyrCompositeLaw*>(MakeLaw({0, 1}, {1, 3})));
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, wire, sheet, tool.get()));
  op->Run();
  VyrVertex *start, *end;
  Keep(op->GetResult())->GetDomain(1)->GetExtremities(start, end);
  EXPECT_NEAR(start->GetMathPoint().GetY(), 1, 1e-6);
  EXPECT_NEAR(end->GetMathPoint().GetY(), 3, 1e-6);
}

// Down the wall of a hole, half round its rim and up again: where the wall ends the line goes on over the rim.
TEST_F(VaryingParallel, HasSharpCornersOnTheRimOfAHole) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 40, 20, 20)));
  // The pin reaches from z = -1 to z = 21 and so sticks out of the block by 1 at both ends. No
  // face of one lies in a face of the other, and the hole goes right through.
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({20, 10, -1}), 6, 22)));
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, &data_, block, pin, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  trim->Run();
  VyrBody* const part = Keep(trim->GetResult());
  // The three pieces meet end to end: down at x = 26, round the lower rim by way of (20, 16, 0),
  // and up at x = 14. At both ends of the arc the wire turns by a right angle, from the wall into
  // the plane of the rim.
  VyrBody* const wire = Keep(
      MakeWireBody(*factory_, {factory_->CreateLine(VyrMathPoint(26, 10, 20), VyrMathPoint(26, 10, 0)),
                               factory_->CreateCircle(VyrMathPlane({20, 10, 0}, {1, 0, 0}, {0, 1, 0}), 6, 0, VyrPI),
                               factory_->CreateLine(VyrMathPoint(14, 10, 0), VyrMathPoint(14, 10, 20))}));
  // On one side the parallel of the half circle would have to lie where the wall has already
  // ended, on the other the line climbs within it; both sides have to give one whole wire.
  for (const short side : {1, -1}) {
    const std::unique_ptr<VyrDistanceTool> tool(
        VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, MakeLaw({0, 1}, {0.5, 0.65})));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, wire, part, tool.get()));
    op->Run();
    VyrBody* const result = op->GetResult();
    ASSERT_TRUE(result);
    EXPECT_EQ(FindFaults(Keep(result)), "");
    ASSERT_EQ(result->GetNbDomains(), 1);
    VyrVertex *start = nullptr, *end = nullptr;
    result->GetDomain(1)->GetExtremities(start, end);
    // The law runs over the whole wire, not over each edge, so 0.5 is met at its very start and
    // 0.65 at its very end.
    EXPECT_NEAR(start->GetMathPoint().DistanceTo({26, 10, 20}), 0.5, 1e-3);
    EXPECT_NEAR(end->GetMathPoint().DistanceTo({14, 10, 20}), 0.65, 1e-3);
  }
}

// Along a groove below a boss that hangs over it. Only at one distance the line is followed round the overhang.
TEST_F(VaryingParallel, IsRefusedWhereItWouldComeNearer) {
  // The tool comes in as a solid and is turned into free shells here, while the body has to be one
  // of shells already. The mode decides which side of each is left: both negative adds the boss,
  // negative and positive takes the groove away.
  const auto cut = [&](VyrBody* body, VyrBody* tool, VyrHybSelectionMode mode) {
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory_, &data_, body, Keep(MakeFreeShells(tool)), mode, NO_EXTRAPOLATION));
    trim->Run();
    return Keep(trim->GetResult());
  };
  VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  part = cut(part, MakeCylinder(*factory_, VyrMathAxis({10, 30, 20}), 4, 10), NEGATIVE_NEGATIVE_SIDE);
  // The third direction is the axis of the cylinder, so the groove runs along x from -1 to 69 and
  // leaves the block at both ends. Its radius of 3 about y = 30, z = 20 also bores through the
  // foot of the boss, which therefore hangs over the groove.
  const VyrMathAxis along({-1, 30, 20}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  part = cut(part, MakeCylinder(*factory_, along, 3, 70), NEGATIVE_POSITIVE_SIDE);
  // The last stretch follows the edge of the groove at y = 30 - 3 = 27. The boss of radius 4 about
  // (10, 30) crosses that edge where the offset in x is sqrt(16 - 9) = sqrt(7), and the line needs
  // a vertex at both places.
  VyrBody* const line = Keep(MakePolyline(
      *factory_,
      {{60, 0, 20}, {0, 0, 20}, {0, 27, 20}, {10 - std::sqrt(7), 27, 20}, {10 + std::sqrt(7), 27, 20}, {60, 27, 20}}));
  for (const double last : {0.5, 0.65}) {
    const std::unique_ptr<VyrDistanceTool> tool(
        VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, MakeLaw({0, 1}, {0.5, last})));
    // The joints are made from the distance tool and the operator from the joints. Declared in
    // this order they are destroyed in reverse: the operator first, the distance tool last.
    const std::unique_ptr<VyrExtrapolParallelTool> joints(
        CreateExtrapolParallelTool(factory_, &data_, tool.get(), part, VyrExtrapolCorner));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(joints.get(), line));
    std::string error;
    try {
      op->Run();
      EXPECT_EQ(FindFaults(Keep(op->GetResult())), "");
    } catch (const VyrError& thrown) {
      error = thrown.GetMsgId();
      // The message has to tell the user the way out, not only that there is no solution.
      EXPECT_NE(std::string(thrown.what()).find("give it one distance"), std::string::npos) << thrown.what();
      VyrRemoveLocated(thrown);
    }
    // With 0.5 at both ends the law is constant and Run has to succeed; with 0.65 at the end it
    // varies and has to be refused.
    EXPECT_EQ(error, last > 0.5 ? "TopOpInParallelInvalidSol_ERR_6308" : "");
  }
}

// Sharp corners need tangents that meet: here they pass each other.
TEST_F(VaryingParallel, IsRefusedWhereAnAllowedJumpLeavesNoCorner) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-40, -40, 0}, {80, 0, 0}, {0, 80, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {16, 0, 0}}));
  // The wire is 16 long, so the jump is at x = 4. In the first case both lines run along x, at y =
  // 1 and y = 3, and do not meet at all. In the second the first line falls from 3 to 0 and would
  // reach y = 4 only at x = -4/3, behind its own start, so carrying it on past the jump leads away
  // from the other line.
  for (const std::vector<double>& distances : {std::vector<double>{1, 1, 3, 3}, {3, 0, 4, 4}}) {
    const std::unique_ptr<VyrDistanceTool> tool(
        VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, MakeLaw({0, 0.25, 1}, distances)));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, line, sheet, tool.get()));
    // Without this the law itself is refused with TopOpInNonC0Law_ERR_5008, and the corner would
    // not be tried.
    static_cast<VyrTopParallelFreeze&>(*op).UseG0LawAuthorized(1);
    try {
      op->Run();
      // Reached only if Run returns, as a refusal jumps straight to the handler.
      ADD_FAILURE() << "is not refused";
    } catch (const VyrError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpInParallelExtrapolation");
      EXPECT_NE(std::string(error.what()).find("round corners"), std::string::npos) << error.what();
      VyrRemoveLocated(error);
    }
  }
}

// No arc leads from one distance to another one: the parallel ends on one side of the jump and goes on at the other.
TEST_F(VaryingParallel, HasNoRoundCornerWhereAnAllowedJumpParts) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-40, -40, 0}, {80, 0, 0}, {0, 80, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {16, 0, 0}}));
  VyrBody* const corner = Keep(MakePolyline(*factory_, {{0, 0, 0}, {16, 0, 0}, {16, 16, 0}}));
  VyrBody* const circle = Keep(MakeWireBody(*factory_, {factory_->CreateCircle(VyrMathPlane(VyrMathO), 10)}));
  VyrLaw* const once = MakeLaw({0, 0.5, 1}, {1, 1, 3, 3});
  // Inside the corner the lines at 1 and 3 cross at (13, 1), so 13 + 15 = 28 in one wire. Outside
  // they keep 16 each and stay apart. Going round the circle with side 1 leads inwards, to the
  // radii 9 and 7. There the law of one jump also jumps from 3 to 1 where the circle closes, which
  // makes two wires; the law that comes back to 1 runs on through that place, so its two jumps
  // make two wires as well.
  const struct {
    const char* what;
    VyrBody* wire;
    VyrLaw* law;
    short side;
    int nbWires;
    double length;
  } cases[] = {{"on a line", line, once, 1, 2, 16},
               {"of a law of steps", line, MakeStep(0.5), 1, 2, 16},
               {"outside a corner", corner, once, -1, 2, 32},
               {"inside a corner", corner, once, 1, 1, 28},
               {"on a circle", circle, once, 1, 2, VyrPI * (9 + 7)},
               {"and back", circle, MakeLaw({0, 0.25, 0.5, 1}, {1, 1, 3, 3, 1, 1}), 1, 2, VyrPI / 2 * (3 * 9 + 7)}};
  for (const auto& one : cases) {
    for (const int corners : {VyrExtrapolCorner, VyrExtrapolThickWireCorner}) {
      SCOPED_TRACE(testing::Message() << one.what << ", corners " << corners);
      // A new journal for each run keeps the reports of earlier cases out of the search below. It
      // is declared before the data that points to it and so outlives it.
      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
      VyrTopData data(level_, journal.get());
      const std::unique_ptr<VyrDistanceTool> tool(
          VyrCreateTopEuclidianDistanceTool(factory_, &data, one.side, one.law));
      const std::unique_ptr<VyrExtrapolParallelTool> joints(
          CreateExtrapolParallelTool(factory_, &data, tool.get(), sheet, corners));
      const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(joints.get(), one.wire));
      static_cast<VyrTopParallelFreeze&>(*op).UseG0LawAuthorized(1);
      op->Run();
      VyrBody* const result = op->GetResult();
      ASSERT_TRUE(result);
      EXPECT_EQ(FindFaults(Keep(result)), "");
      EXPECT_EQ(result->GetNbDomains(), one.nbWires);
      EXPECT_NEAR(MeasureLength(result), one.length, 1e-4);
      for (VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
        VyrListPtrVyrGeometry origins;
        journal->FindFirsts(edge, origins, 1);
        // One origin in the wire is enough, since an edge may have others too. An edge without an
        // origin fails, because any_of is false for an empty list.
        const auto isFromWire = [&](VyrGeometry* origin) { return static_cast<VyrCell*>(origin)->IsIn(one.wire); };
        EXPECT_TRUE(std::ranges::any_of(origins, isFromWire)) << "comes from elsewhere";
      }
    }
  }
}

// Along a closed shell, where sharp lines would meet behind it, and where the first line went on in the last one.
TEST_F(VaryingParallel, OfARingPartsAtBothJumps) {
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({0, 0, -20}), 10, 40)));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -20, -40}, 40, 40, 40)));
  VyrBody* const ring = Keep(MakeArcs(*factory_, VyrMathAxis(VyrMathO), 10, 1, 1 + Vyr2PI));
  VyrLaw* const law = MakeLaw({0, 0.25, 1}, {1, 1, 3, 3});
  // On the pin the parallel moves along the axis and keeps the radius 10 at each distance, so the
  // pieces add up to one full turn. On the flat top of the box the radius grows: a quarter turn at
  // 10 + 1 and three quarters at 10 + 3.
  const struct {
    VyrBody* shell;
    double length;
  } cases[] = {{pin, 10 * Vyr2PI}, {box, VyrPI / 2 * (11 + 3 * 13)}};
  for (const auto& one : cases) {
    for (const int corners : {VyrExtrapolCorner, VyrExtrapolTangency}) {
      SCOPED_TRACE(testing::Message() << "length " << one.length << ", corners " << corners);
      const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopGeodesicDistanceTool(factory_, &data_, 1, law));
      const std::unique_ptr<VyrExtrapolParallelTool> joints(
          CreateExtrapolParallelTool(factory_, &data_, tool.get(), one.shell, corners));
      const std::unique_ptr<VyrTopParallelFreeze> op(CreateNONL1Parallel(joints.get(), ring));
      op->UseG0LawAuthorized(1);
      op->Run();
      VyrBody* const result = op->GetResult();
      ASSERT_TRUE(result);
      EXPECT_EQ(FindFaults(Keep(result)), "");
      // The ring is closed, so the law jumps twice: from 1 to 3 after a quarter, and from 3 back
      // to 1 where the end meets the start.
      EXPECT_EQ(result->GetNbDomains(), 2);
      EXPECT_NEAR(MeasureLength(result), one.length, 1e-3);
    }
  }
}

// The journal has a number with each edge: 3 where it goes on smoothly, one more for each end with a kink.
TEST_F(VaryingParallel, TellsItsKinks) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-40, -40, 0}, {80, 0, 0}, {0, 80, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {16, 0, 0}}));
  // Four slopes in turn up, down, up and down, with equal values where they meet: three kinks and
  // no jump, hence four edges.
  VyrLaw* const law = MakeLaw({0, 0.15, 0.35, 0.6, 1}, {1, 1.5, 1.5, 1, 1, 1.5, 1.5, 1.2});
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData data(level_, journal.get());
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  const std::unique_ptr<VyrExtrapolParallelTool> joints(
      CreateExtrapolParallelTool(factory_, &data, tool.get(), sheet, VyrExtrapolCorner));
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(joints.get(), line));
  op->Run();
  const VyrDomain* const wire = Keep(op->GetResult())->GetDomain(1);
  std::vector<int> numbers;
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    VyrListPtrVyrKroJournal reports;
    journal->SearchReportsAbout(wire->GetCell(i), reports);
    // Edges are taken in wire order and their reports one after another, so a second report about
    // an edge would lengthen the list and fail the comparison.
    for (VyrKroJournal* const report : reports) numbers.push_back(report->GetItem()->GetAssociatedInfo()->GetNumber());
  }
  // The outer edges have a kink at one end, 3 + 1 = 4, the inner ones at both, 3 + 2 = 5. The free
  // ends of the wire do not count.
  EXPECT_EQ(numbers, (std::vector<int>{4, 5, 5, 4}));
}

// Where the distance passes the radius of an arc, the parallel runs through its centre and goes on against the arc.
TEST_F(VaryingParallel, RunsThroughTheCentreOfAnArc) {
  constexpr double kRadius = 5, kTurn = 2;
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-40, -40, 0}, {80, 0, 0}, {0, 80, 0}));
  VyrBody* const arc = Keep(MakeArcs(*factory_, VyrMathAxis(), kRadius, 0, kTurn, 1));
  // Each pair lies on both sides of the radius 5, rising or falling. From 3 to 8 the way left to
  // the centre goes from 2 to -3, so the centre is passed after 2 / 5 of the turn.
  for (const auto& [first, last] : {std::pair(3.0, 8.0), {1.0, 6.0}, {6.0, 4.0}, {8.0, 1.0}}) {
    SCOPED_TRACE(first);
    const std::unique_ptr<VyrDistanceTool> tool(
        VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, MakeLaw({0, 1}, {first, last})));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, arc, sheet, tool.get()));
    ASSERT_EQ(op->Run(), 0);
    VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    // A spiral whose way to the centre shrinks evenly with the angle.
    const double slope = std::abs(last - first) / kTurn;
    // The length of the spiral from its centre out to the given way: the integral of sqrt(way^2 +
    // slope^2) / slope. It is odd in the way, so for ends on opposite sides of the centre the
    // difference below adds up both parts. The slope must not be 0, which holds as no pair has
    // equal distances.
    const auto measure = [slope](double way) {
      return (way * std::hypot(way, slope) / slope + slope * std::asinh(way / slope)) / 2;
    };
    EXPECT_NEAR(MeasureLength(result), std::abs(measure(kRadius - first) - measure(kRadius - last)), 1e-3);
  }
}

// The distance grows with the model.
TEST_F(VaryingParallel, RunsFromItsRecordOnALargerModel) {
  constexpr double kScale = 2;
  const auto makeSheet = [&](double scale) {
    return Keep(MakeSheet(*factory_, {0, -20 * scale, 0}, {60 * scale, 0, 0}, {0, 40 * scale, 0}));
  };
  const auto makeWire = [&](double scale) {
    return Keep(MakePolyline(*factory_, {{10 * scale, 0, 0}, {20 * scale, 0, 0}}));
  };
  VyrBody *const sheet = makeSheet(1), *const wire = makeWire(1);
  // The record refers to its input by tag. Mapping both tags to bodies twice as large makes the
  // replay work on those instead of the recorded ones.
  VyrKroReplayContext larger(factory_);
  larger.MapObject(sheet->GetTag(), makeSheet(kScale));
  larger.MapObject(wire->GetTag(), makeWire(kScale));
  larger.SetScale(kScale, VyrMathTransformation());
  const std::unique_ptr<VyrDistanceTool> tool(
      VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, MakeLaw({0, 1}, {1, 3})));
  const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, wire, sheet, tool.get()));
  VyrKroStream record;
  // The stream is set for the whole class, not for this operator. It is set just around Run, so
  // that the record holds this one run, and it must be taken away again before other operators run
  // or the local stream ends.
  VyrKroOperator::SetRecordStream(&record);
  op->Run();
  VyrKroOperator::SetRecordStream(nullptr);
  Keep(op->GetResult());
  record.Rewind(&larger);
  const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
  auto* const replayed = dynamic_cast<VyrTopParallel*>(loaded.get());
  ASSERT_TRUE(replayed);
  ASSERT_EQ(replayed->Run(), 0);
  VyrBody* const result = Keep(replayed->GetResult());
  ASSERT_TRUE(result);
  for (const VyrVertex* const vertex : CellsOf<VyrVertex>(result)) {
    const VyrMathPoint at = vertex->GetMathPoint();
    // The large wire goes from x = 20 to x = 40. At 20 the share is 20 / 2 / 10 - 1 = 0 and the
    // distance 2 * 1 = 2, at 40 the share is 1 and the distance 2 * 3 = 6. Unscaled distances
    // would give 1 and 3.
    EXPECT_NEAR(std::abs(at.GetY()), kScale * std::lerp(1, 3, at.GetX() / kScale / 10 - 1), 1e-6);
  }
  EXPECT_NEAR(MeasureLength(result), kScale * std::sqrt(104), 1e-6);
}
