/*
 * Defines the entry points of the operator for three surfaces: Run and the creating function both
 * end in VyrThrowNotImplemented, and the constructor passes only factory and configuration to the
 * base.
 */
#include "VyrIntersectionTriSur.h"

#include "VyrErrors.h"

VyrIntersectionTriSur::VyrIntersectionTriSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrSurface*, VyrSurface*, VyrSurface*)
    : VyrGeoSolutions(factory, configuration) {}

int VyrIntersectionTriSur::Run() {
  VyrThrowNotImplemented();
}

VyrIntersectionTriSur* VyrCreateIntersectionTriSur(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*, VyrSurface*,
                                                   VyrSurface*, VyrSkillValue) {
  VyrThrowNotImplemented();
}
