#pragma once
#include "VyrExtTopOperator.h"

// Extension with several result bodies and journals; base of the hybrid extensions. Records, dumps and the check of the
// journal know one result: the first.
class VyrExtTopMultiResult : public VyrExtTopOperator {
public:
  VYR_META_CLASS(VyrExtTopMultiResult, VyrExtTopOperator)
  explicit VyrExtTopMultiResult(VyrTopOperator* front = nullptr) : VyrExtTopOperator(front) {}

  // Result i with journal i; entries may be null. Takes the caller's references on the journals over.
  void SetResults(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrKroJournal& journals);
  // The only result. A journal alone is legal.
  void SetMonoResult(VyrBody* body, VyrKroJournalList* journal) { SetResults({body}, {journal}); }
  void DestroyMultiResultTables() { SetResults({}, {}); }
  int GetNbResults() const { return static_cast<int>(results_.size()); }
  // The stored result under the front's cursor: its journal goes into the given one, the body is the caller's. Asked
  // again it gives the same body.
  VyrBody* GetResult_Compatibility(VyrKroJournalList* output);
  // Two arrays from std::malloc that the caller frees; entries may be null.
  virtual void GetAllResults(VyrBody**& bodies, VyrKroJournalList**& journals, int& count);

  int CheckOutput(VyrKroOutput& out) override;
  // The worse of two diagnostics.
  static int UpgradeCheckDiagnostic(int a, int b) { return a > b ? a : b; }

protected:
  void TakeResult(VyrBody* body, VyrKroJournalList*& journal) override;
  // Somebody is about to read the journals: what the run has left undone in them.
  virtual void FinishJournals() {}

private:
  friend class VyrTopMultiResult;
  struct Result {
    VyrBody* body;
    VyrRef<VyrKroJournalList> journal;
  };
  std::vector<Result> results_;
};
