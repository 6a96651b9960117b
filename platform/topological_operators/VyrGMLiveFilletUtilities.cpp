/*
 * Both queries end in VyrThrowNotImplemented before they touch an argument, so the output
 * references keep the caller's values and no int comes back.
 */
#include "VyrGMLiveFilletUtilities.h"

#include "VyrErrors.h"

int VyrGMLiveFilletUtilities::ComputeConvexityAndRadius(VyrMathPoint[2], VyrMathDirection[2], double, double,
                                                        VyrFilletRadiusType, double&, void*) {
  VyrThrowNotImplemented();
}

int VyrGMLiveFilletUtilities::GetCircularIsopar(VyrFace*, const VyrCrvParam&, VyrEdgeCurve*, VyrIsoParameter&, void*) {
  VyrThrowNotImplemented();
}
