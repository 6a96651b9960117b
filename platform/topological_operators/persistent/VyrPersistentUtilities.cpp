/*
 * Builds a journal for an extraction by comparing the reported cells of the inputs with those of
 * the resulting body, without following the operation itself.
 */
#include "VyrPersistentUtilities.h"

#include "VyrAssocTable.h"
#include "VyrGMTopoUtilities.h"
#include "VyrKroJournalList.h"
#include "VyrPersistentCellInfra.h"
#include "VyrReportedCells.h"
#include "VyrVolume.h"

VyrKroJournalList* VyrPersistentUtilities::CreateKroJournalFromExtract(const VyrListPtrVyrPersistentBody& inputs,
                                                                       const VyrBody* body,
                                                                       const VyrPersistentCellInfra& infrastructure) {
  VyrListPtrVyrCell cells;
  VyrGetReportedCells(body, cells);
  VyrCellHashTable present, before;
  present.Insert(cells);
  for (VyrPersistentBody* const input : inputs) {
    before.Insert(*input->GetExpectedCellsForReporting_NoDeleteHashTable(infrastructure.GetThreadContext()));
  }

  auto* const journal = new VyrKroJournalList(infrastructure.GetSoftwareConfiguration());
  VyrAssocTable<VyrListPtrVyrGeometry, VyrCell> origins;
  for (VyrCell* const cell : before) {
    // A cell found on both sides counts as unchanged and gets no entry.
    if (present.Contains(cell)) continue;
    journal->ReportDeletion({cell});
    VyrListPtrVyrCell borders;
    VyrGMTopoUtilities::GetBoundaryCells(cell, borders);
    for (VyrCell* const border : borders) {
      // A border that shows up only now stems from the vanished cells it bounded. If two of them
      // share it, both become its parents in a single report.
      if (present.Contains(border) && !before.Contains(border)) origins[border].Append(cell);
    }
  }
  for (VyrCell* const cell : cells) {
    // A new volume bounds no vanished cell, so its own faces serve as its parents.
    if (cell->GetDimension() == 3 && !before.Contains(cell)) {
      VyrListPtrVyrCell faces;
      cell->GetAllCells(faces, 2);
      origins[cell].Append(faces);
    }
  }
  for (const auto& [cell, parents] : origins) journal->ReportCreation(parents, cell);
  return journal;
}
