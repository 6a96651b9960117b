/*
 * Describes the torus by its meridian, a circle of radius vScale_ whose centre lies uScale_ away
 * from the axis. The methods turn the length v into an angle by dividing by vScale_, and back by
 * multiplying.
 */
#include "VyrTorus.h"

#include <cmath>

#include "VyrTolerance.h"
#include "VyrWave.h"

void VyrTorus::EvalMeridian(double v, Meridian& result) const {
  VyrEvalTurn(v, vScale_, result.radius, result.height);
  // The major radius is constant, so it enters the position but none of the derivatives.
  result.radius[0] += uScale_;
}

VyrTorus::Foot VyrTorus::FindFoot(double radius, double height, double& v) const {
  // Gives v within half a turn either side of the outer equator; the centre of the meridian circle
  // gives 0.
  v = std::atan2(height, radius - uScale_) * vScale_;
  return Foot::kOrdinary;
}

void VyrTorus::GetMeridianRange(double a, double b, double lowV, double highV, double& least, double& greatest) const {
  // With radii 10 and 2, a = 1 and b = 0, a whole turn gives -2 to 2, then 8 to 12.
  VyrGetWaveRange(a * vScale_, b * vScale_, lowV / vScale_, highV / vScale_, least, greatest);
  least += a * uScale_;
  greatest += a * uScale_;
}

bool VyrTorus::IsSameMeridian(const VyrCanonicalSurface& surface, const AxisFit& fit, double& factor, double&) const {
  const auto& other = static_cast<const VyrTorus&>(surface);
  const double tolerance = GetTolerance().GetLengthTolerance();
  // Parameters are lengths and grow with the minor radius: 2 against 6 gives 3, or -3 when the
  // sense is reversed.
  factor = fit.sense * other.vScale_ / vScale_;
  return std::abs(fit.shift) <= tolerance && std::abs(uScale_ * fit.scale - other.uScale_) <= tolerance &&
         std::abs(vScale_ * fit.scale - other.vScale_) <= tolerance;
}

VyrCanonicalSurface* VyrTorus::CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                            const VyrSurLimits& domain) const {
  return new VyrTorus(factory, axis, uScale_ * scale, vScale_ * scale, domain);
}
