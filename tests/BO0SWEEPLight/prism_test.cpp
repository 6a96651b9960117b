#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrPrismBasic.h"

namespace {

class Prism : public CellsTest {
protected:
  VyrBody* Sweep(VyrBody* profile, const VyrMathDirection& direction, double start, double end, int mode = 0) {
    VyrPrismBasic prism(factory_, &data_, Keep(profile), direction, start, end);
    prism.SetSurfacicResult(mode);
    EXPECT_EQ(prism.Run(), 0);
    return Keep(prism.GetResult());
  }
};

}  // namespace

TEST_F(Prism, MeasuresAreThoseOfTheClosedForms) {
  const VyrMathDirection up(0, 0, 1), slanted(0, 3, 4);
  const VyrMathAxis axis;
  struct {
    const char* what;
    VyrBody* profile;
    VyrMathDirection way;
    std::vector<int> cells;
    double area, volume;
  } const cases[] = {
      {"open wire", MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}), up, {6, 7, 2}, 7 * 10, 0},
      {"closed wire", MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}, true), up, {6, 9, 3}, 12 * 10, 0},
      {"circle", MakeArcs(*factory_, axis, 2, 0, Vyr2PI), up, {4, 6, 2}, 4 * VyrPI * 10, 0},
      {"sheet", MakeSheet(*factory_, {0, 0, 0}, {3, 0, 0}, {0, 4, 0}), up, {8, 12, 6}, 14 * 10 + 24, 120},
      {"sheet seen from below", MakeSheet(*factory_, {0, 0, 0}, {0, 4, 0}, {3, 0, 0}), up, {8, 12, 6}, 164, 120},
      {"slanted", MakeSheet(*factory_, {0, 0, 0}, {3, 0, 0}, {0, 4, 0}), slanted, {8, 12, 6}, 24 + 60 + 64, 96},
      {"sheet with a hole",
       MakeHoledSheet(*factory_, 6, 5, 2),
       up,
       {12, 18, 8},
       22 * 10 + 4 * VyrPI * 10 + 2 * (30 - 4 * VyrPI),
       10 * (30 - 4 * VyrPI)},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    VyrBody* const body = Sweep(it.profile, it.way, -4, 6);
    EXPECT_EQ(FindFaults(body), "");
    EXPECT_EQ((std::vector{body->GetNbCells(0), body->GetNbCells(1), body->GetNbCells(2)}), it.cells);
    EXPECT_NEAR(MeasureArea(body), it.area, 1e-6 * it.area);
    if (it.volume > 0) {
      EXPECT_NEAR(MeasureVolume(body), it.volume, 1e-6 * it.volume);
    }
    VyrMathBox box;
    ASSERT_TRUE(body->GetBoundingBox(box));
    EXPECT_NEAR(box.GetCenter().GetZ(), it.way.GetZ(), 1e-2);
  }
}
