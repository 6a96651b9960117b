#include "VyrCloneAndMovePCurve.h"

#include "VyrErrors.h"

VyrCloneAndMovePCurve::VyrCloneAndMovePCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrPCurve*, const VyrCrvLimits&, VyrSurface*, double)
    : VyrGeoOperator(factory, configuration) {}

void VyrCloneAndMovePCurve::SetTransformation(const VyrMathTransformation2D&) {
  VyrThrowNotImplemented();
}

int VyrCloneAndMovePCurve::Run() {
  VyrThrowNotImplemented();
}

VyrPCurve* VyrCloneAndMovePCurve::GetPCurve() {
  VyrThrowNotImplemented();
}

VyrCloneAndMovePCurve* VyrCreateCloneAndMovePCurve(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrPCurve*,
                                                   const VyrCrvLimits&, VyrSurface*, double) {
  VyrThrowNotImplemented();
}
