#pragma once
#include "VyrTopOperator.h"

// Debug check of a journal against a result: each result cell must come from an input cell through items, or be an
// untouched cell of an input of kind 33. A volume that no item names comes from where its faces come from.
class VyrTopCheckJournal : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopCheckJournal, VyrTopOperator)
  // Without a result body the copies are not checked.
  VyrTopCheckJournal(VyrTopOperator* checked, VyrGeoFactory* factory, const VyrTopData* withJournal, VyrBody* result);

  VyrBody* GetCheckedBody() const { return GetStoredResult(); }
  // Ask for all cells with (3, 1).
  void SetJournalCheckOption(int option, int on);
  // 0 when the journal is sound. With a list the check goes on to the end and appends all cells that come from nowhere.
  int Check(VyrListPtrVyrCell* unexplained = nullptr);
  // A line for each of these cells, behind the name of what was checked.
  static void Write(const VyrListPtrVyrCell& unexplained, const std::string& name, VyrKroOutput& out);
  static int CheckOn();

private:
  bool allCells_ = false;
};
