// Loose boxes of faces, and the tree of them that stays with a shell.
#include <gtest/gtest.h>

#include "CellsTest.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrFaceTree.h"
#include "VyrShell.h"
#include "VyrSurface.h"

namespace {
using Boxes = FactoryTest;

VyrShell& GetShell(VyrBody* body) {
  return static_cast<VyrShell&>(*body->GetDomain(1));
}
}  // namespace

TEST_F(Boxes, ALooseBoxHoldsTheFace) {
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
    body->GetAllCells(faces, 2);
    for (const VyrCell* const cell : faces) {
      const auto& face = static_cast<const VyrFace&>(*cell);
      VyrMathBox box;
      ASSERT_TRUE(face.GetBoundingBox(box));
      const VyrMathBox loose = face.GetLooseBox();
      EXPECT_TRUE(loose.IsContaining(box, 1e-6)) << face.GetSurface()->GetTypeName();
      EXPECT_LT(loose.GetSize().Norm(), 1.5 * box.GetSize().Norm()) << face.GetSurface()->GetTypeName();
    }
  }
}

TEST_F(Boxes, TheTreeOfAShellFollowsItsFaces) {
  VyrBody* const body = Keep(MakeGridShell(*factory_, 3));
  VyrShell& shell = GetShell(body);
  const VyrMathBox middle({14, 14, 0}, {16, 16, 0});
  const auto find = [&] { return VyrFaceTree::Get(shell)->GetTree().Find(middle); };
  ASSERT_EQ(find().size(), 1u);
  VyrFace* const face = VyrFaceTree::Get(shell)->GetFace(find()[0]);
  shell.RemoveCell(face);
  EXPECT_TRUE(find().empty());
  shell.AddCell(face);
  ASSERT_EQ(find(), std::vector<int>{8});

  body->Freeze();
  const auto kept = VyrFaceTree::Get(shell);
  VyrBody* const other = Keep(factory_->CreateBody());
  VyrDomain* const copy = other->CreateDomain(2, 3, 3);
  other->AddDomain(copy);
  for (const VyrUse& use : shell.GetUses()) copy->AddCell(static_cast<VyrCell*>(use.held));
  EXPECT_EQ(VyrFaceTree::Get(static_cast<VyrShell&>(*copy)), kept);
  EXPECT_EQ(VyrFaceTree::Get(shell), kept);
}
