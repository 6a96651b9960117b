// Loose boxes of faces, and the tree of them that stays with a shell.
#include <gtest/gtest.h>

#include "CellsTest.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrFaceTree.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"

namespace {
using Boxes = FactoryTest;

// The cast is unchecked, so the body passed in must have a shell as its first domain.
VyrShell& GetShell(VyrBody* body) {
  return static_cast<VyrShell&>(*body->GetDomain(1));
}
}  // namespace

TEST_F(Boxes, ALooseBoxHoldsTheFace) {
  // The two directions are perpendicular (1 * -2 + 2 * 1 + 0 * 0.5 = 0) and neither runs along a
  // coordinate axis, so the curved faces are boxed in a tilted position.
  const VyrMathAxis axis({3, -2, 5}, VyrMathDirection(1, 2, 0), VyrMathDirection(-2, 1, 0.5));
  std::vector<VyrBody*> bodies{MakeHoledSheet(*factory_, 20, 10, 3), MakeCylinder(*factory_, axis, 5, 12),
                               MakeCone(*factory_, axis, 5, 12), MakeSphere(*factory_, axis, 7),
                               MakeTorus(*factory_, axis, 9, 2)};
  for (const SurfaceSample& sample : MakeSurfaceSamples(*factory_)) {
    bodies.push_back(MakeSurfaceBody(*factory_, sample.surface, 2, 3));
  }
  for (VyrBody* const body : bodies) {
    Keep(body);
    VyrListPtrVyrCell faces;
    // Dimension 2 asks for faces only, which is what makes the cast to VyrFace below valid.
    body->GetAllCells(faces, 2);
    for (const VyrCell* const cell : faces) {
      const auto& face = static_cast<const VyrFace&>(*cell);
      VyrMathBox box;
      ASSERT_TRUE(face.GetBoundingBox(box));
      const VyrMathBox loose = face.GetLooseBox();
      EXPECT_TRUE(loose.IsContaining(box, 1e-6)) << face.GetSurface()->GetTypeName();
      // Holding the face is not enough, as a huge box would do that too. The diagonal has to stay
      // below one and a half times that of the other box, so 7.5 for a diagonal of 5.
      EXPECT_LT(loose.GetSize().Norm(), 1.5 * box.GetSize().Norm()) << face.GetSurface()->GetTypeName();
    }
  }
}

TEST_F(Boxes, TheTreeOfAShellFollowsItsFaces) {
  VyrBody* const body = Keep(MakeGridShell(*factory_, 3));
  VyrShell& shell = GetShell(body);
  const VyrMathBox middle({14, 14, 0}, {16, 16, 0});
  // The tree is fetched anew on each call, so a search after an edit sees the shell as it is then.
  const auto find = [&] { return VyrFaceTree::Get(shell)->GetTree().Find(middle); };
  ASSERT_EQ(find().size(), 1u);
  VyrFace* const face = VyrFaceTree::Get(shell)->GetFace(find()[0]);
  shell.RemoveCell(face);
  EXPECT_TRUE(find().empty());
  shell.AddCell(face);
  // The face comes back at the end of the shell, not in its former place, and so has the last
  // index of nine, counted from 0.
  ASSERT_EQ(find(), std::vector<int>{8});

  // What changes elsewhere leaves the tree as it is; an edge that ends somewhere else does not.
  const auto present = VyrFaceTree::Get(shell);
  Keep(MakeBox(*factory_, {0, 0, 0}, 1, 2, 3));
  EXPECT_EQ(VyrFaceTree::Get(shell), present);
  VyrListPtrVyrCell edges;
  face->GetAllCells(edges, 1);
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  // Lists of cells count from 1, so this is the first edge of the face.
  static_cast<VyrEdge*>(edges[1])->GetEndPoints(start, end);
  VyrCurve* curve = nullptr;
  VyrCrvParam at;
  end->GetPair(0, curve, at);
  const double place = at.GetParam();
  // Halving the parameter moves the end of one edge while the shell keeps the same cells. The old
  // value is put back below, before the body is frozen.
  end->SetParam(curve, {place / 2, curve});
  EXPECT_NE(VyrFaceTree::Get(shell), present);
  end->SetParam(curve, {place, curve});

  body->Freeze();
  const auto kept = VyrFaceTree::Get(shell);
  VyrBody* const other = Keep(factory_->CreateBody());
  VyrDomain* const copy = other->CreateDomain(2, 3, 3);
  other->AddDomain(copy);
  // The second shell gets the same face objects in the same order, not copies of them. That is why
  // one tree can serve both shells.
  for (const VyrUse& use : shell.GetUses()) copy->AddCell(static_cast<VyrCell*>(use.held));
  EXPECT_EQ(VyrFaceTree::Get(static_cast<VyrShell&>(*copy)), kept);
  EXPECT_EQ(VyrFaceTree::Get(shell), kept);
}

// A point over the middle of a face is seen from there along the normal, whatever the surface and however far it is.
TEST_F(Boxes, AFaceIsFoundAlongItsNormal) {
  std::vector<VyrBody*> bodies;
  for (const SurfaceSample& sample : MakeSurfaceSamples(*factory_)) {
    bodies.push_back(MakeSurfaceBody(*factory_, sample.surface, 6, 7));
  }
  // The wavy body must stay last, because the count checked after the loops is the one left by its
  // last face.
  bodies.push_back(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_), 30, 30));
  int found = 0;
  for (VyrBody* const body : bodies) {
    Keep(body);
    const auto faces = VyrFaceTree::Get(GetShell(body));
    for (int i = 0; i < faces->GetNbFaces(); ++i) {
      const VyrFace* const face = faces->GetFace(i);
      VyrSurParam inner;
      VyrMathVector normal;
      ASSERT_TRUE(face->GetInnerParam(inner) && face->EvalNormal(inner, normal));
      const VyrMathPoint foot = face->GetSurface()->EvalPoint(inner);
      if (!face->GetLooseBox().IsContaining(foot)) continue;  // an endless plane beyond the model
      for (const double height : {-70.0, -3.0, 0.0, 0.2, 500.0}) {
        const VyrMathPoint point = foot + normal * height;
        // With both corners in one point the box stands for that point alone.
        const std::vector<int> facing = faces->FindFacing(VyrMathBox(point, point), VyrMathInfinite);
        // A binary search needs ascending indices, so the check also relies on the order in which
        // FindFacing returns them.
        EXPECT_TRUE(std::ranges::binary_search(facing, i)) << face->GetSurface()->GetTypeName() << " at " << height;
        // Each query overwrites the count, so what remains is that of the last height, 500, over
        // the last face that was not skipped.
        found = static_cast<int>(facing.size());
      }
    }
  }
  EXPECT_LT(found, 90);  // of the 900 last ones
}
