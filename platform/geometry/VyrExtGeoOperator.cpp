#include "VyrExtGeoOperator.h"

#include "VyrErrors.h"
#include "VyrOperatorRecord.h"

VyrExtGeoOperator::VyrExtGeoOperator() : record_(std::make_shared<VyrOperatorRecord>()) {}
VyrExtGeoOperator::~VyrExtGeoOperator() = default;

VyrKroWarning VyrExtGeoOperator::GetWarningMode() const {
  return record_->warningMode;
}

void VyrExtGeoOperator::MustInterruptExecution(int step, int total) {
  if (record_->interrupt && record_->interrupt(step, total)) {
    throw VyrKroInputError("MathInteruptedOperator_ERR_110", "VyrMathematics");
  }
}

void VyrOperatorRecord::Join(const VyrOperatorRecord& other) {
  if (warningMode == VyrKroWarningUnset) warningMode = other.warningMode;
  warnings.insert(warnings.end(), other.warnings.begin(), other.warnings.end());
  if (!interrupt) interrupt = other.interrupt;
  if (!progressBar) progressBar = other.progressBar;
  if (!scaleManager) scaleManager = other.scaleManager;
  inputs.insert(inputs.end(), other.inputs.begin(), other.inputs.end());
  inputsAreDeclared |= other.inputsAreDeclared;
  failsafe |= other.failsafe;
  failsafeDiagnoses.insert(failsafeDiagnoses.end(), other.failsafeDiagnoses.begin(), other.failsafeDiagnoses.end());
}
