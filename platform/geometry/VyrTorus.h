/*
 * Declares a torus as a canonical surface with a circular meridian. It has no fields of its own:
 * both radii are kept as the parameter scales of the base class, and the overrides supply what
 * depends on the shape of the meridian.
 */
#pragma once
#include "VyrCanonicalSurface.h"

// U is the angle times the major radius, V the angle times the minor one, 0 on the outer equator.
class VyrTorus : public VyrCanonicalSurface {
public:
  VYR_META_CLASS(VyrTorus, VyrCanonicalSurface)
  VyrTorus(VyrGeoFactory* factory, const VyrMathAxis& axis, double major, double minor, const VyrSurLimits& domain)
      : VyrCanonicalSurface(factory, axis, major, minor, domain) {}
  static constexpr int kTypeId = 0x6054005;
  int GetTypeId() const override { return kTypeId; }

  // Radius and parameter scale are one value, so another radius would also give every u another
  // meaning.
  double GetMajorRadius() const { return uScale_; }
  double GetMinorRadius() const { return vScale_; }

protected:
  void EvalMeridian(double v, Meridian& result) const override;
  Foot FindFoot(double radius, double height, double& v) const override;
  void GetMeridianRange(double a, double b, double lowV, double highV, double& least, double& greatest) const override;
  // The offset is left as the caller set it, since v starts on the outer equator of both tori.
  bool IsSameMeridian(const VyrCanonicalSurface& other, const AxisFit& fit, double& factor,
                      double& offset) const override;
  VyrCanonicalSurface* CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                    const VyrSurLimits& domain) const override;
};
