/*
 * Keeps the record that an operator and its extension share, and passes progress and interruption
 * on from it. Inputs enter through AddInput, which takes a reference for each entry, and leave
 * through ClearInputs, which gives them back. Join merges a second record into this one.
 */
#include "VyrExtGeoOperator.h"

#include "VyrErrors.h"
#include "VyrGeometry.h"
#include "VyrHostedRun.h"
#include "VyrKroProgressBar.h"
#include "VyrMakeOperatorRecord.h"

VyrExtGeoOperator::VyrExtGeoOperator() : record_(VyrMakeOperatorRecord()) {}
VyrExtGeoOperator::~VyrExtGeoOperator() = default;

VyrKroWarning VyrExtGeoOperator::GetWarningMode() const {
  return record_->warningMode;
}

void VyrExtGeoOperator::MustInterruptExecution(int step, int total) {
  VyrKroProgressBar::SetProgress(record_->progressBar, step, total);
  VyrHostedRun::Ask(record_->interrupt, step, total);
}

// Inputs are held: a further run must still be able to tell that its host has removed one.
void VyrOperatorRecord::AddInput(VyrGeometry* object, int type) {
  constexpr int kBody = 0x8000004;
  // The first type given for a body wins: after type 1, the same body with type 2 is dropped,
  // while type 1 again adds a second entry.
  if (object && object->IsATypeOf(kBody) && bodyTypes_.try_emplace(object, type).first->second != type) return;
  inputs.push_back({object, type});
  if (object) object->AddRef();
}

void VyrOperatorRecord::ClearInputs() {
  // The list is emptied before the releases, so code that a release sets off finds no
  // half-released entries.
  for (const Input& input : std::exchange(inputs, {})) {
    if (input.object) input.object->Release();
  }
  // The keys are plain addresses; a later body at the same address must not meet an old type.
  bodyTypes_.clear();
}

VyrTopOpInError* VyrOperatorRecord::TakeWarnings() {
  if (warnings.empty()) return nullptr;
  auto error = std::make_unique<VyrTopOpInError>(0);
  for (const VyrRef<VyrKroDiagnosis>& warning : std::exchange(warnings, {})) error->AppendDiagnosis(warning.get());
  return error.release();
}

void VyrOperatorRecord::Join(const VyrOperatorRecord& other) {
  if (operatorId.empty()) operatorId = other.operatorId;
  if (warningMode == VyrKroWarningUnset) warningMode = other.warningMode;
  warnings.insert(warnings.end(), other.warnings.begin(), other.warnings.end());
  if (!interrupt) interrupt = other.interrupt;
  if (!progressBar) progressBar = other.progressBar;
  // Another value replaces an unset mode or 1, but nothing replaces the rest: 1 joined with 0
  // gives 0, and 0 joined with 1 stays 0.
  if (other.freezeMode && freezeMode.value_or(1) == 1) freezeMode = other.freezeMode;
  if (!scaleManager) scaleManager = other.scaleManager;
  for (const Input& input : other.inputs) AddInput(input.object, input.type);
  inputsAreDeclared |= other.inputsAreDeclared;
  failsafe |= other.failsafe;
  failsafeDiagnoses.insert(failsafeDiagnoses.end(), other.failsafeDiagnoses.begin(), other.failsafeDiagnoses.end());
}
