/*
 * Both queries throw through VyrThrowNotImplemented before they look at the body or write to their
 * optional outputs.
 */
#include "VyrTopBodyTools.h"

#include "VyrErrors.h"

VyrPlane* VyrTopBodyTools::GetInfinitePlanarBodySurface(VyrBody*, short*) {
  VyrThrowNotImplemented();
}

bool VyrTopBodyTools::IsBodyPolyLinearCompliant(VyrSoftwareConfiguration*, VyrBody*, int*) {
  VyrThrowNotImplemented();
}
