#include <algorithm>
#include <cmath>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CleanCurveEdgeMap.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrErrors.h"
#include "VyrExtremityCode.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalList.h"
#include "VyrLawUtilities.h"
#include "VyrLayDownOperator.h"
#include "VyrParallelRun.h"
#include "VyrTopEuclidianDistanceTool.h"
#include "VyrTopParallelCx2.h"

namespace {

// The operator with its steps open, on a wire that is already laid down.
class Steps : public VyrTopParallelCx2 {
public:
  Steps(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrBody* support, VyrDistanceTool* tool)
      : VyrTopParallelCx2(factory, data, wire, support, tool) {
    workingWire_ = wire;
  }
  using VyrTopParallelCx2::CheckEuclParallelExtremities;
  using VyrTopParallelCx2::CheckIfIdentity;
  using VyrTopParallelCx2::CheckIfOnlyOneClosedG1Wire;
  using VyrTopParallelCx2::ClassifyWireExtremities;
  using VyrTopParallelCx2::CleanInputWire;
  using VyrTopParallelCx2::ComputeG1Wires;
  using VyrTopParallelCx2::ComputeInMatterAtVertex;
  using VyrTopParallelCx2::ComputeMappingsAndCutOnLaw;
  using VyrTopParallelCx2::CutOnLawDiscontinuity;
  using VyrTopParallelCx2::FillCleanCurveEdgeMaps;
  using VyrTopParallelCx2::FindSupportFaces;
  using VyrTopParallelCx2::SelectWiresOutOfMatter;
  using VyrTopParallelCx2::SplitAtPointDiscontinuities;
  using VyrTopParallelCx2::SplitAtSelfIntersections;
  using VyrTopParallelCx2::workingWire_;
};

class ParallelSteps : public CellsTest {
protected:
  VyrBody* LayDown(VyrBody* wire, VyrBody* shell) {
    const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory_, &data_, wire, shell));
    layDown->Run();
    return Keep(layDown->GetResult());
  }
  std::unique_ptr<VyrDistanceTool> MakeTool(const std::vector<double>& places, const std::vector<double>& values,
                                            short side = 1) {
    VyrLaw* const law =
        Keep(factory_->CreateInterpolatedLaw(static_cast<int>(places.size()), places.data(), values.data()));
    return std::unique_ptr<VyrDistanceTool>(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
  }
  std::unique_ptr<VyrDistanceTool> MakeTool(double distance, short side = 1) {
    return MakeTool({0, 1}, {distance, distance}, side);
  }
};

TEST_F(ParallelSteps, FindTheFacesUnderAWire) {
  // Over the sharp edge at x = 15, z = 15 of the bend, along it, and on one face.
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}}));
  VyrBody* const along = LayDown(Keep(MakePolyline(*factory_, {{10, 1, 0}, {10, 7, 0}})), strip);
  VyrBody* const inside = LayDown(Keep(MakePolyline(*factory_, {{1, 2, 0}, {8, 2, 0}, {8, 6, 0}})), strip);
  VyrFace* const floor = CellAt<VyrFace>(strip, {5, 4, 0});
  VyrFace* const wall = CellAt<VyrFace>(strip, {10, 4, 5});
  VyrMathVector normal;
  for (const short side : {1, -1}) {
    const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1, side);
    Steps steps(factory_, &data_, along, strip, tool.get());
    VyrListPtrVyrCell faces;
    VyrRawCollint orientations;
    ASSERT_TRUE(steps.FindSupportFaces(CellsOf<VyrEdge>(along)[1], along->GetDomain(1), faces, orientations));
    ASSERT_EQ(faces.Size(), 1);
    // With the normal up, the floor lies to the left of a wire that runs along y.
    short inShell = 1;
    ShellOf(strip)->GetPosition(floor, &inShell);
    floor->EvalNormal(VyrSurParam(0, 0, floor->GetSurface()), normal);
    const bool isUp = normal.GetZ() * inShell > 0;
    EXPECT_EQ(faces[1], (side == 1) == isUp ? floor : wall);
  }
  const std::unique_ptr<VyrDistanceTool> tool = MakeTool(1);
  Steps steps(factory_, &data_, inside, strip, tool.get());
  std::vector<std::unique_ptr<CleanCurveEdgeMap>> maps;
  steps.FillCleanCurveEdgeMaps(inside, nullptr, {}, {}, {}, 0.001, maps);
  ASSERT_EQ(maps.size(), 2u);
  for (const auto& map : maps) {
    VyrListPtrVyrCell faces;
    map->GetFaces(faces);
    EXPECT_EQ(faces, VyrListPtrVyrCell{floor});
    EXPECT_EQ(map->GetEdge3D(nullptr), map->GetEdge2D());
  }
}
}  // namespace
