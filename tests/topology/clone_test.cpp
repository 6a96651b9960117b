/*
 * Copies bodies, shells and single vertices, with or without a motion, and compares each copy with
 * its original. A manager is given its originals with Add, then Run makes the images, and only
 * then can ReadImage find the image of an original. ExpectImage does the comparing for whole
 * bodies: first the identity and place of the cells, then the side to which the faces look.
 * Motions that the geometry cannot follow have to end in an exception.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrMathLine.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

namespace {

class CloneTest : public testing::Test {
protected:
  ~CloneTest() override { CloseFactoryOfBodies(factory_); }

  // Of a vertex, or the middle of an edge.
  static VyrMathPoint GetPlace(const VyrCell* cell) {
    if (cell->GetDimension() == 0) return static_cast<const VyrVertex*>(cell)->GetMathPoint();
    const auto* const edge = static_cast<const VyrEdge*>(cell);
    VyrCrvParam middle;
    // The 0.5 is a share of the way between the limits, not a parameter: limits of 2 and 6 give 4.
    middle.SetParam(0.5, edge->GetLimits());
    return edge->GetCurve()->EvalPoint(middle);
  }

  // Each cell has its own image in the moved place, and in each shell of a solid the normals look into the matter.
  static void ExpectImage(const VyrBody& body, const VyrCloneManager& manager, const VyrMathTransformation& motion) {
    VyrListPtrVyrCell cells;
    body.GetAllCells(cells);
    for (VyrCell* cell : cells) {
      auto* const image = static_cast<VyrCell*>(manager.ReadImage(cell));
      // An assertion, since the image is used right below and the second loop also counts on each
      // cell having one.
      ASSERT_NE(nullptr, image);
      EXPECT_NE(cell, image);
      EXPECT_EQ(cell->GetTypeId(), image->GetTypeId());
      // Vertices and edges are compared by one point each. Faces are left to the loop below, which
      // needs their normals as well.
      if (cell->GetDimension() < 2) {
        EXPECT_LT((motion * GetPlace(cell)).DistanceTo(GetPlace(image)), 1e-6) << cell->GetTypeName();
      }
    }
    for (VyrCell* cell : cells) {
      if (cell->GetDimension() != 2) continue;
      const auto* const face = static_cast<VyrFace*>(cell);
      const auto* const image = static_cast<VyrFace*>(manager.ReadImage(cell));
      short sense = 0, imageSense = 0;
      // A normal counts only together with the sense in which the body uses the face, so both
      // senses are fetched, each from its own body.
      body.Owns(face, &sense);
      static_cast<VyrBody*>(manager.ReadImage(&body))->Owns(image, &imageSense);
      const VyrSurParam at = face->GetSurface()->GetDefaultParam();
      VyrSurParam imageAt;
      // The image may have other parameters than the original, so the moved point is located on
      // its surface instead of using the same parameter again.
      ASSERT_NE(0, image->GetSurface()->GetParam(motion * face->GetSurface()->EvalPoint(at), imageAt));
      VyrMathVector normal, imageNormal;
      ASSERT_TRUE(face->EvalNormal(at, normal) && image->EvalNormal(imageAt, imageNormal));
      // Only the sign matters, as a stretch changes lengths. If a mirror in x takes a normal (1,
      // 0, 0) of sense 1 to (-1, 0, 0) and the image has the normal (1, 0, 0), its sense must be
      // -1: -1 * 1 * -1 = 1.
      EXPECT_GT((motion * normal * sense) * (imageNormal * imageSense), 0);
    }
  }

  VyrGeoFactory* factory_ = VyrCreateKroContainer();
};

TEST_F(CloneTest, SolidsAreCopiedTurnedAndMirrored) {
  const VyrMathAxis axis;
  const VyrMathTransformation turn(0.7, VyrMathLine(VyrMathPoint(1, 2, 3), VyrMathDirection(1, 1, 0)));
  // The determinant is -1, so this motion swaps left and right, and senses that are merely carried
  // over could leave the normals looking out of the matter.
  const VyrMath3x3Matrix flip(VyrMathVector(-1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1));
  const VyrMathTransformation motions[] = {VyrMathTransformation(), turn,
                                           VyrMathTransformation(flip, VyrMathVector(5, 0, 0))};
  for (VyrBody* body : {MakeBox(*factory_, VyrMathPoint(1, 1, 1), 2, 3, 4), MakeCylinder(*factory_, axis, 2, 5),
                        MakeSphere(*factory_, axis, 3), MakeTorus(*factory_, axis, 5, 1)}) {
    for (const VyrMathTransformation& motion : motions) {
      // Made before the manager, the guard is destroyed after it, and by then the image has been
      // removed as well.
      const FactoryGuard guard(factory_);
      VyrTransfoManager manager(motion, factory_);
      manager.Add(body);
      EXPECT_EQ(0, manager.Run());
      ExpectImage(*body, manager, motion);
      factory_->Remove(manager.ReadImage(body));
    }
    VyrCloneManager plain(factory_);
    plain.Add(body);
    plain.Run();
    ExpectImage(*body, plain, VyrMathTransformation());
  }
}

TEST_F(CloneTest, AStretchIsFollowedOrRefused) {
  const auto stretch = [](double x, double y) {
    return VyrMathTransformation(VyrMath3x3Matrix({x, 0, 0}, {0, y, 0}, {0, 0, 1}), {0, 0, 0});
  };
  VyrBody* const wire = MakePolyline(*factory_, {{0, 0, 0}, {0, 5, 0}, {3, 9, 1}});
  // Straight edges stay straight under an uneven stretch: the first one takes the corner (3, 9, 1)
  // to (6, 9, 1).
  for (const VyrMathTransformation& motion : {stretch(2, 1), stretch(1, 2)}) {
    VyrTransfoManager manager(motion, factory_);
    manager.Add(wire);
    manager.Run();
    ExpectImage(*wire, manager, motion);
  }
  // In turn: a circular section that would not stay a circle, a factor of 0 that flattens the wire
  // and cannot be undone, a factor that is not a number, and an infinite shift.
  const std::pair<VyrBody*, VyrMathTransformation> refused[] = {
      {MakeCylinder(*factory_, VyrMathAxis(), 2, 5), stretch(1, 2)},
      {wire, stretch(1, 0)},
      {MakePointBody(*factory_, {1, 2, 3}), stretch(std::nan(""), 1)},
      {wire, VyrMathTransformation(VyrMath3x3Matrix(), {HUGE_VAL, 0, 0})}};
  for (const auto& [body, motion] : refused) {
    const FactoryGuard guard(factory_);
    VyrTransfoManager manager(motion, factory_);
    manager.Add(body);
    EXPECT_THROW(manager.Run(), VyrError);
  }
}

TEST_F(CloneTest, AMovedShellStandsInTheSameBody) {
  VyrBody* const body = MakeGridShell(*factory_, 2);
  VyrTransfoManager manager(VyrMathTransformation(VyrMath3x3Matrix(), VyrMathVector(0, 0, 7)), factory_);
  // What is added is the shell and not its body, so no new body is made for the image: it becomes
  // the second domain of the same one.
  manager.Add(body->GetDomain(1));
  manager.Run();
  ASSERT_EQ(2, body->GetNbDomains());
  EXPECT_EQ(manager.ReadImage(body->GetDomain(1)), body->GetDomain(2));
  // A grid of two by two faces has 3 * 3 = 9 vertices. Twice that number shows that the moved
  // shell shares none with the first.
  EXPECT_EQ(18, body->GetNbCells(0));
}

TEST_F(CloneTest, MovingAVertexLeavesNothingBehind) {
  VyrBody* const body = MakeBox(*factory_, VyrMathPoint(), 1, 1, 1);
  VyrListPtrVyrCell vertices;
  body->GetAllCells(vertices, 0);
  const FactoryGuard guard(factory_);
  VyrTransfoManager manager(VyrMathTransformation(VyrMath3x3Matrix(), VyrMathVector(0, 0, 7)), factory_);
  manager.Add(vertices[1]);
  manager.Run();
  auto* const image = static_cast<VyrVertex*>(manager.ReadImage(vertices[1]));
  EXPECT_LT(image->GetMathPoint().DistanceTo(GetPlace(vertices[1]) + VyrMathVector(0, 0, 7)), 1e-9);
  // The image has to be gone before the guard ends with the test.
  factory_->Remove(image);
}

}  // namespace
