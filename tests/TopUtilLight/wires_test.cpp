/*
 * Builds wires whose ends lie closer together than the resolution but have separate vertices, and
 * compares what two forms of healing make of them. The older form leaves the pieces apart and
 * reports the vertices where they meet; the newer one joins pieces into longer wires and reports
 * just the places where a branch remains. MakeWires supplies the bodies, and GetSizes reduces the
 * resulting wires to sorted numbers that a table can hold. The later tests call the helpers for
 * cutting, touching and sorting directly.
 */
#include "InnerNames.h"

// Wires that touch only geometrically, and what their healing makes of them.
#include "BodiesFromCells.h"
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "WireHealing.h"
#include "WireUtilities.h"

namespace {

class Wires : public CellsTest {
protected:
  // Polylines in one body, each a wire with vertices of its own.
  VyrBody* MakeWires(const std::vector<std::vector<VyrMathPoint>>& lines) {
    // Each line is first built as a body of its own, so points that coincide still get separate
    // vertices. Its cells then go into a wire of the common body.
    VyrBody* const body = Keep(factory_->CreateBody());
    for (const auto& line : lines) {
      VyrBody* const one = MakePolyline(*factory_, line);
      VyrDomain* const wire = one->GetDomain(1);
      VyrWire* const own = body->CreateWire();
      for (int i = 1; i <= wire->GetNbCells(); ++i) own->AddCell(wire->GetCell(i));
      body->AddDomain(own);
      // The helper body may go only now, when its cells already belong to the new wire.
      factory_->Remove(one);
    }
    return body;
  }
  static VyrListPtrVyrDomain DomainsOf(VyrBody* body) {
    VyrListPtrVyrDomain domains;
    body->GetAllDomains(domains, 1, 1);
    return domains;
  }
};

// Sizes of wires, rising, with a minus for closed ones.
std::vector<int> GetSizes(const VyrListPtrVyrDomain& wires) {
  // A closed wire of three edges beside a single edge gives {-3, 1}. Sorting makes the result
  // independent of the order in which healing lists the wires.
  std::vector<int> sizes;
  for (const VyrDomain* wire : wires) sizes.push_back(wire->IsClosed() ? -wire->GetNbCells() : wire->GetNbCells());
  std::sort(sizes.begin(), sizes.end());
  return sizes;
}

constexpr double kNear = 2e-4;  // below the resolution

struct Healing {
  const char* name;
  std::vector<std::vector<VyrMathPoint>> wires;
  std::vector<int> merged, joined;  // sizes of the wires after the older and the newer form
  // Vertices where wires still meet after healing, again for the older and then the newer form.
  int mergedJunctions, joinedJunctions;
};

// In the closed contour with a branch, three wires meet near (5, 0, 0) and two each near (5, 5, 0)
// and the origin. The older form keeps four wires of one edge and reports those 3 places. The
// newer one closes three edges into a contour, leaves the branch as a wire of 1 and reports only
// (5, 0, 0). An end that meets an inner vertex cuts the other wire there in both forms, so sizes 2
// and 1 become {1, 1, 1}. The line with a short end stays whole: near vertices within one wire are
// not merged.
const Healing kHealings[] = {
    {"apart", {{{0, 0, 0}, {5, 0, 0}}, {{9, 0, 0}, {14, 0, 0}}}, {1, 1}, {1, 1}, 0, 0},
    {"end to end", {{{0, 0, 0}, {5, 0, 0}}, {{5, kNear, 0}, {9, 4, 0}}}, {1, 1}, {2}, 1, 0},
    {"a closed contour in three pieces",
     {{{0, 0, 0}, {5, 0, 0}}, {{5, kNear, 0}, {5, 5, 0}}, {{5, 5, kNear}, {0, 0, kNear}}},
     {1, 1, 1},
     {-3},
     3,
     0},
    {"a line in three pieces, the middle one last",
     {{{0, 0, 0}, {5, 0, 0}}, {{9, 0, kNear}, {14, 0, 0}}, {{5, kNear, 0}, {9, 0, 0}}},
     {1, 1, 1},
     {3},
     2,
     0},
    {"end on an inner vertex",
     {{{0, 0, 0}, {5, 0, 0}, {9, 0, 0}}, {{5, kNear, 0}, {5, 7, 0}}},
     {1, 1, 1},
     {1, 1, 1},
     1,
     1},
    {"a closed contour with a branch",
     {{{0, 0, 0}, {5, 0, 0}}, {{5, kNear, 0}, {9, -4, 0}}, {{5, 0, kNear}, {5, 5, 0}}, {{5, 5, kNear}, {0, 0, kNear}}},
     {1, 1, 1, 1},
     {-3, 1},
     3,
     1},
    {"a line that comes back to itself",
     {{{0, 0, 0}, {5, 0, 0}, {9, 0, 0}}, {{9, kNear, 0}, {9, 5, 0}, {5, kNear, 0}}},
     {1, 1, 2},
     {-3, 1},
     2,
     1},
    {"a line with a short end", {{{0, 0, 0}, {5, 0, 0}, {5, kNear, 0}}}, {2}, {2}, 0, 0},
    {"the same twice", {{{0, 0, 0}, {5, 0, 0}}, {{0, kNear, 0}, {5, kNear, 0}}}, {1}, {1}, 2, 0},
};

}  // namespace

TEST_F(Wires, AreHealed) {
  for (const Healing& healing : kHealings) {
    // A copy, because the last form reverses it.
    auto lines = healing.wires;
    // Form 0 is the older healing, 1 the newer, and 2 the newer again with the wires in reverse
    // order, which must lead to the same sizes and junction count.
    for (const int form : {0, 1, 2}) {
      const bool newer = form > 0;
      SCOPED_TRACE(std::string(healing.name) + (newer ? ", newer form" : "") + (form == 2 ? ", other order" : ""));
      if (form == 2) std::reverse(lines.begin(), lines.end());
      // Healing changes the body, so each form starts from a fresh one.
      VyrBody* const body = MakeWires(lines);
      VyrListPtrVyrDomain wires = DomainsOf(body), removed;
      VyrListPtrVyrVertex junctions;
      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
      (newer ? HealWireTopology2 : HealWireTopology)(factory_, body, wires, journal.get(), level_, removed, junctions,
                                                     1);
      EXPECT_EQ(GetSizes(wires), newer ? healing.joined : healing.merged);
      EXPECT_EQ(junctions.Size(), newer ? healing.joinedJunctions : healing.mergedJunctions);
      // Positions count from 1, so 0 means that a removed wire is no longer in the list of
      // results.
      for (VyrDomain* wire : removed) EXPECT_EQ(wires.Locate(wire), 0);
    }
  }
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {4, 0, 0}, {0, 3, 0}));
  VyrListPtrVyrDomain shells{ShellOf(sheet)}, removed;
  VyrListPtrVyrVertex junctions;
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  // The list must hold wires; a shell in it is refused with an exception.
  EXPECT_THROW(HealWireTopology(factory_, sheet, shells, journal.get(), level_, removed, junctions, 0), VyrError);
}

// An edge that closes on its own vertex is parted.
TEST_F(Wires, OfOneClosedEdgeHaveTwoAfterwards) {
  for (const auto heal : {HealWireTopology, HealWireTopology2}) {
    VyrBody* const body = Keep(MakeArcs(*factory_, VyrMathAxis(), 3, 0, Vyr2PI, 1));
    VyrListPtrVyrDomain wires = DomainsOf(body), removed;
    VyrListPtrVyrVertex junctions;
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    heal(factory_, body, wires, journal.get(), level_, removed, junctions, 1);
    // One closed wire of two edges. The length below is still the full circle of radius 3, 2 * 3 *
    // pi, so parting the edge moves nothing.
    EXPECT_EQ(GetSizes(wires), std::vector{-2});
    EXPECT_NEAR(MeasureLength(body), 6 * VyrPI, 1e-9);
    EXPECT_EQ(FindFaults(body), "");
  }
}

// Two edges of one wire that were made from one face, but not by the same step.
TEST_F(Wires, HaveJunctionsWhereTheirOriginChanges) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {9, 0, 0}, {0, 3, 0}));
  VyrBody* const body = MakeWires({{{0, 0, 0}, {5, 0, 0}, {9, 0, 0}}});
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(body);
  // Both edges are reported as created from the same face, the first with step 1. With 1 for the
  // second edge too, nothing distinguishes them; with 2, the vertex between them at (5, 0, 0)
  // becomes a junction, although no other wire touches it.
  for (const int secondStep : {1, 2}) {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    const int steps[] = {1, secondStep};
    for (int i = 0; i < 2; ++i) {
      journal->Report(VyrKroJournal::Creation, {VyrCellsOf<VyrFace>(sheet)[1]}, {edges[i + 1]},
                      new VyrKroJournalInfo(steps[i]));
    }
    VyrListPtrVyrDomain wires = DomainsOf(body), removed;
    VyrListPtrVyrVertex junctions;
    HealWireTopology(factory_, body, wires, journal.get(), level_, removed, junctions, 1);
    EXPECT_EQ(junctions, secondStep == 1 ? VyrListPtrVyrVertex() : VyrListPtrVyrVertex{edges[1]->GetEndVertex()});
    // With 0 as the last argument no junctions are sought. The list may still hold the vertex from
    // the call before, so its being empty also shows that it is cleared.
    HealWireTopology(factory_, body, wires, journal.get(), level_, removed, junctions, 0);
    EXPECT_EQ(junctions.Size(), 0);
  }
}

TEST_F(Wires, AreCutAtInnerVertices) {
  VyrBody* const body = MakeWires({{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}, {5, 0, 0}}});
  auto* const wire = static_cast<VyrWire*>(DomainsOf(body)[1]);
  // Vertices count from 0 and edges from 1, so edge i arrives at vertex i and edge i + 1 leaves
  // it. At vertex 2 of five edges these are edges 2 and 3, and the pieces have 2 and 3 edges. At
  // either end one of the two is missing and nothing is cut.
  struct {
    int vertex;
    bool leaves, arrives;
    std::vector<int> pieces;
  } const cases[] = {{0, true, false, {}}, {2, true, true, {2, 3}}, {5, false, true, {}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.vertex);
    VyrVertex* const vertex = wire->GetVertex(c.vertex);
    VyrEdge *leaving = nullptr, *arriving = nullptr;
    GetEdgeFromWire(level_, body, wire, vertex, leaving, arriving, factory_);
    EXPECT_EQ(leaving, c.leaves ? wire->GetCell(c.vertex + 1) : nullptr);
    EXPECT_EQ(arriving, c.arrives ? wire->GetCell(c.vertex) : nullptr);
    VyrListPtrVyrDomain pieces;
    // The following case asks the same wire for its fifth edge, so cutting must leave the original
    // wire intact.
    EXPECT_EQ(SplitWireWithVertex(body, factory_, level_, wire, vertex, pieces), c.pieces.size());
    EXPECT_EQ(GetSizes(pieces), c.pieces);
    for (VyrDomain* piece : pieces) EXPECT_TRUE(piece->IsIn(body));
  }
}

TEST_F(Wires, TellWhereTheyTouch) {
  VyrBody* const body =
      MakeWires({{{0, 0, 0}, {5, 0, 0}, {9, 0, 0}}, {{5, kNear, 0}, {5, 7, 0}}, {{0, 8, 0}, {3, 8, 0}}});
  VyrListPtrVyrDomain wires = DomainsOf(body);
  VyrWire* wire[3];
  for (int i = 0; i < 3; ++i) wire[i] = static_cast<VyrWire*>(wires[i + 1]);
  VyrWire* other = nullptr;
  VyrVertex* at = nullptr;
  const double tolerance = factory_->GetResolution();
  // The start of the second wire is 2e-4 away from an inner vertex of the first, so that wire and
  // that vertex come back through the two output arguments.
  EXPECT_TRUE(
      ShouldMergeVertexInWire(level_, body, wires, wire[1], wire[1]->GetVertex(0), tolerance, other, at, factory_));
  EXPECT_EQ(other, wire[0]);
  EXPECT_EQ(at, wire[0]->GetVertex(1));
  EXPECT_FALSE(
      ShouldMergeVertexInWire(level_, body, wires, wire[2], wire[2]->GetVertex(0), tolerance, other, at, factory_));
  VyrListPtrVyrVertex vertices, shared;
  VyrListPtrVyrWire owners;
  GetAllVerticesFromWires(wires, vertices, owners, shared);
  // Three, two and two vertices make 7, with one owner for each. The near pair at (5, 0, 0) is not
  // shared, because only a vertex that wires really have in common counts.
  EXPECT_EQ(vertices.Size(), 7);
  EXPECT_EQ(owners.Size(), 7);
  EXPECT_EQ(shared.Size(), 0);

  auto* const edge = static_cast<VyrEdge*>(wire[0]->GetCell(1));
  VyrMathPoint start, end(5, 0, 0);
  EXPECT_EQ(AreReflectLineEdgesConfused(level_, edge, edge, tolerance), 1);
  // Two edges that merely have an end in common are not confused; an edge compared with itself is.
  EXPECT_EQ(AreReflectLineEdgesConfused(level_, edge, static_cast<VyrEdge*>(wire[0]->GetCell(2)), tolerance), 0);
  EXPECT_TRUE(IsWrongMerge(level_, edge, wire[0]->GetVertex(0), start, tolerance));
  EXPECT_FALSE(IsWrongMerge(level_, edge, wire[0]->GetVertex(0), end, tolerance));
}

TEST_F(Wires, EdgesAreSortedIntoChains) {
  VyrBody* const body = MakeWires({{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {{7, 0, 0}, {8, 0, 0}}});
  const VyrListPtrVyrEdge e = VyrCellsOf<VyrEdge>(body);
  // The edges arrive out of order, and sorting restores each chain from start to end. The groups
  // run parallel to the sorted list and number the chains, so 1, 1, 1, 2 says that the fourth edge
  // stands alone.
  VyrListPtrVyrEdge mixed{e[2], e[4], e[1], e[3]}, sorted;
  VyrRawCollint groups;
  SortEdges(mixed, sorted, groups);
  EXPECT_EQ(sorted, (VyrListPtrVyrEdge{e[1], e[2], e[3], e[4]}));
  EXPECT_EQ(groups, (VyrRawCollint{1, 1, 1, 2}));
  EXPECT_EQ(IsLinkedWithAnotherEdge(e[2], 1, sorted, groups), e[3]);
  EXPECT_EQ(IsLinkedWithAnotherEdge(e[2], -1, sorted, groups), e[1]);
  // The next entry in the sorted list is e[4], but it belongs to group 2, so the chain ends here.
  // The sign chooses the direction, and 0 is refused below.
  EXPECT_EQ(IsLinkedWithAnotherEdge(e[3], 1, sorted, groups), nullptr);
  EXPECT_THROW(IsLinkedWithAnotherEdge(e[3], 0, sorted, groups), VyrError);
}
