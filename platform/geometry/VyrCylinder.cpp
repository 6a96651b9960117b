/*
 * Gives the swept-surface base class its cylinder answers: a meridian of constant radius whose
 * height is V itself, so every result comes from `uScale_` and V alone.
 */
#include "VyrCylinder.h"

#include <algorithm>

#include "VyrTolerance.h"

void VyrCylinder::EvalMeridian(double v, Meridian& result) const {
  result.radius[0] = uScale_;
  result.height[0] = v;
  result.height[1] = 1;
}

VyrCylinder::Foot VyrCylinder::FindFoot(double, double height, double& v) const {
  v = height;
  return Foot::kOrdinary;
}

// Bounds a * radius + b * V. The minimum and maximum let b be negative: a = 0, b = -1 and V from 2
// to 5 give -5 to -2.
void VyrCylinder::GetMeridianRange(double a, double b, double lowV, double highV, double& least,
                                   double& greatest) const {
  least = a * uScale_ + std::min(b * lowV, b * highV);
  greatest = a * uScale_ + std::max(b * lowV, b * highV);
}

bool VyrCylinder::IsSameMeridian(const VyrCanonicalSurface& other, const AxisFit& fit, double& factor,
                                 double& offset) const {
  factor = fit.sense * fit.scale;
  offset = fit.shift;
  // The cast is unchecked, so `other` must be a cylinder.
  const double otherRadius = static_cast<const VyrCylinder&>(other).GetRadius();
  return std::abs(uScale_ * fit.scale - otherRadius) <= GetTolerance().GetLengthTolerance();
}

VyrCanonicalSurface* VyrCylinder::CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                               const VyrSurLimits& domain) const {
  return new VyrCylinder(factory, axis, uScale_ * scale, domain);
}
