/*
 * Covers two helpers for parallel curves: a graph that chains bars into paths and cycles, and a
 * solver that turns raw wires into a clean result body. The graph is filled by one shared
 * function, and its walks and connected sets are compared number by number. The solver does its
 * work in its constructor, so a temporary object is enough and the result is read from the body
 * handed to it. Its tests cover pieces that lie along a reference wire and pieces that come round
 * to where they began.
 */
#include "CellsTest.h"
#include "JoinedSheets.h"
#include "TestBodies.h"
#include "VyrKroJournalList.h"
#include "VyrParalGraph.h"
#include "VyrParallelSolver.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopologicalOperator.h"

namespace {

// Bars 1 and 2 make a path from node 1 over node 2 to node 3, the others a triangle.
void Fill(VyrParalGraph& graph) {
  // How many bars may meet in each node: one at the ends of the path, nodes 1 and 3, and two
  // elsewhere. Nodes are numbered from 1 in the order of insertion.
  const int slots[] = {1, 2, 1, 2, 2, 2};
  for (int i = 0; i < 6; ++i) EXPECT_EQ(graph.InsertNode(11 + i, slots[i], nullptr, false), i + 1);
  const int bars[][2] = {{1, 2}, {3, 2}, {4, 5}, {5, 6}, {6, 4}};
  for (int i = 0; i < 5; ++i) {
    // A bar is announced once for each of its ends, with -1 for the end that is not given. Only
    // both calls together connect two nodes.
    EXPECT_EQ(graph.InsertBar(101 + i, bars[i][0], -1, nullptr), 1);
    EXPECT_EQ(graph.InsertBar(101 + i, -1, bars[i][1], nullptr), 1);
  }
  // The single slot of node 1 is already taken by this bar, so the call is refused with 0.
  EXPECT_EQ(graph.InsertBar(101, 1, -1, nullptr), 0) << "no slot is free";
}

}  // namespace

TEST(ParallelGraph, IsWalkedAlongPathsAndRoundCycles) {
  VyrParalGraph graph;
  Fill(graph);
  ASSERT_EQ(graph.Compute(), 0);
  std::vector<int> counts, cases;
  graph.GetResult(counts, cases);
  // Path and cycle are each walked in both directions, giving two walks of 2 bars and two of 3.
  EXPECT_EQ(counts, (std::vector<int>{2, 2, 3, 3}));
  // Bars are numbered from 1 and negative when walked backwards: bar 2 runs from node 3 to 2, so
  // the path from node 1 is 1, -2. The two zeros belong to the open path, and the cycle has none.
  EXPECT_EQ(cases, (std::vector<int>{0, 1, -2, 2, -1, 0, 3, 4, 5, -3, -5, -4}));
  int flag = -1;
  // Walks and places count from 0 here: walk 1 is 2, -1 and its place 1 holds -1. The flag is 1
  // for the path and 0 for the cycle.
  EXPECT_EQ(graph.GetSubElement(1, 1, flag), -1);
  EXPECT_EQ(flag, 1);
  EXPECT_EQ(graph.GetSubElement(3, 2, flag), -4);
  EXPECT_EQ(flag, 0);
}

TEST(ParallelGraph, FallsIntoConnectedSets) {
  VyrParalGraph graph;
  Fill(graph);
  std::vector<std::vector<unsigned int>> sets;
  EXPECT_EQ(graph.ParcoursDeGraphe(sets), 2);
  // The sets hold the identifiers given at insertion, not the bar numbers. Their order is compared
  // too.
  EXPECT_EQ(sets, (std::vector<std::vector<unsigned int>>{{101, 102}, {103, 105, 104}}));
}

using ParallelSolver = CellsTest;

// Along a reference wire the first piece goes, and each one that runs against it; a second one stands for both.
TEST_F(ParallelSolver, DropsPiecesAlongReferenceWires) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 0}, {20, 0, 0}, {0, 20, 0}));
  const struct {
    std::vector<short> senses;  // of the pieces, along the reference
    int left;
  } cases[] = {{{1}, 0}, {{1, 1}, 1}, {{1, -1}, 0}, {{1, 1, -1}, 1}};
  // In the last case the first piece goes and so does the third, which runs backwards, so only the
  // second is left.
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::PrintToString(one.senses));
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    VyrBody* const reference = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
    auto* const wire = static_cast<VyrWire*>(reference->GetDomain(1));
    const VyrListPtrVyrWire references{wire};
    // The vertices of a wire count from 0, its cells from 1.
    const VyrListPtrVyrVertex ends{wire->GetVertex(0), wire->GetVertex(1)};
    VyrBody *const raw = Keep(factory_->CreateBody()), *const result = Keep(factory_->CreateBody());
    for (const short sense : one.senses) {
      VyrWire* const piece = raw->CreateWire();
      // Each piece uses the very edge of the reference, so the sense alone tells whether it runs
      // along or against it.
      piece->AddCell(wire->GetCell(1), sense);
      raw->AddDomain(piece, 3);
    }
    // Nothing else needs to be called: the constructor fills result.
    VyrParallelSolver(factory_, &data, raw, sheet, 1, &ends, result, &references, false);
    EXPECT_EQ(result->GetNbDomains(), one.left);
  }
}

// A piece round a closed wire ends a little before its start, on the other side of a joint, or runs on past it.
TEST_F(CellsTest, ParallelSolverClosesWhatHasComeRound) {
  const VyrMathVector x(10, 0, 0), y(0, 20, 0);
  // The sheets are 0.003 apart, within the tolerance of 0.01 for the join, so the joint is an edge
  // with a small gap.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, x, y)),
                           Keep(MakeSheet(*factory_, {10.003, 0, 0}, x, y))};
  VyrBody* const shell = Keep(JoinSheets(sheets, 0.01));
  for (const bool runsOn : {false, true}) {
    // The open wire starts at x = 10 on the left sheet and comes back from the right only as far
    // as 10.006, so the gap lies between its ends.
    const double end = runsOn ? 10 : 10.006;
    std::vector<VyrMathPoint> corners{{10, 5, 0}, {5, 5, 0}, {5, 15, 0}, {15, 15, 0}, {15, 5, 0}};
    if (!runsOn) corners.emplace_back(end, 5, 0);
    VyrTopLayDownWiresOnShell layDown(factory_, &data_, nullptr, Keep(MakePolyline(*factory_, corners, runsOn)), shell);
    layDown.SetFreezeMode(0);
    layDown.Run();
    VyrBody* const raw = Keep(layDown.GetResult());
    VyrListPtrVyrVertex ends;
    if (runsOn) {
      VyrBody* const rest = Keep(MakePolyline(*factory_, {{10, 5, 0}, {9.995, 5.0003, 0}}));
      auto* const piece = static_cast<VyrWire*>(rest->GetDomain(1));
      // The overrun of about 0.005 must hang on a vertex of the ring, since to the solver only a
      // shared vertex connects the two.
      VyrTopologicalOperator(factory_, &data_).MergeVertices(CellsOf<VyrVertex>(raw)[1], piece->GetVertex(0));
      raw->AddDomain(piece, 3);
      ends = {piece->GetVertex(0), piece->GetVertex(1)};
    } else {
      auto* const ring = static_cast<VyrWire*>(raw->GetDomain(1));
      // An open wire of n edges has the vertices 0 to n, so these are its two ends.
      ends = {ring->GetVertex(0), ring->GetVertex(ring->GetNbCells())};
    }
    VyrBody* const result = Keep(factory_->CreateBody());
    VyrParallelSolver(factory_, &data_, raw, shell, 1, &ends, result, nullptr, false);
    ASSERT_EQ(result->GetNbDomains(), 1);
    // Whether the wire fell short or ran past its start, it must end as one closed wire.
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
  }
}
