#pragma once
#include "VyrMathAxis.h"
#include "VyrSurface.h"

// Cylinder, cone, sphere or torus: a meridian turned about the third direction of a frame, U = 0 in the half-plane of
// the first one. U is the angle times a radius of the surface.
class VyrCanonicalSurface : public VyrSurface {
public:
  VYR_META_CLASS(VyrCanonicalSurface, VyrSurface)
  int GetTypeId() const override { return 0x6050004; }

  // As given at creation. On the image under a mirror U runs from the first direction away from the second one.
  const VyrMathAxis& GetAxis() const { return axis_; }

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override;
  double GetPeriod(int direction) const override;
  int GetParam(const VyrMathPoint& point, VyrSurParam& param) const override;
  bool IsInvariant(const VyrMathTransformation& move) const override;

protected:
  // Distance from the axis and height above the origin, with their derivatives in v.
  struct Meridian {
    double radius[VyrSurDerivatives::kMaxOrder + 1], height[VyrSurDerivatives::kMaxOrder + 1];
  };
  enum class Foot { kNone, kOrdinary, kPole };

  // `uScale` is the length of one radian in U, `vScale` that in V, 0 where V is no angle.
  VyrCanonicalSurface(VyrGeoFactory* factory, const VyrMathAxis& axis, double uScale, double vScale);

  virtual void EvalMeridian(double v, int order, Meridian& result) const = 0;
  // Foot on the meridian of a point at that distance from the axis and that height.
  virtual Foot FindFoot(double radius, double height, double& v) const = 0;
  // Extremes over a range of v of a * radius + b * height.
  virtual void GetMeridianRange(double a, double b, double lowV, double highV, double& low, double& high) const = 0;

  VyrSurLimits Grow(const VyrSurLimits& wanted) override;
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  // The greatest range of V that the shape has.
  virtual void GetReachV(double& low, double& high) const;
  VyrMathVector GetSine() const { return axis_.GetSecondDirection() * hand_; }

  VyrMathAxis axis_;
  double uScale_, vScale_;
  double hand_ = 1;  // -1: U runs the other way round
};
