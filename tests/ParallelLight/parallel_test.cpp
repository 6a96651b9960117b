#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrTopParallel.h"

// Parallels of wires on shells, through the operator that hosts use.
class Parallel : public CellsTest {
protected:
  VyrBody* Offset(VyrBody* wire, VyrBody* shell, double distance, short side) {
    const double places[2] = {0, 1}, values[2] = {distance, distance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
    const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, own.get());
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data, wire, shell, tool.get()));
    EXPECT_EQ(op->Run(), 0);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const result = op->GetResult(journal.get());
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    EXPECT_EQ(result->IsLyingOn(shell), 2);
    CheckJournal(journal.get(), result, wire, shell);
    return result;
  }

private:
  // Every edge comes from the wire and the shell, and every free end is told.
  void CheckJournal(VyrKroJournalList* journal, VyrBody* result, VyrBody* wire, VyrBody* shell) {
    for (VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(edge, origins, 1);
      bool isOfWire = false;
      for (VyrGeometry* const origin : origins) {
        const auto* const cell = static_cast<VyrTopology*>(origin);
        isOfWire |= cell->IsIn(wire);
        EXPECT_TRUE(cell->IsIn(wire) || cell->IsIn(shell));
      }
      EXPECT_TRUE(isOfWire);
    }
    for (int i = 1; i <= result->GetNbDomains(); ++i) {
      VyrVertex *start, *end;
      result->GetDomain(i)->GetExtremities(start, end);
      VyrListPtrVyrKroJournal reports;
      EXPECT_TRUE(!start || journal->SearchReportsAbout(start, reports));
      EXPECT_TRUE(!end || journal->SearchReportsAbout(end, reports));
    }
  }
};

TEST_F(Parallel, OfSmoothWires) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const aslant = Keep(MakePolyline(*factory_, {{4, 1, 0}, {10, 7, 0}}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 10, 0}, {9, 10, 0}, {18, 10, 0}}));
  VyrBody* const circle = Keep(MakeArcs(*factory_, {}, 10, 0, Vyr2PI));
  VyrBody* const turn = Keep(
      MakeWireBody(*factory_, {factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(0, 0, 0)),
                               factory_->CreateCircle(VyrMathPlane({0, 5, 0}, {1, 0, 0}, {0, 1, 0}), 5, -VyrPIBY2, 0),
                               factory_->CreateLine(VyrMathPoint(5, 5, 0), VyrMathPoint(5, 15, 0))}));
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    double distance;
    short side;
    int nbEdges;
    double length;
  } cases[] = {{"over a bend", aslant, bend, 2, 1, 2, 5.899495 + 2.013625},
               {"a line", line, sheet, 3, 1, 2, 16},
               {"its other side", line, sheet, 3, -1, 2, 16},
               {"inside a circle", circle, sheet, 3, 1, 2, 7 * Vyr2PI},
               {"outside a circle", circle, sheet, 3, -1, 2, 13 * Vyr2PI},
               {"an arc", turn, sheet, 4, 1, 3, 20 + VyrPIBY2},
               {"an arc at its centre", turn, sheet, 5, 1, 2, 20},
               {"an arc beyond its centre", turn, sheet, 6, 1, 2, 18},
               {"around an arc", turn, sheet, 6, -1, 3, 20 + 11 * VyrPIBY2}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const result = Offset(one.wire, one.shell, one.distance, one.side);
    if (!result) {
      ADD_FAILURE() << "no result";
      continue;
    }
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_EQ(CellsOf<VyrEdge>(result).Size(), one.nbEdges);
    EXPECT_NEAR(MeasureLength(result), one.length, 1e-3);
  }
}
