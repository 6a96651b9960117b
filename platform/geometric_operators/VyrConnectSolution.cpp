/*
 * Each query here, and DeformEnd as well, goes straight to VyrThrowNotImplemented. Nothing is
 * written to an output argument and no track is altered before the throw, so a caller that catches
 * it still holds its own earlier values.
 */
#include "VyrConnectSolution.h"

#include "VyrErrors.h"

VyrGeometry* VyrConnectSolution::GetGeometry(int) const {
  VyrThrowNotImplemented();
}

VyrGeometry* VyrConnectSolution::GetTrack(int) const {
  VyrThrowNotImplemented();
}

short VyrConnectSolution::GetOrientation(int) const {
  VyrThrowNotImplemented();
}

void VyrConnectSolution::GetEndParams(int, VyrCrvParam&, VyrCrvParam&) const {
  VyrThrowNotImplemented();
}

void VyrConnectSolution::ReportParam(int, const VyrCrvParam&, int, VyrCrvParam&) const {
  VyrThrowNotImplemented();
}

void VyrConnectSolution::DeformEnd(const VyrCrvParam&, const VyrSurParam&, const VyrMathVector2D*, int) {
  VyrThrowNotImplemented();
}

int VyrConnectSolution::GetNumberOfPieces() const {
  VyrThrowNotImplemented();
}

int VyrConnectSolution::GetParamLists(VyrRawColldouble&, VyrRawColldouble&) const {
  VyrThrowNotImplemented();
}

void VyrConnectSolution::GetCuttingIndexes(int&, int&) const {
  VyrThrowNotImplemented();
}
