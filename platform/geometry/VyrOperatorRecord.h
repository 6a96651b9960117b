#pragma once
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "VyrForward.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrRef.h"

class VyrTopOpInError;

enum VyrKroWarning : int { VyrKroWarningOn = 701, VyrKroWarningOff = 702, VyrKroWarningUnset = 703 };

// What an operator and its extension have in common, whichever of them was made first: id, modes, findings and the
// inputs that were declared.
struct VyrOperatorRecord {
  struct Input {
    VyrGeometry* object;
    int type;
  };

  std::string operatorId;
  VyrKroWarning warningMode = VyrKroWarningUnset;
  std::vector<VyrRef<VyrKroDiagnosis>> warnings;
  // Asked during long runs with step and total; an answer other than 0 ends the run.
  unsigned char (*interrupt)(int, int) = nullptr;
  VyrKroProgressBar* progressBar = nullptr;
  // 1 freezes a result body when it is handed over; that is also the rule while nobody has said anything.
  std::optional<int> freezeMode;

  // Scale and twins of a replay, null in a normal run.
  std::shared_ptr<VyrKroYrkScaleManager> scaleManager;

  std::vector<Input> inputs;
  bool inputsAreDeclared = false;

  bool failsafe = false;
  std::vector<VyrRef<VyrKroDiagnosis>> failsafeDiagnoses;

  // A body that is already declared under another kind is not entered again.
  void AddInput(VyrGeometry* object, int type);
  void ClearInputs();
  // The warnings as the diagnoses of a new error, which the caller deletes; null when there are none. They are gone
  // here.
  VyrTopOpInError* TakeWarnings();
  // Takes over what was set in the other record. Settings of this one win.
  void Join(const VyrOperatorRecord& other);

private:
  std::unordered_map<const VyrGeometry*, int> bodyTypes_;  // of the inputs that are bodies
};
