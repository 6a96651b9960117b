/*
 * Tests whether the cells of a result can be traced back to the input bodies through the journal.
 * Check gathers two sets of input cells: those that may appear in the result untouched, and those
 * at which a trace through the journal may end. It then asks for each result cell whether it is in
 * the first set or leads to the second, and a volume may also pass by its faces. Write turns the
 * cells that failed into text.
 */
#include "VyrTopCheckJournal.h"

#include <unordered_set>

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrEnvironment.h"
#include "VyrHashTable.h"
#include "VyrKroJournalItem.h"
#include "VyrKroOutput.h"
#include "VyrReportedCells.h"

namespace {

// The journal may go back further than to the cells: a host keeps one for many runs. Then they stand on the way.
bool ComesFrom(const VyrCellHashTable& cells, VyrGeometry* object, const VyrKroJournalList& journal) {
  VyrListPtrVyrGeometry origins;
  journal.FindFirsts(object, origins, 1);
  if (std::ranges::any_of(origins, [&](const VyrGeometry* origin) { return cells.Contains(origin); })) return true;
  // When the direct question fails, the reports are walked backwards from the object. The set of
  // seen objects ends the walk even if reports lead in a circle.
  std::vector<VyrGeometry*> pending{object};
  std::unordered_set<const VyrGeometry*> seen{object};
  while (!pending.empty()) {
    const VyrGeometry* const made = pending.back();
    pending.pop_back();
    VyrListPtrVyrKroJournal reports;
    journal.SearchReportsAbout(made, reports);
    for (VyrKroJournal* const report : reports) {
      VyrListPtrVyrGeometry firsts, lasts;
      report->GetItem()->GetLastObjs(lasts);
      // A report that has the object among its first objects tells what became of it, not where it
      // comes from, and is passed over.
      if (!lasts.Locate(made)) continue;
      report->GetItem()->GetFirstObjs(firsts);
      for (VyrGeometry* const first : firsts) {
        if (cells.Contains(first)) return true;
        if (first && seen.insert(first).second) pending.push_back(first);
      }
    }
  }
  return false;
}

}  // namespace

VyrTopCheckJournal::VyrTopCheckJournal(VyrTopOperator*, VyrGeoFactory* factory, const VyrTopData* withJournal,
                                       VyrBody* result)
    : VyrTopOperator(factory, withJournal, VyrBodyFreezeOff) {
  SetResult(result);
}

void VyrTopCheckJournal::SetJournalCheckOption(int option, int on) {
  // Options other than 3 are ignored, and (3, 0) goes back to the reported cells.
  constexpr int kAllCells = 3;
  if (option == kAllCells) allCells_ = on != 0;
}

int VyrTopCheckJournal::Check(VyrListPtrVyrCell* unexplained) {
  const VyrBody* const result = GetCheckedBody();
  const VyrKroJournalList* const journal = GetJournal();
  // Without a result or a journal there is nothing to compare, and the answer is 0 as for a sound
  // journal.
  if (!result || !journal) return 0;
  VyrListPtrVyrBody taken, consulted;
  ReadInputBodies(taken, consulted);
  VyrCellHashTable takenCells, inputCells;
  for (const VyrBody* body : taken) {
    VyrListPtrVyrCell cells;
    body->GetAllCells(cells);
    takenCells.Insert(cells);
  }
  VyrListPtrVyrBody all;
  GetInputBodies(all);
  for (const VyrBody* body : all) {
    VyrListPtrVyrCell cells;
    body->GetAllCells(cells);
    inputCells.Insert(cells);
  }

  VyrListPtrVyrCell cells;
  allCells_ ? result->GetAllCells(cells) : VyrGetReportedCells(result, cells);
  const auto isFromInput = [&](VyrCell* cell) {
    return takenCells.Contains(cell) || ComesFrom(inputCells, cell, *journal);
  };
  const auto hasSkinFromInput = [&](const VyrCell* cell) {
    VyrListPtrVyrCell faces;
    if (cell->GetDimension() == 3) cell->GetAllCells(faces, 2);
    // The size is asked first because all_of is true for an empty list: cells that are not volumes
    // would pass otherwise.
    return faces.Size() > 0 && std::ranges::all_of(faces, isFromInput);
  };
  int answer = 0;
  for (VyrCell* cell : cells) {
    if (isFromInput(cell) || hasSkinFromInput(cell)) continue;
    answer = 1;
    // Without a list the first failure settles the answer.
    if (!unexplained) break;
    unexplained->Append(cell);
  }
  return answer;
}

void VyrTopCheckJournal::Write(const VyrListPtrVyrCell& unexplained, const std::string& name, VyrKroOutput& out) {
  for (const VyrCell* const cell : unexplained) {
    // With the name "cut", a face of tag 12 gives "cut: cell 12 of dimension 2 comes from no
    // input".
    out << name << (name.empty() ? "" : ": ") << "cell " << cell->GetTag() << " of dimension " << cell->GetDimension()
        << " comes from no input\n";
  }
}

int VyrTopCheckJournal::CheckOn() {
  return VyrKroDebugAvailable() && VyrMathDebug::_integerGetEnv("VyrTopCheckJournal") != 0;
}
