#pragma once
#include <memory>
#include <vector>

#include "VyrForward.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrRef.h"

enum VyrKroWarning : int { VyrKroWarningOn = 701, VyrKroWarningOff = 702, VyrKroWarningUnset = 703 };

// What an operator and its extension have in common, whichever of them was made first: modes, findings and the inputs
// that were declared.
struct VyrOperatorRecord {
  struct Input {
    VyrGeometry* object;
    int type;
  };

  VyrKroWarning warningMode = VyrKroWarningUnset;
  std::vector<VyrRef<VyrKroDiagnosis>> warnings;
  // Asked during long runs with step and total; an answer other than 0 ends the run.
  unsigned char (*interrupt)(int, int) = nullptr;
  VyrKroProgressBar* progressBar = nullptr;

  // Scale and twins of a replay, null in a normal run.
  std::shared_ptr<VyrKroYrkScaleManager> scaleManager;

  std::vector<Input> inputs;
  bool inputsAreDeclared = false;

  bool failsafe = false;
  std::vector<VyrRef<VyrKroDiagnosis>> failsafeDiagnoses;

  // Takes over what was set in the other record. Settings of this one win.
  void Join(const VyrOperatorRecord& other);
};
