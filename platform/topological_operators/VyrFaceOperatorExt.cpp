/*
 * Hands the factory, the body or data, the mode and the journal to the base class.
 * AddInternalLoop, GetFace and RunOperator throw the not-implemented error.
 */
#include "VyrFaceOperatorExt.h"

#include "VyrErrors.h"

VyrFaceOperatorExt::VyrFaceOperatorExt(VyrGeoFactory* factory, int, VyrPCurve* const*, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrFaceOperatorExt::VyrFaceOperatorExt(VyrGeoFactory* factory, VyrSurface*, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

// Neither form with VyrTopData takes a body, so the base class gets null for it.
VyrFaceOperatorExt::VyrFaceOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int, VyrPCurve* const*)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

VyrFaceOperatorExt::VyrFaceOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrSurface*)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

// Throws before it reads the array, so the p-curves stay untouched.
void VyrFaceOperatorExt::AddInternalLoop(int, VyrPCurve**) {
  VyrThrowNotImplemented();
}

VyrFace* VyrFaceOperatorExt::GetFace() const {
  VyrThrowNotImplemented();
}

int VyrFaceOperatorExt::RunOperator() {
  VyrThrowNotImplemented();
}
