/*
 * Checks how healing measures and closes small gaps between joined faces. A body is taken apart, a
 * sheet is replaced or the pieces slip a little, and Join puts them together with a tolerance
 * wider than the gap. An operator then runs on the joined body, and its lists, counters and result
 * are compared with numbers known from the construction. Global healing is switched on before Run,
 * and results are read after it. Tests that set environment variables do so inside an exit
 * assertion, so the settings end with the child process. Others call the measuring and limit
 * functions directly, without an operator.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinTest.h"
#include "MovedBody.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrHybTrim.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrSurLimits.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealOperator.h"
#include "VyrTopHealUtilities.h"

namespace {

// A box whose lid lies too high.
class HealingGapsTest : public JoinTest {
protected:
  // A tenth of the join tolerance of 0.1, so the pieces still get joined, and far above the 1e-6
  // used in comparisons, so an open gap cannot pass for a closed one.
  static constexpr double kGap = 0.01;

  VyrBody* MakeBoxWithRaisedLid() {
    VyrListPtrVyrBody sheets;
    for (VyrBody* const sheet : TakeApart(Keep(MakeBox(*factory_, VyrMathPoint(0, 0, 0), 10, 20, 30)))) {
      VyrMathBox extent;
      sheet->GetBoundingBox(extent);
      // The centres lie at z = 0 for the floor, 15 for the walls and 30 for the lid, so this keeps
      // five sheets and drops the lid.
      if (extent.GetCenter().GetZ() < 29) sheets.Append(sheet);
    }
    // Same outline of 10 by 20 as the dropped lid, but at z = 30.01, so its four borders run
    // exactly above the upper borders of the walls.
    sheets.Append(Keep(MakeSheet(*factory_, {0, 0, 30 + kGap}, {10, 0, 0}, {0, 20, 0})));
    return Join(sheets, 0.1);
  }

  // Its floor, which runs smoothly into the round part, lies too high.
  VyrBody* MakeBendWithRaisedFloor() {
    VyrListPtrVyrBody sheets = TakeApart(Keep(MakeBend(*factory_)));
    // The pointer is taken by reference, so the raised sheet replaces the floor in the list
    // itself. With a copy the list would keep the old floor and there would be no gap.
    for (VyrBody*& sheet : sheets) {
      VyrMathBox extent;
      sheet->GetBoundingBox(extent);
      if (extent.GetCenter().GetZ() < 0.1) sheet = Keep(MakeSheet(*factory_, {0, 0, kGap}, {10, 0, 0}, {0, 8, 0}));
    }
    return Join(sheets, 0.1);
  }
};

TEST_F(HealingGapsTest, EachEdgeTellsItsGap) {
  VyrBody* const body = MakeBoxWithRaisedLid();
  VyrShell* const shell = ShellOf(body);
  for (VyrEdge* const edge : CellsOf<VyrEdge>(body)) {
    VyrMathBox extent;
    edge->GetBoundingBox(extent);
    // Only the borders of the lid have their centre above 29. Upright edges have it near 15 and
    // floor edges at 0, and those must report no gap.
    const double expected = extent.GetCenter().GetZ() > 29 ? kGap : 0.0;
    // No expected result is -1, and isSmooth starts as the opposite of what is expected, so an
    // output that a call leaves untouched makes the test fail.
    double gap = -1, whole = -1, tangent = -1, normal = -1, start = -1, end = -1;
    bool isSmooth = true;
    VyrTopHealComputeEdgeGap(factory_, configuration_.get(), shell, body, edge, gap);
    VyrTopHealEvalEdgeConnection(factory_, configuration_.get(), shell, body, edge, true, whole, &tangent, &normal,
                                 &start, &end, &isSmooth);
    EXPECT_NEAR(gap, expected, 1e-6);
    EXPECT_FALSE(isSmooth);
    // The lid is a wall's height away along the wall, and along the normal of the lid.
    EXPECT_NEAR(tangent, expected, 1e-6);
    EXPECT_NEAR(normal, expected, 1e-6);
    // The whole gap joins both parts at a right angle: for a lid edge, the root of 0.01² + 0.01²,
    // about 0.0141.
    EXPECT_NEAR(whole, std::hypot(expected, expected), 1e-6);
  }
  double sum = 0, weighted = 0;
  GetGlobalGap(nullptr, factory_, configuration_.get(), shell, body, true, sum, weighted);
  // Four lid edges of about 0.0141 each give about 0.0566; the other edges add nothing.
  EXPECT_NEAR(sum, 4 * std::hypot(kGap, kGap), 1e-5);
  // Here each gap counts by the length of its edge. The lid measures 10 + 20 + 10 + 20 = 60
  // around, so about 0.849 is expected.
  EXPECT_NEAR(weighted, 60 * std::hypot(kGap, kGap), 1e-4);
}

// The four edges of the lid get new curves, and no gap is left.
TEST_F(HealingGapsTest, AHealedBodyTellsWhatWasClosed) {
  VyrBody* const body = MakeBoxWithRaisedLid();
  VyrTopData data(configuration_.get());
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, body, ShellOf(body)));
  healing->SetGlobalHealing(1);
  healing->Run();
  Keep(healing->GetResult());
  unsigned char isComplete = 0;
  VyrListPtrVyrEdge edges, images;
  VyrRawColldouble oldGaps, newGaps;
  // The four lists run in parallel and count from 1: entry i gives an edge of the result, its
  // counterpart in the input body, and the gap before and after.
  healing->GetRecomputedEdges(isComplete, edges, &images, &oldGaps, &newGaps);
  EXPECT_TRUE(isComplete);
  // Stops the test here if the list is too short, as the later checks would then say little.
  ASSERT_GE(edges.Size(), 4);
  int nbClosed = 0;
  for (int i = 1; i <= edges.Size(); ++i) {
    EXPECT_TRUE(edges[i]->IsIn(healing->GetResult()));
    EXPECT_TRUE(images[i]->IsIn(body));
    EXPECT_LT(newGaps[i], 1e-6);
    // More than four edges may be listed, so only those that had a gap of 0.01 before are counted.
    // This gap is 0.01, not the combined 0.0141 of the test above.
    nbClosed += std::abs(oldGaps[i] - kGap) < 1e-6;
  }
  EXPECT_EQ(nbClosed, 4);
  EXPECT_EQ(healing->GetNbResidualGapEdges(), 0);
}

// A smooth edge keeps its gap along the normal. The ceiling, far from it, stays the same cell.
TEST_F(HealingGapsTest, AStepInASmoothSheetIsToldWithTheFacesBesideIt) {
  VyrBody* const body = MakeBendWithRaisedFloor();
  VyrTopData data(configuration_.get());
  const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, body, ShellOf(body)));
  healing->SetGlobalHealing(1);
  healing->Run();
  VyrBody* const healed = Keep(healing->GetResult());
  VyrListPtrVyrEdge edges, edgesBefore;
  healing->GetResidualNormalGapEdges(edges, &edgesBefore);
  EXPECT_EQ(healing->GetNbResidualNormalGapEdges(), 1);
  // Compares whole lists, so the edge between floor and round part must be the only one, both in
  // the result and in the input.
  EXPECT_EQ(edges, VyrListPtrVyrEdge{CellAt<VyrEdge>(healed, {10, 4, 0})});
  EXPECT_EQ(edgesBefore, VyrListPtrVyrEdge{CellAt<VyrEdge>(body, {10, 4, 0})});

  unsigned char isComplete = 0;
  VyrListPtrVyrFace faces, facesBefore;
  healing->GetModifiedFaces(isComplete, faces, &facesBefore);
  EXPECT_TRUE(isComplete);
  EXPECT_FALSE(facesBefore.Locate(CellAt<VyrFace>(body, {10, 4, 15})));
  // Each face of the input is either still in the healed body or listed as modified, never both
  // and never neither. Locate gives 0 for a face that is not in the list.
  for (const VyrFace* const face : CellsOf<VyrFace>(body)) EXPECT_NE(face->IsIn(healed), facesBefore.Locate(face) != 0);
  for (const VyrFace* const face : faces) EXPECT_TRUE(face->IsIn(healed));
}

// Only with the debug switches, which count for a whole process.
TEST_F(HealingGapsTest, TheResultIsMeasuredOnDemand) {
  VyrBody* const bodies[] = {MakeBoxWithRaisedLid(), MakeBendWithRaisedFloor()};
  VyrTopData data(configuration_.get());
  // Heals one body and tells whether the number of gaps, the greatest gap and the overall verdict
  // all fit. With nbGaps = 1 the greatest must be 0.01 and CheckResult must be false.
  const auto measure = [&](VyrBody* body, int nbGaps) {
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    healing->SetSharpAndSmoothMode();
    healing->Run();
    VyrTopHealOpeImp& results = *healing->GetImplementation();
    const double greatest = nbGaps ? kGap : 0.0;
    return results.GetNbEdgeGaps() == nbGaps && std::abs(results.GetEdgeMaxGap() - greatest) < 1e-6 &&
           results.CheckResult() == (nbGaps == 0);
  };
  const auto measureAll = [&] {
    // Runs only in the child process of EXPECT_EXIT, so the other tests do not see these
    // variables. The bodies were built before the switches were set.
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("VyrTopHeal_PerfoMode", "No", 1);
    const bool isBoxClosed = measure(bodies[0], 0), isBendOpen = measure(bodies[1], 1);
    // The exit code names the culprit: 1 for the box, 2 for the bend, 0 if both are right. _Exit
    // ends the child at once, without running destructors.
    std::_Exit(isBoxClosed ? isBendOpen ? 0 : 2 : 1);
  };
  EXPECT_EXIT(measureAll(), testing::ExitedWithCode(0), "");
}

// Four edges of a box gape by 0.01, and their ends. A run for debugging says so, also of older models.
TEST_F(HealingGapsTest, ADebugRunTellsWhatWasClosed) {
  VyrBody* const body = MakeBoxWithRaisedLid();
  const auto run = [&] {
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("VyrTopHeal_CovEvalR", "Yes", 1);
    for (const short level : {VyrNewestKroLevel, short{7000}}) {
      // Changes the configuration that the fixture holds, which is harmless to other tests because
      // it happens in the child. It comes before the data and the operator are made from it.
      configuration_->SetLevel(level);
      VyrTopData data(configuration_.get());
      const std::unique_ptr<VyrTopHealOperator> healing(
          VyrCreateTopologicalHealing(factory_, &data, body, ShellOf(body)));
      healing->SetGlobalHealing(1);
      std::ostringstream out;
      // The report goes to the output stream during Run, so it must be redirected before that call
      // to be searched afterwards.
      VyrKroOutput::GetOut().ChangeOstream(&out);
      healing->Run();
      // The sums follow from the lid: 4 edges of 0.01 give 0.04, weighted by the length of 60 they
      // give 0.6, and 4 corners of 0.01 give 0.04. The texts are matched letter by letter, so a
      // change of wording or number format fails here.
      for (const char* const told :
           {"GlobalGap     = 0.04 en entree et 0 en sortie", "GlobalScarGap = 0.6 en entree et 0 en sortie",
            "Gap de vertex     = 0.04 en entree et 0 en sortie", "CheckResult : OK"}) {
        if (out.str().find(told) == std::string::npos) std::_Exit(1);
      }
    }
    std::_Exit(0);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

// The view of vanishing faces, a debug switch too, takes the place of the run.
TEST_F(HealingGapsTest, AViewOfVanishingFacesHasNoResult) {
  VyrBody* const body = MakeBoxWithRaisedLid();
  VyrTopData data(configuration_.get());
  const auto show = [&] {
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("VyrTopHeal_DbgVisuCRT", "Yes", 1);
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, body, ShellOf(body)));
    healing->SetGlobalHealing(1);
    healing->Run();
    // Asks the container whether a body exists instead of calling GetResult, since having none is
    // the expected outcome.
    std::_Exit(healing->GetImplementation()->GetContainer()->GetResultBodyIfAny() ? 1 : 0);
  };
  EXPECT_EXIT(show(), testing::ExitedWithCode(0), "");
}

TEST_F(HealingGapsTest, AFreeBorderHasNoGap) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 20, 0}));
  // 7 is neither a gap nor the -1 for "none", so it shows whether a function wrote its output. The
  // first one leaves it alone at a free border, the second writes -1 to both values.
  double gap = 7, tangent = 7;
  VyrTopHealComputeEdgeGap(factory_, configuration_.get(), ShellOf(sheet), sheet, CellsOf<VyrEdge>(sheet)[1], gap);
  EXPECT_EQ(gap, 7);
  VyrTopHealEvalEdgeConnection(factory_, configuration_.get(), ShellOf(sheet), sheet, CellsOf<VyrEdge>(sheet)[1], true,
                               gap, &tangent);
  EXPECT_EQ(gap, -1);
  EXPECT_EQ(tangent, -1);
}

TEST_F(HealingGapsTest, LimitsGrowByAFifthWhereAPlaceComesNear) {
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane()));
  // Still inside the limits, but close enough to the border to make them grow.
  const double near = 5 * factory_->GetResolution();
  struct Case {
    double u, v;
    double lowU, lowV, highU, highV;
  };
  // The limits span 0 to 10, so a fifth is 2: a place near u = 0 moves that side to -2, and v = 11
  // moves the upper side to 12. For u = 20 a fifth would reach only 12, so the limit must go as
  // far as 20. Sides that are not concerned stay.
  for (const Case& c : {Case{near, 5, -2, 0, 10, 10}, Case{5, 5, 0, 0, 10, 10}, Case{5, 10 - near, 0, 0, 10, 12},
                        Case{-1, 11, -2, 0, 10, 12}, Case{20, 5, 0, 0, 20, 10}}) {
    VyrSurLimits limits;
    limits.SetExtremities(0, 0, 10, 10, plane);
    bool isChanged = false;
    VyrTopHealExtendSurLimitsToParam(factory_, plane, limits, VyrSurParam(c.u, c.v, plane), isChanged);
    double lowU, lowV, highU, highV;
    limits.GetExtremities(lowU, lowV, highU, highV);
    EXPECT_NEAR(lowU, c.lowU, 1e-9);
    EXPECT_NEAR(lowV, c.lowV, 1e-9);
    EXPECT_NEAR(highU, c.highU, 1e-9);
    EXPECT_NEAR(highV, c.highV, 1e-9);
    // Only the place in the middle, (5, 5), leaves the limits unchanged.
    EXPECT_EQ(isChanged, c.u != 5 || c.v != 5);
  }
}

TEST_F(HealingGapsTest, PlacesOnBordersOfASurfaceHaveACode) {
  VyrSurface* const sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 5));
  double lowU, lowV, highU, highV;
  sphere->GetMaxLimits().GetExtremities(lowU, lowV, highU, highV);
  const double u = (lowU + highU) / 2, v = (lowV + highV) / 2;
  struct Case {
    double u, v;
    int code;
  };
  // At a pole the way along U has no length.
  for (const Case& c : {Case{u, v, 0}, Case{lowU, v, 1}, Case{highU, v, 2}, Case{u, lowV, 4 + 16},
                        Case{u, highV, 8 + 16}, Case{lowU, highV, 8 + 16}}) {
    int code = -1;
    // The code adds up 1 for low U, 2 for high U, 4 for low V, 8 for high V and 16 for a border
    // without length. At the corner of low U and high V only 8 + 16 = 24 is expected, without the
    // 1 for U. The return value is true exactly when the code is not 0.
    EXPECT_EQ(VyrTopHealLocateParamOnSurfaceBorders(VyrSurParam(c.u, c.v, sphere), sphere, 0.001, code, true),
              c.code != 0);
    EXPECT_EQ(code, c.code);
  }
}

// Where two round faces cross in a point, their curves change partners as soon as one of them moves, and an edge could
// lead from end to end by the other half. A long border of which one piece alone went over to new geometry left the
// other piece without its line. Two arcs that meet at both ends could get one place for both.
TEST_F(HealingGapsTest, RoundSolidsKeepTheirShape) {
  // Some rows are built on special positions. The two balls meet in a circle through (5, 0, 0) and
  // (0, 5, 0), each of which lies from one centre along x, the last direction of both axes. The
  // box ends at x = -20 + 24.9 = 4.9, so the cap of the ball of radius 5 is only 0.1 high, with a
  // rim of radius about 0.995.
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const struct {
    const char* name;
    VyrBody *first, *second;
    VyrHybSelectionMode mode;
    double slip, phase;
  } rows[] = {
      {"what two pins have in common", MakeCylinder(*factory_, VyrMathAxis::FromNormal({0, 0, -10}, z), 5, 20),
       MakeCylinder(*factory_, VyrMathAxis::FromNormal({-10, 0, 0}, x), 5, 20), POSITIVE_POSITIVE_SIDE, 0.0005, 0},
      {"a ball in a ring", MakeSphere(*factory_, VyrMathAxis::FromNormal({5, 0, 0}, z), 10),
       MakeTorus(*factory_, VyrMathAxis(), 10, 5), POSITIVE_POSITIVE_SIDE, 0.0005, 0},
      {"a tip on a pin", MakeCone(*factory_, VyrMathAxis::FromNormal({-5, 0, -5}, x), 5, 30),
       MakeCylinder(*factory_, VyrMathAxis::FromNormal({5, -5, 0}, y), 5, 20), NEGATIVE_NEGATIVE_SIDE, 0.0004, 2},
      {"what two balls have in common, from pole to pole", MakeSphere(*factory_, {{0, 0, 0}, z, -y, x}, 5),
       MakeSphere(*factory_, {{5, 5, 0}, y, z, x}, 5), POSITIVE_POSITIVE_SIDE, 0.002, 4},
      {"a flat cap of a ball", MakeSphere(*factory_, VyrMathAxis(), 5),
       MakeBox(*factory_, {-20, -20, -20}, 24.9, 40, 40), NEGATIVE_POSITIVE_SIDE, 0.04, 18}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrTopData data(configuration_.get());
    const std::unique_ptr<VyrHybTrim> trim(VyrCreateTopTrimShell(factory_, &data, Keep(MakeFreeShells(row.first)),
                                                                 Keep(MakeFreeShells(row.second)), row.mode,
                                                                 NO_EXTRAPOLATION));
    trim->Run();
    VyrBody* const solid = Keep(trim->GetResult());
    // The tolerance grows with the slip, from 0.004 for the tip on a pin to 0.4 for the cap, so
    // that shifted borders still find each other.
    VyrBody* const joined = Join(TakeApartAndSlip(solid, row.slip, 1, row.phase), 10 * row.slip);
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, joined));
    healing->SetGlobalHealing(1);
    healing->Run();
    VyrBody* const healed = Keep(healing->GetResult());
    // Measured against the solid before it was taken apart. An edge that took the wrong half of a
    // curve would change the area by far more than a thousandth.
    EXPECT_NEAR(MeasureArea(healed), MeasureArea(solid), 1e-3 * MeasureArea(solid));
    for (VyrFace* const face : CellsOf<VyrFace>(healed)) {
      // An edge shared by two faces is visited once from each, so its curve has to hold the
      // parameter curve on both sides.
      for (VyrEdge* const edge : CellsOf<VyrEdge>(face)) {
        EXPECT_TRUE(edge->GetCurve()->IsContaining(edge->GetPCurve(face, edge->GetSideInFace(face))));
      }
    }
  }
}

// A block that touches the side of another one with an edge, taken apart: their faces slip a little into each other, or
// away. Where closing the gaps would make them cross, the gaps stay and are told.
TEST_F(HealingGapsTest, SolidsThatTouchDoNotCross) {
  VyrTopData data(configuration_.get());
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, {-20, -10, -10}, 20, 20, 20)));
  // Turns the second box by 45 degrees about the y axis. Its edge from (0, -5, 0) to (0, 5, 0)
  // lies on that axis and stays in the block's side x = 0, while the rest swings to x > 0, so the
  // two touch only along this edge.
  const VyrMathTransformation turn(VyrPIBY4, VyrMathLine(VyrMathO, VyrMathDirection(0, 1, 0)));
  VyrBody* const other = Keep(MakeMoved(Keep(MakeFreeShells(MakeBox(*factory_, {0, -5, 0}, 10, 10, 10))), turn));
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, &data, block, other, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  trim->Run();
  VyrBody* const both = Keep(trim->GetResult());
  for (const double phase : {0.0, 1.0, 7.0}) {
    SCOPED_TRACE(phase);
    VyrBody* const joined = Join(TakeApartAndSlip(both, 0.01, 1, phase), 0.05);
    const std::unique_ptr<VyrTopHealOperator> healing(VyrCreateTopHealOperator(factory_, &data, joined));
    healing->SetGlobalHealing(1);
    healing->Run();
    VyrBody* const healed = Keep(healing->GetResult());
    EXPECT_EQ(FindFaults(healed), "");
    // Phase 0 must close completely, while phases 1 and 7 must report gaps left open. In all three
    // cases the healed body must have no faults.
    EXPECT_EQ(healing->GetNbResidualGapEdges() > 0, phase > 0);
  }
}

}  // namespace
