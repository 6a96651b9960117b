/*
 * Runs the body checker on a body, or on chosen cells of it, and keeps the diagnoses as results of
 * its own. The checker lives only as long as RunOperator, so the later questions about soundness,
 * faulty cells and results are answered from faults_ and hasRun_.
 */
#include "VyrTopVoBOperator.h"

#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrIsMissing.h"

VyrTopVoBOperator::VyrTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                     const VyrKroVoBCheckOptions& options)
    : VyrTopOperator(factory, data), body_(body), options_(options) {}

// Copies the list, so later changes to the caller's have no effect. Null takes back an earlier
// choice.
void VyrTopVoBOperator::SetCellsToCheck(VyrListPtrVyrCell* cells) {
  cells_ = cells ? *cells : VyrListPtrVyrCell();
}

void VyrTopVoBOperator::SetPreviousValidBody(VyrBody* body) {
  previous_ = body;
}

void VyrTopVoBOperator::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrTopVoBOperator::RunOperator() {
  // An empty choice is handed on as null, the same as no choice at all.
  VyrCheckerBody checker(GetFactory(), GetTopData(), body_, cells_.Size() ? &cells_ : nullptr);
  if (previous_) checker.SetPreviousValidBody(previous_);
  checker.SetExhaustiveCheck(options_.findsAllFaults);
  checker.SetDiagnosisMode(1);
  checker.EnableInterrupt(GetRecord().interrupt);  // its steps are all there are
  faults_.clear();
  // Stays false until all diagnoses are stored. If the checker throws, the empty faults_ is thus
  // not mistaken for a sound body.
  hasRun_ = false;
  checker.Run();
  for (int i = 0; i < checker.GetNbDiagnoses(); ++i) faults_.emplace_back(*checker.GetDiagnosis(i));
  hasRun_ = true;
  return 0;
}

bool VyrTopVoBOperator::IsSound() {
  return hasRun_ && faults_.empty();
}

// A cell named by several faults is added once, and a fault that names only one cell adds just
// that one.
void VyrTopVoBOperator::GetFaultyCells(VyrListPtrVyrCell* cells) {
  if (VyrIsMissing({cells})) return;
  for (const VyrKroVoBResult& fault : faults_) {
    VyrCell *first = nullptr, *second = nullptr;
    fault.GetCells(first, second);
    for (VyrCell* const cell : {first, second}) {
      if (cell) cells->AppendIfAbsent(cell);
    }
  }
}

void VyrTopVoBOperator::GetVoBResults(VyrListPtrVyrKroVoBResult& results, unsigned char, unsigned char& status) {
  // The list receives pointers into faults_, which the next run clears, so they must not be used
  // after it.
  for (VyrKroVoBResult& fault : faults_) results.Append(&fault);
  // 0 means not run, 1 run without faults, 2 run with faults.
  status = !hasRun_ ? 0 : faults_.empty() ? 1 : 2;
}

VyrTopVoBOperator* VyrCreateTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                           const VyrKroVoBCheckOptions& options) {
  return VyrIsMissing({factory, data, body}) ? nullptr : new VyrTopVoBOperator(factory, data, body, options);
}
