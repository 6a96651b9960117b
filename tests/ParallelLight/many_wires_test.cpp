/*
 * Offsets bodies of one or more wires on a shell by 3 and checks the length, the domains and the
 * journal of what comes out. Most tests go through Offset, which builds the law, the distance
 * tool, the journal and the corner tool, lets the test set options on the operator before Run, and
 * then checks the result. Tests that look at the journal after an error, or need the operator anew
 * for repeated runs, build this chain themselves. The corner tool is given the distance tool and
 * that one the law, so they are made in this order.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "PatchBody.h"
#include "StoppedRuns.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrHybBoundary.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrRemoveLocated.h"
#include "VyrTopParallelFreeze.h"

// Parallels on a sheet of 20 by 20, at the distance 3 to the left.
class SheetParallel : public CellsTest {
protected:
  // Each polyline becomes a domain of its own in one body. The points are taken as they are and
  // not laid on the sheet, so a test can also place a wire above it.
  VyrBody* MakeBodyOf(const std::vector<std::vector<VyrMathPoint>>& lines) {
    VyrBody* const body = Keep(factory_->CreateBody());
    for (const std::vector<VyrMathPoint>& points : lines)
      body->AddDomain(Keep(MakePolyline(*factory_, points))->GetDomain(1), 3);
    return body;
  }
  // Returns null when the run succeeds but leaves no line, and lets errors of the makers and of
  // Run pass to the caller. The function setUp is called between making the operator and running
  // it, the one moment for options. Without a shell the wires are offset on the sheet.
  template <class SetUp>
  VyrBody* Offset(VyrBody* wires, SetUp setUp, VyrBody* shell = nullptr) {
    const double places[2] = {0, 1}, values[2] = {3, 3};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    const std::unique_ptr<VyrExtrapolParallelTool> corners(
        CreateExtrapolParallelTool(factory_, &data, distance.get(), shell ? shell : sheet_, VyrExtrapolTangency));
    const std::unique_ptr<VyrTopParallelFreeze> op(CreateNONL1Parallel(corners.get(), wires));
    setUp(*op);
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = op->GetResult();
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    // An edge whose parallel was trimmed away may have no image. An image that is reported must
    // still exist and belong to the result, not to a piece used on the way.
    for (VyrEdge* const edge : CellsOf<VyrEdge>(wires)) {
      VyrListPtrVyrGeometry images;
      journal->FindLasts(edge, images, 4);
      for (VyrGeometry* const image : images)
        EXPECT_TRUE(!image->IsDeleted() && static_cast<VyrCell*>(image)->IsIn(result)) << "leads elsewhere";
    }
    for (VyrVertex* const vertex : CellsOf<VyrVertex>(result)) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(vertex, origins, 1);
      for (VyrGeometry* const origin : origins) {
        const auto* const cell = static_cast<VyrCell*>(origin);
        EXPECT_TRUE(cell->IsIn(wires) || cell->IsIn(shell ? shell : sheet_)) << "comes from elsewhere";
      }
    }
    return result;
  }

  VyrBody* const sheet_ = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
};

// Right on an edge of the shell: the parallel may begin on either face.
TEST_F(SheetParallel, OfACircleThatBeginsBetweenTwoFaces) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathO, {1, 0, 0}, {0, 1, 0});
  plane->SetLimits({VyrSurParam(0, 0, plane), VyrSurParam(30, 30, plane)});
  VyrBody* const shell = Keep(MakeSurfaceBody(*factory_, plane, 3, 3));
  // The shell has three faces each way, with edges at x = 10 and x = 20. At the angle acos(5 / 7)
  // a circle of radius 7 about x = 15 reaches x = 15 + 5 = 20, and at pi minus that angle x = 10.
  // Its left is the inside, so the parallel has the radius 4.
  const double toEdge = std::acos(5 / 7.);
  for (const double start : {toEdge, VyrPI - toEdge}) {
    VyrBody* const circle = Keep(MakeArcs(*factory_, VyrMathAxis({15, 15, 0}), 7, start, start + Vyr2PI, 1));
    VyrBody* const result = Offset(
        LayDown(circle, shell, 0.1), [](VyrTopParallelFreeze&) {}, shell);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), 8 * VyrPI, 1e-3);
  }
}

TEST_F(SheetParallel, OfSeveralWires) {
  VyrBody* const wires = MakeBodyOf({{{1, 1, 0}, {11, 1, 0}}, {{13, 3, 0}, {13, 13, 0}}});
  VyrBody* const cut = Offset(wires, [](VyrTopParallelFreeze&) {});
  ASSERT_TRUE(cut);
  // The parallels are y = 4 for x from 1 to 11 and x = 10 for y from 3 to 13. They cross at (10,
  // 4), and each loses the 1 that lies nearer than 3 to the other wire: 9 + 9 = 18. Without
  // trimming both keep their 10.
  EXPECT_NEAR(MeasureLength(cut), 18, 2e-3) << "what comes too near to the other wire goes";
  VyrBody* const whole = Offset(wires, [](VyrTopParallelFreeze& op) { op.SetNoTrim(1); });
  ASSERT_TRUE(whole);
  EXPECT_EQ(whole->GetNbDomains(), 2);
  EXPECT_NEAR(MeasureLength(whole), 20, 2e-3);
  EXPECT_TRUE(CellsOf<VyrEdge>(whole)[1]->IsFrozen());
  // Edges come out frozen unless this is called with 0. The trimming stays the same, hence 18
  // again.
  VyrBody* const open = Offset(wires, [](VyrTopParallelFreeze& op) { op.Freeze(0); });
  ASSERT_TRUE(open);
  EXPECT_NEAR(MeasureLength(open), 18, 2e-3);
  EXPECT_FALSE(CellsOf<VyrEdge>(open)[1]->IsFrozen());
}

// Two pieces meet at the corner of the second wire, and one of them becomes the end of the line.
TEST_F(SheetParallel, TellsNothingOfItsPieces) {
  VyrBody* const wires = MakeBodyOf({{{7, 3, 0}, {9, 6, 0}}, {{15, 6, 0}, {19, 7, 0}, {19, 8, 0}}});
  ASSERT_TRUE(Offset(wires, [](VyrTopParallelFreeze&) {}));
}

// Above the notch of the hole the lines of both borders leave the plate before they would meet.
TEST_F(SheetParallel, KeepsItsDistanceFromAllWires) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  PatchBody parts(*factory_);
  const auto makeLoop = [&](const std::vector<VyrMathPoint>& places) {
    std::vector<VyrSurParam> corners;
    for (const VyrMathPoint& place : places) plane->GetParam(place, corners.emplace_back());
    return parts.MakePolygon(plane, corners);
  };
  parts.AddFace(plane, {makeLoop({{-20, -10, 0}, {20, -10, 0}, {20, 10, 0}, {-20, 10, 0}}),
                        makeLoop({{-8, -6, 0}, {-8, 9, 0}, {0, 5, 0}, {8, 9, 0}, {8, -6, 0}})});
  VyrBody* const plate = Keep(parts.MakeShell());
  const std::unique_ptr<VyrHybBoundary> borders(
      VyrCreateTopBoundary(factory_, &data_, plate, nullptr, nullptr, NO_CONTINUITY));
  borders->Run();
  VyrBody* const lines = Offset(
      Keep(borders->GetResult()), [](VyrTopParallelFreeze&) {}, plate);
  ASSERT_TRUE(lines);
  EXPECT_EQ(lines->GetNbDomains(), 2);
  // Beside the hole the plate is 12 wide, so 6 remain between the lines x = 11 and x = 17, and 14
  // between y = -7 and y = 7. That makes one closed loop of 40 on either side. Above and below the
  // hole less than 6 is free, too little for two distances of 3.
  EXPECT_NEAR(MeasureLength(lines), 2 * (2 * 6 + 2 * 14), 2e-3) << "on both sides of the hole";
}

TEST_F(SheetParallel, OfSmallCirclesIsEmpty) {
  VyrBody* const circles = Keep(factory_->CreateBody());
  for (const double x : {5, 15})
    circles->AddDomain(Keep(MakeArcs(*factory_, {{x, 10, 0}, {1, 0, 0}, {0, 1, 0}}, 2, 0, Vyr2PI, 3))->GetDomain(1), 3);
  // The radius 2 is less than the distance 3, so nothing is left inside the circles. That counts
  // as a successful run without a result.
  EXPECT_EQ(Offset(circles, [](VyrTopParallelFreeze&) {}), nullptr);
}

TEST_F(SheetParallel, OfAPointIsRefused) {
  VyrBody* const point = Keep(MakePointBody(*factory_, {10, 10, 0}));
  EXPECT_THROW(Offset(point, [](VyrTopParallelFreeze&) {}), VyrTopOpInError);
}

TEST_F(SheetParallel, GoesOnToTheBorder) {
  VyrBody* const wire = MakeBodyOf({{{2, 5, 0}, {19, 5, 0}}});
  const struct {
    short mode, direction;
    double length;
  } cases[] = {{0, 0, 17}, {1, 2, 20}, {1, 1, 18}, {2, -1, 19}, {0, 2, 20}};
  // The parallel covers x from 2 to 19 on a sheet from 0 to 20, so the start lacks 2 and the end
  // 1. The lengths thus tell which ends went on: 18 for the end alone, 19 for the start alone, 20
  // for both. The last case shows that direction 2 does this in mode 0 too.
  for (const auto& one : cases) {
    SCOPED_TRACE(one.length);
    VyrBody* const result = Offset(wire, [&](VyrTopParallelFreeze& op) {
      op.SetExtrapolationMode(one.mode);
      op.SetExtrapolationDirection(one.direction);
    });
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), one.length, 2e-3);
  }
}

// The parallel falls into two lines beside the hole. The switch is read once for the process, so new ones run this.
TEST_F(SheetParallel, GoesOnInTwoLinesUnlessThatIsSwitchedOff) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // Runs in the child process and hands the number of lines back as its exit code. The variable is
  // set before the first offset there, since it is read only once. An error leaves the count at 0,
  // which is what the value "2" must lead to.
  const auto countLines = [this](const char* value) {
    setenv("ParallelExtrapol", value, 1);
    int count = 0;
    try {
      const VyrBody* const lines = Offset(
          MakeBodyOf({{{2, 7, 0}, {18, 7, 0}}}),
          [](VyrTopParallelFreeze& op) {
            op.SetExtrapolationMode(1);
            op.SetExtrapolationDirection(2);
          },
          Keep(MakeHoledSheet(*factory_, 20, 20, 2)));
      count = lines->GetNbDomains();
    } catch (const VyrTopOpInError&) {
    }
    std::_Exit(count);
  };
  EXPECT_EXIT(countLines("0"), testing::ExitedWithCode(2), "");
  EXPECT_EXIT(countLines("2"), testing::ExitedWithCode(0), "");
}

// Wherever the host stops them, by its answer or an error of its own, nothing of them is left.
TEST_F(SheetParallel, CanBeStoppedAtAnyStep) {
  VyrBody* const box = Keep(MakeFreeShells(Keep(MakeBox(*factory_, {0, 0, 0}, 30, 30, 30))));
  VyrBody* const wires = MakeBodyOf({{{10, 0, 5}, {10, 0, 30}, {10, 30, 30}}, {{20, 0, 5}, {20, 0, 30}}});
  const double places[2] = {0, 1}, values[2] = {3, 3};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  const std::unique_ptr<VyrExtrapolParallelTool> corners(
      CreateExtrapolParallelTool(factory_, &data_, distance.get(), box, VyrExtrapolTangency));
  // The lambda makes a new operator at each call, on the same corner tool, which therefore has to
  // outlive the runs. More than 10 is asked for so that the test cannot pass with hardly a stop.
  EXPECT_GT(RunWithStops(factory_,
                         [&] { return std::unique_ptr<VyrKroOperator>(CreateNONL1Parallel(corners.get(), wires)); }),
            10);
}

// The second wire lies above the sheet.
TEST_F(SheetParallel, TellsNothingWhenItFails) {
  // The first wire could be offset, but the second makes the whole run fail, and then nothing of
  // the first may stay in the journal. Offset is no help here, as its journal is gone once the
  // error leaves it.
  VyrBody* const wires = MakeBodyOf({{{1, 1, 0}, {11, 1, 0}}, {{1, 9, 5}, {11, 9, 5}}});
  const double places[2] = {0, 1}, values[2] = {3, 3};
  VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  const std::unique_ptr<VyrDistanceTool> distance(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, law));
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData data(level_, journal.get());
  const std::unique_ptr<VyrExtrapolParallelTool> corners(
      CreateExtrapolParallelTool(factory_, &data, distance.get(), sheet_, VyrExtrapolCorner));
  const std::unique_ptr<VyrTopParallel> op(CreateNONL1Parallel(corners.get(), wires));
  EXPECT_THROW(op->Run(), VyrTopOpInError);
  EXPECT_FALSE(journal->HasItems());
}

// Sharp tips would reach round the box. Of the errors of both wires only one is thrown, and shows its lines.
TEST_F(SheetParallel, LeavesOnlyWhatItsErrorShows) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, -40}, 40, 40, 40)));
  // The legs of a needle are 0.3 apart over a length of 20, an angle of 0.015. Parallels at the
  // distance 3 would meet about 3 / sin(0.0075) = 400 from the tip, ten times the side of the box.
  VyrBody* const needles =
      MakeBodyOf({{{10.3, 10, 0}, {10, 30, 0}, {10, 10, 0}}, {{30.3, 10, 0}, {30, 30, 0}, {30, 10, 0}}});
  try {
    Offset(
        needles, [](VyrTopParallelFreeze&) {}, box);
    ADD_FAILURE() << "no error";
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInParallelExtrapolation");
    VyrRemoveLocated(error);
  }
}
