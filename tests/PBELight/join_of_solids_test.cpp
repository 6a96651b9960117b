#include <gtest/gtest.h>

#include <algorithm>

#include "BodyMeasures.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrHybTrim.h"
#include "VyrTopData.h"

namespace {

class JoinOfSolids : public JoinTest {};

// The faces of a solid, each a sheet of its own, give the solid back.
TEST_F(JoinOfSolids, FacesCloseToTheSolidTheyCameFrom) {
  const VyrMathAxis axis;
  const struct {
    const char* name;
    VyrBody* solid;
  } rows[] = {{"box", MakeBox(*factory_, {1, 2, 3}, 10, 20, 30)},
              {"cylinder", MakeCylinder(*factory_, axis, 10, 20)},
              {"cone", MakeCone(*factory_, axis, 10, 20)},
              {"sphere", MakeSphere(*factory_, axis, 10)},
              {"torus", MakeTorus(*factory_, axis, 20, 5)}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrListPtrVyrBody sheets = TakeApart(Keep(row.solid));
    std::reverse(sheets.begin(), sheets.end());
    VyrBody* const joined = Join(sheets, 0.001, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
    ASSERT_TRUE(joined);
    EXPECT_EQ(Count(joined), Count(row.solid));
    EXPECT_EQ(joined->GetDimension(), 3);
    EXPECT_NEAR(MeasureVolume(joined), MeasureVolume(row.solid), 1e-5 * MeasureVolume(row.solid));
  }
}

// Two pins of 0.1 mm that stand against each other share edges along which the resolution tells no sides.
TEST_F(JoinOfSolids, SmallOnesThatTouchThemselvesKeepTheirVolume) {
  const double size = 0.1;
  VyrBody* const pin =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({0, 0, 0}, {1, 0, 0}), size, size)));
  VyrBody* const other =
      Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis::FromNormal({size, size, 0}, {0, 1, 0}), size, size)));
  VyrTopData data;
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, &data, pin, other, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  trim->Run();
  VyrBody* const both = Keep(trim->GetResult());
  EXPECT_NEAR(MeasureVolume(both), 0.0063, 0.0003);
  EXPECT_NEAR(MeasureVolume(Join({both}, 0.001)), MeasureVolume(both), 1e-9);
}

// Older models went other ways to the same shape.
TEST_F(JoinOfSolids, OlderLevelsCloseThemToo) {
  for (const short level : {7999, 8005, 8060}) {
    SCOPED_TRACE(level);
    configuration_->SetLevel(level);
    VyrBody* const solid = Keep(MakeCylinder(*factory_, VyrMathAxis(), 10, 20));
    for (VyrListPtrVyrBody sheets : {TakeApart(solid), KeepAll(MakeGridOfSheets(*factory_, 3, 10, 0.005))}) {
      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
      VyrTopData data(configuration_.get(), journal.get());
      const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory_, &data, &sheets));
      journal_ = journal;
      join->SetTolerance(0.01);
      const VyrBody* const joined = RunJoin(*join, sheets);
      ASSERT_TRUE(joined);
      EXPECT_EQ(Count(joined), sheets.Size() == 9 ? (Counts{1, 9, 24, 16}) : Count(solid));
    }
  }
}

}  // namespace
