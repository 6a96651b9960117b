#pragma once
#include "VyrCheckDiagnosis.h"
#include "VyrTopOperator.h"

// Base of the checkers. The logical result means FOUND for every intersection checker and VALID for VyrCheckerBody.
class VyrChecker : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrChecker, VyrTopOperator)
  VyrChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body);

  virtual bool GetLogicalResult() = 0;
  // Mode 1 collects diagnoses, in a stable order, from index 0.
  void SetDiagnosisMode(int mode) { collects_ = mode == 1; }
  int GetNbDiagnoses() const { return static_cast<int>(diagnoses_.size()); }
  VyrCheckDiagnosis* GetDiagnosis(int i);
  // 1 does not stop at the first fault.
  void SetFullCheck(int on) { full_ = on == 1; }
  // Mode 1 gives the places as a body that the caller removes; null when there are none.
  void SetTopologicalResultMode(int mode) { wantsPlaces_ = mode == 1; }
  void GetInvalidIntersections(VyrListPtrVyrCell& cells);
  void RequireDefinitionOfInputAndOutputObjects() override;

protected:
  VyrBody* body_;
  std::vector<VyrCheckDiagnosis> diagnoses_;
  bool collects_ = false, full_ = false, wantsPlaces_ = false;
};
