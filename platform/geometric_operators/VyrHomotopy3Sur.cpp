/*
 * Constructs the operator on its factory and configuration; the run, the diagnostic, the result
 * getters and the creating function go straight to VyrThrowNotImplemented.
 */
#include "VyrHomotopy3Sur.h"

#include "VyrErrors.h"

// The three surfaces and the initial point are unnamed and not stored; only the base class
// receives anything.
VyrHomotopy3Sur::VyrHomotopy3Sur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface*,
                                 VyrSurface*, VyrSurface*, const VyrInitialPoint3Sur&)
    : VyrGeoOperator(factory, configuration) {}

int VyrHomotopy3Sur::Run() {
  VyrThrowNotImplemented();
}

int VyrHomotopy3Sur::GetDiagnostic() const {
  VyrThrowNotImplemented();
}

VyrSurParam VyrHomotopy3Sur::GetSurParam(int) {
  VyrThrowNotImplemented();
}

VyrMathPoint VyrHomotopy3Sur::GetMathPoint(int) {
  VyrThrowNotImplemented();
}

VyrHomotopy3Sur* CreateHomotopy3Sur(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*, int, int, VyrSurface*, int,
                                    int, VyrSurface*, int, int, VyrInitialPoint3Sur&, VyrSkillValue) {
  VyrThrowNotImplemented();
}
