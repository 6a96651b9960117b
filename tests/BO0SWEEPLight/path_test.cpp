#include "SweepTest.h"
#include "VyrErrors.h"
#include "VyrPGMExtruder.h"

namespace {

// Moves the profile along a wire of lines without turning it.
class PathSweep : public VyrSweepBasic {
public:
  PathSweep(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile, VyrBody* path)
      : VyrSweepBasic(factory, data, profile, path, VyrSweepInternalAlongBody),
        extruder_(VyrPGMCreateExtruderByLine(factory, VyrMathO, nullptr)) {
    definition_ = std::make_unique<VyrSweepGeo2Def>(extruder_.get());
  }

protected:
  VyrBody* SweepCnt(VyrGeoFactory*) override { return center_; }
  bool IsCenterVertexC1(const VyrVertex* vertex) const override { return vertex->GetNbBoundedCells(center_) < 2; }

private:
  std::unique_ptr<VyrPGMExtruder> extruder_;
};

}  // namespace

using Path = SweepTest;

TEST_F(Path, HasCorners) {
  const auto path = [&](const std::vector<VyrMathPoint>& points) { return Keep(MakePolyline(*factory_, points)); };
  VyrBody* const bend = path({{0, 0, 0}, {0, 0, 5}, {0, 4, 8}});
  VyrBody* const against = Keep(factory_->CreateBody());
  VyrWire* const wire = against->CreateWire();
  for (const int i : {2, 1}) wire->AddCell(VyrCellsOf<VyrEdge>(bend)[i], -1);
  against->AddDomain(wire);
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {4, 0, 0}, {0, 3, 0}));
  VyrBody* const line = path({{0, 0, 0}, {4, 0, 0}});
  for (VyrBody* const center : {bend, against}) {
    PathSweep solid(factory_, &data_, sheet, center), wall(factory_, &data_, line, center);
    Check({"", nullptr, {12, 20, 10}, 2 * (12 + 15 + 9) + 4 * (5 + 5) * 2, 12 * 8}, Run(solid));
    Check({"", nullptr, {6, 7, 2}, 4 * (5 + 5)}, Run(wall));
  }
  for (VyrBody* const profile : {sheet, line}) {
    PathSweep back(factory_, &data_, profile, path({{0, 0, 0}, {0, 0, 5}, {1, 0, 2}}));
    back.SetSurfacicResult(0);
    EXPECT_THROW(back.Run(), VyrTopOpInError);
  }
}
