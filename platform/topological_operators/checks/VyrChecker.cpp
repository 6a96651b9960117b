/*
 * Keeps what a check finds on one body and lists the cells involved without repeats, leaving out
 * diagnoses of kind kOther.
 */
#include "VyrChecker.h"

#include "VyrBody.h"
#include "VyrCell.h"

VyrChecker::VyrChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopOperator(factory, data), body_(body) {}

void VyrChecker::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputObject);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

// Counts from 0 and gives null outside the range. The pointer leads into diagnoses_, so clearing
// that ends it.
VyrCheckDiagnosis* VyrChecker::GetDiagnosis(int i) {
  return i >= 0 && i < GetNbDiagnoses() ? &diagnoses_[i] : nullptr;
}

void VyrChecker::GetInvalidIntersections(VyrListPtrVyrCell& cells) {
  for (const VyrCheckDiagnosis& diagnosis : diagnoses_) {
    if (diagnosis.IsKind(VyrCheckDiagnosis::kOther)) continue;
    VyrCell *first = nullptr, *second = nullptr;
    diagnosis.GetCells(first, second);
    cells.AppendIfAbsent(first);
    cells.AppendIfAbsent(second);
  }
}
