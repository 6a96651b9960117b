/*
 * Checks how wires relate to shells, to one another and to vertices: which wires bound a shell,
 * which wire ends are free, and in what order wires and vertices come. The bodies are built with
 * the factory_ of the shared fixture and the answers are compared with tables or index lists.
 * Where a test needs several wires in one body, it adds the domains of single polylines to an
 * empty one.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "SortVerticesAlongWire.h"
#include "TestBodies.h"
#include "VyrGetBoundingWires.h"
#include "VyrWireEndsOperator.h"

using WirePlaces = CellsTest;

TEST_F(WirePlaces, BoundingWiresRunWithTheShell) {
  struct {
    const char* what;
    VyrBody* shell;
    std::vector<int> edges;  // of each wire
    VyrMathPoint start;      // of the first one
  } const cases[] = {{"a sheet", MakeSheet(*factory_, {1, 2, 0}, {10, 0, 0}, {0, 5, 0}), {4}, {1, 2, 0}},
                     {"turned over", MakeSheet(*factory_, {1, 2, 0}, {0, 5, 0}, {10, 0, 0}), {4}, {1, 2, 0}},
                     {"a hole", MakeHoledSheet(*factory_, 20, 20, 5), {4, 2}, {0, 0, 0}},
                     {"a bend", MakeBend(*factory_), {10}, {0, 0, 0}},
                     {"a box", MakeFreeShells(MakeBox(*factory_, {}, 1, 2, 3)), {}, {}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    Keep(one.shell);
    VyrBody* border = nullptr;
    EXPECT_EQ(VyrGetBoundingWires(factory_, &data_, one.shell, border), 0);
    // The box is closed, so its list of edges is empty: the call still returns 0 but leaves border
    // null. The other shapes must give a border.
    ASSERT_EQ(border != nullptr, !one.edges.empty());
    if (!border) continue;
    Keep(border);
    EXPECT_EQ(FindFaults(border), "");
    ASSERT_EQ(border->GetNbDomains(), static_cast<int>(one.edges.size()));
    const auto* const first = static_cast<VyrWire*>(border->GetDomain(1));
    EXPECT_LT(first->GetVertex(0)->GetMathPoint().DistanceTo(one.start), 1e-9);
    for (int i = 1; i <= border->GetNbDomains(); ++i) {
      const auto* const wire = static_cast<VyrWire*>(border->GetDomain(i));
      EXPECT_TRUE(wire->IsClosed());
      // Domains count from 1, the table from 0. The holed sheet has its 4 outer edges first, then
      // 2 round the hole.
      EXPECT_EQ(wire->GetNbCells(), one.edges[i - 1]);
      for (int k = 1; k <= wire->GetNbCells(); ++k) {
        short sense, inShell;
        auto* const edge = static_cast<VyrEdge*>(wire->GetCell(k, &sense));
        VyrListPtrVyrCell faces;
        edge->GetBoundedCells(one.shell, faces);
        ShellOf(one.shell)->GetPosition(faces[1], &inShell);
        // The side of the edge in its face is multiplied by the sense of the face in the shell: a
        // side of -1 in a face held with -1 must appear as 1 in the wire.
        EXPECT_EQ(sense, edge->GetSideInFace(static_cast<VyrFace*>(faces[1])) * inShell) << "the shell is on its left";
      }
    }
  }
  VyrBody* none = nullptr;
  EXPECT_EQ(VyrGetBoundingWires(factory_, &data_, nullptr, none), 1);
}

TEST_F(WirePlaces, EndsAreFreeWhereNoWireGoesOn) {
  VyrBody* const wires = Keep(factory_->CreateBody());
  // Wire 2 begins 0.0004 beside the end of wire 1, near enough to go on from it, so neither of
  // these ends is free. Wires 1 and 3 start at the same point, yet both starts count as free. The
  // last wire is a closed triangle and has no free end.
  const std::vector<std::vector<VyrMathPoint>> polylines = {{{0, 0, 0}, {5, 0, 0}},
                                                            {{5, 0.0004, 0}, {9, 0, 0}},
                                                            {{0, 0, 0}, {0, 7, 0}},
                                                            {{20, 0, 0}, {21, 0, 0}, {20, 1, 0}}};
  for (const auto& points : polylines) {
    VyrBody* const wire = MakePolyline(*factory_, points, points.size() == 3);
    wires->AddDomain(wire->GetDomain(1), 3);
    factory_->Remove(wire);
  }
  std::vector<VyrWireEndRecord> ends;
  VyrWireEndsOperator(factory_, &data_, wires).GetFreeEnds(ends);
  std::vector<std::pair<int, int>> found;
  for (const VyrWireEndRecord& end : ends) found.emplace_back(end.wire, end.end);
  EXPECT_EQ(found, (std::vector<std::pair<int, int>>{{1, 0}, {3, 0}, {3, 1}, {2, 1}}));
}

TEST_F(WirePlaces, WiresAreSortedByTheirStarts) {
  const auto startAt = [](int edge, double parameter) { return VyrReportedWire{{parameter, nullptr}, {}, edge}; };
  const VyrReportedWire wires[] = {startAt(1, 7), startAt(2, 3), startAt(1, 9), startAt(2, 5)};
  std::vector<const VyrReportedWire*> order{nullptr, &wires[0], &wires[1], &wires[2], &wires[3]};
  std::ranges::sort(order, [](const auto* a, const auto* b) { return CompareRankThenParameter(a, b) < 0; });
  // Higher edges come first and, on the same edge, higher parameters: (2, 5), (2, 3), (1, 9), (1,
  // 7). A null entry goes to the end.
  EXPECT_EQ(order, (std::vector<const VyrReportedWire*>{&wires[3], &wires[1], &wires[2], &wires[0], nullptr}));
}

TEST_F(WirePlaces, VerticesAreSortedAlongWires) {
  VyrBody* const wires = Keep(factory_->CreateBody());
  for (const double y : {0.0, 5.0}) {
    VyrBody* const wire = MakePolyline(*factory_, {{0, y, 0}, {4, y, 0}, {9, y, 0}});
    wire->GetDomain(1)->Reverse();  // against its edges
    wires->AddDomain(wire->GetDomain(1), 3);
    factory_->Remove(wire);
  }
  std::vector<VyrVertex*> given;
  for (const double y : {0.0, 5.0}) {
    // Indices 0 to 3 lie at x = 0, 1, 3 and 9 on the first wire, 4 to 7 likewise on the second.
    // The points at 1 and 3 share an edge, so they need sorting within it.
    given.push_back(CellAt<VyrVertex>(wires, {0, y, 0}));
    for (const double x : {1.0, 3.0}) {
      given.push_back(CellsOf<VyrVertex>(LayDown(Keep(MakePointBody(*factory_, {x, y, 0})), wires))[1]);
    }
    given.push_back(CellAt<VyrVertex>(wires, {9, y, 0}));
  }
  given.push_back(CellsOf<VyrVertex>(Keep(MakePointBody(*factory_, {50, 0, 0})))[1]);
  const auto sort = [&](int direction) {
    std::vector<VyrVertexAlongWire> sorted;
    EXPECT_EQ(SortVerticesAlongWire(given.data(), static_cast<int>(given.size()), wires, direction, sorted), 0);
    std::vector<int> order;
    for (const VyrVertexAlongWire& place : sorted) order.push_back(place.vertex);
    return order;
  };
  EXPECT_EQ(sort(1), (std::vector<int>{7, 6, 5, 4, 3, 2, 1, 0, 8}));
  // The direction turns the order within a wire but not that of the wires: the second stays ahead
  // of the first. Index 8, on neither wire, is last both times.
  EXPECT_EQ(sort(-1), (std::vector<int>{4, 5, 6, 7, 0, 1, 2, 3, 8}));
}
