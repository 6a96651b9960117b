/*
 * Hands factory and configuration to the geometric operator base. Running, reading the result and
 * the three creating functions raise the not-implemented error, so a caller must not expect an
 * orientation of 1, -1 or 0 from them.
 */
#include "VyrLoopOrientation.h"

#include "VyrErrors.h"

VyrLoopOrientation::VyrLoopOrientation(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
    : VyrGeoOperator(factory, configuration) {}

int VyrLoopOrientation::Run() {
  VyrThrowNotImplemented();
}

int VyrLoopOrientation::GetResult() {
  VyrThrowNotImplemented();
}

VyrLoopOrientation* CreateLoopOrientationOperator(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrFace*, VyrLoop*) {
  VyrThrowNotImplemented();
}

VyrLoopOrientation* CreateLoopOrientationOperator(VyrLoop*, VyrSoftwareConfiguration*) {
  VyrThrowNotImplemented();
}

VyrLoopOrientation* VyrCreateOrientationLoop(VyrGeoFactory*, VyrSoftwareConfiguration*, int, VyrPCurve**,
                                             VyrCrvLimits*) {
  VyrThrowNotImplemented();
}
