#pragma once
#include "VyrCanonicalSurface.h"

// U is the angle times the radius at the origin, V runs along the ruling from 0 at the origin's circle, away from the
// apex. The radius grows along the third direction; the origin is never the apex.
class VyrCone : public VyrCanonicalSurface {
public:
  VYR_META_CLASS(VyrCone, VyrCanonicalSurface)
  VyrCone(VyrGeoFactory* factory, const VyrMathAxis& axis, double radius, double halfAngle, double startAngle,
          double endAngle, double low, double high);
  int GetTypeId() const override { return 0x6053005; }

  VyrMathPoint GetApex() const;
  // Between axis and ruling.
  double GetHalfAngle() const { return halfAngle_; }
  double GetRadius() const { return uScale_; }
  double GetRadiusAt(double v) const;

  bool EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const override;
  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  void EvalMeridian(double v, int order, Meridian& result) const override;
  Foot FindFoot(double radius, double height, double& v) const override;
  void GetMeridianRange(double a, double b, double lowV, double highV, double& low, double& high) const override;
  void GetReachV(double& low, double& high) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D& paramMap) const override;

private:
  double GetApexV() const;

  double halfAngle_, sine_, cosine_;
};
