#include "HybridFactories.h"
#include "JoinedSheetsTest.h"
#include "SplitFactories.h"
#include "TrimFactories.h"
#include "VyrShell.h"
#include "WavySheets.h"

// Cuts that pass where several joined sheets meet.
using CornersOfJoinedSheets = JoinedSheetsTest;

// No edge is crossed where four sheets leave a gap between their corners, or one that does not bound the next sheet.
TEST_F(CornersOfJoinedSheets, ArePassed) {
  constexpr double kGap = 0.02, kWhole = 400;
  VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 2, 10, kGap);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const panel = Join(sheets);
  for (const double beside : {0.0, 0.004, 0.012}) {
    for (const double angle : {0.3, 0.8, 1.2, 1.9, 2.4, 2.8}) {
      SCOPED_TRACE(std::to_string(beside) + " beside the corner, at " + std::to_string(angle));
      const VyrMathVector along(std::cos(angle), std::sin(angle), 0), aside(-std::sin(angle), std::cos(angle), 0);
      const VyrMathPoint corner(10 + kGap / 2, 10 + kGap / 2, -5);
      const VyrMathPoint start = corner + aside * beside - along * 20;
      VyrBody* const wall = Keep(MakeSheet(*factory_, start, along * 40, kZ * 10));
      VyrBody* const line = Keep(MakePolyline(*factory_, {start + kZ * 5, start + kZ * 5 + along * 40}));
      for (VyrBody* const cutter : {wall, line}) {
        for (const int side : {-1, 1}) {
          const VyrBody* const result = SplitShell(panel, cutter, side);
          ASSERT_TRUE(result);
          EXPECT_NEAR(MeasureArea(result), kWhole / 2, 20 * (beside + kGap));
        }
      }
    }
  }
}

// The fold of the cutter lies hardly farther from the common corner of the panel than the resolution: both of its
// sheets come to that corner, also on either side of it, and nothing is left between them.
TEST_F(CornersOfJoinedSheets, ArePassedByAFold) {
  const auto getWay = [](double degrees) {
    const double angle = degrees * kPi / 180;
    return VyrMathVector(std::cos(angle), std::sin(angle), 0);
  };
  const struct {
    int count;  // of sheets round the corner
    double aside, at, ways[2];
  } cases[] = {{4, 0.0009, 175, {6.5, 157}},
               {4, 0.0012, 175, {6.5, 157}},
               {6, 0.0012, 346.1, {13.1, 200.8}},
               {3, 0.0012, 201.6, {40.8, 217}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.count);
    SCOPED_TRACE(it.aside);
    const double turn = 360.0 / it.count;
    VyrListPtrVyrBody around;
    for (int i = 0; i < it.count; ++i) {
      around.Append(Keep(MakeSheet(*factory_, VyrMathO, getWay(i * turn) * 10, getWay((i + 1) * turn) * 10)));
    }
    VyrBody* const panel = Join(around);
    const VyrMathPoint fold = VyrMathPoint(0, 0, -10) + getWay(it.at) * it.aside;
    const VyrMathVector back = getWay(it.ways[0]) * 30, on = getWay(it.ways[1]) * 30;
    VyrListPtrVyrBody folded{Keep(MakeSheet(*factory_, fold + back, -back, kZ * 20)),
                             Keep(MakeSheet(*factory_, fold, on, kZ * 20))};
    CheckParts(panel, Join(folded), MeasureArea(panel), 0.01);
  }
}

// Less of a sheet is cut off there than its gap is wide.
TEST_F(CornersOfJoinedSheets, AreCutBesideThem) {
  VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 2, 10, 0.0034);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const panel = Join(sheets, 0.0051);
  for (const auto& [slope, beside] : {std::pair(0.3, -0.004), {1.3, -0.006}, {1.0, 0.006}, {3.0, 0.008}}) {
    SCOPED_TRACE(slope);
    const VyrMathVector along(15, 15 * slope, 0);
    const VyrMathPoint middle(10, 10 + beside, 0);
    VyrBody* const line = Keep(MakePolyline(*factory_, {middle - along, middle + along}));
    CheckParts(panel, line, 400, 1e-3);
  }
}

// The body that the sheets come from had one more at their corner, which ends farther from it.
TEST_F(CornersOfJoinedSheets, ArePassedWhateverOtherBodiesHaveThere) {
  VyrListPtrVyrBody sheets;
  for (const auto& [x, y] : {std::pair{0.0, 0.0}, {10.01, 0.0}, {10.01, 10.01}, {-0.06, 10.07}}) {
    sheets.Append(Keep(MakeSheet(*factory_, {x, y, 0}, kX * 10, kY * 10)));
  }
  VyrBody* const whole = JoinSheets(sheets, 0.1);
  VyrListPtrVyrCell faces;
  whole->GetAllCells(faces, 2);
  ASSERT_EQ(faces.Size(), 4);
  VyrBody* const part = Keep(factory_->CreateBody());
  VyrShell* const shell = part->CreateShell();
  part->AddDomain(shell);
  for (int i = 1; i <= 3; ++i) shell->AddCell(faces[i], 1);
  part->Freeze();

  const VyrMathVector along(std::cos(1.2), std::sin(1.2), 0), aside(-along.GetY(), along.GetX(), 0);
  const VyrMathPoint start = VyrMathPoint(10.005, 10.005, -5) + aside * 0.05 - along * 20;
  VyrBody* const wall = Keep(MakeSheet(*factory_, start, along * 40, kZ * 10));
  const double area = MeasureArea(SplitShell(part, wall, 1));
  factory_->Remove(whole);
  EXPECT_NEAR(MeasureArea(SplitShell(part, wall, 1)), area, 1e-6);
}
