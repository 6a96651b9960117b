/*
 * The constructor leaves its arguments unnamed and passes none of them on to a base or member.
 * Each other method here goes straight to VyrThrowNotImplemented whatever it is given, so no state
 * passes from one call to another.
 */
#include "VyrCouplingParallel.h"

#include "VyrErrors.h"

VyrCouplingParallel::VyrCouplingParallel(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCurve*, VyrPointOnEdgeCurve*,
                                         VyrCurve*, VyrPointOnEdgeCurve*, VyrEdgeCurve*, VyrPointOnEdgeCurve*,
                                         VyrPCurve*, VyrPointOnEdgeCurve*, VyrPCurve*, short, bool) {}

void VyrCouplingParallel::SetInputLimitsInfo(VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*, int, int) {
  VyrThrowNotImplemented();
}

void VyrCouplingParallel::SetParallelInfo(VyrDistanceTool*, VyrSurface*, VyrSurface*, double, VyrCurve*, short,
                                          const VyrCrvLimits&, VyrSurface*, short, const VyrSurLimits&,
                                          VyrParallelConnectTool*, VyrCurve*) {
  VyrThrowNotImplemented();
}

bool VyrCouplingParallel::DecideGoodPOEC(VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*, double&, bool) {
  VyrThrowNotImplemented();
}

int VyrCouplingParallel::Run() {
  // No return follows, here or in the other methods with a result: the call must not come back,
  // since running off the end would be undefined.
  VyrThrowNotImplemented();
}

VyrCrvParam VyrCouplingParallel::GetStartParam() {
  VyrThrowNotImplemented();
}

VyrCrvParam VyrCouplingParallel::GetEndParam() {
  VyrThrowNotImplemented();
}

VyrPointOnEdgeCurve* VyrCouplingParallel::GetStartPOEC() {
  VyrThrowNotImplemented();
}

VyrPointOnEdgeCurve* VyrCouplingParallel::GetEndPOEC() {
  VyrThrowNotImplemented();
}

bool VyrCouplingParallel::IsEndOfGap() {
  VyrThrowNotImplemented();
}
