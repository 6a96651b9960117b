#pragma once
#include "VyrCanonicalSurface.h"

// Both parameters are angles times the radius; the poles lie on the third direction. The normal points outward.
class VyrSphere : public VyrCanonicalSurface {
public:
  VYR_META_CLASS(VyrSphere, VyrCanonicalSurface)
  VyrSphere(VyrGeoFactory* factory, const VyrMathAxis& axis, double radius, double uStart, double uEnd, double vLow,
            double vHigh);
  int GetTypeId() const override { return 0x6052005; }

  const VyrMathPoint& GetCentre() const { return axis_.GetOrigin(); }
  double GetRadius() const { return uScale_; }

  bool EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const override;
  double GetPeriod(int direction) const override;
  bool IsInvariant(const VyrMathTransformation& move) const override;
  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  void EvalMeridian(double v, int order, Meridian& result) const override;
  Foot FindFoot(double radius, double height, double& v) const override;
  void GetMeridianRange(double a, double b, double lowV, double highV, double& low, double& high) const override;
  void GetReachV(double& low, double& high) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D& paramMap) const override;
};
