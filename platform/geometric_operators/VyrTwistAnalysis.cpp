/*
 * Construction passes the factory and configuration on to VyrGeoOperator, while Run and both
 * queries raise the not-implemented error rather than report a twist.
 */
#include "VyrTwistAnalysis.h"

#include "VyrErrors.h"

VyrTwistAnalysis::VyrTwistAnalysis(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface*,
                                   const VyrSurLimits&)
    : VyrGeoOperator(factory, configuration) {}

void VyrTwistAnalysis::SetCurvatureThreshold(double) {
  VyrThrowNotImplemented();
}

int VyrTwistAnalysis::Run() {
  VyrThrowNotImplemented();
}

bool VyrTwistAnalysis::IsTwisted() {
  VyrThrowNotImplemented();
}

// Throws before the collection is touched, so the caller's contents stay as they were.
bool VyrTwistAnalysis::GetTwistParams(VyrRawColldouble&) {
  VyrThrowNotImplemented();
}

VyrTwistAnalysis* VyrCreateTwistAnalysis(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*, const VyrSurLimits&) {
  VyrThrowNotImplemented();
}
