/*
 * Checks the operator that makes borders of neighbouring bodies run on one common curve where they
 * lie within a tolerance of each other. Homogenize runs it, steps through the results with
 * NextResult and checks soundness, journal and untouched inputs; CountShared then tells how often
 * the border of one result lies on a curve of another. Further tests cover joining the results,
 * older model levels, and recording and replay.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrError.h"
#include "VyrHybAssemble.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrPCircle.h"
#include "VyrPGMTopMakers.h"
#include "VyrPlane.h"
#include "VyrReplay.h"
#include "VyrSphere.h"
#include "VyrTopMultiResult.h"
#include "VyrTopSkin.h"
#include "WavySheets.h"

namespace {

class Homogenisations : public CellsTest {
protected:
  // Bodies must come out sound, the inputs stay as they were, and every border edge tell where it comes from.
  VyrListPtrVyrBody Homogenize(const VyrListPtrVyrBody& bodies, double tolerance) {
    const auto measure = [&] {
      std::vector<double> sizes;
      for (const VyrBody* const body : bodies) {
        sizes.push_back(MeasureArea(body));
        sizes.push_back(MeasureLength(body));
      }
      return sizes;
    };
    for (VyrBody* const body : bodies) Keep(body);
    const std::vector<double> before = measure();
    const std::unique_ptr<VyrTopMultiResult> op(
        VyrPGMCreateTopBoundaryHomogenize(factory_, &data_, nullptr, bodies, tolerance));
    op->SetWarningMode(VyrKroWarningOn);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_FALSE(op->GetWarning());
    const std::vector<double> after = measure();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 1e-6) << "an input has changed";
    std::ostringstream text;
    VyrKroOutput out(text);
    EXPECT_EQ(op->CheckOutput(out), 0) << text.str();
    VyrListPtrVyrBody results;
    while (op->NextResult()) {
      // One journal per result, so that an origin cannot come from another body's entries. Results
      // come in the order of the inputs, which is why result i is looked up in body i.
      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
      results.Append(Keep(op->GetResult(journal.get())));
      const int i = results.Size();
      SCOPED_TRACE("body " + std::to_string(i));
      EXPECT_EQ(FindFaults(results[i]), "");
      for (VyrEdge* const edge : CellsOf<VyrEdge>(results[i])) {
        VyrListPtrVyrGeometry origins;
        journal->FindFirsts(edge, origins);
        EXPECT_TRUE(origins.Size() > 0 && static_cast<VyrCell*>(origins[1])->IsIn(bodies[i]));
      }
    }
    EXPECT_EQ(results.Size(), bodies.Size());
    return results;
  }

  // How many border edges of other bodies run on a curve of this body's border.
  static int CountShared(const VyrBody* master, const VyrBody* other) {
    int count = 0;
    for (const VyrEdge* const edge : CellsOf<VyrEdge>(other)) {
      for (const VyrEdge* const with : CellsOf<VyrEdge>(master)) {
        // An edge curve can consist of several curves, so its members are tried one by one. A
        // matching pair adds 1: two edges on one circle facing two others count 4.
        for (int i = 1; i <= with->GetCurve()->GetNbCurves(); ++i) {
          count += edge->GetCurve()->IsContaining(with->GetCurve()->GetCurve(i));
        }
      }
    }
    return count;
  }
};

TEST_F(Homogenisations, GiveTwoBordersOneCurve) {
  const VyrListPtrVyrBody results = Homogenize({MakeSheet(*factory_, {10.005, 0, 0.002}, {10, 0, 0}, {0, 10, 0}),
                                                MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})},
                                               0.01);
  // The sheet given first keeps its border, and the second one grows from 10 to 10.005 in width,
  // which gives 10 * 10.005 = 100.05.
  EXPECT_NEAR(MeasureArea(results[1]), 100, 1e-6);
  EXPECT_NEAR(MeasureArea(results[2]), 100.05, 1e-6);
  EXPECT_EQ(CountShared(results[1], results[2]), 1);
}

TEST_F(Homogenisations, ReportToTheJournalOfTheDataWithoutAnother) {
  const VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                                 Keep(MakeSheet(*factory_, {10.005, 0, 0.002}, {10, 0, 0}, {0, 10, 0}))};
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  // The journal is set before the operator is made, and GetResult below is called without one of
  // its own.
  data_.SetJournal(journal.get());
  const std::unique_ptr<VyrTopMultiResult> op(
      VyrPGMCreateTopBoundaryHomogenize(factory_, &data_, nullptr, sheets, 0.01));
  op->Run();
  for (int i = 1; op->NextResult(); ++i) {
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(CellsOf<VyrFace>(Keep(op->GetResult()))[1], origins);
    EXPECT_EQ(origins, VyrListPtrVyrGeometry{CellsOf<VyrFace>(sheets[i])[1]});
  }
}

TEST_F(Homogenisations, LetThreeSheetsMeetOnOneCurve) {
  const VyrListPtrVyrBody results = Homogenize({MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                                                MakeSheet(*factory_, {0, 0, 0.004}, {-10, 0, 0}, {0, 10, 0}),
                                                MakeSheet(*factory_, {0.003, 0, 0.005}, {0, 0, 10}, {0, 10, 0})},
                                               0.01);
  EXPECT_EQ(CountShared(results[1], results[2]), 1);
  EXPECT_EQ(CountShared(results[1], results[3]), 1);
  EXPECT_NEAR(MeasureArea(results[2]), 100, 1e-6);
  // The lower edge of the upright sheet moves from z = 0.005 down to 0, so its height grows to
  // 10.005.
  EXPECT_NEAR(MeasureArea(results[3]), 100.05, 1e-6);
}

// What lay apart then joins without any tolerance.
TEST_F(Homogenisations, CloseTheGapsOfAPanel) {
  VyrListPtrVyrBody panel = Homogenize(MakeWavySheets(*factory_, 3, 10, 0.005), 0.01);
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory_, &data_, &panel));
  join->SetTolerance(factory_->GetResolution());
  join->Run();
  const VyrBody* const joined = Keep(join->GetResult());
  EXPECT_EQ(joined->GetNbDomains(), 1);
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(joined);
  // An edge that bounds a single cell is free. A gap left open would show as free edges on both
  // its sides and push the count above 12.
  const auto isFree = [&](const VyrEdge* edge) { return edge->GetNbBoundedCells(joined) == 1; };
  EXPECT_EQ(std::count_if(edges.begin(), edges.end(), isFree), 12);
}

// Borders of every kind and place: how often a border has the curve of another body's, and the areas that follow.
TEST_F(Homogenisations, KeepToWhatRunsTogetherFromEndToEnd) {
  const auto sheet = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
    return MakeSheet(*factory_, corner, u, v);
  };
  const auto tube = [&](double low, double high, double start, double radius) {
    // The tube spans 2 radians, so with radius 5 and length 10 its area is 5 * 2 * 10 = 100.
    const VyrMathAxis axis({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
    VyrSurface* const surface = factory_->CreateCylinder(axis, radius, start, start + 2, low, high);
    return MakeSurfaceBody(*factory_, surface, 2);
  };
  VyrPlane* const ground = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  const auto ply = [&](const std::vector<VyrSurParam>& corners) {
    // These faces share the plane ground, which lets two bodies lie on the very same surface.
    PatchBody body(*factory_);
    body.AddFace(ground, {body.MakePolygon(ground, corners)});
    return body.MakeShell();
  };
  const auto facet = [&](double x) {
    return factory_->CreatePolyBody({{x, 0, 0}, {x + 10, 0, 0}, {x + 10, 10, 0}, {x, 10, 0}}, {{0, 1, 2, 3}});
  };
  // A floor that goes on smoothly in a quarter of a cylinder.
  const auto bend = [&](double low, double high) {
    PatchBody body(*factory_);
    VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
    body.AddFace(floor, {body.MakePolygon(floor, {{0, low}, {10, low}, {10, high}, {0, high}})});
    const VyrMathAxis axis({10, high, 5}, {0, 0, -1}, {1, 0, 0}, {0, -1, 0});
    // The cylinder starts below its axis, where it meets the floor smoothly. At 2 radians and
    // radius 5 its arc is 10 long, so together with the floor bend(0, 5) has 50 + 50 = 100.
    body.AddPatches(factory_->CreateCylinder(axis, 5, 0, 2, 0, high - low), 1, 1);
    return body.MakeShell();
  };
  // Both halves of its border lie on one circle.
  const auto lid = [&] {
    VyrPCurve* circle = factory_->CreatePCircle(ground, {10, 10, ground}, 4, 0, Vyr2PI);
    const std::unique_ptr<VyrTopSkin> skin(VyrCreateTopSkin(factory_, &data_, ground, 1, &circle, nullptr, nullptr));
    skin->Run();
    return skin->GetResult();
  };
  const auto gore = [&](double start, double lift) {
    const VyrMathAxis axis({0, 0, lift}, {1, 0, 0}, {0, 1, 0});
    // One radian of a sphere of radius 5, from equator to pole, has an area of 5 * 5 = 25.
    return MakeSurfaceBody(*factory_, factory_->CreateSphere(axis, 5, start, start + 1, 0, VyrPIBY2));
  };
  // Makes a new sheet per row, because Homogenize takes the bodies into its keeping.
  const auto first = [&] { return sheet({0, 0, 0}, {10, 0, 0}, {0, 10, 0}); };
  // Where a border follows, the area shows how far it moved. A sheet from y = 3 to 8 lies along a
  // part of the first and becomes 5 * 10.005 = 50.025. One from 3 to 13 overlaps the first, but
  // neither border covers the other, so nothing moves. A tube starting at 7.001 beside one that
  // ends at 5 + 2 = 7 widens by 0.001 radian to 5 * 2.001 * 10 = 100.05.
  const struct {
    const char* name;
    VyrListPtrVyrBody bodies;
    double tolerance;
    // The lid gives 4 because both halves of its circle are matched with two edges of the hole.
    // Rows with 0 also expect the areas of the inputs unchanged.
    int shared;
    std::vector<double> areas;
  } rows[] = {
      {"the other way round", {first(), sheet({10.005, 10, 0}, {10, 0, 0}, {0, -10, 0})}, 0.01, 1, {100, 100.05}},
      {"corners beside each other",
       {first(), sheet({10.005, 0.006, 0}, {10, 0, 0}, {0, 10, 0})},
       0.01,
       1,
       {100, 100.05}},
      {"along a part of the other", {first(), sheet({10.005, 3, 0}, {10, 0, 0}, {0, 5, 0})}, 0.01, 1, {100, 50.025}},
      {"each beyond the other", {first(), sheet({10.005, 3, 0}, {10, 0, 0}, {0, 10, 0})}, 0.01, 0, {100, 100}},
      {"too far apart", {first(), sheet({10.02, 0, 0}, {10, 0, 0}, {0, 10, 0})}, 0.01, 0, {100, 100}},
      {"a coarse model", {first(), sheet({10.5, 0, 0.3}, {10, 0, 0}, {0, 10, 0})}, 1.0, 1, {100, 105}},
      {"on one surface",
       {ply({{0, 0}, {10, 0}, {10, 10}, {0, 10}}), ply({{10.005, 0}, {20, 0}, {20, 10}, {10.005, 10}})},
       0.01,
       1,
       {100, 100}},
      {"polyhedral bodies", {facet(0), facet(10.005)}, 0.01, 1, {100, 100.05}},
      {"round a bend", {bend(0, 5), bend(5.005, 10)}, 0.01, 2, {100, 100}},
      {"beside the floor of a bend", {bend(0, 5), sheet({0, 5.005, 0}, {10, 0, 0}, {0, 5, 0})}, 0.01, 1, {100, 50.05}},
      {"given before the bend", {sheet({0, 5.005, 0}, {10, 0, 0}, {0, 5, 0}), bend(0, 5)}, 0.01, 1, {50.05, 100}},
      {"a flat corner would be torn off",
       {sheet({10.005, 0, 0}, {10, 0, 0}, {0, 5, 0}), ply({{0, 0}, {10, 0}, {10, 5}, {9.9, 10}, {0, 10}})},
       0.01,
       0,
       {50, 99.75}},
      {"tubes end to end", {tube(0, 10, 5, 5), tube(10.005, 20, 5, 5)}, 0.01, 1, {100, 100}},
      {"a lid in its hole", {lid(), MakeHoledSheet(*factory_, 20, 20, 4.005)}, 0.01, 4, {16 * VyrPI, 400 - 16 * VyrPI}},
      {"patches that end at a pole", {gore(0, 0), gore(Vyr2PI - 1, 0.005)}, 0.01, 0, {25, 25}},
      {"tubes side by side", {tube(0, 10, 5, 5), tube(0, 10, 7.001, 5)}, 0.01, 1, {100, 100.05}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const VyrListPtrVyrBody results = Homogenize(row.bodies, row.tolerance);
    for (int i = 1; i <= results.Size(); ++i) EXPECT_NEAR(MeasureArea(results[i]), row.areas[i - 1], 1e-4);
    EXPECT_EQ(CountShared(results[1], results[results.Size()]), row.shared);
  }
}

TEST_F(Homogenisations, ReachLessFarInOlderModels) {
  const VyrListPtrVyrBody bodies{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                                 Keep(MakeSheet(*factory_, {10.02, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  // The gap of 0.02 is within the tolerance of 0.05. At the lower level the operator leaves it
  // open and warns. The old case comes second because the changed level stays set.
  for (const bool isOld : {false, true}) {
    if (isOld) level_->SetLevel(7999);
    const std::unique_ptr<VyrTopMultiResult> op(
        VyrPGMCreateTopBoundaryHomogenize(factory_, &data_, nullptr, bodies, 0.05));
    op->SetWarningMode(VyrKroWarningOn);
    op->Run();
    const std::unique_ptr<VyrError> warning(op->GetWarning());
    EXPECT_EQ(warning != nullptr, isOld);
    VyrListPtrVyrBody results;
    while (op->NextResult()) results.Append(Keep(op->GetResult()));
    EXPECT_EQ(CountShared(results[1], results[2]), isOld ? 0 : 1);
  }
}

TEST_F(Homogenisations, ReplayFromTheirRecord) {
  const VyrListPtrVyrBody bodies{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                                 Keep(MakeSheet(*factory_, {10.005, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  VyrBody* const extraBody = Keep(MakeSheet(*factory_, {0, 5, -5}, {20, 0, 0}, {0, 0, 10}));
  // VyrReplayOperator returns the base class, so the results are reached by a cast, and on a
  // reference a wrong type throws instead of giving null. The results must be fetched before the
  // output is written or validated.
  const auto take = [&](VyrKroOperator& op) {
    op.Run();
    auto& results = dynamic_cast<VyrTopMultiResult&>(op);
    while (results.NextResult()) Keep(results.GetResult());
  };
  VyrKroStream record, output;
  const std::unique_ptr<VyrTopMultiResult> op(
      VyrPGMCreateTopBoundaryHomogenize(factory_, &data_, extraBody, bodies, 0.01));
  VyrKroOperator::SetRecordStream(&record);
  take(*op);
  op->WriteOutput(output);
  VyrKroReplayContext context(factory_);
  record.Rewind(&context);
  const std::unique_ptr<VyrKroOperator> replayed(VyrReplayOperator(record));
  ASSERT_TRUE(replayed);
  // A value left over would mean that the replay has read less than the run had written.
  EXPECT_EQ(record.GetNbValuesLeft(), 0);
  std::ostringstream text;
  VyrKroOutput out(text);
  output.Rewind(&context);
  // The replay has no results yet, so validation must fail. That attempt may already have read
  // from the stream, hence the second Rewind before the real comparison.
  EXPECT_FALSE(replayed->ValidateOutput(output, out)) << "without results";
  take(*replayed);
  output.Rewind(&context);
  EXPECT_TRUE(replayed->ValidateOutput(output, out)) << text.str();

  // A replay may try another tolerance, or other operators on the same bodies.
  const struct {
    // given goes into the environment variable and shown must turn up in the dump. A null shown
    // means that no operator may come back, as for the negative tolerance and the word in place of
    // a number.
    const char *given, *shown;
  } trials[] = {{"Tol=0.25", "Tolerance: 0.25\n"},
                {"CEF_Run,Tol=0.25", "1 EOPBodies"},
                {"CEF_Run", "Current stream level: 1"},
                {"Disco,TBH", "_doBoundaryHomogenize: 1"},
                {"Tol=-1", nullptr},
                {"Tol=wide", nullptr}};
  for (const auto& [given, shown] : trials) {
    SCOPED_TRACE(given);
    // The variable is set for this single call and taken away before the assertion, which could
    // leave the test early.
    setenv("HijackLoadTBH", given, 1);
    record.Rewind(&context);
    const std::unique_ptr<VyrKroOperator> other(VyrReplayOperator(record));
    unsetenv("HijackLoadTBH");
    ASSERT_EQ(other != nullptr, shown != nullptr);
    if (!other) continue;
    // text still holds what former dumps and validations have written.
    text.str("");
    other->Dump(out);
    EXPECT_NE(text.str().find(shown), std::string::npos) << text.str();
  }
}

}  // namespace
