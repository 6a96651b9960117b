/*
 * Checks the operator that collects edges whose curve runs back over itself, both run directly and
 * reloaded from a record. Its result body holds the faulty edges themselves, and there is no
 * result when all curves are in order.
 */
#include "CellsTest.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrLine.h"
#include "VyrNurbsCurve.h"
#include "VyrPGMTopMakers.h"
#include "VyrTopOperator.h"

namespace {

class CurveCheckers : public CellsTest {};

TEST_F(CurveCheckers, GiveEdgesThatTurnBack) {
  VyrBody* const sound = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 5, 0}}));
  // The control points at x = 10, 30 and 15 take the second edge out to about x = 21.4 and back to
  // 15. That edge is handed in twice, through its wire and by itself, but must appear once in the
  // result.
  VyrBody* const wire = Keep(
      MakeWireBody(*factory_, {factory_->CreateLine({0, 0, 0}, VyrMathPoint(10, 0, 0)),
                               factory_->CreateNurbsCurve(2, {0, 1}, {3, 3}, {{10, 0, 0}, {30, 0, 0}, {15, 0, 0}})}));
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(wire);
  const std::unique_ptr<VyrTopOperator> op(VyrPGMCreateTopCurveChecker(factory_, &data_, {sound, wire, edges[2]}));
  const auto replayed = ReloadFromRecord<VyrTopOperator>(factory_, [&] { op->Run(); });
  ASSERT_TRUE(replayed);
  replayed->Run();
  for (VyrTopOperator* const one : {op.get(), replayed.get()}) {
    ASSERT_TRUE(one->GetResult());
    EXPECT_EQ(CellsOf<VyrEdge>(Keep(one->GetResult())), VyrListPtrVyrEdge{edges[2]});
  }

  // One curve of two lines may have a corner, but not lead back on itself.
  for (const auto& [end, isWrong] : {std::pair(VyrMathPoint(15, 0, 0), true), {VyrMathPoint(15, 10, 0), false}}) {
    // The corner lies at x = 30. Ending at (15, 0, 0) retraces the first line, while (15, 10, 0)
    // leaves it at an angle.
    VyrBody* const lines = Keep(
        MakeWireBody(*factory_, {factory_->CreateNurbsCurve(1, {0, 1, 2}, {2, 1, 2}, {{10, 0, 0}, {30, 0, 0}, end})}));
    const std::unique_ptr<VyrTopOperator> check(VyrPGMCreateTopCurveChecker(factory_, &data_, {lines}));
    check->Run();
    EXPECT_EQ(Keep(check->GetResult()) != nullptr, isWrong);
  }

  const std::unique_ptr<VyrTopOperator> other(VyrPGMCreateTopCurveChecker(factory_, &data_, {sound}));
  other->Run();
  EXPECT_FALSE(other->GetResult());
  EXPECT_FALSE(VyrPGMCreateTopCurveChecker(factory_, &data_, {nullptr}));
}

}  // namespace
