#pragma once
#include <functional>
#include <memory>
#include <string>

#include "CellsTest.h"
#include "VyrHybOperatorImp.h"
#include "VyrKroJournalList.h"

// Runs operators as a host does. Each result must pass the body checker, each input stay as it was, and the
// journal tell for each cell of the result from which cells of the inputs it comes.
class HybridTest : public CellsTest {
protected:
  // Data with a new journal, for the maker of the next operator.
  VyrTopData* NewData();
  // Null when the operator gives no body.
  VyrBody* Run(VyrTopOperator& op, const VyrListPtrVyrBody& inputs);
  // Runs the operator, and again from its record: options, result and output must be the same.
  void ExpectSameReplay(VyrHybOperatorImp& op, const VyrListPtrVyrBody& inputs);

  // Of the last operator.
  VyrRef<VyrKroJournalList> journal_;

private:
  void CheckJournal(const VyrListPtrVyrBody& inputs, const VyrBody* result);
};
