#include "VyrTopSmallBodies.h"

#include "VyrErrors.h"

void VyrNewTopoSearchPointOnFaces(VyrGeoFactory*, VyrTopData*, const VyrListPtrVyrFace*, VyrVertex*, VyrSurParam&, int&,
                                  VyrCrvParam&, VyrEdge*&, double*) {
  VyrThrowNotImplemented();
}

void VyrTopSplitEdge(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrEdge*, VyrSetOfCrvParams&, VyrBody*&) {
  VyrThrowNotImplemented();
}

void FilterAndReplaceGeometryOnEdge(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrEdge*, VyrSurface*) {
  VyrThrowNotImplemented();
}

VyrBody* VyrKroCreateTopPointXYZ(VyrGeoFactory*, VyrTopData*, double, double, double) {
  VyrThrowNotImplemented();
}

VyrBody* VyrKroCreateTopLineFromPoints(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}

VyrGeometry* VyrCreateCanonicalGeometry(VyrTopData*, const VyrListPtrVyrCell&, unsigned int) {
  VyrThrowNotImplemented();
}

short VyrTopOriShellVsVolume(VyrGeoFactory*, VyrShell*, VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}
