/*
 * An operator can be constructed directly, which hands only the factory and configuration to the
 * base class; the setters, Run and both getters then end in VyrThrowNotImplemented, so no call
 * order yields tangents.
 */
#include "VyrTangentSurSurSingular.h"

#include "VyrErrors.h"

VyrTangentSurSurSingular::VyrTangentSurSurSingular(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrSurface*, const VyrSurParam&, VyrSurface*, const VyrSurParam&)
    : VyrGeoOperator(factory, configuration) {}

void VyrTangentSurSurSingular::SetAngularTolerance(double) {
  VyrThrowNotImplemented();
}

void VyrTangentSurSurSingular::KeepDuplicates(bool) {
  VyrThrowNotImplemented();
}

int VyrTangentSurSurSingular::Run() {
  VyrThrowNotImplemented();
}

int VyrTangentSurSurSingular::GetNumberOfTangents() {
  VyrThrowNotImplemented();
}

void VyrTangentSurSurSingular::GetTangent(int, double&, double&) {
  VyrThrowNotImplemented();
}

// Throws before anything is allocated, so a caller gets neither an object to release nor a null to
// test for.
VyrTangentSurSurSingular* VyrCreateTangentSurSurSingular(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*,
                                                         const VyrSurParam&, VyrSurface*, const VyrSurParam&) {
  VyrThrowNotImplemented();
}
