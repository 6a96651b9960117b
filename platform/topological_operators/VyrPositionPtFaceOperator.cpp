/*
 * A free function creates the operator that places parameters against a face; running it or asking
 * for the position ends in VyrThrowNotImplemented.
 */
#include "VyrPositionPtFaceOperator.h"

#include "VyrErrors.h"

// The base gets the factory and the configuration; the parameters and the face are not used here.
VyrPositionPtFaceOperator::VyrPositionPtFaceOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                     const VyrSurParam&, VyrFace*)
    : VyrGeoOperator(factory, configuration) {}

int VyrPositionPtFaceOperator::Run() {
  VyrThrowNotImplemented();
}

int VyrPositionPtFaceOperator::Run(const VyrSurParam&) {
  VyrThrowNotImplemented();
}

short VyrPositionPtFaceOperator::GetPosition() {
  VyrThrowNotImplemented();
}

// Creates with new and does not run: the caller gets the operator and has to dispose of it.
VyrPositionPtFaceOperator* VyrCreatePositionPtFaceOperator(VyrGeoFactory* factory,
                                                           VyrSoftwareConfiguration* configuration,
                                                           const VyrSurParam& param, VyrFace* face) {
  return new VyrPositionPtFaceOperator(factory, configuration, param, face);
}
