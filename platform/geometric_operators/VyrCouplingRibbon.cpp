/*
 * SetLimits, SetPosageMode, GetCoupling and GetEdgeCurve each go straight to
 * VyrThrowNotImplemented, reading no argument and storing nothing.
 */
#include "VyrCouplingRibbon.h"

#include "VyrErrors.h"

void VyrCouplingRibbon::SetLimits(VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*, int) {
  VyrThrowNotImplemented();
}

void VyrCouplingRibbon::SetPosageMode(bool) {
  VyrThrowNotImplemented();
}

bool VyrCouplingRibbon::GetCoupling() {
  VyrThrowNotImplemented();
}

VyrEdgeCurve* VyrCouplingRibbon::GetEdgeCurve(VyrPointOnEdgeCurve*&, VyrPointOnEdgeCurve*&) {
  VyrThrowNotImplemented();
}
