/*
 * Runs the healing operator over joined sheets whose edges carry small gaps of known size, and
 * checks which gaps it closes, which it leaves and how it behaves when it is refused or stopped.
 * The fixture builds boxes with gaps and counts the edges that have one; a test picks the gaps
 * through the operator's options, calls Run and counts again on the result. Options have to be set
 * before Run, since an operator runs a single time. Two later tests break off a run at one point
 * after another, until a run gets through, to show that the factory is left as it was.
 */
#include <functional>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinTest.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrErrors.h"
#include "VyrHybTrim.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"

namespace {
// Boxes of 10 x 10 x 10, each under a lid that lies 0.01 too high.
class HealingSelectionTest : public JoinTest {
protected:
  // Box i starts at x = 50 * i, so neighbours stay 40 apart and Join makes a separate shell of
  // each. The four upper edges of a box get the gap, which is why the tests expect 4 gaps per box.
  VyrBody* MakeGapedBoxes(int count) {
    VyrListPtrVyrBody parts;
    for (int i = 0; i < count; ++i) {
      const double x = 50 * i;
      for (VyrBody* const sheet : TakeApart(Keep(MakeBox(*factory_, {x, 0, 0}, 10, 10, 10)))) {
        VyrMathBox bounds;
        sheet->GetBoundingBox(bounds);
        // The top of a box has its centre at z = 10 and is dropped for the lid; the walls have
        // theirs at 5 and the floor at 0, so five sheets remain.
        if (bounds.GetCenter().GetZ() < 9) parts.Append(sheet);
      }
      parts.Append(Keep(MakeSheet(*factory_, {x, 0, 10.01}, {10, 0, 0}, {0, 10, 0})));
    }
    // The tolerance of 0.1 is ten times the gap, so the lid is joined to the walls and the gap of
    // 0.01 stays in the edges.
    return Join(parts, 0.1);
  }

  static int CountGaps(const VyrBody* body) {
    int count = 0;
    // Each comparison adds 1 or 0. The limit lies well below the gaps built here, 0.01 to 0.03,
    // and well above the 1e-6 expected of a healed edge.
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(body)) count += edge->GetCurve()->GetGap() > 0.001;
    return count;
  }

  // The operators get the address of this object, so it has to outlive them; as a member it does.
  VyrTopData data_{configuration_.get()};
};

TEST_F(HealingSelectionTest, AllShellsOfABodyAreHealed) {
  VyrBody* const body = MakeGapedBoxes(2);
  ASSERT_EQ(Count(body).shells, 2);
  ASSERT_EQ(CountGaps(body), 8);
  // No shell is passed, so the whole body is healed: two boxes with 2 * 4 = 8 gaps.
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body));
  healing->SetGlobalHealing(1);
  healing->Run();
  EXPECT_EQ(CountGaps(Keep(healing->GetResult())), 0);
  std::ostringstream text;
  VyrKroOutput out(text);
  EXPECT_EQ(healing->CheckOutput(out), 0) << text.str();
}

// A second run is refused, and leaves the result of the first one, also of a body without gaps.
TEST_F(HealingSelectionTest, AHealingRunsOnce) {
  // The plain box has nothing to heal. Its run must still give a result and not null, and it
  // counts as the one run allowed.
  for (VyrBody* const body : {MakeGapedBoxes(1), Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10))}) {
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    healing->Run();
    EXPECT_THROW(healing->Run(), VyrTopOpIntError);
    ASSERT_TRUE(healing->GetResult());
    EXPECT_EQ(CountGaps(Keep(healing->GetResult())), 0);
  }
}

// The edge gets its own curve as the replacement, so the box must keep its volume of 10 * 10 * 10
// = 1000.
TEST_F(HealingSelectionTest, ABorderIsReplacedOnce) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, box, ShellOf(box)));
  VyrTopHealOpeImp& options = *healing->GetImplementation();
  // These lists count from 1, so this is the first edge.
  VyrEdge* const edge = CellsOf<VyrEdge>(box)[1];
  options.SetFlexibleMode();
  options.SetResCurve(edge, edge->GetCurve(), nullptr, nullptr);
  options.SetReplaceFrontier();
  healing->Run();
  EXPECT_THROW(healing->Run(), VyrTopOpIntError);
  ASSERT_TRUE(healing->GetResult());
  EXPECT_NEAR(MeasureVolume(Keep(healing->GetResult())), 1000, 1e-6);
}

// Global healing is not switched on, so just the edges added by hand are candidates. One of the
// four gaps is among them, which leaves 4 - 1 = 3.
TEST_F(HealingSelectionTest, OnlyGivenEdgesAreHealed) {
  VyrBody* const body = MakeGapedBoxes(1);
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
  healing->AddScarEdge(CellAt<VyrEdge>(body, {5, 0, 10}));
  healing->AddScarEdge(CellAt<VyrEdge>(body, {5, 5, 0}));  // has no gap
  healing->Run();
  VyrBody* const healed = Keep(healing->GetResult());
  // The edge is looked up again in the result, by the same point, as the one found before belongs
  // to the input body.
  EXPECT_LT(CellAt<VyrEdge>(healed, {5, 0, 10})->GetCurve()->GetGap(), 1e-6);
  EXPECT_EQ(CountGaps(healed), 3);
}

// A frozen edge keeps its gap of 0.01 while the others lose theirs. With two boxes 7 of the 8 gaps
// go, so 1 is left in either case.
TEST_F(HealingSelectionTest, FrozenEdgesAreKept) {
  for (const int nbShells : {1, 2}) {
    VyrBody* const body = MakeGapedBoxes(nbShells);
    VyrListPtr<VyrTopHealOperator> makers{VyrCreateTopHealOperator(factory_, &data_, body)};
    if (nbShells == 1) makers.Append(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
    // The list holds plain pointers, and each pass takes one over. With one box both operators
    // work on the same body, so the second relies on the first run leaving its input unchanged.
    for (VyrTopHealOperator* const made : makers) {
      const std::unique_ptr<VyrTopHealOperator> healing(made);
      healing->SetGlobalHealing(1);
      healing->AddFrozenEdge(CellAt<VyrEdge>(body, {5, 0, 10}));
      healing->Run();
      VyrBody* const healed = Keep(healing->GetResult());
      EXPECT_NEAR(CellAt<VyrEdge>(healed, {5, 0, 10})->GetCurve()->GetGap(), 0.01, 1e-6);
      EXPECT_EQ(CountGaps(healed), 1);
    }
  }
}

// Neighbouring gaps share a sheet, yet one that stays must not hold back the others. A row has
// four sheets and three bends, so one of three gaps per row is left.
TEST_F(HealingSelectionTest, OneGapOfAnOpenShellHoldsNoOther) {
  // Sheets from corner to corner, every second one 0.02 too high.
  const auto joinSheets = [&](const std::vector<VyrMathPoint>& corners, int nbRows) {
    VyrListPtrVyrBody sheets;
    for (std::size_t i = 1; i < corners.size(); ++i) {
      const VyrMathVector way = corners[i] - corners[i - 1];
      // This is the way turned by a right angle in the xz-plane. For (10, 0, 0) it gives (0, 0,
      // 1), but for the upright way (0, 0, 10) it gives (-1, 0, 0), so the third sheet is shifted
      // in x and starts at 17.98 instead of 18.
      VyrMathVector up(-way.GetZ(), 0, way.GetX());
      up.Normalize();
      const VyrMathPoint start = corners[i - 1] + up * (i % 2 ? 0.02 : 0);
      // Rows lie side by side along y with equal shifts, so the edges between two rows have no gap
      // and just the bends count.
      for (int k = 0; k < nbRows; ++k) {
        sheets.Append(Keep(MakeSheet(*factory_, start + VyrMathVector(0, 10 * k, 0), way, {0, 10, 0})));
      }
    }
    return Join(sheets, 0.1);
  };
  const std::vector<VyrMathPoint> bends{{0, 0, 0}, {10, 0, 0}, {18, 0, 6}, {18, 0, 16}, {10, 0, 22}};
  // The second bend is so flat that its sheets meet far away.
  const std::vector<VyrMathPoint> flatBend{{0, 0, 0}, {10, 0, 0}, {18, 0, 6}, {26, 0, 12.2}, {26, 0, 22.2}};
  const struct {
    const char* what;
    const std::vector<VyrMathPoint>& corners;
    int nbRows;
    // An index into the corners: 1 to 3 are the bends. Corner 0 is the outer end of the row, where
    // no sheets meet, so 0 is free for this.
    int frozen;  // 0 none
  } cases[] = {{"first one frozen", bends, 1, 1},
               {"second one frozen", bends, 1, 2},
               {"third one frozen", bends, 1, 3},
               {"one that cannot be healed", flatBend, 1, 0},
               {"two in a row that cannot be healed", flatBend, 2, 0}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    VyrBody* const body = joinSheets(it.corners, it.nbRows);
    ASSERT_EQ(CountGaps(body), 3 * it.nbRows);
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    // Sheets are 10 wide in y, so the middle of the edge at a bend lies at y = 5.
    if (it.frozen) healing->AddFrozenEdge(CellAt<VyrEdge>(body, it.corners[it.frozen] + VyrMathVector(0, 5, 0)));
    healing->Run();
    VyrBody* const healed = Keep(healing->GetResult());
    // In the flat bend the ways (8, 6) and (8, 6.2) differ by less than one degree. Shifted by
    // 0.02 against each other, these sheets would cross about 1.3 away from the bend, so that gap
    // has to stay.
    EXPECT_EQ(CountGaps(healed), it.nbRows);
    EXPECT_EQ(FindFaults(healed), "");
  }
}

// The other creating function, with the mode for external data, must close all four gaps too.
TEST_F(HealingSelectionTest, DataFromOtherSystemsAreHealed) {
  VyrBody* const body = MakeGapedBoxes(1);
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopologicalHealing(factory_, &data_, body, ShellOf(body)));
  healing->SetGlobalHealing(1);
  healing->SetExternalDataMode();
  healing->Run();
  EXPECT_EQ(CountGaps(Keep(healing->GetResult())), 0);
}

// The option is about borders only, and this body has none.
TEST_F(HealingSelectionTest, ForeignPCurvesOfBordersHinderNothingElse) {
  VyrBody* const body = MakeGapedBoxes(1);
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
  healing->SetGlobalHealing(1);
  healing->KeepForeignPCurvesOfBorderEdges();
  healing->Run();
  EXPECT_EQ(CountGaps(Keep(healing->GetResult())), 0);
}

// What is left of a box that has lost a wall: the borders still know that wall, before and after.
TEST_F(HealingSelectionTest, BordersKeepTheCurvesOfFacesThatAreNotHealed) {
  VyrBody* const box = MakeGapedBoxes(1);
  const VyrFace* const wall = CellAt<VyrFace>(box, {0, 5, 5});
  VyrBody* const open = Keep(factory_->CreateBody());
  VyrShell* const shell = open->CreateShell();
  short sense = 1;
  // GetCell counts from 1 and gives null past the last face, which ends the loop. It also sets the
  // sense, which is passed on so that each face keeps its orientation in the new shell.
  for (int i = 1; VyrCell* const face = ShellOf(box)->GetCell(i, &sense); ++i) {
    if (face != wall) shell->AddCell(face, sense);
  }
  open->AddDomain(shell);
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, open));
  healing->SetGlobalHealing(1);
  healing->KeepForeignPCurvesOfBorderEdges();
  healing->Run();
  VyrBody* const healed = Keep(healing->GetResult());
  VyrEdge* const border = CellAt<VyrEdge>(healed, {0, 0, 5});
  // The edge ran from the floor to the old top at 10. Once healed it reaches the lid at 10.01.
  EXPECT_NEAR(border->GetLength(), 10.01, 1e-6);
  EXPECT_TRUE(border->GetCurve()->GetPCurve(wall->GetSurface()));
}

// On a tank of 10 m the curve that the border had with the missing wall fits the new one no longer.
TEST_F(HealingSelectionTest, ForeignCurvesThatFitNoLongerLeaveNothingBehind) {
  VyrBody* const tank = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 5000, 10000)));
  VyrListPtrVyrBody sheets = TakeApartAndSlip(tank, 0.01, 1);
  // Taking the first sheet away turns the edges it shared into borders.
  sheets.Remove(sheets[1]);
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, Join(sheets, 0.04)));
  healing->SetGlobalHealing(1);
  healing->KeepForeignPCurvesOfBorderEdges();
  healing->Run();
  EXPECT_TRUE(Keep(healing->GetResult()));
}

// The border of a hole has half of a circle; its ends lie beside the place where this closes.
TEST_F(HealingSelectionTest, RoundBordersThatAreLeftAloneKeepTheirHalf) {
  // The plate fills z = 0 to 10 and the pin of radius 3 reaches from -5 to 15, so it passes right
  // through and the cut leaves a round hole.
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 20, 10)));
  VyrBody* const pin =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({9, 9, -5}, {0, 0, 1}), 3, 20)));
  const std::unique_ptr<VyrHybTrim> cut(
      VyrCreateTopTrimShell(factory_, &data_, plate, pin, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  for (const double way : {1.0, 2.0, 3.0}) {
    VyrListPtrVyrBody sheets = TakeApartAndSlip(Keep(cut->GetResult()), 0.004, way);
    VyrListPtrVyrBody open;
    for (VyrBody* const sheet : sheets) {
      VyrMathBox bounds;
      sheet->GetBoundingBox(bounds);
      // The floor lies near z = 0 and is left out, which makes the lower rim of the hole and the
      // lower edges of the walls free borders. Walls have their centre near 5, the top near 10.
      if (bounds.GetCenter().GetZ() > 1) open.Append(sheet);
    }
    VyrBody* const joined = Join(open, 0.02);
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, joined));
    healing->SetGlobalHealing(1);
    healing->SetNoHealForFreeBorders();
    healing->Run();
    // A border that took the other half of its circle would change the area far more than the 1
    // allowed: half of the hole's wall is pi * 3 * 10, about 94.
    EXPECT_NEAR(MeasureArea(Keep(healing->GetResult())), MeasureArea(joined), 1);
  }
}

// Creating an operator for an unfit body does not throw; the refusal comes from Run.
TEST_F(HealingSelectionTest, OnlyBodiesOfTheFactoryAreHealed) {
  VyrGeoFactory* const other = VyrCreateKroContainer();
  for (VyrBody* const unfit : {static_cast<VyrBody*>(nullptr), MakeBox(*other, {0, 0, 0}, 1, 1, 1)}) {
    const std::unique_ptr<VyrTopHealOperator> heal(VyrCreateTopHealOperator(factory_, &data_, unfit));
    heal->SetGlobalHealing(1);
    EXPECT_THROW(heal->Run(), VyrTopOpIntError);
  }
  // By now the operators of the loop are gone, so none of them still points into this container.
  VyrCloseKroContainer(other);
  // MakeGapedBoxes is called twice, so the shell looks like the one of the body but belongs to
  // another.
  const std::unique_ptr<VyrTopHealOperator> heal(
      VyrCreateTopHealOperator(factory_, &data_, MakeGapedBoxes(1), ShellOf(MakeGapedBoxes(1))));
  heal->SetGlobalHealing(1);
  EXPECT_THROW(heal->Run(), VyrTopOpIntError) << "a shell of another body";
}

// Hosts keep the operator in their main function, where it goes last.
TEST_F(HealingSelectionTest, MayGoAfterItsFactory) {
  VyrGeoFactory* const other = VyrCreateKroContainer();
  // The second sheet stands upright at x = 10 and starts 0.03 too high, within the joining
  // tolerance of 0.1.
  VyrListPtrVyrBody sheets{MakeSheet(*other, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                           MakeSheet(*other, {10, 0, 0.03}, {0, 0, 10}, {0, 10, 0})};
  std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(other, &data_, JoinSheets(sheets, 0.1)));
  healing->SetGlobalHealing(1);
  healing->Run();
  // The result lives in the container, so it is counted before that is closed.
  EXPECT_EQ(CountGaps(healing->GetResult()), 0);
  VyrCloseKroContainer(other);
  // The order is the point here: the destructor runs after the container is closed, so it must not
  // reach into the factory or its bodies.
  healing.reset();
}

// An error that is not the library's own, here of the host's stream, leaves nothing behind either, whenever it comes.
TEST_F(HealingSelectionTest, AForeignErrorLeavesNothingBehind) {
  struct : std::streambuf {
    // No buffer is set, so each character arrives here. With linesLeft at n, the line ends before
    // are let through and number n + 1 throws; the counter is then negative, so later ones pass.
    int overflow(int c) override { return c == '\n' && linesLeft-- == 0 ? throw std::bad_alloc() : c; }
    int linesLeft = 0;
  } full;
  std::ostream out(&full);
  // A stream catches what its buffer throws and just sets badbit. With this mask it throws the
  // same bad_alloc on, so that it reaches the healing.
  out.exceptions(std::ios::badbit);
  VyrBody* const body = MakeGapedBoxes(1);
  int stops = 0;
  // Pass n fails at line end n + 1, until a run writes fewer lines and gets through.
  for (bool wasStopped = true; wasStopped; ++stops) {
    SCOPED_TRACE(stops);
    // Declared before the operator, so it is destroyed after it and also sees what the operator's
    // destructor does.
    const FactoryGuard guard(factory_);
    full.linesLeft = stops;
    const std::unique_ptr<VyrTopHealOperator> heal(VyrCreateTopHealOperator(factory_, &data_, body));
    heal->SetGlobalHealing(1);
    std::ostream* const before = VyrKroOutput::GetOut().ChangeOstream(&out);
    wasStopped = false;
    try {
      heal->Run();
      // A finished run has a result, which must go too before the guard ends.
      factory_->Remove(heal->GetResult());
    } catch (const std::bad_alloc&) {
      wasStopped = true;
    }
    VyrKroOutput::GetOut().ChangeOstream(before);
    // The failed write left badbit set, and the next pass could not write with it.
    out.clear();
  }
  // The pass that gets through is counted as well, so this asks for at least two stopped runs.
  EXPECT_GT(stops, 2);
}

// Also when the new body is there already, and in older models.
TEST_F(HealingSelectionTest, AStoppedHealingLeavesNothingBehind) {
  // The callback is a lambda without captures, so its counter has to be static.
  static int stepsLeft;
  VyrBody* const body = MakeGapedBoxes(1);
  for (const short level : {VyrNewestKroLevel, short{7000}}) {
    configuration_->SetLevel(level);
    int stops = 0;
    for (bool wasStopped = true; wasStopped; ++stops) {
      SCOPED_TRACE(testing::Message() << "level " << level << ", stop " << stops);
      const FactoryGuard guard(factory_);
      stepsLeft = stops;
      const std::unique_ptr<VyrTopHealOperator> heal(VyrCreateTopHealOperator(factory_, &data_, body));
      heal->SetGlobalHealing(1);
      // Asks for a stop at the call where the counter is 0: with 0 at the first call, with 3 at
      // the fourth.
      heal->EnableInterrupt([](int, int) -> unsigned char { return stepsLeft-- == 0; });
      wasStopped = false;
      try {
        heal->Run();
        factory_->Remove(heal->GetResult());
      } catch (const VyrKroInputError&) {
        wasStopped = true;
      }
    }
    // One pass of these is the run that got through, so at least 14 were stopped.
    EXPECT_GE(stops, 15) << "at each step and for each edge";
  }
}

// Gaps below the trigger are left alone.
TEST_F(HealingSelectionTest, TheTriggerDecidesWhatIsAGap) {
  for (const double trigger : {0.005, 0.05}) {
    VyrBody* const body = MakeGapedBoxes(1);
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data_, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    healing->SetEdgeGapTriggerValue(trigger);
    healing->SetVertexGapTriggerValue(trigger);
    healing->Run();
    // The gaps are 0.01: above a trigger of 0.005, so all go, and below one of 0.05, so all 4
    // stay.
    EXPECT_EQ(CountGaps(Keep(healing->GetResult())), trigger < 0.01 ? 0 : 4);
  }
}
}  // namespace
