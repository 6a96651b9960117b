/*
 * Gives the sweep tests one way to build prisms and revolutions, run them and compare the result
 * with figures worked out by hand. A test makes a sweep, passes it to Run and hands the body to
 * Check.
 */
#pragma once
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrMathConstants.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"

// A sweep with what must come out: its measures, and how many vertices, edges and faces.
struct SweepCase {
  const char* what;
  VyrBody* profile;
  std::vector<int> cells;
  double area, volume = 0;
};

class SweepTest : public CellsTest {
protected:
  std::unique_ptr<VyrSweepBasic> MakePrism(VyrBody* profile, double start, double end,
                                           const VyrMathDirection& way = {0, 0, 1}) {
    return std::make_unique<VyrPrismBasic>(factory_, &data_, profile, way, start, end);
  }
  std::unique_ptr<VyrSweepBasic> MakeRevolution(VyrBody* profile, double start, double end,
                                                const VyrMathAxis& axis = {}) {
    return std::make_unique<VyrRevolBasic>(factory_, &data_, profile, axis, start, end, 0);
  }
  VyrBody* Run(VyrSweepBasic& sweep, int mode = 0) {
    // The mode has to be set before the run: without it Run also returns 0, but there is no result
    // to fetch.
    sweep.SetSurfacicResult(mode);
    EXPECT_EQ(sweep.Run(), 0);
    return Keep(sweep.GetResult());
  }
  void Check(const SweepCase& wanted, const VyrBody* body) {
    EXPECT_EQ(FindFaults(const_cast<VyrBody*>(body)), "");
    EXPECT_EQ((std::vector{body->GetNbCells(0), body->GetNbCells(1), body->GetNbCells(2)}), wanted.cells);
    EXPECT_NEAR(MeasureArea(body), wanted.area, 1e-7 * wanted.area);
    // A volume of 0 stands for an open result such as a wall, of which only the cells and the area
    // are checked.
    if (wanted.volume > 0) {
      EXPECT_NEAR(MeasureVolume(body), wanted.volume, 1e-7 * wanted.volume);
    }
  }
};
