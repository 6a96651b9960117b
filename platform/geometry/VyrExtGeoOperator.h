#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrKroVirtual.h"

struct VyrOperatorRecord;
enum VyrKroWarning : int;

// Base of all extensions: the implementation behind an operator. It may be older than the operator; from the moment
// they are tied they share one record of modes, findings and inputs.
class VyrExtGeoOperator : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrExtGeoOperator, VyrKroVirtual)
  VyrExtGeoOperator();
  ~VyrExtGeoOperator() override;

  VyrKroWarning GetWarningMode() const;
  // Progress, and a place where the run may end: throws the interruption error when somebody asks for it. Returns at
  // once when nobody listens.
  void MustInterruptExecution(int step, int total = 100);

protected:
  VyrOperatorRecord& GetRecord() const { return *record_; }

private:
  friend class VyrKroOperator;
  std::shared_ptr<VyrOperatorRecord> record_;
};
