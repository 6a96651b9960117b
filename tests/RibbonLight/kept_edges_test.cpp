// Edges that a ribbon must keep, and those on which it may go on at a cross parting.
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrFilletCrossPartingLinker.h"
#include "VyrListOfKeepEdges.h"

using KeptEdges = CellsTest;

// Explicit edges stand first, implicit ones after them, and an append returns the new size or 0
// when it is refused. Edges given in one call share a tag, and each accepted call takes the next
// number.
TEST_F(KeptEdges, StandInTwoPartsWithTheirTags) {
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(Keep(MakeBox(*factory_, VyrMathO, 1, 1, 1)));
  VyrListOfKeepEdges kept;
  VyrListPtrVyrEdge given{edges[1], edges[2], nullptr, edges[1], edges[3]};
  // Of the five entries the null and the second edges[1] are passed over, which leaves three.
  EXPECT_EQ(kept.AppendExplicit(&given), 3);
  EXPECT_EQ(kept.AppendExplicit(edges[4]), 4);
  EXPECT_EQ(kept.AppendImplicit(edges[5]), 5);
  EXPECT_EQ(kept.AppendImplicit(edges[5]), 0);
  EXPECT_EQ(kept.AppendExplicit(edges[6]), 0) << "after an implicit one";
  const auto describe = [&] {
    std::string text;
    for (int i = 1; i <= kept.Size(); ++i) {
      bool isImplicit = false;
      int tag = 0;
      kept.Read(i, &isImplicit, &tag);
      text += std::to_string(tag) + (isImplicit ? "i " : " ");
    }
    return text;
  };
  EXPECT_EQ(describe(), "1 1 1 2 3i ");

  EXPECT_EQ(kept.Replace(nullptr, edges[7]), 0);
  int position = 2;
  EXPECT_EQ(kept.Replace(edges[1], edges[7], &position), 0) << "another edge stands there";
  // Replacing by null keeps the place empty, so edges[5] is still found at 5 afterwards. Only
  // RemoveNulls closes the gaps, and the tags stay with their edges.
  EXPECT_EQ(kept.Replace(edges[2], nullptr), 2);
  kept.AppendImplicit(edges[8]);
  EXPECT_EQ(kept.Replace(edges[5], nullptr), 5);
  kept.RemoveNulls();
  EXPECT_EQ(describe(), "1 1 2 4i ");
  kept.RemoveAnyImplicit();
  EXPECT_EQ(describe(), "1 1 2 ");
  kept.AppendImplicit(edges[8]);
  EXPECT_EQ(*kept.GetCopyOfEdgeList(), (VyrListPtrVyrEdge{edges[1], edges[3], edges[4], edges[8]}));
  kept.CleanUp();
  EXPECT_EQ(kept.AppendExplicit(edges[1]), 1);
}

// Three edges meet in a corner of a box; without x and y the one along z is left. A corner that is
// not in the body gives none, and the list is emptied of its earlier content.
TEST_F(KeptEdges, LeaveTheOthersAtACrossParting) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 1, 1, 1));
  VyrBody* const other = Keep(MakeBox(*factory_, VyrMathO, 1, 1, 1));
  VyrVertex* corner = CellAt<VyrVertex>(box, VyrMathO);
  VyrEdge *const x = CellAt<VyrEdge>(box, {0.5, 0, 0}), *const y = CellAt<VyrEdge>(box, {0, 0.5, 0});
  VyrListPtrVyrEdge edges;
  VyrFilletCrossPartingLinker linker(level_);
  linker.GetEdges(box, corner, x, y, edges);
  EXPECT_EQ(edges, VyrListPtrVyrEdge{CellAt<VyrEdge>(box, {0, 0, 0.5})});
  linker.GetEdges(other, corner, x, y, edges);
  EXPECT_EQ(edges.Size(), 0);
}
