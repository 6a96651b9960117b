#pragma once
#include <vector>

#include "VyrCheckDiagnosis.h"
#include "VyrTopOperator.h"

// How far the check of a body goes.
class VyrKroVoBCheckOptions {
public:
  // Else it ends at the first fault.
  bool findsAllFaults = true;
};

// One fault of a body.
class VyrKroVoBResult : public VyrCheckDiagnosis {
public:
  explicit VyrKroVoBResult(const VyrCheckDiagnosis& fault) : VyrCheckDiagnosis(fault) {}
};

// Checks whether a body is sound. It makes no body; its faults are its results.
class VyrTopVoBOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopVoBOperator, VyrTopOperator)
  VyrTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, const VyrKroVoBCheckOptions& options);

  // Only these cells, against the whole body. The list is copied.
  virtual void SetCellsToCheck(VyrListPtrVyrCell* cells);
  // A sound body from which this one was made; it saves time.
  virtual void SetPreviousValidBody(VyrBody* body);
  // Each cell with a fault, once.
  virtual void GetFaultyCells(VyrListPtrVyrCell* cells);
  // False before a run.
  virtual bool IsSound();

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  // The faults stay the operator's. The status is 0 before a run, 1 for a sound body, 2 with faults.
  void GetVoBResults(VyrListPtrVyrKroVoBResult& results, unsigned char, unsigned char& status) override;

private:
  VyrBody* body_;
  VyrKroVoBCheckOptions options_;
  VyrListPtrVyrCell cells_;
  VyrBody* previous_ = nullptr;
  bool hasRun_ = false;
  std::vector<VyrKroVoBResult> faults_;
};

// Null when an argument is missing.
VyrTopVoBOperator* VyrCreateTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                           const VyrKroVoBCheckOptions& options);
