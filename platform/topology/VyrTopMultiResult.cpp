/*
 * Keeps several result bodies, each with its journal, and hands them out one by one under a cursor
 * or all together. The extension holds the table and the operator in front of it the cursor;
 * filling the table sets the cursor back. GetResult goes from the front to the extension, which
 * reads the cursor and returns body and journal through the front, where taking and freezing are
 * noted. Without such an extension the front works as an operator with one result.
 */
#include "VyrTopMultiResult.h"

#include "VyrBody.h"
#include "VyrExtTopMultiResult.h"
#include "VyrRecordedBody.h"

VyrTopMultiResult::VyrTopMultiResult(int, VyrGeoFactory* factory, const VyrTopData* data, int freezeMode,
                                     VyrExtTopOperator* extension)
    : VyrTopOperator(factory, data, freezeMode, extension) {}

VyrExtTopMultiResult* VyrTopMultiResult::GetTable() const {
  return dynamic_cast<VyrExtTopMultiResult*>(GetExtensible());
}

int VyrTopMultiResult::GetNumberOfResults() const {
  const VyrExtTopMultiResult* const table = GetTable();
  return table ? table->GetNbResults() : GetStoredResult() != nullptr;
}

unsigned char VyrTopMultiResult::NextResult() {
  // The cursor stops one past the end. With two results it goes 1, 2, 3 and the answers are 1, 1,
  // 0; further calls leave it at 3.
  if (cursor_ <= GetNumberOfResults()) ++cursor_;
  return cursor_ <= GetNumberOfResults();
}

VyrBody* VyrTopMultiResult::GetResult() {
  VyrExtTopMultiResult* const table = GetTable();
  return table ? table->GetResult_Compatibility(GetJournal()) : VyrTopOperator::GetResult();
}

VyrBody* VyrTopMultiResult::GetResult(VyrKroJournalList* journal) {
  VyrExtTopMultiResult* const table = GetTable();
  return table ? table->GetResult_Compatibility(journal) : VyrTopOperator::GetResult(journal);
}

void VyrTopMultiResult::AppendStoredResults(VyrListPtrVyrBody& results) const {
  const VyrExtTopMultiResult* const table = GetTable();
  if (!table) return VyrTopOperator::AppendStoredResults(results);
  for (const VyrExtTopMultiResult::Result& result : table->results_) results.Append(result.body);
}

// ---- Extension

void VyrExtTopMultiResult::SetResults(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrKroJournal& journals) {
  results_.clear();
  for (int i = 1; i <= bodies.Size(); ++i) {
    VyrKroJournalList* const journal = journals[i] ? journals[i]->GetJournalList() : nullptr;
    results_.push_back({bodies[i], VyrRef<VyrKroJournalList>::Adopt(journal)});
  }
  // The first body also becomes the plain single result, for callers that know nothing of the
  // table.
  SetResult(bodies[1]);
  if (auto* const front = dynamic_cast<VyrTopMultiResult*>(GetTopOperator())) front->BeginningResult();
}

void VyrExtTopMultiResult::TakeResult(VyrBody* body, VyrKroJournalList*& journal) {
  SetMonoResult(body, std::exchange(journal, nullptr));
}

VyrBody* VyrExtTopMultiResult::GetResult_Compatibility(VyrKroJournalList* output) {
  auto* const front = dynamic_cast<VyrTopMultiResult*>(GetTopOperator());
  int position = 1;
  // The moved cursor is stored, not just used: otherwise the next NextResult would go from 0 to 1
  // and give the first result again.
  if (front) position = front->cursor_ = std::max(front->cursor_, 1);
  if (position > GetNbResults()) return nullptr;
  if (output) FinishJournals();
  const Result& result = results_[position - 1];
  if (!GetTopOperator()) {
    if (output) output->InsertJournal(result.journal.get());
    return result.body;
  }
  GetTopOperator()->GiveJournal(result.journal.get(), output);
  return GetTopOperator()->HandOver(result.body);
}

void VyrExtTopMultiResult::GetAllResults(VyrBody**& bodies, VyrKroJournalList**& journals, int& count) {
  FinishJournals();
  count = GetNbResults();
  bodies = count ? static_cast<VyrBody**>(std::malloc(count * sizeof *bodies)) : nullptr;
  journals = count ? static_cast<VyrKroJournalList**>(std::malloc(count * sizeof *journals)) : nullptr;
  for (int i = 0; i < count; ++i) {
    bodies[i] = results_[i].body;
    // Struck from the untaken list, as the operator would otherwise remove the body when it ends.
    // The journals in the array stay owned by the table.
    if (GetTopOperator()) GetTopOperator()->NoteTaken(bodies[i]);
    journals[i] = results_[i].journal.get();
  }
}

int VyrExtTopMultiResult::CheckOutput(VyrKroOutput& out) {
  int diagnosis = 0;
  for (const Result& result : results_) diagnosis = UpgradeCheckDiagnostic(diagnosis, VyrCheckBody(result.body, out));
  return diagnosis;
}
