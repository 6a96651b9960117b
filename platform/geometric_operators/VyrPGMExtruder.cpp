/*
 * Supplies setters, a query and two creator functions of the extruder, each of which throws
 * through VyrThrowNotImplemented before touching its arguments. Neither creator function hands out
 * an extruder, and the lists passed to GetDiscontinuityVerticesOnCenter stay as they were.
 */
#include "VyrPGMExtruder.h"

#include "VyrErrors.h"

void VyrPGMExtruder::SetExistingSurfaces(VyrListPtrVyrSurface*) {
  VyrThrowNotImplemented();
}

void VyrPGMExtruder::SetProfileBody(VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrPGMExtruder::SetCenterBody(VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrPGMExtruder::SetCenterCurves(VyrListPtrVyrCurve&, VyrRawCollint&) {
  VyrThrowNotImplemented();
}

void VyrPGMExtruder::GetDiscontinuityVerticesOnCenter(VyrRawCollPV&, VyrRawCollPV&, VyrListPtr<VyrCrvLimits>&) {
  VyrThrowNotImplemented();
}

VyrPGMExtruder* VyrPGMCreateExtruderByLine(VyrGeoFactory*, const VyrMathPoint&, VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}

VyrPGMExtruder* VyrPGMCreateExtruderByCircle(VyrGeoFactory*, const VyrMathAxis&, VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}
