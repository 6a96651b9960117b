/*
 * Borders of small sheets are imprinted on a ground body, and the areas of the faces that result
 * are compared with sums done by hand. An operator is created with the ground, the shells, a
 * tolerance and a row of flags, then run, and only then asked for its result. Some tests also
 * record the run in a stream and build an operator from it again, where an environment variable
 * can change the tolerance or even the kind of operator. Others cover borders that overhang, miss
 * the ground, nearly touch or meet a body that branches.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrHybAssemble.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrReplay.h"
#include "VyrTopCoincidentEdgesFinder.h"
#include "VyrTopMultiDisconnect.h"

namespace {

class MultiDisconnections : public HybridTest {
protected:
  VyrBody* MakeSquare(const VyrMathPoint& corner, double side) {
    return Keep(MakeSheet(*factory_, corner, {side, 0, 0}, {0, side, 0}));
  }
  // Sorting makes the answer independent of the order of faces in the body, and rounding to six
  // decimals allows comparison by equality: a measured 8.9999999998 becomes 9.
  std::vector<double> GetAreas(const VyrBody* body) {
    std::vector<double> areas;
    for (const VyrFace* const face : CellsOf<VyrFace>(body)) areas.push_back(std::round(MeasureArea(face) * 1e6) / 1e6);
    std::sort(areas.begin(), areas.end());
    return areas;
  }
};

}  // namespace

TEST_F(MultiDisconnections, TellNothingOfTheirSteps) {
  const VyrListPtrVyrBody inputs{MakeSquare(VyrMathO, 10), MakeSquare({2, 2, 0}, 3), MakeSquare({6, 6, 0}, 2)};
  for (const short prepares : {0, 1}) {
    // Lists count from one: inputs[1] is the ground, and the other two are the shells to imprint.
    const std::unique_ptr<VyrTopMultiDisconnect> op(VyrTopMultiDisconnect::Create(
        factory_, NewData(), inputs[1], {inputs[2], inputs[3]}, 0.001, prepares, prepares, prepares, 0));
    EXPECT_TRUE(Run(*op, inputs));
  }
}

TEST_F(MultiDisconnections, ImprintOneBorderAfterAnother) {
  VyrBody* const ground = MakeSquare(VyrMathO, 10);
  const VyrListPtrVyrBody shells{MakeSquare({2, 2, 0}, 3), MakeSquare({6, 6, 0}, 2)};
  // The squares give 2 * 2 = 4 and 3 * 3 = 9, and 100 - 13 = 87 is left of the ground.
  const std::vector<double> expected{4, 9, 87};
  for (const short prepares : {0, 1}) {
    SCOPED_TRACE(prepares);
    // Each pass gets a journal of its own, so that what is found below stems from this run alone.
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    data_.SetJournal(journal.get());
    const std::unique_ptr<VyrTopMultiDisconnect> op(
        VyrTopMultiDisconnect::Create(factory_, &data_, ground, shells, 0.001, 0, prepares, prepares, prepares));
    VyrKroStream record;
    // The stream is set on the operator class and not on op. It must be there before Run for the
    // run to be recorded.
    VyrKroOperator::SetRecordStream(&record);
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(GetAreas(result), expected);
    for (VyrFace* const face : CellsOf<VyrFace>(result)) {
      VyrListPtrVyrGeometry origins;
      // Followed back, each face of the result must lead to the one face of the ground. The shells
      // lend their borders only, and none of their faces may appear as an origin.
      journal->FindFirsts(face, origins, 1);
      EXPECT_EQ(origins, VyrListPtrVyrGeometry{CellsOf<VyrFace>(ground)[1]});
    }

    VyrKroReplayContext context(factory_);
    record.Rewind(&context);
    const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
    auto* const replayed = dynamic_cast<VyrTopMultiDisconnect*>(loaded.get());
    ASSERT_TRUE(replayed);
    // Loading rebuilds the operator but not its result, so it is run like the first one and must
    // give the same areas.
    replayed->Run();
    EXPECT_EQ(GetAreas(Keep(replayed->GetResult())), expected);

    // A replay may try another tolerance.
    setenv("HijackLoadBVF", "Tol=0.25", 1);
    // The first load has read the stream, so it has to go back to the start before the second.
    record.Rewind(&context);
    const std::unique_ptr<VyrKroOperator> other(VyrReplayOperator(record));
    // The variable has done its work once the operator is loaded. It is removed before the
    // assertion, since a failure there leaves the test at once and would let the setting reach
    // later tests.
    unsetenv("HijackLoadBVF");
    ASSERT_TRUE(other);
    std::ostringstream text;
    VyrKroOutput out(text);
    other->Dump(out);
    // The dump must show the tolerance from the variable in place of the recorded 0.001. The
    // operator need not run for that.
    EXPECT_NE(text.str().find("Tolerance= 0.25"), std::string::npos);
  }
}

TEST_F(MultiDisconnections, MayBeReplayedAsASearchForCommonEdges) {
  VyrBody* const ground = MakeSquare(VyrMathO, 20);
  VyrListPtrVyrBody shells;
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0})));
  // Four squares of side 3 stand in a row on one plane, each sharing a border with the next, at x
  // = 5, 8 and 11.
  for (const double x : {2, 5, 8, 11}) {
    PatchBody patch(*factory_);
    patch.AddFace(plane, {patch.MakePolygon(plane, {{x, 2}, {x + 3, 2}, {x + 3, 5}, {x, 5}})});
    shells.Append(Keep(patch.MakeShell()));
  }
  // The counts must go down, because the loop below only takes shells off the end of the list.
  // Four squares have three common borders, two have one.
  for (const int count : {4, 2}) {
    SCOPED_TRACE(count);
    while (shells.Size() > count) shells.RemovePosition(shells.Size());
    const std::unique_ptr<VyrTopMultiDisconnect> op(
        VyrTopMultiDisconnect::Create(factory_, &data_, ground, shells, 0.001, 0, 0, 0, 0));
    VyrKroStream record;
    VyrKroOperator::SetRecordStream(&record);
    op->Run();
    Keep(op->GetResult());
    VyrKroReplayContext context(factory_);
    record.Rewind(&context);
    // With this value the record of a disconnection is loaded as an operator of another class,
    // which the cast below confirms.
    setenv("HijackLoadBVF", "CEF", 1);
    const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
    unsetenv("HijackLoadBVF");
    auto* const finder = dynamic_cast<VyrTopCoincidentEdgesFinder*>(loaded.get());
    ASSERT_TRUE(finder);
    EXPECT_EQ(finder->Run(), 0);
    // There is one result for either count, not one for each common border.
    EXPECT_EQ(finder->GetNumberOfResults(), 1);
    // BeginningResult goes before the first result, and NextResult has to step onto one before
    // GetResult may fetch it.
    for (finder->BeginningResult(); finder->NextResult();) Keep(finder->GetResult());
  }
}

// The warning of an opened border leaves nothing behind.
TEST_F(MultiDisconnections, ImprintWhatReachesOverTheEnd) {
  VyrBody* const ground = MakeSquare(VyrMathO, 10);
  const std::unique_ptr<VyrTopMultiDisconnect> op(
      VyrTopMultiDisconnect::Create(factory_, &data_, ground, {MakeSquare({8, 2, 0}, 4)}, 0.001, 0, 0, 0, 0));
  EXPECT_EQ(op->Run(), 0);
  // The square spans x = 8 to 12 and y = 2 to 6. Only 2 * 4 = 8 of its 16 lie on the ground, which
  // keeps 92.
  EXPECT_EQ(GetAreas(Keep(op->GetResult())), (std::vector<double>{8, 92}));
}

// The warning of a strip that reaches over both ends of the ground leaves nothing behind, either.
TEST_F(MultiDisconnections, EndWithTheFirstFailure) {
  VyrBody* const ground = MakeSquare(VyrMathO, 10);
  VyrBody* const strip = Keep(MakeSheet(*factory_, {-1, 2, 0}, {12, 0, 0}, {0, 3, 0}));
  for (VyrBody* const first : {MakeSquare({2, 2, 0}, 3), strip}) {
    // The second square floats 5 above the ground, far beyond the tolerance of 0.001, so its
    // border has nothing to be imprinted on. The run must end in an exception whether the shell
    // before it lies inside the ground or reaches over it.
    const std::unique_ptr<VyrTopMultiDisconnect> op(
        VyrTopMultiDisconnect::Create(factory_, &data_, ground, {first, MakeSquare({6, 6, 5}, 2)}, 0.001, 0, 0, 0, 0));
    EXPECT_THROW(op->Run(), VyrError);
  }
}

TEST_F(MultiDisconnections, ImprintNeighboursWithoutTheirGap) {
  VyrBody* const ground = MakeSquare(VyrMathO, 10);
  // The first square ends at x = 5 and the second begins at 5.005, a gap within the tolerance of
  // 0.01.
  const VyrListPtrVyrBody shells{MakeSquare({2, 2, 0}, 3), MakeSquare({5.005, 2, 0}, 3)};
  for (const short homogenizes : {0, 1}) {
    SCOPED_TRACE(homogenizes);
    const std::unique_ptr<VyrTopMultiDisconnect> op(
        VyrTopMultiDisconnect::Create(factory_, &data_, ground, shells, 0.01, homogenizes, 0, 0, 0));
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const result = Keep(op->GetResult());
    ASSERT_TRUE(result);
    EXPECT_EQ(FindFaults(result), "");
    // The gap is 0.005 wide and 3 long, hence 0.015. Without homogenizing it stays with the
    // ground, which gives 9, 9 and 82; with it the areas are 9, 9.015 and 81.985.
    const double gap = homogenizes ? 0.015 : 0;  // the second square takes it in
    EXPECT_EQ(GetAreas(result), (std::vector<double>{9, 9 + gap, 82 - gap}));
  }
}

// A warning shows the edge where three sheets meet. What it shows goes with it, the result stays.
TEST_F(MultiDisconnections, ImprintOnSheetsThatBranch) {
  // The three sheets share the edge from the origin along y: one goes to positive x, one to
  // negative x, one upwards. Only the first lies under the square, so it is cut into 9 and 91
  // while the others keep their 100.
  VyrListPtrVyrBody sheets{MakeSquare(VyrMathO, 10), Keep(MakeSheet(*factory_, VyrMathO, {-10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, VyrMathO, {0, 0, 10}, {0, 10, 0}))};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
  join->Run();
  const std::unique_ptr<VyrTopMultiDisconnect> op(VyrTopMultiDisconnect::Create(
      factory_, &data_, Keep(join->GetResult()), {MakeSquare({2, 2, 0}, 3)}, 0.001, 0, 0, 0, 0));
  EXPECT_EQ(op->Run(), 0);
  VyrBody* const result = op->GetResult();
  ASSERT_TRUE(result);
  EXPECT_EQ(GetAreas(Keep(result)), (std::vector<double>{9, 91, 100, 100}));
}

// Two parts of a round wall become one, so that its lid gets one edge in place of two: not in the input.
TEST_F(MultiDisconnections, LeaveTheBodyThatTheySimplifyAsItWas) {
  PatchBody parts(*factory_);
  parts.AddPatches(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, -10, 0), 3, 1);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  PatchBody::Loop rim;
  for (int i = 0; i < 3; ++i) {
    // Three arcs of a third of a turn each, which match the three patches of the wall. The last
    // ends at a full turn, where the first begins.
    rim.push_back({factory_->CreatePCircle(plane, {0, 0, plane}, 5, Vyr2PI * i / 3, Vyr2PI * (i + 1) / 3)});
  }
  parts.AddFace(plane, {rim});
  VyrBody* const pot = Keep(parts.MakeShell());
  const std::unique_ptr<VyrTopMultiDisconnect> op(
      VyrTopMultiDisconnect::Create(factory_, &data_, pot, {MakeSquare({1, 1, 0}, 2)}, 0.001, 0, 0, 1, 0));
  op->Run();
  // The wall has two faces left of its three, and the lid is cut in two by the square.
  EXPECT_EQ(Keep(op->GetResult())->GetNbCells(2), 2 + 2);
  // Three edges up the wall, three at the bottom and three round the rim, as before the run.
  EXPECT_EQ(pot->GetNbCells(1), 9);
  EXPECT_EQ(FindFaults(pot), "");
}
