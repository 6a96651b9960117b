/*
 * Supplies what a plain point answers by default: itself at index 1, no stored place on a curve or
 * surface, and a box without extent.
 */
#include "VyrPoint.h"

#include "VyrCrvParam.h"
#include "VyrMathBox.h"
#include "VyrMathPoint.h"

VyrPoint* VyrPoint::GetPoint(int index) const {
  return index == 1 ? const_cast<VyrPoint*>(this) : nullptr;
}

bool VyrPoint::GetCrvParamOn(const VyrCurve*, VyrCrvParam&) const {
  return false;
}

bool VyrPoint::GetSurParamOn(const VyrSurface*, VyrSurParam&) const {
  return false;
}

bool VyrPoint::GetBoundingBox(VyrMathBox& box) const {
  const VyrMathPoint at = GetMathPoint();
  box = VyrMathBox(at, at);
  return true;
}
