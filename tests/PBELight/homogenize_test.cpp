#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrKroJournalList.h"
#include "VyrTopBoundaryHomogenize.h"
#include "WavySheets.h"

namespace {

class Homogenisations : public CellsTest {
protected:
  VyrListPtrVyrBody Homogenize(const VyrListPtrVyrBody& bodies, double tolerance) {
    for (VyrBody* const body : bodies) Keep(body);
    const std::unique_ptr<VyrTopBoundaryHomogenize> op(
        VyrTopBoundaryHomogenize::Create(factory_, &data_, nullptr, bodies, tolerance));
    EXPECT_EQ(op->Run(), 0);
    VyrListPtrVyrBody results;
    while (op->NextResult()) {
      results.Append(Keep(op->GetResult()));
      EXPECT_EQ(FindFaults(results[results.Size()]), "");
    }
    EXPECT_EQ(results.Size(), bodies.Size());
    return results;
  }
};

TEST_F(Homogenisations, GiveTwoBordersOneCurve) {
  const VyrListPtrVyrBody results =
      Homogenize({MakeSheet(*factory_, {10.005, 0, 0.002}, {10, 0, 0}, {0, 10, 0}),
                  MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})},
                 0.01);
  EXPECT_NEAR(MeasureArea(results[1]), 100, 1e-6);
  EXPECT_NEAR(MeasureArea(results[2]), 100.05, 1e-6);
  const VyrEdge* const master = CellAt<VyrEdge>(results[1], {10.005, 5, 0.002});
  const VyrEdge* const other = CellAt<VyrEdge>(results[2], {10.005, 5, 0.002});
  EXPECT_TRUE(other->GetCurve()->IsContaining(master->GetCurve()->GetCurve(1)));
}

}  // namespace
