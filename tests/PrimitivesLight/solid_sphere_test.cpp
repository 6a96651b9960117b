/*
 * Checks the solid sphere: its cells and measures, its journal, its p-curves, its freezing and the
 * sizes it refuses. The sphere is made in three ways that differ in when it is built and how it
 * fails. One function runs the operator at once and throws on bad input, another leaves the run to
 * the caller, and the constructor gives a null result instead of throwing.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PrimitiveFactories.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrSolidSphere.h"

using SolidSphere = CellsTest;

TEST_F(SolidSphere, HoldsItsMatter) {
  const VyrMathPoint centre(1, -2, 3);
  VyrKroJournalList journal;
  data_.SetJournal(&journal);
  const std::unique_ptr<VyrSolidSphere> op(VyrCreateSolidSphere(factory_, &data_, centre, 7));
  VyrBody* const body = Keep(op->GetResult());
  EXPECT_EQ(FindFaults(body), "");
  int vertices, edges, faces, volumes;
  body->CountCells(vertices, edges, faces, volumes);
  // Vertices less edges plus faces is 4 - 6 + 4 = 2, as it has to be for a surface closed like a
  // ball.
  EXPECT_EQ(std::vector({vertices, edges, faces, volumes}), std::vector({4, 6, 4, 1}));
  EXPECT_NEAR(MeasureVolume(body), 4 * VyrPI * 343 / 3, 1e-2);
  EXPECT_NEAR(MeasureArea(body), 4 * VyrPI * 49, 1e-3);
  const VyrShell* const shell = ShellOf(body);
  EXPECT_TRUE(shell->IsClosed());
  for (int i = 1; i <= 4; ++i) {
    short orientation = 0;
    VyrCell* const face = shell->GetCell(i, &orientation);
    EXPECT_EQ(orientation, -1);
    VyrListPtrVyrKroJournal reports;
    // A face has exactly one report, whose number is its place in the shell, counted from 1.
    ASSERT_EQ(journal.SearchReportsAbout(face, reports), 1);
    EXPECT_EQ(reports[1]->GetItem()->GetAssociatedInfo()->GetNumber(), i);
  }
  for (const VyrVertex* vertex : VyrCellsOf<VyrVertex>(body)) {
    EXPECT_NEAR(vertex->GetMathPoint().DistanceTo(centre), 7, 1e-9);
  }

  // The operator was already run when it was made. Another run reports success and leaves the same
  // body.
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), body);
}

// The seam has a p-curve for each side of it; the meridian opposite has one for both faces, or one for each.
TEST_F(SolidSphere, FacesOnOneSurfaceShareTheirPCurves) {
  const auto countCurves = [](VyrBody* body) {
    std::vector<int> counts;
    for (const VyrEdge* edge : VyrCellsOf<VyrEdge>(body)) counts.push_back(edge->GetCurve()->GetNbCurves());
    // Sorted, so that the order of the edges plays no part in the comparison.
    std::sort(counts.begin(), counts.end());
    return counts;
  };
  VyrSolidSphere alone(factory_, VyrMathO, 5, nullptr);
  VyrSolidSphere configured(factory_, &data_, VyrMathO, 5);
  EXPECT_EQ(countCurves(Keep(alone.GetResult())), std::vector({2, 2, 2, 2, 2, 2}));
  // With data_ the two edges of the opposite meridian need one p-curve each, shared by both faces,
  // so 10 are left of the 12 above.
  EXPECT_EQ(countCurves(Keep(configured.GetResult())), std::vector({1, 1, 2, 2, 2, 2}));
  EXPECT_EQ(FindFaults(alone), "");
}

TEST_F(SolidSphere, StaysOpenForChangesWhereTheHostAsks) {
  for (const int mode : {0, 1}) {
    // This maker does not run the operator, so the freeze mode can still be set before the body is
    // built.
    const std::unique_ptr<VyrSolidSphere> op(VyrTopCreateSolidSphere(factory_, &data_, VyrMathO, 5));
    op->SetFreezeMode(mode);
    op->Run();
    EXPECT_EQ(Keep(op->GetResult())->IsFrozen(), mode == 1);
  }
}

TEST_F(SolidSphere, SenselessSizesAreRefused) {
  const double nan = std::nan(""), infinite = std::numeric_limits<double>::infinity();
  // Besides zero and negative radii, 1e-4 is positive but too small and 1e300 finite but too
  // large. One coordinate of the centre that is no number is enough for a refusal.
  const std::pair<VyrMathPoint, double> cases[] = {{{0, 0, 0}, 0},    {{0, 0, 0}, -5},       {{0, 0, 0}, 1e-4},
                                                   {{0, 0, 0}, nan},  {{0, 0, 0}, infinite}, {{0, nan, 0}, 5},
                                                   {{0, 0, 0}, 1e300}};
  for (const auto& [centre, radius] : cases) {
    try {
      delete VyrCreateSolidSphere(factory_, &data_, centre, radius);
      ADD_FAILURE() << radius;
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpInInvalidGeometry");
    }
    EXPECT_EQ(VyrSolidSphere(factory_, &data_, centre, radius).GetResult(), nullptr);
  }
}
