#pragma once
#include "VyrCanonicalSurface.h"

// U is the angle times the radius, V the height above the origin.
class VyrCylinder : public VyrCanonicalSurface {
public:
  VYR_META_CLASS(VyrCylinder, VyrCanonicalSurface)
  VyrCylinder(VyrGeoFactory* factory, const VyrMathAxis& axis, double radius, double startAngle, double endAngle,
              double low, double high);
  int GetTypeId() const override { return 0x6051005; }

  double GetRadius() const { return uScale_; }

  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  void EvalMeridian(double v, int order, Meridian& result) const override;
  Foot FindFoot(double radius, double height, double& v) const override;
  void GetMeridianRange(double a, double b, double lowV, double highV, double& low, double& high) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D& paramMap) const override;
};
