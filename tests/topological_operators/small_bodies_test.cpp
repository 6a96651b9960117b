/*
 * Tries small tools on bodies of a few cells: a line made from two point bodies, the test whether
 * a body is made of straight and flat pieces only, and the search for the face on which a vertex
 * lies. The fixture opens a factory for each test and closes it in its destructor, so the tests
 * need not remove their bodies one by one.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrTopBodyTools.h"
#include "VyrTopSmallBodies.h"
#include "VyrVertex.h"

namespace {
class SmallBodies : public testing::Test {
protected:
  ~SmallBodies() override { CloseFactoryOfBodies(&factory_); }
  VyrGeoFactory& factory_ = *VyrCreateKroContainer();
};
}  // namespace

TEST_F(SmallBodies, ArePointsAndLinesBetweenThem) {
  VyrBody* a = VyrKroCreateTopPointXYZ(&factory_, nullptr, 1, 2, 3);
  VyrBody* b = VyrKroCreateTopPointXYZ(&factory_, nullptr, 4, 6, 3);
  VyrBody* line = VyrKroCreateTopLineFromPoints(&factory_, nullptr, a, b);
  // The line has to outlive the point it was made from. Its length is that of (3, 4, 0), which is
  // 5.
  factory_.Remove(a);
  ASSERT_NE(line, nullptr);
  VyrListPtrVyrCell edges;
  line->GetAllCells(edges, 1);
  ASSERT_EQ(edges.Size(), 1);
  EXPECT_NEAR(static_cast<VyrEdge*>(edges[1])->GetLength(), 5, 1e-9);
  // Two equal ends give no line but a null pointer.
  EXPECT_EQ(VyrKroCreateTopLineFromPoints(&factory_, nullptr, b, b), nullptr);
}

TEST_F(SmallBodies, AreToldApartByStraightness) {
  const std::pair<VyrBody*, bool> cases[] = {
      {MakeBox(factory_, VyrMathO, 1, 2, 3), true},
      {MakePolyline(factory_, {{0, 0, 0}, {1, 0, 0}, {1, 1, 1}}), true},
      {MakeArcs(factory_, VyrMathAxis(), 10, 0, 3), false},
      {MakeCylinder(factory_, VyrMathAxis(), 10, 10), false},
      {MakeSurfaceBody(factory_, MakeWavySurface(factory_)), false},
  };
  for (const auto& [body, expected] : cases) {
    // Starts at -1 so that a straight body passes only if the call really sets the reason to 0.
    int reason = -1;
    EXPECT_EQ(VyrTopBodyTools::IsBodyPolyLinearCompliant(nullptr, body, &reason), expected);
    EXPECT_EQ(reason == 0, expected);
  }
}

TEST_F(SmallBodies, FindTheFaceUnderAVertex) {
  VyrBody* box = MakeBox(factory_, VyrMathO, 10, 10, 10);
  VyrListPtrVyrCell cells;
  box->GetAllCells(cells, 2);
  VyrListPtrVyrFace faces;
  for (VyrCell* cell : cells) faces.Append(static_cast<VyrFace*>(cell));
  const struct {
    VyrMathPoint at;
    bool found, onEdge;
  } cases[] = {
      {{5, 5, 10}, true, false}, {{5, 0, 10}, true, true}, {{5, 5, 5}, false, false}, {{11, 5, 10}, false, false}};
  // On the box from 0 to 10 the places are: inside the top face, on the middle of one of its
  // edges, in the centre of the box, and in the plane of the top but 1 beyond its border.
  for (const auto& [at, expected, onEdge] : cases) {
    VyrListPtrVyrCell vertices;
    MakePointBody(factory_, at)->GetAllCells(vertices, 0);
    VyrSurParam param;
    VyrCrvParam edgeParam;
    VyrEdge* edge = nullptr;
    int found = -1;
    // The face comes back in found as its place in the list, counted from 1, with 0 for none. The
    // edge stays null unless the point lies on the border.
    VyrNewTopoSearchPointOnFaces(&factory_, nullptr, &faces, static_cast<VyrVertex*>(vertices[1]), param, found,
                                 edgeParam, edge, nullptr);
    ASSERT_EQ(found != 0, expected);
    EXPECT_EQ(edge != nullptr, onEdge);
    if (!found) continue;
    ASSERT_NE(param.GetReference(), nullptr);
    ASSERT_NE(faces[found], nullptr);
    EXPECT_EQ(param.GetReference(), faces[found]->GetSurface());
    EXPECT_LE(param.GetReference()->EvalPoint(param).DistanceTo(at), 1e-9);
  }
}
