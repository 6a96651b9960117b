/*
 * Refines a pair of starting points on two bodies to the place where the distance from one surface
 * to the other is greatest nearby. Each row either converges to a known distance with supporting
 * cells, or is refused with a warning, and the two outcomes exclude each other.
 */
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"
#include "VyrMathAxis.h"
#include "VyrNewtonConvergeDistanceSurSur.h"

namespace {

using GreatestDeviation = CellsTest;

}  // namespace

TEST_F(GreatestDeviation, IsReachedFromNearbyAcrossBorders) {
  VyrBody* const outer = Keep(MakeSphere(*factory_, VyrMathAxis(VyrMathPoint(0, 0, 0)), 30));
  VyrBody* const inner = Keep(MakeSphere(*factory_, VyrMathAxis(VyrMathPoint(3, 4, 0)), 10));
  VyrBody* const floor = Keep(MakeSheet(*factory_, {0, 0, 0}, VyrMathVector(20, 0, 0), VyrMathVector(0, 20, 0)));
  VyrBody* const roof = Keep(MakeSheet(*factory_, {10, 10, 7}, VyrMathVector(20, 0, 0), VyrMathVector(0, 20, 0)));
  // The centres of the spheres are 5 apart, so the greatest distance is 30 + 5 - 10 = 25, from
  // (-18, -24, 0) to (-3, -4, 0). The least is 15, from (18, 24, 0) to (9, 12, 0), and starts on
  // that side must be refused. The planes are 7 apart wherever they face each other, and the start
  // (1, 1, 1) lies where they do not.
  const struct {
    const char* name;
    VyrBody *first, *second;
    VyrMathPoint starts[2];
    double distance;
    const char* warning;
  } rows[] = {
      {"spheres", outer, inner, {{-20, -22, 1}, {-3, -4, 2}}, 25, nullptr},
      {"spheres, beyond the top and back", outer, inner, {{-15, -24, 12}, {0, 0, 0}}, 25, nullptr},
      {"spheres across their seams", outer, inner, {{-17, -24.5, -1}, {-3, -4, 2}}, 25, nullptr},
      {"planes", floor, roof, {{15, 15, 1}, {12, 12, 8}}, 7, nullptr},
      {"planes that are not opposite there", floor, roof, {{1, 1, 1}, {12, 12, 8}}, 7, nullptr},
      {"from the side where it is least",
       outer,
       inner,
       {{20, 21, 1}, {9, 12, 0}},
       -1,
       "TopOpInDistanceMaxWarning_ERR_5021"},
      {"from close beside the least",
       outer,
       inner,
       {{18.2, 23.85, 0.1}, {9, 12, 0}},
       -1,
       "TopOpInDistanceMaxWarning_ERR_5021"},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrNewtonConvergeDistanceSurSur refining(row.first, row.second, row.starts[0], row.starts[1], factory_, &data_);
    // Warnings are asked for before the run that may raise one.
    refining.SetWarningMode(VyrKroWarningOn);
    const int answer = refining.Run();
    // The caller owns the warning, hence the unique_ptr.
    const std::unique_ptr<VyrTopOpInError> warning(refining.GetWarning());
    EXPECT_EQ(answer == 0, row.warning == nullptr);
    EXPECT_EQ(warning != nullptr, row.warning != nullptr);
    if (row.warning) {
      VyrListPtr<VyrKroDiagnosis> diagnoses;
      warning->GetDiagnosisList(diagnoses, 1);
      ASSERT_EQ(diagnoses.Size(), 1);
      EXPECT_STREQ(diagnoses[1]->GetMsgId(), row.warning);
      // A refused row has no distance or cells to compare, so its -1 is never read.
      continue;
    }
    EXPECT_NEAR(refining.GetDistance(), row.distance, 1e-7);
    VyrCell *first = nullptr, *second = nullptr;
    refining.GetSupportCells(first, second);
    EXPECT_EQ(row.first->Owns(first), 1);
    EXPECT_EQ(row.second->Owns(second), 1);
  }
}
