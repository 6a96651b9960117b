#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCreateTopAssemble.h"
#include "VyrError.h"
#include "VyrHybAssemble.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrPCurve.h"
#include "VyrPGMTopMakers.h"
#include "VyrReplay.h"
#include "VyrTopMultiResult.h"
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
    EXPECT_EQ(op->Run(), 0);
    const std::vector<double> after = measure();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 1e-6) << "an input has changed";
    std::ostringstream text;
    VyrKroOutput out(text);
    EXPECT_EQ(op->CheckOutput(out), 0) << text.str();
    VyrListPtrVyrBody results;
    while (op->NextResult()) {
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
        for (int i = 1; i <= with->GetCurve()->GetNbCurves(); ++i) {
          count += edge->GetCurve()->IsContaining(with->GetCurve()->GetCurve(i));
        }
      }
    }
    return count;
  }
};

TEST_F(Homogenisations, GiveTwoBordersOneCurve) {
  const VyrListPtrVyrBody results =
      Homogenize({MakeSheet(*factory_, {10.005, 0, 0.002}, {10, 0, 0}, {0, 10, 0}),
                  MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})},
                 0.01);
  EXPECT_NEAR(MeasureArea(results[1]), 100, 1e-6);
  EXPECT_NEAR(MeasureArea(results[2]), 100.05, 1e-6);
  EXPECT_EQ(CountShared(results[1], results[2]), 1);
}

TEST_F(Homogenisations, LetThreeSheetsMeetOnOneCurve) {
  const VyrListPtrVyrBody results =
      Homogenize({MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                  MakeSheet(*factory_, {0, 0, 0.004}, {-10, 0, 0}, {0, 10, 0}),
                  MakeSheet(*factory_, {0.003, 0, 0.005}, {0, 0, 10}, {0, 10, 0})},
                 0.01);
  EXPECT_EQ(CountShared(results[1], results[2]), 1);
  EXPECT_EQ(CountShared(results[1], results[3]), 1);
  EXPECT_NEAR(MeasureArea(results[2]), 100, 1e-6);
  EXPECT_NEAR(MeasureArea(results[3]), 100.05, 1e-6);
}

TEST_F(Homogenisations, FollowFreeForms) {
  const VyrListPtrVyrBody results = Homogenize(MakeWavySheets(*factory_, 2, 10, 0.005), 0.01);
  int shared = 0;
  for (int i = 1; i <= 4; ++i) {
    for (int j = 1; j <= 4; ++j) shared += i != j ? CountShared(results[i], results[j]) : 0;
  }
  EXPECT_EQ(shared, 8);
}

TEST_F(Homogenisations, Scratch) {
  for (const double gap : {0.0, 0.002, 0.005, 0.009}) {
    for (const int n : {2, 3}) {
      SCOPED_TRACE(std::to_string(gap) + " n " + std::to_string(n));
      const VyrListPtrVyrBody results = Homogenize(MakeWavySheets(*factory_, n, 10, gap), 0.01);
      int shared = 0;
      for (const VyrBody* a : results) {
        for (const VyrBody* b : results) shared += a != b ? CountShared(a, b) : 0;
      }
      VyrListPtrVyrBody again(results);
      const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory_, &data_, &again));
      join->SetTolerance(0.001);
      std::string error;
      try { join->Run(); } catch (const VyrError& e) { error = e.what(); }
      VyrBody* const joined = error.empty() ? Keep(join->GetResult()) : nullptr;
      int free = 0;
      if (joined) for (VyrEdge* e : CellsOf<VyrEdge>(joined)) free += e->GetNbBoundedCells(joined) == 1;
      std::cout << gap << " n " << n << " shared " << shared << " domains " << (joined ? joined->GetNbDomains() : -1) << " free " << free << " " << error << "\n";
    }
  }
}

}  // namespace
