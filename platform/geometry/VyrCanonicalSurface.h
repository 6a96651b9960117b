#pragma once
#include "VyrMathAxis.h"
#include "VyrSurface.h"

// Cylinder, cone, sphere or torus: a meridian turned about the third direction of a frame, U = 0 in the half-plane of
// the first one. U is the angle times a radius of the surface.
class VyrCanonicalSurface : public VyrSurface {
public:
  VYR_META_CLASS(VyrCanonicalSurface, VyrSurface)
  static constexpr int kTypeId = 0x6050004;
  int GetTypeId() const override { return kTypeId; }

  // As given at creation. On the image under a mirror U runs from the first direction away from the second one.
  const VyrMathAxis& GetAxis() const { return axis_; }
  bool IsLeftHanded() const { return hand_ < 0; }

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override;
  double GetPeriod(int direction) const override;
  int GetParam(const VyrMathPoint& point, VyrSurParam& param) const override;
  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  // A new one with the same parameters over another domain, which may lead over a seam.
  VyrCanonicalSurface* CreateOver(const VyrSurLimits& domain) const;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  // Distance from the axis and height above the origin, with their derivatives in v.
  struct Meridian {
    double radius[VyrSurDerivatives::kMaxOrder + 1] = {}, height[VyrSurDerivatives::kMaxOrder + 1] = {};
  };
  enum class Foot { kNone, kOrdinary, kPole };
  // How another surface of the same kind lies about the same axis: its lengths are those of this one times the scale,
  // its heights run the same way or not, this origin stands at `shift` in them.
  struct AxisFit {
    double scale, sense, shift;
  };

  // `uScale` is the length of one radian in U, `vScale` that in V, 0 where V never closes. The domain is in parameters.
  VyrCanonicalSurface(VyrGeoFactory* factory, const VyrMathAxis& axis, double uScale, double vScale,
                      const VyrSurLimits& domain);

  virtual void EvalMeridian(double v, Meridian& result) const = 0;
  // Foot on the meridian of a point at that distance from the axis and that height.
  virtual Foot FindFoot(double radius, double height, double& v) const = 0;
  // Extremes over a range of v of a * radius + b * height.
  virtual void GetMeridianRange(double a, double b, double lowV, double highV, double& least,
                                double& greatest) const = 0;
  // The greatest range of V that the shape has.
  virtual void GetReachV(double& low, double& high) const;
  // The meridians are one; V on the other surface is then factor * V + offset.
  virtual bool IsSameMeridian(const VyrCanonicalSurface& other, const AxisFit& fit, double& factor,
                              double& offset) const = 0;
  // The same shape in another frame, all lengths times the scale.
  virtual VyrCanonicalSurface* CreateScaled(VyrGeoFactory* factory, const VyrMathAxis& axis, double scale,
                                            const VyrSurLimits& domain) const = 0;

  VyrSurLimits Grow(const VyrSurLimits& wanted) override;
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;

  VyrMathAxis axis_;
  double uScale_, vScale_;

private:
  // Towards a quarter turn in U.
  VyrMathVector GetSideways() const { return axis_.GetSecondDirection() * hand_; }
  double PutIntoLimits(int direction, double t, double tolerance, bool& isOnSeam) const;

  double hand_ = 1;  // -1 on the image under a mirror: U runs the other way round
};
