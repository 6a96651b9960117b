// What bounds what, on cells without geometry.
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "BareCells.h"
#include "FactoryGuard.h"
#include "VyrBorderIterator.h"
#include "VyrBoundedIterator.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroRunScope.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrShell.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"
#include "VyrVolume.h"
#include "VyrWire.h"

namespace {
// Shells are given here as lists of corner numbers. Faces that name the same corners share the
// vertices and edges between them, which is what joins the faces of a shell.
class Cells : public FactoryTest {
protected:
  // The shell joins the body before it has any faces. An empty list gives an empty shell, to which
  // a test can then add faces with senses of its own.
  VyrShell* MakeShell(VyrBody* body, BareCells& cells, const std::vector<std::vector<int>>& faces) {
    VyrShell* const shell = body->CreateShell();
    body->AddDomain(shell);
    for (const std::vector<int>& corners : faces) shell->AddCell(cells.Face(corners));
    return shell;
  }

  // The walk is used up to the null at its end, so the iterator has to be reset before it is
  // listed again. An edge gives e and anything else gives f.
  static std::string List(VyrVertexIterator& around) {
    std::string names;
    while (const VyrCell* cell = around.Next()) names += cell->GetDimension() == 1 ? 'e' : 'f';
    return names;
  }
};

// Two neighbouring faces run their common edge in opposite directions: the edge 1 5 goes from 1 to
// 5 in {0, 1, 5, 4} and from 5 to 1 in {1, 2, 6, 5}. Turning one list around would break the
// coherence that the test expects.
const std::vector<std::vector<int>> kBox = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4},
                                            {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};
}  // namespace

TEST_F(Cells, BoxIsClosedAndWalkedAroundEachCorner) {
  VyrBody* const body = Keep(factory_->CreateBody());
  BareCells cells(body);
  VyrShell* const shell = MakeShell(body, cells, kBox);
  int vertices, edges, faces, volumes;
  body->CountCells(vertices, edges, faces, volumes);
  EXPECT_EQ(std::vector({vertices, edges, faces, volumes}), std::vector({8, 12, 6, 0}));
  EXPECT_TRUE(shell->IsClosed());
  VyrEdge* const edge = cells.Edge(1, 5);
  EXPECT_EQ(edge->GetNbBoundedCells(body), 2);
  short first, second;
  VyrBoundedIterator faces15(edge, body);
  faces15.Next(&first);
  faces15.Next(&second);
  EXPECT_EQ(first, -second) << "a coherent shell runs through each edge both ways";
  // Three faces and three edges meet at corner 5, so a full turn lists them alternately, six cells
  // in all. The caller owns the iterator.
  std::unique_ptr<VyrVertexIterator> around(cells.Vertex(5)->CreateRadialIterator(body, nullptr));
  EXPECT_EQ(List(*around), "efefef");

  // Cells of a shell count from 1, so the fourth is {1, 2, 6, 5}, one of the two faces at the edge
  // 1 5.
  Keep(shell->GetCell(4));
  shell->RemoveCell(4);
  EXPECT_FALSE(shell->IsClosed());
  EXPECT_EQ(edge->GetNbBoundedCells(body), 1);
  EXPECT_EQ(edge->GetNbBoundedCells(nullptr), 2) << "the face still lives outside the body";
  // Without the removed face the turn about corner 5 is open: it begins and ends with an edge and
  // has two faces between its three edges.
  around->Reset(cells.Vertex(5));
  EXPECT_EQ(List(*around), "efefe");
}

// Whatever order and direction the edges come in, with or without a sense.
TEST_F(Cells, AWireIsChainedFromItsEdges) {
  for (const bool isClosed : {true, false}) {
    VyrBody* const body = Keep(factory_->CreateBody());
    BareCells cells(body);
    VyrWire* const wire = body->CreateWire();
    body->AddDomain(wire);
    // A sense of 2 leaves the direction open, to be settled by Completed. Only the edge 4 3 comes
    // with a sense of its own.
    wire->AddCell(cells.Edge(4, 5), 2);
    wire->AddCell(cells.Edge(2, 1), 2);
    wire->AddCell(cells.Edge(4, 3), -1);
    wire->AddCell(cells.Edge(2, 3), 2);
    wire->AddCell(cells.Edge(1, isClosed ? 5 : 0), 2);
    wire->Completed();
    EXPECT_EQ(wire->IsClosed(), isClosed);
    std::set<const VyrVertex*> met;
    for (int i = 1; i <= 5; ++i) {
      short sense = 0;
      const auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i, &sense));
      // Vertices count from 0 and edges from 1, so edge i runs from vertex i - 1 to vertex i. A
      // sense of -1 swaps the ends of the edge.
      EXPECT_EQ(wire->GetVertex(i - 1), sense == 1 ? edge->GetStartVertex() : edge->GetEndVertex());
      // Vertex 0 is left out. A closed wire comes back to it as vertex 5, and an open one has six
      // vertices, so either way five different ones are met.
      met.insert(wire->GetVertex(i));
    }
    EXPECT_EQ(met.size(), 5u);
  }
}

// A ring with a tail that leaves it, or leads into it, and an eight; each with senses that were given to all edges, to
// the first two or to none.
TEST_F(Cells, AWireThatMeetsItselfIsChainedFromAnyOrder) {
  using Ways = std::vector<std::pair<int, int>>;
  const Ways ring{{1, 2}, {2, 3}, {3, 1}};
  for (const Ways& rest : {Ways{{1, 4}}, Ways{{4, 1}}, Ways{{1, 4}, {4, 5}, {5, 1}}}) {
    // Six covers the longest case, a ring of three edges with a second ring of three, so there all
    // edges have a sense.
    for (const int nbGiven : {6, 2, 0}) {
      Ways ways = ring;
      ways.insert(ways.end(), rest.begin(), rest.end());
      // The permutations run in ascending order and stop after the last one, so starting from an
      // unsorted list would leave some out. Four edges give 24 orders and six give 720.
      std::sort(ways.begin(), ways.end());
      do {
        VyrBody* const body = Keep(factory_->CreateBody());
        BareCells cells(body);
        VyrWire* const wire = body->CreateWire();
        body->AddDomain(wire);
        // The number of cells is read before the edge is added, so with nbGiven at 2 the first two
        // edges get sense 1 and the later ones get 2.
        for (const auto& [from, to] : ways) wire->AddCell(cells.Edge(from, to), wire->GetNbCells() < nbGiven ? 1 : 2);
        wire->Completed();
        for (int i = 1; i <= wire->GetNbCells(); ++i) {
          short sense = 0;
          const auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i, &sense));
          ASSERT_EQ(wire->GetVertex(i - 1), sense == 1 ? edge->GetStartVertex() : edge->GetEndVertex()) << nbGiven;
        }
      } while (std::next_permutation(ways.begin(), ways.end()));
    }
  }
}

TEST_F(Cells, ALongWireKeepsItsOrderWhileEdgesComeAndGo) {
  VyrBody* const body = Keep(factory_->CreateBody());
  BareCells cells(body);
  constexpr int kEdits = 400;
  // The second wire holds each edge throughout, so an edge taken out of the first one still
  // belongs to a domain of the body and can be compared by its pointer.
  VyrWire *const wire = body->CreateWire(), *const all = body->CreateWire();
  for (VyrWire* const one : {wire, all}) body->AddDomain(one);
  for (int i = 0; i < kEdits; ++i) all->AddCell(cells.Edge(i, i + 1));
  std::vector<VyrCell*> order;
  // The fixed seed gives the same edits on each run, so a failure can be repeated.
  std::mt19937 dice(7);
  for (int i = 0; i < kEdits; ++i) {
    // This removal waits until there are more than 30 edges. Up to then a round adds one edge and
    // takes out about half a one on average, so the wire grows.
    if (order.size() > 30 && dice() % 2) {
      const auto gone = dice() % order.size();
      wire->RemoveCell(static_cast<int>(gone) + 1);
      order.erase(order.begin() + gone);
    }
    // Often where the last one went.
    const auto place = dice() % 3 ? order.size() / 2 : dice() % (order.size() + 1);
    if (dice() % 2 && place < order.size()) {
      wire->RemoveCell(static_cast<int>(place) + 1);
      order.erase(order.begin() + place);
    }
    VyrCell* const edge = cells.Edge(i, i + 1);
    // Places in the vector count from 0 and those in the wire from 1. A place equal to the size of
    // the vector appends the edge.
    wire->AddCell(edge, 1, static_cast<int>(place) + 1);
    order.insert(order.begin() + place, edge);
    // The wire is read in rounds 0, 3, 6 and so on, so up to nine edits, three in each round, pile
    // up between two checks.
    if (i % 3) continue;  // what reads the order also tidies it
    for (std::size_t k = 0; k < order.size(); ++k) {
      ASSERT_EQ(wire->GetCell(static_cast<int>(k) + 1), order[k]) << i;
      ASSERT_EQ(wire->GetPosition(order[k]), static_cast<int>(k) + 1) << i;
    }
  }
}

TEST_F(Cells, FacesWithoutASenseAreFittedOrTurnedOver) {
  for (const bool isTurned : {false, true}) {
    VyrBody* const body = Keep(factory_->CreateBody());
    BareCells cells(body);
    VyrShell* const shell = MakeShell(body, cells, {});
    // Both faces run the edge 2 5 from 2 to 5, so next to a neighbour with sense 1 this one can
    // only be fitted with -1. Reverse is expected to end with -1 for both: the given sense flips,
    // and the open one is not fitted to it.
    shell->AddCell(cells.Face({1, 2, 5, 4}), 2);
    shell->AddCell(cells.Face({2, 5, 6, 3}), 1);
    isTurned ? shell->Reverse() : shell->Completed();
    short senses[2] = {0, 0};
    for (int i : {0, 1}) shell->GetCell(i + 1, &senses[i]);
    EXPECT_EQ(senses[0], -1);
    EXPECT_EQ(senses[1], isTurned ? -1 : 1);
  }
}

// Three faces at the edge 0 1: the walk about 0 needs two fans.
TEST_F(Cells, AWalkStartsThroughEachFaceOfAnEdgeAndGoesOnToAnotherBody) {
  VyrBody* const body = Keep(factory_->CreateBody());
  BareCells cells(body);
  VyrShell* const shell = MakeShell(body, cells, {{0, 1, 2}, {0, 1, 3}, {0, 1, 4}});
  VyrVertexIterator around(cells.Vertex(0), nullptr, nullptr);
  for (int i = 1; i <= 3; ++i) {
    around.StartAt(cells.Edge(0, 1), static_cast<VyrFace*>(shell->GetCell(i)));
    EXPECT_EQ(around.Next(), cells.Edge(0, 1));
    EXPECT_EQ(around.Next(), shell->GetCell(i));
    // Face i has the corners 0, 1 and i + 1, so after the edge 0 1 and the face the walk leaves by
    // the edge from 0 to i + 1.
    EXPECT_EQ(around.Next(), cells.Edge(0, i + 1));
  }
  VyrBody* const other = Keep(factory_->CreateBody());
  MakeShell(other, cells, {{0, 1, 5}});
  // A null vertex keeps the walk about vertex 0 and changes only the body. One face of the other
  // body meets that vertex, between two edges.
  around.Reset(nullptr, other);
  EXPECT_EQ(List(around), "efe");
}

TEST_F(Cells, AnEdgeInsideAFaceIsNoBorderOfIt) {
  VyrBody* const body = Keep(factory_->CreateBody());
  BareCells cells(body);
  VyrShell* const shell = MakeShell(body, cells, {{0, 1, 2}});
  VyrLoop* const inside = body->CreateLoop(2);
  inside->AddCell(cells.Edge(3, 4));
  shell->GetCell(1)->AddDomain(inside);
  VyrListPtrVyrCell border;
  body->GetBorderOfCells({shell->GetCell(1)}, border);
  // The edge 3 4 belongs to the face through a loop that lies in it, and so must be missing here.
  // The three others are expected in the order of the corners.
  EXPECT_EQ(border, (VyrListPtrVyrCell{cells.Edge(0, 1), cells.Edge(1, 2), cells.Edge(2, 0)}));
}
