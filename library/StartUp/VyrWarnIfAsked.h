#pragma once
#include "VyrKroDiagnosis.h"
#include "VyrRef.h"
#include "VyrTopOperator.h"

// Warnings that only callers get who have turned them on.
inline void VyrWarnIfAsked(VyrTopOperator& op, const char* key) {
  if (op.GetWarningMode() != VyrKroWarningOn) return;
  op.AppendWarning(VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key)).get());
}
