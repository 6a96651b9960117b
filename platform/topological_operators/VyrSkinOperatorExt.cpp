/*
 * Forwards construction to VyrGeoToTopOperatorExt and ends each operation in
 * VyrThrowNotImplemented. An operator can therefore be created, but setting loops or limits,
 * running it or asking for its shell raises that error. The geometry arguments stay unnamed in the
 * constructors, so nothing here reads, keeps or takes over the curves, limits and orientations.
 */
#include "VyrSkinOperatorExt.h"

#include "VyrErrors.h"

// Only the factory, body, mode and journal reach the base. The count and both arrays are not
// looked at, so a null array or a count of 0 raises no error here.
VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, int, VyrPCurve**, short*, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, int, VyrPCurve**, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, int, VyrPCurve**, VyrCrvLimits*, short*, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

// Differs from the first overload only in the type of the fourth argument. A bare nullptr there
// fits both short* and VyrCrvLimits* and does not compile, so callers have to pass a typed
// pointer.
VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, int, VyrPCurve**, VyrCrvLimits*, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrPlane*, VyrMathBox&, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrSurface*, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {}

// The overloads that take VyrTopData have no body, mode or journal of their own and give the base
// null as its third argument.
VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int, VyrPCurve**, VyrCrvLimits*)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int, VyrPCurve**, VyrCrvLimits*,
                                       short*)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrPlane*, VyrMathBox&)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

VyrSkinOperatorExt::VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrSurface*)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {}

void VyrSkinOperatorExt::SetInternalLoop(int, VyrPCurve**, VyrCrvLimits*, short*) {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::AddInternalLoop(int, VyrPCurve**, VyrCrvLimits*, short*) {
  VyrThrowNotImplemented();
}

// There is no return statement, so the call has to leave by its exception: running off the end of
// a function with a result is undefined. The same holds for RunOperator.
VyrShell* VyrSkinOperatorExt::GetShell() const {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::GetLimits(VyrSurLimits&) {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::SetLimits(const VyrSurLimits&) {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::ForceSkinClosureInU() {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::ForceSkinClosureInV() {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::GetCheck(int&) {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::SetCheck(int) {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::GetUseLims(int&) {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::SetUseLims(int) {
  VyrThrowNotImplemented();
}

void VyrSkinOperatorExt::SetResultInTargetBody(VyrBody*) {
  VyrThrowNotImplemented();
}

int VyrSkinOperatorExt::RunOperator() {
  VyrThrowNotImplemented();
}

// The three output references are not assigned, so the caller's pointers still hold their earlier
// values after the error.
void VyrSkinOperatorExt::CreateArraysForSkinOperator(const VyrListPtrVyrPCurve&, const VyrRawColl<VyrCrvLimits>&,
                                                     const VyrRawCollint&, VyrPCurve**&, VyrCrvLimits*&, short*&) {
  VyrThrowNotImplemented();
}

// Nothing is released before the error, so the arrays still belong to the caller.
void VyrSkinOperatorExt::DeleteArraysForSkinOperator(VyrPCurve**, VyrCrvLimits*, short*) {
  VyrThrowNotImplemented();
}
