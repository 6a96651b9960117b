/*
 * Two helpers on cells and journals: one tests whether a cell bounds a single cell of a body, the
 * other removes the items that speak solely of given cells.
 */
#include "VyrTopJournalUtilities.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrTopJournalTools.h"

bool VyrTopJournalUtilities::IsABordingTopology(const VyrCell* cell, const VyrBody* body) {
  return cell && body && cell->GetNbBoundedCells(body) == 1;
}

void VyrTopJournalUtilities::RemoveJournalsWhollyAboutCells(VyrKroJournalList* journal, const VyrCellHashTable* cells) {
  if (VyrIsMissing({journal, cells})) return;
  VyrListPtrVyrKroJournal items;
  VyrTopJournalTools::GetAllItemsWithoutTass(journal, items);
  for (VyrKroJournal* const entry : items) {
    VyrListPtrVyrGeometry objects;
    entry->GetItem()->GetFirstObjs(objects);
    entry->GetItem()->GetLastObjs(objects);
    objects.RemoveNulls();
    const auto isInTable = [&](const VyrGeometry* object) { return cells->Contains(object); };
    // A test of all objects is true for an empty list, so items without objects are kept
    // explicitly. One object outside the table keeps its item, too.
    if (objects.Size() == 0 || !std::all_of(objects.begin(), objects.end(), isInTable)) continue;
    journal->RemoveReport(entry->GetItem());
    entry->Release();
  }
}
