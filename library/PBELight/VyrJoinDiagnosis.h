#pragma once
#include "VyrErrors.h"
#include "VyrKroDiagnosis.h"
#include "VyrRef.h"

// A finding of a join with the bodies that show it: faces first, edges second.
inline VyrRef<VyrKroDiagnosis> VyrMakeDiagnosis(const char* key, const VyrListPtrVyrBody& faces = {},
                                                const VyrListPtrVyrBody& edges = {}) {
  VyrRef<VyrKroDiagnosis> diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key));
  if (faces.Size() || edges.Size()) diagnosis->SetLocation(faces, edges);
  return diagnosis;
}

// Ends the join with an input error that carries the finding.
[[noreturn]] inline void VyrThrowDiagnosis(const char* key, const VyrRef<VyrKroDiagnosis>& diagnosis) {
  VyrTopOpInError error(key);
  error.AppendDiagnosis(diagnosis.get());
  throw error;
}
