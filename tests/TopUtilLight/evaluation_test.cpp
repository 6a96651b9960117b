// Places, tangents and normals of vertices as their cells see them.
#include "CellsTest.h"
#include "EvalAndDebug.h"
#include "RibVersionSwitches.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrTopCleanCrvOperatorBridge.h"

using Evaluation = CellsTest;

// The start of each edge is evaluated through the edge, through the face by way of the edge, and
// through the face itself. All three must give the place of the vertex.
TEST_F(Evaluation, AgreesOnAllCellsAtAVertex) {
  const VyrMathAxis axis({1, 2, 3}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  const std::pair<const char*, VyrBody*> bodies[] = {{"box", MakeBox(*factory_, VyrMathO, 6, 8, 10)},
                                                     {"cylinder", MakeCylinder(*factory_, axis, 20, 50)},
                                                     {"torus", MakeTorus(*factory_, axis, 40, 10)}};
  for (const auto& [name, made] : bodies) {
    SCOPED_TRACE(name);
    VyrBody* const body = Keep(made);
    for (VyrFace* face : VyrCellsOf<VyrFace>(body)) {
      for (VyrEdge* edge : VyrCellsOf<VyrEdge>(face)) {
        VyrVertex* const start = edge->GetStartVertex();
        const VyrMathPoint place = start->GetMathPoint();
        VyrMathPoint point;
        VyrMathVector tangent, normal;
        EXPECT_TRUE(EvalOnCell(level_, start, edge, edge, kEvalPoint | kEvalDirection, &point, &tangent, 1));
        EXPECT_NEAR(point.DistanceTo(place), 0, 1e-6);
        EXPECT_TRUE(EvalOnCell(level_, start, edge, face, kEvalPoint, &point, nullptr, 1));
        EXPECT_NEAR(point.DistanceTo(place), 0, 1e-6);
        EXPECT_TRUE(EvalOnCell(level_, start, face, face, kEvalPoint | kEvalDirection, &point, &normal, 1));
        EXPECT_NEAR(point.DistanceTo(place), 0, 1e-6);
        // The tangent need not have length 1, so the tolerance grows with its length.
        EXPECT_NEAR(normal * tangent, 0, 1e-6 * tangent.Norm());
        // The tangent leaves the start along the edge.
        const VyrMathPoint ahead = edge->GetRepresentativePoint();
        EXPECT_GT((ahead - place) * tangent, 0);
      }
    }
  }
  VyrBody* const box = bodies[0].second;
  auto* const vertex = CellAt<VyrVertex>(box, VyrMathO);
  VyrMathPoint point;
  VyrMathVector direction;
  EXPECT_TRUE(EvalOnCell(level_, vertex, vertex, vertex, kEvalPoint, &point, nullptr, 1));
  // A vertex alone has a place but no direction, so asking for one fails without throwing. A null
  // cell in the call below does throw.
  EXPECT_FALSE(EvalOnCell(level_, vertex, vertex, vertex, kEvalDirection, &point, &direction, 1));
  EXPECT_THROW(EvalOnCell(level_, vertex, nullptr, vertex, kEvalPoint, &point, nullptr, 1), VyrTopOpIntError);
  // Through an edge that ends elsewhere it is seen nowhere.
  VyrEdge* const far = CellAt<VyrEdge>(box, {6, 8, 5});
  VyrListPtrVyrCell faces;
  far->GetBoundedCells(box, faces);
  VyrSurParam at;
  // The edge at x = 6, y = 8 runs upwards and doesn't end at the origin, so the vertex has no
  // place on the face through it.
  EXPECT_FALSE(GetGeometryOn(level_, static_cast<VyrFace*>(faces[1]), far, vertex, at));
}

TEST_F(Evaluation, TurnsNormalsWithTheFaceButNoDerivatives) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {4, 0, 0}, {0, 3, 0}));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrBody* const copy = Keep(factory_->CreateBody());
  VyrFace* const turned = copy->CreateFace(face->GetSurface(), -1);
  Keep(turned);
  for (VyrFace* each : {face, turned}) {
    VyrMathPoint point;
    VyrMathVector normal, du, dv;
    EXPECT_TRUE(EvalOnFace({1, 2}, each, kEvalPoint | kEvalDirection, &point, &normal, 0, &du, &dv));
    // The derivatives belong to the surface and stay the same for both faces. Only the normal
    // follows the face, so the triple product changes from 1 to -1.
    EXPECT_NEAR(normal * (du ^ dv), each == face ? 1 : -1, 1e-12);
    // A mask of 0 asks for nothing, and the answer is then false even for a good point.
    EXPECT_FALSE(EvalOnFace({1, 2}, each, 0, &point, &normal, 0, nullptr, nullptr));
  }
}

TEST_F(Evaluation, FollowsTheLevelOfTheConfiguration) {
  EXPECT_TRUE(VyrTopCheckRibVersion(100, level_, "test"));
  EXPECT_EQ(GetControlledConfiguration_R19SP4Deployment(level_), level_);
  EXPECT_TRUE(VyrVarRlm_MergeEdForDraft(level_));
  // Level 1 lies below the 100 asked for, so the check fails and the controlled configuration is
  // null instead of the one passed in.
  const auto old = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(1));
  EXPECT_FALSE(VyrTopCheckRibVersion(100, old.get(), "test"));
  EXPECT_EQ(GetControlledConfiguration_R19SP4Deployment(old.get()), nullptr);
  SetACheckPoint();
  // No loaded library offers the operator.
  EXPECT_EQ(VyrTopCleanCrvOperatorBridge::Create(factory_, &data_, nullptr), nullptr);
}
