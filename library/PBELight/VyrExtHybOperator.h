#pragma once
#include "VyrExtTopMultiResult.h"

// What every hybrid operator's extension offers to its front beyond the platform's: freeze mode, tolerance and the
// distance of a result domain.
class VyrExtHybOperator : public VyrExtTopMultiResult {
public:
  VYR_META_CLASS(VyrExtHybOperator, VyrExtTopMultiResult)
  explicit VyrExtHybOperator(VyrTopOperator* front = nullptr) : VyrExtTopMultiResult(front) {}

  virtual short GetFreezeMode() = 0;
  virtual void SetFreezeMode(short mode) = 0;
  virtual void SetTolerance(double tolerance) = 0;
  virtual double GetTolerance() = 0;
  virtual double GetDistance(VyrDomain*) { return 0.0; }
  // Algorithms that know an older form of their journal read this choice.
  virtual void ActivateOldJournal() { oldJournal_ = true; }

protected:
  bool IsOldJournalActive() const { return oldJournal_; }

private:
  bool oldJournal_ = false;
};
