#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrRevolBasic.h"

namespace {

constexpr double kQuarter = VyrPIBY2, kHalf = VyrPI, kFull = Vyr2PI;

class Revolution : public CellsTest {
protected:
  VyrBody* Turn(VyrBody* profile, double start, double end, int mode = 0) {
    VyrRevolBasic revolution(factory_, &data_, Keep(profile), axis_, start, end, 0);
    revolution.SetSurfacicResult(mode);
    EXPECT_EQ(revolution.Run(), 0);
    return Keep(revolution.GetResult());
  }

  VyrMathAxis axis_;
};

}  // namespace

// The profiles lie in the half-plane of x and z. Pappus: the way of the centroid times the length or area.
TEST_F(Revolution, MeasuresAreThoseOfPappus) {
  const VyrMathAxis across({10, 0, 0}, VyrMathVector(1, 0, 0), VyrMathVector(0, 0, 1), VyrMathVector(0, -1, 0));
  const VyrMathAxis around({0, 0, 0}, VyrMathVector(0, 0, -1), VyrMathVector(1, 0, 0), VyrMathVector(0, -1, 0));
  struct {
    const char* what;
    VyrBody* profile;
    double turn;
    std::vector<int> cells;
    double area, volume;
  } const cases[] = {
      {"open wire",
       MakePolyline(*factory_, {{4, 0, 0}, {4, 0, 3}, {8, 0, 6}}),
       kQuarter,
       {6, 7, 2},
       kQuarter * (12 + 30),
       0},
      {"open wire, full",
       MakePolyline(*factory_, {{4, 0, 0}, {4, 0, 3}, {8, 0, 6}}),
       kFull,
       {6, 10, 4},
       kFull * (12 + 30),
       0},
      {"ring", MakePolyline(*factory_, {{4, 0, 0}, {8, 0, 0}}), kFull, {4, 4, 1}, 48 * VyrPI, 0},
      {"disc", MakePolyline(*factory_, {{0, 0, 0}, {8, 0, 0}}), kFull, {2, 2, 1}, 64 * VyrPI, 0},
      {"closed wire", MakeArcs(*factory_, across, 2, 0, kFull), kFull, {4, 8, 4}, kFull * 10 * kFull * 2, 0},
      {"wire from pole to pole", MakeArcs(*factory_, around, 3, 0, VyrPI, 1), kFull, {2, 2, 2}, 36 * VyrPI, 0},
      {"sheet",
       MakeSheet(*factory_, {4, 0, 0}, {4, 0, 0}, {0, 0, 3}),
       kQuarter,
       {8, 12, 6},
       kQuarter * 6 * 14 + 24,
       kQuarter * 6 * 12},
      {"sheet, full",
       MakeSheet(*factory_, {4, 0, 0}, {4, 0, 0}, {0, 0, 3}),
       kFull,
       {8, 12, 6},
       kFull * 6 * 14,
       kFull * 6 * 12},
      {"sheet on the axis",
       MakeSheet(*factory_, {0, 0, 0}, {4, 0, 0}, {0, 0, 3}),
       kQuarter,
       {6, 9, 5},
       kQuarter * (16 + 12) + 24,
       kQuarter * 2 * 12},
      {"sheet on the axis, half",
       MakeSheet(*factory_, {0, 0, 0}, {4, 0, 0}, {0, 0, 3}),
       kHalf,
       {6, 9, 5},
       kHalf * (16 + 12) + 24,
       kHalf * 2 * 12},
      {"sheet on the axis, full",
       MakeSheet(*factory_, {0, 0, 0}, {4, 0, 0}, {0, 0, 3}),
       kFull,
       {4, 6, 4},
       kFull * (16 + 12),
       kFull * 2 * 12},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    VyrBody* const body = Turn(it.profile, 0.3, 0.3 + it.turn);
    EXPECT_EQ(FindFaults(body), "");
    EXPECT_EQ((std::vector{body->GetNbCells(0), body->GetNbCells(1), body->GetNbCells(2)}), it.cells);
    EXPECT_NEAR(MeasureArea(body), it.area, 1e-6 * it.area);
    if (it.volume > 0) {
      EXPECT_NEAR(MeasureVolume(body), it.volume, 1e-6 * it.volume);
    }
  }
}
