#pragma once
#include "VyrCanonicalSurface.h"

// U is the angle times the radius at the origin, V runs along the ruling from 0 at the origin's circle, away from the
// apex. The radius grows along the third direction; the origin is never the apex.
class VyrCone : public VyrCanonicalSurface {
public:
  VYR_META_CLASS(VyrCone, VyrCanonicalSurface)
  VyrCone(VyrGeoFactory* factory, const VyrMathAxis& axis, double radius, double halfAngle, const VyrSurLimits& domain);
  static constexpr int kTypeId = 0x6053005;
  int GetTypeId() const override { return kTypeId; }

  VyrMathPoint GetApex() const { return axis_.GetOrigin() + axis_.GetThirdDirection() * apexHeight_; }
  // Between axis and ruling.
  double GetHalfAngle() const { return halfAngle_; }
  double GetRadius() const { return uScale_; }
  double GetRadiusAt(double v) const { return uScale_ + v * sine_; }

protected:
  void EvalMeridian(double v, Meridian& result) const override;
  Foot FindFoot(double radius, double height, double& v) const override;
  void GetMeridianRange(double a, double b, double lowV, double highV, double& least, double& greatest) const override;
  void GetReachV(double& low, double& high) const override;
  bool IsSameMeridian(const VyrCanonicalSurface& other, const AxisFit& fit, double& factor,
                      double& offset) const override;
  VyrCanonicalSurface* CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                    const VyrSurLimits& domain) const override;

private:
  double halfAngle_, sine_, cosine_;
  double apexV_, apexHeight_;
};
