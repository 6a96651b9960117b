#pragma once
#include "VyrBody.h"
#include "VyrError.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"

// The bodies that show an error or a warning go with it when nobody will see them.
inline void VyrRemoveLocated(const VyrKroDiagnosis& diagnosis) {
  VyrListPtrVyrBody made;
  diagnosis.GetBodiesMade(made);
  for (VyrBody* const body : made) {
    // None when it has gone already.
    if (VyrGeoFactory* const factory = body->GetFactory()) factory->Remove(body);
  }
}

inline void VyrRemoveLocated(const VyrError& error) {
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  error.GetDiagnosisList(diagnoses, 1);
  for (const VyrKroDiagnosis* const diagnosis : diagnoses) VyrRemoveLocated(*diagnosis);
}
