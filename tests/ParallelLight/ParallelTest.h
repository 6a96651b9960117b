/*
 * Offsets wires on shells and checks, besides the geometry, what the journal tells about the
 * result. The operator is made with one journal and hands its result over with a second one, which
 * is then compared with the wire, the shell and the new line. Corners are rounded on request by a
 * corner tool put between distance tool and operator. Further helpers build the shells to work on.
 */
#pragma once
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "ParallelsTest.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrHybTrim.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroReplayContext.h"
#include "VyrLayDownOperator.h"
#include "VyrRemoveLocated.h"
#include "VyrTopJournalTools.h"
#include "VyrTopParallelCx2.h"

// Parallels of wires on shells, through the operator that hosts use.
class Parallel : public ParallelsTest {
protected:
  // Without rounding the operator is made straight from the distance tool. With it the shell and
  // the journal's data go into the corner tool, and the operator is given only that tool and the
  // wire.
  std::unique_ptr<VyrTopParallel> Make(VyrBody* wire, VyrBody* shell, double distance, short side,
                                       VyrKroJournalList* journal = nullptr, bool isRounded = false) {
    const double places[2] = {0, 1}, values[2] = {distance, distance};
    VyrLaw* const law = Keep(factory_->CreateInterpolatedLaw(2, places, values));
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law));
    VyrTopData data(level_, journal);
    if (!isRounded)
      return std::unique_ptr<VyrTopParallel>(VyrCreateTopParallel(factory_, &data, wire, shell, tool.get()));
    const std::unique_ptr<VyrExtrapolParallelTool> corners(
        CreateExtrapolParallelTool(factory_, &data, tool.get(), shell, VyrExtrapolCorner));
    return std::unique_ptr<VyrTopParallel>(VyrCreateTopParallel(corners.get(), wire));
  }

  VyrBody* Offset(VyrBody* wire, VyrBody* shell, double distance, short side, bool isRounded = false) {
    // This journal belongs to the operator's own data. The one made below is passed when the
    // result is fetched, and only that one is checked.
    const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    const std::unique_ptr<VyrTopParallel> op = Make(wire, shell, distance, side, own.get(), isRounded);
    // The setting has to be made before the run that it is meant for.
    op->SetPLineSimplif(isSimplified_);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const result = Run(*op, shell, journal.get());
    if (result) CheckJournal(journal.get(), result, wire, shell);
    return result;
  }

  // One shell of sheets that do not quite meet.
  VyrBody* Join(const VyrListPtrVyrBody& sheets) {
    for (VyrBody* const sheet : sheets) Keep(sheet);
    // The qualified name is needed because this class's Join hides the one of the base.
    return ParallelsTest::Join(sheets, 0.1);
  }

  // The shell of a plate with its top at 0, with a boss on it or a pocket in it.
  VyrBody* MakePlate(VyrBody* tool, bool isPocket = false, double half = 40) {
    // With half = 40 the box starts at (-40, -40, -20) and measures 80 by 80 by 20, so its top is
    // at -20 + 20 = 0.
    VyrBody* const plate =
        Keep(MakeFreeShells(MakeBox(*factory_, {-half, -half, -half / 2}, 2 * half, 2 * half, half / 2)));
    return Cut(plate, tool, isPocket ? NEGATIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE);
  }

  // Read by Offset just before the run; an operator taken directly from Make doesn't get it.
  bool isSimplified_ = false;

private:
  // Every edge comes from the wire and the shell, every free end is told, and nothing that has gone.
  void CheckJournal(VyrKroJournalList* journal, VyrBody* result, VyrBody* wire, VyrBody* shell) {
    for (VyrEdge* const edge : CellsOf<VyrEdge>(result)) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(edge, origins, 1);
      bool isOfWire = false;
      for (VyrGeometry* const origin : origins) {
        const auto* const cell = static_cast<VyrTopology*>(origin);
        // One origin in the wire is enough for the edge, and others may be in the shell. An origin
        // in neither fails at once.
        isOfWire |= cell->IsIn(wire);
        EXPECT_TRUE(cell->IsIn(wire) || cell->IsIn(shell));
      }
      EXPECT_TRUE(isOfWire);
      VyrListPtrVyrKroJournal reports;
      journal->SearchReportsAbout(edge, reports);
      // A new edge may only be reported as created, not as a modification of something else.
      for (VyrKroJournal* const report : reports) EXPECT_EQ(report->GetItem()->GetType(), VyrKroJournal::Creation);
    }
    // Domains count from 1. An extremity that is null needs no report; any other must have at
    // least one.
    for (int i = 1; i <= result->GetNbDomains(); ++i) {
      VyrVertex *start, *end;
      result->GetDomain(i)->GetExtremities(start, end);
      VyrListPtrVyrKroJournal reports;
      EXPECT_TRUE(!start || journal->SearchReportsAbout(start, reports));
      EXPECT_TRUE(!end || journal->SearchReportsAbout(end, reports));
    }
    VyrListPtr<VyrKroJournal> items;
    VyrListPtrVyrGeometry copies;
    VyrTopJournalTools::GetAllItemsWithoutTass(journal, items);
    for (VyrKroJournal* const item : items) {
      // Only active items that tell of a copy from another body are gathered, since these link the
      // input bodies to the result.
      if (item->IsActive() && item->GetType() == VyrKroJournal::CopyOfOtherBody) item->GetItem()->GetLastObjs(copies);
    }
    // The result must be found twice, once for the wire and once for the shell. The size of 2 then
    // leaves no room for a link to any other body.
    EXPECT_EQ(std::ranges::count(copies, result), 2) << "wire and shell lead to the result";
    EXPECT_EQ(copies.Size(), 2);
    VyrListPtrVyrCell cells;
    wire->GetAllCells(cells);
    shell->GetAllCells(cells);
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrGeometry lasts;
      // A cell with no successor passes, as none_of is true for an empty list. What fails is a
      // successor that has been deleted.
      for (const int request : {0, 4}) journal->FindLasts(cell, lasts, request);
      EXPECT_TRUE(std::ranges::none_of(lasts, [](const VyrGeometry* last) { return last->IsDeleted(); }));
    }
  }
};
