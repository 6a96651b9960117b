#include <gtest/gtest.h>

#include <algorithm>

#include "BodyMeasures.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrShell.h"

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

}  // namespace
