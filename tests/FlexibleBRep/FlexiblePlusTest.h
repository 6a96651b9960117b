/*
 * Fixture for tests of the FlexiblePlus operator. Its constructor puts one journal into the shared
 * operator data, so the operators from MakeOperator are created with it; MakeFrozen completes a
 * body before it is kept.
 */
#pragma once
#include "CellsTest.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrTopFlexiblePlus.h"

inline VyrMathTransformation Shift(const VyrMathVector& by) {
  return {VyrMath3x3Matrix(), by};
}

class FlexiblePlusTest : public CellsTest {
protected:
  FlexiblePlusTest() { data_.SetJournal(journal_.get()); }

  std::unique_ptr<VyrTopFlexiblePlus> MakeOperator(VyrBody* body) {
    return std::unique_ptr<VyrTopFlexiblePlus>(VyrCreateFlexiblePlusOperator(factory_, &data_, body));
  }
  VyrBody* MakeFrozen(VyrBody* body) {
    body->Completed(1);
    return Keep(body);
  }

  VyrRef<VyrKroJournalList> journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
};
