/*
 * Gives the canonical surface base class what is particular to a sphere: its meridian is a half
 * circle about the centre, with V as latitude times radius. The radius is kept in uScale_, which
 * therefore converts both parameters to angles.
 */
#include "VyrSphere.h"

#include <cmath>

#include "VyrMathConstants.h"
#include "VyrMathTransformation.h"
#include "VyrTolerance.h"
#include "VyrWave.h"

void VyrSphere::EvalMeridian(double v, Meridian& result) const {
  VyrEvalTurn(v, uScale_, result.radius, result.height);
}

VyrSphere::Foot VyrSphere::FindFoot(double radius, double height, double& v) const {
  const double pole = VyrPIBY2 * uScale_;
  v = std::atan2(height, radius) * uScale_;
  // V is a length on the sphere, so it is compared with the length tolerance directly. With radius
  // 10 the poles are at 15.708 and -15.708, and a point close enough is put exactly on the pole of
  // its own side.
  if (pole - std::abs(v) > GetTolerance().GetLengthTolerance()) return Foot::kOrdinary;
  v = std::copysign(pole, v);
  return Foot::kPole;
}

void VyrSphere::GetMeridianRange(double a, double b, double lowV, double highV, double& least, double& greatest) const {
  VyrGetWaveRange(a * uScale_, b * uScale_, lowV / uScale_, highV / uScale_, least, greatest);
}

void VyrSphere::GetReachV(double& low, double& high) const {
  high = VyrPIBY2 * uScale_;
  low = -high;
}

// Without a map the poles do not matter.
bool VyrSphere::IsSameShape(const VyrSurface& surface, const VyrMathTransformation& move,
                            VyrMathTransformation2D* paramMap) const {
  // A map has to match the parameters and so the axes. Without one, centre and radius decide,
  // since a sphere looks alike from each direction.
  if (paramMap) return VyrCanonicalSurface::IsSameShape(surface, move, paramMap);
  if (surface.GetTypeId() != GetTypeId() || !move.IsSimilitude()) return false;
  const auto& other = static_cast<const VyrSphere&>(surface);
  const double scale = (move * axis_.GetThirdDirection()).Norm(), tolerance = GetTolerance().GetLengthTolerance();
  return (move * GetCentre()).DistanceTo(other.GetCentre()) <= tolerance &&
         std::abs(GetRadius() * scale - other.GetRadius()) <= tolerance;
}

bool VyrSphere::IsSameMeridian(const VyrCanonicalSurface& other, const AxisFit& fit, double& factor, double&) const {
  const double otherRadius = static_cast<const VyrSphere&>(other).GetRadius();
  const double tolerance = GetTolerance().GetLengthTolerance();
  // Equal latitudes answer to each other: from radius 10 to 20 V doubles, and opposite axes change
  // its sign. Both count V from the equator, so the offset is left untouched.
  factor = fit.sense * otherRadius / uScale_;
  return std::abs(fit.shift) <= tolerance && std::abs(uScale_ * fit.scale - otherRadius) <= tolerance;
}

VyrCanonicalSurface* VyrSphere::CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                             const VyrSurLimits& domain) const {
  return new VyrSphere(factory, axis, uScale_ * scale, domain);
}
