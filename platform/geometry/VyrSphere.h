/*
 * Declares a sphere as a canonical surface whose meridian is a half circle from pole to pole. The
 * base class works with the axis and the scale of U; the overrides supply the meridian, its range
 * and its comparison.
 */
#pragma once
#include "VyrCanonicalSurface.h"

// Both parameters are angles times the radius; the poles lie on the third direction. The normal points outward.
class VyrSphere : public VyrCanonicalSurface {
public:
  VYR_META_CLASS(VyrSphere, VyrCanonicalSurface)
  VyrSphere(VyrGeoFactory* factory, const VyrMathAxis& axis, double radius, const VyrSurLimits& domain)
      : VyrCanonicalSurface(factory, axis, radius, 0, domain) {}
  static constexpr int kTypeId = 0x6052005;
  int GetTypeId() const override { return kTypeId; }

  const VyrMathPoint& GetCentre() const { return axis_.GetOrigin(); }
  // The radius has no field of its own: an arc of one radian on the equator is as long as the
  // radius, so the scale of U serves for both.
  double GetRadius() const { return uScale_; }

protected:
  void EvalMeridian(double v, Meridian& result) const override;
  Foot FindFoot(double radius, double height, double& v) const override;
  void GetMeridianRange(double a, double b, double lowV, double highV, double& least, double& greatest) const override;
  void GetReachV(double& low, double& high) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;
  bool IsSameMeridian(const VyrCanonicalSurface& other, const AxisFit& fit, double& factor,
                      double& offset) const override;
  VyrCanonicalSurface* CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                    const VyrSurLimits& domain) const override;
};
