/*
 * Cleans temporary boolean data from bodies and throws the error for covered faces.
 */
#include "VyrSubdBooleanCleaner.h"

#include "NewTopoProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrKroDiagnosis.h"

void VyrSubdBooleanCleaner(const VyrListPtrVyrBody& bodies, VyrTopOperator*, VyrTopData*) {
  for (VyrBody* const body : bodies) NewTopoProtectedUtilities::CleanTemporaryBoolean(body);
}

void VyrComputeAndThrowErrorForCoveredFaces(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrFace* face) {
  VyrTopOpInError error("TopOpInHybOpCoveredFaceNotInSupport");
  // A null or deleted face costs just the diagnosis; the error is thrown in either case. The
  // location is set when at least one body owns the face, so a free face gives a diagnosis without
  // one.
  if (face && !face->IsDeleted()) {
    const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(error.GetMsgId()));
    VyrListPtrVyrBody owners;
    face->GetBodies(owners);
    if (owners.Size()) diagnosis->SetLocation(owners);
    error.AppendDiagnosis(diagnosis.get());
  }
  throw error;
}

// The option is never on.
void CreateVoBForBooleanOperator(VyrExtTopOperator*, VyrTopBooleanOperator*, int) {}
