#include "CellsTest.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrPCurve.h"
#include "VyrSimCurve.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpFace.h"

namespace {
// A floor that runs smoothly into a quarter cylinder, but lies 0.01 above its start. Their common edge, 8 long, is
// healed alone.
class SmoothEdgesTest : public JoinTest {
protected:
  VyrBody* MakeGapedBend(bool floorFirst) {
    VyrListPtrVyrBody parts;
    for (VyrBody* const part : TakeApart(Keep(MakeBend(*factory_)))) {
      VyrMathBox extent;
      part->GetBoundingBox(extent);
      const VyrMathPoint centre = extent.GetCenter();
      if (centre.GetX() > 10 && centre.GetZ() < 4) parts.Append(part);
    }
    parts.Append(Keep(MakeSheet(*factory_, {0, 0, 0.01}, {10, 0, 0}, {0, 8, 0})));
    return Join(floorFirst ? VyrListPtrVyrBody{parts[2], parts[1]} : parts, 0.1);
  }

  VyrTopHealEdge* StartHealing(VyrBody* body, VyrTopHealState state = VyrTopHealScar) {
    context_ = std::make_unique<VyrTopHealContext>();
    context_->SetSmoothOnly(false);
    context_->SetSoftwareLevel(GetKroLevel(configuration_.get(), ""));
    VyrShell* const shell = ShellOf(body);
    container_ = std::make_unique<VyrTopHealContainer>(factory_, &data_, body, shell, false, context_.get());
    context_->SetContainer(container_.get());
    VyrTopHealEdge* const edge = container_->GetOrCreateHealEdge(CellAt<VyrEdge>(body, {10, 4, 0}), state);
    std::vector<VyrTopHealVertex*> vertices;
    for (const double y : {0, 8}) {
      vertices.push_back(container_->GetOrCreateHealVertex(CellAt<VyrVertex>(body, {10, y, 0}), VyrTopHealScar));
    }
    for (VyrTopHealVertex* const vertex : vertices) vertex->CreateObjectForPropagation();
    for (VyrTopHealVertex* const vertex : vertices) vertex->GenerateSmoothSectors();
    for (VyrTopHealVertex* const vertex : vertices) {
      vertex->ComputeGuides();
      vertex->ComputeGuidesForSmoothCase();
    }
    return edge;
  }

  VyrTopData data_{configuration_.get()};
  std::unique_ptr<VyrTopHealContext> context_;
  std::unique_ptr<VyrTopHealContainer> container_;
};

TEST_F(SmoothEdgesTest, ASmoothEdgeGetsTheContactLineOfItsFaces) {
  for (const bool floorFirst : {false, true}) {
    SCOPED_TRACE(floorFirst);
    VyrBody* const body = MakeGapedBend(floorFirst);
    ASSERT_TRUE(body);
    VyrTopHealEdge* const edge = StartHealing(body);
    VyrMathPoint ends[2];
    for (VyrTopOpVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      edge->GetEndPointAt(vertex, ends[vertex == edge->GetEndVertex()]);
    }
    EXPECT_NEAR(ends[0].DistanceTo(ends[1]), 8, 1e-9);

    edge->ComputeHealedCurve();
    ASSERT_TRUE(edge->IsHealed());
    const VyrEdgeCurve* const healed = edge->GetHealedCurve();
    VyrCrvParam params[2], middle;
    edge->GetEndParam(edge->GetStartVertex(), params[0]);
    edge->GetEndParam(edge->GetEndVertex(), params[1]);
    middle.SetParam(0.5, params[0], params[1]);
    EXPECT_EQ(edge->GetHealedOrientation(), params[0] < params[1] ? 1 : -1);
    // Half of the gap lies on each side of the mean; healing along the normals does not close it.
    for (int i : {0, 1}) EXPECT_NEAR(healed->EvalPoint(params[i]).DistanceTo(ends[i]), 0.005, 1e-6);
    EXPECT_NEAR(healed->EvalPoint(middle).GetX(), 10, 1e-6);
    EXPECT_NEAR(healed->GetGap(), 0.01, 1e-6);

    // On each face the edge meets the free border at a right angle.
    edge->UpdateEndVertices();
    EXPECT_EQ(container_->GetNbLoopCorners(), 4);
    for (int i = 1; i <= container_->GetNbLoopCorners(); ++i) {
      VyrTopHealLoopCorner* const corner = container_->GetLoopCorner(i);
      corner->Run();
      VyrMathPoint at;
      corner->GetMidPoint(at);
      const bool isOnFloor = corner->GetFace()->IsPlane();
      const double y = edge->IsStartVertex(corner->GetVertex()) ? ends[0].GetY() : ends[1].GetY();
      EXPECT_LT(at.DistanceTo({10, y, isOnFloor ? 0.01 : 0}), 1e-6);
      EXPECT_LT(corner->GetCornerGap(), 1e-6);
    }
    edge->FreeUnusedGeom();
    container_.reset();
  }
}
}  // namespace
