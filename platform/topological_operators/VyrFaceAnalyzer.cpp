/*
 * Keeps the face it is given. Both queries and both functions that create an analyzer throw the
 * not-implemented error, so their output arguments stay as the caller set them.
 */
#include "VyrFaceAnalyzer.h"

#include "VyrErrors.h"

VyrFaceAnalyzer::VyrFaceAnalyzer(VyrSoftwareConfiguration*, VyrFace* face) : face_(face) {}

int VyrFaceAnalyzer::GetFillet(double&, VyrFilletRadiusType&, VyrFilletSectionType&, double*) {
  VyrThrowNotImplemented();
}

int VyrFaceAnalyzer::GetSection(double, double&, double&) {
  VyrThrowNotImplemented();
}

VyrFaceAnalyzer* VyrCreateFaceAnalyzer(VyrSoftwareConfiguration*, VyrFace*, int, void*) {
  VyrThrowNotImplemented();
}

VyrFaceAnalyzer* VyrCreateFaceAnalyzer(VyrSoftwareConfiguration*, VyrCellManifold*, VyrLiveBody*, int) {
  VyrThrowNotImplemented();
}
