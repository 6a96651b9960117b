#pragma once
#include <memory>
#include <string>
#include <vector>

#include "VyrCellHashTableKro.h"
#include "VyrContextForFastRun.h"
#include "VyrKroVirtual.h"
#include "VyrRef.h"

// What a context knows of the old and the new run: inputs in the same order, old results with their journals, and the
// comparison of each old input with the new one. It answers null for what is missing; nothing that it gives is the
// caller's.
class VyrContextForFastRunExt : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrContextForFastRunExt, VyrKroVirtual)
  VyrContextForFastRunExt();
  ~VyrContextForFastRunExt() override;

  // ---- What the host gives. References are kept.
  void SetRuns(const VyrListPtrVyrBody& oldInputs, const VyrListPtrVyrBody& newInputs,
               const VyrListPtrVyrBody& oldResults, const VyrListPtrVyrKroJournal& oldJournals);
  void SetInterface(VyrContextForFastRun* front) { front_ = front; }
  VyrContextForFastRun* GetInterface() const { return front_; }
  void SetOperator(VyrTopOperator* op) { operator_ = op; }
  VyrTopOperator* GetOperator() const { return operator_; }

  // ---- Queries. Positions count from 1.
  VyrListPtrVyrBody* GetOldInputList();
  VyrListPtrVyrBody* GetNewInputList();
  VyrBody* GetOldResult(int index) const;
  VyrKroJournalList* GetOldJournal(int index) const;
  // Old-input faces that the journals name as origins; old-result faces that come from modified faces; old-result faces
  // reported as created.
  VyrFaceHashTable* GetOrigineFacesFromJournal();
  VyrFaceHashTable* GetModifiedFacesFromJournal();
  VyrFaceHashTable* GetCreatedFacesFromJournal();
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const;
  virtual const char* GetType() { return "ContextForFastRun"; }

  // ---- Status and comparison
  VyrFastRunStatus GetStatus() const { return status_; }
  void SetStatus(VyrFastRunStatus status) { status_ = status; }
  // The first text is kept as given.
  void SetFastRunStatusImpossible(const char* text);
  void SetStatusImpossible(const char* text) { SetFastRunStatusImpossible(text); }
  const std::string& GetReasonOfImpossibility() const { return reason_; }
  // One comparison for each pair of old and new input.
  virtual void ComputeMultiPAD(int unused1, bool unused2);
  VyrMultiPAD* GetMultiPAD() const { return comparison_.get(); }
  // A face that is still there has another sense in the new input.
  bool IsTurned(int input) const;
  // Journal of the fast update; kept and released here.
  void SetFastJournal(VyrKroJournalList* journal);

  // ---- Options. A result carries those of its run, so that a later one can tell whether it may start from it.
  void TransferFastRunAttribute(VyrBody* result);
  // Refuses a run whose old one is unknown or had other options.
  bool CheckOldRun();
  virtual void FillFastRunBuffer(VyrKroStream&) {}
  // The old run was told the same, as far as it changes the result.
  virtual bool HasOptionsOf(VyrKroStream&) const { return true; }

private:
  struct JournalFaces;
  JournalFaces* GetJournalFaces();

  VyrContextForFastRun* front_ = nullptr;
  VyrTopOperator* operator_ = nullptr;
  bool hasRuns_ = false;
  VyrListPtrVyrBody oldInputs_, newInputs_, oldResults_;
  std::vector<VyrRef<VyrGeometry>> held_;
  std::vector<VyrRef<VyrKroJournalList>> oldJournals_;
  VyrRef<VyrKroJournalList> fastJournal_;
  VyrFastRunStatus status_ = VyrFastRunUndecided;
  std::string reason_;
  std::unique_ptr<VyrMultiPAD> comparison_;
  std::unique_ptr<JournalFaces> journalFaces_;
};

// Base of the contexts that build the new result from the old one outside a box around the change.
class VyrContextForFastRunBoxSolutionExtInterface : public VyrContextForFastRunExt {
public:
  VYR_META_CLASS(VyrContextForFastRunBoxSolutionExtInterface, VyrContextForFastRunExt)
  virtual VyrFastRunStatus CheckContextForFastRun() { return VyrFastRunImpossible; }
  virtual void ConstructPartialResult(VyrBody*&, VyrKroJournalList*&) {}
  virtual bool PartialRunNeeded() { return false; }
  virtual int GetScenarioType() { return 0; }
  virtual void SetScenarioMaxFastRunnable(int) {}
};
