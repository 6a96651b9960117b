/*
 * Cuts wires by other wires, shells and points and checks what is left, mostly by its length. A
 * split keeps one side of the first body, while a trim keeps a side of both wires and joins the
 * pieces. Side -1 stands for the positive or left side and side 1 for the other one; on a support
 * its normal tells which side is left. The tests build small bodies whose pieces can be worked out
 * by hand, run an operator on them and compare lengths, numbers of wires, warnings or errors.
 */
#include "BodyMeasures.h"
#include "CutTest.h"
#include "HybridFactories.h"
#include "JoinedSheets.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreateTopAssemble.h"
#include "VyrErrors.h"
#include "VyrHybAssemble.h"
#include "VyrHybIntersect.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrKroDiagnosis.h"
#include "VyrRemoveLocated.h"
#include "VyrTopLayDownWiresOnShell.h"

// Wires cut by wires, shells and points, in space and on a shell.
namespace {

// Front owns the operator that a factory function returns, so that it is deleted at the end of its
// scope even where an ASSERT leaves the test early.
class WireSplits : public CutTest {
protected:
  using Front = std::unique_ptr<VyrHybSplit>;
};

class WireTrims : public CutTest {
protected:
  using Front = std::unique_ptr<VyrHybTrim>;
};

}  // namespace

// The rows hold makers instead of bodies, so that each side is cut from freshly made input. A
// length of 0 in a row means that the result must be null.
TEST_F(WireSplits, KeepTheirSide) {
  // The inner lambda copies both points: the references end with the call of the outer one, while
  // the maker is called later in the loop.
  const auto line = [](const VyrMathPoint& a, const VyrMathPoint& b) {
    return [=](VyrGeoFactory& f) { return MakePolyline(f, {a, b}); };
  };
  const Maker base = line({0, 0, 0}, {10, 0, 0});
  // A full circle of radius 5 is 10 pi long. The line through its centre halves it, and the wall
  // at x = 2.5 cuts off the 120 degrees whose cosine is above 0.5, which are 10 pi / 3.
  const auto ring = [](VyrGeoFactory& f) { return MakeArcs(f, kAxis, 5, 0, 2 * kPi); };
  // The tip is at height 16. One line starts in it and another passes level through it; both
  // merely touch the cone and stay whole on the negative side, sqrt(12^2 + 5^2) = 13 and 2 * 5 =
  // 10 long.
  const Maker cone = Shells([](VyrGeoFactory& f) { return MakeCone(f, kAxis, 10, 16); });
  // Lengths on the side to which a normal of the cutting body points, and on the other one.
  const struct {
    const char* name;
    Maker first, second;
    // A box or a ball has its inside on the positive side. The line through two corners of the box
    // runs sqrt(300) inside it and twice sqrt(75) outside, which happens to be the same length.
    double positive, negative;
  } cases[] = {{"by a line", base, line({4, -5, 0}, {4, 5, 0}), 4, 6},
               {"by a shell", base, Wall(4), 6, 4},
               {"by a point", base,
                [](VyrGeoFactory& f) {
                  // Here the direction of the wire tells the sides: the positive one lies ahead of
                  // the point, from x = 3 to 10, and is 7 long.
                  return MakePointBody(f, {3, 0, 0});
                },
                7, 3},
               {"with a common stretch", base,
                [](VyrGeoFactory& f) {
                  // The stretch from x = 3 to 5 belongs to both wires and stays on both sides: 3 +
                  // 2 on the left, 5 + 2 on the right. So the two lengths add up to 12, although
                  // the line is 10 long.
                  return MakePolyline(f, {{3, -5, 0}, {3, 0, 0}, {5, 0, 0}, {5, 5, 0}});
                },
                5, 7},
               {"through corners of a box", line({-5, -5, -5}, {15, 15, 15}), Box({0, 0, 0}, 10), std::sqrt(300),
                std::sqrt(300)},
               {"past an edge of a box", line({-5, 5, 5}, {5, -5, 5}), Box({0, 0, 0}, 10), 0, std::sqrt(200)},
               {"past a ball", line({-10, 3, 4}, {10, 3, 4}),
                Shells([](VyrGeoFactory& f) { return MakeSphere(f, kAxis, 5); }), 0, 20},
               {"through a ball by less than the resolution", line({-9, 0, 4.9992}, {9, 0, 4.9992}),
                Shells([](VyrGeoFactory& f) {
                  // The line dips just 0.0008 below the top of the ball. By calculation the chord
                  // would be about 0.18 long, yet this must count as no crossing, so that all 18
                  // stay on the negative side.
                  return MakeSphere(f, VyrMathAxis({0, 0, 0}, kX, kZ, kX ^ kZ), 5);
                }),
                0, 18},
               {"from the tip of a cone", line({0, 0, 16}, {0, 12, 21}), cone, 0, 13},
               {"past the tip of a cone", line({-3, -4, 16}, {3, 4, 16}), cone, 0, 10},
               {"past a seam", line({5, -9, 1}, {5, 9, 1}), Cylinder(kAxis, 5, 10), 0, 18},
               {"past the start of a ring", line({5, -9, 0}, {5, 9, 0}),
                [](VyrGeoFactory& f) { return MakeArcs(f, kAxis, 5, 0, 2 * kPi, 1); }, 0, 18},
               {"a ring by a line", ring, line({0, -9, 0}, {0, 9, 0}), 5 * kPi, 5 * kPi},
               {"a ring by a shell", ring, Wall(2.5), 10 * kPi / 3, 20 * kPi / 3}};
  for (const auto& it : cases) {
    for (const int side : {-1, 1}) {
      // Number and name have opposite signs here: -1 keeps the positive side.
      SCOPED_TRACE(std::string(it.name) + (side < 0 ? ", positive side" : ", negative side"));
      VyrBody *const wire = Keep(it.first(*factory_)), *const splitting = Keep(it.second(*factory_));
      const VyrBody* const result = SplitWire(wire, splitting, side);
      const double length = side < 0 ? it.positive : it.negative;
      ASSERT_EQ(result != nullptr, length > 0);
      EXPECT_NEAR(result ? MeasureLength(result) : 0, length, 1e-6);
    }
  }
  VyrBody *const wire = Keep(base(*factory_)), *const wall = Keep(Wall(4)(*factory_));
  // The value 2 names no side. The operator has to say so when it runs instead of falling back to
  // one of them.
  const Front ofShells(VyrCreateTopSplit(factory_, NewData(), wire, 2, wall, nullptr));
  RunToError(*ofShells, "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550");
}

// A line touches an arc from outside. Moved or turned by a hair it crosses it twice, or passes beside it.
TEST_F(WireSplits, KeepTheSideOfAWireThatTheyNearlyTouch) {
  // The half circle bulges towards +x and is 8 pi long. The line beside it runs in +y at about x =
  // 8, so that the arc lies on its left side, -1.
  VyrBody* const arc = Keep(MakeArcs(*factory_, kAxis, 8, -kPi / 2, kPi / 2, 1));
  // Moved by -2e-5 in x, the line cuts off a chord of 2 * sqrt(2 * 8 * 2e-5), about 0.036. Moved
  // by 1e-5 it passes outside, and the shifts in z lift it off the plane of the arc.
  for (const VyrMathVector& hair : {VyrMathVector(), {-2e-5, -9e-5, 4e-5}, {0, 0, 2e-6}, {1e-5, 0, -1e-4}}) {
    // The line reaches 9 to both sides of its middle in y, and the lean raises one end by 1e-5
    // while it lowers the other.
    for (const double lean : {0., 1e-5, -1e-5}) {
      SCOPED_TRACE(testing::Message() << hair.GetX() << " " << hair.GetZ() << ", leans by " << lean);
      const VyrMathPoint middle = VyrMathPoint(8, 0, 0) + hair;
      const VyrMathVector way(0, 9, lean);
      VyrBody* const line = Keep(MakePolyline(*factory_, {middle - way, middle + way}));
      const VyrBody *const left = SplitWire(arc, line, -1), *const right = SplitWire(arc, line, 1);
      // Whether the tiny piece beyond the line is cut off is left open, as the tolerance of 0.1 is
      // wider than its 0.036. The right side may therefore be null or a sliver, but nearly the
      // whole arc must stay on the left.
      EXPECT_NEAR(left ? MeasureLength(left) : 0, 8 * kPi, 0.1);
      EXPECT_NEAR(right ? MeasureLength(right) : 0, 0, 0.1);
    }
  }
}

// Two lines that were joined over a gap, or past each other, are parted there at their vertex.
TEST_F(WireSplits, PartJoinedWiresInTheirGap) {
  // With -0.01 the second line begins at 9.99, before the first one ends at 10. Both distances are
  // well within the 0.1 that is given for the join.
  for (const double gap : {0.01, -0.01}) {
    // The place is a fraction of the gap: 0 is the end of the first line, 1 the start of the
    // second. A gap of 0.01 and a place of 0.5 put the cut at x = 10.005.
    for (const double place : {0.0, 0.2, 0.5, 0.8, 1.0}) {
      for (const char* const by : {"a point", "a wire", "a shell"}) {
        // The third character tells the three kinds apart: 'p', 'w' or 's'.
        const bool isPoint = by[2] == 'p', isWire = by[2] == 'w';
        if (isPoint && place != 0 && place != 1) continue;  // on neither line
        SCOPED_TRACE(testing::Message() << gap << ", " << place << ", by " << by);
        VyrListPtrVyrBody lines{Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}})),
                                Keep(MakePolyline(*factory_, {{10 + gap, 0, 0}, {15, 0, 0}}))};
        VyrBody* const wire = Keep(JoinSheets(lines, 0.1));
        const double x = 10 + gap * place;
        // The cutting wire runs in -y, so its left side is that of greater x. This agrees with the
        // positive side of the wall and with the part of the wire ahead of the point, so that one
        // pair of lengths serves for all three kinds.
        VyrBody* const splitting = Keep(isPoint  ? MakePointBody(*factory_, {x, 0, 0})
                                        : isWire ? MakePolyline(*factory_, {{x, 5, 0}, {x, -5, 0}})
                                                 : Wall(x)(*factory_));
        for (const auto& [side, length] : {std::pair(-1, 5.0), {1, 10.0}}) {
          const VyrBody* const result = SplitWire(wire, splitting, side);
          ASSERT_TRUE(result);
          // A single edge shows that the wire was parted at the vertex of the joint. A cut beside
          // it would leave a second, very short edge.
          EXPECT_EQ(result->GetNbCells(1), 1);
          // The second line is 4.99 or 5.01 long and the cut lies anywhere in the gap, hence a
          // tolerance just above 0.01.
          EXPECT_NEAR(MeasureLength(result), length, 0.011);
        }
      }
    }
  }
}

TEST_F(WireSplits, PartAllWiresThatMeetInAPoint) {
  VyrBody* const wires = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  // Both wires are domains of one body and cross at (5, 0, 0) without a vertex there. The point
  // has to cut both: 5 and 4 lie ahead of it, 5 and 3 behind.
  wires->AddDomain(Keep(MakePolyline(*factory_, {{5, -3, 0}, {5, 4, 0}}))->GetDomain(1));
  VyrBody* const point = Keep(MakePointBody(*factory_, {5, 0, 0}));
  // The exact body has to come first, because the mark stays on it for the rest of the test.
  for (const bool isPolyhedral : {false, true}) {
    if (isPolyhedral) wires->MarkPolyhedral();
    EXPECT_NEAR(MeasureLength(SplitWire(wires, point, -1)), 5 + 4, 1e-6);
    EXPECT_NEAR(MeasureLength(SplitWire(wires, point, 1)), 5 + 3, 1e-6);
  }
  // A ring that is cut there stays whole.
  VyrBody* const touched = Keep(MakePolyline(*factory_, {{0, 0, 0}, {9, 0, 0}}));
  // The circle round (5, 2, 0) with radius 2 passes through the point. One cut does not part it in
  // two, so its 4 pi count on both sides, beside the 4 of the line ahead of the point and the 5
  // behind.
  touched->AddDomain(Keep(MakeArcs(*factory_, AxisAt({5, 2, 0}, kX, kY), 2, 0, 2 * kPi))->GetDomain(1));
  EXPECT_NEAR(MeasureLength(SplitWire(touched, point, -1)), 4 + 4 * kPi, 1e-6);
  EXPECT_NEAR(MeasureLength(SplitWire(touched, point, 1)), 5 + 4 * kPi, 1e-6);
}

// The shell on which a wire lies has an edge where the wire is cut.
TEST_F(WireSplits, PartLaidWiresAtTheirVertices) {
  VyrBody* const shell = Keep(MakeGridShell(*factory_, 2));
  NewData();
  VyrBody* const wire = LayOn(shell, {{4, 5, 0}, {17, 5, 0}});
  VyrBody* const point = Keep(MakePointBody(*factory_, {10, 5, 0}));
  // The laid wire is 13 long. Ahead of the point lie the 7 from x = 10 to 17, behind it the 6 from
  // 4 to 10.
  for (const auto& [side, length] : {std::pair(-1, 7.0), {1, 6.0}}) {
    const VyrBody* const result = SplitWire(wire, point, side);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), length, 1e-6);
  }
}

// The normal of the support points down, so that the left side of the cutting wire is that of greater x.
TEST_F(WireSplits, FollowTheirSupport) {
  // Seen from above, the left of a wire that runs in +y would be x < 4. The downward normal turns
  // this round: side -1 keeps the 5 from x = 4 to 9, side 1 the 3 from 1 to 4.
  for (const auto& [side, length] : {std::pair<short, double>(-1, 5), {1, 3}}) {
    VyrBody* const bend = Keep(MakeBend(*factory_));
    NewData();
    VyrBody *const wire = LayOn(bend, {{1, 4, 0}, {9, 4, 0}}), *const cutting = LayOn(bend, {{4, 0, 0}, {4, 8, 0}});
    const Front op(VyrCreateTopSplitOnSupport(factory_, NewData(), wire, side, cutting, bend));
    const VyrBody* const result = Run(*op, {wire, cutting, bend});
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), length, 1e-6);
  }
}

// A ring round a box and the rim of its bottom, an edge where faces meet at a right angle: sides go round that fold.
TEST_F(WireSplits, GoRoundTheFoldsOfTheirSupport) {
  VyrBody* const box = Keep(Box({0, 0, 0}, 10)(*factory_));
  NewData();
  VyrBody* const rim = LayOn(box, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}});
  // The band comes down one wall, crosses the bottom and climbs the opposite wall, 5 + 10 + 5
  // long. It meets the rim, which is 40 long, at (10, 5, 0) and (0, 5, 0), just where it bends
  // itself.
  VyrBody* const band = LayOn(box, {{10, 5, 5}, {10, 5, 0}, {0, 5, 0}, {0, 5, 5}});
  for (const bool cutsRim : {false, true}) {
    VyrBody *const wire = cutsRim ? rim : band, *const cutting = cutsRim ? band : rim;
    for (const short side : {-1, 1}) {
      SCOPED_TRACE(testing::Message() << cutsRim << side);
      const Front op(VyrCreateTopSplitOnSupport(factory_, NewData(), wire, side, cutting, box));
      const VyrBody* const result = Run(*op, {rim, band, box});
      ASSERT_TRUE(result);
      // Both sides are equally long, so one number serves for them: the rim falls into halves of
      // 20, the band into 10 on the bottom and 5 + 5 on the walls.
      EXPECT_NEAR(MeasureLength(result), cutsRim ? 20 : 10, 1e-6);
    }
  }
}

// The wires cross beside the joint itself: clear of both sheets, or on the one that reaches over the other one.
TEST_F(WireSplits, GoRoundTheJointsOfTheirSupport) {
  VyrBody* const whole = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 10));
  // One shift for each of the six faces. Scaled below, (1, -1, 1) moves a face by 0.0012 along
  // each axis, so that neighbours leave a gap or overlap instead of ending at a common line.
  const std::vector<VyrMathVector> cases[] = {
      {{1, -1, 1}, {-1, 0, -1}, {0, 0, 0}, {-1, 1, 1}, {-1, -1, 0}, {1, -1, -1}},
      {{-1, -1, 1}, {-1, 1, -1}, {-1, 0, 1}, {-1, -1, 0}, {1, 0, -1}, {1, 0, 1}}};
  // The row is taken by value, since the shifts are scaled in place and the table is constant.
  for (std::vector<VyrMathVector> shifts : cases) {
    for (VyrMathVector& shift : shifts) shift = shift * 0.0012;
    VyrBody* const box = Keep(JoinShiftedFaces(whole, shifts));
    // Gives the wire in which the box and a flat sheet meet. The sheet has to reach beyond the box
    // all round, or the wire would not close.
    const auto meet = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
      VyrBody* const plane = Keep(MakeSheet(*factory_, corner, u, v));
      const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory_, NewData(), box, plane));
      op->Run();
      return Keep(op->GetResult());
    };
    // The plane x = 0 is that of a wall of the box, so the first ring runs along the joints of
    // this wall and is 2 * (20 + 10) long. The second one goes round the box at y = 5 and is 2 *
    // (10 + 10) long.
    VyrBody *const round = meet({0, -5, -5}, kY * 30, kZ * 20), *const across = meet({-5, 5, -5}, kX * 20, kZ * 20);
    for (const bool cutsRound : {false, true}) {
      VyrBody *const wire = cutsRound ? round : across, *const cutting = cutsRound ? across : round;
      std::vector<double> lengths;
      for (const short side : {-1, 1}) {
        const Front op(VyrCreateTopSplitOnSupport(factory_, NewData(), wire, side, cutting, box));
        const VyrBody* const result = Run(*op, {round, across, box});
        ASSERT_TRUE(result);
        lengths.push_back(MeasureLength(result));
      }
      // Which side is the longer one is not checked. The cut at y = 5 parts the first ring into 5
      // + 10 + 5 and 15 + 10 + 15; the first ring parts the second into the 10 on the wall and the
      // other 30.
      std::ranges::sort(lengths);
      EXPECT_NEAR(lengths[0], cutsRound ? 20 : 10, 0.01);
      EXPECT_NEAR(lengths[1], cutsRound ? 40 : 30, 0.01);
    }
  }
}

// Whole, a ring would be on both sides of a wire that enters it, alone or beside another wire that is cut, too. On a
// support that wire can go on.
TEST_F(WireSplits, PartRingsOnTheirSupport) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, -10, 0}, {20, 0, 0}, {0, 20, 0}));
  // This wire starts inside the square and leaves it at (1, 3, 0). That is a single crossing,
  // which leaves a ring in one piece.
  VyrBody* const entering = LayOn(sheet, {{1, 0, 0}, {1, 8, 0}});
  for (const bool isAlone : {true, false}) {
    SCOPED_TRACE(isAlone);
    VyrBody* const drawn = Keep(MakePolyline(*factory_, {{3, -3, 0}, {3, 3, 0}, {-3, 3, 0}, {-3, -3, 0}}, true));
    if (!isAlone) drawn->AddDomain(Keep(MakePolyline(*factory_, {{-5, 5, 0}, {5, 5, 0}}))->GetDomain(1));
    VyrTopLayDownWiresOnShell layDown(factory_, NewData(), nullptr, drawn, sheet);
    layDown.Run();
    VyrBody* const wires = Keep(layDown.GetResult());
    // Left of x = 1 lie 4 + 6 + 4 = 14 of the square and on the right 2 + 6 + 2 = 10. The line at
    // y = 5 adds 6 and 4.
    for (const auto& [side, length] : {std::pair<short, double>(-1, isAlone ? 14 : 20), {1, isAlone ? 10 : 14}}) {
      const Front op(VyrCreateTopSplitOnSupport(factory_, NewData(), wires, side, entering, sheet));
      // Now the wire also goes on backwards from its start and reaches the bottom of the square at
      // (1, -3, 0). Two crossings part the ring.
      op->SetExtrapolMode(1);
      EXPECT_NEAR(MeasureLength(Run(*op, {wires, entering, sheet})), length, 1e-6);
    }
    // Without going on there is just the one crossing, so both forms of the operator have to
    // refuse, in space as well as on the sheet.
    for (const bool isOnSheet : {true, false}) {
      const Front op(isOnSheet ? VyrCreateTopSplitOnSupport(factory_, NewData(), wires, 1, entering, sheet)
                               : VyrCreateTopSplit(factory_, NewData(), wires, 1, entering, nullptr));
      RunToError(*op, "TopOpInHybOpInvalidPropagate_ERR_6603");
    }
  }
}

// A wire that ends inside a ring parts nothing there: one that runs through tells the sides, wherever the ring begins.
// Between two of these a piece stays on both sides, with a warning.
TEST_F(WireSplits, PartRingsByWiresThatRunThrough) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, -10, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const through = Keep(MakePolyline(*factory_, {{1, -8, 0}, {1, 8, 0}}));
  const auto lay = [&](VyrBody* wires) {
    VyrTopLayDownWiresOnShell layDown(factory_, NewData(), nullptr, wires, sheet);
    layDown.Run();
    return Keep(layDown.GetResult());
  };
  const struct {
    std::vector<VyrMathPoint> other;
    double left, right;
    bool isDoubtful;
  } cases[] = {{{{8, 1, 0}, {2, 1, 0}}, 14, 10, false}, {{{-1, -8, 0}, {-1, 8, 0}}, 14, 14, true}};
  // The first other wire enters the square at (3, 1, 0) and ends at x = 2, so the line at x = 1
  // alone parts it into 14 and 10. The second one runs through at x = -1: the 4 in between lie
  // left of one line and right of the other, so both sides come to 10 + 4.
  for (const auto& it : cases) {
    VyrBody* const both = Keep(factory_->CreateBody());
    // The cutting body holds both wires as domains, so that one run has to weigh them against each
    // other.
    for (VyrBody* const line : {through, Keep(MakePolyline(*factory_, it.other))}) both->AddDomain(line->GetDomain(1));
    std::vector<VyrMathPoint> corners{{3, -3, 0}, {3, 3, 0}, {-3, 3, 0}, {-3, -3, 0}};
    // Moving the first corner to the end in each round lets the ring begin at each of its four
    // corners in turn.
    for (int start = 0; start < 4; ++start, std::ranges::rotate(corners, corners.begin() + 1)) {
      VyrBody* const ring = Keep(MakePolyline(*factory_, corners, true));
      VyrBody *const laidRing = lay(ring), *const laidCut = lay(both);
      for (const auto& [side, length] : {std::pair<short, double>(-1, it.left), {1, it.right}}) {
        SCOPED_TRACE(testing::Message() << start << side << it.isDoubtful);
        EXPECT_NEAR(MeasureLength(SplitWire(ring, both, side)), length, 1e-6);
        const Front op(VyrCreateTopSplitOnSupport(factory_, NewData(), laidRing, side, laidCut, sheet));
        op->SetWarningMode(VyrKroWarningOn);
        EXPECT_NEAR(MeasureLength(Run(*op, {laidRing, laidCut, sheet})), length, 1e-6);
        const std::unique_ptr<VyrTopOpInError> warning(op->GetWarning());
        ASSERT_EQ(warning != nullptr, it.isDoubtful);
        if (!warning) continue;
        VyrListPtr<VyrKroDiagnosis> diagnoses;
        warning->GetDiagnosisList(diagnoses, 1);
        VyrListPtrVyrBody shown, others;
        diagnoses[1]->GetLocation(shown, others);
        // The warning shows the doubtful pieces: 2 on the top and 2 on the bottom of the square,
        // between x = -1 and 1.
        EXPECT_NEAR(MeasureLength(Keep(shown[1])), 4, 1e-6);
      }
    }
  }
}

// The cutting wire ends before it reaches the other one.
TEST_F(WireSplits, GoOnOverTheirSupport) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  NewData();
  VyrBody *const wire = LayOn(sheet, {{1, 4, 0}, {9, 4, 0}}), *const cutting = LayOn(sheet, {{4, 6, 0}, {4, 8, 0}});
  // The cutting wire begins 2 above the other one and has to go on backwards over its start. It
  // then cuts at x = 4, with 3 on its left and 5 on its right.
  for (const auto& [side, length] : {std::pair<short, double>(-1, 3), {1, 5}}) {
    const Front op(VyrCreateTopSplitOnSupport(factory_, NewData(), wire, side, cutting, sheet));
    op->SetExtrapolMode(1);
    const VyrBody* const result = Run(*op, {wire, cutting, sheet});
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), length, 1e-6);
    VyrListPtrVyrKroJournal reports;
    // The sheet merely carries the wires, so the journal must not tell of its edges as deleted,
    // even though the cutting wire went on across it.
    for (VyrEdge* const edge : CellsOf<VyrEdge>(sheet)) journal_->SearchReportsAbout(edge, reports);
    for (const VyrKroJournal* const report : reports) EXPECT_NE(report->GetType(), VyrKroJournal::Deletion);
  }
  // The same input without going on: the wires do not meet, and that is an error, not an empty
  // result.
  const Front op(VyrCreateTopSplitOnSupport(factory_, NewData(), wire, 1, cutting, sheet));
  RunToError(*op, "TopOpInHybOpBodyNotIntersecting_ERR_6601");

  // Round a closed shell it comes back to itself. What shows that goes, too.
  VyrBody* const box = Keep(Box({0, 0, 0}, 10)(*factory_));
  VyrBody *const level = LayOn(box, {{1, 0, 4}, {9, 0, 4}}), *const upright = LayOn(box, {{3, 0, 6}, {3, 0, 8}});
  const Front round(VyrCreateTopSplitOnSupport(factory_, NewData(), level, 1, upright, box));
  round->SetExtrapolMode(1);
  RunToError(*round, "TopOpInHybOpInvalidPropagate_ERR_6603");
}

// The outlines of two squares that overlap, each without the other, touch in two corners, where both have pieces of the
// same lines.
TEST_F(WireSplits, OfWiresFromTheSameLines) {
  // The corners run counterclockwise, so the inside of a square is its left side.
  const auto makeSquare = [&](double x) {
    return Keep(MakePolyline(*factory_, {{x, x, 0}, {x + 10, x, 0}, {x + 10, x + 10, 0}, {x, x + 10, 0}}, true));
  };
  VyrBody *const first = makeSquare(0), *const second = makeSquare(5);
  const auto subtract = [&](VyrBody* from, VyrBody* other) {
    // Of the first outline 30 lie outside the other square, and of the other outline 10 lie inside
    // the first. Together they bound an L that is 40 long.
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimWire(factory_, NewData(), from, other, NEGATIVE_POSITIVE_SIDE));
    return Run(*op, {from, other});
  };
  VyrBody *const one = subtract(first, second), *const other = subtract(second, first);
  // The two L shapes touch at (10, 5, 0) and (5, 10, 0) but do not overlap. Nothing of one lies
  // inside the other, which gives null, and all its 40 lie outside.
  EXPECT_FALSE(SplitWire(one, other, -1));
  EXPECT_NEAR(MeasureLength(SplitWire(one, other, 1)), 40, 1e-6);
}

// The wire passes twice through its middle, where four pieces then end.
TEST_F(WireSplits, GiveSeveralWiresWherePiecesBranch) {
  VyrListPtrVyrBody crossed{
      Keep(MakePolyline(*factory_, {{-10, -10, 0}, {0, 0, 0}, {10, 10, 0}, {10, -10, 0}, {0, 0, 0}, {-10, 10, 0}}))};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, NewData(), &crossed));
  join->Run();
  VyrBody* const wire = Keep(join->GetResult());
  // Five vertices from six points: both passes through the middle now share one vertex, at which
  // four edges end.
  ASSERT_EQ(wire->GetNbCells(0), 5);
  // The middle lies in this sheet. The warning shows pieces that branch, too.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 0}, {10, 0, 0}, {0, 10, 0}));
  const Front op(VyrCreateTopSplitWire(factory_, NewData(), wire, sheet, POSITIVE_POSITIVE_SIDE));
  op->SetWarningMode(VyrKroWarningOn);
  // The wire lies in the plane of the sheet, and nothing of it may get lost: it comes out as long
  // as it went in.
  EXPECT_NEAR(MeasureLength(Run(*op, {wire, sheet})), MeasureLength(wire), 1e-6);
  const std::unique_ptr<VyrError> warning(op->GetWarning());
  ASSERT_TRUE(warning);
  VyrRemoveLocated(*warning);

  VyrBody* const block = Keep(Box({5, -20, -20}, 40)(*factory_));
  for (const bool isPolyhedral : {false, true}) {
    if (isPolyhedral) wire->MarkPolyhedral(), block->MarkPolyhedral();
    // The block begins at x = 5 and cuts two arms of the cross. Inside are the side of 20 and two
    // ends of 5 * sqrt(2); outside are four pieces that meet in the middle, 30 * sqrt(2) in all.
    EXPECT_NEAR(MeasureLength(SplitWire(wire, block, -1)), 20 + 10 * std::sqrt(2), 1e-6);
    EXPECT_NEAR(MeasureLength(SplitWire(wire, block, 1)), 30 * std::sqrt(2), 1e-6);
  }
}

TEST_F(WireTrims, KeepTheirSide) {
  const auto wire = [](const std::vector<VyrMathPoint>& points) {
    return [=](VyrGeoFactory& f) { return MakePolyline(f, points); };
  };
  const Maker base = wire({{0, 0, 0}, {10, 0, 0}});
  const Maker ring = [](VyrGeoFactory& f) { return MakeArcs(f, kAxis, 5, 0, 2 * kPi); };
  // Lengths on the left of the other wire and on its right. What is common belongs to the first, on both sides.
  const struct {
    const char* name;
    Maker first, second;
    // Each wire has its own pair of lengths, so that a case adds one number from each. The line
    // through the ring has 10 inside it, on the left, and 4 + 2 outside.
    double left1, right1, left2, right2, common;
  } cases[] = {{"crossing lines", base, wire({{4, -2, 0}, {4, 5, 0}}), 4, 6, 5, 2, 0},
               {"with a common stretch", base, wire({{3, -4, 0}, {3, 0, 0}, {5, 0, 0}, {5, 5, 0}}), 3, 5, 5, 4, 2},
               {"a ring and a line", ring, wire({{0, -9, 0}, {0, 7, 0}}), 5 * kPi, 5 * kPi, 10, 6, 0}};
  for (const auto& it : cases) {
    for (const bool isSwapped : {false, true}) {
      for (const auto& [side1, side2] : {std::pair(1, 1), {-1, -1}, {1, -1}, {-1, 1}}) {
        if (it.common > 0 && side1 != side2) continue;  // three ends would meet
        SCOPED_TRACE(it.name + std::string(isSwapped ? ", exchanged " : " ") + std::to_string(side1) + "," +
                     std::to_string(side2));
        VyrBody *const first = Keep(it.first(*factory_)), *const second = Keep(it.second(*factory_));
        // When the wires are exchanged their sides are, too. The same pieces stay, and the same
        // length is expected.
        const Front op(isSwapped ? VyrCreateTopTrimWire(factory_, NewData(), second, first, SelectionOf(side2, side1))
                                 : VyrCreateTopTrimWire(factory_, NewData(), first, second, SelectionOf(side1, side2)));
        const VyrBody* const result = Run(*op, {first, second});
        ASSERT_TRUE(result);
        // For the common stretch and sides 1 and 1 this is 5 + 4 + 2 = 11: the stretch counts
        // once, although both wires have it.
        EXPECT_NEAR(MeasureLength(result),
                    (side1 < 0 ? it.left1 : it.right1) + (side2 < 0 ? it.left2 : it.right2) + it.common, 1e-6);
      }
    }
  }
}

// A wire that begins on the other one and comes back to it: pieces of it may run against each other in the result.
TEST_F(WireTrims, TurnPiecesToFormOne) {
  std::vector<VyrMathPoint> way{{0, 0, 0}, {0, 5, 0}, {10, 5, 0}, {10, -5, 0}, {5, -5, 0}, {5, 2, 0}};
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  for (const bool isTurned : {false, true}) {
    // The list is reversed in place, which has to happen in the second round. It also exchanges
    // the left and the right side of the wire.
    if (isTurned) std::ranges::reverse(way);
    VyrBody* const round = Keep(MakePolyline(*factory_, way));
    double sum = 0;
    for (const int side1 : {-1, 1}) {
      for (const int side2 : {-1, 1}) {
        SCOPED_TRACE(testing::Message() << isTurned << side1 << side2);
        const Front op(VyrCreateTopTrimWire(factory_, NewData(), round, line, SelectionOf(side1, side2)));
        const VyrBody* const result = Run(*op, {round, line});
        ASSERT_TRUE(result);
        // A single domain shows that pieces with opposite directions were turned and joined
        // instead of being left as separate wires.
        EXPECT_EQ(result->GetNbDomains(), 1);
        sum += MeasureLength(result);
      }
    }
    EXPECT_NEAR(sum, 2 * (42 + 10), 1e-6);
  }
}

// One side of the triangle crosses the square just beside a corner, at a small angle.
TEST_F(WireTrims, StayClosedWhereACornerLiesBesideALine) {
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {-15, 0, 0}, {-15, -15, 0}, {0, -15, 0}}, true));
  // The first side of the triangle passes through (0, aside) with a slope of 0.2. So it crosses
  // the top of the square 5 * aside from the corner, at 0.0015 or 0.0045.
  for (const double aside : {0.0003, 0.0009}) {
    VyrBody* const triangle =
        Keep(MakePolyline(*factory_, {{10, 2 + aside, 0}, {-10, aside - 2, 0}, {15, -8, 0}}, true));
    // Both outlines run counterclockwise: -1 keeps the border of what they have in common, 1 the
    // border of both together. Either one is closed, unless a short piece at the corner gets lost.
    for (const int side : {-1, 1}) {
      const Front op(VyrCreateTopTrimWire(factory_, NewData(), square, triangle, SelectionOf(side, side)));
      const VyrBody* const result = Run(*op, {square, triangle});
      ASSERT_TRUE(result);
      EXPECT_TRUE(result->GetDomain(1)->IsClosed()) << aside;
    }
  }
}

TEST_F(WireTrims, KeepChosenPieces) {
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrBody* const cross = Keep(MakePolyline(*factory_, {{4, -2, 0}, {4, 5, 0}}));
  const Front op(VyrCreateTopTrimWireWithKeepRemove(factory_, NewData(), line, cross));
  // The first list names what goes, the second what stays. The line loses the 4 at its start and
  // keeps 6, the other wire keeps the 5 up to its end, which makes 11.
  op->SetSelectedCells({CellAt<VyrVertex>(line, {0, 0, 0})}, {CellAt<VyrVertex>(cross, {4, 5, 0})});
  const VyrBody* const result = Run(*op, {line, cross});
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 11, 1e-6);
  EXPECT_EQ(result->GetNbDomains(), 1);

  // Without a choice all stay, and the journal also tells where the vertex comes from in which they meet.
  const Front whole(VyrCreateTopTrimWireWithKeepRemove(factory_, NewData(), line, cross));
  // Four pieces meet in the crossing. As they branch there they cannot form one wire, so each is a
  // domain of its own.
  EXPECT_EQ(Run(*whole, {line, cross})->GetNbDomains(), 4);
}

// On the floor of the bend, whose normal points down: the left side of a wire is the right one seen from above.
TEST_F(WireTrims, FollowTheirSupport) {
  // The first number belongs to the line, the second to the cross. Left of the cross lie the 5
  // from x = 4 to 9, left of the line the 4 from y = 0 to 4; on the right sides 3 and 3 remain.
  for (const auto& [selection, length] :
       {std::pair(std::pair<short, short>(-1, -1), 5 + 4.0), {{1, 1}, 3 + 3.0}, {{-1, 1}, 5 + 3.0}}) {
    VyrBody* const bend = Keep(MakeBend(*factory_));
    NewData();
    VyrBody *const line = LayOn(bend, {{1, 4, 0}, {9, 4, 0}}), *const cross = LayOn(bend, {{4, 0, 0}, {4, 7, 0}});
    const Front op(
        VyrCreateTopTrimOnSupport(factory_, NewData(), line, selection.first, cross, selection.second, bend));
    const VyrBody* const result = Run(*op, {line, cross, bend});
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), length, 1e-6);
    EXPECT_EQ(result->GetNbDomains(), 1);
  }
  // A wire that does not meet the other one is cut where that would go on.
  VyrBody* const bend = Keep(MakeBend(*factory_));
  NewData();
  VyrBody *const line = LayOn(bend, {{1, 4, 0}, {9, 4, 0}}), *const beside = LayOn(bend, {{4, 5, 0}, {4, 7, 0}});
  // Nothing of the second wire lies on side -1, so there the 5 of the line remain alone. On side 1
  // it adds its own 2: the stretch from y = 4 to 5 helps to cut but is not part of the result.
  for (const auto& [side, length] : {std::pair<short, double>(-1, 5), {1, 3 + 2}}) {
    const Front op(VyrCreateTopTrimOnSupport(factory_, NewData(), line, side, beside, side, bend));
    op->SetExtrapolMode(1);
    EXPECT_NEAR(MeasureLength(Run(*op, {line, beside, bend})), length, 1e-6);
  }
  VyrBody* const above = Keep(MakePolyline(*factory_, {{4, 0, 1}, {4, 8, 1}}));
  // The first wire ends 1 before the line and is not told to go on. The second one hovers 1 above
  // the floor, so it is refused for not lying on the support.
  for (const auto& [other, error] :
       {std::pair(beside, "TopOpInHybOpBodyNotIntersecting_ERR_6601"), {above, "TopOpInNotLyingOn"}}) {
    const Front op(VyrCreateTopTrimOnSupport(factory_, NewData(), line, 1, other, 1, bend));
    EXPECT_EQ(GetErrorOf([&op = op] { op->Run(); }), error);
  }
}
