/*
 * Creates an operator on factory and data through the base class. Setting points or a tolerance,
 * running and reading positions each end in VyrThrowNotImplemented, so no array of positions is
 * handed out.
 */
#include "VyrTopPositionPtFaceOperator.h"

#include "VyrErrors.h"

// The count, the parameters and the face are not stored, so the caller's array is not needed after
// construction.
VyrTopPositionPtFaceOperator::VyrTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data, int,
                                                           VyrSurParam* const, VyrFace*)
    : VyrTopOperator(factory, data) {}

void VyrTopPositionPtFaceOperator::SetPoints(int, VyrSurParam*) {
  VyrThrowNotImplemented();
}

void VyrTopPositionPtFaceOperator::SetTolerance(double) {
  VyrThrowNotImplemented();
}

int VyrTopPositionPtFaceOperator::GetNbPositions() {
  VyrThrowNotImplemented();
}

const short* VyrTopPositionPtFaceOperator::GetPositions() {
  VyrThrowNotImplemented();
}

int VyrTopPositionPtFaceOperator::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopPositionPtFaceOperator* VyrCreateTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data, int count,
                                                                 VyrSurParam* const params, VyrFace* face) {
  return new VyrTopPositionPtFaceOperator(factory, data, count, params, face);
}
