#pragma once
#include "VyrHybOperator.h"
#include "VyrString.h"

// The protocol that all hybrid fronts share: options until the run, then the result with its journal. After the run the
// extension refuses most options, and none counts any more; before it, it refuses the result.
class VyrHybOperatorImp : public VyrHybOperator {
public:
  VYR_META_CLASS(VyrHybOperatorImp, VyrHybOperator)

  int Run() override;
  const VyrString* GetOperatorId() override;
  void Dump(VyrKroOutput& out) override;
  void WriteInput(VyrKroStream& stream) override;
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override;
  int RunOperator() override;
  VyrBody* GetResult(VyrKroJournalList* journal) override;
  VyrBody* GetResult() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetFreezeMode() override;
  void SetFreezeMode(short mode) override;
  void SetTolerance(double tolerance) override;
  double GetTolerance() override;
  double GetDistance(VyrDomain* domain) override;

  short GetCheckReport();
  void SetCheckReport(short on);

protected:
  using VyrHybOperator::VyrHybOperator;
  // The extension's exact or polyhedral algorithm, by the kind of the inputs.
  int RunByInputs();
};
