#pragma once
#include <memory>

#include "VyrAdvancedExtTopOperator.h"
#include "VyrqmoStreamableAlgoElt.h"

// Implementation of an operator on persistent bodies. Without an infrastructure it makes its own.
class VyrPersistentExtTopOperator : public VyrAdvancedExtTopOperator {
public:
  VYR_META_CLASS(VyrPersistentExtTopOperator, VyrAdvancedExtTopOperator)
  // The body becomes the first input.
  VyrPersistentExtTopOperator(VyrGeoFactory* factory, VyrBody* body, VyrSoftwareConfiguration* configuration,
                              VyrPersistentCellInfra* infrastructure, int, int);
  VyrPersistentExtTopOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                              VyrPersistentCellInfra* infrastructure, int);
  ~VyrPersistentExtTopOperator() override;

  // Declares the inputs as those whose cells go into the result.
  void RequireDefinitionOfInputAndOutputObjects() override;
  int RunAdvancedOperator() override;
  int RunPolyOperator() override { return RunAdvancedOperator(); }
  // A status other than 0, or no persistent result, leaves the operator without a result.
  virtual int RunPersistentOperator() { return 0; }

  VyrqmoPersistentContext* GetPersistentContext() const { return context_.get(); }
  VyrPersistentCellInfra* GetPersistentCellInfra() const { return infrastructure_; }

  // ---- Inputs, in order. Both answer 1 on success; the first makes the persistent body and tells it.
  int AppendInputBody(VyrBody* body, bool, VyrPersistentBody** made);
  int AppendInputPersistentBody(VyrPersistentBody* body, bool);
  // Counted from 0; null outside.
  VyrPersistentBody* GetInputPersistentBody(int i, bool) const;
  void GetInputPersistentBodies(VyrListPtrVyrPersistentBody& bodies, bool withExtra) const;

  // ---- Result. The operator takes the caller's reference on the journal.
  void SetPersistentBodyResultAndLastJournalResult(VyrPersistentBody* body, VyrKroJournalList* journal, bool);
  VyrPersistentBody* GetPersistentBodyResult() const { return persistentResult_; }

protected:
  // The elements of a chain in a record: their number, then each as it writes itself. An operator that has such inputs
  // makes the elements that read them, which then add themselves to the operator. False when the record is damaged.
  static void WriteMultiInputData(VyrKroStream& stream, const VyrqmoChainMaster& chain);
  bool ReadMultiInputData(VyrKroStream& stream);
  virtual std::unique_ptr<VyrqmoStreamableAlgoElt> CreateEmptyInputData() { return nullptr; }

private:
  std::unique_ptr<VyrPersistentCellInfra> ownInfrastructure_;
  VyrPersistentCellInfra* infrastructure_;
  std::unique_ptr<VyrqmoPersistentContext> context_;
  VyrListPtrVyrPersistentBody inputs_;
  VyrPersistentBody* persistentResult_ = nullptr;
  VyrRef<VyrKroJournalList> resultJournal_;
};
