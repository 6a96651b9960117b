/*
 * Builds an edge curve from two curves through one inherited step, used both for making it and for
 * making it anew.
 */
#include "VyrMergedCurve.h"

VyrMergedCurve::VyrMergedCurve(VyrGeoFactory* factory, VyrCurve* first, const VyrCrvLimits& firstLimits,
                               VyrCurve* second, const VyrCrvLimits& secondLimits, const VyrMathSetOfPointsND* params)
    : VyrEdgeCurve(factory) {
  // Parameter pairs known to the caller can be passed on here, which Rebuild has no way to do.
  AssembleCommonPart(first, firstLimits, second, secondLimits, params);
}

VyrCurve* VyrMergedCurve::GetOtherCurve(const VyrCurve* curve) const {
  return GetOtherPart(curve);
}

void VyrMergedCurve::Rebuild(VyrCurve* first, const VyrCrvLimits& firstLimits, VyrCurve* second,
                             const VyrCrvLimits& secondLimits) {
  AssembleCommonPart(first, firstLimits, second, secondLimits);
}
