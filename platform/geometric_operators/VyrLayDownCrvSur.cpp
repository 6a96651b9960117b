/*
 * Constructing the operator hands only the factory and the configuration to the base class. Run
 * and the creator function both end in VyrThrowNotImplemented, so neither returns a value to its
 * caller.
 */
#include "VyrLayDownCrvSur.h"

#include "VyrErrors.h"

VyrLayDownCrvSur::VyrLayDownCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve*,
                                   const VyrCrvLimits&, VyrSurface*, const VyrSurLimits&)
    : VyrGeoSolutions(factory, configuration) {}

int VyrLayDownCrvSur::Run() {
  VyrThrowNotImplemented();
}

VyrLayDownCrvSur* VyrCreateLayDownCrvSur(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCurve*, const VyrCrvLimits&,
                                         VyrSurface*, const VyrSurLimits&, VyrSkillValue) {
  VyrThrowNotImplemented();
}
