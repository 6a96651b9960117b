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

// Ends the join with an input error that carries the finding and the caller's place. The reason is the parameter of the
// message.
[[noreturn]] inline void VyrThrowDiagnosis(const char* key, const VyrRef<VyrKroDiagnosis>& diagnosis,
                                           const char* reason = nullptr,
                                           std::source_location place = std::source_location::current()) {
  VyrTopOpInError error(key, "VyrQuillon", place);
  if (reason) error.SetNLSParameters(1, reason);
  error.AppendDiagnosis(diagnosis.get());
  throw error;
}
