/*
 * Implements a cone as a circle swept along one straight ruling: radius and height are both linear
 * in v, so the methods reduce to arithmetic with uScale_, sine_ and cosine_. The constructor works
 * out the apex once, as a parameter and as a height on the axis, and the foot search, the reach
 * and the comparison of two cones measure from it.
 */
#include "VyrCone.h"

#include <algorithm>
#include <cmath>

#include "VyrTolerance.h"

// With radius 10 and half angle 30 degrees, apexV_ is -20 and apexHeight_ about -17.3. The last
// two members read earlier ones, so the order of declaration matters, and a zero sine has no apex
// to divide for.
VyrCone::VyrCone(VyrGeoFactory* factory, const VyrMathAxis& axis, double radius, double halfAngle,
                 const VyrSurLimits& domain)
    : VyrCanonicalSurface(factory, axis, radius, 0, domain),
      halfAngle_(halfAngle),
      sine_(std::sin(halfAngle)),
      cosine_(std::cos(halfAngle)),
      apexV_(-radius / sine_),
      apexHeight_(apexV_ * cosine_) {}

void VyrCone::EvalMeridian(double v, Meridian& result) const {
  result.radius[0] = GetRadiusAt(v);
  result.radius[1] = sine_;
  result.height[0] = v * cosine_;
  result.height[1] = cosine_;
}

// The plane through the apex parts the points that have a foot from those that have none, whatever their distance from
// the axis: callers tell by it which end of a box lies past the apex.
VyrCone::Foot VyrCone::FindFoot(double radius, double height, double& v) const {
  v = apexV_;
  // Tested before the height, because the apex itself would otherwise count as having no foot.
  if (std::hypot(radius, height - apexHeight_) <= GetTolerance().GetSmallLength()) return Foot::kPole;
  if (height <= apexHeight_) return Foot::kNone;
  // Projection on the ruling, whose unit direction is (sine_, cosine_) in radius and height.
  v = (radius - uScale_) * sine_ + height * cosine_;
  return Foot::kOrdinary;
}

void VyrCone::GetMeridianRange(double a, double b, double lowV, double highV, double& least, double& greatest) const {
  const double low = a * GetRadiusAt(lowV) + b * lowV * cosine_, high = a * GetRadiusAt(highV) + b * highV * cosine_;
  least = std::min(low, high);
  greatest = std::max(low, high);
}

void VyrCone::GetReachV(double& low, double& high) const {
  VyrCanonicalSurface::GetReachV(low, high);
  low = apexV_;
}

bool VyrCone::IsSameMeridian(const VyrCanonicalSurface& surface, const AxisFit& fit, double& factor,
                             double& offset) const {
  const auto& other = static_cast<const VyrCone&>(surface);
  factor = fit.scale;
  offset = other.apexV_ - apexV_ * fit.scale;
  const double tolerance = GetTolerance().GetLengthTolerance(), apex = apexHeight_ * fit.scale + fit.shift;
  const VyrSurLimits limits = other.GetMaxLimits();
  // The farthest distance from the apex turns the difference of the angles into a gap in length.
  const double reach = std::max(limits.GetHigh().GetV() - other.apexV_, other.apexV_ - limits.GetLow().GetV());
  return fit.sense > 0 && std::abs(apex - other.apexHeight_) <= tolerance &&
         std::abs(halfAngle_ - other.halfAngle_) * reach <= tolerance;
}

VyrCanonicalSurface* VyrCone::CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                           const VyrSurLimits& domain) const {
  return new VyrCone(factory, axis, uScale_ * scale, halfAngle_, domain);
}
