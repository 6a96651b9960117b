/*
 * Constructs the operator on its factory and configuration; the run, its diagnostic, both
 * parameter getters and the creating function go straight to VyrThrowNotImplemented.
 */
#include "VyrHomotopyCrvSur.h"

#include "VyrErrors.h"

VyrHomotopyCrvSur::VyrHomotopyCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface*,
                                     VyrCurve*, const VyrCrvParam&, int)
    : VyrGeoOperator(factory, configuration) {}

int VyrHomotopyCrvSur::Run() {
  VyrThrowNotImplemented();
}

int VyrHomotopyCrvSur::GetDiagnostic() const {
  VyrThrowNotImplemented();
}

// The caller's parameter is left as it was, since nothing is written to it.
void VyrHomotopyCrvSur::GetResultParam(VyrCrvParam&) {
  VyrThrowNotImplemented();
}

void VyrHomotopyCrvSur::GetClosureParams(VyrCrvParam&, VyrCrvParam&) {
  VyrThrowNotImplemented();
}

VyrHomotopyCrvSur* VyrCreateHomotopyCrvSur(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*, VyrCurve*,
                                           const VyrCrvParam&, int, VyrSkillValue) {
  VyrThrowNotImplemented();
}
