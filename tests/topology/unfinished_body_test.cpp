#include "FactoryGuard.h"
#include "VyrBody.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrTopOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

namespace {

// Puts one vertex into its result, leaves a curve and a vertex lying about, and fails when it is told to.
class VertexMaker : public VyrTopOperator {
public:
  VertexMaker(VyrGeoFactory* factory, bool fails)
      : VyrTopOperator(factory, static_cast<VyrTopData*>(nullptr)), fails_(fails) {}
  int RunOperator() override {
    VyrUnfinishedBody body(GetFactory());
    VyrVertexInVolume* const domain = body.Get()->CreateVertexDomain();
    domain->AddCell(body.Get()->CreateVertex(GetFactory()->CreateMacroPoint()));
    body.Get()->AddDomain(domain);
    if (fails_) {
      GetFactory()->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(1, 0, 0));
      body.Get()->CreateVertex(GetFactory()->CreateMacroPoint());
      throw std::runtime_error("half-way");
    }
    SetResult(body.Keep());
    return 0;
  }

private:
  bool fails_;
};

}  // namespace

// The fixture tells what is left in the factory.
using UnfinishedBody = FactoryTest;

TEST_F(UnfinishedBody, LeavesWithAllThatWasMadeForItUnlessItIsKept) {
  EXPECT_THROW(VertexMaker(factory_, true).Run(), std::runtime_error);
  VertexMaker maker(factory_, false);
  maker.Run();
  EXPECT_EQ(Keep(maker.GetResult())->GetNbCells(0), 1);
}
