#include "VyrTopCheckJournal.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrEnvironment.h"
#include "VyrHashTable.h"
#include "VyrReportedCells.h"

VyrTopCheckJournal::VyrTopCheckJournal(VyrTopOperator*, VyrGeoFactory* factory, const VyrTopData* withJournal,
                                       VyrBody* result)
    : VyrTopOperator(factory, withJournal, VyrBodyFreezeOff) {
  SetResult(result);
}

void VyrTopCheckJournal::SetJournalCheckOption(int option, int on) {
  constexpr int kAllCells = 3;
  if (option == kAllCells) allCells_ = on != 0;
}

int VyrTopCheckJournal::Check(VyrListPtrVyrCell* unexplained) {
  const VyrBody* const result = GetCheckedBody();
  const VyrKroJournalList* const journal = GetJournal();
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
  int answer = 0;
  for (VyrCell* cell : cells) {
    if (takenCells.Contains(cell)) continue;
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(cell, origins, 1);
    const auto isInput = [&](const VyrGeometry* origin) { return inputCells.Contains(origin); };
    if (std::any_of(origins.begin(), origins.end(), isInput)) continue;
    answer = 1;
    if (!unexplained) break;
    unexplained->Append(cell);
  }
  return answer;
}

int VyrTopCheckJournal::CheckOn() {
  return VyrKroDebugAvailable() && VyrMathDebug::_integerGetEnv("VyrTopCheckJournal") != 0;
}
