/*
 * Builds wires with gaps, breaks and very short edges and checks what WireHealer makes of them.
 * The healed wires go into a body of their own, so the raw wire is still there to be compared with
 * them. A journal links the two: a raw edge for which it knows no image counts as deleted.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "VyrHealerOperator.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"

class WireHealer : public CellsTest {
protected:
  // Segments along x between the given places. One that begins where the last one ended shares its vertex.
  VyrBody* MakeRawWire(const std::vector<std::pair<double, double>>& segments) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrWire* const wire = body->CreateWire();
    VyrVertex* last = nullptr;
    for (const auto& [from, to] : segments) {
      VyrEdgeCurve* const curve =
          factory_->CreateEdgeCurve({factory_->CreateLine(VyrMathPoint(from, 0, 0), VyrMathPoint(to, 0, 0))});
      VyrEdge* const edge = body->CreateEdge(curve);
      // Gives the edge two vertices of its own at first. Whether it shares one with the edge
      // before is decided next.
      BoundEdge(body, edge, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh());
      if (last && last->GetMathPoint().DistanceTo({from, 0, 0}) < 1e-9) {
        // Has to be fetched before SetVertex, after which the edge no longer leads to it. Only
        // places within 1e-9 are joined: 4 after 4 shares the vertex, while 4.0005 after 4 keeps
        // its own and leaves the gap to the healer.
        VyrVertex* const own = edge->GetStartVertex();
        edge->SetVertex(last, 1);
        factory_->Remove(own);
      }
      last = edge->GetEndVertex();
      wire->AddCell(edge);
    }
    body->AddDomain(wire, 3);
    return body;
  }
};

TEST_F(WireHealer, MakesCleanWires) {
  // The lengths show that curves keep their extent. Across the small gap they add up to 4 + 5.9995
  // = 9.9995, and without the short edge to 4 + 5.9996 = 9.9996. A gap of 1 is not bridged but
  // parts the wire in two, and a short edge alone beyond it leaves no wire at all.
  struct {
    const char* what;
    std::vector<std::pair<double, double>> segments;
    std::vector<int> edges;  // of each healed wire
    double length;
    int deleted;
  } const cases[] = {
      {"sound", {{0, 4}, {4, 10}}, {2}, 10, 0},
      {"a small gap", {{0, 4}, {4.0005, 10}}, {2}, 9.9995, 0},
      {"a short edge", {{0, 4}, {4, 4.0004}, {4.0004, 10}}, {2}, 9.9996, 1},
      {"short ends", {{0, 0.0004}, {0.0004, 4}, {4, 4.0004}}, {1}, 3.9996, 2},
      {"a break", {{0, 4}, {5, 7}, {7, 10}}, {1, 2}, 9, 0},
      {"a short edge beyond a break", {{0, 4}, {5, 5.0004}}, {1}, 4, 1},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const raw = MakeRawWire(one.segments);
    VyrBody* const into = Keep(factory_->CreateBody());
    VyrKroJournalList journal(level_);
    VyrTopData data(level_, &journal);
    VyrBody* healed = nullptr;
    VyrHealerOperator(factory_, &data, into).WireHealer(raw->GetDomain(1), raw, &healed);
    ASSERT_EQ(healed, into);
    EXPECT_EQ(FindFaults(healed), "");
    EXPECT_NEAR(MeasureLength(healed), one.length, 1e-9);
    ASSERT_EQ(healed->GetNbDomains(), static_cast<int>(one.edges.size()));
    for (int i = 1; i <= healed->GetNbDomains(); ++i) EXPECT_EQ(healed->GetDomain(i)->GetNbCells(), one.edges[i - 1]);

    VyrVertex *ends[2], *healedEnds[2], *unused;
    raw->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    healed->GetDomain(1)->GetExtremities(healedEnds[0], unused);
    healed->GetDomain(healed->GetNbDomains())->GetExtremities(unused, healedEnds[1]);
    // The outer vertices are to be those of the raw wire, even where the short edge at that end
    // was deleted.
    EXPECT_EQ(healedEnds[0], ends[0]);
    // The case of length 4 is left out: there the last raw edge vanishes together with its end,
    // and the healed wire ends at the break.
    EXPECT_TRUE(healedEnds[1] == ends[1] || one.length == 4);
    // The raw wire must keep all its edges, since the healer writes into the other body.
    EXPECT_EQ(raw->GetDomain(1)->GetNbCells(), static_cast<int>(one.segments.size()));
    int deleted = 0;
    for (VyrEdge* const edge : CellsOf<VyrEdge>(raw)) {
      VyrListPtrVyrGeometry images;
      journal.FindLasts(edge, images);
      deleted += !images.Size();
    }
    EXPECT_EQ(deleted, one.deleted);
  }
}
