#pragma once
#include "VyrBody.h"
#include "VyrError.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"

// The copies on which an error or a warning is located go with it when nobody will see them.
inline void VyrRemoveLocated(const VyrError& error) {
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  error.GetDiagnosisList(diagnoses, 1);
  for (const VyrKroDiagnosis* const diagnosis : diagnoses) {
    VyrListPtrVyrBody located, others;
    diagnosis->GetLocation(located, others);
    for (VyrBody* const body : located) {
      // None when it has gone already.
      if (VyrGeoFactory* const factory = body->GetFactory()) factory->Remove(body);
    }
  }
}
