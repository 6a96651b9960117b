#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrError.h"
#include "VyrHybAssemble.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrPCurve.h"
#include "VyrPGMTopMakers.h"
#include "VyrReplay.h"
#include "VyrSphere.h"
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
  const VyrMathAxis axis({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  const auto cylinder = [&](double low, double high, double from, double to, double r) {
    return MakeSurfaceBody(*factory_, factory_->CreateCylinder(axis, r, from, to, low, high), 2);
  };
  const auto sheet = [&](VyrMathPoint c, VyrMathVector u, VyrMathVector v) { return MakeSheet(*factory_, c, u, v); };
  const std::vector<std::tuple<const char*, std::function<VyrListPtrVyrBody()>, double>> cases{
      {"cyl along axis", [&] { return VyrListPtrVyrBody{cylinder(0, 10, 0, 2, 5), cylinder(10.005, 20, 0, 2, 5)}; }, 0.01},
      {"cyl along axis, other radius", [&] { return VyrListPtrVyrBody{cylinder(0, 10, 0, 2, 5), cylinder(10, 20, 0, 2, 5.005)}; }, 0.01},
      {"cyl side by side", [&] { return VyrListPtrVyrBody{cylinder(0, 10, 0, 2, 5), cylinder(0, 10, 2.001, 4, 5)}; }, 0.01},
      {"cyl full", [&] { return VyrListPtrVyrBody{cylinder(0, 10, 0, 6.28318530717958, 5), cylinder(10.005, 20, 1, 7.28318530717958, 5)}; }, 0.01},
      {"short along long", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 20, 0}), sheet({10.005, 3, 0}, {10, 0, 0}, {0, 10, 0})}; }, 0.01},
      {"two short along long", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 20, 0}), sheet({10.005, 0, 0}, {10, 0, 0}, {0, 10, 0}), sheet({10.003, 10.002, 0}, {10, 0, 0}, {0, 10, 0})}; }, 0.01},
      {"partial", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 10, 0}), sheet({10.005, 3, 0}, {10, 0, 0}, {0, 10, 0})}; }, 0.01},
      {"displaced", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 10, 0}), sheet({10.005, 0.006, 0}, {10, 0, 0}, {0, 10, 0})}; }, 0.01},
      {"reverse", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 10, 0}), sheet({10.005, 10, 0}, {10, 0, 0}, {0, -10, 0})}; }, 0.01},
      {"skew", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 10, 0}), sheet({10.005, 0, 0}, {10, 3, 0}, {-0.002, 10, 0.003})}; }, 0.01},
      {"small", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {0.1, 0, 0}, {0, 0.1, 0}), sheet({0.105, 0, 0}, {0.1, 0, 0}, {0, 0.1, 0})}; }, 0.01},
      {"big", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {50000, 0, 0}, {0, 50000, 0}), sheet({50000.005, 0, 0}, {50000, 0, 0}, {0, 50000, 0})}; }, 0.01},
      {"coarse", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 10, 0}), sheet({10.5, 0, 0.3}, {10, 0, 0}, {0, 10, 0})}; }, 1.0},
      {"coarse wavy", [&] { return MakeWavySheets(*factory_, 2, 10, 0.5); }, 1.0},
      {"boxes", [&] { return VyrListPtrVyrBody{MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)), MakeFreeShells(MakeBox(*factory_, {10, 0, 0}, 10, 10, 10))}; }, 0.01},
      {"strip chain", [&] { return VyrListPtrVyrBody{MakeBend(*factory_), sheet({0, 8.004, 0}, {10, 0, 0}, {0, 10, 0})}; }, 0.01},
      {"bends", [&] { VyrBody* a = MakeBend(*factory_); VyrBody* b = MakeBend(*factory_); return VyrListPtrVyrBody{a, b}; }, 0.01},
      {"sphere halves", [&] { return VyrListPtrVyrBody{MakeSurfaceBody(*factory_, factory_->CreateSphere(axis, 5, 0, 3, 0, 1)), MakeSurfaceBody(*factory_, factory_->CreateSphere(axis, 5.004, 0, 3, -1, 0))}; }, 0.01},
      {"one", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 10, 0})}; }, 0.01},
      {"same", [&] { return VyrListPtrVyrBody{sheet({0, 0, 0}, {10, 0, 0}, {0, 10, 0}), sheet({0, 0, 0.001}, {10, 0, 0}, {0, 10, 0})}; }, 0.01},
  };
  for (const auto& [name, make, tolerance] : cases) {
    SCOPED_TRACE(name);
    try {
      const VyrListPtrVyrBody results = Homogenize(make(), tolerance);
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
      std::cout << name << ": shared " << shared << " domains " << (joined ? joined->GetNbDomains() : -1) << " free " << free << " " << error;
      for (const VyrBody* r : results) std::cout << " area " << MeasureArea(r);
      std::cout << "\n";
    } catch (const VyrError& e) {
      ADD_FAILURE() << e.what();
    }
  }
}

}  // namespace
