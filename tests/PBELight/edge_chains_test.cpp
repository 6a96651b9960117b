/*
 * Checks how linked edges of a wire body are gathered, put in order and compared for overlap.
 * CollectLinkedEdges goes out from a start edge and fills a hash table, which SortLinkedEdgesTable
 * then turns into a chain whose neighbours share a vertex. The bodies are small polylines, plus
 * edges laid by hand on one common edge curve so that their ranges can be chosen freely.
 */
#include <gtest/gtest.h>

#include <memory>

#include "CellsTest.h"
#include "EdgeChaining.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrHashTable.h"
#include "VyrLine.h"

namespace {

class EdgeChains : public CellsTest {
protected:
  // The returned table belongs to the caller, so it is wrapped at once.
  std::unique_ptr<VyrCellHashTable> Collect(VyrBody* body, VyrEdge* start) {
    return std::unique_ptr<VyrCellHashTable>(CollectLinkedEdges(factory_, level_, body, start));
  }
};

TEST_F(EdgeChains, AreCollectedAndSortedFromEndToEnd) {
  const std::vector<VyrMathPoint> square{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
  for (const bool closed : {false, true}) {
    VyrBody* const body = Keep(MakePolyline(*factory_, square, closed));
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(body);
    // The start is the second edge, which has neighbours on both sides, so a search in one
    // direction would miss an edge of the open wire.
    const auto linked = Collect(body, edges[2]);
    EXPECT_EQ(linked->Size(), edges.Size());
    VyrListPtrVyrEdge chain;
    short orientation = 0;
    ASSERT_EQ(SortLinkedEdgesTable(body, linked.get(), chain, orientation), edges.Size());
    for (int i = 2; i <= chain.Size(); ++i) {
      VyrListPtrVyrCell common;
      chain[i - 1]->GetCommonCells(chain[i], common, 0);
      EXPECT_EQ(common.Size(), 1);
    }
    EXPECT_EQ(GetSafeNeighborCell(edges[1], edges[1]->GetStartVertex(), body) != nullptr, closed);
  }
}

TEST_F(EdgeChains, EndAtABranch) {
  VyrBody* const body = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(body);
  VyrBody* const other = MakePolyline(*factory_, {{10, 0, 0}, {10, 10, 0}});
  VyrEdge* const branch = VyrCellsOf<VyrEdge>(other)[1];
  // SetVertex below takes this vertex off the branch, so it is kept while the branch still leads
  // to it.
  Keep(branch->GetStartVertex());
  branch->SetVertex(edges[1]->GetEndVertex(), 1);
  body->AddDomain(other->GetDomain(1));
  factory_->Remove(other);
  // Three edges meet at (10, 0, 0), so the search stops there and finds the start edge alone.
  EXPECT_EQ(Collect(body, edges[1])->Size(), 1);
  VyrCellHashTable all;
  all.Insert(VyrCellsOf<VyrEdge>(body));
  ASSERT_EQ(all.Size(), 3);
  VyrListPtrVyrEdge chain;
  short orientation = 0;
  // A fork has no order from end to end, so a table filled by hand with its three edges must be
  // refused.
  EXPECT_THROW(SortLinkedEdgesTable(body, &all, chain, orientation), VyrTopOpIntError);
}

TEST_F(EdgeChains, OverlapsHaveALength) {
  VyrLine* const line = factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(100, 0, 0));
  VyrEdgeCurve* const curve = factory_->CreateEdgeCurve({line});
  VyrBody* const body = Keep(factory_->CreateBody());
  const auto makeEdge = [&](double from, double to) {
    VyrEdge* const edge = Keep(body->CreateEdge(curve));
    const VyrCurve* const owner = curve->GetParamOwner();
    edge->SetEndPoint(1, factory_->CreatePointOnEdgeCurve(curve, line, VyrCrvParam(from, line)));
    edge->SetEndPoint(-1, factory_->CreatePointOnEdgeCurve(curve, line, VyrCrvParam(to, line)));
    EXPECT_TRUE(owner);
    return edge;
  };
  VyrEdge* const edge = makeEdge(10, 20);
  // Against 10 to 20, touching at 20 is no overlap, whereas an edge that contains the other or
  // lies inside it does overlap.
  const struct {
    double from, to;
    bool overlaps;
  } rows[] = {{15, 30, true}, {20, 30, false}, {0, 30, true}, {12, 14, true}, {30, 40, false}};
  for (const auto& row : rows) {
    EXPECT_EQ(AreEdgesOverlapping(factory_, level_, edge, makeEdge(row.from, row.to)), row.overlaps)
        << row.from << " to " << row.to;
  }
  const auto isPlaceOf = [&](const VyrEdge* first, const VyrEdge* second) {
    // Both calls write end, since the comparison needs just the two start points.
    VyrPointOnEdgeCurve *start = nullptr, *other = nullptr, *end = nullptr;
    first->GetEndPoints(start, end);
    second->GetEndPoints(other, end);
    return ArePointsConfusedOnCurve(factory_, level_, 0.01, start, other);
  };
  EXPECT_TRUE(isPlaceOf(edge, makeEdge(10.005, 20)));
  EXPECT_FALSE(isPlaceOf(edge, makeEdge(10.05, 20)));
  VyrBody* const beside = Keep(MakePolyline(*factory_, {{12, 0, 0}, {18, 0, 0}}));
  VyrBody* const across = Keep(MakePolyline(*factory_, {{15, -5, 0}, {15, 5, 0}}));
  EXPECT_TRUE(AreEdgesOverlapping(factory_, level_, edge, VyrCellsOf<VyrEdge>(beside)[1]));
  // The crossing shares the single point (15, 0, 0) and so has no length.
  EXPECT_FALSE(AreEdgesOverlapping(factory_, level_, edge, VyrCellsOf<VyrEdge>(across)[1]));
}

}  // namespace
