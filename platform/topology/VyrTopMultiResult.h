#pragma once
#include "VyrTopOperator.h"

// Operator with several results, each with its journal; base of the hybrid fronts. The cursor starts before the first
// result. GetResult gives the result under it, and moves a cursor that still stands before the first one onto it: so
// loops with and without NextResult visit each result once.
class VyrTopMultiResult : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopMultiResult, VyrTopOperator)
  VyrTopMultiResult(int flag, VyrGeoFactory* factory, const VyrTopData* data, int freezeMode,
                    VyrExtTopOperator* extension);

  // 0 one body, 1 the results stay apart.
  void SetInMultiResultMode(int mode) { multiResultMode_ = mode; }
  int GetInMultiResultMode() const { return multiResultMode_; }
  int GetNumberOfResults() const;
  void BeginningResult() { cursor_ = 0; }
  unsigned char NextResult();
  VyrBody* GetResult() override;
  VyrBody* GetResult(VyrKroJournalList* journal) override;

protected:
  void AppendStoredResults(VyrListPtrVyrBody& results) const override;

private:
  friend class VyrExtTopMultiResult;
  VyrExtTopMultiResult* GetTable() const;

  int multiResultMode_ = 0;
  int cursor_ = 0;
};
