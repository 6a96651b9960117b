/*
 * Checks the finder that reports where borders of different bodies run together. Find runs a
 * finder, takes over its records and turns them into rows of numbers that the tests compare as
 * plain values. The cases vary the gap, the position in space, a stopping progress bar, and a
 * support with extra bodies, where a finder reloaded from a record must give the same rows.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroOutput.h"
#include "VyrKroProgressBar.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrTopCoincidentEdgesFinder.h"

namespace {

class CoincidentEdgesFinders : public CellsTest {
protected:
  // For each finding the positions of the two bodies, the length of the common part and the gap there, and how the
  // faces go on in each other.
  using Findings = std::vector<std::array<double, 5>>;
  // The records belong to the caller, hence the unique_ptr around each one. Lengths and gaps are
  // rounded to six decimals because the rows are compared exactly, and in order.
  Findings Find(VyrTopCoincidentEdgesFinder& finder) {
    finder.Run();
    VyrListPtrVyrCEFCoincidentEdges records;
    finder.GetCoincidentEdges(records);
    EXPECT_EQ(finder.GetNumberOfResults(), records.Size());
    const auto round = [](double length) { return std::round(length * 1e6) / 1e6; };
    Findings findings;
    for (VyrCEFCoincidentEdges* const record : records) {
      const std::unique_ptr<VyrCEFCoincidentEdges> owned(record);
      findings.push_back({double(record->GetSide(1).index), double(record->GetSide(2).index),
                          round(MeasureLength(Keep(record->GetWireBody()))), round(record->GetEdgeCurve()->GetGap()),
                          double(record->GetRelativeOrientation())});
    }
    return findings;
  }
  VyrBody* MakeSquare(const VyrMathPoint& corner) { return Keep(MakeSheet(*factory_, corner, {10, 0, 0}, {0, 10, 0})); }
};

// The square at x = 20 starts at y = 4 and the parts end at y = 10, so they share a length of 6,
// with a gap of 0.002 inside the tolerance of 0.01. The upright sheet meets both parts along x =
// 10, which gives two rows of length 10. The border between the parts gives none, since both
// belong to body 2.
TEST_F(CoincidentEdgesFinders, TellWhereAndHowCloselyBordersRunTogether) {
  // A body of two parts that only touch, along x = 10.
  VyrBody* const parts = MakeSquare({0, 0, 0});
  parts->AddDomain(MakeSquare({10, 0, 0})->GetDomain(1), 3);
  VyrListPtrVyrBody bodies{MakeSquare({20, 4, 0.002}), parts,
                           Keep(MakeSheet(*factory_, {10, 0, 0}, {0, 10, 0}, {0, 0, 10})),  // stands on the parts
                           MakeSquare({-10, -10, 0})};                                      // touches in a corner alone
  const std::unique_ptr<VyrTopCoincidentEdgesFinder> finder(
      VyrTopCoincidentEdgesFinder::Create(factory_, &data_, &bodies));
  finder->SetTolerance(0.01);
  EXPECT_EQ(Find(*finder), (Findings{{1, 2, 6, 0.002, 2}, {2, 3, 10, 0, 3}, {2, 3, 10, 0, 3}}));
  EXPECT_EQ(finder->Run(), 0);
  EXPECT_EQ(finder->GetNumberOfResults(), 3) << "a second run changes nothing";

  VyrListPtrVyrBody none;
  EXPECT_THROW(VyrTopCoincidentEdgesFinder::Create(factory_, &data_, &none), VyrTopOpIntError);
}

// Rounding parts the borders, however they lie.
TEST_F(CoincidentEdgesFinders, TakeNoToleranceForTheResolution) {
  const VyrMathTransformation turn(0.7, VyrMathLine({3, 1, 2}, VyrMathVector(0.36, 0.48, 0.8)));
  VyrListPtrVyrBody squares{Keep(MakeMoved(MakeSquare({0, 0, 0}), turn)),
                            Keep(MakeMoved(MakeSquare({10, 4, 0}), turn))};
  const std::unique_ptr<VyrTopCoincidentEdgesFinder> finder(
      VyrTopCoincidentEdgesFinder::Create(factory_, &data_, &squares));
  finder->SetTolerance(0);
  EXPECT_EQ(Find(*finder).size(), 1u);
}

TEST_F(CoincidentEdgesFinders, LeaveNothingWhereverTheyAreStopped) {
  VyrListPtrVyrBody squares{MakeSquare({0, 0, 0}), MakeSquare({10, 0, 0})};
  for (const double end : {30, 90, 100}) {
    SCOPED_TRACE(end);
    const FactoryGuard guard(factory_);
    // The callback asks for a stop once the percentage reaches end; for 100 that is the final
    // report.
    VyrKroProgressBar bar([end](double percent) { return percent < end; });
    const std::unique_ptr<VyrTopCoincidentEdgesFinder> finder(
        VyrTopCoincidentEdgesFinder::Create(factory_, &data_, &squares));
    finder->SetParentProgressBar(&bar, 0, 100);
    EXPECT_THROW(finder->Run(), VyrKroInputError);
    // With the bar still attached, the second run would be stopped at the same percentage.
    finder->SetParentProgressBar(nullptr, 0, 100);
    EXPECT_EQ(finder->Run(), 0);
    EXPECT_EQ(finder->GetNumberOfResults(), 1) << "run again";
  }
}

// On a support only edges on one surface count, and what runs along an extra body does not.
TEST_F(CoincidentEdgesFinders, LeaveOutWhatRunsAlongExtraBodies) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  const auto makePly = [&](double x, double y) {
    PatchBody ply(*factory_);
    ply.AddFace(plane, {ply.MakePolygon(plane, {{x, y}, {x + 10, y}, {x + 10, y + 10}, {x, y + 10}})});
    return Keep(ply.MakeShell());
  };
  VyrBody* const support = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  // Plies 1 and 2 share x = 10 from y = 4 to 10, the one row expected. The extra ply ends at y = 4
  // and borders both of them, while the square touches ply 1 along x = 0 without being made on the
  // shared plane.
  VyrListPtrVyrBody plies{makePly(0, 0), makePly(10, 4), MakeSquare({-10, 0, 0})}, extra{makePly(10, -6)};
  const std::unique_ptr<VyrTopCoincidentEdgesFinder> finder(
      VyrTopCoincidentEdgesFinder::CreateWithReport(factory_, &data_, support, &plies, &extra, 0.01));
  Findings findings;
  const auto replayed = ReloadFromRecord<VyrTopCoincidentEdgesFinder>(factory_, [&] { findings = Find(*finder); });
  ASSERT_TRUE(replayed);
  EXPECT_EQ(findings, (Findings{{1, 2, 6, 0, 2}}));
  EXPECT_EQ(Find(*replayed), findings);
  EXPECT_TRUE(HasOutputOf(factory_, *finder, *replayed));
}

}  // namespace
