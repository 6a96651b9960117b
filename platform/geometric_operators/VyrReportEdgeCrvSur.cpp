/*
 * Construction passes the factory and the configuration to the base; Run and both getters throw
 * through VyrThrowNotImplemented().
 */
#include "VyrReportEdgeCrvSur.h"

#include "VyrErrors.h"

// The unnamed arguments are not stored; done_ and isIsolated_ begin false by their initialisers in
// the class.
VyrReportEdgeCrvSur::VyrReportEdgeCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdgeCurve*,
                                         VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*, VyrPCurve*, VyrPCurve*,
                                         VyrSurface*, VyrPointOnEdgeCurve*, const VyrSurParam&, double)
    : VyrGeoOperator(factory, configuration) {}

int VyrReportEdgeCrvSur::Run() {
  VyrThrowNotImplemented();
}

bool VyrReportEdgeCrvSur::IsIsolated() {
  VyrThrowNotImplemented();
}

VyrPointOnEdgeCurve* VyrReportEdgeCrvSur::GetOutputPoint() {
  VyrThrowNotImplemented();
}
