// Smooth joints, folds and free borders, as the faces beside them are asked.
#include "CellsTest.h"
#include "CommonEdges.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"

using CommonEdges = CellsTest;

TEST_F(CommonEdges, OfABendAreSmoothOrSharp) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrShell* const shell = ShellOf(bend);
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bend);
  struct {
    const char* name;
    int face1, face2;
    VyrMathPoint edge;
    short sharpness;
  } const cases[] = {{"floor and blend", 1, 2, {10, 4, 0}, 2},
                     {"blend and wall", 2, 3, {15, 4, 5}, 2},
                     {"wall and roof", 3, 4, {15, 4, 15}, 1}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.name);
    VyrFace *const a = faces[expected.face1], *const b = faces[expected.face2];
    auto* const edge = CellAt<VyrEdge>(bend, expected.edge);
    // Sharpness 2 stands for smooth and 1 for sharp; the yes-or-no calls below must agree with it.
    const bool isSmooth = expected.sharpness == 2;
    // The first two calls have to cope with a null among the faces. It is removed before the third
    // call.
    VyrListPtrVyrFace both{a, nullptr, b};
    EXPECT_EQ(AreCommonEdgesBetweenFacesSmooth(&data_, both, nullptr), isSmooth);
    EXPECT_EQ(AreCommonEdgesBetweenFacesImprint(factory_, both), 0);
    both.RemoveNulls();
    EXPECT_EQ(CommonEdgesBetweenFacesAreSmooth(data_, both, bend), isSmooth);
    // Gets one face and finds the other through the body, while the overload further down is given
    // both.
    EXPECT_EQ(IsSmoothEdge(level_, edge, a, bend, nullptr), isSmooth);
    EXPECT_EQ(GetGlobalSharpness(level_, edge, b, bend, shell).sharpness, expected.sharpness);
    VyrTopSharpness sharpness;
    GetGlobalSharpness(level_, edge, a, b, sharpness, nullptr, shell);
    EXPECT_EQ(sharpness.sharpness, expected.sharpness);

    VyrListPtrVyrEdge edges, outer;
    GetCommonEdgesBetweenListOfFaces(shell, bend, {a}, {b}, edges);
    GetCommonEdgesBetweenExtLoops(a, b, outer);
    EXPECT_EQ(edges, VyrListPtrVyrEdge{edge});
    EXPECT_EQ(outer, edges);
  }
  // 0.6 pi is 108 degrees, more than the right angle between wall and roof, so under this limit
  // the fold passes as smooth.
  double wide = VyrPI * 0.6;
  VyrListPtrVyrFace fold{faces[3], faces[4]}, apart{faces[1], faces[4]};
  EXPECT_EQ(AreCommonEdgesBetweenFacesSmooth(&data_, fold, &wide), 1);
  // Faces without a common edge have nothing sharp between them, so the answer is 1.
  EXPECT_EQ(AreCommonEdgesBetweenFacesSmooth(&data_, apart, nullptr), 1);
  // A free border has no second face to measure against. It counts as sharp, but neither convex
  // nor concave.
  const VyrTopSharpness border = GetGlobalSharpness(level_, CellAt<VyrEdge>(bend, {0, 4, 0}), faces[1], bend, shell);
  EXPECT_EQ(border.sharpness, 1);
  EXPECT_EQ(border.convexity, 0);
  // A face cannot be compared with itself; the call throws and does not return its whole loop.
  EXPECT_THROW(
      {
        VyrListPtrVyrEdge edges;
        GetCommonEdgesBetweenExtLoops(faces[1], faces[1], edges);
      },
      VyrTopOpIntError);
  VyrListPtrVyrEdge free;
  GetFreeBrdrEdges(shell, free);
  // Four faces with four edges make 16, less two for each of the three joints: 16 - 6 = 10.
  EXPECT_EQ(free.Size(), 10);
}

TEST_F(CommonEdges, OfABoxAreAllConvex) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  for (VyrEdge* edge : VyrCellsOf<VyrEdge>(box)) {
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(box, faces);
    const VyrTopSharpness sharpness = GetGlobalSharpness(level_, edge, static_cast<VyrFace*>(faces[1]), box, nullptr);
    EXPECT_EQ(sharpness.sharpness, 1);
    EXPECT_EQ(sharpness.convexity, 1);
  }
  VyrListPtrVyrEdge free;
  GetFreeBrdrEdges(ShellOf(box), free);
  // In a closed shell no edge is left with a single face.
  EXPECT_EQ(free.Size(), 0);
}
