/*
 * Declares a surface that adds no data to its base: the constructor hands the radius over as the
 * base's U scale, and the meridian overrides read it back from there.
 */
#pragma once
#include "VyrCanonicalSurface.h"

// U is the angle times the radius, V the height above the origin.
class VyrCylinder : public VyrCanonicalSurface {
public:
  VYR_META_CLASS(VyrCylinder, VyrCanonicalSurface)
  VyrCylinder(VyrGeoFactory* factory, const VyrMathAxis& axis, double radius, const VyrSurLimits& domain)
      : VyrCanonicalSurface(factory, axis, radius, 0, domain) {}
  static constexpr int kTypeId = 0x6051005;
  int GetTypeId() const override { return kTypeId; }

  // The radius is the U scale itself, because U is a length along the circle. Whatever changes
  // `uScale_` changes the shape too.
  double GetRadius() const { return uScale_; }

protected:
  void EvalMeridian(double v, Meridian& result) const override;
  Foot FindFoot(double radius, double height, double& v) const override;
  void GetMeridianRange(double a, double b, double lowV, double highV, double& least, double& greatest) const override;
  // `factor` and `offset` are written even when the answer is false.
  bool IsSameMeridian(const VyrCanonicalSurface& other, const AxisFit& fit, double& factor,
                      double& offset) const override;
  VyrCanonicalSurface* CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                    const VyrSurLimits& domain) const override;
};
