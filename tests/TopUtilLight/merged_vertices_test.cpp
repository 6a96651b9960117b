// Vertices that were merged away can still be named.
#include "BareCells.h"
#include "CellsTest.h"
#include "VyrErrors.h"
#include "VyrMemVertMerger.h"

// Once merged, a vertex is looked up as the one that took it, so later merges that name it work on
// its replacement.
TEST_F(CellsTest, AMergedVertexStandsForTheOneThatTookIt) {
  BareCells cells(Keep(factory_->CreateBody()));
  VyrVertex *const a = Keep(cells.Vertex(1)), *const b = Keep(cells.Vertex(2)), *const c = Keep(cells.Vertex(3));
  VyrMemVertMerger merger(nullptr);
  merger.Merge(a, b, false, 0);
  merger.Merge(b, a, false, 0);
  // b resolves to a here, so c is recorded as taken by a and not by b.
  merger.Merge(b, c, false, 0);
  EXPECT_EQ(merger.GetOldVertices(), VyrListPtrVyrVertex({b, c}));
  EXPECT_EQ(merger.GetNewVertices(), VyrListPtrVyrVertex({a, a}));
  EXPECT_THROW(merger.Merge(b, a, true, 0), VyrTopOpIntError);
  merger.Merge(b, a, true, 1);
  EXPECT_EQ(merger.GetNewVertices(), VyrListPtrVyrVertex({b}));
}
