/*
 * Constructs the operator on a factory alone; the filter, the run, the answer and the creating
 * function go straight to VyrThrowNotImplemented.
 */
#include "VyrIdenticalSurSur.h"

#include "VyrErrors.h"

// The base gets a null configuration, as this constructor takes none.
VyrIdenticalSurSur::VyrIdenticalSurSur(VyrGeoFactory* factory, VyrSurface*, VyrSurface*)
    : VyrGeoOperator(factory, nullptr) {}

bool VyrIdenticalSurSur::FilterSurfacesToTestTested(VyrSurface*, VyrSurface*) {
  VyrThrowNotImplemented();
}

int VyrIdenticalSurSur::Run() {
  VyrThrowNotImplemented();
}

bool VyrIdenticalSurSur::GetAnswer() {
  VyrThrowNotImplemented();
}

VyrIdenticalSurSur* CreateIdentical(VyrGeoFactory*, VyrSurface*, VyrSurface*, VyrSkillValue) {
  VyrThrowNotImplemented();
}
