#include "BodyMeasures.h"
#include "HybridFactories.h"
#include "HybridTest.h"
#include "TestBodies.h"
#include "VyrCreatePolyBody.h"
#include "VyrHybBoundary.h"
#include "VyrMathConstants.h"
#include "VyrTessSettings.h"

namespace {

constexpr char kUnexpected[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";

class Boundaries : public HybridTest {
protected:
  std::unique_ptr<VyrHybBoundary> Make(VyrBody* body, VyrDomain* domain = nullptr, VyrCell* cell = nullptr,
                                       VyrHybPropagateMode mode = NO_CONTINUITY) {
    return std::unique_ptr<VyrHybBoundary>(VyrCreateTopBoundary(factory_, NewData(), body, domain, cell, mode));
  }
  VyrBody* GetBoundary(VyrBody* body, VyrCell* cell = nullptr, VyrHybPropagateMode mode = NO_CONTINUITY) {
    return Run(*Make(body, body->GetDomain(1), cell, mode), {body});
  }
  static std::vector<double> GetLengths(const VyrBody* body) {
    std::vector<double> lengths;
    for (int i = 1; i <= body->GetNbDomains(); ++i)
      lengths.push_back(std::round(1e3 * MeasureLength(body->GetDomain(i))) / 1e3);
    return lengths;
  }
  // One face with a border of one edge that is closed on its vertex.
  VyrBody* MakeDisk(double radius);
};

TEST_F(Boundaries, OfShells) {
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 20, 10, 2));
  const VyrBody* const all = GetBoundary(holed);
  const double ring = std::round(4 * VyrPI * 1e3) / 1e3;
  EXPECT_EQ(GetLengths(all), (std::vector<double>{60, ring}));
  // The shell lies to the left of every wire.
  for (int i = 1; i <= all->GetNbDomains(); ++i) {
    EXPECT_TRUE(all->GetDomain(i)->IsClosed());
    for (int k = 1; k <= all->GetDomain(i)->GetNbCells(); ++k) {
      short sense = 0;
      const auto* const edge = static_cast<VyrEdge*>(all->GetDomain(i)->GetCell(k, &sense));
      EXPECT_EQ(sense, edge->GetSideInFace(CellsOf<VyrFace>(holed)[1]));
    }
  }
  EXPECT_EQ(GetLengths(GetBoundary(holed, CellAt<VyrEdge>(holed, {10, 0, 0}), POINT_CONTINUITY)),
            (std::vector<double>{60}));
  EXPECT_EQ(GetLengths(GetBoundary(holed, CellAt<VyrEdge>(holed, {10, 0, 0}), TANGENT_CONTINUITY)),
            (std::vector<double>{20}));

  // The side of a bend goes on smoothly from the floor over the quarter cylinder up to the edge of the roof.
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const double side = std::round((20 + 2.5 * VyrPI) * 1e3) / 1e3;
  EXPECT_EQ(GetLengths(GetBoundary(bend, CellAt<VyrEdge>(bend, {15, 0, 10}), TANGENT_CONTINUITY)),
            (std::vector<double>{side}));
}

}  // namespace
